/*
 * Decides at opening whether a database matches this program and, if not, brings it there.
 * bringUpToDate reads the recorded state, lets an Upgrade work under a lock when no current record
 * is found, then reads the state again and hands the recorded spellings to the SQL layer. The
 * upgrade collects its statements first and runs them in order: the mark of a begun upgrade goes
 * in early, the fingerprint of the finished tables near the end. An interrupted run is therefore
 * never taken for a complete one.
 */
#include "data/database/upgrade.h"

#include <algorithm>
#include <sstream>

#include "data/company/session.h"
#include "data/company/version.h"
#include "data/tables/cfesquema.h"
#include "data/tables/register.h"
#include "runtime/host/files.h"
#include "runtime/host/private_files.h"
#include "runtime/store/sql.h"
#include "runtime/store/table_hooks.h"

using namespace qv;

namespace shop {

namespace {

constexpr const char* begun = "-";  // in place of a fingerprint: somebody agreed to changes, and they are on their way

/** The schema's state as the database records it. It costs one short query at every start. */
struct State {
    bool agreed = false;   // changes were made, or at least begun
    bool current = false;  // the tables are as this program knows them
    int step = 0;
    std::string version;  // of the program that did the highest step
    std::string spellings;
};

// Tries both spellings of the table's name. When neither exists the state is empty: not agreed,
// not current, step 0, which sends the caller into the upgrade.
State stateOf(Connection& database) {
    for (const std::string name : {"CFESQUEMA", "cfesquema"}) {  // a server may have put all names in small letters
        try {
            State state;
            CfEsquema row;
            Statement& rows = database.prepared("SELECT HUELLA,PASO,VERSION,NOMBRES FROM " + name);
            rows.run();
            while (rows.next({row.huella, row.paso, row.version, row.nombres})) {
                state.agreed = true;
                // Rows of several fingerprints can stand side by side, and the highest step
                // counts. Rows with steps 3 and 5 give step 5 and the version of that row.
                if (row.paso > state.step) state.step = row.paso, state.version = row.version;
                if (row.huella != tablesFingerprint()) continue;
                state.spellings = row.nombres;
                // A table found in small letters is current only if the recorded spellings list
                // it, as in a line whose middle field is cfesquema. Otherwise later statements
                // would not learn that name.
                state.current = name == "CFESQUEMA" || state.spellings.find("\t" + name + "\t") != std::string::npos;
            }
            // A higher step than this program has means that a newer one was here, so the opening
            // stops before anything is changed.
            if (state.step > lastStep())
                throw Refusal("Esta base de datos es de una versión más nueva de Quorvis (" + state.version +
                              "). Actualice el programa de esta estación.");
            return state;
        } catch (const DbError& error) {
            if (error.kind != Fail::missing) throw;
        }
    }
    return {};
}

// ---- how others wrote our tables: a line for each, with its name and the column that numbers its rows

std::string spellingsOf(const StoredTables& stored) {
    // Only differing tables get a line: one stored as "clientes" and numbered by "id" yields its
    // own name, a tab, clientes, a tab, id. Tables that are absent or spelled as ours are left
    // out. useSpellings reads this same layout.
    std::string all;
    for (const Table* table : allTables()) {
        const auto found = stored.find(upper(table->stored));
        if (found == stored.end()) continue;
        const int counted = sql::countedColumn(*table);
        const std::string ours = counted < 0 ? "RID" : table->columns[static_cast<std::size_t>(counted)].name;
        const auto& columns = found->second.columns;
        const auto numbered = std::find_if(columns.begin(), columns.end(), [](const auto& c) { return c.automatic; });
        const std::string identity = numbered == columns.end() ? "RID" : numbered->name;
        // The numbering column is compared in capitals, so a difference of case in it alone makes
        // no line, while the table's name must match exactly.
        if (found->second.name != table->stored || upper(identity) != ours)
            all += std::string(table->name) + "\t" + found->second.name + "\t" + identity + "\n";
    }
    return all;
}

void useSpellings(const std::string& text, bool invoicesApart) {
    sql::Spellings all;
    std::istringstream lines(text);
    for (std::string name, stored, identity; std::getline(lines, name, '\t');) {
        std::getline(lines, stored, '\t');
        std::getline(lines, identity);
        const Table* table = findTable(name);
        // Names this program does not know are passed over. With the invoices apart, their tables
        // are skipped too, because the text describes this database and not the one where they are
        // kept.
        if (table && !(invoicesApart && table->place == Place::invoices)) all[table] = {stored, identity};
    }
    sql::spell(std::move(all));
}

std::string literal(const std::string& text, Dialect dialect) {
    std::string result = "'";
    for (const char c : text) {
        // A quote is doubled everywhere, a backslash only outside SQLite, where it is an ordinary
        // character. On MySQL the text a\b becomes 'a\\b'; on SQLite it stays 'a\b'.
        if (c == '\'' || (c == '\\' && dialect != Dialect::sqlite)) result += c;
        result += c;
    }
    return result + "'";
}

// ---- the upgrade

bool ofTheShop(const Table& table) {
    // CFESQUEMA is left out because change() creates it separately, ahead of the other tables.
    return (table.place == Place::business || table.place == Place::invoices) && &table != &CfEsquema::description();
}

class Upgrade {
  public:
    Upgrade(Connection& database, const ShopData& data, const Opening& talk)
        : database_(database), dialect_(database.dialect()), data_(data), talk_(talk) {}

