/*
 * Takes the discount, the amount paid and its split into cash, cheque and card, then saves the
 * sale. The handlers change payment_ and the draft's document, which the fields show, so one entry
 * updates the others. Entering the amount paid sets it to the total again, and reaching the save
 * button repairs a split that does not add up. Saving passes the date check, the question about
 * waiting scans and the storing itself, and each of them may end it early. Leaving without a sale
 * resets the payment.
 */
#include <algorithm>

#include "data/company/session.h"
#include "data/programs/programs.h"
#include "runtime/windows/window_options.h"
#include "sales/totals/shared_fields.h"

using namespace ui;

namespace shop::sales {

using namespace paying;

namespace {

// In payment order with card last: partTyped() hands a remainder to the following row and stops at
// card.
constexpr struct {
    Payment::Part part;
    const char *caption, *tip, *refusal;
} means[] = {
    {Payment::cash, "Efectivo:", "Monto en Efectivo", "Monto en efectivo no puede ser mayor que el monto del pago."},
    {Payment::cheque, "Cheque:", "Monto en Cheque", "Monto en cheque no puede ser mayor que el saldo del pago."},
    {Payment::card, "Tarjeta:", "Monto en Tarjeta", "Monto en tarjeta no puede ser mayor que el saldo del pago."}};

/** Discount, amount paid, and how it is made up: cash first, cheque and card take what is left. */
class ShortTotals {
  public:
    ShortTotals(Draft& draft, const ShortTotalsUse& use);
    SaleEnd run() {
        // This also undoes the payment when goesOnSelling() has closed the window.
        if (!w_.run()) payment_.reset();
        return end_;
    }

  private:
    void addAmounts();
    void addParts();
    void addKeypad();
    void addCommands();
    void backToPaid(Control& control);

    void paidTyped();
    void partTyped(int way);
    void ensureDistributed();
    bool ensureTotalPaid();
    void changeCustomer();
    void save();

