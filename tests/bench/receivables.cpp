/*
 * Times the receivables work of a shop with 100,000 customers and a million documents. The part
 * registered at the end fills one MariaDB database, which the measures then share through the
 * session's business store. The windows are played first, because the later measures store
 * receipts, bills and sales that change what fillShop wrote. receiptOf and store serve the plain
 * saving, the network and the stations alike. A refused save throws, so it cannot pass for a fast
 * one.
 */
#include <algorithm>
#include <thread>
#include <tuple>
#include <utility>
#include <vector>

#include "data/company/first_rows.h"
#include "data/company/session.h"
#include "receivables/rules/bills.h"
#include "receivables/windows/procedures.h"
#include "runtime/session.h"
#include "runtime/store/records.h"
#include "runtime/store/schema.h"
#include "runtime/store/sql.h"
#include "runtime/testing/scripted_user.h"
#include "sales/core/customer.h"
#include "sales/core/payment.h"
#include "sales/core/saving.h"
#include "tests/bench/bench.h"
#include "tests/bench/network.h"
#include "tests/support/mariadb.h"

using namespace shop;
using namespace shop::receivables;

namespace {

/** "C1" has 200 open invoices and "C2" 20,000 documents. One in twenty of all the others is open. */
void fillShop(qv::Connection& connection) {
    qv::inTransaction([&] {
        for (const qv::Table* table : qv::allTables())
            if (table->place == qv::Place::business) qv::createTable(connection, *table);
    });
    firstRows();
    // seq_1_to_100000 is a table of MariaDB's Sequence engine, so the server makes the rows
    // itself: customers C1 to C100000.
    connection.execute(
        "INSERT INTO " + qv::sql::name(ProCliML::description()) +
        R"( ("TIPREG","CODIGO","NOMBRE","PERCREDITO","PREFIJO_MOVIL","NUMERO_MOVIL","ANTICIPOS"))"
        " SELECT 1,CONCAT('C',seq),CONCAT('Cliente de prueba ',seq),1,'414',5000000+seq,0 FROM seq_1_to_100000");
    const std::string day = std::to_string(qv::Date::today().day);
    // Twenty statements of 50,000 rows each, from seq_1_to_50000 to seq_950001_to_1000000. Of the
    // documents of C2, 1000 are open. After 20,200 ten numbers in a row share a customer: 20,220
    // to 20,229 give 3 + 2022, which is C2025, and of these just 20,220 is a multiple of 20 and
    // still has its 1000 to pay.
    for (int from = 1; from <= 1000000; from += 50000)
        connection.execute(
            "INSERT INTO " + qv::sql::name(CpdocuML::description()) +
            R"( ("CONTROL","CONTROLDOC","TIPREG","CODIGO","TIPTRAN","NUMREF","DESCRIP1","FECEMIS","FECVENC","BASEIMPONIBLEIVA","PORIMP","MONTOIMP","MONTOTOT","MONTOSAL"))"
            " SELECT 1000000+seq,1000000+seq,1,CONCAT('C',IF(seq<=200,1,IF(seq<=20200,2,3+(seq DIV 10)%99998))),'FAC',"
            "LPAD(seq,7,'0'),CONCAT('Factura ',seq)," +
            day + "-200," + day + "-seq%180,800,25,200,1000,IF(seq<=200 OR seq%20=0,1000,0) FROM seq_" +
            std::to_string(from) + "_to_" + std::to_string(from + 49999));
    // The product that sell() puts on its invoices.
    InventML inv;
    inv.prime();
    inv.codpro = "P";
    inv.codigo = "9999";
    inv.precio1 = 10;
    qv::insert(inv);
}

// Pays 10 on each of the customer's first open items. resize cuts the list down, so the customer
// needs at least that many, or blank items would be added; 0 leaves none, as for an advance. The
// amounts go in before total() is asked, because montoefe takes the whole of it.
Receipt receiptOf(const std::string& customer, std::size_t documents) {
    Receipt receipt;
    receipt.customer = customer;
    receipt.documents = openItemsOf(customer);
    receipt.documents.resize(documents);
    for (OpenItem& item : receipt.documents) item.montopag = 10;
    receipt.terms = {"01", "Abono", qv::Date::today(), {}};
    receipt.split.montoefe = receipt.total();
    return receipt;
}

// The same receipt is stored many times over, each time with a SaveAttempt of its own.
void store(const Receipt& receipt) {
    SaveAttempt attempt;
    if (const Saved saved = saveReceipt(receipt, attempt); !saved) throw std::runtime_error(saved.refused);
}

// Saves an invoice for one unit of P at 10. The key fields are set before qv::get reads the
// customer, and the line is totalled before the draft takes it.
void sell(const std::string& customer) {
    sales::SaleRules rules;
    rules.date = qv::Date::today();
    rules.user = "CAJA";
    rules.usesRegister = true;
    sales::Draft draft(sales::SaleKind::invoice, rules);
    draft.pro.tipreg = 1;
    draft.pro.codigo = customer;
    qv::get(draft.pro);
    takeCustomer(draft, sales::CustomerSource::code, sales::UserChoices());
    draft.cpd.codalent = "01";
    Line line = draft.newLine();
    line.det.codpro = "P";
    line.det.cantidad = 1;
    line.det.precosuni = 10;
    sales::totalLine(line.det);
    draft.put(line);
    const sales::Payment payment(draft);
    if (const sales::SavedSale sale = saveSale(draft); !sale) throw std::runtime_error(sale.refused);
}

void measureSaving() {
    Receipt advance = receiptOf("C1", 0), single = receiptOf("C1", 1);
    advance.mode = Receipt::advance;
    advance.advanceTaken = advance.split.montoefe = 1000;
    // Stored first, so that C1 has an advance of 1000 before the receipt that is to draw on one.
    store(advance);
    single.deductions = {2, 1, 10, 10, "SERV", {1, 10, 75, true, {}}, {}};
    // receiptOf set montoefe to the total when there were no deductions yet, so it has to be set
    // again.
    single.split.montoefe = 6;
    bench::figure("receipt with advance, withholdings and register", bench::milliseconds([&] { store(single); }), "ms",
                  "15");
    // C1 began with exactly 200 open invoices, so resize has nothing to cut off here.
    const Receipt all = receiptOf("C1", 200);
    bench::figure("receipt for 200 documents", bench::milliseconds([&] { store(all); }), "ms", "150");
    const qv::Date today = qv::Date::today();
    const sales::Financing plan{"Cuotas", today, 30, "01", sales::planOfBills(6000, 60, today, 30)};
    const auto issue = [&] {
        SaveAttempt attempt;
        if (!issueBills("C3", plan, attempt)) throw std::runtime_error("The bills were not saved.");
    };
    bench::figure("60 bills", bench::milliseconds(issue), "ms", "50");
}

/** The shop's server is across its Wi-Fi. */
void measureTrips(const tests::Database& database) {
    // Read over the usual connection, so that the one across the network carries just the saving.
    const Receipt receipt = receiptOf("C1", 1);
    bench::Network network(database.server());
    const std::unique_ptr<qv::Connection> slow = network.open();
    // The saving finds its connection through the session, so slow takes that place. The usual one
    // has to be back before slow is destroyed at the end of the function.
    qv::Connection* const usual = std::exchange(qv::Session::current().stores.business, slow.get());
    network.report("receipt saved", {}, [&] { store(receipt); }, "12");
    qv::Session::current().stores.business = usual;
}

/** Two stations collect from a customer while two others sell to him. */
void measureStations(const tests::Database& database) {
    const Receipt receipt = receiptOf("C2", 1);
    // One element for each save, made beforehand. Station 1 writes 1, 5, 9 and so on up to 97, so
    // no two threads touch the same element and no lock is needed.
    std::vector<double> times(100);
    std::vector<std::thread> all;
    for (std::size_t station = 0; station < 4; ++station)
        all.emplace_back([&, station] {
            const std::unique_ptr<qv::Connection> connection = database.open();
            qv::Stores own;
            own.business = connection.get();
            // The thread now points to own and connection. Both end with this lambda, so the
            // pointer is taken away again as its last step.
            qv::useStores(&own);
            for (std::size_t i = station; i < times.size(); i += 4)
                times[i] = bench::milliseconds(
                    [&] {
                        if (station % 2)
                            sell("C2");
                        else
                            store(receipt);
                    },
                    1);
            qv::useStores(nullptr);
        });
    // The times may be read only when the threads that write them have ended.
    for (std::thread& station : all) station.join();
    bench::figure("4 stations collecting and selling, longest", std::ranges::max(times), "ms", "100");
    bench::figure("  the median", bench::median(times), "ms");
}

/** Prints the median of some runs, and the first one, which finds nothing in the server's memory. */
void step(const std::string& name, const char* target, const std::function<void()>& work,
          const std::function<void()>& back) {
    std::vector<double> times;
    for (int run = 0; run < 5; ++run) {
        // One run at a time, so that back() can restore the window between two runs without being
        // timed.
        times.push_back(bench::milliseconds(work, 1));
        back();
    }
    bench::figure(name, bench::median(times), "ms", target);
    bench::figure("  the first time", times.front(), "ms");
}

void measureAccount() {
    const auto openAndClose = [] { ui::play(CuentasPorCobrar, [](ui::User& u) { u.press(ui::key::Esc); }); };
    bench::figure("window opened and closed", bench::milliseconds(openAndClose), "ms", "30");
    ui::play(CuentasPorCobrar, [](ui::User& u) {
        const auto escape = [&] { u.press(ui::key::Esc); };
        const auto enter = [&] { u.type("\n"); };
        for (const auto& [code, documents, target] : {std::tuple("C2", "20,000", "150"), {"C1", "200", "20"}}) {
            u.type(code);
            step("customer with " + std::string(documents) + " documents loaded", target, enter, [&, typed = code] {
                escape();
                u.type(typed);
            });
            // step ends with the code typed but not entered, so the customer is loaded and left
            // once more before the next code.
            enter();
            escape();
        }
        u.type("C1\n");
        const auto openPayments = [&] { u.press(ui::key::Alt + 'P'); };
        step("tab changed", "20", openPayments, escape);
        openPayments();
        step("amount form opened", "", enter, escape);
        // A mark takes three Enters from here. Two are typed ahead, only the third is timed, and
        // the way back types the next two.
        u.type("\n\n");
        step("document marked", "20", enter, [&] { u.type("\n\n"); });
        // Completes the mark that step left two Enters under way, before the window is closed.
        enter();
        u.click("Salir");
    });
}

void measureScheduler() {
    std::vector<double> times;
    // Each run opens the window anew, so that Aceptar has to fill it from nothing.
    for (int run = 0; run < 3; ++run)
        ui::play(Programador_de_Cobros, [&](ui::User& u) {
            u.type(" ");
            times.push_back(bench::milliseconds([&] { u.click("Aceptar"); }, 1));
            u.click("Salir");
        });
    bench::figure("scheduler filled", bench::median(times), "ms", "1000");
    bench::figure("  the first time", times.front(), "ms");
    ui::play(Programador_de_Cobros, [](ui::User& u) {
        u.click("Aceptar");
        bench::figure("its rows", static_cast<double>(u.rows()), "");
        // Reckoned from the fixed size of a row: 50,000 rows of 200 bytes would make 10 MB.
        bench::figure("their size without long texts", static_cast<double>(u.rows()) * sizeof(AgedBalance) / 1e6, "MB",
                      "50");
        bench::figure("a mark with its total", bench::milliseconds([&] { u.type(" "); }), "ms", "20");
        u.click("Salir");
    });
    ui::play(SMS_Clientes_Libre, [](ui::User& u) {
        const auto askToMarkAll = [&] { u.click("Marcar todos"); };
        // The question must stand open before each timed answer, and the way back asks it again.
        // One is therefore left over at the end and gets a No.
        askToMarkAll();
        step("all customers marked", "300", [&] { u.answer("Sí"); }, askToMarkAll);
        u.answer("No");
        u.click("Salir");
    });
}

const bench::Part part("receivables", [] {
    glo->prime();
    dct->prime();
    glo->coduser = "CAJA";
    dct->actpagcxc = dct->actnccxc = dct->actgircxc = dct->actfaccxc = dct->actndcxc = dct->usacaja = true;
    dct->fechaproceso = qv::Date::today();
    // Destroyed in reverse order at the end: the connection, then the database, then the server.
    const tests::MariaDb server(true);
    const tests::Database database(server.settings());
    const std::unique_ptr<qv::Connection> connection = database.open(qv::Access::upgrade);
    qv::Session::current().stores.business = connection.get();
    fillShop(*connection);
    measureAccount();
    measureScheduler();
    measureSaving();
    measureTrips(database);
    measureStations(database);
    // The session must not keep a pointer to the connection, which ends with this part.
    qv::Session::current().stores = {};
});

}  // namespace
