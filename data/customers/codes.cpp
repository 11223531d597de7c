/*
 * Finds, renames and deletes the rows that carry a customer's code. The table columns lists the
 * places, how to tell customers from suppliers there, and whether a row prevents deletion; Rows
 * turns one entry into SQL. Deleting and changing a code both start by updating the customer's own
 * row inside a transaction and go through the list afterwards. The order of the list matters to a
 * change of code.
 */
#include "data/customers/codes.h"

#include <algorithm>
#include <vector>

#include "data/documents/kinds.h"
#include "data/tables/cpdocuml.h"
#include "data/tables/procliml.h"
#include "runtime/store/records.h"
#include "runtime/store/sql.h"

namespace shop {

namespace {

using enum CustomerColumn::Whose;
constexpr bool keeps = true;
// A table stands here once for each of its columns that holds the code, as CpdocuML does with two.
// An entry without a Whose counts as always; one without keeps doesn't prevent deletion.
constexpr CustomerColumn columns[] = {
    {"DetMovML", "CODIGO", byDocument},  // found through their headers, which come after them
    {"DetSeriales", "CODIGOPROVCLI", byDocument},
    {"CajaM", "CODIGO", byPayment},
    {"CpdocuML", "CODIGO", bySide, keeps},
    {"CpdocuML", "CEDPACIENTE", always, keeps},
    {"SERHRecipes", "CODIGO", always, keeps},
    {"SERHHistoria", "CODIGO", always, keeps},
    {"SERHistorias", "CODIGO", always, keeps},
    {"SERHAudio", "CODIGO", always, keeps},
    {"Citas", "CODIGO", always, keeps},
    {"HCMContratos", "CODIGO", always, keeps},
    {"ACDSeccionesD2", "CODIGO", always, keeps},
    {"ACDSeccionesD21", "CODIGO", always, keeps},
    {"GYMDClases", "CODIGO", always, keeps},
    {"ProCliMLClases", "CODIGO", always, keeps},
    {"ProCliML", "CODIGOPAGADOR", bySide, keeps},  // the dependants that he pays for
    {"HisProCLi", "CODIGO", bySide},
    {"HisNotas", "CODIGO", bySide},
    {"ClientesAmpliada", "CODIGO"},
    {"MOVPROD", "IDCLIEN"},
    {"SecUsuML", "VALCLIENTE"},
};

constexpr const char *reservedCode = "Este código es erróneo",
                     *takenCode = "El código indicado ya existe, inténtelo con otro.";

// The kind refused has no shared text, so texts::reason shows this sentence to the user unchanged.
[[noreturn]] void refuse(const std::string& why) { throw qv::DbError(qv::Fail::refused, why); }

qv::Connection& business() { return qv::connectionOf(ProCliML::description()); }

/** The rows of one column that name this customer. */
class Rows {
  public:
    // Dereferences what findTable returns, so each table named in columns must be known to it. The
    // entry is held by reference and must outlive this object.
    Rows(const CustomerColumn& of, const std::string& code)
        : of_(of), table_(*qv::findTable(of.table)), column_(table_.column(of.field)), code_(code) {}

    bool any() const { return !find(1).empty(); }

    /**
     * Finds the rows first and updates them by identity. A search in the UPDATE would lock every row it passes, and
     * the tills.
     */
    void rename(const std::string& to) const {
        constexpr std::size_t together = 500;
        std::vector<qv::Count> found = find();
        if (found.empty()) return;
        // Fills the list up to whole groups by repeating the last identity, which changes no
        // further row. With 3 rows it grows to 500, with 501 to 1000, so one prepared statement
        // with 500 places serves all.
        found.resize((found.size() + together - 1) / together * together, found.back());
        static const std::string places = [] {
            std::string marks = "?";
            for (std::size_t i = 1; i < together; ++i) marks += ",?";
            return marks;
        }();
        qv::Statement& update = business().prepared("UPDATE " + qv::sql::name(table_) + " SET " +
                                                    qv::sql::assignment(table_, column_, business().dialect(), 1) +
                                                    " WHERE " + qv::sql::identity(table_) + " IN(" + places + ")");
        qv::Text<25> code(to);
        for (std::size_t i = 0; i < found.size(); i += together) {
            std::vector<qv::Variable> values{code};
            for (std::size_t row = i; row < i + together; ++row) values.push_back(found[row]);
            update.run(values);
        }
    }

  private:
    static std::string field(const qv::Table& table, const char* name, const char* alias) {
        return qv::sql::ordered(table, table.column(name), business().dialect(), alias);
    }
    /** The SQL "t.CODIGO"=?, which ignores letter case on both databases. */
    static std::string equals(const qv::Table& table, int column, const char* alias) {
        const qv::Dialect dialect = business().dialect();
        const std::string stored = qv::sql::ordered(table, column, dialect, alias);
        // On SQLite a column that isn't keyed is compared by SORTKEY on both sides, passing over
        // empty codes. Either form has one placeholder, which find relies on when it counts
        // parameters.
        if (dialect == qv::Dialect::sqlite && !qv::sql::keyed(table, column))
            return stored + "<>'' AND SORTKEY(" + stored + ")=SORTKEY(?)";
        return stored + "=" + qv::sql::place(table, column, dialect);
    }

