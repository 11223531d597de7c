/*
 * Puts the bill fields into a window of their own and runs it, with the sale as one user of that
 * window. Giros_Win hands the proposal and the charges to BillFields, planBills lays out terms,
 * list and commands, and only an accepted plan is written back to the document.
 */
#include "sales/totals/bill_fields.h"
#include "sales/totals/shared_fields.h"

using namespace ui;

namespace shop::sales {

namespace {

constexpr BillsUse ofSale{
    .countCaption = "Nro. Giros o letras de cambio:",
    .issuedCaption = "Fecha Emisión o expedición:",
    .adjusted = "El monto total de los giros  o letras de cambio es diferente al monto inicial. El mismo será ajustado",
    .typedAmount = false,
    .issuedInPeriod = true,
    .firstDueAfterIssue = true,
    .form = {"UpdateGiros", "Giros...", "&Aceptar", "&Salir", false}};

}  // namespace

bool planBills(Window& w, BillFields& bills, const std::function<bool()>& finish) {
    w.arrowsMove();
    w.column(5);
    w.group();
    bills.addTerms();
    w.column(4);
    bills.addList();
    Control& accept = w.command("&Aceptar", [&] {
        if (bills.ensureComplete() && finish()) w.close(true);
    });
    paying::onBack(accept.icon("check").main(), [&] { w.focus(bills.amountField()); });
    // The list leads to this button on Esc and Tab, so it must be known before the window runs.
    bills.setAcceptButton(accept);
    bills.addChangeCommand();
    w.cancel("&Cancelar");
    bills.leave = [&] { w.close(); };
    // The plan is started only on opening, when the fields and the list it reloads exist.
    w.opened([&] { bills.startAgain(); });
    return w.run();
}

bool Giros_Win(CpdocuML& cpd, Financing& plan) {
    Window w("Emisión giros o letras de cambio");
    BillFields bills(w, ofSale);
    bills.proposed = plan;
    bills.financed = cpd.montogiros;
    bills.handling = cpd.montomanejo;
    bills.interest = cpd.montointeres;
    // BillFields works on its own copies, so a cancel leaves cpd and plan as they were.
    if (!planBills(w, bills, [] { return true; })) return false;
    cpd.montomanejo = bills.handling;
    cpd.montointeres = bills.interest;
    plan = bills.plan;
    return true;
}

}  // namespace shop::sales
