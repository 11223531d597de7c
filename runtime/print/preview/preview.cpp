/*
 * Puts the commands and a PageView into one window and runs it until it closes. Buttons and
 * shortcuts act on leaves, and the computed block copies the view's state back into page, of and
 * found for the toolbar. The callbacks capture these locals and use by reference, so all of them
 * must live until run returns.
 */
#include "runtime/print/preview/preview.h"

#include "runtime/print/preview/page_view.h"
#include "runtime/windows/layout.h"

namespace print {

void preview(const std::shared_ptr<const Pages>& pages, const PreviewUse& use) {
    using namespace ui;
    PageView leaves(pages);
    // Without a zoom the view keeps its own start, fitted to the width.
    if (use.zoom) leaves.begin(use.zoom);
    std::int32_t page = 1;
    std::string of, sought, found;

    Window w(pages->title.empty() ? "Vista previa" : pages->title, "VistaPrevia");
    w.state().layout->tools = true;
    w.full();
    w.entry("", page, "n5").size(56).tip("Ir a la página (Av Pág, Re Pág)").accepted([&] { leaves.go(page - 1); });
    w.text("", of).size(58).beside();
    w.button("", [&] { leaves.zoom(1 / 1.2); }).icon("zoom-out").tone(Tone::muted).beside().tip("Más pequeño (-)");
    w.button("", [&] { leaves.zoom(1.2); }).icon("zoom-in").tone(Tone::muted).beside().tip("Más grande (+)");
    // From a free zoom this goes to the whole page first; only a view already fitted to the page
    // turns to the width.
    auto& whole = w.button("", [&] { leaves.fit(leaves.fit() == PageView::page ? PageView::width : PageView::page); })
                      .icon("maximize")
                      .tone(Tone::muted)
                      .beside()
                      .tip("Página entera, o a lo ancho (F4)");
    auto& search = w.entry("&Buscar:", sought).wide().size(80).beside().tip("Intro: el siguiente");
    search.on(key::Enter, [&] { leaves.search(sought); });
    w.text("", found).size(64).beside();
    auto& save = w.button("&PDF", [&] { use.save(); })
                     .icon("file-down")
                     .tip("Guardar como PDF (Ctrl+S)")
                     .hidden(!use.save)
                     .beside();
    // The result keeps a reference to work, so pass only functions that live as long as the
    // window, such as those in use. A false answer leaves the preview open.
    const auto putOut = [&w](const std::function<bool()>& work) {
        return [&w, &work] {
            if (work()) w.close();
        };
    };
    w.button("", putOut(use.other))
        .icon("settings-2")
        .tip("Otra salida, o solo algunas páginas (Ctrl+O)")
        .hidden(!use.other)
        .beside();
    auto& print = w.button(use.toFile ? "&Guardar" : "&Imprimir", putOut(use.print))
                      .icon(use.toFile ? "save" : "printer")
                      .hidden(!use.print)
                      .beside();
    print.main();
    w.band();
    auto& canvas = w.canvas(leaves);
    leaves.chose = [&](int object) {
        if (use.chose && use.chose(object)) w.close();
    };

    w.computed([&] {
        page = leaves.current() + 1;
        of = "de " + std::to_string(leaves.count()) + (pages->complete() ? "" : "…");
        // hit counts from 0, so hit 1 of 5 reads "2 de 5". An empty search shows nothing instead
        // of reporting a failure.
        found = leaves.hits()    ? std::to_string(leaves.hit() + 1) + " de " + std::to_string(leaves.hits())
                : sought.empty() ? ""
                                 : "No está";
    });
    w.on(key::Ctrl + 'F', [&] { w.focus(search); });
    w.on(key::F4, [&] { w.post(whole); });
    w.on(key::F3, [&] { leaves.search(sought); });
    // An unset function gets no shortcut, since calling it would throw.
    if (use.print) w.on(key::Ctrl + 'P', [&] { w.post(print); });
    if (use.print) canvas.on(key::Enter, [&] { w.post(print); });
    if (use.other) w.on(key::Ctrl + 'O', putOut(use.other));
    if (use.save) w.on(key::Ctrl + 'S', [&] { w.post(save); });
    if (!pages->complete()) w.timer(250, [] {});  // the screen follows
    w.focus(canvas);
    w.run();
}

}  // namespace print
