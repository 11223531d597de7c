#include <algorithm>

#include "data/banks/banks.h"
#include "data/company/session.h"
#include "data/lookups/lookups.h"
#include "data/money.h"
#include "data/tables/bancos.h"
#include "data/tables/conceptosret.h"
#include "data/tables/tipostar.h"
#include "runtime/values/picture.h"
#include "sales/core/customer.h"
#include "sales/core/settlements.h"
#include "sales/totals/shared_fields.h"

using namespace ui;

namespace shop::sales {

using namespace paying;
using qv::Number;

namespace {

constexpr const char* titles[] = {"Facturación", "Notas de Entrega", "Presup/Cotización", "Pedido de Cliente",
                                  "Devolución"};  // by SaleKind

template <class Row>
void pickIfEmpty(qv::Variable field, bool (*picker)(Request, Row&), qv::Text<15> Row::*code) {
    if (Row row; field.empty() && picker(Request::Select, row)) field.write(row.*code);
}

/** The eight parts of a payment, in the order of their entry. Each proposes what those before it leave. */
class PaymentDetail {
  public:
    PaymentDetail(Draft& draft, Payment& payment);
    bool run() { return w_.run(); }

  private:
    void advance();
    void incomeTax();
    void cheque();
    void card();
    void instrument(Payment::Part part, TiposTar& tar, Bancos& ban);
    void financing();
    void commands();
    Control& amount(Payment::Part part, const char* caption, const char* refusal);
    Control& detail(Payment::Part part, const char* caption, qv::Variable field, bool newRow = false);
    void backTo(Control& field, Payment::Part part);

    void opened();
    void offerAdvance();
    const char* advanceRefused() const;
    void advanceTyped();
    void incomeTaxTyped();
    void entered(Payment::Part part);
    void completeBefore(Payment::Part part);
    void typed(Payment::Part part, const char* refusal);
    qv::Verdict checkFinanced() const;
    void financedTyped();
    bool planBills();
    void accept();

    bool has(Payment::Part part) const { return payment_.amount(part) != 0; }
    bool withholds() const { return draft_.pro.calcimpuesto; }
    bool somethingLeft() const { return payment_.rest(Payment::cash) > 0; }
    bool sells() const { return kindOf(draft_.kind).stock == SaleKindTraits::less; }

