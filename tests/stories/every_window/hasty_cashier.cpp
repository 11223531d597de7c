/*
 * Sells products at random and books beside the till what the sale should then hold. sellInHaste
 * lets play run the till and a scripted user; sellOne adds a product, may change its quantity or
 * delete it, and books the pieces only once that is settled. When the last product is done, the
 * script waits for look to finish before endAll closes the windows.
 */
#include "tests/stories/every_window/hasty_cashier.h"

#include <future>
#include <random>

#include "runtime/testing/scripted_user.h"
#include "runtime/windows/screen.h"

using namespace ui;

namespace tests {
namespace {

class HastyCashier {
  public:
    HastyCashier(User& user, const std::vector<std::string>& codes, std::uint32_t seed)
        : u_(user), codes_(codes), dice_(seed) {}

    void sellOne() {
        if (!below(3)) u_.heading(headings[below(3)]);
        const std::string& code = codes_[static_cast<std::size_t>(below(static_cast<int>(codes_.size())))];
        add(code);
        int pieces = 1;
        // 2 + below(30) gives 2 to 31, so a change differs from the one piece that add has left.
        // The assignment inside the call keeps the new count for the booking: a draw of 5 types 7
        // and books 7.
        if (below(2) && u_.shows("Cambio cantidad")) changeQuantity(pieces = 2 + below(30));
        if (!below(4)) {
            u_.click("Borrar");
            if (!u_.message().empty()) u_.answer("Sí");
            pieces = 0;
        }
        // A deleted line books nothing, so no code stands in the map with zero pieces. A code sold
        // twice adds up: 1 and then 7 make 8.
        if (pieces) meant[code] += pieces;
    }

    std::map<std::string, int> meant;

  private:
    static constexpr const char* headings[] = {"Descripción", "Cantidad", "Total"};

    int below(int limit) { return static_cast<int>(dice_() % static_cast<unsigned>(limit)); }

    void add(const std::string& code) {
        if (u_.shows("Indique producto:")) return u_.type(code + "\n");
        // Without the prompt, Insert has to come before the code, and Up then returns to the added
        // line, at which the quantity change and the deletion are aimed.
        u_.press(key::Insert);
        u_.type(code + "\n");
        u_.press(key::Up);  // from the line that follows
    }
    void changeQuantity(int pieces) {
        u_.click("Cambio cantidad");
        if (below(2)) u_.click("Cantidad:");
        u_.type(std::to_string(pieces) + "\n");
    }

    User& u_;
    const std::vector<std::string>& codes_;
    std::mt19937 dice_;
};

}  // namespace

std::map<std::string, int> sellInHaste(const std::function<void()>& openTill, const std::vector<std::string>& codes,
                                       std::uint32_t seed, int products, const std::function<void()>& look) {
    std::map<std::string, int> meant;
    play([&] { openTill(); },
         [&](User& u) {
             HastyCashier cashier(u, codes, seed);
             for (int product = 0; product < products; ++product) cashier.sellOne();
             meant = cashier.meant;
             std::promise<void> seen;
             onScreen([&] {
                 look();
                 seen.set_value();
             });
             // seen and look are captured by reference, so the script may not go on before the
             // screen has used both.
             seen.get_future().get();
             onScreen([] { Screen::get().endAll(); });
         });
    return meant;
}

}  // namespace tests
