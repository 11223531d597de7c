// Documents that the program's own saving code made, posted to accounting.
#include <deque>
#include <random>
#include <set>

#include "data/banks/movements.h"
#include "data/products/codes.h"
#include "data/tables/bancos.h"
#include "data/tables/departml.h"
#include "data/tables/propro.h"
#include "receivables/rules/account.h"
#include "receivables/tests/office.h"
#include "runtime/store/view.h"
#include "sales/core/goods_return.h"
#include "tests/support/books.h"
#include "tests/support/stock_room.h"
#include "tests/support/till.h"

using qv::Number;
using shop::posting::Group;
using tests::Lines;

namespace {

// What sellAnything() draws from. Each code needs its product from addGoods().
constexpr const char* goods[] = {"A", "B", "C", "EXENTO", "LICOR", "SERVICIO", "KIT"};

class PostingStory : public Till {
  protected:
    // The account names set here, "1.C1", "T-C1" and "4.CREDITO", are those that the tests look
    // for in the vouchers.
    PostingStory() {
        create({"DepartML", "Movbanco", "Conbanco"});
        books.setUp(true, false);
        changeCustomer([](ProCliML& pro) {
            pro.pormaxdesglo = 50;
            pro.anticipos = 100000;
            pro.cuentacon = "1.C1";
            pro.cuentater = "T-C1";
        });
        DepartML dep;
        dep.codigo = "01";
        dep.cuentaventacre = "4.CREDITO";
        qv::insert(dep);
        addGoods();
    }

    static void addGoods() {
        add(product("A", 100, 9000));
        add(product("B", Number::of("3.33"), 9000, 8));
        add(product("C", Number::of("77.77"), 9000, 31));
        // One product for each special case: no VAT, two further taxes, a service, and a kit that
        // is made of two pieces of A.
        InventML exempt = product("EXENTO", Number::of("1.05"), 9000, 0), liquor = product("LICOR", 19, 9000),
                 service = product("SERVICIO", 45, 0), kit = product("KIT", 150, 0);
        exempt.exento = true;
        liquor.imppor2 = 10;
        liquor.imppor3 = Number::of("2.5");
        // Has an account of its own for cash sales but none for credit, so a sale on credit falls
        // back to the general SERCRE.
        service.tipinv = 1;
        service.cuentaventacon = "4.SERVICIO";
        kit.procompuesto = true;
        for (InventML* inv : {&exempt, &liquor, &service, &kit}) qv::insert(*inv);
        ProPro part;
        part.codpro = "KIT";
        part.codpropro = "A";
        part.cantidad = 2;
        qv::insert(part);
    }

    static SaleRules withAllTaxes() {
        // Turns on the further taxes, and turns off the source invoice and the register, so that a
        // return can be drawn without an invoice and no register has to be open.
        SaleRules all = rules();
        all.tax2 = all.tax3 = true;
        all.sourceInvoice = all.usesRegister = false;
        return all;
    }

    static void finance(Draft& draft, Payment& payment, const Money& amount) {
        // Moves the amount from cash to bills, so the sum paid stays the same. The bills come to 5
        // more than the amount; that difference does not show in the receivable of the sale's
        // voucher.
        payment.amount(Payment::cash) -= amount;
        payment.amount(Payment::financed) = amount;
        draft.financing.fecha = draft.rules.date;
        draft.financing.bills = planOfBills(amount + 5, 2, draft.rules.date + 30, 30);
    }

