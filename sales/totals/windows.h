#pragma once
#include "sales/core/payment.h"
#include "sales/core/saving.h"

/**
 * The windows that end a sale. They save the document; a false answer means that it is as it was before:
 *
 *     if (SavedSale sale = Totalfaccorto(draft)) … sale.number, sale.change …
 */
SavedSale Totalfaccorto(Draft& draft);  // an invoice that is paid in full on the spot

/** Saves with the questions that come up, and tells why when it cannot. */
SavedSale saveAsking(Draft& draft);
SavedSale holdAsking(Draft& draft);
