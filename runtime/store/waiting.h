#pragma once
#include <functional>
#include <string>

namespace qv {

/**
 * Makes a call to a server, and returns when it has ended. The windows have it made on another thread, so that they can
 * tell the user what he is waiting for. Until it has ended nothing else may use that connection.
 */
using ServerCall = void (*)(const std::function<void()>& call, const std::string& server);
void makeServerCallsBy(ServerCall way);  // null: on the thread that asks

}  // namespace qv
