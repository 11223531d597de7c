/*
 * Passes a signed-in user from one program to the next by way of three command-line arguments, and
 * checks them on arrival. The sending side makes a random ticket, stores only its hash with the
 * user and an expiry time, and puts the ticket itself in the third argument. The receiving side
 * tests the launcher's token first, then the user and his right, and last the ticket or password.
 * acceptArguments uses the ticket up, while vouchesFor asks the same of a given database through
 * AsStored and only reads.
 */
#include "data/users/handoff.h"

#include <sodium.h>

#include <array>
#include <ctime>

#include "data/company/station_file.h"
#include "data/tables/pases.h"
#include "data/users/passwords.h"
#include "data/users/postponement.h"
#include "data/users/store.h"
#include "runtime/error.h"
#include "runtime/store/records.h"
#include "runtime/store/schema.h"
#include "runtime/store/sql.h"

namespace shop {

namespace {

// Both sides count seconds from the start of 2020, so that a time fits the 32 bits of VENCE. A
// ticket made at second 1000 is stored with 1060 and still found at 1060, not at 1061.
constexpr int ticketSeconds = 60;
constexpr std::time_t startOf2020 = 1577836800;
constexpr std::size_t longestPassword = 10;
constexpr const char* suffix = ",0,1";

std::int32_t seconds() { return static_cast<std::int32_t>(std::time(nullptr) - startOf2020); }

template <std::size_t Size>
std::string hex(const std::array<unsigned char, Size>& bytes) {
    // sodium_bin2hex also writes a closing zero byte, hence the one place more, which pop_back
    // takes off again. 24 bytes give 48 characters.
    std::string text(2 * Size + 1, '\0');
    sodium_bin2hex(text.data(), text.size(), bytes.data(), Size);
    text.pop_back();
    return text;
}

/** Hashes a ticket. It is random, so a fast hash is enough to hide it. */
std::string fingerprint(const std::string& ticket) {
    std::array<unsigned char, 32> hash{};
    // No key is given, so the same ticket gives the same hash in each program; the search by
    // HUELLA depends on that.
    crypto_generichash(hash.data(), hash.size(), reinterpret_cast<const unsigned char*>(ticket.data()), ticket.size(),
                       nullptr, 0);
    return hex(hash);
}

/** The ticket or password that proves the user, from the program's third argument. */
struct Proof {
    // Cuts at the first comma: "ABC,0,1" gives "ABC". Without a comma find answers npos and the
    // whole argument stays.
    explicit Proof(const std::string& argument) : text(argument.substr(0, argument.find(','))) {}
    // Length alone tells the two apart: a ticket has 48 characters, a password at most 10.
    bool isTicket() const { return qv::length(passwordText(text)) > longestPassword; }
    std::string text;
};

// Begins with a space because it is appended to a DELETE and to a SELECT. The values must be given
// in the order huella, coduser, vence.
constexpr const char* goodTicket = " WHERE HUELLA=? AND CODUSER=? AND VENCE>=?";

// Serves both for storing and for searching. With 60 seconds `vence` is the end of a new ticket;
// with 0 it is the present moment, against which stored ends are compared.
Pases rowOf(const std::string& ticket, const SecUsuML& sec, int secondsFromNow = 0) {
    Pases pas;
    pas.huella = fingerprint(ticket);
    pas.coduser = sec.coduser;
    pas.vence = seconds() + secondsFromNow;
    return pas;
}

/** The one statement that finds a ticket also deletes it: of two programs that bring it only one gets in. */
bool useTicket(const std::string& ticket, const SecUsuML& sec) {
    Pases pas = rowOf(ticket, sec);
    qv::Statement& use = qv::connectionOf(pas.table()).prepared(std::string("DELETE FROM QVPASES") + goodTicket);
    return use.run({pas.huella, pas.coduser, pas.vence}) == 1;
}

/** Users and tickets in a database of any age, read by the columns that it has. */
class AsStored {
  public:
    explicit AsStored(qv::Connection& database) : database_(database), tables_(qv::storedTables(database)) {}

