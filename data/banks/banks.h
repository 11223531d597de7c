#pragma once
#include "runtime/windows/window.h"

/** Bank accounts of the company: the list that maintains them, their form, and the lists that payments choose from. */
struct Bancos;
bool Bancos_Brw(ui::Request request, Bancos& ban);
bool Bancos_Frm(ui::Request request, Bancos& ban);

/** The book of the account that the record names. */
struct Movbanco;
bool MovimientosBanco_Brw(ui::Request request, Movbanco& mov);

/** Two of them asked for at once: each in a record of its own, as Bancos other("ABAN1"). */
bool SeleccBanco(ui::Request request, Bancos& ban);
inline constexpr auto SeleccBancoInstru1 = &SeleccBanco;
inline constexpr auto SeleccBancoInstru2 = &SeleccBanco;
bool SeleccBancoInterno(ui::Request request, Bancos& ban);  // those of internal use
