/*
 * Works out what a customer withholds when paying one invoice, and turns the result into a
 * receipt. The constructor separates what the invoice has recorded already from what is still
 * open. Concepts are then proposed or typed, and each change runs on from base and rate through
 * the amount to the total. net() and receipt() both count just the open withholdings, so a
 * recorded one is not deducted a second time.
 */
#include "receivables/rules/invoice_withholdings.h"

#include <algorithm>

#include "data/company/session.h"
#include "sales/core/settlement_rows.h"

using qv::Number;

namespace shop::receivables {

namespace {

Number numberIn(const qv::Record& record, const std::string& field) { return record.field(field).read().asNumber(); }

ConceptWithholding recordedIncomeTax(const CpdocuML& invoice) {
    // The amount is worked out again from base and rate, but the total is taken as the invoice
    // holds it.
    return {.code = invoice.codret,
            .base = invoice.basepararet_islr,
            .amount = invoice.basepararet_islr * invoice.porret / 100,
            .subtrahend = invoice.sustraendopararet_islr,
            .total = invoice.montoret,
            .rate = invoice.porret,
            .offered = true,
            .recorded = true};
}

ConceptWithholding otherWithholding(const CpdocuML& invoice, const std::string& suffix, bool allowed) {
    const Number total = numberIn(invoice, "TOTALMONTORET" + suffix);
    // The suffix selects a whole set of columns, such as MONTORET_OTR1. A total other than zero
    // marks the withholding as recorded.
    return {.code = invoice.field("CODRET" + suffix).read().asText(),
            .base = numberIn(invoice, "BASEPARARET" + suffix),
            .amount = numberIn(invoice, "MONTORET" + suffix),
            .subtrahend = numberIn(invoice, "SUSTRAENDOPARARET" + suffix),
            .total = total,
            .rate = numberIn(invoice, "PORCENTAJERET" + suffix),
            .offered = allowed,
            .recorded = total != 0};
}

}  // namespace

void ConceptWithholding::propose(const ConceptosRet& rule, int person, const CpdocuML& invoice) {
    constexpr const char* columns[] = {"PNR_", "PJD_", "PNNR_", "PJND_"};
    // Without a code, or for a person outside 0 to 3, the fields stay as they are.
    if (person < 0 || person >= std::ssize(columns) || code.empty()) return;
    const std::string column = columns[person];
    const Number appliesTo = numberIn(rule, column + "APLICAR");
    // Any value but 0 and 1 keeps the base that was there.
    if (appliesTo == 0) base = invoice.baseimponibleiva + invoice.baseimponibler + invoice.baseimponiblel;
    if (appliesTo == 1) base = invoice.montobru + invoice.montoimp + invoice.montoimpr + invoice.montoimpl;
    rate = numberIn(rule, column + "PORRETENCION");
    subtrahend = numberIn(rule, column + "SUSTRAENDO");
    // Below the concept's minimum nothing is withheld, and the zeros carry on into amount and
    // total.
    if (base < numberIn(rule, column + "MONTOMAYORA")) {
        base = subtrahend = 0;
        rate = 0;
    }
    baseOrRateTyped();
    // A subtrahend can exceed a small amount: 100 at 2 % less 5 would be -3, and becomes 0.
    total = std::max<Number>(total, 0);
}

void ConceptWithholding::baseOrRateTyped() {
    amount = base * rate / 100;
    amountOrSubtrahendTyped();
}

InvoiceWithholdings::InvoiceWithholdings(const CpdocuML& invoice, const ProCliML& customer, const Number& amount)
    : vatOffered(dct->conespecial),
      vatRecorded(invoice.montoretimp != 0),
      invoice_(invoice),
      gross_(amount),
      usualRate_(Number(customer.porretimp)) {
    if (vatOffered)
        vat.propose(invoice.montoimp + invoice.montoimpr + invoice.montoimpl,
                    vatRecorded ? Number(invoice.porretimp) : Number(usualRate_));
    // Set after the proposal, so that the recorded amount stands and not the one the rate would
    // give.
    if (vatRecorded) vat.set(invoice.montoretimp);
    group[incomeTax].offered = customer.calcimpuesto;
    if (customer.calcimpuesto && invoice.montoret) group[incomeTax] = recordedIncomeTax(invoice);
    group[other1] = otherWithholding(invoice, "_OTR1", dct->activarcomort1);
    group[other2] = otherWithholding(invoice, "_OTR2", dct->activarcomort2);
}

Money InvoiceWithholdings::net() const {
    // The advance is not taken off here. It is part of the split that pays this sum.
    return gross_ - vatDeducted() - group[incomeTax].deducted() - group[other1].deducted() - group[other2].deducted();
}

Receipt InvoiceWithholdings::receipt(const CpdocuML& split, qv::Date date, const qv::Text<30>& classifier) const {
    Receipt receipt;
    receipt.customer = invoice_.codigo.str();
    // The invoice is settled for its gross amount, and the deductions below explain why less money
    // comes in.
    receipt.documents = {openItem(invoice_, gross_)};
    sales::copyMoney(split, receipt.split);
    receipt.terms = {dct->valcobrador.empty() ? invoice_.codven : qv::Text<15>(dct->valcobrador),
                     "Pago factura " + invoice_.numref, date, classifier};
    Deductions& less = receipt.deductions;
    less.advance = split.montopa;
    less.vat.amount = vatDeducted();
    less.vat.base = invoice_.baseimponibleiva + invoice_.baseimponibler + invoice_.baseimponiblel;
    less.vat.rate = Number(vat.rate);
    if (const ConceptWithholding& tax = group[incomeTax]; tax.deducted()) {
        less.incomeTax = tax.total;
        less.incomeTaxBase = tax.base;
        less.incomeTaxRate = tax.rate;
        less.incomeTaxConcept = tax.code;
    }
    for (const Group other : {other1, other2}) {
        const ConceptWithholding& each = group[other];
        // other1 goes to place 0 and other2 to place 1.
        less.further[other - other1] = {each.deducted(),          each.base, Number(each.rate), false,
                                        "Retención " + each.code, each.code};
    }
    return receipt;
}

}  // namespace shop::receivables
