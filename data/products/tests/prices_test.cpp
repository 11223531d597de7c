/*
 * Checks how costs, margins, taxes and selling prices are worked out from one another. Prices
 * works on the product it was built with: a test changes a field of that record, calls the method
 * for the field that was typed, and reads the results from the record and from prices. Margins are
 * a share of the price, not of the cost, so a cost of 80 at 20 % sells at 100. The last tests
 * store kits and derive their amounts from their parts. Tests that change the shared glo or dct
 * affect whatever runs after them unless they reset it.
 */
#include "data/products/prices.h"

#include "data/company/session.h"
#include "data/products/tests/fixture.h"
#include "data/tables/propro.h"

using qv::Number;

namespace shop {

namespace {

struct Amounts {
    const char *price, *margin, *withTax;
};

InventML with(const char* cost, const char* rate = "16") {
    InventML inv;
    inv.costopro = inv.costoact = Number::of(cost);
    inv.imppor = Number::of(rate);
    return inv;
}

// The pointers returned lead into static strings, which keeps them valid after the return but only
// until the next call. Two results cannot be held side by side; EXPECT_AMOUNTS compares each one
// at once.
Amounts first(const InventML& inv, const Prices& prices) {
    static std::string texts[3];
    texts[0] = inv.precio1.text(), texts[1] = inv.utilprecio1.text(), texts[2] = prices.withTax[0].text();
    return {texts[0].c_str(), texts[1].c_str(), texts[2].c_str()};
}

// As a macro it reports a failure at the line of the test that used it, and the braces let it be
// used several times in one test.
#define EXPECT_AMOUNTS(inv, prices, price_, margin_, withTax_) \
    {                                                          \
        const Amounts now = first(inv, prices);                \
        EXPECT_STREQ(now.price, price_);                       \
        EXPECT_STREQ(now.margin, margin_);                     \
        EXPECT_STREQ(now.withTax, withTax_);                   \
    }

// Puts rounding back to none after each test, since glo is shared with tests that expect exact
// cents.
class PricesRoundedBy : public testing::Test {
  protected:
    ~PricesRoundedBy() override { glo->redondeo = 0; }
};

}  // namespace

// Mode 0 changes nothing and mode 1 drops the decimals, towards zero for negatives too. Mode 2
// drops them and adds 1 if there were any, so -2.5 becomes -2 + 1 = -1. Mode 3 leaves one decimal
// but is neither plain rounding nor rounding up: 2.34 gives 2.4, and so does 2.4375.
TEST(Rounding, FollowsTheWayOfTheCompany) {
    const struct {
        int mode;
        const char *price, *rounded;
    } cases[] = {{0, "12.5", "12.5"},
                 {1, "19.99", "19"},
                 {1, "-2.75", "-2"},
                 {2, "19.01", "20"},
                 {2, "20", "20"},
                 {2, "-2.5", "-1"},
                 {2, "0.3", "1"},
                 {2, "0", "0"},
                 {3, "2.25", "2.3"},
                 {3, "2.34", "2.4"},
                 {3, "2.4375", "2.4"},
                 {3, "-1.25", "-1.2"},
                 {3, "300000000.04", "300000000.1"}};
    for (const auto& c : cases)
        EXPECT_EQ(REDONDEO(Number::of(c.price), c.mode), Number::of(c.rounded)) << c.mode << ' ' << c.price;
}

// The price is cost / (1 - margin / 100): 10 at 20 % gives 12.50, and 14.50 with 16 % tax. Mode 2
// raises the price to 13.00 but leaves the margin as typed. A margin of 0.5 keeps the old price of
// 7, and 100 is refused, as it would divide by zero. Without a cost the price stays and its margin
// becomes 100.
TEST_F(PricesRoundedBy, MarginsTypedIntoAForm) {
    const struct {
        const char* cost;
        int mode;
        const char *typed, *price, *margin, *withTax;
        bool accepted = true;
    } cases[] = {
        {"10", 0, "20", "12.50", "20.00", "14.50"},
        {"10", 2, "20", "13.00", "20.00", "15.08"},
        {"10", 0, "0", "10.00", "0.00", "11.60"},
        {"10", 0, "0.5", "7.00", "0.50", "8.12"},
        {"10", 0, "99.99", "100000.00", "99.99", "116000.00"},
        {"10", 0, "100", "7.00", "0.00", "8.12", false},
        {"0", 0, "30", "7.00", "100.00", "8.12"},
    };
    for (const auto& c : cases) {
        glo->redondeo = c.mode;
        InventML inv = with(c.cost);
        inv.precio1 = 7;
        Prices prices(inv);
        inv.utilprecio1 = Number::of(c.typed);
        EXPECT_EQ(prices.marginTyped(1), c.accepted) << c.typed;
        EXPECT_AMOUNTS(inv, prices, c.price, c.margin, c.withTax);
    }
}

// In this mode the margin is worked out again from the rounded price: 10.50 at 1 % is 10.61, cut
// to 10.00, and (10.00 - 10.50) / 10.00 is -5 %. A refused margin clears the price here, where the
// form keeps it. With a cost of zero or less the price stays and the margin follows from it,
// unless the price is zero too.
TEST_F(PricesRoundedBy, MarginsTypedWhilePricesAreCorrected) {
    const struct {
        const char* cost;
        int mode;
        const char *before, *typed, *price, *margin;
        bool accepted = true;
    } cases[] = {
        {"80", 0, "7", "20", "100.00", "20.00"},      {"80", 0, "7", "0", "80.00", "0.00"},
        {"80", 0, "7", "100", "0.00", "0.00", false}, {"0", 0, "100", "30", "100.00", "100.00"},
        {"0", 0, "0", "30", "0.00", "30.00"},         {"10.50", 1, "7", "1", "10.00", "-5.00"},
        {"-5", 0, "10", "20", "10.00", "150.00"},
    };
    for (const auto& c : cases) {
        glo->redondeo = c.mode;
        InventML inv = with(c.cost);
        inv.precio1 = Number::of(c.before);
        Prices prices(inv, Prices::adjustment);
        inv.utilprecio1 = Number::of(c.typed);
        EXPECT_EQ(prices.marginTyped(1), c.accepted) << c.typed;
        EXPECT_EQ(inv.precio1.text(), c.price);
        EXPECT_EQ(inv.utilprecio1.text(), c.margin);
    }
}

TEST(Prices, GiveTheirMargins) {
    InventML inv = with("80");
    Prices prices(inv);
    inv.precio1 = 100;
    prices.priceTyped(1);
    EXPECT_AMOUNTS(inv, prices, "100.00", "20.00", "116.00");
    // Below the cost the margin is held at 0 rather than shown as -60.
    inv.precio1 = 50;
    prices.priceTyped(1);
    EXPECT_AMOUNTS(inv, prices, "50.00", "0.00", "58.00");
    // Only the average cost is cleared while costoact stays at 80, so a margin of 100 shows that
    // margins are taken from costopro.
    inv.costopro = 0;
    inv.precio1 = 5;
    prices.priceTyped(1);
    EXPECT_AMOUNTS(inv, prices, "5.00", "100.00", "5.80");
    inv.exento = true;
    EXPECT_TRUE(prices.taxTyped().ok());
    EXPECT_AMOUNTS(inv, prices, "5.00", "100.00", "0.00");
    EXPECT_TRUE(inv.imppor.text() == "0.00") << "exempt products keep no rate";
}

TEST(Prices, WithTaxMustBeReachable) {
    glo->idimpuesto = "IVA";
    InventML inv = with("80");
    Prices prices(inv);
    prices.withTax[0] = 116;
    EXPECT_EQ(prices.withTaxTyped(1).why(), "");
    EXPECT_AMOUNTS(inv, prices, "100.00", "20.00", "116.00");
    // At 50 % the nearest price is 0.67 with a tax of 0.34, together 1.01, so exactly 1.00 cannot
    // be reached. The form explains this and puts 1.01 in the field, while adjustment accepts the
    // amount as typed.
    inv.imppor = 50;
    prices.withTax[0] = 1;
    EXPECT_EQ(prices.withTaxTyped(1).why(),
              "El precio con IVA indicado, no se corresponde al cálculo de IVA sobre el PVP."
              "|Precio calculado      =         0.67|IVA calculado         =         0.34"
              "|Precio + IVA calculado=         1.01");
    EXPECT_EQ(prices.withTax[0].text(), "1.01");
    Prices taken(inv, Prices::adjustment);
    taken.withTax[0] = 1;
    EXPECT_EQ(taken.withTaxTyped(1).why(), "");
    EXPECT_EQ(taken.withTax[0].text(), "1.00");
}

TEST(Prices, TypedWithSeveralTaxesSellAtThatAmount) {
    dct->actimp2 = true;
    InventML inv = with("0");
    inv.imppor2 = 5;
    Prices prices(inv);
    prices.withTax[0] = 10;
    EXPECT_EQ(prices.withTaxTyped(1).why(), "");
    // 10 / 1.21 is 8.26, but with each tax rounded to cents that adds up to 9.99. The price one
    // cent higher gives 8.27 + 1.32 + 0.41 = 10.00, so the typed amount wins over the plain
    // division.
    EXPECT_AMOUNTS(inv, prices, "8.27", "100.00", "10.00");
    inv.imppor2 = 2;
    EXPECT_EQ(prices.taxTyped().why(), "");
    EXPECT_AMOUNTS(inv, prices, "8.47", "100.00", "10.00");
    // Being exempt lifts only the first tax: 9.80 and 2 % still make 10.00. With contriformal the
    // second one goes as well.
    inv.exento = true;
    EXPECT_EQ(prices.taxTyped().why(), "");
    EXPECT_AMOUNTS(inv, prices, "9.80", "100.00", "10.00");
    dct->contriformal = true;
    EXPECT_EQ(prices.taxTyped().why(), "");
    EXPECT_AMOUNTS(inv, prices, "10.00", "100.00", "10.00");
    // There is no fixture here to reset the shared flags, so the test does it.
    dct->contriformal = dct->actimp2 = false;
}

TEST(Prices, TypedWithTaxKeepThatAmountAtAnotherRate) {
    InventML inv = with("0");
    Prices prices(inv);
    prices.withTax[0] = 25;
    EXPECT_TRUE(prices.withTaxTyped(1).ok());
    // The second price is typed without tax and must stay at 10.00 while the first one moves with
    // the rate to keep its 25.00.
    inv.precio2 = 10;
    prices.priceTyped(2);
    for (const auto& [rate, price] : {std::pair(8, "23.15"), {0, "25.00"}, {16, "21.55"}}) {
        inv.imppor = rate, inv.exento = !rate;
        EXPECT_TRUE(prices.taxTyped().ok());
        EXPECT_EQ(inv.precio1.text() + " " + inv.precio2.text(), price + std::string(" 10.00"));
    }
    // 16.67 gives 25.01 and 16.66 gives 24.99, so the change of rate is reported.
    inv.imppor = 50;
    EXPECT_NE(prices.taxTyped().why(), "") << "no price gives 25.00 with this rate";
    inv.imppor = 16, inv.precio1 = 20;
    EXPECT_TRUE(prices.taxTyped().ok());
    EXPECT_EQ(inv.precio1.text(), "20.00") << "typed without tax since";
}

TEST(Prices, FollowTheCosts) {
    InventML inv = with("0");
    inv.utilprecio1 = 20, inv.utilprecio2 = 50;
    Prices prices(inv);
    // The cost is carried over to costopro and costoant, and each price follows from its own
    // margin: 20 % gives 12.50, 50 % gives 20.00 and 0 % the cost itself.
    inv.costoact = 10;
    prices.currentCostTyped(true);
    EXPECT_EQ(inv.costopro.text() + inv.costoant.text(), "10.0010.00");
    EXPECT_AMOUNTS(inv, prices, "12.50", "20.00", "14.50");
    EXPECT_EQ(inv.precio2.text() + " " + inv.precio3.text(), "20.00 10.00");
    inv.costopro = 20;
    prices.averageCostTyped(false);
    EXPECT_AMOUNTS(inv, prices, "25.00", "20.00", "29.00");
    inv.costoact = 0;
    prices.currentCostTyped(false);
    EXPECT_AMOUNTS(inv, prices, "0.00", "0.00", "0.00");
    EXPECT_EQ(inv.costopro.text(), "0.00");
}

TEST(Prices, StayWhenAProductGetsItsFirstCost) {
    InventML inv = with("0");
    Prices prices(inv);
    inv.precio1 = 100;
    prices.priceTyped(1);
    EXPECT_AMOUNTS(inv, prices, "100.00", "100.00", "116.00");
    // A price without cost has a margin of 100, from which no price can be worked out once there
    // is a cost. So the price is kept and the margin becomes (100 - 80) / 100 = 20 %.
    inv.costopro = 80;
    prices.averageCostTyped(false);
    EXPECT_AMOUNTS(inv, prices, "100.00", "20.00", "116.00");
}

TEST(Prices, OfImportedProductsComeFromTheForeignCost) {
    InventML inv = with("0");
    inv.tippro = 1;
    inv.utilprecio1 = 20;
    Prices prices(inv);
    // The cost is 2 in foreign money at a rate of 5, hence 10. The reference of 2.50 times 5 is
    // the price of 12.50.
    inv.cambioext = 5, inv.costoext = 2;
    prices.importTyped();
    EXPECT_EQ(inv.costoact.text() + inv.costopro.text() + inv.costoant.text(), "10.0010.0010.00");
    EXPECT_EQ(prices.reference[0].text(), "2.50");
    EXPECT_AMOUNTS(inv, prices, "12.50", "20.00", "14.50");
    inv.utilprecio1 = 100;
    inv.costopro = 0;
    prices.marginTyped(1);
    EXPECT_EQ(prices.reference[0].text(), "0.00") << "no division by nothing";
}

TEST(Prices, OfServicesHaveOneCost) {
    InventML inv = with("80");
    inv.costopor = 30;
    inv.utilprecio1 = 20;
    Prices prices(inv);
    // The two kinds of cost exclude each other: typing the amount clears the percentage, and
    // typing the percentage clears the amount and with it the price.
    prices.serviceCostTyped(false);
    EXPECT_EQ(inv.costopor.text(), "0.00");
    EXPECT_EQ(inv.precio1.text(), "100.00");
    inv.costopor = 30;
    prices.servicePercentTyped(false);
    EXPECT_EQ(inv.costopro.text() + inv.precio1.text(), "0.000.00");
}

TEST(Prices, WithTaxInLists) {
    InventML inv = with("0");
    inv.precio2 = 100;
    EXPECT_EQ(priceWithTax(inv, 2), Number(116));
    inv.exento = true;
    EXPECT_EQ(priceWithTax(inv, 2), Number(100)) << "it still holds its rate";
}

class KitsOn : public ShopOn {};
ON_BOTH_DATABASES(KitsOn);

TEST_P(KitsOn, FollowTheirParts) {
    for (const char* code : {"A", "B", "K1", "K2"}) {
        InventML inv = product(code, code);
        inv.costopro = inv.costoact = 10, inv.precio1 = 15, inv.precio2 = 12;
        inv.procompuesto = code[0] == 'K';
        inv.imppor = 16, inv.exento = code[0] == 'K';
        add(std::move(inv));
    }
    const struct {
        const char *kit, *part, *quantity;
    } parts[] = {{"K2", "A", "1"}, {"K1", "A", "2.5"}, {"K1", "B", "1"}, {"K1", "GONE", "7"}};
    // A is in both kits and K2 is stored first, yet kitOf gives K1, so the answer does not depend
    // on the order of insertion. The part GONE has no product and adds nothing to the kit.
    for (const auto& [kit, part, quantity] : parts) {
        ProPro rpp;
        rpp.codpro = kit;
        rpp.codpropro = part;
        rpp.cantidad = Number::of(quantity);
        add(std::move(rpp));
    }
    EXPECT_EQ(kitOf("A"), "K1");
    EXPECT_EQ(kitOf("K1"), "");
    updateKit("K1");
    const InventML kit = read("K1");
    // K1 takes 2.5 of A and 1 of B, so each amount is 3.5 times that of a part: 35 from 10, 52.50
    // from 15 and 42 from 12. Its first margin is (52.50 - 35) / 52.50 = 33.33 %. Without a third
    // price the margin is 0.00.
    EXPECT_EQ(kit.costopro.text() + " " + kit.precio1.text() + " " + kit.precio2.text(), "35.00 52.50 42.00");
    EXPECT_EQ(kit.utilprecio1.text() + " " + kit.utilprecio2.text() + " " + kit.utilprecio3.text(), "33.33 16.67 0.00");
    EXPECT_THROW(updateKit("GONE"), qv::DbError);
}

TEST_P(KitsOn, AreStoredWithAPriceFarBelowTheirCost) {
    InventML kit = product("K", "Juego");
    // A price of 1 against a cost of 5000 works out at a margin of -499900 %, far more digits than
    // an ordinary percentage needs.
    Prices(kit).take({.costopro = 5000, .costoact = 5000, .costoant = 5000, .precio = {6000, 1, 0}});
    EXPECT_NO_THROW(qv::insert(kit)) << "its margin must fit the field";
}

}  // namespace shop
