#include "tests/stories/every_window/visitor.h"

#include <future>
#include <iterator>
#include <map>
#include <random>
#include <utility>
#include <vector>

#include "runtime/error.h"
#include "runtime/testing/fingers.h"
#include "runtime/testing/mouse.h"
#include "runtime/windows/look.h"
#include "runtime/windows/screen.h"

using namespace ui;

namespace tests {
namespace {

// RandomUser combines function keys with Ctrl or with Shift but not with both, so he sends this
// key only when he means to start the procedure.
constexpr int startKey = key::Ctrl + key::Shift + key::F12;

/** Stands for the main window: one key runs the procedure. */
void showGround(const std::function<void()>& procedure) {
    Window w("Fondo");
    w.text("Fondo");
    // The procedure runs inside the handler, so its windows stand above this one. sightNow relies
    // on that order when it counts the panels.
    w.on(startKey, [&] { procedure(); });
    // The visitors leave by Esc, and one that arrives here does nothing.
    w.on(key::Esc, [] {});
    w.run();
}

/** What is seen of the window that has the keyboard. */
struct Sight {
    bool open = false;  // any window but the ground
    bool asks = false;  // it is a message box
    bool choosesFile = false;
    std::string title;
    std::string sharedLetter;     // two captions that one Alt letter stands for
    std::vector<QRect> controls;  // in the program's window
};

/** Alt reaches only the first of two captions with the same letter. Answers such a pair on any page, or an empty text. */
std::string sharedLetterIn(const WindowState& window) {
    struct Caption {
        std::string text;
        const ControlState* tabs;  // whose page it stands on; null: it is always seen
        int page;
    };
    std::multimap<QChar, Caption> captions;
    std::string pair;
    const auto add = [&](const std::string& text, const ControlState* tabs, int page) {
        const QChar letter = look::letter(QString::fromStdString(text));
        if (letter.isNull()) return;
        const auto [from, to] = captions.equal_range(letter);
        // Two captions clash if they can be seen together: one of them stands outside the pages,
        // or both are on pages of the same number. The same letter on pages 1 and 2 is no clash,
        // but on page 2 and outside the pages it is. The last pair found is the one answered.
        for (auto known = from; known != to; ++known)
            if (!tabs || !known->second.tabs || known->second.page == page) pair = known->second.text + ", " + text;
        captions.emplace(letter, Caption{text, tabs, page});
    };
    for (const auto& control : window.controls) {
        const ControlState& c = *control;
        if (!c.visible || c.part == Part::bar) continue;
        const bool separate = c.part == Part::tabs && c.accepted;  // the letter of its open page is free
        // Options and tabs bring a letter for each choice, besides the caption of the control
        // itself.
        if ((c.part == Part::option || c.part == Part::tabs) && !separate)
            for (const Choice& choice : c.choices) add(choice.text.text, c.tabs, c.tabPage);
        add(c.caption, c.tabs, c.tabPage);
    }
    return pair;
}

Sight sightNow() {
    Screen& screen = Screen::get();
    Sight sight;
    // The first panel is the ground, so a second one means that the procedure shows something.
    sight.open = screen.panels().size() > 1;
    if (!sight.open) return sight;
    // While a window stands above the ground, the keyboard goes to the last panel, or else the
    // sight would describe the ground.
    if (screen.keyboard() == screen.panels().front()) screen.give(*screen.panels().back());  // of a report
    const WindowState& window = screen.keyboard()->state();
    sight.asks = window.icon != Icon::none;
    sight.choosesFile = window.name == "ElegirArchivo";
    sight.sharedLetter = sharedLetterIn(window);
    // The text of a message box joins its title, so that two questions under one title can be told
    // apart.
    sight.title = window.title + (sight.asks ? ": " + window.controls.front()->caption : "");
    // Keeps what a click could work on: enabled, visible, not plain text and not empty in size.
    // The places are converted to those of the whole screen, which clickPoint expects.
    for (const auto& control : window.controls)
        if (const Widget* widget = control->widget; widget && widget->isVisible() && !widget->size().isEmpty())
            if (control->enabled && control->part != Part::text)
                sight.controls.emplace_back(widget->mapTo(&screen, QPoint()), widget->size());
    return sight;
}

Sight look(User& u) {
    u.title();  // waits until the program waits for input
    // The sight is filled on the screen's side and handed over by value, so it stays usable after
    // its window has closed.
    std::promise<Sight> sight;
    onScreen([&] { sight.set_value(sightNow()); });
    return sight.get_future().get();
}

void clickPoint(const QPoint& at, Qt::MouseButton button = Qt::LeftButton, bool twice = false) {
    // The point and the button are copied into the task, which may therefore run after this call
    // has returned.
    onScreen([=] { clickAt(at, button, twice); });
}

class RandomUser {
  public:
    RandomUser(User& user, std::uint32_t seed) : u_(user), dice_(seed) {}

