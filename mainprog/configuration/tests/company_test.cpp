/*
 * Plays a user's scripts in the company window, its neighbours and the sale window, then compares
 * the stored row, the station's keys and the values held in glo and dct. The fixture supplies a
 * valid company in an open month, and each test changes only what it needs. Calling setCompany
 * while a window is open stands for another station that writes the same row. Tests of that kind
 * run on both databases, the others on SQLite alone.
 */
#include "data/company/numbers.h"
#include "data/company/tax_rates.h"
#include "mainprog/configuration/tests/configured_shop.h"
#include "runtime/store/sql.h"
#include "sales/window/sale_procedures.h"

using namespace ui;

namespace shop::mainprog {

namespace {

class CompanyWindow : public ConfiguredShop {};
ON_SQLITE(CompanyWindow);
class SharedCompanyRow : public ConfiguredShop {
  protected:
    /** After a change that other stations take only at their next start. An embedded database has none. */
    static void expectOthersTold(User& u) {
        // Without this return, the test on SQLite would wait for a message that is not expected
        // there.
        if (GetParam() == qv::Dialect::sqlite) return;
        EXPECT_TRUE(has(u.message(), "las otras estaciones al iniciar de nuevo")) << u.message();
        u.answer("Aceptar");
    }
};
ON_BOTH_DATABASES(SharedCompanyRow);

constexpr const char* countersQuestion =
    "Fueron modificados los valores de los contadores de documentos.|Está seguro de aplicar el cambio.";

}  // namespace

// Checks the stored row and also glo and dct, since accepted values must be in force without a new
// start of the program.
TEST_P(CompanyWindow, WhatIsAcceptedHoldsAtOnce) {
    EXPECT_TRUE(use(UpdateParameML, [](User& u) {
        // Each line break moves on to the next entry, so the empty line passes over one. That is
        // how the sixth text lands in numfiscal.
        u.type("Ferretería El Tornillo\nCalle 5\n\n555-1234\nR.U.C.\n155-702-1189\n");
        u.click("¿Activar gimnasio?");
        openTab(u, 'C');
        u.type("5000\n");
        openTab(u, 'F');
        // Month and year only: the stored date becomes the month's last day, 29 February in the
        // leap year 2024, and the open period then reaches to 31 March.
        u.type("022024\n");
        enter(u, "Precio 2:", "Socio");
        // The choice is found by the title typed just before, so the caption has to follow the
        // entry at once. Choosing it sets precioventad to 2.
        u.click("Socio");
        enter(u, "Cantidad de copias:", "2");
        openTab(u, 'I');
        enter(u, "IVA-A (Normal):", "0");
        enter(u, "IVA-B (Reducido):", "7.5");
        u.click("Activar impuesto 2:");
        enter(u, "Nombre impuesto 2:", "ISC");
        // This caption contains the name entered in the step above; in the reverse order it would
        // not be found.
        enter(u, "Porcentaje de ISC:", "5");
        openTab(u, 'M');
        u.click("Fase II");
        enter(u, "Monto (factor):", "36.1234");
        u.click("Aceptar");
        // The question comes because the invoice counter was set to 5000.
        told(u, countersQuestion, "Sí");
    }));
    const ParameML par = company();
    EXPECT_EQ(glo->nombre, "Ferretería El Tornillo");
    EXPECT_EQ(par.numfiscal, "155-702-1189");
    EXPECT_TRUE(par.activargym);
    EXPECT_EQ(comingNumber(&ParameML::nroinifac), 5000);
    EXPECT_EQ(par.feccierre, qv::Date(2024, 2, 29));
    EXPECT_EQ(glo->fecprohas, qv::Date(2024, 3, 31));
    EXPECT_EQ(glo->titprecio2, "Socio");
    EXPECT_EQ(dct->precioventad, 2);
    EXPECT_EQ(dct->idimpuesto2, "ISC");
    EXPECT_EQ(qv::Number(par.factorconversion).plain(), "36.1234");
    EXPECT_EQ(stationKey("Copias"), "2");
    // Only the first two rates were typed. The 31 was there before and must survive, and a rate of
    // 0 must be kept as a value.
    EXPECT_EQ(vatRates()[0].plain() + " " + vatRates()[1].plain() + " " + vatRates()[2].plain(), "0 7.5 31");
}

// Accepting without typing must not round, cut or drop what was stored. The long name, the factor
// with four decimals and the rate 8.125 would each show such a loss.
TEST_P(CompanyWindow, UntouchedItChangesOnlyItsDefaults) {
    setCompany([](ParameML& par) {
        par.nombre = std::string(100, 'N');
        par.reconversion = 1;
        par.factorconversion = qv::Number::of("1.2345");
    });
    // Appends to the station's file a remark and a foreign section, both of which must still be
    // there after the window has written it.
    std::ofstream(file("Quorvis.ini"), std::ios::app) << "; de la tienda\nIVAC=1\n[Otro]\nSuya=7\n";
    setting("IVAB", "8.125", "Sistemas");
    const ParameML before = company();
    EXPECT_TRUE(use(UpdateParameML, [](User& u) { u.click("Aceptar"); }));
    const ParameML after = company();
    std::string changed;
    // Compares the rows column by column as text and collects the names that differ. The NOMOBSERV
    // columns are left out here because the window gives them numbered defaults, one of which is
    // checked below.
    for (int i = 0; i < std::ssize(after.table().columns); ++i)
        if (after.field(i).read().asText() != before.field(i).read().asText() &&
            !std::string_view(after.table().columns[i].name).starts_with("NOMOBSERV"))
            changed += after.table().columns[i].name + std::string(" ");
    EXPECT_EQ(changed, "RUTALOGOEMPRE NOMDETDIR1 NOMDETDIR2 NOMDETDIR3 ");
    EXPECT_EQ(after.nomobserv02, "Observacion 02");
    EXPECT_EQ(stationKey("IVAB"), "8.125");
    EXPECT_EQ(stationKey("Suya", "Otro"), "7");
    EXPECT_TRUE(has(*host::readFile(file("Quorvis.ini")), "; de la tienda"));
}

// Covers refusals on leaving a field and refusals on accepting. In both cases the focus has to end
// in the entry at fault, even when that is on another tab.
TEST_P(CompanyWindow, BadValuesAreRefusedInTheirFieldOrOnTheirTab) {
    setCompany([](ParameML& par) { par.nomcat3.clear(); });
    EXPECT_FALSE(use(UpdateParameML, [](User& u) {
        const struct {
            char tab;
            const char *caption, *bad, *good, *why;
        } cases[] = {{'C', "Factura:", "-1", "101", "negativo"},
                     {'C', "Cotización:", "1000000", "0", "fuera de lo que admite"},
                     {'I', "IVA-A (Normal):", "-7", "7", "negativo"},
                     {'I', "Por defecto % de IVA:", "160", "16", "100"},
                     {'F', "Fecha último cierre mensual:", "121999", "012024", "El año indicado no es válido."},
                     {'B', "Longitud de línea 03:", "81", "80", "80"}};
        // The good value is typed without clicking the field again, so this also depends on the
        // focus having returned. Limits are passed by one where possible: 81 for a length of at
        // most 80.
        for (const auto& one : cases) {
            openTab(u, one.tab);
            enter(u, one.caption, one.bad);
            EXPECT_TRUE(has(u.message(), one.why));
            u.answer("Aceptar");
            EXPECT_EQ(u.focus(), one.caption);
            u.type(one.good + std::string("\t"));
        }
        openTab(u, 'F');
        // Month 13 does not exist, which gives another message than 121999, where the month is
        // valid and the year is refused.
        u.type("132024\t");
        EXPECT_TRUE(has(u.message(), "Esa fecha no existe.|Escríbala así: 02/2026.")) << u.message();
        u.answer("Aceptar");
        EXPECT_EQ(u.focus(), "Fecha último cierre mensual:");
        u.type("012024\t");
        // Switching the statistics on makes the period's dates required. The second click below
        // switches them off again, so that accepting gets as far as the next check, the empty
        // category.
        u.click("¿Aplicar estadísticas?");
        openTab(u, 'E');
        u.click("Aceptar");
        told(u, "No indicó las fechas del periodo actual");
        EXPECT_EQ(u.focus(), "Fecha ini periodo:");
        u.click("¿Aplicar estadísticas?");
        u.click("Aceptar");
        told(u, "Debe indicar el nombre de la categoría 3");
        // Goes into the category's entry, to which the refusal has moved the focus.
        u.type("Marca");
        openTab(u, 'T');
        // The open parenthesis makes the formula impossible to calculate; the same formula without
        // it passes.
        enter(u, "Formula:", "MONTOPRODUCTOS*(0.1");
        u.click("Aceptar");
        EXPECT_TRUE(has(u.message(), "La fórmula del servicio automático no se puede calcular: ")) << u.message();
        u.answer("Aceptar");
        EXPECT_EQ(u.focus(), "Formula:");
        u.type("MONTOPRODUCTOS*0.1");
        u.click("Aceptar");
        // The invoice counter was changed to 101 in the loop above. Answering "No" keeps the
        // window open and leads back to that counter.
        told(u, countersQuestion, "No");
        EXPECT_EQ(u.focus(), "Factura:");
        enter(u, "Cotización:", "9");
        openTab(u, 'F');
        enter(u, "Cantidad de copias:", "4");
        openTab(u, 'I');
        u.press(key::Esc);
        EXPECT_EQ(u.focus(), "Nombre empresa:") << "only from here does Esc drop what was typed";
        u.press(key::Esc);
    }));
    // "Marca" and the 4 copies were typed but dropped, so neither the row nor glo may show them.
    EXPECT_EQ(company().nomcat3, "");
    EXPECT_EQ(glo->copias, 0);
}

// Lets the two stages of saving fail one after the other: first the company's row, then the
// station's file. The user's entries must survive both, so that a last click on accept stores them
// without retyping.
TEST_P(CompanyWindow, AFailedWriteLeavesTheWindowOpen) {
    const std::string table = qv::sql::name(ParameML::description());
    EXPECT_TRUE(use(UpdateParameML, [&](User& u) {
        u.type("Otra\n");
        // With the table renamed, the write of the row fails; renaming it back below lets the next
        // attempt pass this stage.
        business->execute("ALTER TABLE " + table + " RENAME TO APARTADA");
        u.click("Aceptar");
        EXPECT_TRUE(has(u.message(), "No se guardaron los datos de la empresa."));
        u.answer("Aceptar");
        business->execute("ALTER TABLE APARTADA RENAME TO " + table);
        std::filesystem::rename(file("Quorvis.ini"), file("Apartado.ini"));
        // A directory under the file's name makes writing the file fail while the database still
        // works. It is removed again before the real file gets its name back.
        std::filesystem::create_directory(file("Quorvis.ini"));
        openTab(u, 'I');
        enter(u, "IVA-A (Normal):", "12");
        u.click("Aceptar");
        EXPECT_TRUE(has(u.message(), "se guardaron, pero no los de esta estación"));
        u.answer("Aceptar");
        std::filesystem::remove(file("Quorvis.ini"));
        std::filesystem::rename(file("Apartado.ini"), file("Quorvis.ini"));
        u.click("Aceptar");
    }));
    EXPECT_EQ(company().nombre, "Otra");
    EXPECT_EQ(stationKey("IVAA"), "12");
}

// Each window is opened before the other station writes and accepted after it. Only the name typed
// here may be written; counter and currency must keep the other's values, such as 101 in the first
// round.
TEST_P(SharedCompanyRow, NoWindowPutsBackWhatOthersChanged) {
    int next = 100;
    for (const auto window : {UpdateParameML, UpdateParaEstacion, Update_Form_RD}) {
        const std::string name = "Empresa " + std::to_string(next);
        EXPECT_TRUE(use(window, [&](User& u) {
            u.type(name + "\n");
            setCompany([&](ParameML& par) {
                par.nroinifac = ++next;
                par.moneda = std::to_string(next);
                // Both sides set this same text, so it must not count as a conflict like the one
                // in the next test.
                par.nomdetdir1 = "País:";  // the default that the company window fills in too
            });
            u.click("Aceptar");
            if (window == UpdateParameML) expectOthersTold(u);
        }));
        EXPECT_EQ(company().nombre, name);
        EXPECT_EQ(company().nroinifac, next);
        EXPECT_EQ(glo->moneda, std::to_string(next));
    }
}

// The user types 101 while another station stores 105. The whole save is refused, the name
// included, and the entry then shows 105. Accepting again stores the name and leaves 105 alone,
// without asking about the counters a second time.
TEST_P(SharedCompanyRow, AFieldThatBothChangedIsNamedAndNothingIsStored) {
    EXPECT_TRUE(use(UpdateParameML, [](User& u) {
        u.type("Otra\n");
        openTab(u, 'C');
        u.type("101\n");
        setCompany([](ParameML& par) { par.nroinifac = 105; });
        u.click("Aceptar");
        u.answer("Sí");
        EXPECT_TRUE(has(u.message(), "Factura: 105"));
        u.answer("Aceptar");
        EXPECT_EQ(company().nombre, "Comercial Andina");
        EXPECT_EQ(u.value("Factura:"), "105");
        u.click("Aceptar");
        expectOthersTold(u);
    }));
    EXPECT_EQ(company().nombre, "Otra");
    EXPECT_EQ(company().nroinifac, 105);
}

TEST_P(CompanyWindow, DominicanSequencesAreStoredAsTyped) {
    EXPECT_TRUE(use(Update_Form_RD, [](User& u) {
        u.shot("configuration-rd.png");
        // The first line break passes over an entry. Each group is a prefix, the number, and its
        // bounds _d and _h; 50 and 10 run backwards and are stored all the same.
        u.type("\nB02\n99999999\n50\n10\nB04\n7\n1\n9\nB01\n");
        u.click("Aceptar");
    }));
    const ParameML par = company();
    EXPECT_EQ(par.prefac_confin + par.prenc_confin + par.prefac_contri, "B02B04B01");
    EXPECT_EQ(par.nrofac_confin, 99999999);
    EXPECT_EQ(par.nrofac_confin_h, 10);
    EXPECT_EQ(par.nronc_confin_d, 1);
}

// Closed two months back, only last month is open and today's sale is refused. Once another
// station closes last month, the same sale must pass in the window that is still open, and be
// stored exactly once.
TEST_P(SharedCompanyRow, ARefusedSaleIsSavedOnceAnotherStationHasOpenedTheMonth) {
    setCompany([](ParameML& par) { par.feccierre = lastDayOfMonthBefore(2); });
    loadCompany();
    play(sales::window::FacturacionconINFO_EIP, [](User& u) {
        EXPECT_TRUE(has(u.message(),
                        "«Datos generales > Configuración > Parámetros generales», pestaña «Financieros - Otros»"));
        u.answer("Aceptar");
        u.type("C1\nP1\n2\n");
        u.press(key::Up);
        pay(u);
        EXPECT_TRUE(has(u.message(), "no está dentro del periodo"));
        EXPECT_TRUE(has(u.message(), "Para abrir otro mes, cambie"));
        setCompany([](ParameML& par) { par.feccierre = lastDayOfMonthBefore(1); });
        u.answer("Aceptar");
        payCash(u);
        EXPECT_EQ(invoices().size(), 1);
        u.press(key::Esc);
        // Leaving may ask a question, which is answered only if it is there.
        if (!u.message().empty()) u.answer("Sí");
    });
}

// The states build on each other: first no advice, then a working date in last month, then a
// period that excludes today, and at last a user without the right to change it.
TEST_P(CompanyWindow, TheAdviceOnThePeriodFitsUserAndDate) {
    EXPECT_EQ(periodAdvice(), "");
    dct->fechaproceso = lastDayOfMonthBefore(1);
    EXPECT_TRUE(has(periodAdvice(), "no es la de hoy"));
    setCompany([](ParameML& par) { par.feccierre = lastDayOfMonthBefore(3); });
    EXPECT_FALSE(isInOpenPeriod(qv::Date::today()));
    dct->accecon = false;
    EXPECT_TRUE(has(periodAdvice(), "pida a un usuario con acceso"));
}

TEST_P(CompanyWindow, EveryTabIsReachedByItsLetter) {
    // Switches on the options that the tabs depend on and gives names that return as captions,
    // such as "Régimen general:" and "I.T.B.M. (Reducido 1)".
    setCompany([](ParameML& par) {
        par.facxregimen = par.nroautoser = par.aplicaestadprod = par.activarivareducido = par.conespecial = true;
        par.actimp2 = par.actimp3 = par.usacamposadd = par.act_msn = par.activarveltovigral = true;
        par.reconversion = 1;
        par.idimpuesto = "I.T.B.M.";
        par.nomregimen1 = "Régimen general", par.nomregimen2 = "Régimen simplificado";
        par.feccierre = lastDayOfMonthBefore(2);
        par.montomaxdctoiva = 12000000;
    });
    use(UpdateParameML, [](User& u) {
        const std::pair<char, const char*> tabs[] = {{'E', "Nombre empresa:"},
                                                     {'C', "Régimen general:"},
                                                     {'O', "Descargos:"},
                                                     {'F', "Precio 1:"},
                                                     {'T', "Servicio:"},
                                                     {'I', "I.T.B.M. (Reducido 1)"},
                                                     {'L', "Nombre de categoría 2 de inventario:"},
                                                     {'M', "Monto (factor):"},
                                                     {'D', "Ver campo texto 06"},
                                                     {'B', "Longitud de línea 10:"},
                                                     {'S', "Prefijo:"},
                                                     {'V', "Host:"}};
        // The captions have to be visible at this size, so a page that outgrows it fails here.
        u.screen(1366, 768);
        for (const auto& [letter, caption] : tabs) {
            openTab(u, letter);
            EXPECT_TRUE(u.shows(caption)) << caption;
            u.shot(std::string("configuration-company-") + letter + ".png");
        }
        u.click("Cancelar");
    });
}

}  // namespace shop::mainprog
