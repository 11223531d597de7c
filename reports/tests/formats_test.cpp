/*
 * Prints documents, labels, cheques and lists into memory and compares their text, page by page,
 * with texts stored under PAGES. Each test stores its own rows, builds a PrintRequest and hands it
 * to runReport or printDocument with a Caught as output. The pages go on through compare, which
 * joins them into one text, to compareText, which replaces today's date and does the comparison.
 * Some tests search the caught text for single words instead, where one figure or phrase is the
 * point. The fixture must have stored the shop and its logo before anything is printed, and an
 * environment variable turns a run into one that writes the expected texts.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <fstream>

#include "data/tables/ampliada.h"
#include "data/tables/bancos.h"
#include "data/tables/conbanco.h"
#include "data/tables/detmovml.h"
#include "data/tables/detseriales.h"
#include "data/tables/inventml.h"
#include "data/tables/movbanco.h"
#include "data/tables/servidores.h"
#include "data/tables/tempvencidos.h"
#include "reports/administrator.h"
#include "reports/lists.h"
#include "reports/reports.h"
#include "reports/tests/stored.h"
#include "runtime/host/files.h"
#include "runtime/host/folders.h"
#include "runtime/print/preview/paint.h"
#include "runtime/testing/scripted_user.h"
#include "runtime/values/picture.h"
#include "runtime/windows/window.h"
#include "tests/support/empty_shop.h"

namespace shop::reports {

namespace {

/** A tree on green, as a picture that needs no library. */
void drawLogo(const std::filesystem::path& file) {
    // The header below spells 320 by hand, so both must change together, or the announced size and
    // the number of bytes disagree.
    constexpr int size = 320;
    // The comparison is strict: a pixel exactly r away from the centre lies outside the disc.
    const auto disc = [](int x, int y, int cx, int cy, int r) { return std::hypot(x - cx, y - cy) < r; };
    // Header of a binary PPM: width, height and highest value, ended by a single whitespace byte.
    // Three raw bytes follow for each pixel, row by row from the top.
    std::string pixels = "P6 320 320 255\n";
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            // The nearest point of the inner square from 64 to 255 serves as centre for the
            // rounded corners. Pixel (0, 0) is measured from (64, 64), about 90.5 away and so
            // outside the radius of 65; pixel (0, 160) is measured from (64, 160), only 64 away,
            // and stays inside.
            const int cx = std::clamp(x, 64, size - 65), cy = std::clamp(y, 64, size - 65);
            // Three overlapping discs are the crown. The trunk covers x from 147 to 173 and y from
            // 151 to 261, and starts within the crown so that no gap shows.
            const bool tree = disc(x, y, 160, 108, 56) || disc(x, y, 112, 152, 48) || disc(x, y, 208, 152, 48) ||
                              (std::abs(x - 160) < 14 && y > 150 && y < 262);
            // White is used both for the tree and for what lies outside the rounded corners. The
            // text is appended up to its first zero byte, so a colour with a zero component would
            // need another way of appending.
            pixels += tree || !disc(x, y, cx, cy, 65) ? "\xFF\xFF\xFF" : "\x17\x62\x4A";
        }
    // Binary, because a platform that widens line ends would add a byte after the header and shift
    // the colours. The temporary stream closes at the end of the statement, so the file is
    // complete when the function returns.
    std::ofstream(file, std::ios::binary) << pixels;
}

/**
 * The paper of each format that ships, as text. QUORVIS_PAGES=folder writes the pages there as pictures, and the texts
 * that hold from then on into the folder of this file.
 */
class Formats : public tests::OnBoth {
  protected:
    // The logo is drawn first, then its path is stored with the shop, so a printed format finds a
    // real picture there.
    Formats() {
        drawLogo(logo);
        stored::shop(*connection, logo.string());
    }

    // The request comes by value because its output is replaced here. A file that the caller has
    // set is kept, which lets a test print one format and compare it under another name, as
    // Recibo80 under "Recibo80Completo". A failed assertion leaves this method only, and the
    // calling test goes on.
    void expect(const std::string& format, PrintRequest request) {
        const auto caught = std::make_shared<Caught>();
        request.output = caught;
        if (request.file.empty()) request.file = formatFile({}, format);
        ASSERT_EQ(runReport({}, request), print::Outcome::done) << format;
        compare(format, *caught->pages);
    }

    /** Printed as windows do it. */
    void expectDocument(const std::string& format, const std::string& control) {
        // No file is set in the request: printDocument finds the format from the document itself.
        // The name passed in picks just the stored text and labels a failure.
        const auto caught = std::make_shared<Caught>();
        PrintRequest request;
        request.output = caught;
        ASSERT_EQ(printDocument(control, request), print::Outcome::done) << format;
        compare(format, *caught->pages);
    }

