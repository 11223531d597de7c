#include "data/company/station.h"

#include <map>
#include <stdexcept>
#include <vector>

#include "runtime/error.h"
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

constexpr PrintedKind kinds[] = {
    {"Factura:", "factura", &Dct::factura, "impfactura", "impfac*", &Dct::impfactura, &Dct::impfacpuerto,
     &Dct::impfaccopia, &Dct::impfacpapel},
    {"Ajustes de inventario:", "ajustesinventario", &Dct::ajustesinventario, "impajustesinventario", nullptr,
     &Dct::impajustesinventario, &Dct::impajuinvpuerto, &Dct::impajuinvcopia, &Dct::impajuinvpapel},
    {"Cargos al  inventario:", "cargosalinventario", &Dct::cargosalinventario, "impcargosalinventario", nullptr,
     &Dct::impcargosinventario, &Dct::impcarinvpuerto, &Dct::impcarinvcopia, &Dct::impcarinvpapel},
    {"Compra:", "compra", &Dct::compra, "impcompra", nullptr, &Dct::impcompra, &Dct::impcompuerto, &Dct::impcomcopia,
     &Dct::impcompapel},
    {"Descargos del inventario:", "descargosdelinventario", &Dct::descargosdelinventario, "impdescargosdelinventario",
     nullptr, &Dct::impdescargosdelinventario, &Dct::impdespuerto, &Dct::impdescopia, &Dct::impdespapel},
    {"Devolución compra:", "devolucioncompra", &Dct::devolucioncompra, "impdevolucioncompra", nullptr,
     &Dct::impdevolucioncompra, &Dct::impdevcompuerto, &Dct::impdevcomcopia, &Dct::impdevcompapel},
    {"Devolución factura:", "devolucionfactura", &Dct::devolucionfactura, "impdevolucionfactura", nullptr,
     &Dct::impdevolucionfactura, &Dct::impdevfacpuerto, &Dct::impdevfaccopia, &Dct::impdevfacpapel},
    {"Nota entrega con precios:", "notaentregaprecios", &Dct::notaentregaprecios, "impnotaentregaprecios", nullptr,
     &Dct::impnotaentregaprecios, &Dct::impnotentprpuerto, &Dct::impnotentprcopia, &Dct::impnotentprpapel},
    {"Nota entrega:", "notaentrega", &Dct::notaentrega, "impnotaentrega", nullptr, &Dct::impnotaentrega,
     &Dct::impnotentpuerto, &Dct::impnotentcopia, &Dct::impnotentpapel},
    {"Nota de entrega o remisión compra:", "notaentregacompra", &Dct::notaentregacompra, "impnotaentregacompra",
     nullptr, &Dct::impnotaentregacompra, &Dct::impnotentcompuerto, &Dct::impnotentcomcopia, &Dct::impnotentcompapel},
    {"Orden de compra a proveedor:", "ordendecompra", &Dct::ordendecompra, "impordendecompra", nullptr,
     &Dct::impordendecompra, &Dct::impordcompuerto, &Dct::impordcomcopia, &Dct::impordcompapel},
    {"Pedidos de clientes:", "pedidosdecliente", &Dct::pedidosdecliente, "imppedidosdecliente", nullptr,
     &Dct::imppedidosdecliente, &Dct::imppedclipuerto, &Dct::imppedclicopia, &Dct::imppedclipapel},
    {"Presup/Cotiz.:", "presupuesto", &Dct::presupuesto, "imppresupuesto", nullptr, &Dct::imppresupuesto,
     &Dct::impprespuerto, &Dct::impprescopia, &Dct::impprespapel},
    {"Traslados o traspasos entre depósitos:", "trasladosentredepositos", &Dct::trasladosentredepositos,
     "imptrasladosentredepositos", nullptr, &Dct::imptrasladosentredepositos, &Dct::imptradeppuerto,
     &Dct::imptradepcopia, &Dct::imptradeppapel},
    {"Edo. cuenta CxC:", "edocuentacxc", &Dct::edocuentacxc, "impedocuentacxc", nullptr, &Dct::impedocuentacxc,
     &Dct::impedocxcpuerto, &Dct::impedocxccopia, &Dct::impedocxcpapel},
    {"Edo. cuenta CxP:", "edocuentacxp", &Dct::edocuentacxp, "impedocuentacxp", nullptr, &Dct::impedocuentacxp,
     &Dct::impedocxppuerto, &Dct::impedocxpcopia, &Dct::impedocxppapel},
    {"Giros o letras de cambio:", "giros", &Dct::giros, "impgiros", nullptr, &Dct::impgiros, &Dct::impgirospuerto,
     &Dct::impgiroscopia, &Dct::impgirospapel},
    {"Notas de crédito:", "nc", &Dct::nc, "impnc", nullptr, &Dct::impnc, &Dct::impncpuerto, &Dct::impnccopia,
     &Dct::impncpapel},
    {"Notas de débito:", "nd", &Dct::nd, "impnd", nullptr, &Dct::impnd, &Dct::impndpuerto, &Dct::impndcopia,
     &Dct::impndpapel},
    {"Recibo de nota de crédito:", "recibonc", &Dct::recibonc, "imprecibonc", nullptr, &Dct::imprecibonc,
     &Dct::impreciboncpuerto, &Dct::imprecibonccopia, &Dct::impreciboncpapel},
    {"Recibo de caja:", "recibodecaja", &Dct::recibodecaja, "imprecibodecaja", nullptr, &Dct::imprecibodecaja,
     &Dct::imprecibodecajapuerto, &Dct::imprecibodecajacopia, &Dct::imprecibodecajapapel},
    {"Solicitud de precios:", "solicitud", &Dct::solicitud, "impsolicitud", nullptr, &Dct::impsolicitud,
     &Dct::impsolicitudpuerto, &Dct::impsolicitudcopia, &Dct::impsolicitudpapel},
    {"Devolución nota entrega:", "devolucionneventas", &Dct::devolucionneventas, "impdevolucionneventas", nullptr,
     &Dct::impdevolucionneventas, &Dct::impdevolucionneventaspuerto, &Dct::impdevolucionneventascopia,
     &Dct::impdevolucionneventaspapel},
    {"Devolución nota de entrega o remisión compra:", "devolucionnecompras", &Dct::devolucionnecompras,
     "impdevolucionnecompras", nullptr, &Dct::impdevolucionnecompras, &Dct::impdevolucionnecompraspuerto,
     &Dct::impdevolucionnecomprascopia, &Dct::impdevolucionnecompraspapel},
    {"Notas de débito CxP:", "ndcxp", &Dct::ndcxp, "IMPNDCXP", nullptr, &Dct::impndcxp, &Dct::impndcxppuerto,
     &Dct::impndcxpcopia, &Dct::impndcxppapel},
    {"Formato NE Fac.:", "nefac", &Dct::nefac, "impnefac", nullptr, &Dct::impnefac, &Dct::impnefacpuerto,
     &Dct::impnefaccopia, &Dct::impnefacpapel},
    {"Depósito banco:", nullptr, &Dct::combandp, "impcombandp", nullptr, &Dct::impcombandp, &Dct::impcombandppuerto,
     &Dct::impcombandpcopia, &Dct::impcombandppapel},
    {"Nota débito banco:", nullptr, &Dct::combannd, "impcombannd", nullptr, &Dct::impcombannd, &Dct::impcombanndpuerto,
     &Dct::impcombanndcopia, &Dct::impcombanndpapel},
    {"Nota crédito banco:", nullptr, &Dct::combannc, "impcombannc", nullptr, &Dct::impcombannc, &Dct::impcombanncpuerto,
     &Dct::impcombannccopia, &Dct::impcombanncpapel},
    {"Retención en la fuente CxP:", "retfuentecom", &Dct::retfuentecom, "impretfuentecom", nullptr,
     &Dct::impretfuentecom, &Dct::impretfuentecompuerto, &Dct::impretfuentecomcopia, &Dct::impretfuentecompapel},
    {"Factura en espera:", "facturaespera", &Dct::facturaespera, "impfacturaespera", nullptr, &Dct::impfacturaespera,
     &Dct::impfacturaesperapuerto, &Dct::impfacturaesperacopia, &Dct::impfacturaesperapapel},
    {"Programador de pagos:", "propago", &Dct::formatoprgpagos, "imppropago", nullptr, &Dct::formatoprgpagosimpresora,
     &Dct::formatoprgpagospuerto, &Dct::formatoprgpagoscopia, &Dct::formatoprgpagospapel},
    {"Programador de cobros:", "procobro", &Dct::formatoprgcobros, "impprocobro", nullptr,
     &Dct::formatoprgcobrosimpresora, &Dct::formatoprgcobrospuerto, &Dct::formatoprgcobroscopia,
     &Dct::formatoprgcobrospapel},
    {"Retención sobre", "proretimp", &Dct::formatoretimp, "impproretimp", nullptr, &Dct::formatoretimpimpresora,
     &Dct::formatoretimppuerto, &Dct::formatoretimpcopia, &Dct::formatoretimppapel},
    {"Factura 2:", "factura2", &Dct::factura2, "impfactura2", "impfac*2", &Dct::impfactura2, &Dct::impfacpuerto2,
     &Dct::impfaccopia2, &Dct::impfacpapel2},
    {"Cheque que se cobra:", nullptr, nullptr, "impchequecobro", nullptr, &Dct::impchequecobro,
     &Dct::impchequecobropuerto, &Dct::impchequecobrocopia, &Dct::impchequecobropapel},
    {"Cheque que se paga:", nullptr, nullptr, "impchequepago", nullptr, &Dct::impchequepago, &Dct::impchequepagopuerto,
     &Dct::impchequepagocopia, &Dct::impchequepagopapel},
};

