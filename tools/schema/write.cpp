/*
 * Makes C++ sources from a schema: a header and a source for each table, group files that include
 * several of those sources, and the registration of the tables with a fingerprint of how they are
 * stored. Small functions each return one piece of text, and templates with $1, $2 and so on put
 * the pieces together. The pieces refer to one another by lower-case names and by positions in the
 * table's lists, so fields and keys must be written in the order they have there. The schema must
 * have passed its check first, since names and types are looked up without further tests.
 */
#include <cstdint>
#include <initializer_list>
#include <iomanip>
#include <map>
#include <sstream>
#include <string_view>

#include "tools/schema/text.h"

namespace schema {
namespace {

struct Type {
    const char *kind, *member;
};

Type typeOf(const Field& field) {
    // A field written with "of" has no entry here, and at() would throw; it must have got its real
    // type before this.
    static const std::map<std::string, Type> types = {
        {"text", {"text", "qv::Text"}},        {"memo", {"memo", "qv::Text"}},
        {"dec", {"decimal", "qv::Decimal"}},   {"flag", {"flag", "bool"}},
        {"byte", {"byte", "std::uint8_t"}},    {"short", {"shortInt", "std::int16_t"}},
        {"long", {"longInt", "std::int32_t"}}, {"real", {"real", "double"}},
        {"date", {"date", "qv::Date"}},        {"time", {"time", "qv::Time"}},
    };
    return types.at(field.type);
}

std::string member(const Field& field) {
    const std::string type = typeOf(field).member, name = " " + lower(field.name);
    // The width is part of the type: text 4 for CODZON gives qv::Text<4> codzon. For dec the
    // places come first, so dec 7.2 gives qv::Decimal<2, 7>.
    if (field.text()) return type + "<" + std::to_string(field.width) + ">" + name;
    if (field.type == "dec")
        return type + "<" + std::to_string(field.places) + ", " + std::to_string(field.width) + ">" + name;
    // Plain C++ numbers and flags hold no defined value unless they are given one, so they get 0
    // or false; the qv types are left to their own constructors.
    return type + name + (type.starts_with("qv::") ? "" : field.type == "flag" ? " = false" : " = 0");
}

std::string quote(const std::string& text) {
    std::string quoted = "\"";
    for (char c : text) {
        // Without the backslash a quote in a caption would end the literal in the made source.
        // Other bytes, such as those of UTF-8 letters, pass unchanged.
        if (c == '"' || c == '\\') quoted += '\\';
        quoted += c;
    }
    return quoted + "\"";
}

std::string upper(std::string text) {
    // Changes a to z and nothing else, whatever the locale, so the bytes of accented letters stay
    // whole.
    for (char& c : text)
        if (c >= 'a' && c <= 'z') c = static_cast<char>(c - 32);
    return text;
}

/** The text with the words in place of $1, $2 … */
std::string filled(std::string_view text, std::initializer_list<std::string> words) {
    std::string out;
    // One digit follows each "$", from 1 up to the number of words, and this is not tested. The
    // words put in are not searched again, so a "$" in a caption or note does no harm.
    for (std::size_t i = 0; i < text.size(); ++i)
        if (text[i] == '$')
            out += words.begin()[text[++i] - '1'];
        else
            out += text[i];
    return out;
}

// Also ends the line, with or without a text, so callers add no line break.
std::string remark(const std::string& text) { return text.empty() ? "\n" : "  // " + text + "\n"; }

std::string header(const Table& table) {
    std::string fields, keys;
    for (const Field& field : table.fields)
        fields += "    " + member(field) + ";" + remark(field.note.empty() ? field.caption : field.note);
    for (std::size_t i = 0; i < table.keys.size(); ++i) {
        if (!table.keys[i].order) continue;
        // The number is the position among all keys, plain indexes included, because the array
        // made by keys() holds those too. With a key, an index and a key, the two constants are 0
        // and 2.
        keys += "    static constexpr qv::KeyNo " + lower(table.keys[i].name) + "{" + std::to_string(i) + "};" +
                remark(table.keys[i].caption);
    }
    return filled(R"(// Made from $1
#pragma once
#include "runtime/store/table.h"

/** $2 */
struct $3 : qv::Record {
$4
$5
    $3();
    explicit $3(const char* prefix);  // of one of the aliases
    $3(const $3&);
    $3& operator=(const $3&);
    ~$3() override;
    static const qv::Table& description();
};
)",
                  {table.file, table.note, table.name, fields, keys});
}

int columnOf(const Table& table, const std::string& name) {
    // The distance from the first field is the column's number, and columns() writes the fields in
    // the same order. The name must belong to this table, or the subtraction has no meaning.
    return static_cast<int>(table.field(name) - table.fields.data());
}

std::string checks(const Table& table) {
    std::string out;
    for (const Field& field : table.fields) {
        if (!field.check) continue;
        const Check& check = *field.check;
        const std::string name = lower(field.name);
        // The list of choices is written first, because the Check behind it refers to it by name.
        if (!check.choices.empty()) {
            out += "constexpr Choice " + name + "Choices[] = {";
            for (const Choice& choice : check.choices)
                out += "{" + quote(choice.value) + ", " + quote(choice.text) + "}, ";
            out += "};\n";
        }
        out += "constexpr Check " + name + "Check = {";
        // The three kinds fill different places of one Check: a range the first two, another table
        // the last two, and a list the middle one.
        if (!check.low.empty())
            out += check.low + ", " + check.high + ", {}, nullptr, nullptr";
        else if (!check.table.empty())
            out += "0, 0, {}, " + quote(check.table) + ", " + quote(upper(check.field));
        else
            out += "0, 0, " + name + "Choices, nullptr, nullptr";
        out += "};\n";
    }
    return out;
}

std::string columns(const Table& table) {
    std::string out = "constexpr Column columns[] = {\n";
    for (const Field& field : table.fields) {
        // One bit for each option, so they can be added up: now and ours together give 2 + 8 = 10.
        // The code that reads the columns has to use the same bits.
        const int flags = field.padded * 1 + field.now * 2 + field.counted * 4 + field.ours * 8 + field.secret * 16;
        // AT is the macro that source() defines; it takes the member's name in lower case, as
        // member() writes it. A missing default becomes nullptr, while an empty one stays an empty
        // literal.
        out += "    {" + quote(upper(field.name)) + ", Kind::" + typeOf(field).kind + ", " +
               std::to_string(field.width) + ", " + std::to_string(field.places) + ", AT(" + lower(field.name) + "), " +
               std::to_string(flags) + ", " + quote(field.caption) + ", " + quote(field.title) + ", " +
               quote(field.picture) + ", " + (field.initial ? quote(*field.initial) : "nullptr") + ", " +
               (field.check ? "&" + lower(field.name) + "Check" : "nullptr") +
               (field.from.empty() ? "" : ", " + quote(field.from)) + "},\n";
    }
    return out + "};\n";
}

std::string keys(const Table& table) {
    std::string parts, list;
    for (const Key& key : table.keys) {
        const std::string name = lower(key.name) + "Parts";
        const auto yes = [](bool flag) { return flag ? "true, " : "false, "; };
        parts += "constexpr KeyPart " + name + "[] = {";
        // A part holds the column's number, with true behind it when it descends: {3, true}. The
        // parts of a key stand in an array of their own, written before the keys that name it.
        for (const Key::Part& part : key.parts)
            parts += "{" + std::to_string(columnOf(table, part.field)) + (part.descending ? ", true}, " : "}, ");
        parts += "};\n";
        list += "    {" + quote(upper(key.name)) + ", " + name + ", " + yes(key.unique) + yes(key.primary) +
                yes(key.full) + quote(key.caption) + "},\n";
    }
    // C++ has no arrays of length zero, so without keys nothing is written, and source() puts {}
    // where the array's name would stand.
    return list.empty() ? "" : parts + "constexpr Key keys[] = {\n" + list + "};\n";
}

std::string rules(const Table& table) {
    std::string links, list;
    for (std::size_t i = 0; i < table.rules.size(); ++i) {
        const Rule& rule = table.rules[i];
        // Numbered rather than named after the child, since several rules may name the same table.
        const std::string name = "links" + std::to_string(i);
        links += "constexpr Rule::Link " + name + "[] = {";
        // The own side is a column number. The other side stays a name, because that field is in
        // another table, whose columns are not at hand here.
        for (const Rule::Link& link : rule.links)
            links += "{" + std::to_string(columnOf(table, link.own)) + ", " + quote(upper(link.its)) + "}, ";
        links += "};\n";
        list += "    {" + quote(rule.child) + ", " + name + ", Rule::" + rule.change + ", Rule::" + rule.remove + ", " +
                (rule.when.empty() ? "nullptr" : quote(rule.when)) + "},\n";
    }
    return list.empty() ? "" : links + "constexpr Rule rules[] = {\n" + list + "};\n";
}

std::string aliases(const Table& table) {
    if (table.aliases.empty()) return "";
    std::string out = "constexpr Alias aliases[] = {";
    for (const Alias& alias : table.aliases) out += "{" + quote(alias.name) + ", " + quote(alias.prefix) + "}, ";
    return out + "};\n";
}

std::string source(const Table& table) {
    const std::string arrays = checks(table) + columns(table) + keys(table) + rules(table) + aliases(table);
    // Each table has a namespace of its own, such as zonas_. A group file compiles several tables
    // together, and their arrays and make functions have the same names.
    const std::string mine = lower(table.name) + "_::";
    // Must leave out an array in exactly the cases where the function that writes it returns
    // nothing.
    const auto list = [&](bool empty, const char* name) { return empty ? ", {}" : ", " + mine + name; };
    const std::string description = quote(table.name) + ", " + quote(table.prefix) + ", " + quote(table.stored) +
                                    ", Place::" + table.place + ", " + mine + "columns" +
                                    list(table.keys.empty(), "keys") + list(table.rules.empty(), "rules") + ", " +
                                    mine + "make" + list(table.aliases.empty(), "aliases");
    // Through constinit the table is complete before any code runs at start, so the registration
    // in another source can use its address and contents. AT is undefined at the end because the
    // next table in the group defines it anew.
    return filled(R"(// Made from $1
#include "data/tables/$2.h"

#include <cstddef>

#pragma GCC diagnostic ignored "-Winvalid-offsetof"
#define AT(field) offsetof($3, field)

namespace $2_ {
namespace {
using namespace qv;
$4std::unique_ptr<Record> make() { return std::make_unique<$3>(); }
}  // namespace
}  // namespace $2_

namespace tables {
using qv::Place;
extern const qv::Table $2;
constinit const qv::Table $2 = {$5};
}  // namespace tables

$3::$3() : Record(tables::$2) {}
$3::$3(const char* prefix) : $3() { prefix_ = prefix; }
$3::$3(const $3&) = default;
$3& $3::operator=(const $3&) = default;
$3::~$3() = default;
const qv::Table& $3::description() { return tables::$2; }
#undef AT
)",
                  {table.file, lower(table.name), table.name, arrays, description});
}

