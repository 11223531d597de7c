/*
 * Drives the payment logic and the saving of a sale against a database, with no window in between.
 * A test writes a header field or a typed text, calls the matching method of Payment, and reads
 * the amounts that this leaves in draft.cpd. Once the parts add up, saveSale stores the sale, and
 * the test reads back its documents, the customer's account and the rows of the register. The
 * typed methods come before the parts are set by hand, because they distribute the payment again.
 * The TaxEntry tests at the end check amounts and rates without a database.
 */
#include <algorithm>
#include <functional>
#include <map>
#include <tuple>

#include "data/tables/cajam.h"
#include "data/tables/tipostar.h"
#include "sales/core/copy.h"
#include "sales/core/vat.h"
#include "tests/support/shop.h"

using qv::Number;

namespace shop::sales {

namespace {

class Payments : public Shop {
  protected:
    /** An invoice of 100.00 and 16.00 of VAT. */
    Payments() {
        add(product("P", 100, 50));
        welcome(draft);
        draft.put(typed(draft, "P", 1));
    }
    // Writes straight to the customer's row, as another till would, and leaves an open Payment as
    // it is. A change made after the Payment was built reaches the test only through code that
    // reads the row again, as credit() and saveSale do.
    static void change(const std::function<void(ProCliML&)>& what) {
        ProCliML pro = customer();
        what(pro);
        qv::update(pro);
    }
    static ProCliML customer() {
        ProCliML pro;
        pro.tipreg = 1;
        pro.codigo = "C1";
        qv::getOrClear(pro);
        return pro;
    }
    /** "FAC 116.00 0.00, PAGxFAC 116.00 0.00": kinds, totals and balances. */
    static std::string summary(const std::string& control) {
        // Each entry begins with its contador, so sorting the texts gives the order of the papers,
        // whatever order the rows came in. This holds up to nine documents, since "10" sorts
        // before "2".
        std::vector<std::string> all;
        for (const CpdocuML& cpd : documentsOf(control))
            all.push_back(std::to_string(cpd.contador) + " " + cpd.tiptran.str() + " " + cpd.montotot.text() + " " +
                          cpd.montosal.text());
        std::ranges::sort(all);
        std::string text;
        for (const std::string& one : all) text += (text.empty() ? "" : ", ") + one;
        return text;
    }

