/*
 * Does decimal arithmetic on 128-bit integers scaled by a power of ten. Text is parsed digit by
 * digit into units and places, and doubles take the same way through their printed form. Addition,
 * remainder and comparison first bring both sides to equal places with align. When a sum or
 * product does not fit, digits after the point are given up one place at a time, and when none are
 * left the answer is 0.
 */
#include "runtime/values/decimal.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>

namespace qv {
namespace {

constexpr int mostPlaces = 36;

constexpr auto powers = [] {
    std::array<Wide, mostPlaces + 1> all{1};
    for (std::size_t i = 1; i < all.size(); ++i) all[i] = all[i - 1] * 10;
    return all;
}();

/** The one number that has no opposite. No calculation yields it, so changing a sign never overflows. */
constexpr Wide lowest = static_cast<Wide>(static_cast<unsigned __int128>(1) << 127);

constexpr Wide power(int places) { return powers[static_cast<std::size_t>(places)]; }

// Callers must pass 0 or more as morePlaces. The upper bound is tested first so that the power
// table is not read past its end.
bool fits(Wide units, int morePlaces) {
    Wide product;
    return morePlaces <= mostPlaces && !__builtin_mul_overflow(units, power(morePlaces), &product);
}

/** Brings two numbers to the same places; digits that no longer fit are given up at the small end. */
void align(Number& a, Number& b) {
    if (a.places == b.places) return;
    Number& coarse = a.places < b.places ? a : b;
    Number& fine = a.places < b.places ? b : a;
    // 1.5 and 2.25 become 150 and 225 at two places. The loop ends at the latest when the places
    // are equal, where the factor is 1.
    while (fine.places > coarse.places && !fits(coarse.units, fine.places - coarse.places))
        fine = fine.rounded(fine.places - 1);
    coarse = {coarse.units * power(fine.places - coarse.places), fine.places};
}

Number shorter(Number n, int places) {
    while (n.places > places && n.units % 10 == 0) n = {n.units / 10, n.places - 1};
    return n;
}

}  // namespace

Number::Number(double real) {
    if (!std::isfinite(real)) return;
    char digits[400];
    const auto end = std::to_chars(digits, digits + sizeof digits, real, std::chars_format::fixed).ptr;
    *this = of({digits, static_cast<std::size_t>(end - digits)});
}

Number Number::of(std::string_view text) {
    Number n;
    return read(text, n) ? n : Number();
}

bool Number::read(std::string_view text, Number& number) {
    while (!text.empty() && text.front() == ' ') text.remove_prefix(1);
    while (!text.empty() && text.back() == ' ') text.remove_suffix(1);
    const bool minus = !text.empty() && text.front() == '-';
    if (minus || (!text.empty() && text.front() == '+')) text.remove_prefix(1);
    Number n;
    bool point = false, digit = false;
    for (const char c : text) {
        if (c == '.' && !point) {
            point = true;
            continue;
        }
        if (c < '0' || c > '9') return false;
        digit = true;
        // Further decimals must still be digits but no longer count, whereas overflow before the
        // point refuses the text.
        if (point && (n.places >= mostPlaces || !fits(n.units, 2))) continue;  // finer than anything we store
        Wide next;
        if (__builtin_mul_overflow(n.units, Wide(10), &next) || __builtin_add_overflow(next, Wide(c - '0'), &next))
            return false;
        n.units = next;
        n.places += point;
    }
    if (!digit) return false;
    number = minus ? -n : n;
    return true;
}

Number Number::rounded(int to) const {
    // When the added zeros do not fit, the number is returned as it is, so the result can have
    // fewer places than asked for.
    if (to >= places) return fits(units, to - places) ? Number(units * power(to - places), to) : *this;
    const int drop = places - to;
    if (drop > mostPlaces) return {0, std::max(to, 0)};
    const Wide divisor = power(drop), half = divisor / 2;
    Wide kept = units / divisor;
    const Wide rest = units % divisor;
    // 2.345 to two places: 2345 / 10 keeps 234 with rest 5, which reaches half, so 235. With to =
    // -2, 1250 keeps 12 with rest 50, then gives 13 * 100 = 1300.
    if (rest >= half && rest > 0) ++kept;
    if (-rest >= half && rest < 0) --kept;
    return to >= 0 ? Number(kept, to) : Number(kept * power(-to), 0);
}

Number Number::truncated(int to) const {
    if (to >= places) return rounded(to);
    if (places - to > mostPlaces) return {};
    const Wide divisor = power(places - to);
    return to >= 0 ? Number(units / divisor, to) : Number(units / divisor * power(-to), 0);
}

long long Number::whole() const { return static_cast<long long>(truncated(0).units); }

double Number::real() const {
    // Going through the text lets from_chars pick the nearest double with a single rounding.
    const std::string digits = text();
    double real = 0;
    std::from_chars(digits.data(), digits.data() + digits.size(), real);
    return real;
}

std::string Number::text() const {
    std::string digits;
    unsigned __int128 rest = units < 0 ? -static_cast<unsigned __int128>(units) : units;
    // Digits come out from the last to the first. Running up to i == places supplies the zeros of
    // small numbers: -5 units at two places gives 5, 0, point, 0, minus, which is reversed to
    // -0.05.
    for (int i = 0; rest != 0 || i <= places; ++i) {
        if (i == places && places > 0) digits += '.';
        digits += static_cast<char>('0' + static_cast<int>(rest % 10));
        rest /= 10;
    }
    if (units < 0) digits += '-';
    std::reverse(digits.begin(), digits.end());
    return digits;
}

std::string Number::plain() const { return shorter(*this, 0).text(); }

Number operator+(const Number& a, const Number& b) {
    Number x = a, y = b;
    align(x, y);
    Wide sum;
    if (!__builtin_add_overflow(x.units, y.units, &sum) && sum != lowest) return {sum, x.places};
    // Both sides lose one place and are added again; the recursion ends at 0 places.
    return x.places > 0 ? x.rounded(x.places - 1) + y.rounded(y.places - 1) : Number();
}

Number operator-(const Number& a, const Number& b) { return a + -b; }

Number operator*(const Number& a, const Number& b) {
    Number x = a, y = b;
    Wide product;
    while (__builtin_mul_overflow(x.units, y.units, &product) || product == lowest) {
        Number& longer = x.places > y.places ? x : y;
        if (longer.places == 0) return {};  // more digits than any amount can have
        longer = longer.rounded(longer.places - 1);
    }
    Number result{product, x.places + y.places};
    // At most 18 places leave here, so the product of two such results stays within the 36 that
    // the power table covers.
    return result.places > mostPlaces / 2 ? result.rounded(mostPlaces / 2) : result;
}

Number operator/(const Number& a, const Number& b) {
    if (b.zero()) return {};
    Number x = a;
    // The quotient has x.places - y.places decimals, so this aims at 12 more than the longer
    // operand has. 10.00 / 4: 1000 grows to 14 places, a quarter of it is 250 followed by twelve
    // zeros, and shorter cuts that to 2.50.
    const int wanted = b.places + 12 + std::max(a.places, b.places);
    while (x.places < wanted && fits(x.units, 1)) x = {x.units * 10, x.places + 1};
    Number y = b;
    while (x.places < y.places) y = y.rounded(y.places - 1);
    // y may have been rounded to zero just above, and lowest / -1 would overflow.
    if (y.zero() || x.units == lowest) return {};
    return shorter({x.units / y.units, x.places - y.places}, a.places);
}

Number operator%(const Number& a, const Number& b) {
    if (b.zero()) return {};
    Number x = a, y = b;
    align(x, y);
    if (y.zero() || x.units == lowest) return {};
    return {x.units % y.units, x.places};
}

std::strong_ordering operator<=>(const Number& a, const Number& b) {
    if (a.places == b.places) return a.units <=> b.units;
    Number x = a, y = b;
    align(x, y);
    return x.units <=> y.units;
}

bool operator==(const Number& a, const Number& b) { return (a <=> b) == 0; }

Number abs(const Number& n) { return n.units < 0 ? -n : n; }

}  // namespace qv
