/*
 * Carries out what follows once a sale is stored, steered by the flags of glo and dct. afterSale()
 * sets the order: drawer, fiscal receipt or plain copies, then for invoices alone the
 * notification, the questions about papers and the summary. The steps share the control number of
 * the sale, by which papers() reads the stored document again. fiscalReceipt() and openDrawer()
 * can also be called on their own.
 */
#include "sales/after.h"

#include <chrono>
#include <future>

#include "data/company/session.h"
#include "data/notify/notify.h"
#include "data/tables/bancos.h"
#include "reports/reports.h"
#include "runtime/host/folders.h"
#include "runtime/host/ini.h"
#include "runtime/host/programs.h"
#include "runtime/store/records.h"
#include "runtime/windows/window.h"
#include "sales/core/receipt.h"

using namespace ui;

namespace {

constexpr auto confirm = "Mensaje de Confirmación";

/** Prints as often as the cashier wants it. */
void printAsked(const SavedSale& sale, print::Outcome (*print)(const std::string&), const std::string& what,
                const char* again) {
    // The first question offers the print; `again` is asked after each one, so two yeses and a no
    // print twice. No is the default answer throughout.
    for (bool more = ask("Desea imprimir " + what + ".", false, confirm); more; more = ask(again, false, confirm))
        print(sale.control);
}

void chequeOf(const SavedSale& sale, const CpdocuML& cpd) {
    // A document with no cheque amount ends here without a message; the refusals below are for a
    // cheque that exists but cannot be printed.
    if (!glo->chequefactura || !cpd.montoche) return;
    Bancos ban;
    ban.codigo = cpd.codbanco;
    if (!qv::get(ban)) return message("No se puede leer el formato asociado. No se puede imprimir el cheque.");
    if (ban.nombreche.empty())
        return message("No hay formato de cheque asociado para este banco. No se puede imprimir el cheque.");
    printAsked(sale, printCheque, "el cheque del cliente",
               "Finalizada la impresión de cheque|Desea re-imprimir el cheque.");
}

void papers(const SaleEnd& end) {
    const SavedSale& sale = end.sale;
    // The fiscal setting alone brings this question up even with 0 copies, hence the minimum of 1:
    // 0 copies print 1 note, 3 print 3.
    if ((glo->impfiscal || end.copies) && dct->usane &&
        ask("Desea imprimir nota entrega de esta factura.", false, confirm))
        printDeliveryNote(sale.control, std::max(1, end.copies));
    CpdocuML cpd;
    cpd.control = sale.control;
    // The cheque and the bills depend on amounts in the stored document; when it cannot be read,
    // both are skipped.
    if (!qv::get(cpd)) return;
    chequeOf(sale, cpd);
    if (cpd.montogiros)
        printAsked(
            sale, printBills, "los giros o letras de cambio",
            "Finalizada la impresión de giros o letras de cambio|Desea re-imprimir los giros o letras de cambio.");
}

// Takes the sale by value, so that the controls are bound to a copy that lives until run()
// returns.
void summary(SavedSale sale) {
    Window w("Resumen", "MuestraResumen");
    w.group();
    w.total("Total:", sale.total);
    w.total("Pagado:", sale.paid);
    w.total("Cambio:", sale.change);
    w.cancel("&Aceptar").main();
    w.run();
}

}  // namespace

void afterSale(const SaleEnd& end, SaleKind kind, std::uint8_t points) {
    // A sale put aside gets none of this, not even the drawer.
    if (end.held) return;
    const bool invoice = kind == SaleKind::invoice;
    if (invoice) openDrawer();
    const bool fiscal = glo->impfiscal && (invoice || kind == SaleKind::returned);
    if (fiscal) fiscalReceipt(end.sale.control, points);
    // Plain copies stand in for the fiscal receipt and never join it: with the fiscal setting on,
    // an invoice with 2 copies gets its receipt and no copies here, while a quote with 2 copies
    // prints both.
    if (end.copies && !fiscal) printDocument(end.sale.control, end.copies);
    if (!invoice) return;
    if (glo->impfiscal || glo->impelectronica)
        notifyAbove(Event::saleAboveMaximum, end.sale.total,
                    {{"document", end.sale.number}, {"code", end.sale.customer}});
    papers(end);
    if (dct->muestraresumen) summary(end.sale);
}

void fiscalReceipt(const std::string& control, std::uint8_t points) {
    const Receipt receipt = issueReceipt(control, points, [](auto* function, const std::string& request) {
        // The request runs on a thread of its own, so that this one can keep the notice alive
        // every 50 ms. The lambda refers to locals of this call, which is sound because get()
        // below waits for it. The answer becomes a std::string on that thread, and an exception
        // there is thrown again by get().
        auto answer = std::async(std::launch::async, [&] { return std::string(function(request.c_str())); });
        Wait wait("Un momento por favor imprimiendo factura...");
        while (answer.wait_for(std::chrono::milliseconds(50)) != std::future_status::ready) wait.progress(0, 0);
        return answer.get();
    });
    if (!receipt)
        message("Recibo fiscal pendiente.|" + receipt.refused +
                    "|El documento está guardado. Para emitir su recibo use el botón Imprimir.",
                Icon::warning);
}

void openDrawer() {
    if (!glo->gaveta) return;
    const std::string program = host::Ini(host::programFolder() / "Quorvis.ini").get("Programas", "Loketa");
    // Port and drawer string are joined by "/" into one argument, not passed as two.
    if (!program.empty())
        host::start(program, {std::string(qv::clip(glo->puertogaveta.str())) + "/" +
                              std::string(qv::clip(dct->stringaveta.str()))});
}
