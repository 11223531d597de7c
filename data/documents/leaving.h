#pragma once
#include "data/documents/open_document.h"

namespace shop {

/** Discards a document before its window closes. False: it was saved after all, and must be finished. */
bool discardOnLeaving(OpenDocument& document);

}  // namespace shop
