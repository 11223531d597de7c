/*
 * Plays a user at the report administrator over an empty shop and compares what the window shows
 * with what it leaves behind: format files in a folder, rows of QfMenRpt and printed text. The
 * fixture points glo->rutareportes at that folder before a window opens, then administer() runs
 * Administrador_Formatos with a script of clicks and keys. The menu rows are read back through
 * menuOf() after the window has closed, so a test sees what was stored and not just what was
 * drawn. Settings files beside the program outlive a test, so the fixture removes those that would
 * influence the next one.
 */
#include "reports/administrator.h"

#include <algorithm>
#include <fstream>

#include "data/tables/qfmenrpt.h"
#include "reports/report_types.h"
#include "reports/tests/stored.h"
#include "runtime/host/folders.h"
#include "runtime/host/ini.h"
#include "runtime/print/preview/output.h"
#include "runtime/testing/scripted_user.h"
#include "tests/support/empty_shop.h"

using namespace ui;

namespace shop::reports {

namespace fs = std::filesystem;

namespace {

struct Administration : testing::Test, tests::EmptyShop {
    // A member, so that it has its value before the constructor body uses it. The blanks in the
    // name send a path with spaces through the code.
    const fs::path folder = host::dataFolder() / "reportes de prueba";

    Administration() {
        // A run that broke off may have left formats here, which would add rows to the menu and
        // upset the counts.
        fs::remove_all(folder), fs::remove(host::programFolder() / "VlmReportes.INI");
        fs::create_directories(folder);
        stored::shop(*connection);
        glo->rutareportes = folder.string();
        print::useWindows();
    }
    ~Administration() override {
        // Output::usual is shared by the whole process, so it is cleared before the next test
        // starts.
        print::Output::usual = nullptr;
        fs::remove_all(folder), fs::remove(host::programFolder() / "lrb_nls.ini");
    }
    static void administer(Hook<void(User&)> user) {
        // The first function opens the window and the second acts as its user, so a script has to
        // end with the Esc that closes the window.
        play([] { Administrador_Formatos(); }, std::move(user));
    }
    void addList(const std::string& name, const std::string& title) const {
        // The stream is a temporary, so the file is closed and complete when this statement ends
        // and the window can read it at once.
        std::ofstream(folder / name) << "report 1\ntype Cuentas\ntitle " << title
                                     << "\nband detail 5\ntext 0 0 90 5 \"{CUE:NOMBRE}\"";
    }
};

// One menu row stands for each report type, which makes this the number of rows shown while no
// folder is open.
const int folders = static_cast<int>(reportTypes().size());

/** The titles of a folder of the menu, in their order. */
std::string menuOf(int folder) {
    QfMenRpt row;
    std::string titles;
    row.nivelmenurpt = folder;
    // The folder's own row has no short file name and is passed over. A bar follows each title, so
    // two formats give "A|B|" and a folder without formats gives an empty text.
    for (bool more = qv::first(row, QfMenRpt::keyrpt01, 1); more; more = qv::next(row, QfMenRpt::keyrpt01, 1))
        if (!row.nomrptcorto.empty()) titles += row.menproc.str() + "|";
    return titles;
}

}  // namespace

TEST_F(Administration, AnInvoiceIsChangedAndItsOriginalComesBack) {
    stored::invoice();
    administer([&](User& u) {
        EXPECT_EQ(u.rows(), folders);
        EXPECT_FALSE(u.enabled("Modificar"));
        u.doubleClick("Formatos de Factura");
        u.shot("administrator.png");
        u.row("Factura.rpt");
        u.click("Modificar");
        EXPECT_EQ(u.title(), "Factura");
        u.shot("designer-invoice.png");
        // Saving writes a copy into the shop's folder and leaves the shipped format as it was.
        // That is why Borrar can bring the original back: it deletes the copy, and the row stays
        // in the list.
        u.press(key::Ctrl + 'S');
        u.press(key::Esc);
        EXPECT_TRUE(fs::exists(folder / "Factura.rpt"));
        u.click("Borrar");
        EXPECT_EQ(u.message(), "¿Borrar los cambios de «Factura»? Vuelve el formato original.");
        u.answer("Sí");
        EXPECT_FALSE(fs::exists(folder / "Factura.rpt"));
        EXPECT_NE(u.row().find("Factura.rpt"), std::string::npos);
        u.press(key::Esc);
    });
    QfMenRpt row;
    // One row per folder and one per shipped format: saving the copy and deleting it neither added
    // nor lost a row.
    EXPECT_EQ(qv::View(row).count(), static_cast<std::int64_t>(folders + formatFiles().size()));
    EXPECT_EQ(host::Ini(host::programFolder() / "Quorvis.ini").number("Sistemas", "CanTMenu"), folders);
}

TEST_F(Administration, AnOwnerGivesTheInvoiceHisLogoAndAFieldBeforeHisFirstSale) {
    const fs::path logo = host::dataFolder() / "mi logo.ppm";
    // A picture of one pixel: P6 is followed by width 1, height 1 and maximum 255, then three
    // bytes of colour.
    std::ofstream(logo, std::ios::binary) << "P6 1 1 255\nabc";
    administer([&](User& u) {
        u.press(key::Enter), u.row("Factura.rpt"), u.click("Modificar");
        u.shot("designer-example.png");
        // The tab leaves the field, so the path is taken over before Elegir is clicked.
        u.click("Cambiar logo…"), u.click("Archivo:"), u.type(logo.string() + "\t"), u.click("Elegir");
        u.click("Buscar:"), u.type("ubicacion\t");
        u.press(key::Down), u.press(key::Down), u.press(key::Enter);
        u.screen(1024, 768), u.shot("designer-small.png");
        u.click("Ver también lo oculto"), u.screen(1366, 768), u.shot("designer-hidden.png");
        u.press(key::F5), u.shot("designer-preview.png"), u.screen(1024, 768), u.shot("designer-preview-small.png"),
            u.screen(1366, 768), u.press(key::Esc);
        u.press(key::Ctrl + 'S'), u.press(key::Esc);
        u.doubleClick("Formatos de Cheque Pago"), u.row("ChequePago.rpt"), u.click("Modificar");
        u.screen(1024, 768), u.shot("designer-cheque-small.png"), u.screen(1366, 768), u.shot("designer-cheque.png");
        u.press(key::Esc), u.press(key::Esc);
    });
    fs::remove(logo);  // other stations never had it
    const auto caught = std::make_shared<Caught>();
    PrintRequest request;
    request.output = caught;
    // The first invoice is stored only here, so the designer above worked without one. With the
    // logo file gone, the single picture on the page must come from the saved format.
    printDocument(stored::invoice(), request);
    EXPECT_NE(caught->text().find("DESCRIPCIÓN\tUBICACI"), std::string::npos) << caught->text();
    EXPECT_EQ(std::ranges::count((*caught->pages)[0].items, print::Item::picture, &print::Item::kind), 1);
}

TEST_F(Administration, ANewListIsGroupedAsksForDatesAndTakesNoOthersName) {
    glo->fecprodes = qv::Date(2024, 6, 1), glo->fecprohas = qv::Date(2024, 6, 30);
    // Two invoices and one PRE fall in June, the invoice after them on 1 July. At 120.96 each the
    // groups come to 241.92 and 120.96 and the total to 362.88; counting July as well would give
    // 483.84.
    for (const char* kind : {"FAC", "PRE", "FAC"}) stored::document(kind, "000041", {stored::goods()[3]});
    stored::document("FAC", "000099", {stored::goods()[3]}, [](CpdocuML& cpd) { cpd.fecemis = qv::Date(2024, 7, 1); });
    administer([&](User& u) {
        u.row("Formatos Especiales CxC"), u.click("Agregar");
        u.click("Agrupar por…"), u.doubleClick("Tipo de Transacción");
        u.click("Preguntar antes de imprimir"), u.click("Seleccionar fechas"), u.doubleClick("Fecha de Emisión");
        u.shot("designer-list.png");
        // The name differs from the existing Factura.rpt in its capital alone and is still
        // refused: two such names would be one file where the file system ignores case.
        u.press(key::Ctrl + 'S'), u.type("factura\t"), u.click("Guardar");
        EXPECT_EQ(u.message(), "Ya hay un formato «factura.rpt». Escriba otro nombre.");
        u.answer("Aceptar"), u.press(key::Ctrl + 'A'), u.type("Por tipo\t"), u.click("Guardar");
        u.press(key::Esc);
        EXPECT_NE(u.row().find("Por tipo.rpt"), std::string::npos);
        u.press(key::Esc);
    });
    const auto caught = std::make_shared<Caught>();
    PrintRequest request;
    request.output = caught, request.file = formatFile("Por tipo.rpt");
    play([&] { runReport({}, request); }, [](User& u) { u.click("Aceptar"); });
    for (const char* line : {"2 registros\t241.92", "1 registro\t120.96", "3 registros\t362.88"})
        EXPECT_NE(caught->text().find(line), std::string::npos) << caught->text();
}

TEST_F(Administration, HeadingsSortWithinFoldersAndTheRowIsRemembered) {
    // File names and titles run in opposite order, so a sort by the wrong one shows.
    addList("a.rpt", "Zeta"), addList("z.rpt", "Alfa");
    std::ofstream(host::programFolder() / "lrb_nls.ini") << "[ReportManager]\nReportHeaderText=Informe\n";
    administer([](User& u) {
        u.doubleClick("Archivo de Cuentas");
        u.heading("Informe"), u.heading("Informe");
        const std::vector<std::string> lines = u.lines();
        EXPECT_NE(lines[0].find("Formatos de Factura"), std::string::npos);
        EXPECT_NE(lines[13].find("Zeta"), std::string::npos);
        u.row("Alfa");
        u.rightClick("Alfa"), u.shot("administrator-menu.png"), u.press(key::Esc);
        u.press(key::Esc);
    });
    EXPECT_EQ(menuOf(13), "Zeta|Cuentas contables|Alfa|");
    administer([](User& u) {
        // The folder of the remembered row is open again and adds its three formats to the count.
        EXPECT_EQ(u.rows(), folders + 3);
        EXPECT_NE(u.row().find("Alfa"), std::string::npos);
        u.press(key::Enter), u.click("Aceptar");
        EXPECT_EQ(u.message(), "Alfa||No hay datos que imprimir.");
        u.answer("Aceptar");
        u.click("Impresión Preliminar"), u.click("Salir");
        u.type("Formatos de F");
        EXPECT_NE(u.row().find("Formatos de Factura"), std::string::npos) << "and not what these letters press";
        u.press(key::Esc);
    });
}

TEST_F(Administration, AStartAddsWhatTheMenuLacksAndTakesNothingAway) {
    fs::remove(host::programFolder() / "Quorvis.ini");
    QfMenRpt own;
    // A row whose file is not in this folder, already at position 1, as another station would
    // leave it.
    own.nivelmenurpt = 13, own.nivelprocedimientorpt = "1", own.menproc = "De otra estación";
    own.nomrptcorto = "Otra.rpt", own.nomrptlargo = "Otra.rpt";
    qv::insert(own);
    completedReportMenu();
    // The second run finds nothing missing; the exact count below would show a row added twice.
    completedReportMenu();
    EXPECT_EQ(menuOf(13), "De otra estación|Cuentas contables|");
    EXPECT_EQ(menuOf(32), "Cierre de caja|Movimientos de caja por cajero|");
    EXPECT_EQ(qv::View(own).count(), static_cast<std::int64_t>(folders + formatFiles().size() + 1));
    EXPECT_EQ(host::Ini(host::programFolder() / "Quorvis.ini").number("Sistemas", "CanTMenu"), folders);
    for (const ReportType& type : reportTypes())
        if (type.inMenu) { EXPECT_NE(menuOf(type.place), "") << type.name; }
}

TEST_F(Administration, AFolderThatCannotBeReadLeavesTheMenuAlone) {
    addList("a.rpt", "Propio");
    // Gives Propio its row while the folder can still be read. Taking an unreadable folder for an
    // empty one would drop that row again.
    rebuildReportMenu(formatFiles());
    fs::remove_all(folder);
    administer([](User& u) {
        EXPECT_TRUE(u.message().starts_with("No se puede leer la carpeta de reportes"));
        u.answer("Aceptar"), u.press(key::Esc);
    });
    EXPECT_EQ(menuOf(13), "Cuentas contables|Propio|");
}

TEST_F(Administration, ADamagedCopyIsToldAndCanBeDeleted) {
    std::ofstream(folder / "Factura.rpt") << "report 1\nband detail x";
    const std::string control = stored::invoice();
    play([&] { printDocument(control); },
         [](User& u) {
             // The damaged copy is not passed over in favour of the shipped format. The x stands
             // where the height of the band belongs, so the message can name file, line and word.
             EXPECT_EQ(u.message(),
                       "El documento está guardado, pero no se imprimió. «Factura.rpt»: El formato está dañado en la "
                       "línea 2: «x» no es una medida.");
             u.answer("Aceptar");
         });
    administer([](User& u) {
        u.press(key::Enter), u.row("Factura (dañado)"), u.press(key::Delete), u.answer("Sí"), u.press(key::Esc);
    });
    EXPECT_FALSE(fs::exists(folder / "Factura.rpt"));
}

TEST_F(Administration, ADamagedFormatOfTheShopIsNamed) {
    std::ofstream(folder / "Roto.rpt") << "report 1\nband detail x";
    // Together with the file above, three kinds of damage: a height that is no number, a text that
    // stops within its type, and a complete format of an unknown type. One message names them all.
    std::ofstream(folder / "Cortado.rpt") << "report 1\ntype Cuen";
    std::ofstream(folder / "SinTipo.rpt") << "report 1\ntype Cuen\nband detail 5\ntext 0 0 9 5 \"Total\"";
    administer([](User& u) {
        for (const char* name : {"«Roto.rpt»", "«Cortado.rpt»", "«SinTipo.rpt»"})
            EXPECT_NE(u.message().find(name), std::string::npos);
        u.answer("Aceptar");
        u.press(key::Esc);
    });
}

TEST_F(Administration, ARowOfTheMenuRunsItsFileBesideTheProgram) {
    // The report beside the menu runs in a session of its own and gets its connection from this
    // hook.
    qv::Session::current().connect = [this](qv::Session& own) { own.stores.business = own.own(database.open()); };
    play(
        [] {
            Window w("Menú");
            w.command("&Vendedores", [] { PROCESOS(18, "VendedoresCobradores.rpt"); });
            w.cancel();
            w.run();
        },
        [](User& u) {
            u.click("Vendedores");
            // The question and the preview after it bear the same title, so the window is picked
            // again after Aceptar.
            u.other("Vendedores y cobradores"), u.click("Aceptar");
            u.other("Vendedores y cobradores");
            u.press(key::Ctrl + 'F'), u.type("ortega\n"), u.screen(1024, 768), u.shot("list-preview.png"),
                u.screen(1366, 768);
            EXPECT_TRUE(u.shows("Imprimir"));
            u.press(key::Esc);
            u.other("Menú"), u.press(key::Esc);
        });
    // The hook holds a pointer to this fixture, which is gone after the test, so it must not stay
    // in the session.
    qv::Session::current().connect = {};
}

}  // namespace shop::reports
