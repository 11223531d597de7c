/*
 * Checks how handOver writes a stored invoice into the header and line tables of another system,
 * and how it links them to the document in tables of its own. The fixture can move the other
 * system's tables into a second database, which makes it possible to break the work on either side
 * and repeat it.
 */
#include "sales/fiscal/handover.h"

#include "data/tables/encabezadocr.h"
#include "data/tables/hcmcontratosco.h"
#include "data/tables/lineacr.h"
#include "runtime/store/sql.h"
#include "runtime/store/view.h"
#include "sales/fiscal/issued_document.h"
#include "tests/support/till.h"

namespace shop::sales {

namespace {

class Handover : public FiscalTill {
  protected:
    /** The other system has a database of its own. */
    void apart() {
        // From here on, tables that belong to the invoices' store are looked up in the second
        // database, which starts without them; hence the two createTable calls.
        stores.invoices = session.stores.invoices = other.get();
        qv::createTable(*other, EncabezadoCR::description());
        qv::createTable(*other, LineaCR::description());
    }
    template <class Row>
    static std::vector<Row> all() {
        std::vector<Row> found;
        Row row;
        // The view refills the same row at each step, so a copy is kept.
        for (qv::View rows(row); rows.next();) found.push_back(row);
        return found;
    }
    static void drop(const qv::Table& table) { qv::connectionOf(table).execute("DROP TABLE " + qv::sql::name(table)); }
    static void create(const qv::Table& table) { qv::createTable(qv::connectionOf(table), table); }

    // Declared before the connection that it opens, so it is destroyed after it.
    tests::Database otherDatabase{GetParam()};
    std::unique_ptr<qv::Connection> other = otherDatabase.open();
};
ON_BOTH_DATABASES(Handover);

}  // namespace

TEST_P(Handover, HeaderAndEachLineComeFromTheStoredInvoice) {
    dct->sucursal = "1", dct->estacion = "2";
    HCMContratosCO afco;
    // The customer has the place as names, and the header needs its ids. This row links the two,
    // and the ids 3, 5 and 12 come out with two digits as 030512.
    afco.id = 1, afco.provincia_id = "3", afco.canton_id = "5", afco.distrito_id = "12";
    afco.provincia = "Cartago", afco.canton = "Turrialba", afco.distrito = "Chirripó";
    add(std::move(afco));
    business->execute("UPDATE " + qv::sql::name(ProCliML::description()) +
                      " SET SERFUMA=9, NOMBREEGEO1='Cartago', NOMBREEGEO2='Turrialba', NOMBREEGEO3='Chirripó'");
    Draft draft(SaleKind::invoice, rules());
    welcome(draft);
    draft.put(typed(draft, "P1", 3, "10%"));
    draft.put(typed(draft, "P1", 1));
    draft.obs.obs2 = "frágil";
    const std::string control = payAndSave(draft, 50);
    const Issued issued = handOver(control);
    ASSERT_TRUE(issued) << issued.refused;
    EXPECT_TRUE(issued.notes.empty());

    const EncabezadoCR enc = all<EncabezadoCR>().at(0);
    EXPECT_EQ(enc.clave, "0010000201100");
    EXPECT_EQ(enc.receptor_tipo + enc.pasaporte + enc.receptor_identificacion, "09J-1");
    EXPECT_EQ(enc.receptor_provincia + enc.receptor_canton + enc.receptor_distrito, "030512");
    EXPECT_EQ(enc.condicion_venta + enc.medio_pago1 + enc.medio_pago2, "0101") << "paid, in cash";
    EXPECT_TRUE(enc.otros.str().starts_with("\rfrágil\r"));
    std::string lines;
    for (const LineaCR& lin : all<LineaCR>()) {
        EXPECT_EQ(lin.id_encabezado, enc.id);
        lines += std::to_string(lin.numero_linea) + ": " + plainly(lin.cantidad) + " " + plainly(lin.monto_total) +
                 " " + plainly(lin.subtotal) + " " + plainly(lin.impuesto1_monto) + "; ";
    }
    // The first line is 3 x 10 = 30, less 10% = 27, with 16% tax = 4.32; the second is 10 with
    // 1.6.
    EXPECT_EQ(lines, "1: 3 30 27 4.32; 2: 1 10 10 1.6; ");
    EXPECT_EQ(handoverLink(control).controlcr, enc.id);
    EXPECT_EQ(all<FECorrel_LineaCR>().size(), 2u);
    EXPECT_TRUE(unwrittenHeaders().empty() && unwrittenLines().empty());
}

// Without a known place the canton falls back to 01 and one note warns of it. The sale is saved
// without payment, so no means of payment is written.
TEST_P(Handover, ACreditSaleOfACustomerWithoutPlaceIsWrittenWithAWarning) {
    Draft draft(SaleKind::invoice, rules());
    welcome(draft);
    draft.put(typed(draft, "P1", 1));
    draft.cpd.diasven = 30;
    EXPECT_EQ(handOver(saveSale(draft).control).notes.size(), 1u);
    const EncabezadoCR enc = all<EncabezadoCR>().at(0);
    EXPECT_EQ(enc.clave + " " + enc.receptor_canton + " " + enc.condicion_venta + enc.medio_pago1,
              "0010000101100 01 02");
    EXPECT_EQ(enc.plazo_credito, 30);
}

TEST_P(Handover, WhereverItStopsARepeatLeavesOneWholeInvoice) {
    apart();
    // The first missing table is in the other database, the second in the station's own, so the
    // work breaks off at two different points.
    for (const qv::Table* missing : {&LineaCR::description(), &FECorrel_LineaCR::description()}) {
        SCOPED_TRACE(missing->name);
        const std::size_t before = all<EncabezadoCR>().size();
        const std::string control = sell();
        drop(*missing);
        EXPECT_FALSE(handOver(control));
        // Without LineaCR the header is undone too, and the count stays. Without the link table
        // the other database already holds the invoice, so the count is one higher.
        EXPECT_EQ(all<EncabezadoCR>().size(), before + (missing->place == qv::Place::business));
        EXPECT_EQ(unwrittenHeaders().size(), 1u);
        create(*missing);
        EXPECT_TRUE(handOver(control));
        // A further repeat after success must add nothing: one header and two lines per invoice.
        EXPECT_TRUE(handOver(control));
        EXPECT_EQ(all<EncabezadoCR>().size(), before + 1);
        EXPECT_EQ(all<LineaCR>().size(), 2 * (before + 1));
        EXPECT_TRUE(unwrittenHeaders().empty());
    }
}

}  // namespace shop::sales
