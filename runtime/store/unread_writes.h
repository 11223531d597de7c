#pragma once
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

}  // namespace qv
