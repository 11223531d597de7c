/*
 * Works out the same sums of a shop along separate routes, so that a test can see whether they
 * agree: stored documents, printed lists, spreadsheets, windows played by a scripted user, posted
 * vouchers and an export file. A route yields an Amounts map from a name or code to a number, and
 * the public functions bundle such maps as the sources of one Sum. The two forms of agree then
 * compare the sources key by key, with each other or with amounts given by hand. Small predicates
 * on a document decide its sign and whether it counts, and several routes share them. The windows
 * and bank books are steered by dct->fechaproceso, which is set for the run and put back
 * afterwards.
 */
#include "tests/stories/shop_sums/shop_sums.h"

#include <algorithm>
#include <regex>
#include <sstream>
#include <utility>

#include "cash/rules/counts.h"
#include "data/cash/register_tables.h"
#include "data/company/company.h"
#include "data/customers/codes.h"
#include "data/documents/kinds.h"
#include "data/documents/remaining_amounts.h"
#include "data/documents/summary.h"
#include "data/products/details.h"
#include "data/products/stock.h"
#include "data/tables/cajah.h"
#include "data/tables/cajam.h"
#include "data/tables/detmovml.h"
#include "data/tables/movbanco.h"
#include "data/tables/seriales.h"
#include "posting/rules/export_sections.h"
#include "receivables/rules/aging.h"
#include "receivables/windows/procedures.h"
#include "reports/books/spreadsheets.h"
#include "reports/rows/stock.h"
#include "reports/rows/stock_movements.h"
#include "runtime/store/view.h"
#include "runtime/values/picture.h"
#include "tests/support/books.h"
#include "tests/support/printed_list.h"
#include "tests/support/spreadsheet.h"

using namespace shop;
using qv::Number;
using shop::reports::DateRange;

