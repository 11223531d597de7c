#pragma once
#include "runtime/windows/window.h"

/** Lists that are typed into or marked, and finer control of their columns. */
namespace ui {

/** Another heading for a column, numbered from 0 on. */
void setHeading(List& list, int column, Label heading);

/** The last column keeps so many characters in a narrow list; those after it are scrolled to instead. */
void keepWidth(List& list, int characters);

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
/** Why nothing can be typed into the highlighted row; empty = it can. It is told to whoever tries. */
void cellRefusal(List& list, Hook<std::string()> why);
/** Begins to type into the highlighted row, as a figure typed on the list does. */
void typeIntoRow(List& list);

/** A click anywhere on a row of the list marks it or takes its mark away; a double click counts as one. */
void clickMarks(List& list);

}  // namespace ui
