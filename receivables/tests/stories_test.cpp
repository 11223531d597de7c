/*
 * Follows documents of the receivables from sale or entry to the last payment, on both databases.
 * Each test makes documents, settles them by receipts, notes or bills, and compares the stored
 * rows, the register, the account and the printed papers with literal amounts. The numbers in
 * those texts follow from the order of the savings, so a saving that is added or moved changes the
 * expected rows after it. Changes to dct, glo or the customer in the middle of a test hold for all
 * its later steps.
 */
#include <array>

#include "data/company/company.h"
#include "data/documents/last_document.h"
#include "data/tables/hisprocli.h"
#include "receivables/tests/office.h"
#include "reports/documents.h"
#include "runtime/store/sql.h"
#include "sales/core/goods_return.h"

namespace shop::receivables {
namespace {

using qv::Number;

class Stories : public Office {
  protected:
    // Reads the first month only. The empty text means that there is no row at all, which is not
    // the same as a month with 0.00.
    static std::string paidInStatistics() {
        HisProCLi month;
        qv::View months(month);
        return months.next() ? month.cobpag.text() : "";
    }
    // The first bill is due 30 days from today and the others 30 days apart. Three bills from 10
    // March 2026 therefore end on 8 June.
    static Financing planOf(const Number& total, int count) {
        return {"Cuotas", today, 30, "V1", planOfBills(total, count, today + 30, 30)};
    }
    static EnteredDocument entered(EnteredDocument::Kind kind, const Number& amount) {
        EnteredDocument document(kind);
        document.begin(customer());
        document.number = "A-7";
        document.description = "Flete";
        document.amount = amount;
        // Called after the amount is set, because it works out base and VAT from it: a debit note
        // of 500 comes to 580. A test that changes inBook afterwards keeps these taxes unless it
        // calls proposeBase().
        EXPECT_EQ(document.amountTyped().why(), "");
        return document;
    }
    // Serves all savings of a test, one after another; a new document after a successful saving is
    // stored as a new one.
    SaveAttempt attempt;
};
ON_BOTH_DATABASES(Stories);

TEST_P(Stories, OneInvoiceIsSettledByMoneyAdvanceAndWithholdings) {
    const std::string sold = invoice(10);
    saved(trySaving(advanceOf(100)));
    const CpdocuML second = saved(trySaving(advanceOf(50)));
    EXPECT_EQ(lastDocument(lastCreditNote), second.control.str());
    expectAccount("1160.00", "150.00");

    Receipt receipt = inCash({marked(sold, 1000)});
    // The deductions are 120 of advance, 30 of income tax, 120 of VAT and two further notes of 10
    // and 20, together 300. The four kinds of money below bring the other 700, which makes the
    // 1000 that are marked.
    receipt.deductions = {120,
                          30,
                          1000,
                          3,
                          "SERV",
                          {120, 1000, 75, false, {}},
                          {{10, 1000, 1, true, "Timbre"}, {}, {20, 1000, 2, false, "Municipal"}}};
    CpdocuML& split = receipt.split;
    split.montoefe = 100;
    split.montoche = 200, split.numche = "77", split.codbanco = "B1";
    split.montotar = 250, split.numtar = "4111", split.codtar = "VISA";
    split.montoinstru1 = 150, split.codtarinstru1 = "CUP";
    const CpdocuML payment = saved(trySaving(receipt));

    // The 120 of advance use up the older note of 100 and take 20 from the second, which keeps 30.
    // The municipal note follows the two advances as 000022, while the stamp follows the VAT note
    // as 000031: the flag in each further deduction chooses the series.
    EXPECT_EQ(rows(), (Lines{"N/CxFAC 000022 20.00", "N/CxFAC 000030 120.00", "N/CxFAC 000031 10.00",
                             "N/CxIMP 000010 IMP 30.00", "N/CxP/A 000020 0.00", "N/CxP/A 000021 30.00",
                             "P/AxFAC 000010 120.00", "PAGxFAC 000010 700.00"}));
    // Only real money is here, one line for each kind. The advances were registered when they were
    // taken, and using them adds nothing.
    EXPECT_EQ(registerRows(), (Lines{"CxC 10 0 100.00", "CxC 10 1 200.00", "CxC 10 2 250.00", "CxC 10 6 150.00",
                                     "N/CxP/A 20 0 100.00", "N/CxP/A 21 0 50.00"}));
    expectAccount("160.00", "30.00");
    // The 150 taken in advance and the whole 1000 of the receipt, deductions included.
    EXPECT_EQ(paidInStatistics(), "1150.00");
    EXPECT_EQ(lastDocument(lastReceipt), payment.control.str());
    EXPECT_EQ(company().nroinirec, 11);

    const CpdocuML paid = document(sold), stored = document(payment.control.str()), vat = rowOf("N/CxFAC", "000030");
    EXPECT_EQ(paid.totcontador, 2);
    EXPECT_TRUE(paid.fecultimopago == today && !paid.marca && !paid.montopag);
    EXPECT_EQ(stored.descrip2.str(), "Pago a factura 000100");
    // The receipt earns that part of the invoice's commission which it settles, here 1000 of 1160.
    EXPECT_EQ(stored.comiscob.text(), Money(paid.comiscob * 1000 / 1160).text());
    EXPECT_TRUE(stored.contador == 2 && stored.montopa == 120 && stored.montoret == 30 && stored.funcion1 == 5 &&
                stored.idcajero == "CAJA1");
    EXPECT_EQ(vat.descrip1.str(), "N/C Retención sobre IVA 000030");
    EXPECT_TRUE(!vat.afectalibro && vat.comoretimp && vat.nrocomret == "30" && vat.porretimp == 75 && vat.porimp == 16);
    EXPECT_TRUE(rowOf("N/CxFAC", "000022").afectalibro);
    EXPECT_EQ(customer().fecha1s.str(), "20260310");

    createTheOthers();
    const std::string paper = paperOf(payment);
    // 180.00 is all that was deducted apart from the advance: 30, 120, 10 and 20. With 700 in
    // money and 120 of advance it makes the 1,000.00.
    for (const char* text : {"000010", "1,000.00", "700.00", "180.00", "Cheque 77"}) EXPECT_TRUE(has(paper, text));
    // The row of the advance leads to the same receipt as the row of the payment, so either prints
    // one and the same paper.
    EXPECT_EQ(paperOf(rowOf("P/AxFAC", "000010")), paper);
    // The statement sets the 30 of advances against the 160 that are owed.
    EXPECT_TRUE(
        has(printed([](reports::PrintRequest request) { reports::printStatement(1, "C1", request); }), "130.00"));
}

TEST_P(Stories, SeveralDocumentsOfEachKindShareOneReceipt) {
    const std::string sold = invoice(1);
    const CpdocuML note = saved(saveEntered(entered(EnteredDocument::debitNote, 500), attempt));
    // 100 does not divide by three, so the last bill takes the rest: 33.33, 33.33 and 33.34.
    const CpdocuML bill = saved(issueBills("C1", planOf(100, 3), attempt));
    expectAccount("796.00");
    const CpdocuML payment =
        saved(trySaving(inCash({marked(sold, 116), marked(note.control, 80), marked(bill.control, 30)})));
    // One receipt writes a row for each document, all under 000010. Their 116, 80 and 30 are a
    // single line of 226.00 in the register, since it was one payment.
    EXPECT_EQ(rows(), (Lines{"GIRO 1/3 33.33", "GIRO 2/3 33.33", "GIRO 3/3 33.34", "N/D 000050 580.00",
                             "PAGxFAC 000010 116.00", "PAGxGIRO 000010 30.00", "PAGxN/D 000010 80.00"}));
    EXPECT_EQ(registerRows(), Lines{"CxC 10 0 226.00"});
    // All bills of a plan carry the same controlgir, by which they are found together.
    EXPECT_EQ(rowOf("GIRO", "3/3").controlgir.str(), bill.controlgir.str());
    EXPECT_EQ(rowOf("GIRO", "3/3").fecvencs.str(), "20260608");
    expectAccount("570.00");
    createTheOthers();
    for (const char* text : {"Giro 1/3", "Factura 000100", "226.00"}) EXPECT_TRUE(has(paperOf(payment), text));
    EXPECT_FALSE(has(paperOf(payment), "Total aplicado"));
    EXPECT_TRUE(has(paperOf(note), "580.00"));
    EXPECT_TRUE(has(paperOf(bill), "33.34"));
}

TEST_P(Stories, AReceiptWithoutMoneyLeavesTheRegisterAloneAndStillPrints) {
    const std::string sold = invoice(2);
    saved(trySaving(advanceOf(100)));
    Receipt byAdvance = inCash({marked(sold, 100)});
    byAdvance.split.montoefe = 0;
    byAdvance.deductions.advance = 100;
    const CpdocuML first = saved(trySaving(byAdvance));
    Receipt byVat = inCash({marked(sold, 24)});
    byVat.split.montoefe = 0;
    byVat.deductions.vat.amount = 24;
    // With nothing but withheld VAT there is no payment row to store, so the receipt comes back in
    // `unstored`. It has its number 000011 all the same, and can be printed from this record
    // alone.
    const CpdocuML onlyTax = trySaving(byVat).unstored.value();
    EXPECT_EQ(onlyTax.numdoc.str(), "000011");
    Receipt byNote = inCash({marked(sold, 8)});
    byNote.mode = Receipt::creditNote;
    byNote.withoutMoney = true;
    EXPECT_EQ(saved(trySaving(byNote)).montoefe.text(), "0.00");
    // No row has the number 000011: the VAT note is the only trace of that receipt. 232 less 100,
    // 24 and 8 leaves the 100.00 checked below.
    EXPECT_EQ(rows(),
              (Lines{"N/CxFAC 000021 8.00", "N/CxFAC 000030 24.00", "N/CxP/A 000020 0.00", "P/AxFAC 000010 100.00"}));
    EXPECT_EQ(registerRows(), Lines{"N/CxP/A 20 0 100.00"});
    expectAccount("100.00");
    createTheOthers();
    for (const char* text : {"000010", "Factura 000100", "Anticipo", "100.00"}) EXPECT_TRUE(has(paperOf(first), text));
    EXPECT_TRUE(has(paperOf(rowOf("N/CxP/A", "000020")), "100.00")) << "an advance prints as it was taken";
    const std::string taxPaper =
        printed([&](reports::PrintRequest request) { reports::printUnstoredReceipt(onlyTax, std::move(request)); });
    EXPECT_TRUE(has(taxPaper, "24.00"));
    EXPECT_EQ(taxPaper.find("SON"), std::string::npos) << "there is no amount to say in words:\n" << taxPaper;
}

TEST_P(Stories, ACreditNoteTakesItsShareOfTheVatAndItsSeriesFromTheBox) {
    const std::string first = invoice(10), second = invoice(1);
    CreditNote note;
    note.customer = customer();
    note.terms = terms();
    note.documents = {marked(first, 290)};
    note.proposeVat();
    const CpdocuML part = saved(saveCreditNote(note, attempt));
    // 290 is a quarter of the invoice of 1160, so the note takes a quarter of its base of 1000 and
    // of its VAT of 160.
    EXPECT_TRUE(part.baseimponibleiva == 250 && part.montoimp == 40 && part.porimp == 16 && !part.totalexentas);
    EXPECT_TRUE(!part.afectalibro && part.codven == "V1" && part.nrocomret == "000030");

    // From here the whole amount is a tax that was withheld: it goes to montoretimp, and the note
    // has neither a VAT nor an exempt part of its own.
    note.asWithholding = true;
    note.documents = {marked(first, 120)};
    const CpdocuML withheld = saved(saveCreditNote(note, attempt));
    EXPECT_TRUE(withheld.comoretimp && withheld.montoretimp == 120 && !withheld.montoimp && !withheld.totalexentas);

    note.inBook = note.asWithholding = false;
    note.documents = {marked(first, 50), marked(second, 16)};
    // afectalibro is set when the note stays out of the tax book, the reverse of inBook. Such a
    // note is also numbered from 000020 and not from 000030.
    EXPECT_TRUE(saved(saveCreditNote(note, attempt)).afectalibro);
    // As a receipt the same object writes a PAGxFAC row with a receipt number, yet the register
    // below stays empty.
    note.asReceipt = true;
    note.documents = {marked(second, 100)};
    saved(saveCreditNote(note, attempt));
    EXPECT_EQ(rows(), (Lines{"N/CxFAC 000020 16.00", "N/CxFAC 000020 50.00", "N/CxFAC 000030 290.00",
                             "N/CxFAC 000031 120.00", "PAGxFAC 000010 100.00"}));
    EXPECT_EQ(registerRows(), Lines{});
    // Notes count as collected too: 290, 120, 50, 16 and 100.
    EXPECT_EQ(paidInStatistics(), "576.00");
    expectAccount("700.00");
    createTheOthers();
    EXPECT_TRUE(has(paperOf(part), "16 %  de 250.00"));
    EXPECT_FALSE(has(paperOf(withheld), "Retenido por el cliente")) << "that is what it is about";
}

TEST_P(Stories, ANoteOverAllThatIsOwedTakesBackTheVatOfEachRate) {
    createTheOthers();
    for (const auto& [code, price, vat] :
         {std::tuple("A", "99.90", 16), {"B", "99.95", 8}, {"D", "199.90", 8}, {"E", "77.70", 0}, {"F", "333", 16}}) {
        InventML inv = product(code, Number::of(price), 100, vat);
        // A product with a rate of 0 is marked as exempt, so its price must end up in the last of
        // the five amounts.
        inv.exento = !vat;
        inv.imppor2 = inv.codpro == "F" ? 10 : 0;
        add(std::move(inv));
    }
    // Each tax is rounded before it is added. For A the VAT is 15.98 and 75 % of it is 11.99, so
    // two invoices have 23.98 withheld, not the 23.97 that 75 % of 31.96 would give.
    const struct {
        std::vector<std::vector<const char*>> invoices;
        bool withholds, secondTax;
        const char* taxes;  // bases, VAT, second tax, withheld and exempt, as the window and the rows have them
    } cases[] = {
        {{{"D"}}, false, false, "199.90 15.99 0.00 0.00 0.00"},
        {{{"A", "B", "E"}}, false, false, "199.85 23.98 0.00 0.00 77.70"},
        {{{"F"}, {"F"}}, false, false, "666.00 106.56 0.00 0.00 0.00"},
        {{{"A"}}, true, false, "99.90 15.98 0.00 11.99 0.00"},
        {{{"A"}, {"A"}}, true, false, "199.80 31.96 0.00 23.98 0.00"},
        {{{"F"}}, false, true, "333.00 53.28 33.30 0.00 0.00"},
    };
    for (const auto& [invoices, withholds, secondTax, taxes] : cases) {
        // Put back for each case, since the one before may have left the customer withholding.
        changeCustomer([](ProCliML& pro) { pro.conespecial = false; });
        if (withholds) changeCustomer([](ProCliML& pro) { pro.conespecial = true, pro.porretimp = 75; });
        CreditNote note;
        for (const std::vector<const char*>& goods : invoices) {
            SaleRules taxed = rules();
            taxed.tax2 = secondTax;
            Draft draft(SaleKind::invoice, taxed);
            welcome(draft);
            for (const char* code : goods) draft.put(typed(draft, code, 1));
            Payment payment(draft);
            draft.cpd.montopag = 0;
            EXPECT_EQ(payment.paidTyped().why(), "");
            const CpdocuML invoice = document(saveSale(draft).control);
            // Marks all that is owed, which is already less the withheld VAT: invoice A totals
            // 115.88 and leaves 103.89.
            note.documents.push_back(marked(invoice.control.str(), invoice.montosal));
        }
        note.customer = customer();
        note.terms = terms();
        note.proposeVat();
        // The proposal must show the first two amounts before anything is saved; the stored rows
        // are compared with all five further down.
        const std::string shown = note.base.text() + " " + note.vat.amount.text() + " ";
        EXPECT_TRUE(std::string_view(taxes).starts_with(shown)) << shown;
        AmountParts sum;
        const CpdocuML first = saved(saveCreditNote(note, attempt));
        for (const OpenItem& item : note.documents) {
            CpdocuML row;
            // A note over several documents has one row for each, under the same number. The
            // document's key and that number together pick out the right one. value() throws if a
            // row cannot be taken apart again.
            qv::View rows(row, CpdocuML::keycpd11);
            for (rows.only(row.controldoc, item.control).only(row.numdoc, first.numdoc); rows.next();)
                sum += AmountParts::ofNote(row).value();
        }
        EXPECT_EQ(sum.base().text() + " " + sum.vat().text() + " " + sum.tax2.text() + " " + sum.withheld.text() + " " +
                      sum.exempt.text(),
                  taxes);
        // The paper names a percentage only when the whole base lies in one rate; with A and B
        // there are 16 % and 8 %, and it names the base alone.
        const bool oneRate = sum.rates[sum.firstRate()].base == sum.base();
        EXPECT_TRUE(has(paperOf(first), (oneRate ? "%  de " : " de ") + sum.base().text()));
        const std::string told = "Retenido por el cliente:\t" + sum.withheld.text();
        EXPECT_EQ(static_cast<bool>(has(paperOf(first), told)), withholds) << paperOf(first);
        EXPECT_EQ(static_cast<bool>(has(paperOf(first), first.descrip2.str())), invoices.size() == 1)
            << "the concept names the only document, or none";
    }
}

TEST_P(Stories, EnteredDocumentsRaiseTheTotalsAndSettleWhatIsWithheld) {
    changeCustomer([](ProCliML& pro) { pro.conespecial = true, pro.porretimp = 100; });
    glo->imppor = 12;  // the rate of last year, which the station does not have any more
    EnteredDocument debit = entered(EnteredDocument::debitNote, 500);
    // Changed after the amount was typed, so the VAT already proposed stays: 580 in all, of which
    // he withholds the whole 80, leaving 500.
    debit.inBook = false;
    const CpdocuML note = saved(saveEntered(debit, attempt));
    EXPECT_TRUE(note.afectalibro && note.montosal == 500 && note.nrocomret == "000040");
    EXPECT_EQ(lastDocument(lastDebitNote), note.control.str());

    EnteredDocument paper = entered(EnteredDocument::invoice, 1000);
    // 600 at 16 % is 96 and 300 at 8 % is 24, which makes 1120 with the amount. The 100 that
    // neither base covers are exempt. baseTyped() has to be called to take over bases that were
    // set directly.
    paper.base[0] = 600;
    paper.base[1] = 300;
    EXPECT_EQ(paper.baseTyped(1).why(), "");
    dct->operacobliga = true;
    // A refusal leaves the document usable: with a classifier the same object is saved next. Saved
    // once more it is refused for its number.
    EXPECT_EQ(saveEntered(paper, attempt).refused, "No ha indicado el clasificador del documento.");
    paper.classifier = "Directas";
    const CpdocuML invoice = saved(saveEntered(paper, attempt));
    EXPECT_TRUE(invoice.montotot == 1120 && invoice.montoimpr == 24 && invoice.totalexentas == 100 &&
                !invoice.afectalibro);
    EXPECT_EQ(saveEntered(paper, attempt).refused, "Nro. de documento ya existe para este cliente.");
    // What he withholds is settled at once by a row whose number is that of the document with
    // R.IMP behind it.
    EXPECT_EQ(rows(), (Lines{"N/CxRETIMP 000040R.IMP 80.00", "N/CxRETIMP A-7R.IMP 120.00", "N/D 000040 580.00"}));
    EXPECT_TRUE(rowOf("N/CxRETIMP", "A-7R.IMP").afectalibro);
    for (const auto kind : {EnteredDocument::invoice, EnteredDocument::debitNote}) {
        EnteredDocument taxed = entered(kind, 100);
        // The boundary: all 16 of the VAT on 100 may be withheld, one cent more may not.
        taxed.withheld.text = "16";
        EXPECT_EQ(taxed.withheldTyped().why(), "");
        taxed.withheld.text = "16.01";
        EXPECT_EQ(taxed.withheldTyped().why(), "Retención no puede ser mayor a los impuestos.");
    }
    // Entering debts and the tax withheld from them collects nothing, so there is no month in the
    // statistics.
    EXPECT_EQ(paidInStatistics(), "");
    expectAccount("1500.00");
    createTheOthers();
    const std::string printed = paperOf(note);
    EXPECT_LT(printed.find("580.00"), printed.find("-80.00")) << "what is withheld comes off the total, not before it";
    EXPECT_TRUE(has(printed, "500.00"));
}

TEST_P(Stories, EnteredDocumentsOfAFormalTaxpayerProposeNoVat) {
    dct->contriformal = true;
    // The total equals the typed amount, so no VAT was added to either kind.
    for (const auto kind : {EnteredDocument::invoice, EnteredDocument::debitNote})
        EXPECT_EQ(entered(kind, 1000).total().text(), "1000.00");
}

TEST_P(Stories, FinancingTurnsInvoicesIntoBills) {
    const std::string first = invoice(1), second = invoice(2);
    // The bills come to 356 for 316 of debt, 40 more than they replace. The invoices of 348 keep
    // 32, and with the bills the account stands at 388.
    const CpdocuML bill =
        saved(financeDocuments("C1", {marked(first, 116), marked(second, 200)}, planOf(356, 2), attempt));
    EXPECT_EQ(rows(), (Lines{"GIRO 1/2 178.00", "GIRO 2/2 178.00", "N/CxFAC 000020 116.00", "N/CxFAC 000020 200.00"}));
    const CpdocuML note = rowOf("N/CxFAC", "000020");
    // controlgir ties the notes that settle the invoices to the bills that take their place. These
    // notes give no VAT back.
    EXPECT_TRUE(note.afectalibro && note.controlgir == bill.controlgir && note.descrip1 == "Cuotas" && !note.montoimp);
    expectAccount("388.00");
    // What was financed once cannot be financed again.
    EXPECT_TRUE(has(financeDocuments("C1", {marked(bill.control, 10)}, planOf(10, 1), attempt).refused,
                    "no permite financiar"));
}

TEST_P(Stories, WhatIsRefusedChangesNothing) {
    const std::string sold = invoice(1);
    // Each case spoils a receipt of 100 that would be accepted otherwise. Negative parts are
    // caught even where the sum is right, as with 101 in cash and -1 of VAT. The last two cases
    // change the shop and not the receipt, and nothing puts that back, so a new case belongs
    // before them.
    const struct {
        void (*spoil)(Receipt&);
        const char* told;
    } cases[] = {
        {[](Receipt& r) { r.split.montoefe = 99; }, splitDiffers},
        {[](Receipt& r) { r.split.montoefe = 101, r.deductions.vat.amount = -1; }, negativeAmount},
        {[](Receipt& r) { r.split.montoefe = 0, r.deductions.vat.amount = 101; }, withheldTooMuch},
        {[](Receipt& r) { r.terms.date = today - 1; }, "no puede ser menor a la fecha de emisión"},
        {[](Receipt& r) { r.split.montoefe = 90, r.deductions.advance = 10; },
         "FAC 000100 no se puede pagar con ese anticipo"},
        {[](Receipt& r) { r.documents[0].montopag = r.split.montoefe = 117; }, "su saldo es ahora 116.00"},
        {[](Receipt& r) { r.customer = "C9"; }, "El cliente C9 ya no existe"},
        {[](Receipt&) { setCompany([](ParameML& par) { par.nroinirec = 999999; }); }, "contador de recibos|Pida"},
        {[](Receipt&) { dct->actpagcxc = false; }, notAuthorised},
    };
    for (const auto& each : cases) {
        Receipt receipt = inCash({marked(sold, 100)});
        each.spoil(receipt);
        EXPECT_TRUE(has(trySaving(receipt).refused, each.told));
    }
    changeCustomer([](ProCliML& pro) { pro.percredito = false; });
    EXPECT_EQ(issueBills("C1", planOf(100, 1), attempt).refused, noCredit);
    EXPECT_EQ(rows(), Lines{});
    expectAccount("116.00");
}

TEST_P(Stories, WhoOnlyCollectsSettlesWithMoneyAndTaxAlone) {
    const std::string sold = invoice(5);  // 500 and 80 of VAT
    changeCustomer([](ProCliML& pro) { pro.calcimpuesto = true, pro.porret = 3; });
    // Settles `amount` with these deductions and the rest in cash, as net() gives it, so that the
    // sum is right and only the deductions can be the cause of a refusal.
    const auto refusalOf = [&](int amount, int vat, int incomeTax, int otherNote) {
        Receipt receipt = inCash({marked(sold, amount)});
        Deductions& less = receipt.deductions;
        less.vat.amount = vat;
        less.incomeTax = incomeTax, less.incomeTaxBase = amount, less.incomeTaxConcept = "SERV";
        less.further[0].amount = otherNote;
        receipt.split.montoefe = receipt.net();
        return trySaving(receipt).refused;
    };
    // Without this right he may only collect: other notes are refused outright, and the withheld
    // taxes have limits. Those are the 80 of VAT in the invoice and 3 % of 580, which is 17.40.
    dct->actnccxc = false;
    EXPECT_EQ(refusalOf(580, 0, 0, 580), notAuthorised);
    EXPECT_TRUE(has(refusalOf(580, 580, 0, 0), "hasta 80.00 de retención de IVA"));
    EXPECT_TRUE(has(refusalOf(580, 0, 580, 0), "hasta 17.40 de retención de ISLR"));
    EXPECT_EQ(rows(), Lines{});
    expectAccount("580.00");

    // 60 of the 80 of VAT are withheld here, so the next receipt may withhold 20 at most. The last
    // one takes those 20 and writes off 60.
    EXPECT_EQ(refusalOf(500, 60, 15, 0), "");
    EXPECT_TRUE(has(refusalOf(80, 80, 0, 0), "hasta 20.00")) << "what was withheld before counts";
    dct->actnccxc = true;
    EXPECT_TRUE(has(refusalOf(80, 80, 0, 0), "hasta 20.00")) << "nobody can withhold a tax that is not there";
    EXPECT_EQ(refusalOf(80, 20, 0, 60), "");
    expectAccount("0.00");

    CreditNote note;  // of the office, for the same tax
    note.customer = customer();
    note.terms = terms();
    note.asWithholding = true;
    const std::string next = invoice(5);
    note.documents = {marked(next, 60)};
    // A withholding note of the office uses up the same 80 as receipts do: after its 60 there are
    // 20 left, for whoever comes next.
    saved(saveCreditNote(note, attempt));
    dct->actnccxc = false;
    Receipt again = inCash({marked(next, 500)});
    again.deductions.vat.amount = 60;
    again.split.montoefe = again.net();
    EXPECT_TRUE(has(trySaving(again).refused, "hasta 20.00")) << "nobody withholds the same tax twice";
    dct->actnccxc = true;
    note.documents = {marked(next, 40)};
    EXPECT_TRUE(has(saveCreditNote(note, attempt).refused, "hasta 20.00")) << "nor does the office";
}

TEST_P(Stories, VatIsWithheldWhereADocumentHasSomeOrDoesNotTell) {
    const auto refusalOfReceipt = [](const std::string& control) {
        Receipt receipt = inCash({marked(control, 12)});
        receipt.deductions.vat.amount = 12;
        receipt.split.montoefe = 0;
        return trySaving(receipt).refused;
    };
    const auto refusalOfNote = [this](const std::string& control) {
        CreditNote note;
        note.customer = customer();
        note.terms = terms();
        note.documents = {marked(control, 12)};
        note.asWithholding = true;
        // The check made before saving must say exactly what saving says, so both are asked and
        // compared.
        const std::string shown = note.checkWithheld().why(), refused = saveCreditNote(note, attempt).refused;
        EXPECT_EQ(shown, refused);
        return refused;
    };
    InventML exempt = product("E", 60, 10, 0);
    exempt.exento = true;
    add(std::move(exempt));
    Draft sale(SaleKind::invoice, rules());
    welcome(sale);
    sale.put(typed(sale, "E", 1));
    Payment payment(sale);
    sale.cpd.montopag = 0;
    EXPECT_TRUE(payment.paidTyped().ok());
    const std::string sold = saveSale(sale).control;
    // This invoice has only exempt goods, and it says so itself. Nothing can be withheld from it,
    // not even by the office.
    EXPECT_TRUE(has(refusalOfReceipt(sold), "hasta 0.00"));
    EXPECT_TRUE(has(refusalOfNote(sold), "hasta 0.00"));

    // The next three documents show no VAT without saying that they are exempt: an invoice entered
    // with base 0, a debit note outside the tax book and a bill.
    EnteredDocument debt = entered(EnteredDocument::invoice, 1160);
    debt.base[0] = 0;
    EXPECT_TRUE(debt.baseTyped(0).ok());
    EnteredDocument cheque = entered(EnteredDocument::debitNote, 100);
    cheque.inBook = false;
    cheque.proposeBase();
    const CpdocuML old = saved(saveEntered(debt, attempt)), bounced = saved(saveEntered(cheque, attempt)),
                   bill = saved(issueBills("C1", planOf(100, 1), attempt));
    for (const CpdocuML& each : {old, bounced, bill}) {
        const std::string control = each.control.str();
        // For such a document the right decides: whoever may only collect is held to 0.00, and the
        // office may withhold.
        dct->actnccxc = false;
        EXPECT_TRUE(has(refusalOfReceipt(control), "hasta 0.00")) << "who may only collect";
        dct->actnccxc = true;
        EXPECT_EQ(refusalOfReceipt(control) + refusalOfNote(control), "");
    }
    // 60, 1160, 100 and 100 are 1420. The three documents lose 12 by a receipt and 12 by a note
    // each, 72 in all.
    expectAccount("1348.00");
}

TEST_P(Stories, WhoOnlyCollectsWithholdsTheIncomeTaxThatIsProposed) {
    changeCustomer([](ProCliML& pro) {
        pro.conespecial = pro.calcimpuesto = true;
        pro.porretimp = 75, pro.porret = 2;
    });
    const std::string sold = invoice(2);
    Receipt discount = inCash({marked(sold, 116)});
    // 232 less the 24 of VAT that he withholds is 208. This discount of 116 leaves 92, and leaves
    // 100 of the goods as the base of his income tax.
    discount.deductions.further[0].amount = 116;
    discount.split.montoefe = 0;
    saved(trySaving(discount));
    expectAccount("92.00");
    dct->actnccxc = false;
    Receipt receipt = inCash({marked(sold, 92)});
    Deductions& less = receipt.deductions;
    less.incomeTaxBase = withholdableOf(document(sold), 92).incomeTaxBase;
    less.incomeTaxRate = 2, less.incomeTaxConcept = "SERV";
    // 2 % of that base is 2.00, so one cent more is refused. The refused amount has to come first,
    // since the accepted one pays the invoice off.
    for (const auto& [tax, refused] : {std::pair("2.01", "hasta 2.00 de retención de ISLR"), {"2.00", ""}}) {
        less.incomeTax = Number::of(tax);
        receipt.split.montoefe = receipt.net();
        const std::string why = trySaving(receipt).refused;
        EXPECT_TRUE(*refused ? has(why, refused) : why.empty()) << why;
    }
    expectAccount("0.00");
}

TEST_P(Stories, AnIncomeTaxTellsTheBaseOnWhichItWasWithheld) {
    const std::string sold = invoice(8);
    // The invoice is 800 and 128 of VAT, so 464 is half of it. Where mayCredit is false, the base
    // is what the tax makes at the usual 2 %: 12.00 gives 600. 15.97 would give 798.50, which is
    // near enough to count as the whole 800.
    const struct {
        int paid;
        const char *tax, *base;
        bool mayCredit = true;
    } cases[] = {
        {928, "40.00", "800.00"},         // 5 %
        {40, "40.00", "800.00"},          // its paper comes after the money
        {50, "40.00", "800.00"},          // some of the money comes with it
        {464, "12.00", "400.00"},         // 3 % of this half
        {400, "8.00", "400.00"},          // he pays half of the goods, whose VAT he has withheld
        {464, "12.00", "600.00", false},  // who may only collect could write the rest off once more
        {464, "16.00", "800.00", false},  // all of it comes with the first half
        {464, "15.97", "800.00", false},  // so does the sum of its rounded lines
    };
    // Nothing is saved in this loop, so each case meets the invoice with all of its 928 still
    // owed.
    for (const auto& [paid, tax, base, mayCredit] : cases) {
        dct->actnccxc = mayCredit;
        EXPECT_EQ(baseOfIncomeTax(Number::of(tax), 2, withholdableOf(document(sold), paid)).text(), base)
            << tax << " of " << paid;
    }
    dct->actnccxc = true;
    EXPECT_EQ(baseOfIncomeTax(Number::of("8.01"), 0, withholdableOf(document(sold), 464)).text(), "400.00")
        << "he has no usual rate";
    Receipt receipt = inCash({marked(sold, 464)});
    receipt.deductions.incomeTax = Number::of("15.97"), receipt.deductions.incomeTaxBase = 800;
    receipt.deductions.incomeTaxRate = 2, receipt.deductions.incomeTaxConcept = "SERV";
    receipt.split.montoefe = receipt.net();
    saved(trySaving(receipt));
    // The receipt told a base of 800 although only half was paid, so the second half has none
    // left.
    EXPECT_EQ(withholdableOf(document(sold), 464).incomeTaxBase.text(), "0.00");
}

TEST_P(Stories, WhoWithholdsOnGoodsWithoutVatDoesSoWithEachPartPayment) {
    changeCustomer([](ProCliML& pro) { pro.calcimpuesto = true, pro.porret = 2; });
    InventML exempt = product("E", 700, 10, 0);
    exempt.exento = true;
    add(std::move(exempt));
    Draft draft(SaleKind::invoice, rules());
    welcome(draft);
    // P is 100 and 16 of VAT, E is 700 without VAT. The sale is 816, with 800 of goods to withhold
    // on.
    for (const char* code : {"P", "E"}) draft.put(typed(draft, code, 1));
    Payment payment(draft);
    draft.cpd.montopag = 0;
    EXPECT_TRUE(payment.paidTyped().ok());
    const std::string sold = saveSale(draft).control;
    dct->actnccxc = false;
    for (const char* half : {"first", "second"}) {
        Receipt receipt = inCash({marked(sold, 408)});
        Deductions& less = receipt.deductions;
        less.incomeTax = 8, less.incomeTaxRate = 2, less.incomeTaxConcept = "SERV";
        less.incomeTaxBase = baseOfIncomeTax(less.incomeTax, 2, withholdableOf(document(sold), 408));
        // Each half must find its own 400, of which 2 % is 8. After the first, neither nothing nor
        // the whole 800 may be proposed.
        EXPECT_EQ(less.incomeTaxBase.text(), "400.00") << half;
        receipt.split.montoefe = receipt.net();
        saved(trySaving(receipt));
    }
    expectAccount("0.00");
}

TEST_P(Stories, ACreditNoteOverSeveralDocumentsLeavesTheTaxBookAsTheyAreInIt) {
    EnteredDocument cheque = entered(EnteredDocument::debitNote, 50);
    cheque.inBook = false;
    cheque.proposeBase();
    const std::string bounced = saved(saveEntered(cheque, attempt)).control.str(), sold = invoice(1);
    CreditNote note;
    note.customer = customer();
    note.terms = terms();
    note.documents = {marked(sold, 58), marked(bounced, 20)};
    note.proposeVat();
    const CpdocuML first = saved(saveCreditNote(note, attempt));
    // Two rows of one note differ here: the row for the invoice is in the tax book, and the one
    // for the debit note that was kept out stays out as well.
    EXPECT_FALSE(rowOf("N/CxFAC", "000030").afectalibro);
    EXPECT_TRUE(rowOf("N/CxN/D", "000030").afectalibro);
    createTheOthers();
    EXPECT_TRUE(has(paperOf(first), "78.00")) << "its paper names both documents";
    note.documents = {marked(bounced, 30)};
    note.proposeVat();
    EXPECT_FALSE(saved(saveCreditNote(note, attempt)).afectalibro) << "the box decides for a single document";
}

TEST_P(Stories, WhoPaysInPartsWithholdsIncomeTaxOnce) {
    changeCustomer([](ProCliML& pro) { pro.calcimpuesto = true, pro.porret = 2; });
    // Sells one piece, takes 58 at the till and withholds 2 % of the typed base there. The rest is
    // still owed, so the receivables must know how much of the base was used.
    const auto halfPaid = [](int baseTyped) {
        Draft draft(SaleKind::invoice, rules());
        welcome(draft);
        draft.put(typed(draft, "P", 1));
        Payment payment(draft);
        draft.cpd.montopag = 58;
        EXPECT_EQ(payment.paidTyped().why(), "");
        payment.baseimponible = baseTyped;
        payment.incomeTax.text = "2%";
        EXPECT_EQ(payment.incomeTaxTyped().why(), "");
        draft.cpd.codret = "SERV";
        return document(saveSale(draft).control);
    };
    const auto baseOf = [](const CpdocuML& invoice, int paid) {
        return withholdableOf(invoice, paid).incomeTaxBase.text();
    };
    // On the full base of 100 the tax is 2.00 and nothing is left for the second payment. On 50 it
    // is 1.00 and the other 50 are left.
    const CpdocuML onAll = halfPaid(100), onHalf = halfPaid(50);
    EXPECT_EQ(onAll.montosal.text() + " " + onAll.montoret.text() + " " + onHalf.montoret.text(), "58.00 2.00 1.00");
    EXPECT_EQ(baseOf(onAll, 58) + " " + baseOf(onHalf, 58), "0.00 50.00");

    // this-> is needed, since the name declared on this line already hides the method in its own
    // initial value.
    const CpdocuML invoice = document(this->invoice(10));
    EXPECT_EQ(baseOf(invoice, 580), "500.00");
    Receipt first = inCash({marked(invoice.control.str(), 580)});
    first.deductions.incomeTax = 10, first.deductions.incomeTaxBase = 500;
    first.deductions.incomeTaxRate = 2, first.deductions.incomeTaxConcept = "SERV";
    first.split.montoefe = first.net();
    saved(trySaving(first));
    // The record is the one read before the payment, yet the answer takes account of the receipt:
    // 500 of the 1000 have been used, and 500 are left.
    EXPECT_EQ(baseOf(invoice, 580), "500.00");
    CreditNote note;
    note.customer = customer();
    note.terms = terms();
    // 232 give back 200 of goods, so the customer keeps 800. Of these 500 have been withheld on,
    // which leaves 300 for the remaining 348.
    note.documents = {marked(invoice.control.str(), 232)};
    note.proposeVat();
    saved(saveCreditNote(note, attempt));
    EXPECT_EQ(baseOf(invoice, 348), "300.00") << "the rest of the 800.00 that the customer still has";

    InventML exempt = product("E", 500, 10, 0);
    exempt.exento = true;
    add(std::move(exempt));
    Draft sale(SaleKind::invoice, rules());
    welcome(sale);
    for (const auto& [code, pieces] : {std::pair("P", 10), {"E", 1}}) sale.put(typed(sale, code, pieces));
    Payment payment(sale);
    sale.cpd.montopag = 0;
    EXPECT_TRUE(payment.paidTyped().ok());
    const CpdocuML mixed = document(saveSale(sale).control);
    SaleRules ofReturns = rules();
    // Only the switches are exchanged for those of a return. The cast to the base class keeps the
    // rest of the rules as it was.
    static_cast<SaleSwitches&>(ofReturns) = switchesOf(SaleVariant::returns);
    Draft draft(SaleKind::returned, ofReturns);
    GoodsReturn back(draft);
    EXPECT_EQ(back.open(mixed).why(), "");
    // Five of the ten P go back, 580 with VAT. Of the 1660 of the sale 1080 remain, with 500 of P
    // in them.
    back.setQuantity(0, 5);
    draft.cpd.coddev = "MD";
    back.proposeRefund();
    EXPECT_EQ(saveSale(draft).refused, "");
    EXPECT_EQ(baseOf(mixed, 1080), "500.00") << "nothing on what came back, although the exempt part stayed";
}

TEST_P(Stories, WhoCollectsEarnsAsMuchAsAtTheSaleWhereVatIsWithheld) {
    changeCustomer([](ProCliML& pro) { pro.conespecial = true, pro.porretimp = 75; });
    Vendedores ven;
    ven.codven = "V1";
    ASSERT_TRUE(qv::get(ven));
    // One percent on the goods: an invoice of 100 earns 1.00, although only 104 of the 116 are
    // left to collect.
    ven.porcobp1 = 1;
    qv::update(ven);
    const CpdocuML invoice = document(this->invoice(1));
    EXPECT_EQ(invoice.montosal.text() + " " + invoice.comiscob.text(), "104.00 1.00");
    const CpdocuML half = saved(trySaving(inCash({marked(invoice.control.str(), 52)})));
    // Half of the 104 earns half of the commission, so both halves together pay the seller exactly
    // what the invoice states.
    EXPECT_EQ(half.comiscob.text(), "0.50");
    EXPECT_EQ(saved(trySaving(inCash({marked(invoice.control.str(), 52)}))).comiscob.text(), "0.50");

    changeCustomer([](ProCliML& pro) { pro.conespecial = false; });
    const std::string sold = this->invoice(1);  // its paper about withheld VAT comes after the money
    // Now the whole 116 are owed. 104 of them earn 0.90 and the note of 12 earns 0.10, so the
    // seller has his 1.00 however the customer divides it.
    EXPECT_EQ(saved(trySaving(inCash({marked(sold, 104)}))).comiscob.text(), "0.90");
    Receipt paper = inCash({marked(sold, 12)});
    paper.deductions.vat.amount = 12;
    paper.split.montoefe = 0;
    const CpdocuML tax = saved(trySaving(paper));
    EXPECT_EQ(tax.tiptran.str() + " " + tax.codven.str() + " " + tax.comiscob.text(), "N/CxFAC V1 0.10");
}

TEST_P(Stories, ACreditNoteGivesNoMoreVatBackThanItsAmountHolds) {
    const auto noteOver = [](const Number& amount, const std::string& sold) {
        CreditNote note;
        note.customer = customer();
        note.terms = terms();
        note.documents = {marked(sold, amount)};
        note.proposeVat();
        return note;
    };
    const auto shown = [](const CreditNote& note) { return note.base.text() + " " + note.vat.amount.text(); };
    CreditNote whole = noteOver(116, invoice(1));
    // Base and VAT may not exceed the 116 of the note. The refused base is replaced by the
    // proposal, as the next line shows.
    whole.base = 116;
    EXPECT_TRUE(has(whole.baseTyped().why(), "suman más que la nota de crédito"));
    EXPECT_EQ(shown(whole), "100.00 16.00");
    // 100 and 20 would be 120, again too much. The refused rate does not stay either: a base of 50
    // gets 8.00 afterwards, which is 16 %.
    whole.vat.text = "20%";
    EXPECT_TRUE(whole.vatTyped().refused());
    whole.base = 50;
    EXPECT_TRUE(whole.baseTyped().ok());
    EXPECT_EQ(shown(whole), "50.00 8.00");

    CreditNote odd = noteOver(Number::of("100.01"), invoice(1));  // 86.22 and 13.79, where 16 % are 13.80
    // At 16 % this base gives 13.80 and a sum one cent above the note. The window must still
    // accept its own proposal, and keep the 13.79.
    EXPECT_TRUE(odd.baseTyped().ok());
    EXPECT_EQ(shown(odd), "86.22 13.79");
    EXPECT_TRUE(AmountParts::ofNote(saved(saveCreditNote(odd, attempt))));

    changeCustomer([](ProCliML& pro) { pro.conespecial = true, pro.porretimp = 75; });
    CreditNote withheld = noteOver(104, invoice(1));
    EXPECT_EQ(shown(withheld), "100.00 16.00") << "12.00 of it were withheld";
    EXPECT_TRUE(withheld.baseTyped().ok());
    // Base and VAT come to 116 for a note of 104. The difference is stored as 12.00 of withheld
    // VAT, so the row still adds up.
    const CpdocuML stored = saved(saveCreditNote(withheld, attempt));
    EXPECT_EQ(stored.baseimponibleiva.text() + " " + stored.montoimp.text() + " " + stored.montoretimp.text(),
              "100.00 16.00 12.00");
}

TEST_P(Stories, DocumentsOutsideTheTaxBookHaveNoTaxesUnlessTheyAreTyped) {
    const auto proposed = [](EnteredDocument::Kind kind, bool inBook, const char* type) {
        EnteredDocument document(kind);
        ProCliML pro = customer();
        // The type is changed only in this copy and never stored, so the calls do not affect each
        // other.
        pro.tipocli = type;
        document.begin(pro);
        document.inBook = inBook;
        document.amount = Number::of("1145.96");
        EXPECT_EQ(document.amountTyped().why(), "");
        return document.base[0].text() + " " + document.total().text();
    };
    constexpr auto debitNote = EnteredDocument::debitNote;
    // 16 % of 1145.96 is 183.35, which makes 1329.31. Where the base is 0.00 the amount stays as
    // typed.
    EXPECT_EQ(proposed(debitNote, true, ""), "1145.96 1329.31");
    EXPECT_EQ(proposed(debitNote, false, ""), "0.00 1145.96");
    EXPECT_EQ(proposed(debitNote, true, "Exento"), "0.00 1145.96");
    EXPECT_EQ(proposed(EnteredDocument::invoice, true, "Exento"), "0.00 1145.96");
    EXPECT_EQ(proposed(EnteredDocument::invoice, false, ""), "1145.96 1329.31") << "as its paper says";

    EnteredDocument bounced = entered(debitNote, 100);
    bounced.inBook = false;
    // The VAT was proposed while the box was still ticked, so it must be proposed again to get rid
    // of it.
    bounced.proposeBase();
    const std::string note = saved(saveEntered(bounced, attempt)).control.str(), sold = invoice(1);
    bounced.begin(customer());
    EXPECT_TRUE(bounced.inBook) << "the box is ticked again for the next note";
    EXPECT_FALSE(anyInBook(std::array{marked(note, 100)}));
    // One document in the tax book is enough, whatever the others are.
    EXPECT_TRUE(anyInBook(std::array{marked(note, 100), marked(sold, 116)}));
    const CpdocuML bill = saved(financeDocuments("C1", {marked(note, 100)}, planOf(100, 1), attempt));
    EXPECT_FALSE(anyInBook(std::array{marked(bill.control.str(), 100)})) << "a bill is as the debt that it took over";
}

TEST_P(Stories, TheSchedulersRowsFollowItsParameters) {
    // Three bills of 200, due 60 and 30 days ago and today.
    saved(issueBills("C1", {"Cuotas", today - 200, 30, {}, planOfBills(600, 3, today - 60, 30)}, attempt));
    // Writes each row as days overdue, amount in the age of the row and whole balance, so that
    // "60:200/600" can be read at a glance.
    const auto found = [](const AgingFilter& filter) {
        std::string all;
        for (const AgedBalance& row : agedBalances(filter, today))
            all += std::to_string(row.diasven) + ":" + Number(row.byAge[row.age]).plain() + "/" +
                   Number(row.montosal).plain() + " ";
        return all;
    };
    AgingFilter filter;
    EXPECT_EQ(found(filter), "60:200/200 30:200/200 0:200/200 ");
    filter.summarised = filter.bySeller = true;
    filter.seller = "v1";  // the bills have none, so their customer's counts
    // One line for the customer: it has the days of his oldest bill, the 200 that belong to that
    // age, and the 600 of all three.
    EXPECT_EQ(found(filter), "60:200/600 ");
    filter = {};
    filter.allAges = false;
    EXPECT_EQ(found(filter), "0:200/200 ");
    filter.by = AgingFilter::byDate;
    // One day earlier than the bill that is 30 days overdue, so only the oldest is left.
    filter.dueUntil = today - 31;
    EXPECT_EQ(found(filter), "60:200/200 ");
    filter.fromCustomer = "C2";
    EXPECT_EQ(found(filter), "");

    Schedule schedule{agedBalances({}, today), {}};
    schedule.setAmount(0, 75);
    schedule.rows[1].collect(11);  // without a mark
    createTheOthers();
    const std::string paper =
        printed([&](reports::PrintRequest request) { reports::printSchedule(1, schedule.printed(), request); });
    // Looks behind the label only, since 75.00 also belongs to the row itself. If the label were
    // missing, substr() would throw and the test fail.
    EXPECT_TRUE(has(paper.substr(paper.find("Total a Cobrar:")), "75.00"));
    EXPECT_FALSE(has(paper, "11.00"));
}

TEST_P(Stories, TheSchedulerListsTheLargestBalanceFirstAndNamesACustomerWhoIsGone) {
    invoice(1);
    invoice(3);
    CpdocuML moved = document(invoice(2));
    moved.codigo = "A0";
    moved.nombre = "Cliente borrado";
    // Takes the row out and puts it back under the code A0, with its own copy of the name. 000102
    // is the third invoice, as they start at 000100.
    qv::connectionOf(moved.table())
        .execute("DELETE FROM " + qv::sql::name(moved.table()) + " WHERE \"NUMREF\"='000102'");
    qv::insert(std::vector<const qv::Record*>{&moved});
    Lines found;
    for (const AgedBalance& row : agedBalances({}, today)) found.push_back(row.nombre + " " + row.montosal.text());
    const std::string name = customer().nombre.str();
    // The largest balance comes first within one customer, not over all: the 232.00 of A0 stand
    // before the 348.00 of C1. The name of whoever is gone comes from the document.
    EXPECT_EQ(found, (Lines{"Cliente borrado 232.00", name + " 348.00", name + " 116.00"}));
}

}  // namespace
}  // namespace shop::receivables
