#pragma once
#include <cstdint>
#include <string_view>

namespace shop {

/** The CONTROL of the opening under which this user's cash register stands, or 0 while it is closed. */
std::int32_t openingOf(std::string_view user);
inline bool isRegisterOpen(std::string_view user) { return openingOf(user) != 0; }
inline constexpr const char* registerNotOpen = "No se ha realizado la apertura de caja con este usuario.";

/**
 * Makes other stations wait with this user's register until the present transaction ends. It must be the first statement
 * of the transaction, so that what is read afterwards is up to date.
 */
void lockRegister(std::string_view user);

/**
 * Opens ("APE") or closes ("CIE") the cash register of a user: his newest event tells how it stands. Closing files the
 * cash counted since the opening as the count of the closing. False: it was open already. All of it is stored, or it
 * throws qv::DbError and nothing is.
 */
bool storeRegisterEvent(std::string_view user, std::string_view operation);

/** Calls storeRegisterEvent and shows its failure. False: the user was told why, and nothing has changed. */
bool AperturarCerrarCaja(std::string_view user, std::string_view operation);

}  // namespace shop
