/*
 * Checks what reaches the tables when records are inserted, updated, adjusted, replaced and
 * removed, singly or in batches, inside transactions and outside them. A typical test writes
 * through a record and then reads the row afresh through stored(), so that it compares the table
 * and not the record's own memory. Where a second station matters, another Station or an older
 * copy of the same row plays its part. Failures are told apart by the Fail kind that failureOf()
 * gives. The last tests disturb the transaction itself, with a lost answer and with deadlocks.
 */
#include <future>
#include <thread>

#include "runtime/store/lost_answer.h"
#include "runtime/store/tests/fixture.h"
#include "runtime/store/unread_writes.h"
#include "runtime/store/view.h"
#include "tests/support/flaky.h"

using namespace qv;

namespace {

class Writing : public OnEachDatabase {
  protected:
    // A missing row is reported with its code but does not end the test, which goes on with
    // whatever get() left in the record.
    Articulo stored(const char* code) {
        Articulo art;
        art.codigo = code;
        EXPECT_TRUE(get(art, Articulo::porCodigo)) << code;
        return art;
    }
};
ON_EACH_DATABASE(Writing);

}  // namespace

TEST_P(Writing, NumbersRowsAndTellsTheTime) {
    Articulo art = articulo("A");
    insert(art);
    EXPECT_EQ(art.precio.text(), "1.50");
    Movimiento one, two;
    one.codigo = two.codigo = "A";
    one.numero = 77;  // what was there does not matter
    insert(one);
    // A time that is already set is kept. An empty one is filled in, 19 characters long like this
    // one.
    two.registro = "2001-02-03 04:05:06";
    insert(two);
    EXPECT_EQ(two.numero, one.numero + 1);
    EXPECT_EQ(one.registro.str().size(), 19u);
    EXPECT_EQ(two.registro, "2001-02-03 04:05:06");
    EXPECT_TRUE(reread(one));
}

TEST_P(Writing, KeepsWhatAnotherStationChangedElsewhere) {
    Articulo here = articulo("A", "uno");
    insert(here);
    here = stored("A");
    {
        // This station changes the row after the outer record was read, so the outer record still
        // holds the old name and orden.
        const Station other(database);
        Articulo there = stored("A");
        there.nombre = "dos";
        there.orden = 5;
        update(there);
    }
    here.veces = 3;
    // Only veces differs from what was read, so only that is written: the name stays "dos"
    // although this record still says "uno".
    update(here);
    EXPECT_EQ(stored("A").nombre, "dos");
    EXPECT_EQ(stored("A").veces, 3);

    here.nombre = "tres";
    std::string text;
    // Now both have changed the same field. This record started from "uno" while the row says
    // "dos", so the update is refused with the field's name.
    EXPECT_EQ(failureOf([&] { update(here); }, &text), Fail::changed);
    EXPECT_NE(text.find("«Nombre»"), text.npos) << text;
    EXPECT_EQ(stored("A").nombre, "dos");

    const Station other(database);
    Articulo there = stored("A");
    remove(there);
    EXPECT_EQ(failureOf([&] { update(here); }), Fail::gone);
    EXPECT_EQ(failureOf([&] { remove(here); }), Fail::gone);
}

TEST_P(Writing, AddsToAmountsWhereTheyAreStored) {
    Articulo art = articulo("A");
    art.exacto = Number::of("12345678901234.567");
    insert(art);
    Articulo later = stored("A");
    // The copy in later was read before this and still ends in .567. Its own adjust must add to
    // the stored .566, giving .56601, and bring that sum back into the record. The sum has 19
    // digits, more than a double can carry.
    adjust(art, {{art.exacto, Number::of("-0.001")}, {art.veces, 2}});
    later.nombre = "sin guardar";
    adjust(later, {{later.exacto, Number::of("0.00001")}});
    EXPECT_EQ(later.exacto.text(), "12345678901234.56601");
    // The adjust above left the new name unwritten. Writing it now must not put back the veces
    // that later read before 2 was added.
    update(later);
    EXPECT_EQ(stored("A").nombre, "sin guardar");
    EXPECT_EQ(stored("A").veces, 2);

    art.precio = 0;
    // The record says 0 while the row holds 1.50, which would make 1000000000000000.50. The
    // refusal must leave the stored price as it was.
    EXPECT_EQ(failureOf([&] { adjust(art, {{art.precio, Number::of("999999999999999")}}); }), Fail::tooLong);
    EXPECT_EQ(stored("A").precio.text(), "1.50");
}

