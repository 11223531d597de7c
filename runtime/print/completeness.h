#pragma once
#include "runtime/print/format.h"

namespace print {

/** No band has anything to print, as in a file that was cut off. */
bool printsNothing(const Format& format);

}  // namespace print
