/*
 * Carries the lines of a document into line records, commissions, stock, serial numbers and the
 * last sale of a product. The constructor pairs lines and kit parts with their products and sets
 * the kits' own lines apart: those are completed, but reach neither stock nor cost nor
 * commissions. complete() has to run before the other methods, which read the warehouse, dates and
 * costs it puts into the lines. The kind of document decides which way goods move, and whether
 * they move at all.
 */
#include "sales/core/posting.h"

#include "data/company/goods.h"
#include "data/products/statistics.h"
#include "data/tables/detseriales.h"
#include "data/tables/movprod.h"
#include "data/tables/seriales.h"
#include "data/tables/servidores.h"
#include "data/tables/tipostar.h"
#include "data/tables/vendedores.h"
#include "runtime/store/records.h"
#include "runtime/store/sql.h"
#include "sales/core/commissions.h"
#include "sales/core/settlements.h"
#include "sales/core/stored.h"

using qv::Number;

namespace {

/** Only five warehouses hold stock; old lines may name none or another one. */
qv::Text<3> warehouse(const qv::Text<3>& code) {
    // A blank product will do, since the only question is whether it has a stock field for this
    // code.
    InventML inv;
    return stockIn(inv, code.str()) ? code : qv::Text<3>("01");
}

// The "?" marks a product whose real description stands in the document line. It is posted as a
// service, without stock.
bool open(const InventML& inv) { return inv.descrip1.str().starts_with('?'); }

/** False: it had left the stock already. */
bool takeFromStock(const Seriales& ser) {
    const qv::Table& table = ser.table();
    qv::Connection& connection = qv::connectionOf(table);
    std::string sql = "DELETE FROM " + qv::sql::name(table);
    qv::sql::Values values;
    // The serial has to be in this very warehouse: the same one stored under another warehouse
    // code is left alone.
    for (const char* name : {"CODPRO", "CODIGO", "SERIAL"}) {
        const int column = table.column(name);
        sql += (values.size() ? " AND " : " WHERE ") + qv::sql::ordered(table, column, connection.dialect()) + "=" +
               qv::sql::place(table, column, connection.dialect());
        values.add(ser, column);
    }
    sql += " AND " + qv::sql::present(table, *table.primary(), connection.dialect());
    // The count of deleted rows tells whether the serial was there, so no separate look is needed,
    // between which and the delete another user could take it.
    return connection.prepared(sql).run(values) > 0;
}

/** A held invoice shows the product's own taxes; they are worked out anew when it is taken up. */
void taxAtProductRates(DetMovML& det, const InventML& inv) {
    det.imppor = inv.imppor;
    det.montoimp = det.total * inv.imppor / 100;
    det.montoimp2 = det.total * inv.imppor2 / 100;
    det.montoimp3 = det.total * inv.imppor3 / 100;
}

}  // namespace

Posting::Posting(std::vector<Line>& lines, const KindOfSale& kind, const SaleRules& rules)
    : kind_(kind), rules_(rules) {
    const std::map<std::string, InventML> products = stored::products(stored::all(lines));
    const auto take = [&](Line& line) {
        const auto found = products.find(line.det.codpro.str());
        if (found == products.end())
            throw qv::DbError(qv::Fail::refused, "Error leyendo producto : " + line.det.codpro.str() +
                                                     "|Ya no existe: borre el renglón y totalice de nuevo.");
        const InventML& inv = found->second;
        // The product is copied, as the map ends with the constructor. The line is only pointed
        // to: neither the lines nor their parts may be added to or moved while this object is in
        // use.
        const bool service = inv.tipinv || open(inv);
        (inv.procompuesto ? kits_ : posted_).push_back({&line, inv, service});
    };
    // A kit with two plain parts gives one entry in kits_ and two in posted_.
    for (Line& line : lines) {
        take(line);
        for (Line& part : line.parts) take(part);
    }
}

