#include "sales/core/copy_limits.h"

#include <algorithm>
#include <set>
#include <vector>

#include "data/documents/line_store.h"
#include "data/users/store.h"
#include "runtime/store/records.h"
#include "runtime/values/picture.h"
#include "sales/core/read_once.h"

using qv::Number;

namespace shop::sales {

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

std::string tellLimited(const Draft& draft, const Money& leftOut, const Number& most) {
    if (!leftOut) return {};
    return "El documento de origen tenía más descuento en sus renglones: " + qv::show(Number(leftOut), "n23.2") +
           " no se copian.|" +
           (most || !draft.pro.pormaxdespar ? "El descuento máximo otorgado al cliente es de " + most.plain() + "%."
                                            : "Ud. no está autorizado para dar descuentos.");
}

bool isGranted(const Draft& draft, const CpdocuML& source) {
    SecUsuML writer;
    return draft.rules.discountsLines || !findUser(source.coduser.str(), writer) || writer.actdesctopar;
}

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
        if (source.control != from.control) {
            source.control = from.control;
            granted = !qv::get(source) || isGranted(draft, source);
        }
        if (!granted) ungranted.insert(from.fechora.str());
    }
    return ungranted;
}

std::string limitCopiedDiscounts(Draft& draft) {
    std::vector<Line> others = draft.lines();
    std::erase_if(others, [&](const Line& line) {
        return !isCopied(line.det) || comesBackAsSold(line.det) || line.det.codigo == draft.pro.codigo;
    });
    const std::set<std::string> ungranted = findUngranted(draft, others);
    const auto isLimited = [&](const Line& line) {
        return static_cast<Source>(line.det.origen) == Source::invoice || ungranted.contains(line.det.fhimportar.str());
    };
    const Number most = highestDiscount(draft, false);
    Money leftOut;
    std::vector<Line> lowered;
    for (Line& line : others) {
        const Money less = isLimited(line) ? limitDiscount(line.det, most) : Money();
        if (!less) continue;
        leftOut += less;
        taxLine(line.det);
        lowered.push_back(std::move(line));
    }
    if (lowered.empty()) return {};
    std::map<std::string, InventML> products = lineStore::products(lineStore::all(lowered));
    Earners earners;
    for (Line& line : lowered) earners.renewCommission(line.det, products[line.det.codpro.str()], draft.rules);
    draft.put(std::move(lowered));
    return tellLimited(draft, leftOut, most);
}

}  // namespace shop::sales
