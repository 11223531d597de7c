/*
 * Maintains the withholding concepts and lets other forms choose one. The form repeats one set of
 * fields on four tabs, one for each class of payee, and the maintenance list opens it for its
 * rows. The picker shows the same table without a form, so it changes nothing.
 */
#include "data/lookups/lookups.h"
#include "data/tables/conceptosret.h"
#include "runtime/windows/browse.h"

using namespace ui;

namespace shop {

bool Conceptosret_Frm(Request request, ConceptosRet& ret) {
    Form w("Conceptos de Retención", request, ret);
    w.titles("Incluyendo Conceptos de Retención", "Modificando Conceptos de Retención");
    w.entry("Código:", ret.codret).required();
    w.entry("Descripción:", ret.nombre, "s40").required();
    w.check("¿Cálculos automáticos?", ret.automatizar);
    w.check("¿Activar correlativo particular?", ret.activarcorrelativo);
    // Asked again while the form is open, so the number appears as soon as the box above is
    // ticked.
    w.entry("Próximo número retención:", ret.proximocorrelativo, "n6").showIf([&] { return ret.activarcorrelativo; });
    // The first text is the prefix of the fields in the record, the second the caption of the tab;
    // they differ in case for the last two.
    for (const auto& [payee, tab] : {std::pair("PNR", "PNR"), {"PJD", "PJD"}, {"PNNR", "PNnR"}, {"PJND", "PJnD"}}) {
        // Builds the field's name from both parts, as "PNR_" + "APLICAR" = "PNR_APLICAR". Names
        // are resolved at run time, so the compiler will not notice a misspelt one.
        const auto field = [&, prefix = std::string(payee) + '_'](const char* name) {
            return ret.field(prefix + name);
        };
        w.tab(tab);
        w.entry("% retención:", field("PORRETENCION"), "n6.2");
        w.option("Aplicar como base de cálculo:", field("APLICAR"),
                 {{"Base Imponible", 0}, {"Total más impuestos", 1}});
        w.entry("Aplicar a montos mayores a:", field("MONTOMAYORA"), "n-17.2");
        w.entry("Sustraendo:", field("SUSTRAENDO"), "n-17.2");
        w.entry("Clasificación:", field("CLASIFICACION"));
        w.entry("Referencia:", field("REFERENCIA"));
    }
    return w.run();
}

bool ConceptosRet_brw(Request request, ConceptosRet& ret) {
    Browse w("Conceptos de retención", request, ret, ConceptosRet::keyret01, Conceptosret_Frm);
    w.rows.column("Código", ret.codret);
    w.rows.column("Descripción", ret.nombre, "s40");
    w.locator();
    return w.run();
}

bool SeleccConceptosRet(Request request, ConceptosRet& ret) {
    Browse w("Conceptos de retención", request, ret, ConceptosRet::keyret01);
    w.rows.column("", ret.automatizar).tick();
    w.rows.column("Código", ret.codret);
    w.rows.column("Descripción", ret.nombre, "s40");
    return w.run();
}

}  // namespace shop
