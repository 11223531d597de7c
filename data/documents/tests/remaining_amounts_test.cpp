/*
 * Checks how credit notes, returned goods and withheld taxes lower what is left of an invoice,
 * split by tax rate. The first tests work on AmountParts in memory, where taking a share returns
 * it and lowers the object. The others store documents and build RemainingAmounts from a sale or a
 * bill, which then takes the related stored documents into account. An object built earlier does
 * not show what was stored after it, so the tests build a new one after storing. Expected values
 * are compared as the short text that told makes.
 */
#include "data/documents/remaining_amounts.h"

#include <sstream>
#include <utility>

#include "data/documents/kinds.h"
#include "runtime/store/records.h"
#include "tests/support/empty_shop.h"

using qv::Number;

namespace shop {

namespace {

/** "base+tax" of each rate, "ex", "t2", "t3", "ret" and "int": only what is not 0. */
std::string told(const AmountParts& parts) {
    std::ostringstream text;
    const auto add = [&](const char* name, const Money& amount) {
        if (amount) text << name << Number(amount).plain() << " ";
    };
    for (const AmountParts::Rate& rate : parts.rates)
        if (rate.base || rate.tax)
            text << Number(rate.percent).plain() << "%:" << Number(rate.base).plain() << "+" << Number(rate.tax).plain()
                 << " ";
    add("ex:", parts.exempt);
    add("t2:", parts.tax2);
    add("t3:", parts.tax3);
    add("ret:", parts.withheld);
    add("int:", parts.unbooked);
    return text.str();
}

/** 100.00 at 16 %, 50.00 at 8 % and 30.00 exempt, with a second tax of 9.00 and 6.00 of VAT withheld. */
AmountParts mixed() {
    // The total is 209.00, of which the customer owes 203.00, because the withheld VAT is not paid
    // to the seller. Notes are measured against the 203.00.
    AmountParts parts;
    parts.rates = {{{16, 100, 16}, {8, 50, 4}, {}}};
    parts.exempt = 30;
    parts.tax2 = 9;
    parts.withheld = 6;
    return parts;
}

}  // namespace

TEST(AmountParts, ANoteTakesFromAllAlikeAndTheLastOneTheRest) {
    const struct {
        const char *amounts, *taken;  // the last note's parts
    } cases[] = {
        {"203", "16%:100+16 8%:50+4 ex:30 t2:9 ret:6 "},
        {"101.50", "16%:50+8 8%:25+2 ex:15 t2:4.5 ret:3 "},
        {"101.50 101.50", "16%:50+8 8%:25+2 ex:15 t2:4.5 ret:3 "},
        {"0.01", "16%:0.01+0 "},
        {"67.67 67.67 67.66", "16%:33.33+5.33 8%:16.66+1.34 ex:10 t2:3 ret:2 "},
        {"203 10", "int:10 "},  // nothing is left for the second one
    };
    for (const auto& [amounts, taken] : cases) {
        AmountParts left = mixed(), last, sum;
        Number given;
        std::istringstream words(amounts);
        // Each amount is taken from what the one before left over, so the last note gets the
        // remainder and no cent is lost: of three notes on 203.00, the third one is 67.66 and
        // takes 16.66 + 1.34 at 8 %, where rounding its own third would give 16.67 + 1.33.
        for (std::string amount; words >> amount; given = given + Number::of(amount)) {
            last = left.takeNote(Number::of(amount));
            sum += last;
            // The withheld part lowers the value of a note, and what finds no invoice amount goes
            // to unbooked. With both counted, the parts must give exactly the amount asked for.
            EXPECT_EQ(Money(last.total() + last.unbooked - last.withheld).text(), Money(Number::of(amount)).text());
        }
        EXPECT_EQ(told(last), taken) << amounts;
        EXPECT_EQ(Money(left.total() - left.withheld).text(), Money(std::max<Number>(203 - given, 0)).text())
            << amounts;
        // The withheld VAT moves along with the notes but is not part of total, hence 209.00 and
        // not 203.00.
        EXPECT_EQ(Money(sum.total() + left.total()).text(), "209.00");
    }
}

TEST(AmountParts, GoodsTakeFromTheirOwnRate) {
    AmountParts out = mixed(), left = mixed();  // all goods are still with the customer
    left.takeNote(Number::of("101.50"));        // half of everything was credited
    AmountParts back;
    // The second argument holds the goods still with the customer. 40.00 of their 100.00 come
    // back, so 40 % of the remaining 50.00 + 8.00 is taken, which is 20.00 + 3.20.
    back.rates[0] = {16, 40, Number::of("6.40")};
    EXPECT_EQ(told(left.takeGoods(back, out)), "16%:20+3.2 ");
    // The goods that came back must leave out before the next call, or the last ones would count
    // as a part and leave a remainder. Now goods and stock are equal and everything left is taken.
    out.rates[0].base -= 40, out.rates[0].tax -= Number::of("6.40");
    EXPECT_EQ(told(left.takeGoods(out, out)), "16%:30+4.8 8%:25+2 ex:15 t2:4.5 ");
    EXPECT_EQ(left.total().text(), "0.00");
}

TEST(AmountParts, NoPartOfAStoredNoteFallsBelowZero) {
    AmountParts left = mixed(), stored;
    stored.rates[0] = {16, 150, 24};  // more than was sold at that rate
    // The note exceeds its rate by 174.00 - 116.00 = 58.00. That surplus comes off the other
    // parts, whose 93.00 fall to 35.00, so the total still drops by the full amount of the note.
    left.takeStored(stored);
    EXPECT_EQ(left.rates[0].base.text(), "0.00");
    EXPECT_EQ(left.total().text(), "35.00");
}

namespace {

/** Documents as the program stores them. */
class StoredNotes : public tests::OnBoth {
  protected:
    StoredNotes() { create({"CpdocuML"}); }

