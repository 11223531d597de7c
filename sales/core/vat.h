#pragma once
#include <functional>
#include <vector>

#include "sales/core/draft.h"

namespace shop::sales {

/**
 * A lower VAT rate for invoices paid by electronic means. Ask `offered`, then the cashier; while this lives the lines at
 * rate A are at the lower one, and go back exactly to what they were unless the document was saved. Only saving stores
 * the lower rate, so a program that dies leaves none behind.
 *
 *     ReducedVat reduced(draft);
 *     if (reduced.offered() && ask("¿Paga factura con medios electrónicos?")) reduced.apply();
 *     … the totals window …
 */
class ReducedVat {
  public:
    /** `onCredit`: the full window was asked for with a till's "Total crédito". */
    explicit ReducedVat(Draft& draft, bool shortWindow = false, bool onCredit = false);
    ~ReducedVat();
    ReducedVat(const ReducedVat&) = delete;
    ReducedVat& operator=(const ReducedVat&) = delete;

    bool offered() const { return rate_ != 0; }
    /** Lowers the lines that are at rate A now. Where there is none, the receipt tells of no reduction. */
    void apply();
    void undo();
    /** The draft's lines as they are without a lower rate: it belongs to the payment, so a held sale does not keep it. */
    static std::vector<Line> atFullRate(const Draft& draft, std::vector<Line> lines);

  private:
    void change(const std::function<void(DetMovML&)>& each);

    Draft& draft_;
    qv::Number rate_;
    std::uint8_t points_ = 0;
};

}  // namespace shop::sales
