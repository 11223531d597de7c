/*
 * Checks how an unfinished sale is kept in the store while it is typed, and what becomes of it
 * when the program, the connection or the power fails. Lines go into the store as they are put,
 * and a VentasAbiertas row notes the open document; a later draft finds the notes of dead
 * processes, resumes one by its control and saves it. Each save here has a Payment built on the
 * same draft before it. The later tests cover what customers, user settings, company, formulas and
 * repair orders bring into a draft.
 */
#include <filesystem>

#include "data/company/company.h"
#include "data/tables/propro.h"
#include "data/tables/tempultdocumento.h"
#include "data/tables/vehodcd.h"
#include "data/tables/vehodch.h"
#include "data/tables/ventasabiertas.h"
#include "runtime/host/folders.h"
#include "runtime/store/unread_writes.h"
#include "sales/core/copy.h"
#include "sales/core/line_checks.h"
#include "sales/core/sale_start.h"
#include "sales/core/vat.h"
#include "tests/support/interrupted.h"
#include "tests/support/shop.h"

namespace shop::sales {

namespace {

// Tests on this fixture start with product P at 10 a piece and 50 in stock, the figures behind
// most totals and stock levels expected below.
class Drafts : public Shop {
  protected:
    Drafts() { add(product("P", 10, 50)); }
    // Counts rows in the store, not the lines a draft holds in memory, so it still answers after
    // the draft was saved or begun anew.
    static int linesOf(const std::string& control) {
        DetMovML det;
        det.control = control;
        return static_cast<int>(rowsOf(det, DetMovML::keydet01, 1).size());
    }
    /** As if the program had died: its notes name a process that no longer runs. */
    void killWriter() {
        // Takes the first note it finds, so a test should have one open document when it calls
        // this. Without any note, ASSERT_TRUE fails the test but leaves just this function; the
        // test itself goes on.
        VentasAbiertas vab;
        ASSERT_TRUE(qv::first(vab, {}));
        vab.proceso = 0;
        qv::update(vab);
    }
};

}  // namespace

// A second draft takes over all that the first one left, down to a serial with a bar in it. The
// total is (2 + 3) x 10 = 50.00 plus 16 % tax, 58.00.
TEST_P(Drafts, AProgramThatDiedLeavesItsDocument) {
    Draft lost(SaleKind::invoice, rules());
    welcome(lost);
    Line line = typed(lost, "P", 2);
    line.serials = {"S 1", "S|2"};
    line.amp.desapliada3 = "azul";
    lost.put(line);
    lost.put(typed(lost, "P", 3));
    Draft next(SaleKind::invoice, rules());
    EXPECT_TRUE(next.recoverable().empty());  // it still runs
    killWriter();
    ASSERT_EQ(next.recoverable().size(), 1u);
    EXPECT_EQ(next.recoverable()[0].party, "Ana Pérez");
    // Notes count by kind of sale: an invoice left behind is not offered to a quote.
    EXPECT_TRUE(Draft(SaleKind::quote, rules()).recoverable().empty());

    next.resume(next.recoverable()[0].control);
    EXPECT_EQ(next.totals().total().text(), "58.00");
    EXPECT_EQ(next.lines()[0].serials, (std::vector<std::string>{"S 1", "S|2"}));
    EXPECT_EQ(next.lines()[0].amp.desapliada3, "azul");
    EXPECT_EQ(next.cpd.codven, "V1");
    Payment payment(next);
    EXPECT_TRUE(saveSale(next));
    EXPECT_TRUE(next.recoverable().empty());
}

// The note has to be stored before the first line. Here the line's write fails and its row is then
// inserted by hand; if the note came second, that row would lie in the store with nothing pointing
// to its document.
TEST_P(Drafts, AProgramThatDiesAtItsFirstLineHasNotedTheDocument) {
    Draft lost(SaleKind::invoice, rules());
    welcome(lost);
    const Line line = typed(lost, "P", 2);
    tests::Interrupted dies(*business, 1, [] { throw qv::DbError(qv::Fail::other, "Falló."); });
    stores.business = &dies;
    EXPECT_THROW(lost.put(line), qv::DbError);
    // The real connection must be back before the row is inserted by hand, or that write would go
    // through the failing wrapper too.
    stores.business = business;
    qv::insertUnread(line.det);  // the row had reached the server
    killWriter();
    EXPECT_EQ(Draft(SaleKind::invoice, rules()).recoverable().size(), 1u);
}

// The same failure, but the program lives on and the line is not put again. The sale consists of
// what put accepted, so one row remains under the saved control although a second one had reached
// the store.
TEST_P(Drafts, ALineThatWasGivenUpIsNotSoldAlthoughItHadArrived) {
    Draft draft(SaleKind::invoice, rules());
    welcome(draft);
    draft.put(typed(draft, "P", 1));
    const Line line = typed(draft, "P", 2);
    tests::Interrupted fails(*business, 1, [] { throw qv::DbError(qv::Fail::other, "Falló."); });
    stores.business = &fails;
    EXPECT_THROW(draft.put(line), qv::DbError);
    stores.business = business;
    qv::insertUnread(line.det);
    const Payment payment(draft);
    const SavedSale sale = saveSale(draft);
    ASSERT_TRUE(sale) << sale.refused;
    EXPECT_EQ(linesOf(sale.control), 1);
}

// Putting the same line again must cope with the row that is already there. Two rows are right at
// the end: one for the kit K and one for its single component P.
TEST_P(Drafts, AKitIsStoredAgainAlthoughItHadArrived) {
    InventML set = product("K", 30, 0);
    set.procompuesto = true;
    add(std::move(set));
    ProPro part;
    part.codpro = "K", part.codpropro = "P", part.cantidad = 2;
    add(std::move(part));
    Draft draft(SaleKind::invoice, rules());
    welcome(draft);
    const Line line = typed(draft, "K", 1);
    tests::Interrupted fails(*business, 1, tests::failStatement);
    stores.business = &fails;
    EXPECT_THROW(draft.put(line), qv::DbError);
    stores.business = business;
    qv::insertUnread(line.det);
    draft.put(line);
    EXPECT_EQ(linesOf(draft.control()), 2);
}

// Starting a new document deletes the rows of one that was never saved, but forget must leave a
// saved sale alone even if it is called with that sale's control.
TEST_P(Drafts, OnlyUnfinishedDocumentsAreDeleted) {
    Draft draft(SaleKind::invoice, rules());
    welcome(draft);
    draft.put(typed(draft, "P", 1));
    const std::string first = draft.control();
    draft.begin();
    EXPECT_EQ(linesOf(first), 0);

    welcome(draft);
    draft.put(typed(draft, "P", 1));
    const std::string second = draft.control();
    Payment payment(draft);
    ASSERT_TRUE(saveSale(draft));
    draft.begin();
    Draft::forget(second);  // a note that was left behind
    EXPECT_EQ(linesOf(second), 1);
}

// Two sales are saved, then the store is set back by hand: the record of the last saved document
// is removed and both notes return under a dead process. Nothing may be offered for recovery,
// since both documents exist; instead the newer sale is reported and becomes the last saved one
// again. The note of the older sale, coming back alone, must not replace it.
TEST_P(Drafts, APowerCutThatBringsTheNotesOfSalesBackLosesNothing) {
    std::vector<VentasAbiertas> notes;
    std::vector<std::string> sales;
    for (int sale = 0; sale < 2; ++sale) {
        Draft draft(SaleKind::invoice, rules());
        welcome(draft);
        draft.put(typed(draft, "P", 1));
        Payment payment(draft);
        // The note is copied before the save, because saving removes it.
        ASSERT_TRUE(qv::first(notes.emplace_back(), {}));
        sales.push_back(saveSale(draft).control);
    }
    TEMPULTDOCUMENTO last;
    ASSERT_TRUE(qv::first(last, {}));
    qv::remove(last);
    for (VentasAbiertas& vab : notes) {
        vab.proceso = 0;
        qv::insert(vab);
    }
    CpdocuML stored;
    EXPECT_TRUE(Draft(SaleKind::invoice, rules()).recoverable(&stored).empty());
    EXPECT_EQ(stored.control, sales[1]) << "of which the cashier is told";
    EXPECT_EQ(lastSaved(SaleKind::invoice), sales[1]) << "which the cashier prints now";
    EXPECT_EQ(linesOf(sales[0]) + linesOf(sales[1]), 2);

    qv::insert(notes[0]);
    EXPECT_TRUE(Draft(SaleKind::invoice, rules()).recoverable().empty());
    EXPECT_EQ(lastSaved(SaleKind::invoice), sales[1]) << "an older one";
}

// Both drafts hold the same control and are ready to pay before either is saved. The second save
// must answer with the number of the first and sell nothing more: stock goes from 50 to 49, not
// 48.
TEST_P(Drafts, SavedTwiceTheFirstDocumentIsTheAnswer) {
    Draft draft(SaleKind::invoice, rules()), again(SaleKind::invoice, rules());
    welcome(draft);
    draft.put(typed(draft, "P", 1));
    again.resume(draft.control());  // as after an answer that was lost on its way
    Payment payment(draft), second(again);
    const SavedSale sale = saveSale(draft);
    ASSERT_TRUE(sale) << sale.refused;
    EXPECT_EQ(saveSale(again).number, sale.number);
    EXPECT_EQ(stored("P").existencia.text(), "49.000");
    EXPECT_EQ(linesOf(sale.control), 1);
}

// Uses the static helpers of Shop without its fixture, because the test needs a server of its own
// that it can kill. The failed save must keep the line in the draft and use up neither number nor
// stock, so the repeated one still gets 000100 and leaves 50 - 2 = 48.
TEST(DraftsOnAServer, StayWhenItGoesAway) {
    tests::MariaDb server;
    const tests::Database database(server.settings());
    const std::unique_ptr<qv::Connection> connection = database.open();
    qv::Stores stores;
    stores.business = connection.get();
    qv::useStores(&stores);
    Shop::createTables(*connection, qv::Place::business);
    Shop::fill();
    Shop::add(Shop::product("P", 10, 50));
    Draft draft(SaleKind::invoice, Shop::rules());
    Shop::welcome(draft);
    draft.put(Shop::typed(draft, "P", 2));
    Payment payment(draft);
    server.kill();
    const SavedSale refused = saveSale(draft);
    EXPECT_NE(refused.refused.find("Creando factura. Error: "), std::string::npos) << refused.refused;
    EXPECT_EQ(draft.lines().size(), 1u);
    server.start();
    const SavedSale sale = saveSale(draft);
    EXPECT_EQ(sale.number, "000100") << sale.refused;
    EXPECT_EQ(Shop::stored("P").existencia.text(), "48.000");
    // stores is local to this test, so the global pointer to it has to be cleared before it goes
    // out of scope.
    qv::useStores(nullptr);
}

// Saving compares the draft with its stored rows: with one row missing it refuses, and with all
// there it writes the final state into them. The reduced rate of 8 % lives in memory until then. A
// second open draft shows that the rows of other documents stay as they were.
TEST_P(Drafts, ASaleIsStoredAsItIsInTheEnd) {
    Draft sale(SaleKind::invoice, rules()), other(SaleKind::invoice, rules());
    // Hides the helper of the same name in Shop. It copies the line's row and reads it again by
    // its key, so the result is what the store holds.
    const auto stored = [](const Draft& draft, std::size_t line) {
        DetMovML det = draft.lines()[line].det;
        EXPECT_TRUE(qv::get(det));
        return det;
    };
    for (Draft* draft : {&sale, &other}) {
        welcome(*draft);
        draft->put({typed(*draft, "P", 1), typed(*draft, "P", 2)});
    }
    DetMovML lost = stored(sale, 1);
    const DetMovML untouched = stored(other, 0);
    qv::remove(lost);
    Payment payment(sale);
    EXPECT_NE(saveSale(sale).refused.find("Faltan renglones"), std::string::npos);
    qv::insert(lost);

    sale.rules.reducedVat = true;  // in memory until the sale is saved
    sale.rules.reducedUpTo[0] = 100;
    ReducedVat reduced(sale);
    reduced.apply();
    // A new Payment, since the tax and with it the amount due have changed after the first one was
    // built.
    Payment(sale).payAll();
    // Copied before the save, which empties the draft's lines; the copy then supplies the key to
    // read the stored row.
    const DetMovML before = sale.lines()[0].det;
    const SavedSale saved = saveSale(sale);
    ASSERT_TRUE(saved) << saved.refused;
    DetMovML det = before;
    ASSERT_TRUE(qv::get(det));
    EXPECT_EQ(det.imppor.text(), before.imppor.text());
    EXPECT_EQ(det.imppor.text(), "8.00");
    EXPECT_EQ(det.codigo, sale.cpd.codigo);
    EXPECT_EQ(det.tiptran, "FAC");
    EXPECT_EQ(stored(other, 0).codigo, untouched.codigo);
}

// A line put with a fechora that is already in the draft replaces that line instead of adding one:
// 10 + 20 becomes 10 + 50 = 60.00. Removal goes by the same stamp and leaves 50.00 and one stored
// row.
TEST_P(Drafts, ALineChangesByItsStamp) {
    Draft draft(SaleKind::quote, rules());
    welcome(draft);
    draft.put(typed(draft, "P", 1));
    draft.put(typed(draft, "P", 2));
    Line second = draft.lines()[1];
    second.det.cantidad = 5;
    totalLine(second.det);
    draft.put(second);
    EXPECT_EQ(draft.totals().gross.text(), "60.00");
    draft.remove(draft.lines()[0].det.fechora.str());
    EXPECT_EQ(draft.totals().gross.text(), "50.00");
    EXPECT_EQ(linesOf(draft.control()), 1);
}

// The way a customer came into the sale decides what follows. Code and search greet with birthday
// and alert; the fixed customer alone keeps his seller, as the user wants to choose one each time;
// a proposed customer is taken without asking for data, so his name stays, while elsewhere it is
// left empty to be typed.
TEST_P(Drafts, CustomersBringWhatTheirRoadSays) {
    ProCliML pro;
    pro.prime();
    pro.tipreg = 1;
    pro.codigo = "?";
    pro.nombre = "?Contado";
    pro.rif = "J-9";
    pro.precio = 2;
    // Today's day and month make it a birthday whenever the test runs. 1980 was a leap year, so
    // the date exists on 29 February too.
    pro.fechanac = qv::Date(1980, qv::Date::today().month(), qv::Date::today().dayOfMonth());
    pro.mensafacturar = "Solo contado";
    qv::insert(pro);
    UserChoices user;
    user.sellerEachTime = true;
    const struct {
        CustomerSource road;
        std::string seller;
        bool greets, asks;
    } cases[] = {{CustomerSource::code, "", true, true},     {CustomerSource::search, "", true, true},
                 {CustomerSource::add, "", false, true},     {CustomerSource::insert, "", false, true},
                 {CustomerSource::fixed, "V1", false, true}, {CustomerSource::proposed, "", false, false}};
    for (const auto& c : cases) {
        Draft draft(SaleKind::invoice, rules());
        draft.pro = pro;
        draft.pro.codven = "V1";
        const Greeting greeting = takeCustomer(draft, c.road, user);
        const int road = static_cast<int>(c.road);
        EXPECT_EQ(draft.cpd.codven, c.seller) << road;
        EXPECT_EQ(greeting.birthdays.size(), c.greets ? 1u : 0u) << road;
        EXPECT_EQ(greeting.alert, c.greets ? "Solo contado" : "") << road;
        EXPECT_EQ(greeting.askData, c.asks) << road;
        EXPECT_EQ(draft.cpd.nombre, c.asks ? "" : "?Contado") << road;
        EXPECT_EQ(draft.cpd.rif, "J-9") << road;
        EXPECT_EQ(draft.precio, 2) << road;
    }
    // With level switched off, the user's fixed price 3 goes before the customer's own 2.
    user.level = false;
    user.valprecio = 3;
    Draft draft(SaleKind::invoice, rules());
    draft.pro = pro;
    takeCustomer(draft, CustomerSource::add, user);
    EXPECT_EQ(draft.precio, 3);
}

// A change of customer taxes the lines already in the draft anew. The way back to 11.60 shows that
// an exempt customer does not wipe out the rate for the next one.
TEST_P(Drafts, AnotherCustomerPaysHisOwnTaxes) {
    ProCliML pro;
    pro.prime();
    pro.tipreg = 1;
    pro.codigo = "EXP";
    pro.nombre = "Fuera";
    pro.tipocli = "Exportacion";
    qv::insert(pro);
    Draft draft(SaleKind::invoice, rules());
    welcome(draft);
    draft.put(typed(draft, "P", 1));
    EXPECT_EQ(draft.totals().total().text(), "11.60");
    welcome(draft, "EXP");
    EXPECT_EQ(draft.totals().total().text(), "10.00");
    welcome(draft);
    EXPECT_EQ(draft.totals().total().text(), "11.60");
}

// With all four choices switched off, the fixed values fill the header without a question. A fixed
// seller that does not exist, V9, is an error and is not passed over.
TEST_P(Drafts, WhatTheUserHasFixedIsThereAtOnce) {
    UserChoices user;
    user.customer = user.seller = user.warehouse = user.level = false;
    user.valcliente = "C1";
    user.valvendedor = "V1";
    user.valdeposito = "02";
    user.valprecio = 2;
    Almacen alm;
    alm.codigo = "02";
    qv::insert(alm);
    Draft draft(SaleKind::invoice, rules());
    newDocument(draft, SaleStart(user));
    EXPECT_EQ(draft.cpd.nombre.str() + draft.cpd.codven.str() + draft.cpd.codalent.str(), "Ana PérezV102");
    EXPECT_EQ(draft.precio, 2);
    EXPECT_EQ(numberToCome(draft), 100);
    user.valvendedor = "V9";
    EXPECT_THROW(newDocument(draft, SaleStart(user)), qv::DbError);
}

// The first call takes the company's 12 % and keeps it for the station, so the later change to 13
// does not reach it. The ini file must be gone at the start, or an earlier rate would answer.
TEST_P(Drafts, ANewStationTaxesAtTheCompanysRate) {
    std::filesystem::remove(host::programFolder() / "Quorvis.ini");  // of a test before this one
    ParameML par = company();
    par.imppor = 12;
    par.codpro = "P";
    qv::update(par);
    EXPECT_EQ(SaleRules::now().iva[0].text(), "12.00");
    par.imppor = 13;
    qv::update(par);
    EXPECT_EQ(SaleRules::now().iva[0].text(), "12.00");  // the station's own from then on
    EXPECT_EQ(SaleRules::now().service, "P");
    std::filesystem::remove(host::programFolder() / "Quorvis.ini");
}

// The formula works on the sum of the products: 100 x 10 = 1000, a tenth of it is 100.00, and with
// 16 % on both the total is 1276.00. Missing settings are reported together, and an unknown name
// in the formula is refused.
TEST_P(Drafts, TheAutomaticServiceCostsWhatItsFormulaSays) {
    InventML service = product("S", 0, 0);
    service.tipinv = 1;
    add(std::move(service));
    Draft draft(SaleKind::invoice, rules());
    welcome(draft);
    draft.put(typed(draft, "P", 100));
    const auto refusal = [&] {
        try {
            automaticService(draft);
        } catch (const qv::DbError& error) { return std::string(error.what()); }
        return std::string();
    };
    EXPECT_EQ(refusal(), "No se configuró el servicio a usar.|No se configuró la fórmula a aplicar.");
    draft.rules.service = "S";
    draft.rules.serviceFormula = "MONTOPRODUCTOS * 0.1 + NADA";
    EXPECT_NE(refusal(), "");
    draft.rules.serviceFormula = "MONTOPRODUCTOS * 0.1";
    draft.put(automaticService(draft));
    EXPECT_EQ(draft.lines()[1].det.total.text(), "100.00");
    EXPECT_EQ(draft.totals().automaticServices, 1);
    EXPECT_EQ(draft.totals().total().text(), "1276.00");
}

// The order is found by its nrosiniestro, not by its control. A part without a product is skipped
// with a message, and the other is still copied at the order's cost: 2 x 12 = 24.00, not the 10 of
// the product.
TEST_P(Drafts, ARepairOrderBringsItsParts) {
    VehODCH order;
    order.control = "O1";
    order.nrosiniestro = "SIN-7";
    qv::insert(order);
    for (const auto& [code, cost] : {std::pair("P", 12), std::pair("NADA", 5)}) {
        VehODCD part;
        part.control = "O1";
        part.codpro = code;
        part.cantidad = 2;
        part.costouni = cost;
        qv::insert(part);
    }
    Draft draft(SaleKind::invoice, rules());
    welcome(draft);
    const Copied copied = copyRepairOrder(draft, "SIN-7");
    EXPECT_EQ(copied.lines, 1);
    ASSERT_EQ(copied.messages.size(), 1u);  // the unknown product
    EXPECT_EQ(draft.totals().gross.text(), "24.00");
    EXPECT_EQ(draft.lines().at(0).det.precio2.text(), "9.00");
    EXPECT_THROW(copyRepairOrder(draft, "SIN-8"), qv::DbError);
}

// The balances are powers of two, so each sum shows which documents went into it. The groups end
// at 0, 30, 60, 90 and 120 days: 30 days falls with 1 day (2 + 4 = 6), 31 with 60 (8 + 16 = 24).
// What is not yet overdue, the 1, is left out of 254.00, and the payment of 1000 counts nowhere.
TEST_P(Drafts, BalancesAreSortedByAge) {
    const qv::Date today(2026, 3, 10);
    const std::pair<int, int> documents[] = {{0, 1},   {1, 2},   {30, 4},   {31, 8},
                                             {60, 16}, {90, 32}, {120, 64}, {121, 128}};
    int number = 0;
    const auto owe = [&](const char* kind, int overdue, int balance) {
        CpdocuML cpd;
        cpd.prime();
        cpd.control = "D" + std::to_string(++number);
        cpd.tipreg = 1;
        cpd.codigo = "C1";
        cpd.tiptran = kind;
        cpd.fecvenc = today - overdue;
        cpd.montosal = balance;
        qv::insert(cpd);
    };
    for (const auto& [overdue, balance] : documents) owe("FAC", overdue, balance);
    owe("PAGxFAC", 10, 1000);
    const Balances balances = balancesOf("C1", today);
    std::string all;
    for (const auto& sum : balances.byAge) all += sum.text() + " ";
    EXPECT_EQ(all, "1.00 6.00 24.00 32.00 64.00 128.00 ");
    EXPECT_EQ(balances.overdue.text(), "254.00");
    ASSERT_EQ(balances.documents.size(), 8u);
    EXPECT_EQ(balances.documents.back().age, 5);
}

// Quantities are added up over all lines of a product: 1 + 2 just uses the 3 of A, and one more
// makes it short. A is then named although P ran short earlier, because its lines stand first.
TEST_P(Drafts, TheFirstProductThatRunsShortIsNamed) {
    add(product("A", 1, 3));
    Draft draft(SaleKind::invoice, rules());
    welcome(draft);
    for (const int quantity : {1, 2}) draft.put(typed(draft, "A", quantity));
    EXPECT_EQ(shortProduct(draft), "");
    draft.put(typed(draft, "P", 51));
    EXPECT_EQ(shortProduct(draft), "P");
    draft.put(typed(draft, "A", 1));
    EXPECT_EQ(shortProduct(draft), "A");
}

// Runs the TEST_P cases; without an instantiation their bodies would not be executed. The plain
// TEST on a server does not depend on it.
ON_BOTH_DATABASES(Drafts);

}  // namespace shop::sales
