#include "data/company/company_editing.h"
#include "data/company/period.h"
#include "data/products/function_keys.h"
#include "mainprog/configuration/configuration.h"
#include "mainprog/configuration/device_pages.h"
#include "mainprog/configuration/printing_pages.h"
#include "runtime/store/records.h"

namespace shop::mainprog {

namespace {

ConfigFiscal fiscalPrinterRow() {
    ConfigFiscal cfi;
    cfi.codigo = "1";
    qv::get(cfi);
    return cfi;
}

void addStationPage(SettingsWindow& w, ParameML& par) {
    w.tab("&Datos");
    w.group("Estación");
    w.field("Nombre empresa:", par.nombre);
    w.field("Estación:", dct->estacion).tip("Indique un código que no use ninguna otra estación");
    w.field("Sucursal:", dct->sucursal);
    w.check("¿ Imprime cheque al momento de facturar (cobro en cheque)?:", glo->chequefactura);
    w.group("Autorización fiscal");
    w.field("Nro. de autorización:", dct->nroautoriza);
    w.field("Fecha de autorización:", dct->fechaautoriza);
    w.field("Punto de emisión:", dct->nroptoemision);
}

bool ensureRequiredEntries(SettingsWindow& w, ParameML& par, ConfigFiscal& cfi) {
    constexpr const char *title = "Mensaje la usuario", *missing = "No ha indicado alguno de los datos obligatorios.";
    if (par.nombre.empty()) return w.refuseAt(par.nombre, missing, title);
    if (glo->impfiscal && !cfi.modeloimpfiscal) return w.refuseAt(cfi.modeloimpfiscal, missing, title);
    if (dct->estacion.empty()) return w.refuseAt(dct->estacion, "No ha indicado el numero de la estación.", title);
    return true;
}

}  // namespace

bool UpdateParaEstacion() {
    ParameML par = company();
    ConfigFiscal cfi = fiscalPrinterRow();
    SettingsWindow w("Formatos por tipo transacción", "UpdateParaEstacion");

    w.arrowsMove();
    addStationPage(w, par);
    w.tabsLeft();
    PrintingPages printing(w);
    w.tab("&Teclas programadas");
    FunctionKeysPage functionKeys(w);
    FiscalPrinterPage fiscalPrinter(w, cfi);
    DrawerAndDisplayPage drawerAndDisplay(w);
    InvoiceRowsPage invoiceRows(w);
    w.tab("");

    w.save("&Aceptar", [&] {
        if (!ensureRequiredEntries(w, par, cfi)) return false;
        par.feccierre = endOfMonth(par.feccierre);
        // A station without fiscal printer leaves alone the row that the others print with.
        if (!saveCompany(par, glo->impfiscal ? &cfi : nullptr)) return false;
        loadFiscalPrinter();
        printing.takeFormats();
        std::vector<StationValue> more = fiscalPrinter.keysToWrite();
        for (const StationValue& value : drawerAndDisplay.keysToWrite()) more.push_back(value);
        return saveStationAfterCompany([&] {
            fiscalPrinter.saveSpoolFolder();
            saveStation(SavedBy::settings, more);
        });
    });
    w.cancel("&Cancelar");
    return w.run();
}

}  // namespace shop::mainprog
