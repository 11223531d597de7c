// Under Wine, whose PostScript driver prints into a file here.
#include <gtest/gtest.h>
#include <windows.h>

#include <winspool.h>

#include <algorithm>
#include <regex>

#include "runtime/host/files.h"
#include "runtime/print/printer.h"
#include "runtime/print/tests/rows.h"
#include "tests/system/system.h"

namespace {

/** "$paper" stands for the usual paper, and "$dots" for how many fit into an inch. */
constexpr const char* description = R"ppd(*PPD-Adobe: "4.3"
*NickName: "Prueba"
*LanguageLevel: "2"
*ColorDevice: True
*TTRasterizer: Type42
*DefaultResolution: $dots
*DefaultPageSize: $paper
*PageSize Letter/Letter: "<</PageSize[612 792]>>setpagedevice"
*PageSize A5/A5: "<</PageSize[420 595]>>setpagedevice"
*PageSize Rollo/Rollo: "<</PageSize[204 842]>>setpagedevice"
*ImageableArea Letter/Letter: "12 12 600 780"
*ImageableArea A5/A5: "12 12 408 583"
*ImageableArea Rollo/Rollo: "0 0 204 842"
*PaperDimension Letter/Letter: "612 792"
*PaperDimension A5/A5: "420 595"
*PaperDimension Rollo/Rollo: "204 842"
*DefaultFont: Courier
*Font Courier: Standard "(002.004S)" Standard ROM
)ppd";

// Each test gets its own printer: SetUp writes the description into a temporary folder, installs
// it as a driver and adds a printer whose port is a file there. Tests print through print() and
// then search the PostScript that came out.
struct Printer : testing::Test {
    void SetUp() override {
        // The dollar is escaped because a bare one means the end of the text in a regular
        // expression.
        const std::string model = std::regex_replace(description, std::regex("\\$paper"), paper);
        ASSERT_TRUE(
            host::replaceFile(folder.path / "prueba.ppd", std::regex_replace(model, std::regex("\\$dots"), dots)));
        // The structures below take pointers to writable text, so these strings are variables that
        // live until both calls are over.
        std::wstring driver = L"wineps.drv", data = folder.path / "prueba.ppd", port = folder.path / "paper.ps";
        std::wstring wideName = host::toPath(name), processor = L"WinPrint", raw = L"RAW";
        DRIVER_INFO_2W kind{3, wideName.data(), nullptr, driver.data(), data.data(), driver.data()};
        ASSERT_TRUE(AddPrinterDriverExW(nullptr, 2, reinterpret_cast<BYTE*>(&kind),
                                        APD_COPY_ALL_FILES | APD_COPY_FROM_DIRECTORY))
            << GetLastError();
        PRINTER_INFO_2W about{};
        about.pPrinterName = about.pDriverName = wideName.data();
        about.pPortName = port.data(), about.pPrintProcessor = processor.data(), about.pDatatype = raw.data();
        handle = AddPrinterW(nullptr, 2, reinterpret_cast<BYTE*>(&about));
        ASSERT_TRUE(handle) << GetLastError();
    }
    // The printer is deleted first, since that needs the handle still open.
    void TearDown() override { DeletePrinter(handle), ClosePrinter(handle); }

    std::string printed() const { return host::readFile(folder.path / "paper.ps").value_or(""); }
    // Takes a regular expression, hence the escaped brackets in one test. Text and pattern are
    // variables because the iterators only refer to them; temporaries would be gone before the
    // counting.
    std::ptrdiff_t count(const char* what) const {
        const std::string all = printed();
        const std::regex pattern(what);
        return std::distance(std::sregex_iterator(all.begin(), all.end(), pattern), {});
    }
    // The bold text joins the last band of the page, so a detail band prints it once for each of
    // the three rows. The numbers in only count pages from zero.
    std::string print(const std::string& page, const std::vector<std::size_t>& only, const host::PrintJob& job) {
        Lines lines;
        lines.rows = {{"Año", 1, 1}, {"Año", 2, 2}, {"Año", 3, 3}};
        return print::onPrinter(*lines.pages(page + "\ntext 10 10 40 8 \"{ZONA}\" bold"), only, job);
    }

    std::string paper = "Letter", dots = "600dpi";
    const tests::Folder folder;
    // Needs the folder declared above it, as members are initialized in the order of their
    // declaration.
    const std::string name = "Caja ñ " + folder.path.filename().string();
    HANDLE handle = nullptr;
};