namespace tests {

namespace {

// These texts are the keys under which sources meet, and they also appear in the message of a
// failed comparison. The last one is different: it is the label of the total row that is looked up
// in printed lists.
constexpr auto net = "net", vat = "VAT", total = "total", vatOfNotes = "VAT of notes", withheld = "VAT withheld",
               withheldInVouchers = "VAT withheld that is posted", grandTotal = "Total general";

/** Some pictures show a negative amount in parentheses. */
Number numberIn(std::string text) {
    // The order makes one sign out of two brackets: "(1,234.50)" loses its comma, then its closing
    // bracket, and the opening one turns into the minus of "-1234.50".
    std::erase(text, ',');
    std::erase(text, ')');
    std::ranges::replace(text, '(', '-');
    return Number::of(text);
}

/** The days must outlive the view. */
void keepDays(qv::View& view, const std::string& field, DateRange& days) {
    // The view takes the two ends by name, so the filter text can refer to them. Callers pass
    // their own parameter, which lives longer than the view declared after it. Both ends belong to
    // the range.
    view.name("DESDE", days.from).name("HASTA", days.to);
    view.where("dias", field + " >= DESDE AND " + field + " <= HASTA");
}

/** The given cells of a list's last row with this label. */
Amounts cellsOf(const PrintedList& list, const std::vector<std::pair<const char*, std::size_t>>& wanted) {
    const PrintedList::Cells cells = list.after(grandTotal);
    Amounts amounts;
    // A cell that the row does not have leaves its name out of the result. The comparison later
    // reads that as zero, unless the source is marked as partial.
    for (const auto& [name, cell] : wanted)
        if (cell < cells.size()) amounts[name] = numberIn(cells[cell]);
    return amounts;
}

// --- sales ---------------------------------------------------------------------------------------------------------

/** Hands on each invoice and each return, with the sign that it has in the sums. */
template <class Take>
void eachSale(DateRange days, Take take) {
    // One record is filled again at each step of the view, so a callback must take what it needs
    // before it returns and keep no reference to the record.
    CpdocuML cpd;
    qv::View documents(cpd);
    documents.only(cpd.tipreg, int{docSide::customer});
    keepDays(documents, "CPD:FECEMIS", days);
    while (documents.next()) {
        const bool returned = cpd.tiptran == docKind::invoiceReturn;
        // An invoice with a tipodoc other than zero is passed over here, and raisesBook counts it
        // among the notes instead. With an invoice of 100 and a return of 30, the signs 1 and -1
        // leave 70.
        if (!returned && (cpd.tiptran != docKind::invoice || cpd.tipodoc)) continue;
        take(cpd, returned ? -1 : 1);
    }
}

// This is the yardstick for ordinary sales, without any notes. A range without sales gives an
// empty map, which compares like zeros.
Amounts salesDocuments(DateRange days) {
    Amounts sum;
    eachSale(days, [&](const CpdocuML& cpd, int sign) {
        sum[net] = sum[net] + cpd.montosub * sign;
        sum[vat] = sum[vat] + (cpd.montoimp + cpd.montoimpr + cpd.montoimpl) * sign;
    });
    return sum;
}

// Only the three amounts that count as VAT are added. The amounts montoimp2 and montoimp3 belong
// to other taxes and stay out, which netOfNote and vatPosted rely on.
Number vatIn(const CpdocuML& cpd) { return cpd.montoimp + cpd.montoimpr + cpd.montoimpl; }

/** Whether it is a note on a document that a clerk wrote, or that a receipt left: bills and returns leave others. */
bool isNoteOnDocument(const CpdocuML& cpd) {
    // The kind alone does not settle it, since other steps of the program write notes of these
    // kinds too. The next line sorts those out by three marks, and one of them is enough to reject
    // the note.
    const bool onDocument = cpd.tiptran == docKind::creditOnInvoice || cpd.tiptran == docKind::creditOnDebitNote ||
                            cpd.tiptran == docKind::creditOnBill;
    return onDocument && cpd.tipodoc != 3 && cpd.controlgir.empty() && !cpd.numdoc.str().ends_with(" P/G");
}

/** Whether it is such a note and takes back a part of a sale. */
bool isCreditNote(const CpdocuML& cpd) { return isNoteOnDocument(cpd) && !isWithheldVat(cpd); }

/** A credit note takes back more than its amount: also the VAT withheld of it, but no interest and no further taxes. */
Number netOfNote(const CpdocuML& cpd) {
    // The withheld VAT has already lowered the total, so it is added back before the VAT comes
    // off. A note with a total of 104, 12 withheld and 16 of VAT gives 104 + 12 - 16 = 100.
    return cpd.montotot + cpd.montoretimp - vatIn(cpd) - cpd.montoimp2 - cpd.montoimp3 - cpd.montointeres;
}

/** An invoice that was entered by hand stands in the book like a debit note. */
bool raisesBook(const CpdocuML& cpd) {
    // The test on tipodoc is the counterpart of the one in eachSale: an invoice is counted either
    // there or here, but not in both.
    return cpd.tiptran == docKind::debitNote || (cpd.tiptran == docKind::invoice && cpd.tipodoc);
}

/** What the notes in the sales book add to it. */
Amounts notesInBook(DateRange days) {
    // The books mix sales with notes, while salesDocuments has sales alone. Subtracting this
    // result from a book makes the two comparable.
    Amounts sum;
    CpdocuML cpd;
    qv::View documents(cpd);
    documents.only(cpd.tipreg, int{docSide::customer});
    keepDays(documents, "CPD:FECEMIS", days);
    while (documents.next()) {
        // A set flag means that the document stays out of the book, so it adds nothing here. The
        // loop in taxesOfBookedDocuments keeps to the same rule through its filter.
        if (cpd.afectalibro) continue;
        if (raisesBook(cpd)) {
            sum[net] = sum[net] + cpd.montosub;
            sum[vat] = sum[vat] + vatIn(cpd);
        } else if (isCreditNote(cpd)) {
            // The net of a credit note has to be worked out, whereas a document that raises the
            // book has it ready in montosub.
            sum[net] = sum[net] - netOfNote(cpd);
            sum[vat] = sum[vat] - vatIn(cpd);
        }
    }
    return sum;
}

/** The part of those notes on which there is no VAT. */
Number exemptInNotes(DateRange days) {
    Number sum;
    CpdocuML cpd;
    qv::View documents(cpd);
    documents.only(cpd.tipreg, int{docSide::customer});
    keepDays(documents, "CPD:FECEMIS", days);
    while (documents.next()) {
        // What is left of the net after the three taxed bases is exempt. A debit note with a net
        // of 100 and bases of 80 adds 20, and a credit note with the same figures takes 20 away.
        const Number bases = cpd.baseimponibleiva + cpd.baseimponibler + cpd.baseimponiblel;
        if (cpd.afectalibro) continue;
        if (raisesBook(cpd)) sum = sum + cpd.montosub - bases;
        if (isCreditNote(cpd)) sum = sum - (netOfNote(cpd) - bases);
    }
    return sum;
}

// The first map is a copy, so the caller's stays as it was. A name found only in the second map
// comes out negative instead of getting lost, which lets the comparison show it.
Amounts less(Amounts amounts, const Amounts& others) {
    for (const auto& [name, amount] : others) amounts[name] = amounts[name] - amount;
    return amounts;
}

/** What the customer withheld of the document, or with this note, less what it gives back of that. */
Number withheldWith(const CpdocuML& cpd) {
    // A note that only records VAT withheld later counts like the withholding on an invoice. It
    // has to be told apart from credit notes, which can give withheld VAT back.
    const bool later = isNoteOnDocument(cpd) && isWithheldVat(cpd);
    if (later || cpd.tiptran == docKind::invoice || cpd.tiptran == docKind::debitNote) return cpd.montoretimp;
    // A credit note with comoretimp set gives back none of the withheld VAT, so it counts as zero.
    // Otherwise an invoice with 12 withheld counts 12 and its full return -12. Kinds not named
    // here count as zero too.
    const bool givesBack = cpd.tiptran == docKind::invoiceReturn || (isCreditNote(cpd) && !cpd.comoretimp);
    return givesBack ? -cpd.montoretimp : Number();
}

// The rate is part of the key as plain text. A document and a book therefore meet only if both
// write the rate alike: "16" and "16.00" would be two different keys.
std::string baseAt(const std::string& rate) { return "base at " + rate + " %"; }
std::string vatAt(const std::string& rate) { return "VAT at " + rate + " %"; }

/** What the documents in the sales book charged less what they gave back, and what their customers withheld. */
Amounts taxesOfBookedDocuments(DateRange days) {
    Amounts sum;
    CpdocuML cpd;
    qv::View documents(cpd);
    documents.only(cpd.tipreg, int{docSide::customer}).only(cpd.afectalibro, false);
    keepDays(documents, "CPD:FECEMIS", days);
    while (documents.next()) {
        // The withheld VAT must be added before the kinds are sorted out below. A note that only
        // withholds VAT is neither a credit note nor an invoice, so the check on the kind would
        // skip it.
        sum[withheld] = sum[withheld] + withheldWith(cpd);
        const bool lowers = isCreditNote(cpd) || cpd.tiptran == docKind::invoiceReturn;
        if (!lowers && cpd.tiptran != docKind::invoice && cpd.tiptran != docKind::debitNote) continue;
        const std::tuple<Number, Number, Number> rates[] = {{cpd.porimp, cpd.baseimponibleiva, cpd.montoimp},
                                                            {cpd.porimpr, cpd.baseimponibler, cpd.montoimpr},
                                                            {cpd.porimpl, cpd.baseimponiblel, cpd.montoimpl}};
        for (const auto& [rate, base, tax] : rates) {
            // A rate of zero marks a place that the document does not use. Without this check it
            // would create keys for a rate of 0 that the books are not read for.
            if (!rate) continue;
            // Both references point into the map while the second lookup may insert a key. That
            // needs a map whose elements stay in place on insertion, as those of std::map do.
            Number &bases = sum[baseAt(rate.plain())], &taxes = sum[vatAt(rate.plain())];
            // The stored amounts carry no sign of their own for this purpose, so the kind decides.
            // An invoice with a base of 100 and a credit note with 20 at the same rate leave 80.
            bases = lowers ? bases - base : bases + base;
            taxes = lowers ? taxes - tax : taxes + tax;
        }
    }
    return sum;
}

// Unlike salesDocuments, this counts notes as well, and it does not ask whether a document is in
// the sales book.
Amounts allDocuments(DateRange days) {
    Amounts sum;
    CpdocuML cpd;
    qv::View documents(cpd);
    documents.only(cpd.tipreg, int{docSide::customer});
    keepDays(documents, "CPD:FECEMIS", days);
    while (documents.next()) {
        sum[withheld] = sum[withheld] + withheldWith(cpd);
        // What was withheld of debit notes and of invoices entered by hand is in the general sum
        // but not in this one, which is the figure that the vouchers are held against.
        if (!raisesBook(cpd)) sum[withheldInVouchers] = sum[withheldInVouchers] + withheldWith(cpd);
        const bool credit = isCreditNote(cpd), note = credit || cpd.tiptran == docKind::debitNote;
        if (!note && cpd.tiptran != docKind::invoice && cpd.tiptran != docKind::invoiceReturn) continue;
        const int sign = credit || cpd.tiptran == docKind::invoiceReturn ? -1 : 1;
        // As in netOfNote, the withheld VAT goes back into a credit note's total and the interest
        // comes out. A note of 104 with 12 withheld and 4 of interest counts as 104 + 12 - 4 =
        // 112, with a minus. If comoretimp is set, the withheld part is not added.
        const Number givenBack = credit && !cpd.comoretimp ? Number(cpd.montoretimp) : Number();
        sum[total] = sum[total] + (cpd.montotot + givenBack - (credit ? cpd.montointeres : Money())) * sign;
        sum[vat] = sum[vat] + vatIn(cpd) * sign;
        if (note) sum[vatOfNotes] = sum[vatOfNotes] + vatIn(cpd) * sign;
    }
    return sum;
}

Amounts listOfSales(DateRange days) {
    // These numbers follow the layout of the written spreadsheet: the rows above the tenth are
    // skipped, and each later row is added up to the end. A column inserted there would silently
    // shift what is summed, so both have to change together.
    constexpr int firstRow = 10;
    constexpr std::size_t totals = 12, taxes = 16, withheldVat = 17;
    const Folder folder;
    ReadSheet sheet(writeSpreadsheet(reports::Spreadsheet::sales, days, folder.path).value().file);
    Amounts sum;
    for (int row = firstRow; row <= sheet.rows(); ++row) {
        sum[total] = sum[total] + sheet.amount(row, totals);
        sum[vat] = sum[vat] + sheet.amount(row, taxes);
        sum[withheld] = sum[withheld] + sheet.amount(row, withheldVat);
    }
    return sum;
}

// The paper names the kind of a receipt only after its amounts, so these wait in a small map until
// the line with FACTURA or DEVOLUCION gives them a sign. SUBTOTAL 100 and IVA 16 followed by
// DEVOLUCION add -100 and -16.
Amounts fiscalReceipts(const std::string& paper) {
    Amounts sum, receipt;
    std::istringstream in(paper);
    for (std::string line; std::getline(in, line);) {
        std::istringstream words(line);
        std::string word, amount;
        words >> word >> amount;
        if (word == "SUBTOTAL" || word == "IVA") receipt[word] = Number::of(amount);
        const bool returned = word == "DEVOLUCION";
        if (returned || word == "FACTURA")
            for (const auto& [from, to] : {std::pair("SUBTOTAL", net), {"IVA", vat}})
                sum[to] = sum[to] + receipt[from] * (returned ? -1 : 1);
        // The line of equals signs ends a receipt. Forgetting its amounts here keeps a following
        // receipt without a line for IVA from counting the tax of the one before it.
        if (line.starts_with("====")) receipt.clear();
    }
    return sum;
}

using Captions = std::vector<std::pair<std::string, std::string>>;  // by the names of their amounts

/** The window begins at the first of the days, and shows so many days or months one by one. */
Amounts summaryWindow(void (*window)(const Context&), qv::Date from, int count, const Captions& wanted) {
    Amounts sum;
    // The window starts from the process date, so the date is moved to the first wanted day before
    // the window opens. The old date is kept for the end, because later steps of a test read it
    // too.
    const qv::Date today = std::exchange(dct->fechaproceso, from);
    ui::play([&] { window({}); },
             [&](ui::User& u) {
                 for (int i = 0; i < count; ++i) {
                     // A caption that is not on display adds nothing for that day, instead of
                     // making the script ask for a value that is not there.
                     for (const auto& [name, caption] : wanted)
                         if (u.shows(caption)) sum[name] = sum[name] + numberIn(u.value(caption));
                     // This moves the window on to the next day or month. It must come after the
                     // values are read, or the first period would be missed.
                     u.press(ui::key::Up);
                 }
                 u.press(ui::key::Esc);
             });
    dct->fechaproceso = today;
    return sum;
}

/** What the windows of days and months say, each with these captions. */
std::vector<Source> summaryWindows(DateRange days, const Captions& wanted) {
    // Both ends count, so the 1st to the 7th makes 7 steps. The monthly window is read once, for
    // the month of the first day, so the two agree only if the range holds whatever that month has
    // to show.
    return {{"daily summary", summaryWindow(ResumenDiario, days.from, days.to - days.from + 1, wanted)},
            {"monthly summary", summaryWindow(ResumenMes, days.from, 1, wanted)}};
}

/** The amounts that a sales book says it leaves out. */
Number leftOutIn(const std::string& message) {
    // An amount is taken only between " por " and an opening bracket, so other figures in the
    // message do not count. The text " por 1,234.50 (" yields 1234.50, and several such places are
    // added up.
    static const std::regex amount(R"( por (-?[0-9.,]+) \()");
    Number sum;
    for (std::sregex_iterator at(message.begin(), message.end(), amount), end; at != end; ++at)
        sum = sum + numberIn(at->str(1));
    return sum;
}

// A book that leaves documents out shows a message first, which takes a click of its own. Callers
// learn this from the spreadsheet of the same days, so that one has to be written before the book
// is printed.
PrintedList printedBook(const char* format, DateRange days, bool leavesOut) {
    std::vector<std::string> clicks{"Aceptar"};
    if (leavesOut) clicks.emplace_back("Aceptar");
    return {format, days, clicks};
}

Amounts netAndVatIn(const PrintedList& book) {
    // The net begins with what the book says it left out, since those sales are among the
    // documents but in none of the rows added below. Only rows of exactly three cells count:
    // label, base and tax.
    Amounts sum{{net, leftOutIn(book.told)}};
    for (const PrintedList::Cells& row : book.rows) {
        if (row.size() != 3 || !row[0].starts_with("Ventas ")) continue;
        sum[net] = sum[net] + numberIn(row[1]);
        sum[vat] = sum[vat] + numberIn(row[2]);
    }
    return sum;
}

/** The rates are told at the foot of a printed book, and the withheld VAT ends its totals, which lie above their name. */
Amounts taxesIn(const PrintedList& book) {
    constexpr std::string_view before = "Ventas gravadas al ", after = " %";
    Amounts sum;
    for (const PrintedList::Cells& row : book.rows) {
        // The totals are in the row above the one that names them. Stepping back from the address
        // of the row relies on the rows lying next to each other in memory, and on this label not
        // being in the first of them.
        if (row[0] == "Totales") sum[withheld] = numberIn((&row)[-1].back());
        if (row.size() != 3 || !row[0].starts_with(before)) continue;
        // The rate is what remains between the fixed beginning and the fixed end. "Ventas gravadas
        // al 16 %" has 23 characters, and 23 - 19 - 2 leaves the two of "16".
        const std::string rate = row[0].substr(before.size(), row[0].size() - before.size() - after.size());
        sum[baseAt(rate)] = numberIn(row[1]);
        sum[vatAt(rate)] = numberIn(row[2]);
    }
    return sum;
}

// This overload builds the same keys from the spreadsheet as the one above from a printed book, so
// that taxBooks can compare them directly.
Amounts taxesIn(const reports::WrittenSpreadsheet& written) {
    enum { withheldVat = 18 };
    ReadSheet sheet(written.file);
    Amounts sum;
    for (int row = 1; row <= sheet.rows(); ++row) {
        // A row comes as one text with a bar between its cells, and only the first cell is tested.
        // If there is no bar, the whole text is taken.
        const std::string cells = sheet.row(row), text = cells.substr(0, cells.find('|'));
        if (text == "Totales:") sum[withheld] = sheet.amount(row, withheldVat);
        if (!text.starts_with("Ventas Internas Gravadas")) continue;
        // The rate is the last word of the label, so the label must end with the bare number and
        // no percent sign.
        const std::string rate = text.substr(text.rfind(' ') + 1);
        sum[baseAt(rate)] = sheet.amount(row, 2);
        sum[vatAt(rate)] = sheet.amount(row, 3);
    }
    return sum;
}

/** Whoever is not in the book bought without VAT. */
Amounts spreadsheet(const reports::WrittenSpreadsheet& written, Number* exemptSales = nullptr) {
    // The columns after the exempt one come in pairs of base and tax, one pair per rate: 10 and
    // 11, 12 and 13, 14 and 15.
    enum { exempt = 9, firstBase = 10, rates = 3 };
    ReadSheet sheet(written.file);
    // The search stops at the last row at the latest, so the row of totals has to be there for the
    // columns read below to mean anything.
    int totals = 1;
    while (totals < sheet.rows() && !sheet.row(totals).starts_with("Totales:")) ++totals;
    Amounts sum{{net, leftOutIn(written.leftOut) + sheet.amount(totals, exempt)}};
    // The order matters: at this moment the net holds only the exempt and left out sales. Once the
    // loop has added the taxed bases, that part can no longer be told apart.
    if (exemptSales) *exemptSales = sum[net];
    for (std::size_t rate = 0; rate < rates; ++rate) {
        sum[net] = sum[net] + sheet.amount(totals, firstBase + 2 * rate);
        sum[vat] = sum[vat] + sheet.amount(totals, firstBase + 2 * rate + 1);
    }
    return sum;
}

/** The taxes 2 and 3 are on the same account, in lines that end with their names. */
Number vatPosted(const Books::Posted& posted, const ParameML& par) {
    Money sum;
    for (const Books::Entry& entry : posted.entries) {
        // A tax without a name must not match, because any text ends with an empty string. Without
        // that check a shop with no second tax would have all its VAT lines dropped.
        const auto isFor = [&](const qv::TextField& tax) { return !tax.empty() && entry.text.ends_with(tax.str()); };
        if (entry.account == par.ctavenimp && !isFor(par.idimpuesto2) && !isFor(par.idimpuesto3)) sum += entry.amount;
    }
    // Sales taxes are posted as negative amounts, so the sign is turned to match the documents.
    // The other sums taken from sales accounts do the same.
    return -sum;
}

Books::Posted post(DateRange days, posting::Group group) {
    const Folder folder;
    return Books::post({days.from, days.to, group, true, {}, host::fromPath(folder.path)});
}

/** The second tax alone. */
Number secondTaxPosted(const Books::Posted& posted, const ParameML& par) {
    // This picks out what vatPosted leaves aside on the same account. The second tax must have a
    // name in the company's settings, since with an empty one each line of the account would
    // match.
    Money sum;
    for (const Books::Entry& entry : posted.entries)
        if (entry.account == par.ctavenimp && entry.text.ends_with(par.idimpuesto2.str())) sum += entry.amount;
    return -sum;
}

/** The lines on the accounts of products and services hold the sales before their discounts. */
Amounts vouchers(DateRange days) {
    const ParameML par = company();
    const Books::Posted posted = post(days, posting::Group::sales);
    // Discounts are posted with the opposite sign to sales. With -120 on the product accounts and
    // 20 on the discount account, the net starts at -20 and ends at -20 + 120 = 100.
    Amounts sum{{net, -posted.sum(par.ctavendes)}, {vat, vatPosted(posted, par)}};
    // A company may use one account for several of these four purposes. The set holds it once, so
    // that its amount is not counted twice.
    for (const auto& account :
         std::set{par.ctainvcon.str(), par.ctainvcre.str(), par.ctasercon.str(), par.ctasercre.str()})
        sum[net] = sum[net] - posted.sum(account);
    return sum;
}

// --- customers -----------------------------------------------------------------------------------------------------

std::vector<std::string> customers() {
    // The reserved customer is left out, so the routes that go customer by customer neither open
    // an account window for it nor look for its total.
    std::vector<std::string> codes;
    ProCliML pro;
    qv::View all(pro, ProCliML::keypro01);
    for (all.only(pro.tipreg, int{docSide::customer}); all.next();)
        if (pro.codigo != reservedCustomer) codes.push_back(pro.codigo.str());
    return codes;
}

/** What each customer's account shows after this caption. */
Amounts accountWindows(const char* caption) {
    Amounts amounts;
    for (const std::string& code : customers())
        ui::play(receivables::CuentasPorCobrar, [&](ui::User& u) {
            // The window is opened afresh for each customer. The code has to be confirmed first,
            // as the value read next belongs to the account then on display.
            u.type(code + "\n");
            amounts[code] = numberIn(u.value(caption));
            u.press(ui::key::Alt + 'S');
        });
    return amounts;
}

/** The balances that the statements end with, which the advances have lowered. */
Amounts statements() {
    const PrintedList list("EstadosCuentaClientes", {}, {"Aceptar"});
    const std::vector<std::string> codes = customers();
    Amounts balances;
    // A statement names its customer at the top and gives the balance further down, so the last
    // code seen is remembered until the balance row comes.
    std::string current;
    for (const PrintedList::Cells& row : list.rows) {
        // The code must fill the cell or be followed by a space. A bare test of the beginning
        // would take the row of customer "C10" for one of "C1".
        for (const std::string& code : codes)
            if (row[0] == code || row[0].starts_with(code + " ")) current = code;
        if (row[0] == "Saldo cliente:") balances[current] = numberIn(row.back());
    }
    return balances;
}

Amounts scheduler() {
    Amounts balances;
    // A customer can have several rows, so their balances are added up. The process date is the
    // day for which they are asked.
    for (const receivables::AgedBalance& row : receivables::agedBalances({}, dct->fechaproceso))
        balances[row.codigo.str()] = balances[row.codigo.str()] + row.montosal;
    return balances;
}

Amounts agedReport() {
    const PrintedList list("AntiguedadSaldos", {}, {"Aceptar"});
    Amounts balances;
    // A customer without a total line gets no entry. As this source is not partial, that means a
    // balance of zero in the comparison.
    for (const std::string& code : customers())
        if (const PrintedList::Cells cells = list.after("Total " + code); !cells.empty())
            balances[code] = numberIn(cells.back());
    return balances;
}

/** The open balances in the file for the accounting program, of advances or of all other documents. */
Amounts migrationFile(bool ofAdvances) {
    const posting::ExportRequest request{posting::ExportRequest::migration};
    EXPECT_TRUE(writeExport(request, [](int, int) { return true; }));
    std::istringstream in(host::readFile(exportFile(request.kind)).value());
    Amounts balances;
    for (std::string line; std::getline(in, line);) {
        // Only the lines that begin with this code are read as open balances; the rest of the file
        // is passed over.
        if (!line.starts_with("09 ")) continue;
        line.pop_back();  // of the two signs that end it
        // Columns are counted from 1 here, while the text counts from 0: field(4, 15) takes the
        // characters at 3 to 17. A field of blanks alone becomes empty, since the erased length is
        // then without limit.
        const auto field = [&](std::size_t column, std::size_t width) {
            std::string text(qv::clip(line.substr(column - 1, width)));
            return text.erase(0, text.find_first_not_of(' '));
        };
        const std::string code = field(20, 40);
        // Comparing the two truth values serves both uses: with true only the advances pass, with
        // false everything else does.
        if ((field(4, 15) == docKind::customerAdvance) == ofAdvances)
            balances[code] = balances[code] + numberIn(field(143, 20));
    }
    return balances;
}

// --- money ---------------------------------------------------------------------------------------------------------

Number moneyIn(const CpdocuML& cpd) {
    return cpd.montoefe + cpd.montoche + cpd.montotar + cpd.montoinstru1 + cpd.montoinstru2;
}

/** Each row of a receipt carries its whole money, and the part of one document as its total. An advance's total is its rest. */
Amounts paymentsAndReturns(DateRange days) {
    Amounts money;
    CpdocuML cpd;
    qv::View documents(cpd);
    documents.only(cpd.tipreg, int{docSide::customer});
    keepDays(documents, "CPD:FECEMIS", days);
    while (documents.next()) {
        // The lookup creates an entry for each cashier met, also for one who took no money. That
        // does no harm, because a missing amount compares like zero.
        Number& ofCashier = money[cpd.idcajero.str()];
        const bool taken = cpd.tiptran.str().starts_with("PAGx") || cpd.tiptran.str().starts_with("N/Cx");
        const bool advance = cpd.tiptran == docKind::customerAdvance;
        // The money only tells whether anything was paid, and the total is what is added. A
        // receipt of 100 for invoices of 60 and 40 has two rows with 100 of money each, so adding
        // the money would give 200 instead of 100.
        if (taken && moneyIn(cpd)) ofCashier = ofCashier + (advance ? cpd.montosub : cpd.montotot);
        // A return is not split over rows like a receipt, so its money is taken whole, and with a
        // minus because it leaves the register.
        if (cpd.tiptran == docKind::invoiceReturn) ofCashier = ofCashier - moneyIn(cpd);
    }
    return money;
}

// The caller's condition decides which movements count: moneyOf takes them all, cashOfInvoices
// only some. The sums are kept by register.
template <class Wanted>
Amounts registerMovements(DateRange days, Wanted wanted) {
    Amounts money;
    CajaM cam;
    qv::View movements(cam);
    keepDays(movements, "CAM:FECEMIS", days);
    while (movements.next())
        if (wanted(cam)) money[cam.codcaja.str()] = money[cam.codcaja.str()] + cam.montocobrado;
    return money;
}

Amounts registerClosings(DateRange days) {
    Amounts money;
    CajaH cah;
    for (qv::View registers(cah); registers.next();) {
        // The closing is printed for one register at a time, chosen through a variable that is set
        // for the list. A register without a total row gets no entry.
        const PrintedList list("CierreCaja", days, {}, {{"USUARIOCAJERO", cah.codcaja.str()}});
        if (const PrintedList::Cells cells = list.after(grandTotal); !cells.empty())
            money[cah.codcaja.str()] = numberIn(cells.back());
    }
    return money;
}

Amounts closingsLessOpenings(std::int32_t afterEvent) {
    Amounts cash;
    RegisterEvent event;
    for (qv::View events(event); events.next();) {
        // Only events later than the given one count, which keeps out the openings and closings
        // from before the steps under test.
        if (event.control <= afterEvent) continue;
        Number& ofCashier = cash[event.coduser.str()];
        // A closing adds its count and any other event takes its count away. An opening with 50
        // and a closing with 170 leave 120, the cash that came in between.
        ofCashier = ofCashier + cash::totalOf(cash::linesOfEvent(event.control)) * (event.operacion == "CIE" ? 1 : -1);
    }
    return cash;
}

/** The rows of the deposits in the printed books of all banks, month by month. */
Amounts bankBooks(DateRange days) {
    Amounts money;
    const qv::Date today = dct->fechaproceso;
    // Whole months are printed from the day on which the range begins, so it should begin on the
    // first of a month. For 1 March the list runs to 1 April less one day, which is 31 March.
    for (qv::Date month = days.from; month <= days.to; month = month.addMonths(1)) {
        dct->fechaproceso = month;  // the window proposes its month
        const PrintedList book("LibroBanco", {month, month.addMonths(1) - 1}, {"¿ Todos los bancos ?:", "Aceptar"});
        // The reference of the deposit is the key here, as in the other two sources of deposits.
        // The check on the length must come first, since shorter rows lack the cells read after
        // it.
        for (const PrintedList::Cells& row : book.rows)
            if (row.size() > 5 && row[1] == "Depósito") money[row[2]] = money[row[2]] + numberIn(row[4]);
    }
    dct->fechaproceso = today;
    return money;
}

// --- stock ---------------------------------------------------------------------------------------------------------

/** What every delivery note has left to invoice counts with it, and the rest with the invoice. */
Amounts movedPieces(const Amounts& products) {
    Amounts pieces;
    CpdocuML cpd;
    DetMovML det;
    qv::View lines(det);
    // The document is joined to its line by the control number. If none is found, its rid is zero
    // and the line is skipped below, as are products that the caller did not ask for.
    lines.join(cpd, {{cpd.control, det.control}});
    while (lines.next()) {
        if (!cpd.rid || !products.contains(det.codpro.str())) continue;
        for (const reports::MovementKind& kind : reports::movementKinds)
            if (kind.side == det.tipreg && det.tiptran == kind.kind) {
                // A delivery note of 10 pieces with 4 invoiced counts 6, and the invoice counts
                // the other 4. Together they make the 10 that left, where the full note and the
                // invoice would make 14.
                const bool note = det.tiptran == docKind::deliveryNote;
                const Number left = note ? det.cantidad - det.cantidadfac : Number(det.cantidad);
                pieces[det.codpro.str()] = pieces[det.codpro.str()] + left * kind.direction;
            }
    }
    return pieces;
}

Amounts stockReport(const Amounts& products) {
    const PrintedList list("Existencias", {}, {"Aceptar"});
    Amounts pieces;
    // The stock is counted from the end of the row, so cells before it may vary in number: of five
    // cells, the one at index 2 is taken.
    for (const auto& [code, stock] : products)  // the last two cells are its cost and its value
        if (const PrintedList::Cells cells = list.after(code); cells.size() > 3)
            pieces[code] = numberIn(cells[cells.size() - 3]);
    return pieces;
}

std::string differences(const Source& source, const std::string& key, const Number& told, const Number& expected) {
    return "\n  " + source.name + ": " + key + " " + told.plain() + " instead of " + expected.plain();
}

/** Names each source that differs from what was worked out by hand or, without that, from what most sources tell. */
testing::AssertionResult compare(const Sum& sum, const Amounts* byHand) {
    std::map<std::string, std::vector<std::pair<const Source*, Number>>> told;  // by what the sum tells apart
    // Naming a key is enough to create it with an empty list. Keys that only the hand-made amounts
    // have are thus checked too, and a source that lacks them is found out.
    if (byHand)
        for (const auto& [key, amount] : *byHand) told[key];
    for (const Source& source : sum.sources)
        for (const auto& [key, amount] : source.amounts) told[key];
    std::string wrong;
    for (auto& [key, amounts] : told) {
        // Silence counts as zero for a full source, so that a forgotten customer or product shows
        // up. A partial source is only held to the keys that it tells.
        for (const Source& source : sum.sources) {
            const auto found = source.amounts.find(key);
            if (found != source.amounts.end())
                amounts.emplace_back(&source, found->second);
            else if (!source.partial)
                amounts.emplace_back(&source, Number());
        }
        const auto votes = [&](const Number& amount) {
            return std::ranges::count_if(amounts, [&](const auto& other) { return other.second == amount; });
        };
        // With no amounts by hand, the most frequent one is expected: 100, 100 and 90 give 100,
        // and the third source is named. On a tie the earliest source wins, so with 100 against 90
        // the second is reported.
        Number expected;
        // A key that the hand-made amounts lack is expected to be zero, so an amount that a source
        // tells beyond them is a difference.
        if (byHand)
            expected = byHand->contains(key) ? byHand->at(key) : Number();
        else
            expected =
                std::ranges::max_element(amounts, {}, [&](const auto& one) { return votes(one.second); })->second;
        for (const auto& [source, amount] : amounts)
            if (amount != expected) wrong += differences(*source, key, amount, expected);
    }
    if (wrong.empty()) return testing::AssertionSuccess();
    return testing::AssertionFailure() << sum.name << wrong;
}

}  // namespace

testing::AssertionResult agree(const Sum& sum) { return compare(sum, nullptr); }
testing::AssertionResult agree(const Sum& sum, const Amounts& byHand) { return compare(sum, &byHand); }

Sum salesOf(DateRange days, const std::optional<std::string>& fiscalPaper) {
    const Folder folder;
    // The spreadsheet comes first, because its list of omissions tells how many clicks the printed
    // book needs. The folder is declared before it and stays until the file has been read.
    const reports::WrittenSpreadsheet written =
        writeSpreadsheet(reports::Spreadsheet::salesBook, days, folder.path).value();
    const Amounts notes = notesInBook(days);
    // Both books have the notes taken off, so that they can stand beside sources that know only
    // invoices and returns. The list by product tells no VAT and is partial, or its silence would
    // count as zero.
    Sum sum{
        "sales less returns",
        {{"documents", salesDocuments(days)},
         {"sales by day", cellsOf({"VentasPorDia", days, {"Aceptar"}}, {{net, 0}, {vat, 1}})},
         {"sales by seller", cellsOf({"VentasPorVendedor", days, {"Aceptar"}}, {{net, 0}, {vat, 1}})},
         {"sales by product", cellsOf({"VentasPorProducto", days, {"Aceptar"}}, {{net, 0}}), true},
         {"summary of operations", cellsOf({"ResumenOperaciones", days, {"Aceptar"}}, {{net, 2}, {vat, 5}})},
         {"printed sales book", less(netAndVatIn(printedBook("LibroVentas", days, !written.leftOut.empty())), notes)},
         {"sales book as spreadsheet", less(spreadsheet(written), notes)},
         {"vouchers", vouchers(days)}}};
    // The caption of the VAT is built from the name that the program has for this tax, so the
    // windows are still read correctly when a company calls it something else.
    for (Source& window : summaryWindows(days, {{net, "Total neto:"}, {vat, glo->idimpuesto + ":"}}))
        sum.sources.push_back(std::move(window));
    if (fiscalPaper) sum.sources.push_back({"fiscal receipts", fiscalReceipts(*fiscalPaper)});
    return sum;
}

Sum taxBooks(DateRange days) {
    const Folder folder;
    const reports::WrittenSpreadsheet written =
        writeSpreadsheet(reports::Spreadsheet::salesBook, days, folder.path).value();
    Sum sum{"tax books", {{"documents", taxesOfBookedDocuments(days)}, {"spreadsheet", taxesIn(written)}}};
    // The four printed forms are checked against the same documents and the same spreadsheet, each
    // as a source under its own format name.
    for (const char* format : {"LibroVentas", "LibroVentasFiscal", "LibroVentasResumen", "LibroVentasResumenFiscal"})
        sum.sources.push_back({format, taxesIn(printedBook(format, days, !written.leftOut.empty()))});
    return sum;
}

Sum notesAndSalesOf(DateRange days) {
    // Notes are posted with the receivables and not with the sales. Vouchers that do not balance
    // are reported at once, before their sums are compared.
    const Books::Posted notes = post(days, posting::Group::receivables);
    EXPECT_EQ(notes.unbalanced(), Lines());
    // Withheld VAT reaches this account from both groups, so the two postings are added. The
    // documents tell the same figure under withheldInVouchers.
    const std::string account = company().ctaretimpven.str();
    return {"sales with all notes",
            {{"documents", allDocuments(days)},
             {"list of sales as spreadsheet", listOfSales(days), true},
             {"vouchers",
              {{vatOfNotes, vatPosted(notes, company())},
               {withheldInVouchers, notes.sum(account) + post(days, posting::Group::sales).sum(account)}},
              true}}};
}

// Only one figure is compared, so both sources use the same empty key.
Sum exemptSales(DateRange days) {
    Number documents, book;
    eachSale(days, [&](const CpdocuML& cpd, int sign) { documents = documents + cpd.totalexentas * sign; });
    const Folder folder;
    // The function is called for the figure that it writes to book; the sums it returns are not
    // needed. The exempt part of the notes is then taken off, since eachSale hands on no notes.
    spreadsheet(writeSpreadsheet(reports::Spreadsheet::salesBook, days, folder.path).value(), &book);
    return {"sold without VAT", {{"documents", {{"", documents}}}, {"book", {{"", book - exemptInNotes(days)}}}}};
}

Sum secondTax(DateRange days) {
    // The name of the tax serves as the key, as the ending of its voucher lines and, with a colon,
    // as the caption in the windows. A company without a second tax has nothing to compare here.
    const std::string name = company().idimpuesto2;
    Amounts documents;
    eachSale(days, [&](const CpdocuML& cpd, int sign) { documents[name] = documents[name] + cpd.montoimp2 * sign; });
    Sum sum{"second tax",
            {{"documents", documents},
             {"vouchers", {{name, secondTaxPosted(post(days, posting::Group::sales), company())}}}}};
    for (Source& window : summaryWindows(days, {{name, name + ":"}})) sum.sources.push_back(std::move(window));
    return sum;
}

Sum paidAndOwed(DateRange days) {
    constexpr auto paid = "paid at the sale", owed = "owed today";
    // There is no sum from the documents here: the two windows and the printed summary are only
    // held against each other, unless the test gives amounts by hand.
    Sum sum{"paid and owed", summaryWindows(days, {{paid, "Neto Contado:"}, {owed, "Neto Crédito:"}})};
    sum.sources.push_back(
        {"summary of operations", cellsOf({"ResumenOperaciones", days, {"Aceptar"}}, {{paid, 0}, {owed, 1}})});
    return sum;
}

Sum costOfGoods(DateRange days) {
    Amounts lines;
    CpdocuML cpd;
    DetMovML det;
    InventML inv;
    qv::View sold(det);
    // The document is needed to skip lines without one, and the product to tell which lines have a
    // cost in stock.
    sold.join(cpd, {{cpd.control, det.control}}).join(inv, {{inv.codpro, det.codpro}});
    sold.only(det.tipreg, int{docSide::customer});
    keepDays(sold, "DET:FECEMIS", days);
    while (sold.next()) {
        const bool returned = det.tiptran == docKind::invoiceReturn;
        if (!cpd.rid || (!returned && det.tiptran != docKind::invoice)) continue;
        // Products with tipinv or procompuesto set do not count. The cost is stored for the whole
        // line, so it is not multiplied by the quantity, and a return takes it back.
        if (!inv.tipinv && !inv.procompuesto) lines["cost"] = lines["cost"] + det.montocos * (returned ? -1 : 1);
    }
    return {"cost of the goods that left",
            {{"lines", lines}, {"vouchers", {{"cost", -post(days, posting::Group::sales).sum(company().ctainvreal)}}}}};
}

Sum closingsOf(DateRange days, const std::vector<std::string>& stations) {
    // This must be a copy taken before the first closing, because printing closings raises the
    // counters that are compared at the end.
    const ParameML before = company();
    Sum sum{"closings of the days",
            {{"documents", salesDocuments(days)}, {"definitive closings", {}}, {"partial closings", {}}}};
    std::int32_t printed[2] = {};
    const auto close = [&](int kind, qv::Date day, const std::string& station) {
        std::string typed = "=" + qv::show(day, "d06");
        if (!station.empty()) typed += "\t" + station;
        const PrintedList list(kind ? "CierreParcial" : "CierreDefinitivo", {day, day}, {typed, "Aceptar"});
        // Kind 0 is the definitive closing and 1 the partial one. The documents are the first
        // source, so a closing belongs one place further on.
        Amounts& amounts = sum.sources[static_cast<std::size_t>(kind) + 1].amounts;
        for (const auto& [name, amount] : cellsOf(list, {{net, 0}, {vat, 1}})) amounts[name] = amounts[name] + amount;
        // Only a closing that has a total row is counted as printed, and the company's counters
        // are expected to have risen by exactly that number.
        printed[kind] += !list.after(grandTotal).empty();
    };
    // Each day is closed once as a whole and once per station. The partial closings add up to the
    // sales only if the caller names each station that sold something.
    for (qv::Date day = days.from; day <= days.to; day = day + 1) {
        close(0, day, "");
        for (const std::string& station : stations) close(1, day, station);
    }
    const ParameML after = company();
    EXPECT_EQ(after.nrociedef - before.nrociedef, printed[0]) << "definitive closings";
    EXPECT_EQ(after.nrociepar - before.nrociepar, printed[1]) << "partial closings";
    return sum;
}

Sum debts() {
    Amounts statement = statements();
    // The windows show advances as negative amounts, so subtracting them puts back what lowered
    // the statement. A debt of 100 with an advance of 30 gives 70 on the statement, and 70 + 30 is
    // 100 again.
    for (const auto& [code, advance] : accountWindows("Anticipos:")) statement[code] = statement[code] - advance;
    return {"what each customer owes",
            {{"receivables window", accountWindows("Saldo movimiento:")},
             {"statement", statement},
             {"scheduler", scheduler()},
             {"aged report", agedReport()},
             {"migration file", migrationFile(false)}}};
}

Sum advances() {
    Amounts window = accountWindows("Anticipos:"), records;
    // The sign is turned because the customer's record and the migration file hold unused advances
    // as positive amounts.
    for (auto& [code, advance] : window) advance = -advance;
    ProCliML pro;
    qv::View all(pro);
    for (all.only(pro.tipreg, int{docSide::customer}); all.next();) records[pro.codigo.str()] = pro.anticipos;
    return {"unused advances",
            {{"receivables window", window}, {"customer", records}, {"migration file", migrationFile(true)}}};
}

Sum moneyOf(DateRange days) {
    // The first source is kept by cashier and the other two by register, so they meet only where a
    // cashier and the register have the same code.
    return {"money taken and paid out",
            {{"payments and returns", paymentsAndReturns(days)},
             {"register's movements", registerMovements(days, [](const CajaM&) { return true; })},
             {"register's closing", registerClosings(days)}}};
}

// A test takes this number before its steps and hands it to cashOfInvoices later. With no event
// yet it is 0, which lets later events through as long as their numbers are positive.
std::int32_t lastRegisterEvent() {
    RegisterEvent event;
    return qv::last(event, RegisterEvent::keydiag01, 0) ? event.control : 0;
}

Sum cashOfInvoices(DateRange days, std::int32_t afterEvent) {
    // The counts come first, since the condition below asks them which registers were opened or
    // closed. Movements of other registers have no count to be held against.
    const Amounts counted = closingsLessOpenings(afterEvent);
    const auto wanted = [&](const CajaM& cam) {
        return cam.tiptran == docKind::invoice && !cam.tipocobro && counted.contains(cam.codcaja.str());
    };
    return {"cash of the invoices",
            {{"register's movements", registerMovements(days, wanted)}, {"closing count less opening count", counted}}};
}

// The first two sources read their whole tables and only the bank book is limited to the days, so
// the range has to cover the deposits that exist.
Sum deposits(DateRange days) {
    Amounts movements, bank;
    CajaM cam;
    for (qv::View all(cam); all.next();)
        if (cam.depositado) movements[cam.referendep.str()] = movements[cam.referendep.str()] + cam.montocobrado;
    Movbanco mov;
    for (qv::View all(mov); all.next();)
        if (mov.tiporef == "DP") bank[mov.referen.str()] = bank[mov.referen.str()] + mov.debitos;
    return {"money deposited",
            {{"deposited movements", movements}, {"deposit", bank}, {"printed bank book", bankBooks(days)}}};
}

Sum stockSince(DateRange days) {
    Amounts products, balances, differences, serials;
    InventML inv;
    for (qv::View all(inv); all.next();) {
        // Products of these kinds have no stock to compare. The map built here also limits what
        // the movements, the card and the report are asked for.
        if (inv.tipinv || inv.procompuesto || isOpenProduct(inv)) continue;
        products[inv.codpro.str()] = shop::totalStock(inv);
        // This sets the number of serials to zero before any are counted. Otherwise a product
        // whose serials are all gone would be missing from this partial source and go unchecked.
        if (inv.usaserial) serials[inv.codpro.str()];
    }
    // The card covers only the given days, while the movements are counted without limit. Entries
    // less exits equal the stock only if the range starts before the first movement.
    const PrintedList card("Kardex", days, {"Aceptar"});
    for (const auto& [code, stock] : products)
        if (const PrintedList::Cells cells = card.after("Total " + code); cells.size() >= 2) {
            // Three cells are entries, exits and balance: 10, 4 and 6 give 10 - 4 = 6. With two
            // cells the second is already the balance, and reading it as exits would make the
            // difference wrong.
            const bool sold = cells.size() == 3;  // without exits their cell is empty
            balances[code] = numberIn(cells.back());
            differences[code] = numberIn(cells[0]) - (sold ? numberIn(cells[1]) : Number());
        }
    Seriales ser;
    for (qv::View all(ser); all.next();) serials[ser.codpro.str()] = serials[ser.codpro.str()] + 1;
    // The serials are partial because only some products have them; for the rest, no entry must
    // not mean a stock of zero.
    return {"stock of all warehouses",
            {{"product", products},
             {"its movements", movedPieces(products)},
             {"stock card's balance", balances},
             {"stock card's entries less exits", differences},
             {"stock report", stockReport(products)},
             {"serials on hand", serials, true}}};
}

}  // namespace tests
