/*
 * Drives the bank movement windows with a scripted user and checks what they show against the rows
 * that end up stored, then calls storeMovement directly for its failures. The fixture builds a
 * small set of accounts, one bank and the session's rights and dates afresh for a test. The
 * scripts run in order, each step relying on the focus and the rows that the one before it left.
 * Most of them end by comparing the list of movements or the text from stored() with amounts
 * worked out by hand.
 */
#include "data/banks/movements.h"

#include "data/banks/banks.h"
#include "data/company/session.h"
#include "data/tables/bancos.h"
#include "data/tables/beneficiarios.h"
#include "data/tables/centroscostos.h"
#include "data/tables/cuentas.h"
#include "data/tables/saldobancos.h"
#include "runtime/store/view.h"
#include "runtime/testing/scripted_user.h"
#include "tests/support/flaky.h"
#include "tests/support/interrupted.h"

using namespace ui;

namespace shop {

namespace {

// Holds the shared data: bank B1 keeps its money in account 1.1 and charges its tax to 5.1, while
// 2.1 and 6.1 are there to balance against. The movement mov only names the bank until a test
// fills in more.
class BankMovementOn : public tests::OnBoth {
  protected:
    BankMovementOn() {
        create(
            {"Bancos", "Movbanco", "Conbanco", "Cuentas", "Beneficiarios", "CentrosCostos", "SaldoBancos", "ParameML"});
        add(newCompany());
        for (const char* code : {"1.1", "2.1", "5.1", "6.1"}) {
            Cuentas cue;
            cue.cuentacon = code, cue.nombre = "Cuenta " + std::string(code);
            // Only 6.1 asks for a cost centre and a third party, so a test picks that account to
            // meet those questions and 2.1 to avoid them.
            cue.cc = cue.ter = cue.cuentacon == "6.1";
            qv::insert(cue);
        }
        CentrosCostos cen;
        cen.centrocosto = "Tienda";
        qv::insert(cen);
        Beneficiarios ben;
        ben.nombre = "Luis Mora", ben.codben = "V-77";
        qv::insert(ben);
        Bancos ban;
        ban.codigo = "B1", ban.nombre = "Banco Norte", ban.cuentacon = "1.1", ban.cuentaidb = "5.1";
        // The number is 1.5, so a cheque of 1000 carries a tax of 15.00.
        ban.idb = true, ban.poridb = qv::Number(15, 1);
        qv::insert(ban);
        mov.codigo = "B1";
        dct->agregarban = dct->modificarban = dct->eliminarban = true;
        dct->fechaproceso = qv::Date(2024, 6, 5);
        glo->fecprohas = qv::Date(2024, 6, 30);
        glo->nombre = "Comercial Sur";
    }

