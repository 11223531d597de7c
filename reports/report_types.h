#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "runtime/print/report.h"

namespace shop::reports {

// The lines of launchers.txt, which tells what their words mean.

struct TableOf {
    enum Use { rows, work, join, beside, one } use = rows;
    const qv::Table* table = nullptr;
    std::string prefix, caption;
    std::vector<print::Report::Link> links;
    std::vector<std::string> listed;  // its fields in the designer
};

struct ValueOf {
    std::string name;
    std::string kind;  // "text 19", "dec 17.2", "date"
    std::string caption, picture;
    std::string source;  // shared variable that it begins with
    std::string field;   // of the document that is printed, in place of that
};

struct FunctionOf {
    std::string name;
    std::string caption = {};  // empty: its usual one
};

/** What a type of report reads and offers. */
struct ReportType {
    std::string type;
    std::vector<TableOf> tables;
    std::vector<ValueOf> values;
    std::vector<FunctionOf> functions;
    std::vector<const qv::Table*> scratch;  // further tables of a run, which no format names
    std::vector<std::string> conditions;    // for its rows
    std::vector<std::string> columns;       // of a new report
    std::string firstFilter;                // of a new report
    std::string key, choiceName;
    bool sql = false, fit = false, asks = false;
    std::optional<int> side;
    std::string sample;  // a kind of document
    int sampleSide = 1;

    /** The condition for the rows of these documents. */
    std::string among(const std::vector<std::string>& documents) const;
};

/** Parses the description of the report types. Throws std::logic_error that quotes a malformed line. */
std::vector<ReportType> readRows(std::string_view text);
/** Finds a type of report by its name, or returns null. */
const ReportType* rowOf(std::string_view type);

}  // namespace shop::reports
