/*
 * Runs the window where one payment is split over advance, withheld income tax, cash, cheque,
 * card, two other instruments and bills. The constructor builds the fields in that order and wires
 * their handlers, which write straight into the draft's document and the shared payment.
 * SplitFields handles cash up to the second instrument, this class the rest. Once the window
 * opens, a payment without amounts after cash starts anew in cash, and the customer's advances are
 * offered. Accepting asks for missing bills first, then checks the parts and closes.
 */
#include <algorithm>

#include "data/company/session.h"
#include "data/lookups/lookups.h"
#include "data/money.h"
#include "data/tables/conceptosret.h"
#include "runtime/windows/window_options.h"
#include "sales/core/customer.h"
#include "sales/core/settlements.h"
#include "sales/totals/shared_fields.h"
#include "sales/totals/split_fields.h"

using namespace ui;

namespace shop::sales {

using namespace paying;
using qv::Number;

namespace {

constexpr const char* titles[] = {"Facturación", "Notas de Entrega", "Presup/Cotización", "Pedido de Cliente",
                                  "Devolución"};  // by SaleKind

/** The eight parts of a payment, in the order of their entry. */
class PaymentDetail {
  public:
    PaymentDetail(Draft& draft, Payment& payment);
    bool run() { return w_.run(); }

  private:
    void addAdvance();
    void addIncomeTax();
    void addFinancing();
    void addCommands();

    void opened();
    void offerAdvance();
    void advanceTyped();
    void incomeTaxTyped();
    bool ensureBillsAllowed();
    qv::Verdict checkFinanced() const;
    void financedTyped();
    void finance();
    bool planBills();
    void accept();

    bool has(Payment::Part part) const { return payment_.amount(part) != 0; }
    // Decides in the constructor whether base_, withheld_ and concept_ exist. Where it is false
    // they stay null, so test it or the pointer before using them.
    bool withholds() const { return draft_.pro.calcimpuesto; }
    bool somethingLeft() const { return payment_.rest(Payment::cash) > 0; }
    bool sells() const { return kindOf(draft_.kind).stock == SaleKindTraits::less; }

