/*
 * Keeps the header of a draft consistent while its payment is typed. A discount sets the totals,
 * these set the VAT withheld and the amount due, and that sets the amount paid, unless one was
 * confirmed. The amount paid in turn sets change, balance, due date and taxable base, and starts
 * its distribution again in cash. Income tax withheld follows the base and the advance, and cash
 * takes what is left. A step therefore overwrites what depends on it, and the checks at the end
 * compare the header with itself.
 */
#include "sales/core/payment.h"

#include <algorithm>
#include <tuple>

#include "data/company/session.h"
#include "data/money.h"
#include "runtime/store/records.h"
#include "runtime/values/picture.h"

using qv::Number;

namespace shop::sales {

namespace {

std::string shown(const Number& amount) { return qv::show(amount, "n23.2"); }

Number amountOf(const AmountOrPercent& typed, const Number& whole) {
    return typed.percent ? whole * typed.number / 100 : typed.number;
}

constexpr auto difference = "Diferencia en la distribución del pago. Verifique.";

}  // namespace

Payment::Payment(Draft& draft, bool shortWindow)
    : PaymentSplit(draft.cpd, draft.pro, &draft.financing), draft_(draft), short_(shortWindow) {
    // A stored customer is read again, as the discount limit and the withholding rates below come
    // from this record.
    if (draft_.pro.rid) qv::reread(draft_.pro);
    const ProCliML& pro = draft_.pro;
    // The short window leaves the rate as it was initialised; elsewhere a customer's rate of 0
    // gives way to the one in the rules.
    if (!short_ && pro.conespecial)
        withholdingRate_ = pro.porretimp ? Number(pro.porretimp) : Number(draft_.rules.vatWithheld);
    // Must precede reset(), which ends in paidTyped() and counts the due date from this day.
    draft_.cpd.fecemis = draft_.rules.date;
    reset();
}

// The state and the text are set first because applyDiscount() reads montodes, and addUp() pays
// the new total only while none is confirmed.
void Payment::reset() {
    paid_ = Paid::exactlyInCash;
    discount_ = Discount::offered;
    montodes = "0.00";
    std::ignore = applyDiscount();
}

/** Works out the total, which exact cash follows. */
void Payment::addUp() {
    CpdocuML& cpd = draft_.cpd;
    cpd.montoretimp = vatWithheld.amount;
    cpd.porretimp = Number(vatWithheld.rate);
    // The VAT withheld lowers what is due: 100 plus 16 of tax less 12 withheld gives 104.
    cpd.montotot =
        cpd.montosub + cpd.montoimp + cpd.montoimpr + cpd.montoimpl + cpd.montoimp2 + cpd.montoimp3 - cpd.montoretimp;
    // A confirmed amount is not touched here, even if the total changes; checkTotalPaid() then
    // finds that they no longer fit.
    if (paid_ != Paid::asConfirmed) payTotal();
}

void Payment::payTotal() {
    draft_.cpd.montopag = draft_.cpd.montotot;
    std::ignore = paidTyped();  // the total itself is always accepted
}

// A confirmed payment has to be confirmed again, while exact cash goes on following the total.
void Payment::payAll() {
    if (paid_ == Paid::asConfirmed) paid_ = Paid::toBeConfirmed;
    payTotal();
}

// Exact cash remains tied to later totals; any other distribution is kept as it stands.
void Payment::confirm() {
    const CpdocuML& cpd = draft_.cpd;
    const bool exactCash = cpd.montoefe == cpd.montotot && cpd.montopag == cpd.montotot;
    paid_ = exactCash ? Paid::exactlyInCash : Paid::asConfirmed;
}

Number Payment::taxable() const {
    return draft_.cpd.baseimponible + draft_.cpd.baseimponibler + draft_.cpd.baseimponiblel;
}

// Once a discount was accepted or typed, this does nothing.
void Payment::offerDiscount() {
    if (discount_ != Discount::offered) return;
    const std::string usual = usualDiscount();
    montodes = usual;
    // applyDiscount() turns montodes into money, so the percentage is put back. Both texts get it,
    // so that discountTyped() does not take it for a change by hand.
    if (applyDiscount().ok()) montodes = shownDiscount_ = usual;  // it stays a percentage until it is confirmed
}

/** The one that the customer always gets. Goods that come back as they were sold have their invoice's discounts. */
std::string Payment::usualDiscount() const {
    const ProCliML& pro = draft_.pro;
    if (!pro.aplicadstofac || !pro.pormaxdesglo || draft_.rules.payer) return "0.00";
    Money others;
    for (const Line& line : draft_.lines())
        if (!comesBackAsSold(line.det)) others += line.det.total;
    const Number most = pro.pormaxdesglo;
    // A percentage would also reach the goods that come back as sold. With a maximum of 5 %, 150
    // that counts out of 200 gives an amount of 7.50 instead.
    return others == draft_.totals().gross ? most.plain() + "%" : shown(Money(others * most / 100));
}

qv::Verdict Payment::checkDiscount(const AmountOrPercent& typed) const {
    const Number gross = draft_.totals().gross, most = draft_.pro.pormaxdesglo;
    const Number amount = amountOf(typed, gross);
    // The customer's maximum does not bind a sale with a payer, and binds the short window only if
    // the rules keep it.
    const bool limited = (!short_ || draft_.rules.keepsMaximum) && !draft_.rules.payer;
    if (typed.refused) return typed.refused;
    if (typed.number < 0) return "El descuento no puede ser negativo.";
    // The limit is made Money just as the discount is, so the maximum passes in either form. With
    // 5 % of 200, 10.00 is accepted and 10.01 refused.
    if (limited && (typed.percent ? typed.number > most : amount > Money(gross * most / 100)))
        return "% Descuento no puede ser mayor al asignado al cliente.|El descuento máximo otorgado es de " +
               most.plain() + "%";
    if (typed.percent ? typed.number <= 100 : amount <= gross) return {};
    if (limited) return "% de descuento no puede ser mayor al 100 %.";
    if (!typed.percent) return "Monto de descuento no puede ser mayor al monto de la transacción.";
    return draft_.rules.payer || montodes.str().starts_with('%')
               ? "% del monto a pagar por el paciente no puede ser mayor al 100 %."
               : "% del monto no puede ser mayor al 100 %.";
}

/** An accepted discount that is only passed, or typed once more, stays with its percentage and the withheld tax. */
qv::Verdict Payment::discountTyped() {
    const CpdocuML& cpd = draft_.cpd;
    const AmountOrPercent typed = AmountOrPercent::of(montodes.str());
    // Compared in the form in which it was typed: after 5 % of 200, both 5 % and 10.00 count as
    // the same discount.
    const Number given = typed.percent ? Number(cpd.pordes) : Number(cpd.montodes);
    const bool stays = discount_ != Discount::offered && typed.number == given && checkDiscount(typed).ok();
    if (discount_ == Discount::offered) discount_ = Discount::accepted;
    // Only a discount marked as typed survives customerChanged(), so an offer that was merely
    // passed must not get this mark.
    if (montodes != shownDiscount_) discount_ = Discount::typed;
    if (!stays) return applyDiscount();
    montodes = shownDiscount_;
    return {};
}

/** After a refusal there is none, and the customer's usual one can be offered again. */
qv::Verdict Payment::applyDiscount() {
    // Also serves reset() and customerChanged(), so montodes has to hold the wanted text before
    // the call.
    AmountOrPercent typed = AmountOrPercent::of(montodes.str());
    qv::Verdict verdict = checkDiscount(typed);
    if (verdict.refused()) {
        typed = {};
        discount_ = Discount::offered;
    }
    const Number gross = draft_.totals().gross;
    const Money discount = amountOf(typed, gross);
    totalsOf(draft_.lines(), draft_.rules, discount).into(draft_.cpd);
    // A typed percentage is kept exactly; for an amount it is derived, 10 of 200 being 5.
    draft_.cpd.pordes = typed.percent ? typed.number : discount * 100 / gross;
    montodes = shownDiscount_ = shown(discount);
    // Comes last, because the tax to withhold is taken from the totals just written to the header.
    proposeVatWithheld();
    return verdict;
}

// A typed discount stays but is checked against the new customer's maximum; any other is replaced
// by what this customer gets.
void Payment::customerChanged() {
    if (discount_ != Discount::typed) {
        montodes = dct->actdesctoglobal ? usualDiscount() : "0.00";
        discount_ = Discount::accepted;
    }
    std::ignore = applyDiscount();
}

void Payment::proposeVatWithheld() {
    const CpdocuML& cpd = draft_.cpd;
    vatWithheld.propose(cpd.montoimp + cpd.montoimpr + cpd.montoimpl, withholdingRate_);
    addUp();
}

qv::Verdict Payment::taxWithheldTyped() {
    qv::Verdict verdict = vatWithheldTyped(vatWithheld, draft_.cpd, withholdingRate_);
    // Runs after a refusal too, so that the header agrees with whatever vatWithheld holds by then.
    addUp();
    return verdict;
}

qv::Verdict Payment::baseTyped() {
    if (baseimponible >= 0 && baseimponible <= draft_.cpd.montopag) return {};
    // The sign is noted before the base is set to 0, as it decides the message.
    const bool negative = baseimponible < 0;
    baseimponible = 0;
    return negative ? "El monto base no puede ser negativo." : "El monto base no puede ser mayor al monto pagado.";
}

/** What the advance leaves of the total. The change is given in money, which a withholding is not. */
Number Payment::withholdable() { return rest(withheld) - draft_.cpd.cambio; }

/** The header takes the withholding, and cash what it leaves. */
void Payment::withholdIncomeTax() {
    if (!incomeTax.amount) incomeTax.clear();
    draft_.cpd.montoret = incomeTax.amount;
    // Caps the rate only; the amount in the header stays as it is.
    draft_.cpd.porret = std::min<Number>(incomeTax.rate, 100);
    followInCash();
}

// A typed withholding is kept while it still fits beside the advance, otherwise the proposal takes
// its place.
void Payment::advanceTyped() {
    if (typedTax_ && incomeTax.amount <= withholdable())
        withholdIncomeTax();
    else
        offerIncomeTax();
}

void Payment::offerIncomeTax() {
    typedTax_.reset();
    incomeTax.propose(baseimponible, draft_.pro.calcimpuesto ? Number(draft_.pro.porret) : Number());
    // A proposal that does not fit is dropped whole, not cut down to what is left.
    if (incomeTax.amount > withholdable()) incomeTax.clear();
    withholdIncomeTax();
}

// The typed text is saved first because offerIncomeTax() forgets it. It is then judged again as
// text, so that a percentage applies to the new base. With a base of 0 it is only remembered, for
// the next base.
qv::Complaint Payment::followBase() {
    const std::optional<std::string> typed = typedTax_;
    offerIncomeTax();
    typedTax_ = typed;
    if (!typed || !baseimponible) return {};  // a base of 0 may be a slip
    incomeTax.text = *typed;
    return incomeTaxTyped();
}

/** What is above the document or 100 % is put right at once; anything else is asked for again. */
qv::Complaint Payment::incomeTaxTyped() {
    constexpr TaxWords words{.aboveLimit = "Retención no puede ser mayor al monto neto de la transacción.",
                             .aboveHundred = "% Retención no puede ser mayor al 100 %.",
                             .negative = "La retención no puede ser negativa."};
    const CpdocuML& cpd = draft_.cpd;
    const std::string typed = incomeTax.text.str();
    qv::Verdict verdict = incomeTax.typed(baseimponible, cpd.montosub, words);
    // Settled before the checks below, which can reuse the words of aboveLimit for an amount that
    // was not put right.
    const bool putRight = verdict.why() == words.aboveLimit || verdict.why() == words.aboveHundred;
    if (verdict.ok() && incomeTax.amount > cpd.montopag)
        verdict = "Monto retención no puede ser mayor que el monto del pago.";
    if (verdict.ok() && incomeTax.amount > withholdable()) verdict = words.aboveLimit;
    if (verdict.ok() && draft_.rules.onlyTaxWithheld)
        verdict = checkOnlyIncomeTax(incomeTax.amount, cpd.montotot, draft_.pro);
    if (verdict.ok() || (putRight && !typed.starts_with('%'))) {
        // After a correction 0 is remembered, so that followBase() does not repeat the refused
        // text.
        typedTax_ = verdict.ok() ? typed : "0";
        withholdIncomeTax();
    } else {
        offerIncomeTax();
    }
    return {verdict, putRight ? qv::Variable() : incomeTax.text};
}

qv::Verdict Payment::paidTyped() {
    CpdocuML& cpd = draft_.cpd;
    std::string why;
    if (cpd.montopag < 0) why = "El monto a pagar no puede ser negativo.";
    if (short_ && cpd.montopag < cpd.montotot) why = "Esta ventana solo permite facturación de contado.";
    // A refused amount is replaced by the total, and the figures below are worked out for that.
    if (!why.empty()) cpd.montopag = cpd.montotot;
    // At most one of change and balance is above 0. For a total of 100, paying 120 gives 20 of
    // change, and paying 70 leaves a balance of 30.
    const Number over = cpd.montopag - cpd.montotot;
    cpd.cambio = over > 0 ? over : Number();
    cpd.montosal = over < 0 ? -over : Number();
    const std::int32_t creditDays = draft_.pro.diascre ? draft_.pro.diascre : draft_.rules.creditDays;
    // Without a balance there are no credit days, and the document falls due on its own date.
    cpd.diasven = cpd.montosal ? creditDays : 0;
    cpd.fecvenc = cpd.fecemis + cpd.diasven;
    // The base and the distribution depend on the amount paid, so whatever was typed for them
    // before is given up.
    baseimponible = taxable();
    clearFrom(advance);
    payInCash();
    return why;
}

Number Payment::owed() const {
    const CpdocuML& cpd = draft_.cpd;
    if (dct->actcredito) return cpd.montosal;
    Number billed;  // with interest, once they are planned
    for (const TEMPGIROS& bill : draft_.financing.bills) billed = billed + bill.montobru;
    // The larger figure counts: 100 financed in bills of 110 with interest owes 110, and before
    // there are bills it owes 100.
    return cpd.montosal + std::max<Number>(billed, cpd.montogiros);
}

Payment::Credit Payment::credit() const {
    const Number owed = this->owed();
    if (owed == 0) return Credit::fine;
    // A copy is read again, so that current debts are used and the draft's customer stays
    // unchanged.
    ProCliML pro = draft_.pro;
    qv::reread(pro);
    if (!pro.percredito) return Credit::customerHasNone;
    // A limit of 0 means no limit. With a limit of 500, debits of 400, credits of 100 and 250 owed
    // now, 550 is above it; exactly 500 would pass.
    const bool above = pro.limitecre && pro.montodeb - pro.montocre + owed > pro.limitecre;
    return above && draft_.kind == SaleKind::invoice ? Credit::aboveLimit : Credit::fine;
}

qv::Complaint Payment::checkParts() {
    CpdocuML& cpd = draft_.cpd;
    // Negative parts are looked for first, since they could cancel out in the sum tested further
    // down.
    for (int part = advance; part < parts; ++part)
        if (Money& some = amount(static_cast<Part>(part)); some < 0) return {"El monto no puede ser negativo.", some};
    const qv::Verdict change = checkChange(cpd);
    // The order decides which complaint is heard first; each names the field to correct.
    return qv::firstFailed({
        {cpd.montoret && cpd.codret.empty(), "No ha indicado el tipo de retención.", cpd.codret},
        {cpd.montoche && cpd.numche.empty(), "No ha indicado el número del cheque.", cpd.numche},
        {cpd.montoche && cpd.codbanco.empty(), "No ha indicado el banco al que pertenece el cheque.", cpd.codbanco},
        {cpd.montotar && cpd.numtar.empty(), "No ha indicado el número de la tarjeta.", cpd.numtar},
        {cpd.montotar && cpd.codtar.empty(), "Debe indicar el tipo de tarjeta.", cpd.codtar},
        {cpd.giros && !cpd.montogiros, "No ha indicado el monto del financiamiento.", cpd.montogiros},
        {cpd.montogiros && draft_.financing.bills.empty(), "No se crearon los giros o letras de cambio.",
         cpd.montogiros},
        {rest(parts) != 0, difference, cpd.montoefe},
        {change.refused(), change.why(), cpd.montoefe},
    });
}

qv::Verdict Payment::checkTotalPaid() const {
    const CpdocuML& cpd = draft_.cpd;
    // What is kept plus what is owed must make the total: 120 - 20 + 0 and 70 - 0 + 30 both fit
    // 100.
    const bool fits = cpd.montopag - cpd.cambio + cpd.montosal == cpd.montotot;
    return paid_ == Paid::toBeConfirmed || !fits ? "Falta indicar cómo se paga este total." : "";
}

qv::Verdict Payment::checkPayment() {
    const CpdocuML& cpd = draft_.cpd;
    if (qv::Verdict verdict = checkTotalPaid(); verdict.refused()) return verdict;
    // The distribution has to come out even only for kinds that go to an account.
    if (kindOf(draft_.kind).account && rest(parts) != 0) return difference;
    return cpd.cambio && cpd.montoefe && (cpd.montoche || cpd.montotar)
               ? "Distribución de pago errónea.|Si una parte es en cheque o tarjeta, no hay cambio: pague el total "
                 "exacto."
               : "";
}

// The count must be at least 1, as the total is divided by it.
std::vector<TEMPGIROS> planOfBills(const Number& total, int count, qv::Date first, int days) {
    std::vector<TEMPGIROS> bills;
    // Cut off, not rounded, so that the last bill takes the remaining cents: 100 in 3 gives 33.33,
    // 33.33 and 33.34.
    const Number each = (total / count).truncated(2);
    for (int i = 1; i <= count; ++i) {
        TEMPGIROS& bill = bills.emplace_back();
        bill.numdoc = std::to_string(i) + "/" + std::to_string(count);
        // The first bill falls due on the given date itself; with 30 days between them, the third
        // comes 60 days later.
        bill.fecvenc = first + (i - 1) * days;
        bill.montobru = i < count ? each : total - each * (count - 1);
        bill.numgiro = i;
    }
    return bills;
}

}  // namespace shop::sales
