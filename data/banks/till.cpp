/*
 * Stores the openings and closings of a cash register as HCMDiagnosticos rows and refuses to open
 * one that is open. AperturarCerrarCaja tells the user what went wrong and leaves the work to
 * storeRegisterEvent, which in one transaction holds the user's row, reads his newest event,
 * inserts the new one and, for a closing, lets fileCount move the running count. The hold must
 * come before the read, or two stations could both find the register closed.
 */
#include "data/banks/till.h"

#include "data/tables/hcmdiagnosticos.h"
#include "data/tables/hcmdirectorio.h"
#include "data/tables/hcmfactores.h"
#include "data/tables/secusuml.h"
#include "runtime/store/records.h"
#include "runtime/store/sql.h"
#include "runtime/windows/window.h"

namespace {

/** One station at a time: the others wait here until this one's transaction has ended. */
void holdUser(const HCMDiagnosticos& event) {
    const qv::Table& users = SecUsuML::description();
    const SecUsuML sec;
    const int code = sec.columnOf(&sec.coduser);
    qv::Connection& connection = qv::connectionOf(users);
    qv::sql::Values user;
    user.add(users.columns[static_cast<std::size_t>(code)], event.coduser.str());
    // Setting CODUSER to itself changes no data, but as a write it takes a lock that lasts until
    // the transaction ends.
    connection
        .prepared("UPDATE " + qv::sql::name(users) + " SET \"CODUSER\"=\"CODUSER\" WHERE " +
                  qv::sql::ordered(users, code, connection.dialect()) + "=" +
                  qv::sql::place(users, code, connection.dialect()))
        .run(user);
}

// Moves the rows in two steps: a copy under the closing, then deletion under the opening. Counts
// of 5, 0 and 2 under opening 7 become 5 and 2 under closing 8.
void fileCount(std::int32_t opening, std::int32_t closing) {
    const std::string running = qv::sql::name(HCMFactores::description()) + " WHERE \"CONTROLCAJA\"=?";
    qv::Connection& connection = qv::connectionOf(HCMFactores::description());
    connection
        .prepared("INSERT INTO " + qv::sql::name(HCMDirectorio::description()) +
                  " (\"CONTROLCAJA\",\"DENOMINACION\",\"VALOR\",\"CANTIDAD\")"
                  " SELECT ?,\"DENOMINACION\",\"VALOR\",\"CANTIDAD\" FROM " +
                  running + " AND \"CANTIDAD\"<>0")
        .run({closing, opening});
    connection.prepared("DELETE FROM " + running).run({opening});
}

}  // namespace

bool storeRegisterEvent(std::string_view user, std::string_view operation) {
    bool alreadyOpen = false;
    qv::inTransaction(qv::connectionOf(HCMDiagnosticos::description()), [&] {
        HCMDiagnosticos event, before;
        event.coduser = before.coduser = user;
        event.operacion = operation;
        holdUser(event);
        const bool known = qv::last(before, HCMDiagnosticos::keydiag02, 1);
        alreadyOpen = known && event.operacion == "APE" && before.operacion == "APE";
        if (alreadyOpen) return;
        qv::insert(event);
        // The insert gives event its control, so the count can be filed under it only afterwards.
        if (known && event.operacion == "CIE") fileCount(before.control, event.control);
    });
    return !alreadyOpen;
}

bool AperturarCerrarCaja(std::string_view user, std::string_view operation) {
    try {
        if (storeRegisterEvent(user, operation)) return true;
        ui::message("La caja se encuentra abierta.");
    } catch (const qv::DbError& error) { ui::message(error.what(), ui::Icon::error); }
    return false;
}
