/*
 * Keeps prepared statements and the state of a connection's transaction, and runs work so that a
 * deadlock repeats it. inTransaction joins a transaction that is already open, or else lets once
 * begin, work and commit, with a rollback on any error. Meanwhile a chain of OpenWork for each
 * thread holds a copy of the first row that each transaction added. If the commit gets no answer,
 * that row is looked up to learn whether it arrived.
 */
#include "runtime/store/link.h"

#include <algorithm>
#include <chrono>
#include <thread>

#include "runtime/store/long_work.h"
#include "runtime/store/lost_answer.h"
#include "runtime/store/records.h"

namespace qv {

std::string DbError::kindName() const {
    // Indexed by the enum, so the order must be the same; the assertion checks only the number of
    // names.
    static constexpr const char* names[] = {"duplicate", "deadlock", "lock wait", "lost", "cancelled",
                                            "too long",  "denied",   "missing",   "gone", "changed",
                                            "refused",   "full",     "other"};
    static_assert(std::size(names) == static_cast<std::size_t>(Fail::other) + 1);
    return "database: " + std::string(names[static_cast<int>(kind)]) + (native ? " " + std::to_string(native) : "");
}

constexpr std::size_t keptStatements = 200;
constexpr int deadlockTries = 10;  // the one that gives way may have to do so again and again

// The reference holds until 200 other texts have been used after this one, or until preparedAnew
// replaces it.
Statement& Link::prepared(const std::string& sql) {
    if (const auto found = index_.find(sql); found != index_.end()) {
        // Moving a list node leaves its iterator valid, so the index needs no change.
        kept_.splice(kept_.begin(), kept_, found->second);
        return *kept_.front().statement;
    }
    kept_.push_front({sql, prepare(sql)});
    // The key is only a view, so it must look into the kept node's own text and not into the
    // caller's.
    index_[kept_.front().sql] = kept_.begin();
    if (kept_.size() > keptStatements) {
        // The index goes first, since its key lies in the text that pop_back destroys.
        index_.erase(kept_.back().sql);
        kept_.pop_back();
    }
    return *kept_.front().statement;
}

Statement& Link::preparedAnew(const std::string& sql) {
    if (const auto found = index_.find(sql); found != index_.end() && dialect() == Dialect::mariadb) {
        // Copied out, because erasing the index entry invalidates found.
        const auto kept = found->second;
        index_.erase(found);
        kept_.erase(kept);
    }
    return prepared(sql);
}

void Link::execute(const std::string& sql) {
    expectUsable();
    send(sql);
    ran(true);
}

void Link::begin() {
    if (transaction_) throw DbError(Fail::other, "Ya hay una operación en curso.", "begin inside a transaction");
    send(beginning());
    transaction_ = std::make_shared<Transaction>();
}

void Link::commit() {
    expectUsable();
    send("COMMIT");
    // Reached only when COMMIT succeeded. After an error the transaction stays open here, and the
    // caller has to roll it back.
    transaction_->end = Transaction::kept;
    transaction_.reset();
}

void Link::rollback() noexcept {
    if (!transaction_) return;
    // Must be read before broken_ is cleared. On a lost connection no ROLLBACK is sent.
    const bool connected = !broken_ || broken_->kind != Fail::lost;
    broken_.reset();
    // The state is settled before anything is sent, so a ROLLBACK that fails still leaves no
    // transaction open here.
    transaction_->end = Transaction::undone;
    transaction_.reset();
    try {
        if (connected) send("ROLLBACK");
    } catch (const std::exception&) {
        // The database undoes it by itself: the connection is gone, or the transaction was.
    }
}

void Link::expectUsable() const {
    if (broken_) throw DbError(*broken_);
}

void Link::broken(const DbError& why) {
    // Outside a transaction there is nothing half done, so the next statement may simply run.
    if (transaction_) broken_ = std::make_unique<DbError>(why);
}

namespace {

/** Runs work inside a larger transaction. When it stops half way, the whole can no longer be committed. */
void join(Transaction& transaction, const std::function<void()>& work) {
    const auto writes = transaction.writes;
    try {
        work();
    } catch (...) {
        // Work that failed before its first counted write has changed nothing, so the outer work
        // may catch the error and still commit.
        if (transaction.writes != writes) transaction.spoiled = true;
        throw;
    }
}

/** The transactions that this thread has open, each on a connection of its own, with the first row that each added. */
struct OpenWork {
    // Puts itself at the head of the thread's chain; the destructor takes it off again, so these
    // objects must end in reverse order, as locals do.
    explicit OpenWork(Connection& connection) : connection(connection), outer(innermost) { innermost = this; }
    ~OpenWork() { innermost = outer; }
    OpenWork(const OpenWork&) = delete;
    OpenWork& operator=(const OpenWork&) = delete;

