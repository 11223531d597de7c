#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "data/menu/menu.h"

namespace shop {

/** menu.txt and the rows that libraries add to it, before anybody's rights are looked at. */
struct MenuText {
    MenuRow root;  // its rows: the bar, groups of tiles, tiles and keys
    std::vector<std::string> errors;
};
const MenuText& menuText();

}  // namespace shop