std::uint64_t hashOf(const std::string& text) {
    // The result has to be the same on every run and platform, which std::hash does not promise.
    // Another hash would change all the fingerprints and move tables between the groups.
    std::uint64_t hash = 0xcbf29ce484222325;  // FNV-1a
    for (const unsigned char c : text) hash = (hash ^ c) * 0x100000001b3;
    return hash;
}

/** All that decides how the tables are stored; captions and checks do not. */
std::string fingerprint(const Schema& schema) {
    std::string all;
    // The bar keeps neighbouring parts apart; without it, AB and C would give the same text as A
    // and BC. The order of tables, fields and keys counts as well.
    const auto add = [&all](const std::string& part) { all += part + "|"; };
    for (const auto& table : schema.tables) {
        // Tables for work and those held in memory may change without a new fingerprint.
        if (table->place == "work" || table->place == "none") continue;
        add(table->stored);
        for (const Field& field : table->fields) {
            add(field.name + " " + field.type + " " + std::to_string(field.width) + " " + std::to_string(field.places));
            // These bits are counted for the fingerprint alone and differ from the flags in
            // columns().
            add(std::to_string(field.counted + 2 * field.now + 4 * field.ours) + field.initial.value_or(""));
        }
        for (const Key& key : table->keys) {
            add(key.name + std::to_string(key.unique + 2 * key.full));
            for (const Key::Part& part : key.parts) add((part.descending ? "-" : "") + part.field);
        }
    }
    std::ostringstream hex;
    // Filled up with zeros to 16 digits, so a hash with leading zeros keeps the same length.
    hex << std::hex << std::setw(16) << std::setfill('0') << hashOf(all);
    return hex.str();
}

