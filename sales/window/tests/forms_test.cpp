/*
 * Plays whole sessions at the sale forms and compares the resulting lines, totals and stock with
 * figures worked out beforehand. Tests store goods, set company switches in dct and send a script
 * through enter, or through play when an existing line is opened again. A line thus travels from a
 * form into the draft, back into a form and, in some tests, on through saveSale and copyDocument
 * into a second document. Unless a test changes them, a product priced at 100 costs 90 at level 2
 * and 80 at level 3, and VAT is 16 %.
 */
#include "data/tables/departml.h"
#include "data/tables/propro.h"
#include "data/tables/serbaremosc.h"
#include "data/tables/seriales.h"
#include "runtime/store/sql.h"
#include "sales/core/copy.h"
#include "sales/selling/line_entry.h"
#include "sales/selling/price_enquiry.h"
#include "sales/selling/product_browser.h"
#include "sales/window/sale_procedures.h"
#include "tests/support/flaky.h"
#include "tests/support/till.h"

using namespace ui;

namespace shop::sales::window {

namespace {

class Forms : public Till {
  protected:
    Forms() {
        // The tariff and department tests need these two tables. Warehouse 02 is the one whose
        // stock is counted in existencia2.
        for (const char* table : {"SERBaremosC", "DEPARTML"}) qv::createTable(*business, *qv::findTable(table));
        Almacen alm;
        alm.codigo = "02", alm.nombre = "Bodega";
        add(std::move(alm));
        welcome(draft);
        draft.precio = 1;
    }
    // The change is applied before the insert, so the stored product already has its scales, taxes
    // or second stock when a form reads it.
    static void goods(const char* code, int price, int stock, const Hook<void(InventML&)>& change) {
        InventML inv = product(code, price, stock);
        change(inv);
        qv::insert(inv);
    }
    static void onHand(const char* warehouse, const char* code, std::initializer_list<const char*> serials) {
        for (const char* serial : serials) {
            Seriales ser;
            ser.codigo = warehouse, ser.codpro = code, ser.serial = serial;
            qv::insert(ser);
        }
    }
    // Gives back the line that the script stored. If the script stored none, at throws and the
    // test fails there instead of reading an older line. The result is a reference into the draft,
    // so tests that open the line again take a copy first.
    const Line& enter(Hook<void(User&)> script, decltype(&MovimientoINFO_Frm) form = MovimientoINFO_Frm) {
        const std::size_t before = draft.lines().size();
        play([&] { form(Request::Insert, draft, draft.newLine(), habits); }, std::move(script));
        return draft.lines().at(before);
    }

