#pragma once
#include <string>
#include <vector>

#include "data/customers/customers.h"
#include "sales/core/copy.h"

namespace shop::sales::window {

/**
 * What tells the sale windows apart; as it stands here, it is the window of invoices. What concerns their lines and
 * totals follows from the variant, and so do the patient's fields and the laboratory tests of a clinic.
 */
struct SaleWindowKind {
    const char* name;
    SaleVariant variant;
    const char *customer = "&Cliente:", *seller = "Vendedor:", *warehouse = "Almacén:";
    const char* customerTip = "Código del cliente.";
    bool (*addsCustomer)(ProCliML& pro, const std::string& code) = newCustomer;
    std::vector<Source> sources = {Source::quote, Source::order, Source::held, Source::deliveryNote, Source::invoice};
    const char* import = "Im&portar";
    bool claims = true;            // of repair orders
    bool telephones = false;       // a user who sells telephone lines gets their form
    bool discountPercent = false;  // the list shows it beside the amount
    bool automaticService = true;
    bool productPanel = true;
};

}  // namespace shop::sales::window
