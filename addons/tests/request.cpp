/*
 * Checks how a fiscal invoice becomes request text and is read back. One sample invoice, with
 * separators and control characters planted in its texts, is compared with its exact text in two
 * layouts, then sent through four layouts and compared again by writing the result in A5. The
 * remaining tests cover serials that share a field and numbers that are rounded or refused.
 */
#include "addons/request/request.h"

#include <gtest/gtest.h>

using namespace fiscal;

namespace {

FiscalInvoice sample() {
    FiscalInvoice invoice;
    invoice.printer = {"40", "1", "9600", "0", "1", "8", "ABC1", "", "255", "58", ""};
    invoice.lastNumber = "41";
    invoice.rates = {"16", "8", "22"};
    invoice.number = "000123";
    // The bar, the carriage return and the tab would break the record apart, so each must come out
    // as one space: HEADER has three spaces after Casa and two before C.A.
    invoice.name = "Casa | \"P\xE9rez\"\r\tC.A.";
    invoice.taxId = "J-1";
    invoice.cash = "80";
    invoice.change = "20";
    invoice.station = {"CAJ: 1", "", ""};
    invoice.comments = {"uno", "dos\x02", "", "", ""};
    FiscalItem item{"1", "A1", "Taza", "0",          "2",   "12.5", "12",
                    "2", "16", "-0.5", {"azul", ""}, "UND", true,   {"S1", "S2"}};
    invoice.items = {item, {"1", "B", "Pan", "1", "1", "3", "3", "0", "0", "0", {}, "", false, {}}};
    return invoice;
}

const std::string HEADER =
    "1|000123|Casa   \"P\xE9rez\"  C.A.|J-1|||1||0|0|0|0|80|0|0|0|0|20|0|0|1|1|0|CAJ: 1\x02\x02|uno\x02"
    "dos \x02\x02\x02||||0||0|1|0|";
const std::string ITEMS = "1|A1|Taza|0|2|12.5|12|2|16|-0.5|azul\x02|UND||1|S1|S2|\r1|B|Pan|1|1|3|3|0|0|0||||0\r";

TEST(Request, IsWrittenFieldByField) {
    const std::string printer = "40|1|9600|0|1|8|ABC1|";
    EXPECT_EQ(write(sample(), Layout::A5),
              printer + "|255|58\r41|16.00\t 8.00\t22.00\t0.0|8.2|10.2|5.3\r" + HEADER + "\r" + ITEMS);
    EXPECT_EQ(write(sample(), Layout::A2), printer + " |255|58\r41|16.00\t 8.00\t22.00\t0\r" + HEADER + "|\r" + ITEMS);
}

/** The spool folder passes on in A5 whatever it was given. */
TEST(Request, EveryLayoutReadsTheSameAsFarAsItCarriesIt) {
    for (const char* sign : {"1", "-1"}) {
        FiscalInvoice invoice = sample();
        // A2 writes an empty command as one space, so the invoice starts with that space;
        // otherwise the trip through A2 would differ from the direct A5 text.
        invoice.printer.command = " ";
        invoice.sign = invoice.items[0].sign = invoice.items[1].sign = sign;
        const auto passedOn = [&](Layout layout) { return write(readInvoice(write(invoice, layout)), Layout::A5); };
        for (const Layout layout : {Layout::A5, Layout::A2, Layout::B})
            EXPECT_EQ(passedOn(layout), write(invoice, Layout::A5));

        FiscalInvoice carried = invoice;
        carried.twoLines = "0";
        carried.comments = carried.items[0].comments = {};
        EXPECT_EQ(passedOn(Layout::E), write(carried, Layout::A5));
    }
}

TEST(Request, SerialsMayShareAFieldAndATaxMustFit) {
    FiscalInvoice invoice = sample();
    invoice.items.clear();
    const std::string head = write(invoice, Layout::E);
    const FiscalItem item = readInvoice(head + "1|A1|Taza|0|2|0.3|7.25|0.033333||UND|1|S1\x02S2\r").items.at(0);
    EXPECT_EQ(item.serials, (Parts{"S1", "S2"}));
    // The expected tax agrees with (0.3 + 0.033333) × 7.25 / 100 = 0.02416664, rounded to six
    // decimals.
    EXPECT_EQ(item.tax, "0.024167");
    EXPECT_THROW(readInvoice(head + "1|A1|Taza|0|2|999999999999|999999999999|0||UND|0\r"), Failure);
}

TEST(Request, NumbersAreExactOrRefused) {
    EXPECT_EQ(plain(millionths("-0.5")), "-0.5");
    // Twelve whole digits still fit, while the thirteen in the list below do not; the seventh
    // decimal rounds .3333337 up to .333334.
    EXPECT_EQ(plain(millionths(" 123456789012.3333337 ")), "123456789012.333334");
    EXPECT_EQ(cents(millionths("7.995")), "8.00");
    for (const char* bad : {"1,5", "x", "-", "1.2.3", "1e5", "1234567890123"})
        EXPECT_THROW(millionths(bad), Failure) << bad;
}

}  // namespace
