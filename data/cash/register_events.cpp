/*
 * Keeps the history of each user's register as RegisterEvent rows, from which openingOf derives
 * whether it is open. storeRegisterEvent locks, reads, inserts and moves the count in one
 * transaction, so a failure undoes all of it. AperturarCerrarCaja wraps it for the windows and
 * notes failures in a LostAnswer, so that repeating a request whose answer was lost does not store
 * the event twice.
 */
#include "data/cash/register_events.h"

#include "data/cash/register_tables.h"
#include "data/tables/secusuml.h"
#include "runtime/store/lost_answer.h"
#include "runtime/store/records.h"
#include "runtime/store/sql.h"
#include "runtime/windows/window.h"

namespace shop {

namespace {

// Needs the caller's transaction: a failure between the two statements would otherwise leave the
// pieces both filed and running. Rows with CANTIDAD 0 are not copied, but go with the rest.
void fileCount(std::int32_t opening, std::int32_t closing) {
    const std::string running = qv::sql::name(RegisterContent::description()) + " WHERE \"CONTROLCAJA\"=?";
    qv::Connection& connection = qv::connectionOf(RegisterContent::description());
    connection
        .prepared("INSERT INTO " + qv::sql::name(RegisterCount::description()) +
                  " (\"CONTROLCAJA\",\"DENOMINACION\",\"VALOR\",\"CANTIDAD\")"
                  " SELECT ?,\"DENOMINACION\",\"VALOR\",\"CANTIDAD\" FROM " +
                  running + " AND \"CANTIDAD\"<>0 ORDER BY \"CONTROL\"")
        .run({closing, opening});
    connection.prepared("DELETE FROM " + running).run({opening});
}

}  // namespace

std::int32_t openingOf(std::string_view user) {
    RegisterEvent newest;
    newest.coduser = user;
    // A user without events yields 0, and so does a newest event CIE; after an APE whose control
    // is 12 the result is 12.
    return qv::last(newest, RegisterEvent::keydiag02, 1) && newest.operacion != "CIE" ? newest.control : 0;
}

void lockRegister(std::string_view user) {
    const qv::Table& users = SecUsuML::description();
    const SecUsuML sec;
    const int code = sec.columnOf(&sec.coduser);
    qv::Connection& connection = qv::connectionOf(users);
    qv::sql::Values values;
    values.add(users.columns[static_cast<std::size_t>(code)], user);
    connection
        .prepared("UPDATE " + qv::sql::name(users) + " SET \"CODUSER\"=\"CODUSER\" WHERE " +
                  qv::sql::ordered(users, code, connection.dialect()) + "=" +
                  qv::sql::place(users, code, connection.dialect()))
        .run(values);
}

bool storeRegisterEvent(std::string_view user, std::string_view operation) {
    bool alreadyOpen = false;
    qv::inTransaction(qv::connectionOf(RegisterEvent::description()), [&] {
        RegisterEvent event;
        event.coduser = user;
        event.operacion = operation;
        lockRegister(user);
        // Read after the lock, so an opening that another station has just committed is seen here.
        const std::int32_t opening = openingOf(user);
        alreadyOpen = opening && event.operacion == "APE";
        if (alreadyOpen) return;
        qv::insert(event);
        // A CIE for a closed register is stored too, but there is no opening whose count could be
        // moved.
        if (opening && event.operacion == "CIE") fileCount(opening, event.control);
    });
    return !alreadyOpen;
}

bool AperturarCerrarCaja(std::string_view user, std::string_view operation) {
    qv::LostAnswer& earlier = qv::lostAnswerOf("register " + std::string(operation) + " " + std::string(user));
    try {
        // The noted failure is not enough, the register must also stand as asked. For CIE an
        // opening of 0 makes both sides false, hence equal, and the closing counts as done; for
        // APE both must be true.
        if (earlier.arrived() && (openingOf(user) != 0) == (operation == "APE")) return true;
        if (storeRegisterEvent(user, operation)) return true;
        ui::message("La caja se encuentra abierta.");
    } catch (const qv::DbError& error) {
        earlier.note(error);
        ui::showError(error);
    }
    return false;
}

}  // namespace shop
