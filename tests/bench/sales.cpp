/*
 * Times sales, returns and documents with serial numbers on MariaDB, and the sales on SQLite too.
 * Each part fills a database of its own and keeps a Station alive while it works, since drafts and
 * saves find their connections through the thread's stores. write types and pays a document, and
 * save times the storing alone, so the typing stays out of the figures. The sales part also sets a
 * save against its bare statements, by way of the Recorder, and lets four threads save at once.
 */
#include <algorithm>
#include <atomic>
#include <functional>
#include <thread>
#include <vector>

#include "data/company/first_rows.h"
#include "data/company/session.h"
#include "data/products/serial_ledger.h"
#include "runtime/session.h"
#include "runtime/store/records.h"
#include "runtime/store/schema.h"
#include "runtime/testing/scripted_user.h"
#include "sales/core/copy.h"
#include "sales/core/customer.h"
#include "sales/core/goods_return.h"
#include "sales/core/payment.h"
#include "sales/core/saving.h"
#include "sales/window/returns/return_window.h"
#include "tests/bench/bench.h"
#include "tests/bench/network.h"
#include "tests/bench/recorder.h"
#include "tests/support/mariadb.h"

using namespace shop;
using namespace shop::sales;

namespace {

constexpr int products = 100000;

// Wraps round, so a number past the end still names a product: 100,037 gives P37.
std::string codeOf(int number) { return "P" + std::to_string(number % products); }

/** A till's connection and the station's own store, for the present thread while it lives. */
class Station {
  public:
    // Remembers the thread's former stores. Stations can therefore be nested: in the returns one
    // across the network covers the first for as long as it lives.
    explicit Station(std::unique_ptr<qv::Connection> business) : business_(std::move(business)) {
        for (const qv::Table* table : qv::allTables())
            if (table->place == qv::Place::station) qv::createTable(*own_, *table);
        stores_.business = business_.get();
        stores_.station = own_.get();
        before_ = qv::useStores(&stores_);
    }
    // Runs before the members are destroyed, so the thread is never left pointing to stores that
    // have ended.
    ~Station() { qv::useStores(before_); }
    // The thread holds the address of stores_, which a copy would not share.
    Station(const Station&) = delete;

