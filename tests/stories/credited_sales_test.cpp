// Sales that are paid, credited, financed and returned in an order drawn by chance. In the end each stands at zero in the
// tax book and in the account, and its customer got back exactly the money that he gave. For other sales, set
// QUORVIS_RANDOM_SEED.
#include <cstdlib>
#include <map>
#include <random>

#include "data/documents/kinds.h"
#include "data/documents/remaining_amounts.h"
#include "data/tables/tiposdevolucion.h"
#include "receivables/tests/office.h"
#include "reports/books/sales_book.h"
#include "sales/core/goods_return.h"
#include "sales/core/vat.h"
#include "sales/selling/document_imports.h"

using qv::Number;

namespace shop::receivables {

namespace {

// Sells to customers and then credits, collects, finances and takes back by chance. Selling and
// collecting add to given_, and a return subtracts what it pays out. Credit notes and financing
// leave it alone, because they change what is owed without any money passing.
class CreditedSales : public Office {
  protected:
    CreditedSales() {
        createTheOthers();
        TiposDevolucion reason;
        reason.coddev = reason.nombre = "MD";
        add(std::move(reason));
        // One product for each VAT rate and an exempt one. The uneven prices make shares and
        // percentages leave cents to round.
        for (const auto& [code, price, vat] :
             {std::tuple("A", "3.33", 16), {"B", "19.99", 8}, {"C", "250.45", 31}, {"E", "7.77", 0}}) {
            InventML inv = product(code, Number::of(price), 100000, vat);
            inv.exento = !vat;
            inv.imppor2 = vat == 16 ? 10 : 0;
            add(std::move(inv));
        }
    }

    // Gives 0 to limit - 1, so limit must be above zero. All draws come from one generator: one
    // draw more or less anywhere changes everything that follows for the same seed.
    int below(int limit) { return static_cast<int>(chance_() % static_cast<unsigned>(limit)); }
    // Takes 13%, 50%, 77.7% or, two times in five, all of the amount, but at least one cent: 13%
    // of 0.03 is 0.0039, which rounds to 0.00 and becomes 0.01.
    Number partOf(const Number& amount) {
        static constexpr const char* shares[] = {"0.13", "0.5", "0.777", "1", "1"};
        return std::max<Number>((amount * Number::of(shares[below(5)])).rounded(2), Number(1, 2));
    }

    static SaleRules taxed() {
        SaleRules all = rules();
        all.tax2 = true;
        all.reducedVat = true;
        all.reducedUpTo[0] = 100, all.reducedUpTo[1] = 1'000'000;
        all.reduction = SaleSwitches::Reduction::always;
        return all;
    }

    /** Some customers withhold VAT and income tax. */
    void addBuyer(const std::string& buyer) {
        ProCliML pro = customer();
        // Name and code are the same, so the test can pick the customer's rows out of the sales
        // book by name.
        pro.codigo = pro.nombre = buyer;
        pro.tipocli = "Contribuyente";
        pro.pormaxdesglo = 50;
        // One customer in three withholds; of these, half withhold 75% of the VAT and half all of
        // it.
        pro.conespecial = !below(3);
        pro.porretimp = !pro.conespecial ? 0 : below(2) ? 75 : 100;
        pro.calcimpuesto = pro.conespecial;
        pro.porret = 2;
        // The record began as a copy of the usual customer, and must go in as a row of its own.
        pro.rid = 0;
        qv::insert(pro);
    }

