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
        const std::size_t sign = both.find('=');
        return {both.substr(0, sign), sign == both.npos ? "" : both.substr(sign + 1)};
    }
    [[noreturn]] void refuse() const { throw std::logic_error("launchers.txt: " + std::string(whole_)); }

  private:
    std::string_view whole_, rest_;
};

FieldSets fieldSets(std::string_view text) {
    FieldSets sets;
    for (std::string_view words; nextLine(text, words);) {
        Line line(words);
        if (line.word() != "fields") continue;
        std::vector<std::string>& fields = sets[line.word()];
        while (line.more()) fields.push_back(line.word());
    }
    return sets;
}

ReportType reportIn(Line& line) {
    ReportType row;
    row.type = line.word();
    while (line.more()) {
        const auto [name, value] = line.setting();
        if (name == "sql")
            row.sql = true;
        else if (name == "fit")
            row.fit = true;
        else if (name == "asks")
            row.asks = true;
        else if (name == "side")
            row.side = std::stoi(value);
        else if (name == "sample")
            row.sample = value;
        else if (name == "key")
            row.key = value;
        else if (name == "choice")
            row.choiceName = value;
        else if (name == "supplier")
            row.sampleSide = 0;
        else
            line.refuse();
    }
    return row;
}

TableOf tableIn(Line& line, const std::string& use, const FieldSets& sets) {
    static const std::map<std::string, TableOf::Use> uses{{"rows", TableOf::rows},
                                                          {"work", TableOf::work},
                                                          {"join", TableOf::join},
                                                          {"beside", TableOf::beside},
                                                          {"one", TableOf::one}};
    TableOf told;
    told.table = qv::findTable(line.word());
    told.prefix = line.word();
    const std::string fields = line.word();
    if (!uses.contains(use) || !told.table || !sets.contains(fields)) line.refuse();
    told.use = uses.at(use);
    told.listed = sets.at(fields);
    told.caption = line.word();
    while (line.more()) {
        const auto [field, from] = line.setting();
        if (told.table->column(field) < 0) line.refuse();
        told.links.push_back({field, from});
    }
    return told;
}

const qv::Table& scratchIn(Line& line) {
    const qv::Table* const table = qv::findTable(line.word());
    if (!table) line.refuse();
    return *table;
}

std::string numbered(std::string text, int number) {
    if (const std::size_t at = text.find('#'); at != text.npos) text.replace(at, 1, std::to_string(number));
    return text;
}

void addValues(Line& line, std::vector<ValueOf>& values) {
    ValueOf told;
    told.name = line.word();
    told.kind = line.word();
    if (!line.captionFollows()) told.kind += " " + line.word();
    told.caption = line.word();
    int times = 1;
    while (line.more()) {
        const auto [name, value] = line.setting();
        if (name.starts_with('@'))
            told.picture = name;
        else if (name == "from")
            told.source = value;
        else if (name == "field")
            told.field = value;
        else if (name == "times")
            times = std::stoi(value);
        else
            line.refuse();
    }
    for (int number = 1; number <= times; ++number) {
        ValueOf& one = values.emplace_back(told);
        one.name = numbered(told.name, number);
        if (times > 1) one.caption = numbered(told.caption, number);
    }
}

}  // namespace

std::string ReportType::among(const std::vector<std::string>& documents) const {
    std::string condition;
    for (const std::string& control : documents)
        condition +=
            (condition.empty() ? "" : " or ") + tables.front().prefix + ":CONTROL = " + print::constantOf(control);
    return condition;
}

std::vector<ReportType> readRows(std::string_view text) {
    const FieldSets sets = fieldSets(text);
    std::vector<ReportType> rows;
    for (std::string_view words; nextLine(text, words);) {
        Line line(words);
        const std::string first = line.word();
        if (first == "fields") continue;
        if (first == "report")
            rows.push_back(reportIn(line));
        else if (rows.empty())
            line.refuse();
        else if (first == "value")
            addValues(line, rows.back().values);
        else if (first == "function")
            rows.back().functions.push_back({line.word(), line.word()});
        else if (first == "where")
            rows.back().conditions.push_back(line.word());
        else if (first == "columns")
            while (line.more()) rows.back().columns.push_back(line.word());
        else if (first == "shows")
            rows.back().firstFilter = line.word();
        else if (first == "scratch")
            rows.back().scratch.push_back(&scratchIn(line));
        else
            rows.back().tables.push_back(tableIn(line, first, sets));
    }
    return rows;
}

const ReportType* rowOf(std::string_view type) {
    static const std::vector<ReportType> all = readRows(host::resource("launchers"));
    const auto found = std::ranges::find_if(all, [&](const ReportType& row) { return qv::sameText(row.type, type); });
    return found == all.end() ? nullptr : &*found;
}

}  // namespace shop::reports
