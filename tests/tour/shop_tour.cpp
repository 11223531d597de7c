/*
 * Runs a working day of the shop in one process and takes pictures on the way. shopTour first
 * refuses data that is not its own, then puts in goods, a customer and a simulated printer, and
 * plays scripted users through the real windows. The steps share the open store, the session's
 * globals and the rights that CargarPermisosUsuario loaded last, so their order matters: the sales
 * need the stock, the papers are printed from the document saved last, and the owner's rights are
 * loaded again after others have worked.
 */
#include <filesystem>
#include <fstream>
#include <iostream>
#include <sstream>
#include <stdexcept>
#include <tuple>

#include "data/company/station.h"
#include "data/database/open.h"
#include "data/products/picker.h"
#include "data/tables/configfiscal.h"
#include "data/tables/inventml.h"
#include "data/tables/procliml.h"
#include "data/tables/secusuml.h"
#include "data/users/passwords.h"
#include "data/users/rights.h"
#include "data/users/store.h"
#include "mainprog/frame.h"
#include "mainprog/libraries.h"
#include "mainprog/opening.h"
#include "reports/reports.h"
#include "runtime/host/encoding.h"
#include "runtime/host/files.h"
#include "runtime/host/folders.h"
#include "runtime/host/ini.h"
#include "runtime/print/font.h"
#include "runtime/print/preview/paint.h"
#include "runtime/session.h"
#include "runtime/store/records.h"
#include "runtime/testing/scripted_user.h"
#include "sales/core/saving.h"
#include "tests/tour/paper.h"
#include "tests/tour/stock_tour.h"
#include "tests/tour/tour.h"

using namespace ui;
using namespace shop;
using namespace shop::sales;
using namespace shop::reports;
using namespace shop::mainprog;

