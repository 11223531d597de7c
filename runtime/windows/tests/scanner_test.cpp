#include <gtest/gtest.h>

#include "runtime/testing/scripted_user.h"
#include "runtime/windows/tests/scanning_window.h"

using namespace ui;

namespace {

std::string scans(int from, int to, const char* enter) {
    std::string keys;
    for (int i = from; i < to; ++i) keys += code(i) + enter;
    return keys;
}

void expectAll(const ScanningWindow& till) {
    ASSERT_GE(till.sold.size(), 60u);
    for (int i = 0; i < 60; ++i) EXPECT_EQ(till.sold[static_cast<std::size_t>(i)], code(i));
}

}  // namespace

TEST(Scanner, LosesNothingWhileEachEnterOpensAWindow) {
    for (const int pace : {2, 0}) {
        ScanningWindow till;
        play([&] { till.run(true); },
             [&](User& u) {
                 u.burst(scans(0, 60, "\n\n"), pace);  // the second Enter confirms the quantity
                 EXPECT_EQ(u.title(), "Venta");
                 u.press(key::Esc);
             });
        expectAll(till);
    }
}

TEST(Scanner, AnUnknownCodeLeavesItsBoxUpAndKeepsTheRest) {
    for (const int pace : {2, 0}) {
        ScanningWindow till;
        play([&] { till.run(false); },
             [&](User& u) {
                 u.burst(scans(0, 20, "\n") + "9999999999999\n" + scans(20, 60, "\n"), pace);
                 EXPECT_EQ(u.message(), "Producto no encontrado: 9999999999999");
                 EXPECT_EQ(till.sold.size(), 20u);
                 u.burst(code(3) + "\n");  // another scan, long after: no answer either
                 EXPECT_NE(u.message(), "");
                 u.press(key::Enter);
                 EXPECT_EQ(u.message(), "");
                 u.press(key::Esc);
             });
        expectAll(till);
        EXPECT_EQ(till.sold.back(), code(3));
    }
}

TEST(Scanner, WhatIsTypedAtARefusalIsDroppedButScansAreKept) {
    ScanningWindow till;
    play([&] { till.run(false); },
         [&](User& u) {
             u.burst("999\n25");  // the price was typed ahead
             u.press(key::Alt + 'S');
             u.burst(code(1) + "\n");
             u.type("7");
             EXPECT_EQ(u.message(), "Producto no encontrado: 999");
             u.press(key::Enter);
             EXPECT_EQ(u.title(), "Venta");
             EXPECT_EQ(u.value("Producto:"), "");
             u.press(key::Esc);
         });
    EXPECT_EQ(till.sold, std::vector{code(1)});
}
