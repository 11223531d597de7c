/*
 * Carries a saved sale through what follows it: making it legal, printing, cheques and bills,
 * notices of returns and the counting of cash. For each sale totalling() comes before the totals
 * window and saved() after it. Both ask wayOf() how the document becomes legal, so what is marked
 * beforehand is judged by the same rule as what is issued. pending_ is the text the window shows
 * about waiting documents, and countPending() renews it after work that may have changed their
 * number.
 */
#include "sales/selling/after_sale.h"

#include "data/company/session.h"
#include "data/company/station.h"
#include "data/devices/cash_drawer.h"
#include "data/documents/leaving.h"
#include "data/menu/registry.h"
#include "data/notify/notify.h"
#include "data/tables/bancos.h"
#include "data/tables/tiposdevolucion.h"
#include "reports/reports.h"
#include "reports/reprint.h"
#include "runtime/store/records.h"
#include "runtime/values/picture.h"
#include "runtime/windows/window.h"
#include "sales/core/register_entries.h"
#include "sales/core/return_effects.h"
#include "sales/fiscal/issued_document.h"
#include "sales/fiscal/pending.h"

using namespace ui;

namespace shop::sales {

namespace {

constexpr auto confirm = "Mensaje de Confirmación";

/** Asks whether to print `what`, and then `again` after each print, until the cashier says no. */
void offerToPrint(const std::string& control, print::Outcome (*print)(const std::string&), const std::string& what,
                  const char* again) {
    for (bool more = ask("Desea imprimir " + what + ".", true, confirm); more; more = ask(again, true, confirm))
        print(control);
}

void offerCheque(const SavedSale& sale, const CpdocuML& cpd) {
    // Without the setting or an amount paid by cheque nothing is said; past this point a missing
    // bank or format is told to the cashier.
    if (!glo->chequefactura || !cpd.montoche) return;
    Bancos ban;
    ban.codigo = cpd.codbanco;
    if (!qv::get(ban)) return message("No se puede leer el formato asociado. No se puede imprimir el cheque.");
    if (ban.nombreche.empty())
        return message("No hay formato de cheque asociado para este banco. No se puede imprimir el cheque.");
    offerToPrint(sale.control, reports::printCheque, "el cheque del cliente",
                 "Finalizada la impresión de cheque|Desea re-imprimir el cheque.");
}

void offerPapers(const SaleEnd& end, const CpdocuML& cpd) {
    const SavedSale& sale = end.sale;
    // A fiscal station gets here even with 0 copies, and max() then still prints one note.
    if ((glo->impfiscal || end.copies) && dct->usane &&
        ask("Desea imprimir nota entrega de esta factura.", true, confirm))
        reports::printDeliveryNote(sale.control, std::max(1, end.copies));
    offerCheque(sale, cpd);
    if (cpd.montogiros) offerToPrintBills(sale.control);
}

/** Asks which notes and coins came in and which went out as change. A register that is not open counts nothing. */
void countCash(const SavedSale& sale, const SaleRules& rules) {
    // The sale is looked at first, so one that moved no cash does not check the register.
    if (sale.cashFlow.empty() || !passes(checkRegisterOpen(rules))) return;
    for (const CashFlow& cash : sale.cashFlow) {
        // A new context for each movement, so that nothing is carried over from the one before.
        Context context;
        context.control = sale.control;
        context.tiptran = docKind::invoice;
        context.concepto = cash.description;
        context.monto = cash.amount;
        runProcedure("MOVIMIENTOSCAJA", context);
    }
}

// Kinds not named here count as returns of an invoice. afterReturn() runs only for drafts that
// return a source document.
Event eventOfReturn(SaleKind kind) {
    if (kind == SaleKind::purchaseReturned) return Event::purchaseReturned;
    if (kind == SaleKind::supplierNoteReturned) return Event::supplierNoteReturned;
    return kind == SaleKind::noteReturned ? Event::deliveryNoteReturned : Event::invoiceReturned;
}

/** Prints a document that was just saved. Who may not reprint gets no more copies, wherever he is asked for them. */
void printSaved(const std::string& control, int copies) {
    reports::PrintRequest request;
    request.copies = copies;
    request.copiesFixed = !dct->reimprimeult;
    reports::printDocument(control, std::move(request));
}

/** Notifies of a return on a stored document, and prints its credit note and its advance. */
void afterReturn(SaleKind kind, const CpdocuML& cpd, int copies) {
    TiposDevolucion reason;
    reason.coddev = cpd.coddev;
    qv::getOrClear(reason);
    notify(eventOfReturn(kind), {{"document", cpd.numref},
                                 {"source", cpd.numrefdev},
                                 {"code", cpd.codigo},
                                 {"name", cpd.nombre},
                                 {"amount", cpd.montotot.text()},
                                 {"reason", reason.nombre}});
    // The notice has gone out by now: asking for no copies saves the paper, not the message.
    if (!copies) return;
    for (const std::string& control : papersOfReturn(cpd)) printSaved(control, copies);
}

const char* questionForLast(SaleKind kind) {
    switch (kind) {
        case SaleKind::deliveryNote:
            return "¿Desea imprimir la última Nota de Entrega o remisión, emitida?";
        case SaleKind::quote:
            return "¿Desea imprimir la última cotización emitida?";
        case SaleKind::returned:
            return "¿Desea imprimir la última Devolución de factura emitida?";
        case SaleKind::noteReturned:
        case SaleKind::purchaseReturned:
        case SaleKind::supplierNoteReturned:
            return "¿Desea imprimir la última devolución emitida?";
        // Orders would fall in here with the invoices, but addCommands() gives them no print
        // button.
        default:
            return "¿Desea imprimir la última factura emitida?";
    }
}

/**
 * Whether this station may print its last document of this kind again. Where invoices are fiscal or electronic, another
 * paper could be mistaken for a legal one.
 */
bool mayReprint(SaleKind kind) {
    if (kind == SaleKind::invoice || kindOf(kind).side == docSide::supplier) return true;
    // A station that is only electronic may reprint a quote but not a delivery note; one with a
    // fiscal printer may reprint neither.
    return !glo->impfiscal && !(glo->impelectronica && kind == SaleKind::deliveryNote);
}

/** Some shops print an invoice only with its seller's own format. False: he has none, and the user was told so. */
bool ensureFormat(const Draft& draft, const std::string& control) {
    if (!draft.rules.sellersFormat || draft.kind != SaleKind::invoice) return true;
    return reports::ensureSellerHasFormat(headerOf(control), "El facturador no posee formato de factura asignada.");
}

/** Prints the station's last document again. An invoice comes in the currency that is in use now. */
void printLast(const Draft& draft) {
    const SaleKind kind = draft.kind;
    CpdocuML cpd;
    // Only the control number is remembered, so the document has to be read again, and it may have
    // been consumed or deleted since.
    cpd.control = lastSaved(kind);
    if (cpd.control.empty()) return message("Esta estación no ha emitido ningún documento de este tipo.");
    if (!qv::get(cpd)) return message("El último documento de este tipo ya no existe: fue consumido o eliminado.");
    // A fiscal receipt is reprinted by its own routine and does not go through the report formats
    // below.
    if (issuingOf(kind) == Issuing::receipt) return ReimprimirFacturaFiscal(cpd.control);
    if (!ensureFormat(draft, cpd.control)) return;
    reports::PrintRequest request;
    if (kind == SaleKind::invoice) {
        // Rate and symbol are changed in this copy of the header only, which is handed to the
        // report; nothing is stored.
        cpd.factorcambio = dct->factorcambio;
        cpd.signomoneda = dct->signomoneda;
        request.headers = {cpd};
    }
    reports::printDocument(cpd.control, std::move(request));
}

}  // namespace

// `group` is the control under which the bills are printed; offerPapers() passes that of the sale.
void offerToPrintBills(const std::string& group) {
    offerToPrint(group, reports::printBills, "los giros o letras de cambio",
                 "Finalizada la impresión de giros o letras de cambio|Desea re-imprimir los giros o letras de cambio.");
}

AfterSale::AfterSale(Draft& draft) : draft_(draft) { readElectronicSettings(); }

// Returns whether a legal number is shown, so that the caller can show the document's own number
// otherwise. Only an invoice can have one here.
bool AfterSale::addNumber(Window& w, std::int32_t& toCome) {
    const Issuing way = draft_.kind == SaleKind::invoice ? issuingOf(draft_.kind, draft_.rules) : Issuing::none;
    // The issuing by tables shows the caller's `toCome`; the other ways show the last number kept
    // in dct.
    if (way == Issuing::receipt)
        w.text("Ult. Control Fiscal:", dct->ultimocontrolfiscal, "n08");
    else if (way != Issuing::none)
        w.text("Ult. Control Elect.:", way == Issuing::tables ? toCome : dct->ultimocontrolelec, "n_10");
    return way != Issuing::none;
}

void AfterSale::addPending(Window& w) {
    if (issuingOf(draft_.kind, draft_.rules) == Issuing::none) return;
    // The condition reads pending_ itself, so the warning goes away once countPending() finds
    // nothing and empties it.
    w.text("Por emitir:", pending_).tone(Tone::warning).showIf([this] { return !pending_.empty(); });
}

void AfterSale::addCommands(Window& w, const std::function<void()>& done) {
    if (draft_.kind == SaleKind::order) return;
    // `done` is copied into the callbacks, since they run long after this call has returned. It
    // follows the work, whatever reprint() decided to do.
    const auto print = [this, done] {
        reprint();
        done();
    };
    w.command("&Imprimir", print).icon("printer").tip("Imprimir el último documento emitido.");
    if (!synchronises()) return;
    const auto send = [this, done] {
        sendPending();
        done();
    };
    w.command("Sincroni&zar", send)
        .icon("refresh-cw")
        .tip("Verifica las facturas electrónicas y envía las que faltan.");
}

bool AfterSale::synchronises() const {
    const Issuing way = issuingOf(draft_.kind, draft_.rules);
    return way == Issuing::service || way == Issuing::tables;
}

void AfterSale::sendPending() {
    synchronise();
    // Synchronising may have issued some of the documents, so the old count no longer holds.
    countPending();
}

bool AfterSale::opened() {
    // The answer is kept until the end: even at a station that is not ready, waiting documents are
    // counted and shown.
    const bool ready = readyToIssue(draft_.kind);
    const bool ofInvoice = draft_.kind == SaleKind::returned && draft_.returnsSource();
    if (ofInvoice && !synchronises()) leaveCreditNotes();  // the program may have died before it did
    countPending();
    return ready;
}

/**
 * How the document becomes legal. The return of an electronic invoice is electronic at whatever station, and that of an
 * invoice that never was one is not. Nor are goods issued that are worth nothing any more.
 */
Issuing AfterSale::wayOf(const qv::Number& total) const {
    // A document that returns nothing goes the station's own way. At a receipt station the return
    // of an electronic invoice still gets electronicWay(), and that of a plain one a receipt. At a
    // service station the return of a plain invoice gets none, and so does a return with a total
    // of 0.
    const Issuing own = issuingOf(draft_.kind, draft_.rules);
    if (!draft_.returnsSource()) return own;
    if (!total || draft_.kind != SaleKind::returned) return Issuing::none;
    if (isElectronic(draft_.cpd.controldev)) return electronicWay();
    return own == Issuing::receipt ? own : Issuing::none;
}

void AfterSale::totalling() {
    // The mark is set before the totals window can save the sale, so a document whose issuing is
    // interrupted is already listed as pending. isElectronic() may throw on the way here, at a
    // time when nothing has been saved.
    if (wayOf(draft_.totals().total()) != Issuing::none) pending::mark(draft_.control(), draft_.puntosrebajaiva);
}

void AfterSale::saved(const SaleEnd& end) {
    // A sale put on hold is not a finished document: it is neither issued, printed nor counted.
    if (end.sale.held) return;
    const SavedSale& sale = end.sale;
    const bool invoice = draft_.kind == SaleKind::invoice;
    // `way` is what this station does, `wanted` below what this document needs.
    const Issuing way = issuingOf(draft_.kind, draft_.rules);
    if (sale.opensDrawer) openDrawer();
    afterSaving(sale.number, [&] {
        const Issuing wanted = wayOf(sale.total);
        if (wanted == Issuing::none) return;
        // They differ only for the credit note of an electronic invoice at a station that works
        // another way, which therefore leaves it to the others.
        if (wanted == way)
            issueSaved(sale.control, draft_.kind, draft_.rules);
        else
            leaveCreditNotes();
    });
    afterSaving(sale.number, [&] {
        // Counted after the issuing above, so that the sale itself is included only if it still
        // waits.
        countPending();
        if (invoice && way != Issuing::none)
            notifyAbove(Event::saleAboveMaximum, sale.total, {{"document", sale.number}, {"code", sale.customer}});
    });
    afterSaving(sale.number, [&] {
        // A receipt station prints no report here, as the fiscal printer makes its document.
        // Otherwise a seller without the format he needs stops the print, though not the steps
        // after it.
        if (end.copies && way != Issuing::receipt && ensureFormat(draft_, sale.control))
            printSaved(sale.control, end.copies);
    });
    if (invoice) afterSaving(sale.number, [&] { offerPapers(end, headerOf(sale.control)); });
    if (draft_.returnsSource())
        afterSaving(sale.number, [&] { afterReturn(draft_.kind, headerOf(sale.control), end.copies); });
    afterSaving(sale.number, [&] { countCash(sale, draft_.rules); });
    if (invoice && sale.patientShare)
        message("Recuerda generar la factura a cargo del paciente por un monto de " +
                    qv::show(qv::Number(sale.patientShare), "n-17.2"),
                Icon::warning, "Mensaje al usuario");
    if (invoice && dct->muestraresumen) MuestraResumen(sale);
}

/** Issues what is pending, then prints the last document again. The sale on the screen stays as it is. */
void AfterSale::reprint() {
    const SaleKind kind = draft_.kind;
    // Counted anew, since the text on the screen may be older than the last document issued.
    countPending();
    if (!pending_.empty()) {
        const bool all = issuePending(kind, draft_.rules);
        countPending();
        // Stops without a message, because the button has already done something. When all pending
        // receipts were just issued, the last one is fresh from the printer and needs no second
        // print.
        if (!mayReprint(kind) || !dct->reimprimeult || (all && issuingOf(kind) == Issuing::receipt)) return;
    }
    // Reached without the right to reprint only when nothing was pending, so here the cashier does
    // need an answer.
    if (!dct->reimprimeult) return message("Ud. no está autorizado para reimprimir el último documento.");
    if (!mayReprint(kind))
        return message("Esta estación emite documentos fiscales: desde aquí solo se reimprimen facturas.", Icon::info);
    if (ask(questionForLast(kind), false, confirm)) printLast(draft_);
}

void AfterSale::issueWaiting() {
    issuePending(draft_.kind, draft_.rules);
    countPending();
}

void AfterSale::countPending() {
    // Where the station issues nothing, the count is 0 without asking for the list.
    const std::size_t count =
        issuingOf(draft_.kind, draft_.rules) == Issuing::none ? 0 : pending::documents(draft_.kind).size();
    // One gives "1 documento (botón Imprimir)", three give "3 documentos (botón Imprimir)". Zero
    // gives an empty text, by which reprint() and the warning know that nothing waits.
    pending_ = count ? std::to_string(count) + (count == 1 ? " documento" : " documentos") + " (botón Imprimir)" : "";
}

}  // namespace shop::sales
