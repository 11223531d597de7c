/*
 * Turns mouse and keys into edits of a draft's format, and paints its page with bands, selection,
 * guides and ruler. Conversions between screen and paper rest on scale_, left_ and top_, which
 * measure() derives from the room, the zoom and the scrolling. A press chooses an act and records
 * the starting state; each move computes the change from that state, and the release settles where
 * the object belongs. While a text field is open it gets the keys first, and a press or a drop
 * ends the writing before it does anything else.
 */
#include "runtime/print/designer/canvas.h"

#include <algorithm>
#include <cmath>
#include <QCoreApplication>
#include <QKeyEvent>
#include <QPainter>
#include <utility>

#include "runtime/print/designer/edit_commands.h"
#include "runtime/print/preview/paint.h"
#include "runtime/windows/look.h"

namespace print {
namespace {

namespace look = ui::look;

// These are pixels on the screen: tabs is the width kept free at the left, ruler and hints are the
// heights of the strips at the top and bottom.
constexpr int hints = 26, tabs = 96, ruler = 24, margin = 14, handle = 7, near = 6, lineHeight = 18;
constexpr int half = 50;  // steps without a guide: half a millimetre
constexpr QColor guide = look::rgb(0xE0569B), faulty = look::danger;

QColor colorOf(const Band& band) {
    if (band.kind == "detail") return look::rgb(0x4C9F7A);
    if (band.kind.starts_with("group")) return look::rgb(0xC98A2B);
    if (band.kind.starts_with("report")) return look::rgb(0x8E74C9);
    return look::rgb(0x5A94CF);
}

}  // namespace

// ---- where things are

QPoint DesignCanvas::onPaper(int x, int y) const {
    // Paper is measured in hundredths of a millimetre and scale_ is pixels per millimetre: at a
    // scale of 4, a point 40 pixels right of left_ lies at 1000, or 10 mm.
    return {static_cast<int>((x - left_) * 100 / scale_), static_cast<int>((y - top_) * 100 / scale_)};
}

// Callers that need only a point pass a box without size and use its corner.
QRect DesignCanvas::onScreen(const Box& box) const {
    const int x = left_ + static_cast<int>(std::lround(box.left * scale_ / 100));
    const int y = top_ + static_cast<int>(std::lround(box.top * scale_ / 100));
    return {x, y, static_cast<int>(std::lround(box.width * scale_ / 100)),
            static_cast<int>(std::lround(box.height * scale_ / 100))};
}

/** Whether a click can select this object. The background needs its tab, and hidden objects must be on show. */
bool DesignCanvas::reachable(const Draft::Spot& spot) const {
    // Both sides must agree: while the background is chosen only its objects can be reached, and
    // otherwise only those of other bands that have a height.
    const auto behind = [&](int band) { return band >= 0 && bandOf(draft_.format(), band).kind == "background"; };
    if (behind(spot.band) != behind(draft_.band()) || (!behind(spot.band) && draft_.place(spot.band).height <= 0))
        return false;
    // An object that was not printed can still be reached when it is faulty, already chosen or
    // hidden objects are shown. Without any page nothing was printed, so everything is within
    // reach.
    return draft_.printed(spot) || draft_.fault(spot) || draft_.chose(spot) || draft_.showsHidden() ||
           !draft_.pages()->size() || !bandOf(draft_.format(), spot.band).has("close");
}

/** Finds the smallest object at a point, so that what lies on a box is reached before the box. */
Draft::Spot DesignCanvas::at(const QPoint& point) const {
    Draft::Spot found;
    std::pair<bool, std::int64_t> least;
    for (const Draft::Spot& spot : spotsOf(draft_.format())) {
        const Box box = draft_.place(spot);
        const int more = std::max(0, 150 - std::min(box.width, box.height)) / 2;
        const QRect around = QRect(box.left, box.top, box.width, box.height).adjusted(-more, -more, more, more);
        if (!around.contains(point) || !reachable(spot)) continue;
        // Printed objects come before the others, as false sorts before true, and then the smaller
        // area wins. On a tie the later object in the list is taken.
        const std::pair rank(!draft_.printed(spot), std::int64_t(around.width()) * around.height());
        if (found.object < 0 || rank <= least) {
            found = spot;
            least = rank;
        }
    }
    return found;
}

/** The place of a band's tab. The background's tab stands in the margin above the others. */
QRect DesignCanvas::tab(int band) const {
    const QRect place = onScreen(draft_.place(band));
    const int left = std::max(6, left_ - tabs + 10);
    if (bandOf(draft_.format(), band).kind == "background")
        return {left, std::max(top_ - margin, place.top() - 24), tabs - 18, 20};
    // A height of 0 marks a band that takes no room; press() and paintBands() test for it. Low
    // bands still get a tab of 13 pixels, so that it can be hit and read.
    return {left, place.top(), tabs - 18, place.height() > 0 ? std::clamp(place.height() - 1, 13, 20) : 0};
}

/** Finds the column whose right edge is at this point of the ruler. */
int DesignCanvas::edgeAt(int x, int y) const {
    const std::vector<Column> columns = columnsOf(draft_.format());
    const int left = sheetOf(draft_.format()).left;
    // Columns are counted from the left margin of the sheet, so this is added first. Below the
    // ruler the loop does not start, and the answer is -1.
    for (int i = 0; y < ruler && i < std::ssize(columns); ++i)
        if (std::abs(onScreen({left + columns[static_cast<std::size_t>(i)].right(), 0, 0, 0}).x() - x) <= near)
            return i;
    return -1;
}

void DesignCanvas::zoom(double factor) {
    // The middle of the first chosen object stays where it is, or else the corner of the paper.
    zoom(factor, draft_.object() ? onScreen(draft_.place(draft_.chosen.front())).center() : QPoint(left_, top_));
}

void DesignCanvas::zoom(double factor, const QPoint& fixed) {
    // The paper point is taken before the scale changes. If measure() then puts it 30 pixels
    // further right, the scrolling grows by 30 and the point is back under the mouse. The next
    // measure() limits the scrolling again.
    const QPoint point = onPaper(fixed.x(), fixed.y());
    zoom_ = std::clamp(zoom_ * factor, 0.4, 6.0);
    measure(room_.width(), room_.height());
    scroll_ += onScreen({point.x(), point.y(), 0, 0}).topLeft() - fixed;
}

/** Finds the handle at a point. There are eight around the object, clockwise from its upper left corner. */
int DesignCanvas::handleAt(int x, int y) const {
    // Handles exist only for a single chosen object. Their numbers matter to dragged(): 0, 2, 4
    // and 6 are the corners from the upper left on, and the odd ones are the middles of the sides.
    if (draft_.chosen.size() != 1 || !draft_.object()) return -1;
    const QRect r = onScreen(draft_.place(draft_.chosen.front()));
    const QPoint places[] = {r.topLeft(),     {r.center().x(), r.top()},    r.topRight(),   {r.right(), r.center().y()},
                             r.bottomRight(), {r.center().x(), r.bottom()}, r.bottomLeft(), {r.left(), r.center().y()}};
    for (int i = 0; i < 8; ++i)
        if (std::abs(places[i].x() - x) <= 5 && std::abs(places[i].y() - y) <= 5) return i;
    return -1;
}

// ---- moving and sizing

/** Snaps a position to an edge or the middle of another object, so that columns line up across bands. */
int DesignCanvas::snapped(int value, bool across) const {
    // The reach is fixed on the screen, not on paper, so the pull feels the same at each zoom: 6
    // pixels at a scale of 4 are 150, or 1.5 mm.
    const int reach = static_cast<int>(near * 100 / scale_);
    int best = -1;
    for (const Draft::Spot& spot : spotsOf(draft_.format())) {
        // What moves along must not attract itself: the chosen objects and, when a column is
        // dragged, all that belongs to it. Objects that are not printed would give guides to
        // nothing visible.
        const bool along = column_ >= 0 && std::ranges::count(columns_[static_cast<std::size_t>(column_)].with, spot);
        if (draft_.chose(spot) || along || !draft_.printed(spot)) continue;
        const Box box = draft_.place(spot);
        // Vertically only the top and the bottom count; the top stands in for the middle as well.
        for (const int place : {across ? box.left : box.top, across ? box.left + box.width / 2 : box.top,
                                across ? box.right() : box.bottom()})
            if (std::abs(place - value) < reach && (best < 0 || std::abs(place - value) < std::abs(best - value)))
                best = place;
    }
    return best;
}

/** The place to which the first selected object is dragged. */
Box DesignCanvas::dragged(const Box& from, QPoint by, bool free) {
    // Values are in the coordinates of the object's band, while other objects are compared on
    // paper; origin_ is the difference between the two. It is added for the search and taken off
    // the result.
    const auto fit = [&](int value, bool across) {
        // Free movement goes in tenths of a millimetre without guides: 1234 becomes 1230.
        if (free) return value / 10 * 10;
        const int origin = across ? origin_.x() : origin_.y(), found = snapped(origin + value, across);
        // The guide is stored as well, so that paint() can draw its line.
        if (found >= 0) return ((across ? guideX_ : guideY_) = found) - origin;
        // With no guide near, the value goes to the nearest half millimetre: 1234 becomes 1250.
        return static_cast<int>(std::lround(value / double(half))) * half;
    };
    if (act_ == moving) {
        Box box{fit(from.left + by.x(), true), from.top, from.width, from.height};
        // Up to 6 pixels of vertical movement are ignored, so an object dragged sideways keeps its
        // height on the paper.
        if (std::abs(by.y()) * scale_ > near * 100) box.top = fit(from.top + by.y(), false);  // a hand is not steady
        // The right edge is tried only when the left one found no guide, since one position cannot
        // satisfy both.
        if (const int right = snapped(origin_.x() + from.right() + by.x(), true); guideX_ < 0 && !free && right >= 0)
            box.left = (guideX_ = right) - origin_.x() - from.width;
        return box;
    }
    int left = from.left, top = from.top, right = from.right(), bottom = from.bottom();
    // A corner handle moves two edges and a side handle one; the handles 0, 6 and 7 share the left
    // edge.
    if (handle_ == 0 || handle_ >= 6) left = fit(left + by.x(), true);
    if (handle_ >= 2 && handle_ <= 4) right = fit(right + by.x(), true);
    if (handle_ <= 2) top = fit(top + by.y(), false);
    if (handle_ >= 4 && handle_ <= 6) bottom = fit(bottom + by.y(), false);
    // An edge may be dragged past its opposite. With the left at 500 and the right at 300, the box
    // starts at 300 and is 200 wide, so no size becomes negative.
    return {std::min(left, right), std::min(top, bottom), std::abs(right - left), std::abs(bottom - top)};
}

void DesignCanvas::drag(const QPoint& to, bool free) {
    const QPoint by = to - grab_;
    // Guides hold for one step only; otherwise a line would stay after the object has left it.
    guideX_ = guideY_ = -1;
    if (act_ == banding) {
        // The height counts from the one at the press and is rounded to half millimetres: 1000
        // moved by 30 gives 1050. It cannot fall below 0.
        const int height = std::max(0, (height_ + by.y() + half / 2) / half * half);
        return draft_.edit([&](Format& f) { bandOf(f, draft_.band()).height = height; });
    }
    if (act_ == edging) {
        const auto column = static_cast<std::size_t>(column_);
        // The offset is the whole way since the press, not since the last step, and is cut to half
        // millimetres: 130 becomes 100.
        draft_.edit([&](Format& f) { moveEdge(f, columns_, column, by.x() / half * half); });
        guideX_ = draft_.place(columns_[column].text).right();
        return;
    }
    const Box first = from_.front(), now = dragged(first, by, free);
    draft_.edit([&](Format& f) {
        // The first object follows the hand and the guides; the others shift by the same distance
        // and keep their sizes. Entry i of from_ belongs to entry i of the selection, so the
        // selection must not change during a drag.
        for (std::size_t i = 0; i < from_.size(); ++i)
            objectOf(f, draft_.chosen[i]).box =
                !i ? now
                   : Box{from_[i].left + now.left - first.left, from_[i].top + now.top - first.top, from_[i].width,
                         from_[i].height};
        if (column_ < 0) return;
        // The change is made on a copy, so columns_ still tells where the column was at the press.
        // release() needs that.
        Column column = columns_[static_cast<std::size_t>(column_)];
        column.left = now.left;
        column.width = now.width;
        place(f, column);
    });
    // The label tells the position while moving and the size while sizing.
    measure_ = act_ == moving ? inMillimetres(now.left) + " · " + inMillimetres(now.top) + " mm"
                              : inMillimetres(now.width) + " × " + inMillimetres(now.height) + " mm";
}

void DesignCanvas::press(const ui::Mouse& m) {
    // Writing ends before the selection changes, because leave() puts the text into the object
    // that is chosen at that moment. The columns are read after that.
    leave(true);
    moved_ = false;
    grab_ = onPaper(m.x, m.y);
    columns_ = columnsOf(draft_.format());
    // A press in the ruler ends here, on a column's edge or not. Further down edgeAt() has given
    // -1, so no column is held until the end of this method finds one.
    if (column_ = edgeAt(m.x, m.y); m.y < ruler) return void(act_ = column_ < 0 ? none : edging);
    for (int band = 0; band < std::ssize(draft_.format().bands); ++band) {  // a tab; the line below a band sizes it
        const bool edge =
            m.x < left_ && tab(band).height() && std::abs(onScreen(draft_.place(band)).bottom() - m.y) < 3;
        if (!edge && !tab(band).contains(m.x, m.y)) continue;
        // The object -1 stands for the band itself.
        draft_.chosen = {{band, -1}};
        act_ = edge ? banding : none;
        height_ = bandOf(draft_.format(), band).height;
        return;
    }
    // A handle is tried before the objects, as it may lie over a neighbour; the selection then
    // stays.
    if (handle_ = handleAt(m.x, m.y); handle_ < 0) {
        const Draft::Spot spot = at(grab_);
        if (spot.object < 0)
            draft_.chosen.clear();
        else if (m.modifiers & ui::key::Shift && draft_.object()) {
            // Shift adds an object or takes it out. Without Shift, pressing an object that is
            // already chosen keeps the whole selection, so that several can be dragged together.
            if (draft_.chose(spot))
                std::erase(draft_.chosen, spot);
            else
                draft_.chosen.push_back(spot);
        } else if (!draft_.chose(spot))
            draft_.chosen = {spot};
    }
    // Without a chosen object, as after a press on empty paper, the drag moves the view.
    act_ = !draft_.object() ? panning : handle_ >= 0 ? sizing : moving;
    if (act_ == panning) return;
    from_.clear();
    for (const Draft::Spot& spot : draft_.chosen) from_.push_back(objectOf(draft_.format(), spot).box);
    const Box shown = draft_.place(draft_.chosen.front());
    // The shown place is on paper and the stored box is relative to its band; the difference stays
    // valid for the whole drag.
    origin_ = {shown.left - from_.front().left, shown.top - from_.front().top};
    // An object that is the text of a column, when chosen alone, is dragged as that column.
    const auto own = std::ranges::find(columns_, draft_.chosen.front(), &Column::text);
    if (draft_.chosen.size() == 1 && own != columns_.end()) column_ = static_cast<int>(own - columns_.begin());
}

/** An object now belongs to the band where it lies; a column that lies on another one changes places with it. */
void DesignCanvas::release(const QPoint& point) {
    const int to = draft_.bandAt(point.y());
    // Several objects dragged together stay in their bands, and a mere click changes nothing.
    if (act_ == moving && moved_ && draft_.chosen.size() == 1) {
        const Draft::Spot from = draft_.chosen.front();
        // The place on paper is read before the edit, while the object still belongs to its old
        // band.
        const int top = draft_.place(from).top;
        draft_.edit([&](Format& f) {
            if (to < 0 || to == from.band)
                return column_ < 0 ? void() : settle(f, columns_, static_cast<std::size_t>(column_));
            // The object is copied first, because erasing it ends the reference into the list.
            Object object = objectOf(f, from);
            if (column_ >= 0) place(f, columns_[static_cast<std::size_t>(column_)]);  // its title stays
            bandOf(f, from.band).objects.erase(bandOf(f, from.band).objects.begin() + from.object);
            // The height on paper is kept: an object at 5000 that lands in a band starting at 4200
            // gets 800. One that begins above the band is moved to its upper edge.
            object.box.top = std::max(0, top - draft_.place(to).top);
            // The size before the insertion is the index that the object is about to get.
            draft_.chosen = {{to, static_cast<int>(bandOf(f, to).objects.size())}};
            bandOf(f, to).objects.push_back(object);
        });
    }
    act_ = none;
    guideX_ = guideY_ = -1;
    measure_.clear();
}

bool DesignCanvas::mouse(const ui::Mouse& m) {
    switch (m.kind) {
        case ui::Mouse::wheel:
            // Ctrl zooms about the mouse, Shift scrolls sideways, and the plain wheel scrolls up
            // and down. One notch back undoes the factor of one notch forward.
            if (m.modifiers & ui::key::Ctrl)
                zoom(m.notches > 0 ? 1.15 : 1 / 1.15, {m.x, m.y});
            else
                (m.modifiers & ui::key::Shift ? scroll_.rx() : scroll_.ry()) -= m.notches * 60;
            break;
        case ui::Mouse::doubleClick:
            open();
            break;
        case ui::Mouse::press:
            press(m);
            // follow() compares the selection with this one and gives up the drag when they
            // differ.
            held_ = draft_.chosen;
            break;
        case ui::Mouse::release:
            release(onPaper(m.x, m.y));
            break;
        case ui::Mouse::move:
            return follow(m);
    }
    return true;
}

/** Drags what was pressed along with the mouse. False: nothing is being dragged. */
bool DesignCanvas::follow(const ui::Mouse& m) {
    if (act_ == none || !(m.button & 1)) return false;
    if (act_ == panning) {  // the paper follows the hand
        // The scrolling changes by the distance between the mouse and the paper point that was
        // grabbed, which brings that point back under the mouse. measure() then limits it and
        // updates the origin for the next move.
        scroll_ += onScreen({grab_.x(), grab_.y(), 0, 0}).topLeft() - QPoint(m.x, m.y);
        measure(room_.width(), room_.height());
        return true;
    }
    if (draft_.chosen != held_) return act_ = none, false;  // a key took it away
    const QPoint point = onPaper(m.x, m.y);
    // The distance on paper times the scale is hundredths of a pixel, so a drag starts after 3
    // pixels. A click with a slight tremor moves nothing.
    if (!moved_ && (point - grab_).manhattanLength() * scale_ < 300) return false;
    // begin() is called once for a drag, before its first edit.
    if (!std::exchange(moved_, true)) draft_.begin();
    drag(point, m.modifiers & ui::key::Alt);
    return true;
}

void DesignCanvas::move(int x, int y, bool size, bool fine) {
    // The fine step is a tenth of a millimetre, the normal one half a millimetre.
    const int step = fine ? 10 : half;
    draft_.each([&](Object& object) {
        if (size) {
            // Sizes stop at 0, whereas positions have no limit here.
            object.box.width = std::max(0, object.box.width + x * step);
            object.box.height = std::max(0, object.box.height + y * step);
        } else {
            object.box.left += x * step;
            object.box.top += y * step;
        }
    });
}

// ---- data from the list

void DesignCanvas::hover(const Datum* datum, const QPoint& at) {
    hover_ = datum ? std::optional(at) : std::nullopt;
    hovered_ = datum ? datum->caption : "";
}

void DesignCanvas::drop(const Datum& datum, const QPoint& where) {
    hover(nullptr, {});
    leave(true);
    const QPoint point = onPaper(where.x(), where.y());
    const int band = draft_.bandAt(point.y());
    // The strip with the tabs takes no data. When the paper is scrolled to the left, the edge of
    // the window is the limit instead.
    if (band < 0 || where.x() < std::max(0, left_)) return;
    Draft::Spot onto = at(point);
    // The object under the mouse is the target only if it lies in the same band and its letters
    // were hit; otherwise an empty spot is passed on.
    if (onto.band != band || !draft_.onLetters(onto, point.x())) onto = {};
    const Box place = draft_.place(band);
    print::drop(draft_, datum, band, point.x() - place.left, point.y() - place.top, onto);
}

// ---- writing

void DesignCanvas::open() {
    // write() itself ignores whatever is neither a text nor a code.
    if (!draft_.object() || draft_.object()->kind != "image") return write();
    act_ = none;
    picture();
}

void DesignCanvas::write(bool anew) {
    if (!draft_.object() || (draft_.object()->kind != "text" && draft_.object()->kind != "code")) return;
    leave(true);
    // The field stands for the first chosen object alone, so the others are dropped from the
    // selection.
    draft_.chosen.resize(1);
    field_ = new QTextEdit(surface());
    field_->setFrameShape(QFrame::NoFrame);
    // This policy only keeps clicks and Tab from moving the focus; the calls to setFocus() still
    // give it to the field.
    field_->setFocusPolicy(Qt::NoFocus);
    field_->viewport()->setFocusPolicy(Qt::NoFocus);
    // The field stays transparent, since paintWriting() draws the box behind it.
    field_->viewport()->setAutoFillBackground(false);
    field_->setContextMenuPolicy(Qt::NoContextMenu);
    field_->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    field_->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    field_->setAcceptRichText(false);
    field_->setFont(look::font(12));
    field_->document()->setDocumentMargin(0);
    field_->setPlainText(QString::fromStdString(draft_.object()->text));
    field_->moveCursor(QTextCursor::End);
    if (anew) field_->selectAll();
    offer_ = 0;
    placeField();
    field_->show();
    field_->setFocus(Qt::OtherFocusReason);
}

// Without an open field this only ends the current act. The text is read before the field is given
// up, and deleteLater() leaves the deletion to the event loop, as the field may still be handling
// an event. The draft is edited only if the text was modified and is to be kept.
void DesignCanvas::leave(bool keep) {
    act_ = none;
    if (!field_) return;
    const bool changed = field_->document()->isModified();
    const std::string text = field_->toPlainText().toStdString();
    field_->setParent(nullptr);
    field_->deleteLater();
    field_ = nullptr;
    if (keep && changed && draft_.object()) draft_.each([&](Object& object) { object.text = text; });
}

std::vector<const Datum*> DesignCanvas::offers() const {
    const QString before = field_->toPlainText().left(field_->textCursor().position());
    const qsizetype open = before.lastIndexOf('{');
    // Offers are made only while the last brace before the caret is still open. For "Total: {cli"
    // the search is for "cli"; directly after the brace it is empty and matches all, so the first
    // six data are offered.
    if (open < 0 || before.indexOf('}', open) >= 0) return {};
    const std::string typed = plainName(before.mid(open + 1).toStdString());
    std::vector<const Datum*> all;
    for (const DataTable& table : draft_.catalogue())
        for (const Datum& datum : table.data)
            if (all.size() < 6 && (plainName(datum.caption).find(typed) != std::string::npos ||
                                   plainName(datum.name).find(typed) != std::string::npos))
                all.push_back(&datum);
    return all;
}

/** Puts a datum in the place of what was typed since the last open brace. */
void DesignCanvas::take(const Datum& datum) {
    QTextCursor caret = field_->textCursor();
    const int end = caret.position();
    // The selection runs from the brace to the caret and is replaced as a whole, so the brace is
    // written again: "{to" becomes "{TOTAL}" for a datum of that name. This needs an open brace,
    // which a non-empty offers() ensures.
    caret.setPosition(static_cast<int>(field_->toPlainText().left(end).lastIndexOf('{')));
    caret.setPosition(end, QTextCursor::KeepAnchor);
    caret.insertText("{" + QString::fromStdString(datum.name) + "}");
    offer_ = 0;
}

/** Gives the text field its keys. False: the key is one of the window's, such as F5, Ctrl+S or Alt with a letter. */
bool DesignCanvas::keyWriting(int key, const std::string& typed) {
    using namespace ui;
    constexpr int modifiers = key::Shift | key::Ctrl | key::Alt;
    // A key carries its modifiers as bits, which are taken off to compare the key alone.
    const int plain = key & ~modifiers;
    if (key & key::Alt || (plain >= key::F1 && plain <= key::F12) || (key & key::Ctrl && plain == 'S')) return false;
    const auto found = offers();
    const int offered = static_cast<int>(found.size());
    if (key == key::Esc) {
        leave(false);
    } else if (key == key::Enter && offered) {
        // Enter belongs to the offers as long as there are some, and ends the writing otherwise.
        // The index is limited to the list, which may be shorter than when offer_ was set.
        take(*found[static_cast<std::size_t>(std::min(offer_, offered - 1))]);
    } else if (key == key::Enter || key == key::Tab || key == key::BackTab) {
        leave(true);
    } else if (key == key::Shift + key::Enter) {
        field_->insertPlainText("\n");
    } else if (key == key::Ctrl + 'Y') {
        field_->redo();
    } else if (offered && (key == key::Up || key == key::Down)) {
        // The choice goes round: with five offers, Up from the first gives (0 + 4) % 5, the last.
        offer_ = (offer_ + (key == key::Down ? 1 : offered - 1)) % offered;
    } else {
        // Other keys go to the field as an ordinary Qt event, so that it does the editing itself.
        // The offers may differ afterwards, so the choice starts at the top.
        QKeyEvent event(QEvent::KeyPress, plain, Qt::KeyboardModifiers(key & modifiers), QString::fromStdString(typed));
        field_->setFocus(Qt::OtherFocusReason);
        QCoreApplication::sendEvent(field_, &event);
        offer_ = 0;
    }
    return true;
}

/** Moves the selection by keyboard: by so many objects within the band, or by so many bands. */
void DesignCanvas::chooseNext(int objects, int bands) {
    std::vector<Draft::Spot> all = spotsOf(draft_.format());
    std::erase_if(all, [&](const Draft::Spot& spot) { return !reachable(spot); });
    if (all.empty()) return;
    const Draft::Spot now = draft_.object() ? draft_.chosen.front() : Draft::Spot();
    const auto count = std::ssize(all);
    auto at = std::ranges::find(all, now) - all.begin();
    // With nothing chosen, or something that is not reachable, the first object is taken.
    if (at == count) return void(draft_.chosen = {all.front()});
    // Goes round the list once at most. A step by objects stops at the next one in the same band,
    // a step by bands at the first in another band. If there is none, it ends where it began.
    // Adding count keeps the index from becoming negative.
    for (auto left = count; left--;) {
        at = (at + objects + bands + count) % count;
        if ((all[static_cast<std::size_t>(at)].band == now.band) == (objects != 0)) break;
    }
    draft_.chosen = {all[static_cast<std::size_t>(at)]};
}

bool DesignCanvas::key(int key, const std::string& typed) {
    using namespace ui;
    if (field_) return keyWriting(key, typed);
    const int plain = key & ~(key::Shift | key::Ctrl);
    // Each is -1, 0 or 1, the direction of an arrow key regardless of Shift and Ctrl.
    const int x = (plain == key::Right) - (plain == key::Left), y = (plain == key::Down) - (plain == key::Up);
    // With an object chosen the arrows move it, with Shift they size it, and Ctrl makes the step
    // fine. Without one they choose an object.
    if ((x || y) && draft_.object())
        move(x, y, key & key::Shift, key & key::Ctrl);
    else if (x || y)
        chooseNext(1, 0);
    else if (plain == key::Plus || plain == key::Minus)
        zoom(plain == key::Plus ? 1.25 : 1 / 1.25);
    else if (key == key::PageDown || key == key::PageUp)
        chooseNext(0, key == key::PageDown ? 1 : -1);
    else
        return !draft_.chosen.empty() && keyChosen(key);
    return true;
}

bool DesignCanvas::keyChosen(int key) {
    if (key == ui::key::F2 || key == ui::key::Enter)
        open();
    else if (key == ui::key::Delete)
        draft_.remove();
    else if (key == ui::key::Tab)
        chooseNext(1, 0);
    else if (key == ui::key::Esc)
        draft_.chosen.clear();
    else
        return false;
    return true;
}

// ---- painting

/** Works out the size and place of the paper. */
void DesignCanvas::measure(int width, int height) {
    room_ = {width, height};
    const Sheet sheet = sheetOf(draft_.format());
    // A roll has no height of its own, so the first page gives it when there is one. The paper
    // then reaches down to the lowest band at least.
    deep_ = draft_.pages()->size() ? (*draft_.pages())[0].height : sheet.height;
    for (int i = 0; i < std::ssize(draft_.format().bands); ++i) deep_ = std::max(deep_, draft_.place(i).bottom());
    const double wide = std::max(1000, sheet.width) / 100.0;
    // At zoom 1 the paper fills the width: 1000 pixels for a sheet of 210 mm give (1000 - 110) /
    // 210, about 4.2 pixels to the millimetre. Only sheets lower than 60 mm may grow to 10, others
    // to 5. The least width of 10 mm avoids a division by zero.
    scale_ = std::clamp((width - tabs - margin) / wide, 0.5, sheet.height && sheet.height < 6000 ? 10.0 : 5.0) * zoom_;
    // Negative when the paper is wider than the room; this is then how far it can be scrolled
    // sideways.
    const int free = static_cast<int>(width - tabs - margin - wide * scale_);
    const int over = static_cast<int>(deep_ * scale_ / 100) + 2 * margin + ruler + hints - height;
    scroll_ = {std::clamp(scroll_.x(), 0, std::max(0, -free)), std::clamp(scroll_.y(), 0, std::max(0, over))};
    // Room to spare is halved, which centres the paper.
    left_ = tabs + std::max(0, free / 2) - scroll_.x();
    top_ = ruler + margin - scroll_.y();
}

void DesignCanvas::paint(QPainter& p, int width, int height) {
    // This comes first because all places on the screen depend on it.
    measure(width, height);
    look::box(p, {0, 0, width, height}, look::desktop, {}, look::cardRadius);
    const Sheet sheet = sheetOf(draft_.format());
    const auto pages = draft_.pages();
    p.save();
    // Paper that is scrolled up must not show in the ruler's strip. The ruler itself is painted
    // after the clipping is taken back.
    p.setClipRect(0, ruler, width, height - ruler);
    const QRect paper = onScreen({0, 0, sheet.width, deep_});
    p.fillRect(paper.adjusted(-1, -1, 2, 3), QColor(27, 37, 52, 26));
    p.fillRect(paper, look::paper);
    if (pages->size()) {
        p.save();
        p.setClipRect(paper, Qt::IntersectClip);
        p.setRenderHint(QPainter::Antialiasing);
        p.translate(paper.topLeft());
        print::paint(p, *pages, 0, scale_);
        p.restore();
    }
    paintBands(p);
    paintChosen(p);
    p.setPen(QPen(guide, 1));
    // A guide of -1 means that there is none.
    if (const int x = onScreen({guideX_, 0, 0, 0}).x(); guideX_ >= 0) p.drawLine(x, 0, x, height);
    if (const int y = onScreen({0, guideY_, 0, 0}).y(); guideY_ >= 0) p.drawLine(0, y, width, y);
    if (field_ && draft_.object()) paintWriting(p);
    if (hover_) {
        const QString text = QString::fromStdString(hovered_);
        const QRect tag(hover_->x() + 12, hover_->y() + 8, look::width(text, look::font(12)) + 16, 24);
        look::box(p, tag, look::accent, {}, 4);
        look::text(p, tag, text, look::paper, look::font(12), Qt::AlignHCenter);
    }
    p.restore();
    paintRuler(p);
    const QRect line(0, height - hints, width, hints);
    // The strip is filled after the drawing and so covers what reaches below it.
    p.fillRect(line, look::ground);
    const QRect room = line.adjusted(10, 0, -10, 0);
    if (!draft_.faults().empty()) {
        QString fault = QString::fromStdString(draft_.faults().front().text);
        const QString whereEnds = "»: ";
        if (const auto end = fault.lastIndexOf(whereEnds);
            end >= 0 && look::width(fault, look::font(12)) > room.width())
            fault.remove(0, end + whereEnds.size());  // the object is red, so what is wrong with it matters more
        return look::text(p, room, fault, faulty, look::font(12));
    }
    QString hints;
    for (const char* hint : {"Doble clic o F2: escribir", "{: insertar un dato", "flechas: mover", "Alt: sin imán",
                             "regla: ancho de columnas"}) {
        const QString more = (hints.isEmpty() ? "" : hints + "   ·   ") + QString::fromUtf8(hint);
        // Hints are added in this order while they fit, so a narrow window keeps the first ones.
        if (look::width(more, look::font(12)) > room.width()) break;
        hints = more;
    }
    look::text(p, room, hints, look::caption, look::font(12));
}

void DesignCanvas::paintRuler(QPainter& p) const {
    const Sheet sheet = sheetOf(draft_.format());
    p.fillRect(0, 0, room_.width(), ruler, look::ground);
    if (draft_.object()) {
        const QRect r = onScreen(draft_.place(draft_.chosen.front()));
        p.fillRect(r.left(), 0, r.width(), ruler, look::chosen);
    }
    // The scale begins at the left margin and ends at the right one. Each 5 mm has a tick, and
    // whole centimetres have a longer one with their number.
    for (int mm = 0; mm * 100 <= sheet.width - sheet.left - sheet.right; mm += 5) {
        const int x = onScreen({sheet.left + mm * 100, 0, 0, 0}).x();
        p.fillRect(x, mm % 10 ? ruler - 4 : ruler - 8, 1, mm % 10 ? 4 : 8, look::edge);
        if (mm % 10 == 0)
            look::text(p, {x + 3, 0, 24, ruler - 4}, QString::number(mm / 10), look::caption, look::font(11));
    }
    // These are the grips that edgeAt() finds.
    for (const Column& column : columnsOf(draft_.format()))
        look::box(p, {onScreen({sheet.left + column.right(), 0, 0, 0}).x() - 3, ruler - 11, 7, 11}, look::paper,
                  look::accent, 2);
}

void DesignCanvas::paintBands(QPainter& p) const {
    const int width = onScreen({0, 0, sheetOf(draft_.format()).width, 0}).width();
    for (int i = 0; i < std::ssize(draft_.format().bands); ++i) {
        const Band& band = bandOf(draft_.format(), i);
        const QRect place = onScreen(draft_.place(i));
        if (!tab(i).height()) continue;
        const QColor colour = colorOf(band);
        look::box(p, tab(i), draft_.band() == i ? colour : look::paper, colour, 4);
        look::text(p, tab(i).adjusted(7, 0, -3, 0), QString::fromStdString(Draft::nameOf(band)),
                   draft_.band() == i ? look::paper : colour.darker(125), look::font(11, look::semibold));
        // The background lies behind all other bands, so it gets a tab but no bar or lower line.
        if (band.kind == "background") continue;
        p.fillRect(left_ - 4, place.top(), 3, place.height() - 1, colour);
        p.setPen(QPen(QColor(90, 148, 207, 110), 1, Qt::DashLine));
        p.drawLine(tab(i).left(), place.bottom(), left_ + width, place.bottom());
    }
    for (const Draft::Spot& spot : spotsOf(draft_.format())) {
        const bool wrong = draft_.fault(spot), plain = !draft_.pages()->size();  // no rows: as it is written
        const bool asked = draft_.showsHidden() || draft_.band() == spot.band;
        // Printed objects are already visible on the page and get no outline. Faulty ones get one
        // always, hidden ones when they are asked for or their band is chosen, and without pages
        // every reachable object does.
        if (!reachable(spot) || (!wrong && !plain && (draft_.printed(spot) || !asked))) continue;
        const QRect r = onScreen(draft_.place(spot));
        p.setPen(QPen(wrong ? faulty : look::edge, 1, wrong ? Qt::SolidLine : Qt::DotLine));
        p.setBrush(Qt::NoBrush);
        p.drawRect(r);
        const Object& object = objectOf(draft_.format(), spot);
        if (wrong || plain)
            look::text(p, r.adjusted(2, 0, 0, 0), QString::fromStdString(object.text), wrong ? faulty : look::caption,
                       look::font(11));
        else if (object.kind == "image")
            look::icon(p, r, "image", look::hint);
    }
}

void DesignCanvas::paintChosen(QPainter& p) const {
    for (const Draft::Spot& spot : draft_.chosen) {
        // The selection may be a band, which has no frame of its own.
        if (spot.object < 0) continue;
        const QRect r = onScreen(draft_.place(spot));
        look::box(p, r.adjusted(-1, -1, 1, 1), {}, look::accent, 2);
        // Several chosen objects cannot be sized by hand, and handles would lie over the text
        // field.
        if (draft_.chosen.size() > 1 || field_) continue;
        for (const QPoint& c :
             {r.topLeft(), r.topRight(), r.bottomLeft(), r.bottomRight(), QPoint(r.center().x(), r.top()),
              QPoint(r.center().x(), r.bottom()), QPoint(r.left(), r.center().y()), QPoint(r.right(), r.center().y())})
            look::box(p, {c.x() - handle / 2, c.y() - handle / 2, handle, handle}, look::paper, look::accent, 3);
        // The label has a text only during a drag; release() clears it.
        if (measure_.empty()) continue;
        const QString text = QString::fromStdString(measure_);
        const QRect tag(r.left(), r.bottom() + 8, look::width(text, look::font(12)) + 14, 20);
        look::box(p, tag, look::ink, {}, 4);
        look::text(p, tag, text, look::paper, look::font(12), Qt::AlignHCenter);
    }
}

/** Keeps the text field where its object is, as large as its text. At the edge of the drawing the text wraps. */
QRect DesignCanvas::placeField() {
    constexpr int least = 160, edge = 8, padX = 6, padY = 3;
    const QRect object = onScreen(draft_.place(draft_.chosen.front()));
    QRect place(object.topLeft() - QPoint(4, padY), QSize(std::max(object.width() + 8, least), 0));
    // The field is moved left if need be, so that its least width still fits before the edge.
    place.moveLeft(std::clamp(place.left(), edge, std::max(edge, room_.width() - edge - least)));
    for (const QString& line : field_->toPlainText().split('\n'))
        place.setWidth(std::max(place.width(), look::width(line, look::font(12)) + 2 * padX + 4));
    // The longest line sets the width up to the edge of the drawing. The width must be final
    // before the next line, since the wrapping and so the height depend on it.
    place.setWidth(std::min(place.width(), std::max(least, room_.width() - edge - place.left())));
    field_->document()->setTextWidth(place.width() - 2 * padX);
    const int text = static_cast<int>(std::ceil(field_->document()->size().height()));
    const int high = std::max({text, object.height(), lineHeight}) + 2 * padY;  // nothing of the object looks out
    place.setHeight(std::min(high, std::max(100, room_.height() - hints - place.top())));
    // The field itself is smaller by the padding; the returned place is the box painted around it.
    field_->setGeometry(place.adjusted(padX, padY, -padX, -padY));
    return place;
}

void DesignCanvas::paintWriting(QPainter& p) {
    // The field is placed anew at each painting and so follows scrolling, zooming and its growing
    // text.
    const QRect place = placeField();
    look::box(p, place, look::paper, look::accent, 3, 2);
    const auto found = offers();
    if (found.empty()) return;
    QRect list(place.left(), place.bottom() + 4, 360, static_cast<int>(found.size()) * 26 + 8);
    // A list that would reach into the hints goes above the field instead.
    if (list.bottom() > room_.height() - hints) list.moveBottom(place.top() - 4);
    look::shadow(p, list);
    look::box(p, list, look::paper, look::line, look::controlRadius);
    for (int i = 0; i < static_cast<int>(found.size()); ++i) {
        const QRect row(list.left() + 4, list.top() + 4 + i * 26, list.width() - 8, 26);
        if (i == offer_) look::box(p, row, look::chosen, {}, 4);
        const Datum& datum = *found[static_cast<std::size_t>(i)];
        look::text(p, row.adjusted(8, 0, -130, 0), QString::fromStdString(datum.caption), look::ink, look::font(13));
        look::text(p, {row.right() - 124, row.top(), 116, 26}, QString::fromStdString(draft_.shown(datum)), look::hint,
                   look::font(13), Qt::AlignRight);
    }
}

}  // namespace print
