/*
 * Distributes the amount to pay over advance, withholding, cash, cheque, card, two other
 * instruments and financing. Entering a part clears it and those after it and proposes what is
 * left; accepting it checks the amount against that same rest. The amounts live in Payment and the
 * document it works with, so the window writes straight into the draft and has no copy to fall
 * back on. On opening, everything is put into cash and the customer's advances are offered. The
 * end is either an advance that covers the payment, a passed check by Payment::complaint, or a
 * cancel.
 */
#include "data/banks/banks.h"
#include "data/company/session.h"
#include "data/lookups/lookups.h"
#include "data/tables/bancos.h"
#include "data/tables/conceptosret.h"
#include "data/tables/tipostar.h"
#include "runtime/values/picture.h"
#include "sales/totals/windows.h"

using namespace ui;
using qv::Number;

namespace {

constexpr int backwards[] = {key::Up, key::BackTab, key::Esc};
constexpr auto warning = "Mensaje de Advertencia";

// An invoice, like any kind not listed, gets the default title.
const char* titleOf(SaleKind kind) {
    switch (kind) {
        case SaleKind::deliveryNote:
            return "Notas de Entrega";
        case SaleKind::quote:
            return "Presup/Cotización";
        case SaleKind::returned:
            return "Devolución";
        case SaleKind::order:
            return "Pedido de Cliente";
        default:
            return "Facturación";
    }
}

/** The eight parts of a payment, in the order of their entry. Each proposes what those before it leave. */
class PaymentDetail {
  public:
    PaymentDetail(Draft& draft, Payment& payment);
    bool run() { return w_.run(); }

  private:
    void advance();
    void incomeTax();
    void cash();
    void cheque();
    void card();
    void instrument(Payment::Part part, TiposTar& tar, Bancos& ban);
    void financing();
    Control& part(Payment::Part part, const char* caption, const char* refusal);

    void offerAdvances();
    void advanceTyped();
    void entered(Payment::Part part);
    void typed(Payment::Part part, const char* refusal);
    void financedTyped();
    void accept();

    // Number, bank and type of a part are asked for only once it has an amount, so a part left at
    // zero is passed by quickly.
    bool shown(Payment::Part part) const { return payment_.amount(part) != 0; }
    bool sells() const { return draft_.kind == SaleKind::invoice || draft_.kind == SaleKind::deliveryNote; }

