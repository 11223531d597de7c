/*
 * Works out the money of a single sale line: price, discount, total, taxes, cost and commission.
 * The functions share no state but the DetMovML that they fill in, and they read what earlier ones
 * left there. Quantity and price therefore come first, then the discount or totalLine(), then
 * completeLine() for costs and taxes. serveLine() takes its percentage from the finished total as
 * well, so a later change of the total means calling these again.
 */
#include "sales/core/line.h"

#include <algorithm>

#include "data/documents/kinds.h"
#include "data/money.h"
#include "data/products/prices.h"
#include "data/tables/serbaremosc.h"
#include "data/tables/servidores.h"
#include "data/tables/vendedores.h"
#include "runtime/store/records.h"
#include "runtime/values/typed_value.h"
#include "sales/core/commissions.h"
#include "sales/core/totals.h"

using qv::Number;

namespace shop::sales {

namespace {

// A tax that is not due gets rate 0 as well as amount 0, so that a line copied or completed again
// keeps no old rate.
void setTax(qv::Decimal<2, 7>& rate, Money& tax, const Number& total, bool due, const Number& at) {
    rate = due ? at : Number();
    tax = total * rate / 100;
}

void clearDiscount(DetMovML& det) {
    det.pordes = 0;
    det.montodescuento = 0;
    det.total = det.cantidad * det.precosuni;
}

/** Whether a discount of this percentage may be given. */
qv::Verdict checkPercent(const Number& percent, const Number& most) {
    if (percent < 0) return "El descuento no puede ser negativo.";
    if (percent > 100) return "% Descuento no puede ser mayor al 100 %.";
    if (percent > most) return "% Descuento no puede ser mayor al asignado al cliente.";
    return {};
}

}  // namespace

AmountOrPercent AmountOrPercent::of(std::string_view text) {
    std::string plain(text);
    std::erase(plain, ' ');
    AmountOrPercent result;
    result.percent = plain.starts_with('%') || plain.ends_with('%');
    // One sign is taken off, the leading one first: "%10" and "10%" both leave "10".
    if (result.percent) plain.erase(plain.starts_with('%') ? 0 : plain.size() - 1, 1);
    Money amount;
    if (qv::Value value; qv::readTyped(plain, "n16.2", amount, value))
        result.number = value.asNumber();
    else if (plain.find_first_not_of("0123456789.,") == plain.npos)
        result.refused = "Escriba los miles sin separar y, tras el punto, hasta 2 decimales: 18500 o 19900.50";
    else
        result.refused = "Indique un monto (10) o un porcentaje (10%).";
    return result;
}

bool comesBackAsSold(const DetMovML& det) {
    return det.tiptran == docKind::invoiceReturn && isCopied(det) && static_cast<Source>(det.origen) == Source::invoice;
}

bool paysNoTax(std::string_view tipocli) {
    const std::string_view kind = qv::clip(tipocli);
    return kind == "Exento" || kind == "Exportacion" || kind == "Gubernamental";
}

// The old discount goes first, so that each refusal below leaves the line at its full price. An
// amount is turned into its percentage to be held against the same limits: 15 off 200 is 7.5 %,
// which is refused when the customer gets at most 5 %.
qv::Verdict discountLine(DetMovML& det, std::string_view typed, const Number& most) {
    const AmountOrPercent discount = AmountOrPercent::of(typed);
    clearDiscount(det);
    if (discount.refused) return discount.refused;
    const Money whole = det.total;
    if (!discount.percent && discount.number > whole) return "Descuento no puede ser mayor al monto de la transacción.";
    const Number percent = discount.percent ? discount.number : discount.number * 100 / whole;
    if (qv::Verdict verdict = checkPercent(percent, most); verdict.refused()) return verdict;
    det.pordes = percent;
    // A typed amount is stored as it is, not worked out from its percentage again, which could
    // shift it by a rounding.
    det.montodescuento = discount.percent ? whole * det.pordes / 100 : discount.number;
    det.total = whole - det.montodescuento;
    return {};
}

// It calls itself for the components, so one of them without serials is enough to make the whole
// kit wait.
bool waitsForSerials(const Line& line) {
    return line.det.tipodet == withoutSerials || std::ranges::any_of(line.parts, waitsForSerials);
}

// The percentage decides here, and the stored discount amount is overwritten: 3 pieces at 10 with
// 10 % give a discount of 3 and a total of 27.
void totalLine(DetMovML& det) {
    const Money whole = det.cantidad * det.precosuni;
    det.montodescuento = whole * det.pordes / 100;
    det.total = whole - det.montodescuento;
}

void completeLine(Line& line, const InventML& inv, std::string_view tipocli, const SaleRules& rules) {
    DetMovML& det = line.det;
    det.costoact = inv.costoact;
    det.costopro = inv.costopro;
    // Such a product without a cost of its own costs a share of its price: at a price of 80 and a
    // costopor of 25 it costs 20, and 3 pieces make a montocos of 60. The price must be set by
    // now.
    if (inv.tipinv == 1 && !inv.costopro) det.costopro = det.precosuni * inv.costopor / 100;
    if (!det.costoact) det.costoact = det.costopro;
    det.montocos = det.cantidad * det.costopro;
    det.tipinv = inv.tipinv;
    det.tippro = inv.tippro;
    det.tipreg = docSide::customer;
    det.codigodep = inv.codigo;
    det.grupoinv = inv.grupoinv;
    det.lineaoinv = inv.lineainv;
    det.codfabricante = inv.codfabricante;

    // Leaving here keeps the rates that came with the invoice line; the code below would replace
    // them with today's rates of the product.
    if (comesBackAsSold(det)) return taxLine(det);
    const bool taxed = !paysNoTax(tipocli) && !rules.formal;
    // The product's exemption counts for this first tax only; the other two depend on the rules
    // instead.
    setTax(det.imppor, det.montoimp, det.total, taxed && !inv.exento, inv.imppor);
    setTax(det.imppor2, det.montoimp2, det.total, taxed && rules.tax2, inv.imppor2);
    setTax(det.imppor3, det.montoimp3, det.total, taxed && rules.tax3, inv.imppor3);
}

bool priceLine(DetMovML& det, const InventML& inv, int level, const SaleRules& rules) {
    if (!level) level = rules.level;
    // A level outside 1 to 3, even after the default was taken, leaves price and level of the line
    // as they were.
    if (level < 1 || level > 3) return false;
    det.precosuni = priceOf(inv, level);
    det.precio = static_cast<std::uint8_t>(level);
    return true;
}

int scaleLevel(const InventML& inv, const Number& quantity) {
    const std::int16_t scales[][2] = {
        {inv.descala1, inv.hescala1}, {inv.descala2, inv.hescala2}, {inv.descala3, inv.hescala3}};
    // Both ends belong to a scale and the lowest level wins: with scales 1 to 10 and 10 to 20, a
    // quantity of 10 gets level 1. With 1 to 10 and 11 to 20, a quantity of 10.5 falls between
    // them and gets 0.
    for (int level = 1; level <= 3; ++level) {
        const auto [from, to] = scales[level - 1];
        if (quantity >= Number(from) && quantity <= Number(to)) return level;
    }
    return 0;
}

bool scaleLine(DetMovML& det, const InventML& inv) {
    const int level = scaleLevel(inv, det.cantidad);
    if (!level) return false;
    det.precosuni = priceOf(inv, level);
    det.precio = scalePrice;
    return true;
}

/** Where no scale holds the quantity, the level stays, so that a product is never refused for its scales. */
bool priceByQuantity(DetMovML& det, const InventML& inv, int level, const SaleRules& rules) {
    const bool listed = priceLine(det, inv, level, rules);
    if (!inv.pvpporescala || inv.procompuesto) return listed;
    // scaleLine() writes into the line that it gets, so it works on a copy. A scale whose price is
    // 0 can then be dropped without losing the level's price.
    DetMovML scaled = det;
    if (scaleLine(scaled, inv) && scaled.precosuni != 0) det.precosuni = scaled.precosuni, det.precio = scaled.precio;
    return listed;
}

bool tariffLine(DetMovML& det, std::string_view tariff) {
    // Having no tariff is a success, since the line's price is right as it stands.
    if (qv::clip(tariff).empty()) return true;
    SERBaremosC barc;
    barc.nombrebaremo = tariff;
    barc.codpro = det.codpro;
    if (!qv::get(barc, SERBaremosC::keybarc02)) return false;
    det.precosuni = barc.precio1;
    return true;
}

void serveLine(DetMovML& det, const InventML& inv, const Servidores& svd) {
    det.codser = svd.codser;
    det.porcomision = 0;
    det.montocomision = 0;
    if (svd.codser.empty()) return;
    const auto percent = [&](const Number& rate) {
        det.porcomision = rate;
        det.montocomision = rate * det.total / 100;
    };
    // The first rate that is not 0 wins: the product's percentage, its fixed amount, the server's
    // percentage, his fixed amount. 5 % of a total of 200 gives 10, while a fixed amount is taken
    // once, whatever the quantity, and leaves porcomision at 0.
    if (inv.porcomision)
        percent(inv.porcomision);
    else if (inv.montocomision)
        det.montocomision = inv.montocomision;
    else if (svd.porcomision)
        percent(svd.porcomision);
    else
        det.montocomision = svd.montocomision;
}

void sellLine(DetMovML& det, const InventML& inv, const Vendedores& ven) {
    // A line has either a server or its own seller, because both use porcomision and
    // montocomision.
    det.codser.clear();
    det.codven = ven.codven;
    det.nombre = ven.nombre;
    const Commission commission = lineCommission(det, inv, ven);
    det.comisven = commission.seller;
    det.comiscob = 0;
    det.comistip = commission.type;
    det.porcomision = 0;
    if (commission.type == Commission::percentOfProduct) det.porcomision = commission.percent;
    det.montocomision = commission.seller;
}

}  // namespace shop::sales
