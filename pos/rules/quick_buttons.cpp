/*
 * Loads the quick buttons from the station file and lists them again as keys and values. Both ways
 * run through forEachText, so they agree on keys and fields. productsOf then looks up what the
 * buttons sell.
 */
#include "pos/rules/quick_buttons.h"

#include "data/company/station_file.h"
#include "runtime/store/among.h"

namespace shop::pos {

namespace {

constexpr auto section = "Sistemas", cashKey = "CONTROLFLUJOEFECTIVO";

/** Calls `visit` with the key and the field of every text, in the order of the file. */
template <class Buttons, class Visit>
void forEachText(Buttons& all, Visit visit) {
    // Pages and numbers count from 1 in the keys and from 0 in the arrays: Producto_pos_2_7 is
    // pages[1].buttons[6].
    const auto ofPage = [&](const char* prefix, int page, auto field) {
        for (int number = 1; number <= QuickButtons::perPage; ++number)
            visit(prefix + std::to_string(page) + "_" + std::to_string(number),
                  all.pages[page - 1].buttons[number - 1].*field);
    };
    // The pictures of both pages come before the products and captions of either; settings() hands
    // on this order.
    for (const int page : {1, 2}) ofPage("Imagen_pos_", page, &QuickButton::picture);
    for (const int page : {1, 2}) {
        ofPage("Producto_pos_", page, &QuickButton::product);
        ofPage("Descrip_pos_", page, &QuickButton::caption);
    }
    for (const int page : {1, 2}) visit("Etiqueta" + std::to_string(page), all.pages[page - 1].caption);
}

}  // namespace

QuickButtons QuickButtons::read() {
    const host::Ini ini = stationFile();
    QuickButtons all;
    forEachText(all, [&](const std::string& key, auto& field) { field = qv::clip(ini.get(section, key)); });
    all.followsCash = ini.number(section, cashKey) != 0;
    return all;
}

std::vector<std::pair<std::string, std::string>> QuickButtons::settings() const {
    std::vector<std::pair<std::string, std::string>> all;
    forEachText(*this, [&](const std::string& key, const auto& field) { all.emplace_back(key, field.str()); });
    // The flag is no text, so forEachText passes it by and read() and settings() each treat it
    // themselves. Any number but 0 reads as true and comes back as 1.
    all.emplace_back(cashKey, followsCash ? "1" : "0");
    return all;
}

// The list is taken by value because the buttons' codes are added to it. A code named twice still
// gives one entry.
std::map<std::string, InventML> productsOf(const QuickButtons& buttons, std::vector<std::string> codes) {
    for (const QuickButtons::Page& page : buttons.pages)
        for (const QuickButton& button : page.buttons)
            if (!button.product.empty()) codes.push_back(button.product.str());
    std::map<std::string, InventML> products;
    for (const InventML& inv :
         qv::among<InventML>(InventML::keyinv01, codes,
                             {"CODPRO", "DESCRIP1", "PRECIO1", "PRECIO2", "PRECIO3", "PROCOMPUESTO", "PVPPORESCALA",
                              "DESCALA1", "HESCALA1", "DESCALA2", "HESCALA2", "DESCALA3", "HESCALA3"}))
        products[qv::upper(inv.codpro.str())] = inv;
    return products;
}

}  // namespace shop::pos