    Draft draft{SaleKind::invoice, rules()};
    EntryHabits habits;
};
ON_BOTH_DATABASES(Forms);

}  // namespace

TEST_P(Forms, EachWayToAProductFindsIt) {
    goods("P1", 100, 50, [](InventML& inv) { inv.codref = "REFERENCIA-MUY-LARGA-01"; });
    goods("AB/12", 5, 50, [](InventML&) {});
    dct->af7 = "P1", glo->usalectoracodigo = true;
    const auto found = [&](Hook<void(User&)> way) {
        // The Enter added after each way accepts the quantity, so a way has to end with the
        // product already found.
        return enter([&](User& u) { way(u), u.type("\n"); }).det.codpro.str();
    };
    EXPECT_EQ(found([](User& u) { u.type("AB-12\n"); }), "AB/12");
    // Order matters here: the step expects AB/12, the product of the line entered just before.
    EXPECT_EQ(found([](User& u) { u.press(key::Ctrl + 'V'), u.type("\n"); }), "AB/12");
    EXPECT_EQ(found([](User& u) { u.type("P1"), u.click("Producto:"); }), "P1");
    EXPECT_EQ(found([](User& u) { u.press(key::F6), u.press(key::F7); }), "P1");
    // Enter on the empty field opens the product list, and the stars allow a match in the middle
    // of the name, here Producto AB/12.
    EXPECT_EQ(found([](User& u) { u.type("\n*ducto AB*\n\n"); }), "AB/12");
    EXPECT_EQ(found([](User& u) { u.type("NADA\n"), u.press(key::Esc), u.press(key::F2), u.row("P1"), u.type("\n"); }),
              "P1");
    // Hyphens turn into slashes when a code such as AB-12 is read, yet a codref that contains
    // hyphens must still be found as it is written.
    EXPECT_EQ(found([](User& u) { u.press(key::Ctrl + key::Tab), u.type("REFERENCIA-MUY-LARGA-01\n"); }), "P1");
}

TEST_P(Forms, BadAmountsAreRefusedInTheirField) {
    goods("P1", 10000, 50, [](InventML&) {});
    // actfacexi keeps the stock of 50 from stopping the huge quantities, so that the check on the
    // amount is the one that answers.
    dct->actdesctopar = dct->allpvp = dct->ventamenospvp = dct->actfacexi = dct->venpordet = true;
    draft.pro.pormaxdespar = 50, draft.rules.sellerPerLine = true;
    const Line& line = enter([](User& u) {
        u.type("P1\nabc");
        // Letters do not get into the quantity, which keeps its 1.00.
        EXPECT_EQ(u.value("Cantidad:"), "1.00");
        u.type("-2\n");
        told(u, "La cantidad no puede ser negativa.");
        u.type("999,999,999,999\n");
        told(u, "El importe del renglón es demasiado grande.");
        // The wording for a number this long is left open; what counts is that something is said
        // and that the cursor stays in the field.
        u.type("1,000,000,000,000,000,000\n");
        EXPECT_NE(u.message(), "");
        u.answer("Aceptar");
        EXPECT_EQ(u.focus(), "Cantidad:");
        u.type("1\n-5\n");
        told(u, "El precio no puede ser negativo.");
        u.type("10000\ndiez\n");
        EXPECT_NE(u.message(), "");
        u.answer("Aceptar");
        u.type("100.55\n");
        EXPECT_EQ(u.title() + u.value("Vendedor:"), "Datos del vendedor");
        u.type("V1\n\n");
    });
    // 100.55 of 10000 is 1.0055 %, shown as 1.01 %. Working back from the rounded percentage would
    // give 101.00, so the typed amount itself has to be kept.
    EXPECT_EQ(line.det.montodescuento.text() + " " + line.det.nombre, "100.55 Luis") << "not worked out from 1.01 %";
}

TEST_P(Forms, APriceByQuantityIsShownFromTheStart) {
    goods("P1", 100, 50, [](InventML& inv) {
        inv.pvpporescala = true;
        inv.descala1 = 1, inv.hescala1 = 9, inv.descala2 = 10, inv.hescala2 = 49;
    });
    // Level 2 would show 90.00, but one piece falls in the first scale, 1 to 9, at 100.00. Ten
    // pieces reach the second scale: 10 at 90 make 900.00.
    draft.precio = 2;
    const Line& line = enter([](User& u) {
        u.type("P1\n");
        EXPECT_EQ(u.value("Precio:"), "100.00") << "of one piece, not that of the sale's level";
        u.type("10\n");
    });
    EXPECT_EQ(line.det.total.text(), "900.00");
}

TEST_P(Forms, TheDateOfAWarrantyFollowsItsDays) {
    goods("P1", 100, 5, [](InventML& inv) { inv.garantia = true; });
    const Line line = enter([](User& u) { u.type("P1\n\n30\n"); });
    play([&] { MovimientoINFO_Frm(Request::Change, draft, line, habits); },
         [](User& u) {
             // The click on the quantity leaves the days field, so the date is worked out after 60
             // and again after 30. It must count from today both times and not add up.
             for (const char* days : {"60", "30"}) u.click("Días garantía:"), u.type(days), u.click("Cantidad:");
             u.click("Aceptar");
         });
    EXPECT_EQ(draft.lines().at(0).det.fechavence - qv::Date::today(), 30);
}

TEST_P(Forms, APriceWithAnotherTaxThanVatIsTakenAsOne) {
    goods("P1", 100, 5, [](InventML& inv) { inv.exento = true, inv.imppor2 = 5; });
    // With draft.precio at 0 the form stops at the price for typing, although allpvp is not set
    // here.
    draft.precio = 0, dct->actpvpiva = true;
    for (const bool inUse : {true, false}) {
        dct->actimp2 = inUse;
        // The product is exempt from VAT but carries a second tax of 5 %. While that tax is in
        // use, 210 with tax included becomes 210 / 1.05 = 200.00. When it is switched off there is
        // nothing to take out, so the question is not asked and 210.00 stays.
        const Line line = enter([&](User& u) {
            u.type("P1\n\n210\n");
            if (inUse) told(u, "El precio indicado, posee IVA incluido?", "Sí");
        });
        EXPECT_EQ(line.det.precosuni.text(), inUse ? "200.00" : "210.00");
    }
}

TEST_P(Forms, AcceptingWithTheMouseMeetsEveryCheck) {
    goods("P1", 100, 5, [](InventML& inv) {
        inv.pvpporescala = inv.garantia = true, inv.imppor2 = 5;
        inv.descala1 = 1, inv.hescala1 = 2, inv.descala2 = 3, inv.hescala2 = 9;
    });
    draft.precio = 0, dct->actpvpiva = dct->ventamenospvp = dct->actimp2 = true;
    const Line& line = enter([](User& u) {
        // The quantity is typed without Enter, so the click itself has to run the checks of the
        // field being left. 10 is beyond the last scale, which ends at 9; 6 has a scale but
        // exceeds the stock of 5; 3 passes and brings the second price.
        u.type("P1\n10");
        u.click("Aceptar");
        told(u, "Cantidad no posee escala de precio.");
        u.type("6");
        u.click("Precio:");
        told(u, "No se permite salida a los productos sin disponibilidad.");
        u.type("3\n");
        EXPECT_EQ(u.value("Precio:"), "90.00");
        // VAT of 16 % and the second tax of 5 % make 21 %, so 121 with tax is 100 without it, and
        // 3 pieces total 300.00.
        u.type("121");
        u.click("Aceptar");
        told(u, "El precio indicado, posee IVA incluido?", "Sí");
        // Answering No goes back to the warranty days, where 30 can still be typed before the line
        // is stored.
        told(u, "No indicó el vencimiento, está seguro de continuar?", "No");
        u.shot("line-warranty.png");
        u.type("30\n");
    });
    EXPECT_EQ(line.det.total.text(), "300.00");
    EXPECT_EQ(line.det.fechavence, qv::Date::today() + 30);
}

TEST_P(Forms, TheClinicSellsByTariffScaleExceptForTelephoneLines) {
    goods("CONSULTA", 100, 9, [](InventML&) {});
    goods("GASA", 10, 9, [](InventML&) {});
    SERBaremosC barc;
    barc.nombrebaremo = "SEGURO", barc.codpro = "CONSULTA", barc.precio1 = 40;  // below its cost
    add(std::move(barc));
    draft.pro.nombrebaremo = "SEGURO", draft.precio = 0, dct->ventamenospvp = true;
    EXPECT_EQ(enter([](User& u) { u.type("CONSULTA\n\n\n"); }).det.precosuni.text(), "100.00") << "in a shop";
    // Replaces just the SaleSwitches part of the rules; whatever else draft.rules holds stays as
    // it was.
    static_cast<SaleSwitches&>(draft.rules) = switchesOf(SaleVariant::clinic);
    // The tariff price of 40 is taken although a typed price of 40 is refused further down for
    // being below cost. The same product in the same draft cost 100.00 before the switch.
    EXPECT_EQ(enter([](User& u) { u.type("CONSULTA\n\n\n"); }).det.precosuni.text(), "40.00");
    // GASA has no row in the tariff, so the user is warned and the list price applies.
    const auto outside = [](User& u) {
        u.type("GASA\n");
        EXPECT_TRUE(u.message().ends_with("|Se asignara el precio de lista")) << u.message();
        u.answer("Aceptar");
        u.type("\n\n");
    };
    EXPECT_EQ(enter(outside).det.precosuni.text(), "10.00");
    const auto telephone = [](User& u) {
        // The telephone form keeps to the list price of 100 even with the clinic's switches, and
        // its typed price is held to the cost: 40 is refused, 60 accepted.
        u.type("CONSULTA\n\n\n");
        EXPECT_EQ(u.value("Precio:"), "100.00");
        u.type("40\n");
        told(u, "Ud. no está autorizado a vender por debajo del costo.");
        u.type("60\n");
    };
    EXPECT_EQ(enter(telephone, MovimientoINFO_TELEFONO_Frm).det.precosuni.text(), "60.00");
}

TEST_P(Forms, AComponentComesFromTheWarehouseThatHasIt) {
    goods("KIT", 300, 0, [](InventML& inv) { inv.procompuesto = true; });
    goods("TEL", 100, 1, [](InventML& inv) { inv.usaserial = true, inv.existencia2 = 7; });
    ProPro rpp;
    // One kit takes two TEL. The first warehouse has one and the second has seven, so the part can
    // be sold only from 02.
    rpp.codpro = "KIT", rpp.codpropro = "TEL", rpp.cantidad = 2;
    add(std::move(rpp));
    onHand("02", "TEL", {"TEL-1", "TEL-2", "TEL-3"});
    dct->actexistencias = dct->cambiardeposito = true;
    enter([](User& u) {
        u.type("KIT\n\n");
        u.shot("kit.png");
        u.type("\n\n");
        EXPECT_EQ(u.title(), "Información existencias");
        EXPECT_TRUE(u.shows("Existencia disponible menor a la transacción"));
        u.shot("stock.png");
        // Closing the stock window does not let the part through. The refusal follows and the
        // quantity reads 1.00 again, which is why 2 is typed once more before the warehouse is
        // chosen.
        u.press(key::Enter);
        told(u, "No se permite salida a los productos sin disponibilidad.");
        EXPECT_EQ(u.value("Cantidad:"), "1.00");
        u.shot("component.png");
        u.type("2\n");
        u.press(key::F2);
        // Seven are on hand in 02, and five are left once the two of this line are taken.
        EXPECT_EQ(u.row(), "02\tBodega\t7.00\t5.00\t");
        u.press(key::Enter);
        u.press(key::F2);
        // TEL-9 has no stock row and must not count as one of the two serials. The scans come out
        // of order, so taking the serials from the front of the list would not pass.
        for (const char* scan : {"TEL-3\n", "TEL-9\n", "TEL-1\n"}) u.burst(scan, 5), u.wait(100);
        u.press(key::Esc);
        u.shot("serials.png");
        u.type("\n\n");
        u.press(key::Esc);
    });
    // The invoices saved in these tests have a Payment for the draft alive while saveSale runs.
    const Payment payment(draft);
    ASSERT_TRUE(saveSale(draft));
    // The first warehouse keeps its one piece and the second drops from 7 to 5. With TEL-1 and
    // TEL-3 sold, TEL-2 is the first serial that remains in 02.
    EXPECT_EQ(stored("TEL").existencia.text() + " " + stored("TEL").existencia2.text(), "1.000 5.000");
    Seriales ser;
    ser.codpro = "TEL", ser.codigo = "02";
    EXPECT_EQ(rowsOf(ser, Seriales::keyser03, 2).at(0).serial, "TEL-2");
}

TEST_P(Forms, F6ChangesTheWarehouseWhetherOrNotMissingStockIsTold) {
    goods("P1", 100, 5, [](InventML& inv) { inv.existencia2 = 7; });
    dct->cambiardeposito = true;
    for (const bool warned : {true, false}) {
        // The window must open on F6 in both rounds, with the stock warning switched on and off,
        // and lead to the same warehouse.
        dct->actexistencias = warned;
        const Line line = enter([](User& u) {
            u.type("P1\n");
            u.press(key::F6);
            EXPECT_EQ(u.title(), "Información existencias");
            u.press(key::F2);
            u.type("\n\n");
        });
        EXPECT_EQ(line.det.codalent, "02") << warned;
    }
}

TEST_P(Forms, APriceTypedForAComponentStaysWhenItsKitIsOpenedAgain) {
    goods("KIT", 100, 0, [](InventML& inv) { inv.procompuesto = true; });
    goods("P1", 0, 50, [](InventML&) {});
    ProPro rpp;
    rpp.codpro = "KIT", rpp.codpropro = "P1", rpp.cantidad = 1;
    add(std::move(rpp));
    const Line kit = enter([](User& u) {
        // The part has no price of its own, so accepting it brings the warning and then the 7
        // typed by hand. Reading the part afresh from the product on reopening would put the price
        // back to 0.
        u.type("KIT\n\n\n1\n");
        told(u, "Advertencia : Este producto no posee precio.");
        u.type("7\n\n");
    });
    play([&] { MovimientoINFO_Frm(Request::Change, draft, kit, habits); }, [](User& u) { u.type("\n\n"); });
    EXPECT_EQ(draft.lines().at(0).parts.at(0).det.total.text(), "7.00");
}

TEST_P(Forms, SerialsAreGeneratedFromStockAndCorrected) {
    goods("TEL", 100, 5, [](InventML& inv) { inv.usaserial = true; });
    // A0099 is missing on purpose, so that a generated run has a gap.
    onHand("01", "TEL", {"A0098", "A0100"});
    const Line line = enter([](User& u) {
        u.type("TEL\n3\n");
        u.press(key::F3);
        u.type("A0098\n\n");
        told(u, "No se acepta la cantidad en cero (0).");
        // Five serials from A0098 run to A0102, but only two of them are in stock. Those two stay
        // in the list and the others are reported, so the line for three pieces is still one
        // short.
        u.type("5\n\n");
        told(u, "¿ Desea Ud. generar la serie según los datos indicados ?", "Sí");
        told(u, "La generación automática de seriales,|ha detectado seriales, que no existen en el inventario.");
        EXPECT_EQ(u.lines(), (std::vector<std::string>{"A0098", "A0100"}));
        u.press(key::Esc);
        u.answer("Aceptar");  // two of three
        // X1 is not in stock either, yet a serial typed by hand is accepted and completes the
        // three.
        u.type("\nX1\n");
    });
    play([&] { MovimientoINFO_Frm(Request::Change, draft, line, habits); },
         [](User& u) {
             u.type("\n");
             // Modificar replaces the selected serial, X1, and leaves the generated ones and their
             // order alone.
             u.click("Modificar");
             u.type("X2\n");
         });
    EXPECT_EQ(draft.lines().at(0).serials, (std::vector<std::string>{"A0098", "A0100", "X2"}));
}

TEST_P(Forms, ThePriceWindowChangesNothingUntilAnotherPriceIsChosen) {
    goods("P1", 100, 50, [](InventML&) {});
    draft.precio = 2, dct->cambiarprecio = true;
    goods("P2", 100, 50, [](InventML& inv) { inv.precio2 = 0; });
    // Gives the level and the price that the line ends up with after the given keys in the price
    // window. Each call adds a new line, so one choice does not carry over to the next.
    const auto price = [&](std::vector<int> keys, const char* product = "P1\n") {
        const DetMovML& det = enter([&](User& u) {
                                  u.type(product);
                                  u.press(key::F5);
                                  for (const int key : keys) u.press(key);
                                  u.type("\n");
                              }).det;
        return std::to_string(det.precio) + " " + det.precosuni.text();
    };
    EXPECT_EQ(price({key::Esc}), "2 90.00");
    EXPECT_EQ(price({key::Enter}), "2 90.00");
    EXPECT_EQ(price({key::Up, key::Enter}), "1 100.00");
    // Moving the selection already counts as choosing: Esc after Down keeps level 3, whereas Esc
    // without moving leaves level 2.
    EXPECT_EQ(price({key::Down, key::Esc}), "3 80.00");
    // P2 has nothing at level 2, the level of the sale, so the window offers level 1 and Enter
    // takes it.
    EXPECT_EQ(price({key::Enter}, "P2\n"), "1 100.00") << "the price that the line lacks is not offered";
}

TEST_P(Forms, AnAmountDiscountStaysToTheCentWhileItsLineDoes) {
    goods("P1", 10000, 50, [](InventML&) {});
    dct->actdesctopar = true, draft.pro.pormaxdespar = 50;
    const Line line = enter([](User& u) { u.type("P1\n\n100.55\n"); });
    // Each call opens the same copied line with its 100.55, so the results do not build on one
    // another.
    const auto changed = [&](const char* keys) {
        play([&] { MovimientoINFO_Frm(Request::Change, draft, line, habits); }, [&](User& u) { u.type(keys); });
        return draft.totals().gross.text();
    };
    EXPECT_EQ(changed("\n\n"), "9899.45");
    // Two pieces make 20000, and 1.01 % of that is 202.00, which leaves 19798.00. With the
    // quantity unchanged the exact amount stays: 10000 less 100.55 is 9899.45.
    EXPECT_EQ(changed("2\n\n"), "19798.00") << "1.01 % of the new amount";
    EXPECT_EQ(changed("\n0\n"), "10000.00");
}

TEST_P(Forms, AnAgreedPriceAndAGrantedDiscountStayWhileTheQuantityDoes) {
    goods("P1", 20, 50, [](InventML& inv) {
        inv.pvpporescala = true;
        inv.descala1 = 1, inv.hescala1 = 9, inv.descala2 = 10, inv.hescala2 = 49;  // for 18 each
    });
    dct->ventamenospvp = dct->cambiarprecio = true;
    Line agreed = typed(draft, "P1", 5);
    // 5 at 17 make 85, and 10 % would be 8.50. The discount is set two cents higher, at 8.52, so
    // that a form that works the line out again gives 76.50 and is caught.
    agreed.det.precosuni = 17, agreed.det.pordes = 10, agreed.det.montodescuento = 8.52, agreed.det.total = 76.48;
    const auto usual = [&] { MovimientoINFO_Frm(Request::Change, draft, agreed, habits); };
    const auto touch = [&] { MovimientoINFO_POS_Frm(Request::Change, draft, agreed, habits); };
    const auto quantity = [&] { MovimientoINFO_POS_Frm_PRECIO(draft, agreed, habits); };
    // A changed quantity drops the agreed price and discount: 12 pieces at the scale price of 18
    // make 216.00, and 6 at 20 make 120.00. Enter alone has to leave 76.48 as it stands in all
    // three forms.
    const struct {
        Hook<void()> form;
        const char *keys, *amounts;
    } cases[] = {{usual, "\n", "17.00 76.48"},    {touch, "\n", "17.00 76.48"},    {quantity, "\n", "17.00 76.48"},
                 {usual, "12\n", "18.00 216.00"}, {touch, "12\n", "18.00 216.00"}, {quantity, "12\n", "18.00 216.00"},
                 {usual, "6\n", "20.00 120.00"}};
    for (const auto& c : cases) {
        // Puts the agreed line back, since the case before may have overwritten it.
        draft.put(agreed);
        play([&] { c.form(); }, [&](User& u) { u.type(c.keys); });
        const DetMovML& det = draft.lines().at(0).det;
        EXPECT_EQ(det.precosuni.text() + " " + det.total.text(), c.amounts) << &c - cases;
    }

    dct->allpvp = true;
    draft.put(agreed);
    play(usual, [](User& u) {
        u.type("12\n");
        EXPECT_EQ(u.value("Precio:"), "18.00");
        // Returning to 5 restores the agreed terms to the cent, although 12 had already replaced
        // them on the screen.
        u.click("Cantidad:");
        u.type("5\n");
        EXPECT_EQ(u.value("Precio:") + " " + u.value("Total:"), "17.00 76.48") << "a mistyped quantity was put right";
        // A typed price replaces the agreed one but not the discount: 5 at 16 are 80, less 10 % is
        // 72.00.
        u.type("16\n");
    });
    EXPECT_EQ(draft.lines().at(0).det.total.text(), "72.00") << "10 % of the price that was typed";

    const Line chosen = enter([](User& u) {
        u.type("P1\n12");
        // Looking at the prices and leaving with Esc must not pin one, so the price goes on
        // following the quantity.
        u.press(key::F5), u.press(key::Esc);
        u.type("\n");
        EXPECT_EQ(u.value("Precio:"), "18.00") << "the prices were only looked at";
        u.click("Cantidad:");
        u.press(key::F5);
        // Level 3 of a product at 20 is 16. Once chosen it outlasts the quantity being accepted
        // again, and 12 at 16 make 192.00 rather than the 216.00 of the scale.
        u.press(key::Down), u.press(key::Enter);
        u.type("\n");
        u.click("Cantidad:");
        u.type("\n\n");
    });
    EXPECT_EQ(std::to_string(chosen.det.precio) + " " + chosen.det.total.text(), "3 192.00");
}

TEST_P(Forms, ACopiedLineHasItsAgreedTermsAgainWithTheQuantityOfItsSource) {
    dct->ventamenospvp = dct->allpvp = true, dct->facput = false;
    const auto usual = [&](const Line& line) { MovimientoINFO_Frm(Request::Change, draft, line, habits); };
    const auto quantity = [&](const Line& line) { MovimientoINFO_POS_Frm_PRECIO(draft, line, habits); };
    // This step has no keys because it opens no form: the customer is changed to C2 and back,
    // which is enough for the line to lose its agreed discount.
    const auto another = [&](const Line&) { welcome(draft, "C2"), welcome(draft); };
    // The source line is 3 at 17 less 10 %, which is 45.90. At 5 the price stays and the discount
    // goes, giving 85.00, and going back to 3 restores 45.90. A price typed in between ends the
    // agreement even if it equals the one shown: 3 at 17 are then 51.00. For SCALED, a typed 19
    // gives way to the scale price of 20 when the quantity returns to 3.
    const struct {
        const char* code;
        std::vector<std::pair<std::function<void(const Line&)>, const char*>> steps;
        const char* amounts;
    } cases[] = {
        {"P1", {{usual, "5\n\n"}}, "17.00 85.00"},
        {"P1", {{usual, "5\n\n"}, {usual, "3\n\n"}}, "17.00 45.90"},
        {"P1", {{quantity, "5\n"}, {quantity, "3\n"}}, "17.00 45.90"},
        {"P1", {{usual, "5\n19\n"}, {usual, "3\n\n"}}, "19.00 57.00"},
        {"P1", {{usual, "5\n17.00\n"}, {usual, "3\n\n"}}, "17.00 51.00"},  // as it was shown
        {"P1", {{usual, "5\n\n"}, {another, nullptr}, {usual, "3\n\n"}}, "17.00 51.00"},
        {"SCALED", {{usual, "12\n\n"}, {usual, "3\n\n"}}, "17.00 45.90"},
        {"SCALED", {{quantity, "12\n"}, {quantity, "3\n"}}, "17.00 45.90"},
        {"SCALED", {{usual, "12\n19\n"}, {usual, "3\n\n"}}, "20.00 60.00"},
    };
    // C2 differs from the usual customer in nothing but its code, so no other term can explain a
    // changed amount.
    ProCliML other = draft.pro;
    other.codigo = "C2";
    add(std::move(other));
    goods("P1", 20, 50, [](InventML&) {});
    goods("SCALED", 20, 50, [](InventML& inv) {
        inv.pvpporescala = true;
        inv.descala1 = 1, inv.hescala1 = 9, inv.descala2 = 10, inv.hescala2 = 49;
    });
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        Draft quote(SaleKind::quote, rules());
        welcome(quote);
        Line offered = typed(quote, c.code, 3);
        offered.det.precosuni = 17, offered.det.pordes = 10;
        totalLine(offered.det);
        quote.put(offered);
        CpdocuML source;
        source.control = saveSale(quote).control;
        ASSERT_TRUE(qv::get(source));
        // The draft is shared by the cases, so it is begun anew before copying; the steps rely on
        // the copied line being the first.
        draft.begin();
        welcome(draft);
        draft.precio = 1;
        copyDocument(draft, source, Source::quote, false);
        for (const auto& [open, keys] : c.steps) {
            // Read again before each step, because the step before has replaced the line in the
            // draft.
            const Line line = draft.lines().at(0);
            if (keys)
                play([&] { open(line); }, [&](User& u) { u.type(keys); });
            else
                open(line);
        }
        const DetMovML& det = draft.lines().at(0).det;
        EXPECT_EQ(det.precosuni.text() + " " + det.total.text(), c.amounts);
    }
}