    Connection& connection;
    OpenWork* const outer;
    std::shared_ptr<Record> added;
    static thread_local OpenWork* innermost;
};
thread_local OpenWork* OpenWork::innermost = nullptr;

bool hasArrived(const OpenWork& work) {
    try {
        return isStored(work.connection, *work.added);
    } catch (const DbError&) { return false; }  // still no connection
}

/** When the line breaks at the commit and is back at once, what arrived is done, and nobody needs to hear of it. */
void commit(const OpenWork& work) {
    // Held here because rollback marks the transaction undone and drops the connection's pointer
    // to it; the mark is corrected below if the row is found.
    const std::shared_ptr<Transaction> transaction = work.connection.transaction();
    try {
        work.connection.commit();
    } catch (const DbError& error) {
        // Without an added row there is nothing to look for, and the loss is passed on as it is.
        if (error.kind != Fail::lost || !work.added) throw;
        // Clears the broken state, without which the lookup would be refused.
        work.connection.rollback();
        if (!hasArrived(work)) throw UnansweredCommit(error, work.added);
        transaction->end = Transaction::kept;
    }
}

void once(Connection& connection, const std::function<void()>& work) {
    connection.begin();
    const OpenWork open(connection);
    try {
        work();
        // An inner part failed after writing and somebody caught its error; committing now would
        // keep half of it.
        if (connection.transaction()->spoiled)
            throw DbError(Fail::other, "No se guardó nada: una parte de la operación falló.",
                          "kept after a failed part");
        commit(open);
    } catch (...) {
        // Does nothing when the commit above has already rolled back.
        connection.rollback();
        throw;
    }
}

}  // namespace

void noteAdded(const Connection& connection, const Record& record, std::int64_t rid) {
    if (!record.table().make) return;  // only its owner can make its records
    for (OpenWork* work = OpenWork::innermost; work; work = work->outer) {
        // Only the first row counts, and only for the transaction on this very connection.
        if (&work->connection != &connection || work->added) continue;
        work->added = record.table().make();
        copyFields(record, *work->added);
        work->added->rid = rid;
    }
}

namespace {

OpenWork* workThatAdded(const Connection& connection, const Record& record) {
    for (OpenWork* work = OpenWork::innermost; work; work = work->outer)
        if (&work->connection == &connection)
            return work->added && &work->added->table() == &record.table() && work->added->rid == record.rid ? work
                                                                                                             : nullptr;
    return nullptr;
}

}  // namespace

void noteChanged(const Connection& connection, const Record& record, std::span<const int> columns) {
    // isStored compares texts, so the copy must follow each change, or a commit that arrived would
    // seem lost.
    if (const OpenWork* const work = workThatAdded(connection, record))
        for (const int column : columns) work->added->field(column).write(record.field(column).read());
}

void noteRemoved(const Connection& connection, const Record& record) {
    // A deleted row proves nothing. The next row that is added can take its place.
    if (OpenWork* const work = workThatAdded(connection, record)) work->added.reset();
}

// The work may run up to ten times, so it has to reset whatever it sets outside the database.
// Inside an open transaction it runs once, and a deadlock goes up to the outermost call, which
// repeats everything.
void inTransaction(Connection& connection, const std::function<void()>& work) {
    if (connection.inTransaction()) return join(*connection.transaction(), work);
    for (int attempt = 1;; ++attempt) {
        try {
            return once(connection, work);
        } catch (const DbError& error) {
            if (error.kind != Fail::deadlock || attempt == deadlockTries) throw;
        }
        // Waits 6, 12, 24 and 48 ms, then 96 ms each time, about 0.6 s in all before the tenth
        // try.
        std::this_thread::sleep_for(std::chrono::milliseconds(3 << std::min(attempt, 5)));
    }
}

void inTransaction(const std::function<void()>& work) {
    Connection* business = stores().business;
    if (!business) throw DbError(Fail::other, "No hay una base de datos abierta.");
    inTransaction(*business, work);
}

void allowLongAnswers(Connection& connection, bool allowed) {
    if (auto* const link = dynamic_cast<Link*>(&connection)) link->allowLongAnswers(allowed);
}

// Remembers the connection, so that the destructor takes the permission back from the same one
// even if the business database has changed.
LongWork::LongWork() : connection_(stores().business) {
    if (connection_) allowLongAnswers(*connection_);
}

LongWork::~LongWork() {
    if (connection_) allowLongAnswers(*connection_, false);
}

void checkWidth(const Variable& value) {
    if (value.width <= 0 || value.kind == Kind::none) return;
    if (value.kind == Kind::decimal) {
        // The width counts all digits, decimals included: width 5 with 2 places gives the limit
        // 100000, so 99999 units, or 999.99, still fit.
        Wide limit = 1;
        for (int i = 0; i < value.width; ++i) limit *= 10;
        const Wide units = *static_cast<const Wide*>(value.data);
        if (units >= limit || units <= -limit) refuseAmount(value);
    }
    if (!value.isText()) return;
    const std::string_view text = clip(*static_cast<const std::string*>(value.data));
    // Bytes are never fewer than characters, so the cheap test comes first. "Ñandú" has 7 bytes
    // but 5 characters, and fits into a width of 5.
    if (text.size() <= static_cast<std::size_t>(value.width) || length(text) <= static_cast<std::size_t>(value.width))
        return;
    throw DbError(Fail::tooLong, "El texto «" + std::string(first(text, 30)) + "…» es demasiado largo: caben " +
                                     std::to_string(value.width) + " caracteres.");
}

void refuseAmount(const Variable& value) {
    throw DbError(Fail::tooLong, "El importe " + value.read().asText() + " es demasiado grande para guardarlo.");
}

std::string usualText(Fail kind) {
    switch (kind) {
        case Fail::duplicate:
            return "Ya existe un registro con esos datos.";
        case Fail::deadlock:
        case Fail::lockWait:
            return "Otra estación está usando estos datos. Espere un momento e intente de nuevo.";
        case Fail::lost:
            return "Se perdió la conexión con la base de datos. Revise la red e intente de nuevo.";
        case Fail::cancelled:
            return "La consulta fue cancelada.";
        case Fail::tooLong:
            return "Un texto o un importe es demasiado grande para guardarlo.";
        case Fail::denied:
            return "La base de datos no permite esta operación con el usuario de la estación.";
        case Fail::missing:
            return "A la base de datos le falta una tabla o una columna. Reinicie el programa para actualizarla.";
        case Fail::gone:
            return "El registro ya no existe: otra estación lo eliminó.";
        case Fail::changed:
            return "Otra estación modificó este registro. Ábralo de nuevo antes de cambiarlo.";
        case Fail::refused:
            return "Hay registros que dependen de este.";
        case Fail::full:
            return "No queda espacio en el disco: no se guardó nada. Libere espacio e intente de nuevo.";
        case Fail::other:
            break;
    }
    return "La base de datos no pudo completar la operación.";
}

}  // namespace qv
