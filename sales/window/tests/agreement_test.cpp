/*
 * Sells each case through the full totals window with a scripted user, then checks that one total,
 * worked out by hand, appears everywhere. The fixture adds products that are awkward to round,
 * exempt, composed of others or subject to a second tax. sellAndSee() builds the draft, pays it
 * and returns the control of the stored sale, by which the test reads the header, lines, printed
 * papers, fiscal receipt and electronic invoice. It runs on both databases.
 */
#include "addons/tests/standin.h"
#include "data/documents/line_store.h"
#include "data/tables/propro.h"
#include "runtime/testing/scripted_user.h"
#include "sales/core/vat.h"
#include "sales/fiscal/electronic.h"
#include "sales/fiscal/issued_document.h"
#include "sales/fiscal/receipt.h"
#include "sales/totals/windows.h"
#include "tests/support/paper.h"
#include "tests/support/till.h"

using namespace ui;
using qv::Number;

namespace shop::sales::window {

namespace {

struct Item {
    const char *product, *quantity, *discount = "0";
};
enum Special { usual, exemptCustomer, withholds, lowerVat, secondTax };

/** Totals are worked out by hand. */
const struct Case {
    const char* name;
    std::vector<Item> items;
    // The discount is typed for the whole document, as an amount or a percentage, on top of those
    // of the items. For the second tax, 100 less 10% leaves 90; 14.40 of VAT and 4.50 of tax 2
    // make 108.90.
    const char *discount, *total;
    Special special = usual;
    const char* exempt = "0.00";  // sold without VAT, after the discounts
} cases[] = {
    {"two rates, two discounts", {{"P1", "3", "10%"}, {"P2", "1"}}, "4.70", "47.63"},
    {"discounts that no unit shares evenly", {{"P1", "3", "1"}, {"P1", "7", "0.05"}}, "0", "114.78"},
    {"one that three lines cannot share evenly", {{"THIRD", "1"}, {"THIRD", "1"}, {"THIRD", "1"}}, "1", "10.43"},
    {"half a cent", {{"LOOSE", "1.5", "0.10"}}, "0", "1.61"},
    {"weighed, exempt and dear", {{"BREAD", "0.333"}, {"LUXURY", "1"}, {"P2", "2"}}, "7%", "1544.99", usual, "0.73"},
    {"a kit, not its parts", {{"KIT", "2"}, {"BREAD", "3", "50%"}}, "0.01", "61.51", usual, "3.52"},
    {"given away", {{"P1", "1"}}, "100%", "0.00"},
    {"a customer who pays no tax", {{"P1", "5"}}, "10%", "45.00", exemptCustomer, "45.00"},
    {"one who withholds it", {{"P1", "10"}}, "0", "116.00", withholds},
    {"paid by electronic means", {{"P1", "10"}, {"P2", "1"}}, "0", "129.60", lowerVat},
    {"a second tax", {{"RUM", "1"}}, "10%", "108.90", secondTax},
};

class Agreement : public FiscalTill {
  protected:
    Agreement() {
        const auto there = qv::storedTables(*business);  // a format may read any table
        for (const qv::Table* table : qv::allTables())
            if (table->place == qv::Place::business && !there.contains(qv::upper(table->stored)))
                qv::createTable(*business, *table);
        useService(service.url);
        setting("Hasta", "99");
        dct->actdesctoglobal = true;
        add(product("THIRD", Number::of("3.33"), 50));
        add(product("LOOSE", Number::of("0.99"), 50));
        add(product("LUXURY", Number::of("1234.57"), 50, 31));
        InventML bread = product("BREAD", Number::of("2.35"), 50), rum = product("RUM", 100, 50),
                 whole = product("KIT", 25, 0);
        bread.exento = whole.procompuesto = true;
        rum.imppor2 = 5;
        for (InventML* inv : {&bread, &rum, &whole}) qv::insert(*inv);
        // The kit holds two P2 but is charged at its own price of 25, so two kits come to 50
        // before tax, whatever their parts cost.
        ProPro rpp;
        rpp.codpro = "KIT", rpp.codpropro = "P2", rpp.cantidad = 2;
        qv::insert(rpp);
    }