/** A key with its present value; `loaded` remembers what the file said. */
struct Entry {
    std::string section, key;
    qv::Variable value;
    SavedBy savedBy;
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
    for (const StationKey& key : keys) all.push_back({key.sectionNow(), key.key, key.value(), key.savedBy});
    for (const PrintedKind& kind : kinds) addPrinter(all, kind);
    return all;
}

std::filesystem::path stationFile() { return host::programFolder() / "Quorvis.ini"; }

host::Ini readable() {
    std::error_code error;
    if (std::filesystem::exists(stationFile(), error) &&
        (!std::filesystem::is_regular_file(stationFile(), error) || !host::readFile(stationFile())))
        throw qv::Error("No se puede leer la configuración de esta estación. Revise los permisos del archivo " +
                        host::fromPath(stationFile()) + ".");
    return host::Ini(stationFile());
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

/** What follows the folder of the formats, as long as a format's name can be. */
std::string_view named(std::string_view file) {
    const std::size_t folder = qv::clip(glo->rutareportes.str()).size() + 1;
    return file.size() > folder ? qv::clip(qv::first(file.substr(folder), 80)) : std::string_view();
}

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
    glo->splashtxt = "Versión " + dct->version + dct->versionbeta;
    load([](const Entry&) { return true; });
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

void saveStation(SavedBy who) {
    for (const PrintedKind& kind : kinds)  // a printer without a port would not be taken
        if (Dct& d = *dct; (d.*kind.port).empty()) d.*kind.port = d.*kind.printer;
    host::Ini file = readable();
    std::map<std::string, std::string> saved;
    for (const Entry& entry : entries()) {
        if (entry.savedBy != who) continue;
        const std::string name = entry.name(), value = entry.value.read().asText();
        const std::map<std::string, std::string>& before = qv::Session::current().shared<Loaded>().values;
        const auto old = before.find(name);
        const bool missing = file.get(entry.section, entry.key, "\n") == "\n";  // no value holds a line break
        if (!missing && old != before.end() && old->second == value) continue;
        file.set(entry.section, entry.key, value);
        saved[name] = value;
    }
    if (!file.save())
        throw qv::Error("No se pudo guardar la configuración de esta estación. Revise los permisos del archivo " +
                        host::fromPath(stationFile()) + ".");
    std::error_code error;  // it holds the password of the database
    std::filesystem::permissions(stationFile(),
                                 std::filesystem::perms::owner_read | std::filesystem::perms::owner_write, error);
    for (auto& [name, value] : saved) qv::Session::current().shared<Loaded>().values[name] = value;
}

std::optional<FormatPrinter> printerOf(std::string_view format) {
    const std::string_view wanted = named(format);
    if (wanted.empty()) return std::nullopt;
    for (const PrintedKind& kind : kinds)
        if (kind.format && !((*dct).*kind.printer).empty() && named(((*dct).*kind.format).str()) == wanted)
            return printerOf(kind);
    return std::nullopt;
}

std::optional<FormatPrinter> printerOf(PrintedKind::Text wanted) {
    for (const PrintedKind& kind : kinds)
        if (kind.printer == wanted) return printerOf(kind);
    return std::nullopt;
}

}  // namespace shop
