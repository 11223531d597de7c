#pragma once
#include <QPointer>
#include <QTimer>

#include "runtime/windows/controls/line_editor.h"
#include "runtime/windows/internals.h"
#include "runtime/windows/lists/list.h"

namespace ui {

/** A list on the screen: heading, rows, a scroll bar counted in rows and an editor for cells that can be typed into. */
class ListWidget : public Widget {
  public:
    ListWidget(ControlState& control, QWidget* parent);

    void refresh() override;
    bool key(QKeyEvent& event) override;
    void focusChanged() override;
    bool typed() const override;
    bool accept() override;
    void revert() override;
    std::optional<QString> typing() const override { return typed() ? std::optional(editor_.text()) : std::nullopt; }
    void goBackTo(const std::optional<QString>& typing) override;
    QSize wished() const override;
    bool tall() const override { return true; }
    QString shown() const override;
    QStringList lines() const override;
    QRect place(int n) const override;
    QRect heading(const QString& text) const override;
    bool takesAllKeys() const override { return editing_ >= 0; }
    /**
     * Starts editing the first editable cell, with this text or else its value. False: the cell does not take the
     * text.
     */
    bool typeInto(const QString& text);

  protected:
    void paintEvent(QPaintEvent*) override;
    void resizeEvent(QResizeEvent*) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    bool event(QEvent* event) override;

  private:
    struct Cell {
        std::int64_t row = -1;  // -1: outside the rows
        int column = -1;        // -1: the mark, or beside all columns
    };
    enum class Drag : std::uint8_t { none, width, bar, sideBar, row, finger };

    // Where things are
    int rowHeight() const;
    int markWidth() const;
    QRect headings() const;
    QRect body() const;
    int page() const;  // whole rows on the screen
    bool measureNumbers();
    void layColumns();
    int natural(const ListColumn& column) const;
    QRect cell(std::int64_t row, int column) const;
    QRect bar() const;  // the handle of the scroll bar
    QRect sideBar() const;
    Cell at(const QPoint& point) const;
    bool onIcon(const Cell& cell) const;
    int borderAt(const QPoint& point) const;  // column whose right border is there

    // Painting
    void paintHeading(QPainter& p);
    void paintRow(QPainter& p, std::int64_t row);
    void paintCell(QPainter& p, const Line& line, std::int64_t row, int column);

    // What the user does
    void move(std::int64_t row);
    void scrollTo(std::int64_t row);
    void scrollSideways(int pixels);
    void followFinger(const QPoint& point);
    void reveal();
    void followNumbers();
    bool readScreen();
    bool covered() const;
    void search(const QString& text);
    void mark(std::int64_t row);
    void sortBy(int column);
    void countLater();
    void count();
    bool moveKey(int key);
    bool branchKey(int key);
    bool editKey(QKeyEvent& event);
    void typeOn(int column, bool back);
    void begin(int column, const QString& text);  // typing into a cell, if the row allows it
    void open(int column, const QString& text);
    void end();
    int cellToType(int from, int step = 1) const;
    ListWidget* target(const QPoint& point) const;  // list that would take the dragged row

    ListState& list_;
    std::vector<int> widths_;        // of the columns, pixels
    std::vector<int> numberWidths_;  // what the widest number shown so far needs, by column
    std::int64_t top_ = 0, row_ = -1;
    bool swapped_ = false;                   // the stripes of odd and even rows
    std::int64_t barTop_ = 0, barRows_ = 0;  // what the scroll bar shows; 0 = none
    int left_ = 0, hidden_ = 0;              // scrolled sideways; what is wider than the list, pixels
    std::uint64_t version_ = 0;
    std::vector<std::int64_t> marks_;
    QString failed_;
    bool found_ = false;
    QTimer counter_;

    Drag drag_ = Drag::none;
    int dragged_ = -1, from_ = 0;
    QPointer<ListWidget> target_;

    LineEditor editor_;
    int editing_ = -1;  // column
};

}  // namespace ui
