// Windows that show every control. Their pictures go to build/shots; compare them with a calm eye after each change.
#include <gtest/gtest.h>

#include <QPainter>

#include "runtime/testing/scripted_user.h"
#include "runtime/windows/internals.h"
#include "runtime/windows/look.h"

using namespace ui;

namespace {

// Sample values for the form in customer() and for the mixed window in rest(). The gallery test
// hands one object to both, so a value changed in the first window would show up in the pictures
// of the second. The controls are bound to these members, so the object has to outlive the window
// that shows it.
struct Customer {
    qv::Text<15> code = "C-00012", type = "ABASTO", seller = "V03", zone = "12";
    qv::Text<60> name = "Iván Quintero García", address = "Calle 13, edificio 13", address2 = "Local 1, planta baja";
    qv::Text<30> country = "Panamá", state = "Panamá", phones = "507-112-0012", fax;
    qv::Text<60> mail = "compras12@example.com";
    qv::Text<40> sellerName = "Carmen Ortega", zoneName = "Los Santos";
    std::int32_t kind = 2, price = 1, days = 30;
    bool special = true, withholds = false, credit = true;
    qv::Decimal<2> limit = qv::Decimal<2>(2500), part = qv::Decimal<2>(5);
    qv::Date since = qv::Date(2024, 6, 5);
    // The line break inside gives the memo more than one line of text to show.
    std::string notes = "Entregar en obra, portón lateral, de 7:00 a 11:00 a.m.\nPreguntar por el Ing. Samudio.";
};

bool customer(Customer& c) {
    Window w("Modificando cliente");
    // The hook opens nothing and answers false, so picking in these fields leaves their values as
    // they are.
    auto picker = [] { return false; };
    // Takes the control that a chain of calls such as required() or beside() ends with, so it can
    // wrap the whole chain. The name is the variable that goes with the code, such as Carmen
    // Ortega for V03; {} leaves the field without one.
    const auto lookup = [&](Control& field, qv::Variable name) {
        field.state().pick = picker;
        field.state().name = name;
    };
    w.tab("&1) Datos generales");
    w.column();
    w.group("Identificación");
    w.entry("Código:", c.code).required().locked();
    lookup(w.entry("Tipo comercio:", c.type).beside(), {});
    w.entry("Nombre:", c.name).required();
    w.entry("Dirección:", c.address).required();
    w.entry("", c.address2);
    w.entry("País:", c.country);
    w.entry("Estado:", c.state).beside();
    w.entry("Teléfonos:", c.phones).required();
    w.entry("Fax:", c.fax).beside();
    w.entry("e-mail:", c.mail);
    lookup(w.entry("Vendedor:", c.seller, "s8").required(), c.sellerName);
    lookup(w.entry("Zona:", c.zone, "s4").required(), c.zoneName);
    w.column();
    w.group("Datos fiscales");
    // Each label carries its own number, and kind holds that number, not a place in the list. It
    // starts at 2, so Jurídica is the one chosen.
    w.option("Identificación:", c.kind, {{"Física", 1}, {"Jurídica", 2}, {"DIMEX", 3}, {"NITE", 4}, {"Pasaporte", 5}});
    w.check("Contribuyente especial", c.special);
    w.check("Retención ISLR", c.withholds);
    w.group("Crédito y precios");
    w.check("Permite crédito", c.credit);
    w.entry("Límite:", c.limit, "n13.2");
    w.entry("Días:", c.days, "n4").beside();
    w.entry("% Dcto. parcial:", c.part, "n6.2");
    w.entry("Cliente desde:", c.since);
    w.option("Tipo precio:", c.price, {{"Libre", 1}, {"Mayor", 2}, {"Detal", 3}, {"Empleado", 4}});
    // Bound to the same price as the options above: a 1 reads as Libre there and as Ninguna here.
    // Empleado, 4, has no counterpart in this list.
    w.drop("Ruta:", c.price, {{"Ninguna", 1}, {"Interior", 2}, {"Ciudad", 3}});
    w.tab("&2) Datos adicionales");
    w.group("Observaciones");
    w.memo("Notas:", c.notes, 6);
    w.tab("");
    // Nothing is stored: the hook just answers true, and the script leaves with Esc without coming
    // here.
    w.save("&Aceptar", [] { return true; });
    w.cancel("&Salir");
    return w.run();
}

// One type in two roles: a single variable that the columns of a list are bound to, and the
// element of the vector that holds its rows.
struct IssuedDocument {
    qv::Text<15> code;
    qv::Text<40> name;
    qv::Decimal<2> price, total;
};

/** The document window with its line form and a question over it. */
void invoice() {
    // The columns are bound to the members of line, while lines holds the rows, so a row is shown
    // by way of that one variable. Both are declared before the window and therefore destroyed
    // after it.
    IssuedDocument line;
    std::vector<IssuedDocument> lines;
    int code = 100;
    // code grows by 111 before each use: 211, 322, 433 and 544, which gives P0000211 to P0000544.
    // The total of 216 is three times the price of 72.
    for (const char* name : {"Tornillo bronce 1/4 pulg. serie 100", "Disco madera 1/4 pulg. serie 250",
                             "Llave goma 1 pulg. serie 220", "Sierra plástico 1/2 pulg. serie 777"})
        lines.push_back({"P0000" + std::to_string(code += 111), name, qv::Decimal<2>(72), qv::Decimal<2>(216)});
    qv::Text<12> client = "C-00012";
    qv::Text<8> seller = "V03";
    qv::Text<30> clientName = "Iván Quintero García", sellerName = "Carmen Ortega";
    // These figures are fixed samples; nothing here adds up the rows.
    std::int32_t number = 41, price = 2, items = 5;
    qv::Date day(2024, 6, 5);
    qv::Decimal<2> sum(3452), tax(502), total(5256);
    const auto lookup = [](Control& field, qv::Variable name) {
        field.state().pick = [] { return false; };
        field.state().name = name;
    };
    Window w("Facturación");
    w.full();
    w.commandsRight();
    w.column(3);
    w.group();
    lookup(w.entry("&Cliente:", client).required(), clientName);
    lookup(w.entry("Vendedor:", seller), sellerName);
    w.column(2);
    w.group();
    w.text("Factura número:", number, "n06");
    w.text("Fecha:", day).beside();
    w.option("Precio:", price, {{"Libre", 1}, {"Mayor", 2}, {"Detal", 3}, {"Empleado", 4}});
    w.band();
    auto& list = w.list(line, lines);
    list.column("Código", line.code);
    list.column("Descripción", line.name);
    list.column("Precio", line.price, "n12.2");
    list.column("Subtotal", line.total, "n12.2");
    w.band();
    w.column(2);
    w.group();
    w.text("Monto productos:", sum);
    w.text("IVA(16%):", tax).beside();
    w.text("Monto servicio:", sum);
    w.text("IVA(8%):", tax).beside();
    w.text("Descuento:", tax);
    w.text("IVA(31%):", tax).beside();
    w.column(1);
    w.group();
    w.text("Total items:", items);
    w.total("Total:", total);
    // The hook runs while w is open, so the form lies over the invoice. Its own variables live
    // until form.run() returns; total and lookup belong to invoice(), which is still waiting in
    // w.run(). No row is added to lines, whatever way the form ends.
    w.command("&Agregar", [&] {
         qv::Text<15> product = "P0000900";
         qv::Text<40> name = "Tornillo bronce 1/4 pulg. serie 900";
         qv::Decimal<2> amount(12);
         Window form("Agregar línea");
         // Both the quantity and the price are bound to this one variable, so the two fields start
         // with the same 12.
         form.group();
         lookup(form.entry("Producto:", product), name);
         form.entry("Cantidad:", amount, "n12.2");
         form.entry("Precio:", amount, "n12.2");
         form.total("Subtotal:", total);
         form.ok();
         form.cancel();
         form.run();
     }).icon("plus");
    w.command("&Modificar", [] {}).icon("pencil");
    w.command("&Borrar", [] {}).icon("trash-2");
    w.command("&Guardar", [] {}).icon("pause");
    w.command("&Imprimir", [] {}).icon("printer");
    w.command("&Totalizar", [] {}).icon("receipt-text").main();
    w.cancel("&Salir").icon("log-out");
    // Esc does not end this window at once: the question comes first, and the script has to answer
    // it before play() can finish.
    w.closing([] { return ask("¿Desea salir totalmente del módulo de facturación?"); });
    w.run();
}

void pointOfSale() {
    IssuedDocument line;
    std::vector<IssuedDocument> lines;
    // The three rows share the code P001, which no column below shows.
    for (const char* name : {"Café con leche", "Pan de jamón", "Ensalada César"})
        lines.push_back({"P001", name, qv::Decimal<2>(3), qv::Decimal<2>(3)});
    qv::Text<19> typed = "7591";
    std::int32_t articles = 5;
    qv::Decimal<2> tax(3), total(98);
    Window w("Punto de venta");
    w.full();
    w.column(6);
    w.group();
    w.entry("Producto:", typed);
    auto& list = w.list(line, lines);
    // With neither heading nor variable, this column has no text of its own; the picture in a row
    // comes from the row hook below.
    list.column("", {});
    list.column("Descripción", line.name);
    list.column("Total", line.total, "n10.2");
    // The hook does not look at line, so the rows get the same icon.
    list.row([&](Style& row) { row.icon = "package"; });
    w.group();
    w.text("Artículos:", articles, "n4");
    w.text("IVA:", tax, "n10.2").beside();
    w.total("Total:", total, "n10.2");
    w.column(5);
    w.tab("Cafetería");
    w.grid(4);
    // Caption, price and icon name of each tile. What follows the tab in a caption is a key, as in
    // Efectivo, which has no price either. The cake has the longest caption of the eight.
    constexpr const char* tiles[][3] = {{"Café con leche", "2.50", "coffee"},
                                        {"Pan de jamón", "4.95", "croissant"},
                                        {"Sándwich mixto", "5.75", "sandwich"},
                                        {"Jugo natural", "3.00", "cup-soda"},
                                        {"Torta de manzana con canela", "4.25", "cake-slice"},
                                        {"Galletas", "1.95", "cookie"},
                                        {"Efectivo\tF5", "", "banknote"},
                                        {"Sopa del día", "6.50", "soup"}};
    for (auto& t : tiles) w.tile(t[0], t[1], [] {}).icon(t[2]);
    // No control is added between this title and the next call, so the page stays empty.
    w.tab("Bodega");
    w.tab("");
    w.keypad();
    w.command("&Borrar", [] {}).icon("trash-2");
    w.command("F. &Espera", [] {}).icon("clock");
    w.command("&Totalizar", [] {}).icon("receipt-text").main();
    w.cancel("&Salir").icon("log-out");
    w.run();
}

// Fills the area it is told to paint and draws the diagonal from the top left corner to the bottom
// right, so the picture shows how far the canvas reaches.
struct Picture : Drawing {
    void paint(QPainter& p, int width, int height) override {
        p.fillRect(0, 0, width, height, look::soft);
        p.drawLine(0, 0, width, height);
    }
    // The height is 400 whatever the width. Inside paint() the parameter of the same name hides
    // this method.
    int height() override { return 400; }
};

void rest(Customer& c) {
    // Declared before the window that it is handed to, so that it still exists whenever the window
    // paints.
    Picture drawing;
    std::string none = "falta.png";
    Window w("Otros controles");
    w.column(1);
    w.group("Campos");
    w.entry("&Clave:", c.code).password();
    // Sets the state of a refused value directly, so the picture has it without a script that
    // types something wrong.
    w.entry("Con &error:", c.phones).state().refused = true;
    w.entry("No &disponible:", c.mail, "s20").enable(false);
    w.file("&Archivo:", c.address);
    w.drop("&Ruta:", c.price, {{"Ninguna", 1}, {"Interior", 2}, {"Ciudad", 3}});
    // Here kind stands for a day: the 2 that chose Jurídica in customer() now chooses Martes.
    w.option("Día:", c.kind,
             {{"Lunes", 1}, {"Martes", 2}, {"Miércoles", 3}, {"Jueves", 4}, {"Viernes", 5}, {"Sábado", 6}});
    // The check box after this one is bound to the same variable, so a click here concerns both,
    // although the other cannot be clicked itself.
    w.check("&Especial", c.special);
    w.check("No disponible", c.special).enable(false);
    w.memo("&Notas:", c.notes, 4);
    w.text("Unas palabras que explican lo que sigue y que no caben en una sola línea de esta ventana tan angosta.")
        .tone(Tone::muted);
    w.button("&Probar", [] {}).icon("play");
    w.button("Sin permiso", [] {}).beside().enable(false);
    w.column(1);
    w.image(none);
    w.canvas(drawing);
    w.ok();
    w.cancel();
    w.run();
}

}  // namespace

