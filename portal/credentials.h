#pragma once

/**
 * Where the shop's data are: on this computer, or on a server. Asks for the country too while the station does not know
 * it. What is accepted has been opened and is in the station's settings; false = given up, and nothing was written.
 */
bool Credentials_MySQL();

/** The settings are whole, as far as they show without connecting. */
bool credentialsKnown();
