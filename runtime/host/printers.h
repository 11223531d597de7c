#pragma once
#include <functional>
#include <string>
#include <vector>

namespace host {

/** The printers that this system knows, the usual one first. */
std::vector<std::string> printers();

/**
 * The system's own window for choosing and setting up a printer; what is set there holds for our jobs from then on.
 * `chosen` is told unless the user cancels. False: this system has no such window.
 */
bool printerDialog(const std::string& present, const std::function<void(const std::string&)>& chosen);

struct PrintJob {
    std::string title;
    std::string printer;  // empty: the usual one
    int copies = 1;
    int paper = 0;  // its number in the station's settings, 0 = as the printer is set
};

/** A printer's paper as it lies before a page, in hundredths of a millimetre. */
struct Paper {
    double width = 0, height = 0;                     // 0: the system does not tell
    double left = 0, top = 0, right = 0, bottom = 0;  // edges on which nothing can be printed
    int dots = 0;                                     // of the printer, to the inch; 0: not told
};

/** Words a printer's refusal: "La impresora «Caja» no aceptó el documento (why)." */
std::string refusal(const PrintJob& job, const std::string& why);

}  // namespace host
