#pragma once
#include <optional>
#include <string>
#include <vector>

#include "receivables/rules/aging.h"
#include "receivables/rules/receipt.h"
#include "runtime/windows/window.h"

namespace shop::receivables {

/** One customer's account, with a page for each thing that can be done with it. */
void CuentasPorCobrar();
/** The same window to view only: it shows and prints the account, and changes nothing. */
void viewAccounts();

// The windows that the account window opens. Those that save something return whether they did.

/** Takes the money for the marked documents, or an advance. `withoutMoney` settles them with nothing in the register. */
bool totalpago(const ProCliML& customer, std::vector<OpenItem> documents, Receipt::Mode mode,
               bool withoutMoney = false);
/** Settles the marked documents with a credit note or, `asReceipt`, with payment rows that carry no money. */
bool totalpagoconNotaCredito(const ProCliML& customer, std::vector<OpenItem> documents, bool asReceipt = false);
/** Turns the marked documents into bills of exchange. */
bool Pagocongiros_Win(const ProCliML& customer, const std::vector<OpenItem>& documents);
/** How much of a document is to be settled. True: item.montopag was changed. */
bool PagarDetalle_Frm(OpenItem& item, Money advances);
bool CambiaDescripcionCxC_FRM(ui::Request request, CpdocuML& document);
void Saldos_CXC_BC(const AccountTotals& totals);

/** Pays `amount` of one invoice, less what the customer withholds. Without an invoice it closes at once. */
bool totalpagoCXC_UNO(const std::string& invoice, const qv::Number& amount);
/** Splits CPD:MONTOPAG of the header among advance, cash, cheque, card and two instruments. */
bool DetallePagoCompras_UNO(CpdocuML& split, const ProCliML& customer);

// Collections and text messages

void Programador_de_Cobros();
std::optional<AgingFilter> Pedir_DatosA();
/** How much of a row is to be collected. True: `amount` was changed. */
bool ProgramadorCxc_Frm(const AgedBalance& row, Money& amount);

void SMS_Clientes_CxC();
void SMS_Clientes_Libre();
void SMS_Ventas_Dia();

}  // namespace shop::receivables
