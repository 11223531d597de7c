/*
 * Settings that the procedure of a window makes on a list once it has been added. They write into
 * the state the list shares with its widget. Those about one column change the column added last,
 * so they belong right after that column and need at least one.
 */
#include "runtime/windows/list_editing.h"

#include "runtime/windows/lists/widget.h"
#include "runtime/windows/screen.h"

namespace ui {

void setHeading(List& list, int column, Label heading) {
    list.state().list->columns.at(static_cast<std::size_t>(column)).heading = heading;
    if (list.state().widget) list.state().widget->update();
}

void keepWidth(List& list, int characters) { list.state().list->columns.back().least = characters; }
void runOverBlanks(List& list) { list.state().list->columns.back().runsOver = true; }
void cellKeys(List& list, CellKeys keys) { list.state().list->keys = keys; }
void enterGoesAcross(List& list) { list.state().list->keys.enter = CellKey::typesOn; }
void cellRefusal(List& list, Hook<std::string()> why) { list.state().list->refusal = std::move(why); }

// Needs the widget of the list, so the window must already be built.
void typeIntoRow(List& list) {
    list.state().window.window.focus(list);
    static_cast<ListWidget*>(list.state().widget)->typeInto({});
}

List& sortsForNow(List& list) {
    list.state().list->sortsForNow = true;
    return list;
}

void highlightNext(List& list, int rows) {
    // rows() opens the list if nothing has done so, so there is a highlight to count from.
    ListModel& model = list.state().list->rows();
    model.go(model.row() + rows);
}

void searchSpellings(List& list, Hook<std::vector<std::string>(const std::string& typed)> spellings) {
    list.state().list->columns.back().spellings = std::move(spellings);
}

void clickMarks(List& list) { list.state().list->clickMarks = true; }

void onIcon(List& list, Hook<void()> pressed) { list.state().list->iconPressed = std::move(pressed); }

}  // namespace ui