// In each play() the first function is the program and the second its user, and the script has to
// close what the program opened or the next play() does not begin. The pictures are written and
// not compared; the one check is on the file dialog at the end.
TEST(Gallery, Pictures) {
    Customer c;
    play([&] { customer(c); },
         [](User& u) {
             u.shot("customer.png");
             // pick() opens the calendar of the field. The Esc after the picture closes the
             // calendar alone; without it the next pick() would meet the calendar still open.
             u.pick("Cliente desde:");
             u.shot("calendar.png");
             u.press(key::Esc);
             u.pick("Ruta:");
             u.shot("drop.png");
             u.press(key::Esc);
             u.rightClick("Nombre:");
             u.shot("menu.png");
             // One Esc for the menu, the next for the window.
             u.press(key::Esc);
             u.press(key::Esc);
         });
    // Set between two plays, so the pictures of the customer are taken before the bar has these
    // texts.
    topBar("Empresa Demostración, S.A.", {"Estación 01", "Usuario ANA", "05/06/2024"});
    play([&] { invoice(); },
         [](User& u) {
             u.click("Agregar");
             u.shot("line.png");
             // Closes the line form. The Esc after it reaches the invoice, whose closing hook asks
             // the question in the next picture.
             u.press(key::Esc);
             u.press(key::Esc);
             u.shot("question.png");
             u.press(key::Alt + 'S');
         });
    play([&] { pointOfSale(); },
         [](User& u) {
             u.shot("pos.png");
             // One Esc is enough here, since this window has no closing hook.
             u.press(key::Esc);
         });
    play([&] { rest(c); },
         [](User& u) {
             u.shot("rest.png");
             // special has been true up to here, so the click clears it and the second picture
             // shows the other state.
             u.click("Especial");
             u.shot("rest2.png");
             u.press(key::Esc);
         });
    play(
        [&] {
            std::string file = "/usr/share/fonts";
            // The script leaves the dialog with Esc, which has to come out as no choice.
            EXPECT_FALSE(chooseFile(file, "Elegir archivo"));
        },
        [](User& u) {
            u.shot("files.png");
            u.press(key::Esc);
        });
}
