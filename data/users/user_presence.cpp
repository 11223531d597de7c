#include "data/users/user_presence.h"

#include <chrono>
#include <string>

#include "data/company/session.h"
#include "runtime/host/folders.h"
#include "runtime/host/ini.h"
#include "runtime/values/text.h"

namespace shop {

namespace {

constexpr const char* section = "Relevos";

host::Ini handOvers() { return host::Ini(host::configFolder() / "Relevos.ini"); }

/** The signed-in user's key in the file. Codes may hold any character, so only the numbers of their bytes are used. */
std::string keyOfUser() {
    std::string key = "U";
    for (const unsigned char letter : qv::upper(glo->coduser.str())) key += std::to_string(letter) + "-";
    return key;
}

std::string lastHandOver() { return handOvers().get(section, keyOfUser()); }

/** Who proved himself here, and the hand-over that was his last one then. */
struct Proven {
    std::string user, handOver;
};
Proven& proven() {
    static Proven last;
    return last;
}

}  // namespace

void notePresence() { proven() = {glo->coduser.str(), lastHandOver()}; }

void noteAbsence() {
    if (glo->coduser.empty()) return;
    host::Ini file = handOvers();
    file.set(section, keyOfUser(), std::to_string(std::chrono::system_clock::now().time_since_epoch().count()));
    file.saveOrLog();
}

bool hasLeft() {
    if (glo->coduser.empty()) return false;
    if (proven().user != glo->coduser.str()) notePresence();  // he has only just signed in
    return lastHandOver() != proven().handOver;
}

}  // namespace shop
