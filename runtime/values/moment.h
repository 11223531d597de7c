#pragma once
#include <string>

#include "runtime/values/date.h"

namespace qv {

/** A day and a time of it that were read together: read one after the other, midnight could come between them. */
struct Moment {
    Date date;
    Time time;

    /** By this computer's clock. */
    static Moment now();
    std::string text() const;  // "2026-03-05 21:07:00"
};

}  // namespace qv
