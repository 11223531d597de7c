#pragma once
#include <cstdint>
#include <span>
#include <string>

#include "runtime/verdict.h"

namespace shop {

/**
 * Where the codes of customers are stored, and what becomes of those rows when a customer goes or gets another code. Both
 * happen in one transaction: a failure throws qv::DbError and changes nothing.
 */
struct CustomerColumn {
    const char* table;
    const char* field;
    /** A supplier can have the same code as a customer. This says how a table's rows tell the two apart. */
    enum Whose : std::uint8_t {
        always,      // it names customers only
        bySide,      // its own TIPREG
        byDocument,  // the document it belongs to
        byPayment,   // the document that was paid
    } whose = always;
    bool keeps = false;  // a customer with such a row can't be deleted
};
std::span<const CustomerColumn> customerCodes();

/** Whether the customer must not be deleted, because he has documents or clinic records, or pays for others. */
bool customerKept(const std::string& code);
/** Deletes the customer with his notes, statistics and additional fields. Refuses one for whom customerKept holds. */
void deleteCustomer(const std::string& code);
inline constexpr const char* customerInUse = "El cliente seleccionado posee movimientos, no puede ser eliminado.";

/** Whether a customer can get this code. */
qv::Verdict checkCustomerCode(const std::string& from, const std::string& to);
/** Changes a customer's code in every document, record and statistic. A refused code throws qv::DbError. */
void changeCustomerCode(const std::string& from, const std::string& to);

/** No customer may have this code: its row holds the company's own name. */
inline constexpr const char* reservedCustomer = "..........";

}  // namespace shop
