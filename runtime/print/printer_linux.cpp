#include "runtime/host/printers_linux.h"
#include "runtime/print/printer.h"

std::string print::onPrinter(const Pages& pages, const std::vector<std::size_t>& only, const host::PrintJob& job) {
    return host::spool(pages.columns ? plainText(pages) : pdf(pages, only), job);
}
