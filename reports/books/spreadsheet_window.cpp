/*
 * Puts the spreadsheet exports behind menu procedures, each with a date window.
 * registerSpreadsheets registers one procedure for each entry of the table, and all of them run
 * exportSpreadsheet. The date window calls back into accept, which checks the days, remembers them
 * and writes the file under a progress window that can be cancelled. After that the user is told
 * what was left out, and the file is opened.
 */
#include <optional>
#include <utility>

#include "data/company/date_range.h"
#include "data/company/session.h"
#include "data/menu/registry.h"
#include "reports/books/printed_books.h"
#include "reports/books/spreadsheets.h"
#include "runtime/host/files.h"
#include "runtime/host/programs.h"
#include "runtime/store/long_work.h"
#include "runtime/windows/window.h"

namespace shop::reports {

namespace {

struct SpreadsheetWindow {
    const char* procedure;
    Spreadsheet book;
    // With unused nothing is checked, given wants both days, and inOrder also refuses an end
    // before the start.
    enum Dates { unused, given, inOrder } dates;
    const char* title = "Indique fechas";
    const char* note = "";
};

constexpr SpreadsheetWindow windows[] = {
    {"Excel_Libro_Ventas_Win", Spreadsheet::salesBook, SpreadsheetWindow::inOrder},
    {"ExcelVentas_Win", Spreadsheet::sales, SpreadsheetWindow::given},
    {"ExcelCompras_Win", Spreadsheet::purchases, SpreadsheetWindow::given},
    {"ExcelLibroCompras_Win", Spreadsheet::purchasesBook, SpreadsheetWindow::given},
    {"Excel_Inventario_Win", Spreadsheet::products, SpreadsheetWindow::unused, "Exportar a excel",
     "Este proceso migra los productos a Excel"}};

std::optional<DateRange> lastChosen;  // in any of the windows, which all run on the thread of the menu

qv::Verdict checkDates(DateRange days, SpreadsheetWindow::Dates need) {
    if (need == SpreadsheetWindow::unused) return {};
    if (!days.from) return "No ha indicado la fecha inicial del proceso.";
    if (!days.to) return "No ha indicado la fecha final del proceso.";
    if (need == SpreadsheetWindow::inOrder && days.to < days.from) return "Las fechas indicadas son erróneas.";
    return {};
}

/** Nothing: the user cancelled, or was told what failed. */
std::optional<WrittenSpreadsheet> writeWithProgress(Spreadsheet book, DateRange days) {
    try {
        // Both objects are destroyed before the catch block shows an error.
        const qv::LongWork longWork;
        ui::Wait wait("Un momento por favor...", "Procesando su información..");
        wait.cancellable();
        return writeSpreadsheet(book, days, spreadsheetFolder(),
                                [&](std::int64_t done, std::int64_t all) { return wait.progress(done, all); });
    } catch (const std::exception& error) {
        ui::showError(error);
        return std::nullopt;
    }
}

bool exportSpreadsheet(const SpreadsheetWindow& window) {
    // Shared by reference with the date window, which edits the days, and with accept, which reads
    // them.
    DateRange days = lastChosen.value_or(DateRange{glo->fecprodes, glo->fecprohas});
    std::optional<WrittenSpreadsheet> written;
    const auto accept = [&] {
        if (const qv::Verdict verdict = checkDates(days, window.dates); verdict.refused()) {
            ui::message(verdict.why(), ui::Icon::info, "Mensaje de Advertencia");
            return false;
        }
        // Set before the writing starts, so the same days are offered again after an export that
        // was cancelled or failed.
        lastChosen = days;
        written = writeWithProgress(window.book, days);
        return written.has_value();
    };
    DateRangeOptions options{.title = window.title,
                             .fromCaption = "Fecha Desde:",
                             .toCaption = "Fecha Hasta:",
                             .note = window.note,
                             .accept = accept,
                             .returnsToWrongDate = true};
    if (!PideFechadesdeHasta(days.from, days.to, std::move(options))) return false;
    // This relies on the window returning true only after accept did, because accept answers true
    // only when written holds a value.
    tellLeftOut(written->leftOut);
    if (const std::string file = host::fromPath(written->file); !host::open(file))
        ui::message("El archivo «" + file + "» está listo, pero ningún programa lo abre.", ui::Icon::info);
    return true;
}

}  // namespace

void registerSpreadsheets() {
    // The procedure may keep this reference, since the table is static and outlives the call.
    for (const SpreadsheetWindow& window : windows)
        registerProcedure(window.procedure, [&window] { return exportSpreadsheet(window); });
}

}  // namespace shop::reports
