/*
 * Declares the functions that create the widgets, so that callers choose a kind by function and
 * see only the common base type. The classes behind the picture, drawing and text functions are
 * local to their source files and can change without touching this header.
 */
#pragma once
#include "runtime/windows/controls/common.h"

namespace ui {

Widget* newMemo(ControlState& control, QWidget* parent);
// One class serves both parts and tests for the total itself when it measures and paints.
Widget* newText(ControlState& control, QWidget* parent);      // text, total
Widget* newCheck(ControlState& control, QWidget* parent);     //
Widget* newSegments(ControlState& control, QWidget* parent);  // option
Widget* newTabs(ControlState& control, QWidget* parent);      //
Widget* newDrop(ControlState& control, QWidget* parent);      //
Widget* newMenu(ControlState& control, QWidget* parent);      //
Widget* newButton(ControlState& control, QWidget* parent);    // button, command, tile
Widget* newKeypad(ControlState& control, QWidget* parent);    //
Widget* newImage(ControlState& control, QWidget* parent);     //
Widget* newCanvas(ControlState& control, QWidget* parent);    //
Widget* newCalendar(ControlState& control, QWidget* parent);  //
Widget* newMenuBar(ControlState& control, QWidget* parent);   // bar, cascade
Widget* newCard(ControlState& control, QWidget* parent);      //
Widget* newLine(ControlState& control, QWidget* parent);      // figure, status

}  // namespace ui
