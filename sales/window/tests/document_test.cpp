/*
 * Drives the sale window with scripted keys and clicks and then reads the stored documents, lines
 * and stock back from the database. The helpers of the fixture prepare customers, users, debts,
 * earlier documents and documents left open by a dead program. A test sets the rights and defaults
 * in dct and glo, plays one or more windows and compares what they show and leave behind. Some
 * tests replace the store with one that fails at a chosen statement, and put the real one back
 * before the replacement goes out of scope.
 */
#include "data/company/first_rows.h"
#include "data/documents/line_store.h"
#include "data/tables/secusuml.h"
#include "data/tables/servidores.h"
#include "data/tables/vehodcd.h"
#include "data/tables/vehodch.h"
#include "data/tables/ventasabiertas.h"
#include "runtime/testing/fingers.h"
#include "sales/core/copy.h"
#include "sales/core/line_checks.h"
#include "sales/window/sale_procedures.h"
#include "tests/support/saved_once.h"
#include "tests/support/till.h"

using namespace ui;

namespace shop::sales::window {

namespace {

// P1 costs 100 with 50 in stock, and 16% tax is added to it, so one piece shows as 116.00 and two
// as 232.00 in the totals below.
class Documents : public Till {
  protected:
    Documents() { add(product("P1", 100, 50)); }

