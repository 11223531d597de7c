#include "runtime/windows/extras.h"

#include <QApplication>
#include <QDir>
#include <QFile>
#include <QFileSystemWatcher>
#include <QGraphicsOpacityEffect>
#include <QSystemTrayIcon>
#include <QThread>
#include <QTimer>

#include "runtime/host/desktop.h"
#include "runtime/host/files.h"
#include "runtime/host/folders.h"
#include "runtime/host/programs.h"
#include "runtime/windows/controls/common.h"
#include "runtime/windows/lists/widget.h"
#include "runtime/windows/screen.h"

namespace ui {

int pageOf(const Window& window) {
    for (const auto& control : window.state().controls)
        if (control->part == Part::tabs) return control->page;
    return 1;
}

void closesWhenLeft(Window& window) { window.state().closesWhenLeft = true; }

// Lists

void setHeading(List& list, int column, Label heading) {
    list.state().list->columns.at(static_cast<std::size_t>(column)).heading = heading;
    if (list.state().widget) list.state().widget->update();
}

void keepWidth(List& list, int characters) { list.state().list->columns.back().least = characters; }
void cellKeys(List& list, CellKeys keys) { list.state().list->keys = keys; }
void enterGoesAcross(List& list) { list.state().list->keys.enter = CellKey::typesOn; }
void cellRefusal(List& list, Hook<std::string()> why) { list.state().list->refusal = std::move(why); }

void typeIntoRow(List& list) {
    list.state().window.window.focus(list);
    static_cast<ListWidget*>(list.state().widget)->typeInto({});
}

void clickMarks(List& list) { list.state().list->clickMarks = true; }

Control& payingKeypad(Window& window) {
    Control& keypad = window.keypad();
    keypad.state().page = 2;  // its second set of keys
    return keypad;
}

Control& refuseUnknown(Control& code, Label complaint) { return code.state().unknown = complaint, code; }

void beep() { QApplication::beep(); }

void dock(Window& window) { window.state().docked = true; }

void onClick(Control& field, Hook<void()> handler) { field.state().clicked = std::move(handler); }

void onScan(Control& field, Hook<bool(const std::string&, bool)> handler) {
    field.state().scanned = std::move(handler);
}
void keepScans(Window& window, bool yes) { window.state().keepsScans = yes; }
void takeScans(Window& window, Hook<bool(const std::string&)> which) { window.state().takesScan = std::move(which); }

std::string typedIn(Control& field) { return field.state().widget ? field.state().widget->shown().toStdString() : ""; }

// Opacity

void setOpacity(Window& window, double percent) {
    WindowState& state = window.state();
    state.opacity = std::clamp(percent, 0.0, 100.0);
    if (state.panel) state.panel->applyOpacity();
}

double opacityOf(const Window& window) { return window.state().opacity; }

void fadeIn(Window& window, int steps, double to) {
    if (steps <= 0) return setOpacity(window, to);
    const double step = (to - window.state().opacity) / steps;
    window.timer(10, [&window, step, to] {
        if (window.state().opacity < to && step > 0) setOpacity(window, std::min(to, window.state().opacity + step));
    });
}

void fadeOut(Window& window, int steps, double to) {
    window.state().fadeSteps = std::max(0, steps);
    window.state().fadeTo = to;
}

void Panel::applyOpacity() {
    if (state_.opacity >= 100) return setGraphicsEffect(nullptr);
    auto* effect = qobject_cast<QGraphicsOpacityEffect*>(graphicsEffect());
    if (!effect) setGraphicsEffect(effect = new QGraphicsOpacityEffect(this));
    effect->setOpacity(state_.opacity / 100);
}

/** The window is through: nobody waits for it, so that its last moment may take a little. */
void Panel::fadeAway() {
    const double step = state_.fadeSteps ? (state_.opacity - state_.fadeTo) / state_.fadeSteps : 0;
    for (int i = 0; i < state_.fadeSteps && step > 0; ++i) {
        setOpacity(state_.window, state_.opacity - step);
        repaint();
        QThread::msleep(10);
    }
}

// Beside the clock

struct TrayIcon::Icon : QObject {
    QSystemTrayIcon icon;
    Hook<void(bool, bool)> clicked;
    bool hidesWhenLeft = false, hidden = false;
    Hook<void()> minimised;

    bool eventFilter(QObject*, QEvent* event) override {
        if (event->type() == QEvent::WindowStateChange && Screen::get().isMinimized())
            QTimer::singleShot(0, this, [this] { minimised(); });  // when the desktop is through with it
        return false;
    }
};

TrayIcon::TrayIcon(Label icon, Label tip) : icon_(new Icon) {
    change(icon, tip);
    icon_->minimised = [this] { hide(); };
    Screen::get().installEventFilter(icon_);
    QObject::connect(
        &icon_->icon, &QSystemTrayIcon::activated, icon_, [this](QSystemTrayIcon::ActivationReason reason) {
            const bool right = reason == QSystemTrayIcon::Context, twice = reason == QSystemTrayIcon::DoubleClick;
            if (icon_->clicked) icon_->clicked(right, twice);
            if (twice) show();
        });
    QObject::connect(qApp, &QGuiApplication::applicationStateChanged, icon_, [this](Qt::ApplicationState state) {
        if (icon_->hidesWhenLeft && state == Qt::ApplicationInactive) hide();
    });
}

TrayIcon::~TrayIcon() {
    show();
    delete icon_;
}

void TrayIcon::change(Label icon, Label tip) {
    icon_->icon.setIcon(QIcon(look::icon(words(icon), look::accent, 64)));
    icon_->icon.setToolTip(words(tip));
}

TrayIcon& TrayIcon::clicked(Hook<void(bool, bool)> handler) { return icon_->clicked = std::move(handler), *this; }
TrayIcon& TrayIcon::hidesWhenLeft(bool yes) { return icon_->hidesWhenLeft = yes, *this; }
bool TrayIcon::hidden() const { return icon_->hidden; }

bool TrayIcon::hide() {
    if (!QSystemTrayIcon::isSystemTrayAvailable()) return false;
    icon_->icon.show();
    Screen::get().hide();
    return icon_->hidden = true;
}

void TrayIcon::show() {
    icon_->icon.hide();
    if (std::exchange(icon_->hidden, false)) Screen::get().show();
    Screen::get().bringForward();
}

// Another copy of the program

namespace {

/** A file of this name asks the program with this number to show itself. */
QString callFor(qint64 process) {
    return words(host::fromPath(host::cacheFolder() / ("mostrar-" + std::to_string(process))));
}

}  // namespace

bool showRunningCopy() {
    const int other = host::running();
    if (!other) return false;
    host::letComeForward(other);
    QFile call(callFor(other));
    return call.open(QIODevice::WriteOnly);
}

void Screen::bringForward() {
    setWindowState(windowState() & ~Qt::WindowMinimized);
    raise();
    activateWindow();
}

void Screen::listenForCalls() {
    auto* watcher = new QFileSystemWatcher({words(host::fromPath(host::cacheFolder()))}, this);
    connect(watcher, &QFileSystemWatcher::directoryChanged, this, [this] {
        if (!QFile::remove(callFor(QCoreApplication::applicationPid()))) return;
        show();
        bringForward();
    });
}

/** The system ends the session: every open window may object, the one in use first. */
bool Screen::mayEnd() {
    const std::vector<Panel*> open = panels_;
    return std::all_of(open.rbegin(), open.rend(), [](Panel* panel) { return panel->mayEnd(); });
}

}  // namespace ui
