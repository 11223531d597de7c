/*
 * Asks for two dates in a window and judges a range. The window does not call checkDateRange
 * itself; a caller that wants the test makes it in options.accept.
 */
#include "data/company/date_range.h"

#include <utility>

namespace shop {

bool PideFechadesdeHasta(qv::Date& from, qv::Date& to, DateRangeOptions options) {
    ui::Window w(options.title);
    if (!options.note.empty()) w.text(options.note);
    ui::Control& first = dateEntry(w, options.fromCaption, from);
    ui::Control& last = dateEntry(w, options.toCaption, to);
    if (options.more) options.more(w);
    w.save("&Aceptar", [&] {
        if (!options.accept || options.accept()) return true;
        // A first date without a last one leads to the last; a range that runs backwards leads to
        // the first.
        if (options.returnsToWrongDate) w.focus(from && !to ? last : first);
        return false;
    });
    w.cancel("&Cancelar");
    return w.run();
}

qv::Verdict checkDateRange(qv::Date from, qv::Date to) {
    if (!from) return "No ha indicado la fecha desde.";
    if (!to) return "No ha indicado la fecha hasta.";
    // Equal dates pass, so a range may be a single day.
    if (to < from) return "La fecha hasta no puede ser anterior a la fecha desde.";
    return {};
}

ui::Control& dateEntry(ui::Window& w, ui::Label caption, qv::Date& date) { return w.entry(caption, date, "d06"); }

}  // namespace shop
