/*
 * Finds out whether a commit without an answer was carried out. note takes the added row out of
 * the error, arrived looks for it in the database, and read can then fetch it.
 */
#include "runtime/store/lost_answer.h"

#include "runtime/store/rows.h"

namespace qv {

/** After a crash a server can give an identity away once more, so the texts must be the same too. */
bool isStored(Connection& connection, const Record& added, bool locked) {
    const auto row = added.table().make();
    if (!rows::read(connection, *row, added.rid, locked)) return false;
    for (int i = 0; i < static_cast<int>(added.table().columns.size()); ++i)
        if (added.field(i).isText() && !rows::sameValue(added.field(i).read(), row->field(i).read())) return false;
    return true;
}

void LostAnswer::note(const DbError& error) {
    const auto* const commit = dynamic_cast<const UnansweredCommit*>(&error);
    if (!commit) return;
    added_ = commit->added;
    open_ = true;
}

bool LostAnswer::arrived() {
    if (!open_) return false;
    bool found = false;
    Connection& connection = connectionOf(added_->table());
    // Reads with a lock, which needs a transaction to be held in.
    inTransaction(connection, [&] { found = isStored(connection, *added_, true); });
    // Not reached when the lookup throws, so the question stays open for the next try.
    open_ = false;
    return found;
}

bool LostAnswer::read(Record& record) const {
    return &record.table() == &added_->table() && rows::read(connectionOf(record.table()), record, added_->rid);
}

LostAnswer& lostAnswerOf(const std::string& what) {
    static std::string last;
    static LostAnswer answer;
    // Another command discards the doubt about the one before.
    if (last != what) last = what, answer = {};
    return answer;
}

}  // namespace qv
