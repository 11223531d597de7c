#pragma once
#include <gtest/gtest.h>

#include <memory>
#include <set>
#include <string>

#include "data/company/session.h"
#include "runtime/session.h"
#include "runtime/store/records.h"
#include "runtime/store/schema.h"
#include "tests/support/mariadb.h"

namespace tests {

using shop::dct;
using shop::glo;

/** A database without tables in which the session works, and shared variables that no test before has touched. */
class EmptyShop {
  public:
    explicit EmptyShop(qv::Dialect dialect = qv::Dialect::sqlite) : database(dialect) {
        qv::Session::current().stores.business = connection.get();
        glo->prime(), dct->prime();
    }
    ~EmptyShop() {
        qv::Session::current().stores = {};
        glo->prime(), dct->prime();
    }

    /** Only those that a test needs: a whole shop's take a while. */
    void create(const std::set<std::string>& tables) const {
        qv::inTransaction(*connection, [&] {
            for (const std::string& name : tables) qv::createTable(*connection, *qv::findTable(name));
        });
    }
    void createAll() const {
        std::set<std::string> tables;
        for (const qv::Table* table : qv::allTables())
            if (table->place == qv::Place::business) tables.insert(table->name);
        create(tables);
    }

    /** A company record with the least that its checks accept; not stored yet. */
    static ParameML newCompany() {
        ParameML par;
        par.prime();
        par.control = 1;
        for (const std::string line : {"01", "02", "03", "04", "05", "06", "07", "08", "09", "10"})
            par.field("DESAMP" + line).write(80), par.field("LNGOBS" + line).write(60);
        return par;
    }
    static void add(qv::Record&& row) { qv::insert(row); }

    Database database;
    std::unique_ptr<qv::Connection> connection = database.open();
};

/** For tests that run on each kind of database; ON_BOTH_DATABASES names their fixture. */
class OnBoth : public testing::TestWithParam<qv::Dialect>, public EmptyShop {
  protected:
    OnBoth() : EmptyShop(GetParam()) {}
};

}  // namespace tests

#define ON_BOTH_DATABASES(suite)                                                                  \
    INSTANTIATE_TEST_SUITE_P(, suite, testing::Values(qv::Dialect::sqlite, qv::Dialect::mariadb), \
                             [](const auto& of) { return of.param == qv::Dialect::sqlite ? "SQLite" : "MariaDB"; })
