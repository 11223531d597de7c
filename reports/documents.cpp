#include <algorithm>

#include "data/company/session.h"
#include "data/company/station.h"
#include "data/tables/bancos.h"
#include "data/tables/vendedores.h"
#include "reports/launch.h"
#include "runtime/host/files.h"
#include "runtime/host/folders.h"
#include "runtime/session.h"
#include "runtime/store/view.h"
#include "runtime/windows/window.h"

namespace {

/** How a kind of document is printed. The first row that fits counts. */
struct DocumentKind {
    const char* tiptran;  // "PAGx*": all that begin so
    int side;             // 1 customer, 0 supplier, -1 either
    PrintedKind::Text format;
    const char* shipped;
    const char* type;
};
constexpr DocumentKind documentKinds[] = {
    {"FACx*", 1, &Dct::facturaespera, "FacturaEspera", "Formatos_Factura"},
    {"FAC", 1, &Dct::factura, "Factura", "Formatos_Factura"},
    {"N/E", 1, &Dct::notaentrega, "NotaEntrega", "Formatos_Especiales"},
    {"PRE", -1, &Dct::presupuesto, "Presupuesto", "Formatos_Especiales"},
    {"PEDxCLI", -1, &Dct::pedidosdecliente, "Pedido", "Formatos_Especiales"},
    {"DEVxFAC", 1, &Dct::devolucionfactura, "DevolucionFactura", "Formatos_Especiales"},
    {"DEVxN/E", 1, &Dct::devolucionneventas, "DevolucionNotaEntrega", "Formatos_Especiales"},
    {"DEVxFAC", 0, &Dct::devolucioncompra, "DevolucionCompra", "Formatos_Especiales"},
    {"DEVxN/E", 0, &Dct::devolucionnecompras, "DevolucionNotaEntregaCompra", "Formatos_Especiales"},
    {"CAR", -1, &Dct::cargosalinventario, "Cargo", "Formatos_Especiales"},
    {"DES", -1, &Dct::descargosdelinventario, "Descargo", "Formatos_Especiales"},
    {"AJU", -1, &Dct::ajustesinventario, "Ajuste", "Formatos_Especiales"},
    {"TRA", -1, &Dct::trasladosentredepositos, "Traslado", "Formatos_Especiales"},
    {"PAGx*", -1, &Dct::recibodecaja, "ReciboCaja", "Formatos_Documentos"},
    {"N/CxP/A", -1, &Dct::recibonc, "ReciboAnticipo", "Formatos_Documentos"},
    {"N/Cx*", -1, &Dct::nc, "NotaCredito", "Formatos_Documentos"},
    {"N/D", 1, &Dct::nd, "NotaDebito", "Formatos_Documentos"},
    {"N/D*", 0, &Dct::ndcxp, "NotaDebitoProveedor", "Formatos_Documentos"},
    {"GIRO", -1, &Dct::giros, "Giros", "Formatos_Documentos"},
};

const DocumentKind* kindOf(const CpdocuML& cpd) {
    const auto fits = [&](const DocumentKind& kind) {
        return (kind.side < 0 || kind.side == cpd.tipreg) && qv::matches(qv::clip(cpd.tiptran.str()), kind.tiptran);
    };
    const auto found = std::ranges::find_if(documentKinds, fits);
    return found == std::end(documentKinds) ? nullptr : found;
}

/** Invoices: the seller's own format, then that of the tax regime. */
std::string formatOf(const DocumentKind& kind, const CpdocuML& cpd) {
    Vendedores ven;
    ven.codven = cpd.codven;
    if (kind.format == &Dct::factura) {
        if (qv::get(ven) && !qv::clip(ven.nombreformatofac.str()).empty())
            return formatFile(ven.nombreformatofac.str(), kind.shipped);
        if (cpd.tiporegimen) return formatFile(dct->factura2.str(), kind.shipped);
    }
    return formatFile(((*dct).*kind.format).str(), kind.shipped);
}

/** Payments and credits show the documents they settle, each with its part in CPD:MONTOPAG; other notes themselves. */
void settled(const CpdocuML& cpd, PrintRequest& request) {
    const std::string kind(qv::clip(cpd.tiptran.str()));
    const std::string family = kind.substr(0, 4);
    CpdocuML line;
    qv::View lines(line, CpdocuML::keycpd03);
    lines.only(line.tipreg, cpd.tipreg).only(line.codigo, cpd.codigo).only(line.numdoc, cpd.numdoc);
    qv::Number sum;
    while (lines.next()) {
        if (!line.tiptran.str().starts_with(family) || line.tiptran == "N/CxP/A") continue;
        CpdocuML paid;
        paid.control = line.controldoc;
        sum = sum + line.montobru;
        if (!qv::get(paid)) continue;
        paid.marca = true, paid.montopag = line.montobru;
        const auto same = std::ranges::find(request.headers, paid.control, &CpdocuML::control);
        if (same != request.headers.end()) {
            same->montopag += line.montobru;
            continue;
        }
        request.documents.push_back(paid.control.str());
        request.headers.push_back(paid);
    }
    request.of = cpd;
    request.values.emplace_back("Numero", qv::Value(cpd.numdoc).asNumber());
    request.values.emplace_back("MontoTotal", sum);
    request.values.emplace_back("TotalPago", qv::Number(cpd.montobru));
}

/** All bills of one financing are printed together. */
void billsOf(const CpdocuML& cpd, PrintRequest& request) {
    CpdocuML bill;
    qv::View bills(bill, CpdocuML::keycpd03);
    bills.only(bill.tipreg, cpd.tipreg).only(bill.codigo, cpd.codigo).only(bill.tiptran, cpd.tiptran);
    bills.only(bill.controlgir, cpd.controlgir);
    while (bills.next()) request.documents.push_back(bill.control.str());
}

/** The printer that this station keeps for the format, else for the kind of document: its `printer` setting. */
void choosePrinter(PrintedKind::Text kind, PrintRequest& request) {
    auto printer = printerOf(host::fromPath(host::toPath(request.file).filename()));
    if (!printer) printer = printerOf(kind);
    if (!printer) return;
    request.printer = printer->printer;
    request.paper = printer->paper;
    request.copies *= std::max(printer->copies, 1);
}

PrintedKind::Text printerSetting(PrintedKind::Text format) {
    const auto kinds = printedKinds();
    const auto found = std::ranges::find(kinds, format, &PrintedKind::format);
    return found == kinds.end() ? nullptr : found->printer;
}

/** A document is stored whatever happens to its paper: errors are told, and the print can be repeated. */
template <class Work>
print::Outcome told(Work work) {
    try {
        const print::Outcome outcome = work();
        if (outcome == print::Outcome::empty) throw print::Trouble("El documento no tiene renglones que imprimir.");
        return outcome;
    } catch (const std::exception& wrong) {
        ui::message(std::string("El documento está guardado, pero no se imprimió. ") + wrong.what());
        return print::Outcome::cancelled;
    }
}

CpdocuML documentOf(const std::string& control) {
    CpdocuML cpd;
    cpd.control = control;
    if (!qv::get(cpd)) throw print::Trouble("El documento ya no existe.");
    return cpd;
}

}  // namespace

