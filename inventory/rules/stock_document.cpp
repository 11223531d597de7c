/*
 * Holds the charge, discharge or transfer that is being written, and checks it before it is saved.
 * The kind's flags decide nearly everything: which warehouse goods leave or enter, whether lines
 * have a cost, whether tax counts and whether stock is tested. A line gets its product from
 * takeProduct, then its quantity, and then completeLine works out the rest. The checks return an
 * empty verdict when there is nothing to object to.
 */
#include "inventory/rules/stock_document.h"

#include "data/company/session.h"
#include "data/documents/kinds.h"
#include "data/documents/line_store.h"
#include "data/products/prices.h"
#include "data/products/stock.h"
#include "runtime/store/records.h"

using qv::Number;

namespace shop::inventory {

/** A charge or discharge stays below this. A larger number is a product's code, typed into the wrong field. */
static constexpr int quantityLimit = 10'000'000;

// Brings a typed number to two digits at least: "3" and "003" both become "03", and "012" becomes
// "12". A code with anything but digits is only trimmed.
std::string warehouseCode(std::string_view typed) {
    std::string code(qv::clip(typed));
    // If there is nothing but blanks, the search finds no position and the erase empties the text.
    code.erase(0, code.find_first_not_of(' '));
    if (code.empty() || code.find_first_not_of("0123456789") != std::string::npos) return code;
    while (code.size() > 2 && code.front() == '0') code.erase(0, 1);
    return code.size() == 1 ? "0" + code : code;
}

// An empty record is enough, since the question is whether the product table has a stock field for
// this warehouse, not what is in it.
bool holdsStock(std::string_view warehouse) {
    InventML any;
    return static_cast<bool>(stockIn(any, warehouse));
}

StockDocument::StockDocument(const StockKind& kind) : kind_(&kind) { begin(kind); }

// The old document goes first, and the kind is set last because it writes into the fresh header.
void StockDocument::begin(const StockKind& kind) {
    discard();
    cpd.prime();
    cpd.fecemis = dct->fechaproceso;
    obs.clear();
    changeKind(kind);
}

// The pointer and the header's type have to change together. Lines are not adapted, so there must
// be none yet.
void StockDocument::changeKind(const StockKind& kind) {
    kind_ = &kind;
    cpd.tiptran = kind.tiptran;
}

void StockDocument::headerChanged() {
    if (lines_.empty()) return;
    // The first line speaks for all: completeLine gives every line the same receiving warehouse,
    // and a change rewrites them together.
    if (lines_.front().det.codalrec != receiving()) {
        expectUnsaved();
        // Works on a copy, so that after a failed transaction lines_ still agrees with what is
        // stored.
        std::vector<Line> lines = lines_;
        for (Line& line : lines) line.det.codalrec = receiving();
        qv::inTransaction([&] { lineStore::rewrite(lineStore::all(lines)); });
        lines_ = std::move(lines);
    }
    noteChange();
}

std::string StockDocument::delivering() const { return kind_->delivers ? warehouse.str() : ""; }

std::string StockDocument::receiving() const {
    // Tested first, because a transfer also has receives set and would otherwise return the
    // warehouse that the goods leave.
    if (kind_->transfers()) return destination.str();
    return kind_->receives ? warehouse.str() : "";
}

void StockDocument::takeProduct(Line& line, const InventML& inv) const {
    DetMovML& det = line.det;
    // Has to come before the new code is assigned, or the difference could no longer be seen.
    if (det.codpro != inv.codpro) line.serials.clear();
    det.codpro = inv.codpro;
    det.descrip1 = inv.descrip1;
    det.codfabricante = inv.codfabricante;
    // The lines of a transfer have no cost, so their total is zero as well.
    det.precosuni = kind_->valued ? Number(inv.costopro) : Number();
}

// Call it again after each change of quantity or cost, since the total is worked out here: 3 at
// 2.50 make 7.50.
void StockDocument::completeLine(Line& line, const InventML& inv) const {
    DetMovML& det = line.det;
    det.total = det.cantidad * det.precosuni;
    det.costoact = inv.costoact;
    det.costopro = inv.costopro;
    det.imppor = shop::taxOf(inv);
    // The tax amount stays zero on the line. taxOf works it out from the rate whenever it is
    // needed.
    det.montoimp = det.montocos = 0;
    det.tipinv = inv.tipinv;
    det.tippro = inv.tippro;
    det.tipreg = docSide::customer;
    det.codigo = noParty;
    det.codalent = delivering();
    det.codalrec = receiving();
    det.factorcambio = dct->factorcambio;
    det.signomoneda = dct->signomoneda;
}

// A total of 200 at a rate of 16 pays 32.
Money StockDocument::taxOf(const DetMovML& det) const {
    return taxed && kind_->taxable ? Money(det.total * det.imppor / 100) : Money();
}

Money StockDocument::total() const {
    Money sum;
    for (const Line& line : lines_) sum += line.det.total + taxOf(line.det);
    return sum;
}

qv::Verdict StockDocument::checkWarehouses() const {
    const std::string word = kind_->word;
    // Charges and discharges use one warehouse only, so the destination is ignored.
    if (!kind_->transfers())
        return holdsStock(warehouse.str()) ? "" : "Debe indicar el almacén al cual desea hacer el " + word;
    if (warehouse.empty()) return "Indique desde cuál almacén sale la mercancía, y luego hasta cuál va.";
    if (destination.empty()) return "Indique hasta cuál almacén va la mercancía.";
    if (warehouse == destination) return "El depósito desde y hasta no pueden ser iguales.";
    if (holdsStock(warehouse.str()) && holdsStock(destination.str())) return {};
    return "Debe indicar los dos almacenes del " + word + ".|Solo los almacenes 01 a 05 llevan existencias.";
}

qv::Verdict StockDocument::checkAuthorised() const {
    return qv::clip(cpd.nombre.str()).empty() ? "Debe indicar el nombre de la persona autorizada." : "";
}

// Takes the product by value, because stockIn wants a record that it may write to.
qv::Verdict StockDocument::checkQuantity(const Line& line, InventML inv) const {
    const Number quantity = line.det.cantidad;
    if (!quantity) return "Cantidad no puede ser cero (0).";
    // Measures the size without the sign, since charges and discharges may be negative. Only a
    // transfer refuses that, below.
    if (!kind_->transfers() && qv::abs(quantity) >= quantityLimit)
        return "La cantidad " + quantity.plain() + " es demasiado grande.|Un renglón admite hasta 9,999,999.99.";
    if (kind_->transfers() && quantity < 0) return "La cantidad a trasladar debe ser mayor que cero (0).";
    // Nothing leaves with a charge, and a service has no stock, so the test ends here for both.
    if (!kind_->delivers || inv.tipinv) return {};
    if (!holdsStock(warehouse.str())) return checkWarehouses();
    Number others;
    // The line being edited may be among the document's lines already. Its fechora identifies it,
    // so that its old quantity is not counted as well. With a stock of 10 and 4 on other lines, 6
    // is accepted and 7 is refused.
    for (const Line& other : lines_)
        if (other.det.codpro == line.det.codpro && other.det.fechora != line.det.fechora)
            others = others + other.det.cantidad;
    const Number stock = stockIn(inv, warehouse.str()).read().asNumber();
    if (quantity + others <= stock) return {};

    const std::string there = stock.plain() + " " + inv.unidad.str();
    const std::string taken = others ? "|Otros renglones de este documento ya toman " + others.plain() : "";
    if (kind_->transfers())
        return "Cantidad a trasladar es mayor a las existencias del almacén de salida.|La existencia actual es " +
               there + taken;
    return "Cantidad a descargar es mayor a las existencias.|La existencia actual es " + there +
           "|Para el almacén: " + warehouse.str() + taken;
}

recovery::Values StockDocument::valuesToNote() const {
    return {{"ALMACEN", warehouse.str()},
            {"DESTINO", destination.str()},
            {"IMPUESTO", taxed ? "1" : ""},
            {"EDICION", edition}};
}

// The names have to match those in valuesToNote. The tax flag is noted as an empty or a filled
// text, and EDICION is not read back here.
void StockDocument::restoreValues(const recovery::Values& values) {
    for (const auto& [name, value] : values) {
        if (name == "ALMACEN") warehouse = value;
        if (name == "DESTINO") destination = value;
        if (name == "IMPUESTO") taxed = !value.empty();
    }
}

}  // namespace shop::inventory