    /** Lines, discounts, withholdings and the way to pay are drawn by chance. */
    static void sellAnything(SaleKind kind, std::mt19937& chance) {
        // Static, because the lambda below captures nothing and can read it only so.
        static bool withholds;
        withholds = chance() % 2;
        changeCustomer([](ProCliML& pro) {
            pro.conespecial = withholds;
            pro.porretimp = 75;
        });
        Draft draft(kind, withAllTaxes());
        welcome(draft);
        for (unsigned lines = 1 + chance() % 4; lines; --lines) {
            const char* code = goods[chance() % std::size(goods)];
            const int quantity = 1 + static_cast<int>(chance() % 7);
            draft.put(typed(draft, code, quantity, chance() % 2 ? "7%" : "0"));
        }
        Payment payment(draft);
        payment.montodes = chance() % 2 ? "3%" : "0";
        ASSERT_EQ(payment.discountTyped().why(), "");
        // Nothing paid, a part, the exact total, and more than the total.
        const Number shares[] = {0, Number::of("0.4"), 1, Number::of("1.5")};
        draft.cpd.montopag = draft.cpd.montotot * shares[chance() % 4];
        ASSERT_EQ(payment.paidTyped().why(), "");
        // Worked out once, before either branch takes from the cash, so at most half of it leaves:
        // of 100 in cash, 25 may become bills and another 25 an advance or withheld tax. With no
        // cash both branches are skipped.
        const Money quarter = draft.cpd.montoefe / 4;
        if (kind == SaleKind::invoice && quarter && chance() % 2) finance(draft, payment, quarter);
        if (kind == SaleKind::invoice && quarter && chance() % 2) {
            payment.amount(Payment::cash) -= quarter;
            (chance() % 2 ? draft.cpd.montopa : draft.cpd.montoret) = quarter;  // an advance, or income tax withheld
        }
        ASSERT_EQ(saveSale(draft).refused, "");
    }

    // Sells one A and one B. A costs 116.00 with 16% VAT and B 3.60 with 8%, in all 119.60. It
    // throws because ASSERT macros cannot be used in a function that returns a value.
    static std::string sellOne() {
        Draft draft(SaleKind::invoice, withAllTaxes());
        welcome(draft);
        draft.put(typed(draft, "A", 1));
        draft.put(typed(draft, "B", 1));
        const Payment payment(draft);
        const SavedSale sale = saveSale(draft);
        if (!sale) throw std::runtime_error(sale.refused);
        return sale.number;
    }

    tests::Books books;
};

}  // namespace

TEST_P(PostingStory, ASaleLineByLine) {
    changeCustomer([](ProCliML& pro) {
        pro.conespecial = true;
        pro.porretimp = 75;
    });
    Draft draft(SaleKind::invoice, withAllTaxes());
    welcome(draft);
    draft.put(typed(draft, "A", 1, "10%"));
    draft.put(typed(draft, "SERVICIO", 2));
    Payment payment(draft);
    payment.montodes = "10%";
    ASSERT_EQ(payment.discountTyped().why(), "");
    draft.cpd.montopag = 100;
    ASSERT_EQ(payment.paidTyped().why(), "");
    finance(draft, payment, 40);
    ASSERT_EQ(saveSale(draft).refused, "");
    // The 10% on A takes 10 and the 10% on the remaining 180 takes 18, together 28. VAT is 16% of
    // 162, or 25.92, and 75% of it is withheld, 19.44. The total is 187.92; less 60 in cash and
    // the 19.44, the customer owes 108.48, which includes the 40 in bills. Debits are positive and
    // credits negative, and all lines add up to zero.
    EXPECT_EQ(books.post(Group::sales).of("000100"),
              (Lines{"VENCAJA|Ingreso en Caja||60.00", "1.C1|Por cobrar|T-C1|108.48", "VENDES|Descuentos||28.00",
                     "4.CREDITO|Producto A||-100.00", "SERCRE|Producto SERVICIO||-90.00",
                     "VENIMP|Impuesto IVA|VENFIS|-25.92", "RETIMPVEN|Retencion Impuesto IVA|VENFIS|19.44",
                     "INVCOM|Costos Inventario|VENFIS|50.00", "INVREAL|Inventario|VENFIS|-50.00"}))
        << "the service costs, too, but no warehouse had it";
    EXPECT_EQ(books.post(Group::receivables).headers, Lines{}) << "the note of the bills only mirrors the sale";
}

