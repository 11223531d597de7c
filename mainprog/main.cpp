#include <algorithm>
#include <filesystem>
#include <string_view>

#include "data/lookups/lookups.h"
#include "data/tables/zonas.h"
#include "runtime/host/folders.h"
#include "runtime/host/ini.h"
#include "runtime/session.h"
#include "runtime/store/schema.h"
#include "runtime/values/picture.h"
#include "runtime/windows/driver.h"

namespace {

/** Where the station's settings say: on a server when they name one, else in a file of this computer. */
std::unique_ptr<qv::Connection> openStationDatabase() {
    const host::Ini station(host::programFolder() / "Quorvis.ini");
    const auto setting = [&](const char* key) { return station.get("Sistemas", key); };
    const qv::Server server{setting("server"),   setting("database"), setting("user"),
                            setting("password"), setting("driver"),   setting("port")};
    const auto all = {&server.server, &server.database, &server.user, &server.password, &server.driver, &server.port};
    const auto missing = std::count_if(all.begin(), all.end(), [](const std::string* text) { return text->empty(); });
    if (missing == 6) return qv::openFile((host::dataFolder() / "Quorvis.db").string());
    if (missing) throw std::runtime_error("Faltan datos de conexión en la configuración de la estación (Quorvis.ini).");
    return qv::openServer(server);
}

/** With its tables as this program knows them. */
void openDatabase() {
    qv::Session& session = qv::Session::current();
    session.connect = [](qv::Session& own) { own.stores.business = own.own(openStationDatabase()); };
    session.connect(session);
    qv::Connection& database = *session.stores.business;
    if (!qv::storedTables(database).contains("CFZONA")) qv::createTable(database, Zonas::description());
}

void addFirstZone() {
    Zonas zon;
    if (qv::first(zon, Zonas::keyzon01)) return;
    zon.prime();
    zon.codzon = "01";
    zon.nombre = "UNICA";
    qv::insert(zon);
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
        openDatabase();
        addFirstZone();
        ui::topBar("Empresa para Demostración", {"Estación 01", qv::show(qv::Date::today(), "d06")});
        Zonas zon;
        if (count > 2 && std::string_view(arguments[1]) == "--tour")
            tour(arguments[2]);
        else
            Zonas_Brw(ui::Request::Change, zon);
        return 0;
    });
}
