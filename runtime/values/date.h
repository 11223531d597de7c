#pragma once
#include <compare>
#include <cstdint>

namespace qv {

/** A day: days since 28 December 1800, 0 = none. */
struct Date {
    std::int32_t day = 0;

    constexpr Date() = default;
    constexpr explicit Date(std::int32_t day) : day(day) {}
    Date(int year, int month, int dayOfMonth);  // an impossible date is none
    static Date today();

    int year() const;
    int month() const;
    int dayOfMonth() const;
    int weekday() const;               // 0 = Sunday
    Date addMonths(int months) const;  // the last day of the month when it is shorter
    bool empty() const { return day == 0; }
    explicit operator bool() const { return day != 0; }
    Date operator+(int days) const { return Date(day + days); }
    Date operator-(int days) const { return Date(day - days); }
    int operator-(Date other) const { return day - other.day; }
    auto operator<=>(const Date&) const = default;
};

/** A time of day: hundredths of a second since midnight + 1, 0 = none. */
struct Time {
    std::int32_t clock = 0;

    constexpr Time() = default;
    constexpr explicit Time(std::int32_t clock) : clock(clock) {}
    Time(int hour, int minute, int second = 0, int hundredth = 0);
    static Time now();

    int hour() const { return clock ? (clock - 1) / 360000 : 0; }
    int minute() const { return clock ? (clock - 1) / 6000 % 60 : 0; }
    int second() const { return clock ? (clock - 1) / 100 % 60 : 0; }
    bool empty() const { return clock == 0; }
    explicit operator bool() const { return clock != 0; }
    auto operator<=>(const Time&) const = default;
};

}  // namespace qv
