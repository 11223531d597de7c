/*
 * Describes the report types that print documents, labels and lists: which tables each one reads
 * and how they are linked, and which variables and functions it offers. `values` defines each
 * variable once, `all` has a row for each type that names its variables in a string, and the
 * arrays between them hold the tables. rowOf() finds the row of a type and valueOf() the
 * definition of a variable; both return null for an unknown name. From a row, among() builds the
 * condition that limits a report to given documents. Everything except that condition is constant
 * data, so a change to a report type is mostly a change to these arrays.
 */
#include "reports/rows.h"

#include <algorithm>

#include "reports/work.h"
#include "runtime/values/sortkey.h"

namespace {

// name, kind, picture, caption, the shared variable it begins with, the field of the printed document that replaces it.
// "codpro*12": twelve of them.
constexpr ValueOf values[] = {
    {"Control", "text 19", "@s19", "Numero del Documento", "GLO:CONTROL", "CONTROL"},
    {"TipoDocumento", "text 19", "@s19", "Tipo de Documento (Credito - Contado)", "GLO:TIPO", ""},
    {"Numero", "real", "@s15", "Numero de Recibo, N/D, N/C", "GLO:NUMFAC", "NUMREF"},
    {"Fecha", "date", "@d06b", "Fecha de Recibo Pago, N/C, N/D", "GLO:FECHA", "FECEMIS"},
    {"MontoTotal", "dec 17.2", "@n17.2", "Monto del Recibo pago, N/C, N/D", "GLO:MONTO", "MONTOTOT"},
    {"TipReg", "byte", "@n1", "Tipo de Registro 1 Clientes 0 Proveedores", "GLO:TIPREG", "TIPREG"},
    {"Codigo", "text 25", "@s25", "Codigo del Cliente o Proveedor", "GLO:CODIGO", "CODIGO"},
    {"Debitos", "dec 17.2", "@n-17.2", "Monto Débito", "", ""},
    {"Credito", "dec 17.2", "@n-17.2", "Monto Crédito", "", ""},
    {"Saldo", "dec 17.2", "@n-17.2", "Monto Saldo", "", ""},
    {"TipoTran", "text 10", "@s10", "Tipo de Transacción", "", ""},
    {"NumDoc", "text 15", "@s15", "Número Docuemnto", "", ""},
    {"Observacion1", "text 40", "@s40", "Observacion 1", "GLO:OBS1", ""},
    {"Observacion2", "text 40", "@s40", "Observacion 2", "GLO:OBS2", ""},
    {"Observacion3", "text 40", "@s40", "Observacion 3", "GLO:OBS3", ""},
    {"IDFiscal1", "text 8", "@s8", "Identificador Fiscal 1", "GLO:IDFISCAL", ""},
    {"IDFiscal2", "text 8", "@s8", "Identificador Fiscal 2", "GLO:IDFISCAL2", ""},
    {"GLO:NOMSER", "text 80", "@s60", "Nombre y serial del programa", "GLO:NOMSER", ""},
    {"Depentrada", "text 40", "@s40", "Nombre Depósito de entrada", "GLO:DEPENTRADA", ""},
    {"Depsalida", "text 40", "@s40", "Nombre Depósito Salida", "GLO:DEPSALIDA", ""},
    {"Texto*4Seriales", "text 254", "@s254", "Seriales del producto, texto ", "", ""},
    {"Cancelo", "text 2", "@s2", "Cancelo Reporte Si ó No", "", ""},
    {"NumeroODC", "text 20", "@s20", "Numero de ODC", "GLO:NUMEROODC", ""},
    {"FechaDesde", "date", "@d06b", "Fecha Desde", "GLO:FECHADESDE", ""},
    {"FechaHasta", "date", "@d06b", "Fecha Hasta", "GLO:FECHAHASTA", ""},
    {"Vendedor", "text 24", "@s20", "Código Vendedor", "GLO:PROCLIDESDE", ""},
    {"SignoMoneda", "text 15", "@s15", "Signo Monetario", "DCT:SIGNOMONEDA", "SIGNOMONEDA"},
    {"FactorCambio", "dec 7.2", "@n7.2", "Factor de Cambio", "DCT:FACTORCAMBIO", "FACTORCAMBIO"},
    {"codpro*12", "text 15", "@s15", "codpro", "", ""},
    {"descrip*12", "text 50", "@s50", "descrip", "", ""},
    {"cantidad*12", "dec 17.2", "@n17.2", "cantidad", "", ""},
    {"precio*12", "dec 17.2", "@n17.2", "precio", "", ""},
    {"PorA", "dec 7.2", "@n5.2", "Porcentaje IVA A", "", ""},
    {"PorB", "dec 7.2", "@n5.2", "Porcentaje IVA B", "", ""},
    {"PorC", "dec 7.2", "@n5.2", "Porcentaje IVA C", "", ""},
    {"BaseIVA_A", "dec 17.2", "@n12.2", "Base imponible IVA A", "", ""},
    {"MontoIVA_A", "dec 17.2", "@n12.2", "Monto IVA A", "", ""},
    {"BaseIVA_B", "dec 17.2", "@n12.2", "Base imponible IVA B", "", ""},
    {"MontoIVA_B", "dec 17.2", "@n12.2", "Monto IVA B", "", ""},
    {"BaseIVA_C", "dec 17.2", "@n12.2", "Base imponible IVA C", "", ""},
    {"MontoIVA_C", "dec 17.2", "@n12.2", "Monto IVA C", "", ""},
    {"NROAUTORIZA", "text 20", "@s20", "Numero autorizacion SRI Ecuador", "DCT:NROAUTORIZA", "NROAUTORIZA"},
    {"FECHAAUTORIZA", "date", "@d06b", "Fecha de la autorización", "DCT:FECHAAUTORIZA", "FECHAAUTORIZA"},
    {"NROPTOEMISION", "text 20", "@s20", "Punto de emisión", "DCT:NROPTOEMISION", "NROPTOEMISION"},
    {"Obs1", "text 60", "@s60", "Observacion 1", "GLO:OBS1", ""},
    {"Obs2", "text 60", "@s60", "Observacion 2", "GLO:OBS2", ""},
    {"Obs3", "text 60", "@s60", "Observacion 3", "GLO:OBS3", ""},
    {"EmpNombre", "text 40", "@s40", "Nombre de la Empres", "GLO:NOMBRE", ""},
    {"EmpDireccion1", "text 40", "@s40", "Direccion 1 de la Empresa", "GLO:DIRECC1", ""},
    {"EmpDireccion2", "text 40", "@s40", "Direccion 2 de la Empresa", "GLO:DIRECC2", ""},
    {"EmpTelefono", "text 40", "@s40", "Nro Telefono Empresa", "GLO:NUMTEL", ""},
    {"EmpFiscal1", "text 25", "@s25", "Numero Fiscal 1 Empresa", "GLO:NUMFISCAL", ""},
    {"EmpFiscal2", "text 25", "@s25", "Numero Fiscal 2 Empresa", "GLO:NUMFISCAL2", ""},
    {"DepositoEntrada", "text 40", "@s40", "Nombre del Depósito de Entrada", "GLO:DEPENTRADA", ""},
    {"CodProveedor", "text 15", "@s15", "Codigo del Proveedor", "", ""},
    {"NombrePro", "text 40", "@s40", "Nombre del Proveedor", "", ""},
    {"Direccion1", "text 40", "@s40", "Direccion 1 del Proveedor", "", ""},
    {"Direccion2", "text 40", "@s40", "Direccion 2 del Proveedor", "", ""},
    {"Telefono", "text 40", "@s40", "Numero Telefono Proveedor", "", ""},
    {"RIF", "text 25", "@s25", "Identificador fiscal del Proveedor", "", ""},
    {"NIT", "text 25", "@s25", "Identificador fiscal del Proveedor", "", ""},
    {"Texto*20Seriales", "text 254", "@s254", "Seriales del producto, texto ", "", ""},
    {"MontoEfectivo", "dec 17.2", "@n17.2", "Monto efectivo recibo caja", "GLO:MONTOEFE", "MONTOEFE"},
    {"MontoCheque", "dec 17.2", "@n17.2", "Monto cheque recibo caja", "GLO:MONTOCHE", "MONTOCHE"},
    {"NumeroCheque", "text 20", "@s20", "Numero cheque recibo caja", "GLO:NUMCHE", "NUMCHE"},
    {"Codigobanco", "text 20", "@s20", "Codigo banco recibo caja", "GLO:CODBANCO", "CODBANCO"},
    {"MontoTarjeta", "dec 17.2", "@n17.2", "Monto tajeta recibo caja", "GLO:MONTOTAR", "MONTOTAR"},
    {"NumeroTarjeta", "text 20", "@s20", "Numero tarjeta recibo caja", "GLO:NUMTAR", "NUMTAR"},
    {"ControlFacturaGiro", "text 19", "@s20", "Control de factura que generó giros", "DCT:CONTROLGIR", "CONTROLGIR"},
    {"TotalPago", "dec 17.2", "@n17.2", "Total Pagado sin deducciones", "GLO:TOTALPAGO", "MONTOBRU"},
    {"Descripcion1NC", "text 60", "@s60", "Descripcion1NC", "DCT:DESCRIP1", "DESCRIP1"},
    {"Descripcion2NC", "text 60", "@s60", "Descripcion2NC", "DCT:DESCRIP2", "DESCRIP2"},
    {"NombreImpuesto", "text 8", "@s10", "Nombre Impuesto", "GLO:IDIMPUESTO", ""},
    {"Monto_Otro1", "dec 17.2", "@n17.2", "Monto Otro Instrumento de pago 1 recibo de caja", "GLO:MONTOINSTRU1",
     "MONTOINSTRU1"},
    {"Numero_0tro1", "text 20", "@s20", "Numero Otro Instrumento de pago 1 recibo de caja", "GLO:NUMINSTRU1",
     "NUMINSTRU1"},
    {"Banco_Otro1", "text 20", "@s20", "Banco Otro Instrumento de pago 1 recibo de caja", "GLO:CODBANINSTRU1",
     "CODBANINSTRU1"},
    {"Tipo_Otro1", "text 20", "@s20", "Tipo Otro Instrumento de pago 1 recibo de caja", "GLO:CODTARINSTRU1",
     "CODTARINSTRU1"},
    {"Monto_Otro2", "dec 17.2", "@n17.2", "Monto Otro Instrumento de pago 2 recibo de caja", "GLO:MONTOINSTRU2",
     "MONTOINSTRU2"},
    {"Numero_Ortro2", "text 20", "@s20", "Numero Otro Instrumento de pago 2 recibo de caja", "GLO:NUMINSTRU2",
     "NUMINSTRU2"},
    {"Banco_Otro2", "text 20", "@s20", "Banco Otro Instrumento de pago 2 recibo de caja", "GLO:CODBANINSTRU2",
     "CODBANINSTRU2"},
    {"Tipo_Otro2", "text 20", "@s20", "Tipo Otro Instrumento de pago 2 recibo de caja", "GLO:CODTARINSTRU2",
     "CODTARINSTRU2"},
    {"DescripGeneral", "text 40", "@s40", "Descripcion general", "GLO:DESCRICOBPAG", "DESCRIP1"},
    {"CODCOB", "text 15", "@s15", "Código Cobrador", "GLO:CODVENCOBPAG", "CODVEN"},
    {"fechadesde", "date", "@s14", "Fecha desde", "GLO:FECHADESDE", ""},
    {"fechahasta", "date", "@n14", "Fecha hasta", "GLO:FECHAHASTA", ""},
    {"NOMCAT1", "text 20", "@s20", "Nombre de la Categoria 1", "DCT:NOMCAT1", ""},
    {"NOMCAT2", "text 20", "@s20", "Nombre de la Categoria 2", "DCT:NOMCAT2", ""},
    {"NOMCAT3", "text 20", "@s20", "Nombre de la Categoria 3", "DCT:NOMCAT3", ""},
    {"NOMCAT4", "text 20", "@s20", "Nombre de la Categoria 4", "DCT:NOMCAT4", ""},
    {"NOMCAT5", "text 20", "@s20", "Nombre de la Categoria 5", "DCT:NOMCAT5", ""},
    {"controlcompra", "text 19", "@s22", "Nro. control unico compra", "GLO:CONTROL", "CONTROL"},
    {"CodProducto", "text 15", "@s16", "Código producto", "GLO:CODPRODET", ""},
    {"PrecioconIVA1", "dec 17.2", "@n10.2", "Precio 1 con IVA", "", ""},
    {"PrecioconIVA2", "dec 17.2", "@n10.2", "Precio 2 con IVA", "", ""},
    {"PrecioconIVA3", "dec 17.2", "@n10.2", "Precio 3 con IVA", "", ""},
    {"Seriales", "text 0", "", "Todos los seriales del producto", "", ""},
    {"Impuesto", "dec 17.2", "@n-17.2", "Impuesto de las tres tasas", "", ""},
    {"TasasCuadran", "byte", "@n1", "Las tasas y sus bases dan el impuesto (1 sí, 0 no)", "", ""},
    {"NumeroRecibo", "text 30", "@s30", "Número del recibo o de la nota, con sus ceros", "", "NUMDOC"},
    {"MontoAnticipo", "dec 17.2", "@n17.2", "Monto pagado con anticipos", "", "MONTOPA"},
    {"Cambio", "dec 17.2", "@n17.2", "Cambio entregado", "", "CAMBIO"},
};

// The first table leads and has no link. In the others the link reads "own field=field of another
// table", with a comma between pairs, and the table it points to stands higher in the list: the
// zone is found through PRO, which is found through CPT. AMP needs both CONTROL and FECHORA, since
// CONTROL alone is shared by all lines of a document. CpdocuML is here twice, told apart by
// prefix: the header hook may overwrite fields of CPT with the caller's, while CPD is read again
// by CONTROL and shows the stored ones. ParameML has no link because it depends on no other table.
constexpr TableOf facturaTables[] = {
    {"CpdocuML", "CPT", "", "Tabla de Documentos C x P"},
    {"Observaciones", "OBS", "CONTROL=CPT:CONTROL", "Tabla de Observaciones"},
    {"ProCliML", "PRO", "TIPREG=CPT:TIPREG,CODIGO=CPT:CODIGO", "Tabla de Proveedores y Clientes"},
    {"Zonas", "ZON", "CODZON=PRO:CODZON", "Tabla de Zonas"},
    {"DetMovML", "DET", "CONTROL=CPT:CONTROL", "Tabla de Detalle Movimientos Fact - Dev Fact - Comp - Dev Comp"},
    {"Servidores", "SVD", "CODSER=DET:CODSER", "Tabla de Servidores"},
    {"Ampliada", "AMP", "CONTROL=DET:CONTROL,FECHORA=DET:FECHORA", "Tabla de Descripcion Ampliada del Producto"},
    {"InventML", "INV", "CODPRO=DET:CODPRO", "Tabla de Productos en Inventario"},
    {"DepartML", "DEP", "CODIGO=INV:CODIGO", "Tabla de Categoria 1"},
    {"Vendedores", "VEN", "CODVEN=CPT:CODVEN", "Tabla de Vendedores"},
    {"Bancos", "BAN", "CODIGO=CPT:CODBANCO", "Tabla de Bancos"},
    {"ClientesAmpliada", "CAD", "IDTABLAADICIONAL=CPT:IDTABLAADICIONAL", "Tabla de Campos Adicionales de Clientes"},
    {"CpdocuAux", "CPA", "CONTROL=CPT:CONTROL", "Tabla auxiliar de documentos"},
    {"VehODCH", "VEHH", "NROSINIESTRO=CPT:NROSINIESTRO", "Tabla de Cabecera de Siniestro", true},
    {"CpdocuML", "CPD", "CONTROL=CPT:CONTROL", "Tabla de Documentos C x P, como está guardada"},
    {"ParameML", "PAR", "", "Tabla de Parametros de Empresa"},
};

// The seller is linked through PRO:CODVEN, so it is the one assigned to the customer or supplier,
// whereas the invoice tables take the one in the document itself. The main table has the prefix
// CPD here and not CPT, and expressions for this type have to use it.
constexpr TableOf chequeFacturaTables[] = {
    {"CpdocuML", "CPD", "", "Tabla de Documentos C x P"},
    {"ProCliML", "PRO", "TIPREG=CPD:TIPREG,CODIGO=CPD:CODIGO", "Tabla de Proveedores y Clientes"},
    {"Vendedores", "VEN", "CODVEN=PRO:CODVEN", "Tabla de Vendedores"},
    {"DetMovML", "DET", "CONTROL=CPD:CONTROL", "Tabla de Detalle Movimientos Fact - Dev Fact - Comp - Dev Comp"},
    {"InventML", "INV", "CODPRO=DET:CODPRO", "Tabla de Productos en Inventario"},
    {"DepartML", "DEP", "CODIGO=INV:CODIGO", "Tabla de Categoria 1"},
    {"ParameML", "PAR", "", "Tabla de Parametros de Empresa"},
};

// This type starts from the bank's accounting entry and not from a document of CpdocuML. The bank
// is two steps away: CON:CONTROL finds the movement, and the movement's CODIGO finds the bank.
// Removing MOV would therefore leave BAN without its link.
constexpr TableOf chequePagoTables[] = {
    {"Conbanco", "CON", "", "Tabla de movimiento Contable bancario"},
    {"Movbanco", "MOV", "CONTROL=CON:CONTROL", "Tabla de movimiento bancario"},
    {"Bancos", "BAN", "CODIGO=MOV:CODIGO", "Tabla de Bancos"},
    {"ParameML", "PAR", "", "Tabla de Parametros de Empresa"},
};

// Much like the invoice tables, with CPT leading, but with the type of return, the warehouse in
// CODALENT and the serials, and without zones, servers or the second reading of the header. DES
// has no link, because the serials hook copies a serial's fields into it on each line that has
// any; after a line with several serials it holds the last of them. The product hangs from the
// line and its category from the product, so DET, INV and DEP have to stay in that order to keep
// each link pointing upwards.
constexpr TableOf especialesTables[] = {
    {"CpdocuML", "CPT", "", "Tabla de Documentos C x P"},
    {"TiposDevolucion", "DEV", "CODDEV=CPT:CODDEV", "Tabla de Tipos de Devoluciones"},
    {"ProCliML", "PRO", "TIPREG=CPT:TIPREG,CODIGO=CPT:CODIGO", "Tabla de Proveedores y Clientes"},
    {"DetMovML", "DET", "CONTROL=CPT:CONTROL", "Tabla de Detalle Movimientos Fact - Dev Fact - Comp - Dev Comp"},
    {"InventML", "INV", "CODPRO=DET:CODPRO", "Tabla de Productos en Inventario"},
    {"DepartML", "DEP", "CODIGO=INV:CODIGO", "Tabla de Categoria 1"},
    {"Ampliada", "AMP", "CONTROL=DET:CONTROL,FECHORA=DET:FECHORA", "Tabla de Descripcion Ampliada del Producto"},
    {"Observaciones", "OBS", "CONTROL=CPT:CONTROL", "Tabla de Observaciones"},
    {"Vendedores", "VEN", "CODVEN=CPT:CODVEN", "Tabla de Vendedores"},
    {"Bancos", "BAN", "CODIGO=CPT:CODBANCO", "Tabla de Bancos"},
    {"ClientesAmpliada", "CAD", "IDTABLAADICIONAL=CPT:IDTABLAADICIONAL", "Tabla de Campos Adicionales de Clientes"},
    {"CpdocuAux", "CPA", "CONTROL=CPT:CONTROL", "Tabla auxiliar de documentos"},
    {"VehODCH", "VEHH", "NROSINIESTRO=CPT:NROSINIESTRO", "Tabla de Cabecera de Siniestro", true},
    {"Almacen", "ALM", "CODIGO=CPT:CODALENT", "Tabla de Almacenes ó Depositos"},
    {"DetSeriales", "DES", "", "Tabla de Detalle de Seriales por Movimiento", true},
    {"ParameML", "PAR", "", "Tabla de Parametros de Empresa"},
};

// There are no lines here, so this type has neither products nor serials, and its hooks work on
// the header under the prefix CPD. The link of BAN has a name without a prefix on its right side:
// Codigobanco is a variable of this type, which begins with GLO:CODBANCO and is replaced by the
// document's CODBANCO. Dropping that variable from the type's row would break the link. ACP is
// CpdocuML once more, linked by CONTROLDOC, so it gives the fields of the other document that this
// one refers to.
constexpr TableOf documentosTables[] = {
    {"CpdocuML", "CPD", "", "Tabla de Documentos C x P"},
    {"TiposDevolucion", "DEV", "CODDEV=CPD:CODDEV", "Tabla de Tipos de Devoluciones"},
    {"ConceptosRet", "RET", "CODRET=CPD:CODRET", "Tabla de Conceptos de Retención"},
    {"ProCliML", "PRO", "TIPREG=CPD:TIPREG,CODIGO=CPD:CODIGO", "Tabla de Proveedores y Clientes"},
    {"Bancos", "BAN", "CODIGO=Codigobanco", "Tabla de Bancos"},
    {"ClientesAmpliada", "CAD", "IDTABLAADICIONAL=CPD:IDTABLAADICIONAL", "Tabla de Campos Adicionales de Clientes"},
    {"Observaciones", "OBS", "CONTROL=CPD:CONTROL", "Tabla de Observaciones"},
    {"CpdocuAux", "CPA", "CONTROL=CPD:CONTROL", "Tabla auxiliar de documentos"},
    {"Almacen", "ALM", "CODIGO=CPD:CODALENT", "Tabla de Almacenes ó Depositos"},
    {"CpdocuML", "ACP", "CONTROL=CPD:CONTROLDOC", "Alias del Archivo de Documentos"},
    {"ParameML", "PAR", "", "Tabla de Parametros de Empresa"},
};

// The overdue documents come from TEMPVENCIDOS alone, under the prefix CPV. No customer, seller or
// line is linked to them, so a format can use just what that table holds, the company's parameters
// and the type's variables.
constexpr TableOf pagosCobrosTables[] = {
    {"TEMPVENCIDOS", "CPV", "", "Documentos Vencidos C x P"},
    {"ParameML", "PAR", "", "Tabla de Parametros de Empresa"},
};

// Here the line leads and the document follows, the reverse of the invoice tables: each DET row
// finds its own header through DET:CONTROL. That makes the rows those of the purchase's products,
// and it also changes the condition from among(), which begins with DET:CONTROL instead of
// CPT:CONTROL.
constexpr TableOf etiquetasComprasTables[] = {
    {"DetMovML", "DET", "", "Tabla de Detalle Movimientos Fact - Dev Fact - Comp - Dev Comp"},
    {"InventML", "INV", "CODPRO=DET:CODPRO", "Tabla de Productos en Inventario"},
    {"CpdocuML", "CPD", "CONTROL=DET:CONTROL", "Tabla de Documentos C x P"},
    {"ParameML", "PAR", "", "Tabla de Parametros de Empresa"},
};

// Labels straight from the product list. No purchase is involved, so there is no document or
// quantity bought to refer to, unlike the labels above.
constexpr TableOf etiquetasInventarioTables[] = {
    {"InventML", "INV", "", "Tabla de Productos en Inventario"},
    {"ParameML", "PAR", "", "Tabla de Parametros de Empresa"},
};

// A plain list: one leading table, with the company's parameters beside it. The five that follow
// have the same shape.
constexpr TableOf cuentasTables[] = {
    {"Cuentas", "CUE", "", "Tabla de Cuentas"},
    {"ParameML", "PAR", "", "Tabla de Parametros de Empresa"},
};

// BEN leads by itself; nothing in this list ties a beneficiary to its payments.
constexpr TableOf beneficiariosTables[] = {
    {"Beneficiarios", "BEN", "", "Tabla de Beneficiarios"},
    {"ParameML", "PAR", "", "Tabla de Parametros de Empresa"},
};

// SVD is the same prefix that the invoice tables use for Servidores, though there it is linked to
// a line and here it leads.
constexpr TableOf servidoresTables[] = {
    {"Servidores", "SVD", "", "Tabla de Servidores"},
    {"ParameML", "PAR", "", "Tabla de Parametros de Empresa"},
};

// The prefix VEN is shared with the document types, where the seller depends on a document or a
// customer instead of leading.
constexpr TableOf vendedoresCobradoresTables[] = {
    {"Vendedores", "VEN", "", "Tabla de Vendedores"},
    {"ParameML", "PAR", "", "Tabla de Parametros de Empresa"},
};

// DEP leads here, while in the types with products it is found through INV:CODIGO.
constexpr TableOf departamentosTables[] = {
    {"DepartML", "DEP", "", "Tabla de Categoria 1"},
    {"ParameML", "PAR", "", "Tabla de Parametros de Empresa"},
};

// The same tables as for Departamentos, kept apart so that each type has an array of its own; a
// change to one does not reach the other.
constexpr TableOf categoriasInventarioTables[] = {
    {"DepartML", "DEP", "", "Tabla de Categoria 1"},
    {"ParameML", "PAR", "", "Tabla de Parametros de Empresa"},
};

// Each row gives the type, its tables, its variables and its functions, then the work done for it.
// Names in the strings are separated by spaces, and every piece that continues on the next line
// ends with one: without it "Observacion1" and "Observacion2" would join into a single name.
// Variables have to be spelled as in `values`, odd ones such as Numero_0tro1 and Numero_Ortro2
// included. The cheque types write nullptr for the work because a further value follows it;
// shorter rows leave the remaining members at their defaults. Departamentos offers no variables or
// functions.
constexpr RowOf all[] = {
    {"Formatos_Factura", facturaTables,
     "Control TipoDocumento Numero Fecha MontoTotal TipReg Codigo Debitos Credito Saldo TipoTran NumDoc Observacion1 "
     "Observacion2 Observacion3 IDFiscal1 IDFiscal2 GLO:NOMSER Depentrada Depsalida Texto*4Seriales Cancelo NumeroODC "
     "FechaDesde FechaHasta Vendedor SignoMoneda FactorCambio codpro*12 descrip*12 cantidad*12 precio*12 PorA PorB "
     "PorC BaseIVA_A MontoIVA_A BaseIVA_B MontoIVA_B BaseIVA_C MontoIVA_C NROAUTORIZA FECHAAUTORIZA NROPTOEMISION "
     "Seriales Impuesto TasasCuadran",
     "MontoEscrito Rellenar SVenFec AtributoxProducto Usuario ConvBC", invoiceWork, "FAC"},
    {"Formatos_ChequeFactura", chequeFacturaTables,
     "Control TipoDocumento Numero Fecha MontoTotal TipReg Codigo Debitos Credito Saldo TipoTran NumDoc Observacion1 "
     "Observacion2 Observacion3 IDFiscal1 IDFiscal2 GLO:NOMSER Depentrada Depsalida Cancelo SignoMoneda FactorCambio",
     "MontoEscrito Rellenar RellenarDerecha Usuario ConvBC", nullptr, "FAC"},
    {"Formatos_ChequePago", chequePagoTables, "Control IDFiscal1 IDFiscal2 GLO:NOMSER Cancelo SignoMoneda FactorCambio",
     "MontoEscrito Rellenar RellenarDerecha ConvBC", nullptr, "CH"},
    {"Formatos_Especiales", especialesTables,
     "Control TipoDocumento Numero Fecha MontoTotal TipReg Codigo Debitos Credito Saldo TipoTran NumDoc Obs1 Obs2 Obs3 "
     "IDFiscal1 IDFiscal2 EmpNombre EmpDireccion1 EmpDireccion2 EmpTelefono EmpFiscal1 EmpFiscal2 GLO:NOMSER "
     "DepositoEntrada Depsalida CodProveedor NombrePro Direccion1 Direccion2 Telefono RIF NIT FactorCambio SignoMoneda "
     "Texto*20Seriales Seriales Impuesto TasasCuadran",
     "MontoEscrito Rellenar SeleccProveedore AtributoxProducto Usuario ConvBC", documentWork, "PRE"},
    {"Formatos_Documentos", documentosTables,
     "Control TipoDocumento Numero Fecha MontoTotal TipReg Codigo Debitos Credito Saldo TipoTran NumDoc Obs1 Obs2 Obs3 "
     "IDFiscal1 IDFiscal2 EmpNombre EmpDireccion1 EmpDireccion2 EmpTelefono EmpFiscal1 EmpFiscal2 GLO:NOMSER "
     "Depentrada Depsalida MontoEfectivo MontoCheque NumeroCheque Codigobanco MontoTarjeta NumeroTarjeta "
     "ControlFacturaGiro TotalPago Descripcion1NC Descripcion2NC SignoMoneda FactorCambio NombreImpuesto Monto_Otro1 "
     "Numero_0tro1 Banco_Otro1 Tipo_Otro1 Monto_Otro2 Numero_Ortro2 Banco_Otro2 Tipo_Otro2 DescripGeneral CODCOB "
     "NumeroRecibo MontoAnticipo Cambio",
     "MontoEscrito Rellenar Usuario ConvBC", accountWork},
    {"Formatos_Pagos_Cobros", pagosCobrosTables, "fechadesde fechahasta GLO:NOMSER SignoMoneda FactorCambio", "ConvBC"},
    {"Formatos_EtiquetasCompras", etiquetasComprasTables,
     "Cancelo NOMCAT1 NOMCAT2 NOMCAT3 NOMCAT4 NOMCAT5 controlcompra PrecioconIVA1 PrecioconIVA2 PrecioconIVA3",
     "ConvBC", purchaseLabels, "FAC", 0},
    {"Formatos_EtiquetasInventario", etiquetasInventarioTables,
     "Cancelo NOMCAT1 NOMCAT2 NOMCAT3 NOMCAT4 NOMCAT5 CodProducto PrecioconIVA1 PrecioconIVA2 PrecioconIVA3", "ConvBC",
     productLabels},
    {"Cuentas", cuentasTables, "Cancelo SignoMoneda FactorCambio", "ConvBC"},
    {"Beneficiarios", beneficiariosTables, "Cancelo SignoMoneda FactorCambio", "ConvBC"},
    {"Servidores", servidoresTables, "Cancelo SignoMoneda FactorCambio", "Clase ConvBC"},
    {"VendedoresCobradores", vendedoresCobradoresTables, "SignoMoneda FactorCambio", "ConvBC"},
    {"Departamentos", departamentosTables, "", ""},
    {"Categorias_Inventario", categoriasInventarioTables, "", ""},
};

}  // namespace

