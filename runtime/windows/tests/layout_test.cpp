/*
 * Builds one form with two pages and checks where its controls end up and how it reacts to change.
 * The form is a struct that owns both the variables and the window, so a test can alter a variable
 * and look at the control bound to it. One test measures the visible controls and captions at
 * three screen sizes and compares them in pairs. The other changes texts, values and visibility
 * while the form runs. Both work on the one shared Screen, whose size has to be put back
 * afterwards.
 */
#include <gtest/gtest.h>

#include "runtime/testing/scripted_user.h"
#include "runtime/windows/screen.h"

using namespace ui;

namespace {

// The variables come before w, so they exist when the constructor binds controls to them and are
// destroyed after it. The conditions capture this, so a copied or moved object would leave them
// pointing at the old one.
struct Customer {
    qv::Text<25> code = "C-00012", country = "Panamá", phones;
    qv::Text<60> name, seller = "Carmen Ortega";
    qv::Decimal<2> limit = 2500;
    int kind = 0, days = 30;
    bool special = true, credit = true;
    Window w{"Modificando cliente"};

    Customer() {
        w.tab("&1) Datos generales");
        w.column();
        w.group("Identificación");
        w.entry("Código:", code).required();
        w.entry("Tipo comercio:", country).beside();
        w.entry("Nombre:", name).required();
        w.entry("Teléfonos:", phones);
        w.entry("Fax:", phones).beside();
        w.entry("Vendedor:", code).state().name = seller;
        w.column();
        w.group("Crédito y precios");
        w.check("Contribuyente especial", special);
        w.entry("Retiene IVA %:", days).beside();
        w.check("Permite crédito", credit);
        // The condition is a function and not a value, so that a click on Permite crédito can hide
        // this field while the form is open.
        w.entry("Límite:", limit).showIf([this] { return credit; });
        w.entry("Días:", days, "n3").beside().showIf([this] { return credit; });
        w.option("Tipo:", kind, {{"Contribuyente", 0}, {"Consumidor Final", 1}, {"Exportacion", 2}, {"Exento", 3}});
        w.tab("&2) Más");
        w.memo("Notas:", name);
        w.ok();
        w.cancel();
    }

    /** What the user sees of each control, in the program's window. */
    std::vector<std::pair<std::string, QRect>> places() {
        std::vector<std::pair<std::string, QRect>> places;
        for (auto& c : w.state().controls)
            if (c->widget->isVisible()) {
                // Widgets sit at different depths, so their corners are mapped to the screen to
                // make them comparable.
                const QPoint at = c->widget->mapTo(&Screen::get(), QPoint());
                places.emplace_back(c->caption, QRect(at, c->widget->size()));
                // A caption at the left is not a widget of its own; its place is given in the
                // coordinates of the widget's parent. Subtracting pos() from at gives the parent's
                // corner on the screen: at (110, 90) with pos (100, 50) shifts the caption by (10,
                // 40).
                if (captionAtLeft(c->part) && !c->caption.empty())
                    places.emplace_back(c->caption + " (caption)", c->captionPlace.translated(at - c->widget->pos()));
            }
        return places;
    }
};

}  // namespace

TEST(Layout, NothingOverlapsOrIsCutOnAnyScreen) {
    for (const QSize size : {QSize(1366, 768), QSize(1093, 614), QSize(800, 560)}) {
        // Resized before the form is built, so the form is laid out for this size from the start.
        Screen::get().resize(size);
        Customer form;
        play([&] { form.w.run(); },
             [&](User& u) {
                 const auto places = form.places();
                 // Guards the loop below, which would pass without checking anything if no control
                 // were visible.
                 EXPECT_GT(places.size(), 20u);
                 for (std::size_t i = 0; i < places.size(); ++i) {
                     EXPECT_GE(places[i].second.left(), 12) << places[i].first;
                     // right() of a QRect is its last pixel, left + width - 1, so at 1366 a
                     // control may end at pixel 1354.
                     EXPECT_LE(places[i].second.right(), size.width() - 12) << places[i].first;
                     EXPECT_GE(places[i].second.width(), 40) << places[i].first;
                     for (std::size_t k = 0; k < i; ++k)
                         EXPECT_FALSE(places[i].second.intersects(places[k].second))
                             << places[i].first << " / " << places[k].first << " at " << size.width();
                 }
                 u.press(key::Esc);
             });
    }
    // The screen is shared with other tests, which would otherwise inherit the narrow size of the
    // last round.
    Screen::get().resize(1366, 768);
}

TEST(Layout, TheScreenFollowsTheVariables) {
    Customer form;
    // Counts on Código being the second control of the form; one more control ahead of it in the
    // constructor would shift the index.
    ControlState& code = *form.w.state().controls[1];
    // Nothing here tells the window to redraw: it has to notice the new limit by itself after the
    // key.
    form.w.on(key::F5, [&] {
        form.limit = 10;
        form.w.title("Otro");
        code.handle.caption("Código del cliente:");
    });
    // The line break makes the caption as wide as its longer line, hence narrower than the same
    // words on one line.
    form.w.on(key::F6, [&] { code.handle.caption("Código\ndel cliente:"); });
    play([&] { form.w.run(); },
         [&](User& u) {
             const int before = code.captionPlace.width();
             u.press(key::F5);
             const int oneLine = code.captionPlace.width();
             EXPECT_GT(oneLine, before);
             u.press(key::F6);
             EXPECT_LT(code.captionPlace.width(), oneLine);
             EXPECT_EQ(u.value("Límite:"), "10.00");
             EXPECT_EQ(u.title(), "Otro");
             u.click("Permite crédito");
             EXPECT_FALSE(u.shows("Límite:"));
             EXPECT_FALSE(form.credit);
             // The page is opened by the 2 in its title, and the focus has to land on its first
             // field.
             u.press(key::Alt + '2');
             EXPECT_EQ(u.focus(), "Notas:");
             EXPECT_FALSE(u.shows("Código:"));
             u.press(key::Esc);
         });
}
