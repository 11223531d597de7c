/*
 * Draws the draft's data tables as a foldable, searchable list and turns pointer and keyboard
 * input into calls of its hooks. The rows are not stored: `rows` builds them anew for painting,
 * mouse and keys, so a row number counts only for the current search and open tables. Painting
 * also keeps the height for the keys and puts the scroll position back in range. A press grabs a
 * datum, moves report it, and the release drops it.
 */
#include "runtime/print/designer/data_list.h"

#include <algorithm>
#include <QPainter>
#include <span>
#include <utility>

#include "runtime/windows/look.h"

namespace print {
namespace {

namespace look = ui::look;
constexpr int rowHeight = 27, textLeft = 26;

/** The caption comes first and takes two lines if it must. The sample value gets the room that is left; a number is shown
 *  whole or not at all. */
void paintDatum(QPainter& p, const QRect& place, const QString& caption, const QString& value, bool number) {
    constexpr int gap = 8, leastValue = 36;
    // With 200 pixels and a caption of 120, `left` is 80. A text needs 8 + 36 and gets the 72 that
    // start at 128; a number 75 wide needs 83 and is left out.
    const int left = place.width() - look::width(caption, look::font(13));
    if (left >= 0) {
        look::text(p, place, caption, look::ink, look::font(13));
        const int needed = number ? look::width(value, look::font(12)) : leastValue;
        if (left >= gap + needed)
            look::text(p, place.adjusted(place.width() - left + gap, 0, 0, 0), value, look::hint, look::font(12),
                       Qt::AlignRight);
        return;
    }
    const QFont& small = look::font(11);
    qsizetype end = caption.size();
    // Gives up one word after another until the first line fits or no earlier blank is left. `end`
    // then rests on a blank, which the second line skips.
    while (look::width(caption.left(end), small) > place.width() && caption.lastIndexOf(' ', end - 1) > 0)
        end = caption.lastIndexOf(' ', end - 1);
    if (end == caption.size()) return look::text(p, place, caption, look::ink, small);
    look::text(p, place.adjusted(0, 1, 0, -rowHeight / 2), caption.left(end), look::ink, small);
    look::text(p, place.adjusted(0, rowHeight / 2, 0, -1), caption.mid(end + 1), look::ink, small);
}

const char* iconOf(const Datum& datum) {
    if (datum.arguments >= 0) return "square-function";
    if (datum.variable.kind == qv::Kind::date) return "calendar";
    return isAmount(datum) ? "hash" : "type";
}

}  // namespace

DataList::DataList(const Draft& draft) : draft_(draft) {
    // Open tables are remembered by caption, so tables with the same caption open and close
    // together.
    if (!draft.catalogue().empty()) open_.insert(draft.catalogue().front().caption);
}

/** The rows to show. A search opens every table and keeps what matches by caption or by value. */
std::vector<DataList::Row> DataList::rows() const {
    std::vector<Row> rows;
    const std::string wanted = plainName(sought);
    for (const DataTable& table : draft_.catalogue()) {
        if (table.data.empty()) continue;
        const std::size_t head = rows.size();
        rows.push_back({&table, nullptr, {}});
        if (wanted.empty() && !open_.contains(table.caption)) continue;
        // Without a search only the first `listed` entries appear; a search also reaches the rest.
        const std::size_t count = wanted.empty() ? std::min(table.listed, table.data.size()) : table.data.size();
        for (const Datum& datum : std::span(table.data).first(count)) {
            std::string value = draft_.shown(datum);
            if (wanted.empty() || plainName(datum.caption).find(wanted) != std::string::npos ||
                plainName(value).find(wanted) != std::string::npos)
                rows.push_back({&table, &datum, std::move(value)});
        }
        if (!wanted.empty() && rows.size() == head + 1) rows.pop_back();
    }
    return rows;
}

void DataList::paint(QPainter& p, int width, int height) {
    width_ = width;
    height_ = height;
    look::card(p, {0, 0, width, height});
    const std::vector<Row> all = rows();
    // The wheel may go past the end and a search may shorten the list, so the range is restored
    // here. 20 rows take 548 pixels; at a height of 300 the scroll ends at 248.
    scroll_ = std::clamp(scroll_, 0, std::max(0, static_cast<int>(all.size()) * rowHeight + 8 - height));
    p.save();
    p.setClipRect(1, 1, width - 2, height - 2);
    // Starts at the first row in sight: scrolled by 60, row 2 stands at -2 and is partly cut.
    for (int i = scroll_ / rowHeight; i < static_cast<int>(all.size()); ++i) {
        const Row& row = all[static_cast<std::size_t>(i)];
        const QRect place(4, 4 + i * rowHeight - scroll_, width - 8, rowHeight);
        if (place.top() > height) break;
        if (i == row_) look::box(p, place, look::chosen, {}, 4);
        if (!row.datum) {
            const bool open = !sought.empty() || open_.contains(row.table->caption);
            look::icon(p, {place.left() + 2, place.top(), 18, rowHeight}, open ? "chevron-down" : "chevron-right",
                       look::caption, 14);
            const QRect title = place.adjusted(24, 0, -6, 0);
            const QString caption = QString::fromStdString(row.table->caption);
            look::text(p, title, caption, look::ink, look::fitting(caption, title.width(), 13, look::semibold));
            continue;
        }
        look::icon(p, {place.left() + 6, place.top(), 16, rowHeight}, iconOf(*row.datum), look::hint, 13);
        // Dates and times count as numbers here, since a part of one would mislead.
        paintDatum(p, place.adjusted(textLeft, 0, -6, 0), QString::fromStdString(row.datum->caption),
                   QString::fromStdString(row.value), row.datum->variable.kind != qv::Kind::text);
    }
    p.restore();
    // The bar's length is to its track as the height is to the whole: 300 of 548 pixels give 160
    // of 294, but at least 16.
    if (const int whole = static_cast<int>(all.size()) * rowHeight + 8; whole > height)
        look::box(p, {width - 6, 3 + (height - 6) * scroll_ / whole, 4, std::max(16, (height - 6) * height / whole)},
                  look::edge, {}, 2);
}

bool DataList::mouse(const ui::Mouse& m) {
    const std::vector<Row> all = rows();
    // Undoes the placing in `paint`, top margin and scroll included: at y 60, unscrolled, 56 / 27
    // is row 2.
    const int at = m.y >= 4 ? (m.y - 4 + scroll_) / rowHeight : -1;
    const Row* const row = at >= 0 && at < static_cast<int>(all.size()) ? &all[static_cast<std::size_t>(at)] : nullptr;
    switch (m.kind) {
        case ui::Mouse::wheel:
            scroll_ = std::max(0, scroll_ - m.notches * 3 * rowHeight);
            return true;
        case ui::Mouse::press:
            grabbed_ = nullptr;
            if (!row) return false;
            row_ = at;
            if (!row->datum) {
                if (!open_.erase(row->table->caption)) open_.insert(row->table->caption);
                return true;
            }
            // Returns before the grab, so a right click that is answered here does not begin a
            // drag.
            if (m.button == 2 && asked) {
                asked(*row->datum);
                return true;
            }
            grabbed_ = row->datum;
            grabX_ = m.x;
            grabY_ = m.y;
            return true;
        case ui::Mouse::doubleClick:
            if (row && row->datum && chosen) chosen(*row->datum);
            return true;
        case ui::Mouse::move:
            // Below 6 pixels, counted across plus down, a shaky click is no drag.
            if (!grabbed_ || !(m.button & 1) || std::abs(m.x - grabX_) + std::abs(m.y - grabY_) < 6) return false;
            away_ = true;
            dragged(*grabbed_, m.x, m.y);
            return true;
        case ui::Mouse::release:
            // Both marks are cleared before the hook runs, and a click that was no drag drops
            // nothing.
            if (const Datum* const datum = std::exchange(grabbed_, nullptr); datum && std::exchange(away_, false))
                dropped(*datum, m.x, m.y);
            return true;
    }
    return false;
}

bool DataList::key(int key, const std::string&) {
    const std::vector<Row> all = rows();
    const int last = static_cast<int>(all.size()) - 1;
    // Keeps one row of the old page in sight: 300 pixels hold 11 rows and move by 10.
    const int page = std::max(1, height_ / rowHeight - 1);
    switch (key) {
        case ui::key::Down:
            row_ = std::min(row_ + 1, last);
            break;
        case ui::key::Up:
            row_ = std::max(row_ - 1, 0);
            break;
        case ui::key::PageDown:
            row_ = std::min(row_ + page, last);
            break;
        case ui::key::PageUp:
            row_ = std::max(row_ - page, 0);
            break;
        case ui::key::Enter:
            if (row_ < 0 || row_ > last) return false;
            if (const Row& row = all[static_cast<std::size_t>(row_)]; row.datum)
                chosen(*row.datum);
            else if (!open_.erase(row.table->caption))
                open_.insert(row.table->caption);
            return true;
        default:
            return false;
    }
    if (row_ * rowHeight < scroll_) scroll_ = row_ * rowHeight;
    // Scrolls just far enough to show the whole row: row 15 at a height of 300 gives 16 * 27 + 8 -
    // 300 = 140.
    if ((row_ + 1) * rowHeight + 8 > scroll_ + height_) scroll_ = (row_ + 1) * rowHeight + 8 - height_;
    return true;
}

}  // namespace print
