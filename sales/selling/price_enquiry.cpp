/*
 * Looks up product after product, typed or scanned, and shows prices, stock and costs without
 * writing to any document. The finder hands over what it found, the handler copies it into the one
 * record that the panel is bound to, and the computed step derives the remaining figures and the
 * summary from that record.
 */
#include "sales/selling/price_enquiry.h"

#include "runtime/windows/scanner.h"
#include "runtime/windows/window_options.h"
#include "sales/selling/line_form_kinds.h"
#include "sales/selling/product_panel.h"

using namespace ui;

namespace shop::sales {

void ConsultaPRECIOS_Frm(EntryHabits& habits, bool returns) {
    InventML inv;
    qv::Text<60> name;
    std::string summary;
    Window w(forms::enquiry.adding, forms::enquiry.name);
    ProductPanel facts(w, inv);
    w.group();
    ProductFinder finder(w, forms::enquiry.search(returns), habits, name, [&](const TypedProduct& found) {
        inv = found.inv;
        w.focus(finder.code);  // the next scan takes its place
    });
    w.text("", summary).tone(Tone::muted).size(540);
    w.band();
    facts.addPrices();
    w.column();
    facts.addStock();
    w.band();
    facts.addCosts();
    Control& leave = w.cancel("&Salir").main();

    for (Control* field : {&finder.code, &finder.name})
        for (const int key : {key::Up, key::Down}) field->on(key, [&] { w.close(); });
    // The button listens too, so a scan also works while the focus stands there. Slow input is
    // declined with false.
    for (Control* field : {&finder.code, &finder.name, &leave})
        onScan(*field, [&, field](const std::string& scan, bool fast) {
            if (!fast) return false;
            dropTyped(*field);
            finder.find(scan);
            return true;
        });
    // The record is cleared before follow() runs, or the derived figures would still be those of
    // the last product.
    w.computed([&] {
        if (name.empty()) inv.clear();
        facts.follow();
        summary = facts.summary();
    });
    w.run();
}

}  // namespace shop::sales
