/*
 * Checks what a return undoes: goods, serials, taxes, money, the customer's or supplier's account,
 * and the sums of the day and month. A test sells or buys through the fixture, builds a Returning
 * on the stored document, may change its refund, and saves it. Refunds follow one order: first the
 * open balance falls, then money is paid out, and the rest becomes an advance. When another till
 * was faster, saveSale answers outdated. The caller then has to call refresh and proposeRefund
 * before it saves again. The last tests repeat this with processes that run at the same time or
 * die during the save.
 */
#include "tests/support/returns.h"

#include <deque>
#include <thread>

#include "data/documents/summary.h"
#include "data/tables/hispro.h"
#include "data/tables/hisprocli.h"
#include "sales/core/account.h"
#include "sales/core/copy.h"
#include "sales/core/return_effects.h"
#include "tests/support/flaky.h"
#include "tests/support/interrupted.h"

using qv::Number;

namespace shop::sales {

namespace {

// The assignment replaces only the SaleSwitches part of the rules. The date, the tax rates and the
// other members keep the values of Shop::rules().
SaleRules returnRules() {
    SaleRules rules = Shop::rules();
    static_cast<SaleSwitches&>(rules) = switchesOf(SaleVariant::returns);
    return rules;
}

/** A return that waits at its totals. The quantities are those of the lines that are still open, in their order. */
struct Returning {
    // The order matters. The header is read again, so that balances changed by earlier steps
    // count. The quantities follow, and the refund is proposed last because it is computed from
    // them. A line without a quantity does not come back: {1} on an invoice with two lines returns
    // one piece of the first.
    Returning(const CpdocuML& source, std::initializer_list<Number> quantities)
        : draft(returnKind(source.tipreg, source.tiptran == docKind::deliveryNote), returnRules()) {
        EXPECT_EQ(back.open(headerOf(source.control)).why(), "");
        for (std::size_t line = 0; const Number& quantity : quantities) back.setQuantity(line++, quantity);
        draft.cpd.coddev = "MD";
        back.proposeRefund();
    }
    // Both checks must pass before the save, as they would for a cashier. The header that is
    // handed back is the stored one, so a test sees what others would read and not the draft.
    CpdocuML save() {
        EXPECT_EQ(back.check().why() + back.checkRefund().why(), "");
        const SavedSale sale = saveSale(draft);
        EXPECT_EQ(sale.refused, "");
        return headerOf(sale.control);
    }
    // The three ways a refund can go, in the order in which they are filled: taken off the
    // balance, paid out, kept as an advance. "18.40 39.60 0.00" is a refund of 58.00.
    std::string split() const {
        const GoodsReturn::Refund& refund = back.refund();
        return refund.lowered.text() + " " + refund.paidOut.text() + " " + refund.advance.text();
    }
    // back is built from draft, and members are initialised in the order of their declaration, so
    // draft has to stand first.
    Draft draft;
    GoodsReturn back{draft};
};

class Returns : public ReturnsTill {};
ON_BOTH_DATABASES(Returns);

}  // namespace

TEST_P(Returns, SeveralStepsUndoTheSaleToTheCent) {
    InventML weighed = product("Q", Number::of("7.77"), 50, 12);
    add(std::move(weighed));
    SaleRules then = rules();
    // The sale is made with rates that the returns, which use returnRules(), do not have. The cost
    // and tax of P1 also change after the sale. The sums below match only if each step takes its
    // figures from the invoice and not from the product or the station.
    then.iva[0] = 12;  // the station has other rates by now
    then.iva[2] = 16;
    Draft sale(SaleKind::invoice, then);
    write(sale, {{"Q", Number::of("1.005"), "3%"}, {"P2", 3, "1"}, {"K", 3}, {"P1", 7, "7%"}});
    const CpdocuML invoice = headerOf(payAndSave(sale, 500, "13.33"));
    ASSERT_NE(invoice.comisven, 0);
    InventML dearer = stored("P1");
    dearer.costopro = 9;
    dearer.imppor = 31;
    qv::update(dearer);

    const Number third = Number::of("0.335");
    // The elements of a braced list are evaluated from left to right, so each return is saved
    // before the next one opens the invoice. The quantities add up to those sold: three times
    // 0.335 is 1.005, and 1, 4 and 2 are the 7 of P1. The uneven amounts force rounding in the
    // steps, and the last one has to absorb it.
    const CpdocuML steps[] = {Returning(invoice, {third, 1, 1, 1}).save(), Returning(invoice, {third, 1, 1, 4}).save(),
                              Returning(invoice, {third, 1, 1, 2}).save()};
    const auto sum = [&](const char* field) {
        Number all;
        for (CpdocuML step : steps) all = all + step.field(field).read().asNumber();
        return all;
    };
    CpdocuML whole = headerOf(invoice.control);
    for (const char* field : {"MONTOTOT", "MONTOBRU", "MONTODES", "MONTODESCUENTO", "MONTOIMP", "MONTOIMPR",
                              "MONTOIMPL", "BASEIMPONIBLE", "MONTOCOS", "MONTOPAGF"})
        EXPECT_EQ(sum(field).plain(), whole.field(field).read().asNumber().plain()) << field;
    // Returns store commissions with the opposite sign, so they are added to those of the invoice.
    // The assertion above that the commission is not zero keeps this from comparing nothing with
    // nothing.
    EXPECT_EQ(sum("COMISVEN") + invoice.comisven, 0);
    EXPECT_EQ(sum("COMISCOB") + invoice.comiscob, 0);
    // The kit K has no stock of its own. Its component A comes back instead, two pieces for each
    // kit, as the stored part shows further down.
    EXPECT_EQ(stored("Q").existencia.text() + " " + stored("A").existencia.text() + " " + stored("K").existencia.text(),
              "50.000 100.000 0.000");
    EXPECT_EQ(stored("P1").costopro, 9);
    EXPECT_EQ(inRegister(), "0.00");
    EXPECT_EQ(lineStore::read(steps[0].control.str()).at(2).parts.at(0).det.cantidad, 2);
    EXPECT_TRUE(whole.devuelta);
    const Summary day = summaryOf(docSide::customer, rules().date, rules().date);
    EXPECT_EQ(day.total.text() + " " + day.costs.text() + " " + std::to_string(day.returns), "0.00 0.00 3");
    Draft draft(SaleKind::returned, returnRules());
    EXPECT_TRUE(has(GoodsReturn(draft).open(whole).why(), "no tiene nada pendiente"));
}

TEST_P(Returns, TheBalanceFallsFirstThenMoneyLeavesAndTheRestIsAnAdvance) {
    const CpdocuML invoice = sold({{"P1", 10}}, 86);  // 30 of 116 are owed
    Returning first(invoice, {1});
    EXPECT_EQ(first.split(), "11.60 0.00 0.00");
    first.save();
    // Five pieces are worth 58.00. The first return left 18.40 of the balance, so that much is
    // lowered and 39.60 may be paid out. The cashier hands over 25, and the other 14.60 have to
    // become an advance.
    Returning second(invoice, {5});
    EXPECT_EQ(second.split(), "18.40 39.60 0.00");
    second.back.payOut(40);
    EXPECT_EQ(second.back.checkRefund().why(), "Solo se puede reembolsar hasta 39.60.");
    second.back.payOut(25);
    const CpdocuML back = second.save();
    EXPECT_EQ(back.numref + " " + back.numrefdev.str() + " " + back.montopagf.text() + " " + back.montosal.text(),
              "000002 000100 25.00 14.60");

    const std::vector<std::string> papers = papersOfReturn(back);
    ASSERT_EQ(papers.size(), 2u);
    const CpdocuML note = headerOf(papers[0]), advance = headerOf(papers[1]), after = headerOf(invoice.control);
    EXPECT_EQ(note.tiptran + " " + note.numref.str() + " " + note.numdoc.str() + " " + note.montotot.text(),
              "N/CxFAC 000100 000002 18.40");
    EXPECT_TRUE(note.tipodoc == 3 && note.afectalibro && note.montoimp == 0 && note.contador == 4);
    EXPECT_EQ(advance.tiptran + " " + advance.montosal.text(), "N/CxP/A 14.60");
    EXPECT_TRUE(after.montosal == 0 && after.totcontador == 4 && !after.devuelta);
    const ProCliML pro = party();
    // The credits are 86.00 paid and the 30.00 lowered in two notes. The advance is kept apart
    // from them. The register holds 86.00 less the 25.00 paid out.
    EXPECT_EQ(pro.montodeb.text() + " " + pro.montocre.text() + " " + pro.anticipos.text(), "116.00 116.00 14.60");
    EXPECT_EQ(inRegister(), "61.00");
    EXPECT_EQ(summaryOf(docSide::customer, rules().date, rules().date).total.text(), "46.40");
    HisProCLi month;
    ASSERT_TRUE(qv::View(month).next());
    EXPECT_EQ(Money(month.contado + month.credito).text(), "40.00") << "four are still sold";
    EXPECT_EQ(month.cobpag.text(), "82.59") << "74.14 - 21.55 without tax, and the 30.00 lowered";
}

TEST_P(Returns, TaxesThatTheCustomerWithheldAreUndoneAndNotPaidOut) {
    changeCustomer([](ProCliML& pro) { pro.conespecial = pro.calcimpuesto = true, pro.porret = 2; });
    // Seven pieces at 10 and one at 20 make 90.00. With 75 % of the tax withheld, 93.20 of 102.80
    // are left to pay, with 100 % it is 90.00. One piece is worth 11.60, less 1.20 of VAT withheld
    // and 0.20 of income tax, so 10.20. In the last case nothing is paid, no income tax is
    // withheld, and 11.60 less 1.60 gives 10.00.
    for (const auto& [rate, paid, first] : {std::tuple(75, "93.20", "0.00 10.20 0.00"),  // all that he owes
                                            {100, "90.00", "0.00 9.80 0.00"},
                                            {75, "40.00", "10.20 0.00 0.00"},
                                            {100, "0", "10.00 0.00 0.00"}}) {
        SCOPED_TRACE(std::string(paid) + " paid");
        ProCliML pro = party();
        pro.porretimp = rate;
        qv::update(pro);
        Draft sale(SaleKind::invoice, rules());
        write(sale, {{"P1", 7}, {"P2", 1}});  // 90.00, and 12.80 of VAT
        Payment payment(sale);
        sale.cpd.montopag = Number::of(paid);
        EXPECT_EQ(payment.paidTyped().why(), "");
        payment.offerIncomeTax();
        if (sale.cpd.montoret) sale.cpd.codret = "SERV";
        const CpdocuML invoice = headerOf(saveSale(sale).control);

        Returning one(invoice, {1});
        EXPECT_EQ(one.split(), first);
        const CpdocuML steps[] = {one.save(), Returning(invoice, {2}).save(), Returning(invoice, {4, 1}).save()};
        Money vat, incomeTax, money;
        for (const CpdocuML& step : steps) {
            vat += step.montoretimp;
            incomeTax += step.montoret;
            // montopagf includes the income tax, which the customer kept and never handed over. It
            // is subtracted on both sides, so that only money is compared with money.
            money += step.montopagf - step.montoret;
        }
        EXPECT_EQ(vat.text() + " " + incomeTax.text(), invoice.montoretimp.text() + " " + invoice.montoret.text());
        EXPECT_EQ(money.text(), Money(invoice.montopagf - invoice.montoret).text());
        EXPECT_EQ(headerOf(invoice.control).montosal, 0);
        EXPECT_EQ(inRegister() + " " + party().anticipos.text(), "0.00 0.00");
        EXPECT_EQ(Money(party().montodeb - party().montocre).text(), "0.00");
    }
}

TEST_P(Returns, TwoTillsThatReturnAtOnceUndoWhatWasWithheldToTheCent) {
    changeCustomer([](ProCliML& pro) { pro.conespecial = true, pro.porretimp = Number::of("75.3"); });
    const CpdocuML invoice = sold({{"P1", 1}, {"P2", 1}}, 60);
    ASSERT_EQ(invoice.montoretimp.text(), "2.41") << "of two equal taxes";
    // Both open the invoice before either one saves. Half of 2.41 is 1.205, which rounds to 1.21
    // for whoever is first. The second must take what is left, 1.20, because another 1.21 would
    // undo a cent more than was withheld. That is why its first save is outdated and the refund is
    // proposed again.
    Returning first(invoice, {1}), late(invoice, {0, 1});
    EXPECT_EQ(first.save().montoretimp.text(), "1.21");
    EXPECT_TRUE(saveSale(late.draft).outdated);
    EXPECT_TRUE(late.back.refresh());
    late.back.proposeRefund();
    EXPECT_EQ(late.save().montoretimp.text(), "1.20");
    EXPECT_EQ(inRegister(), "0.00");
}

TEST_P(Returns, MoneyGoesBackTheWayItCame) {
    Draft sale(SaleKind::invoice, rules());
    write(sale, {{"P1", 10}});
    // Building the Payment fills the totals of the header. Nothing is called on it afterwards,
    // since the parts are written straight into the header.
    const Payment payment(sale);
    CpdocuML& paid = sale.cpd;
    paid.montoefe = 46, paid.montotar = 40, paid.codtar = "VISA", paid.numtar = "77";
    paid.montoinstru1 = 30, paid.codtarinstru1 = "CLAVE", paid.funcion1 = 3;  // a debit card
    const CpdocuML invoice = headerOf(saveSale(sale).control);
    const auto ways = [](const CpdocuML& cpd) {
        return cpd.montotar.text() + " " + cpd.montoinstru1.text() + " " + cpd.montoefe.text();
    };
    Returning first(invoice, {5});
    // The card is filled first, then the instrument, then cash. Of 58.00 the card takes its whole
    // 40 and the instrument 18, which leaves 12 and 46 for the second return. A smaller pay-out
    // shortens the parts from the end, so 10 goes to the card alone.
    EXPECT_EQ(ways(first.draft.cpd), "40.00 18.00 0.00");
    first.back.payOut(10);
    EXPECT_EQ(ways(first.draft.cpd), "10.00 0.00 0.00");
    first.back.payOut(58);
    const CpdocuML back = first.save();
    EXPECT_EQ(back.codtar + " " + back.codtarinstru1.str() + " " + ways(back), "VISA CLAVE 40.00 18.00 0.00");
    Returning second(invoice, {5});
    EXPECT_EQ(ways(second.draft.cpd), "0.00 12.00 46.00");
    CpdocuML cash;
    cash.montoefe = 58;
    second.back.payOutAs(cash);  // the cashier decides
    EXPECT_EQ(ways(second.save()), "0.00 0.00 58.00");
    EXPECT_EQ(inRegister(), "0.00");
}

TEST_P(Returns, WhatBillsStillOweIsNotPaidOutAndAWalkInGetsNoOtherAdvance) {
    const CpdocuML invoice = soldWithBills();
    CpdocuML bill = documents(docKind::bill).at(0);
    bill.controlgir = "LATER";  // as if his account had financed it
    qv::update(bill);
    // This bill no longer points to the invoice, so only the other 30.00 count as owed and 86.00
    // may be paid out. Once the credit note for the financing carries the same controlgir, the
    // bill is found through it and the full 60.00 count again.
    EXPECT_EQ(Returning(invoice, {10}).split(), "0.00 86.00 30.00");
    CpdocuML financing = documents(docKind::creditOnInvoice).at(0);
    financing.controlgir = "LATER";
    qv::update(financing);
    changeCustomer([](ProCliML& pro) { pro.nombre = "?Eventual"; });
    Returning all(invoice, {10});
    EXPECT_EQ(all.split(), "0.00 56.00 60.00");
    // The limits meet at 56. With 57 less than the 60.00 still owed on bills would stay as an
    // advance, and with 55 a walk-in customer would get an advance beyond them.
    all.back.payOut(57);
    EXPECT_TRUE(has(all.back.checkRefund().why(), "aún deben 60.00"));
    all.back.payOut(55);
    EXPECT_TRUE(has(all.back.checkRefund().why(), "cliente eventual"));
    all.back.payOut(56);
    // The advance bears another name than the one just written to the customer's row, which all
    // walk-in customers share.
    EXPECT_EQ(headerOf(papersOfReturn(all.save()).at(0)).nombre, "Ana Pérez");
}

TEST_P(Returns, GoodsComeBackAtWhatCreditNotesHaveLeftOfThem) {
    const CpdocuML invoice = sold({{"P1", 10}, {"P2", 5}}, 0, "10%");  // 104.40 and 97.20
    creditOn(invoice, Number::of("100.80"));                           // half of it
    // Five pieces are half of 104.40, so 52.20, and the credit note has already halved the
    // invoice, which leaves 26.10. The document expresses this as a discount: 50.00 gross less
    // 27.50 is 22.50 before tax, a discount of 55 %.
    Returning first(invoice, {5});
    EXPECT_EQ(first.split(), "26.10 0.00 0.00");
    const CpdocuML part = first.save();
    EXPECT_EQ(part.montobru.text() + " " + part.montodes.text() + " " + part.pordes.text(), "50.00 27.50 55.00");
    EXPECT_EQ(part.montocos.text(), "25.00") << "their cost comes back whole";
    // 201.60 less 100.80 and 26.10 leaves 74.70, so this note uses up the invoice. The remaining
    // goods are worth nothing but still have to come back, and only then is the invoice marked as
    // returned.
    creditOn(invoice, Number::of("74.70"));
    Returning rest(invoice, {5, 5});
    EXPECT_EQ(rest.split(), "0.00 0.00 0.00");
    rest.save();
    EXPECT_TRUE(headerOf(invoice.control).devuelta);
    EXPECT_EQ(inRegister(), "0.00");
}

TEST_P(Returns, WhatComesBackIsItsShareOfAllThatWasSoldAlsoAfterAProductWasDeleted) {
    for (const bool cameBackBefore : {false, true}) {
        SCOPED_TRACE(cameBackBefore);
        const std::string deleted = cameBackBefore ? "B1" : "B2";
        add(product(deleted, 100, 50));
        const CpdocuML invoice = sold({{"P1", 10}, {deleted.c_str(), 1}}, 0);  // 116.00 each
        if (cameBackBefore) Returning(invoice, {0, 1}).save();
        // In both cases the note lowers what is still sold by 10 %, so half of P1 is worth 58.00
        // less 5.80. The rows of the other product are then removed. Counting only the rows that
        // remain would set the 23.20 against 116.00 instead of 232.00 and refund too little.
        creditOn(invoice, cameBackBefore ? Number::of("11.60") : Number::of("23.20"));
        DetMovML det;
        det.codpro = deleted;
        for (DetMovML& line : rowsOf(det, DetMovML::keydet02, 1)) qv::remove(line);
        Returning half(invoice, {5});
        EXPECT_EQ(half.split(), "52.20 0.00 0.00");
        half.save();
        Returning rest(invoice, {5});
        EXPECT_EQ(rest.split(), "52.20 0.00 0.00");
        EXPECT_EQ(headerOf(rest.save().control).montoimp.text(), "7.20");
    }
}

TEST_P(Returns, ANoteOnABillThatIsWrittenMeanwhileIsTakenIntoAccount) {
    const CpdocuML invoice = soldWithBills();
    Returning all(invoice, {10});
    EXPECT_EQ(all.split(), "0.00 56.00 60.00");
    // The note halves what the bills owe, and the invoice and its lines stay the same. The save
    // must notice it all the same, since the proposed advance of 60.00 would now be 30.00 too
    // high. refresh() answers false because it speaks of the lines, so its answer does not spare
    // the caller proposeRefund().
    creditOn(documents(docKind::bill).at(0), 30);
    const SavedSale late = saveSale(all.draft);
    EXPECT_TRUE(late.outdated && has(late.refused, "Otra estación devolvió o acreditó una parte de la factura"));
    EXPECT_FALSE(all.back.refresh()) << "the lines are as they were";
    all.back.proposeRefund();
    EXPECT_EQ(all.split(), "0.00 56.00 30.00");
    EXPECT_EQ(all.back.creditNotes().size(), 1u);
    all.save();
}

TEST_P(Returns, SerialsAreThoseStillOutAndNothingComesBackTwice) {
    const CpdocuML invoice = sold({{"TEL", 3}}, 400);
    Returning first(invoice, {1}), late(invoice, {1});
    // The missing serial stops check() and also saveSale, which does not rely on the check having
    // been called. The -1 in setSerials means the line itself, and a kit gives the index of its
    // part there.
    EXPECT_TRUE(has(first.back.check().why(), "lleva 1 serial(es)"));
    EXPECT_TRUE(has(saveSale(first.draft).refused, "seriales"));
    first.back.setSerials(0, -1, {"X9"});
    EXPECT_TRUE(has(first.back.check().why(), "El serial X9"));
    first.back.setSerials(0, -1, {"S2"});
    late.back.setSerials(0, -1, {"S2"});
    first.save();
    EXPECT_EQ(serialsOnHand("TEL", "01"), std::vector<std::string>{"S2"});
    EXPECT_TRUE(saveSale(late.draft).outdated);

    std::ignore = takeFromStock({{"TEL", "01", "S2"}});  // it has left again, but not on this invoice
    EXPECT_TRUE(late.back.refresh());
    // S2 is neither on hand nor on offer here. What counts is what this invoice still has out, not
    // what the warehouse lacks. Since the return of two takes both remaining serials, none has to
    // be chosen.
    EXPECT_EQ(late.back.lines().at(0).out, (std::vector<std::string>{"S1", "S3"}));
    late.back.setQuantity(0, 2);
    late.back.proposeRefund();
    late.save();
    EXPECT_EQ(serialsOnHand("TEL", "01"), (std::vector<std::string>{"S1", "S3"}));
    EXPECT_EQ(stored("TEL").existencia, 3);
}

TEST_P(Returns, ASerialThatIsOnHandComesBackOnlyWhenTheCashierInsists) {
    struct Case {
        SaleKind sold;
        bool documentFirst;  // else the station that takes the phone back without its document
        const char* warehouse = "01";
    };
    // The same phone comes back twice, once on its document and once without it, in both orders.
    // Whoever is first saves without a question. The second is asked, even when it returns the
    // phone to another warehouse.
    for (const Case& now :
         {Case{SaleKind::invoice, true}, Case{SaleKind::invoice, false}, Case{SaleKind::deliveryNote, false},
          Case{SaleKind::invoice, true, "02"}, Case{SaleKind::invoice, false, "02"}}) {
        SCOPED_TRACE(std::string(kindOf(now.sold).title) + (now.documentFirst ? "first, " : "second, ") +
                     now.warehouse);
        Returning withDocument(sold({{"TEL", 1}}, 200, "", now.sold), {1});
        Draft without(SaleKind::returned, rules());
        write(without, {{"TEL", 1}});
        Payment payment(without);
        Draft& first = now.documentFirst ? withDocument.draft : without;
        Draft& second = now.documentFirst ? without : withDocument.draft;
        second.cpd.codalent = now.warehouse;
        const SavedSale back = saveSale(first);
        EXPECT_TRUE(back && back.notes.empty()) << back.refused << back.question;

        // Adds both warehouses, since the second return may go into 02. The question must not have
        // changed the stock, and the answer usedUp must add exactly one phone.
        const auto phones = [] { return stored("TEL").existencia + stored("TEL").existencia2; };
        const Number before = phones();
        const SavedSale asked = saveSale(second);
        EXPECT_EQ(asked.ask, SavedSale::aboutUsedUp);
        EXPECT_EQ(asked.question, "El serial S1 ya está en inventario.|¿Desea guardar éste de todas formas?");
        EXPECT_EQ(phones(), before);
        EXPECT_TRUE(saveSale(second, {.usedUp = true}));
        EXPECT_EQ(phones(), before + 1);
        std::ignore = takeFromStock({{"TEL", "02", "S1"}});  // for the next case
    }
}

TEST_P(Returns, AKitComesBackWithTheSerialsOfItsComponents) {
    ProPro phone;
    phone.codpro = "K";
    phone.codpropro = "TEL";
    phone.cantidad = 1;
    // The phone becomes the second part of the kit, next to the component it had before. That is
    // why the serials are set at part 1 here and in the return.
    add(std::move(phone));
    Draft sale(SaleKind::invoice, rules());
    welcome(sale);
    Line kits = typed(sale, "K", 2);
    kits.parts.at(1).serials = {"S1", "S3"};
    kits.parts.at(1).det.tipodet = plain;
    sale.put(kits);
    const CpdocuML invoice = headerOf(payAndSave(sale, 0));

    Returning first(invoice, {1});
    EXPECT_TRUE(has(first.back.check().why(), "TEL lleva 1 serial(es)"));
    EXPECT_FALSE(saveSale(first.draft));
    first.back.setSerials(0, 1, {"S3"});
    first.save();
    EXPECT_EQ(serialsOnHand("TEL", "01"), (std::vector<std::string>{"S2", "S3"}));
    // No serial is given this time: one kit is left and one serial with it, so there is nothing to
    // choose.
    Returning(invoice, {1}).save();
    EXPECT_EQ(countOnHand("TEL", "01"), 3);
    EXPECT_EQ(stored("TEL").existencia, 3);
}

TEST_P(Returns, AReturnWhoseAnswerWasLostIsSavedOnce) {
    const CpdocuML invoice = sold({{"P1", 10}}, 86);
    tests::Flaky line(*stores.business);
    stores.business = &line;
    Returning five(invoice, {5});
    std::ignore = five.draft.control();  // or drawing its keys would be the commit that is cut
    line.cutAfterCommit = true;
    // The return is stored but the till does not know it. Until that is settled the quantities may
    // not change, because the stored return has five pieces and a draft with four would no longer
    // be the same document. Saving again finds the first one: 58.00 less the 30.00 owed are 28
    // paid out, once.
    EXPECT_TRUE(saveSale(five.draft).unanswered);
    line.down = false;
    EXPECT_THROW(five.back.setQuantity(0, 4), qv::DbError);
    five.back.proposeRefund();  // the cashier left the totals and came back
    EXPECT_EQ(five.save().montopagf, 28);
    EXPECT_EQ(documents(docKind::invoiceReturn).size(), 1u);
    EXPECT_EQ(inRegister(), "58.00");
    // The Flaky connection ends with this test, so the fixture must not keep pointing to it.
    stores.business = business;
}

TEST_P(Returns, ADeliveryNoteIsPartlyReturnedAndItsRestInvoiced) {
    const CpdocuML note = sold({{"P1", 10}, {"TEL", 2}}, 0, "", SaleKind::deliveryNote);
    Draft invoice(SaleKind::invoice, rules());
    copyDocument(invoice, note, Source::deliveryNote, false);
    // The invoice takes one phone and leaves the ten P1 and the other phone on the note. What is
    // invoiced and what is returned both reduce the open rest of the same note.
    invoice.remove(invoice.lines().at(0).det.fechora.str());
    Line phone = invoice.lines().at(0);
    phone.det.cantidad = 1;
    phone.serials = {"S1"};
    invoice.put(phone);
    payAndSave(invoice, 500);
    const std::string account = party().montocre.text(), cash = inRegister();

    const CpdocuML back = Returning(note, {4, 1}).save();
    EXPECT_EQ(back.tiptran + " " + back.codalrec.str() + " " + back.montosal.text(), "DEVxN/E 01 0.00");
    EXPECT_EQ(serialsOnHand("TEL", "01"), (std::vector<std::string>{"S2", "S3"}));
    EXPECT_EQ(party().montocre.text() + inRegister(), account + cash);
    invoice.begin();
    // Of ten pieces four came back, so six are left to invoice, and the phone line is settled. The
    // goods left the stock with the note, so invoicing them moves nothing: 500 less 10 plus 4 is
    // 494.
    EXPECT_EQ(copyDocument(invoice, note, Source::deliveryNote, false).lines, 1);
    EXPECT_EQ(invoice.lines().at(0).det.cantidad, 6);
    payAndSave(invoice, 500);
    EXPECT_EQ(stored("P1").existencia, 494);
    EXPECT_TRUE(headerOf(note.control).devuelta);
}

TEST_P(Returns, GoodsGoBackToASupplierIfTheWarehouseHasThem) {
    const CpdocuML purchase = bought(docKind::invoice, 20), note = bought(docKind::deliveryNote, 0);
    Returning half(purchase, {5});
    // Five pieces are worth 50.40. The 20.00 still owed to the supplier fall first, and the other
    // 30.40 become an advance with him.
    EXPECT_EQ(half.split(), "20.00 0.00 30.40");
    half.draft.cpd.codalent = "02";
    EXPECT_TRUE(has(saveSale(half.draft).refused, "El almacén 02 no tiene existencia suficiente del producto P1."));
    half.draft.cpd.codalent = "01";
    const CpdocuML back = half.save();
    EXPECT_EQ(std::to_string(back.tipreg) + " " + back.tiptran.str() + " " + back.codalent.str(), "0 DEVxFAC 01");
    EXPECT_EQ(documents(docKind::debitOnInvoice, docSide::supplier).at(0).montotot, 20);
    EXPECT_EQ(documents(docKind::supplierAdvance, docSide::supplier).at(0).montosal.text(), "30.40");
    const ProCliML supplier = party(docSide::supplier);
    EXPECT_TRUE(supplier.montodeb == 20 && supplier.fecha2 == rules().date && supplier.anticipos.text() == "30.40");
    EXPECT_EQ(party().anticipos, 0) << "the customer with the same code";

    EXPECT_EQ(Returning(note, {10}).save().numref, "000002");
    EXPECT_TRUE(headerOf(note.control).devuelta);
    // Returns to a supplier take goods out: 500 less 5 and 10. The month counts just the 5 of the
    // purchase invoice, not the 10 of the delivery note.
    EXPECT_EQ(stored("P1").existencia, 485);
    HisPro month;
    ASSERT_TRUE(qv::View(month).next());
    EXPECT_EQ(month.candevcompra.text() + " " + month.montodevcompra.text(), "5.000 45.00");
    EXPECT_EQ(inRegister(), "0.00");
}

TEST_P(Returns, TillsThatReturnAndCollectAtOnceTakeNothingTwice) {
    const CpdocuML invoice = sold({{"P1", 10}}, 0);
    constexpr int count = 4;
    const tests::Folder ready;
    // Each till leaves a folder with its number and waits until four are there, so that they start
    // together with the invoice already opened. After 20000 tries it goes on alone, so a till that
    // failed early does not block the others for good.
    const auto meet = [&](int till) {
        std::filesystem::create_directory(ready.path / std::to_string(till));
        for (int tries = 0; tries < 20000; ++tries) {
            if (std::distance(std::filesystem::directory_iterator(ready.path), {}) == count) break;
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
    };
    const auto collectAll = [&] {
        moveAccount(party(), {});
        const std::string control[] = {invoice.control.str()};
        // The balance is read after the lock. A return saved just before has lowered it already,
        // and collecting an older figure would take that part twice.
        CpdocuML owed = lockDocuments(control).at(0);
        moveAccount(party(), {.credits = owed.montosal});
        owed.montosal = 0;
        qv::update(owed);
    };
    std::deque<tests::Child> tills;
    for (int till = 0; till < count; ++till)
        tills.emplace_back([&] {
            const auto own = database.open();
            stores.business = own.get();
            Returning six(invoice, {6});
            meet(till);
            if (till == 0) return qv::inTransaction(collectAll);
            SavedSale sale = saveSale(six.draft);
            // When only the balance changed, because of the collection, the lines are the same and
            // the return can still be saved with a new refund. When refresh() answers true,
            // another till returned the goods. Six more of ten are not there, so this one gives
            // up, which is no failure.
            if (sale.outdated && !six.back.refresh()) {
                six.back.proposeRefund();
                sale = saveSale(six.draft);
            }
            if (!sale && !sale.outdated) throw std::runtime_error(sale.refused);
        });
    for (tests::Child& till : tills) EXPECT_TRUE(till.finishes());
    EXPECT_EQ(documents(docKind::invoiceReturn).size(), 1u);
    EXPECT_EQ(stored("P1").existencia, 496);
    EXPECT_EQ(headerOf(invoice.control).montosal, 0);
    // Holds in either order. If the return comes first, 69.60 are lowered and 46.40 collected. If
    // the collection comes first, it takes 116.00 and the return lowers nothing.
    EXPECT_EQ(party().montocre, 116);
}

TEST_P(Returns, AProgramThatDiesLeavesTheWholeReturnOrNone) {
    const CpdocuML invoice = sold({{"TEL", 2}, {"K", 2}}, 250);
    DetMovML anyLine;
    const auto state = [&] {
        return std::to_string(documentsOf(invoice.control).size()) + " " + headerOf(invoice.control).montosal.text() +
               " " + stored("A").existencia.text() + " " + party().anticipos.text() + " " + inRegister() + " " +
               std::to_string(countOnHand("TEL", "01")) + " " + std::to_string(qv::View(anyLine).count());
    };
    const std::string before = state();
    // Each round kills the save one statement later, until a round leaves a stored return behind.
    // Up to then the whole state must be as before the sale was returned. The bound of 100 ends
    // the loop if no return is ever stored.
    for (int statement = 1; documents(docKind::invoiceReturn).empty(); ++statement) {
        ASSERT_EQ(state(), before) << "killed before statement " << statement - 1;
        ASSERT_LT(statement, 100);
        connection.reset();  // an open file must not be inherited
        std::ignore = tests::Child([&] {
                          const auto own = database.open();
                          stores.business = own.get();
                          Returning all(invoice, {2, 2});
                          all.back.payOut(200);
                          // Put in place after the return was opened and its refund set, so the
                          // count begins with the statements of the save.
                          tests::Interrupted dies(*own, statement, [] { tests::killSelf(); });
                          stores.business = &dies;
                          std::ignore = saveSale(all.draft);
                      }).finishes();
        connection = database.open();
        stores.business = connection.get();
    }
    // All of it arrived together: three documents, nothing owed, and the 250 paid split into 200
    // handed back, 50.00 of advance and 50.00 still in the register. The three phones are on hand,
    // and the six lines are those of the sale and of its return.
    EXPECT_EQ(state(), "3 0.00 100.000 50.00 50.00 3 6");
}

}  // namespace shop::sales
