#pragma once
#include <cstdint>
#include <filesystem>
#include <functional>

#include "runtime/values/date.h"

/** The two text files that hand the shop's masters and documents to the accounting program. */
namespace shop::posting {

struct ExportRequest {
    enum Kind : std::uint8_t {
        migration,  // with the open balances
        posting     // with the invoices from one date to the other
    } kind;
    qv::Date from = {}, to = {};
};

/** Called after each line, with how many of all sections are done. Returning false cancels the export. */
using ExportProgress = std::function<bool(int done, int all)>;

/** The path of the export's file, which lies in the program folder. */
std::filesystem::path exportFile(ExportRequest::Kind kind);

/** False: it was cancelled. A failure throws qv::Error with a message for the user. Both leave the former file as it was. */
[[nodiscard]] bool writeExport(const ExportRequest& request, const ExportProgress& progress);

}  // namespace shop::posting
