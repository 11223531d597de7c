#pragma once
#include "runtime/windows/window.h"

namespace ui {
class Browse;
}

struct Zonas;
struct Vendedores;
struct TiposTar;
struct Almacen;
struct EntidadGeo1;
struct EntidadGeo2;
struct EntidadGeo3;
struct TiposComercio;
struct TiposDevolucion;
struct Operaciones;
struct TipTran;
struct TiposMoneda;
struct DepartML;
struct Grupos;
struct Lineas;
struct ProCliML;
struct Servidores;
struct SEREspecialidad;
struct Cuentas;
struct Beneficiarios;
struct CentrosCostos;
struct ConceptosRet;
struct TabHeader;
struct TabDetalle;

namespace shop {

/**
 * The lists that documents and parties refer to, and the forms of their rows. All work alike:
 *
 *     Zonas zon;
 *     if (Zonas_Brw(Request::Select, zon)) …     // the whole chosen row is in zon; cancelled: zon is as it was
 *     Zonas_Brw(Request::Change, zon);           // to maintain them; Request::View changes nothing
 *     w.entry("Zona:", pro.codzon).lookup(zon, Zonas_Brw);
 *
 * A form adds, changes, deletes or shows the row it is given, and answers whether that happened. Banks: data/banks.
 */

// Zones of customers
bool Zonas_Brw(ui::Request request, Zonas& zon);
bool Zonas_CxC_Brw(ui::Request request, Zonas& zon);  // adds and changes its rows in place
bool Update_Zonas(ui::Request request, Zonas& zon);

// Sellers and collectors
bool Vendedores_New_Brw(ui::Request request, Vendedores& ven);
bool Vendedores_New_Upd(ui::Request request, Vendedores& ven);
bool SelectVendedor(ui::Request request, Vendedores& ven);
bool SeleccVendedores(ui::Request request, Vendedores& ven);  // also leaves the seller range of reports

// Payment instruments. Two of them asked for at once: each in a record of its own, as TiposTar other("ATAR1")
bool Tarjetas_Brw(ui::Request request, TiposTar& tar);
bool Tarjetas_Frm(ui::Request request, TiposTar& tar);
bool SeleccTarjeta(ui::Request request, TiposTar& tar);       // credit and debit cards
bool SeleccInstrumento1(ui::Request request, TiposTar& tar);  // all of them
inline constexpr auto SeleccInstrumento2 = &SeleccInstrumento1;

// Warehouses
bool Almacen_Brw(ui::Request request, Almacen& alm);
bool Almacen_Frm(ui::Request request, Almacen& alm);
bool SelectDepostio(ui::Request request, Almacen& alm);

// Regions: country, state, city. Those of levels 2 and 3 belong to the parent that the record names
inline constexpr const char* noRegion = " SELECCIONE";  // of those who were given none; it is on every level
void Regiones_Geograficas_Brw();
bool Update_Regiones1(ui::Request request, EntidadGeo1& eng1);
bool Update_Regiones2(ui::Request request, EntidadGeo2& eng2);
bool Update_Regiones3(ui::Request request, EntidadGeo3& eng3);
bool SelectRegion1_Brw(ui::Request request, EntidadGeo1& eng1);
bool SelectRegion2_Brw(ui::Request request, EntidadGeo2& eng2);
bool SelectRegion3_Brw(ui::Request request, EntidadGeo3& eng3);

// Types of commerce, of returns, of operations; document kinds; currencies
bool TiposComercio_Brw(ui::Request request, TiposComercio& tipc);
bool TiposComercio_Form(ui::Request request, TiposComercio& tipc);
bool TiposDevolucion_Brw(ui::Request request, TiposDevolucion& dev);
bool Update_TiposDevolucion(ui::Request request, TiposDevolucion& dev);
bool Tipos_Operaciones(ui::Request request, Operaciones& ope);
bool Upd_Operaciones(ui::Request request, Operaciones& ope);
bool TipTran_Brw(ui::Request request, TipTran& tip);
bool TiposMoneda_Brw(ui::Request request, TiposMoneda& tmo);
bool UpdateTiposMoneda(ui::Request request, TiposMoneda& tmo);
void CambioMoneda();  // to consult

// Categories of products, on three levels: pickers, and lists that also maintain them
bool SelecDepartamentos(ui::Request request, DepartML& dep);
bool SelecGrupos(ui::Request request, Grupos& gru);
bool SelecLineas(ui::Request request, Lineas& lin);
bool SelDepartUpd(ui::Request request, DepartML& dep);
bool GruposUpd_Brw(ui::Request request, Grupos& gru);
bool LineasUpd_Brw(ui::Request request, Lineas& lin);
bool ArbolCategorias_FRM2(ui::Request request, DepartML& dep);
bool GruposUpd_FRM(ui::Request request, Grupos& gru);
bool LineasUpd_FRM(ui::Request request, Lineas& lin);
// The same from the menu
bool Categoria1_Brw(ui::Request request, DepartML& dep);
bool ArbolCategorias_FRM1(ui::Request request, DepartML& dep);
bool Grupos_Brw(ui::Request request, Grupos& gru);
bool Grupos_FRM(ui::Request request, Grupos& gru);
bool Lineas_Brw(ui::Request request, Lineas& lin);
bool Lineas_FRM(ui::Request request, Lineas& lin);

// Customers and suppliers. As code fields: lookup(pro, SelecClientes).within(pro.tipreg, 1)
bool SelecClientes(ui::Request request, ProCliML& pro);
bool SelecProveedores(ui::Request request, ProCliML& pro);
bool SelecClientesGYM(ui::Request request, ProCliML& pro);
void listParties(ui::Browse& w, ProCliML& pro);  // what all their lists do: search by name, leave the reserved code out

// Service providers and their specialities
bool Servidores_Brw(ui::Request request, Servidores& svd);
bool Servidores_Frm(ui::Request request, Servidores& svd);
bool Servidores_Medicos_Frm(ui::Request request, Servidores& svd);  // also adds his seller and his supplier
bool Servidores_GYM_Frm(ui::Request request, Servidores& svd);
bool Seleccionar_Espec_Brw(ui::Request request, SEREspecialidad& sesp);

// What accounting refers to: ledger accounts, payees, cost centres, withholding concepts
bool Cuentas_Brw(ui::Request request, Cuentas& cue);
bool Cuentas_Bancos_Brw(ui::Request request, Cuentas& cue);  // picks and adds
bool SelectCuentas(ui::Request request, Cuentas& cue);       // the same
bool Cuentas_Frm(ui::Request request, Cuentas& cue);
bool Beneficiarios_Brw(ui::Request request, Beneficiarios& ben);
bool Beneficiarios_Update(ui::Request request, Beneficiarios& ben);
bool SelecBeneficiario(ui::Request request, Beneficiarios& ben);  // those that match the name in ben
bool CentrosCosto_Brw(ui::Request request, CentrosCostos& cen);
bool CentrosCosto_FRM(ui::Request request, CentrosCostos& cen);
bool ConceptosRet_brw(ui::Request request, ConceptosRet& ret);
bool Conceptosret_Frm(ui::Request request, ConceptosRet& ret);
bool SeleccConceptosRet(ui::Request request, ConceptosRet& ret);

/** Registers the shared master lists for the menu when the program starts. */
void registerLookups();

// Additional tables: values that attributes of products are chosen from
void TablasAtributos();
bool SelectTabHeader(ui::Request request, TabHeader& hta);   // also maintains them
bool SeleccionarTabla(ui::Request request, TabHeader& hta);  // only chooses
bool UpdateTabHeader(ui::Request request, TabHeader& hta);
bool UpdateTabDetalle(ui::Request request, TabDetalle& dta);
bool SeleccDetalleTabla(ui::Request request, TabDetalle& dta);  // among the values of the table that the record names

}  // namespace shop