std::string registration(const Schema& schema) {
    std::string names, list;
    for (const auto& table : schema.tables) {
        // A table without a database still gets its sources, but is not added to the registered
        // ones.
        if (table->place == "none") continue;
        names += "extern const qv::Table " + lower(table->name) + ";\n";
        list += "    &tables::" + lower(table->name) + ",\n";
    }
    return filled(R"(#include "data/tables/register.h"

#include "runtime/store/table.h"

namespace tables {
$1}

namespace {
const qv::Table* const all[] = {
$2};
[[maybe_unused]] const bool added = (qv::addTables(all), true);
}  // namespace

const char* tablesFingerprint() { return "$3"; }
)",
                  {names, list, fingerprint(schema)});
}

constexpr const char* registerHeader = R"(#pragma once

/** Changes with every stored table, column and key: what a database is compared with. */
const char* tablesFingerprint();
)";

}  // namespace

std::vector<Source> sources(const Schema& schema) {
    std::vector<Source> all{{"register.h", registerHeader}}, groups;
    // The number of groups is fixed and the group follows from the table's name, so a new table
    // changes one group file and leaves the others as they were. A group without tables is still
    // written, as an empty file.
    for (int i = 0; i < 12; ++i) groups.push_back({"group" + std::to_string(i) + ".cpp", {}});
    for (const auto& table : schema.tables) {
        const std::string name = lower(table->name);
        all.push_back({name + ".h", header(*table)});
        all.push_back({name + ".cpp", source(*table)});
        // Reading the common headers costs more than most tables, so several are compiled together.
        groups[hashOf(name) % groups.size()].text += "#include \"data/tables/" + name + ".cpp\"\n";
    }
    all.insert(all.end(), groups.begin(), groups.end());
    // Stays last: the test of the fingerprint takes the final source.
    all.push_back({"register.cpp", registration(schema)});
    return all;
}

}  // namespace schema
