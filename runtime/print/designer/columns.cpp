/*
 * Works out table columns from the positions of texts, since a column here is a match of boxes and
 * not something the format is asked for. A text on the first line of the detail band makes a
 * column, and titles, sums and indented texts that fit its box are tied to it. The changing
 * functions then compute new lefts and widths and write them back through place, so the tied texts
 * follow. moveEdge and settle work from columns the caller collected earlier, while makeRoom
 * collects them afresh.
 */
#include "runtime/print/designer/columns.h"

#include <algorithm>

namespace print {
namespace {

using Spot = Draft::Spot;
constexpr int narrowest = 500, gap = 200, deepestIndent = 1000;

/** The texts on the first or the last line of a band. */
std::vector<Spot> lineOf(const Format& format, int band, bool first) {
    std::vector<Spot> line;
    for (const Spot& spot : spotsOf(format)) {
        if (spot.band != band || objectOf(format, spot).kind != "text") continue;
        // Heights are compared with the first text of the line, not with the nearest one, so small
        // steps can't add up to a second line. With tops 1000, 1100 and 1400, the first line is
        // the first two and the last line is the third.
        const int by = line.empty() ? 0 : objectOf(format, spot).box.top - objectOf(format, line.front()).box.top;
        if (std::abs(by) < 150)
            line.push_back(spot);
        else if ((by < 0) == first)
            line = {spot};
    }
    return line;
}

// Without a detail band this is the number of bands, an index no text has, so no columns are
// found.
int detailOf(const Format& format) {
    return static_cast<int>(std::ranges::find(format.bands, "detail", &Band::kind) - format.bands.begin());
}

// One shared edge is enough, as titles may be aligned left or right, but the wider box must stay
// below three times the narrower: 1000 goes with 2900, not with 3000.
bool inLine(const Box& a, const Box& b) {
    return (a.left == b.left || a.right() == b.right()) && std::abs(a.width - b.width) < 2 * std::min(a.width, b.width);
}

/** Finds the column titles: the last line of the band above the detail that has most texts in line with it. */
std::vector<Spot> titlesOf(const Format& format) {
    const std::vector<Spot> texts = lineOf(format, detailOf(format), true);
    std::vector<Spot> best;
    std::ptrdiff_t most = 1;
    for (int band = 0; band < detailOf(format); ++band) {
        const std::vector<Spot> line = lineOf(format, band, false);
        const auto over = [&](const Spot& title) {
            return std::ranges::any_of(texts, [&](const Spot& text) {
                return inLine(objectOf(format, title).box, objectOf(format, text).box);
            });
        };
        // On a tie the later band wins, being nearer to the detail. Since `most` starts at 1, a
        // line without any match is never taken.
        if (const auto count = std::ranges::count_if(line, over); count >= most) {
            most = count;
            best = line;
        }
    }
    return best;
}

/** Places the columns side by side from `left` on, with these gaps between them. */
void pack(Format& format, std::vector<Column>& columns, int left, const std::vector<int>& gaps) {
    for (std::size_t i = 0; i < columns.size(); ++i) {
        columns[i].left = left;
        // The column that makeRoom inserts has no text yet and only takes up space.
        if (columns[i].text.band >= 0) place(format, columns[i]);
        if (i < gaps.size()) left += columns[i].width + gaps[i];
    }
}

std::vector<int> gapsOf(const std::vector<Column>& columns) {
    std::vector<int> gaps;
    for (std::size_t i = 1; i < columns.size(); ++i) gaps.push_back(columns[i].left - columns[i - 1].right());
    return gaps;
}

int overlap(const Column& column, const Box& box) {
    return std::min(column.right(), box.right()) - std::max(column.left, box.left);
}
int middle(const Column& column) { return column.left + column.width / 2; }

/**
 * Collects the detail texts that begin under a column or are indented there, such as serials and a kit's components.
 */
void gatherUnder(const Format& format, const std::vector<Spot>& first, Column& column) {
    for (const Spot& spot : spotsOf(format)) {
        const Object& other = objectOf(format, spot);
        if (bandOf(format, spot.band).kind != "detail" || other.kind != "text" || std::ranges::count(first, spot))
            continue;
        Box box = other.box;
        // The left is kept relative to the column, so that place can restore the indent wherever
        // the column goes.
        box.left -= column.left;
        if (box.left >= 0 && box.left < std::min(deepestIndent, column.width)) column.under.emplace_back(spot, box);
    }
}

}  // namespace

std::vector<Column> columnsOf(const Format& format) {
    const std::vector<Spot> titles = titlesOf(format), texts = lineOf(format, detailOf(format), true);
    std::vector<Column> columns;
    for (const Spot& text : texts) {
        const Box& own = objectOf(format, text).box;
        Column& column = columns.emplace_back(Column{text, {}, own.left, own.width});
        for (const Spot& spot : spotsOf(format)) {
            const Object& other = objectOf(format, spot);
            // A sum counts only in a later band and with exactly the width and right edge of the
            // detail text.
            const bool sum = spot.band > text.band && other.text.find("SUM(") != std::string::npos &&
                             other.box.right() == own.right() && other.box.width == own.width;
            if (sum || (std::ranges::count(titles, spot) && inLine(own, other.box))) column.with.push_back(spot);
        }
        if (!column.with.empty()) gatherUnder(format, texts, column);  // on a label or a cheque each stands alone
    }
    std::ranges::stable_sort(columns, {}, &Column::left);
    return columns;
}

Spot someTitle(const Format& format) {
    const std::vector<Spot> titles = titlesOf(format);
    return titles.empty() ? Spot() : titles.front();
}

void place(Format& format, const Column& column) {
    std::vector<Spot> all = column.with;
    all.push_back(column.text);
    for (const Spot& spot : all)
        objectOf(format, spot).box.left = column.left, objectOf(format, spot).box.width = column.width;
    const Sheet sheet = sheetOf(format);
    for (const auto& [spot, from] : column.under) {
        Box& box = objectOf(format, spot).box;
        box.left = column.left + from.left;
        // The width is cut at the right margin but never exceeds the collected one, so a text that
        // was cut regains its width when the same columns are placed further left.
        box.width = std::clamp(sheet.width - sheet.left - sheet.right - box.left, 0, from.width);
    }
}

void moveEdge(Format& format, std::vector<Column> columns, std::size_t column, int by) {
    // What one column gains its neighbour loses, so the columns after it stay put. With widths 800
    // and 600, `by` is held between -300 and 100. A column already below the minimum isn't
    // narrowed further, and the last column has no limit to the right.
    Column* const next = column + 1 < columns.size() ? &columns[column + 1] : nullptr;
    if (next) by = std::min(by, std::max(0, next->width - narrowest));
    by = std::max(by, std::min(0, narrowest - columns[column].width));
    columns[column].width += by;
    place(format, columns[column]);
    if (!next) return;
    next->left += by;
    next->width -= by;
    place(format, *next);
}

void settle(Format& format, std::vector<Column> columns, std::size_t moved) {
    const Column own = columns[moved];
    const Box now = objectOf(format, own.text).box;
    // Overlap is weighed as a percentage of the narrower box, so a narrow column can win over a
    // wide one. The column's own entry counts 0 and wins if no other is touched.
    const auto covered = std::ranges::max_element(columns, {}, [&](const Column& other) {
        return other.text == own.text ? 0 : overlap(other, now) * 100 / std::max(1, std::min(other.width, now.width));
    });
    if (covered->text == own.text || overlap(*covered, now) * 2 < std::min(covered->width, now.width)) return;
    // Gaps belong to positions, not to columns, so they are taken before the order changes.
    const std::vector<int> gaps = gapsOf(columns);
    const int left = columns.front().left;
    // The index is taken before the erasure, which invalidates `covered`. Moving A onto C in A B C
    // therefore gives B C A, and C onto A gives C A B.
    const auto to = covered - columns.begin();
    columns.erase(columns.begin() + static_cast<std::ptrdiff_t>(moved));
    columns.insert(columns.begin() + to, own);
    pack(format, columns, left, gaps);
}

Box makeRoom(Format& format, Box wanted) {
    std::vector<Column> columns = columnsOf(format);
    // This also returns when there are no columns, which the calls below rely on.
    if (std::ranges::none_of(columns, [&](const Column& column) { return overlap(column, wanted) > 0; })) return wanted;
    Column& widest = *std::ranges::max_element(columns, {}, &Column::width);
    // At most two fifths of the widest column, rounded down to 50: from 3130 the new one gets
    // 1250, and the widest keeps 1680 after the gap of 200. The table's total width is unchanged.
    wanted.width = std::min(wanted.width, widest.width * 2 / 5 / 50 * 50);
    std::vector<int> gaps = gapsOf(columns);
    const int left = columns.front().left;
    const auto at = std::ranges::count_if(columns, [&](const Column& column) { return middle(column) < wanted.left; });
    widest.width -= wanted.width + gap;
    columns.insert(columns.begin() + at, Column{{}, {}, 0, wanted.width});
    // The new gap goes before the new column, or after it when it comes first.
    gaps.insert(gaps.begin() + std::max<std::ptrdiff_t>(0, at - 1), gap);
    pack(format, columns, left, gaps);
    wanted.left = columns[static_cast<std::size_t>(at)].left;
    return wanted;
}

}  // namespace print
