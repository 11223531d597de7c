/*
 * Sets the rows of a report onto pages. Pass::run feeds rows to Inside::row, which compares group
 * keys with the row before, closes and opens groups and prints the details. Bands go through
 * print, which lays a band first and checks afterwards whether it passed the bottom. If it did,
 * overflow picks a mark to break at or has the band cut, and turn carries what stands after the
 * break to a fresh page. The items, the height y, the marks and the totals are shared by these
 * steps and have to stay in step with each other.
 */
#include "runtime/print/pass.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "runtime/print/font.h"
#include "runtime/values/sortkey.h"

namespace print {
namespace {

/** The values of a row in one piece of memory. */
struct Snapshot {
    std::vector<qv::Cell> cells;
    std::string texts;

    // Cells are fetched first and their texts copied second, so the source's texts must stay valid
    // until both loops are done. Afterwards the texts belong to the snapshot, and the row before
    // stays readable when the source moves on.
    void take(const RowSource& rows) {
        std::size_t size = 0;
        for (std::size_t i = 0; i < cells.size(); ++i) {
            cells[i] = rows.cell(static_cast<int>(i));
            if (cells[i].isText) size += cells[i].size;
        }
        texts.clear();
        // Reserving the whole length keeps the buffer from moving during the appends; otherwise
        // pointers already stored in cells would dangle.
        texts.reserve(size);
        for (qv::Cell& cell : cells) {
            if (!cell.isText) continue;
            const char* const place = texts.data() + texts.size();
            texts += cell.text();
            cell.data = place;
        }
    }
};

/** What expressions read while a band is printed. */
struct Here final : qv::Source {
    const Snapshot* row = nullptr;
    const Totals* totals = nullptr;
    std::vector<qv::Variable> live;  // by place; empty = of the row

    qv::Cell at(int place) const override {
        // Places from Names::totals upwards are totals. Lower ones index live and the cells alike,
        // as both have one entry per used name.
        if (place >= qv::Names::totals) return totals->read(place - qv::Names::totals);
        const auto index = static_cast<std::size_t>(place);
        return live[index] ? qv::Cell(live[index]) : row->cells[index];
    }
};

/** A position on the page. What was printed after it can be moved to the next page. */
struct Mark {
    std::size_t items = 0;
    int x = 0, y = 0;
};

// The bottom of a sheet without height. A quarter of the range leaves headroom for adding band
// heights without overflow.
constexpr int endless = std::numeric_limits<int>::max() / 4;
/** The paper that rows need on a sheet of this height: a centimetre, or half of a small label. */
constexpr int leastRoom(int height) { return std::clamp(height / 2, 300, 1000); }

[[noreturn]] void refuseFullSheet() {
    throw Trouble("Los márgenes y las franjas que se repiten llenan la hoja: use un papel mayor, o redúzcalos.");
}

}  // namespace

// The constructor of Inside finds these four again by address, so the names must come from the
// same Progress that is given to Pass.
void Progress::tell(qv::Names& names) {
    names.add("PAGE", page).add("ROW", row).add("AGAIN", again).add("PAGES", pages);
}

struct Pass::Inside {
    Inside(const Plan& told, const qv::Names& names, Progress& shown, Layout& layout_, Pages& made)
        : plan(told), progress(shown), layout(layout_), pages(made), sheet(layout_.sheet()), totals(told.totals) {
        for (const qv::Variable& variable : names.used()) {
            // The counters change while a row is being printed, so they are read live. Other names
            // get an empty Variable, which sends at() to the snapshot.
            const void* const own[] = {&shown.page, &shown.row, &shown.again, &shown.pages};
            here.live.push_back(std::ranges::find(own, variable.data) != std::end(own) ? variable : qv::Variable());
        }
        for (Snapshot& snapshot : kept) snapshot.cells.resize(names.used().size());
        // This points into the object itself, so an Inside must not be copied or moved; Pass keeps
        // it behind a pointer.
        here.totals = &totals;
        begun.resize(plan.groups.size());
        keys.resize(plan.groups.size());
    }

