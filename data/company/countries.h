#pragma once
#include <span>
#include <string_view>

namespace shop {

/** What a new company record and the first currency take from the country of the station. */
struct Country {
    const char* code;  // as the station's key "pais" tells it: an international dialling code; "*" = any other
    const char* name;
    const char *currency, *currencyName;  // empty: the country has no conventions of its own
    const char *tax, *taxRate;
    const char *taxId, *taxId2;
    const char* factorCode;  // the currency in the table of factors
    const char* flag;        // its icon
    const char* levels[3] = {"Estado:", "Ciudad:", "Municipio:"};
};
std::span<const Country> countries();
const Country& countryOf(std::string_view code);

}  // namespace shop
