/*
 * Offers the lists from which a clinic picks patients, specialists, tariff scales and the classes
 * of medicines. None of them passes a form, so rows are chosen here and not edited. Each function
 * sets up its columns and locator and then ends in pickFrom, which runs the window. The chosen row
 * comes back in the record that the caller passed, and the result tells whether there was a
 * choice.
 */
#include "data/lookups/clinic_pickers.h"

#include "data/customers/codes.h"
#include "data/documents/kinds.h"
#include "data/tables/procliml.h"
#include "data/tables/serbaremosa.h"
#include "data/tables/serbfarmacologico.h"
#include "data/tables/serblaboratorios.h"
#include "data/tables/serbprincipioact.h"
#include "data/tables/servidores.h"
#include "runtime/windows/browse.h"

using namespace ui;

namespace shop {

namespace {

// One caption for the locators, so that the same shortcut key works in the lists that have one.
constexpr char locate[] = "&Localizar:";

// Must come last, because it runs the window: a column or order added after it would have no
// effect. The text is what an empty list shows instead of rows.
bool pickFrom(Browse& w, const char* whenEmpty) {
    w.rows.empty(whenEmpty);
    w.exitButton.caption("&Cerrar");
    return w.run();
}

}  // namespace

bool Selecct_Paciente_Alias_SER(Request request, ProCliML& pro) {
    // Patients are the customers of the shop. The key given here is also that of the first order
    // below, so the list opens sorted by name.
    Browse w("Pacientes", request, pro, ProCliML::keypro05);
    // The sum keeps SQLite from the index of sides, after which it would sort all customers by their tax ids.
    w.rows.where("clientes", "TIPREG + 0 = " + std::to_string(docSide::customer));
    // The reserved customer stands on the customers' side too, so the condition above would let it
    // through.
    w.rows.where("reservado", "CODIGO <> '" + std::string(reservedCustomer) + "'");
    w.rows.column("Nombre", pro.nombre, "s60").width(36);
    w.rows.column("Id fiscal", pro.rif, "s15");
    w.rows.column("Código/Id fiscal", pro.codigo, "s15");
    w.order("&1) Por Nombre", ProCliML::keypro05, locate);
    w.order("&2) Por Id. Fiscal", ProCliML::keypro06, locate);
    w.order("&3) Por Código/Id.Fiscal", ProCliML::keypro03, locate);
    // The photo gets a column of its own beside the list and is bound to the same record as the
    // rows.
    w.column();
    w.image(pro.foto).size(160, 160);
    return pickFrom(w, "No hay pacientes registrados");
}

bool Selecct_Especialista_SER(Request request, Servidores& svd) {
    // There is no filter, so providers of any kind appear, under a title that speaks of
    // specialists.
    Browse w("Especialistas", request, svd, Servidores::keysvd02);
    w.rows.column("Código", svd.codser, "s15");
    w.rows.column("Nombre", svd.nombre, "s60");
    return pickFrom(w, "No hay especialistas registrados");
}

bool Seleccionar_Baremos_EX(Request request, SERBaremosA& bara) {
    Browse w("Baremos", request, bara, SERBaremosA::keybara01);
    w.rows.column("Baremo", bara.nombrebaremo, "s40");
    w.locator(locate).tip("Nombre del baremo");
    return pickFrom(w, "No hay baremos registrados");
}

// This list and the two after it share one window title. The column headings and the text for an
// empty list tell them apart.
bool SelectSERBLaboratorios_M(Request request, SERBLaboratorios& serbl) {
    Browse w("Vademecum", request, serbl, SERBLaboratorios::keyserbl01);
    w.rows.column("Nombre", serbl.nom_lab, "s60").width(32);
    w.rows.column("Teléfono", serbl.telf_lab, "s30").width(14);
    w.rows.column("Dirección", serbl.dir_lab, "s80").width(32);
    w.locator(locate);
    return pickFrom(w, "No hay laboratorios registrados");
}

bool SelectSERBPrincipioAct_M(Request request, SERBPrincipioAct& serbp) {
    Browse w("Vademecum", request, serbp, SERBPrincipioAct::keyserbp01);
    w.rows.column("Principio Activo", serbp.principioactivo, "s60");
    w.locator(locate);
    return pickFrom(w, "No hay principios activos registrados");
}

bool SelectSERBFarmacologico_M(Request request, SERBFarmacologico& serbf) {
    Browse w("Vademecum", request, serbf, SERBFarmacologico::keyserbf01);
    w.rows.column("Farmacológico", serbf.farmacologico, "s60");
    w.locator(locate);
    return pickFrom(w, "No hay grupos farmacológicos registrados");
}

}  // namespace shop
