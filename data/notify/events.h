#pragma once
#include "data/notify/notify.h"

namespace shop {

/** What an event is called at the service, and what its readers see. Values stand in braces. */
struct EventText {
    Event event;
    int number;
    const char *title, *text;
    const char* module = "";  // of those that users get above their own maximum
};
const EventText& textOf(Event event);
std::string filled(const std::string& text, const EventValues& values);

}  // namespace shop
