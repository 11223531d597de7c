/*
 * Drives the windows that inform about a product and compares what they show with figures worked
 * out from a few stored rows. The fixture provides one product, T1, and the settings on which
 * titles, prices and costs depend; each test adds the rows its window reads. Scripted users then
 * open the windows, read fields and rows, and leave. Several windows are opened twice, with and
 * without the right to see costs, because amounts that would reveal a cost must disappear while
 * sales stay visible.
 */
#include "data/products/information.h"

#include "data/company/session.h"
#include "data/products/details.h"
#include "data/products/tests/fixture.h"
#include "data/tables/almacen.h"
#include "data/tables/atributos.h"
#include "data/tables/atributosxproducto.h"
#include "data/tables/cpdocuml.h"
#include "data/tables/departml.h"
#include "data/tables/detmovml.h"
#include "data/tables/hispro.h"
#include "data/tables/movprod.h"
#include "data/tables/procliml.h"
#include "data/tables/propro.h"
#include "runtime/testing/scripted_user.h"

using namespace ui;

namespace shop {

namespace {

// Sets up T1 with stock in two warehouses, three prices and a cost, and names only warehouse 01.
// The settings in glo and dct are shared by the whole program, so the destructor puts them back.
class ProductWindowsOn : public ShopOn {
  protected:
    ProductWindowsOn() {
        glo->titprecio1 = "Detal", glo->titprecio2 = "Mayor", glo->titprecio3 = "Especial", glo->idimpuesto = "ITBMS";
        dct->nomcat1 = "Departamento", dct->nomcat2 = "Grupo", dct->nomcat3 = "Línea";
        dct->vercostoinfovent = true;
        Almacen alm;
        alm.codigo = "01", alm.nombre = "Principal";
        add(std::move(alm));
        // The stock is 3 here and 4 in the second warehouse, 7 in all. That is below the minimum
        // of 10, which the window of limits needs.
        InventML inv = product("T1", "Tornillo 1/4 pulg.", 3);
        inv.existencia2 = 4, inv.eximinima = 10, inv.eximaxima = 8;
        inv.imppor = 16, inv.precio1 = 100, inv.precio2 = 90, inv.precio3 = 80, inv.costoact = inv.costopro = 60;
        inv.utilprecio1 = 40, inv.codref = "R-77", inv.unidad = "UND", inv.cantempaque = 100;
        inv.descrip2 = "Acero galvanizado, rosca gruesa";
        add(std::move(inv));
    }
    // The mask is given again because clearing dct empties it as well.
    ~ProductWindowsOn() override { dct->clear(), glo->clear(), dct->maskcant = "@n-12.2"; }

