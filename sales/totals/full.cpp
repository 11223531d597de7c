/*
 * Runs the closing window of a sale document, in which discount, withheld tax, payment, references
 * and dates are settled before the document is saved or put on hold. The constructor builds the
 * window section by section and binds its fields to the draft's cpd_ and to payment_. Each
 * accepted field runs a callback that recalculates or checks, then keeps the focus there or moves
 * it on. save() and hold() put their outcome in end_, which run() returns once the window has
 * closed.
 */
#include "data/company/session.h"
#include "data/lookups/lookups.h"
#include "data/tables/operaciones.h"
#include "data/visor/visor.h"
#include "sales/core/customer.h"
#include "sales/totals/windows.h"

using namespace ui;
using qv::Number;

namespace {

// These keys get a handler on each field separately, because the field they lead to differs: an
// earlier field, or out of the window.
constexpr int backwards[] = {key::Up, key::BackTab, key::Esc};

const char* titleOf(SaleKind kind) {
    switch (kind) {
        case SaleKind::deliveryNote:
            return "Totalizar notas de entrega";
        case SaleKind::quote:
            return "Totalizar cotización";
        case SaleKind::returned:
            return "Totalizar devolución";
        case SaleKind::order:
            return "Totalizar pedidos de cliente";
        default:
            return "Totalizar facturación";
    }
}

/** Totals of any document, how much of it is paid now, its references and dates. */
class FullTotals {
  public:
    explicit FullTotals(Draft& draft);
    SaleEnd run() {
        w_.run();
        return end_;
    }

  private:
    void sums();
    void taxes();
    void payment();
    void references();
    void dates();
    void firstField();
    void outBy(Control& field);
    void backTo(Control& field, Control& before);

    void discounted();
    void withheld();
    void paid();
    bool creditGiven();
    void tellLimit();
    void issued();
    void due();
    void save();
    void hold();

    bool invoice() const { return draft_.kind == SaleKind::invoice; }
    bool amounts() const { return draft_.kind != SaleKind::deliveryNote || !draft_.rules.notesWithoutPrice; }

