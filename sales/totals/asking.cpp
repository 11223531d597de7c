#include "runtime/windows/window.h"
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

SavedSale persist(Draft& draft, SavedSale (*save)(Draft&, const SaleAnswers&)) {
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
SavedSale holdAsking(Draft& draft) { return persist(draft, holdSale); }