    void step() {
        const Sight sight = look(u_);
        if (!sight.open) return u_.press(startKey);
        if (sight.choosesFile) return u_.press(key::Esc);  // it leads to every folder of the computer
        const int roll = below(100);
        // A quarter of the rolls are clicks. In a window without controls these fall through to
        // Enter, which then gets 40 rolls in 100 instead of 15.
        if (roll < 25 && !sight.controls.empty()) return click(oneOf(sight.controls));
        if (roll < 40) return u_.press(key::Enter);
        if (roll < 55) return u_.type(oneOf(texts));
        if (roll < 75) return typeAtLength(oneOf(habits));
        if (roll < 90) return u_.press(oneOf(keys));
        if (roll < 94) return pressFunctionKey();
        if (roll < 97) return scan(oneOf(scans));
        // The last three rolls in 100 press Ctrl or Alt with a letter from A to Z.
        const int modifier = below(2) ? key::Ctrl : key::Alt;
        u_.press(modifier + 'A' + below(26));
    }

  private:
    // No text names another folder or a program.
    static constexpr const char* texts[] = {"P1\n", "P2\n", "C1\n", "V1\n", "01\n", "1\n", "2",   "0\n",
                                            "-1\n", "0.5",  "10%",  "Ñ'",   " ",    "s",   "*\n", "999999999999\n"};
    // What a cashier types all day: without it hardly a document would be saved. The last one goes to the totals by Esc.
    static constexpr const char* habits[] = {"C1\n\n01\n", "P1\n2\n\n\n", "P2\n\n\n\n", "\n\n\n\n\n\n",
                                             "P1\n\n\n\n\x1b\n\n\n\n\n\n\n"};
    static constexpr std::string_view scans[] = {"7591000000017", "SAL-01", "AL-0001", "P10", "999999"};
    // Tab is listed twice, which makes it twice as likely as each of the other keys.
    static constexpr int keys[] = {key::Esc,  key::Tab,   key::Tab,  key::BackTab, key::Insert, key::Delete,   key::Up,
                                   key::Down, key::Right, key::Left, key::Home,    key::End,    key::Backspace};
    // Three of five entries are 0, so most function keys are pressed alone.
    static constexpr int modifiers[] = {0, 0, 0, key::Shift, key::Ctrl};

    /** The standard distributions differ between compilers; the remainder does not. */
    int below(int limit) { return static_cast<int>(dice_() % static_cast<unsigned>(limit)); }
    template <class All>
    auto oneOf(const All& all) -> decltype(all[0]) {
        // Works for arrays and vectors alike but needs at least one element, since below cannot
        // divide by zero. That is why step checks the controls before it clicks.
        return all[static_cast<std::size_t>(below(static_cast<int>(std::size(all))))];
    }
    void pressFunctionKey() {
        const int modifier = oneOf(modifiers);
        u_.press(modifier + key::F1 + below(12));
    }
    void scan(std::string_view code) {
        if (below(3)) return u_.burst(std::string(code) + "\n", 2);
        // At least one character comes before the stall and one after it: P10 is cut after 1 or 2.
        const auto at = static_cast<std::size_t>(1 + below(static_cast<int>(code.size()) - 1));
        stalledScan(u_, code.substr(0, at), std::string(code.substr(at)) + "\n", 50 + below(600));
    }
    void typeAtLength(std::string_view text) {
        for (const char letter : text) {
            // Looks again before each letter, since any of them may have closed the window or
            // opened the choice of a file. The rest of the text is then dropped.
            if (const Sight sight = look(u_); !sight.open || sight.choosesFile) return;
            if (letter == '\x1b')
                u_.press(key::Esc);
            else
                u_.type(std::string(1, letter));
        }
    }
    void click(const QRect& control) {
        // One click in ten is a right click, one in ten a double click, and the others are single
        // left clicks. The sizes are not zero, because sightNow leaves out empty controls.
        const int x = below(control.width()), y = below(control.height()), how = below(10);
        clickPoint(control.topLeft() + QPoint(x, y), how == 0 ? Qt::RightButton : Qt::LeftButton, how == 1);
    }

