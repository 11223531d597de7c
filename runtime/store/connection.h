#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <stdexcept>
#include <string>

#include "runtime/values/variable.h"

namespace qv {

enum class Fail { duplicate, deadlock, lockWait, lost, cancelled, tooLong, denied, missing, changed, refused, full, other };

/** Anything that went wrong with the data. what() is a Spanish sentence for the user; detail is for the log. */
struct DbError : std::runtime_error {
    DbError(Fail kind, const std::string& text, std::string detail = {}, int native = 0)
        : std::runtime_error(text), kind(kind), native(native), detail(std::move(detail)) {}
    Fail kind;
    int native;
    std::string detail;
};

enum class Dialect { sqlite, mariadb, sqlserver };

struct Statement {
    virtual ~Statement() = default;
    /** Runs it with these values; answers the rows changed. */
    virtual std::int64_t run(std::span<const Variable> in = {}) = 0;
    /** The next row into these places; false: no more. "Not found" is no error. */
    virtual bool next(std::span<const Variable> out) = 0;
};

/** One per thread and store. */
struct Connection {
    virtual ~Connection() = default;
    virtual Dialect dialect() const = 0;
    virtual Statement& prepared(const std::string& sql) = 0;  // kept and used again
    /** The same statement for many rows at once: rows.size() = count * columns. */
    virtual std::int64_t runMany(const std::string& sql, std::size_t columns, std::span<const Variable> rows) = 0;
    virtual void begin() = 0;
    virtual void commit() = 0;
    virtual void rollback() noexcept = 0;
    virtual bool inTransaction() const = 0;
    virtual void cancel() noexcept = 0;  // the only call allowed from another thread
    virtual std::int64_t lastId() = 0;
};

struct Server {
    std::string server, database, user, password, driver, port;
};
std::unique_ptr<Connection> openFile(const std::string& path);  // SQLite; ":memory:" for work tables
std::unique_ptr<Connection> openServer(const Server& server);

/** Runs the work in one transaction: rolled back on any error, repeated after a deadlock. Work inside work joins it. */
void inTransaction(Connection& connection, const std::function<void()>& work);
/** The same for the business database of this thread. */
void inTransaction(const std::function<void()>& work);

}  // namespace qv
