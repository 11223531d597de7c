/*
 * Checks the two text exports, migration and posting, by writing each file for real and reading it
 * back. A test fills freshly created tables, calls exported() to run writeExport and fetch the
 * lines with a given beginning, and compares them with lines that laid() builds from column
 * numbers. Rows must therefore be stored before exported() is called. The last test also drives
 * the export windows with a scripted user and checks that an export which does not finish leaves
 * the former file alone.
 */
#include <sstream>

#include "data/tables/cpdocuml.h"
#include "data/tables/departml.h"
#include "data/tables/grupos.h"
#include "data/tables/inventml.h"
#include "data/tables/procliml.h"
#include "data/tables/seriales.h"
#include "posting/rules/export_sections.h"
#include "posting/windows/exports.h"
#include "runtime/host/files.h"
#include "runtime/testing/scripted_user.h"
#include "tests/support/empty_shop.h"

using namespace ui;

namespace shop::posting {

namespace {

using Lines = std::vector<std::string>;
const ExportRequest migration{ExportRequest::migration};
// document() counts its days from the first of these dates, so day 32 is 1 April and falls just
// outside the range.
const ExportRequest march{ExportRequest::posting, qv::Date(2026, 3, 1), qv::Date(2026, 3, 31)};

/** A line with these texts from their columns on. */
std::string laid(std::initializer_list<std::pair<std::size_t, std::string>> texts, char fill = ' ') {
    std::string line;
    // Columns count from 1. After "01 D1", a text for column 20 gets 20 - 1 - 5 = 14 fill
    // characters. Columns must ascend without overlap, because the subtraction is unsigned and
    // would wrap to a huge length.
    for (const auto& [column, text] : texts) line += std::string(column - 1 - line.size(), fill) + text;
    return line;
}

// Returns the lines with this beginning, in file order and without their carriage return. A line
// that lacks the carriage return is dropped, so a wrong line end shows up as a missing line. An
// empty beginning matches every line.
Lines exported(const ExportRequest& request, const std::string& beginning) {
    // The callback returns true to let the export go on. EXPECT is used because ASSERT cannot
    // stand in a function that returns a value.
    EXPECT_TRUE(writeExport(request, [](int, int) { return true; }));
    std::istringstream in(host::readFile(exportFile(request.kind)).value());
    Lines lines;
    for (std::string line; std::getline(in, line);)
        if (line.starts_with(beginning) && line.ends_with('\r')) lines.push_back(line.substr(0, line.size() - 1));
    return lines;
}

// The number serves as control too, so documents of one test need different numbers. Side 0 is a
// supplier and side 1 a customer. The row is returned without being stored.
CpdocuML document(int side, const char* kind, const char* number, const qv::Number& balance, int day = 9) {
    CpdocuML cpd;
    cpd.control = cpd.numref = number;
    cpd.tipreg = static_cast<std::uint8_t>(side);
    cpd.codigo = "C1";
    cpd.tiptran = kind;
    cpd.fecemis = march.from + (day - 1);
    cpd.montosal = balance;
    return cpd;
}

class Exports : public tests::OnBoth {
  protected:
    Exports() { create({"DepartML", "Grupos", "Lineas", "ProCliML", "CpdocuML", "InventML", "Seriales"}); }
};

}  // namespace

// With no rows only the comment lines remain, in groups of three: a heading (0, 9, 18), a ruler of
// column numbers (1, 19) and the column names (20). Both files have 27.
TEST_P(Exports, EmptyTablesLeaveTheirCommentLines) {
    const Lines lines = exported(migration, ""), posting = exported(march, "");
    ASSERT_EQ(lines.size(), 27u);
    ASSERT_EQ(posting.size(), 27u);
    EXPECT_EQ(lines[0], laid({{1, "!Instancia 01"}, {98, "100"}, {188, "200"}}, '-'));
    // Joins columns 1 to 20 of the ruler to columns 90 to 100, which skips the repetitive middle.
    // Column 100 shows 1 here, but 0 in the ruler checked in the posting file.
    EXPECT_EQ(lines[1].substr(0, 20) + lines[1].substr(89, 11), "!........1.........29.........1");
    EXPECT_EQ(lines[9], laid({{1, "!Proveedores 06"}, {101, "100"}, {188, "200"}}, '-'));
    EXPECT_EQ(lines[20], laid({{1, "!"},
                               {4, "Tipo"},
                               {20, "CodCliente"},
                               {61, "Numero"},
                               {102, "Femis"},
                               {113, "Fvenc"},
                               {156, "Saldo"},
                               {189, "."}},
                              '.'));
    EXPECT_EQ(posting[18], laid({{1, "!CxC 08"}, {98, "100"}, {198, "200"}, {298, "300"}, {353, "-"}}, '-'));
    EXPECT_EQ(posting[19].substr(89, 11), "9.........0");
    EXPECT_EQ(lines[23].size() + lines[26].size(), 370u + 100u);
}

// Each row carries a value that tests one rule of the layout: trimming, line breaks, cutting,
// rounding, or being left out of a file.
TEST_P(Exports, MastersStandInTheirColumns) {
    DepartML dep;
    dep.codigo = "D1";
    dep.nombre = "  Baños";
    qv::insert(dep);
    Grupos gru;
    gru.grupoinv = "Grifos";
    qv::insert(gru);
    // The code of 17 characters is cut to 15, which leaves column 19 blank before the name. The
    // customer whose code is all dots is missing from the migration file, yet counts as the second
    // "07" line of the posting file.
    for (const auto& [side, code] : {std::pair(0, "S1"), {1, "CLIENTE-MUY-LARGO"}, {1, ".........."}}) {
        ProCliML pro;
        pro.tipreg = static_cast<std::uint8_t>(side);
        pro.codigo = code;
        pro.nombre = "Muñoz";
        // The line break must become a space, or the record would split into two lines.
        pro.direcc1 = "Calle\n1";
        pro.numtel = "555";
        pro.rif = "J-1";
        pro.precio = 2;
        pro.percredito = true;
        qv::insert(pro);
    }
    // Only P gets a product line; the service and the kit must not appear among the lines that
    // begin with "1".
    for (const std::string code : {"P", "SERVICIO", "KIT"}) {
        InventML inv;
        inv.codpro = inv.descrip1 = code;
        inv.codigo = "D1";
        inv.tipinv = code == "SERVICIO";
        inv.procompuesto = code == "KIT";
        inv.precio1 = qv::Number::of("1234.5");
        inv.precio2 = qv::Number::of("123456789012.34");
        inv.imppor = 16;
        // The two stocks are added before rounding: -3.005 + 1 = -2.005, written as -2.01. The
        // half is rounded away from zero.
        inv.existencia = qv::Number::of("-3.005");
        inv.existencia5 = 1;
        inv.usaserial = true;
        qv::insert(inv);
    }
    Seriales ser;
    ser.codigo = "01";
    ser.codpro = "P";
    // Sixteen digits, of which the file keeps the first fifteen.
    ser.serial = "1234567890123456";
    qv::insert(ser);
    // Comment lines begin with "!", so "0" selects just the data lines of the sections numbered
    // below 10.
    EXPECT_EQ(exported(migration, "0"),
              (Lines{laid({{1, "01 D1"}, {20, "Ba\xF1os"}}), laid({{1, "02"}, {20, "Grifos"}}),
                     laid({{1, "06 S1"}, {20, "Mu\xF1oz"}, {61, "Calle 1"}, {102, "555"}, {143, "J-1"}, {171, "1"}}),
                     laid({{1, "07 CLIENTE-MUY-LAR"},
                           {20, "Mu\xF1oz"},
                           {61, "Calle 1"},
                           {102, "555"},
                           {143, "J-1"},
                           {164, "2"},
                           {171, "1"}})}));
    EXPECT_EQ(exported(march, "07").size(), 2u);
    EXPECT_EQ(exported(march, "1"), (Lines{laid({{1, "10 D1"},
                                                 {84, "P"},
                                                 {100, "P"},
                                                 {233, "0.00"},
                                                 {250, "1,234.50"},
                                                 {265, "123,456,789,012.34"},
                                                 {296, "0.00"},
                                                 {308, "0"},
                                                 {320, "16.00"},
                                                 {341, "-2.01"},
                                                 {353, "1"}}),
                                           laid({{1, "11 P"}, {20, "123456789012345"}})}));
}

// The same documents go into both files. Migration lists open balances of suppliers (08) and
// customers (09), while posting lists the customer's invoice with its amounts split up.
TEST_P(Exports, OneFileHasTheBalancesAndTheOtherTheInvoices) {
    CpdocuML invoice = document(1, "FAC", "F1", qv::Number::of("1500.25"));
    int amount = 0;
    // Numbers the fields from 1 to 14, so that each expected sum shows which fields went into it:
    // 5 + 6 = 11 for the two INSTRU, 8 + 9 + 10 = 27 for the taxes, 13 + 14 = 27 for the
    // discounts.
    for (const char* name : {"TOT", "EFE", "CHE", "TAR", "INSTRU1", "INSTRU2", "PA", "IMP", "IMPR", "IMPL", "RETIMP",
                             "RET", "DES", "DESCUENTO"})
        invoice.field(std::string("MONTO") + name).write(++amount);
    // The change is taken off the cash: 102 - 100 gives the 2.00 in column 178.
    invoice.montoefe = 102, invoice.cambio = 100;
    qv::insert(invoice);
    // So large an amount is written without thousands separators, unlike the 1,500.25 of F1.
    add(document(0, "N/C", "N1", qv::Number::of("-999999999999999.99")));
    // F2 must be in neither file: it has no balance left for the one and is dated 1 April for the
    // other.
    add(document(1, "FAC", "F2", 0, 32));
    add(document(1, "PRE", "Q1", 5));
    // Builds the columns that all document lines share. The result, 111 characters long, goes into
    // column 1 of an outer laid(), whose next column must lie beyond that.
    const auto head = [](const char* beginning, const char* number) {
        return laid({{1, beginning}, {20, "C1"}, {61, number}, {102, "09/03/2026"}});
    };
    EXPECT_EQ(exported(migration, "0"), (Lines{laid({{1, head("08 N/C", "N1")}, {143, "-999999999999999.99"}}),
                                               laid({{1, head("09 FAC", "F1")}, {153, "1,500.25"}})}));
    EXPECT_EQ(exported(march, "0"), Lines{laid({{1, head("08 FAC", "F1")},
                                                {157, "1.00"},
                                                {178, "2.00"},
                                                {199, "3.00"},
                                                {220, "4.00"},
                                                {240, "11.00"},
                                                {261, "7.00"},
                                                {281, "27.00"},
                                                {302, "11.00"},
                                                {323, "12.00"},
                                                {344, "27.00"}})});
}

// Goes through three ways of not finishing: a callback that returns false, a dialog that is
// cancelled, and a query that fails. The check at the end covers all three.
TEST_P(Exports, WhatIsCancelledOrFailsLeavesTheFormerFile) {
    add(document(1, "FAC", "F1", 1));
    ASSERT_TRUE(host::replaceFile(exportFile(march.kind), "former"));
    EXPECT_FALSE(writeExport(march, [](int, int) { return false; }));
    const auto typeDatesAnd = [](User& u, const char* button) {
        u.type("01/03/2026\n31/03/2026\n");
        u.shot("export-dates.png");
        u.click(button);
    };
    play([] { EXPECT_FALSE(GenerarTextoContabilizacion()); }, [&](User& u) { typeDatesAnd(u, "Cancelar"); });
    // The migration asks for no dates, and it writes a file of its own, so the posting file still
    // reads "former" afterwards.
    play([] { EXPECT_TRUE(GenerarTextoMigracion()); }, [](User& u) { u.answer("Aceptar"); });
    // Makes the next export fail while reading its data. It comes last because the table is gone
    // for the rest of the test.
    connection->execute("DROP TABLE IVSERIAL");
    play([] { EXPECT_FALSE(GenerarTextoContabilizacion()); },
         [&](User& u) {
             typeDatesAnd(u, "Aceptar");
             EXPECT_TRUE(u.message().starts_with("No se generó el archivo")) << u.message();
             u.answer("Aceptar");
         });
    EXPECT_EQ(host::readFile(exportFile(march.kind)), "former");
}

ON_BOTH_DATABASES(Exports);

}  // namespace shop::posting
