#pragma once
#include <initializer_list>

#include "runtime/store/connection.h"
#include "runtime/store/table.h"

/**
 * Rows one at a time. All of these work on the connection of the present thread for the record's table, and throw
 * DbError when something goes wrong. "Not found" is an answer, no error.
 */
namespace qv {

/** Where the rows of this thread's session live. */
struct Stores {
    Connection* business = nullptr;
    Connection* invoices = nullptr;  // null: in the business database
    Connection* work = nullptr;
    Connection* station = nullptr;
};
Stores& stores();                           // of the present session
Connection& connectionOf(const Table& table);

/** Reads the row with the key values that the record holds. Not found: the record stays as it was. */
bool get(Record& record, KeyNo key = {});
/** The same, but not found clears the record: nothing of the row before is left in it. */
bool getOrClear(Record& record, KeyNo key = {});
/** Reads the row again by its identity. */
bool reread(Record& record);

/** The first row at or after the record's key values, then the following ones: while the first `fixed` fields hold. */
bool first(Record& record, KeyNo key, int fixed = 0);
bool next(Record& record, KeyNo key, int fixed = 0);
bool last(Record& record, KeyNo key, int fixed = 0);
bool previous(Record& record, KeyNo key, int fixed = 0);

/** Checks widths, field checks and relations, then writes. */
void insert(Record& record);
/** Writes the columns that differ from the row as it was read; Fail::changed when another station changed one of them. */
void update(Record& record);
/** Deletes the row with what its rules take along, or throws Fail::refused. */
void remove(Record& record);

struct Delta {
    const void* field;  // of the record
    Number by;
};
/** Adds to amounts in the database itself, so that two stations never lose a change. The record shows the sums. */
void adjust(Record& record, std::initializer_list<Delta> deltas);

/** The message of a failed check, or empty. `column` is the first field that fails. */
std::string failedCheck(const Record& record, int& column);

}  // namespace qv
