/*
 * Builds the documents that settle an invoice on its sale, one table row for each part. settle and
 * billOf take a general row from settlingRow or billRow, put the invoice's authorisation on it,
 * and then replace what a sale numbers or words differently. The invoice must have its number and
 * key by then, since both are copied into the rows.
 */
#include "sales/core/settlements.h"

#include <cstdlib>

#include "data/company/amount_text.h"

using qv::Number;

namespace shop::sales {

namespace {

// Indexed by Settlement::Part, so the orders must match. The counters are fixed: a sale with only
// a payment and withheld VAT has rows 2 and 6, with a gap between.
constexpr Settlement settlements[] = {
    {SettledBy::payment, 2, "R", "Pago factura ", "Creando el pago de factura"},
    {SettledBy::advance, 3, " P/A", "Pago factura con anticipo ", "Creando el pago de factura con anticipo"},
    {SettledBy::incomeTax, 4, " IMP", "N/C por retención de impuesto ISLR, factura ",
     "Creando la retención del impuesto del pago"},
    {SettledBy::creditNote, 5, " P/G", "N/C por giros a factura ",
     "Creando el pago de factura con giros o letras de cambio"},
    {SettledBy::vatAtSale, 6, "", "N/C Retención sobre ", "Creando la retención sobre impuesto IVA del pago"},
};

/** Every document of a sale is issued under the invoice's authorisation. */
void authorise(CpdocuML& cpd, const CpdocuML& invoice) {
    cpd.nroautoriza = invoice.nroautoriza;
    cpd.fechaautoriza = invoice.fechaautoriza;
    cpd.nroptoemision = invoice.nroptoemision;
    cpd.desdemodulo = "Ventas";
}

void copyPaymentDetail(const CpdocuML& from, CpdocuML& to) {
    copyMoney(from, to);
    to.montopa = from.montopa;
    to.montoimp2 = from.montoimp2;
}

void describeVatNote(const CpdocuML& invoice, CpdocuML& cpd) {
    // Replaces the amount that settlingRow put here. With 100 on the invoice and 12 withheld,
    // these two become 100 while MONTOTOT stays 12.
    cpd.montobru = cpd.montosub = invoice.montobru;
    cpd.porimp2 = invoice.porimp2;
    cpd.porimp3 = invoice.porimp3;
    cpd.montoimp2 = invoice.montoimp2;
    cpd.montoimp3 = invoice.montoimp3;
    // settle has filled these three fields just before, so this must run after it has.
    cpd.codven.clear();
    cpd.codalent.clear();
    cpd.fecultimopago = {};
}

/** The proposed description names the number that was to come; one that the cashier typed stays. */
std::string withRealNumber(const std::string& description, const CpdocuML& invoice) {
    // "Financiamiento factura 124" yields 124, is rebuilt identically and so gets the real number.
    // With "Financiamiento factura 124 a plazos" the last word yields 0, the texts differ, and it
    // stays. Without a space, rfind's npos plus 1 wraps to 0 and the whole text is parsed.
    const int named = std::atoi(description.substr(description.rfind(' ') + 1).c_str());
    if (description != describedBills(named)) return description;
    return describedBills(std::atoi(invoice.numref.str().c_str()));
}

}  // namespace

const Settlement& settlementOf(Settlement::Part part) { return settlements[part]; }

CpdocuML settle(const CpdocuML& invoice, Settlement::Part part, const Number& amount, const Number& told) {
    const Settlement& rule = settlementOf(part);
    CpdocuML cpd = settlingRow(invoice, rule.by, amount, WrittenBy::of(invoice));
    authorise(cpd, invoice);
    cpd.contador = rule.contador;
    cpd.numdoc = invoice.numref.str() + rule.suffix;
    cpd.descrip1 = rule.descrip1 + invoice.numref.str();
    cpd.descrip2 = "Por " + amountText(told, "n12.2");
    for (const char* name : {"CODVEN", "CODALENT", "DIRECCION2", "TELEFCLIEV", "TIPOREGIMEN", "MONTORET", "PORRET",
                             "CODRET", "BASEIMPONIBLE", "MONTORETIMP", "PORRETIMP", "BASEPARARET_ISLR", "TOTALEXENTAS"})
        cpd.field(name).write(invoice.field(name).read());
    if (part != Settlement::incomeTax) cpd.fecultimopago = invoice.fecemis;
    if (part == Settlement::payment) copyPaymentDetail(invoice, cpd);
    if (part == Settlement::financing) cpd.afectalibro = true;  // it is no credit note of the tax book
    if (part == Settlement::vat) describeVatNote(invoice, cpd);
    return cpd;
}

std::string describedBills(int invoice) { return "Financiamiento factura " + std::to_string(invoice); }

CpdocuML billOf(const CpdocuML& invoice, const Financing& financing, const TEMPGIROS& bill) {
    // Holds just the fields that billRow and newHeader read; if they come to use another, it has
    // to be filled here too.
    ProCliML customer;  // as the invoice names him
    customer.tipreg = invoice.tipreg;
    customer.codigo = invoice.codigo;
    customer.nombre = invoice.nombre;
    customer.tipocli = invoice.tipocli;
    customer.tipopro = invoice.tipopro;
    CpdocuML cpd = billRow(customer, financing, bill, invoice.control.str(), WrittenBy::of(invoice));
    authorise(cpd, invoice);
    cpd.descrip1 = withRealNumber(financing.descripgir, invoice);
    return cpd;
}

}  // namespace shop::sales
