#pragma once
#include <chrono>
#include <memory>
#include <string>
#include <vector>

#include "reports/report_run.h"

namespace ui {
class Wait;
}

namespace shop::reports {

/** The condition for the rows whose date field, such as "CPD:FECEMIS", lies in the range. */
std::string within(const std::string& field, DateRange days);

/** Rows on their way into a work table. They are written many at a time; call flush() after the last one. */
template <class Row>
class RowWriter {
  public:
    /** An empty row to fill in. It is valid until the next call. */
    Row& add() {
        if (rows_.size() == batch) flush();
        return rows_.emplace_back();
    }
    void flush() {
        std::vector<const qv::Record*> records;
        for (const Row& row : rows_) records.push_back(&row);
        if (!records.empty()) qv::insert(records);
        rows_.clear();
    }

  private:
    static constexpr std::size_t batch = 1000;
    std::vector<Row> rows_;
};

/** Shows how far a filling is, once it has lasted long enough to be noticed, and lets the user cancel it. */
class FillingProgress {
  public:
    explicit FillingProgress(ReportRun& run);
    ~FillingProgress();

    /** Call it for each row, with its day. False: the user cancelled, and the run ends without pages. */
    [[nodiscard]] bool goesOn(qv::Date day, DateRange days);

  private:
    ReportRun& run_;
    std::chrono::steady_clock::time_point next_;
    std::unique_ptr<ui::Wait> notice_;
};

}  // namespace shop::reports
