/*
 * Shows a print format as bands with objects on paper and edits it by mouse and keyboard. Painting
 * derives scale and origin from the room it gets, and the mouse code turns pixels into hundredths
 * of a millimetre with them, so a paint must come before the first click. A press settles the
 * choice and the kind of act, moves drag from the boxes remembered at that press, and release ends
 * the act. Text is written in a buffer of its own that reaches the draft when writing is left. The
 * choice itself lives in the draft.
 */
#include "runtime/print/screen/board.h"

#include <algorithm>
#include <cmath>
#include <QPainter>
#include <utility>

#include "runtime/print/screen/paint.h"
#include "runtime/values/sortkey.h"
#include "runtime/windows/look.h"

namespace print {
namespace {

namespace look = ui::look;

// All of these are screen pixels and stay the same at any zoom; sizes on the paper are hundredths
// of a millimetre instead.
constexpr int hints = 26, tabs = 96, ruler = 24, margin = 14, handle = 7, near = 6, lineHeight = 18;
constexpr int half = 50;  // steps without a guide: half a millimetre
constexpr QColor guide = look::rgb(0xE0569B), faulty = look::danger;

// The order of the tests matters little, as the prefixes exclude each other; a kind that fits none
// of them gets the blue at the end.
QColor colorOf(const Band& band) {
    if (band.kind == "detail") return look::rgb(0x4C9F7A);
    if (band.kind.starts_with("group")) return look::rgb(0xC98A2B);
    if (band.kind.starts_with("report")) return look::rgb(0x8E74C9);
    return look::rgb(0x5A94CF);
}

// Keeps the sort key up to its first '\1'. Without that mark find answers npos and the whole key
// stays, so both sides of a comparison must come through here.
std::string plainOf(std::string_view text) { return qv::sortKey(text).substr(0, qv::sortKey(text).find('\1')); }

// Cuts after one decimal without rounding: 1250 gives 12.5 and 1259 gives 12.5 too. Whole
// millimetres come without a point, 1200 as 12. Good for showing, not for reading back.
std::string inMillimetres(int value) {
    std::string text = std::to_string(value / 100);
    return value % 100 ? text + "." + std::to_string(std::abs(value) % 100 / 10) : text;
}

}  // namespace

// ---- where things are

QPoint Board::onPaper(int x, int y) const {
    // The inverse of onScreen for a point. scale_ is pixels per millimetre: with a scale of 4 and
    // left_ at 96, x = 296 is 200 pixels into the paper, 200 * 100 / 4 = 5000, which is 50 mm.
    return {static_cast<int>((x - left_) * 100 / scale_), static_cast<int>((y - top_) * 100 / scale_)};
}

// Position and size are rounded each on its own, so the right edge may differ by a pixel from the
// rounded right edge of the box. Boxes must be relative to the paper here, as place gives them,
// not to their band.
QRect Board::onScreen(const Box& box) const {
    const int x = left_ + static_cast<int>(std::lround(box.left * scale_ / 100));
    const int y = top_ + static_cast<int>(std::lround(box.top * scale_ / 100));
    return {x, y, static_cast<int>(std::lround(box.width * scale_ / 100)),
            static_cast<int>(std::lround(box.height * scale_ / 100))};
}

/** The smallest object there: what lies on a box is reached before the box. */
Draft::Spot Board::at(const QPoint& point) const {
    // The object stays negative while nothing was found; callers test for that.
    Draft::Spot found;
    std::int64_t least = 0;
    for (int b = 0; b < static_cast<int>(draft_.format().bands.size()); ++b)
        for (int o = 0; o < static_cast<int>(draft_.format().bands[static_cast<std::size_t>(b)].objects.size()); ++o) {
            // Thin objects get a wider target, at least 1.5 mm in their smaller direction. A line
            // of height 0 gives more = 150 / 2 = 75 and can be hit 0.75 mm above and below; a box
            // with both sides over 1.5 mm stays as it is.
            Box box = draft_.place({b, o});
            const int more = std::max(0, 150 - std::min(box.width, box.height)) / 2;
            box = {box.left - more, box.top - more, box.width + 2 * more, box.height + 2 * more};
            if (point.x() < box.left || point.x() > box.right() || point.y() < box.top || point.y() > box.bottom())
                continue;
            // In 64 bits, since width times height in hundredths of a millimetre can pass the
            // range of int: 50000 by 50000 already does.
            const std::int64_t area = std::int64_t(box.width) * box.height;
            // On equal areas the later object wins, because of <=. The area compared is that of
            // the widened target.
            if (found.object < 0 || area <= least) found = {b, o}, least = area;
        }
    return found;
}

/** Eight around the object, from the upper left corner on clockwise. */
int Board::handleAt(int x, int y) const {
    // Handles exist for a single chosen object only; -1 means none was hit, and press then looks
    // for an object instead.
    if (draft_.chosen.size() != 1 || !draft_.object()) return -1;
    const QRect r = onScreen(draft_.place(draft_.chosen.front()));
    // The numbers are used again in drag: 0, 1, 2 lie on the top edge, 2, 3, 4 on the right, 4, 5,
    // 6 at the bottom and 6, 7, 0 on the left. Changing this order means changing the tests there.
    const QPoint places[] = {r.topLeft(),     {r.center().x(), r.top()},    r.topRight(),   {r.right(), r.center().y()},
                             r.bottomRight(), {r.center().x(), r.bottom()}, r.bottomLeft(), {r.left(), r.center().y()}};
    // On an object so small that the targets overlap, the lowest number wins, that is the upper
    // left corner first.
    for (int i = 0; i < 8; ++i)
        if (std::abs(places[i].x() - x) <= 5 && std::abs(places[i].y() - y) <= 5) return i;
    return -1;
}

// ---- moving and sizing

/** To an edge or the middle of any other object, so that columns line up across bands. */
int Board::snapped(int value, bool across) {
    // The reach is fixed in pixels, so zooming in makes snapping finer: 6 pixels are 1.5 mm at a
    // scale of 4, and 0.75 mm at 8.
    const int reach = static_cast<int>(near * 100 / scale_);
    // Stays -1 when nothing is near enough; callers take a negative answer as no guide.
    int best = -1;
    for (int b = 0; b < static_cast<int>(draft_.format().bands.size()); ++b)
        for (int o = 0; o < static_cast<int>(draft_.format().bands[static_cast<std::size_t>(b)].objects.size()); ++o) {
            // What is being dragged must not attract itself, or it would stick to the place where
            // it already is.
            if (draft_.chose({b, o})) continue;
            const Box box = draft_.place({b, o});
            // Across, the left edge, middle and right edge count. Downwards the top stands in for
            // the middle, so only the two edges attract.
            const int places[] = {across ? box.left : box.top, across ? box.left + box.width / 2 : box.top,
                                  across ? box.right() : box.bottom()};
            for (const int place : places)
                if (std::abs(place - value) < reach && (best < 0 || std::abs(place - value) < std::abs(best - value)))
                    best = place;
        }
    return best;
}

// Both points are on the paper, and the way is taken from the press, not from the last move. Each
// call starts again from from_ or height_, so roundings never add up.
void Board::drag(const QPoint& to, bool free) {
    QPoint by = to - grab_;
    // Guides hold for one move only; those still valid are set again below.
    guideX_ = guideY_ = -1;
    const Box band = draft_.place(draft_.band());
    if (act_ == banding) {
        // Rounds to the nearest half millimetre: 1000 pulled by 130 gives (1130 + 25) / 50 * 50 =
        // 1150. Pulling above the upper edge stops at 0.
        const int height = std::max(0, (height_ + by.y() + half / 2) / half * half);
        draft_.edit([&](Format& f) { f.bands[static_cast<std::size_t>(draft_.band())].height = height; });
        measure_ = inMillimetres(height) + " mm";
        return;
    }
    // The first chosen object leads: its edges are snapped and the others follow. press has filled
    // from_ before it lets an act with objects begin.
    const Box first = from_.front();
    // Three ways to place an edge: free goes in tenths of a millimetre, a near guide takes it
    // exactly and is noted in mark for painting, otherwise it falls on the half-millimetre grid of
    // its band. With origin 1000 and value 1130, 130 / 50 = 2.6 rounds to 3, so the answer is
    // 1150.
    const auto fit = [&](int value, int origin, bool across, int& mark) {  // value: on the paper
        if (free) return value / 10 * 10;
        const int found = snapped(value, across);
        if (found >= 0) return mark = found;
        return origin + static_cast<int>(std::lround((value - origin) / double(half))) * half;
    };
    // The left edge has the first say; the right edge is tried only if the left found no guide.
    // Then the way itself is corrected, so that all chosen objects move by the same amount and
    // keep their distances.
    if (act_ == moving) {
        const int left = band.left + first.left + by.x(), top = band.top + first.top + by.y();
        int x = fit(left, band.left, true, guideX_);
        if (guideX_ < 0 && !free)
            if (const int right = snapped(left + first.width, true); right >= 0) x = (guideX_ = right) - first.width;
        by = {x - band.left - first.left, fit(top, band.top, false, guideY_) - band.top - first.top};
    }
    Box now = first;
    draft_.edit([&](Format& f) {
        // Counts objects only, as press did when it filled from_; counting a skipped spot would
        // pair boxes with the wrong objects.
        std::size_t i = 0;
        for (const Draft::Spot& s : draft_.chosen) {
            if (s.object < 0) continue;
            Box& box = f.bands[static_cast<std::size_t>(s.band)].objects[static_cast<std::size_t>(s.object)].box;
            const Box& from = from_[i++];
            if (act_ == moving) {
                box.left = from.left + by.x(), box.top = from.top + by.y();
            } else {
                // These are relative to the band, while fit works on the paper. The band's corner
                // is therefore added before each call and taken off after it.
                int left = from.left, top = from.top, right = from.right(), bottom = from.bottom();
                if (handle_ == 0 || handle_ >= 6)
                    left = fit(band.left + left + by.x(), band.left, true, guideX_) - band.left;
                if (handle_ >= 2 && handle_ <= 4)
                    right = fit(band.left + right + by.x(), band.left, true, guideX_) - band.left;
                if (handle_ <= 2) top = fit(band.top + top + by.y(), band.top, false, guideY_) - band.top;
                if (handle_ >= 4 && handle_ <= 6)
                    bottom = fit(band.top + bottom + by.y(), band.top, false, guideY_) - band.top;
                // An edge pulled past the opposite one turns the box over instead of giving it a
                // negative size: left 800 and right 500 become left 500, width 300.
                box = {std::min(left, right), std::min(top, bottom), std::abs(right - left), std::abs(bottom - top)};
            }
            // i has already moved on, so 1 marks the leading object, whose box feeds the column
            // and the measure below.
            if (i == 1) now = box;
        }
        // The texts found at the press take over left and width, so a heading stays over its
        // column; their own top and height are left alone.
        for (const Draft::Spot& s : column_) {
            Box& box = f.bands[static_cast<std::size_t>(s.band)].objects[static_cast<std::size_t>(s.object)].box;
            box.left = now.left, box.width = now.width;
        }
    });
    measure_ = act_ == moving ? inMillimetres(now.left) + " · " + inMillimetres(now.top) + " mm"
                              : inMillimetres(now.width) + " × " + inMillimetres(now.height) + " mm";
}

/** Texts of other bands that stand exactly above or below one of the detail. */
void Board::findColumn() {
    // Runs at each press, before the drag, because the match is by equal left and width and would
    // be lost once the object has moved.
    column_.clear();
    const auto& bands = draft_.format().bands;
    if (draft_.chosen.size() != 1 || !draft_.object() ||
        bands[static_cast<std::size_t>(draft_.band())].kind != "detail")
        return;
    const Box own = draft_.object()->box;
    for (std::size_t b = 0; b < bands.size(); ++b)
        for (std::size_t o = 0; o < bands[b].objects.size(); ++o) {
            const Object& other = bands[b].objects[o];
            // Both values must be equal to the hundredth of a millimetre; a heading that is merely
            // close is not taken along.
            if (bands[b].kind != "detail" && other.kind == "text" && other.box.left == own.left &&
                other.box.width == own.width)
                column_.push_back({static_cast<int>(b), static_cast<int>(o)});
        }
}

bool Board::mouse(const ui::Mouse& m) {
    const QPoint point = onPaper(m.x, m.y);
    switch (m.kind) {
        case ui::Mouse::wheel:
            // Ctrl zooms; otherwise a notch scrolls 60 pixels. Only the upper end is held here,
            // the lower one is clamped in paint, where the depth of the paper is known.
            if (m.modifiers & ui::key::Ctrl)
                zoom(m.notches > 0 ? 1.15 : 1 / 1.15);
            else
                scroll_ = std::max(0, scroll_ - m.notches * 60);
            return true;
        case ui::Mouse::doubleClick:
            if (draft_.object() && draft_.object()->kind == "text") write();
            return true;
        case ui::Mouse::press: {
            // Must come before the choice changes, since leave puts the text into whatever is
            // chosen at that moment.
            if (writing_) leave(true);
            moved_ = false;
            grab_ = point;
            handle_ = handleAt(m.x, m.y);
            // Looks 3 pixels higher than the pointer, 300 / scale_ being 3 pixels in paper units.
            // A press on or just below the lower edge of a band thus still belongs to that band
            // and can size it.
            const int band = draft_.bandAt(point.y() - static_cast<int>(300 / scale_));
            if (m.x < left_ && band >= 0) {  // a tab; its lower edge sizes the band
                // Object -1 means the band itself is chosen. draft_.band() then names it, and drag
                // uses that to know whose height to change.
                draft_.chosen = {{band, -1}};
                const QRect place = onScreen(draft_.place(band));
                act_ = std::abs(place.bottom() - m.y) < near ? banding : none;
                height_ = draft_.format().bands[static_cast<std::size_t>(band)].height;
                return true;
            }
            // On a handle the choice stays as it is, even if a smaller object lies beneath.
            // Otherwise Shift adds or removes the object, and a press on one that is already
            // chosen keeps the whole choice, so that several can be dragged together.
            if (handle_ < 0) {
                const Draft::Spot spot = at(point);
                if (spot.object < 0)
                    draft_.chosen.clear();
                else if (m.modifiers & ui::key::Shift)
                    draft_.chose(spot) ? void(std::erase(draft_.chosen, spot)) : draft_.chosen.push_back(spot);
                else if (!draft_.chose(spot))
                    draft_.chosen = {spot};
            }
            // Comes after the choice is settled: an empty choice, or one just emptied with Shift,
            // starts no act.
            act_ = !draft_.object() ? none : handle_ >= 0 ? sizing : moving;
            findColumn();
            from_.clear();
            // The boxes are copied in the order of the choice; drag walks the same order.
            for (const Draft::Spot& s : draft_.chosen)
                if (s.object >= 0)
                    from_.push_back(draft_.format()
                                        .bands[static_cast<std::size_t>(s.band)]
                                        .objects[static_cast<std::size_t>(s.object)]
                                        .box);
            return true;
        }
        case ui::Mouse::move:
            if (act_ == none || !(m.button & 1)) return false;
            // The length is in paper units, so times scale_ it is hundredths of a pixel: under 3
            // pixels the press still counts as a click and nothing shifts.
            if (!moved_ && (point - grab_).manhattanLength() * scale_ < 300) return false;
            // begin is called once for each drag, before its first edit, however many moves
            // follow.
            if (!std::exchange(moved_, true)) draft_.begin();
            drag(point, m.modifiers & ui::key::Alt);
            return true;
        case ui::Mouse::release: {
            const int to = draft_.bandAt(point.y());
            // Only a single object that was really moved changes bands, and the band under the
            // pointer decides, not the edges of the object.
            if (act_ == moving && moved_ && draft_.chosen.size() == 1 && to >= 0 && to != draft_.band()) {
                const Draft::Spot from = draft_.chosen.front();  // it now belongs where it lies
                // The difference of the band tops keeps the object where it lies on the paper.
                // From a band at 2000 to one at 5000, by is -3000, and a top of 3400 becomes 400.
                const int by = draft_.place(from.band).top - draft_.place(to).top;
                draft_.edit([&](Format& f) {
                    auto& objects = f.bands[static_cast<std::size_t>(from.band)].objects;
                    // Copied before the erase, which destroys the original.
                    Object object = objects[static_cast<std::size_t>(from.object)];
                    objects.erase(objects.begin() + from.object);
                    object.box.top = std::max(0, object.box.top + by);
                    auto& there = f.bands[static_cast<std::size_t>(to)].objects;
                    // The choice follows the object to its new spot, the size before push_back
                    // being its index there.
                    draft_.chosen = {{to, static_cast<int>(there.size())}};
                    there.push_back(object);
                });
            }
            act_ = none;
            guideX_ = guideY_ = -1;
            measure_.clear();
            return true;
        }
    }
    return false;
}

// x and y are directions of -1, 0 or 1. A step is half a millimetre, or a tenth when fine. There
// is no snapping here, and the texts of a column do not follow.
void Board::move(int x, int y, bool size, bool fine) {
    const int step = fine ? 10 : half;
    draft_.each([&](Object& object) {
        if (size)
            object.box.width = std::max(0, object.box.width + x * step),
            object.box.height = std::max(0, object.box.height + y * step);
        else
            object.box.left += x * step, object.box.top += y * step;
    });
}

// ---- data from the list

void Board::hover(const Datum* datum, int x, int y) {
    // Screen coordinates, unlike those of the draft. A null datum ends the hovering.
    hover_ = datum ? std::optional(QPoint(x, y)) : std::nullopt;
    hovered_ = datum ? datum->caption : "";
}

void Board::drop(const Datum& datum, int x, int y) {
    // First of all, so that the tag disappears even when the drop is turned down below.
    hover(nullptr, 0, 0);
    const QPoint point = onPaper(x, y);
    const int band = draft_.bandAt(point.y());
    if (band < 0 || x < left_) return;
    Draft::Spot onto = at(point);
    if (onto.object >= 0) {
        const Object& object =
            draft_.format().bands[static_cast<std::size_t>(onto.band)].objects[static_cast<std::size_t>(onto.object)];
        // Only a text in the band under the pointer can receive the datum. The spot may be in
        // another band, since objects can reach beyond their own and targets are widened.
        if (object.kind != "text" || onto.band != band) onto = {};
    }
    const Box place = draft_.place(band);
    draft_.drop(datum, band, point.x() - place.left, point.y() - place.top, onto);
}

// ---- writing

void Board::write() {
    // Writing works on a copy in text_, with the caret at its end; the format does not change
    // until leave(true).
    if (!draft_.object() || draft_.object()->kind != "text") return;
    writing_ = true;
    text_ = QString::fromStdString(draft_.object()->text);
    caret_ = static_cast<int>(text_.size());
    offer_ = 0;
}

void Board::leave(bool keep) {
    // Clears the flag first, so calling it when nothing is being written does nothing. Callers may
    // use it freely before any step that needs the finished text.
    if (!std::exchange(writing_, false) || !keep || !draft_.object()) return;
    const std::string text = text_.toStdString();
    // An unchanged text is not written back, so merely opening and closing the editor leaves the
    // draft alone.
    if (text != draft_.object()->text) draft_.each([&](Object& object) { object.text = text; });
}

// Offers data while the caret stands after a '{' that is not closed before it. In "Total {Imp" the
// part "Imp" is looked for anywhere in caption or name, through plainOf. At most six are answered,
// as pointers into the draft's catalogue, not to be kept for long.
std::vector<const Datum*> Board::offers() const {
    const QString before = text_.left(caret_);
    const qsizetype open = before.lastIndexOf('{');
    if (open < 0 || before.indexOf('}', open) >= 0) return {};
    const std::string typed = plainOf(before.mid(open + 1).toStdString());
    std::vector<const Datum*> all;
    for (const DataTable& table : draft_.catalogue())
        for (const Datum& datum : table.data)
            if (all.size() < 6 && (plainOf(datum.caption).find(typed) != std::string::npos ||
                                   plainOf(datum.name).find(typed) != std::string::npos))
                all.push_back(&datum);
    return all;
}

void Board::take(const Datum& datum) {
    // Needs an open brace before the caret, which holds whenever offers gave something. With
    // "Total {Imp", open is 6 and the caret 10; taking Importe puts "{Importe}" there and the
    // caret at 6 + 9 = 15. Text after the caret stays.
    const qsizetype open = text_.left(caret_).lastIndexOf('{');
    const QString name = "{" + QString::fromStdString(datum.name) + "}";
    text_.replace(open, caret_ - open, name);
    caret_ = static_cast<int>(open + name.size());
    offer_ = 0;
}

bool Board::key(int key, const std::string& typed) {
    using namespace ui;
    // While writing, keys belong to the text. This block returns in every case, so no arrow or
    // Delete reaches the objects.
    if (writing_) {
        const auto found = offers();
        const int offered = static_cast<int>(found.size());
        switch (key) {
            case key::Esc:
                return leave(false), true;
            case key::Enter:
                // The list may have become shorter since offer_ was set, as Backspace and the
                // arrows do not reset it; hence the min.
                if (offered) return take(*found[static_cast<std::size_t>(std::min(offer_, offered - 1))]), true;
                return leave(true), true;
            case key::Shift + key::Enter:
                return text_.insert(caret_++, '\n'), true;
            case key::Tab:
                return leave(true), true;
            case key::Up:
            case key::Down:
                // Going up adds offered - 1 rather than taking 1 off, which keeps the remainder
                // from being negative: with 4 offers, from 0 up is (0 + 3) % 4 = 3.
                if (offered) offer_ = (offer_ + (key == key::Down ? 1 : offered - 1)) % offered;
                return true;
            case key::Left:
                return caret_ = std::max(0, caret_ - 1), true;
            case key::Right:
                return caret_ = std::min(static_cast<int>(text_.size()), caret_ + 1), true;
            case key::Home:
                return caret_ = 0, true;
            case key::End:
                return caret_ = static_cast<int>(text_.size()), true;
            case key::Backspace:
                if (caret_) text_.remove(--caret_, 1);
                return true;
            case key::Delete:
                return text_.remove(caret_, 1), true;
            default:
                break;
        }
        const QString letters = QString::fromStdString(typed);
        // Keys without a printable character are answered with false, as not used here.
        if (letters.isEmpty() || !letters[0].isPrint()) return false;
        text_.insert(caret_, letters);
        caret_ += static_cast<int>(letters.size());
        offer_ = 0;
        return true;
    }
    // Shift turns moving into sizing, Ctrl makes the step fine. Both are masked out for the arrows
    // only; the switch after it sees the full key, so Ctrl+Delete does not remove anything here.
    const bool size = key & key::Shift, fine = key & key::Ctrl;
    switch (key & ~(key::Shift | key::Ctrl)) {
        case key::Left:
            return move(-1, 0, size, fine), true;
        case key::Right:
            return move(1, 0, size, fine), true;
        case key::Up:
            return move(0, -1, size, fine), true;
        case key::Down:
            return move(0, 1, size, fine), true;
        default:
            break;
    }
    switch (key) {
        case key::F2:
        case key::Enter:
            return write(), true;
        case key::Delete:
            return draft_.remove(), true;
        case key::Tab:
            if (const int band = draft_.band(); band >= 0) {
                const int count =
                    static_cast<int>(draft_.format().bands[static_cast<std::size_t>(band)].objects.size());
                // Goes round the objects of the band. With only the band chosen the object is -1,
                // so (-1 + 1) % count begins at the first.
                if (count) draft_.chosen = {{band, (draft_.chosen.front().object + 1) % count}};
                return true;
            }
            return false;
        case key::Esc:
            // With nothing to give up, Esc is answered as unused.
            if (draft_.chosen.empty()) return false;
            return draft_.chosen.clear(), true;
        default:
            return false;
    }
}

// ---- painting

void Board::paint(QPainter& p, int width, int height) {
    room_ = {width, height};
    look::box(p, {0, 0, width, height}, look::desktop, {}, look::cardRadius);
    // The order here counts: depth and scale first, then the scroll that they limit, then the
    // origin that depends on the scroll. onScreen is right only after that.
    const Sheet sheet = sheetOf(draft_.format());
    const auto pages = draft_.pages();
    int deep = pages->size() ? (*pages)[0].height : sheet.height;
    // Leaves 3 mm below each band, so the paper is never shorter than what is laid out on it.
    for (int i = 0; i < static_cast<int>(draft_.format().bands.size()); ++i)
        deep = std::max(deep, draft_.place(i).bottom() + 300);
    // At least 10 mm, which keeps the division below from running into 0 on a sheet without width.
    const double wide = std::max(1000, sheet.width) / 100.0;
    // Fits the sheet into the room beside the tabs, but not above 5 pixels a millimetre before
    // zooming. A 210 mm sheet in 960 pixels gets 850 / 210, about 4.05; in 1200 pixels it would be
    // 5.19 and becomes 5.
    scale_ = std::min((width - tabs - margin) / wide, 5.0) * zoom_;
    scroll_ = std::clamp(scroll_, 0,
                         std::max(0, static_cast<int>(deep * scale_ / 100) + 2 * margin + ruler + hints - height));
    left_ = tabs + std::max(0, static_cast<int>(width - tabs - margin - wide * scale_) / 2);
    top_ = ruler + margin - scroll_;

    p.save();
    // Keeps scrolled paper out of the ruler. It is lifted again before the ruler is painted, which
    // would otherwise be clipped away.
    p.setClipRect(0, ruler, width, height - ruler);
    const QRect paper = onScreen({0, 0, sheet.width, deep});
    p.fillRect(paper.adjusted(-1, -1, 2, 3), QColor(27, 37, 52, 26));
    p.fillRect(paper, look::paper);
    // The first page as it prints lies beneath the marks of the editor. The inner save keeps its
    // clip and shifted origin from reaching what follows.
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
    // A guide is a place on the paper, negative for none; the line crosses the whole board so that
    // alignment shows over all bands.
    if (const int x = onScreen({guideX_, 0, 0, 0}).x(); guideX_ >= 0) p.drawLine(x, 0, x, height);
    if (const int y = onScreen({0, guideY_, 0, 0}).y(); guideY_ >= 0) p.drawLine(0, y, width, y);
    if (writing_) paintWriting(p);
    if (hover_) {
        const QString text = QString::fromStdString(hovered_);
        const QRect tag(hover_->x() + 12, hover_->y() + 8, look::width(text, look::font(12)) + 16, 24);
        look::box(p, tag, look::accent, {}, 4);
        look::text(p, tag, text, look::paper, look::font(12), Qt::AlignHCenter);
    }
    p.restore();
    paintRuler(p);
    const QRect line(0, height - hints, width, hints);
    p.fillRect(line, look::ground);
    // The first fault takes the place of the hints until it is gone.
    const bool wrong = !draft_.faults().empty();
    look::text(p, line.adjusted(10, 0, -10, 0),
               wrong ? QString::fromStdString(draft_.faults().front().text)
                     : QStringLiteral("Doble clic o F2: escribir   ·   {: insertar un dato   ·   flechas: mover   ·   "
                                      "Alt: sin imán   ·   Ctrl y rueda: acercar   ·   F5: vista previa"),
               wrong ? faulty : look::caption, look::font(12));
}

void Board::paintRuler(QPainter& p) const {
    const Sheet sheet = sheetOf(draft_.format());
    p.fillRect(0, 0, room_.width(), ruler, look::ground);
    if (draft_.object()) {
        const QRect r = onScreen(draft_.place(draft_.chosen.front()));
        p.fillRect(r.left(), 0, r.width(), ruler, look::chosen);
    }
    // Zero is at the left margin of the sheet, not at the edge of the paper, and the marks end at
    // the right margin. There is one each 5 mm, longer at 10, where the number is in centimetres.
    for (int mm = 0; mm * 100 <= sheet.width - sheet.left - sheet.right; mm += 5) {
        const int x = onScreen({sheet.left + mm * 100, 0, 0, 0}).x();
        p.fillRect(x, mm % 10 ? ruler - 4 : ruler - 8, 1, mm % 10 ? 4 : 8, look::edge);
        if (mm % 10 == 0)
            look::text(p, {x + 3, 0, 24, ruler - 4}, QString::number(mm / 10), look::caption, look::font(11));
    }
}

void Board::paintBands(QPainter& p) const {
    for (int i = 0; i < static_cast<int>(draft_.format().bands.size()); ++i) {
        const Band& band = draft_.format().bands[static_cast<std::size_t>(i)];
        const QRect place = onScreen(draft_.place(i));
        if (place.height() <= 0) continue;
        const QColor colour = colorOf(band);
        QColor pale = colour;
        pale.setAlpha(draft_.band() == i ? 90 : 45);
        // Between 13 and 20 pixels high, so that even a very low band has a name to read and to
        // press.
        const QRect tab(left_ - tabs + 10, place.top(), tabs - 18, std::min(20, std::max(13, place.height() - 1)));
        look::box(p, tab, pale, {}, 4);
        look::text(p, tab.adjusted(7, 0, -3, 0), QString::fromStdString(Draft::nameOf(band)), colour.darker(125),
                   look::font(11, look::semibold));
        p.fillRect(left_ - 4, place.top(), 3, place.height() - 1, colour);
        p.setPen(QPen(QColor(90, 148, 207, 110), 1, Qt::DashLine));
        const Sheet sheet = sheetOf(draft_.format());
        p.drawLine(left_, place.bottom(), left_ + onScreen({0, 0, sheet.width, 0}).width(), place.bottom());
        for (int o = 0; o < static_cast<int>(band.objects.size()); ++o) {
            const bool wrong = draft_.fault({i, o}), plain = !draft_.pages()->size();  // no rows: as it is written
            // What a condition hides shows while its band is in use
            if (!wrong && !plain && (draft_.printed({i, o}) || draft_.band() != i)) continue;
            const QColor letters = wrong ? faulty : look::caption;
            p.setPen(QPen(wrong ? faulty : look::line, 1, wrong ? Qt::SolidLine : Qt::DotLine));
            p.setBrush(Qt::NoBrush);
            const QRect r = onScreen(draft_.place({i, o}));
            p.drawRect(r);
            if (wrong || plain)
                look::text(p, r.adjusted(2, 0, 0, 0),
                           QString::fromStdString(band.objects[static_cast<std::size_t>(o)].text), letters,
                           look::font(11));
        }
    }
}

void Board::paintChosen(QPainter& p) const {
    for (const Draft::Spot& spot : draft_.chosen) {
        if (spot.object < 0) continue;
        const QRect r = onScreen(draft_.place(spot));
        look::box(p, r.adjusted(-1, -1, 1, 1), {}, look::accent, 2);
        // Handles only where handleAt would answer to them: on a single object. While writing they
        // would cover the text.
        if (draft_.chosen.size() > 1 || writing_) continue;
        for (const QPoint& c :
             {r.topLeft(), r.topRight(), r.bottomLeft(), r.bottomRight(), QPoint(r.center().x(), r.top()),
              QPoint(r.center().x(), r.bottom()), QPoint(r.left(), r.center().y()), QPoint(r.right(), r.center().y())})
            look::box(p, {c.x() - handle / 2, c.y() - handle / 2, handle, handle}, look::paper, look::accent, 3);
        // Filled during a drag and cleared on release, so the tag shows only then.
        if (measure_.empty()) continue;
        const QString text = QString::fromStdString(measure_);
        const QRect tag(r.left(), r.bottom() + 8, look::width(text, look::font(12)) + 14, 20);
        look::box(p, tag, look::ink, {}, 4);
        look::text(p, tag, text, look::paper, look::font(12), Qt::AlignHCenter);
    }
}

void Board::paintWriting(QPainter& p) {
    const QStringList lines = text_.split('\n');
    const QRect at = onScreen(draft_.place(draft_.chosen.front()));
    int wide = std::max(at.width(), 160);
    for (const QString& line : lines) wide = std::max(wide, look::width(line, look::font(12)) + 16);
    const QRect place(at.left() - 4, at.top() - 3, wide, static_cast<int>(lines.size()) * lineHeight + 6);
    look::box(p, place, look::paper, look::accent, 3, 2);
    // What is left of the caret position from the start of each line; the 1 taken off per line is
    // the newline. For "ab\ncd" and caret 4, the first line is too short, 4 - 3 = 1 remains, and
    // the mark stands after the c. Afterwards it is negative, so it is drawn once.
    int before = caret_, y = place.top() + 3;
    for (const QString& line : lines) {
        const QRect row(place.left() + 6, y, wide, lineHeight);
        look::text(p, row, line, look::ink, look::font(12));
        if (before >= 0 && before <= line.size())
            p.fillRect(row.left() + look::width(line.left(before), look::font(12)), y + 2, 1, lineHeight - 4,
                       look::ink);
        before -= static_cast<int>(line.size()) + 1;
        y += lineHeight;
    }
    // Worked out anew with each paint, from the same text and caret that key uses, so list and
    // keys agree.
    const auto found = offers();
    if (found.empty()) return;
    const QRect list(place.left(), place.bottom() + 4, 360, static_cast<int>(found.size()) * 26 + 8);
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
