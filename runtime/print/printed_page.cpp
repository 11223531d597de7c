#include "runtime/print/printed_page.h"

#include <algorithm>
#include <cmath>

namespace print {
namespace {

constexpr double narrowest = 0.89;  // a roll's driver may know only what it prints on, 72 of 80 mm
constexpr double shortest = 0.75;   // a legal page still goes on one letter sheet; a long receipt on several
constexpr int fine = 300;           // dots to the inch with which letters in grey can be read

/** Whether the paper has room for the page's full width, or for all but its blank margins. */
bool fitsAcross(const Page& page, double width) {
    const double cut = (page.width - width) / 2 - 50;  // half a millimetre is no loss
    if (cut <= 0 || width < page.width * narrowest) return cut <= 0;
    return std::ranges::all_of(page.items, [&](const Item& item) {
        return item.kind == Item::frame || (item.x >= cut && item.x + item.width <= page.width - cut);
    });
}

}  // namespace

PrintedPage::PrintedPage(const Pages& pages, const Page& page, const host::Paper& paper) {
    const double width = pages.roll ? paper.width - paper.left - paper.right : paper.width;
    const double wide = fitsAcross(page, width) ? 1 : width / page.width, high = paper.height / page.height;
    const bool onOneSheet = high >= wide * shortest;
    scale = onOneSheet && high < 0.995 ? std::min(wide, high) : wide;
    left = (pages.roll ? paper.left : 0) - std::max(0.0, (page.width * scale - width) / 2);
    const double room = paper.height - paper.top - paper.bottom;
    if (!onOneSheet && room > 0) sheets = int(std::ceil((page.height * scale - paper.top) / room - 0.01));
}

bool turnsPaper(const Pages& pages, const Page& page, const host::Paper& paper) {
    return !pages.roll && page.width > page.height && paper.height > paper.width &&
           paper.width < page.width * narrowest;
}

std::uint32_t printedColor(std::uint32_t color, int dots) {
    if (!dots || dots >= fine) return color;
    const std::uint32_t light = (color >> 16 & 255) + (color >> 8 & 255) + (color & 255);
    return light * 2 < 3 * 255 ? 0xFF000000 : 0xFFFFFFFF;
}

}  // namespace print
