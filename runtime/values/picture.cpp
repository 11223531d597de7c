/*
 * Turns values into the text that a picture asks for, and typed text back into values. The
 * constructor parses the picture once into style, width, places and marks; show(), padded() and
 * read() then only branch on these. show() gives the text, padded() aligns it in the width, and
 * read() accepts looser forms than show() writes but refuses what does not fit. A refused text
 * leaves the caller's value as it was, since each reader assigns just before it returns true.
 */
#include "runtime/values/picture.h"

#include <algorithm>
#include <array>
#include <charconv>

namespace qv {
namespace {

constexpr std::string_view blanks = " ";

constexpr int widestText = 32767, mostPlaces = 30;

bool digit(char c) { return c >= '0' && c <= '9'; }
bool allDigits(std::string_view text) { return std::all_of(text.begin(), text.end(), digit); }

int integer(std::string_view digits) {
    int n = 0;
    std::from_chars(digits.data(), digits.data() + digits.size(), n);
    return n;
}

std::string_view trimmed(std::string_view text) {
    text.remove_prefix(std::min(text.find_first_not_of(blanks), text.size()));
    return clip(text);
}

std::string two(int n) { return {static_cast<char>('0' + n / 10 % 10), static_cast<char>('0' + n % 10)}; }

std::string four(int n) { return two(n / 100) + two(n); }

std::string filled(std::string text, std::size_t width, char fill, bool right) {
    const std::size_t has = length(text);
    if (has < width) text.insert(right ? 0 : text.size(), width - has, fill);
    return text;
}

/** The numbers in "5/6/24", "05-06-2024" or "5 6 24"; none when there is anything else or more than three. */
int split(std::string_view typed, std::array<std::string_view, 3>& parts) {
    int count = 0;
    while (!typed.empty()) {
        std::size_t end = 0;
        while (end < typed.size() && digit(typed[end])) ++end;
        // An empty run of digits also catches a doubled separator, as in "5//6". Four digits are
        // the most, enough for a year.
        if (end == 0 || end > 4 || count == 3) return 0;
        parts[static_cast<std::size_t>(count++)] = typed.substr(0, end);
        typed.remove_prefix(end);
        if (typed.empty()) break;
        if (std::string_view("/-. :").find(typed.front()) == std::string_view::npos || typed.size() == 1) return 0;
        typed.remove_prefix(1);
    }
    return count;
}

/** Separators stand only where they group thousands: "12,5" is no number, and never 125. */
bool groupsThousands(std::string_view whole, char comma) {
    std::size_t at = whole.find(comma);
    if (at == whole.npos) return true;
    if (at == 0 || at > 3) return false;
    // Steps from separator to separator: "1,234,567" has them at 1 and 5, and the next step ends
    // at 9, its length. In "1,2345" index 5 holds a digit, so the text is refused.
    for (; at < whole.size(); at += 4)
        if (whole[at] != comma || whole.size() - at < 4 || !allDigits(whole.substr(at + 1, 3))) return false;
    return true;
}

/** Two digits mean the year that is nearest: up to twenty years ahead, otherwise the past. */
int fullYear(std::string_view digits) {
    const int year = integer(digits), now = Date::today().year();
    if (digits.size() > 2) return year;
    // Seen from 2026, "46" gives 2046 and stays, while "47" gives 2047 and becomes 1947.
    const int full = now - now % 100 + year;
    return full > now + 20 ? full - 100 : full;
}

enum DateForm { shortYear = 5, longYear = 6, yearFirst = 10, monthYear = 14 };
enum TimeForm { halfDay = 3, seconds = 4 };

}  // namespace

Picture::Picture(std::string_view text) : text_(text) {
    if (!text.empty() && text.front() == '@') text.remove_prefix(1);
    text = trimmed(text);
    if (text.empty()) return;
    // Letters are recognised in either case through this copy; the pattern below is cut from the
    // original text and keeps its case.
    const std::string low = lower(text);
    const char letter = low.front();
    std::string_view rest = std::string_view(low).substr(1);
    if (letter == 'p') {
        style_ = Style::pattern;
        // The final "b" has to go first, since it stands behind the closing "p": "p##-##pb" leaves
        // "##-##" as the pattern.
        if (!rest.empty() && rest.back() == 'b') rest.remove_suffix(1), blankZero_ = true;
        pattern_ = text.substr(1, rest.size() - (!rest.empty() && rest.back() == 'p'));
        width_ = static_cast<short>(std::min<std::size_t>(pattern_.size(), widestText));
        return;
    }
    if (!rest.empty() && rest.back() == 'b') rest.remove_suffix(1), blankZero_ = true;
    if (letter == 'n') {
        readNumberStyle(rest);
    } else if (letter == 's') {
        style_ = Style::text;
        // Width 0, also from a missing number, means no limit in show() and read().
        width_ = static_cast<short>(std::clamp(integer(rest), 0, widestText));
    } else if (letter == 'd') {
        const int form = integer(rest);
        style_ = Style::date;
        // Any other number falls back to longYear, so the width below suits each form: 8 for
        // "05/06/24", 7 for "06/2024" and 10 for a full date.
        form_ = static_cast<char>(form == shortYear || form == yearFirst || form == monthYear ? form : longYear);
        width_ = form_ == shortYear ? 8 : form_ == monthYear ? 7 : 10;
    } else if (letter == 't') {
        style_ = Style::time;
        form_ = integer(rest) == seconds ? seconds : halfDay;
        width_ = form_ == seconds ? 8 : 7;
    }
}

void Picture::readNumberStyle(std::string_view rest) {
    style_ = Style::number;
    std::size_t i = 0;
    // A 0 before the width is a fill mark and not part of it: "n-08.2" fills with zeros up to
    // width 8 and has no separators.
    for (; i < rest.size() && (!digit(rest[i]) || rest[i] == '0'); ++i) {
        if (rest[i] == '(') parentheses_ = true;
        if (rest[i] == '0' || rest[i] == '*') fill_ = rest[i];
        if (rest[i] == '0' || rest[i] == '*' || rest[i] == '_') group_ = 0;
    }
    std::size_t end = i;
    while (end < rest.size() && digit(rest[end])) ++end;
    // The cap of 60 keeps the filling in amount() inside its buffer of 80 characters.
    width_ = static_cast<short>(std::min(integer(rest.substr(i, end - i)), 60));
    // A backquote between width and places makes the comma the decimal point and, unless
    // separators were switched off above, the dot the separator: "n-14`2" shows 1.234,50.
    for (; end < rest.size() && !digit(rest[end]); ++end) {
        if (rest[end] != '`') continue;
        point_ = ',';
        if (group_) group_ = '.';
    }
    places_ = static_cast<short>(std::min(integer(rest.substr(end)), mostPlaces));
}

std::string Picture::show(const Value& value) const {
    switch (style_) {
        case Style::plain:
            return value.asText();
        case Style::text:
            return width_ ? std::string(first(value.asText(), static_cast<std::size_t>(width_))) : value.asText();
        case Style::number:
            return amount(value.asNumber());
        case Style::date:
            return day(Date(static_cast<std::int32_t>(value.asNumber().whole())));
        case Style::time:
            return clock(Time(static_cast<std::int32_t>(value.asNumber().whole())));
        case Style::pattern:
            return laid(value);
    }
    return {};
}

std::string Picture::padded(const Value& value) const {
    const auto width = static_cast<std::size_t>(width_);
    std::string shown = show(value);
    if (style_ != Style::number) return filled(std::move(shown), width, ' ', false);
    // A blank stands where a negative amount has its ")", so that the digits of both stay in one
    // column.
    if (parentheses_ && !shown.empty() && shown.back() != ')') shown += ' ';
    // An amount that is too wide becomes "#" throughout, because a cut one would read as another
    // amount.
    return shown.size() > width ? std::string(width, '#') : filled(std::move(shown), width, ' ', true);
}

// Writes from the last character to the first, so that point and separators fall into place by
// counting digits. For 123456789 units with 2 places, the point goes in before the third digit
// written and commas before the sixth and the ninth, which gives 1,234,567.89.
std::string Picture::amount(const Number& number) const {
    const Number n = number.places == places_ ? number : number.rounded(places_);
    if (n.zero() && blankZero_) return {};
    char buffer[80];
    char* const end = buffer + sizeof buffer;
    char* at = end;
    if (n.units < 0 && parentheses_) *--at = ')';
    // Made unsigned before the negation, because the most negative value has no positive
    // counterpart in the signed type.
    auto rest = n.units < 0 ? -static_cast<unsigned __int128>(n.units) : static_cast<unsigned __int128>(n.units);
    int written = 0;  // digits
    const auto put = [&](char c) {
        if (written == n.places && n.places > 0) *--at = point_;
        if (group_ && written > n.places && (written - n.places) % 3 == 0) *--at = group_;
        *--at = c;
        ++written;
    };
    while (rest > ~std::uint64_t(0)) {
        put(static_cast<char>('0' + static_cast<int>(rest % 10)));
        rest /= 10;
    }
    // Continues after the value has run out until a digit stands before the point: 5 units with 2
    // places give 0.05.
    for (auto low = static_cast<std::uint64_t>(rest); low != 0 || written <= n.places; low /= 10)
        put(static_cast<char>('0' + low % 10));
    const bool negative = n.units < 0;
    // Zeros go between sign and digits and leave room for the sign, while stars go in front of it:
    // in width 8 with 2 places, -12.5 gives "-0012.50" or "**-12.50".
    if (fill_ == '0')
        while (end - at < width_ - negative) *--at = '0';
    if (negative) *--at = parentheses_ ? '(' : '-';
    if (fill_ == '*')
        while (end - at < width_) *--at = '*';
    return {at, static_cast<std::size_t>(end - at)};
}

std::string Picture::day(Date date) const {
    if (date.day <= 0) return {};
    const std::string month = two(date.month()), dayOfMonth = two(date.dayOfMonth()), year = four(date.year());
    switch (form_) {
        case shortYear:
            return dayOfMonth + "/" + month + "/" + year.substr(2);
        case yearFirst:
            return year + "/" + month + "/" + dayOfMonth;
        case monthYear:
            return month + "/" + year;
        default:
            return dayOfMonth + "/" + month + "/" + year;
    }
}

std::string Picture::clock(Time time) const {
    if (time.clock <= 0) return {};
    if (form_ == seconds) return two(time.hour()) + ":" + two(time.minute()) + ":" + two(time.second());
    // Midnight and noon both leave 0 here and are shown as 12: five past midnight is "12:05AM",
    // five past noon "12:05PM".
    const int hour = time.hour() % 12;
    return two(hour ? hour : 12) + ":" + two(time.minute()) + (time.hour() < 12 ? "AM" : "PM");
}

std::string Picture::laid(const Value& value) const {
    if (value.empty() && (blankZero_ || value.isText)) return {};
    std::string digits;
    for (const char c : value.isText ? value.text : value.number.rounded(0).text())
        if (digit(c)) digits += c;
    std::string shown = pattern_;
    // Filled from the right, so missing digits turn into leading zeros: 1234 in "##-###" gives
    // "01-234". If digits are left over, the result is all "#".
    for (std::size_t i = shown.size(); i-- > 0;) {
        if (shown[i] != '#') continue;
        shown[i] = digits.empty() ? '0' : digits.back();
        if (!digits.empty()) digits.pop_back();
    }
    return digits.empty() ? shown : std::string(shown.size(), '#');
}

bool Picture::read(std::string_view typed, Value& value) const {
    if (style_ == Style::plain || style_ == Style::text) {
        if (width_ && length(clip(typed)) > static_cast<std::size_t>(width_)) return false;
        value = Value(clip(typed));
        return true;
    }
    typed = trimmed(typed);
    if (typed.empty()) {
        value = style_ == Style::pattern ? Value("") : Value();
        return true;
    }
    if (style_ == Style::number) return readNumber(typed, value);
    if (style_ == Style::date) return readDate(typed, value);
    return style_ == Style::time ? readTime(typed, value) : readPattern(typed, value);
}

bool Picture::readNumber(std::string_view typed, Value& value) const {
    bool minus = false;
    if (typed.size() > 2 && typed.front() == '(' && typed.back() == ')') {
        typed = trimmed(typed.substr(1, typed.size() - 2));
        minus = true;
    } else if (typed.size() > 1 && (typed.front() == '-' || typed.back() == '-')) {
        minus = true;
        if (typed.front() == '-')
            typed.remove_prefix(1);
        else
            typed.remove_suffix(1);
        typed = trimmed(typed);
    }
    while (fill_ == '*' && !typed.empty() && typed.front() == '*') typed.remove_prefix(1);
    // One sign has been taken off above; a second one, as in "--5" or "(-5)", is refused.
    if (typed.empty() || typed.front() == '-' || typed.front() == '+') return false;

    const char comma = point_ == ',' ? '.' : ',';
    if (!groupsThousands(typed.substr(0, typed.find(point_)), comma)) return false;
    std::string plain;
    for (const char c : typed)
        if (c != comma) plain += c == point_ ? '.' : c;
    // The check of the groups saw only what stands before the point, so a separator behind it, as
    // in "1.234,5" where the dot is the point, is refused here.
    if (const auto end = typed.find(point_); end != typed.npos && typed.find(comma, end) != typed.npos) return false;

    Number number;
    if (!Number::read(plain, number)) return false;
    if (minus) number = -number;
    const Number kept = number.rounded(places_);
    if (places_ == 0 && kept != number) return false;  // half a piece is a slip, not one piece
    if (width_ && kept.plain().size() > static_cast<std::size_t>(width_)) return false;
    value = kept;
    return true;
}

bool Picture::readDate(std::string_view typed, Value& value) const {
    std::array<std::string_view, 3> parts;
    const bool month = form_ == monthYear, back = form_ == yearFirst;
    int count = split(typed, parts);
    // Digits without separators are cut by position: "050624" and "05062024" both mean the fifth
    // of June 2024 when the day leads. split() cannot do this, as it takes "0506" for one part and
    // refuses longer runs.
    if (allDigits(typed) && typed.size() >= 4 && typed.size() <= 8 && typed.size() % 2 == 0) {
        const std::size_t lead = back && typed.size() == 8 ? 4 : 2;
        parts = {typed.substr(0, lead), typed.substr(lead, month ? 4 : 2),
                 typed.substr(std::min(typed.size(), lead + 2))};
        count = typed.size() == 4 || month ? 2 : 3;
    }
    if (count < 2 || (month && count == 3)) return false;
    Date date;
    if (month) {
        date = Date(fullYear(parts[1]), integer(parts[0]), 1);
    } else if (count == 2) {
        // Without a year the current one is taken: "5/6" is the fifth of June, or the sixth of May
        // when the picture puts the year first.
        date = back ? Date(Date::today().year(), integer(parts[0]), integer(parts[1]))
                    : Date(Date::today().year(), integer(parts[1]), integer(parts[0]));
    } else {
        // A first part of four digits is a year in either order, so "2024-06-05" can also be typed
        // where the day normally leads.
        const bool yearLeads = back || parts[0].size() == 4;
        date = Date(fullYear(parts[yearLeads ? 0 : 2]), integer(parts[1]), integer(parts[yearLeads ? 2 : 0]));
    }
    if (date.empty()) return false;
    value = date;
    return true;
}

bool Picture::readTime(std::string_view typed, Value& value) const {
    const std::string text = lower(typed);
    const std::size_t letters = std::min(text.find_first_of("apm"), text.size());
    std::string marker = text.substr(letters);
    std::erase_if(marker, [](char c) { return c == ' ' || c == '.'; });
    const bool morning = marker == "a" || marker == "am", afternoon = marker == "p" || marker == "pm";
    if (!marker.empty() && !morning && !afternoon) return false;
    const std::string_view low = clip(std::string_view(text).substr(0, letters));
    std::array<std::string_view, 3> parts;
    int count = split(low, parts);
    if (allDigits(low) && low.size() > 2 && low.size() <= 6) {
        // An odd number of digits means a single one for the hour: "930" is 9:30 and "93015" is
        // 9:30:15.
        const std::size_t lead = 2 - low.size() % 2;
        parts = {low.substr(0, lead), low.substr(lead, 2), low.substr(lead + 2)};
        count = low.size() > 4 ? 3 : 2;
    }
    if (count == 0) return false;
    int hour = integer(parts[0]);
    const int minute = count > 1 ? integer(parts[1]) : 0, second = count > 2 ? integer(parts[2]) : 0;
    if (!marker.empty()) {
        if (hour < 1 || hour > 12) return false;
        // The remainder turns 12 into 0 first, so 12 AM becomes hour 0 and 12 PM hour 12.
        hour = hour % 12 + (afternoon ? 12 : 0);
    }
    if (hour > 23 || minute > 59 || second > 59) return false;
    value = Time(hour, minute, second);
    return true;
}

bool Picture::readPattern(std::string_view typed, Value& value) const {
    std::string digits;
    for (const char c : typed) {
        if (digit(c))
            digits += c;
        else if (pattern_.find(c) == std::string::npos)
            return false;
    }
    // More digits than "#" marks would make laid() show only "#". Fewer are accepted and stored as
    // typed; laid() puts the zeros before them.
    const auto room = std::count(pattern_.begin(), pattern_.end(), '#');
    if (digits.size() > static_cast<std::size_t>(room)) return false;
    value = Value(digits);
    return true;
}

std::string show(const Value& value, const Picture& picture) { return picture.show(value); }

std::string padded(const Value& value, const Picture& picture) { return picture.padded(value); }

std::string show(const Variable& variable) { return Picture(variable.picture()).show(variable.read()); }

}  // namespace qv
