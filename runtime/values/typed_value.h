#pragma once
#include <string>
#include <string_view>

#include "runtime/values/picture.h"

/** What a user types into a field. It is read more strictly than a text that a formula or a file brings. */
namespace qv {

/**
 * False: the text is no value of this picture, or the place cannot hold it. Decimals are never rounded away, not even
 * zeros: who types "18.500" into a field of two decimals means eighteen thousand five hundred.
 */
[[nodiscard]] bool readTyped(std::string_view typed, const Picture& picture, const Variable& place, Value& value);

/** Tells the user why this number, date or time was refused, and how to write one. */
std::string whyRefused(std::string_view typed, const Picture& picture, const Variable& place);

}  // namespace qv