    // Makes an invoice of one to four lines, then settles it in the order of the till: reduced
    // VAT, discount, amount paid, income tax, bills. Each step works on the amounts that the one
    // before has left in the draft. Returns the document as it was stored, not the draft.
    CpdocuML sell(const std::string& buyer) {
        Draft draft(SaleKind::invoice, taxed());
        welcome(draft, buyer);
        static constexpr const char *goods[] = {"A", "B", "C", "E"}, *quantities[] = {"1", "3", "0.335", "7"},
                                    *discounts[] = {"0", "10%", "3.33%", "0.01"};
        for (int lines = 1 + below(4); lines; --lines)
            draft.put(typed(draft, goods[below(4)], Number::of(quantities[below(4)]), discounts[below(4)]));
        ReducedVat reduced(draft);
        // The chance is drawn only if the reduced VAT is offered.
        if (reduced.offered() && below(2)) reduced.apply();
        Payment payment(draft);
        payment.montodes = below(2) ? "13.33%" : "0";
        EXPECT_EQ(payment.discountTyped().why(), "");
        // Two of the four shares are zero, so about half of the sales start wholly on credit.
        static constexpr const char* shares[] = {"0", "0", "0.37", "1"};
        draft.cpd.montopag = (draft.cpd.montopag * Number::of(shares[below(4)])).rounded(2);
        EXPECT_EQ(payment.paidTyped().why(), "");
        payment.offerIncomeTax();
        if (draft.cpd.montoret) draft.cpd.codret = "SERV";
        // Moves a third of the cash into two bills and leaves the sum as it was: of 100.00, 33.33
        // goes into bills and 66.67 stays cash. Without cash the third is zero and there is no
        // plan.
        if (const Number third = (draft.cpd.montoefe / 3).rounded(2); third > 0 && below(2)) {
            draft.cpd.montogiros = third;
            draft.cpd.montoefe -= third;
            draft.financing.fecha = today;
            draft.financing.bills = planOfBills(third, 2, today + 30, 30);
        }
        const SavedSale sale = saveSale(draft);
        EXPECT_EQ(sale.refused, "");
        const CpdocuML invoice = document(sale.control);
        // Bills are a promise and withheld tax is not handed to the shop, so neither counts as
        // money given.
        given_ += invoice.montopagf - invoice.montogiros - invoice.montoret;
        return invoice;
    }

    /** One of the customer's open documents, or several. */
    std::vector<OpenItem> someOpen(const std::string& buyer, bool bills) {
        // The result is empty if the customer owes nothing, which the callers have to expect.
        // Without bills it suits finance, which turns other documents into bills.
        std::vector<OpenItem> open = openItemsOf(buyer);
        if (!bills) std::erase_if(open, [](const OpenItem& item) { return item.tiptran == docKind::bill; });
        if (open.size() > 1 && below(2)) open = {open[static_cast<std::size_t>(below(static_cast<int>(open.size())))]};
        // partOf never gives less than a cent, so the balance has to cap it.
        for (OpenItem& item : open) item.montopag = std::min<Number>(partOf(item.montosal), item.montosal);
        return open;
    }

    void credit(const std::string& buyer) {
        CreditNote note;
        note.documents = someOpen(buyer, true);
        if (note.documents.empty()) return;
        note.customer = customer();
        note.customer.codigo = buyer;
        note.terms = terms();
        SaveAttempt anew;
        const Saved result = saveCreditNote(note, anew);
        // Only a refusal that speaks of the advance, and only after a return, ends the step
        // quietly. Any other one goes on to saved.
        if (returned_ && result.refused.find("anticipo") != std::string::npos) return;  // it is what pays these bills
        saved(result);
    }

    // Takes cash for some of the open documents, or pays all of them in full when everything is
    // set. Deductions are tried only in the first case and only if an invoice leads the list.
    void collect(const std::string& buyer, bool everything = false) {
        std::vector<OpenItem> open = someOpen(buyer, true);
        if (everything) open = openItemsOf(buyer);
        if (open.empty()) return;
        if (everything)
            for (OpenItem& item : open) item.montopag = item.montosal;
        Receipt receipt = inCash(open);
        receipt.customer = buyer;
        if (receipt.takesDeductions() && open.front().tiptran == docKind::invoice && !everything) {
            if (below(2)) receipt.deductions.further[0].amount = (receipt.total() / 3).rounded(2);
            receipt.deductions.further[0].inBook = true;
            // The limits come from the first document alone, even if the receipt pays several.
            const Withholdable most = withholdableOf(document(open.front().control.str()), receipt.total());
            if (below(2))
                receipt.deductions.vat.amount = std::min((receipt.total() / 7).rounded(2), Number(most.vatLeft));
            if (below(2)) {
                receipt.deductions.incomeTaxBase = most.incomeTaxBase;
                receipt.deductions.incomeTaxRate = 2;
                // A fiftieth is the 2% stated as the rate: a base of 100.00 gives 2.00.
                receipt.deductions.incomeTax = (most.incomeTaxBase / 50).rounded(2);
                receipt.deductions.incomeTaxConcept = "SERV";
            }
        }
        // Set after the deductions, since net is what they leave to pay. With 90.00 marked and
        // 30.00 deducted, the customer hands over 60.00, and that is what given_ grows by.
        receipt.split.montoefe = receipt.net();
        given_ += receipt.net();
        saved(trySaving(receipt));
    }

