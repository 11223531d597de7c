#pragma once
#include <functional>
#include <list>
#include <memory>

#include "runtime/store/bound_sql.h"
#include "runtime/store/connection.h"

namespace bench {

/**
 * A connection that notes what transactions write and undoes them, so that the bare statements can be run and timed by
 * themselves:
 *
 *     recorder.record([&] { saveSale(draft); });
 *     recorder.replay();  // and now it is stored
 */
class Recorder final : public qv::Connection {
  public:
    explicit Recorder(qv::Connection& real) : real_(real) {}
    /** Does the work with this in place of the thread's business connection. */
    void record(const std::function<void()>& work);
    void replay();

    qv::Dialect dialect() const override { return real_.dialect(); }
    qv::Statement& prepared(const std::string& sql) override;
    qv::Statement& preparedAnew(const std::string& sql) override { return real_.preparedAnew(sql); }
    std::int64_t runMany(const std::string& sql, std::size_t columns, std::span<const qv::Variable> rows) override;
    void execute(const std::string& sql) override { real_.execute(sql); }
    void begin() override;
    void commit() override;
    void rollback() noexcept override;
    void cancel() noexcept override { real_.cancel(); }
    std::int64_t lastId() override { return real_.lastId(); }

  private:
    struct Noted;
    struct Write {
        std::size_t columns;
        qv::BoundSql rows;
    };
    void note(const std::string& sql, std::size_t columns, std::span<const qv::Variable> rows);

    qv::Connection& real_;
    std::list<Write> writes_;
    std::list<std::unique_ptr<qv::Statement>> statements_;
};

}  // namespace bench
