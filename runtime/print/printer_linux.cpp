#include <algorithm>
#include <cmath>

#include "runtime/host/printers_linux.h"
#include "runtime/print/printed_page.h"
#include "runtime/print/printer.h"

namespace print {
namespace {

/** A receipt that is longer than the roll's page gets one of its own length. */
host::Paper paperFor(const Pages& pages, const Page& page, const host::Queue& queue) {
    host::Paper paper = queue.paper();
    const bool isRoll = pages.roll && paper.width < page.width * 1.5;  // not a printer for sheets
    paper.height = page.height;
    const double length = std::ceil(page.height * PrintedPage(pages, page, paper).scale / 100) * 100;
    return isRoll && length > queue.paper().height ? queue.paper(length) : queue.paper();
}

/** Letters to the inch with which a line of text stays one, also on a roll. */
std::string lettersFor(int columns, const host::Paper& paper) {
    const double inches = (paper.width - paper.left - paper.right) / 2540;
    const int needed = inches > 0 ? int(std::ceil(columns / inches)) : 0;
    return "cpi=" + std::to_string(std::max(needed, columns > 80 ? 18 : 12));
}

}  // namespace

std::string onPrinter(const Pages& pages, const std::vector<std::size_t>& only, const host::PrintJob& job) {
    const host::Queue queue(job);
    if (pages.columns) return queue.print(plainText(pages), queue.paper(), {lettersFor(pages.columns, queue.paper())});
    std::vector<std::size_t> wanted = only.empty() ? pageRange("", pages.size()) : only;
    std::string trouble;
    while (!wanted.empty() && trouble.empty()) {  // a job has one size of paper
        const host::Paper paper = paperFor(pages, pages[wanted[0]], queue);
        const auto end = std::ranges::find_if(
            wanted, [&](std::size_t page) { return paperFor(pages, pages[page], queue).height != paper.height; });
        trouble = queue.print(pdf(pages, {wanted.begin(), end}, paper), paper);
        wanted.erase(wanted.begin(), end);
    }
    return trouble;
}

}  // namespace print
