#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "data/tables/procliml.h"
#include "receivables/rules/aging.h"

namespace shop::receivables {

struct TextMessage {
    std::string text, name, prefix, number;
};

/** He has a mobile prefix and number, and is a real customer. */
bool canGetMessages(const ProCliML& customer);
/** The identities of the rows of all who can. */
std::vector<std::int64_t> customersWithPhone();

/** The message for a customer as he is stored now. There is none when he is gone or has no phone any more. */
std::optional<TextMessage> freeMessage(std::int64_t customer, const std::string& text);
/** The same about a document's present balance. There is none either when it was paid meanwhile. */
std::optional<TextMessage> balanceMessage(const AgedBalance& row, qv::Date today);

}  // namespace shop::receivables
