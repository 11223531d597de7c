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
/** The column that identifies a row: RID, or the one that the database numbers. Quoted. */
std::string identity(const Table& table);
/** A table that another program made: how it is written there, and the column in which it numbers its rows. */
struct Spelling {
    std::string name, identity;
};
using Spellings = std::map<const Table*, Spelling>;
/** Told when a database is opened, before anything else reads it. */
void spell(Spellings ofOthers);
const Spellings* spellings();           // changes its place with its content
int countedColumn(const Table& table);  // -1: the identity is RID

/** A text of a key: it has a sort key on SQLite. */
bool keyed(const Table& table, int column);
/** What to compare and to order by: "NOMBRE", or "NOMBRE_K" on SQLite. `alias` = the table's name in the query, "a." */
std::string ordered(const Table& table, int column, Dialect dialect, std::string_view alias = {});
/** The place of a bound value in a comparison with ordered(), or in a calculation. */
std::string place(const Table& table, int column, Dialect dialect);

/** Rows whose key fields are all empty are in no key but a full one: the condition that leaves them out, or empty. */
std::string present(const Table& table, const Key& key, Dialect dialect, std::string_view alias = {});
/** " FORCE INDEX(…)" where that is needed and known. */
std::string hint(const Table& table, const Key& key, Dialect dialect);

/** A key that is the identity itself: the database numbers its only column. */
bool isIdentity(const Table& table, const Key& key);

/** "NAME"=?, with the sort key beside it on SQLite, where the places of an UPDATE are numbered. */
std::string assignment(const Table& table, int column, Dialect dialect, int number);
std::string limit(Dialect dialect, int rows);  // after an ORDER BY

/** Typed places for values to bind: they live as long as this does. Texts that peers read padded are padded. */
class Values {
  public:
    /** In the type of a column; writing refuses a text that is too long for it, it is never cut. */
    void add(const Column& column, const Value& value);
    /** The field itself: its value when the statement runs. */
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