    /** Pays it in the full window, whose total and withholding go to `shown`. */
    static std::string sellAndSee(const Case& c, Number& shown) {
        Draft draft(SaleKind::invoice, rules());
        draft.rules.tax2 = c.special == secondTax;
        draft.rules.reducedVat = c.special == lowerVat;
        draft.rules.reducedUpTo[0] = 1000;
        welcome(draft);
        draft.pro.tipocli = c.special == exemptCustomer ? "Exento" : "";
        draft.pro.conespecial = c.special == withholds;
        draft.pro.porretimp = 75;
        draft.pro.pormaxdesglo = 100;
        qv::update(draft.pro);
        for (const Item& item : c.items)
            draft.put(typed(draft, item.product, Number::of(item.quantity), item.discount));
        ReducedVat reduced(draft);
        if (reduced.offered()) reduced.apply();
        SaleEnd end;
        play([&] { end = TotalFac(draft); },
             [&](User& u) {
                 // A customer who withholds takes one more Enter before the total is read.
                 u.type(c.discount + std::string(c.special == withholds ? "\n\n" : "\n"));
                 shown = amountIn(u.value("Total general:"));
                 // The window's total is already less what is withheld, so that is added back. On
                 // 100 the VAT is 16, of which 75% is 12: 104 + 12 = 116.
                 if (c.special == withholds) shown = shown + amountIn(u.value("IVA Retenido:"));
                 u.type("\n");
                 // A sale that comes to zero, as the one given away, takes one click less.
                 if (shown) u.click("Aceptar");
                 u.click("Aceptar");
             });
        return end.sale.control;
    }

    // Adds up the stored lines with their taxes. This meets the total only if the discount on the
    // document was shared among them to the last cent: three lines of 3.33 less 1 leave 8.99,
    // which no equal shares in cents can give.
    static Number ofLines(const std::string& control) {
        Number all;
        for (const Line& line : lineStore::read(control))
            all = all + line.det.total + line.det.montoimp + line.det.montoimp2 + line.det.montoimp3;
        return all;
    }

    StandIn service;
    Caller caller;
};
ON_BOTH_DATABASES(Agreement);

}  // namespace

TEST_P(Agreement, OneTotalOnScreenHeaderLinesPaperReceiptAndElectronicInvoice) {
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        const Number total = Number::of(c.total);
        Number shown;
        const std::string control = sellAndSee(c, shown);
        const CpdocuML cpd = headerOf(control);
        EXPECT_EQ(shown, total);
        // Compared as text, so the stored amount must also have its two decimals.
        EXPECT_EQ(cpd.montotot.text(), c.total);
        EXPECT_EQ(cpd.montosub + cpd.montoimp + cpd.montoimpr + cpd.montoimpl + cpd.montoimp2 + cpd.montoimp3, total);
        EXPECT_EQ(ofLines(control), total);
        EXPECT_EQ(cpd.totalexentas.text(), c.exempt);
        EXPECT_EQ(amountAfter("Total", printed(control, "Factura")), total);
        EXPECT_EQ(amountAfter("TOTAL", printed(control, "Recibo80")), total);

        // Removed so that what an earlier case printed is not read for this one.
        std::filesystem::remove(file("ImpresoraSimulada.txt"));
        ASSERT_TRUE(issueReceipt(control, SaleSwitches(), caller));
        // The printer adds up by itself, and its request has no place for the taxes 2 and 3.
        EXPECT_EQ(amountAfter("TOTAL", paper()), total - cpd.montoimp2) << paper();

        ASSERT_TRUE(sendElectronic(control, caller));
        // The service gathers the documents of all the cases, so the last one belongs to this
        // sale.
        const auto sent = [&](const char* name) { return Number::of(elementOf(service.documents().back(), name)); };
        EXPECT_EQ(sent("TotalFactura"), total);
        EXPECT_EQ(sent("TotalExento"), Number::of(c.exempt));
        // TotalTAX leaves out tax 2, which is added from the header: 90 + 14.40 + 4.50 for the
        // RUM.
        EXPECT_EQ(sent("TotalItems") + sent("TotalTAX") + cpd.montoimp2, total);
    }
}

}  // namespace shop::sales::window
