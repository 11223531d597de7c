#include "sales/fiscal/receipt.h"

#include <algorithm>
#include <optional>
#include <set>

#include "addons/kelbadds.h"
#include "addons/request/request.h"
#include "data/company/session.h"
#include "data/company/station_file.h"
#include "data/company/tax_rates.h"
#include "data/documents/kinds.h"
#include "data/tables/configfiscal.h"
#include "runtime/host/files.h"
#include "runtime/store/records.h"
#include "runtime/values/picture.h"
#include "sales/fiscal/pending.h"

using qv::Number;

namespace shop::sales {

namespace {

ConfigFiscal settings() {
    ConfigFiscal cfi;
    cfi.codigo = "1";
    if (!qv::get(cfi)) throw qv::DbError(qv::Fail::gone, "Falta configurar la impresora fiscal.");
    return cfi;
}

/** Entered at this station, for its own printer. The shared settings have one for all of them. */
std::string serialOfStation() { return std::string(qv::clip(stationSetting("SerialFiscal"))); }

fiscal::Printer printerOf(const ConfigFiscal& cfi, std::string command, std::string extra = {}) {
    const auto text = [](int number) { return std::to_string(number); };
    const std::string own = serialOfStation();
    return {.columns = text(cfi.nrocolumnas),
            .port = text(cfi.puertoserial),
            .speed = text(cfi.baudios),
            .parity = text(cfi.paridad),
            .stopBits = text(cfi.bitsparada),
            .dataBits = text(cfi.bitsdatos),
            .serial = own.empty() ? clipped(cfi.serialimp) : own,
            .command = std::move(command),
            .family = text(cfi.modeloimpfiscal),
            .country = clipped(dct->paislicencia),
            .extra = std::move(extra)};
}

constexpr const char* notPrinted = "0";  // begins the answer when there is no doubt that no receipt came out

/** The number in a printer's answer, or the reason in its last field. */
Issued answered(const Answer& answer) {
    if (answer.code() == 1) return {answer.number(1)};
    const std::string& reason = answer.fields.back();
    return {.refused = reason.empty() ? "La impresora fiscal no contestó." : reason, .unreachable = true};
}

// The request of a receipt

/** What the arrangements say differently. Where their fields stand is known to fiscal::write. */
struct Arrangement {
    fiscal::Layout layout;
    const char* cashier;       // before the cashier's code
    std::size_t stationParts;  // that field has at least so many parts
    bool phoneOfTyped;         // a "?" customer is sent with the phone of his record
    bool alwaysThird;          // else the third description is left out where the printer has two lines for them
};

const Arrangement& arrangementOf(const SaleSwitches& window) {
    constexpr bool yes = true, no = false;
    // clang-format off
    static constexpr Arrangement table[] = {  // by SaleSwitches::Layout
    //   layout              cashier  parts  phone  third
        {fiscal::Layout::A5, "CAJ: ", 3,     yes,   yes},
        {fiscal::Layout::A2, "CAJ: ", 3,     yes,   yes},
        {fiscal::Layout::B,  "CAJ: ", 1,     yes,   yes},
        {fiscal::Layout::E,  "Caj: ", 1,     no,    no},
    };
    // clang-format on
    return table[static_cast<int>(window.layout)];
}

/** The digits before and after the point as the station has set them, but not fewer than usual. */
std::string digits(const host::Ini& station, const char* key, const char* least) {
    const Number told = Number::of(station.get("Sistemas", key)).rounded(1);
    return told < Number::of(least) ? least : told.plain();
}

void stationInto(fiscal::FiscalInvoice& invoice, const ConfigFiscal& cfi) {
    const host::Ini station = stationFile();
    invoice.printer = printerOf(cfi, "");
    if (cfi.usacajon) {
        invoice.printer.command = clipped(cfi.strgaveta);
        invoice.printer.command.resize(20, ' ');  // its blanks belong to it
    }
    invoice.openDrawer = cfi.usacajon ? "1" : "0";
    std::ranges::transform(vatRates(), invoice.rates.begin(), plainly);
    invoice.itemDigits = digits(station, "NumItems", "8.2");
    invoice.totalDigits = digits(station, "NumTotales", "10.2");
}

void customerInto(fiscal::FiscalInvoice& invoice, const IssuedDocument& sold, const Arrangement& arrangement) {
    const IssuedDocument::Buyer buyer = sold.buyer();
    invoice.name = buyer.name;
    invoice.taxId = buyer.taxId;
    invoice.address1 = buyer.address1;
    invoice.address2 = buyer.address2;
    if (!buyer.typed || arrangement.phoneOfTyped) invoice.phone = clipped(sold.pro.numtel);
}

void paymentInto(fiscal::FiscalInvoice& invoice, const IssuedDocument& sold) {
    const CpdocuML& cpd = sold.cpd;
    invoice.discount = plainly(cpd.montodes);
    invoice.discountPercent = plainly(cpd.pordes);
    invoice.cash = plainly(sold.cash());
    invoice.cheques = plainly(cpd.montoche);
    invoice.cards = plainly(sold.cards());
    invoice.advances = plainly(cpd.montopa);
    invoice.change = plainly(cpd.cambio);
    invoice.balance = plainly(cpd.montosal);
}

void textsInto(fiscal::FiscalInvoice& invoice, const IssuedDocument& sold, int points, const Arrangement& arrangement) {
    invoice.station = {arrangement.cashier + clipped(sold.cpd.idcajero)};
    invoice.station.resize(points ? 3 : arrangement.stationParts);
    if (points) {
        invoice.station[1] = "*SE APLICO REBAJA DE " + std::to_string(points) + "% AL IVA*";
        invoice.station[2] = "*SEGUN DECRETO 3.085/G.O.41.239*";
    }
    const Observaciones& obs = sold.obs;
    invoice.comments = {clipped(obs.obs1), clipped(obs.obs2), clipped(obs.obs3), clipped(obs.obs4), clipped(obs.obs5)};
    invoice.order = "ODC: " + clipped(sold.cpd.odc);
}

/** Names the receipt whose goods come back. */
void sourceInto(fiscal::FiscalInvoice& invoice, const IssuedDocument& sold) {
    CpdocuML source;
    source.control = sold.cpd.controldev;
    if (source.control.empty() || !qv::get(source)) return;
    invoice.returnedNumber = source.com_fiscal ? std::to_string(source.com_fiscal) : clipped(source.numref);
    invoice.returnedSerial = clipped(source.serialimp);
    invoice.returnedDate = std::to_string(source.fecemis.day);
    invoice.returnedTime = qv::show(source.hora, "t04");
}

fiscal::FiscalItem itemOf(const IssuedDocument& sold, const Line& line, const char* joint, bool withThird) {
    const Ampliada& amp = line.amp;
    auto item = sold.item<fiscal::FiscalItem>(line, joint, withThird);
    item.tax = plainly((Number(line.det.precosuni) * line.det.imppor / 100).rounded(6));
    item.discount = plainly(netPrice(line.det) - line.det.precosuni);
    item.comments = {clipped(amp.desapliada), clipped(amp.desapliada2), clipped(amp.desapliada3),
                     clipped(amp.desapliada4), clipped(amp.desapliada5)};
    item.usesSerials = sold.product(line).usaserial;
    item.serials = line.serials;
    return item;
}

std::string requestOf(const IssuedDocument& sold, const ConfigFiscal& cfi, std::int32_t last, int points,
                      const SaleSwitches& window) {
    using Codes = SaleSwitches::Codes;
    const Arrangement& arrangement = arrangementOf(window);
    const bool withThird = arrangement.alwaysThird || !cfi.doslineasdescrip;
    fiscal::FiscalInvoice invoice;
    invoice.lastNumber = std::to_string(last);
    invoice.sign = sold.isReturn() ? "-1" : "1";
    invoice.number = clipped(sold.cpd.numref);
    const bool codes = window.codes == Codes::station ? dct->codenfacfis == 1 : window.codes == Codes::printed;
    invoice.printCodes = codes ? "1" : "0";
    invoice.twoLines = window.twoLines ? "1" : "0";
    stationInto(invoice, cfi);
    customerInto(invoice, sold, arrangement);
    paymentInto(invoice, sold);
    textsInto(invoice, sold, points, arrangement);
    if (window.till) invoice.returnedDate.clear();
    sourceInto(invoice, sold);
    for (const Line& line : sold.lines) invoice.items.push_back(itemOf(sold, line, window.joint, withThird));
    return write(invoice, arrangement.layout);
}

// Its number

/** The last receipt that this till got from its printer. */
struct LastReceipt {
    Issued issued;
    std::string printer;  // by the serial that it answers, else by that of the station
    std::string serial;   // that the documents of this printer get
};

LastReceipt lastReceipt(const ConfigFiscal& cfi, bool returns, Caller& caller) {
    static constexpr int byCommand[] = {0, 6, 7, 8, 11, 16, 17};
    const char* const command = std::ranges::count(byCommand, cfi.modeloimpfiscal) ? "S1" : "";
    const Answer answer = caller.ask(_IfStatusFiscal, write(printerOf(cfi, command, returns ? "-1" : "1"), true));
    const std::string told = answer.code() == 1 ? answer.field(2) : "", entered = serialOfStation();
    const std::string ofStation = entered.empty() ? clipped(cfi.serialimp) : entered;
    return {answered(answer), told.empty() ? ofStation : told, entered.empty() && !told.empty() ? told : ofStation};
}

void store(const std::string& control, std::int32_t number, const std::string& serial) {
    qv::inTransaction([&] {
        ConfigFiscal cfi = settings();
        if (cfi.modeloimpfiscal) {
            CpdocuML cpd = headerOf(control);
            cpd.com_fiscal = number;
            cpd.modeloimp = std::to_string(cfi.modeloimpfiscal);
            cpd.serialimp = qv::first(serial, 19);
            cpd.com_fiscal_z = 0;
            qv::update(cpd);
        }
        cfi.impresionfacturas = true;
        qv::update(cfi);
    });
    pending::unmark(control);
}

void dropDoubt(PorEmitir& pem) {
    pem.numero = 0;
    qv::update(pem);
}

/** Another printer has taken the place of the one that was asked for this receipt: only the cashier can know. */
void askWhetherPrinted(PorEmitir& pem, const CpdocuML& cpd, Caller& caller) {
    const std::string document = cpd.tiptran == docKind::invoice ? "la factura " : "la devolución ";
    const std::optional<bool> printed =
        caller.askCashier("Ahora contesta otra impresora fiscal.|¿Salió de la anterior el recibo de " + document +
                          clipped(cpd.numref) + ", con el número " + qv::show(pem.numero, "n08") + "?");
    if (!printed) return;
    if (*printed)
        store(pem.control, pem.numero, clipped(pem.serial));
    else
        dropDoubt(pem);
}

/**
 * Finds out whether a receipt that got no answer was printed. Nothing else is printed by the same printer before that is
 * known. With another one the till sells on: the cashier is asked once, and again when `wanted` itself is to be issued.
 */
Issued settle(const ConfigFiscal& cfi, Caller& caller, std::string_view wanted = "") {
    static std::set<std::string, std::less<>> asked;
    for (PorEmitir& pem : pending::marks()) {
        CpdocuML cpd;
        cpd.control = pem.control;
        if (!pem.numero || !qv::get(cpd)) continue;
        const LastReceipt last = lastReceipt(cfi, cpd.tiptran != docKind::invoice, caller);
        if (!last.issued) return last.issued;
        if (!pem.equipo.empty() && pem.equipo != last.printer) {
            if (asked.insert(pem.control.str()).second || pem.control == wanted) askWhetherPrinted(pem, cpd, caller);
            continue;
        }
        // Tills that share a folder share its numbers, so there the receipt can have got a later one than it expected.
        if (last.issued.number >= pem.numero)
            store(pem.control, cfi.modeloimpfiscal == fiscal::spoolFamily ? last.issued.number : pem.numero,
                  pem.equipo.empty() ? last.serial : clipped(pem.serial));
        else
            dropDoubt(pem);
    }
    return {};
}

}  // namespace

Issued checkPrinter(bool returns, Caller& caller) {
    const ConfigFiscal cfi = settings();
    if (Issued settled = settle(cfi, caller); !settled) return settled;
    const Issued last = lastReceipt(cfi, returns, caller).issued;
    if (last) dct->ultimocontrolfiscal = last.number;
    return last;
}

Issued issueReceipt(const std::string& control, const SaleSwitches& window, Caller& caller) {
    caller.doing("Un momento por favor imprimiendo factura...");
    const IssuedDocument sold(control);
    const ConfigFiscal cfi = settings();
    if (Issued settled = settle(cfi, caller, control); !settled) return settled;
    const LastReceipt last = lastReceipt(cfi, sold.isReturn(), caller);
    if (!last.issued) return last.issued;
    dct->ultimocontrolfiscal = last.issued.number;
    if (const std::int32_t number = headerOf(control).com_fiscal) return {number};

    PorEmitir pem = pending::markOf(control);
    if (pem.numero) return {.refused = "Falta saber si su recibo salió de la impresora anterior."};
    const std::string request = requestOf(sold, cfi, last.issued.number, pem.puntos, window);
    pem.numero = last.issued.number + 1;
    pem.equipo = qv::first(last.printer, 19);
    pem.serial = qv::first(last.serial, 19);
    qv::update(pem);
    const Answer answer = caller.ask(_IfImprimirFactura, request);
    const Issued printed = answered(answer);
    if (!printed) {
        if (answer.field(0) == notPrinted) dropDoubt(pem);
        return printed;
    }
    store(control, printed.number, last.serial);
    dct->ultimocontrolfiscal = printed.number;
    return printed;
}

Issued printCopy(const std::string& control, Caller& caller) {
    caller.doing("Un momento por favor reimprimiendo factura...");
    std::string text;
    for (const std::string& line : copyOf(IssuedDocument(control))) text += forAddons(line) + "\r\n";
    const std::filesystem::path file = host::dataFolder() / "REIMPFISCAL.TXT";
    if (!host::replaceFile(file, text))
        return {.refused = "Error: Creando Archivo de Texto para reimpresión. Error : No se puede escribir " +
                           host::fromPath(file) + "."};
    return answered(caller.ask(_IfImprimirDocNoFiscal, write(printerOf(settings(), " ", host::fromPath(file)), true)));
}

Issued printReport(char kind, Caller& caller) {
    const std::string letter(1, kind);
    ConfigFiscal cfi;
    try {
        cfi = settings();
    } catch (const qv::DbError& error) {
        qv::logError("printReport", error);
        return {.refused = "Error: leyendo archivo de configuración fiscal para reporte " + letter +
                           ". Error: " + error.what()};
    }
    return answered(caller.ask(_IfReportesFiscales, write(printerOf(cfi, letter))));
}

}  // namespace shop::sales
