/*
 * Brings the program from its arguments to the point where the main window can open. The order
 * matters: station, database, user, settings, then his rights. A failure up to the user ends the
 * opening, while the later checks of VAT rates and month only show a message.
 */
#include "mainprog/opening.h"

#include <optional>

#include "data/company/company.h"
#include "data/company/period.h"
#include "data/company/station.h"
#include "data/company/tax_rates.h"
#include "data/company/texts.h"
#include "data/database/open.h"
#include "data/database/opening_dialogs.h"
#include "data/programs/start.h"
#include "data/users/handoff.h"
#include "data/users/rights.h"
#include "data/users/user_presence.h"
#include "runtime/session.h"
#include "runtime/windows/window.h"

namespace shop::mainprog {

namespace {

void remindOfMonth() {
    // Silent without a date and through the last day itself: with March 31 the reminder first
    // comes on April 1.
    if (!glo->fecprohas || glo->fecprohas >= qv::Date::today()) return;
    ui::message(std::string("Se le recuerda efectuar el cierre del mes ") + texts::upperMonth(glo->fecprohas.month()) +
                    "|Verifique que el mismo no sea ejecutado en otra estación" + periodAdvice(),
                ui::Icon::error, "Mensaje Recordatorio");
}

}  // namespace

qv::Verdict openProgram(const std::vector<std::string>& arguments) {
    // Optional, so that the notice can be taken away before a message or the main window appears.
    std::optional<ui::Wait> starting("Un momento por favor ....iniciando sistema...");
    loadStation();
    Opening talk = openingOnScreen();
    // Once the arguments have been vouched for, the answer is kept; a refusal is asked again at
    // the next call.
    talk.mayChange = [&arguments, known = false](qv::Connection& database) mutable {
        known = known || vouchesFor(database, arguments);
        return known;
    };
    const Opened opened = openShop(qv::Session::current(), stationData(), talk);
    talk = {};  // with its notice
    // Tested before the general failure, because this one goes back without a message on the
    // screen.
    if (opened.result == Opened::notAllowed) return "the database is missing or old, and does not vouch for the user";
    if (!opened) {
        starting.reset();
        ui::message(opened.message, ui::Icon::error);
        return opened.message;
    }
    SecUsuML sec;
    if (const qv::Verdict verdict = acceptArguments(arguments, sec); verdict.refused()) return verdict;
    prepareWork();
    CargarPermisosUsuario(sec);
    notePresence();
    starting.reset();
    if (const qv::Verdict rates = checkVatRates(); rates.refused()) ui::message(rates.why(), ui::Icon::error);
    remindOfMonth();
    return {};
}

void prepareWork() {
    prepareShop();
    loadFiscalPrinter();
}

}  // namespace shop::mainprog
