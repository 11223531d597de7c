/*
 * Moves values between typed memory and the general Value by switching on the kind of the place.
 * The data pointer has no type of its own, so the kind must name the object it points to; the
 * constructors that take a reference pair the two. Writing adapts the value to the place: it cuts
 * texts, rounds decimals and limits whole numbers.
 */
#include "runtime/values/variable.h"

#include <algorithm>
#include <limits>

namespace qv {
namespace {

// Unchecked: T must be the type behind the kind, and data must not be null.
template <class T>
T& at(void* data) {
    return *static_cast<T*>(data);
}

// Rounds first, so that units counts whole numbers, then limits to the range of T while still in
// the wide type. Thus 300 becomes 255 in a byte and -5 becomes 0, where a plain cast would wrap.
template <class T>
void store(void* data, const Number& number) {
    const Number whole = number.rounded(0);
    at<T>(data) =
        static_cast<T>(std::clamp<Wide>(whole.units, std::numeric_limits<T>::min(), std::numeric_limits<T>::max()));
}

}  // namespace

Value Variable::read() const {
    switch (kind) {
        case Kind::none:
            break;
        case Kind::text:
        case Kind::memo:
            return at<std::string>(data);
        case Kind::flag:
        case Kind::byte:
            return Number(at<std::uint8_t>(data));
        case Kind::shortInt:
            return Number(at<std::int16_t>(data));
        case Kind::longInt:
            return Number(at<std::int32_t>(data));
        case Kind::real:
            return Number(at<double>(data));
        // The stored integer counts the smallest decimal: 1234 with two places is 12.34.
        case Kind::decimal:
            return Number(at<Wide>(data), places);
        case Kind::date:
            return at<Date>(data);
        case Kind::time:
            return at<Time>(data);
    }
    return {};
}

void Variable::write(const Value& value) const {
    switch (kind) {
        case Kind::none:
            break;
        case Kind::text:
        case Kind::memo: {
            // Zero becomes a blank text, not "0"; clear() depends on this, as it writes a default
            // Value, which is the number zero.
            std::string text = value.isText ? value.text : value.number.zero() ? std::string() : value.number.plain();
            if (width > 0 && text.size() > static_cast<std::size_t>(width))
                text = first(text, static_cast<std::size_t>(width));
            at<std::string>(data) = std::move(text);
            break;
        }
        case Kind::flag:
            // Not rounded before the test, so 0.4 also sets the flag.
            at<bool>(data) = !value.asNumber().zero();
            break;
        case Kind::byte:
            store<std::uint8_t>(data, value.asNumber());
            break;
        case Kind::shortInt:
            store<std::int16_t>(data, value.asNumber());
            break;
        case Kind::longInt:
            store<std::int32_t>(data, value.asNumber());
            break;
        case Kind::real:
            at<double>(data) = value.asNumber().real();
            break;
        case Kind::decimal:
            at<Wide>(data) = value.asNumber().rounded(places).units;
            break;
        // Dates and times are written as one 32-bit number, which must therefore lie at the start
        // of Date and Time.
        case Kind::date:
            store<std::int32_t>(data, value.asNumber());
            break;
        case Kind::time:
            store<std::int32_t>(data, value.asNumber());
            break;
    }
}

// The null test comes first because read() would follow the pointer.
bool Variable::empty() const { return !data || read().empty(); }

std::string Variable::picture() const {
    const auto number = [](int digits, int places) {
        // For 10 digits with 2 places: 10 + 2 + 1 + 1 = 14, the length of "-12,345,678.90", hence
        // "n-14.2".
        const int width = digits + (digits - places - 1) / 3 + (places > 0) + 1;  // grouping, point, sign
        return "n-" + std::to_string(width) + (places ? "." + std::to_string(places) : "");
    };
    switch (kind) {
        case Kind::none:
            break;
        case Kind::text:
            return "s" + std::to_string(width ? width : 255);
        case Kind::memo:
            return "s" + std::to_string(width ? width : 4000);
        case Kind::flag:
            return "n1";
        case Kind::byte:
            return "n3";
        case Kind::shortInt:
            return number(5, 0);
        case Kind::longInt:
            return number(10, 0);
        case Kind::real:
            return number(17, 2);
        case Kind::decimal:
            return number(width, places);
        case Kind::date:
            return "d06";
        case Kind::time:
            return "t04";
    }
    return {};
}

}  // namespace qv
