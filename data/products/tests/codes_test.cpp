/*
 * Checks that changing or deleting a product code reaches the columns that name products, and does
 * so entirely or not at all. The tests put one row in each such table for a code, run the change,
 * and count rows per column before and after. The list of columns comes from productCodes, so a
 * column added there is tested without touching this code. For the last test a child process
 * repeats the work over a connection that kills it one step later each time, while the parent
 * checks the data.
 */
#include "data/products/codes.h"

#include "data/products/tests/fixture.h"
#include "data/tables/ampliada.h"
#include "data/tables/detmovml.h"
#include "runtime/store/view.h"
#include "tests/system/system.h"

namespace shop {

namespace {

/** A connection of a program that is killed before one of its statements, or before the end of its transaction. */
class Doomed : public qv::Connection {
  public:
    // Lets this many counted calls through and kills the process at the next: with 2, the third
    // one never reaches the database.
    Doomed(std::unique_ptr<qv::Connection> real, int steps) : real_(std::move(real)), steps_(steps) {}
    qv::Dialect dialect() const override { return real_->dialect(); }
    // A statement counts when it is asked for, not each time it runs, since the caller gets the
    // real one and runs it directly.
    qv::Statement& prepared(const std::string& sql) override { return step().prepared(sql); }
    qv::Statement& preparedAnew(const std::string& sql) override { return step().preparedAnew(sql); }
    std::int64_t runMany(const std::string& sql, std::size_t columns, std::span<const qv::Variable> rows) override {
        return step().runMany(sql, columns, rows);
    }
    void execute(const std::string& sql) override { step().execute(sql); }
    // Not counted as a step. The pointer is copied from the real connection so that code asking
    // this one for its open transaction finds it.
    void begin() override { real_->begin(), transaction_ = real_->transaction(); }
    // The step comes first, so the process can die with all its work done but not committed.
    void commit() override { step().commit(), transaction_ = nullptr; }
    void rollback() noexcept override { real_->rollback(), transaction_ = nullptr; }
    void cancel() noexcept override { real_->cancel(); }
    std::int64_t lastId() override { return real_->lastId(); }

  private:
    qv::Connection& step() {
        if (!steps_--) tests::killSelf();
        return *real_;
    }
    const std::unique_ptr<qv::Connection> real_;
    int steps_;
};

class ProductCodesOn : public ShopOn {
  protected:
    /** One row in each table that names a product; those with a code of their own get a number. */
    static void nameEverywhere(const std::string& code) {
        int number = 0;
        for (const CodeColumn& column : productCodes()) {
            const qv::Table& table = *qv::findTable(column.table);
            if (table.place != qv::Place::business) continue;
            const auto row = table.make();
            row->prime();
            // A primed row may hold a value below what the column's check allows. Such fields are
            // raised to the lowest allowed value, or the insert would be refused.
            for (std::size_t i = 0; i < table.columns.size(); ++i)
                if (const qv::Check* check = table.columns[i].check;
                    check && check->low > row->field(static_cast<int>(i)).read().asNumber().real())
                    row->field(static_cast<int>(i)).write(qv::Value(check->low));
            const qv::Key* key = table.primary();
            // Key fields get numbers that differ by code and by row: 'O' is 79, so OLD starts at
            // 7901, while KEPT starts at 7501. Two products can then share a table without
            // clashing.
            for (const qv::KeyPart& part : key ? key->parts : std::span<const qv::KeyPart>())
                if (!(table.columns[static_cast<std::size_t>(part.column)].flags & qv::Column::counted))
                    row->field(part.column).write(qv::Value(code[0] * 100 + ++number));
            // Written after the key, because the column may be part of it and would otherwise be
            // overwritten by a number.
            row->field(column.field).write(qv::Value(code));
            qv::insert(*row);
        }
        // A row of Ampliada belongs to a movement line through control and fechora and does not
        // name the product. It is therefore missing from productCodes and is added and counted
        // apart.
        DetMovML det;
        det.codpro = code;
        ASSERT_TRUE(qv::first(det, DetMovML::keydet02, 1));
        Ampliada amp;
        amp.control = det.control;
        amp.fechora = det.fechora;
        qv::insert(amp);
    }

    int rows(const CodeColumn& column, const std::string& code) const {
        const qv::Table& table = *qv::findTable(column.table);
        if (table.place != qv::Place::business) return 0;
        qv::Text<20> text(code);
        qv::Count count;
        // Names of tables and columns cannot be bound as parameters, so they are joined into the
        // text; only the code is bound.
        qv::Statement& counting = connection->prepared("SELECT COUNT(*) FROM \"" + std::string(table.stored) +
                                                       "\" WHERE \"" + column.field + "\"=?");
        counting.run({text});
        counting.next({count});
        counting.close();
        return static_cast<int>(count.units);
    }
    /** For each column that can hold it, how often it holds this code. */
    std::string spread(const std::string& code) const {
        // Begins with the rows of Ampliada, of whatever product. Comparing two of these texts
        // compares all the counts at once.
        std::string counts = std::to_string(words());
        for (const CodeColumn& column : productCodes()) counts += std::to_string(rows(column, code));
        return counts;
    }

