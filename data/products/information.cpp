#include "data/products/information.h"

#include "data/company/session.h"
#include "data/products/details.h"
#include "data/products/prices.h"
#include "data/tables/atributos.h"
#include "data/tables/atributosxproducto.h"
#include "data/tables/departml.h"
#include "data/tables/inventim.h"
#include "data/tables/movprod.h"
#include "data/tables/propro.h"
#include "runtime/store/records.h"
#include "runtime/windows/window.h"

using namespace ui;

namespace {

/** The rows about one product that the window shows. */
struct Product {
    explicit Product(const std::string& code) {
        inv.codpro = code;
        qv::getOrClear(inv);
        dep.codigo = inv.codigo;
        qv::getOrClear(dep);
        imp.codpro = mprd.codpro = inv.codpro;
        qv::getOrClear(mprd, MOVPROD::key_mprd02);
        if (inv.tippro)
            qv::getOrClear(imp);
        else
            imp.clear();
        if (inv.exento) inv.imppor = 0;
        stock = totalStock(inv);
        for (int i = 0; i < 3 && inv.imppor; ++i) withTax[i] = priceWithTax(inv, i + 1);
    }
    InventML inv;
    DepartML dep;
    InventIm imp;
    MOVPROD mprd;
    Prices::Amount withTax[3];
    qv::Decimal<3, 17> stock;
};

std::string caption(const std::string& text) { return text.empty() ? text : text + ":"; }

void general(Window& w, Product& p) {
    InventML& inv = p.inv;
    w.column(5);
    w.image(inv.foto).size(0, 130).hidden(inv.foto.empty());
    w.group();
    w.text("Código:", inv.codpro);
    w.text("Descripción:", inv.descrip1);
    for (const auto line : {&inv.descrip2, &inv.descrip3})
        if (!line->empty()) w.text("", *line);
    w.text(caption(dct->nomcat1), p.dep.nombre);
    w.text(caption(dct->nomcat2), inv.grupoinv);
    w.text(caption(dct->nomcat3), inv.lineainv).beside();
    w.text("Referencia:", inv.codref);
    w.text("Código fabricante:", inv.codfabricante).beside();
    w.text("Unidad Empaque:", inv.unidad);
    w.text("Cantidad", inv.cantempaque, "n11.3").beside();
    w.text(inv.tippro ? "Producto importado" : "Producto nacional");
    const std::pair<bool, const char*> marks[] = {{inv.usaserial, "Con seriales"},
                                                  {inv.usaserial && inv.garantia, "Seriales con garantía"},
                                                  {inv.procompuesto, "Kit o producto compuesto"},
                                                  {inv.pvpporescala, "Precios por escala"},
                                                  {inv.activarcomxmonto, "Comisiones de venta por monto"}};
    for (const auto& [holds, words] : marks)
        if (holds) w.text(words).tone(Tone::accent);
}

void prices(Window& w, Product& p) {
    InventML& inv = p.inv;
    const bool costs = dct->vercostoinfovent || dct->modifcostos;
    const std::string titles[] = {glo->titprecio1, glo->titprecio2, glo->titprecio3};
    qv::Variable price[] = {inv.precio1, inv.precio2, inv.precio3};
    qv::Variable margin[] = {inv.utilprecio1, inv.utilprecio2, inv.utilprecio3};
    qv::Variable reference[] = {p.imp.precio1, p.imp.precio2, p.imp.precio3};
    qv::Variable scale[] = {inv.descala1, inv.hescala1, inv.descala2, inv.hescala2, inv.descala3, inv.hescala3};
    qv::Variable commission[] = {inv.montocom1, inv.montocom2, inv.montocom3};
    w.column(6);
    if (inv.codigo != "9999") {
        w.group("Precios");
        for (int i = 0; i < 3; ++i) {
            w.text(caption(titles[i]), price[i], "n-16.2");
            w.text("Con " + glo->idimpuesto + ":", p.withTax[i], "n-16.2").beside();
            if (costs) w.text("Utilidad:", margin[i], "n-9.2").beside();
        }
        if (inv.tippro)
            for (int i = 0; i < 3; ++i)
                w.text("Precio Referencial " + std::to_string(i + 1) + ":", reference[i], "n-16.2");
        if (inv.pvpporescala)
            for (int i = 0; i < 3; ++i) {
                w.text("Escala " + std::to_string(i + 1) + " desde:", scale[2 * i]);
                w.text("hasta:", scale[2 * i + 1]).beside();
            }
        if (inv.activarcomxmonto)
            for (int i = 0; i < 3; ++i) w.text("Comisión " + std::to_string(i + 1) + ":", commission[i], "n-14.2");
    }
    if (costs) {
        w.group("Costos");
        w.text("Costo Actual:", inv.costoact, "n-16.2");
        w.text("Costo Promedio:", inv.costopro, "n-16.2").beside();
        w.text("Costo Anterior:", inv.costoant, "n-16.2");
        if (inv.tippro) {
            w.text("Factor cambio:", inv.cambioext, "n-16.2");
            w.text("Último costo:", inv.costoext, "n-16.2").beside();
        }
    }
}

void stockAndTaxes(Window& w, Product& p) {
    InventML& inv = p.inv;
    const Warehouses warehouses;
    const std::string picture = dct->maskcant;
    qv::Variable stock[] = {inv.existencia, inv.existencia2, inv.existencia3, inv.existencia4, inv.existencia5};
    qv::Variable place[] = {inv.ubicacion1, inv.ubicacion2, inv.ubicacion3, inv.ubicacion4, inv.ubicacion5};
    w.column();
    w.group("Existencias por almacen");
    for (int i = 0; i < 5; ++i) {
        w.text("0" + std::to_string(i + 1) + "  " + warehouses.names[i], stock[i], picture);
        if (inv.usaserial) w.text("Ubicación:", place[i]).beside();
    }
    w.text("Total Existencias:", p.stock, picture);
    w.text("Unidad:", inv.unidad).beside();
    w.text("Existencia mínima del producto:", inv.eximinima, picture);
    w.text("Existencia máxima del producto:", inv.eximaxima, picture);
    w.column();
    w.group("Impuestos");
    if (inv.exento)
        w.text("Exento");
    else
        w.text(caption(glo->idimpuesto), inv.imppor, "n6.2");
    if (dct->actimp2) w.text(caption(dct->idimpuesto2), inv.imppor2, "n6.2");
    if (dct->actimp3) w.text(caption(dct->idimpuesto3), inv.imppor3, "n6.2");
}

void lastMoves(Window& w, MOVPROD& mprd) {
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

void parts(const std::string& kit) {
    ProPro rpp;
    InventML part;
    Window w("Componentes");
    List& rows = w.list(rpp, ProPro::keyrpp01);
    rows.view().join(part, {{part.codpro, rpp.codpropro}}).only(rpp.codpro, std::string(kit));
    rows.column("Código", rpp.codpropro);
    rows.column("Descripción", part.descrip1);
    rows.column("Cantidad", rpp.cantidad, dct->maskcant);
    w.cancel("&Salir");
    w.run();
}

}  // namespace

void ConsultaInfoProducto(const std::string& product) {
    Product p(product);
    AtributosxProducto pca;
    Atributos atr;
    const qv::Date today = qv::Date::today();

    Window w("Consultando Producto");
    w.tab("&1) Datos Generales");
    general(w, p);
    prices(w, p);
    w.tab("&2) Existencias-Impuestos");
    stockAndTaxes(w, p);
    w.tab("&3) Atributos del producto");
    List& attributes = w.list(pca, AtributosxProducto::keypca01);
    attributes.view().join(atr, {{atr.id, pca.id}}).only(pca.codpro, p.inv.codpro.str());
    attributes.column("Código", pca.id, "n06b");
    attributes.column("Etiqueta", atr.etiqueta);
    attributes.column("Valor", pca.valor);
    w.tab("&4) Movimientos");
    lastMoves(w, p.mprd);
    w.tab("");

    auto& photo = w.command("Ampliar ima&gen", [&] { MuestraFoto(p.inv.foto); });
    photo.icon("image").enable(!p.inv.foto.empty());
    w.on(key::F10, [&] { w.post(photo); });
    if (p.inv.procompuesto) {
        auto& kit = w.command("&Componentes", [&] { parts(p.inv.codpro); });
        w.on(key::F6, [&] { w.post(kit); });
    }
    w.command("&Estadísticas", [&] {
         InfoEstadisticaProducto(product, (today - 30).year());
     }).tip("Ver estadísticas del producto");
    w.command("&Movimientos", [&] {
         InfoConsultaMovProHisFechas(product, today - 30, today);
     }).tip("Ver movimientos del producto");
    w.cancel("&Aceptar").main();
    w.run();
}