    // The counter is static, so control numbers stay unique across the tests. A document refers to
    // itself in controldoc until fill says otherwise; fill runs last before the insert and can
    // replace any default.
    static CpdocuML store(const char* kind, Number amount, const std::function<void(CpdocuML&)>& fill = {}) {
        static int number = 0;
        CpdocuML cpd;
        cpd.control = "K" + std::to_string(++number);
        cpd.controldoc = cpd.control;
        cpd.numref = std::to_string(number);
        cpd.tipreg = docSide::customer, cpd.codigo = "C1", cpd.tiptran = kind;
        cpd.montotot = cpd.montosub = amount;
        if (fill) fill(cpd);
        qv::insert(cpd);
        return cpd;
    }
    /** 100.00 at 16 % for each 116.00. */
    static CpdocuML invoice(int amount, int financed = 0) {
        return store(docKind::invoice, amount, [&](CpdocuML& cpd) {
            cpd.porimp = 16;
            // The amount includes the tax, so 116 gives a base of 100.00 and a tax of 16.00.
            cpd.baseimponibleiva = Number(amount) * 100 / 116;
            cpd.montoimp = amount - cpd.baseimponibleiva;
            cpd.montogiros = financed;
        });
    }
    static CpdocuML on(const CpdocuML& document, const char* kind, int amount,
                       const std::function<void(CpdocuML&)>& fill = {}) {
        return store(kind, amount, [&](CpdocuML& cpd) {
            // The link is set before fill runs, so the base document's control replaces the note's
            // own one.
            cpd.controldoc = document.control;
            if (fill) fill(cpd);
        });
    }
    static std::string leftOf(const CpdocuML& document) {
        // The amounts are built anew from the database here, so that notes stored a moment ago
        // count.
        return told(RemainingAmounts(std::span(&document, 1)).of(document));
    }
};
ON_BOTH_DATABASES(StoredNotes);

}  // namespace

TEST_P(StoredNotes, OnlyDiscountsAndReturnsLowerAnInvoice) {
    const struct {
        const char *what, *kind, *left;
        std::function<void(CpdocuML&)> fill;
    } cases[] = {
        {"note without rates", docKind::creditOnInvoice, "16%:50+8 ", {}},
        {"other note of a receipt", docKind::creditOnInvoice, "16%:50+8 ",
         [](CpdocuML& c) { c.comoretimp = true, c.desdemodulo = "CxC"; }},
        {"VAT withheld with a receipt", docKind::creditOnInvoice, "16%:100+16 ",
         [](CpdocuML& c) { c.comoretimp = true, c.desdemodulo = "CxC", c.tipodoc = 1; }},
        {"note entered as a withholding", docKind::creditOnInvoice, "16%:100+16 ",
         [](CpdocuML& c) { c.comoretimp = true; }},
        {"note of a return", docKind::creditOnInvoice, "16%:100+16 ", [](CpdocuML& c) { c.tipodoc = 3; }},
        {"note of bills", docKind::creditOnInvoice, "16%:100+16 ", [](CpdocuML& c) { c.controlgir = "G"; }},
        {"note of bills at the sale", docKind::creditOnInvoice, "16%:100+16 ", [](CpdocuML& c) { c.numdoc = "1 P/G"; }},
        {"payment", docKind::paymentOfInvoice, "16%:100+16 ", {}},
    };
    for (const auto& [what, kind, left, fill] : cases) {
        const CpdocuML sale = invoice(116);
        on(sale, kind, 58, fill);
        EXPECT_EQ(leftOf(sale), left) << what;
    }
    const CpdocuML sale = invoice(116);
    store(docKind::invoiceReturn, 58, [&](CpdocuML& cpd) {
        // A return is tied to its sale by controldev, not by controldoc as a note is, and it
        // carries its own rate and base.
        cpd.controldev = sale.control;
        cpd.porimp = 16, cpd.baseimponibleiva = 50, cpd.montoimp = 8;
    });
    EXPECT_EQ(leftOf(sale), "16%:50+8 ");
}

TEST_P(StoredNotes, WhatWasWithheldOrCameBackIsNotWithheldAgain) {
    const CpdocuML sale = invoice(116);
    const auto toWithhold = [&] {
        const RemainingAmounts left({&sale, 1});
        return left.vatToWithhold(sale).text() + " of " + left.baseToWithhold(sale).text();
    };
    EXPECT_EQ(toWithhold(), "16.00 of 100.00");
    on(sale, docKind::incomeTaxWithheld, 1, [](CpdocuML& cpd) {
        cpd.baseimponible = 100;  // the whole one, as a sale notes it
        // The base already used is worked out from the amount and the percentage: 1.00 at 2 %
        // stands for 50.00. The 100.00 in baseimponible must not count, or nothing would be left
        // to withhold on.
        cpd.montoret = 1, cpd.porret = 2;
    });
    EXPECT_EQ(toWithhold(), "16.00 of 50.00");
    const auto withReceipt = [](CpdocuML& cpd) { cpd.comoretimp = true, cpd.desdemodulo = "CxC"; };
    on(sale, docKind::creditOnInvoice, 5, [&](CpdocuML& cpd) { withReceipt(cpd), cpd.tipodoc = 1; });
    on(sale, docKind::creditOnInvoice, 9, [&](CpdocuML& cpd) { withReceipt(cpd), cpd.codret = "MUNI"; });
    EXPECT_EQ(toWithhold(), "11.00 of 50.00") << "a tax of the town is no VAT";
    // 29.00 is a quarter of the invoice and takes 25.00 + 4.00, so 11.00 falls to 7.00 and 50.00
    // to 25.00.
    on(sale, docKind::creditOnInvoice, 29);
    EXPECT_EQ(toWithhold(), "7.00 of 25.00");
    store(docKind::invoiceReturn, 58, [&](CpdocuML& cpd) {
        cpd.controldev = sale.control;
        cpd.porimp = 16, cpd.baseimponibleiva = 50, cpd.montoimp = 8;
    });
    // Now 25.00 + 4.00 remain, less than the 50.00 and 5.00 already withheld on. Both results stop
    // at zero instead of turning negative.
    EXPECT_EQ(toWithhold(), "0.00 of 0.00");
}

TEST_P(StoredNotes, GoodsTakeTheTaxesThatWereWithheldOnThem) {
    const CpdocuML sale = store(docKind::invoice, 166, [](CpdocuML& cpd) {  // 50.00 are exempt
        cpd.porimp = 16, cpd.baseimponibleiva = 100, cpd.montoimp = 16;
        cpd.montoretimp = 8;
    });
    const auto receipt = [](CpdocuML& cpd) { cpd.comoretimp = true, cpd.desdemodulo = "CxC"; };
    on(sale, docKind::creditOnInvoice, 4, [&](CpdocuML& cpd) { receipt(cpd), cpd.tipodoc = 1; });
    on(sale, docKind::incomeTaxWithheld, 2, [](CpdocuML& cpd) { cpd.montoret = 2, cpd.porret = 2; });
    const auto withheldOn = [&](const AmountParts& goods) {
        const WithheldTaxes taxes = RemainingAmounts({&sale, 1}).withheldOn(sale, goods);
        return taxes.vat.text() + " " + taxes.incomeTax.text();
    };
    AmountParts quarter, exempt;
    // The withheld VAT is 8.00 at the sale plus 4.00 by receipt. A quarter of the taxed goods
    // takes 12.00 * 4 / 16 = 3.00 of it and 2.00 * 25 / 100 = 0.50 of income tax; exempt goods
    // take nothing.
    quarter.rates[0] = {16, 25, 4};
    exempt.exempt = 50;
    EXPECT_EQ(withheldOn(quarter) + ", " + withheldOn(exempt), "3.00 0.50, 0.00 0.00");
    store(docKind::invoiceReturn, 29, [&](CpdocuML& cpd) {
        cpd.controldev = sale.control;
        cpd.porimp = 16, cpd.baseimponibleiva = 25, cpd.montoimp = 4;
        cpd.montoretimp = 3, cpd.montoret = Number::of("0.50");
    });
    // The return noted the taxes it undid, so 9.00 and 1.50 are spread over the remaining 75.00 +
    // 12.00 and the next quarter gets the same share as the first.
    EXPECT_EQ(withheldOn(quarter) + ", " + withheldOn(exempt), "3.00 0.50, 0.00 0.00");
    const RemainingAmounts left({&sale, 1});
    EXPECT_EQ(told(left.of(sale)), "16%:75+12 ex:50 ret:6 ") << "both parts of the withheld VAT are undone alike";
    EXPECT_EQ(left.vatToWithhold(sale).text() + " " + left.baseToWithhold(sale).text(), "3.00 0.00");

    on(sale, docKind::creditOnInvoice, 125, receipt);  // a discount leaves 12.00, of which 4.38 are exempt
    AmountParts all = RemainingAmounts({&sale, 1}).of(sale), taxed = all;
    // Splits what is left into its taxed and its exempt part, so that each can be returned alone.
    exempt.exempt = std::exchange(taxed.exempt, Money());
    EXPECT_EQ(told(all), "16%:6.57+1.05 ex:4.38 ret:6 ");
    EXPECT_EQ(withheldOn(all), "9.00 1.50");
    // The taxed goods are worth 6.57 + 1.05 = 7.62 and cannot undo the full 10.50 of withheld
    // taxes. Income tax keeps its 1.50 and VAT is cut to 6.12; the missing 2.88 falls to the
    // exempt goods.
    EXPECT_EQ(withheldOn(taxed), "6.12 1.50") << "no goods give more than they are worth";
    EXPECT_EQ(withheldOn(exempt), "2.88 0.00") << "nor do those that stay keep more";
}

TEST_P(StoredNotes, NotesOnWhatIsExemptGiveTheWithheldVatBackOnce) {
    const CpdocuML sale = store(docKind::invoice, 216, [](CpdocuML& cpd) {
        cpd.porimp = 16, cpd.baseimponibleiva = 100, cpd.montoimp = 16;
        cpd.montoretimp = 12;
    });
    store(docKind::invoiceReturn, 116, [&](CpdocuML& cpd) {  // all that was taxed
        cpd.controldev = sale.control;
        cpd.porimp = 16, cpd.baseimponibleiva = 100, cpd.montoimp = 16;
    });
    // After the return 100.00 exempt and 12.00 of withheld VAT remain, so 88.00 are owed. Each
    // note of 44.00 is half of that: 50.00 less 6.00. The second one must find exactly the other
    // half, which holds only if into stored the withheld part of the first.
    for (const char* const left : {"ex:50 ret:6 ", ""}) {
        const AmountParts note = RemainingAmounts(std::span(&sale, 1)).takeNote(sale, 44);
        EXPECT_EQ(told(note), "ex:50 ret:6 ");
        on(sale, docKind::creditOnInvoice, 44, [&](CpdocuML& cpd) { note.into(cpd); });
        EXPECT_EQ(leftOf(sale), left);
    }
}

TEST_P(StoredNotes, TheSharesOfANoteOnABillMakeUpItsAmount) {
    const auto bill = [](CpdocuML& cpd) { cpd.controlgir = "T"; };
    std::vector<CpdocuML> sales;
    for (int i = 0; i < 3; ++i) {
        sales.push_back(store(docKind::invoice, 100));
        // Bills replace the whole debt of each sale. The notes that record this share controlgir
        // with the bill, which is how a note on the bill finds the three sales.
        on(sales.back(), docKind::creditOnInvoice, 100, bill);
    }
    const CpdocuML bills = store(docKind::bill, 300, bill);
    on(bills, docKind::creditOnBill, 50);  // 16.67 of each would be a cent too much
    Money left;
    for (const CpdocuML& sale : sales) left += RemainingAmounts(std::span(&sale, 1)).of(sale).total();
    EXPECT_EQ(left, Money(250));
    // The shares add up to 50.00 with nothing unbooked, so the rounding difference is settled
    // among the sales.
    EXPECT_EQ(told(RemainingAmounts(std::span(&bills, 1)).takeNote(bills, 50)), "ex:50 ");
}

TEST_P(StoredNotes, ANoteOnABillTakesFromTheInvoicesBehindIt) {
    const CpdocuML one = invoice(116), other = store(docKind::invoice, 58);
    for (const CpdocuML* sale : {&one, &other})
        on(*sale, docKind::creditOnInvoice, 58, [](CpdocuML& cpd) { cpd.controlgir = "G"; });
    const auto bill = [](CpdocuML& cpd) { cpd.controlgir = "G"; };
    const std::vector bills{store(docKind::bill, 61, bill), store(docKind::bill, 61, bill)};  // 6.00 of interest
    on(bills[0], docKind::creditOnBill, 61);
    // Half of the financed amount is credited: 29.00 from each invoice and 3.00 of interest.
    EXPECT_EQ(leftOf(one) + leftOf(other), "16%:75+12 ex:29 ");
    RemainingAmounts left({&bills[1], 1});
    EXPECT_EQ(told(left.takeNote(bills[1], 61)), "16%:25+4 ex:29 int:3 ");
    // The same object knows the note it just took, though it was not stored. The half of the first
    // invoice that never went into bills stays untouched.
    EXPECT_EQ(told(left.of(one)) + told(left.of(other)), "16%:50+8 ");

    const CpdocuML financed = invoice(116, 58);
    // Bills made at the sale carry the control of the invoice itself, and montogiros tells how
    // much of it they cover. The 2.00 above the 58.00 is interest.
    const CpdocuML soldWith = store(docKind::bill, 60, [&](CpdocuML& cpd) { cpd.controlgir = financed.control.str(); });
    EXPECT_EQ(told(RemainingAmounts(std::span(&soldWith, 1)).takeNote(soldWith, 60)), "16%:50+8 int:2 ");
    // No invoice shares this controlgir, so the whole note is unbooked.
    const CpdocuML alone = store(docKind::bill, 60, [](CpdocuML& cpd) { cpd.controlgir = "H"; });
    EXPECT_EQ(told(RemainingAmounts(std::span(&alone, 1)).takeNote(alone, 60)), "int:60 ");
}

TEST_P(StoredNotes, BillsOfGoodsThatCameBackAreNoGift) {
    const CpdocuML back = invoice(116), kept = invoice(116);
    for (const CpdocuML* sale : {&back, &kept})
        on(*sale, docKind::creditOnInvoice, 116, [](CpdocuML& cpd) { cpd.controlgir = "R"; });
    const CpdocuML bill = store(docKind::bill, 240, [](CpdocuML& cpd) { cpd.controlgir = "R"; });  // 8.00 of interest
    store(docKind::invoiceReturn, 116, [&](CpdocuML& cpd) {
        cpd.controldev = back.control;
        cpd.porimp = 16, cpd.baseimponibleiva = 100, cpd.montoimp = 16;
    });
    RemainingAmounts left({&bill, 1});
    // 60.00 is a quarter of the bill: 2.00 of its 8.00 of interest and 58.00 of goods. The
    // returned sale has nothing left, so the kept one bears the 58.00 alone.
    EXPECT_EQ(told(left.takeNote(bill, 60)), "16%:50+8 int:2 ") << "the other invoice gives it all";
    // 64.00 uses up the 58.00 left of the kept sale and the 6.00 left of the interest.
    EXPECT_EQ(told(left.takeDiscount(bill, 64)), "16%:50+8 int:6 ");
    EXPECT_EQ(left.excess().text(), "0.00");
    // The last 116.00 of the bill stand for the goods that came back. No invoice can give them any
    // more, so they show up as excess.
    left.takeNote(bill, 116);
    EXPECT_EQ(left.excess().text(), "116.00");
    on(bill, docKind::creditOnBill, 60);
    EXPECT_EQ(leftOf(kept), "16%:50+8 ");
}

}  // namespace shop
