#pragma once
#include <deque>
#include <string>
#include <string_view>
#include <vector>

#include "runtime/values/variable.h"

namespace qv {

/** A typed buffer into which the database puts a value. */
struct Landing {
    Wide number = 0;
    std::string text;
    Variable like(const Variable& field) {
        return {field.kind, field.width, field.places, field.isText() ? static_cast<void*>(&text) : &number};
    }
};

/** An SQL statement under construction, with the values bound to it. */
struct BoundSql {
    std::string text;
    std::vector<Variable> values;
    bool narrowed = false;

    BoundSql& operator+=(std::string_view words) {
        text += words;
        return *this;
    }
    /** Begins a further condition. */
    BoundSql& condition() {
        text += narrowed ? " AND " : " WHERE ";
        narrowed = true;
        return *this;
    }
    void add(const BoundSql& part) {
        text += part.text;
        values.insert(values.end(), part.values.begin(), part.values.end());
    }
    /** Keeps a value of this kind until the statement has run. Texts may be longer than their column. */
    void bind(const Value& value, Kind kind = Kind::decimal, int places = 0);
    /** Keeps a copy of a value, of the very same type. */
    void bindCopy(const Variable& value);

  private:
    std::deque<Landing> kept_;
};

}  // namespace qv
