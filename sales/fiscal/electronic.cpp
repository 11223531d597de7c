/*
 * Sends invoices and credit notes to the electronic invoice service and records what it accepts.
 * sendElectronic() leads the way: it gets the FECorrel record, ties a credit note to its invoice,
 * takes a number and sends the document. The number is saved before sending, so a try without an
 * answer is repeated under the same number, after asking whether the service already has it. An
 * answer code of 0 or less counts as no answer and ends the attempt; the number is then kept.
 * Searching for numbers relies on the station's settings, which must be read first.
 */
#include "sales/fiscal/electronic.h"

#include <algorithm>
#include <optional>

#include "addons/kelbadds.h"
#include "addons/request/electronic.h"
#include "data/company/company.h"
#include "data/company/station.h"
#include "data/company/station_file.h"
#include "runtime/store/records.h"
#include "sales/core/totals.h"
#include "sales/fiscal/issued_document.h"

using qv::Number;

namespace shop::sales {

namespace {

constexpr int unknownNumber = 105, accepted = 200;
constexpr auto goodsReturned = "1";  // the reason of a credit note

/** The numbers that this station may give to one kind of document. */
struct Series {
    // Pointers to members let the same search and storing code serve both series, each with its
    // own prefix, range and last number.
    qv::Text<8> Dct::* prefix;
    std::int32_t Dct::*first, Dct::*last, Dct::*used;
    const char* notice;
};
constexpr Series invoices{&Dct::prefijofactelect, &Dct::desdefactelect, &Dct::hastafactelect,
                          &Dct::ultimafacturaelectronica,
                          "Un momento por favor, leyendo correlativo de factura electrónica ..."};
constexpr Series creditNotes{&Dct::prefijofactelect_nc, &Dct::desdefactelect_nc, &Dct::hastafactelect_nc,
                             &Dct::ultimafacturaelectronica_nc,
                             "Un momento por favor, leyendo correlativo de N/C electrónica ..."};

// Anything but "B" counts as an invoice, so tipofac must be set before seriesOf() is asked.
bool isInvoice(const FECorrel& fec) { return fec.tipofac != "B"; }
const Series& seriesOf(const FECorrel& fec) { return isInvoice(fec) ? invoices : creditNotes; }

bool holds(const Series& series, const FECorrel& fec) {
    const Dct& d = *dct;
    // Both ends belong to the range: with 1 to 500, number 500 is still held and 501 is not.
    return fec.prefijo == d.*series.prefix && fec.numero >= d.*series.first && fec.numero <= d.*series.last;
}

std::vector<FECorrel> unsent() {
    std::vector<FECorrel> all;
    FECorrel fec;
    // Records without a control number are passed over, since a document is looked up by it.
    for (bool more = qv::first(fec, FECorrel::key02, 1); more; more = qv::next(fec, FECorrel::key02, 1))
        if (!fec.control.empty()) all.push_back(fec);
    return all;
}

Issued problem(const Answer& answer) {
    // Only these two answers get the advice about the connection. The unreachable mark depends on
    // the code instead, and a first field that is no number reads as 0, so it sets the mark too.
    const bool silent = answer.text() == fiscal::FAILED || answer.text() == fiscal::OFFLINE;
    return {.refused = "Ha ocurrido un problema.|" + answer.text() +
                       (silent ? " Revise la conexión y la dirección del servicio." : ""),
            .unreachable = answer.code() <= 0};
}

// The request

fiscal::ElectronicService service() {
    const host::Ini station = stationFile();
    return {.country = clipped(dct->paislicencia),
            .taxNumber = clipped(company().numfiscal),
            .user = clipped(dct->usuariofactelect),
            .password = clipped(dct->clavefactelect),
            .companyToken = clipped(glo->tokenempresa),
            .tokenPassword = clipped(glo->tokenpassword),
            .address = station.get(StationKey{}.sectionNow(), "Url")};  // may be longer than its variable
}

fiscal::ElectronicCustomer customerOf(const IssuedDocument& sold) {
    const ProCliML& pro = sold.pro;
    const IssuedDocument::Buyer buyer = sold.buyer();
    // Both spellings stand for a region that was not chosen, and go out empty.
    const auto region = [](const qv::TextField& name) {
        return name == "SELECCIONE" || name == " SELECCIONE" ? "" : clipped(name);
    };
    // In test mode the mail address comes from the settings, so the customer's own is not used.
    return {.code = clipped(sold.cpd.codigo),
            .name = buyer.name,
            .firstName = clipped(pro.nombre1),
            .lastName = clipped(pro.apellido1),
            .secondName = clipped(pro.nombre2),
            .secondLastName = clipped(pro.apellido2),
            .taxId = buyer.taxId,
            .address1 = buyer.address1,
            .address2 = buyer.address2,
            .phone = clipped(pro.numtel),
            .mail = glo->modoprueba ? clipped(dct->correofactelect) : clipped(pro.dircorreo),
            .country = clipped(dct->paislicencia),
            .region1 = region(pro.nombreegeo1),
            .region2 = region(pro.nombreegeo2),
            .region3 = region(pro.nombreegeo3),
            .postalCode = clipped(pro.codigopostal)};
}

fiscal::ElectronicItem itemOf(const IssuedDocument& sold, const Line& line) {
    auto item = sold.item<fiscal::ElectronicItem>(line);
    item.tax = plainly(line.det.montoimp);
    // Sent with the opposite sign: a stored discount of 5.00 goes out as -5.00.
    item.discount = plainly(-Number(line.det.montodescuento));
    return item;
}

/** Adds the taxes at the rates of the sale, since the station's may have changed before it is sent again. */
void taxesInto(fiscal::ElectronicInvoice& invoice, const IssuedDocument& sold) {
    SaleRules rules = SaleRules::now();
    const Number stored[] = {sold.cpd.porimp, sold.cpd.porimpr, sold.cpd.porimpl};
    // A stored rate of zero leaves the current one in place.
    for (std::size_t i = 0; i < 3; ++i)
        if (stored[i]) rules.iva[i] = stored[i];
    const Totals totals = totalsOf(sold.lines, rules);
    // Rates without a line in this sale are not listed.
    for (const Totals::Vat& vat : totals.vat)
        if (vat.lines) invoice.taxes.push_back({plainly(vat.base), plainly(vat.rate), plainly(vat.tax)});
    invoice.totalTax = plainly(totals.vatSum());
    invoice.taxable = plainly(totals.base());
    invoice.exempt = plainly(totals.exempt());
}

// These amounts are taken from the stored sale and not computed anew, so a repeated request
// carries the same ones.
void amountsInto(fiscal::ElectronicInvoice& invoice, const IssuedDocument& sold) {
    const CpdocuML& cpd = sold.cpd;
    invoice.cash = plainly(sold.cash());
    invoice.cheques = plainly(cpd.montoche);
    invoice.cards = plainly(sold.cards());
    invoice.advances = plainly(cpd.montopa);
    invoice.discount = plainly(cpd.montodes);
    invoice.subtotal = plainly(cpd.montosub);
    invoice.balance = plainly(cpd.montosal);
    invoice.lineDiscounts = plainly(cpd.montodescuento);
    invoice.total = plainly(cpd.montotot);
}

// The number and dates come from the record, so it must have its number before this is called. The
// corrected fields are those that nameInvoice() filled for a credit note.
std::string requestOf(const IssuedDocument& sold, const FECorrel& fec) {
    fiscal::ElectronicInvoice invoice;
    invoice.service = service();
    invoice.customer = customerOf(sold);
    invoice.kind = clipped(fec.tipofac);
    invoice.prefix = clipped(fec.prefijo);
    invoice.number = std::to_string(fec.numero);
    invoice.firstNumber = std::to_string(fec.desde);
    invoice.issued = clipped(fec.fechoraemis);
    invoice.due = clipped(fec.fechoravenc);
    invoice.order = clipped(sold.cpd.odc);
    invoice.correctedNumber = clipped(fec.precon);
    invoice.correctedIdentifier = clipped(fec.uuid);
    invoice.correctedDate = clipped(fec.fechoraemisamodificar);
    invoice.reason = clipped(fec.motivonc);
    taxesInto(invoice, sold);
    amountsInto(invoice, sold);
    for (const Line& line : sold.lines) invoice.items.push_back(itemOf(sold, line));
    return write(invoice);
}

// Numbers

Answer statusOf(const qv::TextField& prefix, std::int32_t number, Caller& caller) {
    return caller.ask(_feEstatusFactura, writeStatus(service(), clipped(prefix), std::to_string(number)));
}

// False also when no answer came. Callers must test the code first, or silence would pass for a
// free number.
bool known(const Answer& status) { return status.code() > 0 && status.code() != unknownNumber; }

/**
 * The service knows best which numbers are used: from the station's last one on, until it knows no more. Returns the last
 * that it knows, 0 when it knows none.
 */
Issued search(const Series& series, Caller& caller) {
    Dct& d = *dct;
    // A reference: the loop below moves the station's last number forward in memory as it goes.
    std::int32_t& used = d.*series.used;
    Issued found;
    // With no number used yet there is nothing to ask about. The result is 0 without a refusal,
    // and takeNumber() starts at the beginning of the range.
    if (!used || used < d.*series.first) return found;
    caller.doing(series.notice);
    for (std::int32_t number = used;; ++number) {
        const Answer status = statusOf(d.*series.prefix, number, caller);
        // Without an answer nothing is known about this number, so the search fails instead of
        // taking it as free.
        if (status.code() <= 0) return problem(status);
        if (!known(status)) {
            // Here the service does not know even the station's own last number. This does not
            // stop the sale but is told to the cashier.
            if (!found.number) found.notes.push_back("Error: " + status.text());
            return found;
        }
        // If the station stands at 10 and the service knows 10, 11 and 12 but not 13, both values
        // end at 12.
        found.number = used = number;
        if (number >= d.*series.last) return found;
    }
}

/** The last number that this station has used, or that waits for an answer. */
std::int32_t lastGiven(const Series& series) {
    const Dct& d = *dct;
    // One below the range when nothing was used, so that adding 1 gives its first number.
    std::int32_t last = std::max(d.*series.used, d.*series.first - 1);
    // A number given to a waiting document is taken although the service may not know it. With 12
    // used and 13 waiting, the answer is 13 and the next document gets 14. Comparing addresses
    // works because each series exists once.
    for (const FECorrel& other : unsent())
        if (&seriesOf(other) == &series && holds(series, other)) last = std::max(last, other.numero);
    return last;
}

/**
 * Gives the document the next number that the service has just called free. So whatever the service knows under that
 * number from now on is this document.
 */
Issued takeNumber(FECorrel& fec, Caller& caller) {
    const Series& series = seriesOf(fec);
    const Dct& d = *dct;
    caller.doing(series.notice);
    const Issued found = search(series, caller);
    if (!found) return found;
    for (std::int32_t number = lastGiven(series) + 1; number <= d.*series.last; ++number) {
        // The search has just found this number unknown, so a second question is spared. If
        // waiting documents moved the start further on, the service is asked.
        const bool searchEndedHere = found.number && number == found.number + 1;
        if (!searchEndedHere) {
            const Answer status = statusOf(d.*series.prefix, number, caller);
            if (status.code() <= 0) return problem(status);
            // Already used at the service, perhaps by another station, so the next one is tried.
            if (known(status)) continue;
        }
        fec.prefijo = d.*series.prefix;
        fec.numero = number;
        fec.desde = d.*series.first;
        // Saved before anything is sent. If the answer gets lost, the next try finds this number
        // and does not take a new one.
        qv::update(fec);
        return found;
    }
    return {.refused = "Se agotaron los números electrónicos autorizados a esta estación (hasta el " +
                       std::to_string(d.*series.last) + "). Por favor revisar configuración.",
            .unreachable = true};
}

/** Gives a credit note the number, identifier and date of its invoice. False: the service does not have that yet. */
bool nameInvoice(FECorrel& note, const CpdocuML& returned) {
    FECorrel invoice;
    invoice.control = returned.controldev;
    // The identifier exists only once the service has accepted the invoice, which estatus records.
    if (!qv::get(invoice) || !invoice.estatus) return false;
    note.precon = invoice.precon;
    note.uuid = invoice.uuid;
    note.fechoraemisamodificar = invoice.fechoraemis;
    // Kept in the record, so later tries find precon filled and skip this step.
    qv::update(note);
    return true;
}

/** Records that the service has accepted the document. */
Issued store(const FECorrel& sent, const std::string& identifier, const std::string& date) {
    // The electronic record and the document's header change together or not at all. Both are read
    // again here, so the copy held by the caller is not written back.
    qv::inTransaction([&] {
        FECorrel fec = electronicRecord(sent.control);
        fec.precon = clipped(sent.prefijo) + std::to_string(sent.numero);
        fec.uuid = identifier;
        // Without a date from the service, the one set when the record was made remains.
        if (!date.empty()) fec.fechoraemis = date;
        fec.estatus = true;
        qv::update(fec);
        CpdocuML cpd = headerOf(sent.control);
        cpd.com_fiscal = sent.numero;
        qv::update(cpd);
    });
    Issued issued{sent.numero};
    const Series& series = seriesOf(sent);
    if (!holds(series, sent)) return issued;  // it went out at another station first
    std::int32_t& used = (*dct).*series.used;
    // A late document must not move the counter back: with 20 used, storing 15 leaves it at 20.
    used = std::max(used, sent.numero);
    if (isInvoice(sent)) dct->ultimocontrolelec = used;
    // The document is already accepted and recorded, so a failure to save the station becomes a
    // note and not a refusal.
    try {
        saveStation(SavedBy::invoices);
    } catch (const std::runtime_error& error) { issued.notes.push_back(error.what()); }
    return issued;
}

// A status answer carries identifier and date one field later than the answer to a sent document.
Issued storeKnown(const FECorrel& fec, const Answer& status) { return store(fec, status.field(2), status.field(3)); }

/** Sends a document under the number it has. `again`: an earlier try got no answer, and may arrive even now. */
Issued send(const IssuedDocument& sold, FECorrel& fec, bool again, Caller& caller) {
    caller.doing("Un momento por favor, imprimiendo factura electrónica...");
    // Asking first keeps a document that did arrive from being sent twice. Without an answer
    // nothing is sent.
    if (again) {
        const Answer before = statusOf(fec.prefijo, fec.numero, caller);
        if (before.code() <= 0) return problem(before);
        if (known(before)) return storeKnown(fec, before);
    }
    const Answer answer = caller.ask(_feFacturaElectronica, requestOf(sold, fec));
    if (answer.code() == accepted) return store(fec, answer.field(1), answer.field(2));
    if (answer.code() <= 0) return problem(answer);

    // Refused, but perhaps only because the try before, or that of a station which synchronises, was faster.
    const Answer after = statusOf(fec.prefijo, fec.numero, caller);
    // On a repeated try, whatever is known under the number is this document. On a first try only
    // an accepted one is taken as such.
    if (again ? known(after) : after.code() == accepted) return storeKnown(fec, after);
    // The number is released only on a clear answer. While the service is silent the document may
    // still be there, so it stays reserved.
    if (after.code() > 0) {
        fec.numero = 0;  // the next document may have it
        qv::update(fec);
    }
    // Tells why the document was refused, not what the later status question returned.
    return problem(answer);
}

}  // namespace

Issued findLastInvoice(Caller& caller) {
    readElectronicSettings();
    const Issued found = search(invoices, caller);
    dct->ultimocontrolelec = found.number;
    return found;
}

FECorrel electronicRecord(const std::string& control) {
    FECorrel fec;
    fec.control = control;
    // Made on first demand and reused afterwards, so repeated calls share one record for each
    // document.
    if (qv::get(fec)) return fec;
    const CpdocuML cpd = headerOf(control);
    const bool creditNote = cpd.tiptran == docKind::invoiceReturn;
    fec.tipofac = creditNote ? "B" : "A";
    if (creditNote) fec.motivonc = goodsReturned;
    // Depends on tipofac being set above, which decides whose range is read.
    fec.desde = (*dct).*seriesOf(fec).first;
    fec.fechoraemis = moment(cpd.fecemis, cpd.hora);
    fec.fechoravenc = moment(cpd.fecvenc, cpd.hora);
    qv::insert(fec);
    return fec;
}

std::vector<std::string> unsentDocuments() {
    std::vector<std::string> all;
    for (const FECorrel& fec : unsent()) all.push_back(clipped(fec.control));
    return all;
}

Issued sendElectronic(const std::string& control, Caller& caller) {
    readElectronicSettings();
    FECorrel fec = electronicRecord(control);
    // Already accepted: the number is returned and the service is not called, so asking again does
    // no harm.
    if (fec.estatus) return {fec.numero};
    const IssuedDocument sold(control);
    // A credit note must name its invoice as the service knows it, so it waits until that one has
    // been accepted.
    if (!isInvoice(fec) && fec.precon.empty() && !nameInvoice(fec, sold.cpd))
        return {.refused = waitsForInvoice(sold.cpd)};
    // A number in the record means that an earlier try ended without a clear answer.
    if (fec.numero) return send(sold, fec, true, caller);
    const Issued taken = takeNumber(fec, caller);
    if (!taken) return taken;
    Issued sent = send(sold, fec, false, caller);
    // What was noted while searching for the number comes first, and is passed on even if sending
    // was refused.
    sent.notes.insert(sent.notes.begin(), taken.notes.begin(), taken.notes.end());
    return sent;
}

}  // namespace shop::sales
