/*
 * Lets several stations write stock documents into one shared database at the same time and checks
 * what they leave behind. The tests hand their work to atOnce, which runs it in child processes
 * that share the business store but have a station store of their own. Once the children have
 * finished, the test reads the database: stock must equal the sum of the stored lines, numbers
 * must have no gaps, and a serial may be taken once.
 */
#include <algorithm>
#include <deque>
#include <map>
#include <random>
#include <set>

#include "data/company/numbers.h"
#include "runtime/store/view.h"
#include "tests/support/shop.h"
#include "tests/support/stock_room.h"
#include "tests/system/system.h"

using qv::Number;
using namespace shop::inventory;
using namespace tests::stockRoom;

namespace {

constexpr const char* goods[] = {"P1", "P2", "P3"};

/** Tills and storekeepers who work on the same products at once, each in a process of its own. */
class StockStory : public Shop {
  protected:
    StockStory() {
        signInStorekeeper();
        // The opening 1000 pieces lie in warehouse 01 without a stored line, so the first test
        // adds them to what the lines tell.
        for (const char* code : goods) add(product(code, 10, 1000));
        InventML inv = product("TV", 500, 0);
        inv.usaserial = true;
        qv::insert(inv);
    }

    void atOnce(int count, const std::function<void(int station)>& work) {
        // Waiting is left to a second loop, since waiting in the first would run the stations one
        // after another.
        std::deque<tests::Child> stations;
        for (int i = 0; i < count; ++i)
            stations.emplace_back([&] {
                const auto shared = database.open(), own = qv::openFile(":memory:");
                qv::Stores mine;
                mine.business = shared.get();
                mine.station = own.get();
                qv::useStores(&mine);
                createTables(*own, qv::Place::station);
                work(i);
            });
        for (tests::Child& one : stations) EXPECT_TRUE(one.finishes());
    }

    static void sell(SaleKind kind, const std::vector<Item>& items) {
        Draft draft(kind, rules());
        draft.rules.usesRegister = draft.rules.sourceInvoice = false;
        welcome(draft);
        for (const Item& item : items) draft.put(typed(draft, item.product, item.quantity));
        if (const SavedSale sale = saveSale(draft); !sale) throw std::runtime_error(sale.refused);
    }
};
ON_BOTH_DATABASES(StockStory);

}  // namespace

TEST_P(StockStory, StockFollowsTheStoredLinesWhoeverWritesAtOnce) {
    constexpr int each = 12;
    atOnce(6, [](int station) {
        std::mt19937 any(static_cast<unsigned>(station));
        for (int i = 0; i < each; ++i) {
            std::vector<Item> items;
            for (const char* code : goods) items.push_back({code, static_cast<int>(any() % 5 + 1)});
            std::ranges::shuffle(items, any);
            if (station >= 4) {
                sell(station == 4 ? SaleKind::invoice : SaleKind::returned, items);
                continue;
            }
            // Stations 0 and 1 alternate in opposite step, with 6 charges and 6 discharges from
            // each, so there are 12 of either kind. Stations 2 and 3 add 24 transfers.
            const StockKind& single = (i + station) % 2 ? stockKind::charge() : stockKind::discharge();
            const char* const warehouses[] = {"01", "02", "01>02", "02>01"};
            const SavedStock saved = record(station < 2 ? single : stockKind::transfer(), warehouses[station], items);
            if (!saved) throw std::runtime_error(saved.refused);
        }
    });
    std::map<std::string, Number> moved;  // by product and warehouse
    DetMovML det;
    for (qv::View lines(det); lines.next();) {
        // A transfer of 3 P1 from 01 to 02 takes 3 from "P101" and adds 3 to "P102". For a return
        // just the receiving side counts.
        const bool returned = det.tiptran == "DEVxFAC";
        if (!returned) moved[det.codpro + det.codalent] = moved[det.codpro + det.codalent] - det.cantidad;
        moved[det.codpro + det.codalrec] = moved[det.codpro + det.codalrec] + det.cantidad;
    }
    for (const std::string code : goods)
        EXPECT_EQ(holdings(code), (moved[code + "01"] + 1000).plain() + "|" + moved[code + "02"].plain());
    std::map<std::string, std::set<std::string>> numbers;
    CpdocuML cpd;
    for (qv::View headers(cpd); headers.next();) EXPECT_TRUE(numbers[cpd.tiptran].insert(cpd.numref).second);
    // Numbers 5 to 16 give 16 - 5 + 1 = 12, and a gap would make the span larger than the count.
    // The set sorts text, so its last entry is sure to be the highest number only if all have the
    // same length.
    for (const auto& [kind, count] : {std::pair("CAR", each), {"DES", each}, {"TRA", 2 * each}}) {
        ASSERT_EQ(static_cast<int>(numbers[kind].size()), count) << kind;
        EXPECT_EQ(std::stoi(*numbers[kind].rbegin()) - std::stoi(*numbers[kind].begin()) + 1, count) << kind;
    }
}

// Four stations make 20 attempts at 5 serials for each kind. The counter may move by just 5, so a
// refused attempt must use up no number. The charge comes first, because the transfer needs the
// serials in 01.
TEST_P(StockStory, OneSerialIsChargedOnceAndTransferredOnce) {
    for (const StockKind* kind : {&stockKind::charge(), &stockKind::transfer()}) {
        const int before = comingNumber(kind->counter);
        atOnce(4, [&](int) {
            for (int i = 1; i <= 5; ++i) {
                const SavedStock saved = record(*kind, "01>02", {{"TV", 1, {"T" + std::to_string(i)}}});
                if (!saved && saved.refused.find("El serial T") == std::string::npos)
                    throw std::runtime_error(saved.refused);
            }
        });
        EXPECT_EQ(comingNumber(kind->counter) - before, 5);
        EXPECT_EQ(holdings("TV"), kind->transfers() ? "0|5 T1 T2 T3 T4 T5" : "5 T1 T2 T3 T4 T5|0");
    }
}
