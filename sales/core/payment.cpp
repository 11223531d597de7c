#include "sales/core/payment.h"

#include <algorithm>

#include "runtime/store/records.h"
#include "runtime/values/picture.h"
#include "sales/core/customer.h"

using qv::Number;

namespace {

std::string shown(const Number& amount) { return qv::show(amount, "n23.2"); }

/** What belongs to a part beside its amount. */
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

Payment::Payment(Draft& draft, bool shortWindow) : draft_(draft), short_(shortWindow) {
    if (draft_.pro.rid) qv::reread(draft_.pro);
    const ProCliML& pro = draft_.pro;
    if (!short_ && pro.conespecial)
        withholdingRate_ = pro.porretimp ? Number(pro.porretimp) : Number(draft_.rules.vatWithheld);
    reset();
}

void Payment::reset() {
    CpdocuML& cpd = draft_.cpd;
    cpd.pordes = 0;
    cpd.montodes = 0;
    montodes = "0.00";
    draft_.totals().into(cpd);
    cpd.porretimp = withholdingRate_;
    cpd.montoretimp = draft_.totals().vatSum() * withholdingRate_ / 100;
    total();
}

/** All is to be paid, in cash, until something else is typed. */
void Payment::total() {
    CpdocuML& cpd = draft_.cpd;
    montoretsobreimp = shown(cpd.montoretimp);
    cpd.montotot =
        cpd.montosub + cpd.montoimp + cpd.montoimpr + cpd.montoimpl + cpd.montoimp2 + cpd.montoimp3 - cpd.montoretimp;
    baseimponible = taxable();
    cpd.montopag = cpd.montotot;
    paidTyped();
}

Number Payment::taxable() const {
    return draft_.cpd.baseimponible + draft_.cpd.baseimponibler + draft_.cpd.baseimponiblel;
}

std::string Payment::discountTyped() {
    CpdocuML& cpd = draft_.cpd;
    const AmountOrPercent typed = AmountOrPercent::of(montodes.str());
    const Number gross = draft_.totals().gross, most = draft_.pro.pormaxdesglo;
    const Number percent = typed.percent ? typed.number : typed.number * 100 / gross;
    std::string why;
    if (typed.number < 0)
        why = "El descuento no puede ser negativo.";
    else if (!short_ && percent > most)
        why = "% Descuento no puede ser mayor al asignado al cliente.|El descuento máximo otorgado es de " +
              most.plain() + "%";
    else if (percent > 100)
        why = typed.percent ? "% de descuento no puede ser mayor al 100 %."
                            : "Monto de descuento no puede ser mayor al monto de la transacción.";
    reset();
    if (!why.empty()) return why;
    const Amount discount = typed.percent ? gross * percent / 100 : typed.number;
    const Totals totals = totalsOf(draft_.lines(), draft_.rules, discount);
    totals.into(cpd);
    cpd.pordes = percent;
    cpd.montoretimp = totals.vatSum() * withholdingRate_ / 100;
    montodes = shown(discount);
    total();
    return {};
}

std::string Payment::taxWithheldTyped() {
    CpdocuML& cpd = draft_.cpd;
    const AmountOrPercent typed = AmountOrPercent::of(montoretsobreimp.str());
    const Amount tax = cpd.montoimp + cpd.montoimpr + cpd.montoimpl;
    const Amount amount = typed.percent ? tax * typed.number / 100 : typed.number;
    const struct {
        bool fails;
        const char* text;
        bool clears;  // else the customer's usual withholding comes back
    } checks[] = {
        {amount < 0, "La retención no puede ser negativa.", false},
        {typed.percent && typed.number > 100, "Porcentaje de retención no puede ser mayor al 100 %.", false},
        {amount > tax, "Retención no puede ser mayor al monto del impuesto.", true},
        {amount > cpd.montobru, "Retención no puede ser mayor al monto de la transacción.", true},
        {amount > cpd.montosub, "Retención no puede ser mayor al monto neto de la transacción.", false},
        {amount > taxable(), "Retención no puede ser mayor al monto de la base imponible.", false},
    };
    const auto failed = std::ranges::find_if(checks, [](const auto& check) { return check.fails; });
    const bool stands = failed == std::end(checks);
    const Number rate = stands           ? (typed.percent ? typed.number : amount * 100 / tax)
                        : failed->clears ? Number()
                                         : withholdingRate_;
    cpd.porretimp = rate;
    cpd.montoretimp = stands ? Number(amount) : tax * rate / 100;
    total();
    return stands ? "" : failed->text;
}

std::string Payment::baseTyped() {
    if (baseimponible >= 0 && baseimponible <= draft_.cpd.montopag) return {};
    baseimponible = 0;
    return "El monto base no puede ser mayor al monto pagado.";
}

std::string Payment::incomeTaxTyped() {
    CpdocuML& cpd = draft_.cpd;
    const AmountOrPercent typed = AmountOrPercent::of(montoret.str());
    const Amount withholding = typed.percent ? baseimponible * typed.number / 100 : typed.number;
    std::string why;
    if (withholding < 0)
        why = "La retención no puede ser negativa.";
    else if (typed.percent && typed.number > 100)
        why = "% Retención no puede ser mayor al 100 %.";
    else if (withholding > cpd.montopag)
        why = "Monto retención no pede ser mayor que el monto del pago.";
    else if (withholding > cpd.montobru - cpd.montodes || withholding > cpd.montopag - cpd.montopa)
        why = "Retención no puede ser mayor al monto neto de la transacción.";
    cpd.montoret = why.empty() ? Number(withholding) : Number();
    cpd.porret = !why.empty() ? Number() : typed.percent ? typed.number : withholding * 100 / baseimponible;
    montoret = shown(cpd.montoret);
    clearFrom(cash);
    cpd.montoefe = rest(cash);
    return why;
}

std::string Payment::paidTyped() {
    CpdocuML& cpd = draft_.cpd;
    std::string why;
    if (cpd.montopag < 0) why = "El monto a pagar no puede ser negativo.";
    if (short_ && cpd.montopag < cpd.montotot) why = "Esta ventana solo permite facturación de contado.";
    if (!why.empty()) cpd.montopag = cpd.montotot;
    const Number over = cpd.montopag - cpd.montotot;
    cpd.cambio = over > 0 ? over : Number();
    cpd.montosal = over < 0 ? -over : Number();
    clearFrom(advance);
    cpd.montoefe = cpd.montopag;
    return why;
}

Payment::Credit Payment::credit() const {
    const CpdocuML& cpd = draft_.cpd;
    if (!cpd.montosal) return Credit::fine;
    ProCliML pro = draft_.pro;
    qv::reread(pro);
    if (!pro.percredito) return Credit::customerHasNone;
    const bool above = pro.limitecre && pro.montodeb - pro.montocre + cpd.montosal > pro.limitecre;
    return above && draft_.kind == SaleKind::invoice ? Credit::aboveLimit : Credit::fine;
}

Payment::Amount& Payment::amount(Part part) {
    CpdocuML& cpd = draft_.cpd;
    Amount* const amounts[] = {&cpd.montopa,  &cpd.montoret,     &cpd.montoefe,     &cpd.montoche,
                               &cpd.montotar, &cpd.montoinstru1, &cpd.montoinstru2, &cpd.montogiros};
    return *amounts[part];
}

Number Payment::rest(Part part) {
    Number left = draft_.cpd.montopag;
    for (int before = advance; before < part; ++before) left = left - amount(static_cast<Part>(before));
    return left;
}

void Payment::clearFrom(Part first) {
    for (int part = first; part < parts; ++part) {
        amount(static_cast<Part>(part)) = 0;
        for (const char* detail : details[part])
            if (detail) draft_.cpd.field(detail).clear();
    }
    if (first <= financed) draft_.financing = {};
}

qv::Decimal<2, 13> Payment::advances() const {
    ProCliML pro = draft_.pro;
    qv::reread(pro);
    return pro.anticipos;
}

std::optional<Payment::Complaint> Payment::complaint() {
    CpdocuML& cpd = draft_.cpd;
    const bool invoice = kindOf(draft_.kind).account;
    const struct {
        bool fails;
        const char* text;
        qv::Variable field;
    } checks[] = {
        {cpd.montoret && cpd.codret.empty(), "No ha indicado el tipo de retención.", cpd.codret},
        {cpd.montoche && cpd.numche.empty() && !short_, "No ha indicado el número del cheque.", cpd.numche},
        {cpd.montoche && cpd.codbanco.empty() && !short_, "No ha indicado el banco al que pertenece al cheque.",
         cpd.codbanco},
        {cpd.montotar && cpd.numtar.empty() && !short_, "No ha indicado el número de la tarjeta.", cpd.numtar},
        {cpd.montotar && cpd.codtar.empty() && !short_, "Debe indicar el tipo de tarjeta.", cpd.codtar},
        {cpd.giros && !cpd.montogiros, "No ha indicado el monto del financiamiento.", cpd.montogiros},
        {cpd.montogiros && draft_.financing.bills.empty(), "No se crearon los giros o letras de cambio.",
         cpd.montogiros},
        {invoice && rest(parts) != 0, "Diferencia en la distribución del pago. Verifique.", cpd.montoefe},
        {cpd.cambio && cpd.montoefe && (cpd.montoche || cpd.montotar) && !short_, "Distribución de pago erronea.",
         cpd.montopag},
        {cpd.montosal && cpd.fecvenc < cpd.fecemis,
         "Fecha de vencimiento no puede ser menor a la fecha de emisión o expedición.", cpd.fecvenc},
    };
    for (int part = advance; part < parts; ++part)
        if (amount(static_cast<Part>(part)) < 0)
            return Complaint{"El monto no puede ser negativo.", amount(static_cast<Part>(part))};
    for (const auto& check : checks)
        if (check.fails) return Complaint{check.text, check.field};
    return std::nullopt;
}

std::vector<TEMPGIROS> planOfBills(const Number& total, int count, qv::Date first, int days) {
    std::vector<TEMPGIROS> bills;
    const Number each = (total / count).truncated(2);
    for (int i = 1; i <= count; ++i) {
        TEMPGIROS& bill = bills.emplace_back();
        bill.numdoc = std::to_string(i) + "/" + std::to_string(count);
        bill.fecvenc = first + (i - 1) * days;
        bill.montobru = i < count ? each : total - each * (count - 1);
        bill.numgiro = i;
    }
    return bills;
}
