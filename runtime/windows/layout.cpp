/*
 * Turns the controls of a window into rectangles, by way of a tree of boxes. The Layout methods
 * build that tree while controls are added; enter comes first, since the others follow its area
 * and column pointers. Afterwards arrange walks down from a box: leastWidth and wishedWidth settle
 * how columns divide the width, heightFor answers the height that a width needs, and the arrange
 * functions divide spare height and set each widget's geometry. Measuring and placing go through
 * the same helpers, so a change to one side has to be made on the other as well. Rows is rebuilt
 * for each question; what lasts is kept in the boxes and in the controls' widened and
 * captionPlace.
 */
#include "runtime/windows/layout.h"

#include <algorithm>
#include <numeric>

#include "runtime/windows/controls/entry.h"
#include "runtime/windows/look.h"
#include "runtime/windows/panel.h"

namespace ui {
namespace {

constexpr int titleHeight = 28, cellGap = 18, toolGap = 8, tabGap = 17, leastField = 96, widestField = 560,
              nameWidth = 150, longField = 380;  // longer ones reach to the edge
constexpr int cardWidth = 208, cardHeight = 104, highestCard = 204, highestBeside = 160, mostCards = 4, aboveField = 26;

struct Cell {
    ControlState* control;
    int caption, field;  // widths, as wished
    bool rigid;          // choices, checks and texts cannot be narrower
};
using Row = std::vector<Cell>;

/** Whether a control begins at the left edge, where captions do. */
bool spans(const ControlState& c) {
    // The check has to begin its row: one that stands beside another control keeps its place in
    // the field column, also in a dense window.
    return (c.part == Part::text && !c.variable) || (c.part == Part::check && c.window.dense && !c.beside);
}

// Such a caption takes no width in captionWidth; instead the row grows by aboveField in
// Rows::height.
bool above(const ControlState& c) { return c.window.alone && captionAtLeft(c.part) && !c.caption.empty() && !spans(c); }

int captionWidth(const ControlState& c) {
    if (above(c) || !captionAtLeft(c.part) || c.caption.empty() || spans(c)) return 0;
    const QFont& font = c.part == Part::total ? look::font(16, look::semibold) : look::font(look::captionSize);
    // Room for the mark of a required field, added once to the widest line of the caption.
    const int star = c.required ? 11 : 0;
    int widest = 0;
    for (const QString& line : look::plain(QString::fromStdString(c.caption)).split('\n'))
        widest = std::max(widest, look::width(line, font));
    return widest + star + look::captionGap;
}

Cell cellOf(ControlState& c) {
    const int own = c.width ? c.width : c.widget->wished().width();
    // A name shown after the field is wished for too, up to the widest field: a wish of 200 with a
    // name gives 350, one of 500 gives 560 and not 650. A control without any wish counts as
    // leastField.
    const int field = own ? std::min(own + (c.name ? nameWidth : 0), widestField) : leastField;
    return {&c, captionWidth(c), field, !isField(c)};
}

/** Rows of controls: captions and fields that stand at the same place in their rows are aligned. */
struct Rows {
    std::vector<Row> rows;
    std::vector<int> captions, fields;  // widths by place in the row; the last field of a row takes what is left
    int gap = cellGap;
    bool figures = true;  // only values to read: they share the whole width

    explicit Rows(const Box& box) {
        for (ControlState* c : box.controls) {
            if (!c->visible || !c->widget) continue;
            if (c->window.layout->tools) gap = toolGap;
            // The first control that shows opens a row even when it is marked as beside another,
            // because that other one may be hidden. So no row is ever empty, and row.size() - 1
            // cannot wrap around.
            if (!c->beside || rows.empty()) rows.emplace_back();
            rows.back().push_back(cellOf(*c));
            figures &= c->part == Part::text || c->part == Part::total;
        }
        for (const Row& row : rows)
            for (std::size_t i = 0; i < row.size(); ++i) {
                // Rows differ in length, so the list of places grows to that of the longest row.
                if (captions.size() <= i) captions.push_back(0);
                captions[i] = std::max(captions[i], row[i].caption);
            }
        // Fills fields for the first time; start() and fit() read them.
        limit(widestField);
    }

