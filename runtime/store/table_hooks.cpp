/*
 * Keeps a list of the living TableHook objects and calls those of a record's table around an
 * operation. Constructor and destructor change the list under a mutex. A text returned by a before
 * hook becomes a DbError, which also keeps the remaining hooks from being called.
 */
#include "runtime/store/table_hooks.h"

#include <algorithm>
#include <atomic>
#include <mutex>
#include <vector>

#include "runtime/store/connection.h"

namespace qv {
namespace {

std::atomic<int> count = 0;  // most programs have none
std::mutex guard;
std::vector<TableHook*>& all() {
    static std::vector<TableHook*> hooks;
    return hooks;
}

thread_local bool inside = false;

template <class Call>
void each(const Table& table, const Call& call) {
    if (!count || inside) return;
    // Calls run on a copy, after the lock is released: a hook that creates another TableHook would
    // otherwise wait for its own thread.
    std::vector<TableHook*> hooks;
    {
        const std::lock_guard lock(guard);
        hooks = all();
    }
    // The destructor clears the flag even when a refusal throws; otherwise this thread would call
    // no more hooks.
    struct Inside {
        Inside() { inside = true; }
        ~Inside() { inside = false; }
    } const now;
    for (TableHook* hook : hooks) call(*hook, table);
}

}  // namespace

TableHook::TableHook(const Table& table) : table_(table) {
    const std::lock_guard lock(guard);
    all().push_back(this);
    ++count;
}

TableHook::~TableHook() {
    const std::lock_guard lock(guard);
    std::erase(all(), this);
    --count;
}

void Hooks::before(Operation what, Record& record) {
    each(record.table(), [&](TableHook& hook, const Table& table) {
        if (&hook.table_ != &table || !hook.before) return;
        if (const std::string reason = hook.before(what, record); !reason.empty()) throw DbError(Fail::refused, reason);
    });
}

void Hooks::after(Operation what, Record& record) {
    each(record.table(), [&](TableHook& hook, const Table& table) {
        if (&hook.table_ == &table && hook.after) hook.after(what, record);
    });
}

void Hooks::beforeCreating(const Table& table) {
    if (count && table.make) before(Operation::create, *table.make());
}

void Hooks::afterCreating(const Table& table) {
    if (count && table.make) after(Operation::create, *table.make());
}

}  // namespace qv
