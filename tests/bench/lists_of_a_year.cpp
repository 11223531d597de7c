// The shipped lists and the tax books on a large shop: 100,000 products, 20,000 customers, and a year of 200,000 invoices
// of five lines. After them a shop that has sold for five years.
#include <malloc.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <chrono>
#include <fstream>
#include <functional>
#include <map>
#include <thread>

#include "data/company/first_rows.h"
#include "data/company/session.h"
#include "data/company/station_file.h"
#include "data/tables/cajam.h"
#include "data/tables/detmovml.h"
#include "data/tables/hispro.h"
#include "data/tables/procliml.h"
#include "reports/administrator.h"
#include "reports/books/sales_book.h"
#include "reports/books/spreadsheets.h"
#include "reports/rows/delivery_notes.h"
#include "runtime/session.h"
#include "runtime/store/schema.h"
#include "runtime/store/sql.h"
#include "runtime/testing/scripted_user.h"
#include "sales/core/customer.h"
#include "sales/core/payment.h"
#include "sales/core/saving.h"
#include "tests/bench/bench.h"
#include "tests/bench/goods.h"
#include "tests/bench/network.h"
#include "tests/support/kept_mariadb.h"
#include "tests/system/system.h"

using namespace shop;
using namespace shop::reports;

namespace {

using Clock = std::chrono::steady_clock;
// The year that the lists cover. sell dates its invoices after lastDay, so those saved while a
// list is running fall outside its dates.
const qv::Date firstDay(2025, 1, 1), lastDay(2025, 12, 31);

// Takes the place of a printer in runReport. It notes when the pages begin and turns the finished
// ones into a PDF, keeping just its size. As this happens inside end, the making of the PDF counts
// in the time that list measures.
struct ToPdf final : print::Output {
    void begin(const std::shared_ptr<const print::Pages>&, const print::Request&) override { firstPage = Clock::now(); }
    void end(const std::shared_ptr<const print::Pages>& pages, const print::Request&) override {
        bytes = print::pdf(*pages).size();
    }
    Clock::time_point firstPage;
    // Stays 0 if no pages come to an end, which list reports as NO ROWS.
    std::size_t bytes = 0;
};

/** Has the database make copies of the one row of a table. In the formulas, N is the number of the copy. */
void multiply(qv::Connection& connection, qv::Record&& row, int copies,
              const std::map<std::string, std::string>& formulas) {
    const qv::Table& table = row.table();
    const bool sqlite = connection.dialect() == qv::Dialect::sqlite;
    std::string names, values;
    for (int i = 0; i < static_cast<int>(table.columns.size()); ++i) {
        const std::string name = table.columns[static_cast<std::size_t>(i)].name;
        // A column without a formula selects its own name, which copies the value of the model
        // row.
        const std::string value = formulas.contains(name) ? formulas.at(name) : qv::sql::quotedName(name);
        names += (i ? "," : "") + qv::sql::quotedName(name);
        values += (i ? "," : "") + value;
        // On SQLite a keyed column has a companion ending in _K, which must be filled from the
        // same formula. CODIGO, for instance, also brings CODIGO_K with SORTKEY around its value.
        if (!sqlite || !qv::sql::keyed(table, i)) continue;
        names += "," + qv::sql::quotedName(name + "_K");
        values += ",SORTKEY(" + value + ")";
    }
    std::string thousand = "SELECT 0 D";
    for (int i = 1; i < 1000; ++i) thousand += " UNION ALL SELECT " + std::to_string(i);
    const std::string last = std::to_string(copies - 1);
    // Both forms yield the numbers 0 to copies - 1. SQLite counts recursively; MariaDB joins two
    // tables of 0 to 999, which reaches 1,000,000 numbers at most, just enough for the lines of
    // 200,000 invoices. For 5,000 copies the condition keeps the thousands 0 to 4. The ordering
    // must stay, or LIMIT could keep other numbers.
    const std::string numbers =
        sqlite ? "(WITH RECURSIVE s(N) AS (SELECT 0 UNION ALL SELECT N+1 FROM s WHERE N<" + last + ") SELECT N FROM s)"
               : "(SELECT a.D*1000+b.D N FROM (" + thousand + ") a, (" + thousand + ") b WHERE a.D*1000<=" + last +
                     " ORDER BY N LIMIT " + std::to_string(copies) + ")";
    // Inserting gives the row the rid by which the model is found, both for copying and for
    // deleting.
    qv::insert(row);
    const std::string model = " WHERE " + qv::sql::identity(table) + "=" + std::to_string(row.rid);
    // The condition leaves one row of the table, so joining it with the numbers gives one new row
    // per number.
    connection.execute("INSERT INTO " + qv::sql::name(table) + " (" + names + ") SELECT " + values + " FROM " +
                       qv::sql::name(table) + ", " + numbers + " numbers" + model);
    // The model has served its purpose; left in place it would show up as one more row, with
    // "model" as its code.
    connection.execute("DELETE FROM " + qv::sql::name(table) + model);
}

/** Invoices or delivery notes, spread over some days, with their lines. Those before them are `earlier`. */
void fillDocuments(qv::Connection& connection, const char* kind, int count, qv::Date first, int days, int earlier = 0) {
    const bool sqlite = connection.dialect() == qv::Dialect::sqlite;
    // Builds the SQL that joins letters and a number. The brackets are needed on SQLite, where ||
    // binds more tightly than +.
    const auto code = [&](const std::string& letters, const std::string& number) {
        return sqlite ? "'" + letters + "'||(" + number + ")" : "CONCAT('" + letters + "'," + number + ")";
    };
    const std::string by = sqlite ? "/" : " DIV ", letter(1, kind[0]), document = "N" + by + "5";
    // Spreads the documents evenly over the days. With 200,000 in 365 days, number 100,000 falls
    // 182 days after the first. Lines pass their document's number and so get the same date.
    const auto day = [&](const std::string& number) {
        return std::to_string(first.day) + "+(" + number + ")*" + std::to_string(days) + by + std::to_string(count);
    };
    // Numbering goes on after the earlier documents, with five lines for each. After 117,600
    // invoices the next is F1117600 and its first line F1588000, so the years do not collide.
    const std::string number = std::to_string(1'000'000 + earlier) + "+",
                      line = std::to_string(1'000'000 + earlier * 5) + "+";
    CpdocuML cpd;
    cpd.control = "model", cpd.tiptran = kind, cpd.tipreg = 1, cpd.nombre = "Constructora Los Almendros, S.A.";
    // These amounts must agree with the lines below: five lines of 2 * 10 = 20 make 100, and five
    // times 3.2 of tax make 16.
    cpd.montosub = 100, cpd.montoimp = 16, cpd.montotot = 116;
    multiply(connection, std::move(cpd), count,
             {{"CONTROL", code(letter, number + "N")},
              {"CONTROLDOC", code(letter, number + "N")},
              {"NUMREF", code("", std::to_string(100'000 + earlier) + "+N")},
              {"CODIGO", code("C", "10000+N%20000")},
              {"CODVEN", code("V", "N%8")},
              {"FECEMIS", day("N")}});
    DetMovML det;
    det.control = "model", det.fechora = "model", det.tiptran = kind, det.tipreg = 1,
    det.descrip1 = "Tubo PVC sanitario";
    det.cantidad = 2, det.precosuni = 10, det.total = 20, det.comisven = 1;
    det.imppor = 16;
    det.montoimp = 3.2;
    // CODPRO repeats the formula of fillProducts for its 10,000 codes with P, so the lines refer
    // to products that exist.
    multiply(connection, std::move(det), count * 5,
             {{"CONTROL", code(letter, number + document)},
              {"FECHORA", code(letter, line + "N")},
              {"CODPRO", code("P", "1000000+(N%10000)*7919%100000")},
              {"CODVEN", code("V", "(" + document + ")%8")},
              {"FECEMIS", day(document)}});
    // Customers and takings are made once, with the first invoices. Delivery notes and the
    // invoices of later years use the same customers.
    if (kind[0] != 'F' || earlier) return;
    ProCliML pro;
    pro.prime(), pro.tipreg = 1, pro.codigo = "model", pro.nombre = "Constructora Los Almendros, S.A.";
    pro.tipocli = "Contribuyente";
    // C10000 to C29999, the same range that the CODIGO formula of the documents runs through.
    multiply(connection, std::move(pro), 20'000, {{"CODIGO", code("C", "10000+N")}});
    CajaM cam;
    cam.control = "model", cam.montocobrado = 116;
    // One payment per invoice for its full 116, on the same day, shared out among CAJA0 to CAJA3.
    multiply(connection, std::move(cam), count,
             {{"CONTROL", code("K", "1000000+N")}, {"CODCAJA", code("CAJA", "N%4")}, {"FECEMIS", day("N")}});
}

double millisecondsBetween(Clock::time_point from, Clock::time_point to) {
    return std::chrono::duration<double, std::milli>(to - from).count();
}

/** Measures from the last answer to the PDF; answers the time until the first page was there. */
double list(const std::string& what, const char* format, const char* target, ui::Hook<void(ui::User&)> answer,
            bool leavesSellersOpen = false) {
    PrintRequest request;
    const auto pdf = std::make_shared<ToPdf>();
    request.file = formatFile({}, format), request.output = pdf;
    request.values = {{"FechaDesde", lastDay}, {"FechaHasta", lastDay}};
    // This start counts if there is nothing to answer. Otherwise it is set again after the
    // answers, just before the last key or click, so that the user's typing is left out.
    Clock::time_point start = Clock::now(), end;
    ui::play([&] { runReport({}, request), end = Clock::now(); },
             [&](ui::User& u) {
                 if (!answer) return;
                 answer(u);
                 start = Clock::now();
                 // Here the last window is left with Esc instead of Aceptar; the answer has
                 // already accepted the one before it.
                 if (leavesSellersOpen)
                     u.press(ui::key::Esc);
                 else
                     u.click("Aceptar");
             });
    // A list without pages would look very fast, so its name says that it had no rows.
    bench::figure(what + (pdf->bytes ? "" : " (NO ROWS)"), millisecondsBetween(start, end), "ms", target);
    return millisecondsBetween(start, pdf->firstPage);
}

// Milliseconds for reading and pricing the lines, and for saving the finished invoice.
struct SaleTime {
    double lines, save;
};

/** An invoice of 20 products, others for each `number`. */
SaleTime sell(int number = 0, qv::Date day = lastDay + 1) {
    sales::SaleRules rules;
    rules.iva[0] = 16, rules.date = day, rules.user = "CAJA";
    sales::Draft draft(sales::SaleKind::invoice, rules);
    // The customer must exist in the current business store. fillDocuments makes it in the large
    // shops; measureFiveYears adds it to the new one.
    draft.pro.tipreg = 1, draft.pro.codigo = "C10001";
    qv::get(draft.pro);
    takeCustomer(draft, sales::CustomerSource::code, sales::UserChoices());
    draft.cpd.codalent = "01";
    const Clock::time_point start = Clock::now();
    for (int i = 1; i <= 20; ++i) {
        InventML inv;
        // Sale 0 takes products 1 to 20, sale 1 takes 21 to 40, and so on, through the formula of
        // fillProducts. That function stores 10,000 codes with A, so number may go up to 498
        // before a code is missing.
        inv.codpro = "A" + std::to_string(1'000'000 + (number * 20 + i) * 7919 % 100'000);
        qv::get(inv);
        Line line = draft.newLine();
        line.det.codpro = inv.codpro, line.det.cantidad = 2;
        sales::priceLine(line.det, inv, 1, rules);
        sales::totalLine(line.det);
        sales::completeLine(line, inv, "", rules);
        draft.put(line);
    }
    const double lines = millisecondsBetween(start, Clock::now());
    const sales::Payment payment(draft);
    const auto save = [&] {
        // A refused sale must stop the benchmark, or its short time would pass for a fast save.
        if (const sales::SavedSale sale = saveSale(draft); !sale) throw std::runtime_error(sale.refused);
    };
    // Runs once, because a second run would save the same draft again.
    return {lines, bench::milliseconds(save, 1)};
}

/** The most memory that the process has held since the last call. */
double peakMegabytes() {
    double kilobytes = 0;
    std::ifstream status("/proc/self/status");
    for (std::string word; status >> word;)
        if (word == "VmHWM:") status >> kilobytes;
    // Free heap memory goes back to the system before the peak is reset. Writing 5 to clear_refs
    // sets the peak to what is held at that moment, so in the other order the next figure would
    // still include memory that was already free.
    malloc_trim(0);
    std::ofstream("/proc/self/clear_refs") << "5";
    return kilobytes / 1024;
}

/** Does long work while another till saves an invoice four times a second. */
void besideATill(const tests::Database& database, const std::string& name, const std::function<void()>& work) {
    // The flag is shared by both threads. The saves are written by the till alone and read here
    // after join, so they need no lock.
    std::atomic<bool> reporting = true;
    std::vector<double> saves;
    qv::Session session(qv::Session::current());
    std::thread till([&] {
        // The thread works in a session of its own with its own connection, so the sales do not
        // run on the connection that the report is using.
        const qv::Session::Scope scope(session);
        session.stores.business = session.own(database.open());
        for (; reporting; std::this_thread::sleep_for(std::chrono::milliseconds(250))) saves.push_back(sell().save);
    });
    // The result is dropped; the call resets the peak so that the next one covers just the work.
    peakMegabytes();
    work();
    bench::figure("memory of the program meanwhile, " + name, peakMegabytes(), "MB", "300");
    // The till sees this after its current sale and pause, and join waits for that.
    reporting = false;
    till.join();
    std::ranges::sort(saves);
    bench::figure("20-line invoice saved meanwhile, median, " + name, saves[saves.size() / 2], "ms", "50");
}

/** A new shop with 100,000 products. */
void fillShop(qv::Connection& connection) {
    // firstRows takes no connection, so the caller must already have made this one the session's
    // business store.
    for (const qv::Table* table : qv::allTables())
        if (table->place == qv::Place::business) qv::createTable(connection, *table);
    firstRows();
    bench::fillProducts(connection);
}

using Measuring = void (*)(const tests::Database&, qv::Connection&, const std::string& name);

void onLargeShop(qv::Dialect dialect, Measuring measure) {
    const tests::Database database(dialect);
    const auto connection = database.open(qv::Access::upgrade);  // filling the shop takes minutes
    qv::Stores& stores = qv::Session::current().stores;
    stores.business = connection.get();
    fillShop(*connection);
    // 200,000 invoices bring 1,000,000 lines, 20,000 customers and 200,000 payments with them.
    fillDocuments(*connection, "FAC", 200'000, firstDay, 365);
    measure(database, *connection, dialect == qv::Dialect::sqlite ? "SQLite" : "MariaDB");
    // The measurements change the dates in glo, and the stores point to a connection about to
    // close; both are put back for the next part.
    glo->prime();
    stores = {};
}

void measureLists(const tests::Database& database, qv::Connection& connection, const std::string& name) {
    // An answer that does nothing still makes list click Aceptar. The empty one given for
    // CierreCaja means that there is no question at all.
    const auto asProposed = [](ui::User&) {};

    glo->coduser = "CAJA1", glo->fecprodes = glo->fecprohas = lastDay;
    list("one day's sales, " + name, "VentasPorDia", "200", asProposed);
    list("one cashier's closing, " + name, "CierreCaja", "200", {});
    list("one customer's statement, " + name, "EstadosCuentaClientes", "200", [](ui::User& u) {
        u.click("Cliente Desde:"), u.type("C10007\t"), u.click("Cliente Hasta:"), u.type("C10007\t");
    });
    // From here the lists cover the whole of December instead of its last day.
    glo->fecprodes = qv::Date(2025, 12, 1);
    // P1007919 is product 1 of fillProducts, and its code stands in the invoice lines as well, so
    // the card has movements to show.
    list("one product's card, " + name, "Kardex", "200",
         [](ui::User& u) { u.click("Todos los Productos"), u.type("\tP1007919\tP1007919\t"); });
    list("a month's sales by day, " + name, "VentasPorDia", "1000", asProposed);
    list(
        "a month's commissions by product, " + name, "ComisionesProducto", "3000",
        [](ui::User& u) { u.click("Aceptar"); }, true);
    besideATill(database, name,
                [&] { list("a month's movements of all products, " + name, "Kardex", "5000", asProposed); });
    const double firstPage = list("price list of 100,000 products, " + name, "ListaPrecios", "3000", asProposed);
    bench::figure("its first page, " + name, firstPage, "ms", "500");

    // Added after the lists above, so that those are measured with invoices alone. The last note,
    // 4,999, falls 30 days after the first of December and so within the dates checked.
    fillDocuments(connection, "N/E", 5000, glo->fecprodes, 31);
    const double check = bench::milliseconds([] { VerificarNE(1, {glo->fecprodes, glo->fecprohas}); });
    bench::figure("check of 5,000 open delivery notes, " + name, check, "ms", "300");
    // Called once untimed, so that the timed calls find the menu already complete.
    completedReportMenu();
    bench::figure("menu of reports found complete, " + name, bench::milliseconds([] { completedReportMenu(); }), "ms",
                  "30");
}

void measureBooks(const tests::Database& database, qv::Connection&, const std::string& name) {
    // The station's rate must be the 16 of the invoice lines, which is also passed to
    // readSalesBook below.
    host::Ini station = stationFile();
    station.set("Sistemas", "IVAA", "16");
    station.saveOrLog();
    const DateRange month{qv::Date(2025, 12, 1), lastDay};
    // The PDF lists take their dates from glo, whereas the book and the spreadsheets are given
    // theirs directly, so both are set to the same month.
    glo->fecprodes = month.from;
    glo->fecprohas = month.to;
    std::size_t rows = 0;
    const double reading = bench::milliseconds([&] { rows = readSalesBook(month, {16})->rows.size(); }, 3);
    bench::figure("the " + std::to_string(rows) + " rows of a month's sales book, " + name, reading, "ms", "1000");
    list("that book to PDF, " + name, "LibroVentas", "2000", [](ui::User&) {});
    list("its summary, " + name, "LibroVentasResumen", "1200", [](ui::User&) {});

    const tests::Folder folder;
    const auto spreadsheet = [&](const std::string& what, Spreadsheet book, DateRange days, const char* target) {
        const auto write = [&] { writeSpreadsheet(book, days, folder.path).value(); };
        bench::figure(what + ", " + name, bench::milliseconds(write, 1), "ms", target);
    };
    spreadsheet("that book as a spreadsheet", Spreadsheet::salesBook, month, "2000");
    spreadsheet("spreadsheet of all products", Spreadsheet::products, month, "5000");
    besideATill(database, name, [&] {
        spreadsheet("the year's sales book as a spreadsheet", Spreadsheet::salesBook, {firstDay, lastDay}, "20000");
    });
}

/** 49,000 lines a month, and what each product has sold in it. */
void fillFiveYears(qv::Connection& connection) {
    // 117,600 invoices of five lines are 588,000 lines a year, or 49,000 a month.
    constexpr int invoices = 117'600;
    for (int year = 0; year < 5; ++year) {
        // Years run from 2021 to 2025. The last argument counts the invoices already made, so that
        // the numbers continue.
        fillDocuments(connection, "FAC", invoices, qv::Date(firstDay.year() + year - 4, 1, 1), 365, year * invoices);
        for (int month = 1; month <= 12; ++month) {
            HisPro sold;
            sold.codpro = "model", sold.anioh = firstDay.year() + year - 4,
            sold.mesh = static_cast<std::uint8_t>(month);
            sold.canventa = 2, sold.montoventa = 20;
            // 7 shares no factor with 100,000, so the 40,000 codes of a month are distinct. CONCAT
            // can stand here as it is, since this shop is filled on MariaDB alone.
            multiply(connection, std::move(sold), 40'000, {{"CODPRO", "CONCAT('A',1000000+N*7%100000)"}});
        }
    }
}

/**
 * Sells any products in one shop and in the other, in turn, since the machine is faster at one time than at another.
 * Answers the medians of both.
 */
std::array<SaleTime, 2> sellAnything(const std::array<qv::Connection*, 2>& shops, qv::Date day) {
    std::array<std::vector<double>, 2> lines, saves;
    for (int sale = 0; sale < 60; ++sale)
        for (const std::size_t shop : {0, 1}) {
            // sell works on the session's store, so the store is switched before each sale and the
            // second shop stays current afterwards. Both shops sell the same products under the
            // same sale number.
            qv::stores().business = shops[shop];
            const SaleTime took = sell(sale, day);
            lines[shop].push_back(took.lines), saves[shop].push_back(took.save);
        }
    return {SaleTime{bench::median(lines[0]), bench::median(saves[0])},
            SaleTime{bench::median(lines[1]), bench::median(saves[1])}};
}

/**
 * Each product is sold for the first time in its month, which reads the most from the disk. Only the second month counts:
 * a shop's server has worked with these products before.
 */
void compareSales(qv::Connection& young, qv::Connection& old) {
    // The result of the first month, dated January 1, is dropped. The second round is dated
    // February 1 and sells the same 1,200 products, by then known to both servers.
    sellAnything({&young, &old}, lastDay + 1);
    const auto [now, later] = sellAnything({&young, &old}, lastDay + 32);
    bench::figure("20 lines of any products, in a new shop", now.lines, "ms");
    // The old shop's median divided by the new one's: 36 ms against 30 ms gives 1.2.
    bench::figure("  after five years, times as long", later.lines / now.lines, "", "1.5");
    bench::figure("that sale saved, in a new shop", now.save, "ms");
    bench::figure("  after five years, times as long", later.save / now.save, "", "1.1");
    // Just the old shop is kept between runs. Without its rows for later years, these products are
    // again sold for the first time in their month when the benchmark runs next.
    old.execute("DELETE FROM \"HIPRODUC\" WHERE \"ANIOH\">" + std::to_string(lastDay.year()));  // for the next time
}

/** It takes long to fill, so it is kept. A file tells that it is whole. */
void measureFiveYears() {
    qv::Stores& stores = qv::Session::current().stores;
    const tests::Database newShop(bench::durableServer(qv::Dialect::mariadb));
    const auto young = newShop.open(qv::Access::upgrade);
    stores.business = young.get();
    fillShop(*young);
    // The new shop gets no documents and so no customers from fillDocuments; sell needs this one.
    ProCliML pro;
    pro.prime(), pro.tipreg = 1, pro.codigo = "C10001";
    qv::insert(pro);
    const std::filesystem::path folder = bench::keptFolder / "cinco-años", whole = folder / "completa";
    // Without the marker the last filling was cut short, so the folder is emptied before the
    // server starts on it.
    if (!std::filesystem::exists(whole)) std::filesystem::remove_all(folder);
    const auto server = tests::keptMariaDb(folder);
    qv::Server settings = server->settings();
    settings.database = "tienda";
    qv::createDatabase(settings);
    const auto connection = qv::openServer(settings, qv::Access::upgrade);
    stores.business = connection.get();
    if (!std::filesystem::exists(whole)) {
        fillShop(*connection);
        fillFiveYears(*connection);
        // Must come last: the marker may exist only once the shop and its five years are complete.
        std::ofstream(whole) << "";
    }
    // The kept shop may date from before a change to the tables, so what they lack is added before
    // anything is sold there.
    const auto stored = qv::storedTables(*connection);
    for (const qv::Table* table : qv::allTables())
        if (table->place == qv::Place::business)
            for (const std::string& change :
                 qv::missingStatements(*table, stored.at(qv::upper(table->stored)), qv::Dialect::mariadb))
                connection->execute(change);
    compareSales(*young, *connection);
    // compareSales switches the store between shops, so the old one is chosen again for the list.
    stores.business = connection.get();
    glo->fecprodes = qv::Date(2025, 12, 1), glo->fecprohas = lastDay;
    list("a month's movements of all products after five years", "Kardex", "3000", [](ui::User&) {});
    glo->prime();
    stores = {};
}

const bench::Part afterFiveYears("five-years", measureFiveYears);
// Each of these four parts fills a database of its own, so the delivery notes added for the lists
// do not reach the books.
const bench::Part onSqlite("lists-sqlite", [] { onLargeShop(qv::Dialect::sqlite, measureLists); });
const bench::Part onServer("lists-mariadb", [] { onLargeShop(qv::Dialect::mariadb, measureLists); });
const bench::Part booksOnSqlite("books-sqlite", [] { onLargeShop(qv::Dialect::sqlite, measureBooks); });
const bench::Part booksOnServer("books-mariadb", [] { onLargeShop(qv::Dialect::mariadb, measureBooks); });

}  // namespace
