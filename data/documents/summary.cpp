#include "data/documents/summary.h"

#include <algorithm>
#include <functional>
#include <set>
#include <utility>
#include <vector>

#include "data/documents/header_query.h"
#include "data/documents/kinds.h"
#include "data/documents/remaining_amounts.h"
#include "runtime/store/view.h"

using qv::Number;

namespace shop {

namespace {

using Documents = std::vector<CpdocuML>;

/** The share that an amount has of a document's net amount. */
Number netOf(const CpdocuML& document, const Number& paid) {
    return (document.montosub * paid / (document.montotot - document.montoretimp)).rounded(2);
}

std::vector<std::string> textsOf(const Documents& documents, const char* field) {
    std::set<std::string> texts;
    for (const CpdocuML& document : documents)
        if (std::string text = document.field(field).read().asText(); !text.empty()) texts.insert(std::move(text));
    return {texts.begin(), texts.end()};
}

/** Adds up the documents of some days. What it needs of others, it reads for all of them at once. */
class Adding {
  public:
    /** Each document is added to the summary that `summaryFor` answers for its day. */
    Adding(std::uint8_t side, qv::Date from, qv::Date to, std::function<Summary&(qv::Date)> summaryFor)
        : side_(side), from_(from), to_(to), summaryFor_(std::move(summaryFor)) {}

    void addInvoices();
    void addReturns();
    void addCreditNotes();

  private:
    template <class Take>
    void eachOf(const char* kind, bool whole, Take take);
    HeaderQuery ofParties(const Documents& documents, const char* kind) const;
    Summary& addAmounts(const CpdocuML& cpd, int sign);
    void addPaidAndOwed(const CpdocuML& invoice, const Number& owedByBills);

