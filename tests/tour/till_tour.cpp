/*
 * Sets up a café on the till's buttons and sells there as two cashiers, one on the wide till and
 * one on the compact one, then opens the alternate tills. layOutCafe comes first, because the
 * clicks find the buttons by the names that it writes into the station's ini file. Each cashier is
 * a copy of the owner whose rights are loaded before the windows open, and the owner's are loaded
 * again at the end. The customer and some goods are those that the shop tour stored earlier.
 */
#include <tuple>

#include "data/company/session.h"
#include "data/company/tax_rates.h"
#include "data/menu/registry.h"
#include "data/tables/inventml.h"
#include "data/users/passwords.h"
#include "data/users/rights.h"
#include "data/users/store.h"
#include "mainprog/frame.h"
#include "runtime/host/folders.h"
#include "runtime/host/ini.h"
#include "runtime/store/records.h"
#include "runtime/testing/drawn_picture.h"
#include "runtime/testing/scripted_user.h"
#include "tests/tour/tour.h"

using namespace ui;
using namespace shop;

namespace {

struct Dish {
    const char *name, *price, *icon;
    unsigned colour;  // of its picture; 0 = it has none
};
// clang-format off
constexpr Dish dishes[] = {
    {"Café con leche", "2.50", "coffee", 0x8A5A2B}, {"Café negro", "1.80", "coffee", 0x4E342E},
    {"Jugo natural", "3.00", "cup-soda", 0xD9730D}, {"Batido", "3.75", "milk", 0xC2437E},
    {"Agua 600 ml", "1.25", "glass-water", 0x2A7FC1},
    {"Pan de jamón", "4.95", "croissant", 0xB7791F}, {"Sándwich mixto", "5.75", "sandwich", 0xA8641B},
    {"Pizza porción", "4.50", "pizza", 0xC6472F}, {"Ensalada César", "8.50", "salad", 0x3E8E41},
    {"Sopa del día", "6.50", "soup", 0xB8621B},
    {"Pollo al horno", "9.90", "drumstick", 0xA9581E}, {"Pescado", "12.50", "fish", 0x1F7A8C},
    {"Lomo", "14.00", "beef", 0xA63446}, {"Desayuno", "6.25", "egg-fried", 0xB8860B},
    {"Menú del día", "10.00", "", 0},
    {"Torta", "4.25", "cake-slice", 0xB5487F}, {"Galletas", "1.95", "cookie", 0x9A6B3A},
    {"Helado", "3.25", "ice-cream-cone", 0x7C5CBF}, {"Dona", "1.60", "donut", 0xC2437E},
    {"Cotufas", "2.10", "popcorn", 0xB8860B},
    {"Manzana", "0.80", "apple", 0xC0392B}, {"Cambur", "0.45", "banana", 0xB8960B},
    {"Uvas", "2.90", "grape", 0x6B4BA1}, {"Naranja", "0.60", "citrus", 0xD9730D},
    {"Bolsa de tela", "1.50", "", 0}};
// clang-format on

void layOutCafe() {
    host::Ini station(host::programFolder() / "Quorvis.ini");
    int number = 0;
    for (const Dish& dish : dishes) {
        // The number is raised while place is built, and code then uses the raised one: the first
        // dish gets _pos_1_1 and 101, the last of the 25 gets _pos_1_25 and 125.
        const std::string place = "_pos_1_" + std::to_string(++number), code = std::to_string(100 + number);
        InventML inv;
        inv.prime();
        inv.codpro = code;
        inv.descrip1 = dish.name;
        inv.codigo = "01";
        // The price is kept as text in the table and converted here, so that 2.50 does not pass
        // through a binary fraction.
        inv.precio1 = qv::Number::of(dish.price);
        inv.imppor = vatRates()[0];
        inv.existencia = 200;
        qv::insert(inv);
        station.set("Sistemas", "Producto" + place, code);
        station.set("Sistemas", "Descrip" + place, dish.name);
        // A dish without a colour already has its product and its name on the button by now; just
        // the drawing and its entry are left out.
        if (!dish.colour) continue;
        drawPicture(host::pictureFolder() / (code + ".png"), dish.icon, dish.colour, 400);
        station.set("Sistemas", "Imagen" + place, code + ".png");
    }
    station.set("Sistemas", "Etiqueta1", "Cafetería");
    station.set("Sistemas", "Etiqueta2", "Ferretería");
    // The brush from the shop tour's stock is the one product on the second page, so that tour's
    // goods must be stored first.
    station.set("Sistemas", "Producto_pos_2_1", "7591001000024");
    if (!station.save()) throw qv::Error("No se pudo escribir Quorvis.ini.");
    // These are the codes of Café con leche, Agua 600 ml and Bolsa de tela. They follow from the
    // places in the table, so a dish inserted or moved there changes what they point to.
    dct->af3 = "101";
    dct->af4 = "105";
    dct->af5 = "125";
}

/**
 * A cashier who has the owner's rights, with the customer, seller and warehouse that a till needs fixed. His password is his
 * code, for whoever tries the shop after the tour.
 */
SecUsuML atTheTill(const SecUsuML& boss, bool compact) {
    const char* code = compact ? "ROSA" : "MARTA";
    SecUsuML sec;
    std::ignore = copyUser(boss, code);
    // Reads the copy back, so that the changes below go to the cashier's own row and the owner's
    // stays as it is.
    findUser(code, sec);
    sec.descrip = compact ? "Rosa Díaz" : "Marta León";
    sec.factippos = sec.canautomat = true;
    sec.actpos800600 = compact;
    sec.acceusu = false;  // else each sign-in first asks him for a new password of the owner's
    sec.actcliente = sec.actvendedor = sec.actdeposito = false;
    sec.actdesctoglobal = false;  // else the window that totals begins there, and the money would be a discount
    // The three fixed values go with the three flags switched off above. The customer must be one
    // that is already stored.
    sec.valcliente = "C-00012";
    sec.valvendedor = sec.valdeposito = "01";
    // Has to come before update(), which stores the password together with the rights.
    setPassword(sec, code);
    qv::update(sec);
    return sec;
}

void ringUp(User& u) {
    u.shot("");
    // The names must be spelled as in the table of dishes, since they are the captions of the
    // buttons.
    for (const char* name : {"Café con leche", "Pan de jamón", "Ensalada César", "Torta"}) u.click(name);
    u.wait(600);  // for the pictures
}

void sellWide(User& u, Album& album) {
    u.press(key::F5);
    ringUp(u);
    // The tape measure has no button in this layout, so it is entered by its code.
    u.burst("7591001000031\n");
    u.shot(album.next("pos"));
    // The same sale is shown on a larger and a smaller screen. The script goes on at 1024 by 768
    // and sets the usual size at its end, for whatever is played next.
    u.screen(1920, 1080);
    u.shot(album.next("pos-1920"));
    u.screen(1024, 768);
    u.shot(album.next("pos-1024"));
    u.click("Herramientas");
    u.shot(album.next("pos-herramientas"));
    u.click("Cafetería");
    u.click("Agregar");
    u.click("Teclado");
    u.shot(album.next("pos-renglon"));
    u.click("Total Contado");
    // The amount is entered on the till's own keypad, one key at a time. The four dishes cost
    // 20.20 and the tape measure 9, so 50 is well above these 29.20 before tax.
    for (const char* key : {"5", "0", "Próximo"}) u.click(key);
    u.shot(album.next("pos-pago"));
    // The summary may need more than one Enter, so the key is pressed until the title changes.
    u.click("Grabar");
    while (u.title() == "Resumen") u.press(key::Enter);
    u.press(key::Esc);
    u.screen(1366, 768);
}

void sellCompact(User& u, Album& album) {
    u.screen(800, 600);
    u.press(key::F5);
    ringUp(u);
    u.shot(album.next("pos-compacto"));
    // This sale is left without being saved, so a question has to be answered on the way out.
    u.click("Salir");
    u.answer("Sí");
    u.screen(1366, 768);
}

/** No menu leads to the alternate tills, so they are opened by name. */
void showAlternate(const std::string& pair, const std::string& picture, bool compact, Album& album) {
    Context invoice;
    invoice.movimiento = 1;
    // The window's name is put together from the layout and the pair: NEW_IMP in the compact
    // layout opens FACTURACIONCONPOS800X600_FORM_NEW_IMP. It must match a registered name exactly.
    const std::string name = (compact ? "FACTURACIONCONPOS800X600_FORM_" : "FACTURACIONCONPOS_FORM_") + pair;
    play([&] { runAllowed(name, invoice); },
         [&](User& u) {
             u.screen(compact ? 800 : 1024, compact ? 600 : 768);
             ringUp(u);
             u.shot(album.next(compact ? picture + "-compacto" : picture));
             u.screen(1366, 768);
             u.click("Salir");
             u.answer("Sí");
         });
}

}  // namespace