TEST_P(Forms, ACopiedLineThatIsChangedKeepsToTheRulesOfItsDocument) {
    goods("P1", 100, 50, [](InventML& inv) { inv.imppor2 = 10; });
    const auto changed = [&](Draft& document) {
        Line copied = typed(document, "P1", 1);
        // The line is given its nrosnedet by hand here instead of going through copyDocument.
        copied.det.nrosnedet = "PRE=000001";
        document.put(copied);
        // Two pieces at 100 make 200.00. VAT and the second tax of 10 % would both apply, but the
        // customer's type brings both to zero.
        play([&] { MovimientoINFO_Frm(Request::Change, document, copied, habits); }, [](User& u) { u.type("2\n"); });
        const DetMovML& det = document.lines().at(0).det;
        return det.total.text() + " " + det.montoimp.text() + " " + det.montoimp2.text();
    };
    draft.rules.tax2 = true, draft.pro.tipocli = "Exento";
    EXPECT_EQ(changed(draft), "200.00 0.00 0.00") << "he pays no tax, as on a typed line";

    Draft note(SaleKind::deliveryNote, rules());
    welcome(note);
    // With this rule on, changing the quantity of a delivery note line must not bring a price
    // back.
    note.precio = 1, note.rules.notesWithoutPrice = true;
    EXPECT_EQ(changed(note), "0.00 0.00 0.00");
}

