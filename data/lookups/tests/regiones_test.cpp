#include <gtest/gtest.h>

#include "data/lookups/lookups.h"
#include "data/tables/entidadgeo1.h"
#include "data/tables/entidadgeo2.h"
#include "data/tables/entidadgeo3.h"
#include "runtime/session.h"
#include "runtime/store/schema.h"
#include "runtime/windows/driver.h"
#include "tests/mariadb.h"

using namespace ui;
using Lines = std::vector<std::string>;

class Regions : public testing::TestWithParam<qv::Dialect> {
  protected:
    Regions() {
        qv::Session::current().stores.business = connection.get();
        for (const qv::Table* table :
             {&EntidadGeo1::description(), &EntidadGeo2::description(), &EntidadGeo3::description()})
            qv::createTable(*connection, *table);
    }
    ~Regions() override { qv::Session::current().stores = {}; }

    tests::Database database{GetParam()};
    std::unique_ptr<qv::Connection> connection = database.open();
};

INSTANTIATE_TEST_SUITE_P(, Regions, testing::Values(qv::Dialect::sqlite, qv::Dialect::mariadb),
                         [](const auto& of) { return of.param == qv::Dialect::sqlite ? "SQLite" : "MariaDB"; });

TEST_P(Regions, StandBesideEachOther) {
    const auto add = [](User& u, std::vector<const char*> names) {
        u.press(key::Insert);
        for (const char* name : names) {
            u.type(name);
            u.click("Aceptar");
        }
        u.click("Cancelar");
    };
    play([] { Regiones_Geograficas_Brw(); },
         [&](User& u) {
             add(u, {"Panamá", "Perú"});
             EXPECT_EQ(u.lines(1), (Lines{"Panamá", "Perú"}));
             EXPECT_EQ(u.lines(2), Lines{});
             u.row("Panamá", 1);
             u.press(key::Tab);
             u.shot("masters/Regiones.png");
             u.press(key::Esc);
         });
}
