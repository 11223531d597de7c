/*
 * Books document lines through EstadisticaPro and party figures through EstadisticaProCli, then
 * reads the monthly rows back by key and compares them as text. Lines end up in HisPro, parties in
 * HisProCLi and in the month's summary HisResumen. The products are added before their lines are
 * booked, because the expected opening stock is derived from the stock and cost they hold.
 */
#include "data/products/statistics.h"

#include <thread>

#include "data/products/tests/fixture.h"
#include "data/tables/cpdocuml.h"
#include "data/tables/detmovml.h"
#include "data/tables/hispro.h"
#include "data/tables/hisprocli.h"
#include "data/tables/hisresumen.h"

using qv::Number;

namespace shop {

namespace {

class StatisticsOn : public ShopOn {
  protected:
    static DetMovML line(const char* product, const char* kind, const char* quantity, int price = 10) {
        DetMovML det;
        det.codpro = product;
        det.tiptran = kind;
        det.fecemis = qv::Date(2024, 3, 31);
        det.cantidad = Number::of(quantity);
        det.precosuni = price;
        det.total = det.cantidad * det.precosuni;
        return det;
    }
    static HisPro month(const char* product, int number = 3) {
        HisPro hpr;
        hpr.anioh = 2024;
        hpr.mesh = static_cast<std::uint8_t>(number);
        hpr.codpro = product;
        // EXPECT and not ASSERT, since an ASSERT cannot stand in a function that returns a value.
        // The product code in the message tells which row was missing.
        EXPECT_TRUE(qv::get(hpr)) << product;
        return hpr;
    }
};
ON_BOTH_DATABASES(StatisticsOn);

}  // namespace

// The opening is the present stock with the first booked document undone: 7 left after a sale of
// 2.125 means 9.125 before it, and 7 after a purchase of 2.125 means 4.875.
TEST_P(StatisticsOn, OfProductsOpenWithWhatTheWarehousesHeld) {
    const struct {
        const char* kind;
        int side, stock;  // after the document
        const char* opening;
        qv::Decimal<3, 17> HisPro::* quantity;
        qv::Decimal<2, 17> HisPro::* amount;
    } cases[] = {
        {"FAC", 1, 7, "9.125", &HisPro::canventa, &HisPro::montoventa},
        {"FAC", 0, 7, "4.875", &HisPro::cancompra, &HisPro::montocompra},
        {"DEVxFAC", 1, 7, "4.875", &HisPro::candevventa, &HisPro::montodevventa},
        {"DEVxFAC", 0, 7, "9.125", &HisPro::candevcompra, &HisPro::montodevcompra},
        {"CAR", 0, 7, "4.875", &HisPro::cancargos, &HisPro::montocargos},
        {"DES", 1, 7, "9.125", &HisPro::candescargos, &HisPro::montodescargos},
        {"AJU", 0, 7, "9.125", &HisPro::canajustesn, &HisPro::montoajustesn},
    };
    for (const auto& c : cases) {
        const std::string code = std::string(c.kind) + std::to_string(c.side);
        // The stock of 7 is split into 6 and 1, so the opening comes out right only when the fifth
        // warehouse is counted too.
        InventML inv = product(code, code, c.stock - 1);
        inv.existencia5 = 1;
        inv.costopro = 2;
        add(std::move(inv));
        DetMovML det = line(code.c_str(), c.kind, "2.125", 100);
        det.pordes = 10;
        det.tipodet = det.tiptran != "FAC";  // means "came with a delivery note" on purchase invoices alone
        // Booked twice with the same stock: quantity and amount must double, while the opening
        // stays as the first booking set it.
        for (int sale = 0; sale < 2; ++sale) EstadisticaPro({figuresOf(det, static_cast<std::uint8_t>(c.side), 20)});
        const HisPro hpr = month(code.c_str());
        EXPECT_EQ(hpr.caninvinicial.text(), c.opening) << code;
        EXPECT_EQ(Number(hpr.montoinvinicial), Number::of(c.opening) * 2);
        EXPECT_EQ((hpr.*c.quantity).text(), "4.250") << code;
        // 2.125 × 100 is 212.50, less 10 % is 191.25, less 20 % is 153.00, and two bookings make
        // 306.00.
        EXPECT_EQ((hpr.*c.amount).text(), "306.00") << "100 less 10 %, less 20 % of the document";
    }
}

// A service (tipinv 1) counts its sales, 3 + 3 = 6, but gets no opening stock and no charges. For
// P, the "N/E" line opens March without a sale, and the invoice drawn from a delivery note is a
// sale in April whose opening stays 5 instead of 6.
TEST_P(StatisticsOn, OfServicesAndOtherDocuments) {
    InventML service = product("S", "Corte", 5);
    service.tipinv = 1;
    add(std::move(service));
    add(product("P", "Tubo", 5));
    DetMovML cut = line("S", "FAC", "3"), charged = line("S", "CAR", "1"), note = line("P", "N/E", "1");
    cut.tipinv = charged.tipinv = 1;
    DetMovML invoiced = line("P", "FAC", "1");
    invoiced.origen = 1;  // its delivery note took it from the stock
    invoiced.fecemis = qv::Date(2024, 4, 1);
    EstadisticaPro(
        {figuresOf(cut, 1), figuresOf(charged, 1), figuresOf(note, 1), figuresOf(invoiced, 1), figuresOf(cut, 1)});
    const HisPro hpr = month("S");
    EXPECT_EQ(hpr.canventa.text() + " " + hpr.montoventa.text(), "6.000 60.00");
    EXPECT_EQ(hpr.cancargos.text() + hpr.caninvinicial.text(), "0.0000.000");
    EXPECT_EQ(month("P").caninvinicial.text() + month("P").canventa.text(), "5.0000.000");
    EXPECT_EQ(month("P", 4).caninvinicial.text() + month("P", 4).canventa.text(), "5.0001.000");
}

// Amounts are net of tax: 116 less 10 + 4 + 2 leaves 100, and since 58 of 116 is paid, half of
// that is cash and half credit. The return is subtracted, so two invoices and one return leave 50
// + 50 - 50 = 50.
TEST_P(StatisticsOn, OfPartiesAddUpDocumentsAndPayments) {
    CpdocuML cpd;
    cpd.fecemis = qv::Date(2024, 3, 5);
    cpd.tipreg = 1;
    cpd.codigo = "C1";
    cpd.tiptran = "FAC";
    cpd.montotot = 116, cpd.montoimp = 10, cpd.montoimpr = 4, cpd.montoimpl = 2, cpd.montopagf = 58, cpd.montosal = 58;
    cpd.montodes = 3, cpd.montodescuento = 2, cpd.montocos = 70;
    EstadisticaProCli(figuresOf(cpd));
    EstadisticaProCli(figuresOf(cpd));
    cpd.tiptran = "DEVxFAC";
    EstadisticaProCli(figuresOf(cpd));
    cpd.codigo = "C2";
    cpd.montotot = 0;
    EXPECT_EQ(figuresOf(cpd).cash.text(), "0.00") << "no division by a total of 0";
    // This payment reaches the summary of the month, 50 + 7 = 57, but not the row of C1.
    PartyFigures payment;
    payment.date = cpd.fecemis, payment.code = "C2", payment.paid = 7;
    EstadisticaProCli(payment);

    HisProCLi hpc;
    hpc.anioh = 2024, hpc.mesh = 3, hpc.tipreg = 1, hpc.codigo = "C1";
    ASSERT_TRUE(qv::get(hpc));
    EXPECT_EQ(hpc.contado.text() + " " + hpc.credito.text() + " " + hpc.impuesto.text(), "50.00 50.00 16.00");
    EXPECT_EQ(hpc.cobpag.text() + " " + hpc.descuentos.text() + " " + hpc.costosmercancia.text(), "50.00 5.00 70.00");
    HisResumen hre;
    hre.anioh = 2024, hre.mesh = 3, hre.tipreg = 1;
    ASSERT_TRUE(qv::get(hre));
    EXPECT_EQ(hre.contado.text() + " " + hre.cobpag.text(), "50.00 57.00");
}

// 4 tills × 25 sales × 3 lines are 300 lines over 4 products, so 75 each, and the cash is 4 × 25 ×
// 10 = 1000. An update lost between two tills would make a sum smaller.
TEST_P(StatisticsOn, OfSeveralTillsAddUp) {
    constexpr int tills = 4, sales = 25;
    const char* const products[] = {"A", "B", "C", "D"};
    for (const char* code : products) add(product(code, code, 1000));
    std::vector<std::thread> all;
    for (int till = 0; till < tills; ++till)
        all.emplace_back([&, till] {
            const auto own = database.open();
            qv::Stores mine;
            mine.business = own.get();
            qv::useStores(&mine);
            for (int sale = 0; sale < sales; ++sale)
                qv::inTransaction([&] {
                    std::vector<LineFigures> lines;
                    // The tills start at different products (A B C, B C D, C D A, D A B), so their
                    // transactions reach the shared rows in conflicting orders.
                    for (int i = 0; i < 3; ++i)
                        lines.push_back(figuresOf(line(products[(till + i) % 4], "FAC", "1"), 1));
                    EstadisticaPro(lines);
                    PartyFigures party;
                    party.date = qv::Date(2024, 3, 1), party.code = std::to_string(till), party.cash = 10;
                    EstadisticaProCli(party);
                });
            // Has to come before `mine` and `own` go out of scope, or the stores would point to
            // destroyed objects.
            qv::useStores(nullptr);
        });
    for (std::thread& till : all) till.join();
    for (const char* code : products) EXPECT_EQ(month(code).canventa.text(), "75.000");
    HisResumen hre;
    hre.anioh = 2024, hre.mesh = 3, hre.tipreg = 1;
    ASSERT_TRUE(qv::get(hre));
    EXPECT_EQ(hre.contado.text(), "1000.00");
}

// With its table gone, the booking may neither throw out of the transaction nor keep the stock
// update that follows it from being committed.
TEST_P(StatisticsOn, StopNoSale) {
    add(product("A", "Tubo", 5));
    connection->execute("DROP TABLE \"HIPRODUC\"");
    qv::inTransaction([&] {
        EstadisticaPro({figuresOf(line("A", "FAC", "1"), 1)});
        InventML inv = read("A");
        inv.existencia = 4;
        qv::update(inv);
    });
    EXPECT_EQ(read("A").existencia.text(), "4.000");
}

}  // namespace shop
