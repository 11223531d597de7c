#pragma once
#include <string>

#include "sales/core/sale_settings.h"

namespace shop::sales {

/**
 * Fiscal receipts and electronic invoices as the cashier meets them. A notice stays alive while printer or service work,
 * whatever goes wrong is told here, and nothing is thrown: the sale is saved, and selling goes on.
 */

/** How this station makes a document legal. */
enum class Issuing : std::uint8_t { none, receipt, service, tables };
/** Of returns, only those of a `window` that names their invoice can be electronic. */
Issuing issuingOf(SaleKind kind, const SaleSwitches& window = {});
/** The way in which electronic invoices are sent in the company's country. */
Issuing electronicWay();
/** Whether the invoice was sent electronically, or waits for it, at whatever station. Only then its credit note is. Throws. */
bool isElectronic(const std::string& invoice);

/**
 * Asks printer or service for its last number when a sale window opens. False: the station cannot sell as it is set.
 */
bool readyToIssue(SaleKind kind);

/** Issues a document that was just saved. If that fails it stays marked, and the cashier is told how to repeat it. */
void issueSaved(const std::string& control, SaleKind kind, const SaleSwitches& window);
/**
 * Leaves the credit notes of electronic invoices that a station without them has saved to the others, where "Sincronizar"
 * sends them. The user is told.
 */
void leaveCreditNotes();
/** Lists what the station still has to issue, and issues it. False: the cashier left some for later. */
bool issuePending(SaleKind kind, const SaleSwitches& window);
/** Asks the service for its last number, then offers every electronic document that has not arrived. */
void synchronise();

void ReimprimirFacturaFiscal(const std::string& control);
void ReporteX();
void ReporteZ();  // it asks first: a fiscal day that was closed stays closed

}  // namespace shop::sales
