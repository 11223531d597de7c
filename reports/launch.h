#pragma once
#include <deque>
#include <memory>
#include <string>
#include <vector>

#include "reports/reports.h"
#include "reports/rows.h"

/** A text as conditions write it: 'O''Higgins' */
std::string inQuotes(std::string_view text);

/** One run of a report: its records and variables belong to it alone. */
class Launch {
  public:
    Launch(const RowOf& row, PrintRequest request);

    const RowOf& row;
    PrintRequest request;

    /** The record with this prefix, as the type that its row names. */
    template <class Record>
    Record& record(std::string_view prefix) {
        return static_cast<Record&>(recordOf(prefix));
    }
    qv::Record& recordOf(std::string_view prefix);
    qv::Variable value(std::string_view name) const;  // empty when this report has no such variable
    void set(std::string_view name, const qv::Value& value) const;
    /**
     * What windows of this run leave under the name of a shared variable: the run's own variable that begins with it, or
     * one that only its windows know, of this kind ("text 24").
     */
    qv::Variable shared(std::string_view source, std::string_view kind);
    /** The variables that stand for the document: taken from it, unless the caller told them. */
    void take(const CpdocuML& document) const;

  private:
    struct Own {
        std::string name, text;
        alignas(16) std::byte number[16]{};
        qv::Variable variable;
        const ValueOf* told = nullptr;
        bool given = false;  // by the caller
    };
    void tables();
    void values();
    void add(std::string name, const ValueOf& told, const std::string& caption);
    void documents();
    void newest();

    std::vector<std::unique_ptr<qv::Record>> records_;
    std::deque<Own> own_;

  public:
    print::Report report;  // goes first: it reads all of the above
};
