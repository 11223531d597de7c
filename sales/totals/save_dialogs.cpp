#include "runtime/windows/window_options.h"
#include "sales/totals/windows.h"

using namespace ui;

namespace shop::sales {

namespace {

using Consume = SaleAnswers::Consume;
using Save = SavedSale (*)(Draft&, const SaleAnswers&);

/**
 * Asks the question of a save and notes the answer. An Enter that was meant for the summary after it is none. False: the
 * cashier prefers not to save.
 */
bool answer(const SavedSale& sale, SaleAnswers& answers) {
    const bool yes = askInHaste(sale.question, {.enter = 2});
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

SavedSale attempt(Draft& draft, Save save, const SaleAnswers& answers) {
    const Wait wait("Un momento por favor.....", "Procesando transacciones.....");
    return save(draft, answers);
}

SavedSale persist(Draft& draft, Save save) {
    SaleAnswers answers;
    SavedSale sale = attempt(draft, save, answers);
    while (sale.ask != SavedSale::nothing) {
        if (!answer(sale, answers)) return {};
        sale = attempt(draft, save, answers);
    }
    if (!sale) message(sale.refused, Icon::error);
    for (const std::string& note : sale.notes) message(note);
    return sale;
}

}  // namespace

SavedSale saveAsking(Draft& draft) { return persist(draft, saveSale); }

SavedSale holdAsking(Draft& draft) {
    if (const qv::Verdict verdict = checkHolding(draft); verdict.refused()) {
        message(verdict.why());
        return {};
    }
    // The keys that finish a sale lead here when one Esc was too many. Its Enter must not put the sale away.
    if (!askInHaste("¿Desea guardar como factura en espera?")) return {};
    return persist(draft, holdSale);
}

}  // namespace shop::sales
