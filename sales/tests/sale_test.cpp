/*
 * Plays a whole cash sale through the real window with the keyboard alone and then checks what was
 * stored. The fixture sets up the cashier's fixed values, tax rates and warehouse; the test adds
 * forty products, sends their codes as one burst of scans, pays and leaves. The figures on screen
 * are compared during play, the saved invoice and the stock after the window has closed.
 */
#include "sales/sale.h"

#include <fstream>

#include "runtime/host/folders.h"
#include "runtime/windows/driver.h"
#include "sales/core/tests/shop.h"

using namespace ui;

namespace {

/** A cashier at the till: seller and warehouse are his own, the customer is typed. */
class Sales : public Shop {
  protected:
    Sales() {
        // The stream is a temporary, so the file is written and closed before the next statement.
        std::ofstream(host::programFolder() / "Quorvis.ini") << "[Sistemas]\nIVAA=16\nIVAB=8\nIVAC=31\n";
        glo->coduser = "CAJA1";
        glo->idimpuesto = "IVA", glo->titprecio1 = "Detal", glo->titprecio2 = "Mayor", glo->titprecio3 = "Especial";
        dct->fechaproceso = qv::Date(2026, 3, 10);
        dct->precioventad = 1;
        dct->actcliente = true;
        dct->valvendedor = "V1", dct->valdeposito = "01", dct->valprecio = 1;
        dct->acc_totalcorto_fac = true;
        Almacen alm;
        alm.codigo = "01", alm.nombre = "Principal";
        add(std::move(alm));
    }
    // Both are global and would otherwise carry this cashier's settings into the next test.
    ~Sales() override { dct->clear(), glo->clear(); }

    static std::vector<CpdocuML> invoices() {
        CpdocuML cpd;
        cpd.tipreg = 1;
        cpd.codigo = "C1";
        cpd.tiptran = "FAC";
        return rowsOf(cpd, CpdocuML::keycpd03, 3);
    }
};
ON_BOTH_DATABASES(Sales);

}  // namespace

TEST_P(Sales, FortyScannedLinesArePaidInCashByKeyboardAlone) {
    std::string scans;
    for (int i = 0; i < 40; ++i) {
        const std::string code = std::to_string(7591000000000 + i * 7);
        // Prices run from 10 to 49, with 16% tax on the even positions and 8% on the odd ones. The
        // even ones sum to 580, or 672.80 with tax, and the odd ones to 600, or 648.00, which
        // makes the 1,320.80 expected below.
        add(product(code, 10 + i, 50, i % 2 ? 8 : 16));
        scans += code + "\n\n";  // the second Enter confirms the quantity of 1
    }
    play([] { FacturacionconINFO_EIP(); },
         [&](User& u) {
             EXPECT_EQ(u.focus(), "Cliente:");
             EXPECT_EQ(u.value("Factura Número:"), "000100");
             u.type("C1\n");
             EXPECT_EQ(u.title(), "Agregando detalle");
             u.burst(scans, 2);
             EXPECT_EQ(u.title(), "Agregando detalle");
             u.shot("sale-line.png");
             u.press(key::Up);
             EXPECT_EQ(u.rows(), 40);
             EXPECT_EQ(u.value("Total items:"), "40");
             EXPECT_EQ(u.value("Total:"), "1,320.80");
             u.shot("sale.png");
             u.press(key::Esc);
             EXPECT_EQ(u.title(), "Totalizar facturación");
             // 1400 in cash less 1,320.80 leaves the change of 79.20.
             u.type("\n1400\n");
             EXPECT_EQ(u.value("Cambio:"), "79.20");
             u.shot("sale-totals.png");
             u.type("\n\n\n\n");
             EXPECT_EQ(u.title(), "Facturación");
             EXPECT_EQ(u.focus(), "Cliente:") << "the next document waits";
             // The number has moved on by one and the lines are gone, so the window has begun the
             // next document by itself.
             EXPECT_EQ(u.value("Factura Número:"), "000101");
             EXPECT_EQ(u.rows(), 0);
             u.press(key::Esc);
             u.answer("Sí");
         });
    const std::vector<CpdocuML> sold = invoices();
    // Stops the test here if nothing was saved, since the next checks read the first element.
    ASSERT_EQ(sold.size(), 1u);
    EXPECT_EQ(sold[0].numref, "000100");
    // The amount paid is stored without the change: 1320.80, not the 1400 handed over.
    EXPECT_EQ(sold[0].montotot.text() + " " + sold[0].montopagf.text() + " " + sold[0].cambio.text(),
              "1320.80 1320.80 79.20");
    // One of the 50 units of the first product has been sold.
    EXPECT_EQ(qv::Number(stored("7591000000000").existencia), 49);
}
