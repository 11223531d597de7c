#include "data/documents/remaining_amounts.h"

#include <algorithm>

#include "data/documents/header_query.h"
#include "data/documents/kinds.h"

using qv::Number;

namespace shop {

namespace {

HeaderQuery ofCustomer(const std::string& customer, std::initializer_list<std::string> kinds) {
    HeaderQuery query("KEYCPD03");
    query.where(R"("TIPREG"=1)").equal("CODIGO", customer).among("TIPTRAN", {kinds.begin(), kinds.size()});
    return query;
}

HeaderQuery onDocuments(const std::vector<std::string>& documents, std::initializer_list<std::string> kinds) {
    HeaderQuery query("KEYCPD11");
    query.among("CONTROLDOC", documents).among("TIPTRAN", {kinds.begin(), kinds.size()});
    return query;
}

}  // namespace

NoteMeaning meaningOf(const CpdocuML& note) {
    constexpr int ofReceipt = 1, ofReturn = 3;  // CPD:TIPODOC
    if (note.tipodoc == ofReturn) return NoteMeaning::goodsReturned;
    if (!note.controlgir.empty() || qv::clip(note.numdoc.str()).ends_with(" P/G")) return NoteMeaning::turnedIntoBills;
    if (note.tipodoc == ofReceipt) return NoteMeaning::paid;
    // A receipt stores its discounts like taxes that are withheld, but those name their concept.
    const bool isReceiptsDiscount = note.desdemodulo == "CxC" && note.codret.empty();
    return note.comoretimp && !isReceiptsDiscount ? NoteMeaning::paid : NoteMeaning::discount;
}

RemainingAmounts::RemainingAmounts(std::span<const CpdocuML> documents, Reading reading)
    : reading_(reading), customer_(documents.empty() ? qv::Text<25>() : documents.front().codigo) {
    std::vector<std::string> groups;
    for (const CpdocuML& document : documents) {
        if (document.tiptran != docKind::bill)
            addSale(document);
        else if (!document.controlgir.empty())
            groups.push_back(groupOf_[document.control] = document.controlgir);
    }
    if (!groups.empty()) addSalesBehind(groups);
    if (sales_.empty()) return;
    std::vector<CpdocuML> changes = readNotesAndReturns();
    if (!bills_.empty()) std::ranges::move(readNotesOnBills(), std::back_inserter(changes));
    std::ranges::sort(changes, {}, &CpdocuML::rid);
    for (const CpdocuML& change : changes) apply(change);
}

std::vector<CpdocuML> RemainingAmounts::rows(HeaderQuery& query) const {
    return reading_ == locked ? query.lock() : query.read();
}

std::vector<std::string> RemainingAmounts::saleKeys() const {
    std::vector<std::string> keys;
    for (const auto& [key, sale] : sales_) keys.push_back(key.str());
    return keys;
}

/** The bills of a sale share its key. */
void RemainingAmounts::addSale(const CpdocuML& document) {
    sales_[document.control].left = AmountParts::of(document);
    if (document.montogiros) bills_[document.control].debts[document.control] = document.montogiros;
}

/** The bills that took over debts later share a key with the notes that they left on those. */
void RemainingAmounts::addSalesBehind(std::span<const std::string> groups) {
    std::vector<std::string> wanted(groups.begin(), groups.end());
    HeaderQuery notes = ofCustomer(customer_, {docKind::creditOnInvoice, docKind::creditOnDebitNote});
    for (const CpdocuML& note : notes.among("CONTROLGIR", groups).read()) wanted.push_back(note.controldoc.str());
    std::erase_if(wanted, [this](const std::string& key) { return sales_.contains(Key(key)); });
    if (wanted.empty()) return;
    HeaderQuery behind("KEYCPD01");
    for (const CpdocuML& document : behind.among("CONTROL", wanted).read())
        if (document.tiptran == docKind::invoice || document.tiptran == docKind::debitNote) addSale(document);
}

std::vector<CpdocuML> RemainingAmounts::readNotesAndReturns() {
    const std::vector<std::string> sales = saleKeys();
    HeaderQuery notes = onDocuments(sales, {docKind::creditOnInvoice, docKind::creditOnDebitNote});
    HeaderQuery returns = ofCustomer(customer_, {docKind::invoiceReturn});
    std::vector<CpdocuML> changes = rows(notes);
    for (const CpdocuML& note : changes)
        if (!note.controlgir.empty()) bills_.try_emplace(note.controlgir);
    std::ranges::move(rows(returns.among("CONTROLDEV", sales)), std::back_inserter(changes));
    return changes;
}

std::vector<CpdocuML> RemainingAmounts::readNotesOnBills() {
    std::vector<std::string> groups, bills;
    for (const auto& [key, group] : bills_) groups.push_back(key.str());
    // All debts are needed, also those on documents that nobody asked for: together their shares make up each note.
    HeaderQuery takenOver = ofCustomer(customer_, {docKind::creditOnInvoice, docKind::creditOnDebitNote});
    for (const CpdocuML& note : takenOver.among("CONTROLGIR", groups).read())
        bills_[note.controlgir].debts[note.controldoc] += note.montotot;
    for (const CpdocuML& bill : ofCustomer(customer_, {docKind::bill}).among("CONTROLGIR", groups).read()) {
        groupOf_[bill.control] = bill.controlgir;
        bills_[bill.controlgir].owed += bill.montotot;
        bills.push_back(bill.control.str());
    }
    if (bills.empty()) return {};
    HeaderQuery notes = onDocuments(bills, {docKind::creditOnBill, docKind::creditOnInvoice});
    return rows(notes);
}

/** A stored note that tells no rates took from all alike. */
void RemainingAmounts::apply(const CpdocuML& change) {
    if (change.tiptran == docKind::invoiceReturn) {
        AmountParts returned = AmountParts::of(change);
        returned.withheld = 0;
        return sales_.at(change.controldev).left.takeStored(returned);
    }
    if (meaningOf(change) != NoteMeaning::discount) return;
    if (const auto bill = groupOf_.find(change.controldoc); bill != groupOf_.end()) {
        takeFromBills(bills_.at(bill->second), change.montotot, &change);
        return;
    }
    Sale& sale = sales_.at(change.controldoc);
    sale.notes.push_back(change);
    const std::optional<AmountParts> stored = AmountParts::ofNote(change);
    const bool tellsItsParts = stored && (stored->base() || stored->withheld);
    if (tellsItsParts && !change.comoretimp)
        sale.left.takeStored(*stored);
    else
        sale.left.takeDiscount(change.montotot);
}

/**
 * Rounds the sums of all notes and of all debts so far. So the shares of a note make up its amount, and bills that are
 * credited in full take exactly the debts behind them.
 */
AmountParts RemainingAmounts::takeFromBills(Bills& bills, const Number& amount, const CpdocuML* note) {
    const Number before = bills.credited, after = before + amount;
    bills.credited = after;
    AmountParts taken;
    Money debts;
    for (const auto& [key, debt] : bills.debts) {
        const Money withThis = debts + debt;
        const auto credited = [&](const Number& all) {
            return Money(withThis * all / bills.owed) - Money(debts * all / bills.owed);
        };
        const Money share = credited(after) - credited(before);
        debts = withThis;
        const auto sale = sales_.find(key);
        if (sale == sales_.end()) continue;
        const bool ofReceipt = note && note->comoretimp;
        taken += ofReceipt ? sale->second.left.takeDiscount(share) : sale->second.left.takeNote(share);
        if (note) sale->second.notes.push_back(*note);
    }
    taken.unbooked = amount + taken.withheld - taken.total();
    return taken;
}

AmountParts RemainingAmounts::takeNote(const CpdocuML& document, const Number& amount) {
    if (document.tiptran != docKind::bill) return sales_.at(document.control).left.takeNote(amount);
    const auto group = bills_.find(document.controlgir);
    if (group != bills_.end()) return takeFromBills(group->second, amount);
    AmountParts outside;
    outside.unbooked = amount;
    return outside;
}

}  // namespace shop
