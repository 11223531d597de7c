/*
 * Moves register payments towards a bank deposit and guards each step against other stations. A
 * row is pending while MARCADEP and DEPOSITADO are both 0, set aside for a deposit with MARCADEP
 * 1, and deposited with MARCADEP 0 and DEPOSITADO 1. Every change of state names the expected old
 * state in its WHERE, and the number of rows hit tells whether it still held. A deposit is read as
 * a list first and stored later, so storing compares each row with that list again. Changes and
 * deletions of a movement must first lock it as pending.
 */
#include "cash/rules/movements.h"

#include <algorithm>

#include "data/banks/movements.h"
#include "data/cash/register_movements.h"
#include "data/company/session.h"
#include "data/tables/secusuml.h"
#include "data/users/permissions.h"
#include "runtime/store/records.h"
#include "runtime/store/sql.h"
#include "runtime/store/view.h"

namespace shop::cash {

namespace {

namespace sql = qv::sql;

const qv::Table& movements() { return CajaM::description(); }
qv::Connection& database() { return qv::connectionOf(movements()); }

/** Adds the value of a column to those that a statement binds. */
void addValue(sql::Values& values, const char* column, const qv::Value& value) {
    // Passes the column's description along with the value; the column must exist, because its
    // position is used as an index without a check.
    values.add(movements().columns[static_cast<std::size_t>(movements().column(column))], value);
}

/** The condition that a column equals a bound value. */
std::string equals(const char* column) {
    // Only the text is made here. The value must be added with addValue in the same order in which
    // the conditions stand in the statement.
    const int number = movements().column(column);
    const qv::Dialect dialect = database().dialect();
    return sql::ordered(movements(), number, dialect) + "=" + sql::place(movements(), number, dialect);
}

/** The table, read through the key that finds the few rows which are not deposited yet. */
std::string movementsByState() {
    const qv::Key& key = movements().keys[static_cast<std::size_t>(CajaM::keycajm05.index)];
    return sql::name(movements()) + sql::hint(movements(), key, database().dialect());
}

/** The part of an UPDATE that takes rows which are not deposited from one value of MARCADEP to another. */
std::string changeOfMark(bool from, bool to) {
    // With `from` and `to` equal the UPDATE changes nothing in the mark, but it still locks the
    // row and shows by its count whether the row is in that state.
    return std::string(" SET \"MARCADEP\"=") + (to ? "1" : "0") +
           " WHERE \"DEPOSITADO\"=0 AND \"MARCADEP\"=" + (from ? "1" : "0");
}

/** False: the row is gone or in another state. Otherwise it stays locked until the transaction ends. */
bool markOne(const CajaM& cam, bool from, bool to) {
    sql::Values values;
    values.add(cam.rid);
    const std::string update =
        "UPDATE " + sql::name(movements()) + changeOfMark(from, to) + " AND " + sql::identity(movements()) + "=?";
    bool found = false;
    qv::inTransaction(database(), [&] { found = database().prepared(update).run(values) != 0; });
    return found;
}

// `other` stands for its own code and all higher ones, hence the >= below, in step with
// paymentKindOf, which folds those codes into it.
void markAll(std::string_view registerCode, PaymentKind kind, bool from, bool to) {
    sql::Values values;
    addValue(values, "CODCAJA", registerCode);
    addValue(values, "TIPOCOBRO", static_cast<int>(kind));
    const std::string update = "UPDATE " + movementsByState() + changeOfMark(from, to) + " AND " + equals("CODCAJA") +
                               " AND \"TIPOCOBRO\"" + (kind == PaymentKind::other ? ">=?" : "=?");
    qv::inTransaction(database(), [&] { database().prepared(update).run(values); });
}

// Turns a refusal into the exception that ends a storing function, so callers of those functions
// handle a single kind of failure.
void require(const qv::Verdict& verdict) {
    if (verdict.refused()) throw qv::DbError(qv::Fail::refused, verdict.why());
}

/** Locks the row for the rest of the transaction, and throws unless it is pending. */
void lockPending(const CajaM& cam) {
    // From false to false: a change that only locks and checks.
    if (markOne(cam, false, false)) return;
    throw qv::DbError(qv::Fail::refused,
                      "Otra estación borró este movimiento o lo pasó a un depósito. No se cambió nada.");
}

void markDeposited(const DepositList& list, const Movbanco& mov) {
    // Must equal the number of placeholders in the statement below: two in SET, one for the row's
    // identity, and two for amount and kind.
    constexpr std::size_t valuesPerRow = 5;
    sql::Values values;
    for (const DepositList::Row& row : list.rows) {
        addValue(values, "CODBANCODEP", mov.codigo);
        addValue(values, "REFERENDEP", mov.referen);
        values.add(row.rid);
        // The amount and kind as the user saw them go into the condition, so a row that was
        // modified after the list was read is not matched.
        addValue(values, "MONTOCOBRADO", qv::Number(row.amount));
        addValue(values, "TIPOCOBRO", row.tipocobro);
    }
    const std::string update = "UPDATE " + sql::name(movements()) +
                               " SET \"MARCADEP\"=0,\"DEPOSITADO\"=1,\"CODBANCODEP\"=?,\"REFERENDEP\"=? WHERE " +
                               sql::identity(movements()) + "=? AND \"MARCADEP\"=1 AND \"DEPOSITADO\"=0 AND " +
                               equals("MONTOCOBRADO") + " AND " + equals("TIPOCOBRO");
    // One row fewer than listed means that some movement is no longer as it was. The exception
    // leaves the caller's transaction, so the rows already marked do not stay deposited.
    if (database().runMany(update, valuesPerRow, values) == std::ssize(list.rows)) return;
    throw qv::DbError(qv::Fail::refused,
                      "No se guardó el depósito: otra estación devolvió, modificó, borró o depositó alguno de sus "
                      "movimientos.|Cancele, revise la lista y genere el depósito de nuevo.");
}

}  // namespace

// Codes above `other` are read as `other`, which also keeps the result within the table of names
// in nameOf.
PaymentKind paymentKindOf(const CajaM& cam) {
    return std::min(static_cast<PaymentKind>(cam.tipocobro), PaymentKind::other);
}

const char* nameOf(PaymentKind kind) {
    constexpr const char* names[] = {"Efectivo", "Cheque", "Tarjeta", "Deposito", "Otros"};
    // The names must stay in the order of the enumeration's values, which serve as the index.
    return names[static_cast<std::size_t>(kind)];
}

// The result of markOne is dropped here and in takeBack: a row that is gone or in another state is
// left as it is, without an error.
void setAside(const CajaM& cam) { markOne(cam, false, true); }
void takeBack(const CajaM& cam) { markOne(cam, true, false); }
void setAllAside(std::string_view registerCode, PaymentKind kind) { markAll(registerCode, kind, false, true); }
void takeAllBack(std::string_view registerCode, PaymentKind kind) { markAll(registerCode, kind, true, false); }

KindTotals pendingTotals(std::string_view registerCode) {
    KindTotals totals;
    // Without a register nothing is asked of the database, and the totals stay as they were
    // created.
    if (registerCode.empty()) return totals;
    sql::Values values;
    addValue(values, "CODCAJA", registerCode);
    qv::Statement& sums = database().prepared("SELECT \"TIPOCOBRO\",SUM(\"MONTOCOBRADO\") FROM " + movementsByState() +
                                              " WHERE \"DEPOSITADO\"=0 AND \"MARCADEP\"=0 AND " + equals("CODCAJA") +
                                              " GROUP BY \"TIPOCOBRO\"");
    sums.run(values);
    // Several stored codes can belong to one kind, so the sums are added and not assigned: two
    // codes counted as `other`, with 10 and 5, give 15.
    for (CajaM sum; sums.next({sum.tipocobro, sum.montocobrado});)
        totals[static_cast<std::size_t>(paymentKindOf(sum))] += sum.montocobrado;
    return totals;
}

// Adds up what is set aside in all registers, as readDepositList does, since neither filters by
// register.
Money depositTotal() {
    CajaM cam;
    qv::View rows(cam, CajaM::keycajm06);
    return rows.only(cam.marcadep, 1).only(cam.depositado, 0).sums({"CAM:MONTOCOBRADO"}).front();
}

DepositList readDepositList() {
    DepositList list;
    CajaM cam;
    qv::View rows(cam, CajaM::keycajm06);
    // Only the amount and kind are asked for; together with the row's identity they are what
    // markDeposited compares later.
    rows.only(cam.marcadep, 1).only(cam.depositado, 0).need({cam.montocobrado, cam.tipocobro});
    while (rows.next()) {
        list.rows.push_back({cam.rid, cam.montocobrado, cam.tipocobro});
        list.total += cam.montocobrado;
    }
    // All stations lock the rows in the same order, so that two deposits wait for each other instead of deadlocking.
    std::ranges::sort(list.rows, {}, &DepositList::Row::rid);
    return list;
}

// The rows are marked before the bank movement is written, so a list that is out of date stops the
// deposit first. Both steps share one transaction: there is no bank movement without its deposited
// rows, nor the reverse.
void storeDeposit(const DepositList& list, Movbanco& mov, const std::vector<Conbanco>& lines) {
    require(checkMayDeposit());
    if (qv::get(mov)) return;  // an earlier try stored it, and only its answer was lost
    qv::inTransaction(database(), [&] {
        markDeposited(list, mov);
        storeMovement(true, mov, lines, {});
    });
}

qv::Verdict checkRegisterChosen(std::string_view registerCode) {
    if (qv::clip(registerCode).empty()) return "No ha seleccionado la caja";
    return {};
}

qv::Verdict checkMayDeleteMovements() {
    if (!may::deleteRegisterMovements()) return "Ud. no está autorizado para borrar movimientos de caja.";
    return {};
}

// Judges the copy in memory and can name the reason to the user. It does not replace lockPending,
// which asks the database at the moment of writing.
qv::Verdict checkPending(const CajaM& cam) {
    if (cam.depositado) return "Este movimiento ya fue depositado: solo se puede consultar.";
    if (cam.marcadep) return "Este movimiento está apartado para un depósito: solo se puede consultar.";
    return {};
}

void addMovement(CajaM& cam) {
    require(checkRegisterChosen(cam.codcaja.str()));
    if (qv::get(cam)) return;  // an earlier try stored it, and only its answer was lost
    // A withdrawal is stored as a negative amount whichever sign was entered: 50 and -50 both
    // become -50.
    if (cam.tiptran == withdrawal) cam.montocobrado = -qv::abs(cam.montocobrado);
    addToRegister(cam);
}

void changeMovement(CajaM& cam) {
    qv::inTransaction(database(), [&] {
        // The lock comes first, so that no other station can deposit the row between the check and
        // the update.
        lockPending(cam);
        qv::update(cam);
    });
}

void deleteMovement(CajaM& cam) {
    require(checkMayDeleteMovements());
    const CajaM shown = cam;
    qv::inTransaction(database(), [&] {
        lockPending(shown);
        qv::remove(cam);
    });
}

// Gives an empty text when no register is chosen, the user's description when the code is found,
// and `noSuchCashier` otherwise.
std::string cashierName(std::string_view registerCode) {
    if (qv::clip(registerCode).empty()) return {};
    SecUsuML sec;
    sec.coduser = registerCode;
    // Compares the code with what the field kept of it: a code that was cut to fit could otherwise
    // find a different user whose code is the shortened one.
    const bool fits = sec.coduser == registerCode;  // a register's code may be longer than a user's
    return fits && qv::get(sec) ? sec.descrip.str() : noSuchCashier;
}

}  // namespace shop::cash
