#pragma once
#include <chrono>
#include <future>

#include "runtime/windows/window.h"

namespace shop {

/** Calls a service on a worker thread, while a wait window keeps the program responsive. */
template <class Ask>
auto whileWaiting(ui::Wait& wait, int done, int all, Ask ask) {
    auto answer = std::async(std::launch::async, std::move(ask));
    while (answer.wait_for(std::chrono::milliseconds(50)) != std::future_status::ready) wait.progress(done, all);
    return answer.get();
}

template <class Ask>
auto whileWaiting(ui::Label detail, Ask ask) {
    ui::Wait wait("Un momento por favor procesando información...", detail);
    return whileWaiting(wait, 0, 0, std::move(ask));
}

}  // namespace shop