    // The state is read again once the lock is held, since the decision made before waiting may be
    // out of date. On SQLite takeTurn() opened a transaction, and the commit here makes the whole
    // upgrade lasting at once and frees the lock.
    void run() {
        takeTurn();
        state_ = stateOf(database_);  // perhaps the one we waited for has done it
        if (!state_.current) change();
        if (database_.inTransaction()) database_.commit();
    }

  private:
    using Statements = std::vector<std::string>;
    void takeTurn();
    void change();
    void makeReady() const;
    void expectBackup() const;
    void copyFile() const;
    Statements missing(const Table& table) const;
    Statements missing() const;
    void forEachNewTable(void (*call)(const Table&)) const;
    std::string notes() const;
    std::string note(const char* fingerprint, int step) const;
    void execute(std::string statement) const;
    [[noreturn]] void leaveToAdministrator(std::span<const std::string> rest) const;
    void tell(const std::string& what, std::size_t done = 0, std::size_t all = 0) const {
        if (talk_.progress) talk_.progress(what, static_cast<int>(done), static_cast<int>(all));
    }

    Connection& database_;
    Dialect dialect_;
    const ShopData& data_;
    const Opening& talk_;
    State state_;
    StoredTables stored_;  // as they were before
};

/**
 * Takes the upgrade lock. It ends with the connection, or on SQLite with the transaction, also when the program is
 * killed.
 */
void Upgrade::takeTurn() {
    const char* const waiting = "Otra estación está actualizando la base de datos. Espere un momento…";
    while (dialect_ == Dialect::sqlite) {
        try {
            // Returns from the whole method with the transaction open. A lock wait is retried
            // without limit, while other errors go to the caller.
            return database_.begin();
        } catch (const DbError& error) {
            if (error.kind != Fail::lockWait) throw;
            tell(waiting);
        }
    }
    // GET_LOCK names hold for the whole server, so the name includes a hash of the database's
    // name. Cut to 40 digits, it makes 48 characters with the prefix, below MySQL's limit of 64.
    Statement& turn = database_.prepared("SELECT GET_LOCK(CONCAT('Quorvis ',LEFT(SHA2(DATABASE(),256),40)),?)");
    std::int32_t mine = 0;
    // The first try waits 0 seconds and tells the user nothing. After that each try waits one
    // second, with the message renewed in between.
    for (std::int32_t seconds = 0; !mine; seconds = 1) {
        if (seconds) tell(waiting);
        turn.run({seconds});
        turn.next({mine});
        turn.close();
    }
}

// Everything is worked out from stored_, the catalogue as read here, which is not refreshed while
// the statements run. Questions and the file copy come before the first statement, so a refusal
// leaves the tables untouched.
void Upgrade::change() {
    stored_ = storedTables(database_);
    const Statements tables = missing(), steps = stepsAfter(state_.step, stored_);
    if (stored_.empty()) makeReady();
    // Asks only when the database already has tables, some of ours are incomplete, and no record
    // shows earlier consent. Migration steps alone do not raise the question.
    if (!stored_.empty() && !tables.empty() && !state_.agreed) expectBackup();
    if (!stored_.empty() && !(tables.empty() && steps.empty())) copyFile();
    Statements all = missing(CfEsquema::description());
    // Recorded before the other tables are touched, so that a run cut off on a server does not ask
    // again. The next run finds the row, has no matching fingerprint, and works out what is still
    // missing.
    if (!state_.agreed) all.push_back(note(begun, 0));
    all.insert(all.end(), tables.begin(), tables.end());
    all.insert(all.end(), steps.begin(), steps.end());
    // The step number is recorded only after the steps have run. On a server, an interruption
    // before this point makes the next run repeat them from the old number.
    all.push_back(note(tablesFingerprint(), lastStep()));
    all.push_back("DELETE FROM " + notes() + " WHERE HUELLA='" + begun + "'");
    const char* const what = stored_.empty() ? "Creando la base de datos…" : "Actualizando la base de datos…";
    forEachNewTable(Hooks::beforeCreating);
    for (std::size_t done = 0; done < all.size(); ++done) {
        tell(what, done, all.size());
        try {
            execute(all[done]);
        } catch (const DbError& error) {
            if (error.kind != Fail::denied || dialect_ == Dialect::sqlite) throw;
            // The rest starts with the refused statement itself: a refusal at index 4 of 10 leaves
            // six statements.
            leaveToAdministrator(std::span(all).subspan(done));
        }
    }
    // Because stored_ still shows the tables from before, this reaches the same new tables as the
    // call ahead of the loop.
    forEachNewTable(Hooks::afterCreating);
}

void Upgrade::forEachNewTable(void (*call)(const Table&)) const {
    for (const Table* table : allTables())
        if (ofTheShop(*table) && !stored_.contains(upper(table->stored))) call(*table);
}

Upgrade::Statements Upgrade::missing(const Table& table) const {
    const auto found = stored_.find(upper(table.stored));
    // A table that does not exist gets its full creation, an existing one only the statements for
    // what it lacks.
    return found == stored_.end() ? createStatements(table, dialect_)
                                  : missingStatements(table, found->second, dialect_);
}

Upgrade::Statements Upgrade::missing() const {
    Statements all;
    for (const Table* table : allTables()) {
        if (!ofTheShop(*table)) continue;
        const Statements more = missing(*table);
        all.insert(all.end(), more.begin(), more.end());
    }
    return all;
}

/** Gives a new database our collation, whoever made it. Without the right to do so it keeps its own. */
void Upgrade::makeReady() const {
    try {
        orderTexts(database_);
    } catch (const DbError& error) {
        // Only a denied right is tolerated; other failures stop the upgrade.
        if (error.kind != Fail::denied) throw;
    }
}

void Upgrade::expectBackup() const {
    const std::string name = "«" + (data_.server.database.empty() ? "Quorvis.db" : data_.server.database) + "»";
    // Without a way to ask, the answer counts as no.
    if (!talk_.ask || !talk_.ask("La base de datos " + name +
                                 " es de otro programa. Se le agregará lo que falta y no se borrará nada; con tablas "
                                 "grandes tarda varios minutos. ¿Tiene un respaldo?"))
        throw Refusal("No se cambió nada. Haga un respaldo de la base de datos " + name +
                      " y abra el programa de nuevo.");
}

/** Keeps a copy of the SQLite file from before the upgrade. A server has its own backups. */
void Upgrade::copyFile() const {
    if (dialect_ != Dialect::sqlite) return;
    tell("Copiando la base de datos antes de actualizarla…");
    const std::filesystem::path file = embeddedFile(data_), copy = file.parent_path() / "Quorvis-anterior.db";
    std::filesystem::path growing = copy;
    growing += ".parte";
    // VACUUM INTO does not write over a file with content, so what an interrupted copy left behind
    // has to go first.
    std::filesystem::remove(growing);
    host::makeClosedToOthers(growing);
    openFile(host::fromPath(file), Access::readOnly)
        ->execute("VACUUM INTO " + literal(host::fromPath(growing), Dialect::sqlite));
    // The final name appears only once the copy is complete, and an earlier copy survives until
    // then.
    std::filesystem::rename(growing, copy);
}

std::string Upgrade::notes() const {
    // An existing table is addressed by its stored spelling, which matters on servers that tell
    // capitals from small letters.
    const auto found = stored_.find(CfEsquema::description().stored);
    return sql::quotedName(found == stored_.end() ? "CFESQUEMA" : found->second.name);
}

/** The statement that records this state of the tables in CFESQUEMA. */
std::string Upgrade::note(const char* fingerprint, int step) const {
    const std::string key = literal(fingerprint, dialect_);
    const bool file = dialect_ == Dialect::sqlite;
    // REPLACE allows the same fingerprint to be recorded again. On SQLite the row also carries
    // HUELLA_K, the sort key computed from the fingerprint.
    return "REPLACE INTO " + notes() + " (HUELLA,PASO,VERSION,FECHA,HORA,NOMBRES" + (file ? ",HUELLA_K" : "") +
           ") VALUES (" + key + "," + std::to_string(step) + ",'" + programVersion() + "'," +
           std::to_string(Date::today().day) + "," + std::to_string(Time::now().clock) + "," +
           literal(spellingsOf(stored_), dialect_) + (file ? ",SORTKEY(" + key + ")" : "") + ")";
}

/** Turns a unique index into a plain one when rows of other programs repeat its values. Those rows stay. */
bool allowRepeated(std::string& statement, const DbError& error) {
    const auto drop = [&](const std::string& before) {
        const auto at = statement.find(before);
        if (at == std::string::npos) return false;
        statement.erase(statement.find("UNIQUE ", at), 7);
        return true;
    };
    const std::string mark = " for key '";
    const auto key = error.detail.find(mark);
    if (key == std::string::npos) return drop("CREATE UNIQUE INDEX ");
    const auto start = key + mark.size();
    const std::string name = error.detail.substr(start, error.detail.find('\'', start) - start);
    return drop("ADD UNIQUE KEY " + sql::quotedName(name.substr(name.rfind('.') + 1)));  // MySQL names the table too
}

// Takes a copy because the text may be edited between tries. Each retry has lost one UNIQUE, so
// the loop ends after at most as many retries as the statement has unique indexes.
void Upgrade::execute(std::string statement) const {
    while (true) {
        try {
            return database_.execute(statement);
        } catch (const DbError& error) {
            if (error.kind != Fail::duplicate || !allowRepeated(statement, error)) throw;
        }
    }
}

// The remaining statements include the closing records of the upgrade. Once the administrator has
// run the script, the next start finds its fingerprint and has no work left. Both ways out throw,
// so the database is not opened now.
void Upgrade::leaveToAdministrator(std::span<const std::string> rest) const {
    const std::filesystem::path file = data_.station / "Quorvis-cambios.sql";
    std::string script = scriptStart(dialect_) + ";\nUSE " + sql::quotedName(data_.server.database) + ";\n";
    for (const std::string& statement : rest) script += "\n" + statement + ";\n";
    const std::string reason = "El usuario «" + data_.server.user +
                               "» no puede cambiar las tablas de la base de datos «" + data_.server.database +
                               "», y a ellas les falta algo. ";
    if (!host::replaceFile(file, script))
        throw Refusal(reason + "Use una vez un usuario con todos los permisos sobre esa base de datos.");
    throw Refusal(reason + "Entregue al administrador el archivo «" + host::fromPath(file) +
                  "» con los cambios, y abra el programa cuando estén hechos.");
}

}  // namespace

void requireUpgradePermission(Connection& database, const Opening& talk) {
    // Without a mayChange callback the upgrade is allowed.
    if (talk.mayChange && !talk.mayChange(database)) throw NotAllowed();
}

bool bringUpToDate(Connection& database, const ShopData& data, const Opening& talk) {
    State state = stateOf(database);
    const bool work = !state.current;
    if (work) {
        requireUpgradePermission(database, talk);
        if (database.dialect() == Dialect::sqlite)
            Upgrade(database, data, talk).run();
        else
            Upgrade(*openServer(data.server, Access::upgrade), data, talk).run();
        // The upgrade has written new spellings, which the state read earlier does not have.
        state = stateOf(database);
    }
    // Needed at every opening, also when no upgrade was due.
    useSpellings(state.spellings, data.invoices.has_value());
    return work;
}

}  // namespace shop
