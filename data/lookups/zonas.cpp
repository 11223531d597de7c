#include "data/lookups/lookups.h"

#include "data/tables/zonas.h"
#include "runtime/windows/browse.h"

using namespace ui;

namespace shop {

bool Update_Zonas(Request request, Zonas& zon) {
    Form w("Datos zona", request, zon);
    w.entry("&Código:", zon.codzon).required().tip("Código");
    w.entry("&Nombre:", zon.nombre, "s40").tip("Indique el Nombre");
    return w.run();
}

bool Zonas_Brw(Request request, Zonas& zon) {
    Browse w("Zonas", request, zon, Zonas::keyzon01, Update_Zonas);
    w.rows.column("Código", zon.codzon);
    w.rows.column("Nombre", zon.nombre, "s40");
    w.locator().tip("Nombre de Zona");
    return w.run();
}

}  // namespace shop
