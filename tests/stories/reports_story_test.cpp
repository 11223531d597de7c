// A month that the real saving routines have stored: its reports agree with each other and with the windows.
#include <tuple>

#include "data/company/station_file.h"
#include "data/documents/summary.h"
#include "data/tables/propro.h"
#include "receivables/rules/receipt.h"
#include "reports/books/sales_book.h"
#include "reports/books/spreadsheets.h"
#include "reports/reports.h"
#include "runtime/testing/scripted_user.h"
#include "runtime/values/picture.h"
#include "sales/core/copy.h"
#include "tests/stories/shop_sums/shop_sums.h"
#include "tests/support/books.h"
#include "tests/support/printed_list.h"
#include "tests/support/returns.h"
#include "tests/support/spreadsheet.h"
#include "tests/support/stock_room.h"
#include "tests/system/system.h"

namespace shop::sales {

namespace {

using tests::agree;

// Stores a month of sales, returns, receipts and stock documents through the program's own saving
// routines, then checks that the printed lists, the summary, the books and the stored rows give
// the same sums. The fixture seeds the products, and its helpers save documents and hand back
// their control or header, by which later steps find them. The expect helpers print lists for the
// period held in glo and compare cells as text or as numbers. Rates, switches and the customer are
// set before the first document, because what is stored later depends on them.
class ReportedMonth : public Shop {
  protected:
    using Goods = std::vector<std::tuple<const char*, int, const char*>>;  // code, quantity, discount

    // A, B and C begin with 100 pieces, the opening that expectStockAgrees is given later. K
    // begins with none and is made of 2 A and 2 B, so a sale of it has to show up in the stock of
    // its parts.
    ReportedMonth() {
        createTheOthers();
        // month() and summaryOf both read this period from glo, so the lists and the summary they
        // are compared with cover the same days.
        glo->fecprodes = qv::Date(2026, 3, 1), glo->fecprohas = qv::Date(2026, 3, 31), glo->coduser = "CAJA1";
        add(product("A", qv::Number::of("3.33"), 100));
        add(product("B", qv::Number::of("19.99"), 100, 8));
        add(product("C", qv::Number::of("250.45"), 100, 31));
        TiposDevolucion reason;
        reason.coddev = reason.nombre = "MD";
        add(std::move(reason));
        InventML whole = product("K", 30, 0);
        whole.procompuesto = true;
        add(std::move(whole));
        for (const char* part : {"A", "B"}) {
            ProPro rpp;
            rpp.codpro = "K", rpp.codpropro = part, rpp.cantidad = 2;
            qv::insert(rpp);
        }
    }

    /** `paid` below 0: all of it. */
    static std::string save(SaleKind kind, const Goods& goods, int paid = -1, const char* discount = "0") {
        // The order matters: the goods come first, then the discount on the whole, then the amount
        // paid, since each step builds on the total that the one before left.
        Draft draft(kind, rules());
        welcome(draft);
        for (const auto& [code, quantity, off] : goods) draft.put(typed(draft, code, quantity, off));
        Payment payment(draft);
        payment.montodes = discount;
        std::ignore = payment.discountTyped();
        // Zero is a real amount here, a sale wholly on credit. That is why "all of it" is a
        // negative number, which leaves what Payment has proposed.
        if (paid >= 0) {
            draft.cpd.montopag = paid;
            std::ignore = payment.paidTyped();
        }
        // A refusal is reported but does not stop the story: ASSERT cannot be used in a function
        // that returns a value.
        const SavedSale sale = saveSale(draft);
        EXPECT_EQ(sale.refused, "");
        return sale.control;
    }

    // Reads the row from the database at each call, so a caller sees what earlier documents have
    // done to it. If there is no such row the test fails, but goes on with a header that holds
    // just its control.
    static CpdocuML header(const std::string& control) {
        CpdocuML cpd;
        cpd.control = control;
        EXPECT_TRUE(qv::get(cpd));
        return cpd;
    }

    /** Takes back so much of the first lines. `paidOut` below 0: all that can be paid out. */
    static CpdocuML takeBack(const std::string& control, const std::vector<int>& quantities, int paidOut = -1) {
        const CpdocuML source = header(control);
        SaleRules ofReturns = rules();
        // Assigns through the base class, so just the switches become those of the returns window.
        // The rest of the rules, the date among them, stays as rules() gave it.
        static_cast<SaleSwitches&>(ofReturns) = switchesOf(SaleVariant::returns);
        Draft draft(returnKind(source.tipreg, source.tiptran == docKind::deliveryNote), ofReturns);
        GoodsReturn back(draft);
        EXPECT_EQ(back.open(source).why(), "");
        // Quantities go by position. For the mixed goods of the second story {1, 2, 0, 1} takes
        // back 1 A, 2 B, no C and 1 K.
        for (std::size_t line = 0; line < quantities.size(); ++line) back.setQuantity(line, quantities[line]);
        draft.cpd.coddev = "MD";
        // Comes after the quantities, on which the refund depends. payOut then changes how much of
        // it leaves in money.
        back.proposeRefund();
        if (paidOut >= 0) back.payOut(paidOut);
        const SavedSale sale = saveSale(draft);
        EXPECT_EQ(sale.refused, "");
        return header(sale.control);
    }

