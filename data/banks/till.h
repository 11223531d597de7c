#pragma once
#include <string_view>

/**
 * Opens ("APE") or closes ("CIE") the cash register of a user: his newest event tells how it stands. Closing files the
 * cash counted since the opening as the count of the closing. False: it was open already, or nothing could be stored;
 * the user was told, and nothing has changed.
 */
bool AperturarCerrarCaja(std::string_view user, std::string_view operation);
