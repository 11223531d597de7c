/*
 * Adds posted documents to monthly totals: those of each product, those of each party and those of
 * all parties together. The two `figuresOf` functions reduce a stored line or document to plain
 * figures, and the `Estadistica` functions write these. Product lines are first summed in memory
 * by month and product, so each pair is written once. The stock must already include the lines'
 * movements when `EstadisticaPro` runs, unless the lines bring the stock from before, because the
 * opening stock is worked out backwards. Most database failures are logged and the save goes on.
 */
#include "data/products/statistics.h"

#include <algorithm>
#include <map>

#include "data/documents/kinds.h"
#include "data/money.h"
#include "data/products/details.h"
#include "data/products/stock.h"
#include "data/tables/cpdocuml.h"
#include "data/tables/detmovml.h"
#include "data/tables/hispro.h"
#include "data/tables/hisprocli.h"
#include "data/tables/hisresumen.h"
#include "data/tables/inventml.h"
#include "runtime/host/log.h"
#include "runtime/store/among.h"
#include "runtime/store/records.h"

using qv::Number;

namespace shop {

namespace {

using Quantity = qv::Decimal<3, 17>;

/** Which figures of its month a line goes to, and whether its document takes from the stock (-1) or adds to it. */
struct Goal {
    const char* kind;
    int side;  // -1: any
    bool services;
    int stock;
    Quantity HisPro::* quantity;
    Money HisPro::* amount;
};
// Side 0 is a purchase and side 1 a sale. A return moves the stock against its invoice: goods sent
// back to a supplier leave (-1), and those a customer brings back enter (1).
const Goal goals[] = {
    {docKind::invoice, 0, true, 1, &HisPro::cancompra, &HisPro::montocompra},
    {docKind::invoice, 1, true, -1, &HisPro::canventa, &HisPro::montoventa},
    {docKind::invoiceReturn, 0, true, -1, &HisPro::candevcompra, &HisPro::montodevcompra},
    {docKind::invoiceReturn, 1, true, 1, &HisPro::candevventa, &HisPro::montodevventa},
    {docKind::charge, -1, false, 1, &HisPro::cancargos, &HisPro::montocargos},
    {docKind::discharge, -1, false, -1, &HisPro::candescargos, &HisPro::montodescargos},
    {docKind::adjustment, -1, false, -1, &HisPro::canajustesn, &HisPro::montoajustesn},
};

// Null means that the document has no place in the product statistics. The kind is compared
// exactly, so callers clip it first.
const Goal* goalOf(std::string_view kind, int side) {
    const auto found = std::ranges::find_if(
        goals, [&](const Goal& goal) { return kind == goal.kind && (goal.side < 0 || goal.side == side); });
    return found == std::end(goals) ? nullptr : found;
}

/** Rethrows failures that concern the whole save. Others only leave a gap in the statistics, not a lost sale. */
template <class Work>
void withoutStopping(const Work& work) {
    try {
        work();
    } catch (const qv::DbError& error) {
        using enum qv::Fail;
        // After these the caller must know that the save as a whole is in doubt, so they are not
        // swallowed.
        if (error.kind == deadlock || error.kind == lockWait || error.kind == lost || error.kind == cancelled) throw;
        host::log("Estadísticas del mes: " + std::string(error.what()) + " · " + error.detail);
    }
}

struct Month {
    HisPro row;
    // Signed: negative when the documents took from the stock.
    Number moved;         // by the documents posted now
    bool opened = false;  // the row has its opening stock