    const Plan& plan;
    Progress& progress;
    Layout& layout;
    Pages& pages;
    const Sheet sheet;
    Totals totals;
    Here here;
    Snapshot kept[2];  // the present row and the one before
    int now = 0;

    Page page;
    int y = 0, top = 0, bottom = 0;  // where the next band goes, and where rows may stand
    int titleHeight = 0;             // of the report's header, which takes room on the first page only
    Mark rowMark, groupMark;
    int together = -1;                  // the group that groupMark belongs to
    std::vector<std::ptrdiff_t> begun;  // by group: the first item of its heading here, -1 = on an earlier page
    std::size_t open = 0;               // groups with rows
    // By group: the key of the row last compared, renewed by changed().
    std::vector<qv::Value> keys;
    std::size_t document = 0;
    bool newDocument = false;
    int column = 0, lineTop = 0, lineEnd = 0;  // labels side by side
    struct {
        std::size_t first = 0;
        int gap = 0;  // free paper above
        bool any = false;
    } lowered;  // bands at the foot of the sheet

    const Snapshot& before() const { return kept[1 - now]; }
    // With a width of 21000, margins of 1000, three columns and a gap of 500, room is 18000, and
    // column 2 starts at 1000 + 2 * 6500 = 14000.
    int columnX(int number) const {
        const int room = sheet.width - sheet.left - sheet.right - (sheet.columns - 1) * sheet.gap;
        return sheet.left + number * (room / sheet.columns + sheet.gap);
    }
    Mark mark() const { return {page.items.size(), columnX(column), y}; }

    // ---- pages

    int heightOf(BandKind kind) const {
        int height = 0;
        plan.each(kind, -1, [&](const Strip& strip) { height += layout.heightOf(strip); });
        return height;
    }

    bool shown(const Strip& strip) const { return strip.when.empty() || strip.when.holds(here); }

    // Lays bands without looking at the bottom. turn() relies on this: through print() a repeated
    // band could start another turn in the middle of the first.
    void simply(BandKind kind, int group = -1) {
        plan.each(kind, group, [&](const Strip& strip) {
            if (shown(strip)) y += layout.lay(strip, here, page, sheet.left, y);
        });
    }

    void startPage() {
        page = {};
        page.width = sheet.width;
        page.height = sheet.height;
        page.document = document;
        y = sheet.top;
        // The footer's room is taken off beforehand, so rows never need to know about it.
        bottom = sheet.height ? sheet.height - sheet.bottom - heightOf(BandKind::pageFooter) : endless;
        plan.each(BandKind::background, -1, [&](const Strip& strip) {
            if (shown(strip)) layout.lay(strip, here, page, sheet.left, sheet.top);
        });
    }

    void endPage() {
        // On a sheet the footer starts at bottom wherever the rows ended. Without a height it
        // follows the last band, and the page gets its length from there.
        if (sheet.height) y = bottom;
        simply(BandKind::pageFooter);
        if (!sheet.height) page.height = y + sheet.bottom;
    }

