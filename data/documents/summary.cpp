#include "data/documents/summary.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <optional>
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

/** Whether an invoice was paid, credited or returned since it was sold. */
bool isChanged(const CpdocuML& invoice) {
    return invoice.montosal != invoice.montotot - invoice.montoretimp - invoice.montopagf;
}

/** What an invoice still holds, and what of it is net. */
struct Held {
    Number amount, net;

    /** Once goods came back, their bills can be owed for more than that. The rest counts as it was sold. */
    Number netPartOf(const Number& paid, const CpdocuML& invoice) const {
        const Number here = std::min(paid, amount);
        return (net * here / amount).rounded(2) + netOf(invoice, paid - here);
    }
};

/**
 * What returns gave back of the money that was paid at the sale. They take from it as far as it goes; the rest that they
 * gave back was collected later.
 */
class Refunds {
  public:
    struct Part {
        Money amount, net;
    };
    /** The returns are all those of the invoices. */
    Refunds(const Documents& invoices, Documents returns) {
        std::map<std::string, Money> left;
        for (const CpdocuML& invoice : invoices) left[invoice.control.str()] = invoice.montopagf - invoice.montogiros;
        std::ranges::sort(returns, {}, &CpdocuML::rid);
        for (const CpdocuML& back : returns) {
            Money& paid = left[back.controldev.str()];
            const Money given = std::min<Number>(paid, back.montopagf + back.montosal), net = netOf(back, given);
            paid -= given;
            parts_[back.control.str()] = {given, net};
            Part& all = parts_[back.controldev.str()];
            all.amount += given;
            all.net += net;
        }
    }
    /** Of a return, or of all those of an invoice. Nothing is known of other documents. */
    std::optional<Part> of(const CpdocuML& document) const {
        const auto found = parts_.find(document.control.str());
        return found == parts_.end() ? std::nullopt : std::optional(found->second);
    }

  private:
    std::map<std::string, Part> parts_;
};

std::vector<std::string> textsOf(const Documents& documents, const char* field) {
    std::set<std::string> texts;
    for (const CpdocuML& document : documents)
        if (std::string text = document.field(field).read().asText(); !text.empty()) texts.insert(std::move(text));
    return {texts.begin(), texts.end()};
}

/** Hands documents on in groups while they are read. Call finish() after the last one. */
class Grouping {
  public:
    explicit Grouping(std::function<void(const Documents&)> take) : take_(std::move(take)) {}
    void add(const CpdocuML& document) {
        group_.push_back(document);
        if (group_.size() == documentsAtOnce) finish();
    }
    void finish() {
        if (const Documents group = std::exchange(group_, {}); !group.empty()) take_(group);
    }

  private:
    const std::function<void(const Documents&)> take_;
    Documents group_;
};

/** Adds up the documents of some days. What it needs of others, it reads for many of them at once. */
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
    Documents returnsOf(const Documents& invoices) const;
    std::map<std::string, Money> owedByBills(const Documents& invoices) const;
    std::map<std::string, Held> heldBy(const Documents& invoices, const Documents& returns) const;
    Summary& addAmounts(const CpdocuML& cpd, int sign);
    void addPaidAndOwed(const CpdocuML& invoice);
    void addChangedInvoices(const Documents& changed);
    void takeOffRefunds(const Documents& paidBack);
    void addDiscounts(const Documents& notes);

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
        documents.need({cpd.control,     cpd.codigo,     cpd.controldev,       cpd.montobru,       cpd.montodes,
                        cpd.montosub,    cpd.montoimp,   cpd.montotot,         cpd.montocos,       cpd.montopagf,
                        cpd.montosal,    cpd.montoimpr,  cpd.montoimpl,        cpd.montoimp2,      cpd.montoimp3,
                        cpd.montoretimp, cpd.montogiros, cpd.fecemis,          cpd.tiptran,        cpd.porimp,
                        cpd.porimpr,     cpd.porimpl,    cpd.baseimponibleiva, cpd.baseimponibler, cpd.baseimponiblel});
    while (documents.next()) take(cpd);
}

