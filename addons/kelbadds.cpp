/*
 * Turns each exported call into one answer text: the request is parsed, a driver is made and
 * opened for the printer's family, one step is run and its result is joined with bars. Exceptions
 * end in one shared wrapper, which makes answers of them, so none crosses the C interface from the
 * work itself. Printer calls hold one mutex from parsing until their driver is gone; the service
 * calls take only the short lock on the folder's name.
 */
#include "addons/kelbadds.h"

#include <fstream>
#include <map>
#include <mutex>
#include <thread>

#include "addons/driver.h"
#include "addons/service.h"

namespace {

using namespace fiscal;

std::mutex busy;  // one request at a time reaches a printer
std::mutex folderLock;
std::filesystem::path ownFolder;

std::filesystem::path folder() {
    const std::lock_guard lock(folderLock);
    return ownFolder;
}

const struct {
    int family;
    std::unique_ptr<Driver> (*make)(const Printer&, const std::filesystem::path&);
} FAMILIES[] = {{spoolFamily, spoolFolder}, {255, simulatedPrinter}};

std::unique_ptr<Driver> openDriver(const Printer& printer) {
    // The family is compared as text, so "40" finds its driver but "040" does not. The caller gets
    // a driver that is already open.
    for (const auto& [family, make] : FAMILIES) {
        if (printer.family != std::to_string(family)) continue;
        auto driver = make(printer, folder());
        driver->open();
        return driver;
    }
    throw Failure("La impresora fiscal modelo " + printer.family + " no tiene controlador en esta instalación.");
}

std::string eightDigits(long long number) {
    const std::string digits = std::to_string(number);
    // 123 becomes "00000123"; a number of more than eight digits stays whole.
    return std::string(digits.size() < 8 ? 8 - digits.size() : 0, '0') + digits;
}

// Each thread writes only its own entry, and a map's entries stay in place when others are added.
// The reference can therefore be used after the guard is gone.
std::string& answerOfThread() {
    static std::mutex lock;
    static std::map<std::thread::id, std::string> answers;
    const std::lock_guard guard(lock);
    return answers[std::this_thread::get_id()];
}

/** Runs a request and keeps its answer for the caller. After a failure the answer is `failed` and the reason. */
template <typename Work>
const char* answer(const char* request, const char* failed, Work work) {
    std::string& text = answerOfThread();
    // Doubt is caught ahead of Failure, its base; the other way round, a doubtful receipt would be
    // answered as one not printed.
    try {
        text = work(std::string_view(request ? request : ""));
    } catch (const Doubt& doubt) { text = "2|00000000|" + answerField(doubt.what()); } catch (const Failure& failure) {
        text = failed + answerField(failure.what());  // its words are made for the cashier
    } catch (...) { text = failed + answerField("La solicitud no pudo completarse."); }
    return text.c_str();
}

// Sorts failures into "not printed" and "nobody knows". A Failure counts as unprinted only once
// cancel() has succeeded; if that fails too, the first reason goes on as a Doubt. Any other
// standard exception becomes a Doubt without a cancel.
long long printWhole(Driver& driver, const FiscalInvoice& invoice) {
    try {
        return driver.printInvoice(invoice);
    } catch (const Failure& first) {  // this reason counts, whatever follows
        try {
            driver.cancel();
        } catch (const std::exception&) { throw Doubt(first.what()); }  // the next call closes the receipt
        // Rethrows the first exception with its own type, so a Doubt stays one even after a
        // successful cancel.
        throw;
    } catch (const std::exception&) { throw Doubt("La solicitud no pudo completarse."); }
}

Parts readLines(const std::string& name) {
    std::ifstream in(windowsPath(name), std::ios::binary);
    if (name.empty() || !in) throw Failure("No se pudo leer el texto que se iba a imprimir.");
    Parts lines;
    for (std::string line; std::getline(in, line);) {
        // Lines may end in CR LF or LF; the file is read as binary, so the CR is taken off here.
        if (line.ends_with('\r')) line.pop_back();
        lines.push_back(line);
    }
    return lines;
}

}  // namespace

const char* _IfStatusFiscal(const char* request) {
    return answer(request, "0|00000000||", [](std::string_view text) {
        const std::lock_guard turn(busy);
        const Printer printer = readPrinter(text);
        const Status status = openDriver(printer)->status(printer.extra == "-1");
        return "1|" + eightDigits(status.number) + '|' + status.serial + '|' + answerField(status.text);
    });
}

const char* _IfImprimirFactura(const char* request) {
    return answer(request, "0|00000000|", [](std::string_view text) {
        const std::lock_guard turn(busy);
        // The whole invoice is read before the driver is opened, so a malformed request fails
        // without touching the printer.
        const FiscalInvoice invoice = readInvoice(text);
        return "1|" + eightDigits(printWhole(*openDriver(invoice.printer), invoice)) + "|Comprobante impreso";
    });
}

const char* _IfImprimirDocNoFiscal(const char* request) {
    return answer(request, "0|", [](std::string_view text) {
        const std::lock_guard turn(busy);
        const Printer printer = readPrinter(text);
        // The text is read first as well: a missing file begins no document.
        const Parts lines = readLines(printer.extra);
        openDriver(printer)->printLines(lines);
        return std::string("1|Documento impreso");
    });
}

const char* _IfReportesFiscales(const char* request) {
    return answer(request, "0|", [](std::string_view text) {
        const std::lock_guard turn(busy);
        const Printer printer = readPrinter(text);
        if (printer.command != "X" && printer.command != "Z") throw Failure("Los reportes fiscales son X y Z.");
        openDriver(printer)->report(printer.command[0]);
        return "1|Reporte " + printer.command + " impreso";
    });
}

const char* _feEstatusFactura(const char* request) {
    return answer(request, "-1|", [](std::string_view text) { return documentStatus(text, folder()); });
}

const char* _feFacturaElectronica(const char* request) {
    return answer(request, "-1|", [](std::string_view text) { return sendDocument(text, folder()); });
}

void _IfCarpeta(const char* name) {
    const std::lock_guard lock(folderLock);
    // A null name is taken as an empty one. Calls that have already copied the folder go on with
    // the old one.
    ownFolder = utf8Path(name ? name : "");
}
