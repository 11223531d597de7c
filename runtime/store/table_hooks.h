#pragma once
#include <functional>
#include <string>

#include "runtime/store/table.h"

namespace qv {

enum class Operation : std::uint8_t {
    insert,
    update,
    remove,
    read,
    create
};  // create: the table itself, with an empty record

/**
 * Work before and after each operation on one table, whoever does it. It lasts as long as the object.
 *
 *     TableHook watch(ProCliML::description());
 *     watch.before = [](Operation what, Record& row) { … };    // a text refuses the operation and says why
 *     watch.after = [](Operation what, Record& row) { … };     // inside the same transaction
 */
class TableHook {
  public:
    explicit TableHook(const Table& table);
    ~TableHook();
    TableHook(const TableHook&) = delete;

    std::function<std::string(Operation, Record&)> before;
    std::function<void(Operation, Record&)> after;

  private:
    friend struct Hooks;
    const Table& table_;
};

/** The store calls the hooks of a record's table through this. What a hook writes itself does not call it again. */
struct Hooks {
    static void before(Operation what, Record& record);  // throws Fail::refused
    static void after(Operation what, Record& record);
    static void beforeCreating(const Table& table);
    static void afterCreating(const Table& table);
};

}  // namespace qv
