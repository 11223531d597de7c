#include "runtime/windows/screen.h"

#include <algorithm>
#include <clocale>
#include <QApplication>
#include <QCloseEvent>
#include <QPainter>
#include <QThread>

#include "runtime/windows/input_filter.h"
#include "runtime/windows/look.h"

namespace ui {
namespace {

QApplication& application() {
    static int count = 1;
    static char name[] = "quorvis", *names[] = {name, nullptr};
    return qApp ? *static_cast<QApplication*>(qApp) : *new QApplication(count, names);
}

}  // namespace

Screen& Screen::get() {
    static Screen* screen = [] {
        application();
        std::setlocale(LC_NUMERIC, "C");  // Qt took the user's; C libraries would write "1,5" into their files
        look::start();
        return new Screen;  // the application deletes no widgets, and nothing may outlive it: it stays
    }();
    return *screen;
}

bool Screen::here() { return !qApp || QThread::currentThread() == qApp->thread(); }

Screen::Screen() {
    setWindowTitle("Quorvis");
    setWindowIcon(QIcon(look::icon("store", look::accent, 64)));
    setAttribute(Qt::WA_InputMethodEnabled);
    setMinimumSize(800, 560);
    resize(1366, 768);
    winId();  // the filter must know the native window from the first key on
}

/** On a low screen the keyboard leaves so little room that the windows may cover the top bar. */
QRect Screen::desk() const {
    constexpr int low = 700;
    const bool coversBar = keyboardHeight() && height() < low;
    return rect().adjusted(0, coversBar ? 0 : look::topBarHeight, 0, -keyboardHeight());
}

QRect Screen::deskBeside() const {
    const Panel* below = modal();
    return desk().adjusted(0, below && below->state().home ? look::menuBarHeight : 0, 0, 0);
}

void Screen::add(Panel& panel) {
    constexpr int nextWindow = 300;  // milliseconds: who answers a report's window goes on in the one that follows
    if (panel.state().home) {        // when it opens anew, the windows of reports stay before it
        setWindowTitle(QString::fromStdString(panel.state().title));
        panels_.insert(panels_.begin(), keyboard_ = &panel);
        return panel.lower();
    }
    Panel* const used = keyboard_;
    const bool question = used && !used->beside() && (isMessage(*used) || used->state().popup);
    if (panel.beside() && question) {  // a report does not cover what the user must answer
        panels_.insert(std::find(panels_.begin(), panels_.end(), used), &panel);
        return panel.stackUnder(used);
    }
    panels_.push_back(&panel);
    panel.raise();
    const bool goesOn = answered_ == &panel.session() && !sinceAnswer_.hasExpired(nextWindow);
    // Who has pressed nothing since waits for what a report tells him. At a till the next sale goes before.
    const bool awaited = isMessage(panel) && InputFilter::get().pressed() == pressedThen_;
    const bool sells = used && (used->state().fingers || (used->state().isProduct && !used->state().addsLine));
    if (!panel.beside() || !used || used->state().home || goesOn || (awaited && !sells)) keyboard_ = &panel;
    update();
}

void Screen::remove(Panel& panel) {
    std::erase(panels_, &panel);
    if (keyboard_ != &panel) return update();
    answered_ = &panel.session(), sinceAnswer_.start();
    userWaits();
    keyboard_ = modal();
    if (!panels_.empty() && (!keyboard_ || keyboard_->state().home)) keyboard_ = panels_.back();
    if (keyboard_) keyboard_->activated();
    update();
}

void Screen::userWaits() { pressedThen_ = InputFilter::get().pressed(); }

Panel* Screen::modal() const {
    const auto found = std::find_if(panels_.rbegin(), panels_.rend(), [](Panel* p) { return !p->beside(); });
    return found == panels_.rend() ? nullptr : *found;
}

void Screen::give(Panel& panel) {
    if (keyboard_ == &panel) return;
    if (keyboard_) InputFilter::get().leave(*keyboard_);
    keyboard_ = &panel;
    if (panel.beside()) {
        std::ranges::stable_partition(panels_, [&](Panel* other) { return other != &panel; });
        panel.raise();
    }
    panel.activated();
    update();
}

void Screen::followAll() {
    for (Panel* panel : panels_)
        if (panel->busy()) panel->showNow();
}

void Screen::endAll() {
    ending_ = true;
    for (const auto panels = panels_; Panel * panel : panels) panel->end();
}

void Screen::bar(std::string company, std::vector<Fact> facts) {
    if (company == company_ && facts == facts_) return;
    company_ = std::move(company);
    facts_ = std::move(facts);
    showBar();
}

std::vector<Fact> Screen::facts() const {
    std::vector<Fact> all = facts_;
    if (const int scans = InputFilter::get().waitingScans())
        all.insert(all.begin(),
                   {scans == 1 ? "1 producto leído espera" : std::to_string(scans) + " productos leídos esperan",
                    Tone::warning});
    return all;
}

void Screen::showBar() { update(0, 0, width(), look::topBarHeight); }

void Screen::paintEvent(QPaintEvent*) {
    QPainter p(this);
    p.fillRect(desk(), look::desktop);
    look::desktopBar(p, QRect(0, 0, width(), look::topBarHeight), QString::fromStdString(company_), facts());
}

void Screen::resizeEvent(QResizeEvent*) {
    placeKeyboard(rect());
    placeAll();
}

void Screen::placeAll() {
    for (Panel* panel : panels_) panel->place(), panel->update();
    update();
}

/** The close button of the native window means the window in use, which may ask first. */
void Screen::closeEvent(QCloseEvent* event) {
    event->ignore();
    if (Panel* panel = keyboard_; panel && !panel->busy()) panel->event({}, [panel] { panel->leave(false); });
}

void onScreen(std::function<void()> work) {
    if (Screen::here()) return work();
    QMetaObject::invokeMethod(&InputFilter::get(), std::move(work), Qt::QueuedConnection);
}

}  // namespace ui
