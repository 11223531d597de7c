/*
 * Keeps the token of the notification session in dct, where it also outlasts a queue that has
 * none.
 */
#include "data/notify/session.h"

#include "data/company/session.h"
#include "data/notify/notify.h"
#include "data/notify/service.h"

namespace shop::notifications {

bool hasSession() {
    // An empty answer leaves the known token as it is.
    if (const std::string token = NotifyQueue::get().token(); !token.empty()) dct->tokenveltovigral = token;
    return !dct->tokenveltovigral.empty() && dct->tokenveltovigral != "0";
}

void endSession() {
    closeNotifications();
    dct->tokenveltovigral.clear();
}

}  // namespace shop::notifications