    /** Ends the page before the mark and takes the rest to the next one. */
    void turn(const Mark from, Totals::Until until, const Snapshot& footerRow) {
        const Snapshot* const printing = here.row;
        const bool foot = lowered.any && lowered.first >= from.items;  // it goes along, to the foot of the next page
        const std::size_t footFrom = lowered.first - from.items;
        if (foot) {
            // Undo the push to the foot first, so that below measures printed height and not the
            // free paper above these bands.
            for (std::size_t i = lowered.first; i < page.items.size(); ++i) page.items[i].y -= lowered.gap;
            y -= lowered.gap;
        }
        const int below = y - from.y;
        const std::vector<Item> rest(page.items.begin() + static_cast<std::ptrdiff_t>(from.items), page.items.end());
        page.items.resize(from.items);
        totals.until = until;
        here.row = &footerRow;
        // Matters for a sheet without height, where endPage() prints the footer at y.
        y = from.y;
        endPage();
        totals.turnPage(until);

        Page old = std::move(page);
        here.row = printing;
        ++progress.page;
        if (std::exchange(newDocument, false)) {
            progress.page = 1;
            // The old page is not in pages yet. With three pages added, it has index 3 and the new
            // document starts at index 4, which is 3 + 1.
            document = pages.size() + 1;
        }
        startPage();
        simply(BandKind::pageHeader);
        // Must come before begun is converted below, since it compares begun with positions on the
        // old page.
        repeatHeadings(from);
        totals.until = Totals::all;
        // A group is moved as a whole only once; from here on it may break between rows.
        stayTogether(-1);

        top = y;
        titleHeight = 0;
        const std::size_t first = page.items.size();
        // A mark at 25000 and a new y of 3000 move an item from 25400 to 3400. A label from a
        // later column goes to the first one.
        for (const Item& item : rest) take(old, item, sheet.left - from.x, y - from.y);
        const auto moved = static_cast<std::ptrdiff_t>(from.items);
        // With 40 items left behind and 5 already on the new page, a heading that began at item 42
        // now begins at 7, and one at 12 becomes -1.
        for (std::size_t group = 0; group < open; ++group)
            begun[group] = begun[group] < moved ? -1 : begun[group] - moved + static_cast<std::ptrdiff_t>(first);
        rowMark = {rowMark.items >= from.items ? rowMark.items - from.items + first : first, sheet.left,
                   std::max(y, rowMark.y - from.y + y)};
        y += below;
        // The moved label now stands in the first column, and details() goes on counting from
        // there.
        column = 0;
        lineTop = top;
        lineEnd = y;
        lowered = {};
        if (foot) lowered = {first + footFrom, 0, true};
        // Comes last because take() still copies texts and bars out of the old page.
        pages.add(std::move(old));
    }

    void repeatHeadings(const Mark& from) {
        // Lets expressions in a heading tell a repetition from its first printing.
        progress.again = true;
        for (std::size_t group = 0; group < open; ++group)
            if (plan.groups[group].repeat && begun[group] < static_cast<std::ptrdiff_t>(from.items))
                simply(BandKind::groupHeader, static_cast<int>(group));
        progress.again = false;
    }

    /** Moves an item over with what belongs to it. */
    void take(const Page& from, Item item, int right, int down) {
        const auto first = static_cast<std::ptrdiff_t>(item.first);
        if (item.kind == Item::text) {
            item.first = static_cast<std::uint32_t>(page.texts.size());
            page.texts.append(from.texts, static_cast<std::size_t>(first), item.count);
        } else if (item.kind == Item::bars) {
            item.first = static_cast<std::uint32_t>(page.bars.size());
            page.bars.insert(page.bars.end(), from.bars.begin() + first, from.bars.begin() + first + item.count);
        }
        item.x += right;
        item.y += down;
        page.items.push_back(item);
    }

    // A group of -1 ends the keeping together. Otherwise the present position becomes the place
    // where overflow() breaks, so call it before the group's heading is printed.
    void stayTogether(int group) {
        together = group;
        totals.keep(group >= 0);
        groupMark = mark();
    }

    // ---- bands

    void print(const Strip& strip) {
        if (!shown(strip)) return;
        if (strip.kind != BandKind::detail) endLine();
        // The test against top avoids a page with nothing but its header and headings.
        if (strip.newPage && y > top)
            turn(mark(), strip.kind == BandKind::detail ? Totals::row : Totals::all, *here.row);
        const std::size_t first = page.items.size();
        y += layout.lay(strip, here, page, columnX(column), y);
        // The count is kept because a turn changes the indices, while a band that moved whole
        // still has its items at the end.
        const std::size_t count = page.items.size() - first;
        if (y > bottom) raise(y - bottom);
        bool whole = true;
        while (y > bottom && whole) whole = overflow();
        if (strip.bottom && sheet.height && whole) lower(page.items.size() - count);
    }

    /** Bands at the foot of the sheet make room for one more. */
    void raise(int missing) {
        // With a gap of 500 and a new band 200 high, everything from lowered.first on, the new
        // band included, rises by 200 and 300 remain free. If the gap is too small, overflow()
        // takes over.
        if (lowered.gap < missing) return;
        for (std::size_t i = lowered.first; i < page.items.size(); ++i) page.items[i].y -= missing;
        lowered.gap -= missing;
        y = bottom;
    }

