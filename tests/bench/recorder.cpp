/*
 * Stands in front of a real connection and passes the work's statements on, but rolls back where
 * the work commits. Writes made by run() or runMany() inside a transaction are noted with their
 * values, in order, and replay() runs them alone in one transaction. What goes through execute()
 * or preparedAnew() is not noted.
 */
#include "tests/bench/recorder.h"

#include <utility>

#include "runtime/store/records.h"

namespace bench {

struct Recorder::Noted final : qv::Statement {
    Noted(Recorder& recorder, const std::string& sql) : recorder(recorder), sql(sql) {}
    std::int64_t run(std::span<const qv::Variable> in) override {
        if (!sql.starts_with("SELECT")) recorder.note(sql, in.size(), in);
        return recorder.real_.prepared(sql).run(in);
    }
    bool next(std::span<const qv::Variable> out) override { return recorder.real_.prepared(sql).next(out); }
    void close() noexcept override { recorder.real_.prepared(sql).close(); }
    Recorder& recorder;
    const std::string sql;
};

void Recorder::record(const std::function<void()>& work) {
    writes_.clear();
    qv::Connection* const usual = std::exchange(qv::stores().business, this);
    work();
    qv::stores().business = usual;
    // Destroys the statements that prepared() handed out, so the work must not keep a reference to
    // one.
    statements_.clear();
}

void Recorder::replay() {
    real_.begin();
    // A run() with three values was noted as one row of three columns and goes through runMany;
    // without values columns is 0 and the statement runs by itself.
    for (const auto& [columns, rows] : writes_)
        columns ? real_.runMany(rows.text, columns, rows.values) : real_.prepared(rows.text).run();
    real_.commit();
}

void Recorder::note(const std::string& sql, std::size_t columns, std::span<const qv::Variable> rows) {
    if (!inTransaction()) return;
    Write& write = writes_.emplace_back(columns);
    write.rows += sql;
    for (const qv::Variable& value : rows) write.rows.bindCopy(value);
}

qv::Statement& Recorder::prepared(const std::string& sql) {
    return *statements_.emplace_back(std::make_unique<Noted>(*this, sql));
}

std::int64_t Recorder::runMany(const std::string& sql, std::size_t columns, std::span<const qv::Variable> rows) {
    note(sql, columns, rows);
    return real_.runMany(sql, columns, rows);
}

void Recorder::begin() {
    real_.begin();
    transaction_ = std::make_shared<qv::Transaction>();
}

void Recorder::commit() {
    // Nothing is stored, yet the work is told that its transaction was kept.
    real_.rollback();
    transaction_->end = qv::Transaction::kept;
    transaction_.reset();
}

void Recorder::rollback() noexcept {
    real_.rollback();
    if (transaction_) transaction_->end = qv::Transaction::undone;
    transaction_.reset();
}

}  // namespace bench
