#pragma once
#include <filesystem>
#include <string>
#include <vector>

namespace host {

/** The printers that this system knows, the usual one first. */
std::vector<std::string> printers();

struct PrintJob {
    std::string title;
    std::string printer;  // empty: the usual one
    int copies = 1;
    int paper = 0;  // its number in the station's settings, 0 = as the printer is set
};
/** Hands a PDF file over to the system's spooler. Answers what went wrong, in words for the user; empty: it has it. */
std::string spool(const std::filesystem::path& pdf, const PrintJob& job);

}  // namespace host
