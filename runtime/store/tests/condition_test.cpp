#include "runtime/store/condition.h"

#include <gtest/gtest.h>

using namespace qv;

namespace {

struct Conditions : testing::Test {
    // The fields of a record …
    Text<40> name = "Ana", code = "A1";
    std::uint8_t side = 0;
    Decimal<2> total, paid;
    Date issued;
    double rate = 0;
    // … and variables beside it.
    std::string pattern = "por*";
    Date from{2024, 6, 5};
    Names names;

    void SetUp() override {
        names.add("PRO:NOMBRE", name).add("PRO:CODIGO", code).add("PRO:TIPREG", side).add("PRO:TOTAL", total);
        names.add("PRO:PAGADO", paid).add("PRO:FECHA", issued).add("PRO:TASA", rate);
        names.add("glo:campoinfo", pattern).add("GLO:FECHADESDE", from);
    }

    static std::string show(const SqlCondition& sql) {
        std::string text = sql.text;
        for (SqlValue value : sql.values) text += " | " + value.variable().read().asText();
        if (!sql.rest.empty()) text += " + " + std::to_string(sql.rest.size()) + " left";
        return text;
    }

    std::string sql(const std::string& text, Dialect dialect) {
        const std::pair<const void*, SqlColumn> columns[] = {
            {&name, {"NOMBRE", "NOMBRE_K", {}, 0, 0, "ID IN (INSTR("}},
            {&code, {"CODIGO", ""}},
            {&side, {"TIPREG", ""}},
            {&total, {"TOTAL", ""}},
            {&paid, {"PAGADO", ""}},
            {&issued, {"FECHA", ""}},
            {&rate, {"TASA", ""}},
        };
        const Expression condition(text, names);
        EXPECT_EQ(condition.error(), "");
        return show(sqlOf(condition, names, dialect, [&](const Variable& variable, SqlColumn& column) {
            for (const auto& [place, known] : columns) {
                if (place != variable.data) continue;
                column = known;
                column.kind = variable.kind;
                column.width = variable.width;
                column.places = variable.places;
                return true;
            }
            return false;
        }));
    }
};

}  // namespace

TEST_F(Conditions, BecomeSqlWithEveryValueBound) {
    struct Case {
        const char *condition, *sqlite, *mariadb;
    } const cases[] = {
        {"(PRO:TIPREG = 1 and PRO:CODIGO <> '..........')", "TIPREG=? AND SORTKEY(CODIGO)<>SORTKEY(?) | 1 | ..........",
         "TIPREG=? AND CODIGO<>? | 1 | .........."},
        {"PRO:TIPREG = 1 OR PRO:TIPREG = 3", "(TIPREG=? OR TIPREG=?) | 1 | 3", "(TIPREG=? OR TIPREG=?) | 1 | 3"},
        {"PRO:FECHA >= glo:fechadesde and year(glo:fechadesde) = 2024", "FECHA>=? | 81609", "FECHA>=? | 81609"},
        {"5000 < PRO:TOTAL", "TOTAL>? | 5000", "TOTAL>CAST(? AS DECIMAL(38,2)) | 5000"},
        {"PRO:TOTAL >= 5.005 or PRO:TOTAL = 5.005", "(TOTAL>=? OR 1=0) | 5.01",
         "(TOTAL>=CAST(? AS DECIMAL(38,2)) OR 1=0) | 5.01"},
        {"PRO:TOTAL - PRO:PAGADO > 0", "(TOTAL-PAGADO)>(?)*100 | 0", "(TOTAL-PAGADO)>? | 0"},
        {"PRO:TASA > 1.5", "TASA>? | 1.5", "TASA>? | 1.5"},
        {"MATCH(PRO:NOMBRE,glo:campoinfo,17)",
         "(NOMBRE_K>=SORTKEY(?) AND NOMBRE_K<=SORTKEY(?) AND NOMBRE LIKE ? ESCAPE '!') | por | por\U0010FFFF | por%",
         "NOMBRE LIKE ? ESCAPE '!' | por%"},
        {"MATCH(PRO:NOMBRE, '*ó par?')", "(ID IN (INSTR(SORTKEY(?))>0) AND NOMBRE LIKE ? ESCAPE '!') | par | %ó par_",
         "(NOMBRE<>'' AND NOMBRE LIKE ? ESCAPE '!') | %ó par_"},
        {"not match(upper(pro:codigo), '*5%_?')", "NOT (CODIGO LIKE ? ESCAPE '!') | %5!%!__",
         "NOT ((CODIGO<>'' AND CODIGO LIKE ? ESCAPE '!')) | %5!%!__"},
        {"MATCH(PRO:NOMBRE, '*')", "", ""},
        {"INLIST(PRO:CODIGO, 'A', 'B') <> 0", "((SORTKEY(CODIGO)=SORTKEY(?) OR SORTKEY(CODIGO)=SORTKEY(?))) | A | B",
         "((CODIGO=? OR CODIGO=?)) | A | B"},
        {"PRO:NOMBRE and NULL(PRO:FECHA) = 0", "NOMBRE_K<>SORTKEY(?) AND NOT (NOT (FECHA<>?)) |  | 0",
         "NOMBRE<>? AND NOT (NOT (FECHA<>?)) |  | 0"},
        {"PRO:TIPREG = 1 and MONTH(PRO:FECHA) = 6", "TIPREG=? | 1 + 1 left", "TIPREG=? | 1 + 1 left"},
        {"PRO:TIPREG = 1 or PRO:CODIGO = 7", " + 1 left", " + 1 left"},
        {"1 = 2", "1=0", "1=0"},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(sql(c.condition, Dialect::sqlite), c.sqlite) << c.condition;
        EXPECT_EQ(sql(c.condition, Dialect::mariadb), c.mariadb) << c.condition;
    }
}
