#pragma once
#include "data/products/product_finder.h"
#include "runtime/windows/window.h"
#include "sales/core/draft.h"
#include "sales/selling/line_form_kinds.h"

namespace shop::sales {

/** How the form of a line was left. */
enum class LineEnd : std::uint8_t {
    stored,
    left,         // back to the list
    totals,       // Esc: on to the totals; the window below knows which ones this key opens
    otherTotals,  // Shift+Esc: the same
    shortTotals,  // "Total Contado"
    fullTotals,   // "Total Crédito"
};

/**
 * Opens the form of one line; with Request::Delete, removes the line at once without a window. The form stores the line in
 * the draft, or stays open and says why not:
 *
 *     while (MovimientoINFO_Frm(Request::Insert, draft, draft.newLine(), habits) == LineEnd::stored) …
 */
LineEnd MovimientoINFO_Frm(ui::Request request, Draft& draft, Line line, EntryHabits& habits);
/** The line form for shops that sell telephone lines, where contract and number belong to the line. */
LineEnd MovimientoINFO_TELEFONO_Frm(ui::Request request, Draft& draft, Line line, EntryHabits& habits);
/** The same at the tills. For a user who sells automatically, a code that is found is stored at once. */
LineEnd MovimientoINFO_POS_Frm(ui::Request request, Draft& draft, Line line, EntryHabits& habits);
/** Only the quantity of a stored line, with a keypad. */
LineEnd MovimientoINFO_POS_Frm_PRECIO(Draft& draft, Line line, EntryHabits& habits);
/**
 * Edits quantity, warehouse, serials and price of one component, which is stored with its kit. False: it is unchanged.
 */
bool MovimientoComponente_Frm(Draft& draft, Line& part);

}  // namespace shop::sales
