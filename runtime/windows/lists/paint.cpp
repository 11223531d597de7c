/*
 * Paints a list from what is already in memory. paintEvent() draws the card, the headings, the
 * rows, the bars and a message in that order, so that later parts lie over earlier ones. Rows come
 * through kept(), which does not read; a row that is not in memory shows only its ground.
 * paintRow() hands the cells to paintCell(), and cell() gives them the same geometry that the
 * mouse code uses. At the end countLater() plans the slower counting.
 */
#include <QPainter>

#include "runtime/windows/controls/common.h"
#include "runtime/windows/lists/widget.h"

namespace ui {
namespace {

QString text(const std::string& utf8) { return QString::fromStdString(utf8); }

// An empty cell counts as blank too, since npos means that nothing but spaces was found.
bool isBlank(const std::string& cell) { return cell.find_first_not_of(' ') == cell.npos; }

}  // namespace

void ListWidget::paintEvent(QPaintEvent*) {
    QPainter p(this);
    look::box(p, rect(), look::paper, look::line, look::cardRadius);
    paintHeading(p);
    p.save();
    // Without a scroll bar the rows may use its strip as well.
    p.setClipRect(bar().isValid() ? body() : body().adjusted(0, 0, look::scrollWidth, 0));
    // One row more than page() is drawn, for the part of a row that fits at the bottom.
    for (std::int64_t row = top_; row <= top_ + page(); ++row) paintRow(p, row);
    p.restore();
    look::roundOff(p, rect());
    for (const QRect& handle : {bar(), sideBar()})
        if (handle.isValid()) look::box(p, handle, look::edge, {}, 3);

    // An error goes before the words for an empty list.
    const QString words = !failed_.isEmpty() ? failed_ : list_.rows().row() < 0 ? text(list_.nothing) : QString();
    if (!words.isEmpty()) {
        p.setPen(failed_.isEmpty() ? look::hint : look::danger);
        p.setFont(look::font());
        p.drawText(body().adjusted(20, 0, -20, 0), Qt::AlignCenter | Qt::TextWordWrap, words);
    }
    if (editing_ >= 0) {
        const QRect r = cell(list_.rows().row(), editing_).adjusted(1, 0, -1, 0);
        look::box(p, r, look::paper, look::accent, look::controlRadius, 2);
    }
    // During a drag the list that was pressed grabs the mouse, so this one asks it whether it is
    // the target and whether the kinds match.
    for (const auto& drop : list_.drops)  // a row hovers over this list
        if (const auto* from = dynamic_cast<ListWidget*>(QWidget::mouseGrabber());
            from && from->target_ == this && from->list_.drag == drop.first)
            look::ring(p, rect(), look::cardRadius);
    countLater();
}

void ListWidget::paintHeading(QPainter& p) {
    const QRect whole = headings();
    p.save();
    p.setClipRect(whole);
    look::box(p, whole, look::ground, {}, look::cardRadius - 1);
    // The plain fill begins below the curve, so only the upper corners stay round.
    p.fillRect(whole.adjusted(0, look::cardRadius, 0, 0), look::ground);
    p.fillRect(whole.left(), whole.bottom(), whole.width(), 1, look::line);
    const QFont& font = look::font(look::captionSize, look::medium);
    for (int i = 0; i < static_cast<int>(widths_.size()); ++i) {
        const ListColumn& column = list_.columns[static_cast<std::size_t>(i)];
        const QRect r(cell(top_, i).left(), whole.top(), widths_[i], whole.height() - 1);
        QRect words = r.adjusted(look::cellEdge, 0, -look::cellEdge, 0);
        if (list_.sorted() == i) {
            const int width = std::min(look::width(text(column.heading), font), words.width() - 14);
            // A number's heading stands at the right, so its arrow goes before it: with the right
            // edge at 110 and 40 pixels of text it starts at 56.
            const int x = column.picture.number() ? words.right() - width - 14 : words.left() + width + 2;
            look::icon(p, {x, r.top(), 14, r.height()}, list_.descending() ? "chevron-down" : "chevron-up",
                       look::accent, 14);
        }
        look::text(p, words, text(column.heading), look::caption, font,
                   column.picture.number() ? Qt::AlignRight : Qt::AlignLeft);
    }
    p.restore();
}

void ListWidget::paintRow(QPainter& p, std::int64_t row) {
    const QRect r(body().left(), body().top() + static_cast<int>(row - top_) * rowHeight(), body().width(),
                  rowHeight());
    const bool highlighted = row == list_.rows().row();
    // Odd rows are striped; once swapped_ is set, even ones are, so a change of numbers moves no
    // stripe.
    const QColor ground = highlighted           ? (control.focused ? look::chosen : look::chosenIdle)
                          : row % 2 != swapped_ ? look::stripe
                                                : look::paper;
    p.fillRect(r.adjusted(0, 0, look::scrollWidth, 0), ground);  // where no bar is needed rows reach the edge
    if (highlighted && control.focused) p.fillRect(r.left(), r.top(), 3, r.height(), look::accent);
    const Line* line = list_.rows().kept(row);
    if (!line) return;
    if (list_.marks) look::mark(p, {r.left(), r.top(), markWidth(), r.height()}, list_.marked(row));
    for (int i = 0; i < static_cast<int>(widths_.size()); ++i) paintCell(p, *line, row, i);
}

void ListWidget::paintCell(QPainter& p, const Line& line, std::int64_t row, int column) {
    const ListColumn& by = list_.columns[static_cast<std::size_t>(column)];
    const QRect r = cell(row, column);
    if (r.isEmpty() || !r.intersects(body())) return;  // a column that gave way has no width
    if (!by.field) {
        if (!line.style.icon.empty())
            look::icon(p, r, text(line.style.icon),
                       line.style.colour == Tone::normal ? look::accent : colourOf(line.style.colour), 18);
        return;
    }
    QRect words = r.adjusted(look::cellEdge, 0, -look::cellEdge, 0);
    if (by.tick) {
        // Any text at all gives the check mark; the text itself is not shown.
        if (!line.cells[static_cast<std::size_t>(column)].empty())
            look::icon(p, {words.left(), r.top(), 16, r.height()}, "check", look::accent, 16);
        return;
    }
    if (Tree* tree = column == 0 ? list_.rows().tree() : nullptr) {
        const std::int64_t item = tree->item(static_cast<int>(row));
        // Level 1 moves the text by 16 pixels and level 2 by 36; the arrow stands in the 20 pixels
        // before it.
        words.setLeft(words.left() + 20 * tree->level(item) - 4);
        if (tree->branches(item))
            look::icon(p, {words.left() - 20, r.top(), 16, r.height()},
                       tree->isOpen(item) ? "chevron-down" : "chevron-right", look::caption, 16);
    }
    // The room grows cell by cell until one is not blank.
    if (by.runsOver)
        for (int next = column + 1;
             next < static_cast<int>(widths_.size()) && isBlank(line.cells[static_cast<std::size_t>(next)]); ++next)
            words.setRight(cell(row, next).right() - look::cellEdge);
    look::text(p, words, text(line.cells[static_cast<std::size_t>(column)]), colourOf(line.style.colour),
               look::font(look::textSize, line.style.bold ? look::semibold : look::regular),
               by.picture.number() ? Qt::AlignRight : Qt::AlignLeft);
}

}  // namespace ui