    Draft& draft_;
    CpdocuML& cpd_;
    Payment& payment_;
    Number advances_;       // the customer's
    bool applied_ = false;  // they are being used
    ConceptosRet ret_;
    Bancos ban_, ban1_{"ABAN1"}, ban2_{"ABAN2"};
    TiposTar tar_, tar1_{"ATAR1"}, tar2_{"ATRA2"};
    Window w_;
    Control *amounts_[Payment::parts] = {}, *base_ = nullptr, *concept_ = nullptr, *cardKind_ = nullptr,
            *accept_ = nullptr;
    std::vector<Control*> fields_;  // where a complaint may lead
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
    advance();
    if (withholds()) incomeTax();
    onBack(amount(Payment::cash, "En Efectivo:", "Monto en efectivo no pede ser mayor que el monto del pago."),
           [this] { withholds() ? w_.focus(*concept_) : w_.close(); });
    cheque();
    card();
    instrument(Payment::instrument1, tar1_, ban1_);
    instrument(Payment::instrument2, tar2_, ban2_);
    if (draft.kind == SaleKind::invoice && dct->girfac) financing();
    commands();
    w_.opened([this] { opened(); });
}

// What is shown

Control& PaymentDetail::amount(Payment::Part part, const char* caption, const char* refusal) {
    Control& field = w_.entry(caption, payment_.amount(part), money).size(amountWidth).touched();
    field.selected([this, part] { entered(part); }).accepted([this, part, refusal] { typed(part, refusal); });
    field.showIf([this] { return somethingLeft(); });
    amounts_[part] = fields_.emplace_back(&field);
    if (part > Payment::cash) backTo(field, static_cast<Payment::Part>(part - 1));
    return field;
}

/** Number, kind and bank stand at the right of their amount while there is one. */
Control& PaymentDetail::detail(Payment::Part part, const char* caption, qv::Variable field, bool newRow) {
    const auto there = [this, part] { return has(part); };
    if (newRow) w_.text("").showIf(there);
    return *fields_.emplace_back(&w_.entry(caption, field).size(amountWidth).beside().showIf(there));
}

void PaymentDetail::backTo(Control& field, Payment::Part part) {
    onBack(field, [this, part] { w_.focus(*amounts_[part]); });
}

void PaymentDetail::advance() {
    Control& field = w_.entry("Monto Anticipo:", cpd_.montopa, money).size(amountWidth).touched();
    field.showIf([this] { return applied_; }).selected([this] { offerAdvance(); }).accepted([this] { advanceTyped(); });
    onBack(field, [this] { w_.close(); });
    amounts_[Payment::advance] = &field;
}

void PaymentDetail::incomeTax() {
    base_ = &w_.entry("Base retención ISLR:", payment_.baseimponible, money).size(amountWidth);
    base_->selected([this] { cpd_.codret.clear(); }).accepted([this] {
        refused(w_, *base_, payment_.baseTyped());
        payment_.offerIncomeTax();
    });
    onBack(*base_, [this] { w_.close(); });
    Control& field = w_.entry("Monto:", payment_.montoret, "s20").size(amountWidth).beside().touched();
    field.selected([this] { payment_.offerIncomeTax(); }).accepted([this] { incomeTaxTyped(); });
    onBack(field, [this] { applied_ ? w_.focus(*amounts_[Payment::advance]) : w_.close(); });
    amounts_[Payment::withheld] = &field;
    percentBeside(w_, cpd_.porret);
    concept_ = &w_.entry("Tipo Ret. ISLR.:", cpd_.codret).size(amountWidth).lookup(ret_, SeleccConceptosRet);
    fields_.push_back(concept_);
}

void PaymentDetail::cheque() {
    amount(Payment::cheque, "En Cheque:", "Monto en cheque no pede ser mayor que el saldo del pago.");
    detail(Payment::cheque, "Número:", cpd_.numche).needed("No ha indicado el número del cheque.");
    w_.check("¿Otra plaza?", cpd_.otraplaza).beside().showIf([this] { return has(Payment::cheque); });
    detail(Payment::cheque, "Banco:", cpd_.codbanco, true).lookup(ban_, SeleccBanco);
    const auto phone = [this] { return !cpd_.codbanco.empty() && !(ban_.telconf1 + ban_.telconf2).empty(); };
    w_.text("").showIf(phone);
    w_.text("").beside().wide().tone(Tone::muted).showIf(phone).captionFrom([this] {
        return "Conformación: " + ban_.telconf1.str() + "  " + ban_.telconf2.str();
    });
}

void PaymentDetail::card() {
    amount(Payment::card, "En Tarjeta:", "Monto en tarjeta no puede ser mayor que el saldo del pago.");
    detail(Payment::card, "Número:", cpd_.numtar).needed("No ha indicado el número de la tarjeta.");
    cardKind_ = &detail(Payment::card, "Tipo:", cpd_.codtar, true).lookup(tar_, SeleccTarjeta);
    backTo(*cardKind_, Payment::card);
}

void PaymentDetail::instrument(Payment::Part part, TiposTar& tar, Bancos& ban) {
    const std::string n = part == Payment::instrument1 ? "1" : "2";
    const qv::Variable kind = cpd_.field("CODTARINSTRU" + n);
    amount(part, "Otro instrumento:", "Monto en instrumento no puede ser mayor que el saldo del pago.");
    detail(part, "Número:", cpd_.field("NUMINSTRU" + n));
    detail(part, "Tipo:", kind, true).lookup(tar, SeleccInstrumento1);
    detail(part, "Banco:", cpd_.field("CODBANINSTRU" + n), true).lookup(ban, SeleccBanco).selected([kind] {
        pickIfEmpty(kind, SeleccInstrumento1, &TiposTar::codtar);
    });
}

void PaymentDetail::financing() {
    Control& chosen = w_.check("¿Cancelar con financiamiento?", cpd_.giros).showIf([this] { return somethingLeft(); });
    backTo(chosen.selected([this] { payment_.clearFrom(Payment::financed); }), Payment::instrument2);
    Control& field = w_.entry("Monto a financiar:", cpd_.montogiros, money).size(amountWidth).touched();
    field.showIf([this] { return cpd_.giros; }).accepted([this] { financedTyped(); }).selected([this] {
        cpd_.montogiros = payment_.rest(Payment::financed);
    });
    backTo(field, Payment::instrument2);
    amounts_[Payment::financed] = fields_.emplace_back(&field);
}

void PaymentDetail::commands() {
    accept_ = &w_.command("&Aceptar", [this] { accept(); }).icon("check").main().selected([this] {
        if (has(Payment::card) && cpd_.codtar.empty())
            refused(w_, *cardKind_, "No ha indicado el codigo de la tarjeta.");
    });
    onBack(*accept_, [this] { w_.focus(somethingLeft() || !concept_ ? *amounts_[Payment::cash] : *concept_); });
    w_.cancel("Cancelar");
}

// How it behaves

void PaymentDetail::opened() {
    payment_.clearFrom(Payment::advance);
    payment_.offerIncomeTax();
    w_.refresh();
    if (withholds() && !sells()) w_.focus(*amounts_[Payment::withheld]);
    if (advances_ <= 0) return;
    applied_ =
        ask("El Cliente posee pagos anticipados, ¿ Desea Ud. aplicarlos a esta cancelación ?.|El monto de pagos "
            "anticipados es de " +
            qv::show(advances_, money));
    w_.refresh();
}

void PaymentDetail::offerAdvance() {
    payment_.clearFrom(Payment::advance);
    cpd_.montopa = std::min<Number>(advances_, cpd_.montopag);
    payment_.offerIncomeTax();
}

const char* PaymentDetail::advanceRefused() const {
    if (cpd_.montopa > advances_) return "Monto excede del total de anticipo del cliente.";
    if (cpd_.montopa > cpd_.montopag) return "Monto excede del total del monto pagado.";
    return cpd_.montopa <= 0 ? "Monto a aplicar no puede ser cero (0)." : nullptr;
}

void PaymentDetail::advanceTyped() {
    advances_ = payment_.advances();  // another till may have used them
    if (const char* const why = advanceRefused()) {
        refused(w_, *amounts_[Payment::advance],
                why + ("|El monto de pagos anticipados es de " + qv::show(advances_, money)));
        return offerAdvance();
    }
    payment_.offerIncomeTax();
    if (cpd_.montopa < cpd_.montopag) return w_.refresh();
    payment_.clearFrom(Payment::withheld);  // the advance pays it all
    w_.close(true);
}

void PaymentDetail::incomeTaxTyped() {
    const Payment::Objection objection = payment_.incomeTaxTyped();
    if (!objection.text.empty()) message(objection.text);
    if (objection.again) w_.focus(*amounts_[Payment::withheld]);
    w_.refresh();
}

/** Whoever comes back to a part distributes it and all after it anew. */
void PaymentDetail::entered(Payment::Part part) {
    payment_.clearFrom(part);
    payment_.amount(part) = payment_.rest(part);
    w_.refresh();
    completeBefore(part);
}

/** A code that the part before still lacks is looked for at once. */
void PaymentDetail::completeBefore(Payment::Part part) {
    if (!has(static_cast<Payment::Part>(part - 1))) return;
    if (part == Payment::cash) pickIfEmpty(cpd_.codret, SeleccConceptosRet, &ConceptosRet::codret);
    if (part == Payment::card) pickIfEmpty(cpd_.codbanco, SeleccBanco, &Bancos::codigo);
    if (part == Payment::instrument1) pickIfEmpty(cpd_.codtar, SeleccTarjeta, &TiposTar::codtar);
}

void PaymentDetail::typed(Payment::Part part, const char* refusal) {
    Money& amount = payment_.amount(part);
    const Number rest = payment_.rest(part);
    if (amount < 0 || amount > rest) {
        refused(w_, *amounts_[part], amount < 0 ? "El monto no puede ser negativo." : refusal);
        amount = rest;
        return;
    }
    if (!amount) payment_.clearFrom(part);
    w_.refresh();  // the details of an amount of 0 are passed by
}

/** Bills take exactly what the other parts leave. */
qv::Verdict PaymentDetail::checkFinanced() const {
    const Number rest = payment_.rest(Payment::financed);
    if (cpd_.montogiros <= 0) return "No ha indicado el monto del financiamiento.";
    if (cpd_.montogiros > rest) return "Monto de financiamiento no puede ser mayor que el saldo del pago.";
    return cpd_.montogiros < rest ? "El pago fué mal distribuido, verifique." : "";
}

void PaymentDetail::financedTyped() {
    qv::Verdict verdict = checkFinanced();
    if (verdict.ok() && !planBills()) verdict = "No se crearon los giros o letras de cambio.";
    if (refused(w_, *amounts_[Payment::financed], verdict))
        cpd_.montogiros = payment_.rest(Payment::financed);
    else
        w_.focus(*accept_);
}

bool PaymentDetail::planBills() {
    Financing plan;
    plan.descripgir = describedBills(numberToCome(draft_));
    plan.fecha = draft_.rules.date;
    if (!Giros_Win(cpd_, plan)) return false;
    draft_.financing = std::move(plan);
    return true;
}

void PaymentDetail::accept() {
    const auto complaint = payment_.complaintOfParts();
    if (!complaint) return w_.close(true);
    const auto field = std::ranges::find(fields_, complaint->field.data, [](Control* c) { return c->variable().data; });
    refused(w_, field == fields_.end() ? *amounts_[Payment::cash] : **field, complaint->text);
}

}  // namespace

bool DetallePagoFAC(Draft& draft, Payment& payment) { return PaymentDetail(draft, payment).run(); }

}  // namespace shop::sales
