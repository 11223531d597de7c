// A month that the real saving routines have stored: its sales book, both summaries and the spreadsheet agree to the cent.
#include "data/documents/kinds.h"
#include "data/tables/propro.h"
#include "data/tables/tiposdevolucion.h"
#include "receivables/rules/credit_note.h"
#include "receivables/rules/entered_document.h"
#include "reports/books/sales_book.h"
#include "reports/books/spreadsheets.h"
#include "runtime/store/view.h"
#include "sales/core/goods_return.h"
#include "tests/stories/shop_sums/shop_sums.h"
#include "tests/support/books.h"
#include "tests/support/spreadsheet.h"
#include "tests/support/till.h"
#include "tests/system/system.h"

namespace shop::reports {

namespace {

using qv::Number;
using receivables::EnteredDocument;

const DateRange march{qv::Date(2026, 3, 1), qv::Date(2026, 3, 31)};

// Stores documents through the saving routines and hands back their headers as read from the
// database, so that the book is compared with what was stored and not with a draft. The products
// bring in the general rate, the rates 8 and 31, an exempt product and one made of parts.
class TaxedMonth : public Till {
  protected:
    struct Item {
        const char *code, *quantity, *discount = "0";
    };

    TaxedMonth() {
        createTheOthers();
        dct->actfaccxc = dct->actndcxc = dct->actnccxc = true;
        add(product("A", Number::of("3.33"), 100));
        add(product("B", Number::of("19.99"), 100, 8));
        add(product("C", Number::of("250.45"), 100, 31));
        InventML seed = product("E", Number::of("7.77"), 100, 0), kit = product("K", 30, 0);
        seed.exento = kit.procompuesto = true;
        add(std::move(seed));
        add(std::move(kit));
        ProPro part;
        part.codpro = "K";
        part.codpropro = "B";
        part.cantidad = 2;
        add(std::move(part));
        addCustomer("TAX", "Contribuyente");
        addCustomer("AGENT", "Contribuyente");
        addCustomer("END", "Consumidor Final");
        addCustomer("FREE", "Exento");
    }

    static void addCustomer(const std::string& code, const char* kind) {
        ProCliML pro;
        pro.prime();
        pro.tipreg = docSide::customer;
        pro.codigo = pro.nombre = code;
        pro.tipocli = kind;
        pro.codven = "V1";
        pro.percredito = true;
        pro.diascre = 30;
        pro.pormaxdesglo = 50;
        // AGENT alone withholds at the sale itself, 75 % of the VAT: 12.00 of 16.00.
        pro.conespecial = code == "AGENT";
        pro.porretimp = pro.conespecial ? 75 : 0;
        qv::insert(pro);
    }
    static ProCliML customer(const char* code) {
        ProCliML pro;
        pro.tipreg = docSide::customer;
        pro.codigo = code;
        EXPECT_TRUE(qv::get(pro));
        return pro;
    }
    static CpdocuML header(const std::string& control) {
        CpdocuML cpd;
        cpd.control = control;
        EXPECT_TRUE(qv::get(cpd));
        return cpd;
    }

    enum Terms { cash, credit, bills };
    // Follows the order of a till: buyer, lines, discount and then the terms, since the amount to
    // pay rests on what came before. Credit and bills go through station 02, so that one day can
    // have sales of two registers.
    static CpdocuML save(SaleKind kind, const char* buyer, qv::Date day, const std::vector<Item>& items,
                         const char* discount = "0", Terms terms = cash) {
        dct->estacion = terms == cash ? "01" : "02";
        SaleRules today = rules();
        today.date = day;
        Draft draft(kind, today);
        welcome(draft, buyer);
        for (const Item& item : items) draft.put(typed(draft, item.code, Number::of(item.quantity), item.discount));
        Payment payment(draft);
        payment.montodes = discount;
        EXPECT_EQ(payment.discountTyped().why(), "");
        if (terms == credit) {
            draft.cpd.montopag = 0;
            EXPECT_EQ(payment.paidTyped().why(), "");
        } else if (terms == bills) {
            // 60 move from the cash part to the bills, so the sum of both stays the same; the cash
            // part must hold that much. The plan is made for 66 in 2 bills, 6 more than the part
            // they finance.
            draft.cpd.montoefe -= 60;
            draft.cpd.montogiros = 60;
            draft.financing.fecha = day;
            draft.financing.bills = planOfBills(66, 2, day + 30, 30);
        }
        const SavedSale sale = saveSale(draft);
        EXPECT_EQ(sale.refused, "");
        return header(sale.control);
    }

