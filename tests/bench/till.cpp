/*
 * Times the till windows with a scripted cashier: opening, scanning, saving, tapping photo
 * buttons, and the growth of memory over a long day. onBothDatabases() lays out the buttons in the
 * station file, then for each dialect sets the session's stores, fills the shop and runs the
 * measurements it is given. Most of these play their script through atTheTill(), which also leaves
 * the window. The measurements of one call share the shop, so later ones find the sales of earlier
 * ones. Writing and reading fiscal requests is timed apart and needs no database.
 */
#include <algorithm>
#include <filesystem>
#include <fstream>

#include "addons/request/request.h"
#include "data/company/first_rows.h"
#include "data/company/session.h"
#include "data/tables/inventml.h"
#include "data/tables/procliml.h"
#include "pos/rules/quick_buttons.h"
#include "pos/windows/windows.h"
#include "runtime/host/files.h"
#include "runtime/host/folders.h"
#include "runtime/host/ini.h"
#include "runtime/session.h"
#include "runtime/store/records.h"
#include "runtime/store/schema.h"
#include "runtime/testing/drawn_picture.h"
#include "runtime/testing/scripted_user.h"
#include "tests/bench/bench.h"
#include "tests/bench/goods.h"
#include "tests/bench/network.h"
#include "tests/support/mariadb.h"

using namespace ui;
using namespace shop;
using namespace shop::pos;

namespace {

// The number of products and of lines in the longest sale. The labels that speak of 500 follow it
// by hand.
constexpr int products = 500;

using bench::barcode;

// Works on a copy, so a caller may pass a part of its times and keep their order. The list must
// not be empty; an even count gives the upper of the two middle values.
double median(std::vector<double> times) {
    std::ranges::sort(times);
    return times[times.size() / 2];
}

/** 0 where the system does not tell it. */
double megabytesInUse() {
    // The second number in the file is the resident memory in pages, counted here as 4,096 bytes
    // each: 25,000 pages are 102.4 MB. If the file cannot be opened, both stay 0.
    long pages = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> pages >> resident;
    return static_cast<double>(resident) * 4096 / 1e6;
}

/** The station file is put back as it was, and the photos go. */
struct BorrowedStation {
    const std::filesystem::path file = host::programFolder() / "Quorvis.ini", photos = host::cacheFolder() / "fotos";
    // Read when the object is made, so the object must exist before anything writes the file. It
    // stands after `file` because members are initialised in the order of their declaration.
    const std::optional<std::string> before = host::readFile(file);

