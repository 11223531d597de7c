#pragma once
#include "runtime/host/printers.h"
#include "runtime/print/pages.h"

namespace print {

/**
 * How a page comes to lie on a printer's paper, by the same rules on every system: at the upper left, in its own size. A
 * receipt lies on the part of the roll that can be printed.
 */
struct PrintedPage {
    PrintedPage(const Pages& pages, const Page& page, const host::Paper& paper);

    double scale = 1;  // less where the paper is too narrow, or a little too short
    double left = 0;   // hundredths of a millimetre from the paper's edge; below 0 the page loses blank margins
    int sheets = 1;    // a long page goes on over several
};

/** The paper is turned only for a wide page that does not fit across it, and never for a receipt. */
bool turnsPaper(const Pages& pages, const Page& page, const host::Paper& paper);

/** A colour of letters, lines and areas. Few dots to the inch cannot show a grey: it becomes black or white there. */
std::uint32_t printedColor(std::uint32_t color, int dots);

}  // namespace print
