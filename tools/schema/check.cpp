/*
 * Completes a schema that has been read and collects its faults, so that one run reports them all
 * instead of stopping at the first. check() works in passes over all tables: names, then fields
 * taken over from similar tables, then copies of single fields, and at last the fields, keys,
 * rules and row widths. A later pass relies on what the earlier ones filled in, also in other
 * tables. Besides testing, the passes write to the schema: types and widths are copied, and
 * references get the table's own spelling.
 */
#include <algorithm>
#include <cstdlib>
#include <functional>
#include <map>
#include <set>

#include "tools/schema/text.h"

namespace schema {

// Changes the ASCII letters alone, without regard to the locale. The bytes of accented letters in
// UTF-8 pass through, so Í and í remain different.
std::string lower(std::string text) {
    for (char& c : text)
        if (c >= 'A' && c <= 'Z') c = static_cast<char>(c + 32);
    return text;
}

bool same(const std::string& a, const std::string& b) { return lower(a) == lower(b); }

// Gives the first field of that name, or null. The pointer leads into the vector, so it is lost
// when the fields are replaced, as inherit() does.
const Field* Table::field(const std::string& called) const {
    const auto found = std::find_if(fields.begin(), fields.end(), [&](const Field& f) { return same(f.name, called); });
    return found == fields.end() ? nullptr : &*found;
}

// Whether some key begins with one of these fields, which is what a search by that field needs; a
// field further back in a key doesn't count. A key must have at least one part here, because its
// front is read without a test.
bool Table::keyFrom(const std::vector<std::string>& called) const {
    return std::any_of(keys.begin(), keys.end(), [&](const Key& key) {
        return std::any_of(called.begin(), called.end(),
                           [&](const std::string& name) { return same(name, key.parts.front().field); });
    });
}

// Finds a table by its name or an alias, and the first match wins. The table can be changed
// through the result although the schema is const here, which inherit() uses.
Table* Schema::find(const std::string& called) const {
    for (const auto& table : tables) {
        if (same(table->name, called)) return table.get();
        for (const Alias& alias : table->aliases)
            if (same(alias.name, called)) return table.get();
    }
    return nullptr;
}

// Only notes the fault, as file:line: text, and lets the caller go on.
void Schema::fault(const Table& table, int line, const std::string& what) {
    faults.push_back(table.file + ":" + std::to_string(line) + ": " + what);
}

namespace {

/** Takes the fields of the other table; those that this one tells itself replace them at their place. */
void inherit(Schema& schema, Table& table, int depth = 0) {
    if (!table.like) return;
    // A copy, because the original is reset below while its lists are still needed.
    const Like like = *table.like;
    Table* other = schema.find(like.table);
    if (!other) return schema.fault(table, like.line, "unknown table " + like.table);
    // Two tables that are like each other would call this without end; the tenth step down reports
    // them and turns back.
    if (depth > 9) return schema.fault(table, like.line, "tables that are like each other");
    // The other table must have its full set of fields before they are taken from it. Once done,
    // its like is reset, so a second call returns at once and the order of the tables doesn't
    // matter.
    inherit(schema, *other, depth + 1);
    table.like.reset();
    for (const std::string& name : like.without)
        if (!other->field(name)) schema.fault(table, like.line, "unknown field " + like.table + "." + name);
    if (!like.last.empty() && !other->field(like.last))
        schema.fault(table, like.line, "unknown field " + like.table + "." + like.last);

    // With A, B, C in the other table, B and D told here and C left out, the result is A, the own
    // B, D: own fields keep the other's order where they replace something, and the remaining ones
    // follow at the end.
    std::vector<Field> own = std::move(table.fields), all;
    for (Field field : other->fields) {
        const auto skip = [&](const std::string& name) { return same(name, field.name); };
        const auto told =
            std::find_if(own.begin(), own.end(), [&](const Field& f) { return same(f.name, field.name); });
        // A fault found later in an inherited field is then reported at the line of this table
        // that asked for it.
        field.line = like.line;
        // Kept apart because the field may be moved away before the name is compared with the last
        // one wanted.
        const std::string name = field.name;
        if (told != own.end()) {
            all.push_back(*told);
            // What is erased here is not appended a second time after the loop.
            own.erase(told);
        } else if (std::none_of(like.without.begin(), like.without.end(), skip)) {
            all.push_back(std::move(field));
        }
        // The last field wanted is itself still handled, even when it was replaced or left out,
        // and the rest of the other table is dropped.
        if (same(name, like.last)) break;
    }
    all.insert(all.end(), own.begin(), own.end());
    table.fields = std::move(all);
}

/** A copy of another table's field is as wide, and called the same unless it says something else. */
void resolve(Schema& schema, const Table& table, Field& field) {
    // Without a point, the whole text is the table and the field has the same name there: from
    // Zonas in a field codigo means Zonas.codigo, and Zonas.nombre names another one.
    const std::size_t point = std::min(field.from.find('.'), field.from.size());
    const Table* other = schema.find(field.from.substr(0, point));
    const std::string name = point < field.from.size() ? field.from.substr(point + 1) : field.name;
    const Field* its = other ? other->field(name) : nullptr;
    // A type that needs no width stands in until the other field is found, so that a failed copy
    // is not reported again for lacking one.
    field.type = "byte";
    if (!its) return schema.fault(table, field.line, field.name + ": unknown field " + field.from);
    if (its->type == "of") return schema.fault(table, field.line, field.name + ": a copy of a copy");
    field.type = its->type;
    field.width = its->width;
    field.places = its->places;
    field.picture = its->picture;
    // A copy can be made secret by itself, but it can't drop the secrecy of its source.
    field.secret = field.secret || its->secret;
    if (field.caption.empty()) field.caption = its->caption;
    // From here on it holds the prefix and the field as the other table spells them, no longer the
    // text that was read.
    field.from = other->prefix + ":" + its->name;
}

bool number(const std::string& text) {
    char* end = nullptr;
    std::strtod(text.c_str(), &end);
    // strtod stops at the first character that it can't use, so 12a fails at the a. The empty text
    // needs its own test, because there the end is reached without any number.
    return !text.empty() && !*end;
}

std::size_t characters(const std::string& text) {
    // Counts each byte that doesn't continue a UTF-8 character: Día has four bytes and three
    // characters. Widths are in characters, so the length in bytes would refuse texts that fit.
    return static_cast<std::size_t>(std::count_if(text.begin(), text.end(), [](char c) { return (c & 0xC0) != 0x80; }));
}

/** Why a field cannot hold this value, or empty. */
std::string misfit(const Field& field, const std::string& value) {
    if (!field.text()) return number(value) ? "" : "\"" + value + "\" is no number";
    return characters(value) <= static_cast<std::size_t>(field.width) ? ""
                                                                      : "\"" + value + "\" is longer than the field";
}

/** What is allowed, when this value is not; otherwise empty. */
std::string failedCheck(const Check& check, const std::string& value) {
    // A lower bound makes the check a range, with both ends allowed, and the choices are then not
    // looked at. With neither a range nor choices every value passes.
    if (!check.low.empty()) {
        const double n = std::atof(value.c_str());
        return n >= std::atof(check.low.c_str()) && n <= std::atof(check.high.c_str()) ? ""
                                                                                       : check.low + ".." + check.high;
    }
    const bool listed =
        std::any_of(check.choices.begin(), check.choices.end(), [&](const Choice& c) { return c.value == value; });
    return listed || check.choices.empty() ? "" : "the list";
}

/** Whether the allowed values fit the field, and its default is one of them. */
void checkValues(const Field& field, const std::function<void(const std::string&)>& fault) {
    const Check& check = *field.check;
    for (const Choice& choice : check.choices)
        if (const std::string why = misfit(field, choice.value); !why.empty()) fault(why);
    // A range needs a field of numbers and two bounds that are numbers, the lower one truly
    // smaller: 5..5 is refused. They are tested as numbers before they are compared, since atof
    // reads other text as 0.
    if (!check.low.empty() && (field.text() || !number(check.low) || !number(check.high) ||
                               std::atof(check.low.c_str()) >= std::atof(check.high.c_str())))
        fault("impossible range");
    if (!field.initial) return;
    // The text returned says what is allowed, so a default of 9 with the range 1..5 is reported as
    // not in 1..5.
    if (const std::string allowed = failedCheck(check, *field.initial); !allowed.empty())
        fault("its default \"" + *field.initial + "\" is not in " + allowed);
}

/** Checks a reference to another table, and fills in its field. `in Zonas` means the field of the same name there. */
void checkReference(const Schema& schema, Field& field, const std::function<void(const std::string&)>& fault) {
    Check& check = *field.check;
    const Table* other = schema.find(check.table);
    if (!other) return fault("unknown table " + check.table);
    // Replaces an alias or another spelling with the table's real name, for whoever reads the
    // schema afterwards.
    check.table = other->name;
    // The field's own name is taken only if the other table has it; otherwise it stays empty and
    // the message asks for it.
    if (check.field.empty() && other->field(field.name)) check.field = field.name;
    if (check.field.empty())
        fault("say which field of " + other->name);
    else if (!other->field(check.field))
        fault("unknown field " + other->name + "." + check.field);
    else if (!other->keyFrom({check.field}))
        fault(other->name + " has no key that begins with " + check.field);
}

void checkField(Schema& schema, const Table& table, Field& field) {
    const auto fault = [&](const std::string& what) { schema.fault(table, field.line, field.name + ": " + what); };
    // The search gives the first field of the name, so a second one finds another address than its
    // own. That is why this function needs the field in the table and not a copy.
    if (table.field(field.name) != &field) fault("told twice");
    if (field.text() && field.width < 1) fault("a text needs a width");
    // The places are part of the width: 10 with 2 places leaves 8 digits before the point.
    if (field.type == "dec" && (field.width < 1 || field.width > 31 || field.places > field.width))
        fault("impossible size");
    if (field.counted && field.type != "long") fault("only a long can count by itself");
    if ((field.padded || field.now) && field.type != "text") fault("only a text can be padded or now");
    if (field.initial)
        if (const std::string why = misfit(field, *field.initial); !why.empty()) fault("default " + why);
    if (field.check) checkValues(field, fault);
    if (field.check && !field.check->table.empty()) checkReference(schema, field, fault);
}

void checkKeys(Schema& schema, Table& table) {
    std::set<std::string> names;
    int primary = 0;
    for (Key& key : table.keys) {
        const auto fault = [&](const std::string& what) { schema.fault(table, key.line, key.name + ": " + what); };
        // Keys share one set of names with each other and with the table's fields, without regard
        // to case.
        if (!names.insert(lower(key.name)).second || table.field(key.name)) fault("told twice");
        // The count is tested before it is raised, so the first primary key passes and each
        // further one is reported.
        if (key.primary && primary++) fault("a second primary key");
        std::set<std::string> parts;
        for (const Key::Part& part : key.parts) {
            const Field* field = table.field(part.field);
            if (!field) fault("unknown field " + part.field);
            if (field && field->counted) key.full = true;  // no row is without its number
            if (!parts.insert(lower(part.field)).second) fault(part.field + " told twice");
        }
    }
}

void checkRule(Schema& schema, const Table& table, Rule& rule) {
    const auto fault = [&](const std::string& what) {
        schema.fault(table, rule.line, "rule " + rule.child + ": " + what);
    };
    const Table* child = schema.find(rule.child);
    if (!child) return fault("unknown table");
    rule.child = child->name;
    // Compares where the two tables are stored; a rule can't reach from one store into another.
    if (child->place != table.place) fault("its rows lie in another store");
    std::vector<std::string> linked;
    for (const Rule::Link& link : rule.links) {
        if (!table.field(link.own)) fault("unknown field " + link.own);
        if (!child->field(link.its)) fault("unknown field " + child->name + "." + link.its);
        linked.push_back(link.its);
    }
    // It is enough that one linked field begins a key of the child.
    if (!child->keyFrom(linked)) fault("no key of " + child->name + " serves it");
    if (rule.change == "none" && rule.remove == "none") fault("neither change nor delete");
    // The condition may be a field alone or field=value; what stands before the equals sign must
    // be a field of this table, and without the sign that is the whole text.
    if (!rule.when.empty() && !table.field(rule.when.substr(0, rule.when.find('='))))
        fault("unknown field in " + rule.when);
}

/** Bytes of a column in a row of MariaDB. */
int bytesOf(const Field& field) {
    // Up to four bytes for a character and two for the length: a text of 10 counts 42.
    if (field.text()) return 4 * field.width + 2;
    if (field.type == "flag" || field.type == "byte") return 1;
    if (field.type == "real") return 8;
    if (field.type != "dec") return 4;
    // Nine digits take four bytes, and the digits left over take half their number, rounded up.
    // The two sides of the point are packed separately: 12 digits with 2 places give 10 and 2, so
    // 4 + 1 and 1, together 6 bytes.
    const auto digits = [](int n) { return n / 9 * 4 + (n % 9 + 1) / 2; };
    return digits(field.width - field.places) + digits(field.places);
}

/** Checks that a row fits MariaDB's page of 8126 bytes. A text of 40 characters or more keeps only 41 bytes there. */
void checkWidth(Schema& schema, const Table& table) {
    if (table.place == "none") return;
    int inside = 26, all = 8;  // identity and what the database adds
    for (const Field& field : table.fields) {
        // Because longer texts can move out of the page, the sum is not steady: a text of 39
        // counts 4 * 39 + 2 = 158 bytes here and one of 40 only 41. The second sum below takes
        // texts at their full size and has its own limit.
        inside += field.text() && field.width >= 40 ? 41 : bytesOf(field);
        all += field.type == "memo" ? 12 : bytesOf(field);
    }
    if (inside > 8126 || all > 65535) schema.fault(table, table.line, "its row is too wide for MariaDB");
}

void checkNames(Schema& schema) {
    // Tables and aliases share the names and the prefixes, while the names in the database are a
    // set of their own. Each maps the lower-case name to the file that used it first, for the
    // message.
    std::map<std::string, std::string> names, prefixes, stored;
    const auto once = [&](auto& known, const Table& table, int line, const std::string& name) {
        const auto [found, fresh] = known.try_emplace(lower(name), table.file);
        if (!fresh) schema.fault(table, line, name + " is already used by " + found->second);
    };
    for (const auto& table : schema.tables) {
        // Without a separator the search gives npos, and adding 1 makes it 0, so a bare file name
        // is compared whole.
        if (!same(table->name + ".txt", table->file.substr(table->file.find_last_of("/\\") + 1)))
            schema.fault(*table, table->line, "the file must have the name of its table");
        once(names, *table, table->line, table->name);
        once(prefixes, *table, table->line, table->prefix);
        // Tables with the place none are left out, so their stored names may repeat.
        if (table->place != "none") once(stored, *table, table->line, table->stored);
        for (const Alias& alias : table->aliases) {
            once(names, *table, alias.line, alias.name);
            once(prefixes, *table, alias.line, alias.prefix);
        }
    }
}

}  // namespace

// Each loop must finish for all tables before the next begins. A copied field may have come to its
// source by inheritance, and references, links and widths need the final fields of both tables.
void check(Schema& schema) {
    checkNames(schema);
    for (const auto& table : schema.tables) inherit(schema, *table);
    for (const auto& table : schema.tables)
        for (Field& field : table->fields)
            if (field.type == "of") resolve(schema, *table, field);
    for (const auto& table : schema.tables) {
        for (Field& field : table->fields) checkField(schema, *table, field);
        checkKeys(schema, *table);
        for (Rule& rule : table->rules) checkRule(schema, *table, rule);
        checkWidth(schema, *table);
    }
}

}  // namespace schema
