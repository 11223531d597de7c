#pragma once
#include <vector>

#include "sales/core/draft.h"

/**
 * A lower VAT rate for invoices paid by electronic means. Ask `offered`, then the cashier; while this lives the lines at
 * rate A are at the lower one, and go back exactly to what they were unless the document was saved.
 *
 *     ReducedVat reduced(draft);
 *     if (reduced.offered() && ask("¿Paga factura con medios electrónicos?")) reduced.apply();
 *     … the totals window …
 */
class ReducedVat {
  public:
    explicit ReducedVat(Draft& draft);
    ~ReducedVat();
    ReducedVat(const ReducedVat&) = delete;
    ReducedVat& operator=(const ReducedVat&) = delete;

    bool offered() const { return rate_ != 0; }
    void apply();
    void undo();

  private:
    Draft& draft_;
    qv::Number rate_;
    std::uint8_t points_ = 0;
    std::vector<Line> before_;
};
