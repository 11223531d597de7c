/*
 * Tells whether a typed number can be stored without being forced to the nearest value: it is
 * rounded to the places that the kind keeps and then compared with that kind's limits.
 */
#include "runtime/values/fits.h"

#include <limits>

namespace qv {
namespace {

template <class T>
bool within(const Number& number) {
    return number >= Number(std::numeric_limits<T>::min()) && number <= Number(std::numeric_limits<T>::max());
}

}  // namespace

bool fits(const Variable& place, const Value& value) {
    const Number number = value.asNumber();
    switch (place.kind) {
        case Kind::byte:
            return within<std::uint8_t>(number.rounded(0));
        case Kind::shortInt:
            return within<std::int16_t>(number.rounded(0));
        case Kind::longInt:
            return within<std::int32_t>(number.rounded(0));
        case Kind::decimal: {
            // The digits left before the point set the limit: width 5 with 2 places gives 1000, so
            // 999.99 fits, while 999.999 rounds to 1000.00 and does not.
            Number limit(1);
            for (int digit = place.places; digit < place.width; ++digit) limit = limit * 10;
            return abs(number.rounded(place.places)) < limit;
        }
        default:
            return true;
    }
}

}  // namespace qv
