#pragma once
#include <string>
#include <string_view>

#include "runtime/values/variable.h"

namespace qv {

/**
 * How a value is shown and typed, with or without "@", letter case free:
 *   n12.2    amount, 1,234.50     n-12.2 the same      n(12.2) negative ones in parentheses
 *   n06      leading zeros        n_12.2 no grouping   n*12.2  leading asterisks      n12.`2  1.234,50
 *   s40      text                 d05 05/06/24         d06 05/06/2024     d10 2024/06/05     d14 06/2024
 *   t03 02:52PM   t04 14:52:00    P##/##/####P digits laid into a pattern
 * A "b" at the end leaves zero blank; days and times of 0 always are.
 * Read one from text once and keep it where many values are shown.
 */
class Picture {
  public:
    Picture() = default;  // texts as they are, numbers in their shortest form
    Picture(std::string_view text);
    Picture(const std::string& text) : Picture(std::string_view(text)) {}
    Picture(const char* text) : Picture(std::string_view(text)) {}

    /** Formats a value for windows, lists and prints: without padding, and never cut. */
    std::string show(const Value& value) const;
    /** Formats a value in exactly width() characters. An amount that does not fit becomes "####". */
    std::string padded(const Value& value) const;
    /**
     * Parses what a user typed, and answers false when it does not suit the picture. An empty input is 0 or an empty
     * text.
     */
    bool read(std::string_view typed, Value& value) const;

    int width() const { return width_; }                     // characters at most, 0 = any number
    int places() const { return places_; }                   // after the point
    bool number() const { return style_ == Style::number; }  // aligned right, typed with digits only
    bool date() const { return style_ == Style::date; }
    bool time() const { return style_ == Style::time; }
    const std::string& text() const { return text_; }

  private:
    enum class Style : unsigned char { plain, number, text, date, time, pattern };

    void readNumberStyle(std::string_view rest);
    std::string amount(const Number& number) const;
    std::string day(Date date) const;
    std::string clock(Time time) const;
    std::string laid(const Value& value) const;
    bool readNumber(std::string_view typed, Value& value) const;
    bool readDate(std::string_view typed, Value& value) const;
    bool readTime(std::string_view typed, Value& value) const;
    bool readPattern(std::string_view typed, Value& value) const;

    std::string text_, pattern_;
    Style style_ = Style::plain;
    short width_ = 0, places_ = 0;
    char fill_ = ' ';   // ' ', '0' or '*'
    char group_ = ',';  // 0 = no grouping
    char point_ = '.';
    char form_ = 0;  // number of a date's or time's form
    bool parentheses_ = false, blankZero_ = false;
};

/**
 * Formats a value: show(total, "n10.2"). An empty picture shows texts as they are and numbers in their shortest form.
 */
std::string show(const Value& value, const Picture& picture);
/** Formats a value with its padding: padded(8, "n5.2") is " 8.00". */
std::string padded(const Value& value, const Picture& picture);
/** Formats a variable in the usual picture of its kind. */
std::string show(const Variable& variable);

}  // namespace qv
