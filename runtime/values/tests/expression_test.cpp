/*
 * Checks expressions from text to result: their values, their error messages with positions, and
 * totals that are kept outside the expression. The fixture registers fields and one function under
 * names, and the tests parse against those names and then evaluate with the same names or with a
 * row that stands in for them. The totals test sets a handler first, because SUM is resolved while
 * its expression is being parsed.
 */
#include "runtime/values/expression.h"

#include <gtest/gtest.h>

#include <stdexcept>

using namespace qv;

namespace {

struct Expressions : testing::Test {
    Text<40> name = "Distribuidora El Porvenir", kind = "FAC", code = "007";
    std::string pattern = "*porv*";
    Decimal<2> price = 1234.5, paid = 34.5;
    Decimal<3> quantity = 3;
    Date issued{2024, 6, 5};
    std::int32_t zero = 0;
    Names names;

    void SetUp() override {
        names.add("PRO:NOMBRE", name).add("CPD:TIPTRAN", kind).add("INV:CODPRO", code).add("glo:campoinfo", pattern);
        names.add("Precio", price)
            .add("Débitos", paid)
            .add("CANTIDAD", quantity)
            .add("CPD:FECEMIS", issued)
            .add("CERO", zero);
        names.function("MontoEscrito", 1, [](std::span<const Value> v) { return "son " + v[0].asText(); });
    }
    // Gives the error message in place of a value, so a case that fails to parse shows its reason
    // in the failed comparison.
    std::string value(const std::string& text) {
        const Expression expression(text, names);
        return expression.error().empty() ? expression.value(names).asText() : expression.error();
    }
};

}  // namespace

// Comparing TODAY() with the issue date relies on a clock that is later than that date.
TEST_F(Expressions, GiveValues) {
    // Several cases pin down rules that are easy to break. "+" binds closer than "&", so 'Total '
    // & 1 + 2.50 gives "Total 3.5". The text 007 equals the number 7, but a name without digits
    // does not equal 0. MATCH with 17 ignores case and accents yet keeps ñ apart from n, hence
    // "110". INSTRING counts from 1, and INLIST answers a position or 0, hence "20". LEFT with one
    // value drops leading blanks, and with two it takes that many characters.
    const std::pair<const char*, const char*> cases[] = {
        {"1 + 2 * 3", "7"},
        {"(1 + 2) * 3", "9"},
        {"10 - 4 - 3", "3"},
        {"-2 * -3 + 7 % 4", "9"},
        {"precio - DÉBITOS", "1200"},
        {"Precio * Cantidad * 1.16", "4296.06"},
        {"Precio / cero", "0"},
        {"0.1 + 0.2 = 0.3", "1"},
        {"'Sr. ' & pro:nombre", "Sr. Distribuidora El Porvenir"},
        {"'Total ' & 1 + 2.50", "Total 3.5"},
        {"'O''Hara'", "O'Hara"},
        {"CPD:TIPTRAN = 'fac  '", "1"},
        {"'ñu' > 'nz' and 'árbol' <> 'arbol'", "1"},
        {"INV:CODPRO = 7", "1"},
        {"PRO:NOMBRE = 0", "0"},
        {"not cpd:tiptran = 'N/E' AND cero = 0 or 1/0", "1"},
        {"CERO = 1 or CERO = 2 and 1 = 1", "0"},
        {"MATCH(PRO:NOMBRE,glo:campoinfo,17)", "1"},
        {"MATCH('PEÑA', 'pe?a')", "1"},
        {"MATCH('abcabd', '*ab?')", "1"},
        {"MATCH('Café Íñigo', '*e iñi*', 17) & MATCH('pena', 'PÉN?', 17) & MATCH('Peña', 'pena', 17)", "110"},
        {"MATCH('Café', '*cafe', 1)", "0"},
        {"MATCH('abc', 'ab')", "0"},
        {"MATCH('', '*')", "1"},
        {"IF(Precio > 1000, 'mucho', 'poco')", "mucho"},
        {"IF(CERO, 'x')", "0"},
        {"CHOOSE(2, 'a', 'b', 'c')", "b"},
        {"CHOOSE(9, 'a', 'b', 'c')", "c"},
        {"ROUND(2.345, 0.01)", "2.35"},
        {"ROUND(-2.5)", "-3"},
        {"ROUND(1.13, 0.05)", "1.15"},
        {"ROUND(1249, 100)", "1200"},
        {"INT(-2.9) & ABS(-2)", "-22"},
        {"UPPER('peña') & LOWER('ÁÉÍ') & LEN('niño  ')", "PEÑAáéí6"},
        {"CLIP('a  ') & '|' & LEFT('  b') & LEFT('ñandú', 2) & SUB('ñandú', 2, 3) & SUB('abc', 3)", "a|bñaandc"},
        {"INSTRING('porv', PRO:NOMBRE)", "18"},
        {"FORMAT(Precio, 'n12.2') & FORMAT(CPD:FECEMIS, '@d06b')", "1,234.5005/06/2024"},
        {"DEFORMAT('1,234.50') + 1", "1235.5"},
        {"CPD:FECEMIS = deformat('5/6/24', '@d06')", "1"},
        {"DAY(CPD:FECEMIS) & ' de ' & MONTHNAME(CPD:FECEMIS) & ' de ' & YEAR(CPD:FECEMIS)", "5 de junio de 2024"},
        {"DATE(5, 6, 2024) = CPD:FECEMIS and MONTH(CPD:FECEMIS) = 6 and TODAY() > CPD:FECEMIS", "1"},
        {"INRANGE(Precio, 1000, 2000) and not inrange(pro:nombre, 'a', 'c')", "1"},
        {"INLIST(cpd:tiptran, 'N/E', 'fac') & INLIST(5, 1, 2)", "20"},
        {"NULL(cero) = 1", "1"},
        {"montoescrito(Precio)", "son 1234.5"},
        {"", ""},
    };
    // An empty expression has the value "0", unlike the empty text in its table row, and still
    // holds as a condition.
    for (const auto& [text, expected] : cases) EXPECT_EQ(value(text), text[0] ? expected : "0") << text;
    EXPECT_TRUE(Expression("", names).holds(names));
}

