/*
 * Checks the totals of sales or purchases over a span of days, both as summaryOf returns them and
 * as the windows for a day and a month show them. The tests insert invoices, returns, notes and
 * bills and then ask for sums that can be followed by hand. Amounts paid and owed include tax and
 * are scaled to the net amount, so that cash, credit and what was settled apart make up the net
 * total. The windows open at dct->fechaproceso, which has to be set before they are played.
 */
#include "data/documents/summary.h"

#include "data/company/session.h"
#include "data/documents/header_query.h"
#include "data/tables/cpdocuml.h"
#include "runtime/testing/scripted_user.h"
#include "tests/support/empty_shop.h"

using namespace ui;

namespace shop {

namespace {

class SummaryOn : public tests::OnBoth {
  protected:
    SummaryOn() { create({"CpdocuML"}); }

    /** A total with 7 % of tax, a third of it paid. */
    static void document(const char* kind, qv::Date day, int net, int side = 1, int type = 0) {
        static int number = 0;
        CpdocuML cpd;
        cpd.control = std::to_string(++number);
        cpd.tipreg = static_cast<std::uint8_t>(side), cpd.tiptran = kind, cpd.fecemis = day;
        cpd.tipodoc = static_cast<std::uint8_t>(type);
        cpd.montobru = cpd.montosub = net, cpd.montocos = net / 2;
        // The second argument of Number is the count of decimals, so net * 7 hundredths are 7 % of
        // net, without a division.
        cpd.montoimp = qv::Number(net * 7, 2), cpd.montotot = qv::Number(net * 107, 2);
        cpd.montopagf = cpd.montotot / 3, cpd.montosal = cpd.montotot - cpd.montopagf;
        qv::insert(cpd);
    }
};
ON_BOTH_DATABASES(SummaryOn);

}  // namespace

TEST_P(SummaryOn, AddsInvoicesAndTakesReturnsOff) {
    const qv::Date last(2025, 12, 31), first(2026, 1, 1);
    document("FAC", last, 100), document("FAC", last, 50), document("DEVxFAC", last, 20);
    document("FAC", first, 1000);
    // None of these may count: an invoice of another tipodoc, a purchase and a document of a
    // different kind.
    document("FAC", last, 7, 1, 1), document("FAC", last, 9, 0), document("N/E", last, 8);
    const Summary day = summaryOf(1, last, last);
    EXPECT_EQ(day.invoices, 2);
    EXPECT_EQ(day.returns, 1);
    EXPECT_EQ(day.net, qv::Number(130));
    EXPECT_EQ(day.total, qv::Number::of("139.10"));
    EXPECT_EQ(day.profit, qv::Number(65));
    EXPECT_EQ(day.cash, qv::Number(30)) << "33.34 + 16.66 - 20.00: the advance that a return leaves was paid, too";
    EXPECT_EQ(summaryOf(1, qv::Date(2025, 12, 1), first).net, qv::Number(1130));

    dct->fechaproceso = last;
    glo->idimpuesto = "IVA";
    play([] { ResumenDiario({}); },
         [](User& u) {
             EXPECT_EQ(u.value("Total neto:"), "130.00");
             u.shot("documents/day.png");
             // The arrow moves to the next day, across the end of the year, and the sums must be
             // read again for it.
             u.press(key::Right);
             EXPECT_EQ(u.value("Fecha:"), "01/01/2026");
             EXPECT_EQ(u.value("Total neto:"), "1,000.00");
             u.click("Enviar notificación");
             EXPECT_NE(u.message(), "");
             u.answer("Aceptar");
             u.click("Salir");
         });
    for (const bool sees : {true, false}) {
        // With modifcostos held at false, vercostoinfovent alone decides whether costs and profit
        // appear.
        dct->vercostoinfovent = sees, dct->modifcostos = false;
        play([] { ResumenDiario({}); },
             [&](User& u) {
                 EXPECT_EQ(u.shows("Costos:"), sees);
                 EXPECT_EQ(u.shows("Utilidad:"), sees);
                 u.click("Salir");
             });
    }
    Context purchases;
    purchases.tipreg = 0;
    play([&] { ResumenMes(purchases); },
         [&](User& u) {
             EXPECT_FALSE(u.shows("Costos:"));
             EXPECT_EQ(u.value("Fecha:"), "01/12/2025");
             // The purchase of 9.00 is the one December invoice on this side; the sales of the
             // same month stay out.
             EXPECT_EQ(u.value("Nro. de Facturas:"), "1");
             u.press(key::PageDown);
             EXPECT_EQ(u.value("Fecha:"), "01/11/2025");
             u.press(key::Up), u.press(key::Up);
             EXPECT_EQ(u.value("Fecha:"), "01/01/2026");
             // Makes the next reading fail. This has to be the last step, as nothing can be summed
             // once the table is gone; the window must then hide its totals and not leave those of
             // the month before.
             connection->execute("DROP TABLE " + std::string(CpdocuML::description().stored));
             u.press(key::Up);
             u.answer("Aceptar");
             EXPECT_FALSE(u.shows("Total neto:")) << "what could not be read is no sum";
             u.click("Aceptar");
         });
}

/** On the day of the sale nothing of the net amount is missing, whatever taxes are on it and whoever withholds them. */
TEST_P(SummaryOn, CashAndCreditMakeUpTheNetAmount) {
    CpdocuML cpd;
    cpd.control = "1", cpd.tipreg = 1, cpd.tiptran = "FAC", cpd.fecemis = qv::Date(2026, 3, 10);
    cpd.montobru = cpd.montosub = 100, cpd.montoimp = 16, cpd.montoimp2 = 10, cpd.montoimp3 = 5, cpd.montotot = 131;
    // The customer owes 131.00 - 12.00 = 119.00, which 40.00 paid and 79.00 open make up. Scaled
    // to the net 100.00, that is 40 / 119 = 33.61 and 79 / 119 = 66.39.
    cpd.montoretimp = 12, cpd.montopagf = 40, cpd.montosal = 79;
    qv::insert(cpd);
    const auto paidAndOwed = [&] {
        const Summary day = summaryOf(1, cpd.fecemis, cpd.fecemis);
        return day.cash.text() + " " + day.credit.text();
    };
    EXPECT_EQ(paidAndOwed(), "33.61 66.39");
    // Credit follows the balance of today, while cash keeps to what was paid at the sale, so a
    // later collection shows in neither.
    cpd.montosal = 0;  // collected later
    qv::update(cpd);
    EXPECT_EQ(paidAndOwed(), "33.61 0.00");
    dct->fechaproceso = cpd.fecemis;
    dct->idimpuesto2 = "ISC";
    play([] { ResumenDiario({}); },
         [](User& u) {
             EXPECT_EQ(u.value("ISC:") + " " + u.value("Otro impuesto:"), "10.00 5.00");
             EXPECT_EQ(u.value("Total operación:"), "131.00");
             u.click("Salir");
         });
}

/** A sale that is paid, noted and returned on other days leaves nothing in the month, and each day explains its total. */
TEST_P(SummaryOn, WhatIsSettledLaterIsInNeitherCashNorCredit) {
    // Tax is 16 % of net. fill runs after the defaults, so notes and bills, stored with a net of
    // 0, can set their own amounts there.
    const auto store = [](const char* control, const char* kind, int day, int net, int paid, int balance,
                          const std::function<void(CpdocuML&)>& fill) {
        CpdocuML cpd;
        cpd.control = control, cpd.tipreg = 1, cpd.codigo = "C1", cpd.tiptran = kind;
        cpd.fecemis = qv::Date(2026, 3, day);
        cpd.montobru = cpd.montosub = net, cpd.montoimp = qv::Number(net * 16, 2);
        cpd.montotot = cpd.montosub + cpd.montoimp, cpd.montopagf = paid, cpd.montosal = balance;
        fill(cpd);
        qv::insert(cpd);
    };
    // Gives net, notes and profit, then cash and credit. Without a second day the span is the
    // first day alone.
    const auto day = [](int from, int to = 0) {
        const Summary sum = summaryOf(1, qv::Date(2026, 3, from), qv::Date(2026, 3, to ? to : from));
        return sum.net.text() + " " + sum.notes.text() + " " + sum.profit.text() + ": " + sum.cash.text() + " " +
               sum.credit.text();
    };
    store("A", "FAC", 1, 1000, 290, 0, [](CpdocuML& cpd) { cpd.montocos = 600; });
    store("N", "N/CxFAC", 2, 0, 0, 0, [](CpdocuML& cpd) {
        cpd.controldoc = "A", cpd.montotot = 232, cpd.porimp = 16, cpd.baseimponibleiva = 200, cpd.montoimp = 32;
    });
    store("R", "DEVxFAC", 3, 400, 464, 0, [](CpdocuML& cpd) { cpd.controldev = "A", cpd.montocos = 300; });
    store("S", "DEVxFAC", 4, 400, 400, 64, [](CpdocuML& cpd) { cpd.controldev = "A", cpd.montocos = 300; });
    // 290.00 paid with tax are 250.00 net. The balance is 0, so the other 750.00 are neither cash
    // nor credit.
    EXPECT_EQ(day(1), "1000.00 0.00 400.00: 250.00 0.00") << "the rest was collected later";
    EXPECT_EQ(day(2), "0.00 200.00 0.00: 0.00 0.00");
    // 464.00 were refunded, which is 400.00 net, but the sale brought in 250.00 in cash and no
    // more than that is taken off.
    EXPECT_EQ(day(3), "-400.00 0.00 -100.00: -250.00 0.00") << "no more than was paid at the sale";
    // The return of the day before has used up the cash of this sale, so this one finds nothing to
    // take off.
    EXPECT_EQ(day(4), "-400.00 0.00 -100.00: 0.00 0.00");
    EXPECT_EQ(day(1, 4), "200.00 200.00 200.00: 0.00 0.00");

    // montopagf includes the 580.00 covered by bills. Without them 580.00 were paid, which is
    // 500.00 net.
    store("B", "FAC", 5, 1000, 1160, 0, [](CpdocuML& cpd) { cpd.montogiros = 580; });
    EXPECT_EQ(day(5), "1000.00 0.00 1000.00: 500.00 0.00");
    // The open balance of the bill counts as credit of the sale it belongs to: 290.00 with tax are
    // 250.00 net.
    store("G", "GIRO", 5, 0, 0, 290, [](CpdocuML& cpd) { cpd.controlgir = "B", cpd.tipodoc = 1, cpd.montotot = 580; });
    EXPECT_EQ(day(5), "1000.00 0.00 1000.00: 500.00 250.00") << "half of its bills are still owed";
    store("O", "N/CxGIRO", 6, 0, 0, 0,
          [](CpdocuML& cpd) { cpd.controldoc = "G", cpd.montotot = 116, cpd.comoretimp = 1, cpd.desdemodulo = "CxC"; });
    EXPECT_EQ(day(6), "0.00 100.00 0.00: 0.00 0.00") << "the discount of a receipt, on a bill";

    dct->fechaproceso = qv::Date(2026, 3, 4);
    dct->vercostoinfovent = true;
    play([] { ResumenMes({}); },
         [](User& u) {
             // The profit in the window is lowered by the notes, unlike the one of summaryOf.
             // Costs are 0.00 because the two returns bring back 300.00 each of the 600.00 sold.
             EXPECT_EQ(u.value("Neto Operación:") + " - " + u.value("Notas de crédito:") + " - " + u.value("Costos:") +
                           " = " + u.value("Utilidad:"),
                       "1,200.00 - 300.00 - 0.00 = 900.00");
             // The three shares add up to the net 1,200.00; the 450.00 are what remains after cash
             // and credit.
             EXPECT_EQ(
                 u.value("Neto Contado:") + " + " + u.value("Neto Crédito:") + " + " + u.value("Neto Saldado Aparte:"),
                 "500.00 + 250.00 + 450.00");
             u.shot("documents/month.png");
             u.click("Salir");
         });
}

/** Exempt goods for 1,000.00 and goods for 1,000.50 at 16 % are sold, and the taxed ones come back. */
TEST_P(SummaryOn, WhatCameBackLeavesNoDebtThatSomebodySettled) {
    const auto number = [](const char* text) { return qv::Number::of(text); };
    const struct {
        const char *paid, *owed, *refund;
        const char* expected;  // net amounts: paid at the sale, owed, settled apart
    } sales[] = {{"0", "1000", "0", "0.00 1000.00 0.00"},
                 {"500", "500", "0", "500.00 500.00 0.00"},
                 {"1500", "0", "500", "1000.00 0.00 0.00"},
                 {"500", "0", "0", "500.00 0.00 500.00"},
                 {"2160.58", "0", "1160.58", "1000.00 0.00 0.00"}};
    int day = 0;
    for (const int side : {1, 0})
        for (const auto& sale : sales) {
            CpdocuML cpd, back;
            // The day runs on through both sides, so each sale and its return have a date of their
            // own and the summary of that day holds nothing else.
            const std::string key = std::to_string(++day);
            cpd.control = key, back.control = key + "R", back.controldev = key;
            cpd.tiptran = "FAC", back.tiptran = "DEVxFAC";
            cpd.codigo = back.codigo = "C1", cpd.tipreg = back.tipreg = static_cast<std::uint8_t>(side);
            cpd.fecemis = back.fecemis = qv::Date(2026, 5, day);
            cpd.porimp = back.porimp = 16, cpd.baseimponibleiva = back.baseimponibleiva = number("1000.50");
            cpd.montoimp = back.montoimp = number("160.08");
            cpd.montosub = number("2000.50"), cpd.montotot = number("2160.58");
            back.montosub = number("1000.50"), back.montotot = number("1160.58");
            cpd.montopagf = number(sale.paid), cpd.montosal = number(sale.owed), back.montopagf = number(sale.refund);
            qv::insert(cpd), qv::insert(back);
            const Summary sum = summaryOf(cpd.tipreg, cpd.fecemis, cpd.fecemis);
            EXPECT_EQ(sum.cash.text() + " " + sum.credit.text() + " " + sum.settledApart().text(), sale.expected)
                << "side " << side << ", paid " << sale.paid << ", owed " << sale.owed;
        }
    dct->fechaproceso = qv::Date(2026, 5, 1);
    play([] { ResumenDiario({}); },
         [](User& u) {
             EXPECT_EQ(u.value("Neto Crédito:"), "1,000.00");
             // Nothing was settled apart on that day, and a row of zero is left out.
             EXPECT_FALSE(u.shows("Neto Saldado Aparte:"));
             u.click("Salir");
         });
}

/** So many that they are worked off in more than one group. */
TEST_P(SummaryOn, EachOfManyInvoicesIsCountedOnceWithItsNoteAndItsReturn) {
    // Two full groups and one document more, so that a last group with a single invoice is covered
    // too.
    constexpr int count = 2 * documentsAtOnce + 1;
    qv::inTransaction([] {
        CpdocuML cpd;
        cpd.tipreg = 1, cpd.codigo = "C1", cpd.fecemis = qv::Date(2026, 3, 10), cpd.porimp = 16;
        for (int i = 0; i < count; ++i) {
            const std::string key = std::to_string(i);
            const auto store = [&](const char* kind, int net, int paid) {
                cpd.control = kind + key, cpd.tiptran = kind;
                cpd.montobru = cpd.montosub = cpd.baseimponibleiva = net, cpd.montoimp = qv::Number(net * 16, 2);
                cpd.montotot = cpd.montosub + cpd.montoimp, cpd.montopagf = paid;
                qv::insert(cpd);
            };
            // The same record is used for all three documents, so the links of the one before must
            // be cleared. A return that kept controldoc would also look tied to the invoice as a
            // note is.
            cpd.controldoc.clear(), cpd.controldev.clear();
            store("FAC", 100, 58);
            cpd.controldoc = "FAC" + key;
            store("N/CxFAC", 25, 0);
            cpd.controldoc.clear(), cpd.controldev = "FAC" + key;
            store("DEVxFAC", 50, 58);
        }
    });
    const Summary sum = summaryOf(1, qv::Date(2026, 3, 1), qv::Date(2026, 3, 31));
    // Per invoice, 100 - 50 of net stay and the note is 25. The 58.00 paid at the sale are
    // refunded in full, so cash is 0; an invoice counted twice or parted from its return would
    // upset these sums.
    EXPECT_EQ(sum.net, 50 * count);
    EXPECT_EQ(sum.notes, 25 * count);
    EXPECT_EQ(sum.cash, 0);
}

}  // namespace shop
