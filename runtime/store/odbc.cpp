#ifdef _WIN32
#include <windows.h>
#endif
#include <sql.h>
#include <sqlext.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstring>
#include <mutex>
#include <utility>

#include "runtime/store/known_servers.h"
#include "runtime/store/link.h"
#include "runtime/store/login_methods.h"
#include "runtime/store/sql.h"
#include "runtime/store/waiting.h"

namespace qv {
namespace {

// In seconds. A cable that is pulled out tells nobody, so these say how long a silent server is believed to be there.
constexpr int connectSeconds = 10;
constexpr int reconnectSeconds = 3;  // to a server that answered before
constexpr int answerSeconds = 12;
constexpr int longAnswerSeconds = 60;
// A save waits so long for rows that another station holds; the server's answer must be awaited for longer.
constexpr int lockSeconds = 10;
// A station that says nothing for so long in the middle of a save is taken for dead, and the save undone.
constexpr int pauseSeconds = 8;

constexpr std::size_t numberBytes = 48;  // the longest amount as text
constexpr std::size_t openWidth = 1000;  // characters fetched at once when the width is not known

using Clock = std::chrono::steady_clock;
std::atomic<ServerCall> serverCall = nullptr;

bool good(SQLRETURN code) { return SQL_SUCCEEDED(code); }

struct Diagnosis {
    std::string state, text;
    int native = 0;
};

Diagnosis diagnose(SQLSMALLINT type, SQLHANDLE handle) {
    Diagnosis result;
    SQLCHAR state[6] = {}, text[1024] = {};
    SQLINTEGER native = 0;
    SQLSMALLINT length = 0;
    if (good(SQLGetDiagRec(type, handle, 1, state, &native, text, sizeof text, &length)))
        result = {reinterpret_cast<char*>(state), reinterpret_cast<char*>(text), native};
    return result;
}

Fail mariadbKind(int native) {
    switch (native) {
        case 1062:
        case 1586:
            return Fail::duplicate;
        case 1020:  // somebody changed the row since our transaction began to read
        case 1213:
            return Fail::deadlock;
        case 1205:
            return Fail::lockWait;
        case 1317:
        case 1969:
            return Fail::cancelled;
        case 1264:
        case 1406:
            return Fail::tooLong;
        case 1044:
        case 1045:
        case 1142:
        case 1143:
        case 1227:
        case 1290:
        case 1698:
        case 1792:
            return Fail::denied;
        case 1054:
        case 1146:
            return Fail::missing;
        case 1021:
        case 1114:
            return Fail::full;
        case 1053:
        case 1927:
        case 2002:
        case 2003:
        case 2005:
        case 2006:
        case 2013:
        case 2026:  // an encrypted line that broke
        case 4031:  // MySQL cut off a station that had rested for long
        case 5013:
        case 5014:
            return Fail::lost;
        default:
            return Fail::other;
    }
}

/**
 * Whether the server may have undone the whole transaction, and not only the statement that failed. What runs after that
 * would be kept at once.
 */
bool endsTransaction(Fail kind) {
    return kind == Fail::lost || kind == Fail::deadlock || kind == Fail::lockWait || kind == Fail::full ||
           kind == Fail::other;
}

Fail sqlserverKind(int native) {
    switch (native) {
        case 2601:
        case 2627:
            return Fail::duplicate;
        case 1205:
            return Fail::deadlock;
        case 1222:
            return Fail::lockWait;
        case 2628:
        case 8115:
        case 8152:
            return Fail::tooLong;
        case 229:
        case 18456:
            return Fail::denied;
        case 207:
        case 208:
            return Fail::missing;
        case 1105:
        case 9002:
            return Fail::full;
        default:
            return Fail::other;
    }
}

/** The server has another certificate than the one that is known, or none. */
bool hasWrongCertificate(const Diagnosis& why) {
    return why.text.find("Fingerprint verification") != why.text.npos ||
           why.text.find("SSL is required") != why.text.npos;
}

Fail kindOf(const Diagnosis& why, Dialect dialect) {
    const Fail kind = dialect == Dialect::sqlserver ? sqlserverKind(why.native) : mariadbKind(why.native);
    if (kind != Fail::other) return kind;
    if (why.state.starts_with("08")) return Fail::lost;
    if (why.state == "HY008" || why.state == "HY018") return Fail::cancelled;
    return why.state == "22001" || why.state == "22003" ? Fail::tooLong : Fail::other;
}

SQLSMALLINT typeOf(const Variable& v) {
    switch (v.kind) {
        case Kind::text:
        case Kind::memo:
        case Kind::none:
            return SQL_C_CHAR;
        case Kind::real:
            return SQL_C_DOUBLE;
        case Kind::decimal:
            return v.places == 0 && v.width <= 19 ? SQL_C_SBIGINT : SQL_C_CHAR;
        default:
            return SQL_C_SBIGINT;
    }
}

std::int64_t wholeOf(const Variable& v) {
    switch (v.kind) {
        case Kind::flag:
        case Kind::byte:
            return *static_cast<const std::uint8_t*>(v.data);
        case Kind::shortInt:
            return *static_cast<const std::int16_t*>(v.data);
        case Kind::decimal:
            return static_cast<std::int64_t>(*static_cast<const Wide*>(v.data));
        default:
            return *static_cast<const std::int32_t*>(v.data);
    }
}

std::string_view textOf(const Variable& v) {
    const std::string_view text = *static_cast<const std::string*>(v.data);
    return v.kind == Kind::text ? clip(text) : text;
}

/** Puts a value where the driver takes it from; answers its length. Amounts travel as text, exact. */
SQLLEN put(const Variable& value, char* place) {
    if (value.kind == Kind::none) return SQL_NULL_DATA;
    const SQLSMALLINT type = typeOf(value);
    if (type == SQL_C_CHAR) {
        const std::string amount = value.isText() ? std::string() : value.read().number.text();
        const std::string_view text = value.isText() ? textOf(value) : std::string_view(amount);
        std::copy(text.begin(), text.end(), place);
        return static_cast<SQLLEN>(text.size());
    }
    const std::int64_t whole = type == SQL_C_SBIGINT ? wholeOf(value) : 0;
    std::memcpy(place, type == SQL_C_SBIGINT ? &whole : value.data, 8);
    return 8;
}

/** Converts a text such as "-1234.50" into units of so many places, and rounds further places. */
Wide unitsOf(std::string_view text, int places) {
    Wide units = 0;
    int after = -1;
    for (const char c : text) {
        if (c == '.')
            after = 0;
        else if (c >= '0' && c <= '9')
            units = units * 10 + (c - '0'), after += after >= 0;
    }
    if (text.starts_with('-')) units = -units;
    return Number(units, std::max(after, 0)).rounded(places).units;
}

class OdbcLink;

class OdbcStatement : public Statement {
  public:
    OdbcStatement(OdbcLink& link, const std::string& sql);
    ~OdbcStatement() override { release(); }
    std::int64_t run(std::span<const Variable> in) override { return runRows(in.size(), in); }
    std::int64_t runRows(std::size_t columns, std::span<const Variable> rows);
    bool runsUnprepared();
    bool next(std::span<const Variable> out) override;
    void close() noexcept override;
    void release() noexcept;