HeaderQuery Adding::ofParties(const Documents& documents, const char* kind) const {
    HeaderQuery query("KEYCPD03");
    std::vector<std::string> parties = textsOf(documents, "CODIGO");
    parties.emplace_back();  // a document can lack its party, and a list cannot be empty
    query.where("\"TIPREG\"=" + std::to_string(side_)).among("CODIGO", parties);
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
void Adding::addPaidAndOwed(const CpdocuML& invoice) {
    Summary& sum = summaryFor_(invoice.fecemis);
    const Number cash = netOf(invoice, invoice.montopagf);
    sum.cash += cash;
    sum.credit += netOf(invoice, invoice.montopagf + invoice.montosal) - cash;
}

/** What is paid and owed of an invoice is divided by what it still holds: what came back is no longer to be paid. */
void Adding::addChangedInvoices(const Documents& changed) {
    const Documents returns = returnsOf(changed);
    const Refunds refunds(changed, returns);
    const std::map<std::string, Held> all = heldBy(changed, returns);
    std::map<std::string, Money> bills = owedByBills(changed);
    for (const CpdocuML& invoice : changed) {
        const Held& held = all.at(invoice.control.str());
        const Refunds::Part back = refunds.of(invoice).value_or(Refunds::Part());
        const Number paid = invoice.montopagf - invoice.montogiros - back.amount;
        const Number owed = invoice.montosal + std::min<Number>(bills[invoice.control.str()], invoice.montogiros);
        const Number cash = held.netPartOf(paid, invoice);
        Summary& sum = summaryFor_(invoice.fecemis);
        sum.cash += back.net + cash;
        sum.credit += held.netPartOf(paid + owed, invoice) - cash;
    }
}

Documents Adding::returnsOf(const Documents& invoices) const {
    return ofParties(invoices, docKind::invoiceReturn).among("CONTROLDEV", textsOf(invoices, "CONTROL")).read();
}

/** Bills that were signed at the sale are owed until they are paid, their interest last. */
std::map<std::string, Money> Adding::owedByBills(const Documents& invoices) const {
    std::map<std::string, Money> owed;
    Documents billed;
    std::ranges::copy_if(invoices, std::back_inserter(billed), [](const CpdocuML& one) { return one.montogiros != 0; });
    if (billed.empty()) return owed;
    HeaderQuery bills = ofParties(billed, docKind::bill);
    bills.among("CONTROLGIR", textsOf(billed, "CONTROL")).where(R"("MONTOSAL">0)");
    qv::Text<19> invoice;
    Money balance;
    for (qv::Statement& rows = bills.select(R"("CONTROLGIR","MONTOSAL")"); rows.next({invoice, balance});)
        owed[invoice.str()] += balance;
    return owed;
}

std::map<std::string, Held> Adding::heldBy(const Documents& invoices, const Documents& returns) const {
    std::map<std::string, Held> all;
    if (side_ == docSide::customer) {
        const RemainingAmounts left(invoices);
        for (const CpdocuML& invoice : invoices) {
            const AmountParts& parts = left.of(invoice);
            all[invoice.control.str()] = {std::max<Number>(parts.total() - parts.withheld, 0), parts.net()};
        }
        return all;
    }
    for (const CpdocuML& invoice : invoices)
        all[invoice.control.str()] = {invoice.montotot - invoice.montoretimp, invoice.montosub};
    for (const CpdocuML& back : returns) {
        Held& held = all[back.controldev.str()];
        held = {held.amount - back.montotot + back.montoretimp, held.net - back.montosub};
    }
    return all;
}

void Adding::addInvoices() {
    Grouping changed([this](const Documents& invoices) { addChangedInvoices(invoices); });
    eachOf(docKind::invoice, false, [&](const CpdocuML& invoice) {
        ++addAmounts(invoice, 1).invoices;
        const bool isOpen = invoice.montopagf || invoice.montosal;
        if (invoice.montogiros || (isOpen && isChanged(invoice)))
            changed.add(invoice);
        else
            addPaidAndOwed(invoice);
    });
    changed.finish();
}

void Adding::addReturns() {
    Grouping paidBack([this](const Documents& returns) { takeOffRefunds(returns); });
    eachOf(docKind::invoiceReturn, false, [&](const CpdocuML& back) {
        ++addAmounts(back, -1).returns;
        if (back.montopagf || back.montosal) paidBack.add(back);
    });
    paidBack.finish();
}

void Adding::takeOffRefunds(const Documents& paidBack) {
    Documents partlyPaid;
    if (const std::vector<std::string> invoices = textsOf(paidBack, "CONTROLDEV"); !invoices.empty()) {
        HeaderQuery query("KEYCPD01");
        query.among("CONTROL", invoices).where(R"("MONTOPAGF"-"MONTOGIROS"+"MONTORETIMP"<"MONTOTOT")");
        partlyPaid = query.read();
    }
    const Refunds refunds(partlyPaid, partlyPaid.empty() ? Documents() : returnsOf(partlyPaid));
    for (const CpdocuML& back : paidBack) {
        const std::optional<Refunds::Part> ofSale = refunds.of(back);  // all of other invoices was paid at the sale
        summaryFor_(back.fecemis).cash -= ofSale ? Number(ofSale->net) : netOf(back, back.montopagf + back.montosal);
    }
}

void Adding::addCreditNotes() {
    Grouping discounts([this](const Documents& notes) { addDiscounts(notes); });
    for (const char* kind : {docKind::creditOnInvoice, docKind::creditOnBill})
        eachOf(kind, true, [&](const CpdocuML& note) {
            if (meaningOf(note) == NoteMeaning::discount) discounts.add(note);
        });
    discounts.finish();
}

/** A credit note lowers the net amount by what it took of it. */
void Adding::addDiscounts(const Documents& notes) {
    HeaderQuery credited("KEYCPD01");
    Documents documents = credited.among("CONTROL", textsOf(notes, "CONTROLDOC")).read();
    // The summary does not have invoices that were entered by hand either.
    std::erase_if(documents, [](const CpdocuML& each) { return each.tiptran == docKind::invoice && each.tipodoc; });
    const RemainingAmounts left(documents);
    for (const CpdocuML& note : notes) {
        const AmountParts* taken = left.takenBy(note);
        if (taken) summaryFor_(note.fecemis).notes += taken->net();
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
