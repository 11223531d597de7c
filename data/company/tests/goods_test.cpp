/*
 * Checks the pure rules for goods: rounding of prices, counting of serial numbers and the choice
 * of a warehouse's stock field. None of them needs a database.
 */
#include "data/company/goods.h"

#include <gtest/gtest.h>

// Mode 1 drops the decimals (-2.75 gives -2), mode 2 goes up to a whole number (19.01 gives 20)
// and mode 3 works on one decimal. Modes 0 and 9 change nothing. Results are compared as text, so
// 2.0399 must give "2" and not "2.0".
TEST(Goods, PricesAreRoundedInTheCompanysWay) {
    const struct {
        int mode;
        const char *price, *rounded;
    } cases[] = {
        {0, "12.5", "12.5"},    {1, "19.99", "19"},  {1, "20", "20"},      {1, "-2.75", "-2"},
        {2, "19.01", "20"},     {2, "20", "20"},     {2, "-2.5", "-1"},    {2, "0", "0"},
        {2, "0.3", "1"},        {2, "-0.3", "0"},    {3, "2.25", "2.3"},   {3, "2.34", "2.4"},
        {3, "10.04", "10.1"},   {3, "2.125", "2.1"}, {3, "2.4375", "2.4"}, {3, "-1.26", "-1.2"},
        {3, "2.046875", "2.1"}, {3, "2.0399", "2"},  {9, "1.25", "1.25"},  {3, "99999999999999.97", "100000000000000"},
    };
    for (const auto& each : cases)
        EXPECT_EQ(redondeo(qv::Number::of(each.price), each.mode).plain(), each.rounded)
            << each.mode << " " << each.price;
}

// The digits at the end are counted on and keep their zeros; after 9999 they grow by one. The
// number of 21 digits is too great for a 64-bit integer. A count of 0 gives an empty list, but a
// text without digits gives no list at all.
TEST(Goods, SerialsCountOnFromTheFirst) {
    using Serials = std::vector<std::string>;
    EXPECT_EQ(genSerial("FAC-0099", 3), (Serials{"FAC-0099", "FAC-0100", "FAC-0101"}));
    EXPECT_EQ(genSerial("A99  ", 2), (Serials{"A99", "A100"}));
    EXPECT_EQ(genSerial("FAC-9999", 2), (Serials{"FAC-9999", "FAC-10000"}));
    EXPECT_EQ(genSerial("00123", 2), (Serials{"00123", "00124"}));
    EXPECT_EQ(genSerial("12.5", 2), (Serials{"12.5", "12.6"}));
    EXPECT_EQ(genSerial("356938035643809999999", 2), (Serials{"356938035643809999999", "356938035643810000000"}));
    EXPECT_EQ(genSerial("A1", 0), Serials{});
    EXPECT_FALSE(genSerial("ABC", 2));
    EXPECT_FALSE(genSerial("", 2));
}

TEST(Goods, OnlyFiveWarehousesHoldStock) {
    InventML inv;
    // The addresses are compared: the result must refer to the field inside inv, not to a copy of
    // its value.
    EXPECT_EQ(stockIn(inv, "01").data, &inv.existencia);
    EXPECT_EQ(stockIn(inv, "05 ").data, &inv.existencia5);
    EXPECT_FALSE(stockIn(inv, "06"));
    EXPECT_FALSE(stockIn(inv, ""));
}
