#pragma once
#include "runtime/windows/window.h"

struct SERMMedicamentos;
struct Servidores;

namespace shop::inventory {

/** A specialist's own medicines beside the general list, from which he copies them. The general list is only read. */
void Vademecum_Medico_Brw(const Servidores& specialist);
/** One medicine of his list. */
bool Vademecum_M_Form(ui::Request request, SERMMedicamentos& sermm, const Servidores& specialist);

}  // namespace shop::inventory
