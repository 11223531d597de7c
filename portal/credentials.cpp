#include "portal/credentials.h"

#include <algorithm>
#include <array>
#include <utility>

#include "data/company/company.h"
#include "data/company/countries.h"
#include "data/company/station.h"
#include "data/lookups/opening.h"
#include "data/tables/open.h"
#include "data/users/login.h"
#include "runtime/host/folders.h"
#include "runtime/host/ini.h"
#include "runtime/host/region.h"
#include "runtime/session.h"
#include "runtime/windows/window.h"

using namespace ui;

namespace {

constexpr const char* section = "Sistemas";
constexpr std::array keys = {"server", "database", "user", "password", "driver", "port"};

host::Ini station() { return host::Ini(host::programFolder() / "Quorvis.ini"); }

bool countryKnown() {
    const auto known = station().keys(section);
    return std::any_of(known.begin(), known.end(), [](const std::string& key) { return qv::lower(key) == "pais"; });
}

std::vector<std::string*> texts(qv::Server& server) {
    return {&server.server, &server.database, &server.user, &server.password, &server.driver, &server.port};
}

/** The country that this computer is set to, if we know its conventions. */
std::string proposedCountry() {
    static constexpr std::pair<const char*, const char*> codes[] = {
        {"VE", "58"},  {"CO", "57"},  {"PA", "507"}, {"MX", "52"},  {"PE", "51"},  {"HN", "504"}, {"SV", "503"},
        {"DO", "809"}, {"NI", "505"}, {"AR", "54"},  {"CL", "56"},  {"EC", "593"}, {"GT", "502"}, {"PY", "595"},
        {"UY", "598"}, {"PR", "787"}, {"AW", "297"}, {"CW", "599"}, {"CR", "506"}, {"ES", "34"}};
    const std::string region = host::region();
    const auto found = std::find_if(std::begin(codes), std::end(codes), [&](auto& c) { return region == c.first; });
    return found == std::end(codes) ? "*" : found->second;
}

std::vector<Choice> countryChoices() {
    std::vector<Choice> choices;
    for (const Country& country : countries()) choices.push_back({country.name, country.code});
    return choices;
}

/** Only what could be opened is written. */
bool useAndWrite(const qv::Server& server, const std::string* country) {
    ShopData data = stationData();
    data.server = server;
    const Opened opened = openShop(qv::Session::current(), data, openingOnScreen());
    if (!opened) {
        message(opened.message, Icon::error);
        return false;
    }
    host::Ini file = station();
    qv::Server written = server;
    const auto values = texts(written);
    for (std::size_t i = 0; i < keys.size(); ++i) file.set(section, keys[i], *values[i]);
    if (country) file.set(section, "pais", *country == "*" ? "" : *country);
    if (file.save()) return loadStation(), true;
    message("No se pudo escribir la configuración de la estación (Quorvis.ini) en|" + host::programFolder().string() +
                "|Revise los permisos de la carpeta.",
            Icon::error);
    return false;
}

bool reachable() {
    try {
        company();
        return true;
    } catch (const std::exception&) { return false; }
}

bool knowsDatabasePassword(const std::string& password) {
    if (password.empty()) return true;  // a file of this computer has none
    std::string typed;
    Window w("Conexión con la base de datos");
    w.text("Para cambiarla indique la clave actual de la base de datos.");
    auto& field = w.entry("Clave:", typed, "s20").password();
    w.save("&Aceptar", [&] {
        if (typed == password) return true;
        message("Clave desconocida");
        typed.clear();
        w.focus(field);
        return false;
    });
    w.cancel("&Cancelar");
    return w.run();
}

}  // namespace

bool mayChangeCredentials() {
    if (!credentialsKnown()) return true;
    if (reachable()) return Autorizacion(&SecUsuML::accecon, "Ud. no está autorizado para cambiar la conexión.");
    return knowsDatabasePassword(stationData().server.password);
}

bool credentialsKnown() {
    qv::Server server = stationData().server;
    const auto values = texts(server);
    const auto empty = std::count_if(values.begin(), values.end(), [](std::string* text) { return text->empty(); });
    return (empty == 0 || empty == static_cast<std::ptrdiff_t>(keys.size())) && countryKnown();
}

bool Credentials_MySQL() {
    qv::Server server = stationData().server;
    const auto values = texts(server);
    const bool any = std::any_of(values.begin(), values.end(), [](std::string* text) { return !text->empty(); });
    const bool all = std::none_of(values.begin(), values.end(), [](std::string* text) { return text->empty(); });
    const bool asksCountry = !countryKnown(), asksPlace = !(all && asksCountry);
    std::int32_t place = any ? 2 : 1;
    std::string country = proposedCountry();
    std::string host = server.server;
    if (server.driver.empty()) server.driver = "MariaDB Unicode";
    if (server.port.empty()) server.port = "3306";

    Window w("Bienvenido a Quorvis");
    const auto onServer = [&] { return place == 2 && asksPlace; };
    w.alone();
    w.drop("País:", country, countryChoices()).showIf([&] { return asksCountry; });
    w.option("Los datos están:", place, {{"En este equipo", 1}, {"En un servidor", 2}}).showIf([&] {
        return asksPlace;
    });
    w.entry("Server :", server.server, "s100").showIf(onServer).accepted([&] {
        if (std::exchange(host, server.server) != server.server)
            server.password.clear();  // it belongs to the other one
    });
    w.entry("Database :", server.database, "s50").showIf(onServer);
    w.entry("User :", server.user, "s20").showIf(onServer);
    w.entry("Password :", server.password, "s20").password().showIf(onServer);
    w.entry("Driver :", server.driver, "s40").showIf(onServer);
    w.entry("Port :", server.port, "s5").showIf(onServer);
    w.save("Aceptar", [&] {
        const qv::Server chosen = place == 2 ? server : qv::Server();
        return useAndWrite(chosen, asksCountry ? &country : nullptr);
    });
    w.cancel("Cancelar");
    return w.run();
}