namespace {

/**
 * The tour asks for no password and it sells, so it opens only data of its own folder that protect nothing: those with
 * no user but the first, whose password everybody knows.
 */
bool openOwnData() {
    loadStation();
    const ShopData data = stationData();
    // A server or a folder in the station's settings points to data kept elsewhere, so it is
    // refused before anything is opened.
    if (!data.server.server.empty() || !data.folder.empty()) return false;
    if (const Opened opened = openShop(qv::Session::current(), data); !opened) throw std::runtime_error(opened.message);
    // One user with another password is enough to refuse. The whole user table is read in key
    // order, before stock() writes anything.
    SecUsuML sec;
    for (bool more = qv::first(sec, SecUsuML::keysec01); more; more = qv::next(sec, SecUsuML::keysec01))
        if (!hasFirstPassword(sec)) return false;
    return true;
}

/** Who only sells. */
SecUsuML cashier(const SecUsuML& boss) {
    SecUsuML sec;
    // The copy brings the owner's rights along, and findUser reads it into sec so that update()
    // below writes to the cashier's row. A right that is not switched off here stays as the owner
    // has it.
    std::ignore = copyUser(boss, "ANAQ");
    findUser("ANAQ", sec);
    sec.descrip = "Ana Quintero";
    sec.accecon = sec.acceusu = sec.accconsultas = false;
    sec.accecie = sec.accconsolidar = sec.accproveedores = sec.accbancos = sec.accaju = false;
    qv::update(sec);
    return sec;
}

/** Who was just added, and has no module yet. */
SecUsuML newcomer() {
    SecUsuML sec;
    // Built from an empty record and not copied, so no right of the owner comes along; accvlmulk
    // is the only flag set.
    sec.coduser = "LUIS";
    sec.descrip = "Luis Ortega";
    sec.accvlmulk = true;
    std::ignore = storeUser(Request::Insert, sec);
    return sec;
}

void addZones(User& u) {
    int code = 2;
    for (const char* name : {"Centro", "Norte", "Sur", "Este", "Oeste", "Colón", "Chiriquí", "Coclé", "Herrera"}) {
        u.click("Agregar");
        // Codes below 10 get a zero in front, so the nine names receive 02 to 10.
        u.type((code < 10 ? "0" : "") + std::to_string(code) + "\t" + name);
        ++code;
        u.click("Aceptar");
    }
}

/** Something to sell, and somebody who buys. */
void stock() {
    // The rates go into the station's ini file, and the goods below carry 7 to agree with the
    // first of them.
    host::Ini station(host::programFolder() / "Quorvis.ini");
    station.set("Sistemas", "IVAA", "7");
    station.set("Sistemas", "IVAB", "10");
    if (!station.save()) throw qv::Error("No se pudo escribir Quorvis.ini.");
    ProCliML pro;
    pro.prime();
    pro.tipreg = 1;
    // The sales here, in the stock tour and at the tills all use this code, so it has to change in
    // all of them together.
    pro.codigo = "C-00012";
    pro.nombre = "Iván Quintero García";
    pro.rif = "8-123-456";
    pro.direcc1 = "Vía España 12";
    pro.precio = 1;
    pro.codven = "01";
    pro.pormaxdespar = 15;
    qv::insert(pro);
    // The paint's price of 28 and rate of 7 come back in returnTour, which expects 29.96 for one
    // can. Its row is also the one that the sale enters first, without a discount.
    const struct {
        const char *code, *name;
        int price, vat;
    } goods[] = {{"7591001000017", "Pintura látex blanca 1 gal.", 28, 7},
                 {"7591001000024", "Brocha 3 pulg.", 6, 7},
                 {"7591001000031", "Cinta métrica 5 m", 9, 7}};
    for (const auto& item : goods) {
        InventML inv;
        inv.prime();
        inv.codpro = item.code;
        inv.descrip1 = item.name;
        inv.codigo = "01";
        inv.precio1 = item.price;
        inv.imppor = item.vat;
        inv.existencia = 40;
        qv::insert(inv);
    }
}

/** The fiscal printer that needs no device: its paper is a file. */
void connectPrinter() {
    ConfigFiscal cfi;
    // The stored row is read by its code first, so that update() changes the two fields set here
    // and keeps the rest.
    cfi.codigo = "1";
    qv::get(cfi);
    cfi.modeloimpfiscal = 255;
    cfi.serialimp = "SIM0000001";
    qv::update(cfi);
    glo->impfiscal = 1;
}

/** From the customer to the change, by keyboard alone. */
void sell(User& u, Album& album) {
    u.press(key::F5);
    u.type("C-00012\n\n01\n");  // customer, his seller, the warehouse
    // Three lines with goods from stock(): two cans of paint, 2 * 28 = 56, with the next field
    // left blank; the brush with a blank quantity and 10%; and the code of the tape measure, whose
    // line is still open for the picture.
    u.type("7591001000017\n2\n\n7591001000024\n\n10%\n7591001000031\n");
    u.shot(album.next("renglon"));
    u.type("\n\n");
    u.press(key::Up);
    u.shot(album.next("factura"));
    u.press(key::Shift + key::Esc);
    u.type("\n100\n");
    u.shot(album.next("total"));
    u.type("\n\n\n\n");
    u.shot(album.next("vuelto"));
    u.type("\n");
    u.press(key::Esc);
    u.answer("Sí");
}

/** The invoice that was just sold, found in the menu and looked at. */
void preview(User& u, Album& album) {
    u.click("Movimientos");
    u.click("Ventas");
    u.click("Impresión de facturas emitidas, espera y devoluciones");
    u.click("Facturas");
    // The row is found by the beginning of the name that stock() gave the customer.
    u.row("Iván Quintero");
    u.click("Imprimir FAC");
    u.answer("Sí");
    u.click("Aceptar");  // of the output window, which proposes the preview
    // After the picture Esc is pressed until the main menu's title is back, so it doesn't matter
    // how many windows lie in between. A new title for the menu must be entered here too, or the
    // loop doesn't end.
    u.shot(album.next("vista-previa"));
    while (u.title() != "Menu Velmondo") u.press(key::Esc);
}

/** What came out of the simulated printer, as a strip of paper: amounts at its right edge. */
void showReceipt(const std::string& file) {
    // A file that is not there reads as empty text, which then fails the test for an invoice
    // below.
    std::istringstream paper(
        host::toUtf8(host::readFile(host::programFolder() / "ImpresoraSimulada.txt").value_or("")));
    if (paper.str().find("\nFACTURA ") == std::string::npos) throw std::runtime_error("No salió el recibo fiscal.");
    constexpr int width = 8000, margin = 500, pitch = 480, size = 900;
    constexpr std::uint32_t ink = 0xFF1B2534;
    const print::Font& font = print::Font::of(print::Face::regular);
    print::Page page;
    page.width = width;
    page.height = margin;
    // The texts of all items lie one after another in page.texts, and an item holds just its start
    // and its length in bytes. So first must be taken before the text is appended. The page's
    // height so far serves as the position of the line.
    const auto write = [&](const std::string& text, bool right) {
        print::Item& item = page.items.emplace_back();
        item.size = size;
        item.color = ink;
        // The font measures in units of its em, so the width is scaled by the size on paper. A
        // right-hand text 600 wide then begins at 8000 - 500 - 600 = 6900.
        item.width = static_cast<int>(font.width(text) * print::onPaper(size) / font.em());
        item.x = right ? width - margin - item.width : margin;
        item.y = page.height;
        item.first = static_cast<std::uint32_t>(page.texts.size());
        item.count = static_cast<std::uint16_t>(text.size());
        page.texts += text;
    };
    for (std::string line; std::getline(paper, line);) {
        // The page grows with its lines: the first stands at 500 + 480 = 980, the second at 1460.
        page.height += pitch;
        if (line.starts_with("---") || line.starts_with("===")) {
            // A row of dashes or equals signs becomes a thin box from margin to margin, 8000 - 2 *
            // 500 = 7000 wide, raised by a quarter of a line.
            page.items.push_back({.kind = print::Item::box,
                                  .x = margin,
                                  .y = page.height - pitch / 4,
                                  .width = width - 2 * margin,
                                  .height = 20,
                                  .color = ink});
            continue;
        }
        // A line of exactly 40 characters fills the strip and is taken to end in an amount. It is
        // cut at its last space, because padding with spaces would not align amounts in a font
        // whose letters differ in width. Other lines, and a full one without a space, are written
        // whole.
        const std::size_t gap = qv::length(line) == 40 ? line.rfind(' ') : std::string::npos;
        write(line.substr(0, gap), false);
        if (gap != std::string::npos) write(line.substr(gap + 1), true);
    }
    // The lower margin has to be added before the page is moved into pages.
    page.height += margin;
    print::Pages pages;
    pages.add(std::move(page));
    pages.finish();
    std::ofstream(file, std::ios::binary) << print::png(pages, 0, 130);
}

/** A new product in its form, then found by a piece of its name and looked at. */
void showProducts(Album& album) {
    glo->imppor = 7;  // as this station's first rate
    play(Main_Velmondo, [&](User& u) {
        u.press(key::F4);
        u.press(key::Insert);
        // Together with the paint from stock(), this name gives the search below two products to
        // find.
        u.type("01\nUnico\n\n7591001000048\nPintura de aceite roja 1/4 gal.\nBrillante, para metal y madera\n\nPA-14");
        u.click("Costo Actual:");
        u.type("7.50\n\n\n25\n\n\n40\n\n\n10\n");
        u.shot(album.next("producto"));
        u.press(key::Alt + 'A');
        u.shot(album.next("productos"));
        u.press(key::Esc);
        u.press(key::F10);
    });
    // Here the search opens without the main program's frame: the first function opens the window,
    // and the second plays the user in it.
    play([] { findProduct(FindBy::code); },
         [&](User& u) {
             u.type("*pintura\n");
             u.press(key::Down);
             u.shot(album.next("busqueda"));
             u.press(key::Esc);
         });
}

// Prints the last saved document of this kind to a picture instead of a printer. It has to run
// before another document of the kind is saved, and it throws when the printing was not completed.
void printLast(SaleKind kind, const char* format, const std::string& picture) {
    PrintRequest request;
    request.file = formatFile({}, format);
    request.settled = true;
    request.output = std::make_shared<Paper>(picture);
    if (printDocument(lastSaved(kind), request) != print::Outcome::done)
        throw std::runtime_error(std::string("No se imprimió ") + format);
}

void printSale(Album& album) {
    printLast(SaleKind::invoice, "Factura", album.next("papel"));
    printLast(SaleKind::invoice, "Recibo80", album.next("recibo"));
}

/** The frame with its menu, a list and its form, and the form of a user. */
void lookAround(User& u, Album& album) {
    u.shot(album.next("marco-administrador"));
    u.click("Datos generales");
    u.shot(album.next("menu"));
    u.click("Zonas");
    // The zones go in before the picture, so that the list has rows to show.
    addZones(u);
    u.shot(album.next("lista"));
    u.click("Modificar");
    u.shot(album.next("formulario"));
    u.press(key::Esc);
    u.click("Salir");
    for (const char* item : {"Datos generales", "Configuración", "Usuarios"}) u.click(item);
    u.press(key::Enter);
    u.shot(album.next("usuario"));
    while (u.title() != "Menu Velmondo") u.press(key::Esc);
}

void showOtherUsers(const SecUsuML& boss, Album& album) {
    // The rights are loaded before play(), so that the frame already opens with the cashier's.
    CargarPermisosUsuario(cashier(boss));
    play(Main_Velmondo, [&](User& u) {
        u.shot(album.next("marco-cajera"));
        u.press(key::F10);
    });
    CargarPermisosUsuario(newcomer());
    play(Main_Velmondo, [&](User& u) {
        u.shot(album.next("marco-sin-modulos"));
        u.press(key::Alt + 'U');
        u.shot(album.next("cambio-de-usuario"));
        u.click("Cancelar");
        u.answer("Aceptar");
    });
}

}  // namespace