TEST_P(PostingStory, AReturnOnAnInvoiceIsPostedOnceAndTheAccountShowsItsNoteAndAdvance) {
    Draft sale(SaleKind::invoice, withAllTaxes()), draft(SaleKind::returned, withAllTaxes());
    welcome(sale);
    sale.put(typed(sale, "A", 2));
    CpdocuML invoice;
    invoice.control = FiscalTill::payAndSave(sale, 202);  // 30 of 232 are owed
    ASSERT_TRUE(qv::get(invoice));
    // withAllTaxes() turned this off, but here the return starts from a stored invoice.
    draft.rules.sourceInvoice = true;
    GoodsReturn back(draft);
    ASSERT_EQ(back.open(invoice).why(), "");
    back.setQuantity(0, 1);
    draft.cpd.coddev = "MD";
    back.proposeRefund();
    // One piece comes back for 116. Of that, 66 are paid out, 30 settle what the invoice still
    // owed, and the remaining 20 become an advance.
    back.payOut(66);
    ASSERT_EQ(saveSale(draft).refused, "");

    const auto posted = books.post(Group::sales);
    EXPECT_EQ(posted.unbalanced(), Lines{});
    // Sale and return together: VAT -32 and +16, cash 202 less 66, and a receivable of 30 less 50.
    EXPECT_EQ(posted.sum("VENIMP").text() + " " + posted.sum("VENCAJA").text() + " " + posted.sum("1.C1").text(),
              "-16.00 136.00 -20.00");
    EXPECT_EQ(books.post(Group::receivables).headers, Lines{});
    const receivables::Account account = receivables::accountOf("C1");
    Lines credits;
    for (const receivables::Movement& row : account.movements)
        if (row.credit) credits.push_back(row.tiptran + " " + row.credit.text());
    // The account splits the 50 that the voucher showed as one sum: 30 against the invoice and 20
    // as an advance.
    EXPECT_EQ(credits, (Lines{"PAGxFAC -202.00", "N/CxFAC -30.00", "N/CxP/A -20.00"}));
}

TEST_P(PostingStory, AMonthOfSalesAndReturnsAgreesWithItsHeaders) {
    // A fixed seed, and plain remainders instead of the library's distributions, give the same
    // sales on every run.
    std::mt19937 chance(7);
    // Every fourth document is a return, which makes 20 returns and 60 invoices.
    for (int i = 0; i < 80; ++i) sellAnything(i % 4 ? SaleKind::invoice : SaleKind::returned, chance);
    Money taxes, owed, furtherTaxes;
    CpdocuML cpd;
    for (qv::View all(cpd); all.next();) {
        // The expected sums are taken from the stored headers, independently of the posting. Tax
        // on a sale is a credit and counts as negative; a return turns the sign.
        const Money tax = cpd.montoimp + cpd.montoimpr + cpd.montoimpl + cpd.montoimp2 + cpd.montoimp3;
        if (cpd.tiptran == "FAC") {
            taxes -= tax;
            owed += cpd.montosal + cpd.montogiros;
            furtherTaxes += cpd.montoimp3;
        } else if (cpd.tiptran == "DEVxFAC") {
            taxes += tax;
            // A return lowers the debt by its total, less the VAT withheld and the money paid
            // back, but not by less than zero.
            owed -= std::max<Number>(cpd.montotot - cpd.montoretimp - cpd.montopagf, 0);
        }
    }
    // Makes sure that chance drew the cases that matter; otherwise the comparisons below could
    // pass on zeros.
    ASSERT_TRUE(furtherTaxes && owed);
    for (const bool permanent : {false, true})
        for (const bool general : {false, true}) {
            // The first switch decides whether cost and stock are posted, the second whether debts
            // go to the general account or to the customer's own.
            books.setUp(permanent, general);
            const auto posted = books.post(Group::sales);
            // One header for the sales and one for the returns.
            EXPECT_EQ(posted.headers.size(), 2u);
            EXPECT_EQ(posted.unbalanced(), Lines{});
            EXPECT_EQ(posted.problems, Lines{});
            EXPECT_EQ(posted.sum("VENIMP").text(), taxes.text());
            EXPECT_EQ(posted.sum(general ? "CXCGEN" : "1.C1").text(), owed.text());
            EXPECT_EQ(posted.sum("INVREAL") != 0, permanent);
            EXPECT_TRUE(posted.sum("4.SERVICIO") != 0);
        }
}