TEST_P(Writing, TakesManyRowsAtOnce) {
    std::vector<Articulo> many;
    std::vector<const Record*> rows;
    for (int i = 0; i < 100; ++i)
        many.push_back(articulo(std::to_string(i).c_str(), i % 3 ? "corto" : "un nombre bastante más largo", 1, i));
    // Pointers are taken only when the vector is complete, since push_back may move the elements.
    // Names of two lengths share the batch: 99 is divisible by 3 and gets the long one, 4 the
    // short one.
    for (const Articulo& art : many) rows.push_back(&art);
    insert(rows);
    EXPECT_EQ(stored("99").nombre, "un nombre bastante más largo");
    EXPECT_EQ(stored("4").nombre, "corto");

    // More than one statement takes. They are narrow, since a sanitizer slows the driver down with the square of all values.
    std::vector<Reserva> narrow(700);
    rows.clear();
    // The vector has its full size already, so the addresses stay good. The size of rows serves as
    // the counter, which gives the codes 0 to 699.
    for (Reserva& rsv : narrow) {
        rsv.codigo = std::to_string(rows.size());
        rows.push_back(&rsv);
    }
    insert(rows);
    Reserva last;
    last.codigo = "699";
    EXPECT_TRUE(first(last, Reserva::porCodigo, 1));
    EXPECT_EQ(View(last, Reserva::porCodigo).count(), 700);

    Articulo a = stored("1"), b = stored("2"), again = stored("1");
    // Two records stand for row 1 in the same batch, and both must count: 1.50 + 2 + 3 = 6.50.
    adjust({{&b, {{b.precio, 1}}}, {&a, {{a.precio, 2}, {a.veces, 5}}}, {&again, {{again.precio, 3}}}});
    EXPECT_EQ(stored("1").precio.text(), "6.50");
    EXPECT_EQ(stored("1").veces, 6);
    EXPECT_EQ(b.precio.text(), "2.50");

    // The first code is new and the second is already stored. The duplicate must take the new row
    // down with it.
    many = {articulo("nuevo"), articulo("5")};
    const Record* const twins[] = {&many[0], &many[1]};
    EXPECT_EQ(failureOf([&] { insert(twins); }), Fail::duplicate);
    Articulo none = articulo("nuevo");
    EXPECT_FALSE(get(none, Articulo::porCodigo));
}

TEST_P(Writing, TakesOneRowBetweenMany) {
    int number = 0;
    // Single rows alternate with batches of several sizes. The number runs on across them, so 28
    // different codes are stored, and the loop below counts back down through all of them.
    for (const int count : {5, 1, 7, 1, 2, 9, 3}) {
        std::vector<Articulo> some;
        std::vector<const Record*> rows;
        for (int i = 0; i < count; ++i) some.push_back(articulo(std::to_string(++number).c_str(), "renglón"));
        for (const Articulo& art : some) rows.push_back(&art);
        insert(rows);
    }
    for (; number; --number) EXPECT_EQ(stored(std::to_string(number).c_str()).nombre, "renglón");
}

