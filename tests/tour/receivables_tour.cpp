#include <stdexcept>

#include "data/company/session.h"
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

/** Enter through the fields of a window until it closes. A description is typed where it is asked for. */
void confirm(User& u, const char* description = "") {
    const std::string title = u.title();
    for (int field = 0; field < 40 && u.title() == title; ++field)
        u.type(u.focus() == "Descripción:" ? description + std::string("\n") : "\n");
}

/** Ten cans of paint for 324.80, of which nothing is paid. */
void sellOnCredit(User& u) {
    u.press(key::F5);
    u.type(builder + std::string("\n\n01\n7591001000017\n10\n\n"));
    u.press(key::Up);
    u.click("Totalizar");
    u.click("Monto a pagar:");
    u.type("0\n");
    confirm(u);
    if (u.title() == "Resumen") u.type("\n");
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
    u.click("Base imponible:");
    u.type("0\n");
    u.shot(album.next("cxc-totalizar"));
    confirm(u, "Abono a cuenta");
    u.press(key::Esc);
    u.shot(album.next("cxc-cuenta"));
    expect(u.value("Saldo cliente:") == "204.80", "El saldo del cliente es " + u.value("Saldo cliente:"));
    u.click("Salir");
}

reports::PrintRequest onPaper(Album& album, const char* name) {
    reports::PrintRequest request;
    request.settled = true;
    request.output = std::make_shared<Paper>(album.next(name));
    return request;
}

}  // namespace

void showReceivables(Album& album) {
    addCustomerWithCredit();
    dct->valcobrador = "01";
    glo->copias = 0;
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