TEST_P(Forms, GoodsThatComeBackKeepTheDiscountOfTheirInvoiceWhateverTheirQuantity) {
    goods("P1", 1000, 50, [](InventML&) {});
    draft.put(typed(draft, "P1", 3, "100"));
    Payment payment(draft);
    CpdocuML invoice;
    invoice.control = saveSale(draft).control;
    ASSERT_TRUE(qv::get(invoice));
    // Discounts are switched off before the return is made, so the one on the goods can come only
    // from the invoice.
    dct->actdesctopar = false;
    Draft back(SaleKind::returned, rules());
    copyDocument(back, invoice, Source::invoice, false);
    const auto changed = [&](const char* quantity, const auto& form) {
        play([&] { form(back, back.lines().at(0)); }, [&](User& u) { u.type(quantity); });
        return back.totals().gross.text();
    };
    // The invoice is 3000 less 100. One piece of three carries a third of the discount, 33.33,
    // which gives 966.67. A percentage rounded to 3.33 would give 966.70 for one piece and 2900.10
    // for three.
    EXPECT_EQ(changed("1\n", [&](Draft& d, const Line& line) { MovimientoINFO_Frm(Request::Change, d, line, habits); }),
              "966.67");
    EXPECT_EQ(changed("3\n", [&](Draft& d, const Line& line) { MovimientoINFO_POS_Frm_PRECIO(d, line, habits); }),
              "2900.00");
}

