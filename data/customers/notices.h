#pragma once
#include <utility>
#include <vector>

#include "data/notify/notify.h"

struct ProCliML;

namespace shop {

/** What subscribers are told of a new customer, or of one that was changed. Sent after he is stored. */
std::vector<std::pair<Event, EventValues>> customerNotices(const ProCliML& pro, const ProCliML* before);

}  // namespace shop
