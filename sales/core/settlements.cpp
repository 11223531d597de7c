#include "sales/core/settlements.h"

#include <cstdio>
#include <cstdlib>

#include "data/documents/kinds.h"
#include "runtime/values/picture.h"

using qv::Number;

namespace shop::sales {

namespace {

constexpr Settlement settlements[] = {
    {docKind::paymentOfInvoice, 2, "R", "Pago factura ", "Creando el pago de factura"},
    {docKind::advanceOnInvoice, 3, " P/A", "Pago factura con anticipo ", "Creando el pago de factura con anticipo"},
    {docKind::incomeTaxWithheld, 4, " IMP", "N/C por retención de impuesto ISLR, factura ",
     "Creando la retención del impuesto del pago"},
    {docKind::creditOnInvoice, 5, " P/G", "N/C por giros a factura ",
     "Creando el pago de factura con giros o letras de cambio"},
    {docKind::vatWithheld, 6, "", "N/C Retención sobre ", "Creando la retención sobre impuesto IVA del pago"},
};

/** What every document of a sale has in common. */
CpdocuML beside(const CpdocuML& invoice) {
    CpdocuML cpd;
    cpd.tipreg = docSide::customer;
    cpd.codigo = invoice.codigo;
    cpd.nombre = invoice.nombre;
    cpd.tipocli = invoice.tipocli;
    cpd.tipopro = invoice.tipopro;
    cpd.fecemis = cpd.fecvenc = invoice.fecemis;
    cpd.fecemiss = cpd.fecvencs = invoice.fecemiss;
    cpd.hora = invoice.hora;
    cpd.coduser = invoice.coduser;
    cpd.factorcambio = invoice.factorcambio;
    cpd.signomoneda = invoice.signomoneda;
    cpd.idcajero = invoice.idcajero;
    cpd.nroautoriza = invoice.nroautoriza;
    cpd.fechaautoriza = invoice.fechaautoriza;
    cpd.nroptoemision = invoice.nroptoemision;
    cpd.desdemodulo = "Ventas";
    return cpd;
}

void copyPaymentDetail(const CpdocuML& from, CpdocuML& to) {
    for (const char* name : {"MONTOEFE",      "MONTOCHE",      "MONTOTAR",      "NUMCHE",       "NUMTAR",
                             "CODTAR",        "MONTOPA",       "CODBANCO",      "OTRAPLAZA",    "MONTOINSTRU1",
                             "NUMINSTRU1",    "CODBANINSTRU1", "CODTARINSTRU1", "MONTOINSTRU2", "NUMINSTRU2",
                             "CODBANINSTRU2", "CODTARINSTRU2", "FUNCION1",      "FUNCION2",     "MONTOIMP2"})
        to.field(name).write(from.field(name).read());
}

void describeVatNote(const CpdocuML& invoice, CpdocuML& cpd) {
    cpd.montobru = cpd.montosub = invoice.montobru;
    cpd.porimp2 = invoice.porimp2;
    cpd.porimp3 = invoice.porimp3;
    cpd.montoimp2 = invoice.montoimp2;
    cpd.montoimp3 = invoice.montoimp3;
    cpd.codven.clear();
    cpd.codalent.clear();
    cpd.fecultimopago = {};
}

/** The proposed description names the number that was to come; one that the cashier typed stays. */
std::string withRealNumber(const std::string& description, const CpdocuML& invoice) {
    const int named = std::atoi(description.substr(description.rfind(' ') + 1).c_str());
    if (description != describedBills(named)) return description;
    return describedBills(std::atoi(invoice.numref.str().c_str()));
}

}  // namespace

const Settlement& settlementOf(Settlement::Part part) { return settlements[part]; }

std::string yyyymmdd(qv::Date date) {
    if (date.empty()) return {};
    char text[16];
    std::snprintf(text, sizeof text, "%04d%02d%02d", date.year(), date.month(), date.dayOfMonth());
    return text;
}

std::string sixDigits(int number) {
    char text[16];
    std::snprintf(text, sizeof text, "%06d", number);
    return text;
}

CpdocuML settle(const CpdocuML& invoice, Settlement::Part part, const Number& amount, const Number& told) {
    const Settlement& rule = settlementOf(part);
    CpdocuML cpd = beside(invoice);
    cpd.controldoc = invoice.control;
    cpd.tiptran = rule.tiptran;
    cpd.numref = invoice.numref;
    cpd.contador = rule.contador;
    cpd.numdoc = invoice.numref.str() + rule.suffix;
    cpd.descrip1 = rule.descrip1 + invoice.numref.str();
    cpd.descrip2 = "Por " + qv::padded(told, "n12.2");
    cpd.montobru = cpd.montosub = cpd.montotot = amount;
    for (const char* name : {"CODVEN", "CODALENT", "DIRECCION", "DIRECCION2", "TELEFCLIEV", "RIF", "NIT", "TIPOREGIMEN",
                             "OPERACIONES", "MONTORET", "PORRET", "CODRET", "BASEIMPONIBLE", "MONTORETIMP", "PORRETIMP",
                             "BASEPARARET_ISLR", "TOTALEXENTAS"})
        cpd.field(name).write(invoice.field(name).read());
    if (part != Settlement::incomeTax) cpd.fecultimopago = invoice.fecemis;
    if (part == Settlement::payment) copyPaymentDetail(invoice, cpd);
    if (part == Settlement::financing) cpd.afectalibro = true;  // it is no credit note of the tax book
    if (part == Settlement::vat) describeVatNote(invoice, cpd);
    return cpd;
}

std::string describedBills(int invoice) { return "Financiamiento factura " + std::to_string(invoice); }

CpdocuML billOf(const CpdocuML& invoice, const Financing& financing, const TEMPGIROS& bill) {
    CpdocuML cpd = beside(invoice);
    cpd.tiptran = docKind::bill;
    cpd.numref = bill.numdoc;
    cpd.contador = cpd.totcontador = 1;
    cpd.tipodoc = 1;
    cpd.descrip1 = withRealNumber(financing.descripgir, invoice);
    cpd.fecemis = financing.fecha;
    cpd.fecemiss = yyyymmdd(financing.fecha);
    cpd.diasven = financing.diasgir;
    cpd.fecvenc = bill.fecvenc;
    cpd.fecvencs = yyyymmdd(bill.fecvenc);
    cpd.montobru = cpd.montosub = cpd.montotot = cpd.montosal = bill.montobru;
    cpd.codven = financing.vendedor;
    cpd.controlgir = invoice.control;
    return cpd;
}

}  // namespace shop::sales
