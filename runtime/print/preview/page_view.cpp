/*
 * Lays out, paints and moves through a report's pages, with a strip of small pages at the left.
 * place() turns page sizes in millimetres into pixel positions, `tops_`; painting, search and
 * mouse all work from these through leaf(). Changes of position end in scroll(), which keeps them
 * within bounds and makes the strip follow. The page list may still grow while it is shown, so
 * place() runs again when the number of pages, the room or the zoom changes. A report in columns
 * is treated as one long page.
 */
#include "runtime/print/preview/page_view.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <QImage>
#include <QPainter>

#include "runtime/print/preview/paint.h"
#include "runtime/windows/look.h"

namespace print {
namespace {

namespace look = ui::look;

// Pixels: `side` is the width of the strip of small pages, `smallGap` leaves room for the number
// under each, and `step` is one notch of the wheel or one arrow key.
constexpr int side = 116, smallWidth = 88, gap = 16, barWidth = 12, smallGap = 28, step = 90;
// Scales are pixels per millimetre.
constexpr double leastScale = 0.8, mostScale = 24, widestFit = 5.6;
constexpr double cellWidth = 2.1, cellHeight = 4.2;  // of text pages, millimetres
constexpr QColor found = look::rgb(0xFDEBB5), present = look::rgb(0xFBBF3C), presentEdge = look::rgb(0xB97F0A);

/** With thousands of pages the product does not fit an int. */
int scaled(int value, int times, int over) { return static_cast<int>(std::int64_t{value} * times / std::max(1, over)); }

}  // namespace

int PageView::count() const {
    return asText() ? std::min<int>(1, int(pages_->size())) : static_cast<int>(pages_->size());
}

const QStringList& PageView::lines() const {
    if (lines_.isEmpty() || !pages_->complete()) lines_ = QString::fromStdString(plainText(*pages_)).split('\n');
    return lines_;
}

QSizeF PageView::size(int page) const {
    // Three empty cells stand on each side of the text, and three lines in all above and below it.
    // With 80 columns the page is 86 * 2.1 = 180.6 mm wide.
    if (asText()) { return {(pages_->columns + 6) * cellWidth, (double(lines().size()) + 3) * cellHeight}; }
    const Page& leaf = (*pages_)[static_cast<std::size_t>(page)];
    return {leaf.width / 100.0, leaf.height / 100.0};
}

/** Works out where the pages stand at the present zoom. */
void PageView::place() {
    const int pages = count();
    if (!pages || room_.isEmpty()) return;
    // `tops_` has one entry more than there are pages. If the count still fits, nothing has
    // changed and this costs nothing, so callers may call place() freely.
    if (placed_ && static_cast<int>(tops_.size()) == pages + 1) return;
    // After a change of room or zoom the view returns to the same page and the same millimetre
    // within it. When pages were only added, `placed_` is still true and `top_` is left alone,
    // since the earlier pages keep their places.
    const int page = placed_ ? 0 : current();
    const double within = placed_ || tops_.empty() ? 0 : (top_ - tops_[static_cast<std::size_t>(page)]) / scale_;
    const QSizeF first = size(0);
    // In a room 1000 pixels wide, 1000 - 116 - 12 - 32 = 840 remain for paper. A page of 210 mm
    // then fits at a scale of 4.
    const int wide = room_.width() - side - barWidth - 2 * gap;
    if (fit_ == width) scale_ = std::min(wide / first.width(), widestFit);
    if (usual_) scale_ = std::min(wide / first.width(), usual_);
    if (fit_ == PageView::page) scale_ = std::min(wide / first.width(), (room_.height() - 2 * gap) / first.height());
    const bool moved = !placed_ && !tops_.empty();
    // Each entry is the top of a page and the last one the end of them all. At a scale of 4, pages
    // 297 mm high take 1188 pixels and give 16, 1220, 2424 and so on.
    tops_.assign(1, gap);
    for (int i = 0; i < pages; ++i)
        tops_.push_back(tops_.back() + static_cast<int>(std::lround(size(i).height() * scale_)) + gap);
    if (moved) top_ = tops_[static_cast<std::size_t>(page)] + static_cast<int>(within * scale_);
    placed_ = true;
    scroll(0);
}

/** A report that still runs adds pages at any moment. Only those that place() has seen have a position. */
int PageView::placedPages() const { return std::max(0, static_cast<int>(tops_.size()) - 1); }

QRect PageView::leaf(int page) const {
    const QSizeF size = this->size(page) * scale_;
    const int wide = room_.width() - side - barWidth;
    const int width = static_cast<int>(std::lround(size.width()));
    // Centres the page in the room between strip and bar. A page that is too wide begins at `gap`
    // and is moved by `left_`. The page must have been placed before, as its top is read from
    // `tops_`.
    const int x = side + std::max(gap, (wide - width) / 2) - left_;
    return {x, tops_[static_cast<std::size_t>(page)] - top_, width, static_cast<int>(std::lround(size.height()))};
}

int PageView::smallHeight() const {
    // The first page sets the height for all small ones, so the place of each follows from its
    // number alone. 210 by 297 mm gives 88 * 297 / 210 = 124 pixels. The limits hold for strips
    // and for long text pages.
    const QSizeF first = size(0);
    return std::clamp(static_cast<int>(smallWidth * first.height() / first.width()), 30, 180);
}

QRect PageView::small(int page) const {
    return {(side - barWidth - smallWidth) / 2 + 2, 10 + page * (smallHeight() + smallGap) - smallTop_, smallWidth,
            smallHeight()};
}

int PageView::current() const {
    // The current page is the one a third of the way down the room, not the one at its top edge.
    // upper_bound finds the first page that begins below that point, and the one before it is
    // meant. The clamp covers an empty list and the end entry.
    const int middle = top_ + room_.height() / 3;
    const auto next = std::upper_bound(tops_.begin(), tops_.end(), middle);
    return std::clamp(static_cast<int>(next - tops_.begin()) - 1, 0, std::max(0, count() - 1));
}

void PageView::go(int page) {
    // Pages may have been added since the last painting, so they are placed before the number is
    // limited to those that have a position.
    place();
    if (tops_.empty()) return;
    top_ = tops_[static_cast<std::size_t>(std::clamp(page, 0, placedPages() - 1))] - gap;
    scroll(0);
}

void PageView::scroll(int by) {
    if (tops_.empty()) return;
    // The end entry of `tops_` limits the way down; pages shorter than the room stay at 0. Methods
    // that set `top_` or `left_` themselves call scroll(0) for these limits.
    top_ = std::clamp(top_ + by, 0, std::max(0, tops_.back() - room_.height()));
    const QRect shown = small(current());  // the small page follows
    if (shown.top() < 10) smallTop_ += shown.top() - 10;
    if (shown.bottom() + smallGap > room_.height()) smallTop_ += shown.bottom() + smallGap - room_.height();
    left_ = std::clamp(left_, 0, hiddenWidth());
}

int PageView::hiddenWidth() const {
    // Measured by the first page, so wider pages further on do not add to the way sideways.
    const int over = static_cast<int>(size(0).width() * scale_) + 2 * gap - (room_.width() - side - barWidth);
    return std::max(0, over);
}

void PageView::scrollSideways(int by) {
    left_ += by;
    scroll(0);
}

void PageView::begin(int percent) {
    // Real size at 96 dots per inch, about 3.78 pixels per millimetre; 150 percent gives 5.67.
    // place() lowers the result when the first page would be wider than the room.
    constexpr double realSize = 96 / 25.4;
    fit(free);
    usual_ = std::clamp(realSize * percent / 100, leastScale, mostScale);
}

void PageView::zoom(double factor) {
    const double before = scale_;
    fit(free);
    place();
    scale_ = std::clamp(before * factor, leastScale, mostScale);
    // Keeps the middle of the room where it is. With `top_` 1000, a height of 800 and a scale of 4
    // the middle lies at 350; at a scale of 5 it is at 1750, so `top_` becomes 1350.
    const double where = (top_ + room_.height() / 2.0) / before;
    // Without old positions place() does not restore the view by page, which is set from `where`
    // below.
    tops_.clear();
    placed_ = false;
    place();
    top_ = static_cast<int>(where * scale_) - room_.height() / 2;
    scroll(0);
}

void PageView::search(const std::string& text) {
    place();
    // The same text again goes on to the next hit. If it had none the pages are searched anew, as
    // a running report may have brought some.
    if (text != sought_ || hits_.empty()) {
        hits_ = text.empty() ? std::vector<Hit>() : pages_->find(text);
        hit_ = -1;
        for (int i = 0; i < hits(); ++i)  // from the page in view on
            if (static_cast<int>(hits_[static_cast<std::size_t>(i)].page) >= current()) {
                // One less than the hit that is wanted, since the step below adds one. With no hit
                // from here on, `hit_` stays -1 and the first of the report is taken. After the
                // last hit it also begins again.
                hit_ = i - 1;
                break;
            }
    }
    sought_ = text;
    if (hits_.empty()) return;
    hit_ = (hit_ + 1) % hits();
    reveal(hits_[static_cast<std::size_t>(hit_)]);
}

void PageView::reveal(const Hit& hit) {
    if (hit.page + 1 >= tops_.size()) return;  // typed ahead: nothing is on the screen yet
    const QRect paper = leaf(static_cast<int>(hit.page));
    // Boxes are in hundredths of a millimetre, the scale in pixels per millimetre. The view moves
    // only if the hit is near an edge or outside, and then brings it to a third of the height.
    const int y = paper.top() + static_cast<int>(hit.box.top * scale_ / 100);
    if (y < 40 || y > room_.height() - 60) scroll(y - room_.height() / 3);
    const int x = paper.left() + static_cast<int>(hit.box.left * scale_ / 100);
    if (x < side || x > room_.width() - 90) scrollSideways(x - (side + room_.width()) / 2);
}

// ---- painting

PageView::Bar PageView::bar(const QRect& area, int all, int at) const {
    // `most` is how far the content can move. At 0 there is no handle, and callers take `most` as
    // the sign that a bar exists.
    Bar bar{{area.right() + 1 - barWidth, area.top(), barWidth, area.height()}, {}, std::max(0, all - area.height())};
    if (!bar.most) return bar;
    // The handle takes the share of the track that is in view, but at least 36 pixels to be
    // caught. For 800 of 3200 it is 200 long; halfway, at 1200 of 2400, it stands at 2 + 596 / 2 =
    // 300.
    const int length = std::max(36, area.height() * area.height() / all);
    bar.handle = {bar.track.left() + 3,
                  area.top() + 2 + scaled(area.height() - length - 4, std::min(at, bar.most), bar.most), 6, length};
    return bar;
}

void PageView::paint(QPainter& p, int width, int height) {
    // A new size makes the layout invalid; place() then fits the scale again and keeps the place
    // that was being read.
    if (room_ != QSize(width, height)) placed_ = false;
    room_ = {width, height};
    look::box(p, {0, 0, width, height}, look::desktop, {}, look::cardRadius);
    if (!count()) return;
    place();
    p.save();
    p.setClipRect(0, 0, side, height);
    // Begins at the first small page in view, found by division, so thousands of pages cost no
    // more than a few.
    for (int i = std::max(0, smallTop_ / (smallHeight() + smallGap)); i < count() && small(i).top() < height; ++i)
        paintSmall(p, i);
    p.setClipRect(side, 0, width - side, height);
    for (int i = 0; i < placedPages(); ++i)
        if (const QRect paper = leaf(i); paper.bottom() >= 0 && paper.top() < height) paintLeaf(p, i);
    p.restore();
    const int smalls = 10 + count() * (smallHeight() + smallGap);
    for (const Bar& bar : {this->bar({side, 0, width - side, height}, tops_.back(), top_),
                           this->bar({0, 0, side, height}, smalls, smallTop_)})
        if (bar.most) look::box(p, bar.handle, look::edge, {}, 3);
}

void PageView::paintLeaf(QPainter& p, int page) {
    const QRect paper = leaf(page);
    p.fillRect(paper.adjusted(-1, -1, 2, 3), QColor(27, 37, 52, 26));
    p.fillRect(paper, look::paper);
    if (asText()) return paintText(p, paper);
    // Hits are painted before the page's content, so that the words stay readable on top of the
    // colour.
    for (int i = 0; i < hits(); ++i) {
        const Hit& hit = hits_[static_cast<std::size_t>(i)];
        if (static_cast<int>(hit.page) != page) continue;
        const QRectF place(paper.left() + hit.box.left * scale_ / 100, paper.top() + hit.box.top * scale_ / 100,
                           hit.box.width * scale_ / 100, hit.box.height * scale_ / 100);
        look::box(p, place.toRect().adjusted(-2, -1, 2, 1), i == hit_ ? present : found,
                  i == hit_ ? presentEdge : QColor(), 3);
    }
    p.save();
    p.setRenderHint(QPainter::Antialiasing);
    p.translate(paper.topLeft());
    print::paint(p, *pages_, static_cast<std::size_t>(page), scale_);
    p.restore();
}

/** Paints a page character by character in its cells, as a text printer does. */
void PageView::paintText(QPainter& p, const QRect& paper) const {
    const double wide = cellWidth * scale_, high = cellHeight * scale_;
    p.setFont(look::font(std::max(4, static_cast<int>(wide * 1.6))));
    p.setPen(look::ink);
    for (int line = 0; line < lines().size(); ++line) {
        const double top = paper.top() + (line + 2) * high;
        if (top + high < 0 || top > room_.height()) continue;
        // Each character gets a cell of its own, so columns stay aligned whatever the widths of
        // the font's letters. The offsets of 3 cells and 2 lines are the margins counted in
        // size().
        for (int column = 0; column < lines()[line].size(); ++column)
            p.drawText(QRectF(paper.left() + (column + 3) * wide, top, wide, high), Qt::AlignCenter | Qt::TextDontClip,
                       lines()[line][column]);
    }
}

void PageView::paintSmall(QPainter& p, int page) {
    const QRect place = small(page);
    const bool now = page == current();
    look::box(p, place.adjusted(-2, -2, 2, 2), look::paper, now ? look::accent : look::line, 4, now ? 2 : 1);
    if (!asText()) {
        QPixmap& picture = small_[page];
        if (picture.isNull()) {
            // Emptying the map ends the life of `picture`, so the entry is fetched again below and
            // `picture` is not used any more.
            if (small_.size() > 400) small_.clear();
            const double ratio = p.device()->devicePixelRatio();
            // Painted at twice the size and then reduced, which keeps small print smooth. For 210
            // mm and a ratio of 1 this is about 21 dots per inch: 176 pixels, brought down to 88.
            const QImage large =
                image(*pages_, static_cast<std::size_t>(page), 25.4 * smallWidth * 2 * ratio / size(page).width());
            QPixmap& fresh = small_[page];
            fresh =
                QPixmap::fromImage(large.scaled(place.size() * ratio, Qt::KeepAspectRatio, Qt::SmoothTransformation));
            fresh.setDevicePixelRatio(ratio);
        }
        p.drawPixmap(place.topLeft(), small_[page]);
    }
    look::text(p, {place.left(), place.bottom() + 4, place.width(), 18}, QString::number(page + 1),
               now ? look::accent : look::caption, look::font(12, now ? look::semibold : look::regular),
               Qt::AlignHCenter);
}

// ---- keys and mouse

int PageView::objectAt(int x, int y) const {
    for (int i = 0; i < placedPages() && !asText(); ++i) {
        const QRect paper = leaf(i);
        if (!paper.contains(x, y)) continue;
        const int left = static_cast<int>((x - paper.left()) * 100 / scale_);
        const int top = static_cast<int>((y - paper.top()) * 100 / scale_);
        const Page& page = (*pages_)[static_cast<std::size_t>(i)];
        // Goes backwards because items painted later lie on top. For text, `y` is the foot of the
        // letters: a size of 900 reaches 315 hundredths of a millimetre above it. One more
        // millimetre below counts too, so that thin lines can be hit.
        for (auto item = page.items.rbegin(); item != page.items.rend(); ++item) {
            const bool letters = item->kind == Item::text;
            const int high = letters ? item->size * 35 / 100 : item->height;
            const int above = letters ? item->y - high : item->y;
            const int from = letters ? pages_->words(page, *item).x : item->x;
            if (left >= from && left < from + item->width && top >= above && top <= above + high + 100)
                return item->object;
        }
    }
    return 0;
}

bool PageView::mouse(const ui::Mouse& m) {
    if (!count() || tops_.empty()) return false;
    // Both bars are worked out for each event, from the same values as in paint(), so the mouse
    // meets the handles where they were drawn.
    const Bar large = bar({side, 0, room_.width() - side, room_.height()}, tops_.back(), top_);
    const Bar smalls = bar({0, 0, side, room_.height()}, 10 + count() * (smallHeight() + smallGap), smallTop_);
    switch (m.kind) {
        case ui::Mouse::wheel:
            if (m.modifiers & ui::key::Ctrl)
                zoom(m.notches > 0 ? 1.15 : 1 / 1.15);
            else if (m.x < side)
                smallTop_ = std::clamp(smallTop_ - m.notches * step, 0, smalls.most);
            else if (m.modifiers & ui::key::Shift)
                scrollSideways(-m.notches * step);
            else
                scroll(-m.notches * step);
            return true;
        case ui::Mouse::press:
            if (m.button != 1) return false;
            grab_ = {m.x, m.y};
            // In the strip only its bar can be dragged. In the main area any point starts a drag,
            // bar or paper, if a part of the pages is hidden.
            dragged_ = smalls.most && smalls.track.contains(m.x, m.y) ? PageView::smalls
                       : (large.most || hiddenWidth()) && m.x >= side ? pages
                                                                      : none;
            if (dragged_ == none && m.x < side)
                for (int i = 0; i < count(); ++i)
                    if (small(i).contains(m.x, m.y)) {
                        go(i);
                        break;
                    }
            // Told at the press, also when a drag begins with it. An object of 0 means that
            // nothing printed was met.
            if (m.x >= side && chose)
                if (const int object = objectAt(m.x, m.y)) chose(object);
            return true;
        case ui::Mouse::move: {
            if (dragged_ == none || !(m.button & 1)) return false;
            const int by = m.y - grab_.y(), sideways = m.x - grab_.x();
            // Moved along with each event, so `by` and `sideways` are the way since the last one,
            // not since the press.
            grab_ = {m.x, m.y};
            if (dragged_ == PageView::smalls)
                smallTop_ = std::clamp(smallTop_ + scaled(by, smalls.most, room_.height() - smalls.handle.height()), 0,
                                       smalls.most);
            else if (large.most && m.x >= large.track.left())
                scroll(scaled(by, large.most, room_.height() - large.handle.height()));
            else {  // the paper follows the hand
                scroll(-by);
                scrollSideways(-sideways);
            }
            return true;
        }
        default:
            dragged_ = none;
            return false;
    }
}

bool PageView::key(int key, const std::string&) {
    switch (key) {
        case ui::key::PageDown:
            // go() limits the number, so the first and last page need no test here.
            go(current() + 1);
            break;
        case ui::key::PageUp:
            go(current() - 1);
            break;
        case ui::key::Home:
            go(0);
            break;
        case ui::key::End:
            go(count() - 1);
            break;
        case ui::key::Down:
            scroll(step);
            break;
        case ui::key::Up:
            scroll(-step);
            break;
        case ui::key::Right:
            scrollSideways(step);
            break;
        case ui::key::Left:
            scrollSideways(-step);
            break;
        case ui::key::Plus:
            zoom(1.2);
            break;
        case ui::key::Minus:
            zoom(1 / 1.2);
            break;
        default:
            // An unknown key is left to the caller.
            return false;
    }
    return true;
}

}  // namespace print
