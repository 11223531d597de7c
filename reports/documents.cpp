/*
 * Prints documents, receipts, cheques, schedules and account statements by filling a PrintRequest
 * and passing it to runReport. A stored document is read by its control number, matched to a kind,
 * given a format file and a printer, and then handed over with the rows that belong to it. The
 * format file has to be settled before the printer, because the printer is looked up by that file.
 * Entry points that start from a document or a receipt run inside orMessage and report failures to
 * the user, whereas schedules and statements let exceptions pass to the caller.
 */
#include "reports/documents.h"

#include <algorithm>

#include "data/documents/amount_parts.h"
#include "data/documents/kinds.h"
#include "data/tables/bancos.h"
#include "data/tables/vendedores.h"
#include "runtime/host/files.h"
#include "runtime/store/records.h"
#include "runtime/store/view.h"
#include "runtime/windows/window.h"

namespace shop::reports {

namespace {

/** How a kind of document is printed. The first row that fits counts. */
struct DocumentKind {
    const char* tiptran;  // "PAGx*": all that begin so
    int side;             // 1 customer, 0 supplier, -1 either
    // Points to the Dct field that holds the company's format file. It also serves as the identity
    // of the kind: savedTogether, formatOf and printHeader compare it instead of tiptran.
    PrintedKind::Text format;
    const char* shipped;
    const char* type;
};
// Returns appear twice, once for each side, with a different format. A row with side -1 takes both
// sides, so it would hide any later row with the same pattern.
constexpr DocumentKind documentKinds[] = {
    {"FACx*", 1, &Dct::facturaespera, "FacturaEspera", "Formatos_Factura"},
    {docKind::invoice, 1, &Dct::factura, "Factura", "Formatos_Factura"},
    {docKind::deliveryNote, 1, &Dct::notaentrega, "NotaEntrega", "Formatos_Especiales"},
    {docKind::quote, -1, &Dct::presupuesto, "Presupuesto", "Formatos_Especiales"},
    {docKind::customerOrder, -1, &Dct::pedidosdecliente, "Pedido", "Formatos_Especiales"},
    {docKind::invoiceReturn, 1, &Dct::devolucionfactura, "DevolucionFactura", "Formatos_Especiales"},
    {docKind::deliveryReturn, 1, &Dct::devolucionneventas, "DevolucionNotaEntrega", "Formatos_Especiales"},
    {docKind::invoiceReturn, 0, &Dct::devolucioncompra, "DevolucionCompra", "Formatos_Especiales"},
    {docKind::deliveryReturn, 0, &Dct::devolucionnecompras, "DevolucionNotaEntregaCompra", "Formatos_Especiales"},
    {docKind::charge, -1, &Dct::cargosalinventario, "Cargo", "Formatos_Especiales"},
    {docKind::discharge, -1, &Dct::descargosdelinventario, "Descargo", "Formatos_Especiales"},
    {docKind::adjustment, -1, &Dct::ajustesinventario, "Ajuste", "Formatos_Especiales"},
    {docKind::transfer, -1, &Dct::trasladosentredepositos, "Traslado", "Formatos_Especiales"},
    {"PAGx*", -1, &Dct::recibodecaja, "ReciboCaja", "Formatos_Documentos"},
    {docKind::customerAdvance, -1, &Dct::recibonc, "ReciboAnticipo", "Formatos_Documentos"},
    {docKind::creditOnInvoice, -1, &Dct::nc, "NotaCredito", "Formatos_Documentos"},
    {docKind::creditOnDebitNote, -1, &Dct::nc, "NotaCredito", "Formatos_Documentos"},
    {docKind::creditOnBill, -1, &Dct::nc, "NotaCredito", "Formatos_Documentos"},
    {docKind::debitNote, 1, &Dct::nd, "NotaDebito", "Formatos_Documentos"},
    {"N/D*", 0, &Dct::ndcxp, "NotaDebitoProveedor", "Formatos_Documentos"},
    {docKind::bill, -1, &Dct::giros, "Giros", "Formatos_Documentos"},
};

// Answers a pointer into the static table, which callers do not own, or nullptr when no row fits.
// printDocument also uses nullptr to recognise parts of a receipt that have no format of their
// own.
const DocumentKind* kindOf(const CpdocuML& cpd) {
    const auto fits = [&](const DocumentKind& kind) {
        return (kind.side < 0 || kind.side == cpd.tipreg) && qv::matches(qv::clip(cpd.tiptran.str()), kind.tiptran);
    };
    const auto found = std::ranges::find_if(documentKinds, fits);
    return found == std::end(documentKinds) ? nullptr : found;
}

/** The format of a document. For an invoice the seller's own comes first, then that of the tax regime. */
std::string formatOf(const DocumentKind& kind, const CpdocuML& cpd) {
    Vendedores ven;
    ven.codven = cpd.codven;
    // A seller that is not found, or whose format name is blank, falls through to the next choice.
    // An invoice with tiporegimen thus tries the seller, then factura2; other kinds go straight to
    // the field named in their row.
    if (kind.format == &Dct::factura) {
        if (qv::get(ven) && !qv::clip(ven.nombreformatofac.str()).empty())
            return formatFile(ven.nombreformatofac.str(), kind.shipped);
        if (cpd.tiporegimen) return formatFile(dct->factura2.str(), "FacturaEspecial");
    }
    return formatFile(((*dct).*kind.format).str(), kind.shipped);
}

/**
 * Whether two documents were saved together. Their number alone cannot tell, since counters are shared and begin anew.
 */
bool savedTogether(const CpdocuML& one, const CpdocuML& other) {
    const DocumentKind *kind = kindOf(one), *otherKind = kindOf(other);
    // Formats are compared, not tiptran, so the three sorts of credit note that share Dct::nc
    // count as one kind. If a kind is unknown or the formats differ, only the very same row, told
    // by its control, belongs together.
    if (!kind || !otherKind || kind->format != otherKind->format) return one.control == other.control;
    constexpr int noteOfReturn = 3;  // CPD:TIPODOC of a note that has the number of its return
    if ((one.tipodoc == noteOfReturn) != (other.tipodoc == noteOfReturn)) return false;
    // One credit note can settle documents inside and outside the tax book. The notes of a receipt have a number each.
    const bool sameBook = one.afectalibro == other.afectalibro || (one.hora == other.hora && !one.comoretimp);
    // The date and devuelta must agree too. Rows that differ in afectalibro still belong together
    // if their hora is equal and the first has no comoretimp. Only the first argument's comoretimp
    // is read; settled passes the document being printed there.
    return one.fecemis == other.fecemis && sameBook && one.devuelta == other.devuelta;
}

/** Whether the row is part of a receipt that was written in the customer's account. */
bool isOfReceipt(const CpdocuML& cpd) {
    const std::string& kind = cpd.tiptran.str();
    return cpd.desdemodulo == "CxC" &&
           (kind.starts_with("PAGx") || kind.starts_with("P/Ax") || cpd.tiptran == docKind::incomeTaxWithheld);
}

/** All rows with which one receipt settled a document: money, advance and withholdings. */
std::vector<CpdocuML> rowsOfReceipt(const CpdocuML& one) {
    // The rows share controldoc, contador and desdemodulo. A row whose control equals its own
    // controldoc refers to itself, so it settles no other document and is left out of the sums.
    std::vector<CpdocuML> all;
    CpdocuML row;
    qv::View rows(row, CpdocuML::keycpd11);
    rows.only(row.controldoc, one.controldoc).only(row.contador, one.contador).only(row.desdemodulo, one.desdemodulo);
    while (rows.next())
        if (row.control != row.controldoc) all.push_back(row);
    return all;
}

/** A receipt is printed from its payment row. Where advance and withholdings left nothing to pay, that row is made up. */
CpdocuML receiptHeader(const CpdocuML& part) {
    // Starts as a copy of the part at hand so that the customer, the date and the links carry
    // over. If a real payment row turns up in the loop, it is returned at once and this copy is
    // dropped.
    CpdocuML header = part;
    header.tiptran = docKind::paymentOfInvoice;
    // Keeps the number up to the first blank: "000123 A" gives "000123". Without a blank, find
    // answers npos and substr keeps the whole text.
    header.numdoc = part.numdoc.str().substr(0, part.numdoc.str().find(' '));
    // Nothing was paid in money, so the amounts copied from the part must not remain. An advance
    // goes into montopa instead.
    header.montobru = header.montosub = header.montotot = 0;
    for (const CpdocuML& row : rowsOfReceipt(part)) {
        if (row.tiptran.str().starts_with("PAGx")) return row;
        if (!row.tiptran.str().starts_with("P/Ax")) continue;
        header.montopa = row.montotot;
        header.descrip1 = row.descrip1;
    }
    return header;
}

/** The only document of a receipt is shown with all that was settled of it, which is answered. */
qv::Number addDeductions(const CpdocuML& header, PrintRequest& request) {
    CpdocuML paid;
    paid.control = header.controldoc;
    // If the settled document no longer exists, the receipt's header stands in for it. Its stored
    // montopag is cleared before summing: rows with a montobru of 80 and 20 give 100.
    if (!qv::get(paid)) paid = header;
    paid.marca = true;
    paid.montopag = 0;
    for (const CpdocuML& row : rowsOfReceipt(header)) paid.montopag += row.montobru;
    // Replaces the list instead of adding to it, since settled may already have entered the same
    // document with the payment alone.
    request.paid = {paid};
    return paid.montopag;
}

/** The taxes that all rows of a credit note have together. Only those of one rate can name it. */
std::vector<std::pair<std::string, qv::Value>> taxesOfNote(const AmountParts& parts) {
    const AmountParts::Rate& first = parts.rates[parts.firstRate()];
    // With a base of 100 at the first rate and 50 at another, the total is 150, so the rate stays
    // a default Number. If the first rate covers the whole base, its percent is given.
    const qv::Number rate = first.base == parts.base() ? qv::Number(first.percent) : qv::Number();
    return {
        {"BaseImpuesto", qv::Number(parts.base())},
        {"TasaImpuesto", rate},
        {"MontoImpuesto", qv::Number(parts.vat())},
        {"ImpuestoRetenido", qv::Number(parts.withheld)},
    };
}

/** Payments and credits show the documents they settle, each with its part in CPD:MONTOPAG. */
void settled(const CpdocuML& cpd, PrintRequest& request) {
    // Walks the account's rows with the same number, keeps those that savedTogether accepts and
    // gathers them by the document each one settles. Equal numbers are not enough, so the filter
    // on the view only narrows the search.
    CpdocuML line;
    qv::View lines(line, CpdocuML::keycpd03);
    lines.only(line.tipreg, cpd.tipreg).only(line.codigo, cpd.codigo).only(line.numdoc, cpd.numdoc);
    if (cpd.numdoc.empty()) lines.only(line.control, cpd.control);  // without a number nothing else belongs to it
    qv::Number sum;
    AmountParts parts;
    while (lines.next()) {
        if (!savedTogether(cpd, line)) continue;
        // A row for which ofNote has no value adds nothing to the taxes.
        parts += AmountParts::ofNote(line).value_or(AmountParts());
        CpdocuML paid;
        paid.control = line.controldoc;
        if (!qv::get(paid)) paid = line;  // it is gone, but the line still tells its number
        // Several rows may settle one document, which is then listed once: 60 and 40 for the same
        // control give a montopag of 100.
        auto same = std::ranges::find(request.paid, paid.control, &CpdocuML::control);
        if (same == request.paid.end()) {
            paid.marca = true;
            paid.montopag = 0;
            // Inserting can move the vector's storage, so the iterator is taken anew from the
            // result before it is used below.
            same = request.paid.insert(same, paid);
        }
        same->montopag += line.montobru;
        sum = sum + line.montobru;
    }
    request.of = cpd;
    // When a receipt settles at most one document, TotalPago includes what was deducted: 80 paid
    // and 20 withheld give a MontoTotal of 80 and a TotalPago of 100. With two or more documents
    // both values are the plain sum.
    const qv::Number beforeDeductions = isOfReceipt(cpd) && request.paid.size() < 2 ? addDeductions(cpd, request) : sum;
    request.values.insert(
        request.values.begin(),
        {{"Numero", qv::Value(cpd.numdoc).asNumber()}, {"MontoTotal", sum}, {"TotalPago", beforeDeductions}});
    if (parts.base()) std::ranges::copy(taxesOfNote(parts), std::back_inserter(request.values));
}

/** Adds all bills of one financing, since they are printed together. */
void billsOf(const CpdocuML& cpd, PrintRequest& request) {
    CpdocuML bill;
    qv::View bills(bill, CpdocuML::keycpd03);
    bills.only(bill.tipreg, cpd.tipreg).only(bill.codigo, cpd.codigo).only(bill.tiptran, cpd.tiptran);
    // A stored bill matches its own controlgir, so it enters the list along with the others and
    // needs no separate step.
    bills.only(bill.controlgir, cpd.controlgir);
    while (bills.next()) request.documents.push_back(bill.control.str());
}

PrintedKind::Text printerSetting(PrintedKind::Text format) {
    const auto kinds = printedKinds();
    const auto found = std::ranges::find(kinds, format, &PrintedKind::format);
    // Without a match the answer is nullptr, the same value that choosePrinter has as its default
    // kind.
    return found == kinds.end() ? nullptr : found->printer;
}

/**
 * Runs the printing of a stored document. Errors are shown, not thrown: the document stays and can be printed again.
 */
template <class Work>
print::Outcome orMessage(Work work) {
    try {
        const print::Outcome outcome = work();
        // Thrown inside the try block on purpose: a report without rows reaches the user through
        // the same message as a failure, and the caller gets cancelled instead of empty.
        if (outcome == print::Outcome::empty) throw print::Trouble("El documento no tiene renglones que imprimir.");
        return outcome;
    } catch (const std::exception& wrong) {
        ui::showError(wrong, std::string("El documento está guardado, pero no se imprimió. ") + wrong.what(),
                      ui::Icon::warning);
        return print::Outcome::cancelled;
    }
}

CpdocuML documentOf(const std::string& control) {
    CpdocuML cpd;
    cpd.control = control;
    // Throws instead of answering an empty record, so callers run it inside orMessage.
    if (!qv::get(cpd)) throw print::Trouble("El documento ya no existe.");
    return cpd;
}

print::Outcome printHeader(const CpdocuML& cpd, PrintRequest& request) {
    const DocumentKind* kind = kindOf(cpd);
    if (!kind) throw print::Trouble("Los documentos de tipo " + cpd.tiptran.str() + " no se imprimen.");
    // A file set by the caller wins over the format of the document. It must be known before
    // choosePrinter runs.
    if (request.file.empty()) request.file = formatOf(*kind, cpd);
    const bool invoice = kind->format == &Dct::factura;
    // An invoice with tiporegimen takes the printer setting of factura2; all other documents take
    // the one of their kind's format.
    choosePrinter(request, printerSetting(invoice && cpd.tiporegimen ? &Dct::factura2 : kind->format));
    request.mustLook = invoice && glo->impelectronica;
    handOver(cpd, request);
    return runReport(kind->type, request);
}

}  // namespace

void handOver(const CpdocuML& cpd, PrintRequest& request) {
    const std::string kind(qv::clip(cpd.tiptran.str()));
    request.name = cpd.numref.str();
    // Payments and credit notes are named by numdoc instead of numref and leave here, so their
    // documents list stays as the caller gave it. A customer advance also may begin with N/Cx, but
    // it is kept out of settled and only gets its amount as MontoTotal.
    if (kind.starts_with("PAGx") || (kind.starts_with("N/Cx") && kind != docKind::customerAdvance)) {
        request.name = cpd.numdoc.str();
        return settled(cpd, request);
    }
    if (kind == docKind::customerAdvance)
        request.values.insert(request.values.begin(), {"MontoTotal", qv::Number(cpd.montobru)});
    if (kind == docKind::bill && !cpd.controlgir.empty()) billsOf(cpd, request);
    // Applies to documents that print just themselves, including a bill without controlgir. A list
    // already filled by billsOf or by the caller is kept.
    if (request.documents.empty()) request.documents = {cpd.control.str()};
}

void choosePrinter(PrintRequest& request, PrintedKind::Text kind) {
    if (!request.printer.name.empty()) return;
    const std::optional<FormatPrinter> printer = printerOf(request.file, kind);
    // A stored count of 0 copies becomes 1. If the station has no printer for this format, the
    // request stays unchanged.
    if (printer) request.printer = {printer->printer, std::max(printer->copies, 1), printer->paper};
}

print::Outcome printDocument(const std::string& control, int copies) {
    PrintRequest request;
    request.copies = copies;
    return printDocument(control, std::move(request));
}

print::Outcome printDocument(const std::string& control, PrintRequest request) {
    return orMessage([&] {
        const CpdocuML cpd = documentOf(control);
        // A row of a receipt without a format of its own, such as a withholding, is printed as the
        // whole receipt. A PAGx row has a format in the table and is printed directly.
        return printHeader(isOfReceipt(cpd) && !kindOf(cpd) ? receiptHeader(cpd) : cpd, request);
    });
}

print::Outcome printUnstoredReceipt(const CpdocuML& header, PrintRequest request) {
    return orMessage([&] { return printHeader(header, request); });
}

print::Outcome printDeliveryNote(const std::string& control, int copies) {
    return orMessage([&] {
        PrintRequest request;
        // Format and printer setting are fixed here instead of coming from kindOf, so the kind of
        // the document does not affect them.
        request.file = formatFile(dct->nefac.str(), "NotaEntregaFactura");
        request.copies = copies;
        handOver(documentOf(control), request);
        choosePrinter(request, &Dct::impnefac);
        return runReport({}, request);
    });
}

print::Outcome printBills(const std::string& control) {
    return orMessage([&] {
        CpdocuML bill;
        qv::View bills(bill, CpdocuML::keycpd09);
        bills.only(bill.tiptran, docKind::bill).only(bill.controlgir, control);
        // The first bill found is enough, because handOver adds the others through billsOf.
        // printDocument shows its own failures and answers cancelled, which passes through here
        // without a second message.
        if (!bills.next()) throw print::Trouble("El documento no tiene giros.");
        return printDocument(bill.control.str());
    });
}

print::Outcome printCheque(const std::string& control) {
    return orMessage([&] {
        const CpdocuML cpd = documentOf(control);
        Bancos ban;
        ban.codigo = cpd.codbanco;
        qv::getOrClear(ban);
        PrintRequest request;
        // The bank of the document determines the format, through nombreche in its Bancos row.
        request.file = formatFile(ban.nombreche.str(), "ChequeCliente");
        handOver(cpd, request);
        choosePrinter(request, &Dct::impchequecobro);
        return runReport("Formatos_ChequeFactura", request);
    });
}

print::Outcome printSchedule(int side, std::vector<TEMPVENCIDOS> rows, PrintRequest request) {
    // Checked first because the iterators of minmax_element must not be dereferenced for an empty
    // list.
    if (rows.empty()) return print::Outcome::empty;
    const PrintedKind::Text format = side == 1 ? &Dct::formatoprgcobros : &Dct::formatoprgpagos;
    if (request.file.empty()) request.file = formatFile(((*dct).*format).str(), "Programador");
    choosePrinter(request, printerSetting(format));
    // Both iterators point into rows, so the two dates have to be copied into the request before
    // rows is moved away below.
    const auto [first, last] = std::ranges::minmax_element(rows, {}, [](const auto& row) { return row.fecvenc.day; });
    request.values.insert(request.values.begin(), {{"fechadesde", first->fecvenc}, {"fechahasta", last->fecvenc}});
    request.schedule = std::move(rows);
    return runReport("Formatos_Pagos_Cobros", std::move(request));
}

print::Outcome printStatement(int side, const std::string& code, PrintRequest request) {
    const PrintedKind::Text format = side == 1 ? &Dct::edocuentacxc : &Dct::edocuentacxp;
    if (request.file.empty()) request.file = formatFile(((*dct).*format).str(), "EstadoCuenta");
    choosePrinter(request, printerSetting(format));
    request.name = code;
    // No rows are handed over for a statement; the report receives the side and the account code
    // as values, placed after those of the caller.
    request.values.insert(request.values.end(), {{"TipReg", side}, {"Codigo", code}});
    return runReport("Formatos_Documentos", std::move(request));
}

}  // namespace shop::reports
