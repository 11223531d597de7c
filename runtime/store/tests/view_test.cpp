/*
 * Checks that a View gives the same rows in the same order however it is read: by pages in both
 * directions, one by one, from a row number or from a typed value. The fixture stores articles and
 * keeps copies, from which expected makes the right list with a sort of its own; check compares
 * the ways of reading with it. Joined tables, vectors and records of a second store are put to
 * similar tests. A view loads rows into the records it was made with, and results are read from
 * there.
 */
#include "runtime/store/view.h"

#include <algorithm>
#include <cstddef>
#include <functional>

#include "runtime/store/tests/fixture.h"
#include "runtime/values/expression.h"
#include "runtime/values/sortkey.h"
#include "tests/support/flaky.h"

#pragma GCC diagnostic ignored "-Winvalid-offsetof"

using namespace qv;

namespace {

// Twelve names for 300 articles, 25 of each. They differ in case, accents and Ñ, and one is empty,
// so order and search meet equal and nearly equal texts.
const char* const names[] = {"Ñame",   "nuez",   "Nata", "Árbol", "arbol", "Azúcar",
                             "azucar", "Zapato", "Oso",  "",      "pan",   "Pan"};

bool enyeAmongN = false;  // on the present database

class ViewTest : public OnEachDatabase {
  protected:
    /** 300 articles with many equal names and types. */
    ViewTest() {
        enyeAmongN = mixesEnye();
        inTransaction([&] {
            // 7919 and 1000 have no common factor, so the codes differ and come out of order: C0,
            // C919, C838. Prices differ too: 0.0, 3.7, 7.4. veces % 3 is the type.
            for (int i = 0; i < 300; ++i) {
                Articulo a = articulo(("C" + std::to_string(i * 7919 % 1000)).c_str(), names[i % 12], i % 3, i % 9);
                a.precio = Number(i * 37 % 500, 1);
                a.nota = i % 3 ? "b" : "Á";
                insert(a);
                articles.push_back(a);
            }
        });
    }

    /** 200 movements, some of them of no article. */
    void move() {
        inTransaction([&] {
            for (int i = 0; i < 200; ++i) {
                Movimiento m;
                // Every tenth movement has no article, 20 in all. The other 180 fall on 45 of the
                // first 50 articles, four on each.
                m.codigo = i % 10 ? articles[static_cast<std::size_t>(i * 17 % 50)].codigo : Text<10>();
                m.cantidad = Number(i * 13 % 100, 1);
                insert(m);
                movements.push_back(m);
            }
        });
    }

    /** What a server says of the rows that it has read for this connection; 0 on SQLite, which does not tell. */
    int rowsRead(const std::string& how) {
        // The counters run on through the session, so callers take the difference of two readings.
        // Where this gives 0, their checks of an upper limit pass without proving anything.
        if (connection->dialect() != Dialect::mariadb) return 0;
        std::string name, value;
        Statement& status = connection->prepared("SHOW SESSION STATUS LIKE '" + how + "'");
        status.run();
        status.next({Variable{Kind::memo, 0, 0, &name}, Variable{Kind::memo, 0, 0, &value}});
        status.close();
        return std::stoi(value);
    }

    // The test's own join: a movement without an article gets an empty one with rid 0, as the view
    // is expected to show it.
    Articulo of(const Movimiento& m) const {
        for (const Articulo& a : articles)
            if (a.codigo == m.codigo) return a;
        return {};
    }