    Draft& draft_;
    // A reference: the object given must live until run() has returned, as a temporary in the call
    // does.
    const ShortTotalsUse& use_;
    CpdocuML& cpd_;
    Payment payment_;
    SaleEnd end_;
    Window w_{"Totalizar facturación", "Totalfaccorto"};
    Control *discount_ = nullptr, *paid_ = nullptr, *parts_[std::size(means)] = {};
    bool keypad_ = true;
};

ShortTotals::ShortTotals(Draft& draft, const ShortTotalsUse& use)
    : draft_(draft), use_(use), cpd_(draft.cpd), payment_(draft, true) {
    w_.arrowsMove();
    w_.column();
    addAmounts();
    addParts();
    if (draft.rules.till) addKeypad();
    addCommands();
    if (hasProgram("VlmCalcBC"))
        for (const int key : {key::Ctrl + 'F', key::Ctrl + key::Shift + 'F'})
            w_.on(key, [] { startProgram("VlmCalcBC"); });
    w_.opened([this] { showTotal(cpd_); });
}

void ShortTotals::addAmounts() {
    w_.group();
    w_.text("Cliente:", cpd_.nombre).tip("Nombre del cliente");
    w_.text("Descuento parcial:", cpd_.montodescuento, money).wide().tip("Sumatoria de Monto Descuento Parcial");
    discount_ = &discountEntry(w_, draft_, payment_);
    w_.total("Total General:", cpd_.montotot, money).tip("Monto Total");
}

void ShortTotals::addParts() {
    w_.group();
    paid_ = &w_.entry("Monto pagado:", cpd_.montopag, money).wide().touched().tip("Monto Pagado");
    paid_->accepted([this] { paidTyped(); }).selected([this] {
        discount_->enable(false);  // it is given once
        payment_.payAll();
    });
    onBack(*paid_, [this] { w_.close(); });
    for (int way = 0; const auto& one : means) {
        parts_[way] = &w_.entry(one.caption, payment_.amount(one.part), money).wide().tip(one.tip);
        // The handler captures way by value, since the loop goes on counting it.
        backToPaid(parts_[way]->accepted([this, way] { partTyped(way); }));
        ++way;
    }
    w_.total("Cambio:", cpd_.cambio, money).tone(Tone::good).tip("Monto del cambio");
}

/** Tiles leave the focus in the field that is being typed. */
void ShortTotals::addKeypad() {
    w_.column();
    payingKeypad(w_).size(340).showIf([this] { return keypad_; });
    w_.grid(2);
    w_.tile("Cambio &cliente", "", [this] { changeCustomer(); });
    w_.tile("&Teclas", "", [this] { keypad_ = !keypad_; });
}

void ShortTotals::addCommands() {
    Control& save = w_.command("&Grabar", [this] { this->save(); }).icon("check").main();
    backToPaid(save.selected([this] { ensureDistributed(); }));
    w_.cancel("&Salir");
}

void ShortTotals::backToPaid(Control& control) {
    onBack(control, [this] { w_.focus(*paid_); });
}

void ShortTotals::paidTyped() {
    // Compared first, with the amount as typed. For a total of 100, a typed 80 gets the way to the
    // full window added to its message.
    const bool tooLittle = cpd_.montopag < cpd_.montotot;
    auto why = payment_.paidTyped().why();
    payment_.confirm();
    if (tooLittle && !use_.wayToFull.empty()) why += "|Invoque la ventana expandida de totalización " + use_.wayToFull;
    w_.passes({why, cpd_.montopag});
}

/** What a part leaves goes to the next one. */
void ShortTotals::partTyped(int way) {
    const Payment::Part part = means[way].part;
    // Both are copied before clearFrom() empties the part. With 100 to split, 60 in cash puts 40
    // into the cheque; 120 or -5 is replaced by 100 with a complaint. A card below its rest leaves
    // a gap that ensureDistributed() closes.
    const qv::Number rest = payment_.rest(part), typed = payment_.amount(part);
    const bool stands = typed >= 0 && typed <= rest;
    payment_.clearFrom(part);
    payment_.amount(part) = stands ? typed : rest;
    if (!stands)
        w_.passes({typed < 0 ? "El monto no puede ser negativo." : means[way].refusal, payment_.amount(part)});
    else if (part != Payment::card)
        payment_.amount(means[way + 1].part) = rest - typed;
    payment_.confirm();
}

void ShortTotals::ensureDistributed() {
    // A wrong total has already been paid anew by then, so the split needs no second repair.
    if (!ensureTotalPaid() || payment_.isComplete()) return;
    payment_.payInCash();
    payment_.confirm();
    w_.passes({"Distribución de pago errónea.", cpd_.montoefe}, "Mensaje al usuario");
}

/** Another total is paid anew, and the window says so. */
bool ShortTotals::ensureTotalPaid() {
    if (w_.passes({payment_.checkTotalPaid(), cpd_.montopag})) return true;
    payment_.payAll();
    return false;
}

/** Changes the customer, who may pay other taxes and usually get another discount. Exact cash begins anew. */
void ShortTotals::changeCustomer() {
    // Callers that give no function get ClientePOS_Form().
    if (use_.changeCustomer ? use_.changeCustomer() : ClientePOS_Form(draft_)) {
        payment_.customerChanged();
        showTotal(cpd_);
    }
    // Exact cash needs no complaint: the focus goes to the amount paid, whose selected handler
    // pays the new total.
    if (payment_.isExactCash()) return w_.focus(*paid_);
    ensureTotalPaid();
}

void ShortTotals::save() {
    if (!inPeriod(cpd_.fecemis)) return dct->preguntartotal ? w_.close() : w_.focus(*parts_[0]);
    // If the issue date moved from the 3rd to the 5th, a due date of the 3rd moves along; a later
    // one stays.
    cpd_.fecvenc = std::max(cpd_.fecvenc, cpd_.fecemis);
    // Asked before saving, because products of this customer still belong in the sale.
    if (goesOnSelling(w_)) return;
    end_ = {saveAsking(draft_), glo->copias};
    if (!end_) return;
    showChange(cpd_);
    w_.close(true);
}

}  // namespace

SaleEnd Totalfaccorto(Draft& draft, const ShortTotalsUse& use) { return ShortTotals(draft, use).run(); }

SaleEnd Totalfaccorto(Draft& draft) {
    return Totalfaccorto(draft, {dct->acc_totalcorto_fac ? "[Shift] + [Esc]" : "[Esc]", {}});
}

}  // namespace shop::sales
