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

TEST(Request, EveryLayoutReadsTheSame) {
    const std::string line0 = "40|1|9600|0|1|8|ABC1| |255|58\r", rates = "16.00| 8.00|22.00|0|41\r";
    const std::string cases[] = {
        write(sample(), Layout::A5), write(sample(), Layout::A2),
        line0 + rates + HEADER + "|\r1|A1|Taza|0|2|12.5|12|16|-0.5|azul\x02|UND||1|S1|S2|\r1|B|Pan|1|1|3|3|0|0|||0\r",
        line0 + rates +
            "1|000123|Casa|J-1|||1||0|0|80|0|0|0|0|20|0|0|0|0|Caj: 1||ODC: ||||\r"
            "1|A1|Taza|0|2|12|16|0.5||UND|1|S1\x02S2\r1|B|Pan|1|1|3|0|0|||0\r"};
    for (const std::string& request : cases) {
        SCOPED_TRACE(request);
        const FiscalInvoice invoice = readInvoice(request);
        EXPECT_EQ(invoice.lastNumber, "41");
        EXPECT_EQ(invoice.rates, (std::array<std::string, 3>{"16", "8", "22"}));
        EXPECT_EQ(invoice.cash + invoice.change, "8020");
        ASSERT_EQ(invoice.items.size(), 2u);
        const FiscalItem& item = invoice.items[0];
        EXPECT_EQ(item.price + ' ' + item.net + ' ' + item.rate + ' ' + item.discount + ' ' + item.unit,
                  "12.5 12 16 -0.5 UND");
        EXPECT_EQ(item.serials, (Parts{"S1", "S2"}));
        EXPECT_FALSE(invoice.items[1].usesSerials);
    }
}

TEST(Request, NumbersAreExactOrRefused) {
    EXPECT_EQ(plain(millionths("-0.5")), "-0.5");
    EXPECT_EQ(plain(millionths(" 123456789012.3333337 ")), "123456789012.333334");
    EXPECT_EQ(cents(millionths("7.995")), "8.00");
    for (const char* bad : {"1,5", "x", "-", "1.2.3", "1e5", "1234567890123"})
        EXPECT_THROW(millionths(bad), Failure) << bad;
}

}  // namespace
