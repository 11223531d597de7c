/*
 * Times the product windows and the work behind them, on SQLite and then on MariaDB. measure()
 * makes a new connection the session's store, then creates and fills the business tables before a
 * window opens. Scripted users drive the pickers, searches and information windows; adding
 * attributes, the statistics of a sale and a change of code are called directly. The steps share
 * one database and some alter it, so their order counts: the new code for the sold product comes
 * last.
 */
#include <array>

#include "data/company/session.h"
#include "data/products/attributes.h"
#include "data/products/codes.h"
#include "data/products/information.h"
#include "data/products/picker.h"
#include "data/products/statistics.h"
#include "data/tables/atributos.h"
#include "data/tables/cpdocuml.h"
#include "data/tables/detmovml.h"
#include "data/tables/inventml.h"
#include "data/tables/parameml.h"
#include "runtime/session.h"
#include "runtime/store/schema.h"
#include "runtime/testing/scripted_user.h"
#include "tests/bench/bench.h"
#include "tests/bench/goods.h"
#include "tests/bench/many_rows.h"
#include "tests/support/mariadb.h"

using namespace ui;
using namespace shop;

namespace {

// The product of all 20,000 lines. It is also the second one in the sale of measure(), 1,000,000 +
// 7919.
constexpr const char* sold = "P1007919";

/** 20,000 document lines of one product, and a category of 20,000 products. */
void fill(qv::Connection& connection) {
    bench::fillProducts(connection);
    ParameML par;
    par.prime();
    par.control = 1;
    qv::accumulate(std::array<const qv::Record*, 1>{&par});
    std::vector<DetMovML> lines(1000);
    std::vector<const qv::Record*> pointers;
    // The pointers stay valid because lines is not resized; each batch overwrites the same 1,000
    // rows.
    for (const DetMovML& det : lines) pointers.push_back(&det);
    qv::inTransaction([&] {
        for (int i = 0; i < 20'000; i += 1000) {
            for (int j = i; j < i + 1000; ++j) {
                DetMovML& det = lines[static_cast<std::size_t>(j - i)];
                det.control = "D" + std::to_string(j), det.fechora = std::to_string(j);
                det.codpro = sold, det.tiptran = "FAC", det.tipreg = 1;
                // Dates run from 1 January to 26 October 2024, all inside the range that the
                // movements window is opened with.
                det.fecemis = qv::Date(2024, 1, 1) + j % 300;
                det.cantidad = 1 + j % 3, det.precosuni = j % 90;
            }
            qv::insert(pointers);
        }
        bench::addRows<CpdocuML>(20'000, [](CpdocuML& cpd, int i) {
            cpd.control = "D" + std::to_string(i), cpd.tiptran = "FAC", cpd.tipreg = 1, cpd.numref = std::to_string(i);
        });
        // On SQLite the sort key of CODIGO has a column of its own. This UPDATE bypasses the
        // records, so it has to set the key too.
        const bool sqlite = connection.dialect() == qv::Dialect::sqlite;
        // Merges five categories into D0, the one that attributes() works on.
        connection.execute(std::string("UPDATE \"IVPROSER\" SET \"CODIGO\"='D0'") +
                           (sqlite ? ",\"CODIGO_K\"=SORTKEY('D0')" : "") +
                           " WHERE \"CODIGO\" IN ('D1','D2','D3','D4','D5')");
    });
}

void pickers(const std::string& on) {
    const auto figure = [&](const std::string& name, const char* target, const Hook<void()>& act) {
        bench::figure(name + on, bench::milliseconds([&] { act(); }, 3), "ms", target);
    };
    const std::pair<ProductPicker, const char*> members[] = {
        {ProductPicker::code, "products by code, with panel"},
        {ProductPicker::fastName, "fast, by name"},
        {ProductPicker::stockName, "for stock documents, by name"},
        {ProductPicker::stockCode, "for stock documents, by code"}};
    for (const auto& [picker, name] : members) {
        // picker gets a capture of its own: a structured binding could not be captured by name
        // before C++20.
        const auto open = [&, picker = picker](const Hook<void(User&)>& work) {
            play([&] { pickProduct(picker, "P5"); }, [&](User& u) { u.shot(""), work(u), u.press(key::Esc); });
        };
        // Each run opens a window of its own. The figures below share one window, so its opening
        // is not in them.
        figure(std::string(name) + ": opened and closed", "50", [&] { open([](User&) {}); });
        open([&](User& u) {
            figure("  next page", "50", [&] { u.press(key::PageDown), u.shot(""); });
            figure("  end and start", "50", [&] { u.press(key::End), u.press(key::Home), u.shot(""); });
            if (picker != ProductPicker::code) {
                figure("  a letter typed to go there", "50",
                       [&] { u.type("p"), u.shot(""), u.press(key::Enter), u.press(key::Home); });
                const char* stock = picker == ProductPicker::fastName ? "Existencias" : "Existencia 01";
                bench::figure("  ordered by stock" + on, bench::milliseconds([&] { u.heading(stock), u.shot(""); }, 2),
                              "ms", "500");
                // Ends the script here for three of the pickers; the buttons and the search field
                // below are used with the one by code alone.
                return;
            }
            figure("  only services, only products", "50",
                   [&] { u.click("2) Solo Servicios"), u.click("3) Solo Productos"), u.shot(""); });
            u.click("1) Su Selección");
            for (const char* text : {"*zzz", "*ura l", "79", "*"})  // the last one shows all again
                figure("  text " + std::string(text), "100", [&] {
                    u.press(key::Home);
                    // Home and Shift+End select the text of the run before, so that typing
                    // replaces it.
                    u.click("Buscar:"), u.press(key::Home), u.press(key::Shift + key::End), u.type(text);
                    u.press(key::Enter), u.shot("");
                });
        });
    }
    for (const auto& [what, text, target] :
         {std::tuple{"a text", "*económico 99*", "100"}, {"a common word", "*tubo*", "10"}})
        figure(std::string(what) + " inside the names", target, [&, text = text] {
            play([&] { findProduct(FindBy::name, text); }, [&](User& u) { u.shot(""), u.press(key::Esc); });
        });
}

