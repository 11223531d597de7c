/*
 * Lets the clerk plan bills of exchange for a customer's marked documents and saves the plan. The
 * amount to finance is the total of the marks. The callback given to planBills checks the date,
 * asks for it to be confirmed and then saves; its outcome stays in `saved`, which decides on the
 * printing and the return value.
 */
#include "receivables/rules/bills.h"
#include "receivables/windows/procedures.h"
#include "receivables/windows/shared_fields.h"
#include "sales/selling/after_sale.h"
#include "sales/totals/bill_fields.h"

using namespace ui;

namespace shop::receivables {

namespace {

constexpr sales::BillsUse financing{
    .countCaption = "Nro. Giros o letras de cambio:",
    .issuedCaption = "Fecha Emisión o expedición:",
    .adjusted = "El monto total de los giros o letras es diferente al monto inicial. El mismo será ajustado",
    .typedAmount = false,
    .issuedInPeriod = false,
    .firstDueAfterIssue = false,
    .form = {"UpdateGirosNC", "Giros", "Aceptar", "Cancelar", false}};

}  // namespace

bool Pagocongiros_Win(const ProCliML& customer, const std::vector<OpenItem>& documents) {
    Window w("Emisión giros o letras de cambio");
    sales::BillFields bills(w, financing);
    bills.proposed.descripgir = "Financiamiento facturas ";
    bills.proposed.fecha = dateOfNextDocument();
    bills.financed = markedTotal(documents);
    // Lives outside the callback, so that a repeated try hands financeDocuments the same attempt.
    SaveAttempt attempt;
    Saved saved;
    sales::planBills(w, bills, [&] {
        if (!w.passes({checkSettlingDate(documents, bills.plan.fecha), bills.plan.fecha})) return false;
        if (!confirmDate(w, bills.plan.fecha)) return false;
        saved = saveAndTell([&] { return financeDocuments(customer.codigo.str(), documents, bills.plan, attempt); });
        // An outdated attempt answers true here just as a save does, but without a save the
        // function still returns false.
        return saved || saved.outdated;
    });
    if (saved) sales::offerToPrintBills(saved.first.controlgir.str());
    return static_cast<bool>(saved);
}

}  // namespace shop::receivables
