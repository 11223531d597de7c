/*
 * Builds a page of function key entries, each tied to a company field that holds a product code,
 * with the product's name beside it. Typed codes go through checkCode and picked ones through
 * choose; both rely on describe to read the product and refresh code and name. The last code
 * looked up is remembered, so an unchanged entry costs no new search.
 */
#include "data/products/function_keys.h"

#include "data/company/session.h"
#include "data/tables/inventml.h"
#include "runtime/store/records.h"
#include "runtime/windows/field_rules.h"

namespace shop {

namespace {

constexpr const char* reservedKeys[] = {"(Reservado para las ayudas del sistema)", "(Reservado para búsqueda)"};
constexpr int codeWidth = 190, pickIconWidth = 30, nameWidth = 330;

}  // namespace

FunctionKeysPage::FunctionKeysPage(ui::Window& w, const FunctionKeysOptions& options) : w_(w), options_(options) {
    w.group();
    w.text(
         "Por cada tecla, indique el código del producto que desea sea activado al oprimir la tecla relacionada. Estas "
         "teclas programadas están disponibles en el módulo de facturación.")
        .tone(ui::Tone::muted);
    for (int number = 1; number <= static_cast<int>(keys_.size()); ++number) addKey(number);
}

void FunctionKeysPage::addKey(int number) {
    // The handlers below keep this reference and `this`, so the page must stay in place as long as
    // its window is used.
    Key& key = keys_[static_cast<std::size_t>(number - 1)];
    key.code = dct->field("AF" + std::to_string(number));
    // The first two keys have fixed uses: they are locked, get no handlers and never show [Alt].
    // With withAlt, key 3 reads "[Alt] F3:" and key 1 just "F1:".
    const bool reserved = number <= std::ssize(reservedKeys);
    const std::string caption = (options_.withAlt && !reserved ? "[Alt] F" : "F") + std::to_string(number) + ":";
    ui::Control& entry = w_.entry(caption, key.code).size(codeWidth);
    if (reserved) {
        entry.locked().size(codeWidth - pickIconWidth);
        key.name = reservedKeys[number - 1];
    } else {
        describe(key);
        entry.tip("Indique el código del producto").pick([this, &key] { return choose(key); });
        entry.accepted([this, &key, &entry] { checkCode(key, entry); });
    }
    w_.text("", key.name).beside().size(nameWidth).tone(reserved ? ui::Tone::muted : ui::Tone::normal);
}

/** Looks up the name of the key's product. False: no product has that code. */
bool FunctionKeysPage::describe(Key& key) {
    InventML inv;
    inv.codpro = key.code.read().asText();
    // An empty code is valid and leaves the key without a product.
    const bool known = key.code.empty() || qv::get(inv);
    key.code.write(inv.codpro);
    key.describedCode = inv.codpro.str();
    key.name = inv.descrip1.str();
    return known;
}

bool FunctionKeysPage::choose(Key& key) const {
    InventML inv;
    inv.codpro = key.code.read().asText();
    if (!options_.picker(ui::Request::Select, inv)) return false;
    key.code.write(inv.codpro);
    return describe(key);
}

void FunctionKeysPage::checkCode(Key& key, ui::Control& entry) {
    if (key.code.read().asText() == key.describedCode || describe(key)) return;
    // Forgetting the code makes the next attempt check it again; otherwise the same unknown code
    // would pass as unchanged.
    key.describedCode.clear();
    if (!options_.unknownOpensPicker) return w_.refuse(entry, "El producto seleccionado no existe en el inventario.");
    const ui::UnknownCode refusal(key.code.read().asText());
    // Leaving the picker without a choice brings the user back to the entry.
    if (!choose(key)) w_.focus(entry);
}

}  // namespace shop
