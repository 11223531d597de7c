#include <gtest/gtest.h>

#include "data/company/session.h"
#include "data/tables/qfmenrpt.h"
#include "reports/administrator.h"
#include "reports/tests/stored.h"
#include "runtime/host/folders.h"
#include "runtime/host/ini.h"
#include "runtime/print/screen/output.h"
#include "runtime/session.h"
#include "runtime/store/schema.h"
#include "runtime/windows/driver.h"
#include "tests/mariadb.h"

using namespace ui;

namespace {

struct Administration : testing::Test {
    const std::filesystem::path folder = std::filesystem::temp_directory_path() / "quorvis_reportes";

    Administration() {
        std::filesystem::remove_all(folder);
        std::filesystem::create_directories(folder);
        qv::Stores& stores = qv::Session::current().stores;
        stores.business = stores.work = stores.station = connection.get();
        for (const qv::Table* table : qv::allTables())
            if (table->place != qv::Place::none) qv::createTable(*connection, *table);
        stored::company();
        stored::invoice();
        glo->rutareportes = folder.string();
        print::useWindows();
    }
    ~Administration() override {
        glo->rutareportes.clear();
        print::Output::usual = nullptr;
        qv::Session::current().stores = {};
        std::filesystem::remove_all(folder);
    }

    tests::Database database{qv::Dialect::sqlite};
    std::unique_ptr<qv::Connection> connection = database.open();
};

std::size_t menuRows() {
    QfMenRpt row;
    std::size_t count = 0;
    for (bool more = qv::first(row, QfMenRpt::keyrpt01); more; more = qv::next(row, QfMenRpt::keyrpt01)) ++count;
    return count;
}

}  // namespace

TEST_F(Administration, AnInvoiceIsChangedAndItsOriginalComesBack) {
    play([] { Administrador_Formatos(); },
         [&](User& u) {
             EXPECT_EQ(u.rows(), 42);
             u.doubleClick("Formatos de Factura");
             u.shot("administrator.png");
             u.row("Factura.rpt");
             u.click("Modificar");
             EXPECT_EQ(u.title(), "Factura");
             u.shot("designer-invoice.png");
             u.press(key::Ctrl + 'S');
             u.press(key::Esc);
             EXPECT_TRUE(std::filesystem::exists(folder / "Factura.rpt"));
             u.row("Factura.rpt");
             u.click("Borrar");
             EXPECT_EQ(u.message(), "¿Borrar los cambios de «Factura»? Vuelve el formato original.");
             u.answer("Sí");
             EXPECT_FALSE(std::filesystem::exists(folder / "Factura.rpt"));
             u.row("Factura.rpt");
             u.press(key::Esc);
         });
    EXPECT_EQ(menuRows(), 42 + formatFiles().size());
    EXPECT_EQ(host::Ini(host::programFolder() / "Quorvis.ini").number("Sistemas", "CanTMenu"), 42);
}
