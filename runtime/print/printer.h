#pragma once
#include "runtime/host/printers.h"
#include "runtime/print/pages.h"

namespace print {

/**
 * Prints pages in the form that this system's printers take; without a list all of them. Answers what went wrong, in words
 * for the user; empty: the spooler has them.
 */
std::string onPrinter(const Pages& pages, const std::vector<std::size_t>& only, const host::PrintJob& job);

}  // namespace print
