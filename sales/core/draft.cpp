/*
 * Holds a sale while it is being made: header, customer, lines and what has to be remembered about
 * a copied source. begin() empties all of it, newLine() stamps lines with the header's present
 * values, and buildParts() derives a kit's components. For recovery, valuesToNote() and
 * restoreValues() write and read the values under the same names, and resume() starts from an
 * empty draft before it recovers.
 */
#include "sales/core/draft.h"

#include <algorithm>

#include "data/documents/kinds.h"
#include "data/documents/line_store.h"
#include "data/products/prices.h"
#include "data/tables/propro.h"
#include "data/tables/vendedores.h"
#include "runtime/store/records.h"
#include "runtime/store/view.h"
#include "sales/core/patient.h"

using qv::Number;

namespace shop::sales {

// begin() reads kind and rules, so both are set before it runs.
Draft::Draft(SaleKind k, SaleRules r) : kind(k), rules(std::move(r)) { begin(); }

void Draft::begin() {
    discard();
    cpd.prime();
    cpd.tipreg = kindOf(kind).side;
    cpd.tiptran = kindOf(kind).tiptran;
    cpd.fecemis = cpd.fecvenc = rules.date;
    pro.clear();
    obs.clear();
    precio = 0;
    financing = {};
    nrosne.clear();
    customerBefore.reset();
    warehouseBefore_.reset();
    copiedPatient_.reset();
    puntosrebajaiva = 0;
    atLowerVat_.clear();
    sourceBalance = 0;
    sourceLeft.reset();
}

// Customer, seller and warehouse are copied from the header as it is now, so it should be filled
// before; the line does not follow later changes by itself.
Line Draft::newLine() {
    Line line = stampedLine();
    DetMovML& det = line.det;
    det.tiptran = kindOf(kind).tiptran;
    det.procesado = kind == SaleKind::invoice;
    det.tipreg = kindOf(kind).side;
    det.codigo = cpd.codigo;
    det.codven = cpd.codven;
    det.codalent = cpd.codalent;
    det.fecemis = rules.date;
    det.factorcambio = rules.exchange;
    det.signomoneda = rules.currency;
    return line;
}

// The new list is built beside the old one and replaces it at the end. A product that was a part
// before keeps its line, with stamp and serials; one that has left the kit's composition
// disappears. If something throws on the way, the kit still has its old parts.
void Draft::buildParts(Line& kitLine, const Number& quantity, bool taxed, int level) {
    std::vector<Line> parts;
    ProPro rpp;
    qv::View components(rpp, ProPro::keyrpp01);
    components.only(rpp.codpro, kitLine.det.codpro).need({rpp.codpropro, rpp.cantidad});
    while (components.next()) {
        const auto before =
            std::ranges::find_if(kitLine.parts, [&](const Line& part) { return part.det.codpro == rpp.codpropro; });
        Line& part = parts.emplace_back(before == kitLine.parts.end() ? newLine() : *before);
        part.det.codpro = rpp.codpropro;
        // The quantity of one kit times the kits: 3 in each and 2 kits make 6.
        part.det.cantidad = rpp.cantidad * quantity;
        if (before == kitLine.parts.end()) part.det.codalent = kitLine.det.codalent;
    }
    std::map<std::string, InventML> products = lineStore::products(lineStore::all(parts));
    for (Line& part : parts) {
        DetMovML& det = part.det;
        const InventML& inv = products[det.codpro.str()];
        det.descrip1 = inv.descrip1;
        det.componente = true;
        det.fhprodbase = kitLine.det.fechora;
        det.tiptran = docKind::invoice;  // until the document is saved
        det.procesado = true;
        // Kept for a product that has no price of its own: if pricing leaves zero, the former
        // price returns.
        const Money typed = det.precosuni;
        priceLine(det, inv, level ? level : precio, rules);
        if (!det.precosuni) det.precosuni = typed;
        totalLine(det);
        // The parts of an untaxed kit are completed under changed rules; the copy keeps this from
        // reaching the draft's own rules.
        SaleRules taxes = rules;
        taxes.formal = rules.formal || !taxed;
        completeLine(part, inv, pro.tipocli.str(), taxes);
        det.tipodet = det.precosuni ? plain : withoutPrice;
        // Comes last, so missing serials outweigh a missing price when both apply.
        if (inv.usaserial && !hasItsSerials(part)) det.tipodet = withoutSerials;
    }
    kitLine.parts = std::move(parts);
}

// Remembers the last seller looked up, even one who was not found, and reads again only when the
// code changes.
const std::string& Draft::sellerName() {
    if (cpd.codven == namedSeller_) return sellerName_;
    Vendedores ven;
    ven.codven = cpd.codven;
    sellerName_ = qv::get(ven) ? ven.nombre.str() : "";
    namedSeller_ = cpd.codven;
    return sellerName_;
}

void Draft::forgetSourceWithoutLines() {
    // A value in warehouseBefore_, even an empty one, marks that a source's header came along. It
    // is reset below, so a second call does nothing.
    if (!lines_.empty() || !warehouseBefore_) return;
    if (!warehouseBefore_->empty()) cpd.codalent = *warehouseBefore_;  // else it stays for whoever chooses it
    warehouseBefore_.reset();
    cpd.numpre.clear();
    cpd.idtablaadicional.clear();
    obs.clear();
    if (!rules.payer) copyPatient({}, cpd);  // only a clinic's windows show him
}

void Draft::forgetAgreedTerms() {
    for (Line& line : lines_) line.agreed.reset();
}

void Draft::noteHeader() {
    if (!lines_.empty()) noteChange();
}

// Starts empty because values that were not noted are not restored; without begin() those of the
// former sale would remain.
void Draft::resume(const std::string& control) {
    begin();
    recover(control);
}

void Draft::linesChanged() { totals_ = totalsOf(lines_, rules); }

recovery::Values Draft::valuesToNote() const {
    recovery::Values values = {
        {"PRECIO", std::to_string(precio)}, {"NROSNE", nrosne.str()}, {"EDICION", rules.payer ? "CLINICA" : ""}};
    // The optional values are noted only if they are set, so "none" and "empty" remain different
    // after recovery.
    if (customerBefore) values["CLIENTE"] = *customerBefore;
    if (warehouseBefore_) values["ALMACEN"] = *warehouseBefore_;
    if (copiedPatient_) values["PACIENTE"] = *copiedPatient_;
    return values;
}

void Draft::restoreValues(const recovery::Values& values) {
    for (const auto& [name, value] : values) {
        if (name == "PRECIO") precio = static_cast<std::uint8_t>(Number::of(value).whole());
        if (name == "NROSNE") nrosne = value;
        if (name == "CLIENTE") customerBefore = value;
        if (name == "ALMACEN") warehouseBefore_ = value;
        if (name == "PACIENTE") copiedPatient_ = value;
    }
    // The customer is not noted himself but read anew by the header's code, so the header must be
    // back before this runs.
    pro.tipreg = docSide::customer;
    pro.codigo = cpd.codigo;
    qv::getOrClear(pro);
}

void Draft::restoreLine(Line& line, const InventML& product) {
    if (isCopied(line.det)) line.agreed = LineTerms(line.det);
    // Only a plain line is marked; one that already has another mark keeps it.
    if (kindOf(kind).needsSerials() && product.usaserial && line.det.tipodet == plain && !hasItsSerials(line))
        line.det.tipodet = withoutSerials;
}

}  // namespace shop::sales
