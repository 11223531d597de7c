#pragma once
#include "data/tables/atributos.h"
#include "inventory/rules/product_store.h"
#include "runtime/windows/window.h"

namespace shop::inventory {

/** The pages of the product form with rows that belong to it: attributes, replacements, equivalents. */
class AttachedPages {
  public:
    AttachedPages(ui::Window& w, ui::Request request, InventML& inv, ProductDetails& with);
    AttachedPages(const AttachedPages&) = delete;

  private:
    void addAttributes();
    template <class Row>
    void addOthers(const char* tab, const char* heading, Attached<Row>& of, Row& row, qv::Text<15> Row::* other,
                   InventML& named, bool (*update)(ui::Request, Row&, const InventML&));
    void addButtons(ui::List& rows, ui::Hook<void()> adds, ui::Hook<void()> changes, ui::Hook<void()> removes);
    void apply();

    ui::Window& w_;
    const bool views_;
    InventML& inv_;
    ProductDetails& with_;
    AtributosxProducto pca_;
    Atributos atr_;
    ProdReemplazos prr_;
    ProdEquivalencias pre_;
    InventML replacement_, equivalent_;
    ui::List* values_ = nullptr;
};

/** Shows the components of a kit with the sums of their costs and prices, or lets the user change them. */
void ProPro_Brw(ui::Request request, const InventML& kit, Attached<ProPro>& parts);

}  // namespace shop::inventory
