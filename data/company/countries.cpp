/*
 * Holds a constant table of countries with the names of currency, taxes and tax numbers that a new
 * company starts with, and looks up an entry by its code. countries hands out the whole table in
 * its own order, countryOf a single entry. Both refer to the static data itself, so the results
 * stay valid as long as the program runs.
 */
#include "data/company/countries.h"

#include <algorithm>

namespace shop {

namespace {

// The entry "*" must stay last, since countryOf falls back on the last one. Codes must differ, as
// the search stops at the first match. An entry that ends with its flag keeps the level names
// Estado, Ciudad and Municipio; 507 replaces them.
constexpr Country all[] = {
    {"58", "Venezuela", "Bolívares", "Bs. F.", "I.V.A.", "12.00", "R.I.F.", "N.I.T.", "Bolivares", "flag-ve"},
    {"57", "Colombia", "Peso ($)", "Peso ($)", "I.V.A.", "16.00", "R.U.T.", "N.I.T.", "Pesos ($)", "flag-co"},
    {"507",
     "Panamá",
     "Balboa",
     "Balboa",
     "ITBMS",
     "7.00",
     "R.U.C.",
     "N.I.T.",
     "Balboa",
     "flag-pa",
     {"Provincia:", "Distrito:", "Corregimiento:"}},
    {"52", "México", "Peso ($)", "Peso ($)", "I.V.A.", "16.00", "R.I.F.", "CURP", "Pesos ($)", "flag-mx"},
    {"51", "Perú", "Sol", "Sol", "I.G.V.", "18.00", "R.U.C.", "N.I.T.", "Sol", "flag-pe"},
    {"504", "Honduras", "Lempira", "Lempira", "I.S.V.", "15.00", "R.T.N.", "N.I.T.", "Lempira", "flag-hn"},
    {"503", "El Salvador", "US Dolar", "US Dolar", "I.V.A.", "13.00", "N.I.T.", "N.I.T.", "US Dolar", "flag-sv"},
    {"809", "República Dominicana", "PESO", "PESO", "ITBIS", "18.00", "R.N.C.", "R.N.C.", "PESO", "flag-do"},
    {"505", "Nicaragua", "CORDOBA", "CORDOBA", "I.V.A.", "15.00", "R.U.C.", "R.U.C.", "CORDOBA", "flag-ni"},
    {"54", "Argentina", "", "", "I.V.A.", "12.00", "", "", "", "flag-ar"},
    {"56", "Chile", "", "", "I.V.A.", "12.00", "", "", "", "flag-cl"},
    {"593", "Ecuador", "", "", "I.V.A.", "12.00", "", "", "", "flag-ec"},
    {"502", "Guatemala", "", "", "I.V.A.", "12.00", "", "", "", "flag-gt"},
    {"595", "Paraguay", "", "", "I.V.A.", "12.00", "", "", "", "flag-py"},
    {"598", "Uruguay", "", "", "I.V.A.", "12.00", "", "", "", "flag-uy"},
    {"787", "Puerto Rico", "", "", "I.V.A.", "12.00", "", "", "", "flag-pr"},
    {"297", "Aruba", "", "", "I.V.A.", "12.00", "", "", "", "flag-aw"},
    {"599", "Curazao", "", "", "I.V.A.", "12.00", "", "", "", "flag-cw"},
    {"506", "Costa Rica", "", "", "I.V.A.", "12.00", "", "", "", "flag-cr"},
    {"34", "España", "", "", "I.V.A.", "12.00", "", "", "", "flag-es"},
    {"*", "Otro país", "", "", "I.V.A.", "12.00", "", "", "", ""},
};

}  // namespace

std::span<const Country> countries() { return all; }

const Country& countryOf(std::string_view code) {
    // The code is compared as text and in full: "58" finds Venezuela, while "058" matches nothing
    // and gets the entry for other countries.
    const auto found = std::find_if(std::begin(all), std::end(all), [&](const Country& c) { return c.code == code; });
    return found == std::end(all) ? *std::prev(std::end(all)) : *found;
}

}  // namespace shop