    void open(const StockValue& stock) {
        row.caninvinicial = stock.quantity;
        row.montoinvinicial = stock.quantity * stock.cost;
        opened = true;
    }
};
struct MonthKey {
    int year, month;
    std::string product;
    auto operator<=>(const MonthKey&) const = default;
};
using Months = std::map<MonthKey, Month>;  // all stations write in one order, so that none blocks another

// Makes "ab1 " and "AB1" one product, both in the map's key and when the rows of `InventML` are
// matched to it.
std::string comparable(const std::string& code) { return qv::upper(qv::clip(code)); }

Month& monthOf(Months& months, const LineFigures& line) {
    // The first line of a product in a month creates its entry with an empty row, and later lines
    // find the same one.
    Month& month = months[{line.date.year(), line.date.month(), comparable(line.product)}];
    month.row.anioh = line.date.year();
    month.row.mesh = static_cast<std::uint8_t>(line.date.month());
    month.row.codpro = line.product;
    return month;
}

/** A month begins with what the warehouses held before the document. */
void setOpeningStock(Months& months) {
    // When every month had its opening from the lines themselves, the products need not be read.
    if (std::ranges::all_of(months, [](const auto& month) { return month.second.opened; })) return;
    std::vector<std::string> codes;
    for (const auto& [key, month] : months) codes.push_back(month.row.codpro.str());
    for (const InventML& inv : qv::among<InventML>(InventML::keyinv01, codes,
                                                   {"CODPRO", "TIPINV", "DESCRIP1", "COSTOPRO", "EXISTENCIA",
                                                    "EXISTENCIA2", "EXISTENCIA3", "EXISTENCIA4", "EXISTENCIA5"})) {
        // These have no stock to count, so their opening figures stay as they are.
        if (inv.tipinv || isOpenProduct(inv)) continue;
        const std::string code = comparable(inv.codpro);
        // The stock read here already has the movement in it, so that is taken off again. After a
        // sale of 3 that left 7, `moved` is -3 and the month opens with 7 - (-3) = 10.
        for (auto& [key, month] : months)
            if (key.product == code && !month.opened) month.open({totalStock(inv) - month.moved, inv.costopro});
    }
}

// One body serves the party's row and the summary's, as both have these fields. The party's code
// is set by the caller, because the summary has none.
template <class Row>
void add(Row& row, const PartyFigures& figures) {
    row.anioh = figures.date.year();
    row.mesh = static_cast<std::uint8_t>(figures.date.month());
    row.tipreg = figures.side;
    row.contado = figures.cash;
    row.credito = figures.credit;
    row.impuesto = figures.tax;
    row.cobpag = figures.paid;
    row.descuentos = figures.discounts;
    row.devoluciones = figures.returns;
    row.costosmercancia = figures.cost;
    row.costosmercanciadev = figures.returnedCost;
    const qv::Record* const rows[] = {&row};
    withoutStopping([&] { qv::accumulate(rows); });
}

}  // namespace

StockValue stockValueOf(const InventML& inv) {
    // The same test as in `setOpeningStock`; keep them alike, or a product's opening would depend
    // on which of the two supplied it.
    if (inv.tipinv || isOpenProduct(inv)) return {};
    return {totalStock(inv), inv.costopro};
}

// The mark is in `origen` for sales and in `tipodet` for purchases. `figuresOf` gives such lines
// their amounts but no stock movement.
bool fromDeliveryNote(const DetMovML& det, std::uint8_t side) {
    return det.tiptran == docKind::invoice && (side ? det.origen == 1 : det.tipodet == 1);
}

LineFigures figuresOf(const DetMovML& det, std::uint8_t side, const Number& discount) {
    // The empty figures have no product, and `EstadisticaPro` skips them for that.
    if (det.tipinv > 1) return {};  // neither a product nor a service
    LineFigures line{.product = det.codpro,
                     .service = det.tipinv == 1,
                     .date = det.fecemis,
                     .kind = det.tiptran,
                     .side = side,
                     .quantity = det.cantidad,
                     .amount = det.total,
                     .moved = {}};
    // A service keeps the line's own total and moves no stock.
    if (line.service) return line;
    const auto less = [](const Number& amount, const Number& percent) { return amount - amount * percent / 100; };
    // The discounts follow one another and are not added up: 100 less 10% is 90, and less 5% of
    // that is 85.50, not 85. Two units then give 171.
    line.amount = det.cantidad * Money(less(less(det.precosuni, det.pordes), discount));
    const Goal* goal = goalOf(qv::clip(det.tiptran.str()), side);
    if (goal && !fromDeliveryNote(det, side)) line.moved = det.cantidad * goal->stock;
    return line;
}

void EstadisticaPro(const std::vector<LineFigures>& lines) {
    Months months;
    for (const LineFigures& line : lines) {
        if (line.product.empty()) continue;
        Month& month = monthOf(months, line);
        // Counted before the goal is looked for, since the opening stock depends on every
        // movement, even that of a line with no figures to add.
        month.moved = month.moved + line.moved;
        if (line.before) month.open(*line.before);
        const Goal* goal = goalOf(qv::clip(line.kind.str()), line.side);
        // Charges, discharges and adjustments leave services out, while invoices and returns count
        // them.
        if (!goal || (line.service && !goal->services)) continue;
        month.row.*goal->quantity += line.quantity;
        month.row.*goal->amount += line.amount;
    }
    if (months.empty()) return;
    withoutStopping([&] {
        // Inside the guard because it reads the database too, and before the rows are gathered for
        // writing.
        setOpeningStock(months);
        std::vector<const qv::Record*> rows;
        for (const auto& [key, month] : months) rows.push_back(&month.row);
        qv::accumulate(rows, {"CANINVINICIAL", "MONTOINVINICIAL"});
    });
}

PartyFigures figuresOf(const CpdocuML& cpd) {
    // A return enters with its figures negative, and so lowers the month's cash, credit, tax,
    // discounts and cost.
    const Number total = cpd.montotot, sign = cpd.tiptran == docKind::invoiceReturn ? -1 : 1;
    const Number vat = cpd.montoimp + cpd.montoimpr + cpd.montoimpl;
    // Takes off the part's share of the tax. With a total of 116 that includes 16 of tax, a
    // payment of 58 gives 58 - 58 * 16 / 116 = 50.
    const auto withoutTax = [&](const Number& part) { return (part - part * vat / total) * sign; };
    PartyFigures figures{.date = cpd.fecemis, .side = cpd.tipreg, .code = cpd.codigo};
    // Guards the division above. A document with a total of zero adds no cash and no credit.
    if (total) {
        figures.cash = withoutTax(cpd.montopagf);
        figures.credit = withoutTax(cpd.montosal);
    }
    figures.tax = vat * sign;
    figures.paid = figures.cash;
    figures.discounts = (cpd.montodes + cpd.montodescuento) * sign;
    figures.cost = cpd.montocos * sign;
    return figures;
}

// The same figures are written twice, for the party and for the summary. Each write has its own
// guard, so a failure that is only logged in the first does not keep the second from being made.
void EstadisticaProCli(const PartyFigures& figures) {
    HisProCLi party;
    party.codigo = figures.code;
    add(party, figures);
    HisResumen all;
    add(all, figures);
}

}  // namespace shop