    bool findUser(std::string_view code, SecUsuML& sec) const {
        const qv::StoredTable* users = find(sec.table());
        if (!users || !users->column("CODUSER")) return false;
        sec.prime();
        std::string columns;
        // Holds the fields in the order of the column names, since each row is read into them by
        // position.
        std::vector<qv::Variable> fields;
        for (const char* name : {"CODUSER", "CLAVE", "CLAVEHASH", "ACCVLMULK", "VENCE", "CONTADORVENCE"}) {
            if (!users->column(name)) continue;
            columns += (columns.empty() ? "" : ",") + std::string(name);
            fields.push_back(sec.field(name));
        }
        const std::string wanted = qv::upper(qv::Text<10>(code).str());
        qv::Statement& rows = database_.prepared("SELECT " + columns + " FROM " + qv::sql::quotedName(users->name));
        rows.run();
        // The codes are compared here in capitals, row by row, up to the first match. Use `sec`
        // only after true: otherwise it may hold another user's row.
        bool found = false;
        while (!found && rows.next(fields)) found = qv::upper(sec.coduser.str()) == wanted;
        rows.close();
        return found;
    }

    // Asks with the condition of useTicket, but by SELECT. That a row comes is the answer; the
    // VENCE read is not looked at.
    bool hasTicket(const std::string& ticket, const SecUsuML& sec) const {
        Pases pas = rowOf(ticket, sec);
        const qv::StoredTable* tickets = find(pas.table());
        if (!tickets) return false;
        qv::Statement& rows =
            database_.prepared("SELECT VENCE FROM " + qv::sql::quotedName(tickets->name) + goodTicket);
        rows.run({pas.huella, pas.coduser, pas.vence});
        const bool found = rows.next({pas.vence});
        rows.close();
        return found;
    }

  private:
    const qv::StoredTable* find(const qv::Table& table) const {
        const auto found = tables_.find(qv::upper(table.stored));
        return found == tables_.end() ? nullptr : &found->second;
    }

    qv::Connection& database_;
    const std::map<std::string, qv::StoredTable> tables_;
};

}  // namespace

std::string launcherToken(LaunchedProgram launcher) {
    return launcher == LaunchedProgram::main ? stationSetting("Lanzador", "QvLanza1")
                                             : stationSetting("LanzadorContab", "QvConta1");
}

std::string newTicket(const SecUsuML& sec) {
    std::array<unsigned char, 24> random{};
    // Must come before the random bytes are drawn. A positive result only means that the library
    // was already started.
    if (sodium_init() < 0) throw qv::Error("Este equipo no da números al azar.");
    randombytes_buf(random.data(), random.size());
    const std::string ticket = hex(random);
    std::int32_t yesterday = seconds() - 24 * 3600;  // tickets of programs that never came to ask
    qv::connectionOf(Pases::description()).prepared("DELETE FROM QVPASES WHERE VENCE<?").run({yesterday});
    Pases pas = rowOf(ticket, sec, ticketSeconds);
    qv::insert(pas);
    return ticket;
}

std::vector<std::string> mainArguments(const SecUsuML& sec) {
    // The order is what the receiving side relies on: fromPortal reads the first, the user is
    // looked up by the second, and Proof cuts the suffix off the third.
    return {launcherToken(), sec.coduser.str(), newTicket(sec) + suffix};
}

bool fromPortal(const std::vector<std::string>& arguments) {
    // The count is tested first, so that callers may read arguments 0 to 2 after true.
    return arguments.size() >= 3 && arguments[0] == launcherToken();
}

bool vouchesFor(qv::Connection& database, const std::vector<std::string>& arguments) {
    if (!fromPortal(arguments)) return false;
    const AsStored stored(database);
    const Proof proof(arguments[2]);
    SecUsuML sec;
    if (!stored.findUser(arguments[1], sec) || !sec.accvlmulk) return false;
    if (proof.isTicket()) return stored.hasTicket(proof.text, sec);
    // A password that has merely expired still passes, as in acceptArguments; only mustChange
    // refuses.
    return passwordIs(sec, proof.text) && expiryOf(sec) != Expiry::mustChange;
}

// An empty verdict means accepted, a text is the reason for refusal. The ticket is used up only
// after user and right have been found good, and the password branch writes only after its last
// possible refusal.
qv::Verdict acceptArguments(const std::vector<std::string>& arguments, SecUsuML& sec) {
    if (!fromPortal(arguments)) return "the program was not started by the portal";
    if (!findUser(arguments[1], sec)) return "unknown user";
    if (!sec.accvlmulk) return sec.coduser.str() + " has no access to this program";
    const Proof proof(arguments[2]);
    if (proof.isTicket()) return useTicket(proof.text, sec) ? "" : "no valid ticket of " + sec.coduser.str();
    if (!passwordIs(sec, proof.text)) return "not the password of " + sec.coduser.str();
    const Expiry expiry = expiryOf(sec);
    if (expiry == Expiry::mustChange) return "the password of " + sec.coduser.str() + " has expired";
    if (expiry == Expiry::expired) countPostponement(sec);
    notePassword(sec, proof.text);
    return {};
}

}  // namespace shop
