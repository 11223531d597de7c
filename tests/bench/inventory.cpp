/*
 * Times the inventory windows and the saving of products on 100,000 products, first on SQLite and
 * then on MariaDB. For each database a fresh shop is filled and made the session's business store,
 * and a scripted user walks through the lists. Then a kit is saved, opened in its form and
 * changed. These last steps build on each other, since the form and the change use the kit saved
 * before them.
 */
#include "data/company/session.h"
#include "data/tables/atributos.h"
#include "data/tables/departml.h"
#include "data/tables/inventml.h"
#include "inventory/rules/product_store.h"
#include "inventory/windows/product_form.h"
#include "inventory/windows/product_lists.h"
#include "runtime/session.h"
#include "runtime/store/records.h"
#include "runtime/store/schema.h"
#include "runtime/testing/scripted_user.h"
#include "tests/bench/bench.h"
#include "tests/bench/goods.h"
#include "tests/bench/network.h"
#include "tests/support/mariadb.h"

using namespace ui;
using namespace shop;
using namespace shop::inventory;

/** A list with 100,000 products behind it, as a user goes through it. */
static void walk(const std::string& name, const std::string& on, const Hook<void()>& open, const char* order) {
    // Runs the window with a scripted user who waits for the first picture, does the work and
    // leaves by Salir. The work must therefore end where Salir can be clicked.
    const auto opened = [&](const Hook<void(User&)>& work) {
        play([&] { open(); }, [&](User& u) { u.shot(""), work(u), u.click("Salir"); });
    };
    bench::figure(name + ": opened and closed" + on, bench::milliseconds([&] { opened([](User&) {}); }, 3), "ms", "50");
    opened([&](User& u) {
        const auto figure = [&](const std::string& what, const char* target, const Hook<void()>& act) {
            // The picture is taken inside the timed call, so the figure includes bringing the
            // window up to date.
            bench::figure("  " + what + on, bench::milliseconds([&] { act(), u.shot(""); }, 3), "ms", target);
        };
        // Just some of the lists ask for these, so they are answered if shown, before the first
        // figure is taken.
        if (u.shows("Valor:")) u.press(key::Esc);
        if (u.shows("Mostrar")) u.type("D0\t"), u.click("Mostrar");
        figure("next page", "50", [&] { u.press(key::PageDown); });
        // order holds two digits pressed with Alt, so "12" means Alt+1 and then Alt+2.
        figure("two changes of order", "100", [&] { u.press(key::Alt + order[0]), u.press(key::Alt + order[1]); });
        figure("a letter typed to go there", "50", [&] { u.press(key::Home), u.type("m"); });
        // Typing the letter can leave the focus in the search field; Enter is pressed there before
        // opened clicks Salir.
        if (u.focus() == "Buscar:") u.press(key::Enter);
    });
}

/** A kit of ten parts with ten attributes. */
static ProductDetails belongings(const InventML& inv) {
    ProductDetails with;
    for (int i = 1; i <= 10; ++i) {
        Atributos atr;
        atr.codigo = inv.codigo, atr.id = i, atr.etiqueta = std::to_string(i), atr.tipo = "A";
        qv::insert(atr);
        // These are codes that fillProducts has stored. Its remainder by 100,000 can be left out,
        // as the largest product is 10 * 7919 = 79,190, which gives P1079190.
        with.parts.rows.emplace_back().codpropro = "P" + std::to_string(1'000'000 + i * 7919);
    }
    // Comes after the loop, since the attributes belong to the category and must be stored before
    // they are added to the product.
    with.addAttributes(inv.codpro, inv.codigo);
    return with;
}

static void measure(qv::Dialect dialect) {
    const std::string on = dialect == qv::Dialect::sqlite ? ", SQLite" : ", MariaDB";
    tests::Database database(bench::durableServer(dialect));
    const auto connection = database.open();
    qv::Session::current().stores.business = connection.get();
    for (const qv::Table* table : qv::allTables())
        if (table->place == qv::Place::business) qv::createTable(*connection, *table);
    bench::fillProducts(*connection);
    // fillProducts writes category codes into products but stores no categories. D0 is the one
    // that the lists and the kit use.
    DepartML dep;
    dep.codigo = "D0";
    qv::insert(dep);
    dct->modifprecios = dct->modifcostos = dct->modifexis = true;

    InventML inv, service;
    for (int i = 0; i < 20; ++i) {
        // Starts from an empty record so that nothing of the service inserted before is carried
        // over. The last one, Servicio 19, is later handed to Servicios_Brw.
        service = {};
        service.codpro = service.descrip1 = "Servicio " + std::to_string(i), service.tipinv = 1;
        qv::insert(service);
    }
    walk("products", on, [] { Inventario_Brw(); }, "12");
    walk("20 services among them", on, [&] { Servicios_Brw(Request::Change, service); }, "21");
    walk("labels", on, InventarioEtiquetas_Brw, "12");
    walk("count", on, InventarioConteo1_Brw, "12");
    walk("prices of a department", on, Precios_Brw, "12");

    inv.codigo = "D0", inv.descrip1 = "Juego", inv.procompuesto = true;
    ProductDetails with = belongings(inv);
    // Saving works on inv itself, so each run starts again from this untouched copy and takes a
    // new code: K1, K2 and so on.
    const InventML typed = inv;
    int number = 0;
    const auto figure = [&](const char* name, const Hook<void()>& work) {
        bench::figure(name + on, bench::milliseconds([&] { work(); }), "ms", "50");
    };
    figure("new kit of ten parts and ten attributes saved", [&] {
        inv = typed, inv.codpro = "K" + std::to_string(++number);
        addGoods(inv, Prices(inv), with);
    });
    figure("its form", [&] {
        play([&] { Updateproductos(Request::Change, inv); }, [](User& u) { u.shot(""), u.press(key::Esc); });
    });
    figure("all of it changed and saved", [&] {
        // changeGoods takes the record as it was shown besides the changed one, so the copy must
        // be made before the prices and stock are raised.
        const InventML shown = inv;
        with.load(inv.codpro);
        inv.precio1 += 1, inv.existencia += 1;
        for (ProPro& rpp : with.parts.rows) rpp.cantidad += 1;
        for (AtributosxProducto& pca : with.attributes.rows) pca.valor = pca.valor + "x";
        changeGoods(inv, shown, Prices(inv), with);
    });
    // The session holds a plain pointer to the connection, which is closed when this function
    // returns.
    qv::Session::current().stores = {};
}

static const bench::Part part("inventory", [] {
    measure(qv::Dialect::sqlite);
    measure(qv::Dialect::mariadb);
});
