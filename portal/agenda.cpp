/*
 * Edits a user's notes and contacts, shows the reminders that are due, and moves a selected day to
 * another month or year. The two forms work on the record that the caller passes in and put the
 * current user into it when it is new. The reminders are read by key for that same user. Both date
 * functions end in dayOrLast, which keeps the result within the month.
 */
#include "portal/agenda.h"

#include <algorithm>

#include "data/company/session.h"
#include "runtime/store/records.h"
#include "runtime/values/picture.h"
#include "runtime/windows/browse.h"

using namespace ui;

namespace shop::portal {

bool Update_VarAgenda(Request request, VarAgenda& varag) {
    // The user field is locked in the form, so a new record gets its owner here. An existing one
    // keeps the owner it has.
    if (request == Request::Insert) varag.coduser = glo->coduser;
    Form w("Mantenimiento agenda", request, varag);
    w.titles("Agregando Agenda", "Modificando Agenda", "View Record");
    w.entry("&Usuario:", varag.coduser).locked();
    w.entry("Fecha:", varag.fechaagenda);
    auto& text = w.entry("Mensaje:", varag.textoagenda);
    w.check("¿Notificar?", varag.notificar).tip("Notificar al vencimiento");
    w.save("Aceptar", {});
    w.cancel("Cancelar");
    w.focus(text);
    return w.run();
}

bool Update_DirectorioTLF(Request request, VarDirectorio& vardi) {
    if (request == Request::Insert) vardi.coduser = glo->coduser;
    Form w("Mantenimiento directorio", request, vardi);
    w.titles("Agregando Directorio", "Modificando Directorio", "View Record");
    w.entry("&Usuario:", vardi.coduser).locked();
    w.entry("Nombre:", vardi.nombredir);
    w.entry("Empresa:", vardi.empresadir);
    w.entry("Tlf.(1):", vardi.telf_dir1);
    w.entry("Tlf.(2):", vardi.telf_dir2);
    w.entry("Correo:", vardi.correo_dir);
    w.save("Aceptar", {});
    w.cancel("Cancelar");
    return w.run();
}

void RecordatoriosAgenda() {
    VarAgenda varag;
    // The user and the mark are set before the first read, since the search by two key fields
    // starts from them.
    varag.coduser = glo->coduser;
    varag.notificar = true;
    const qv::Date today = qv::Date::today();
    for (bool more = qv::first(varag, VarAgenda::keyvarag02, 2); more;
         more = qv::next(varag, VarAgenda::keyvarag02, 2)) {
        // Skips a later reminder instead of ending the loop, so the result does not depend on the
        // order of the dates.
        if (varag.fechaagenda > today) continue;
        if (ask("Tiene notificación de mensaje. Desea verlo?", false, "Solicitud de confirmación"))
            message("Fecha: " + qv::show(varag.fechaagenda, "d06") + "|Mensaje: " + varag.textoagenda, Icon::info,
                    "Notificación del centro de mensajes");
    }
}

/** That day of the month, or the last day of a shorter month. */
static qv::Date dayOrLast(int year, int month, int day) {
    // For day 31 in February 2023, February 1 plus 30 days is March 3, and the day before March 1
    // is February 28; the smaller one wins. An invalid first day is returned as it is.
    const qv::Date first(year, month, 1);
    return first ? std::min(first + (day - 1), first.addMonths(1) - 1) : first;
}

// Month 13 gives 24 % 12 + 1 = 1 and month 0 gives 11 % 12 + 1 = 12, both in the same year. This
// holds from month -11 upwards.
qv::Date inMonth(qv::Date day, int month) { return dayOrLast(day.year(), (month + 11) % 12 + 1, day.dayOfMonth()); }

qv::Date inYear(qv::Date day, int year) {
    // February 29 becomes February 28 in a common year. A year outside the limits is moved to the
    // nearer one, so 10000 gives 9998.
    return dayOrLast(std::clamp(year, 1801, 9998), day.month(), day.dayOfMonth());
}

}  // namespace shop::portal
