/*
 * Shows how the value of a return is divided, lets the cashier change the part paid out and the
 * means of payment, and saves the document. The GoodsReturn holds the real split; refund_ is a
 * copy for the screen and typed_ is what the cashier entered. propose() fills both, follow()
 * carries a changed amount into the GoodsReturn on each recomputation, and save() checks the
 * amount, the means and the period before it writes. When the source has changed meanwhile, save()
 * either closes the window so that the lines are looked at again, or proposes a new split.
 */
#include <algorithm>
#include <utility>

#include "data/company/session.h"
#include "data/documents/kinds.h"
#include "data/users/permissions.h"
#include "runtime/values/picture.h"
#include "sales/core/customer.h"
#include "sales/core/settlement_rows.h"
#include "sales/totals/shared_fields.h"
#include "sales/window/returns/return_dialogs.h"

using namespace ui;

namespace shop::sales::window {

using namespace paying;

namespace {

/** The total of a return, and how it splits into balance lowered, money paid out and advance. Enter saves. */
class ReturnTotals {
  public:
    ReturnTotals(Draft& draft, GoodsReturn& back, AfterSale& after);
    // The result is false unless save() succeeded, also when the cashier leaves after a failed
    // attempt.
    SaleEnd run() {
        w_.run();
        return end_;
    }

  private:
    void addSplit();
    void propose();
    Money owedElsewhere() const;
    void follow();
    void loseMeans();
    bool ensureMeansSeen();
    std::string nameOfMeans() const;
    bool ensureRefund();
    void chooseMeans();
    void save();

    bool paysOut() const { return refund_.payable > 0; }

