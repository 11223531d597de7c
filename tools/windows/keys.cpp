/*
 * Opens a window that takes real key presses and prints what arrived: either the sales of a
 * scanning till, or shortcuts as they fire and then the typed text.
 */
#include <iostream>

#include "runtime/windows/tests/scanning_window.h"

namespace {

void sell(bool nested) {
    ScanningWindow till;
    till.reading = std::chrono::milliseconds(20);
    till.run(nested);
    for (const std::string& sold : till.sold) std::cout << sold << '\n';
}

void write() {
    std::string text;
    ui::Window w("Teclas");
    w.entry("Texto:", text, "s60").accepted([&] { w.close(true); });
    // The handlers capture by copy because both loop variables are gone before the window runs.
    for (const char letter : {'1', '6', '4', 'Q', 'X'})
        for (const int with : {ui::key::Alt + 0, ui::key::Ctrl + ui::key::Alt})
            w.on(with + letter, [=] { std::cout << (with & ui::key::Ctrl ? "Ctrl+Alt+" : "Alt+") << letter << '\n'; });
    w.run();
    std::cout << text << '\n';
}

}  // namespace

/** keys scans|nested|text: a window for the trial's real keys, which says at its end what it got. */
int main(int count, char** words) {
    const std::string_view what = words[count - 1];
    // The comma applies after the whole conditional, so either branch yields 0.
    return ui::program(1, words, [&] { return what == "text" ? write() : sell(what == "nested"), 0; });
}
