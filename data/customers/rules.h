#pragma once
#include <string>
#include <string_view>

#include "data/tables/procliml.h"

/**
 * What tells the windows apart in which a customer is entered. Each is a row of this; what they have in common stands once
 * in form.cpp.
 */
struct CustomerUse {
    enum Fields : std::uint8_t { all, document } fields;  // document: what one needs to sell to him
    enum Start : std::uint8_t { company, user } credit;   // the company's days, or what the user's quick customers get
    const char* tipocli;                                  // null: type and price of the user's quick customers
    enum Discounts : std::uint8_t { typed, own } discounts;  // own: the user's, hidden when he has none
    const char* codven;
    const char* codzon;  // null: the zone of the user's quick customers
};
inline constexpr CustomerUse fullCustomer{
    CustomerUse::all, CustomerUse::company, "Contribuyente", CustomerUse::typed, "", ""};
inline constexpr CustomerUse expressCustomer{
    CustomerUse::document, CustomerUse::user, nullptr, CustomerUse::own, "01", nullptr};

/** A new customer as such a window begins it; a code that the record holds is proposed, also as tax identifier. */
void beginCustomer(ProCliML& pro, const CustomerUse& use);

/** Regions that were not chosen are stored as this. */
inline constexpr const char* noRegion = " SELECCIONE";

/** "Ana María,Pérez Díaz" of the four parts; without any of them empty. */
std::string nameOfParts(const ProCliML& pro);

/** Fields that follow from others, before the row is stored. */
void settleCustomer(ProCliML& pro, bool adding);

/** Why an identifier is too long for its kind where the country limits it; empty = it is not. */
std::string idProblem(std::uint8_t kind, std::string_view id);
