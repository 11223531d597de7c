/*
 * Keeps a window's opacity in its state, so it can be set before there is a panel, and lets an
 * open panel show it through a graphics effect.
 */
#include "runtime/windows/opacity.h"

#include <algorithm>
#include <QGraphicsOpacityEffect>
#include <QThread>

#include "runtime/windows/panel.h"

namespace ui {

void setOpacity(Window& window, double percent) {
    WindowState& state = window.state();
    state.opacity = std::clamp(percent, 0.0, 100.0);
    if (state.panel) state.panel->applyOpacity();
}

double opacityOf(const Window& window) { return window.state().opacity; }

void fadeIn(Window& window, int steps, double to) {
    if (steps <= 0) return setOpacity(window, to);
    // From 0 to 100 in 20 steps adds 5 every 10 milliseconds. Once the goal is reached the timer
    // keeps ticking without effect.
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
    // Removing the effect also deletes it, and spares a solid window the detour through it.
    if (state_.opacity >= 100) return setGraphicsEffect(nullptr);
    auto* effect = qobject_cast<QGraphicsOpacityEffect*>(graphicsEffect());
    if (!effect) setGraphicsEffect(effect = new QGraphicsOpacityEffect(this));
    effect->setOpacity(state_.opacity / 100);
}

/** Fades the window out. It is finished and nobody waits for it, so this may take a moment. */
void Panel::fadeAway() {
    const double step = state_.fadeSteps ? (state_.opacity - state_.fadeTo) / state_.fadeSteps : 0;
    for (int i = 0; i < state_.fadeSteps && step > 0; ++i) {
        setOpacity(state_.window, state_.opacity - step);
        // The loop holds up the event loop, so each step has to be painted at once.
        repaint();
        QThread::msleep(10);
    }
}

}  // namespace ui
