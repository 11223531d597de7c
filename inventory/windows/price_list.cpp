/*
 * Lets the user adjust up to three prices by hand, product by product. PriceList holds the choices
 * (category, order, which prices) and the list they govern; changing a row opens Cambiaprecio_Frm
 * with the chosen prices. Entering the category field starts everything anew. Without a category
 * the products of all departments can still be shown, and `amongAll_` records that one of them is
 * being changed.
 */
#include <array>
#include <utility>

#include "data/company/session.h"
#include "data/lookups/lookups.h"
#include "data/money.h"
#include "data/products/fields.h"
#include "data/products/list.h"
#include "data/products/prices.h"
#include "data/tables/departml.h"
#include "inventory/windows/price_row.h"
#include "inventory/windows/product_lists.h"
#include "runtime/store/records.h"
#include "runtime/windows/field_rules.h"

using namespace ui;

namespace shop::inventory {

using By = ProductBrowse::By;

namespace {

using Chosen = std::array<bool, 3>;  // which prices may be changed

/** The three prices of one product; only the chosen ones are shown. */
bool Cambiaprecio_Frm(Request request, InventML& inv, const Chosen& chosen) {
    // This list only changes products; any other request ends here without a form.
    if (request != Request::Change) return false;
    Form w("Ajuste de precios", request, inv);
    Prices prices(inv, Prices::adjustment);
    TypedValues typed;  // no cost is corrected here
    w.group();
    w.text("Producto:", inv.codpro);
    w.text("Descripción:", inv.descrip1);
    w.text("", inv.descrip2).showIf([&] { return !inv.descrip2.empty(); });
    w.text("", inv.descrip3).showIf([&] { return !inv.descrip3.empty(); });
    w.group("Precios");
    // With the first and third price chosen, rows 1 and 3 appear. Without the permission to change
    // prices they are shown but locked.
    for (int n = 1; n <= 3; ++n)
        if (chosen[static_cast<std::size_t>(n - 1)])
            for (Control* field :
                 priceRow(w, inv, prices, typed, n, "Precio " + std::to_string(n) + ":", "% Utilidad:"))
                field->enable(dct->modifprecios);
    if (chosen == Chosen{}) w.text("Marque en «Cambiar» los precios que quiere ajustar.").tone(Tone::muted);
    Money cost = inv.costopro;
    w.computed([&] {  // another station's cost came in with a refused save: the margins are of that one now
        // Acts once for each new cost. If 8 was remembered and 12 came in, exchange() returns 8,
        // the two differ and the margins are taken anew; the next time 12 equals 12 and nothing
        // happens.
        if (std::exchange(cost, inv.costopro) != inv.costopro) prices.hold(InventML(inv));
    });
    w.save("&Aceptar", [&] {
        // Locked fields don't stop the user from pressing Aceptar, so the permission is checked
        // here too.
        if (!dct->modifprecios) throw qv::DbError(qv::Fail::refused, "No tiene permiso para modificar precios.");
        qv::update(inv);
    });
    w.cancel("&Salir");
    return w.run();
}

/** The user first chooses a category, an order and the prices to change, then goes through the products of the category. */
class PriceList {
  public:
    // Callbacks of the first step use `rows_`, which the second sets. That works because they run
    // only once the window does.
    PriceList() {
        addChoices();
        addProducts();
        addCommands();
    }
    void run() { w_.run(categoryField_); }

  private:
    void addChoices();
    void addProducts();
    void addCommands();
    void beginAnew();
    void listCategory();
    void showProducts();

