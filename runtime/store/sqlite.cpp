/*
 * Runs the store's SQL on a SQLite file through the sqlite3 library. Opening a link opens the
 * file, registers the SQL functions that the store's statements use, and sets the journal and
 * cache. A statement is run with its values and then read row by row: run() already takes the
 * first step, and next() hands out that row before it steps again. Failures of SQLite pass through
 * fail(), which turns them into a DbError with a kind and a text for the user. The connection is
 * opened without SQLite's own mutex, so one thread at a time may work with a link; only cancel()
 * may come from another.
 */
#include <sqlite3.h>

#include <chrono>
#include <cstring>
#include <limits>
#include <thread>

#include "runtime/host/files.h"
#include "runtime/host/private_files.h"
#include "runtime/store/link.h"
#include "runtime/values/expression.h"
#include "runtime/values/sortkey.h"

namespace qv {
namespace {

// Two waits share these limits: the busy handler, and the loop in setUp() that turns on the WAL
// journal.
constexpr int busyMilliseconds = 10000, busyStep = 2;

/** Whoever asks most often is served first, so a station asks more often the longer it has waited. */
int waitForTurn(void*, int times) {
    using namespace std::chrono;
    thread_local steady_clock::time_point since;
    // SQLite counts the calls for one lock from 0, so a 0 marks the start of a new wait.
    if (!times) since = steady_clock::now();
    const auto waited = duration_cast<milliseconds>(steady_clock::now() - since).count();
    const bool urgent = waited >= 10 && waited < 500;  // later on it is no other sale that holds the file
    // It sleeps 2 ms at a time during the first 10 ms, then 0.1 ms until half a second has passed,
    // then 2 ms again.
    std::this_thread::sleep_for(urgent ? microseconds(100) : milliseconds(busyStep));
    // Zero makes SQLite give up and report SQLITE_BUSY, which kindOf() turns into a lock wait.
    return waited < busyMilliseconds;
}

Fail kindOf(int code) {
    // Extended codes are looked at first: their low byte says only "constraint" or "busy", which
    // would hide a duplicate key or a stale snapshot.
    switch (code) {
        case SQLITE_CONSTRAINT_UNIQUE:
        case SQLITE_CONSTRAINT_PRIMARYKEY:
        case SQLITE_CONSTRAINT_ROWID:
            return Fail::duplicate;
        // The transaction read a state that another one has since replaced, and now wants to
        // write. Waiting cannot help; it has to be started again, as after a deadlock.
        case SQLITE_BUSY_SNAPSHOT:
            return Fail::deadlock;
        default:
            break;
    }
    // The low byte is the primary code: SQLITE_READONLY_DBMOVED is 1032, and 1032 & 0xFF is 8,
    // SQLITE_READONLY.
    switch (code & 0xFF) {
        case SQLITE_BUSY:
        case SQLITE_LOCKED:
            return Fail::lockWait;
        case SQLITE_INTERRUPT:
            return Fail::cancelled;
        case SQLITE_TOOBIG:
            return Fail::tooLong;
        case SQLITE_PERM:
        case SQLITE_AUTH:
        case SQLITE_READONLY:
            return Fail::denied;
        case SQLITE_FULL:
            return Fail::full;
        default:
            return Fail::other;
    }
}

[[noreturn]] void fail(sqlite3* db, int code, const std::string& sql) {
    // Copied at once, because the text belongs to the connection and the next call on it may
    // replace it.
    const std::string message = sqlite3_errmsg(db);
    Fail kind = kindOf(code);
    // SQLite has no code of its own for a missing table or column, only the general SQLITE_ERROR,
    // so the message has to tell.
    if (message.starts_with("no such table") || message.starts_with("no such column") ||
        message.find("has no column named") != message.npos)
        kind = Fail::missing;
    std::string text = usualText(kind);
    if (kind == Fail::denied)
        text = "No se puede escribir en la base de datos: revise los permisos del archivo y de su carpeta.";
    if ((code & 0xFF) == SQLITE_CORRUPT || (code & 0xFF) == SQLITE_NOTADB)
        text = "El archivo de la base de datos está dañado. Restaure la última copia de respaldo.";
    if ((code & 0xFF) == SQLITE_IOERR)
        text = "El disco no respondió al leer o escribir la base de datos. Revise el disco e intente de nuevo.";
    throw DbError(kind, text, message + " · " + sql, code);
}

/** Scales an amount by its column's places, since SQLite stores amounts as whole numbers. */
std::int64_t scaled(const Variable& value) {
    const Wide units = *static_cast<const Wide*>(value.data);
    // The value already counts in units of the last place, so nothing is multiplied here. A Wide
    // may exceed the 64 bits of an SQLite integer; without this check the cast would store another
    // amount.
    if (units > std::numeric_limits<std::int64_t>::max() || units < std::numeric_limits<std::int64_t>::min())
        refuseAmount(value);
    return static_cast<std::int64_t>(units);
}

class SqliteLink;

class SqliteStatement : public Statement {
  public:
    SqliteStatement(SqliteLink& link, const std::string& sql);
    ~SqliteStatement() override { sqlite3_finalize(statement_); }
    std::int64_t run(std::span<const Variable> in) override;
    bool next(std::span<const Variable> out) override;
    void close() noexcept override {
        // The result is ignored: sqlite3_reset repeats the error of the last step, which step()
        // has already thrown.
        sqlite3_reset(statement_);
        row_ = Row::none;
    }

