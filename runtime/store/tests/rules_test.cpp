/*
 * Checks what changing or removing an article does to the rows that hang on it, over two levels:
 * movements, then their details. The fixture's article A is of kind 1 and has two movements with
 * one detail each; a third movement has no article. Tests count the stored rows afterwards, as
 * records in memory do not show what happened to the others.
 */
#include "runtime/store/tests/fixture.h"

using namespace qv;

namespace {

class Rules : public OnEachDatabase {
  protected:
    Rules() {
        insert(art);
        for (int i = 0; i < 2; ++i) {
            Movimiento mov;
            mov.codigo = "A";
            insert(mov);
            Detalle det;
            // The insert has put the database's number into the movement, which must therefore
            // come first.
            det.numero = mov.numero;
            det.codigo = "A";
            insert(det);
        }
        Movimiento free;
        insert(free);
    }

    // The text goes straight behind FROM, so it may carry a condition.
    std::int64_t count(const std::string& rows) {
        Statement& statement = connection->prepared("SELECT COUNT(*) FROM " + rows);
        Count count;
        statement.run();
        statement.next({count});
        statement.close();
        return static_cast<std::int64_t>(count.units);
    }

    Articulo art = articulo("A", "", 1);
};
ON_EACH_DATABASE(Rules);

}  // namespace

TEST_P(Rules, TakeAlongWhatBelongsToARow) {
    art.codigo = "Z";
    update(art);
    EXPECT_EQ(count("\"PRMOVIMIENTO\" WHERE \"CODIGO\"='Z'"), 2);
    // The details follow through their movements, as the article has no rule for them.
    EXPECT_EQ(count("\"PRDETALLE\" WHERE \"CODIGO\"='Z'"), 2);
    Movimiento mov;
    mov.codigo = "z";
    EXPECT_TRUE(first(mov, Movimiento::porCodigo, 1));  // found by the new code

    remove(art);
    EXPECT_EQ(art.rid, 0);
    EXPECT_EQ(count("\"PRMOVIMIENTO\""), 1);  // the one without an article
    EXPECT_EQ(count("\"PRDETALLE\""), 0);
}

TEST_P(Rules, ProtectARowThatIsNeeded) {
    Reserva rsv;
    // A small "a" still counts as depending on article A.
    rsv.codigo = "a";
    insert(rsv);
    std::string text;
    EXPECT_EQ(failureOf([&] { remove(art); }, &text), Fail::refused);
    EXPECT_EQ(text, "No se puede eliminar: hay registros en Reserva que dependen de este.");
    // The refusal comes without loss: all three movements are still there.
    EXPECT_EQ(count("\"PRMOVIMIENTO\""), 3);
    EXPECT_TRUE(reread(art));

    art.tipo = 0;  // the rule is for kind 1
    update(art);
    remove(art);
    // The reservation stays behind without its article.
    EXPECT_EQ(count("\"PRRESERVA\""), 1);
}

TEST_P(Rules, ChangeNothingWhenOneStepFails) {
    // The trigger breaks the deepest step of the removal, so whatever was done before it has to be
    // undone.
    connection->execute(
        GetParam() == Dialect::sqlite
            ? "CREATE TRIGGER fails BEFORE DELETE ON \"PRDETALLE\" BEGIN SELECT RAISE(ABORT,'no'); END"
            : "CREATE TRIGGER fails BEFORE DELETE ON \"PRDETALLE\" FOR EACH ROW SIGNAL SQLSTATE '45000'");
    EXPECT_EQ(failureOf([&] { remove(art); }), Fail::other);
    EXPECT_EQ(count("\"PRARTICULO\""), 1);
    EXPECT_EQ(count("\"PRMOVIMIENTO\""), 3);
    EXPECT_TRUE(reread(art));
}