    std::vector<qv::Count> find(int most = 0) const {
        const qv::Table& header = CpdocuML::description();
        const std::string headers = qv::sql::name(header) + " h";
        std::string from = qv::sql::name(table_) + " t", where = equals(table_, column_, "t.");
        int codes = 1;
        if (of_.whose == bySide) where += " AND t.\"TIPREG\"=1";
        // These rows don't tell whose they are, so the search starts from the customer's headers
        // and follows CONTROL to them.
        if (of_.whose == byDocument) {
            from = headers + " JOIN " + from + " ON " + field(table_, "CONTROL", "t.") + "=" +
                   field(header, "CONTROL", "h.");
            where = "h.\"TIPREG\"=1 AND " + equals(header, header.column("CODIGO"), "h.");
        }
        // A payment is the customer's unless a document on side 0 has the same type, number and
        // code; then it was the supplier's. The code now stands in the SQL twice, hence two
        // parameters.
        if (of_.whose == byPayment) {
            where += " AND NOT EXISTS(SELECT 1 FROM " + headers +
                     " WHERE h.\"TIPREG\"=0 AND h.\"TIPTRAN\"=t.\"TIPTRAN\"" + " AND h.\"NUMREF\"=t.\"NUMDOC\" AND " +
                     equals(header, header.column("CODIGO"), "h.") + ")";
            codes = 2;
        }
        qv::Text<25> code(code_);
        qv::Statement& search =
            business().prepared("SELECT t." + qv::sql::identity(table_) + " FROM " + from + " WHERE " + where +
                                (most ? qv::sql::limit(business().dialect(), most) : ""));
        search.run(std::vector<qv::Variable>(static_cast<std::size_t>(codes), code));
        std::vector<qv::Count> found;
        // Read to the end and closed before the caller updates, so this search isn't open while
        // its rows are changed.
        for (qv::Count row; search.next({row});) found.push_back(row);
        search.close();
        return found;
    }

    const CustomerColumn& of_;
    const qv::Table& table_;
    const int column_;
    const std::string code_;
};

/**
 * Renames the customer's own row first. A sale to him that is being saved ends before, so its rows are found
 * afterwards.
 */
void renameCustomer(const std::string& from, const std::string& to) {
    const qv::Table& table = ProCliML::description();
    const qv::Dialect dialect = business().dialect();
    const int column = table.column("CODIGO");
    qv::Text<25> before(from), after(to);
    qv::Statement& update =
        business().prepared("UPDATE " + qv::sql::name(table) + " SET " +
                            qv::sql::assignment(table, column, dialect, 1) + " WHERE \"TIPREG\"=1 AND " +
                            qv::sql::ordered(table, column, dialect) + "=" + qv::sql::place(table, column, dialect));
    try {
        // A count above 0 means that the row was there. With 0 the customer has been deleted
        // meanwhile or never existed.
        if (update.run({after, before})) return;
    } catch (const qv::DbError& error) {
        // Another station can take the code after checkCustomerCode looked; the key then refuses
        // it here, and the user gets the same sentence.
        if (error.kind == qv::Fail::duplicate) refuse(takenCode);
        throw;
    }
    throw qv::DbError(qv::Fail::gone, "El cliente " + std::string(qv::clip(from)) + " ya no existe.");
}

}  // namespace

std::span<const CustomerColumn> customerCodes() { return columns; }

bool customerKept(const std::string& code) {
    return std::ranges::any_of(columns, [&](const CustomerColumn& of) { return of.keeps && Rows(of, code).any(); });
}

void deleteCustomer(const std::string& code) {
    if (qv::clip(code) == reservedCustomer) refuse(reservedCode);
    qv::inTransaction(business(), [&] {
        // The new code equals the old, so nothing changes, but the update waits for a sale being
        // saved and fails if the customer is gone. The search for his rows has to come after it.
        renameCustomer(code, code);
        if (customerKept(code)) refuse(customerInUse);
        ProCliML pro;
        pro.tipreg = docSide::customer;
        pro.codigo = code;
        qv::get(pro);
        qv::remove(pro);  // the rules of the table take his notes, statistics and additional fields along
    });
}

qv::Verdict checkCustomerCode(const std::string& from, const std::string& to) {
    if (qv::clip(to).empty()) return "No se indicó el nuevo código cliente.";
    if (qv::length(qv::clip(to)) > 25) return "El código admite 25 caracteres como máximo.";
    if (qv::clip(to) == reservedCustomer || qv::clip(from) == reservedCustomer) return reservedCode;
    ProCliML pro;
    pro.tipreg = docSide::customer;
    pro.codigo = to;
    const bool itself = qv::clip(from) == qv::clip(to);
    // Keeping the same code counts as taken. A row found under the new code is accepted when it is
    // the customer's own, so "ana1" can become "ANA1" where the key ignores letter case.
    return itself || (qv::get(pro) && !(pro.codigo == from)) ? takenCode : "";
}

void changeCustomerCode(const std::string& from, const std::string& to) {
    if (const qv::Verdict verdict = checkCustomerCode(from, to); verdict.refused()) refuse(verdict.why());
    qv::inTransaction(business(), [&] {
        renameCustomer(from, to);
        // With CpdocuML renamed before DetMovML, the join on the old code would find no details
        // and they would keep it.
        for (const CustomerColumn& column : columns) Rows(column, from).rename(to);
    });
}

}  // namespace shop
