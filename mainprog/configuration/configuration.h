#pragma once
#include "runtime/windows/window.h"

struct TiposImpresora;

/** The windows in which a shop is set up. Each returns true when the user accepted it. */
namespace shop::mainprog {

bool UpdateParameML();            // the company
bool Update_Form_RD();            // its fiscal sequences in the Dominican Republic
bool UpdateParaEstacion();        // this station
bool FacturaElectronicaConfig();  // its electronic invoices

/** The models of fiscal printers. */
bool TiposImpresora_Brw(ui::Request request, TiposImpresora& timp);
bool TiposImpresora_Frm(ui::Request request, TiposImpresora& timp);

/** Puts these windows into the menu. */
void registerConfiguration();

}  // namespace shop::mainprog
