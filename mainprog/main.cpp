#include <filesystem>
#include <string_view>

#include "data/company/company.h"
#include "data/company/first_rows.h"
#include "data/company/station.h"
#include "data/lookups/lookups.h"
#include "data/lookups/opening.h"
#include "data/tables/zonas.h"
#include "runtime/values/picture.h"
#include "runtime/windows/driver.h"

namespace {

/** The settings of the station, the data of its shop, and the rows that a new one starts with. */
void openStation() {
    loadStation();
    const Opened opened = openShop(qv::Session::current(), stationData(), openingOnScreen());
    if (!opened) throw std::runtime_error(opened.message);
    firstRows();
    loadCompany();
    loadFiscalPrinter();
    std::vector<std::string> facts{qv::show(qv::Date::today(), "d06")};
    if (!dct->estacion.empty()) facts.insert(facts.begin(), "Estación " + dct->estacion);
    ui::topBar(glo->nombre, facts);
}

/** A user who looks around, for machines without a screen; leaves pictures. */
void tour(const std::filesystem::path& folder) {
    const auto picture = [&](const char* name) { return (std::filesystem::absolute(folder) / name).string(); };
    Zonas zon;
    ui::play([&] { Zonas_Brw(ui::Request::Change, zon); },
             [&](ui::User& u) {
                 static constexpr const char* names[] = {"Centro",  "Norte",    "Sur",       "Este",
                                                         "Oeste",   "Colón",    "Chiriquí",  "Coclé",
                                                         "Herrera", "Veraguas", "Los Santos"};
                 u.click("Agregar");
                 int code = 2;
                 for (const char* name : names) {
                     u.type((code < 10 ? "0" : "") + std::to_string(code) + "\t" + name);
                     u.click("Aceptar");
                     if (++code < 13) u.click("Agregar");
                 }
                 u.type("04");
                 u.shot(picture("1-zonas.png"));
                 u.click("Modificar");
                 u.shot(picture("2-zona.png"));
                 u.press(ui::key::Esc);
                 u.click("Borrar");
                 u.shot(picture("3-pregunta.png"));
                 u.answer("No");
                 u.press(ui::key::Esc);
             });
}

}  // namespace

int main(int count, char** arguments) {
    return ui::program(count, arguments, [&] {
        openStation();
        Zonas zon;
        if (count > 2 && std::string_view(arguments[1]) == "--tour")
            tour(arguments[2]);
        else
            Zonas_Brw(ui::Request::Change, zon);
        return 0;
    });
}
