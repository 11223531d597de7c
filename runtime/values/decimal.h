#pragma once
#include <compare>
#include <string>
#include <string_view>

namespace qv {

using Wide = __int128;

/** An exact decimal number, units / 10^places. What amounts are calculated with; a field rounds when it stores one. */
struct Number {
    Wide units = 0;
    int places = 0;

    constexpr Number() = default;
    constexpr Number(Wide units, int places) : units(units), places(places) {}
    constexpr Number(int n) : units(n) {}
    constexpr Number(unsigned n) : units(n) {}
    constexpr Number(long n) : units(n) {}
    constexpr Number(unsigned long n) : units(static_cast<Wide>(n)) {}
    constexpr Number(long long n) : units(n) {}
    constexpr Number(unsigned long long n) : units(static_cast<Wide>(n)) {}
    /** Takes the shortest decimal that means this double: 1.16 is 1.16. */
    Number(double real);
    /** Parses a text such as "-1234.50". Anything that is no number gives 0. */
    static Number of(std::string_view text);
    /** Whether the whole text is a plain number ("12", "-0.5", ".5"). */
    static bool read(std::string_view text, Number& number);

    /** Rounds halves away from zero. Negative places round to tens, hundreds and so on. */
    Number rounded(int places) const;
    Number truncated(int places) const;
    long long whole() const;  // digits after the point are cut
    double real() const;
    bool zero() const { return units == 0; }
    std::string text() const;   // all places: 12.50
    std::string plain() const;  // the shortest form: 12.5, 100

    Number operator-() const { return {-units, places}; }
    explicit operator bool() const { return units != 0; }
};

Number operator+(const Number& a, const Number& b);
Number operator-(const Number& a, const Number& b);
Number operator*(const Number& a, const Number& b);
Number operator/(const Number& a, const Number& b);  // by zero gives 0
Number operator%(const Number& a, const Number& b);  // by zero gives 0
std::strong_ordering operator<=>(const Number& a, const Number& b);
bool operator==(const Number& a, const Number& b);
Number abs(const Number& n);

/** A stored amount: Digits in all, Places of them after the point. Rounds whatever is put into it. */
template <int Places = 2, int Digits = 17>
struct Decimal {
    Wide units = 0;

    constexpr Decimal() = default;
    Decimal(const Number& n) : units(n.rounded(Places).units) {}
    template <class N>
        requires std::is_arithmetic_v<N>
    Decimal(N n) : Decimal(Number(n)) {}
    operator Number() const { return {units, Places}; }
    Decimal& operator+=(const Number& n) { return *this = Number(*this) + n; }
    Decimal& operator-=(const Number& n) { return *this = Number(*this) - n; }
    Decimal& operator*=(const Number& n) { return *this = Number(*this) * n; }
    Decimal& operator/=(const Number& n) { return *this = Number(*this) / n; }
    Number operator-() const { return {-units, Places}; }
    explicit operator bool() const { return units != 0; }
    std::string text() const { return Number(*this).text(); }
};

}  // namespace qv