TEST_P(PostingStory, WhatADeletedProductBroughtStaysInItsVouchers) {
    createTheOthers();
    for (const qv::Table* table : qv::allTables())
        if (table->place == qv::Place::invoices) qv::createTable(*business, *table);
    // This sale of A and B is the one whose voucher is examined. The random ones after it show
    // that posting meets no problem with any of the goods deleted.
    const std::string sold = sellOne();
    std::mt19937 chance(3);
    for (int i = 0; i < 30; ++i) sellAnything(i % 3 ? SaleKind::invoice : SaleKind::returned, chance);
    // Posts all sales again and keeps, of the first sale's voucher, the lines that stand for
    // deleted products.
    const auto deletedIn = [&] {
        const auto posted = books.post(Group::sales);
        EXPECT_EQ(posted.problems, Lines{});
        Lines lines = posted.of(sold);
        std::erase_if(lines, [](const std::string& line) { return line.find("|Productos eliminados|") == line.npos; });
        return lines;
    };
    EXPECT_EQ(deletedIn(), Lines{});
    for (const char* code : {"A", "SERVICIO", "KIT"}) deleteProduct(code);
    // The 100 of A has moved to the common line, while B is still posted under its own name.
    EXPECT_EQ(deletedIn(), Lines{"INVCON|Productos eliminados||-100.00"});
    for (const char* code : {"B", "C", "EXENTO", "LICOR"}) deleteProduct(code);
    // With B gone as well, its 3.33 joins the 100 in the same line.
    EXPECT_EQ(deletedIn(), Lines{"INVCON|Productos eliminados||-103.33"}) << "no line is left";
}

TEST_P(PostingStory, StockAndBankMovements) {
    tests::stockRoom::signInStorekeeper();
    ASSERT_TRUE(tests::stockRoom::record(inventory::stockKind::charge(), "01", {{"A", 3}}));
    ASSERT_TRUE(tests::stockRoom::record(inventory::stockKind::discharge(), "01", {{"A", 1}, {"LICOR", 2}}));
    // Both documents have the number 000001, so their lines come together. The charge is 3 pieces
    // at a cost of 50, or 150; the discharge is one A at 50 and two LICOR at 9.50, or 69.
    EXPECT_EQ(books.post(Group::stock).of("000001"),
              (Lines{"INVREAL|Inventario|COMFIS|150.00", "INVCOM|Costos Inventario|COMFIS|-150.00",
                     "INVCOM|Costos Inventario|COMFIS|69.00", "INVREAL|Inventario|COMFIS|-69.00"}));
    Bancos ban;
    ban.codigo = ban.cuentacon = "B1";
    qv::insert(ban);
    Movbanco mov;
    mov.control = mov.referen = "D1";
    mov.codigo = "B1";
    mov.tiporef = "DP";
    mov.fecha = rules().date;
    mov.debitos = 500;
    // Holds the bank's side of the deposit. The line on CAJA added below gives the credit of 500
    // that balances it.
    std::vector<Conbanco> lines = ownLines(mov, ban);
    lines.emplace_back().cuentacon = "CAJA";
    lines.back().creditos = 500;
    storeMovement(true, mov, lines, {});
    const auto posted = books.post(Group::banks);
    EXPECT_EQ(posted.sum("B1").text() + " " + posted.sum("CAJA").text(), "500.00 -500.00");
}

TEST_P(PostingStory, TwoStationsPostWhileAThirdSells) {
    constexpr int runs = 10, sales = 30;
    // Gives the posting stations a document to post, even if they start before the seller.
    sellOne();
    // A deque, because it adds elements without moving those that are already there.
    std::deque<tests::Child> stations;
    for (int station = 0; station < 3; ++station)
        stations.emplace_back([&] {
            // Each child opens its own connection to the common database and keeps its station
            // tables in memory, so the children share nothing but the business data.
            const auto shared = database.open(), own = qv::openFile(":memory:");
            qv::Stores mine;
            mine.business = shared.get();
            mine.station = own.get();
            qv::useStores(&mine);
            createTables(*own, qv::Place::station);
            // Station 0 sells, and the other two post.
            for (int i = 0; station == 0 && i < sales; ++i) sellOne();
            for (int i = 0; station > 0 && i < runs; ++i) {
                posting::PostingRun run(books.march(Group::sales));
                // A document seen while it is half stored would show up as a problem, which ends
                // the child with an exception.
                if (!run.write([](auto&&...) { return true; }) || run.problemCount())
                    throw std::runtime_error("half a document");
            }
        });
    for (tests::Child& station : stations) EXPECT_TRUE(station.finishes());
    EXPECT_EQ(company().preauto, 2 * runs) << "each voucher has a number of its own";
    // The first sale took number 100, so 101 was next; 30 further sales leave 131.
    EXPECT_EQ(company().nroinifac, 101 + sales);
    // All 31 sales are there, at 119.60 each: 3707.60.
    EXPECT_EQ(books.post(Group::sales).sum("VENCAJA").text(), Money(Number::of("119.60") * (1 + sales)).text());
}

ON_BOTH_DATABASES(PostingStory);