    std::vector<Articulo> articles;
    std::vector<Movimiento> movements;
};

using Rows = std::vector<std::int64_t>;

void add(View& view, const View::Page& page, std::size_t row, const Record& record, Rows& rows) {
    view.load(page, row);
    rows.push_back(record.rid);
}

/** Pages one after another, as somebody who holds a key down sees them. */
Rows walk(View& view, const Record& record, View::Way way, int size) {
    Rows rows;
    View::Page page = view.page({}, way, size);
    while (!page.empty()) {
        if (way == View::after)
            for (std::size_t i = 0; i < page.size(); ++i) add(view, page, i, record, rows);
        else
            for (std::size_t i = page.size(); i-- > 0;) add(view, page, i, record, rows);
        // Goes on from the outermost row, the last one going forward, the first one going
        // backward. Rows stand in list order within a page either way, so the backward walk is
        // turned round at the end.
        page = view.page(page.place(way == View::after ? page.size() - 1 : 0), way, size);
    }
    if (way == View::before) std::reverse(rows.begin(), rows.end());
    return rows;
}

// One setting told twice: set tells the view, while chosen, by and descending say the same in C++
// for expected. They must be changed together. Columns missing from descending ascend.
template <class Row>
struct Case {
    const char* what;
    std::function<void(View&)> set;
    std::function<bool(const Row&)> chosen;
    std::function<std::vector<Value>(const Row&)> by;
    std::vector<bool> descending;
};

// Where the database counts Ñ among N, texts are first compared with Ñ as N, so Ñame comes before
// Nata, and only a tie looks at the real letters. Elsewhere Ñ is a letter after N, and Ñame
// follows nuez. withN changes just the first capital Ñ, enough for these names.
int order(const Value& a, const Value& b) {
    const auto withN = [](std::string text) {
        const auto at = text.find("Ñ");
        return at == text.npos ? text : text.replace(at, std::string_view("Ñ").size(), "N");
    };
    if (a.isText && enyeAmongN)
        if (const int by = compareTexts(withN(a.text), withN(b.text))) return by;
    if (a.isText) return compareTexts(a.text, b.text);
    return a.number < b.number ? -1 : b.number < a.number;
}

/** The same rows by a sort of the test's own. */
template <class Row>
Rows expected(std::vector<Row> rows, const Case<Row>& c) {
    std::erase_if(rows, [&](const Row& row) { return !c.chosen(row); });
    // The columns decide in turn, turned round where they descend. Rows equal in all of them go by
    // rid upward, even where the columns descend, so only one order is right.
    std::stable_sort(rows.begin(), rows.end(), [&](const Row& a, const Row& b) {
        const auto left = c.by(a), right = c.by(b);
        for (std::size_t i = 0; i < left.size(); ++i)
            if (const int by = order(left[i], right[i]))
                return (by < 0) != (i < c.descending.size() && c.descending[i]);
        return a.rid < b.rid;
    });
    Rows all;
    for (const Row& row : rows) all.push_back(row.rid);
    return all;
}

void check(View& view, const Record& record, const Rows& all) {
    ASSERT_FALSE(all.empty());
    EXPECT_EQ(view.count(), static_cast<std::int64_t>(all.size()));
    for (const int size : {7, 64, 1000}) {
        EXPECT_EQ(walk(view, record, View::after, size), all) << size;
        EXPECT_EQ(walk(view, record, View::before, size), all) << size;
    }
    Rows read;
    while (view.next()) read.push_back(record.rid);
    EXPECT_EQ(read, all);
    // The first row, one a third of the way in and the last: 0, 100 and 299 of 300. pageAt and
    // countBefore must agree on them.
    for (const std::size_t row : {std::size_t(0), all.size() / 3, all.size() - 1}) {
        const View::Page page = view.pageAt(static_cast<std::int64_t>(row), 2);
        ASSERT_FALSE(page.empty());
        EXPECT_EQ(page.place(0).rid, all[row]);
        EXPECT_EQ(view.countBefore(page.place(0)), static_cast<std::int64_t>(row));
    }
}

TEST_P(ViewTest, PagesInBothDirectionsGiveTheWholeList) {
    const auto every = [](const Articulo&) { return true; };
    const auto name = [](const Articulo& a) { return std::vector<Value>{a.nombre}; };
    const auto code = [](const Articulo& a) { return std::vector<Value>{a.codigo}; };
    // The key porNombre leaves out the 25 articles without a name, while an order by the same
    // column keeps them. The reverse of the mixed key names two columns, yet the name is expected
    // to descend as well. Conditions with different names must both hold, and without an order
    // rows come by code.
    const std::vector<Case<Articulo>> cases = {
        {"key", [](View& v) { v.order(Articulo::porCodigo); }, every, code, {}},
        {"key of equal names, without the empty ones",
         [](View& v) { v.order(Articulo::porNombre); },
         [](const Articulo& a) { return !a.nombre.empty(); },
         name,
         {}},
        {"mixed key",
         [](View& v) { v.order(Articulo::porTipo); },
         every,
         [](const Articulo& a) { return std::vector<Value>{a.tipo, a.veces, a.nombre}; },
         {false, true, false}},
        {"its reverse",
         [](View& v) { v.order("-ART:TIPO,+ART:VECES"); },
         every,
         [](const Articulo& a) { return std::vector<Value>{a.tipo, a.veces, a.nombre}; },
         {true, false, true}},
        {"name, with the empty ones", [](View& v) { v.order("+art:nombre"); }, every, name, {}},
        {"columns without a key",
         [](View& v) { v.order("-ART:NOTA,+ART:PRECIO"); },
         every,
         [](const Articulo& a) { return std::vector<Value>{a.nota, Number(a.precio)}; },
         {true, false}},
        {"conditions",
         [](View& v) { v.where("price", "ART:PRECIO > 12.5").where("half", "ART:VECES % 2 = 1"); },
         [](const Articulo& a) { return Number(a.precio) > Number(125, 1) && a.veces % 2; },
         code,
         {}},
        {"a text inside of another",
         [](View& v) { v.where("search", "MATCH(ART:NOMBRE, '*ZÚC*', 17)").order("-ART:NOMBRE"); },
         [](const Articulo& a) { return a.nombre == "Azúcar" || a.nombre == "azucar"; },
         name,
         {true}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Articulo a;
        View view(a);
        c.set(view);
        check(view, a, expected(articles, c));
    }
}

TEST_P(ViewTest, JoinedRowsCountAsEmptyWhereTheyAreMissing) {
    move();
    const auto every = [](const Movimiento&) { return true; };
    // In SQL a missing name is NULL, and NULL <> 'ARBOL' is not true, so movements without an
    // article would drop out; here they count as having an empty name and stay. The key by code
    // does leave out the 20 with an empty code.
    const std::vector<Case<Movimiento>> cases = {
        {"key",
         [](View& v) { v.order(Movimiento::porCodigo); },
         [](const Movimiento& m) { return !m.codigo.empty(); },
         [](const Movimiento& m) { return std::vector<Value>{m.codigo}; },
         {}},
        {"joined column",
         [](View& v) { v.order("-ART:NOMBRE,+MVT:CANTIDAD"); },
         every,
         [this](const Movimiento& m) { return std::vector<Value>{of(m).nombre, Number(m.cantidad)}; },
         {true, false}},
        {"condition on it",
         [](View& v) { v.where("", "ART:NOMBRE <> 'ARBOL'"); },
         [this](const Movimiento& m) { return of(m).nombre != "arbol"; },
         [](const Movimiento& m) { return std::vector<Value>{m.numero}; },
         {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Movimiento m;
        Articulo a;
        View view(m);
        view.join(a, {{a.codigo, m.codigo}});
        c.set(view);
        check(view, m, expected(movements, c));
        while (view.next()) ASSERT_EQ(a.nombre, of(m).nombre);
    }
}

TEST_P(ViewTest, EachOfSeveralMatchesMakesARow) {
    move();
    Articulo a;
    Movimiento m;
    View view(a);
    view.join(m, {{m.codigo, a.codigo}}).where("", "ART:VECES < 5");
    const auto read = [&] { return std::pair(a.rid, m.rid); };
    std::vector<std::pair<std::int64_t, std::int64_t>> all, pages;
    while (view.next()) all.push_back(read());
    std::vector<Articulo> sorted = articles;
    // Without another order the view goes by code; the movements of one article follow as they
    // were stored, and an article without any makes one row with 0 for the movement.
    std::ranges::sort(sorted, {}, [](const Articulo& row) { return sortKey(row.codigo.str()); });
    decltype(all) wanted;
    for (const Articulo& row : sorted) {
        if (row.veces >= 5) continue;
        const std::size_t before = wanted.size();
        for (const Movimiento& his : movements)
            if (his.codigo == row.codigo) wanted.emplace_back(row.rid, his.rid);
        if (wanted.size() == before) wanted.emplace_back(row.rid, 0);
    }
    EXPECT_EQ(all, wanted);
    // A page of seven can end among the four movements of an article, so a place must tell the
    // joined row too. There are 243 rows: 143 articles without movements and 25 with four each.
    for (View::Page page = view.page({}, View::after, 7); !page.empty();
         page = view.page(page.place(page.size() - 1), View::after, 7))
        for (std::size_t i = 0; i < page.size(); ++i) view.load(page, i), pages.push_back(read());
    EXPECT_EQ(pages, wanted);
    EXPECT_EQ(view.count(), static_cast<std::int64_t>(wanted.size()));
}

/** Neighbours are neither repeated nor left out, whether the rows come by key or by number. */
TEST_P(ViewTest, OtherStationsAddAndDeleteBetweenThePages) {
    for (const char* order : {"+ART:NOMBRE", "+ART:PRECIO"}) {
        SCOPED_TRACE(order);
        Articulo a;
        View view(a);
        view.order(order);
        const Rows before = walk(view, a, View::after, 1000);
        Rows seen;
        int added = 0;
        for (View::Page page = view.page({}, View::after, 10); !page.empty();) {
            for (std::size_t i = 0; i < page.size(); ++i) add(view, page, i, a, seen);
            Position last = page.place(page.size() - 1);
            const Station other(database);
            Articulo gone;
            gone.rid = last.rid;  // the very row from which the list goes on
            ASSERT_TRUE(reread(gone));
            remove(gone);
            // The code takes two letters from the order, as in NNO1 and NPR1, so the two rounds do
            // not collide. Aaa sorts just after the empty names, so later pages by name show some
            // of these.
            Articulo fresh = articulo(("N" + std::string(order + 5, 2) + std::to_string(++added)).c_str(), "Aaa");
            insert(fresh);
            page = view.page(last, View::after, 10);
        }
        // New rows have higher numbers than the old list and are taken out. The deleted rows must
        // remain in seen, as each was read before it went.
        std::erase_if(seen, [&](std::int64_t rid) { return rid > std::ranges::max(before); });  // added below
        EXPECT_EQ(seen, before);
    }
}

TEST_P(ViewTest, RowsThatAreGoneShortenNoPage) {
    Articulo a;
    View view(a);
    // Counted before the 33 articles with veces 8 go. Pages must then be filled up from further on
    // to reach 100 rows, and 300 - 33 = 267 are left to walk through.
    EXPECT_EQ(view.order("-ART:PRECIO").count(), 300);
    connection->execute("DELETE FROM \"PRARTICULO\" WHERE \"VECES\"=8");
    EXPECT_EQ(view.page({}, View::after, 100).size(), 100U);
    EXPECT_EQ(view.page({}, View::before, 100).size(), 100U);
    EXPECT_EQ(walk(view, a, View::after, 100).size(), 267U);
    EXPECT_EQ(walk(view, a, View::before, 100).size(), 267U);
}

TEST_P(ViewTest, FindsTheFirstRowAtOrAfterWhatIsTyped) {
    Articulo a;
    View view(a);
    const auto found = [&](const Value& typed) {
        const Position place = view.find(typed);
        return !place.empty() && view.read(place) ? a.nombre.str() + "/" + std::to_string(view.countBefore(place))
                                                  : "-";
    };
    // With 25 rows to a name the numbers can be worked out: before Ñame stand the empty name,
    // arbol, Árbol, azucar, Azúcar, Nata and nuez, 7 x 25 = 175. If Ñ counts as N, Nata and nuez
    // come after it, which leaves 125. Descending, "n" lands on the first name beginning with it.
    struct {
        const char *order, *typed, *found, *amongN;
    } const cases[] = {
        {"+ART:NOMBRE", "ARB", "arbol/25", "arbol/25"},
        {"+ART:NOMBRE", "ñ", "Ñame/175", "Ñame/125"},
        {"+ART:NOMBRE", "nz", "Ñame/175", "Oso/200"},
        {"+ART:NOMBRE", "zz", "-", "-"},
        {"-ART:NOMBRE", "n", "nuez/125", "nuez/100"},
        // Without a key the program searches by itself, and takes Ñ for a letter of its own.
        {"-ART:NOMBRE,+ART:NOTA", "n", "nuez/125", nullptr},
    };
    for (const auto& c : cases) {
        const char* const expected = enyeAmongN ? c.amongN : c.found;
        if (!expected) continue;
        view.order(c.order);
        EXPECT_EQ(found(c.typed), expected) << c.order << " " << c.typed;
    }
    view.order("+ART:PRECIO");
    view.read(view.find(Number(33)));
    EXPECT_EQ(a.precio, Number(33));
    view.order("");
    EXPECT_EQ(view.leading().data, &a.codigo);
    // here makes a place from what the record holds, without any page. View::from includes that
    // very row, where View::after would start behind it.
    a = articles[7];
    const Position place = view.here();
    EXPECT_EQ(view.page(place, View::from, 1).place(0), place);
}

TEST_P(ViewTest, ASearchInsideNamesEndsWithTheLastRowThatIsWanted) {
    Articulo a;
    View view(a, Articulo::porCodigo);
    // 50 articles match, but only three are wanted. Reading has to stop soon after the third
    // instead of going through the key to its end.
    view.where("search", "MATCH(ART:NOMBRE,'*zuc*',17)").searchAtMost(3);
    const int before = rowsRead("Handler_read_next");
    const View::Page page = view.page({}, View::after, 3);
    const int read = rowsRead("Handler_read_next") - before;
    std::string found;
    for (std::size_t row = 0; row < page.size(); ++row) view.load(page, row), found += a.codigo.str() + " ";
    std::vector<std::string> expected;
    for (const Articulo& one : articles)
        if (one.nombre == "Azúcar" || one.nombre == "azucar") expected.push_back(one.codigo.str());
    std::ranges::sort(expected);
    EXPECT_EQ(found, expected[0] + " " + expected[1] + " " + expected[2] + " ");
    EXPECT_LT(read, 100) << "of 300";
}

TEST_P(ViewTest, FewRowsAreNotLookedForAmongAllInTheirOrder) {
    Articulo a;
    View view(a);
    // Types are only 0, 1 and 2, so nothing matches. Reading by name would pass all 300 rows to
    // find that out; choosing by type first does not.
    view.only(a.tipo, 7).order("+ART:NOMBRE");
    const int before = rowsRead("Handler_read_next");
    EXPECT_TRUE(view.page({}, View::after, 30).empty());
    EXPECT_LT(rowsRead("Handler_read_next") - before, 100) << "of 300";
}

/** Also after pages of whole rows, which MariaDB would go by when the statement runs again. */
TEST_P(ViewTest, CountsByKeysWithoutReadingRows) {
    if (connection->dialect() != Dialect::mariadb) GTEST_SKIP() << "only this server says how it reads";
    Articulo a;
    View view(a, Articulo::porNombre);
    // The server raises this counter for rows read in a table scan. A single full scan in the
    // three rounds would already add about 300.
    const int before = rowsRead("Handler_read_rnd_next");
    for (int i = 0; i < 3; ++i) {
        view.restart();
        const View::Page page = view.page({}, View::after, 10);
        view.count();
        EXPECT_EQ(view.countBefore(page.place(4)), 4);
    }
    EXPECT_LT(rowsRead("Handler_read_rnd_next") - before, 100);
}

TEST_P(ViewTest, SumsFieldsAndFormulasOverAllRows) {
    Articulo a;
    View view(a);
    view.name("glo:limit", a.orden).only(a.tipo, 1);
    Number price, product;
    std::int64_t count = 0;
    for (const Articulo& row : articles)
        if (row.tipo == 1) price = price + row.precio, product = product + Number(row.precio) * row.veces, ++count;
    EXPECT_EQ(view.sums({"ART:PRECIO"})[0], price);
    EXPECT_EQ(view.count(), count);
    EXPECT_EQ(view.sums({"art:precio", "ART:PRECIO * ART:VECES"}), (std::vector<Number>{price, product}));
    Names names;
    // DOBLE exists only in the program, so the database cannot judge this condition by itself. It
    // holds for veces 4, which occurs in 33 articles, all of type 1.
    names.function("DOBLE", 1, [](std::span<const Value> of) { return of[0].asNumber() + of[0].asNumber(); });
    view.names(names).where("", "DOBLE(ART:VECES) = 8 and ART:CODIGO <> 'X'");
    std::int64_t fours = 0;
    for (const Articulo& row : articles) fours += row.tipo == 1 && row.veces == 4;
    EXPECT_EQ(view.count(), fours);
    // A remainder by 2 is never 5, so no row is left. The sum must then be 0, where SUM in SQL
    // gives NULL.
    view.where("", "ART:VECES % 2 = 5");
    EXPECT_EQ(view.sums({"ART:PRECIO"})[0], Number(0));
}

TEST_P(ViewTest, VariablesCountWhenTheRowsAreOpened) {
    Articulo a;
    std::uint8_t side = 1;
    std::string search = "AZÚC*";
    View view(a);
    view.name("glo:campoinfo", search).only(a.tipo, side).where("9DOS", "MATCH(ART:NOMBRE,glo:campoinfo,17)");
    EXPECT_EQ(view.count(), 0);
    EXPECT_FALSE(view.stale());
    side = 0;
    EXPECT_TRUE(view.stale());
    // A changed variable makes the view stale, but the old rows count until restart. Then type 0
    // has 25 articles named azucar, and with * all 100 of the type, empty names included.
    EXPECT_EQ(view.count(), 0);
    view.restart();
    EXPECT_EQ(view.count(), 25);
    search = "*";
    view.restart();
    EXPECT_EQ(view.count(), 100);
    EXPECT_THROW(view.where("9DOS", "ART:NOMBER = 1").count(), DbError);
}

/** What was not read is neither another row's nor written back. */
TEST_P(ViewTest, ReadsOnlyWhatIsNeeded) {
    Articulo a = articles[3];
    View view(a);
    view.need({a.codigo, a.veces});
    int rows = 0;
    while (view.next()) {
        // The record held Árbol before the first row came. A field that is not needed is emptied,
        // not left with an older value.
        ASSERT_TRUE(a.nombre.empty());
        if (++rows > 120) continue;
        a.veces += 1;
        update(a);
    }
    EXPECT_EQ(rows, 300);
    Articulo stored = articles[3];
    ASSERT_TRUE(reread(stored));
    EXPECT_EQ(stored.nombre, articles[3].nombre);
    a = articles[3];
    a.nombre.clear();
    EXPECT_TRUE(view.read(view.here()));
    EXPECT_EQ(a.nombre, stored.nombre);
}

struct Line {
    Text<10> code;
    Decimal<2> total;
};

/** Lines of a document beside their articles. */
TEST_P(ViewTest, RowsInMemoryAreJoinedInTheSameWay) {
    std::vector<Line> lines;
    for (int i = 0; i < 24; ++i) lines.push_back({articles[static_cast<std::size_t>(i)].codigo, i});
    lines.push_back({"nothing", 50});
    Line line = lines[5];
    Articulo a;
    View view(line, lines);
    view.name("TOTAL", line.total).join(a, {{a.codigo, line.code}});
    view.where("", "ART:NOMBRE <> 'PAN' and TOTAL > 6").order("+ART:NOMBRE,-TOTAL");
    std::string found;
    while (view.next()) found += a.nombre + line.total.text() + " ";
    EXPECT_EQ(found,
              "50.00 21.00 9.00 arbol16.00 Árbol15.00 azucar18.00 Azúcar17.00 Nata14.00 nuez13.00 Ñame12.00 Oso20.00 "
              "Oso8.00 Zapato19.00 Zapato7.00 ");
    // The totals make 239 and veces 54; the line without an article adds 0 for veces.
    EXPECT_EQ(view.sums({"TOTAL + ART:VECES"})[0], Number(293));
    // For rows in a vector rid is the position counted from 1: Ñame belongs to lines[12].
    EXPECT_EQ(view.find("ñ").rid, 13);
}

/** What a report gathers for itself, in a store of its own. */
struct Gathered : Record {
    Text<10> code, note;
    std::int32_t pieces = 0;
    Gathered();
};
// A column's position here is the number the key below uses: {0} is CODE. Kind and length must
// agree with the member that offsetof points to.
constexpr Column gatheredColumns[] = {{"CODE", Kind::text, 10, 0, offsetof(Gathered, code)},
                                      {"NOTE", Kind::text, 10, 0, offsetof(Gathered, note)},
                                      {"PIECES", Kind::longInt, 0, 0, offsetof(Gathered, pieces)}};
constexpr KeyPart gatheredCode[] = {{0}};
constexpr Key gatheredKeys[] = {{"KEYGAT01", gatheredCode}};
constinit const Table gatheredTable = {"Gathered",
                                       "GAT",
                                       "GATHERED",
                                       Place::work,
                                       gatheredColumns,
                                       gatheredKeys,
                                       {},
                                       []() -> std::unique_ptr<Record> {
        return std::make_unique<Gathered>(); }};
Gathered::Gathered() : Record(gatheredTable) {}

class GatheredRows : public ViewTest {
  protected:
    GatheredRows() {
        mine.work = work.get();
        createTable(*work, gatheredTable);
        for (int i = 0; i < 30; ++i) {
            g.clear();
            g.code = articles[static_cast<std::size_t>(i)].codigo;
            g.pieces = i;
            g.note = "counted";
            insert(g);
        }
    }

    const std::unique_ptr<Connection> work = openFile(":memory:");
    Gathered g;
    Articulo a;
};

TEST_P(GatheredRows, AreJoinedInTheSameWay) {
    View view(g);
    // The records live in two databases and the or needs both, so neither can choose alone.
    // Articles 8 and 20 are Oso; 9 has no name and comes last, as names descend.
    view.join(a, {{a.codigo, g.code}})
        .where("", "ART:NOMBRE = 'OSO' or GAT:PIECES = 9")
        .order("-ART:NOMBRE,+GAT:PIECES");
    // Still the last value from the constructor: setting up a view leaves its records alone.
    EXPECT_EQ(g.pieces, 29);
    std::string found;
    while (view.next()) found += a.nombre + std::to_string(g.pieces) + " ";
    EXPECT_EQ(found, "Oso8 Oso20 9 ");
    EXPECT_EQ(view.count(), 3);
    EXPECT_EQ(g.pieces, 9);  // counting leaves the records alone
}

/** Else each row of a long report would be a question to the database. */
TEST_P(GatheredRows, OfAReportComeWithNoMoreThanItNeeds) {
    Names report;
    report.more = [this](std::string_view name) { return name == "ART:NOMBRE" ? Variable(a.nombre) : Variable(); };
    const Expression printed("UPPER(ART:NOMBRE)", report);
    View view(g);
    view.join(a, {{a.codigo, g.code}}).names(report).where("", "GAT:PIECES > 7").order("+GAT:PIECES");
    // The code that joins the two is not named here, yet the join must work. note stays empty,
    // although "counted" is stored.
    view.need({g.pieces, a.nombre});
    ASSERT_TRUE(view.next());
    EXPECT_EQ(printed.value(report).text, "OSO");
    EXPECT_EQ(g.note, "");
    do EXPECT_EQ(a.nombre, articles[static_cast<std::size_t>(g.pieces)].nombre) << g.pieces;
    while (view.next());
}

TEST_P(GatheredRows, FindWhatBelongsToThemHoweverManyTheyAre) {
    for (int i = 30; i < 900; ++i) {
        const bool known = i < 300;
        g.clear();
        // Codes in small letters must still find their articles. From 300 on there is none, and
        // the same 50 unknown codes keep coming back, yet each row must appear.
        g.code =
            known ? qv::lower(articles[static_cast<std::size_t>(i)].codigo.str()) : "none" + std::to_string(i % 50);
        g.pieces = i;
        insert(g);
    }
    View view(g);
    view.join(a, {{a.codigo, g.code}}).order("+GAT:PIECES").need({g.pieces, a.codigo, a.nombre});
    int rows = 0;
    for (; view.next(); ++rows) {
        const bool known = g.pieces < 300;
        ASSERT_EQ(a.rid != 0, known) << g.pieces;
        ASSERT_EQ(a.codigo.str(), known ? articles[static_cast<std::size_t>(g.pieces)].codigo.str() : "") << g.pieces;
    }
    EXPECT_EQ(rows, 900);
}

TEST_P(GatheredRows, FindWhatBelongsToThemOnceTheLineIsBack) {
    tests::Flaky line(*connection);
    mine.business = &line;
    View view(g);
    view.join(a, {{a.codigo, g.code}}).order("+GAT:PIECES").need({g.pieces, a.codigo});
    line.down = true;
    EXPECT_EQ(failureOf([&] { view.next(); }), Fail::lost);
    line.down = false;
    // The failed try must not be remembered as a missing article: the row has to come with the one
    // that belongs to it.
    ASSERT_TRUE(view.next());
    EXPECT_EQ(a.codigo, articles[static_cast<std::size_t>(g.pieces)].codigo);
}

ON_EACH_DATABASE(ViewTest);
ON_EACH_DATABASE(GatheredRows);

TEST(MemoryView, ChoosesAndOrdersLikeADatabase) {
    Line line;
    std::vector<Line> lines = {{"ñandú", 5}, {"nuez", 3}, {"Árbol", 4}, {"arbol", 2}, {"zeta", 1}};
    View view(line, lines);
    view.name("CODE", line.code).name("TOTAL", line.total);
    const auto all = [&] {
        std::string codes;
        while (view.next()) codes += line.code + " ";
        return codes;
    };
    EXPECT_EQ(all(), "ñandú nuez Árbol arbol zeta ");
    EXPECT_EQ(view.order("+CODE").leading().data, &line.code);
    EXPECT_EQ(all(), "arbol Árbol nuez ñandú zeta ");
    // No code begins with O, so the next one is found, zeta, the fifth element. The two rows
    // before it are nuez and ñandú in list order, so place 1 is ñandú, the first element.
    EXPECT_EQ(view.find("O").rid, 5);
    EXPECT_EQ(view.page(view.find("O"), View::before, 2).place(1).rid, 1);
    view.where("", "TOTAL > 1.5 and CODE <> 'NUEZ'").sort({{line.total, true}});
    EXPECT_EQ(all(), "ñandú Árbol arbol ");
    EXPECT_EQ(view.sums({"TOTAL * 2"})[0], Number(22));
    // Emptied to show that taking a page loads no row; only load does. From row 1 of three a page
    // of five gets two.
    line = {};
    const View::Page page = view.pageAt(1, 5);
    EXPECT_TRUE(line.code.empty());
    ASSERT_EQ(page.size(), 2U);
    view.load(page, 1);
    EXPECT_EQ(line.code, "arbol");
    EXPECT_EQ(view.countBefore(view.here()), 2);
    // The view looks at the vector itself, so after restart only ñandú passes the condition. The
    // place of arbol, the fourth element, no longer leads to a row.
    lines.resize(2);
    view.restart();
    EXPECT_EQ(view.count(), 1);
    EXPECT_FALSE(view.read(page.place(1)));
}

}  // namespace