    /** Settles `amount` of each document, and pays in cash what the deductions leave. */
    static void collect(receivables::Receipt receipt, const std::vector<std::string>& documents, int amount) {
        // The receipt is a copy, so what the caller preset in it, such as a mode or deductions, is
        // kept and completed here.
        receipt.customer = "C1";
        receipt.terms = {"V1", "Abono", rules().date, {}};
        for (const std::string& control : documents)
            receipt.documents.push_back(receivables::openItem(header(control), amount));
        // Has to follow the documents and the deductions, since net() is worked out from them. Set
        // earlier, the cash would not match what is being settled.
        receipt.split.montoefe = receipt.net();
        receivables::SaveAttempt attempt;
        EXPECT_EQ(saveReceipt(receipt, attempt).refused, "");
    }

    // Writes the three tax rates to the station's file. They are the same 16, 8 and 31 that the
    // sales book is asked for, and B and C are seeded with 8 and 31. The first pair spells out its
    // type, from which the other braces take theirs.
    static void setStationRates() {
        host::Ini station = stationFile();
        for (const auto& [key, rate] : {std::pair{"IVAA", "16"}, {"IVAB", "8"}, {"IVAC", "31"}})
            station.set("Sistemas", key, rate);
        station.saveOrLog();
    }

    /** The cells after the label, in the last line of a shipped list that begins with it. */
    static std::vector<std::string> line(const char* format, const std::string& label,
                                         const std::vector<std::string>& clicks = {"Aceptar"}) {
        const tests::PrintedList list(format, month(), clicks);
        const std::vector<std::string> cells = list.after(label);
        EXPECT_FALSE(cells.empty()) << list.text;
        // A label that is not found gives eight empty cells, as many as the widest line compared
        // below. Callers that take back(), front() or [1] then have an element to read.
        return cells.empty() ? std::vector<std::string>(8) : cells;
    }
    static reports::DateRange month() { return {glo->fecprodes, glo->fecprohas}; }

    // Uses one picture for calculated sums, so they can be compared as text with the cells of a
    // printed list.
    static std::vector<std::string> amounts(std::initializer_list<qv::Number> numbers) {
        std::vector<std::string> shown;
        for (const qv::Number& number : numbers) shown.push_back(qv::show(number, "n-21.2"));
        return shown;
    }

    static void expectSalesAgree() {
        const Summary month = summaryOf(docSide::customer, glo->fecprodes, glo->fecprohas);
        // Checked first, because the lists below are compared with these same fields. Were net and
        // tax not to add up to the total, agreement with them would mean little.
        EXPECT_EQ(qv::Number(month.total), month.net + month.vat) << "the tax of all three rates";
        EXPECT_EQ(line("VentasPorDia", all), amounts({month.net, month.vat, month.total}));
        EXPECT_EQ(line("VentasPorVendedor", all), amounts({month.net, month.vat, month.total}));
        EXPECT_EQ(line("VentasPorProducto", all), amounts({month.net, month.costs, month.profit}));
        EXPECT_EQ(line("ResumenOperaciones", all),
                  amounts({month.cash, month.credit, month.net, month.costs, month.profit, month.vat, 0, month.vat}));
        // The same commission stands at opposite ends of the two total lines: last in the list by
        // product, first in the list by seller. Both lists need an Esc after they are accepted.
        EXPECT_EQ(line("ComisionesProducto", all, {"Aceptar", "Esc"}).back(),
                  line("ComisionesVendedor", all, {"Aceptar", "Esc"}).front());
    }

    // Asks for the same stock in three places. The card's balance, the opening plus what came in
    // less what went out, and the list of stocks must each give the quantity stored with the
    // product.
    static void expectStockAgrees(const std::string& code, int opening) {
        const std::vector<std::string> card = line("Kardex", "Total " + code);  // in, out, balance
        const qv::Number stock = stored(code).existencia;
        EXPECT_EQ(qv::Number::of(card.back()), stock);
        EXPECT_EQ(opening + qv::Number::of(card[0]) - qv::Number::of(card[1]), stock);
        EXPECT_EQ(qv::Number::of(line("Existencias", code)[1]), stock);
    }

