#pragma once
#include <string>

#include "runtime/windows/window.h"

namespace shop {

/** What a caller may change in the window of two dates. */
struct DateRangeOptions {
    std::string title = "Indique fechas";
    std::string fromCaption = "Fecha desde:", toCaption = "Fecha hasta:";
    std::string note = {};                  // a line above the dates
    ui::Hook<void(ui::Window&)> more = {};  // adds controls below them
    ui::Hook<bool()> accept = {};           // the work of "Aceptar"; false keeps the window open
    bool returnsToWrongDate = false;        // the user then stands in the last date if it is missing, else in the first
};

/** Asks for two dates, and tests nothing about them by itself. True: the user accepted. */
bool PideFechadesdeHasta(qv::Date& from, qv::Date& to, DateRangeOptions options = {});

/** Refuses a missing date and a range that runs backwards. */
qv::Verdict checkDateRange(qv::Date from, qv::Date to);

/** An entry for a date that tells the user what to type when the day does not exist. */
ui::Control& dateEntry(ui::Window& w, ui::Label caption, qv::Date& date);

}  // namespace shop
