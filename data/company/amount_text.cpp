/*
 * Shows an amount padded to its picture's width, or unpadded when it is longer.
 */
#include "data/company/amount_text.h"

namespace shop {

std::string amountText(const qv::Number& amount, const qv::Picture& picture) {
    std::string text = picture.show(amount);
    return text.size() > static_cast<std::size_t>(picture.width()) ? text : picture.padded(amount);
}

}  // namespace shop
