#include <algorithm>
#include <map>

#include "runtime/windows/input_filter.h"
#include "runtime/windows/lists/list.h"
#include "runtime/windows/look.h"
#include "runtime/windows/panel.h"
#include "runtime/windows/scanner.h"
#include "runtime/windows/screen.h"
#include "runtime/windows/user_change.h"
#include "runtime/windows/window_options.h"

/**
 * What a key does, in the order in which Panel::take() offers it: to nobody if it was typed unseen; to handlers and aliases; to
 * the search field of a list; with Alt to a caption; to a list, memo or menu; with Alt alone to the menu bar; to what Enter,
 * Tab and their like press; to the field. What nobody used moves on.
 */
namespace ui {
namespace {

/** Whether a control uses the arrows and Enter itself, so that aliases leave them alone. */
bool hasOwnKeys(const ControlState& c) {
    return c.part == Part::list || c.part == Part::memo || c.part == Part::canvas || c.part == Part::menu ||
           c.part == Part::calendar || c.part == Part::cascade;
}

/** AltGr arrives as Ctrl+Alt; with a printable text that is not the key's own letter it types, and is no shortcut. */
bool isAltGr(const QKeyEvent& event) {
    const QString text = event.text();
    return !text.isEmpty() && text[0].isPrint() && event.modifiers().testFlags(Qt::ControlModifier | Qt::AltModifier) &&
           text[0].toUpper().unicode() != event.nativeVirtualKey();
}

/** Whether a key edits text: a printable character or Backspace. */
bool writes(const QKeyEvent& event) {
    const QString text = event.text();
    return event.key() == Qt::Key_Backspace ||
           (!text.isEmpty() && text[0].isPrint() && (!(event.modifiers() & Qt::AltModifier) || isAltGr(event)));
}

/** Whether keys are typed into a text here. Elsewhere a held Delete or Space would remove or press again and again. */
bool writesInto(const ControlState& c) {
    return c.part == Part::entry || c.part == Part::memo || (c.widget && c.widget->typed());
}

/** Shift and its like come before capitals, also from a scanner, and do nothing by themselves. */
bool isModifier(const QKeyEvent& event) {
    return (event.key() >= Qt::Key_Shift && event.key() <= Qt::Key_ScrollLock) || event.key() == Qt::Key_AltGr;
}

/** Not the tab of a page that has nothing to show, nor that of a separate page that is open already. */
bool there(const ControlState& c, const Choice& choice) {
    const auto page = static_cast<std::size_t>(choice.value.number.whole());
    if (c.part == Part::tabs && c.accepted && page == static_cast<std::size_t>(c.page)) return false;
    return c.part != Part::tabs || page >= c.absent.size() || !c.absent[page];
}

QKeyEvent plainKey(int key) { return {QEvent::KeyPress, key, Qt::NoModifier, key == key::Space ? " " : ""}; }

std::map<std::string, std::vector<qv::Value>>& lastSaved() {
    static std::map<std::string, std::vector<qv::Value>> values;  // by the window's name
    return values;
}

std::vector<KeyHandler>& everywhere() {
    static std::vector<KeyHandler> keys;
    return keys;
}

const KeyHandler* handlerOf(const std::vector<KeyHandler>& handlers, int key) {
    const auto found = std::find_if(handlers.rbegin(), handlers.rend(), [&](auto& h) { return h.key == key; });
    return found == handlers.rend() ? nullptr : &*found;
}

}  // namespace

void forgetFieldHistory() { lastSaved().clear(); }

void onEveryWindow(int key, Hook<void()> handler) {
    std::erase_if(everywhere(), [&](const KeyHandler& known) { return known.key == key; });
    if (handler) everywhere().push_back({key, std::move(handler)});
}

bool isTypedInto(const ControlState& c) {
    return c.part == Part::list && std::ranges::any_of(c.list->columns, &ListColumn::inPlace);
}

int keyOf(const QKeyEvent& event) {
    int key = event.key();
    Qt::KeyboardModifiers modifiers = event.modifiers();
    if (isAltGr(event)) modifiers &= ~(Qt::ControlModifier | Qt::AltModifier);
    if (key == Qt::Key_Enter || key == '\n') key = key::Enter;  // some scanners end with a line feed
    if (key == key::Tab && modifiers.testFlag(Qt::ShiftModifier)) key = key::BackTab;
    if (key == key::BackTab) modifiers &= ~Qt::ShiftModifier;
    if (modifiers.testFlag(Qt::ShiftModifier) && (key >= key::Esc || modifiers & ~Qt::ShiftModifier)) key |= key::Shift;
    if (modifiers.testFlag(Qt::ControlModifier)) key |= key::Ctrl;
    if (modifiers.testFlag(Qt::AltModifier)) key |= key::Alt;
    return key;
}

void Panel::key(QKeyEvent& typed) {
    event({keyOf(typed)}, [&] { take(typed); });
}

/** Does something with a scan. If it fails, the scan is forgotten, and the user hears which one. */
void Panel::scanEvent(Cause cause, const std::string& scan, const std::function<void()>& work) {
    event(cause, [&] {
        try {
            work();
        } catch (const std::exception& error) { tellLost(scan, error); }
    });
}

bool Panel::scan(const std::string& code) {
    bool taken = true;  // also by a handler that fails
    scanEvent({key::Enter}, code, [&] { taken = state_.focus->scanned(code, true); });
    return taken;
}

bool Panel::wants(const std::string& scan) {
    bool wanted = false;
    if (state_.takesScan) event({}, [&] { wanted = state_.takesScan(scan); });
    return wanted;
}

/** Whether a key would choose a row of a list that opened by itself, although it is not what was typed. */
bool Panel::takesUnseen(int key) const {
    const ControlState* const c = state_.focus;
    const bool chooses =
        c && (c->part == Part::list ? key == key::Enter : c->main && (key == key::Enter || key == key::Space));
    if (!state_.unknownCode || !chooses) return false;
    const auto first = std::ranges::find(state_.controls, Part::list, [](const auto& one) { return one->part; });
    const ControlState& list = c->list ? *c : **first;
    return !list.list->fits(*state_.unknownCode);
}

/** Whether a figure that is typed down a list was meant for a product that the scan before it has not found. */
bool Panel::belongsToLostScan(const QKeyEvent& typed) {
    if (isModifier(typed)) return false;
    const bool down = state_.focus && isTypedInto(*state_.focus);
    if (down && !state_.lostScan.empty() && keyOf(typed) == key::Enter) {  // the scanner's own may come late
        if (state_.focus->widget->typed()) return false;                   // it stores what stood there before
        beep();
        return true;
    }
    const std::string why = std::exchange(state_.lostScan, "");
    if (why.empty() || !isCharacter(typed) || !down) return false;
    message(why);
    return true;
}

/** Nothing: the database could not be asked. */
std::optional<bool> Panel::namesProduct(const std::string& scan) {
    std::optional<bool> product;
    event({}, [&] { product = state_.isProduct(scan); });
    return product;
}

/**
 * A figure that is being typed into a list belongs to the row before, and is stored first. If it was refused, and the next
 * product was read before the user had seen that, he corrects the figure and then reads the product again.
 */
void Panel::addLine(const std::string& scan, qint64 time) {
    scanEvent({key::Enter}, scan, [&] {
        state_.lostScan.clear();
        const ControlState* const focus = state_.focus;
        const bool typing = focus && focus->list && focus->widget->typed();
        const bool refused = typing ? state_.isProduct(scan) && !focus->widget->accept() : time < state_.refusalRead;
        if (!refused) return state_.addsLine(scan);
        message("Guarde primero esta cifra.|Después, lea otra vez el código «" + withoutMnemonic(scan) + "».");
        state_.refusalRead = InputFilter::get().clock();  // another product may have been read meanwhile
    });
}

static bool isSearchOf(const ControlState& field, const ControlState& list) {
    const void* const sought = list.list->locator.data;
    return &field != &list && (list.typesInto == &field || (sought && sought == field.variable.data));
}

void Panel::take(QKeyEvent& typed) {
    ControlState* const c = state_.focus;
    int key = keyOf(typed);
    if (key == key::Enter) endSearches();
    if (refuseUnseen(typed, key)) return;
    if (!writes(typed) && !isModifier(typed) && key != key::Enter && key != key::Tab) state_.unknownCode.reset();
    if (offerToHandlers(c, typed, key)) return;
    if (searchFrom(c, typed, key)) return;
    if (reachByAlt(c, typed, key)) return;
    if (c && hasOwnKeys(*c) && c->widget->key(typed)) return;
    if (typed.key() == Qt::Key_Alt) return goToBar() ? void() : passToMenu(typed);
    if (pressOrStep(c, key)) return;
    if (c && c->widget && !hasOwnKeys(*c) && c->widget->key(typed)) return;
    moveAway(c, typed, key);
}

/** A key that was typed before anybody could see what it would do here is not used. */
bool Panel::refuseUnseen(const QKeyEvent& typed, int key) {
    const bool inHaste = key == key::Enter && InputFilter::get().clock() < opened_ + state_.noEnter;
    const bool unseen = takesUnseen(key);
    if (!unseen && !inHaste) return belongsToLostScan(typed);
    beep();
    return true;
}

/** Offers the key to the handlers of all windows, of the control and of this window. An alias becomes the key it stands for. */
bool Panel::offerToHandlers(ControlState* c, QKeyEvent& typed, int& key) {
    if (const KeyHandler* common = handlerOf(everywhere(), key); common && !handlerOf(state_.keys, key)) {
        common->run();
        return true;
    }
    if (c && c->widget->takesAllKeys() && c->widget->key(typed)) return true;
    if (typed.isAutoRepeat() && (key == key::Delete || key == key::Space) && !(c && writesInto(*c))) return true;
    if (key == key::Enter && c && c->scanned && c->widget->typed() &&
        c->scanned(c->widget->shown().toStdString(), false)) {
        c->widget->revert();
        return true;
    }
    if (handled(c, key)) return true;
    const auto alias = std::ranges::find(state_.aliases, key, [](const auto& one) { return one.first; });
    if ((c && hasOwnKeys(*c)) || alias == state_.aliases.end()) return false;
    key = now.key = alias->second;
    return handled(c, key);
}

/** In a search field the page keys turn the pages of its list, and what is typed on the list goes to its field. */
bool Panel::searchFrom(ControlState* c, QKeyEvent& typed, int key) {
    if (key == key::PageUp || key == key::PageDown)
        for (const auto& other : state_.controls)
            if (other->list && c && isSearchOf(*c, *other) && canFocus(*other) && moveTo(other.get())) {
                other->widget->key(typed);
                return true;
            }
    if (!c || !hasOwnKeys(*c) || !c->typesInto || !writes(typed) || !moveTo(c->typesInto)) return false;
    if (key == key::Backspace) {  // a character replaces the text, since it begins a new search
        QKeyEvent end = plainKey(Qt::Key_End);
        state_.focus->widget->key(end);
    }
    state_.focus->widget->key(typed);
    return true;
}

/** With Alt a letter still brings its text, which no list, memo or field is to take as typed. */
bool Panel::reachByAlt(const ControlState* c, const QKeyEvent& typed, int key) {
    const bool inMenu = c && (c->part == Part::menu || c->part == Part::cascade);
    if (!(key & key::Alt) || typed.key() >= Qt::Key_Escape || inMenu) return false;
    if (!reach(static_cast<char16_t>(key & 0xFFFF))) passToMenu(typed);
    return true;
}

/** Handles the keys that press a button, choose, or go on to the next control. */
bool Panel::pressOrStep(ControlState* c, int key) {
    switch (key) {
        case key::Enter:
            pressByEnter(c);
            return true;
        case key::Space:
            if (!c || !isButton(*c)) return false;
            press(*c);
            return true;
        case key::F2:
            if (!c || !c->pick) return false;
            pick(*c);
            return true;
        case key::Ctrl + 'H':
            if (!c || !isField(*c)) return false;
            recall(*c);
            return true;
        case key::Tab:
        case key::BackTab:
            step(key == key::BackTab, false);
            return true;
        default:
            return false;
    }
}

void Panel::pressByEnter(ControlState* c) {
    if (c && c->part == Part::list && c->accepted) return press(*c);
    if (c && isButton(*c)) return press(*c);
    if (c && (c->part == Part::list || !canFocus(*c)))
        for (auto& button : state_.controls)
            if (button->main && canFocus(*button)) return press(*button);
    step(false, false);
}

/** What no control used moves on: the arrows among buttons and fields, Esc out of the window, a letter to a button. */
void Panel::moveAway(const ControlState* c, const QKeyEvent& typed, int key) {
    const bool onButton = c && isButton(*c);
    if (onButton && (key == key::Left || key == key::Up)) return step(true, false);
    if (onButton && (key == key::Right || key == key::Down)) return step(false, false);
    if (state_.arrowsMove && key == key::Down) return step(false, false);
    if (state_.arrowsMove && (key == key::Up || key == key::Esc)) return step(true, true);
    if (key == key::Esc && !state_.home) {
        for (auto& button : state_.controls)
            if (button->role == ControlState::cancel && button->visible && button->enabled) return press(*button);
        return leave(false);
    }
    if (onButton && !typed.text().isEmpty()) reach(typed.text().toUpper()[0].unicode());
}

/** What is typed next on a list begins a new search. Until then its field and its highlight stay. */
void Panel::endSearches() {
    for (const auto& c : state_.controls)
        if (c->list) c->list->searchEnded = true;
}

/** Runs the handler that the control, or else the window, has for the key. What was typed is in the variable by then. */
bool Panel::handled(ControlState* c, int key) {
    const KeyHandler* const own = c ? handlerOf(c->keys, key) : nullptr;
    const KeyHandler* const handler = own ? own : handlerOf(state_.keys, key);
    if (!handler) return false;
    endSearches();
    if (c && c->widget->typed()) {
        c->refused = !c->widget->accept();
        c->due = !own && isField(*c);
        if (c->refused && key != key::Esc && explainRefused(*c)) return true;  // it would work on the old value
    }
    handler->run();
    return true;
}

void Panel::step(bool back, bool mayLeave) {
    now.back = back;
    ControlState* const from = state_.focus;
    ControlState* const target = back && from && from->before ? from->before : near(from, back ? -1 : 1);
    const bool first = !target || target == from || target == near(nullptr, -1);
    if (first && mayLeave) {
        ControlState* const start = startOfForm();
        return start ? void(moveTo(start)) : leave(false);
    }
    if (target == from && from)
        accept(*from, false);  // the only one
    else if (target)
        moveTo(target, true, !back && from);
}

/** Handles Alt with a letter: a field gets the focus, a button is pressed, a page opens or a choice is taken. */
bool Panel::reach(char16_t letter) {
    const auto has = [&](const std::string& caption) {
        return look::letter(QString::fromStdString(caption)).toUpper().unicode() == letter;
    };
    for (auto& control : state_.controls) {
        ControlState& c = *control;
        if (!c.visible || !c.enabled || (c.tabs && c.tabs->page != c.tabPage)) continue;
        if (c.part == Part::bar && !(now.key & key::Alt)) continue;
        for (const Choice& choice : c.choices)
            if (c.part == Part::bar && has(choice.text.text)) {
                c.page = static_cast<std::int32_t>(choice.value.asNumber().whole());
                press(c);
                return true;
            } else if ((c.part == Part::option || c.part == Part::tabs) && has(choice.text.text) && there(c, choice)) {
                const bool reached = c.part == Part::tabs ? !state_.focus || accept(*state_.focus, false)
                                                          : state_.focus == &c || moveTo(&c);
                if (reached) c.variable.write(choice.value), chosen(c);
                return true;
            }
        if (!has(c.caption)) continue;
        if (c.role == ControlState::cancel)
            press(c);
        else if (c.part == Part::tile)
            press(c);
        else if (!canFocus(c))
            continue;
        else if ((&c == state_.focus || moveTo(&c)) && isButton(c))
            press(c);
        else if (&c == state_.focus && c.part == Part::check) {
            QKeyEvent space = plainKey(key::Space);
            c.widget->key(space);
        }
        return true;
    }
    return false;
}

/** Handles Alt by itself: the menu bar, if there is one, then waits for a letter or an arrow. */
bool Panel::goToBar() {
    for (auto& c : state_.controls)
        if (c->part == Part::bar && c->visible) {
            c->page = 0;
            press(*c);
            return true;
        }
    return false;
}

/** The menu stands above the windows of reports. Alt and the letters that they have no use for reach it from there. */
void Panel::passToMenu(const QKeyEvent& typed) {
    Panel* const menu = Screen::get().modal();
    if (!beside_ || !menu || menu->busy()) return;
    const auto opens = [&](const Choice& menuOfBar) {
        const QChar letter = look::letter(QString::fromStdString(menuOfBar.text.text));
        return typed.key() == Qt::Key_Alt || letter.toUpper() == QChar(keyOf(typed) & 0xFFFF);
    };
    for (const auto& c : menu->state().controls) {
        if (c->part != Part::bar || !c->visible || std::ranges::none_of(c->choices, opens)) continue;
        Screen::get().give(*menu);
        InputFilter::get().putBack(typed);  // it comes after this event, and before what was typed since
    }
}

bool Panel::hasLetter(QChar letter) const {
    return std::any_of(state_.controls.begin(), state_.controls.end(), [&](const auto& c) {
        return look::letter(QString::fromStdString(c->caption)) == letter.toLower();
    });
}

/** Puts back the value that this field had when its window was last completed. */
void Panel::recall(ControlState& field) {
    const auto found = lastSaved().find(state_.name);
    if (found == lastSaved().end() || !canFocus(field)) return;
    field.widget->accept();
    for (std::size_t i = 0; i < state_.controls.size() && i < found->second.size(); ++i)
        if (state_.controls[i].get() == &field) field.variable.write(found->second[i]);
    chosen(field);
}

void Panel::remember() {
    std::vector<qv::Value>& values = lastSaved()[state_.name];
    values.clear();
    for (auto& c : state_.controls) values.push_back(isField(*c) && !c->password ? c->variable.read() : qv::Value());
}

}  // namespace ui
