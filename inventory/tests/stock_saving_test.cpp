/*
 * Exercises the saving of stock documents without windows, on both databases. Tests build a
 * document with write() and pass it to saveStockDocument(), or do both through record(), then
 * compare stock, serials, headers and monthly history with hand-computed values. Other tests break
 * a save half way, cut the connection, or resume a document under its key, and check that the
 * goods moved once or not at all. In the expected holdings the part before the bar is warehouse 01
 * and the part after it is 02.
 */
#include "data/documents/line_store.h"
#include "data/tables/hispro.h"
#include "data/tables/serialesabiertos.h"
#include "inventory/rules/product_store.h"
#include "inventory/tests/stock_fixture.h"
#include "tests/support/flaky.h"
#include "tests/support/interrupted.h"

using qv::Number;

namespace shop::inventory {

namespace {

struct StockSavingOn : StockOn {};
ON_BOTH_DATABASES(StockSavingOn);

bool says(const std::string& text, const std::string& part) { return text.find(part) != std::string::npos; }

}  // namespace

// Product A starts with 10 in warehouse 01. The charge adds 7 and takes back 2, giving 15; the
// transfer moves 4, leaving 11 and 4; the discharge of 5 from 02 ends at -1, so a discharge may
// leave a negative stock. The serial typed as t1 finds T1. S is a service, and its holdings stay
// at zero.
TEST_P(StockSavingOn, GoodsComeInMoveAndGoOut) {
    const SavedStock charge =
        record(stockKind::charge(), "01", {{"A", 7}, {"TV", 3, {"T1", "T2", "T3"}}, {"A", -2}, {"S", 1}});
    // Joining the refusal to the number makes a failed save print its reason in the test output.
    ASSERT_EQ(charge.refused + charge.number, "000998");
    EXPECT_EQ(record(stockKind::transfer(), "01>02", {{"A", 4}, {"TV", 2, {"t1", "T3"}}}).number, "000030");
    EXPECT_EQ(record(stockKind::discharge(), "02", {{"A", 5}, {"TV", 1, {"T1"}}, {"S", 9}}).number, "000020");
    EXPECT_EQ(holdings("A") + ", " + holdings("TV") + ", " + holdings("S"), "11|-1, 1 T2|1 T3, 0|0");

    std::string headers;
    for (const CpdocuML& cpd : all<CpdocuML>()) {
        headers += cpd.tiptran + " " + cpd.codalent + ">" + cpd.codalrec + " " + Number(cpd.montotot).plain() + "; ";
        EXPECT_EQ(cpd.codigo + cpd.fecemiss, "..........20260310");
        for (const Line& line : lineStore::read(cpd.control.str()))
            EXPECT_EQ(line.det.tiptran + line.det.codalent + line.det.codalrec + line.det.fecemiss + line.det.codigodep,
                      cpd.tiptran + cpd.codalent + cpd.codalrec + "20260310FER");
    }
    // Every unit costs 33.35. The charge counts 7 + 3 - 2 + 1 = 9 units, or 300.15, and the
    // discharge 5 + 1 + 9 = 15 units, or 500.25. A transfer carries no amount. A charge fills only
    // codalrec, a discharge only codalent, and a transfer both.
    EXPECT_EQ(headers, "CAR >01 300.15; TRA 01>02 0; DES 02> 500.25; ");
    // One row for each serial in each movement: 3 charged, 2 transferred and 1 discharged.
    EXPECT_EQ(all<DetSeriales>().size(), 6u);
    for (const DetSeriales& des : all<DetSeriales>())
        EXPECT_TRUE(des.fechacompraventa == dct->fechaproceso && des.codigoprovcli == noParty && !des.numref.empty());
    for (const HisPro& month : all<HisPro>()) {
        if (month.codpro != "A") continue;
        // The month opens with 10, the charges net to 7 - 2 = 5 and the discharges are 5. The
        // transfer of 4 counts in neither column.
        EXPECT_EQ(Number(month.caninvinicial).plain() + " " + Number(month.cancargos).plain() + " " +
                      Number(month.candescargos).plain(),
                  "10 5 5");
    }
    // One row each for A, TV and S, the products that moved.
    EXPECT_EQ(all<HisPro>().size(), 3u);
    EXPECT_TRUE(all<VentasAbiertas>().empty() && all<SerialesAbiertos>().empty());
}

// Saves the same two lines, 3 and 1 of product A, under different kinds and tax settings. The
// total shown before saving must equal the stored montotot, so the screen and the voucher cannot
// differ by a rounding.
TEST_P(StockSavingOn, OnlyADischargeWithItsBoxIsTaxed) {
    const auto amounts = [](const StockKind& kind, bool taxed) {
        StockDocument document(kind);
        document.taxed = taxed;
        write(document, "01", {{"A", 3}, {"A", 1}});
        EXPECT_TRUE(all<DetMovML>().back().tiptran.empty() && !all<DetMovML>().back().fecemis)
            << "no report counts it yet";
        const Money shown = document.total();
        CpdocuML cpd;
        cpd.control = saveStockDocument(document).control;
        EXPECT_TRUE(qv::get(cpd) && cpd.montotot == shown && cpd.montobru == cpd.montosub);
        const DetMovML det = lineStore::read(cpd.control.str()).front().det;
        std::string text;
        for (const Number& amount : {Number(det.imppor), Number(det.total), Number(cpd.montosub), Number(cpd.montoimp)})
            text += amount.plain() + " ";
        return text;
    };
    // The first line is 3 x 33.35 = 100.05, and 12 percent more rounds to 112.06. Both lines
    // together are 133.40 before tax, and the tax of 16.008 rounds to 16.01. The charge ignores
    // the taxed flag and keeps a rate of 0.
    EXPECT_EQ(amounts(stockKind::discharge(), true), "12 112.06 133.4 16.01 ");
    EXPECT_EQ(amounts(stockKind::discharge(), false), "0 100.05 133.4 0 ");
    EXPECT_EQ(amounts(stockKind::charge(), true), "0 100.05 133.4 0 ");

    product("L", "Leche", [](InventML& inv) { inv.exento = true; });  // it still holds a rate
    StockDocument exempt(stockKind::discharge());
    exempt.taxed = true;
    write(exempt, "01", {{"L", 1}});
    EXPECT_EQ(Number(exempt.total()).plain(), "33.35");
    exempt.discard();
}

// The two charges put T1 and T2 in warehouse 01, and T2 and T3 in 02. T2 being in both is what
// later makes its transfer fail at the destination.
TEST_P(StockSavingOn, ARefusalChangesNothingAndNamesItsCause) {
    ASSERT_TRUE(record(stockKind::charge(), "01", {{"TV", 2, {"T1", "T2"}}}));
    ASSERT_TRUE(record(stockKind::charge(), "02", {{"TV", 2, {"T2", "T3"}}}));
    // Puts a valid line of A before the doubtful one, so a save that wrote line by line without
    // undoing would leave a trace. The snapshot is taken after meanwhile(), which keeps the change
    // made by the test itself out of the comparison. The refused document must still have its two
    // lines.
    const auto refused = [&](
                             const StockKind& kind, const char* warehouses, const Item& item, const char* cause,
                             const std::function<void()>& meanwhile = [] {}) {
        StockDocument document(kind);
        write(document, warehouses, {{"A", 1}, item});
        meanwhile();
        const std::string before = tests::contentOf(*this);
        const std::string why = saveStockDocument(document).refused;
        EXPECT_TRUE(says(why, cause)) << why;
        EXPECT_EQ(tests::contentOf(*this), before) << cause;
        EXPECT_EQ(document.lines().size(), 2u);
        document.discard();
    };
    refused(stockKind::charge(), "01", {"TV", 2, {"N", "t1"}}, "t1 del producto TV ya existe en el almacén 01");
    refused(stockKind::transfer(), "01>02", {"TV", 2, {"T1", "X"}}, "X del producto TV ya no está en el almacén 01");
    refused(stockKind::transfer(), "01>02", {"TV", 1, {"T2"}}, "T2 del producto TV ya existe en el almacén 02");
    refused(stockKind::discharge(), "01", {"TV", 1, {"T3"}}, "T3 del producto TV está ahora en el almacén 02");
    refused(stockKind::charge(), "01", {"TV", 2, {"N"}}, "no tiene tantos seriales");
    refused(stockKind::transfer(), "01>06", {"A", 1}, "01 a 05");
    refused(stockKind::transfer(), "01>01", {"A", 1}, "no pueden ser iguales");
    // From here on the callbacks change shared state that later cases inherit: S stays deleted,
    // the charge counter stays at its limit and the right to discharge stays off. Cases that need
    // any of these must come earlier.
    refused(stockKind::charge(), "01", {"S", 1}, "S (Flete) del renglón 2 ya no existe",
            [&] { connection->execute("DELETE FROM \"IVPROSER\" WHERE \"CODPRO\"='S'"); });
    refused(stockKind::charge(), "01", {"A", 1}, "Se ha excedido el contador de cargos.",
            [] { setCounter(&ParameML::nroinicar, 999999); });
    refused(stockKind::discharge(), "01", {"A", 1}, "no esta autorizado", [] { dct->traninvdes = false; });
    // Only the two opening charges have left lines, since each refused document was discarded.
    EXPECT_EQ(all<DetMovML>().size(), 2u);

    dct->traninvdes = true;
    // X is in no warehouse, so the discharge goes through with a note. T3 above was refused
    // because it is held in another warehouse.
    const SavedStock gone = record(stockKind::discharge(), "01", {{"TV", 1, {"X"}}});
    ASSERT_TRUE(gone);
    EXPECT_EQ(gone.notes, std::vector<std::string>{"El serial X del producto TV ya no estaba en el almacén 01."});
}

// The callback turns a refusal into a DbError, so that expectAllOrNothing can tell a failed save
// from a finished one. In the end 3 of the 10 pieces and both serials have moved exactly once.
TEST_P(StockSavingOn, ATransferThatFailsOrIsKilledLeavesNothing) {
    ASSERT_TRUE(record(stockKind::charge(), "01", {{"TV", 2, {"T1", "T2"}}}));
    StockDocument document(stockKind::transfer());
    write(document, "01>02", {{"A", 3}, {"TV", 2, {"T1", "T2"}}});
    tests::expectAllOrNothing(*this, [&] {
        const SavedStock saved = saveStockDocument(document);
        if (saved) return;
        EXPECT_TRUE(says(saved.refused, "Creando traslado. Error: ")) << saved.refused;
        throw qv::DbError(qv::Fail::other, saved.refused);
    });
    EXPECT_EQ(holdings("A") + ", " + holdings("TV"), "7|3, 0|2 T1 T2");
}

// The charge must come first, because the discharge takes out T1, which the charge brought in. A
// goes from 10 to 13 and back to 10, and T2 is the serial that remains.
TEST_P(StockSavingOn, AChargeOrDischargeThatFailsOrIsKilledLeavesNothing) {
    const auto saveWhole = [this](const StockKind& kind, const Item& withSerials) {
        StockDocument document(kind);
        write(document, "01", {{"A", 3}, withSerials});
        const auto save = [&] {
            if (const SavedStock saved = saveStockDocument(document); !saved)
                throw qv::DbError(qv::Fail::other, saved.refused);
        };
        tests::expectAllOrNothing(*this, save, tests::cancelStatement);  // the statistics pass over lesser failures
    };
    saveWhole(stockKind::charge(), {"TV", 2, {"T1", "T2"}});
    saveWhole(stockKind::discharge(), {"TV", 1, {"T1"}});
    EXPECT_EQ(holdings("A") + ", " + holdings("TV"), "10|0, 1 T2|0");
}

// The commit reaches the database but its answer is lost, so the first save reports failure
// although the goods are in. Saving the same document again must find the stored one and return
// its number: 10 + 3 gives 13, not 16.
TEST_P(StockSavingOn, AConnectionLostAtTheCommitChargesOnce) {
    StockDocument document(stockKind::charge());
    write(document, "01", {{"A", 3}, {"TV", 1, {"T1"}}});
    tests::Flaky line(*connection);
    // A reference to the session's own pointer, so assigning to it redirects the business
    // connection. It has to be set back before the test ends, because the wrapper is a local
    // object.
    qv::Connection*& business = qv::Session::current().stores.business;
    business = &line;
    line.cutAfterCommit = true;
    EXPECT_FALSE(saveStockDocument(document));
    business = connection.get();
    EXPECT_THROW(document.discard(), qv::DbError) << "the stored document must keep its lines";
    EXPECT_EQ(saveStockDocument(document).number, "000998");
    EXPECT_EQ(holdings("A") + ", " + holdings("TV"), "13|0, 1 T1|0");
}

// Both documents share one control, taken over by resume(). The second save returns the number
// already given and adds nothing.
TEST_P(StockSavingOn, OneKeySavedTwiceIsOneDocument) {
    StockDocument first(stockKind::charge()), again(stockKind::charge());
    write(first, "01", {{"A", 3}});
    again.resume(first.control());  // as a program that never heard the answer
    EXPECT_EQ(saveStockDocument(first).number, "000998");
    EXPECT_EQ(saveStockDocument(again).number, "000998");
    EXPECT_EQ(holdings("A"), "13|0");
}

// Edits an open transfer in several ways before its program is declared dead, then resumes it from
// what was stored. The 3000 serials must return complete and in order, the removed line must stay
// away, and the changed line must hold NUEVO instead of VIEJO.
TEST_P(StockSavingOn, ThousandsOfSerialsSurviveTheirProgram) {
    StockDocument lost(stockKind::transfer());
    const std::vector<std::string> many = *GENSERIAL("SERIE-LARGA-000000001", 3000);
    write(lost, "01>02", {{"TV", 3000, many}, {"TV", 1, {"BORRADO"}}, {"TV", 1, {"VIEJO"}}});
    Line changed = lost.lines()[2];
    changed.serials = {"NUEVO"};
    lost.put(changed);
    // The second line is removed by its fechora, the value that identifies a line here.
    lost.remove(std::string(lost.lines()[1].det.fechora.str()));
    lost.destination = "03";
    lost.headerChanged();
    killWriters();

    StockDocument next(stockKind::transfer());
    ASSERT_EQ(next.recoverable().size(), 1u);
    next.resume(next.recoverable().front().control);
    ASSERT_EQ(next.lines().size(), 2u);
    EXPECT_EQ(next.lines()[0].serials, many);
    EXPECT_EQ(next.lines()[1].serials, std::vector<std::string>{"NUEVO"});
    // Reads 01 as the source, 03 as the new destination, 03 again on the line, then the name. A
    // header change must therefore show in lines that were written before it.
    EXPECT_EQ(next.warehouse + next.destination + next.lines()[1].det.codalrec + next.cpd.nombre, "010303Rosa Díaz");
    next.discard();
    EXPECT_TRUE(all<DetMovML>().empty() && all<SerialesAbiertos>().empty());
}

// Plays a product form that was opened before other programs moved its serials. The form's edits
// are applied as differences from what it showed, not as a full replacement.
TEST_P(StockSavingOn, AProductFormKeepsWhatOthersDidToItsSerials) {
    createTheOthers();
    ASSERT_TRUE(record(stockKind::charge(), "01", {{"TV", 3, {"T1", "T2", "T3"}}}));
    ASSERT_TRUE(record(stockKind::charge(), "02", {{"TV", 1, {"U1"}}}));
    const InventML shown = productOf("TV")->inv;
    InventML inv = shown;
    ASSERT_TRUE(record(stockKind::discharge(), "02", {{"TV", 1, {"U1"}}}));
    ProductDetails with;
    inv.existencia2 = static_cast<int>(with.serialsIn(inv, "02", true).size());  // only looked at
    with.serialsIn(inv, "01", true) = {"T1", "T4"};
    inv.existencia = 2;
    ASSERT_TRUE(record(stockKind::discharge(), "01", {{"TV", 2, {"T1", "T2"}}}));
    changeGoods(inv, shown, Prices(inv), with);
    // The form dropped T2 and T3 and added T4, while a discharge took T1 and T2. Only T4 is left:
    // T1 must not come back just because the form still listed it. U1, sold after the form opened,
    // stays gone too.
    EXPECT_EQ(holdings("TV"), "1 T4|0");
}

}  // namespace shop::inventory
