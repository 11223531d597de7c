/*
 * Stores in the state of a field or window what the sorting of scans asks there later, and passes
 * on what the input filter knows of scans.
 */
#include "runtime/windows/scanner.h"

#include "runtime/windows/input_filter.h"
#include "runtime/windows/window_options.h"

namespace ui {

void onScan(Control& field, Hook<bool(const std::string&, bool)> handler) {
    field.state().scanned = std::move(handler);
}

void keepScans(Window& window, Hook<bool(const std::string&)> isProduct) {
    window.state().isProduct = std::move(isProduct);
}

void addsScans(Window& window, Hook<bool(const std::string&)> isProduct, Hook<void(const std::string&)> add) {
    // Needed besides `addsLine`, since readerUnder() finds a document's window by its `isProduct`.
    keepScans(window, std::move(isProduct));
    window.state().addsLine = std::move(add);
}

void loseScan(Window& window, Label why) {
    window.state().lostScan = why;
    beep();
}

void tellLost(const std::string& scan, const std::exception& error) {
    beep();  // whoever scans does not look at the screen
    // Each | becomes a line break in the message.
    showError(error, "«" + withoutMnemonic(scan) + "» se leyó y no se agregó.|" + error.what() +
                         "|Para agregarlo, acepte este mensaje y léalo otra vez.");
}

int waitingScans() { return InputFilter::get().waitingScans(); }

bool endsScan() { return InputFilter::get().endsScan(); }

bool isTyping(const Window& window) {
    const ControlState* const focus = window.state().focus;
    // A list does not count, and without a focus or its widget the answer is false.
    return focus && focus->part != Part::list && focus->widget && (focus->due || focus->widget->typed());
}

Control& amountAsText(Control& field) {
    // An entry marked so fails holdsText() and counts as a place for figures instead.
    field.state().amountAsText = true;
    return field;
}

void takeScans(Window& window, Hook<bool(const std::string&)> which) { window.state().takesScan = std::move(which); }

}  // namespace ui