// Answers 2 when the data is refused and 0 when the day has gone through; a step that goes wrong
// throws. The refusal comes before startLibraries(), so there is nothing to end at that point.
int shopTour(Album& album) {
    if (!openOwnData()) {
        std::cerr << "The tour needs a folder of its own, not the data of a shop.\n";
        return 2;
    }
    startLibraries();
    registerFrame();
    prepareWork();
    stock();
    connectPrinter();
    // The first user's record is kept for the whole day: its rights are loaded several times, and
    // cashier() copies it.
    SecUsuML boss;
    findUser(firstUser().code, boss);
    CargarPermisosUsuario(boss);
    play(Main_Velmondo, [&](User& u) {
        lookAround(u, album);
        sell(u, album);
        preview(u, album);
        u.press(key::F10);
    });
    // By now the sale has written the simulated printer's file, and its invoice is still the last
    // one saved, which printSale relies on.
    showReceipt(album.next("recibo-fiscal"));
    printSale(album);
    showProducts(album);
    showStockDocuments(album);
    showCashRegister(album);
    showReceivables(album);
    tillTour(boss, album);
    showReports(album);
    showPosting(album);
    // showPosting works as a bookkeeper, so the owner's rights are loaded again for the return.
    CargarPermisosUsuario(boss);
    returnTour(album);
    // Takes the return that returnTour has just saved.
    printLast(SaleKind::returned, "DevolucionFactura", album.next("devolucion-papel"));
    showTaxBooks(album);
    editionsTour(boss, album);
    showOtherUsers(boss, album);
    CargarPermisosUsuario(boss);
    configurationTour(album);
    endLibraries();
    return 0;
}
