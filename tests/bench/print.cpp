/*
 * Times a customer report on SQLite with 5,000 and 50,000 rows, from the bare query up to pages,
 * PDF, search and plain text. Customers joins the customers to their zones and shares one format
 * among its instances, so the steps measure the same report. list() fills a database, makes it the
 * current store, and reuses the pages of one step for the PDF and the search. FirstPage stops a
 * run early, to time how long a preview would wait.
 */
#include "data/tables/procliml.h"
#include "data/tables/vendedores.h"
#include "data/tables/zonas.h"
#include "runtime/print/listing.h"
#include "runtime/store/records.h"
#include "runtime/store/schema.h"
#include "tests/bench/bench.h"
#include "tests/support/mariadb.h"

using namespace qv;

namespace {

void fill(int customers) {
    const char* const names[] = {"Distribuidora El Porvenir", "Ana Quintero", "Farmacia San José", "Ñandú, S.A.",
                                 "Taller Buena Vista"};
    Zonas zon;
    ProCliML pro;
    inTransaction([&] {
        for (int i = 0; i < 20; ++i) {
            zon.clear();
            zon.codzon = std::to_string(i);
            // 7 shares no factor with 20, so the zones get distinct names in another order than
            // their codes: zone 1 is Zona 7, zone 3 is Zona 1.
            zon.nombre = "Zona " + std::to_string(i * 7 % 20);
            insert(zon);
        }
        for (int i = 0; i < customers; ++i) {
            pro.clear();
            pro.tipreg = 1;
            pro.codigo = "C" + std::to_string(100'000 + i);
            pro.nombre = std::string(names[i % 5]) + " " + std::to_string(i * 31 % 9973);
            pro.codzon = std::to_string(i % 20);
            pro.numtel = "507-" + std::to_string(1'000'000 + i);
            pro.limitecre = i % 5 * 500;
            pro.montodeb = Number(i * 7919LL % 1'000'000, 2);
            insert(pro);
        }
    });
}

// Members are built in this order and destroyed in reverse: the report works on pro and zon, so
// they come first and outlive it.
struct Customers {
    ProCliML pro;
    Zonas zon;
    print::Report report;

    explicit Customers(int columns = 0, std::shared_ptr<print::Output> output = {})
        : report("Clientes", request(columns, std::move(output))) {
        report.rows(pro, "Clientes", ProCliML::keypro01).join(zon, "Zonas", {{"CODZON", "PRO:CODZON"}});
        // An instance that finds no bands builds the format from its report's catalogue; later
        // ones reuse it.
        if (!made().bands.empty()) return;
        made() = print::formatOf({"Clientes",
                                  "Clientes por zona",
                                  {"PRO:CODIGO", "PRO:NOMBRE", "PRO:NUMTEL", "PRO:LIMITECRE", "+PRO:MONTODEB"},
                                  "ZON:NOMBRE"},
                                 report.catalogue());
        made().set("order", "+ZON:NOMBRE,+PRO:NOMBRE");
    }
    static print::Format& made() {
        static print::Format format;
        return format;
    }
    static print::Request request(int columns, std::shared_ptr<print::Output> output) {
        print::Request request;
        // The format is a static of made(), so the shared pointer gets a deleter that does
        // nothing.
        request.format = std::shared_ptr<print::Format>(&made(), [](auto) {});
        request.columns = columns, request.output = std::move(output);
        return request;
    }
};

/** Stops the report as soon as a preview could show something. */
struct FirstPage final : print::Output {
    // goOn() answers true until this has been called and false afterwards, which ends the run.
    void begin(const std::shared_ptr<const print::Pages>&, const print::Request&) override { there = true; }
    bool goOn(std::int64_t) override { return !there; }
    void end(const std::shared_ptr<const print::Pages>&, const print::Request&) override {}
    bool there = false;
};

void list(int customers, const char* target) {
    const tests::Database database(Dialect::sqlite);
    const auto connection = database.open();
    Stores mine;
    mine.business = connection.get();
    // Kept to be put back at the end, before mine and connection go.
    Stores* before = useStores(&mine);
    createTable(*connection, ProCliML::description());
    createTable(*connection, Zonas::description());
    fill(customers);
    const std::string rows = std::to_string(customers) + " customers: ";
    std::shared_ptr<const print::Pages> pages;
    const auto figure = [&](const std::string& what, const std::string& wanted, auto work) {
        bench::figure(rows + what, bench::milliseconds(work, 3), "ms", wanted);
    };
    // The same join and order as in the report but no layout, so the difference to the pages
    // figure is the cost of printing.
    figure("rows alone", "", [&] {
        Customers all;
        View view(all.pro, ProCliML::keypro01);
        view.join(all.zon, {{all.zon.codzon, all.pro.codzon}}).order("+ZON:NOMBRE,+PRO:NOMBRE");
        view.need(
            {all.pro.codigo, all.pro.nombre, all.pro.numtel, all.pro.limitecre, all.pro.montodeb, all.zon.nombre});
        while (view.next()) {}
    });
    figure("first page", "", [&] { Customers(0, std::make_shared<FirstPage>()).report.run(); });
    figure("pages", "", [&] { pages = Customers().report.pages(); });
    std::size_t size = 0;
    // The step before must have filled pages, whose size goes into the name. size keeps the length
    // from the last run for the next figure.
    figure("PDF of " + std::to_string(pages->size()) + " pages", target, [&] { size = print::pdf(*pages).size(); });
    bench::figure(rows + "size of the PDF", static_cast<double>(size) / 1000, "KB");
    figure("search in all pages", "", [&] { pages->find("quintero"); });
    // Builds the report anew at 132 columns, so this time includes the pages as well as the text.
    figure("as text in 132 columns", "", [&] { print::plainText(*Customers(132).report.pages()); });
    if (customers == 5000) {
        Customers all;
        // The sample is taken once, outside the timing; the runs make pages from it with the
        // shared format.
        const auto sample = all.report.sample();
        std::vector<print::Fault> faults;
        figure("designer: 200 rows after a change", "16", [&] { sample->pages(Customers::made(), faults); });
    }
    useStores(before);
}

const bench::Part part("print", [] {
    list(5000, "1000");
    list(50'000, "3000");
});

}  // namespace
