/*
 * Drives the document lists, deletion, the detail view and the observations through a scripted
 * user, on rows written straight into the tables. play() takes the call that opens a window and
 * the script that works it. Checks inside a script look at the screen; those after it look at what
 * the call left in the caller's record or in the tables. Session settings such as dct and glo have
 * to be set before the window opens.
 */
#include "data/documents/documents.h"

#include <future>
#include <thread>

#include "data/company/session.h"
#include "data/documents/observations.h"
#include "data/documents/views.h"
#include "data/tables/ampliada.h"
#include "data/tables/cpdocuaux.h"
#include "data/tables/cpdocuml.h"
#include "data/tables/detmovml.h"
#include "data/tables/detseriales.h"
#include "data/tables/inventml.h"
#include "data/tables/observaciones.h"
#include "data/tables/parameml.h"
#include "data/tables/secusuml.h"
#include "runtime/store/view.h"
#include "runtime/testing/scripted_user.h"
#include "tests/support/interrupted.h"

using namespace ui;

namespace shop {

namespace {

class DocumentsOn : public tests::OnBoth {
  protected:
    DocumentsOn() {
        create(
            {"CpdocuML", "DetMovML", "DetSeriales", "Ampliada", "CpdocuAux", "Observaciones", "InventML", "SecUsuML"});
        dct->nomregimen1 = "Simplificado";
    }

