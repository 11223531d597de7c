#pragma once
#include <string>

#include "runtime/print/pages.h"

namespace print {

/**
 * Adds a bar code or a QR code within the box, its modules whole dots of a printer with 203 dots to the inch, so that
 * readers take it. `type` as in code128, code39, ean13, ean8, upca, itf, qr, datamatrix, pdf417; what a kind cannot say
 * becomes a code128. False: nothing can be printed.
 */
bool addCode(std::string_view type, const std::string& text, Item item, Page& page);

}  // namespace print
