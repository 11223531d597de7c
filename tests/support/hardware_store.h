#pragma once
#include <string>
#include <tuple>
#include <utility>

#include "data/documents/kinds.h"
#include "data/tables/propro.h"
#include "tests/support/shop.h"

namespace tests {

/**
 * What a hardware store sells, and who buys there. Nothing is in stock yet. There are goods at 16, 8 and 31 % and without
 * VAT; TV has serials, and KIT holds two of CABLE and one of PINTURA. The seller is V1.
 */
inline void addHardwareStore() {
    for (const auto& [code, price, vat] : {std::tuple("CABLE", "3.33", 16),
                                           {"PINTURA", "19.99", 8},
                                           {"LICOR", "250.45", 31},
                                           {"SEMILLA", "7.77", 0},
                                           {"TV", "100", 16},
                                           {"KIT", "30", 16}}) {
        InventML inv = Shop::product(code, qv::Number::of(price), 0, vat);
        inv.precio2 = inv.precio3 = inv.precio1;
        inv.exento = !vat;
        inv.usaserial = inv.codpro == "TV";
        inv.procompuesto = inv.codpro == "KIT";
        qv::insert(inv);
    }
    for (const auto& [part, pieces] : {std::pair("CABLE", 2), {"PINTURA", 1}}) {
        ProPro rpp;
        rpp.codpro = "KIT", rpp.codpropro = part, rpp.cantidad = pieces;
        qv::insert(rpp);
    }
    for (const auto& [code, kind] :
         {std::pair("ANA", "Consumidor Final"), {"OBRAS", "Contribuyente"}, {"EMBAJADA", "Exento"}}) {
        ProCliML pro;
        pro.prime();
        pro.tipreg = shop::docSide::customer;
        pro.codigo = pro.nombre = code;
        pro.tipocli = kind;
        pro.codven = "V1", pro.precio = 1;
        pro.percredito = true, pro.diascre = 30;
        pro.pormaxdesglo = pro.pormaxdespar = 100;
        qv::insert(pro);
    }
}

}  // namespace tests
