/*
 * Holds the steps that the receivables windows share: proposing and confirming dates, the entries
 * for tax and terms, saving with a notice, and printing. TermsFields binds its entries to the
 * caller's Terms, so what is typed lands there directly. A window calls propose() on opening,
 * saveAndTell() on accepting and printSaved() with the result.
 */
#include "receivables/windows/shared_fields.h"

#include <algorithm>
#include <utility>

#include "data/company/period.h"
#include "data/company/processing_date.h"
#include "data/company/session.h"
#include "data/documents/last_document.h"
#include "data/lookups/lookups.h"
#include "reports/documents.h"
#include "runtime/store/records.h"
#include "runtime/values/picture.h"
#include "runtime/windows/field_rules.h"

using namespace ui;

namespace shop::receivables {

qv::Date dateOfNextDocument() {
    offerNewDay();
    return dct->fechaproceso;
}

Control& onlyIfMayDate(Control& date) { return date.locked(!dct->modiffec); }

bool confirmDate(Window& w, qv::Date& date) {
    if (date == dct->fechaproceso) return true;
    const Period period = openPeriod();
    std::string unusual;
    if (!period.contains(date)) unusual = " no está dentro del periodo actual, " + period.text() + ".";
    // Replaces the text about the period, so a date that is both outside the period and after
    // today leads to one question, the one about today.
    if (date > qv::Date::today()) unusual = " es posterior a hoy.";
    if (unusual.empty() || ask("La fecha " + qv::show(date, "d06") + unusual + "|¿Desea registrarla de todas formas?"))
        return true;
    w.focus(date);
    return false;
}

Control& taxEntry(Window& w, const std::string& caption, sales::TaxEntry& tax,
                  const std::function<qv::Verdict()>& typed) {
    Control& field = w.entry(caption, tax.text, "s20").size(amountWidth).touched();
    // `typed` is copied into the handler, but `tax` is kept by reference and must live as long as
    // the window.
    field.tip("160 es un monto, 16% un porcentaje").accepted([&w, &tax, typed] { w.passes({typed(), tax.text}); });
    return field;
}

Control& TermsFields::addCollector() {
    return w_.entry("Cobrador:", terms_.collector).size(90).required().lookup(ven_, SeleccVendedores);
}

Control& TermsFields::addDescription() {
    return w_.entry("Descripción:", terms_.description).size(320).required().selected([this] { ensureCollector(); });
}

Control& TermsFields::addDate(const std::vector<OpenItem>& settled) {
    Control& date = onlyIfMayDate(w_.entry("Emisión:", terms_.date, "d06b").required());
    date.selected([this] {
        if (terms_.description.empty() && !w_.back()) w_.passes({"No ha indicado la descripción.", terms_.description});
    });
    Control& entry = w_.entry("Copias:", copies, "n02").beside();
    // Keeps a reference to `settled`, so the caller's documents must outlive the window. The date
    // is judged here, on reaching the copies, because this entry comes right after it.
    entry.selected([this, &settled] {
        w_.passes({terms_.date ? checkSettlingDate(settled, terms_.date) : "No ha indicado la fecha.", terms_.date});
    });
    limitCopies(w_, entry, copies, dct->actimpcxc);
    return date;
}

Control& TermsFields::addClassifier(const char* caption) {
    return w_.entry(caption, terms_.classifier).size(160).lookup(ope_, Tipos_Operaciones);
}

void TermsFields::propose() {
    terms_.date = dateOfNextDocument();
    copies = glo->copias;
    if (dct->valcobrador.empty()) return;
    ven_.codven = dct->valcobrador;
    try {
        if (qv::get(ven_))
            terms_.collector = ven_.codven;
        else
            message("El cobrador asignado en la configuración del usuario.");
    } catch (const qv::DbError& error) { showError(error); }  // the window proposes the rest all the same
}

void TermsFields::ensureCollector() {
    // Also does nothing while the user moves backwards; otherwise the picker would open on the way
    // to an earlier field.
    if (!terms_.collector.empty() || w_.back()) return;
    const UnknownCode noneTyped;
    if (!SeleccVendedores(Request::Select, ven_)) return w_.focus(terms_.collector);
    terms_.collector = ven_.codven;
}

Saved saveAndTell(const std::function<Saved()>& saving, const char* notice) {
    // The inner function limits the life of the notice: it is gone before one of the messages
    // below appears.
    Saved saved = [&] {
        const Wait wait(notice);
        return saving();
    }();
    if (!saved) message(saved.refused, Icon::error);
    if (saved.earlier)
        message("Este documento se guardó antes de perderse la conexión.|No se guardó de nuevo.", Icon::info);
    return saved;
}

void printSaved(const Saved& saved, int copies) {
    if (!saved || !copies) return;
    reports::PrintRequest request;
    request.copies = std::min<int>(copies, mostCopies(dct->actimpcxc));
    request.copiesFixed = !dct->actimpcxc;
    // A receipt that was not stored has no control number to be read by, so it is printed from the
    // data that came with the result.
    if (saved.unstored)
        reports::printUnstoredReceipt(*saved.unstored, std::move(request));
    else
        reports::printDocument(saved.first.control.str(), std::move(request));
}

void reprintLast(LastDocument kind, const char* question) {
    if (!dct->actimpcxc) return message(notAuthorised);
    if (!ask(question)) return;
    CpdocuML last;
    last.control = lastDocument(kind);
    // With no last document, or one that can't be read any more, it ends without printing.
    if (!last.control.empty() && qv::get(last)) reports::printDocument(last.control.str());
}

}  // namespace shop::receivables