    // Puts the stored lines into one string so that a single comparison covers number, account,
    // debit, credit and third party. The view has no filter, so lines left behind by any movement
    // would show up too. A line without a third party ends in a space before the bar.
    static std::string stored() {
        Conbanco con;
        qv::View all(con, Conbanco::keycon01);
        std::string text;
        while (all.next())
            text += std::to_string(con.numlin) + " " + con.cuentacon.str() + " " + qv::Number(con.debitos).plain() +
                    " " + qv::Number(con.creditos).plain() + " " + con.codter.str() + "|";
        return text;
    }
    static std::int64_t movements() {
        Movbanco row;
        return qv::View(row).count();
    }
    // Fills in a new cheque of 1000 and leaves the amount with the last tab, which is what makes
    // the window build the movement's own lines. The doubled tab passes over a field without
    // changing it.
    static void cheque(User& u) {
        u.click("Agregar");
        u.click("Referencia:");
        u.type("000123\tAna Pérez\tAlquiler\t\t1000\t");
    }
    Movbanco mov;
};
ON_BOTH_DATABASES(BankMovementOn);

}  // namespace

TEST_P(BankMovementOn, IsStoredWithItsLinesOnceTheyBalance) {
    play([&] { MovimientosBanco_Brw(Request::Change, mov); },
         [](User& u) {
             cheque(u);
             EXPECT_EQ(u.lines(),
                       (std::vector<std::string>{"1.1\tCH-Ana Pérez\t\t1,000.00", "1.1\tIDB-CH-Ana Pérez\t\t15.00",
                                                 "5.1\tIDB-CH-Ana Pérez\t15.00\t"}));
             // The two tax lines cancel out, which leaves 1000 of credit without a debit, so the
             // movement can't be closed yet.
             EXPECT_FALSE(u.enabled("Totalizar"));
             EXPECT_EQ(movements(), 0);
             EXPECT_EQ(stored(), "") << "nothing before the end";
             u.click("Agregar");
             // A new line proposes the amount still missing, here on the debit side.
             EXPECT_EQ(u.value("Débito:"), "1,000.00");
             u.click("Cuenta:");
             u.type("6.1\t");
             u.click("Aceptar");
             EXPECT_EQ(u.message(), "Debe indicar el centro de costo.");
             u.answer("Aceptar");
             u.type("Tienda\tLuis Mora\t");
             // The description follows the account's name only until the user types one. After
             // "Compra" is typed, the loop below changes the account twice and the text has to
             // stay.
             EXPECT_EQ(u.value("Descripción:"), "Cuenta 6.1");
             u.type("Compra\t");
             for (const char* account : {"2.1\t", "6.1\t"}) {
                 u.click("Cuenta:"), u.type(account);
                 EXPECT_EQ(u.value("Descripción:"), "Compra") << "it was typed";
             }
             u.shot("banks/line.png");
             u.click("Débito:");
             u.press(key::Ctrl + 'A');
             u.type("400\t");
             u.click("Aceptar");
             // Of the 1,000.00 missing, the first line took 400.00.
             EXPECT_EQ(u.value("Débito:"), "600.00") << "the next one, until they balance";
             u.click("Cuenta:");
             u.type("2.1\t");
             u.click("Aceptar");
             EXPECT_EQ(u.rows(), 5);
             EXPECT_EQ(u.lines()[3], "6.1\tCompra\t400.00\t");
             u.shot("banks/movement.png");
             u.click("Totalizar");
             EXPECT_EQ(u.lines(), std::vector<std::string>{"05/06/2024\tCheque\t000123\tAna Pérez\t\t1,000.00"});
             // Debits of 15, 400 and 600 equal credits of 1000 and 15. Only the line on 6.1
             // carries V-77, the code of the person picked by name.
             const std::string lines = "1 1.1 0 1000 |2 1.1 0 15 |3 5.1 15 0 |4 6.1 400 0 V-77|5 2.1 600 0 |";
             EXPECT_EQ(stored(), lines);
             u.shot("banks/movements.png");

             u.click("Consulta");
             EXPECT_EQ(u.rows(), 5);
             EXPECT_FALSE(u.shows("Agregar"));
             u.shot("banks/view.png");
             u.click("Salir");
             // Changing just the reference still goes through a full store, so the lines must come
             // back with the same numbers and amounts.
             u.click("Modificar");
             u.click("Referencia:");
             u.press(key::Ctrl + 'A');
             u.type("000124\t");
             u.click("Totalizar");
             EXPECT_NE(u.row().find("000124"), std::string::npos);
             EXPECT_EQ(stored(), lines);

             u.click("Modificar");
             u.row("Cuenta 2.1");
             u.click("Borrar");
             u.answer("Sí");
             EXPECT_FALSE(u.enabled("Totalizar"));
             u.click("Salir");
             EXPECT_EQ(stored(), lines) << "given up: as it was";
             // Deleting the movement must take its lines along, hence the empty string below.
             u.click("Borrar");
             u.answer("Sí");
             EXPECT_EQ(u.rows(), 0);
             EXPECT_EQ(stored(), "");
             u.click("Salir");
         });
}

TEST_P(BankMovementOn, AsksForTheCostCentreAndTheThirdPartyOfItsOwnLines) {
    Bancos ban;
    // This bank's own account is the one that needs a cost centre, and its tax isn't switched on,
    // so the cheque gets a single line of its own. That line is built without the two answers, and
    // the user has to open it to give them.
    ban.codigo = mov.codigo = "B2", ban.cuentacon = "6.1";
    qv::insert(ban);
    play([&] { MovimientosBanco_Brw(Request::Change, mov); },
         [](User& u) {
             cheque(u);
             u.click("Modificar");
             u.click("Centro Costo:"), u.type("Tienda\tLuis Mora\t");
             EXPECT_EQ(u.value("Descripción:"), "CH-Ana Pérez");
             u.click("Aceptar");
             u.click("Agregar");
             u.click("Cuenta:"), u.type("2.1\t");
             u.click("Aceptar");
             u.click("Totalizar");
             u.click("Salir");
         });
    EXPECT_EQ(stored(), "1 6.1 0 1000 V-77|2 2.1 1000 0 |");
}

TEST_P(BankMovementOn, GoesFromTheAmountWhereAClickWasAimedAt) {
    play([&] { MovimientosBanco_Brw(Request::Change, mov); },
         [](User& u) {
             // Leaves the amount by a click in three ways: while it is 0, just after typing it,
             // and towards the list of lines. The reference typed last, 000123, must be the one
             // stored, which shows that the keys went to the field that was clicked.
             u.click("Agregar");
             u.click("Referencia:");
             u.type("000132\tAna Pérez\tAlquiler\t\t");
             u.click("Referencia:");  // while the amount is still 0
             u.type("000124\t");
             u.click("Monto:");
             u.type("1000");
             u.click("Referencia:");
             u.type("000123\t");
             u.click("Monto:");
             u.heading("Cuenta");
             EXPECT_EQ(u.rows(), 3) << "made for the amount";
             u.click("Agregar");
             u.click("Cuenta:");
             u.type("2.1\t");
             u.click("Aceptar");
             u.click("Totalizar");
             EXPECT_EQ(u.row(), "05/06/2024\tCheque\t000123\tAna Pérez\t\t1,000.00");
             u.click("Salir");
         });
}

TEST_P(BankMovementOn, LeavesTheKeyboardToTheListOfBanks) {
    Bancos ban;
    // A second bank, so that standing on B1 afterwards tells that the typed text moved the list.
    ban.codigo = "A1";
    qv::insert(ban);
    play([&] { Bancos_Brw(Request::Change, ban); },
         [](User& u) {
             u.click("Movimientos"), u.click("Salir");
             u.type("B1");  // "b" by itself deletes
             EXPECT_TRUE(u.row().starts_with("B1")) << u.row();
             u.press(key::Esc);
         });
}

TEST_P(BankMovementOn, RefusesWhatIsWrong) {
    play([&] { MovimientosBanco_Brw(Request::Change, mov); },
         [](User& u) {
             u.click("Agregar");
             u.click("Fecha:");
             u.press(key::Ctrl + 'A');
             // The first of July is past fecprohas, the 30th of June, so the date is refused and
             // the field returns to the process date.
             u.type("01/07/2024\t");
             // The text goes on after this part. It has 60 characters but takes 61 bytes, as the
             // accented letter counts for two.
             EXPECT_EQ(u.message().substr(0, 61), "Fecha de la transacción no puede ser mayor al mes de proceso");
             u.answer("Aceptar");
             EXPECT_EQ(u.value("Fecha:"), "05/06/2024");
             u.click("Liberación:");
             u.press(key::Ctrl + 'A');
             u.type("04/06/2024\t");
             EXPECT_EQ(u.message(), "La fecha de liberación no puede ser menor a la fecha del movimiento.");
             u.answer("Aceptar");
             u.press(key::Ctrl + 'A');
             u.type("15/06/2024\t");
             u.click("Depósito");
             EXPECT_EQ(u.value("Beneficiario:"), "Comercial Sur");
             u.click("Referencia:");
             // The tabs walk on to the amount and try to leave it at 0, which isn't let through.
             u.type("77\t\t\t\t\t");
             EXPECT_EQ(u.message(), "Monto no puede ser cero (0)");
             u.answer("Aceptar");
             u.type("50\t");
             // A deposit debits the bank's account and carries no tax, even though B1 has its tax
             // switched on, so there is one line and not three.
             EXPECT_EQ(u.lines(), std::vector<std::string>{"1.1\tBanco Norte\t50.00\t"});
             u.click("Concepto:");
             EXPECT_EQ(u.rows(), 0) << "the header is open again";
             u.click("Beneficiario:");
             u.press(key::Ctrl + 'A');
             // Leaving the amount again builds the lines anew, now for 60, and that is the amount
             // the list must show at the end.
             u.type("Otra tienda\t\t\t60\t");
             u.click("Agregar");
             u.click("Cuenta:");
             u.type("2.1\t");
             u.click("Aceptar");
             u.click("Totalizar");
             EXPECT_EQ(u.row(), "05/06/2024\tDepósito\t77\tOtra tienda\t60.00\t");
             u.click("Salir");
         });
    dct->agregarban = false;
    play([&] { EXPECT_FALSE(MovBancoPagos(Request::Insert, mov)); },
         [](User& u) {
             EXPECT_EQ(u.message(), "Ud. no está autorizado para agregar movimientos de banco.");
             u.answer("Aceptar");
         });
}

TEST_P(BankMovementOn, OfAPaymentIsOnlyDistributed) {
    mov.tiporef = "CH", mov.referen = "9", mov.beneficiario = "Ana", mov.creditos = 200, mov.control = "PAGO1";
    Bancos ban;
    ban.codigo = "B1";
    ASSERT_TRUE(qv::get(ban));
    // With these set, hasBalances is true for B1, so the payment is made on an account whose
    // balances are kept elsewhere.
    ban.salactlib = 12500, ban.saldispo = 12000, ban.debdif = 500;
    qv::update(ban);
    qv::Connection*& business = qv::Session::current().stores.business;
    tests::Flaky line(*business);
    // The reference stands for the session's own pointer, so from here the windows work through
    // the flaky connection. It has to be put back before line goes out of scope.
    business = &line;
    play([&] { EXPECT_TRUE(MovBancoPagos(Request::Insert, mov, true)); },
         [&line](User& u) {
             u.screen(1024, 768);
             // The amount comes with the payment, so the lines are there at once: 200 on the
             // bank's account and 3.00 of tax twice.
             EXPECT_EQ(u.rows(), 3);
             u.click("Salir");
             EXPECT_EQ(u.message().substr(0, 27), "Si cancela esta operación ");
             u.answer("No");
             u.click("Agregar");
             u.click("Cuenta:");
             u.type("2.1\t");
             u.click("Aceptar");
             u.shot("banks/payment.png");
             u.press(key::Esc);
             EXPECT_EQ(u.focus(), "Totalizar");
             // The store succeeds but its answer is lost, so the window must stay open and let the
             // user try again once the line is back.
             line.cutAfterCommit = true;
             u.press(key::Enter);
             u.answer("Aceptar");  // the line broke, and nobody knows yet whether it was stored
             line.down = false;
             u.click("Salir");
             EXPECT_EQ(u.message().substr(0, 27), "Si cancela esta operación ");
             u.answer("No");
             u.click("Totalizar");
         });
    business = &line.real;
    // Three own lines and the one on 2.1. A second set from the repeated attempt would make this
    // larger.
    EXPECT_EQ(linesOf(mov).size(), 4U);
    ASSERT_TRUE(qv::get(mov));
    EXPECT_FALSE(mov.autman);
}

TEST_P(BankMovementOn, LeavesNothingBehindWhenALineFails) {
    mov.control = "M1", mov.tiporef = "DP", mov.debitos = 5;
    Conbanco good;
    good.cuentacon = "1.1";
    // More than the 255 that a byte can number, so storeMovement throws before it opens a
    // transaction.
    const std::vector<Conbanco> tooMany(300, good);
    EXPECT_THROW(storeMovement(true, mov, tooMany, {}), qv::DbError);
    mov.codigo = "B9";
    EXPECT_THROW(storeMovement(true, mov, {good}, {}), qv::DbError) << "no such bank";
    mov.codigo = "B1";
    EXPECT_EQ(movements(), 0);
    EXPECT_EQ(stored(), "");

    tests::expectAllOrNothing(*this, [&] { storeMovement(true, mov, {good}, {}); });
    // Read between the two stores: right for the first change, which puts two lines in place of
    // one, and stale for the next. Removing a row that is no longer there throws, and the two
    // lines stay as they were.
    const std::vector<Conbanco> mine = linesOf(mov);
    mov.concepto = "Otro";
    tests::expectAllOrNothing(*this, [&] { storeMovement(false, mov, {good, good}, mine); });
    EXPECT_THROW(storeMovement(false, mov, {good}, mine), qv::DbError) << "another station has replaced them";
    EXPECT_EQ(linesOf(mov).size(), 2U);
    // Only the movement is removed here, yet its lines must go with it.
    tests::expectAllOrNothing(*this, [&] { qv::remove(mov); });
    EXPECT_EQ(stored(), "");
}

}  // namespace shop
