#pragma once
#include <gtest/gtest.h>

#include "runtime/store/records.h"
#include "runtime/store/schema.h"
#include "tests/support/mariadb.h"

namespace shop {

/** Every table in one empty database, of each kind. */
class AllTables : public testing::TestWithParam<qv::Dialect> {
  protected:
    AllTables() {
        mine.business = mine.work = mine.station = connection.get();
        qv::useStores(&mine);
        for (const qv::Table* table : qv::allTables()) qv::createTable(*connection, *table);
    }
    ~AllTables() override { qv::useStores(nullptr); }

    tests::Database database{GetParam()};
    std::unique_ptr<qv::Connection> connection = database.open();
    qv::Stores mine;
};

/** The largest or the most negative value in each field; texts as long as they can be, the same for all of a width. */
void fill(qv::Record& record, bool largest);

std::string textOf(const qv::Record& record, int column);

}  // namespace shop
