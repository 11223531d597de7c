/*
 * Saves a sale by trying, asking and trying again: the save function gets the answers known so
 * far, and while it returns a question, the cashier's reply is noted and the call repeated. Saving
 * and holding share that loop; holding first refuses drafts that are not fit for it and asks for a
 * confirmation. The date check at the end stands apart and compares an issue date with the period
 * kept in glo.
 */
#include "data/company/session.h"
#include "data/documents/observations.h"
#include "runtime/values/picture.h"
#include "sales/totals/windows.h"

using namespace ui;

namespace {

using Consume = SaleAnswers::Consume;

/** False: the cashier prefers not to save. */
bool answer(const SavedSale& sale, SaleAnswers& answers) {
    const bool yes = ask(sale.question, false, "Mensaje de Confirmación");
    switch (sale.ask) {
        case SavedSale::aboutOrders:
            answers.orders = yes ? Consume::consume : Consume::keep;
            return true;
        case SavedSale::aboutQuotes:
            answers.quotes = yes ? Consume::consume : Consume::keep;
            return true;
        default:
            // A no about orders or quotes is an answer and the save goes on; here it gives the
            // save up.
            answers.usedUp = yes;
            return yes;
    }
}

SavedSale persist(Draft& draft, SavedSale (*save)(Draft&, const SaleAnswers&)) {
    if (glo->observacion) askObservations(draft.obs);
    SaleAnswers answers;
    SavedSale sale = save(draft, answers);
    // The answers gathered so far go along with every new call, so an earlier reply is not lost
    // when a second question comes.
    while (sale.ask != SavedSale::nothing) {
        if (!answer(sale, answers)) return {};
        sale = save(draft, answers);
    }
    if (!sale) message(sale.refused, Icon::error);
    for (const std::string& note : sale.notes) message(note);
    return sale;
}

}  // namespace

SavedSale saveAsking(Draft& draft) { return persist(draft, saveSale); }

SavedSale holdAsking(Draft& draft) {
    const Totals& totals = draft.totals();
    // Only the first reason that applies is told.
    const char* const refused =
        totals.fromNotes        ? "Existen productos provenientes de Notas de Entrega no se puede guardar."
        : totals.missingSerials ? "Existen productos a los cuales no se le han asignados los seriales."
        : totals.missingPrices
            ? "Existen productos provenientes de un pedido a los cuales no se le han asignado los datos."
            : nullptr;
    if (refused) return message(refused, Icon::warning, "Mensaje de Advertencia"), SavedSale();
    if (!ask("¿Desea guardar como factura en espera?", true, "Mensaje de Confirmación")) return {};
    return persist(draft, holdSale);
}

bool issuedInPeriod(qv::Date& issued) {
    const qv::Date from = glo->fecprodes, to = glo->fecprohas;
    // If either limit is missing, any date passes; otherwise both end days belong to the period.
    if (!from || !to || (issued >= from && issued <= to)) return true;
    message("Fecha de emisión o expedición de la transacción no esta dentro del periodo.|EL periodo actual es del " +
            qv::show(from, "d06") + " al " + qv::show(to, "d06"));
    // The caller's date is replaced although the result is false, so the process date is what he
    // has to go on with.
    issued = dct->fechaproceso;
    return false;
}
