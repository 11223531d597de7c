/*
 * Fills in header rows for payments, notes, advances and bills in layers, and stores none of them.
 * The date and the writer come first, then the party, then the amounts and texts of the kind. Rows
 * that settle a document copy the party from that document, while advances and bills start from
 * the party record. Later layers overwrite earlier ones, so the order of the steps counts.
 */
#include "sales/core/settlement_rows.h"

#include "data/company/amount_text.h"
#include "data/company/session.h"
#include "data/documents/header.h"
#include "data/documents/kinds.h"
#include "sales/core/settlements.h"

using qv::Number;

namespace shop::sales {

namespace {

struct SettlingKinds {
    const char* kinds[3];  // on an invoice, a debit note, a bill
    const char* verb;      // of the second description, before the document; without one it tells the amount
};
constexpr SettlingKinds settlingKinds[] = {
    {{docKind::paymentOfInvoice, docKind::paymentOfDebitNote, docKind::paymentOfBill}, "Pago a "},
    {{docKind::advanceOnInvoice, docKind::advanceOnDebitNote, "P/AxGIR"}, nullptr},
    {{docKind::creditOnInvoice, docKind::creditOnDebitNote, docKind::creditOnBill}, "N/C a "},
    {{docKind::incomeTaxWithheld, docKind::incomeTaxWithheld, docKind::incomeTaxWithheld}, nullptr},
    {{docKind::vatWithheld, docKind::vatWithheld, docKind::vatWithheld}, nullptr},
    {{docKind::creditOnInvoice, docKind::creditOnInvoice, docKind::creditOnInvoice}, nullptr},
    {{docKind::withholdingNote, docKind::withholdingNote, docKind::withholdingNote}, nullptr},
};  // by SettledBy
constexpr const char* settledNames[] = {"factura ", "N/D ", "GIRO "};

// Whatever is neither a debit note nor a bill is treated as an invoice. The column serves both the
// kinds and settledNames, so their orders have to agree.
int columnOf(const CpdocuML& document) {
    if (document.tiptran == docKind::debitNote) return 1;
    return document.tiptran == docKind::bill ? 2 : 0;
}

CpdocuML issued(const WrittenBy& writtenBy) {
    CpdocuML cpd;
    setIssueDate(cpd, writtenBy.date);
    setDueDate(cpd, writtenBy.date);
    cpd.hora = writtenBy.time;
    cpd.coduser = writtenBy.user;
    cpd.idcajero = writtenBy.cashier;
    cpd.factorcambio = writtenBy.exchange;
    cpd.signomoneda = writtenBy.currency;
    cpd.desdemodulo = writtenBy.module;
    cpd.operaciones = writtenBy.classifier;
    return cpd;
}

// The columns are looked up by name at run time, so the compiler does not notice a misspelt one.
void copyFields(const CpdocuML& from, CpdocuML& to, std::initializer_list<const char*> names) {
    for (const char* name : names) to.field(name).write(from.field(name).read());
}

bool isCard(std::uint8_t function) { return function == 0 || function == 3; }  // credit or debit

}  // namespace

// Only the date and the module are the caller's. Exchange rate and currency are the ones set at
// this moment, even when the date lies in the past.
WrittenBy WrittenBy::now(qv::Date date, const char* module) {
    const qv::Text<10> user = glo->coduser;
    return {
        date, qv::Time::now(), user, dct->usacaja ? user : qv::Text<10>(), dct->factorcambio, dct->signomoneda, module,
        {}};
}

// The values go in by position, in the order of WrittenBy's members. User and cashier have the
// same type, so swapping them would still compile.
WrittenBy WrittenBy::of(const CpdocuML& header) {
    return {header.fecemis,      header.hora,        header.coduser,     header.idcajero,
            header.factorcambio, header.signomoneda, header.desdemodulo, header.operaciones};
}

CpdocuML newHeader(const ProCliML& party, const WrittenBy& writtenBy) {
    CpdocuML cpd = issued(writtenBy);
    cpd.tipreg = party.tipreg;
    cpd.codigo = party.codigo;
    cpd.nombre = party.nombre;
    return cpd;
}

// Leaves TIPREG and CODIGO alone: the header must already belong to this party.
void takeParty(CpdocuML& header, const ProCliML& party) {
    header.nombre = party.nombre;
    header.rif = party.rif;
    header.nit = party.nit;
    header.direccion = party.direcc1;
    header.tipocli = party.tipocli;
    header.tipopro = party.tipopro;
}

// Neither index is checked. A credit note (2) on a bill (column 2) gives creditOnBill; a new
// SettledBy value needs its own row in settlingKinds, or this reads past the end.
const char* settlingKind(const CpdocuML& document, SettledBy by) {
    return settlingKinds[static_cast<int>(by)].kinds[columnOf(document)];
}

CpdocuML settlingRow(const CpdocuML& document, SettledBy by, const Number& amount, const WrittenBy& writtenBy) {
    CpdocuML cpd = issued(writtenBy);
    copyFields(document, cpd,
               {"TIPREG", "CODIGO", "NUMREF", "NOMBRE", "RIF", "NIT", "DIRECCION", "TIPOCLI", "TIPOPRO"});
    cpd.controldoc = document.control;
    cpd.tiptran = settlingKind(document, by);
    // With a count of 3 on the document this row gets 4. The document itself is not changed here,
    // so two rows built from the same header get the same number unless the caller steps in.
    cpd.contador = document.totcontador + 1;
    cpd.montobru = cpd.montosub = cpd.montotot = amount;
    // A payment of debit note 000045 reads "Pago a N/D 000045"; kinds without a verb tell the
    // amount instead.
    if (const char* const verb = settlingKinds[static_cast<int>(by)].verb)
        cpd.descrip2 = verb + (settledNames[columnOf(document)] + document.numref.str());
    else
        cpd.descrip2 = "Por " + amountText(amount, "n12.2");
    return cpd;
}

CpdocuML creditNoteRow(const CpdocuML& document, const ProCliML& party, const Number& amount, const std::string& number,
                       const WrittenBy& writtenBy) {
    CpdocuML cpd = settlingRow(document, SettledBy::creditNote, amount, writtenBy);
    // Replaces the name, tax ids and address that settlingRow copied from the document with the
    // party's present ones, so it has to come second.
    takeParty(cpd, party);
    cpd.numdoc = number;
    cpd.nrocomret = number;
    cpd.totalexentas = amount;
    return cpd;
}

CpdocuML advanceRow(const ProCliML& party, const Number& amount, const std::string& number,
                    const WrittenBy& writtenBy) {
    CpdocuML cpd = newHeader(party, writtenBy);
    takeParty(cpd, party);
    // takeParty has just filled in the address, and an advance goes without one.
    cpd.direccion.clear();
    cpd.tiptran = party.tipreg == docSide::customer ? docKind::customerAdvance : docKind::supplierAdvance;
    cpd.numref = number;
    cpd.descrip2 = "N/C pago anticipado ";
    // Unlike a settling row, an advance also carries its amount as balance, because nothing of it
    // has been used yet.
    cpd.montobru = cpd.montosub = cpd.montotot = cpd.montosal = amount;
    cpd.contador = cpd.totcontador = 1;
    cpd.tipodoc = 1;
    return cpd;
}

CpdocuML billRow(const ProCliML& party, const Financing& plan, const TEMPGIROS& bill, const std::string& group,
                 const WrittenBy& writtenBy) {
    CpdocuML cpd = newHeader(party, writtenBy);
    cpd.tipocli = party.tipocli;
    cpd.tipopro = party.tipopro;
    cpd.operaciones.clear();
    cpd.tiptran = docKind::bill;
    cpd.numref = bill.numdoc;
    cpd.contador = cpd.totcontador = 1;
    cpd.tipodoc = 1;
    cpd.descrip1 = plan.descripgir;
    // newHeader has set both dates from writtenBy. The plan's date and the bill's own due date
    // have to replace them afterwards, or every bill would fall due on the day of writing.
    setIssueDate(cpd, plan.fecha);
    cpd.diasven = plan.diasgir;
    setDueDate(cpd, bill.fecvenc);
    cpd.montobru = cpd.montosub = cpd.montotot = cpd.montosal = bill.montobru;
    cpd.codven = plan.vendedor;
    cpd.controlgir = group;
    return cpd;
}

void copyMoney(const CpdocuML& from, CpdocuML& to) {
    copyFields(from, to,
               {"MONTOEFE", "MONTOCHE", "MONTOTAR", "NUMCHE", "NUMTAR", "CODTAR", "CODBANCO", "OTRAPLAZA",
                "MONTOINSTRU1", "NUMINSTRU1", "CODBANINSTRU1", "CODTARINSTRU1", "MONTOINSTRU2", "NUMINSTRU2",
                "CODBANINSTRU2", "CODTARINSTRU2", "FUNCION1", "FUNCION2"});
}

CpdocuML cardMoneyOf(const CpdocuML& payment) {
    CpdocuML money;
    copyFields(payment, money, {"MONTOTAR", "NUMTAR", "CODTAR"});
    // An instrument is taken over with its function or not at all. With functions 3 and 1, the
    // first is copied and the second stays blank.
    if (isCard(payment.funcion1))
        copyFields(payment, money, {"MONTOINSTRU1", "NUMINSTRU1", "CODBANINSTRU1", "CODTARINSTRU1", "FUNCION1"});
    if (isCard(payment.funcion2))
        copyFields(payment, money, {"MONTOINSTRU2", "NUMINSTRU2", "CODBANINSTRU2", "CODTARINSTRU2", "FUNCION2"});
    return money;
}

}  // namespace shop::sales
