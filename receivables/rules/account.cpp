/*
 * Reads a customer's account from the stored document headers and decides what may be done to it.
 * The database delivers sums by kind, a view delivers the rows to show, and documents that can be
 * settled come as OpenItem values, on which callers mark amounts in montopag. The checks write
 * nothing and answer with a verdict, which is empty when the action may go on. Only changeDueDate
 * stores anything: it reads the invoice again, checks it, updates it and then notifies.
 */
#include "receivables/rules/account.h"

#include <algorithm>
#include <tuple>

#include "data/company/session.h"
#include "data/documents/header.h"
#include "data/documents/header_query.h"
#include "data/documents/kinds.h"
#include "data/documents/remaining_amounts.h"
#include "data/notify/notify.h"
#include "runtime/values/picture.h"
#include "sales/core/settlement_rows.h"

using qv::Number;

namespace shop::receivables {

namespace {

// Has to name the same kinds as owedKinds(). The totals go by this test and the queries for open
// documents by that list, so a kind added to one alone would count as debt without being offered
// for settlement, or the reverse.
bool isOwed(const qv::TextField& kind) {
    return kind == docKind::invoice || kind == docKind::debitNote || kind == docKind::bill;
}

// Both totalsOf and selectMovements leave these kinds out, so the totals cover the same kinds as
// the rows shown. The array is static because the span only points at it.
std::span<const std::string> unlistedKinds() {
    static const std::string kinds[] = {docKind::invoiceReturn, docKind::deliveryNote,  docKind::quote,
                                        docKind::heldInvoice,   docKind::customerOrder, docKind::deliveryReturn};
    return kinds;
}

}  // namespace

std::span<const std::string> owedKinds() {
    static const std::string kinds[] = {docKind::invoice, docKind::debitNote, docKind::bill};
    return kinds;
}

bool Movement::hasBalance() const {
    return isOwed(tiptran) || tiptran == docKind::customerAdvance || tiptran == docKind::creditNote;
}

AccountTotals totalsOf(const std::string& customer) {
    HeaderQuery query("KEYCPD_SALDO");
    query.where(R"("TIPREG"=1)").equal("CODIGO", customer).among("TIPTRAN", unlistedKinds(), false);
    AccountTotals totals;
    qv::Text<10> kind;
    Money sum;
    for (qv::Statement& kinds = query.sumByKey(R"sql("TIPTRAN",SUM("MONTOTOT"))sql", 3); kinds.next({kind, sum});) {
        // Whatever is neither owed nor an advance counts as a credit. Invoices of 500, credit
        // notes of 120 and advances of 80 give debits 500, credits -120 and advances -80, hence
        // movements 380 and a customer balance of 300.
        if (isOwed(kind))
            totals.debits += sum;
        else
            (kind == docKind::customerAdvance ? totals.advances : totals.credits) -= sum;
    }
    totals.movements = totals.debits + totals.credits;
    totals.customer = totals.movements + totals.advances;
    return totals;
}

void selectMovements(qv::View& view, CpdocuML& cpd, qv::Text<25>& customer) {
    // This first condition lets the loop put " and " before each kind without a special case.
    std::string listed = "CPD:CODIGO <> ''";
    for (const std::string& kind : unlistedKinds()) listed += " and CPD:TIPTRAN <> '" + kind + "'";
    view.only(cpd.tipreg, docSide::customer).only(cpd.codigo, customer).where("kinds", listed);
    view.need({cpd.control, cpd.controldoc, cpd.tiptran, cpd.numref, cpd.numdoc, cpd.com_fiscal, cpd.fecemis,
               cpd.fecvenc, cpd.descrip1, cpd.odc, cpd.montotot, cpd.montosal});
}

Movement movementOf(const CpdocuML& cpd) {
    // Rows that stand by themselves show their own numref; the others are indented and show
    // numdoc, or numref if that is empty. A credit note is among the indented ones, although
    // hasBalance() counts it.
    const bool owed = isOwed(cpd.tiptran), own = owed || cpd.tiptran == docKind::customerAdvance;
    return {.control = cpd.control,
            .controldoc = cpd.controldoc,
            .tiptran = cpd.tiptran,
            .kind = (own ? "" : "  ") + cpd.tiptran.str(),
            .number = own || cpd.numdoc.empty() ? cpd.numref.str() : cpd.numdoc.str(),
            .com_fiscal = cpd.com_fiscal,
            .fecemis = cpd.fecemis,
            .fecvenc = cpd.fecvenc,
            .descrip1 = cpd.descrip1,
            .odc = cpd.odc,
            .debit = owed ? Number(cpd.montotot) : Number(),
            .credit = owed ? Number() : -cpd.montotot,
            .montosal = cpd.montosal};
}

Account accountOf(const std::string& customer) {
    Account account{{}, totalsOf(customer)};
    CpdocuML cpd;
    // Declared before the view, so that it is destroyed after it.
    qv::Text<25> code = customer;
    qv::View view(cpd, CpdocuML::keycpd02);
    selectMovements(view, cpd, code);
    while (view.next()) account.movements.push_back(movementOf(cpd));
    return account;
}

std::vector<OpenItem> openItemsOf(const std::string& customer) {
    HeaderQuery query("KEYCPD_SALDO");
    query.where(R"("TIPREG"=1 AND "MONTOSAL"<>0)").equal("CODIGO", customer).among("TIPTRAN", owedKinds());
    qv::Statement& rows =
        query.selectByKey(R"("CONTROL","TIPTRAN","NUMREF","COM_FISCAL","FECEMIS","FECVENC","DESCRIP1","MONTOSAL",)"
                          R"("AFECTALIBRO")");
    std::vector<OpenItem> items;
    // One item serves for all rows. The query does not fill montopag, which therefore stays zero
    // in each copy.
    OpenItem item;
    while (rows.next({item.control, item.tiptran, item.numref, item.com_fiscal, item.fecemis, item.fecvenc,
                      item.descrip1, item.montosal, item.afectalibro}))
        items.push_back(item);
    // Numbers are compared as text, so "10" comes before "9". The control decides between equal
    // ones.
    std::ranges::sort(items, {},
                      [](const OpenItem& i) { return std::tie(i.tiptran.str(), i.numref.str(), i.control.str()); });
    return items;
}

OpenItem openItem(const CpdocuML& cpd, const Number& amount) {
    return {.control = cpd.control,
            .tiptran = cpd.tiptran,
            .numref = cpd.numref,
            .com_fiscal = cpd.com_fiscal,
            .fecemis = cpd.fecemis,
            .fecvenc = cpd.fecvenc,
            .descrip1 = cpd.descrip1,
            .montosal = cpd.montosal,
            .afectalibro = cpd.afectalibro,
            .montopag = amount};
}

Money markedTotal(std::span<const OpenItem> items) {
    Money total;
    for (const OpenItem& item : items) total += item.montopag;
    return total;
}

// The flag means "outside the book", hence the negation. An empty list gives false.
bool anyInBook(std::span<const OpenItem> items) { return !std::ranges::all_of(items, &OpenItem::afectalibro); }

// Nothing here puts the headers in the order of `items`, so match them by control and not by
// position.
std::vector<CpdocuML> headersOf(std::span<const OpenItem> items) {
    std::vector<std::string> controls;
    for (const OpenItem& item : items) controls.push_back(item.control.str());
    return HeaderQuery("KEYCPD01").among("CONTROL", controls).read();
}

// The whole balance may be marked: with a balance of 100, 100 passes and 100.01 is refused.
qv::Verdict checkMarkedAmount(const Number& amount, const Number& balance) {
    if (amount < 0) return negativeAmount;
    return amount > balance ? "El monto no puede ser mayor que el saldo." : "";
}

qv::Verdict checkSettlingDate(std::span<const OpenItem> items, qv::Date date) {
    // The issue date itself is accepted, and so is an empty list.
    if (std::ranges::none_of(items, [date](const OpenItem& item) { return date < item.fecemis; })) return {};
    return "La fecha de pago o abono no puede ser menor a la fecha de emisión o expedición del documento.";
}

qv::Verdict checkStillSold(const RemainingAmounts& left, const Number& credited) {
    if (!left.excess()) return {};
    // With 300 credited and an excess of 120, the message offers a credit of up to 180. If the
    // excess takes up all 300, it only tells the user to pay.
    const Money most = credited - left.excess();
    return "El cliente devolvió mercancía que estos giros financiaron, y la devolución le dejó un anticipo para "
           "pagarlos.|" +
           (most ? "Acredite hasta " + qv::show(Number(most), "n-23.2") + ", y pague el resto" : "Páguelos") +
           " con ese anticipo en la pestaña \"Pago o Abono\".";
}

qv::Verdict checkDueDateChange(const CpdocuML& invoice) {
    if (!dct->modificavctocxc) return notAuthorised;
    if (!invoice.montosal) return "La factura seleccionada no posee saldo.";
    return invoice.diasven ? "" : "La factura seleccionada no tiene días de vencimiento.";
}

qv::Verdict changeDueDate(const std::string& control, qv::Date delivered) {
    CpdocuML invoice;
    invoice.control = control;
    if (!qv::get(invoice)) return "La factura seleccionada ya no existe.";
    // The check runs on the row just read, so a balance settled since the user chose the invoice
    // is noticed. It also ensures that there are days to add: 30 days from a delivery on 1 March
    // give 31 March.
    if (qv::Verdict verdict = checkDueDateChange(invoice); verdict.refused()) return verdict;
    setDueDate(invoice, delivered + invoice.diasven);
    invoice.fechaentrega = delivered;
    qv::update(invoice);
    // Comes after the update, so that nobody is told of a date whose storing failed with an
    // exception.
    notify(Event::dueDate, {{"document", invoice.numref.str()},
                            {"code", invoice.codigo.str()},
                            {"day", qv::show(invoice.fecvenc, "d06")}});
    return {};
}

}  // namespace shop::receivables
