/*
 * Issues bills of exchange for the customer of the account window. The shared bill fields hold the
 * plan and call back into this page when the count or the amount is accepted or the user leaves
 * them. enter() sets the proposed seller and date before restarting those fields, and issue()
 * checks, confirms, saves, optionally prints and then enters again. One save attempt is kept from
 * entering the page until the next entry, so a repeated try after a failure passes the same
 * object.
 */
#include "data/documents/leaving.h"
#include "receivables/rules/bills.h"
#include "receivables/windows/account_window.h"
#include "reports/reports.h"
#include "runtime/store/records.h"
#include "sales/totals/bill_fields.h"

using namespace ui;

namespace shop::receivables {

namespace {

constexpr sales::BillsUse issuing{
    .countCaption = "Nro. Letras de cambio:",
    .issuedCaption = "Fec. Emis/exped:",
    .adjusted = "El monto total de los giros o letras de cambio es diferente al monto inicial. El mismo será ajustado",
    .typedAmount = true,
    .issuedInPeriod = false,
    .firstDueAfterIssue = true,
    .form = {"UpdateGiros", "Giros", "Aceptar", "Cancelar", true}};

/** Bills of exchange for an amount that is typed. They settle nothing. */
class BillsPage : public AccountPage {
  public:
    explicit BillsPage(AccountWindow& account);
    void enter() override;

  private:
    void warnAboveLimit() const;
    void issue();

    AccountWindow& window_;
    Window& w_;
    sales::BillFields bills_{w_, issuing};
    SaveAttempt attempt_;
    std::uint8_t print_ = 0;
};

BillsPage::BillsPage(AccountWindow& account) : window_(account), w_(account.w) {
    w_.column(1);
    w_.group();
    bills_.addTerms();
    Control& print = w_.option("¿ Imprimir Giros o letras de cambio?:", print_, {{"Si", 1}, {"No", 0}});
    w_.column(1);
    bills_.addList();
    // The page's main command; asMain() records it so that the window can make it the filled
    // button each time this page opens.
    Control& accept = window_.asMain(window_.command("&Aceptar", [this] { issue(); }).icon("check"));
    for (const int on : {key::Enter, key::Tab}) print.on(on, [this, &accept] { w_.focus(accept); });
    onBack(accept, [this, &print] { w_.focus(print); });
    window_.command("&Cancelar", [this] { window_.askCustomer(); }).icon("x");
    bills_.countAccepted = [this] {  // the page can have stood open since yesterday
        // Equal dates mean that the user has kept the proposal, so both move to the current one.
        // If both say 5 March and the next document would be dated 6 March, both become 6 March; a
        // typed 1 March differs from the proposal and stays.
        if (bills_.plan.fecha == bills_.proposed.fecha)
            bills_.proposed.fecha = bills_.plan.fecha = dateOfNextDocument();
    };
    bills_.leave = [this] { window_.showMovements(); };
    bills_.amountAccepted = [this] { warnAboveLimit(); };
}

void BillsPage::enter() {
    w_.focus(bills_.firstField());
    Vendedores ven;
    ven.codven = window_.customer.codven;
    qv::getOrClear(ven);
    // The code is taken from the seller's row after the lookup, not directly from the customer.
    bills_.proposed.vendedor = ven.codven;
    bills_.proposed.fecha = dateOfNextDocument();
    bills_.startAgain();
    // A new entry is a new document, so it must not continue the previous save attempt.
    attempt_ = {};
    print_ = 0;
}

void BillsPage::warnAboveLimit() const {
    const ProCliML& pro = window_.customer;
    // This only warns and does not stop the issue. A limit of zero counts as no limit, and the
    // bills' total is compared alone, without the customer's present balance: 1200 against a limit
    // of 1000 warns.
    if (pro.percredito && pro.limitecre && bills_.total() > pro.limitecre)
        message("El monto total de giros o letras de cambio excede del límite de crédito");
}

void BillsPage::issue() {
    if (!bills_.ensureComplete() || !confirmDate(w_, bills_.plan.fecha)) return;
    // The focus is placed before the question, so the user is back on the collector after
    // answering no or after a failed save.
    w_.focus(bills_.collectorField());
    if (!ask("Desea actualizar la información existente.")) return;
    const Saved saved = saveAndTell([this] { return issueBills(window_.customer.codigo.str(), bills_.plan, attempt_); },
                                    "Un momento por favor...");
    if (!saved) return;
    // The fields are restarted before printing, so a printing failure does not leave the issued
    // plan on the page.
    bills_.startAgain();
    if (print_) reports::printBills(saved.first.controlgir.str());
    afterSaving("", [this] { enter(); });
}

}  // namespace

std::unique_ptr<AccountPage> billsPage(AccountWindow& account) { return std::make_unique<BillsPage>(account); }

}  // namespace shop::receivables
