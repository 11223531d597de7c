/*
 * Small windows that the main program offers by name: the working date, two notices for work that
 * is not done here, and a map search in the browser. Each window edits local or global values
 * through its controls, and run() tells whether the user accepted. The map window turns its texts
 * into a page address by way of mapPage, which encodes the query and answers nothing for a base it
 * does not accept. registerUtilities must run before a menu can find the windows by name.
 */
#include "mainprog/utilities/utilities.h"

#include "data/company/date_range.h"
#include "data/company/processing_date.h"
#include "data/company/session.h"
#include "data/menu/registry.h"
#include "data/programs/programs.h"
#include "runtime/values/picture.h"

using namespace ui;

namespace shop::mainprog {

namespace {

// Percent-encodes byte by byte, so a letter of several bytes becomes several groups. A space is
// byte 32, 32 / 16 = 2 and 32 % 16 = 0, which gives "%20"; a colon is 58, which gives "%3A".
std::string encodedForQuery(std::string_view text) {
    constexpr std::string_view plain = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-._~";
    constexpr std::string_view hex = "0123456789ABCDEF";
    std::string encoded;
    for (const char c : text) {
        // A plain char can be negative, and the divisions below would then index outside the hex
        // digits.
        const auto byte = static_cast<unsigned char>(c);
        if (plain.find(c) != std::string_view::npos)
            encoded += c;
        else
            encoded += {'%', hex[byte / 16], hex[byte % 16]};
    }
    return encoded;
}

std::string trimmed(const qv::TextField& text) { return std::string(qv::clip(text.str())); }

}  // namespace

void CambioFecha() {
    // A copy is edited, so cancelling leaves the processing date as it was.
    qv::Date date = dct->fechaproceso;
    Window w("Fecha proceso");
    dateEntry(w, "Indique la fecha de proceso:", date);
    w.save("&Aceptar", [&] {
        const qv::Date today = qv::Date::today();
        // An empty date is refused, but today is put in its place, so that accepting a second time
        // succeeds.
        if (!date) {
            w.passes({"No ha indicado la fecha de proceso", date});
            date = today;
            return false;
        }
        // The question comes only for a date after today, because || stops at the first true side.
        // A "no" keeps the window open with the date in focus.
        const bool meant = date <= today || ask("La fecha " + qv::show(date, "d06") +
                                                " es posterior a hoy.|¿Desea trabajar con ella de todas formas?");
        if (!meant) w.focus(date);
        return meant;
    });
    w.cancel("&Cancelar");
    if (w.run()) chooseProcessingDate(date);
}

void SeniatTXT_Win() {
    if (PideFechadesdeHasta(glo->fechadesde, glo->fechahasta,
                            {.fromCaption = "Fecha Desde:", .toCaption = "Fecha Hasta:"}))
        message("Esta versión no genera el archivo de la declaración informativa.", Icon::info);
}

void Reconversion_WIN() {
    Window w("Proceso de reconversión monetaria");
    w.text(
        "Este proceso convierte los datos en el sistema a la nueva forma monetaria. Es requisito indispensable, "
        "tomar un respaldo de la información existente.");
    w.text(
        "Para mantener la información anterior al proceso de reconversión, debe copiar los programas y los datos en "
        "otra carpeta por ejemplo 'QuorHistorico', y redireccionar las rutas del archivo Quorvis.ini");
    w.text(
        "Así como también debe crear otro icono de acceso a ese programa, con la finalidad de poder consultar "
        "cualquier información que Ud. desee en moneda anterior");
    w.text(
        "Si  utilizó atributos de productos en los cuales se definieron montos no serán convertidos por este "
        "proceso, debe convertirlos Ud. manualmente.");
    w.ok("&Aceptar").icon("check");
    w.cancel("&Cancelar").icon("x");
    if (w.run()) message("Esta versión no realiza la reconversión monetaria. No se cambió ningún dato.", Icon::info);
}

std::optional<std::string> mapPage(std::string_view base, std::string_view query) {
    const std::string address = qv::lower(base);
    if (!address.starts_with("https://") && !address.starts_with("http://")) return std::nullopt;
    return std::string(qv::clip(base)) + "?q=" + encodedForQuery(query);
}

void GoogleMaps() {
    qv::Text<20> first = "Valdoria", second = "LOMA TARNELA";
    qv::Text<200> base = "https://www.google.com/maps";
    // Reads the base when a button is pressed, so an edited URL counts from the next search on.
    const auto search = [&](const std::string& query) {
        if (const auto page = mapPage(base.str(), query))
            openPage(*page);
        else
            message("La URL debe comenzar con https:// o http://");
    };
    Window w("Google Maps");
    w.entry("Dir 1:", first, "s20");
    w.button("Mapa", [&] { search(trimmed(first)); }).tip("Mapa de la dirección 1").beside();
    w.entry("Dir 2:", second, "s20");
    w.button("Mapa", [&] { search(trimmed(second)); }).tip("Mapa de la dirección 2").beside();
    w.button("Direcciones", [&] {
         // Both addresses go into one query and are encoded together:
         // "from%3AValdoria%20to%3ALOMA%20TARNELA" for the initial texts.
         search("from:" + trimmed(first) + " to:" + trimmed(second));
     }).tip("Cómo llegar de la dirección 1 a la dirección 2");
    w.entry("URL:", base, "s200").size(360);
    w.cancel("&Salir");
    w.run();
}

void registerUtilities() {
    // The text is what a menu looks up, so it must stay the same when a function is renamed. A new
    // window needs its own line here.
    registerProcedure("CambioFecha", CambioFecha);
    registerProcedure("SeniatTXT_Win", SeniatTXT_Win);
    registerProcedure("Reconversion_WIN", Reconversion_WIN);
    registerProcedure("GoogleMaps", GoogleMaps);
}

}  // namespace shop::mainprog
