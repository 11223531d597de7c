/*
 * Fills a work table with one row per day of sales and purchase figures, and puts the shop's
 * present position on the last row. The daily summaries and the position are read first, under one
 * snapshot; then the range is cut to the days that matter, and the rows are written in batches.
 * The position is computed from current stock, balances and advances, so it does not depend on the
 * dates asked for.
 */
#include <algorithm>

#include "data/documents/kinds.h"
#include "data/documents/summary.h"
#include "data/products/details.h"
#include "data/products/stock.h"
#include "data/tables/procliml.h"
#include "data/tables/tempresop.h"
#include "reports/rows/families.h"
#include "reports/rows/filling.h"
#include "reports/rows/stock.h"
#include "runtime/store/snapshot.h"

namespace shop::reports {

namespace {

qv::Number stockAtCurrentCost() {
    InventML inv;
    qv::View products(inv);
    RowHook::Fields fields = stockFields(inv);
    fields.insert(fields.end(), {inv.costoact, inv.descrip1});
    products.where("bienes", "INV:TIPINV = 0 and INV:PROCOMPUESTO = 0").need(fields);
    qv::Number value;
    // Each product is rounded before it is added: two products of 3 units at 0.333 give 2.00, not
    // 1.998.
    while (products.next())
        if (!isOpenProduct(inv)) value = value + (totalStock(inv) * inv.costoact).rounded(2);
    return value;
}

/** The balances of a side's invoices, bills and the notes that raise its debt. */
qv::Number debtsOf(int side) {
    qv::Number all;
    for (const char* kind :
         {+docKind::invoice, +docKind::bill, side == docSide::customer ? docKind::debitNote : docKind::creditNote}) {
        CpdocuML cpd;
        all = all + qv::View(cpd).only(cpd.tiptran, +kind).only(cpd.tipreg, +side).sums({"CPD:MONTOSAL"}).front();
    }
    return all;
}

qv::Number advancesOf(int side) {
    ProCliML pro;
    return qv::View(pro).only(pro.tipreg, +side).sums({"PRO:ANTICIPOS"}).front();
}

// Subtotal 1 is what the shop has or is owed, subtotal 2 what it owes. Stock of 500, customers'
// debts of 200 and advances to suppliers of 50, less debts of 300 and customers' advances of 40,
// leave 410.
TEMPRESOP presentPosition() {
    TEMPRESOP row;
    row.costosinventario = stockAtCurrentCost();
    row.cxc = debtsOf(docSide::customer);
    row.anticipospro = advancesOf(docSide::supplier);
    row.subtotal1 = row.costosinventario + row.cxc + row.anticipospro;
    row.cxp = debtsOf(docSide::supplier);
    row.anticiposcli = advancesOf(docSide::customer);
    row.subtotal2 = row.cxp + row.anticiposcli;
    row.diferencia = row.subtotal1 - row.subtotal2;
    return row;
}

/** One row for each day; the last one also holds the position as of now. A shop that has nothing to show gets none. */
void fillOperationsSummary(DateRange days) {
    // Must come before the first query and live through the reads; otherwise a sale made meanwhile
    // could be in the balances but not in the daily figures.
    const qv::Snapshot oneState(qv::connectionOf(CpdocuML::description()));
    auto sales = dailySummaries(docSide::customer, days.from, days.to);
    auto purchases = dailySummaries(docSide::supplier, days.from, days.to);
    const TEMPRESOP position = presentPosition();
    if (sales.empty() && purchases.empty() && !position.subtotal1 && !position.subtotal2) return;
    qv::Date firstKnown = qv::Date::today(), lastKnown = firstKnown;
    for (const auto* known : {&sales, &purchases}) {
        if (known->empty()) continue;
        firstKnown = std::min(firstKnown, known->begin()->first);
        lastKnown = std::max(lastKnown, known->rbegin()->first);
    }
    // Without a starting day the rows begin at the earliest day with a summary, or today if that
    // is earlier, but not after the end of the range.
    const qv::Date first = days.from ? days.from : std::min(firstKnown, days.to);
    // For 1 to 31 with today the 10th and a summary on the 12th, the last row is the 12th. A range
    // that begins later still gives one row, which carries the position.
    const qv::Date last = std::max(first, std::min(days.to, lastKnown));  // days to come have nothing to tell
    RowWriter<TEMPRESOP> rows;
    for (qv::Date day = first; day <= last; day = day + 1) {
        // A day without documents gets an empty summary here. This adds entries, so the first and
        // last known days have to be taken beforehand.
        const Summary& sold = sales[day];
        TEMPRESOP& row = rows.add();
        // Copies the whole row, so it must precede the day's own figures, which it would otherwise
        // wipe out.
        if (day == last) row = position;
        row.fecha = day;
        row.contado = sold.cash;
        row.credito = sold.credit;
        row.costosmercancia = sold.costs;
        row.totvensiniva = sold.net;
        row.utilidadbruta = sold.profit;
        row.impuestocob = sold.vat;
        row.impuestopag = purchases[day].vat;
        row.diferenciaimpuesto = row.impuestocob - row.impuestopag;
    }
    rows.flush();
}

}  // namespace

void addOperationsSummaryHooks(ReportRun& run) {
    run.fill([&run] { fillOperationsSummary(run.dates()); });
}

}  // namespace shop::reports
