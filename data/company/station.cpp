#include "data/company/station.h"

#include <map>
#include <stdexcept>
#include <vector>

#include "data/company/format_files.h"
#include "data/company/station_file.h"
#include "data/company/version.h"
#include "runtime/error.h"
#include "runtime/host/encoding.h"
#include "runtime/host/files.h"
#include "runtime/host/folders.h"
#include "runtime/host/ini.h"
#include "runtime/session.h"

namespace shop {

namespace {

constexpr const char* general = "Sistemas";
constexpr const char* invoice = "Factura Electronica";
constexpr const char* invoiceTests = "Factura Electronica demo";

constexpr StationKey keys[] = {
    {general, "RutaDatos", "GLO:RUTADATOS"},
    {general, "Reportes", "GLO:RUTAREPORTES"},
    {general, "Fotos", "GLO:RUTAFOTOS"},
    {general, "RutaTransfer", "DCT:RUTATRANSFER"},
    {general, "RutaDatosNomina", "GLO:RUTADATOSNOMINA"},
    {general, "RutaDatosContabilidad", "DCT:RUTADATOSCONTAB"},
    {general, "Colombia", "GLO:RUTACOLOMBIA"},
    {general, "Towind", "DCT:SERVTO"},
    {general, "server", "DCT:SERVER_MYSQL", SavedBy::portal},
    {general, "database", "DCT:DATABASE_MYSQL", SavedBy::portal},
    {general, "user", "DCT:USER_MYSQL", SavedBy::portal},
    {general, "password", "DCT:PASSWORD_MYSQL", SavedBy::portal},
    {general, "driver", "DCT:DRIVER_MYSQL", SavedBy::portal},
    {general, "port", "DCT:PORT_MYSQL", SavedBy::portal},
    {general, "pais", "DCT:PAISLICENCIA", SavedBy::portal},
    {general, "tipofactura", "GLO:TIPOFACTURA"},
    {general, "usacaja", "DCT:USACAJA"},
    {general, "Departamento", "DCT:DEPARTAMENTO"},
    {general, "Grupo1", "DCT:GRUPOINV1"},
    {general, "Grupo2", "DCT:GRUPOINV2"},
    {general, "Grupo3", "DCT:GRUPOINV3"},
    {general, "Grupo4", "DCT:GRUPOINV4"},
    {general, "Grupo5", "DCT:GRUPOINV5"},
    {general, "Grupo6", "DCT:GRUPOINV6"},
    {general, "Grupo7", "DCT:GRUPOINV7"},
    {general, "Grupo8", "DCT:GRUPOINV8"},
    {general, "Grupo9", "DCT:GRUPOINV9"},
    {general, "Grupo10", "DCT:GRUPOINV10"},
    {general, "Impfiscal", "GLO:IMPFISCAL", SavedBy::settings},
    {invoice, "Activa", "GLO:IMPELECTRONICA", SavedBy::settings},
    {general, "Gaveta", "GLO:GAVETA", SavedBy::settings},
    {general, "Copias", "GLO:COPIAS", SavedBy::settings},
    {general, "PuertoFiscal", "GLO:PUERTOFISCAL", SavedBy::settings},
    {general, "PuertoGaveta", "GLO:PUERTOGAVETA", SavedBy::settings},
    {general, "Visor", "GLO:VISOR", SavedBy::settings},
    {general, "PuertoVisor", "GLO:PUERTOVISOR", SavedBy::settings},
    {general, "termicafiscal", "GLO:TERMICAFISCAL", SavedBy::settings},
    {general, "ivafiscal", "GLO:IVAFISCAL", SavedBy::settings},
    {general, "chequefactura", "GLO:CHEQUEFACTURA", SavedBy::settings},
    {general, "Estacion", "DCT:ESTACION", SavedBy::settings},
    {general, "Sucursal", "DCT:SUCURSAL", SavedBy::settings},
    {general, "StringGaveta", "DCT:STRINGAVETA", SavedBy::settings},
    {general, "MsgVisorL1", "DCT:MSGVISORL1", SavedBy::settings},
    {general, "MsgVisorL2", "DCT:MSGVISORL2", SavedBy::settings},
    {general, "VisorComaPunto", "DCT:VISORCOMAPUNTO", SavedBy::settings},
    {general, "NroAutoriza", "DCT:NROAUTORIZA", SavedBy::settings},
    {general, "FechaAutoriza", "DCT:FECHAAUTORIZA", SavedBy::settings},
    {general, "NroPtoEmision", "DCT:NROPTOEMISION", SavedBy::settings},
    {general, "Codenfacfis", "DCT:CODENFACFIS", SavedBy::settings},
    {general, "usane", "DCT:USANE", SavedBy::settings},
    {general, "RptCierreD", "DCT:RPTCIERREDIARIO", SavedBy::settings},
    {general, "AF1", "DCT:AF1", SavedBy::settings},
    {general, "AF2", "DCT:AF2", SavedBy::settings},
    {general, "AF3", "DCT:AF3", SavedBy::settings},
    {general, "AF4", "DCT:AF4", SavedBy::settings},
    {general, "AF5", "DCT:AF5", SavedBy::settings},
    {general, "AF6", "DCT:AF6", SavedBy::settings},
    {general, "AF7", "DCT:AF7", SavedBy::settings},
    {general, "AF8", "DCT:AF8", SavedBy::settings},
    {general, "AF9", "DCT:AF9", SavedBy::settings},
    {general, "AF10", "DCT:AF10", SavedBy::settings},
    {general, "AF11", "DCT:AF11", SavedBy::settings},
    {general, "AF12", "DCT:AF12", SavedBy::settings},
    {invoice, "ModoPrueba", "GLO:MODOPRUEBA", SavedBy::invoices},
    {invoice, "SQLSERVER", "DCT:SQLSERVERCR", SavedBy::invoices},
    {invoice, "Server", "DCT:SERVERCR", SavedBy::invoices},
    {invoice, "Database", "DCT:DATABASECR", SavedBy::invoices},
    {invoice, "User", "DCT:USERCR", SavedBy::invoices},
    {invoice, "Password", "DCT:PASSWORDCR", SavedBy::invoices},
    {invoice, "Driver", "DCT:DRIVERCR", SavedBy::invoices},
    {invoice, "Port", "DCT:PORTCR", SavedBy::invoices},
    {nullptr, "tokenEmpresa", "GLO:TOKENEMPRESA", SavedBy::invoices},
    {nullptr, "tokenPassword", "GLO:TOKENPASSWORD", SavedBy::invoices},
    {nullptr, "Url", "GLO:URL", SavedBy::invoices},
    {nullptr, "Usuario", "DCT:USUARIOFACTELECT", SavedBy::invoices},
    {nullptr, "Clave", "DCT:CLAVEFACTELECT", SavedBy::invoices},
    {nullptr, "email", "DCT:CORREOFACTELECT", SavedBy::invoices},
    {nullptr, "Prefijo", "DCT:PREFIJOFACTELECT", SavedBy::invoices},
    {nullptr, "Desde", "DCT:DESDEFACTELECT", SavedBy::invoices},
    {nullptr, "Hasta", "DCT:HASTAFACTELECT", SavedBy::invoices},
    {nullptr, "UltCorrelativo", "DCT:ULTIMAFACTURAELECTRONICA", SavedBy::invoices},
    {nullptr, "Prefijo_NC", "DCT:PREFIJOFACTELECT_NC", SavedBy::invoices},
    {nullptr, "Desde_NC", "DCT:DESDEFACTELECT_NC", SavedBy::invoices},
    {nullptr, "Hasta_NC", "DCT:HASTAFACTELECT_NC", SavedBy::invoices},
    {nullptr, "UltCorrelativo_NC", "DCT:ULTIMAFACTURAELECTRONICA_NC", SavedBy::invoices},
    {nullptr, "Prefijo_ND", "DCT:PREFIJOFACTELECT_ND", SavedBy::invoices},
    {nullptr, "Desde_ND", "DCT:DESDEFACTELECT_ND", SavedBy::invoices},
    {nullptr, "Hasta_ND", "DCT:HASTAFACTELECT_ND", SavedBy::invoices},
    {nullptr, "UltCorrelativo_ND", "DCT:ULTIMAFACTURAELECTRONICA_ND", SavedBy::invoices},
};

using enum PrintedKind::Tab;
// clang-format off
constexpr PrintedKind kinds[] = {
    {{sales, 1}, "Factura:", "factura", &Dct::factura,
     "impfactura", "impfac*", &Dct::impfactura, &Dct::impfacpuerto, &Dct::impfaccopia, &Dct::impfacpapel},
    {{inventory, 1}, "Ajustes de inventario:", "ajustesinventario", &Dct::ajustesinventario,
     "impajustesinventario", nullptr, &Dct::impajustesinventario,
     &Dct::impajuinvpuerto, &Dct::impajuinvcopia, &Dct::impajuinvpapel},
    {{inventory, 2}, "Cargos al  inventario:", "cargosalinventario", &Dct::cargosalinventario,
     "impcargosalinventario", nullptr, &Dct::impcargosinventario,
     &Dct::impcarinvpuerto, &Dct::impcarinvcopia, &Dct::impcarinvpapel},
    {{purchases, 1}, "Compra:", "compra", &Dct::compra,
     "impcompra", nullptr, &Dct::impcompra, &Dct::impcompuerto, &Dct::impcomcopia, &Dct::impcompapel},
    {{inventory, 3}, "Descargos del inventario:", "descargosdelinventario", &Dct::descargosdelinventario,
     "impdescargosdelinventario", nullptr, &Dct::impdescargosdelinventario,
     &Dct::impdespuerto, &Dct::impdescopia, &Dct::impdespapel},
    {{purchases, 2}, "Devolución compra:", "devolucioncompra", &Dct::devolucioncompra,
     "impdevolucioncompra", nullptr, &Dct::impdevolucioncompra,
     &Dct::impdevcompuerto, &Dct::impdevcomcopia, &Dct::impdevcompapel},
    {{sales, 4}, "Devolución factura:", "devolucionfactura", &Dct::devolucionfactura,
     "impdevolucionfactura", nullptr, &Dct::impdevolucionfactura,
     &Dct::impdevfacpuerto, &Dct::impdevfaccopia, &Dct::impdevfacpapel},
    {{notShown, 1}, "Nota entrega con precios:", "notaentregaprecios", &Dct::notaentregaprecios,
     "impnotaentregaprecios", nullptr, &Dct::impnotaentregaprecios,
     &Dct::impnotentprpuerto, &Dct::impnotentprcopia, &Dct::impnotentprpapel},
    {{sales, 6}, "Nota entrega:", "notaentrega", &Dct::notaentrega,
     "impnotaentrega", nullptr, &Dct::impnotaentrega,
     &Dct::impnotentpuerto, &Dct::impnotentcopia, &Dct::impnotentpapel},
    {{purchases, 3}, "Nota de entrega\no remisión compra:", "notaentregacompra", &Dct::notaentregacompra,
     "impnotaentregacompra", nullptr, &Dct::impnotaentregacompra,
     &Dct::impnotentcompuerto, &Dct::impnotentcomcopia, &Dct::impnotentcompapel},
    {{purchases, 5}, "Orden de compra\na proveedor:", "ordendecompra", &Dct::ordendecompra,
     "impordendecompra", nullptr, &Dct::impordendecompra,
     &Dct::impordcompuerto, &Dct::impordcomcopia, &Dct::impordcompapel},
    {{sales, 8}, "Pedidos de clientes:", "pedidosdecliente", &Dct::pedidosdecliente,
     "imppedidosdecliente", nullptr, &Dct::imppedidosdecliente,
     &Dct::imppedclipuerto, &Dct::imppedclicopia, &Dct::imppedclipapel},
    {{sales, 9}, "Presup/Cotiz.:", "presupuesto", &Dct::presupuesto,
     "imppresupuesto", nullptr, &Dct::imppresupuesto, &Dct::impprespuerto, &Dct::impprescopia, &Dct::impprespapel},
    {{inventory, 4}, "Traslados o traspasos\nentre depósitos:", "trasladosentredepositos", &Dct::trasladosentredepositos,
     "imptrasladosentredepositos", nullptr, &Dct::imptrasladosentredepositos,
     &Dct::imptradeppuerto, &Dct::imptradepcopia, &Dct::imptradeppapel},
    {{accounts, 1}, "Edo. cuenta CxC:", "edocuentacxc", &Dct::edocuentacxc,
     "impedocuentacxc", nullptr, &Dct::impedocuentacxc,
     &Dct::impedocxcpuerto, &Dct::impedocxccopia, &Dct::impedocxcpapel},
    {{accounts, 2}, "Edo. cuenta CxP:", "edocuentacxp", &Dct::edocuentacxp,
     "impedocuentacxp", nullptr, &Dct::impedocuentacxp,
     &Dct::impedocxppuerto, &Dct::impedocxpcopia, &Dct::impedocxppapel},
    {{accounts, 3}, "Giros o letras de cambio:", "giros", &Dct::giros,
     "impgiros", nullptr, &Dct::impgiros, &Dct::impgirospuerto, &Dct::impgiroscopia, &Dct::impgirospapel},
    {{accounts, 4}, "Notas de crédito:", "nc", &Dct::nc,
     "impnc", nullptr, &Dct::impnc, &Dct::impncpuerto, &Dct::impnccopia, &Dct::impncpapel},
    {{accounts, 5}, "Notas de débito:", "nd", &Dct::nd,
     "impnd", nullptr, &Dct::impnd, &Dct::impndpuerto, &Dct::impndcopia, &Dct::impndpapel},
    {{accounts, 6}, "Recibo de nota de crédito:", "recibonc", &Dct::recibonc,
     "imprecibonc", nullptr, &Dct::imprecibonc,
     &Dct::impreciboncpuerto, &Dct::imprecibonccopia, &Dct::impreciboncpapel},
    {{accounts, 7}, "Recibo de caja:", "recibodecaja", &Dct::recibodecaja,
     "imprecibodecaja", nullptr, &Dct::imprecibodecaja,
     &Dct::imprecibodecajapuerto, &Dct::imprecibodecajacopia, &Dct::imprecibodecajapapel},
    {{purchases, 6}, "Solicitud de precios:", "solicitud", &Dct::solicitud,
     "impsolicitud", nullptr, &Dct::impsolicitud,
     &Dct::impsolicitudpuerto, &Dct::impsolicitudcopia, &Dct::impsolicitudpapel},
    {{sales, 7}, "Devolución nota entrega:", "devolucionneventas", &Dct::devolucionneventas,
     "impdevolucionneventas", nullptr, &Dct::impdevolucionneventas,
     &Dct::impdevolucionneventaspuerto, &Dct::impdevolucionneventascopia, &Dct::impdevolucionneventaspapel},
    {{purchases, 4}, "Devolución nota de entrega\no remisión compra:", "devolucionnecompras", &Dct::devolucionnecompras,
     "impdevolucionnecompras", nullptr, &Dct::impdevolucionnecompras,
     &Dct::impdevolucionnecompraspuerto, &Dct::impdevolucionnecomprascopia, &Dct::impdevolucionnecompraspapel},
    {{accounts, 8}, "Notas de débito CxP:", "ndcxp", &Dct::ndcxp,
     "IMPNDCXP", nullptr, &Dct::impndcxp, &Dct::impndcxppuerto, &Dct::impndcxpcopia, &Dct::impndcxppapel},
    {{sales, 3}, "Formato NE Fac.:", "nefac", &Dct::nefac,
     "impnefac", nullptr, &Dct::impnefac,
     &Dct::impnefacpuerto, &Dct::impnefaccopia, &Dct::impnefacpapel, "NE Factura:"},
    {{banks, 3}, "Depósito banco:", nullptr, &Dct::combandp,
     "impcombandp", nullptr, &Dct::impcombandp,
     &Dct::impcombandppuerto, &Dct::impcombandpcopia, &Dct::impcombandppapel},
    {{banks, 4}, "Nota débito banco:", nullptr, &Dct::combannd,
     "impcombannd", nullptr, &Dct::impcombannd,
     &Dct::impcombanndpuerto, &Dct::impcombanndcopia, &Dct::impcombanndpapel},
    {{banks, 5}, "Nota crédito banco:", nullptr, &Dct::combannc,
     "impcombannc", nullptr, &Dct::impcombannc,
     &Dct::impcombanncpuerto, &Dct::impcombannccopia, &Dct::impcombanncpapel},
    {{accounts, 9}, "Retención en la fuente CxP:", "retfuentecom", &Dct::retfuentecom,
     "impretfuentecom", nullptr, &Dct::impretfuentecom,
     &Dct::impretfuentecompuerto, &Dct::impretfuentecomcopia, &Dct::impretfuentecompapel},
    {{sales, 5}, "Factura en espera:", "facturaespera", &Dct::facturaespera,
     "impfacturaespera", nullptr, &Dct::impfacturaespera,
     &Dct::impfacturaesperapuerto, &Dct::impfacturaesperacopia, &Dct::impfacturaesperapapel},
    {{accounts, 10}, "Programador de pagos:", "propago", &Dct::formatoprgpagos,
     "imppropago", nullptr, &Dct::formatoprgpagosimpresora,
     &Dct::formatoprgpagospuerto, &Dct::formatoprgpagoscopia, &Dct::formatoprgpagospapel},
    {{accounts, 11}, "Programador de cobros:", "procobro", &Dct::formatoprgcobros,
     "impprocobro", nullptr, &Dct::formatoprgcobrosimpresora,
     &Dct::formatoprgcobrospuerto, &Dct::formatoprgcobroscopia, &Dct::formatoprgcobrospapel},
    {{purchases, 7}, "Retención sobre", "proretimp", &Dct::formatoretimp,
     "impproretimp", nullptr, &Dct::formatoretimpimpresora,
     &Dct::formatoretimppuerto, &Dct::formatoretimpcopia, &Dct::formatoretimppapel},
    {{sales, 2}, "Factura 2:", "factura2", &Dct::factura2,
     "impfactura2", "impfac*2", &Dct::impfactura2, &Dct::impfacpuerto2, &Dct::impfaccopia2, &Dct::impfacpapel2},
    {{banks, 1}, "Cheque que se cobra:", nullptr, nullptr,
     "impchequecobro", nullptr, &Dct::impchequecobro,
     &Dct::impchequecobropuerto, &Dct::impchequecobrocopia, &Dct::impchequecobropapel},
    {{banks, 2}, "Cheque que se paga:", nullptr, nullptr,
     "impchequepago", nullptr, &Dct::impchequepago,
     &Dct::impchequepagopuerto, &Dct::impchequepagocopia, &Dct::impchequepagopapel},
};
// clang-format on

/** A key with its present value; `loaded` remembers what the file said. */
struct Entry {
    std::string section, key;
    qv::Variable value;
    SavedBy savedBy;
    const StationKey* listed = nullptr;  // null: it belongs to a printed kind
    std::string name() const { return qv::lower(section + "/" + key); }
};
struct Loaded {
    std::map<std::string, std::string> values;
};

void addPrinter(std::vector<Entry>& all, const PrintedKind& kind) {
    const auto add = [&](const std::string& key, PrintedKind::Text text) {
        all.push_back({general, key, (*dct).*text, SavedBy::settings});
    };
    const std::string others = kind.otherKeys ? kind.otherKeys : std::string(kind.printerKey) + "*";
    const auto other = [&](const char* word) { return std::string(others).replace(others.find('*'), 1, word); };
    if (kind.formatKey) add(kind.formatKey, kind.format);
    add(kind.printerKey, kind.printer);
    add(other("Puerto"), kind.port);
    add(other("Copia"), kind.copies);
    add(other("Papel"), kind.paper);
}

std::vector<Entry> entries() {
    std::vector<Entry> all;
    for (const StationKey& key : keys) all.push_back({key.sectionNow(), key.key, key.value(), key.savedBy, &key});
    for (const PrintedKind& kind : kinds) addPrinter(all, kind);
    return all;
}

bool saysSomething(std::string_view line) {
    line = line.substr(std::min(line.find_first_not_of(" \t\r"), line.size()));
    line = line.substr(0, line.find_last_not_of(" \t\r") + 1);
    const bool section = line.starts_with('[') && line.ends_with(']');
    return line.empty() || section || line.front() == ';' || line.front() == '#' || line.find('=') != line.npos;
}

/** A power cut can leave zeros or half a line. Taken for a new station's file, it would lead away from the shop's data. */
bool isDamaged(const host::Ini& file, std::string_view bytes) {
    if (!file.keys(general).empty()) return false;
    const std::string text = host::fromUtf16(bytes).value_or(std::string(bytes));
    std::string_view rest = text;
    if (rest.starts_with("\xEF\xBB\xBF")) rest.remove_prefix(3);
    while (!rest.empty()) {
        const std::size_t end = std::min(rest.find('\n'), rest.size());
        if (!saysSomething(rest.substr(0, end))) return true;
        rest.remove_prefix(std::min(end + 1, rest.size()));
    }
    return false;
}

host::Ini readable() {
    std::error_code error;
    if (std::filesystem::exists(stationFilePath(), error) &&
        (!std::filesystem::is_regular_file(stationFilePath(), error) || !host::readFile(stationFilePath())))
        throw qv::Error("No se puede leer la configuración de esta estación. Revise los permisos del archivo " +
                        host::fromPath(stationFilePath()) + ".");
    host::Ini file(stationFilePath());
    if (isDamaged(file, host::readFile(stationFilePath()).value_or("")))
        throw qv::Error(
            "El archivo " + host::fromPath(stationFilePath()) +
            " está dañado: le falta la configuración de esta estación. Recupérelo de una copia. Si el equipo "
            "es nuevo, bórrelo.");
    const std::vector<std::string> astray = file.keys("");
    if (!astray.empty() && (file.keys(general).empty() || !file.get("", "server").empty()))
        throw qv::Error("En el archivo " + host::fromPath(stationFilePath()) + " falta la línea [Sistemas] antes de «" +
                        astray.front() + "=». Escríbala y abra el programa de nuevo.");
    return file;
}

template <class Wanted>
void load(Wanted wanted) {
    const host::Ini file = readable();
    Loaded& loaded = qv::Session::current().shared<Loaded>();
    for (const Entry& entry : entries()) {
        if (!wanted(entry)) continue;
        entry.value.write(qv::Value(file.get(entry.section, entry.key)));
        loaded.values[entry.name()] = entry.value.read().asText();
    }
}

/** Writes the chosen entries that are missing or changed here, and `more`, in one save. */
template <class Chosen>
void save(Chosen chosen, const std::vector<StationValue>& more) {
    host::Ini file = readable();
    std::map<std::string, std::string>& loaded = qv::Session::current().shared<Loaded>().values;
    std::map<std::string, std::string> saved;
    for (const Entry& entry : entries()) {
        if (!chosen(entry)) continue;
        const std::string name = entry.name(), value = entry.value.read().asText();
        const auto old = loaded.find(name);
        const bool missing = file.get(entry.section, entry.key, "\n") == "\n";  // no value holds a line break
        if (!missing && old != loaded.end() && old->second == value) continue;
        file.set(entry.section, entry.key, value);
        saved[name] = value;
    }
    for (const StationValue& one : more) file.set(one.section, one.key, one.value);
    if (!file.save())
        throw qv::Error("No se pudo guardar la configuración de esta estación. Revise los permisos del archivo " +
                        host::fromPath(stationFilePath()) + ".");
    for (auto& [name, value] : saved) loaded[name] = value;
}

std::string_view formatOf(const PrintedKind& kind) { return kind.format ? qv::clip(((*dct).*kind.format).str()) : ""; }

std::filesystem::path resolved(std::string_view format) { return host::toPath(formatFile(format)).lexically_normal(); }

std::optional<FormatPrinter> printerOf(const PrintedKind& kind) {
    const auto text = [](PrintedKind::Text field) { return std::string(qv::clip(((*dct).*field).str())); };
    const auto number = [&](PrintedKind::Text field) { return static_cast<int>(qv::Number::of(text(field)).whole()); };
    if (text(kind.printer).empty() || text(kind.port).empty()) return std::nullopt;
    return FormatPrinter{text(kind.printer), text(kind.port), number(kind.copies), number(kind.paper)};
}

}  // namespace

std::span<const StationKey> stationKeys() { return keys; }
std::span<const PrintedKind> printedKinds() { return kinds; }

const char* StationKey::sectionNow() const { return section ? section : glo->modoprueba ? invoiceTests : invoice; }

qv::Variable StationKey::value() const {
    const std::string_view name = variable;
    const qv::Record& record = name.starts_with("GLO:") ? static_cast<qv::Record&>(*glo) : *dct;
    return record.field(name.substr(4));
}

void loadStation() {
    glo->rutaprog = host::fromPath(host::programFolder());
    glo->splashtxt = "Versión " + programVersion();
    load([](const Entry& entry) { return entry.key != "usacaja" || glo->coduser.empty(); });
    loadInvoiceService();  // its section is known only now
    if (glo->impelectronica) glo->impfiscal = 0;
}

void loadInvoiceService() {
    load([](const Entry& entry) { return entry.savedBy == SavedBy::invoices && entry.key != "ModoPrueba"; });
}

void readElectronicSettings() {
    load([](const Entry& entry) { return entry.key == "Activa" || entry.key == "ModoPrueba"; });
    loadInvoiceService();
}

void saveStation(SavedBy who, const std::vector<StationValue>& more) {
    for (const PrintedKind& kind : kinds)  // a printer without a port would not be taken
        if (Dct& d = *dct; (d.*kind.port).empty()) d.*kind.port = d.*kind.printer;
    save([who](const Entry& entry) { return entry.savedBy == who; }, more);
}

void saveStationValues(const std::vector<StationValue>& values) {
    save([](const Entry&) { return false; }, values);
}

void saveStationKeys(bool (*chosen)(const StationKey&)) {
    save([chosen](const Entry& entry) { return entry.listed && chosen(*entry.listed); }, {});
}

std::optional<FormatPrinter> printerOf(std::string_view format, PrintedKind::Text ownKind) {
    const auto namesFormat = [&](const PrintedKind& kind) {
        return !qv::clip(format).empty() && !formatOf(kind).empty() && resolved(formatOf(kind)) == resolved(format);
    };
    const auto hasPrinter = [](const PrintedKind& kind) { return !((*dct).*kind.printer).empty(); };
    for (const PrintedKind& kind : kinds)
        if (kind.printer == ownKind && hasPrinter(kind) && (formatOf(kind).empty() || namesFormat(kind)))
            return printerOf(kind);
    for (const PrintedKind& kind : kinds)
        if (hasPrinter(kind) && namesFormat(kind)) return printerOf(kind);
    return std::nullopt;
}

std::optional<FormatPrinter> printerOf(PrintedKind::Text wanted) {
    for (const PrintedKind& kind : kinds)
        if (kind.printer == wanted) return printerOf(kind);
    return std::nullopt;
}

}  // namespace shop
