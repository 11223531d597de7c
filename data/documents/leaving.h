#pragma once
#include <functional>
#include <string>

#include "data/documents/open_document.h"

namespace shop {

/** Discards a document before its window closes. False: it was saved after all, and must be finished. */
bool discardOnLeaving(OpenDocument& document);
/**
 * Runs what follows a save, up to the next document. If it fails, the user learns first that his document is stored, or he
 * would enter it again. Where the number is not at hand, it is left empty.
 */
void afterSaving(const std::string& number, const std::function<void()>& step);
/** Tells the same of a failure that its step has caught itself. */
void tellStored(const std::string& number, const std::exception& error);
/**
 * Asks before the serials that were given to a line, or to the components of its kit, are lost with its form: they can be
 * hundreds of scans. `before` is the line as the form got it.
 */
bool mayDropSerials(const Line& before, const Line& now);

}  // namespace shop
