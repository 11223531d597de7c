/*
 * Decides how a station issues its documents and holds the windows around that. Before a sale
 * readyToIssue checks the printer or the service, after it issueSaved issues the stored document,
 * and issuePending offers again whatever was refused. All of them take the way from issuingOf, so
 * settings and kind of document are weighed in one place. A refusal never undoes a sale: the
 * document stays stored and can be issued later.
 */
#include "sales/fiscal/windows.h"

#include "data/company/session.h"
#include "data/tables/fecorrel_encabezadocr.h"
#include "runtime/store/records.h"
#include "runtime/windows/window.h"
#include "sales/fiscal/electronic.h"
#include "sales/fiscal/pending.h"
#include "sales/fiscal/receipt.h"
#include "sales/fiscal/waiting.h"

using namespace ui;

namespace shop::sales {

namespace {

constexpr int byTables = 502;  // the country whose electronic invoices another system sends

void checkPrinterFirst(SaleKind kind) {
    const Issued last = waitFor([kind](Caller& caller) {
        caller.doing("Un momento por favor verificando configuración fiscal...");
        return checkPrinter(kind == SaleKind::returned, caller);
    });
    if (last) return;
    // Cleared only when the check fails. The user is told, and selling goes on.
    dct->ultimocontrolfiscal = 0;
    message(last.refused + "|Puede vender: los recibos fiscales quedarán pendientes.");
}

// Returns false only for a last number beyond the range. With a range from 100 to 200, 201 stops
// the sale, 100 passes without asking the service, and 150 makes it look up the last invoice. A
// service that fails to answer brings a warning but does not stop the sale.
bool checkServiceFirst() {
    bool inRange = true;
    const Issued last = waitFor([&](Caller& caller) {
        inRange = dct->ultimafacturaelectronica <= dct->hastafactelect;
        return inRange && dct->ultimafacturaelectronica != dct->desdefactelect ? findLastInvoice(caller) : Issued();
    });
    if (!inRange)
        message(
            "El último número de correlativo no puede ser mayor al límite designado. Por favor revisar configuración.",
            Icon::warning, "Informe de error");
    if (!last)
        message(last.refused + "|Puede vender: las facturas electrónicas quedarán pendientes.", Icon::warning,
                "Informe de error");
    return inRange;
}

void report(char kind, const char* detail) {
    const auto print = [kind](Caller& caller) {
        caller.doing(std::string("Un momento por favor procesando reporte ") + kind);
        return printReport(kind, caller);
    };
    if (const Issued printed = waitFor(print, detail); !printed) message(printed.refused, Icon::error);
}

}  // namespace

// Tells which electronic way applies, not whether the station issues electronically at all. That
// is up to issuingOf.
Issuing electronicWay() {
    return qv::Number::of(dct->paislicencia.str()) == byTables ? Issuing::tables : Issuing::service;
}

// The fiscal printer goes first: a station with both settings prints receipts for invoices and
// returns. Electronically a return is sent only from a window with sourceInvoice.
Issuing issuingOf(SaleKind kind, const SaleSwitches& window) {
    if (glo->impfiscal && (kind == SaleKind::invoice || kind == SaleKind::returned)) return Issuing::receipt;
    const bool creditNote = kind == SaleKind::returned && window.sourceInvoice;
    return glo->impelectronica && (kind == SaleKind::invoice || creditNote) ? electronicWay() : Issuing::none;
}

bool isElectronic(const std::string& invoice) {
    const Issuing way = electronicWay();
    FECorrel record;
    FECorrel_EncabezadoCR link;
    record.control = link.control = invoice;
    // Both records get the same key, but just the one that belongs to the country's way is read.
    if (way == Issuing::tables ? qv::get(link) : qv::get(record)) return true;
    PorEmitir mark;  // all that there is of an invoice whose program died right after saving it
    mark.control = invoice;
    // A mark alone does not tell how the invoice was to be issued. It counts only if this station
    // would issue an invoice electronically now, since on a station with a fiscal printer it waits
    // for a receipt.
    return issuingOf(SaleKind::invoice) == way && qv::get(mark);
}

// A printer that fails its check does not make this false, nor does a station that issues nothing.
bool readyToIssue(SaleKind kind) {
    const Issuing way = issuingOf(kind);
    if (way == Issuing::receipt) checkPrinterFirst(kind);
    return way != Issuing::service || checkServiceFirst();
}

void issueSaved(const std::string& control, SaleKind kind, const SaleSwitches& window) {
    const Issuing way = issuingOf(kind, window);
    if (way == Issuing::none) return;
    const Issued issued = issue(control, way, window);
    // Success is announced for the service alone. Refusals are told for every way, with the hint
    // that the document is saved, so that nobody enters it a second time.
    if (issued && way == Issuing::service)
        message("Ha sido facturado exitosamente.", Icon::info, "Informe del proceso");
    if (issued) return;
    if (way == Issuing::receipt)
        message("Recibo fiscal pendiente.|" + issued.refused +
                "|El documento está guardado. Para emitir su recibo use el botón Imprimir.");
    else
        message(issued.refused + (kind == SaleKind::invoice ? "|La factura" : "|La devolución") +
                    " está guardada. Para enviarla de nuevo use el botón Imprimir.",
                Icon::warning, "Informe del proceso");
}

bool issuePending(SaleKind kind, const SaleSwitches& window) {
    const Issuing way = issuingOf(kind, window);
    std::vector<pending::Document> all = pending::documents(kind);
    pending::Document row;

    Window w(way == Issuing::receipt ? "Recibos fiscales pendientes" : "Facturas electrónicas pendientes");
    w.text("Estos documentos están guardados, pero aún no se han emitido.");
    List& list = w.list(row, all);
    list.column("Número", row.number).width(8);
    list.column("Fecha", row.date, "d06");
    list.column("Cliente", row.customer).width(22);
    list.column("Monto", row.total, "n-17.2").width(12);
    list.column("Motivo", row.reason).width(38);
    list.rows(6);

    // Takes its own copy of the documents, so that reading the list anew cannot change what is
    // being issued.
    const auto issueThese = [&](const std::vector<pending::Document> some) {
        for (const pending::Document& one : some) {
            const Issued issued = issue(one.control, way, window);
            if (!issued) message("El documento " + one.number + " sigue pendiente.|" + issued.refused);
            // The others would fail in the same way, each after its own wait. After any other
            // refusal the loop goes on with the next document.
            if (issued.unreachable) break;
        }
        // Read again from the store, as issued documents drop out and the rest may have a new
        // reason. When none is left the window closes by itself.
        all = pending::documents(kind);
        list.reload();
        if (all.empty())
            w.close(true);
        else
            w.focus(list);
    };
    Control& every = w.command("Emitir &todos", [&] { issueThese(all); }).icon("printer").main();
    w.command("&Emitir solo éste", [&] { issueThese({row}); });
    w.cancel("&Salir");
    // Accepting a row starts the command for all documents, not the one for that row.
    list.accepted([&] { w.post(every); });
    return w.run();
}

// Goes through waitFor and not through issue(), so a failed copy leaves the document's mark
// untouched.
void ReimprimirFacturaFiscal(const std::string& control) {
    const Issued printed = waitFor([&](Caller& caller) { return printCopy(control, caller); });
    if (!printed) message(printed.refused, Icon::error);
}

void ReporteX() { report('X', ""); }
void ReporteZ() {
    // The day cannot be reopened afterwards, so this report asks first, while ReporteX prints at
    // once.
    if (ask("El corte Z cierra el día de la impresora fiscal y no se puede deshacer.|¿Desea hacerlo ahora?"))
        report('Z', "Este proceso puede demorar, aun después de imprimir.....");
}

}  // namespace shop::sales
