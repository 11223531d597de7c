/*
 * Posts documents of March 2026 and checks the voucher file that results. Each test stores its
 * rows, calls books.post for a group and examines the headers, entries and problems that come
 * back. An expected entry reads account, text, third party and amount, with debits positive and
 * credits negative. The last test uses PostingRun directly, to stop it between writing and
 * delivering.
 */
#include <iterator>
#include <tuple>

#include "posting/tests/fixture.h"

namespace shop::posting {

class Vouchers : public OldShop {};

TEST_P(Vouchers, TheFileKeepsItsColumnsWhateverANameHolds) {
    ParameML par = company();
    // The voucher after 255 is numbered 256, and the one after that starts again at 1.
    par.preauto = 255;
    qv::update(par);
    CpdocuML cpd = document("FAC", "12345678901", qv::Number::of("1234.5"), 3);
    // In the file the carriage return and the line feed become one space each, the Chinese
    // character, which Windows-1252 lacks, a question mark, and the euro sign the byte 80.
    cpd.descrip1 = "Año\r\n中 €";
    add(std::move(cpd));
    add(line("12345678901", "P", qv::Number::of("1234.5")));
    // These three test the range: 31 March is posted, 1 April and 28 February are not.
    purchase("LAST", 1, 31);
    purchase("APRIL", 1, 32);
    purchase("FEBRUARY", 1, 0);
    add(document("DEVxFAC", "R", 0));
    const auto posted = books.post(Group::purchases);
    EXPECT_EQ(posted.headers, (Lines{"00000256 03/03/2026 Compras 02", "00000001 10/03/2026 Devolucion Compra 04"}));
    // Eight digits of voucher number, 20 characters of account, 40 of text, 80 of description and
    // 10 of document number, which loses its eleventh digit. After the date and the third party
    // comes the amount, with a credit's minus behind it, then the cost centre.
    const std::string expected = "000002562.1.S1              Por Pagar " + std::string(30, ' ') + "A\xF1o  ? \x80" +
                                 std::string(72, ' ') +
                                 "123456789003/03/2026T-S1                       1234.50-0000\r\n";
    EXPECT_NE(host::readFile(books.file())->find(expected), std::string::npos);
    EXPECT_EQ(posted.entries.size(), 7u);
    // An entry bears the date of its voucher, here 3 March, although LAST is dated the 31st.
    EXPECT_EQ(posted.entries[5].document + posted.entries[5].date, "LAST03/03/2026");
    EXPECT_TRUE(books.post(Group::stock).headers.empty());
    // A group without documents still replaces the file, with an empty one.
    EXPECT_EQ(host::readFile(books.file()), "");
}

TEST_P(Vouchers, PurchasesAndTheirReturnsBalance) {
    for (const auto& [kind, number] : {std::pair("FAC", "F"), std::pair("DEVxFAC", "R")}) {
        CpdocuML cpd = document(kind, number, 157);
        cpd.montodescuento = 10;
        cpd.montodes = 5;
        cpd.montoimp = 12;
        cpd.montoimpr = 8;
        cpd.montoimp2 = 2;
        cpd.montoretimp = *number == 'F' ? 15 : 0;
        add(std::move(cpd));
        DetMovML goods = line(number, "P", 85), part = line(number, "Q", 30);
        // The goods are posted before discounts: 85 + 10 + 5 = 100. With the service the invoice
        // adds up to 100 + 50 - 15 + 20 + 2 = 157, of which 15 is withheld and 142 owed.
        goods.montodescuento = 10;
        goods.montodescuentoglo = 5;
        // A component makes no entry, so its 30 must not appear.
        part.componente = true;
        add(std::move(goods));
        add(std::move(part));
        add(line(number, "V", 50, 1));
    }
    EXPECT_EQ(books.post(Group::purchases).of("F"),
              (Lines{"5.D1|P|COMFIS|100.00", "SERCOM|V|COMFIS|50.00", "COMDES|Descuentos en compras||-15.00",
                     "COMIMP|Impuesto IVA|COMFIS|20.00", "COMIMP|Impuesto LICOR|COMFIS|2.00",
                     "RETIMPCOM|Retencion Impuesto IVA|COMFIS|-15.00", "2.1.S1|Por Pagar|T-S1|-142.00"}));
    // From here on the general accounts apply, such as CXPGEN in place of the supplier's own.
    books.setUp(true, true);
    const auto posted = books.post(Group::purchases);
    EXPECT_EQ(posted.of("R"), (Lines{"CXPGEN|Por Pagar||157.00", "COMDES|Descuentos en devolucion compra||15.00",
                                     "COMIMP|Impuesto|COMFIS|-20.00", "COMIMP|Impuesto LICOR|COMFIS|-2.00",
                                     "INVREAL|Inventario|COMFIS|-100.00", "SERCOM|V|COMFIS|-50.00"}));
    EXPECT_EQ(posted.unbalanced(), Lines{});
}

TEST_P(Vouchers, EachKindOfNoteHasAVoucher) {
    for (const char* kind : {"N/C", "N/DxFAC", "N/DxN/C"}) {
        CpdocuML cpd = document(kind, kind, 116);
        cpd.montoimp = 16;
        // The other two kinds keep a gross of 116, yet N/DxN/C must also post 100, which is 116
        // less the tax of 16.
        if (cpd.tiptran == "N/C") cpd.montobru = 100;
        add(std::move(cpd));
    }
    CpdocuML mirror = document("N/DxGIRO", "M", 50);
    // This note only mirrors another document, so it adds no fourth voucher.
    mirror.tipodoc = 3;
    add(std::move(mirror));
    const auto posted = books.post(Group::payables);
    EXPECT_EQ(posted.headers.size(), 3u);
    EXPECT_EQ(posted.of("N/C"),
              (Lines{"2.1.S1|N/C|T-S1|-116.00", "COMDEV|Devolucion||100.00", "COMIMP|Impuesto|COMFIS|16.00"}));
    EXPECT_EQ(posted.of("N/DxN/C"),
              (Lines{"2.1.S1|N/DxN/C|T-S1|116.00", "COMDEV|Devolucion||-100.00", "COMIMP|Impuesto|COMFIS|-16.00"}));
}

TEST_P(Vouchers, WhatIsMissingGoesToTheDefaultsAndIsTold) {
    CpdocuML stranger = document("FAC", "A", 30, 1);
    stranger.codigo = "GONE";
    add(std::move(stranger));
    add(line("A", "P", 10));
    // Q is not in the product table, and the next line has a tipinv that is neither goods nor
    // service. Both fall back to INVCOM.
    add(line("A", "Q", 10));
    add(line("A", "V", 10, 7));
    // Without lines nothing but the payable has an amount, so the document is out of balance by
    // its whole total.
    add(document("FAC", "B", 1500, 2));
    auto posted = books.post(Group::purchases);
    EXPECT_EQ(posted.of("A"), (Lines{"5.D1|P|COMFIS|10.00", "INVCOM|Q||10.00", "INVCOM|V||10.00",
                                     "RETIMPCOM|Retencion Impuesto IVA|COMFIS|0.00", "CXPGEN|Por Pagar||-30.00"}));
    EXPECT_EQ(posted.problems, (Lines{"FAC A: Su cliente o proveedor no existe.", "FAC B: Descuadra por 1,500.00."}));
    books.setUp(false, true);
    ParameML par = company();
    // One character more than the 20 that fit. Below, the third party has 16 where 15 fit, and the
    // account is put right first so that its problem does not come before.
    par.ctainvcom = "123456789012345678901";
    qv::update(par);
    EXPECT_EQ(books.post(Group::purchases).problems.front(),
              "FAC A: La cuenta 123456789012345678901 tiene más de 20 caracteres.");
    par = company();
    par.ctainvcom = "INVCOM";
    par.ctacomfis = "J-12345678-90123";
    qv::update(par);
    EXPECT_EQ(books.post(Group::purchases).problems.front(),
              "FAC A: El tercero J-12345678-90123 tiene más de 15 caracteres.");
}

TEST_P(Vouchers, BanksPostTheirOwnLines) {
    bankMovement("B1", "M1", "12");
    bankMovement("B2", "M2", "10000");
    const auto all = books.post(Group::banks);
    EXPECT_EQ(all.of("M1"), (Lines{"B1||T9|70.00", "B1||T9|-70.00"}));
    Lines centres;
    for (const auto& entry : all.entries) centres.push_back(entry.costCentre);
    // Only 12 is a usable cost centre. 10000 exceeds four digits and "Norte" is no number, so they
    // become 0000.
    EXPECT_EQ(centres, (Lines{"0012", "0000", "0000", "0000"}));
    PostingRequest request = books.march(Group::banks);
    request.allBanks = false;
    request.bank = "B2";
    const auto one = books.post(request);
    // Number 1 was spent on the run for all banks.
    EXPECT_EQ(one.headers, Lines{"00000002 05/03/2026 Bancos 06"});
    EXPECT_EQ(one.entries.size(), 2u);
    EXPECT_EQ(one.entries[0].document + one.entries[0].description, "M2Depósito");
}

TEST_P(Vouchers, ManyBatchesLoseNoDocument) {
    qv::inTransaction([] {
        // The dates cycle through three days, so the order by date differs from the order by
        // number. A document lost or posted twice would change the sum, 401 * 402 / 2 = 80601.
        for (int i = 1; i <= 401; ++i) purchase(std::to_string(i), i, 1 + i % 3);
    });
    const auto posted = books.post(Group::purchases);
    EXPECT_EQ(posted.sum("5.D1").text(), "80601.00");
    EXPECT_EQ(posted.problems, Lines{});
}

TEST_P(Vouchers, ARunThatIsCancelledOrKilledDeliversNothing) {
    purchase("1", 10);
    purchase("2", 10, 11);
    ASSERT_TRUE(host::replaceFile(books.file(), "former"));
    EXPECT_FALSE(PostingRun(books.march(Group::purchases)).write([](const Pass&, const std::string& number, int) {
        return number != "2";
    }));
    // The second run dies in a process of its own, which opens its own connection rather than use
    // its parent's.
    tests::Child station([&] {
        const auto own = database.open();
        qv::stores().business = own.get();
        std::ignore = PostingRun(books.march(Group::purchases)).write([](const Pass&, const std::string& number, int) {
            if (number == "2") tests::killSelf();
            return true;
        });
    });
    EXPECT_FALSE(station.finishes());
    // Voucher numbers are taken when a voucher begins and are not given back.
    EXPECT_EQ(company().preauto, 2) << "both runs had begun their voucher";
    EXPECT_EQ(host::readFile(books.file()), "former");
    // Only the former file is in the folder, so neither run left a partial one behind.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(books.folder.path), {}), 1);
}

ON_BOTH_DATABASES(Vouchers);

}  // namespace shop::posting