    void lower(std::size_t first) {
        const int gap = bottom - y;
        if (gap < 0) return;
        // Bands already at the foot move down together with the new one, which keeps their order.
        if (lowered.any) first = lowered.first;
        for (std::size_t i = first; i < page.items.size(); ++i) page.items[i].y += gap;
        lowered = {first, lowered.gap + gap, true};
        y = bottom;
    }

    /** Handles a full page. Answers whether what did not fit could move on as a whole. */
    bool overflow() {
        const bool printingNow = here.row == &kept[now];
        if (together >= 0 && groupMark.y > top && y - groupMark.y <= bottom - top) {
            turn(groupMark, Totals::group, before());
            return true;
        }
        stayTogether(-1);
        if (rowMark.y > top) {
            // The footer shows the last row that stays. While group footers are printed after a
            // change, here.row is already that row.
            turn(rowMark, Totals::row, printingNow ? before() : *here.row);
            return true;
        }
        return cut();
    }

    /** Cuts a band that is higher than a page between two of its lines. */
    bool cut() {
        // The title's height is added back because the next page will not have it. Without this
        // least room, cutting could go on page after page with little or no progress.
        if (bottom - (top - titleHeight) < leastRoom(sheet.height)) refuseFullSheet();
        int edge = bottom;
        // With bottom at 2000, a text from 1900 to 2100 lifts the edge to 1900. That now hits a
        // neighbour from 1850 to 1950, so another pass lifts it to 1850. The edge only rises and
        // stays below top, so the loop ends.
        for (bool moved = true; moved;) {  // what a cut would hit goes to the next page, and so do its neighbours
            moved = false;
            for (std::size_t i = rowMark.items; i < page.items.size(); ++i) {
                const Item& item = page.items[i];
                const auto [upper, lower] = extent(item);
                if (item.kind == Item::box || upper <= top || upper >= edge || lower <= edge) continue;
                edge = upper;
                moved = true;
            }
        }
        const auto row = page.items.begin() + static_cast<std::ptrdiff_t>(rowMark.items);
        std::vector<Item> all(row, page.items.end()), rest;
        page.items.erase(row, page.items.end());
        for (Item item : all) {
            const auto [upper, lower] = extent(item);
            // A box is split instead of moved: from 1000 with height 1500 and an edge at 1850, 850
            // stays and 650 goes on.
            if (item.kind == Item::box && upper < edge && lower > edge) {
                Item second = item;
                second.y = edge;
                second.height = lower - edge;
                item.height = edge - item.y;
                rest.push_back(second);
            }
            (upper < edge ? page.items : rest).push_back(item);
        }
        // On a page that its title has filled, the row stands below the edge, and moves on as it is.
        const Mark from{page.items.size(), sheet.left, std::max(edge, rowMark.y)};
        page.items.insert(page.items.end(), rest.begin(), rest.end());
        // Only blank space passed the bottom, so it is dropped rather than given a page.
        if (rest.empty()) {
            y = bottom;
            return false;
        }
        turn(from, Totals::all, *here.row);
        // The remainder may be higher than a page again. The answer is false in any case, as the
        // band is no longer whole and must not be lowered.
        return y > bottom ? cut() : false;
    }

    // The y of a text is its baseline, so it reaches up by the ascent and down by the descent;
    // other items start at y.
    static std::pair<int, int> extent(const Item& item) {
        if (item.kind != Item::text) return {item.y, item.y + item.height};
        const Font& font = Font::of(item.face);
        const double unit = onPaper(item.size) / font.em();
        return {item.y - static_cast<int>(font.ascent() * unit), item.y + static_cast<int>(font.descent() * unit)};
    }

    void bands(BandKind kind, int group = -1) {
        plan.each(kind, group, [&](const Strip& strip) { print(strip); });
    }

    // ---- labels

    void endLine() {
        // Goes below the longest label of an unfinished line; without this the next band would
        // print over the labels.
        if (!column) return;
        column = 0;
        y = lineEnd;
    }

