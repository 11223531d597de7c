#pragma once
#include <functional>

#include "runtime/store/connection.h"

namespace print {

/**
 * Reads on a thread of its own, while this one asks `goOn` several times a second. When that answers false, the query is
 * cancelled, and so the result is false. What the reading throws otherwise is thrown here.
 */
[[nodiscard]] bool readCancellably(qv::Connection& connection, const std::function<void()>& read,
                                   const std::function<bool()>& goOn);

}  // namespace print
