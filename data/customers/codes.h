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
    /** Suppliers can have the same codes: what tells whose a row is. */
    enum Whose : std::uint8_t {
        always,      // it names customers only
        bySide,      // its own TIPREG
        byDocument,  // the document it belongs to
        byPayment,   // the document that was paid
    } whose = always;
    bool keeps = false;  // a customer with such a row can't be deleted
};
std::span<const CustomerColumn> customerCodes();

/** He has documents or clinic records, or pays for others. */
bool customerKept(const std::string& code);
/** The customer with notes, statistics and additional fields; one who is kept is refused. */
void deleteCustomer(const std::string& code);
inline constexpr const char* customerInUse = "El cliente seleccionado posee movimientos, no puede ser eliminado.";

/** Whether a customer can get this code. */
qv::Verdict checkCustomerCode(const std::string& from, const std::string& to);
/** Every document, record and statistic shows the new code afterwards. Refused codes throw qv::DbError. */
void changeCustomerCode(const std::string& from, const std::string& to);

/** Belongs to no one: the row behind it holds the company's name. */
inline constexpr const char* reservedCustomer = "..........";

}  // namespace shop
