/*
 * Turns the lines that a user puts together into one condition of a view, and keeps such queries
 * in a settings file. Query::apply asks condition for each line; that splits what was typed, binds
 * every value under a name of its own and fills the names into the pattern of the comparison. A
 * query counts as complete when its last line has a connection with DONE, and add, erase and end
 * move that mark along. SavedQueries writes each query as a section of its own, beside an index
 * section that lists the names.
 */
#include "runtime/query/query.h"

#include <algorithm>

#include "runtime/host/ini.h"
#include "runtime/values/picture.h"

namespace qv {
namespace {

/** {c} is the column, {1} and {2} are values, {n} is a list of them, {t} a text that goes into a pattern. */
constexpr struct {
    // The placeholders also steer the code: {2} makes valuesOf split a range and {n} a list, while
    // {t} makes condition bind the value as text even for a number column.
    const char *name, *condition;
} known[] = {{"Equal", "{c}={1}"},
             {"Not Equal", "{c}<>{1}"},
             {"Greater Than", "{c}>{1}"},
             {"Not Greater Than", "{c}<={1}"},
             {"Less Than", "{c}<{1}"},
             {"Not Less Than", "{c}>={1}"},
             {"Greater or Equal", "{c}>={1}"},
             {"Not Greater or Equal", "{c}<{1}"},
             {"Less or Equal", "{c}<={1}"},
             {"Not Less or Equal", "{c}>{1}"},
             {"Begins With", "MATCH({c},{t}&'*')"},
             {"Not Begins With", "NOT MATCH({c},{t}&'*')"},
             {"Ends With", "MATCH({c},'*'&{t})"},
             {"Not Ends With", "NOT MATCH({c},'*'&{t})"},
             {"Contains", "MATCH({c},'*'&{t}&'*')"},
             {"Not Contains", "NOT MATCH({c},'*'&{t}&'*')"},
             {"Between", "({c}>={1} AND {c}<={2})"},
             {"Not Between", "({c}<{1} OR {c}>{2})"},
             {"IN", "INLIST({c},{n})<>0"},
             {"Not IN", "INLIST({c},{n})=0"},
             {"Is Null", "NULL({c})=1"},
             {"Not Null", "NULL({c})=0"}};

// Signs in a row give no empty parts: "ana, (Carla)" split at "(),' " gives "ana" and "Carla". A
// text of signs alone gives none, and understands then turns the line down.
std::vector<std::string> parted(std::string_view text, std::string_view signs) {
    std::vector<std::string> parts;
    for (std::size_t from = 0; from <= text.size();) {
        const std::size_t to = std::min(text.find_first_of(signs, from), text.size());
        if (to > from) parts.emplace_back(text.substr(from, to - from));
        from = to + 1;
    }
    return parts;
}

std::string trimmed(std::string_view text) {
    const std::size_t from = text.find_first_not_of(' ');
    return from == text.npos ? "" : std::string(clip(text.substr(from)));
}

/** Splits a range such as "1, 5" or "1 AND 5". Anything else gives no values. */
std::vector<std::string> range(const std::string& text) {
    std::size_t at = text.find(','), width = 1;
    if (at == text.npos) {
        // The place found in the upper-case copy is used in the original text, so upper must keep
        // the length. In "5 and 20" it is 1, and 1 + 5 leads to "20".
        at = upper(text).find(" AND ");
        width = 5;
    }
    if (at == text.npos) return {};
    return {trimmed(text.substr(0, at)), trimmed(text.substr(at + width))};
}

void replace(std::string& text, std::string_view what, const std::string& by) {
    // The search goes on behind the inserted text, so a replacement that holds the placeholder
    // itself cannot loop.
    for (std::size_t at = 0; (at = text.find(what, at)) != text.npos; at += by.size())
        text.replace(at, what.size(), by);
}

/** The condition of a comparison with its placeholders. It is empty for an unknown comparison. */
std::string patternOf(const QueryLine& line) {
    const auto found = std::ranges::find_if(known, [&](auto& one) { return line.comparison == one.name; });
    return found == std::end(known) ? "" : found->condition;
}

/** What was typed, as the values that the comparison takes. */
std::vector<std::string> valuesOf(const QueryLine& line) {
    const std::string pattern = patternOf(line), typed(clip(line.value.str()));
    if (pattern.find("{2}") != pattern.npos) return range(typed);
    if (pattern.find("{n}") != pattern.npos) return parted(typed, "(),' ");
    // An empty value still counts as one value, which lets "Is Null" pass although nothing was
    // typed.
    return {typed};
}

bool isText(Kind kind) { return kind == Kind::text || kind == Kind::memo; }

bool ends(const QueryLine& line) { return line.connection.str().find("DONE") != std::string::npos; }
// Opens an ended line for a successor and keeps its bracket: "...) DONE" becomes "...) AND". A
// line that does not end keeps its connection, such as "OR (...".
void goOn(QueryLine& line) {
    if (ends(line)) line.connection = line.connection == "DONE" ? "AND" : "...) AND";
}

}  // namespace

Query& Query::column(std::string_view heading, std::string_view field, Variable like, std::string_view picture) {
    columns_.push_back({std::string(heading), std::string(field), like.kind,
                        Picture(picture.empty() ? like.picture() : std::string(picture))});
    return *this;
}

std::vector<std::string> Query::columns() const {
    std::vector<std::string> names;
    for (const Column& column : columns_) names.push_back(column.name);
    return names;
}

const std::vector<std::string>& Query::comparisons() {
    static const std::vector<std::string> names = [] {
        std::vector<std::string> all;
        for (const auto& one : known) all.emplace_back(one.name);
        return all;
    }();
    return names;
}

const std::vector<std::string>& Query::connections() {
    static const std::vector<std::string> names = {"AND",     "AND (...", "...) AND", "OR",
                                                   "OR (...", "...) OR",  "DONE",     "...) DONE"};
    return names;
}

// Upper and lower case and trailing blanks make no difference. The pointer leads into columns_, so
// it must not be kept across a call of column.
const Query::Column* Query::find(const TextField& name) const {
    const auto found =
        std::ranges::find_if(columns_, [&](const Column& c) { return upper(c.name) == upper(clip(name.str())); });
    return found == columns_.end() ? nullptr : &*found;
}

bool Query::complete() const { return !lines.empty() && ends(lines.back()); }

/** Stores a typed value and answers the name under which the view reads it. */
std::string Query::bind(const Column& column, std::string_view typed, View& view, bool asText) {
    // Both stores only grow, so their joint size gives a fresh number: after two texts and one
    // number comes VALOR4.
    const std::string bound = "VALOR" + std::to_string(texts_.size() + numbers_.size() + 1);
    if (asText || isText(column.kind)) {
        // Adding at the end of a deque leaves its elements where they are. In a vector, a later
        // value could move the ones that the view already points to.
        view.name(bound, texts_.emplace_back(typed));
        return bound;
    }
    Value value;
    // The result of read is not needed here: understands has tried the same text before. It skips
    // that for the NULL patterns, but these have no place for the bound name.
    column.picture.read(typed, value);
    const Variable number = numbers_.emplace_back();
    number.write(value);
    view.name(bound, number);
    return bound;
}

// A line passes when its column and comparison are known and the typed text splits into values.
// Numbers and dates must also be readable with the column's picture, so "ayer" fails for a date.
// Text columns, the {t} patterns and the NULL patterns take whatever was typed.
bool Query::understands(const QueryLine& line) const {
    const Column* column = find(line.column);
    const std::string pattern = patternOf(line);
    const std::vector<std::string> values = valuesOf(line);
    if (!column || pattern.empty() || values.empty()) return false;
    if (isText(column->kind) || pattern.find("{t}") != pattern.npos || pattern.starts_with("NULL")) return true;
    Value read;
    return std::ranges::all_of(values, [&](const std::string& typed) { return column->picture.read(typed, read); });
}

// For "Between" with "1, 5" on EDAD, the first line of a new query, this gives "(EDAD>=VALOR1 AND
// EDAD<=VALOR2)". The values themselves never enter the text, so quotes or operators typed by the
// user stay data.
std::string Query::condition(const QueryLine& line, View& view) {
    if (!understands(line)) return {};
    const Column& column = *find(line.column);
    std::string text = patternOf(line), list;
    const bool asText = text.find("{t}") != text.npos;
    std::vector<std::string> names;
    for (const std::string& typed : valuesOf(line)) {
        names.push_back(bind(column, typed, view, asText));
        list += (list.empty() ? "" : ",") + names.back();
    }
    // There is a first name because understands turns down a line without values. A range has
    // exactly two, so the last name below is its upper end.
    for (const char* first : {"{1}", "{t}"}) replace(text, first, names.front());
    replace(text, "{2}", names.back());
    replace(text, "{n}", list);
    replace(text, "{c}", column.field);
    return text;
}

bool Query::apply(View& view, const std::string& slot) {
    // An incomplete query leaves the view as it was and binds nothing.
    if (!complete()) return false;
    std::string text;
    int open = 0;
    for (const QueryLine& line : lines) {
        const std::string one = condition(line, view), connection = line.connection.str();
        // A line that cannot be understood becomes a condition that is true, so the connections
        // and brackets around it still fit together.
        text += one.empty() ? "1=1" : one;
        // A closing bracket that nothing opened is dropped. This comes before the check for the
        // end, because "...) DONE" has to close its bracket first.
        if (connection.starts_with("...)") && open) {
            text += ")";
            --open;
        }
        if (ends(line)) break;
        text += connection.find("OR") != connection.npos ? " OR " : " AND ";
        if (connection.ends_with("(...")) {
            text += "(";
            ++open;
        }
    }
    // Brackets still open are closed here. "OR (...", "AND" and "...) DONE" on three lines give
    // the form a OR (b AND c).
    view.where(slot, text + std::string(static_cast<std::size_t>(open), ')'));
    return true;
}

// The new line keeps its own connection; with the default DONE the query is complete again.
void Query::add(QueryLine line) {
    if (!lines.empty()) goOn(lines.back());
    lines.push_back(std::move(line));
}

// The position must exist. When the last line loses its DONE, the query stays incomplete until
// more lines follow or end is called.
void Query::change(std::size_t at, QueryLine line) {
    lines[at] = std::move(line);
    if (ends(lines[at])) lines.resize(at + 1);  // what followed it is no longer asked
}

void Query::erase(std::size_t at) {
    const QueryLine gone = lines[at];
    lines.erase(lines.begin() + static_cast<std::ptrdiff_t>(at));
    // The line before inherits the whole connection, so the bracket in "...) DONE" is not lost
    // with the erased line. Other connections go with their line, and apply evens out the
    // brackets.
    if (ends(gone) && !lines.empty()) lines.back().connection = gone.connection;
}

void Query::end() {
    if (lines.empty() || complete()) return;
    // A closing bracket is kept, so "...) AND" becomes "...) DONE". An opening one has nothing
    // left to enclose: "AND (..." becomes "DONE".
    lines.back().connection = lines.back().connection.str().find(')') == std::string::npos ? "DONE" : "...) DONE";
}

bool Query::add(std::string_view column, std::string_view value) {
    std::string heading(column);
    // A heading can carry a sort mark: "Nombre[+]" has to become "Nombre" before find can match
    // it.
    for (const char* sorted : {"[+]", "[-]"}) replace(heading, sorted, "");
    QueryLine line;
    line.column = trimmed(heading);
    if (!find(line.column)) return false;
    line.comparison = "Equal";
    line.value = value;
    add(std::move(line));
    return true;
}

// Saved ones. Each line is one key, its parts joined by ","; a part that holds a comma stands in brackets.

namespace {

std::string written(const QueryLine& line) {
    std::string text;
    for (const TextField* part :
         {static_cast<const TextField*>(&line.column), static_cast<const TextField*>(&line.comparison),
          static_cast<const TextField*>(&line.value), static_cast<const TextField*>(&line.connection)}) {
        const std::string plain(clip(part->str()));
        if (part != &line.column) text += ',';
        // A part that starts with a bracket is wrapped as well, or read would take that bracket
        // for a wrapper: "[A] b" is written as "[[A] b]".
        text += plain.find(',') == plain.npos && !plain.starts_with('[') ? plain : "[" + plain + "]";
    }
    return text;
}

// Reverses written. A bracket opens a part only as its first character, and closes it only before
// a comma or at the end. In "[[A] b]" the inner pair is therefore plain text, and the result is
// "[A] b".
QueryLine read(const std::string& text) {
    std::vector<std::string> parts(1);
    bool inside = false;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const char letter = text[i];
        if (letter == '[' && parts.back().empty() && !inside)
            inside = true;
        else if (letter == ']' && inside && (i + 1 == text.size() || text[i + 1] == ','))
            inside = false;
        else if (letter == ',' && !inside)
            parts.emplace_back();
        else
            parts.back() += letter;
    }
    // Parts missing from the entry come out empty, and those after the fourth are dropped.
    parts.resize(4);
    QueryLine line;
    line.column = parts[0];
    line.comparison = parts[1];
    line.value = parts[2];
    line.connection = parts[3];
    return line;
}

std::string entry(int number) { return "ENTRY_" + std::to_string(number); }

}  // namespace

