#include "mainprog/opening.h"

#include "data/company/company.h"
#include "data/company/first_rows.h"
#include "data/company/station.h"
#include "data/company/texts.h"
#include "data/lookups/opening.h"
#include "data/tables/open.h"
#include "data/users/handoff.h"
#include "data/users/rights.h"
#include "runtime/session.h"
#include "runtime/windows/window.h"

namespace {

void remindOfMonth() {
    if (!glo->fecprohas || glo->fecprohas >= qv::Date::today()) return;
    ui::message(std::string("Se le recuerda efectuar el cierre del mes ") + texts::upperMonth(glo->fecprohas.month()) +
                    "|Verifique que el mismo no sea ejecutado en otra estación",
                ui::Icon::error, "Mensaje Recordatorio");
}

}  // namespace

std::string openProgram(const std::vector<std::string>& arguments) {
    loadStation();
    const Opened opened = openShop(qv::Session::current(), stationData(), openingOnScreen());
    if (!opened) {
        ui::message(opened.message, ui::Icon::error);
        return opened.message;
    }
    SecUsuML sec;
    if (const std::string refusal = acceptArguments(arguments, sec); !refusal.empty()) return refusal;
    prepareWork();
    CargarPermisosUsuario(sec);
    remindOfMonth();
    return {};
}

void prepareWork() {
    dct->fechaproceso = qv::Date::today();
    loadStation();
    firstRows();
    loadCompany();
    loadFiscalPrinter();
}
