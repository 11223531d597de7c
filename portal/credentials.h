#pragma once
#include <string>

namespace shop::portal {

/**
 * Where the shop's data are: on this computer, or on a server. Asks for the country too while the station does not know
 * it. What is accepted has been opened and is in the station's settings; false = given up, and nothing was written.
 */
bool Credentials_MySQL();

/** Whether the database settings are complete, as far as that can be told without connecting. */
bool credentialsKnown();

/**
 * Asks whoever wants to change them for the right to: the password of a user who keeps the company's settings, or the
 * database's own while it cannot be reached.
 */
bool mayChangeCredentials();

/** Tells why the data cannot be opened. True: the user wants to look at the settings, and may. */
bool wantsToMend(const std::string& problem);

}  // namespace shop::portal