TEST_F(Expressions, SayWhatIsWrongAndWhere) {
    struct Case {
        const char *text, *error;
        // Counted from 0. When something is lacking at the end, the position is just behind the
        // last character, as 6 for "(1 + 2".
        std::size_t at;
    } const cases[] = {
        {"1 + Devitos", "No existe el nombre Devitos. ¿Quiso decir Débitos?", 4},
        {"NOMBRE = 'x'", "No existe el nombre NOMBRE. ¿Quiso decir PRO:NOMBRE?", 0},
        {"xyzxyzxyz", "No existe el nombre xyzxyzxyz.", 0},
        {"ROUDN(1)", "No existe la función ROUDN. ¿Quiso decir ROUND?", 0},
        {"MontoEscrito()", "La función MontoEscrito lleva 1 valor entre paréntesis.", 0},
        {"SUB('a')", "La función SUB lleva al menos 2 valores entre paréntesis.", 0},
        {"(1 + 2", "Falta cerrar un paréntesis.", 6},
        {"1 + 2)", "Sobra «)».", 5},
        {"1 +", "Falta un valor después de «+».", 3},
        {"= 5", "Falta un valor antes de «= 5».", 0},
        {"CPD:TIPTRAN = \"FAC\"", "Los textos van entre apóstrofos, como 'FAC'.", 14},
        {"'abc", "Falta el apóstrofo que cierra el texto «'abc».", 0},
        {"1.2.3", "«1.2.3» no es un número.", 0},
        {"SUM(Precio)", "La función SUM solo existe en formatos de impresión.", 0},
    };
    for (const Case& c : cases) {
        const Expression faulty(c.text, names);
        EXPECT_EQ(faulty.error(), c.error);
        EXPECT_EQ(faulty.errorAt(), c.at) << c.text;
        // A faulty expression does not hold, whereas an empty one does.
        EXPECT_FALSE(faulty.holds(names));
    }
    // Very deep nesting and very long chains must end in an error message and not in an exhausted
    // stack.
    EXPECT_FALSE(Expression(std::string(100'000, '('), names).error().empty());
    std::string endless = "1";
    for (int i = 0; i < 100'000; ++i) endless += "+1";
    EXPECT_FALSE(Expression(endless, names).error().empty());
}

TEST_F(Expressions, HandTotalsToWhoeverKeepsThem) {
    struct Totals final : Source {
        const Names& names;
        Number sum;
        explicit Totals(const Names& names) : names(names) {}
        // Places from Names::totals upwards mean a sum kept by this row; lower ones are passed on
        // to the ordinary names.
        Cell at(int place) const override { return place >= Names::totals ? Cell(sum) : names.at(place); }
    } row(names);
    Expression each;
    // Called during parsing for a SUM. It keeps the inner expression and answers the place where
    // the sum will be found; the text of an exception becomes the error of the whole expression.
    names.total = [&](std::string_view function, const Expression& expression, std::string_view scope) {
        if (scope == "mes") throw std::invalid_argument("No existe el grupo mes.");
        EXPECT_EQ(function, "SUM");
        EXPECT_EQ(scope, "page");
        each = expression;
        return Names::totals;
    };
    const Expression share("ROUND(Precio * 100 / sum(Precio * Cantidad, page), 0.01)", names);
    ASSERT_EQ(share.error(), "");
    // One row is worth 1234.5 * 3 = 3703.5 and the page 7407, so the share is 123450 / 7407,
    // rounded to 16.67.
    row.sum = each.number(row) * 2;
    EXPECT_EQ(share.value(row).asText(), "16.67");
    // For Precio * Cantidad, like() leads to the first field, and its name comes back in capitals.
    EXPECT_EQ(names.name(each.like()), "PRECIO");
    EXPECT_EQ(Expression("SUM(1, mes)", names).error(), "No existe el grupo mes.");
    EXPECT_EQ(Expression("SUM(SUM(1, page), page)", names).error(), "Un total no puede contener otro total.");
}