  private:
    // file_ stands before own_, which is opened from it; being destroyed in reverse, own_ is
    // closed first.
    const tests::Database file_{qv::Dialect::sqlite};
    std::unique_ptr<qv::Connection> business_, own_ = file_.open();
    qv::Stores stores_, *before_ = nullptr;
};

void addCustomer() {
    firstRows();
    ProCliML pro;
    pro.prime();
    pro.tipreg = 1;
    pro.codigo = "C1";
    pro.nombre = "Ana Pérez";
    pro.codven = "01";
    qv::insert(pro);
}

void fillShop() {
    addCustomer();
    // The same 1000 records are filled again for each batch. The vector has its full size from the
    // start, so the pointers in rows stay valid.
    std::vector<InventML> some(1000);
    std::vector<const qv::Record*> rows;
    for (InventML& inv : some) inv.prime(), rows.push_back(&inv);
    for (int i = 0; i < products; ++i) {
        InventML& inv = some[static_cast<std::size_t>(i % 1000)];
        inv.codpro = codeOf(i);
        inv.descrip1 = "Producto " + std::to_string(i);
        inv.codigo = "9999";
        // Prices run from 10 to 99 and begin again: product 89 costs 99, product 90 costs 10.
        inv.precio1 = 10 + i % 90;
        inv.costopro = 5;
        inv.existencia = 1000000;
        inv.imppor = 16;
        // A batch is stored when its last record is filled, the final one at 99,999. products must
        // stay a multiple of 1000, or the remainder would be left out.
        if (i % 1000 == 999) qv::insert(rows);
    }
}

SaleRules rules() {
    SaleRules rules;
    rules.iva[0] = 16;
    rules.date = qv::Date::today();
    rules.user = "CAJA";
    rules.usesRegister = true;
    return rules;
}

// Makes a line of two units of a product, which must be stored already. The quantity is set before
// the line is priced and totalled, so whoever changes it later has to total again. Putting the
// line into the draft is left to the caller.
Line typed(Draft& draft, int number) {
    InventML inv;
    inv.codpro = codeOf(number);
    qv::get(inv);
    Line line = draft.newLine();
    line.det.codpro = inv.codpro;
    line.det.descrip1 = inv.descrip1;
    line.det.cantidad = 2;
    priceLine(line.det, inv, 1, draft.rules);
    totalLine(line.det);
    completeLine(line, inv, "", draft.rules);
    return line;
}

// Begins the draft anew for C1, puts all lines at once and pays. 37 has no factor in common with
// 50 or 100,000, so the products of a document differ as long as it has no more lines than among:
// from 0 among 50 they are 0, 37, 24, 11 and so on.
void write(Draft& draft, int lines, int from, int among = products) {
    draft.begin();
    draft.pro.tipreg = 1;
    draft.pro.codigo = "C1";
    qv::get(draft.pro);
    takeCustomer(draft, CustomerSource::code, UserChoices());
    draft.cpd.codalent = "01";
    std::vector<Line> all;
    for (int i = 0; i < lines; ++i) all.push_back(typed(draft, (from + i * 37) % among));
    draft.put(std::move(all));
    Payment(draft).payAll();
}

// A single run, because each save needs a document written for it.
double save(Draft& draft) {
    return bench::milliseconds(
        [&] {
            if (const SavedSale sale = saveSale(draft); !sale) throw std::runtime_error(sale.refused);
        },
        1);
}

/** Four tills that sell the same 50 products; answers the longest wait. */
double tills(const std::function<std::unique_ptr<qv::Connection>()>& connect) {
    std::vector<std::thread> all;
    std::atomic<double> longest = 0;
    for (int till = 0; till < 4; ++till)
        all.emplace_back([&, till] {
            const Station station(connect());
            Draft draft(SaleKind::invoice, rules());
            for (int i = 0; i < 25; ++i) {
                // The tills start at different products of the 50, so their documents overlap in
                // different orders: in round 3 till 0 starts at 21 and till 1 at 24.
                write(draft, 20, i * 7 + till * 3, 50);
                const double took = save(draft);
                // Raises longest without a lock. If it was 8, took is 12 and another till has just
                // set 10, the exchange fails and puts 10 into known; 12 is still more, so it tries
                // again. It stops once took is stored or no longer greater.
                for (double known = longest; took > known && !longest.compare_exchange_weak(known, took);) continue;
            }
        });
    for (std::thread& till : all) till.join();
    return longest;
}

void measureAcrossNetwork(const tests::Database& database) {
    bench::Network network(database.server());
    const Station station(network.open());
    Draft draft(SaleKind::invoice, rules());
    int from = 0;
    // from moves on by 100 each time, so one sale shares no product with the next: 100, 137, 174
    // and then 200, 237, 274.
    network.report("20 lines saved", [&] { write(draft, 20, from += 100); }, [&] { save(draft); }, "15", "95");
    const auto payByCards = [&] {
        write(draft, 20, from += 100);
        // payAll has covered the whole amount. 20 leave montoefe and come back as 10 and 10 in two
        // other fields, so the sum stays the same.
        draft.cpd.montoefe -= 20;
        draft.cpd.montotar = draft.cpd.montoinstru1 = 10;
        draft.cpd.codtar = "VISA", draft.cpd.codtarinstru1 = "CUPON";
    };
    network.report("  paid in three ways", payByCards, [&] { save(draft); }, "15");
    network.setDelayed(true);
    bench::figure("4 tills without pauses at 5 ms a trip, slowest save", tills([&] { return network.open(); }), "ms",
                  "300");
}

void createTables() {
    qv::inTransaction([] {
        for (const qv::Table* table : qv::allTables())
            if (table->place == qv::Place::business) qv::createTable(*qv::stores().business, *table);
    });
}

void measure(const tests::Database& database, const std::string& name) {
    const Station station(database.open());
    createTables();
    fillShop();
    Draft draft(SaleKind::invoice, rules());
    bench::Recorder recorder(*qv::stores().business);
    // SQLite forgets what an undone transaction has changed. So that the sale has no advantage over its bare statements, it
    // forgets everything each time, and both are stored after a document of their products was typed.
    const auto type = [&](int count, int from) {
        if (!database.file().empty()) qv::stores().business->execute("PRAGMA shrink_memory");
        write(draft, count, from);
    };
    std::vector<double> lines, saves, bare;
    for (int i = 0; i < 40; ++i) {
        type(19, i * 100);
        // The twentieth line, with the product that write would have given it: 19 * 37 = 703 past
        // the start. The other 19 are in the draft already, so the timed put stores this one
        // alone.
        Line last = typed(draft, i * 100 + 19 * 37);
        lines.push_back(bench::milliseconds([&] { draft.put(last); }, 1));
        Payment(draft).payAll();
        saves.push_back(save(draft));
        type(20, i * 100 + 50);  // other products: the first sale of one in its month adds a row
        // This save is undone, so the replay below is the first to store a sale of these products,
        // just as the timed save was for its own.
        recorder.record([&] { save(draft); });
        type(20, i * 100 + 50);
        bare.push_back(bench::milliseconds([&] { recorder.replay(); }, 1));
    }
    bench::figure("a line stored, " + name, bench::median(lines), "ms", "50");
    bench::figure("20-line invoice saved, " + name, bench::median(saves), "ms", "50");
    // A ratio, not a time: 30 ms against 20 ms gives 1.5.
    bench::figure("  times as long as its bare statements", bench::median(saves) / bench::median(bare), "",
                  database.file().empty() ? "1.5" : "1.1");

    Draft quote(SaleKind::quote, rules());
    write(quote, 200, 0);
    CpdocuML source;
    source.control = saveSale(quote).control;
    qv::get(source);
    bench::figure("200 lines copied, " + name,
                  bench::milliseconds(
                      [&] {
                          // Each of the three runs starts from an empty draft, so the copies do
                          // not pile up.
                          draft.begin();
                          copyDocument(draft, source, Source::quote, true);
                      },
                      3),
                  "ms", "500");
    draft.discard();
    bench::figure("4 tills saving at once, longest, " + name, tills([&] { return database.open(); }), "ms", "200");
    // Only a database on a server can be reached across the network; one with a file is SQLite's.
    if (database.file().empty()) measureAcrossNetwork(database);
}

const bench::Part part("sales", [] {
    glo->prime();
    dct->prime();
    measure(tests::Database(bench::durableServer(qv::Dialect::mariadb)), "MariaDB");
    measure(tests::Database(qv::Dialect::sqlite), "SQLite");
});

// Returns

/** An invoice of so many lines, of which 10.00 are still owed. */
CpdocuML sellOnCredit(int lines, int from) {
    Draft draft(SaleKind::invoice, rules());
    write(draft, lines, from);
    // write has paid everything, so the amount is lowered by 10 in both fields.
    draft.cpd.montoefe = draft.cpd.montopag = draft.cpd.montotot - 10;
    CpdocuML invoice;
    invoice.control = saveSale(draft).control;
    if (!qv::get(invoice)) throw std::runtime_error("The invoice was not saved.");
    return invoice;
}

/** All of an invoice of 20 lines comes back: the balance falls, money is paid out and an advance remains. */
struct WholeReturn {
    // Replaces just the SaleSwitches part of the rules and leaves the rest as rules() set it.
    WholeReturn() { static_cast<SaleSwitches&>(draft.rules) = switchesOf(SaleVariant::returns); }
    void prepare() {
        // Each run sells a new invoice with other products, so nothing of it has come back before.
        if (back.open(sellOnCredit(20, from += 1000)).refused()) throw std::runtime_error("Nothing can come back.");
        back.returnEverything();
        draft.cpd.coddev = "MD";
        back.proposeRefund();
        back.payOut(50);
    }
    // draft has to stand before back, which is built from it.
    Draft draft{SaleKind::returned, rules()};
    GoodsReturn back{draft};
    int from = 0;
};

void measureReturnWindow() {
    const CpdocuML invoice = sellOnCredit(200, 0);
    // The window works with the session's stores, so they are lent the thread's own while it is
    // played.
    qv::Session::current().stores = qv::stores();
    std::vector<double> times;
    ui::play([] { window::DevolucionCompras_Form(1, 0); },
             [&](ui::User& u) {
                 const auto show = [&] {
                     u.type("\n");
                     u.shot("");
                 };
                 for (int run = 0; run < 5; ++run) {
                     u.type(invoice.numref.str());
                     times.push_back(bench::milliseconds(show, 1));
                     // A search that shows too little ends the measure instead of giving a good
                     // time.
                     if (u.rows() != 200) throw std::runtime_error("The invoice is not shown.");
                     u.click("Nueva");
                 }
                 u.press(ui::key::Esc);
             });
    qv::Session::current().stores = {};
    bench::figure("an invoice of 200 lines found and shown", bench::median(times), "ms", "100");
}

const bench::Part returns("returns", [] {
    glo->prime();
    dct->prime();
    dct->accclientes = dct->accfac = dct->actdevventas = true;
    const tests::Database database(bench::durableServer(qv::Dialect::mariadb));
    const Station station(database.open(qv::Access::upgrade));
    createTables();
    fillShop();
    // The server makes these rows itself. They all belong to C1, the customer of the returns, and
    // their controls start at 1,000,001.
    qv::stores().business->execute(
        "INSERT INTO DCHEADER (CONTROL,CONTROLDOC,TIPREG,CODIGO,TIPTRAN,NUMREF) "
        "SELECT 1000000+seq,1000000+seq,1,'C1','FAC',1000000+seq FROM seq_1_to_500000");
    measureReturnWindow();
    WholeReturn whole;
    std::vector<double> saves;
    for (int run = 0; run < 11; ++run) {
        whole.prepare();
        saves.push_back(save(whole.draft));
    }
    bench::figure("a return of 20 lines saved, among 500,000 documents", bench::median(saves), "ms", "25");
    bench::Network network(database.server());
    // Covers station from here on, so the same draft is now prepared and saved across the network.
    const Station across(network.open());
    network.report("a return of 20 lines saved", [&] { whole.prepare(); }, [&] { save(whole.draft); });
});

// Serials

/** Delivers two kinds of phones, 20 of each, and answers the delivery note. */
CpdocuML deliverPhones() {
    Draft note(SaleKind::deliveryNote, rules());
    // Without lines this only begins the note and sets its customer; the phones are yet to be
    // made.
    write(note, 0, 0);
    std::vector<Line> lines;
    SerialsAt serials;
    for (int number : {1, 2}) {
        InventML phone;
        phone.prime();
        phone.codpro = codeOf(number);
        phone.descrip1 = "Teléfono";
        phone.codigo = "9999";
        phone.precio1 = 100, phone.costopro = 50;
        phone.existencia = 20;
        phone.usaserial = true;
        // typed() reads the product back, so it has to be stored first.
        qv::insert(phone);
        Line& line = lines.emplace_back(typed(note, number));
        line.det.cantidad = 20;
        // typed() made the total for two units.
        totalLine(line.det);
        line.det.tipodet = plain;
        for (int i = 0; i < 20; ++i) {
            // SN1000 to SN1019 for the first phone and SN2000 to SN2019 for the second: as many as
            // the quantity, and none twice.
            line.serials.push_back("SN" + std::to_string(number * 1000 + i));
            serials.push_back({phone.codpro.str(), "01", line.serials.back()});
        }
    }
    // The serials go into stock before the note that delivers them is saved.
    if (!putIntoStock(serials).empty()) throw std::runtime_error("The serials are there already.");
    note.put(std::move(lines));
    Payment(note).payAll();
    CpdocuML saved;
    saved.control = saveSale(note).control;
    if (!qv::get(saved)) throw std::runtime_error("The delivery note was not saved.");
    return saved;
}

const bench::Part serials("serials", [] {
    glo->prime();
    dct->prime();
    const tests::Database database(bench::durableServer(qv::Dialect::mariadb));
    const Station station(database.open(qv::Access::upgrade));
    createTables();
    addCustomer();
    const CpdocuML note = deliverPhones();
    bench::Network network(database.server());
    const Station across(network.open());
    Draft invoice(SaleKind::invoice, rules());
    // The invoice is begun anew for each run and never saved, so the note stays as it was for the
    // next run and for the return below.
    network.report(
        "a delivery note of 40 serials invoiced", [&] { invoice.begin(); },
        [&] { copyDocument(invoice, note, Source::deliveryNote, false); });
    // Looks at the second phone's line, which also shows that both lines arrived; at() throws if
    // there is no second.
    if (invoice.lines().at(1).serials.size() != 20) throw std::runtime_error("The serials were not copied.");
    invoice.discard();
    Draft draft(SaleKind::noteReturned, rules());
    GoodsReturn back(draft);
    network.report("  or brought back", {}, [&] {
        if (back.open(note).refused()) throw std::runtime_error("Nothing can come back.");
        back.returnEverything();
    });
});

}  // namespace
