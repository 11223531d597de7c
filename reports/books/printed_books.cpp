/*
 * Prepares the data of the printed sales book and purchases book through hooks registered on a
 * report run. For the sales book it sets the tax rates, takes the user's choice, reads the
 * documents of the period and copies them, singly or summed, into work tables. The same progress
 * callback goes through reading and writing, so a cancellation stops either. The purchases book
 * needs only its rates and some hooks on the document record.
 */
#include "reports/books/printed_books.h"

#include "data/company/tax_rates.h"
#include "data/company/texts.h"
#include "data/documents/kinds.h"
#include "data/tables/templibroventas.h"
#include "data/tables/templibroventas1.h"
#include "reports/books/sales_book.h"
#include "reports/example.h"
#include "reports/rows/documents.h"
#include "reports/rows/filling.h"
#include "runtime/windows/window.h"

namespace shop::reports {

namespace {

void setRates(const ReportRun& run, const std::string& prefix, const VatRates& rates) {
    // The first rate goes to the prefix plus "A", the second to "B" and the third to "C". There
    // are letters for three rates only.
    for (std::size_t rate = 0; rate < rates.size(); ++rate) run.set(prefix + "ABC"[rate], rates[rate]);
}

template <class Stored>
void storeAmounts(Stored& stored, const SalesBookRow& row) {
    // The total is computed here and not read from the row: a base of 100 with a tax of 16 stores
    // 116.
    const auto store = [](const VatAmounts& amounts, std::size_t rate, Money& base, Money& tax, Money& both) {
        base = amounts.base[rate];
        tax = amounts.tax[rate];
        both = base + tax;
    };
    // Amounts of taxpayers go to the fields starting with "con", those of consumers to the ones
    // starting with "no_con".
    stored.conexentas = row.taxpayers.exempt;
    store(row.taxpayers, 0, stored.conbase_a, stored.coniva_a, stored.conbaseiva_a);
    store(row.taxpayers, 1, stored.conbase_b, stored.coniva_b, stored.conbaseiva_b);
    store(row.taxpayers, 2, stored.conbase_c, stored.coniva_c, stored.conbaseiva_c);
    stored.no_conexentas = row.consumers.exempt;
    store(row.consumers, 0, stored.no_conbase_a, stored.no_coniva_a, stored.no_conbaseiva_a);
    store(row.consumers, 1, stored.no_conbase_b, stored.no_coniva_b, stored.no_conbaseiva_b);
    store(row.consumers, 2, stored.no_conbase_c, stored.no_coniva_c, stored.no_conbaseiva_c);
    stored.montoretencion = row.withheld;
}

/** False: it was cancelled. */
template <class Stored>
bool fillWorkTable(const SalesBookRows& rows, SalesBookChoice choice, const GoesOn& goesOn) {
    RowWriter<Stored> writer;
    for (const SalesBookRow& row : rows) {
        // Asked before each row, so a cancelled run returns before the final flush.
        if (!goesOn(row.date)) return false;
        Stored& stored = writer.add();
        stored.tipreg = docSide::customer;
        stored.fechalibro = row.date;
        stored.tipodoc = row.documentClass;
        stored.tiptran = row.kind;
        stored.nrocaja = row.cashRegister;
        stored.modeloimp = row.printerModel;
        stored.serialimp = row.printerSerial;
        stored.com_fiscal_z = choice.fiscalPrinter ? row.zNumber : 0;
        // A row has either one number or a range. A single document 101 fills nrodoc and leaves
        // "0" in both limits; a sum of 101 to 140 leaves nrodoc blank and fills the limits.
        stored.nrodoc = choice.summed ? "" : row.number.str();
        stored.nrodoc_desde = choice.summed ? row.number.str() : "0";
        stored.nrodoc_hasta = choice.summed ? row.lastNumber.str() : "0";
        stored.nrodocafe = row.affected;
        stored.nrocontrolcompra = row.controlNumber;
        stored.tipocli = row.customerKind;
        stored.razonsocial = row.name;
        stored.rifced = row.taxNumber;
        storeAmounts(stored, row);
    }
    writer.flush();
    return true;
}

bool fillWorkTables(const SalesBookRows& documents, SalesBookChoice choice, const GoesOn& goesOn) {
    // Single documents need only the first table. Sums go to both, and the second is not begun if
    // the first was cancelled.
    if (!choice.summed) return fillWorkTable<TEMPLIBROVENTAS>(documents, choice, goesOn);
    const SalesBookRows sums = summarize(documents, choice.fiscalPrinter ? SummedBy::dayAndRegister : SummedBy::day);
    return fillWorkTable<TEMPLIBROVENTAS>(sums, choice, goesOn) &&
           fillWorkTable<TEMPLIBROVENTAS1>(sums, choice, goesOn);
}

/** The designer opens no window, so this takes the choice from the name of the window that the format would open. */
SalesBookChoice choiceOfFormat(const ReportRun& run) {
    // In capitals, so the search below ignores case. Without a format the text is empty and both
    // options stay off.
    const std::string start = run.request.format ? qv::upper(run.request.format->setting("start")) : "";
    const auto calls = [&](const char* window) { return start.find(window) != start.npos; };
    // OPCIONES3 means summed, OPCIONES4 fiscal printer, and OPCIONES5 both. `chosen` is set so
    // that fillSalesBook goes on.
    return {.chosen = true,
            .summed = calls("OPCIONES3") || calls("OPCIONES5"),
            .fiscalPrinter = calls("OPCIONES4") || calls("OPCIONES5")};
}

void fillSalesBook(ReportRun& run) {
    const bool showsExample = run.designs() && !run.request.mark.empty();
    const VatRates rates = showsExample ? VatRates{ExampleShop::vatRate} : vatRates();
    setRates(run, "IVA_", rates);
    const SalesBookChoice choice = run.designs() ? choiceOfFormat(run) : run.answers<SalesBookChoice>();
    // The user left the window without choosing, so no table is filled.
    if (!choice.chosen) return;

    const DateRange days = run.dates();
    run.set("MaquinaFiscal", choice.fiscalPrinter);
    // Without a first day the month is blank and the year 0.
    run.set("MesProceso", days.from ? texts::month(days.from.month()) : "");
    run.set("AnioProceso", days.from ? days.from.year() : 0);
    // Declared outside the block so that the progress object is gone before the message about
    // omitted documents appears.
    std::optional<SalesBook> book;
    {
        FillingProgress progress(run);
        const GoesOn goesOn = [&](qv::Date day) { return progress.goesOn(day, days); };
        book = readSalesBook(days, rates, goesOn);
        // Stops when reading was cancelled, when the designer has no rows to show, or when writing
        // was cancelled.
        if (!book || (run.designs() && book->rows.empty()) || !fillWorkTables(book->rows, choice, goesOn)) return;
    }
    if (!run.designs()) tellLeftOut(book->leftOutMessage());
}

}  // namespace

void addSalesBookHooks(ReportRun& run) {
    // The hook keeps a reference to the run, which must therefore outlive it.
    run.fill([&run] { fillSalesBook(run); });
}

void addPurchasesBookHooks(ReportRun& run) {
    // The hooks added below share this one record of the run.
    CpdocuML& document = run.record<CpdocuML>("CPD");
    run.fill([&run] { setRates(run, "IVA", vatRates()); });
    run.add<Observations>();
    run.add<ChangeOfSign>(document, std::vector<std::string>{docKind::invoiceReturn, docKind::debitOnInvoice,
                                                             docKind::debitOnBill, docKind::debitOnDebitNote});
    run.add<Warehouses>(document);
}

void tellLeftOut(const std::string& message) {
    // An empty message means there is nothing to tell, so callers need not check.
    if (!message.empty()) ui::message(message, ui::Icon::warning, "Mensaje de Advertencia");
}

}  // namespace shop::reports