    Draft& draft_;
    CpdocuML& cpd_;
    Payment& payment_;
    bool advances_ = false;  // the customer's are being applied
    ConceptosRet ret_;
    Bancos ban_, ban1_{"ABAN1"}, ban2_{"ABAN2"};
    TiposTar tar_, tar1_{"ATAR1"}, tar2_{"ATRA2"};
    Window w_;
    // The entries are indexed by part, which lets the way back use part - 1. The financed amount
    // is kept in financed_ instead, and that stays null where financing is not offered.
    Control *fields_[Payment::parts] = {}, *concept_ = nullptr, *financed_ = nullptr;
};

PaymentDetail::PaymentDetail(Draft& draft, Payment& payment)
    : draft_(draft), cpd_(draft.cpd), payment_(payment), w_(titleOf(draft.kind), "DetallePagoFAC") {
    // The calls below set the order of the entries. It has to match the order of Payment::Part,
    // since the rest of a part depends on those before it.
    w_.arrowsMove();
    w_.group();
    w_.total("A pagar:", cpd_.montopag, "n23.2");
    w_.group();
    advance();
    incomeTax();
    cash();
    cheque();
    card();
    instrument(Payment::instrument1, tar1_, ban1_);
    instrument(Payment::instrument2, tar2_, ban2_);
    financing();
    w_.command("&Aceptar", [this] { accept(); }).icon("check").main();
    w_.cancel("Cancelar");
    w_.opened([this] { offerAdvances(); });
}

Control& PaymentDetail::part(Payment::Part part, const char* caption, const char* refusal) {
    Control& field = w_.entry(caption, payment_.amount(part), "n-23.2").touched();
    field.selected([this, part] { entered(part); }).accepted([this, part, refusal] { typed(part, refusal); });
    // Cash is the first part made here and has no way back of its own. The neighbour is looked up
    // when the key is pressed, by which time all entries exist.
    if (part > Payment::cash)
        for (const int key : backwards) field.on(key, [this, part] { w_.focus(*fields_[part - 1]); });
    return *(fields_[part] = &field);
}

// Not made with part(): it is shown only when advances are applied, has its own limits and must
// not be cleared on being entered, since offerAdvances has just filled it.
void PaymentDetail::advance() {
    Control& field = w_.entry("Monto Anticipo:", cpd_.montopa, "n23.2").touched();
    field.showIf([this] { return advances_; }).accepted([this] { advanceTyped(); });
    fields_[Payment::advance] = &field;
}

void PaymentDetail::incomeTax() {
    const auto withholds = [this] { return draft_.pro.calcimpuesto; };
    w_.entry("Base retención ISLR:", payment_.baseimponible, "n23.2").showIf(withholds).accepted([this] {
        if (const std::string why = payment_.baseTyped(); !why.empty()) message(why, Icon::warning, warning);
    });
    Control& field = w_.entry("Monto:", payment_.montoret, "s14").beside().touched().showIf(withholds);
    field.accepted([this, &field] {
        const std::string why = payment_.incomeTaxTyped();
        if (!why.empty()) return message(why, Icon::warning, warning), w_.focus(field);
        // The concept is hidden while nothing is withheld, so the window must be refreshed before
        // it can get the focus.
        w_.refresh();  // its concept is asked for now
        if (w_.key() && shown(Payment::withheld)) w_.focus(*concept_);
    });
    w_.text("", cpd_.porret, "n8.2").beside().showIf(withholds);
    w_.text("%").beside().showIf(withholds);
    fields_[Payment::withheld] = &field;
    concept_ = &w_.entry("Tipo Ret. ISLR.:", cpd_.codret).lookup(ret_, SeleccConceptosRet).showIf([this] {
        return shown(Payment::withheld);
    });
    concept_->needed("No ha indicado el tipo de retención.");
}

void PaymentDetail::cash() {
    part(Payment::cash, "En Efectivo:", "Monto en efectivo no pede ser mayor que el monto del pago.");
}

void PaymentDetail::cheque() {
    const auto there = [this] { return shown(Payment::cheque); };
    part(Payment::cheque, "En Cheque:", "Monto en cheque no pede ser mayor que el saldo del pago.");
    w_.entry("Número:", cpd_.numche).beside().showIf(there).needed("No ha indicado el número del cheque.");
    w_.entry("Banco:", cpd_.codbanco)
        .lookup(ban_, SeleccBanco)
        .showIf(there)
        .needed("No ha indicado el banco al que pertenece al cheque.");
    w_.check("¿Otra plaza?", cpd_.otraplaza).beside().showIf(there);
    const auto phone = [this, there] { return there() && !ban_.telconf1.empty(); };
    w_.text("Conformación:", ban_.telconf1).showIf(phone);
    w_.text("", ban_.telconf2).beside().showIf(phone);
}

void PaymentDetail::card() {
    const auto there = [this] { return shown(Payment::card); };
    part(Payment::card, "En Tarjeta:", "Monto en tarjeta no puede ser mayor que el saldo del pago.");
    w_.entry("Número:", cpd_.numtar).beside().showIf(there).needed("No ha indicado el número de la tarjeta.");
    w_.entry("Tipo:", cpd_.codtar)
        .lookup(tar_, SeleccTarjeta)
        .showIf(there)
        .needed("Debe indicar el tipo de tarjeta.")
        .accepted([this] { cpd_.funciontar = tar_.funcion; });
}

void PaymentDetail::instrument(Payment::Part number, TiposTar& tar, Bancos& ban) {
    const auto there = [this, number] { return shown(number); };
    // The two instruments differ only in this digit, which completes the field names: the second
    // one uses NUMINSTRU2, CODTARINSTRU2 and CODBANINSTRU2.
    const std::string n = number == Payment::instrument1 ? "1" : "2";
    part(number, "Otro instrumento:", "Monto en instrumento no puede ser mayor que el saldo del pago.");
    w_.entry("Número:", cpd_.field("NUMINSTRU" + n)).beside().showIf(there);
    w_.entry("Tipo:", cpd_.field("CODTARINSTRU" + n))
        .lookup(tar, SeleccInstrumento1)
        .showIf(there)
        .accepted([this, n, &tar] {
            // The function of the chosen type is held in two fields of the document, which are
            // written together to stay equal.
            cpd_.field("FUNCIONINSTRU" + n).write(tar.funcion);
            cpd_.field("FUNCION" + n).write(tar.funcion);
        });
    w_.entry("Banco:", cpd_.field("CODBANINSTRU" + n)).lookup(ban, SeleccBanco).beside().showIf(there);
}

void PaymentDetail::financing() {
    // Without this part financed_ remains null, which accept allows for.
    if (draft_.kind != SaleKind::invoice || !dct->girfac) return;
    // Ticking or unticking drops a financed amount left from before, so the entry proposes the
    // rest afresh.
    w_.check("¿Cancelar con financiamiento?", cpd_.giros).selected([this] { payment_.clearFrom(Payment::financed); });
    financed_ = &w_.entry("Monto a financiar:", cpd_.montogiros, "n23.2").touched();
    financed_->showIf([this] { return cpd_.giros; }).accepted([this] { financedTyped(); }).selected([this] {
        // Proposed only when empty, so an amount already there is not overwritten on coming back.
        if (!cpd_.montogiros) cpd_.montogiros = payment_.rest(Payment::financed);
    });
    for (const int key : backwards)
        financed_->on(key, [this] {
            // Going back gives up the financing: unticked, the entry is hidden again, and the
            // instrument before it gets the focus.
            cpd_.giros = false;
            w_.focus(*fields_[Payment::instrument2]);
        });
}

void PaymentDetail::offerAdvances() {
    // Starts from nothing, so a payment opened a second time does not keep its former
    // distribution; the whole amount is then proposed as cash.
    payment_.clearFrom(Payment::advance);
    cpd_.montoefe = cpd_.montopag;
    // A base of 1000 at a rate of 2 proposes 20.00. It is stored as text, therefore the
    // formatting.
    if (draft_.pro.calcimpuesto)
        payment_.montoret = qv::show(payment_.baseimponible * draft_.pro.porret / 100, "n23.2");
    const Number all = payment_.advances();
    if (!sells() || !all) return;
    advances_ =
        ask("El Cliente posee pagos anticipados, ¿ Desea Ud. aplicarlos a esta cancelación ?.|El monto de pagos "
            "anticipados es de " +
                qv::show(all, "n23.2"),
            false, "Mensaje de Confirmación");
    if (!advances_) return;
    // The smaller of the two: of 1000 to pay, advances of 300 cover 300, and advances of 1500
    // cover 1000. Cash is worked out after it, from what remains.
    cpd_.montopa = std::min<Number>(all, cpd_.montopag);
    cpd_.montoefe = payment_.rest(Payment::cash);
    w_.refresh();
    w_.focus(*fields_[Payment::advance]);
}

void PaymentDetail::advanceTyped() {
    const Number all = payment_.advances();
    // The first limit that is broken gives the text. After a refusal the entry is set back to the
    // highest amount allowed, not to what was typed before.
    const char* const refused = cpd_.montopa > all             ? "Monto excede del total de anticipo del cliente."
                                : cpd_.montopa > cpd_.montopag ? "Monto excede del total del monto pagado."
                                : cpd_.montopa <= 0            ? "Monto a aplicar no puede ser cero (0)."
                                                               : nullptr;
    if (refused) {
        message(std::string(refused) + "|El monto de pagos anticipados es de " + qv::show(all, "n23.2"), Icon::warning,
                warning);
        cpd_.montopa = std::min<Number>(all, cpd_.montopag);
        return w_.focus(*fields_[Payment::advance]);
    }
    // The parts behind the advance are emptied first, because their old amounts would no longer
    // fit the new rest.
    payment_.clearFrom(Payment::withheld);
    cpd_.montoefe = payment_.rest(Payment::cash);
    // This way out does not pass through accept and its check.
    if (!cpd_.montoefe) w_.close(true);  // nothing is left to distribute
}

/** Whoever comes back to a part distributes it and all after it anew. */
void PaymentDetail::entered(Payment::Part part) {
    // Cleared before the rest is asked for. With 1000 to pay and 400 in cash, the cheque proposes
    // 600; going back to cash empties both and proposes 1000 again.
    payment_.clearFrom(part);
    payment_.amount(part) = payment_.rest(part);
    w_.refresh();
}

void PaymentDetail::typed(Payment::Part part, const char* refusal) {
    Payment::Amount& amount = payment_.amount(part);
    const Number rest = payment_.rest(part);
    // Less than the rest is fine, also zero, and what remains is proposed in the next part. A
    // negative or too high amount is replaced by the rest and asked for again.
    if (amount < 0 || amount > rest) {
        message(refusal, Icon::warning, warning);
        amount = rest;
        return w_.focus(*fields_[part]);
    }
    w_.refresh();  // number and bank of an amount of 0 are passed by
}

void PaymentDetail::financedTyped() {
    const Number rest = payment_.rest(Payment::financed);
    // The order matters, since the last condition opens the window of the bills: it is reached
    // only when the amount equals the rest. With 600 left, 700 is too much, 500 counts as badly
    // distributed, and 600 goes on to the bills.
    const char* const refused = cpd_.montogiros <= 0 ? "No ha indicado el monto del financiamiento."
                                : cpd_.montogiros > rest
                                    ? "Monto de financiamiento no puede ser mayor que el saldo del pago."
                                : cpd_.montogiros != rest ? "El pago fué mal distribuido, verifique."
                                : !Giros_Win(draft_)      ? "No se crearon los giros o letras de cambio."
                                                          : nullptr;
    if (!refused) return;
    message(refused, Icon::warning, warning);
    // Also after a cancelled plan of bills the rest is proposed again and the cashier stays at
    // this entry.
    cpd_.montogiros = rest;
    w_.focus(*financed_);
}

void PaymentDetail::accept() {
    const auto complaint = payment_.complaint();
    if (!complaint) return w_.close(true);
    message(complaint->text, Icon::warning, warning);
    // The complaint names the variable at fault, and the entry bound to the same data gets the
    // focus. Entries that were not made are null and passed over; if none matches, the cashier
    // begins again at cash.
    for (const auto& control : {fields_[Payment::cash], concept_, financed_})
        if (control && control->variable().data == complaint->field.data) return w_.focus(*control);
    w_.focus(*fields_[Payment::cash]);
}

}  // namespace

bool DetallePagoFAC(Draft& draft, Payment& payment) { return PaymentDetail(draft, payment).run(); }