std::filesystem::path shippedFormats() { return host::executableFolder() / "formatos"; }

std::filesystem::path shopFormats() {
    const std::string folder(qv::clip(glo->rutareportes.str()));
    return folder.empty() ? host::dataFolder() / "reportes" : host::find(folder);
}

std::string formatFile(std::string_view stored, std::string_view otherwise) {
    std::string name(qv::clip(stored));
    if (name.empty()) name = std::string(otherwise) + ".rpt";
    const std::filesystem::path own = host::find(name, shopFormats());
    std::error_code ignored;
    if (std::filesystem::exists(own, ignored)) return host::fromPath(own);
    const std::filesystem::path shipped = host::find(name, shippedFormats());
    return host::fromPath(std::filesystem::exists(shipped, ignored) ? shipped : own);
}

print::Outcome runReport(std::string_view type, PrintRequest request) {
    std::string own(type);
    if (own.empty()) own = (request.format ? *request.format : print::Format::load(host::toPath(request.file))).type();
    const RowOf* row = rowOf(own);
    if (!row) throw print::Trouble("No existe el tipo de reporte «" + own + "».");
    return Launch(*row, std::move(request)).report.run();
}

void PROCESOS(int code, const std::string& file) {
    const Launcher* launcher = launcherOf(code);
    if (!launcher || launcher->place != Launcher::menu) return;
    PrintRequest request;
    request.file = file;
    qv::beside([launcher, request] {
        if (runReport(launcher->type, request) == print::Outcome::empty)
            throw print::Trouble("No hay datos para este reporte.");
    });
}

