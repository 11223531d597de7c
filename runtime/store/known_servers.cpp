/*
 * Keeps one fingerprint for each server address in a map behind a mutex; noting an address again
 * replaces its entry.
 */
#include "runtime/store/known_servers.h"

#include <algorithm>
#include <map>
#include <mutex>

#include "runtime/values/text.h"

namespace qv {
namespace {

std::mutex lock;  // reports connect too

std::map<std::string, std::string>& known() {
    static std::map<std::string, std::string> fingerprints;
    return fingerprints;
}

// Capitals make "Caja" and "CAJA" the same server; the port is compared as written.
std::string addressOf(const Server& server) { return upper(server.server) + ":" + server.port; }

}  // namespace

void knowServer(const Server& server, const std::string& fingerprint) {
    // Without a "=", npos + 1 wraps to 0 and the whole text is taken.
    std::string digits = upper(fingerprint.substr(fingerprint.find('=') + 1));  // openssl writes its name before it
    std::erase_if(digits, [](char c) { return c == ':' || c == ' '; });
    const std::lock_guard guard(lock);
    known()[addressOf(server)] = digits;
}

std::string knownFingerprint(const Server& server) {
    const std::lock_guard guard(lock);
    const auto found = known().find(addressOf(server));
    return found == known().end() ? "" : found->second;
}

}  // namespace qv
