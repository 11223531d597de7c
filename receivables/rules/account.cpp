#include "receivables/rules/account.h"

#include <algorithm>
#include <tuple>

#include "data/company/session.h"
#include "data/documents/kinds.h"
#include "data/notify/notify.h"
#include "runtime/values/picture.h"
#include "sales/core/header_query.h"
#include "sales/core/settlement_rows.h"

using qv::Number;

namespace shop::receivables {

namespace {

bool isOwed(const qv::TextField& kind) {
    return kind == docKind::invoice || kind == docKind::debitNote || kind == docKind::bill;
}

void addTo(AccountTotals& totals, const Movement& row) {
    totals.debits += row.debit;
    (row.tiptran == docKind::customerAdvance ? totals.advances : totals.credits) += row.credit;
}

}  // namespace

std::span<const std::string> owedKinds() {
    static const std::string kinds[] = {docKind::invoice, docKind::debitNote, docKind::bill};
    return kinds;
}

bool Movement::hasBalance() const {
    return isOwed(tiptran) || tiptran == docKind::customerAdvance || tiptran == docKind::creditNote;
}

Account accountOf(const std::string& customer) {
    const std::string unlisted[] = {docKind::invoiceReturn, docKind::deliveryNote,  docKind::quote,
                                    docKind::heldInvoice,   docKind::customerOrder, docKind::deliveryReturn};
    sales::HeaderQuery query("KEYCPD02");
    query.where(R"("TIPREG"=1)").equal("CODIGO", customer).among("TIPTRAN", unlisted, false);
    qv::Statement& rows = query.select(R"("CONTROL","CONTROLDOC","TIPTRAN","NUMREF","NUMDOC","COM_FISCAL","FECEMIS",)"
                                       R"("FECVENC","DESCRIP1","ODC","MONTOTOT","MONTOSAL")");
    Account account;
    Movement row;
    qv::Text<30> numdoc;
    Money total;
    while (rows.next({row.control, row.controldoc, row.tiptran, row.number, numdoc, row.com_fiscal, row.fecemis,
                      row.fecvenc, row.descrip1, row.odc, total, row.montosal})) {
        const bool owed = isOwed(row.tiptran), own = owed || row.tiptran == docKind::customerAdvance;
        row.kind = (own ? "" : "  ") + row.tiptran.str();
        if (!own && !numdoc.empty()) row.number = numdoc;
        row.debit = owed ? total : Money();
        row.credit = owed ? Number() : -total;
        addTo(account.totals, row);
        account.movements.push_back(row);
    }
    const auto place = [](const Movement& m) {
        return std::tuple<const std::string&, bool, const std::string&>(m.controldoc, !(m.control == m.controldoc),
                                                                        m.control);
    };
    if (!std::ranges::is_sorted(account.movements, {}, place)) std::ranges::sort(account.movements, {}, place);
    account.totals.movements = account.totals.debits + account.totals.credits;
    account.totals.customer = account.totals.movements + account.totals.advances;
    return account;
}

std::vector<OpenItem> openItemsOf(const std::string& customer) {
    sales::HeaderQuery query("KEYCPD03");
    query.where(R"("TIPREG"=1 AND "MONTOSAL"<>0)").equal("CODIGO", customer).among("TIPTRAN", owedKinds());
    qv::Statement& rows = query.select(
        R"("CONTROL","TIPTRAN","NUMREF","COM_FISCAL","FECEMIS","FECVENC","DESCRIP1","MONTOSAL","MONTOTOT",)"
        R"("MONTORETIMP","BASEIMPONIBLEIVA"+"BASEIMPONIBLER"+"BASEIMPONIBLEL","PORIMP","PORRETIMP")");
    std::vector<OpenItem> items;
    OpenItem item;
    while (
        rows.next({item.control, item.tiptran, item.numref, item.com_fiscal, item.fecemis, item.fecvenc, item.descrip1,
                   item.montosal, item.montotot, item.montoretimp, item.base, item.porimp, item.porretimp}))
        items.push_back(item);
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
            .montotot = cpd.montotot,
            .montoretimp = cpd.montoretimp,
            .base = cpd.baseimponibleiva + cpd.baseimponibler + cpd.baseimponiblel,
            .porimp = cpd.porimp,
            .porretimp = Number(cpd.porretimp),
            .montopag = amount};
}

Money markedTotal(std::span<const OpenItem> items) {
    Money total;
    for (const OpenItem& item : items) total += item.montopag;
    return total;
}

qv::Verdict checkMarkedAmount(const Number& amount, const Number& balance) {
    if (amount < 0) return negativeAmount;
    return amount > balance ? "El monto no puede ser mayor que el saldo." : "";
}

qv::Verdict checkSettlingDate(std::span<const OpenItem> items, qv::Date date) {
    if (std::ranges::none_of(items, [date](const OpenItem& item) { return date < item.fecemis; })) return {};
    return "La fecha de pago o abono no puede ser menor a la fecha de emisión o expedición del documento.";
}

qv::Verdict checkDueDateChange(const CpdocuML& invoice) {
    if (!dct->modificavctocxc) return notAuthorised;
    if (!invoice.montosal) return "La factura seleccionada no posee saldo.";
    return invoice.diasven ? "" : "La factura seleccionada no tiene dias de vencimiento.";
}

qv::Verdict changeDueDate(const std::string& control, qv::Date delivered) {
    CpdocuML invoice;
    invoice.control = control;
    if (!qv::get(invoice)) return "La factura seleccionada ya no existe.";
    if (qv::Verdict verdict = checkDueDateChange(invoice); verdict.refused()) return verdict;
    sales::setDueDate(invoice, delivered + invoice.diasven);
    invoice.fechaentrega = delivered;
    qv::update(invoice);
    notify(Event::dueDate, {{"document", invoice.numref.str()},
                            {"code", invoice.codigo.str()},
                            {"day", qv::show(invoice.fecvenc, "d06")}});
    return {};
}

}  // namespace shop::receivables
