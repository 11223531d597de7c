/*
 * Turns the text resource that describes the reports into ReportType values and finds them again
 * by name or place. parseReportTypes() goes over the text twice: fieldSets() first gathers the
 * named field lists, then each other line either opens a type or heading or adds to the type
 * opened last. Line hands out the words of one line and throws std::logic_error when a word is
 * missing or refused. reportTypes() parses once, sorts by place and keeps the result, so the
 * pointers that reportType() returns stay valid.
 */
#include "reports/report_types.h"

#include <algorithm>
#include <map>
#include <stdexcept>

#include "data/tokenizer.h"
#include "runtime/host/resource.h"
#include "runtime/values/sortkey.h"

namespace shop::reports {

namespace {

using FieldSets = std::map<std::string, std::vector<std::string>>;

/** A line, taken word by word. */
class Line {
  public:
    // Both members are views, so the text must outlive the Line. rest_ shrinks as words are taken,
    // while whole_ stays complete for the error message.
    explicit Line(std::string_view text) : whole_(text), rest_(text.substr(text.find_first_not_of(' '))) {}

    bool more() const { return !rest_.empty(); }
    bool captionFollows() const { return rest_.starts_with('"'); }
    std::string word() {
        if (!more()) refuse();
        bool quoted = false;
        return nextWord(rest_, quoted);
    }
    /** Splits "from=GLO:FECHA" into name and value. A word alone has no value. */
    std::pair<std::string, std::string> setting() {
        const std::string both = word();
        // Only the first "=" splits: "a=b=c" gives "a" and "b=c", and "menu" gives "menu" with an
        // empty value.
        const std::size_t sign = both.find('=');
        return {both.substr(0, sign), sign == both.npos ? "" : both.substr(sign + 1)};
    }
    [[noreturn]] void refuse(const std::string& why = "a word too few or unknown") const {
        throw std::logic_error("report_types.txt: " + why + ": " + std::string(whole_));
    }

