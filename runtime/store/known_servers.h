#pragma once
#include "runtime/store/connection.h"

namespace qv {

/**
 * Notes the certificate by which this station knows a server: its SHA-1 fingerprint, with or without colons. From then on
 * whoever answers at that address has to show it before he gets the password, and everything is encrypted. Without one,
 * only methods are used that prove the password and do not send it.
 */
void knowServer(const Server& server, const std::string& fingerprint);
/** The fingerprint as hexadecimal digits alone, or an empty text. */
std::string knownFingerprint(const Server& server);

}  // namespace qv
