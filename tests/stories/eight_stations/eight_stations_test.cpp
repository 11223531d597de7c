// Eight stations of one shop sell, take back, collect, charge and deposit at once, and are killed at any moment.
#include <gtest/gtest.h>

#include <iostream>
#include <map>
#include <optional>
#include <thread>

#include "data/company/company.h"
#include "data/documents/kinds.h"
#include "data/products/serial_ledger.h"
#include "data/tables/cajam.h"
#include "data/users/passwords.h"
#include "data/users/store.h"
#include "runtime/store/view.h"
#include "tests/stories/eight_stations/station.h"
#include "tests/stories/new_shop.h"
#include "tests/stories/shop_sums/shop_sums.h"
#include "tests/support/shop.h"
#include "tests/support/stock_room.h"
#include "tests/system/system.h"

using qv::Number;
using shop::docKind::customerOrder;
using std::chrono::milliseconds, std::chrono::seconds, std::chrono::steady_clock;
using tests::agree, tests::goods, tests::Journal, tests::numberFrom, tests::television, tests::warehouses;

namespace {

const auto* const program = testing::AddGlobalTestEnvironment(new tests::MainProgram("eight_stations"));

const qv::Date today(2026, 3, 10);
constexpr int stationCount = 8;

std::string cashierOf(int station) { return "CAJA" + std::to_string(station); }

/** A shop with plenty of goods, and a cashier and a file of its own for each station. */
class EightStations : public testing::Test {
  protected:
    EightStations();

    void workAtOnce(unsigned seed, steady_clock::time_point end);
    void expectNoFaultTold() const;
    std::string wrongNumbers() const;

    // All stations write to this one file, and the test reads it when they have ended.
    std::filesystem::path journal() const { return folder_.path / "journal"; }

    tests::NewShop shop_{qv::Dialect::mariadb, "pais=507\nEstacion=01\nIVAA=16\nIVAB=8\nIVAC=31\n"};
    ParameML first_;  // the company, with its counters before the first document

  private:
    void setUpCompany();
    void work(int station, int run, unsigned seed, steady_clock::time_point end);
    // The file belongs to the station, not to a run: a program started again finds what the killed
    // one left in it.
    std::unique_ptr<qv::Connection> openStation(int station) const {
        return qv::openFile((folder_.path / cashierOf(station)).string());
    }