  private:
    struct Field {  // where a column lies while it travels
        SQLSMALLINT type;
        std::size_t at, size;
    };

    void allocate();
    void prepare();
    void bind(std::size_t columns, std::span<const Variable> rows);
    Field gather(std::size_t column, std::size_t columns, std::span<const Variable> rows);
    std::int64_t execute(bool manyRows);
    void layOut(std::span<const Variable> out);
    void fetch(std::size_t column, const Variable& place);
    std::string longText(std::size_t column);
    [[noreturn]] void fail();

    OdbcLink& link_;
    std::string sql_;
    SQLHSTMT handle_ = nullptr;
    bool reads_, isBlock_, open_ = false, prepared_ = false;
    int unpreparedIn_ = 0;  // the transaction in which it last ran so
    std::vector<char> sent_, got_;
    std::vector<SQLLEN> sentLengths_, gotLengths_;
    std::vector<Field> fields_;  // of the rows that are read
    std::vector<Variable> layout_;
};

class OdbcLink : public Link {
  public:
    OdbcLink(const Server& server, Access access);
    ~OdbcLink() override;
    Dialect dialect() const override { return dialect_; }
    std::int64_t runMany(const std::string& sql, std::size_t columns, std::span<const Variable> rows) override;
    void execute(const std::string& sql) override;
    void begin() override;
    void commit() override;
    void rollback() noexcept override;
    void cancel() noexcept override;
    std::int64_t lastId() override;
    void allowLongAnswers(bool allowed) override { longWork_ += allowed ? 1 : -1; }
    HeldWrites* heldWrites() override { return runsBlocks_ ? &held_ : nullptr; }

