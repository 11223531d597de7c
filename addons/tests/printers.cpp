/*
 * Calls the _If functions and compares their text answers and the files they leave behind, with
 * the simulated printer (family 255) and with a spool folder (family 40). The tests work in a
 * temporary folder that the fixture makes anew and removes, and they steer the drivers through the
 * settings and data files they write there. Crashes are played by writing the files that a dead
 * program would leave.
 */
#include <gtest/gtest.h>

#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "addons/kelbadds.h"
#include "addons/request/request.h"

using namespace fiscal;
namespace fs = std::filesystem;

namespace {

class Printers : public testing::Test {
  protected:
    Printers() {
        // Process numbers come back, so a killed run may have left a folder of this name.
        fs::remove_all(folder);
        fs::create_directories(folder / "cola");
        _IfCarpeta(folder.string().c_str());
    }
    ~Printers() override { fs::remove_all(folder); }

    // Replaces the whole file, so settings("") takes a fault away again. The heading has no "="
    // and is skipped by Values.
    void settings(const std::string& text) { std::ofstream(folder / "KelbAdds.ini") << "[KelbAdds]\n" << text; }

    static std::string read(const fs::path& file) {
        std::ostringstream text;
        text << std::ifstream(file, std::ios::binary).rdbuf();
        return text.str();
    }

    /** Without the count of the tills and its lock, which are no receipts. */
    std::vector<std::string> queue() const {
        std::vector<std::string> names;
        for (const auto& file : fs::directory_iterator(folder / "cola"))
            if (file.path().stem() != "KelbAdds") names.push_back(file.path().filename().string());
        // The order of a directory is unspecified, and tests index the names, which sort as
        // DEVOLUCION, DOCNOFISC, FACTURA.
        std::sort(names.begin(), names.end());
        return names;
    }

    std::string serial = "S1";

    Printer printer(const std::string& family, const std::string& command = "", const std::string& extra = "") const {
        return {"40", "1", "9600", "0", "1", "8", serial, command, family, "58", extra};
    }

    std::string sell(const std::string& family, const std::string& sign = "1", const std::string& last = "0") const {
        FiscalInvoice invoice;
        invoice.printer = printer(family);
        invoice.sign = sign;
        invoice.lastNumber = last;
        invoice.items.resize(2);
        // Each item is 3 x 1.15 = 3.45 with a tax of 0.552, rounded to 0.55; two of them make the
        // 8.00 that the first test looks for on the paper.
        for (FiscalItem& item : invoice.items) item.quantity = "3", item.price = item.net = "1.15", item.rate = "16";
        return _IfImprimirFactura(write(invoice, Layout::A5).c_str());
    }

    // The sign travels in the printer's last field; by it the simulated printer answers with the
    // count of invoices or of returns.
    std::string status(const std::string& family, const std::string& sign = "1") const {
        return _IfStatusFiscal(write(printer(family, "S1", sign), true).c_str());
    }