    /** Gives entries of nearly the same width that stand below each other the width of the widest. */
    void even() const {
        for (std::size_t i = 0; i < captions.size(); ++i) {
            std::vector<ControlState*> entries;
            for (const Row& row : rows)
                if (i < row.size() && row[i].control->part == Part::entry) entries.push_back(row[i].control);
            // Widest first, so that the first entry of each group sets the width the others are
            // raised to.
            std::ranges::sort(entries, std::greater(), [](const ControlState* c) { return boxWidth(*c); });
            int widest = 0;
            for (ControlState* c : entries) {
                const int own = boxWidth(*c);
                // An entry below two thirds of the group's widest begins a group of its own. With
                // 300, 210 and 180, the 210 joins (630 against 600) and is widened by 90, while
                // the 180 (540) starts anew and stays as it is.
                if (!widest || own * 3 < widest * 2) widest = own;
                // A width that was set explicitly is kept, though it may still be the measure for
                // others in its group.
                c->widened = c->width ? 0 : widest - own;
            }
        }
    }

    static int limited(const Cell& cell, int limit) { return cell.rigid ? cell.field : std::min(cell.field, limit); }

    /** Limits every field to this width, and answers the width of the rows. */
    int limit(int most) {
        fields.assign(captions.size(), 0);
        // The last field of a row is left out here, so a long one at the end does not push apart
        // the places of other rows.
        for (const Row& row : rows)
            for (std::size_t i = 0; i + 1 < row.size(); ++i) fields[i] = std::max(fields[i], limited(row[i], most));
        int width = 0;
        for (const Row& row : rows) {
            const std::size_t last = row.size() - 1;
            // A spanning control stands where the caption would, so the caption column is not
            // added before it. Otherwise, with captions of 80 and 60, fields of 200 and 150 and a
            // gap of 18, the row needs 80 + 200 + 18 + 60 + 150 = 508.
            const int caption = spans(*row[last].control) ? 0 : captions[last];
            width = std::max(width, start(last) + caption + limited(row[last], most));
        }
        return width;
    }

    int start(std::size_t i) const {  // of the i-th caption in its row
        int x = 0;
        for (std::size_t k = 0; k < i; ++k) x += captions[k] + fields[k] + gap;
        return x;
    }

    /** Fits the places to the width there is: the widest fields shrink first, figures spread. */
    void fit(int width) {
        // Figures only grow. With a width of 600, two places, captions of 100 each and a gap of
        // 18, there are 382 left, so each field gets at least 191.
        if (figures && fields.size() > 1) {
            const int gaps = gap * static_cast<int>(fields.size() - 1);
            const int room = width - gaps - std::accumulate(captions.begin(), captions.end(), 0);
            for (int& field : fields) field = std::max(field, room / static_cast<int>(fields.size()));
            return;
        }
        // The loop has no body because limit() itself rewrites fields on each call. Fields below
        // the current limit keep their width, which is why the widest give way first; rigid ones
        // do not give way at all.
        for (int most = widestField; most > leastField && limit(most) > width; most -= 8) {}
        // A wide control gets what its row leaves over once the last field has its wish. If a row
        // has two of them before its end, the first takes it all, since start(last) has then
        // already grown.
        for (const Row& row : rows)  // a wide one also before others
            for (std::size_t i = 0, last = row.size() - 1; i < last; ++i)
                if (row[i].control->wide)
                    fields[i] += std::max(0, width - start(last) - captions[last] - row[last].field);
    }

    /** The place of a field, from the left edge of the rows; its height is still open. */
    QRect field(const Row& row, std::size_t i, int width) const {
        const ControlState& c = *row[i].control;
        const int x = spans(c) ? start(i) : start(i) + captions[i];
        // Up to the end of its place, or to the right edge for the last control of a row.
        const int room = (i + 1 < row.size() ? start(i) + captions[i] + fields[i] : width) - x;
        const int wished = c.width ? c.width : c.widget->wished().width();
        // These fill their room. Others keep to their wish plus what even() added: a wish of 200
        // widened by 40 becomes 240 in a room of 300, whereas a wish of 400 takes the whole 300.
        const bool all = !wished || c.wide || c.window.alone || c.name || figures || wished >= longField;
        return {x, 0, all ? room : std::min(room, wished + c.widened), 0};
    }

