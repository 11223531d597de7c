/*
 * Lists the printer models and edits them. The Browse gets TiposImpresora_Frm as the form for its
 * rows, and both work on the caller's `timp`, to which the columns and entries are bound.
 */
#include "data/tables/tiposimpresora.h"
#include "mainprog/configuration/configuration.h"
#include "runtime/windows/browse.h"

using namespace ui;

namespace shop::mainprog {

bool TiposImpresora_Frm(Request request, TiposImpresora& timp) {
    Form w("Tipo de impresora", request, timp);
    // The model number may be changed here, so it can meet one that exists already; `taken` holds
    // the message for that.
    w.titles("Agregando", "Modificando").keyMayChange().taken("Ya existe una impresora con ese número de modelo.");
    w.entry("Fabricante:", timp.fabricante);
    w.entry("País:", timp.paisimpfiscal);
    w.entry("Modelo:", timp.modeloimpfiscal, "n_3").required();
    w.entry("Nombre:", timp.nombreimpfiscal);
    return w.run();
}

bool TiposImpresora_Brw(Request request, TiposImpresora& timp) {
    // The list opens by keytimp02, the same key as the first order below.
    Browse w("Impresoras disponibles", request, timp, TiposImpresora::keytimp02, TiposImpresora_Frm);
    w.order("&1) Por Descripción", TiposImpresora::keytimp02)
        .order("&2) Por Fabricante", TiposImpresora::keytimp04)
        .order("&3) Por País", TiposImpresora::keytimp03);
    w.rows.column("Fabricante", timp.fabricante).width(22);
    w.rows.column("Pais", timp.paisimpfiscal).width(16);
    w.rows.column("Nombre", timp.nombreimpfiscal).width(40);
    w.rows.column("Modelo", timp.modeloimpfiscal, "n_3");
    w.selectButton.caption("&Seleccionar");
    w.exitButton.caption("&Cerrar");
    return w.run();
}

}  // namespace shop::mainprog
