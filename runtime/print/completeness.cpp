/*
 * Looks for one object that prints: whatever is not a text counts, and a text counts unless it is
 * empty.
 */
#include "runtime/print/completeness.h"

#include <algorithm>

namespace print {

bool printsNothing(const Format& format) {
    const auto prints = [](const Object& object) { return object.kind != "text" || !object.text.empty(); };
    return std::ranges::none_of(format.bands,
                                [&](const Band& band) { return std::ranges::any_of(band.objects, prints); });
}

}  // namespace print