    tests::Folder folder_;
};

EightStations::EightStations() {
    const std::string owner = shop::firstUser().code;
    shop_.signIn(today, owner);
    setUpCompany();
    tests::addGoodsAndCustomers();
    shop_.signIn(today, owner);
    for (const char* warehouse : warehouses) {
        std::vector<tests::stockRoom::Item> items;
        // A million of each, so that sales do not run short; a refusal for lack of stock would
        // count as a fault.
        for (const char* code : goods) items.push_back({code, 1'000'000});
        EXPECT_EQ(tests::stockRoom::record(shop::inventory::stockKind::charge(), warehouse, items).refused, "");
    }
    for (int station = 1; station <= stationCount; ++station) {
        EXPECT_EQ(copyUser(shop_.user, cashierOf(station)).why(), "");
        const auto own = openStation(station);
        // Tables of the other places are left out of the station's own file.
        for (const qv::Table* table : qv::allTables())
            if (table->place == qv::Place::station || table->place == qv::Place::work) qv::createTable(*own, *table);
    }
}

void EightStations::setUpCompany() {
    ParameML par = shop::company();
    // The last day of the month before: 10 March less 10 days is 28 February.
    par.feccierre = today - today.dayOfMonth();
    par.nombre = "Ferretería El Tornillo";
    par.ctavenimp = "IVA", par.ctavendes = "DESCUENTOS", par.ctavendev = "DEVOLUCIONES", par.ctavencaja = "CAJA";
    par.ctainvcon = "VENTAS CONTADO", par.ctainvcre = "VENTAS CREDITO";
    par.ctasercon = "SERVICIOS CONTADO", par.ctasercre = "SERVICIOS CREDITO";
    qv::update(par);
    // Kept before the goods are charged into stock, so the numbers of those charges are checked
    // too.
    first_ = par;
}

/** Runs in a process of its own, which leaves the connections that it has inherited untouched. */
void EightStations::work(int station, int run, unsigned seed, steady_clock::time_point end) {
    const auto business = shop_.connect(), own = openStation(station);
    qv::Stores stores;
    stores.business = business.get();
    stores.station = stores.work = own.get();
    qv::useStores(&stores);
    // Nobody starts the program again before the server has ended what the killed one had sent: the lock waits for that.
    business->execute("DO GET_LOCK(CONCAT(DATABASE(), '" + cashierOf(station) + "'), 60)");
    shop_.signIn(today, cashierOf(station));
    Journal told(journal());
    tests::Station till("E" + std::to_string(station) + "-", std::to_string(run), seed, told);
    // What a killed run left half done is settled before new work begins.
    till.finishWhatTheLastRunLeft();
    till.workUntil(end);
    // A failed expectation is known only to this process. The exception ends it with a fault that
    // the waiting parent can see.
    if (HasFailure()) throw std::runtime_error(cashierOf(station) + " met a fault");
}

// Starts all stations, then kills and restarts one after another until the time is up, and waits
// for the last run of each.
void EightStations::workAtOnce(unsigned seed, steady_clock::time_point end) {
    // The seed fixes what is drawn, but not how the processes overlap, so two runs with one seed
    // can still differ.
    std::mt19937 dice(seed);
    std::array<std::optional<tests::Child>, stationCount> stations;
    int runs = 0;
    const auto start = [&](std::size_t index) {
        const unsigned own = dice();
        // Counted over all stations, so no two runs share a number: the first eight get 1 to 8,
        // the first restart gets 9.
        ++runs;
        stations[index].emplace([&] { work(static_cast<int>(index) + 1, runs, own, end); });
    };
    for (std::size_t i = 0; i < stationCount; ++i) start(i);
    for (;;) {
        std::this_thread::sleep_for(milliseconds(dice() % 800));
        // Looked at after the pause, because a station may end by itself once the time is up and
        // could no longer be killed.
        if (steady_clock::now() >= end) break;
        const std::size_t index = dice() % (stationCount / 2);  // the others work without a break
        EXPECT_TRUE(stations[index]->kill()) << "it had ended by itself";
        start(index);
    }
    for (auto& station : stations) EXPECT_TRUE(station->finishes());
}

/** A user may be told that another station was faster, and nothing else. */
void EightStations::expectNoFaultTold() const {
    struct Times {
        int saved = 0, refused = 0, longest = 0;
    };
    std::map<std::string, Times> works;
    for (const Journal::Entry& entry : Journal::read(journal())) {
        Times& times = works[entry.work];
        ++(entry.refusal.empty() ? times.saved : times.refused);
        times.longest = std::max(times.longest, entry.milliseconds);
        // The first letter is left out so that both "Otra" and "otra" match.
        const bool faster = entry.refusal.find("tra estación") != std::string::npos;
        const bool busy = entry.refusal.find("tra estación está usando") != std::string::npos;  // it gave up waiting
        // Being slower than another station is accepted; giving up while it holds something is
        // not, although that text matches both searches.
        if (!entry.refusal.empty() && (!faster || busy)) ADD_FAILURE() << entry.work << ": " << entry.refusal;
    }
    for (const auto& [work, times] : works) {
        // Work that was refused every time would prove nothing.
        EXPECT_GT(times.saved, 0) << work;
        std::cout << work << ": " << times.saved << " saved, " << times.refused << " refused, the longest took "
                  << times.longest << " ms\n";
    }
}

/** "FAC 12: 0 times" for each number that a counter has given and that not exactly one document has. */
std::string EightStations::wrongNumbers() const {
    constexpr auto receipt = "CxC";  // as the register names the one movement of each
    // Each kind of document with the counter that holds its next number.
    const std::pair<const char*, std::int32_t ParameML::*> counters[] = {
        {shop::docKind::invoice, &ParameML::nroinifac},
        {shop::docKind::invoiceReturn, &ParameML::nro_nc_dev_ventas},
        {shop::docKind::charge, &ParameML::nroinicar},
        {shop::docKind::transfer, &ParameML::nroinitras},
        {shop::docKind::customerAdvance, &ParameML::nroininc},
        {receipt, &ParameML::nroinirec}};
    std::map<std::pair<std::string, int>, int> times;
    CpdocuML cpd;
    // atoi drops leading zeros, so the text of a number can be compared with its counter.
    for (qv::View documents(cpd); documents.next();) ++times[{cpd.tiptran.str(), std::atoi(cpd.numref.c_str())}];
    CajaM cam;
    for (qv::View movements(cam); movements.next();)
        if (cam.tiptran == receipt) ++times[{receipt, std::atoi(cam.numref.c_str())}];
    const ParameML now = shop::company();
    std::string wrong;
    for (const auto& [kind, next] : counters)
        for (int number = std::max(first_.*next, 1); number < now.*next; ++number)
            if (const int count = times[{kind, number}]; count != 1)
                wrong += std::string(kind) + " " + std::to_string(number) + ": " + std::to_string(count) + " times\n";
    return wrong;
}

using Places = std::map<std::string, int>;

/** In how many warehouses each television is. */
Places televisionsOnHand() {
    Places places;
    for (const char* warehouse : warehouses)
        for (const std::string& serial : shop::serialsOnHand(television, warehouse)) ++places[serial];
    return places;
}

/** In how many it should be, by the documents that name it. */
Places televisionsByDocuments() {
    // A charge or a return brings a television in and an invoice takes it out: charged, sold and
    // returned gives 1 - 1 + 1 = 1. Other documents, such as transfers, do not change the count.
    Places places;
    CpdocuML cpd;
    DetSeriales des;
    qv::View serials(des);
    for (serials.join(cpd, {{cpd.control, des.control}}); serials.next();) {
        int& count = places[des.serial.str()];
        if (cpd.tiptran == shop::docKind::invoice) --count;
        if (cpd.tiptran == shop::docKind::charge || cpd.tiptran == shop::docKind::invoiceReturn) ++count;
    }
    // televisionsOnHand has no entry for one that is sold, so zeros must go before the maps are
    // compared. A negative count stays and shows up as a difference.
    std::erase_if(places, [](const auto& place) { return !place.second; });
    return places;
}

void expectEveryLineToHaveItsDocument() {
    tests::Amounts ordered;
    DetMovML det;
    CpdocuML cpd;
    qv::View lines(det);
    for (lines.join(cpd, {{cpd.control, det.control}}); lines.next();) {
        // The join keeps a line whose document is missing and leaves the document empty, which
        // would be the trace of a sale cut off halfway.
        EXPECT_FALSE(cpd.control.empty()) << "nobody was offered " << det.control.str();
        if (cpd.tiptran == customerOrder) ordered[det.codpro.str()] = ordered[det.codpro.str()] + det.cantidad;
    }
    // The stock reserved for a product must be the sum of its customer orders, and zero if it has
    // none.
    for (const char* code : goods)
        EXPECT_EQ(Number(Shop::stored(code).canreservada).plain(), ordered[code].plain()) << code;
}

}  // namespace

TEST_F(EightStations, LeaveSumsThatAgreeAlthoughSomeAreKilled) {
    const auto seed = static_cast<unsigned>(numberFrom("QUORVIS_RANDOM_SEED", 1));
    // Returns when all stations have ended, so the sums below are read while nobody writes.
    workAtOnce(seed, steady_clock::now() + seconds(numberFrom("QUORVIS_STATIONS_SECONDS", 4)));
    expectNoFaultTold();
    // The deposits are compared over the whole of March, the sales and the money over the one day.
    const shop::reports::DateRange days{today, today}, month{today - today.dayOfMonth() + 1, qv::Date(2026, 3, 31)};
    for (const tests::Sum& sum : {tests::salesOf(days), tests::moneyOf(days), tests::debts(), tests::advances(),
                                  tests::deposits(month), tests::stockSince(days)})
        EXPECT_TRUE(agree(sum));
    EXPECT_EQ(wrongNumbers(), "");
    EXPECT_EQ(televisionsOnHand(), televisionsByDocuments());
    expectEveryLineToHaveItsDocument();
}