    /** Another station does the work and is killed, each time one step later, until it gets through. */
    void killedAtEachStep(const std::string& code, const std::function<void()>& work) {
        const std::string before = spread(code);
        for (int steps = 0; steps < 100; ++steps) {
            tests::Child station([&] {
                // The child opens a connection of its own; the parent keeps using the one of the
                // fixture to look at the result.
                Doomed own(database.open(), steps);
                qv::Session::current().stores.business = &own;
                work();
            });
            if (station.finishes()) {
                // The first run to finish had exactly as many counted calls as steps. A small
                // number would mean that the work bypassed the counting connection and the kills
                // proved little.
                EXPECT_GT(steps, 10);
                return;
            }
            // Whatever the killed process had done inside its open transaction must have been
            // undone.
            ASSERT_EQ(spread(code), before) << "killed after " << steps << " steps";
        }
        FAIL() << "it never gets through";
    }

    std::int64_t words() const {
        Ampliada amp;
        return qv::View(amp).count();
    }
};
ON_BOTH_DATABASES(ProductCodesOn);

}  // namespace

TEST_P(ProductCodesOn, AreChangedEverywhere) {
    nameEverywhere("OLD");
    nameEverywhere("KEPT");
    // The old code is given in small letters on purpose: it must find OLD all the same.
    changeProductCode("old", "NEW");
    for (const CodeColumn& column : productCodes()) {
        if (!column.follows) continue;
        EXPECT_EQ(rows(column, "OLD"), 0) << column.table << '.' << column.field;
        EXPECT_EQ(rows(column, "NEW"), 1) << column.table << '.' << column.field;
        EXPECT_EQ(rows(column, "KEPT"), 1) << column.table << '.' << column.field;
    }
    // In turn: nothing, its own code unchanged, the code of another product in either case, and 16
    // characters, which is too long.
    for (const char* refused : {"", "NEW", "KEPT", "kept", "1234567890123456"}) {
        EXPECT_NE(checkProductCode("NEW", refused).why(), "") << refused;
        EXPECT_THROW(changeProductCode("NEW", refused), qv::DbError) << refused;
    }
    EXPECT_EQ(checkProductCode("NEW", "new").why(), "") << "only its letters change";
    EXPECT_THROW(changeProductCode("GONE", "OTHER"), qv::DbError);
    EXPECT_EQ(read("NEW").codpro, "NEW");
}

TEST_P(ProductCodesOn, AreDeletedWithWhatIsOnlyTheirs) {
    nameEverywhere("OLD");
    nameEverywhere("KEPT");
    EXPECT_EQ(words(), 2);
    deleteProduct("OLD");
    for (const CodeColumn& column : productCodes()) {
        if (!column.follows) continue;
        // Columns that follow a change of code do not all lose their rows on deletion: where goes
        // is false the row stays and keeps naming the old product.
        EXPECT_EQ(rows(column, "OLD"), column.goes ? 0 : 1) << column.table << '.' << column.field;
        EXPECT_EQ(rows(column, "KEPT"), 1) << column.table << '.' << column.field;
    }
    // The text attached to the movement line of KEPT must survive.
    EXPECT_EQ(words(), 1);
    EXPECT_THROW(deleteProduct("OLD"), qv::DbError) << "it is gone";
    EXPECT_THROW(deleteProduct(" "), qv::DbError);
}

TEST_P(ProductCodesOn, StayAsTheyWereWhenSomethingFails) {
    nameEverywhere("OLD");
    // With one of the tables gone, a statement of the change fails, and what was already changed
    // in other tables has to be taken back.
    connection->execute("DROP TABLE \"SRCITAS\"");
    EXPECT_THROW(changeProductCode("OLD", "NEW"), qv::DbError);
    EXPECT_EQ(read("OLD").codpro, "OLD");
    EXPECT_EQ(rows(productCodes()[0], "OLD"), 1);
}

TEST_P(ProductCodesOn, AreAllOldOrAllNewWhenTheProgramIsKilled) {
    nameEverywhere("OLD");
    const std::string whole = spread("OLD");
    killedAtEachStep("OLD", [] { changeProductCode("OLD", "NEW"); });
    // The same counts under the new code: no row was lost or doubled.
    EXPECT_EQ(spread("NEW"), whole);
    killedAtEachStep("NEW", [] { deleteProduct("NEW"); });
    for (const CodeColumn& column : productCodes()) EXPECT_TRUE(!column.goes || !rows(column, "NEW")) << column.table;
}

}  // namespace shop
