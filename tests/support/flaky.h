/*
 * Stands between the code under test and a real connection, and throws qv::DbError where a test
 * asks for it. Statements pass a check of their SQL against the fields that the test sets, while
 * commits count down to a cut of the line. Once `down` is set, statements, begin() and commit()
 * fail until the test clears it; execute() and rollback() go straight to the real connection.
 */
#pragma once
#include <algorithm>
#include <string>
#include <utility>

#include "runtime/store/connection.h"

namespace tests {

/** Passes everything on, until a statement fails or the line is cut, right before or after a commit has arrived. */
struct Flaky : qv::Connection {
    explicit Flaky(qv::Connection& real) : real(real) {}
    // `failing` is compared with the beginning of the SQL. An empty `sql` therefore matches no
    // `failing` text, and only asks whether the line is down.
    void pass(const std::string& sql) {
        if (down) throw qv::DbError(qv::Fail::lost, "Sin conexión.");
        if (failing.empty() || !sql.starts_with(failing)) return;
        // Without `onlyWith`, `passes` = 2 lets two matching statements through and fails the
        // third. The count then goes below 0, so later ones pass again.
        if (!onlyWith.empty() || passes-- == 0) throw qv::DbError(qv::Fail::denied, "No.");
    }
    qv::Dialect dialect() const override { return real.dialect(); }
    qv::Statement& prepared(const std::string& sql) override {
        pass(sql);
        return real.prepared(sql);
    }
    qv::Statement& preparedAnew(const std::string& sql) override {
        pass(sql);
        return real.preparedAnew(sql);
    }
    std::int64_t runMany(const std::string& sql, std::size_t columns, std::span<const qv::Variable> rows) override {
        const auto marks = [this](const qv::Variable& value) { return value.read().asText() == onlyWith; };
        pass(onlyWith.empty() || std::ranges::any_of(rows, marks) ? sql : "");
        return real.runMany(sql, columns, rows);
    }
    void execute(const std::string& sql) override { real.execute(sql); }
    void begin() override { pass(""), real.begin(), transaction_ = real.transaction(); }
    void commit() override {
        pass("");
        // The count moves only while a cut is asked for: with `commitsBeforeCut` = 1 the first
        // commit goes through and the second is cut.
        const bool cut = (cutAfterCommit || cutBeforeCommit) && commitsBeforeCut-- <= 0;
        // Taken out before the real commit, so that no transaction stays open here even if that
        // throws; this pointer keeps it alive to be marked below.
        const std::shared_ptr<qv::Transaction> transaction = std::exchange(transaction_, nullptr);
        if (cut && cutBeforeCommit)
            real.rollback();
        else
            real.commit();
        if (!cut) return;
        transaction->end = qv::Transaction::undone;  // as far as this station knows
        // A cut happens once. With `backAtOnce` the next statement already finds the line up
        // again.
        cutAfterCommit = cutBeforeCommit = false;
        down = !backAtOnce;
        throw qv::DbError(qv::Fail::lost, "Sin conexión.");
    }
    void rollback() noexcept override { real.rollback(), transaction_.reset(); }
    void cancel() noexcept override {}
    std::int64_t lastId() override { return real.lastId(); }

    qv::Connection& real;
    std::string failing;
    std::string onlyWith;  // if given, the statement fails whenever its rows hold this value
    int passes = 0, commitsBeforeCut = 0;
    bool cutAfterCommit = false, cutBeforeCommit = false, backAtOnce = false, down = false;
};

}  // namespace tests
