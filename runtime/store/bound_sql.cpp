/*
 * Holds every bound value in a deque owned by the statement, whose elements stay where they are as
 * it grows, so the variables in the list keep pointing at live buffers.
 */
#include "runtime/store/bound_sql.h"

namespace qv {

void BoundSql::bind(const Value& value, Kind kind, int places) {
    Landing& place = kept_.emplace_back();
    // Whole numbers also travel as decimals, 36 digits wide.
    if (kind != Kind::text && kind != Kind::memo && kind != Kind::real) kind = Kind::decimal;
    values.push_back(place.like({kind, kind == Kind::decimal ? 36 : 0, places, nullptr}));
    values.back().write(value);
}

void BoundSql::bindCopy(const Variable& value) {
    Landing& place = kept_.emplace_back();
    values.push_back(place.like(value));
    if (value.isText())
        place.text = *static_cast<const std::string*>(value.data);  // not cut: what is too long is refused later
    else
        values.back().write(value.read());
}

}  // namespace qv
