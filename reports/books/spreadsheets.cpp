/*
 * Writes the sales book, the lists of documents and the list of products as spreadsheet files.
 * writeSpreadsheet creates the sheet, writeRows picks the writer for the book, and only a run that
 * reached its end is saved. A writer describes its rows as a list of columns, each a header with a
 * function that takes the value from a row, so that one list feeds both headers and cells. The
 * writers share a Writing with the sheet, the period, the progress and the message about what was
 * left out. When progress answers false, that false travels up and ends as an empty result.
 */
#include "reports/books/spreadsheets.h"

#include <algorithm>
#include <tuple>
#include <vector>

#include "data/company/company.h"
#include "data/company/session.h"
#include "data/company/tax_rates.h"
#include "data/company/texts.h"
#include "data/documents/kinds.h"
#include "data/documents/remaining_amounts.h"
#include "data/products/details.h"
#include "data/tables/inventml.h"
#include "data/tables/parameml.h"
#include "data/tables/procliml.h"
#include "reports/books/affected_document.h"
#include "reports/books/sales_book.h"
#include "reports/rows/filling.h"
#include "runtime/host/folders.h"
#include "runtime/sheets/sheet.h"
#include "runtime/store/records.h"
#include "runtime/store/snapshot.h"
#include "runtime/store/view.h"
#include "runtime/values/picture.h"

namespace shop::reports {

namespace {

using qv::Number;
using sheets::Column;

constexpr const char *dateFormat = "dd-mm-yyyy", *percentFormat = "##0.00";
constexpr const char *amountFormat = "###,###,###,##0.00", *shortAmountFormat = "###,###,##0.00";
constexpr int dateWidth = 10, nameWidth = 40, companySize = 12, headingSize = 10;

/** One book on its way into a sheet. The functions that take it answer false when the user cancelled. */
struct Writing {
    sheets::Sheet& sheet;
    DateRange days;
    // A reference like the sheet, so a Writing must not outlive the call of writeSpreadsheet().
    const SheetProgress& progress;
    // Filled by writeSalesBook() alone; the other lists leave it empty.
    std::string leftOut = {};

    // Without a progress function the work runs to its end.
    bool goesOn(std::int64_t done, std::int64_t all) const { return !progress || progress(done, all); }
    // Turns a day into a share of the period. From 1 to 31 March, the 1st reports 0 of 31 and the
    // 31st 30 of 31, so the whole is not reported while rows are still being read.
    bool goesOn(qv::Date day) const { return goesOn(day - days.from, days.to - days.from + 1); }