    // Initialisation follows this order: sells() reads draft_ for the value of advances_, which
    // comes from payment_, and money_ is bound to w_, so none of these may move below its users.
    Draft& draft_;
    CpdocuML& cpd_;
    Payment& payment_;
    Number advances_;       // the customer's
    bool applied_ = false;  // they are being used
    ConceptosRet ret_;
    Window w_;
    SplitFields money_{w_, payment_, {}};
    Control *advance_ = nullptr, *base_ = nullptr, *withheld_ = nullptr, *concept_ = nullptr, *accept_ = nullptr;
};

PaymentDetail::PaymentDetail(Draft& draft, Payment& payment)
    : draft_(draft),
      cpd_(draft.cpd),
      payment_(payment),
      advances_(sells() ? Number(payment.advances()) : Number()),
      w_(titles[static_cast<int>(draft.kind)], "DetallePagoFAC") {
    w_.arrowsMove();
    w_.group();
    w_.total("A pagar:", cpd_.montopag, money);
    if (cpd_.cambio) w_.total("Cambio:", cpd_.cambio, money).tone(Tone::good);
    w_.group();
    addAdvance();
    if (withholds()) addIncomeTax();
    // Back from cash goes to the nearest field shown before it: the withholding concept, else the
    // advance, else out of the window.
    onBack(money_.addCash(), [this] {
        if (withholds())
            w_.focus(*concept_);
        else if (applied_)
            w_.focus(*advance_);
        else
            w_.close();
    });
    // SplitFields calls this on entering cash, the point where a tax already withheld needs its
    // concept.
    money_.cashEntered = [this] {
        if (has(Payment::withheld)) pickIfEmpty(cpd_.codret, SeleccConceptosRet, &ConceptosRet::codret);
    };
    money_.addCheque();
    money_.addCard();
    money_.addInstrument(Payment::instrument1);
    money_.addInstrument(Payment::instrument2);
    if (draft.kind == SaleKind::invoice && dct->girfac) addFinancing();
    addCommands();
    w_.opened([this] { opened(); });
}

// What is shown

void PaymentDetail::addAdvance() {
    Control& field = w_.entry("Monto Anticipo:", cpd_.montopa, money).size(amountWidth).touched();
    field.showIf([this] { return applied_; }).accepted([this] { advanceTyped(); }).selected([this] {
        if (!cpd_.montopa) offerAdvance();
    });
    onBack(field, [this] { w_.close(); });
    advance_ = &field;
}

void PaymentDetail::addIncomeTax() {
    base_ = &w_.entry("Base retención ISLR:", payment_.baseimponible, money).size(amountWidth);
    base_->accepted([this] {
        w_.passes({payment_.baseTyped(), payment_.baseimponible});
        w_.passes(payment_.followBase());
    });
    Control& field = w_.entry("Monto:", payment_.incomeTax.text, "s20").size(amountWidth).beside();
    field.accepted([this] { incomeTaxTyped(); });
    // Going back skips the accepted handler, so the typed text is taken back before the focus
    // moves.
    onBack(field, [this] {
        payment_.incomeTax.takeBack();
        w_.focus(*base_);
    });
    withheld_ = &field;
    percentBeside(w_, cpd_.porret);
    concept_ = &w_.entry("Tipo Ret. ISLR.:", cpd_.codret).size(amountWidth).lookup(ret_, SeleccConceptosRet);
}

void PaymentDetail::addFinancing() {
    Control& chosen = w_.check("¿Cancelar con financiamiento?", cpd_.giros).showIf([this] { return somethingLeft(); });
    chosen.accepted([this, &chosen] {
        if (!cpd_.giros)
            payment_.clear(Payment::financed);
        else if (!ensureBillsAllowed())
            w_.focus(chosen);
    });
    money_.backTo(chosen, Payment::instrument2);
    Control& field = w_.entry("Monto a financiar:", cpd_.montogiros, money).size(amountWidth).touched();
    // Entering proposes the whole rest. If 500 was planned and more cash leaves 400, the bills no
    // longer match and the plan is dropped.
    field.showIf([this] { return cpd_.giros; }).accepted([this] { financedTyped(); }).selected([this] {
        const Number rest = payment_.rest(Payment::financed);
        if (cpd_.montogiros != rest) draft_.financing = {};
        cpd_.montogiros = rest;
    });
    onBack(field, [this] {
        cpd_.montogiros = payment_.rest(Payment::financed);
        w_.focus(money_.amountField(Payment::instrument2));
    });
}

void PaymentDetail::addCommands() {
    accept_ = &w_.command("&Aceptar", [this] { accept(); }).icon("check").main().selected([this] {
        if (has(Payment::card) && cpd_.codtar.empty())
            w_.passes({"No ha indicado el código de la tarjeta.", cpd_.codtar});
    });
    // Cash is hidden when the advance and the tax leave nothing, so the focus then needs the
    // concept, if there is one.
    onBack(*accept_,
           [this] { w_.focus(somethingLeft() || !concept_ ? money_.amountField(Payment::cash) : *concept_); });
    w_.cancel("Cancelar");
}

// How it behaves

void PaymentDetail::opened() {
    // Amounts after cash mean that the payment was split before, and they are kept. Otherwise it
    // starts again as cash with the withholding offered.
    if (!payment_.hasAfter(Payment::cash)) {
        payment_.clearFrom(Payment::advance);
        payment_.payInCash();
        payment_.offerIncomeTax();
    }
    w_.refresh();
    if (withholds() && !sells()) w_.focus(*withheld_);
    applied_ = advances_ > 0 && askToApplyAdvances(advances_);
    if (base_ && !applied_) onBack(*base_, [this] { w_.close(); });  // it is the first field
    w_.refresh();
}

/** It pays as much as it can, but never the change. */
void PaymentDetail::offerAdvance() {
    // Of 100 with 20 of change and 150 in advances, 80 is offered.
    cpd_.montopa = std::min<Number>(advances_, cpd_.montopag - cpd_.cambio);
    payment_.advanceTyped();
}

// Closes the window at once when the advance covers the amount to pay. With 100 to pay and no
// change, 100 does so; with 20 of change at most 80 passes, and the other parts follow. A refused
// amount is replaced by the offer.
void PaymentDetail::advanceTyped() {
    advances_ = payment_.advances();  // another till may have used them
    const Number kept = cpd_.montopag - cpd_.cambio;
    if (!w_.passes({checkAppliedAdvance(cpd_.montopa, advances_, kept), cpd_.montopa})) return offerAdvance();
    payment_.advanceTyped();
    if (cpd_.montopa < cpd_.montopag) return w_.refresh();
    payment_.clearFrom(Payment::withheld);  // the advance pays it all
    w_.close(true);
}

void PaymentDetail::incomeTaxTyped() {
    w_.passes(payment_.incomeTaxTyped());
    w_.refresh();
}

/** Bills are a debt too: a user who may not give credit takes them only from customers who have it. */
bool PaymentDetail::ensureBillsAllowed() {
    // The rest is put on bills first, so that the credit check sees the payment with them.
    cpd_.montogiros = payment_.rest(Payment::financed);
    if (ensureCustomerCredit(draft_, payment_)) return true;
    payment_.clearFrom(Payment::financed);
    return false;
}

/** Bills take exactly what the other parts leave. */
qv::Verdict PaymentDetail::checkFinanced() const {
    // With a rest of 300, the amounts 0, 350 and 250 are refused and 300 passes.
    const Number rest = payment_.rest(Payment::financed);
    if (cpd_.montogiros <= 0) return "No ha indicado el monto del financiamiento.";
    if (cpd_.montogiros > rest) return "Monto de financiamiento no puede ser mayor que el saldo del pago.";
    return cpd_.montogiros < rest ? "El pago fue mal distribuido, verifique." : "";
}

/** Whoever goes elsewhere may lower another part first. "Aceptar" asks for bills that are still missing. */
void PaymentDetail::financedTyped() {
    if (leadsOn(w_) || (!draft_.financing.bills.empty() && checkFinanced().refused())) finance();
}

/** Has the bills planned that this amount is paid with. */
void PaymentDetail::finance() {
    // The bills window opens only for an amount that fits. A failure puts the amount back to the
    // rest.
    qv::Verdict verdict = checkFinanced();
    if (verdict.ok() && !planBills()) verdict = "No se crearon los giros o letras de cambio.";
    if (w_.passes({verdict, cpd_.montogiros}))
        w_.focus(*accept_);
    else
        cpd_.montogiros = payment_.rest(Payment::financed);
}

/** Whoever leaves it again keeps the bills that there were. */
bool PaymentDetail::planBills() {
    // The plan is edited as a copy and replaces the draft's when Giros_Win returns true. A first
    // plan gets its description and date beforehand.
    Financing plan = draft_.financing;
    if (plan.bills.empty()) {
        plan.descripgir = describedBills(numberToCome(draft_));
        plan.fecha = draft_.rules.date;
    }
    if (!Giros_Win(cpd_, plan)) return !plan.bills.empty();
    draft_.financing = std::move(plan);
    return true;
}

void PaymentDetail::accept() {
    // Bills come before checkParts(), and finance() ends without closing, so accepting has to be
    // repeated afterwards.
    if (has(Payment::financed) && draft_.financing.bills.empty()) return finance();
    if (money_.passes(payment_.checkParts())) w_.close(true);
}

}  // namespace

bool DetallePagoFAC(Draft& draft, Payment& payment) { return PaymentDetail(draft, payment).run(); }

}  // namespace shop::sales
