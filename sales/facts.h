#pragma once
#include <string>

#include "data/tables/inventml.h"
#include "runtime/windows/window.h"

/** What a seller wants to know of a product, in cards of three rows. The window calls follow() when it computes. */
class ProductFacts {
  public:
    ProductFacts(ui::Window& w, InventML& inv) : w_(w), inv_(inv) {}
    ProductFacts(const ProductFacts&) = delete;

    /** Cards come and go with this; without it they always show. */
    void showIf(const bool& shown) { shown_ = &shown; }

    void prices(bool withTax = true, bool margins = false);
    void stock();
    void costs(bool all = true);  // for those who may see them; not all: only the last one
    void warehouses();            // stock and place in each

    /** "Ref. A-12 · acero inoxidable · IVA 16%" */
    std::string summary() const;
    void follow();

  private:
    ui::Control& figure(const std::string& caption, qv::Variable value, const std::string& picture = "n-17.2b");

    ui::Window& w_;
    InventML& inv_;
    const bool* shown_ = nullptr;
    qv::Decimal<2, 17> taxed_[3], lastCost_, averageCost_;  // with tax
    qv::Decimal<3, 17> stock_;
};
