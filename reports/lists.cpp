#include "reports/lists.h"

#include <algorithm>

#include "reports/launch.h"
#include "runtime/print/listing.h"

std::span<const ListOf> plainLists() {
    static const std::vector<ListOf> all{
        {"Cuentas", "Cuentas", "Cuentas contables", {"CUE:CUENTACON", "CUE:NOMBRE"}},
        {"Beneficiarios", "Beneficiarios", "Beneficiarios", {"BEN:CODBEN", "BEN:NOMBRE"}},
        {"Servidores",
         "Servidores",
         "Servidores",
         {"SVD:CODSER", "SVD:NOMBRE", "SVD:NUMTEL", "SVD:DIRCORREO", "SVD:PORCOMISION"}},
        {"VendedoresCobradores",
         "Vendedores",
         "Vendedores y cobradores",
         {"VEN:CODVEN", "VEN:NOMBRE", "VEN:NUMTEL", "VEN:DIRECC1"}},
        {"Departamentos", "DepartML", "Departamentos", {"DEP:CODIGO", "DEP:NOMBRE", "DEP:CLASE"}},
        {"Categorias_Inventario", "DepartML", "Categorías de inventario", {"DEP:CODIGO", "DEP:NOMBRE"}}};
    return all;
}

const ListOf* listOf(std::string_view type) {
    const auto found = std::ranges::find(plainLists(), type, &ListOf::type);
    return found == plainLists().end() ? nullptr : &*found;
}

print::Format formatOf(const ListOf& list) {
    const Launch run(*rowOf(list.type), {});
    print::Format format = print::formatOf({list.type, list.title, list.columns}, run.report.catalogue());
    format.set("order", "+" + list.columns.front());
    return format;
}
