/*
 * Asks where the shop's data are, tries the answer by opening them, and only then writes it to the
 * station's settings. The window works on copies of the settings. Accepting runs openData and then
 * writeSettings, and a failure in either keeps the window open. Before existing settings may be
 * changed, the user must show a right in the shop, or know the database password when the shop
 * cannot be reached. The session is shared state: a successful trial leaves it on the new
 * database, so a failed write has to bring the old one back.
 */
#include "portal/credentials.h"

#include <algorithm>
#include <array>
#include <functional>
#include <memory>
#include <utility>

#include "data/company/company.h"
#include "data/company/countries.h"
#include "data/company/station.h"
#include "data/company/station_file.h"
#include "data/database/open.h"
#include "data/database/opening_dialogs.h"
#include "data/users/login.h"
#include "runtime/host/files.h"
#include "runtime/host/folders.h"
#include "runtime/host/region.h"
#include "runtime/host/system.h"
#include "runtime/session.h"
#include "runtime/store/known_servers.h"
#include "runtime/values/sortkey.h"
#include "runtime/windows/window.h"

using namespace ui;

namespace shop::portal {

namespace {

constexpr const char* section = "Sistemas";
// The order must match settingsOf: writeSettings pairs the two lists by index, and a swap would
// store values under the wrong names.
constexpr std::array keys = {"server", "database", "user", "password", "driver", "port"};
constexpr const char* certificateKey = "certificado";

// Looks for the key and not for its value, so "pais" with nothing after it counts as answered. Its
// case in the file does not matter.
bool countryKnown() {
    const auto known = stationFile().keys(section);
    return std::any_of(known.begin(), known.end(), [](const std::string& key) { return qv::lower(key) == "pais"; });
}

// The pointers lead into the server passed in, which must outlive the list. Values are in the
// order of the keys above.
std::vector<std::string*> settingsOf(qv::Server& server) {
    return {&server.server, &server.database, &server.user, &server.password, &server.driver, &server.port};
}

/** The country that this computer is set to, if we know its conventions. */
std::string proposedCountry() {
    static constexpr std::pair<const char*, const char*> codes[] = {
        {"VE", "58"},  {"CO", "57"},  {"PA", "507"}, {"MX", "52"},  {"PE", "51"},  {"HN", "504"}, {"SV", "503"},
        {"DO", "809"}, {"NI", "505"}, {"AR", "54"},  {"CL", "56"},  {"EC", "593"}, {"GT", "502"}, {"PY", "595"},
        {"UY", "598"}, {"PR", "787"}, {"AW", "297"}, {"CW", "599"}, {"CR", "506"}, {"ES", "34"}};
    // A region of "PA" proposes "507". One that is not in the table proposes "*", the entry that
    // countryChoices puts first.
    const std::string region = host::region();
    const auto found = std::find_if(std::begin(codes), std::end(codes), [&](auto& c) { return region == c.first; });
    return found == std::end(codes) ? "*" : found->second;
}

std::vector<Choice> countryChoices() {
    std::vector<Choice> choices;
    for (const Country& country : countries()) choices.push_back({country.name, country.code});
    std::ranges::sort(choices, [](const Choice& a, const Choice& b) {
        const bool aOther = a.value.text == "*", bOther = b.value.text == "*";  // proposed when none is known: first
        return aOther != bOther ? aOther : qv::compareTexts(a.text.text, b.text.text) < 0;
    });
    return choices;
}

/** How many of the six settings are filled in. */
std::size_t filledSettings(qv::Server server) {
    // The server comes by value because settingsOf needs one that can be changed.
    return static_cast<std::size_t>(
        std::ranges::count_if(settingsOf(server), [](auto* text) { return !text->empty(); }));
}

/** Opens the database on this server for the session. Answers why it could not, or an empty text. */
std::string openData(const qv::Server& server, const std::string& certificate) {
    ShopData data = stationData();
    data.server = server;
    data.certificate = certificate;
    qv::knowServer(server, certificate);  // in place of what was typed before
    return openShop(qv::Session::current(), data, openingOnScreen()).message;
}

/** Writes the database settings. False: that failed, and the user was told. */
bool writeSettings(qv::Server server, const std::string& certificate, const std::string* country) {
    // Called after the chosen database has been opened. The country is null when it was not asked,
    // and its setting then stays untouched.
    host::Ini file = stationFile();
    const auto values = settingsOf(server);
    for (std::size_t i = 0; i < keys.size(); ++i) file.set(section, keys[i], *values[i]);
    // An empty fingerprint is written only over an earlier one, so a station that never had one
    // gets no such key.
    if (!certificate.empty() || !stationSetting(certificateKey).empty()) file.set(section, certificateKey, certificate);
    if (country) file.set(section, "pais", *country == "*" ? "" : *country);
    if (file.save()) {
        // The settings in memory must follow the file, since credentialsKnown and stationData are
        // asked again later.
        loadStation();
        return true;
    }
    // The session is already on the new database here, while the settings in memory are still the
    // old ones. If those were complete, the old database is opened again.
    if (credentialsKnown())
        openData(stationData().server, stationSetting(certificateKey));  // the main program would not find the others
    message("No se pudo escribir la configuración de la estación (Quorvis.ini) en|" +
                host::fromPath(host::programFolder()) + "|Revise los permisos de la carpeta.",
            Icon::error);
    return false;
}

bool reachable() {
    try {
        // Called only to see whether it throws; the answer itself is not used.
        company();
        return true;
    } catch (const std::exception&) { return false; }
}

bool knowsDatabasePassword(const std::string& password) {
    if (password.empty()) return true;  // a file of this computer has none
    std::string typed;
    Window w("Conexión con la base de datos");
    w.text("Para cambiarla indique la clave actual de la base de datos.");
    w.entry("Clave:", typed, "s20").password();
    // A wrong password is cleared and the window stays open, so the user can try again until
    // cancelling.
    w.save("&Aceptar", [&] {
        if (typed == password) return true;
        w.passes({"Clave desconocida", typed});
        typed.clear();
        return false;
    });
    w.cancel("&Cancelar");
    return w.run();
}

/** Adds the server's fields. A password belongs to its server and is never tried on another one. */
void addServerFields(Window& w, qv::Server& server, std::string& certificate, const std::function<bool()>& shown) {
    // The controls edit the caller's server and certificate directly, so both must outlive the
    // window.
    const auto entry = [&](const char* caption, std::string& value, const char* picture) -> Control& {
        return w.entry(caption, value, picture).size(200).showIf(shown);
    };
    // Remembers the last accepted name, and shares it between copies of this function. Going from
    // "a" to "b" clears the password; accepting "b" again leaves the newly typed one alone.
    entry("Server :", server.server, "s100").accepted([&server, before = std::make_shared<std::string>(server.server)] {
        if (std::exchange(*before, server.server) != server.server) server.password.clear();
    });
    entry("Database :", server.database, "s50").beside();
    entry("User :", server.user, "s20");
    entry("Password :", server.password, "s20").beside().password();
    entry("Driver :", server.driver, "s40");
    entry("Port :", server.port, "s5").beside();
    entry("Certificado :", certificate, "s80")
        .tip(
            "Opcional: la huella SHA-1 del certificado del servidor.|Con ella solo ese servidor recibe la clave,|"
            "y nadie lee lo que se envía por la red.");
}

}  // namespace

bool mayChangeCredentials() {
    // Incomplete settings lead to no shop that could be asked for a right, so whoever is setting
    // up the station may go on.
    if (!credentialsKnown()) return true;
    if (reachable()) return Autorizacion(&SecUsuML::accecon, "Ud. no está autorizado para cambiar la conexión.");
    return knowsDatabasePassword(stationData().server.password);
}

bool wantsToMend(const std::string& problem) {
    // The password is asked only after a "yes", because && stops at the first refusal.
    return ask(problem + "|¿Desea revisar los datos de conexión?", false, "Mensaje de Error") &&
           knowsDatabasePassword(stationData().server.password);
}

bool credentialsKnown() {
    // None filled in means data on this computer, all six mean a server. A count between them,
    // such as 3, is an unfinished entry and makes the portal ask.
    const std::size_t count = filledSettings(stationData().server);
    return (count == 0 || count == keys.size()) && countryKnown();
}

bool Credentials_MySQL() {
    enum : std::int32_t { here = 1, onServer };
    qv::Server server = stationData().server;
    std::string certificate = stationSetting(certificateKey);
    const bool asksCountry = !countryKnown();
    // When only the country is missing, the place is not asked and the window shows just the
    // country.
    bool asksPlace = !asksCountry || filledSettings(server) < keys.size();
    // Must be worked out before the driver and port get their defaults below. Otherwise a new
    // station, with 0 settings filled in, would count the defaults and start on "En un servidor".
    std::int32_t place = filledSettings(server) ? onServer : here;
    std::string country = proposedCountry();
    if (server.driver.empty()) server.driver = host::serverDriver();
    if (server.port.empty()) server.port = "3306";

    Window w(asksCountry ? "Bienvenido a Quorvis" : "Conexión con la base de datos");
    w.alone();
    w.drop("País:", country, countryChoices()).hidden(!asksCountry);
    w.option("Los datos están:", place, {{"En este equipo", +here}, {"En un servidor", +onServer}}).showIf([&] {
        return asksPlace;
    });
    addServerFields(w, server, certificate, [&] { return asksPlace && place == onServer; });
    w.save("Aceptar", [&] {
        // For data on this computer a default server and no fingerprint are used, so what is left
        // in the hidden fields is neither tried nor written.
        const qv::Server chosen = place == onServer ? server : qv::Server();
        const std::string expected = place == onServer ? certificate : "";
        const std::string problem = openData(chosen, expected);
        if (problem.empty()) return writeSettings(chosen, expected, asksCountry ? &country : nullptr);
        // If the place was not asked, a failure first offers to mend the settings. Accepting that
        // shows the hidden fields, and the next press tries what they hold.
        if (asksPlace)
            message(problem, Icon::error);
        else
            asksPlace = wantsToMend(problem);
        return false;
    });
    w.cancel("Cancelar");
    return w.run();
}

}  // namespace shop::portal
