/*
 * Names a document that was stored after all, then asks about the unfinished ones in turn until
 * one is taken up. A single call to recoverable() supplies both: the list as its result, the
 * stored document through the pointer, and an empty control there means that there is none to
 * report. The answer is empty when the list is empty and when the user takes up none of it.
 */
#include "data/documents/resume_question.h"

#include "data/customers/codes.h"
#include "data/documents/kinds.h"
#include "data/documents/open_document.h"
#include "data/users/permissions.h"
#include "runtime/values/picture.h"
#include "runtime/windows/window.h"

namespace shop {

namespace {

/** Whoever lost the answer to a save and switched the till off would write the document again. */
void tellStored(const CpdocuML& cpd) {
    const bool showsAmount = cpd.montotot && (cpd.codigo != reservedCustomer || may::seeCosts());  // goods, at cost
    const std::string whose = cpd.nombre.empty() ? "" : " de " + cpd.nombre,
                      amount = showsAmount ? ", por " + qv::show(qv::Number(cpd.montotot), "n-17.2") + "," : "";
    ui::message("El documento " + cpd.numref + whose + amount + " quedó guardado" +
                    (cpd.tiptran == docKind::heldInvoice ? " en espera" : "") + ".|No lo registre otra vez.",
                ui::Icon::info);
}

}  // namespace

std::string askWhichToResume(const OpenDocument& document) {
    CpdocuML stored;
    const std::vector<recovery::Unfinished> unfinished = document.recoverable(&stored);
    if (!stored.control.empty()) tellStored(stored);
    for (const recovery::Unfinished& left : unfinished) {
        const std::string count = left.lines == 1 ? "un renglón" : std::to_string(left.lines) + " renglones";
        const std::string whose = left.party.empty() ? "" : " de " + left.party + ",";
        const int answer =
            ui::choose("Quedó sin terminar un documento" + whose + " con " + count + ".|¿Desea continuar con él?",
                       "&Continuar|&Descartar|&Más tarde");
        if (answer == 1) return left.control;
        // The loop goes on after a discard, so three leftovers can be cleared in one pass. "Más
        // tarde" matches neither test and leaves its document as it is.
        if (answer == 2) OpenDocument::forget(left.control);
    }
    return {};
}

}  // namespace shop
