#pragma once
#include <deque>
#include <functional>

#include "runtime/store/view.h"
#include "tests/support/empty_shop.h"
#include "tests/system/system.h"

namespace tests {

/** A connection on which something happens before a certain statement; the commit counts as one. */
class Interrupted final : public qv::Connection {
  public:
    Interrupted(qv::Connection& real, int statement, void (*happens)())
        : real_(real), left_(statement), happens_(happens) {}
    bool happened() const { return left_ <= 0; }

    qv::Dialect dialect() const override { return real_.dialect(); }
    qv::Statement& prepared(const std::string& sql) override { return kept_.emplace_back(*this, real_.prepared(sql)); }
    qv::Statement& preparedAnew(const std::string& sql) override { return prepared(sql); }
    std::int64_t runMany(const std::string& sql, std::size_t columns, std::span<const qv::Variable> rows) override {
        step();
        return real_.runMany(sql, columns, rows);
    }
    void execute(const std::string& sql) override { step(), real_.execute(sql); }
    void begin() override { real_.begin(), transaction_ = real_.transaction(); }
    void commit() override { step(), real_.commit(), transaction_.reset(); }
    void rollback() noexcept override { real_.rollback(), transaction_.reset(); }
    void cancel() noexcept override { real_.cancel(); }
    std::int64_t lastId() override { return real_.lastId(); }

  private:
    struct Counted final : qv::Statement {
        Counted(Interrupted& on, qv::Statement& real) : on(on), real(real) {}
        std::int64_t run(std::span<const qv::Variable> in) override {
            on.step();
            return real.run(in);
        }
        bool next(std::span<const qv::Variable> out) override { return real.next(out); }
        void close() noexcept override { real.close(); }
        Interrupted& on;
        qv::Statement& real;
    };
    void step() {
        if (--left_ == 0) happens_();
    }

    qv::Connection& real_;
    int left_;
    void (*happens_)();
    std::deque<Counted> kept_;
};

/** Every field of every row that the shop has stored. */
inline std::string contentOf(EmptyShop& shop) {
    const auto stored = qv::storedTables(*shop.connection);
    std::string text;
    for (const qv::Table* table : qv::allTables()) {
        if (table->place != qv::Place::business || !stored.contains(qv::upper(table->stored))) continue;
        const auto row = table->make();
        for (qv::View rows(*row); rows.next(); text += '\n')
            for (const qv::Column& column : table->columns) text += row->field(column.name).read().asText() + '|';
    }
    return text;
}

inline void failStatement() { throw qv::DbError(qv::Fail::other, "Falló."); }
inline void cancelStatement() { throw qv::DbError(qv::Fail::cancelled, "Cancelado."); }

/** Does something in a window while the database fails at this statement. False: there are not so many. */
inline bool failsAt(int statement, const std::function<void()>& work) {
    qv::Connection*& business = qv::Session::current().stores.business;
    qv::Connection* const real = business;
    Interrupted fails(*real, statement, failStatement);
    business = &fails;
    work();
    business = real;
    return fails.happened();
}

/**
 * The work is stopped before each of its statements in turn, by a failure of the database and by killing its program,
 * and must leave everything as it was. In the end it has run whole, once.
 */
inline void expectAllOrNothing(EmptyShop& shop, const std::function<void()>& work, void (*failure)() = failStatement) {
    qv::Connection*& business = qv::Session::current().stores.business;
    const std::string before = contentOf(shop);
    const auto killed = [&](int statement) {
        shop.connection.reset();  // an open file must not be inherited
        Child station([&] {
            const auto own = shop.database.open();
            Interrupted dies(*own, statement, [] { killSelf(); });
            business = &dies;
            work();
        });
        EXPECT_FALSE(station.finishes());
        shop.connection = shop.database.open();
    };
    for (int statement = 1;; ++statement) {
        Interrupted fails(*shop.connection, statement, failure);
        business = &fails;
        bool told = false;
        try {
            work();
        } catch (const qv::DbError&) { told = true; }
        business = shop.connection.get();
        ASSERT_EQ(told, fails.happened()) << "statement " << statement;
        if (!told) break;
        ASSERT_EQ(contentOf(shop), before) << "statement " << statement << " failed";
        killed(statement);
        business = shop.connection.get();
        ASSERT_EQ(contentOf(shop), before) << "killed before statement " << statement;
    }
    EXPECT_NE(contentOf(shop), before);
}

}  // namespace tests
