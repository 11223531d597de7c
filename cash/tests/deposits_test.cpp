/*
 * Takes movements through their three states, by the window and by direct calls, while other
 * stations interfere. collect() adds a movement and states() gives one letter for each that
 * exists, P for pending, A for set aside and D for deposited, so "DDA" sums up three of them. A
 * deposit is stored from a list that was read earlier, and the tests change rows between the two
 * steps to show that it takes exactly the rows of its list or none. elsewhere() and otherStation()
 * play the second station.
 */
#include <atomic>

#include "cash/tests/fixture.h"
#include "data/banks/movements.h"

using namespace ui;

namespace shop::cash {

namespace {

// The numbers by which row() and drag() name the lists of the window. The first five follow the
// order of PaymentKind, counted from 1.
enum { cashList = 1, chequeList, cardList, voucherList, otherList, depositList };

class DepositsOn : public CashShop {
  protected:
    static void chooseRegister(User& u, const char* code) {
        u.press(key::F2);
        u.row(code);
        u.press(key::Enter);
    }
    static void generate(User& u) {
        u.press(key::Alt + 'G');
        told(u, "¿Está Ud. seguro de generar un depósito?", "Sí");
    }
    /** From the first date to "Aceptar" by keyboard, with the bank from its picker and one line against the cash. */
    static void fillIn(User& u) {
        u.type("\n\n\n\nDP-77\nVentas del día\n\n");
        balance(u);
    }
    // No amount is typed: the new line takes over what is missing between debits and credits.
    // "Aceptar" stays disabled while the two differ.
    static void balance(User& u) {
        u.press(key::Insert);
        u.type("1.0\n");
        u.press(key::Alt + 'A');
        u.press(key::Esc);
        EXPECT_EQ(u.focus(), "Aceptar");
    }
    // The control serves as the reference too, so the rows tell later which deposit took them. The
    // two lines carry the full total on opposite sides, which balances the entry.
    static void deposit(const DepositList& list, const std::string& control) {
        Movbanco mov;
        mov.control = mov.referen = control;
        mov.codigo = "B1";
        mov.tiporef = "DP";
        mov.debitos = list.total;
        std::vector<Conbanco> lines(2);
        lines[0].debitos = lines[1].creditos = list.total;
        storeDeposit(list, mov, lines);
    }
};
ON_BOTH_DATABASES(DepositsOn);

}  // namespace

TEST_P(DepositsOn, MovementsPassToTheDepositAndBack) {
    collect("M1", 0, 1'250'000.5);
    collect("M2", 0, -20);
    collect("M3", 1, 300);
    collect("M4", 2, 40);
    collect("M5", 4, 5);
    collect("M6", 6, 6);
    // Set aside before the window opens, in a register that no user owns. Its 7.00 counts in the
    // deposit's total although another register is chosen.
    setAside(collect("M7", 0, 7, "CAJA-DE-NADIE-2"));
    run("MOVIMIENTOCAJA_BRW", [](User& u) {
        EXPECT_EQ(u.rows(), 0);
        u.click("Pasar todos");
        told(u, "No ha seleccionado la caja");
        u.press(key::F2);
        EXPECT_EQ(u.lines(), (Lines{"ANA\tAna Quintero\t\t", "CAJA-DE-NADIE-2\t***No existe como usuario***\t\t"}));
        u.shot("cash/registers.png");
        u.press(key::Enter);
        EXPECT_EQ(u.value("Total Efectivo:"), "1,249,980.50");
        // Enter passes the selected M1 alone, so the cash falls to the -20.00 of M2 and the
        // deposit rises to 1,250,000.50 + 7.00.
        u.press(key::Enter);
        EXPECT_EQ(states(), "APPPPPA");
        EXPECT_EQ(u.value("Total Efectivo:"), "-20.00");
        EXPECT_EQ(u.value("Total depósito:"), "1,250,007.50");

        u.press(key::Alt + 'O');
        // Codes 4 and 6 both count as other, 5 + 6 = 11.
        EXPECT_EQ(u.value("Total Otros:"), "11.00");
        EXPECT_NE(u.row(otherList).find("No existe el banco"), std::string::npos);
        u.press(key::Alt + 'A');
        u.press(key::Alt + 'T');
        EXPECT_NE(u.row(cardList).find("No existe tipo tarjeta"), std::string::npos);
        u.drag("M4", cardList, depositList);
        EXPECT_EQ(states(), "APPAAAA");
        u.press(key::Alt + 'C');
        EXPECT_NE(u.row(chequeList).find("Banco Norte"), std::string::npos);
        u.screen(1024, 768);
        u.shot("cash/deposit-list-small.png");
        u.screen(1366, 768);
        u.shot("cash/deposit-list.png");
        // A movement goes back to the list of its own kind. M4 was paid by card, so the cheques
        // refuse it.
        u.drag("M4", depositList, chequeList);
        told(u, "El movimiento no pertenece a cheques.");
        u.press(key::Alt + 'T');
        u.drag("M4", depositList, cardList);
        u.press(key::Alt + 'O');
        u.row("M6", depositList);
        EXPECT_NE(u.row(depositList).find("\tOtros\t"), std::string::npos);
        u.click("Devolver");
        u.press(key::Alt + 'E');
        u.click("Devolver todos");
        EXPECT_EQ(states(), "PPPPAPA") << "other kinds and other registers stay";
        u.press(key::Esc);
    });
}

TEST_P(DepositsOn, OnlyAPendingMovementIsDeletedAndOnlyWithTheRight) {
    const CajaM first = collect("M1", 0, 10);
    collect("M2", 0, 20);
    run("MOVIMIENTOCAJA_BRW", [&](User& u) {
        chooseRegister(u, "ANA");
        u.press(key::Delete);
        // The other station acts while the question is still open, so the "Yes" meets a row that
        // is no longer pending.
        elsewhere([&] { setAside(first); });
        told(u, "¿Está Ud. seguro de borrar este movimiento de caja, generado por el documento M1?", "Sí");
        told(u, "Otra estación borró este movimiento o lo pasó a un depósito. No se cambió nada.");
        // M1 has left the list by now, so this deletes M2, and states() is down to one letter.
        u.click("Borrar");
        u.answer("Sí");
        u.press(key::Esc);
    });
    EXPECT_EQ(states(), "A");
    collect("M3", 0, 30);
    dct->eliminacaja = dct->generadep = false;
    run("MOVIMIENTOCAJA_BRW", [](User& u) {
        chooseRegister(u, "ANA");
        EXPECT_FALSE(u.enabled("Borrar") || u.enabled("Generar depósito"));
        // The key works although the button is disabled, so the right has to be checked on this
        // way as well.
        u.press(key::Delete);
        told(u, "Ud. no está autorizado para borrar movimientos de caja.");
        u.press(key::Esc);
    });
    // M1 is still set aside and the list is fresh, so the missing right is what refuses it:
    // storing checks the right too, not just the button.
    EXPECT_THROW(deposit(readDepositList(), "D1"), qv::DbError);
    EXPECT_EQ(states(), "AP");
}

TEST_P(DepositsOn, ADepositTakesTheRowsOfItsTotalIntoTheBanksBook) {
    const CajaM first = collect("M1", 0, 1'000'100.25), other = collect("M2", 1, 50, oddUser),
                late = collect("M3", 0, 9);
    run("MOVIMIENTOCAJA_BRW", [&](User& u) {
        u.press(key::Alt + 'G');
        told(u, "No ha seleccionado movimientos de caja para depositar.");
        // Both rows are set aside after the window was opened, so generating has to read the list
        // afresh.
        elsewhere([&] {
            setAside(first);
            setAside(other);
        });
        generate(u);
        fillIn(u);
        u.click("Cancelar");
        told(u, "No indicó los datos del movimiento bancario.|Los mismos no serán actualizados.");
        EXPECT_TRUE(all<Conbanco>().empty());

        generate(u);
        // M3 comes too late for the list that was just read. The total stays at 1,000,100.25 + 50,
        // and M3 waits with its 9.00 for the next deposit.
        elsewhere([&] { setAside(late); });
        fillIn(u);
        EXPECT_EQ(u.lines(), (Lines{"1.1\tBanco Norte\t1,000,150.25\t", "1.0\tCaja general\t\t1,000,150.25"}));
        u.screen(1024, 768);
        u.shot("cash/deposit.png");
        {
            // The entry survives the failure, and the next "Aceptar" stores it once.
            const Outage outage;
            u.press(key::Enter);
            told(u, "Sin conexión.");
        }
        u.press(key::Alt + 'A');
        EXPECT_EQ(u.value("Total depósito:"), "9.00");
        u.press(key::Esc);
    });
    EXPECT_EQ(states(), "DDA");
    ASSERT_EQ(all<Movbanco>().size(), 1U);
    const Movbanco mov = all<Movbanco>()[0];
    // The beneficiary was not typed: it came with the bank.
    EXPECT_EQ(mov.codigo + "|" + mov.tiporef + "|" + mov.referen + "|" + mov.beneficiario + "|" + mov.concepto + "|" +
                  mov.debitos.text(),
              "B1|DP|DP-77|Comercial Sur|Ventas del día|1000150.25");
    EXPECT_TRUE(mov.autman && mov.fecha == dct->fechaproceso);
    EXPECT_EQ(linesOf(mov).size(), 2U);
    // M2 belongs to another register, but it is marked with the same bank and reference.
    EXPECT_EQ(all<CajaM>()[1].codbancodep + all<CajaM>()[1].referendep, "B1DP-77");
}

TEST_P(DepositsOn, TheBankMovementIsCheckedOnEveryWay) {
    const CajaM cam = collect("M1", 0, 100);
    setAside(cam);
    run("MOVIMIENTOCAJA_BRW", [&](User& u) {
        generate(u);
        // The month of processing is March 2026, so the first of April is refused and the field
        // goes back to its former date.
        u.type("01/04/2026\n");
        told(u, "Fecha de la transacción no puede ser mayor al mes de proceso:|03/2026");
        EXPECT_EQ(u.value("Fecha:"), "05/03/2026");
        u.press(key::Ctrl + 'A');
        u.type("07/03/2026");
        // Leaving a field by mouse is checked as well. Once the release date is the 10th, the
        // deposit is deferred by 10 - 7 = 3 days.
        u.click("Referencia:");
        told(u, "La fecha de liberación no puede ser menor a la fecha del movimiento.");
        u.type("10/03/2026\n");
        EXPECT_TRUE(u.shows("Diferido por 3 días"));
        // There is no bank with this code, so the picker opens in place of a refusal.
        u.type("NINGUNO\n");
        EXPECT_EQ(u.title(), "Bancos de uso interno");
        u.press(key::Esc);
        u.click("Monto:");
        told(u, "No ha indicado la referencia del documento.");
        EXPECT_EQ(u.title(), "Bancos de uso interno");
        u.press(key::Esc);
        u.type("R1\n\n\n");
        told(u, "No ha indicado el banco.");
        u.type("B1\n");
        u.click("Beneficiario:"), u.type("Banco Norte");
        u.click("Referencia:"), u.type("R2\n");
        EXPECT_EQ(u.value("Beneficiario:"), "Banco Norte") << "it was typed";
        for (const auto& [amount, refusal] : {std::pair("0\n", "Monto no puede ser cero (0)"),
                                              std::pair("-5\n", "El monto del depósito debe ser mayor que cero (0)")}) {
            u.click("Monto:");
            u.press(key::Ctrl + 'A');
            u.type(amount);
            told(u, refusal);
        }
        u.press(key::Ctrl + 'A');
        u.type("90\n");
        EXPECT_FALSE(u.enabled("Aceptar")) << "debits and credits differ";
        balance(u);
        // The form is complete and balanced, so what refuses it is that M1 went back to pending
        // after the list was read.
        elsewhere([&] { takeBack(cam); });
        u.press(key::Enter);
        EXPECT_TRUE(u.message().starts_with("No se guardó el depósito")) << u.message();
        u.answer("Aceptar");
        u.click("Cancelar");
        u.answer("Aceptar");
        u.press(key::Esc);
    });
    EXPECT_TRUE(all<Movbanco>().empty());
}

TEST_P(DepositsOn, ADepositIsRefusedWhenOneOfItsRowsChanged) {
    // The row is pending again, gone, or set aside again with another amount. The last has the
    // right state, so it is found by comparing amounts, 20.01 against the 20.00 that was read.
    const std::function<void(CajaM&)> changes[] = {
        [](CajaM& cam) { takeBack(cam); },
        [](CajaM& cam) {
            takeBack(cam);
            deleteMovement(cam);
        },
        [](CajaM& cam) {
            takeBack(cam);
            cam.montocobrado += 0.01;
            changeMovement(cam);
            setAside(cam);
        },
    };
    // M0 stays set aside in every round and is in each list, so a deposit that marked some rows
    // before it failed would show in the comparison.
    setAside(collect("M0", 0, 10));
    int number = 0;
    for (const auto& change : changes) {
        CajaM cam = collect(("M" + std::to_string(++number)).c_str(), 0, 20);
        setAside(cam);
        const DepositList list = readDepositList();
        change(cam);
        // Taken after the change, so that the comparison measures the deposit alone.
        const std::string before = tests::contentOf(*this);
        EXPECT_THROW(deposit(list, "D1"), qv::DbError) << number;
        EXPECT_EQ(tests::contentOf(*this), before) << number;
    }
}

TEST_P(DepositsOn, ADepositIsStoredWholeAndOnce) {
    const CajaM cam = collect("M1", 0, 10);
    collect("M2", 0, 20);
    setAllAside("ANA", PaymentKind::cash);
    const DepositList list = readDepositList();
    tests::expectAllOrNothing(*this, [&] { deposit(list, "D1"); });
    // The same control makes this a repeat, which succeeds without a second bank movement.
    deposit(list, "D1");  // as after a lost answer
    // Deposited rows are not pending, so this call and the next leave them as they are.
    setAside(cam);
    setAllAside("ANA", PaymentKind::cash);
    EXPECT_EQ(states(), "DD");
    EXPECT_EQ(all<Movbanco>().size(), 1U);
}

TEST_P(DepositsOn, OfTwoStationsWithOneListOneSucceeds) {
    for (int i = 0; i < 30; ++i) collect(("M" + std::to_string(i)).c_str(), 0, 10);
    setAllAside("ANA", PaymentKind::cash);
    const DepositList list = readDepositList();
    // Counts refusals alone, so a failure of another kind leaves the sum short and fails the test.
    // Both threads may add to it, hence the atomic.
    std::atomic<int> refused = 0;
    const auto attempt = [&](const char* control) {
        try {
            deposit(list, control);
        } catch (const qv::DbError& error) { refused += error.kind == qv::Fail::refused; }
    };
    std::thread one = otherStation([&] { attempt("D1"); }), two = otherStation([&] { attempt("D2"); });
    one.join();
    two.join();
    EXPECT_EQ(refused, 1);
    ASSERT_EQ(all<Movbanco>().size(), 1U);
    // Every row has to name the one stored deposit; a mixture would mean that the loser had marked
    // rows too.
    for (const CajaM& cam : all<CajaM>()) EXPECT_EQ(cam.referendep, all<Movbanco>()[0].referen);
}

}  // namespace shop::cash
