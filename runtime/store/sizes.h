#pragma once
#include <cstddef>

#include "runtime/values/variable.h"

namespace qv {

/** The bytes that a number of this kind takes in a record. It is 0 for texts, which keep their own length. */
constexpr std::size_t bytesOf(Kind kind) {
    switch (kind) {
        case Kind::flag:
        case Kind::byte:
            return 1;
        case Kind::shortInt:
            return 2;
        case Kind::longInt:
        case Kind::date:
        case Kind::time:
            return 4;
        case Kind::real:
            return 8;
        case Kind::decimal:
            return sizeof(Wide);
        default:
            return 0;
    }
}

}  // namespace qv
