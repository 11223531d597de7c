#pragma once
#include <array>

#include "data/tables/inventml.h"
#include "data/tables/parameml.h"
#include "mainprog/configuration/settings_window.h"

/** The pages of the company window. Each function adds one, with its tab. */
namespace shop::mainprog {

using StationRates = std::array<qv::Decimal<2, 7>, 3>;  // A, B and C of the main tax

void addIdentityPage(SettingsWindow& w, ParameML& par);
void addSalesCountersPage(SettingsWindow& w, ParameML& par);
void addOtherCountersPage(SettingsWindow& w, ParameML& par);
void addFinancePage(SettingsWindow& w, ParameML& par);
void addInvoicingPage(SettingsWindow& w, ParameML& par, InventML& service);
void addTaxesPage(SettingsWindow& w, ParameML& par, StationRates& rates);
void addClassifiersPage(SettingsWindow& w, ParameML& par);
void addOtherCurrencyPage(SettingsWindow& w, ParameML& par);
void addCustomerFieldsPage(SettingsWindow& w, ParameML& par);
void addObservationsPage(SettingsWindow& w, ParameML& par);
void addTextMessagesPage(SettingsWindow& w, ParameML& par);

}  // namespace shop::mainprog
