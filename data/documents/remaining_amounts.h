#pragma once
#include <map>
#include <span>
#include <string>
#include <vector>

#include "data/documents/amount_parts.h"
#include "data/tables/cpdocuml.h"

namespace shop {

class HeaderQuery;

/** What a stored credit note on an invoice, a debit note or a bill stands for. */
enum class NoteMeaning : std::uint8_t {
    discount,         // it lowers what the document holds
    paid,             // money, or a tax that the customer withheld
    turnedIntoBills,  // bills took over the debt
    goodsReturned     // it settles with a return, which tells the amounts itself
};
NoteMeaning meaningOf(const CpdocuML& note);
/** Whether it is VAT that the customer withheld after the sale. Another tax that he withheld is not. */
bool isWithheldVat(const CpdocuML& note);

/** The taxes that a customer withheld on goods, at their sale or later. */
struct WithheldTaxes {
    Money vat, incomeTax;
    Money sum() const { return vat + incomeTax; }
};

/**
 * What a customer's invoices and debit notes still hold after their credit notes and returns, and what a further one
 * takes of them. All figures of credit notes and returns come from here, so that a sale which is credited and returned,
 * in any order and any number of parts, ends at zero in the customer's account, in the register and in the tax book.
 *
 *     RemainingAmounts left(invoices);                // reads their notes and returns
 *     AmountParts note = left.takeNote(invoice, 58);  // how a credit note over 58.00 splits
 *     AmountParts rest = left.of(invoice);            // goods that come back take theirs of it: rest.takeGoods(…)
 *
 * - A credit note takes from all parts of a document alike. So does the "Otra N/C" of a receipt.
 * - Whatever the customer paid takes nothing away: money, advances, bills, and the taxes that he withheld.
 * - A return undoes the taxes that he withheld on its goods. They are not paid back.
 * - A note on a bill takes from the invoices behind it, in the proportion in which the bills took them over. Interest is
 *   in no invoice, so it stays outside the tax book. What one of them cannot give any more, the others give.
 */
class RemainingAmounts {
  public:
    enum Reading : std::uint8_t {
        now,
        locked  // inside a transaction: nobody else can add a note before it ends
    };
    /** The documents are stored invoices, debit notes and bills of customers. */
    explicit RemainingAmounts(std::span<const CpdocuML> documents, Reading reading = now);

    /** What an invoice or a debit note still holds. */
    const AmountParts& of(const CpdocuML& document) const { return sales_.at(document.control).left; }
    /** The credit notes that lowered it, those on its bills too, in the order in which they were saved. */
    const std::vector<CpdocuML>& notesOn(const CpdocuML& document) const { return sales_.at(document.control).notes; }
    /** What a stored credit note took, or nullptr if it is on none of the documents. */
    const AmountParts* takenBy(const CpdocuML& note) const {
        const auto found = takenBy_.find(note.control);
        return found == takenBy_.end() ? nullptr : &found->second;
    }

    /** The VAT that the customer can still withhold of a document. A bill has none. */
    Money vatToWithhold(const CpdocuML& document) const;
    /** The base of an invoice or a debit note on which he has withheld no income tax yet. */
    Money baseToWithhold(const CpdocuML& document) const;
    /** The same of all that he owes for it, since some customers withhold on goods without VAT, too. */
    Money amountToWithhold(const CpdocuML& document) const;
    /**
     * What the customer withheld on goods of an invoice that come back, told at what they are worth now: the same share of
     * the VAT withheld as they have of the VAT that is left, and of the income tax as they have of the base. But the goods
     * that he keeps never keep more withheld tax than they are worth. What was withheld on a bill is not in it.
     */
    WithheldTaxes withheldOn(const CpdocuML& invoice, const AmountParts& goods) const;

    /** Whether bills took over some of these debts. */
    bool hasBills() const { return !bills_.empty(); }

    /** Takes from the document what a credit note of this amount takes, and answers it. */
    AmountParts takeNote(const CpdocuML& document, const qv::Number& amount);
    /** The same for the "Otra N/C" of a receipt, which leaves the VAT withheld at the sale as it is. */
    AmountParts takeDiscount(const CpdocuML& document, const qv::Number& amount);
    /**
     * How much of what was taken here would be a gift of money. Once financed goods have come back, their bills are still
     * owed, and the return has left the customer an advance to pay them with. Who forgave them too would pay him that.
     */
    const Money& excess() const { return excess_; }

  private:
    using Key = qv::Text<19>;
    /** An invoice or a debit note. */
    struct Sale {
        AmountParts left;
        std::vector<CpdocuML> notes;
        Money vatWithheld;   // after it was saved
        Money incomeTax;     // that was withheld
        Money baseWithheld;  // on which it was
    };
    /** Bills that were issued together. */
    struct Bills {
        Money owed, credited;        // their sums, interest included
        Money outside;               // the part of `credited` that no invoice gave
        std::map<Key, Money> debts;  // that they took over, by the key of the invoice or debit note

        Money excess() const;
    };
    using Taking = AmountParts (AmountParts::*)(const qv::Number& amount);

    std::vector<CpdocuML> rows(HeaderQuery& query) const;
    void addSale(const CpdocuML& document);
    std::vector<CpdocuML> readLinked();
    void readDebts(const std::vector<std::string>& groups);
    std::vector<CpdocuML> readNotesAndReturns(const std::vector<std::string>& sales);
    std::vector<CpdocuML> readNotesOnBills();
    void apply(const CpdocuML& change);
    void applyReturn(const CpdocuML& change);
    void addWithheld(const CpdocuML& note);
    AmountParts applyNote(const CpdocuML& note);
    AmountParts take(const CpdocuML& document, const qv::Number& amount, Taking taking);
    AmountParts takeFromBills(Bills& bills, const qv::Number& amount, Taking taking, const CpdocuML* note = nullptr);

    const Reading reading_;
    const std::vector<std::string> customers_;
    std::map<Key, Sale> sales_;
    std::map<Key, Bills> bills_;  // by the key that bills of one group share
    std::map<Key, Key> groupOf_;  // of each bill
    std::map<Key, AmountParts> takenBy_;
    Money excess_;
};

}  // namespace shop
