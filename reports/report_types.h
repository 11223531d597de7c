#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "runtime/print/report.h"

namespace shop::reports {

// The lines of report_types.txt, which tells what their words mean.

struct TableOf {
    enum Use { rows, work, join, beside, one } use = rows;
    const qv::Table* description = nullptr;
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

/** What a type of report reads and offers, and where its formats stand. */
struct ReportType {
    std::string name;     // as the head of a format tells it; empty: a heading in the tree of formats
    int place = 0;        // in that tree, from 1
    std::string folder;   // its text there
    bool inMenu = false;  // its formats are in the menu "Reportes", too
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

    bool isHeading() const { return name.empty(); }
    /** The condition for the rows of these documents. */
    std::string among(const std::vector<std::string>& documents) const;
};

/** Parses the description of the report types. Throws std::logic_error that quotes a malformed line. */
std::vector<ReportType> parseReportTypes(std::string_view text);
/** All types and headings, in the order of the tree of formats. */
const std::vector<ReportType>& reportTypes();
/** Finds a type of report by its name or by its place in the tree, or returns null. */
const ReportType* reportType(std::string_view name);
const ReportType* reportType(int place);

}  // namespace shop::reports
