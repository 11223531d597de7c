#pragma once
#include <memory>

#include "addons/request/request.h"
#include "addons/settings.h"

namespace fiscal {

struct Status {
    long long number = 0;  // the last one given to this till
    std::string serial, text;
};

/** Nobody knows whether the receipt was printed: only the printer's next number can tell. */
struct Doubt : Failure {
    using Failure::Failure;
};

/** One family of fiscal printers. Every step ends within its time-out and throws a Failure when it could not be done. */
class Driver {
  public:
    virtual ~Driver() = default;
    virtual void open() = 0;
    virtual Status status(bool returns) = 0;
    /** Returns the receipt's number. A Failure that is no Doubt leaves it unprinted once it has been cancelled. */
    virtual long long printInvoice(const FiscalInvoice& invoice) = 0;
    virtual void printLines(const Parts& lines) = 0;
    virtual void report(char kind) = 0;  // X or Z
    virtual void cancel() = 0;           // a receipt that was begun; without one nothing happens
};

std::unique_ptr<Driver> spoolFolder(const Printer& printer, const std::filesystem::path& folder);
std::unique_ptr<Driver> simulatedPrinter(const Printer& printer, const std::filesystem::path& folder);

}  // namespace fiscal