TEST_F(Printer, GetsTheChosenPagesAsLetters) {
    EXPECT_EQ(std::ranges::count(host::printers(), name), 1);
    EXPECT_EQ(print("page letter margin=0\nband detail 200", {0, 2}, {"Factura", name, 2}), "");
    // Bands of 200 mm leave room for one row on a Letter page, so there are three pages. Two are
    // chosen and printed twice, which makes four, each with the three letters of «Año».
    EXPECT_EQ(count("%%Page: "), 4);
    EXPECT_EQ(count(" glyphshow"), 4 * 3);
    EXPECT_GT(count("Quorvis-Bold"), 0);
    EXPECT_EQ(count("%%Orientation: Landscape"), 0);
}

TEST_F(Printer, GetsOurOwnLettersInEachFace) {
    std::string page = "page letter\nband detail 200\ntext 0 0 40 8 \"a\"";
    for (const char* face : {"medium", "semibold", "italic"}) page += "\ntext 0 0 40 8 \"a\" " + std::string(face);
    EXPECT_EQ(print(page, {0}, {"Letras", name}), "");
    // Regular, medium, semibold and italic come from the page, and bold from the text that print()
    // appends.
    EXPECT_EQ(count("/FontName /Quorvis-"), 5);
}

TEST_F(Printer, TakesThePaperThatThePagesNeed) {
    EXPECT_EQ(print("page size=279x216 margin=0\nband detail 200", {0}, {"Ancho", name}), "");
    EXPECT_EQ(count("%%Orientation: Landscape"), 1);
    EXPECT_EQ(print("page size=80x700 margin=0\nband detail 200", {0}, {"Recibo largo", name}), "");
    // The rows put their texts at 10, 210 and 410 mm. Sheets 279 mm high take two on the first and
    // one on the second; the rest of the 700 mm is blank.
    EXPECT_EQ(count("%%Page: "), 2) << "nothing is cut off, and no sheet is empty";
    EXPECT_EQ(print("page letter margin=0\nband detail 200", {0}, {"Media", name, 1, DMPAPER_A5}), "");
    EXPECT_EQ(count("PageSize\\[420 595\\]"), 1);
}

/** Its driver knows only the 72 mm that it prints on. */
struct RollPrinter : Printer {
    // Set in the constructor, which runs before SetUp fills them into the description.
    RollPrinter() { paper = "Rollo", dots = "180dpi"; }
};

TEST_F(RollPrinter, TurnsNoReceiptAndShowsNoGrey) {
    EXPECT_EQ(
        print("page size=80x60 margin=4\nband detail 52\ntext 0 0 40 8 \"a\" color=#66748A", {0}, {"Recibo", name}),
        "");
    EXPECT_EQ(count("%%Orientation: Landscape"), 0);
    EXPECT_GT(count("0\\.00 setgray|0\\.00 0\\.00 0\\.00 setrgbcolor"), 0);
    // The grey that was asked for, in parts of one: 0x66 is 102 of 255 or 0.40, 0x74 is 0.45 and
    // 0x8A is 0.54.
    EXPECT_EQ(count("0\\.40 0\\.45 0\\.54"), 0);
}

TEST_F(Printer, GetsATextInLettersOfOneWidth) {
    Lines lines;
    for (int i = 0; i < 100; ++i) lines.rows.push_back({"Año", i, i});
    const auto pages = lines.pages("page letter\nband detail 5\ntext 0 0 40 5 \"{ZONA}\"", 80);
    EXPECT_EQ(print::onPrinter(*pages, {}, {"Texto", name}), "");
    EXPECT_EQ(count("%%Page: "), 2);
    // Of 600 dots to the inch. Where the first letter stands depends on the fonts of this computer.
    int letters = 0, below = 0, x = 0, y = 10'000;  // the foot of a page
    const std::string all = printed();
    const std::regex place("\n(\\d+) (\\d+) moveto");
    for (std::sregex_iterator next(all.begin(), all.end(), place), end; next != end; ++next) {
        const int newX = std::stoi((*next)[1]), newY = std::stoi((*next)[2]);
        letters += newX - x == 60 && newY == y;
        below += newX == 0 && newY - y == 100;
        x = newX, y = newY;
    }
    EXPECT_EQ(letters, 100 * 2) << "each is three letters long";
    EXPECT_EQ(below, 100 - 2) << "each but the first of its page";
}

TEST_F(Printer, IsMissedWhenAway) {
    const std::string refusal = "La impresora «Otra» no aceptó el documento (";
    EXPECT_TRUE(print("page letter\nband detail 20", {}, {"Factura", "Otra"}).starts_with(refusal));
}

}  // namespace