TEST_P(Forms, ALineThatCannotBeWrittenStaysInItsForm) {
    constexpr auto scan = "7591000000017\n";
    constexpr auto given = "«Producto 7591000000017» se leyó y no se agregó.|Para agregarlo, léalo otra vez.";
    goods("P1", 100, 50, [](InventML&) {});
    goods("7591000000017", 10, 50, [](InventML&) {});
    goods("P0", 0, 50, [](InventML&) {});
    goods("KIT", 300, 0, [](InventML& inv) { inv.procompuesto = true; });
    ProPro rpp;
    rpp.codpro = "KIT", rpp.codpropro = "P0", rpp.cantidad = 2;
    add(std::move(rpp));
    const auto rename = [&](const char* from, const char* to) {
        business->execute(std::string("ALTER TABLE ") + from + " RENAME TO " + to);
    };
    const std::string table = qv::sql::name(DetMovML::description());
    // Hides the table of detail lines while the given keys try to store, so that the write fails.
    // The table gets its name back before the line is accepted again, and the cursor must already
    // be on Aceptar so that one Enter is enough.
    const auto fails = [&](User& u, const Hook<void()>& storing) {
        rename(table.c_str(), "AUSENTE");
        storing();
        const std::string text = u.message();
        EXPECT_TRUE(text.starts_with("Agregando movimiento de detalle 1. Error :")) << text;
        EXPECT_TRUE(text.ends_with("|Este renglón sigue abierto: acéptelo otra vez, sin volver a leer.")) << text;
        u.answer("Aceptar");
        rename("AUSENTE", table.c_str());
        EXPECT_EQ(u.focus(), "Aceptar");
    };
    for (const auto form : {MovimientoINFO_Frm, MovimientoINFO_POS_Frm}) {
        const auto next = [&] { form(Request::Insert, draft, draft.newLine(), habits); };
        const auto first = [&](User& u) {
            u.type("P1\n");
            fails(u, [&] { u.type("7\n"); });
            // Scanned while the failed line is still open, the code must not disturb it: the Enter
            // stores P1 at 7 pieces, 700.00, and the scan waits in habits.
            u.burst(scan);
            u.press(key::Enter);
        };
        EXPECT_EQ(enter(first, form).det.total.text(), "700.00");
        EXPECT_EQ(habits.scans.size(), 1u) << "the next line's";
        // This form opens with the product of the waiting scan. Its line fails too and is given up
        // with Esc, so the user is told that the scanned product was not added.
        play(next, [&](User& u) {
            fails(u, [&] { u.type("3\n"); });
            u.press(key::Esc);
            told(u, given);
        });
        const auto kit = [&](User& u) {
            u.type("KIT\n");
            fails(u, [&] {
                // The recipe asks for 2 of P0 and the part is corrected to 1 before the write
                // fails. The second attempt has to store the corrected part, not the recipe's
                // quantity.
                u.burst(scan), u.type("\n1\n");
                told(u, "Advertencia : Este producto no posee precio.");
                u.type("7\n\n");
            });
            u.press(key::Enter);
        };
        EXPECT_EQ(enter(kit, form).parts.at(0).det.cantidad, 1) << "as it was corrected";
        // The code scanned inside the kit is still queued and would otherwise be entered in the
        // first form of the next round.
        habits.scans.clear();
    }

    const Payment payment(draft);
    tests::Flaky line(*business);
    // The sale is committed and the connection is lost right after, so saveSale reports failure
    // for a document that is in the store. Further lines have to be refused until the totals are
    // finished.
    line.cutAfterCommit = true;
    session.stores.business = stores.business = &line;
    EXPECT_FALSE(saveSale(draft));
    line.down = false;
    play([&] { MovimientoINFO_Frm(Request::Insert, draft, draft.newLine(), habits); },
         [&](User& u) {
             u.burst(scan), u.type("\n");
             told(u,
                  "Agregando movimiento de detalle 1. Error :Este documento se guardó antes de perderse la "
                  "conexión.|Totalice para terminarlo.");
             u.press(key::Esc);
             told(u, given);
         });
    // The wrapper is local to this test, so the fixture must have its own store back before the
    // test ends.
    session.stores.business = stores.business = business;
}

