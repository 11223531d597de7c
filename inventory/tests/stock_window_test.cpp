/*
 * Drives the stock windows with simulated keys, clicks and scanner bursts, then checks both the
 * screen and the stored goods. Each play() opens a window and runs a script against it, and the
 * script has to leave the window again through its own keys or buttons. Message boxes are answered
 * through told(), which also returns their text for comparison. Printed vouchers end up as text in
 * a list held by the fixture. The data is the shop of StockOn, whose 10 pieces of A at 33.35
 * explain most of the expected numbers.
 */
#include "data/tables/centroscostos.h"
#include "data/tables/departml.h"
#include "data/tables/grupos.h"
#include "data/tables/observaciones.h"
#include "inventory/tests/stock_fixture.h"
#include "inventory/windows/product_form.h"
#include "inventory/windows/stock_procedures.h"
#include "runtime/print/report.h"
#include "runtime/testing/fingers.h"
#include "tests/support/saved_once.h"

using namespace ui;

namespace shop::inventory {

namespace {

/** Keeps the text of what would come out of the printer. */
struct Papers final : print::Output {
    void end(const std::shared_ptr<const print::Pages>& pages, const print::Request&) override {
        all.push_back(pages->lines(0));
    }
    std::vector<std::string> all;
};

// Installs the paper collector as the usual printer output for one test and takes it out again in
// the destructor, so the global setting does not outlast the fixture.
struct StockWindows : StockOn {
    StockWindows() { print::Output::usual = papers; }
    ~StockWindows() override { print::Output::usual = nullptr; }
    std::shared_ptr<Papers> papers = std::make_shared<Papers>();
};
// The window tests run on SQLite alone, unlike the saving tests, which run on both databases.
INSTANTIATE_TEST_SUITE_P(, StockWindows, testing::Values(qv::Dialect::sqlite), [](const auto&) { return "SQLite"; });

/** Answers the box that is open, and gives its text. */
std::string told(User& u, const char* button = "Aceptar") {
    // The text is read before the answer, because answering closes the box. With no box open this
    // returns an empty string and presses nothing, so callers may use it where a question is only
    // possible.
    const std::string text = u.message();
    if (!text.empty()) u.answer(button);
    return text;
}

// A macro and not a function, so that a failure is reported at the line of the script that used
// it. The loop that runs once makes it a single statement.
#define EXPECT_TOLD(u, part)                                   \
    do {                                                       \
        const std::string text = told(u);                      \
        EXPECT_NE(text.find(part), std::string::npos) << text; \
    } while (false)

// Leaves a document without saving it. From a line it first goes up to the header, where Salir is,
// and it confirms the loss if the window asks.
void giveUp(User& u) {
    if (u.title().starts_with("Detalle")) u.press(key::Up);
    u.click("Salir");
    told(u, "Sí");
}

}  // namespace

// Walks through a whole charge, with wrong entries on the way. Each newline in a typed string
// accepts one field, so the strings depend on the exact order of the fields; a new field in the
// window shifts everything after it.
TEST_P(StockWindows, AChargeIsEnteredByKeyboardAlone) {
    add([] {
        CentrosCostos cen;
        cen.centrocosto = "Taller";
        return cen;
    }());
    // Makes the window ask for observations, which the script fills in before the charge is
    // finished.
    glo->observacion = true;
    play(Cargos_Brw, [](User& u) {
        EXPECT_EQ(u.focus() + u.value("Número:"), "Tipo Movimiento:000998");
        u.type("\n2\n");
        EXPECT_EQ(u.value("Almacén:"), "02");
        u.type("Taller\n\nCompra\n\n");
        EXPECT_EQ(told(u), "Debe indicar el nombre de la persona autorizada.");
        u.type("Rosa\n\n\n");
        ASSERT_EQ(u.title(), "Detalle");
        u.type("A\n");
        // Choosing the product already proposes a quantity of 1. Typing 5 updates the total to 5 x
        // 33.35 = 166.75 before the field is accepted.
        EXPECT_EQ(u.value("Total:"), "33.35");
        u.type("5");
        EXPECT_EQ(u.value("Total:"), "166.75");
        u.type("\n");
        u.press(key::Ctrl + key::Tab);
        // REF-A is the codref of product A, so a reference finds the product as its code does. The
        // quantity of -2 is accepted on a charge. The serial t1 is then rejected as a repeat of
        // T1, since case does not count.
        u.type("REF-A\n-2\nTV\n2\nT1\nt1\n");
        EXPECT_EQ(told(u), "Serial ya existe.");
        u.type(std::string(31, 'X') + "\n");
        EXPECT_TOLD(u, "30 caracteres");
        // One serial of two has been entered, so leaving the list is refused and the focus goes to
        // the quantity, where the clerk can correct either number.
        u.press(key::Esc);
        EXPECT_TOLD(u, "Cantidad de Seriales seleccionados diferente");
        EXPECT_EQ(u.focus(), "Cantidad:");
        // The first Enter accepts the quantity of 2 again and returns to the serials, where T1 is
        // still kept. T2 completes the line, so T3 is one too many.
        u.type("\nT2\nT3\n");
        EXPECT_EQ(told(u), "Se completó la cantidad de seriales comprados.");
        u.press(key::Esc);
        EXPECT_EQ(told(u), "El cargo se efectuará al almacén: 02 Sucursal Norte");
        u.type("\n\n");
        ASSERT_EQ(u.title(), "Observaciones");
        u.type("Llegó tarde"), u.click("Aceptar");
        u.type("\n");
        // After saving, the window is ready for the next charge: the next number, with the
        // warehouse and the authorized person empty.
        EXPECT_EQ(u.focus() + u.value("Número:") + u.value("Almacén:") + u.value("Autorizado:"),
                  "Tipo Movimiento:000999");
        EXPECT_EQ(u.rows(), 0);
        u.press(key::Esc);
    });
    // Warehouse 02 received 5 - 2 = 3 pieces of A. The rejected serials left nothing behind.
    EXPECT_EQ(holdings("A") + ", " + holdings("TV"), "10|3, 0|2 T1 T2");
    const CpdocuML cpd = all<CpdocuML>().at(0);
    EXPECT_EQ(cpd.nombre + cpd.descrip1 + cpd.centrocosto + all<DetMovML>().at(0).centrocosto,
              "RosaCompraTallerTaller");
    EXPECT_EQ(all<Observaciones>().size(), 1u);
}

// Tries to get bad lines into a discharge: unknown, compound and generic products, a zero
// quantity, more than the stock, and serials that are not there. Every refusal leaves the window
// usable, and the script carries on from the field it was left in.
TEST_P(StockWindows, ALineIsStoredOnlyThroughItsChecks) {
    ASSERT_TRUE(record(stockKind::charge(), "01", {{"TV", 3, {"T1", "T2", "T4"}}}));
    play(Descargos_Brw, [](User& u) {
        u.type("\n\n\n");
        ASSERT_EQ(u.title(), "Almacenes") << "the warehouse was passed empty";
        u.type("\nRosa\n\n\nNADA\n");
        EXPECT_NE(told(u, "No").find("Código de producto no existe."), std::string::npos);
        EXPECT_EQ(u.focus() + u.value("Código:"), "Código:");
        u.type("K\n");
        EXPECT_EQ(told(u), "Kit o producto compuesto no puede ser utilizado.");
        u.type("G\n");
        EXPECT_EQ(told(u), "Producto generico no puede ser utilizado.");
        // The service S passes with 99 although it has no stock.
        u.type("S\n99\nA\n0\n");
        EXPECT_EQ(told(u), "Cantidad no puede ser cero (0).");
        // The stock check adds up the lines of the document. With 6 already taken, 5 more would
        // make 11 of the 10 pieces, while the 4 typed next fit exactly.
        u.type("6\nA\n5"), u.click("Aceptar");
        EXPECT_TOLD(u, "La existencia actual es 10 UND");
        u.type("4\nTV\n1\nT9\n");
        EXPECT_EQ(told(u), "No existe el serial indicado en el inventario.");
        u.type("T1\n\nTV\n2\n");
        // F3 asks for a range of serials. T1 already belongs to the line before and T3 was not
        // charged, which accounts for the two that are skipped, and T2 and T4 are marked.
        u.press(key::F3), u.type("T\n9\n\n");
        EXPECT_TOLD(u, "erróneos");
        u.type("T1\n\n\n");
        EXPECT_TOLD(u, "Se omitieron 2 seriales");
        EXPECT_EQ(u.lines(), (std::vector<std::string>{"T2", "T4"}));
        u.type("\n");
        u.press(key::Up);
        // The stored lines are S, A with 6, A with 4, TV with T1, and TV with T2 and T4.
        EXPECT_EQ(u.rows(), 5);

        u.type("\nA\n");  // another product drops the serials of the line
        EXPECT_EQ(u.focus(), "Cantidad:");
        // Going back to TV must show an empty serial list. If the old marks survived the change of
        // product, the line would hold serials that nobody chose for it.
        u.press(key::BackTab), u.type("TV\n1\n");
        EXPECT_EQ(u.rows(), 0);
        u.press(key::F2), u.press(key::Down), u.press(key::Space), u.press(key::Esc), u.type("\n");
        EXPECT_EQ(u.title() + u.value("Código:"), "Detalle") << "the next line is offered after the last one";
        u.press(key::Up);
        u.click("¿Se calcula IVA?");
        u.click("Totalizar"), told(u), u.type("\n\n\n");
        EXPECT_EQ(u.value("Tipo Movimiento:"), "Descargo");
        u.press(key::Esc);
    });
    // All 10 pieces of A are gone. T1 left on its own line and T2 on the edited one, so T4,
    // released by the edit, is still in stock.
    EXPECT_EQ(holdings("A") + ", " + holdings("TV"), "0|0, 1 T4|0");
    EXPECT_GT(qv::Number(all<CpdocuML>().back().montoimp), 0);
}

// Scans serials into the list of available ones. The list shows its own order, not that of the
// scans, and the unknown SN-00, read twice, must not mark a neighbour.
TEST_P(StockWindows, ScannedSerialsAreMarkedAmongTheAvailableOnes) {
    ASSERT_TRUE(record(stockKind::charge(), "01", {{"TV", 4, {"SN-01", "SN-02", "SN-03", "SN-04"}}}));
    play(Descargos_Brw, [](User& u) {
        u.type("\n1\n\nRosa\n\n\nTV\n2\n");
        u.press(key::F2);
        for (const char* serial : {"SN-03", "SN-00", "SN-01", "SN-00"}) u.burst(serial + std::string("\n"), 2);
        u.type("\t\n");
        EXPECT_EQ(u.lines(), (std::vector<std::string>{"SN-01", "SN-03"})) << "and none in place of the unknown one";
        u.press(key::Esc);
        told(u, "Sí");
        giveUp(u);
    });
}

// Changing the kind, changing the warehouse and leaving would each drop the entered lines, so each
// has to ask first.
TEST_P(StockWindows, NoWayOutLosesLinesUnasked) {
    const std::string question = "¿Desea anular la carga de esta transacción?";
    play(Cargos_Brw, [&](User& u) {
        u.type("\n06\n");
        // Warehouse 06 exists in the table but holds no stock, so it gets a message. An unknown
        // code such as 77 opens the list of warehouses instead.
        EXPECT_EQ(told(u), "El almacén 06 no lleva existencias.|Use uno de los almacenes 01 a 05.");
        u.type("77\n");
        ASSERT_EQ(u.title(), "Almacenes");
        u.press(key::Up);
        u.type("\n\nRosa\n\n\nA\n\n"), u.press(key::Up);
        for (const char* wayOut : {"Descargo", "Almacén:", "Salir"}) {
            u.click(wayOut);
            EXPECT_EQ(told(u, "No"), question) << wayOut;
            // The expected text is the kind Cargo, warehouse 01 and 1 row run together: after No,
            // everything is as it was.
            EXPECT_EQ(u.value("Tipo Movimiento:") + u.value("Almacén:") + std::to_string(u.rows()), "Cargo011");
        }
        u.click("Almacén:"), told(u, "Sí");
        // After Sí the warehouse is still 01 and there are 0 rows; only the lines are dropped.
        EXPECT_EQ(u.value("Almacén:") + std::to_string(u.rows()), "010");
        u.type("\n\nRosa\n\n\nA\n\n");
        giveUp(u);
    });
    EXPECT_TRUE(all<DetMovML>().empty() && all<VentasAbiertas>().empty());
}

// With no line stored yet nothing can be lost, so going back asks no question and the kind,
// warehouse and name stay filled in.
TEST_P(StockWindows, GoingBackToTheKindKeepsTheHeader) {
    play(Cargos_Brw, [](User& u) {
        const auto header = [&] { return u.value("Tipo Movimiento:") + u.value("Almacén:") + u.value("Autorizado:"); };
        u.click("Descargo");
        u.type("\n2\n\nRosa\n\n\n");
        ASSERT_EQ(u.title(), "Detalle");
        u.press(key::Up);
        u.click("Almacén:");
        u.press(key::Up);
        EXPECT_EQ(u.focus() + header(), "Tipo Movimiento:Descargo02Rosa");
        u.type("\n\n\n\n\n\n");
        EXPECT_EQ(u.title(), "Detalle") << "the first line is offered again";
        u.press(key::Up);
        u.press(key::Alt + 'S');
    });
}

// Covers slips of the hand: a name typed where a code belongs, a barcode read into the quantity,
// and keys that leave a half-filled serial list.
TEST_P(StockWindows, AWrongKeyNeitherLosesSerialsNorChargesACodeAsQuantity) {
    play(Cargos_Brw, [](User& u) {
        u.type("\n1\n\nRosa\n\n\n\nTor\n");
        EXPECT_NE(u.row().find("Tornillo"), std::string::npos) << "the list begins at the typed name";
        // Enter takes Tornillo from the list, and the digits then land in the quantity. Without an
        // upper limit they would be charged as millions of pieces.
        u.type("\n75910001\n");
        EXPECT_TOLD(u, "demasiado grande");
        u.type("2\nTV\n3\nT1\nT2\n");
        u.press(key::Esc);
        EXPECT_TOLD(u, "Cantidad de Seriales seleccionados diferente");
        // T1 and T2 are entered but the line is not stored, so any of these keys would throw them
        // away. Answering No has to return to the quantity with both kept.
        for (const int wrongKey : {key::Esc, key::Up, key::BackTab}) {
            u.press(wrongKey);
            EXPECT_NE(told(u, "No").find("seriales indicados"), std::string::npos) << wrongKey;
            EXPECT_EQ(u.focus(), "Cantidad:");
        }
        // Only T3 is typed here, yet the line completes at 3, which shows that T1 and T2 survived
        // the wrong keys.
        u.type("\nT3\n\nTV\n2\nt1\n");
        EXPECT_EQ(told(u), "Serial ya existe.") << "another line has it";
        u.type("T4\n");
        u.press(key::Esc);
        told(u);
        // This time the loss is confirmed, so the unfinished line with T4 disappears and the two
        // stored lines remain.
        u.press(key::Up);
        told(u, "Sí");
        EXPECT_EQ(u.rows(), 2);
        u.press(key::Enter);
        u.press(key::Up);  // the serials of this line are stored, so nothing is asked
        u.press(key::Esc);
        told(u);
        u.type("\n\n\n");
        u.press(key::Esc);
    });
    EXPECT_EQ(holdings("A") + ", " + holdings("TV"), "12|0, 3 T1 T2 T3|0");
}

// Saves a charge under the failures that expectSavedOnce arranges, with the number of stored
// headers as the measure.
TEST_P(StockWindows, AStoredChargeNeverSoundsLost) {
    play(Cargos_Brw, [](User& u) {
        // Fills in a complete charge up to the point where Aceptar saves it. The focus check makes
        // sure that it starts on a fresh form, not on the remains of the document before.
        const auto write = [&] {
            EXPECT_EQ(u.focus(), "Tipo Movimiento:");
            u.type("\n1\n\nRosa\n\n\nA\n1\n");
            u.press(key::Up), u.press(key::Esc), told(u);
        };
        tests::expectSavedOnce(u, write, [&] { u.click("Aceptar"); }, [] { return all<CpdocuML>().size(); });
        u.press(key::Esc);
    });
}

// Switching to a discharge with the right arrow brings up the tax box and the discharge counter,
// which starts at 20.
TEST_P(StockWindows, RightsAndCountersDecideWhatCanBeWritten) {
    play(Cargos_Brw, [](User& u) {
        EXPECT_FALSE(u.shows("¿Se calcula IVA?"));
        u.press(key::Right);
        EXPECT_TRUE(u.shows("¿Se calcula IVA?"));
        EXPECT_EQ(u.value("Número:"), "000020");
        u.press(key::Esc);
    });
    // Without the right to discharge, the kind cannot be changed and the focus starts at the
    // warehouse. That is why the next script lacks the leading newline the others have.
    dct->traninvdes = false;
    play(Cargos_Brw, [](User& u) {
        EXPECT_FALSE(u.enabled("Tipo Movimiento:"));
        u.type("1\n\nRosa\n\n\nA\n\n"), u.press(key::Esc), told(u);
        // The counter runs out while the document is open, as it could through another station.
        // The save is refused and the line stays on the screen.
        setCounter(&ParameML::nroinicar, 999999);
        u.type("\n\n\n");
        EXPECT_TOLD(u, "Se ha excedido el contador de cargos.");
        u.press(key::Esc);
        EXPECT_EQ(u.rows(), 1);
        giveUp(u);
    });
    // With the counter already exhausted, the message comes on opening, before anything is typed.
    play(Cargos_Brw, [](User& u) { EXPECT_EQ(told(u), "Se ha excedido el contador de cargos."); });
}

// Closes the books at the end of February 2026, so the first of January is a date that the
// transfer must refuse.
TEST_P(StockWindows, ATransferFollowsItsDestinationAndStaysInThePeriod) {
    ParameML par = all<ParameML>().front();
    par.feccierre = qv::Date(2026, 2, 28);
    qv::update(par);
    play(Traslados, [](User& u) {
        // Jumping past the warehouses is caught and the focus goes back to the first one, because
        // the later stock checks need to know where the goods leave from.
        u.click("Autorizado:");
        EXPECT_EQ(told(u), "Indique desde cuál almacén sale la mercancía, y luego hasta cuál va.");
        EXPECT_EQ(u.focus(), "Desde Almacén:");
        u.type("1\n01\n");
        EXPECT_EQ(told(u), "El depósito desde y hasta no pueden ser iguales.");
        u.press(key::F2), u.type("\n");
        EXPECT_TOLD(u, "dentro del mismo almacén");
        u.type("6\n");
        EXPECT_TOLD(u, "01 a 05");
        u.type("2\nRosa\n\n\nK\n");
        EXPECT_TOLD(u, "productos compuestos");
        // Warehouse 01 has 10 pieces, so 11 cannot be transferred. A negative quantity, which a
        // charge accepts, is refused here.
        u.type("A\n11\n");
        EXPECT_TOLD(u, "Cantidad a trasladar es mayor a las existencias del almacén de salida.");
        u.type("-1\n");
        EXPECT_TOLD(u, "mayor que cero");
        u.type("4\n"), u.press(key::Esc);
        u.type("01/01/2026\n");
        EXPECT_TOLD(u, "no está dentro del periodo");
        u.type("\n\n\n");
        // After saving, both warehouses stay filled in for the next transfer, whereas the charge
        // window empties its warehouse.
        EXPECT_EQ(u.focus() + u.value("Desde Almacén:") + u.value("Hasta Almacén:"), "Desde Almacén:0102");
        u.press(key::Esc);
    });
    EXPECT_EQ(holdings("A"), "6|4");
}

// Checks a scanner that pauses after its first digit while the cost field has the focus. Taken as
// typing, that digit would turn the cost of 20 into 207.
TEST_P(StockWindows, TheGymsCostIsNoBarcodeHoweverSlowlyTheScannerTypes) {
    product("7591000000099", "Batido");
    play(Cargos_GYM_Brw, [](User& u) {
        u.type("\nRosa\n\n\nA\n4\n20");
        EXPECT_EQ(u.focus(), "Costo:");
        // Sends the 7 alone and the rest after a stall. The window must join them, accept the
        // current line with its cost of 20 and put the whole barcode into the code of the next
        // line.
        stalledScan(u, "7", "591000000099\n", 200);
        EXPECT_EQ(u.value("Total:"), "0.00") << "of the next line";
        EXPECT_EQ(u.value("Código:"), "7591000000099");
        // The barcode is read once more with the second line still open. Leaving then brings a
        // notice that it was not added, so the rows are A and Batido.
        u.type("1\n7591000000099\n"), u.press(key::Up);
        u.answer("Aceptar");  // the barcode was not added
        EXPECT_EQ(u.rows(), 2);
        giveUp(u);
    });
}

// Sends 20 products and 20 serials in bursts without waiting for the window. The codes end in 10
// to 29, so all have the same length and none repeats.
TEST_P(StockWindows, NoScanIsLost) {
    std::string products, serials;
    for (int i = 10; i < 30; ++i) {
        product("75910000000" + std::to_string(i), "Producto");
        products += "75910000000" + std::to_string(i) + "\n";
        serials += "SN0000000" + std::to_string(i) + "\n";
    }
    play(Cargos_Brw, [&](User& u) {
        u.type("\n1\n\nRosa\n\n\n");
        u.burst(products);
        u.type("\nTV\n20\n");
        u.burst(serials);
        // These are the rows of the serial list: one for each serial read.
        EXPECT_EQ(u.rows(), 20);
        u.type("\n"), u.press(key::Up);
        EXPECT_EQ(u.rows(), 21);
        EXPECT_EQ(u.value("Total:"), "1,334.00");
        u.burst("7591000000010\n"), u.type("3\t");
        EXPECT_EQ(u.focus(), "Aceptar");
        // A scan while the focus is on Aceptar must not press the button; it stores the line with
        // quantity 3 and opens the next one.
        u.burst("7591000000011\n");
        EXPECT_EQ(u.title() + u.value("Código:"), "Detalle7591000000011");
        // Makes the storing of the line fail. The line has to stay open with its quantity, so that
        // the clerk can accept it again without another scan.
        tests::failsAt(1, [&] { u.type("2\n"); });
        EXPECT_TOLD(u, "|Este renglón sigue abierto: acéptelo otra vez, sin volver a leer.");
        EXPECT_EQ(u.focus() + u.value("Cantidad:"), "Cantidad:2.00");
        u.press(key::Esc);
        EXPECT_EQ(told(u), "«Producto» se leyó y no se agregó.|Para agregarlo, léalo otra vez.");
        // The 21 lines from before and the one with quantity 3. The line that failed was given up
        // and is not counted.
        EXPECT_EQ(u.rows(), 22);
        giveUp(u);
    });
}

// Goods are scanned before the header is complete. The codes differ on purpose: a long number, one
// with letters and a dash, and a short number.
TEST_P(StockWindows, ProductsScannedInTheHeaderBecomeLinesInTheirOrder) {
    const std::vector<std::string> codes{"7591000000010", "CAJA-01", "1003"};
    for (const std::string& code : codes) product(code, "Producto " + code);
    // Puts 5 of each into stock, so that the discharge and transfer windows have no reason to
    // refuse the lines. Each window ends in giveUp(), which leaves the same stock for the next.
    ASSERT_TRUE(record(stockKind::charge(), "01", {{codes[0], 5}, {codes[1], 5}, {codes[2], 5}}));
    const struct {
        void (*open)();
        const char* header;
    } windows[] = {{Cargos_Brw, "\n2\n\nRosa\n"},
                   {Descargos_Brw, "\n1\n\nRosa\n"},
                   {Traslados, "1\n2\nRosa\n"},
                   {Cargos_GYM_Brw, "1\nRosa\n"},
                   {Descargos_GYM_Brw, "1\nRosa\n"}};
    for (const auto& window : windows)
        play(window.open, [&](User& u) {
            for (const std::string& code : codes) u.burst(code + "\n", 2);
            EXPECT_TOLD(u, "se agrega después");
            u.type(window.header);
            u.burst(codes[0] + "\n", 2);                                      // in the observations
            // Works off whatever the window shows until it is back at the header: it answers a box
            // if there is one, leaves an empty line with Up, and otherwise types a quantity of 1.
            while (!u.message().empty() || u.title().starts_with("Detalle"))  // the gym's lines have no first quantity
                if (told(u).empty()) u.value("Código:").empty() ? u.press(key::Up) : u.type("1\n");
            std::string lines;
            for (const std::string& line : u.lines()) lines += line.substr(0, line.find('\t')) + " ";
            // The three early scans come first in the order they were read, followed by the one
            // made in the observations.
            EXPECT_EQ(lines, codes[0] + " " + codes[1] + " " + codes[2] + " " + codes[0] + " ") << u.title();
            giveUp(u);
        });
}

// Takes away the right to see costs. Totals must vanish from every window except the gym's charge,
// where the user types the cost and so knows it already.
TEST_P(StockWindows, WhoMayNotSeeCostsMeetsOnlyThoseThatHeTypes) {
    createTheOthers();
    dct->vercostoinfovent = false;
    const struct {
        void (*open)();
        const char* header;
        bool types = false;
    } windows[] = {{Cargos_Brw, "\n1\n\nRosa\n\n\n"},
                   {Descargos_Brw, "\n1\n\nRosa\n\n\n"},
                   {Cargos_GYM_Brw, "1\nRosa\n\n\n", true},
                   {Descargos_GYM_Brw, "1\nRosa\n\n\n"}};
    for (const auto& window : windows)
        play(window.open, [&](User& u) {
            SCOPED_TRACE(u.title());
            EXPECT_EQ(u.shows("Total:"), window.types);
            u.type(window.header), u.type("A\n1\n");
            EXPECT_EQ(u.shows("Total:"), window.types) << u.title();
            // Only the gym's charge asks for a cost and a sale price, so only there does the
            // script have to supply them.
            if (window.types) u.type("20\n45\n");
            u.press(key::Esc), told(u);
            EXPECT_EQ(u.title() + (u.shows("Total:") ? " and amount" : ""),
                      window.types ? "Total and amount" : "Total");
            u.click("Aceptar"), u.click("Salir");
        });
    // Opens the reprint window, returns the text of the selected charge and prints it, so that the
    // list and the paper can be compared under either right.
    const auto reprinted = [] {
        std::string text;
        play(ReimprimeMovInv_Brw, [&](User& u) {
            u.click("Cargos"), u.press(key::Space);
            text = u.row();
            u.click("Imprimir"), u.answer("Sí"), u.click("Salir");
        });
        return text;
    };
    // The right governs the list on the screen only: the amount is missing from the row but stands
    // on the printed voucher.
    EXPECT_EQ(reprinted().find("33.35"), std::string::npos);
    EXPECT_NE(papers->all.back().find("33.35"), std::string::npos) << "the voucher is whole";
    dct->vercostoinfovent = true;
    EXPECT_NE(reprinted().find("33.35"), std::string::npos);
}

// Leaves a taxed discharge half done, then opens the charge window, which offers it for
// completion. The window has to turn into a discharge, or goods meant to leave would be added.
TEST_P(StockWindows, ADocumentOfADeadProgramIsOfferedPrintedAndPrintedAgain) {
    createTheOthers();
    StockDocument lost(stockKind::discharge());
    lost.taxed = true, lost.cpd.centrocosto = "Taller";
    write(lost, "01", {{"A", 3}});
    killWriters();
    play(Cargos_Brw, [this](User& u) {
        qv::Connection*& business = qv::Session::current().stores.business;
        // Makes the first statement fail while the document is being taken up. The real connection
        // must be put back inside this script, because the wrapper ends with it.
        tests::Interrupted away(*connection, 1, tests::failStatement);
        business = &away;
        told(u, "Continuar");
        EXPECT_EQ(told(u), "Falló.");  // and the window closes, where the next goods would leave as those of a charge
        business = connection.get();
    });
    play(Cargos_Brw, [](User& u) {
        EXPECT_NE(told(u, "Continuar").find("Rosa Díaz"), std::string::npos);
        // Three pieces at 33.35 make 100.05, and with 12 percent tax 112.06. The kind shown is
        // Descargo although the window was opened for charges.
        EXPECT_EQ(u.value("Tipo Movimiento:") + u.value("Total:"), "Descargo112.06");
        u.press(key::Esc), told(u), u.type("\n1\n\n");
        u.press(key::Esc);
    });
    ASSERT_TRUE(record(stockKind::transfer(), "01>02", {{"A", 1}}));
    play(ReimprimeMovInv_Brw, [](User& u) {
        u.click("Descargos"), u.press(key::Space);
        EXPECT_NE(u.row().find("112.06"), std::string::npos) << u.row();
        u.click("Traslados o traspasos"), u.press(key::Space);
        u.click("Imprimir"), u.answer("Sí"), u.click("Salir");
    });
    // One voucher from the save, then the two selected for reprinting, the discharge and the
    // transfer.
    ASSERT_EQ(papers->all.size(), 3u);
    const std::string& paper = papers->all[0];
    for (const char* shown : {"Rosa Díaz", "Taller", "12.01", "112.06"})
        EXPECT_NE(paper.find(shown), std::string::npos) << paper;
    // A first position different from the last proves that the amount is printed at least twice.
    EXPECT_NE(paper.find("100.05"), paper.rfind("100.05")) << "the line and the subtotal\n" << paper;
    EXPECT_NE(papers->all[2].find("Sucursal Norte"), std::string::npos);
}

// Serials edited in the product form stay in the form until it is accepted. The same edits are
// played twice, first cancelled and then accepted, and only the second time may they reach the
// stock.
TEST_P(StockWindows, AProductsSerialsWaitInItsForm) {
    createTheOthers();
    add([] {
        DepartML dep;
        dep.codigo = "FER", dep.nombre = "Ferretería";
        return dep;
    }());
    add([] {
        Grupos gru;
        gru.grupoinv = "Unico";
        return gru;
    }());
    ASSERT_TRUE(record(stockKind::charge(), "01", {{"TV", 2, {"T5", "T1"}}}));
    const auto edit = [](User& u) {
        u.press(key::Alt + '2'), u.click("Seriales");
        u.type("T3\n");
        EXPECT_EQ(u.lines(), (std::vector<std::string>{"T1", "T3", "T5"}));
        // The list is sorted, so rows are picked by their text and not by position.
        u.row("T5"), u.press(key::Delete), u.answer("Sí");
        u.row("T1"), u.press(key::Enter), u.press(key::Esc);  // a correction that is given up
    };
    InventML inv = productOf("TV")->inv;
    inv.grupoinv = "Unico", inv.costoant = 40, inv.imppor = 0, inv.exento = true;
    inv.precio1 = inv.precio2 = inv.precio3 = 80;
    qv::update(inv);
    play([&] { Updateproductos(Request::Change, inv); }, [&](User& u) { edit(u), u.click("Cancelar"); });
    // Cancelling leaves T1 and T5 as they were charged, without the new T3.
    EXPECT_EQ(holdings("TV"), "2 T1 T5|0");
    play([&] { EXPECT_TRUE(Updateproductos(Request::Change, inv)); }, [&](User& u) { edit(u), u.click("Aceptar"); });
    // T3 was added and T5 deleted, while T1 kept its name because its correction was given up with
    // Esc.
    EXPECT_EQ(holdings("TV"), "2 T1 T3|0");
    play([&] { Updateproductos(Request::View, inv); },
         [](User& u) {
             u.press(key::Alt + '2'), u.click("Seriales");
             EXPECT_EQ(u.rows(), 2);
             // When the product is only viewed, the list shows its serials but offers neither the
             // entry field nor the delete button.
             EXPECT_FALSE(u.shows("Serial:") || u.shows("Borrar"));
             u.press(key::Esc), u.press(key::Esc);
         });
}

// R1 and R2 make the stock 2.00. Removing the tick must bring it back to 0.00 and forget both, and
// setting the tick again must not revive them, or the product would be stored with serials that
// the user had dropped.
TEST_P(StockWindows, TakingTheTickFromANewProductDropsItsSerials) {
    createTheOthers();
    DepartML dep;
    dep.codigo = "FER", dep.nombre = "Ferretería";
    qv::insert(dep);
    Grupos gru;
    gru.grupoinv = "Unico";
    qv::insert(gru);
    InventML inv;
    play([&] { Updateproductos(Request::Insert, inv); },
         [](User& u) {
             u.type("FER\nUnico\n"), u.click("Código:"), u.type("NUEVO\nRadio\n");
             u.click("¿Producto con seriales?");
             u.press(key::Alt + '2'), u.click("Seriales"), u.type("R1\nR2\n\n");
             EXPECT_EQ(u.value("Total Existencias:"), "2.00");
             u.press(key::Alt + '1'), u.click("¿Producto con seriales?"), u.press(key::Alt + '2');
             EXPECT_EQ(u.value("Total Existencias:"), "0.00");
             u.press(key::Alt + '1'), u.click("¿Producto con seriales?"), u.press(key::Alt + '2'), u.click("Seriales");
             EXPECT_EQ(u.rows(), 0);
             u.press(key::Esc), u.click("Cancelar");
         });
}

// Covers the gym's two windows, which have no kind to choose and start with warehouse 01 filled
// in.
TEST_P(StockWindows, TheGymChargesAtATypedCostAndDischargesFromItsFirstWarehouse) {
    play(Cargos_GYM_Brw, [](User& u) {
        EXPECT_FALSE(u.shows("Tipo Movimiento:") || u.shows("Centro costo para consumo interno:"));
        u.type("\n");
        EXPECT_EQ(u.focus() + u.value("Almacén:"), "Recibido por:01");
        u.type("Rosa\n\n\nA\n");
        EXPECT_EQ(u.value("Costo:"), "33.35");
        u.type("4\n20\n");
        // Returning to the quantity must not reset the cost to the proposed 33.35: 5 x 20 gives
        // 100.00.
        u.click("Cantidad:"), u.type("5\n");
        EXPECT_EQ(u.value("Total:"), "100.00") << "the typed cost stays";
        u.type("\n45\n");
        u.press(key::F2);
        // Of the fixture's five products the service S is left out, while the kit and the generic
        // product are still listed.
        EXPECT_EQ(u.rows(), 4) << "no services";
        u.shot("editions/gym-picker.png");
        u.row("Televisor"), u.press(key::Enter);
        u.click("Cantidad:"), u.type("1\n\n\nS-1\n\n");
        u.press(key::Esc);
        EXPECT_FALSE(u.shows("Copias:"));
        u.click("Aceptar");
        EXPECT_EQ(u.value("Número:"), "000999");
        u.click("Salir");
    });
    const DetMovML charged = all<DetMovML>().at(0);
    EXPECT_EQ(charged.precosuni.text() + " " + charged.precio1.text(), "20.00 45.00");
    // The typed cost and price belong to the movement line; the product keeps its own 33.35 and
    // 0.00.
    EXPECT_EQ(productOf("A")->inv.costopro.text() + " " + productOf("A")->inv.precio1.text(), "33.35 0.00");
    play(Descargos_GYM_Brw, [](User& u) {
        EXPECT_EQ(u.value("Almacén:"), "01");
        u.type("\nRosa\n\n\nA\n");
        EXPECT_FALSE(u.shows("Precio venta (1):"));
        u.type("3\n");
        u.press(key::Esc), u.click("Aceptar"), u.click("Salir");
    });
    // A went from 10 to 15 with the charge and to 12 with the discharge of 3. S-1 is the serial of
    // the one television.
    EXPECT_EQ(holdings("A") + ", " + holdings("TV"), "12|0, 1 S-1|0");
    EXPECT_EQ(all<DetMovML>().back().codalent + "|" + all<DetMovML>().back().codalrec, "01|");
}

}  // namespace shop::inventory
