/*
 * A sign-in at the portal leaves the current clock count in one file of the configuration folder.
 * The mark holds while the file still has that same text, so a newer sign-in or the removal of the
 * file ends it.
 */
#include "data/users/portal_sign_in.h"

#include <chrono>

#include "runtime/host/files.h"
#include "runtime/host/folders.h"
#include "runtime/host/log.h"

namespace shop {

namespace {

std::filesystem::path markFile() { return host::configFolder() / "Portal.sesion"; }

}  // namespace

std::string markPortalSignIn() {
    const std::string mark = std::to_string(std::chrono::system_clock::now().time_since_epoch().count());
    if (host::replaceFile(markFile(), mark)) return mark;
    host::log("Could not write " + host::fromPath(markFile()));
    return {};
}

bool portalSignInHolds(const std::string& mark) { return mark.empty() || host::readFile(markFile()) == mark; }

void endPortalSignIn() {
    std::error_code error;
    std::filesystem::remove(markFile(), error);
    if (error) host::log("Could not remove " + host::fromPath(markFile()));
}

}  // namespace shop