    // The closing of the register must repeat the total line of its movements cell by cell, while
    // the closing of the day has to share just its last amount. The register's closing is printed
    // without a click, hence the empty list.
    static void expectCashAgrees() {
        EXPECT_EQ(line("CierreCaja", all, {}), line("MovimientosCaja", all));
        EXPECT_EQ(line("CierreCaja", all, {}).back(), line("CierreDiario", all).back());
    }

    static inline const std::string all = "Total general";
};
ON_BOTH_DATABASES(ReportedMonth);

}  // namespace

// Mixes what counts as a sale with what does not, so a report that takes in too much or too little
// differs from the others.
TEST_P(ReportedMonth, AllReportsAgreeToTheCent) {
    setStationRates();
    tests::Books().setUp(false, true);
    ProCliML buyer = ReturnsTill::party();
    buyer.tipocli = "Contribuyente";
    qv::update(buyer);
    save(SaleKind::invoice, {{"A", 7, "0"}, {"B", 3, "10%"}, {"C", 1, "0"}});
    // Only 100 is paid, which leaves a balance. The check further down that the customer's debits
    // and credits differ needs one.
    save(SaleKind::invoice, {{"K", 2, "0"}, {"C", 2, "5%"}, {"A", 1, "0"}}, 100, "7%");
    save(SaleKind::returned, {{"B", 1, "0"}, {"K", 1, "0"}});
    CpdocuML note;
    note.control = save(SaleKind::deliveryNote, {{"A", 5, "0"}});
    ASSERT_TRUE(qv::get(note));
    save(SaleKind::deliveryNote, {{"A", 2, "0"}});
    // Turns the first delivery note into the third invoice of the month. The second note stays
    // without one.
    Draft invoiced(SaleKind::invoice, rules());
    copyDocument(invoiced, note, Source::deliveryNote, false);
    Payment(invoiced).payAll();
    ASSERT_EQ(saveSale(invoiced).refused, "");
    tests::stockRoom::signInStorekeeper();
    tests::stockRoom::record(inventory::stockKind::charge(), "01", {{"A", 20}});
    tests::stockRoom::record(inventory::stockKind::discharge(), "01", {{"A", 3}});
    // Neither this held sale nor the one still being typed is an invoice of the month. Their draft
    // objects live to the end of the test, so the reports are read while both are unfinished.
    Draft held(SaleKind::invoice, rules());
    welcome(held);
    held.put(typed(held, "A", 11));
    ASSERT_EQ(holdSale(held).refused, "");
    Draft beingTyped(SaleKind::invoice, rules());
    welcome(beingTyped);
    beingTyped.put(typed(beingTyped, "A", 13));

    // Two invoices were typed and one was copied from a note. The return, the notes, the held sale
    // and the one being typed do not count.
    ASSERT_EQ(summaryOf(docSide::customer, glo->fecprodes, glo->fecprohas).invoices, 3);
    expectSalesAgree();

    const ProCliML customer = ReturnsTill::party();
    // With equal debits and credits the balance expected below would be zero, and a list of debts
    // that left the customer out could pass unnoticed.
    EXPECT_NE(customer.montodeb, customer.montocre);
    EXPECT_TRUE(agree(tests::salesOf(month())));
    EXPECT_TRUE(agree(tests::debts(), {{"C1", customer.montodeb - customer.montocre}}));
    EXPECT_TRUE(agree(tests::moneyOf(month())));

    expectStockAgrees("A", 100);
    expectCashAgrees();
}

TEST_P(ReportedMonth, ReturnsAndReceiptsCountOnceEverywhere) {
    using receivables::Receipt;
    dct->actpagcxc = dct->actnccxc = dct->usacaja = true;
    setStationRates();
    ProCliML customer = ReturnsTill::party();
    customer.tipocli = "Contribuyente";
    qv::update(customer);
    const Goods mixed{{"A", 7, "3%"}, {"B", 3, "10%"}, {"C", 3, "0"}, {"K", 2, "0"}};
    // The same goods paid in four ways: in full with 7% off, with 1000, and twice with nothing,
    // once with a discount typed without a percent sign.
    const std::string paid = save(SaleKind::invoice, mixed, -1, "7%"), partPaid = save(SaleKind::invoice, mixed, 1000),
                      owed = save(SaleKind::invoice, mixed, 0, "11.11"), other = save(SaleKind::invoice, mixed, 0);
    takeBack(paid, {2, 1, 1, 1});
    takeBack(partPaid, {3, 1, 1, 1}, 50);  // the balance goes, 50 are paid out and the rest is an advance
    takeBack(owed, {1, 2, 0, 1});
    takeBack(save(SaleKind::deliveryNote, {{"A", 5, "0"}}), {2});
    Receipt withDeductions, advance, asCreditNote;
    withDeductions.deductions.advance = 20;
    // This withheld tax comes back at the end: it has a row of its own in the sales book, and the
    // withheld amounts there must add up to 12.
    withDeductions.deductions.vat.amount = 12;
    advance.mode = Receipt::advance;
    advance.advanceTaken = 70;
    asCreditNote.mode = Receipt::creditNote;
    // The invoice owed is settled three times, by 100, 200 and 15. Each receipt reads its header
    // again and so starts from the balance that the one before left.
    collect({}, {owed, other}, 100);
    collect(withDeductions, {owed}, 200);
    collect(advance, {}, 0);
    collect(asCreditNote, {owed, other}, 15);

    expectSalesAgree();
    expectStockAgrees("A", 100);
    expectStockAgrees("B", 100);
    expectCashAgrees();
    EXPECT_TRUE(agree(tests::debts()));
    EXPECT_TRUE(agree(tests::advances()));
    EXPECT_TRUE(agree(tests::moneyOf(month())));

    const Summary sales = summaryOf(docSide::customer, glo->fecprodes, glo->fecprohas);
    const reports::SalesBook book = reports::readSalesBook({glo->fecprodes, glo->fecprohas}, {16, 8, 31}).value();
    reports::VatAmounts sum;
    Money withheld;
    // Adds just the taxpayers' columns. They can equal the whole month because the customer was
    // made a "Contribuyente" before the first sale.
    for (const reports::SalesBookRow& row : book.rows) {
        sum += row.taxpayers;
        withheld += row.withheld;
    }
    EXPECT_EQ(book.rows.size(), 8u) << "four invoices, three returns and the withheld VAT";
    EXPECT_EQ(amounts({sum.total(), sum.tax[0] + sum.tax[1] + sum.tax[2], withheld}),
              amounts({sales.total, sales.vat, 12}));
    // The credit note settled 15 of each of two documents. Its 30 stays out of the rows and is
    // listed apart, with a minus sign.
    EXPECT_EQ(book.leftOut[reports::LeftOut::untaxedNote].amount.text(), "-30.00");
}

TEST_P(ReportedMonth, AReturnToASupplierCountsOnceAndItsNotesStayOutOfTheBook) {
    setStationRates();
    add(product("P1", 10, 100));
    CpdocuML purchase = ReturnsTill::bought(docKind::invoice, 20);
    purchase = header(purchase.control.str());
    purchase.fecemis = rules().date;
    // The tax is 12% of 90, which is none of the station's rates. The purchase therefore belongs
    // under the book's other rates, where the test looks for it.
    purchase.montosub = purchase.baseimponibleiva = 90;
    purchase.montoimp = qv::Number::of("10.80");
    purchase.montotot = purchase.montosub + purchase.montoimp;
    qv::update(purchase);
    takeBack(purchase.control.str(), {5});  // 50.40: a note of 20.00 and an advance

    // The purchase of 90 and 10.80 less the return of 45 and 5.40 leaves these sums. They add up
    // to 50.40, also the amount of the return.
    const qv::Number base = 45, tax = qv::Number::of("5.40");
    EXPECT_EQ(line("LibroCompras", "Compras a otras alícuotas"), amounts({base, tax}));
    EXPECT_EQ(line("LibroCompras", "Compras exentas"), amounts({0, 0})) << "the note's whole amount is exempt";
    EXPECT_EQ(line("ComprasProveedor", all).back(), amounts({base + tax}).front());
    EXPECT_EQ(line("EstadosCuentaProveedores", "Saldo proveedor:").back(), amounts({-base - tax}).front());
    const tests::Folder folder;
    for (const auto book : {reports::Spreadsheet::purchasesBook, reports::Spreadsheet::purchases}) {
        tests::ReadSheet sheet(writeSpreadsheet(book, {glo->fecprodes, glo->fecprohas}, folder.path).value().file);
        // The two documents stand in rows 10 and 11, so a row for the note would make 12. It is an
        // ASSERT because the cells of both rows are read next.
        ASSERT_EQ(sheet.rows(), 11) << "the purchase and its return";
        EXPECT_EQ(amounts({sheet.amount(10, 14) + sheet.amount(11, 14), sheet.amount(10, 16) + sheet.amount(11, 16)}),
                  amounts({base, tax}));
    }
}

}  // namespace shop::sales
