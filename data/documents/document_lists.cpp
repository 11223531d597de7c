#include "data/documents/document_lists.h"

#include "data/company/session.h"
#include "data/tables/cpdocuml.h"
#include "runtime/store/records.h"

using namespace ui;

namespace shop {

namespace {

/**
 * Finds the documents (TIPODOC 0) with this number. Series and suppliers count on their own, so there may be several.
 */
std::vector<CpdocuML> withNumber(const DocumentKinds& kinds, const std::string& number) {
    std::vector<CpdocuML> all;
    for (const std::string& kind : kinds.tiptran) {
        CpdocuML cpd;
        cpd.tipreg = kinds.side, cpd.tiptran = kind, cpd.numref = number;
        for (bool more = qv::first(cpd, CpdocuML::keycpd12, 3); more; more = qv::next(cpd, CpdocuML::keycpd12, 3))
            if (!cpd.tipodoc) all.push_back(cpd);
    }
    return all;
}

}  // namespace

void regimeColumn(List& headers, CpdocuML& cpd) {
    headers.column("Tipo Doc", cpd.tiporegimen).words({{"Normal", 0}, {dct->nomregimen1, 1}, {dct->nomregimen2, 2}});
}

void goToNumber(Window& w, Control& field, List& headers, CpdocuML& cpd, const DocumentKinds& kinds,
                const Hook<std::string(const CpdocuML&)>& unlisted) {
    const std::string number(qv::clip(field.variable().read().text));
    if (number.empty()) return;
    const std::vector<CpdocuML> found = withNumber(kinds, number);
    for (const CpdocuML& one : found)
        if (unlisted(one).empty()) {
            cpd = one;
            headers.show();
            return w.focus(headers);
        }
    if (!found.empty()) {
        message("El documento " + number + " " + unlisted(found.back()) + ".");
        return w.focus(field);
    }
    message("Número del documento no existe", Icon::warning, "Mensaje de advertencia");
    field.variable().clear();
    headers.go(0);
    w.focus(headers);
}

}  // namespace shop
