/*
 * Supplies the built-in functions of formulas and the wildcard matching behind MATCH and LIKE. A
 * function gets its arguments as cells plus a Scratch and answers a cell that only views its text,
 * so a text made on the way is kept in the Scratch, which has to outlive the result. The table
 * ties names and argument counts to the code, and builtIns() hands it out. matches() and
 * matchesLike() set up their Wildcards and leave the work to matchesWith().
 */
#include <algorithm>
#include <array>

#include "runtime/values/code.h"
#include "runtime/values/picture.h"
#include "runtime/values/sortkey.h"

namespace qv {
namespace {

using Arguments = std::span<const Cell>;

// A number becomes its plain text, kept in the Scratch because the view would otherwise outlast
// the string.
std::string_view words(const Cell& cell, Scratch& scratch) {
    return cell.isText ? cell.text() : scratch.keep(cell.number().plain()).text();
}

Date day(const Cell& cell) { return Date(static_cast<std::int32_t>(cell.number().whole())); }

std::size_t counted(const Cell& cell) { return static_cast<std::size_t>(std::max(0LL, cell.number().whole())); }

std::string_view withoutFirst(std::string_view text, std::size_t characters) {
    return text.substr(first(text, characters).size());
}

/** ROUND(x, 0.01): to the nearest multiple of the second value. */
Cell rounded(Arguments a, Scratch&) {
    const Number number = a[0].number(), unit = a.size() > 1 ? a[1].number() : Number(1);
    if (unit.zero()) return number;
    // A unit such as 0.01 is one step of its last place, so plain rounding is enough. Others go
    // through the quotient: 7.13 by 0.05 is 142.6, then 143, then 7.15.
    return unit.units == 1 ? number.rounded(unit.places) : (number / unit).rounded(0) * unit;
}

Cell position(Arguments a, Scratch& scratch) {
    const std::string wanted = lower(words(a[0], scratch)), text = lower(words(a[1], scratch));
    const auto at = text.find(wanted);
    // The byte offset is turned into a character position that starts at 1: in "Año" the "o" has
    // byte offset 3, but two characters precede it, so the answer is 3. An absent or empty wanted
    // text gives 0.
    return at == text.npos || wanted.empty() ? Number(0) : Number(length(std::string_view(text).substr(0, at)) + 1);
}

Cell monthName(Arguments a, Scratch&) {
    static constexpr std::array<std::string_view, 13> names = {
        "",      "enero",  "febrero",    "marzo",   "abril",     "mayo",     "junio",
        "julio", "agosto", "septiembre", "octubre", "noviembre", "diciembre"};
    return names[static_cast<std::size_t>(day(a[0]).month())];
}

Cell left(Arguments a, Scratch& scratch) {
    std::string_view text = words(a[0], scratch);
    if (a.size() > 1) return first(text, counted(a[1]));
    // Without a length, LEFT drops the leading blanks; in a text of blanks alone nothing is found,
    // and npos is cut down to the size.
    text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
    return text;
}

Cell part(Arguments a, Scratch& scratch) {
    // Positions start at 1, and smaller ones count as 1: SUB("Enero", 2, 3) skips one character
    // and gives "ner".
    const std::string_view rest = withoutFirst(words(a[0], scratch), std::max<std::size_t>(counted(a[1]), 1) - 1);
    return a.size() > 2 ? first(rest, counted(a[2])) : rest;
}

Cell read(Arguments a, Scratch& scratch) {
    Value value;
    const Picture picture = a.size() > 1 ? Picture(words(a[1], scratch)) : Picture("n-40.10");
    if (!picture.read(words(a[0], scratch), value)) return {};
    return value.isText ? scratch.keep(value.text) : Cell(value.number);
}

bool same(const Cell& a, const Cell& b, Scratch& scratch) {
    return a.isText || b.isText ? sameText(words(a, scratch), words(b, scratch)) : a.number() == b.number();
}

Cell listed(Arguments a, Scratch& scratch) {
    for (std::size_t i = 1; i < a.size(); ++i)
        if (same(a[0], a[i], scratch)) return Number(i);
    return {};
}

Cell within(Arguments a, Scratch& scratch) {
    // The first argument alone chooses the comparison: a number makes the bounds numbers too, a
    // text makes them texts. Both bounds belong to the range.
    if (!a[0].isText) return Number(a[0].number() >= a[1].number() && a[0].number() <= a[2].number());
    return Number(compareTexts(a[0].text(), words(a[1], scratch)) >= 0 &&
                  compareTexts(a[0].text(), words(a[2], scratch)) <= 0);
}

Cell match(Arguments a, Scratch& scratch) {
    const Accents accents = a.size() > 2 ? accentsOf(a[2]) : Accents::count;
    return Number(matches(words(a[0], scratch), words(a[1], scratch), accents));
}

constexpr int any = 100;

constexpr BuiltIn table[] = {
    {"ABS", 1, 1, [](Arguments a, Scratch&) -> Cell { return abs(a[0].number()); }},
    {"CLIP", 1, 1, [](Arguments a, Scratch& s) -> Cell { return clip(words(a[0], s)); }},
    {"CLOCK", 0, 0, [](Arguments, Scratch&) -> Cell { return Number(Time::now().clock); }},
    {"DATE", 3, 3,
     [](Arguments a, Scratch&) -> Cell {
         // The arguments come as day, month, year, while Date wants the year first: DATE(5, 3,
         // 2026) is the fifth of March.
         const auto number = [&](int i) { return static_cast<int>(a[static_cast<std::size_t>(i)].number().whole()); };
         return Number(Date(number(2), number(1), number(0)).day);
     }},
    {"DAY", 1, 1, [](Arguments a, Scratch&) -> Cell { return Number(day(a[0]).dayOfMonth()); }},
    {"DEFORMAT", 1, 2, read},
    {"FORMAT", 2, 2, [](Arguments a, Scratch& s) -> Cell { return s.keep(show(a[0].value(), words(a[1], s))); }},
    {"INLIST", 2, any, listed},
    {"INRANGE", 3, 3, within},
    {"INSTRING", 2, 2, position},
    {"INT", 1, 1, [](Arguments a, Scratch&) -> Cell { return a[0].number().truncated(0); }},
    {"LEFT", 1, 2, left},
    {"LEN", 1, 1, [](Arguments a, Scratch& s) -> Cell { return Number(length(words(a[0], s))); }},
    {"LOWER", 1, 1, [](Arguments a, Scratch& s) -> Cell { return s.keep(lower(words(a[0], s))); }},
    {"MATCH", 2, 3, match},
    {"MONTH", 1, 1, [](Arguments a, Scratch&) -> Cell { return Number(day(a[0]).month()); }},
    {"MONTHNAME", 1, 1, monthName},
    {"NULL", 1, 1, [](Arguments a, Scratch&) -> Cell { return Number(!isTrue(a[0])); }},
    {"ROUND", 1, 2, rounded},
    {"SUB", 2, 3, part},
    {"TODAY", 0, 0, [](Arguments, Scratch&) -> Cell { return Number(Date::today().day); }},
    {"UPPER", 1, 1, [](Arguments a, Scratch& s) -> Cell { return s.keep(upper(words(a[0], s))); }},
    {"YEAR", 1, 1, [](Arguments a, Scratch&) -> Cell { return Number(day(a[0]).year()); }},
};

}  // namespace

std::span<const BuiltIn> builtIns() { return table; }

namespace {

constexpr auto folded = [] {  // ASCII letters as small ones
    std::array<unsigned char, 256> bytes{};
    for (std::size_t i = 0; i < bytes.size(); ++i)
        bytes[i] = static_cast<unsigned char>(i >= 'A' && i <= 'Z' ? i + 32 : i);
    return bytes;
}();

unsigned char foldedFront(std::string_view text) { return folded[static_cast<unsigned char>(text.front())]; }

char32_t takeFolded(std::string_view& rest, Accents accents) {
    const unsigned char byte = foldedFront(rest);
    if (byte >= 0x80) return accents == Accents::count ? lower(takeCharacter(rest)) : plainLetter(takeCharacter(rest));
    rest.remove_prefix(1);
    return byte;
}

struct Wildcards {
    char many, one, escape;
    Accents accents = Accents::count;
};

// Walks through both texts and returns to the last "*" when stuck; earlier ones need no second
// try, since the last can take up whatever they would have. For "*ana" on "banana", "ana" first
// fits at the second letter but leaves "na" over, so the search restarts one character further on
// and then fits to the end.
bool matchesWith(const Wildcards& wild, std::string_view text, std::string_view pattern) {
    std::string_view starPattern, starText;  // where to go on when what follows the last "*" does not fit here
    bool star = false;
    while (!text.empty()) {
        if (!pattern.empty() && pattern.front() == wild.many) {
            pattern.remove_prefix(1);
            if (pattern.empty()) return true;
            star = true;
            starPattern = pattern;
        } else {
            if (!pattern.empty()) {
                const bool literal = wild.escape && pattern.front() == wild.escape && pattern.size() > 1;
                if (literal) pattern.remove_prefix(1);
                const bool any = !literal && pattern.front() == wild.one;
                // Both sides are taken before the wildcard is considered, so a single wildcard
                // uses up exactly one character of the text, however many bytes it has.
                if (takeFolded(text, wild.accents) == takeFolded(pattern, wild.accents) || any) continue;
            }
            if (!star) return false;
            pattern = starPattern;
            text = starText;
            takeFolded(text, wild.accents);
        }
        // After "*": on to the next place where its first letter stands, or may stand with an accent.
        const char next = pattern.front();
        // The pattern is not empty here, as a final "*" has already returned. When accents count,
        // a byte above 0x7F cannot be the ASCII letter looked for, so the skip passes over it too.
        const unsigned char letter = foldedFront(pattern), last = wild.accents == Accents::count ? 0xFF : 0x7F;
        if (letter < 0x80 && next != wild.many && next != wild.one && next != wild.escape)
            while (!text.empty() && foldedFront(text) != letter && foldedFront(text) <= last) text.remove_prefix(1);
        starText = text;
    }
    // The text is used up, so what remains of the pattern may only be "*", as in "abc*" for "abc".
    return pattern.find_first_not_of(wild.many) == pattern.npos;
}

}  // namespace

Accents accentsOf(const Cell& mode) { return mode.number() == Number(17) ? Accents::ignored : Accents::count; }

bool matches(std::string_view text, std::string_view pattern, Accents accents) {
    return matchesWith({'*', '?', 0, accents}, clip(text), clip(pattern));
}

// Unlike in matches(), trailing blanks are kept and count.
bool matchesLike(std::string_view text, std::string_view pattern, char32_t escape) {
    return matchesWith({'%', '_', static_cast<char>(escape)}, text, pattern);
}

}  // namespace qv
