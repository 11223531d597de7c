#pragma once
#include <memory>
#include <QRect>
#include <string>
#include <vector>

#include "runtime/windows/internals.h"

namespace ui {

/**
 * Where the controls of a window stand. An area (the window, or a page of its tabs) holds bands below each other, a band
 * columns beside each other, a column blocks: controls in rows with or without a card around them, a grid of tiles, one
 * large control by itself, or pages.
 */
struct Box {
    enum Kind : std::uint8_t { area, band, column, rows, grid, strip, cards, single, pages };

    explicit Box(Kind kind, int share = 0) : kind(kind), share(share) {}

    Kind kind;
    int share;                            // of a column: its part of the width, 0 = by what it holds; columns of a grid
    int fixed = 0;                        // width of a column that does not share
    bool card = false;                    // rows on a white card
    std::string title;                    // of the card
    std::vector<ControlState*> controls;  // of rows, grid, single; of pages the bar above them
    std::vector<std::unique_ptr<Box>> parts;

    bool cramped = false;       // its parts stand closer, and its card has a narrower edge
    int before = 0, after = 0;  // of a band: room left free at its sides

    QRect place;  // as arranged; empty when nothing in it shows
};

/** Follows the calls band(), column(), group() … and builds the boxes. */
class Layout {
  public:
    Layout() { enter(top); }
    void band();
    Box& column(int share, int fixed = 0);
    void group(Label title);
    void grid(int columns);
    void strip();
    void pages(ControlState& bar);
    void page();
    void endPages();
    void add(ControlState& control);

    Box top{Box::area};
    bool openPageAlone = false;  // counts for the height, while it is arranged: a short one scrolls for no other
    bool shortLists = false;     // and lists ask for a few rows only, where that spares the window from scrolling
    bool tools = false;          // of a full window: its first band stands beside the title, close together

  private:
    void enter(Box& area);
    Box& block(Box::Kind kind, int share = 0);

    Box *area_ = nullptr, *column_ = nullptr, *block_ = nullptr;
    Box *outer_ = nullptr, *outerColumn_ = nullptr;  // while pages are open
};

void cramp(Box& box, bool cramped);  // with all its parts
bool shows(const Box& box);          // any control in it is visible
bool tall(const Box& box);           // makes use of more height
int leastWidth(const Box& box);      // below it columns go below each other
int wishedWidth(const Box& box);
int heightFor(const Box& box, int width);
void arrange(Box& box, const QRect& place);  // puts, shows and hides the widgets

}  // namespace ui
