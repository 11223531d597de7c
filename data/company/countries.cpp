#include "data/company/countries.h"

#include <algorithm>

namespace {

constexpr Country all[] = {
    {"58", "Venezuela", "Bolívares", "Bs. F.", "I.V.A.", "12.00", "R.I.F.", "N.I.T.", "Bolivares", "Venezuela.JPG"},
    {"57", "Colombia", "Peso ($)", "Peso ($)", "I.V.A.", "16.00", "R.U.T.", "N.I.T.", "Pesos ($)", "Colombia.JPG"},
    {"507",
     "Panamá",
     "Balboa",
     "Balboa",
     "ITBMS",
     "7.00",
     "R.U.C.",
     "N.I.T.",
     "Balboa",
     "Panama.JPG",
     {"Provincia:", "Distrito:", "Corregimiento:"}},
    {"52", "México", "Peso ($)", "Peso ($)", "I.V.A.", "16.00", "R.I.F.", "CURP", "Pesos ($)", "Mexico.JPG"},
    {"51", "Perú", "Sol", "Sol", "I.G.V.", "18.00", "R.U.C.", "N.I.T.", "Sol", "Peru.JPG"},
    {"504", "Honduras", "Lempira", "Lempira", "I.S.V.", "15.00", "R.T.N.", "N.I.T.", "Lempira", "Honduras.JPG"},
    {"503", "El Salvador", "US Dolar", "US Dolar", "I.V.A.", "13.00", "N.I.T.", "N.I.T.", "US Dolar", "Salvador.JPG"},
    {"809", "República Dominicana", "PESO", "PESO", "ITBIS", "18.00", "R.N.C.", "R.N.C.", "PESO", "RepDominicana.JPG"},
    {"505", "Nicaragua", "CORDOBA", "CORDOBA", "I.V.A.", "15.00", "R.U.C.", "R.U.C.", "CORDOBA", "Nicaragua.JPG"},
    {"54", "Argentina", "", "", "I.V.A.", "12.00", "", "", "", "Argentina.JPG"},
    {"56", "Chile", "", "", "I.V.A.", "12.00", "", "", "", "Chile.JPG"},
    {"593", "Ecuador", "", "", "I.V.A.", "12.00", "", "", "", "Ecuador.JPG"},
    {"502", "Guatemala", "", "", "I.V.A.", "12.00", "", "", "", "Guatemala.JPG"},
    {"595", "Paraguay", "", "", "I.V.A.", "12.00", "", "", "", "Paraguay.JPG"},
    {"598", "Uruguay", "", "", "I.V.A.", "12.00", "", "", "", "Uruguay.JPG"},
    {"787", "Puerto Rico", "", "", "I.V.A.", "12.00", "", "", "", "PtoRico.JPG"},
    {"297", "Aruba", "", "", "I.V.A.", "12.00", "", "", "", "Aruba.JPG"},
    {"599", "Curazao", "", "", "I.V.A.", "12.00", "", "", "", "Curacao.JPG"},
    {"506", "Costa Rica", "", "", "I.V.A.", "12.00", "", "", "", "Costarica.JPG"},
    {"34", "España", "", "", "I.V.A.", "12.00", "", "", "", "Espania.JPG"},
    {"*", "Otro país", "", "", "I.V.A.", "12.00", "", "", "", ""},
};

}  // namespace

std::span<const Country> countries() { return all; }

const Country& countryOf(std::string_view code) {
    const auto found = std::find_if(std::begin(all), std::end(all), [&](const Country& c) { return c.code == code; });
    return found == std::end(all) ? *std::prev(std::end(all)) : *found;
}
