#pragma once
#include <functional>
#include <string>

#include "data/tables/bancos.h"
#include "data/tables/tipostar.h"
#include "runtime/windows/window.h"
#include "sales/core/payment_split.h"

namespace shop::sales {

/**
 * The entries for cash, cheque, card and instruments, in any window that takes money. While something is missing, a part
 * proposes what those before it leave, unless there is money after it. It shows its number, kind and bank while it has an
 * amount. The window adds them in their order, and says where the way back from the cash leads.
 */
class SplitFields {
  public:
    using Part = PaymentSplit::Part;

    /** The rules in which the windows that edit prices differ. */
    struct Use {
        const char* cashTooMuch = "Monto en efectivo no puede ser mayor que el monto del pago.";
        const char* chequeTooMuch = "Monto en cheque no puede ser mayor que el saldo del pago.";
        const char* cardTooMuch = "Monto en tarjeta no puede ser mayor que el saldo del pago.";
        const char* otherTown = "¿Otra plaza?";
        bool oneRow = false;  // all details of a part stand in the row of its amount
    };
    SplitFields(ui::Window& window, PaymentSplit& split, const Use& use) : w_(window), split_(split), use_(use) {}

    ui::Control& addCash();
    void addCheque();
    void addCard();
    void addInstrument(Part part);

    /** Whether a part is offered. Unless the window says otherwise: while something is left for the cash. */
    std::function<bool(Part)> offered;
    /** Runs when the focus has come to the cash. */
    std::function<void()> cashEntered;

    /** Shows the refusal of a check, if it is one. Parts that do not add up are then proposed in cash again. */
    bool passes(const qv::Complaint& complaint);

    ui::Control& amountField(Part part) const { return *amounts_[part]; }
    /** Up, Shift+Tab and Esc in the field lead to the amount of that part. */
    void backTo(ui::Control& field, Part part);

  private:
    ui::Control& addAmount(Part part, const char* caption, const char* refusal);
    ui::Control& addDetail(Part part, const char* caption, qv::Variable field, bool isCode = false);
    void entered(Part part);
    void typed(Part part, const char* refusal);
    bool has(Part part) const { return split_.amount(part) != 0; }

    ui::Window& w_;
    PaymentSplit& split_;
    CpdocuML& cpd_ = split_.header();
    const Use use_;
    Bancos ban_, ban1_{"ABAN1"}, ban2_{"ABAN2"};
    TiposTar tar_, tar1_{"ATAR1"}, tar2_{"ATRA2"};
    ui::Control* amounts_[PaymentSplit::parts] = {};
};

/** Opens the picker for a code that is still missing. */
template <class Row>
void pickIfEmpty(qv::Variable field, bool (*picker)(ui::Request, Row&), qv::Text<15> Row::* code) {
    if (Row row; field.empty() && picker(ui::Request::Select, row)) field.write(row.*code);
}

/** How a window speaks of advances. */
struct AdvanceWords {
    const char* holder = "El Cliente";
    const char* aboveAdvances = "Monto excede del total de anticipo del cliente.";
    const char* aboveTotal = "Monto excede del total del monto pagado.";
};
bool askToApplyAdvances(const qv::Number& advances, const AdvanceWords& words = {});
/** Whether so much of the `advances` can go into a payment of `total`. */
qv::Verdict checkAppliedAdvance(const qv::Number& applied, const qv::Number& advances, const qv::Number& total,
                                const AdvanceWords& words = {});

}  // namespace shop::sales