    User& u_;
    std::mt19937 dice_;
};

/** Answers false after the last page. A window without tabs has one. */
bool openPage(User& u, int page) {
    // The point carries three answers: a positive x is the middle of the tab to click, zero is
    // page 1 of a window without tabs, and -1 means that there is no such page.
    std::promise<QPoint> place;
    onScreen([&] {
        for (const auto& control : Screen::get().keyboard()->state().controls)
            if (const Widget* tabs = control->widget; control->part == Part::tabs && tabs && tabs->isVisible()) {
                // Pages count from 1 and tabs from 0. An empty place means that the last tab has
                // been passed, which ends the callers' loops.
                const QRect tab = tabs->place(page - 1);
                return place.set_value(tab.isEmpty() ? QPoint(-1, -1) : tabs->mapTo(&Screen::get(), tab.center()));
            }
        place.set_value(page == 1 ? QPoint() : QPoint(-1, -1));
    });
    const QPoint at = place.get_future().get();
    if (at.x() > 0) clickPoint(at);
    // Waits until the program has dealt with the click, so that the caller finds the new page.
    look(u);
    return at.x() >= 0;
}

/** Looks at one window after the other for what is cut. */
class Inspector {
  public:
    Inspector(User& user, std::string name, const Sheet& sheet) : u_(user), name_(std::move(name)), sheet_(sheet) {}

    void lookAtPages(int depth) {
        const Sight sight = look(u_);
        if (!sight.open) return;
        for (int page = 1; openPage(u_, page); ++page) picture(sight.title);
        // Only the first window leads on to others. Those opened from it have depth 1 and show
        // just their pages, as do questions.
        if (depth > 0 || sight.asks) return;
        const std::string opened = u_.title();
        if (u_.shows("Totalizar")) {
            u_.click("Totalizar");
            // An unchanged title means that nothing was opened, and then there is nothing more to
            // picture.
            if (look(u_).title != sight.title) lookAtPages(depth + 1);
            while (look(u_).open && u_.title() != opened) u_.press(key::Esc);
        }
        // Tries the three ways in this order and stops after the first that opens another window.
        // If Modificar changes nothing, Consulta is next.
        for (const char* way : {"Modificar", "Consulta", "Agregar"}) {
            if (!u_.shows(way) || !u_.enabled(way)) continue;
            u_.click(way);
            if (look(u_).title == sight.title) continue;
            lookAtPages(depth + 1);
            // The first two presses are Esc. From the third on, a question that offers Sí gets
            // Alt+S, because Esc alone could bring it back again and again.
            for (int presses = 0; presses < 6 && u_.title() != opened; ++presses)
                u_.press(look(u_).asks && presses > 1 && u_.shows("Sí") ? key::Alt + 'S' : key::Esc);
            break;
        }
    }

    std::set<std::string> cut;

  private:
    void picture(const std::string& title) {
        onScreen([&] {
            // The hook is set only around the shot and is removed afterwards, as it refers to this
            // inspector. The title is copied, and the set keeps a text that is reported twice only
            // once.
            look::onCutText = [&, title](const QString& text) {
                cut.insert(name_ + " > " + title + ": " + text.toStdString());
            };
        });
        std::string file;
        if (!sheet_.pictures.empty()) file = sheet_.pictures + "/" + name_ + "-" + std::to_string(++pictures_) + ".png";
        // The shot is taken even without a folder for pictures, since the cut texts are gathered
        // during it.
        u_.shot(file);
        onScreen([] { look::onCutText = nullptr; });
    }

