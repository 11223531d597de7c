/*
 * Drives the seller form with scripted users. Each play call takes two functions: the first opens
 * the form, and the second types, clicks and checks what appears. The form writes straight into
 * the record it was given, so results are read from that record, in the photo test even while the
 * form is open. For the photo, a shell script takes the place of the camera program, and the files
 * laid in the program folder are removed at the end.
 */
#include "data/tables/vendedores.h"

#include <filesystem>
#include <fstream>

#include "data/company/session.h"
#include "data/lookups/lookups.h"
#include "runtime/host/folders.h"
#include "runtime/testing/scripted_user.h"
#include "tests/support/empty_shop.h"
#include "tests/system/system.h"

using namespace ui;

namespace shop {

class Sellers : public testing::Test, public tests::EmptyShop {
  protected:
    Sellers() { create({"Vendedores"}); }
};

TEST_F(Sellers, HaveCommissionsByPriceAndByRanges) {
    // The form reads these titles while it builds its captions, so they are set before it opens.
    glo->titprecio1 = "Mayor", glo->titprecio2 = "Detal", glo->titprecio3 = "Empleado";
    Vendedores ven;
    play([&] { EXPECT_TRUE(Vendedores_New_Upd(Request::Insert, ven)); },
         [](User& u) {
             u.type("V01\tCarmen Ortega");
             u.shot("masters/seller1.png");
             u.click("2) Cálculo simple de comisiones");
             u.type("101\t");
             EXPECT_NE(u.message(), "");
             u.answer("Aceptar");
             // The refused 101 keeps the focus, so the next text replaces it: 5 lands in
             // porvenbajo, and the Tab leads on to 7.5 for porvenp1.
             EXPECT_EQ(u.focus(), "% por debajo del mínimo:");
             u.type("5\t7.5\t");
             u.shot("masters/seller2.png");
             u.click("4) Comisión por tabla de ventas");
             u.click("¿Usa tabla de ventas?");
             u.click("Porcentaje");
             u.click("Rango de ventas 1 desde:");
             // The Tabs walk along one range: 0 is its lower bound, 1000 its upper bound and 2.5
             // its factor, kept in tvr1cal.
             u.type("0\t1000\t2.5\t");
             u.shot("masters/seller4.png");
             u.click("Aceptar");
         });
    EXPECT_EQ(ven.porvenbajo, qv::Number::of("5"));
    EXPECT_EQ(ven.porvenp1, qv::Number::of("7.5"));
    EXPECT_EQ(ven.tipocalculoventa, "Porcentaje");
    EXPECT_EQ(ven.tvr1cal, qv::Number::of("2.5"));
}

/** The program of the camera, which leaves this answer; without one it is not installed. */
static void camera(const char* answer) {
    const auto program = host::programFolder() / "NexFoto.exe";
    // Each call starts afresh. A null answer leaves no program, while an empty one leaves a
    // program that notes its argument and answers nothing.
    std::filesystem::remove(program);
    if (!answer) return;
    std::ofstream(program) << "#!/bin/sh\necho \"$1\" >asked.txt\n" << answer;
    std::filesystem::permissions(program, std::filesystem::perms::owner_all);
}

TEST_F(Sellers, HaveAPhoto) {
    tests::onlyOnLinux("the camera is a script");
    glo->rutafotos = "Fotos";
    Vendedores ven;
    ven.foto = "ya no está.png";
    play([&] { Vendedores_New_Upd(Request::View, ven); },
         [](User& u) {
             EXPECT_FALSE(u.shows("Tomar foto")) << "this station names no program";
             u.shot("");
             u.press(key::Esc);
         });
    // The button depends on this entry only. The program itself may be absent, which the step with
    // camera(nullptr) uses to get a message.
    std::ofstream(host::programFolder() / "Quorvis.ini")
        << "[Programas]\nNexFoto=" << (host::programFolder() / "NexFoto.exe").string();
    play([&] { EXPECT_FALSE(Vendedores_New_Upd(Request::Insert, ven)); },
         [&](User& u) {
             u.click("Tomar foto");
             EXPECT_EQ(u.message(), "Indique el identificador del vendedor.");
             u.answer("Aceptar");
             u.type("../V1");
             u.click("Tomar foto");
             EXPECT_NE(u.message(), "") << "no name of a file";
             u.answer("Aceptar");
             u.type("V 1");
             camera(nullptr);
             u.click("Tomar foto");
             EXPECT_NE(u.message().find("NexFoto"), std::string::npos) << "it is not installed";
             u.answer("Aceptar");
             camera("echo Foto >NewFoto.txt");
             u.click("Tomar foto");
             EXPECT_EQ(ven.foto, "Fotos\\VV 1.bmp");
             camera("");
             u.click("Tomar foto");
             EXPECT_EQ(ven.foto, "Fotos\\VV 1.bmp") << "given up: the answer of the last time does not count";
             camera("echo SinFoto >NewFoto.txt");
             u.click("Tomar foto");
             EXPECT_EQ(ven.foto, "Fotos\\NoFoto.bmp");
             u.click("Cancelar");
         });
    std::string asked;
    std::getline(std::ifstream(host::programFolder() / "asked.txt") >> std::ws, asked);
    // The argument is the prefix V joined to the code "V 1", a comma and the picture folder. Each
    // run overwrites asked.txt, so this is the last one.
    EXPECT_EQ(asked, "VV 1," + (host::pictureFolder() / "Fotos/").string());
    camera(nullptr);
    for (const char* file : {"NewFoto.txt", "asked.txt", "Quorvis.ini"})
        std::filesystem::remove(host::programFolder() / file);
}

}  // namespace shop
