#pragma once
#include <map>
#include <string>

#include "runtime/store/records.h"

namespace shop::sales {

/** The row with this code, or an empty one. Each code is asked for once. */
template <class Row, class Code>
const Row& readOnce(std::map<std::string, Row>& known, Code Row::* key, const std::string& code) {
    const auto [place, isNew] = known.try_emplace(code);
    if (isNew) {
        place->second.*key = code;
        qv::getOrClear(place->second);
    }
    return place->second;
}

}  // namespace shop::sales
