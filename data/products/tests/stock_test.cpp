/*
 * Pins down how GENSERIAL counts serial numbers on and which warehouse codes stockIn accepts.
 */
#include "data/products/stock.h"

#include <gtest/gtest.h>

namespace shop {

TEST(Goods, SerialsCountOnFromTheFirst) {
    using Serials = std::vector<std::string>;
    // Just the digits at the end count, and their leading zeros are kept.
    EXPECT_EQ(GENSERIAL("FAC-0099", 3), (Serials{"FAC-0099", "FAC-0100", "FAC-0101"}));
    EXPECT_EQ(GENSERIAL("A99  ", 2), (Serials{"A99", "A100"}));
    EXPECT_EQ(GENSERIAL("FAC-9999", 2), (Serials{"FAC-9999", "FAC-10000"}));
    EXPECT_EQ(GENSERIAL("00123", 2), (Serials{"00123", "00124"}));
    EXPECT_EQ(GENSERIAL("12.5", 2), (Serials{"12.5", "12.6"}));
    // These 21 digits exceed a 64-bit integer, so the carry has to work without one.
    EXPECT_EQ(GENSERIAL("356938035643809999999", 2), (Serials{"356938035643809999999", "356938035643810000000"}));
    EXPECT_EQ(GENSERIAL("A1", 0), Serials{});
    EXPECT_FALSE(GENSERIAL("ABC", 2));
    EXPECT_FALSE(GENSERIAL("", 2));
}

TEST(Goods, OnlyFiveWarehousesHoldStock) {
    InventML inv;
    // Comparing addresses proves that the answer refers to the record's own field.
    EXPECT_EQ(stockIn(inv, "01").data, &inv.existencia);
    EXPECT_EQ(stockIn(inv, "05 ").data, &inv.existencia5);
    EXPECT_FALSE(stockIn(inv, "06"));
    EXPECT_FALSE(stockIn(inv, ""));
}

}  // namespace shop
