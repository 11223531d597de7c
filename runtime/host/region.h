#pragma once
#include <string>

namespace host {

/** The country that this computer is set to, as two letters: "PA"; empty when it tells none. */
std::string region();

}  // namespace host
