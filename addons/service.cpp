/*
 * Turns a request text into a SOAP call over HTTP, and the XML reply into an answer whose fields
 * are parted by '|'. Both public functions split the request at '\r', check its shape, build
 * escaped XML from it and hand that to ask, which posts it and checks the reply before they read
 * from it. No state is kept between calls: the time limits are read from KelbAdds.ini anew, and
 * the address and credentials come with the request's first line.
 */
#include "addons/service.h"

#include <algorithm>
#include <pugixml.hpp>

#include "addons/request/electronic.h"
#include "addons/request/request.h"
#include "addons/settings.h"
#include "runtime/http/client.h"

namespace fiscal {
namespace {

using Names = std::vector<const char*>;

// The service's own words: whoever connects another service changes them here. The lists follow the fields of the
// request; what has no name is not sent.
constexpr char NAMESPACE[] = "urn:factura-electronica";
constexpr char ACTION[] = "urn:factura-electronica/IService/";
constexpr char STATUS[] = "EstatusFactura", SEND[] = "EnviarFactura";
constexpr char TAXES[] = "Impuestos", TAX[] = "Impuesto", CUSTOMER[] = "Cliente", OPERATION[] = "Operacion";
constexpr char ITEMS[] = "Items", ITEM[] = "Item", DOCUMENT[] = "Documento";
// The order is that of the request's first line. The seventh name is empty because that field is
// the address ask posts to. Since words hides the third to sixth fields by position, a new field
// belongs behind these seven.
const Names SERVICE_FIELDS{"Pais", "NumFiscal", "Usuario", "Clave", "TokenEmpresa", "TokenPassword", ""};
const Names TAX_FIELDS{"Codigo", "Base", "Tasa", "Monto"};
// The seventh field of the customer's line has no name but keeps its place; without the empty
// string, NumFiscal and the names after it would take the value of the field before theirs.
const Names CUSTOMER_FIELDS{"Codigo", "Nombre",    "Nombre1",    "Apellido1",  "Nombre2",     "Apellido2",
                            "",       "NumFiscal", "Direccion1", "Direccion2", "Telefono",    "Correo",
                            "Pais",   "Entidad1",  "Entidad2",   "Entidad3",   "CodigoPostal"};
const Names OPERATION_FIELDS{"TipoFac",         "PrefijoVTA",    "Consecutivo",  "DesdeRgo",      "TipoFacBoleta",
                             "FechaE",          "FechaV",        "OrdenC",       "CancelE",       "CancelC",
                             "CancelT",         "CancelA",       "CancelTips",   "Descont1",      "Descont2",
                             "TotalTAX",        "TotalItems",    "SaldoFactura", "TotalExento",   "totalGravable",
                             "TotalGravable0",  "DesctoParcial", "TotalFactura", "NroFacturaDev", "UUIDNroFacturaDev",
                             "FechaFacturaDev", "TipoDevol"};
const Names ITEM_FIELDS{"Signo", "Codigo",   "Descripcion", "Exento",    "Cantidad",    "Precio",
                        "Neto",  "Impuesto", "Tasa",        "Descuento", "Comentarios", "Unidad"};
constexpr char CODE[] = "Codigo", MESSAGE[] = "Mensaje", IDENTIFIER[] = "UUID", DATE[] = "Fecha",
               RESULT[] = "Resultado";
constexpr char NUMBER[] = "Numero";

// Takes Windows-1252 and gives UTF-8 fit for the content of an element: 0xF1 becomes C3 B1.
// Control characters turn into spaces, since XML 1.0 forbids most of them. The test for c >= 0
// spares the bytes of multi-byte characters, which are negative where char is signed.
std::string escape(const std::string& windows) {
    std::string text;
    for (const char c : utf8(windowsPath(windows))) {
        if (c == '&')
            text += "&amp;";
        else if (c == '<')
            text += "&lt;";
        else if (c == '>')
            text += "&gt;";
        else
            text += c >= 0 && c < ' ' ? ' ' : c;
    }
    return text;
}

std::string element(const std::string& name, const std::string& content) {
    return '<' + name + '>' + content + "</" + name + '>';
}

// Pairs names and values by position and stops at the shorter list, so surplus fields are dropped
// and absent ones give no element. A field that is present but empty still gives an empty element.
std::string elements(const Names& names, const Parts& values) {
    std::string text;
    for (std::size_t i = 0; i < std::min(names.size(), values.size()); ++i) {
        if (*names[i]) text += element(names[i], escape(values[i]));
    }
    return text;
}

// Goes on behind each replacement, so what it has written is not searched again. The old text must
// not be empty: it would be found at every position, and the text would grow without end.
void replaceAll(std::string& text, std::string_view old, std::string_view with) {
    for (std::size_t at = 0; (at = text.find(old, at)) != std::string::npos; at += with.size())
        text.replace(at, old.size(), with);
}

/** The text of the first element of that name, whatever its prefix; empty without one. As a field of our answer. */
std::string value(const pugi::xml_document& xml, std::string_view name) {
    const pugi::xml_node found = xml.find_node([name](const pugi::xml_node& node) {
        // Without a colon find gives npos, and npos + 1 is 0, so the whole name is compared;
        // "a:Codigo" is compared as "Codigo".
        const std::string_view tag = node.name();
        return node.type() == pugi::node_element && tag.substr(tag.find(':') + 1) == name;
    });
    std::string text;
    for (const pugi::xml_node& piece : found.children()) text += piece.value();  // plain text and CDATA
    return answerField(text);
}

/** A service may quote what it refuses; its words are shown to the cashier, and user, password and tokens must not be. */
std::string words(const pugi::xml_document& xml, std::string_view name, const Parts& service) {
    std::string text = value(xml, name);
    Parts secrets(service.begin() + 2, service.begin() + 6);
    // The longest go first: with "abcd" and "abcdef" as secrets, the other order would leave
    // "***ef" in the text.
    std::ranges::sort(secrets, std::greater(), &std::string::size);  // one may be part of another
    for (const std::string& secret : secrets)
        if (secret.size() > 3) replaceAll(text, secret, "***");  // shorter ones are in many a word
    return text;
}

/** Calls the service and answers its reply, which always holds a code. */
pugi::xml_document ask(const char* operation, const std::string& content, const Parts& service,
                       const std::filesystem::path& folder) {
    const Values settings(folder / "KelbAdds.ini");
    http::Request request{service[6], "POST"};
    request.headers = {"Content-Type: text/xml; charset=utf-8",
                       "SOAPAction: \"" + std::string(ACTION) + operation + '"'};
    request.connectSeconds = int(settings.number("SegundosConexion", 10));
    request.seconds = int(settings.number("SegundosRespuesta", 30));
    request.body =
        "<?xml version=\"1.0\" encoding=\"utf-8\"?>"
        "<s:Envelope xmlns:s=\"http://schemas.xmlsoap.org/soap/envelope/\"><s:Body><" +
        std::string(operation) + " xmlns=\"" + NAMESPACE + "\">" + elements(SERVICE_FIELDS, service) + content + "</" +
        operation + "></s:Body></s:Envelope>";
    const http::Answer answer = http::send(request);
    if (answer.trouble == http::Trouble::noConnection) throw Failure(OFFLINE);
    pugi::xml_document xml;
    if (!answer.good() || !xml.load_buffer(answer.body.data(), answer.body.size())) throw Failure(FAILED);
    const std::string code = value(xml, CODE);
    // Callers put the code into their answer unchecked, so it has to be a plain number here: "200"
    // passes, "-1" and "E01" do not. Nine digits stay below 2^31.
    if (code.empty() || code.size() > 9 || code.find_first_not_of("0123456789") != std::string::npos)
        throw Failure(FAILED);
    return xml;
}

// Afterwards service[0] to service[6] and lines[1] can be read without a further check, which ask
// and words rely on.
Parts readService(const Parts& lines) {
    Parts service = split(lines[0], '|');
    if (service.size() < 7 || lines.size() < 2) throw Failure("La solicitud no dice qué servicio usar.");
    return service;
}

// Fills up with spaces but does not cut: an identifier of 36 characters gets 4 spaces, one of 45
// keeps its length.
std::string padded(std::string text, std::size_t size) {
    text.resize(std::max(text.size(), size), ' ');
    return text;
}

}  // namespace

std::string documentStatus(std::string_view request, const std::filesystem::path& folder) {
    const Parts lines = split(request, '\r');
    const Parts service = readService(lines);
    const std::string document = lines[1].substr(0, lines[1].find('\n'));
    const pugi::xml_document answer = ask(STATUS, element(DOCUMENT, escape(document)), service, folder);
    const std::string status = value(answer, CODE) + '|' + words(answer, MESSAGE, service);
    const std::string identifier = value(answer, IDENTIFIER);
    // The answer has two fields without an identifier and four with one.
    return identifier.empty() ? status : status + '|' + identifier + '|' + value(answer, DATE);
}

std::string sendDocument(std::string_view request, const std::filesystem::path& folder) {
    const Parts lines = split(request, '\r');
    const Parts service = readService(lines);
    if (service[0] != "57") throw Failure("La factura electrónica por servicio no está disponible en este país.");
    if (lines.size() < 5 || lines[4].empty()) throw Failure("La factura electrónica no tiene renglones.");
    std::string taxes, items;
    for (const std::string& tax : split(lines[1], '\t')) {
        if (!tax.empty()) taxes += element(TAX, elements(TAX_FIELDS, split(tax, '\x02')));
    }
    for (std::size_t i = 4; i < lines.size(); ++i) {
        if (!lines[i].empty()) items += element(ITEM, elements(ITEM_FIELDS, split(lines[i], '|')));
    }
    const std::string content =
        element(TAXES, taxes) + element(CUSTOMER, elements(CUSTOMER_FIELDS, split(lines[2], '|'))) +
        element(OPERATION, elements(OPERATION_FIELDS, split(lines[3], '|'))) + element(ITEMS, items);
    const pugi::xml_document answer = ask(SEND, content, service, folder);
    return value(answer, CODE) + '|' + padded(value(answer, IDENTIFIER), 40) + '|' + padded(value(answer, DATE), 19) +
           '|' + words(answer, RESULT, service) + '|' + words(answer, MESSAGE, service) + '|' + value(answer, NUMBER);
}

}  // namespace fiscal
