
#include <deque>
#include <map>
#include <random>
#include <set>
#include <thread>

#include "data/tables/cajam.h"
#include "data/tables/hispro.h"
#include "sales/core/tests/shop.h"
#include "tests/system/system.h"

using qv::Number;

namespace {

class Tills : public Shop {
  protected:
    Tills() {
        for (const char* code : products) add(product(code, 10, 1000));
    }

    /** A till of its own that sells popular products in any order. */
    static void sell(const tests::Database& database, int sales) {
        const std::unique_ptr<qv::Connection> business = database.open(), own = qv::openFile(":memory:");
        qv::Stores stores;
        stores.business = business.get();
        stores.station = own.get();
        qv::useStores(&stores);
        createTables(*own, qv::Place::station);
        std::mt19937 any(std::random_device{}());
        Draft draft(SaleKind::invoice, rules());
        while (sales-- > 0) {
            draft.begin();
            welcome(draft);
            for (int line = 0; line < 4; ++line)
                draft.put(typed(draft, products[any() % std::size(products)], 1 + static_cast<int>(any() % 3)));
            Payment payment(draft);
            if (const SavedSale sale = saveSale(draft); !sale) throw std::runtime_error(sale.refused);
        }
        qv::useStores(nullptr);
    }

    /** Counter = documents, stock moved = lines sold, and everybody's sums agree. */
    static int expectWholeDocuments() {
        std::set<std::string> numbers;
        std::map<std::string, Number> sold;
        Number total, collected;
        CpdocuML cpd;
        cpd.tiptran = "FAC";
        cpd.tipreg = 1;
        for (const CpdocuML& invoice : rowsOf(cpd, CpdocuML::keycpd12, 2)) {
            numbers.insert(invoice.numref.str());
            total = total + invoice.montotot;
            EXPECT_EQ(documentsOf(invoice.control.str()).size(), 2u);
            DetMovML det;
            det.control = invoice.control;
            const std::vector<DetMovML> lines = rowsOf(det, DetMovML::keydet01, 1);
            EXPECT_EQ(lines.size(), 4u);
            for (const DetMovML& line : lines) sold[line.codpro.str()] = sold[line.codpro.str()] + line.cantidad;
        }
        const int count = static_cast<int>(numbers.size());
        ParameML par;
        par.control = 1;
        qv::get(par);
        EXPECT_EQ(par.nroinifac, 100 + count);
        EXPECT_EQ(*numbers.rbegin(), "000" + std::to_string(99 + count));
        for (const char* code : products) {
            EXPECT_EQ(Number(stored(code).existencia), 1000 - sold[code]) << code;
            HisPro month;
            month.anioh = 2026;
            month.mesh = 3;
            month.codpro = code;
            qv::get(month);
            EXPECT_EQ(Number(month.canventa), sold[code]) << code;
        }
        ProCliML pro;
        pro.tipreg = 1;
        pro.codigo = "C1";
        qv::get(pro);
        EXPECT_EQ(Number(pro.montodeb), total);
        CajaM cam;
        cam.codcaja = "CAJA1";
        for (const CajaM& row : rowsOf(cam, CajaM::keycajm03, 1)) collected = collected + row.montocobrado;
        EXPECT_EQ(collected, total);
        return count;
    }

    static constexpr const char* products[] = {"A", "B", "C", "D", "E"};
};

}  // namespace

TEST_P(Tills, SellTheSameGoodsAtOnceAndLeaveWholeDocumentsWhenKilled) {
    std::deque<tests::Child> tills;
    for (int i = 0; i < 3; ++i) tills.emplace_back([&] { sell(database, 12); });
    for (int i = 0; i < 6; ++i) {  // killed at any moment, again and again
        const tests::Child till([&] { sell(database, 1000000); });
        std::this_thread::sleep_for(std::chrono::milliseconds(60 + 23 * i));
    }
    for (tests::Child& till : tills) EXPECT_TRUE(till.finishes());
    EXPECT_GE(expectWholeDocuments(), 36);
}

ON_BOTH_DATABASES(Tills);
