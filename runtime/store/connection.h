#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>

#include "runtime/error.h"
#include "runtime/values/variable.h"

namespace qv {

enum class Fail : std::uint8_t {
    duplicate,  // a unique key has these values already
    deadlock,   // two stations waited for each other: the whole transaction is undone
    lockWait,   // another station holds the row for too long
    lost,       // no connection to the server
    cancelled,
    tooLong,  // a text or an amount does not fit into its column
    denied,   // the account or the file allows no such thing
    missing,  // no such table or column
    gone,     // the row is no longer there
    changed,  // another station changed the row meanwhile
    refused,  // a check or a rule between tables says no
    full,     // no room on the disk
    other
};

/** Anything that went wrong with the data. what() is a Spanish sentence for the user; detail is for the log. */
struct DbError : Error {
    DbError(Fail kind, const std::string& text, std::string detail = {}, int native = 0)
        : Error(text, std::move(detail)), kind(kind), native(native) {}
    std::string kindName() const override;

    Fail kind;
    int native;
};

enum class Dialect : std::uint8_t { sqlite, mariadb, sqlserver };

/**
 * Texts lose their trailing blanks on the way in, memos keep them. Whole numbers wider than 32 bits, as identities and
 * counts, travel in a Count. NULL arrives as 0 or empty.
 */
struct Statement {
    virtual ~Statement() = default;
    /** Runs the statement with these values, and answers the number of changed rows. */
    virtual std::int64_t run(std::span<const Variable> in = {}) = 0;
    std::int64_t run(std::initializer_list<Variable> in) { return run(std::span(in.begin(), in.size())); }
    /** Reads the next row into these variables. False means that there is none, which is no error. */
    virtual bool next(std::span<const Variable> out) = 0;
    bool next(std::initializer_list<Variable> out) { return next(std::span(out.begin(), out.size())); }
    /** Gives up the remaining rows. A result must be read to its end or closed before the next transaction. */
    virtual void close() noexcept = 0;
};
using Count = Decimal<0, 19>;

/** The state of a transaction. Records keep it, to know whether what they wrote was committed. */
struct Transaction {
    enum End : std::uint8_t { open, kept, undone } end = open;
    std::int64_t writes = 0;  // statements that changed something
    bool spoiled = false;     // a part of it stopped half way, so it cannot be kept
};

/** A connection to a database. Each thread has its own for each store. */
struct Connection {
    virtual ~Connection() = default;
    virtual Dialect dialect() const = 0;
    /** Prepares a statement and caches it. The last 200 stay valid. */
    virtual Statement& prepared(const std::string& sql) = 0;
    /**
     * Prepares a query without the cache. MariaDB notices that an index alone can answer it only in a new statement.
     */
    virtual Statement& preparedAnew(const std::string& sql) = 0;
    /** Runs one statement for many rows at once. `rows` holds `columns` values for each of them. */
    virtual std::int64_t runMany(const std::string& sql, std::size_t columns, std::span<const Variable> rows) = 0;
    /** Runs a statement that is needed only once, such as CREATE TABLE. */
    virtual void execute(const std::string& sql) = 0;
    virtual void begin() = 0;
    virtual void commit() = 0;
    virtual void rollback() noexcept = 0;
    virtual void cancel() noexcept = 0;  // the only call allowed from another thread
    virtual std::int64_t lastId() = 0;

    const std::shared_ptr<Transaction>& transaction() const { return transaction_; }  // null: none is open
    bool inTransaction() const { return transaction_ != nullptr; }

  protected:
    std::shared_ptr<Transaction> transaction_;
};

/** The address of a database server and the login to it, as the station's settings hold them. */
struct Server {
    std::string server, database, user, password, driver, port;
};
enum class Access : std::uint8_t {
    full,
    readOnly,
    later,   // full, but connected when it is first used: another system's server that may be off
    upgrade  // full, but a statement may take as long as it needs: large tables are altered
};
/** Opens an SQLite file, which is made when missing. Work tables use ":memory:". */
std::unique_ptr<Connection> openFile(const std::string& path, Access access = Access::full);
/** Connects to a server through ODBC. Without a database name it reaches the server itself, to create one. */
std::unique_ptr<Connection> openServer(const Server& server, Access access = Access::full);
/** Creates the database that the settings name, with the collation that the program expects. */
void createDatabase(const Server& server);
/** Sets our collation on a database that somebody else created, as long as it has no tables. */
void orderTexts(Connection& connection);

/**
 * Runs the work in one transaction: rolled back on any error, repeated after a deadlock, so it may run several times and
 * must change nothing but the database and its records until it has succeeded. Work inside work joins it.
 */
void inTransaction(Connection& connection, const std::function<void()>& work);
/** Runs the work in one transaction of this thread's business database. */
void inTransaction(const std::function<void()>& work);

}  // namespace qv
