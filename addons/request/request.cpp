/*
 * Translates printer requests between records and lines of text, in both directions. Tables of
 * member pointers give the order of the fields, and the same tables serve writing and reading, so
 * a change in one moves both. A request is the printer's line, then for an invoice the rates, the
 * header and one line per item, separated by CR. The reader tells the layout from the lines
 * themselves, then fills in what that layout leaves out. Numbers stay texts in the records and are
 * counted in millionths for arithmetic, which avoids binary fractions.
 */
#include "addons/request/request.h"

#include <algorithm>

#include "addons/request/fields.h"

namespace fiscal {
namespace {

// Ten fields in the order of the line; extra is not among them, since write() adds it only on
// demand and readPrinter() takes it from the eleventh place.
const std::vector<std::string Printer::*> PRINTER{
    &Printer::columns,  &Printer::port,   &Printer::speed,   &Printer::parity, &Printer::stopBits,
    &Printer::dataBits, &Printer::serial, &Printer::command, &Printer::family, &Printer::country};

using I = FiscalInvoice;
// These are 33 fields and HEADER_E has 27. readInvoice() tells the two apart by a limit of 30, so
// adding or removing fields must keep them on their sides of it.
const Fields<I> HEADER{
    &I::sign,           &I::number,  &I::name,           &I::taxId,           &I::address1,     &I::address2,
    &I::printReference, &I::phone,   &I::discount,       &I::discountPercent, &I::surcharge,    &I::surchargePercent,
    &I::cash,           &I::cheques, &I::cards,          &I::advances,        &I::withheld,     &I::change,
    &I::balance,        &I::flag,    &I::printCodes,     &I::twoLines,        &I::openDrawer,   &I::station,
    &I::comments,       &I::order,   &I::returnedNumber, &I::returnedSerial,  &I::returnedDate, &I::returnedTime,
    &I::customerKind,   &I::copies,  &I::unused};
// The oldest form knows no surcharge, one flag fewer, no comments and nothing after the returned invoice.
const Fields<I> HEADER_E{&I::sign,         &I::number,         &I::name,  &I::taxId,          &I::address1,
                         &I::address2,     &I::printReference, &I::phone, &I::discount,       &I::discountPercent,
                         &I::cash,         &I::cheques,        &I::cards, &I::advances,       &I::withheld,
                         &I::change,       &I::balance,        &I::flag,  &I::printCodes,     &I::openDrawer,
                         &I::station,      std::monostate{},   &I::order, &I::returnedNumber, &I::returnedSerial,
                         &I::returnedDate, &I::returnedTime};

using L = FiscalItem;
// The item tables differ in length too: 12 fields here, 11 without the tax in ITEM_B and 10
// without price and tax in ITEM_E. readItem() uses the length as the minimum and as the place
// where the serials start.
const Fields<L> ITEM_A{&L::sign, &L::code, &L::description, &L::exempt,   &L::quantity, &L::price,
                       &L::net,  &L::tax,  &L::rate,        &L::discount, &L::comments, &L::unit};
const Fields<L> ITEM_B{&L::sign, &L::code, &L::description, &L::exempt,   &L::quantity, &L::price,
                       &L::net,  &L::rate, &L::discount,    &L::comments, &L::unit};
const Fields<L> ITEM_E{&L::sign, &L::code, &L::description, &L::exempt,       &L::quantity,
                       &L::net,  &L::rate, &L::discount,    std::monostate{}, &L::unit};

const Fields<L>& itemFields(Layout layout) {
    return layout == Layout::B ? ITEM_B : layout == Layout::E ? ITEM_E : ITEM_A;
}

template <typename Record>
void readFields(Record& record, const Fields<Record>& fields, const Parts& values) {
    // Stops at the shorter of the two: members without a value keep their defaults, and surplus
    // values are ignored. A value that is there but empty does replace the default.
    for (std::size_t i = 0; i < std::min(fields.size(), values.size()); ++i) {
        if (const auto text = std::get_if<std::string Record::*>(&fields[i])) record.*(*text) = values[i];
        if (const auto parts = std::get_if<Parts Record::*>(&fields[i])) record.*(*parts) = split(values[i], PART);
    }
}

/** Line 1: the rates and the last number. */
std::string writeRates(const FiscalInvoice& invoice, Layout layout) {
    const bool tabs = layout == Layout::A5 || layout == Layout::A2;
    std::string rates;
    for (const std::string& rate : invoice.rates) {
        const std::string value = cents(millionths(rate));
        // Rates are padded on the left to five characters, so "5" gives " 5.00" and "19" gives
        // "19.00".
        rates += std::string(value.size() < 5 ? 5 - value.size() : 0, ' ') + value + (tabs ? '\t' : '|');
    }
    const std::string last = clean(invoice.lastNumber);
    // Three rates and this 0 come first, which puts the last number in the fifth field, where
    // readRates() looks for it.
    if (!tabs) return rates + "0|" + last + '\r';
    if (layout == Layout::A2) return last + '|' + rates + "0\r";
    return last + '|' + rates + "0.0|" + clean(invoice.itemDigits) + '|' + clean(invoice.totalDigits) + "|5.3\r";
}

std::string writeHeader(const FiscalInvoice& invoice, Layout layout) {
    // A2 and B carry one more, empty field at the end; readFields() ignores it.
    if (layout != Layout::E) return writeFields(invoice, HEADER) + (layout == Layout::A5 ? "\r" : "|\r");
    std::string line = writeFields(invoice, HEADER_E);
    line.back() = '\r';  // no separator follows its last field
    return line;
}

std::string writeItem(FiscalItem item, Layout layout) {
    if (layout == Layout::E) {
        item.sign = "1";
        // This layout holds the discount as a positive number: "-2" is written as "2". readItem()
        // turns it back.
        item.discount = plain(-millionths(item.discount));
    }
    // The extra bar makes an empty field ahead of the serials flag, and readSerials() skips it.
    std::string line = writeFields(item, itemFields(layout)) + (layout == Layout::E ? "" : "|");
    if (!item.usesSerials) return line + "0\r";
    line += "1|";
    for (const std::string& serial : item.serials) line += clean(serial) + '|';
    return line + '\r';
}

/** Reads the rates of line 1. When it has tabs the last number stands in front, otherwise at the end. */
void readRates(FiscalInvoice& invoice, const std::string& line) {
    const Parts fields = split(line, '|');
    const bool tabs = line.find('\t') != std::string::npos;
    const Parts rates = tabs && fields.size() > 1 ? split(fields[1], '\t') : fields;
    // Going through numbers removes the padding: " 5.00" becomes "5", and an empty rate "0".
    for (std::size_t i = 0; i < invoice.rates.size() && i < rates.size(); ++i)
        invoice.rates[i] = plain(millionths(rates[i]));
    if (tabs) {
        invoice.lastNumber = fields[0];
        // Missing or empty digit formats leave the defaults of the record, as with an A2 line,
        // which has none.
        if (fields.size() > 2 && !fields[2].empty()) invoice.itemDigits = fields[2];
        if (fields.size() > 3 && !fields[3].empty()) invoice.totalDigits = fields[3];
    } else if (fields.size() > 4) {
        invoice.lastNumber = fields[4];
    }
}

void readSerials(FiscalItem& item, const Parts& values, std::size_t at) {
    // One empty field may stand before the flag. Anything but exactly "1" there means no serials.
    if (at < values.size() && values[at].empty()) ++at;
    item.usesSerials = at < values.size() && values[at] == "1";
    if (!item.usesSerials) return;
    for (++at; at < values.size(); ++at) {
        // Serials may come one to a field or several in one field, parted by PART. The empty ones
        // left by closing separators are dropped.
        for (std::string& serial : split(values[at], PART)) {
            if (!serial.empty()) item.serials.push_back(std::move(serial));
        }
    }
}

/** The tax on the price before the discount, rounded to millionths. */
std::string unitTax(const FiscalItem& item) {
    constexpr std::int64_t percent = 100'000'000, most = 1'000'000'000'000'000'000;
    // Both factors can have 18 digits, so their product needs 128 bits. Price 10.5 at rate 19 is
    // 10500000 times 19000000, which divided by 100000000 gives 1995000, or "1.995".
    const __int128 exact = __int128(millionths(item.price)) * millionths(item.rate);
    // Division cuts towards zero, so half the divisor is added with the product's sign to round
    // halves away from zero.
    const __int128 tax = (exact + (exact < 0 ? -percent : percent) / 2) / percent;
    // Below this limit the tax has at most 12 digits before the point, which is what millionths()
    // can read again.
    if (tax <= -most || tax >= most) throw Failure("El impuesto de un renglón de la factura es demasiado grande.");
    return plain(static_cast<std::int64_t>(tax));
}

FiscalItem readItem(const std::string& line, Layout layout, const std::string& headerSign) {
    const Parts values = split(line, '|');
    const Fields<FiscalItem>& fields = itemFields(layout);
    if (values.size() < fields.size()) throw Failure("Un renglón de la factura está incompleto.");
    FiscalItem item;
    readFields(item, fields, values);
    readSerials(item, values, fields.size());
    const std::int64_t net = millionths(item.net), discount = millionths(item.discount);
    if (layout == Layout::E) {
        // Items of this layout do not tell a return themselves, so they take the header's sign. A
        // net of 8 with a discount of 2 gives a price of 10 and a discount of "-2".
        item.sign = headerSign;
        item.price = plain(net + discount);
        item.discount = plain(-discount);
    } else if (discount > 0) {
        // In the other layouts a positive discount is replaced by net less price, so price 10 and
        // net 8 give "-2". It is held at 0 when net is above the price; a discount of 0 or less
        // stays as sent.
        item.discount = plain(std::min<std::int64_t>(net - millionths(item.price), 0));
    }
    // Has to follow the steps above, since for layout E the price has only just been worked out.
    if (layout == Layout::B || layout == Layout::E) item.tax = unitTax(item);
    // The results are not needed: the calls throw Failure for a text that is no number, before the
    // invoice goes to a driver.
    for (const std::string* number : {&item.quantity, &item.price, &item.tax, &item.rate}) millionths(*number);
    return item;
}

}  // namespace

// Gives one part more than there are separators, so an empty text gives one empty part and index 0
// exists in every result.
Parts split(std::string_view text, char separator) {
    Parts parts;
    for (std::size_t from = 0;;) {
        const std::size_t to = text.find(separator, from);
        parts.emplace_back(text.substr(from, to - from));
        if (to == std::string_view::npos) return parts;
        from = to + 1;
    }
}

std::int64_t millionths(std::string_view number) {
    const std::string_view all = number;
    const auto blank = [](char c) { return c == ' '; };
    while (!number.empty() && blank(number.front())) number.remove_prefix(1);
    while (!number.empty() && blank(number.back())) number.remove_suffix(1);
    const bool negative = number.starts_with('-');
    if (negative) number.remove_prefix(1);
    const std::size_t point = std::min(number.find('.'), number.size());
    std::string digits(number.substr(0, point)), decimals(number.substr(std::min(point + 1, number.size())));
    // The seventh decimal decides the rounding. The sign is already off, so halves go away from
    // zero: "-0.0000005" gives -1.
    const bool up = decimals.size() > 6 && decimals[6] >= '5';
    const auto isDigit = [](char c) { return c >= '0' && c <= '9'; };
    // At most 12 digits before the point keep the value within 64 bits. A lone minus is refused,
    // but an empty text or a lone point passes as 0.
    if (point > 12 || !std::all_of(digits.begin(), digits.end(), isDigit) ||
        !std::all_of(decimals.begin(), decimals.end(), isDigit) || (negative && digits.empty() && decimals.empty()))
        throw Failure("La solicitud trae un número que no lo es: \"" + std::string(all.substr(0, 20)) + "\".");
    // Fills or cuts the decimals to six, so that the digits can be read as one whole number:
    // "12.5" becomes 12500000.
    decimals.resize(6, '0');
    const std::int64_t value = std::stoll("0" + digits + decimals) + up;
    return negative ? -value : value;
}

std::string plain(std::int64_t value) {
    // The added million keeps leading zeros: 50000 gives "050000", then "05", and the result is
    // "0.05". With no decimals left the point goes too.
    std::string decimals = std::to_string(1'000'000 + std::abs(value) % 1'000'000).substr(1);
    decimals.erase(decimals.find_last_not_of('0') + 1);
    // The sign is written apart because the whole part of -0.5 is 0 and would lose it.
    return (value < 0 ? "-" : "") + std::to_string(std::abs(value) / 1'000'000) +
           (decimals.empty() ? "" : "." + decimals);
}

std::string cents(std::int64_t value) {
    // Rounds the amount without its sign, halves upwards: 1.005 gives 101, or "1.01". The minus is
    // left out when nothing remains, so -0.004 gives "0.00".
    const std::int64_t rounded = (std::abs(value) + 5'000) / 10'000;
    return (value < 0 && rounded ? "-" : "") + std::to_string(rounded / 100) + "." +
           std::to_string(100 + rounded % 100).substr(1);
}

std::string write(const Printer& printer, bool withExtra) {
    std::string line;
    // Looking at the field as well as the empty line matters when columns is empty: the second
    // field still needs its bar, or all later ones would move up.
    for (const auto field : PRINTER) line += (line.empty() && field == PRINTER[0] ? "" : "|") + clean(printer.*field);
    return line + (withExtra ? "|" + clean(printer.extra) : "") + '\r';
}

std::string write(const FiscalInvoice& invoice, Layout layout) {
    Printer printer = invoice.printer;
    // Except in A5, an empty command goes out as one blank. The change is made in a copy of the
    // printer.
    if (layout != Layout::A5 && printer.command.empty()) printer.command = " ";
    std::string text = write(printer) + writeRates(invoice, layout) + writeHeader(invoice, layout);
    for (const FiscalItem& item : invoice.items) text += writeItem(item, layout);
    return text;
}

Printer readPrinter(std::string_view request) {
    const Parts values = split(request.substr(0, request.find('\r')), '|');
    // Nine fields reach as far as the family, without which no driver can be chosen. Country and
    // extra may be missing.
    if (values.size() < 9) throw Failure("La solicitud no dice qué impresora fiscal usar.");
    Printer printer;
    for (std::size_t i = 0; i < std::min(PRINTER.size(), values.size()); ++i) printer.*PRINTER[i] = values[i];
    if (values.size() > PRINTER.size()) printer.extra = values[PRINTER.size()];
    return printer;
}

FiscalInvoice readInvoice(std::string_view request) {
    FiscalInvoice invoice;
    invoice.printer = readPrinter(request);
    const Parts lines = split(request, '\r');
    if (lines.size() < 3) throw Failure("La factura llegó sin encabezado.");
    const Parts header = split(lines[2], '|');
    // A tab among the rates means A5, which also reads A2: their items are alike and the digit
    // formats fall back to defaults. Without tabs the length of the header decides between E and
    // B.
    const Layout layout = lines[1].find('\t') != std::string::npos ? Layout::A5
                          : header.size() < 30                     ? Layout::E
                                                                   : Layout::B;
    readRates(invoice, lines[1]);
    readFields(invoice, layout == Layout::E ? HEADER_E : HEADER, header);
    // HEADER_E has no field for this, so the record's default "1" would otherwise remain.
    if (layout == Layout::E) invoice.twoLines = "0";
    // Checked before the items, because readItem() copies this sign into those of layout E.
    if (invoice.sign != "1" && invoice.sign != "-1") throw Failure("La solicitud no dice si es factura o devolución.");
    for (std::size_t i = 3; i < lines.size(); ++i) {
        // The CR after the last item leaves an empty line at the end, which is no item.
        if (!lines[i].empty()) invoice.items.push_back(readItem(lines[i], layout, invoice.sign));
    }
    if (invoice.items.empty()) throw Failure("La factura no tiene renglones.");
    return invoice;
}

}  // namespace fiscal