namespace shop::receivables {

class PostedNotes : public Office {};

TEST_P(PostedNotes, NotesArePostedButNotThoseThatTurnDebtsIntoBills) {
    create({"DepartML"});
    const tests::Books books;
    books.setUp(false, true);
    const std::string sold = invoice(10);
    // One for each document. The two kinds serve as indexes in the loop, and the note and the
    // bills take 2 and 3, so no two may share a value.
    SaveAttempt attempts[4];
    for (const auto kind : {EnteredDocument::invoice, EnteredDocument::debitNote}) {
        EnteredDocument typedIn(kind);
        typedIn.begin(customer());
        // The invoice and the debit note get the same number on purpose, to show below that just
        // the debit note is posted.
        typedIn.number = "A-7";
        typedIn.description = "Flete";
        typedIn.amount = 500;
        ASSERT_EQ(typedIn.amountTyped().why(), "");
        saved(saveEntered(typedIn, attempts[kind]));
    }
    CreditNote note;
    note.customer = customer();
    note.documents = {marked(sold, 116)};
    note.terms = terms();
    // Splits the 116 into 100 and 16 of VAT, as the voucher shows.
    note.proposeVat();
    saved(saveCreditNote(note, attempts[2]));
    const Financing plan{"Cuotas", today, 30, "V1", planOfBills(300, 3, today + 30, 30)};
    saved(financeDocuments("C1", {marked(sold, 300)}, plan, attempts[3]));

    const auto posted = books.post(Group::receivables);
    // Three for the credit note and three for the debit note. The entered invoice and the
    // financing of 300 add none.
    EXPECT_EQ(posted.entries.size(), 6u);
    EXPECT_EQ(posted.of("000100"),
              (Lines{"CXCGEN|N/CxFAC||-116.00", "VENDEV|Devolucion||100.00", "VENIMP|Impuesto|VENFIS|16.00"}));
    // The debit note is found under the number that the shop gave it, not under the typed A-7. Its
    // 500 bear 80 of VAT.
    EXPECT_EQ(posted.of("000050"),
              (Lines{"CXCGEN|N/D||580.00", "VENDEV|Devolucion||-500.00", "VENIMP|Impuesto|VENFIS|-80.00"}));
    EXPECT_EQ(books.post(Group::sales).of("A-7"), Lines{});
}

TEST_P(PostedNotes, VatWithheldLaterGoesWhereThatOfASaleGoesAndADiscountIsNone) {
    create({"DepartML"});
    const tests::Books books;
    books.setUp(false, true);
    Receipt receipt = inCash({marked(invoice(10), 580)});
    receipt.deductions.vat.amount = 80;
    // The flag says whether the deduction contains VAT: the 58 are posted as 50 and 8, while the
    // 29 below go to one account undivided.
    receipt.deductions.further[0] = {58, {}, {}, true, "Rebaja"};
    receipt.deductions.further[1] = {29, {}, {}, false, "Rebaja"};
    // Has to follow the deductions, because the net amount depends on them.
    receipt.split.montoefe = receipt.net();
    saved(trySaving(receipt));
    CreditNote note;
    note.customer = customer();
    note.documents = {marked(invoice(1), 12)};
    // Sends the 12 to the account of withheld VAT, where the 80 of the receipt went, and not to
    // that of returns.
    note.asWithholding = true;
    note.terms = terms();
    SaveAttempt attempt;
    saved(saveCreditNote(note, attempt));

    const auto posted = books.post(Group::receivables);
    EXPECT_EQ(posted.unbalanced(), Lines{});
    Lines all;
    for (const auto& entry : posted.entries)
        all.push_back(entry.account + " " + entry.text + " " + entry.amount.text());
    // Each deduction gives a credit to the customers' account followed by its debits, in the order
    // VAT, the two further ones, and the separate note.
    EXPECT_EQ(all, (Lines{"CXCGEN N/CxFAC -80.00", "RETIMPVEN Retencion Impuesto IVA 80.00",  //
                          "CXCGEN N/CxFAC -58.00", "VENDEV Devolucion 50.00", "VENIMP Impuesto 8.00",
                          "CXCGEN N/CxFAC -29.00", "VENDEV Devolucion 29.00",  //
                          "CXCGEN N/CxFAC -12.00", "RETIMPVEN Retencion Impuesto IVA 12.00"}));
}

ON_BOTH_DATABASES(PostedNotes);

}  // namespace shop::receivables
