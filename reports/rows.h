#pragma once
#include <span>
#include <string>
#include <string_view>
#include <vector>

class Launch;

/**
 * What a type of report reads and offers, as data: a new report is a row here, and where it works on its rows a function
 * in work.h. From these lines come the query, the names that formats use and the designer's tree of data.
 */
struct TableOf {
    const char* table;
    const char* prefix;
    const char* links;  // "CODIGO=CPT:CODIGO,…": joined by it. The first table has none, the company neither
    const char* caption;
    bool companion = false;  // not joined: read for each row by its link, or by the type's own work
};

struct ValueOf {
    std::string_view name;
    const char* kind;  // "text 19", "dec 17.2", "date"
    const char* picture;
    const char* caption;
    const char* source;  // shared variable that it begins with
    const char* field;   // of the document that is printed, in place of that
};

struct RowOf {
    const char* type;
    std::span<const TableOf> tables;
    const char* values;               // names, with blanks between them
    const char* functions;            // the same
    void (*work)(Launch&) = nullptr;  // null: the rows as they are
    const char* sample = "";          // it prints nothing but documents: the kind that stands in when none is named
    int side = 1;                     // of that kind

    /** The condition for the rows of these documents. */
    std::string among(const std::vector<std::string>& documents) const;
};

const RowOf* rowOf(std::string_view type);
const ValueOf* valueOf(std::string_view name);
