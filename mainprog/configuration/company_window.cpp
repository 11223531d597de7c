/*
 * Runs the company window from loading the record to storing it. The pages edit one shared record,
 * while the rates of the main tax go to keys of the station. On acceptance the record is checked,
 * the counters are confirmed and the values are normalised; then the company is stored, and after
 * it the station. A refusal at one of these steps ends the sequence there.
 */
#include "data/company/company_editing.h"
#include "data/company/tax_rates.h"
#include "mainprog/configuration/company_pages.h"
#include "mainprog/configuration/company_rules.h"
#include "mainprog/configuration/configuration.h"
#include "mainprog/configuration/notifications_page.h"
#include "runtime/store/records.h"

namespace shop::mainprog {

namespace {

// True when no counter was edited or the user agrees. If he declines, the focus goes to the
// invoice counter, whichever one he changed.
bool confirmCounters(SettingsWindow& w, ParameML& par) {
    if (!mainCountersEdited(par) ||
        ui::ask("Fueron modificados los valores de los contadores de documentos.|Está seguro de aplicar el cambio.",
                false, "Mensaje de Confirmación"))
        return true;
    w.focus(par.nroinifac);
    return false;
}

/** Whether other stations take a change between these records only when they start the next time. */
bool othersTakeLater(const ParameML& before, const ParameML& after) {
    // Glo and Dct name the source of a copied column in its description: "PAR:FECCIERRE" stands
    // for the company field FECCIERRE. A new column with such a source is compared here without
    // further work.
    for (const qv::Table* copies : {&Glo::description(), &Dct::description()})
        for (const qv::Column& copy : copies->columns) {
            // A string_view must not be built from a null pointer, so a column without a source
            // counts as an empty text.
            const std::string_view from = copy.from ? copy.from : "";
            if (!from.starts_with("PAR:")) continue;
            const std::string_view field = from.substr(4);
            const bool readAnew = isTakenBySales(field) || field == "FECCIERRE";
            if (!readAnew && before.field(field).read().asText() != after.field(field).read().asText()) return true;
        }
    return false;
}

/** An embedded database has a single station. */
bool hasOtherStations() { return qv::connectionOf(ParameML::description()).dialect() != qv::Dialect::sqlite; }

}  // namespace

bool UpdateParameML() {
    ParameML par = company();
    InventML service;
    StationRates rates;
    SettingsWindow w("Parámetros Generales", "UpdateParameML");
    fillCompanyDefaults(par);
    // Copied after the defaults are filled in, so that these do not count as changes of the user
    // in othersTakeLater.
    const ParameML before = par;
    vatRates();  // gives a station without rates that of the company, which its sales would use
    FileKeys keys;
    // The order ties rates[0], [1] and [2] to A, B and C, as StationRates states.
    keys.bind("Sistemas", "IVAA", rates[0]);
    keys.bind("Sistemas", "IVAB", rates[1]);
    keys.bind("Sistemas", "IVAC", rates[2]);

    w.arrowsMove();
    addIdentityPage(w, par);
    w.tabsLeft();
    addSalesCountersPage(w, par);
    addOtherCountersPage(w, par);
    addFinancePage(w, par);
    addInvoicingPage(w, par, service);
    addTaxesPage(w, par, rates);
    addClassifiersPage(w, par);
    addOtherCurrencyPage(w, par);
    addCustomerFieldsPage(w, par);
    addObservationsPage(w, par);
    addTextMessagesPage(w, par);
    NotificationsPage notifications(w, par);
    w.tab("");

    w.save("&Aceptar", [&] {
        // The checks come first, so the user is not asked about counters in a record that would be
        // refused. Normalising waits for both, which leaves his entries as typed if either fails.
        if (!w.passes(checkCompany(par)) || !confirmCounters(w, par)) return false;
        normaliseCompany(par);
        if (!saveCompany(par)) return false;
        notifications.followSwitch();
        if (!saveStationAfterCompany([&] { saveStation(SavedBy::settings, keys.toWrite()); })) return false;
        if (hasOtherStations() && othersTakeLater(before, par))
            ui::message(
                "Los impuestos, los precios por defecto y las retenciones rigen en todas las estaciones desde su "
                "próxima "
                "venta.|Los demás cambios los toman las otras estaciones al iniciar de nuevo el programa.",
                ui::Icon::info, "Mensaje al usuario");
        return true;
    });
    w.cancel("Ca&ncelar");  // Alt+C opens the counters
    return w.run();
}

}  // namespace shop::mainprog