    // The change runs after the defaults and before the insert, so a test can override them, the
    // name included. Seller V1 belongs to the customer unless a test says otherwise, which is why
    // V1 appears in the header without being typed.
    static void customer(const std::string& code, const Hook<void(ProCliML&)>& change = {}) {
        ProCliML pro;
        pro.prime();
        pro.tipreg = 1, pro.codigo = code, pro.nombre = "Cliente " + code, pro.codven = "V1";
        if (change) change(pro);
        qv::insert(pro);
    }
    // The caller passes a pointer to the one right that is to be set, so the same helper serves
    // for different rights. The code is also the name, and SECRETO is what a script types as the
    // password.
    static void user(const char* code, bool SecUsuML::* right) {
        SecUsuML sec;
        sec.prime();
        sec.coduser = sec.descrip = code, sec.clave = "SECRETO", sec.zommrptdefault = 100, sec.*right = true;
        qv::insert(sec);
    }
    /** A saved document with lines of P1. */
    static void saved(SaleKind kind, const char* customer, int lines = 1, const Hook<void(Draft&)>& change = {}) {
        Draft draft(kind, rules());
        welcome(draft, customer);
        // The change comes after the customer and before the lines, so a warehouse set here
        // already holds when the lines are typed.
        if (change) change(draft);
        for (int i = 0; i < lines; ++i) draft.put(typed(draft, "P1", 1));
        const Payment payment(draft);
        ASSERT_TRUE(saveSale(draft));
    }
    static CpdocuML documentOf(const char* customer, const char* tiptran) {
        CpdocuML cpd;
        cpd.tipreg = 1, cpd.codigo = customer, cpd.tiptran = tiptran;
        return rowsOf(cpd, CpdocuML::keycpd03, 3).at(0);
    }
    // The due date is counted back from today: 4 gives an invoice that fell due four days ago. The
    // control is built from the customer's code, so a second debt for the same customer would
    // repeat it.
    static void owes(const char* customer, int daysOverdue) {
        CpdocuML cpd;
        cpd.prime();
        cpd.control = std::string("DEUDA") + customer, cpd.tipreg = 1, cpd.codigo = customer, cpd.tiptran = "FAC";
        cpd.fecvenc = qv::Date::today() - daysOverdue, cpd.montosal = 5;
        qv::insert(cpd);
    }
    /** As if the programs that write the open documents had died. */
    static void kill() {
        VentasAbiertas vab;
        // Each open document is marked, whoever wrote it, so drafts that the test itself still
        // holds count as abandoned too.
        for (bool more = qv::first(vab, {}); more; more = qv::next(vab, {})) vab.proceso = 0, qv::update(vab);
    }
    // Without these the header goes straight from the customer to the product, which is why other
    // tests can type C1 and P1 one after the other.
    static void everythingOpen() { dct->actvendedor = dct->actdeposito = dct->actprecio = true; }
    static void sell(Hook<void(User&)> script) {
        play([] { FacturacionconINFO_EIP(); }, std::move(script));
    }
    static void leave(User& u) {
        // While the form for a new line is open, Up leads back to the window, whose Salir is the
        // one wanted here.
        if (u.title() == "Agregando detalle") u.press(key::Up);
        u.click("Salir");
        u.answer("Sí");
    }
};
ON_BOTH_DATABASES(Documents);

}  // namespace

TEST_P(Documents, EachKeyOfTheHeaderLandsOnItsField) {
    everythingOpen();
    glo->idfiscal = "RUC";
    // The leading question mark marks an occasional customer: name, tax number, address and
    // telephones become fields to fill in, as the second half of the road shows.
    customer("C9", [](ProCliML& pro) { pro.nombre = "?Contado"; });
    // Each step types a text, presses a key and names the field that must then have the focus. An
    // empty name means that no field has it. The steps build on each other, so one cannot be moved
    // or left out alone.
    const struct {
        const char* typed;
        int key;
        const char* focus;
    } road[] = {{"", key::Enter, "Cliente:"},     {"..........", key::Enter, "Cliente:"},
                {" C1", key::Enter, "Vendedor:"}, {"", key::Down, "Precio:"},
                {"", key::Up, "Vendedor:"},       {"", key::Enter, "Almacén:"},
                {"", key::Esc, "Precio:"},        {"", key::Enter, "Almacén:"},
                {"", key::BackTab, "Precio:"},    {"", key::Up, "Vendedor:"},
                {"", key::Esc, "Cliente:"},       {"C9", key::Enter, "Nombre:"},
                {"Pedro", key::Down, "RUC:"},     {"", key::Up, "Nombre:"},
                {"", key::Enter, "RUC:"},         {"8-1", key::Enter, "Dirección:"},
                {"Calle 2", key::Enter, ""},      {"", key::Down, "Teléfonos:"},
                {"", key::Enter, "Vendedor:"},    {"", key::Tab, "Almacén:"},
                {"01", key::Enter, "Producto:"},  {"", key::Esc, ""},
                {"", key::Esc, "Cliente:"}};
    sell([&](User& u) {
        for (const auto& step : road) {
            u.type(step.typed);
            u.press(step.key);
            // The message is joined to the focus so that an unexpected box fails the step as well.
            // The pointer difference is the index of the step in the table.
            ASSERT_EQ(u.message() + u.focus(), step.focus) << "step " << &step - road;
            if (u.focus() == "Teléfonos:") u.shot("sale-occasional.png");
        }
        EXPECT_EQ(u.value("Cliente:") + u.value("Vendedor:"), "C9V1") << "the way back keeps what was chosen";
        u.press(key::Esc);
        told(u, "¿Desea salir totalmente del módulo de facturación?", "Sí");
    });
}

TEST_P(Documents, AHeaderFieldThatIsOnlyPassedKeepsWhatWasChosen) {
    everythingOpen();
    customer("C2");
    customer("C9", [](ProCliML& pro) { pro.nombre = "?Contado"; });
    Vendedores ven;
    ven.codven = "V2", ven.nombre = "Marta";
    add(std::move(ven));
    // A proposed customer makes the test sharper: passing the field must not bring C1 back once C2
    // was chosen.
    dct->valcliente = "C1";
    const auto header = [](User& u) {
        return u.value("Cliente:") + " " + u.value("Vendedor:") + " " + u.value("Precio:");
    };
    // Visits the header by mouse, then leaves a half-typed code with Up, then opens and abandons
    // the list with F2 and Esc. After each of these the chosen values must stand. It ends on the
    // seller, where the text typed after each call goes on.
    const auto passEach = [&](User& u) {
        const std::string chosen = header(u);
        for (const char* field : {"Cliente:", "Vendedor:", "Cliente:", "Almacén:", "Cliente:"}) {
            u.click(field);
            EXPECT_EQ(u.message() + header(u), chosen) << field;
        }
        u.type("X");
        u.press(key::Up);
        told(u, "¿Desea salir totalmente del módulo de facturación?", "No");
        u.press(key::Enter);
        EXPECT_EQ(u.focus() + header(u), "Vendedor:" + chosen);
        u.press(key::Up);
        u.press(key::F2), u.press(key::Esc);
        EXPECT_EQ(u.focus() + header(u), "Cliente:" + chosen);
        u.press(key::Enter);
    };
    sell([&](User& u) {
        u.type("C2\nV2");
        u.press(key::Down);
        u.click("Mayor");
        passEach(u);
        u.type("\n01\n");
        EXPECT_EQ(u.title(), "Agregando detalle");
        u.press(key::Up);
        passEach(u);
        u.type("\n\nP1\n\n");
        // The price chosen with Mayor is 90, and 16% on it gives 104.40; the usual price of 100
        // would have shown 116.00.
        EXPECT_EQ(u.value("Documento:"), "104.40") << "at the price that was chosen";
        pay(u);
        // The name is misspelt on purpose. The second pass types only the name again and crosses
        // the other fields with Enter, and the stored invoice must then hold both the new name and
        // the old address.
        u.type("C9\nPedo\nCalle 2\n\n\n");
        u.click("Cliente:");
        u.type("\nPedro\n\n\n\n");
        EXPECT_EQ(u.focus(), "Vendedor:") << "a name is corrected, and the rest stays";
        u.type("\n01\nP1\n\n\n");
        pay(u);
        leave(u);
    });
    CpdocuML cpd;
    cpd.tipreg = 1, cpd.codigo = "C2", cpd.tiptran = "FAC";
    EXPECT_EQ(rowsOf(cpd, CpdocuML::keycpd03, 3).at(0).codven, "V2");
    cpd.codigo = "C9";
    const CpdocuML typed = rowsOf(cpd, CpdocuML::keycpd03, 3).at(0);
    EXPECT_EQ(typed.nombre + " " + typed.direccion, "Pedro Calle 2");

    // With the customer fixed, the seller is the first open field, so the typing starts there and
    // a click on it must change nothing.
    dct->actcliente = false;
    sell([&](User& u) {
        u.type("V2");
        u.press(key::Down);
        u.click("Mayor");
        const std::string chosen = header(u);
        u.click("Vendedor:");
        EXPECT_EQ(header(u), chosen) << "the first field where the customer is fixed";
        leave(u);
    });
}

TEST_P(Documents, WhatTheHeaderLacksIsAskedForOrRefused) {
    everythingOpen();
    dct->indicarvendedor = true;
    // Two notices are prepared for C2, a birthday today and a message of his own. They come one
    // after the other once he is chosen, so the script has to answer both in this order.
    customer("C2", [](ProCliML& pro) { pro.fechanac = qv::Date::today(), pro.mensafacturar = "Solo efectivo"; });
    Almacen alm;
    alm.codigo = "09", alm.nombre = "Vitrina";
    add(std::move(alm));
    sell([](User& u) {
        u.click("Almacén:");
        told(u, "No ha indicado el código del cliente.");
        // The click on a price without a customer ends in the list of customers, where C1 is
        // taken.
        u.click("Mayor");
        u.row("C1");
        u.press(key::Enter);
        EXPECT_EQ(u.value("Cliente:") + " " + u.focus(), "C1 Vendedor:");
        u.click("Almacén:");
        told(u, "No ha indicado el código del vendedor.");
        u.press(key::Up);
        u.type("*\n");
        u.row("C2");
        u.press(key::Enter);
        told(u, "El cliente seleccionado está de cumpleaños..");
        told(u, "Alerta: Solo efectivo");
        EXPECT_EQ(u.focus() + u.value("Vendedor:"), "Vendedor:") << "his own is not proposed";
        u.press(key::Enter);
        EXPECT_EQ(u.title(), "Seleccione un vendedor");
        u.press(key::Esc);
        EXPECT_EQ(u.focus(), "Vendedor:");
        u.press(key::Enter);
        // The code finds no seller and the list stays open. V1 is typed straight after it, and is
        // looked up on its own instead of as the end of 7591V1.
        u.type("7591\n");  // a product, one field too early
        EXPECT_EQ(u.title(), "Seleccione un vendedor");
        u.type("V1\n");
        EXPECT_EQ(u.value("Vendedor:"), "V1") << "what led to no row is not continued";
        // Two kinds of wrong code: 09 exists as a warehouse but is refused because it carries no
        // stock, while 77 does not exist and leads to the list, where Principal is picked.
        u.type("09\n");
        told(u, "El almacén 09 no lleva existencias.|Use uno de los almacenes 01 a 05.");
        u.type("77\n");
        u.row("Principal");
        u.press(key::Enter);
        EXPECT_EQ(u.title(), "Agregando detalle");
        leave(u);
    });
}

TEST_P(Documents, AWarehouseMayLackItsZero) {
    everythingOpen();
    sell([](User& u) {
        // The single digit 1 is accepted as warehouse 01, and the field shows the completed code
        // afterwards.
        u.type("C1\nV1\n1\n");
        EXPECT_EQ(u.title(), "Agregando detalle");
        u.press(key::Up);
        EXPECT_EQ(u.value("Almacén:"), "01");
        leave(u);
    });
}

TEST_P(Documents, ANewCustomerIsTakenByEachOfItsRoads) {
    everythingOpen();
    createTheOthers();
    firstRows();
    dct->creacliente = dct->cargaclirap = true, glo->clirapcodzona = "01";
    // Fills in the form for a new customer and returns where the window stands afterwards. Ctrl+A
    // comes before each text because a field may already hold a proposal, which typing would
    // otherwise extend.
    const auto added = [](User& u, const char* code) {
        for (const auto& [field, text] : {std::pair("Código:", code),
                                          {"Nombre:", "Luisa"},
                                          {"Dirección:", "Calle 3"},
                                          {"Teléfonos:", "555"},
                                          {"Vendedor:", "V1"}})
            u.click(field), u.press(key::Ctrl + 'A'), u.type(text);
        u.click("Aceptar");
        EXPECT_EQ(u.message(), "");
        return u.focus() + " " + u.value("Cliente:") + " " + u.value("Vendedor:");
    };
    // An unknown code, the Insert key and the button all lead to the same form. After the first
    // and the last the window moves on to the seller, while after Insert it stays on the customer,
    // hence the different focus expected for N2.
    sell([&](User& u) {
        u.type("N1\n");
        u.click("Salir");
        EXPECT_EQ(u.focus() + u.value("Cliente:"), "Cliente:") << "given up";
        u.type("N1\n");
        EXPECT_EQ(added(u, "N1"), "Vendedor: N1 V1");
        u.press(key::Esc);
        u.press(key::Insert);
        EXPECT_EQ(added(u, "N2"), "Cliente: N2 V1");
        u.click("Nuevo cliente");
        EXPECT_EQ(added(u, "N3"), "Vendedor: N3 V1");
        leave(u);
    });
}

TEST_P(Documents, TheWindowClosesWhenItCannotSell) {
    // The script answers one box and does nothing to leave, so the play can end only if the window
    // closes by itself.
    const auto closes = [](const char* why, std::uint8_t tipsalida = 0) {
        play([=] { FacturacionconINFO_Form(1, tipsalida); }, [=](User& u) { told(u, why); });
    };
    dct->valvendedor = "NADIE";
    closes("El vendedor asignado por el módulo de configuración del usuario|No existe.");
    // A seller that exists has to come back first, or his error would hide the one of the full
    // counter.
    dct->valvendedor = "V1";
    setCompany([](ParameML& par) { par.nroinifac = 999999; });
    closes("Se ha excedido el contador de facturas");
    closes("Se ha excedido el contador de facturas", 1);
}

TEST_P(Documents, OverdueInvoicesNeedASupervisorOncePerDocument) {
    glo->advertirventafacvencidas = true;
    customer("C2", [](ProCliML& pro) { pro.diasbloqueo = 3; });
    customer("C3", [](ProCliML& pro) { pro.diasbloqueo = 3; });
    // Both customers have three days of grace. C2 is four days late and is stopped; C3 is exactly
    // three days late and still passes.
    owes("C2", 4), owes("C3", 3);
    user("JEFE", &SecUsuML::permitefacconvencidas);
    saved(SaleKind::quote, "C2");
    dct->facpre = false;
    const std::string owing = "El cliente seleccionado posee facturas vencidas,|No ";
    const std::string question =
        owing +
        "puede comprar hasta tanto salde su deuda pendiente.|¿Desea facturarle al cliente y omitir ésta advertencia?. ";
    sell([&](User& u) {
        u.type("C2\n");
        told(u, question, "No");
        EXPECT_EQ(u.focus() + u.value("Cliente:"), "Cliente:");
        u.press(key::F3);  // nor does his quote get him past
        u.press(key::Enter);
        u.answer("Sí"), u.answer("No");
        // The answer Sí alone is not enough: a supervisor must sign in next. Esc gives that up, so
        // neither the customer nor the lines of the quote may remain.
        told(u, question, "Sí");
        u.press(key::Esc);
        EXPECT_EQ(u.focus(), "Cliente:");
        EXPECT_EQ(u.rows(), 0);
        u.type("C2\n");
        told(u, question, "Sí");
        u.type("JEFE\nSECRETO\nP1\n\n");
        pay(u);
        // The supervisor lends the right for this document, and the cashier stays the user in
        // charge.
        EXPECT_EQ(glo->coduser, "CAJA1");
        u.type("C3\n");
        EXPECT_EQ(u.title(), "Agregando detalle") << "within his days of grace";
        u.press(key::Esc), u.press(key::Esc);
        // A user who holds the right himself gets a warning with nothing to decide, in place of
        // the question and the sign-in.
        glo->permitefacconvencidas = true;
        u.type("C2\n");
        told(u, owing + "debería vender hasta tanto el cliente salde su deuda pendiente.");
        leave(u);
    });
    // From 50 to 49: of all these attempts one sale was stored, and the quote saved at the start
    // took nothing from the stock.
    EXPECT_EQ(qv::Number(stored("P1").existencia), 49);
}

TEST_P(Documents, TheAutomaticServiceIsPricedByItsFormula) {
    InventML delivery = product("FLETE", 0, 0);
    delivery.tipinv = 1, delivery.usaservidor = true;
    add(std::move(delivery));
    Servidores svd;
    svd.codser = "S1", svd.nombre = "Marta", svd.montocomision = 5;
    add(std::move(svd));
    // The formula takes a tenth of the products: 10 pieces at 100 are 1,000, so the service costs
    // 100. With 16% tax on 1,100 the total is 1,276.00.
    setCompany([](ParameML& par) { par.codpro = "FLETE", par.codprofor = "MONTOPRODUCTOS*0.1", par.codproale = true; });
    // Room for P1 and two services; the third attempt at the service must meet the limit.
    dct->canmaxitem = 3;
    sell([](User& u) {
        u.type("C1\nP1\n10\n");
        u.press(key::Esc);
        told(u, "Advertencia: no ha agregado el servicio automático.");
        u.click("Salir");
        u.click("Servicio Aut.");
        u.type("S1\n\n");
        EXPECT_EQ(u.value("Monto servicio:") + " " + u.value("Total:"), "100.00 1,276.00");
        u.click("Servicio Aut.");
        u.press(key::Esc);
        told(u, "No indicó el servidor");
        u.click("Servicio Aut.");
        told(u, "No puede exceder la cantidad máxima de items, configurada para el usuario.|Cantidad máxima = 3");
        u.press(key::Esc);
        told(u, "Advertencia: se agregó el servicio automático más de una vez.");
        payCash(u);
        leave(u);
    });
    const std::vector<Line> lines = lineStore::read(invoices().at(0).control.str());
    ASSERT_EQ(lines.size(), 3u);
    // The expected text ends in a blank because the second service was added without naming who
    // performs it, so its code is empty.
    EXPECT_EQ(lines[1].det.codser + " " + lines[1].det.montocomision.text() + " " + lines[2].det.codser, "S1 5.00 ");
}

TEST_P(Documents, AClaimBringsItsRepairOrderAndWhatItLacksIsCompleted) {
    InventML radio = product("RADIO", 80, 5);
    radio.usaserial = true;
    add(std::move(radio));
    add(product("ZETA", 30, 5));
    VehODCH order;
    order.control = "O1", order.nrosiniestro = "S-77", order.nroodc = "1", order.placa = "AB1234";
    add(std::move(order));
    // Each part covers one case: P1 is complete, NADA is not in the inventory, RADIO lacks its
    // serial number and ZETA has no price. That leaves three lines out of four parts.
    for (const auto& [code, cost] : {std::pair("P1", 90), {"NADA", 1}, {"RADIO", 70}, {"ZETA", 0}}) {
        VehODCD part;
        part.control = "O1", part.codpro = code, part.cantidad = 1, part.costouni = cost;
        add(std::move(part));
    }
    dct->facput = false, dct->allpvp = dct->ventamenospvp = true;
    sell([](User& u) {
        u.type("C1\n");
        EXPECT_EQ(u.focus(), "Nro. Siniestro:");
        u.press(key::F2);
        u.press(key::Enter);
        u.press(key::Enter);
        told(u, "El producto NADA de la orden no existe en el inventario.");
        EXPECT_EQ(u.rows(), 3);
        u.shot("sale-claim.png");
        u.press(key::Esc);
        told(u, serialsMissing);
        u.type("RADIO\n\nR-1\n\n");  // found by its code, changed: quantity, serial, price
        u.press(key::Esc);
        told(u, "Existen productos a los cuales no se les ha asignado precio.");
        // End goes to the last line, ZETA. Its empty price is refused when it is passed with
        // Enter, and the 40 typed then completes it.
        u.press(key::End);
        u.type("\n\n");
        told(u, "Advertencia : Este producto no posee precio.");
        u.type("40\n");
        // The lines carry the costs of the order and not the prices of the inventory: 90 and 70,
        // plus the 40 typed, are 200, with tax 232.00.
        EXPECT_EQ(u.value("Total:"), "232.00");
        pay(u);
        EXPECT_NE(u.message().find("R-1"), std::string::npos) << "it was not in stock";
        u.answer("Aceptar");
        leave(u);
    });
    EXPECT_EQ(invoices().at(0).nrosiniestro, "S-77");
}

TEST_P(Documents, TheLowerVatOfElectronicPaymentHoldsOnlyForTheSavedSale) {
    add(product("P2", 50, 50, 8));
    // The right goes to CAJA1, the user who works the till in these tests.
    user("CAJA1", &SecUsuML::dsctoiva);
    setCompany([](ParameML& par) { par.activarivareducido = true, par.montomaxdctoiva = 1000; });
    sell([](User& u) {
        u.type("C1\nP1\n\nP2\n\n");
        u.press(key::Esc);
        // The reduced rate is applied on the way to the totals, and leaving them without saving
        // must undo it. That is why the question has to be answered again on the second attempt.
        told(u, "¿Paga factura con medios electrónicos?", "Sí");
        u.click("Salir");
        EXPECT_EQ(u.value("IVA(16%):") + " " + u.value("IVA(8%):"), "16.00 4.00") << "each line has its rate back";
        u.press(key::Esc);
        u.answer("Sí");
        payCash(u);
        leave(u);
    });
    // At the normal rates 150 in goods would carry 20 in tax and come to 170. The 162.00 stored
    // shows 12 in tax, so the reduction did reach the saved invoice.
    EXPECT_EQ(invoices().at(0).montotot.text(), "162.00");
}

TEST_P(Documents, CopyingKeepsToRightsLimitAndTheSourcesCustomer) {
    customer("C2");
    saved(SaleKind::quote, "C2", 3);
    // These flags forbid when they are true: F3 does nothing below until facpre is set to false,
    // and facdel must be false for Delete to work.
    dct->valcliente = "C1", dct->canmaxitem = 2, dct->facdel = false;
    const std::string limit =
        "No puede exceder la cantidad máxima de items, configurada para el usuario.|Cantidad máxima = 2";
    sell([&](User& u) {
        EXPECT_EQ(u.value("Cliente:"), "C1") << "proposed";
        for (const int key : {key::F3, key::F9}) u.press(key);
        EXPECT_EQ(u.title(), "Facturación") << "both are forbidden";
        dct->facpre = false;
        u.press(key::F3);
        u.press(key::Enter);
        u.answer("Sí");
        told(u, "Desea Ud. actualizar automáticamente los precios de la cotización nro. 000001", "No");
        // The quote has three lines and the limit is two. The copy is reported as too long, and
        // Esc cannot reach the totals until one line is deleted.
        told(u, limit);
        EXPECT_EQ(u.value("Cliente:"), "C2");
        u.press(key::Esc);
        told(u, limit);
        u.press(key::Delete);
        u.answer("Sí");
        u.press(key::Esc);
        EXPECT_EQ(u.title(), "Totalizar facturación");
        u.click("Salir");
        leave(u);
    });
}

TEST_P(Documents, ACopyThatIsTakenBackLeavesNothingToTheNextSale) {
    customer("C2");
    Almacen alm;
    alm.codigo = "02", alm.nombre = "Sucursal";
    add(std::move(alm));
    // The quote comes from warehouse 02, so anything it leaves behind can be recognised in the
    // later invoices, which must be made from 01.
    saved(SaleKind::quote, "C2", 1, [](Draft& quote) { quote.cpd.codalent = "02"; });
    dct->facpre = dct->facdel = false;
    sell([](User& u) {
        // After the copied line is deleted, the first round gives the sale to C1, and the second
        // stays with C2, the customer of the quote, and adds a line by hand.
        for (const bool toAnother : {true, false}) {
            u.press(key::F3);
            u.press(key::Enter);
            u.answer("Sí");
            u.answer("No");
            u.press(key::Delete);
            u.answer("Sí");
            if (toAnother) {
                u.press(key::Esc);
                EXPECT_EQ(u.focus() + u.value("Cliente:"), "Cliente:");
                u.type("C1\n");
            } else {
                u.click("Agregar");
            }
            u.type("P1\n\n");
            pay(u);
        }
        leave(u);
    });
    for (const char* buyer : {"C1", "C2"}) {
        const CpdocuML invoice = documentOf(buyer, "FAC");
        // The text ends in the blank because the number of the quote must be empty: neither
        // invoice may still refer to it.
        EXPECT_EQ(invoice.codalent + " " + invoice.numpre, "01 ") << buyer;
    }
}

TEST_P(Documents, OnlyWhoCameWithACopyThatWasTakenBackGivesWayToTheNextCustomer) {
    // C2 pays no tax, so the total tells whose tax rules are in force: 100.00 for him and 116.00
    // for the others.
    customer("C2", [](ProCliML& pro) { pro.tipocli = "Exento"; });
    customer("C3");
    saved(SaleKind::quote, "C2"), saved(SaleKind::quote, "C3"), saved(SaleKind::invoice, "C3");
    dct->facpre = dct->facdel = dct->facfac = false;
    // A case says who was chosen by hand before the first copy, whether that copy comes from a
    // dead program, which key makes the second copy, and whose document must result. A quote
    // brings its customer along, unless he was chosen by hand. Copying an invoice with F11 leaves
    // the customer of the first copy in place.
    const struct {
        const char* chosen;
        bool dies;
        int next;
        const char *buyer, *total;
    } cases[] = {{"", false, key::F3, "C3", "116.00"},
                 {"", true, key::F3, "C3", "116.00"},
                 {"", false, key::F11, "C2", "100.00"},
                 {"C1\n", false, key::F3, "C1", "116.00"}};
    for (const auto& c : cases) {
        Draft died(SaleKind::invoice, rules());
        // In this case the first copy is made outside the window and abandoned, so that the window
        // offers to continue it. Who came with the copy must be remembered across that
        // interruption as well.
        if (c.dies) copyDocument(died, documentOf("C2", "PRE"), Source::quote, false), kill();
        sell([&](User& u) {
            if (c.dies) {
                u.answer("Continuar");
            } else {
                u.type(c.chosen);
                if (*c.chosen) u.press(key::Up);
                u.press(key::F3), u.type("1\n");
                u.answer("Sí"), u.answer("No");
            }
            u.press(key::Delete), u.answer("Sí");
            u.press(c.next), u.type(c.next == key::F3 ? "2\n" : "\n");
            u.answer("Sí");
            if (c.next == key::F3) u.answer("No");
            EXPECT_EQ(u.value("Cliente:") + " " + u.value("Total:"), c.buyer + std::string(" ") + c.total);
            leave(u);
        });
    }
}

TEST_P(Documents, GoodsComeBackFromTheirBuyerAndNotFromWhoCameBefore) {
    customer("C2");
    saved(SaleKind::deliveryNote, "C2"), saved(SaleKind::invoice, "C1");
    dct->facne = dct->facfac = dct->facdel = false;
    // In this window F11 replaces the customer with the buyer on the invoice, while in a sale the
    // same key keeps the one who is there.
    play([] { FacturacionconINFO_Form(3, 0); },
         [](User& u) {
             u.press(key::F6), u.press(key::Enter);
             u.answer("Sí"), u.answer("No");
             EXPECT_EQ(u.value("Cliente:"), "C2");
             u.press(key::Delete), u.answer("Sí");
             u.press(key::F11), u.press(key::Enter), u.answer("Sí");
             EXPECT_EQ(u.value("Cliente:"), "C1");
             leave(u);
         });
}

TEST_P(Documents, AQuoteThatAnotherTillHasJustSoldIsNoSource) {
    saved(SaleKind::quote, "C1");
    dct->facpre = false;
    sell([](User& u) {
        u.press(key::F3), u.press(key::Enter);
        // The quote disappears while the question about copying it is still open, so the window
        // holds a choice whose row is gone when the answers arrive.
        CpdocuML quote = documentOf("C1", "PRE");
        qv::remove(quote);
        u.answer("Sí"), u.answer("No");
        u.click("Agregar");
        u.type("P1\n\n");
        pay(u);
        leave(u);
    });
    EXPECT_EQ(invoices().at(0).numpre, "");
}

TEST_P(Documents, ACopyThatFailedLeavesNothingToTheNextCustomer) {
    customer("C2");
    saved(SaleKind::quote, "C2", 1, [](Draft& quote) { quote.obs.obs1 = "Entregar en la embajada"; });
    dct->facpre = false;
    sell([&](User& u) {
        // Fails the first database statement of the copy, then the second and so on, until a copy
        // comes through and its line is on the list. The break is therefore the one way out of the
        // loop.
        for (int statement = 1;; ++statement) {
            u.press(key::F3), u.press(key::Enter), u.answer("Sí");
            tests::Interrupted fails(*business, statement, tests::failStatement);
            // The failing store is in place only while the last answer is handled, which confines
            // the failure to the copy. It must be taken out before the end of the round, because
            // session would otherwise point to an object that is gone.
            session.stores.business = &fails;
            u.answer("No");
            session.stores.business = business;
            if (!u.message().empty()) u.answer("Aceptar");
            if (u.rows()) break;
            // Each failed copy is followed by a real sale to C1, which would store the notes of
            // the quote if the copy had left them in the document.
            u.type("C1\nP1\n\n"), u.press(key::Up);
            pay(u);
        }
        leave(u);
    });
    // One invoice is stored per failed copy, so this proves that more than five different
    // statements were made to fail.
    EXPECT_GT(invoices().size(), 5u);
    EXPECT_EQ(rowsOf(Observaciones(), Observaciones::keyobs01, 0).size(), 1u) << "only the quote has notes";
}

TEST_P(Documents, OnlyADocumentThatWasTypedIsCopied) {
    for (int i = 0; i < 2; ++i) saved(SaleKind::quote, "C1");
    dct->facpre = false;
    sell([](User& u) {
        const auto choose = [&](const std::string& typed) {
            u.press(key::F3);
            u.type(typed + "\n");
        };
        const std::string first = "Desea Ud. copiar la cotización nro. 000001";
        // No quote has the number 57. The list stays open, and the marked row is not taken in its
        // place.
        choose("57");
        EXPECT_EQ(u.title(), "Cotizaciones por facturar");
        u.press(key::Home);
        u.press(key::Enter);
        told(u, first, "No");
        choose("2");
        told(u, "Desea Ud. copiar la cotización nro. 000002", "No");
        choose("");
        told(u, first, "No");
        leave(u);
    });
}

TEST_P(Documents, LinesAreFoundAndTheLastOneStaysInSight) {
    for (int i = 10; i < 40; ++i) add(product("A" + std::to_string(i), i, 9));
    dct->facinfo = false, dct->verpreciosconiva = true;
    sell([](User& u) {
        u.type("C1\n");
        for (int i = 10; i < 40; ++i) u.type("A" + std::to_string(i) + "\n\n");
        // The prices run from 10 to 39 and add up to 735, which with 16% tax is 852.60.
        EXPECT_EQ(u.value("Documento:"), "852.60");
        u.other("Facturación");
        EXPECT_LT(u.lines().size(), 10u) << "the list ends above the form";
        EXPECT_EQ(u.lines().back().substr(0, 4), "A39\t");
        doubleTap(u, "Ver", 60);  // a click beside the empty form leaves it, and counts once
        u.other("");
        u.click("Clientes");
        u.press(key::Esc);
        u.press(key::Alt + 'U');
        // The search ignores capitals and finds the line by its description, not by its code.
        u.type("producto a17\n");
        EXPECT_EQ(u.row().substr(0, 4), "A17\t");
        u.press(key::F10);
        EXPECT_EQ(u.value("Detal:"), "17.00");
        u.press(key::Down);
        EXPECT_EQ(u.value("Detal:"), "18.00");
        u.press(key::F10);
        u.rightClick("A18");
        u.click("Ver Ampliada");
        EXPECT_EQ(u.value("1:"), "");
        // The quotation marks and the bar have to come back from the database exactly as typed.
        // The lines start with A10 at index 0, so A18 is read at index 8.
        u.type("Con \"grabado\" | azul");
        u.click("Aceptar");
        u.screen(800, 600);
        u.click("Agregar");
        u.other("Facturación");
        doubleTap(u, "Totalizar", 60);  // stands elsewhere while the form is open
        u.other("Totalizar facturación");
        u.screen(1366, 768);
        payCash(u);
        leave(u);
    });
    EXPECT_EQ(lineStore::read(invoices().at(0).control.str()).at(8).amp.desapliada, "Con \"grabado\" | azul");
}

TEST_P(Documents, ScansThatFollowEachOtherAreALineEach) {
    std::string scans;
    for (int i = 0; i < 30; ++i) {
        const std::string code = "0" + std::to_string(759100000000 + i);
        // The eleventh code has no stock, so the burst is interrupted in the middle with nineteen
        // codes still to come.
        add(product(code, 10, i == 10 ? 0 : 5));
        scans += code + "\n";
    }
    dct->actdesctopar = dct->allpvp = dct->ventamenospvp = true, dct->facput = false;
    sell([&](User& u) {
        u.type("C1\n");
        u.burst(scans, 2);
        told(u, "No se permite salida a los productos sin disponibilidad.");
        EXPECT_EQ(u.value("Producto:"), "0759100000010") << "the others wait";
        u.press(key::Esc);
        // After Esc the waiting codes are worked off. The last one is still in the form, so the
        // document counts 28 lines: 280 plus tax is 324.80.
        EXPECT_EQ(u.value("Producto:") + " " + u.value("Documento:"), "0759100000029 324.80");
        u.type("3\n\n\n");
        u.press(key::Up);
        EXPECT_EQ(u.rows(), 29);
        // The last line was given a quantity of 3: with the other 28 that makes 31 pieces at 11.60
        // each.
        EXPECT_EQ(u.value("Total:"), "359.60");
        u.burst("0759100000001\n\n\n\n", 2);  // on the list
        u.press(key::Up);
        u.type("\n0759100000002\n");
        told(u, "Termine de modificar este renglón antes de leer otro producto.");
        u.type("\n\n\n");
        // That is 32 pieces, one more than before although two more codes were read: the one
        // scanned into the unfinished change was turned away.
        EXPECT_EQ(u.value("Total:"), "371.20");
        leave(u);
    });
}

TEST_P(Documents, AnUnfinishedDocumentWaitsUntilItIsTakenUpOrDiscarded) {
    Draft lost(SaleKind::invoice, rules());
    welcome(lost);
    // Both lines go in with a single call and are not saved as a sale, so the document stays open
    // with the two lines that the question mentions.
    lost.put({typed(lost, "P1", 1), typed(lost, "P1", 1)});
    const auto offered = [](const char* answer, const char* total) {
        kill();
        sell([=](User& u) {
            told(u, "Quedó sin terminar un documento de Ana Pérez, con 2 renglones.|¿Desea continuar con él?", answer);
            EXPECT_EQ(u.value("Total:"), total);
            if (u.rows()) pay(u);
            leave(u);
        });
    };
    // The order matters: putting the document off must leave it available for the next window,
    // which continues it and sells it.
    offered("Más tarde", "0.00");
    // The note is copied while the document is still open. Inserting it again after the sale
    // recreates a note that outlived its saved document, and the window must then report the sale
    // as stored rather than offer it again.
    VentasAbiertas note;
    ASSERT_TRUE(qv::first(note, {}));
    offered("Continuar", "232.00");

    qv::insert(note);  // it died between the commit and forgetting
    sell([](User& u) {
        told(u, "El documento 000100 de Ana Pérez, por 232.00, quedó guardado.|No lo registre otra vez.");
        leave(u);
    });
    EXPECT_EQ(lineStore::read(note.control.str()).size(), 2u);

    Draft other(SaleKind::invoice, rules());
    welcome(other);
    other.put({typed(other, "P1", 1), typed(other, "P1", 2)});
    offered("Descartar", "0.00");
    // Discarding removes the stored lines too, not just the offer.
    EXPECT_TRUE(lineStore::read(other.control()).empty());
}

TEST_P(Documents, AnUnfinishedDocumentThatCannotBeReadIsOfferedAgain) {
    Draft lost(SaleKind::invoice, rules());
    welcome(lost);
    lost.put({typed(lost, "P1", 1), typed(lost, "P1", 1)});
    // Each round lets a later statement of the resumption fail. The loop ends when the number
    // exceeds the statements that were needed, so that nothing failed.
    for (int statement = 1, failed = true; failed; ++statement) {
        kill();
        Draft next(SaleKind::invoice, rules());
        tests::Interrupted line(*business, statement, tests::failStatement);
        session.stores.business = stores.business = &line;
        try {
            next.resume(lost.control());
        } catch (const qv::DbError&) {}
        session.stores.business = stores.business = business;
        failed = line.happened();
        // After a failure the till begins a new document, which must not cost the old one its two
        // lines.
        if (failed) next.begin();
        EXPECT_EQ(lineStore::read(lost.control()).size(), 2u) << "statement " << statement;
    }
    kill();
    sell([&](User& u) {
        tests::Interrupted line(*business, 1, tests::failStatement);
        // Both session and the fixture hold a pointer to the store, so they are exchanged together
        // and put back together.
        session.stores.business = stores.business = &line;
        told(u, "Quedó sin terminar un documento de Ana Pérez, con 2 renglones.|¿Desea continuar con él?", "Continuar");
        told(u, "Falló.");  // and the window closes
        session.stores.business = stores.business = business;
    });
}

TEST_P(Documents, AFixedCustomerIsSetUpOncePerDocument) {
    dct->actcliente = false, dct->valcliente = "C1", dct->actvendedor = dct->facxregimen = true;
    setCompany([](ParameML& par) { par.nomregimen1 = "General"; });
    sell([](User& u) {
        // The second round only checks that the question about the regime returns for the new
        // document, then stops. One invoice is therefore stored.
        for (int sale = 0; sale < 2; ++sale) {
            EXPECT_EQ(u.title(), "Régimen");
            u.click("Aceptar");
            EXPECT_EQ(u.title() + " " + u.focus(), "Facturación  ·  General Vendedor:");
            if (sale) break;
            u.type("\nP1\n\n");
            pay(u);
        }
        u.press(key::Esc);  // from the first open field it leaves, and asks for no regime
    });
    EXPECT_EQ(invoices().at(0).tiporegimen, 1);
}

TEST_P(Documents, ASaleThatCannotBeginIsNotBegunByHalves) {
    dct->actcliente = false, dct->valcliente = "C1", dct->actvendedor = dct->muestraresumen = true;
    for (const char* again : {"Sí", "No"}) {
        sell([&](User& u) {
            u.type("\nP1\n\n");
            pay(u);
            ASSERT_EQ(u.title(), "Resumen");
            // The store fails only once the summary is open, when the invoice has already been
            // saved. What fails is the start of the next document, so the message has to say both
            // things.
            tests::Interrupted line(*business, 1, tests::failStatement);
            session.stores.business = stores.business = &line;
            u.press(key::Enter);
            EXPECT_TRUE(has(u.message(), "está guardado.|Falló."));
            u.answer("Aceptar");
            told(u, "¿Desea comenzar un documento nuevo?", again);
            session.stores.business = stores.business = business;
            // After No the window closes by itself and nothing is left to press.
            if (*again == 'N') return;
            EXPECT_EQ(u.focus() + u.value("Almacén:"), "Vendedor:01");
            u.press(key::Esc);
        });
    }
    // One invoice for each answer: the failed start neither loses the sale nor stores it twice.
    EXPECT_EQ(invoices().size(), 2u);
}

TEST_P(Documents, AStoredInvoiceNeverSoundsLostWhereTheNextLineOpensByItself) {
    dct->actcliente = false, dct->valcliente = "C1";
    sell([](User& u) {
        // With the customer fixed, the form for a line opens at once and the typing starts with
        // the product. A question left from the attempt before has to be answered first, or it
        // would swallow the keys.
        const auto write = [&] {
            if (!u.message().empty()) told(u, "¿Desea comenzar un documento nuevo?", "Sí");
            u.type("P1\n1\n");
            u.press(key::Esc);
        };
        tests::expectSavedOnce(u, write, [&] { u.click("Grabar"); }, [] { return invoices().size(); });
        leave(u);
    });
}

/** Not a single click: questions are answered with their letters. */
TEST_P(Documents, ADayAtTheTillNeedsNoMouse) {
    dct->actespera = dct->girfac = dct->actcredito = true, dct->facpre = dct->facesp = dct->facfac = false;
    // Presses Enter until the wanted field is reached, at most 20 times, so that a field that is
    // never reached fails the test instead of hanging it.
    const auto enterUntil = [](User& u, const std::string& focus) {
        for (int field = 0; field < 20 && u.focus() != focus; ++field) u.press(key::Enter);
        ASSERT_EQ(u.focus(), focus) << u.title() << u.message();
    };
    const auto otherKind = [&](std::uint8_t movimiento, Hook<void(User&)> lines) {
        play([=] { FacturacionconINFO_Form(movimiento, 0); },
             [&](User& u) {
                 lines(u);
                 u.press(key::Esc);
                 enterUntil(u, "Cliente:");
                 u.press(key::Esc), u.type("s");
             });
    };
    otherKind(2, [](User& u) { u.type("C1\nP1\n3\n"); });
    sell([&](User& u) {
        u.type("C1\nP1\n2\n");
        u.press(key::Up), u.press(key::Alt + 'G'), u.type("s");  // put aside
        EXPECT_EQ(u.focus(), "Cliente:");
        u.press(key::F3), u.type("\nsn");  // the quote, at its prices
        // Three pieces at 116.00 from the quote; the sale put aside before has two and must not be
        // mixed in.
        EXPECT_EQ(u.value("Total:"), "348.00");
        u.press(key::Shift + key::Esc);
        // The 48 in cash leave 300 of the 348 for the three bills, the amount checked on the
        // stored invoice.
        u.type("\n48\n0\n0\n0\n0\n \n\n3\n\n\n30\n\nV1\n");  // 48 in cash, three bills
        // The remaining fields are passed with Enter, and Alt+A is pressed when nothing has the
        // focus, until the first question shows that the sale went through.
        for (int field = 0; field < 20 && u.message().empty(); ++field)
            u.press(u.focus().empty() ? key::Alt + 'A' : key::Enter);
        for (int box = 0; box < 3 && !u.message().empty(); ++box) u.type("n");  // the quote stays, nothing is printed
        EXPECT_EQ(u.focus(), "Cliente:");
        u.press(key::F5), u.type("\ns");  // the one that waits
        EXPECT_EQ(u.value("Total:"), "232.00");
        pay(u);
        u.press(key::Esc), u.type("s");
    });
    otherKind(3, [](User& u) { u.type("C1\nP1\n1\n"); });
    ASSERT_EQ(invoices().size(), 2u);
    EXPECT_EQ(invoices()[0].montogiros.text(), "300.00");
    // The stock goes from 50 down by the 3 of the quote once it is invoiced and the 2 that waited,
    // and up by the 1 returned: 46. The quote alone took nothing.
    EXPECT_EQ(qv::Number(stored("P1").existencia), 46);
}

}  // namespace shop::sales::window
