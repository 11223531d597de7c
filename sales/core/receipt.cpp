/*
 * Prints the fiscal receipt of a stored document and writes its number into it, without printing
 * twice when an answer gets lost. A call first settles the note that an earlier one left in
 * Recibo.ini, then asks for the printer's last number, notes the next one, prints, stores the
 * number and removes the note. The request is gathered from the document, its lines, products and
 * customer, and from the settings of the station. Requests go out in Windows-1252 and answers are
 * turned into UTF-8.
 */
#include "sales/core/receipt.h"

#include <algorithm>
#include <map>

#include "addons/kelbadds.h"
#include "addons/request/request.h"
#include "data/company/session.h"
#include "data/tables/configfiscal.h"
#include "data/tables/cpdocuml.h"
#include "data/tables/observaciones.h"
#include "data/tables/procliml.h"
#include "runtime/host/encoding.h"
#include "runtime/host/files.h"
#include "runtime/host/folders.h"
#include "runtime/host/ini.h"
#include "runtime/store/records.h"
#include "sales/core/stored.h"

using qv::Number;

namespace {

// Recibo.ini has this one section, so it holds a single pending receipt, which must be settled
// before another is noted.
constexpr auto section = "Recibo";

template <class Text>
std::string clipped(const Text& text) {
    return std::string(qv::clip(text.str()));
}

/** Characters that printers do not know become "?". */
std::string toWindows(const std::string& text) {
    std::string result;
    // Goes by whole UTF-8 characters: bytes that begin with the bits 10 belong to the one before.
    // "ñ" is thus converted as two bytes together, and an unknown character of three bytes gives
    // one "?", not three.
    for (std::size_t at = 0, size = 1; at < text.size(); at += size, size = 1) {
        while (at + size < text.size() && (text[at + size] & 0xC0) == 0x80) ++size;
        result += host::toWindows1252(text.substr(at, size)).value_or("?");
    }
    return result;
}

fiscal::Printer printerOf(const ConfigFiscal& cfi) {
    const auto text = [](int number) { return std::to_string(number); };
    // The order is that of the members of fiscal::Printer. Callers set `command` and `extra`
    // afterwards where they need them.
    return {text(cfi.nrocolumnas),
            text(cfi.puertoserial),
            text(cfi.baudios),
            text(cfi.paridad),
            text(cfi.bitsparada),
            text(cfi.bitsdatos),
            clipped(cfi.serialimp),
            "",
            text(cfi.modeloimpfiscal),
            clipped(dct->paislicencia),
            ""};
}

/** Digits before and after the point, as the station has them, but not fewer than usual. */
std::string digits(const host::Ini& station, const char* key, const char* least) {
    const Number told = Number::of(station.get("Sistemas", key)).rounded(1);
    // Compared as numbers: with "8.2" as the least, 7.3 gives "8.2", while 10.3 stays.
    return told < Number::of(least) ? least : told.plain();
}

fiscal::FiscalItem itemOf(const Line& line, const InventML& inv, const std::string& sign) {
    const DetMovML& det = line.det;
    // The line's discount is shared among its units: 10 off on 4 units is 2.5 each, so a price of
    // 20 gives a net of 17.5 and a discount of -2.5.
    const Number discount = (Number(det.montodescuento) / det.cantidad).rounded(6);
    fiscal::FiscalItem item;
    item.sign = sign;
    item.code = clipped(det.codpro);
    item.description = clipped(inv.descrip1) + " " + clipped(inv.descrip2) + " " + clipped(inv.descrip3);
    if (inv.descrip1.str().starts_with('?') || inv.descrip1.empty()) item.description = clipped(det.descrip1);
    // Either is enough: an exempt product, or a line that was sold without tax.
    item.exempt = inv.exento || !det.imppor ? "1" : "0";
    item.quantity = Number(det.cantidad).plain();
    item.price = Number(det.precosuni).plain();
    item.net = (det.precosuni - discount).plain();
    item.tax = (Number(det.precosuni) * det.imppor / 100).rounded(6).plain();
    item.rate = Number(det.imppor).plain();
    item.discount = (-discount).plain();
    const Ampliada& amp = line.amp;
    item.comments = {clipped(amp.desapliada), clipped(amp.desapliada2), clipped(amp.desapliada3),
                     clipped(amp.desapliada4), clipped(amp.desapliada5)};
    item.unit = clipped(inv.unidad);
    item.usesSerials = inv.usaserial;
    item.serials = line.serials;
    return item;
}

void customerInto(fiscal::FiscalInvoice& invoice, const CpdocuML& cpd) {
    ProCliML pro;
    pro.tipreg = 1;
    pro.codigo = cpd.codigo;
    // A name that begins with "?" stands for customers without a record of their own; their name,
    // tax number and address come from the document.
    const bool known = qv::getOrClear(pro) && !pro.nombre.str().starts_with('?');
    invoice.name = known ? clipped(pro.nombre) : clipped(cpd.nombre);
    invoice.taxId = known ? clipped(pro.rif) : clipped(cpd.rif);
    invoice.address1 = known ? clipped(pro.direcc1) : clipped(cpd.direccion);
    invoice.address2 = known ? clipped(pro.direcc2) : "";
    invoice.phone = clipped(pro.numtel);
}

void paymentInto(fiscal::FiscalInvoice& invoice, const CpdocuML& cpd) {
    invoice.discount = Number(cpd.montodes).plain();
    invoice.discountPercent = Number(cpd.pordes).plain();
    // Change is taken off the cash: 100 handed over with 15 back is sent as 85. Without cash it
    // stays 0, so that change cannot make it negative.
    invoice.cash = (cpd.montoefe ? cpd.montoefe - cpd.cambio : Number()).plain();
    invoice.cheques = Number(cpd.montoche).plain();
    invoice.cards = (cpd.montotar + cpd.montoinstru1 + cpd.montoinstru2).plain();
    invoice.advances = Number(cpd.montopa).plain();
    invoice.change = Number(cpd.cambio).plain();
    invoice.balance = Number(cpd.montosal).plain();
}

void textsInto(fiscal::FiscalInvoice& invoice, const CpdocuML& cpd, int points) {
    invoice.station = {"CAJ: " + clipped(cpd.idcajero), "", ""};
    if (points) {
        invoice.station[1] = "*SE APLICO REBAJA DE " + std::to_string(points) + "% AL IVA*";
        invoice.station[2] = "*SEGUN DECRETO 3.085/G.O.41.239*";
    }
    Observaciones obs;
    obs.control = cpd.control;
    qv::getOrClear(obs);
    invoice.comments = {clipped(obs.obs1), clipped(obs.obs2), clipped(obs.obs3), clipped(obs.obs4), clipped(obs.obs5)};
    invoice.order = "ODC: " + clipped(cpd.odc);
}

std::string requestOf(const CpdocuML& cpd, const ConfigFiscal& cfi, std::int32_t last, int points) {
    const host::Ini station(host::programFolder() / "Quorvis.ini");
    fiscal::FiscalInvoice invoice;
    invoice.printer = printerOf(cfi);
    // The drawer command gets exactly 20 characters, filled up with blanks or cut.
    if (cfi.usacajon) (invoice.printer.command = clipped(cfi.strgaveta)).resize(20, ' ');
    invoice.lastNumber = std::to_string(last);
    const char* const rates[] = {"IVAA", "IVAB", "IVAC"};
    for (std::size_t i = 0; i < 3; ++i) invoice.rates[i] = Number::of(station.get("Sistemas", rates[i])).plain();
    invoice.itemDigits = digits(station, "NumItems", "8.2");
    invoice.totalDigits = digits(station, "NumTotales", "10.2");
    invoice.sign = cpd.tiptran == "FAC" ? "1" : "-1";
    invoice.number = clipped(cpd.numref);
    invoice.openDrawer = cfi.usacajon ? "1" : "0";
    invoice.printCodes = invoice.isReturn() || dct->codenfacfis == 1 ? "1" : "0";
    customerInto(invoice, cpd);
    paymentInto(invoice, cpd);
    textsInto(invoice, cpd, points);
    const std::vector<Line> lines = stored::read(cpd.control.str());
    const std::map<std::string, InventML> products = stored::products(stored::all(lines));
    for (const Line& line : lines) {
        const auto found = products.find(line.det.codpro.str());
        // A product deleted since the sale does not stop the receipt: with an empty one, itemOf()
        // takes the description from the line.
        invoice.items.push_back(itemOf(line, found == products.end() ? InventML() : found->second, invoice.sign));
    }
    return toWindows(write(invoice, invoice.isReturn() ? fiscal::Layout::A2 : fiscal::Layout::A5));
}

/** The number in a printer's answer, or the reason in its last field. */
Receipt answered(const std::string& answer) {
    const fiscal::Parts fields = fiscal::split(host::toUtf8(answer), '|');
    // "1|123|x" is receipt 123. With another first field, or fewer than three fields, the last one
    // is taken as the reason.
    if (fields[0] != "1" || fields.size() < 3) return {0, fields.back()};
    return {static_cast<std::int32_t>(Number::of(fields[1]).whole()), ""};
}

Receipt lastNumber(const ConfigFiscal& cfi, const std::string& sign, const AskPrinter& ask) {
    static constexpr int asked[] = {0, 6, 7, 8, 11, 16, 17};
    fiscal::Printer printer = printerOf(cfi);
    if (std::ranges::count(asked, cfi.modeloimpfiscal)) printer.command = "S1";
    printer.extra = sign;
    return answered(ask(_IfStatusFiscal, toWindows(write(printer, true))));
}

void store(const std::string& control, std::int32_t number, ConfigFiscal& cfi) {
    CpdocuML cpd;
    cpd.control = control;
    // Without a printer model the document gets no number, but the station's own records below are
    // still updated.
    if (cfi.modeloimpfiscal && qv::get(cpd)) {
        cpd.com_fiscal = number;
        cpd.modeloimp = std::to_string(cfi.modeloimpfiscal);
        cpd.serialimp = cfi.serialimp;
        cpd.com_fiscal_z = 0;
        qv::update(cpd);
    }
    dct->ultimocontrolfiscal = number;
    cfi.impresionfacturas = true;
    qv::update(cfi);
}

Receipt issue(const std::string& control, int points, const AskPrinter& ask) {
    ConfigFiscal cfi;
    cfi.codigo = "1";
    if (!qv::get(cfi)) return {0, "Falta configurar la impresora fiscal de esta estación."};
    host::Ini note(host::programFolder() / "Recibo.ini");
    if (const std::string before = note.get(section, "Control"); !before.empty()) {
        const int expected = note.number(section, "Numero");
        // Asked with the sign that was noted, as the earlier document may have been a return and
        // this one an invoice.
        const Receipt last = lastNumber(cfi, note.get(section, "Signo"), ask);
        // The note stays in the file, so the next call asks again.
        if (!last) return last;
        // If 101 was noted and the printer is at 101 or beyond, that receipt came out and 101 goes
        // into its document. At 100 it did not, and nothing is stored.
        if (last.number >= expected) store(before, expected, cfi);
        // A second try for the same document keeps the points of the first, unless the caller
        // gives some.
        if (before == control && !points) points = note.number(section, "Puntos");
        note.remove(section);
    }
    // Read only after the note was settled: the number may just have been stored in this very
    // document, which is then returned below instead of printing again.
    CpdocuML cpd;
    cpd.control = control;
    if (!qv::get(cpd)) return {0, "No se encuentra el documento."};
    if (cpd.com_fiscal) return note.save(), Receipt{cpd.com_fiscal, ""};
    const std::string sign = cpd.tiptran == "FAC" ? "1" : "-1";
    const Receipt last = lastNumber(cfi, sign, ask);
    if (!last) return note.save(), last;
    note.set(section, "Control", control);
    note.set(section, "Numero", last.number + 1);
    note.set(section, "Signo", sign);
    note.set(section, "Puntos", points);
    // Nothing is printed unless the note is on disk, for without it a lost answer could not be
    // cleared up later.
    if (!note.save()) return {0, "No se puede escribir en la carpeta de la estación."};
    const Receipt printed = answered(ask(_IfImprimirFactura, requestOf(cpd, cfi, last.number, points)));
    // The note is kept here on purpose: no proper answer does not prove that nothing was printed.
    // The next call compares it with the printer's number.
    if (!printed) return printed;
    // The number is stored before the note goes. If the program stops in between, the next call
    // finds the note and can store the number again.
    store(control, printed.number, cfi);
    note.remove(section);
    note.save();
    return printed;
}

}  // namespace

Receipt issueReceipt(std::string_view control, std::uint8_t points, const AskPrinter& ask) {
    _IfCarpeta(host::fromPath(host::programFolder()).c_str());
    try {
        // An exception becomes a refusal for the cashier. If the note was saved by then, it stays
        // for the next call to settle.
        return issue(std::string(control), points, ask);
    } catch (const std::exception& error) { return {0, error.what()}; }
}
