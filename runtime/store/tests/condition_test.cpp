/*
 * Checks the translation of conditions into SQL from two sides. The first test compares the SQL
 * text and its bound values with what is expected for SQLite and MariaDB, using variables in
 * memory and no rows. The second fills a table and requires that a view filtered by a condition
 * gives the same rows as evaluating that condition on every row.
 */
#include "runtime/store/condition.h"

#include "runtime/store/tests/fixture.h"
#include "runtime/store/view.h"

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
    // The year is 2024, so the second half of the case with year(glo:fechadesde) holds before any
    // row is read and leaves no SQL. Only the date itself is bound.
    Date from{2024, 6, 5};
    Names names;

    void SetUp() override {
        names.add("PRO:NOMBRE", name).add("PRO:CODIGO", code).add("PRO:TIPREG", side).add("PRO:TOTAL", total);
        names.add("PRO:PAGADO", paid).add("PRO:FECHA", issued).add("PRO:TASA", rate);
        names.add("glo:campoinfo", pattern).add("GLO:FECHADESDE", from);
    }

    // Writes a translation as one line: the SQL, each bound value after a bar, then how many parts
    // could not be translated. TIPREG=1 joined by "and" to a MONTH test gives "TIPREG=? | 1 + 1
    // left".
    static std::string show(const SqlCondition& sql) {
        std::string text = sql.text;
        for (SqlValue value : sql.values) text += " | " + value.variable().read().asText();
        if (!sql.rest.empty()) text += " + " + std::to_string(sql.rest.size()) + " left";
        return text;
    }

    std::string sql(const std::string& text, Dialect dialect) {
        // A variable is recognised as a column by its address. pattern and from are not listed, so
        // they become bound values. Only NOMBRE has a key column and the pieces for a word search,
        // which is why its MATCH cases look different from those of CODIGO in SQLite.
        const std::pair<const void*, SqlColumn> columns[] = {
            {&name, {"NOMBRE", "NOMBRE_K", {}, 0, 0, "ID IN (", "K"}},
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
                // The places decide how constants are rounded. TOTAL has two, so TOTAL >= 5.005
                // becomes >= 5.01, and TOTAL = 5.005 can hold for no row and becomes 1=0.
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
    // The expected strings have the form that show writes. An empty one means that nothing needs
    // testing, as for the pattern '*'. When one side of an "or" cannot be translated, the whole
    // condition is left over, since the other side alone would lose rows.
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
         "(NOMBRE_K>=SORTKEY(?) AND NOMBRE_K<=SORTKEY(?) AND MATCHES(NOMBRE,?)) | por | por\U0010FFFF | por*",
         "(NOMBRE>=? AND NOMBRE<? AND CONVERT(NOMBRE USING utf8mb4) COLLATE utf8mb4_spanish_ci LIKE ? ESCAPE '!') | "
         "por "
         "| pos | por%"},
        {"MATCH(PRO:NOMBRE, 'É 9z-ñ*', 17)",
         "(NOMBRE_K>=SORTKEY(?) AND NOMBRE_K<=SORTKEY(?) AND MATCHES(NOMBRE,?)) | e 9z-ñ | e 9z-ñ\U0010FFFF | É 9z-ñ*",
         "(NOMBRE<>'' AND CONVERT(NOMBRE USING utf8mb4) COLLATE utf8mb4_spanish_ci LIKE ? ESCAPE '!') | É 9z-ñ%"},
        {"MATCH(PRO:CODIGO, 'E 9z-ñ*', 17)", "MATCHES(CODIGO,?) | E 9z-ñ*",
         "(CODIGO>=? AND CODIGO<? AND CONVERT(CODIGO USING utf8mb4) COLLATE utf8mb4_spanish_ci LIKE ? ESCAPE '!') | E "
         "9z- | e a | E 9z-ñ%"},
        {"MATCH(PRO:NOMBRE, '*tó par?')",
         "(ID IN (INSTR(K,SORTKEY(?))>0 AND INSTR(K,SORTKEY(?))>0) AND NOMBRE LIKE ? ESCAPE '!') | t | par | %tó par_",
         "(NOMBRE<>'' AND NOMBRE LIKE ? ESCAPE '!') | %tó par_"},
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

namespace {

struct ConditionsInTheDatabase : OnEachDatabase {};

}  // namespace

TEST_P(ConditionsInTheDatabase, ChooseTheRowsThatTheyHoldFor) {
    // Chosen to differ only in case or accent, to look like numbers, or to contain characters with
    // a meaning in patterns: %, _ and *.
    const char* const words[] = {"",     "Ana",  "ÁRBOL", "árbol", "Peña", "PEÑA 50%",
                                 "pena", "Zo_a", "zona",  "7",     "007",  "a*b"};
    inTransaction([&] {
        for (int i = 0; i < 120; ++i) {
            // The divisors 12, 7, 11 and 5 share no factor, so the columns do not change in step.
            // For i = 5 precio gets 50 with 2 places and exacto 49999 with 5: close, but not
            // equal.
            Articulo a = articulo(("C" + std::to_string(i)).c_str(), words[i % 12], i % 3, i % 7 - 3);
            a.precio = Number(i % 11 * 50 - 200, 2);
            a.exacto = Number(i % 11 * 50000 - 200001, 5);
            a.factor = i % 5 * 0.5;
            // Takes the words in another order, yet picks the same one as above whenever i is a
            // multiple of 3, so comparing the two text columns finds equal pairs.
            a.nota = words[i * 5 % 12];
            // Every third row has no date. Month 2 falls to the ten rows where i % 12 is 1.
            a.desde = i % 3 ? Date(2024, 1 + i % 12, 5) : Date();
            insert(a);
        }
    });
    Articulo row;
    std::size_t rows = 0;
    Names names;
    // Cuts off the four characters of "ART:" and looks up the rest in row. The variables point
    // into row, so the expression sees whichever row the view has just read.
    names.more = [&](std::string_view name) { return row.field(name.substr(4)); };
    for (const char* condition : {
             "ART:PRECIO > 0.505",
             "ART:PRECIO >= -0.005",
             "ART:PRECIO < -1.005",
             "ART:PRECIO <= 0.5",
             "ART:PRECIO = 0.505",
             "ART:PRECIO <> 0.5 and not ART:PRECIO",
             "ART:PRECIO = ART:EXACTO",
             "ART:PRECIO - ART:EXACTO <= 0",
             "ART:PRECIO + ART:VECES > 1.5",
             "10 - ART:PRECIO < 9.75",
             "ART:EXACTO > ART:VECES",
             "ART:FACTOR >= 1.5",
             "ART:FACTOR * 2 = ART:TIPO",
             "ART:TIPO = 1 or ART:VECES = -2 and ART:TIPO > 1",
             "ART:TIPO = '2'",
             "ART:NOMBRE = 'pena'",
             "ART:NOMBRE = 'peña  '",
             "ART:NOMBRE >= 'arbol' and ART:NOMBRE < 'pena'",
             "ART:NOMBRE",
             "ART:NOMBRE = 7",
             "ART:NOMBRE = ART:NOTA",
             "ART:NOTA > 'b'",
             "UPPER(ART:NOTA) <> 'ÁRBOL'",
             "MATCH(ART:NOMBRE, 'PEÑA*', 17)",
             "MATCH(ART:NOMBRE, 'arbol', 17)",
             "MATCH(ART:NOMBRE, 'ÁR*', 17) or MATCH(ART:NOMBRE, 'z*', 17)",
             "MATCH(ART:NOTA, '*é?á*', 17)",
             "MATCH(ART:NOMBRE, 'á*')",
             "MATCH(ART:NOTA, '*o*a')",
             "MATCH(ART:NOMBRE, '*50%*')",
             "MATCH(ART:NOMBRE, 'zo_a')",
             "MATCH(ART:NOMBRE, '?e?a') or MATCH(ART:NOTA, '')",
             "not MATCH(ART:NOMBRE, 'a*') and ART:TIPO = 1",
             "INRANGE(ART:DESDE, DATE(5, 3, 2024), DATE(5, 6, 2024))",
             "NULL(ART:DESDE) = 1",
             "MONTH(ART:DESDE) = 2",
             "INLIST(ART:NOMBRE, 'ana', 'zona', '007') <> 0",
             "not (INLIST(ART:TIPO, 1, 3) <> 0)",
         }) {
        const Expression expression(condition, names);
        ASSERT_EQ(expression.error(), "") << condition;
        std::vector<std::string> expected, chosen;
        // Reads all rows without a condition and lets the expression choose. Both views use the
        // key porCodigo, so the lists can be compared in order.
        View all(row, Articulo::porCodigo);
        while (all.next())
            if (expression.holds(names)) expected.push_back(row.codigo);
        View some(row, Articulo::porCodigo);
        // MONTH is left over by the translation, so the lists agree for such a condition only if
        // the view also tests what SQL did not.
        some.where("", condition);
        while (some.next()) chosen.push_back(row.codigo);
        EXPECT_EQ(chosen, expected) << condition;
        rows += expected.size();
    }
    // Two empty lists would also be equal; this makes sure that the conditions do choose rows.
    EXPECT_GT(rows, 1000u);
}

ON_EACH_DATABASE(ConditionsInTheDatabase);
