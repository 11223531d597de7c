/*
 * Links the reports with the menu: the first procedure switches printing to windows and registers
 * the entries under their names, the second clears the usual output.
 */
#include "reports/library.h"

#include "data/menu/registry.h"
#include "reports/administrator.h"
#include "reports/books/spreadsheets.h"
#include "reports/reports.h"
#include "reports/reprint.h"
#include "runtime/print/preview/output.h"

using namespace shop;
using namespace shop::reports;

void VLMREPORTES_INIT() {
    print::useWindows();
    // PROCESOS takes two values, not a Context, so the lambda picks them out.
    registerProcedure("PROCESOS", [](const Context& context) { PROCESOS(context.carpeta, context.reporte); });
    registerProcedure("ADMINISTRADOR_FORMATOS", Administrador_Formatos);
    registerProcedure("ConfigurarImpresora", print::chooseUsualPrinter);
    registerProcedure("REIMPRIMEFACTURA_BRW", ReimprimeFactura_Brw);
    registerProcedure("REIMPRIMEFACTURA_SER_BRW", ReimprimeFactura_SER_Brw);
    registerProcedure("REIMPRESIONNEPRE", ReimpresionNEPRE);
    registerSpreadsheets();
}

void VLMREPORTES_KILL() { print::Output::usual = nullptr; }
