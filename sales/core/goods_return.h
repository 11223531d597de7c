#pragma once
#include <optional>
#include <string>
#include <vector>

#include "data/documents/remaining_amounts.h"
#include "data/money.h"
#include "runtime/verdict.h"
#include "sales/core/draft.h"

namespace shop::sales {

/** The kind of return that takes goods back on an invoice or on a delivery note of this side. */
SaleKind returnKind(std::uint8_t side, bool ofDeliveryNote);
/** The stored documents with this number that such a return can name. "12" also finds "000012". */
std::vector<CpdocuML> sourcesNumbered(SaleKind kind, std::string_view number);

/** A line of the source that can still come back, or a component of one. */
struct ReturnLine {
    DetMovML sold;
    Ampliada amp;
    std::vector<std::string> soldSerials;
    std::vector<ReturnLine> parts;

    qv::Number pending;                // what can come back; components have none of their own
    qv::Number quantity;               // what comes back, as it was typed
    std::vector<std::string> out;      // the serials that can come back
    std::vector<std::string> serials;  // those that do
    Money amount;                      // what that quantity is worth now, without taxes

    /** How many serials the quantity needs. Old documents may name fewer than they sold. */
    std::size_t serialsNeeded() const;
    bool lacksSerials() const;  // the line or one of its components
};

/**
 * Goods that come back on a stored invoice or delivery note. It keeps the draft's lines and header in step with the
 * quantities; nothing is stored before the draft is saved. What credit notes have taken from an invoice no longer comes
 * back: it looks like a further global discount. The customer gets back what he gave in money, and the taxes that he
 * withheld on these goods are undone.
 *
 *     Draft draft(SaleKind::returned, SaleRules::now(SaleVariant::returns));
 *     GoodsReturn back(draft);
 *     back.open(invoice);
 *     back.setQuantity(0, 2);
 *     draft.cpd.coddev = "MD";
 *     back.proposeRefund();
 *     if (back.check().ok() && back.checkRefund().ok()) saveSale(draft);
 *
 * Whatever reads the database or changes the lines may throw DbError.
 */
class GoodsReturn {
  public:
    explicit GoodsReturn(Draft& draft) : draft_(draft) {}

    /** Begins a new draft for this source, with all quantities at 0. After a refusal there is no source. */
    [[nodiscard]] qv::Verdict open(const CpdocuML& source);
    /** Begins a new draft without a source. */
    void close();
    /** Reads the source again and keeps what was typed. True: another station has changed its lines. */
    bool refresh();

    bool isOpen() const { return !source_.control.empty(); }
    const CpdocuML& source() const { return source_; }
    const std::vector<ReturnLine>& lines() const { return lines_; }
    /** The customer's credit notes that have lowered what the goods are worth. */
    const std::vector<CpdocuML>& creditNotes() const { return creditNotes_; }

    /** A quantity that cannot come back stays as it was typed, and counts for nothing until it is corrected. */
    void setQuantity(std::size_t line, const qv::Number& quantity);
    void returnEverything();
    /** `part` is the number of a component, or -1 for the line itself. */
    void setSerials(std::size_t line, int part, std::vector<std::string> serials);

    qv::Verdict checkQuantity(std::size_t line) const;
    /** Whether the return can go to its totals: quantities, serials, reason, warehouse and date. */
    qv::Verdict check() const;

    /** What becomes of the total, which is always the sum of the four amounts after it. */
    struct Refund {
        Money total;
        Money withheld;  // by the customer, of both taxes
        Money lowered;   // of the source's balance
        Money paidOut;
        Money advance;
        Money payable;    // the most that can be paid out
        Money billsOwed;  // what open bills of the source still owe
    };
    const Refund& refund() const { return refund_; }
    /** Reads what the source and its bills owe now, and pays out all that can be. */
    void proposeRefund();
    /** This much is paid out: to the card as much as the sale took by card and no return has given back, the rest in cash. */
    void payOut(const qv::Number& amount);
    /** The same amount, in the cash, cheque, card and instruments of this header. */
    void payOutAs(const CpdocuML& parts);
    qv::Verdict checkRefund() const;

  private:
    void readSource();
    void readCreditNotes();
    AmountParts deletedGoods(const std::vector<Line>& sold) const;
    AmountParts missingFrom(const CpdocuML& header, const std::vector<Line>& lines) const;
    void takeHeader();
    void assign(ReturnLine& line, const qv::Number& quantity) const;
    void proposeSerials(ReturnLine& line) const;
    void fillDraft();
    Line comingBack(const ReturnLine& line, const ReturnLine& whole) const;
    std::size_t rateOf(const DetMovML& det) const;
    AmountParts partsOf(const std::vector<Line>& lines) const;
    void undoWithheldTaxes();
    void readCardMoney();
    void lowerToWorth(std::vector<Line>& lines) const;

    Draft& draft_;
    const SaleKindTraits& kind_ = kindOf(draft_.kind);
    CpdocuML source_;
    std::vector<ReturnLine> lines_;
    std::vector<CpdocuML> creditNotes_;
    std::optional<RemainingAmounts> remaining_;  // of a sale, after its credit notes and returns
    AmountParts deleted_;                        // goods that are still out, but have no line any more
    CpdocuML cardMoney_;                         // that can go back to the cards
    Refund refund_;
};

/**
 * What the customer paid for all that he still has of his invoice. Nothing, if a return that only copies the invoice pays him
 * the same, but for cents of rounding, and leaves no balance open. `rules` are those of that return.
 */
std::optional<Money> refundUnlikeCopy(const CpdocuML& invoice, const SaleRules& rules);

/** What of a source's line can still come back with a return of this kind. */
qv::Number pendingReturn(const DetMovML& sold, const SaleKindTraits& kind);

}  // namespace shop::sales
