#pragma once
#include "runtime/http/client.h"

namespace http {

/** The services answer with some kilobytes, and with a printed invoice at most. More than this is no answer. */
constexpr std::size_t longestAnswer = 32 << 20;
constexpr std::size_t mostHeaders = 200;

/** Sends a checked request with the system's own HTTP client, which knows the certificates that the system trusts. */
Answer transfer(const Request& request);

}  // namespace http
