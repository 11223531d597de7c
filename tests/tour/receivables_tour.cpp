/*
 * Follows a debt from the sale to the paper: a customer with credit is added, buys without paying,
 * pays a part, and gets a receipt and a statement. The windows come first and must leave the
 * payment saved, because the receipt is looked up afterwards as the last one made. The statement
 * is asked for by the customer code that was typed in the windows.
 */
#include <stdexcept>

#include "data/documents/last_document.h"
#include "mainprog/frame.h"
#include "receivables/rules/saving.h"
#include "runtime/store/records.h"
#include "runtime/testing/scripted_user.h"
#include "tests/tour/paper.h"
#include "tests/tour/tour.h"

using namespace ui;
using namespace shop;
using namespace shop::receivables;

namespace {

constexpr auto builder = "C-00031";

void expect(bool holds, const std::string& complaint) {
    if (!holds) throw std::runtime_error(complaint);
}

void addCustomerWithCredit() {
    ProCliML pro;
    pro.prime();
    pro.tipreg = 1;
    pro.codigo = builder;
    pro.nombre = "Constructora Istmo y Asociados, S.A.";
    pro.represen = "Marta Ríos";
    pro.rif = "155-22-3344";
    pro.direcc1 = "Av. Balboa, Torre Mar, piso 4";
    pro.precio = 1;
    pro.codven = "01";
    pro.percredito = true;
    pro.diascre = 30;
    qv::insert(pro);
}

/** Ten cans of paint, of which nothing is paid. The account can be reached from the sale too. */
void sellOnCredit(User& u) {
    u.press(key::F5);
    // The title is kept to recognise the sale once the totals and the account have been left
    // again.
    const std::string sale = u.title();
    u.type(builder + std::string("\n\n01\n7591001000017\n10\n\n"));
    u.press(key::Up);
    u.click("Totalizar");
    u.click("Monto a pagar:");
    u.type("0\n");
    // Enter runs through the fields of the totals until the sale is in front again, sixty times at
    // most.
    for (int field = 0; field < 60 && u.title() != sale; ++field) u.type("\n");
    u.click("Ver");
    u.click("Abo.-Anticp.");
    expect(u.title() == "Cuentas por cobrar", "La venta no abre las cuentas por cobrar.");
    u.press(key::Esc);
    expect(u.title() == sale, "La venta no continúa.");
    u.press(key::Esc);
    u.answer("Sí");
}

void takePartPayment(User& u, Album& album) {
    u.press(key::F6);
    u.type(builder + std::string("\n"));
    u.press(key::Alt + 'P');
    u.type("\n120\n\n");
    u.shot(album.next("cxc-pago"));
    u.press(key::Esc);
    u.press(key::Alt + 'C');
    u.type("01\nAbono a cuenta\n\n0\n");
    u.shot(album.next("cxc-totalizar"));
    u.press(key::Alt + 'A');
    u.press(key::Esc);
    u.shot(album.next("cxc-cuenta"));
    // Credits are shown in brackets, so the 120 typed above has to read (120.00).
    expect(u.value("Créditos:") == "(120.00)", "Los créditos del cliente son " + u.value("Créditos:"));
    u.click("Salir");
}

reports::PrintRequest onPaper(Album& album, const char* name) {
    reports::PrintRequest request;
    request.settled = true;
    // The picture's number is taken when the request is made, before anything is printed; `Paper`
    // then writes a PDF of the same name beside the picture.
    request.output = std::make_shared<Paper>(album.next(name));
    return request;
}

}  // namespace

void showReceivables(Album& album) {
    addCustomerWithCredit();
    play(mainprog::Main_Velmondo, [&](User& u) {
        sellOnCredit(u);
        takePartPayment(u, album);
        u.press(key::F10);
    });
    expect(reports::printDocument(lastDocument(lastReceipt), onPaper(album, "cxc-recibo")) == print::Outcome::done,
           "No salió el recibo de caja.");
    expect(reports::printStatement(1, builder, onPaper(album, "cxc-estado-de-cuenta")) == print::Outcome::done,
           "No salió el estado de cuenta.");
}
