#pragma once
#include <functional>
#include <vector>

#include "runtime/store/records.h"

/**
 * Writes that ask a server for nothing but the write itself. They are for those who hold rows that other stations wait
 * for, or whose user is waiting. The records do not learn what is stored: read them again to change them later.
 */
namespace qv {

/** Adds the row in one round trip. Outside a transaction it opens none, so a connection that has died is an error. */
void insertUnread(const Record& record);
/** Like adjust(), but the records need not show the sums afterwards. A sum that outgrows its column is still refused. */
void adjustUnread(std::vector<Adjustment> rows);
/**
 * Like inTransaction(), but SQLite does not wait for the disk: a power cut soon afterwards may undo the work. The death of
 * the program cannot. It is for notes that are found out again after a power cut.
 */
void inTransactionUnsynced(Connection& connection, const std::function<void()>& work);

}  // namespace qv
