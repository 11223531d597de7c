#include "data/company/session.h"
#include "data/documents/views.h"
#include "data/products/details.h"
#include "data/products/fields.h"
#include "data/products/information.h"
#include "data/tables/cpdocuml.h"
#include "data/tables/detmovml.h"
#include "data/tables/procliml.h"
#include "runtime/store/records.h"
#include "runtime/windows/window.h"

using namespace ui;

namespace {

struct Movement {
    const char *caption, *kind;
    int side;  // -1: any
};
constexpr Movement movements[] = {{"Compras", "FAC", 0},
                                  {"Dev. Compras", "DEVxFAC", 0},
                                  {"Ventas", "FAC", 1},
                                  {"Dev. Ventas", "DEVxFAC", 1},
                                  {"ODC Pendientes", "PED", -1},
                                  {"N/E Ventas", "N/E", 1},
                                  {"N/E Compras", "N/E", 0},
                                  {"Pedidos Clientes Pendientes", "PEDxCLI", -1},
                                  {"Cargos", "CAR", -1},
                                  {"Descargos", "DES", -1},
                                  {"Dev.N/E Ventas", "DEVxN/E", 1},
                                  {"Dev.N/E Compras", "DEVxN/E", 0}};

const char* originOf(const DetMovML& det) {
    const bool note = det.tiptran == "FAC" && (det.tipreg ? det.origen == 1 : det.tipodet == 1);
    return note ? "Nota Entrega" : "";
}

}  // namespace

void InfoConsultaMovProHisFechas(const std::string& product, qv::Date from, qv::Date to) {
    InventML inv = productCoded(product);
    DetMovML det;
    CpdocuML cpd;
    std::int32_t open = 1;
    std::string origin, name = product + "  " + wholeName(inv);
    qv::Decimal<3, 17> units;
    qv::Decimal<2, 17> amount;

    Window w(inv.tipinv ? "Movimiento Historico del Servicio..." : "Movimiento Historico del Producto...");
    w.text(inv.tipinv ? "Servicio:" : "Producto:", name);
    std::vector<Choice> choices;
    for (const Movement& movement : movements)
        choices.push_back({movement.caption, static_cast<int>(choices.size()) + 1});
    auto& kinds = w.drop("&Movimientos:", open, choices);
    auto& first = w.entry("Movimiento &del:", from, "d06b").beside();
    auto& last = w.entry("Al:", to, "d06b").beside();
    List& rows = w.list(det, DetMovML::keydet08);
    rows.view().join(cpd, {{cpd.control, det.control}}).only(det.codpro, std::string(product));
    rows.view().name("DESDE", from).name("HASTA", to).where("fechas", "DET:FECEMIS>=DESDE AND DET:FECEMIS<=HASTA");
    rows.column("Fecha", det.fecemis, "d06");
    rows.column("Nro. Doc.", cpd.numref, "s11");
    rows.column("Proveedor / Cliente", cpd.nombre, "s40");
    rows.column("Cantidad", det.cantidad, dct->maskcant).total(units, "DET:CANTIDAD");
    rows.column("Devuelta", det.cantidaddev, dct->maskcant);
    rows.column("Costo - Precio U.", det.precosuni, "n16.2").total(amount, "DET:CANTIDAD*DET:PRECOSUNI");
    rows.column("Origen", origin).width(12);
    rows.row([&](Style&) { origin = originOf(det); });
    rows.rows(13).empty("No hay movimientos de este tipo entre estas fechas");
    w.group();
    w.text("Unidades:", units, dct->maskcant);
    w.text("Monto:", amount, "n-18.2").beside().tone(Tone::accent);

    const auto show = [&] {
        const Movement& now = movements[open - 1];
        rows.view().any(det.tiptran).any(det.tipreg).only(det.tiptran, std::string(now.kind));
        if (now.side >= 0) rows.view().only(det.tipreg, now.side);
        if (now.side < 0) rows.view().sort({{det.fecemis}, {det.fechora}});
        if (now.side >= 0) rows.view().order(DetMovML::keydet08);
        rows.restart();
    };
    kinds.accepted(show);
    first.accepted(show);
    last.accepted(show);
    w.command("&Procesar", [&] { show(), w.focus(rows); }).tip("Procesar Consulta").icon("refresh-cw");
    w.cancel("&Salir");
    show();
    w.run();
}