  private:
    friend class OdbcStatement;
    std::unique_ptr<Statement> prepare(const std::string& sql) override {
        return std::make_unique<OdbcStatement>(*this, sql);
    }
    void send(const std::string& sql) override;
    const char* beginning() const override {
        return dialect_ == Dialect::sqlserver ? "BEGIN TRANSACTION" : "START TRANSACTION";
    }
    void expectUsableFingerprint() const;
    void connect();
    void disconnect() noexcept;
    void ready();  // connected, and allowed to run
    std::string connectionText() const;
    int answerLimit() const;  // in seconds; 0: none
    bool limitsPausesItself() const {
        return dialect_ == Dialect::mariadb && !runsBlocks_ && access_ != Access::upgrade;
    }
    void sendHeldWrites();
    void limitPauses();
    void allowPauses() noexcept;
    DbError cannotConnect(const Diagnosis& why) const;
    std::string installedDrivers() const;
    DbError errorOf(SQLSMALLINT type, SQLHANDLE handle, const std::string& sql);
    [[noreturn]] void fail(const DbError& error);
    /** Makes a call that waits for the server's answer. */
    template <class Call>
    SQLRETURN ask(const Call& call) {
        const ServerCall way = longWork_ ? nullptr : serverCall.load();  // long work tells its progress itself
        if (!way) return call();
        SQLRETURN code = SQL_ERROR;
        asking_ = true;
        way([&] { code = call(); }, server_.server);
        asking_ = false;
        return code;
    }
    void running(SQLHSTMT statement) {
        const std::scoped_lock lock(cancelling_);
        running_ = statement;
    }

