#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <fstream>

#include "reports/reports.h"
#include "reports/tests/stored.h"
#include "runtime/host/files.h"
#include "runtime/print/screen/paint.h"
#include "runtime/session.h"
#include "runtime/store/schema.h"
#include "runtime/windows/driver.h"
#include "runtime/windows/window.h"
#include "tests/mariadb.h"

namespace {

/** Takes the pages instead of a printer. */
struct Caught final : print::Output {
    void end(const std::shared_ptr<const print::Pages>& all, const print::Request&) override { pages = all; }
    std::shared_ptr<const print::Pages> pages;
};

/** A tree on green, as a picture that needs no library. */
void drawLogo(const std::filesystem::path& file) {
    constexpr int size = 320;
    const auto disc = [](int x, int y, int cx, int cy, int r) { return std::hypot(x - cx, y - cy) < r; };
    std::string pixels = "P6 320 320 255\n";
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            const int cx = std::clamp(x, 64, size - 65), cy = std::clamp(y, 64, size - 65);
            const bool tree = disc(x, y, 160, 108, 56) || disc(x, y, 112, 152, 48) || disc(x, y, 208, 152, 48) ||
                              (std::abs(x - 160) < 14 && y > 150 && y < 262);
            pixels += tree || !disc(x, y, cx, cy, 65) ? "\xFF\xFF\xFF" : "\x17\x62\x4A";
        }
    std::ofstream(file, std::ios::binary) << pixels;
}

/**
 * The paper of each format that ships, as text. QUORVIS_PAGES=folder writes the pages there as pictures, and the texts
 * that hold from then on into the folder of this file.
 */
class Formats : public testing::TestWithParam<qv::Dialect> {
  protected:
    Formats() {
        qv::Stores& stores = qv::Session::current().stores;
        stores.business = stores.work = stores.station = connection.get();
        for (const qv::Table* table : qv::allTables())
            if (table->place != qv::Place::none) qv::createTable(*connection, *table);
        drawLogo(logo);
        stored::company(logo.string());
    }
    ~Formats() override { qv::Session::current().stores = {}; }

    void expect(const std::string& format, PrintRequest request) {
        const auto caught = std::make_shared<Caught>();
        request.output = caught;
        if (request.file.empty()) request.file = formatFile({}, format);
        ASSERT_EQ(runReport({}, request), print::Outcome::done) << format;
        const print::Pages& pages = *caught->pages;
        std::string text;
        for (std::size_t page = 0; page < pages.size(); ++page)
            text += "---- " + std::to_string(page + 1) + "\n" + pages.lines(page) + "\n";
        const auto file = std::filesystem::path(PAGES) / (format + ".txt");
        if (const char* folder = std::getenv("QUORVIS_PAGES")) {
            ui::play([] { ui::message("Páginas"); },
                     [](ui::User& u) { u.answer("Aceptar"); });  // pictures need what windows need
            std::filesystem::create_directories(file.parent_path());
            std::ofstream(file) << text;
            for (std::size_t page = 0; page < pages.size(); ++page)
                std::ofstream(std::filesystem::path(folder) / (format + std::to_string(page + 1) + ".png"))
                    << print::png(pages, page, 110);
        }
        EXPECT_EQ(text, host::readFile(file).value_or("")) << format;
    }

    const std::filesystem::path logo = std::filesystem::temp_directory_path() / "quorvis-logo.ppm";
    tests::Database database{GetParam()};
    std::unique_ptr<qv::Connection> connection = database.open();
};

PrintRequest of(const std::string& control) {
    PrintRequest request;
    request.documents = {control};
    return request;
}

TEST_P(Formats, Invoices) {
    expect("Factura", of(stored::invoice()));
    expect("Recibo80", of(stored::receipt()));
}

/** Some of the goods, one of them a kit with a part. */
std::vector<stored::Line> some() {
    const auto& all = stored::goods();
    stored::Line part = all[7];
    part.component = true;
    return {all[5], part, all[3], all[16]};
}

TEST_P(Formats, OtherDocumentsOfGoods) {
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
        const std::string control = stored::document(one.kind, "000012", some(), [&](CpdocuML& cpd) {
            cpd.tipreg = static_cast<std::uint8_t>(one.side), cpd.codalrec = "02";
            cpd.descrip1 = "Inventario de junio", cpd.numrefdev = "000041";
            cpd.diasven = 15, cpd.fecvenc = cpd.fecemis + 15;
        });
        expect(one.format, of(control));
    }
}

INSTANTIATE_TEST_SUITE_P(Databases, Formats, testing::Values(qv::Dialect::sqlite, qv::Dialect::mariadb),
                         [](const auto& one) { return one.param == qv::Dialect::sqlite ? "SQLite" : "MariaDB"; });

}  // namespace
