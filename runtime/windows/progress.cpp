/*
 * Runs work on numbered rows in batches from a window's timer, so that the window can take a pause
 * or a cancel between two batches.
 */
#include "runtime/windows/progress.h"

#include <string>

namespace ui {

Steps inSteps(Label text, std::int64_t rows, Hook<bool(std::int64_t)> take, int rowsAtOnce) {
    if (rows <= 0) return Steps::nothing;
    std::int64_t done = 0;
    bool paused = false, lost = false;
    const std::string words(text);
    Window w(text);
    w.text("").captionFrom([&] { return std::to_string(done * 100 / rows) + "% " + words; });
    w.command("", [&] { paused = !paused; }).captionFrom([&] { return std::string(paused ? "&Seguir" : "&Pausa"); });
    w.cancel("&Cancelar");
    w.timer(10, [&] {
        if (paused || lost) return;
        // A refused row is not counted. With 45 rows and 20 at once, three ticks do 20, 20 and 5.
        for (int i = 0; i < rowsAtOnce && done < rows && !lost; ++i) lost = !take(done), done += !lost;
        if (done == rows || lost) w.close(!lost);
    });
    return w.run() ? Steps::completed : Steps::cancelled;
}

}  // namespace ui
