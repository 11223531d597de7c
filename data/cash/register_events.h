#pragma once
#include <string_view>

namespace shop {

/** Whether the newest event of this user's cash register is an opening. */
bool isRegisterOpen(std::string_view user);

/**
 * Opens ("APE") or closes ("CIE") the cash register of a user: his newest event tells how it stands. Closing files the
 * cash counted since the opening as the count of the closing. False: it was open already. All of it is stored, or it
 * throws qv::DbError and nothing is.
 */
bool storeRegisterEvent(std::string_view user, std::string_view operation);

/** The same for a window. False: the user was told why, and nothing has changed. */
bool AperturarCerrarCaja(std::string_view user, std::string_view operation);

}  // namespace shop
