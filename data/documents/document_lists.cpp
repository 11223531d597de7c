/*
 * Adds columns that several document lists share, and takes a typed number to its row. The number
 * is looked up in the store and not in the list, so a document that the list leaves out can be
 * told from one that does not exist.
 */
#include "data/documents/document_lists.h"

#include "data/company/session.h"
#include "data/documents/header.h"
#include "data/tables/cpdocuml.h"
#include "runtime/windows/list_editing.h"

using namespace ui;

namespace shop {

void numberColumn(List& headers, CpdocuML& cpd, int width) {
    headers.column("Número", cpd.numref).width(width);
    searchSpellings(headers, spellingsOf);
}

void regimeColumn(List& headers, CpdocuML& cpd) {
    headers.column("Tipo Doc", cpd.tiporegimen).words({{"Normal", 0}, {dct->nomregimen1, 1}, {dct->nomregimen2, 2}});
}

void goToNumber(Window& w, Control& field, List& headers, CpdocuML& cpd, const DocumentKinds& kinds,
                const Hook<std::string(const CpdocuML&)>& unlisted) {
    const std::string number(qv::clip(field.variable().read().text));
    if (number.empty()) return;
    const std::vector<CpdocuML> found = documentsNumbered(kinds.side, kinds.tiptran, number);
    // Several documents can share a number; the first one that is listed wins. If none is, the
    // message below speaks of the last one found.
    for (const CpdocuML& one : found)
        if (unlisted(one).empty()) {
            // `cpd` is the list's own record, so it is filled before the list is told to show it.
            cpd = one;
            headers.show();
            return w.focus(headers);
        }
    if (!found.empty()) {
        message("El documento " + std::string(qv::clip(found.back().numref.str())) + " " + unlisted(found.back()) +
                ".");
        return w.focus(field);
    }
    message("Número del documento no existe", Icon::warning, "Mensaje de advertencia");
    field.variable().clear();
    headers.go(0);
    w.focus(headers);
}

}  // namespace shop