    // Labels of one line start at lineTop. If three are 300, 500 and 400 high, the next line
    // starts at lineTop + 500 + rowGap.
    void details() {
        if (sheet.columns == 1) return bands(BandKind::detail);
        if (!column) lineTop = lineEnd = y;
        bands(BandKind::detail);
        lineEnd = std::max(lineEnd, y);
        if (++column == sheet.columns) {
            column = 0;
            y = lineEnd + sheet.rowGap;
        } else {
            y = lineTop;
        }
    }

    // ---- groups and rows

    /** The first group that this row does not share with the one before. */
    std::size_t changed() {
        std::size_t first = plan.groups.size();
        for (std::size_t group = plan.groups.size(); group-- > 0;) {
            qv::Value key = plan.groups[group].key.value(here);
            const bool same = key.isText == keys[group].isText && (key.isText ? qv::sameText(key.text, keys[group].text)
                                                                              : key.number == keys[group].number);
            if (!same) first = group;
            keys[group] = std::move(key);
        }
        return first;
    }

    void endGroups(std::size_t first) {
        while (open > first) {
            const int group = static_cast<int>(open) - 1;
            // The footer comes before endGroup() so that it can still read the group's totals, and
            // open drops last so that a turn during the footer still counts the group.
            bands(BandKind::groupFooter, group);
            totals.endGroup(group);
            if (together == group) stayTogether(-1);
            --open;
        }
    }

    void beginGroups(bool firstRow) {
        for (; open < plan.groups.size();) {
            const int number = static_cast<int>(open);
            const Group& group = plan.groups[open];
            if ((group.newPage || group.document) && !firstRow && y > top) {
                endLine();
                newDocument = group.document;
                turn(mark(), Totals::all, before());
                rowMark = mark();
            }
            // An outer group already being kept together takes precedence over inner ones.
            if (group.together && together < 0) stayTogether(number);
            // Noted before the heading is printed, so a turn can tell whether the heading moves
            // along or has to be repeated.
            begun[open++] = static_cast<std::ptrdiff_t>(page.items.size());
            bands(BandKind::groupHeader, number);
        }
    }

    void row(bool first) {
        kept[now = 1 - now].take(*rows);
        here.row = &kept[now];
        // The keys are compared with the new row in place, but the footers of ended groups read
        // the row before.
        std::size_t change = changed();
        if (first) {
            start();
            // The first row has nothing to be compared with, so its answer from changed() is
            // replaced.
            change = 0;
        } else if (change < open) {
            here.row = &before();
            endGroups(change);
            here.row = &kept[now];
        }
        ++progress.row;
        totals.nextRow();
        if (change < plan.groups.size()) endLine();
        // Set before the headings, so that a heading moves on with its first row instead of
        // staying alone at the foot of a page.
        rowMark = mark();
        beginGroups(first);
        // After the headings and before the details, so the details read totals that include this
        // row.
        totals.add(here);
        details();
    }

    void start() {
        startPage();
        if (sheet.left + sheet.right >= sheet.width || (sheet.height && sheet.top + sheet.bottom >= sheet.height))
            refuseFullSheet();
        simply(BandKind::reportHeader);
        titleHeight = y - sheet.top;
        // If the title leaves no room for the page header, the header is left out on this page.
        if (!titleHeight || y + heightOf(BandKind::pageHeader) <= bottom) simply(BandKind::pageHeader);
        top = lineTop = lineEnd = y;
    }

    RowSource* rows = nullptr;
};

Pass::Pass(const Plan& plan, const qv::Names& names, Progress& progress, Layout& layout, Pages& pages)
    : inside_(std::make_unique<Inside>(plan, names, progress, layout, pages)) {}

Pass::~Pass() = default;

bool Pass::run(RowSource& rows) {
    Inside& in = *inside_;
    in.rows = &rows;
    bool first = true;
    for (; rows.next(); first = false) in.row(first);
    // Pages are started by the first row, so without rows nothing is added and finish() is not
    // called.
    if (first) return false;
    in.endGroups(0);
    in.bands(BandKind::reportFooter);
    // Without a height, endPage() takes the length from y, which may still be at the top of an
    // unfinished line of labels.
    in.endLine();
    in.endPage();
    in.pages.add(std::move(in.page));
    in.pages.finish();
    return true;
}

}  // namespace print
