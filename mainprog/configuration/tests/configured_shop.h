/*
 * Prepares the state that the tests of the configuration windows start from, and offers helpers to
 * play a script, fill an entry and read back what was stored. The constructor writes the tables,
 * the company row and the station's key first and loads them afterwards, so that memory and
 * storage agree when a test begins.
 */
#pragma once
#include "data/company/company.h"
#include "data/company/period.h"
#include "data/company/station.h"
#include "data/company/station_file.h"
#include "mainprog/configuration/configuration.h"
#include "tests/support/till.h"

namespace shop::mainprog {

/** A till whose company record passes the checks of its window, in a month that is open. */
class ConfiguredShop : public Till {
  public:
    ConfiguredShop() {
        for (const char* name : {"CONFIGFISCAL", "TIPOSIMPRESORA", "SECUSUNOTIFY", "SECUSUDNOTIFY", "SECUSUBNOTIFY"})
            qv::createTable(*business, *qv::findTable(name));
        ConfigFiscal cfi;
        cfi.codigo = "1";
        qv::insert(cfi);
        setCompany([](ParameML& par) {
            par.nombre = "Comercial Andina";
            par.idimpuesto = "IVA";
            par.titprecio1 = "Detal", par.titprecio2 = "Mayor", par.titprecio3 = "Especial";
            par.nomcat1 = "Departamento", par.nomcat2 = "Grupo", par.nomcat3 = "Linea";
            par.precioventad = 1;
            // Last month is closed, which leaves the current month open for sales dated today.
            par.feccierre = lastDayOfMonthBefore(1);
        });
        setting("Estacion", "01", "Sistemas");
        dct->fechaproceso = qv::Date::today();
        dct->accarc = dct->accecon = true;
        loadStation();
        loadCompany();
        add(product("P1", 100, 50));
    }

    // Moves the month first and takes its end afterwards, as months differ in length.
    static qv::Date lastDayOfMonthBefore(int months) { return endOfMonth(qv::Date::today().addMonths(-months)); }
    // A missing key reads "none", which tells it from a key that is there but empty.
    static std::string stationKey(const char* key, const char* section = "Sistemas") {
        return stationFile().get(section, key, "none");
    }
    static ConfigFiscal fiscalRow() {
        ConfigFiscal cfi;
        cfi.codigo = "1";
        qv::get(cfi);
        return cfi;
    }

    /** Plays the script in a window, and answers whether that was accepted. */
    static bool use(bool (*window)(), ui::Hook<void(ui::User&)> script) {
        // Stays false unless the window returns true.
        bool accepted = false;
        ui::play([&] { accepted = window(); }, std::move(script));
        return accepted;
    }
    // Empties the entry before typing; the Tab then leaves it, which triggers its check.
    static void enter(ui::User& u, const char* caption, const std::string& text) {
        u.click(caption);
        u.press(ui::key::Ctrl + 'A');
        u.press(ui::key::Delete);
        u.type(text + "\t");
    }
    static void openTab(ui::User& u, char letter) { u.press(ui::key::Alt + letter); }
};

}  // namespace shop::mainprog

// The prefix is left empty, so a suite can be instantiated this way only once.
#define ON_SQLITE(suite) INSTANTIATE_TEST_SUITE_P(, suite, testing::Values(qv::Dialect::sqlite))