    // Gives back `quantities` in the order of the invoice's lines. The invoice is opened first,
    // because the lines to change come from it, and the refund is proposed last, when the
    // quantities are known.
    static CpdocuML returnPartOf(const CpdocuML& invoice, const std::vector<const char*>& quantities) {
        TiposDevolucion reason;
        reason.coddev = reason.nombre = "MD";
        if (!qv::get(reason)) qv::insert(reason);
        SaleRules ofReturns = rules();
        static_cast<SaleSwitches&>(ofReturns) = switchesOf(SaleVariant::returns);
        Draft draft(returnKind(docSide::customer, false), ofReturns);
        GoodsReturn back(draft);
        EXPECT_EQ(back.open(invoice).why(), "");
        for (std::size_t line = 0; line < quantities.size(); ++line)
            back.setQuantity(line, Number::of(quantities[line]));
        draft.cpd.coddev = "MD";
        back.proposeRefund();
        const SavedSale sale = saveSale(draft);
        EXPECT_EQ(sale.refused, "");
        return header(sale.control);
    }

    static CpdocuML enter(EnteredDocument::Kind kind, bool inBook) {
        EnteredDocument document(kind);
        document.begin(customer("TAX"));
        document.inBook = inBook;
        document.number = "7001";
        document.description = "Flete";
        document.amount = 1000;
        EXPECT_EQ(document.amountTyped().why(), "");
        if (kind == EnteredDocument::invoice) {
            document.base[0] = 600;
            document.base[1] = 300;
            EXPECT_EQ(document.baseTyped(1).why(), "");
        }
        receivables::SaveAttempt attempt;
        const receivables::Saved saved = saveEntered(document, attempt);
        EXPECT_EQ(saved.refused, "");
        return saved.first;
    }

    // Reads the header anew, because an earlier return or note may have changed the invoice since
    // the caller got his copy. The VAT is proposed after the documents and `inBook` are set, as it
    // is worked out from the note as it stands.
    static void creditOn(const CpdocuML& invoice, const Number& amount, bool inBook) {
        receivables::CreditNote note;
        note.customer = customer(invoice.codigo.c_str());
        note.inBook = inBook;
        note.terms = {"V1", "Rebaja", march.to, {}};
        note.documents = {receivables::openItem(header(invoice.control.str()), amount)};
        note.proposeVat();
        receivables::SaveAttempt attempt;
        EXPECT_EQ(saveCreditNote(note, attempt).refused, "");
    }

