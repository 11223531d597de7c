#include "data/company/processing_date.h"

#include "data/company/period.h"
#include "data/company/session.h"
#include "runtime/session.h"
#include "runtime/values/picture.h"
#include "runtime/windows/window.h"

namespace shop {

namespace {

/** The date that the program took by itself. A user has chosen the processing date when it is another one. */
struct DateTaken {
    qv::Date date;
};
qv::Date& dateTaken() { return qv::Session::current().shared<DateTaken>().date; }

}  // namespace

void takeTodaysDate(qv::Date today) { dct->fechaproceso = dateTaken() = today; }

void chooseProcessingDate(qv::Date date) {
    dct->fechaproceso = date;
    dateTaken() = date == qv::Date::today() ? date : qv::Date();
}

bool isProcessingDate(qv::Date date) {
    return date == dct->fechaproceso || (date == qv::Date::today() && dct->fechaproceso == dateTaken());
}

bool offerNewDay() {
    const qv::Date today = qv::Date::today(), before = dct->fechaproceso;
    if (!before || before == today || before != dateTaken()) return false;
    const std::string now = "Hoy es " + qv::show(today, "d06");
    if (!dct->modiffec) {
        ui::message(now + ". Los documentos llevan desde ahora esta fecha.", ui::Icon::info, "Fecha de proceso");
    } else if (!ui::ask(now + ", pero la fecha de proceso es todavía " + qv::show(before, "d06") +
                            ".|¿Desea tomar la fecha de hoy?",
                        true, "Fecha de proceso")) {
        chooseProcessingDate(before);
        return false;
    }
    takeTodaysDate();
    warnIfOutsidePeriod();
    return true;
}

}  // namespace shop
