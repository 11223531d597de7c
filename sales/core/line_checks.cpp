/*
 * Answers whether a line, or the whole draft, may be sold as it is. The checks of one line take
 * the product record and what the user is allowed; those of the draft rely on its totals and read
 * products only when they have to. A refusal comes back as a verdict with its text, and an empty
 * verdict means yes. Nothing here changes the draft, so the checks can be repeated after each
 * correction.
 */
#include "sales/core/line_checks.h"

#include <map>

#include "data/company/company.h"
#include "data/company/session.h"
#include "data/documents/line_store.h"
#include "data/money.h"
#include "data/products/details.h"
#include "data/products/fields.h"
#include "data/products/prices.h"
#include "data/products/stock.h"
#include "data/users/permissions.h"
#include "runtime/values/fits.h"

namespace shop::sales {

namespace {

/** Refuses the first line that names nobody although its product wants a provider. The products are read at once. */
qv::Verdict checkProviders(const Draft& draft) {
    // Lines without a server are collected first, so that a draft where each line has one costs no
    // read at all.
    std::vector<const Line*> unserved;
    for (const Line& line : draft.lines())
        if (line.det.codser.empty()) unserved.push_back(&line);
    if (unserved.empty()) return {};
    auto products = lineStore::products(unserved);
    for (const Line* line : unserved)
        if (products[line->det.codpro.str()].usaservidor)
            return "Existen servicios a los cuales no se les ha asignado el médico (servidor).|Modifique el renglón " +
                   line->det.codpro.str() + ", " + line->det.descrip1.str();
    return {};
}

}  // namespace

SellerLimits SellerLimits::now(const SaleRules& rules) {
    return {.belowCost = dct->ventamenos != 0,
            .belowLowestPrice = dct->ventamenospvp != 0,
            .withoutStock = dct->actfacexi != 0,
            .lowestLevel = rules.lowestLevel,
            .mostLines = dct->canmaxitem,
            .warnsOfStock = dct->advexistencias != 0,
            .toldOfShortage = dct->actexistencias != 0,
            .customersLevel = dct->actprecio != 0,
            .otherLevels = dct->cambiarprecio != 0,
            .anyPrice = may::changeToAnyPrice()};
}

qv::Verdict checkAmountFits(const DetMovML& det, const Money& documentTotal) {
    Money column;
    // Doubling the amount leaves room for its taxes: 10 pieces at 50 on a document of 300 must fit
    // as 1300.
    if (qv::fits(column, det.cantidad * det.precosuni * 2 + documentTotal)) return {};
    return "El importe del renglón es demasiado grande.";
}

QuantityVerdict checkQuantity(const DetMovML& det, const InventML& inv, const QuantityRules& rules) {
    // Zero and negative quantities go first, so the later checks deal with positive ones. A
    // refusal that names no fallback leaves the default of 0 for the field.
    if (!det.cantidad) return {"Cantidad no puede ser cero (0)."};
    if (det.cantidad < 0) return {"La cantidad no puede ser negativa."};
    if (qv::Verdict size = checkAmountFits(det, rules.documentTotal); size.refused()) return {size};
    if (rules.phoneLine && det.cantidad != 1) return {"La cantidad válida para venta con línea es de uno (1).", 1};
    if (inv.procompuesto && !rules.component && det.cantidad != 1)
        return {"La cantidad para productos compuestos es 1 ."};
    // Goods from a delivery note can be reduced but not increased: where 5 were delivered, 6 is
    // refused and the field gets its 5 back.
    if (det.tipodet == fromNote && det.cantidad > rules.before)
        return {
            "Este producto fue tomado de una nota de entrega.|La cantidad modificada no puede ser mayor a la cantidad "
            "entregada.",
            rules.before};
    return {};
}

qv::Verdict checkPriceFloors(const qv::Number& price, const InventML& inv, const SellerLimits& limits) {
    const std::string no = "Ud. no está autorizado a vender por debajo del ";
    // The two floors are separate permissions: a user who may go below the lowest price is still
    // held to the cost. A price equal to a floor passes.
    if (!limits.belowCost && price < inv.costopro) return no + "costo.";
    const int level = limits.lowestLevel;
    if (limits.belowLowestPrice || level < 1 || level > 3 || price >= priceOf(inv, level)) return {};
    return no + "precio " + std::to_string(level) + " " + priceName(level);
}

bool isDelivered(SaleKind kind, const DetMovML& det) {
    return kind == SaleKind::invoice && det.origen == static_cast<int>(Source::deliveryNote);
}

bool takesStock(SaleKind kind, const DetMovML& det, const InventML& inv) {
    // All four conditions must hold. Goods from a delivery note left the warehouse with it, and
    // counting them here would ask for the same stock twice.
    return kindOf(kind).stock == SaleKindTraits::less && !isDelivered(kind, det) && !inv.tipinv && !isOpenProduct(inv);
}

bool exceedsStock(const qv::Number& quantity, const InventML& inv, std::string_view warehouse) {
    const qv::Variable stock = stockIn(const_cast<InventML&>(inv), warehouse);  // it is only read
    // A warehouse code without a stock field gives an empty variable, which counts as no shortage.
    return stock && quantity > stock.read().number;
}

qv::Verdict checkStock(SaleKind kind, const DetMovML& det, const InventML& inv, const SellerLimits& limits) {
    // This looks at one line alone: with 5 in stock, two lines of 3 both pass. shortProduct() is
    // what adds them up.
    if (limits.withoutStock || !takesStock(kind, det, inv) || (inv.procompuesto && !det.componente)) return {};
    if (!exceedsStock(det.cantidad, inv, det.codalent.str())) return {};
    return "No se permite salida a los productos sin disponibilidad.";
}

qv::Verdict checkLineLimit(const Draft& draft, int more, const SellerLimits& limits) {
    const int most = limits.mostLines;
    // The limit itself is still allowed: with at most 20 lines, 18 and 2 more pass, 18 and 3 more
    // do not. Other kinds of document have no limit.
    if (!most || draft.kind != SaleKind::invoice || draft.totals().lines + more <= most) return {};
    return "No puede exceder la cantidad máxima de items, configurada para el usuario.|Cantidad máxima = " +
           std::to_string(most);
}

qv::Verdict checkLinesComplete(const Draft& draft) {
    const SaleKindTraits& kind = kindOf(draft.kind);
    // The counts that the totals already hold are asked first; the providers come last because
    // they need a read of products.
    if (kind.needsSerials() && draft.totals().missingSerials) return serialsMissing;
    if (kind.complete && draft.totals().missingPrices)
        return "Existen productos a los cuales no se les ha asignado precio.";
    if (draft.rules.server == SaleRules::Server::required) return checkProviders(draft);
    return {};
}

std::string shortProduct(const Draft& draft) {
    std::vector<const Line*> goods = lineStore::all(draft.lines());
    // What takes nothing from stock now is left out: services, the kit's own line, whose
    // components count instead, and lines from a delivery note (origin 1).
    std::erase_if(goods, [](const Line* line) {
        return line->det.tipinv == 1 || line->det.tipodet == kit || line->det.origen == 1;
    });
    // Quantities are added up per product over all lines and warehouses, as totalStock() also
    // covers all of them.
    std::map<std::string, qv::Number> taken;
    for (const Line* line : goods) {
        qv::Number& sum = taken[line->det.codpro.str()];
        sum = sum + line->det.cantidad;
    }
    // The map is ordered by code, so the product named is the lowest code that falls short, not
    // the one on the earliest line.
    for (const auto& [code, inv] : lineStore::products(goods))
        if (!inv.procompuesto && !isOpenProduct(inv) && taken[code] > totalStock(inv)) return code;
    return {};
}

qv::Verdict checkTotalStock(const Draft& draft, const SellerLimits& limits) {
    // The products are read only if the user is to be warned and the kind is a complete one;
    // otherwise the empty code ends the check.
    const std::string code = limits.warnsOfStock && kindOf(draft.kind).complete ? shortProduct(draft) : "";
    if (code.empty()) return {};
    return "Las existencias del producto " + code + " son menores que el total de lo facturado.";
}

qv::Verdict checkAutomaticService(const Draft& draft) {
    const int count = draft.totals().automaticServices;
    // Exactly one automatic service is right. The check is also silent where the rules name no
    // service or the company's codproale is not set.
    if (draft.rules.service.empty() || count == 1 || !company().codproale) return {};
    return count ? "Advertencia: se agregó el servicio automático más de una vez."
                 : "Advertencia: no ha agregado el servicio automático.";
}

}  // namespace shop::sales
