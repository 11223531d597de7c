#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "runtime/values/date.h"
#include "runtime/values/decimal.h"
#include "runtime/values/text.h"

namespace qv {

enum class Kind : std::uint8_t { none, text, memo, flag, byte, shortInt, longInt, real, decimal, date, time };

/** A value of any kind, as expressions, filters and formats pass it on: a number or a text. */
struct Value {
    bool isText = false;
    Number number;
    std::string text;

    Value() = default;
    Value(const Number& n) : number(n) {}
    template <class N>
        requires std::is_arithmetic_v<N>
    Value(N n) : number(n) {}
    Value(std::string t) : isText(true), text(std::move(t)) {}
    Value(std::string_view t) : isText(true), text(t) {}
    Value(const char* t) : isText(true), text(t) {}
    Value(const TextField& t) : isText(true), text(t.str()) {}
    Value(Date d) : number(d.day) {}
    Value(Time t) : number(t.clock) {}

    Number asNumber() const { return isText ? Number::of(text) : number; }
    std::string asText() const { return isText ? text : number.plain(); }
    bool empty() const { return isText ? clip(text).empty() : number.zero(); }
};

/**
 * A typed place: a field of a record or a variable of a window. Controls, columns of lists, filters, print formats and
 * the store all name what they read and write by it.
 */
struct Variable {
    Kind kind = Kind::none;
    short width = 0;  // characters of a text (0 = any number), digits of a decimal
    short places = 0;
    void* data = nullptr;  // a text is a std::string here, whatever its width

    Variable() = default;
    Variable(Kind kind, int width, int places, void* data)
        : kind(kind), width(static_cast<short>(width)), places(static_cast<short>(places)), data(data) {}
    template <int W>
    Variable(Text<W>& t) : Variable(Kind::text, W, 0, &t) {}
    template <int P, int D>
    Variable(Decimal<P, D>& d) : Variable(Kind::decimal, D, P, &d) {}
    Variable(std::string& t) : Variable(Kind::text, 0, 0, &t) {}
    Variable(bool& b) : Variable(Kind::flag, 1, 0, &b) {}
    Variable(std::uint8_t& b) : Variable(Kind::byte, 3, 0, &b) {}
    Variable(std::int16_t& n) : Variable(Kind::shortInt, 5, 0, &n) {}
    Variable(std::int32_t& n) : Variable(Kind::longInt, 10, 0, &n) {}
    Variable(double& n) : Variable(Kind::real, 0, 0, &n) {}
    Variable(Date& d) : Variable(Kind::date, 0, 0, &d) {}
    Variable(Time& t) : Variable(Kind::time, 0, 0, &t) {}

    explicit operator bool() const { return data != nullptr; }
    bool isText() const { return kind == Kind::text || kind == Kind::memo; }

    Value read() const;
    void write(const Value& value) const;  // converts, cuts and rounds as the place needs it
    bool empty() const;                    // 0 or blank
    void clear() const { write(Value()); }
    std::string picture() const;  // how values of this kind are shown unless something else is said
};

}  // namespace qv
