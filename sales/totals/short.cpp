/*
 * Runs the short totals window: discount, amount paid, then its split into cash, cheque and card.
 * Handlers pass what was typed to payment_, which works on the same document that the window
 * shows. Entering the amount paid locks the discount and starts the split again, and what one part
 * leaves is put into the next. Entering the save button checks that the split adds up; saving
 * checks the date and the payment before the sale is stored, and end_ carries the result out of
 * run().
 */
#include "data/company/session.h"
#include "data/visor/visor.h"
#include "sales/totals/windows.h"

using namespace ui;

namespace {

constexpr int backwards[] = {key::Up, key::BackTab, key::Esc};

/** Discount, amount paid, and how it is made up: cash first, cheque and card take what is left. */
class ShortTotals {
  public:
    ShortTotals(Draft& draft, bool keypad) : draft_(draft), cpd_(draft.cpd), payment_(draft, true) {
        if (keypad) w_.column(3);
        amounts();
        parts();
        if (keypad) w_.column(2), w_.keypad().size(340);
        w_.command("&Grabar", [this] { save(); }).icon("check").main().selected([this] { distributed(); });
        w_.cancel("&Salir");
        w_.opened([this] { showCustomer(cpd_.montotot, "TOTAL A PAGAR"); });
    }
    // end_ stays as constructed when the window closes without an attempt to save.
    SaleEnd run() {
        w_.run();
        return end_;
    }

  private:
    void amounts();
    void parts();
    void discounted();
    void paid();
    void split(Payment::Part part, const char* refusal);
    void startAgain();
    void distributed();
    bool inPeriod();
    void save();

    Draft& draft_;
    CpdocuML& cpd_;
    Payment payment_;
    SaleEnd end_;
    Window w_{"Totalizar facturación", "Totalfaccorto"};
    Control *discount_ = nullptr, *paid_ = nullptr, *parts_[3] = {};
    // Set on entering the amount paid; nothing here clears it, so the discount stays locked.
    bool discountDone_ = false;
};

void ShortTotals::amounts() {
    w_.group();
    w_.text("Cliente:", cpd_.nombre);
    w_.text("Descuento parcial:", cpd_.montodescuento, "n23.2");
    discount_ = &w_.entry("Descuento global:", payment_.montodes, "s14").tip("10 es un monto, 10% un porcentaje");
    discount_->accepted([this] { discounted(); }).enableIf([this] { return !discountDone_; });
    w_.text("", cpd_.pordes, "n8.2").beside();
    w_.text("%").beside();
    w_.total("Total General:", cpd_.montotot, "n23.2");
    for (const int key : backwards) discount_->on(key, [this] { w_.close(); });
}

void ShortTotals::parts() {
    w_.group("Pago");
    paid_ = &w_.entry("Monto pagado:", cpd_.montopag, "n23.2").touched();
    paid_->accepted([this] { paid(); }).selected([this] {
        discountDone_ = true;
        startAgain();
    });
    for (const int key : backwards) paid_->on(key, [this] { w_.close(); });
    const struct {
        const char *caption, *refusal;
    } rows[] = {{"Efectivo:", "Monto en efectivo no pede ser mayor que el monto del pago."},
                {"Cheque:", "Monto en cheque no pede ser mayor que el saldo del pago."},
                {"Tarjeta:", "Monto en tarjeta no puede ser mayor que el saldo del pago."}};
    for (int i = 0; i < 3; ++i) {
        // This needs cash, cheque and card to be consecutive in Payment::Part and in the order of
        // rows.
        const auto part = static_cast<Payment::Part>(Payment::cash + i);
        parts_[i] = &w_.entry(rows[i].caption, payment_.amount(part), "n-23.2");
        parts_[i]->accepted([this, part, refusal = rows[i].refusal] { split(part, refusal); });
        for (const int key : backwards) parts_[i]->on(key, [this] { w_.focus(*paid_); });
    }
    w_.total("Cambio:", cpd_.cambio, "n-18.2");
}

void ShortTotals::discounted() {
    const std::string refused = payment_.discountTyped();
    // The display gets the current total after a refusal too.
    showCustomer(cpd_.montotot, "TOTAL A PAGAR");
    if (refused.empty()) return;
    message(refused);
    w_.focus(*discount_);
}

void ShortTotals::paid() {
    std::string refused = payment_.paidTyped();
    if (refused.empty()) return;
    // The way to the full window is named when montosal is 0 and the refusal ends with this word.
    if (cpd_.montosal == 0 && refused.ends_with("contado."))
        refused += std::string("|Invoque la ventada expandida de totalización ") +
                   (dct->acc_totalcorto_fac ? "[Shift] + [Esc]" : "[Esc]");
    message(refused);
    w_.focus(*paid_);
}

/** What a part leaves goes to the next one. */
void ShortTotals::split(Payment::Part part, const char* refusal) {
    Payment::Amount& amount = payment_.amount(part);
    // Read before clearFrom(), which empties this part and those after it. Of 100 paid, 60 in cash
    // puts 40 into the cheque; a cheque of 50 is then refused and set to 40. Card has no next
    // part, so a remainder there is left to distributed().
    const qv::Number rest = payment_.rest(part), typed = amount;
    payment_.clearFrom(part);
    if (typed < 0 || typed > rest) {
        amount = rest;
        message(refusal);
        return w_.focus(*parts_[part - Payment::cash]);
    }
    amount = typed;
    if (part < Payment::card) payment_.amount(static_cast<Payment::Part>(part + 1)) = rest - typed;
}

/** Back at the amount paid: all of the total, in cash. */
void ShortTotals::startAgain() {
    cpd_.montopag = cpd_.montotot;
    payment_.paidTyped();
}

void ShortTotals::distributed() {
    // With 100 paid, 60 in cash and 30 by card leave 10, so the split is dropped and the 100
    // becomes cash.
    if (payment_.rest(Payment::parts) == 0) return;
    payment_.clearFrom(Payment::cash);
    cpd_.montoefe = cpd_.montopag;
    message("Distribución de pago erronea.", Icon::warning, "Mensaje al usuario");
    w_.focus(*parts_[0]);
}

bool ShortTotals::inPeriod() {
    if (issuedInPeriod(cpd_.fecemis)) return true;
    // A refused date makes the due date equal to the issue date.
    cpd_.fecvenc = cpd_.fecemis;
    if (dct->preguntartotal)
        w_.close();
    else
        w_.focus(*parts_[0]);
    return false;
}

void ShortTotals::save() {
    if (!inPeriod()) return;
    if (const auto complaint = payment_.complaint()) return message(complaint->text);
    end_.sale = saveAsking(draft_);
    end_.copies = glo->copias;
    // A sale that was refused or put off leaves the window open for another try.
    if (end_) w_.close(true);
}

}  // namespace

SaleEnd Totalfaccorto(Draft& draft, bool keypad) { return ShortTotals(draft, keypad).run(); }