    // Stores a document header and returns a line for it that is not stored yet, so a test can
    // still change the line before adding it. Quantity times price gives the total: "2" at 10
    // makes 20.
    static DetMovML line(const char* kind, int side, const char* quantity, int price, int day) {
        // Keeps counting across tests, so header and line get a control that no other call has
        // used.
        static int number = 0;
        CpdocuML cpd;
        cpd.control = "D" + std::to_string(++number);
        cpd.numref = "000" + std::to_string(number);
        cpd.nombre = "Comercial Istmo, S.A.";
        add(std::move(cpd));
        DetMovML det;
        det.control = "D" + std::to_string(number);
        det.fechora = std::to_string(number);
        det.codpro = "T1", det.tiptran = kind, det.tipreg = static_cast<std::uint8_t>(side);
        det.fecemis = qv::Date(2024, 5, day);
        det.cantidad = qv::Number::of(quantity), det.precosuni = price;
        det.total = det.cantidad * det.precosuni;
        return det;
    }
};
ON_BOTH_DATABASES(ProductWindowsOn);

}  // namespace

TEST_P(ProductWindowsOn, TellEverythingAboutOne) {
    Atributos atr;
    atr.id = 1, atr.codigo = "01", atr.etiqueta = "Color";
    // Attribute and value are inserted as bare rows; the window only has to join them by the id.
    add(std::move(atr));
    AtributosxProducto pca;
    pca.codpro = "T1", pca.id = 1, pca.valor = "Azul";
    add(std::move(pca));
    MOVPROD mprd;
    mprd.codpro = "T1", mprd.nomprovee = "Aceros del Caribe", mprd.cantultcomp = 500;
    add(std::move(mprd));
    play([] { ConsultaInfoProducto("T1"); },
         [](User& u) {
             EXPECT_EQ(u.title(), "Consultando Producto");
             EXPECT_EQ(u.value("Detal:"), "100.00");
             // The price of 100 plus the 16 percent in imppor.
             EXPECT_EQ(u.value("Con ITBMS:"), "116.00");
             EXPECT_EQ(u.value("Costo Promedio:"), "60.00");
             EXPECT_FALSE(u.shows("Componentes"));
             u.shot("product-1.png");
             u.click("2) Existencias-Impuestos");
             EXPECT_EQ(u.value("Total Existencias:"), "7.00");
             // Only warehouse 01 has a row with a name, so the second one is shown as unknown but
             // with its stock.
             EXPECT_EQ(u.value("02 Desconocido"), "4.00");
             u.shot("product-2.png");
             u.click("3) Atributos del producto");
             EXPECT_EQ(u.row(), "000001\tColor\tAzul");
             u.click("4) Movimientos");
             EXPECT_EQ(u.value("Cantidad última Compra:"), "500.00");
             u.shot("product-4.png");
             u.click("Aceptar");
         });
    // Read again from the database, so that the update changes these two fields and keeps the rest
    // of the row.
    InventML inv = read("T1");
    inv.codigo = "9999", inv.procompuesto = true;
    qv::update(inv);
    dct->vercostoinfovent = false;
    ProPro rpp;
    // T1 is made its own component, which spares a second product; the list shows it with its
    // quantity of 2.
    rpp.codpro = "T1", rpp.codpropro = "T1", rpp.cantidad = 2;
    add(std::move(rpp));
    play([] { ConsultaInfoProducto("T1"); },
         [](User& u) {
             EXPECT_FALSE(u.shows("Detal:")) << "its category has no prices";
             EXPECT_FALSE(u.shows("Costo Promedio:")) << "the user may not see costs";
             u.press(key::F6);
             EXPECT_EQ(u.row(), "T1\tTornillo 1/4 pulg.\t2.00");
             // One Esc closes the list of components, the next one the window.
             u.press(key::Esc);
             u.press(key::Esc);
         });
    play([] { ConsultaInfoProducto("GONE"); },
         [](User& u) {
             EXPECT_EQ(u.message(), "El producto GONE ya no existe.");
             u.answer("Aceptar");
         });
}

// Puts lines of different sides, kinds and days in the same month and checks which of them each
// view admits, and which sums come out.
TEST_P(ProductWindowsOn, ListMovementsBetweenTwoDays) {
    DetMovML first = line("FAC", 1, "2", 10, 3), second = line("FAC", 1, "3", 20, 20),
             noted = line("FAC", 0, "7", 5, 4);
    second.origen = 1;
    // With this value the line is listed as a delivery note, "Nota Entrega", instead of an
    // invoice.
    noted.tipodet = 1;
    noted.codigo = "P1";
    for (DetMovML* det : {&first, &second, &noted}) add(std::move(*det));
    // A charge on the same side as the purchase. It has a header and lies within the dates, yet
    // must not count as a purchase.
    add(line("CAR", 0, "1", 5, 5));
    DetMovML beingTyped = line("FAC", 1, "9", 10, 5);
    // No header has this control, so the line must stay out of the sales; otherwise they would
    // show three rows and 14 units.
    beingTyped.control = "without header";
    add(std::move(beingTyped));
    ProCliML pro;
    pro.prime();
    pro.tipreg = 0, pro.codigo = "P1", pro.nombre = "Aceros del Caribe";
    add(std::move(pro));
    play([] { InfoConsultaMovProHisFechas("T1", qv::Date(2024, 5, 1), qv::Date(2024, 5, 31)); },
         [](User& u) {
             EXPECT_EQ(u.title(), "Movimiento Historico del Producto...");
             EXPECT_EQ(u.rows(), 1);
             EXPECT_NE(u.row().find("7.00\t0.00\t5.00\tNota Entrega"), std::string::npos) << u.row();
             u.click("Ventas");
             EXPECT_EQ(u.rows(), 2);
             u.shot("movements.png");
             EXPECT_EQ(u.value("Unidades:"), "5.00");
             // 2 at 10 and 3 at 20 make 20 + 60.
             EXPECT_EQ(u.value("Monto:"), "80.00") << "each quantity at its price";
             u.click("Movimiento del:");
             u.type("02/05/2024\t10/05/2024\t");
             // Of the sales on 3 and 20 May only the first lies between the new dates.
             EXPECT_EQ(u.rows(), 1);
             u.press(key::Esc);
         });
    // Without the right to costs, the same purchase keeps its quantity but its price column is
    // blank.
    dct->vercostoinfovent = dct->modifcostos = false;
    play([] { InfoConsultaMovProHisFechas("T1", qv::Date(2024, 5, 1), qv::Date(2024, 5, 31)); },
         [](User& u) {
             EXPECT_NE(u.row().find("7.00\t0.00\t\tNota Entrega"), std::string::npos) << u.row();
             EXPECT_FALSE(u.shows("Monto:")) << "it would tell what the goods cost";
             u.click("Ventas");
             u.shot("movements-without-costs.png");  // sums are worked out once the rows are painted
             // The amount of the sales is no secret and comes back with that view.
             EXPECT_EQ(u.value("Monto:"), "80.00");
             u.press(key::Esc);
         });
    dct->vercostoinfovent = true;
    // Lists purchases only, with the supplier's name found through the code P1 of the line. The
    // charge of 5 May is missing here too.
    play([] { Ver_compras("T1"); },
         [](User& u) {
             EXPECT_EQ(u.row(), "04/05/2024\tP1\tAceros del Caribe\t7.00\t5.00");
             EXPECT_EQ(u.rows(), 1);
             u.press(key::Esc);
         });
}

// Stores months 3 and 7 of two years with figures that give away their origin: the quantity sold
// is the month, the amount sold is the year. A wrong column or year therefore shows in the sum.
TEST_P(ProductWindowsOn, CompareMonthsAndYears) {
    for (const int year : {2023, 2024})
        for (const int month : {3, 7}) {
            HisPro hpr;
            hpr.anioh = year, hpr.mesh = static_cast<std::uint8_t>(month), hpr.codpro = "T1";
            hpr.canventa = month, hpr.montoventa = year, hpr.cancompra = 1, hpr.montocompra = 5;
            add(std::move(hpr));
        }
    dct->vercostoinfovent = dct->modifcostos = false;
    play([] { InfoEstadisticaProducto("T1", 2024); },
         [](User& u) {
             EXPECT_EQ(u.title(), "Estadisticas Producto");
             EXPECT_EQ(u.rows(), 2);
             EXPECT_EQ(u.row().substr(0, 6), "3\t2024");
             u.shot("months.png");
             // Months 3 and 7 of 2024 add up to 10.
             EXPECT_EQ(u.value("Ventas:"), "10.00");
             u.click("Anterior");
             EXPECT_EQ(u.row().substr(0, 6), "3\t2023");
             u.click("En Montos");
             u.shot("");
             // Two months of 2023 at 2,023 each, so both the change of year and the change to
             // amounts took effect.
             EXPECT_EQ(u.value("Ventas:"), "4,046.00");
             EXPECT_FALSE(u.shows("Compras:")) << "what the goods cost";
             u.click("Comparar");
             EXPECT_EQ(u.focus(), "Año:");
             u.type("2024\t");
             u.click("Vs. Año:");
             u.type("2023\t");
             u.click("Opción 1");
             u.click("Ventas");
             u.click("Procesar");
             u.shot("compare.png");
             u.heading("Ventas Año 2024", 3);
             // Sales of 2024 again, 3 + 7, now in the comparison.
             EXPECT_EQ(u.value("Total:"), "10.00");
             EXPECT_FALSE(u.shows("Anterior"));
             // Sales of 10 in 2024 less the 1 + 1 bought in 2023. Quantities may be compared even
             // by a user who may not see costs.
             EXPECT_EQ(u.value("Resultado:"), "8.00") << "sales of one year less purchases of the other";
             u.click("Montos");
             u.click("Procesar");
             u.shot("");
             // The purchases of 2023 amount to 5 + 5, but in amounts they would tell the cost, so
             // the user gets zero.
             EXPECT_EQ(u.value("Vs.:"), "0.00") << "what the goods cost";
             u.press(key::Esc);
         });
}

// Covers three small windows: prices in another currency, the warning about stock limits, and the
// parts of a kit on a document.
TEST_P(ProductWindowsOn, ShowPricesLimitsAndParts) {
    dct->nombremoneda = "Dólares", dct->factorconversion = 50, dct->multiplica_divide = "/";
    dct->verpreciosconiva = true;
    play([] { Muestra_Precios_BC(read("T1")); },
         [](User& u) {
             // The second price, 90, divided by 50. It is the price before tax even with
             // verpreciosconiva on: with 16 percent it would be 2.09.
             EXPECT_EQ(u.value("Mayor:"), "1.80");
             u.shot("currency.png");
             u.press(key::Esc);
         });
    play([] { MinMax(read("T1"), 5, 1); },
         [](User& u) {
             // Taking 5 from the 7 in stock leaves 2, below the minimum of 10, and so the warning
             // appears.
             EXPECT_EQ(u.value("Saldo:") + " " + u.value("Permitido:"), "2.00 10.00");
             EXPECT_TRUE(u.shows("Existencias quedarán por debajo del mínimo permitido"));
             EXPECT_EQ(u.value("02 Desconocido"), "0.00");
             u.shot("limits.png");
             u.click("Aceptar");
         });
    DetMovML part = line("FAC", 1, "2", 10, 3);
    // Copied before the line is moved into add, as the window is opened by this control
    // afterwards.
    const std::string document = part.control;
    // Marks the line as a part of KIT, the base product by which the window looks for it.
    part.componente = true, part.fhprodbase = "KIT", part.tipodet = 2;
    add(std::move(part));
    play([&] { VerComponentes(document, "KIT", "T1", true); },
         [](User& u) {
             EXPECT_EQ(u.rows(), 1);
             // The only part, 2 at 10.
             EXPECT_EQ(u.value("Total Kit o Compuesto:"), "20.00");
             u.rightClick("T1"), u.click("Ver Foto"), u.press(key::BackTab);
             u.rightClick("T1"), u.click("Ver Seriales"), u.press(key::Esc);
             u.click("Salir");
             // The list of serials was closed without entering any, so leaving brings this notice,
             // which has to be answered before play can end.
             EXPECT_EQ(u.message(), "Existen productos a los cuales no se les han asignado los seriales.");
             u.answer("Aceptar");
         });
}

}  // namespace shop