    void finance(const std::string& buyer) {
        const std::vector<OpenItem> open = someOpen(buyer, false);
        // An empty list adds up to zero and ends here too.
        if (markedTotal(open) < 1) return;  // too little for three bills
        const Financing plan{"Cuotas", today, 30, "V1", planOfBills(markedTotal(open), 3, today + 30, 30)};
        SaveAttempt anew;
        saved(financeDocuments(buyer, open, plan, anew));
    }

    // Returns goods of an invoice: all that is pending when everything is set, otherwise a part
    // drawn by chance. Quantities come first, then the refund is proposed from them, checked and
    // saved.
    void takeBack(const CpdocuML& invoice, bool everything = false) {
        SaleRules ofReturns = rules();
        // Assigns only the switches within the rules; the other rules stay as the office has them.
        static_cast<SaleSwitches&>(ofReturns) = switchesOf(SaleVariant::returns);
        Draft draft(SaleKind::returned, ofReturns);
        GoodsReturn back(draft);
        // Earlier steps may have returned this invoice already, so one that cannot be opened is
        // passed over without a failure.
        if (!back.open(document(invoice.control.str())).ok()) return;
        for (std::size_t line = 0; line < back.lines().size(); ++line) {
            const Number pending = back.lines()[line].pending;
            // The first line is always set, so that the return does not depend on chance to have
            // one. A partial quantity is at most 1: of 7 pending it takes 1, of 0.335 it takes
            // 0.335.
            if (everything || !line || below(2))
                back.setQuantity(line, everything || below(2) ? pending : std::min<Number>(pending, 1));
        }
        draft.cpd.coddev = "MD";
        back.proposeRefund();
        EXPECT_EQ(back.check().why() + back.checkRefund().why(), "");
        // Only what is paid out lowers the sum. Whatever the return leaves as an advance is still
        // the customer's money in the shop.
        given_ -= back.refund().paidOut;
        const SavedSale sale = saveSale(draft);
        EXPECT_EQ(sale.refused, "");
        returned_ = true;
    }

