#include "runtime/print/printed_page.h"

#include <algorithm>
#include <cmath>

#include "runtime/print/font.h"

namespace print {
namespace {

constexpr double narrowest = 0.89;  // a roll's driver may know only what it prints on, 72 of 80 mm
constexpr double shortest = 0.75;   // a legal page still goes on one letter sheet; a long receipt on several
constexpr int fine = 300;           // dots to the inch with which letters in grey can be read
constexpr int nearlyWhite = 235;    // of 255; what is a little darker, as a watermark, can be seen
constexpr double highBox = 2000;    // a higher one may be parted, but for its lower end
constexpr double air = 100;         // above what begins a further sheet, for the accents of capital letters
constexpr double overlap = 50;      // of dense lines, or of frames from row to row: a page can be parted there, too

struct Span {
    double top, bottom;
};

/** From where to where an item shows something. */
Span spanOf(const Item& item) {
    const double size = item.kind == Item::text ? onPaper(item.size) : 0;
    return {item.y - size * 0.75, item.y + item.height + size * 0.2};
}

/** Whether the paper has room for the page's full width, or for all but its blank margins. */
bool fitsAcross(const Page& page, double width) {
    const double cut = (page.width - width) / 2 - 50;  // half a millimetre is no loss
    if (cut <= 0 || width < page.width * narrowest) return cut <= 0;
    return std::ranges::all_of(page.items, [&](const Item& item) {
        return item.kind == Item::frame || (item.x >= cut && item.x + item.width <= page.width - cut);
    });
}

/** Parts a page that is longer than the paper. Each further sheet begins with the first thing that has no room above it. */
std::vector<PrintedPage::Sheet> partedPage(const Page& page, const host::Paper& paper, double scale) {
    std::vector<Span> spans;
    for (const Item& item : page.items) {
        if (item.kind == Item::frame) continue;
        spans.push_back(spanOf(item));
        if (item.kind == Item::box) spans.back().top = std::max(spans.back().top, spans.back().bottom - highBox);
    }
    std::ranges::sort(spans, {}, &Span::top);

    std::vector<PrintedPage::Sheet> sheets{{}};
    double begin = spans.empty() ? 0 : spans[0].top, end = (paper.height - paper.bottom) / scale;
    double seam = begin, low = begin;  // what stands between these can't be parted
    for (const Span& span : spans) {
        if (span.top >= low - overlap) seam = span.top;
        low = std::max(low, span.bottom);
        while (low > end) {
            begin = seam > begin ? seam : end;
            sheets.back().bottom = std::min(begin, end);
            sheets.push_back({.top = begin, .above = begin - (paper.top + air) / scale});
            end = begin + (paper.height - paper.top - paper.bottom - air) / scale;
        }
    }
    return sheets;
}

}  // namespace

PrintedPage::PrintedPage(const Pages& pages, const Page& page, const host::Paper& paper) {
    const double width = pages.roll ? paper.width - paper.left - paper.right : paper.width;
    const double wide = fitsAcross(page, width) ? 1 : width / page.width, high = paper.height / page.height;
    const bool onOneSheet = high >= wide * shortest;
    scale = onOneSheet && high < 0.995 ? std::min(wide, high) : wide;
    left = (pages.roll ? paper.left : 0) - std::max(0.0, (page.width * scale - width) / 2);
    if (!onOneSheet && paper.height - paper.top - paper.bottom > 2 * air) sheets = partedPage(page, paper, scale);
}

std::optional<Item> PrintedPage::Sheet::shown(Item item) const {
    const Span span = spanOf(item);
    if (span.top >= bottom || (span.top < top && span.bottom <= top + overlap)) return {};
    if (item.kind == Item::box) {
        const double upper = std::max(span.top, top - air), lower = std::min(span.bottom, bottom);
        item.y = int(upper), item.height = int(lower - upper);
    }
    return item;
}

bool turnsPaper(const Pages& pages, const Page& page, const host::Paper& paper) {
    return !pages.roll && page.width > page.height && paper.height > paper.width &&
           paper.width < page.width * narrowest;
}

std::uint32_t printedColor(std::uint32_t color, int dots) {
    if (!dots || dots >= fine) return color;
    const std::uint32_t light = (color >> 16 & 255) + (color >> 8 & 255) + (color & 255);
    return light * 2 < 3 * 255 ? 0xFF000000 : light > 3 * nearlyWhite ? 0xFFFFFFFF : color;
}

}  // namespace print
