/*
 * Plays a clinic and a gym with data that it adds itself: a specialist is registered, an insurer
 * is invoiced for a patient, and a gym product is charged. Order matters, because the invoice
 * names the specialist just registered, who has been given its format. Papers go to a `Printer`,
 * which replaces the usual output during the tour and collects the text that is checked at the
 * end. Before those checks the editions are switched off, and the print settings and the output
 * are put back.
 */
#include <fstream>
#include <stdexcept>

#include "data/company/company.h"
#include "data/company/session.h"
#include "data/products/fields.h"
#include "data/tables/procliml.h"
#include "data/tables/secusuml.h"
#include "data/tables/serbaremosa.h"
#include "data/tables/serbaremosc.h"
#include "data/tables/serespecialidad.h"
#include "data/tables/vendedores.h"
#include "data/users/rights.h"
#include "mainprog/frame.h"
#include "runtime/print/preview/paint.h"
#include "runtime/print/report.h"
#include "runtime/store/records.h"
#include "runtime/testing/scripted_user.h"
#include "tests/tour/tour.h"

using namespace ui;
using namespace shop;

namespace {

/** Keeps the first page of each paper as a picture, and its text. */
struct Printer final : print::Output {
    explicit Printer(Album& album) : album(album) {}
    void end(const std::shared_ptr<const print::Pages>& pages, const print::Request&) override {
        std::ofstream(album.next("papel-de-edicion"), std::ios::binary) << print::png(*pages, 0, 130);
        // Adds up over the papers, so a phrase is found whichever of them bears it, provided that
        // it is on a first page.
        text += pages->lines(0);
    }
    Album& album;
    std::string text;
};

void switchEditions(const SecUsuML& boss, bool on) {
    // `boss` may be older than the table, so a copy is read again before it is changed. The rights
    // of the session are loaded last, from the record as it then stands.
    SecUsuML sec = boss;
    qv::reread(sec);
    sec.serfactura = on;
    qv::update(sec);
    ParameML par = company();
    par.activargym = on;
    qv::update(par);
    CargarPermisosUsuario(sec);
}

void addService(const char* code, const char* name, const char* group, int price) {
    InventML inv;
    inv.prime();
    inv.codpro = code, inv.descrip1 = name, inv.codigo = "01", inv.grupoinv = group, inv.tipinv = 1;
    // An empty group makes `usaservidor` true, as for the consultation; the laboratory tests have
    // a group and get false.
    inv.precio1 = inv.precio2 = inv.precio3 = price, inv.imppor = 7, inv.usaservidor = !*group;
    qv::insert(inv);
}

/** What a practice brings along: a speciality, an insurer with its tariff, a consultation and laboratory tests. */
void fillClinic() {
    SEREspecialidad sesp;
    sesp.especialidad_me = "Medicina interna";
    qv::insert(sesp);
    addService("CONSULTA", "Consulta de medicina interna", "", 60);
    addService("LAB-01", "Hemograma completo", "HEMATOLOGÍA", 12);
    addService("LAB-02", "Tiempo de protrombina", "HEMATOLOGÍA", 9);
    addService("LAB-10", "Perfil lipídico", "QUÍMICA", 25);
    SERBaremosA bara;
    bara.nombrebaremo = "Plan Istmo Salud";
    qv::insert(bara);
    SERBaremosC barc;
    // The tariff refers to the insurer's plan by name and sets 45 for a consultation that
    // otherwise costs 60.
    barc.nombrebaremo = bara.nombrebaremo, barc.codpro = "CONSULTA", barc.precio1 = 45;
    qv::insert(barc);
    ProCliML pro;
    pro.prime();
    pro.tipreg = 1, pro.codigo = "SEGURO", pro.nombre = "Aseguradora del Istmo, S. A.", pro.rif = "155-77-2001";
    pro.direcc1 = "Calle 50, torre B", pro.precio = 1, pro.codven = "8-701-22", pro.nombrebaremo = bara.nombrebaremo;
    pro.tipocli = "Contribuyente";
    qv::insert(pro);
    // The same code and group names as in the services added above; a group spelled differently
    // here would not match them.
    dct->departamento = "01", dct->grupoinv1 = "HEMATOLOGÍA", dct->grupoinv2 = "QUÍMICA";
}

void open(User& u, const char* menu, const char* edition, const char* item) {
    for (const char* step : {menu, edition, item}) u.click(step);
}

void registerSpecialist(User& u, Album& album) {
    open(u, "Datos generales", "Clínica", "Especialistas");
    u.click("Agregar");
    u.type("8-701-22\tDra. Marisol Vega de Arosemena\t");
    u.pick("Especialidad:"), u.press(key::Enter);
    u.shot(album.next("especialista"));
    u.click("Aceptar"), u.click("Salir");
    u.click("Datos generales"), u.click("Vendedores - Cobradores");
    u.row("Marisol"), u.click("Modificar");
    u.click("Formato de factura:"), u.type("FacturaClinica.rpt\t");
    u.shot(album.next("formato-del-facturador"));
    u.click("Aceptar"), u.click("Cerrar");
}

void invoicePayer(User& u, Album& album) {
    open(u, "Movimientos", "Clínica", "Facturación");
    u.type("SEGURO\n");
    u.press(key::Alt + 'H'), u.type("C-00012\n\n\n");
    u.press(key::F6), u.type("\n\n");
    u.press(key::F4), u.type("\nAP-20417\n\n");
    if (u.title() != "Agregando detalle") u.press(key::Enter);  // the warehouse
    u.type("CONSULTA\n");
    // Enter is pressed until the window for the specialist comes, five times at most.
    for (int i = 0; i < 5 && u.title() != "Datos de servidor"; ++i) u.type("\n");
    u.type("8-701-22\n\n");
    u.shot(album.next("clinica-renglon"));
    u.press(key::Up), u.press(key::Alt + 'L');
    u.press(key::Space), u.row("protrombina"), u.press(key::Alt + '2'), u.press(key::Space), u.press(key::Alt + '1');
    u.shot(album.next("pruebas-de-laboratorio"));
    u.press(key::Esc), u.answer("Sí");
    u.shot(album.next("clinica"));
    // The larger size is set again at once, for the pictures that follow.
    u.screen(1024, 768), u.shot(album.next("clinica-1024")), u.screen(1366, 768);
    u.press(key::Esc);
    u.type("10\n");
    // The number of fields before the reminder is left open; forty is the limit that keeps the
    // tour from hanging.
    for (int i = 0; i < 40 && !u.message().starts_with("Recuerda"); ++i) u.type("\n");
    u.shot(album.next("parte-del-paciente"));
    for (int i = 0; i < 4 && !u.shows("Pagador:"); ++i) u.type("\n");
    u.click("Salir"), u.answer("Sí");
}

void chargeGymProduct(User& u, Album& album) {
    open(u, "Datos generales", "Gimnasio", "Productos");
    u.click("Agregar");
    u.type("TOALLA\tToalla de microfibra\t");
    u.click("Precio (1):"), u.type("15\t");
    u.shot(album.next("producto-de-gimnasio"));
    u.click("Aceptar"), u.click("Salir");
    open(u, "Movimientos", "Gimnasio", "Cargos");
    // No Enter follows the last number, so the picture shows the line still being typed; the Enter
    // after it completes the line. The 24 is the quantity that the end of the tour looks for in
    // stock.
    u.type("\nRosa Díaz\n\n\nTOALLA\n24\n8.5\n15");
    u.shot(album.next("cargo-de-gimnasio"));
    u.type("\n"), u.press(key::Esc);
    u.shot(album.next("cargo-de-gimnasio-total"));
    u.click("Aceptar"), u.click("Salir");
}

}  // namespace

