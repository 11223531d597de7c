/*
 * Runs firstRows on databases whose tables exist but hold nothing yet, then reads the rows back by
 * key. The cases cover a country with conventions and one without, a second run over rows that are
 * already there, and several stations starting at once. Each case runs on SQLite and on MariaDB.
 */
#include "data/company/first_rows.h"

#include "data/company/company.h"
#include "data/database/tests/all_tables.h"
#include "data/tables/departml.h"
#include "data/tables/procliml.h"
#include "data/tables/tiposmoneda.h"
#include "data/tables/tiptran.h"
#include "data/tables/zonas.h"
#include "data/tables/zqconusu.h"
#include "data/users/passwords.h"

#include <thread>

namespace shop {

namespace {

// Walks the whole key from its first row, so it also works for tables whose key values the test
// doesn't know.
template <class T>
int count(qv::KeyNo key) {
    T row;
    int rows = 0;
    for (bool more = qv::first(row, key); more; more = qv::next(row, key)) ++rows;
    return rows;
}

class FirstRows : public AllTables {
  protected:
    // glo and dct belong to the session and not to this fixture: without the reset, the country
    // set in one case would reach the next.
    FirstRows() {
        glo->prime();
        dct->prime();
    }
};

}  // namespace

TEST_P(FirstRows, AShopStartsWithTheConventionsOfItsCountry) {
    dct->paislicencia = "507";
    firstRows();
    loadCompany();
    loadFiscalPrinter();
    EXPECT_EQ(glo->idimpuesto, "ITBMS");
    EXPECT_EQ(dct->nomdetdir3, "Corregimiento:");
    EXPECT_EQ(glo->fecprodes, qv::Date(qv::Date::today().year(), qv::Date::today().month(), 1));
    EXPECT_EQ(count<TipTran>(TipTran::keytip01), 36);
    EXPECT_EQ(count<ZQCONUSU>(ZQCONUSU::keypwd01), 0);  // the accounting program is not there

    SecUsuML sec;
    sec.coduser = "KOVA";
    ASSERT_TRUE(qv::get(sec));
    EXPECT_TRUE(hasFirstPassword(sec) && sec.accres.empty());
    EXPECT_TRUE(sec.modifprecios);
    // facpre takes something away from the user where modifprecios grants it, so a user with full
    // rights has it off.
    EXPECT_FALSE(sec.facpre);
    ProCliML pro;
    pro.tipreg = 1;
    pro.codigo = "..........";
    ASSERT_TRUE(qv::get(pro));
    EXPECT_EQ(pro.nombre, "Empresa para Demostración");
}

// Two ways of filling are told apart: one zone of the shop's own keeps any others from being
// added, while a removed department 9999 comes back beside the one that stayed.
TEST_P(FirstRows, WhatIsThereStays) {
    Zonas zon;
    zon.codzon = "07";
    qv::insert(zon);
    firstRows();
    EXPECT_EQ(count<Zonas>(Zonas::keyzon01), 1);
    DepartML dep;
    dep.codigo = "9999";
    ASSERT_TRUE(qv::get(dep));
    qv::remove(dep);
    firstRows();
    EXPECT_TRUE(qv::get(dep));
    EXPECT_EQ(count<DepartML>(DepartML::keydep01), 2);
}

TEST_P(FirstRows, TheFirstCurrencyIsTheCompanys) {
    dct->paislicencia = "506";  // a country without conventions
    firstRows();
    ParameML par = company();
    par.moneda = "Colones";
    qv::update(par);
    // Only the currencies are emptied. The company's row stays, so the second run has to take
    // "Colones" from it.
    connection->execute("DELETE FROM \"CFTMONED\"");
    firstRows();
    TiposMoneda tmo;
    tmo.codigo = "Colones";
    ASSERT_TRUE(qv::get(tmo));
    EXPECT_EQ(qv::Number(tmo.factorcambio), 1);
}

TEST_P(FirstRows, StationsThatStartTogetherAddThemOnce) {
    std::vector<std::thread> stations;
    for (int i = 0; i < 3; ++i)
        stations.emplace_back([this] {
            // Each thread works like a separate station, with a connection and stores of its own.
            const std::unique_ptr<qv::Connection> own = database.open();
            qv::Stores stores;
            stores.business = own.get();
            qv::useStores(&stores);
            // An exception that left the thread would end the whole test program, so it is caught
            // and reported here.
            EXPECT_NO_THROW(firstRows());
            // The stores are local to this thread's function and must not stay in use after it.
            qv::useStores(nullptr);
        });
    for (std::thread& station : stations) station.join();
    EXPECT_EQ(count<TipTran>(TipTran::keytip01), 36);
    EXPECT_EQ(count<DepartML>(DepartML::keydep01), 2);
}

INSTANTIATE_TEST_SUITE_P(Databases, FirstRows, testing::Values(qv::Dialect::sqlite, qv::Dialect::mariadb));

}  // namespace shop
