#include "runtime/store/view.h"

#include <algorithm>
#include <functional>

#include "runtime/store/tests/fixture.h"
#include "runtime/values/sortkey.h"

using namespace qv;

namespace {

const char* const names[] = {"Ñame",   "nuez",   "Nata", "Árbol", "arbol", "Azúcar",
                             "azucar", "Zapato", "Oso",  "",      "pan",   "Pan"};

class ViewTest : public OnEachDatabase {
  protected:
    /** 300 articles with many equal names and types; 400 movements, some of them of no article. */
    ViewTest() {
        inTransaction([&] {
            for (int i = 0; i < 300; ++i) {
                Articulo a = articulo(("C" + std::to_string(i * 7919 % 1000)).c_str(), names[i % 12], i % 3, i % 9);
                a.precio = Number(i * 37 % 500, 1);
                a.nota = i % 3 ? "b" : "Á";
                insert(a);
                articles.push_back(a);
            }
            for (int i = 0; i < 400; ++i) {
                Movimiento m;
                m.codigo = i % 10 ? articles[static_cast<std::size_t>(i * 17 % 50)].codigo : Text<10>();
                m.cantidad = Number(i * 13 % 100, 1);
                insert(m);
                movements.push_back(m);
            }
        });
    }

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
        page = view.page(page.place(way == View::after ? page.size() - 1 : 0), way, size);
    }
    if (way == View::before) std::reverse(rows.begin(), rows.end());
    return rows;
}

template <class Row>
struct Case {
    const char* what;
    std::function<void(View&)> set;
    std::function<bool(const Row&)> chosen;
    std::function<std::vector<Value>(const Row&)> by;
    std::vector<bool> descending;
};

int order(const Value& a, const Value& b) {
    if (a.isText) return compareTexts(a.text, b.text);
    return a.number < b.number ? -1 : b.number < a.number;
}

/** The same rows by a sort of the test's own. */
template <class Row>
Rows expected(std::vector<Row> rows, const Case<Row>& c) {
    std::erase_if(rows, [&](const Row& row) { return !c.chosen(row); });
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
         [](const Articulo& a) {
             return std::vector<Value>{a.tipo, a.veces, a.nombre};
         },
         {false, true, false}},
        {"its reverse",
         [](View& v) { v.order("-ART:TIPO,+ART:VECES"); },
         every,
         [](const Articulo& a) {
             return std::vector<Value>{a.tipo, a.veces, a.nombre};
         },
         {true, false, true}},
        {"name, with the empty ones", [](View& v) { v.order("+art:nombre"); }, every, name, {}},
        {"columns without a key",
         [](View& v) { v.order("-ART:NOTA,+ART:PRECIO"); },
         every,
         [](const Articulo& a) {
             return std::vector<Value>{a.nota, Number(a.precio)};
         },
         {true, false}},
        {"conditions",
         [](View& v) { v.where("price", "ART:PRECIO > 12.5").where("half", "ART:VECES % 2 = 1"); },
         [](const Articulo& a) { return Number(a.precio) > Number(125, 1) && a.veces % 2; },
         code,
         {}},
        {"a text inside of another",
         [](View& v) { v.where("search", "MATCH(ART:NOMBRE, '*ZÚC*', 17)").order("-ART:NOMBRE"); },
         [](const Articulo& a) { return a.nombre == "Azúcar"; },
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
    const auto every = [](const Movimiento&) { return true; };
    const std::vector<Case<Movimiento>> cases = {
        {"key",
         [](View& v) { v.order(Movimiento::porCodigo); },
         [](const Movimiento& m) { return !m.codigo.empty(); },
         [](const Movimiento& m) { return std::vector<Value>{m.codigo}; },
         {}},
        {"joined column",
         [](View& v) { v.order("-ART:NOMBRE,+MVT:CANTIDAD"); },
         every,
         [this](const Movimiento& m) {
             return std::vector<Value>{of(m).nombre, Number(m.cantidad)};
         },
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

ON_EACH_DATABASE(ViewTest);

}  // namespace
