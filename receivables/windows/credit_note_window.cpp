/*
 * Settles marked documents with a credit note, asking for tax treatment, terms and date in one
 * window. The note, the terms and the save attempt are locals that the controls' callbacks refer
 * to, so they must live until run() returns. VAT is proposed once before the window opens and
 * again when a tax box changes it. Saving closes the window, and the result is printed after that.
 */
#include "data/company/session.h"
#include "receivables/rules/credit_note.h"
#include "receivables/windows/procedures.h"
#include "receivables/windows/shared_fields.h"

using namespace ui;

namespace shop::receivables {

namespace {

/** Whether the note enters the tax book, and the VAT that it includes. */
void addTaxFields(Window& w, CreditNote& note) {
    Control& book = w.check("Afecta libro de ventas?", note.inBook);
    book.accepted([&] {
        // The withholding box is visible only for a note in the book, so leaving the book also
        // clears it; otherwise a hidden tick would still affect the note. VAT is then proposed
        // anew.
        if (note.inBook || !note.asWithholding) return;
        note.asWithholding = false;
        note.proposeVat();
    });
    onBack(book, [&] { w.close(); });
    Control& withholding = w.check("Se comporta como retención", note.asWithholding).beside();
    withholding.showIf([&] { return note.inBook; }).accepted([&] {
        // Only ticking is checked. A refused tick is taken back and the VAT stays as it was, while
        // unticking goes on to a new proposal.
        if (note.asWithholding && !w.passes({note.checkWithheld(), note.asWithholding})) {
            note.asWithholding = false;
            return;
        }
        note.proposeVat();
    });

    const auto hasVat = [&] { return !note.asWithholding; };
    const auto takesTyping = [&] { return note.takesTyping(); };
    Control& base = w.entry("Base imponible:", note.base, money).size(amountWidth).showIf(hasVat);
    // The verdict on the typed base is shown at this entry. Base and VAT are hidden for a
    // withholding and locked when the note does not take typing.
    base.enableIf(takesTyping).accepted([&] { w.passes({note.baseTyped(), note.base}); }).backTo(book);
    w.text("% Cálculo impuesto", note.vat.rate, "n6.2").size(amountWidth).showIf(takesTyping);
    Control& vat = taxEntry(w, "Monto " + glo->idimpuesto + ":", note.vat, [&] { return note.vatTyped(); });
    vat.showIf(hasVat).enableIf(takesTyping);
}

}  // namespace

bool totalpagoconNotaCredito(const ProCliML& customer, std::vector<OpenItem> documents, bool asReceipt) {
    CreditNote note;
    note.customer = customer;
    note.documents = std::move(documents);
    note.asReceipt = asReceipt;
    // The book setting comes from the documents and has to be known before VAT is proposed.
    note.inBook = anyInBook(note.documents);
    note.proposeVat();
    // A refusal here ends the call before the window is shown.
    if (!passes(note.stillSold())) return false;
    Money total = markedTotal(note.documents);
    // Declared outside the save handler, so that pressing accept again after a failure uses the
    // same attempt.
    SaveAttempt attempt;
    Saved saved;

    Window w("Totaliza");
    TermsFields terms(w, note.terms);
    w.arrowsMove();
    w.group();
    w.total("Total NC:", total, money);
    w.group();
    addTaxFields(w, note);
    w.group();
    terms.addCollector();
    terms.addDescription();
    terms.addClassifier("Clasificador:");
    terms.addDate(note.documents);
    const auto save = [&] {
        // The date is confirmed only once the note itself has passed.
        if (!w.passes(checkCreditNote(note)) || !terms.confirmDate()) return;
        saved = saveAndTell([&] { return saveCreditNote(note, attempt); });
        // Outdated data also closes the window, since trying again with the same documents would
        // not help; the call then returns whatever saved says. Other failures leave the window
        // open for another try.
        if (saved || saved.outdated) w.close();
    };
    w.command("&Aceptar", save).icon("check").main();
    w.cancel("&Salir");
    w.opened([&] { terms.propose(); });
    w.run();
    // Reached after cancelling too, with a result that is still empty.
    printSaved(saved, terms.copies);
    return static_cast<bool>(saved);
}

}  // namespace shop::receivables