void Ver_compras(const std::string& product) {
    InventML inv = productCoded(product);
    DetMovML det;
    ProCliML pro;
    const int purchases = 0;
    Window w("Histórico de compras");
    for (const auto text : {&inv.descrip1, &inv.descrip2, &inv.descrip3})
        if (!text->empty()) w.text(text == &inv.descrip1 ? "Producto:" : "", *text);
    List& rows = w.list(det, DetMovML::keydet08);
    rows.view().join(pro, {{pro.tipreg, det.tipreg}, {pro.codigo, det.codigo}});
    rows.view().only(det.codpro, std::string(product)).only(det.tipreg, purchases).only(det.tiptran, "FAC");
    rows.column("Fecha", det.fecemis, "d06");
    rows.column("Proveedor", det.codigo, "s15");
    rows.column("Nombre", pro.nombre, "s50");
    rows.column("Cantidad", det.cantidad, dct->maskcant);
    rows.column("Costo Unit.", det.precosuni, "n14.2");
    rows.rows(14);
    w.cancel("&Salir");
    w.run();
}

void VerComponentes(const std::string& document, const std::string& line, const std::string& kit, bool invoice) {
    InventML inv = productCoded(kit);
    if (inv.codpro.empty()) inv.descrip1 = "No existe";
    DetMovML det;
    int withoutSerials = 0, withoutPrice = 0;
    qv::Decimal<2, 17> goods, services, all;
    {
        qv::View lines(det, DetMovML::keydet01);
        lines.only(det.control, std::string(document)).only(det.fhprodbase, std::string(line)).only(det.componente, 1);
        lines.need({det.total, det.tipinv, det.tipodet, det.cantidad});
        while (lines.next()) {
            (det.tipinv ? services : goods) += det.total;
            withoutSerials += det.tipodet == 2 && det.cantidad;
            withoutPrice += det.tipodet == 3 && det.cantidad;
        }
        all = goods + services;
    }
    Window w("Componentes");
    w.group();
    for (const auto text : {&inv.descrip1, &inv.descrip2, &inv.descrip3})
        if (!text->empty()) w.text("", *text);
    List& rows = w.list(det, DetMovML::keydet01);
    rows.view()
        .only(det.control, std::string(document))
        .only(det.fhprodbase, std::string(line))
        .only(det.componente, 1);
    rows.column("", {});
    rows.column("Código", det.codpro);
    rows.column("Descripción", det.descrip1);
    rows.column("Cántidad", det.cantidad, dct->maskcant);
    rows.column("Precio", det.precosuni, "n15.2");
    rows.column("Total", det.total, "n16.2");
    rows.row([&](Style& row) {
        if (det.tipodet == 4) row.icon = "package";
        if (!det.cantidad) return;
        if (det.tipodet == 2) row.icon = "barcode";
        if (det.tipodet == 3) row.icon = "triangle-alert";
    });
    rows.menu("&Ver Seriales|Ver &Foto", [&](int item) {
        if (rows.any()) item == 1 ? VerSerialesfac(det) : MuestraFoto(productCoded(det.codpro).foto);
    });
    rows.rows(8).accepted([] {});  // Enter stays in the list
    w.text("Monto Productos:", goods, "n12.2");
    w.text("Monto Servicio:", services, "n12.2").beside();
    w.total("Total Kit o Compuesto:", all, "n12.2");
    w.ok("&1.- Aceptar");
    w.cancel("&Salir");
    w.closing([&] {
        if (invoice && withoutSerials)
            message("Existen productos a los cuales no se le han asignados los seriales.", Icon::warning,
                    "Mensaje de Advertencia");
        else if (invoice && withoutPrice)
            message("Existen productos sin precio.", Icon::warning, "Mensaje de Advertencia");
        return true;
    });
    w.run();
}
