#pragma once
#include <functional>
#include <string>

#include "data/money.h"
#include "runtime/windows/window.h"
#include "sales/core/payment.h"
#include "sales/core/saving.h"

namespace shop::sales {

/** How a totals window ended. False: nothing was saved, and the document is as it was before. */
struct SaleEnd {
    SavedSale sale;
    int copies = 0;  // to print

    explicit operator bool() const { return static_cast<bool>(sale); }
};

/**
 * The windows that end a sale, and save it:
 *
 *     if (SaleEnd end = TotalFac(draft)) … end.sale.number, end.sale.change …
 */
SaleEnd TotalFac(Draft& draft);

/** What the window that sells tells the short totals. */
struct ShortTotalsUse {
    std::string wayToFull;                 // the key or button that opens the full window instead; empty = none does
    std::function<bool()> changeCustomer;  // in place of ClientePOS_Form alone
};
/** The short totals window, for an invoice that is paid in full on the spot. */
SaleEnd Totalfaccorto(Draft& draft, const ShortTotalsUse& use);
/** The same with the keys of the sale window. */
SaleEnd Totalfaccorto(Draft& draft);

/** Asks how the amount to pay is split among cash, cheque, card and the rest. False: the user gave up. */
bool DetallePagoFAC(Draft& draft, Payment& payment);
/**
 * The bills of exchange for CPD:MONTOGIROS; `plan` brings the description and the date to propose. Handling and interest
 * go into the header. False: nothing has changed.
 */
bool Giros_Win(CpdocuML& cpd, Financing& plan);
/** Changes the customer of the sale that is being paid. False: it keeps the one it had. */
bool ClientePOS_Form(Draft& draft);

/** Shows what a customer owes, by age. */
void Saldos(const ProCliML& pro);
/** Shows by how much this transaction would take the customer over his credit limit. */
void Limite(ProCliML pro, Money transaction);
/** Shows total, amount paid and change of the sale that was just saved. */
void MuestraResumen(SavedSale sale);

/** Saves with the questions that come up, and tells why when it cannot. */
SavedSale saveAsking(Draft& draft);
SavedSale holdAsking(Draft& draft);  // after the checks and the question that belong to it

}  // namespace shop::sales
