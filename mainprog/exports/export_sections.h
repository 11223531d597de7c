#pragma once
#include <cstdint>
#include <filesystem>
#include <functional>

#include "runtime/values/date.h"

/** The two text files that hand the shop's masters and documents to the accounting program. */
namespace shop::mainprog {

struct ExportRequest {
    enum Kind : std::uint8_t {
        migration,  // with the open balances
        posting     // with the invoices from one date to the other
    } kind;
    qv::Date from = {}, to = {};
};

/** Is told of each line, with the number of sections that are done and of all. False cancels the export. */
using ExportProgress = std::function<bool(int done, int all)>;

/** In the program folder. */
std::filesystem::path exportFile(ExportRequest::Kind kind);

/** False: it was cancelled. Then, and when it throws qv::Error with a message for the user, the former file stays. */
[[nodiscard]] bool writeExport(const ExportRequest& request, const ExportProgress& progress);

}  // namespace shop::mainprog
