/*
 * Edits the numbering of invoices and credit notes in the company record, one group of entries for
 * each kind of customer. The entries are bound to the local `par`, so typed values reach the
 * stored company only when "Aceptar" passes it to saveCompany.
 */
#include <string>

#include "data/company/company_editing.h"
#include "mainprog/configuration/configuration.h"

namespace shop::mainprog {

namespace {

/** The sequences of invoices and credit notes for one kind of customer, whose fields end in `kind`. */
void addSequences(ui::Window& w, ParameML& par, const char* title, const std::string& kind) {
    const struct {
        const char *document, *prefix, *next;
    } sequences[] = {{"FAC_", "Prefijo Factura:", "Próxima Factura:"},
                     {"NC_", "Prefijo Nota Crédito:", "Próxima Nota crédito:"}};
    constexpr int width = 130;
    w.group(title);
    for (const auto& sequence : sequences) {
        // Record fields are found by name: "FAC_" and "CONFIN" give PREFAC_CONFIN for the prefix,
        // NROFAC_CONFIN for the next number, and NROFAC_CONFIN_D and NROFAC_CONFIN_H for the
        // range. A new kind needs all eight such fields.
        const std::string name = sequence.document + kind;
        w.entry(sequence.prefix, par.field("PRE" + name)).size(width);
        w.entry(sequence.next, par.field("NRO" + name), "n_8").size(width).beside();
        w.entry("Desde:", par.field("NRO" + name + "_D"), "n_8").size(width);
        w.entry("Hasta:", par.field("NRO" + name + "_H"), "n_8").size(width).beside();
    }
}

}  // namespace

bool Update_Form_RD() {
    ParameML par = company();
    ui::Window w("Parámetros Generales RD");
    w.entry("Nombre empresa:", par.nombre);
    w.tab("Correlativos &RD");
    addSequences(w, par, "Consumidor final", "CONFIN");
    w.column();
    addSequences(w, par, "Contribuyente (Crédito Fiscal)", "CONTRI");
    w.band();
    addSequences(w, par, "Gubernamental", "GUBER");
    w.column();
    addSequences(w, par, "Regimen Especial", "REGESP");
    w.tab("");
    w.save("&Aceptar", [&] { return saveCompany(par); });
    w.cancel("&Cancelar");
    return w.run();
}

}  // namespace shop::mainprog
