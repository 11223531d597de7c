/*
 * Turns a product and a quantity into a finished sales line, or into the reason why it cannot be
 * sold. The line is priced first, then checked, and only then totalled, completed, given its state
 * and, for a kit, its components. Refusals and warnings share the same stock test, so that one
 * rule decides both. The caller still has to add the line to the draft.
 */
#include "sales/core/loading.h"

namespace shop::sales {

namespace {

bool sellsWithoutPrice(const Draft& draft) {
    return draft.kind == SaleKind::deliveryNote && draft.rules.notesWithoutPrice;
}

/** A kit has no stock of its own. */
bool lacksStock(const Draft& draft, const DetMovML& det, const InventML& inv) {
    // Kits are left out before stock is compared; what they take is a matter for their components.
    return takesStock(draft.kind, det, inv) && !inv.procompuesto &&
           exceedsStock(det.cantidad, inv, draft.cpd.codalent.str());
}

// A price level without a price is refused by name; with level 0 a missing price goes on to the
// floors.
qv::Verdict checkPrice(const DetMovML& det, const InventML& inv, const SellerLimits& limits) {
    if (det.precio && !det.precosuni)
        return "El precio " + std::to_string(det.precio) +
               " no está indicado, producto sin precio, no se puede cargar el producto";
    return checkPriceFloors(det.precosuni, inv, limits);
}

// The first two checks hold even for untested loading. Price comes before stock, so a line that
// fails both is refused for its price.
qv::Verdict checkLoad(const Draft& draft, const DetMovML& det, const InventML& inv, const LoadRules& rules,
                      const SellerLimits& limits) {
    if (inv.procompuesto && draft.kind == SaleKind::returned)
        return "Kit o producto compuesto no puede ser utilizado para devoluciones.|Debe darle entrada a cada una de "
               "sus partes.";
    // The draft's total does not yet contain this line.
    if (qv::Verdict size = checkAmountFits(det, draft.totals().total()); size.refused()) return size;
    if (!rules.tested) return {};
    if (!sellsWithoutPrice(draft))
        if (qv::Verdict price = checkPrice(det, inv, limits); price.refused()) return price;
    if (!limits.withoutStock && lacksStock(draft, det, inv)) return "Existencia del producto menor a la cantidad.";
    return {};
}

/** What is told of a line that is sold all the same. A delivery note needs no price. */
std::string warningOf(const Draft& draft, const DetMovML& det, const InventML& inv, const LoadRules& rules,
                      const SellerLimits& limits) {
    if (!det.precosuni && draft.kind != SaleKind::deliveryNote) return withoutPriceWarning;
    // Reached with a shortage only if the seller may sell without stock, as checkLoad() refuses it
    // otherwise.
    const bool isShort = rules.tested && limits.toldOfShortage && lacksStock(draft, det, inv);
    return isShort ? "Advertencia: Existencia del producto menor a la cantidad." : "";
}

// A kit stays a kit even if it uses serials; serials are asked for only where goods move.
LineState stateOf(const Draft& draft, const InventML& inv) {
    if (inv.procompuesto) return kit;
    const SaleKindTraits::Stock stock = kindOf(draft.kind).stock;
    const bool movesGoods = stock == SaleKindTraits::less || stock == SaleKindTraits::more;
    return inv.usaserial && movesGoods ? withoutSerials : plain;
}

}  // namespace

LoadRules LoadRules::direct(const SaleSwitches& till) {
    return {.tested = till.loading == SaleSwitches::Loading::tested,
            .taxedParts = till.partTax == SaleSwitches::PartTax::own,
            .freeLevel = till.freeLevel};
}

// The sale's own level goes first: 2 beats a free level of 3, and 0 gives way to it.
int LoadRules::levelOf(const Draft& draft) const {
    if (draft.precio) return draft.precio;
    return freeLevel ? freeLevel : draft.rules.level;
}

Loaded loadProduct(Draft& draft, const InventML& inv, const qv::Number& quantity, const LoadRules& rules,
                   const SellerLimits& limits) {
    Line line = draft.newLine();
    DetMovML& det = line.det;
    const int level = rules.levelOf(draft);
    det.codpro = inv.codpro;
    det.descrip1 = inv.descrip1;
    det.cantidad = quantity;
    priceByQuantity(det, inv, level, draft.rules);
    if (rules.agreed) det.precosuni = *rules.agreed;
    // Comes after the agreed price, so that a note without prices drops that one too.
    if (sellsWithoutPrice(draft)) det.precosuni = 0;
    if (qv::Verdict verdict = checkLoad(draft, det, inv, rules, limits); verdict.refused()) return {verdict, {}, {}};

    totalLine(det);
    completeLine(line, inv, draft.pro.tipocli.str(), draft.rules);
    det.nombre = draft.sellerName();
    det.tipodet = stateOf(draft, inv);
    if (inv.procompuesto) draft.buildParts(line, quantity, rules.taxedParts, level);
    // Braced values are worked out from left to right, so the warning still reads det before the
    // line is moved away.
    return {{}, warningOf(draft, det, inv, rules, limits), std::move(line)};
}

Money priceOfOne(const Draft& draft, const InventML& inv, const LoadRules& rules) {
    DetMovML one;
    one.cantidad = 1;
    priceByQuantity(one, inv, rules.levelOf(draft), draft.rules);
    return one.precosuni;
}

}  // namespace shop::sales
