/*
 * Marks windows, tiles, controls and list columns for use by touch by setting fields in their
 * state. Most functions return what they were given or made, so calls can be chained.
 */
#include "runtime/windows/touch.h"

#include "runtime/windows/layout.h"
#include "runtime/windows/lists/list.h"

namespace ui {

void forFingers(Window& window) { window.state().fingers = window.state().touch = true; }

Control& pictureTile(Window& window, Label caption, Label file, qv::Variable amount, Hook<void()> pressed) {
    ControlState& tile = window.tile(caption, "", std::move(pressed)).state();
    tile.tileKind = TileKind::picture;
    tile.image = file;
    // The tile carries its amount as the control's variable, shown with the picture set below.
    tile.variable = amount;
    tile.picture = qv::Picture("n-17.2b");
    return tile.handle;
}

Control& actionTile(Window& window, Label caption, Label icon, Hook<void()> pressed) {
    Control& tile = window.tile(caption, "", std::move(pressed)).icon(icon);
    tile.state().tileKind = TileKind::action;
    return tile;
}

void strip(Window& window) { window.state().layout->strip(); }

Control& foldsBelow(Control& control, int height) {
    control.state().foldsBelow = height;
    return control;
}

List& givesWay(List& list) {
    // Applies to the column added last, so at least one must exist and the call belongs right
    // after it. The same holds for beyondEdge.
    list.state().list->columns.back().givesWay = true;
    return list;
}

List& beyondEdge(List& list) {
    list.state().list->columns.back().beyondEdge = true;
    return list;
}

}  // namespace ui
