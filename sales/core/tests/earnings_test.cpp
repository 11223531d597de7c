/*
 * Checks the amounts that a saved sale leaves behind for sellers, collectors and servers, and in
 * the monthly figures, costs, withheld taxes and counters. Each test sets up products and people,
 * saves a draft through Payment and saveSale, and then reads the stored rows back, because the
 * draft is empty after a save. Expected values are compared as one string of fields, so a failure
 * shows all of them side by side.
 */
#include <tuple>

#include "data/documents/line_store.h"
#include "data/tables/detseriales.h"
#include "data/tables/hisprocli.h"
#include "data/tables/servidores.h"
#include "data/tables/tipostar.h"
#include "tests/support/shop.h"

using qv::Number;

namespace shop::sales {

namespace {

/** What a saved document leaves for those who earn by it, and for the books. */
class Earnings : public Shop {
  protected:
    // Joins the values with single spaces in the order of the names; an empty field therefore
    // shows as an extra space.
    static std::string fields(const qv::Record& row, std::initializer_list<const char*> names) {
        std::string all;
        for (const char* name : names) all += (all.empty() ? "" : " ") + row.field(name).read().asText();
        return all;
    }
    // Returns an empty record if the sale left no document of that kind, so the comparison of its
    // fields fails instead of the lookup.
    static CpdocuML document(const SavedSale& sale, const char* tiptran) {
        for (const CpdocuML& cpd : documentsOf(sale.control))
            if (cpd.tiptran == tiptran) return cpd;
        return {};
    }
};
ON_BOTH_DATABASES(Earnings);

}  // namespace

// Ten pieces at 100 make 1000 net and 1160 with tax. The seller earns 50 at once, but of the
// collector's 10 the payment brings just its share: 10 x 290 / 1160 = 2.5. The month is split
// likewise into 250 paid and 750 owed. A return of the same size must bring every one of these
// sums back to zero.
TEST_P(Earnings, TheCollectorEarnsWithWhatIsPaidAndAReturnTakesItBack) {
    add(product("P", 100, 50));
    const auto save = [](SaleKind kind, int paid) {
        Draft draft(kind, rules());
        welcome(draft);
        draft.put(typed(draft, "P", 10));
        Payment payment(draft);
        draft.cpd.montopag = paid;
        std::ignore = payment.paidTyped();
        return saveSale(draft);
    };
    const SavedSale sale = save(SaleKind::invoice, 290);  // a quarter of 1,160.00
    EXPECT_EQ(fields(document(sale, "FAC"), {"COMISVEN", "COMISCOB", "MONTOCOS", "TOTCONTADOR"}), "50 10 500 2");
    EXPECT_EQ(fields(document(sale, "PAGxFAC"), {"COMISVEN", "COMISCOB", "DESCRIP2"}), "0 2.5 Por       290.00");
    HisProCLi month;
    ASSERT_TRUE(qv::first(month, {}));
    EXPECT_EQ(fields(month, {"CONTADO", "CREDITO", "IMPUESTO", "COBPAG", "COSTOSMERCANCIA"}), "250 750 160 250 500");

    const SavedSale back = save(SaleKind::returned, 290);
    EXPECT_EQ(fields(document(back, "DEVxFAC"), {"COMISVEN", "COMISCOB", "MONTOPAGF"}), "-50 -10 290");
    ASSERT_TRUE(qv::reread(month));
    EXPECT_EQ(fields(month, {"CONTADO", "CREDITO", "IMPUESTO", "COBPAG", "COSTOSMERCANCIA"}), "0 0 0 0 0");
}

// Neither product has a cost of its own, so 40 % of what is really earned is taken: 100 less 10 %
// on the line is 90, less 5 % on the document is 85.50, and 40 % of that is 34.20.
TEST_P(Earnings, ServicesAndOpenProductsCostAShareOfWhatTheyBring) {
    for (const char* code : {"SERVICE", "OPEN"}) {
        InventML inv = product(code, 100, 0);
        inv.costopro = inv.costoact = 0, inv.costopor = 40;
        inv.tipinv = code[0] == 'S';
        // The open product gets a description that begins with a question mark; the service does
        // not need one.
        if (!inv.tipinv) inv.descrip1 = "?Varios";
        add(std::move(inv));
    }
    Servidores svd;
    svd.codser = "S1", svd.nombre = "Rosa", svd.loafectaret = true, svd.montocomision = 20;
    qv::insert(svd);
    TiposTar tar;
    tar.codtar = "CR", tar.porret = 5;
    qv::insert(tar);

    Draft draft(SaleKind::invoice, rules());
    welcome(draft);
    Line served = typed(draft, "SERVICE", 1, "10%");
    serveLine(served.det, stored("SERVICE"), svd);
    draft.put({served, typed(draft, "OPEN", 1, "10%")});
    Payment payment(draft, true);
    payment.montodes = "5%";
    std::ignore = payment.discountTyped();
    payment.clearFrom(Payment::cash);
    // The whole amount goes on card CR, whose 5 % is also held back from the server's commission:
    // 5 % of 20 is 1.
    draft.cpd.montotar = draft.cpd.montopag, draft.cpd.codtar = "CR";
    const SavedSale sale = saveSale(draft);
    const std::vector<Line> lines = lineStore::read(sale.control);
    ASSERT_EQ(lines.size(), 2u) << sale.refused;
    EXPECT_EQ(fields(lines[0].det, {"COSTOPRO", "COSTOACT", "COMISTIP", "PORRETTAR", "MONTORETTAR"}),
              "34.2 34.2 1 5 1");
    EXPECT_EQ(fields(lines[1].det, {"COSTOPRO", "COSTOACT", "COMISTIP"}), "34.2 34.2 6");
    // An open product keeps no stock: it stays at 0 after the sale, though the movement is marked.
    EXPECT_EQ(fields(stored("OPEN"), {"EXISTENCIA", "MOVMES"}), "0 1");
}

// Each line is 50 x 7 less 10 %, which is 315, and 1 % of it is 3.15. Rounded per piece it would
// be 0.06 x 50 = 3.00. The server keeps his own 10 %, 31.50; the line without one shows the
// product's percentage instead.
TEST_P(Earnings, TheOwnPercentageOfAProductIsOfTheWholeLineAndLeavesItsServerHis) {
    InventML massage = product("P", 7, 100);
    massage.activarcomxmonto = true, massage.escomisporcent = true;
    massage.montocom1 = massage.montocom2 = massage.montocom3 = 1;
    add(std::move(massage));
    Servidores svd;
    svd.codser = "S1", svd.nombre = "Rosa", svd.porcomision = 10;
    Draft draft(SaleKind::invoice, rules());
    welcome(draft);
    Line served = typed(draft, "P", 50, "10%");
    serveLine(served.det, stored("P"), svd);
    draft.put({served, typed(draft, "P", 50, "10%")});
    const Payment payment(draft, true);
    const std::vector<Line> lines = lineStore::read(saveSale(draft).control);
    const auto earned = {"COMISVEN", "PORCOMISION", "MONTOCOMISION"};
    EXPECT_EQ(fields(lines.at(0).det, earned), "3.15 10 31.5");
    EXPECT_EQ(fields(lines.at(1).det, earned), "3.15 1 3.15");
}

TEST_P(Earnings, ALineWithoutASellerOfItsOwnBelongsToThatOfTheHeader) {
    add(product("P", 100, 50));
    Vendedores ven;
    ven.codven = "V2", ven.nombre = "Eva";
    qv::insert(ven);
    Servidores svd;
    svd.codser = "S1";
    Draft draft(SaleKind::invoice, rules());
    draft.rules.sellerPerLine = true;
    welcome(draft);
    Line served = typed(draft, "P", 1), sold = typed(draft, "P", 1);
    serveLine(served.det, stored("P"), svd);
    Vendedores own;
    own.codven = "V1", own.nombre = "Luis";
    sellLine(sold.det, stored("P"), own);
    draft.put({served, sold});
    // The header changes after the lines were put, so the seller of a line without its own has to
    // be settled at the save.
    draft.cpd.codven = "V2";  // a wrong one stood there
    const Payment payment(draft, true);
    const std::vector<Line> lines = lineStore::read(saveSale(draft).control);
    EXPECT_EQ(fields(lines.at(0).det, {"CODVEN", "NOMBRE"}), "V2 Eva");
    EXPECT_EQ(fields(lines.at(1).det, {"CODVEN", "NOMBRE"}), "V1 Luis");
}

// The second regime counts with NROINIFAC2 and leaves NROINIFAC at 100. Of the 16 tax on 100, 75 %
// is withheld, hence a note of 12, numbered from the counter of returns. A serial missing from the
// inventory gives a message but does not stop the sale.
TEST_P(Earnings, TheSecondRegimeHasItsOwnNumbersAndWithheldVatThoseOfReturns) {
    InventML phone = product("TEL", 100, 1);
    phone.usaserial = phone.garantia = true;
    add(std::move(phone));
    Draft draft(SaleKind::invoice, rules());
    draft.rules.vatWithheld = 75;
    welcome(draft);
    draft.pro.conespecial = true;
    qv::update(draft.pro);
    draft.cpd.tiporegimen = 2;
    Line line = typed(draft, "TEL", 1);
    line.serials = {"S1"}, line.det.mesvenc = 30;
    draft.put(line);
    Payment payment(draft);
    const SavedSale sale = saveSale(draft);
    EXPECT_EQ(sale.notes, std::vector<std::string>{"El serial S1 ya no estaba en inventario."});
    EXPECT_EQ(
        fields(document(sale, "N/CxRET"), {"NUMREF", "NROCOMRET", "DESCRIP1", "MONTOBRU", "MONTOTOT", "TIPOREGIMEN"}),
        "000001 000001 N/C Retención sobre IVA 000001 100 12 2");
    ParameML par;
    ASSERT_TRUE(qv::first(par, {}));
    EXPECT_EQ(fields(par, {"NROINIFAC", "NROINIFAC2", "NRO_NC_DEV_VENTAS"}), "100 2 2");
    DetSeriales des;
    ASSERT_TRUE(qv::first(des, {}));
    // The 30 in mesvenc is added to the date of the sale as days.
    EXPECT_EQ(des.fechavence, draft.rules.date + 30);
}

}  // namespace shop::sales
