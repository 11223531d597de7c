#include "data/tables/vendedores.h"

#include <gtest/gtest.h>

#include "data/company/session.h"
#include "data/lookups/lookups.h"
#include "runtime/session.h"
#include "runtime/store/schema.h"
#include "runtime/windows/driver.h"
#include "tests/mariadb.h"

using namespace ui;

TEST(Sellers, HaveCommissionsByPriceAndByRanges) {
    tests::Database database(qv::Dialect::sqlite);
    const auto connection = database.open();
    qv::Session::current().stores.business = connection.get();
    qv::createTable(*connection, Vendedores::description());
    glo->titprecio1 = "Mayor", glo->titprecio2 = "Detal", glo->titprecio3 = "Empleado";
    Vendedores ven;
    play([&] { EXPECT_TRUE(Vendedores_New_Upd(Request::Insert, ven)); },
         [](User& u) {
             u.type("V01\tCarmen Ortega");
             u.shot("masters/seller1.png");
             u.click("2) Cálculo simple de comisiones");
             u.type("101\t");
             EXPECT_NE(u.message(), "");
             u.answer("Aceptar");
             EXPECT_EQ(u.focus(), "% por debajo del mínimo:");
             u.type("5\t7.5\t");
             u.shot("masters/seller2.png");
             u.click("4) Comisión por tabla de ventas");
             u.click("¿Usa tabla de ventas?");
             u.click("Porcentaje");
             u.click("Rango de ventas 1 desde:");
             u.type("0\t1000\t2.5\t");
             u.shot("masters/seller4.png");
             u.click("Aceptar");
         });
    EXPECT_EQ(ven.porvenbajo, qv::Number::of("5"));
    EXPECT_EQ(ven.porvenp1, qv::Number::of("7.5"));
    EXPECT_EQ(ven.tipocalculoventa, "Porcentaje");
    EXPECT_EQ(ven.tvr1cal, qv::Number::of("2.5"));
    qv::Session::current().stores = {};
}