  private:
    void bind(std::span<const Variable> in);
    void bindOne(int number, const Variable& value);
    int step();

    SqliteLink& link_;
    sqlite3_stmt* statement_ = nullptr;
    // Where reading stands: no row at hand; the first row fetched by run() but not yet handed out;
    // or the present row handed out, so that next() must step.
    enum class Row : std::uint8_t { none, waiting, read } row_ = Row::none;
    // The statement changes nothing in the database. It decides how texts are bound, whether
    // widths are checked and what run() answers.
    bool reads_;
};

class SqliteLink : public Link {
  public:
    SqliteLink(const std::string& path, Access access);
    ~SqliteLink() override {
        // sqlite3_close refuses while a statement is not finalized, and the base class would
        // destroy the kept ones only after this body.
        kept_.clear();
        sqlite3_close(db_);
    }
    Dialect dialect() const override { return Dialect::sqlite; }
    std::int64_t runMany(const std::string& sql, std::size_t columns, std::span<const Variable> rows) override;
    void commit() override;
    // The running statement ends with SQLITE_INTERRUPT, which arrives in its own thread as
    // Fail::cancelled.
    void cancel() noexcept override { sqlite3_interrupt(db_); }
    std::int64_t lastId() override { return sqlite3_last_insert_rowid(db_); }

  private:
    friend class SqliteStatement;
    std::unique_ptr<Statement> prepare(const std::string& sql) override {
        return std::make_unique<SqliteStatement>(*this, sql);
    }
    void send(const std::string& sql) override {
        if (sqlite3_exec(db_, sql.c_str(), nullptr, nullptr, nullptr)) fail(db_, sqlite3_extended_errcode(db_), sql);
    }
    // IMMEDIATE takes the write lock at the start. A transaction that read first and wrote later
    // could fail halfway because another station had written in between. A read-only connection
    // cannot take that lock.
    const char* beginning() const override { return readOnly_ ? "BEGIN" : "BEGIN IMMEDIATE"; }
    void setUp(const std::string& path);

