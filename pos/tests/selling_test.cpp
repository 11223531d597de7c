/*
 * Plays whole sales at the tills, from the first scan to the stored document and the receipt. A
 * test first changes settings, products or customers, then lets a script act in the till, and
 * compares the totals on screen with the saved documents, the stock or the paper. Some tests leave
 * the window out and work on a Draft directly, to prepare a document or to compare the rules of
 * loading. The user settings, the company's settings and the tables are shared within a test, so a
 * later till finds what an earlier one has sold. With tax a coffee is 11.60 and a bread 21.60, and
 * many totals are sums of these.
 */
#include "data/cash/register_events.h"
#include "data/lookups/lookups.h"
#include "data/tables/entidadgeo1.h"
#include "data/tables/entidadgeo2.h"
#include "data/tables/entidadgeo3.h"
#include "data/tables/servidores.h"
#include "data/tables/ventasabiertas.h"
#include "data/tables/zonas.h"
#include "data/users/passwords.h"
#include "pos/tests/counter.h"
#include "sales/core/copy.h"
#include "sales/core/line_checks.h"
#include "sales/core/loading.h"
#include "tests/support/saved_once.h"

namespace shop::pos {

namespace {

// These run once for each kind of database, because they depend on how sales are stored and read
// back.
class Selling : public Counter {};
ON_BOTH_DATABASES(Selling);

/** What does not depend on the kind of database. */
class Cashier : public Counter {};
INSTANTIATE_TEST_SUITE_P(, Cashier, testing::Values(qv::Dialect::sqlite));

}  // namespace

// Three coffees and two breads are 70.00 before tax. The tax is 4.80 on the coffees and 3.20 on
// the breads, so 8.00 in all and 78.00 to pay. The key without a product must add nothing, which
// the five rows prove.
TEST_P(Selling, ScanTapAndKeyAreLinesAndTheNextSaleWaits) {
    dct->af5 = bread;
    wide([](User& u) {
        EXPECT_EQ(u.value("Café"), "10.00");
        scan(u, coffee);
        doubleTap(u, "Café");
        EXPECT_EQ(u.focus(), "Indique producto:");
        u.press(key::Alt + key::F5);
        u.press(key::Alt + key::F6);  // has no product
        u.type(std::string(bread) + "\n");
        EXPECT_EQ(u.value("Indique producto:"), "");
        EXPECT_EQ(u.rows(), 5);
        EXPECT_EQ(u.value("IVA:"), "8.00");
        EXPECT_EQ(u.value("Total:"), "78.00");
        pay(u);
        EXPECT_EQ(u.rows(), 0);
        EXPECT_EQ(u.focus(), "Indique producto:");
        // Begins a second sale that is never paid. Leaving the till has to discard it, so the
        // tables still hold one invoice and five lines afterwards.
        u.click("Pan");
    });
    ASSERT_EQ(invoices().size(), 1u);
    const CpdocuML cpd = invoices()[0];
    EXPECT_EQ(cpd.montotot, 78);
    // Only the tax of the two breads at 8 % is kept in this field: 40.00 gives 3.20.
    EXPECT_EQ(cpd.montoimpr.text(), "3.20");
    EXPECT_EQ(stored(coffee).existencia, 997);
    ASSERT_EQ(allLines().size(), 5u);  // the unfinished sale left nothing
    EXPECT_EQ(allLines()[0].nombre, "Luis");
}

// The company's setting changes while a coffee is already in the sale. That sale keeps its 11.60;
// the next one reads the setting again and adds 1.00 for the third tax, which gives 12.60. The
// setting is switched off again before each till so that both start alike.
TEST_P(Selling, ATaxThatTheOwnerSwitchesOnIsChargedFromTheNextSale) {
    InventML taxed = stored(coffee);
    taxed.imppor3 = 10;
    qv::update(taxed);
    for (const auto& till : {SaleVariant::pos, SaleVariant::posCompact}) {
        setCompany([](ParameML& par) { par.actimp3 = false; });
        at(till, [&](User& u) {
            u.click("Café");
            EXPECT_FALSE(u.shows("ISC:"));
            setCompany([](ParameML& par) { par.actimp3 = true, par.idimpuesto3 = "ISC"; });
            EXPECT_EQ(u.value("Total:"), "11.60");
            pay(u);
            u.click("Café");
            EXPECT_EQ(u.value("ISC:") + " " + u.value("Total:"), "1.00 12.60");
            u.shot("till-third-tax-" + std::to_string(static_cast<int>(till)) + ".png");
            pay(u);
        });
    }
    EXPECT_EQ(invoices().back().montotot.text(), "12.60");
}

// Every till sells a coffee and a bread twice for each kind of document. The second sale shows
// that the till is ready again after the first was stored.
TEST_P(Selling, EveryKindIsSavedFromEveryTill) {
    for (const TillKind& till : tillKinds())
        for (const SaleKind kind :
             {SaleKind::invoice, SaleKind::deliveryNote, SaleKind::quote, SaleKind::order, SaleKind::returned}) {
            SCOPED_TRACE(std::string(till.name) + " " + kindOf(kind).tiptran);
            // Documents of the same kind from earlier tills are still in the table, so the growth
            // by two is compared and not the total count.
            const std::size_t before = documents(kindOf(kind).tiptran).size();
            const auto sellTwice = [](User& u) {
                for (int sale = 0; sale < 2; ++sale) {
                    u.click("Café");
                    u.click("Pan");
                    u.press(key::Esc);
                    // The tills do not all open the same totals window on Esc, and each of the two
                    // windows is accepted in its own way.
                    if (u.shows(shortWindow))
                        payCash(u);
                    else
                        acceptFullTotals(u);
                    EXPECT_EQ(u.rows(), 0);
                }
            };
            at(till.variant, sellTwice, kind);
            const std::vector<CpdocuML> saved = documents(kindOf(kind).tiptran);
            ASSERT_EQ(saved.size(), before + 2);
            EXPECT_EQ(saved.back().montotot.text(), "33.20");
        }
}

// The coffee is changed to three, so the sale is 21.60 and 34.80, together 56.40. Clicks on the
// heading sort the list, but Borrar still has to hit the line added last. A code typed without
// Enter is taken along by Totalizar: an unknown one stops the payment, and the bread raises it to
// 78.00.
TEST_P(Selling, HastyFingersSellWhatTheyMean) {
    wide([](User& u) {
        u.click("Pan");
        u.click("Café");
        u.click("Cambio cantidad");
        u.click("Cantidad:");  // the highlighted 1.00
        u.type("3\n");
        u.heading("Descripción");
        u.click("Café");
        EXPECT_TRUE(has(u.lines().back(), bread));
        u.click("Borrar");
        u.answer("Sí");  // the one just added
        EXPECT_EQ(u.value("Total:"), "56.40");

        u.type(bread);
        u.press(key::Esc);  // gives up the code alone
        EXPECT_EQ(u.value("Indique producto:"), "");
        u.type("NADA");
        u.click("Totalizar");
        told(u, "Error leyendo producto. Error: No existe el producto NADA");
        u.type(bread);
        u.click("Totalizar");
        EXPECT_EQ(u.value("Monto pagado:"), "78.00");
        payCash(u);

        u.click("Pan");
        u.click("Café");
        // The sorting asked for in the last sale is not carried over into this one.
        EXPECT_TRUE(has(u.lines()[0], bread)) << "in the order of entry again";
        u.press(key::Esc);
        payCash(u);
    });
}

// Every scan made while a message or question is open waits, and is handled in its turn
// afterwards. Of the five codes in the burst three are products, and the bread read under the
// question of Borrar comes fourth, hence CBCB. That sale is 66.40.
TEST_P(Selling, ScansWaitInTheirOrderUnderRefusalsQuestionsAndThePayment) {
    wide([](User& u) {
        const std::string overlong = std::string(coffee) + std::string(40, '1');
        u.burst(std::string(coffee) + "\nNO&HAY\n" + bread + "\n" + overlong + "\n" + coffee + "\n");
        // The ampersand is doubled in the message because a single one would mark the next letter
        // as a shortcut.
        told(u, "Error leyendo producto. Error: No existe el producto NO&&HAY");
        told(u, "Error leyendo producto. Error: No existe el producto " + overlong);
        u.click("Borrar");
        scan(u, bread);
        u.answer("No");
        std::string codes;
        for (const std::string& line : u.lines()) codes += line.find(coffee) == std::string::npos ? 'B' : 'C';
        EXPECT_EQ(codes, "CBCB");
        u.press(key::Esc);
        scan(u, bread);
        EXPECT_EQ(u.value("Monto pagado:"), "66.40");
        payCash(u);
        // A scan made during the payment cannot change the amount any more. The answer No moves
        // the bread into the next sale, which then shows 21.60.
        told(u, "Se leyó 1 producto durante el cobro. ¿Es de este cliente?", "No");
        EXPECT_EQ(u.value("Total:"), "21.60");
    });
    // Had the digits of the scanned code reached a payment field, change would have been given
    // here.
    EXPECT_EQ(invoices().at(0).cambio, 0);
}

// Copying the same held sale twice would charge the coffee twice; the second attempt is refused
// and the total stays at 11.60. Once the copy is paid, the held document is gone and one invoice
// is left.
TEST_P(Selling, ASaleIsHeldAndTakenUpAgain) {
    dct->actespera = true;
    wide([](User& u) {
        scan(u, coffee);
        u.press(key::Alt + 'G');
        told(u, "¿Desea guardar como factura en espera?", "Sí");
        EXPECT_EQ(u.rows(), 0);
        u.press(key::F5);
        u.press(key::Enter);
        told(u, "Desea Ud. copiar la factura en espera nro. 000008", "Sí");
        u.press(key::F5);  // again
        u.press(key::Enter);
        told(u, "El documento 000008 ya está copiado en esta venta.");
        EXPECT_EQ(u.value("Total:"), "11.60");
        pay(u);
    });
    EXPECT_EQ(invoices().size(), 1u);
    EXPECT_TRUE(documents("FACxESP").empty());
}

// The helper gets an action that prepares the sale, the action that stores it, and a count of the
// stored documents. It is used for an invoice and then for a held sale, since both must end up
// stored exactly once.
TEST_P(Cashier, AStoredSaleNeverSoundsLost) {
    dct->actespera = true;
    wide([](User& u) {
        const auto write = [&] {
            u.click("Café");
            u.press(key::Esc);
        };
        tests::expectSavedOnce(u, write, [&] { u.click("Grabar"); }, [] { return invoices().size(); });
        const auto hold = [&] {
            u.press(key::Ctrl + 'G');
            u.answer("Sí");
        };
        tests::expectSavedOnce(u, [&] { u.click("Café"); }, hold, [] { return documents("FACxESP").size(); });
    });
}

TEST_P(Selling, AHeldSaleKeepsItsCustomerWhenItsOnlyProductIsExchanged) {
    dct->actprecio = true;
    changeCustomer([](ProCliML& pro) { pro.precio = 1; });
    addCustomer("C2", "Embajada", "Exento", 1);
    Draft held(SaleKind::invoice, rules());
    welcome(held, "C2");
    held.put(typed(held, bread, 1));
    ASSERT_TRUE(holdSale(held));
    // The sale is held once and taken up at each till. It stays in the list because the line that
    // came from it was not sold, and the last check counts one invoice of C2 for each till.
    for (const TillKind& till : tillKinds()) {
        SCOPED_TRACE(till.name);
        at(till.variant, [](User& u) {
            u.press(key::F5), u.press(key::Enter), u.answer("Sí");
            u.click("Borrar");
            // Some tills ask before they remove a line and others do not.
            if (!u.message().empty()) u.answer("Sí");
            u.click("Café");
            EXPECT_EQ(u.value("Total:"), "10.00");
            pay(u);
            u.click("Café");
            EXPECT_EQ(u.value("Total:"), "11.60") << "of the next customer";
        });
    }
    EXPECT_EQ(documents("FAC", "C2").size(), tillKinds().size());
}

// The user may not change lines, so Modificar appears only while a serial is missing and
// disappears after the last one. S9 is refused because it is not in stock.
TEST_P(Selling, AKitAndASerialAreCompletedByAUserWhoMayNotChangeLines) {
    addPhoneAndKit();
    dct->facput = true;
    wide([](User& u) {
        EXPECT_FALSE(u.shows("Modificar"));
        u.type("KIT\nTEL\n");
        u.press(key::Esc);
        told(u, sales::serialsMissing);
        u.click("Modificar");
        u.type("S9\n");
        told(u, "No existe el serial indicado en el inventario.");
        u.type("S1\n");
        u.press(key::Alt + 'M');
        u.type("S2\n");
        EXPECT_FALSE(u.shows("Modificar"));
        pay(u);
    });
    // The kit at 150 and the phone at 100 make 250, and 290 with 16 % tax. One phone is sold
    // inside the kit and one by itself, so the stock of two goes to zero and both serials are
    // gone; the kit also takes two coffees.
    EXPECT_EQ(invoices().at(0).montotot, 290);
    EXPECT_EQ(stored("TEL").existencia, 0);
    EXPECT_EQ(stored(coffee).existencia, 998);
    EXPECT_TRUE(rowsOf(Seriales(), Seriales::keyser02, 0).empty());
}

// The register is tested when the till opens and again when the sale is stored, because another
// station can close it in between. After the refusal the line has to be still there, so that the
// sale can go on when the register is open again.
TEST_P(Selling, TheRegisterMustBeOpenAndIsClosedFromTheTill) {
    createTheOthers();
    setting("CONTROLFLUJOEFECTIVO", "1", "Sistemas");
    const auto notOpen = "No se ha realizado la apertura de caja con este usuario.";
    ui::play([] { openTill(tillOf(SaleVariant::pos)); }, [&](User& u) { told(u, notOpen); });
    ASSERT_TRUE(storeRegisterEvent("CAJA1", "APE"));
    // The till is opened without the helper at(), since closing the register ends the till itself
    // and leaves nothing for the usual way out.
    ui::play([] { openTill(tillOf(SaleVariant::pos)); },
             [&](User& u) {
                 scan(u, coffee);
                 ASSERT_TRUE(storeRegisterEvent("CAJA1", "CIE"));  // at another station
                 u.press(key::Esc);
                 u.click("Grabar");
                 told(u, notOpen);
                 u.click("Salir");
                 EXPECT_EQ(u.rows(), 1);
                 ASSERT_TRUE(storeRegisterEvent("CAJA1", "APE"));
                 u.press(key::Alt + 'Q');
                 told(u, "¿Desea anular la carga de esta transacción?", "No");
                 u.click("Herramientas");
                 u.click("Cerrar caja");
                 u.answer("Sí");
                 told(u, "¿Está seguro que desea cerrar la caja?.", "Sí");
             });
    EXPECT_FALSE(isRegisterOpen("CAJA1"));
    EXPECT_TRUE(allLines().empty());
}

// A draft notes its lines and header in a table while it is still open. The block ends without
// saving, which leaves the note of two coffees behind, now for C2. The till offers it, and with a
// bread it becomes 23.20 and 21.60, together 44.80.
TEST_P(Selling, TheSaleOfAProgramThatDiedIsOfferedWithItsCustomer) {
    addCustomer("C2", "Berta", "");
    {
        Draft draft(SaleKind::invoice, SaleRules::now(SaleVariant::pos));
        welcome(draft);
        draft.put(typed(draft, coffee, 2));
        welcome(draft, "C2");
        // The customer was changed after the last line was put, so the header has to be noted
        // again or the offer would come with the earlier customer.
        draft.noteHeader();
    }
    VentasAbiertas note;
    for (bool more = qv::first(note, {}); more; more = qv::next(note, {})) {
        note.proceso = 0;  // no such program runs
        qv::update(note);
    }
    ui::play([] { openTill(tillOf(SaleVariant::pos)); },
             [&](User& u) {
                 u.answer("Continuar");
                 EXPECT_EQ(u.value("Cliente:"), "Berta");
                 u.click("Pan");
                 pay(u);
                 u.press(key::Esc);
             });
    EXPECT_EQ(documents("FAC", "C2").at(0).montotot.text(), "44.80");
}

// The prices are chosen so that rounding shows. The tax rounded line by line is 0.53, 0.01 and
// 0.53, which added to 6.73 gives 7.80. Taxing both pieces of 3.33 in one sum would give 1.07 and
// a total of 7.81. Screen, stored header and receipt have to agree on the first.
TEST_P(Cashier, EveryWayToALineGivesTheSameTotalOnScreenHeaderAndReceipt) {
    connectFiscalPrinter();
    glo->impfiscal = 1;
    add(product("ODD", qv::Number::of("3.33"), 99));
    add(product("LOW", qv::Number::of("0.07"), 99, 8));
    button(3, "ODD", "ODD");
    button(4, "LOW", "LOW");
    using Way = void (*)(User&, const std::string& code);
    const Way box = [](User& u, const std::string& code) { scan(u, code); };
    const Way tile = [](User& u, const std::string& code) { u.click(code); };
    const Way editor = [](User& u, const std::string& code) {
        u.press(key::Insert);
        // Without the automatic add a second Enter is needed to confirm the quantity. The Up key
        // then leaves the editor.
        u.type(code + (dct->canautomat ? "\n" : "\n\n"));
        u.press(key::Up);
    };
    const struct {
        SaleVariant till;
        Way way;
        bool automatic;
    } cases[] = {{SaleVariant::pos, box, true},
                 {SaleVariant::pos, tile, true},
                 {SaleVariant::pos, editor, false},
                 {SaleVariant::posCompact, tile, true},
                 {SaleVariant::posCompact, editor, true}};
    for (const auto& c : cases) {
        dct->canautomat = c.automatic;
        // The simulated printer's file is removed first, so that the 7.80 found later cannot come
        // from the sale of an earlier case.
        std::filesystem::remove(file("ImpresoraSimulada.txt"));
        at(c.till, [&](User& u) {
            for (const char* code : {"ODD", "LOW", "ODD"}) c.way(u, code);
            // The difference of the addresses is the index of the case, which tells a failure
            // apart when two cases use the same till.
            EXPECT_EQ(u.value("Total:"), "7.80") << &c - cases;
            pay(u);
        });
        EXPECT_EQ(invoices().back().montotot.text(), "7.80");
        EXPECT_TRUE(has(paper(), "7.80"));
    }
}

TEST_P(Cashier, ANewCustomerIsAddedWhilePayingOnTheSmallestScreenAndPaysInThreeWays) {
    createTheOthers();
    connectFiscalPrinter();
    glo->impfiscal = 1;
    dct->creacliente = true;
    dct->pormaxdespar = dct->pormaxdesglo = 10;
    Vendedores ven;
    ven.codven = ven.nombre = "01";
    add(std::move(ven));
    Zonas zon;
    zon.codzon = zon.nombre = "Z1";
    add(std::move(zon));
    EntidadGeo1 country;
    EntidadGeo2 state;
    EntidadGeo3 city;
    // The new customer needs a seller, a zone and a region to refer to. The state repeats the name
    // of its country and the city that of its state, and all of them use the same value.
    country.nombreegeo1 = state.nombreegeo1 = state.nombreegeo2 = city.nombreegeo2 = city.nombreegeo3 = noRegion;
    // The list holds pointers to the base record because the three regions have different types.
    for (qv::Record* region : std::initializer_list<qv::Record*>{&country, &state, &city}) qv::insert(*region);
    compact([](User& u) {
        u.screen(800, 600);
        u.click("Café");
        u.click("Pan");
        u.press(key::Esc);
        u.click("Cambio cliente");
        u.click("Agregar");
        EXPECT_FALSE(scrolls(u));
        u.type("V-77\n\nCarla Ruiz\nCalle 7\n\n555\n\nZ1\n");
        u.shot("pos-new-customer.png");
        u.tap("Cerrar");
        EXPECT_FALSE(scrolls(u));
        u.shot("pos-new-customer-photo.png");
        u.click("Aceptar");
        u.click("Grabar");
        EXPECT_EQ(u.value("Cliente:"), "Carla Ruiz");
        u.type("\n10\n20\n");
        EXPECT_EQ(u.value("Tarjeta:"), "3.20");
        payCash(u);
        u.screen(1366, 768);
    });
    const CpdocuML cpd = documents("FAC", "V-77").at(0);
    EXPECT_EQ(cpd.montoefe, 10);
    EXPECT_EQ(cpd.montoche, 20);
    EXPECT_EQ(cpd.montotar.text(), "3.20");
    EXPECT_EQ(cpd.montosal, 0);
    EXPECT_TRUE(has(qv::upper(paper()), "CARLA RUIZ"));
}

// A name that begins with a question mark belongs to a walk-in customer, whose real name is typed
// for each sale. Opening the form for a new customer without that name must not complain, and a
// name already typed is carried over into the form. Leaving the form keeps the name for this sale.
TEST_P(Cashier, WhatWasTypedForAWalkInCustomerGoesIntoTheFormOfANewOne) {
    createTheOthers();
    dct->creacliente = true;
    changeCustomer([](ProCliML& pro) { pro.nombre = "?Eventual"; });
    wide([](User& u) {
        u.click("Café");
        u.press(key::Esc);
        u.click("Cambio cliente");
        u.click("Agregar");
        EXPECT_EQ(u.message(), "") << "nothing has to be there yet";
        u.press(key::Esc);
        u.click("Salir");
        u.click("Cambio cliente");
        u.click("Nombre:");
        u.type("Carla Ruiz\n");
        u.click("Agregar");
        EXPECT_EQ(u.message(), "");
        EXPECT_EQ(u.title(), "Incluyendo cliente");
        EXPECT_EQ(u.value("Nombre:"), "Carla Ruiz");
        u.click("Salir");
        u.click("Grabar");
        EXPECT_EQ(u.value("Cliente:"), "Carla Ruiz");
        u.click("Salir");
    });
}

// Two scans are made while the customer is being chosen. The code of a product is put aside for
// the sale, and the card selects Berta. The two rows show that the coffee was neither lost nor
// taken for a customer.
TEST_P(Cashier, ACustomersCardIsScannedInTheListOfCustomers) {
    createTheOthers();
    addCustomer("SOCIO-7", "Berta", "");
    wide([](User& u) {
        scan(u, bread);
        u.click("Cambio cliente");
        scan(u, coffee);  // waits for the sale
        scan(u, "SOCIO-7");
        EXPECT_EQ(u.value("Cliente:"), "Berta");
        EXPECT_EQ(u.rows(), 2);
    });
}

// The text in the box becomes the search of the product list, be it a part of the name or the
// first twelve digits of a code. Choosing a product adds one line and empties the box; leaving the
// list with Esc adds nothing.
TEST_P(Cashier, ANameTypedIntoTheBoxFindsItsProduct) {
    createTheOthers();
    wide([](User& u) {
        u.type("ducto");  // a part of "Producto …"
        u.press(key::F2);
        EXPECT_TRUE(has(u.row(), coffee)) << u.row();
        u.press(key::Enter);
        EXPECT_EQ(u.rows(), 1);
        EXPECT_EQ(u.value("Indique producto:"), "");
        u.type(std::string(bread).substr(0, 12));
        u.press(key::F2);
        EXPECT_TRUE(has(u.row(), bread)) << u.row();
        u.press(key::Esc);
        EXPECT_EQ(u.rows(), 1);
    });
}

// The question for the regime comes before each sale, also after a payment, and a scan made under
// it waits for the answer. The invoices of the second regime have a counter of their own, so the
// numbers are 100 and 101 for the first and 500 for the second.
TEST_P(Cashier, TheWideTillAsksTheRegimeOfEachSaleAndCountsTheSecondOneApart) {
    dct->facxregimen = true;
    dct->nomregimen1 = "General";
    dct->nomregimen2 = "Simple";
    setCompany([](ParameML& par) { par.nroinifac2 = 500; });
    ui::play([] { openTill(tillOf(SaleVariant::pos)); },
             [](User& u) {
                 for (const char* regime : {"General", "Simple", "General"}) {
                     ASSERT_EQ(u.title(), "Régimen");
                     scan(u, coffee);  // waits for the sale
                     u.click(regime);
                     u.click("Aceptar");
                     EXPECT_TRUE(has(u.title(), regime));
                     pay(u);
                 }
                 // The question is open again after the third payment, so one Esc leaves it and
                 // the other the till.
                 u.press(key::Esc);
                 u.press(key::Esc);
             });
    // A multimap sorts by regime and keeps both numbers of the first one, whatever order the
    // invoices were read in.
    std::multimap<int, int> numbers;
    for (const CpdocuML& cpd : invoices()) numbers.emplace(cpd.tiporegimen, std::stoi(cpd.numref.str()));
    EXPECT_EQ(numbers, (std::multimap<int, int>{{1, 100}, {1, 101}, {2, 500}}));
    // The compact till must open straight away, with the same settings and without the question.
    compact([](User& u) { EXPECT_TRUE(u.shows("Totalizar")); });
}

// Zero typed as the cash leaves the whole 11.60 as a balance. The reprint is asked for from the
// till after the window has closed, and the receipt has to name the credit.
TEST_P(Cashier, ACreditSaleIsReprinted) {
    createTheOthers();
    connectFiscalPrinter();
    glo->impfiscal = 1;
    dct->actcredito = true;
    wide([](User& u) {
        u.click("Café");
        u.press(key::Shift + key::Esc);
        u.type("0\n");
        acceptFullTotals(u);
        u.press(key::Alt + 'I');
        told(u, "¿Desea imprimir la última factura emitida?", "Sí");
    });
    EXPECT_EQ(invoices().at(0).montosal.text(), "11.60");
    EXPECT_TRUE(has(paper(), "SALDO CREDITO"));
}

// None of the first three products has stock, and yet the missing price is reported before
// anything else, then a price of 10 below the cost of 11, and the stock last. Quotes and returns
// do not test the stock, nor do services and kits. The compact till loads the free product without
// a refusal, but it does refuse the return of a kit.
TEST_P(Cashier, LoadingRefusesInItsOrderAndOnlyWhereTheTillTests) {
    InventML free = product("GRATIS", 0, 0), cheap = product("BARATO", 10, 0), none = product("AGOTADO", 10, 0);
    // Both are copies of the product without stock, so what lets them pass is the one field that
    // is changed below.
    InventML service = none, set = none;
    cheap.costopro = 11;
    service.tipinv = 1;
    set.procompuesto = true;
    const auto noStock = "Existencia del producto menor a la cantidad.";
    const struct {
        SaleVariant till;
        SaleKind kind;
        const InventML& inv;
        std::string refusal;
    } cases[] = {
        {SaleVariant::pos, SaleKind::invoice, free,
         "El precio 1 no está indicado, producto sin precio, no se puede cargar el producto"},
        {SaleVariant::pos, SaleKind::invoice, cheap, "Ud. no está autorizado a vender por debajo del costo."},
        {SaleVariant::pos, SaleKind::invoice, none, noStock},
        {SaleVariant::pos, SaleKind::deliveryNote, none, noStock},
        {SaleVariant::pos, SaleKind::quote, none, ""},
        {SaleVariant::pos, SaleKind::returned, none, ""},
        {SaleVariant::pos, SaleKind::invoice, service, ""},
        {SaleVariant::pos, SaleKind::invoice, set, ""},
        {SaleVariant::posCompact, SaleKind::invoice, free, ""},
        {SaleVariant::posCompact, SaleKind::returned, set,
         "Kit o producto compuesto no puede ser utilizado para devoluciones.|Debe darle entrada a cada una de sus "
         "partes."}};
    for (const auto& c : cases) {
        Draft draft(c.kind, SaleRules::now(c.till));
        welcome(draft);
        EXPECT_EQ(loadProduct(draft, c.inv, 1, LoadRules::direct(draft.rules), {}).verdict.why(), c.refusal)
            << &c - cases;
    }
    Draft draft(SaleKind::invoice, SaleRules::now(SaleVariant::pos));
    welcome(draft);
    // With leave to sell without stock the same shortage turns from a refusal into a warning on
    // the loaded line.
    EXPECT_EQ(loadProduct(draft, none, 1, {.tested = true}, {.withoutStock = true, .toldOfShortage = true}).warning,
              std::string("Advertencia: ") + noStock);
}

// A tile at a till with quick entry refuses a product without a price; at the others it warns and
// still adds the line. In the line form every till warns, and a product whose name begins with a
// question mark asks for its description and price instead.
TEST_P(Cashier, NoTillSellsAProductWithoutPriceWithoutAWord) {
    const std::string code = "7591000000031";
    const auto warning = "Advertencia : Este producto no posee precio.";
    for (const auto& [each, name] : {std::pair(code.c_str(), "Gratis"), {"VARIOS", "?Varios"}}) {
        InventML inv = product(each, 0, 50);
        inv.descrip1 = name;
        add(std::move(inv));
    }
    button(3, code, "Gratis");
    button(4, "VARIOS", "Varios");
    for (const TillKind& till : tillKinds())
        at(till.variant, [&](User& u) {
            SCOPED_TRACE(till.name);
            for (const char* tile : {"Gratis", "Varios"}) {
                u.click(tile);
                if (till.quickEntry)
                    EXPECT_TRUE(has(u.message(), "no se puede cargar el producto"));
                else
                    EXPECT_EQ(u.message(), warning);
                u.answer("Aceptar");
            }
            // The two tiles have left either no line or two lines at a price of zero, and the rows
            // counted later start from there.
            const std::int64_t before = till.quickEntry ? 0 : 2;
            EXPECT_EQ(u.rows(), before);
            u.press(key::Insert);
            scan(u, code);
            scan(u, coffee);  // waits for the answer
            told(u, warning);
            u.type("VARIOS\n");
            EXPECT_EQ(u.focus(), "Descripción:") << "its name and price are typed";
            u.type("Cinta\n2\n3\n\n");
            u.press(key::Up);
            EXPECT_EQ(u.rows(), before + 3);
            // Lines without a price add nothing. The coffee is 11.60, and the 2 and 3 typed for
            // the last product make 6.00, or 6.96 with tax.
            EXPECT_EQ(u.value("Total:"), "18.56");
        });
    at(
        SaleVariant::posCompact,
        [](User& u) {
            u.click("Gratis");
            EXPECT_EQ(u.message(), "") << "a delivery note needs no price";
        },
        SaleKind::deliveryNote);
}

// The same kit is loaded twice. The direct load takes another price level, 120 instead of 150 and
// 8 instead of 10 for the coffee in it, and leaves the tax of the component at zero. The load by
// form keeps the 150 and taxes the two coffees inside with 3.20.
TEST_P(Cashier, OnlyADirectLoadLeavesComponentsUntaxedAndHasItsOwnFreeLevel) {
    addPhoneAndKit();
    Draft draft(SaleKind::invoice, SaleRules::now(SaleVariant::earlierPos));
    welcome(draft);
    const Line direct = loadProduct(draft, stored("KIT"), 1, LoadRules::direct(draft.rules), {}).line;
    const Line byForm = loadProduct(draft, stored("KIT"), 1, {}, {}).line;
    EXPECT_EQ(direct.det.precosuni, 120);
    // The first part is the coffee and not the phone, although the phone was stored first; a price
    // of 8 can only come from the coffee's 10.
    EXPECT_EQ(direct.parts.at(0).det.precosuni, 8);
    EXPECT_EQ(direct.parts.at(0).det.montoimp, 0);
    EXPECT_EQ(byForm.det.precosuni, 150);
    EXPECT_EQ(byForm.parts.at(0).det.montoimp.text(), "3.20");
}

// The scale sells 1 to 9 pieces at 10, 10 to 49 at 9 and 50 to 999 at 8. Where it does not apply,
// the price comes from the level of the sale, which is set to 3 here and also gives 8. This
// happens above the last step, below the first, for a kit and where the price of the first step is
// missing.
TEST_P(Cashier, OnePieceCostsWhatTheScaleSaysHoweverItIsSold) {
    InventML nail = product("CLAVO", 10, 1000);
    nail.precio2 = 9, nail.precio3 = 8;
    nail.pvpporescala = true;
    nail.descala1 = 1, nail.hescala1 = 9, nail.descala2 = 10, nail.hescala2 = 49, nail.descala3 = 50,
    nail.hescala3 = 999;
    InventML many = nail, kit = nail, unpriced = nail;
    // The first step now starts at 2, so a single piece lies below the scale.
    many.codpro = "CAJA", many.descala1 = 2;
    kit.codpro = "JUEGO", kit.procompuesto = true;
    unpriced.codpro = "SINPRECIO", unpriced.precio1 = 0;
    const struct {
        const InventML& inv;
        int quantity;
        const char* price;
    } cases[] = {{nail, 1, "10.00"}, {nail, 10, "9.00"}, {nail, 50, "8.00"},   {nail, 1000, "8.00"},
                 {many, 1, "8.00"},  {kit, 1, "8.00"},   {unpriced, 1, "8.00"}};
    for (const TillKind& till : tillKinds()) {
        Draft draft(SaleKind::invoice, SaleRules::now(till.variant));
        welcome(draft);
        draft.precio = 3;
        const LoadRules rules = LoadRules::direct(draft.rules);
        for (const auto& c : cases) {
            const Loaded loaded = loadProduct(draft, c.inv, c.quantity, rules, {.withoutStock = true});
            // A refusal would be put before the price and make the comparison fail with its text,
            // so one check covers both.
            EXPECT_EQ(loaded.verdict.why() + loaded.line.det.precosuni.text(), c.price) << till.name << &c - cases;
        }
        EXPECT_EQ(priceOfOne(draft, nail, rules).text(), "10.00");
    }
    add(InventML(nail));
    button(3, "CLAVO", "Clavo");
    // The level is fixed at 3 for this user, which would be 8.00. The tile and the sale still have
    // to show the 10.00 that the scale gives for one piece.
    dct->actprecio = false, dct->valprecio = 3;
    wide([](User& u) {
        EXPECT_EQ(u.value("Clavo"), "10.00");
        u.click("Clavo");
        EXPECT_EQ(u.value("Total:"), "11.60");
        pay(u);
    });
}

// The till tests the fixed values in a set order: customer, then seller, then store. One setting
// is put right at a time, so each refusal is reached only after the one before it is settled. A
// price level that is not fixed does not keep the till from opening.
TEST_P(Cashier, AUserWithoutFixedValuesOrAFullCounterIsTurnedAway) {
    const auto refused = [](const std::string& why) {
        ui::play([] { openTill(tillOf(SaleVariant::pos)); }, [&](User& u) { told(u, why); });
    };
    dct->actcliente = dct->actvendedor = dct->actdeposito = true;
    refused("En la configuración del usuario el cliente debe ser fijo.");
    dct->actcliente = false;
    refused("En la configuración del usuario el vendedor debe ser fijo.");
    dct->actvendedor = false;
    refused("En la configuración del usuario el depósito debe ser fijo.");
    dct->actprecio = true;
    wide([](User& u) {
        scan(u, coffee);
        EXPECT_EQ(allLines().at(0).codalent, "01");
    });
    // A customer that is fixed but not stored is refused too, with another message. The setting is
    // put back before the counter is tested, because this refusal would come first.
    dct->valcliente = "NADIE";
    refused("El cliente asignado por el módulo de configuración del usuario.|No existe.");
    dct->valcliente = "C1";
    setCompany([](ParameML& par) { par.nroinifac = 999999; });
    refused("Se ha excedido el contador de facturas");
}

// The codes and their Enters arrive while the till is already refusing to open. If they went on to
// the menu, an Enter would press Vender again, so the menu counts how often the till was opened.
TEST_P(Cashier, ScansThatWaitedForATillThatClosesChooseNothingInTheMenu) {
    setCompany([](ParameML& par) { par.nroinifac = 999999; });
    int opened = 0;
    const auto menu = [&] {
        ui::Window w("Menú");
        w.command("Vender", [&] {
            ++opened;
            openTill(tillOf(SaleVariant::pos));
        });
        w.cancel("Salir");
        w.run();
    };
    ui::play(menu, [&](User& u) {
        u.press(key::Enter);
        scan(u, coffee);
        scan(u, bread);
        told(u, "Se ha excedido el contador de facturas");
        EXPECT_EQ(opened, 1);
        u.click("Salir");
    });
}

// The code of the coffee breaks off after ten digits, and its end 017 is also the code of a
// product at 500. The total of a bread and a coffee, 33.20, shows that the two pieces were joined
// again.
TEST_P(Cashier, AScannerThatStallsSellsTheWholeCodeAndNotItsEnd) {
    add(product("017", 500, 9));
    for (const SaleVariant till : {SaleVariant::pos, SaleVariant::posCompact})
        at(till, [](User& u) {
            u.click("Pan");
            stalledScan(u, "7591000000", "017\n");
            if (!u.shows("Totalizar")) u.press(key::Up);  // leaves the line editor
            EXPECT_EQ(u.value("Total:"), "33.20");
        });
}

// The first scan stalls late and the second after a single digit, which could pass for a key
// pressed by hand. Neither may change the cash field. One bread and two coffees make the 44.80.
TEST_P(Cashier, AScannerThatStallsUnderAnotherWindowTypesNothingThere) {
    add(product("017", 500, 9));
    wide([](User& u) {
        u.click("Pan");
        u.press(key::Esc);
        const std::string paid = u.value("Monto pagado:");
        stalledScan(u, "7591000000", "017\n");
        stalledScan(u, "7", "591000000017\n");
        EXPECT_EQ(u.value("Efectivo:"), paid);
        u.click("Salir");
        EXPECT_EQ(u.value("Total:"), "44.80") << "both coffees waited for the till";
    });
}

// A table of the ways to the totals against the expected window. The two letters of a way stand
// for the setting acc_totalcorto_fac off and on, so FS means the full window without it and the
// short one with it.
TEST_P(Cashier, EachWayOpensItsTotalsWindow) {
    using Way = void (*)(User&);
    const struct {
        Way go;
        const char *wide, *compact;  // for a user without and with the short window: S short, F full
    } ways[] = {{[](User& u) { u.press(key::Esc); }, "SS", "FS"},
                {[](User& u) { u.press(key::Shift + key::Esc); }, "FF", "SS"},
                {[](User& u) { u.click("Totalizar"); }, "SS", "FF"},
                {[](User& u) { u.click("Agregar"), u.press(key::Esc); }, "FS", "FS"},
                {[](User& u) { u.click("Agregar"), u.press(key::Shift + key::Esc); }, "FF", "FF"},
                {[](User& u) { u.click("Agregar"), u.click("Total Contado"); }, "SS", "SS"},
                {[](User& u) { u.click("Agregar"), u.click("Total Crédito"); }, "FF", "FF"}};
    for (const TillKind& till : tillKinds())
        for (const bool usualIsShort : {false, true}) {
            dct->acc_totalcorto_fac = usualIsShort;
            at(till.variant, [&](User& u) {
                u.click("Café");
                for (const auto& way : ways) {
                    way.go(u);
                    // Of the tills without quick entry only posCompact distinguishes the ways; the
                    // others are expected to open the short window for all of them.
                    const char* const compact = till.variant == SaleVariant::posCompact ? way.compact : "SS";
                    const char expected = (till.quickEntry ? way.wide : compact)[usualIsShort];
                    EXPECT_TRUE(u.shows(expected == 'S' ? shortWindow : fullWindow)) << till.name << &way - ways;
                    // Leaving the window keeps the coffee, so every way starts from the same sale.
                    u.click("Salir");
                }
            });
        }
    compact([](User& u) {
        u.click("Café");
        u.press(key::Esc);
        // Paying 1 of the 11.60 is refused in the short window, and the message points to the
        // button for the full one.
        u.type("1\n");
        EXPECT_TRUE(has(u.message(), "totalización [Totalizar]"));
        u.answer("Aceptar");
        u.click("Salir");
    });
}

// The buttons for the totals first finish the line that is still being typed. Esc clears the code
// and leaves the form open, and an unknown code opens the product list instead of the totals.
TEST_P(Cashier, ACodeTypedWithoutEnterInTheLineFormIsTotalledToo) {
    createTheOthers();
    for (const bool automatic : {true, false}) {
        dct->canautomat = automatic;
        compact([](User& u) {
            u.click("Agregar");
            u.type(coffee);
            u.press(key::Esc);  // gives it up, and no more
            EXPECT_TRUE(u.shows("Total Contado"));
            EXPECT_EQ(u.value("Producto:"), "");
            u.type(coffee);
            u.click("Total Contado");
            EXPECT_TRUE(u.shows(shortWindow));
            EXPECT_EQ(u.value(shortWindow), "11.60");
            u.click("Salir");
            u.click("Agregar");
            u.type("NO&HAY");
            u.click("Total Crédito");
            EXPECT_EQ(u.title(), "Productos y servicios disponibles") << u.message();
            u.click("Salir");
            EXPECT_TRUE(u.shows("Total Contado"));
            u.type(std::string(bread) + "\n");
            if (!dct->canautomat) u.type("2");
            u.click("Total Crédito");
            // With the automatic add the Enter has already sold one bread, which makes 33.20 with
            // the coffee. Without it the typed 2 still belongs to the open line, and the two
            // breads bring the sale to 54.80.
            EXPECT_EQ(u.value(fullWindow), dct->canautomat ? "33.20" : "54.80");
            u.click("Salir");
        });
    }
}

// The line form and the till are open side by side, and a press on the till's button has to close
// the form properly before it acts. A code typed into the form is sold first: from 11.60 the bread
// and the key's coffee lead to 44.80. A double tap counts twice and gives 68.00.
TEST_P(Cashier, AButtonBesideTheLineFormDoesWhatItDoesWithoutIt) {
    createTheOthers();
    dct->af5 = coffee;
    constexpr auto form = "Agregando detalle";
    for (const TillKind& till : tillKinds())
        for (const bool automatic : {true, false}) {
            SCOPED_TRACE(std::string(till.name) + (automatic ? " automatic" : ""));
            dct->canautomat = automatic;
            at(till.variant, [&](User& u) {
                const std::string sale = u.title();
                const char* const key = till.altKeys ? "Alt F5" : "5";
                const auto add = [&](std::string_view typed) {
                    u.other(sale);
                    u.click("Agregar");
                    u.other(form);
                    u.type(typed);
                    u.other(sale);
                };
                // The total is polled for up to a hundred rounds of 20, because the repeated press
                // takes effect a moment after the click.
                const auto expectTotal = [&](const char* total) {  // the press is repeated once the form is closed
                    for (int i = 0; i < 100 && u.value("Total:") != total; ++i) u.wait(20);
                    EXPECT_EQ(u.value("Total:"), total);
                };
                if (!till.quickEntry) u.screen(800, 600);
                add("");
                u.click(key);
                expectTotal("11.60");
                add(bread);  // without its Enter
                u.click(key);
                expectTotal("44.80");
                add("");
                doubleTap(u, key, 60);
                expectTotal("68.00");
                add("");
                doubleTap(u, "Más", 60);  // its second half chooses nothing from the menu
                u.other("");
                u.press(ui::key::Esc);

                // An unknown code has to stop the totals and lead to the product list, from which
                // the user returns to the form.
                add("NADA");
                u.click("Totalizar");
                u.other("Productos y servicios disponibles");
                u.click("Salir");
                u.other(form);
                u.type(std::string(coffee) + "\n");
                // Only without the automatic add is the quantity still open here. There, 5000
                // exceeds the stock of 1000 and 1.2.3 is no number, and each time the form has to
                // stay for the correction before the totals can open.
                if (!automatic) u.type("5000");  // more than there is
                u.other(sale);
                u.click("Totalizar");
                const auto correct = [&](const char* quantity) {
                    u.other("Mensaje de Advertencia");
                    u.click("Aceptar");
                    u.other(form);  // stays
                    u.type(quantity);
                };
                if (!automatic) {
                    correct("1.2.3");
                    u.other(sale);
                    u.click("Totalizar");
                    correct("1\n");
                    EXPECT_EQ(u.value("Producto:"), "") << "the next line is offered";
                    u.other(sale);
                    u.click("Totalizar");
                }
                u.other("Totalizar facturación");
                // The 68.00 from before and one more coffee.
                EXPECT_EQ(u.value(u.shows(shortWindow) ? shortWindow : fullWindow), "79.60");
                u.click("Salir");
                u.screen(1366, 768);
            });
        }
}

// The authorisation is used up by one removal: the button is there after the password and gone
// again after the first line. The cashier stays the current user throughout, as the last check
// shows.
TEST_P(Cashier, OnePasswordAllowsOneRemoval) {
    SecUsuML boss;
    boss.prime();
    boss.coduser = "JEFA";
    boss.descrip = "Jefa";
    boss.zommrptdefault = 75;
    boss.accgaveta = true;
    setPassword(boss, "1234");
    add(std::move(boss));
    dct->facdel = true;
    compact([](User& u) {
        doubleTap(u, "Café");
        // Both keys are tried before the authorisation and must do nothing, which the two rows
        // confirm.
        u.press(key::Delete);
        u.press(key::Alt + 'B');
        EXPECT_EQ(u.rows(), 2);
        u.click("Más");
        u.click("Autorizar borrado");
        callKeyboard(u);
        for (const char* key : {"J", "E", "F", "A", "Entrar", "1", "2", "3", "4", "Entrar"}) u.tap(key);
        u.click("Borrar");  // this till does not ask
        EXPECT_EQ(u.rows(), 1);
        EXPECT_FALSE(u.shows("Borrar"));
    });
    EXPECT_EQ(glo->coduser, "CAJA1");
}

// A line keeps the price it was entered with, while the tax and the prices on the tiles follow the
// customer. For the exempt C2 the coffee in the sale stays at 10.00 and loses its tax, and the
// tile changes to the 9.00 of level 2. After the payment the fixed customer and his prices are
// back.
TEST_P(Cashier, AnotherCustomerChangesTaxesAndButtonsButNoPriceOfALine) {
    createTheOthers();
    dct->actprecio = true;
    addCustomer("C2", "Embajada", "Exento", 2);
    addCustomer("C3", "?Eventual", "");
    wide([](User& u) {
        u.click("Café");
        u.click("Cambio cliente");
        u.press(key::Esc);
        u.click("Cambio cliente");
        u.doubleClick("Eventual");
        EXPECT_TRUE(has(u.message(), "eventual.|Para escribir el nombre"));
        u.answer("Aceptar");
        EXPECT_EQ(u.value("Total:"), "11.60");
        u.press(key::Alt + 'L');
        u.doubleClick("Embajada");
        EXPECT_EQ(u.value("Total:"), "10.00");
        EXPECT_EQ(u.value("Café"), "9.00");
        pay(u);
        EXPECT_EQ(u.value("Cliente:"), "Ana Pérez");
        EXPECT_EQ(u.value("Café"), "10.00");
    });
    EXPECT_EQ(documents("FAC", "C2").at(0).montotot, 10);
}

// A quote for Berta is copied under three conditions. She becomes the customer only if the sale
// had no line yet and the price level follows the customer; otherwise the sale keeps the fixed
// customer and only the line comes in.
TEST_P(Cashier, ACopyBringsItsCustomerOnlyIntoAnEmptySaleWhosePricesFollowHim) {
    addCustomer("C2", "Berta", "");
    dct->valcliente = "C2";
    at(
        SaleVariant::pos,
        [](User& u) {
            u.click("Café");
            u.press(key::Esc);
            acceptFullTotals(u);
        },
        SaleKind::quote);
    dct->valcliente = "C1";
    const struct {
        bool levelFollows, hasLine;
        const char* customer;
    } cases[] = {{true, false, "Berta"}, {true, true, "Ana Pérez"}, {false, false, "Ana Pérez"}};
    for (const auto& c : cases) {
        dct->actprecio = c.levelFollows;
        wide([&](User& u) {
            if (c.hasLine) u.click("Pan");
            u.press(key::F3);
            u.press(key::Enter);
            u.answer("Sí");
            u.answer("No");
            EXPECT_EQ(u.value("Cliente:"), c.customer);
            // The bool counts as one row for the bread that was there before the copy.
            EXPECT_EQ(u.rows(), 1 + c.hasLine);
        });
    }
    dct->actprecio = true;
    wide([](User& u) {
        u.press(key::F3);
        u.press(key::Enter);
        u.answer("Sí");
        u.answer("No");
        // The only copied line is removed and another customer is chosen, so the invoice must not
        // refer to the quote any more.
        u.click("Borrar");
        u.answer("Sí");
        u.click("Cambio cliente");
        u.doubleClick("Ana Pérez");
        u.click("Café");
        pay(u);
    });
    EXPECT_EQ(documents("FAC").at(0).numpre, "") << "nothing of the quote was sold";
}

// The customer that came with a copy leaves when its last line is removed, in whichever way that
// happens, and the fixed C9 is back. A customer chosen by hand stays, whether he was chosen before
// or after the copy. The totals tell them apart: 10.00 for the exempt C2 and 11.60 for the others.
TEST_P(Selling, TheCustomerOfACopyGoesWithItsLastLineButNotWhoWasChosen) {
    dct->actprecio = true;
    addCustomer("C2", "Embajada", "Exento");
    addCustomer("C3", "Berta", "", 1);
    addCustomer("C9", "?Contado", "", 1);
    dct->valcliente = "C9";
    Draft quote(SaleKind::quote, rules());
    welcome(quote, "C2");
    quote.put(typed(quote, coffee, 1));
    const Payment payment(quote);
    ASSERT_TRUE(saveSale(quote));
    const auto copy = [](User& u) {
        u.press(key::F3);
        u.press(key::Enter);
        u.answer("Sí");
        u.answer("No");
        EXPECT_EQ(u.value("Total:"), "10.00");
    };
    const auto remove = [](User& u, const std::string& way) {
        if (way == "Delete") {
            // The row is selected by its price first, since the Delete key acts on the selected
            // line.
            u.row("10.00");
            u.press(key::Delete);
        } else {
            if (way == "Más") u.click("Más");
            u.click("Borrar");
        }
        if (!u.message().empty()) u.answer("Sí");
        EXPECT_EQ(u.rows(), 0);
    };
    const auto sellTo = [](User& u, const char* customer) {
        // Earlier rounds have sold to the same customer, so the invoices are counted before and
        // after.
        const std::size_t before = documents("FAC", customer).size();
        u.click("Café");
        EXPECT_EQ(u.value("Total:"), "11.60");
        pay(u);
        ASSERT_EQ(documents("FAC", customer).size(), before + 1);
        EXPECT_EQ(documents("FAC", customer).back().numpre, "");
    };
    for (const TillKind& till : tillKinds()) {
        SCOPED_TRACE(till.name);
        at(till.variant, [&](User& u) {
            for (const char* way : {"Borrar", "Delete", "Más"}) {
                copy(u);
                remove(u, way);
                sellTo(u, "C9");
            }
        });
        // The same rule has to hold for a sale that is offered again after its program ended.
        // Setting the process to 0 makes this draft look abandoned while the object itself is
        // still alive.
        Draft died(SaleKind::invoice, rules());
        copyDocument(died, documents("PRE", "C2").at(0), Source::quote, false);
        VentasAbiertas vab;
        ASSERT_TRUE(qv::first(vab, {}));
        vab.proceso = 0;
        qv::update(vab);
        ui::play([&] { openTill(till, SaleKind::invoice); },
                 [&](User& u) {
                     u.answer("Continuar");
                     remove(u, "Borrar");
                     sellTo(u, "C9");
                     u.press(key::Alt + 'S');
                     u.answer("Sí");
                 });
        // Choosing a customer by hand can be tested only at the tills that allow the change.
        if (till.changes)
            at(till.variant, [&](User& u) {
                // The customer is chosen before the copy in the first round and after it in the
                // second.
                for (const bool before : {true, false}) {
                    if (!before) copy(u);
                    u.click("Cambio cliente");
                    u.doubleClick("Berta");
                    if (before) copy(u);
                    remove(u, "Borrar");
                    sellTo(u, "C3");
                }
            });
    }
}

// The copy can fail at any of its statements, and then no trace of the quote's exempt customer may
// remain: the next coffee must be 11.60 and belong to the customer from before. The second half
// reaches the same state without a fault, by deleting the quote between the choice and the copy.
TEST_P(Cashier, ACopyWithoutLinesLeavesItsCustomerToNobody) {
    dct->actprecio = true;
    addCustomer("C2", "Embajada", "Exento");
    addCustomer("C3", "Berta", "");
    Draft draft(SaleKind::quote, rules());
    welcome(draft, "C2");
    draft.put(typed(draft, coffee, 1));
    const Payment payment(draft);
    ASSERT_TRUE(saveSale(draft));
    const auto sellNext = [](User& u, const std::string& customer) {
        u.click("Café");
        EXPECT_EQ(u.value("Cliente:") + " " + u.value("Total:"), customer + " 11.60");
        u.click("Borrar");
        u.answer("Sí");
    };
    wide([&](User& u) {
        u.click("Cambio cliente"), u.doubleClick("Berta");
        // The fault moves one statement further in each round. When the copy needs fewer
        // statements than that, it succeeds, a line appears and the loop ends.
        for (int statement = 1; u.rows() == 0; ++statement) {
            SCOPED_TRACE(statement);
            u.press(key::F3), u.press(key::Enter), u.answer("Sí");
            if (!tests::failsAt(statement, [&] { u.answer("No"); })) continue;
            u.answer("Aceptar");
            tests::failsAt(1, [&] { u.click("Café"); });  // the database is still away
            u.answer("Aceptar");
            sellNext(u, "Berta");
        }
        // Berta was chosen by hand before the copies, so she stays after the copied line is
        // removed.
        u.click("Borrar"), u.answer("Sí");
        EXPECT_EQ(u.value("Cliente:"), "Berta");
    });
    wide([&](User& u) {
        u.press(key::F3), u.press(key::Enter);
        CpdocuML soldMeanwhile = documents("PRE", "C2").at(0);
        qv::remove(soldMeanwhile);
        u.answer("Sí"), u.answer("No");
        EXPECT_EQ(u.value("Cliente:"), "Ana Pérez");
        sellNext(u, "Ana Pérez");
    });
}

// The first sale at each till is made without touching the customer. In the next two another
// customer is chosen by mistake and then the fixed one again. No message may appear, the price
// must be that of a plain sale, and the stored buyer must be the same in all of them.
TEST_P(Selling, TheFixedCustomerIsChosenAgainAsTheNextSaleWouldTakeHim) {
    createTheOthers();
    dct->actprecio = true;
    addCustomer("C2", "Embajada", "Exento", 2);
    addCustomer("C9", "?Eventual", "", 1);
    dct->valcliente = "C9";
    changeCustomer([](ProCliML& pro) { pro.rif = "J-1", pro.direcc1 = "Calle 1"; });
    for (const TillKind& till : tillKinds()) {
        if (!till.changes) continue;
        SCOPED_TRACE(till.name);
        at(till.variant, [](User& u) {
            u.click("Café");
            pay(u);
            EXPECT_EQ(u.message(), "");
            for (const char* mistaken : {"Ana Pérez", "Embajada"}) {
                u.click("Café");
                u.click("Cambio cliente");
                u.doubleClick(mistaken);
                u.click("Cambio cliente");
                u.doubleClick("Eventual");
                EXPECT_EQ(u.message(), "");
                EXPECT_EQ(u.value("Total:"), "11.60");
                pay(u);
            }
        });
    }
    const auto buyer = [](const CpdocuML& cpd) {
        std::string all;
        for (const char* name : {"NOMBRE", "RIF", "NIT", "DIRECCION", "TELEFCLIEV", "TIPOCLI", "CODVEN"})
            all += cpd.field(name).read().asText() + "|";
        return all;
    };
    const std::vector<CpdocuML> sold = documents("FAC", "C9");
    // Each till that allows the change sells three times, so twelve invoices come from four tills.
    ASSERT_EQ(sold.size(), 12u);
    // Comparing each with the first untouched sale finds any field left over from the mistaken
    // customer.
    for (const CpdocuML& cpd : sold) EXPECT_EQ(buyer(cpd), buyer(sold[0]));
}

// Each source is copied once by its key and once by its tile within the same sale. Orders and
// delivery notes may come in only once, so one bread stays at 21.60. An invoice serves as a
// pattern and can be copied again, which gives 43.20.
TEST_P(Cashier, OrdersNotesAndInvoicesAreCopiedByKeyAndByFinger) {
    const struct {
        SaleKind kind;
        int key;
        const char* tile;
    } sources[] = {{SaleKind::order, key::F4, "Pedidos"},
                   {SaleKind::deliveryNote, key::Alt + 'N', "Nota entrega"},
                   {SaleKind::invoice, key::F11, "Facturas"}};
    for (const auto& source : sources) {
        const auto sellBread = [](User& u) {
            u.click("Pan");
            u.click("Total crédito");
            acceptFullTotals(u);
        };
        at(SaleVariant::pos, sellBread, source.kind);
        wide([&](User& u) {
            u.click("Herramientas");
            for (const bool byKey : {true, false}) {
                if (byKey)
                    u.press(source.key);
                else
                    u.click(source.tile);
                u.press(key::Enter);
                while (u.shows("Sí")) u.answer("Sí");
                if (!u.message().empty()) told(u, "El documento 000001 ya está copiado en esta venta.");
            }
            const bool onlyPattern = source.kind == SaleKind::invoice;
            EXPECT_EQ(u.value("Total:"), onlyPattern ? "43.20" : "21.60") << source.tile;
        });
    }
}

// Berta has an old invoice with a coffee at 6. Copied into a sale that becomes hers it keeps that
// price, 6.96 with tax. As soon as the sale belongs to the fixed customer, at once or after a
// change, the line takes today's price of 10 and a message counts the lines concerned.
TEST_P(Cashier, AnotherCustomersOldPriceIsSoldAtNoTill) {
    addCustomer("C2", "Berta", "", 3);
    Draft cheap(SaleKind::invoice, rules());
    welcome(cheap, "C2");
    Line line = typed(cheap, coffee, 1);
    line.det.precosuni = 6;
    // The amount of the line has to be worked out again after the price was changed by hand, and
    // the tax after that, since it rests on the amount.
    totalLine(line.det);
    taxLine(line.det);
    cheap.put(line);
    Payment payment(cheap, true);
    ASSERT_TRUE(saveSale(cheap));
    dct->cambiarprecio = false;
    for (const TillKind& till : tillKinds())
        for (const bool followsCustomer : {true, false}) {
            SCOPED_TRACE(till.name);
            dct->actprecio = followsCustomer;
            at(till.variant, [&](User& u) {
                u.press(key::F11);
                u.press(key::Enter);
                told(u, "Desea Ud. copiar la factura nro. 000100|de Berta", "Sí");
                if (followsCustomer) {
                    EXPECT_EQ(u.value("Total:"), "6.96") << "it is Berta's sale now";
                    u.press(key::Esc);
                    // The change is made from within the totals window, where the new prices have
                    // to reach the amount to be paid.
                    u.click("Cambio cliente");
                    u.type("C1\n");
                    u.click("Grabar");
                }
                EXPECT_TRUE(has(u.message(), "Renglones con el precio de hoy: 1"));
                EXPECT_EQ(has(u.message(), "|Si vuelve al cliente anterior, borre esos renglones"), followsCustomer);
                u.answer("Aceptar");
                if (followsCustomer) u.click("Salir");
                EXPECT_EQ(u.value("Total:"), "11.60");
                EXPECT_TRUE(has(u.row(), "10.00")) << u.row();
            });
        }
}

// The reduction for electronic payment brings the coffee from 11.60 to 10.80, that is from 16 to 8
// %. For the exempt customer there is no tax to reduce and the receipt does not mention it. Going
// from him back to C1 in the same window must bring the reduction back, on the receipt as well.
TEST_P(Cashier, TheLowerVatFollowsAChangeOfCustomerOntoTheReceipt) {
    connectFiscalPrinter();
    glo->impfiscal = 1;
    setCompany([](ParameML& par) {
        par.activarivareducido = true;
        par.montomaxdctoiva = 1000;
    });
    SecUsuML sec;
    sec.prime();
    sec.coduser = sec.descrip = "CAJA1";
    sec.zommrptdefault = 75;
    sec.dsctoiva = true;
    add(std::move(sec));
    addCustomer("C2", "Embajada", "Exento");
    const auto sellTo = [](User& u, std::initializer_list<const char*> customers, const char* total) {
        u.click("Café");
        u.press(key::Esc);
        told(u, "¿Paga factura con medios electrónicos?", "Sí");
        for (const std::string customer : customers) {
            u.click("Cambio cliente");
            u.type(customer + "\n");
            u.click("Grabar");
        }
        EXPECT_EQ(u.value(shortWindow), total);
        payCash(u);
    };
    wide([&](User& u) {
        sellTo(u, {"C2"}, "10.00");
        EXPECT_FALSE(has(qv::upper(paper()), "REBAJA"));
        sellTo(u, {"C2", "C1"}, "10.80");
        EXPECT_TRUE(has(qv::upper(paper()), "REBAJA"));
        u.click("Café");
        u.press(key::Esc);
        told(u, "¿Paga factura con medios electrónicos?", "Sí");
        tests::Interrupted away(*business, 1, tests::failStatement);
        // The fault is in place only for the one click. The customer window fails to open, and the
        // payment still has to store the 10.80 that was on screen.
        session.stores.business = &away;
        u.click("Cambio cliente");
        session.stores.business = business;
        told(u, "Falló.");
        payCash(u);
        EXPECT_EQ(documents("FAC").at(1).montotot.text(), "10.80") << "what was paid";
        u.click("Café");
        u.click("Total crédito");
        u.answer("Sí");
        u.click("Salir");
        // Leaving the totals without paying takes the reduction off again.
        EXPECT_EQ(u.value("Total:"), "11.60");
    });
}

// The sale is stored although the printer has no paper, and the receipt stays pending. The button
// for printing appears only while one is waiting, and goes away once the receipt is out.
TEST_P(Cashier, AReceiptWithoutPaperWaitsForEveryUser) {
    connectFiscalPrinter();
    glo->impfiscal = 1;
    compact([](User& u) {
        u.click("Café");
        u.click("Herramientas");
        EXPECT_FALSE(u.shows("Imprimir"));
        fault("sin papel");
        pay(u);
        while (!u.message().empty()) u.press(key::Esc);
        EXPECT_TRUE(u.shows("Por emitir:"));
        fault("");
        u.click("Imprimir");
        EXPECT_EQ(u.title(), "Recibos fiscales pendientes");
        u.press(key::Enter);
        EXPECT_FALSE(u.shows("Imprimir"));
    });
    EXPECT_TRUE(has(paper(), "11.60"));
}

// The code of the service is followed by the person who served, and the commission of 10 % on 30
// is 3. With that the limit of one item is reached, so both the tile and the line form must refuse
// a further one.
TEST_P(Cashier, AServiceAsksWhoServedAndTheLimitHoldsOnEveryWay) {
    InventML service = product("CORTE", 30, 0);
    service.tipinv = 1;
    service.usaservidor = true;
    service.porcomision = 10;
    add(std::move(service));
    Servidores svd;
    svd.prime();
    svd.codser = "B1";
    svd.nombre = "Berta";
    add(std::move(svd));
    dct->canmaxitem = 1;
    wide([](User& u) {
        u.type("CORTE\nB1\n\n");
        EXPECT_EQ(allLines().at(0).montocomision, 3);
        for (const char* way : {"Café", "Agregar"}) {
            u.click(way);
            EXPECT_TRUE(has(u.message(), "Cantidad máxima = 1"));
            u.answer("Aceptar");
        }
    });
}

// The second statement of the next scan fails with a full disk. The message has to name the bread
// as read but not added, the coffee has to stay, and a second scan has to bring the sale to 33.20.
TEST_P(Cashier, ALineThatCannotBeWrittenIsToldAndTheOthersStay) {
    wide([this](User& u) {
        scan(u, coffee);
        tests::Interrupted away(*business, 2, [] { throw qv::DbError(qv::Fail::full, "Disco lleno."); });
        // Both holders of the connection are changed for the scan and put back before the bread is
        // read again.
        session.stores.business = stores.business = &away;
        scan(u, bread);
        told(u, "«" + std::string(bread) +
                    "» se leyó y no se agregó.|Disco lleno.|Para agregarlo, acepte este mensaje y léalo otra vez.");
        session.stores.business = stores.business = business;
        EXPECT_EQ(u.rows(), 1);
        scan(u, bread);
        pay(u);
    });
    EXPECT_EQ(invoices().at(0).montotot.text(), "33.20");
}

}  // namespace shop::pos
