/*
 * Builds the form of a seller or collector and three lists of them: one that maintains the rows
 * and two that only pick one. The form spreads over four tabs, and the helpers at the top fill the
 * commission tabs by putting column names together from a prefix and a suffix, so sales and
 * collections share one layout. Entries are tied to the caller's record, which therefore carries
 * what the user typed. The last list also leaves its choice in the session as a range of codes.
 */
#include "data/tables/vendedores.h"

#include "data/company/format_files.h"
#include "data/company/session.h"
#include "data/lookups/lookups.h"
#include "data/lookups/photo.h"
#include "runtime/windows/browse.h"

using namespace ui;

namespace shop {

namespace {

/** Adds the entries for the commission on sales ("PORVEN") or on collections ("PORCOB"), one for each price. */
void addPercentages(Form& w, Vendedores& ven, const std::string& on) {
    const auto entry = [&](const std::string& caption, const char* price) {
        // The two parts make the column name: PORVEN and P1 give PORVENP1. A new suffix needs such
        // a column under both prefixes, as this runs once for sales and once for collections.
        w.entry(caption + ":", ven.field(on + price), "n6.2");
    };
    entry("% por debajo del mínimo", "BAJO");
    // The three price captions use the shop's own titles as they are when the form is built. With
    // "Mayor" as the first title, this one reads "% a Mayor:".
    entry("% a " + glo->titprecio1.str(), "P1");
    entry("% a " + glo->titprecio2.str(), "P2");
    entry("% a " + glo->titprecio3.str(), "P3");
    entry("% por servicio", "SER");
    entry("% genéricos", "GEN");
}

/** Adds the entries for five ranges of amounts: "TCR" of collections, "TVR" of sales. */
void addRanges(Form& w, Vendedores& ven, const std::string& of, const std::string& name) {
    for (const char* number : {"1", "2", "3", "4", "5"}) {
        // For "TVR" and number 1 the three columns are TVR1D, TVR1H and TVR1CAL: the lower bound,
        // the upper bound and the factor of one range.
        w.entry("Rango de " + name + " " + number + " desde:", ven.field(of + number + "D"), "n-14.2");
        w.entry("Hasta:", ven.field(of + number + "H"), "n-14.2").beside();
        w.entry("Factor:", ven.field(of + number + "CAL"), "n-14.2").beside().tip("En porcentaje, 0.05 es 5 %");
    }
}

/** The search begins at the clinic's format while the seller has none. */
bool chooseInvoiceFormat(Vendedores& ven) {
    std::string file = formatFile(ven.nombreformatofac.str(), "FacturaClinica");
    // A cancelled choice leaves before the record is touched, so the previous format stays.
    if (!chooseFile(file, "Elegir formato", "Formatos (*.rpt)")) return false;
    // The record keeps the name as storedFormatName gives it, and formatFile turns it back into a
    // file for the next search.
    ven.nombreformatofac = storedFormatName(file);
    return true;
}

}  // namespace

bool Vendedores_New_Upd(Request request, Vendedores& ven) {
    // Both texts of a choice are the same, so the record holds the very word that the user sees,
    // such as "Porcentaje".
    const std::vector<Choice> kinds{{"Monto", "Monto"}, {"Porcentaje", "Porcentaje"}};
    Form w("Mantenimiento vendedor - cobrador", request, ven);
    w.tab("&1) Datos generales");
    w.column(3);
    w.group("Identificación");
    // Kept because the photo field below names the picture after this code.
    auto& code = w.entry("Código:", ven.codven).required();
    w.entry("Nombre:", ven.nombre).required();
    w.entry("Dirección:", ven.direcc1, "s40").tip("Indique la primera línea de la dirección");
    w.entry("", ven.direcc2, "s40").tip("Indique la segunda línea de la dirección");
    w.entry("Teléfonos:", ven.numtel);
    w.entry("Fax:", ven.numfax);
    w.entry("Dirección E-Mail:", ven.dircorreo);
    w.entry("Clase:", ven.clase);
    auto& format = w.entry("Formato de factura:", ven.nombreformatofac).size(280);
    // The result tells the entry whether a format was chosen. The function refers to the caller's
    // record, which outlives the window.
    format.pick([&] { return chooseInvoiceFormat(ven); });
    format.tip(
        "Sus facturas se imprimen con este formato en vez del de la estación.|En una clínica: FacturaClinica.rpt");
    w.column(1);
    // The letter goes before the code in the picture's name: the code "V 1" gives "VV 1.bmp". The
    // message appears when a photo is asked for before there is a code.
    addPhotoField(w, ven.foto, code, {'V', "Indique el identificador del vendedor."});
    w.tab("&2) Cálculo simple de comisiones");
    w.group("Comisión por ventas");
    addPercentages(w, ven, "PORVEN");
    w.column();
    w.group("Comisión por cobranza");
    addPercentages(w, ven, "PORCOB");
    w.tab("&3) Comisión por tabla de cobranza");
    w.group();
    w.check("¿Usa tabla de cobros?", ven.usatabcobros);
    w.option("Tipo de cálculo:", ven.tipocalculocobro, kinds);
    addRanges(w, ven, "TCR", "cobro");
    w.tab("&4) Comisión por tabla de ventas");
    w.group();
    w.check("¿Usa tabla de ventas?", ven.usatablaventas);
    w.option("Tipo de cálculo:", ven.tipocalculoventa, kinds);
    addRanges(w, ven, "TVR", "ventas");
    w.inUse("Hay clientes con este vendedor, no puede ser eliminado.");
    return w.run();
}

bool Vendedores_New_Brw(Request request, Vendedores& ven) {
    Browse w("Vendedores y cobradores", request, ven, Vendedores::keyven01, Vendedores_New_Upd);
    w.rows.column("Código", ven.codven);
    w.rows.column("Nombre", ven.nombre);
    w.locator().tip("Código del vendedor");
    w.consults();
    w.exitButton.caption("&Cerrar");
    w.column();
    // The picture is tied to the same record as the columns.
    w.image(ven.foto).size(180, 180);
    return w.run();
}

// Without a form the list can only pick. Its search goes by name, although the rows are in the
// order of keyven01.
bool SelectVendedor(Request request, Vendedores& ven) {
    Browse w("Seleccione un vendedor", request, ven, Vendedores::keyven01);
    w.rows.column("Código", ven.codven);
    w.rows.column("Nombre del vendedor", ven.nombre);
    w.search(ven.nombre, "Indique la descripción del vendedor a buscar.");
    return w.run();
}

bool SeleccVendedores(Request request, Vendedores& ven) {
    Browse w("Vendedores y cobradores", request, ven, Vendedores::keyven01);
    w.rows.column("Código", ven.codven);
    w.rows.column("Descripción", ven.nombre);
    w.locator();
    w.search(ven.nombre, "Indique la descripción del vendedor a buscar.");
    // The window can also end with true when a list opened for maintenance is closed, so only a
    // Select request counts as a choice.
    const bool chosen = w.run() && request == Request::Select;
    // Both bounds get the chosen code, so V01 gives the range V01 to V01. They are also set when
    // nothing is chosen, which keeps an earlier choice from lingering in the session.
    glo->codvendes = chosen ? ven.codven.str() : "";
    glo->codvenhas = chosen ? ven.codven.str() : "ZZZZZZZZZZZ";
    return chosen;
}

}  // namespace shop
