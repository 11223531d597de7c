/*
 * Gives the product tests a database with the business tables they need, on SQLite and on MariaDB,
 * and makes it the store of the session. Derived fixtures add their rows in their constructors,
 * when the tables already exist. The helpers build, insert and read products.
 */
#pragma once
#include <gtest/gtest.h>

#include <memory>
#include <set>
#include <string>

#include "data/products/codes.h"
#include "data/tables/inventml.h"
#include "runtime/session.h"
#include "runtime/store/records.h"
#include "runtime/store/schema.h"
#include "tests/support/mariadb.h"

namespace shop {

/** The tables that know products, on each kind of database. */
class ShopOn : public testing::TestWithParam<qv::Dialect> {
  protected:
    // The members below are initialised before this body runs, so the connection is already open.
    ShopOn() {
        qv::Session::current().stores.business = connection.get();
        std::set<std::string> names{"Almacen",   "Ampliada",   "Atributos", "CpdocuML", "DepartML",   "Grupos",
                                    "HisProCLi", "HisResumen", "Lineas",    "ProCliML", "TabDetalle", "TabHeader"};
        // A table may have several code columns or be named above too; the set keeps it from being
        // created twice.
        for (const CodeColumn& column : productCodes()) names.insert(column.table);
        qv::inTransaction([&] {
            for (const std::string& name : names)
                if (const qv::Table& table = *qv::findTable(name); table.place == qv::Place::business)
                    qv::createTable(*connection, table);
        });
    }
    // Runs before the connection closes, so the session is not left pointing to a closed one.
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
    // An unknown code gives a cleared record, not a failure.
    static InventML read(const std::string& code) {
        InventML inv;
        inv.codpro = code;
        qv::getOrClear(inv);
        return inv;
    }

    // Must stay above the connection, which is opened from it and has to be closed first.
    tests::Database database{GetParam()};
    std::unique_ptr<qv::Connection> connection = database.open();
};

#define ON_BOTH_DATABASES(suite)                                                                  \
    INSTANTIATE_TEST_SUITE_P(, suite, testing::Values(qv::Dialect::sqlite, qv::Dialect::mariadb), \
                             [](const auto& of) { return of.param == qv::Dialect::sqlite ? "SQLite" : "MariaDB"; })

}  // namespace shop