    // The draft is held by reference and cpd_ is an alias into it, so changes made here reach the
    // caller's document at once, before any save.
    Draft& draft_;
    CpdocuML& cpd_;
    Payment payment_;
    SaleEnd end_;
    Operaciones ope_;
    // Set when the date field is selected, so that issued() can tell a changed date from one
    // merely passed through.
    qv::Date issuedBefore_;
    std::int32_t copies_ = glo->copias;
    // Declared after the values its fields and callbacks use: members are destroyed in reverse
    // order, so the window goes first.
    Window w_;
    Control *discount_ = nullptr, *withheld_ = nullptr, *paid_ = nullptr, *order_ = nullptr, *issued_ = nullptr,
            *days_ = nullptr, *due_ = nullptr;
};

// payment() has to come before references() and dates(), because those dereference paid_ while the
// window is being built. The callbacks read the control pointers only when they run.
FullTotals::FullTotals(Draft& draft)
    : draft_(draft), cpd_(draft.cpd), payment_(draft), w_(titleOf(draft.kind), "TotalFac") {
    w_.column(1);
    sums();
    taxes();
    w_.column(1);
    payment();
    references();
    dates();
    w_.command("&Aceptar", [this] { save(); }).icon("check").main();
    if (invoice() && dct->actespera) w_.command("&Guardar", [this] { hold(); }).icon("pause");
    w_.cancel("&Salir");
    w_.opened([this] { firstField(); });
}

void FullTotals::outBy(Control& field) {
    for (const int key : backwards) field.on(key, [this] { w_.close(); });
}

void FullTotals::backTo(Control& field, Control& before) {
    for (const int key : backwards) field.on(key, [this, &before] { w_.focus(before); });
}

void FullTotals::sums() {
    w_.group();
    w_.text("Descuentos parciales:", cpd_.montodescuento, "n23.2");
    w_.text("Sub total:", cpd_.montobru, "n23.2");
    discount_ = &w_.entry("Descuento global:", payment_.montodes, "s14").touched();
    discount_->enableIf([this] { return dct->actdesctoglobal && amounts(); }).accepted([this] { discounted(); });
    outBy(*discount_);
    w_.text("", cpd_.pordes, "n8.2").beside();
    w_.text("%").beside();
    w_.text("Sub total:", cpd_.montosub, "n23.2");
}

void FullTotals::taxes() {
    const SaleRules& rules = draft_.rules;
    w_.group("Impuestos");
    // The order of the rows must match rules.iva, since the same index picks the rate in the
    // label. Base and tax of a row both depend on the tax, so a row with an empty tax disappears
    // whole.
    const struct {
        qv::Variable base, tax;
    } rows[] = {{cpd_.baseimponible, cpd_.montoimp},
                {cpd_.baseimponibler, cpd_.montoimpr},
                {cpd_.baseimponiblel, cpd_.montoimpl}};
    for (int i = 0; i < 3; ++i) {
        const std::string name = rules.vatName.str() + "(" + Number(rules.iva[i]).plain() + "%)";
        w_.text("Base imponible:", rows[i].base, "n17.2").showIf([tax = rows[i].tax] { return !tax.empty(); });
        w_.text(name + ":", rows[i].tax, "n17.2").beside().showIf([tax = rows[i].tax] { return !tax.empty(); });
    }
    if (rules.tax2) w_.text(dct->idimpuesto2.str() + ":", cpd_.montoimp2, "n17.2");
    if (rules.tax3) w_.text(dct->idimpuesto3.str() + ":", cpd_.montoimp3, "n17.2");
    withheld_ = &w_.entry(rules.vatName.str() + " Retenido:", payment_.montoretsobreimp, "s14").touched();
    withheld_->showIf([this] { return draft_.pro.conespecial; }).accepted([this] { withheld(); });
    // The setting is read at the key press: with global discounts on, the focus goes back to the
    // discount, otherwise the window closes.
    for (const int key : backwards)
        withheld_->on(key, [this] { dct->actdesctoglobal ? w_.focus(*discount_) : w_.close(); });
    w_.total("Total general:", cpd_.montotot, "n23.2");
}

void FullTotals::payment() {
    w_.group("Pago");
    paid_ = &w_.entry("Monto a pagar:", cpd_.montopag, "n23.2").touched().enable(amounts());
    // Selecting the field proposes payment in full; paidTyped() has to follow so that the amounts
    // derived from the payment match the new figure.
    paid_->accepted([this] { paid(); }).selected([this] {
        cpd_.montopag = cpd_.montotot;
        payment_.paidTyped();
    });
    for (const int key : backwards)
        paid_->on(key, [this] { dct->actdesctoglobal ? w_.focus(*discount_) : w_.close(); });
    w_.text("Saldo:", cpd_.montosal, "n23.2");
    w_.text("Cambio:", cpd_.cambio, "n23.2").showIf([this] { return cpd_.cambio != 0; });
}

void FullTotals::references() {
    w_.group();
    order_ = &w_.entry("Orden de compra:", cpd_.odc);
    // On a delivery note this can be the first field, as firstField() starts here when amounts are
    // hidden and the payment field is disabled. Going back therefore leaves the window.
    if (draft_.kind == SaleKind::deliveryNote)
        outBy(*order_);
    else
        backTo(*order_, *paid_);
    outBy(w_.entry("Clasificador:", cpd_.operaciones).lookup(ope_, Tipos_Operaciones));
    w_.entry("Nro. control factura:", cpd_.nrocontrolcompra);
}

void FullTotals::dates() {
    const auto open = [this] { return cpd_.montosal != 0; };
    issued_ = &w_.entry("Fec. Emis/exped:", cpd_.fecemis, "d06b").touched();
    issued_->accepted([this] { issued(); }).selected([this] { issuedBefore_ = cpd_.fecemis; });
    if (invoice() || draft_.kind == SaleKind::returned)
        backTo(*issued_, *paid_);
    else
        outBy(*issued_);
    days_ = &w_.entry("Días vencimiento:", cpd_.diasven, "n3").showIf(open);
    // Days and due date are kept in step from both sides: here the days give the date, in due()
    // the date gives the days. Above 365 there is only a warning and the value stays.
    days_->accepted([this] {
        cpd_.fecvenc = cpd_.fecemis + cpd_.diasven;
        if (cpd_.diasven > 365) message("Los días de vencimiento no deben ser mayor a 365.");
    });
    due_ = &w_.entry("Fecha vencimiento:", cpd_.fecvenc, "d06b").showIf(open).accepted([this] { due(); });
    w_.entry("Copias:", copies_, "n02");
}

void FullTotals::firstField() {
    showCustomer(cpd_.montotot, "TOTAL A PAGAR");
    if (!amounts()) return w_.focus(*order_);
    w_.focus(dct->actdesctoglobal ? *discount_ : draft_.pro.conespecial ? *withheld_ : *paid_);
}

void FullTotals::discounted() {
    // An empty text means the discount was accepted. The customer display is refreshed in either
    // case, before a refusal is shown.
    const std::string refused = payment_.discountTyped();
    showCustomer(cpd_.montotot, "TOTAL A PAGAR");
    if (refused.empty()) return;
    message(refused);
    w_.focus(*discount_);
}

void FullTotals::withheld() {
    const std::string refused = payment_.taxWithheldTyped();
    if (refused.empty()) return;
    message(refused);
    w_.focus(*withheld_);
}

void FullTotals::paid() {
    std::string refused;
    // Without the right to give credit, a short payment is raised to the total: 80.00 typed
    // against 100.00 becomes 100.00, and the user stays in the field. paidTyped() must run after
    // this change, and its own refusal replaces this one.
    if (!dct->actcredito && cpd_.montopag < cpd_.montotot) {
        refused = "Ud no esta autorizado para facturación a crédito.";
        cpd_.montopag = cpd_.montotot;
    }
    if (const std::string why = payment_.paidTyped(); !why.empty()) refused = why;
    if (!refused.empty()) return message(refused), w_.focus(*paid_);
    if (!creditGiven()) return w_.focus(*paid_);
    // No balance means 0 days; otherwise the customer's own days count, and the general setting
    // applies if those are 0.
    cpd_.diasven = !cpd_.montosal ? 0 : draft_.pro.diascre ? draft_.pro.diascre : glo->diasven;
    cpd_.fecvenc = cpd_.fecemis + cpd_.diasven;
    // With nothing paid now there are no payment details to ask for.
    if (!cpd_.montopag) return;
    if (!DetallePagoFAC(draft_, payment_)) return w_.focus(*paid_);
    if (cpd_.cambio) showCustomer(cpd_.cambio, "CAMBIO");
    w_.focus(*order_);
}

/** Only a customer with credit, and within his limit, leaves a balance open. */
bool FullTotals::creditGiven() {
    const Payment::Credit credit = payment_.credit();
    if (credit == Payment::Credit::fine) return true;
    if (credit == Payment::Credit::customerHasNone) {
        message("No hay autorización para otorgar crédito al cliente.");
        if (!draft_.pro.mensafacturar.empty())
            message("Alerta: " + draft_.pro.mensafacturar.str(), Icon::warning, "Mensaje de Alerta");
    } else {
        tellLimit();
    }
    // A refused balance is cleared by proposing full payment again; the false result makes paid()
    // return to the amount.
    cpd_.montopag = cpd_.montotot;
    payment_.paidTyped();
    return false;
}

void FullTotals::tellLimit() {
    // Each value uses the ones declared before it. With 800.00 owed, 300.00 left open here and a
    // limit of 1000.00, all is 1100.00 and over is 100.00.
    qv::Decimal<2, 17> before = balanceOf(draft_.pro), all = before + cpd_.montosal, limit = draft_.pro.limitecre,
                       over = all - limit;
    Window w("Información cliente", "Limite");
    w.group();
    w.text("Cliente:", draft_.pro.nombre);
    w.text("Saldo anterior:", before);
    w.text("Esta transacción:", cpd_.montosal);
    w.text("Saldo total:", all);
    w.text("Límite de crédito:", limit);
    w.text("Excedido en:", over).tone(Tone::danger);
    w.cancel("&Aceptar").main();
    w.run();
}

// With preguntartotal set, a refused date closes the window instead of returning to the field, and
// the message about permission is left out.
void FullTotals::issued() {
    const bool closes = dct->preguntartotal;
    bool stands = issuedInPeriod(cpd_.fecemis);
    if (stands && !dct->modiffec && cpd_.fecemis != issuedBefore_) {
        if (!closes) message("Ud. no está autorizado para modificar la fecha de la transacción.");
        // The process date replaces the typed one, not the date that stood before. Updating
        // issuedBefore_ too makes the replacement count as unchanged when the field is accepted
        // again.
        cpd_.fecemis = issuedBefore_ = dct->fechaproceso;
        stands = false;
    }
    cpd_.fecvenc = cpd_.fecemis + cpd_.diasven;
    if (!stands) closes ? w_.close() : w_.focus(*issued_);
}

void FullTotals::due() {
    // A due date equal to the issue date passes and gives 0 days; an earlier one is emptied and
    // asked for again.
    if (cpd_.fecvenc < cpd_.fecemis) {
        message("Fecha de vencimiento no puede ser menor a la fecha de emisión o expedición.");
        cpd_.fecvenc = {};
        return w_.focus(*due_);
    }
    cpd_.diasven = cpd_.fecvenc - cpd_.fecemis;
    if (cpd_.diasven > 365) message("Los días de vencimiento no deben ser mayor a 365.");
}

void FullTotals::save() {
    // The date is checked again here, as the command can be used without the date field having
    // been accepted.
    if (!issuedInPeriod(cpd_.fecemis)) return dct->preguntartotal ? w_.close() : w_.focus(*issued_);
    if (const auto complaint = payment_.complaint()) {
        message(complaint->text);
        // The complaint points at the value it concerns, so comparing addresses finds the control:
        // the due date has its own, anything else leads to the payment.
        return w_.focus(complaint->field.data == &cpd_.fecvenc ? *due_ : *paid_);
    }
    end_.sale = saveAsking(draft_);
    end_.copies = copies_;
    // The window stays open while end_ tests false, so the user can correct and try again.
    if (end_) w_.close(true);
}

void FullTotals::hold() {
    // Holding skips the date and payment checks that save() makes.
    end_.sale = holdAsking(draft_);
    end_.held = true;
    if (end_) w_.close(true);
}

}  // namespace

SaleEnd TotalFac(Draft& draft) { return FullTotals(draft).run(); }
