/*
 * Plays somebody who works in a document window without pausing, and books what the document
 * should then hold. workInHaste opens the place, then runs fillHeader, the wanted number of steps
 * and a last goHome. A step counts goods, takes a payment, or scans and perhaps corrects, takes
 * back or wanders off. The methods that change the document also change work.meant, with last_ and
 * pieces_ describing the line they act on. The last digit of a figure can wait in figure_ until
 * the next act, which has to send it first or carry it along.
 */
#include "tests/stories/every_window/hasty_user.h"

#include <future>
#include <random>
#include <utility>

#include "runtime/error.h"
#include "runtime/testing/fingers.h"
#include "runtime/windows/screen.h"

using namespace ui;

namespace tests {
namespace {

class HastyUser {
  public:
    // home_ takes the title that is shown now, so the user must be created while the document
    // itself is in front; goHome and pay later recognise the document by it.
    HastyUser(User& user, const Workplace& place, std::uint32_t seed)
        : u_(user), place_(place), dice_(seed), home_(u_.title()), customer_(place.customer) {}

    void fillHeader() {
        for (const std::string& field : place_.header) {
            if (below(2)) scan();
            // The scan before it may have raised a question, which would otherwise receive the
            // text meant for the field.
            answer();
            u_.type(field);
        }
    }

    void step() {
        if (place_.counts) return countOne();
        if (!place_.customer.empty() && !below(4)) return pay();
        if (below(3)) goHome();
        if (!below(3)) goHome(), tapHeading();
        scan();
        // A question that had to be closed leads to a change of quantity each time, and an
        // undisturbed scan in half of the cases.
        if (answer() || below(2)) changeQuantity();
        if (!below(4)) return takeBack();
        if (below(3)) return;
        goHome();
        goElsewhere();
        for (int more = below(3); more; --more) scan();
    }

    /** Completes the line that is open, says no to all questions, and leaves what stands above the document. */
    void goHome() {
        // The waiting digit has to go out first, while its field still has the cursor.
        endFigure();
        if (place_.counts) return u_.press(key::Enter);
        for (int presses = 0; presses < 200 && (u_.title() != home_ || lineIsOpen()); ++presses) {
            if (answer()) continue;
            // Esc leaves other windows, but an open line needs its own way out: Up while it has no
            // code, otherwise Enter. A quantity of 0.00 first becomes 1, which is the one piece
            // that scan has booked. The limit of 200 ends the loop if the document is never
            // reached.
            if (!lineIsOpen())
                u_.press(key::Esc);
            else if (typedCode().empty())
                u_.press(key::Up);
            else
                u_.type(u_.focus() == "Cantidad:" && u_.value("Cantidad:") == "0.00" ? "1\n" : "\n");
        }
    }

    Work work;

  private:
    // Callers tell before they act, so title and focus name the place where the act began.
    void tell(const std::string& what) { work.story += u_.title() + ", " + u_.focus() + " " + what + "\n"; }
    int below(int limit) { return static_cast<int>(dice_() % static_cast<unsigned>(limit)); }

    void scan() {
        const std::string before = last_;  // of two lines with one product he could not tell which is open
        // Draws until the code differs from the previous one, which needs at least two different
        // codes in the list.
        do last_ = place_.codes[static_cast<std::size_t>(below(static_cast<int>(place_.codes.size())))];
        while (last_ == before);
        // In a list of goods the scan itself books nothing, because countOne sets the figure
        // afterwards.
        pieces_ = place_.counts ? 0 : 1;
        if (pieces_) work.meant[last_] += pieces_;
        const std::string keys = last_ + "\n";
        // A waiting digit rules out the plain burst, since it has to be sent ahead of the code.
        if (figure_.empty() && below(2)) {
            tell("scans " + last_);
            return u_.burst(keys, 2);
        }
        const bool typed = !figure_.empty();
        const int stall = typed ? 150 + below(400) : 100 + below(500);
        const int least = u_.message().empty() ? 1 : 3;  // a letter by itself is an answer
        // The stall may fall after any character from least to the whole code, where only Enter is
        // still to come. P10 without a question is cut after 1, 2 or 3 characters, with a question
        // after 3, so codes need three characters at least.
        const std::size_t begun =
            typed ? 0 : static_cast<std::size_t>(least + below(static_cast<int>(last_.size()) - least + 1));
        tell((typed ? "types " + figure_ + ", " : "scans " + last_.substr(0, begun) + " ") + std::to_string(stall) +
             " " + last_.substr(begun));
        // With the digit 2 waiting and the code P10, begun is 0: 2 goes out, the scanner stalls,
        // and P10 with Enter follows. The exchange empties figure_, so that the digit is not typed
        // again.
        stalledScan(u_, std::exchange(figure_, "") + keys.substr(0, begun), keys.substr(begun), stall);
    }

