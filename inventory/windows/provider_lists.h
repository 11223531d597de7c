#pragma once

namespace shop::inventory {

// The service providers as a clinic and a gym keep them. Both lists show all of them.

void Servidores_Medicos_Brw();
void Servidores_GYM_Brw();

}  // namespace shop::inventory
