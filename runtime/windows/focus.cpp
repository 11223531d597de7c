#include <algorithm>

#include "runtime/store/rows.h"
#include "runtime/values/typed_value.h"
#include "runtime/windows/controls/common.h"
#include "runtime/windows/input_filter.h"
#include "runtime/windows/lists/list.h"
#include "runtime/windows/panel.h"
#include "runtime/windows/screen.h"

/** The focus as it moves from control to control: what is checked on the way, buttons, and how a window ends. */
namespace ui {
namespace {

/** A handler that keeps sending the focus on would never let the user type. */
constexpr int mostHops = 20;
constexpr qint64 usersTime = 500;  // milliseconds: work that took longer has waited for somebody

bool onOpenPage(const ControlState& c) { return !c.tabs || (c.tabs->visible && c.tabs->page == c.tabPage); }

}  // namespace

bool canFocus(const ControlState& c) {
    switch (c.part) {
        case Part::text:
        case Part::total:
        case Part::keypad:
        case Part::tabs:
        case Part::tile:
        case Part::bar:
        case Part::figure:
        case Part::status:
            return false;
        case Part::image:
            if (c.keys.empty()) return false;
            [[fallthrough]];
        default:
            return c.visible && c.enabled && !c.locked;
    }
}

ControlState* fieldFor(const WindowState& window, const qv::Variable& variable) {
    ControlState* found = nullptr;
    for (const auto& c : window.controls) {
        if (!takesValue(*c) || c->variable.data != variable.data) continue;
        if (canFocus(*c)) return c.get();
        if (!found) found = c.get();
    }
    return found;
}

void Panel::event(Cause cause, const std::function<void()>& work) {
    const qv::Session::Scope scope(session_);
    const Cause before = std::exchange(now, cause);
    ++busy_;
    try {
        work();
        if (busy_ == 1) settle();
    } catch (const std::exception& error) {
        sent_ = checked_ = nullptr;  // checks that broke off have not been passed
        leaving_ = false;
        posted_.clear();
        showError(error);
    }
    if (busy_ == 1 && !done_) showNow(), complain();
    --busy_;
    now = before;
    if (busy_) return;
    if (done_ && !told_) fadeAway();
    if (done_ && !std::exchange(told_, true)) return ended();  // nothing of this window is touched after it
    InputFilter::get().pump();
}

void Panel::start() {
    opened_ = InputFilter::get().clock();
    event({}, [this] {
        if (state_.opened) state_.opened();
        if (leaving_ || sent_) return;
        ControlState* const first = firstFocus();
        state_.focus = nullptr;
        moveTo(first, false);
    });
    if (!done_ && isFormWithPages()) begun_ = fieldValues();
}

/** Carries out what handlers asked for, until nothing is left: first the focus, then presses, then the end. */
void Panel::settle() {
    for (int turns = 0; !done_ && turns < 1000; ++turns) {
        if (leaving_) {
            leaving_ = false;
            if (mayLeave()) done_ = true, state_.completed = completed_;
        } else if (sent_) {
            ControlState* target = std::exchange(sent_, nullptr);
            if (target == state_.focus)
                setFocus(target);
            else
                moveTo(target, false);
        } else if (!posted_.empty()) {
            ControlState& button = *posted_.front();
            posted_.pop_front();
            if (state_.computed) state_.computed();
            if (!button.enabledNow()) continue;  // no key does what its button may not
            checked_ = &button;                  // its own checks belong to the user's way there
            const qint64 before = InputFilter::get().clock();
            press(button);
            if (InputFilter::get().clock() - before > usersTime)
                turns = 0;  // one sale after the other is no endless loop
        } else {
            return;
        }
    }
}

void Panel::leave(bool completed) {
    leaving_ = true;
    completed_ = completed;
}

bool Panel::mayEnd() {
    const qv::Session::Scope scope(session_);
    return done_ || mayLeave();
}

bool Panel::mayLeave() { return arrowMayLeave() && (!state_.closing || state_.closing()); }

/** Whether the pages are parts of one form rather than separate tasks. */
bool Panel::isFormWithPages() const {
    return state_.arrowsMove &&
           std::ranges::any_of(state_.controls, [](const auto& c) { return c->part == Part::tabs && !c->accepted; });
}

/** The form's first field, for the way back out of a later page. Null: this is the page where the form begins. */
ControlState* Panel::startOfForm() const {
    const ControlState* const from = state_.focus;
    if (!from || !from->tabs || !isFormWithPages()) return nullptr;
    const auto first = std::ranges::find_if(state_.controls, [](const auto& c) { return canFocus(*c); });
    return (*first)->tabPage == from->tabPage ? nullptr : first->get();
}

/** No arrow drops what was typed without a question. */
bool Panel::arrowMayLeave() {
    const bool byArrow = now.key == key::Up || now.key == key::BackTab;
    if (!byArrow || !(state_.edited || isFormWithPages()) || !edited()) return true;
    return ask("Hay datos sin guardar.|¿Desea salir sin guardarlos?");
}

bool Panel::edited() const {
    if (std::ranges::any_of(state_.controls, [](const auto& c) { return isField(*c) && c->widget->typed(); }))
        return true;
    return state_.edited ? state_.edited() : !std::ranges::equal(fieldValues(), begun_, qv::rows::sameValue);
}

std::vector<qv::Value> Panel::fieldValues() const {
    std::vector<qv::Value> values;
    for (const auto& c : state_.controls)
        if (takesValue(*c)) values.push_back(c->variable.read());
    return values;
}

void Panel::end() {
    if (done_) return;
    done_ = true;
    state_.completed = false;
    if (!busy_ && !std::exchange(told_, true)) ended();
}

void Panel::setFocus(ControlState* control) {
    ControlState* const from = std::exchange(state_.focus, control);
    if (from && from != control) {
        from->focused = from->due = false;
        from->widget->focusChanged();
    }
    if (!control) return;
    reveal(*control);
    control->focused = true;
    control->widget->refresh();
    control->widget->focusChanged();
    tellFocus(*control->widget);
    keyboardFor(control);
}

/**
 * True when the focus is on the wished control in the end. A handler's own wish wins over the user's. With `toNext` the
 * user only goes on, and a control that the acceptance has brought into view comes first.
 */
bool Panel::moveTo(ControlState* wished, bool check, bool toNext) {
    ControlState* target = wished;
    now.aim = wished;
    if (state_.focus && check && target != state_.focus && !accept(*state_.focus, false)) {
        setFocus(state_.focus);
        return false;
    }
    if (leaving_ || done_) return false;
    if (ControlState* const next = toNext ? near(state_.focus, 1) : nullptr) target = wished = next;
    if (sent_)
        target = std::exchange(sent_, nullptr);
    else if (ControlState* missing = check && target ? missingBefore(*target) : nullptr)
        message(missing->complaint), target = missing;
    for (int hop = 0; target && hop < mostHops; ++hop) {
        if (!canFocus(*target)) target = near(target, 1);
        if (!target) break;
        const bool same = target == state_.focus;
        setFocus(target);
        if (same || !target->selected) break;
        checked_ = target;
        target->selected();
        if (leaving_ || !sent_ || sent_ == target) break;
        target = std::exchange(sent_, nullptr);
    }
    sent_ = nullptr;
    if (state_.focus != checked_) checked_ = nullptr;
    return !leaving_ && state_.focus == wished;
}

/** Finds an empty field before the target that must not be passed. Going back and cancelling are always allowed. */
ControlState* Panel::missingBefore(const ControlState& target) const {
    if (now.back || target.aside || target.role == ControlState::cancel) return nullptr;
    for (auto& c : state_.controls) {
        if (c.get() == &target) break;
        if (c->tabs && c->tabs->accepted && !onOpenPage(*c)) continue;  // another task's
        if (!c->complaint.empty() && canFocus(*c) && c->variable.empty()) return c.get();
    }
    return nullptr;
}

/** Stores what was typed in the variable and calls the handlers. False: the focus stays. */
bool Panel::accept(ControlState& field, bool all) {
    const bool typed = std::exchange(field.due, false) || field.widget->typed();
    if (typed && !field.widget->accept()) {
        const bool givenUp = now.key == key::Esc;  // the way out is never barred by a text that is no value
        if (givenUp) field.widget->revert();
        field.refused = !givenUp;
        field.widget->refresh();
        if (!givenUp) explainRefused(field);
        return givenUp;
    }
    field.refused = false;
    if (!isField(field) || (!typed && !field.touched && !all)) return true;
    field.entered = typed;
    if (field.check && !field.check()) return false;
    if (field.accepted) field.accepted();
    return true;
}

/** Tells why a number, a date or a time is none. False: nothing was said. */
bool Panel::explainRefused(ControlState& field) {
    const qv::Picture& picture = field.picture;
    if (field.part != Part::entry || !(picture.number() || picture.date() || picture.time())) return false;
    message(qv::whyRefused(field.widget->shown().toStdString(), picture, field.variable));
    return true;
}

/** Accepts every entry of all pages in order. It stops at the first refusal, and at an empty required field. */
bool Panel::acceptAll() {
    for (auto& control : state_.controls) {
        ControlState& c = *control;
        if (!isField(c) || !canFocus(c)) continue;
        const bool good = accept(c, true);
        if (leaving_ || sent_) return false;
        if (good && !(c.required && c.variable.empty())) continue;
        c.refused = true;
        setFocus(&c);
        if (good && !c.complaint.empty()) message(c.complaint);
        return false;
    }
    return true;
}

void Panel::finish(ControlState& ok) {
    now.accepting = true;
    const bool good = acceptAll();
    now.accepting = false;
    if (!good) return;
    if (ok.accepted) ok.accepted();
    if (sent_ || leaving_ || (ok.work && !ok.work()) || sent_) return;
    remember();
    leave(true);
}

/** Runs a button's checks, unless they have just run because the focus came to it. */
bool Panel::arrive(ControlState& button) {
    if (std::exchange(checked_, nullptr) == &button || !button.selected) return true;
    button.selected();
    return !sent_ && !leaving_;
}

void Panel::press(ControlState& c) {
    endSearches();
    if (c.role == ControlState::cancel) {
        if (state_.focus && state_.focus->list) state_.focus->widget->accept();  // a cell is stored when it is left
        if (c.accepted) c.accepted();
        if (!sent_) leave(false);
        return;
    }
    if (!arrive(c)) return;
    if (c.role == ControlState::ok) return finish(c);
    if (c.pressed) c.pressed();
    if (c.accepted) c.accepted();
}

/** Stores what is being typed, as a key of the window does. The field's own handlers run later. */
void Panel::acceptTyped() {
    ControlState* const focus = state_.focus;
    if (focus && isField(*focus) && focus->widget->typed()) focus->due = focus->widget->accept();
}

bool Panel::pressAllowed(ControlState* c) {
    state_.unknownCode.reset();  // who touches the window has seen what it shows
    state_.lostScan.clear();
    if (!c || c->part == Part::keypad || c->part == Part::bar || !c->visible || !c->enabled ||
        c->role == ControlState::cancel)
        return true;
    bool allowed = false;  // a check that breaks off has not been passed
    event({}, [&] {
        bool reached = true;
        if (c->tileKind != TileKind::plain)
            acceptTyped();
        else if (c->part == Part::tile || c->part == Part::tabs)
            reached = !state_.focus || accept(*state_.focus, false);
        else if (c == state_.focus && c->clicked && c->widget->accept())
            c->clicked();
        else if (canFocus(*c))
            reached = c == state_.focus || moveTo(c);
        allowed = reached && !leaving_ && !sent_;
    });
    return allowed && !done_;
}

void Panel::chosen(ControlState& c) {
    c.refused = false;
    if (c.part == Part::tabs) return openPage(c);
    c.widget->refresh();
    if (c.check && !c.check()) return;
    if (c.accepted) c.accepted();
    if (const ListState* const list = listOrderedBy(c)) list->remember();  // no heading sorts it any more
}

void Panel::openPage(ControlState& tabs) {
    if (tabs.accepted) tabs.accepted();  // a separate page sets the focus itself, and may lead to another one
    tabs.widget->refresh();
    place();
    reveal(tabs);  // a long page may have scrolled them away
    if (tabs.accepted) return;
    for (auto& c : state_.controls)
        if (c->tabs == &tabs && c->tabPage == tabs.page && canFocus(*c) && !isButton(*c)) {
            moveTo(c.get(), false);
            return;
        }
}

void Panel::pick(ControlState& c) {
    if (!c.pick || !canFocus(c)) return;
    if (c.widget->typed()) c.widget->accept();
    if (c.pick()) chosen(c);
}

void pressed(ControlState& c) {
    c.window.panel->event({}, [&c] { c.window.panel->press(c); });
}
void chosen(ControlState& c) {
    c.window.panel->event({}, [&c] { c.window.panel->chosen(c); });
}
void pick(ControlState& c) {
    c.window.panel->event({}, [&c] { c.window.panel->pick(c); });
}
void handle(ControlState& c, const Hook<void()>& work) {
    c.window.panel->event({}, [&work] { work(); });
}
void type(int key, const QString& text) { InputFilter::get().add(key, text); }

/** Opens the menu of the right mouse button: the control's own, or the one that every text has. */
void Panel::openMenu(ControlState& c) {
    event({}, [&] {
        if (c.menu) {
            if (c.menuItems.empty()) return c.menu(0);  // its items depend on the moment: it opens the menu itself
            if (const int item = menu(c.menuItems)) c.menu(item);
            return;
        }
        if (!isField(c) || !canFocus(c)) return;
        static constexpr int keys[] = {Qt::Key_X, Qt::Key_C, Qt::Key_V, Qt::Key_A};
        if (const int item = menu("Cor&tar|&Copiar|&Pegar|-|&Seleccionar todo")) {
            QKeyEvent shortcut(QEvent::KeyPress, keys[item - 1], Qt::ControlModifier);
            c.widget->key(shortcut);
        }
    });
}

ControlState* Panel::near(ControlState* from, int step) const {
    const int count = static_cast<int>(state_.controls.size());
    int at = 0;
    while (at < count && state_.controls[static_cast<std::size_t>(at)].get() != from) ++at;
    if (at == count) at = step > 0 ? -1 : count;
    for (int i = 0; i < count; ++i) {
        at = (at + step + count) % count;
        ControlState* c = state_.controls[static_cast<std::size_t>(at)].get();
        if (canFocus(*c) && onOpenPage(*c)) return c;
    }
    return nullptr;
}

/** The default answer of a box, else the first control that can be typed into, else any. */
ControlState* Panel::firstFocus() const {
    if (state_.focus && canFocus(*state_.focus)) return state_.focus;
    ControlState* const first = near(nullptr, 1);
    if (!first || !isButton(*first)) return first;
    for (auto& c : state_.controls)
        if (c->main && canFocus(*c)) return c.get();
    return first;
}

}  // namespace ui