TEST_P(Writing, BringsFieldsToRowsWhateverTheyHold) {
    Articulo art = articulo("A", "uno");
    insert(art);
    Articulo stale = stored("A");
    art.nombre = "dos";
    update(art);
    stale.nombre = "tres";
    // An update() would be refused here as changed, because stale read "uno". Naming the field
    // writes it regardless, together with the sum 1.50 + 1.
    adjust({{&stale, {{stale.precio, 1}}, {stale.nombre}}});  // another station's "dos" is no hindrance
    EXPECT_EQ(stored("A").nombre, "tres");
    EXPECT_EQ(stored("A").precio.text(), "2.50");

    Articulo known = articulo("A", "cuatro"), fresh = articulo("B", "cinco");
    // Only NOMBRE is named below, so this price must not reach the existing row. The row that does
    // not exist yet is added.
    known.precio = 99;
    const Record* const rows[] = {&known, &fresh};
    qv::replace(rows, {"NOMBRE"});
    EXPECT_EQ(stored("A").nombre, "cuatro");
    EXPECT_EQ(stored("A").precio.text(), "2.50");
    EXPECT_EQ(stored("B").nombre, "cinco");
}

TEST_P(Writing, RefusesWhatATableDoesNotAccept) {
    Articulo art = articulo("A");
    art.tipo = 7;
    std::string text;
    EXPECT_EQ(failureOf([&] { insert(art); }, &text), Fail::refused);
    EXPECT_EQ(text, "«Tipo»: elija uno de estos valores: 'Producto','Servicio','Conjunto'");
    art.tipo = 2;
    art.orden = 401;
    EXPECT_EQ(checkRecord(art).why(), "«Orden»: el valor debe estar en el rango -400 .. 400");
    EXPECT_TRUE(checkRecord(art).isAbout(art.orden));
    // The ends of the range belong to it.
    art.orden = -400;
    EXPECT_EQ(checkRecord(art).why(), "");
    insert(art);

    Movimiento mov;
    EXPECT_EQ(checkRecord(mov).why(), "«Código»: indique un valor");  // a form asks for a code
    insert(mov);                                                      // a routine may leave it open
    mov.codigo = "B";
    EXPECT_EQ(failureOf([&] { update(mov); }, &text), Fail::refused);
    EXPECT_EQ(text, "«Código»: el valor «B» no está en Articulo");
    // The stored code is "A": the lookup of a referenced row ignores letter case.
    mov.codigo = "a";
    update(mov);

    // This number has 19 digits before the point, one too many.
    art.exacto = Number::of("1000000000000000000");  // 18 digits before the point, and 5 after it
    EXPECT_EQ(failureOf([&] { update(art); }), Fail::tooLong);
    std::string wide(11, 'x');
    EXPECT_EQ(
        failureOf([&] {
            // Goes straight to a statement, past the records: 11 characters bound to a width of 10
            // must fail and not be cut.
            connection->prepared("UPDATE \"PRARTICULO\" SET \"CODIGO\"=?").run({Variable(Kind::text, 10, 0, &wide)});
        }),
        Fail::tooLong);
}

TEST_P(Writing, IsWholeOrNothing) {
    Articulo art = articulo("A", "antes");
    insert(art);
    // The record is captured by reference, so it still says "después" in memory after the rollback
    // has restored "antes" in the table.
    const auto failing = [&] {
        art.nombre = "después";
        update(art);
        Articulo more = articulo("B");
        insert(more);
        throw DbError(Fail::other, "la impresora no responde");
    };
    EXPECT_EQ(failureOf([&] { inTransaction(failing); }), Fail::other);
    EXPECT_EQ(stored("A").nombre, "antes");
    update(art);  // the record knows that its change did not count
    EXPECT_EQ(stored("A").nombre, "después");

    // A part that stopped half way spoils the whole, even when somebody caught its error.
    EXPECT_EQ(failureOf([&] {
                  // The outer work catches the error and ends normally, so the failure expected
                  // here has to come from the outer inTransaction() itself.
                  inTransaction([&] {
                      try {
                          inTransaction(failing);
                      } catch (const DbError&) {}
                  });
              }),
              Fail::other);
    // One that failed at once has changed nothing: try another number.
    inTransaction([&] {
        // This insert fails directly in the transaction, not in a nested one, so the same record
        // can be tried again under another code and committed.
        Articulo next = articulo("A");
        try {
            insert(next);
        } catch (const DbError&) {
            next.codigo = "A2";
            insert(next);
        }
    });
    EXPECT_EQ(stored("A2").codigo, "A2");
}