    /** Company and title, and the column headers on rows 8 and 9. */
    template <class Row>
    void beginList(const char* title, const std::vector<Column<Row>>& columns) {
        sheet.heading(company().nombre.str(), companySize);
        sheet.heading(title, headingSize);
        sheet.skip(5);
        sheet.headers(headersOf(columns));
    }
};

// ---- the fiscal sales book

/** A row of the book with both kinds of customer in one. */
struct Sale {
    // Points into the SalesBook, which has to outlive it. Null in the running sum of
    // writeSalesBook().
    const SalesBookRow* row;
    VatAmounts amounts;
    Money withheld;
};

Sale saleOf(const SalesBookRow& row) {
    // readSalesBook() fills at most one of the two groups for a document, so adding them gives the
    // amounts of the one that has it.
    VatAmounts amounts = row.taxpayers;
    amounts += row.consumers;
    return {&row, amounts, row.withheld};
}

// The third rate gets columns only when it is in use. Nothing is hidden without them, because
// amounts at 0 percent are sorted under exempt before the rates are searched.
std::size_t ratesShown(const VatRates& rates) { return rates[2] ? 3 : 2; }

std::vector<Column<Sale>> saleDescriptionColumns() {
    return {{"Fecha", [](const Sale& sale) { return sale.row->date; }, dateFormat, dateWidth},
            {"Comp. fiscal", [](const Sale& sale) { return Number::of(sale.row->number.str()); }, "########"},
            {"Caja", [](const Sale& sale) { return sale.row->cashRegister.str(); }},
            {"Modelo", [](const Sale& sale) { return sale.row->printerModel.str(); }},
            {"Serial", [](const Sale& sale) { return sale.row->printerSerial.str(); }},
            {"Comp. Z", {}},
            {"Razón social/Nombre apellido", [](const Sale& sale) { return sale.row->name.str(); }, "", nameWidth},
            {"RIF/C.I.", [](const Sale& sale) { return sale.row->taxNumber.str(); }}};
}

std::vector<Column<Sale>> saleAmountColumns(const VatRates& rates) {
    std::vector<Column<Sale>> columns;
    // The functions of the columns are called after this function has ended, so they hold amount
    // and rate as copies; a reference to the loop variable would dangle. Rates of 16, 8 and 0 give
    // eight columns, and a third rate in use makes them ten.
    const auto add = [&](const std::string& header, auto amount) {
        columns.push_back(
            {header, [amount](const Sale& sale) { return Number(amount(sale.amounts)); }, shortAmountFormat});
    };
    add("Exentas", [](const VatAmounts& amounts) { return amounts.exempt; });
    for (std::size_t rate = 0; rate < ratesShown(rates); ++rate) {
        add("BI " + rates[rate].plain() + "%", [rate](const VatAmounts& amounts) { return amounts.base[rate]; });
        add("Alicuota " + rates[rate].plain() + "%", [rate](const VatAmounts& amounts) { return amounts.tax[rate]; });
    }
    // Whatever bears tax, together with that tax. An exempt amount of 30, a base of 100 and a tax
    // of 16 make a total of 146, and this column shows 116.
    add("Base mas " + glo->idimpuesto.str(),
        [](const VatAmounts& amounts) { return amounts.total() - amounts.exempt; });
    add("Total Ventas", [](const VatAmounts& amounts) { return amounts.total(); });
    columns.push_back(
        {glo->idimpuesto + " retenido", [](const Sale& sale) { return Number(sale.withheld); }, shortAmountFormat});
    return columns;
}

void writeSalesBookHeadings(sheets::Sheet& sheet, qv::Date firstDay) {
    const ParameML par = company();
    // The period is named after the month of the first day alone, whatever the last day is.
    const std::string month = texts::month(firstDay.month());
    sheet.heading(par.nombre.str(), companySize);
    sheet.heading(par.direcc1.str(), headingSize);
    sheet.heading("RIF " + par.numfiscal.str(), headingSize);
    sheet.heading("Libro de Ventas", headingSize);
    sheet.heading("Periodo: " + month + "-" + std::to_string(firstDay.year()), headingSize);
    sheet.skip(1);
}

void writeSalesBookTotals(sheets::Sheet& sheet, const Sale& sum, const VatRates& rates) {
    const VatAmounts& totals = sum.amounts;
    // One empty cell for each descriptive column makes the sums stand under their own amount
    // columns. Only the amount columns may be asked for a value here, because sum.row is null and
    // the descriptive ones read through it.
    std::vector<sheets::Cell> cells(saleDescriptionColumns().size());
    cells.front().value = "Totales:";
    for (const Column<Sale>& column : saleAmountColumns(rates)) cells.push_back({column.value(sum), amountFormat});
    sheet.skip(1);
    sheet.row(cells);

    sheet.skip(1);
    sheet.headers({{"CONCEPTO"}, {"BASE IMPONIBLE"}, {"ALICUOTA"}});
    const auto line = [&](const std::string& text, const Number& base, const Number& tax) {
        sheet.row({{.value = text, .wraps = true}, {base, amountFormat}, {tax, amountFormat}});
    };
    line("Ventas Internas No Gravadas (Exentas)", totals.exempt, 0);
    // Uses ratesShown() like the columns above, so both name the same rates. Place 0 is the one
    // called "General".
    for (std::size_t rate = 0; rate < ratesShown(rates); ++rate)
        line(std::string("Ventas Internas Gravadas por Alicuota ") + (rate ? "" : "General ") + rates[rate].plain(),
             totals.base[rate], totals.tax[rate]);
}

bool writeSalesBook(Writing& writing) {
    const VatRates rates = vatRates();
    // The whole book is read before the first cell is written. Progress counts days here and
    // starts again from zero, counting rows, in the loop below.
    const auto book = readSalesBook(writing.days, rates, [&](qv::Date day) { return writing.goesOn(day); });
    if (!book) return false;
    writing.leftOut = book->leftOutMessage();

    std::vector<Column<Sale>> columns = saleDescriptionColumns();
    for (Column<Sale>& column : saleAmountColumns(rates)) columns.push_back(std::move(column));
    writeSalesBookHeadings(writing.sheet, writing.days.from);
    writing.sheet.headers(headersOf(columns));
    // By printer and then by number, where the book itself comes by date. The key refers to texts
    // in the rows of book, which lives until the end of the function.
    const auto order = [](const SalesBookRow& row) { return std::tie(row.printerSerial.str(), row.number.str()); };
    Sale sum{};
    std::int64_t done = 0;
    for (const SalesBookRow* const row : sortedBy(book->rows, order)) {
        if (!writing.goesOn(done++, std::ssize(book->rows))) return false;
        const Sale sale = saleOf(*row);
        writing.sheet.row(cellsOf(columns, sale));
        sum.amounts += sale.amounts;
        sum.withheld += sale.withheld;
    }
    writeSalesBookTotals(writing.sheet, sum, rates);
    return true;
}

// ---- the lists of document headers

/** What a kind of document is in a list. */
struct ListedKind {
    enum Role { invoice, raises, lowers };