    // The key joins kind, number and side: "FAC" and "000001" on side 1 give FAC0000011, so a
    // number can exist on both sides. Fields changed on the returned record need a qv::update() to
    // reach the table.
    static CpdocuML document(const char* kind, const char* number, bool returned = false, int side = 1) {
        CpdocuML cpd;
        cpd.control = std::string(kind) + number + std::to_string(side);
        cpd.tipreg = static_cast<std::uint8_t>(side);
        cpd.tiptran = kind, cpd.numref = number, cpd.codigo = "C1", cpd.nombre = "Ana Pérez", cpd.montotot = 58;
        cpd.devuelta = returned;
        qv::insert(cpd);
        return cpd;
    }
    // The counter runs on across the tests and gives each line its own fechora, which tells two
    // lines of one product in the same order apart.
    static DetMovML line(const CpdocuML& cpd, const char* product, int quantity, bool part = false) {
        static int stamp = 0;
        DetMovML det;
        det.control = cpd.control, det.fechora = std::to_string(++stamp), det.codpro = product;
        det.descrip1 = "Producto", det.cantidad = quantity, det.componente = part;
        qv::insert(det);
        return det;
    }
    static void product(const char* code, int reserved, bool kit = false) {
        InventML inv;
        inv.prime();
        inv.codpro = code, inv.codigo = "01", inv.canreservada = reserved, inv.procompuesto = kit;
        qv::insert(inv);
    }
    // Reads the row afresh, so it shows what a deletion stored. A missing product fails the test
    // instead of passing for zero.
    static qv::Number reserved(const char* code) {
        InventML inv;
        inv.codpro = code;
        EXPECT_TRUE(qv::get(inv));
        return inv.canreservada;
    }
};
ON_BOTH_DATABASES(DocumentsOn);

}  // namespace

// Each kind gets five numbers: 1, 2 and 4 with lines, 3 returned, 5 on side 0. Number 5 is in no
// list. Number 3 is listed among quotes, held invoices and orders, which makes 4 rows, but not
// among invoices and delivery notes, which makes 3.
TEST_P(DocumentsOn, ArePickedWithTheirLinesInView) {
    for (const char* kind : {"PRE", "FACxESP", "PEDxCLI", "FAC", "N/E"}) {
        for (const char* number : {"000001", "000002", "000004"}) line(document(kind, number), number, 3);
        document(kind, "000003", true);
        document(kind, "000005", false, 0);
    }
    const struct {
        bool (*open)(CpdocuML&);
        const char* kind;
        int rows;
    } members[] = {
        {SeleccPresupuesto, "PRE", 4},
        {[](CpdocuML& cpd) { return SeleccFacturaEspera(cpd); }, "FACxESP", 4},
        {SeleccPedidosCli, "PEDxCLI", 4},
        {[](CpdocuML& cpd) { return SeleccFactura(cpd); }, "FAC", 3},
        {[](CpdocuML& cpd) { return SeleccNotaEntrega(cpd); }, "N/E", 3},
    };
    for (const auto& member : members) {
        SCOPED_TRACE(member.kind);
        CpdocuML cpd;
        cpd.control = "BEFORE";
        // Leaving without a choice must answer false and keep the caller's record, which the
        // marker in control proves.
        play([&] { EXPECT_FALSE(member.open(cpd)); }, [](User& u) { u.click("Salir"); });
        EXPECT_EQ(cpd.control, "BEFORE");
        play([&] { EXPECT_TRUE(member.open(cpd)); },
             [&](User& u) {
                 EXPECT_EQ(u.rows(), member.rows);
                 EXPECT_EQ(u.lines(2).front().substr(0, 6), "000001");
                 u.click("Buscar Número:");
                 u.type("000009\t");
                 EXPECT_EQ(u.message(), "Número del documento no existe");
                 u.answer("Aceptar");
                 u.click("Buscar Número:");
                 u.type("000003\t");
                 // The lists with three rows refuse the returned document with a message that must
                 // be answered before the script goes on; the others find it like any number.
                 EXPECT_EQ(u.message(), member.rows == 3 ? "El documento 000003 fue devuelto." : "");
                 if (member.rows == 3) u.answer("Aceptar");
                 u.click("Buscar Número:");
                 u.press(key::Ctrl + 'A');
                 u.type("000002\t");
                 EXPECT_EQ(u.lines(2).front().substr(0, 6), "000002");
                 u.press(key::End);
                 u.type("2");
                 EXPECT_EQ(u.lines(2).front().substr(0, 6), "000002") << "typed on the list without its zeros";
                 u.click("Buscar Número:");
                 u.press(key::Ctrl + 'A');
                 u.type("4\t");
                 EXPECT_EQ(u.lines(2).front().substr(0, 6), "000004") << "and in the field";
                 u.press(key::Home);
                 u.type("000002");
                 EXPECT_EQ(u.lines(2).front().substr(0, 6), "000002") << "with them";
                 u.shot("documents/" + std::to_string(&member - members) + ".png");
                 u.click("Seleccionar");
             });
        EXPECT_EQ(cpd.tiptran, member.kind);
        EXPECT_EQ(cpd.numref, "000002");
    }
}

// The script deletes the quote behind the open list. Enter then meets a row whose document is
// gone: this is reported, the list ends up empty, and the call answers false.
TEST_P(DocumentsOn, AreNotPickedOnceTheyAreGone) {
    const CpdocuML quote = document("PRE", "000001");
    CpdocuML cpd;
    play([&] { EXPECT_FALSE(SeleccPresupuesto(cpd)); },
         [&](User& u) {
             deleteDocument(quote);
             u.press(key::Enter);
             EXPECT_EQ(u.message(), "El documento ya no existe.");
             u.answer("Aceptar");
             u.press(key::Enter);
             EXPECT_EQ(u.rows(), 0);
             u.press(key::Esc);
         });
}

TEST_P(DocumentsOn, OnHoldArePrintedByTheCaller) {
    document("FACxESP", "000001");
    std::string printed;
    CpdocuML cpd;
    play([&] { SeleccFacturaEspera(cpd, [&](const CpdocuML& held) { printed += held.numref.str(); }); },
         [](User& u) {
             // The same row is printed twice, refused first and then confirmed. Only the second
             // may reach the callback, hence a single number in printed.
             for (const char* answer : {"No", "Sí"}) u.click("Imprimir"), u.answer(answer);
             u.press(key::Esc);
         });
    EXPECT_EQ(printed, "000001");
}

TEST_P(DocumentsOn, OnHoldAreDeletedWithApprovalByWhoMayRemoveNoLine) {
    SecUsuML keeper;
    keeper.prime();
    keeper.zommrptdefault = 75;
    keeper.coduser = "JEFE", keeper.clave = "CLAVE", keeper.accgaveta = true;
    qv::insert(keeper);
    document("FACxESP", "000001");
    dct->facdel = true;
    CpdocuML cpd;
    play([&] { SeleccFacturaEspera(cpd); },
         [](User& u) {
             // The confirmation comes first, then the login. Leaving the login keeps the document,
             // although the confirmation was given.
             const auto erase = [&] {
                 u.press(key::Delete);
                 u.answer("Sí");
                 EXPECT_EQ(u.title(), "Autorización");
             };
             erase();
             u.press(key::Esc);
             EXPECT_EQ(u.rows(), 1);
             erase();
             u.type("jefe\nclave\n");
             EXPECT_EQ(u.rows(), 0);
             u.press(key::Esc);
         });
}

TEST_P(DocumentsOn, AreFoundWhereSeriesShareANumber) {
    document("FAC", "000001");
    CpdocuML cpd = document("FAC", "000002", true);
    // Two invoices now bear 000002: the returned one and this one, of another tiporegimen. The
    // search must settle on the one that was not returned.
    cpd.control = "OTHER", cpd.devuelta = false, cpd.tiporegimen = 1;
    qv::insert(cpd);
    // cpd still holds OTHER from the insert; unless it is cleared, the check of the key would
    // prove nothing.
    cpd.clear();
    play([&] { EXPECT_TRUE(SeleccFactura(cpd)); },
         [](User& u) {
             u.press(key::Alt + 'B');
             u.type("000002\n\n");
         });
    EXPECT_EQ(cpd.control, "OTHER");
}

TEST_P(DocumentsOn, ShowWhatIsLeftOfDeliveryNotes) {
    DetMovML det = line(document("N/E", "000001"), "A", 10);
    // Ten delivered, less 4 returned and 1 invoiced, leave the 5 of the last column.
    det.cantidaddev = 4, det.cantidadfac = 1;
    qv::update(det);
    CpdocuML cpd;
    play([&] { SeleccNotaEntrega(cpd); },
         [](User& u) {
             EXPECT_NE(u.lines(2).front().find("\t10.00\t4.00\t1.00\t5.00"), std::string::npos) << u.lines(2).front();
             u.click("Salir");
         });
}

TEST_P(DocumentsOn, AreDeletedWithAllThatTheyHoldBack) {
    product("A", 9), product("B", 1), product("KIT", 7, true);
    const CpdocuML order = document("PEDxCLI", "000001"), other = document("PEDxCLI", "000002");
    // A is released by both of its lines: 9 - (2 + 3) = 4. B has 1 reserved and would fall to -3,
    // so it stops at 0. The kit keeps its 7.
    line(order, "A", 2), line(order, "A", 3), line(order, "B", 4, true), line(order, "KIT", 4);
    line(other, "A", 1);
    CpdocuML cpd;
    play([&] { SeleccPedidosCli(cpd); },
         [](User& u) {
             u.click("Borrar");
             EXPECT_EQ(u.message(), "¿Desea Ud. eliminar el pedido nro. 000001?");
             u.answer("No");
             EXPECT_EQ(u.rows(), 2);
             u.click("Borrar");
             u.answer("Sí");
             EXPECT_EQ(u.rows(), 1);
             u.click("Salir");
         });
    EXPECT_EQ(reserved("A"), qv::Number(4));
    EXPECT_EQ(reserved("B"), qv::Number(0)) << "never below nothing";
    EXPECT_EQ(reserved("KIT"), qv::Number(7)) << "its parts were reserved";
    DetMovML det;
    EXPECT_EQ(qv::View(det).count(), 1);

    // A serial whose fechora matches no line must still go with its document, so deletion cannot
    // rely on the lines to find serials.
    DetSeriales des;
    des.control = other.control, des.codpro = "A", des.fechora = "of no line", des.serial = "SN-1";
    qv::insert(des);
    tests::expectAllOrNothing(*this, [&] { deleteDocument(other); });
    // A stood at 4 and this order held 1, so 3 shows that it was given back exactly once.
    EXPECT_EQ(reserved("A"), qv::Number(3));
    EXPECT_EQ(qv::View(cpd).count() + qv::View(det).count() + qv::View(des).count(), 0);
}

// A has 12 reserved, 10 of them for this order. In an open transaction the till lowers the line to
// 6 and the reservation to 8. Deletion must then release 6, which leaves 2; releasing the 10 from
// before would eat into what other orders reserved.
TEST_P(DocumentsOn, ReleaseOnlyWhatATillDidNotInvoiceMeanwhile) {
    product("A", 12);
    const CpdocuML order = document("PEDxCLI", "000001");
    DetMovML det = line(order, "A", 10);
    std::promise<void> writing;
    int tries = 0;
    auto till = std::async(std::launch::async, [&] {
        // The till works through a connection of its own. useStores(nullptr) detaches the thread
        // from it before stores and own go out of scope.
        const std::unique_ptr<qv::Connection> own = database.open();
        qv::Stores stores;
        stores.business = own.get();
        qv::useStores(&stores);
        qv::inTransaction([&] {
            InventML inv;
            inv.codpro = "A", det.cantidad = 6;
            qv::update(det), qv::get(inv), qv::adjust(inv, {{inv.canreservada, -4}});
            // The body may run again if the transaction is repeated, and setting a promise twice
            // throws, so only the first run signals. It does so after the writes but before they
            // are committed.
            if (!tries++) writing.set_value();
            std::this_thread::sleep_for(std::chrono::milliseconds(200));
        });
        qv::useStores(nullptr);
    });
    EXPECT_EQ(writing.get_future().wait_for(std::chrono::seconds(20)), std::future_status::ready);
    deleteDocument(order);
    // Waits for the till to finish before the result is read, and rethrows here what its thread
    // threw.
    till.get();
    EXPECT_EQ(reserved("A"), qv::Number(2)) << "those of other orders";
}

TEST_P(DocumentsOn, AreLookedIntoWithSerialsAndTotals) {
    glo->idimpuesto = "IVA", dct->reconversion = true, dct->nombremoneda = "Dólares";
    dct->multiplica_divide = "/", dct->factorconversion = 2;
    product("B", 0);
    CpdocuML cpd = document("FAC", "000001");
    // The amounts fit together: 7 is 7% of 100, 4 is 8% of 50, and 170 + 7 + 4 = 181. Divided by
    // the factor 2, the total shows as 90.50.
    cpd.fecemis = cpd.fecvenc = qv::Date(2024, 6, 5), cpd.montobru = 170, cpd.montodescuento = 10, cpd.montoimp = 7,
    cpd.porimp = 7, cpd.baseimponibleiva = 100, cpd.montoimpr = 4, cpd.porimpr = 8, cpd.baseimponibler = 50,
    cpd.montotot = 181;
    qv::update(cpd);
    const struct {
        const char* product;
        int total, type;
        bool part;
    } lines[] = {{"A", 100, 0, false}, {"B", 50, 0, false}, {"C", 30, 1, false}, {"D", 7, 0, true}, {"E", 9, 2, false}};
    // A and B make up the 150 of products, and C, of type 1, the 30 of services. E, of type 2, is
    // listed but enters neither sum. D is a component and is not listed, hence 4 rows from 5
    // lines.
    for (const auto& of : lines) {
        DetMovML det = line(cpd, of.product, 1, of.part);
        det.total = of.total, det.tipinv = static_cast<std::uint8_t>(of.type);
        qv::update(det);
        DetSeriales des;
        des.control = cpd.control, des.codpro = of.product, des.fechora = det.fechora;
        des.serial = std::string("SN-") + of.product;
        qv::insert(des);
    }
    play([&] { VerdetalleFac(cpd.control.str()); },
         [](User& u) {
             EXPECT_EQ(u.rows(), 4);
             EXPECT_EQ(u.value("Monto Productos:") + " " + u.value("Monto Servicio:"), "150.00 30.00");
             u.shot("documents/detail.png");
             u.rightClick("B");
             u.click("Ver Seriales");
             EXPECT_EQ(u.title() + " " + u.lines().front() + " " + u.value("Total:"), "Seriales SN-B 1");
             u.click("Cerrar");
             for (const char* more : {"Ver Componentes", "Ver Foto"}) {
                 u.press(key::Enter);
                 u.click(more);
                 EXPECT_NE(u.title(), "Detalle factura") << more;
                 u.press(key::Esc);
             }
             u.click("Ver Total");
             EXPECT_EQ(u.value("Sub Total:") + " " + u.value("Dólares:"), "180.00 90.50");
             EXPECT_EQ(u.value("Monto:") + " " + u.value("Monto 8%:"), "7.00 4.00") << "the VAT of both rates";
             u.shot("documents/total.png");
             u.click("Aceptar");
             u.click("Salir");
         });
    dct->reconversion = false;
}

TEST_P(DocumentsOn, KeepObservationsInOneRow) {
    create({"ParameML"});
    ParameML par = newCompany();
    par.nomobserv01 = "Chofer", par.lngobs01 = 4;
    qv::insert(par);
    Observaciones obs;
    // All calls share obs, so each window starts from what the one before left. named decides
    // whether the field bears the company's caption or the numbered one.
    const auto ask = [&](bool named, const char* field, const char* text, const char* button) {
        play([&] { askObservations(obs, named); },
             [&](User& u) {
                 u.click(field);
                 u.press(key::Ctrl + 'A');
                 u.type(text);
                 u.shot("documents/observations.png");
                 u.click(button);
             });
    };
    ask(true, "Chofer", "Pedro", "Aceptar");
    EXPECT_EQ(obs.obs1, "Pedr") << "as long as the company wants it";
    storeObservations("D1", obs);
    ask(false, "Observación 01", "Ana", "Salir");
    EXPECT_EQ(obs.obs1, "Pedr");
    ask(false, "Observación 01", "Ana", "Aceptar");
    storeObservations("D1", obs);
    // Empty observations must neither overwrite nor remove the row: it still holds Ana afterwards,
    // and three calls leave one row.
    storeObservations("D1", {});
    Observaciones stored;
    EXPECT_EQ(qv::View(stored).count(), 1);
    stored.control = "D1";
    ASSERT_TRUE(qv::get(stored));
    EXPECT_EQ(stored.obs1, "Ana");
}

}  // namespace shop
