/*
 * Asks for ten text lines about a document and stores them in one row under its control key. The
 * window edits a copy, which replaces the caller's record only when the user confirms.
 */
#include "data/documents/observations.h"

#include "data/company/company.h"
#include "data/tables/observaciones.h"
#include "runtime/store/records.h"
#include "runtime/windows/window.h"

using namespace ui;

namespace shop {

namespace {

constexpr int lines = 10;

std::string name(int line) { return "OBS" + std::to_string(line); }

}  // namespace

bool askObservations(Observaciones& obs, bool named) {
    ParameML par = company();
    Observaciones typed = obs;
    Window w("Observaciones", "OBSERVACIONES");
    w.arrowsMove();
    w.group();
    for (int i = 1; i <= lines; ++i) {
        const std::string number = (i < 10 ? "0" : "") + std::to_string(i);
        const std::string own(qv::clip(par.field("NOMOBSERV" + number).read().text));
        const long long width = par.field("LNGOBS" + number).read().number.whole();
        w.entry(named && !own.empty() ? own : "Observación " + number, typed.field(name(i)),
                "s" + std::to_string(width ? width : 60))
            .tip("Línea " + std::to_string(i) + " de observaciones");
    }
    w.ok();
    w.cancel();
    if (!w.run()) return false;
    obs = typed;
    return true;
}

void storeObservations(const std::string& control, const Observaciones& obs) {
    Observaciones given = obs, stored;
    bool some = false;
    for (int i = 1; i <= lines; ++i) some |= !given.field(name(i)).empty();
    if (!some) return;
    stored.control = control;
    const bool there = qv::get(stored);
    // Follows the lookup, which would overwrite the new texts. All ten lines are written, so one
    // that was emptied beside a filled one is emptied in the row too.
    for (int i = 1; i <= lines; ++i) stored.field(name(i)).write(given.field(name(i)).read());
    if (there)
        qv::update(stored);
    else
        qv::insert(stored);
}

}  // namespace shop
