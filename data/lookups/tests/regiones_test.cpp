/*
 * Plays through a window with three dependent region lists, then looks up a renamed region's
 * children through SelectRegion2_Brw. The lists are addressed as 1 to 3, and the row highlighted
 * in one decides what the next shows, so the script selects a parent before it adds or reads
 * children.
 */
#include "data/company/session.h"
#include "data/lookups/lookups.h"
#include "data/tables/entidadgeo1.h"
#include "data/tables/entidadgeo2.h"
#include "data/tables/entidadgeo3.h"
#include "runtime/testing/scripted_user.h"
#include "tests/support/empty_shop.h"

using namespace ui;

namespace shop {

using Lines = std::vector<std::string>;

class Regions : public tests::OnBoth {
  protected:
    Regions() {
        create({"EntidadGeo1", "EntidadGeo2", "EntidadGeo3"});
        dct->nomdetdir1 = "País", dct->nomdetdir2 = "Estado", dct->nomdetdir3 = "Ciudad";
    }
};

ON_BOTH_DATABASES(Regions);

TEST_P(Regions, StandBesideEachOtherWithTheirChildren) {
    // The form stays open after each Aceptar, ready for another name, until Cancelar closes it.
    const auto add = [](User& u, std::vector<const char*> names) {
        u.press(key::Insert);
        for (const char* name : names) {
            u.type(name);
            u.click("Aceptar");
        }
        u.click("Cancelar");
    };
    // Tab passes the buttons of a list before it reaches the next list, so three buttons take four
    // presses.
    const auto next = [](User& u, int buttons) {
        for (int i = 0; i <= buttons; ++i) u.press(key::Tab);
    };
    play([] { Regiones_Geograficas_Brw(); },
         [&](User& u) {
             add(u, {"Panamá", "Perú"});
             u.row("Panamá", 1);
             next(u, 3);
             add(u, {"Colón", "Chiriquí"});
             EXPECT_EQ(u.lines(2), (Lines{"Chiriquí", "Colón"}));
             next(u, 3);
             add(u, {"David"});
             u.shot("masters/Regiones.png");

             u.row("Perú", 1);
             EXPECT_EQ(u.lines(2), Lines{});
             EXPECT_EQ(u.lines(3), Lines{}) << "the list above is empty";

             u.row("Panamá", 1);
             // Deleting is refused while Panamá has children, but renaming it is allowed and must
             // carry them along.
             u.press(key::Delete);
             u.answer("Sí");
             EXPECT_EQ(u.message(), "Otras regiones pertenecen a esta, no puede ser eliminada.");
             u.answer("Aceptar");
             u.press(key::Enter);
             u.type("República de Panamá");
             u.click("Aceptar");
             EXPECT_EQ(u.lines(2), (Lines{"Chiriquí", "Colón"})) << "they follow the new name";
             u.press(key::Esc);
         });

    EntidadGeo2 eng2;
    // Set to the new name by hand: Colón turns up under it only if the rename was also stored for
    // the children.
    eng2.nombreegeo1 = "República de Panamá";
    play([&] { EXPECT_TRUE(SelectRegion2_Brw(Request::Select, eng2)); },
         [](User& u) {
             EXPECT_EQ(u.title(), "Estado de País");
             u.row("Colón");
             u.press(key::Enter);
         });
    EXPECT_EQ(eng2.nombreegeo2, "Colón");
}

}  // namespace shop
