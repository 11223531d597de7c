#include "data/company/company.h"
#include "data/programs/programs.h"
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
            answers.usedUp = yes;
            return yes;
    }
}

/** Ten lines that are stored with the document, for users who are to give them. */
void observe(Observaciones& obs) {
    if (!glo->observacion) return;
    const ParameML par = company();
    Observaciones typed = obs;
    Window w("Observaciones", "OBSERVACIONES");
    w.arrowsMove();
    w.group();
    for (int i = 1; i <= 10; ++i) {
        ParameML widths = par;
        const long long width =
            widths.field("LNGOBS" + std::string(i < 10 ? "0" : "") + std::to_string(i)).read().number.whole();
        w.entry(std::to_string(i) + ":", typed.field("OBS" + std::to_string(i)),
                "s" + std::to_string(width ? width : 60));
    }
    w.ok();
    w.cancel();
    if (w.run()) obs = typed;
}

SavedSale persist(Draft& draft, SavedSale (*save)(Draft&, const SaleAnswers&)) {
    observe(draft.obs);
    SaleAnswers answers;
    SavedSale sale = save(draft, answers);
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

void withCalculator(Window& w) {
    if (hasProgram("Calc")) w.on(key::Ctrl + key::Shift + 'C', [] { startProgram("Calc"); });
}

bool issuedInPeriod(qv::Date& issued) {
    const qv::Date from = glo->fecprodes, to = glo->fecprohas;
    if (!from || !to || (issued >= from && issued <= to)) return true;
    message("Fecha de emisión o expedición de la transacción no esta dentro del periodo.|EL periodo actual es del " +
            qv::show(from, "d06") + " al " + qv::show(to, "d06"));
    issued = dct->fechaproceso;
    return false;
}
