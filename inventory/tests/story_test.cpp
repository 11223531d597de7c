// A new shop gets its goods, by keyboard alone.
#include "data/company/company.h"
#include "data/company/first_rows.h"
#include "data/company/station.h"
#include "data/lookups/lookups.h"
#include "data/products/fields.h"
#include "data/products/picker.h"
#include "data/tables/departml.h"
#include "data/tables/secusuml.h"
#include "data/users/rights.h"
#include "inventory/windows/product_lists.h"
#include "runtime/host/folders.h"
#include "runtime/testing/scripted_user.h"
#include "tests/support/empty_shop.h"

using namespace ui;

namespace shop::inventory {

namespace {

// Sets up a new shop for each test on each database. The station file goes both before and after,
// so that one left by an interrupted run is not there when the shop is set up.
struct NewShopOn : tests::OnBoth {
    NewShopOn() {
        std::filesystem::remove(station);
        createAll();
        loadStation(), firstRows(), loadCompany();
        SecUsuML owner;
        qv::first(owner, SecUsuML::keysec01);
        CargarPermisosUsuario(owner);
    }
    ~NewShopOn() override { std::filesystem::remove(station); }
    // Initialised before the constructor body runs, which already needs the path for its first
    // step.
    const std::filesystem::path station = host::programFolder() / "Quorvis.ini";
};
ON_BOTH_DATABASES(NewShopOn);

/** Enter until this field is reached, then the text. */
void reach(User& u, const std::string& caption, const char* text) {
    // Gives up after twenty Enters, or at once when a message appears. The assertion then reports
    // title and message, and leaves only this helper: the calling script goes on.
    for (int i = 0; i < 20 && u.focus() != caption && u.message().empty(); ++i) u.press(key::Enter);
    ASSERT_EQ(u.focus(), caption) << u.title() << u.message();
    u.type(text);
}

/** The new department, its group from the list, and the three texts that it is found by. */
void identify(User& u, const char* code, const char* name, const char* reference) {
    u.press(key::Insert);
    u.type("FER\n"), u.press(key::F2), u.press(key::Enter);
    reach(u, "Código:", code), reach(u, "Descripción 1:", name), reach(u, "Referencia:", reference);
}

}  // namespace

TEST_P(NewShopOn, GetsAProductAServiceAndAKitThatAreFoundAndPriced) {
    DepartML dep;
    InventML inv;
    // The department comes first, because both later scripts type its code FER into the new
    // product.
    play([&] { Categoria1_Brw(Request::Change, dep); },
         [](User& u) {
             u.press(key::Insert), u.type("FER\nFerretería\n\n\n");
             u.shot("departments.png");
             u.press(key::Esc);
         });
    play([&] { Servicios_Brw(Request::Change, inv); },
         [](User& u) {
             identify(u, "S1", "Instalación de cerradura", "REF-S");
             reach(u, "Costo en monto:", "6"), reach(u, "Mayor:", "10\n"), u.press(key::Alt + 'A');
             u.shot("services.png");
             u.press(key::Esc);
         });
    play([] { Inventario_Brw(); },
         [](User& u) {
             identify(u, "P1", "Cerradura de pomo", "REF-P");
             reach(u, "Costo Actual:", "8"), reach(u, "Utilidad %:", "20\n"), u.press(key::Alt + 'A');
             identify(u, "K1", "Puerta segura", "REF-K");
             reach(u, "¿Kit o producto compuesto?", " "), u.press(key::F6);
             // Each text is code, quantity and a last Enter to accept: one S1 and two P1.
             for (const char* part : {"S1\n1\n\n", "P1\n2\n\n"}) u.press(key::Insert), u.type(part);
             // Components are sorted by code, so P1 stands above S1 although it was added second.
             // The icon column has no text, hence the leading tab.
             EXPECT_EQ(u.row().substr(0, 3), "\tP1");
             u.press(key::Esc), u.press(key::Alt + 'A');
             // P1 costs 8 with a margin of 20 % of the price, so 8 / 0.8 = 10. The kit is 10 + 2 ×
             // 10 = 30.
             EXPECT_EQ(productCoded("K1").precio1.text(), "30.00");
             u.type("P1\n\n");
             reach(u, "Costo Promedio:", "12\n"), u.press(key::Alt + 'A'), u.press(key::Alt + 'S');
             u.press(key::Esc);
         });
    // At the new cost of 12, P1 sells for 12 / 0.8 = 15. The kit then costs 6 + 2 × 12 = 30 and
    // sells for 10 + 2 × 15 = 40, without having been opened again.
    EXPECT_EQ(productCoded("K1").costopro.text() + " " + productCoded("K1").precio1.text(), "30.00 40.00");

    const struct {
        const char *code, *piece, *reference;
    } all[] = {{"P1", "*POMO*", "ref-p"}, {"S1", "*instalación*", "ref-s"}, {"K1", "*segur*", "ref-k"}};
    // The typed case differs from the stored one in names and references, so the search has to
    // ignore it.
    for (const auto& [code, piece, reference] : all)
        for (const auto& [by, typed] :
             {std::pair(FindBy::code, code), {FindBy::name, piece}, {FindBy::reference, reference}}) {
            std::string found;
            play([&, by = by, typed = typed] { found = findProduct(by, typed); }, [](User& u) { u.press(key::Enter); });
            EXPECT_EQ(found, code) << typed;
        }
}

}  // namespace shop::inventory
