/*
 * Flattens invoice records into the text of a service request, with tables of member pointers
 * fixing the order of the fields. An invoice becomes a line each for service, taxes, customer and
 * totals, then one per item, all ended by CR. Constants that no record holds are put between the
 * tables. Amounts that pass through money() are checked and rounded to cents; the others go out as
 * given, less any separators.
 */
#include "addons/request/electronic.h"

#include "addons/request/fields.h"

namespace fiscal {
namespace {

using S = ElectronicService;
const Fields<S> SERVICE{&S::country,      &S::taxNumber,     &S::user,   &S::password,
                        &S::companyToken, &S::tokenPassword, &S::address};

using C = ElectronicCustomer;
// The monostate writes an empty seventh field, which keeps taxId in the eighth.
const Fields<C> CUSTOMER{&C::code,         &C::name,    &C::firstName, &C::lastName, &C::secondName, &C::secondLastName,
                         std::monostate{}, &C::taxId,   &C::address1,  &C::address2, &C::phone,      &C::mail,
                         &C::country,      &C::region1, &C::region2,   &C::region3,  &C::postalCode};

using I = ElectronicInvoice;
// These four tables make up one line; they are separate because write() puts constants between
// them.
const Fields<I> BEFORE{&I::kind, &I::prefix, &I::number, &I::firstNumber};
const Fields<I> DATES{&I::issued, &I::due, &I::order, &I::cash, &I::cheques, &I::cards, &I::advances};
const Fields<I> TOTALS{&I::totalTax, &I::subtotal, &I::balance, &I::exempt, &I::taxable};
const Fields<I> AFTER{&I::lineDiscounts,       &I::total,         &I::correctedNumber,
                      &I::correctedIdentifier, &I::correctedDate, &I::reason};

using L = ElectronicItem;
const Fields<L> ITEM{&L::sign, &L::code, &L::description, &L::exempt,   &L::quantity, &L::price,
                     &L::net,  &L::tax,  &L::rate,        &L::discount, &L::comments, &L::unit};

// "12.345" becomes "12.35" and an empty text "0.00"; a text that is no number throws Failure.
std::string money(const std::string& amount) { return cents(millionths(amount)); }

// Parts of a tax are joined by PART and taxes by tabs. Without taxes the line is empty, but
// write() still ends it, so the customer stays on the third line.
std::string writeTaxes(const std::vector<ElectronicTax>& taxes) {
    std::string line;
    for (const ElectronicTax& tax : taxes)
        line += (line.empty() ? "" : "\t") + join({"01", money(tax.base), money(tax.rate), money(tax.amount)});
    return line;
}

std::string writeItem(ElectronicItem item) {
    for (std::string* amount : {&item.price, &item.net, &item.tax, &item.rate, &item.discount})
        *amount = money(*amount);
    return writeFields(item, ITEM) + '\r';
}

}  // namespace

std::string write(const ElectronicInvoice& given) {
    ElectronicInvoice invoice = given;
    // Of the invoice's own totals only this one is rounded here, in a copy that leaves the
    // caller's record alone.
    invoice.totalTax = money(given.totalTax);
    std::string text = writeFields(invoice.service, SERVICE) + '\r' + writeTaxes(invoice.taxes) + '\r';
    text += writeFields(invoice.customer, CUSTOMER) + "0|0|0|\r";
    text +=
        writeFields(invoice, BEFORE) + "0|" + writeFields(invoice, DATES) + "0|" + clean(invoice.discount) + "|0.00|";
    text += writeFields(invoice, TOTALS) + "0|" + writeFields(invoice, AFTER) + '\r';
    for (const ElectronicItem& item : invoice.items) text += writeItem(item);
    return text;
}

std::string writeStatus(const ElectronicService& service, const std::string& prefix, const std::string& number) {
    std::string line = writeFields(service, SERVICE);
    // Drops the bar after the address, the last field of this line.
    line.pop_back();
    return line + '\r' + clean(prefix + number) + '\n';
}

}  // namespace fiscal
