/*
 * Works out what customers' sales still hold by replaying their history. The constructor collects
 * the sales and groups of bills asked for, follows the credit notes that link them until nothing
 * new turns up, then applies notes and returns in the order of `rid`. One that counts changes its
 * Sale, or through takeFromBills() the sales behind a group. The public questions read these
 * figures, while takeNote() and takeDiscount() go on changing them in memory, so a second call
 * starts from what the first one left.
 */
#include "data/documents/remaining_amounts.h"

#include <algorithm>
#include <set>
#include <utility>

#include "data/documents/header_query.h"
#include "data/documents/kinds.h"

using qv::Number;

namespace shop {

namespace {

HeaderQuery ofCustomers(const std::vector<std::string>& customers, std::initializer_list<std::string> kinds) {
    HeaderQuery query("KEYCPD03");
    query.where(R"("TIPREG"=1)").among("CODIGO", customers).among("TIPTRAN", {kinds.begin(), kinds.size()});
    return query;
}

HeaderQuery onDocuments(std::span<const std::string> documents, std::initializer_list<std::string> kinds) {
    HeaderQuery query("KEYCPD11");
    query.among("CONTROLDOC", documents).among("TIPTRAN", {kinds.begin(), kinds.size()});
    return query;
}

std::vector<std::string> customersOf(std::span<const CpdocuML> documents) {
    std::set<std::string> codes;
    for (const CpdocuML& document : documents) codes.insert(document.codigo.str());
    return {codes.begin(), codes.end()};
}

}  // namespace

NoteMeaning meaningOf(const CpdocuML& note) {
    constexpr int ofReceipt = 1, ofReturn = 3;  // CPD:TIPODOC
    if (note.tipodoc == ofReturn) return NoteMeaning::goodsReturned;
    // Asked before the test for a receipt: a note that carries a bill key took over a debt, even
    // if its TIPODOC is 1.
    if (!note.controlgir.empty() || qv::clip(note.numdoc.str()).ends_with(" P/G")) return NoteMeaning::turnedIntoBills;
    if (note.tipodoc == ofReceipt) return NoteMeaning::paid;
    // A receipt stores its discounts like taxes that are withheld, but those name their concept.
    const bool isReceiptsDiscount = note.desdemodulo == "CxC" && note.codret.empty();
    // With COMORETIMP set, a note from "CxC" without CODRET is a discount, and with a CODRET it is
    // paid. Without COMORETIMP it is a discount either way.
    return note.comoretimp && !isReceiptsDiscount ? NoteMeaning::paid : NoteMeaning::discount;
}

bool isWithheldVat(const CpdocuML& note) {
    const bool isOtherNoteOfReceipt = note.desdemodulo == "CxC" && !note.tipodoc;  // a discount or another tax
    return note.tiptran == docKind::withholdingNote || (note.comoretimp && !isOtherNoteOfReceipt);
}

RemainingAmounts::RemainingAmounts(std::span<const CpdocuML> documents, Reading reading)
    : reading_(reading), customers_(customersOf(documents)) {
    for (const CpdocuML& document : documents) {
        // A bill without CONTROLGIR belongs to no group and is left out; take() then answers its
        // whole amount as unbooked.
        if (document.tiptran != docKind::bill)
            addSale(document);
        else if (!document.controlgir.empty())
            bills_.try_emplace(document.controlgir);
    }
    // The linked sales come first, since they complete the list of groups whose bills are read
    // next.
    std::vector<CpdocuML> changes = readLinked();
    if (!bills_.empty()) std::ranges::move(readNotesOnBills(), std::back_inserter(changes));
    // What a note takes depends on what is left by then, so notes on sales, notes on bills and
    // returns have to be merged into one sequence.
    std::ranges::sort(changes, {}, &CpdocuML::rid);
    for (const CpdocuML& change : changes) apply(change);
}

std::vector<CpdocuML> RemainingAmounts::rows(HeaderQuery& query) const {
    return reading_ == locked ? query.lock() : query.read();
}

/** The bills of a sale share its key. */
void RemainingAmounts::addSale(const CpdocuML& document) {
    sales_[document.control].left = AmountParts::of(document);
    if (document.montogiros) bills_[document.control].debts[document.control] = document.montogiros;
}

/**
 * Reads what credit notes and returns took of the sales. Bills can have taken over several sales, and a sale can be
 * spread over several groups of bills. What one sale cannot give the others give, so all that are linked are read.
 */
std::vector<CpdocuML> RemainingAmounts::readLinked() {
    std::set<Key> knownBills, knownSales;
    // Answers the keys not seen in an earlier round and marks them as seen, which is what ends the
    // loop.
    const auto unread = [](const auto& all, std::set<Key>& known) {
        std::vector<std::string> keys;
        for (const auto& [key, value] : all)
            if (known.insert(key).second) keys.push_back(key.str());
        return keys;
    };
    std::vector<CpdocuML> changes;
    for (;;) {
        // Debts before sales, because they can bring in more sales for this same round. Example:
        // invoice A has a note of group G, which also took over B. Round one finds G, round two
        // adds B and reads its notes, round three finds no new sale and returns.
        if (const std::vector<std::string> groups = unread(bills_, knownBills); !groups.empty()) readDebts(groups);
        const std::vector<std::string> sales = unread(sales_, knownSales);
        if (sales.empty()) return changes;
        std::ranges::move(readNotesAndReturns(sales), std::back_inserter(changes));
    }
}

/** The bills that took over debts later share a key with the notes that they left on those. */
void RemainingAmounts::readDebts(const std::vector<std::string>& groups) {
    HeaderQuery notes = ofCustomers(customers_, {docKind::creditOnInvoice, docKind::creditOnDebitNote});
    // A group's key can be that of the sale it was issued with, so the groups are looked up as
    // documents too.
    std::vector<std::string> behind = groups;
    for (const CpdocuML& note : notes.among("CONTROLGIR", groups).read()) {
        bills_[note.controlgir].debts[note.controldoc] += note.montotot;
        behind.push_back(note.controldoc.str());
    }
    std::erase_if(behind, [this](const std::string& key) { return sales_.contains(Key(key)); });
    if (!behind.empty()) {
        HeaderQuery headers("KEYCPD01");
        for (const CpdocuML& document : headers.among("CONTROL", behind).read())
            if (document.tiptran == docKind::invoice || document.tiptran == docKind::debitNote) addSale(document);
    }
    // Debts whose document was not found go, because takeFromBills() looks up each one in sales_
    // with at(), which throws on an unknown key.
    for (const std::string& group : groups)
        std::erase_if(bills_[group].debts, [this](const auto& debt) { return !sales_.contains(debt.first); });
}

std::vector<CpdocuML> RemainingAmounts::readNotesAndReturns(const std::vector<std::string>& sales) {
    HeaderQuery notes =
        onDocuments(sales, {docKind::creditOnInvoice, docKind::creditOnDebitNote, docKind::incomeTaxWithheld});
    HeaderQuery returns = ofCustomers(customers_, {docKind::invoiceReturn});
    std::vector<CpdocuML> changes = rows(notes);
    for (const CpdocuML& note : changes)
        if (!note.controlgir.empty()) bills_.try_emplace(note.controlgir);
    std::ranges::move(rows(returns.among("CONTROLDEV", sales)), std::back_inserter(changes));
    return changes;
}

/** A sale can have dozens of bills, so no question names them all. */
std::vector<CpdocuML> RemainingAmounts::readNotesOnBills() {
    std::vector<std::string> groups, bills;
    for (const auto& [key, group] : bills_) groups.push_back(key.str());
    HeaderQuery ofGroups = ofCustomers(customers_, {docKind::bill});
    qv::Statement& found = ofGroups.among("CONTROLGIR", groups).select(R"("CONTROL","CONTROLGIR","MONTOTOT")");
    for (CpdocuML bill; found.next({bill.control, bill.controlgir, bill.montotot});) {
        groupOf_[bill.control] = bill.controlgir;
        bills_[bill.controlgir].owed += bill.montotot;
        bills.push_back(bill.control.str());
    }
    std::vector<CpdocuML> notes;
    for (std::size_t from = 0; from < bills.size(); from += documentsAtOnce) {
        const auto some = std::span(bills).subspan(from, std::min(documentsAtOnce, bills.size() - from));
        HeaderQuery onSome = onDocuments(some, {docKind::creditOnBill, docKind::creditOnInvoice});
        std::ranges::move(rows(onSome), std::back_inserter(notes));
    }
    return notes;
}

void RemainingAmounts::apply(const CpdocuML& change) {
    if (change.tiptran == docKind::invoiceReturn) return applyReturn(change);
    // What stands for bills or a return passes through without effect. takenBy_ gets discounts
    // only, so takenBy() answers nullptr for a note of another meaning, even if it lies on one of
    // these documents.
    if (change.tiptran == docKind::incomeTaxWithheld || meaningOf(change) == NoteMeaning::paid)
        addWithheld(change);
    else if (meaningOf(change) == NoteMeaning::discount)
        takenBy_[change.control] = applyNote(change);
}

/** Withheld VAT is undone alike, whenever it was withheld. Older returns undid none. */
void RemainingAmounts::applyReturn(const CpdocuML& change) {
    Sale& sale = sales_.at(change.controldev);
    AmountParts returned = AmountParts::of(change);
    // The return tells one sum of VAT withheld, split here by what is left of each kind: with 60
    // from the sale, 20 from later and 40 returned, 40 * 20 / 80 = 10 is later and 30 stays.
    const Money later = returned.withheld * sale.vatWithheld / (sale.left.withheld + sale.vatWithheld);
    returned.withheld -= later;
    sale.vatWithheld -= later;
    // Needs sale.left as it was before the return, so takeStored() comes last: of 500 withheld on,
    // goods with 250 of a base of 1000 take off 125.
    if (change.montoret) sale.baseWithheld -= sale.baseWithheld * returned.base() / sale.left.base();
    sale.incomeTax -= change.montoret;
    sale.left.takeStored(returned);
}

/** A sale notes its whole base even where the customer withheld on a part of it. Then the tax tells the base. */
void RemainingAmounts::addWithheld(const CpdocuML& note) {
    const auto sale = sales_.find(note.controldoc);
    if (sale == sales_.end()) return;  // it is on a bill
    if (note.tiptran == docKind::incomeTaxWithheld) {
        sale->second.incomeTax += note.montotot;
        // At 2 % on a noted base of 1000, a tax of 20 confirms the base. A tax of 8 would be 0.8
        // %, so the base is taken as 8 * 100 / 2 = 400.
        const bool onNotedBase = note.porret == decltype(note.porret)(note.montoret * 100 / note.baseimponible);
        sale->second.baseWithheld += onNotedBase ? Number(note.baseimponible) : note.montoret * 100 / note.porret;
    } else if (isWithheldVat(note)) {
        sale->second.vatWithheld += note.montotot;
    }
}

/** A stored note that tells no rates took from all alike. */
AmountParts RemainingAmounts::applyNote(const CpdocuML& note) {
    if (const auto bill = groupOf_.find(note.controldoc); bill != groupOf_.end()) {
        const Taking taking = note.comoretimp ? &AmountParts::takeDiscount : &AmountParts::takeNote;
        return takeFromBills(bills_.at(bill->second), note.montotot, taking, &note);
    }
    Sale& sale = sales_.at(note.controldoc);
    sale.notes.push_back(note);
    const std::optional<AmountParts> stored = AmountParts::ofNote(note);
    const bool tellsItsParts = stored && (stored->base() || stored->withheld);
    if (!tellsItsParts || note.comoretimp) return sale.left.takeDiscount(note.montotot);
    sale.left.takeStored(*stored);
    return *stored;
}

/** Only interest can be forgiven without taking anything of an invoice. */
Money RemainingAmounts::Bills::excess() const {
    // With 110 owed for debts of 100, interest is 10; if 25 came from no invoice, 15 is excess.
    Money interest = owed;
    for (const auto& [key, debt] : debts) interest -= debt;
    return std::max<Number>(outside - std::max<Number>(interest, 0), 0);
}

/**
 * Rounds the sums of all notes and of all debts so far. So the shares of a note make up its amount, and bills that are
 * credited in full take exactly the debts behind them.
 */
AmountParts RemainingAmounts::takeFromBills(Bills& bills, const Number& amount, Taking taking, const CpdocuML* note) {
    const Number before = bills.credited, after = before + amount;
    bills.credited = after;
    AmountParts taken;
    Money debts, lacking;
    const auto takeFrom = [&](AmountParts& left, const Money& part) {
        AmountParts parts = (left.*taking)(part);
        lacking += parts.unbooked;
        parts.unbooked = 0;
        taken += parts;
    };
    for (const auto& [key, debt] : bills.debts) {
        const Money withThis = debts + debt;
        const auto credited = [&](const Number& all) {
            // The difference of two rounded running sums: with 110 owed for debts of 60 and 40, a
            // first note of 55 takes 30 and then 50 - 30 = 20. The 5 that remain are interest.
            return Money(withThis * all / bills.owed) - Money(debts * all / bills.owed);
        };
        const Money share = credited(after) - credited(before);
        debts = withThis;
        Sale& sale = sales_.at(key);
        takeFrom(sale.left, share);
        if (note) sale.notes.push_back(*note);
    }
    // Offers the shortfall to each sale in turn. exchange() empties `lacking` before the call, and
    // takeFrom() puts back what this one cannot give either.
    for (const auto& [key, debt] : bills.debts) takeFrom(sales_.at(key).left, std::exchange(lacking, Money()));
    // The parts count before the VAT withheld at the sale, the note's amount after it, hence the
    // addition. The remainder is what no sale gave.
    taken.unbooked = amount + taken.withheld - taken.total();
    bills.outside += taken.unbooked;
    return taken;
}

Money RemainingAmounts::vatToWithhold(const CpdocuML& document) const {
    const auto sale = sales_.find(document.control);
    if (sale == sales_.end()) return {};
    const AmountParts& left = sale->second.left;
    return std::max<Number>(left.vat() - left.withheld - sale->second.vatWithheld, 0);
}

Money RemainingAmounts::baseToWithhold(const CpdocuML& document) const {
    const Sale& sale = sales_.at(document.control);
    // A credit note lowers the base but not baseWithheld: after tax on 1000 and a credit of 200,
    // 800 - 1000 gives 0.
    return std::max<Number>(sale.left.base() - sale.baseWithheld, 0);
}

Money RemainingAmounts::amountToWithhold(const CpdocuML& document) const {
    const Sale& sale = sales_.at(document.control);
    return std::max<Number>(sale.left.total() - sale.left.withheld - sale.baseWithheld, 0);
}

WithheldTaxes RemainingAmounts::withheldOn(const CpdocuML& invoice, const AmountParts& goods) const {
    const Sale& sale = sales_.at(invoice.control);
    const AmountParts& left = sale.left;
    const Money vat = left.withheld + sale.vatWithheld;
    const Money shareOfVat = vat * goods.vat() / left.vat(), incomeTax = sale.incomeTax * goods.base() / left.base();
    // Tax that would exceed the worth of the goods he keeps: 180 withheld and 100 kept make at
    // least 80 go back, even if the share is less.
    const Number atLeast = vat + sale.incomeTax - (left.total() - goods.total());
    const Money all = std::min<Number>(std::max<Number>(shareOfVat + incomeTax, atLeast), goods.total());
    // What goes beyond the income tax's share counts as VAT, up to all that was withheld of it;
    // the remainder falls to income tax.
    const Money ofVat = std::clamp<Number>(all - incomeTax, 0, vat);
    return {ofVat, all - ofVat};
}

AmountParts RemainingAmounts::take(const CpdocuML& document, const Number& amount, Taking taking) {
    if (document.tiptran != docKind::bill) {
        AmountParts taken = (sales_.at(document.control).left.*taking)(amount);
        if (hasBills()) excess_ += taken.unbooked;
        return taken;
    }
    if (const auto group = bills_.find(document.controlgir); group != bills_.end()) {
        const Money before = group->second.excess();
        AmountParts taken = takeFromBills(group->second, amount, taking);
        // Bills::excess() covers the stored notes too, so only the difference counts: a rise from
        // 5 to 12 adds 7.
        excess_ += group->second.excess() - before;
        return taken;
    }
    AmountParts outside;
    outside.unbooked = amount;
    return outside;
}

AmountParts RemainingAmounts::takeNote(const CpdocuML& document, const Number& amount) {
    return take(document, amount, &AmountParts::takeNote);
}

AmountParts RemainingAmounts::takeDiscount(const CpdocuML& document, const Number& amount) {
    return take(document, amount, &AmountParts::takeDiscount);
}

}  // namespace shop
