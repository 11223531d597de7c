#include "runtime/host/printers.h"

std::string host::refusal(const PrintJob& job, const std::string& why) {
    const std::string printer = job.printer.empty() ? "La impresora usual" : "La impresora «" + job.printer + "»";
    return printer + " no aceptó el documento" + (why.empty() ? "." : " (" + why + ").");
}
