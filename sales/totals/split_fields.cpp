/*
 * Builds the amount fields of a split payment with their details, and keeps the amounts consistent
 * while the user moves between them. addAmount() wires two steps: entered() proposes the rest,
 * typed() checks the amount and clears later parts that no longer fit. Details show while their
 * part has an amount, so both steps refresh the window. The owner adds the parts in payment order
 * and may set offered and cashEntered. Two free functions at the end ask about advances and check
 * the amount applied.
 */
#include "sales/totals/split_fields.h"

#include <algorithm>

#include "data/banks/banks.h"
#include "data/lookups/lookups.h"
#include "runtime/values/picture.h"
#include "sales/totals/shared_fields.h"

using namespace ui;
using qv::Number;

namespace shop::sales {

using namespace paying;

namespace {

constexpr int narrowNumber = 120, narrowCode = 64;  // of the details that share one row

std::string advancesLine(const Number& advances) {
    return "|El monto de pagos anticipados es de " + qv::show(advances, money);
}

}  // namespace

Control& SplitFields::addAmount(Part part, const char* caption, const char* refusal) {
    Control& field = w_.entry(caption, split_.amount(part), money).size(amountWidth);
    field.selected([this, part] { entered(part); }).accepted([this, part, refusal] { typed(part, refusal); });
    // The owner's offered replaces this default, which hides the fields once the parts before cash
    // pay the whole.
    field.showIf([this, part] { return offered ? offered(part) : split_.rest(PaymentSplit::cash) > 0; });
    amounts_[part] = &field;
    if (part > PaymentSplit::cash) backTo(field, static_cast<Part>(part - 1));
    return field;
}

/** Number, kind and bank stand at the right of their amount while there is one. A code has its name beside it. */
Control& SplitFields::addDetail(Part part, const char* caption, qv::Variable field, bool isCode) {
    const auto there = [this, part] { return has(part); };
    if (isCode && !use_.oneRow) w_.text("").showIf(there);
    const int narrow = isCode ? narrowCode : narrowNumber;
    return w_.entry(caption, field).size(use_.oneRow ? narrow : amountWidth).beside().showIf(there);
}

void SplitFields::backTo(Control& field, Part part) {
    // The field is looked up when the key is pressed; by then the part must have been added.
    onBack(field, [this, part] { w_.focus(*amounts_[part]); });
}

Control& SplitFields::addCash() { return addAmount(PaymentSplit::cash, "En Efectivo:", use_.cashTooMuch); }

void SplitFields::addCheque() {
    addAmount(PaymentSplit::cheque, "En Cheque:", use_.chequeTooMuch);
    addDetail(PaymentSplit::cheque, "Número:", cpd_.numche).needed("No ha indicado el número del cheque.");
    w_.check(use_.otherTown, cpd_.otraplaza).beside().showIf([this] { return has(PaymentSplit::cheque); });
    addDetail(PaymentSplit::cheque, "Banco:", cpd_.codbanco, true).lookup(ban_, SeleccBanco);
    if (use_.oneRow) return;
    // ban_ is the record of the bank lookup. The line needs a bank code and at least one of the
    // two numbers.
    const auto phone = [this] { return !cpd_.codbanco.empty() && !(ban_.telconf1 + ban_.telconf2).empty(); };
    w_.text("").showIf(phone);
    w_.text("").beside().wide().tone(Tone::muted).showIf(phone).captionFrom([this] {
        return "Conformación: " + ban_.telconf1.str() + "  " + ban_.telconf2.str();
    });
}

void SplitFields::addCard() {
    addAmount(PaymentSplit::card, "En Tarjeta:", use_.cardTooMuch);
    addDetail(PaymentSplit::card, "Número:", cpd_.numtar).needed("No ha indicado el número de la tarjeta.");
    Control& kind = addDetail(PaymentSplit::card, "Tipo:", cpd_.codtar, true).lookup(tar_, SeleccTarjeta);
    kind.backTo(amountField(PaymentSplit::card));
}

void SplitFields::addInstrument(Part part) {
    const bool first = part == PaymentSplit::instrument1;
    const std::string n = first ? "1" : "2";
    // The fields are found by name, such as CODTARINSTRU1. Separate lookup records for the two
    // instruments keep the names of one from replacing the other's.
    const qv::Variable kind = cpd_.field("CODTARINSTRU" + n);
    addAmount(part, "Otro instrumento:", "Monto en instrumento no puede ser mayor que el saldo del pago.");
    addDetail(part, "Número:", cpd_.field("NUMINSTRU" + n));
    addDetail(part, "Tipo:", kind, true).lookup(first ? tar1_ : tar2_, SeleccInstrumento1);
    Control& bank = addDetail(part, "Banco:", cpd_.field("CODBANINSTRU" + n), true);
    bank.lookup(first ? ban1_ : ban2_, SeleccBanco).selected([kind] {
        pickIfEmpty(kind, SeleccInstrumento1, &TiposTar::codtar);
    });
}

/** What pays the whole stays when a part is only entered. A code that is still missing is looked for. */
void SplitFields::entered(Part part) {
    // With 100 to pay and 60 in cash, entering the cheque proposes 40. Amounts in later parts stop
    // this, as the split is then already made.
    if (!split_.isComplete() && !split_.hasAfter(part)) split_.takeRest(part);
    w_.refresh();
    if (part == PaymentSplit::cash && cashEntered) cashEntered();
    // The code asked for belongs to the part before, which is finished once this one is entered.
    if (part == PaymentSplit::card && cpd_.montoche) pickIfEmpty(cpd_.codbanco, SeleccBanco, &Bancos::codigo);
    if (part == PaymentSplit::instrument1 && cpd_.montotar) pickIfEmpty(cpd_.codtar, SeleccTarjeta, &TiposTar::codtar);
}

/** An amount that leaves too little for the parts after it takes their place. */
void SplitFields::typed(Part part, const char* refusal) {
    Money& amount = split_.amount(part);
    const Number rest = std::max<Number>(split_.rest(part), 0);  // the parts before it may exceed a total that fell
    if (amount < 0 || amount > rest) {
        w_.passes({amount < 0 ? "El monto no puede ser negativo." : refusal, amount});
        amount = rest;
    }
    if (!amount) split_.clear(part);
    // With 30 in cash and a cheque of 70, raising cash to 50 overspends 100 by 20, so the cheque
    // and what follows are cleared. Lowering it to 20 leaves them.
    if (split_.rest(PaymentSplit::parts) < 0) split_.clearFrom(static_cast<Part>(part + 1));
    w_.refresh();  // the details of an amount of 0 are passed by
}

bool SplitFields::passes(const qv::Complaint& complaint) {
    if (w_.passes(complaint)) return true;
    // A complaint about cash in an incomplete split is answered by paying in cash. The result
    // stays false, so the caller does not close.
    if (complaint.isAbout(cpd_.montoefe) && !split_.isComplete()) split_.payInCash();
    return false;
}

bool askToApplyAdvances(const Number& advances, const AdvanceWords& words) {
    return ask(words.holder +
               (" posee pagos anticipados, ¿ Desea Ud. aplicarlos a esta cancelación ?." + advancesLine(advances)));
}

qv::Verdict checkAppliedAdvance(const Number& applied, const Number& advances, const Number& total,
                                const AdvanceWords& words) {
    // With advances of 80 and a total of 50, 90 fails here, 60 fails the next test and 0 the last.
    if (applied > advances) return words.aboveAdvances + advancesLine(advances);
    if (applied > total) return words.aboveTotal + advancesLine(advances);
    if (applied <= 0) return "Monto a aplicar no puede ser cero (0)." + advancesLine(advances);
    return {};
}

}  // namespace shop::sales
