#pragma once
#include <gtest/gtest.h>

#include <memory>
#include <string>

#include "data/tables/inventml.h"
#include "runtime/session.h"
#include "runtime/store/records.h"
#include "runtime/store/schema.h"
#include "tests/mariadb.h"

/** A shop's business database with all its tables, on each kind of database. */
class ShopOn : public testing::TestWithParam<qv::Dialect> {
  protected:
    ShopOn() {
        qv::Session::current().stores.business = connection.get();
        qv::inTransaction([&] {
            for (const qv::Table* table : qv::allTables())
                if (table->place == qv::Place::business) qv::createTable(*connection, *table);
        });
    }
    ~ShopOn() override { qv::Session::current().stores = {}; }

    static InventML product(const std::string& code, const std::string& name, int stock = 0) {
        InventML inv;
        inv.prime();
        inv.codpro = code;
        inv.codigo = "01";
        inv.descrip1 = name;
        inv.existencia = stock;
        return inv;
    }
    static void add(qv::Record&& row) { qv::insert(row); }
    static InventML read(const std::string& code) {
        InventML inv;
        inv.codpro = code;
        qv::getOrClear(inv);
        return inv;
    }

    tests::Database database{GetParam()};
    std::unique_ptr<qv::Connection> connection = database.open();
};

#define ON_BOTH_DATABASES(suite)                                                                  \
    INSTANTIATE_TEST_SUITE_P(, suite, testing::Values(qv::Dialect::sqlite, qv::Dialect::mariadb), \
                             [](const auto& of) { return of.param == qv::Dialect::sqlite ? "SQLite" : "MariaDB"; })
