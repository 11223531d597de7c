#pragma once
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <typeinfo>
#include <vector>

#include "data/database/work_tables.h"
#include "reports/report_types.h"
#include "reports/reports.h"

namespace shop::reports {

/** What a type of report does before its rows and on each of them. */
struct RowHook {
    virtual ~RowHook() = default;
    virtual void begin() {}
    virtual void row() {}

    using Fields = std::vector<qv::Variable>;
    /** The fields of the rows that it reads. While one hook of a run names none, the query reads all columns. */
    std::optional<Fields> reads;
};

/** Both days are included. */
struct DateRange {
    qv::Date from, to;
};

/** One run of a report: its records and variables belong to it alone. */
class ReportRun {
  public:
    ReportRun(const ReportType& type, PrintRequest request);
    ~ReportRun();

    const ReportType& type;
    PrintRequest request;
    bool dated = false;  // a window of this run asked for its dates, or the caller told them

    /** The run only serves the designer: it changes nothing that is stored. */
    bool designs() const { return request.action == print::Request::design; }
    /** The days of the run; the processing period where none were asked. An empty last day is no limit. */
    DateRange dates();
    void setDates(DateRange days);

    /** The run's record with this prefix, cast to its record type. */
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
    /**
     * The name by which formats read what windows leave under a shared variable. A type that has none for it gets one,
     * with this caption.
     */
    std::string readable(std::string_view source, std::string_view kind, const std::string& caption);
    /** Keeps this variable's present value as the starting value of later runs. Nothing else outlasts a run. */
    void keep(std::string_view source);
    /** Fills the variables that describe the document from its header, unless the caller has set them. */
    void take(const CpdocuML& document) const;

    /** Adds a hook. Each row goes through them in the order in which they were added. */
    template <class Hook, class... More>
    void add(More&&... more) {
        addHook(std::make_unique<Hook>(*this, std::forward<More>(more)...));
    }
    /** Fills a work table after the questions of the format, and for the designer's paper. */
    void fill(std::function<void()> filling);
    /** Has the query read these fields, whether the format names them or not. */
    void need(const RowHook::Fields& fields);
    /** What the windows of this run hand to its filling: one of each type, made when it is first asked for. */
    template <class Answers>
    Answers& answers() {
        std::shared_ptr<void>& kept = answers_[typeid(Answers).name()];
        if (!kept) kept = std::make_shared<Answers>();
        return *static_cast<Answers*>(kept.get());
    }

  private:
    struct Own {
        std::string name, source, text;
        alignas(16) std::byte number[16]{};
        qv::Variable variable;
        std::string_view field;  // of the document
    };
    Own& own(std::string name, std::string_view source, std::string_view kind);
    void offer(const ValueOf& variable);
    void addTable(const TableOf& table);
    void openWorkTable(const qv::Table& table);
    void rows(qv::Record& main, const std::string& caption);
    void documents();
    void begin();
    void addHook(std::unique_ptr<RowHook> hook);

    std::deque<WorkTables> workTables_;
    std::map<std::string, std::shared_ptr<void>> answers_;
    RowHook::Fields needed_;
    std::vector<std::unique_ptr<qv::Record>> records_;
    std::deque<Own> own_;
    std::vector<std::unique_ptr<RowHook>> hooks_;

  public:
    print::Report report;  // goes first: it reads all of the above
};

}  // namespace shop::reports
