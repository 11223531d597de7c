#pragma once
#include "runtime/windows/window.h"
#include "sales/core/payment.h"
#include "sales/core/saving.h"

/** How a totals window ended. False: nothing was saved, and the document is as it was before. */
struct SaleEnd {
    SavedSale sale;
    bool held = false;  // put aside, to be taken up again
    int copies = 0;     // to print

    explicit operator bool() const { return static_cast<bool>(sale); }
};

/**
 * The windows that end a sale, and save it:
 *
 *     if (SaleEnd end = TotalFac(draft)) … end.sale.number, end.sale.change …
 */
SaleEnd TotalFac(Draft& draft);
/** An invoice that is paid in full on the spot. With `keypad` for touch screens. */
SaleEnd Totalfaccorto(Draft& draft, bool keypad = false);

/** How the amount to pay is made up. False: given up. */
bool DetallePagoFAC(Draft& draft, Payment& payment);
/** The bills of exchange for CPD:MONTOGIROS, into the draft's financing. False: there is no plan. */
bool Giros_Win(Draft& draft);

/** Saves with the questions that come up, and tells why when it cannot. */
SavedSale saveAsking(Draft& draft);
SavedSale holdAsking(Draft& draft);  // after the checks and the question that belong to it

/** Whether the date of issue lies in the open month; tells it, and puts the processing date, when it does not. */
bool issuedInPeriod(qv::Date& issued);