    /** He types all figures but the last, which comes with whatever he does next. */
    void typeFigure(int figure) {
        // 12 types 1 and keeps 2, while 7 types nothing yet and keeps 7.
        const std::string figures = std::to_string(figure);
        u_.type(figures.substr(0, figures.size() - 1));
        figure_ = figures.back();
        tell("types " + figures.substr(0, figures.size() - 1) + "…");
    }
    void endFigure() {
        if (!figure_.empty()) tell("types " + figure_);
        u_.type(std::exchange(figure_, ""));
    }
    void tapHeading() {
        endFigure();
        const char* const heading = below(2) ? "Descripción" : "Código";
        tell(std::string("taps ") + heading);
        u_.heading(heading);
    }

    void countOne() {
        if (!below(4)) tapHeading();
        scan();
        // A count replaces what was counted before instead of adding to it: 40 and later 25 for
        // one code leave 25.
        typeFigure(work.meant[last_] = 1 + below(300));
        // In two of three cases the last digit stays behind, for the next heading, scan or goHome
        // to send.
        if (below(3)) return;
        endFigure();
        u_.press(key::Enter);
    }

    void changeQuantity() {
        const bool inLine = lineIsOpen();
        // With a line open, the quantity is typed only if the cursor already stands there and the
        // line shows the product just scanned. Otherwise the figure would land in another field or
        // line.
        if (inLine && (u_.focus() != "Cantidad:" || typedCode() != last_)) return;
        if (!inLine) {
            goHome();
            if (!below(3)) tapHeading();
            if (!u_.shows("Cambio cantidad")) return;
            u_.click("Cambio cantidad");
        }
        if (below(2)) tell("touches the quantity"), u_.click("Cantidad:");
        const int pieces = 2 + below(30);
        // Only the difference is booked, since other lines may hold the same code: going from 1
        // piece to 12 adds 11, and pieces_ becomes 12 for takeBack.
        work.meant[last_] += pieces - std::exchange(pieces_, pieces);
        typeFigure(pieces);
        if (inLine && below(2)) return;
        endFigure();
        u_.press(key::Enter);
    }

    void takeBack() {
        goHome();
        if (!below(3)) tapHeading();
        if (!u_.shows("Borrar") || !u_.enabled("Borrar")) return;
        tell("takes back " + std::to_string(pieces_) + " " + last_);
        u_.click("Borrar");
        if (!u_.message().empty()) u_.answer("Sí");
        work.meant[last_] -= pieces_;
        // Codes with nothing left are removed, so that the map has no entries of zero. With 15
        // pieces of which this line held 12, the code stays with 3.
        if (!work.meant[last_]) work.meant.erase(last_);
    }