    sqlite3* db_ = nullptr;
    bool readOnly_;
    int commits_ = 0;
};

std::string_view textOf(sqlite3_value* value) {
    // The text is asked for before its length, since the conversion to UTF-8 can change the number
    // of bytes. NULL reads as an empty text.
    const auto* bytes = reinterpret_cast<const char*>(sqlite3_value_text(value));
    return {bytes ? bytes : "", static_cast<std::size_t>(sqlite3_value_bytes(value))};
}

void sortKeyFunction(sqlite3_context* context, int, sqlite3_value** values) {
    const std::string key = sortKey(textOf(values[0]));
    // A blob is compared byte by byte, without any collation. SQLITE_TRANSIENT makes SQLite copy
    // the key, which dies when this function returns.
    sqlite3_result_blob(context, key.data(), static_cast<int>(key.size()), SQLITE_TRANSIENT);
}

/** LIKE that knows accented capitals: the pattern, the text and the escape character. */
void likeFunction(sqlite3_context* context, int count, sqlite3_value** values) {
    std::string_view escape = count > 2 ? textOf(values[2]) : "";
    const char32_t character = escape.empty() ? 0 : takeCharacter(escape);
    // SQLite calls x LIKE y as like(y, x), so the pattern comes first and the text second.
    sqlite3_result_int(context, matchesLike(textOf(values[1]), textOf(values[0]), character));
}

/** MATCHES(text, pattern) ignores accents. */
void matchesFunction(sqlite3_context* context, int, sqlite3_value** values) {
    sqlite3_result_int(context, matches(textOf(values[0]), textOf(values[1]), Accents::ignored));
}

SqliteLink::SqliteLink(const std::string& path, Access access) : readOnly_(access == Access::readOnly) {
    // Nobody asks how much memory SQLite uses, and counting it takes a lock at each of its many small allocations.
    [[maybe_unused]] static const int uncounted = sqlite3_config(SQLITE_CONFIG_MEMSTATUS, 0);
    // It comes before SQLite opens the file or writes to it. A database in memory has no file to
    // close.
    if (!readOnly_ && path != ":memory:") host::makeClosedToOthers(host::toPath(path));
    const int flags = readOnly_ ? SQLITE_OPEN_READONLY : SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE;
    const int code = sqlite3_open_v2(path.c_str(), &db_, flags | SQLITE_OPEN_NOMUTEX, nullptr);
    try {
        if (code) fail(db_, code, path);
        setUp(path);
    } catch (const DbError& error) {
        // fail() does not know the path, so the errors of opening get their text here; kind,
        // detail and code stay as they were.
        const int kind = error.native & 0xFF;
        std::string text = error.what();
        if (kind == SQLITE_CANTOPEN)
            text = "No se pudo abrir el archivo «" + path +
                   "». Revise que la carpeta exista y que se pueda escribir en ella.";
        if (kind == SQLITE_NOTADB)
            text = "El archivo «" + path +
                   "» no es una base de datos. Elija otro archivo o restaure una copia de respaldo.";
        // The destructor does not run when the constructor throws, and sqlite3_open_v2 usually
        // leaves a handle to close even when it fails.
        kept_.clear();
        sqlite3_close(db_);
        throw DbError(error.kind, text, error.detail, error.native);
    }
}

void SqliteLink::setUp(const std::string& path) {
    sqlite3_extended_result_codes(db_, 1);
    sqlite3_busy_handler(db_, waitForTurn, nullptr);
    // Otherwise SQLite takes a quoted name that fits no column as a text: "NOMBRE" would compare
    // with the word NOMBRE instead of failing with Fail::missing.
    sqlite3_db_config(db_, SQLITE_DBCONFIG_DQS_DML, 0, nullptr);
    sqlite3_db_config(db_, SQLITE_DBCONFIG_DQS_DDL, 0, nullptr);
    const auto add = [this](const char* name, int values, auto function) {
        // Deterministic lets SQLite calculate SORTKEY(?) once for a statement instead of again at
        // each row, and lets indexes use the functions.
        sqlite3_create_function(db_, name, values, SQLITE_UTF8 | SQLITE_DETERMINISTIC, nullptr, function, nullptr,
                                nullptr);
    };
    add("SORTKEY", 1, sortKeyFunction);
    add("MATCHES", 2, matchesFunction);
    // Both forms are replaced, without and with ESCAPE. The built-in one ignores letter case only
    // in ASCII.
    add("LIKE", 2, likeFunction);
    add("LIKE", 3, likeFunction);
    // While another station makes the same file, this is refused at once: the busy handler is not asked.
    for (int waited = 0; !readOnly_ && path != ":memory:"; waited += busyStep) try {
            send("PRAGMA journal_mode=WAL");
            break;
        } catch (const DbError& error) {
            // `waited` adds up the planned pauses, not the clock: 10000 ms in steps of 2 is about
            // 5000 tries. Errors other than a lock are thrown at once.
            if ((error.kind != Fail::lockWait && error.kind != Fail::deadlock) || waited >= busyMilliseconds) throw;
            sqlite3_sleep(busyStep);
        }
    send("PRAGMA cache_size=-65536");            // 64 MB at most: lists in the order of a name read all over the table
    send("PRAGMA synchronous=FULL");             // a sale that was confirmed survives a power cut
    send("SELECT count(*) FROM sqlite_master");  // says now when the file is something else
}

/** Saved documents stay in the cache, though hardly anybody reads them again. Now and then it is emptied. */
void SqliteLink::commit() {
    constexpr int often = 500;
    Link::commit();
    // It comes after the commit, when the pages are written and can be let go: at commit 500, 1000
    // and so on. A commit that throws is not counted.
    if (++commits_ % often == 0) sqlite3_db_release_memory(db_);
}

std::int64_t SqliteLink::runMany(const std::string& sql, std::size_t columns, std::span<const Variable> rows) {
    std::int64_t changed = 0;
    const auto all = [&] {
        Statement& statement = prepared(sql);
        // The values lie one row after another: six values with `columns` 3 make two runs.
        // `columns` must be at least 1 and divide the number of values, or first() and subspan()
        // would reach past the end.
        for (; !rows.empty(); rows = rows.subspan(columns)) changed += statement.run(rows.first(columns));
    };
    // Inside a transaction the caller decides when to commit. Otherwise the rows get one of their
    // own, which also spares a wait for the disk at each row. The qv:: is needed because the
    // member of the same name hides the function.
    if (inTransaction())
        all();
    else
        qv::inTransaction(*this, all);
    return changed;
}

SqliteStatement::SqliteStatement(SqliteLink& link, const std::string& sql) : link_(link) {
    const int code = sqlite3_prepare_v3(link.db_, sql.data(), static_cast<int>(sql.size()), SQLITE_PREPARE_PERSISTENT,
                                        &statement_, nullptr);
    // On an error SQLite leaves statement_ null, so nothing is left to finalize although the
    // destructor will not run.
    if (code) fail(link.db_, code, sql);
    reads_ = sqlite3_stmt_readonly(statement_);
}

void SqliteStatement::bindOne(int number, const Variable& value) {
    const auto whole = [&](std::int64_t n) { sqlite3_bind_int64(statement_, number, n); };
    switch (value.kind) {
        case Kind::text:
        case Kind::memo: {
            std::string_view text = *static_cast<const std::string*>(value.data);
            // Only Kind::text goes through clip(); a memo is bound whole, which padded values rely
            // on.
            if (value.kind == Kind::text) text = clip(text);
            // A query reads its values until its last row, when their places may hold something else.
            sqlite3_bind_text64(statement_, number, text.data() ? text.data() : "", text.size(),
                                reads_ ? SQLITE_TRANSIENT : SQLITE_STATIC, SQLITE_UTF8);
            break;
        }
        case Kind::flag:
        case Kind::byte:
            whole(*static_cast<const std::uint8_t*>(value.data));
            break;
        case Kind::shortInt:
            whole(*static_cast<const std::int16_t*>(value.data));
            break;
        case Kind::longInt:
        case Kind::date:
        case Kind::time:
            whole(*static_cast<const std::int32_t*>(value.data));
            break;
        case Kind::real:
            sqlite3_bind_double(statement_, number, *static_cast<const double*>(value.data));
            break;
        case Kind::decimal:
            whole(scaled(value));
            break;
        case Kind::none:
            sqlite3_bind_null(statement_, number);
            break;
    }
}

void SqliteStatement::bind(std::span<const Variable> in) {
    // SQLite would take a parameter without a value as NULL and say nothing. The count is the
    // highest number in use, so ?3 written twice still asks for three values, not four.
    if (sqlite3_bind_parameter_count(statement_) != static_cast<int>(in.size()))
        throw DbError(Fail::other, usualText(Fail::other),
                      "wrong number of values · " + std::string(sqlite3_sql(statement_)));
    int number = 0;
    for (const Variable& value : in) {
        // SQLite itself does not enforce the length in a column's type. A query is exempt: a
        // search value that is too long may simply find nothing.
        if (!reads_) checkWidth(value);
        bindOne(++number, value);
    }
}

int SqliteStatement::step() {
    const int code = sqlite3_step(statement_);
    if (code == SQLITE_ROW || code == SQLITE_DONE) return code;
    const std::string sql = sqlite3_sql(statement_);
    try {
        fail(link_.db_, sqlite3_extended_errcode(link_.db_), sql);
    } catch (const DbError& error) {
        // Only after fail() has read the error, because the reset is another call on the
        // connection. It lets go of the statement's locks and leaves it ready for another run.
        close();
        // Some failures, as a full disk, end the transaction by themselves.
        if (link_.inTransaction() && sqlite3_get_autocommit(link_.db_)) link_.broken(error);
        throw;
    }
}

std::int64_t SqliteStatement::run(std::span<const Variable> in) {
    link_.expectUsable();
    // SQLite refuses to bind values to a statement that is still in the middle of its rows.
    close();
    bind(in);
    if (step() == SQLITE_ROW) {
        // The first row is already here, so next() must hand it out before it steps, or it would
        // be lost.
        row_ = Row::waiting;
        return 0;
    }
    sqlite3_reset(statement_);
    link_.ran(!reads_);
    // sqlite3_changes keeps the count of the last write, so after a query it would answer for an
    // older statement.
    return reads_ ? 0 : sqlite3_changes(link_.db_);
}

void fetch(sqlite3_stmt* statement, int column, const Variable& place) {
    switch (place.kind) {
        case Kind::text:
        case Kind::memo: {
            // The pointer is good only until the next step or reset, so the text is copied into
            // the variable. NULL arrives as an empty text, and as 0 in the numbers below.
            const auto* text = reinterpret_cast<const char*>(sqlite3_column_text(statement, column));
            const auto bytes = static_cast<std::size_t>(sqlite3_column_bytes(statement, column));
            std::string_view value(text ? text : "", bytes);
            if (place.width > 0) value = first(value, static_cast<std::size_t>(place.width));
            static_cast<std::string*>(place.data)->assign(value);
            break;
        }
        case Kind::real:
            *static_cast<double*>(place.data) = sqlite3_column_double(statement, column);
            break;
        case Kind::decimal:
            *static_cast<Wide*>(place.data) = sqlite3_column_int64(statement, column);
            break;
        case Kind::longInt:
        case Kind::date:
        case Kind::time:
            *static_cast<std::int32_t*>(place.data) = sqlite3_column_int(statement, column);
            break;
        case Kind::none:
            break;
        default:
            // The small kinds go through write() instead of a plain assignment to their memory.
            place.write(Number(static_cast<long long>(sqlite3_column_int64(statement, column))));
            break;
    }
}

bool SqliteStatement::next(std::span<const Variable> out) {
    if (row_ == Row::none) return false;
    // After run() the state is waiting, so the first call skips the step; each later call moves on
    // one row. At the end close() sets the state to none, and further calls answer false without
    // running the query again.
    if (row_ == Row::read && step() == SQLITE_DONE) {
        close();
        return false;
    }
    row_ = Row::read;
    for (std::size_t i = 0; i < out.size(); ++i) fetch(statement_, static_cast<int>(i), out[i]);
    return true;
}

}  // namespace

std::unique_ptr<Connection> openFile(const std::string& path, Access access) {
    return std::make_unique<SqliteLink>(path, access);
}

}  // namespace qv
