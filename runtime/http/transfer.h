#pragma once
#include "runtime/http/client.h"

namespace http {

/** Each system's own client, which knows the certificates that the system trusts. The request has been checked. */
Answer transfer(const Request& request);

}  // namespace http