    // Each page is preceded by its number, so a line that moves to another page changes the text
    // even if the words stay the same. Two pages read "---- 1", the first page's lines, "---- 2",
    // the second page's lines.
    void compare(const std::string& format, const print::Pages& pages) {
        std::string text;
        for (std::size_t page = 0; page < pages.size(); ++page)
            text += "---- " + std::to_string(page + 1) + "\n" + pages.lines(page) + "\n";
        compareText(format, std::move(text));
        // Pictures are an extra for the eye, written after the text was compared. They decide
        // nothing about the result of the test.
        if (const char* folder = std::getenv("QUORVIS_PAGES")) {
            ui::play([] { ui::message("Páginas"); },
                     [](ui::User& u) { u.answer("Aceptar"); });  // pictures need what windows need
            for (std::size_t page = 0; page < pages.size(); ++page)
                std::ofstream(std::filesystem::path(folder) / (format + std::to_string(page + 1) + ".png"))
                    << print::png(pages, page, pages[page].width < 10'000 ? 203 : 110);
        }
    }

    // Takes text that need not come from compare: the receipt of 40 columns is passed in directly
    // and has no page numbers.
    void compareText(const std::string& format, std::string text) {
        // Papers that tell when they were printed would differ each day. The date is sought as the
        // picture d06 shows it, and its first occurrence becomes "(hoy)", so an expected text can
        // hold that mark once.
        const std::string today = qv::Picture("d06").show(qv::Date::today());
        if (const std::size_t at = text.find(today); at != text.npos) text.replace(at, today.size(), "(hoy)");
        const auto file = std::filesystem::path(PAGES) / (format + ".txt");
        // The new text is written before the stored one is read back, so a run with the variable
        // set compares the text with itself. Look through the changed files before keeping them.
        if (std::getenv("QUORVIS_PAGES")) {
            std::filesystem::create_directories(file.parent_path());
            std::ofstream(file) << text;
        }
        // A missing file counts as an empty text, so a new format fails until its text has been
        // stored.
        std::string stored = host::readFile(file).value_or("");
        // Both sides lose their line breaks, so "El Roble" broken over two lines equals the same
        // words on one. Words and their order are still compared.
        if (format.ends_with("Ancho"))  // a long name breaks elsewhere with another release of Qt
            for (std::string* const one : {&text, &stored}) std::ranges::replace(*one, '\n', ' ');
        EXPECT_EQ(text, stored) << format;
    }

    // Declared after the constructor but initialised before its body runs, which is what lets the
    // body draw to this path.
    const std::filesystem::path logo = host::dataFolder() / "quorvis-logo.ppm";
};
ON_BOTH_DATABASES(Formats);

// Asks for a single document by its control, the key that stored::document returns. Format and
// output are left for the caller to set.
PrintRequest of(const std::string& control) {
    PrintRequest request;
    request.documents = {control};
    return request;
}

TEST_P(Formats, Invoices) {
    expect("Factura", of(stored::invoice()));
    const std::string receipt = stored::receipt();
    expect("Recibo80", of(receipt));

    // 70 lines go round the first 20 goods: numbers 0 to 9 come four times, 10 to 19 three times.
    // The index needs at least 20 goods.
    std::vector<stored::Line> many;
    for (int i = 0; i < 70; ++i) many.push_back(stored::goods()[static_cast<std::size_t>(i % 20)]);
    PrintRequest request = of(stored::document("FAC", "000045", many));
    const auto caught = std::make_shared<Caught>();
    request.output = caught, request.file = formatFile({}, "Factura");
    runReport({}, request);
    // Must come before the next run, since the same Caught takes the pages of the receipt
    // afterwards.
    compare("FacturaLarga", *caught->pages);

    request = of(receipt);
    // The same format of 80 is asked for with 40 columns, and its plain text is compared rather
    // than its page lines.
    request.output = caught, request.file = formatFile({}, "Recibo80"), request.columns = 40;
    runReport({}, request);
    compareText("Recibo40", print::plainText(*caught->pages));
}

/** A shop that puts its logo beside its own formats sees it on those that ship, also under the name stored until now. */
TEST_P(Formats, TheLogoStandsInTheShopsFolderOfFormats) {
    std::filesystem::create_directories(shopFormats());
    // The bytes are those of a PPM although the name ends in .gif. The test expects the picture
    // all the same, so the ending of the name must not decide how it is read.
    drawLogo(shopFormats() / "LogoEmpre.gif");
    const std::string control = stored::document("FAC", "000047", {stored::goods()[0]});
    // The first two names lead to the file just drawn, the second with a backslash before it. No
    // file is drawn for the third, so its invoice must come out without a picture.
    for (const char* name : {"LogoEmpre.gif", "\\LogoEmpre.gif", "OtroLogo.gif"}) {
        ParameML par;
        par.control = 1;
        // The row is read before it is updated, so that the company's other fields keep their
        // values.
        qv::get(par);
        par.rutalogoempre = name;
        qv::update(par);
        const auto caught = std::make_shared<Caught>();
        PrintRequest request = of(control);
        request.output = caught, request.file = formatFile({}, "Factura");
        runReport({}, request);
        // Counts the picture items of the first page. The name is compared as a std::string,
        // because two plain character pointers would be compared by address.
        EXPECT_EQ(std::ranges::count((*caught->pages)[0].items, print::Item::picture, &print::Item::kind),
                  name == std::string("OtroLogo.gif") ? 0 : 1)
            << name;
    }
    // The file lies on disk and not in the database, so it is taken away by hand rather than left
    // for later tests.
    std::filesystem::remove(shopFormats() / "LogoEmpre.gif");
}

/** All that a sale can bring beyond the usual, of a company that has neither logo nor telephone. */
TEST_P(Formats, ASaleWithEverything) {
    ParameML par;
    par.control = 1;
    qv::get(par);
    par.rutalogoempre = "no-existe.png", par.numtel.clear();
    qv::update(par);
    const stored::Line drill{"T1", "Taladro percutor inalámbrico de 20 V con dos baterías y caja", 2, 100,
                             qv::Number::of("7.5")};
    const std::string control = stored::document("FAC", "000046", {drill, stored::goods()[16]}, [](CpdocuML& cpd) {
        cpd.nombre = "José O'Higgins / \"Pepe\"", cpd.telefcliev = "6000-1234", cpd.direccion2 = "Casa 12";
        // The amounts agree with each other: 2 x 100 less 20 for the drill and 64 for the other
        // goods make 244, and 18 off leaves 226. The tax is 7.5 % of 162, or 12.15; with 5 for
        // freight the total is 243.15. After 90 paid and 6 withheld, 147.15 stay open. Change one
        // figure and the others must follow.
        cpd.montodescuento = 20, cpd.montobru = 244, cpd.montodes = 18, cpd.montosub = 226, cpd.montorecargo = 4;
        cpd.porimp = qv::Number::of("7.5"), cpd.baseimponibleiva = 162, cpd.montoimp = qv::Number::of("12.15");
        cpd.montoflete = 5, cpd.montotot = qv::Number::of("243.15"), cpd.montoretimp = 6;
        cpd.montoefe = 50, cpd.montoche = 40, cpd.montopagf = 90, cpd.montosal = qv::Number::of("147.15");
        cpd.tipofactura = "CREDITO", cpd.diasven = 15, cpd.fecvenc = cpd.fecemis + 15;
    });
    DetMovML det;
    det.control = control;
    // Loads the first line of this document, the drill. Its total is 200 less its own discount of
    // 20 and less 18 of the discount on the whole, which gives the 162 that the document is taxed
    // on.
    qv::first(det, DetMovML::keydet01, 1);
    det.montodescuento = 20, det.montodescuentoglo = 18, det.total = 162, det.mesvenc = 365;
    qv::update(det);
    InventML inv;
    inv.codpro = "T1";
    // The product is marked as one with serials, and two are stored for the two drills sold. They
    // are tied to the line by control, product and fechora.
    qv::get(inv), inv.usaserial = 1, qv::update(inv);
    for (const char* serial : {"SN-20451", "SN-20452"}) {
        DetSeriales des;
        des.control = control, des.codpro = "T1", des.fechora = det.fechora, des.serial = serial;
        qv::insert(des);
    }
    // The longer description hangs on the same line, by control and fechora.
    Ampliada amp;
    amp.control = control, amp.fechora = det.fechora, amp.desapliada2 = "Con juego de brocas de regalo";
    qv::insert(amp);

    // One sale on two papers. It runs again after the balance was changed and compares with the
    // same stored texts, so a paper that showed the present balance would fail the second time.
    const auto both = [&] {
        expectDocument("FacturaCompleta", control);
        PrintRequest request = of(control);
        request.file = formatFile({}, "Recibo80");
        expect("Recibo80Completo", request);
    };
    both();
    CpdocuML cpd;  // paid since: its paper stays the same
    cpd.control = control;
    qv::get(cpd), cpd.montosal = 0, qv::update(cpd);
    both();

    // The tax amount stays in the row while its base is 0. The line for the tax must still be
    // printed, so it cannot depend on the base.
    cpd.baseimponibleiva = 0, qv::update(cpd);  // as other programs store it
    const auto caught = std::make_shared<Caught>();
    PrintRequest request;
    request.output = caught;
    printDocument(control, request);
    EXPECT_NE(caught->text().find("IVA\t12.15"), std::string::npos) << caught->text();
}

/** 100.00 are paid in cash, and the rest with three bills. */
TEST_P(Formats, ASalePaidWithBillsIsOneOnCredit) {
    const std::string control = stored::document("FAC", "000048", {stored::goods()[0]}, [](CpdocuML& cpd) {
        cpd.tipofactura = "CONTADO", cpd.montoefe = 100, cpd.montopagf = cpd.montotot;
        // For goods of 457.04 the bills carry 357.04, the figure expected on the receipt below.
        cpd.montogiros = cpd.montotot - 100;
    });
    for (const char* format : {"Factura", "FacturaEspecial", "FacturaClinica", "Recibo80"}) {
        PrintRequest request = of(control);
        const auto caught = std::make_shared<Caught>();
        request.output = caught, request.file = formatFile({}, format);
        runReport({}, request);
        const std::string text = caught->text();
        EXPECT_EQ(text.find("Contado"), text.npos) << text;
        // The row says CONTADO, yet the papers must follow the bills: the receipt shows their
        // amount, and the other three formats say that it is on credit.
        const char* const expected = format == std::string("Recibo80") ? "Giros\t357.04" : "Crédito";
        EXPECT_NE(text.find(expected), text.npos) << format << "\n" << text;
    }
}

/** An insurer approves by the quote. */
TEST_P(Formats, ThePapersOfAClinicNameThePatient) {
    Servidores svd;
    svd.prime();
    // The document below holds just the code M1 in nommed; the doctor's name stands in this row.
    svd.codser = "M1", svd.nombre = "Dra. Luisa Vega";
    qv::insert(svd);
    const std::vector<stored::Line> tests{{"L1", "Hematología completa", 1, 45, 0},
                                          {"L2", "Perfil lipídico", 1, 55, 0}};
    for (const auto& [format, kind] : {std::pair{"Presupuesto", "PRE"}, {"DevolucionFactura", "DEVxFAC"}}) {
        const std::string control = stored::document(kind, "000049", tests, [](CpdocuML& cpd) {
            cpd.nombre = "Seguros del Istmo, S.A.";
            cpd.nompaciente = "Inés Ruiz", cpd.cedpaciente = "H-204", cpd.nomtit = "Pedro Ruiz",
            cpd.cedtit = "8-771-20";
            cpd.nommed = "M1", cpd.nroclave = "AP-77";
            // 45 and 55 make 100, and 20 off leaves 80. Both tests are exempt, so subtotal, exempt
            // amount and total are the same.
            cpd.montodes = 20, cpd.montosub = cpd.totalexentas = cpd.montotot = 80;
        });
        PrintRequest request = of(control);
        const auto caught = std::make_shared<Caught>();
        request.output = caught, request.file = formatFile({}, format);
        runReport({}, request);
        compare(std::string(format) + "Clinica", *caught->pages);
    }
}

/** Texts as long as their fields, and amounts of a country with many zeros: nothing is cut. */
TEST_P(Formats, LongNamesAndLargeAmounts) {
    ParameML par;
    par.control = 1;
    qv::get(par);
    par.nombre = "Distribuidora de Materiales y Ferretería El Roble Hnos, S.A.";
    qv::update(par);
    // 12,500 x 7,987,654.32 is 99,845,679,000.00, and with 16 % tax 115,820,987,640.00: amounts
    // that need the widest columns.
    const stored::Line crane{"GRUA-TORRE-45MX", "Grúa torre de montaje rápido, brazo de 45 m, con cabina alta", 12500,
                             qv::Number::of("7987654.32"), 16};
    const auto wordy = [](CpdocuML& cpd) {
        cpd.nombre =
            "Consorcio Interamericano de Construcciones, Dragados y Obras Portuarias del Pacífico Central, S.A.";
        cpd.numref = "001-002-000001234", cpd.odc = "OC-2024-000187-ANEXO";
    };
    const std::string control = stored::document("FAC", "1", {crane}, wordy);
    const std::string bill = stored::document("GIRO", "1", {crane}, wordy);
    for (const auto& [format, document] : {std::pair{"Factura", control}, {"Recibo80", control}, {"Giros", bill}}) {
        PrintRequest request = of(document);
        request.file = formatFile({}, format);
        const auto caught = std::make_shared<Caught>();
        request.output = caught;
        runReport({}, request);
        // The ending "Ancho" matters: compareText overlooks line breaks for names that end so.
        compare(std::string(format) + "Ancho", *caught->pages);
        // An ellipsis would be the sign of a text that was cut to its box.
        EXPECT_EQ(caught->text().find("…"), std::string::npos) << caught->text();
    }
    InventML inv;
    inv.codpro = crane.product;
    ASSERT_TRUE(qv::get(inv));
    // One label is asked for. The product exists because storing the documents above created it,
    // which the assertion before makes sure of.
    inv.marca = 1;
    qv::update(inv);
    PrintRequest label;
    label.file = formatFile({}, "Etiquetas");
    expect("EtiquetasAncho", label);
}

TEST_P(Formats, ManyInvoicesAtOnce) {
    // The question starts from these global dates; the last day is left empty.
    glo->fecprodes = qv::Date(2024, 6, 1), glo->fecprohas = {};
    for (const char* number : {"000041", "000042"}) stored::document("FAC", number, {stored::goods()[0]});
    stored::document("PRE", "000043", {stored::goods()[1]});
    const auto caught = std::make_shared<Caught>();
    PrintRequest request;
    request.output = caught, request.file = formatFile({}, "FacturasLote");
    // The first function runs the report, and the second plays the user who answers its windows in
    // the order in which they open.
    ui::play([&] { runReport({}, request); },
             [](ui::User& u) { u.click("Todos los Vendedores"), u.click("Aceptar"), u.answer("Sí"); });
    // A cancelled run leaves no pages, and the comparison below would follow a null pointer.
    ASSERT_TRUE(caught->pages);
    compare("FacturasLote", *caught->pages);
}

/** Some of the goods, one of them a kit with a part. */
std::vector<stored::Line> some() {
    const auto& all = stored::goods();
    // A copy is marked, so the shared goods stay as they are. The part stands right behind the kit
    // it belongs to, and this order must be kept.
    stored::Line part = all[7];
    part.component = true;
    return {all[5], part, all[3], all[16]};
}

TEST_P(Formats, OtherDocumentsOfGoods) {
    // The side defaults to 1, the customer's; the two returns of purchases give 0, the supplier's.
    // The kind is what the stored document is made of, and one kind may serve several formats.
    const struct {
        const char *format, *kind;
        int side = 1;
    } all[] = {{"FacturaEspecial", "FAC"},
               {"FacturaEspera", "FACxESP"},
               {"NotaEntregaFactura", "FAC"},
               {"NotaEntrega", "N/E"},
               {"NotaEntregaPrecios", "N/E"},
               {"Presupuesto", "PRE"},
               {"Pedido", "PEDxCLI"},
               {"DevolucionFactura", "DEVxFAC"},
               {"DevolucionNotaEntrega", "DEVxN/E"},
               {"DevolucionCompra", "DEVxFAC", 0},
               {"DevolucionNotaEntregaCompra", "DEVxN/E", 0},
               {"Cargo", "CAR"},
               {"Descargo", "DES"},
               {"Ajuste", "AJU"},
               {"Traslado", "TRA"}};
    for (const auto& one : all) {
        // Each kind gets the same number and the same extra fields, whether its paper shows them
        // or not, so a format that began to show one would be noticed.
        const std::string control = stored::document(one.kind, "000012", some(), [&](CpdocuML& cpd) {
            cpd.tipreg = static_cast<std::uint8_t>(one.side), cpd.codalrec = "02";
            cpd.descrip1 = "Inventario de junio", cpd.numrefdev = "000041";
            cpd.diasven = 15, cpd.fecvenc = cpd.fecemis + 15;
        });
        expect(one.format, of(control));
    }
}

/** What the customer withheld of a return is no money, and there may be none at all. */
TEST_P(Formats, AReturnTellsWhatWasWithheldAndPaidOut) {
    const qv::Number incomeTax = qv::Number::of("5.24");
    // The income tax counts as settled too, so it is added to what was paid out: 328.79 + 5.24 =
    // 334.03 in montopagf.
    const auto print = [&](const char* vatWithheld, const char* paidOut) {
        const std::string control = stored::document("DEVxFAC", "000013", some(), [&](CpdocuML& cpd) {
            cpd.numrefdev = "000041";
            cpd.montoretimp = qv::Number::of(vatWithheld), cpd.montoret = incomeTax;
            cpd.montopagf = qv::Number::of(paidOut) + incomeTax;
        });
        const auto caught = std::make_shared<Caught>();
        PrintRequest request = of(control);
        request.output = caught, request.file = formatFile({}, "DevolucionFactura");
        runReport({}, request);
        return caught;
    };
    // The three cases share a total of 358.73. The first is settled by 24.70 + 5.24 + 328.79 and
    // the third by 353.49 + 5.24, with nothing paid out. The second leaves 328.79, which goes to
    // the customer's account.
    compare("DevolucionFacturaRetenida", *print("24.70", "328.79")->pages);
    const std::string nothing = print("24.70", "0")->text(), onlyTaxes = print("353.49", "0")->text();
    EXPECT_NE(nothing.find("El importe se abona a la cuenta del cliente."), std::string::npos) << nothing;
    EXPECT_EQ(nothing.find("Reembolsado"), std::string::npos) << nothing;
    EXPECT_EQ(onlyTaxes.find("Reembolsado"), std::string::npos) << onlyTaxes;
    EXPECT_EQ(onlyTaxes.find("a favor"), std::string::npos) << onlyTaxes;
}

TEST_P(Formats, APresentHasNoAmountInWords) {
    const auto caught = std::make_shared<Caught>();
    PrintRequest request = of(stored::document("FAC", "000046", some(), [](CpdocuML& cpd) { cpd.montotot = 0; }));
    request.output = caught, request.file = formatFile({}, "Factura");
    runReport({}, request);
    // "SON" opens the line that spells the total, which has nothing to say for 0.
    EXPECT_EQ(caught->text().find("SON"), std::string::npos) << caught->text();
}

/** A row in the account that belongs to a document. */
std::string part(const char* kind, const std::string& of, const char* number, const qv::Number& amount,
                 const std::function<void(CpdocuML&)>& change = {}) {
    return stored::document(kind, "000041", {}, [&](CpdocuML& cpd) {
        cpd.controldoc = of, cpd.numdoc = number;
        // The amounts are set before the caller's change runs, so that it can replace them or
        // build on them, as the supplier's debit note does when it adds its tax to the total.
        cpd.montobru = cpd.montotot = amount, cpd.montoimp = 0, cpd.porimp = 0;
        if (change) change(cpd);
    });
}

TEST_P(Formats, WithoutADocumentTheNewestOneOrAnExampleIsASample) {
    const auto sample = [](const std::string& file) {
        const auto caught = std::make_shared<Caught>();
        PrintRequest request;
        request.output = caught, request.file = file;
        runReport({}, request);
        return caught->text();
    };
    stored::document("ODC", "000077", some());  // of no kind that is printed: it must not stand in for one
    for (const FormatFile& file : formatFiles()) {
        // Leaves out the types placed after 7 and two formats by name, and tries the rest without
        // naming a document.
        if (file.type->place > 7 || file.name == "FacturasLote.rpt" || file.name == "ChequePago.rpt") continue;
        const std::string text = sample(file.file.string());
        EXPECT_TRUE(text.find("MUESTRA") != text.npos && text.find("000077") == text.npos) << file.name << text;
    }
    CpdocuML cpd;
    // The only row is the order stored above, so the samples have added none.
    EXPECT_EQ(qv::View(cpd).count(), 1) << "examples are not stored";
    EXPECT_NE(sample(formatFile({}, "Pedido")).find("El Roble"), std::string::npos) << "but they are the company's";

    // With two quotes stored, the later one must be taken, and the paper must still be marked as a
    // sample.
    for (const char* number : {"000011", "000012"}) stored::document("PRE", number, some());
    const std::string text = sample(formatFile({}, "Presupuesto"));
    EXPECT_TRUE(text.find("MUESTRA") != text.npos && text.find("000012") != text.npos &&
                text.find("000011") == text.npos)
        << text;
}

TEST_P(Formats, Accounts) {
    const auto& all = stored::goods();
    const std::string first = stored::document("FAC", "000041", {all[0], all[5]}, [](CpdocuML& cpd) {
        cpd.diasven = 30, cpd.fecvenc = cpd.fecemis + 30, cpd.montosal = 230;
    });
    const std::string second = stored::document("FAC", "000042", {all[3]});
    // One payment settles two invoices: 300 + 220.96 is 520.96, the same as 400 + 120.96. Both
    // rows carry the whole of the cash and of the cheque, so a receipt must not add these up per
    // row.
    const auto split = [](CpdocuML& cpd) {
        cpd.montoefe = 300, cpd.montoche = qv::Number::of("220.96"), cpd.numche = "004512";
    };
    const std::string payment = part("PAGxFAC", first, "000007", 400, split);
    part("PAGxFAC", second, "000007", qv::Number::of("120.96"), split);
    expectDocument("ReciboCaja", payment);
    PrintRequest marked;  // formats of the shop find what was settled by its mark
    const auto rows = std::make_shared<Caught>();
    // The filter lets through marked rows only. Both rows of the payment must appear although just
    // the first one's control is passed on.
    marked.output = rows,
    marked.format = std::make_shared<print::Format>(print::Format::read(
        "report 1\nfilter \"CPD:MARCA = 1\"\nband detail 5\ntext 0 0 90 5 \"{CPD:NUMREF} {CPD:MONTOPAG} {CODCOB}\""));
    printDocument(payment, marked);
    EXPECT_EQ(rows->text(), "000041 400.00 V1\n000042 120.96 V1");
    expectDocument("NotaCredito", part("N/CxFAC", first, "000003", 25, [](CpdocuML& cpd) {
                       cpd.descrip1 = "Cubeta golpeada";
                       // The tax of 16 % on 21.55 is 3.448, rounded to 3.45, and both make the
                       // note's 25.00.
                       cpd.porimp = 16, cpd.baseimponibleiva = qv::Number::of("21.55"),
                       cpd.montoimp = qv::Number::of("3.45");
                   }));
    // A row that belongs to no other document points to itself, by its own control.
    const auto itself = [](CpdocuML& cpd) {
        cpd.descrip1 = "Cheque devuelto", cpd.numref = "000009", cpd.controldoc = cpd.control;
    };
    expectDocument("NotaDebito", part("N/D", {}, "", 35, itself));
    const std::string purchase = stored::document(
        "FAC", "005510", {all[0]}, [](CpdocuML& cpd) { cpd.tipreg = 0, cpd.nombre = "Cementos del Pacífico, S.A."; });
    expectDocument("NotaDebitoProveedor", part("N/DxFAC", purchase, "000002", 60, [](CpdocuML& cpd) {
                       cpd.tipreg = 0, cpd.nombre = "Cementos del Pacífico, S.A.",
                       cpd.descrip1 = "Sacos rotos devueltos";
                       // 16 % of 60 is 9.60. It is added to the total of 60 that part() has set,
                       // for 69.60.
                       cpd.porimp = 16, cpd.montoimp = qv::Number::of("9.60"), cpd.montotot += cpd.montoimp;
                   }));
    expectDocument("ReciboPagoProveedor", part("PAGxFAC", purchase, "000008", 100, [](CpdocuML& cpd) {
                       cpd.tipreg = 0, cpd.nombre = "Cementos del Pacífico, S.A.", cpd.montoefe = 100;
                   }));
    expectDocument("ReciboAnticipo", part("N/CxP/A", {}, "", 100, [&](CpdocuML& cpd) {
                       itself(cpd);
                       // After itself() on purpose, since that sets a description of its own. 60
                       // in cash and 40 by card make the advance of 100.
                       cpd.descrip1 = "Anticipo para la obra", cpd.montoefe = 60, cpd.montotar = 40;
                   }));
    std::string bill;
    for (const char* number : {"1/4", "2/4", "3/4", "4/4"})
        bill = part("GIRO", {}, "", 50, [&](CpdocuML& cpd) {  // as a sale stores it
            cpd.controldoc = cpd.control, cpd.controlgir = first, cpd.numref = number;
            // The first character of the number gives the month: "1/4" falls due after 30 days,
            // "4/4" after 120. Afterwards bill holds the control of the last one, from which the
            // whole set is printed.
            cpd.fecvenc = cpd.fecemis + 30 * (number[0] - '0'), cpd.diasven = 30, cpd.montosal = 50;
            cpd.descrip1 = "Financiamiento factura 41", cpd.rif.clear(), cpd.direccion.clear();
        });
    expectDocument("Giros", bill);
    // One request and one Caught serve all three statements, so each check reads the printing just
    // before it.
    PrintRequest statement;
    const auto caught = std::make_shared<Caught>();
    statement.output = caught;
    ASSERT_EQ(printStatement(1, "C0001", statement), print::Outcome::done);
    compare("EstadoCuenta", *caught->pages);
    stored::document("FACxRES", "000301", {all[0]});
    ASSERT_EQ(printStatement(1, "C0001", statement), print::Outcome::done);
    EXPECT_EQ(caught->text().find("000301"), std::string::npos) << "what waits to be invoiced is no debt";
    stored::document("PED", "000300", {all[0]}, [](CpdocuML& cpd) { cpd.tipreg = 0; });
    ASSERT_EQ(printStatement(0, "C0001", statement), print::Outcome::done);
    EXPECT_EQ(caught->text().find("000300"), std::string::npos) << "an order to a supplier is no debt";
}

TEST_P(Formats, WhatOnlySharesItsNumberIsNoPartOfAReceiptOrNote) {
    const std::string invoice = stored::document("FAC", "000041", {stored::goods()[0]});
    const auto printed = [](const std::string& control) {
        const auto caught = std::make_shared<Caught>();
        PrintRequest request;
        request.output = caught;
        // Prints the amount of each row beside the total, so a foreign row would show twice: as a
        // further line and in the sum, 32.00 instead of 25.00 with the first of them.
        request.format = std::make_shared<print::Format>(
            print::Format::read("report 1\nband detail 5\ntext 0 0 90 5 \"{CPD:MONTOPAG} {MontoTotal}\""));
        printDocument(control, request);
        return caught->text();
    };
    const std::string note = part("N/CxFAC", invoice, "000003", 25);
    part("N/CxFAC", invoice, "000003", 7, [](CpdocuML& cpd) {  // of the other counter
        cpd.afectalibro = true, cpd.hora = qv::Time(9, 30);
    });
    // The next two differ by date and by kind. Number and invoice alone do not make rows one note.
    part("N/CxFAC", invoice, "000003", 8, [](CpdocuML& cpd) { cpd.fecemis = cpd.fecemis + 90; });
    part("N/CxRET", invoice, "000003", 9);
    EXPECT_EQ(printed(note), "25.00 25.00");
    const std::string payment = part("PAGxFAC", invoice, "000007", 100);
    // A payment taken back keeps its number but must not add its 50 to the receipt.
    part("PAGxFAC", invoice, "000007", 50, [](CpdocuML& cpd) { cpd.devuelta = true; });
    EXPECT_EQ(printed(payment), "100.00 100.00");
}

TEST_P(Formats, Cheques) {
    const auto& all = stored::goods();
    expect("ChequeCliente",
           of(stored::document("FAC", "000041", {all[0], all[5]}, [](CpdocuML& cpd) { cpd.montoche = cpd.montotot; })));
    Bancos ban;
    ban.prime();
    ban.codigo = "B1", ban.nombre = "Banco del Istmo";
    qv::insert(ban);
    const auto move = [](const char* control, int day, const char* kind, bool isVoid) {
        Movbanco mov;
        mov.prime();
        mov.control = control, mov.codigo = "B1", mov.tiporef = kind, mov.referen = "000815", mov.nulo = isVoid;
        mov.fecha = qv::Date(2024, 6, day), mov.beneficiario = "Cementos del Pacífico, S.A.";
        mov.concepto = "Pago de la factura 5510", mov.creditos = qv::Number::of("1234.50");
        qv::insert(mov);
        for (const int line : {1, 2}) {
            Conbanco con;
            con.prime();
            con.control = control, con.numlin = static_cast<std::uint8_t>(line);
            con.cuentacon = line == 1 ? "2.1.01" : "1.1.02",
            con.descrip1 = line == 1 ? "Proveedores" : "Banco del Istmo";
            (line == 1 ? con.debitos : con.creditos) = mov.creditos;
            qv::insert(con);
        }
    };
    // Two valid cheques a day apart, then a void one and a deposit on the second day. The last two
    // must not be printed.
    move("M0", 4, "CH", false), move("M1", 5, "CH", false), move("M2", 5, "CH", true), move("M3", 5, "DP", false);
    glo->fecprodes = qv::Date(2024, 6, 1), glo->fecprohas = qv::Date(2024, 6, 30);
    dct->fechaproceso = qv::Date(2024, 6, 5);
    // The user accepts the dates as the window proposes them. The processing date is set
    // beforehand because the windows read it.
    ui::play([&] { expect("ChequePago", {}); }, [](ui::User& u) { u.shot("cheque-dates.png"), u.click("Aceptar"); });
    PrintRequest both;
    const auto caught = std::make_shared<Caught>();
    both.output = caught, both.file = formatFile({}, "ChequePago");
    // From the 4th on, M0 and M1 are left, which makes two pages. The tab ends the entry of the
    // date before the window is accepted.
    ui::play([&] { runReport({}, both); },
             [](ui::User& u) { u.click("Fecha desde:"), u.type("04/06/2024\t"), u.click("Aceptar"); });
    ASSERT_TRUE(caught->pages);
    EXPECT_EQ(caught->pages->size(), 2U) << "a cheque a page";
}

TEST_P(Formats, LabelsAndSchedule) {
    const auto& all = stored::goods();
    const std::string purchase = stored::document("FAC", "000900", {all[3], all[5]});
    expect("EtiquetasCompra", of(purchase));
    expect("EtiquetasCompraHoja", of(purchase));
    InventML inv;
    inv.codpro = all[5].product;
    ASSERT_TRUE(qv::get(inv));
    // The mark holds how many labels the product gets, here 4.
    inv.marca = 4;
    qv::update(inv);
    expect("Etiquetas", {});
    inv.marca = 31;  // one more than a sheet holds
    qv::update(inv);
    expect("EtiquetasHoja", {});
    std::vector<TEMPVENCIDOS> rows(2);
    for (TEMPVENCIDOS& cpv : rows) {
        // The address tells the first row from the second. The rows are handed to printSchedule
        // from memory and are not stored.
        cpv.control = cpv.numref = &cpv == &rows[0] ? "000041" : "000042", cpv.tipreg = 1, cpv.tiptran = "FAC";
        cpv.nombre = "Constructora Los Almendros, S.A.", cpv.montosal = 100, cpv.fecvenc = qv::Date(2024, 7, 5);
    }
    PrintRequest request;
    const auto caught = std::make_shared<Caught>();
    request.output = caught;
    // The period comes with the request, so no window has to be answered.
    request.values = {{"fechadesde", qv::Date(2024, 7, 1)}, {"fechahasta", qv::Date(2024, 7, 31)}};
    ASSERT_EQ(printSchedule(1, rows, request), print::Outcome::done);
    compare("Programador", *caught->pages);
}

TEST_P(Formats, PlainLists) {
    // Each entry names the format, the table its rows come from and the field of that table's
    // code. DepartML serves two formats.
    constexpr const char* lists[][3] = {
        {"Cuentas", "Cuentas", "CUENTACON"},     {"Beneficiarios", "Beneficiarios", "CODBEN"},
        {"Servidores", "Servidores", "CODSER"},  {"VendedoresCobradores", "Vendedores", "CODVEN"},
        {"Departamentos", "DepartML", "CODIGO"}, {"Categorias_Inventario", "DepartML", "CODIGO"}};
    for (const auto& [type, table, code] : lists) {
        for (const char* name : {"Ana", "Berta"}) {
            const auto row = qv::findTable(table)->make();
            row->prime();
            row->field(code).write(name[0] == 'A' ? "01" : "02");
            row->field("NOMBRE").write(name);
            // The rows of DepartML exist already when its second format is reached, so a row is
            // inserted only if its key is not found.
            if (!qv::get(*row)) qv::insert(*row);
        }
        expect(type, {});
    }
}

}  // namespace

}  // namespace shop::reports
