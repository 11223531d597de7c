/*
 * Builds the window for one station's settings, runs it and stores the result. The entries are
 * bound straight to the company row, the fiscal printer's row and the shared dct and glo, so
 * typing changes those at once. Accepting runs the checks first, then stores the company's rows,
 * and writes the station's files last. A step that returns false ends the saving there.
 */
#include <algorithm>

#include "data/company/company_editing.h"
#include "data/company/period.h"
#include "data/products/function_keys.h"
#include "mainprog/configuration/configuration.h"
#include "mainprog/configuration/device_pages.h"
#include "mainprog/configuration/printing_pages.h"
#include "runtime/store/records.h"

namespace shop::mainprog {

namespace {

// The row is found by the fixed code "1", so stations on one database share it.
ConfigFiscal fiscalPrinterRow() {
    ConfigFiscal cfi;
    cfi.codigo = "1";
    qv::get(cfi);
    return cfi;
}

/** The key of a document has room for two figures of its station, and the closings find the document by them. */
bool isStationCode(std::string_view code) {
    // Compares characters directly because std::isdigit is undefined for negative values, which a
    // char of an accented letter can have.
    const auto figure = [](char c) { return c >= '0' && c <= '9'; };
    // The size test also refuses an empty code, for which all_of alone would be true. "07" passes;
    // "7", "100" and "00" do not.
    return code.size() == 2 && std::ranges::all_of(code, figure) && code != "00";
}

// Puts a zero before a lone character: "7" becomes "07", "0" becomes "00" and "A" becomes "0A",
// the last two being refused later. An empty code stays empty, so the check of required entries
// still catches it.
void completeStationCode() {
    if (dct->estacion.str().size() == 1) dct->estacion = "0" + dct->estacion.str();
}

void addStationPage(SettingsWindow& w, ParameML& par) {
    w.tab("&Datos");
    w.group("Estación");
    w.entry("Nombre empresa:", par.nombre);
    w.entry("Estación:", dct->estacion)
        .tip("Indique un número del 01 al 99 que no use ninguna otra estación")
        .accepted(completeStationCode);
    // Decided once, while the page is built, so it speaks of the code that was loaded and not of
    // one typed later.
    if (!dct->estacion.empty() && !isStationCode(dct->estacion.str()))
        w.note("Los cierres y el resumen de impuestos no distinguen la estación «" + dct->estacion.str() +
               "». Cambie su código por un número del 01 al 99.")
            .tone(ui::Tone::warning);
    w.entry("Sucursal:", dct->sucursal);
    w.check("¿ Imprime cheque al momento de facturar (cobro en cheque)?:", glo->chequefactura);
    w.group("Autorización fiscal");
    w.entry("Nro. de autorización:", dct->nroautoriza);
    w.entry("Fecha de autorización:", dct->fechaautoriza);
    w.entry("Punto de emisión:", dct->nroptoemision);
}

/** `stored` is the code that the station has: it may stay, whatever it is. */
qv::Complaint checkStationCode(const std::string& stored) {
    // The stored code is compared first. An old "CAJA1" can therefore stay, while a change to
    // "CAJA2" is refused.
    if (dct->estacion == stored || isStationCode(dct->estacion.str())) return {};
    return {
        dct->estacion == "00"
            ? "«00» significa todas las estaciones en los cierres.|Indique un número del 01 al 99."
            : "El código de la estación debe ser un número del 01 al 99.|Sus documentos solo llevan dos cifras de él.",
        dct->estacion};
}

// The order of the rows decides which complaint comes first. The printer's model is required only
// while the fiscal printer is switched on.
qv::Complaint checkRequiredEntries(ParameML& par, ConfigFiscal& cfi) {
    constexpr const char* missing = "No ha indicado alguno de los datos obligatorios.";
    return qv::firstFailed({
        {par.nombre.empty(), missing, par.nombre},
        {glo->impfiscal && !cfi.modeloimpfiscal, missing, cfi.modeloimpfiscal},
        {dct->estacion.empty(), "No ha indicado el número de la estación.", dct->estacion},
    });
}

}  // namespace

bool UpdateParaEstacion() {
    ParameML par = company();
    ConfigFiscal cfi = fiscalPrinterRow();
    SettingsWindow w("Formatos por tipo transacción", "UpdateParaEstacion");
    // A copy is needed because the entry edits dct->estacion itself; afterwards the old code could
    // not be told from the new one.
    const std::string storedCode = dct->estacion.str();  // read anew by the window

    w.arrowsMove();
    addStationPage(w, par);
    w.tabsLeft();
    // The pages must live until run() returns, as the save hook uses them by reference.
    PrintingPages printing(w);
    w.tab("&Teclas programadas");
    FunctionKeysPage functionKeys(w);
    FiscalPrinterPage fiscalPrinter(w, cfi);
    DrawerAndDisplayPage drawerAndDisplay(w);
    InvoiceRowsPage invoiceRows(w);
    w.tab("");

    w.save("&Aceptar", [&] {
        if (!w.passes(checkRequiredEntries(par, cfi), "Mensaje al usuario")) return false;
        // Must come before the check, which would refuse a bare "7".
        completeStationCode();
        if (!w.passes(checkStationCode(storedCode))) return false;
        par.feccierre = endOfMonth(par.feccierre);
        // A station without fiscal printer leaves alone the row that the others print with.
        if (!saveCompany(par, glo->impfiscal ? &cfi : nullptr)) return false;
        // Reached only once the rows are stored; a failed save has returned above.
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
