/*
 * Checks the arithmetic of a sale without a database: discounts, taxes, price levels, costs,
 * commissions and the totals of a document. A line is built from quantity and price, gets its
 * total through discountLine or totalLine, and then its taxes and cost through completeLine;
 * totalsOf adds up the finished lines. That order matters, as each step works on what the one
 * before left in the line. One test also sets switches in the global dct and puts them back at its
 * end.
 */
#include "data/company/session.h"
#include "data/products/prices.h"
#include "data/tables/servidores.h"
#include "sales/core/commissions.h"
#include "sales/core/line.h"
#include "sales/core/totals.h"

#include <gtest/gtest.h>
#include <random>
#include <tuple>

using qv::Number;

namespace shop::sales {

namespace {

// Leaves the total unset; where a test needs it, discountLine or totalLine must follow.
DetMovML sold(const Number& quantity, const Number& price) {
    DetMovML det;
    det.cantidad = quantity;
    det.precosuni = price;
    return det;
}

InventML listed(const Number& price1, const Number& price2, const Number& price3) {
    InventML inv;
    inv.precio1 = price1;
    inv.precio2 = price2;
    inv.precio3 = price3;
    return inv;
}

// Two rates are known, 16 and 8, and the second tax is on. The third tax stays off, which the
// tests below count on.
SaleRules rules() {
    SaleRules rules;
    rules.iva[0] = 16;
    rules.iva[1] = 8;
    rules.tax2 = true;
    return rules;
}

}  // namespace

// The line is worth 2 x 50 = 100, so an amount and its percentage are the same number. A refused
// entry leaves the line at its full total. The limit holds for amounts too: 6 of 100 is 6 %, more
// than the 5 allowed.
TEST(Lines, DiscountsAreAmountsOrPercentages) {
    constexpr auto writeItSo = "Escriba los miles sin separar y, tras el punto, hasta 2 decimales: 18500 o 19900.50";
    const struct {
        const char *typed, *total, *percent, *refused;
        int most = 100;
    } cases[] = {
        {"%10", "90.00", "10.00", ""},
        {"10%", "90.00", "10.00", ""},
        {"10.50", "89.50", "10.50", ""},
        {"diez", "100.00", "0.00", "Indique un monto (10) o un porcentaje (10%)."},
        {"10,5", "100.00", "0.00", writeItSo},
        {"18.500", "100.00", "0.00", writeItSo},  // eighteen thousand five hundred, not 18.50
        {"0", "100.00", "0.00", ""},
        {"%101", "100.00", "0.00", "% Descuento no puede ser mayor al 100 %."},
        {"100.01", "100.00", "0.00", "Descuento no puede ser mayor al monto de la transacción."},
        {"6", "100.00", "0.00", "% Descuento no puede ser mayor al asignado al cliente.", 5},
        {"-5", "100.00", "0.00", "El descuento no puede ser negativo."},
    };
    for (const auto& c : cases) {
        DetMovML det = sold(2, 50);
        EXPECT_EQ(discountLine(det, c.typed, c.most).why(), c.refused) << c.typed;
        EXPECT_EQ(det.total.text() + " " + det.pordes.text(), std::string(c.total) + " " + c.percent) << c.typed;
    }
}

// 3 x 100 less 10 % is 270, so 16 % gives 43.20 and 2 % gives 5.40. An exempt product loses the
// first tax but keeps the second, while an export customer or a formal company pays none.
TEST(Lines, TaxesFollowProductCustomerAndCompany) {
    InventML inv;
    inv.imppor = 16;
    inv.imppor2 = 2;
    inv.imppor3 = 3;  // not in use
    const struct {
        const char* customer;
        bool exempt, formal;
        const char* taxes;
    } cases[] = {
        {"Contribuyente", false, false, "43.20 5.40 0.00"},
        {"Contribuyente", true, false, "0.00 5.40 0.00"},
        {"Exportacion", false, false, "0.00 0.00 0.00"},
        {"Contribuyente", false, true, "0.00 0.00 0.00"},
    };
    for (const auto& c : cases) {
        Line line;
        line.det = sold(3, 100);
        std::ignore = discountLine(line.det, "10%", 100);
        // inv is shared by all cases, so the flag is set each time and does not linger from the
        // case before.
        inv.exento = c.exempt;
        SaleRules settled = rules();
        settled.formal = c.formal;
        completeLine(line, inv, c.customer, settled);
        EXPECT_EQ(line.det.montoimp.text() + " " + line.det.montoimp2.text() + " " + line.det.montoimp3.text(),
                  c.taxes);
    }
}

// For a single piece, the price with tax shown beforehand must equal the total of the sale to the
// cent, and the total typed back must give the listed price again. Random rates and prices, small
// and large, search for roundings that differ.
TEST(Lines, SellOnePieceAtThePriceWithTaxThatIsShown) {
    // The fixed seed repeats the same sequence, so a failure can be reproduced.
    std::mt19937 dice(7);
    constexpr int vat[] = {0, 700, 800, 1600}, further[] = {0, 100, 350, 500, 1275};
    for (int i = 0; i < 4000; ++i) {
        dct->contriformal = dice() % 8 == 0, dct->actimp2 = dice() % 2, dct->actimp3 = dice() % 2;
        InventML inv;
        inv.exento = dice() % 4 == 0;
        inv.imppor = Number(vat[dice() % 4], 2);
        inv.imppor2 = Number(further[dice() % 5], 2), inv.imppor3 = Number(further[dice() % 5], 2);
        inv.precio1 = Number(dice() % (dice() % 2 ? 3000 : 9000000), 2);
        SaleRules settled;
        settled.formal = dct->contriformal, settled.tax2 = dct->actimp2, settled.tax3 = dct->actimp3;
        // Starts at 1 because the first entry is the rate 0. The others must all be known to the
        // rules, since totalsOf leaves out the tax of an unknown rate.
        for (int rate = 1; rate < 4; ++rate) settled.iva[rate - 1] = Number(vat[rate], 2);
        Line line;
        line.det = sold(1, inv.precio1);
        totalLine(line.det);
        completeLine(line, inv, "", settled);
        const Number total = totalsOf({&line, 1}, settled).total();
        ASSERT_EQ(priceWithTax(inv, 1), total) << inv.precio1.text();
        ASSERT_EQ(withoutTaxes(inv, total), Number(inv.precio1)) << total.text() << " typed back";
    }
    // dct outlives the test, so its switches are turned off again for those that follow.
    dct->contriformal = dct->actimp2 = dct->actimp3 = false;
}

// 40 % of the price of 50 is a cost of 20.00 a piece, 40.00 for the two.
TEST(Lines, AServiceWithoutCostTakesAShareOfItsPrice) {
    InventML inv;
    inv.tipinv = 1;
    inv.costopor = 40;
    Line line;
    line.det = sold(2, 50);
    totalLine(line.det);
    completeLine(line, inv, "", rules());
    EXPECT_EQ(line.det.costopro.text() + " " + line.det.montocos.text(), "20.00 40.00");
}

// A level passed in goes before the one in the rules, and without either priceLine returns false.
// scaleLine then chooses by quantity: 10 lies within 10 to 49 and gets the second price, while 50
// lies beyond both ranges and gets none.
TEST(Lines, PricesComeFromLevelsOrQuantities) {
    InventML inv = listed(30, 20, 10);
    inv.descala1 = 1, inv.hescala1 = 9;
    inv.descala2 = 10, inv.hescala2 = 49;
    SaleRules settled = rules();
    settled.level = 2;
    DetMovML det = sold(10, 0);
    EXPECT_TRUE(priceLine(det, inv, 3, settled));
    EXPECT_EQ(det.precosuni.text(), "10.00");
    EXPECT_TRUE(priceLine(det, inv, 0, settled));
    EXPECT_EQ(det.precosuni.text(), "20.00");
    settled.level = 0;
    EXPECT_FALSE(priceLine(det, inv, 0, settled));
    EXPECT_TRUE(scaleLine(det, inv));
    EXPECT_EQ(det.precosuni.text() + " " + std::to_string(det.precio), "20.00 5");
    det.cantidad = 50;
    EXPECT_FALSE(scaleLine(det, inv));
}

// The price is placed among the levels 120, 100 and 80. Halfway between two of them the seller
// earns the mean of their rates: 90 gives 3 % of 180 = 5.40, and 110 gives 5 % of 220 = 11.00.
// Below the lowest the rate is porvenbajo, 1 % of 140 = 1.40; above the highest it stays at 6 %.
TEST(Lines, CommissionsFollowThePlaceOfThePrice) {
    Vendedores ven;
    ven.porvenp1 = 6, ven.porvenp2 = 4, ven.porvenp3 = 2, ven.porvenbajo = 1, ven.porcobp3 = 1;
    const struct {
        int price;
        const char* commission;
        int type;
    } cases[] = {{90, "5.40", 4}, {80, "3.20", 4}, {110, "11.00", 5}, {70, "1.40", 2}, {130, "15.60", 3}};
    for (const auto& c : cases) {
        const Commission commission = lineCommission(sold(2, c.price), listed(120, 100, 80), ven);
        EXPECT_EQ(commission.seller.text(), c.commission) << c.price;
        EXPECT_EQ(commission.type, c.type) << c.price;
    }
    EXPECT_EQ(lineCommission(sold(1, 100), listed(100, 100, 100), ven).seller.text(), "6.00");  // the lower level

    // A product with its own commission sets the seller's rates aside: 5 a piece for 3 pieces is
    // 15.00, or as a percentage 5 % of 600 = 30.00.
    InventML fixed;
    fixed.activarcomxmonto = true;
    fixed.montocom1 = 5;
    DetMovML det = sold(3, 200);
    det.precio = 1;
    EXPECT_EQ(lineCommission(det, fixed, ven).seller.text(), "15.00");
    fixed.escomisporcent = 1;
    EXPECT_EQ(lineCommission(det, fixed, ven).seller.text(), "30.00");
    fixed.escomisporcent = 0;
    fixed.montocom2 = 4, fixed.montocom3 = 3;
    fixed.descala1 = 1, fixed.hescala1 = 9, fixed.descala2 = 10, fixed.hescala2 = 49;
    // With a scale price the quantity picks the amount: 9 x 5, then 10 x 4. Beyond the last range
    // nothing is earned; montocom3 does not step in.
    for (const auto& [quantity, commission] : {std::pair(9, "45.00"), {10, "40.00"}, {50, "0.00"}}) {
        DetMovML scaled = sold(quantity, 200);
        scaled.precio = scalePrice;
        EXPECT_EQ(lineCommission(scaled, fixed, ven).seller.text(), commission) << quantity;
    }
}

// The product's 10 % of 150 goes first; at zero the server's own 20 % applies. An empty server
// takes the earlier one off the line, amount and code alike.
TEST(Lines, ServersEarnByProductBeforeTheirOwnRate) {
    Servidores svd;
    svd.codser = "S1";
    svd.porcomision = 20;
    InventML inv;
    inv.porcomision = 10;
    DetMovML det = sold(1, 150);
    totalLine(det);
    serveLine(det, inv, svd);
    EXPECT_EQ(det.montocomision.text(), "15.00");
    inv.porcomision = 0;
    serveLine(det, inv, svd);
    EXPECT_EQ(det.montocomision.text(), "30.00");
    serveLine(det, inv, {});
    EXPECT_EQ(det.montocomision.text() + det.codser.str(), "0.00");
}

// The document discount is an amount: 10 off a gross of 10 leaves nothing. It is spread over the
// bases so that they still add up to the net: 66.66 x 0.9 = 59.99 and 33.34 x 0.9 = 30.01 make
// 90.00. Goods at rate 0 or at an unknown rate count in the net but in neither base.
TEST(TotalsOfLines, AreTheSumsOfWhatIsStored) {
    struct IssuedDocument {
        const char *quantity, *price, *discount, *rate;
    };
    const struct {
        std::vector<IssuedDocument> lines;
        const char* discount;
        const char* amounts;  // gross, net, base and tax A, base and tax B, total
    } cases[] = {
        {{}, "0", "0.00 0.00 0.00 0.00 0.00 0.00 0.00"},
        {{{"3", "100", "10%", "16"}}, "0", "270.00 270.00 270.00 43.20 0.00 0.00 313.20"},
        {{{"1", "0.05", "0", "16"}, {"1", "0.05", "0", "16"}}, "0", "0.10 0.10 0.10 0.02 0.00 0.00 0.12"},
        {{{"1", "10", "0", "16"}, {"2", "5", "0", "8"}, {"1", "7", "0", "0"}},
         "0",
         "27.00 27.00 10.00 1.60 10.00 0.80 29.40"},
        // A cent more or less in a line must not change the discount that was given.
        {{{"1", "33.33", "0", "16"}, {"1", "33.33", "0", "16"}, {"1", "33.34", "0", "8"}},
         "10",
         "100.00 90.00 59.99 9.60 30.01 2.40 102.00"},
        {{{"1", "10", "0", "16"}}, "10", "10.00 0.00 0.00 0.00 0.00 0.00 0.00"},
        {{{"1", "10", "0", "12"}}, "0", "10.00 10.00 0.00 0.00 0.00 0.00 10.00"},  // a rate that nobody knows
    };
    for (const auto& c : cases) {
        std::vector<Line> lines;
        for (const IssuedDocument& sold_ : c.lines) {
            Line& line = lines.emplace_back();
            line.det = sold(Number::of(sold_.quantity), Number::of(sold_.price));
            std::ignore = discountLine(line.det, sold_.discount, 100);
            InventML inv;
            // The rate is set on the product, from where completeLine brings it to the line.
            inv.imppor = Number::of(sold_.rate);
            completeLine(line, inv, "", rules());
        }
        const Totals t = totalsOf(lines, rules(), Number::of(c.discount));
        EXPECT_EQ(t.gross.text() + " " + t.net.text() + " " + t.vat[0].base.text() + " " + t.vat[0].tax.text() + " " +
                      t.vat[1].base.text() + " " + t.vat[1].tax.text() + " " + t.total().text(),
                  c.amounts);
    }
}

// Parts of a kit add neither to the sum nor to the count of lines, yet a part without its serials
// is counted as missing. A line at the unknown rate of 12 % is named with its product, and its
// stored tax of 1 stays out of the total of 30.00.
TEST(TotalsOfLines, LeaveOutComponentsAndCountWhatIsMissing) {
    std::vector<Line> lines(3);
    for (Line& line : lines) line.det = sold(1, 10), totalLine(line.det);
    lines[0].det.tipodet = kit;
    lines[0].parts.resize(2);
    lines[0].parts[0].det = sold(5, 100);
    lines[0].parts[1].det.tipodet = withoutSerials;
    lines[1].det.tipodet = withoutPrice;
    lines[2].det.imppor = 12;
    lines[2].det.montoimp = 1;
    lines[2].det.codpro = "X";
    const Totals totals = totalsOf(lines, rules());
    EXPECT_EQ(totals.total().text(), "30.00");
    EXPECT_EQ(totals.lines, 3);
    EXPECT_EQ(totals.missingSerials, 1);
    EXPECT_EQ(totals.missingPrices, 1);
    EXPECT_EQ(totals.unknownRate, "X (12.00 %)");
}

}  // namespace shop::sales
