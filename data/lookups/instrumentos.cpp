/*
 * Maintains the means of payment and offers them for selection. Tarjetas_Brw edits rows through
 * Tarjetas_Frm; the other two lists pass no form and only pick. The function stored by the form
 * decides which rows SeleccTarjeta shows.
 */
#include "data/lookups/lookups.h"
#include "data/tables/tipostar.h"
#include "runtime/windows/browse.h"

using namespace ui;

namespace shop {

bool Tarjetas_Frm(Request request, TiposTar& tar) {
    Form w("Medios de pago", request, tar);
    w.entry("Código:", tar.codtar).required().tip("Código");
    w.entry("Nombre:", tar.nombre, "s40").required().tip("Indique el Nombre");
    // The numbers are what the table stores. The filter in SeleccTarjeta relies on them, so an
    // entry may be moved or reworded but must keep its number.
    w.option("Función del instrumento:", tar.funcion,
             {{"T. Crédito", 0}, {"Cheque", 1}, {"Depósito", 2}, {"T. Débito", 3}, {"Otros", 4}, {"Cupón", 5}})
        .tip("Funciona como tarjeta, cheque, depósito u otro medio");
    w.entry("% retención:", tar.porret, "n6.2b").tip("Porcentaje de Retención");
    w.leaves("&Salir");
    return w.run();
}

bool Tarjetas_Brw(Request request, TiposTar& tar) {
    Browse w("Instrumentos de pago", request, tar, {}, Tarjetas_Frm);
    w.rows.column("Código", tar.codtar);
    w.rows.column("Nombre", tar.nombre, "s40");
    w.order("&1) Por código", TiposTar::keytar01);
    w.order("&2) Por descripción", TiposTar::keytar02);
    return w.run();
}

bool SeleccTarjeta(Request request, TiposTar& tar) {
    Browse w("Instrumentos de pago", request, tar, TiposTar::keytar01);
    w.rows.column("Código", tar.codtar);
    w.rows.column("Descripción", tar.nombre, "s40");
    // Keeps credit cards (0) and debit cards (3), so a cheque (1) or a coupon (5) does not appear.
    w.rows.where("tarjetas", "FUNCION = 0 OR FUNCION = 3");
    return w.run();
}

// Has no filter, so every means of payment can be chosen here, cards included.
bool SeleccInstrumento1(Request request, TiposTar& tar) {
    Browse w("Instrumento de pago", request, tar, TiposTar::keytar01);
    w.rows.column("Código", tar.codtar);
    w.rows.column("Descripción", tar.nombre, "s40");
    return w.run();
}

}  // namespace shop
