#pragma once

/**
 * Documents of customers that are stored already, marked and printed again with the format of their kind. The marks are
 * those of this window alone.
 */
void ReimprimeFactura_Brw();  // invoices, those on hold, returns; delivery notes of invoices
void ReimpresionNEPRE();      // delivery notes, quotes, orders, returned notes: with what of them is still open
