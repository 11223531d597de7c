#include "reports/lists.h"

#include <algorithm>

#include "reports/launch.h"
#include "runtime/print/listing.h"
#include "runtime/print/texts.h"

namespace shop::reports {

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

print::Format newFormat(std::string_view type) {
    using Columns = std::vector<std::string>;
    static const Columns lines{"CPT:FECEMIS", "CPT:NUMREF", "DET:DESCRIP1", "DET:CANTIDAD", "+DET:TOTAL"},
        documents{"CPD:FECEMIS", "CPD:TIPTRAN", "CPD:NUMREF", "CPD:NOMBRE", "+CPD:MONTOTOT"},
        products{"INV:CODPRO", "INV:DESCRIP1", "INV:PRECIO1"};
    static const std::pair<std::string_view, Columns> starts[] = {
        {"Formatos_Factura", lines},
        {"Formatos_Especiales", lines},
        {"Formatos_ChequeFactura", documents},
        {"Formatos_Documentos", documents},
        {"Formatos_ChequePago", {"MOV:FECHA", "MOV:REFEREN", "CON:DESCRIP1", "+CON:DEBITOS", "+CON:CREDITOS"}},
        {"Formatos_Pagos_Cobros", {"CPV:FECVENC", "CPV:NOMBRE", "CPV:NUMREF", "+CPV:MONTOSAL"}},
        {"Formatos_EtiquetasCompras", products},
        {"Formatos_EtiquetasInventario", products}};
    const std::string own(type), title = print::NLS("Report Manager", "NewReportName");
    ListOf list{own.c_str(), "", title.c_str(), {}};
    if (const ListOf* const shipped = listOf(type)) list.columns = shipped->columns;
    for (const auto& [name, columns] : starts)
        if (name == type) list.columns = columns;
    return list.columns.empty() ? print::Format() : formatOf(list);
}

}  // namespace shop::reports
