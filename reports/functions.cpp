#include "reports/functions.h"

#include <algorithm>

#include "data/company/session.h"
#include "data/tables/atributosxproducto.h"
#include "data/tables/inventml.h"
#include "reports/dialogs/dialogs.h"
#include "runtime/store/records.h"
#include "runtime/values/picture.h"
#include "runtime/values/words.h"

std::string Rellenar(std::string_view text) {
    const std::string_view words = qv::clip(text);
    const std::size_t length = qv::length(words);
    const std::string stars(length < 120 ? (120 - length) / 2 : 0, '*');
    return stars + std::string(words) + stars;
}

std::string RellenarDerecha(std::string_view text) {
    const std::string_view words = qv::clip(text);
    const std::size_t length = qv::length(words);
    return std::string(words) + std::string(length < 120 ? 120 - length : 0, '*');
}

std::string ConvBC(std::string_view amount) {
    std::string plain;
    for (const char c : amount)
        if ((c >= '0' && c <= '9') || c == '.' || c == '-') plain += c;
    const bool valid = plain.find_first_of("0123456789") != plain.npos && plain.find('-', 1) == plain.npos &&
                       std::ranges::count(plain, '.') <= 1;
    const std::string_view sign = qv::clip(dct->multiplica_divide.str());
    if (!valid || (!sign.empty() && sign != "*" && sign != "/")) return "Error";
    const qv::Number factor = dct->factorconversion, value = qv::Number::of(plain);
    return qv::Picture("n-_19.2").show((sign == "*" ? value * factor : value / factor).rounded(2));
}

std::string AtributoxProducto(std::string_view product, std::string_view attribute) {
    AtributosxProducto pca;
    pca.codpro = product;
    pca.field("ID").write(qv::Value(attribute));
    if (!qv::get(pca)) return {};
    const std::string value(qv::clip(pca.valor.str()));
    if (pca.tipo == "N") return qv::Number::of(value).plain();
    qv::Value day;
    if (pca.tipo == "F") return qv::Picture("d06").read(value, day) ? day.asText() : std::string();
    return pca.tipo == "A" || pca.tipo == "T" ? value : std::string();
}

void addFunction(Launch& run, std::string_view name) {
    using Values = std::span<const qv::Value>;
    print::Report& report = run.report;
    if (name == "MontoEscrito")
        report.function(
            "MontoEscrito", 1, [](Values in) { return qv::amountInWords(in[0].asNumber()); },
            "Convierte Nro. en Monto Escrito", "@S120");
    else if (name == "Rellenar")
        report.function(
            "Rellenar", 1, [](Values in) { return Rellenar(in[0].asText()); }, "Rellenar de Asteriscos (*)", "@S120");
    else if (name == "RellenarDerecha")
        report.function(
            "RellenarDerecha", 1, [](Values in) { return RellenarDerecha(in[0].asText()); },
            "Rellena de asteriscos solamente a la derecha", "@S120");
    else if (name == "ConvBC")
        report.function(
            "ConvBC", 1, [](Values in) { return ConvBC(in[0].asText()); }, "Convierte monto a otra moneda", "@n-17.2");
    else if (name == "AtributoxProducto")
        report.function(
            "AtributoxProducto", 1,
            [&product = run.record<InventML>("INV")](Values in) {
                return AtributoxProducto(product.codpro.str(), in[0].asText());
            },
            "Devuelve el valor del atributo de un producto", "@S80");
    else
        addWindow(run, name);
}
