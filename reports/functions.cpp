/*
 * Adds to a report run the functions that its formats can call, as listed by the report's type.
 * Each listed name is first turned into its own name, then offered to one family of functions
 * after another until one accepts it. After that the other names are registered as aliases and a
 * caption given by the type is set. The plain functions, which turn one text into another, are
 * defined here; the windows that ask the user something come from the other families.
 */
#include "reports/functions.h"

#include <algorithm>
#include <stdexcept>

#include "data/company/session.h"
#include "data/documents/questions.h"
#include "data/tables/atributosxproducto.h"
#include "data/tables/inventml.h"
#include "reports/dialogs/dialogs.h"
#include "reports/rows/stock.h"
#include "runtime/store/records.h"
#include "runtime/values/amount_in_words.h"
#include "runtime/values/picture.h"

namespace shop::reports {

namespace {

/** Strips an amount of its commas, blanks and currency sign. */
std::string figuresOf(std::string_view amount) {
    // "$ 1,250.50" becomes "1250.50". Commas are dropped, not converted, so the amount must use
    // the point as its decimal mark: "12,50" would become "1250".
    std::string plain;
    for (const char c : amount)
        if ((c >= '0' && c <= '9') || c == '.' || c == '-') plain += c;
    return plain;
}

std::string withoutPadding(std::string text) {
    // Removes every blank, also those between characters, so it suits figures but not words.
    std::erase(text, ' ');
    return text;
}

}  // namespace

std::string Rellenar(std::string_view text) {
    const std::string_view words = qv::clip(text);
    const std::size_t length = qv::length(words);
    // The stars are shared equally between both sides: 20 characters get 50 on each side and make
    // 120, while 21 get 49 on each side and make 119. The comparison comes first because the
    // lengths are unsigned, and 120 - length would wrap to a huge number for a longer text.
    const std::string stars(length < 120 ? (120 - length) / 2 : 0, '*');
    return stars + std::string(words) + stars;
}

std::string RellenarDerecha(std::string_view text) {
    const std::string_view words = qv::clip(text);
    const std::size_t length = qv::length(words);
    // Fills up to exactly 120: a text of 21 characters gets 99 stars. A text of 120 or more is
    // answered without stars, and the comparison keeps the unsigned subtraction from wrapping.
    return std::string(words) + std::string(length < 120 ? 120 - length : 0, '*');
}

std::string AtributoxProducto(std::string_view product, std::string_view attribute) {
    AtributosxProducto pca;
    pca.codpro = product;
    // Written through field with a Value because the attribute arrives as text. Product and ID
    // together select the row, so both must be set before the read.
    pca.field("ID").write(qv::Value(attribute));
    if (!qv::get(pca)) return {};
    const std::string value(qv::clip(pca.valor.str()));
    // The type of the attribute decides how its stored text is answered: N as a plain number
    // without commas or currency sign, F as a date, A and T unchanged. A missing row, an unknown
    // type or a date that the picture cannot read gives an empty text.
    if (pca.tipo == "N") return qv::Number::of(figuresOf(value)).plain();
    qv::Value day;
    if (pca.tipo == "F") return qv::Picture("d06").read(value, day) ? day.asText() : std::string();
    return pca.tipo == "A" || pca.tipo == "T" ? value : std::string();
}

namespace {

/** The functions that take one text and answer one. */
constexpr struct {
    const char *name, *caption, *picture;
    std::string (*work)(ReportRun&, const std::string&);
} functions[] = {
    {"MontoEscrito", "Convierte Nro. en Monto Escrito", "@S120",
     [](ReportRun&, const std::string& amount) { return qv::amountInWords(qv::Value(amount).asNumber()); }},
    {"Rellenar", "Rellenar de Asteriscos (*)", "@S120",
     [](ReportRun&, const std::string& text) { return Rellenar(text); }},
    {"RellenarDerecha", "Rellena de asteriscos solamente a la derecha", "@S120",
     [](ReportRun&, const std::string& text) { return RellenarDerecha(text); }},
    {"ConvBC", "Convierte monto a otra moneda", "@n-17.2",
     [](ReportRun&, const std::string& amount) { return withoutPadding(CONVBC(amount)); }},
    {"AtributoxProducto", "Devuelve el valor del atributo de un producto", "@S80",
     [](ReportRun& run, const std::string& number) {
         // The product is not an argument of the function. It is read from the INV record at the
         // moment of the call, so the answer follows the row being printed.
         return AtributoxProducto(run.record<InventML>("INV").codpro.str(), number);
     }}};

/** A window, and another name by which formats call it. */
constexpr std::string_view otherNames[][2] = {{"SFec", "DesdeHasta"},
                                              {"SFec", "Fechas"},
                                              {"SFec", "SelecFechas"},
                                              {"SFec", "Seleccionarfechas"},
                                              {"SFec", "SleccionarFechas"},
                                              {"CodigoPostal", "CódigoPostal"},
                                              {"SeleccProveedore", "SelecClientes"},
                                              {"SeleccionarOpciones", "SelOpciones"},
                                              {"OpcionesServicios", "SeleccionarOpcionesServicios"},
                                              {"SelecDep", "SelDepartamentos"},
                                              {"SelecZON", "SeleccionaZona"},
                                              {"SelecSER", "SeleccionarServidor"},
                                              {"SelecTIPTAR", "SeleccionTipotarjeta"},
                                              {"SelecPro", "SelProducto"},
                                              {"SelecServ", "SelServicio"},
                                              {"SelecVEN", "SelecVendedorCobrador"},
                                              {"SelecVEN", "SeleccionarVendedor"},
                                              {"SelecBAN", "SeleccionarBanco"},
                                              {"SelecBAN", "SeleccionBanco"},
                                              {"SelecBEN", "SeleccionarBeneficiario"},
                                              {"SelecTIPTRAN", "SeleccionarTipTran"},
                                              {"SelecCajero", "SeleccionCaja"},
                                              {"Seleccionar_Especialidad_Brw", "SeleccionarEspecialidad"},
                                              {"TranSFecHora", "Opciones"},
                                              {"SFecBanco", "SelecFechasBancos"},
                                              {"SFecBancoMes", "SFecBancoMesTipo"},
                                              {"SMesAnioBanco", "SeleccionMesAnioBanco"},
                                              {"ResumDetalle", "SelecResumidoDetallado"},
                                              {"STercero", "NombreTercero"},
                                              {"GetCantidad", "ObtCantidad"},
                                              {"Fiscal_Parcial_Colombia", "Fiscal_Parcial"},
                                              {"Fiscal_Definitivo_Colombia", "Fiscal_Definitivo"},
                                              {"Opciones_Transa_Inevntario", "Opciones_Transacciones"}};

bool addPlain(ReportRun& run, std::string_view name) {
    for (const auto& one : functions) {
        if (name != one.name) continue;
        // The stored function keeps references, not copies. The row lives in a static table, but
        // the run must outlive its report's use of the function.
        run.report.function(
            one.name, 1, [&run, &one](std::span<const qv::Value> in) { return one.work(run, in[0].asText()); },
            one.caption, one.picture);
        // The function reads this field by itself and the format passes only the attribute, so the
        // run has to be told that the product code is needed.
        if (name == "AtributoxProducto") run.need({run.record<InventML>("INV").codpro});
        return true;
    }
    // Not an error: false lets addFunction offer the name to the next family.
    return false;
}

std::string_view ownName(std::string_view name) {
    // Names are compared in the form that plainName gives them, on both sides. "Fechas" leads to
    // SFec, for example. A name found in neither table is answered as it came, and the view then
    // still points into the caller's text, which must stay alive.
    const std::string plain = print::plainName(name);
    for (const auto& [own, other] : otherNames)
        if (plain == print::plainName(other)) return own;
    for (const auto& one : functions)
        if (plain == print::plainName(one.name)) return one.name;
    return name;
}

void addFunction(ReportRun& run, const FunctionOf& function) {
    const std::string_view name = ownName(function.name);
    // All families share one signature: they answer true if they know the name and have added it.
    // Their order is the order in which they are asked.
    constexpr bool (*families[])(ReportRun&, std::string_view) = {addPlain,   addQuestions,       addPickList,
                                                                  addOptions, addMovementOptions, addStockFunction};
    // none_of stops at the first family that answers true, so a name is added by one family at
    // most. If all refuse, the type lists a function that does not exist, and the run ends with an
    // error instead of a format that fails later.
    if (std::ranges::none_of(families, [&](auto add) { return add(run, name); }))
        throw std::logic_error("No existe la función " + function.name + ".");
    // All other names are registered, whichever of them the type used, since formats may call the
    // window by any of them. Alias and caption come after the family has added the function they
    // apply to.
    for (const auto& [own, other] : otherNames)
        if (own == name) run.report.alias(std::string(other));
    if (!function.caption.empty()) run.report.caption(function.caption);
}

}  // namespace

void addFunctions(ReportRun& run) {
    const std::vector<FunctionOf>& all = run.type.functions;
    for (const FunctionOf& function : all) addFunction(run, function);
    // The date window is added even if the type does not list it. The comparison goes through
    // ownName, so a type that lists it as "DesdeHasta" or "Fechas" does not get it twice.
    if (std::ranges::none_of(all, [](const FunctionOf& function) { return ownName(function.name) == "SFec"; }))
        addFunction(run, {"SFec"});
}

}  // namespace shop::reports
