#include "data/products/codes.h"

#include "data/products/tests/fixture.h"
#include "data/tables/ampliada.h"
#include "data/tables/detmovml.h"
#include "runtime/store/view.h"

namespace {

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
            for (std::size_t i = 0; i < table.columns.size(); ++i)
                if (const qv::Check* check = table.columns[i].check;
                    check && check->low > row->field(static_cast<int>(i)).read().asNumber().real())
                    row->field(static_cast<int>(i)).write(qv::Value(check->low));
            const qv::Key* key = table.primary();
            for (const qv::KeyPart& part : key ? key->parts : std::span<const qv::KeyPart>())
                if (!(table.columns[static_cast<std::size_t>(part.column)].flags & qv::Column::counted))
                    row->field(part.column).write(qv::Value(code[0] * 100 + ++number));
            row->field(column.field).write(qv::Value(code));
            qv::insert(*row);
        }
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
        qv::Statement& counting = connection->prepared("SELECT COUNT(*) FROM \"" + std::string(table.stored) +
                                                       "\" WHERE \"" + column.field + "\"=?");
        counting.run({text});
        counting.next({count});
        counting.close();
        return static_cast<int>(count.units);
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
    changeProductCode("old", "NEW");
    for (const CodeColumn& column : productCodes()) {
        if (!column.follows) continue;
        EXPECT_EQ(rows(column, "OLD"), 0) << column.table << '.' << column.field;
        EXPECT_EQ(rows(column, "NEW"), 1) << column.table << '.' << column.field;
        EXPECT_EQ(rows(column, "KEPT"), 1) << column.table << '.' << column.field;
    }
    for (const char* refused : {"", "NEW", "KEPT", "kept", "1234567890123456"}) {
        EXPECT_NE(codeRefused("NEW", refused), "") << refused;
        EXPECT_THROW(changeProductCode("NEW", refused), qv::DbError) << refused;
    }
    EXPECT_EQ(codeRefused("NEW", "new"), "") << "only its letters change";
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
        EXPECT_EQ(rows(column, "OLD"), column.goes ? 0 : 1) << column.table << '.' << column.field;
        EXPECT_EQ(rows(column, "KEPT"), 1) << column.table << '.' << column.field;
    }
    EXPECT_EQ(words(), 1);
    EXPECT_THROW(deleteProduct("OLD"), qv::DbError) << "it is gone";
    EXPECT_THROW(deleteProduct(" "), qv::DbError);
}

TEST_P(ProductCodesOn, StayAsTheyWereWhenSomethingFails) {
    nameEverywhere("OLD");
    connection->execute("DROP TABLE \"SRCITAS\"");
    EXPECT_THROW(changeProductCode("OLD", "NEW"), qv::DbError);
    EXPECT_EQ(read("OLD").codpro, "OLD");
    EXPECT_EQ(rows(productCodes()[0], "OLD"), 1);
}
