/*
 * Checks which rows the menu offers for given rights, company settings and station settings, and
 * what happens when a row is run. Empty procedures are first registered for the rows of the menu
 * text, so that a row missing from a result was left out by a condition and not for want of a
 * procedure; a test that needs to see a call registers its own over the empty one. The MenuFor
 * tests build menus from records in memory, while the StoredMenu tests run once for each database
 * and also cover stored reports, rights read again and the session's shared variables. Both
 * fixtures empty the registry of these names when a test ends.
 */
#include "data/menu/menu.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "data/company/station_file.h"
#include "data/menu/text.h"
#include "data/tables/qfmenrpt.h"
#include "data/users/tests/shop.h"
#include "runtime/testing/scripted_user.h"

namespace shop {

namespace {

/** Everything that menu.txt names, so that only rights decide. */
void registerAll(const std::vector<MenuRow>& rows = menuText().root.rows) {
    for (const MenuRow& row : rows) {
        // Submenus are walked to any depth. Only `procedure` is registered, not `then`, so a test
        // that follows a chain registers the second one itself.
        registerAll(row.rows);
        // The empty lambda answers nothing, which registerProcedure turns into true, so a row run
        // with it counts as done.
        if (!row.procedure.empty()) registerProcedure(row.procedure, [] {});
    }
}

void forgetAll(const std::vector<MenuRow>& rows = menuText().root.rows) {
    for (const MenuRow& row : rows) {
        forgetAll(row.rows);
        // Rows without a procedure need no test here, since erasing a name that the map does not
        // hold does nothing.
        removeProcedure(row.procedure);
    }
}

// Joins the captions of one level only, with "-" for a row without text, such as a separator; this
// lets a test see where the lines between items ended up.
std::string listed(const std::vector<MenuRow>& rows) {
    std::string text;
    for (const MenuRow& row : rows) text += (text.empty() ? "" : ", ") + (row.text.empty() ? "-" : row.text);
    return text;
}

/** "Movimientos > Ventas" without the marks of the letters. */
const MenuRow* find(const std::vector<MenuRow>& rows, std::string_view text) {
    // Goes depth first, a row before its own submenu, so the first of several equal captions wins.
    // The result points into the vector given, and is good only as long as that menu lives.
    for (const MenuRow& row : rows) {
        if (row.text == text) return &row;
        if (const MenuRow* inner = find(row.rows, text)) return inner;
    }
    return nullptr;
}

// Compares letter by letter, unlike the registry, so a procedure must be spelled here just as its
// row carries it.
bool offers(const std::vector<MenuRow>& rows, std::string_view procedure) {
    return std::ranges::any_of(rows,
                               [&](auto& row) { return row.procedure == procedure || offers(row.rows, procedure); });
}
bool offers(const Menu& menu, std::string_view procedure) {
    return offers(menu.bar, procedure) || offers(menu.tiles, procedure) || offers(menu.keys, procedure);
}

// Lists the plain function keys only: "Ctrl+F5" begins with C and is left out.
std::string keysOf(const Menu& menu) {
    std::vector<std::string> keys;
    for (const MenuRow& row : menu.keys)
        if (row.shortcut[0] == 'F') keys.push_back(row.shortcut);
    // Sorts by the number after the F, since as text "F10" would come before "F2". std::stoi
    // throws if no number follows.
    std::sort(keys.begin(), keys.end(),
              [](auto& a, auto& b) { return std::stoi(a.substr(1)) < std::stoi(b.substr(1)); });
    std::string text;
    for (const std::string& key : keys) text += (text.empty() ? "" : " ") + key;
    return text;
}

// The registry outlives a single test, so what the constructor puts in has to be taken out again
// by the destructor.
struct MenuFor : testing::Test {
    MenuFor() { registerAll(); }
    ~MenuFor() override { forgetAll(); }
};

}  // namespace

// The second expectation holds only because the fixture has registered the procedure of each row
// that names one.
TEST_F(MenuFor, EveryRowIsRead) {
    EXPECT_EQ(menuText().errors, std::vector<std::string>());
    EXPECT_EQ(rowsWithoutProcedure(), "");
}

TEST_F(MenuFor, EachUserHoldsWhatHeMayDo) {
    struct Case {
        const char* who;
        std::function<void(SecUsuML&)> change;
        const char *bar, *tiles, *keys;
    };
    // The reports menu is not among these; HoldsTheReportsOfTheShop shows what it takes to appear.
    const char* const all =
        "&Datos generales, M&ovimientos, Operaciones &especiales, Contabilizar, &Consultas, Edi&tar, &Ventanas, A&yuda";
    // One right can close more than its own window. Without accclientes and accban, five tiles go
    // (Facturación, Cotizaciones, Clientes, Bancos, Movimiento banco) and with them four keys, F2,
    // F5, F9 and F11. Without accarc the bar loses "&Datos generales", and F2, F3 and F4 go with
    // the tiles of the files.
    const Case cases[] = {
        {"administrator", [](SecUsuML&) {}, all,
         "Facturación, Cotizaciones, Clientes, Cuentas por cobrar, Productos, Proveedores, Compras, Cuentas por pagar, "
         "Bancos, Movimiento banco, Salir",
         "F2 F3 F4 F5 F6 F7 F8 F9 F10 F11"},
        {"only invoices", [](SecUsuML& sec) { sec.solofac = true; }, "Edi&tar, &Ventanas, A&yuda",
         "Facturación, Cotizaciones, Salir", "F5 F10 F11"},
        {"only the point of sale", [](SecUsuML& sec) { sec.solofac = sec.factippos = true; },
         "Edi&tar, &Ventanas, A&yuda", "Punto de venta, Facturación, Cotizaciones, Salir", "F5 F10 F11"},
        {"no invoicing", [](SecUsuML& sec) { sec.facfacturacion = false; }, all,
         "Cotizaciones, Clientes, Cuentas por cobrar, Productos, Proveedores, Compras, Cuentas por pagar, Bancos, "
         "Movimiento banco, Salir",
         "F2 F3 F4 F6 F7 F8 F9 F10 F11"},
        {"no customers, no banks", [](SecUsuML& sec) { sec.accclientes = sec.accban = false; }, all,
         "Cuentas por cobrar, Productos, Proveedores, Compras, Cuentas por pagar, Salir", "F3 F4 F6 F7 F8 F10"},
        {"no common files", [](SecUsuML& sec) { sec.accarc = false; },
         "M&ovimientos, Operaciones &especiales, Contabilizar, &Consultas, Edi&tar, &Ventanas, A&yuda",
         "Facturación, Cotizaciones, Cuentas por cobrar, Compras, Cuentas por pagar, Movimiento banco, Salir",
         "F5 F6 F7 F8 F9 F10 F11"},
        {"nobody", [](SecUsuML& sec) { sec.clear(); }, "Edi&tar, &Ventanas, A&yuda", "Salir", "F10"},
    };
    for (const Case& one : cases) {
        // Each case starts from a fresh administrator, so the changes of one do not carry over to
        // the next.
        SecUsuML sec = administrator();
        one.change(sec);
        const Menu menu = menuOf(sec, {});
        EXPECT_EQ(listed(menu.bar), one.bar) << one.who;
        EXPECT_EQ(listed(menu.tiles), one.tiles) << one.who;
        EXPECT_EQ(keysOf(menu), one.keys) << one.who;
    }
}

TEST_F(MenuFor, ARightThatIsTakenClosesEveryRoad) {
    // Pairs a right with a procedure that must vanish when that right alone is taken. Where a
    // procedure stands twice, as INVENTARIO_BRW does with accproductos and accarc, it needs both
    // rights.
    const struct {
        bool SecUsuML::* right;
        const char* procedure;
    } areas[] = {{&SecUsuML::accclientes, "CLIENTES_BRW"},
                 {&SecUsuML::accclientes, "FACTURACIONCONINFO_FORM"},
                 {&SecUsuML::accfac, "FACTURACIONCONINFO_FORM"},
                 {&SecUsuML::facfacturacion, "FACTURACIONCONINFO_EIP"},
                 {&SecUsuML::acccxc, "CUENTASPORCOBRAR"},
                 {&SecUsuML::acccxp, "CUENTASPORPAGAR"},
                 {&SecUsuML::accproductos, "INVENTARIO_BRW"},
                 {&SecUsuML::accarc, "INVENTARIO_BRW"},
                 {&SecUsuML::accproveedores, "PROVEEDORES_BRW"},
                 {&SecUsuML::acccom, "COMPRAS_FRM"},
                 {&SecUsuML::accbancos, "BANCOS_BRW"},
                 {&SecUsuML::accban, "MOVBANCOS_BRW"},
                 {&SecUsuML::acccaja, "MOVIMIENTOCAJA_BRW"},
                 {&SecUsuML::accaju, "TRASLADOS"},
                 {&SecUsuML::modifprecios, "PRECIOS_BRW"},
                 {&SecUsuML::accecie, "ReporteZ"},
                 {&SecUsuML::accecon, "UpdateParameML"},
                 {&SecUsuML::acceusu, "Usuarios"},
                 {&SecUsuML::accefor, "ADMINISTRADOR_FORMATOS"},
                 {&SecUsuML::accconsultas, "RESUMENDIARIO"},
                 {&SecUsuML::accconsolidar, "OPCIONESCONSOLIDAR_NEW"},
                 {&SecUsuML::modiffec, "CambioFecha"}};
    for (const auto& [right, procedure] : areas)
        for (const bool pointOfSale : {false, true}) {
            SecUsuML sec = administrator();
            sec.factippos = pointOfSale;
            // Asked before the right is taken, because a misspelled procedure would otherwise pass
            // the second check without proving anything.
            EXPECT_TRUE(offers(menuOf(sec, {}), procedure)) << procedure;
            // Clears the one field that the member pointer names; the other rights stay those of
            // the administrator.
            sec.*right = false;
            EXPECT_FALSE(offers(menuOf(sec, {}), procedure)) << procedure;
        }
}

TEST_F(MenuFor, NothingIsOfferedThatDoesNothing) {
    SecUsuML sec = administrator();
    ParameML par;
    // Written in small letters on purpose of the comparison: the registry finds it under
    // COMPRAS_FRM all the same.
    removeProcedure("compras_frm");
    Menu menu = menuOf(sec, par);
    EXPECT_EQ(find(menu.bar, "Co&mpras"), nullptr);
    EXPECT_EQ(
        listed(find(menu.bar, "&Compras")->rows),
        "Devolución &compras, Devolución Notas de Entrega a Proveedores, -, &Impresión de compras y devoluciones, "
        "Im&presión  ordenes de compra - NE - Solicitudes, Impresión de etiquetas de compra")
        << "lines between items stand neither first nor twice";
    // F7 belonged to the purchases and leaves together with its row, while the other nine keys
    // stay.
    EXPECT_EQ(keysOf(menu), "F2 F3 F4 F5 F6 F8 F9 F10 F11");
    EXPECT_TRUE(menu.modules);
    EXPECT_NE(rowsWithoutProcedure().find("M&ovimientos > &Compras > Co&mpras: COMPRAS_FRM\n"), std::string::npos);

    // With a single procedure left, menus that have become empty disappear from the bar. The help
    // menu remains, but it does not count as something to work with, so `modules` turns false.
    forgetAll();
    registerProcedure("Splashit", [] {});
    menu = menuOf(sec, par);
    EXPECT_EQ(listed(menu.bar), "A&yuda");
    EXPECT_FALSE(menu.modules);
}

TEST_F(MenuFor, RowsOfLibrariesStandAmongTheOthers) {
    addMenuRow("M&ovimientos > &Ventas", "item \"Factura de &gimnasio\" GYM_FORM TIPSALIDA=1 when SEC:SERFACTURA<>0");
    // The row's TIPSALIDA=1 must arrive in the context as the number 1. The lambda returns
    // nothing, so running it answers true.
    registerProcedure("GYM_FORM", [](const Context& context) { EXPECT_EQ(context.tipsalida, 1); });
    SecUsuML sec = administrator();
    const Menu menu = menuOf(sec, {});
    const MenuRow* row = find(menu.bar, "Factura de &gimnasio");
    ASSERT_TRUE(row);
    // Uses runAllowed because runProcedure would ask for the rights of the signed-in user, and
    // this test signs nobody in.
    EXPECT_TRUE(runAllowed(row->procedure, row->context));
    sec.serfactura = false;
    EXPECT_FALSE(find(menuOf(sec, {}).bar, "Factura de &gimnasio"));
}

TEST_F(MenuFor, ACashierWithoutTheFilesCanOpenAndCloseHerRegister) {
    host::Ini station = stationFile();
    for (const bool followsCash : {true, false}) {
        station.set("Sistemas", "CONTROLFLUJOEFECTIVO", followsCash ? "1" : "0");
        // menuOf is not given the station, so the setting has to be saved to the station file
        // before a menu is built.
        ASSERT_TRUE(station.save());
        SecUsuML sec = administrator();
        for (const char* procedure : {"APERTURARCERRARCAJA", "CERRARCAJA"}) {
            // Set back on each pass, since the second half turns it on. With the files at hand the
            // procedure stands in the bar and not among the tiles; with solofac it must be a tile.
            // Neither holds while the station does not follow its cash.
            sec.solofac = false;
            EXPECT_EQ(offers(menuOf(sec, {}).bar, procedure), followsCash);
            EXPECT_FALSE(offers(menuOf(sec, {}).tiles, procedure));
            sec.solofac = true;
            EXPECT_EQ(offers(menuOf(sec, {}).tiles, procedure), followsCash);
        }
    }
}

TEST_F(MenuFor, AnEditionShowsOnlyOnceItIsSwitchedOn) {
    SecUsuML sec = administrator();
    ParameML par;
    sec.serfactura = sec.serpresup = sec.serdevfac = false;
    EXPECT_FALSE(find(menuOf(sec, par).bar, "Clínica") || find(menuOf(sec, par).bar, "Gimnasio"));
    // One is a right of the user, the other a switch of the company. As serfactura and serdevfac
    // stay off, the submenu below holds quotations and printing, with one line between them.
    sec.serpresup = par.activargym = true;
    const Menu menu = menuOf(sec, par);
    // The outer search narrows the inner one to the rows of "M&ovimientos", so an equal caption
    // elsewhere cannot be taken for this one.
    EXPECT_EQ(listed(find(find(menu.bar, "M&ovimientos")->rows, "Clínica")->rows),
              "E&mitir Cotizaciones, -, &Impresión de facturas emitidas, espera y devoluciones");
    EXPECT_TRUE(offers(menu, "INVENTARIO_MEDICO_BRW") && offers(menu, "SERVICIOS_GYM_BRW") &&
                offers(menu, "CARGOS_GYM_BRW"));
}

TEST_F(MenuFor, CaptionsTakeTheNamesOfTheCompany) {
    ParameML par;
    EXPECT_TRUE(find(menuOf(administrator(), par).bar, "Categoria 1"));
    // The name takes the place of the default caption wherever it is used; in "Atributos por
    // &Departamento" the Alt mark stays in front of the inserted name.
    par.nomcat1 = "Departamento";
    const Menu menu = menuOf(administrator(), par);
    EXPECT_TRUE(find(menu.bar, "Departamento"));
    EXPECT_TRUE(find(menu.bar, "Atributos por &Departamento"));
}

namespace {

// Gives Shop the description of QfMenRpt because report() stores rows of that type.
class StoredMenu : public Shop {
  protected:
    StoredMenu() : Shop({&QfMenRpt::description()}) { registerAll(); }
    ~StoredMenu() override { forgetAll(); }

