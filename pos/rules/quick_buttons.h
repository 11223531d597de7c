#pragma once
#include <array>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "data/tables/inventml.h"
#include "runtime/values/text.h"

namespace shop::pos {

struct QuickButton {
    qv::Text<120> picture;  // its file
    qv::Text<15> product;   // empty: the button is not there
    qv::Text<19> caption;
};

/** The quick buttons of this station's tills, as the station file keeps them. */
struct QuickButtons {
    static constexpr int pageCount = 2, perPage = 25, perRow = 5;
    struct Page {
        qv::Text<19> caption;
        std::array<QuickButton, perPage> buttons;
    };

    std::array<Page, pageCount> pages;
    bool followsCash = false;  // the station counts what enters and leaves its drawer

    /** A missing file or key reads as empty. */
    static QuickButtons read();
    /** All keys of section "Sistemas" with their values, in the order in which they are written. */
    std::vector<std::pair<std::string, std::string>> settings() const;
};

/**
 * The names and prices of all buttons' products and of those with these further codes, in one question, by their codes in
 * capitals. Those that do not exist are left out.
 */
std::map<std::string, InventML> productsOf(const QuickButtons& buttons, std::vector<std::string> codes = {});

}  // namespace shop::pos
