#pragma once
#include <span>
#include <string>
#include <vector>

#include "data/tables/cpdocuml.h"
#include "runtime/store/records.h"
#include "runtime/store/sql.h"

namespace shop {

/**
 * So many documents of a period are worked off together while they are read. A question that names some ten thousand takes
 * a server long, and one that names more fails.
 */
inline constexpr std::size_t documentsAtOnce = 500;

/**
 * Document headers of customers, read with one statement however many they are:
 *
 *     HeaderQuery query("KEYCPD03");
 *     query.equal("CODIGO", code).where("\"MONTOSAL\">0");
 *     for (qv::Statement& rows = query.select("\"NUMREF\",\"MONTOSAL\""); rows.next({number, balance});) …
 */
class HeaderQuery {
  public:
    /** `key` is the one that finds the rows. With an `alias` ("d") other tables can be joined. */
    explicit HeaderQuery(const char* key, const std::string& alias = {});
    HeaderQuery(HeaderQuery&&) = default;
    HeaderQuery(const HeaderQuery&) = delete;  // a copy would look for the values of the first one

    HeaderQuery& equal(const char* column, const std::string& value) { return among(column, std::span(&value, 1)); }
    HeaderQuery& among(const char* column, std::span<const std::string> values, bool wanted = true);
    /** Those whose text in this column is the given one or comes after it. */
    HeaderQuery& from(const char* column, const std::string& first);
    HeaderQuery& where(const std::string& condition);

    qv::Statement& select(const std::string& columns, const std::string& join = {});
    /**
     * The same, but makes the database use the key, and returns the rows in its order. It is fastest when the key holds
     * all `columns`, since the rows themselves are not read then.
     */
    qv::Statement& selectByKey(const std::string& columns, const std::string& join = {});
    /** One row for each value of the key's first `parts` fields. `columns` are fields of the key and their sums. */
    qv::Statement& sumByKey(const std::string& columns, std::size_t parts);
    std::vector<CpdocuML> read() { return wholeRows(""); }
    /** The same, and no other station can change them until the transaction ends. */
    std::vector<CpdocuML> lock();

    qv::Dialect dialect() const { return connection_.dialect(); }

  private:
    std::string selection(const std::string& columns, const std::string& join) const;
    std::string keyFields(std::size_t parts) const;
    std::vector<CpdocuML> wholeRows(const char* locking);
    qv::Statement& run(qv::Statement& query);

    const qv::Table& table_ = CpdocuML::description();
    qv::Connection& connection_ = qv::connectionOf(table_);
    const qv::Key& key_;
    const std::string alias_, prefix_;
    std::string where_;
    qv::sql::Values values_;
};

}  // namespace shop
