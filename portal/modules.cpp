#include "portal/modules.h"

namespace {

constexpr Module all[] = {
    {"clientes", "users", &SecUsuML::accclientes, "CLIENTES_BRW", true},
    {"ventas", "receipt-text", &SecUsuML::accclientes, "FACTURACIONCONINFO_EIP", true},
    {"cuentas por cobrar", "hand-coins", &SecUsuML::acccxc, "CUENTASPORCOBRAR", false},
    {"proveedores", "truck", &SecUsuML::accproveedores, "PROVEEDORES_BRW", false},
    {"compras", "shopping-bag", &SecUsuML::accproveedores, "COMPRAS_FRM", false},
    {"cuentas por pagar", "wallet", &SecUsuML::acccxp, "CUENTASPORPAGAR", false},
    {"productos y servicios", "package", &SecUsuML::accproductos, "INVENTARIO_BRW", true},
    {"bancos", "landmark", &SecUsuML::accbancos, "BANCOS_BRW", true},
};

}  // namespace

std::span<const Module> modules() { return all; }