TEST_P(Forms, PricesAreLookedUpWithoutSellingAnything) {
    // The department table exists but is empty, which the product browser answers with a message.
    play([] { Inventario_Fac_Brw(); },
         [](User& u) { told(u, "No posee departamentos definidos, No se pueden crear productos."); });
    DepartML dep;
    dep.codigo = "01", dep.nombre = "Ferretería";
    add(std::move(dep));
    goods("P1", 100, 50, [](InventML& inv) { inv.existencia2 = 4, inv.codigoprov = "ZX-9"; });
    goods("A0", 10, 1, [](InventML&) {});
    dct->nomcat1 = "Departamento";
    play([] { Inventario_Fac_Brw(); },
         [](User& u) {
             u.press(key::Down);
             // 50 in the first warehouse and 4 in the second make 54.00.
             EXPECT_EQ(u.value("Departamento:") + " " + u.value("Total Existencias:"), "Ferretería 54.00");
             EXPECT_FALSE(u.shows("Costo:") || u.shows("Con IVA:") || u.shows("Agregar"));
             // The codes go back and forth, so the search must work from whichever row is
             // selected, upwards as well as downwards.
             for (const char* code : {"A0", "P1", "A0"}) {
                 u.type(std::string(code) + "\n");
                 EXPECT_TRUE(u.row().starts_with(std::string("\t") + code)) << u.row();
             }
             u.press(key::Esc);
         });
    play([&] { ConsultaPRECIOS_Frm(habits); },
         [](User& u) {
             u.type("A0\nP1\n");
             // 100 plus 16 % VAT is 116.00. The last code typed is the one shown.
             EXPECT_EQ(u.value("Con IVA:") + " " + u.value("Existencias:"), "116.00 54.00");
             EXPECT_FALSE(u.shows("Costo ult.:"));
             u.press(key::Down);
         });
    goods("LECHE", 2, 50, [](InventML&) {});
    goods("12345", 8, 50, [](InventML& inv) { inv.leer_can_pre = true, inv.tipomedida = "Cantidad"; });
    setCompany([](ParameML& par) {
        par.leer_can_pre_en = "Codigo", par.pos_inicial_codref = 2, par.largo_codref = 5;
        par.pos_inicial_medida = 7, par.largo_medida = 5;
    });
    play([&] { ConsultaPRECIOS_Frm(habits); },
         [](User& u) {
             // A label from the scales shows the price of one unit: 8 plus 16 % is 9.28, whatever
             // the 01250 in the code says. Repeated codes and the extra Enter must leave the
             // cursor at the product for the next scan.
             for (const std::string scan : {"LECHE", "LECHE", "212345012508", "212345012508", "LECHE"}) {
                 u.burst(scan + "\n", 2);
                 EXPECT_EQ(u.focus() + u.value("Con IVA:"), scan == "LECHE" ? "Producto:2.32" : "Producto:9.28");
                 if (scan != "LECHE") u.press(key::Enter);  // some scanners send two
             }
             for (const std::string scan : {"212345012508", "LECHE"}) {
                 u.click("Producto:");
                 // Enter walks through the fields to Salir, with a limit so that a cursor that
                 // sticks cannot loop forever. A scan made there has to go to the product and not
                 // press the button.
                 for (int field = 0; field < 5 && u.focus() != "Salir"; ++field) u.press(key::Enter);
                 EXPECT_EQ(u.focus(), "Salir");
                 u.burst(scan + "\n", 2);
                 EXPECT_EQ(u.focus() + u.value("Con IVA:"), scan == "LECHE" ? "Producto:2.32" : "Producto:9.28");
             }
             u.press(key::Down);
         });
    EXPECT_TRUE(draft.lines().empty());
}

}  // namespace shop::sales::window