    const fs::path folder = fs::temp_directory_path() / ("kelbadds-" + std::to_string(::getpid()));
};

TEST_F(Printers, SimulatedOneCountsAndPrints) {
    EXPECT_EQ(sell("255"), "1|00000001|Comprobante impreso");
    EXPECT_EQ(sell("255"), "1|00000002|Comprobante impreso");
    EXPECT_EQ(sell("255", "-1"), "1|00000001|Comprobante impreso");
    EXPECT_EQ(status("255"), "1|00000002|SIM0000001|Impresora lista");
    EXPECT_EQ(status("255", "-1"), "1|00000001|SIM0000001|Impresora lista");
    EXPECT_STREQ(_IfReportesFiscales(write(printer("255", "Z")).c_str()), "1|Reporte Z impreso");
    const std::string paper = read(folder / "ImpresoraSimulada.txt");
    EXPECT_NE(paper.find("TOTAL                               8.00\nFACTURA 1\n"), std::string::npos) << paper;
    EXPECT_NE(paper.find("REPORTE Z"), std::string::npos);
}

TEST_F(Printers, EveryFaultIsToldAndLeavesNoReceiptOpen) {
    const struct {
        const char *fault, *answer;
        // How many receipts the device has counted, whatever the answer said. The lost answer
        // comes back as 2 with a count of 1: printed, but the till could not be told.
        int issued;
    } cases[] = {
        {"apagada", "0|00000000|La impresora fiscal no responde. Revise que est\xE9 encendida y conectada.", 0},
        {"sin papel", "0|00000000|La impresora fiscal no tiene papel.", 0},
        {"se detiene", "0|00000000|La impresora fiscal se detuvo.", 0},
        {"muda", "0|00000000|La impresora fiscal no contest\xF3 a tiempo.", 0},
        {"lenta", "1|00000001|Comprobante impreso", 1},
        {"pierde respuesta", "2|00000000|La impresora fiscal no contest\xF3 a tiempo.", 1},
        {"disparates", "0|00000000|La impresora fiscal contest\xF3 algo que no se entiende.", 0},
    };
    for (const auto& [fault, answer, issued] : cases) {
        SCOPED_TRACE(fault);
        fs::remove(folder / "ImpresoraSimulada.dat");
        // The short wait bounds the silent cases. Demora stays below it, so the slow printer still
        // answers in time.
        settings("Espera=60\nDemora=5\nFalla=" + std::string(fault) + "\n");
        const auto start = std::chrono::steady_clock::now();
        EXPECT_EQ(sell("255"), answer);
        EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(2));
        // The printer that stops does so after begin, so its receipt has to be cancelled before
        // the answer comes back.
        EXPECT_EQ(read(folder / "ImpresoraSimulada.dat").find("Abierto=1"), std::string::npos);
        settings("");
        // The fault is gone by now, so the device tells its true count, and the next sale takes
        // the number after it: 2 after the lost answer.
        EXPECT_EQ(status("255").substr(0, 10), "1|0000000" + std::to_string(issued));
        EXPECT_EQ(sell("255").substr(0, 10), "1|0000000" + std::to_string(issued + 1));
    }
}

TEST_F(Printers, AnAmountThatDoesNotFitIsRefused) {
    FiscalInvoice invoice;
    invoice.printer = printer("255");
    invoice.sign = "1";
    invoice.items.resize(1);
    FiscalItem& item = invoice.items[0];
    // In millionths each factor is about 10^17 and fits 64 bits; the product, about 10^34, needs
    // 128 and comes to about 10^24 cents, far above the limit of 10^14.
    item.quantity = item.price = item.net = "99999999999";
    const std::string answer = _IfImprimirFactura(write(invoice, Layout::A5).c_str());
    EXPECT_EQ(answer, "0|00000000|El monto es demasiado grande para la impresora fiscal.");
    // The refusal comes before begin, so no receipt is open and no number is used up.
    EXPECT_EQ(sell("255"), "1|00000001|Comprobante impreso");
}

TEST_F(Printers, ReceiptLeftOpenByADeadProgramIsCancelledFirst) {
    std::ofstream(folder / "ImpresoraSimulada.dat") << "Abierto=1\nFACTURA=7\n";
    EXPECT_EQ(sell("255").substr(0, 10), "1|00000008");
    // At position 0 the cancellation stands before anything of the new receipt.
    EXPECT_EQ(read(folder / "ImpresoraSimulada.txt").find("*** ANULADO ***"), 0u);
}

TEST_F(Printers, SpoolFolderTakesWholeFiles) {
    settings("Carpeta=" + (folder / "cola").string() + "\n");
    EXPECT_EQ(sell("40", "1", "41").substr(0, 10), "1|00000042");
    // Both sales bring 41 as the last number; this one gets 43 because the folder's own count is
    // at 42 by then. Returns share the series here.
    EXPECT_EQ(sell("40", "-1", "41").substr(0, 10), "1|00000043");  // an old number is not given twice
    EXPECT_EQ(status("40").substr(0, 13), "1|00000043|S1");
    std::ofstream(folder / "texto.txt", std::ios::binary) << "uno\ndos\r\n";
    const std::string request = write(printer("40", " ", (folder / "texto.txt").string()), true);
    EXPECT_STREQ(_IfImprimirDocNoFiscal(request.c_str()), "1|Documento impreso");
    const std::vector<std::string> files = queue();
    ASSERT_EQ(files.size(), 3u);
    EXPECT_TRUE(files[0].starts_with("DEVOLUCION") && files[1].starts_with("DOCNOFISC") &&
                files[2].starts_with("FACTURA"));
    EXPECT_EQ(read(folder / "cola" / files[1]), "uno\r\ndos\r\n");
    EXPECT_NE(read(folder / "cola" / files[2]).find("\r\n41|"), std::string::npos);
}