    // The fixed seed makes a plain run draw the same sales every time.
    std::mt19937 chance_{1};
    Money given_;  // by the customer, less what he got back
    // Tells credit that an advance may stand in its way. The test clears it for each customer.
    bool returned_ = false;
};
ON_BOTH_DATABASES(CreditedSales);

}  // namespace

// Twelve customers each buy once or twice and go through up to six steps by chance. Then
// everything is returned, what is still open is paid, and documents, account and sales book are
// compared. It stops after the first customer with a failure, so that the output shows that one.
TEST_P(CreditedSales, EndAtZeroInAnyOrder) {
    // A seed that is not a number is read as 0.
    if (const char* const seed = std::getenv("QUORVIS_RANDOM_SEED"))
        chance_.seed(static_cast<unsigned>(std::atoi(seed)));
    for (int number = 1; number <= 12 && !HasFailure(); ++number) {
        const std::string buyer = "S" + std::to_string(number);
        returned_ = false;
        given_ = 0;
        addBuyer(buyer);
        std::vector<CpdocuML> invoices{sell(buyer)};  // bills can take over two of them together
        if (below(2)) invoices.push_back(sell(buyer));
        if (below(3)) finance(buyer);
        for (int steps = below(7); steps; --steps) {
            const int step = below(6);
            // Of six equal chances two credit, one collects, one finances and two take goods back.
            if (step < 2) credit(buyer);
            if (step == 2) collect(buyer);
            if (step == 3) finance(buyer);
            if (step > 3)
                takeBack(invoices[static_cast<std::size_t>(below(static_cast<int>(invoices.size())))], below(2));
        }
        // The returns come before the last collection, because they can leave bills open that took
        // over the debt of the invoices.
        for (const CpdocuML& invoice : invoices) takeBack(invoice, true);
        collect(buyer, true);  // bills that the advance of the return would pay

        for (const CpdocuML& invoice : invoices) {
            const CpdocuML end = document(invoice.control.str());
            EXPECT_EQ(end.montosal.text(), "0.00");
            const RemainingAmounts left({&end, 1});
            EXPECT_EQ(left.of(end).total().text(), "0.00");
        }
        ProCliML pro;
        pro.tipreg = docSide::customer, pro.codigo = buyer;
        ASSERT_TRUE(qv::get(pro));
        // With all goods back and nothing owed, the money given and not paid out must stand as an
        // advance: 60.00 given and 20.00 paid out leave 40.00.
        EXPECT_EQ(pro.anticipos.text(), given_.text());
        EXPECT_EQ(Money(pro.montodeb - pro.montocre).text(), "0.00");

        reports::VatAmounts sum;
        Money withheld;
        const reports::SalesBook book = reports::readSalesBook({today, today}, {16, 8, 31}).value();
        for (const reports::SalesBookRow& row : book.rows)
            if (row.name == buyer) sum += row.taxpayers, withheld += row.withheld;
        EXPECT_EQ(withheld.text(), "0.00");
        EXPECT_TRUE(sum.empty()) << "exempt " << sum.exempt.text() << ", bases " << sum.base[0].text() << " "
                                 << sum.base[1].text() << " " << sum.base[2].text() << ", taxes " << sum.tax[0].text()
                                 << " " << sum.tax[1].text() << " " << sum.tax[2].text();
        if (HasFailure())
            for (const Movement& row : accountOf(buyer).movements)
                std::cerr << row.tiptran.str() << " " << row.number.str() << " " << Money(row.debit - row.credit).text()
                          << "\n";
    }
}

/** The advance that a return leaves for bills is no money that the customer has given. */
TEST_P(CreditedSales, BillsOfGoodsThatCameBackArePaidWithTheAdvance) {
    // Two invoices of 116.00 become one bill of 232.00. The goods of one come back, and as its
    // debt is now in the bill, the return leaves an advance of 116.00.
    const std::string back = invoice(1), kept = invoice(1);
    SaveAttempt attempts[4];
    const Financing plan{"Cuotas", today, 30, "V1", planOfBills(232, 1, today + 30, 30)};
    const std::string bill =
        saved(financeDocuments("C1", {marked(back, 116), marked(kept, 116)}, plan, attempts[0])).control.str();
    takeBack(document(back), true);
    expectAccount("232.00", "116.00");

    CreditNote note;
    note.customer = customer();
    note.documents = {marked(bill, 232)};
    note.terms = terms();
    // Only the goods that the customer kept can be credited: 232.00 less the 116.00 that came
    // back.
    EXPECT_TRUE(has(saveCreditNote(note, attempts[1]).refused, "Acredite hasta 116.00, y pague el resto"));
    Receipt receipt = inCash({marked(bill, 232)});
    // Half discount, half cash. The receipt is not saved in this form; it is changed below and
    // tried again.
    receipt.deductions.further[0].amount = receipt.split.montoefe = 116;
    note.documents.front().montopag = 116;
    saved(saveCreditNote(note, attempts[2]));
    expectAccount("116.00", "116.00");
    // After 116.00 has been credited, even 1.00 more would touch the goods that came back.
    note.documents = {marked(bill, 1)};
    note.proposeVat();
    EXPECT_TRUE(has(note.stillSold().why(), "|Páguelos con ese anticipo"));
    EXPECT_EQ(saveCreditNote(note, attempts[3]).refused, note.stillSold().why());
    // A discount of 116.00 cannot take the place of the advance either. The same amount as an
    // advance is accepted and brings the account to zero.
    receipt.documents = {marked(bill, 116)};
    receipt.split.montoefe = 0;
    EXPECT_TRUE(has(trySaving(receipt).refused, "Páguelos con ese anticipo"));
    receipt.deductions = {};
    receipt.deductions.advance = 116;
    saved(trySaving(receipt));
    expectAccount("0.00");
}

/** A copy of the invoice is worth what the goods were sold for, whatever the customer has given for them. */
TEST_P(CreditedSales, WhoCopiesAnInvoiceIntoAReturnIsToldWhatWasPaid) {
    using Invoice = const std::string&;
    dct->facfac = false;  // he may copy them
    SaveAttempt attempts[2];
    const auto pay = [](Invoice invoice, const char* money, const Deductions& less = {}) {
        // The document is marked with the money and the deductions together: 110.20 paid and 5.80
        // off settle 116.00.
        Receipt receipt = inCash({marked(invoice, Number::of(money) + less.sum())});
        receipt.deductions = less;
        receipt.split.montoefe = receipt.net();
        saved(trySaving(receipt));
    };
    const auto payEarly = [&](Invoice invoice, const char* discount, const char* money) {
        Deductions less;
        less.further[0].amount = Number::of(discount), less.further[0].inBook = true;
        pay(invoice, money, less);
    };
    Deductions incomeTax;
    incomeTax.incomeTax = 2, incomeTax.incomeTaxBase = 100, incomeTax.incomeTaxRate = 2;
    incomeTax.incomeTaxConcept = "SERV";
    // Each case settles an invoice of 116.00 in its own way. A discount of 0.05 goes unmentioned,
    // one of 0.06 does not. Withheld VAT is no shortfall: 75% of 16.00 is 12.00, so 104.00 pays in
    // full. Withheld income tax is one: 102.00 is told.
    const struct {
        const char* paid;
        bool told, withholdsVat;
        std::function<void(Invoice)> settle;
    } cases[] = {
        {"58.00", true, false,
         [&](Invoice invoice) {
             CreditNote note;
             note.customer = customer();
             note.terms = terms();
             note.documents = {marked(invoice, 58)};
             note.proposeVat();
             saved(saveCreditNote(note, attempts[0]));
             pay(invoice, "58");
         }},
        {"0.00", true, false, [](Invoice) {}},
        {"30.00", true, false, [&](Invoice invoice) { pay(invoice, "30"); }},
        {"56.00", true, false,
         [&](Invoice invoice) {
             const Financing plan{"Cuotas", today, 30, "V1", planOfBills(60, 2, today + 30, 30)};
             saved(financeDocuments("C1", {marked(invoice, 60)}, plan, attempts[1]));
             pay(invoice, "56");
         }},
        {"110.20", true, false, [&](Invoice invoice) { payEarly(invoice, "5.80", "110.20"); }},
        {"115.94", true, false, [&](Invoice invoice) { payEarly(invoice, "0.06", "115.94"); }},
        {"115.95", false, false, [&](Invoice invoice) { payEarly(invoice, "0.05", "115.95"); }},
        {"116.00", false, false, [&](Invoice invoice) { pay(invoice, "116"); }},
        {"104.00", false, true, [&](Invoice invoice) { pay(invoice, "104"); }},
        {"102.00", true, true, [&](Invoice invoice) { pay(invoice, "102", incomeTax); }},
    };
    for (const auto& one : cases) {
        // Changed before the sale, so that the invoice is made for a customer who withholds.
        // Nothing changes him back, so these cases have to stay last.
        if (one.withholdsVat) changeCustomer([](ProCliML& pro) { pro.conespecial = true, pro.porretimp = 75; });
        const CpdocuML sold = document(invoice(1));
        one.settle(sold.control.str());
        std::string question = "Desea Ud. copiar la factura nro. " + sold.numref;
        if (one.told)
            question = "El cliente pagó " + std::string(one.paid) +
                       " por lo que aún tiene de esta factura.|La copia no lo toma en cuenta; «Devolución ventas» le "
                       "reembolsa ese monto.|" +
                       question;
        Draft copy(SaleKind::returned, rules());
        welcome(copy);
        ui::play([&] { EXPECT_FALSE(chooseImport(Source::invoice, copy)); },
                 [&](ui::User& u) {
                     u.type(sold.numref + "\n");
                     EXPECT_EQ(u.message(), question);
                     u.press(ui::key::Enter);  // the default is "No"
                 });
        // Starting from zero, takeBack leaves the refund as a negative sum. It must equal the
        // amount in the case, which ties the message to what a real return pays out.
        given_ = 0;
        takeBack(sold, true);
        EXPECT_EQ(Money(-given_).text(), one.paid);
    }
}

}  // namespace shop::receivables
