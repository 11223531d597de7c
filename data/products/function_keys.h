#pragma once
#include <array>
#include <string>

#include "data/products/picker.h"

namespace shop {

/** What tells the page of the station window from that of the point of sale. */
struct FunctionKeysOptions {
    bool (*picker)(ui::Request, InventML&) = SeleccInventarioEstandar;
    bool unknownOpensPicker = false;  // otherwise an unknown code is refused with a message
    bool withAlt = false;             // the captions read "[Alt] F3:"
};

/**
 * The page on which products are put on the function keys F3 to F12. It edits the station's settings in place, so the
 * window loads the station before, and saves it or loads it again after:
 *
 *     w.tab("Teclas programadas");
 *     FunctionKeysPage keys(w);
 */
class FunctionKeysPage {
  public:
    explicit FunctionKeysPage(ui::Window& w, const FunctionKeysOptions& options = {});
    FunctionKeysPage(const FunctionKeysPage&) = delete;

  private:
    struct Key {
        qv::Variable code;
        std::string describedCode;  // the code that `name` was looked up for
        qv::Text<40> name;
    };
    void addKey(int number);
    void checkCode(Key& key, ui::Control& entry);
    bool choose(Key& key) const;
    static bool describe(Key& key);

    ui::Window& w_;
    const FunctionKeysOptions options_;
    std::array<Key, 12> keys_;
};

}  // namespace shop
