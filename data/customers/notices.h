#pragma once
#include <utility>
#include <vector>

#include "data/notify/notify.h"

struct ProCliML;

namespace shop {

/** The notifications about a new or changed customer. They are sent after he is stored. */
std::vector<std::pair<Event, EventValues>> customerNotices(const ProCliML& pro, const ProCliML* before);

}  // namespace shop
