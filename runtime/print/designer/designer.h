#pragma once
#include "runtime/print/report.h"

namespace print {

/**
 * Opens the designer on the format of a request and returns when it is left; one at a time in a program. The format is
 * saved as the request's file; a name that ends with a slash is the folder for a new one, and an empty format begins as a
 * plain list. Its preview runs the report with what the request's format holds by then.
 */
void design(Report& report, const Request& request);

}  // namespace print
