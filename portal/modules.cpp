/*
 * Lists the modules on the portal's card, each with the right it needs and the procedure it opens.
 * Whether a module exists is decided when the portal is built, from the list of names that
 * list_procedures writes.
 */
#include "portal/modules.h"

#include <algorithm>
#include <string_view>

namespace shop::portal {

namespace {

constexpr Module all[] = {
    {"clientes", "users", &SecUsuML::accclientes, "CLIENTES_BRW"},
    {"ventas", "receipt-text", &SecUsuML::accclientes, "FACTURACIONCONINFO_EIP"},
    {"cuentas por cobrar", "hand-coins", &SecUsuML::acccxc, "CUENTASPORCOBRAR"},
    {"proveedores", "truck", &SecUsuML::accproveedores, "PROVEEDORES_BRW"},
    {"compras", "shopping-bag", &SecUsuML::accproveedores, "COMPRAS_FRM"},
    {"cuentas por pagar", "wallet", &SecUsuML::acccxp, "CUENTASPORPAGAR"},
    {"productos y servicios", "package", &SecUsuML::accproductos, "INVENTARIO_BRW"},
    {"bancos", "landmark", &SecUsuML::accbancos, "BANCOS_BRW"},
};

}  // namespace

std::span<const Module> modules() { return all; }

bool Module::here() const {
    static constexpr std::string_view registered[] = {
#include "mainprog/procedures.inc"
    };
    // Compares texts, not pointers, so a name must match its registration letter for letter,
    // including case.
    return std::ranges::count(registered, procedure) > 0;
}

}  // namespace shop::portal
