/*
 * Follows two products, one with serial numbers and one without, through a charge, a transfer, a
 * sale and a discharge, and compares what is left with the expected holdings. Each step builds on
 * the quantities and serials that the earlier ones left, so neither their order nor their numbers
 * can change alone. While the documents are played, the usual print output is replaced by one that
 * counts papers and saves them as pictures.
 */
#include "tests/tour/stock_tour.h"

#include <fstream>
#include <stdexcept>

#include "data/tables/centroscostos.h"
#include "inventory/windows/product_form.h"
#include "mainprog/frame.h"
#include "runtime/print/preview/paint.h"
#include "runtime/print/report.h"
#include "runtime/testing/scripted_user.h"
#include "tests/support/stock_room.h"

using namespace ui;
using namespace shop;

namespace {

constexpr char drill[] = "7591001000901", cable[] = "7591001000918";

/** Keeps the first page of each paper as a picture. */
struct Printer final : print::Output {
    explicit Printer(Album& album) : album(album) {}
    void end(const std::shared_ptr<const print::Pages>& pages, const print::Request&) override {
        std::ofstream(album.next("papel-de-almacen"), std::ios::binary) << print::png(*pages, 0, 130);
        ++papers;
    }
    Album& album;
    int papers = 0;
};

void addProducts() {
    // The first round makes the drill, which has serials, costs 84 and sells at 168; the second
    // makes the cable, which has none, at 1250 and 2500.
    for (const bool serials : {true, false}) {
        InventML inv;
        inv.prime();
        inv.codpro = serials ? drill : cable;
        inv.descrip1 =
            serials ? "Taladro percutor inalámbrico 20 V con dos baterías" : "Cable eléctrico n.º 12, rollo de 100 m";
        inv.codigo = "01", inv.unidad = "UND", inv.usaserial = serials, inv.imppor = 7;
        inv.costopro = inv.costoact = serials ? 84 : 1250;
        inv.precio1 = inv.costopro * 2;
        qv::insert(inv);
    }
    CentrosCostos cen;
    // discharge() types this name, so the row must be there before it.
    cen.centrocosto = "Mantenimiento";
    qv::insert(cen);
}

void open(User& u, const char* item) {
    for (const char* step : {"Movimientos", "Inventario", item}) u.click(step);
}

/** From the line form to the printed paper, and out. */
void finish(User& u, Album& album, const char* picture) {
    u.press(key::Esc);
    // A message and the window for remarks don't come with every document, so they are answered
    // only when they are there. An unconditional click would miss its window.
    if (!u.message().empty()) u.answer("Aceptar");
    u.shot(album.next(picture));
    u.type("\n1\n");
    if (u.title() == "Observaciones") u.click("Aceptar");
    u.type("\n");
    u.press(key::Esc);
}

void charge(User& u, Album& album) {
    open(u, "Cargos de inventario");
    u.type("\n1\n\nRosa Díaz\nCompra a Ferretera del Istmo\nGuía 4471\n");
    // Charges 1200 rolls and 6 drills. The serials are generated below from TP-2026-001 for 6
    // pieces, which gives 001 to 006.
    u.type(std::string(cable) + "\n1200\n" + drill + "\n6");
    u.shot(album.next("cargo"));
    u.type("\n");
    u.press(key::F3);
    u.type("TP-2026-001\n6\n");
    u.shot(album.next("generar-serie"));
    u.type("\n");
    u.shot(album.next("seriales"));
    u.type("\n");
    finish(u, album, "cargo-total");
}

void transfer(User& u, Album& album) {
    open(u, "Traslados o traspasos entre almacenes");
    // Moves 200 rolls and 3 drills from warehouse 1 to 2, so 1000 rolls and 3 drills stay behind.
    // The serials picked below are 001 to 003.
    u.type("1\n2\nRosa Díaz\nSurtido de la sucursal\n\n" + std::string(cable) + "\n200\n" + drill + "\n3\n");
    u.press(key::F2);
    for (const char* serial : {"TP-2026-001", "TP-2026-002", "TP-2026-003"}) u.row(serial);
    u.shot(album.next("seriales-disponibles"));
    u.press(key::Esc);
    u.type("\n");
    u.shot(album.next("traslado"));
    finish(u, album, "traslado-total");
}

void sellFromSecondWarehouse(User& u) {
    u.press(key::F5);
    u.type("C-00012\n\n02\n" + std::string(drill) + "\n1\n");
    // Enter is pressed until the window for serials comes, but at most three times, so that a
    // window that fails to appear can't hold the tour here. In the loop below, an empty product
    // field shows that the line has been taken.
    for (int i = 0; i < 3 && u.title() != "Seriales"; ++i) u.type("\n");
    u.type("TP-2026-002\n");
    for (int i = 0; i < 3 && !u.value("Producto:").empty(); ++i) u.type("\n");
    u.press(key::Up);
    u.press(key::Shift + key::Esc);
    // The drill sells at 168, which is 179.76 with 7% tax, so 200 covers it.
    u.type("\n200\n\n\n\n\n\n");
    u.press(key::Esc);
    u.answer("Sí");
}

void discharge(User& u, Album& album) {
    open(u, "Descargos de inventario");
    u.press(key::Alt + 'L');
    u.click("Almacén:");
    // Takes drill 003 and 2 rolls out of warehouse 2, where 200 - 2 = 198 rolls remain.
    u.type("2\nMantenimiento\nRosa Díaz\nUso del taller\n\n" + std::string(drill) + "\n1\nTP-2026-003\n\n" + cable +
           "\n2\n");
    u.press(key::Up);
    // The smaller screen is for this picture alone; the usual size is back before the script goes
    // on.
    u.screen(1024, 768), u.shot(album.next("descargo")), u.screen(1366, 768);
    finish(u, album, "descargo-total");
}

void reprint(User& u, Album& album) {
    open(u, "Impresión cargos, descargos");
    u.click("Traslados o traspasos");
    u.press(key::Space);
    u.shot(album.next("reimpresion-de-traslados"));
    u.click("Imprimir");
    u.answer("Sí");
    u.click("Salir");
}

}  // namespace

void showStockDocuments(Album& album) {
    addProducts();
    const auto printer = std::make_shared<Printer>(album);
    // Kept so that the steps after this tour print as before.
    const auto usual = print::Output::usual;
    print::Output::usual = printer;
    play(mainprog::Main_Velmondo, [&](User& u) {
        charge(u, album);
        transfer(u, album);
        sellFromSecondWarehouse(u);
        discharge(u, album);
        reprint(u, album);
        u.press(key::F10);
    });
    print::Output::usual = usual;
    InventML inv = productOf(drill)->inv;
    play([&] { inventory::Updateproductos(Request::Change, inv); },
         [&](User& u) {
             u.press(key::Alt + '2');
             u.click("Seriales");
             u.shot(album.next("seriales-del-producto"));
             u.press(key::Esc);
             u.click("Cancelar");
         });
    const std::string left = tests::stockRoom::holdings(drill) + ", " + tests::stockRoom::holdings(cable);
    // Before the bar stands warehouse 1, after it warehouse 2. Of the six drills 004 to 006 never
    // moved, 002 was sold and 003 discharged, so 001 is left in the second. The cable has 1200 -
    // 200 = 1000 and 200 - 2 = 198. Three papers from finish() and one from reprint() make the
    // least of four.
    if (left != "3 TP-2026-004 TP-2026-005 TP-2026-006|1 TP-2026-001, 1000|198" || printer->papers < 4)
        throw std::runtime_error("Quedaron " + left + " y " + std::to_string(printer->papers) + " papeles");
}
