#pragma once
#include <string_view>

#include "runtime/host/printers.h"

namespace host {

/** Hands a PDF or a text over to the system's spooler. Answers what went wrong; empty: the spooler has it. */
std::string spool(std::string_view document, const PrintJob& job);

}  // namespace host
