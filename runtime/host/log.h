#pragma once
#include <string_view>

namespace host {

/** Adds a line with the time to Quorvis.log, in this user's settings folder. Never pass it a secret. */
void log(std::string_view what);

}  // namespace host
