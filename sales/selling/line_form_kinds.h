#pragma once
#include <cstddef>
#include <cstdint>

#include "data/products/product_finder.h"

namespace shop::sales {

/** Where the windows that take a product differ. All else is the same code: line_form.cpp and line_form_checks.cpp. */
struct LineKind {
    enum Does : std::uint8_t { sells, sellsPhone, completesPart, changesQuantity, looks };
    enum Price : std::uint8_t { withRight, never, always };           // open although the customer has a price level
    enum Floors : std::uint8_t { outsideClinic, everywhere, unset };  // cost and lowest price are tested
    enum TaxQuestion : std::uint8_t { taxed, all, none };             // products for which "tax included?" is asked
    using enum FinderRules::Scanner;

    Does does;
    const char *name, *adding, *changing, *viewing;
    std::uint8_t level;  // what price level 0 sells at; 0 = the company's
    Price price;
    bool weighed;  // reads the codes that scales print
    bool tariffs;  // in the clinic, the customer's tariff scale goes before the list price
    Floors floors;
    TaxQuestion taxQuestion;
    FinderRules::Scanner scanner;
    int afterShortage;  // the quantity that refused stock leaves
    bool partTax;       // components of a kit carry their own tax
    std::size_t shown;  // characters on the customer's display

    bool touch = false;           // laid out for fingers, with the buttons of the tills
    bool automatic = false;       // with SEC:CANAUTOMAT a code that is found is stored at once
    bool stopsAtDiscount = true;  // Enter on the quantity leads there when the price is closed
    bool storesKits = true;       // a kit is stored right after its components
    bool addsTaxes = false;       // to the amount that is shown once the price is accepted
    bool asksWarranty = true;     // else its fields show, but Enter skips them

    /** The rules of its product field. `returns`: goods come back, which kits cannot. */
    FinderRules search(bool returns = false) const {
        const FinderRules::Kits onReturns = does == looks ? FinderRules::refusedByName : FinderRules::refused;
        return {scanner, weighed, does != sells, does != looks, returns ? onReturns : FinderRules::taken};
    }
};

namespace forms {

using K = LineKind;
// clang-format off
inline constexpr K usual{K::sells, "MovimientoINFO_Frm", "Agregando detalle", "Modificando detalle", "Ver registro",
//  level  price         weighed tariffs floors            tax       scanner      shortage parts  shown
    0,     K::withRight, true,   true,   K::outsideClinic, K::taxed, K::dashes,   0,       true,  40};
inline constexpr K telephone{K::sellsPhone, "MovimientoINFO_TELEFONO_Frm", "Agregando detalle...", "Modificando detalle...",
    "Ver registro...",
    0,     K::never,     false,  false,  K::everywhere,    K::all,   K::alsoPlus, 0,       false, 20};
inline constexpr K component{K::completesPart, "MovimientoComponente_Frm", "", "Componente", "",
    3,     K::always,    false,  false,  K::unset,         K::none,  K::asRead,   1,       true,  40};
inline constexpr K pointOfSale{K::sells, "MovimientoINFO_POS_Frm", "Agregando detalle", "Modificando detalle", "Ver registro",
    0,     K::withRight, true,   false,  K::everywhere,    K::all,   K::dashes,   0,       true,  40,
//  touch  automatic discount kits   taxes  warranty
    true,  true,     false,   false, true,  false};
inline constexpr K quantity{K::changesQuantity, "MovimientoINFO_POS_Frm_PRECIO", "", "Cambiando cantidad", "",
    0,     K::never,     false,  false,  K::unset,         K::none,  K::dashes,   0,       true,  40,
    true,  false,    false,   true,  false, false};
inline constexpr K enquiry{K::looks, "ConsultaPRECIOS_Frm", "Consulta precio", "", "",
    0,     K::never,     true,   false,  K::unset,         K::none,  K::asRead,   0,       false, 0};
// clang-format on

}  // namespace forms

}  // namespace shop::sales
