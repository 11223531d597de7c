#pragma once
#include <cstdint>

namespace shop {

/** The differences between the customer forms. Their common code is in form.cpp. */
struct CustomerUse {
    const char* name;  // of its window
    enum Requests : std::uint8_t { adds, addsAndShows, maintains } requests;

    /**
     * The optional fields. Every form has code, birth date, name, address, phones, seller, zone, tax identifiers and
     * photo.
     */
    enum Field : unsigned {
        twoPages = 1,      // type of commerce, parts of the name, regions, kind of identification, people, notices
        business = 2,      // representative, fax, e-mail, withholdings
        terms = 4,         // credit, discounts, type, price, class, alternate address
        ownDiscounts = 8,  // those that the user may give himself, proposed; hidden when he has none
        tariff = 16,       // the clinic's scale
        additional = 32,   // the company's own fields
    };
    unsigned fields;

    // How a new one begins. Without the user's right there is no credit, whatever stands here.
    enum Credit : std::uint8_t { companyDays, quickCredit, noTerms } credit;  // noTerms: allowed, limit and days 0
    const char* tipocli;                                                 // null: that of the user's quick customers
    enum Price : std::uint8_t { freePrice, quickPrice, byRight } price;  // byRight: free, or fixed at the user's own
    const char* codven;
    const char* codzon;  // null: that of the user's quick customers

    bool notifies = true;
    const char *title = "Incluyendo cliente", *code = "Código:";
    /** The lists of sellers and zones: the usual ones, or those of sellers and collectors and of zones typed in place. */
    enum Pickers : std::uint8_t { usualPickers, receivablesPickers } pickers = usualPickers;

    constexpr bool has(Field field) const { return (fields & field) != 0; }
};

namespace customerUses {

using enum CustomerUse::Requests;
using enum CustomerUse::Field;
using enum CustomerUse::Credit;
using enum CustomerUse::Price;
using enum CustomerUse::Pickers;

// clang-format off
inline constexpr CustomerUse
    full{"Clientes_Frm", maintains, twoPages | business | terms | additional,
         companyDays, "Contribuyente", freePrice, "", ""},
    express{"ClientesEXPRESS_Frm", addsAndShows, ownDiscounts | additional,
            quickCredit, nullptr, quickPrice, "01", nullptr},
    pointOfSale{"ClientesEXPRESS_POS_Frm", adds, ownDiscounts | additional,
                quickCredit, nullptr, quickPrice, "01", nullptr},
    receivables{"Clientes_CxC_Frm", adds, business | terms,
                companyDays, "Contribuyente", byRight, "01", "", true, "Datos cliente", "Código:", receivablesPickers},
    receivablesShort{"Clientes_CxC_EXPRESS_Frm", adds, business,
                     noTerms, "Consumidor Final", quickPrice, "01", "00", false, "Datos cliente", "Código:", receivablesPickers},
    patient{"ClientesEXPRESS_Frm_SER", addsAndShows, ownDiscounts | tariff | additional,
            quickCredit, nullptr, quickPrice, "01", nullptr, true, "Datos paciente", "Historia/ID.Fiscal:"};
// clang-format on

}  // namespace customerUses

}  // namespace shop
