#include "portal/modules.h"

#include <string>

#include "runtime/host/resource.h"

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
    const std::string line = std::string(procedure) + '\n';
    const std::string_view all = host::resource("procedures");
    return all.starts_with(line) || all.find('\n' + line) != all.npos;
}
