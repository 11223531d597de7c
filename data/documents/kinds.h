#pragma once
#include <cstdint>

namespace shop {

/** The kinds of document, as TIPTRAN stores them in headers and lines. */
namespace docKind {

inline constexpr char invoice[] = "FAC";
inline constexpr char heldInvoice[] = "FACxESP";
inline constexpr char reservedInvoice[] = "FACxRES";
inline constexpr char deliveryNote[] = "N/E";
inline constexpr char quote[] = "PRE";
inline constexpr char customerOrder[] = "PEDxCLI";
inline constexpr char purchaseOrder[] = "PED";
inline constexpr char invoiceReturn[] = "DEVxFAC";
inline constexpr char deliveryReturn[] = "DEVxN/E";

inline constexpr char charge[] = "CAR";
inline constexpr char discharge[] = "DES";
inline constexpr char adjustment[] = "AJU";
inline constexpr char transfer[] = "TRA";

inline constexpr char debitNote[] = "N/D";
inline constexpr char creditNote[] = "N/C";
inline constexpr char bill[] = "GIRO";
inline constexpr char customerAdvance[] = "N/CxP/A";
inline constexpr char supplierAdvance[] = "N/DxP/A";

inline constexpr char paymentOfInvoice[] = "PAGxFAC";
inline constexpr char paymentOfDebitNote[] = "PAGxN/D";
inline constexpr char paymentOfCreditNote[] = "PAGxN/C";
inline constexpr char paymentOfBill[] = "PAGxGIRO";
inline constexpr char advanceOnInvoice[] = "P/AxFAC";
inline constexpr char advanceOnDebitNote[] = "P/AxN/D";
inline constexpr char advanceOnBill[] = "P/AxGIRO";
inline constexpr char creditOnInvoice[] = "N/CxFAC";
inline constexpr char creditOnDebitNote[] = "N/CxN/D";
inline constexpr char creditOnBill[] = "N/CxGIRO";
inline constexpr char debitOnInvoice[] = "N/DxFAC";
inline constexpr char debitOnDebitNote[] = "N/DxN/D";
inline constexpr char debitOnCreditNote[] = "N/DxN/C";
inline constexpr char debitOnBill[] = "N/DxGIRO";
inline constexpr char incomeTaxWithheld[] = "N/CxIMP";
inline constexpr char vatWithheld[] = "N/CxRET";
inline constexpr char withholdingNote[] = "N/CxRETIMP";  // of a receipt, for VAT or anything else

}  // namespace docKind

/** Whether a party or a document belongs to the suppliers or to the customers, as TIPREG stores it. */
namespace docSide {
enum : int { supplier = 0, customer = 1 };
}

}  // namespace shop
