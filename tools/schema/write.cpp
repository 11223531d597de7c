#include <algorithm>
#include <cstdint>
#include <iomanip>
#include <map>
#include <sstream>

#include "tools/schema/text.h"

namespace schema {
namespace {

struct Type {
    const char *kind, *member;
};

Type typeOf(const Field& field) {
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
    if (field.text()) return type + "<" + std::to_string(field.width) + ">" + name;
    if (field.type == "dec")
        return type + "<" + std::to_string(field.places) + ", " + std::to_string(field.width) + ">" + name;
    return type + name + (type.starts_with("qv::") ? "" : field.type == "flag" ? " = false" : " = 0");
}

std::string quote(const std::string& text) {
    std::string quoted = "\"";
    for (char c : text) {
        if (c == '"' || c == '\\') quoted += '\\';
        quoted += c;
    }
    return quoted + "\"";
}

std::string upper(std::string text) {
    for (char& c : text)
        if (c >= 'a' && c <= 'z') c = static_cast<char>(c - 32);
    return text;
}

std::string header(const Table& table) {
    std::string out = "// Made from " + table.file + "\n#pragma once\n#include \"runtime/store/table.h\"\n\n";
    if (!table.note.empty()) out += "/** " + table.note + " */\n";
    out += "struct " + table.name + " : qv::Record {\n";
    for (const Field& field : table.fields) {
        const std::string note = field.note.empty() ? field.caption : field.note;
        out += "    " + member(field) + ";" + (note.empty() ? "" : "  // " + note) + "\n";
    }
    out += "\n";
    for (std::size_t i = 0; i < table.keys.size(); ++i) {
        const Key& key = table.keys[i];
        out += "    static constexpr qv::KeyNo " + lower(key.name) + "{" + std::to_string(i) + "};" +
               (key.caption.empty() ? "" : "  // " + key.caption) + "\n";
    }
    out += "\n    " + table.name + "();\n";
    out += "    explicit " + table.name + "(const char* prefix);  // of one of the aliases\n";
    out += "    " + table.name + "(const " + table.name + "&);\n";
    out += "    " + table.name + "& operator=(const " + table.name + "&);\n";
    out += "    ~" + table.name + "() override;\n";
    return out + "    static const qv::Table& description();\n};\n";
}

int columnOf(const Table& table, const std::string& name) {
    return static_cast<int>(table.field(name) - table.fields.data());
}

std::string checks(const Table& table) {
    std::string out;
    for (const Field& field : table.fields) {
        if (!field.check) continue;
        const Check& check = *field.check;
        const std::string name = lower(field.name);
        if (!check.choices.empty()) {
            out += "constexpr Choice " + name + "Choices[] = {";
            for (const Choice& choice : check.choices)
                out += "{" + quote(choice.value) + ", " + quote(choice.text) + "}, ";
            out += "};\n";
        }
        out += "constexpr Check " + name + "Check = {";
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
        const int flags = field.padded * 1 + field.now * 2 + field.counted * 4 + field.ours * 8;
        out += "    {" + quote(upper(field.name)) + ", Kind::" + typeOf(field).kind + ", " +
               std::to_string(field.width) + ", " + std::to_string(field.places) + ", AT(" + lower(field.name) + "), " +
               std::to_string(flags) + ", " + quote(field.caption) + ", " + quote(field.title) + ", " +
               quote(field.picture) + ", " + (field.initial ? quote(*field.initial) : "nullptr") + ", " +
               (field.check ? "&" + lower(field.name) + "Check" : "nullptr") + "},\n";
    }
    return out + "};\n";
}

std::string keys(const Table& table) {
    std::string parts, list;
    for (const Key& key : table.keys) {
        const std::string name = lower(key.name) + "Parts";
        const auto yes = [](bool flag) { return flag ? "true, " : "false, "; };
        parts += "constexpr KeyPart " + name + "[] = {";
        for (const Key::Part& part : key.parts)
            parts += "{" + std::to_string(columnOf(table, part.field)) + (part.descending ? ", true}, " : "}, ");
        parts += "};\n";
        list += "    {" + quote(upper(key.name)) + ", " + name + ", " + yes(key.unique) + yes(key.primary) +
                yes(key.full) + quote(key.caption) + "},\n";
    }
    return list.empty() ? "" : parts + "constexpr Key keys[] = {\n" + list + "};\n";
}

std::string rules(const Table& table) {
    std::string links, list;
    for (std::size_t i = 0; i < table.rules.size(); ++i) {
        const Rule& rule = table.rules[i];
        const std::string name = "links" + std::to_string(i);
        links += "constexpr Rule::Link " + name + "[] = {";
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
    const std::string type = table.name;
    std::string out =
        "// Made from " + table.file + "\n#include \"data/tables/" + lower(type) + ".h\"\n\n#include <cstddef>\n\n";
    out += "#pragma GCC diagnostic ignored \"-Winvalid-offsetof\"\n#define AT(field) offsetof(" + type + ", field)\n\n";
    out += "namespace {\nusing namespace qv;\n" + checks(table) + columns(table) + keys(table) + rules(table) +
           aliases(table);
    out += "std::unique_ptr<Record> make() { return std::make_unique<" + type + ">(); }\n}  // namespace\n\n";
    out += "namespace tables {\nextern const Table " + lower(type) + ";\nconstinit const Table " + lower(type) +
           " = {" + quote(type) + ", " + quote(table.prefix) + ", " + quote(table.stored) + ", Place::" + table.place +
           ", columns, " + (table.keys.empty() ? "{}" : "keys") + ", " + (table.rules.empty() ? "{}" : "rules") +
           ", make, " + (table.aliases.empty() ? "{}" : "aliases") + "};\n}  // namespace tables\n\n";
    const std::string of = type + "::";
    out += of + type + "() : Record(tables::" + lower(type) + ") {}\n";
    out += of + type + "(const char* prefix) : " + type + "() { prefix_ = prefix; }\n";
    out += of + type + "(const " + type + "&) = default;\n";
    out += type + "& " + of + "operator=(const " + type + "&) = default;\n";
    out += of + "~" + type + "() = default;\n";
    return out + "const Table& " + of + "description() { return tables::" + lower(type) + "; }\n";
}

/** All that decides how the tables are stored; captions and checks do not. */
std::string fingerprint(const Schema& schema) {
    std::string all;
    const auto add = [&all](const std::string& part) { all += part + "|"; };
    for (const auto& table : schema.tables) {
        if (table->place == "work") continue;
        add(table->stored);
        for (const Field& field : table->fields) {
            add(field.name + " " + field.type + " " + std::to_string(field.width) + " " + std::to_string(field.places));
            add(std::to_string(field.counted + 2 * field.now + 4 * field.ours) + field.initial.value_or(""));
        }
        for (const Key& key : table->keys) {
            add(key.name + std::to_string(key.unique + 2 * key.full));
            for (const Key::Part& part : key.parts) add((part.descending ? "-" : "") + part.field);
        }
    }
    std::uint64_t hash = 0xcbf29ce484222325;  // FNV-1a
    for (const unsigned char c : all) hash = (hash ^ c) * 0x100000001b3;
    std::ostringstream hex;
    hex << std::hex << std::setw(16) << std::setfill('0') << hash;
    return hex.str();
}

std::string registration(const Schema& schema) {
    std::string names, list;
    for (const auto& table : schema.tables) {
        names += "extern const qv::Table " + lower(table->name) + ";\n";
        list += "    &tables::" + lower(table->name) + ",\n";
    }
    return "#include \"data/tables/register.h\"\n\n#include \"runtime/store/table.h\"\n\nnamespace tables {\n" + names +
           "}\n\nnamespace {\nconst qv::Table* const all[] = {\n" + list +
           "};\n[[maybe_unused]] const bool added = (qv::addTables(all), true);\n}  // namespace\n\nconst char* "
           "tablesFingerprint() { return \"" +
           fingerprint(schema) + "\"; }\n";
}

}  // namespace

std::vector<Source> sources(const Schema& schema) {
    std::vector<Source> all;
    for (const auto& table : schema.tables) {
        all.push_back({lower(table->name) + ".h", header(*table)});
        all.push_back({lower(table->name) + ".cpp", source(*table)});
    }
    all.push_back(
        {"register.h",
         "#pragma once\n\n/** Changes with every stored table, column and key: what a database is compared with. "
         "*/\nconst char* tablesFingerprint();\n"});
    all.push_back({"register.cpp", registration(schema)});
    return all;
}

}  // namespace schema