    static VatAmounts sumOf(const SalesBookRows& rows) {
        VatAmounts sum;
        for (const SalesBookRow& row : rows) (sum += row.taxpayers) += row.consumers;
        return sum;
    }
    // As one text, a failure shows the figures of all three rates together. The exempt amount is
    // not in it and has to be compared apart.
    static std::string basesAndTaxes(const VatAmounts& amounts) {
        std::string all;
        for (std::size_t rate = 0; rate < 3; ++rate)
            all += amounts.base[rate].text() + " " + amounts.tax[rate].text() + " ";
        return all;
    }
};
ON_BOTH_DATABASES(TaxedMonth);

TEST_P(TaxedMonth, TheBookItsSummariesAndItsSpreadsheetAgreeWithTheDocuments) {
    glo->imppor = 16;
    // Chosen so that cents must be rounded: 1.005 pieces at 3.33 are 3.34665 even before the
    // discount of 3 %.
    const std::vector<Item> mixed{
        {"A", "1.005", "3%"}, {"B", "3", "1"}, {"C", "0.335", "7%"}, {"E", "2.5"}, {"K", "2"}};
    std::vector<CpdocuML> documents{save(SaleKind::invoice, "TAX", march.from, mixed, "13.33"),
                                    save(SaleKind::invoice, "END", march.to, mixed, "5%", bills),
                                    save(SaleKind::invoice, "TAX", rules().date, {{"A", "50"}}, "0", credit),
                                    save(SaleKind::returned, "AGENT", rules().date, {{"B", "5"}}),
                                    enter(EnteredDocument::invoice, true)};
    documents.push_back(returnPartOf(documents[0], {"0.335", "1", "0.111", "1", "1"}));
    documents.push_back(returnPartOf(documents[2], {"5"}));  // its note on the invoice has no row of its own
    const CpdocuML exempt = save(SaleKind::invoice, "FREE", rules().date, {{"A", "3"}});
    const CpdocuML debitNote = enter(EnteredDocument::debitNote, true);
    enter(EnteredDocument::debitNote, false);
    creditOn(documents[2], 29, true);
    creditOn(documents[2], 58, false);
    // AGENT only gave goods back in this month, so the spreadsheet must show the amount below 0.
    // Were it 0, that last check would prove nothing.
    const Number withheld = documents[3].montoretimp;
    ASSERT_NE(withheld, 0);

    const SalesBook book = readSalesBook(march, {16, 8, 31}).value();
    // The 7 documents, the debit note in the book and the credit note of 29 make 9 rows. The sale
    // to FREE and the two notes kept out of the book get none.
    EXPECT_EQ(book.rows.size(), documents.size() + 2);
    // Starts with what the loop below does not reach. The sale to FREE has no row, but its total
    // must turn up in `leftOut`; the credit note of 58 and the second debit note belong to
    // neither.
    Money belongs = exempt.montotot + debitNote.montotot - 29;
    for (const CpdocuML& cpd : documents) {
        const auto row = std::ranges::find_if(book.rows, [&](const SalesBookRow& one) {
            return one.kind == cpd.tiptran && one.number == tenDigits(cpd.numref.str());
        });
        ASSERT_NE(row, book.rows.end()) << cpd.numref.str();
        const VatAmounts stored{{},
                                {cpd.baseimponibleiva, cpd.baseimponibler, cpd.baseimponiblel},
                                {cpd.montoimp, cpd.montoimpr, cpd.montoimpl}};
        // A return stands in the book with its signs turned. END is the one buyer here whose
        // amounts go to the column of consumers.
        const bool returned = cpd.tiptran == docKind::invoiceReturn;
        EXPECT_EQ(basesAndTaxes(cpd.codigo == "END" ? row->consumers : row->taxpayers),
                  basesAndTaxes(returned ? -stored : stored));
        belongs += returned ? -cpd.montotot : Number(cpd.montotot);
    }

    const VatAmounts sum = sumOf(book.rows);
    Money leftOut;
    for (const LeftOut& reason : book.leftOut) leftOut += reason.amount;
    EXPECT_EQ(book.leftOut[LeftOut::otherKindOfCustomer].documents, 1);
    EXPECT_EQ(Money(sum.total() + leftOut).text(), belongs.text());
    for (const SummedBy groups : {SummedBy::day, SummedBy::dayAndRegister})
        EXPECT_EQ(basesAndTaxes(sumOf(summarize(book.rows, groups))), basesAndTaxes(sum));

    // The day with sales at stations 01 and 02 has to be split. Otherwise the loop above would
    // have compared the same grouping twice.
    EXPECT_GT(summarize(book.rows, SummedBy::dayAndRegister).size(), summarize(book.rows, SummedBy::day).size());

    const tests::Folder folder;
    tests::ReadSheet sheet(writeSpreadsheet(Spreadsheet::salesBook, march, folder.path).value().file);
    // With 9 rows the totals stand in row 19. From column 10 on, base and tax take turns for each
    // rate: 10 and 11, 12 and 13, 14 and 15.
    const int totals = 10 + static_cast<int>(book.rows.size());
    const VatAmounts inSheet{sheet.amount(totals, 9),
                             {sheet.amount(totals, 10), sheet.amount(totals, 12), sheet.amount(totals, 14)},
                             {sheet.amount(totals, 11), sheet.amount(totals, 13), sheet.amount(totals, 15)}};
    EXPECT_EQ(basesAndTaxes(inSheet), basesAndTaxes(sum));
    EXPECT_EQ(inSheet.exempt.text(), sum.exempt.text());
    EXPECT_EQ(sheet.amount(totals, 18), -withheld);
}

TEST_P(TaxedMonth, WhatCustomersWithholdStandsInItsOwnColumnAndNowhereElse) {
    tests::Books().setUp(true, true);
    dct->actpagcxc = true;
    dct->porretimpcli = 75;
    glo->imppor = 16;
    add(product("P", 100, 100));
    const qv::Date day = rules().date;
    const auto sold = [&](const char* buyer, const char* pieces) {
        return save(SaleKind::invoice, buyer, day, {{"P", pieces}}, "0", credit);
    };
    creditOn(sold("AGENT", "1"), 52, true);  // he withheld 12.00, and 6.00 of them go back
    receivables::Receipt receipt;
    receipt.customer = "TAX";
    receipt.documents = {receivables::openItem(header(sold("TAX", "2").control.str()), 232)};
    // TAX withholds when he pays: 24 is 75 % of the 32 VAT in 232. The further 58 are 50 and their
    // VAT of 8. `net()` is asked after both are set, and 232 - 24 - 58 leaves 150 to pay.
    receipt.deductions.vat.amount = 24;
    receipt.deductions.further[0] = {58, {}, {}, true, "Rebaja"};
    receipt.split.montoefe = receipt.net();
    receipt.terms = {"V1", "Abono", day, {}};
    receivables::CreditNote withheld;
    withheld.customer = customer("TAX");
    withheld.documents = {receivables::openItem(header(sold("TAX", "1").control.str()), 12)};
    // These 12 are 75 % of the invoice's VAT of 16. They count as withheld, so they lower neither
    // the base nor the VAT of the month.
    withheld.asWithholding = true;
    withheld.terms = receipt.terms;
    receivables::SaveAttempt attempts[4];
    EXPECT_EQ(saveReceipt(receipt, attempts[0]).refused + saveCreditNote(withheld, attempts[1]).refused, "");
    for (const auto kind : {EnteredDocument::invoice, EnteredDocument::debitNote}) {
        EnteredDocument entered(kind);
        entered.begin(customer("AGENT"));
        entered.number = "7001";
        entered.description = "Flete";
        entered.amount = 100;
        EXPECT_EQ(entered.amountTyped().why(), "");
        // The kind serves as an index behind the two attempts already used, so invoice and
        // debitNote must be 0 and 1 to stay within the four.
        EXPECT_EQ(saveEntered(entered, attempts[2 + kind]).refused, "");
    }
    // The base is 50 left of AGENT's sale after its note, 200 - 50 from the receipt's sale, 100
    // from the third sale and 100 from each entered document: 500, with 80 of VAT. Withheld are 6
    // + 24 + 12, and 12 on each entered document: 66.
    EXPECT_TRUE(agree(tests::taxBooks(march), {{"base at 16 %", 500}, {"VAT at 16 %", 80}, {"VAT withheld", 66}}));
    // The total is 500 + 80. The VAT of notes comes to 0 because the debit note's 16 meet 8 from
    // AGENT's credit note and 8 from the receipt's deduction.
    EXPECT_TRUE(agree(
        tests::notesAndSalesOf(march),
        {{"total", 580}, {"VAT", 80}, {"VAT of notes", 0}, {"VAT withheld", 66}, {"VAT withheld that is posted", 42}}));
}

}  // namespace

}  // namespace shop::reports
