#pragma once
#include <string>
#include <string_view>

#include "data/customers/uses.h"
#include "data/tables/procliml.h"
#include "runtime/verdict.h"

namespace shop {

/** A new customer as such a window begins it; a code that the record holds is proposed, also as tax identifier. */
void beginCustomer(ProCliML& pro, const CustomerUse& use);

/** "Ana María,Pérez Díaz" of the four parts; without any of them empty. */
std::string nameOfParts(const ProCliML& pro);

/** Fields that follow from others, before the row is stored. */
void settleCustomer(ProCliML& pro, bool adding);

/** Refuses an identifier that is too long for its kind, where the country limits it. */
qv::Verdict checkIdLength(std::uint8_t kind, std::string_view id);

}  // namespace shop
