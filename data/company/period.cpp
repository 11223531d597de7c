#include "data/company/period.h"

#include "data/company/session.h"
#include "data/users/permissions.h"
#include "runtime/store/records.h"
#include "runtime/store/sql.h"
#include "runtime/values/picture.h"
#include "runtime/windows/window.h"

namespace shop {

namespace {

Period periodLastRead() { return {glo->fecprodes, glo->fecprohas}; }

qv::Date readClosingDate() {
    const qv::Table& table = ParameML::description();
    qv::Statement& statement =
        qv::connectionOf(table).prepared("SELECT " + qv::sql::quotedName("FECCIERRE") + " FROM " +
                                         qv::sql::name(table) + " WHERE " + qv::sql::quotedName("CONTROL") + "=1");
    qv::Date closing = glo->feccierre;
    statement.run();
    statement.next({closing});
    statement.close();
    return closing;
}

/** While the server is away, the date that was read last holds: the saving that follows tells of the outage. */
qv::Date storedClosingDate() {
    try {
        return readClosingDate();
    } catch (const qv::DbError& error) {
        if (error.kind != qv::Fail::lost) throw;
        qv::logError("openPeriod", error);
        return glo->feccierre;
    }
}

}  // namespace

bool Period::contains(qv::Date date) const { return date && (!from || !to || (date >= from && date <= to)); }

std::string Period::text() const { return "del " + qv::show(from, "d06") + " al " + qv::show(to, "d06"); }

qv::Date endOfMonth(qv::Date date) { return date ? qv::Date(date.year(), date.month(), 1).addMonths(1) - 1 : date; }

Period periodAfter(qv::Date closing) {
    if (!closing) return {};
    const qv::Date first = endOfMonth(closing) + 1;
    return {first, endOfMonth(first)};
}

Period openPeriod() {
    if (const qv::Date closing = storedClosingDate(); closing != glo->feccierre) {
        const Period period = periodAfter(closing);
        glo->feccierre = closing;
        glo->fecprodes = period.from;
        glo->fecprohas = period.to;
    }
    return periodLastRead();
}

bool isInOpenPeriod(qv::Date date) { return openPeriod().contains(date); }

std::string periodAdvice() {
    const Period period = periodLastRead();
    if (!dct->fechaproceso || period.contains(dct->fechaproceso)) return "";
    if (period.contains(qv::Date::today()))
        return "|La fecha de proceso, " + qv::show(dct->fechaproceso, "d06") +
               ", no es la de hoy. Para tomar la de hoy, vuelva al menú principal y " +
               (dct->modiffec ? "cámbiela con Alt+F." : "entre de nuevo con Alt+U.");
    return std::string(may::configure()
                           ? "|Para abrir otro mes, cambie"
                           : "|Para abrir otro mes, pida a un usuario con acceso a la configuración que cambie") +
           " la fecha del último cierre mensual en «Datos generales > Configuración > Parámetros generales», pestaña "
           "«Financieros - Otros».";
}

void warnIfOutsidePeriod() {
    const Period period = openPeriod();
    if (const std::string advice = periodAdvice(); !advice.empty())
        ui::message("El periodo actual es " + period.text() + ": no se pueden guardar documentos con fecha " +
                    qv::show(dct->fechaproceso, "d06") + "." + advice);
}

}  // namespace shop