    const std::uint8_t side_;
    qv::Date from_, to_;
    const std::function<Summary&(qv::Date)> summaryFor_;
};

/** Documents of another type than 0 were entered by hand or belong to a receipt. */
template <class Take>
void Adding::eachOf(const char* kind, bool whole, Take take) {
    CpdocuML cpd;
    qv::View documents(cpd, CpdocuML::keycpd09);
    documents.only(cpd.tiptran, kind).only(cpd.tipreg, side_);
    documents.name("DESDE", from_).name("HASTA", to_);
    documents.where("fechas", "FECEMIS >= DESDE AND FECEMIS <= HASTA AND TIPODOC = 0");
    if (!whole)
        documents.need({cpd.control, cpd.codigo, cpd.controldev, cpd.montobru, cpd.montodes, cpd.montosub, cpd.montoimp,
                        cpd.montotot, cpd.montocos, cpd.montopagf, cpd.montosal, cpd.montoimpr, cpd.montoimpl,
                        cpd.montoimp2, cpd.montoimp3, cpd.montoretimp, cpd.montogiros, cpd.fecemis});
    while (documents.next()) take(cpd);
}

HeaderQuery Adding::ofParties(const Documents& documents, const char* kind) const {
    HeaderQuery query("KEYCPD03");
    query.where("\"TIPREG\"=" + std::to_string(side_)).among("CODIGO", textsOf(documents, "CODIGO"));
    query.equal("TIPTRAN", kind);
    return query;
}

Summary& Adding::addAmounts(const CpdocuML& cpd, int sign) {
    Summary& sum = summaryFor_(cpd.fecemis);
    sum.gross += cpd.montobru * sign;
    sum.discounts += cpd.montodes * sign;
    sum.net += cpd.montosub * sign;
    sum.vat += (cpd.montoimp + cpd.montoimpr + cpd.montoimpl) * sign;
    sum.tax2 += cpd.montoimp2 * sign;
    sum.tax3 += cpd.montoimp3 * sign;
    sum.total += cpd.montotot * sign;
    sum.costs += cpd.montocos * sign;
    sum.profit = sum.net - sum.costs;
    return sum;
}

/** On the day of the sale both together are the whole net amount. */
void Adding::addPaidAndOwed(const CpdocuML& invoice, const Number& owedByBills) {
    Summary& sum = summaryFor_(invoice.fecemis);
    const Number paid = invoice.montopagf - invoice.montogiros, cash = netOf(invoice, paid);
    sum.cash += cash;
    sum.credit += netOf(invoice, paid + owedByBills + invoice.montosal) - cash;
}

/** Bills that were signed at the sale are owed until they are paid, their interest last. */
void Adding::addInvoices() {
    Documents billed;
    eachOf(docKind::invoice, false, [&](const CpdocuML& invoice) {
        ++addAmounts(invoice, 1).invoices;
        if (invoice.montogiros) return billed.push_back(invoice);
        addPaidAndOwed(invoice, 0);
    });
    if (billed.empty()) return;
    HeaderQuery bills = ofParties(billed, docKind::bill);
    bills.among("CONTROLGIR", textsOf(billed, "CONTROL")).where(R"("MONTOSAL">0)");
    std::map<std::string, Money> owed;
    qv::Text<19> invoice;
    Money balance;
    for (qv::Statement& rows = bills.select(R"("CONTROLGIR","MONTOSAL")"); rows.next({invoice, balance});)
        owed[invoice.str()] += balance;
    for (const CpdocuML& each : billed)
        addPaidAndOwed(each, std::min<Number>(owed[each.control.str()], each.montogiros));
}

/** What a return gives back was paid at the sale, as far as that goes. The rest was collected later. */
void Adding::addReturns() {
    Documents paidBack;
    eachOf(docKind::invoiceReturn, false, [&](const CpdocuML& back) {
        ++addAmounts(back, -1).returns;
        if (back.montopagf || back.montosal) paidBack.push_back(back);
    });
    const std::vector<std::string> invoices = textsOf(paidBack, "CONTROLDEV");
    std::map<std::string, Money> paidAtSale;  // of the invoices that were not paid in full
    if (!invoices.empty()) {
        HeaderQuery partlyPaid("KEYCPD01");
        partlyPaid.among("CONTROL", invoices).where(R"("MONTOPAGF"-"MONTOGIROS"+"MONTORETIMP"<"MONTOTOT")");
        for (const CpdocuML& invoice : partlyPaid.read())
            paidAtSale[invoice.control.str()] = netOf(invoice, invoice.montopagf - invoice.montogiros);
    }
    const auto givenBack = [](const CpdocuML& back) { return netOf(back, back.montopagf + back.montosal); };
    std::erase_if(paidBack, [&](const CpdocuML& back) {
        if (paidAtSale.contains(back.controldev.str())) return false;
        summaryFor_(back.fecemis).cash -= givenBack(back);
        return true;
    });
    if (paidBack.empty()) return;
    Documents all =
        ofParties(paidBack, docKind::invoiceReturn).among("CONTROLDEV", textsOf(paidBack, "CONTROLDEV")).read();
    std::ranges::sort(all, {}, &CpdocuML::rid);
    for (const CpdocuML& back : all) {
        Money& left = paidAtSale[back.controldev.str()];
        const Number part = std::min<Number>(left, givenBack(back));
        left -= part;
        if (back.fecemis >= from_ && back.fecemis <= to_) summaryFor_(back.fecemis).cash -= part;
    }
}

/** A credit note lowers the net amount by what it took of it. */
void Adding::addCreditNotes() {
    Documents notes;
    for (const char* kind : {docKind::creditOnInvoice, docKind::creditOnBill})
        eachOf(kind, true, [&](const CpdocuML& note) {
            if (meaningOf(note) == NoteMeaning::discount) notes.push_back(note);
        });
    if (notes.empty()) return;
    HeaderQuery credited("KEYCPD01");
    Documents documents = credited.among("CONTROL", textsOf(notes, "CONTROLDOC")).read();
    // The summary does not have invoices that were entered by hand either.
    std::erase_if(documents, [](const CpdocuML& each) { return each.tiptran == docKind::invoice && each.tipodoc; });
    const RemainingAmounts left(documents);
    for (const CpdocuML& note : notes) {
        const AmountParts* taken = left.takenBy(note);
        if (taken) summaryFor_(note.fecemis).notes += taken->exempt + taken->base();
    }
}

void addUp(std::uint8_t side, qv::Date from, qv::Date to, const std::function<Summary&(qv::Date)>& summaryFor) {
    Adding adding(side, from, to, summaryFor);
    adding.addInvoices();
    adding.addReturns();
    if (side == docSide::customer) adding.addCreditNotes();
}

}  // namespace

Summary summaryOf(std::uint8_t side, qv::Date from, qv::Date to) {
    Summary sum;
    addUp(side, from, to, [&](qv::Date) -> Summary& { return sum; });
    return sum;
}

std::map<qv::Date, Summary> dailySummaries(std::uint8_t side, qv::Date from, qv::Date to) {
    std::map<qv::Date, Summary> days;
    addUp(side, from, to, [&](qv::Date day) -> Summary& { return days[day]; });
    return days;
}

}  // namespace shop
