#pragma once
#include "runtime/http/client.h"

namespace http {

/** Sends a checked request with the system's own HTTP client, which knows the certificates that the system trusts. */
Answer transfer(const Request& request);

}  // namespace http