    ~BorrowedStation() {
        // Takes the errors that would otherwise be thrown out of a destructor.
        std::error_code ignored;
        std::filesystem::remove_all(photos, ignored);
        std::filesystem::remove(file, ignored);
        // Without an earlier file nothing is written, and the station is left without one again.
        // Binary keeps the line ends as they were.
        if (before) std::ofstream(file, std::ios::binary) << *before;
    }
};

/** Fifty buttons, each with a photo of 12 megapixels in a file of its own. */
void layOutButtons(const std::filesystem::path& folder) {
    // Drawn once and then copied, which gives fifty separate files for the work of drawing one.
    drawPicture(folder / "0.jpg", "coffee", 0x8A5A2B, 4000);
    host::Ini station(host::programFolder() / "Quorvis.ini");
    for (int i = 0; i < 50; ++i) {
        const std::filesystem::path file = folder / (std::to_string(i) + ".jpg");
        if (i) std::filesystem::copy_file(folder / "0.jpg", file, std::filesystem::copy_options::overwrite_existing);
        // Two pages of 25, both counted from 1: button 0 is _pos_1_1, button 24 is _pos_1_25 and
        // button 25 is _pos_2_1.
        const std::string place = "_pos_" + std::to_string(i / 25 + 1) + "_" + std::to_string(i % 25 + 1);
        station.set("Sistemas", "Imagen" + place, host::fromPath(file));
        station.set("Sistemas", "Producto" + place, barcode(i));
        // The alternate tills are tapped by this text, so it must agree with the scripts that
        // click it.
        station.set("Sistemas", "Descrip" + place, "Botón " + std::to_string(i));
    }
    station.saveOrLog();
}

// Runs after dct is primed. The customer is preset as well, so the scripts begin with a scan and
// type no header.
void openShop(qv::Connection& business, qv::Connection& station) {
    bench::fillShop(business, station, products);
    dct->accclientes = dct->accfac = dct->facfacturacion = true;
    dct->valcliente = "C1";
    dct->valvendedor = dct->valdeposito = "01";
    dct->valprecio = 1;
    dct->canautomat = true;
    dct->fechaproceso = qv::Date::today();
}

// `work` has to end where "Salir" can be clicked, with no message or inner window left open.
void atTheTill(const Hook<void(User&)>& work, sales::SaleVariant variant = sales::SaleVariant::pos) {
    play([=] { openTill(tillOf(variant)); },
         [&](User& u) {
             work(u);
             u.click("Salir");
             u.answer("Sí");
         });
}

/** Until the whole screen is painted. */
template <class Work>
double painted(User& u, Work work) {
    return bench::milliseconds([&] { work(), u.shot(""); }, 1);
}

// The clock stops at the first painted picture, inside the script; closing the till is not
// counted.
double openingTime(sales::SaleVariant variant) {
    std::vector<double> times;
    for (int i = 0; i < 5; ++i) {
        const auto start = std::chrono::steady_clock::now();
        atTheTill(
            [&](User& u) {
                u.shot("");
                times.push_back(
                    std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
            },
            variant);
    }
    return median(times);
}

void measureOpening(const std::string& on) {
    bench::figure("till open and painted, 50 photos" + on, openingTime(sales::SaleVariant::pos), "ms", "50");
    // Read from the station file that layOutButtons() has saved, before the clock starts.
    const QuickButtons buttons = QuickButtons::read();
    bench::figure("prices of 50 buttons read" + on, bench::milliseconds([&] { productsOf(buttons); }), "ms", "10");
}

void measureLines(const std::string& on) {
    atTheTill([&](User& u) {
        std::vector<double> lines, editor, totals;
        // One code at a time, each waiting for the picture, all in one sale that grows to 500
        // lines.
        for (int i = 0; i < products; ++i) lines.push_back(painted(u, [&] { u.burst(barcode(i) + "\n"); }));
        bench::figure("scan until painted, median" + on, median({lines.begin(), lines.begin() + 100}), "ms", "20");
        // The last eleven times, of which the middle one belongs to the 495th line.
        bench::figure("  about the 500th line" + on, median({lines.end() - 11, lines.end()}), "ms", "40");
        // Still in the sale of 500 lines. Opening is timed, and closing is not: "Cancelar" leaves
        // the editor, and the first "Salir" leaves the short totals rather than the till.
        for (int i = 0; i < 5; ++i) {
            editor.push_back(painted(u, [&] { u.click("Agregar"); }));
            u.click("Cancelar");
            totals.push_back(painted(u, [&] { u.press(key::Esc); }));
            u.click("Salir");
        }
        bench::figure("editor open and painted" + on, median(editor), "ms", "25");
        bench::figure("short totals open and painted" + on, median(totals), "ms", "25");
    });
}

/** Every hundredth code is unknown, and its message stays open while the scans go on. */
void measureBurst(const std::string& on) {
    atTheTill([&](User& u) {
        std::string scans;
        // The unknown code goes in before products 50, 150, 250, 350 and 450. These five are
        // extra, so the expected number of rows stays 500.
        for (int i = 0; i < products; ++i) scans += (i % 100 == 50 ? "9999999999999\n" : "") + barcode(i) + "\n";
        // The whole burst is sent before any message is answered; the loop after it then closes
        // them until none is left.
        u.burst(scans, 2);
        while (!u.message().empty()) u.answer("Aceptar");
        bench::figure("500 scans, one every 28 ms: lost" + on, products - static_cast<int>(u.rows()), "scans", "0");
        int misplaced = 0;
        // Walks from the last row upwards and expects product i in row i. A lost scan therefore
        // counts for all rows after it: with number 10 missing, the other 489 are out of place.
        for (int i = static_cast<int>(u.rows()) - 1; i >= 0; --i) {
            misplaced += u.row().find(barcode(i)) == std::string::npos;
            u.press(key::Up);
        }
        bench::figure("  out of order" + on, misplaced, "scans", "0");
    });
}

// Scanning and opening the totals lie outside the clock, which covers "Grabar" alone. The till
// must then be ready for another sale, as the callers repeat this in one window.
double sell(User& u, int lines) {
    std::string scans;
    for (int i = 0; i < lines; ++i) scans += barcode(i) + "\n";
    u.burst(scans);
    u.press(key::Esc);
    return bench::milliseconds([&] { u.click("Grabar"); }, 1);
}

void measureSales(const std::string& on) {
    atTheTill([&](User& u) {
        std::vector<double> times;
        for (int i = 0; i < 9; ++i) times.push_back(sell(u, 20));
        bench::figure("20 lines saved, next sale ready" + on, median(times), "ms", "50");
    });
}

void measureDay(const std::string& on) {
    atTheTill([&](User& u) {
        std::vector<double> times;
        double before = 0;
        for (int i = 0; i < 2000; ++i) {
            // The first hundred sales are left to fill what is kept in memory once, so the growth
            // is that of the remaining 1,900.
            if (i == 100) before = megabytesInUse();
            times.push_back(sell(u, 2));
        }
        bench::figure("2,000 sales: memory grows by" + on, megabytesInUse() - before, "MB", "5");
        // Compared with the last hundred, this shows whether saving slows down as the day goes on.
        bench::figure("  the first hundred" + on, median({times.begin(), times.begin() + 100}), "ms");
        bench::figure("  the last hundred" + on, median({times.end() - 100, times.end()}), "ms");
    });
}

constexpr std::pair<sales::SaleVariant, const char*> alternates[] = {
    {sales::SaleVariant::earlierPos, "wide alternate"},
    {sales::SaleVariant::newPrintingPosCompact, "compact alternate"}};

void measureAlternates(const std::string& on) {
    for (const auto& [variant, name] : alternates) {
        // The brackets join the text and `on` first, since two plain character pointers cannot be
        // added.
        bench::figure(name + (" open and painted" + on), openingTime(variant), "ms", "50");
        std::vector<double> taps;
        const auto tap = [&](User& u) {
            // Forty taps on the first twenty buttons, which all lie on the first page, so no page
            // is turned.
            for (int i = 0; i < 40; ++i)
                taps.push_back(painted(u, [&] { u.click("Botón " + std::to_string(i % 20)); }));
        };
        atTheTill(tap, variant);
        bench::figure("  tap until painted, median" + on, median(taps), "ms", "20");
    }
}

void measureAlternatesDay(const std::string& on) {
    for (const auto& [variant, name] : alternates) {
        // Set inside the script while the till is still open, and reported after it has closed.
        double growth = 0;
        const auto sellAllDay = [&](User& u) {
            double before = 0;
            for (int i = 0; i < 2000; ++i) {
                if (i == 100) before = megabytesInUse();
                u.click("Botón 0");
                u.click("Totalizar");
                u.click("Grabar");
            }
            growth = megabytesInUse() - before;
        };
        atTheTill(sellAllDay, variant);
        bench::figure(name + (", 2,000 sales: memory grows by" + on), growth, "MB", "5");
    }
}

void measureRequests() {
    fiscal::FiscalInvoice invoice;
    // 200 equal lines; each run writes the request and reads it back, so the figure holds both
    // directions.
    invoice.items.assign(200, {"1",
                               barcode(0),
                               "Harina de maíz",
                               "0",
                               "3",
                               "12.5",
                               "12",
                               "2",
                               "16",
                               "-0.5",
                               {"", "", "", "", ""},
                               "UND",
                               true,
                               {"S1", "S2"}});
    for (const fiscal::Layout layout : {fiscal::Layout::B, fiscal::Layout::E})
        bench::figure(
            std::string("request of 200 lines written and read, ") + (layout == fiscal::Layout::B ? "B" : "E"),
            bench::milliseconds([&] { fiscal::readInvoice(write(invoice, layout)); }), "ms", "5");
}

void onBothDatabases(std::initializer_list<void (*)(const std::string&)> measures) {
    // Comes first, so that the station file is remembered before the buttons are written into it
    // and restored after the databases have closed.
    const BorrowedStation borrowed;
    layOutButtons(borrowed.photos);
    for (const qv::Dialect dialect : {qv::Dialect::sqlite, qv::Dialect::mariadb}) {
        // Made anew for each dialect, so no sales are carried from one to the other.
        const tests::Database shared(bench::durableServer(dialect)), own(qv::Dialect::sqlite);
        const auto business = shared.open(), station = own.open();
        qv::Stores& stores = qv::Session::current().stores;
        stores.business = business.get();
        // The photos and the station file serve both rounds; the stores are set again in each,
        // ahead of priming and filling.
        stores.station = stores.work = station.get();
        glo->prime();
        dct->prime();
        openShop(*business, *station);
        for (const auto measure : measures) measure(dialect == qv::Dialect::sqlite ? ", SQLite" : ", MariaDB");
        // The connections end with this round, and the stores must not keep pointers to them.
        stores = {};
    }
}

// The four share one shop per dialect and run in this order, so the burst meets a database that
// already holds the saved sales.
const bench::Part till("till", [] { onBothDatabases({measureOpening, measureLines, measureSales, measureBurst}); });
// A part of its own, as 2,000 sales on each database take far longer than the other figures.
const bench::Part day("till-day", [] { onBothDatabases({measureDay}); });
const bench::Part others("alternate-tills", [] {
    // Outside onBothDatabases(), because the dialect makes no difference to it.
    measureRequests();
    onBothDatabases({measureAlternates});
});
const bench::Part othersDay("alternate-tills-day", [] { onBothDatabases({measureAlternatesDay}); });

}  // namespace