    void pay() {
        goHome();
        // Without pieces there is nothing to total, and the step ends at the document.
        if (work.meant.empty()) return;
        tell("totals");
        u_.click("Totalizar");
        // What is scanned during the payment is booked twice, in work.meant by scan and here,
        // because only later is it known whose it is.
        Pieces late;
        for (int more = below(4); more; --more) {
            if (!u_.shows("Cambio cliente") || below(2))
                scan(), late[last_] += 1;
            else
                changeCustomer();
        }
        // After stepping back, the late pieces remain part of the open document, as scan has
        // booked them.
        if (!below(4)) return;  // he steps back
        for (int windows = 0; windows < 9 && u_.title() != home_ && !lineIsOpen(); ++windows) {
            if (u_.message().find("durante el cobro") == std::string::npos) {
                if (!answer()) goOn();
                continue;
            }
            const bool his = below(2);
            tell(his ? "the scans are his" : "the scans are the next one's");
            u_.answer(his ? "Sí" : "No");
            // Pieces that are his stay in work.meant, and the sale goes on unpaid.
            if (his) return;
        }
        // Takes the late pieces out of the sale and makes them the start of the next one. From A 3
        // and B 1 with B 1 late, the sale keeps A 3 and the new document begins with B 1.
        for (const auto& [code, pieces] : late)
            if (!(work.meant[code] -= pieces)) work.meant.erase(code);
        // The first exchange also puts the usual customer back for the next document, whomever
        // this one was changed to.
        work.sales.emplace_back(std::exchange(customer_, place_.customer), std::exchange(work.meant, late));
        tell("has saved");
        fillHeader();
    }

    /** Saves the payment, or leaves what is printed after it. */
    void goOn() {
        for (const char* way : {"Grabar", "Aceptar"})
            if (u_.shows(way)) return u_.click(way);
        u_.press(key::Esc);
    }

    void changeCustomer() {
        customer_ = customer_ == place_.customer ? place_.otherCustomer : place_.customer;
        tell("changes to " + customer_);
        u_.click("Cambio cliente");
        u_.type(customer_ + "\n\n");
    }

    // Answers whether there was a message, so that goHome can check again and pay knows whether it
    // still has to press on.
    bool answer() {
        const std::string message = u_.message();
        if (message.empty()) return false;
        tell("answers «" + message + "»");
        for (const char* no : {"No", "Dejar"})  // the second one is for a paper that no printer takes
            if (u_.shows(no)) {
                u_.answer(no);
                return true;
            }
        u_.press(key::Enter);
        return true;
    }

    void goElsewhere() {
        static constexpr const char* ways[] = {"Salir", "Totalizar", "Cambio cliente", "Agregar"};
        const char* const way = ways[below(4)];
        tell(std::string("goes to ") + way);
        if (u_.shows(way) && u_.enabled(way))
            u_.click(way);
        else
            u_.press(key::Esc);
    }

    // An empty caption means that no line form is shown. Producto: goes first where both captions
    // could apply, and typedCode relies on lineIsOpen having been checked before.
    std::string codeCaption() { return u_.shows("Cantidad:") ? u_.shows("Producto:") ? "Producto:" : "Código:" : ""; }
    bool lineIsOpen() { return u_.message().empty() && !codeCaption().empty() && u_.shows(codeCaption()); }
    std::string typedCode() { return u_.value(codeCaption()); }

    User& u_;
    const Workplace& place_;
    std::mt19937 dice_;
    const std::string home_;
    std::string last_, figure_;  // the product that was scanned last, and a figure that is still to be typed
    int pieces_ = 0;             // of that product
    std::string customer_;       // who pays for the open document
};

}  // namespace

Work workInHaste(const Workplace& place, std::uint32_t seed, int steps, const std::function<void()>& look) {
    Work work;
    play([&] { place.open(); },
         [&](User& u) {
             HastyUser user(u, place, seed);
             try {
                 user.fillHeader();
                 for (int step = 0; step < steps; ++step) user.step();
                 // Completes the last line and sends a waiting digit before the work is copied. If
                 // anything throws on the way, the story so far is put in front of the error.
                 user.goHome();
             } catch (const std::exception& error) { throw qv::Error(user.work.story + error.what()); }
             work = user.work;
             std::promise<void> seen;
             onScreen([&] {
                 look();
                 seen.set_value();
             });
             seen.get_future().get();
             onScreen([] { Screen::get().endAll(); });
         });
    return work;
}

}  // namespace tests
