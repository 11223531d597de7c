/*
 * Lays out cards of figures about one product and computes those that its record does not hold.
 * The add methods attach controls either to fields of the caller's record or to results kept in
 * the panel, and are called while the window is being built. From then on follow() refills the
 * results from the record, so it has to run after each change of product, or taxed prices and
 * stock would belong to another one.
 */
#include "sales/selling/product_panel.h"

#include "data/company/session.h"
#include "data/products/details.h"
#include "data/products/fields.h"
#include "data/products/prices.h"
#include "data/products/stock.h"
#include "data/products/typed_product.h"
#include "data/users/permissions.h"
#include "sales/selling/line_dialogs.h"

using namespace ui;

namespace shop::sales {

namespace {

std::string withTax() { return "Con " + glo->idimpuesto.str() + ":"; }

}  // namespace

/**
 * Adds one figure. It is narrow, so that the cards fit side by side on small screens, and spreads where there is room.
 */
Control& ProductPanel::addFigure(const std::string& caption, qv::Variable value, const std::string& picture) {
    // The condition reads `shown_` each time it is evaluated, so showIf() can also be called after
    // the cards were added. It keeps `this`, so the panel has to outlive the window's run.
    return w_.text(caption, value, picture).size(64).showIf([this] { return !shown_ || *shown_; });
}

void ProductPanel::addPrices(bool taxed, bool margins) {
    w_.group();
    for (int level = 1; level <= 3; ++level) {
        const std::string number = std::to_string(level);
        addFigure(priceName(level) + ":", inv_.field("PRECIO" + number));
        // Levels count from 1 and the array from 0: level 3 stands in taxed_[2], where follow()
        // puts it.
        if (taxed) addFigure(withTax(), taxed_[level - 1]).beside();
        if (margins && may::seeCosts()) addFigure("%Utilidad:", inv_.field("UTILPRECIO" + number)).size(48).beside();
    }
}

void ProductPanel::addStock() {
    w_.group();
    addFigure("", stock_, dct->maskcant).captionFrom([this] {
        return inv_.unidad.empty() ? "Existencias:" : "Existencias, " + inv_.unidad.str() + ":";
    });
    addFigure("Comprometidas:", inv_.canreservada, dct->maskcant);
    addFigure("Cantidad emp.:", inv_.cantempaque, dct->maskcant);
}

void ProductPanel::addCosts(bool all) {
    if (!dct->vercostoinfovent) return;
    w_.group();
    addFigure(all ? "Costo ult.:" : "Costo:", inv_.costoact);
    if (!all) return;
    addFigure(withTax(), lastCost_).beside();
    addFigure("Costo prom.:", inv_.costopro);
    addFigure(withTax(), averageCost_).beside();
    addFigure("Fecha ult. compra:", inv_.feccom, "d06").size(84);
}

void ProductPanel::addWarehouses() {
    const Warehouses known;
    w_.group();
    for (int i = 1; i <= 5; ++i) {
        const std::string code = "0" + std::to_string(i);
        const std::string name = withoutMnemonic(code + " " + std::string(qv::first(known.names[i - 1].str(), 14)));
        Control& stock = addFigure(name + ":", stockIn(inv_, code), dct->maskcant);
        // Even warehouses go beside the odd one before them: 01 with 02, 03 with 04. That leaves
        // 05 alone, and the total takes the place next to it.
        if (i % 2 == 0) stock.beside();
        addFigure("", inv_.field("UBICACION" + std::to_string(i)), "").size(40).tone(Tone::muted).beside();
    }
    addFigure("Total Existencias:", stock_, dct->maskcant).beside();
    // An empty figure stands where a warehouse would show its place.
    addFigure("", {}).size(40).beside();
}

std::string ProductPanel::summary() const {
    if (inv_.codpro.empty()) return {};
    std::string text = inv_.codref.empty() ? "" : "Ref. " + inv_.codref.str() + "  ·  ";
    for (const auto* more : {&inv_.descrip2, &inv_.descrip3})
        if (!more->empty()) text += more->str() + "  ·  ";
    return text + glo->idimpuesto.str() + " " + taxOf(inv_).plain() + "%";
}

void ProductPanel::follow() {
    for (int level = 1; level <= 3; ++level) taxed_[level - 1] = priceWithTax(inv_, level);
    // With a tax of 16 the factor is 1.16, so a cost of 50 shows as 58 with tax.
    const qv::Number factor = 1 + taxOf(inv_) / 100;
    lastCost_ = inv_.costoact * factor;
    averageCost_ = inv_.costopro * factor;
    stock_ = totalStock(inv_);
}

}  // namespace shop::sales
