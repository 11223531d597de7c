/*
 * Plays a scanner's fast bursts of keys into the sale window, mixed with typing by hand, and
 * checks which lines result. sell() opens the window, types the header, runs the script and reads
 * the list back as code and quantity, then leaves without saving. Codes that arrive while another
 * window or an unfinished header is in the way are expected to wait and be added in the order
 * read. The last test sets up a helper program as the customer's display and reads the messages it
 * leaves in files.
 */
#include <filesystem>
#include <set>
#include <thread>

#include "data/tables/servidores.h"
#include "runtime/host/files.h"
#include "runtime/host/ini.h"
#include "runtime/host/system.h"
#include "sales/window/sale_procedures.h"
#include "tests/support/till.h"
#include "tests/system/system.h"

using namespace ui;

namespace shop::sales::window {

namespace fs = std::filesystem;

namespace {

using Sold = std::vector<std::string>;
// The unknown code has the shape of the other two but is never stored as a product.
const std::string rice = "7591000000011", oil = "7591000000028", unknown = "7591000000099";

/** What stands on the counter beside the keyboard: the scanner and the customer's display. */
class Counter : public Till {
  protected:
    Counter() {
        createTheOthers();
        add(product(rice, 10, 50));
        add(product(oil, 20, 50));
        dct->facput = false, dct->ventamenospvp = true;
    }
    // The change is applied before the product is inserted, so the window never sees it without
    // its special flags or name.
    static void goods(const char* code, int stock, const Hook<void(InventML&)>& change = {}) {
        InventML inv = product(code, 30, stock);
        if (change) change(inv);
        qv::insert(inv);
    }
    // All codes go in one burst, each closed by Enter, so later ones can arrive while the window
    // is still busy with an earlier one.
    static void scan(User& u, std::initializer_list<std::string> codes) {
        std::string keys;
        for (const std::string& code : codes) keys += code + "\n";
        u.burst(keys, 2);
    }
    /** From the first line form to the last one, which is empty. Answers code and quantity of each line. */
    static Sold sell(const Hook<void(User&)>& lines, const char* header = "C1\n") {
        Sold sold;
        play([] { FacturacionconINFO_EIP(); },
             [&](User& u) {
                 u.type(header);
                 lines(u);
                 // The script must end on the empty line form; Up steps from there to the list
                 // that is read next.
                 u.press(key::Up);
                 for (const std::string& row : u.lines()) {
                     // The quantity stands between the second tab and the first dot after it.
                     // Searching for the dot from that tab on keeps dots in a description out of
                     // it: a quantity of 1.00 becomes 1.
                     const std::size_t code = row.find('\t'), name = row.find('\t', code + 1);
                     sold.push_back(row.substr(0, code) + " " + row.substr(name + 1, row.find('.', name) - name - 1));
                 }
                 u.click("Salir");
                 u.answer("Sí");
             });
        return sold;
    }
};
// Runs on SQLite alone, unlike the fixtures declared with ON_BOTH_DATABASES.
INSTANTIATE_TEST_SUITE_P(, Counter, testing::Values(qv::Dialect::sqlite));

}  // namespace

TEST_P(Counter, ScansAfterAnUnknownCodeChooseNothingAndWait) {
    for (const std::string end : {"", "\n"}) {  // a second Enter confirms the quantity
        const Sold sold = sell([&](User& u) {
            scan(u, {rice + end, unknown + end, oil + end});
            // Four more readings are pending in effect: the unknown code holds the list open, and
            // what follows must neither fill the search nor pick a row. The 0028 typed by hand
            // finds oil, so the result is rice, that oil, the scanned oil and the last rice.
            scan(u, {rice + end});  // long after, without a look at the screen
            EXPECT_EQ(u.title(), "Productos y servicios disponibles");
            EXPECT_EQ(u.value("Buscar:"), "");
            u.type("0028\n\n");  // by hand it is found
            if (end.empty()) u.press(key::Enter);
        });
        EXPECT_EQ(sold, (Sold{rice + " 1", oil + " 1", oil + " 1", rice + " 1"}));
    }
}

TEST_P(Counter, AnUnknownNameSellsNothingElse) {
    goods("40112", 50, [](InventML& inv) { inv.descrip1 = "Café molido"; });
    const Sold sold = sell([](User& u) {
        u.click("Descripción:");
        u.type("Bolsa\n\n");
        EXPECT_EQ(u.title(), "Productos y servicios disponibles") << "the nearest name is another product's";
        u.press(key::Esc);
        u.click("Descripción:");
        // The beginning of a name is enough to find it, whereas Bolsa above matched none and had
        // to open the list.
        u.type("cafe\n\n\n");  // its name, without the accent
    });
    EXPECT_EQ(sold, Sold{"40112 1"});
}

TEST_P(Counter, ACodeTypedOnTheLinesFindsItsLineOrAddsIt) {
    goods("77", 9);
    const Sold sold = sell([](User& u) {
        u.type(rice + "\n1\n\n\n");
        u.press(key::Up);
        u.type("77\n2\n\n\n");
        // By code or by the start of its name, an entry typed on the list opens the line that is
        // already there, so the result still has two lines.
        for (const auto& [text, code] : {std::pair("77\n", "77"), {"Producto 759\n", rice.c_str()}}) {
            u.press(key::Up);
            u.type(text);
            EXPECT_EQ(u.title() + u.value("Producto:"), "Modificando detalle" + std::string(code));
            u.press(key::Esc);
        }
    });
    EXPECT_EQ(sold, (Sold{rice + " 1", "77 2"}));
}

TEST_P(Counter, ASearchThatIsGivenUpLosesOnlyItsOwnCode) {
    goods("7591000000035", 0);
    const Sold sold = sell([](User& u) {
        // The first code has no stock and the second no product. Giving up the search must drop
        // just the unknown one, leaving oil and rice to be sold.
        scan(u, {"7591000000035", unknown, oil, rice});
        told(u, "No se permite salida a los productos sin disponibilidad.");
        u.type("7");
        u.click("Cancelar");
        EXPECT_EQ(u.title(), "Productos y servicios disponibles");
        u.press(key::Esc);
        u.press(key::Enter);
    });
    EXPECT_EQ(sold, (Sold{oil + " 1", rice + " 1"}));
}

TEST_P(Counter, NoScanBecomesAQuantity) {
    goods("TOR-38", 500);
    goods("40112", 500);
    goods("1002", 500);
    dct->actfacexi = true;
    const Sold sold = sell([](User& u) {
        scan(u, {rice, "1002", "TOR-38", "40112"});
        // The 3 is typed by hand while the line of 40112 is open and becomes its quantity, though
        // a scan follows at once. The short codes before it, such as 1002, must not be taken for
        // one.
        u.type("3");
        scan(u, {oil, "96385074"});  // eight figures that no product has
        EXPECT_EQ(u.title(), "Productos y servicios disponibles");
        u.press(key::Esc);
        u.press(key::Up);
        // A scan on the list adds a second TOR-38 line, where a typed code would open the existing
        // one. The quick 250 after it still counts as its quantity.
        scan(u, {"TOR-38"});  // on the list
        u.burst("250\n", 2);  // a fast hand
    });
    EXPECT_EQ(sold, (Sold{rice + " 1", "1002 1", "TOR-38 1", "40112 3", oil + " 1", "TOR-38 250"}));
}

TEST_P(Counter, ASerialIsNoQuantity) {
    goods("TEL01", 5, [](InventML& inv) { inv.usaserial = true; });
    const Sold sold = sell([](User& u) {
        u.type("TEL01\n");
        // A serial read too early is turned away and the quantity stays 1.00; the same reading is
        // accepted once the window for serials is open.
        scan(u, {"356938035643809"});
        told(u, "Indique primero la cantidad y presione Enter.|Después se leen los seriales.");
        EXPECT_EQ(u.focus() + u.value("Cantidad:"), "Cantidad:1.00");
        u.type("\n");
        while (u.title() != "Seriales") u.type("\n");
        scan(u, {"356938035643809"});
    });
    EXPECT_EQ(sold, (Sold{"TEL01 1"}));
}

TEST_P(Counter, WindowsBesideTheLineTakeOnlyTheScansThatAreTheirs) {
    goods("TEL01", 5, [](InventML& inv) { inv.usaserial = true; });
    goods("VACIO", 0);
    goods("LIBRE", 5, [](InventML& inv) { inv.descrip1 = "?Varios"; });
    goods("MTR0045", 5);
    dct->actfacexi = dct->actexistencias = dct->ventamenos = true;
    const Sold sold = sell([](User& u) {
        scan(u, {"TEL01", rice, oil});
        // Rice and oil were read behind TEL01, and the total of 0 shows that neither was taken for
        // a serial.
        EXPECT_EQ(u.title() + " " + u.value("Total:"), "Seriales 0");
        scan(u, {"356938035643809"});
        scan(u, {"VACIO", rice, oil});
        EXPECT_EQ(u.title(), "Información existencias");
        u.press(key::Enter);
        scan(u, {"LIBRE", rice});
        EXPECT_EQ(u.focus() + " " + u.value("Descripción:"), "Descripción: ?Varios");
        // The description starting with a question mark must be typed first, so the scan can't
        // land in it. It waits behind rice, and LIBRE is sold as 2 after Flete is entered.
        scan(u, {"MTR0045"});  // before the description is typed
        u.type("Flete\n2\n\n\n");
        u.click("Descripción:");
        scan(u, {"MTR0045"});
        u.press(key::Enter);
    });
    EXPECT_EQ(sold, (Sold{"TEL01 1", rice + " 1", oil + " 1", "VACIO 1", rice + " 1", oil + " 1", "LIBRE 2",
                          rice + " 1", "MTR0045 1", "MTR0045 1"}));
}

TEST_P(Counter, WhoServedIsScannedAndTheNextProductWaits) {
    goods("CORTE", 5, [](InventML& inv) { inv.tipinv = 1, inv.usaservidor = true; });
    goods("778", 5);  // as short as a badge
    Servidores svd;
    svd.codser = "S12", svd.nombre = "Marta";
    qv::insert(svd);
    const Sold sold = sell([](User& u) {
        u.type("CORTE\n1\n\n\n");
        EXPECT_EQ(u.title(), "Datos de servidor");
        // 778 is a product and nobody's badge, so it waits; S12 is found among those who serve and
        // fills the field. The product is added after CORTE is finished.
        scan(u, {"778"});
        scan(u, {"S12"});
        EXPECT_EQ(u.value("Servidor:"), "S12");
        u.click("Aceptar");
        u.type("\n\n\n");
    });
    EXPECT_EQ(sold, (Sold{"CORTE 1", "778 1"}));
}

TEST_P(Counter, ScansWaitForTheHeaderAndChooseNothingInIt) {
    dct->actvendedor = dct->actdeposito = true;
    const auto early = [](User& u) {
        // Read before there is a customer, both codes are kept. Two more come while the warehouse
        // list is open, and all four are sold once the header is complete.
        scan(u, {rice, oil});
        told(u, "No ha indicado el código del cliente.|El producto leído se agrega después: no lo lea otra vez.");
        u.type("C1\n");
        EXPECT_EQ(u.focus(), "Vendedor:");
        scan(u, {rice, oil});
        u.row("Principal");  // the list of warehouses is still open
        u.type("\n\n");
    };
    EXPECT_EQ(sell(early, ""), (Sold{rice + " 1", oil + " 1", rice + " 1", oil + " 1"}));

    const auto listGivenUp = [](User& u) {
        u.type("C1\n");
        scan(u, {rice});
        // Giving up the list leaves the warehouse missing; the scanned rice has to outlast this
        // and enter after 01 is typed.
        u.press(key::Esc);  // the list of warehouses
        told(u, "Faltan datos de esta venta.|El producto leído se agrega después: no lo lea otra vez.");
        EXPECT_EQ(u.focus(), "Almacén:");
        u.type("01\n\n\n");
    };
    EXPECT_EQ(sell(listGivenUp, ""), (Sold{rice + " 1"}));

    // With a customer proposed, scans go through without a complaint: (10 + 20) * 1.16 = 34.80.
    dct->actvendedor = dct->actdeposito = false, dct->valcliente = "C1";
    const auto proposed = [](User& u) {
        scan(u, {rice, oil});
        u.press(key::Enter);
        EXPECT_EQ(u.value("Documento:"), "34.80");
    };
    EXPECT_EQ(sell(proposed, ""), (Sold{rice + " 1", oil + " 1"}));
}

TEST_P(Counter, TheDisplayGreetsAndShowsEachLine) {
    // The slash also separates the fields of a message, so the display must get a space for it,
    // while $(id) has to arrive exactly as written.
    goods("P1", 5, [](InventML& inv) { inv.descrip1 = "Tornillo 3/8 $(id)", inv.precio1 = qv::Number::of("1234.5"); });
    host::Ini station(host::programFolder() / "Quorvis.ini");
    // The helper lies beside the test program and takes over its extension, which may be empty on
    // some platforms.
    const fs::path helper = host::executable().replace_filename("host_helper") += host::executable().extension();
    station.set("Programas", "Vistrel", host::fromPath(helper));
    EXPECT_TRUE(station.save());
    glo->puertovisor = "COM2";

    // Nobody waits for its program, so messages come in any order
    const auto shown = [](std::size_t expected) {
        const tests::Folder folder;
        const fs::path before = fs::current_path();
        // The helper's files are looked for in this fresh folder, so messages of an earlier call
        // are not counted again.
        fs::current_path(folder.path);
        sell([](User& u) { u.type("P1\n\n"); });
        fs::current_path(before);
        std::multiset<std::string> messages;
        // Waits at most 500 turns of 10 ms, about five seconds, but never less than 20, so that a
        // surplus message has time to show up even when none is expected. Each turn reads all
        // files anew, because one may exist before its line is written.
        for (int turn = 0; turn < 500 && (turn < 20 || messages.size() < expected); ++turn) {
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
            messages.clear();
            for (const fs::directory_entry& file : fs::directory_iterator(folder.path))
                if (std::string line; std::getline(std::ifstream(file.path()), line)) messages.insert(line);
        }
        return messages;
    };
    using Messages = std::multiset<std::string>;
    EXPECT_EQ(shown(0), Messages()) << "the station has none";
    glo->visor = 1;
    // The amount is set right in twelve places. A multiset is needed because the bare clearing
    // message comes twice.
    const std::string cleared = "Muestra/        0.00/COM2/";
    EXPECT_EQ(shown(4), (Messages{cleared, cleared + " * BIENVENIDO * CAJA DISPONIBLE *", cleared,
                                  "Muestra/    1,234.50/COM2/Tornillo 3 8 $(id)"}));
    // With 1 the comma and the dot change places and the separate clearing messages fall away;
    // with 2, below, nothing is sent.
    dct->visorcomapunto = 1;
    EXPECT_EQ(shown(2), (Messages{"Muestra/        0,00/COM2/ * BIENVENIDO * CAJA DISPONIBLE *",
                                  "Muestra/    1.234,50/COM2/Tornillo 3 8 $(id)"}));
    dct->visorcomapunto = 2;
    EXPECT_EQ(shown(0), Messages());
}

}  // namespace shop::sales::window
