/*
 * Ties the names of the set-up windows to the functions that open them; the list of printer models
 * gets no name here.
 */
#include "mainprog/configuration/configuration.h"

#include "data/menu/registry.h"

namespace shop::mainprog {

void registerConfiguration() {
    registerProcedure("UpdateParameML", UpdateParameML);
    registerProcedure("Update_Form_RD", Update_Form_RD);
    registerProcedure("UpdateParaEstacion", UpdateParaEstacion);
    registerProcedure("FacturaElectronicaConfig", FacturaElectronicaConfig);
}

}  // namespace shop::mainprog
