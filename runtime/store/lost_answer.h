#pragma once
#include <memory>
#include <string>

#include "runtime/store/records.h"

namespace qv {

/**
 * What was being stored when the connection broke at the commit. Nobody knows then whether the commit arrived, and the
 * user will accept again:
 *
 *     if (lost_.arrived()) return;  // an earlier try has done it
 *     try {
 *         qv::insert(row);
 *     } catch (const qv::DbError& error) {
 *         lost_.note(error);
 *         throw;
 *     }
 *
 * The first row that the transaction added tells, by its identity and its texts. A transaction that added none one at a
 * time leaves no trace: it has to find out by a key of its own.
 */
class LostAnswer {
  public:
    void note(const DbError& error);
    /** Whether what was in doubt is stored. Throws while there is no connection; afterwards nothing is in doubt. */
    bool arrived();
    /** After arrived(): reads the row that told it. False: the record is of another table. */
    bool read(Record& record) const;

  private:
    std::shared_ptr<const Record> added_;
    bool open_ = false;
};

/**
 * For a command whose window does not stay open to keep it: the one of its last try, as long as `what` is asked for again
 * and again. Only the user's own thread may ask.
 */
LostAnswer& lostAnswerOf(const std::string& what);

/** The error of a commit that got no answer, with the first row that its transaction added. */
struct UnansweredCommit : DbError {
    UnansweredCommit(const DbError& error, std::shared_ptr<const Record> added)
        : DbError(error), added(std::move(added)) {}
    std::shared_ptr<const Record> added;
};

/** Whether a row that a transaction added is there. With `locked`, a transaction that the server still has open ends first. */
bool isStored(Connection& connection, const Record& added, bool locked = false);

}  // namespace qv
