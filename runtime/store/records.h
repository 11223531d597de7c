#pragma once
#include <initializer_list>
#include <map>
#include <span>
#include <string_view>
#include <vector>

#include "runtime/complaint.h"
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
    std::map<const Table*, Connection*> apart;  // work tables that a window has to itself
};
Stores& stores();                 // of the present session; one for the whole process until a session has its own
Stores* useStores(Stores* mine);  // for this thread; answers those before. Null: the ones of the process
Connection& connectionOf(const Table& table);

/** Reads the row with the key values that the record holds. Not found: the record stays as it was. */
bool get(Record& record, KeyNo key = {});
/** Like get, but clears the record when the row is not found. */
bool getOrClear(Record& record, KeyNo key = {});
/** Reads the row again by its identity. */
bool reread(Record& record);

/**
 * The first row at or after the record's key values, then the following ones: while the first `fixed` fields hold. They
 * go on from the row as it was read, so its fields may change on the way. Lists of any length: see View.
 */
bool first(Record& record, KeyNo key, int fixed = 0);
bool next(Record& record, KeyNo key, int fixed = 0);
/** These read the last row that shares the first `fixed` key fields, and then the rows before it. */
bool last(Record& record, KeyNo key, int fixed = 0);
bool previous(Record& record, KeyNo key, int fixed = 0);

/** Checks widths, field checks and relations, then adds the row. A number that the database gives is in the record. */
void insert(Record& record);
/** Inserts many rows of one table in bulk. They have to be read again before they can be changed. */
void insert(std::span<const Record* const> records);
/**
 * Writes the columns that differ from the row as it was read; Fail::changed when another station changed one of them.
 * Rows of other tables follow a changed key, or forbid it, as the rules of the table say.
 */
void update(Record& record);
/** Deletes the row with what its rules take along, or throws Fail::refused. */
void remove(Record& record);

struct Delta {
    Variable field;  // of the record
    Number by;
};
/** Adds to amounts in the database itself, so that two stations never lose a change. The record shows the sums. */
void adjust(Record& record, std::initializer_list<Delta> deltas);
/**
 * The same for many rows of one table at once, in an order that keeps two stations from blocking each other. `set`:
 * fields that are also written as they stand, such as the date of the last sale; the same ones in every row.
 */
struct Adjustment {
    Record* record;
    std::vector<Delta> deltas;
    std::vector<Variable> set = {};
};
void adjust(std::vector<Adjustment> rows);

/**
 * Figures that many stations build up, as the sums of a month: a row is added, or its amounts (all decimals) go to the
 * row that has its key already. Those in `once` keep what the first one brought.
 */
void accumulate(std::span<const Record* const> rows, std::initializer_list<std::string_view> once = {});

/** Inserts rows, or overwrites these fields where the key exists already. The last writer wins. */
void replace(std::span<const Record* const> rows, std::initializer_list<std::string_view> fields);

/**
 * Refuses the first field that its table does not accept. A stored row is asked only for what changed.
 * Forms ask before they save. Writing checks again, but lets an empty reference to another table pass.
 */
Complaint checkRecord(const Record& record);

}  // namespace qv
