#pragma once
#include <memory>
#include <optional>
#include <string>
#include <vector>

/**
 * The tables, as the texts in data/tables tell them:
 *
 *     # customer zone
 *     table Zonas ZON CFZONA                     the record type, the prefix of its fields, and its name in the database
 *     CODZON text 4 "Código de zona" "Zona"      a field: name, type, caption, and a shorter one for the heads of lists
 *     key KEYZON01 CODZON primary "Por código"   an order of the rows; "-" stands before a field that descends
 *     rule ProCliML CODZON delete=restrict       a row stays while rows of that table name it; change=cascade: they follow
 *
 * Types: text 40, memo 2000, dec 7.2 (seven digits, two of them after the point), flag, byte, short, long, real, date and
 * time. After them, as needed:
 *
 *     @n6.2                        how the field is shown and typed (runtime/values/picture.h)
 *     = "A"                        what it holds in a new row
 *     0..100                       what it accepts: a range,
 *     in "A" "Alta", "B" "Baja"    a list of values, each with its words for people,
 *     in ProCliML.CODIGO           or what that field of another table holds. Forms then insist on a value
 *     now, auto, ours, secret      see Column in runtime/store/table.h, where auto is called counted
 *
 * "work", "station" or "invoices" at the end of the table's own line names another database than the shop's.
 */
namespace schema {

struct Choice {
    std::string value, text;
};

struct Check {
    std::string low, high;        // a range
    std::vector<Choice> choices;  // or a list
    std::string table, field;     // or what another table holds
};

struct Field {
    int line = 0;
    std::string name, type;
    int width = 0, places = 0;
    bool padded = false, now = false, counted = false, ours = false, secret = false;
    std::string from;  // the field it is a copy of: "ParameML.MONEDA", then "PAR:MONEDA"
    std::string caption, title, picture, note;
    std::optional<std::string> initial;
    std::optional<Check> check;

    bool text() const { return type == "text" || type == "memo"; }
};

struct Key {
    struct Part {
        std::string field;
        bool descending = false;
    };
    int line = 0;
    std::string name, caption;
    std::vector<Part> parts;
    bool primary = false, unique = false, full = false;
    bool order = true;  // that the code can name; otherwise only an index
};

struct Rule {
    struct Link {
        std::string own, its;
    };
    int line = 0;
    std::string child, change = "none", remove = "none", when;
    std::vector<Link> links;
};

struct Alias {
    int line = 0;
    std::string name, prefix;
};

struct Like {
    int line = 0;
    std::string table, last;           // up to this field
    std::vector<std::string> without;  // or all but these
};

struct Table {
    std::string file, note;
    int line = 0;
    std::string name, prefix, stored, place = "business";  // "none": only in memory
    std::optional<Like> like;
    std::vector<Alias> aliases;
    std::vector<Field> fields;
    std::vector<Key> keys;
    std::vector<Rule> rules;

    const Field* field(const std::string& called) const;  // letter case free
    /** Whether a key begins with one of these fields. */
    bool keyFrom(const std::vector<std::string>& called) const;
};

struct Schema {
    std::vector<std::unique_ptr<Table>> tables;
    std::vector<std::string> faults;  // "zonas.txt:7: …"

    Table* find(const std::string& called) const;  // a table, or the one behind an alias
    void fault(const Table& table, int line, const std::string& what);
};

void read(Schema& schema, const std::string& file, const std::string& text);
/** Fills in what a table takes from another one, then looks for everything that cannot work. */
void check(Schema& schema);
/** The sources made from a schema, by their file names. */
struct Source {
    std::string name, text;
};
std::vector<Source> sources(const Schema& schema);

bool same(const std::string& a, const std::string& b);  // letter case free
std::string lower(std::string text);

}  // namespace schema
