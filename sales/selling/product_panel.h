#pragma once
#include <string>

#include "data/money.h"
#include "data/tables/inventml.h"
#include "runtime/windows/window.h"

namespace shop::sales {

/** What a seller wants to know of a product, in cards of three rows. Call follow() whenever the product has changed. */
class ProductPanel {
  public:
    ProductPanel(ui::Window& w, InventML& inv) : w_(w), inv_(inv) {}
    ProductPanel(const ProductPanel&) = delete;

    /** Shows the cards only while this variable is true. Without this call they always show. */
    void showIf(const bool& shown) { shown_ = &shown; }

    void addPrices(bool withTax = true, bool margins = false);
    void addStock();
    void addCosts(bool all = true);  // for those who may see them; not all: only the last one
    void addWarehouses();            // stock and place in each

    /** Describes the product in one line: "Ref. A-12 · acero inoxidable · IVA 16%" */
    std::string summary() const;
    void follow();

  private:
    ui::Control& addFigure(const std::string& caption, qv::Variable value, const std::string& picture = "n-17.2b");

    ui::Window& w_;
    InventML& inv_;
    const bool* shown_ = nullptr;
    Money taxed_[3], lastCost_, averageCost_;  // with tax
    qv::Decimal<3, 17> stock_;
};

}  // namespace shop::sales
