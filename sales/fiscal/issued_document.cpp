#include "sales/fiscal/issued_document.h"

#include <algorithm>

#include "data/documents/kinds.h"
#include "data/documents/line_store.h"
#include "data/products/stock.h"
#include "runtime/store/records.h"
#include "runtime/values/picture.h"

namespace shop::sales {

namespace {

/** A line at a VAT rate that the station did not know added no tax to its document, and is issued without any. */
void dropUnchargedVat(DetMovML& det, const CpdocuML& cpd) {
    if (!det.montoimp || det.imppor == cpd.porimp || det.imppor == cpd.porimpr || det.imppor == cpd.porimpl) return;
    det.imppor = 0;
    det.montoimp = 0;
}

/**
 * A printer takes a global discount from all lines alike. Beside goods that come back as they were sold only the others bear
 * it, so it is issued as discounts of their own.
 */
void giveDiscountToLines(CpdocuML& cpd, std::vector<Line>& lines) {
    const auto bearsNone = [](const Line& line) { return comesBackAsSold(line.det) && !line.det.montodescuentoglo; };
    if (!cpd.montodes || !cpd.controldev.empty() || std::ranges::none_of(lines, bearsNone)) return;
    for (Line& line : lines) {
        line.det.montodescuento += line.det.montodescuentoglo;
        line.det.montodescuentoglo = 0;
    }
    cpd.montobru -= cpd.montodes;
    cpd.montodescuento += cpd.montodes;
    cpd.montodes = 0, cpd.pordes = 0;
}

}  // namespace

IssuedDocument::IssuedDocument(const std::string& control) : cpd(headerOf(control)), lines(lineStore::read(control)) {
    pro.tipreg = docSide::customer;
    pro.codigo = cpd.codigo;
    qv::getOrClear(pro);
    obs.control = control;
    qv::getOrClear(obs);
    for (Line& line : lines) dropUnchargedVat(line.det, cpd);
    giveDiscountToLines(cpd, lines);
    products_ = lineStore::products(lineStore::all(lines));
}

IssuedDocument::Buyer IssuedDocument::buyer() const {
    if (pro.nombre.empty() || pro.nombre.str().starts_with('?'))
        return {true, clipped(cpd.nombre), clipped(cpd.rif), clipped(cpd.direccion), ""};
    return {false, clipped(pro.nombre), clipped(pro.rif), clipped(pro.direcc1), clipped(pro.direcc2)};
}

const InventML& IssuedDocument::product(const Line& line) const {
    const auto found = products_.find(line.det.codpro.str());
    return found == products_.end() ? none_ : found->second;
}

std::string IssuedDocument::description(const Line& line, const char* joint, bool withThird) const {
    const InventML& inv = product(line);
    if (inv.descrip1.empty() || isOpenProduct(inv)) return clipped(line.det.descrip1);
    const std::string third = withThird ? clipped(inv.descrip3) : "";
    return std::string(qv::clip(clipped(inv.descrip1) + joint + clipped(inv.descrip2) + joint + third));
}

CpdocuML headerOf(const std::string& control) {
    CpdocuML cpd;
    cpd.control = control;
    if (!qv::get(cpd)) throw qv::DbError(qv::Fail::gone, "No se encuentra el documento " + control + ".");
    return cpd;
}

std::string waitsForInvoice(const CpdocuML& returned) {
    return "La nota de crédito espera a que se envíe la factura " + clipped(returned.numrefdev) + ".";
}

qv::Number netPrice(const DetMovML& det) {
    const qv::Number net = det.precosuni - (qv::Number(det.montodescuento) / det.cantidad).rounded(6);
    const qv::Number total = det.total + det.montodescuentoglo;
    const bool exact = !det.cantidad || (net * det.cantidad).rounded(2) == total;
    return exact ? net : (total / det.cantidad).rounded(6);  // half a cent may round the other way
}

std::string moment(qv::Date date, qv::Time time) {
    std::string day = qv::show(date, "d10");
    std::ranges::replace(day, '/', '-');
    return day + " " + qv::show(time.hour(), "n02") + ":" + qv::show(time.minute(), "n02") + ":" +
           qv::show(time.second(), "n02");
}

}  // namespace shop::sales