    Draft& draft_;
    GoodsReturn& back_;
    AfterSale& after_;
    GoodsReturn::Refund refund_;  // as it is shown
    Money owed_;                  // by the customer, besides this invoice and its bills
    Money typed_;                 // to pay out
    bool meansChosen_ = false;    // in "Forma de pago"
    bool meansLost_ = false;      // by another refund since, and nobody was told
    std::uint8_t copies_ = static_cast<std::uint8_t>(glo->copias);
    SaleEnd end_;
    Window w_{"Totalizar devolución", "TotalDevolucion"};
    Control *paidOut_ = nullptr, *save_ = nullptr;
};

ReturnTotals::ReturnTotals(Draft& draft, GoodsReturn& back, AfterSale& after)
    : draft_(draft), back_(back), after_(after) {
    propose();
    w_.group();
    w_.text(kindOf(draft.kind).side == docSide::customer ? "Cliente:" : "Proveedor:", draft.cpd.nombre).size(320);
    w_.total("Total devolución:", refund_.total, money);
    if (kindOf(draft.kind).figures) addSplit();
    w_.group();
    Control& copies = w_.entry("&Copias:", copies_, "n2").size(64);
    limitCopies(w_, copies, copies_, dct->reimprimeult);
    // The means can be chosen only where the kind of document is paid net, and only while there is
    // an amount to pay out.
    if (kindOf(draft.kind).paid == SaleKindTraits::net)
        w_.command("&Forma de pago", [this] { chooseMeans(); }).icon("wallet").enableIf([this] { return typed_ > 0; });
    save_ = &w_.command("&Grabar", [this] { save(); }).icon("check").main().tip("[Enter]");
    w_.cancel("&Salir");
    // paidOut_ stays null for kinds without figures, as addSplit() is not called for them.
    for (Control* entry : {paidOut_, &copies})
        if (entry) entry->on(key::Enter, [this] { w_.post(*save_); });
    w_.computed([this] { follow(); });
    w_.opened([this] { w_.focus(paysOut() ? *paidOut_ : *save_); });
}

void ReturnTotals::addSplit() {
    const auto pays = [this] { return paysOut(); };
    const auto financed = [this] { return refund_.billsOwed > 0; };
    const auto withheld = [this] { return refund_.withheld > 0; };
    const auto owes = [this] { return owed_ > 0; };
    w_.group();
    w_.text("Retenido por el cliente:", refund_.withheld, money).size(amountWidth).showIf(withheld);
    w_.text("Rebaja del saldo:", refund_.lowered, money).size(amountWidth);
    w_.text("Giros por cobrar:", refund_.billsOwed, money).size(amountWidth).tone(Tone::warning).showIf(financed);
    w_.text("Debe en otros documentos:", owed_, money).size(amountWidth).tone(Tone::warning).showIf(owes);
    paidOut_ = &w_.entry("&Reembolso:", typed_, money).size(amountWidth).showIf(pays);
    w_.text("").beside().size(150).tone(Tone::muted).showIf(pays).captionFrom([this] { return nameOfMeans(); });
    w_.text("Queda como anticipo:", refund_.advance, money).size(amountWidth);
}

void ReturnTotals::propose() {
    loseMeans();
    back_.proposeRefund();
    refund_ = back_.refund();
    owed_ = owedElsewhere();
    // Taking over the proposed amount makes follow() see no difference, so it does not count the
    // proposal as typed.
    typed_ = refund_.paidOut;
}

/** Nothing where no money can be paid out, and for users who may not see balances. */
Money ReturnTotals::owedElsewhere() const {
    if (!paysOut() || !may::seeCustomerBalances()) return {};
    // The customer's open documents include this invoice and its bills, so these are taken off
    // beforehand. With 100 open on the invoice, 40 in bills and 60 elsewhere, -140 + 200 leaves
    // 60.
    Money owed = -back_.source().montosal - refund_.billsOwed;
    for (const Balances::Document& open : balancesOf(draft_.cpd.codigo.str(), dct->fechaproceso).documents)
        owed += open.balance;
    return owed;
}

void ReturnTotals::follow() {
    // Acts on a real change alone. Paying out the same amount again at each recomputation would
    // throw away the means the cashier chose.
    if (typed_ != back_.refund().paidOut) {
        loseMeans();
        back_.payOut(typed_);
    }
    // While the typed amount is refused, the screen keeps the last split that was accepted.
    if (back_.checkRefund().ok()) refund_ = back_.refund();
}

/** Another refund is paid out as the program proposes. */
void ReturnTotals::loseMeans() { meansLost_ = std::exchange(meansChosen_, false) || meansLost_; }

/** Tells once how another refund is paid out. */
bool ReturnTotals::ensureMeansSeen() {
    // Clears the mark while reading it, so the first save stops with the message and the second
    // goes through. With nothing to pay out there is nothing to tell.
    if (!std::exchange(meansLost_, false) || !typed_) return true;
    message("El reembolso ahora es de " + qv::show(qv::Number(typed_), "n-23.2") + " (" + nameOfMeans() +
            ").|Si se paga de otra forma, indíquela de nuevo en «Forma de pago».");
    return false;
}

std::string ReturnTotals::nameOfMeans() const {
    const CpdocuML& cpd = draft_.cpd;
    const Money& paidOut = back_.refund().paidOut;
    // Comes first because a refund of zero would equal an empty cash amount and read as "en
    // efectivo".
    if (!paidOut) return "";
    if (cpd.montoefe == paidOut) return "en efectivo";
    if (cpd.montoche == paidOut) return "en cheque";
    if (cpd.montotar == paidOut) return "en tarjeta";
    // A mixed refund names its cash part: of 100 with 30 in cash, it tells the 30 and that the
    // rest is not cash.
    return cpd.montoefe ? qv::show(qv::Number(cpd.montoefe), money) + " en efectivo, el resto no" : "en otras formas";
}

bool ReturnTotals::ensureRefund() {
    // Run directly, so that an amount typed just now is in the GoodsReturn before it is checked.
    follow();
    return !paidOut_ || w_.passes({back_.checkRefund(), typed_});
}

/** The detail works on a draft without customer, so it offers no advances and no withholdings. */
void ReturnTotals::chooseMeans() {
    if (!ensureRefund()) return;
    // This local draft hides the picture that is also called money. The detail writes to it alone,
    // so giving up there leaves the return as it was.
    Draft money(SaleKind::returned, draft_.rules);
    Payment payment(money);
    money.cpd.montopag = typed_;
    // Hands over the present means of payment, for the detail to start from.
    copyMoney(draft_.cpd, money.cpd);
    if (DetallePagoFAC(money, payment)) {
        back_.payOutAs(money.cpd);
        meansChosen_ = true;
        meansLost_ = false;
    }
    w_.focus(*save_);
}

void ReturnTotals::save() {
    if (!ensureRefund() || !ensureMeansSeen() || !inPeriod(draft_.cpd.fecemis)) return;
    after_.totalling();
    end_ = {saveAsking(draft_), std::min(copies_, mostCopies(dct->reimprimeult))};
    if (end_) return w_.close(true);
    // For other failures the window stays open with its figures, and the cashier can try again.
    if (!end_.sale.outdated) return;
    // Closes without a result, upon which the return window shows the lines anew.
    if (back_.refresh()) return w_.close();  // its lines have to be looked at again
    propose();
    w_.refresh();
    if (paysOut()) w_.focus(*paidOut_);
}

}  // namespace

SaleEnd totalReturn(Draft& draft, GoodsReturn& back, AfterSale& after) {
    return ReturnTotals(draft, back, after).run();
}

}  // namespace shop::sales::window
