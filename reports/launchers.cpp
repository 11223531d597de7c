/*
 * Holds the fixed list of report types that can be launched and finds entries in it by type or by
 * code. Callers get the whole table as a span, or a pointer to one entry; both lead straight into
 * the constant array, so nothing has to be freed and the pointers stay valid. The look-ups go
 * through the list from the top and answer null when nothing fits.
 */
#include <algorithm>

#include "reports/reports.h"
#include "runtime/values/text.h"

namespace shop::reports {

namespace {

// The codes run from 1 to 50 without gaps or repeats, and 0 is left free, which launcherOf(int)
// counts as no code. Headings have codes and types of their own too, so a look-up can return one,
// and a caller that wants a real report has to tell them apart by the kind. Changing the spelling
// of a type makes look-ups by the old text fail, while captions play no part in finding an entry.
constexpr Launcher all[] = {
    {1, "Formatos_Factura", "Formatos de Factura", Launcher::formats},
    {2, "Formatos_ChequeFactura", "Formatos de Cheque Cobro", Launcher::formats},
    {3, "Formatos_ChequePago", "Formatos de Cheque Pago y Mov. Bancos", Launcher::formats},
    {4, "Formatos_Especiales", "Formatos Inventario (compras/cargos/descargos/etc.)", Launcher::formats},
    {5, "Formatos_Documentos", "Formatos Especiales CxC - CxP", Launcher::formats},
    {6, "Formatos_Pagos_Cobros", "Formatos de Programador de Pagos y Cobros", Launcher::formats},
    {7, "Formatos_EtiquetasCompras", "Formatos de Etiquetas desde compras", Launcher::formats},
    {8, "Formatos_EtiquetasInventario", "Formatos de Etiquetas desde Inventario", Launcher::formats},
    {9, "Formatos_ResumenOP", "Formatos Resumen de Operaciones", Launcher::formats},
    {10, "Formatos_Informe", "Formato de informe medico", Launcher::formats},
    {11, "Formato_Recipes", "Formato recipe medico", Launcher::formats},
    {12, "Tablastitulo", "---- Reportes de archivos comunes del sistema ----", Launcher::heading},
    {13, "Cuentas", "Archivo de Cuentas Contables Bancos", Launcher::menu},
    {14, "Beneficiarios", "Archivo de Beneficiarios Bancos", Launcher::menu},
    {15, "Clientes", "Archivo de Clientes", Launcher::menu},
    {16, "Proveedores", "Archivo de Proveedores", Launcher::menu},
    {17, "Servidores", "Archivo de Servidores", Launcher::menu},
    {18, "VendedoresCobradores", "Archivo de Vendedores-Cobradores", Launcher::menu},
    {19, "Departamentos", "Archivo de Departamentos (nivel 1)", Launcher::menu},
    {20, "Inventariotitulo", "---- Reportes de Inventario productos servicios ----", Launcher::heading},
    {21, "Inventario", "Inventario Productos - Servicios (Archivo)", Launcher::menu},
    {22, "InventarioCodBar", "Inventario Productos Impresión etiquetas (Archivo)", Launcher::menu},
    {23, "InventarioSeriales", "Inventario Productos Impresión seriales (Archivo)", Launcher::menu},
    {24, "Transacciones_Inventario", "Inventario Productos - Servicios (Movimientos)", Launcher::menu},
    {25, "Movimiento_Pendiente", "Inventario Productos - Servicios (Movimientos Pendientes)", Launcher::menu},
    {26, "Movimiento_Seriales", "Inventario Productos - Servicios (Movimientos Seriales)", Launcher::menu},
    {27, "Ventastitulo", "---- Reportes de ventas y cuentas por cobrar ----", Launcher::heading},
    {28, "Ventas", "Ventas - CxC - Movimientos", Launcher::menu},
    {29, "Libros_Ventas", "Ventas - CxC - Libros", Launcher::menu},
    {30, "ComisionesVentas", "Ventas - Comisiones x Producto", Launcher::menu},
    {31, "Movimiento_Servidores", "Ventas - Servidores", Launcher::menu},
    {32, "Caja", "Ventas - Caja movimiento", Launcher::menu},
    {33, "Comprastitulo", "---- Reportes de compras y cuentas por pagar ----", Launcher::heading},
    {34, "Compras", "Compras - CxP - Movimientos", Launcher::menu},
    {35, "Bancostitulo", "---- Reportes de bancos ----", Launcher::heading},
    {36, "MovimientosBancos", "Bancos - Movimiento", Launcher::menu},
    {37, "ContabilidadBancos", "Bancos - Movimiento contable", Launcher::menu},
    {38, "SaldosBancos", "Bancos - Saldos - Conciliaciones", Launcher::menu},
    {39, "Medicotitulo", "---- Reportes de servicio medicos ----", Launcher::heading},
    {40, "Citas", "Citas", Launcher::menu},
    {41, "Baremos", "Baremos", Launcher::menu},
    {42, "Cuestionario", "Cuestionario", Launcher::menu},
    {43, "Otrostitulo", "---- Otros reportes ----", Launcher::heading},
    {44, "Movimientos_Clientes", "Ventas - CxC - Estados de cuenta", Launcher::menu},
    {45, "Movimiento_Proveedores", "Compras - CxP - Estados de cuenta", Launcher::menu},
    {46, "Comisiones", "Ventas - Comisiones x Vendedor", Launcher::menu},
    {47, "Formatos_ComisionesCV", "Ventas - Comisiones x Cobranza", Launcher::menu},
    {48, "Formato_CierreCajaD", "Ventas - Cierre diario", Launcher::menu},
    {49, "Categorias_Inventario", "Categorías de inventario", Launcher::menu},
    {50, "Libros_Compras", "Compras - CxP - Libros", Launcher::menu},
};

}  // namespace

// The span keeps the order of the table, with each heading ahead of its group.
std::span<const Launcher> launchers() { return all; }

const Launcher* launcherOf(std::string_view type) {
    // Both sides are put in upper case, but only the asked text is clipped. "ventas" finds code
    // 28, while "Movimiento" finds nothing, as the whole type has to agree.
    const std::string wanted = qv::upper(qv::clip(type));
    const auto found = std::ranges::find_if(all, [&](const Launcher& one) { return qv::upper(one.type) == wanted; });
    // The iterator of a plain array is a pointer already, so it can be returned as it is.
    return found == std::end(all) ? nullptr : found;
}

const Launcher* launcherOf(int code) {
    // A zero code fails for each entry; 36 gives MovimientosBancos and 51 gives null.
    const auto found = std::ranges::find_if(all, [&](const Launcher& one) { return code && one.code == code; });
    return found == std::end(all) ? nullptr : found;
}

}  // namespace shop::reports
