/*
 * Carries out what the lines of one document do to the rest of the data when it is stored: stock,
 * serials, statistics, last sales and commissions. The constructor reads the products together and
 * splits lines and components into kits_ and posted_; the steps after complete() walk posted_
 * alone, so a kit acts through its components. Both lists point into the caller's lines, so that
 * vector must neither grow nor go away meanwhile. complete() has to run before the other steps,
 * because it sets the warehouse, date and cost that they read.
 */
#include "sales/core/line_effects.h"

#include <tuple>

#include "data/documents/kinds.h"
#include "data/documents/line_store.h"
#include "data/money.h"
#include "data/products/prices.h"
#include "data/products/serial_ledger.h"
#include "data/products/statistics.h"
#include "data/products/stock.h"
#include "data/tables/detseriales.h"
#include "data/tables/movprod.h"
#include "data/tables/seriales.h"
#include "data/tables/vendedores.h"
#include "runtime/store/records.h"
#include "runtime/store/unread_writes.h"
#include "runtime/store/view.h"
#include "sales/core/commissions.h"
#include "sales/core/copy.h"
#include "sales/core/read_once.h"
#include "sales/core/sources.h"

using qv::Number;

namespace shop::sales {

namespace {

/** Only five warehouses hold stock; old lines may name none or another one. */
qv::Text<3> warehouseOf(const DetMovML& det) {
    // The receiving warehouse goes before the delivering one. Asking an empty product for its
    // stock field is enough to learn whether the code is one of those with stock; any other
    // becomes "01".
    const qv::Text<3>& code = det.codalrec.empty() ? det.codalent : det.codalrec;
    InventML inv;
    return stockIn(inv, code.str()) ? code : qv::Text<3>("01");
}

bool comesFromNote(const DetMovML& det) { return static_cast<Source>(det.origen) == Source::deliveryNote; }

/** The commission that a line was given for its own seller is what a return takes from him. */
void takeCommissionBack(DetMovML& det) {
    // Only positive amounts are turned, so doing it twice does no harm: 12 becomes -12 and stays
    // -12.
    const auto negative = [](const Number& amount) { return amount > 0 ? -amount : amount; };
    det.comisven = negative(det.comisven);
    det.comiscob = negative(det.comiscob);
    // On a line with a server this amount is his commission and not the seller's, so it keeps its
    // sign.
    if (det.codser.empty()) det.montocomision = negative(det.montocomision);
}

/** A held invoice shows the product's own taxes; they are worked out anew when it is taken up. */
void taxAtProductRates(DetMovML& det, const InventML& inv) {
    det.imppor = taxOf(inv);
    det.montoimp = det.total * det.imppor / 100;
    det.montoimp2 = det.total * inv.imppor2 / 100;
    det.montoimp3 = det.total * inv.imppor3 / 100;
}

}  // namespace

LineEffects::LineEffects(std::vector<Line>& lines, const SaleKindTraits& kind, const SaleRules& rules)
    : kind_(kind), rules_(rules) {
    const std::map<std::string, InventML> products = lineStore::products(lineStore::all(lines));
    const auto take = [&](Line& line) {
        const auto found = products.find(line.det.codpro.str());
        // A product deleted since the line was made stops everything here, before any step has
        // changed stock or serials. A return that copies its invoice cannot drop the line, so the
        // text asks for a quantity of 0 instead.
        if (found == products.end())
            throw qv::DbError(qv::Fail::refused,
                              "Error leyendo producto : " + line.det.codpro.str() +
                                  "|Ya no existe: " + (asSold() ? "ponga 0 en «A devolver»" : "borre el renglón") +
                                  " y totalice de nuevo.");
        const InventML& inv = found->second;
        // Open products count as services too: moveStock() changes no warehouse for them.
        const bool service = inv.tipinv || isOpenProduct(inv);
        (inv.procompuesto ? kits_ : posted_).push_back({&line, inv, service});
    };
    posted_.reserve(products.size());
    for (Line& line : lines) {
        take(line);
        for (Line& part : line.parts) take(part);
    }
}

void LineEffects::complete(const CpdocuML& cpd, const Vendedores* seller) {
    // A kit's own line gets the common fields but no commission detail, as its components carry
    // the commissions.
    for (const Posted& kitLine : kits_) {
        completeLine(*kitLine.line, kitLine.inv, cpd, seller);
        kitLine.line->det.porcomisdetail = 0;
        kitLine.line->det.mtocomisdetail = 0;
    }
    for (const Posted& posted : posted_) {
        DetMovML& det = posted.line->det;
        completeLine(*posted.line, posted.inv, cpd, seller);
        // Goods that come back as sold keep the cost, taxes and commissions that were copied from
        // their invoice, so nothing below may work them out anew.
        if (asSold()) {
            det.fhimportar.clear();
            continue;
        }
        // A service without a cost gets a share of its net price, after the document's discount,
        // which was not yet final when the line was added. A net price of 90 with a costopor of 40
        // gives a cost of 36, and 2 pieces a montocos of 72. The order matters: costoact may fall
        // back on this cost, and montocos multiplies it.
        if (posted.service && !posted.inv.costopro)
            det.costopro = netPrice(det, cpd.pordes) * posted.inv.costopor / 100;
        if (!det.costoact) det.costoact = det.costopro;
        det.montocos = det.cantidad * det.costopro;
        if (kind_.kind == SaleKind::held) {
            taxAtProductRates(det, posted.inv);
            // A held invoice stops here and keeps its fhimportar and procesado, which the other
            // kinds reset.
            continue;
        }
        det.fhimportar.clear();
        det.procesado = false;
        if (kind_.figures) withholdCard(det, cpd);
        if (receives() && rules_.sellerPerLine) takeCommissionBack(det);
    }
}

void LineEffects::completeLine(Line& line, const InventML& inv, const CpdocuML& cpd, const Vendedores* seller) const {
    DetMovML& det = line.det;
    const qv::Text<3>& ofHeader = receives() ? cpd.codalrec : cpd.codalent;
    // The place is copied before both fields are cleared, because warehouseOf() reads them. On a
    // return the header's warehouse, if it names one, goes before that of the line. Afterwards
    // just one of the two fields is filled, which is the one that later calls of warehouseOf()
    // find.
    const qv::Text<3> place = kind_.isReturn() && !ofHeader.empty() ? ofHeader : warehouseOf(det);
    det.codalrec.clear();
    det.codalent.clear();
    (receives() ? det.codalrec : det.codalent) = place;
    det.tiptran = kind_.tiptran;
    det.fecemis = cpd.fecemis;
    det.fecemiss = cpd.fecemiss;
    det.tipinv = inv.tipinv;
    det.tippro = inv.tippro;
    det.tipreg = kind_.side;
    det.codigo = cpd.codigo;
    det.codigodep = inv.codigo;
    det.grupoinv = inv.grupoinv;
    det.lineaoinv = inv.lineainv;
    // From here on the fields would take today's costs and the header's seller; a line that comes
    // back as sold keeps those of its invoice.
    if (asSold()) return;
    det.costoact = inv.costoact;
    det.costopro = inv.costopro;
    // A line has the name of a seller who was chosen for it. Where a server was chosen, nobody asked for a seller.
    const bool chosen = !det.nombre.empty() && (det.codser.empty() || isCopied(det));
    // A seller chosen for the line stays if he is not the one of the header. In all other cases
    // the header's seller is written, with "***" for a name when his record was not given.
    if (rules_.sellerPerLine && chosen && !det.codven.empty() && det.codven != cpd.codven) return;
    det.codven = cpd.codven;
    det.nombre = seller ? seller->nombre.str() : "***";
}

/** Works out what the card company keeps of the server's commission. */
void LineEffects::withholdCard(DetMovML& det, const CpdocuML& cpd) {
    // The card's share applies to a service with a server on a document paid at least partly by
    // card, and then only if the server's record says that it affects him.
    if (det.codser.empty() || det.tipinv != 1 || !cpd.montotar) return;
    if (!readOnce(servers_, &Servidores::codser, det.codser.str()).loafectaret) return;
    const TiposTar& tar = readOnce(cards_, &TiposTar::codtar, cpd.codtar.str());
    if (!tar.rid) return;
    det.porrettar = Number(tar.porret);
    // With a commission of 50 and a rate of 4 %, 2 are withheld. The commission itself is not
    // lowered here, so montocomision must be set before and stays whole.
    det.montorettar = det.montocomision * det.porrettar / 100;
}

void LineEffects::addCommissions(CpdocuML& cpd, const Vendedores& seller) {
    const Number sign = receives() ? -1 : 1;
    // The header's sums start from 0, so a second call replaces them and does not add to them.
    cpd.comisven = cpd.comiscob = 0;
    for (const Posted& posted : posted_) {
        DetMovML& det = posted.line->det;
        const Commission commission = saleCommission(det, posted.inv, seller, cpd.pordes);
        // Goods that come in take commission away, so these two are negative then, and so are the
        // header's sums. The detail fields below keep the unsigned amounts.
        det.comisven = commission.seller * sign;
        det.comiscob = commission.collector * sign;
        det.comistip = commission.type;
        det.porcomisdetail = commission.percent;
        det.mtocomisdetail = 0;
        // A commission per unit is shown as an amount with percentage 0, so that it is not taken
        // for a percentage.
        if (commission.type == Commission::amountPerUnit) {
            det.porcomisdetail = 0;
            det.mtocomisdetail = Number(commission.seller);
        }
        if (commission.type == Commission::percentOfProduct) {
            if (det.codser.empty()) {  // else they are the server's
                det.porcomision = commission.percent;
                det.montocomision = det.comisven;
            }
            // A line with price level 0 shows the percentage of its own total, such as 10 for 5 %
            // of 200; one with a level shows what the seller was given.
            det.mtocomisdetail = det.precio ? Number(commission.seller) : det.total * commission.percent / 100;
        }
        cpd.comisven += det.comisven;
        cpd.comiscob += det.comiscob;
    }
}

Number LineEffects::cost() const {
    Money all;
    // Kits are not in posted_, so their cost is not added on top of that of their components.
    for (const Posted& posted : posted_) all += posted.line->det.montocos;
    return all;
}

/** What a line of goods does to its warehouse and to the product's last sale. */
qv::Adjustment LineEffects::movement(const DetMovML& det, InventML& inv) const {
    const bool invoice = kind_.kind == SaleKind::invoice;
    const bool leftWithItsNote = invoice && comesFromNote(det);
    // An invoice of delivered goods moves 0 pieces, as the note has moved them already, but it
    // still counts below as the product's last sale with its full quantity.
    const Number quantity = leftWithItsNote ? Number() : Number(det.cantidad);
    // The adjustment points at `inv` and its fields, so the caller must keep that record alive and
    // in place until the adjustment has been carried out.
    qv::Adjustment change{&inv, {}, {inv.movmes}};
    change.deltas.push_back({stockIn(inv, warehouseOf(det).str()), receives() ? quantity : -quantity});
    if (invoice) {
        inv.fecven = det.fecemis;
        inv.canven = det.cantidad;
        change.set = {inv.movmes, inv.fecven, inv.canven};
    }
    return change;
}

void LineEffects::moveStock() const {
    if (kind_.stock == SaleKindTraits::untouched) return;
    std::vector<Posted> goods = posted_;  // this may run again
    std::vector<qv::Adjustment> products, services;
    for (auto& [line, inv, service] : goods) {
        inv.movmes = true;
        // Reserving comes before the question of services, so it covers them too. It raises
        // canreservada and leaves the warehouses alone.
        if (kind_.stock == SaleKindTraits::reserved)
            products.push_back({&inv, {{inv.canreservada, line->det.cantidad}}});
        else if (!service)
            products.push_back(movement(line->det, inv));
        else if (kind_.kind == SaleKind::invoice)
            services.push_back({&inv, {}, {inv.movmes}});
    }
    // On the supplier's side the new stock has to be back in `goods` for expectStock() to judge
    // it; elsewhere nobody looks at the result, so the writes need no reading.
    if (kind_.side == docSide::supplier) {
        qv::adjust(std::move(products));
        return expectStock(goods);
    }
    qv::adjustUnread(std::move(products));
    qv::adjustUnread(std::move(services));
}

/** What goes back to a supplier must have been in the warehouse. The products show their stock without it. */
void LineEffects::expectStock(std::vector<Posted>& goods) const {
    for (auto& [line, inv, service] : goods) {
        const std::string warehouse = warehouseOf(line->det).str();
        // This runs after the movement, so a shortage shows as a negative stock: 2 pieces less 3
        // give -1. Services have no stock to check.
        if (!service && stockIn(inv, warehouse).read().asNumber() < 0)
            throw qv::DbError(qv::Fail::refused, "El almacén " + warehouse +
                                                     " no tiene existencia suficiente del producto " +
                                                     inv.codpro.str() + ".|Corrija la cantidad o el almacén.");
    }
}

void LineEffects::addFigures(const CpdocuML& cpd) const {
    std::vector<LineFigures> figures;
    for (const Posted& posted : posted_) {
        figures.push_back(figuresOf(posted.line->det, kind_.side, cpd.pordes));
        // The value is that of the products as the constructor read them. moveStock() changes
        // copies, so this stays the value before the movement even when it has run already.
        figures.back().before = stockValueOf(posted.inv);
    }
    EstadisticaPro(figures);
}

/** The number of an invoice whose customer still has the serial; empty: none. */
static std::string invoiceThatSold(const SerialAt& serial) {
    DetSeriales des;
    CpdocuML cpd;
    // One serial can have rows from several documents, so the walk passes over those that were
    // returned and those of other kinds until it meets an invoice to a customer.
    qv::View sold(des, DetSeriales::keydes05);
    sold.join(cpd, {{cpd.control, des.control}}).only(des.codpro, serial.product).only(des.serial, serial.serial);
    while (sold.next())
        if (!des.devuelta && cpd.tipreg == docSide::customer && cpd.tiptran == docKind::invoice) return des.numref;
    return {};
}

std::vector<std::string> LineEffects::moveSerials(bool accepted) const {
    std::vector<std::string> notes;
    // Kinds that neither receive goods nor lower the stock leave the serials where they are.
    if (!receives() && kind_.stock != SaleKindTraits::less) return notes;
    SerialsAt serials, delivered;  // those of a delivery note have usually left with it
    for (const Posted& posted : posted_) {
        if (!posted.inv.usaserial) continue;
        const DetMovML& det = posted.line->det;
        // On a return the goods of a note come in like any others, so the separate list is for
        // those going out.
        SerialsAt& list = !kind_.isReturn() && comesFromNote(det) ? delivered : serials;
        for (const std::string& serial : posted.line->serials) list.push_back({det.codpro, warehouseOf(det), serial});
    }
    // Serials that left with their note are missing here as expected, so what this call reports is
    // dropped.
    std::ignore = takeFromStock(delivered);
    // What comes back are the serials that were not as expected: already in stock when goods come
    // in, or not in their warehouse when they go out.
    const SerialsAt unexpected = receives() ? putIntoStock(serials, Already::anywhere) : takeFromStock(serials);
    if (!receives())
        if (const qv::Verdict moved = checkNotMoved(unexpected); moved.refused())
            throw qv::DbError(qv::Fail::refused, moved.why());
    // A supplier's document refuses the first odd serial. For a customer, `accepted` turns
    // oddities into notes; without it, one that comes in while already in stock is refused, and
    // one that goes out is refused if another invoice has sold it. An outgoing serial that no
    // invoice explains gives only a note.
    for (const SerialAt& odd : unexpected) {
        if (kind_.side == docSide::supplier)
            throw qv::DbError(qv::Fail::refused,
                              "El serial " + odd.serial + " no está en el almacén " + odd.warehouse + ".");
        if (receives() && !accepted) throw TakenMeanwhile("El serial " + odd.serial + " ya está en inventario.");
        if (const std::string invoice = accepted ? "" : invoiceThatSold(odd); !invoice.empty())
            throw TakenMeanwhile("La factura " + invoice + " ya vendió el serial " + odd.serial + ".");
        notes.push_back("El serial " + odd.serial + (receives() ? " ya estaba" : " ya no estaba") + " en inventario.");
    }
    return notes;
}

void LineEffects::storeSerials(const CpdocuML& cpd) const {
    std::vector<DetSeriales> rows;
    // Each serial gets a row of its own, with the document's control and number copied in, so the
    // header must have both by now.
    for (const Posted& posted : posted_) {
        if (!posted.inv.usaserial) continue;
        const DetMovML& det = posted.line->det;
        for (const std::string& serial : posted.line->serials) {
            DetSeriales& des = rows.emplace_back();
            des.control = cpd.control;
            des.codpro = det.codpro;
            des.serial = serial;
            des.fechora = det.fechora;
            des.fechacompraventa = det.fecemis;
            des.codigoprovcli = cpd.codigo;
            des.numref = cpd.numref;
            // Without a warranty, or on a held invoice, the row keeps its warranty fields empty.
            if (!posted.inv.garantia || kind_.kind == SaleKind::held) continue;
            des.mesvenc = det.mesvenc;
            des.fechavence = det.fecemis + det.mesvenc;
        }
    }
    recordSerials(rows);
}

void LineEffects::noteLastSales(const CpdocuML& cpd) const {
    std::vector<MOVPROD> rows;
    // Components get an entry like any other goods; the kit's own line gets none.
    for (const Posted& posted : posted_) {
        const DetMovML& det = posted.line->det;
        MOVPROD& last = rows.emplace_back();
        last.codpro = det.codpro;
        last.tipinv = det.tipinv;
        last.fecultvent = det.fecemis;
        last.numultvent = cpd.numref;
        last.cantultvent = Number(det.cantidad);
        last.idclien = cpd.codigo;
        last.nomcliente = cpd.nombre;
        last.nomvendedor = det.nombre;
    }
    std::vector<const qv::Record*> records;
    // The pointers are taken only when `rows` is complete, because a vector that grows may move
    // its elements and leave earlier pointers dangling.
    for (const MOVPROD& last : rows) records.push_back(&last);
    qv::replace(records, {"FECULTVENT", "NUMULTVENT", "CANTULTVENT", "IDCLIEN", "NOMCLIENTE", "NOMVENDEDOR"});
}

}  // namespace shop::sales
