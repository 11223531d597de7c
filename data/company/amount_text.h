#pragma once
#include <string>

#include "runtime/values/picture.h"

namespace shop {

/**
 * An amount within a text, aligned right in the picture's places. One that needs more places takes them, so that a text
 * that is stored or shown to a customer never says "####".
 */
std::string amountText(const qv::Number& amount, const qv::Picture& picture);

}  // namespace shop
