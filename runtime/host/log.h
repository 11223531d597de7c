#pragma once
#include <string_view>

namespace host {

/** A line for whoever looks into a failure, with its time, in Quorvis.log of this user's settings. Never a secret. */
void log(std::string_view what);

}  // namespace host