    Server server_;
    Access access_;
    Dialect dialect_ = Dialect::mariadb;
    SQLHENV environment_ = nullptr;
    SQLHDBC connection_ = nullptr;
    bool connected_ = false;
    bool known_ = false;                // the server has answered before
    int longWork_ = 0;                  // so many want it now
    bool asking_ = false;               // an answer is awaited on another thread
    int limit_ = 0;                     // the present connection's answerLimit()
    std::unique_ptr<DbError> silence_;  // the server let us wait when we wanted to connect
    Clock::time_point silentAt_;
    bool runsBlocks_ = false;  // MariaDB runs several statements as one, which MySQL does not
    int begun_ = 0;            // transactions
    int preparedIn_ = 0;       // the last one that waited for a statement to be prepared
    HeldWrites held_;
    std::mutex cancelling_;
    SQLHSTMT running_ = nullptr;
};

/** Several statements in one. It writes, and answers the rows of its last statement. */
bool isBlock(std::string_view sql) { return sql.starts_with("BEGIN NOT ATOMIC "); }

bool isQuery(std::string_view sql) {
    const auto start = sql.find_first_not_of(" (\n");
    const std::string word = upper(sql.substr(start == sql.npos ? 0 : start, 6));
    return word == "SELECT" || word.starts_with("SHOW") || word.starts_with("WITH");
}

/** One INSERT for so many rows, made from that for one. */
std::string insertionOf(std::size_t rows, const std::string& sql) {
    const auto begin = sql.find(" VALUES (") + std::string_view(" VALUES ").size(), end = sql.find(')', begin) + 1;
    std::string all = sql.substr(0, end);
    while (--rows) all += "," + sql.substr(begin, end - begin);
    return all + sql.substr(end);
}

// ---- the connection

OdbcLink::OdbcLink(const Server& server, Access access) : server_(server), access_(access) {
    if (server_.driver.starts_with('{') && server_.driver.ends_with('}'))
        server_.driver = server_.driver.substr(1, server_.driver.size() - 2);
    if (upper(server_.driver).find("SQL SERVER") != std::string::npos || upper(server_.driver) == "FREETDS")
        dialect_ = Dialect::sqlserver;
    SQLAllocHandle(SQL_HANDLE_ENV, SQL_NULL_HANDLE, &environment_);
    SQLSetEnvAttr(environment_, SQL_ATTR_ODBC_VERSION, reinterpret_cast<SQLPOINTER>(SQL_OV_ODBC3), 0);
    SQLAllocHandle(SQL_HANDLE_DBC, environment_, &connection_);
    try {
        if (access_ != Access::later) connect();
    } catch (...) {
        SQLFreeHandle(SQL_HANDLE_DBC, connection_);
        SQLFreeHandle(SQL_HANDLE_ENV, environment_);
        throw;
    }
}

OdbcLink::~OdbcLink() {
    disconnect();
    SQLFreeHandle(SQL_HANDLE_DBC, connection_);
    SQLFreeHandle(SQL_HANDLE_ENV, environment_);
}

std::string OdbcLink::connectionText() const {
    std::string text;
    const auto add = [&](const char* name, const std::string& value) {
        if (value.empty()) return;
        text += std::string(name) + "={";
        for (const char c : value) text += c == '}' ? "}}" : std::string(1, c);
        text += "};";
    };
    add("DRIVER", server_.driver);
    add("SERVER", server_.server);
    if (!server_.port.empty()) text += "PORT=" + std::to_string(std::atoi(server_.port.c_str())) + ";";
    add("DATABASE", server_.database);
    add("UID", server_.user);
    add("PWD", server_.password);
    if (dialect_ == Dialect::sqlserver) return text;
    // The password goes to nobody who could read it, but to the server whose certificate is known.
    if (const std::string fingerprint = knownFingerprint(server_); !fingerprint.empty())
        add("TLSPEERFP", fingerprint);
    else
        add("PLUGIN_DIR", provingMethods());
    text += "CONN_TIMEOUT=" + std::to_string(known_ ? reconnectSeconds : connectSeconds) + ";";
    if (const int limit = answerLimit()) text += "READ_TIMEOUT=" + std::to_string(limit) + ";";
    return text + "CHARSET=utf8mb4;OPTION=2;";  // 2: an update counts the rows it finds, changed or not
}

int OdbcLink::answerLimit() const {
    if (access_ == Access::upgrade) return 0;
    return longWork_ ? longAnswerSeconds : answerSeconds;
}

/** MySQL's own driver does not know the word for fingerprints, and would believe any server. */
void OdbcLink::expectUsableFingerprint() const {
    const std::string fingerprint = knownFingerprint(server_);
    if (fingerprint.empty()) return;
    if (fingerprint.size() != 40 || fingerprint.find_first_not_of("0123456789ABCDEF") != std::string::npos)
        throw DbError(Fail::denied,
                      "«certificado», en la configuración de la estación, no es una huella SHA-1: tiene 40 cifras de "
                      "0 a F.");
    if (upper(server_.driver).find("MYSQL") == std::string::npos) return;
    throw DbError(Fail::denied, "El controlador «" + server_.driver +
                                    "» no comprueba certificados. Instale el de MariaDB, que sirve para los dos "
                                    "servidores, y cambie «driver» en la configuración de la estación.");
}

void OdbcLink::connect() {
    SQLSetConnectAttr(connection_, SQL_ATTR_LOGIN_TIMEOUT, reinterpret_cast<SQLPOINTER>(connectSeconds), 0);
    expectUsableFingerprint();
    // What one click asks for ends with the first question that gets no answer, not with the last.
    constexpr std::chrono::milliseconds sameClick(500);
    if (silence_ && Clock::now() - silentAt_ < sameClick) throw DbError(*silence_);
    silence_.reset();
    const Clock::time_point begun = Clock::now();
    std::string text = connectionText();
    SQLSMALLINT length = 0;
    if (!good(ask([&] {
            return SQLDriverConnect(connection_, nullptr, reinterpret_cast<SQLCHAR*>(text.data()), SQL_NTS, nullptr, 0,
                                    &length, SQL_DRIVER_NOPROMPT);
        }))) {
        const DbError error = cannotConnect(diagnose(SQL_HANDLE_DBC, connection_));
        if (Clock::now() - begun > std::chrono::seconds(1)) silence_ = std::make_unique<DbError>(error);
        silentAt_ = Clock::now();
        throw error;
    }
    connected_ = known_ = true;
    limit_ = answerLimit();
    if (dialect_ == Dialect::sqlserver) return;
    char product[32] = {};
    SQLGetInfo(connection_, SQL_DBMS_NAME, product, sizeof product, nullptr);
    runsBlocks_ = product == std::string_view("MariaDB");
    // Saves lock the rows they change, and add to what is stored then. MariaDB 11.6 and later would refuse them each time
    // that somebody else has changed such a row since the save began. No other server reads the parts between "/*" and "*/".
    std::string settings = "SET /*M!110602 innodb_snapshot_isolation=OFF, */ ";
    if (access_ != Access::upgrade)
        settings += "/*M!100300 idle_transaction_timeout=" + std::to_string(pauseSeconds) + ", */ ";
    settings += "innodb_lock_wait_timeout=" + std::to_string(lockSeconds) + ", ";
    settings += "collation_connection=@@collation_database, ";
    settings += "sql_mode='STRICT_ALL_TABLES,ERROR_FOR_DIVISION_BY_ZERO,NO_ENGINE_SUBSTITUTION,ANSI_QUOTES'";
    send(settings);
    if (access_ == Access::readOnly) send("SET SESSION TRANSACTION READ ONLY");
}

/** MySQL knows only one limit for pauses. It must not hold outside of transactions, where a till may rest all night. */
void OdbcLink::limitPauses() {
    if (limitsPausesItself()) send("SET wait_timeout=" + std::to_string(pauseSeconds));
}

void OdbcLink::allowPauses() noexcept {
    try {
        if (limitsPausesItself() && connected_) send("SET wait_timeout=DEFAULT");
    } catch (const std::exception&) { disconnect(); }  // what was saved is saved; the next statement connects anew
}

void OdbcLink::disconnect() noexcept {
    for (Kept& kept : kept_) static_cast<OdbcStatement&>(*kept.statement).release();
    if (connected_) SQLDisconnect(connection_);
    connected_ = false;
}

std::string OdbcLink::installedDrivers() const {
    std::string all;
    SQLCHAR name[200];
    SQLSMALLINT length = 0;
    for (SQLUSMALLINT way = SQL_FETCH_FIRST;
         good(SQLDrivers(environment_, way, name, sizeof name, &length, nullptr, 0, nullptr)); way = SQL_FETCH_NEXT)
        all += (all.empty() ? "«" : ", «") + std::string(reinterpret_cast<char*>(name)) + "»";
    return all.empty() ? "ninguno" : all;
}

DbError OdbcLink::cannotConnect(const Diagnosis& why) const {
    constexpr int encryptionWanted = 3159;  // of its two states one says that the line was lost, and the other nothing
    constexpr auto enterFingerprint =
        " Escriba en «certificado», en la configuración de la estación, la huella de su certificado."
        " La ayuda dice cómo, en «Varias cajas».";
    const std::string server =
        "«" + server_.server + "»" + (server_.port.empty() ? "" : " (puerto " + server_.port + ")");
    Fail kind = kindOf(why, dialect_);
    std::string text =
        "No se pudo abrir la base de datos en el servidor " + server + ". Revise los datos de conexión de la estación.";
    if (why.state.starts_with("IM") || why.text.find("Can't open lib") != why.text.npos) {
        kind = Fail::other;
        text = "No está instalado el controlador de base de datos «" + server_.driver +
               "». Instálelo o cambie «driver» en la configuración de la estación. Instalados: " + installedDrivers() +
               ".";
    } else if (why.native == 1049 || why.native == 4060) {
        kind = Fail::missing;
        text = "En el servidor " + server + " no existe la base de datos «" + server_.database +
               "». Revise «database» en la configuración de la estación.";
    } else if (hasWrongCertificate(why)) {
        kind = Fail::denied;
        text = "El servidor " + server +
               " no mostró el certificado que esta estación conoce, y no recibió la clave. Si le pusieron otro, cambie "
               "«certificado» en la configuración de la estación. Si no, otro equipo se hace pasar por él.";
    } else if (why.native == encryptionWanted) {
        kind = Fail::denied;
        text = "El servidor " + server + " solo acepta conexiones cifradas." + enterFingerprint;
    } else if (why.text.find("could not be loaded") != why.text.npos) {
        kind = Fail::denied;
        text = "El servidor " + server + " pide la clave de una forma en que otros pueden leerla, y no la recibió." +
               enterFingerprint;
    } else if (kind == Fail::denied) {
        text = "El servidor " + server + " no aceptó al usuario «" + server_.user +
               "». Revise «user» y «password» en la configuración de la estación.";
    } else if (kind == Fail::lost) {
        text = "El servidor " + server +
               " no responde. Revise que esté encendido, la red y «server» en la configuración de la estación.";
    }
    return {kind, text, why.state + " " + why.text, why.native};
}

DbError OdbcLink::errorOf(SQLSMALLINT type, SQLHANDLE handle, const std::string& sql) {
    const Diagnosis why = diagnose(type, handle);
    const Fail kind = kindOf(why, dialect_);
    std::string text = usualText(kind);
    if (kind == Fail::lost && inTransaction())
        text = "Se perdió la conexión con el servidor «" + server_.server +
               "»: no se guardó nada. Revise la red e intente de nuevo.";
    return {kind, text, why.state + " " + why.text + " · " + sql, why.native};
}

void OdbcLink::ready() {
    expectUsable();
    if (asking_) throw DbError(Fail::other, "El servidor aún no ha contestado.", "asked while an answer is awaited");
    if (connected_ && (limit_ == answerLimit() || inTransaction())) return;
    disconnect();
    connect();
}

void OdbcLink::send(const std::string& sql) {
    SQLHSTMT statement = nullptr;
    if (!good(SQLAllocHandle(SQL_HANDLE_STMT, connection_, &statement)))
        throw errorOf(SQL_HANDLE_DBC, connection_, sql);
    running(statement);
    const SQLRETURN code = ask(
        [&] { return SQLExecDirect(statement, reinterpret_cast<SQLCHAR*>(const_cast<char*>(sql.c_str())), SQL_NTS); });
    running(nullptr);
    const bool done = good(code) || code == SQL_NO_DATA;
    const DbError error = done ? DbError(Fail::other, "") : errorOf(SQL_HANDLE_STMT, statement, sql);
    SQLFreeHandle(SQL_HANDLE_STMT, statement);
    if (!done) fail(error);
}

/** Throws the error of a statement, after which nothing runs until the transaction is rolled back here as well. */
void OdbcLink::fail(const DbError& error) {
    if (error.kind == Fail::lost) disconnect();
    if (endsTransaction(error.kind)) broken(error);
    throw error;
}

/** Sends the writes that wait for a block one by one, since something else is about to run. */
void OdbcLink::sendHeldWrites() {
    for (const BoundSql& write : std::exchange(held_.writes, {}))
        if (prepared(write.text).run(write.values) != 1 && write.text.starts_with("UPDATE "))
            throw DbError(Fail::gone, usualText(Fail::gone), write.text);
}

void OdbcLink::execute(const std::string& sql) {
    ready();
    sendHeldWrites();
    Link::execute(sql);
}

void OdbcLink::begin() {
    ready();
    try {
        limitPauses();
        Link::begin();
    } catch (const DbError& error) {
        // Nothing has happened yet, so a connection that died while nobody worked is simply made anew.
        if (error.kind != Fail::lost) throw;
        ready();
        limitPauses();
        Link::begin();
    }
    ++begun_;
}

void OdbcLink::commit() {
    expectUsable();
    sendHeldWrites();
    try {
        Link::commit();
    } catch (const DbError& error) {
        if (error.kind != Fail::lost || connected_) throw;
        throw DbError(Fail::lost,
                      "Se perdió la conexión con el servidor «" + server_.server +
                          "» al guardar. Revise si el último cambio quedó guardado antes de repetirlo.",
                      error.detail, error.native);
    }
    allowPauses();
}

void OdbcLink::rollback() noexcept {
    const bool open = inTransaction();
    held_.writes.clear();
    Link::rollback();
    if (open) allowPauses();
}

std::int64_t OdbcLink::runMany(const std::string& sql, std::size_t columns, std::span<const Variable> rows) {
    if (rows.empty()) return 0;
    ready();
    if (held_.holding && inTransaction() && rows.size() == columns) {
        BoundSql& write = held_.writes.emplace_back();
        write += sql;
        for (const Variable& value : rows) write.bindCopy(value);
        return 1;
    }
    constexpr std::size_t mostPlaces = 10'000;  // the driver holds 32,767
    const bool mysql = dialect_ == Dialect::mariadb && !runsBlocks_, manyRows = rows.size() > columns;
    if (mysql && manyRows && !inTransaction()) {
        std::int64_t changed = 0;
        qv::inTransaction(*this, [&] { changed = runMany(sql, columns, rows); });
        return changed;
    }
    if (mysql && manyRows && sql.starts_with("INSERT ")) {
        // MySQL takes no arrays: each row of one would cost a round trip.
        std::int64_t changed = 0;
        while (!rows.empty()) {
            const std::size_t count = std::min(rows.size() / columns, mostPlaces / columns);
            changed += prepared(insertionOf(count, sql)).run(rows.first(count * columns));
            rows = rows.subspan(count * columns);
        }
        return changed;
    }
    // MariaDB's driver sends garbage when one statement carries many rows, then one, then many again.
    auto& statement = static_cast<OdbcStatement&>(prepared(manyRows ? sql + " " : sql));
    // An array needs a prepared statement.
    if (manyRows && rows.size() <= mostPlaces && sql.starts_with("INSERT ") && statement.runsUnprepared())
        return OdbcStatement(*this, insertionOf(rows.size() / columns, sql)).run(rows);
    return statement.runRows(columns, rows);
}

void OdbcLink::cancel() noexcept {
    const std::scoped_lock lock(cancelling_);
    if (running_) SQLCancel(running_);
}

std::int64_t OdbcLink::lastId() {
    Count id;
    Statement& last =
        prepared(dialect_ == Dialect::sqlserver ? "SELECT CAST(@@IDENTITY AS BIGINT)" : "SELECT LAST_INSERT_ID()");
    last.run();
    last.next({id});
    last.close();
    return static_cast<std::int64_t>(id.units);
}

// ---- a statement

OdbcStatement::OdbcStatement(OdbcLink& link, const std::string& sql)
    : link_(link), sql_(sql), reads_(isQuery(sql) || isBlock(sql)), isBlock_(isBlock(sql)) {}

void OdbcStatement::release() noexcept {
    if (handle_) SQLFreeHandle(SQL_HANDLE_STMT, handle_);
    handle_ = nullptr;
    open_ = prepared_ = false;
    layout_.clear();
}

void OdbcStatement::close() noexcept {
    if (open_) SQLFreeStmt(handle_, SQL_CLOSE);
    open_ = false;
}

void OdbcStatement::fail() {
    const DbError error = link_.errorOf(SQL_HANDLE_STMT, handle_, sql_);
    prepared_ ? close() : release();
    link_.fail(error);
}

void OdbcStatement::allocate() {
    if (!handle_ && !good(SQLAllocHandle(SQL_HANDLE_STMT, link_.connection_, &handle_)))
        throw link_.errorOf(SQL_HANDLE_DBC, link_.connection_, sql_);
}

/**
 * To prepare a statement takes a round trip, and in a transaction other stations may wait for it. MariaDB also takes an
 * unprepared one, and runs it in that same trip. So a till's first save prepares nothing, and each of the next ones a
 * single statement. Queries are always prepared, since large results come slower otherwise, and so is what runs again and
 * again.
 */
bool OdbcStatement::runsUnprepared() {
    if (prepared_ || !link_.runsBlocks_ || !link_.inTransaction() || (reads_ && !isBlock_)) return false;
    const int now = link_.begun_, before = std::exchange(unpreparedIn_, now);
    if (before == now) return false;
    return !before || std::exchange(link_.preparedIn_, now) == now;
}

void OdbcStatement::prepare() {
    if (prepared_) return;
    release();
    allocate();
    prepared_ = true;
    const auto prepare = [&] {
        return SQLPrepare(handle_, reinterpret_cast<SQLCHAR*>(sql_.data()), static_cast<SQLINTEGER>(sql_.size()));
    };
    if (good(link_.ask(prepare))) return;
    const DbError error = link_.errorOf(SQL_HANDLE_STMT, handle_, sql_);
    release();
    link_.fail(error);
}

/** Collects the values of one column into an array for a bulk statement. */
OdbcStatement::Field OdbcStatement::gather(std::size_t column, std::size_t columns, std::span<const Variable> rows) {
    const std::size_t count = rows.size() / columns;
    Field field{typeOf(rows[column]), (sent_.size() + 7) / 8 * 8, 8};
    if (rows[column].isText()) {
        for (std::size_t i = column; i < rows.size(); i += columns)
            field.size = std::max(field.size, textOf(rows[i]).size());
    } else if (field.type == SQL_C_CHAR) {
        field.size = numberBytes;
    }
    sent_.resize(field.at + field.size * count);
    for (std::size_t row = 0; row < count; ++row)
        sentLengths_[column * count + row] =
            put(rows[row * columns + column], sent_.data() + field.at + row * field.size);
    return field;
}

void OdbcStatement::bind(std::size_t columns, std::span<const Variable> rows) {
    const std::size_t count = columns ? rows.size() / columns : 1;
    if (!reads_) std::for_each(rows.begin(), rows.end(), checkWidth);
    sent_.clear();
    sentLengths_.assign(rows.size(), 0);
    std::vector<Field> fields;
    for (std::size_t column = 0; column < columns; ++column) fields.push_back(gather(column, columns, rows));
    SQLUSMALLINT number = 0;
    for (const Field& field : fields) {
        const SQLSMALLINT type = field.type == SQL_C_CHAR     ? SQL_VARCHAR
                                 : field.type == SQL_C_DOUBLE ? SQL_DOUBLE
                                                              : SQL_BIGINT;
        SQLLEN* lengths = &sentLengths_[number * count];
        SQLBindParameter(handle_, ++number, SQL_PARAM_INPUT, field.type, type, field.size, 0, sent_.data() + field.at,
                         static_cast<SQLLEN>(field.size), lengths);
    }
    SQLSetStmtAttr(handle_, SQL_ATTR_PARAMSET_SIZE, reinterpret_cast<SQLPOINTER>(count), 0);
}

std::int64_t OdbcStatement::execute(bool manyRows) {
    link_.running(handle_);
    const SQLRETURN code = link_.ask([&] {
        if (prepared_) return SQLExecute(handle_);
        return SQLExecDirect(handle_, reinterpret_cast<SQLCHAR*>(sql_.data()), static_cast<SQLINTEGER>(sql_.size()));
    });
    link_.running(nullptr);
    if (code == SQL_NO_DATA) return 0;
    // MySQL gets the rows one by one. The driver stops at the first that fails, and speaks of success if there was another.
    const bool someFailed = manyRows && code == SQL_SUCCESS_WITH_INFO;
    if (someFailed) link_.ran(true);
    if (!good(code) || someFailed) fail();
    open_ = true;
    if (isBlock_) link_.ran(true);
    if (reads_) return 0;
    SQLLEN changed = 0;
    SQLRowCount(handle_, &changed);
    link_.ran(true);
    close();
    return changed;
}

std::int64_t OdbcStatement::runRows(std::size_t columns, std::span<const Variable> rows) {
    link_.ready();
    link_.sendHeldWrites();
    close();
    const bool alone = !link_.inTransaction(), manyRows = columns && rows.size() > columns;
    for (int attempt = 1;; ++attempt) {
        try {
            if (!manyRows && runsUnprepared())
                allocate();
            else
                prepare();
            bind(columns, rows);
            return execute(manyRows);
        } catch (const DbError& error) {
            // Reading again harms nobody; a write may have arrived.
            if (error.kind != Fail::lost || !reads_ || !alone || attempt == 2) throw;
        }
        link_.ready();
    }
}

// ---- its rows

void OdbcStatement::layOut(std::span<const Variable> out) {
    const auto same = [](const Variable& a, const Variable& b) {
        return a.kind == b.kind && a.width == b.width && a.places == b.places;
    };
    if (std::equal(out.begin(), out.end(), layout_.begin(), layout_.end(), same)) return;
    SQLFreeStmt(handle_, SQL_UNBIND);
    layout_.assign(out.begin(), out.end());
    fields_.clear();
    std::size_t total = 0;
    for (const Variable& place : out) {
        const SQLSMALLINT type = typeOf(place);
        const std::size_t characters = place.width > 0 ? static_cast<std::size_t>(place.width) : openWidth;
        const std::size_t size = place.isText()       ? std::min(characters, openWidth) * 4 + 1
                                 : type == SQL_C_CHAR ? numberBytes
                                                      : 8;
        fields_.push_back({type, total, size});
        total += (size + 7) / 8 * 8;
    }
    got_.assign(total, 0);
    gotLengths_.assign(out.size(), 0);
    for (std::size_t i = 0; i < fields_.size(); ++i)
        SQLBindCol(handle_, static_cast<SQLUSMALLINT>(i + 1), fields_[i].type, got_.data() + fields_[i].at,
                   static_cast<SQLLEN>(fields_[i].size), &gotLengths_[i]);
}

/** The rest of a text that did not fit into its buffer. */
std::string OdbcStatement::longText(std::size_t column) {
    std::string text(static_cast<std::size_t>(std::max<SQLLEN>(gotLengths_[column], 1 << 20)) + 1, '\0');
    SQLLEN length = 0;
    if (!good(SQLGetData(handle_, static_cast<SQLUSMALLINT>(column + 1), SQL_C_CHAR, text.data(),
                         static_cast<SQLLEN>(text.size()), &length)))
        fail();
    text.resize(static_cast<std::size_t>(std::max<SQLLEN>(length, 0)));
    return text;
}

void OdbcStatement::fetch(std::size_t column, const Variable& place) {
    const Field& field = fields_[column];
    const char* data = got_.data() + field.at;
    const SQLLEN length = gotLengths_[column];
    if (length == SQL_NULL_DATA) return place.clear();
    std::int64_t whole = 0;
    if (field.type == SQL_C_SBIGINT) std::memcpy(&whole, data, sizeof whole);
    switch (place.kind) {
        case Kind::text:
        case Kind::memo: {
            auto& text = *static_cast<std::string*>(place.data);
            const bool cut = length < 0 || static_cast<std::size_t>(length) >= field.size;
            if (cut)
                text = longText(column);
            else
                text.assign(data, static_cast<std::size_t>(length));
            if (place.width > 0 && text.size() > static_cast<std::size_t>(place.width))
                text = first(text, static_cast<std::size_t>(place.width));
            break;
        }
        case Kind::real:
            std::memcpy(place.data, data, sizeof(double));
            break;
        case Kind::decimal:
            *static_cast<Wide*>(place.data) = field.type == SQL_C_SBIGINT
                                                  ? Wide(whole)
                                                  : unitsOf({data, static_cast<std::size_t>(length)}, place.places);
            break;
        case Kind::none:
            break;
        default:
            place.write(Number(static_cast<long long>(whole)));
            break;
    }
}

bool OdbcStatement::next(std::span<const Variable> out) {
    if (!open_) return false;
    layOut(out);
    const SQLRETURN code = SQLFetch(handle_);
    if (code == SQL_NO_DATA) {
        close();
        return false;
    }
    if (!good(code)) fail();
    for (std::size_t i = 0; i < out.size(); ++i) fetch(i, out[i]);
    return true;
}

}  // namespace

void makeServerCallsBy(ServerCall way) { serverCall = way; }

std::unique_ptr<Connection> openServer(const Server& server, Access access) {
    return std::make_unique<OdbcLink>(server, access);
}

namespace {

/** Runs a statement with the best collation that the server knows: any letter case, accents apart, Ñ after N. */
void withOrderOfTexts(Connection& connection, const std::string& statement) {
    for (const char* order : {"utf8mb4_uca1400_spanish_as_ci", "utf8mb4_0900_as_ci", "utf8mb4_spanish_ci"}) {
        try {
            return connection.execute(statement + " CHARACTER SET utf8mb4 COLLATE " + order);
        } catch (const DbError& error) {
            constexpr int unknownCollation = 1273;
            if (error.native != unknownCollation) throw;
        }
    }
}

}  // namespace

void createDatabase(const Server& server) {
    Server without = server;
    without.database.clear();
    const auto connection = openServer(without);
    if (connection->dialect() == Dialect::sqlserver)
        return connection->execute("CREATE DATABASE " + sql::quotedName(server.database));
    withOrderOfTexts(*connection, "CREATE DATABASE IF NOT EXISTS " + sql::quotedName(server.database));
}

void orderTexts(Connection& connection) {
    if (connection.dialect() == Dialect::mariadb) withOrderOfTexts(connection, "ALTER DATABASE");
}

}  // namespace qv