  private:
    std::string_view whole_, rest_;
};

FieldSets fieldSets(std::string_view text) {
    FieldSets sets;
    for (std::string_view words; nextLine(text, words);) {
        Line line(words);
        if (line.word() != "fields") continue;
        // A set name that occurs again adds to the fields gathered before.
        std::vector<std::string>& fields = sets[line.word()];
        while (line.more()) fields.push_back(line.word());
    }
    return sets;
}

/** Reads the line of a type, or of a heading, which has no name. */
ReportType reportIn(Line& line, bool heading) {
    ReportType type;
    if (!heading) type.name = line.word();
    while (line.more()) {
        // The opening quote tells the folder text from a setting, so it must be looked at before
        // word() takes it.
        if (line.captionFollows()) {
            type.folder = line.word();
            continue;
        }
        const auto [name, value] = line.setting();
        if (name == "place")
            type.place = std::stoi(value);
        else if (name == "menu")
            type.inMenu = true;
        else if (name == "sql")
            type.sql = true;
        else if (name == "fit")
            type.fit = true;
        else if (name == "asks")
            type.asks = true;
        else if (name == "side")
            type.side = std::stoi(value);
        else if (name == "sample")
            type.sample = value;
        else if (name == "key")
            type.key = value;
        else if (name == "choice")
            type.choiceName = value;
        else if (name == "supplier")
            type.sampleSide = 0;
        else
            line.refuse();
    }
    return type;
}

const qv::Table& describedBy(Line& line) {
    const std::string name = line.word();
    const qv::Table* const table = qv::findTable(name);
    if (!table) line.refuse("there is no table " + name);
    return *table;
}

TableOf tableIn(Line& line, const std::string& use, const FieldSets& sets) {
    static const std::map<std::string, TableOf::Use> uses{{"rows", TableOf::rows},
                                                          {"work", TableOf::work},
                                                          {"join", TableOf::join},
                                                          {"beside", TableOf::beside},
                                                          {"one", TableOf::one}};
    // parseReportTypes() sends every first word that it does not know itself here, so this is
    // where a misspelt line is refused.
    if (!uses.contains(use)) line.refuse();
    TableOf table;
    table.use = uses.at(use);
    table.description = &describedBy(line);
    table.prefix = line.word();
    const std::string fields = line.word();
    // "all" leaves `listed` empty; another word must name a set that fieldSets() found.
    if (fields != "all") {
        if (!sets.contains(fields)) line.refuse("there are no fields " + fields);
        table.listed = sets.at(fields);
    }
    table.caption = line.word();
    while (line.more()) {
        const auto [field, from] = line.setting();
        // The left side of a link must be a column of this table. The right side is stored as
        // written.
        if (table.description->column(field) < 0) line.refuse("there is no field " + field);
        table.links.push_back({field, from});
    }
    return table;
}

// Replaces just the first "#": "PRECIO#" with 3 becomes "PRECIO3". Text without one comes back
// unchanged.
std::string numbered(std::string text, int number) {
    if (const std::size_t at = text.find('#'); at != text.npos) text.replace(at, 1, std::to_string(number));
    return text;
}

void addValues(Line& line, std::vector<ValueOf>& values) {
    ValueOf variable;
    variable.name = line.word();
    variable.kind = line.word();
    // A kind has one word or two, and the quote of the caption tells which: after "date" the
    // caption follows at once, while "dec" still takes "17.2" and becomes "dec 17.2". A caption
    // after a one-word kind must therefore be quoted.
    if (!line.captionFollows()) variable.kind += " " + line.word();
    variable.caption = line.word();
    int times = 1;
    while (line.more()) {
        const auto [name, value] = line.setting();
        if (name.starts_with('@'))
            variable.picture = name;
        else if (name == "from")
            variable.source = value;
        else if (name == "field")
            variable.field = value;
        else if (name == "times")
            times = std::stoi(value);
        else
            line.refuse();
    }
    // With "times=3" the name "PRECIO#" yields PRECIO1, PRECIO2 and PRECIO3. Without it a "#" in
    // the name still becomes 1, but the caption stays as written.
    for (int number = 1; number <= times; ++number) {
        ValueOf& one = values.emplace_back(variable);
        one.name = numbered(variable.name, number);
        if (times > 1) one.caption = numbered(variable.caption, number);
    }
}

}  // namespace

// An empty list gives an empty condition. Otherwise the type needs a table, because the prefix of
// its first one qualifies CONTROL.
std::string ReportType::among(const std::vector<std::string>& documents) const {
    std::string condition;
    for (const std::string& control : documents)
        condition +=
            (condition.empty() ? "" : " or ") + tables.front().prefix + ":CONTROL = " + print::constantOf(control);
    return condition;
}

std::vector<ReportType> parseReportTypes(std::string_view text) {
    // The sets are complete before a table line is read, so a table may name one that stands
    // further down.
    const FieldSets sets = fieldSets(text);
    std::vector<ReportType> types;
    for (std::string_view words; nextLine(text, words);) {
        Line line(words);
        const std::string first = line.word();
        if (first == "fields") continue;
        if (first == "report" || first == "heading") {
            types.push_back(reportIn(line, first == "heading"));
            continue;
        }
        // Detail lines belong to the type opened last; before the first type or under a heading
        // they have no owner.
        if (types.empty() || types.back().isHeading()) line.refuse();
        ReportType& type = types.back();
        // Braces evaluate from left to right, so a function line gives its name first and its
        // caption second.
        if (first == "value")
            addValues(line, type.values);
        else if (first == "function")
            type.functions.push_back({line.word(), line.word()});
        else if (first == "where")
            type.conditions.push_back(line.word());
        else if (first == "columns")
            while (line.more()) type.columns.push_back(line.word());
        else if (first == "shows")
            type.firstFilter = line.word();
        else if (first == "scratch")
            type.scratch.push_back(&describedBy(line));
        else
            type.tables.push_back(tableIn(line, first, sets));
    }
    return types;
}

const std::vector<ReportType>& reportTypes() {
    // Parsed on the first call only. If parsing throws, the static stays unset and the next call
    // tries again.
    static const std::vector<ReportType> all = [] {
        std::vector<ReportType> types = parseReportTypes(host::resource("report_types"));
        std::ranges::sort(types, {}, &ReportType::place);
        return types;
    }();
    return all;
}

const ReportType* reportType(std::string_view name) {
    // Headings are skipped because their name is empty and an empty search would match them.
    const auto found = std::ranges::find_if(
        reportTypes(), [&](const ReportType& type) { return !type.isHeading() && qv::sameText(type.name, name); });
    return found == reportTypes().end() ? nullptr : &*found;
}

const ReportType* reportType(int place) {
    const auto found = std::ranges::find(reportTypes(), place, &ReportType::place);
    // Place 0 means that a type has none, so asking for it returns null instead of the first such
    // type. A heading can be the result here.
    return place && found != reportTypes().end() ? &*found : nullptr;
}

}  // namespace shop::reports
