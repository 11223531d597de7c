#pragma once

namespace shop::notifications {

/** Whether the service has given this program a token. The token "0" only says that one was asked for. */
bool hasSession();
/** Forgets the token: nothing more is sent until a session is opened again. */
void endSession();

}  // namespace shop::notifications