    std::string_view kind;
    // Decides the sign of the amounts and the column in which the number of the document appears.
    Role role;
    const char* type;  // the code in the column "Tipo"
    bool namesAffected = false;
    bool addsWithheld = false;  // to its total
};

// writeDocuments() passes over a header whose kind is not listed for its side. The roles are
// mirrored: for customers the debit note raises the sales and credits lower them, for suppliers
// the credit note raises the purchases and debits lower them. Both lists are static, so
// Listed::kind may keep pointing into them.
const std::vector<ListedKind>& listedKinds(int side) {
    using enum ListedKind::Role;
    static const std::vector<ListedKind> ofCustomers{
        {docKind::invoice, invoice, "01"},
        {docKind::debitNote, raises, "02"},
        {.kind = docKind::invoiceReturn, .role = lowers, .type = "02", .namesAffected = true},
        {.kind = docKind::creditOnInvoice, .role = lowers, .type = "02", .namesAffected = true, .addsWithheld = true},
        {.kind = docKind::creditOnBill, .role = lowers, .type = "02", .addsWithheld = true},
        {.kind = docKind::creditOnDebitNote, .role = lowers, .type = "02", .addsWithheld = true}};
    static const std::vector<ListedKind> ofSuppliers{
        {docKind::invoice, invoice, "01"},
        {docKind::creditNote, raises, "03"},
        {.kind = docKind::invoiceReturn, .role = lowers, .type = "02", .namesAffected = true},
        {.kind = docKind::debitOnInvoice, .role = lowers, .type = "02", .namesAffected = true, .addsWithheld = true},
        {docKind::debitOnBill, lowers, "02"},
        {docKind::debitOnCreditNote, lowers, "02"}};
    return side == docSide::customer ? ofCustomers : ofSuppliers;
}

/** A header as its row shows it. */
struct Listed {
    CpdocuML cpd;
    ProCliML pro;
    AffectedDocument concerned;
    // One Listed serves a whole run. The view refills cpd and pro with each header, and
    // writeDocuments() has to set this pointer before it asks for cells, because numberAs(),
    // withSign() and others read through it unchecked.
    const ListedKind* kind = nullptr;
    int operation = 0;

