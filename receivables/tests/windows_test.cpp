/*
 * Plays a clerk at the receivables windows: a script types, clicks and answers, while the
 * expectations read back the focus, the field values and the messages. A typical case first
 * prepares the customer, the rights in dct and the invoices through the Office fixture, then runs
 * its script inside the account, and last compares the stored rows and the balance with sums
 * worked out by hand. The screen is checked before saving and the store after it, so a figure
 * shown correctly but saved differently is noticed as well. Rights, company settings and the store
 * connection are shared state that some scripts change while a window is open.
 */
#include <atomic>
#include <mutex>

#include "data/lookups/lookups.h"
#include "data/tables/zonas.h"
#include "receivables/tests/office.h"
#include "receivables/windows/procedures.h"
#include "runtime/values/picture.h"
#include "tests/support/flaky.h"
#include "tests/support/saved_once.h"
#include "tests/system/service.h"

using namespace ui;

namespace shop::receivables {
namespace {

// Shared steps of the scripts. The amounts below rest on one unit costing 100.00 plus 16 % VAT, so
// invoice(n) owes n times 116.00: invoice(10) has a base of 1,000.00, a VAT of 160.00 and a total
// of 1,160.00.
class Clerk : public Office {
  protected:
    /** Opens the account of C1, and leaves the window afterwards. */
    static void inAccount(const std::function<void(User&)>& script) {
        play(CuentasPorCobrar, [&](User& u) {
            u.screen(1024, 745);  // below a title bar
            u.type("C1\n");
            script(u);
            // A script has to answer each message it provokes. One that is still open here fails
            // the case, and it is checked before leaving because the click on "Salir" belongs to
            // the account window, not to a message.
            EXPECT_EQ(u.message(), "");
            u.click("Salir");
        });
    }
    /** Enter until the focus is there. */
    static void goTo(User& u, const std::string& caption) {
        // Stops early at a message, since further Enters would answer it unseen; the expectation
        // below then prints that message as the reason. The limit of 30 ends the loop when the
        // caption is never reached.
        for (int field = 0; field < 30 && u.focus() != caption && u.message().empty(); ++field) u.type("\n");
        EXPECT_EQ(u.focus(), caption) << u.message();
    }
    // Works from a field before the description, because goTo moves with Enter alone. It ends with
    // Enter on "Aceptar", so the caller checks whatever that brings up: a message, the next number
    // or the stored rows.
    static void describeAndAccept(User& u) {
        goTo(u, "Descripción:");
        // The quotation marks and the bar travel with the text, so each payment that is accepted
        // this way also stores a description with such characters.
        u.type("Abono \"1\" | marzo");
        goTo(u, "Aceptar");
        u.type("\n");
    }
};
// The list holds one value, so each TEST_P of this suite runs once, on SQLite. Another dialect
// added here would repeat all of them.
INSTANTIATE_TEST_SUITE_P(, Clerk, testing::Values(qv::Dialect::sqlite));

// One whole collection from advance to receipt. The invoice is 1,160,000.00 with a VAT of
// 160,000.00. Less the advance of 40,000.00, 2 % of the base (20,000.00) and 75 % of the VAT
// (120,000.00), 980,000.00 remain to be collected, and each of these parts becomes a row of its
// own.
TEST_P(Clerk, TakesAnAdvanceAndCollectsAnInvoiceWithWithholdings) {
    changeCustomer([](ProCliML& pro) { pro.calcimpuesto = true, pro.porret = 3; });
    invoice(10000);
    inAccount([](User& u) {
        u.press(key::Alt + 'N');
        u.press(key::Esc);
        told(u, "Desea Ud. crear una Nota de Crédito especial (pago anticipado).", "Sí");
        u.type("\n");
        told(u, "No ha indicado el monto de la nota.");
        u.type("40000\n");
        u.shot("cxc-anticipo.png");
        describeAndAccept(u);
        u.press(key::Alt + 'P');
        EXPECT_EQ(u.value("Anticipos:"), "(40,000.00)");
        u.type("\n2000000\n");
        told(u, "El monto no puede ser mayor que el saldo.");
        u.shot("cxc-monto.png");
        u.type("\n\n");
        u.shot("cxc-pago.png");
        u.press(key::Esc);
        u.answer("Sí");
        u.type("\n\n150%\n");
        // The refused 150 % changes nothing: the net amount is still 1,160,000.00 less the advance
        // of 40,000.00 and the proposed 3 % of 1,000,000.00, that is 1,090,000.00.
        told(u, "% Retención no puede ser mayor al 100 %.");
        EXPECT_EQ(u.value("Neto a cobrar:"), "1,090,000.00");
        // The percent sign may stand before or after the figure; both forms are read as a rate.
        u.type("%2\nSERV\n75%\n");
        u.press(key::Alt + 'E');
        // 500,000 + 200,000 + 180,000 + 99,999 make 979,999, one less than the net amount. The
        // split is therefore refused, and the whole 980,000.00 is then proposed as cash.
        u.type("500000\n200000\n77\n\nB1\n180000\n4111\nVISA\n99999\n9\nCUP\nB1");
        u.shot("cxc-totalizar.png");
        u.type("\n");
        told(u, splitDiffers);
        EXPECT_EQ(u.value("En Efectivo:"), "980,000.00");
        describeAndAccept(u);
        EXPECT_EQ(u.value("Número documento:"), "000011");
        EXPECT_EQ(u.rows(2), 0);
        u.press(key::Esc);
        EXPECT_EQ(u.value("Saldo cliente:"), "0.00");
        u.shot("cxc-movimiento.png");
    });
    // The advance stays as a row with a balance of 0.00, and the P/AxFAC row records the 40,000.00
    // that were taken from it.
    EXPECT_EQ(rows(), (Lines{"N/CxFAC 000030 120000.00", "N/CxIMP 000010 IMP 20000.00", "N/CxP/A 000020 0.00",
                             "P/AxFAC 000010 40000.00", "PAGxFAC 000010 980000.00"}));
    expectAccount("0.00");
}

// A part payment of 16.00 cannot carry 16.00 of VAT and 2.00 of income tax withheld. The refusal
// leads to the base, yet the clerk may correct another field instead: with the VAT at 0, the
// payment is 16.00 - 2.00 = 14.00.
TEST_P(Clerk, IsLedToTheBaseWhenMoreIsWithheldThanPaid) {
    changeCustomer([](ProCliML& pro) { pro.calcimpuesto = true; });
    invoice(1);
    inAccount([](User& u) {
        u.press(key::Alt + 'P');
        u.type("\n16\n\n");
        u.press(key::Esc);
        u.click("Descripción:");
        u.type("Abono");
        u.click("IVA retención:");
        u.type("16");
        u.click("Retención ISLR:");
        u.type("2\nSERV");
        u.click("Aceptar");
        told(u, withheldTooMuch);
        EXPECT_EQ(u.focus(), "Base imponible:");
        u.click("IVA retención:");
        u.type("0\n");
        describeAndAccept(u);
    });
    EXPECT_EQ(rows(), (Lines{"N/CxIMP 000010 IMP 2.00", "PAGxFAC 000010 14.00"}));
}

// The advance leaves 116.00 - 115.00 = 1.00, less than the 2.00 of income tax, so the net amount
// is negative. That may stand while the clerk passes through the fields, but he is stopped when he
// adds another deduction or goes to the cash.
TEST_P(Clerk, WhoseAdvanceLeavesTooLittleForTheIncomeTaxIsToldAtTheCash) {
    changeCustomer([](ProCliML& pro) { pro.calcimpuesto = true, pro.porret = 2; });
    saved(trySaving(advanceOf(115)));
    invoice(1);
    inAccount([](User& u) {
        u.press(key::Alt + 'P');
        u.type("\n\n\n");
        u.press(key::Esc);
        u.answer("Sí");
        u.type("\n\n\nSERV\n");
        EXPECT_EQ(u.value("Neto a cobrar:"), "-1.00");
        goTo(u, "Otra N/C 1:");
        u.type("0.01\n");
        told(u, withheldTooMuch);
        goTo(u, "Motivo:");
        u.click("En Efectivo:");
        told(u, withheldTooMuch);
        // This is a new base: 2 % of 50.00 is 1.00, and 116.00 - 115.00 - 1.00 leaves exactly
        // 0.00, which is accepted.
        u.type("50\n");
        EXPECT_EQ(u.value("Neto a cobrar:"), "0.00");
        describeAndAccept(u);
    });
    expectAccount("0.00");
}

// The price is chosen so that the rounding shows. 16 % of 361.63 is 57.8608, stored as 57.86, and
// the total is 419.49. A withheld share is taken from the stored 57.86.
TEST_P(Clerk, AWithheldVatIsAShareOfThatOfTheDocument) {
    add(product("Q", qv::Number::of("361.63"), 10));
    Draft draft(SaleKind::invoice, rules());
    welcome(draft);
    draft.put(typed(draft, "Q", 1));
    Payment payment(draft);
    // Nothing is paid at the sale, so the invoice goes to the account with its full total. It is
    // set before paidTyped, which judges the payment as it stands.
    draft.cpd.montopag = 0;
    EXPECT_EQ(payment.paidTyped().why(), "");
    EXPECT_EQ(document(saveSale(draft).control).montoimp.text(), "57.86");
    inAccount([](User& u) {
        u.press(key::Alt + 'P');
        u.type("\n\n\n");
        u.press(key::Esc);
        goTo(u, "IVA retención:");
        u.type("100\n");
        told(u,
             "Puede registrar hasta 57.86 de retención de IVA, lo que queda del impuesto del documento.|El resto se "
             "cobra, o se rebaja con \"Otra N/C\".");
        // After the refusal the focus is still in the field and the net amount is still the whole
        // total, so the 100.00 left no trace.
        EXPECT_EQ(u.focus() + " " + u.value("Neto a cobrar:"), "IVA retención: 419.49");
        u.type("75%\n");
        // 75 % of 57.86 is 43.395, rounded up to 43.40, and 419.49 - 43.40 = 376.09.
        EXPECT_EQ(u.value("IVA retención:") + " " + u.value("Neto a cobrar:"), "43.40 376.09");
        EXPECT_TRUE(u.shows("75.00 %"));
        u.shot("cxc-retencion-iva.png");
        describeAndAccept(u);
    });
    EXPECT_EQ(rows(), (Lines{"N/CxFAC 000030 43.40", "PAGxFAC 000010 376.09"}));
    // The rate is stored as it was typed. Worked out again from the rounded amounts it would be
    // 43.40 / 57.86, which is 75.01 %.
    EXPECT_EQ(rowOf("N/CxFAC", "000030").porretimp.text(), "75.00");
}

// 580.00 is half of the 1,160.00, so the base is half of 1,000.00 and the tax 2 % of 500.00. What
// is left to collect now is 580.00 - 10.00 = 570.00, and the other 580.00 stay on the account.
TEST_P(Clerk, APartPaymentWithholdsFromItsShareOfTheBase) {
    changeCustomer([](ProCliML& pro) { pro.calcimpuesto = true, pro.porret = 2; });
    invoice(10);
    inAccount([](User& u) {
        u.press(key::Alt + 'P');
        u.type("\n580\n\n");
        u.press(key::Esc);
        EXPECT_EQ(u.value("Base imponible:"), "500.00");
        EXPECT_EQ(u.value("Neto a cobrar:"), "570.00");
        // At the customer's 2 %, an amount of 20 belongs to a base of 1,000.00. The rate typed
        // after it has to start from this payment's own base of 500.00 again, and gives 10.00.
        for (const char* tax : {"20\n", "2%\n"}) u.click("Retención ISLR:"), u.type(tax);
        EXPECT_EQ(u.value("Base imponible:"), "500.00") << "not the 1,000.00 that belong to the 20";
        // Both fields take a code from a list. An unknown code opens that list even when the field
        // is left upwards, and after Esc the right code can be typed in the same field.
        for (const auto& [field, code] : {std::pair("Tipo:", "SERV"), {"Cobrador:", "V1"}}) {
            u.click(field);
            u.type("X");
            u.press(key::Up);
            EXPECT_NE(u.title(), "Totalizar") << "the list of those that exist is open";
            u.press(key::Esc);
            u.type(code);
        }
        describeAndAccept(u);
    });
    EXPECT_EQ(rows(), (Lines{"N/CxIMP 000010 IMP 10.00", "PAGxFAC 000010 570.00"}));
    expectAccount("580.00");
}

// An amount that was typed stays when its base changes, and its rate is worked out anew; a rate
// that was typed stays too, and its amount is worked out anew. The cases run one after another in
// the same window, so each starts by setting the base back to 500.
TEST_P(Clerk, AnIncomeTaxThatWasTypedStaysWhenItsBaseIsCorrected) {
    changeCustomer([](ProCliML& pro) { pro.calcimpuesto = true, pro.porret = 3; });
    invoice(10);
    inAccount([](User& u) {
        u.press(key::Alt + 'P');
        u.type("\n580\n\n");
        u.press(key::Esc);
        // Each case sets the first base and the tax, then types a wrong base and corrects it. The
        // wrong one, even a 0, must not wipe out or replace what was typed as the tax.
        const struct {
            const char *before, *typed, *slip, *base, *stays, *rate;
        } cases[] = {
            {"500\n", "15\n", "0\n", "400\n", "15.00", "3.75 %"},
            {"500\n", "1\n", "33.50\n", "33.37\n", "1.00", "3.00 %"},  // the customer's rate gives it, too
            {"500\n", " \n", "0\n", "400\n", "0.00", ""},              // he withholds nothing this time
            {"500\n", "2%\n", "0\n", "400\n", "8.00", "2.00 %"},
        };
        for (const auto& each : cases) {
            u.click("Base imponible:"), u.type(each.before);
            u.click("Retención ISLR:"), u.type(each.typed);
            for (const char* base : {each.slip, each.base}) u.click("Base imponible:"), u.type(base);
            EXPECT_EQ(u.value("Retención ISLR:"), each.stays);
            EXPECT_TRUE(u.shows(each.rate)) << each.rate;
        }
        u.click("Tipo:"), u.type("SERV\n");
        describeAndAccept(u);
    });
    EXPECT_EQ(rows(), (Lines{"N/CxIMP 000010 IMP 8.00", "PAGxFAC 000010 572.00"}));
}

TEST_P(Clerk, ThePaperAboutTheIncomeTaxMayComeAfterTheMoney) {
    changeCustomer([](ProCliML& pro) { pro.calcimpuesto = true, pro.porret = 2; });
    saved(trySaving(inCash({marked(invoice(8), 816)})));
    // Without this right the rest cannot be cleared with another credit note, so the withholdings
    // themselves have to account for it.
    dct->actnccxc = false;
    inAccount([](User& u) {
        u.press(key::Alt + 'P');
        u.type("\n\n\n");
        u.press(key::Esc);
        EXPECT_EQ(u.value("Total:"), "112.00");
        goTo(u, "Base imponible:");
        // The limit is the base of the whole invoice, not the share that belongs to the remaining
        // 112.00; otherwise the late paper could not be entered.
        u.type("800.01\n");
        told(u, "El monto base no puede ser mayor a 800.00.");
        u.type("800\n\nSERV\n96\n");
        EXPECT_EQ(u.value("Retención ISLR:") + " " + u.value("Neto a cobrar:"), "16.00 0.00");
        describeAndAccept(u);
    });
    invoice(8);
    inAccount([](User& u) {
        u.press(key::Alt + 'P');
        // Here only 16.00 of the 928.00 are settled. The typed tax of 16.00 is 2 % of 800.00, so
        // the base rises from the payment's share to that of the whole invoice, and no money is
        // collected.
        u.type("\n16\n\n");
        u.press(key::Esc);
        goTo(u, "Base imponible:");
        u.type("\n16\nSERV\n");  // the tax of the whole invoice, as the paper tells it
        EXPECT_EQ(u.value("Base imponible:"), "800.00");
        describeAndAccept(u);
        u.type("\n\n\n");
        u.press(key::Esc);
        goTo(u, "Base imponible:");
        u.type("912\n");
        // 800.00 of the 928.00 have already served as a base, which leaves 128.00, although 912.00
        // are still owed.
        told(u, "El monto base no puede ser mayor a 128.00.");
        describeAndAccept(u);
    });
    expectAccount("0.00");
}

// A discount makes the balance smaller but not the base that the income tax is proposed for, and
// the proposal has to pass the window's own limits. The first visit gives the discount, the second
// accepts what is proposed without typing an amount.
TEST_P(Clerk, WhatIsProposedForTheIncomeTaxIsAcceptedAfterADiscount) {
    changeCustomer([](ProCliML& pro) { pro.conespecial = true, pro.porretimp = 75; });
    invoice(2);
    inAccount([](User& u) {
        u.press(key::Alt + 'P');
        u.type("\n116\n\n");
        u.press(key::Esc);
        goTo(u, "Otra N/C 1:");
        u.type("50%\n");
        EXPECT_EQ(u.value("Otra N/C 1:"), "58.00") << "a percentage of the total";
        EXPECT_TRUE(u.shows("50.00 %"));
        u.click("Otra N/C 2:");
        // 58.00 + 58.01 is one cent more than the 116.00 that are being settled; 58.00 twice is
        // just accepted and leaves nothing to collect.
        u.type("58.01\n");
        told(u, withheldTooMuch);
        u.type("58\n");
        u.shot("cxc-otra-nc.png");
        describeAndAccept(u);
    });
    changeCustomer([](ProCliML& pro) { pro.calcimpuesto = true, pro.porret = 2; });
    dct->actnccxc = false;
    inAccount([](User& u) {
        u.press(key::Alt + 'P');
        u.type("\n\n\n");
        u.press(key::Esc);
        // 232.00 less 24.00 of withheld VAT (75 % of 32.00) and less the 116.00 settled before
        // leave 92.00. The base is still 100.00, so the tax is 2.00 and the net amount 90.00.
        EXPECT_EQ(u.value("Total:") + " " + u.value("Base imponible:"), "92.00 100.00");
        u.type("\n\nSERV\n");
        EXPECT_EQ(u.value("Neto a cobrar:"), "90.00");
        describeAndAccept(u);
    });
    expectAccount("0.00");
}

// A discount of 5 % of 116.00 is 5.80, so 110.20 remain and the split of 16.00 and 100.00 no
// longer fits. Everything is then proposed as cash, but it is not saved at that moment: the clerk
// is told, and can enter the cheque again.
TEST_P(Clerk, AChequeBecomesNoCashByALateDiscountUnlessItWasSeen) {
    invoice(1);
    inAccount([](User& u) {
        u.press(key::Alt + 'P');
        u.type("\n\n\n");
        u.press(key::Esc);
        goTo(u, "En Efectivo:");
        u.type("16\n100\n77\n\nB1\n");
        goTo(u, "Descripción:");
        u.type("Abono");
        u.click("Otra N/C 1:");
        u.type("5%");
        u.press(key::Alt + 'A');
        told(u, splitDiffers);
        EXPECT_EQ(u.value("En Efectivo:"), "110.20");
        // 10.20 in cash and the cheque of 100.00 make the new 110.20. The stored row must show the
        // cheque, not the cash that was proposed in between.
        u.type("10.20\n100\n77\n\nB1\n");
        u.press(key::Alt + 'A');
    });
    EXPECT_EQ(rowOf("PAGxFAC", "000010").montoche, 100);
}

// Passing through a field must not count as typing in it. The case goes through an advance, the
// marked amount of a document and the fields of the totals, and expects the typed figures to
// survive.
TEST_P(Clerk, WhatWasTypedStaysWhenItsFieldIsOnlyPassed) {
    changeCustomer([](ProCliML& pro) { pro.calcimpuesto = true, pro.porret = 2; });
    invoice(1);
    inAccount([](User& u) {
        u.press(key::Alt + 'N');
        u.press(key::Esc);
        told(u, "Desea Ud. crear una Nota de Crédito especial (pago anticipado).", "Sí");
        u.type("100\n0\n0\n100\n4111\nVISA\n");
        goTo(u, "Descripción:");
        u.type("Anticipo");
        u.click("Monto del anticipo:");
        u.type("50\n");
        u.press(key::Alt + 'A');
        // The card still holds the 100.00 of the first amount. The first attempt proposes 50.00 in
        // cash and tells him; the second is accepted, because by then the proposal has been on the
        // screen.
        told(u, splitDiffers);
        EXPECT_EQ(u.value("En Efectivo:") + " " + u.value("En Tarjeta:"), "50.00 0.00") << "proposed, and seen";
        u.press(key::Alt + 'A');
        u.press(key::Alt + 'P');
        u.type("\n58\n\n");
        u.type("\n\n\n");  // the marked amount stays when the document is opened again
        u.press(key::Esc);
        u.answer("Sí");
        // 58.00 less 20.00 of the advance and 0.50 of tax is 37.50. Visiting the fields again must
        // not raise the 0.50 to what the customer's 2 % would give. The advance of 50.00 keeps
        // 30.00.
        u.type("20\n\n0.50\nSERV\n");
        for (const char* passed : {"Monto Anticipo:", "Base imponible:", "Retención ISLR:", "Otra N/C 1:"})
            u.click(passed);
        EXPECT_EQ(u.value("Neto a cobrar:"), "37.50");
        describeAndAccept(u);
    });
    EXPECT_EQ(rows(), (Lines{"N/CxIMP 000010 IMP 0.50", "N/CxP/A 000020 30.00", "P/AxFAC 000010 20.00",
                             "PAGxFAC 000010 37.50"}));
}

// The card takes all of the 116.00, then a credit note of 5.00 lowers the net amount to 111.00.
// The part after the card would have to be -5.00; it shows 0.00 instead, and the clerk is told
// that the split differs.
TEST_P(Clerk, APartBehindACardThatIsTooHighNowIsPassedAtZero) {
    invoice(1);
    inAccount([](User& u) {
        u.press(key::Alt + 'P');
        u.type("\n\n\n");
        u.press(key::Esc);
        u.click("En Efectivo:");
        u.type("0\n0\n\n4111\nVISA\n");
        u.click("Otra N/C 1:");
        u.type("5\n");
        u.click("Otro instrumento:");
        u.type("\n");
        told(u, splitDiffers);
        EXPECT_EQ(u.value("Otro instrumento:") + " " + u.value("En Efectivo:"), "0.00 111.00");
        // The receipt is given up: first the totals are left, then the choice of documents, and
        // only then can inAccount leave the account.
        u.click("Salir");
        u.click("Cancelar");
    });
}

// 30.00 is a part the customer hands over, not the whole sum, so it does not follow the net
// amount. The next field proposes the difference instead: 116.00 - 5.00 - 30.00 = 81.00.
TEST_P(Clerk, CashThatIsOnlyAPartStaysWhenTheNetAmountChanges) {
    invoice(1);
    inAccount([](User& u) {
        u.press(key::Alt + 'P');
        u.type("\n\n\n");
        u.press(key::Esc);
        u.click("En Efectivo:");
        u.type("30");
        u.click("Otra N/C 1:");
        u.type("5\n");
        EXPECT_EQ(u.value("Neto a cobrar:") + " " + u.value("En Efectivo:"), "111.00 30.00");
        u.click("En Tarjeta:");
        EXPECT_EQ(u.value("En Tarjeta:"), "81.00");
        u.click("Salir");
        u.click("Cancelar");
    });
}

// First a debit note with a VAT of 159.99, one cent below 16 % of 1,000.00, and a withheld tax set
// to 0. Clicking through its fields must bring back neither the 160.00 nor a proposed withholding.
// Then a credit note checks the same when the fields are left upwards.
TEST_P(Clerk, AVatAndAWithheldTaxStayWhileTheirBaseDoes) {
    changeCustomer([](ProCliML& pro) { pro.conespecial = true; });
    invoice(1);
    inAccount([](User& u) {
        u.press(key::Alt + 'D');
        u.type("Intereses");
        goTo(u, "Monto:");
        u.type("1000\n\n159.99\n0\n");
        for (const char* passed : {"Base imponible:", "IVA:", "Retenido sobre IVA:", "Monto:", "Copias:"})
            u.click(passed);
        u.click("Aceptar");
        u.press(key::Alt + 'N');
        u.type("\n58\n\n");
        u.press(key::Esc);
        u.click("Base imponible:");
        // 60.00 and its VAT of 9.60 are more than the 58.00 of the note. The check applies to
        // leaving the field upwards just as to Enter.
        u.type("60");
        u.press(key::Up);
        EXPECT_TRUE(has(u.message(), "suman más que la nota de crédito"));
        u.answer("Aceptar");
        u.type("40");
        u.press(key::Up);
        // 16 % of 40.00 is 6.40. The typed 6.00 replaces it below, and returning to that field
        // leaves the base at 40.00.
        EXPECT_EQ(u.focus() + " " + u.value("Monto IVA:"), "Afecta libro de ventas? 6.40");
        u.click("Monto IVA:");
        u.type("6\n");
        EXPECT_EQ(u.focus(), "Cobrador:");
        u.press(key::Up);
        EXPECT_EQ(u.focus() + " " + u.value("Base imponible:"), "Monto IVA: 40.00");
        describeAndAccept(u);
    });
    const CpdocuML note = rowOf("N/D", "000050");
    EXPECT_EQ(note.montoimp.text() + " " + note.montoretimp.text(), "159.99 0.00");
    EXPECT_EQ(rowOf("N/CxFAC", "000030").montoimp.text(), "6.00");
}

// Who may collect but not write other credit notes finds the field closed: the typed 116 is
// ignored, and the full 116.00 are collected.
TEST_P(Clerk, OtherCreditNotesAreClosedToWhoOnlyCollects) {
    dct->actnccxc = false;
    invoice(1);
    inAccount([](User& u) {
        u.press(key::Alt + 'P');
        u.type("\n\n\n");
        u.press(key::Esc);
        u.click("Otra N/C 1:");
        u.type("116");
        EXPECT_EQ(u.value("Otra N/C 1:"), "0.00");
        EXPECT_EQ(u.value("Neto a cobrar:"), "116.00");
        describeAndAccept(u);
        // The right is taken away while the window is open, so the click is judged by the right as
        // it is now, not as it was when the account was opened.
        dct->actimpcxc = false;
        u.click("Reimprimir");
        told(u, notAuthorised);
    });
    EXPECT_EQ(rows(), Lines{"PAGxFAC 000010 116.00"});
}

// A copy printed along with the document could serve as a reprint. Without the right to reprint,
// the clerk is held to one copy, both for a debit note and for a receipt.
TEST_P(Clerk, WhoMayNotReprintGetsNoSecondOriginal) {
    // Stands in for the printer and writes down the number of copies of each request, and whether
    // that number is fixed, so the two documents can be compared as one text.
    struct Printer : print::Output {
        void end(const std::shared_ptr<const print::Pages>&, const print::Request& request) override {
            printed += std::to_string(request.copies) + (request.copiesFixed ? " fixed, " : ", ");
        }
        std::string printed;
    };
    const auto printer = std::make_shared<Printer>();
    // The output is shared by the whole program. It is set before the window prints and reset
    // after the script, so that later cases do not print into this one's record.
    print::Output::usual = printer;
    dct->actimpcxc = false;
    createTheOthers();
    invoice(1);
    inAccount([](User& u) {
        const auto askForThree = [&u] {
            u.click("Copias:");
            u.type("3\n");
            told(u, "Ud. no está autorizado para reimprimir: puede indicar hasta 1 copia.");
        };
        u.press(key::Alt + 'D');
        u.type("Intereses");
        goTo(u, "Monto:");
        u.type("100\n");
        askForThree();
        u.click("Aceptar");
        u.press(key::Alt + 'P');
        u.type("\n\n\n");
        u.press(key::Esc);
        goTo(u, "Descripción:");
        u.type("Abono\n");
        askForThree();
        u.click("Aceptar");
    });
    print::Output::usual = nullptr;
    EXPECT_EQ(printer->printed, "1 fixed, 1 fixed, ");
}

// While the clerk has 116.00 and 32.00 marked, another station collects 16.00 of the first
// invoice. His receipt must not be saved on the old balance, but the rest of his work is kept.
TEST_P(Clerk, CollectsSeveralDocumentsAndIsToldOfAnotherStation) {
    const std::string first = invoice(1);
    invoice(2);
    inAccount([&](User& u) {
        u.press(key::Alt + 'P');
        u.type("\n\n\n");
        u.press(key::Down);
        u.type("\n32\n\n");
        EXPECT_EQ(u.value("Total pago/abono:"), "148.00");
        // Marks live in the window until the receipt is accepted; the stored document shows none,
        // so another station is not kept from collecting it.
        EXPECT_FALSE(document(first).marca);
        u.press(key::Esc);
        EXPECT_EQ(u.focus(), "En Efectivo:");
        saved(trySaving(inCash({marked(first, 16)})));
        describeAndAccept(u);
        EXPECT_TRUE(has(u.message(), "FAC 000100 cambió en otra estación: su saldo es ahora 100.00"));
        u.answer("Aceptar");
        // The changed invoice loses its mark and the 32.00 of the other one stay. Marking the
        // first again takes its present balance, and 100.00 + 32.00 = 132.00.
        EXPECT_EQ(u.value("Total pago/abono:"), "32.00");
        u.type("\n\n\n");
        u.press(key::Alt + 'T');
        // 100 in cash falls short of the 132.00. After the refusal the proposed split is accepted
        // as it stands.
        u.type("100");
        u.click("Descripción:");
        u.type("Abono");
        u.click("Aceptar");
        told(u, splitDiffers);
        describeAndAccept(u);
    });
    // Two receipts with numbers of their own: 16.00 from the other station and 132.00 from this
    // one. Of the 348.00 owed, 200.00 remain.
    EXPECT_EQ(registerRows(), (Lines{"CxC 10 0 16.00", "CxC 11 0 132.00"}));
    expectAccount("200.00");
}

// Enters an invoice, a debit note and a credit note for a customer who withholds three quarters of
// the VAT. The balance adds up to 1,040.00 + 0.34 - 104.00 = 936.34.
TEST_P(Clerk, EntersAnInvoiceADebitNoteAndACreditNote) {
    changeCustomer([](ProCliML& pro) { pro.conespecial = true; });
    inAccount([](User& u) {
        u.press(key::Alt + 'F');
        u.type("\n");
        told(u, "No ha indicado el Número del documento.");
        u.type("A-7\n\nEn papel");
        goTo(u, "Monto:");
        // A rate that is not configured is accepted at first and used for the proposal: 9 % of
        // 1,000.00 is 90.00, and 75 % of that is 67.50. It is refused when the next field is left.
        u.type("1000\n\n9%");
        goTo(u, "Retenido sobre IVA:");
        EXPECT_EQ(u.value("Retenido sobre IVA:"), "67.50") << "three quarters of another VAT";
        u.type("\n");
        told(u, "% de IVA no puede ser diferente a los configurados");
        u.type("16%\n");
        goTo(u, "Aceptar");
        // With 16 % the total is 1,160.00, of which 120.00 of VAT are withheld, so 1,040.00 are
        // owed.
        EXPECT_EQ(u.value("Total factura:"), "1,040.00");
        u.shot("cxc-factura.png");
        // The first Enter saves the invoice; the same number is then typed into the empty form and
        // must be refused for this customer.
        u.type("\nA-7\n");
        told(u, "Nro. de documento ya existe para este cliente.");
        u.press(key::Alt + 'D');
        EXPECT_EQ(u.value("Número N/D:"), "000050");
        u.press(key::Esc);
        u.type("Intereses");
        goTo(u, "¿Afecta libro de ventas?");
        // The space clears the box of the tax book. The note then takes its number from another
        // series, 000040 instead of 000050, and its base is proposed as 0.00 until one is typed.
        u.type(" \n0.33\n");
        EXPECT_EQ(u.value("Número N/D:") + " " + u.value("Base imponible:"), "000040 0.00");
        u.type("0.33\n");
        goTo(u, "Aceptar");
        u.shot("cxc-nota-debito.png");
        u.type("\n");
        u.press(key::Alt + 'N');
        // As long as no document is chosen, the form shows the next number of an advance. Choosing
        // the invoice changes the series to that of its credit notes.
        EXPECT_EQ(u.value("Número documento:"), "000020");  // an advance's
        u.type("\n104\n\n");
        EXPECT_EQ(u.value("Número documento:"), "000030");
        u.shot("cxc-nota-credito.png");
        u.press(key::Esc);
        // The 104.00 are what is owed after the 12.00 withheld. The base is found from the gross
        // sum: 104.00 + 12.00 = 116.00, of which 100.00 are base and 16.00 VAT.
        EXPECT_EQ(u.value("Base imponible:"), "100.00");
        u.shot("cxc-totaliza.png");
        describeAndAccept(u);
    });
    // The debit note is 0.33 plus 0.05 of VAT, 0.0528 rounded. Its withheld part is 75 % of the
    // rounded 0.05, that is 0.0375 or 0.04, which leaves the 0.34 of the balance.
    EXPECT_EQ(rows(), (Lines{"N/CxFAC 000030 104.00", "N/CxRETIMP 000040R.IMP 0.04", "N/CxRETIMP A-7R.IMP 120.00",
                             "N/D 000040 0.38"}));
    EXPECT_EQ(rowOf("N/D", "000040").porimp.text(), "16.00");
    EXPECT_EQ(rowOf("N/CxFAC", "000030").montoretimp.text(), "12.00");
    expectAccount("936.34");
}

// The classifier is skipped with a click, so the check cannot rely on Enter passing through its
// field. After the message the focus is on the field that is missing.
TEST_P(Clerk, IsLedToTheClassifierThatADocumentLacks) {
    dct->operacobliga = true;
    inAccount([](User& u) {
        u.press(key::Alt + 'F');
        u.type("A-7\n\nEn papel");
        u.click("Monto:");
        told(u, "No ha indicado el clasificador del documento.");
        EXPECT_EQ(u.focus(), "Clasificador documento:");
        u.click("Cancelar");
    });
}

// For several invoices the base and the VAT are sums to be read: 100.00 + 200.00 and 16.00 +
// 32.00. For a single one they can be typed, and the rest follows how a typed VAT and a changing
// base work on each other.
TEST_P(Clerk, SeesTheVatOfSeveralInvoicesAndTypesThatOfASingleOne) {
    invoice(1), invoice(2);
    inAccount([](User& u) {
        u.press(key::Alt + 'N');
        u.type("\n\n\n");
        u.press(key::Down);
        u.type("\n\n\n");
        u.press(key::Esc);
        EXPECT_EQ(u.value("Base imponible:") + " " + u.value("Monto IVA:"), "300.00 48.00");
        EXPECT_FALSE(u.shows("% Cálculo impuesto"));
        u.shot("cxc-totaliza-varias.png");
        u.press(key::Esc);
        u.click("Cancelar");
    });
    inAccount([](User& u) {
        u.press(key::Alt + 'N');
        u.type("\n58\n\n");
        u.press(key::Esc);
        goTo(u, "Base imponible:");
        // 58.00 with its VAT of 9.28 exceeds the note of 58.00. The field goes back to 50.00, the
        // base that makes 58.00 together with its 8.00.
        u.type("58\n");
        told(u, "La base imponible y su IVA suman más que la nota de crédito.|Indique la base sin el impuesto.");
        EXPECT_EQ(u.focus() + " " + u.value("Base imponible:"), "Base imponible: 50.00");
        for (const char* base : {"0\n", "30\n"}) u.click("Base imponible:"), u.type(base);
        EXPECT_EQ(u.value("Monto IVA:"), "4.80") << "it follows the base, also after a 0";
        // 30.00 + 29.00 is one more than the note of 58.00, and 31.00 is more than its own base.
        // Each breaks a different limit, so each has a message of its own.
        for (const auto& [vat, refusal] : {std::pair("29\n", "La base imponible y su IVA suman más"),
                                           std::pair("31\n", "Impuesto no puede ser mayor al monto neto")}) {
            u.click("Monto IVA:"), u.type(vat);
            EXPECT_TRUE(has(u.message(), refusal)) << u.message();
            u.answer("Aceptar");
            EXPECT_EQ(u.value("Base imponible:"), "30.00") << "it was not refused";
        }
        // The refused amounts do not count as typed: the VAT still follows the base at 16 %, and
        // 20.00 give 3.20.
        u.click("Base imponible:"), u.type("20\n");
        EXPECT_EQ(u.value("Monto IVA:"), "3.20");
        // 8.00 on a base of 10.00 is allowed here as a typed amount. Once the base is 50.00 it is
        // just 16 % of it, so from there the VAT follows again, and 25.00 give 4.00.
        u.click("Base imponible:"), u.type("10\n8\n");
        for (const auto& [base, vat] : {std::pair("50\n", "8.00"), {"25\n", "4.00"}}) {
            u.click("Base imponible:"), u.type(base);
            EXPECT_EQ(u.value("Monto IVA:"), vat) << "not 80 %, since the 8.00 belong to the 50";
        }
        u.click("Monto IVA:"), u.type("0\n");
        u.click("Base imponible:"), u.type("25\n");
        EXPECT_EQ(u.value("Monto IVA:"), "0.00") << "it was typed";
        u.click("Monto IVA:"), u.type("16%\n");
        describeAndAccept(u);
    });
    // What is neither base nor VAT is stored as exempt: 58.00 - 25.00 - 4.00 = 29.00.
    const CpdocuML note = rowOf("N/CxFAC", "000030");
    EXPECT_EQ(note.baseimponibleiva.text() + " " + note.montoimp.text() + " " + note.porimp.text() + " " +
                  note.totalexentas.text(),
              "25.00 4.00 16.00 29.00");
}

// A note that acts as a withholding counts as VAT in full. One of 116.00 is refused because the
// invoice has 16.00 of VAT, and the box stays at "No"; one of exactly 16.00 is accepted and stored
// as withheld, with no VAT of its own.
TEST_P(Clerk, ACreditNoteWithholdsNoMoreThanTheVatOfItsDocument) {
    invoice(1);
    inAccount([](User& u) {
        u.press(key::Alt + 'N');
        u.type("\n\n\n");
        u.press(key::Esc);
        u.click("Se comporta como retención");
        told(u,
             "Puede registrar hasta 16.00 de retención de IVA, lo que queda del impuesto del documento.|El resto se "
             "cobra, o se rebaja con \"Otra N/C\".");
        EXPECT_EQ(u.value("Se comporta como retención") + " " + u.value("Monto IVA:"), "No 16.00");
        u.click("Salir");
        u.click("Cancelar");
    });
    inAccount([](User& u) {
        u.press(key::Alt + 'N');
        u.type("\n16\n\n");
        u.press(key::Esc);
        u.click("Se comporta como retención");
        EXPECT_FALSE(u.shows("Monto IVA:"));
        describeAndAccept(u);
    });
    const CpdocuML note = rowOf("N/CxFAC", "000030");
    EXPECT_EQ(note.montoretimp.text() + " " + note.montoimp.text(), "16.00 0.00");
}

// The credit note takes over the choice made for the document it settles. The debit note for the
// returned cheque is outside the book, so the note shows a base of 0.00 and does not offer to act
// as a withholding.
TEST_P(Clerk, ACreditNoteIsInTheTaxBookIfItsDocumentIs) {
    SaveAttempt attempt;
    EnteredDocument bounced(EnteredDocument::debitNote);
    bounced.begin(customer());
    // It is set before amountTyped, so that the amounts are worked out for a note outside the
    // book.
    bounced.inBook = false;
    bounced.description = "Cheque devuelto";
    bounced.amount = 100;
    EXPECT_TRUE(bounced.amountTyped().ok());
    saved(saveEntered(bounced, attempt));
    inAccount([](User& u) {
        u.press(key::Alt + 'N');
        u.type("\n\n\n");
        EXPECT_EQ(u.value("Número documento:"), "000020");
        u.press(key::Esc);
        EXPECT_EQ(u.value("Base imponible:"), "0.00");
        EXPECT_FALSE(u.shows("Se comporta como retención")) << "the box before it is not ticked";
        describeAndAccept(u);
    });
    EXPECT_TRUE(rowOf("N/CxN/D", "000020").afectalibro);
}

// Checks who may change a date and which questions an unusual date raises. Three documents are
// stored: an advance with a typed date, one with the processing date because the field is closed,
// and an invoice with the date of its paper.
TEST_P(Clerk, ADateIsTheProcessingDateUnlessAnotherOneIsMeant) {
    invoice(1);
    // Enters an advance of 40 up to the click on "Aceptar", and returns whether its date field
    // could be entered. The date is typed only then; otherwise the text would land in whichever
    // field has the focus.
    const auto advance = [](User& u, const char* date) {
        u.press(key::Alt + 'N');
        u.press(key::Esc);
        u.answer("Sí");
        u.type("\n");
        u.answer("Aceptar");
        u.type("40\n");
        goTo(u, "Descripción:");
        u.type("Anticipo");
        u.click("Emisión:");
        const bool open = u.focus() == "Emisión:";
        if (open) u.type(date);
        u.click("Aceptar");
        return open;
    };
    inAccount([&](User& u) {
        EXPECT_TRUE(advance(u, "01/01/2062"));
        told(u, "La fecha 01/01/2062 es posterior a hoy.|¿Desea registrarla de todas formas?", "No");
        // "No" returns to the date, so the form keeps its other entries and only the date has to
        // be typed again.
        EXPECT_EQ(u.focus(), "Emisión:");
        u.type("11/03/2026");
        u.click("Aceptar");
    });
    // The right to change dates is gone. Advances and debit notes then keep the processing date,
    // while the date of an invoice can still be typed.
    dct->modiffec = false;
    inAccount([&](User& u) {
        EXPECT_FALSE(advance(u, ""));
        u.press(key::Alt + 'D');
        u.click("Fecha Emis/exped.:");
        EXPECT_NE(u.focus(), "Fecha Emis/exped.:");
        u.press(key::Alt + 'F');
        u.type("A-7\n\nEn papel\n01/02/2062");  // an invoice has the date of its paper
        goTo(u, "Monto:");
        u.type("100");
        // Closing February while the form is open makes March the current period. 01/02/2026 is
        // then outside it, and the check at "Aceptar" already goes by the new closing date. For
        // 2062, the question about the future is the one asked.
        setCompany([](ParameML& par) { par.feccierre = qv::Date(2026, 2, 28); });
        u.click("Aceptar");
        told(u, "La fecha 01/02/2062 es posterior a hoy.|¿Desea registrarla de todas formas?", "No");
        u.type("01/02/2026");
        u.click("Aceptar");
        told(u,
             "La fecha 01/02/2026 no está dentro del periodo actual, del 01/03/2026 al 31/03/2026.|¿Desea "
             "registrarla de todas formas?",
             "Sí");
    });
    std::string days;
    for (const auto& [kind, number] : {std::pair("N/CxP/A", "000020"), {"N/CxP/A", "000021"}, {"FAC", "A-7"}})
        days += qv::show(rowOf(kind, number).fecemis, "d06") + " ";
    // In the order of the rows asked for: the corrected date, the processing date of the closed
    // field, and the date confirmed with "Sí".
    EXPECT_EQ(days, "11/03/2026 10/03/2026 01/02/2026 ");
}

// The 8 % and its 80.00 must survive a refused base and a visit to the amount. If one of them were
// proposed anew, the stored amount and rate would no longer belong together.
TEST_P(Clerk, AVisitToTheAmountKeepsATypedVatAndItsRateTogether) {
    inAccount([](User& u) {
        u.press(key::Alt + 'D');
        u.type("Intereses");
        goTo(u, "Monto:");
        u.type("1000\n\n8%\n");
        u.click("Base imponible:");
        u.type("2000\n");
        told(u, "La base imponible no puede ser mayor al monto del documento.");
        EXPECT_EQ(u.value("Base imponible:"), "1,000.00");
        u.click("Monto:");
        u.click("Aceptar");
    });
    const CpdocuML note = rowOf("N/D", "000050");
    EXPECT_EQ(note.montoimp.text() + " " + note.porimp.text(), "80.00 8.00");
}

// Reading the collector fails just while the totals open. The clerk is told, but the tax and the
// advance are there all the same: 116.00 - 30.00 - 2.00 = 84.00.
TEST_P(Clerk, GetsTheTaxesAndAdvancesOfAReceiptAlsoWhereItsCollectorCannotBeRead) {
    changeCustomer([](ProCliML& pro) { pro.calcimpuesto = true, pro.porret = 2; });
    saved(trySaving(advanceOf(30)));
    invoice(1);
    inAccount([this](User& u) {
        u.press(key::Alt + 'P');
        u.type("\n\n\n");
        // The wrapper lives in this script, so the session must point back to the real store
        // before the script ends. It is put back right after the Esc, so that the failure hits the
        // opening of the totals and nothing after it.
        tests::Flaky line(*business);
        line.failing = "SELECT \"CODVEN\"";
        session.stores.business = &line;
        u.press(key::Esc);
        session.stores.business = business;
        told(u, "No.");
        u.answer("Sí");
        EXPECT_EQ(u.focus() + u.value("Retención ISLR:") + " " + u.value("Neto a cobrar:"),
                  "Monto Anticipo:2.00 84.00");
        u.click("Salir");
    });
}

// Goes through bills of exchange from issue to payment: two new ones, one that finances the
// invoice, and the payment of that one. The balance at the end is that of the first two, 400.00 +
// 500.00.
TEST_P(Clerk, IssuesBillsFinancesAnInvoiceAndCollectsABill) {
    changeCustomer([](ProCliML& pro) { pro.limitecre = 500; });
    invoice(1);
    inAccount([](User& u) {
        u.press(key::Alt + 'G');
        u.type("2\nCuotas\n\n30\n\n1000\n");
        // The credit limit of 500 is exceeded by 1,000, yet the clerk is only told: he goes on,
        // and changes the first bill from 500.00 to 400.00.
        told(u, "El monto total de giros o letras de cambio excede del límite de crédito");
        u.type("\n\n400\n");
        u.shot("cxc-giros.png");
        u.press(key::Esc);
        // The bills now add up to 900.00 and no longer to the 1,000.00 typed. The total is
        // adjusted to the bills, not the bills to the total.
        EXPECT_TRUE(has(u.message(), "El mismo será ajustado"));
        u.answer("Aceptar");
        EXPECT_EQ(u.focus(), "Cobrador:");
        u.type("\n\n\n");
        told(u, "Desea actualizar la información existente.", "Sí");
        EXPECT_EQ(u.focus(), "Nro. Letras de cambio:");
        u.press(key::Alt + 'N');
        u.type("\n\n\n");
        u.press(key::Alt + 'I');
        u.press(key::Esc);
        told(u, "No se crearon los giros o letras de cambio.");
        u.press(key::Alt + 'I');
        // The bill is 120.00, the 116.00 of the invoice plus the 4 typed here. The invoice itself
        // is settled by a credit note of 116.00.
        u.type("1\n\n\n15\n\nV1\n\n4\n\n");
        u.shot("cxc-financiar.png");
        u.press(key::Esc);
        u.type("\n");
        told(u, "Desea imprimir los giros o letras de cambio.", "No");
        u.press(key::Alt + 'P');
        u.type("\n\n\n");
        u.press(key::Esc);
        describeAndAccept(u);
    });
    EXPECT_EQ(rows(), (Lines{"GIRO 1/1 120.00", "GIRO 1/2 400.00", "GIRO 2/2 500.00", "N/CxFAC 000020 116.00",
                             "PAGxGIRO 000010 120.00"}));
    expectAccount("900.00");
}

// The bills are divided anew only when the typed total differs from their sum. Just passing the
// field keeps what was changed by hand, and the total is adjusted on accepting.
TEST_P(Clerk, ChangedBillsStayWhenTheirTotalIsOnlyPassed) {
    inAccount([](User& u) {
        u.press(key::Alt + 'G');
        u.type("2\nCuotas\n\n30\n\n100\n\n\n60\n");
        // With the first bill at 60.00 the sum is 110.00, so typing 110 leaves 60.00 and 50.00.
        // Typing 100 is a different total and divides it into 50.00 and 50.00.
        for (const char* total : {"110\n", "100\n"}) {  // as they are, then others
            u.click("Monto Global:");
            u.type(total);
        }
        u.press(key::Down);
        u.type("\n\n60\n");
        u.click("Monto Global:");
        u.type("\n");
        u.click("Aceptar");
        EXPECT_TRUE(has(u.message(), "El mismo será ajustado"));
        u.answer("Aceptar");
        told(u, "Desea actualizar la información existente.", "Sí");
    });
    EXPECT_EQ(rows(), (Lines{"GIRO 1/2 50.00", "GIRO 2/2 60.00"}));
}

// 60.00 and 50.00 were set by hand. A total mistyped as 1100 would divide them anew, but once it
// is corrected to 110 they come back, not two bills of 55.00. The sum fits, so no adjustment is
// announced.
TEST_P(Clerk, ChangedBillsReturnWithTheirTotal) {
    inAccount([](User& u) {
        u.press(key::Alt + 'G');
        u.type("2\nCuotas\n\n30\n\n110\n\n\n60\n");
        u.press(key::Down);
        u.type("\n\n50\n");
        u.click("Monto Global:");
        u.type("1100");
        u.press(key::Up);
        u.type("\n110");
        u.click("Aceptar");
        told(u, "Desea actualizar la información existente.", "Sí");
    });
    EXPECT_EQ(rows(), (Lines{"GIRO 1/2 60.00", "GIRO 2/2 50.00"}));
}

// Leaving the amount divides the bills anew, and that must not pull the focus away from the field
// that was clicked. The text typed next shows where it went: the 2 became the number of bills,
// "Pagos" the description, and 110 / 2 gives 55.00 each.
TEST_P(Clerk, AClickFromTheAmountOfBillsGoesWhereItWasAimedAt) {
    inAccount([](User& u) {
        u.press(key::Alt + 'G');
        u.type("3\nCuotas\n\n30\n\n");
        u.click("Nro. Letras de cambio:");  // while the amount is still 0
        u.type("2\n");
        u.click("Monto Global:");
        u.type("90\n");
        u.click("Monto Global:");
        u.type("100");
        u.click("Descripción:");
        u.type("Pagos\n");
        u.click("Monto Global:");
        u.type("110");
        u.click("Aceptar");
        told(u, "Desea actualizar la información existente.", "Sí");
    });
    EXPECT_EQ(rows(), (Lines{"GIRO 1/2 55.00", "GIRO 2/2 55.00"}));
    EXPECT_EQ(rowOf("GIRO", "1/2").descrip1, "Pagos");
}

// Walks back with Up from the tax to its base and on to the advance. The base of 50 counts
// although it was left upwards: 2 % of it is 1.00. With the advance raised to 25.00, 116.00 -
// 25.00 - 1.00 = 90.00 are collected and 5.00 stay on the advance.
TEST_P(Clerk, GoesUpFromTheIncomeTaxToItsBaseAndOnToTheAdvance) {
    changeCustomer([](ProCliML& pro) { pro.calcimpuesto = true, pro.porret = 2; });
    saved(trySaving(advanceOf(30)));
    invoice(1);
    inAccount([](User& u) {
        u.press(key::Alt + 'P');
        u.type("\n\n\n");
        u.press(key::Esc);
        u.answer("Sí");
        u.type("20\n90\n");
        EXPECT_EQ(u.focus(), "Retención ISLR:");
        u.press(key::Up);
        u.type("50");
        u.press(key::Up);
        EXPECT_EQ(u.focus() + u.value("Retención ISLR:"), "Monto Anticipo:1.00");
        u.type("25\n\n\nSERV\n");
        describeAndAccept(u);
    });
    EXPECT_EQ(rows(), (Lines{"N/CxIMP 000010 IMP 1.00", "N/CxP/A 000020 5.00", "P/AxFAC 000010 25.00",
                             "PAGxFAC 000010 90.00"}));
}

// Due dates come every 30 days after the issue, so 05/03/2026 gives 04/04/2026. A date that was
// typed stays when the issue moves, while the others follow.
TEST_P(Clerk, DueDatesFollowTheDateOfIssueUnlessTheyWereTyped) {
    dct->modiffec = true;
    inAccount([](User& u) {
        const auto issue = [&](const char* date) { u.click("Fec. Emis/exped:"), u.type(date); };
        u.press(key::Alt + 'G');
        u.type("3\nCuotas\n10/03/2026\n30\n");
        issue("05/03/2026\n");
        EXPECT_EQ(u.value("1 er Vencimiento:"), "04/04/2026");
        u.click("Monto Global:"), u.type("300\n");
        u.press(key::Down);
        // Only the second bill gets a typed date. After the issue moves to 06/03/2026, the third
        // is still counted from the issue, 90 days later, and not from its typed neighbour.
        u.type("\n15/05/2026\n\n");
        issue("06/03/2026\n");
        EXPECT_EQ(u.lines(4), (Lines{"1/3\t05/04/2026\t100.00", "2/3\t15/05/2026\t100.00", "3/3\t04/06/2026\t100.00"}));
        // Typing the very date that is shown counts as typing it. Otherwise the next issue date
        // would move it to 08/04/2026.
        u.click("1 er Vencimiento:"), u.type("05/04/2026\n");  // as it was shown
        issue("09/03/2026\n");
        EXPECT_EQ(u.value("1 er Vencimiento:"), "05/04/2026");
        u.click("Cancelar");
    });
}

// The due date is counted from the delivery: 20/03/2026 and 30 days give 19/04/2026. The case then
// changes the description, opens the balances in the other currency and ends without a customer
// loaded.
TEST_P(Clerk, MovesADueDateAndChangesADescription) {
    const std::string sold = invoice(1);
    dct->reconversion = true;
    dct->nombremoneda = "Dólares";
    inAccount([](User& u) {
        u.click("Cambiar Vcto.");
        u.type("20/02/2026\n");
        told(u, "¿Está Ud. seguro de cambiar la fecha de vencimiento, en base a la fecha de entrega 20/02/2026?", "No");
        EXPECT_EQ(u.focus(), "Fecha entrega:") << "for another date";
        u.type("20/03/2026\n");
        told(u, "¿Está Ud. seguro de cambiar la fecha de vencimiento, en base a la fecha de entrega 20/03/2026?", "Sí");
        EXPECT_FALSE(u.shows("Fecha entrega:"));
        u.press(key::Alt + 'M');
        u.type("Obra norte");
        u.shot("cxc-descripcion.png");
        u.click("Aceptar");
        EXPECT_TRUE(has(u.row(), "19/04/26\tObra norte"));
        u.click("Dólares");
        EXPECT_EQ(u.title(), "Saldos otra moneda");
        // The first Esc closes the balances and the second leaves the account, whose balance then
        // shows 0.00.
        u.press(key::Esc);
        u.press(key::Esc);
        EXPECT_EQ(u.value("Saldo cliente:"), "0.00");
        u.type("nadie\n");
        EXPECT_EQ(u.title(), "Clientes disponibles");
        u.press(key::Esc);
        // Closing the list without a choice keeps the text that was typed, so it can be corrected.
        EXPECT_EQ(u.value("Cliente:"), "nadie");
        u.shot("cxc-sin-cliente.png");
    });
    EXPECT_EQ(document(sold).fecvencs.str(), "20260419");
}

// Runs a debit note, a bill and a payment through the same shared check. The forms differ in how
// they are filled; saving and counting the stored rows are the same for all.
TEST_P(Clerk, AStoredDocumentNeverSoundsLost) {
    invoice(10);
    inAccount([](User& u) {
        const auto expectSavedOnce = [&](const std::function<void()>& write) {
            // Some forms ask before they store and others do not, so the question is answered only
            // where it appears.
            const auto save = [&] {
                u.click("Aceptar");
                if (u.message().starts_with("Desea actualizar")) u.answer("Sí");
            };
            tests::expectSavedOnce(u, write, save, [] { return rows().size(); });
        };
        expectSavedOnce([&] {
            u.press(key::Alt + 'D');
            u.type("Intereses");
            goTo(u, "Monto:");
            u.type("100\n");
        });
        expectSavedOnce([&] {
            u.press(key::Alt + 'G');
            u.type("1\nCuotas\n\n30\n\n100\n");
        });
        expectSavedOnce([&] {
            u.click("Movimiento");
            u.click("Pago o Abono");
            // Pays 1 of the 1,160.00, so the invoice keeps a balance and stays open to payment.
            u.type("\n1\n\n");
            u.press(key::Esc);
            u.click("Descripción:");
            u.type("Abono");
        });
    });
}

// Takes away the rights, the credit and the free numbers together, and expects each to close its
// own pages. It plays the window directly, because the first key is pressed before a customer is
// typed, which inAccount would not allow.
TEST_P(Clerk, RightsCreditAndFullCountersBarThePages) {
    dct->actpagcxc = dct->actimpcxc = dct->modifdescxc = dct->modificavctocxc = false;
    changeCustomer([](ProCliML& pro) { pro.percredito = false; });
    setCompany([](ParameML& par) { par.nroininc = 999999; });
    play(CuentasPorCobrar, [](User& u) {
        u.press(key::Alt + 'N');
        EXPECT_EQ(u.focus(), "Cliente:");
        u.type("C1\n");
        u.press(key::Alt + 'P');
        for (const char* caption : {"Totalizar", "Imp.Edo.Cta.", "Reimpresión", "Modificar", "Cambiar Vcto."})
            EXPECT_FALSE(u.shows(caption));
        // Invoice, debit note and bills all add to the debt, so all three are refused to a
        // customer without credit, and the account stays on the screen.
        for (const char letter : {'F', 'D', 'G'}) {
            u.press(key::Alt + letter);
            told(u, noCredit);
            EXPECT_TRUE(u.shows("Saldo cliente:"));
        }
        u.press(key::Alt + 'N');
        // The credit note is stopped by something else: its counter stands at 999999, so there is
        // no further number to give.
        EXPECT_TRUE(has(u.message(), "Se ha excedido el contador de notas de crédito"));
        u.answer("Aceptar");
    });
}

// 250 bills, an invoice and its payment make 252 rows, and 2,500.00 + 116.00 - 16.00 = 2,600.00.
// In the mode for viewing, Alt+P does nothing and the buttons that write are missing, while the
// statement can still be printed.
TEST_P(Clerk, OpenedToViewItShowsALongAccountAndOffersNothingThatWrites) {
    SaveAttempt attempt;
    saved(issueBills("C1", {"Cuotas", today, 1, "V1", planOfBills(2500, 250, today, 1)}, attempt));
    saved(trySaving(inCash({marked(invoice(1), 16)})));
    play(viewAccounts, [](User& u) {
        EXPECT_EQ(u.rows(), 0);
        u.type("C1\n");
        EXPECT_EQ(u.rows(), 252);
        EXPECT_EQ(u.value("Saldo cliente:"), "2,600.00");
        u.press(key::End);
        EXPECT_TRUE(has(u.row(), "PAGxFAC\t000010"));
        u.heading("Débito");
        u.heading("Número");
        u.press(key::Alt + 'P');
        for (const char* caption : {"Incluir", "Modificar", "Cambiar Vcto.", "Totalizar", "Factura"})
            EXPECT_FALSE(u.shows(caption)) << caption;
        EXPECT_TRUE(u.shows("Imp.Edo.Cta."));
        u.press(key::Esc);
        EXPECT_EQ(u.rows(), 0);
        u.press(key::Esc);
    });
}

// A customer is added from the account window and, on the way, a zone from the list of zones.
// After "Aceptar" the account shows the new customer without his code being typed again.
TEST_P(Clerk, ANewCustomerWithANewZoneIsLoadedAtOnce) {
    createTheOthers();
    for (const char* table : {"ENTIDADGEO1", "ENTIDADGEO2", "ENTIDADGEO3"}) {
        const auto region = qv::findTable(table)->make();
        // Writes the same mark into each text column, whatever the table calls it, so the three
        // tables can be filled by one loop. Columns of other types keep what make gave them.
        for (int column = 0; column < std::ssize(region->table().columns); ++column)
            if (region->field(column).isText()) region->field(column).write(noRegion);
        qv::insert(*region);
    }
    play(CuentasPorCobrar, [](User& u) {
        u.click("Incluir");
        u.type("C2\n\nLuisa Mora");
        u.click("Dirección:");
        u.type("Calle 2");
        u.click("Teléfonos:");
        u.type("555");
        u.click("Vendedor:");
        u.type("V1\n");
        u.press(key::F2);
        u.click("Agregar");
        u.type("N\nNorte\n");
        // The second blank form is left with Esc and must store nothing, which is why exactly one
        // zone is counted at the end.
        u.click("Agregar");
        u.press(key::Esc);
        u.shot("cxc-zonas.png");
        u.row("Norte");
        u.type("\n");
        u.click("Aceptar");
        EXPECT_EQ(u.value("Nombre:"), "Luisa Mora");
        u.click("Salir");
    });
    Zonas zon;
    EXPECT_EQ(qv::View(zon).count(), 1);
}

// Settles one given invoice of 1,160.00. The withholdings and the further credit note, 120.00 +
// 30.00 + 10.00, leave 1,000.00; the advance covers 80.00 of it, and the payment is 920.00.
TEST_P(Clerk, PaysOneInvoiceWithItsWithholdingsWorkedOut) {
    const std::string sold = invoice(10);
    // It comes after the sale, so the invoice itself was stored without a withholding and still
    // owes its full total.
    changeCustomer([](ProCliML& pro) { pro.calcimpuesto = true, pro.porretimp = 75; });
    dct->conespecial = dct->activarcomort1 = true;
    saved(trySaving(advanceOf(80)));
    // Without a document the function reports false and opens no window, so it needs no script.
    EXPECT_FALSE(totalpagoCXC_UNO({}, 0));
    play([&] { EXPECT_TRUE(totalpagoCXC_UNO(sold, 1160)); },
         [](User& u) {
             u.screen(1024, 768);
             u.type("170\n");
             told(u, "Retención no puede ser mayor al monto del impuesto.");
             u.type("75%\nSERV\n\n\n\n\n\nSERV\n\n1\n");
             goTo(u, "Pago:");
             EXPECT_EQ(u.value("Pago:"), "1,000.00");
             u.shot("cxc-retenciones.png");
             u.type("\n");
             u.answer("Sí");
             u.type("\n900\n0\n0\n0\n\n5\nCUP\n\n");
             u.shot("cxc-detalle-pago.png");
             u.type("\n");
             EXPECT_EQ(u.focus(), "Clasificador:");
             u.type("\n\n\n");
         });
    EXPECT_EQ(rows(), (Lines{"N/CxFAC 000021 10.00", "N/CxFAC 000030 120.00", "N/CxIMP 000010 IMP 30.00",
                             "N/CxP/A 000020 0.00", "P/AxFAC 000010 80.00", "PAGxFAC 000010 920.00"}));
    // The 920.00 were received as 900.00 and 20.00 in two forms of payment, each with a register
    // row of its own. The 80.00 belong to the advance, which was received earlier.
    EXPECT_EQ(registerRows(), (Lines{"CxC 10 0 900.00", "CxC 10 6 20.00", "N/CxP/A 20 0 80.00"}));
    expectAccount("0.00");
}

// Marks and partial amounts are kept between two runs of the scheduler. 2,320,000.00 + 16.00 are
// scheduled first; the space then takes the 16.00 off again, so the next run starts with
// 2,320,000.00.
TEST_P(Clerk, TheSchedulerKeepsItsMarksUntilItIsFilledAnew) {
    invoice(1);
    invoice(20000);
    play(Programador_de_Cobros, [](User& u) {
        u.screen(1024, 768);
        u.type(" ");
        u.shot("cxc-parametros.png");
        u.click("Aceptar");
        u.type("\n");
        u.click("Todo");
        u.type("\n");
        u.press(key::Down);
        u.type("\n16\n\n");
        EXPECT_EQ(u.value("Total a Cobrar:"), "2,320,016.00");
        u.shot("cxc-programador.png");
        u.type(" ");
        u.click("Salir");
    });
    for (const char* total : {"2,320,000.00", "0.00"})
        play(Programador_de_Cobros, [total](User& u) {
            // Only the last run ticks the box that fills the schedule anew, and with it the marks
            // are gone.
            if (total[0] == '0') u.type(" ");
            u.click("Aceptar");
            EXPECT_EQ(u.value("Total a Cobrar:"), total);
            u.click("Salir");
        });
}

// Sends three reminders while things go wrong: one invoice is paid after it was marked, one
// message is refused by the service, and then the connection gives no answer. A mark goes only
// when its message was sent or is no longer needed.
TEST_P(Clerk, AMessageThatFailsKeepsItsMark) {
    changeCustomer([](ProCliML& pro) { pro.numero_movil = "5551234"; });
    const std::string paidMeanwhile = invoice(1);
    invoice(2);
    invoice(20000);
    std::mutex lock;
    Lines requests;
    // One answer for each request, in order. The first two belong to the first run: one refused,
    // one sent. The empty one is a connection without an answer, and the last lets the remaining
    // message through.
    const Lines answers{tests::httpAnswer("no", "500 Error"), tests::httpAnswer("ok"), "", tests::httpAnswer("ok")};
    const tests::Service service([&](const std::string& request) {
        // The service answers on a thread of its own, so the list is written under the lock. The
        // answer is chosen by the number of requests so far, and at would throw on a fifth one.
        const std::lock_guard guard(lock);
        requests.push_back(host::toUtf8(request));
        std::this_thread::sleep_for(std::chrono::milliseconds(120));
        return answers.at(requests.size() - 1);
    });
    play(SMS_Clientes_CxC, [&](User& u) {
        const auto send = [&u](const char* outcome) {
            u.click("Enviar");
            u.answer("Sí");
            EXPECT_TRUE(has(u.message(), outcome));
            u.answer("Aceptar");
        };
        u.screen(1366, 768);
        u.click("Aceptar");
        u.click("Marcar todos");
        u.shot("cxc-sms.png");
        u.click("Enviar");
        EXPECT_TRUE(has(u.message(), "ServidorSMS"));
        u.answer("Aceptar");
        setting("ServidorSMS", service.url(), "Sistemas");
        // The invoice is already marked on the screen. Its balance has to be read again when
        // sending, or the customer would be reminded of a debt he has paid.
        saved(trySaving(inCash({marked(paidMeanwhile, 116)})));
        send(
            "enviados: 1.|Omitidos por no tener ya saldo o teléfono: 1.|No enviados, que siguen marcados: 1.|Motivo: "
            "el servicio de mensajes lo rechazó");
        EXPECT_TRUE(u.shows("Total mensajes a enviar: 1"));
        send("no hay conexión");
        send("Mensajes enviados: 1.");
        u.click("Salir");
    });
    // Stops the case here if the count is wrong, because the lines below index into the list.
    ASSERT_EQ(requests.size(), 4u);
    EXPECT_TRUE(
        has(requests[1], "|Ud. presenta un saldo no vencido de Bs.F     232.00 factura nro. 000101|4145551234|"));
    // The last request repeats the message that was refused first and then got no answer.
    EXPECT_TRUE(has(requests[3], "Bs.F 2,320,000.00 factura"));
}

// The same number, 555, is given with and without a prefix: C2 has none, so its number is not
// whole. Two messages are sent in all, over two runs, because the first run is cancelled halfway.
TEST_P(Clerk, AFreeTextGoesOnlyToCustomersWithAWholeNumber) {
    for (const auto& [code, prefix] : {std::pair("C2", ""), {"C3", "412"}, {"C4", "416"}, {"..........", "412"}}) {
        ProCliML pro;
        pro.prime();
        pro.tipreg = 1;
        pro.codigo = code;
        pro.nombre = std::string("Cliente ") + code;
        pro.prefijo_movil = prefix;
        pro.numero_movil = "555";
        qv::insert(pro);
    }
    std::atomic<int> requests = 0;
    const tests::Service service([&](const std::string& request) {
        // The bar separates the fields of a request, so the one in the text is sent as a space;
        // with the two beside it, that makes three.
        EXPECT_TRUE(has(request, "|Oferta   hoy|41"));
        // The first request is held back long enough for Esc to be pressed while it is under way.
        // That message still counts as sent, and the next one is not started but keeps its mark
        // for the second run.
        if (++requests == 1) {
            std::this_thread::sleep_for(std::chrono::milliseconds(700));
            pressMeanwhile(key::Esc);
            std::this_thread::sleep_for(std::chrono::milliseconds(500));
        }
        return tests::httpAnswer("ok");
    });
    setting("ServidorSMS", service.url(), "Sistemas");
    play(SMS_Clientes_Libre, [](User& u) {
        u.screen(1024, 768);
        u.type(" ");
        EXPECT_TRUE(u.shows("Total mensajes a enviar: 0"));
        u.click("Marcar todos");
        u.answer("Sí");
        u.click("Enviar");
        told(u, "No indicó ningún mensaje para enviar..");
        u.click("Mensaje:");
        u.type("Oferta | hoy");
        u.shot("cxc-sms-libre.png");
        for (const char* outcome : {"marcados: 1.|Motivo: se canceló el envío", "Mensajes enviados: 1."}) {
            u.click("Enviar");
            u.answer("Sí");
            EXPECT_TRUE(has(u.message(), outcome));
            u.answer("Aceptar");
        }
        u.click("Salir");
    });
    EXPECT_EQ(requests, 2);
}

}  // namespace
}  // namespace shop::receivables
