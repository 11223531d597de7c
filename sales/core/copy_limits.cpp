/*
 * Brings the terms of copied lines down to what their buyer may have and this clerk may give.
 * limitCopiedTerms works on copies of the draft's lines: it picks those that another customer's
 * terms came along with, raises prices through limitPrice, then cuts discounts through
 * limitDiscount, and has taxes and commission worked out again for what changed. The draft itself
 * is not touched; the caller puts the changed lines into it. The sums gathered on the way become
 * the sentences of tellLimited and tellDearer.
 */
#include "sales/core/copy_limits.h"

#include <algorithm>
#include <set>
#include <vector>

#include "data/documents/line_store.h"
#include "data/products/prices.h"
#include "data/products/stock.h"
#include "data/users/store.h"
#include "runtime/store/records.h"
#include "runtime/values/picture.h"
#include "sales/core/line_checks.h"
#include "sales/core/read_once.h"

using qv::Number;

namespace shop::sales {

// Compares amounts, not percentages. For 10 pieces at 20.00 and a highest discount of 5, up to
// 10.00 may stay; a discount of 30.00 is worked out again from 5 percent, and the answer is the
// 20.00 that was lost.
Money limitDiscount(DetMovML& det, const Number& most) {
    const Money before = det.montodescuento;
    if (before <= Money(det.cantidad * det.precosuni * most / 100)) return 0;
    det.pordes = most;
    totalLine(det);
    return before - det.montodescuento;
}

Number highestDiscount(const Draft& draft, bool ownInvoice) {
    return ownInvoice || draft.rules.discountsLines ? Number(draft.pro.pormaxdespar) : Number();
}

// Zero in `most` has two causes. If the customer's own maximum is zero too, the sentence names 0%;
// if he has one, it is the clerk who lacks the right, and the sentence says so.
std::string tellLimited(const Draft& draft, const Money& leftOut, const Number& most) {
    if (!leftOut) return {};
    return "El documento de origen tenía más descuento en sus renglones: " + qv::show(Number(leftOut), "n23.2") +
           " no se copian.|" +
           (most || !draft.pro.pormaxdespar ? "El descuento máximo otorgado al cliente es de " + most.plain() + "%."
                                            : "Ud. no está autorizado para dar descuentos.");
}

std::map<std::string, Money> payersPrices(const Draft& draft, std::span<const Line* const> lines) {
    if (!draft.rules.payer || draft.pro.nombrebaremo.empty()) return {};
    return lineStore::tariffPrices(draft.pro.nombrebaremo.str(), lines);
}

/** Whether the clerk may sell the line at its price. `anew` is what a new one would cost. */
static bool maySell(const DetMovML& det, const InventML& inv, const Draft& draft, const Money& anew, bool ownInvoice) {
    // A copy of the clerk's limits, so that the leave given below for a repeated invoice holds for
    // this question alone.
    SellerLimits limits = SellerLimits::now(draft.rules);
    const bool typesPrices = !draft.precio || limits.anyPrice || isOpenProduct(inv);
    const bool repeats = ownInvoice && limits.customersLevel;
    if (repeats) limits.belowLowestPrice = true;
    if (repeats || typesPrices) return checkPriceFloors(det.precosuni, inv, limits).ok();
    // The clerk cannot type prices here, so the line must reach a price he could choose: the new
    // one or, if he may use other levels, the lowest of levels 1 to 3. With 10 for a new line and
    // levels of 12, 9 and 0, the least is 9; the 0 means no price and is passed over.
    Number least = anew;
    for (int level = 1; limits.otherLevels && level <= 3; ++level)
        if (const Number price = priceOf(inv, level); price != 0) least = std::min(least, price);
    return det.precosuni >= least;
}

bool limitPrice(DetMovML& det, const InventML& inv, const Draft& draft, const std::map<std::string, Money>& agreed,
                bool ownInvoice) {
    // A scratch line finds today's price for the same quantity; a price agreed with the payer
    // takes precedence over it. After true the line's total is out of date, and the caller has to
    // work it out.
    DetMovML anew;
    anew.cantidad = det.cantidad;
    priceByQuantity(anew, inv, draft.precio, draft.rules);
    if (const auto price = agreed.find(det.codpro.str()); price != agreed.end()) anew.precosuni = price->second;
    if (det.precosuni >= anew.precosuni || maySell(det, inv, draft, anew.precosuni, ownInvoice)) return false;
    det.precosuni = anew.precosuni;
    det.precio = anew.precio;
    return true;
}

std::string tellDearer(int lines) {
    if (!lines) return {};
    return "El documento de origen tenía precios más bajos que los que Ud. puede dar a este cliente.|"
           "Renglones con el precio de hoy: " +
           std::to_string(lines);
}

// A writer who is no longer found counts as having had the right, so his discounts stay.
bool isGranted(const Draft& draft, const CpdocuML& source) {
    SecUsuML writer;
    return draft.rules.discountsLines || !findUser(source.coduser.str(), writer) || writer.actdesctopar;
}

// A line with a server renews his commission and leaves the seller's alone, even if the server is
// not found.
void Earners::renewCommission(DetMovML& det, const InventML& inv, const SaleRules& rules) {
    if (!det.codser.empty()) {
        const Servidores& svd = readOnce(servers_, &Servidores::codser, det.codser.str());
        if (svd.rid) serveLine(det, inv, svd);
    } else if (rules.sellerPerLine && det.comistip) {
        const Vendedores& ven = readOnce(sellers_, &Vendedores::codven, det.codven.str());
        if (ven.rid) sellLine(det, inv, ven);
    }
}

/** The stamps of the lines from which these were copied with a discount that nobody has granted. */
static std::set<std::string> findUngranted(const Draft& draft, const std::vector<Line>& lines) {
    std::vector<std::string> stamps;
    for (const Line& line : lines)
        if (line.det.montodescuento && !line.det.fhimportar.empty()) stamps.push_back(line.det.fhimportar.str());
    std::set<std::string> ungranted;
    if (draft.rules.discountsLines || stamps.empty()) return ungranted;
    CpdocuML source;
    bool granted = true;
    for (const DetMovML& from : lineStore::stampedWith(stamps)) {
        // The document is read again only when the control changes from one line to the next, so
        // neighbouring lines of one document share the answer. A document that is gone counts as
        // granted.
        if (source.control != from.control) {
            source.control = from.control;
            granted = !qv::get(source) || isGranted(draft, source);
        }
        if (!granted) ungranted.insert(from.fechora.str());
    }
    return ungranted;
}

std::string limitCopiedTerms(const Draft& draft, std::vector<Line>& changed) {
    std::vector<Line> others = draft.lines();
    std::erase_if(others, [&](const Line& line) {
        return !isCopied(line.det) || comesBackAsSold(line.det) || line.det.codigo == draft.pro.codigo;
    });
    const std::set<std::string> ungranted = findUngranted(draft, others);
    const auto isOfInvoice = [](const Line& line) { return static_cast<Source>(line.det.origen) == Source::invoice; };
    // Lines of an invoice stay in the selection with or without a discount, since their price may
    // be too low; the others stay only for an ungranted discount.
    std::erase_if(
        others, [&](const Line& line) { return !isOfInvoice(line) && !ungranted.contains(line.det.fhimportar.str()); });
    if (others.empty()) return {};
    std::map<std::string, InventML> products = lineStore::products(lineStore::all(others));
    const std::map<std::string, Money> agreed = payersPrices(draft, lineStore::all(others));
    const Number most = highestDiscount(draft, false);
    Earners earners;
    Money leftOut;
    int dearer = 0;
    for (Line& line : others) {
        const InventML& inv = products[line.det.codpro.str()];
        // The price goes first, and the total follows at once, because limitDiscount measures the
        // discount against the line's price and quantity.
        const bool raised = isOfInvoice(line) && limitPrice(line.det, inv, draft, agreed, false);
        if (raised) totalLine(line.det);
        const Money less = limitDiscount(line.det, most);
        if (!raised && !less) continue;
        dearer += raised;
        leftOut += less;
        if (raised)
            completeLine(line, inv, draft.pro.tipocli.str(), draft.rules);
        else
            taxLine(line.det);
        // Comes after price, discount and taxes are settled, as the commission depends on the
        // line's new amounts.
        earners.renewCommission(line.det, inv, draft.rules);
        changed.push_back(std::move(line));
    }
    if (changed.empty()) return {};
    const std::string discounts = tellLimited(draft, leftOut, most), prices = tellDearer(dearer);
    return discounts + (discounts.empty() || prices.empty() ? "" : "|") + prices +
           "|Si vuelve al cliente anterior, borre esos renglones y copie el documento de nuevo.";
}

}  // namespace shop::sales
