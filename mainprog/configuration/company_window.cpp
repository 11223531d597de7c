#include "data/company/company_editing.h"
#include "data/company/tax_rates.h"
#include "mainprog/configuration/company_pages.h"
#include "mainprog/configuration/company_rules.h"
#include "mainprog/configuration/configuration.h"
#include "mainprog/configuration/notifications_page.h"

namespace shop::mainprog {

namespace {

bool confirmCounters(SettingsWindow& w, ParameML& par) {
    if (!mainCountersEdited(par) ||
        ui::ask("Fueron modificados los valores de los contadores de documentos.|Esta seguro de aplicar el cambio.",
                false, "Mensaje de Confirmación"))
        return true;
    w.focusOn(par.nroinifac);
    return false;
}

}  // namespace

bool UpdateParameML() {
    ParameML par = company();
    InventML service;
    StationRates rates;
    SettingsWindow w("Parámetros Generales", "UpdateParameML");
    fillCompanyDefaults(par);
    vatRates();  // gives a station without rates that of the company, which its sales would use
    FileKeys keys;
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
        if (const std::optional<Objection> objection = checkCompany(par))
            return w.refuseAt(objection->field, objection->why);
        if (!confirmCounters(w, par)) return false;
        normaliseCompany(par);
        if (!saveCompany(par)) return false;
        notifications.followSwitch();
        return saveStationAfterCompany([&] { saveStation(SavedBy::settings, keys.toWrite()); });
    });
    w.cancel("Ca&ncelar");  // Alt+C opens the counters
    return w.run();
}

}  // namespace shop::mainprog
