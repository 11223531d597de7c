#pragma once
#include <gtest/gtest.h>

#include <memory>
#include <set>
#include <string>

#include "data/customers/codes.h"
#include "data/tables/procliml.h"
#include "runtime/session.h"
#include "runtime/store/records.h"
#include "runtime/store/schema.h"
#include "tests/mariadb.h"

/** The tables that know customers, and those that their form looks into, on each kind of database. */
class CustomerTables : public testing::TestWithParam<qv::Dialect> {
  protected:
    CustomerTables() {
        qv::Session::current().stores.business = connection.get();
        std::set<std::string> names{"ProCliML",    "ParameML",    "Vendedores",  "Zonas",
                                    "EntidadGeo1", "EntidadGeo2", "EntidadGeo3", "TiposComercio"};
        for (const CustomerColumn& column : customerCodes()) names.insert(column.table);
        qv::inTransaction([&] {
            for (const std::string& name : names) qv::createTable(*connection, *qv::findTable(name));
        });
    }
    ~CustomerTables() override { qv::Session::current().stores = {}; }

    tests::Database database{GetParam()};
    std::unique_ptr<qv::Connection> connection = database.open();
};

#define ON_BOTH_DATABASES(suite)                                                                  \
    INSTANTIATE_TEST_SUITE_P(, suite, testing::Values(qv::Dialect::sqlite, qv::Dialect::mariadb), \
                             [](const auto& of) { return of.param == qv::Dialect::sqlite ? "SQLite" : "MariaDB"; })
