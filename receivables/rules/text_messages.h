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

/** Whether the customer has a mobile phone. The reserved one, whose row holds the company's own name, gets no messages. */
bool canGetMessages(const ProCliML& customer);
/** The row ids of all customers who can get messages. */
std::vector<std::int64_t> customersWithPhone();

/** This text for one customer, whose name and phone are read again. Nothing, if he is gone or has no phone any more. */
std::optional<TextMessage> freeMessage(std::int64_t customer, const std::string& text);
/** A message that tells a customer the balance of his document. Nothing, if the document was paid meanwhile. */
std::optional<TextMessage> balanceMessage(const AgedBalance& row, qv::Date today);

}  // namespace shop::receivables