    // Stores the user as well as making him the current one: runMenuRow reads the rights again, so
    // a record held only in memory would not do.
    static SecUsuML signIn() {
        SecUsuML sec = administrator();
        qv::insert(sec);
        useUser(sec);
        return sec;
    }

    // Place 0 makes the folder itself and higher places the reports in it. An empty file name
    // leaves both name fields unset, as the folders here need.
    static void report(int folder, int place, const char* text, const char* file) {
        QfMenRpt rpt;
        rpt.nivelmenurpt = folder;
        rpt.nivelprocedimientorpt = std::to_string(place);
        rpt.menproc = text;
        if (*file) rpt.nomrptcorto = "R", rpt.nomrptlargo = file;
        qv::insert(rpt);
    }
};

}  // namespace

ON_EACH_DATABASE(StoredMenu);

TEST_P(StoredMenu, HoldsTheReportsOfTheShop) {
    registerProcedure("PROCESOS", [] {});
    report(4, 0, "Formatos Inventario", "");
    report(4, 1, "Etiqueta", "etiqueta.rpt");
    report(12, 0, "---- Archivos ----", "");
    report(15, 0, "Archivo de Clientes", "");
    // Places are stored as text, where "10" sorts before "2". Eleven reports are enough to show
    // this: rows[9] must be "Clientes 10", the tenth by number.
    for (int i = 1; i <= 11; ++i) report(15, i, ("Clientes " + std::to_string(i)).c_str(), "c.rpt");
    report(20, 0, "---- Inventario ----", "");
    // 124 characters in all, to show that a long file name reaches the context uncut.
    const std::string file = std::string(120, 'x') + ".rpt";
    report(21, 0, "Inventario & precios", "");
    report(21, 1, "Formato largo", file.c_str());

    const SecUsuML sec = administrator();
    EXPECT_FALSE(find(menuOf(sec, {}).bar, "&Reportes")) << "the station has none yet";
    settings("CanTMenu=42\r\n");
    const Menu menu = menuOf(sec, {});
    const MenuRow* reports = find(menu.bar, "&Reportes");
    ASSERT_TRUE(reports);
    // Of the six folders, 4 is left out as print formats, 12 is a line that would stand first and
    // is dropped, 20 becomes the "-" and 15 and 21 remain. The ampersand in the last name is
    // doubled so that it does not mark an Alt letter.
    EXPECT_EQ(listed(reports->rows), "Archivo de Clientes, -, Inventario && precios");
    EXPECT_EQ(reports->rows[0].rows[9].text, "Clientes 10");
    const MenuRow* last = find(menu.bar, "Formato largo");
    ASSERT_TRUE(last) << "only the folders of print formats are left out";
    EXPECT_EQ(last->context.reporte, file);
    EXPECT_EQ(last->context.carpeta, 21);
}

TEST_P(StoredMenu, AsksAgainWhenSomethingIsRun) {
    SecUsuML sec = signIn();
    int runs = 0;
    // Replaces the empty procedure of the fixture, so that calls can be counted.
    registerProcedure("COMPRAS_FRM", [&] { ++runs; });
    const Menu menu = menuOf(sec, {});
    const MenuRow tile = *find(menu.tiles, "Compras");
    EXPECT_TRUE(runMenuRow(tile));
    sec.acccom = false;  // by the administrator, at another station
    // Only the stored record changes; the tile was built while the right was still held. The
    // refusal therefore shows that runMenuRow does not rely on the menu it came from.
    qv::update(sec);
    ui::play([&] { EXPECT_FALSE(runMenuRow(tile)); },
             [](ui::User& u) {
                 EXPECT_EQ(u.message(), "Ud. no tiene acceso a esta opción.");
                 u.answer("Aceptar");
             });
    // Still the one call from before the right was taken: the refused attempt did not reach the
    // procedure.
    EXPECT_EQ(runs, 1);
    // Leaves the session without a store, and the way out must still work.
    qv::Session::current().stores = {};
    EXPECT_TRUE(runMenuRow(*find(menu.tiles, "Salir"))) << "also while the database is away";
}

TEST_P(StoredMenu, TellsProcedureAndPrintFormatsWhatWasChosen) {
    const struct {
        // One digit for each variable, in that order. "11010" is movimiento 1, tipsalida 1,
        // tipcompra 0, tipreg 1, compraventa 0: a delivery note to a customer. "30011" is a return
        // (3) from a customer (1) of delivery notes (1).
        const char *item, *context;  // MOVIMIENTO, TIPSALIDA, TIPCOMPRA, TIPREG, COMPRAVENTA
    } cases[] = {{"&Emitir notas de entrega a clientes", "11010"},
                 {"&Recibir notas de entrega de proveedores", "10100"},
                 {"Devolución Notas de Entrega de Clientes", "30011"},
                 {"E&mitir Cotizaciones", "20010"}};
    const Menu menu = menuOf(signIn(), {});
    for (const auto& one : cases) {
        const MenuRow& row = *find(menu.bar, one.item);
        std::string given, shared;
        // The shared variables are read inside the procedure, so they must be set before it
        // starts. The lambda refers to strings of this pass and is meant to run only within it.
        registerProcedure(row.procedure, [&](const Context& c) {
            for (const int value : {c.movimiento, c.tipsalida, c.tipcompra, c.tipreg, c.compraventa})
                given += std::to_string(value);
            for (const char* name :
                 {"GLO:MOVIMIENTO", "GLO:TIPSALIDA", "GLO:TIPCOMPRA", "GLO:TIPREG", "DCT:COMPRAVENTA"})
                shared += sharedVariable(name).read().asText();
        });
        runMenuRow(row);
        EXPECT_EQ(given, one.context) << one.item;
        EXPECT_EQ(shared, one.context) << one.item;
    }
}

TEST_P(StoredMenu, ACategoryKeepsTheAmpersandOfItsName) {
    ParameML par;
    par.nomcat2 = "Marca & modelo";
    // A single "&" would be taken as the mark of the Alt letter, so the one in the name has to
    // come out doubled.
    EXPECT_TRUE(find(menuOf(signIn(), par).bar, "Marca && modelo"));
}

TEST_P(StoredMenu, AsksBeforeLongWork) {
    SecUsuML sec = signIn();
    std::string done;
    bool ends = true;
    // Passes on `ends` by reference, so the test can later make the first procedure answer that
    // the user gave up. The second answers nothing and counts as done.
    registerProcedure("GenerarTextoMigracion", [&] {
        done += "texto ";
        return ends;
    });
    registerProcedure("TransferirDatos", [&] { done += "datos "; });
    const Menu menu = menuOf(sec, {});
    const MenuRow row = *find(menu.bar, "Proceso para migrar datos a Velto Brannic ©");
    const auto run = [&](const char* answer) {
        // Emptied first, so each result shows only the procedures of its own run, in the order
        // they were called.
        done.clear();
        ui::play([&] { runMenuRow(row); }, [&](ui::User& u) { u.answer(answer); });
        return done;
    };
    EXPECT_EQ(run("Sí"), "texto datos ");
    // No skips only the procedure that the question is about; the one in `then` runs all the same.
    // It is held back only when the first has run and answered false, as below.
    EXPECT_EQ(run("No"), "datos ");
    ends = false;
    EXPECT_EQ(run("Sí"), "texto ");
}

}  // namespace shop