    User& u_;
    const std::string name_;
    const Sheet& sheet_;
    int pictures_ = 0;
};

/** Types an unknown code and Enter twice into each field that has a list, and leaves each later page by Esc. */
class HurriedVisitor {
  public:
    HurriedVisitor(User& user, std::string name) : u_(user), name_(std::move(name)) {}

    void tryWindow(int depth) {
        const std::string title = u_.title();
        if (!look(u_).open || look(u_).asks) return;
        tryCodes(title);
        tryPages(title);
        // Goes one window deep, and only if the codes and pages have left the visitor where he
        // began.
        if (depth > 0 || u_.title() != title) return;
        // Both ways are tried one after the other, each from the same window, to which goBackTo
        // returns in between.
        for (const char* way : {"Agregar", "Modificar"}) {
            if (!u_.shows(way) || !u_.enabled(way)) continue;
            u_.click(way);
            if (u_.title() != title) tryWindow(depth + 1);
            goBackTo(title);
        }
    }

    std::set<std::string> mistakes;

  private:
    struct Field {
        std::string caption, value;
        QPoint place;
    };

    /** The fields of the open page that look up a code. */
    std::vector<Field> codeFields() {
        std::promise<std::vector<Field>> found;
        onScreen([&] {
            std::vector<Field> fields;
            // Takes visible text entries that offer a list and can have the cursor. Value and
            // place are copied, so they hold only for the moment of reading.
            for (const auto& c : Screen::get().keyboard()->state().controls)
                if (c->part == Part::entry && c->pick && c->variable.isText() && canFocus(*c) && c->widget->isVisible())
                    fields.push_back(
                        {c->caption, c->variable.read().asText(), c->widget->mapTo(&Screen::get(), QPoint(20, 10))});
            found.set_value(fields);
        });
        return found.get_future().get();
    }

    void tryCodes(const std::string& title) {
        // Reads the fields anew in each round, because an answer may have changed, hidden or moved
        // them. The loop also ends if the window could not be reached again.
        for (std::size_t i = 0; u_.title() == title && i < codeFields().size(); ++i) {
            clickPoint(codeFields()[i].place);
            const bool reached = u_.title() == title;
            // The click has led to another window instead of the field. If that is not a question,
            // it is treated as the list of an earlier field.
            if (!reached && !look(u_).asks) tryListOfEmptyField(title);
            if (reached) u_.type("ZQ9\n");
            const bool opened = reached && u_.title() != title && !look(u_).asks;
            // This second Enter meets the list that the unknown code has opened, where a row could
            // be taken by accident.
            if (opened) u_.press(key::Enter);
            if (opened && u_.title() == title && i < codeFields().size()) {
                const Field field = codeFields()[i];
                // An empty field or the typed ZQ9 is in order. Anything else, such as C1, is a
                // value that the visitor has not typed, and is noted as a mistake.
                if (!field.value.empty() && field.value != "ZQ9")
                    mistakes.insert(name_ + " > " + title + ", " + field.caption + ": takes " + field.value);
            }
            goBackTo(title);
        }
    }

    /** A field before the clicked one has opened its list, since it is empty. What is typed there was meant for another field. */
    void tryListOfEmptyField(const std::string& title) {
        const std::string list = u_.title();
        u_.type("ZQ9\n");
        // Being back in the window means that Enter has closed the list, though no row was meant
        // by ZQ9.
        if (u_.title() == title) mistakes.insert(name_ + " > " + title + " > " + list + ": takes a row for ZQ9");
    }

    /** The cursor is in a field of a page, not in a list or in a task of its own. */
    bool isInForm() {
        std::promise<bool> found;
        onScreen([&] {
            const ControlState* const focus = Screen::get().keyboard()->state().focus;
            // Requires a focused control that is not a list and stands on a page whose tabs are
            // not marked accepted.
            found.set_value(focus && focus->part != Part::list && focus->tabs && !focus->tabs->accepted);
        });
        return found.get_future().get();
    }