    // Some widgets need more height when they are narrow, so this is only right after fit() has
    // settled the widths. A height set on the control goes before the widget's own.
    int height(const Row& row, int width) const {
        int height = 0;
        for (std::size_t i = 0; i < row.size(); ++i) {
            const ControlState& c = *row[i].control;
            const int own = c.height ? c.height : c.widget->heightFor(field(row, i, width).width());
            height = std::max(height, own + (above(c) ? aboveField : 0));
        }
        return height;
    }
};

int padding(const Box& box) {
    if (!box.card) return 0;
    return box.cramped ? look::crampedEdge : look::cardEdge;
}
int rowGap(const Box& box) {
    if (box.cramped) return look::rowGap - 2;
    // Reads the first control whether it shows or not, so a box of rows must have at least one.
    return box.controls[0]->window.alone ? 12 : look::rowGap;
}
/** Between boxes that stand beside or below each other. */
int gapOf(const std::vector<Box*>& boxes) {
    // The first box speaks for its neighbours, which holds because cramp() gives the whole tree
    // the same flag.
    return !boxes.empty() && boxes[0]->cramped ? look::crampedGap : look::cardGap;
}
int tileGap(const Box& box) { return box.cramped ? 5 : 8; }
int heading(const Box& box) { return box.title.empty() ? 0 : titleHeight; }

// A control whose height was set does not stretch, even if its widget could.
bool tallRow(const Row& row) {
    return std::any_of(row.begin(), row.end(),
                       [](const Cell& cell) { return cell.control->widget->tall() && !cell.control->height; });
}

int rowsHeight(const Box& box, int width) {
    Rows rows(box);
    const int inner = width - 2 * padding(box);
    rows.fit(inner);
    // Starts one gap short because each row adds one below itself: three rows of 30 with a gap of
    // 10 make -10 + 3 * 40 = 110, before padding and title.
    int height = 2 * padding(box) + heading(box) - rowGap(box);
    for (const Row& row : rows.rows) height += rows.height(row, inner) + rowGap(box);
    return height;
}

void arrangeRows(const Box& box, const QRect& place) {
    Rows rows(box);
    const QRect inner = place.adjusted(padding(box), padding(box) + heading(box), -padding(box), -padding(box));
    rows.fit(inner.width());
    // Has to come after fit() and before the fields are placed, since field() adds the widened
    // part to the wish.
    rows.even();
    const int talls = static_cast<int>(std::count_if(rows.rows.begin(), rows.rows.end(), tallRow));
    // Spare height goes in equal parts to the rows that can stretch: 300 given, 240 needed and two
    // such rows make 30 more for each. When there is too little height, nothing is taken away.
    const int extra = talls ? std::max(0, place.height() - rowsHeight(box, place.width())) / talls : 0;
    int y = inner.top();
    for (const Row& row : rows.rows) {
        const int height = rows.height(row, inner.width()) + (tallRow(row) ? extra : 0);
        for (std::size_t i = 0; i < row.size(); ++i) {
            ControlState& c = *row[i].control;
            QRect field = rows.field(row, i, inner.width());
            // Keeps only the widening that found room: wished 200, widened by 60 but placed with
            // 240 leaves 40.
            c.widened = std::clamp(field.width() - c.widget->wished().width(), 0, c.widened);  // not at a name's cost
            // A tall widget takes its whole row, including the extra height; the others keep their
            // own and are centred below, except a memo, which begins at the top.
            const int own = c.widget->tall() ? height : c.height ? c.height : c.widget->heightFor(field.width());
            field.setHeight(std::min(own, height));
            const int down = c.part == Part::memo ? 0 : (height - field.height()) / 2;
            // With the caption above, the field goes to the bottom of the row, so fields of
            // different heights still end on one line.
            field.translate(inner.left(), y + (above(c) ? height - field.height() : down));
            c.widget->setGeometry(field);
            if (above(c)) {
                c.captionPlace = QRect(field.left(), field.top() - aboveField, field.width(), aboveField);
                continue;
            }
            const int x = inner.left() + rows.start(i);
            // For other parts the caption's rectangle is no higher than an entry, so beside a high
            // field it stays at the top.
            const bool centred = c.part == Part::total || c.part == Part::entry;
            c.captionPlace = QRect(x, field.top(), field.left() - x,
                                   std::min(field.height(), centred ? 99 : int(look::entryHeight)));
        }
        y += height + rowGap(box);
    }
}

std::vector<ControlState*> visible(const Box& box) {
    std::vector<ControlState*> list;
    for (ControlState* c : box.controls)
        if (c->visible && c->widget) list.push_back(c);
    return list;
}

int tileHeight(const std::vector<ControlState*>& tiles) {
    int height = 0;
    for (ControlState* c : tiles) height = std::max(height, c->widget->wished().height());
    return height;
}

// The first tile decides for the whole grid, which therefore must not be empty.
bool ofPictures(const Box& grid) { return grid.controls[0]->tileKind == TileKind::picture; }

/** Picture tiles keep their places whether they show or not. */
std::vector<ControlState*> tilesOf(const Box& grid) { return ofPictures(grid) ? grid.controls : visible(grid); }

int gridRows(const Box& box, std::size_t tiles) {
    // Rounds up, so 9 tiles in 4 columns need (9 + 3) / 4 = 3 rows. The share is the number of
    // columns here and must be at least 1.
    return static_cast<int>((tiles + static_cast<std::size_t>(box.share) - 1) / static_cast<std::size_t>(box.share));
}

void arrangeGrid(const Box& box, const QRect& place) {
    const auto tiles = tilesOf(box);
    const int rows = gridRows(box, tiles.size()), gap = tileGap(box);
    // Happens when no tile shows, and has to come before the division by rows.
    if (!rows) return;
    const int share = (place.height() + gap) / rows - gap;
    // Pictures fill the height there is; other tiles stop at twice their wished height and leave
    // the rest empty.
    const int height = ofPictures(box) ? share : std::min(share, 2 * tileHeight(tiles));
    for (std::size_t i = 0; i < tiles.size(); ++i) {
        const int column = static_cast<int>(i) % box.share, row = static_cast<int>(i) / box.share;
        // Both edges come from the same formula, so rounding does not add up across the row. A
        // width of 401 with a gap of 8 and three columns gives tiles of 128, 128 and 129, ending
        // exactly at the right edge.
        const int left = place.left() + column * (place.width() + gap) / box.share;
        const int right = place.left() + (column + 1) * (place.width() + gap) / box.share - gap;
        tiles[i]->widget->setGeometry(left, place.top() + row * (height + gap), right - left, height);
    }
}

int stripWeight(const ControlState* tile) { return tile->main ? 5 : 3; }

void arrangeStrip(const Box& box, const QRect& place) {
    const auto tiles = visible(box);
    const int gap = tileGap(box);
    int all = 0, passed = 0;
    for (const ControlState* tile : tiles) all += stripWeight(tile);
    for (ControlState* tile : tiles) {
        // Edges follow the weights passed so far. In a width of 392 with a gap of 8, a main tile
        // followed by a plain one get 242 and 142: the first ends at 400 * 5 / 8 - 8, the second
        // begins at 250.
        const int left = passed * (place.width() + gap) / all;
        passed += stripWeight(tile);
        const int right = passed * (place.width() + gap) / all - gap;
        tile->widget->setGeometry(place.left() + left, place.top(), right - left, place.height());
    }
}

/** The width of so many tiles beside each other. `usual` is that of a tile that has no wish of its own. */
int tilesWidth(const Box& box, int count, int usual) {
    // The first tile's wish stands for all of them. Four tiles of 120 with a gap of 8 take 4 * 128
    // - 8 = 504.
    const int own = box.controls[0]->widget->wished().width();
    return count * ((own ? own : usual) + tileGap(box)) - tileGap(box);
}

/** Places as many cards side by side as fit. The main one takes two places, and a wide one its whole row. */
std::vector<QRect> cardPlaces(const std::vector<ControlState*>& cards, const QRect& place, int height, int lower = 0) {
    // One gap is added to the width because n cards have only n - 1 gaps between them. At least
    // one column remains, however narrow the place.
    const int columns = std::clamp((place.width() + look::cardGap) / (cardWidth + look::cardGap), 1, mostCards);
    const auto left = [&](int column) { return column * (place.width() + look::cardGap) / columns; };
    std::vector<QRect> places;
    int column = 0, y = place.top(), last = 0;
    for (const ControlState* c : cards) {
        const int wide = c->wide || c->rows ? columns : c->main ? std::min(2, columns) : 1;
        // The height of the row just finished is still in last, so this must run before last is
        // set for the new card.
        if (column + wide > columns) column = 0, y += last + look::cardGap;
        // A wide card has its row to itself and so may have another height than the rest without
        // disturbing neighbours.
        last = c->wide ? std::max(lower, c->widget->wished().height()) : height;
        places.emplace_back(place.left() + left(column), y, left(column + wide) - left(column) - look::cardGap, last);
        column += wide;
    }
    return places;
}

int cardsHeight(const Box& box, int width, int height) {
    const auto cards = visible(box);
    // Cards are placed downwards, so the last one is the lowest. QRect::bottom() is top + height -
    // 1, hence the 1.
    return cards.empty() ? 0 : cardPlaces(cards, {0, 0, width, 0}, height).back().bottom() + 1;
}
int leastCard(const std::vector<ControlState*>& cards) {
    return std::max(cardHeight, cards[0]->widget->wished().height());
}

/** Rows share the height there is; the card of a whole program takes all of it, and so do those beside it. */
void arrangeCards(const Box& box, const QRect& place) {
    const auto cards = visible(box);
    if (cards.empty()) return;
    // Grows by one pixel at a time as long as the cards, broken into rows at this width, still fit
    // the place. If they do not fit even at the least height, they keep it and reach beyond the
    // place.
    int height = leastCard(cards);
    const int most = cards[0]->rows ? place.height() : highestCard;
    while (height < most && cardsHeight(box, place.width(), height + 1) <= place.height()) ++height;
    const auto& all = cards[0]->window.controls;
    // Looks through the controls of the whole window, not just this box, so wide cards in a
    // neighbouring box grow along with the card of a program.
    const bool program = std::ranges::any_of(all, [](auto& c) { return c->part == Part::card && c->rows; });
    const int share = (place.height() + look::cardGap) / static_cast<int>(cards.size()) - look::cardGap;
    const auto places = cardPlaces(cards, place, height, program ? std::min(share, highestBeside) : 0);
    for (std::size_t i = 0; i < cards.size(); ++i) cards[i]->widget->setGeometry(places[i]);
}

// Measuring and placing both start from this list, so a box that does not show takes up neither
// room nor a gap.
std::vector<Box*> shown(const Box& box) {
    std::vector<Box*> list;
    for (const auto& part : box.parts)
        if (shows(*part)) list.push_back(part.get());
    return list;
}

/** Widths of columns beside each other; none = they do not fit and stand below each other. */
std::vector<int> columnWidths(const std::vector<Box*>& columns, int width) {
    // Needs at least one column.
    int room = width - gapOf(columns) * static_cast<int>(columns.size() - 1);
    // A fixed column at the end is set aside with its gap, and the others divide the rest: of 1000
    // with a gap of 12 and a fixed 300, they get 688. If they do not fit there, the empty answer
    // is passed on.
    if (columns.size() > 1 && columns.back()->fixed) {
        const std::vector<Box*> others(columns.begin(), columns.end() - 1);
        std::vector<int> widths = columnWidths(others, width - columns.back()->fixed - gapOf(columns));
        if (!widths.empty()) widths.push_back(columns.back()->fixed);
        return widths;
    }
    int shares = 0, least = 0;
    std::vector<int> weights;
    for (Box* c : columns) shares += c->share, least += leastWidth(*c);
    // A single column is never refused, since there is nothing it could be moved below.
    if (least > room && columns.size() > 1) return {};
    // One share among the columns is enough to make shares count for all of them; a column without
    // one then weighs 1. Only when there are none do the wished widths decide.
    for (Box* c : columns) weights.push_back(shares ? std::max(1, c->share) : std::max(1, wishedWidth(*c)));
    const auto [low, high] = std::minmax_element(weights.begin(), weights.end());
    // Wishes of 300 and 380 become equal (1140 against 1200); 300 and 400 keep their proportion.
    if (!shares && *high * 3 < *low * 4) std::fill(weights.begin(), weights.end(), 1);  // nearly equal looks untidy
    const int all = std::accumulate(weights.begin(), weights.end(), 0);
    std::vector<int> widths;
    for (int w : weights) widths.push_back(room * w / all);
    for (std::size_t i = 0; i < columns.size(); ++i) {  // what is too narrow takes from the widest other
        const int lack = leastWidth(*columns[i]) - widths[i];
        if (lack <= 0) continue;
        // Set to zero for the moment, so that the search for the widest finds another column. With
        // widths of 450 and 150 and a least of 200 for the second, the first gives 50 and they end
        // at 400 and 200.
        const int own = std::exchange(widths[i], 0);
        *std::max_element(widths.begin(), widths.end()) -= lack;
        widths[i] = own + lack;
    }
    // Division rounds down; the last column takes the remainder, so that the widths add up to the
    // room: 100 among three equal ones is 33, 33 and 34.
    widths.back() += room - std::accumulate(widths.begin(), widths.end(), 0);
    return widths;
}

int stackHeight(const std::vector<Box*>& parts, int width) {
    int height = parts.empty() ? 0 : -gapOf(parts);
    for (Box* part : parts) height += heightFor(*part, width) + gapOf(parts);
    return height;
}

/** Stacks boxes. Spare height goes to the tall ones; without any, the last card of a column reaches to the bottom. */
void arrangeStack(const std::vector<Box*>& parts, const QRect& place, bool fillLast) {
    const int talls = static_cast<int>(std::count_if(parts.begin(), parts.end(), [](Box* b) { return tall(*b); }));
    // May be negative, and then the tall boxes shrink by it.
    const int extra = place.height() - stackHeight(parts, place.width());
    int y = place.top(), left = talls;
    for (Box* part : parts) {
        // The last tall box also gets the remainder of the division: 10 spare pixels among three
        // make 3, 3 and 4.
        int height = heightFor(*part, place.width());
        if (tall(*part))
            height += extra / talls + (--left ? 0 : extra % talls);
        else if (!talls && fillLast && part == parts.back() && extra > 0)
            height += extra;
        arrange(*part, QRect(place.left(), y, place.width(), std::max(0, height)));
        y += height + gapOf(parts);
    }
}

/** When not all columns fit side by side, answers the first ones that do, if they are two or more. */
std::vector<Box*> firstThatFit(std::vector<Box*> columns, int width) {
    while (columns.size() > 1 && columnWidths(columns, width).empty()) columns.pop_back();
    // One column alone is no band, so the answer is empty and the caller stacks every column.
    return columns.size() > 1 ? columns : std::vector<Box*>();
}

// Relies on first being the leading part of all, as firstThatFit leaves it.
std::vector<Box*> after(const std::vector<Box*>& first, const std::vector<Box*>& all) {
    return {all.begin() + std::ssize(first), all.end()};
}

int bandHeight(const std::vector<Box*>& columns, int width) {
    const std::vector<int> widths = columnWidths(columns, width);
    // Columns that do not fit side by side break up: the first ones that fit form a band, and the
    // rest are stacked below over the full width. The inner call ends at once, because those first
    // ones are known to fit. arrangeBand breaks up in the same way.
    if (widths.empty()) {
        const std::vector<Box*> first = firstThatFit(columns, width);
        return (first.empty() ? 0 : bandHeight(first, width) + gapOf(columns)) +
               stackHeight(after(first, columns), width);
    }
    int height = 0;
    for (std::size_t i = 0; i < columns.size(); ++i) height = std::max(height, heightFor(*columns[i], widths[i]));
    return height;
}

void arrangeBand(const std::vector<Box*>& columns, const QRect& place) {
    const std::vector<int> widths = columnWidths(columns, place.width());
    if (widths.empty()) {
        const std::vector<Box*> first = firstThatFit(columns, place.width());
        const int height = first.empty() ? 0 : bandHeight(first, place.width());
        if (height) arrangeBand(first, QRect(place.topLeft(), QSize(place.width(), height)));
        // The stack gets all the height below the first columns, so tall boxes in it can still
        // stretch.
        return arrangeStack(after(first, columns), place.adjusted(0, height ? height + gapOf(columns) : 0, 0, 0),
                            false);
    }
    int x = place.left();
    for (std::size_t i = 0; i < columns.size(); ++i) {
        arrange(*columns[i], QRect(x, place.top(), widths[i], place.height()));
        x += widths[i] + gapOf(columns);
    }
}

void hide(Box& box) {
    box.place = {};
    for (ControlState* c : box.controls)
        if (c->widget) c->widget->hide();
    for (auto& part : box.parts) hide(*part);
}

const Box* openPage(const Box& box) {
    // Pages count from 1, and anything lower means the first. A number beyond the last gives no
    // page, and arrangePages then hides them all.
    const std::size_t page = static_cast<std::size_t>(std::max(1, box.controls[0]->page)) - 1;
    return page < box.parts.size() ? box.parts[page].get() : nullptr;
}

/** The room that the tabs take from the pages, above them or at their left. */
int barHeight(const Box& box) {
    const ControlState& bar = *box.controls[0];
    // Upright tabs stand at the left and take width instead, through barWidth.
    if (bar.upright) return 0;
    return bar.widget->wished().height() + (bar.window.touch ? tileGap(box) + 2 : tabGap);
}
int barWidth(const Box& box) {
    return box.controls[0]->upright ? box.controls[0]->widget->wished().width() + tabGap : 0;
}

void arrangePages(Box& box, const QRect& place) {
    Widget& bar = *box.controls[0]->widget;
    bar.setGeometry(place.left(), place.top(), bar.control.upright ? bar.wished().width() : place.width(),
                    bar.wished().height());
    // The other pages are hidden on each pass, so a new page number takes effect with the next
    // arrange.
    const Box* open = openPage(box);
    for (auto& page : box.parts)
        if (page.get() == open)
            arrange(*page, place.adjusted(barWidth(box), barHeight(box), 0, 0));
        else
            hide(*page);
}

}  // namespace

// Paddings and gaps depend on this flag, so it has to be set before anything is measured.
void cramp(Box& box, bool cramped) {
    box.cramped = cramped;
    for (auto& part : box.parts) cramp(*part, cramped);
}

bool shows(const Box& box) {
    // The tabs alone decide, whatever their pages hold.
    if (box.kind == Box::pages) return box.controls[0]->visible;
    return std::any_of(box.controls.begin(), box.controls.end(), [](ControlState* c) { return c->visible; }) ||
           std::any_of(box.parts.begin(), box.parts.end(), [](const auto& part) { return shows(*part); });
}

// For pages this also counts the closed ones, so a box of pages does not change between tall and
// not tall when another page is opened.
bool tall(const Box& box) {
    if (box.kind == Box::strip) return false;
    return std::any_of(box.controls.begin(), box.controls.end(),
                       [](ControlState* c) { return c->visible && c->widget && c->widget->tall() && !c->height; }) ||
           std::any_of(box.parts.begin(), box.parts.end(),
                       [](const auto& part) { return shows(*part) && tall(*part); });
}

int leastWidth(const Box& box) {
    int width = 0;
    switch (box.kind) {
        case Box::rows:
            return Rows(box).limit(leastField) + 2 * padding(box);
        case Box::grid:
            return tilesWidth(box, box.share, 120);
        case Box::strip:
            return tilesWidth(box, static_cast<int>(visible(box).size()), 120);
        case Box::cards:
            // Two cards side by side, though cardPlaces can go down to one column.
            return 2 * (cardWidth + look::cardGap) - look::cardGap;
        case Box::single:
            return std::min(280, wishedWidth(box));
        default:
            // The widest part is enough for a band too, because its columns can move below each
            // other.
            for (Box* part : shown(box)) width = std::max(width, leastWidth(*part));
            return width + (box.kind == Box::pages ? barWidth(box) : 0);
    }
}

int wishedWidth(const Box& box) {
    const auto parts = shown(box);
    int width = 0;
    switch (box.kind) {
        case Box::rows:
            return Rows(box).limit(widestField) + 2 * padding(box);
        case Box::grid:
            return tilesWidth(box, box.share, 144);
        case Box::strip:
            // A strip has no wish beyond its least width.
            return leastWidth(box);
        case Box::cards:
            return mostCards * (cardWidth + look::cardGap) - look::cardGap;
        case Box::single: {
            const ControlState& c = *box.controls[0];
            return c.width ? c.width : c.widget->wished().width();
        }
        case Box::band:
            for (Box* part : parts) width += wishedWidth(*part) + look::cardGap;
            return width - look::cardGap;
        case Box::pages:
            for (Box* part : parts) width = std::max(width, wishedWidth(*part));
            return width + barWidth(box);
        default:
            break;
    }
    for (Box* part : parts) width = std::max(width, wishedWidth(*part));
    return width;
}

int heightFor(const Box& box, int width) {
    const auto parts = shown(box);
    int height = 0;
    switch (box.kind) {
        case Box::rows:
            return rowsHeight(box, width);
        case Box::grid: {
            const auto tiles = tilesOf(box);
            return gridRows(box, tiles.size()) * (tileHeight(tiles) + tileGap(box)) - tileGap(box);
        }
        case Box::strip:
            return tileHeight(visible(box));
        case Box::cards: {
            const auto cards = visible(box);
            return cards.empty() ? 0 : cardsHeight(box, width, leastCard(cards));
        }
        case Box::single: {
            const ControlState& c = *box.controls[0];
            return c.height ? c.height : c.widget->heightFor(width);
        }
        case Box::band:
            return bandHeight(parts, width);
        case Box::pages:
            // Normally the highest page counts, open or not, so the height stays the same when
            // pages are switched. With openPageAlone it follows the open page.
            for (Box* part : parts)
                if (part == openPage(box) || !box.controls[0]->window.layout->openPageAlone)
                    height = std::max(height, heightFor(*part, width - barWidth(box)));
            // Matters for upright tabs, which add no height of their own and may be higher than
            // the pages.
            return std::max(height + barHeight(box), box.controls[0]->widget->wished().height());
        default:
            return stackHeight(parts, width);
    }
}

void arrange(Box& box, const QRect& place) {
    // Hiding goes down the whole branch and clears its places, so nothing of an earlier
    // arrangement stays.
    if (!shows(box)) return hide(box);
    box.place = place;
    switch (box.kind) {
        case Box::rows:
            arrangeRows(box, place);
            break;
        case Box::grid:
            arrangeGrid(box, place);
            break;
        case Box::strip:
            arrangeStrip(box, place);
            break;
        case Box::cards:
            arrangeCards(box, place);
            break;
        case Box::single:
            box.controls[0]->widget->setGeometry(place);
            break;
        case Box::pages:
            arrangePages(box, place);
            break;
        case Box::band:
            arrangeBand(shown(box), place.adjusted(box.before, 0, -box.after, 0));
            break;
        case Box::column:
            // Only in a column does the last box reach to the bottom when none is tall; an area
            // leaves the spare height empty.
            arrangeStack(shown(box), place, true);
            break;
        case Box::area:
            arrangeStack(shown(box), place, false);
            break;
    }
    for (ControlState* c : box.controls) c->widget->setVisible(c->visible);
    // Parts that do not show are missing from shown() and were not reached above, so their widgets
    // are hidden here.
    for (auto& part : box.parts)
        if (!shows(*part)) hide(*part);
}

// Starts a new band with one empty column at the end of the area. Clearing block_ makes the next
// control open a block there instead of continuing one elsewhere.
void Layout::enter(Box& area) {
    area_ = &area;
    area.parts.push_back(std::make_unique<Box>(Box::band));
    area.parts.back()->parts.push_back(std::make_unique<Box>(Box::column));
    column_ = area.parts.back()->parts.back().get();
    block_ = nullptr;
}

void Layout::band() {
    // While the current column is empty, it serves as the start of the new band, so repeated calls
    // leave no empty bands behind.
    if (!column_->parts.empty()) enter(*area_);
}

Box& Layout::column(int share, int fixed) {
    Box& band = *area_->parts.back();
    // An empty column is reused and only gets the new share and width. So the first call after
    // enter() sets up the column made there.
    if (!column_->parts.empty()) band.parts.push_back(std::make_unique<Box>(Box::column));
    column_ = band.parts.back().get();
    column_->share = share;
    column_->fixed = fixed;
    block_ = nullptr;
    return *column_;
}

Box& Layout::block(Box::Kind kind, int share) {
    column_->parts.push_back(std::make_unique<Box>(kind, share));
    // The plain pointers stay valid while the tree grows, because boxes are held by unique_ptr and
    // do not move with the vectors.
    return *(block_ = column_->parts.back().get());
}

void Layout::group(Label title) {
    Box& card = block(Box::rows);
    card.card = true;
    card.title = title;
}

// At least one column, since gridRows divides by it.
void Layout::grid(int columns) { block(Box::grid, std::max(1, columns)); }

void Layout::strip() { block(Box::strip); }

void Layout::pages(ControlState& bar) {
    Box& pages = block(Box::pages);
    // The tabs become the first control of the box, where barHeight, openPage and shows look for
    // them. The area and column around are kept for endPages; there is room for one such pair, so
    // a second call before endPages replaces it.
    pages.controls.push_back(&bar);
    outer_ = area_;
    outerColumn_ = column_;
}

void Layout::page() {
    // Takes the last block of the outer column to be the box of pages, so nothing may be added to
    // that column between pages() and the last page().
    Box& pages = *outerColumn_->parts.back();
    pages.parts.push_back(std::make_unique<Box>(Box::area));
    enter(*pages.parts.back());
}

void Layout::endPages() {
    // Without open pages there is nothing to return to, and the current place stays.
    if (!outer_) return;
    area_ = outer_;
    column_ = outerColumn_;
    block_ = outer_ = outerColumn_ = nullptr;
}

void Layout::add(ControlState& control) {
    const Part part = control.part;
    if (part == Part::list || part == Part::keypad || part == Part::canvas || part == Part::menu ||
        part == Part::calendar) {
        // These parts have a box to themselves. Clearing block_ makes the next control start a new
        // block rather than join it.
        block(Box::single).controls.push_back(&control);
        block_ = nullptr;
        return;
    }
    const Box::Kind kind = part == Part::tile ? Box::grid : part == Part::card ? Box::cards : Box::rows;
    const bool inStrip = block_ && block_->kind == Box::strip && part == Part::tile;
    // Controls of the same kind go on filling the current block, and a change of kind opens a new
    // one. An entry, a tile and another entry thus make rows, a grid of 4 columns and new rows,
    // which no longer belong to the first card. A tile in a strip stays there and opens no grid.
    if (!inStrip && (!block_ || block_->kind != kind)) block(kind, kind == Box::grid ? 4 : 0);
    block_->controls.push_back(&control);
}

}  // namespace ui
