/*
 * Reads stored documents and bank movements together with their lines, and hands them one by one
 * to a callback. readDocuments() and readBankMovements() each set up a view and pass it to
 * readInBatches(), which gathers up to 200 headers, fetches the lines of all of them with one
 * query, and then calls the reader for each header. The view fills one record in place, so each
 * row is copied before the view moves on. Lines find their header through its control key. A
 * reader that returns false stops the reading at once, and that false is passed up to the caller.
 */
#include "posting/rules/stored_documents.h"

#include <algorithm>
#include <map>
#include <string_view>

#include "data/products/stock.h"
#include "data/tables/departml.h"
#include "data/tables/detmovml.h"
#include "data/tables/inventml.h"
#include "data/tables/procliml.h"
#include "runtime/store/records.h"
#include "runtime/store/sql.h"
#include "runtime/store/view.h"

namespace shop::posting {

namespace {

constexpr std::size_t batchSize = 200;

qv::Connection& database() { return qv::connectionOf(CpdocuML::description()); }

/** A column as the database compares and orders it. */
template <class Row>
std::string keyColumn(std::string_view alias, std::string_view name) {
    const qv::Table& table = Row::description();
    return qv::sql::ordered(table, table.column(name), database().dialect(), alias);
}

/** The statement `select` for the rows of Row, called "d" in it, that belong to these documents. */
template <class Row>
qv::Statement& selectOfDocuments(const std::string& select, const std::vector<std::string>& controls,
                                 std::string_view order, qv::sql::Values& values) {
    // `controls` must hold 1 to batchSize keys: with none, size() - 1 would wrap around. With 3
    // keys, places 0 to 2 get their own and the other 197 repeat the third, which adds no rows to
    // the result.
    const qv::Table& table = Row::description();
    const int control = table.column("CONTROL");
    for (std::size_t i = 0; i < batchSize; ++i)  // a short batch repeats its last key, so one statement serves all
        values.add(table.columns[static_cast<std::size_t>(control)], controls[std::min(i, controls.size() - 1)]);
    // Sorting by control key and then by `order` keeps the lines of one document in their own
    // sequence. The values belong to the caller, so they still exist while it fetches the rows.
    qv::Statement& statement =
        database().prepared(select + " WHERE " + qv::sql::oneOf(table, control, batchSize, database().dialect(), "d.") +
                            " ORDER BY " + keyColumn<Row>("d.", "CONTROL") + "," + keyColumn<Row>("d.", order));
    statement.run(values);
    return statement;
}

// The left joins keep a line whose product or category is gone. The accounts come twice, first the
// product's own (i), then its category's (c). The order of these columns must match the list in
// readDocumentLines().
std::string documentLinesSql() {
    return "SELECT d.\"CONTROL\",d.DESCRIP1,d.TOTAL,d.MONTODESCUENTO,d.MONTODESCUENTOGLO,d.CANTIDAD,d.COSTOPRO,"
           "d.MONTOCOS,d.TIPINV,d.COMPONENTE,i.CODPRO,i.DESCRIP1,i.PROCOMPUESTO,i.CUENTAVENTACON,i.CUENTAVENTACRE,i."
           "CUENTACOMPRACON,"
           "c.CUENTAVENTACON,c.CUENTAVENTACRE,c.CUENTACOMPRACON FROM " +
           qv::sql::name(DetMovML::description()) + " d LEFT JOIN " + qv::sql::name(InventML::description()) +
           " i ON " + keyColumn<InventML>("i.", "CODPRO") + "=" + keyColumn<DetMovML>("d.", "CODPRO") + " LEFT JOIN " +
           qv::sql::name(DepartML::description()) + " c ON " + keyColumn<DepartML>("c.", "CODIGO") + "=" +
           keyColumn<InventML>("i.", "CODIGO");
}

/** The lines of some documents, by the control keys of those. */
template <class Line>
using LinesByControl = std::map<std::string, std::vector<Line>>;

LinesByControl<DocumentLine> readDocumentLines(const std::vector<std::string>& controls) {
    qv::sql::Values values;
    qv::Statement& rows = selectOfDocuments<DetMovML>(documentLinesSql(), controls, "FECHORA", values);
    LinesByControl<DocumentLine> lines;
    DocumentLine line;
    qv::Text<19> control;
    qv::Text<15> product;
    InventML inv;
    while (rows.next({control, line.description, line.total, line.discount, line.globalDiscount, line.quantity,
                      line.averageCost, line.cost, line.tipinv, line.component, product, inv.descrip1, line.kit,
                      line.own.cashSales, line.own.creditSales, line.own.purchases, line.category.cashSales,
                      line.category.creditSales, line.category.purchases})) {
        // With no matching product the join yields no code, so an empty one marks the product as
        // missing. Of `inv` only descrip1 is filled here, so isOpenProduct() has nothing else to
        // go by.
        line.productFound = !product.empty();
        line.openProduct = isOpenProduct(inv);
        lines[control.str()].push_back(line);
    }
    return lines;
}

LinesByControl<VoucherLine> readBankLines(const std::vector<std::string>& controls) {
    const std::string select =
        "SELECT d.\"CONTROL\",d.CUENTACON,d.DESCRIP1,d.DEBITOS,d.CREDITOS,d.CODCC,d.CODTER FROM " +
        qv::sql::name(Conbanco::description()) + " d";
    qv::sql::Values values;
    qv::Statement& rows = selectOfDocuments<Conbanco>(select, controls, "NUMLIN", values);
    LinesByControl<VoucherLine> lines;
    Conbanco con;
    while (rows.next({con.control, con.cuentacon, con.descrip1, con.debitos, con.creditos, con.codcc, con.codter}))
        lines[con.control.str()].push_back(voucherLine(con));
    return lines;
}

/** Hands on the rows of a view with their lines. `row` and its `control` follow the view. */
template <class Row, class ReadLines>
bool readInBatches(qv::View& view, const Row& row, const qv::TextField& control, ReadLines readLines,
                   const Reader<Row>& reader) {
    // At least 1, so that the percentage below never divides by 0.
    const std::int64_t all = std::max<std::int64_t>(view.count(), 1);
    std::int64_t done = 0;
    for (bool more = true; more;) {
        std::vector<Row> batch;
        std::vector<std::string> controls;
        batch.reserve(batchSize);
        // The size is tested first. The other way round, a full batch would still move the view
        // on, and that row would be lost.
        while (batch.size() < batchSize && (more = view.next())) {
            batch.push_back(row);
            controls.push_back(control.str());
        }
        // Reached when the number of rows is 0 or a multiple of 200. The line queries cannot take
        // an empty list of keys.
        if (batch.empty()) break;
        auto lines = readLines(controls);
        for (std::size_t i = 0; i < batch.size(); ++i) {
            // A document without lines gets an empty list from the map. The lines are moved out,
            // so a control key is expected only once in a batch.
            batch[i].lines = std::move(lines[controls[i]]);
            // Counts the rows already handed over: of 200 rows the first reports 0, the 51st 25
            // and the last 99.
            if (!reader(batch[i], static_cast<int>(done++ * 100 / all))) return false;
        }
    }
    return true;
}

// Both end days are included. They are compared as day numbers, so `field` must be a column that
// stores dates that way.
void limitDates(qv::View& view, const std::string& field, const PostingRequest& request) {
    view.where("fechas", field + " >= " + std::to_string(request.from.day) + " AND " + field +
                             " <= " + std::to_string(request.to.day));
}

}  // namespace

bool readDocuments(const PostingRequest& request, const Pass& pass, const Reader<StoredDocument>& reader) {
    StoredDocument document;
    CpdocuML& cpd = document.cpd;
    ProCliML& pro = document.party;
    // The view works on the members of `document` itself, and that is why readInBatches() can copy
    // header and party together.
    qv::View view(cpd, CpdocuML::keycpd09);
    view.join(pro, {{pro.tipreg, cpd.tipreg}, {pro.codigo, cpd.codigo}});
    view.only(cpd.tiptran, std::string(pass.kind)).only(cpd.tipreg, int{pass.side});
    limitDates(view, "CPD:FECEMIS", request);
    // A field that the voucher rules start to use belongs in this list too. An empty pro.codigo
    // later tells them that the party was not found.
    view.need({cpd.control,        cpd.codigo,         cpd.tiptran,          cpd.numref,     cpd.numdoc,
               cpd.descrip1,       cpd.fecemis,        cpd.tipodoc,          cpd.controlgir, cpd.montobru,
               cpd.montodes,       cpd.montotot,       cpd.montoimp,         cpd.montoimpr,  cpd.montoimpl,
               cpd.montoimp2,      cpd.montoimp3,      cpd.montocos,         cpd.montopagf,  cpd.montogiros,
               cpd.montodescuento, cpd.montoretimp,    cpd.tipreg,           cpd.comoretimp, cpd.totalexentas,
               cpd.montointeres,   cpd.porimp,         cpd.baseimponibleiva, cpd.porimpr,    cpd.baseimponibler,
               cpd.porimpl,        cpd.baseimponiblel, cpd.desdemodulo,      cpd.montosub,   pro.codigo,
               pro.cuentacon,      pro.cuentater});
    // Notes are posted from their header alone, so for them the query is saved and their line
    // lists stay empty.
    const auto readLines = [&](const std::vector<std::string>& controls) {
        return pass.readsLines() ? readDocumentLines(controls) : LinesByControl<DocumentLine>();
    };
    return readInBatches(view, document, cpd.control, readLines, reader);
}

bool readBankMovements(const PostingRequest& request, const Reader<BankMovement>& reader) {
    BankMovement movement;
    Movbanco& mov = movement.mov;
    // The key changes with the request because a single bank is picked by its code; request.bank
    // counts only when allBanks is false.
    qv::View view(mov, request.allBanks ? Movbanco::keymov01 : Movbanco::keymov04);
    if (!request.allBanks) view.only(mov.codigo, std::string(request.bank.str()));
    limitDates(view, "MOV:FECHA", request);
    view.need({mov.control, mov.fecha, mov.tiporef, mov.referen, mov.concepto});
    return readInBatches(view, movement, mov.control, readBankLines, reader);
}

}  // namespace shop::posting
