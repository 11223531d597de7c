/*
 * Creates the given tables in an SQLite database in memory and directs the store to it for them,
 * until the destructor restores the earlier assignments.
 */
#include "data/database/work_tables.h"

#include "runtime/store/schema.h"

namespace shop {

WorkTables::WorkTables(std::initializer_list<std::reference_wrapper<const qv::Table>> tables)
    : connection_(qv::openFile(":memory:")), before_(qv::stores().apart) {
    qv::inTransaction(*connection_, [&] {
        for (const qv::Table& table : tables) qv::createTable(*connection_, table);
    });
    for (const qv::Table& table : tables) qv::stores().apart[&table] = connection_.get();
}

// The whole saved map returns, so nested objects must end in reverse order.
WorkTables::~WorkTables() { qv::stores().apart = std::move(before_); }

}  // namespace shop
