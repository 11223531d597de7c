#include "runtime/windows/scanner.h"

#include "runtime/windows/internals.h"

namespace ui {

void onScan(Control& field, Hook<bool(const std::string&, bool)> handler) {
    field.state().scanned = std::move(handler);
}
void keepScans(Window& window, bool yes) { window.state().keepsScans = yes; }
void takeScans(Window& window, Hook<bool(const std::string&)> which) { window.state().takesScan = std::move(which); }

Control& typesScans(Control& field) {
    field.state().typesScans = true;
    return field;
}

}  // namespace ui
