#pragma once
#include <array>
#include <cstdint>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

/** What programs and fiscal printers tell each other. All texts are Windows-1252, all numbers plain decimals. */
namespace fiscal {

/** The add-ons' exception. Its text is UTF-8 and meant for the cashier. */
struct Failure : std::runtime_error {
    using std::runtime_error::runtime_error;
};

inline constexpr int spoolFamily = 40;  // a folder from which another program prints

using Parts = std::vector<std::string>;  // of one field

/** The first line of every request: the station's printer. */
struct Printer {
    std::string columns, port, speed, parity, stopBits, dataBits, serial;
    std::string command;  // by request: the drawer's opening string, a status command, "X" or "Z"
    std::string family, country;
    std::string extra;  // status: "1" invoices, "-1" returns; text: the name of its file
};

struct FiscalItem {
    std::string sign = "1", code, description, exempt = "0", quantity = "1";
    std::string price, net, tax, rate;  // of one unit; net is the price less the discount
    std::string discount = "0";         // of one unit, negative
    Parts comments;
    std::string unit;
    bool usesSerials = false;
    Parts serials;
};

struct FiscalInvoice {
    Printer printer;
    std::string lastNumber = "0";
    std::array<std::string, 3> rates;
    std::string itemDigits = "8.2", totalDigits = "10.2";

    std::string sign = "1";  // "-1": goods come back
    std::string number, name, taxId, address1, address2, printReference = "1", phone;
    std::string discount = "0", discountPercent = "0", surcharge = "0", surchargePercent = "0";
    std::string cash = "0", cheques = "0", cards = "0", advances = "0", withheld = "0", change = "0", balance = "0";
    std::string flag = "0", printCodes = "1", twoLines = "1", openDrawer = "0";
    Parts station, comments;
    std::string order;
    std::string returnedNumber, returnedSerial, returnedDate = "0", returnedTime;
    std::string customerKind = "0", copies = "1", unused = "0";
    std::vector<FiscalItem> items;

    bool isReturn() const { return sign == "-1"; }
};

/**
 * The arrangements of an invoice. B and E send no tax per unit, so the reader works it out. E sends no surcharge,
 * comments or price before the discount, and only its header tells a return from a sale.
 */
enum class Layout { A5, A2, B, E };

std::string write(const FiscalInvoice& invoice, Layout layout);
std::string write(const Printer& printer, bool withExtra = false);

FiscalInvoice readInvoice(std::string_view request);  // throws Failure
Printer readPrinter(std::string_view request);

Parts split(std::string_view text, char separator);

/** Reads a plain decimal as millionths, and an empty text as 0. Throws Failure on anything else. */
std::int64_t millionths(std::string_view number);
std::string plain(std::int64_t millionths);
std::string cents(std::int64_t millionths);  // always two decimals

}  // namespace fiscal