    // Used for both the choice of order and the list, so that their positions agree.
    const std::vector<By> orders_{By::code, By::name, By::reference};
    InventML inv_;
    DepartML dep_;
    qv::Text<15> category_;
    Chosen chosen_{};
    bool amongAll_ = false;  // prices are being changed in the list of all departments
    // Declared after `inv_`, which it is given at construction: members are initialised in the
    // order of declaration.
    ProductBrowse w_{"Cambio manual de precio", inv_, "Precios_Brw"};
    Control *categoryField_ = nullptr, *order_ = nullptr;
    List* rows_ = nullptr;
};

void PriceList::addChoices() {
    w_.arrowsMove();
    categoryField_ = &w_.entry(categoryCaption(1) + ":", category_).lookup(dep_, SelecDepartamentos);
    // Arriving here by any way, also by Esc from the list, clears the earlier choices.
    categoryField_->selected([this] { beginAnew(); });
    w_.nameOrders({"Código", "Nombre", "Referencia"});
    order_ = &w_.orders(orders_, "Ordenado por :").accepted([this] { w_.reorder(); });
    // Reaching the order without a category opens the list of departments, unless the user is
    // going back. If he cancels it, the category stays empty.
    order_->selected([this] {
        DepartML other;
        const UnknownCode noneTyped;
        if (!category_.empty() || w_.back() || !SelecDepartamentos(Request::Select, other)) return;
        category_ = other.codigo;
        listCategory();
    });
    w_.band();
    w_.text("Cambiar:").tone(Tone::muted);
    w_.check("Precio 1", chosen_[0]).beside();
    w_.check("Precio 2", chosen_[1]).beside();
    auto& last = w_.check("Precio 3", chosen_[2]).beside();
    // The last box leads on to the products, as the button Mostrar does.
    for (const int onwards : {key::Enter, key::Down}) last.on(onwards, [this] { showProducts(); });
    w_.band();
}

void PriceList::addProducts() {
    // Asks for a department when none is given, except while a product from the list of all
    // departments is being changed.
    rows_ = &w_.products(orders_, ProductBrowse::Panel::few, [this] {
        if (category_.empty() && !amongAll_) w_.passes({"No ha indicado el departamento.", category_});
    });
    // Services and composed products are left out.
    rows_->rows(11).where("clase", "INV:TIPINV = 0 AND INV:PROCOMPUESTO = 0").only(inv_.codigo, category_);
    w_.sparse();
    rows_->column("Depart.", inv_.codigo, "s8").column("Código", inv_.codpro);
    rows_->column("Descripción", inv_.descrip1, "s60").column("Referencia", inv_.codref, "s16");
    // Esc does not close the window: after a confirmation it returns to the category for another
    // round.
    rows_->on(key::Esc, [this] {
        if (ask("Desea finalizar la actualización?")) w_.focus(*categoryField_);
    });
}

void PriceList::addCommands() {
    w_.searchCommand().caption("F2 B&uscar");
    w_.command("M&ostrar", [this] { showProducts(); }).icon("list");
    auto& change = w_.command("&Modificar", [this] {
        // Set before the form opens, so that the check in addProducts() does not demand a
        // department during the change.
        amongAll_ = category_.empty();
        edit(*rows_, inv_, Request::Change,
             [this](Request request) { return Cambiaprecio_Frm(request, inv_, chosen_); });
    });
    change.icon("pencil").enableIf([this] { return rows_->any(); });
    rows_->accepted([this, &change] { w_.post(change); });
    w_.cancel("&Salir");
}

void PriceList::beginAnew() {
    category_.clear();
    chosen_ = {};
    amongAll_ = false;
    // Choices count from 1, so this selects the first entry of `orders_`, by code.
    order_->variable().write(1);
    listCategory();
}

/** Leaves only the products of the category in the list, also after those of all departments were shown. */
void PriceList::listCategory() {
    // any() first lifts the condition on the category, then only() sets it again.
    rows_->view().any(inv_.codigo).only(inv_.codigo, category_);
    w_.reorder();
}

// With a category the focus moves into the list. Without one the filter is lifted and the list
// restarted, but the focus is not moved here.
void PriceList::showProducts() {
    if (!category_.empty()) return w_.focus(*rows_);
    rows_->view().any(inv_.codigo);  // those of all departments, to look at
    rows_->restart();
}

}  // namespace

void Precios_Brw() { PriceList().run(); }

}  // namespace shop::inventory