void patterns(const std::string& on) {
    play([&] { pickProduct(ProductPicker::fastReplacement); },
         [&](User& u) {
             // One window serves all five fields; each run presses F2 again and clicks the field
             // before it types the pattern.
             for (const char* field : {"Código", "Descripción", "Departamento", "Referencia", "Cod. Proveedor"})
                 bench::figure("  pattern *9?7* on " + std::string(field) + on,
                               bench::milliseconds(
                                   [&] {
                                       u.press(key::F2);
                                       u.click(field);
                                       u.burst("\n*9?7*\n");
                                       u.shot("");
                                   },
                                   2),
                               "ms", "100");
             u.press(key::Esc);
         });
}

void attributes(const std::string& on) {
    Atributos atr;
    for (const char* label : {"Color", "Talla", "Marca"}) {
        atr = {};
        atr.codigo = "D0", atr.etiqueta = label, atr.tipo = "A", atr.valdefecto1 = "Azul", atr.busquedas = true;
        // Run once, since a second run would add the same label again.
        bench::figure("new attribute for 20,000 products" + on, bench::milliseconds([&] { addAttribute(atr); }, 1),
                      "ms", "2000");
    }
    play([] { AdvSearch(); },
         [&](User& u) {
             // All three attributes are asked for *z*, and Azul, their default value, holds a z.
             for (const char* label : {"Color", "Talla", "Marca"}) u.row(label, 1), u.type("*z*\t");
             bench::figure("search for three attributes" + on,
                           bench::milliseconds([&] { u.click("Buscar"), u.shot(""); }, 3), "ms", "1000");
             u.click("Salir");
         });
}

void measure(qv::Dialect dialect) {
    const tests::Database database(dialect);
    const auto connection = database.open();
    qv::Session::current().stores.business = connection.get();
    // Tables of other places are skipped, as this connection serves as the business store.
    for (const qv::Table* table : qv::allTables())
        if (table->place == qv::Place::business) qv::createTable(*connection, *table);
    fill(*connection);
    const std::string on = dialect == qv::Dialect::sqlite ? ", SQLite" : ", MariaDB";
    const auto window = [&](const char* name, const char* target, const Hook<void()>& open) {
        const double took =
            bench::milliseconds([&] { play([&] { open(); }, [&](User& u) { u.shot(""), u.press(key::Esc); }); });
        bench::figure(name + on, took, "ms", target);
    };
    pickers(on);
    patterns(on);
    window("information about a product", "50", [] { ConsultaInfoProducto(sold); });
    play([] { InfoConsultaMovProHisFechas(sold, qv::Date(2024, 1, 1), qv::Date(2025, 1, 1)); },
         [&](User& u) {
             bench::figure("movements of a product with 20,000 lines, added up" + on, bench::milliseconds([&] {
                               // The sum may appear later than the window, so the time runs until
                               // Monto is no longer 0.00. The loop relies on fill() giving this
                               // product sales with a sum other than zero.
                               u.click("Compras"), u.shot(""), u.click("Ventas"), u.shot("");  // anew each time
                               while (u.value("Monto:") == "0.00") u.wait(1);
                           }),
                           "ms", "200");
             u.press(key::Esc);
         });
    attributes(on);

    // These figures are prepared outside the timing. The codes step by 7919 to spread over the
    // products: P1000000, P1007919, and so on up to P1150461.
    std::vector<LineFigures> sale;
    DetMovML det;
    det.tiptran = "FAC", det.fecemis = qv::Date(2024, 5, 1), det.cantidad = 1;
    for (int i = 0; i < 20; ++i)
        det.codpro = "P" + std::to_string(1'000'000 + i * 7919), sale.push_back(figuresOf(det, 1));
    PartyFigures party;
    party.date = det.fecemis, party.code = "C1", party.cash = 10;
    bench::figure("statistics of a sale of 20 lines" + on, bench::milliseconds([&] {
                      // Both calls share one transaction, so a run pays for a single commit.
                      qv::inTransaction([&] { EstadisticaPro(sale), EstadisticaProCli(party); });
                  }),
                  "ms", "50 with the whole sale");
    // A single run, after all other steps: from here on the product no longer goes by the code in
    // sold.
    bench::figure("new code for that product" + on, bench::milliseconds([&] { changeProductCode(sold, "NUEVO"); }, 1),
                  "ms", "5000");
    qv::Session::current().stores = {};
}

}  // namespace

static const bench::Part part("products", [] {
    measure(qv::Dialect::sqlite);
    measure(qv::Dialect::mariadb);
});
