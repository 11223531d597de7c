/*
 * Checks sort keys and direct comparison against one list in the server's order. Entries are
 * compared in both directions, so the faster compareTexts has to agree with the keys throughout.
 */
#include "runtime/values/sortkey.h"

#include <gtest/gtest.h>

#include <vector>

using namespace qv;

namespace {

// Starts with one empty part, so a text beginning with the separator gives an empty first entry.
// The list uses this to put the empty text before everything else.
std::vector<std::string> split(const std::string& text, char at) {
    std::vector<std::string> parts(1);
    for (const char c : text) {
        if (c == at)
            parts.emplace_back();
        else
            parts.back() += c;
    }
    return parts;
}

// Comparisons may answer any number below or above 0, so just their signs are compared.
int sign(int n) { return (n > 0) - (n < 0); }

}  // namespace

TEST(SortKey, OrdersAsTheDatabaseServerDoes) {
    // As a server sorted them with utf8mb4_uca1400_spanish_as_ci; "=" joins what is equal there.
    const auto order = split(
        "|_x|¿x?|\"x\"|(x)|#5|$5|₡5|€5|02|1/2|½|10|2|a=A=a  =ª|á=Á|à|ä|ab=Ab|áb|aba|abá|ae|æ|b|cote|coté|côte|"
        "côté|Dvorak|Dvořák|Garcia|García=GARCÍA|garcia s.a.|García S.A.|Garcia-S.A.|Garcia, S.A.|GarciaS.A.|"
        "Lodz|Łódź|n|nz|ñ|ñandu|Ñandú|o=º|Pena|Penz|Peña=PEÑA|Peña & Cía.|Peña y Cía.|strasse|straße|x|z|zz",
        '|');
    for (std::size_t i = 0; i < order.size(); ++i)
        for (std::size_t j = 0; j < order.size(); ++j)
            for (const std::string& a : split(order[i], '='))
                for (const std::string& b : split(order[j], '=')) {
                    // The distance between two entries gives the expected sign; spellings joined
                    // by "=" share an entry and must compare as 0.
                    const int expected = sign(static_cast<int>(i) - static_cast<int>(j));
                    EXPECT_EQ(sign(sortKey(a).compare(sortKey(b))), expected) << a << " | " << b;
                    EXPECT_EQ(sign(compareTexts(a, b)), expected) << a << " | " << b;
                }
}
