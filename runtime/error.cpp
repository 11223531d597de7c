/*
 * Writes one log line for any caught exception; the cast finds our own errors, whose kind and
 * detail are added, and marks the rest unexpected.
 */
#include "runtime/error.h"

#include "runtime/host/log.h"

void qv::logError(std::string_view where, const std::exception& error) {
    const auto* const ours = dynamic_cast<const Error*>(&error);
    std::string line = std::string(where) + " [" + (ours ? ours->kindName() : "unexpected") + "] " + error.what();
    if (ours && !ours->detail.empty()) line += " · " + ours->detail;
    host::log(line);
}