    void tryPages(const std::string& title) {
        // Begins with page 2, so Esc on the first page is not judged. Each page is opened by a
        // click on its tab, wherever the Esc before has led.
        for (int page = 2; u_.title() == title && openPage(u_, page); ++page) {
            // Changing the page can itself open a window. It is left again, and the remaining
            // pages are skipped.
            if (u_.title() != title) return goBackTo(title);
            if (!isInForm()) continue;
            u_.press(key::Esc);
            if (u_.title() != title) {
                mistakes.insert(name_ + " > " + title + ", page " + std::to_string(page) + ": Esc closes it");
                return;
            }
        }
    }

    void goBackTo(const std::string& title) {
        // Gives up after eight presses or at the ground. Callers compare the title again before
        // they go on.
        for (int presses = 0; presses < 8 && look(u_).open && u_.title() != title; ++presses)
            u_.press(look(u_).asks && presses > 1 && u_.shows("Sí") ? key::Alt + 'S' : key::Esc);
    }

    User& u_;
    const std::string name_;
};

}  // namespace

std::set<std::string> cutTexts(const std::string& name, const std::function<void()>& procedure, const Sheet& sheet) {
    std::set<std::string> cut;
    play([&] { showGround(procedure); },
         [&](User& u) {
             // The size has to be set before the procedure starts, so that its windows are laid
             // out and pictured for this sheet.
             u.screen(sheet.width, sheet.height);
             u.press(startKey);
             // Passes at most five windows that offer Continuar, so that the inspection starts
             // behind them.
             for (int sale = 0; sale < 5 && u.shows("Continuar"); ++sale) u.click("Continuar");
             Inspector inspector(u, name, sheet);
             inspector.lookAtPages(0);
             cut = inspector.cut;
             onScreen([] { Screen::get().endAll(); });
         });
    return cut;
}

std::set<std::string> hurriedMistakes(const std::string& name, const std::function<void()>& procedure) {
    std::set<std::string> mistakes;
    play([&] { showGround(procedure); },
         [&](User& u) {
             u.press(startKey);
             HurriedVisitor visitor(u, name);
             visitor.tryWindow(0);
             mistakes = visitor.mistakes;
             onScreen([] { Screen::get().endAll(); });
         });
    return mistakes;
}

bool openAndLeave(const std::function<void()>& procedure) {
    bool opened = false;
    play([&] { showGround(procedure); },
         [&](User& u) {
             u.press(startKey);
             std::string way;
             // The loop ends when only the ground is left, or by an error at the thirteenth window
             // seen. The path of titles in way tells where it got stuck.
             for (int presses = 0;; ++presses) {
                 const Sight sight = look(u);
                 if (!sight.open) break;
                 way += " > " + sight.title;
                 if (presses == 12) throw qv::Error("no key leaves" + way);
                 if (!sight.sharedLetter.empty()) throw qv::Error(way + ": one Alt letter for " + sight.sharedLetter);
                 // The exchange is false just once, for the first window: it is pictured and gets
                 // Insert instead of Esc. If the procedure shows no window at all, opened stays
                 // false and is the answer.
                 if (!std::exchange(opened, true)) {
                     u.shot("");
                     u.press(key::Insert);  // a list opens the form of a new row, which is left in the same way
                     continue;
                 }
                 // Esc says no. A question that keeps coming back asks whether to leave.
                 const bool yes = sight.asks && presses > 3 && u.shows("Sí");
                 // The first answers to questions are Esc. Only after more than three presses is
                 // Sí chosen, where it is offered.
                 u.press(yes ? key::Alt + 'S' : key::Esc);
             }
             onScreen([] { Screen::get().endAll(); });
         });
    return opened;
}

void useAtRandom(const std::function<void()>& procedure, std::uint32_t seed, int steps) {
    play([&] { showGround(procedure); },
         [&](User& u) {
             RandomUser user(u, seed);
             // A step that finds only the ground starts the procedure again, so one run may go
             // through it several times.
             for (int step = 0; step < steps; ++step) user.step();
             u.shot("");
             onScreen([] { Screen::get().endAll(); });
         });
}

}  // namespace tests
