#pragma once
#include <cstdint>
#include <span>
#include <string>

#include "runtime/verdict.h"

namespace shop {

/**
 * Where the codes of products and services are stored, and what becomes of those rows when a product goes or gets another
 * code. Both are statements over many rows in one transaction: a failure throws qv::DbError and changes nothing.
 */
struct CodeColumn {
    const char* table;
    const char* field;
    bool goes = false;    // the row is deleted with the product
    bool follows = true;  // it takes the new code
};
std::span<const CodeColumn> productCodes();

/**
 * The product or service with all that is only its own. Issued documents lose its lines and keep their totals; orders
 * lose a kit with its components, which are no longer reserved.
 */
void deleteProduct(const std::string& code);

/** Whether a product can get this code. */
qv::Verdict checkProductCode(const std::string& from, const std::string& to);
/** Changes a product's code in every document, kit, serial number and statistic. A refused code throws qv::DbError. */
void changeProductCode(const std::string& from, const std::string& to);

}  // namespace shop
