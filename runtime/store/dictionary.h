#pragma once
#include "runtime/store/table.h"

namespace qv {

/** The field that formulas and print formats call "PRO:NOMBRE", with its caption and picture; null: there is none. */
const Column* findField(std::string_view name);

}  // namespace qv
