/*
 * Scans products into a document at random moments and counts each scan, so that the count tells
 * what the document should hold. scanAtRandom opens the document, lets the user fill the header
 * and take the steps, and brings him home before it copies the count. Each step starts from the
 * document, scans, and sometimes scans again in a window opened from it. Questions and
 * half-finished lines are cleared by goHome, which the next step or the end of the run calls.
 */
#include "tests/stories/every_window/scanning_user.h"

#include <future>
#include <random>

#include "runtime/testing/fingers.h"
#include "runtime/windows/screen.h"

using namespace ui;

namespace tests {
namespace {

class ScanningUser {
  public:
    // The title shown now becomes home_, so the document must be in front when the user is
    // created.
    ScanningUser(User& user, const ScannedDocument& document, std::uint32_t seed)
        : u_(user), document_(document), dice_(seed), home_(u_.title()) {}

    void fillHeader() {
        for (const std::string& field : document_.header) {
            if (below(2)) scan();
            // A question raised by the scan has to be gone before the field is typed, or it would
            // take the text.
            answer();
            u_.type(field);
        }
    }
    void step() {
        goHome();
        scan();
        answer();
        if (below(3)) return;
        goHome();
        goElsewhere();
        // Up to two more scans go into whatever window is open now, and their questions stay open
        // until the next goHome.
        for (int more = below(3); more; --more) scan();
    }
    /** Completes the line that is open, says no to all questions, and leaves what stands above the document. */
    void goHome() {
        for (int presses = 0; presses < 200 && (u_.title() != home_ || lineIsOpen()); ++presses) {
            if (answer()) continue;
            // An open line without a code is left by Up. One that waits for its quantity gets 1,
            // which agrees with the single piece counted for each scan.
            if (!lineIsOpen())
                u_.press(key::Esc);
            else if (typedCode().empty())
                u_.press(key::Up);
            else
                u_.type(u_.focus() == "Cantidad:" ? "1\n" : "\n");
        }
    }

    Pieces scanned;

  private:
    int below(int limit) { return static_cast<int>(dice_() % static_cast<unsigned>(limit)); }

    void scan() {
        const std::string& code =
            document_.codes[static_cast<std::size_t>(below(static_cast<int>(document_.codes.size())))];
        // Counts before any key is sent, wherever the scan will arrive.
        ++scanned[code];
        const int way = below(4);
        // Cuts the code so that at least three characters come before the stall and one after it:
        // seven characters are cut after 3 to 6. It is computed for every scan, so each code needs
        // more than three characters.
        const std::size_t at = 3 + static_cast<std::size_t>(below(static_cast<int>(code.size()) - 3));
        if (way == 0) return stalledScan(u_, code.substr(0, at), code.substr(at) + "\n", 150 + below(400));
        // Here the code arrives whole and its Enter alone is late.
        if (way == 1) return stalledScan(u_, code, "\n", 150 + below(400));
        u_.burst(code + "\n", 2);
    }

    bool answer() {
        if (u_.message().empty()) return false;
        if (u_.shows("No"))
            u_.answer("No");
        else
            u_.press(key::Enter);
        return true;
    }

    void goElsewhere() {
        static constexpr const char* ways[] = {"Salir", "Totalizar", "Cambio cliente", "Agregar"};
        const char* const way = ways[below(4)];
        if (u_.shows(way) && u_.enabled(way))
            u_.click(way);
        else
            u_.press(key::Esc);
    }

    std::string codeCaption() { return u_.shows("Cantidad:") ? u_.shows("Producto:") ? "Producto:" : "Código:" : ""; }
    bool lineIsOpen() { return u_.message().empty() && !codeCaption().empty() && u_.shows(codeCaption()); }
    std::string typedCode() { return u_.value(codeCaption()); }

    User& u_;
    const ScannedDocument& document_;
    std::mt19937 dice_;
    const std::string home_;
};

}  // namespace

Pieces scanAtRandom(const ScannedDocument& document, std::uint32_t seed, int scans, const std::function<void()>& look) {
    Pieces scanned;
    play([&] { document.open(); },
         [&](User& u) {
             ScanningUser user(u, document, seed);
             user.fillHeader();
             for (int scan = 0; scan < scans; ++scan) user.step();
             // Without it the last line could still lack its quantity when look runs.
             user.goHome();
             scanned = user.scanned;
             std::promise<void> seen;
             onScreen([&] {
                 look();
                 seen.set_value();
             });
             seen.get_future().get();
             onScreen([] { Screen::get().endAll(); });
         });
    return scanned;
}

}  // namespace tests