// For "App" and "Win" the index is "App_Win_QUERIES" and the query Q1 lies in "App_Win_Q1". index_
// is built from prefix_, so prefix_ must stay declared before it.
SavedQueries::SavedQueries(host::Ini& file, std::string_view program, std::string_view window)
    : file_(file), prefix_(std::string(program) + "_" + std::string(window) + "_"), index_(prefix_ + "QUERIES") {}

std::vector<std::string> SavedQueries::names() const {
    std::vector<std::string> all;
    // An erased query leaves a blank entry, which is skipped here.
    for (int i = 1; i <= file_.number(index_, "ENTRIES"); ++i)
        if (const std::string name = file_.get(index_, entry(i)); !name.empty()) all.push_back(name);
    return all;
}

bool SavedQueries::load(const std::string& name, Query& query) const {
    const int count = file_.number(section(name), "Entries");
    // No entries means that there is no such query; the one passed in is then left untouched.
    if (!count) return false;
    query.lines.clear();
    query.name = name;
    for (int i = 1; i <= count; ++i) query.lines.push_back(read(file_.get(section(name), entry(i))));
    return true;
}

bool SavedQueries::save(const std::string& name, const Query& query) {
    if (!query.complete() || name.empty()) return false;
    const std::vector<std::string> there = names();
    if (std::ranges::find(there, name) == there.end()) {
        // The count includes blank entries, so a new name never lands on a number in use: after Q1
        // is erased, Q2 becomes ENTRY_2.
        const int count = file_.number(index_, "ENTRIES") + 1;
        file_.set(index_, "ENTRIES", count);
        file_.set(index_, entry(count), name);
    }
    // Clears the old section first, or a shorter query would leave surplus entries of the longer
    // one behind.
    file_.remove(section(name));
    file_.set(section(name), "Entries", static_cast<int>(query.lines.size()));
    for (int i = 1; const QueryLine& line : query.lines) file_.set(section(name), entry(i++), written(line));
    return file_.save();
}

bool SavedQueries::erase(const std::string& name) {
    // The entry is blanked and the count stays, so the other names keep their numbers.
    for (int i = 1; i <= file_.number(index_, "ENTRIES"); ++i)
        if (file_.get(index_, entry(i)) == name) file_.set(index_, entry(i), "");
    file_.remove(section(name));
    return file_.save();
}

}  // namespace qv
