/*
 * Switches electronic invoicing on or off and edits what the country's way of sending needs: the
 * connection to the invoice tables, or access to the service with its number ranges. The entries
 * change `dct` and `glo` in place, and the switches among them decide which others show. "Aceptar"
 * asks first, then saves the keys that isEditedHere lets through; SettingsWindow::run loads the
 * station again when the window closes.
 */
#include <string>
#include <string_view>

#include "mainprog/configuration/configuration.h"
#include "mainprog/configuration/settings_window.h"

using namespace ui;

namespace shop::mainprog {

namespace {

/** In this country invoices are written to tables, from which another system sends them; in all others a service gets them. */
bool byTables() { return dct->paislicencia == "502"; }

bool active() { return glo->impelectronica; }

/** Which keys "Aceptar" writes: an inactive electronic invoice leaves all but its switch as they are. */
bool isEditedHere(const StationKey& key) {
    const std::string_view name = key.key;
    if (name == "Activa") return true;
    if (!active() || key.savedBy != SavedBy::invoices) return false;
    // Keys without a section, and ModoPrueba, belong to the service; the rest belong to the
    // tables. A country that writes to tables therefore leaves the service's keys as stored, and
    // the other way round.
    const bool ofService = !key.section || name == "ModoPrueba";
    if (!byTables()) return ofService;
    // SQLSERVER is written whichever way it is set. The other table keys are written only with a
    // server of their own, as the shop's connection is just shown.
    return !ofService && (name == "SQLSERVER" || dct->sqlservercr);
}

void addNumberRange(SettingsWindow& w, const char* title, const std::string& suffix) {
    constexpr int width = 130;
    w.group(title);
    w.number("Último Correlativo", dct->field("ULTIMAFACTURAELECTRONICA" + suffix), "n_10").size(width).showIf(active);
    w.entry("Prefijo", dct->field("PREFIJOFACTELECT" + suffix)).size(width).showIf(active);
    w.entry("Desde", dct->field("DESDEFACTELECT" + suffix), "n_10").size(width).showIf(active);
    w.entry("Hasta", dct->field("HASTAFACTELECT" + suffix), "n_10").size(width).showIf(active);
}

void addService(SettingsWindow& w) {
    w.check("¿Modo prueba?", glo->modoprueba).beside().showIf(active).accepted(loadInvoiceService);
    w.group("Acceso al servicio");
    w.entry("Token empresa", glo->tokenempresa).password().showIf(active);
    w.entry("Token password", glo->tokenpassword).password().showIf(active);
    w.entry("URL", glo->url).showIf(active);
    w.entry("Usuario", dct->usuariofactelect).showIf(active);
    w.entry("Contraseña", dct->clavefactelect).password().showIf(active);
    w.entry("Correo Electrónico", dct->correofactelect).showIf([] { return active() && glo->modoprueba; });
    w.band();
    addNumberRange(w, "Facturación :", "");
    w.column();
    addNumberRange(w, "NC de Venta :", "_NC");
    w.column();
    addNumberRange(w, "ND de Venta :", "_ND");
}

constexpr struct {
    const char *caption, *name;
} connectionFields[] = {{"Server :", "SERVER"},     {"Database :", "DATABASE"}, {"User :", "USER"},
                        {"Password :", "PASSWORD"}, {"Driver :", "DRIVER"},     {"Port :", "PORT"}};

/** Without a server of their own the tables lie in the shop's database, whose connection is only shown. */
void addConnection(SettingsWindow& w) {
    w.group("Base de datos de las facturas");
    // The choice just made is put back after loadInvoiceService, so that loading cannot undo the
    // click.
    w.check("¿Utilizar conexión por SQL Server?", dct->sqlservercr).showIf(active).accepted([] {
        const auto chosen = dct->sqlservercr;
        loadInvoiceService();
        dct->sqlservercr = chosen;
    });
    // Both sets of entries are made and the switch decides which one shows: "SERVER" stands for
    // SERVERCR, which can be edited, and for SERVER_MYSQL, which is locked.
    for (const bool ownServer : {true, false})
        for (const auto& [caption, name] : connectionFields) {
            Control& entry = w.entry(caption, dct->field(name + std::string(ownServer ? "CR" : "_MYSQL")));
            entry.locked(!ownServer).showIf([ownServer] { return active() && (dct->sqlservercr != 0) == ownServer; });
            if (std::string_view(name) == "PASSWORD") entry.password();
        }
}

/** What the connection to the tables' own server is made from; empty when there is none. */
std::string connectionSettings() {
    // The line break after each value keeps "ab", "c" apart from "a", "bc", so that comparing two
    // such texts finds a change in any field.
    std::string settings;
    if (byTables() && active() && dct->sqlservercr)
        for (const auto& field : connectionFields)
            settings += dct->field(field.name + std::string("CR")).read().asText() + '\n';
    return settings;
}

}  // namespace

bool FacturaElectronicaConfig() {
    SettingsWindow w("Configuración de Facturación electrónica", "FacturaElectronicaConfig");
    // Taken after the constructor has loaded the station and before anything can be edited.
    // Turning the own server off gives an empty text, which also counts as a new connection.
    const std::string connectionBefore = connectionSettings();
    if (!active()) glo->modoprueba = 0;

    w.group();
    w.check("¿Facturación Electrónica activada?", glo->impelectronica).accepted([] {
        if (active()) loadInvoiceService();
    });
    if (byTables())
        addConnection(w);
    else
        addService(w);

    w.save("&Aceptar", [&] {
        if (!ask("¿Desea salvar los valores modificados?", false, "Pregunta...")) return;
        saveStationKeys(isEditedHere);
        if (connectionSettings() != connectionBefore)
            message("La nueva conexión vale desde el próximo inicio del programa.", Icon::info);
    });
    w.cancel("&Cancelar");
    return w.run();
}

}  // namespace shop::mainprog
