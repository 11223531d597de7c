#pragma once
#include <deque>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "runtime/store/connection.h"
#include "runtime/store/table.h"

/**
 * The words that differ between the databases, in one place. Texts that belong to a key are compared by the rules of
 * Spanish, letter case free: MariaDB does it by itself, on SQLite a column NAME_K beside the text holds its sort key.
 */
namespace qv::sql {

std::string quotedName(std::string_view name);
std::string name(const Table& table);  // as the database spells it, quoted
/** The quoted name of the column that identifies a row: RID, or the one that the database numbers. */
std::string identity(const Table& table);
/** A table that another program made: how it is written there, and the column in which it numbers its rows. */
struct Spelling {
    std::string name, identity;
};
using Spellings = std::map<const Table*, Spelling>;
/**
 * Tells the store how other programs spelled their tables. It is called when a database is opened, before any reading.
 */
void spell(Spellings ofOthers);
const Spellings* spellings();           // changes its place with its content
int countedColumn(const Table& table);  // -1: the identity is RID

/** Whether the column is a text in a key. Such a column has a sort key beside it on SQLite. */
bool keyed(const Table& table, int column);
/** The SQL to compare and order a column by: "NOMBRE", or "NOMBRE_K" on SQLite. `alias` is a prefix such as "a." */
std::string ordered(const Table& table, int column, Dialect dialect, std::string_view alias = {});
/** The placeholder for a value that is compared with ordered() or used in a calculation. */
std::string place(const Table& table, int column, Dialect dialect);
/** The condition that a column has one of so many values, with a placeholder for each. */
std::string oneOf(const Table& table, int column, std::size_t values, Dialect dialect, std::string_view alias = {});

/** The condition that leaves out rows whose key fields are all empty. It is empty for a key that holds every row. */
std::string present(const Table& table, const Key& key, Dialect dialect, std::string_view alias = {});
/** Answers " FORCE INDEX(…)" where the database needs it and the index is known. */
std::string hint(const Table& table, const Key& key, Dialect dialect);

/** Whether a key is the identity itself, because the database numbers its only column. */
bool isIdentity(const Table& table, const Key& key);

/** The SQL "NAME"=? for an UPDATE. On SQLite it also sets the sort key, with a numbered placeholder. */
std::string assignment(const Table& table, int column, Dialect dialect, int number);
std::string limit(Dialect dialect, int rows);  // after an ORDER BY

/** Holds typed values to bind for as long as it lives. Texts that other programs read padded are padded. */
class Values {
  public:
    Values() = default;
    Values(Values&&) = default;  // a copy would bind what the first one holds
    /** Adds a value in the type of a column. A text that is too long is refused on writing, never cut. */
    void add(const Column& column, const Value& value);
    /** Binds a record's field itself, whose value is read when the statement runs. */
    void add(const Record& record, int column);
    void add(std::int64_t identity);
    std::size_t size() const { return places_.size(); }
    operator std::span<const Variable>() const { return places_; }

  private:
    struct Cell {
        Wide number = 0;
        double real = 0;
        std::string text;
    };
    std::deque<Cell> cells_;
    std::vector<Variable> places_;
};

}  // namespace qv::sql