void Posting::complete(const CpdocuML& cpd, const Vendedores* seller) {
    for (const Posted& kitLine : kits_) {
        completeLine(*kitLine.line, kitLine.inv, cpd, seller);
        // Commission is earned through the parts, so the kit's own line shows none.
        kitLine.line->det.porcomisdetail = 0;
        kitLine.line->det.mtocomisdetail = 0;
    }
    for (const Posted& posted : posted_) {
        DetMovML& det = posted.line->det;
        completeLine(*posted.line, posted.inv, cpd, seller);
        // A service without a cost of its own gets a percentage of its net price: 40 percent of 50
        // makes 20. This replaces what completeLine() has just set, and has to precede the two
        // lines below, which build on it.
        if (posted.service && !posted.inv.costopro)
            det.costopro = netPrice(det, cpd.pordes) * posted.inv.costopor / 100;
        if (!det.costoact) det.costoact = det.costopro;
        det.montocos = det.cantidad * det.costopro;
        // A held invoice ends here: its card withholding is not worked out.
        if (kind_.kind == SaleKind::held) {
            taxAtProductRates(det, posted.inv);
            continue;
        }
        det.fhimportar.clear();
        det.procesado = false;
        if (kind_.figures) withholdCard(det, cpd);
    }
}

void Posting::completeLine(Line& line, const InventML& inv, const CpdocuML& cpd, const Vendedores* seller) const {
    DetMovML& det = line.det;
    // The warehouse may stand in either field; the receiving one is looked at first. It then goes
    // into the field that fits the direction and the other is emptied, which is where moveStock()
    // and moveSerials() look for it.
    const qv::Text<3> place = warehouse(det.codalrec.empty() ? det.codalent : det.codalrec);
    const bool receives = kind_.stock == KindOfSale::more;
    det.codalrec = receives ? place : qv::Text<3>();
    det.codalent = receives ? qv::Text<3>() : place;
    det.costoact = inv.costoact;
    det.costopro = inv.costopro;
    det.tiptran = kind_.tiptran;
    det.fecemis = cpd.fecemis;
    det.fecemiss = cpd.fecemiss;
    det.tipinv = inv.tipinv;
    det.tippro = inv.tippro;
    det.tipreg = 1;
    det.codigo = cpd.codigo;
    det.codigodep = inv.codigo;
    det.grupoinv = inv.grupoinv;
    det.lineaoinv = inv.lineainv;
    // A line of another seller keeps his code and name. Because of this return, anything that
    // holds for all lines has to be set above it.
    if (rules_.sellerPerLine && !det.codven.empty() && det.codven != cpd.codven) return;  // with his name
    det.codven = cpd.codven;
    det.nombre = seller ? seller->nombre.str() : "***";
}

/** What the card company keeps of the server's commission. */
void Posting::withholdCard(DetMovML& det, const CpdocuML& cpd) const {
    if (det.codser.empty() || det.tipinv != 1 || !cpd.montotar) return;
    Servidores svd;
    svd.codser = det.codser;
    TiposTar tar;
    tar.codtar = cpd.codtar;
    if (!qv::get(svd) || !svd.loafectaret || !qv::get(tar)) return;
    det.porrettar = Number(tar.porret);
    // Of a commission of 20, a card at 5 percent keeps 1.
    det.montorettar = det.montocomision * det.porrettar / 100;
}

void Posting::addCommissions(CpdocuML& cpd, const Vendedores& seller) {
    // Goods that come back take the commission back: 12 earned on the sale becomes -12 on the
    // return.
    const Number sign = kind_.stock == KindOfSale::more ? -1 : 1;
    // Both totals are built up anew, so a second call does not double them.
    cpd.comisven = cpd.comiscob = 0;
    for (const Posted& posted : posted_) {
        DetMovML& det = posted.line->det;
        const Commission commission = saleCommission(det, posted.inv, seller, cpd.pordes);
        det.comisven = commission.seller * sign;
        det.comiscob = commission.collector * sign;
        det.comistip = commission.type;
        det.porcomisdetail = commission.percent;
        det.mtocomisdetail = 0;
        if (commission.type == Commission::amountPerUnit) {
            det.porcomisdetail = 0;
            // The detail fields show either a percentage or an amount. This amount carries no
            // sign, unlike comisven.
            det.mtocomisdetail = Number(commission.seller);
        }
        if (commission.type == Commission::percentOfProduct) {
            det.porcomision = commission.percent;
            det.montocomision = det.comisven;
            // A line without a price shows its percentage of the total instead: 5 percent of 80 is
            // 4.
            det.mtocomisdetail = det.precio ? Number(commission.seller) : det.total * commission.percent / 100;
        }
        cpd.comisven += det.comisven;
        cpd.comiscob += det.comiscob;
    }
}

// Adds up what complete() has put into the lines. A kit counts through its parts alone, so its
// cost is not taken twice.
Number Posting::cost() const {
    qv::Decimal<2, 17> all;
    for (const Posted& posted : posted_) all += posted.line->det.montocos;
    return all;
}