// Builds the condition that picks the given documents, tested on the leading table. For two
// documents of Formatos_EtiquetasCompras it has the form "DET:CONTROL = first or DET:CONTROL =
// second". The leading table therefore needs a CONTROL field, which holds for the document types
// but is not checked here. No documents give an empty string, which is no condition at all and not
// one that matches nothing, so a caller has to treat that case itself.
std::string RowOf::among(const std::vector<std::string>& documents) const {
    std::string condition;
    // The separator goes before every document but the first, so the text neither begins nor ends
    // with "or". A document given twice is simply tested twice.
    for (const std::string& control : documents)
        condition += (condition.empty() ? "" : " or ") + std::string(tables.front().prefix) +
                     ":CONTROL = " + print::constantOf(control);
    // The terms are not in parentheses. A caller that adds "and" with something else has to
    // enclose the result, or the addition would bind to the nearest term alone.
    return condition;
}

// The result points into the constant table above: it stays valid for the whole run of the program
// and is not the caller's to free. Null means that the type is not described here, so check it
// before using the row.
const RowOf* rowOf(std::string_view type) {
    // Goes through the rows in order and takes the first match, so a second row with the same type
    // name would never be reached.
    const auto found = std::ranges::find_if(all, [&](const RowOf& row) { return qv::sameText(row.type, type); });
    return found == std::end(all) ? nullptr : found;
}

// Looks up a variable by the name used in the rows of `all`. A numbered group is stored under its
// short form: "codpro*12" is found, whereas "codpro3" gives null. The pointer leads into the
// constant table, as with rowOf().
const ValueOf* valueOf(std::string_view name) {
    // The comparison has to be exact, capitals included. FechaDesde and fechadesde are separate
    // entries with different pictures, @d06b and @s14, and ignoring case would give the first one
    // for both. Texto*4Seriales and Texto*20Seriales are likewise two entries, since the number is
    // part of the name.
    const auto found = std::ranges::find(values, name, &ValueOf::name);
    return found == std::end(values) ? nullptr : found;
}
