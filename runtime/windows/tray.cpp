/*
 * Puts the program behind an icon beside the clock and brings it back, and lets a second copy call
 * the first one forward. Minimising the window, or leaving it where that is asked for, leads to
 * hide(); a double click on the icon leads to show(). A second copy writes a file named after the
 * running process into the cache folder, where the first one watches for it, removes it and comes
 * forward.
 */
#include "runtime/windows/tray.h"

#include <QApplication>
#include <QFile>
#include <QFileSystemWatcher>
#include <QSystemTrayIcon>
#include <QTimer>

#include "runtime/host/desktop.h"
#include "runtime/host/files.h"
#include "runtime/host/folders.h"
#include "runtime/host/programs.h"
#include "runtime/windows/controls/common.h"
#include "runtime/windows/screen.h"

namespace ui {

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
            // Other reasons, such as a single left click, arrive as false, false. The handler runs
            // before a double click shows the window.
            if (icon_->clicked) icon_->clicked(right, twice);
            if (twice) show();
        });
    QObject::connect(qApp, &QGuiApplication::applicationStateChanged, icon_, [this](Qt::ApplicationState state) {
        if (icon_->hidesWhenLeft && state == Qt::ApplicationInactive) hide();
    });
}

TrayIcon::~TrayIcon() {
    // Before the icon goes, or a hidden window would have no way back. Deleting icon_ then ends
    // the connections and the event filter.
    show();
    delete icon_;
}

void TrayIcon::change(Label icon, Label tip) {
    icon_->icon.setIcon(QIcon(look::icon(words(icon), look::accent, 64)));
    icon_->icon.setToolTip(words(tip));
}

TrayIcon& TrayIcon::clicked(Hook<void(bool, bool)> handler) {
    icon_->clicked = std::move(handler);
    return *this;
}
TrayIcon& TrayIcon::hidesWhenLeft(bool yes) {
    icon_->hidesWhenLeft = yes;
    return *this;
}
bool TrayIcon::hidden() const { return icon_->hidden; }

bool TrayIcon::hide() {
    if (!QSystemTrayIcon::isSystemTrayAvailable()) return false;
    icon_->icon.show();
    Screen::get().hide();
    return icon_->hidden = true;
}

void TrayIcon::show() {
    icon_->icon.hide();
    // Only a window that hide() took away is shown again; an open one is just brought forward.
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
    // Before the file is made, since the other copy may answer as soon as it appears.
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
        // The signal comes for any change in the folder, this removal included. Unless a file
        // names this process, there is nothing to remove and the change is ignored.
        if (!QFile::remove(callFor(QCoreApplication::applicationPid()))) return;
        show();
        bringForward();
    });
}

/** The system ends the session: every open window may object, the one in use first. */
bool Screen::mayEnd() {
    // A copy, so that the walk holds even if panels_ changes while a window is asked. The first
    // refusal ends it.
    const std::vector<Panel*> open = panels_;
    return std::all_of(open.rbegin(), open.rend(), [](Panel* panel) { return panel->mayEnd(); });
}

}  // namespace ui
