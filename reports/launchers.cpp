#include <algorithm>

#include "reports/reports.h"
#include "runtime/values/text.h"

namespace {

constexpr Launcher all[] = {
    {1, "Formatos_Factura", "Formatos de Factura", "FORMATOS_FACTURA", Launcher::formats},
    {2, "Formatos_ChequeFactura", "Formatos de Cheque Cobro", "FORMATOS_CHEQUEFACTURA", Launcher::formats},
    {3, "Formatos_ChequePago", "Formatos de Cheque Pago y Mov. Bancos", "FORMATOS_CHEQUEPAGO", Launcher::formats},
    {4, "Formatos_Especiales", "Formatos Inventario (compras/cargos/descargos/etc.)", "FORMATOS_ESPECIALES",
     Launcher::formats},
    {5, "Formatos_Documentos", "Formatos Especiales CxC - CxP", "FORMATOS_DOCUMENTOS", Launcher::formats},
    {6, "Formatos_Pagos_Cobros", "Formatos de Programador de Pagos y Cobros", "FORMATOS_PAGOS_COBROS",
     Launcher::formats},
    {7, "Formatos_EtiquetasCompras", "Formatos de Etiquetas desde compras", "FORMATOS_ETIQUETASCOMPRAS",
     Launcher::formats},
    {8, "Formatos_EtiquetasInventario", "Formatos de Etiquetas desde Inventario", "FORMATOS_ETIQUETASINVENTARIO",
     Launcher::formats},
    {9, "Formatos_ResumenOP", "Formatos Resumen de Operaciones", "FORMATOS_RESUMENOP", Launcher::formats},
    {10, "Formatos_Informe", "Formato de informe medico", "FORMATOS_INFORME", Launcher::formats},
    {11, "Formato_Recipes", "Formato recipe medico", "FORMATO_RECIPES", Launcher::formats},
    {12, "Tablastitulo", "---- Reportes de archivos comunes del sistema ----", "TABLASTITULO", Launcher::heading},
    {13, "Cuentas", "Archivo de Cuentas Contables Bancos", "CUENTAS", Launcher::menu},
    {14, "Beneficiarios", "Archivo de Beneficiarios Bancos", "BENEFICIARIOS", Launcher::menu},
    {15, "Clientes", "Archivo de Clientes", "CLIENTES", Launcher::menu},
    {16, "Proveedores", "Archivo de Proveedores", "PROVEEDORES", Launcher::menu},
    {17, "Servidores", "Archivo de Servidores", "SERVIDORES", Launcher::menu},
    {18, "VendedoresCobradores", "Archivo de Vendedores-Cobradores", "VENDEDORESCOBRADORES", Launcher::menu},
    {19, "Departamentos", "Archivo de Departamentos (nivel 1)", "DEPARTAMENTOS", Launcher::menu},
    {20, "Inventariotitulo", "---- Reportes de Inventario productos servicios ----", "INVENTARIOTITULO",
     Launcher::heading},
    {21, "Inventario", "Inventario Productos - Servicios (Archivo)", "INVENTARIO", Launcher::menu},
    {22, "InventarioCodBar", "Inventario Productos Impresión etiquetas (Archivo)", "INVENTARIOCODBAR", Launcher::menu},
    {23, "InventarioSeriales", "Inventario Productos Impresión seriales (Archivo)", "INVENTARIOSERIALES",
     Launcher::menu},
    {24, "Transacciones_Inventario", "Inventario Productos - Servicios (Movimientos)", "TRANSACCIONES_INVENTARIO",
     Launcher::menu},
    {25, "Movimiento_Pendiente", "Inventario Productos - Servicios (Movimientos Pendientes)", "MOVIMIENTO_PENDIENTE",
     Launcher::menu},
    {26, "Movimiento_Seriales", "Inventario Productos - Servicios (Movimientos Seriales)", "MOVIMIENTO_SERIALES",
     Launcher::menu},
    {27, "Ventastitulo", "---- Reportes de ventas y cuentas por cobrar ----", "VENTASTITULO", Launcher::heading},
    {28, "Ventas", "Ventas - CxC - Movimientos", "VENTAS", Launcher::menu},
    {29, "Libros_Ventas", "Ventas - CxC - Libros", "LIBROS_VENTAS", Launcher::menu},
    {30, "ComisionesVentas", "Ventas - Comisiones x Producto", "COMISIONESVENTAS", Launcher::menu},
    {31, "Movimiento_Servidores", "Ventas - Servidores", "MOVIMIENTO_SERVIDORES", Launcher::menu},
    {32, "Caja", "Ventas - Caja movimiento", "CAJA", Launcher::menu},
    {33, "Comprastitulo", "---- Reportes de compras y cuentas por pagar ----", "COMPRASTITULO", Launcher::heading},
    {34, "Compras", "Compras - CxP - Movimientos", "COMPRAS", Launcher::menu},
    {35, "Bancostitulo", "---- Reportes de bancos ----", "BANCOSTITULO", Launcher::heading},
    {36, "MovimientosBancos", "Bancos - Movimiento", "MOVIMIENTOSBANCOS", Launcher::menu},
    {37, "ContabilidadBancos", "Bancos - Movimiento contable", "CONTABILIDADBANCOS", Launcher::menu},
    {38, "SaldosBancos", "Bancos - Saldos - Conciliaciones", "SALDOSBANCOS", Launcher::menu},
    {39, "Medicotitulo", "---- Reportes de servicio medicos ----", "MEDICOTITULO", Launcher::heading},
    {40, "Citas", "Citas", "CITAS", Launcher::menu},
    {41, "Baremos", "Baremos", "BAREMOS", Launcher::menu},
    {42, "Cuestionario", "Cuestionario", "CUESTIONARIO", Launcher::menu},
    {0, "Categorias_Inventario", "Categorías de inventario", "CATEGORIAS_INVENTARIO", Launcher::formats},
};

}  // namespace

std::span<const Launcher> launchers() { return all; }

const Launcher* launcherOf(std::string_view type) {
    const std::string wanted = qv::upper(qv::clip(type));
    const auto found = std::ranges::find_if(all, [&](const Launcher& one) { return qv::upper(one.type) == wanted; });
    return found == std::end(all) ? nullptr : found;
}

const Launcher* launcherOf(int code) {
    const auto found = std::ranges::find_if(all, [&](const Launcher& one) { return code && one.code == code; });
    return found == std::end(all) ? nullptr : found;
}
