#pragma once
#include <cstdint>
#include <filesystem>
#include <functional>
#include <optional>
#include <string>

#include "reports/report_run.h"

namespace shop::reports {

enum class Spreadsheet : std::uint8_t { salesBook, sales, purchases, purchasesBook, products };

struct WrittenSpreadsheet {
    std::filesystem::path file;
    std::string leftOut;  // a message about what the book does not hold; empty when it holds all
};

/** Called with how far the work is. Returning false cancels it. */
using SheetProgress = std::function<bool(std::int64_t done, std::int64_t all)>;

/** The folder "hojas" among the station's data. */
std::filesystem::path spreadsheetFolder();

/**
 * Writes a book from one state of the database into a new file of the folder. When it is cancelled it returns nothing;
 * when it fails it throws. Neither leaves a file.
 */
[[nodiscard]] std::optional<WrittenSpreadsheet> writeSpreadsheet(Spreadsheet book, DateRange days,
                                                                 const std::filesystem::path& folder,
                                                                 const SheetProgress& progress = {});

/** Makes the five windows known to the menu. Each asks for its dates, writes its book and opens it. */
void registerSpreadsheets();

}  // namespace shop::reports
