#pragma once
#include "runtime/windows/window.h"

struct ProCliML;
struct SERBaremosA;
struct SERBFarmacologico;
struct SERBLaboratorios;
struct SERBPrincipioAct;
struct Servidores;

namespace shop {

// The lists that a clinic only chooses from. They work like those of data/lookups/lookups.h.

bool Selecct_Paciente_Alias_SER(ui::Request request, ProCliML& pro);  // among the customers
bool Selecct_Especialista_SER(ui::Request request, Servidores& svd);  // among all service providers
bool Seleccionar_Baremos_EX(ui::Request request, SERBaremosA& bara);  // tariff scales

// What medicines are classed by
bool SelectSERBLaboratorios_M(ui::Request request, SERBLaboratorios& serbl);
bool SelectSERBPrincipioAct_M(ui::Request request, SERBPrincipioAct& serbp);
bool SelectSERBFarmacologico_M(ui::Request request, SERBFarmacologico& serbf);

}  // namespace shop