    Draft draft{SaleKind::invoice, rules()};
};

}  // namespace

TEST_P(Payments, TheGlobalDiscountLowersLinesAndTaxes) {
    // The maximum has to be in the customer's row before Payment is built. Ten percent leaves
    // 90.00 and lowers the tax to 14.40, together 104.40.
    change([](ProCliML& pro) { pro.pormaxdesglo = 10; });
    Payment payment(draft);
    payment.montodes = "10%";
    EXPECT_EQ(payment.discountTyped().why(), "");
    EXPECT_EQ(draft.cpd.montotot.text(), "104.40");
    // Without a percent sign the text is an amount: 10.01 of 100.00 is 10.01 %, just above the
    // maximum of 10. A refusal also takes back the discount accepted before, so the total returns
    // to 116.00 and does not stay at 104.40.
    payment.montodes = "10.01";
    EXPECT_EQ(payment.discountTyped().why(),
              "% Descuento no puede ser mayor al asignado al cliente.|El descuento máximo otorgado es de 10%");
    EXPECT_EQ(draft.cpd.montotot.text(), "116.00");
    EXPECT_EQ(payment.montodes, "0.00");
    payment.montodes = "-1";
    EXPECT_NE(payment.discountTyped().why(), "");
    // The amount 10 is exactly the permitted 10 %, so the limit itself is still accepted. The
    // stored line must show the same discount in both forms, 10.00 in money and 10.00 as a
    // percentage.
    payment.montodes = "10";
    EXPECT_EQ(payment.discountTyped().why(), "");
    const SavedSale sale = saveSale(draft);
    ASSERT_TRUE(sale) << sale.refused;
    DetMovML det;
    det.control = sale.control;
    ASSERT_TRUE(qv::first(det, DetMovML::keydet01, 1));
    EXPECT_EQ(
        det.total.text() + " " + det.montoimp.text() + " " + det.montodescuentoglo.text() + " " + det.pordesglo.text(),
        "90.00 14.40 10.00 10.00");
}

TEST_P(Payments, EachWayToPayLeavesItsDocumentsAndBalances) {
    change([](ProCliML& pro) {
        pro.conespecial = true;  // withholds VAT
        pro.porretimp = 75;
        pro.anticipos = 20;
        pro.calcimpuesto = true, pro.porret = 3;
    });
    // Two open advance notes, of 5.00 and 15.00, together make up the 20 in the customer's
    // anticipos. Their numbers differ in length on purpose, "000005" and "0000015", which decides
    // below which of them is used first.
    for (const int balance : {5, 15}) {
        CpdocuML note;
        note.prime();
        note.control = "ANT" + std::to_string(balance);
        note.tipreg = 1;
        note.codigo = "C1";
        note.tiptran = "N/CxP/A";
        note.numref = "00000" + std::to_string(balance);
        note.montosal = note.montotot = balance;
        qv::insert(note);
    }
    Payment payment(draft);
    EXPECT_EQ(draft.cpd.montotot.text(), "104.00");  // less 75 % of 16.00
    // Of the 104.00 that remain after the withheld VAT he pays 100, so 4.00 stay owed. The parts
    // further down have to add up to these 100, not to the total of the invoice.
    draft.cpd.montopag = 100;
    EXPECT_EQ(payment.paidTyped().why(), "");
    EXPECT_EQ(draft.cpd.montosal.text(), "4.00");
    payment.amount(Payment::advance) = 10;
    payment.incomeTax.text = "";  // he withholds nothing
    EXPECT_EQ(payment.incomeTaxTyped().why(), "");
    payment.advanceTyped();
    EXPECT_EQ(payment.followBase().why(), "");
    EXPECT_EQ(draft.cpd.montoret.text(), "0.00");
    payment.incomeTax.text = "2%";  // income tax on a base of 100
    EXPECT_EQ(payment.incomeTaxTyped().why(), "");
    // The base passes through 0, where a percentage yields no tax, and must still come back to
    // 2.00 at 100. The rate is therefore kept apart from the amount it gives. Cash is what
    // remains: 100 less 10 of advance and 2 of income tax is 88.
    for (const int base : {0, 50, 100}) {  // corrected afterwards, it leaves the 2 %
        payment.baseimponible = base;
        EXPECT_EQ(payment.followBase().why(), "");
    }
    EXPECT_EQ(draft.cpd.montoefe.text(), "88.00");
    EXPECT_EQ(payment.checkParts().why(), "No ha indicado el tipo de retención.");
    draft.cpd.codret = "R1";
    // Cash 30, card 18, advance 10 and income tax 2 make 60 of the 100 paid. The missing 40 is
    // first reported as a difference, then given by rest() as the part to finance.
    payment.amount(Payment::cash) = 30;
    payment.amount(Payment::card) = 18;
    draft.cpd.numtar = "1234";
    draft.cpd.codtar = "VISA";
    EXPECT_EQ(payment.checkParts().why(), "Diferencia en la distribución del pago. Verifique.");
    EXPECT_EQ(payment.rest(Payment::financed).plain(), "40");
    payment.amount(Payment::financed) = 40;
    draft.financing.fecha = draft.rules.date;
    draft.financing.descripgir = "Financiamiento";
    // The bills carry 45 although the credit note for the financed part is 40. The interest raises
    // what the customer owes on bills but pays nothing on the invoice.
    draft.financing.bills = planOfBills(45, 2, draft.rules.date + 30, 30);  // with interest
    draft.cpd.fecvenc = draft.rules.date + 30;
    EXPECT_EQ(payment.checkParts().why(), "");

    const SavedSale sale = saveSale(draft);
    ASSERT_TRUE(sale) << sale.refused;
    // Cash and card share one payment of 48.00, while the other parts and the withheld VAT get a
    // paper each. 48, 10, 2, 40 and 12 make 112.00, which leaves the 4.00 of the invoice.
    EXPECT_EQ(summary(sale.control),
              "1 FAC 116.00 4.00, 2 PAGxFAC 48.00 0.00, 3 P/AxFAC 10.00 0.00, 4 N/CxIMP 2.00 0.00, "
              "5 N/CxFAC 40.00 0.00, 6 N/CxRET 12.00 0.00");
    CpdocuML bill;
    bill.tipreg = 1;
    bill.codigo = "C1";
    bill.tiptran = "GIRO";
    const std::vector<CpdocuML> bills = rowsOf(bill, CpdocuML::keycpd03, 3);
    ASSERT_EQ(bills.size(), 2u);
    EXPECT_EQ(bills[0].numref.str() + " " + bills[0].montosal.text(), "1/2 22.50");
    EXPECT_EQ(bills[0].controlgir, sale.control);

    const ProCliML pro = customer();
    // The debit side is the invoice of 116.00 and the bills of 45.00. The credit side is the
    // 112.00 of the papers above.
    EXPECT_EQ(pro.montodeb.text(), "161.00");  // invoice and bills
    EXPECT_EQ(pro.montocre.text(), "112.00");  // paid and withheld
    EXPECT_EQ(pro.anticipos.text(), "10.00");
    const auto balanceOfNote = [](const char* control) {
        CpdocuML note;
        note.control = control;
        qv::get(note);
        return note.montosal.text();
    };
    // The notes are used in the order of their numbers as text. The one of 15.00 comes first,
    // gives the whole 10.00 and keeps 5.00, and the one of 5.00 is not touched.
    EXPECT_EQ(balanceOfNote("ANT5") + " " + balanceOfNote("ANT15"), "5.00 5.00");  // "000005" sorts after "0000015"
    CajaM cam;
    cam.codcaja = "CAJA1";
    std::vector<std::string> collected;
    for (const CajaM& row : rowsOf(cam, CajaM::keycajm03, 1))
        collected.push_back(std::to_string(row.tipocobro) + ":" + row.montocobrado.text());
    std::ranges::sort(collected);
    EXPECT_EQ(collected, (std::vector<std::string>{"0:30.00", "2:18.00"}));
}

TEST_P(Payments, OnlyMoneyThatWasHandedOverGivesChange) {
    change([](ProCliML& pro) { pro.calcimpuesto = true, pro.porret = 2, pro.anticipos = 500; });
    Payment payment(draft);
    // From 200 paid for 116.00 the change is 84.00, but only 83 of it came as cash. The other 117
    // is an advance, withheld tax or financing, from which nothing can be handed back, so one unit
    // short is enough to refuse. saveSale repeats the check with the same words, so setting the
    // parts directly does not get past it.
    for (const Payment::Part part : {Payment::advance, Payment::withheld, Payment::financed}) {
        draft.cpd.montopag = 200;
        EXPECT_EQ(payment.paidTyped().why(), "");
        EXPECT_EQ(draft.cpd.cambio.text(), "84.00");
        payment.amount(part) = 117;
        payment.amount(Payment::cash) = 83;
        EXPECT_TRUE(checkChange(draft.cpd).refused()) << part;
        EXPECT_EQ(saveSale(draft).refused, checkChange(draft.cpd).why()) << part;
    }
    // Distributes the 200 again, which clears the 117 and 83 of the last pass. With 116 from the
    // advance, no income tax is offered although the customer has a rate of 2 %, and the 84.00 of
    // cash just covers the change.
    std::ignore = payment.paidTyped();
    payment.amount(Payment::advance) = 116;
    payment.offerIncomeTax();
    EXPECT_EQ(draft.cpd.montoret.text() + " " + draft.cpd.montoefe.text(), "0.00 84.00") << "the advance pays it all";
    EXPECT_TRUE(saveSale(draft));
}

TEST_P(Payments, InstrumentsReachTheRegisterAsWhatTheyAre) {
    // The register's tipocobro for an instrument is its funcion plus one: 5 is stored as 6 and 2
    // as 3. The values below it belong to cash, cheque and card, as the next tests show.
    for (const auto& [code, function] : {std::pair("CUPON", 5), std::pair("DEP", 2)}) {
        TiposTar tar;
        tar.codtar = code;
        tar.funcion = static_cast<std::uint8_t>(function);
        qv::insert(tar);
    }
    Payment payment(draft);
    payment.clearFrom(Payment::cash);
    payment.amount(Payment::instrument1) = 100;
    payment.amount(Payment::instrument2) = 16;
    draft.cpd.codtarinstru1 = "CUPON";
    draft.cpd.codtarinstru2 = "DEP";
    const SavedSale sale = saveSale(draft);
    ASSERT_TRUE(sale) << sale.refused;
    CajaM cam;
    cam.codcaja = "CAJA1";
    std::map<int, std::string> collected;
    for (const CajaM& row : rowsOf(cam, CajaM::keycajm03, 1)) collected[row.tipocobro] = row.montocobrado.text();
    EXPECT_EQ(collected, (std::map<int, std::string>{{3, "16.00"}, {6, "100.00"}}));
}

TEST_P(Payments, ChangeForACardOrChequeLeavesTheRegisterInCash) {
    draft.rules.followsCash = true;
    Payment payment(draft);
    draft.cpd.montopag = 200;
    EXPECT_EQ(payment.paidTyped().why(), "");
    // The typed payment proposes its own distribution, so it is emptied before card and cheque
    // take the whole 200. No cash came in, yet 84.00 of change go out, which is why the register
    // gets a negative cash row. The three rows still add up to the 116.00 of the sale.
    payment.clearFrom(Payment::cash);
    payment.amount(Payment::card) = 150;
    payment.amount(Payment::cheque) = 50;
    const SavedSale sale = saveSale(draft);
    ASSERT_TRUE(sale) << sale.refused;
    CajaM cam;
    cam.codcaja = "CAJA1";
    std::map<int, std::string> collected;
    for (const CajaM& row : rowsOf(cam, CajaM::keycajm03, 1)) collected[row.tipocobro] = row.montocobrado.text();
    EXPECT_EQ(collected, (std::map<int, std::string>{{0, "-84.00"}, {1, "50.00"}, {2, "150.00"}}));
    ASSERT_EQ(sale.cashFlow.size(), 1u) << "the drawer counts it, too";
    EXPECT_EQ(sale.cashFlow[0].description + sale.cashFlow[0].amount.text(), "Salida de efectivo en caja.84.00");

    // With a discount of 100 % the total is zero, and the cheque of 50 comes back entirely as
    // cash. This sale has no amount of its own that could carry the change into the register.
    change([](ProCliML& pro) { pro.pormaxdesglo = 100; });
    Draft gift(SaleKind::invoice, rules());
    welcome(gift);
    gift.put(typed(gift, "P", 1));
    Payment nothing(gift);
    nothing.montodes = "100%";
    EXPECT_EQ(nothing.discountTyped().why(), "");
    gift.cpd.montopag = 50;
    EXPECT_EQ(nothing.paidTyped().why(), "");
    nothing.clearFrom(Payment::cash);
    nothing.amount(Payment::cheque) = 50;
    ASSERT_TRUE(saveSale(gift));
    Money left;
    // Adds up the cash rows instead of using a map by tipocobro, which would keep just the last of
    // them. The first sale left -84.00 and this one -50.00.
    for (const CajaM& row : rowsOf(cam, CajaM::keycajm03, 1))
        left += row.tipocobro ? Number() : Number(row.montocobrado);
    EXPECT_EQ(left.text(), "-134.00") << "also when the goods cost nothing";
}

TEST_P(Payments, AdvancesThatAnotherTillUsedStopTheSale) {
    change([](ProCliML& pro) { pro.anticipos = 116; });
    Payment payment(draft);
    payment.clearFrom(Payment::advance);
    payment.amount(Payment::advance) = 116;
    // The advance was enough when it was entered and is not when the sale is saved. The refusal
    // has to undo everything: stock, account and number stay as they were, and the draft keeps its
    // line so that the cashier can pay in another way.
    change([](ProCliML& pro) { pro.anticipos = 100; });
    const SavedSale sale = saveSale(draft);
    EXPECT_NE(sale.refused.find("anticipos"), std::string::npos) << sale.refused;
    EXPECT_EQ(customer().anticipos.text(), "100.00");
    EXPECT_EQ(stored("P").existencia.text(), "50.000");
    EXPECT_EQ(draft.lines().size(), 1u);
    std::ignore = payment.paidTyped();
    EXPECT_EQ(saveSale(draft).number, "000100");  // no number was lost
}

TEST_P(Payments, CreditIsAskedOfTheDatabaseAsItIsNow) {
    Payment payment(draft);
    draft.cpd.montopag = 16;
    std::ignore = payment.paidTyped();
    EXPECT_EQ(payment.credit(), Payment::Credit::fine);
    // The limit includes this sale: 50 of old debt and the 100 still owed are exactly 150 and
    // pass, while one cent more does not. The same Payment answers differently each time because
    // credit() reads the customer again.
    change([](ProCliML& pro) { pro.limitecre = 150, pro.montodeb = 50; });
    EXPECT_EQ(payment.credit(), Payment::Credit::fine);
    change([](ProCliML& pro) { pro.montodeb = Number::of("50.01"); });
    EXPECT_EQ(payment.credit(), Payment::Credit::aboveLimit);
    change([](ProCliML& pro) { pro.percredito = false; });
    EXPECT_EQ(payment.credit(), Payment::Credit::customerHasNone);
    // credit() only reports. The sale is saved although the last answer was customerHasNone, so
    // whoever calls saveSale has to act on the answer first.
    const SavedSale sale = saveSale(draft);
    ASSERT_TRUE(sale) << sale.refused;
    EXPECT_EQ(summary(sale.control), "1 FAC 116.00 100.00, 2 PAGxFAC 16.00 0.00");
    CpdocuML invoice;
    invoice.control = sale.control;
    qv::get(invoice);
    EXPECT_EQ(invoice.tipofactura, "CREDITO");
}

TEST_P(Payments, TheShortWindowSellsForCashOnly) {
    change([](ProCliML& pro) { pro.conespecial = true, pro.porretimp = 75; });
    // In this form Payment leaves out the VAT that the customer would withhold, so the total stays
    // at 116.00 instead of 104.00. A payment below the total is refused and set back to the full
    // amount, since nothing may remain owed.
    Payment payment(draft, true);
    EXPECT_EQ(draft.cpd.montotot.text(), "116.00");
    draft.cpd.montopag = 115;
    EXPECT_NE(payment.paidTyped().why(), "");
    EXPECT_EQ(draft.cpd.montopag.text(), "116.00");
    payment.montodes = "50%";  // whatever the customer's maximum
    EXPECT_EQ(payment.discountTyped().why(), "");
    EXPECT_EQ(draft.cpd.montotot.text(), "58.00");
    draft.rules.keepsMaximum = true;  // for whom this is not the usual window
    payment.montodes = "50%";
    EXPECT_TRUE(payment.discountTyped().refused());
    EXPECT_EQ(draft.cpd.montotot.text(), "116.00");
}

TEST_P(Payments, ALowerVatEndsWithTheWindowThatGaveIt) {
    draft.rules.reducedVat = true;
    draft.rules.reducedUpTo[0] = 100;
    {
        // The lower rate lives as long as this object. Inside the block the tax is 8.00, and
        // leaving the block brings back 16.00 without a further call.
        ReducedVat reduced(draft);
        ASSERT_TRUE(reduced.offered());
        reduced.apply();
        EXPECT_EQ(draft.totals().total().text(), "108.00");
        EXPECT_EQ(draft.puntosrebajaiva, 3);
    }
    EXPECT_EQ(draft.totals().total().text(), "116.00");
    draft.rules.reducedUpTo[0] = Number::of("99.50");
    draft.rules.reducedUpTo[1] = 200;
    EXPECT_FALSE(ReducedVat(draft).offered());  // between the first limit and one above it
}

TEST_P(Payments, AHeldSaleKeepsNoLowerVat) {
    draft.rules.reducedVat = true;
    draft.rules.reducedUpTo[0] = 100;
    ReducedVat reduced(draft);
    reduced.apply();
    // Payment takes over the lowered total, but the held document is stored with the normal
    // 116.00. The ReducedVat object is still alive at the last check, so it is the copy that
    // brings back the normal rate, not the end of the scope.
    Payment payment(draft);
    EXPECT_EQ(draft.cpd.montotot.text(), "108.00");
    CpdocuML held;
    held.control = holdSale(draft).control;
    ASSERT_TRUE(qv::get(held));
    EXPECT_EQ(held.montotot.text(), "116.00");
    copyDocument(draft, held, Source::held, false);
    EXPECT_EQ(draft.totals().total().text(), "116.00");
}

TEST_P(Payments, BillsAddUpToTheirTotal) {
    // Each bill is rounded to cents and the last one takes the difference, here one cent. The due
    // dates step by 30 days, not by months: 31 March, 30 April, 30 May.
    const std::vector<TEMPGIROS> bills = planOfBills(100, 3, qv::Date(2024, 3, 31), 30);
    ASSERT_EQ(bills.size(), 3u);
    EXPECT_EQ(bills[0].montobru.text() + " " + bills[1].montobru.text() + " " + bills[2].montobru.text(),
              "33.33 33.33 33.34");
    EXPECT_EQ(bills[1].numdoc, "2/3");
    EXPECT_EQ(bills[2].fecvenc, qv::Date(2024, 5, 30));
}

/** Anything above the tax would be a gift: the sale is paid, and nothing enters the register. */
TEST_P(Payments, WhoMayNotWriteCreditNotesTakesOnlyTheTaxThatIsWithheld) {
    change([](ProCliML& pro) { pro.calcimpuesto = true, pro.porret = 2; });
    const char* refused =
        "Puede registrar hasta 2.32 de retención de ISLR, según la tasa del cliente."
        "|Para rebajar más se necesita el permiso de notas de crédito.";
    // The restricted pass comes first because its save is refused and leaves the draft usable. The
    // second pass lifts the restriction, and the draft is saved with that setting after the loop.
    // The limit of 2.32 is 2 % of the 116.00, while a refused entry falls back to the 2.00 that
    // the rate gives on the base.
    for (const bool only : {true, false}) {
        draft.rules.onlyTaxWithheld = only;
        Payment payment(draft);
        draft.cpd.montopag = 200;  // the change that this gives raises no limit
        std::ignore = payment.paidTyped();
        payment.incomeTax.text = "100%";
        EXPECT_EQ(payment.incomeTaxTyped().why(), only ? refused : "");
        EXPECT_EQ(draft.cpd.montoret.text(), only ? "2.00" : "100.00");
        payment.payAll();
        payment.amount(Payment::withheld) = 100;  // whatever a window let through
        payment.amount(Payment::cash) = 16;
        if (only) { EXPECT_EQ(saveSale(draft).refused, refused); }
    }
    EXPECT_TRUE(saveSale(draft));
}

TEST(TaxEntry, TakesAmountsAndRates) {
    const struct {
        const char *typed, *base, *outcome;
        const char* rate = "16";  // the present one
    } cases[] = {
        {"8%", "1000", "80.00 8.00 "},
        {"%8", "1000", "80.00 8.00 "},
        {"80", "1000", "80.00 8.00 "},
        {"0.05", "0.33", "0.05 16.00 "},            // what the rate gives, rounded, keeps that rate
        {"5.05", "31.55", "5.05 16.00 ", "17.43"},  // a whole percentage, where one gives the amount
        {"3.79", "5.05", "3.79 75.00 "},
        {"5.50", "31.55", "5.50 17.43 "},
        {"1,000.01", "1000", "0.00 0.00 Impuesto no puede ser mayor al monto neto de la transacción."},
        {"120%", "1000", "0.00 0.00 % Impuesto no puede ser mayor al 100 %."},
        {"-5", "1000", "0.00 0.00 El monto no puede ser negativo."},
        {"diez", "1000", "0.00 0.00 Indique un monto (10) o un porcentaje (10%)."},
    };
    for (const auto& each : cases) {
        // The typed text is tried against the present rate, then against a whole percentage, and
        // at last the quotient is taken. For 5.05 of 31.55 the present 17.43 % would give 5.50,
        // but 16 % gives 5.05. For 5.50 neither 17 % (5.36) nor 18 % (5.68) fits. A refused entry
        // leaves amount and rate at zero.
        TaxEntry tax{each.typed, 0, Number::of(each.rate)};
        const std::string why = tax.typed(Number::of(each.base), Number::of(each.base)).why();
        EXPECT_EQ(tax.amount.text() + " " + tax.rate.text() + " " + why, each.outcome);
    }
}

/** At whichever rate the invoice is taxed. */
TEST(TaxEntry, AcceptsTheVatThatACustomerUsuallyWithholds) {
    for (const bool reduced : {false, true}) {
        CpdocuML invoice;
        invoice.montobru = invoice.montosub = 1000;
        (reduced ? invoice.montoimpr : invoice.montoimp) = 80;
        (reduced ? invoice.baseimponibler : invoice.baseimponibleiva) = 1000;
        TaxEntry withheld;
        // 75 % of 80.00 proposes 60.00. The customer may withhold another amount, but not more
        // than the tax itself, so 80.01 is refused by one cent. The tax has to be found in
        // whichever pair of fields the invoice uses.
        withheld.propose(80, 75);
        EXPECT_EQ(vatWithheldTyped(withheld, invoice, 75).why(), "");
        EXPECT_EQ(withheld.text, "60.00");
        withheld.text = "80.01";
        EXPECT_EQ(vatWithheldTyped(withheld, invoice, 75).why(), "Retención no puede ser mayor al monto del impuesto.");
    }
}

ON_BOTH_DATABASES(Payments);

}  // namespace shop::sales