TEST_P(Writing, WaitsForTheDiskAgainAfterANoteThatDidNot) {
    const auto waits = [&]() -> int {
        if (GetParam() != Dialect::sqlite) return 2;
        Count level;
        Statement& pragma = connection->prepared("PRAGMA synchronous");
        pragma.run();
        pragma.next({level});
        pragma.close();
        return static_cast<int>(level.units);
    };
    int meanwhile = 0;
    const auto note = [&](const char* code) {
        inTransactionUnsynced(*connection, [&] {
            Articulo art = articulo(code);
            insert(art);
            meanwhile = waits();
        });
    };
    note("A");
    EXPECT_EQ(meanwhile, GetParam() == Dialect::sqlite ? 1 : 2);
    EXPECT_EQ(waits(), 2);
    // The level must also come back when the work throws.
    EXPECT_EQ(failureOf([&] { note("A"); }), Fail::duplicate);
    EXPECT_EQ(waits(), 2);
    // SQLite does not let the level change inside a transaction, and the outer work needs its full
    // wait, so the nested note runs at 2.
    inTransaction([&] { note("B"); });
    EXPECT_EQ(meanwhile, 2) << "as part of something that must stay";
    EXPECT_EQ(stored("B").codigo, "B");
}

/** What the work did to its first row after it had added that must not hide that the row is there. */
TEST_P(Writing, KnowsAgainWhatItStoredWhenOnlyTheAnswerWasLost) {
    Connection* const real = stores().business;
    tests::Flaky line(*real);
    // The records find their connection here, so the unreliable line has to stand in for the real
    // one. It is a local object, and the real one is put back before it goes.
    stores().business = &line;
    const auto arrived = [&](const std::function<void()>& work) {
        LostAnswer lost;
        line.cutAfterCommit = true;
        try {
            inTransaction(line, work);
        } catch (const DbError& error) { lost.note(error); }
        // The line has to be up again before arrived() is asked.
        line.down = false;
        return lost.arrived();
    };
    EXPECT_TRUE(arrived([] {
        Articulo art = articulo("A", "antes");
        insert(art);
        art.nombre = "después";
        update(art);
    }));
    // The first row written is gone again by the commit. Its absence must not be read as a
    // transaction that failed, since C was stored.
    EXPECT_TRUE(arrived([] {
        Articulo passing = articulo("B"), art = articulo("C");
        insert(passing);
        remove(passing);
        insert(art);
    }));
    stores().business = real;
}

TEST_P(Writing, RepeatsTheWorkAfterADeadlock) {
    for (const char* code : {"A", "B"}) {
        Articulo art = articulo(code);
        insert(art);
    }
    const auto raise = [&](const char* one, const char* two) {
        // Each thread works through a station of its own.
        const Station station(database);
        for (int i = 0; i < 25; ++i)
            inTransaction([&] {
                for (const char* code : {one, two}) {
                    Articulo art = stored(code);
                    adjust(art, {{art.veces, 1}});
                    // Holds the first row a little while the other thread takes its own first row.
                    // With opposite orders, each then waits for the other.
                    std::this_thread::sleep_for(std::chrono::milliseconds(1));
                }
            });
    };
    auto other = std::async(std::launch::async, [&] { raise("B", "A"); });
    raise("A", "B");
    // Waits for the other thread and rethrows what it threw, before the totals are read.
    other.get();
    // Two threads add 1 to each row 25 times. A lost repeat would give less than 50, and a rolled
    // back attempt that still counted would give more.
    EXPECT_EQ(stored("A").veces, 50);
    EXPECT_EQ(stored("B").veces, 50);
}