TEST_F(Printers, SpoolKnowsAfterACrashWhetherTheReceiptWentOut) {
    const fs::path waiting = folder / "cola" / "FACTURA1.TXT.wait";
    settings("Carpeta=" + (folder / "cola").string() + "\n");
    for (const bool handedOver : {false, true}) {
        // The state after a crash: 7 is the till's last receipt, 8 the number given to the file
        // that archivo names. If that file still waits, the receipt did not go out and 7 stands;
        // if it is gone, it was handed over and 8 counts.
        std::ofstream(folder / "KelbAdds.dat")
            << "Carpeta.S1=7\nCarpeta.S1.numero=8\nCarpeta.S1.archivo=" << waiting.string() << '\n';
        if (!handedOver) std::ofstream(waiting) << "x";
        EXPECT_EQ(status("40").substr(0, 10), handedOver ? "1|00000008" : "1|00000007");
        EXPECT_TRUE(queue().empty());
    }
}

TEST_F(Printers, AFileThatACrashLeftHalfWrittenGoesAway) {
    settings("Carpeta=" + (folder / "cola").string() + "\n");
    EXPECT_EQ(sell("40", "1", "41").substr(0, 10), "1|00000042");
    const fs::path half = folder / "cola" / "FACTURA1.TXT.wait";
    for (const char* ending : {"", ".tmp"}) std::ofstream(half.string() + ending) << "x";
    // Of a repeated key the last line counts, so this overrides the empty archivo that the sale
    // saved. numero still equals the till's count, 42, which stands for a file not yet fully
    // written, so the next sale gets 43.
    std::ofstream(folder / "KelbAdds.dat", std::ios::app) << "Carpeta.S1.archivo=" << half.string() << '\n';
    EXPECT_EQ(sell("40").substr(0, 10), "1|00000043");
    EXPECT_EQ(queue().size(), 2u) << "only the two receipts";
}

TEST_F(Printers, TillsThatShareASpoolFolderNumberInOneSeriesAndKnowTheirOwnReceipts) {
    const auto at = [&](const std::string& till) {
        fs::create_directories(folder / till);
        // Each till has its own settings and data file; they share the spool folder.
        std::ofstream(folder / till / "KelbAdds.ini") << "Carpeta=" + (folder / "cola").string() + "\n";
        _IfCarpeta((folder / till).string().c_str());
    };
    // The "=" in this serial puts the escaping of keys in Values to work.
    serial = "A=1";
    at("1");
    EXPECT_EQ(sell("40", "1", "41").substr(0, 10), "1|00000042");
    at("2");
    EXPECT_EQ(status("40").substr(0, 10), "1|00000000") << "it has printed none";
    EXPECT_EQ(sell("40").substr(0, 10), "1|00000043");
    serial = "B";
    EXPECT_EQ(sell("40").substr(0, 10), "1|00000001") << "another serial, another series";
    serial = "A=1";
    at("1");
    // The series stands at 43 by now, but status tells the till's own last receipt.
    EXPECT_EQ(status("40").substr(0, 10), "1|00000042");
    EXPECT_EQ(sell("40", "-1").substr(0, 10), "1|00000044");
    EXPECT_EQ(status("40").substr(0, 10), "1|00000044");
    const std::vector<std::string> files = queue();
    ASSERT_EQ(files.size(), 4u);
    EXPECT_NE(read(folder / "cola" / files[0]).find("\r\n43|"), std::string::npos) << "the number before its own";
}

TEST_F(Printers, WhatCannotBeDoneIsAnAnswer) {
    EXPECT_EQ(sell("7"), "0|00000000|La impresora fiscal modelo 7 no tiene controlador en esta instalaci\xF3n.");
    settings("Carpeta=" + (folder / "falta").string() + "\n");
    EXPECT_TRUE(sell("40").starts_with("0|00000000|No se encuentra la carpeta"));
    // Null, empty and misshapen requests have to come back as answers that begin with 0, not as
    // exceptions.
    for (const char* request : {(const char*)nullptr, "", "|||", "a\rb\rc", "1|1|1|1|1|1|1|1|255|58\r\r\r"}) {
        EXPECT_TRUE(std::string(_IfImprimirFactura(request)).starts_with("0|00000000|"));
        EXPECT_TRUE(std::string(_IfReportesFiscales(request)).starts_with("0|"));
        EXPECT_TRUE(std::string(_IfImprimirDocNoFiscal(request)).starts_with("0|"));
    }
    EXPECT_TRUE(std::string(_IfStatusFiscal("x")).starts_with("0|00000000||"));
}

}  // namespace
