/*
 * Shows one catalogue event for reading, or edits the condition and amount of one subscription.
 * Both forms are bound to the caller's record and share one list of conditions.
 */
#include "mainprog/notifications/recipients.h"
#include "runtime/windows/browse.h"

using namespace ui;

namespace shop::mainprog {

namespace {

// The numbers are what por_mas_menos holds: 1 is shown as «Por más de», 2 as «Por menos de».
std::vector<Choice> conditions() { return {{"No válida", 0}, {"Por más de", 1}, {"Por menos de", 2}}; }

/** A large sale and a large cheque are told to each user by his own maximum. */
bool needsMaximum(const SecUsuDNotify& secd) { return secd.nrosuscripcion == 60 || secd.nrosuscripcion == 90; }

}  // namespace

void Update_base_Notify(SecUsuBNotify& secb) {
    Form w("Evento de notificación", Request::View, secb);
    w.entry("Tipo:", secb.tipomodulo);
    w.entry("Nro.:", secb.nrosuscripcion, "n3");
    w.entry("Evento:", secb.eventosuscripcion);
    w.option("Validar por cantidad o monto", secb.por_mas_menos, conditions());
    w.entry("Cantidad o monto:", secb.montoavalidar, "n-23.2");
    w.run();
}

bool Update_Detalle_DNotify(Request request, SecUsuDNotify& secd) {
    // Refused before a window is built, since a subscription needs an event from the catalogue.
    if (request == Request::Insert) {
        message("Para agregar una suscripción, elija un evento de la lista «Disponibles».");
        return false;
    }
    Form w("Notificaciones por usuario", request, secd);
    w.asks("¿Desea borrar la suscripción a «" + secd.eventosuscripcion + "»?");
    w.group("Detalle de notificación por usuario");
    w.entry("&Usuario:", secd.coduser);
    w.entry("Tipo:", secd.tipomodulo);
    w.entry("Nro.:", secd.nrosuscripcion, "n3");
    w.entry("Evento:", secd.eventosuscripcion);
    w.option("Validar por cantidad o monto", secd.por_mas_menos, conditions());
    w.entry("Cantidad o monto:", secd.montoavalidar, "n12.2b");
    // Decided once, while the form is built: number 60 shows the warning, number 61 hides it.
    w.text("Este evento solo se envía con la condición «Por más de».").tone(Tone::warning).hidden(!needsMaximum(secd));
    return w.run();
}

}  // namespace shop::mainprog
