#include "data/users/handoff.h"

#include <sodium.h>

#include <array>
#include <ctime>

#include "data/tables/pases.h"
#include "data/users/passwords.h"
#include "data/users/store.h"
#include "runtime/host/folders.h"
#include "runtime/host/ini.h"
#include "runtime/store/records.h"

namespace {

constexpr int valid = 60;                  // seconds
constexpr std::time_t start = 1577836800;  // of 2020
constexpr std::size_t longestPassword = 10;
constexpr const char* suffix = ",0,1";

std::int32_t seconds() { return static_cast<std::int32_t>(std::time(nullptr) - start); }

template <std::size_t Size>
std::string hex(const std::array<unsigned char, Size>& bytes) {
    std::string text(2 * Size + 1, '\0');
    sodium_bin2hex(text.data(), text.size(), bytes.data(), Size);
    text.pop_back();
    return text;
}

/** A ticket is as good as random, so that a fast hash hides it. */
std::string fingerprint(const std::string& ticket) {
    std::array<unsigned char, 32> hash{};
    crypto_generichash(hash.data(), hash.size(), reinterpret_cast<const unsigned char*>(ticket.data()), ticket.size(),
                       nullptr, 0);
    return hex(hash);
}

/** The one statement that finds a ticket also deletes it: of two programs that bring it only one gets in. */
bool useTicket(const std::string& ticket, const SecUsuML& sec) {
    Pases pas;
    pas.huella = fingerprint(ticket);
    pas.coduser = sec.coduser;
    pas.vence = seconds();
    return qv::connectionOf(Pases::description())
               .prepared("DELETE FROM QVPASES WHERE HUELLA=? AND CODUSER=? AND VENCE>=?")
               .run({pas.huella, pas.coduser, pas.vence}) == 1;
}

}  // namespace

std::string launcherToken(Launcher launcher) {
    const host::Ini station(host::programFolder() / "Quorvis.ini");
    return launcher == Launcher::main ? station.get("Sistemas", "Lanzador", "QvLanza1")
                                      : station.get("Sistemas", "LanzadorContab", "QvConta1");
}

std::string newTicket(const SecUsuML& sec) {
    std::array<unsigned char, 24> random{};
    if (sodium_init() < 0) throw std::runtime_error("Este equipo no da números al azar.");
    randombytes_buf(random.data(), random.size());
    const std::string ticket = hex(random);
    Pases pas;
    pas.vence = seconds() - 24 * 3600;  // of programs that never came to ask
    qv::connectionOf(Pases::description()).prepared("DELETE FROM QVPASES WHERE VENCE<?").run({pas.vence});
    pas.huella = fingerprint(ticket);
    pas.coduser = sec.coduser;
    pas.vence = seconds() + valid;
    qv::insert(pas);
    return ticket;
}

std::vector<std::string> mainArguments(const SecUsuML& sec) {
    return {launcherToken(), sec.coduser.str(), newTicket(sec) + suffix};
}

bool fromPortal(const std::vector<std::string>& arguments) {
    return arguments.size() >= 3 && !arguments[0].empty() && arguments[0] == launcherToken();
}

std::string acceptArguments(const std::vector<std::string>& arguments, SecUsuML& sec) {
    if (!fromPortal(arguments)) return "the program was not started by the portal";
    if (!findUser(arguments[1], sec)) return "unknown user";
    const std::string proof = arguments[2].substr(0, arguments[2].find(','));
    const bool ticket = proof.size() > longestPassword;
    if (!(ticket ? useTicket(proof, sec) : passwordIs(sec, proof)))
        return "no valid ticket and no password of " + sec.coduser.str();
    if (!sec.accvlmulk) return sec.coduser.str() + " has no access to this program";
    if (!ticket) noteSignIn(sec, proof);
    return {};
}
