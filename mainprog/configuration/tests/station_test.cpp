#include <thread>

#include "data/company/format_files.h"
#include "data/tables/tiposimpresora.h"
#include "mainprog/configuration/tests/configured_shop.h"
#include "reports/reports.h"
#include "sales/window/sale_procedures.h"
#include "tests/system/service.h"
#include "tests/system/system.h"

using namespace ui;

namespace shop::mainprog {

namespace {

class StationWindow : public ConfiguredShop {
  protected:
    // Model 40 is the one fiscal printer on offer; the tests that need a valid model choose it.
    StationWindow() {
        qv::createTable(*station, *qv::findTable("POREMITIR"));
        TiposImpresora timp;
        timp.modeloimpfiscal = 40;
        timp.nombreimpfiscal = "Carpeta";
        qv::insert(timp);
    }
    /** Two of P1, paid in cash. Whatever is told on the way is accepted. */
    static std::string sell() {
        play(sales::window::FacturacionconINFO_EIP, [](User& u) {
            EXPECT_EQ(u.message(), "");
            u.type("C1\nP1\n2\n");
            u.press(key::Up);
            pay(u);
            // Stops as soon as the window is ready for the next customer. The limit of four keeps
            // an unexpected box from holding the test for good.
            for (int box = 0; box < 4 && u.focus() != "Cliente:"; ++box) u.type("\n");
            u.press(key::Esc);
            if (!u.message().empty()) u.answer("Sí");
        });
        // at() throws if no invoice was stored, so a failed sale does not go unnoticed.
        return invoices().at(0).control;
    }
};
ON_SQLITE(StationWindow);

/** Notes where a document was to be printed. */
struct Destination : print::Output {
    void end(const std::shared_ptr<const print::Pages>&, const print::Request& request) override {
        printer = request.printer;
    }
    print::Request::Printer printer;
};

constexpr const char* invoiceSection = "Factura Electronica";
constexpr const char* saveQuestion = "¿Desea salvar los valores modificados?";

}  // namespace

// The printer is chosen once and must then be found for each way of naming the format: left empty,
// a shipped file's name, or the full path of a file of one's own.
TEST_P(StationWindow, TheInvoiceGoesToItsPrinterHoweverItsFormatIsNamed) {
    createTheOthers();
    const std::string control = sell();
    const tests::Folder folder;
    std::filesystem::copy_file(shippedFormats() / "Recibo80.rpt", folder.path / "Propio.rpt");
    // A folder with blanks in a long name, so that the path to the format is tried in that form
    // too.
    setting("Reportes", host::fromPath(folder.path / "una carpeta con un nombre largo"), "Sistemas");
    EXPECT_TRUE(use(UpdateParaEstacion, [](User& u) {
        openTab(u, 'V');
        u.type("\nCaja 1\t");
        // The printer's state appears only some time after the name was typed; this waits up to
        // ten seconds for it.
        for (int i = 0; i < 50 && !u.shows("No disponible"); ++i) u.wait(200);
        EXPECT_TRUE(u.shows("No disponible"));
        u.pick("Impresora:");
        // The remark is for the screen alone. The key checked below holds the bare name "Caja 1".
        EXPECT_EQ(u.value("Impresora:"), "Caja 1 (no disponible)");
        u.type("\t3\tA");
        u.shot("configuration-printer.png");
        u.click("Aceptar");
        u.click("Aceptar");
    }));
    // Three keys read as one text: "Caja 1", then "3" copies, then "8" for the paper.
    EXPECT_EQ(stationKey("impfacPuerto") + stationKey("impfacCopia") + stationKey("impfacPapel"), "Caja 138");
    for (const std::string& format :
         {std::string(), std::string("Recibo80.rpt"), host::fromPath(folder.path / "Propio.rpt")}) {
        EXPECT_TRUE(use(UpdateParaEstacion, [&](User& u) {
            openTab(u, 'V');
            enter(u, "Factura:", format);
            u.click("Aceptar");
        }));
        const auto destination = std::make_shared<Destination>();
        reports::PrintRequest request;
        // Only the output is replaced; the printer's name and copies still come from the station's
        // settings.
        request.output = destination;
        EXPECT_EQ(reports::printDocument(control, request), print::Outcome::done);
        EXPECT_EQ(destination->printer.name, "Caja 1") << format;
        EXPECT_EQ(destination->printer.copies, 3);
    }
    EXPECT_TRUE(use(UpdateParaEstacion, [](User& u) {
        openTab(u, 'V');
        enter(u, "Impresora:", "");
        u.click("Aceptar");
    }));
    // Removing the printer also empties copies and paper. A key that was absent would read "none",
    // so the four are there and empty.
    EXPECT_EQ(
        stationKey("impfactura") + stationKey("impfacPuerto") + stationKey("impfacCopia") + stationKey("impfacPapel"),
        "");
}

// A format is checked on leaving its entry and again on accepting, so a wrong name cannot be saved
// by going straight to the button.
TEST_P(StationWindow, FormatsAreChosenEmptiedOrRefused) {
    setting("factura2", "Especial.rpt", "Sistemas");
    EXPECT_TRUE(use(UpdateParaEstacion, [](User& u) {
        openTab(u, 'V');
        // One character more than the 124 that are allowed.
        u.type(std::string(125, 'x') + "\t");
        EXPECT_TRUE(has(u.message(), "más de 124 caracteres"));
        u.answer("Aceptar");
        u.type("NoHay\t");
        told(u, "No se encuentra el formato de impresión «NoHay».|F2 muestra los que hay.");
        u.press(key::F2);
        u.shot("configuration-formats.png");
        u.press(key::Esc);
        // Closing the list with Esc leaves the entry as it was, wrong name included.
        EXPECT_EQ(u.value("Factura:"), "NoHay");
        u.click("Aceptar");
        told(u, "No se encuentra el formato de impresión «NoHay».|F2 muestra los que hay.");
        u.press(key::F2);
        u.row("Recibo80.rpt");
        u.press(key::Enter);
        // Opened once more and cancelled: the format chosen before must remain.
        u.press(key::F2);
        u.click("Cancelar");
        u.click("Aceptar");
    }));
    EXPECT_EQ(stationKey("factura"), "Recibo80.rpt");
    // The format of the second regime is emptied on saving, since this company has no regimes to
    // use it.
    EXPECT_EQ(stationKey("factura2"), "") << "there are no tax regimes";
    EXPECT_TRUE(
        use(UpdateParaEstacion, [](User& u) { openTab(u, 'V'), enter(u, "Factura:", ""), u.click("Aceptar"); }));
    EXPECT_EQ(stationKey("factura"), "");
}

// Makes changes on several tabs, runs into the checks and cancels at the end. The file must then
// be the same to the last byte, and the values in memory those from before.
TEST_P(StationWindow, NothingHoldsUntilItIsAccepted) {
    // The key says 0 while the user's right says true. Loading the settings again must not
    // overwrite the right with the key.
    setting("usacaja", "0", "Sistemas");
    dct->usacaja = true;
    const std::optional<std::string> before = host::readFile(file("Quorvis.ini"));
    EXPECT_FALSE(use(UpdateParaEstacion, [](User& u) {
        enter(u, "Estación:", "");
        openTab(u, 'F');
        u.click("¿ Impresora fiscal en ésta estación ?:");
        u.click("¿Código de productos en impresión?");
        u.click("Aceptar");
        // The station's code was emptied first, but the missing model is reported before it, as
        // the checks run in a fixed order.
        told(u, "No ha indicado alguno de los datos obligatorios.");
        EXPECT_EQ(u.focus(), "Modelo:");
        // 7 is no known model, so leaving the entry opens the list of those that exist.
        u.type("7\t");
        EXPECT_EQ(u.title(), "Impresoras disponibles");
        u.shot("configuration-models.png");
        u.press(key::Enter);
        EXPECT_EQ(u.title(), "Impresoras disponibles") << "a hurried Enter chooses nothing";
        // Moving in the list first makes the next Enter count as a choice.
        u.press(key::Home), u.press(key::Enter);
        EXPECT_EQ(u.value("Modelo:"), "40");
        u.click("Aceptar");
        told(u, "No ha indicado el número de la estación.");
        u.type("99");
        openTab(u, 'T');
        u.type("NADA\t");
        told(u, "El producto seleccionado no existe en el inventario.");
        EXPECT_EQ(u.focus() + u.value("F3:"), "F3:");
        u.type("P1\t");
        u.click("Cancelar");
    }));
    EXPECT_EQ(host::readFile(file("Quorvis.ini")), before);
    EXPECT_EQ(dct->estacion + dct->af3, "01");
    EXPECT_FALSE(glo->impfiscal);
    EXPECT_TRUE(dct->usacaja) << "the user's right, not the file's key";
}

// An old code may stay as long as nobody changes it; a new one needs two figures.
TEST_P(StationWindow, ACodeHasTwoFiguresUnlessItIsStoredAlready) {
    setting("Estacion", "CAJA1", "Sistemas");
    const auto hint =
        "Los cierres y el resumen de impuestos no distinguen la estación «CAJA1». Cambie su código por un "
        "número del 01 al 99.";
    EXPECT_TRUE(use(UpdateParaEstacion, [&](User& u) {
        EXPECT_TRUE(u.shows(hint));
        u.click("Aceptar");
    }));
    EXPECT_EQ(stationKey("Estacion"), "CAJA1");
    EXPECT_TRUE(use(UpdateParaEstacion, [](User& u) {
        // Each fails in its own way: "CAJA2" and "100" have the wrong length, "A" becomes "0A",
        // and "0" becomes "00", which stands for all stations.
        for (const char* wrong : {"CAJA2", "100", "A", "00", "0"}) {
            enter(u, "Estación:", wrong);
            u.click("Aceptar");
            EXPECT_TRUE(has(u.message(), "número del 01 al 99")) << wrong;
            u.answer("Aceptar");
            EXPECT_EQ(u.focus(), "Estación:");
        }
        // A single figure is completed, so "07" is what the file holds.
        enter(u, "Estación:", "7");
        u.click("Aceptar");
    }));
    EXPECT_EQ(stationKey("Estacion"), "07");
    EXPECT_FALSE(use(UpdateParaEstacion, [&](User& u) {
        EXPECT_FALSE(u.shows(hint));
        u.click("Cancelar");
    }));
}

// Runs once without and once with the fiscal printer. In the first round the row is not written at
// all; in the second it is written, and must come out with the values it had.
TEST_P(StationWindow, TheSharedFiscalRowStaysAsItIs) {
    ConfigFiscal cfi = fiscalRow();
    cfi.modeloimpfiscal = 255;
    cfi.baudios = 6;
    cfi.doslineasdescrip = true;
    qv::update(cfi);
    for (const char* fiscal : {"0", "1"}) {
        setting("Impfiscal", fiscal, "Sistemas");
        EXPECT_TRUE(use(UpdateParaEstacion, [](User& u) { u.click("Aceptar"); }));
        EXPECT_EQ(fiscalRow().modeloimpfiscal, 255);
        EXPECT_EQ(fiscalRow().baudios, 6);
        EXPECT_TRUE(fiscalRow().doslineasdescrip);
    }
}

TEST_P(StationWindow, AKeyEntersItsProductAndTheReceiptReachesTheSpoolFolder) {
    createTheOthers();
    const tests::Folder folder;
    // The accent in the name shows whether the path survives being written to the settings and
    // read back.
    const std::filesystem::path spool = folder.path / host::toPath("impresión");
    std::filesystem::create_directory(spool);
    fault("");
    EXPECT_TRUE(use(UpdateParaEstacion, [&](User& u) {
        openTab(u, 'T');
        enter(u, "F7:", "P1");
        openTab(u, 'F');
        u.press(key::Space);
        enter(u, "Modelo:", "40");
        enter(u, "Carpeta:", host::fromPath(spool));
        enter(u, "Número de items:", "9.3");
        u.click("Aceptar");
    }));
    EXPECT_EQ(stationKey("NumItems"), "9.3");
    // Accepting also writes this second file, beside the station's own.
    EXPECT_TRUE(has(*host::readFile(file("KelbAdds.ini")), "Espera=30"));
    play(sales::window::FacturacionconINFO_EIP, [](User& u) {
        EXPECT_EQ(u.message(), "");
        u.type("C1\n");
        // Takes the place of typing the product's code; the row checked below must hold P1.
        u.press(key::F7);
        u.type("2\n");
        u.press(key::Up);
        EXPECT_TRUE(has(u.row(), "Producto P1"));
        pay(u);
        EXPECT_EQ(u.message(), "");
        u.press(key::Esc);
        if (!u.message().empty()) u.answer("Sí");
    });
    // The printed receipt is a file in the folder that was chosen as the spool.
    EXPECT_FALSE(std::filesystem::is_empty(spool));
}

// The test buttons must use the values just typed, since nothing has been saved when they are
// pressed.
TEST_P(StationWindow, TheDisplayIsTestedWithWhatIsOnTheScreen) {
    tests::onlyOnLinux("the stand-in is a script for the shell");
    const tests::Folder folder;
    const std::filesystem::path program = folder.path / "visor", log = folder.path / "log";
    // Logs the number of arguments and the first one, which shows whether the message arrives as a
    // single argument.
    std::ofstream(program) << "#!/bin/sh\necho \"$# [$1]\" >>" << log << '\n';
    std::filesystem::permissions(program, std::filesystem::perms::owner_all);
    // The program runs on its own, so its log is read again and again for up to five seconds.
    const auto shown = [&](const std::string& line) {
        for (int i = 0; i < 500 && !has(host::readFile(log).value_or(""), line); ++i)
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        return has(host::readFile(log).value_or(""), line);
    };
    EXPECT_TRUE(use(UpdateParaEstacion, [&](User& u) {
        openTab(u, 'G');
        u.click("¿Usa Visor esta estación ?:");
        // Without a program there is nothing to test, and the button is not offered.
        EXPECT_FALSE(u.shows("Test mensaje"));
        enter(u, "Programa del visor:", host::fromPath(program));
        u.click("COM2");
        u.click("Coma(,)");
        enter(u, "Mensaje Línea 1:", "Abierto 24/7");
        u.click("Test mensaje");
        // The slash separates the parts of a message, so the one in "24/7" is replaced by a blank.
        // The 2 comes from COM2.
        EXPECT_TRUE(shown("1 [Iniciar/2/Abierto 24 7/]"));
        enter(u, "Producto de prueba:", "Pan; $(id)");
        enter(u, "Precio de prueba:", "1234.5");
        u.click("Test producto");
        // The price 1234.5 is written with a decimal comma and filled up to twelve places. The
        // semicolon and "$(id)" arrive as plain text.
        EXPECT_TRUE(shown("1 [Muestra/    1.234,50/2/Pan; $(id)]"));
        u.click("Aceptar");
    }));
    EXPECT_EQ(stationKey("Vistrel", "Programas"), host::fromPath(program));
    // "none" means that the key is absent: a number or program that was left alone is not written.
    EXPECT_EQ(stationKey("Loketa", "Programas"), "none");
}

// The button stores these rows at once, and cancelling the window afterwards does not take them
// back. The station's code 77, typed in the same window, is lost.
TEST_P(StationWindow, TheRowsOfTheInvoiceServiceAreSavedByTheirOwnButton) {
    setting("pais", "57", "Sistemas");
    setting("C31", "Ficha:");
    setting("C13", "ana");
    use(UpdateParaEstacion, [](User& u) {
        enter(u, "Estación:", "77");
        openTab(u, 'L');
        u.press(key::Space);
        enter(u, "Ficha:", "abc");
        u.click("Guardar");
        told(u, "Los valores han sido guardados");
        // The entry is empty although "ana" is stored. Left so, it must not erase the stored
        // value, as the first part of "anaabc01" shows.
        EXPECT_EQ(u.value("Usuario:"), "");
        u.click("Cancelar");
    });
    EXPECT_EQ(stationKey("C13", invoiceSection) + stationKey("C33", invoiceSection) + stationKey("Estacion"),
              "anaabc01");
}

TEST_P(StationWindow, EveryTabIsReachedByItsLetter) {
    setCompany(
        [](ParameML& par) { par.facxregimen = true, par.nomregimen1 = "General", par.nomregimen2 = "Simplificado"; });
    loadCompany();
    // Switches on what the tabs depend on, so that their further entries appear and can be looked
    // for.
    for (const char* key : {"usane", "Impfiscal", "Gaveta", "Visor"}) setting(key, "1", "Sistemas");
    setting("impfactura", "Térmica de la caja 1", "Sistemas");
    setting("AF3", "P1", "Sistemas");
    setting("Vistrel", "visor", "Programas");
    ConfigFiscal cfi = fiscalRow();
    cfi.modeloimpfiscal = 40;
    qv::update(cfi);
    use(UpdateParaEstacion, [](User& u) {
        const std::pair<char, const char*> tabs[] = {{'D', "Estación:"},
                                                     {'V', "General,\nSimplificado:"},
                                                     {'O', "Retención sobre IVA:"},
                                                     {'I', "Ajustes de inventario:"},
                                                     {'X', "Programador de cobros:"},
                                                     {'B', "Reporte de cierre diario:"},
                                                     {'T', "F12:"},
                                                     {'F', "Carpeta:"},
                                                     {'G', "Test mensaje"},
                                                     {'L', "¿Facturación electrónica en esta estación?"}};
        u.screen(1366, 768);
        for (const auto& [letter, caption] : tabs) {
            openTab(u, letter);
            EXPECT_TRUE(u.shows(caption)) << caption;
            u.shot(std::string("configuration-station-") + letter + ".png");
        }
        u.click("Cancelar");
    });
}

TEST_P(StationWindow, AnElectronicInvoiceGoesOutWithTheKeysOfTheTestSection) {
    createTheOthers();
    // Declared before the service, whose handler writes to it, so that it is destroyed after the
    // service.
    std::string request;
    const tests::Service service([&](const std::string& came) {
        request = came;
        // The service refuses each invoice. The sale is made all the same, and what counts here is
        // the request that was sent.
        return tests::httpAnswer("", "500 Error");
    });
    setting("pais", "57", "Sistemas");
    setting("Impfiscal", "1", "Sistemas");
    setting("tokenEmpresa", "REAL");
    EXPECT_TRUE(use(FacturaElectronicaConfig, [&](User& u) {
        u.press(key::Space);
        // Typed before test mode is switched on. The entries then show the keys of the test
        // section, and this text is gone.
        enter(u, "Usuario", "se pierde");
        u.click("¿Modo prueba?");
        EXPECT_EQ(u.value("Usuario"), "");
        u.type("\tDE-PRUEBA\tsecreto\t" + service.url() + "\tana\tclave\tprueba@example.com\t\tFE\t10\t20\t");
        u.shot("configuration-electronic.png");
        u.click("Aceptar");
        told(u, saveQuestion, "Sí");
    }));
    // The electronic invoice and the fiscal printer exclude each other: activating the one
    // switches off the other, whose box is then disabled in the station window.
    EXPECT_FALSE(glo->impfiscal);
    // The real token stays "REAL", as the test's values go to a section of their own.
    EXPECT_EQ(stationKey("Activa", invoiceSection) + stationKey("tokenEmpresa", invoiceSection), "1REAL");
    sell();
    EXPECT_TRUE(has(request, "DE-PRUEBA"));
    use(UpdateParaEstacion, [](User& u) {
        openTab(u, 'F');
        EXPECT_FALSE(u.enabled("¿ Impresora fiscal en ésta estación ?:"));
        u.click("Cancelar");
    });
}

// Three runs of the same window: refused, saved, and saved while switching the service off.
TEST_P(StationWindow, TheElectronicWindowWritesOnlyWhatWasMeant) {
    useService("https://real.example.com");
    setting("UltCorrelativo", "11");
    const auto change = [](const char* answer, bool deactivate) {
        use(FacturaElectronicaConfig, [&](User& u) {
            enter(u, "Prefijo", deactivate ? "ZZ" : "XX");
            if (deactivate) u.click("¿Facturación Electrónica activada?");
            // Happens while the window is open with 11 loaded. Saving must leave the 12 alone, or
            // a number could be given out twice.
            setting("UltCorrelativo", "12");  // a sale in another program of this station
            u.click("Aceptar");
            told(u, saveQuestion, answer);
        });
    };
    change("No", false);
    EXPECT_EQ(dct->prefijofactelect, "FE");
    // Goes back to 11 so that the next run again sees the number change under an open window.
    setting("UltCorrelativo", "11");
    change("Sí", false);
    EXPECT_EQ(stationKey("Prefijo", invoiceSection) + stationKey("UltCorrelativo", invoiceSection), "XX12");
    change("Sí", true);
    // When the service is switched off, only that switch is written: the prefix stays "XX"
    // although "ZZ" was typed.
    EXPECT_EQ(stationKey("Prefijo", invoiceSection) + stationKey("Activa", invoiceSection), "XX0");
}

// With this value of "pais" the window asks for a database connection in place of a service's
// address.
TEST_P(StationWindow, InvoicesByTablesGetTheirConnection) {
    setting("pais", "502", "Sistemas");
    setting("server", "tienda", "Sistemas");
    EXPECT_TRUE(use(FacturaElectronicaConfig, [](User& u) {
        u.press(key::Space);
        EXPECT_FALSE(u.shows("URL"));
        // With nothing saved for the invoice yet, the entry offers the server from the station's
        // general section.
        EXPECT_EQ(u.value("Server :"), "tienda");
        u.click("¿Utilizar conexión por SQL Server?");
        u.type("\tfacturas\tfe\t");
        u.click("Aceptar");
        told(u, saveQuestion, "Sí");
        told(u, "La nueva conexión vale desde el próximo inicio del programa.");
    }));
    // The new server goes to the invoice's own section, and the general key still reads "tienda".
    EXPECT_EQ(stationKey("SQLSERVER", invoiceSection) + stationKey("Server", invoiceSection) + stationKey("server"),
              "1facturastienda");
    // An entry that was not shown leaves no key behind.
    EXPECT_EQ(stationKey("Url", invoiceSection), "none");
}

}  // namespace shop::mainprog
