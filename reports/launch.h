#pragma once
#include <deque>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "data/database/work_tables.h"
#include "reports/report_types.h"
#include "reports/reports.h"

namespace shop::reports {

/** What a type of report does before its rows and on each of them. */
struct RowWork {
    virtual ~RowWork() = default;
    virtual void begin() {}
    virtual void row() = 0;
};

/** One run of a report: its records and variables belong to it alone. */
class Launch {
  public:
    Launch(const ReportType& row, PrintRequest request);

    const ReportType& row;
    PrintRequest request;
    bool dated = false;  // a window of this run asked for its dates

    /** The record with this prefix, as the type that its row names. */
    template <class Record>
    Record& record(std::string_view prefix) {
        return static_cast<Record&>(*recordOf(prefix));
    }
    qv::Record* recordOf(std::string_view prefix);    // null when this report has no such table
    qv::Variable value(std::string_view name) const;  // empty when it has no such variable
    void set(std::string_view name, const qv::Value& value) const;
    /**
     * What windows of this run leave under the name of a shared variable: the run's own variable that begins with it, or
     * one that only its windows know, of this kind ("text 24").
     */
    qv::Variable shared(std::string_view source, std::string_view kind);
    /** Later runs begin with what this one holds under that name now. Nothing else outlasts a run. */
    void keep(std::string_view source);
    /** The variables that stand for the document: taken from it, unless the caller told them. */
    void take(const CpdocuML& document) const;

    /** Work on the rows, done in the order in which it is added. */
    template <class Work, class... More>
    void add(More&&... more) {
        addRowWork(std::make_unique<Work>(*this, std::forward<More>(more)...));
    }

  private:
    struct Own {
        std::string name, source, text;
        alignas(16) std::byte number[16]{};
        qv::Variable variable;
        std::string_view field;  // of the document
    };
    Own& own(std::string name, std::string_view source, std::string_view kind);
    void offer(const ValueOf& told);
    void table(const TableOf& told);
    void rows(qv::Record& main, const std::string& caption);
    void documents();
    void begin();
    void addRowWork(std::unique_ptr<RowWork> more);

    std::optional<WorkTables> workTable_;
    std::vector<std::unique_ptr<qv::Record>> records_;
    std::deque<Own> own_;
    std::vector<std::unique_ptr<RowWork>> work_;

  public:
    print::Report report;  // goes first: it reads all of the above
};

}  // namespace shop::reports
