#include "runtime/print/printer.h"

std::string print::onPrinter(const Pages& pages, const std::vector<std::size_t>& only, const host::PrintJob& job) {
    return host::spool(pdf(pages, only), job);
}
