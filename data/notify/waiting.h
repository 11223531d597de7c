#pragma once
#include <chrono>
#include <future>

#include "runtime/windows/window.h"

namespace shop {

/** The answer of a service, asked on another thread while a notice keeps the program's window alive. */
template <class Ask>
auto whileWaiting(ui::Label detail, Ask ask) {
    auto answer = std::async(std::launch::async, std::move(ask));
    ui::Wait wait("Un momento por favor procesando información...", detail);
    while (answer.wait_for(std::chrono::milliseconds(50)) != std::future_status::ready) wait.progress(0, 0);
    return answer.get();
}

}  // namespace shop
