/*
 * Stores and cancels counts of a register's notes and coins, first by direct calls and then
 * through the windows, and compares what the database holds afterwards. A count needs an open
 * register: open() stores the opening, the lines of later counts go under it, and the closing
 * takes over the result and clears that register's content. content() flattens the rows of all
 * registers into one string, so a single comparison shows quantities, order and strays. The window
 * tests give run() a script of keys and answers, whose order is part of what is tested.
 */
#include "cash/tests/fixture.h"
#include "cash/windows/denominations.h"
#include "data/company/numbers.h"
#include "data/documents/kinds.h"
#include "data/tables/cpdocuml.h"
#include "runtime/values/moment.h"

using namespace ui;

namespace shop::cash {

namespace {

// ANA is the default cashier and also the user for whom the windows act, while oddUser gives a
// second register, to show that work on one leaves the other alone.
class CountsOn : public CashShop {
  protected:
    // The note of 20 comes twice: the lines are stored as they stand, but the content adds them up
    // to 20 x 5 and 0.25 x 4, or 101. The coin's name has quotes and letters outside ASCII, which
    // must come back unchanged.
    const CountLines morning = {{"Billete de 20", 20, 3}, {"Moneda ¼ d'\"año\"", 0.25, 4}, {"Billete de 20", 20, 2}};
    // Both belong to DOC1 and differ in direction alone, true for cash that comes in and false for
    // change that goes out, so each is a count of its own.
    const DocumentCash cashIn{"DOC1", "FAC", true}, change{"DOC1", "FAC", false};

