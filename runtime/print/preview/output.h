#pragma once
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "runtime/print/report.h"

namespace print {

/** Where pages go. */
struct Destination {
    enum Kind : std::int32_t { printer, pdf, text, document } kind = printer;
    std::string device;  // a printer's name; empty = the usual one
    std::int32_t copies = 1;
    bool copiesFixed = false;  // they cannot be changed
    int paper = 0;
    std::int32_t columns = 80;  // of a text file
    bool preview = true;        // looked at first
    bool open = false;          // the file, with the desktop's program for it
    std::string folder;         // of files made without a question
    int zoom = 0;               // of the preview
    bool chosen = false;        // by the user or for him: the preview prints without asking again
};

/** The destination that this station has stored for a format's file. With one, the format prints without a question. */
std::optional<Destination> keptFor(std::string_view format);
void keep(std::string_view format, const Destination& destination);
void forget(std::string_view format);
/** Lets the user store a printer for a format. False: nothing was changed. */
bool choosePrinterFor(std::string_view format);
/** Lets the user choose this station's usual printer, for formats that have none of their own. */
void chooseUsualPrinter();

/** Makes reports ask, preview and print in the program's windows from now on. */
void useWindows();

/** Prints, or makes a file; tells what fails and lets the user try again with the same pages. */
void putOut(const std::shared_ptr<const Pages>& pages, const Destination& destination,
            const std::vector<std::size_t>& only = {});
/**
 * Opens the full preview. `chose` is called for a click on something printed, and closes the preview by answering
 * true.
 */
void show(const std::shared_ptr<const Pages>& pages, const Destination& destination,
          std::function<bool(int object)> chose = {});

}  // namespace print