    /** A return keeps its own number where a note keeps that of the document that it affects. */
    bool hasOwnReference() const { return kind->kind == docKind::invoiceReturn && cpd.numdoc.empty(); }

    /** Its number, when it has this role. */
    std::string numberAs(ListedKind::Role role) const {
        // A column asks for one role and stays blank in the rows that have another, so each number
        // appears under its own heading.
        if (kind->role != role) return {};
        // What lowers has its number in NUMDOC, except a return where that field is empty; there,
        // and for the other roles, it is NUMREF.
        return (role == ListedKind::lowers && !hasOwnReference() ? cpd.numdoc : cpd.numref).str();
    }
    std::string affected() const {
        if (!kind->namesAffected) return {};
        // concerned is joined only when the list is of customers, so only their documents may ask
        // it. Where it gives zero, the stored reference is shown.
        if (const std::int32_t number = ofSales() ? concerned.fiscalNumber(cpd) : 0)
            return tenDigits(std::to_string(number));
        return hasOwnReference() ? cpd.numrefdev.str() : cpd.numref.str();
    }
    std::string fiscalNumber() const {
        // An invoice without a fiscal number shows NUMREF. Any other document without one shows
        // ten zeros, which is what tenDigits makes of "0".
        if (kind->role == ListedKind::invoice && !cpd.com_fiscal) return cpd.numref.str();
        return tenDigits(std::to_string(cpd.com_fiscal));
    }
    std::string supplierType() const { return pro.tipoproveedor == 1 ? "NR" : pro.tipoproveedor == 2 ? "ND" : ""; }

    Number withSign(const Number& amount) const { return kind->role == ListedKind::lowers ? -amount : amount; }
    bool ofSales() const { return cpd.tipreg == docSide::customer; }
    /** A customer's note that is itself the VAT which he withheld. It takes back no sale. */
    bool isWithholding() const { return ofSales() && isWithheldVat(cpd); }
    /** The discount of a receipt takes back its share of the taxes where it is in the book. */
    void showDiscount() {
        if (!ofSales() || !cpd.comoretimp || isWithholding()) return;
        // The share is worked out from cpd before into() changes that same cpd, so this has to run
        // once for each header and before its cells are built. With AFECTALIBRO set, empty parts
        // take the place of the share.
        const AmountParts share = cpd.afectalibro ? AmountParts() : AmountParts::ofDiscount(cpd);
        share.into(cpd);
    }
    Number total() const {
        if (isWithholding()) return 0;
        // Interest is taken out only of what lowers the sales. A credit on an invoice with
        // MONTOTOT 116, MONTORETIMP 12 and MONTOINTERES 5 gives 116 + 12 - 5 and is shown as -123.
        const Number interest = ofSales() && kind->role == ListedKind::lowers ? Number(cpd.montointeres) : Number();
        return withSign(cpd.montotot + (kind->addsWithheld ? cpd.montoretimp : Money()) - interest);
    }
    Number exempt() const { return isWithholding() ? Number() : withSign(cpd.totalexentas); }
    Number base() const {
        return isWithholding() ? Number() : withSign(cpd.baseimponibleiva + cpd.baseimponibler + cpd.baseimponiblel);
    }
    Number tax() const { return withSign(cpd.montoimp + cpd.montoimpr + cpd.montoimpl); }
    // A withholding note keeps a positive amount whatever its role, while a credit with 12 in
    // MONTORETIMP shows -12.
    Number withheld() const { return isWithholding() ? Number(cpd.montoretimp) : withSign(cpd.montoretimp); }
    /** The first rate that has a base. */
    Number percent() const {
        // The column has room for one percentage, so a document with several bases shows only the
        // first. Without any base it is PORIMP. The sign follows the role: a credit at 16 shows
        // -16.
        if (!cpd.baseimponibleiva && cpd.baseimponibler) return withSign(cpd.porimpr);
        if (!cpd.baseimponibleiva && cpd.baseimponiblel) return withSign(cpd.porimpl);
        return withSign(cpd.porimp);
    }