void tillTour(const SecUsuML& boss, Album& album) {
    layOutCafe();
    CargarPermisosUsuario(atTheTill(boss, false));
    play(mainprog::Main_Velmondo, [&](User& u) {
        u.screen(1024, 768);
        // Shows the buttons that layOutCafe wrote, in the window where they are set up; Cancelar
        // leaves them unchanged.
        for (const char* item : {"Datos generales", "Configuración", "Parámetros del POS (Estación)", "Velto POS"})
            u.click(item);
        u.shot(album.next("pos-botones"));
        u.click("Cancelar");
        u.screen(1366, 768);
        sellWide(u, album);
        u.press(key::F10);
    });
    CargarPermisosUsuario(atTheTill(boss, true));
    play(mainprog::Main_Velmondo, [&](User& u) {
        sellCompact(u, album);
        u.press(key::F10);
    });
    // Three pairs in two layouts make six windows. They all run with the rights of the compact
    // till's cashier, which are still loaded.
    for (const bool compact : {false, true}) {
        showAlternate("ANTES_CAMBIO_FISCAL", "pos-anterior", compact, album);
        showAlternate("NEW_IMPRESORAFISCAL", "pos-nueva-impresora", compact, album);
        showAlternate("NEW_IMP", "pos-nueva-impresion", compact, album);
    }
    // The tours that follow expect the owner.
    CargarPermisosUsuario(boss);
}
