/*
 * Lets single statements or the connection fail during a save and checks that the sale is either
 * stored whole or not at all, and that the cashier can go on with the same draft. All statements
 * pass through a Flaky wrapper around the real connection, which the tests set to refuse one
 * statement or to drop the line right after a commit. A repeated saveSale then has to find out by
 * itself what the first one achieved.
 */
#include <algorithm>
#include <fstream>
#include <utility>

#include "data/tables/cajam.h"
#include "data/tables/hisprocli.h"
#include "runtime/host/folders.h"
#include "tests/support/flaky.h"
#include "tests/support/shop.h"

namespace shop::sales {

namespace {

// Both members are initialised before the constructor's body, so the wrapper holds the real
// connection and the draft is set up without failures. The wrapper takes its place in stores last.
class Failures : public Shop {
  protected:
    Failures() {
        add(product("P", 100, 50));
        welcome(draft);
        draft.put(typed(draft, "P", 1));
        Payment payment(draft);
        stores.business = &line;
    }
    tests::Flaky line{*stores.business};
    Draft draft{SaleKind::invoice, rules()};
};
ON_BOTH_DATABASES(Failures);

}  // namespace

// All six attempts use the same draft, so each refusal must undo what came before it and leave the
// draft fit for the next. At the end the number is still 000100 and stock, debt and month show a
// single sale.
TEST_P(Failures, AnyStepThatFailsIsNamedAndLeavesNothing) {
    const struct {
        const char *verb, *table;
        const char *onlyWith, *told;
    } cases[] = {
        {"UPDATE", "INVENTML", "", "Error actualizando inventario factura"},
        {"UPDATE", "DETMOVML", "", "Error actualizando movimiento factura"},
        {"UPDATE", "PARAMEML", "", "Error al leer contador de facturas"},
        {"INSERT INTO", "CPDOCUML", "", "Creando factura"},
        {"INSERT INTO", "CPDOCUML", "PAGxFAC", "Creando el pago de factura"},
        {"INSERT INTO", "CAJAM", "", "Creando factura"},
    };
    const auto log = host::dataFolder() / "EroresVentas.txt";
    std::filesystem::remove(log);
    for (const auto& c : cases) {
        line.failing = std::string(c.verb) + " \"" + qv::findTable(c.table)->stored + "\"";
        line.onlyWith = c.onlyWith;
        line.passes = 0;
        EXPECT_EQ(saveSale(draft).refused,
                  std::string(c.told) + ". Error: Acceso denegado|Intente totalizar de nuevo la operación en proceso");
    }
    line.failing.clear();
    std::ifstream lines(log);
    // Each refused save adds exactly one line to the log, which was removed beforehand.
    EXPECT_EQ(std::count(std::istreambuf_iterator<char>(lines), {}, '\n'), std::ssize(cases));

    const SavedSale sale = saveSale(draft);
    EXPECT_EQ(sale.number, "000100") << sale.refused;
    EXPECT_EQ(stored("P").existencia.text(), "49.000");
    ASSERT_TRUE(qv::reread(draft.pro));
    EXPECT_EQ(draft.pro.montodeb.text(), "116.00");
    HisProCLi month;
    ASSERT_TRUE(qv::first(month, {}));
    EXPECT_EQ(month.contado.text(), "100.00");
}

// The commit went through but its answer did not, so the draft may not change any more. Saving
// again returns the stored sale at 116.00, without the 7 pieces typed later, and takes nothing
// more from stock.
TEST_P(Failures, ASaleWhoseAnswerWasLostIsNeitherChangedNorSavedAgain) {
    const Line more = typed(draft, "P", 7);
    line.cutAfterCommit = true;
    EXPECT_EQ(saveSale(draft).refused, "Creando factura. Error: Sin conexión.");
    line.down = false;
    EXPECT_THROW(draft.put(more), qv::DbError);
    EXPECT_THROW(draft.discard(), qv::DbError) << "or the cashier would type it a second time";
    EXPECT_THROW(draft.remove(draft.lines().at(0).det.fechora.str()), qv::DbError);
    const SavedSale sale = saveSale(draft);
    EXPECT_EQ(sale.number + " " + sale.total.text(), "000100 116.00");
    EXPECT_EQ(stored("P").existencia.text(), "49.000");
    EXPECT_TRUE(draft.lines().empty());
}

// The document is already an invoice, so holding it is refused; totalling again finishes it as
// what it was stored as.
TEST_P(Failures, AnInvoiceWhoseAnswerWasLostDoesNotPassForAHeldOne) {
    line.cutAfterCommit = true;
    EXPECT_FALSE(saveSale(draft));
    line.down = false;
    EXPECT_EQ(holdSale(draft).refused,
              "Este documento se guardó antes de perderse la conexión.|Totalice para terminarlo.");
    const SavedSale sale = saveSale(draft);
    EXPECT_EQ(sale.number, "000100");
    EXPECT_FALSE(sale.held);
    EXPECT_EQ(lastSaved(SaleKind::invoice), sale.control);
}

// The reverse case: the held invoice is stored, so saveSale must report it as held, with a note,
// and not record it as the last sale.
TEST_P(Failures, AHeldInvoiceWhoseAnswerWasLostDoesNotPassForASale) {
    line.cutAfterCommit = true;
    EXPECT_FALSE(holdSale(draft));
    line.down = false;
    const SavedSale sale = saveSale(draft);
    EXPECT_TRUE(sale.held) << "or it would be printed, and its money taken";
    ASSERT_EQ(sale.notes.size(), 1u);
    EXPECT_TRUE(sale.notes[0].starts_with("Esta venta no se facturó: quedó como factura en espera 000008"));
    EXPECT_EQ(lastSaved(SaleKind::invoice), "");
    EXPECT_TRUE(draft.lines().empty());
}

TEST_P(Failures, AProductOrCustomerThatIsGoneIsNamed) {
    Line gone = typed(draft, "P", 1);
    gone.det.codpro = "X";
    draft.put(gone);
    Payment payment(draft);
    EXPECT_EQ(saveSale(draft).refused,
              "Error leyendo producto : X|Ya no existe: borre el renglón y totalice de nuevo.");
    // The line with product X is still in the draft, yet the customer is named now: he is looked
    // up before the products.
    draft.cpd.codigo = "C7";
    EXPECT_EQ(saveSale(draft).refused,
              "Creando factura. Error: El cliente C7 ya no existe.|Créelo de nuevo o elija otro, y totalice otra vez.");
}

}  // namespace shop::sales
