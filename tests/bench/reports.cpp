/*
 * Times the printing of a stored invoice to PDF, the handing of a receipt to the spooler and the
 * work of the format designer, on SQLite and then on MariaDB. For each, measure opens a database
 * whose one connection serves as all three stores, and writes the invoice with control "1" that is
 * printed afterwards. It clears the stores and the usual output at the end, so the second round
 * starts without the first one's.
 */
#include "reports/reports.h"

#include <cstdlib>
#include <fstream>

#include "data/tables/detmovml.h"
#include "runtime/print/preview/output.h"
#include "runtime/session.h"
#include "runtime/store/records.h"
#include "runtime/store/schema.h"
#include "runtime/testing/scripted_user.h"
#include "tests/bench/bench.h"
#include "tests/support/mariadb.h"
#include "tests/system/system.h"

using namespace shop;
using namespace shop::reports;

namespace {

// Turns the pages into a PDF and keeps just its size, so that no printer is part of the time.
struct ToPdf final : print::Output {
    void end(const std::shared_ptr<const print::Pages>& pages, const print::Request&) override {
        bytes = print::pdf(*pages).size();
    }
    std::size_t bytes = 0;
};

void store() {
    CpdocuML cpd;
    cpd.control = "1", cpd.tiptran = "FAC", cpd.tipreg = 1, cpd.numref = "000001";
    qv::insert(cpd);
    for (int i = 0; i < 20; ++i) {
        DetMovML det;
        // fechora runs from 100 to 119, three digits throughout, so the lines have the same order
        // as text and as numbers.
        det.control = "1", det.fechora = std::to_string(100 + i), det.descrip1 = "Cemento gris", det.cantidad = i;
        qv::insert(det);
    }
}

/** Until a program in the spooler's place has taken the file and ended. */
void receipt(const std::string& name) {
    const tests::Folder folder;
    // Streaming a path puts quotes around it, so the shell also copes with a space in the folder's
    // name.
    std::ofstream(folder.path / "lp") << "#!/bin/sh\n: >" << folder.path / "taken" << "\n";
    std::filesystem::permissions(folder.path / "lp", std::filesystem::perms::owner_all);
    // Copied at once, because the pointer from getenv may not outlive the change of PATH.
    const std::string path = std::getenv("PATH");
    tests::setVariable("PATH", folder.path.string() + ":" + path);
    PrintRequest request;
    request.file = formatFile({}, "Recibo80"), request.settled = true, request.looks = PrintRequest::Preview::no;
    const double took = bench::milliseconds([&] { ui::play([&] { printDocument("1", request); }, [](ui::User&) {}); });
    tests::setVariable("PATH", path);
    // Without this file the script was not run, and there is no time to report.
    if (std::filesystem::exists(folder.path / "taken"))
        bench::figure("stored receipt handed to the spooler, " + name, took, "ms", "200");
}

void designer(const char* format, const std::string& what) {
    const auto design = [&](ui::Hook<void(ui::User&)> user) {
        PrintRequest request;
        request.file = formatFile({}, format), request.action = PrintRequest::design;
        ui::play([&] { runReport({}, request); }, std::move(user));
    };
    const auto open = [&] { design([](ui::User& u) { u.shot(""), u.press(ui::key::Esc); }); };
    bench::figure("designer opened on " + what + ", painted and closed", bench::milliseconds(open), "ms", "500");
    design([&](ui::User& u) {
        u.press(ui::key::Down);
        const double took = bench::milliseconds([&] { u.press(ui::key::Right), u.shot(""); }, 20);
        bench::figure("an object moved there, the whole window painted", took, "ms", "16");
        // The object has been moved, so closing asks about saving; the answer leaves the format as
        // it was.
        u.press(ui::key::Esc), u.press(ui::key::Esc), u.answer("No guardar");
    });
}

void measure(qv::Dialect dialect, const std::string& name) {
    const tests::Database database(dialect);
    const std::unique_ptr<qv::Connection> connection = database.open();
    qv::Stores& stores = qv::Session::current().stores;
    stores.business = stores.work = stores.station = connection.get();
    for (const qv::Table* table : qv::allTables())
        if (table->place != qv::Place::none) qv::createTable(*connection, *table);
    store();
    PrintRequest request;
    request.output = std::make_shared<ToPdf>();
    bench::figure("stored invoice of 20 lines to PDF, " + name,
                  bench::milliseconds([&] { printDocument("1", request); }), "ms", "100");
    print::useWindows();
    receipt(name);
    designer("Factura", "the invoice, " + name);
    if (dialect == qv::Dialect::sqlite) designer("Presupuesto", "an example");
    print::Output::usual = nullptr;
    // The stores point to connection, which is destroyed when this function ends.
    stores = {};
}

const bench::Part part("reports", [] {
    measure(qv::Dialect::sqlite, "SQLite");
    measure(qv::Dialect::mariadb, "MariaDB");
});

}  // namespace