void Posting::moveStock() const {
    if (kind_.stock == KindOfSale::untouched) return;
    // The adjustments point into these copies, so the vector must keep its size until both calls
    // of adjust() are done. posted_ keeps the products as they were read.
    std::vector<Posted> goods = posted_;  // this may run again
    std::vector<qv::Adjustment> products, services;
    for (Posted& posted : goods) {
        const DetMovML& det = posted.line->det;
        InventML& inv = posted.inv;
        inv.movmes = true;
        if (kind_.stock == KindOfSale::reserved) {
            // Reserving raises only the reserved quantity, for services too; the warehouses stay
            // as they are.
            products.push_back({&inv, {{inv.canreservada, det.cantidad}}});
        } else if (posted.service) {
            if (kind_.kind == SaleKind::invoice) services.push_back({&inv, {}, {inv.movmes}});
        } else {
            const bool receives = kind_.stock == KindOfSale::more;
            // An invoice line whose origen is 1 moves 0, but still goes through, because movmes
            // and the last sale have to be noted for it as well.
            const Number moved = det.origen == 1 && kind_.kind == SaleKind::invoice ? Number() : Number(det.cantidad);
            qv::Adjustment change{&inv, {}, {inv.movmes}};
            // Selling 3 adds -3 to the field of the warehouse, taking 3 back adds 3.
            change.deltas.push_back(
                {stockIn(inv, (receives ? det.codalrec : det.codalent).str()), receives ? moved : -moved});
            if (kind_.kind == SaleKind::invoice) {
                inv.fecven = det.fecemis;
                inv.canven = det.cantidad;
                change.set = {inv.movmes, inv.fecven, inv.canven};
            }
            products.push_back(std::move(change));
        }
    }
    qv::adjust(std::move(products));
    qv::adjust(std::move(services));
}

void Posting::addFigures(const CpdocuML& cpd) const {
    std::vector<LineFigures> figures;
    for (const Posted& posted : posted_) figures.push_back(figuresOf(posted.line->det, 1, cpd.pordes));
    EstadisticaPro(figures);
}

std::vector<std::string> Posting::moveSerials() const {
    std::vector<std::string> notes;
    const bool receives = kind_.stock == KindOfSale::more;
    // Serials move only when stock really comes or goes, not when it is reserved or untouched.
    if (!receives && kind_.stock != KindOfSale::less) return notes;
    for (const Posted& posted : posted_) {
        const DetMovML& det = posted.line->det;
        for (const std::string& serial : posted.inv.usaserial ? posted.line->serials : std::vector<std::string>()) {
            Seriales ser;
            ser.codpro = det.codpro;
            ser.serial = serial;
            ser.codigo = receives ? det.codalrec : det.codalent;
            // The delete has to stand before the test of origen: with origen 1 the row goes too,
            // and only the note is left out. A missing serial does not stop the posting.
            if (!receives && !takeFromStock(ser) && det.origen != 1)
                notes.push_back("El serial " + serial + " ya no estaba en inventario.");
            if (!receives) continue;
            // A serial that is found gets a note instead of a second row.
            if (qv::get(ser, Seriales::keyser03))
                notes.push_back("El serial " + serial + " ya estaba en inventario.");
            else
                qv::insert(ser);
        }
    }
    return notes;
}

void Posting::storeSerials(const CpdocuML& cpd) const {
    std::vector<DetSeriales> rows;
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
            // The row is in the list already, so this skips only its warranty.
            if (!posted.inv.garantia || kind_.kind == SaleKind::held) continue;
            des.mesvenc = det.mesvenc;
            des.fechavence = det.fecemis + det.mesvenc;
        }
    }
    // Addresses are taken once all rows are there, since a growing vector moves its elements.
    std::vector<const qv::Record*> records;
    for (const DetSeriales& des : rows) records.push_back(&des);
    qv::insert(records);
}

void Posting::noteLastSales(const CpdocuML& cpd) const {
    // A kit is noted by its parts, and a product on two lines comes twice, in the order of the
    // lines.
    std::vector<MOVPROD> rows;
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
    for (const MOVPROD& last : rows) records.push_back(&last);
    qv::replace(records, {"FECULTVENT", "NUMULTVENT", "CANTULTVENT", "IDCLIEN", "NOMCLIENTE", "NOMVENDEDOR"});
}