print::Outcome printDocument(const std::string& control, PrintRequest request) {
    return told([&] {
        const CpdocuML cpd = documentOf(control);
        const DocumentKind* kind = kindOf(cpd);
        if (!kind) throw print::Trouble("Los documentos de tipo " + cpd.tiptran.str() + " no se imprimen.");
        if (request.file.empty()) request.file = formatOf(*kind, cpd);
        const bool second = kind->format == &Dct::factura && cpd.tiporegimen;
        choosePrinter(printerSetting(second ? &Dct::factura2 : kind->format), request);
        const std::string tiptran(qv::clip(cpd.tiptran.str()));
        if (tiptran.starts_with("PAGx") || (tiptran.starts_with("N/Cx") && tiptran != "N/CxP/A"))
            settled(cpd, request);
        else if (tiptran == "GIRO" && !qv::clip(cpd.controlgir.str()).empty())
            billsOf(cpd, request);
        if (request.documents.empty()) request.documents = {control};
        return runReport(kind->type, request);
    });
}

print::Outcome printDeliveryNote(const std::string& control, int copies) {
    return told([&] {
        PrintRequest request;
        request.documents = {documentOf(control).control.str()}, request.copies = copies;
        request.file = formatFile(dct->nefac.str(), "NotaEntregaFactura");
        choosePrinter(&Dct::impnefac, request);
        return runReport({}, request);
    });
}

print::Outcome printBills(const std::string& control) {
    CpdocuML bill;
    qv::View bills(bill, CpdocuML::keycpd09);
    bills.only(bill.tiptran, "GIRO").only(bill.controlgir, control);
    return printDocument(bills.next() ? bill.control.str() : control);
}

print::Outcome printCheque(const std::string& control) {
    return told([&] {
        PrintRequest request;
        Bancos ban;
        ban.codigo = documentOf(control).codbanco;
        qv::getOrClear(ban);
        request.documents = {control}, request.file = formatFile(ban.nombreche.str(), "ChequeCliente");
        choosePrinter(&Dct::impchequecobro, request);
        return runReport("Formatos_ChequeFactura", request);
    });
}

print::Outcome printVoucher(const std::string& control) {
    return told([&] {
        PrintRequest request;
        request.documents = {control}, request.file = formatFile({}, "ChequePago");
        choosePrinter(&Dct::impchequepago, request);
        return runReport("Formatos_ChequePago", request);
    });
}

print::Outcome printSchedule(int side, std::vector<TEMPVENCIDOS> rows, PrintRequest request) {
    const PrintedKind::Text format = side == 1 ? &Dct::formatoprgcobros : &Dct::formatoprgpagos;
    if (request.file.empty()) request.file = formatFile(((*dct).*format).str(), "Programador");
    choosePrinter(printerSetting(format), request);
    request.schedule = std::move(rows);
    return request.schedule.empty() ? print::Outcome::empty : runReport("Formatos_Pagos_Cobros", request);
}

print::Outcome printStatement(int side, const std::string& code, PrintRequest request) {
    const PrintedKind::Text format = side == 1 ? &Dct::edocuentacxc : &Dct::edocuentacxp;
    if (request.file.empty()) request.file = formatFile(((*dct).*format).str(), "EstadoCuenta");
    choosePrinter(printerSetting(format), request);
    request.values.insert(request.values.end(), {{"TipReg", side}, {"Codigo", code}});
    return runReport("Formatos_Documentos", std::move(request));
}

print::Outcome printDocument(const std::string& control, int copies) {
    PrintRequest request;
    request.copies = copies;
    return printDocument(control, std::move(request));
}
