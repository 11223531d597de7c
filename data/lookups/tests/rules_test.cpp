/*
 * Checks single rules of the lists and forms: refusals, linked changes, filters and the values
 * left in glo. Each test inserts its records and calls play() with a lambda that opens a window
 * and another that types, clicks and answers messages as the user. The record handed to a window
 * is both its starting point and its result, so the checks after play() read it or fetch the
 * stored row again with qv::get().
 */
#include <fstream>

#include "data/banks/banks.h"
#include "data/company/session.h"
#include "data/lookups/lookups.h"
#include "data/tables/almacen.h"
#include "data/tables/bancos.h"
#include "data/tables/beneficiarios.h"
#include "data/tables/cuentas.h"
#include "data/tables/departml.h"
#include "data/tables/detmovml.h"
#include "data/tables/movbanco.h"
#include "data/tables/procliml.h"
#include "data/tables/servidores.h"
#include "data/tables/tiposdevolucion.h"
#include "data/tables/tipostar.h"
#include "data/tables/vendedores.h"
#include "runtime/host/folders.h"
#include "runtime/testing/scripted_user.h"
#include "tests/support/empty_shop.h"

using namespace ui;

namespace shop {

/** What single lists and forms demand besides what all of them do. */
class MasterRules : public testing::Test, public tests::EmptyShop {
  protected:
    MasterRules() { createAll(); }
};

TEST_F(MasterRules, AccountsTakeTheirBanksAlong) {
    Bancos ban;
    ban.codigo = "B1", ban.nombre = "Norte", ban.cuentacon = "1.1";
    Cuentas cue;
    cue.cuentacon = "1.1", cue.nombre = "Bancos";
    qv::insert(cue);
    qv::insert(ban);
    // These paths stand for an installed accounting product; the check of cue.mov at the end
    // depends on them.
    glo->rutacontab = "C:\\Contab", glo->rutadatoscontab = "C:\\Contab\\Datos";
    play([&] { Cuentas_Brw(Request::Change, cue); },
         [](User& u) {
             u.press(key::Delete);
             u.answer("Sí");
             EXPECT_EQ(u.message(), "Hay bancos o asientos con esta cuenta, no puede ser eliminada.");
             u.answer("Aceptar");
             // The refusal covers deleting only. The account may still be renamed, and the bank
             // that refers to it has to follow from 1.1 to 1.1.01.
             u.press(key::Enter);
             u.type("1.1.01");
             u.click("Aceptar");
             EXPECT_EQ(u.row(), "1.1.01\t\t\tBancos");
             u.press(key::Insert);
             // The code is checked on leaving its entry, so Tab alone brings up the message, first
             // for an empty code and then for a duplicate.
             u.type("\t");
             EXPECT_EQ(u.message(), "No se ha indicado el código de la cuenta");
             u.answer("Aceptar");
             u.type("1.1.01\t");
             EXPECT_EQ(u.message(), "La cuenta indicada ya existe en el archivo.");
             u.answer("Aceptar");
             EXPECT_EQ(u.focus(), "Cuenta Contable:");
             u.type("1.2\t");
             u.click("Aceptar");
             EXPECT_EQ(u.message(), "No se ha indicado la descripción de la cuenta");
             u.answer("Aceptar");
             u.type("Caja");
             u.click("¿Maneja terceros?");
             u.click("Aceptar");
             u.click("Salir");
             EXPECT_EQ(u.row(), "1.2\t\tSí\tCaja");
             u.press(key::Esc);
         });
    // In memory ban still holds 1.1; fetching it again shows what the rename stored.
    ASSERT_TRUE(qv::get(ban));
    EXPECT_EQ(ban.cuentacon, "1.1.01");
    cue.cuentacon = "1.2";
    ASSERT_TRUE(qv::get(cue));
    EXPECT_TRUE(cue.mov) << "the accounting product is there";
}

TEST_F(MasterRules, BanksShowTheirBook) {
    Bancos ban;
    Movbanco mov;
    // Two banks with one movement each: the single line expected in the book also proves that it
    // is limited to the chosen bank.
    for (const char* code : {"B1", "B2"}) {
        ban.codigo = code, ban.nombre = "Norte";
        qv::insert(ban);
        mov.control = code, mov.codigo = code, mov.fecha = qv::Date(2024, 6, 5), mov.tiporef = "DP";
        mov.referen = "77", mov.beneficiario = "Ana", mov.debitos = qv::Number(1500);
        qv::insert(mov);
    }
    play([&] { Bancos_Brw(Request::Change, ban); },
         [](User& u) {
             u.click("Movimientos");
             EXPECT_EQ(u.lines(), std::vector<std::string>{"05/06/2024\tDepósito\t77\tAna\t1,500.00\t"});
             u.shot("masters/Movimientos.png");
             u.press(key::Esc);
             u.click("Modificar");
             EXPECT_FALSE(u.shows("Saldo libro:")) << "nothing keeps balances here";
             u.press(key::Esc);
             u.click("Borrar");
             u.answer("Sí");
             EXPECT_EQ(u.message(), "El banco seleccionado posee movimientos, no puede ser eliminado.");
             u.answer("Aceptar");
             u.press(key::Esc);
         });
}

// An Enter typed before the user has looked at the list must not pick its highlighted row. When an
// unknown code opens the list, Enter counts only after typing or an arrow key has moved in it; a
// list requested with F2 accepts Enter at once.
TEST_F(MasterRules, AHurriedEnterAfterAnUnknownCodeChoosesNothing) {
    constexpr int shiftAlone = 0x01000020;
    Vendedores ven;
    for (const char* code : {"PX10", "PY", "Z"}) {
        ven.codven = code, ven.nombre = std::string("Vendedor ") + code;
        qv::insert(ven);
    }
    qv::Text<15> code, note;
    play(
        [&] {
            Window w("Prueba");
            w.entry("Código:", code).lookup(ven, SelectVendedor);
            w.entry("Nota:", note);
            w.cancel();
            w.run();
        },
        [&](User& u) {
            // PX2 sorts after PX10 and before PY, so the list opens at PY. The 25 and its Enter,
            // typed for the next entry, must neither choose PY nor end up in Nota.
            u.burst("px2\n25\n");                      // typed on, without a look at the screen
            u.press(shiftAlone), u.press(key::Enter);  // capitals begin with it, also those of a scanner
            EXPECT_EQ(u.title(), "Seleccione un vendedor");
            EXPECT_EQ(u.row(), "PY\tVendedor PY");
            u.type("px");
            u.press(key::Enter);
            EXPECT_EQ(u.focus() + code, "Nota:PX10") << "now it is what he typed";
            EXPECT_EQ(u.value("Nota:"), "");
            u.click("Código:");
            // Q falls between PY and Z, so the list stands at Z and ignores Enter again. Up moves
            // to PY and makes the next Enter count.
            u.type("q\n");
            u.press(key::Enter);
            EXPECT_EQ(u.title(), "Seleccione un vendedor");
            u.press(key::Up);
            u.press(key::Enter);
            EXPECT_EQ(code, "PY") << "an arrow has chosen it";
            u.click("Código:");
            u.type("Y\n");
            u.press(key::Esc);
            u.press(key::F2);
            u.press(key::Enter);
            EXPECT_EQ(code, "PX10") << "he has asked for this list";
            u.press(key::Esc);
        });
}

TEST_F(MasterRules, ProvidersEarnAPercentageOrAnAmount) {
    Servidores svd;
    svd.codser = "T1", svd.nombre = "Ana", svd.direcc1 = "Calle 1", svd.numtel = "555";
    // The form refuses a percentage together with an amount, so this state is inserted directly to
    // start from it.
    svd.porcomision = qv::Number(10), svd.montocomision = qv::Number(50);
    qv::insert(svd);
    DetMovML det;
    det.prime();
    // One movement with the provider's code is enough to block the deletion below.
    det.control = "1", det.codser = "T1";
    qv::insert(det);
    play([&] { Servidores_Brw(Request::Change, svd); },
         [](User& u) {
             u.click("Modificar");
             u.click("Aceptar");
             EXPECT_NE(u.message().find("Seleccione uno solamente"), std::string::npos) << u.message();
             u.answer("Aceptar");
             EXPECT_EQ(u.focus(), "Comisión %:");
             // Leaving one commission entry clears the other: 12 sets the amount to 0.00, then 80
             // sets the percentage to 0.00, and the 80 is stored.
             u.type("12\t");
             EXPECT_EQ(u.value("Monto comisión:"), "0.00");
             u.type("80\t");
             EXPECT_EQ(u.value("Comisión %:"), "0.00");
             u.click("Aceptar");
             u.click("Borrar");
             EXPECT_EQ(u.message(), "El servidor seleccionado posee movimientos, no puede ser eliminado.");
             u.answer("Aceptar");
             u.press(key::Esc);
         });
    ASSERT_TRUE(qv::get(svd));
    EXPECT_EQ(svd.montocomision, qv::Number(80));
}

TEST_F(MasterRules, SomeRowsAndLevelsAreNotForEveryone) {
    DepartML dep;
    dct->cat1 = false;
    // Called outside play(), with no user to close a window, so the form has to return false by
    // itself.
    EXPECT_FALSE(ArbolCategorias_FRM2(Request::Insert, dep)) << "the company does not use this level";
    TiposDevolucion dev;
    dev.coddev = "SINFACTURA";
    qv::insert(dev);
    // The masters test expects this code to be left out of the list; here the form is called
    // directly and has to refuse on its own.
    play([&] { EXPECT_FALSE(Update_TiposDevolucion(Request::Delete, dev)); },
         [](User& u) {
             EXPECT_EQ(u.message(), "Este código es de uso restringido, no puede eliminarse");
             u.answer("Aceptar");
         });
}

// Esc on a form with typed text asks first. No returns to it with the text kept; Sí after Cancelar
// drops the text and leaves the record empty.
TEST_F(MasterRules, PayeesAreNotLostByEsc) {
    Beneficiarios ben;
    play([&] { EXPECT_FALSE(Beneficiarios_Update(Request::Insert, ben)); },
         [](User& u) {
             u.type("Ana");
             u.press(key::Esc);
             EXPECT_NE(u.message(), "");
             u.answer("No");
             EXPECT_EQ(u.value("Nombre:"), "Ana");
             u.click("Cancelar");
             u.answer("Sí");
         });
    EXPECT_EQ(ben.nombre, "");
    for (const char* name : {"Ana", "Anabel", "Beto"}) {
        ben.nombre = name;
        qv::insert(ben);
    }
    // The name in the record filters the list regardless of case: "an" keeps Ana and Anabel and
    // drops Beto.
    ben.nombre = "an";
    play([&] { EXPECT_TRUE(SelecBeneficiario(Request::Select, ben)); },
         [](User& u) {
             EXPECT_EQ(u.lines(), (std::vector<std::string>{"Ana", "Anabel"})) << "what the caller looks for";
             u.press(key::End);
             u.press(key::Enter);
         });
    EXPECT_EQ(ben.nombre, "Anabel");
}

TEST_F(MasterRules, TwoInstrumentsAreChosenAtOnce) {
    // Two records of one type must stay independent: choosing Cheque into second may not disturb
    // Visa in tar.
    TiposTar tar, second("ATRA2");
    // The explicit std::pair fixes the element type of the list, which a bare pair of braces could
    // not supply.
    for (const auto& [code, name] : {std::pair("01", "Visa"), {"02", "Cheque"}}) {
        tar.codtar = code, tar.nombre = name;
        qv::insert(tar);
    }
    play([&] { EXPECT_TRUE(SeleccTarjeta(Request::Select, tar)); },
         [](User& u) { u.press(key::Home), u.press(key::Enter); });
    play([&] { EXPECT_TRUE(SeleccInstrumento2(Request::Select, second)); },
         [](User& u) { u.press(key::End), u.press(key::Enter); });
    EXPECT_EQ(tar.nombre, "Visa");
    EXPECT_EQ(second.nombre, "Cheque");
}

// A choice sets both ends of the range in glo to the same code. Cancelling does not keep that
// range but widens it again, up to a row of Z.
TEST_F(MasterRules, SellersAreTheRangeOfTheNextReport) {
    Vendedores ven;
    ven.codven = "V1", ven.nombre = "Ana";
    qv::insert(ven);
    play([&] { EXPECT_TRUE(SeleccVendedores(Request::Select, ven)); }, [](User& u) { u.press(key::Enter); });
    EXPECT_EQ(glo->codvendes, "V1");
    EXPECT_EQ(glo->codvenhas, "V1");
    play([&] { EXPECT_FALSE(SeleccVendedores(Request::Select, ven)); }, [](User& u) { u.press(key::Esc); });
    EXPECT_EQ(glo->codvendes, "");
    EXPECT_EQ(glo->codvenhas, "ZZZZZZZZZZZ");
}

TEST_F(MasterRules, FormatsReadWhatWasPicked) {
    Almacen alm;
    alm.codigo = "03";
    qv::insert(alm);
    ProCliML pro;
    pro.tipreg = 1, pro.codigo = "C1";
    qv::insert(pro);
    // Esc comes first, while glo holds no choice yet; after Enter the two codes join to 03C1. The
    // loop variable does not get in the way of key::Esc, because a name before :: is looked up
    // among namespaces and types only.
    for (const int key : {key::Esc, key::Enter}) {
        play([&] { Almacen_Brw(Request::Select, alm); }, [&](User& u) { u.press(key); });
        play([&] { SelecClientes(Request::Select, pro); }, [&](User& u) { u.press(key); });
        EXPECT_EQ(glo->deposito + glo->codigo, key == key::Esc ? "" : "03C1");
    }
}

}  // namespace shop
