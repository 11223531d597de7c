/*
 * Offers three lists of the same product table, one unfiltered and two filtered by tipinv, and
 * returns the chosen product. Each page has its own row and search text, so moving in one list
 * leaves the others alone. Button and list both end in the save action, which alone changes the
 * caller's record.
 */
#include "data/products/code_picker.h"

#include <array>

#include "runtime/store/records.h"
#include "runtime/windows/window_options.h"

using namespace ui;

namespace shop {

namespace {

struct Page {
    InventML row;
    qv::Text<15> sought;
    List* list = nullptr;
};

/** Services and goods stand by department, and are found by it. */
void addPage(Window& w, Page& page, const char* tab, qv::KeyNo order) {
    w.tab(tab);
    Control& search = w.entry("&Buscar:", page.sought).tip("Indique el código del producto a buscar.");
    page.list = &w.list(page.row, order).rows(12).locate(page.sought);
    page.list->column("Código", page.row.codpro);
    page.list->column("Descripción", page.row.descrip1).width(36);
    page.list->column("Referencia", page.row.codref).width(16);
    for (const int key : {key::Enter, key::Down}) search.on(key, [&w, &page] { w.focus(*page.list); });
}

}  // namespace

bool SeleccInventario_POS(Request request, InventML& inv) {
    // Declared before the window because its controls and handlers refer to these pages until
    // run() returns.
    std::array<Page, 3> pages;
    Window w("Productos y servicios disponibles");
    addPage(w, pages[0], "&1) Su Selección", InventML::keyinv01);
    addPage(w, pages[1], "&2) Solo Servicios", InventML::keyinv04);
    addPage(w, pages[2], "&3) Solo Productos", InventML::keyinv04);
    w.tab("");
    pages[1].list->only(pages[1].row.tipinv, 1);
    pages[2].list->only(pages[2].row.tipinv, 0);

    // Pages count from 1 and the array from 0. The page is looked up at each call, so the choice
    // comes from the tab open at that moment.
    const auto open = [&]() -> Page& { return pages[static_cast<std::size_t>(pageOf(w) - 1)]; };
    Control& select = w.save("S&eleccionar", [&] {
        // Only the code is taken from the list; the full record is then read again, and its result
        // is the answer to the save.
        inv.codpro = open().row.codpro;
        return qv::get(inv);
    });
    select.enableIf([&] { return open().list->any(); }).hidden(request != Request::Select);
    for (Page& page : pages) page.list->accepted([&] { w.post(select); });
    w.cancel("&Salir");
    w.focus(*pages[0].list);
    return w.run();
}

}  // namespace shop
