#pragma once
#include "runtime/windows/window.h"

/** Lists that are typed into or marked, and finer control of their columns. */
namespace ui {

/** Changes the heading of a column, numbered from 0. */
void setHeading(List& list, int column, Label heading);

/** Makes the column added last keep so many characters in a narrow list. Later columns are scrolled to instead. */
void keepWidth(List& list, int characters);

/**
 * While the column added last gives the order, what is typed on the list is searched in each of these spellings, the usual
 * one first.
 */
void searchSpellings(List& list, Hook<std::vector<std::string>(const std::string& typed)> spellings);

/** Lets a long text of the column added last go on over the blank cells to its right, as the name of a folder does. */
void runOverBlanks(List& list);

/** What a key does to the cell that is being typed into. */
enum class CellKey : std::uint8_t {
    moves,    // stores it and highlights the next row
    typesOn,  // stores it and goes on in the next cell; an arrow in that of the row above or below
    stores,   // and the highlight stays
    drops,    // what was typed, as Esc does
};
struct CellKeys {
    CellKey enter = CellKey::moves, tab = CellKey::typesOn, arrows = CellKey::moves;
};
void cellKeys(List& list, CellKeys keys);
/** In the list, Enter goes to the next column that is typed into, as Tab does. */
void enterGoesAcross(List& list);
/** Sets a callback that tells why the highlighted row cannot be typed into. An empty text allows it. */
void cellRefusal(List& list, Hook<std::string()> why);
/** Begins to type into the highlighted row, as a figure typed on the list does. */
void typeIntoRow(List& list);

/**
 * For the lines of a document, which are typed one after the other: a click on a heading sorts them only until the list is
 * empty again, so that the next document begins in the order of entry.
 */
List& sortsForNow(List& list);

/** Highlights the row so many rows further down on the screen, or up. It stays within the list. */
void highlightNext(List& list, int rows);

/** A click anywhere on a row of the list marks it or takes its mark away; a double click counts as one. */
void clickMarks(List& list);

/** Sets a callback for a click on the icon of a row, which is highlighted by then. */
void onIcon(List& list, Hook<void()> pressed);

}  // namespace ui