void editionsTour(const SecUsuML& boss, Album& album) {
    const auto printer = std::make_shared<Printer>(album);
    const auto usual = std::exchange(print::Output::usual, printer);
    switchEditions(boss, true);
    fillClinic();
    const auto fiscal = std::exchange(glo->impfiscal, 0);
    const auto copies = std::exchange(glo->copias, 1);
    play(mainprog::Main_Velmondo, [&](User& u) {
        registerSpecialist(u, album);
        invoicePayer(u, album);
        chargeGymProduct(u, album);
        u.press(key::F10);
    });
    glo->impfiscal = fiscal, glo->copias = copies;
    switchEditions(boss, false);
    print::Output::usual = usual;
    // The amount agrees with 45 for the consultation and 12, 9 and 25 for the tests, 91 together,
    // less the 10 typed for the patient's part: 81, and with 7 percent on top 86.67.
    for (const char* text : {"Iván Quintero García", "Marisol Vega", "AP-20417", "86.67"})
        if (printer->text.find(text) == std::string::npos)
            throw std::runtime_error(std::string("La factura de la clínica no dice ") + text);
    // The product was created in this tour, so its stock is what the one charge brought in.
    if (productCoded("TOALLA").existencia != 24) throw std::runtime_error("El cargo del gimnasio no entró.");
}
