/*
 * Turns day numbers into calendar fields and back with std::chrono, and reads the local clock.
 * today() and addMonths() hand their year, month and day to the same constructor, which checks
 * them. Day 0 and clock 0 stand for none, and the calendar getters answer 0 for them.
 */
#include "runtime/values/date.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <ctime>

#include "runtime/values/moment.h"

namespace qv {
namespace {

using namespace std::chrono;
constexpr sys_days origin = year_month_day{year{1800}, December, day{28}};

year_month_day calendar(Date date) { return sys_days(origin + days(date.day)); }

std::tm local(std::time_t seconds) {
    std::tm parts{};
#ifdef _WIN32
    localtime_s(&parts, &seconds);
#else
    localtime_r(&seconds, &parts);
#endif
    return parts;
}

}  // namespace

Date::Date(int y, int m, int d) {
    const year_month_day date{std::chrono::year(y), std::chrono::month(static_cast<unsigned>(m)),
                              std::chrono::day(static_cast<unsigned>(d))};
    // A date that does not exist, such as 30 February, leaves day at 0, and one before the origin
    // is raised to 0, so both read as none.
    if (date.ok()) day = std::max<std::int32_t>(0, static_cast<std::int32_t>((sys_days(date) - origin).count()));
}

Date Date::today() {
    const std::tm now = local(std::time(nullptr));
    return Date(now.tm_year + 1900, now.tm_mon + 1, now.tm_mday);
}

int Date::year() const { return day ? static_cast<int>(calendar(*this).year()) : 0; }
int Date::month() const { return day ? static_cast<int>(static_cast<unsigned>(calendar(*this).month())) : 0; }
int Date::dayOfMonth() const { return day ? static_cast<int>(static_cast<unsigned>(calendar(*this).day())) : 0; }
int Date::weekday() const { return static_cast<int>(std::chrono::weekday(origin + days(day)).c_encoding()); }

Date Date::addMonths(int count) const {
    if (!day) return *this;
    const year_month_day from = calendar(*this);
    const year_month to = year_month{from.year(), from.month()} + std::chrono::months(count);
    // 31 January plus one month gives 28 or 29 February; the original day stays when the new month
    // has it.
    const auto end = year_month_day_last{to.year(), month_day_last{to.month()}}.day();
    return Date(static_cast<int>(to.year()), static_cast<int>(static_cast<unsigned>(to.month())),
                static_cast<int>(static_cast<unsigned>(std::min(from.day(), end))));
}

// The + 1 keeps midnight (1) apart from none (0): 01:02:03.04 becomes 372300 + 4 + 1 = 372305.
Time::Time(int hour, int minute, int second, int hundredth)
    : clock(((hour * 60 + minute) * 60 + second) * 100 + hundredth + 1) {}

Time Time::now() {
    const auto now = system_clock::now();
    const std::tm parts = local(system_clock::to_time_t(now));
    const auto hundredth = duration_cast<milliseconds>(now.time_since_epoch()).count() % 1000 / 10;
    // tm_sec may be 60 in a leap second, which would carry 23:59 into hour 24.
    return Time(parts.tm_hour, parts.tm_min, std::min(parts.tm_sec, 59), static_cast<int>(hundredth));
}

Moment Moment::now() {
    // Date and time come from separate clock reads, so midnight may fall between them. The date is
    // read on both sides of the time, and the pair is returned only when both dates agree.
    for (Date before = Date::today();;) {
        const Time time = Time::now();
        const Date after = Date::today();
        if (after == before) return {after, time};
        before = after;
    }
}

std::string Moment::text() const {
    char text[40];
    std::snprintf(text, sizeof text, "%04d-%02d-%02d %02d:%02d:%02d", date.year(), date.month(), date.dayOfMonth(),
                  time.hour(), time.minute(), time.second());
    return text;
}

}  // namespace qv