    std::vector<qv::Variable> fields() {
        // The view is told that these are needed, so a field that a new column or method reads has
        // to be added here.
        return {cpd.tipreg,      cpd.controldoc,   cpd.controldev,       cpd.controlgir,
                cpd.comoretimp,  cpd.montointeres, cpd.desdemodulo,      cpd.tiptran,
                cpd.tipodoc,     cpd.afectalibro,  cpd.fecemis,          cpd.rif,
                cpd.nombre,      cpd.numref,       cpd.numdoc,           cpd.numrefdev,
                cpd.nrocomret,   cpd.com_fiscal,   cpd.serialimp,        cpd.montotot,
                cpd.montoretimp, cpd.totalexentas, cpd.baseimponibleiva, cpd.porimp,
                cpd.montoimp,    cpd.porimpr,      cpd.baseimponibler,   cpd.montoimpr,
                cpd.porimpl,     cpd.montoimpl,    cpd.baseimponiblel,   cpd.montoimp2,
                cpd.montoimp3,   pro.tipoproveedor};
    }
};

std::vector<Column<Listed>> listColumns(int side) {
    using enum ListedKind::Role;
    using Of = Column<Listed>;
    constexpr int fiscalWidth = 30;
    const bool sales = side == docSide::customer;
    const auto numberAs = [](ListedKind::Role role) {
        return [role](const Listed& row) { return row.numberAs(role); };
    };
    // Both sides have 17 columns in the same order, with other headers and sources. The blank
    // column of the sales holds the place of the supplier type, so that the amounts keep theirs.
    // "Nro.ND" and "Nro.NC" swap their roles with the side, as the roles do in listedKinds().
    return {{"Oper. Nro.", [](const Listed& row) { return Number(row.operation); }},
            {sales ? "Fecha" : "Fecha de la Factura", [](const Listed& row) { return row.cpd.fecemis; }, dateFormat,
             dateWidth},
            {"RIF", [](const Listed& row) { return row.cpd.rif.str(); }},
            {"Nombre o Razón Social", [](const Listed& row) { return row.cpd.nombre.str(); }, "", nameWidth},
            sales ? Of{"", {}} : Of{"Tip.Pro.", &Listed::supplierType},
            sales ? Of{"Serial Imp Fiscal", [](const Listed& row) { return row.cpd.serialimp.str(); }, "", fiscalWidth}
                  : Of{"Nro.Comp.", [](const Listed& row) { return row.cpd.nrocomret.str(); }},
            sales ? Of{"Factura /Control Fiscal", &Listed::fiscalNumber, "", fiscalWidth}
                  : Of{"Nro.Fac.", numberAs(invoice)},
            {"Nro.ND", numberAs(sales ? raises : lowers)},
            {"Nro.NC", numberAs(sales ? lowers : raises)},
            {"Tipo", [](const Listed& row) { return std::string(row.kind->type); }},
            {"Afectada", &Listed::affected},
            {sales ? "Ventas" : "Compras", &Listed::total, amountFormat},
            {sales ? "No Grav." : "Sin Derecho", &Listed::exempt, amountFormat},
            {"Base", &Listed::base, amountFormat},
            {"% " + glo->idimpuesto.str(), &Listed::percent, percentFormat},
            {glo->idimpuesto.str(), &Listed::tax, amountFormat},
            {"Retenido", &Listed::withheld, amountFormat}};
}

/** The note that a return leaves on its invoice would count that return twice. */
bool standsForItself(const CpdocuML& cpd) { return cpd.tipodoc != 3; }

/** Nor does a sale shrink when bills take over its debt. */
bool isInSalesList(const CpdocuML& cpd) {
    return standsForItself(cpd) && meaningOf(cpd) != NoteMeaning::turnedIntoBills;
}

/** Another program enters manual purchases, and marks those of the book with 1. The printed book selects the same. */
bool isInPurchasesBook(const CpdocuML& cpd) {
    // An invoice with AFECTALIBRO 1 and TIPODOC 1 is a marked manual one and gets in. With both at
    // 0 it gets in too, but TIPODOC 1 without the mark stays out. A return needs no condition, a
    // debit on an invoice has to be manual, and kinds not named here are refused.
    const bool manual = cpd.tipodoc == 1;
    if (cpd.tiptran == docKind::invoice) return cpd.afectalibro ? manual : cpd.tipodoc == 0;
    if (cpd.tiptran == docKind::creditNote) return manual && cpd.afectalibro;
    return cpd.tiptran == docKind::invoiceReturn || (cpd.tiptran == docKind::debitOnInvoice && manual);
}

bool writeDocuments(Writing& writing, int side, qv::KeyNo order, bool (*selects)(const CpdocuML&)) {
    const std::vector<Column<Listed>> columns = listColumns(side);
    const std::vector<ListedKind>& kinds = listedKinds(side);
    writing.beginList(side == docSide::customer ? "Libro de Ventas" : "Libro de Compras", columns);
    const qv::Snapshot oneState(qv::connectionOf(CpdocuML::description()));
    // Declared before the view, which fills its members, so that it is destroyed after the view.
    Listed row;
    qv::View headers(row.cpd, order);
    headers.join(row.pro, {{row.pro.tipreg, row.cpd.tipreg}, {row.pro.codigo, row.cpd.codigo}});
    std::vector<qv::Variable> fields = row.fields();
    if (side == docSide::customer) {
        row.concerned.joinTo(headers, row.cpd);
        std::ranges::copy(row.concerned.fields(), std::back_inserter(fields));
    }
    headers.need(fields);
    headers.only(row.cpd.tipreg, +side).where("dias", within("CPD:FECEMIS", writing.days));
    while (headers.next()) {
        // Asked for each header, also for those that get no row, so that a long stretch without
        // rows can still be cancelled.
        if (!writing.goesOn(row.cpd.fecemis)) return false;
        const auto kind = std::ranges::find(kinds, qv::clip(row.cpd.tiptran.str()), &ListedKind::kind);
        // The header is judged as it was read, before showDiscount() changes its amounts. One that
        // is passed over uses up no number, so "Oper. Nro." runs without gaps.
        if (kind == kinds.end() || !selects(row.cpd)) continue;
        row.kind = &*kind;
        row.showDiscount();
        ++row.operation;
        writing.sheet.row(cellsOf(columns, row));
    }
    return true;
}

// ---- the products

bool writeProducts(Writing& writing) {
    InventML inv;
    // Only the fields that no call of numberIn() adds further down.
    std::vector<qv::Variable> fields{inv.codpro,      inv.codref,      inv.descrip1,    inv.existencia,
                                     inv.existencia2, inv.existencia3, inv.existencia4, inv.existencia5};
    // Does two things: it puts the field on the list for the view, and it returns the function
    // that reads it. That function ignores its argument and reads the record behind the field,
    // which is inv, so these columns show the right values only for inv itself.
    const auto numberIn = [&fields](const qv::Variable& field) {
        fields.push_back(field);
        return [field](const InventML&) { return field.read().number; };
    };

    // Building the columns also completes fields, so it has to come before need(). "Exento" relies
    // on this as well, because it reads IMPPOR, which the percentage column puts on the list.
    const std::vector<Column<InventML>> columns{
        {"Codigo", [](const InventML& one) { return "´" + one.codpro.str(); }, "", 20},
        {"Referencia", [](const InventML& one) { return "´" + one.codref.str(); }, "", 25},
        {"Descripcion", [](const InventML& one) { return one.descrip1.str(); }, "", nameWidth},
        {"Costo actual", numberIn(inv.costoact), amountFormat},
        {"Costo Promedio", numberIn(inv.costopro), amountFormat, 40},
        {"Precio 1", numberIn(inv.precio1), amountFormat},
        {"Uti. Precio 1", numberIn(inv.utilprecio1), amountFormat},
        {"Precio 2", numberIn(inv.precio2), amountFormat},
        {"Uti. Precio 2", numberIn(inv.utilprecio2), amountFormat},
        {"Precio 3", numberIn(inv.precio3), amountFormat},
        {"Uti. Precio 3", numberIn(inv.utilprecio3), amountFormat},
        {"Existencia", totalStock, amountFormat},
        {"Existencia Ant.", numberIn(inv.existenciaant), amountFormat},
        {"% " + glo->idimpuesto.str(), numberIn(inv.imppor), percentFormat},
        {"Exento", [](const InventML& one) { return std::string(one.imppor > 0 ? "No" : "Si"); }}};
    writing.beginList("Inventario de Productos", columns);

    const qv::Snapshot oneState(qv::connectionOf(InventML::description()));
    qv::View products(inv, InventML::keyinv01);
    // Counted before the loop, as the whole against which progress is measured.
    const std::int64_t all = products.need(fields).count();
    for (std::int64_t done = 0; products.next(); ++done) {
        if (!writing.goesOn(done, all)) return false;
        writing.sheet.row(cellsOf(columns, inv));
    }
    return true;
}

bool writeRows(Spreadsheet book, Writing& writing) {
    switch (book) {
        case Spreadsheet::salesBook:
            return writeSalesBook(writing);
        case Spreadsheet::sales:
            return writeDocuments(writing, docSide::customer, CpdocuML::keycpd08, isInSalesList);
        case Spreadsheet::purchases:
            return writeDocuments(writing, docSide::supplier, CpdocuML::keycpd08, standsForItself);
        case Spreadsheet::purchasesBook:
            return writeDocuments(writing, docSide::supplier, CpdocuML::keycpd20, isInPurchasesBook);
        case Spreadsheet::products:
            // Leaves the switch for the return below it, which would also take any value without a
            // case of its own.
            break;
    }
    return writeProducts(writing);
}

/** "Ventas 2026-03-01 a 2026-03-31", so that the files of a book sort by their dates. */
std::string fileNameOf(Spreadsheet book, DateRange days) {
    // The value of book is the index, so the names have to follow the order of the enumerators of
    // Spreadsheet.
    constexpr const char* names[] = {"Libro de ventas", "Ventas", "Compras", "Libro de compras", "Inventario"};
    const auto written = [](qv::Date day) {
        return qv::show(day.year(), "n04") + "-" + qv::show(day.month(), "n02") + "-" +
               qv::show(day.dayOfMonth(), "n02");
    };
    const std::string name = names[static_cast<std::size_t>(book)];
    // This list has no period, so the day of the export names it, and a second export on the same
    // day gets the same name.
    if (book == Spreadsheet::products) return name + " " + written(qv::Date::today());
    return name + " " + written(days.from) + " a " + written(days.to);
}

}  // namespace

std::filesystem::path spreadsheetFolder() { return host::dataFolder() / "hojas"; }

std::optional<WrittenSpreadsheet> writeSpreadsheet(Spreadsheet book, DateRange days,
                                                   const std::filesystem::path& folder, const SheetProgress& progress) {
    sheets::Sheet sheet(folder, fileNameOf(book, days));
    Writing writing{sheet, days, progress};
    if (!writeRows(book, writing)) return std::nullopt;
    // Saving can still be cancelled. It reports 1 of 1, the whole that the row loops stop short
    // of, since they ask before each row with the number already done.
    const auto file = sheet.save([&] { return writing.goesOn(1, 1); });
    if (!file) return std::nullopt;
    return WrittenSpreadsheet{*file, writing.leftOut};
}

}  // namespace shop::reports