    static void addDenominations() {
        for (const auto& [name, value] : {std::pair("Billete de 20", 20.0), std::pair("Moneda de 0.25", 0.25)}) {
            Denomination row;
            row.denominacion = name;
            row.valor = value;
            qv::insert(row);
        }
    }
    static Opening open(const char* user = "ANA") {
        EXPECT_TRUE(storeRegisterEvent(user, "APE"));
        return currentOpening(user);
    }
    static std::string content() {
        std::string text;
        for (const RegisterContent& row : all<RegisterContent>())
            text += row.valor.text() + "x" + std::to_string(row.cantidad) + " ";
        return text;
    }
    static Context document(const char* description, const qv::Number& amount) {
        Context context;
        context.control = "DOC1";
        context.tiptran = "FAC";
        context.concepto = description;
        context.monto = amount;
        return context;
    }
    /** An invoice begun so many days from now, and dated the week before, as by an earlier processing date. */
    static Context sold(const char* number, const Money& cash, int days = 0, const Money& change = 0,
                        const char* user = "ANA") {
        const qv::Moment now = qv::Moment::now();
        CpdocuML cpd;
        // The moment at which the sale began lies in this key. With days = -1 the sale comes
        // before an opening that is made now.
        cpd.control = controlKey(now.date.day + days, now.time.clock, std::stoi(number), "01");
        cpd.tipreg = docSide::customer, cpd.tiptran = docKind::invoice, cpd.numref = number, cpd.coduser = user;
        // Since this date is a week old even for a sale of today, a test fails if the sales of an
        // opening are picked by it.
        cpd.fecemis = qv::Date::today() - 7;
        cpd.montoefe = cash, cpd.cambio = change;
        qv::insert(cpd);
        Context context;
        context.control = cpd.control.str();
        return context;
    }
    /** Adds a line by keyboard: the denomination at that place of the list, then its quantity. */
    static void count(User& u, int place, const std::string& quantity) {
        // Home makes the steps down start from the first row, wherever the list opened. The first
        // Enter then picks the denomination, and the two after the quantity finish the line.
        u.press(key::Insert);
        u.press(key::Home);
        for (int i = 0; i < place; ++i) u.press(key::Down);
        u.type("\n" + quantity + "\n\n");
    }
};
ON_BOTH_DATABASES(CountsOn);

}  // namespace

// The opening holds 101. DOC1 brings 20 + 200 = 220 and gives back 1 + 10 = 11, so the closing
// must come to 310.
TEST_P(CountsOn, AClosingIsTheOpeningPlusCashInLessCashOut) {
    const Opening opening = open(oddUser), other = open();
    EXPECT_EQ(storeOpeningCount(other, {{"Billete de 20", 20, 9}}), Counted::stored);
    for (int attempt = 0; attempt < 2; ++attempt) {  // the second time as after a lost answer
        EXPECT_EQ(storeOpeningCount(opening, morning), Counted::stored);
        EXPECT_EQ(storeDocumentCount(opening, cashIn, {{"Billete de 20", 20, 1}, {"Billete de 20", 200, 1}}),
                  Counted::stored);
        EXPECT_EQ(storeDocumentCount(opening, change, {{morning[1].name, 0.25, 4}, {"Billete de 5", 5, 2}}),
                  Counted::stored);
        // Notes of 20 stand at 5 + 1 = 6 and the coin at 4 - 4 = 0, whose row stays. Notes of 5
        // went out without having been counted in, which leaves -2. The first entry is the other
        // register.
        EXPECT_EQ(content(), "20.00x9 20.00x6 0.25x0 200.00x1 5.00x-2 ");
    }
    // DOC1 already has lines for cash coming in and these differ from them, so they do not pass
    // for a repeat.
    EXPECT_EQ(storeDocumentCount(opening, cashIn, morning), Counted::storedOtherwise);
    EXPECT_EQ(cancelOpening(opening, morning), Cancelled::cashHasMoved);
    EXPECT_EQ(linesOfEvent(opening.control).at(1).name, morning[1].name);

    EXPECT_TRUE(storeRegisterEvent(oddUser, "CIE"));
    // Two openings were stored before it, so the closing is the event two keys after this one.
    EXPECT_EQ(totalOf(linesOfEvent(opening.control + 2)), qv::Number(101 + 220 - 11));
    EXPECT_EQ(cancelOpening(opening, morning), Cancelled::registerClosed);
    // The same user opens again, but `opening` still names the closed one, and a count goes by its
    // opening and not by its user.
    open(oddUser);
    EXPECT_EQ(storeDocumentCount(opening, {"DOC2", "FAC", true}, morning), Counted::registerClosed);
    EXPECT_EQ(all<RegisterCashFlow>().size(), 4U);
    EXPECT_EQ(content(), "20.00x9 ");
}

TEST_P(CountsOn, LinesAndTheirEffectAreStoredTogetherOrNotAtAll) {
    const Opening opening = open(), cancelled = open(oddUser);
    // The helper leaves the work done in the end: the content compared below includes this count.
    tests::expectAllOrNothing(*this, [&] { std::ignore = storeOpeningCount(opening, morning); });
    tests::expectAllOrNothing(*this, [&] {
        std::ignore = storeDocumentCount(opening, change, {{"Billete de 20", 20, 1}, {"Billete de 5", 5, 1}});
    });
    EXPECT_EQ(storeOpeningCount(cancelled, morning), Counted::stored);
    // Cancelling names the lines that the caller believes to be stored. An empty list does not
    // match the three that are there, so nothing is undone.
    EXPECT_EQ(cancelOpening(cancelled, {}), Cancelled::countedElsewhere) << "as by the same cashier at another station";
    tests::expectAllOrNothing(*this, [&] { std::ignore = cancelOpening(cancelled, morning); });
    EXPECT_EQ(cancelOpening(cancelled, morning), Cancelled::yes);
    // One of the 5 notes of 20 went out, and the note of 5 fell from none to -1. The cancelled
    // register leaves no row.
    EXPECT_EQ(content(), "20.00x4 0.25x4 5.00x-1 ");
    EXPECT_EQ(all<RegisterCount>().size(), 3U);
}

TEST_P(CountsOn, TwoStationsOfOneUserKeepOneRowForEachDenomination) {
    const Opening opening = open();
    // Both stations count the same ten values under one opening, so they compete to create each
    // row and to raise it. The station's letter keeps the documents apart; without it, the second
    // count would pass for a repeat of the first.
    const auto sell = [&](const std::string& station) {
        for (int sale = 1; sale <= 10; ++sale)
            EXPECT_EQ(
                storeDocumentCount(opening, {station + std::to_string(sale), "FAC", true}, {{"Billete", sale, 1}}),
                Counted::stored);
    };
    std::thread other = otherStation([&] { sell("B"); });
    sell("A");
    other.join();
    // All ten share one name, so the value is what tells the rows apart. A lost update would show
    // x1 here, and a double insert two rows of the same value.
    EXPECT_EQ(content(), "1.00x2 2.00x2 3.00x2 4.00x2 5.00x2 6.00x2 7.00x2 8.00x2 9.00x2 10.00x2 ");
}

TEST_P(CountsOn, DenominationsAreKeptByKeyboard) {
    run("DENOMINACION", [](User& u) {
        EXPECT_FALSE(u.shows("Seleccionar"));
        // The second entry is left blank and is stored all the same, with an empty name and 0.00.
        for (const char* typed : {"Billete d'\"ñ\"\n20\n\n", "\n\n\n"}) {
            u.press(key::Insert);
            u.type(typed);
        }
        EXPECT_EQ(u.lines(), (Lines{"Billete d'\"ñ\"\t20.00", "\t0.00"}));
        u.press(key::Delete);
        u.answer("Sí");
        u.type("\n\n50");
        u.shot("cash/denomination.png");
        u.type("\n\n");
        EXPECT_EQ(u.lines(), Lines{"Billete d'\"ñ\"\t50.00"});
        u.press(key::Esc);
    });
}

TEST_P(CountsOn, TheOpeningCountIsTheUsersOwnAndWaitsForAceptar) {
    addDenominations();
    EXPECT_TRUE(runAllowed("APERTURARCERRARCAJA"));
    EXPECT_TRUE(runAllowed("APERTURARCERRARCAJA")) << "a count that was broken off begins again";
    // This opening is the latest, so a window that took the last one instead of the user's own
    // would put its lines here.
    const Opening later = open(oddUser);
    run("CONTENIDOAPERTURACIERRECAJA", [&](User& u) {
        u.press(key::Alt + 'B');
        told(u, "No se encuentran elementos en la lista");
        count(u, 0, "7");
        u.press(key::Enter);
        EXPECT_FALSE(u.shows("Agregar")) << "the picker only picks";
        u.press(key::Esc);
        EXPECT_EQ(u.title(), "Movimiento de efectivo en caja por operación") << "no form without a choice";
        count(u, 1, "0");
        told(u, "El valor asignado no puede ser cero");
        // Whether a message comes is left open. What matters is that the form stays, for letters
        // as well as for eleven digits.
        for (const char* bad : {"x", "99999999999"}) {
            u.press(key::Ctrl + 'A');
            u.type(bad);
            u.press(key::Alt + 'A');
            if (!u.message().empty()) u.answer("Aceptar");
            ASSERT_EQ(u.title(), "Actualizar contenido de caja") << bad;
        }
        u.press(key::Ctrl + 'A');
        u.type("-2");
        u.shot("cash/line.png");
        u.type("\n\n");
        // A second line for the same note stands beside the first until one of them is deleted.
        // With 150000 notes the total is 3,000,000 less 2 x 0.25.
        count(u, 0, "1");
        u.press(key::Delete);
        told(u, "¿Está seguro de que desea borrar el item?", "Sí");
        u.press(key::Home);
        u.type("\n150000\n\n");
        EXPECT_EQ(u.value("Total:"), "2,999,999.50");
        EXPECT_TRUE(all<RegisterCount>().empty());
        {
            // The connection is gone until this block ends. The window has to keep both lines
            // through the failure, so that the same key stores them afterwards.
            const Outage outage;
            u.press(key::Alt + 'A');
            told(u, "Sin conexión.");
        }
        EXPECT_EQ(u.rows(), 2);
        u.shot("cash/opening.png");
        u.press(key::Alt + 'A');
    });
    EXPECT_EQ(content(), "20.00x150000 0.25x-2 ");
    EXPECT_EQ(linesOfEvent(openingOf("ANA")).size(), 2U);
    EXPECT_TRUE(linesOfEvent(later.control).empty());
    // Once its lines are stored, the opening is complete and cannot be begun again.
    run("APERTURARCERRARCAJA", [](User& u) { told(u, "La caja se encuentra abierta."); });
    run("MOVIMIENTOSCAJATEMP", [](User& u) {
        EXPECT_EQ(u.lines().at(1), "2\t1\tMoneda de 0.25\t0.25\t-2");
        u.shot("cash/content.png");
        u.press(key::Esc);
    });
}

TEST_P(CountsOn, LeavingCancelsTheOpeningAndAnEmptyCountKeepsIt) {
    open();
    open(oddUser);
    run("CONTENIDOAPERTURACIERRECAJA", [](User& u) {
        // After "No" the count goes on, so the button has to ask once more.
        u.press(key::Esc);
        told(u, "¿Está seguro que desea cancelar la operación?", "No");
        u.click("Cerrar");
        u.answer("Sí");
    });
    EXPECT_FALSE(isRegisterOpen("ANA"));
    EXPECT_TRUE(isRegisterOpen(oddUser));
    open();
    run("CONTENIDOAPERTURACIERRECAJA", [](User& u) {
        u.press(key::Alt + 'A');
        told(u, "No se ha ingresado ningún item a la caja, ¿Desea continuar?", "Sí");
    });
    EXPECT_TRUE(isRegisterOpen("ANA"));
    EXPECT_EQ(content(), "");
}

TEST_P(CountsOn, TheCashOfASaleIsComparedWithItsAmount) {
    addDenominations();
    // The description decides the direction: with this text the amount is cash that comes in, and
    // with an empty one it is treated as change.
    const Context paid = document("Entrada de efectivo en caja.", 40), given = document("", 0.5);
    EXPECT_FALSE(runAllowed("MOVIMIENTOSCAJA", paid)) << "a closed register opens no window";
    open();
    const auto leave = [](User& u) {
        // 3 x 20 = 60 is above the 40 of the sale, hence the question. Leaving after "No" stores
        // nothing.
        count(u, 0, "3");
        u.press(key::Alt + 'A');
        told(u, "El valor total en denominaciones es mayor al ingresado en caja. ¿Desea continuar?", "No");
        u.press(key::Esc);
        u.answer("Sí");
    };
    run("MOVIMIENTOSCAJA", leave, paid);
    EXPECT_TRUE(all<RegisterCashFlow>().empty());
    const auto exact = [](User& u) {
        u.type("\n\n2\n\n");
        EXPECT_EQ(u.value("Efectivo facturado"), "40.00");
        u.shot("cash/cash-in.png");
        u.press(key::Enter);
    };
    run("MOVIMIENTOSCAJA", exact, paid);
    // One coin of 0.25 is short of 0.50, but "Yes" stores it as it is: a difference brings a
    // warning, not a refusal.
    const auto less = [](User& u) {
        EXPECT_EQ(u.value("Cambio facturado"), "0.50");
        u.press(key::Insert);
        u.type("\n1\n\n");  // the list opens on what fits
        u.press(key::Alt + 'A');
        told(u, "El valor total en denominaciones es menor al ingresado en caja. ¿Desea continuar?", "Sí");
    };
    run("MOVIMIENTOSCAJA", less, given);
    EXPECT_EQ(content(), "20.00x2 0.25x-1 ");
    // The window is opened with the context of the cash in, yet it lists the change too, since
    // both counts share the document.
    const auto detail = [](User& u) {
        const Lines lines = u.lines();
        ASSERT_EQ(lines.size(), 2U);
        EXPECT_TRUE(lines[0].starts_with("ENTRADA\tBillete de 20\t20.00\t2\t20")) << lines[0];
        EXPECT_TRUE(lines[1].starts_with("SALIDA\tMoneda de 0.25\t0.25\t1\t20")) << lines[1];
        u.shot("cash/detail.png");
        u.press(key::Esc);
    };
    run("MOVIMIENTOSCAJADETALLE", detail, paid);
}

TEST_P(CountsOn, TheCashOfASaleIsCountedLaterWhenItsCountWasBrokenOff) {
    addDenominations();
    const auto onlyShown = [](User& u) {
        EXPECT_EQ(u.message(), "");
        u.press(key::Esc);
    };
    const Context earlier = sold("000001", 40, -1);
    // No register is open yet, so there is nothing to count into and no question comes.
    run("MOVIMIENTOSCAJADETALLE", onlyShown, earlier);
    open();
    run("MOVIMIENTOSCAJADETALLE", onlyShown, earlier);  // its cash was in the register before, which is closed
    const Context sale = sold("000002", 40, 0, 0.25);
    const auto counts = [](User& u) {
        told(u, "Falta contar el efectivo de este documento.|¿Desea contarlo ahora?", "Sí");
        u.type("\n\n2\n\n\n");  // two notes of 20, and the focus is on "Aceptar"
        EXPECT_EQ(u.value("Cambio facturado"), "0.25");
        // The change has a window of its own, which follows as soon as the cash in is stored.
        u.type("\n\n1\n\n\n");
        EXPECT_EQ(u.lines().size(), 2U);
        u.press(key::Esc);
    };
    run("MOVIMIENTOSCAJADETALLE", counts, sale);
    EXPECT_EQ(content(), "20.00x2 0.25x-1 ");
    run("MOVIMIENTOSCAJADETALLE", onlyShown, sale);
}

TEST_P(CountsOn, ARegisterTellsBeforeItClosesWhatWasNotCounted) {
    addDenominations();
    sold("000001", 40, -1);
    open();
    // Three sales are to be counted: 20, 40 - 0.25 and 60, together 119.75. Yesterday's sale
    // precedes the opening, 000005 brought no cash and 000006 belongs to another user.
    sold("000002", 20), sold("000003", 40, 0, 0.25), sold("000004", 60), sold("000005", 0);
    sold("000006", 20, 0, 0, oddUser);
    run("CERRARCAJA", [](User& u) {
        told(u, "Falta contar el efectivo de 3 ventas de esta caja, por 119.75.|¿Desea contarlo ahora?", "Sí");
        EXPECT_TRUE(u.shows("Factura 000002. Entrada de efectivo en caja."));
        u.type("\n\n1\n\n\n");
        EXPECT_TRUE(u.shows("Factura 000003. Entrada de efectivo en caja."));
        u.type("\n\n2\n\n\n");
        EXPECT_TRUE(u.shows("Factura 000003. Salida de efectivo en caja."));
        // Breaking off here keeps the 40 that are already stored. The change of 000003 and the
        // cash of 000004 remain, 60 - 0.25 = 59.75, which are still two sales.
        u.press(key::Esc);
        told(u, "Falta contar el efectivo de 2 ventas de esta caja, por 59.75.|¿Desea contarlo ahora?", "No");
        told(u, "La caja está cerrada.");
    });
    EXPECT_FALSE(isRegisterOpen("ANA"));
    // The closing holds what was counted, 20 + 40, and not what the sales came to.
    EXPECT_EQ(totalOf(linesOfEvent(all<RegisterEvent>().back().control)), qv::Number(60));
}

TEST_P(CountsOn, ARegisterClosedDuringACountTakesNoLines) {
    addDenominations();
    open();
    const auto script = [&](User& u) {
        count(u, 0, "1");
        // The register closes while the line exists in the window alone. As 1 x 20 meets the
        // amount, no question comes between Enter and the refusal.
        elsewhere([] { storeRegisterEvent("ANA", "CIE"); });
        u.press(key::Enter);
        told(u, "No se ha realizado la apertura de caja con este usuario.");
    };
    run("MOVIMIENTOSCAJA", script, document("Entrada de efectivo en caja.", 20));
    EXPECT_TRUE(all<RegisterCashFlow>().empty());
    EXPECT_EQ(content(), "");
}

TEST_P(CountsOn, TheRegisterIsClosedFromTheMenu) {
    run("CERRARCAJA", [](User& u) { told(u, "No se ha realizado la apertura de caja con este usuario."); });
    // This window stores the opening by itself, so the register can be closed although nothing was
    // counted.
    ASSERT_TRUE(runAllowed("APERTURARCERRARCAJA"));
    run("CERRARCAJA", [](User& u) { told(u, "La caja está cerrada."); });
    EXPECT_FALSE(isRegisterOpen(glo->coduser.str()));
}

TEST_P(CountsOn, OpeningsAreFilteredByAWholeDayAndShowTheirCount) {
    // The moments lie on both sides of two midnights: 5 March has to include 00:00:00 and 23:59:59
    // and leave out the second before and the second after.
    for (const char* moment :
         {"2020-03-04 23:59:59", "2020-03-05 00:00:00", "2020-03-05 23:59:59", "2020-03-06 00:00:00"}) {
        RegisterEvent event;
        event.coduser = "LUIS";
        event.operacion = "CIE";
        event.fechahora = moment;
        qv::insert(event);
    }
    EXPECT_EQ(storeOpeningCount(open(), morning), Counted::stored);
    std::string today = all<RegisterEvent>().back().fechahora.str();
    // Turns the stored order, as in 2020-03-05, into the 05/03/2020 that the filter takes.
    today = today.substr(8, 2) + "/" + today.substr(5, 2) + "/" + today.substr(0, 4);
    run("APERTURASCIERRESCAJA", [&](User& u) {
        const auto filter = [&](const std::string& day) {
            u.click("Filtrar por fecha:");
            u.press(key::Ctrl + 'A');
            u.type(day + "\n\n");
        };
        EXPECT_EQ(u.rows(), 5);
        u.shot("cash/events.png");
        filter("05/03/2020");
        EXPECT_EQ(u.lines(), (Lines{"LUIS\tCIE\t2020-03-05 00:00:00", "LUIS\tCIE\t2020-03-05 23:59:59"}));
        filter(today);
        EXPECT_EQ(u.rows(), 1);
        u.press(key::Enter);
        EXPECT_EQ(u.value("Total:"), "101.00");
        EXPECT_FALSE(u.shows("Añadir") || u.shows("Modificar") || u.shows("Borrar") || u.shows("Aceptar"));
        u.shot("cash/event.png");
        u.press(key::Esc);
        u.press(key::Esc);
    });
}

}  // namespace shop::cash
