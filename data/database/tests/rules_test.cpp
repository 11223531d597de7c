/*
 * Builds a parent row and a dependent child row for each rule of the described tables, then
 * changes the parent's key or removes the parent and compares the outcome with what the rule
 * declares. Family inserts the two rows, along with the rows their checks look up, and empties the
 * touched tables when it ends. Each expectation makes its own Family, so it starts without rows
 * left by the one before.
 */
#include <algorithm>

#include "data/database/tests/all_tables.h"

using namespace qv;

namespace shop {

namespace {

/** A new row that its checks accept: an empty reference to another table passes. */
std::unique_ptr<Record> rowOf(const Table& table) {
    auto row = table.make();
    int at = 0;
    for (const Column& column : table.columns) {
        // The index moves on before the continue, so it stays in step with the columns even when
        // one is skipped.
        const Variable field = row->field(at++);
        if (!column.check || column.check->table) continue;
        field.write(column.check->choices.empty() ? Value(column.check->low) : Value(column.check->choices[0].value));
    }
    return row;
}

/** A row with one that depends on it by a rule. */
struct Family {
    Family(const Table& table, const Rule& rule, bool applies = true) : rule(rule) {
        parent = rowOf(table);
        child = rowOf(*findTable(rule.child));
        for (const Rule::Link& link : rule.links) {
            parent->field(link.own).write(1);
            // The looked-up rows must exist before the parent is inserted, or its own check would
            // turn it away.
            allow(table.columns[static_cast<std::size_t>(link.own)]);
        }
        if (rule.when) {
            const std::string when = rule.when;
            const std::size_t equals = when.find('=');
            // A condition such as "TIPO=2" is split at the equals sign: "2" goes into TIPO when
            // the rule is to apply, 0 when it is not.
            parent->field(when.substr(0, equals)).write(applies ? Value(when.substr(equals + 1)) : Value(0));
        }
        insert(*parent);
        // The links are read after the parent's insert, so a value that the store sets there
        // reaches the child too.
        for (const Rule::Link& link : rule.links) child->field(link.field).write(parent->field(link.own).read());
        insert(*child);
    }
    ~Family() {
        used.insert(used.end(), {&parent->table(), &child->table()});
        for (const Table* table : used)
            connectionOf(*table).execute("DELETE FROM \"" + std::string(table->stored) + "\"");
    }

    /** A field that must exist in another table: the values 1 and 2 do. */
    void allow(const Column& column) {
        if (!column.check || !column.check->table) return;
        used.push_back(findTable(column.check->table));
        for (const int value : {1, 2}) {
            const auto row = rowOf(*used.back());
            row->field(column.check->field).write(value);
            insert(*row);
        }
    }

    bool together() const {
        return std::ranges::all_of(rule.links, [&](const Rule::Link& link) {
            return child->field(link.field).read().asNumber() == parent->field(link.own).read().asNumber();
        });
    }

    const Rule& rule;
    std::unique_ptr<Record> parent, child;
    std::vector<const Table*> used;
};

bool refused(const std::function<void()>& work) {
    try {
        work();
    } catch (const DbError& error) {
        // Another kind of database error fails the test but still counts as a refusal.
        EXPECT_EQ(error.kind, Fail::refused) << error.what() << error.detail;
        return true;
    }
    return false;
}

void expectChange(const Table& table, const Rule& rule) {
    Family family(table, rule);
    const Rule::Link& last = rule.links.back();
    if (table.columns[static_cast<std::size_t>(last.own)].flags & Column::counted) return;
    family.parent->field(last.own).write(2);
    EXPECT_EQ(refused([&] { update(*family.parent); }), rule.change == Rule::restrict);
    // Rereading replaces the refused 2 in memory with the stored 1. So restrict ends with 1 and 1,
    // a followed change with 2 and 2, and only Rule::none leaves parent 2 beside child 1.
    EXPECT_TRUE(reread(*family.parent) && reread(*family.child));
    EXPECT_EQ(family.together(), rule.change != Rule::none);
}

void expectRemoval(const Table& table, const Rule& rule) {
    Family family(table, rule);
    EXPECT_EQ(refused([&] { remove(*family.parent); }), rule.remove == Rule::restrict);
    EXPECT_EQ(reread(*family.child), rule.remove != Rule::cascade);
}

void expectNothing(const Table& table, const Rule& rule) {
    // The condition's field holds 0, so the removal must go through and spare the child, whatever
    // the rule says.
    Family family(table, rule, false);
    remove(*family.parent);
    EXPECT_TRUE(reread(*family.child));
}

}  // namespace

TEST_P(AllTables, FollowTheirRules) {
    int count = 0;
    for (const Table* table : allTables()) {
        for (const Rule& rule : table->rules) {
            SCOPED_TRACE(std::string(table->name) + " -> " + rule.child);
            expectChange(*table, rule);
            expectRemoval(*table, rule);
            if (rule.when) expectNothing(*table, rule);
            ++count;
        }
    }
    // Guards against a loop that passes because it found hardly any rules.
    EXPECT_GT(count, 60);
}

}  // namespace shop
