#pragma once
#include "data/documents/open_document.h"

namespace shop {

/** Discards a document before its window closes. False: it was saved after all, and must be finished. */
bool discardOnLeaving(OpenDocument& document);
/**
 * Asks before the serials that were given to a line, or to the components of its kit, are lost with its form: they can be
 * hundreds of scans. `before` is the line as the form got it.
 */
bool mayDropSerials(const Line& before, const Line& now);

}  // namespace shop
