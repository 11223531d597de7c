/*
 * Splits the amount of a document header over a chain of parts that are kept in that header. What
 * a part may take is the amount to pay less the parts before it, so a change early in the chain
 * alters the rest for those behind it. The cash last proposed is remembered, which later tells it
 * from cash that was typed.
 */
#include "sales/core/payment_split.h"

#include <algorithm>

#include "data/tables/tipostar.h"
#include "runtime/store/records.h"
#include "sales/core/draft.h"

using qv::Number;

namespace shop::sales {

namespace {

/** The header fields that belong to each part of a payment besides its amount. */
constexpr const char* details[][4] = {
    {},
    {"PORRET", "CODRET"},
    {},
    {"NUMCHE", "CODBANCO", "OTRAPLAZA"},
    {"NUMTAR", "CODTAR", "FUNCIONTAR"},
    {"NUMINSTRU1", "CODTARINSTRU1", "CODBANINSTRU1", "FUNCIONINSTRU1"},
    {"NUMINSTRU2", "CODTARINSTRU2", "CODBANINSTRU2", "FUNCIONINSTRU2"},
    {"GIROS", "MONTOMANEJO", "MONTOINTERES"},
};

}  // namespace

Money& PaymentSplit::amount(Part part) {
    CpdocuML& cpd = header_;
    // Indexed by Part, like `details`: a new part needs its place in both, in the same order.
    Money* const amounts[] = {&cpd.montopa,  &cpd.montoret,     &cpd.montoefe,     &cpd.montoche,
                              &cpd.montotar, &cpd.montoinstru1, &cpd.montoinstru2, &cpd.montogiros};
    return *amounts[part];
}

Number PaymentSplit::rest(Part part) {
    Number left = header_.montopag;
    // With 100 to pay, 30 in advance and 10 withheld, rest(cash) is 60. It is negative when the
    // earlier parts exceed the amount.
    for (int before = advance; before < part; ++before) left = left - amount(static_cast<Part>(before));
    return left;
}

void PaymentSplit::clear(Part part) {
    amount(part) = 0;
    for (const char* detail : details[part])
        if (detail) header_.field(detail).clear();
    if (part == financed && financing_) *financing_ = {};
}

void PaymentSplit::clearFrom(Part first) {
    for (int part = first; part < parts; ++part) clear(static_cast<Part>(part));
}

bool PaymentSplit::hasAfter(Part part) {
    for (int next = part + 1; next < parts; ++next)
        if (amount(static_cast<Part>(next))) return true;
    return false;
}

void PaymentSplit::takeRest(Part part) {
    if (part == cash) return payInCash();
    amount(part) = std::max<Number>(rest(part), 0);  // the parts before it may exceed a total that fell
    if (!amount(part)) clear(part);
}

void PaymentSplit::payInCash() {
    clearFrom(cash);
    amount(cash) = proposedCash_ = rest(cash);
}

void PaymentSplit::followInCash() {
    if (amount(cash) == proposedCash_ && !hasAfter(cash)) payInCash();
}

qv::Decimal<2, 13> PaymentSplit::advances() const {
    ProCliML pro = customer_;
    // Read into a copy, so that the customer's record used by the document stays unchanged.
    qv::reread(pro);
    return pro.anticipos;
}

qv::Verdict checkChange(const CpdocuML& header) {
    // With 100 to pay and 20 in change, these three parts may reach 80 together.
    if (header.montopa + header.montoret + header.montogiros <= header.montopag - header.cambio) return {};
    return "El cambio no puede salir de un anticipo, una retención o un financiamiento.|Corrija el monto a pagar.";
}

std::uint8_t functionOf(const qv::Text<15>& instrument) {
    TiposTar tar;
    tar.codtar = instrument;
    return !instrument.empty() && qv::get(tar) ? tar.funcion : std::uint8_t();
}

}  // namespace shop::sales
