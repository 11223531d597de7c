#pragma once
#include <cstdint>
#include <string>

namespace shop {

/** The kinds of which a station remembers its last document, as ULT:CODDOC stores them. */
enum LastDocument : std::uint8_t {
    noLastDocument = 0,
    lastInvoice = 1,
    lastDeliveryNote = 2,
    lastQuote = 3,
    lastReturn = 4,
    lastDebitNote = 7,
    lastReceipt = 8,
    lastCreditNote = 9,
    lastNoteReturn = 21,
    lastPurchaseReturn = 22,
    lastSupplierNoteReturn = 23,
};

/**
 * The station remembers its last document of each kind, to print it again. A failure to note it is
 * logged and stops nothing, since the document is saved by then.
 */
void rememberLastDocument(std::uint8_t kind, const std::string& control);
/** Its control key; empty when there is none. */
std::string lastDocument(std::uint8_t kind);

}  // namespace shop
