#pragma once
#include "data/tables/zonas.h"
#include "runtime/windows/window.h"

/** Zones of customers: the list that maintains them and that customer forms choose from, and the form of one zone. */
bool Zonas_Brw(ui::Request request, Zonas& zon);
bool Update_Zonas(ui::Request request, Zonas& zon);
