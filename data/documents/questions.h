#pragma once
#include <cstdint>
#include <string>
#include <string_view>

namespace shop {

/** Questions that a document's window asks before it goes on. */

/** The tax regime under which an invoice is issued: 0 normal, 1 and 2 the special ones that the company named. */
std::uint8_t Pide_Regimen_Win();

/** What is totalled or put aside needs lines: tells the user when there are none yet. */
bool ensureLines(bool some);

/**
 * Asks for another user's password to approve one action, such as opening the drawer or selling to an overdue
 * customer.
 */
bool Clave(std::string* by = nullptr);
bool ClaveFac(std::string* by = nullptr);

/**
 * An amount in the company's second currency, as print formats get it: 19 characters and 41 blanks, or "Error". Windows
 * ask inSecondCurrency() of data/products/prices.h.
 */
std::string CONVBC(std::string_view amount);

}  // namespace shop
