/*
 * Builds date conditions from day numbers, and reports the progress of a long filling at limited
 * intervals, so that calling it on each row costs little more than reading a clock.
 */
#include "reports/rows/filling.h"

#include <algorithm>

#include "runtime/values/picture.h"
#include "runtime/windows/window.h"

namespace shop::reports {

using namespace std::chrono_literals;

std::string within(const std::string& field, DateRange days) {
    return field + " >= " + std::to_string(days.from.day) + " and " + field + " <= " + std::to_string(days.to.day);
}

FillingProgress::FillingProgress(ReportRun& run) : run_(run), next_(std::chrono::steady_clock::now() + 700ms) {}

// Defined here because ui::Wait is incomplete in the header, and unique_ptr needs the whole type
// to delete it.
FillingProgress::~FillingProgress() = default;

bool FillingProgress::goesOn(qv::Date day, DateRange days) {
    const auto now = std::chrono::steady_clock::now();
    if (now < next_) return true;
    next_ = now + 100ms;
    constexpr const char* patience = "Un momento por favor...";
    if (!notice_) {
        notice_ = std::make_unique<ui::Wait>(patience);
        notice_->cancellable();
    }
    notice_->say(patience, "Procesando: " + qv::show(day, "d06b"));
    // Days after today do not stretch the scale unless rows reach them. For 1 to 31 with today the
    // 10th, a row of the 4th shows 3 of 10.
    const qv::Date last = std::min(days.to, std::max(day, qv::Date::today()));
    if (notice_->progress(day - days.from, last - days.from + 1)) return true;
    run_.report.stop();
    return false;
}

}  // namespace shop::reports
