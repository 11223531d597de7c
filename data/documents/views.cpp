/*
 * Shows a stored document in windows that write nothing back. VerdetalleFac reads the header by
 * its control, sums the lines and then runs a list whose current row sits in one DetMovML record.
 * The menu and the accept handler of that list pass this record on to more, which opens the
 * serials, components or photo of the row. The header goes by reference to VerTotal, which adds
 * the amounts that are not stored. VerSerialesfac reads the serials of a stored line and hands
 * them to VerSeriales, which shows whatever list it is given.
 */
#include "data/documents/views.h"

#include "data/company/session.h"
#include "data/products/details.h"
#include "data/products/information.h"
#include "data/products/prices.h"
#include "data/tables/cpdocuml.h"
#include "data/tables/detmovml.h"
#include "data/tables/detseriales.h"
#include "data/tables/inventml.h"
#include "runtime/store/records.h"
#include "runtime/windows/window.h"

using namespace ui;

namespace shop {

namespace {

constexpr auto money = "n-23.2";  // percentages too: they stand below each other

void addTaxes(Window& w, CpdocuML& cpd) {
    // The order matters: the code below takes element 0 as the main tax, which gives the
    // withholding its name and carries the further rates.
    const struct {
        std::string name;
        qv::Variable amount, rate;
    } all[] = {{glo->idimpuesto.str(), cpd.montoimp, cpd.porimp},
               {dct->idimpuesto2.str(), cpd.montoimp2, cpd.porimp2},
               {dct->idimpuesto3.str(), cpd.montoimp3, cpd.porimp3}};
    // A further rate has its own base and amount, and the rate is part of both labels. Without an
    // amount neither line appears.
    const auto furtherRate = [&w](const qv::Number& rate, qv::Variable base, qv::Variable amount) {
        if (amount.empty()) return;
        w.text("Base imponible " + rate.plain() + "%:", base, money);
        w.text("Monto " + rate.plain() + "%:", amount, money);
    };
    // The loop must go by reference, because the tests below tell the main tax by its address. A
    // copy would never match it.
    for (const auto& tax : all) {
        // The main tax is shown even when it is empty. Another tax is left out only if it has
        // neither name nor amount, so an amount stays visible in a document after the company has
        // cleared the name of that tax.
        if (&tax != all && tax.name.empty() && tax.amount.empty()) continue;
        w.group(tax.name);
        if (&tax == all) w.text("Base imponible:", cpd.baseimponibleiva, money);
        w.text("Monto:", tax.amount, money);
        w.text("% Cálculo impuesto:", tax.rate, money);
        // What follows belongs to the main tax and has to come before the next group is opened.
        if (&tax != all) continue;
        furtherRate(cpd.porimpr, cpd.baseimponibler, cpd.montoimpr);
        furtherRate(cpd.porimpl, cpd.baseimponiblel, cpd.montoimpl);
    }
    w.group("Retención sobre " + all[0].name);
    w.text("Monto retenido:", cpd.montoretimp, money);
    w.text("% Retención sobre " + all[0].name + ":", cpd.porretimp, money);
}

void VerTotal(CpdocuML& cpd) {
    // The gross amount already has the line discounts taken off, so they are added back: 90.00
    // gross with 10.00 of discounts shows a subtotal of 100.00. This value and the converted total
    // are declared before the window and so outlive it.
    qv::Decimal<2> whole = cpd.montobru + cpd.montodescuento;
    qv::Decimal<2> converted = inSecondCurrency(cpd.montotot);
    Window w("Total");
    w.band();
    w.column(1);
    w.group("Operación");
    w.text("Sub Total:", whole, money);
    w.text("Descuentos Parciales:", cpd.montodescuento, money);
    w.text("Total Operación:", cpd.montobru, money);
    w.text("Descuento Global:", cpd.montodes, money);
    w.text("% Descuento global:", cpd.pordes, money);
    w.text("Total Neto:", cpd.montosub, money);
    w.column(1);
    addTaxes(w, cpd);
    w.band();
    w.total("Total General:", cpd.montotot, money);
    // The total in the second currency needs both the company's setting and a rate.
    if (dct->reconversion && hasSecondRate()) w.text(dct->nombremoneda + ":", converted, "n-16.2");
    w.ok("&Aceptar");
    w.run();
}

/** Sums a document's goods and services. Components are left out, because they are in their kit's price. */
void sum(const CpdocuML& cpd, qv::Decimal<2>& goods, qv::Decimal<2>& services) {
    DetMovML det;
    qv::View lines(det, DetMovML::keydet01);
    // The fields named in need are the ones the loop reads. Keep the two in step when the loop
    // changes.
    lines.only(det.control, cpd.control.str()).only(det.componente, 0).need({det.total, det.tipinv});
    // Type 0 counts as goods and type 1 as services, while higher types count as neither. Lines of
    // 100 with type 0, 40 with type 1 and 7 with type 2 give goods 100 and services 40.
    while (lines.next())
        if (det.tipinv <= 1) (det.tipinv ? services : goods) += det.total;
}

// The position of an entry, from 1, is the choice that more tests. A new or moved entry needs the
// same change there.
constexpr const char* aboutLine = "Ver &Seriales|Ver &Componentes|Ver &Foto";

// Opens what was chosen for the line in det, which must hold the current row. A choice outside 1
// to 3 does nothing, and neither does the photo when the product no longer exists.
void more(const DetMovML& det, int choice) {
    InventML inv;
    inv.codpro = det.codpro;
    if (choice == 1) VerSerialesfac(det);
    if (choice == 2) VerComponentes(det.control.str(), det.fechora.str(), det.codpro.str(), false);
    if (choice == 3 && qv::get(inv)) MuestraFoto(inv.foto.str());
}

}  // namespace

void VerdetalleFac(const std::string& control) {
    CpdocuML cpd;
    cpd.control = control;
    if (!qv::get(cpd)) return message("El documento ya no existe.");
    qv::Decimal<2> goods, services;
    // The sums are taken once, before the window opens, and do not follow later changes to the
    // lines.
    sum(cpd, goods, services);
    DetMovML det;
    Window w("Detalle factura");
    w.column(2);
    w.text("Número:", cpd.numref);
    w.text("Cliente:", cpd.nombre);
    w.column(1);
    w.text("Emisión:", cpd.fecemis, "d06b");
    w.text("Vencimiento:", cpd.fecvenc, "d06b");
    w.band();
    List& lines = w.list(det, DetMovML::keydet01);
    // These are the same conditions as in sum, so the list and the two amounts below it cover the
    // same lines.
    lines.only(det.control, std::string(control)).only(det.componente, 0);
    lines.column("Código", det.codpro);
    lines.column("Descripción", det.descrip1).width(40);
    lines.column("Cantidad", det.cantidad, dct->maskcant).width(9);
    lines.column("Precio", det.precosuni, "n-15.2").width(11);
    lines.column("%", det.pordes, "n6.2");
    lines.column("Descuento", det.montodescuento, "n-15.2").width(11);
    lines.column("Total", det.total, "n-16.2").width(12);
    // A choice of 0 means that nothing was picked. On an empty list det holds no line, so nothing
    // may be opened from it.
    const auto look = [&](int choice) {
        if (choice && lines.any()) more(det, choice);
    };
    // The list's own menu hands its choice straight to look. Accepting a row first has to ask
    // through the same menu, which is skipped when the list is empty.
    lines.rows(10).menu(aboutLine, look).accepted([&] { look(lines.any() ? menu(aboutLine) : 0); });
    w.band();
    w.column(2);
    w.text("Enter o el botón derecho: seriales, componentes y foto del renglón.").tone(Tone::muted);
    w.column(1);
    w.text("Monto Productos:", goods, "n-15.2");
    w.text("Monto Servicio:", services, "n-15.2");
    w.command("Ver &Total", [&] { VerTotal(cpd); }).icon("receipt-text");
    w.cancel("&Salir").main();
    w.focus(lines);
    w.run();
}

void VerSeriales(const std::vector<std::string>& serials) {
    // The columns are bound to this one record, and the rows to show are kept in a vector of the
    // same type.
    struct Row {
        qv::Text<30> serial;
    } row;
    std::vector<Row> rows;
    for (const std::string& serial : serials) rows.push_back({serial});
    std::int32_t count = static_cast<std::int32_t>(rows.size());
    Window w("Seriales", "VerSeriales");
    List& list = w.list(row, rows);
    list.column("Seriales", row.serial);
    list.rows(10).on(key::BackTab, [&] { w.close(); });
    w.text("Total:", count);
    w.cancel("Cerrar").tip("Salir de esta pantalla.").main();
    w.run();
}

// Takes control, product and time stamp together, as a document can have the same product on more
// than one line. The serials are copied out before the window opens.
void VerSerialesfac(const DetMovML& det) {
    DetSeriales des;
    qv::View stored(des, DetSeriales::keydes03);
    stored.only(des.control, det.control.str()).only(des.codpro, det.codpro.str()).only(des.fechora, det.fechora.str());
    std::vector<std::string> serials;
    while (stored.next()) serials.push_back(des.serial.str());
    VerSeriales(serials);
}

// Only informs: it returns nothing, so the caller has to decide whether the line may stay.
void MensajeSeriales(const qv::Number& quantity, int serials) {
    message("Cantidad de Seriales seleccionados diferente a transacción|Cantidad de la Transacción: " +
                quantity.plain() + "|Cantidad de Seriales indicados: " + std::to_string(serials),
            Icon::warning, "Mensaje al usuario");
}

}  // namespace shop
