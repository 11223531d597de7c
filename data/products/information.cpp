/*
 * Loads one product and the rows that belong to it into a single holder, then builds a window of
 * four pages over that holder. The rows are read before any control is made, and the page builders
 * bind controls to the holder's fields, so the holder has to live as long as the window runs.
 * Costs and margins are added only where may::seeCosts() allows it. The commands pass the product
 * code on to the photo, kit, statistics and movement windows.
 */
#include "data/products/information.h"

#include "data/company/session.h"
#include "data/money.h"
#include "data/products/details.h"
#include "data/products/fields.h"
#include "data/products/prices.h"
#include "data/tables/atributos.h"
#include "data/tables/atributosxproducto.h"
#include "data/tables/departml.h"
#include "data/tables/inventim.h"
#include "data/tables/movprod.h"
#include "data/tables/propro.h"
#include "data/users/permissions.h"
#include "runtime/store/records.h"
#include "runtime/windows/window.h"

using namespace ui;

namespace shop {

namespace {

/** The rows about one product that the window shows. */
struct Product {
    // The product is read first because the keys of the other rows come from it: its category code
    // finds the department, and its own code finds the import and last-movement rows.
    explicit Product(const std::string& code) : inv(productCoded(code)) {
        dep.codigo = inv.codigo;
        qv::getOrClear(dep);
        category = inv.codigo + "  " + dep.nombre;
        imp.codpro = mprd.codpro = inv.codpro;
        qv::getOrClear(mprd, MOVPROD::key_mprd02);
        // Only imported products have their reference prices looked up. For the others the row is
        // cleared, which also wipes the key set above.
        if (inv.tippro)
            qv::getOrClear(imp);
        else
            imp.clear();
        // The rate has to be zeroed before the record goes to hasTax and priceWithTax, or they
        // would still see the stored rate. Only this copy changes, since nothing here stores it.
        if (inv.exento) inv.imppor = 0;
        stock = totalStock(inv);
        // Prices are numbered from 1 and the array from 0, so withTax[0] holds price 1. Without
        // tax the loop ends at once and the three values stay as they were constructed.
        for (int i = 0; i < 3 && hasTax(inv); ++i) withTax[i] = priceWithTax(inv, i + 1);
    }
    // Must stay declared above `origin`, whose initializer reads inv.tippro; members are
    // initialized in the order of declaration.
    InventML inv;
    DepartML dep;
    InventIm imp;
    MOVPROD mprd;
    std::string category, origin = inv.tippro ? "Importado" : "Nacional";
    Money withTax[3];
    qv::Decimal<3, 17> stock;
};

/** Adds the product's code and descriptions, which stand above all pages. */
void addNames(Window& w, InventML& inv) {
    w.text("Código:", inv.codpro).tone(Tone::accent);
    w.text("Descripción:", inv.descrip1);
    // Empty description lines are skipped, so a product with a single line leaves no gap in the
    // window.
    for (const auto line : {&inv.descrip2, &inv.descrip3})
        if (!line->empty()) w.text("", *line);
}

void addGeneral(Window& w, Product& p) {
    InventML& inv = p.inv;
    w.column(5);
    w.image(inv.foto).size(0, 110).hidden(inv.foto.empty());
    w.group();
    w.text(categoryCaption(1) + ":", p.category).size(240);
    w.text(categoryCaption(2) + ":", inv.grupoinv);
    w.text(categoryCaption(3) + ":", inv.lineainv);
    w.text("Referencia:", inv.codref);
    w.text("Código fabricante:", inv.codfabricante);
    w.text("Unidad Empaque:", inv.unidad).size(50);
    w.text("Cantidad:", inv.cantempaque, "n11.2").size(70).beside();
    w.text("Tipo Producto:", p.origin);
    // The flags are evaluated once, while the page is built. The warranty mark also asks for
    // serials, so a product with garantia set but usaserial unset shows neither of the first two
    // marks.
    const std::pair<bool, const char*> marks[] = {{inv.usaserial, "Con seriales"},
                                                  {inv.usaserial && inv.garantia, "Seriales con garantía"},
                                                  {inv.procompuesto, "Kit o producto compuesto"},
                                                  {inv.pvpporescala, "Precios por escala"},
                                                  {inv.activarcomxmonto, "Comisiones de venta por monto"}};
    for (const auto& [holds, words] : marks)
        if (holds) w.text(words).tone(Tone::accent);
}

void addPrices(Window& w, Product& p) {
    InventML& inv = p.inv;
    // Gathers the three separate fields so that the row below can pick them by index.
    const qv::Variable references[] = {p.imp.precio1, p.imp.precio2, p.imp.precio3};
    w.group("Precios");
    for (int i = 0; i < 3; ++i) {
        // The field tables hold pointers to members and count from 0, while priceName counts from
        // 1: index 2 pairs with the name of price 3.
        w.text(priceName(i + 1) + ":", inv.*priceFields[i], "n-16.2").size(100);
        // A margin beside its price would give the cost away, so it needs the same permission as
        // the cost group.
        if (may::seeCosts()) w.text("Utilidad:", inv.*marginFields[i], "n-9.2").size(56).beside();
        w.text("Con " + glo->idimpuesto + ":", p.withTax[i], "n-16.2").size(100).beside();
    }
    // The flag is tested here and again in the loop condition, so without scale prices neither the
    // group nor its rows are added.
    if (inv.pvpporescala) w.group("Escala desde - hasta");
    for (int i = 0; i < 3 && inv.pvpporescala; ++i) {
        w.text(priceName(i + 1) + ":", inv.*fromFields[i]);
        w.text("hasta:", inv.*toFields[i]).beside();
    }
    // Lays out three values side by side under a title. The caller supplies the value for an index
    // from 0 to 2, which lets reference prices and commissions share the layout.
    const auto inRow = [&](const std::string& title, const auto& valueOf) {
        w.group(title);
        for (int i = 0; i < 3; ++i) w.text(priceName(i + 1) + ":", valueOf(i), "n-14.2").size(80).beside();
    };
    if (inv.tippro) inRow("Precio Referencial", [&](int i) { return references[i]; });
    if (inv.activarcomxmonto)
        inRow(inv.escomisporcent ? "Comisión en %" : "Comisión",
              [&](int i) { return qv::Variable(inv.*commissionFields[i]); });
}

// Does not check permission itself; the caller does so before adding this group.
void addCosts(Window& w, InventML& inv) {
    w.group("Costos");
    w.text("Costo Actual:", inv.costoact, "n-16.2").size(100);
    if (inv.tippro) w.text("Factor cambio:", inv.cambioext, "n-16.2").size(100).beside();
    w.text("Costo Promedio:", inv.costopro, "n-16.2").size(100);
    if (inv.tippro) w.text("Último costo:", inv.costoext, "n-16.2").size(100).beside();
    w.text("Costo Anterior:", inv.costoant, "n-16.2").size(100);
}

void addStockAndTaxes(Window& w, Product& p) {
    InventML& inv = p.inv;
    const Warehouses warehouses;
    const std::string picture = dct->maskcant;
    w.column();
    w.group("Existencias por almacén");
    // One index selects the caption, stock and place of a warehouse, so the three must list the
    // warehouses in the same order.
    for (int i = 0; i < 5; ++i) {
        w.text(warehouses.caption(i), inv.*stockFields[i], picture);
        w.text("", inv.unidad).beside().size(40).tone(Tone::muted);
        if (inv.usaserial) w.text("Ubicación:", inv.*placeFields[i]).beside();
    }
    w.text("Total Existencias:", p.stock, picture).tone(Tone::accent);
    w.text("", inv.unidad).beside().size(40).tone(Tone::muted);
    w.column();
    w.group("Límites");
    w.text("Existencia mínima del producto:", inv.eximinima, picture);
    w.text("Existencia máxima del producto:", inv.eximaxima, picture);
    w.group("Impuestos");
    if (inv.exento)
        w.text("Exento");
    else
        w.text(glo->idimpuesto + ":", inv.imppor, "n6.2");
    // The second and third taxes depend on the company settings alone, so they are shown for an
    // exempt product too.
    if (dct->actimp2) w.text(dct->idimpuesto2 + ":", inv.imppor2, "n6.2");
    if (dct->actimp3) w.text(dct->idimpuesto3 + ":", inv.imppor3, "n6.2");
}

void addLastMoves(Window& w, MOVPROD& mprd) {
    w.column();
    w.group("Última compra");
    w.text("Fecha de la última compra:", mprd.fecultcomp, "d06b");
    w.text("Número de la última compra:", mprd.numultcompra);
    w.text("Cantidad última Compra:", mprd.cantultcomp, dct->maskcant);
    w.text("Proveedor última compra:", mprd.idprovee);
    w.text("", mprd.nomprovee);
    w.text("Nombre del responsable:", mprd.nomrespons);
    w.column();
    w.group("Última venta");
    w.text("Fecha de la última Venta:", mprd.fecultvent, "d06b");
    w.text("Número de la última venta:", mprd.numultvent);
    w.text("Cantidad última Venta:", mprd.cantultvent, dct->maskcant);
    w.text("Código del cliente última venta:", mprd.idclien);
    w.text("", mprd.nomcliente);
    w.text("Nombre del Vendedor:", mprd.nomvendedor);
}

// Uses records of its own, so moving through the components leaves the product shown in the window
// behind untouched.
void showParts(const std::string& kit) {
    ProPro rpp;
    InventML part;
    Window w("Componentes");
    List& rows = w.list(rpp, ProPro::keyrpp01);
    // Each component row finds its product through codpropro, which supplies the description; the
    // code and quantity come from the component row itself.
    rows.view().join(part, {{part.codpro, rpp.codpropro}}).only(rpp.codpro, std::string(kit));
    rows.column("Código", rpp.codpropro);
    rows.column("Descripción", part.descrip1).rows(8);
    rows.column("Cantidad", rpp.cantidad, dct->maskcant);
    w.cancel("&Salir");
    w.run();
}

}  // namespace

void ConsultaInfoProducto(const std::string& product) {
    Product p(product);
    // A record number of zero means the code was not found, so the user gets a message and no
    // window is built.
    if (!p.inv.rid) return message("El producto " + product + " ya no existe.");
    AtributosxProducto pca;
    Atributos atr;
    // Taken once, so both commands below count from the same day even if the window stays open
    // past midnight.
    const qv::Date today = qv::Date::today();

    Window w("Consultando Producto");
    addNames(w, p.inv);
    w.tab("&1) Datos Generales");
    addGeneral(w, p);
    w.column(6);
    if (hasPrices(p.inv)) addPrices(w, p);
    if (may::seeCosts()) addCosts(w, p.inv);
    w.tab("&2) Existencias-Impuestos");
    addStockAndTaxes(w, p);
    w.tab("&3) Atributos del producto");
    List& attributes = w.list(pca, AtributosxProducto::keypca01);
    // Limits the rows to this product and takes each label from the attribute with the same id.
    attributes.view().join(atr, {{atr.id, pca.id}}).only(pca.codpro, p.inv.codpro.str());
    attributes.column("Código", pca.id, "n06b");
    attributes.column("Etiqueta", atr.etiqueta);
    attributes.column("Valor", pca.valor);
    w.tab("&4) Movimientos");
    addLastMoves(w, p.mprd);
    w.tab("");

    auto& photo = w.command("Ampliar ima&gen", [&] { MuestraFoto(p.inv.foto); });
    photo.icon("image").tip("Expande la foto del producto|[F10]").enable(!p.inv.foto.empty());
    // The key posts the command instead of opening the photo itself, so button and key share one
    // handler.
    w.on(key::F10, [&] { w.post(photo); });
    if (p.inv.procompuesto) {
        auto& kit = w.command("&Componentes", [&] { showParts(p.inv.codpro); }).icon("package").tip("[F6]");
        w.on(key::F6, [&] { w.post(kit); });
    }
    // Opens at the year of the day 30 days ago. On 10 January that day is 11 December, so the
    // previous year is shown, which has more to tell than a year just begun.
    auto& months = w.command("&Estadísticas", [&] { InfoEstadisticaProducto(product, (today - 30).year()); });
    months.icon("chart-column").tip("Ver estadísticas del producto").hidden(!dct->veresta);
    auto& moves = w.command("&Movimientos", [&] { InfoConsultaMovProHisFechas(product, today - 30, today); });
    moves.icon("history").tip("Ver movimientos del producto");
    w.cancel("&Aceptar").main();
    w.run();
}

}  // namespace shop
