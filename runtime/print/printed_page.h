#pragma once
#include <limits>
#include <optional>

#include "runtime/host/printers.h"
#include "runtime/print/pages.h"

namespace print {

/**
 * How a page comes to lie on a printer's paper, by the same rules on every system: at the upper left, in its own size. A
 * receipt lies on the part of the roll that can be printed.
 */
struct PrintedPage {
    PrintedPage(const Pages& pages, const Page& page, const host::Paper& paper);

    /** What of the page lies on one sheet. */
    struct Sheet {
        static constexpr double everything = std::numeric_limits<double>::infinity();
        double top = -everything, bottom = everything;
        double above = 0;  // how much of the page lies above the sheet's edge

        /** An item as this sheet shows it, if it does. A high box has a part on each of its sheets. */
        std::optional<Item> shown(Item item) const;
    };

    double scale = 1;  // less where the paper is too narrow, or a little too short
    double left = 0;   // hundredths of a millimetre from the paper's edge; below 0 the page loses blank margins
    std::vector<Sheet> sheets{{}};  // a long page goes on over several, and is parted between its lines
};

/** The paper is turned only for a wide page that does not fit across it, and never for a receipt. */
bool turnsPaper(const Pages& pages, const Page& page, const host::Paper& paper);

/** A colour of letters, lines and areas. For few dots to the inch, dark ones become black and nearly white ones white. */
std::uint32_t printedColor(std::uint32_t color, int dots);

}  // namespace print
