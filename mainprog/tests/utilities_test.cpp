/*
 * Drives the utility windows with a scripted user: the processing date, two procedures that only
 * show a message, and the map page. The date tests work on the shared dct, so each step starts
 * from what the one before left there.
 */
#include "mainprog/utilities/utilities.h"
#include "data/company/session.h"
#include "data/menu/registry.h"
#include "runtime/testing/scripted_user.h"

using namespace ui;

namespace shop::mainprog {

TEST(Utilities, OnlyAcceptingChangesTheProcessingDate) {
    const qv::Date before(2026, 3, 10);
    dct->fechaproceso = before;
    // Cancel comes first, so the check at the top of the second round proves that it changed
    // nothing.
    for (const std::string button : {"Cancelar", "Aceptar"}) {
        EXPECT_EQ(dct->fechaproceso, before);
        play(CambioFecha, [&](User& u) {
            u.type("15/03/2026\n");
            u.shot("processing-date.png");
            u.click(button);
        });
    }
    // March 10 plus five days is the typed March 15.
    EXPECT_EQ(dct->fechaproceso, before + 5);
    play(CambioFecha, [](User& u) {
        // Digits without separators are read as day, month and year. After No the window stays
        // open for another date.
        u.type("31122062\n\n");
        EXPECT_EQ(u.message(), "La fecha 31/12/2062 es posterior a hoy.|¿Desea trabajar con ella de todas formas?");
        u.answer("No");
        u.type("30122062\n\n");
        u.answer("Sí");
    });
    EXPECT_EQ(dct->fechaproceso, qv::Date(2062, 12, 30));
    play(CambioFecha, [](User& u) {
        u.press(key::Delete);
        u.click("Aceptar");
        EXPECT_EQ(u.message(), "No ha indicado la fecha de proceso");
        u.answer("Aceptar");
        // The message about the missing date leaves today in the field, so accepting again takes
        // it.
        u.click("Aceptar");
    });
    EXPECT_EQ(dct->fechaproceso, qv::Date::today());
}

TEST(Utilities, DeclarationAndReconversionSayThatTheyDoNothing) {
    registerUtilities();
    for (const std::string name : {"SeniatTXT_Win", "Reconversion_WIN"})
        play([&] { runAllowed(name); },
             [&](User& u) {
                 u.shot(name + ".png");
                 u.click("Aceptar");
                 EXPECT_TRUE(u.message().starts_with("Esta versión no"));
                 u.answer("Aceptar");
             });
}

TEST(Utilities, TheMapOpensOnlyWebPagesWithAnEncodedAddress) {
    // The address is encoded byte by byte in UTF-8: a space becomes %20, and ñ becomes two bytes,
    // %C3%B1.
    EXPECT_EQ(mapPage("https://mapa.test/maps", "from:Peña #3 & \"B\""),
              "https://mapa.test/maps?q=from%3APe%C3%B1a%20%233%20%26%20%22B%22");
    play(GoogleMaps, [](User& u) {
        u.shot("map.png");
        u.click("URL:");
        u.press(key::Ctrl + 'A');
        u.type("file:///etc");
        u.click("Direcciones");
        EXPECT_EQ(u.message(), "La URL debe comenzar con https:// o http://");
        u.answer("Aceptar");
        u.click("Salir");
    });
}

}  // namespace shop::mainprog
