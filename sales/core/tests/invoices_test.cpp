/*
 * Follows one cash invoice through all the tables it touches: the invoice and its payment, stock,
 * customer, counter, cash register, monthly figures of the product and its last movement. Two
 * products with different tax rates and a discount on one line make the amounts distinct enough to
 * tell a wrong sum from a right one. The rows are read from the store after saveSale, by which
 * time the draft is empty.
 */
#include "data/tables/cajam.h"
#include "data/tables/hispro.h"
#include "data/tables/hisprocli.h"
#include "data/tables/movprod.h"
#include "tests/support/shop.h"

using qv::Number;

namespace shop::sales {

namespace {

class Invoices : public Shop {};

}  // namespace

TEST_P(Invoices, SoldForCashMovesAllThatBelongsToIt) {
    add(product("P1", 10, 50));
    add(product("P2", 20, 5, 8));
    Draft draft(SaleKind::invoice, rules());
    welcome(draft);
    draft.put(typed(draft, "P1", 3, "10%"));  // 27.00 + 4.32
    draft.put(typed(draft, "P2", 1));         // 20.00 + 1.60
    Payment payment(draft);
    // 27.00 + 4.32 + 20.00 + 1.60 = 52.92.
    EXPECT_EQ(draft.cpd.montotot.text(), "52.92");
    draft.cpd.montopag = 60;
    EXPECT_EQ(payment.paidTyped().why(), "");
    EXPECT_EQ(payment.checkParts().why(), "");

    const SavedSale sale = saveSale(draft);
    ASSERT_TRUE(sale) << sale.refused;
    EXPECT_EQ(sale.number, "000100");
    EXPECT_EQ(sale.total.text() + " " + sale.paid.text() + " " + sale.change.text(), "52.92 60.00 7.08");
    EXPECT_TRUE(draft.lines().empty());

    const std::vector<CpdocuML> documents = documentsOf(sale.control);
    ASSERT_EQ(documents.size(), 2u);
    // The two documents may come in either order, so the invoice is picked by its kind; the checks
    // below confirm that the other is the payment.
    const bool first = documents[0].tiptran == "FAC";
    const CpdocuML &invoice = documents[first ? 0 : 1], &paid = documents[first ? 1 : 0];
    EXPECT_EQ(invoice.tiptran, "FAC");
    EXPECT_EQ(invoice.montobru.text() + " " + invoice.montoimp.text() + " " + invoice.montoimpr.text(),
              "47.00 4.32 1.60");
    EXPECT_EQ(invoice.tipofactura, "CONTADO");
    // The invoice counts as paid with 52.92, not with the 60 handed over: the change of 7.08
    // enters neither the payment nor the register.
    EXPECT_EQ(invoice.montopagf.text() + " " + invoice.montosal.text(), "52.92 0.00");
    EXPECT_EQ(paid.tiptran, "PAGxFAC");
    EXPECT_EQ(paid.numdoc, "000100R");
    EXPECT_EQ(paid.montotot.text(), "52.92");

    EXPECT_EQ(Number(stored("P1").existencia), 47);
    EXPECT_EQ(Number(stored("P2").existencia), 4);
    EXPECT_TRUE(stored("P1").movmes);
    ProCliML pro;
    pro.tipreg = 1;
    pro.codigo = "C1";
    ASSERT_TRUE(qv::get(pro));
    // Debit and credit rise by the same amount, so a cash sale leaves the customer owing nothing.
    EXPECT_EQ(pro.montodeb.text() + " " + pro.montocre.text(), "52.92 52.92");
    ParameML par;
    par.control = 1;
    ASSERT_TRUE(qv::get(par));
    EXPECT_EQ(par.nroinifac, 101);

    CajaM cam;
    cam.codcaja = "CAJA1";
    const std::vector<CajaM> register_ = rowsOf(cam, CajaM::keycajm03, 1);
    ASSERT_EQ(register_.size(), 1u);
    EXPECT_EQ(register_[0].montocobrado.text(), "52.92");
    HisPro hpr;
    hpr.anioh = 2026;
    hpr.mesh = 3;
    hpr.codpro = "P1";
    ASSERT_TRUE(qv::get(hpr));
    // The month opens with the stock from before this sale, 50, although 47 are left now.
    EXPECT_EQ(hpr.canventa.text() + " " + hpr.montoventa.text() + " " + hpr.caninvinicial.text(), "3.000 27.00 50.000");
    MOVPROD last;
    last.codpro = "P2";
    ASSERT_TRUE(qv::get(last));
    EXPECT_EQ(last.numultvent, "000100");
    EXPECT_EQ(last.nomvendedor, "Luis");
    EXPECT_EQ(lastSaved(SaleKind::invoice), sale.control);
}

ON_BOTH_DATABASES(Invoices);

}  // namespace shop::sales
