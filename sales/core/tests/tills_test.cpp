
/*
 * Lets several tills, each in a process of its own, sell on one shared database at once, and
 * checks that stock, counters and money still agree. The fixture stocks five products; race lines
 * four processes up before saving and counts the saves by the counter's advance, while sell writes
 * random invoices and expectWholeDocuments adds the stored rows up again. Each child builds its
 * Station first, because that registers the stores of its process, and the parent checks results
 * only after the children have finished.
 */
#include <deque>
#include <map>
#include <random>
#include <set>
#include <thread>

#include "data/company/numbers.h"
#include "data/tables/cajam.h"
#include "data/tables/hispro.h"
#include "sales/core/copy.h"
#include "tests/support/shop.h"
#include "tests/system/system.h"

using qv::Number;

namespace shop::sales {

namespace {

class Tills : public Shop {
  protected:
    // Each product starts at price 10 with 1000 in stock, and the sums expected further down count
    // on both numbers.
    Tills() {
        for (const char* code : products) add(product(code, 10, 1000));
    }

    /** The connections of a till in a process of its own. */
    struct Station {
        explicit Station(const tests::Database& database) : business(database.open()) {
            stores.business = business.get();
            stores.station = own.get();
            qv::useStores(&stores);
            createTables(*own, qv::Place::station);
        }
        // The body runs before the members are destroyed, so the stores are withdrawn while both
        // connections still exist.
        ~Station() { qv::useStores(nullptr); }
        const std::unique_ptr<qv::Connection> business, own = qv::openFile(":memory:");
        qv::Stores stores;
    };

    /** Four tills prepare a document each and save it at the same moment. Answers how many were saved. */
    int race(const std::function<void(Draft&, int till)>& prepare, SaleKind kind = SaleKind::invoice) {
        constexpr int count = 4;
        // A fresh folder for each race: the tills wait for exactly four entries in it, so a
        // leftover one would spoil the count.
        const tests::Folder ready;
        const int before = comingNumber(kindOf(kind).counter);
        // A deque builds each Child in place and does not move it when it grows, as a vector
        // would.
        std::deque<tests::Child> tills;
        for (int i = 0; i < count; ++i)
            tills.emplace_back([&] {
                const Station station(database);
                Draft draft(kind, rules());
                prepare(draft, i);
                std::filesystem::create_directory(ready.path / std::to_string(i));
                // Holds each till until all four have prepared their document, so that the saves
                // collide. After 20000 waits of at least 1 ms, some 20 seconds, it goes on anyway,
                // so one that died does not block the rest.
                for (int tries = 0; tries < 20000; ++tries) {
                    if (std::distance(std::filesystem::directory_iterator(ready.path), {}) == count) break;
                    std::this_thread::sleep_for(std::chrono::milliseconds(1));
                }
                const SavedSale sale = saveSale(draft, {.orders = SaleAnswers::Consume::consume});
                // Losing is a normal end here: the goods or the document were used up, or another
                // station came first. Any other refusal or open question is thrown with its text.
                const bool faster = sale.ask == SavedSale::aboutUsedUp || sale.refused.starts_with("Otra estación");
                if (!sale && !faster) throw std::runtime_error(sale.refused + sale.question);
            });
        for (tests::Child& till : tills) EXPECT_TRUE(till.finishes());
        return comingNumber(kindOf(kind).counter) - before;
    }

    /** A till that sells popular products in any order. */
    static void sell(const tests::Database& database, int sales, SaleVariant variant) {
        const Station station(database);
        std::mt19937 any(std::random_device{}());
        Draft draft(SaleKind::invoice, rules());
        // Replaces the switches alone; the other rules stay as rules() gave them.
        static_cast<SaleSwitches&>(draft.rules) = switchesOf(variant);
        while (sales-- > 0) {
            draft.begin();
            welcome(draft);
            // Always four lines, even where a product repeats, because expectWholeDocuments looks
            // for four in each invoice. The quantities run from 1 to 3.
            for (int line = 0; line < 4; ++line)
                draft.put(typed(draft, products[any() % std::size(products)], 1 + static_cast<int>(any() % 3)));
            Payment payment(draft);
            if (const SavedSale sale = saveSale(draft); !sale) throw std::runtime_error(sale.refused);
        }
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
        // The first invoice takes number 100, so 36 invoices leave the counter at 136 and the last
        // number at 000135. A number used up without its invoice would put the counter ahead.
        EXPECT_EQ(par.nroinifac, 100 + count);
        EXPECT_EQ(*numbers.rbegin(), "000" + std::to_string(99 + count));
        for (const char* code : products) {
            // For a product that nobody sold, sold[code] creates a zero, so its stock must still
            // be 1000.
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
        // The customer's debit and, below, the cash collected must both equal the sum of the
        // invoices; a till killed halfway may not leave one without the others.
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
    for (const SaleVariant variant : {SaleVariant::invoices, SaleVariant::pos, SaleVariant::earlierPos})
        tills.emplace_back([&] { sell(database, 12, variant); });
    for (int i = 0; i < 6; ++i) {  // killed at any moment, again and again
        // A million sales do not end in time: the child is destroyed at the end of each pass, in
        // the middle of its work.
        const tests::Child till([&] { sell(database, 1000000, SaleVariant::newPrintingPosCompact); });
        // The waits grow from 60 to 175 ms, so that the tills die at different points of a sale.
        std::this_thread::sleep_for(std::chrono::milliseconds(60 + 23 * i));
    }
    for (tests::Child& till : tills) EXPECT_TRUE(till.finishes());
    // Three tills with 12 sales each make 36; the killed ones add whatever they had completed,
    // hence "at least".
    EXPECT_GE(expectWholeDocuments(), 36);
}

TEST_P(Tills, OnlyOneOfThemSellsADocumentThatAllHaveTakenUp) {
    const std::pair<SaleKind, Source> sources[] = {{SaleKind::held, Source::held},
                                                   {SaleKind::deliveryNote, Source::deliveryNote},
                                                   {SaleKind::order, Source::order}};
    // Each round takes 2 of A out of stock once, so the stock must read 998, 996 and then 994.
    for (int left = 1000; const auto& [kind, source] : sources) {
        SCOPED_TRACE(kindOf(kind).tiptran);
        Draft first(kind == SaleKind::held ? SaleKind::invoice : kind, rules());
        welcome(first);
        for (const char* code : {"B", "A"}) first.put(typed(first, code, 2));
        CpdocuML cpd;
        cpd.control = (kind == SaleKind::held ? holdSale(first) : saveSale(first)).control;
        ASSERT_TRUE(qv::get(cpd));
        // All four copy the same stored document and only one save may count. The capture gives
        // the lambda its own copy of source, which is a structured binding.
        EXPECT_EQ(race([&, source = source](Draft& draft, int) {
                      copyDocument(draft, cpd, source, false);
                      Payment payment(draft);
                  }),
                  1);
        EXPECT_EQ(Number(stored("A").existencia), left -= 2);
        EXPECT_EQ(Number(stored("A").canreservada), 0);
    }
}

TEST_P(Tills, ADocumentEndsWhenEachOfThemSellsOneOfItsLines) {
    for (const auto& [kind, source] :
         {std::pair(SaleKind::deliveryNote, Source::deliveryNote), std::pair(SaleKind::order, Source::order)}) {
        Draft first(kind, rules());
        welcome(first);
        for (const char* code : {"A", "B", "C", "D"}) first.put(typed(first, code, 1));
        CpdocuML cpd;
        cpd.control = saveSale(first).control;
        ASSERT_TRUE(qv::get(cpd));
        // Till 0 keeps only A, till 1 only B and so on, so no two want the same line and all four
        // saves must succeed.
        const auto oneLine = [&, source = source](Draft& draft, int till) {
            copyDocument(draft, cpd, source, false);
            // Walks a copy, because remove changes the draft's lines during the loop.
            for (const Line& line : std::vector(draft.lines()))
                if (line.det.codpro != products[till]) draft.remove(line.det.fechora.str());
            Payment payment(draft);
        };
        EXPECT_EQ(race(oneLine), 4);
        // With its last line sold, the source must be either gone or marked as devuelta.
        EXPECT_TRUE(!qv::get(cpd) || cpd.devuelta) << cpd.tiptran.str() << " is still offered";
    }
}

TEST_P(Tills, OnlyOneOfThemTakesAPhoneBack) {
    InventML phone = product("TEL", 100, 0);
    phone.usaserial = true;
    add(std::move(phone));
    int back = 0;
    for (const bool recovered : {false, true}) {
        SCOPED_TRACE(recovered ? "after a crash" : "typed now");
        const auto takeBack = [&](Draft& draft, int till) {
            // Declared outside the choice so that first can refer to it until takeBack ends. In
            // the second round the return is typed here and then taken up by the other draft
            // through resume.
            Draft typedBefore(SaleKind::returned, rules());
            Draft& first = recovered ? typedBefore : draft;
            welcome(first);
            Line line = typed(first, "TEL", 1);
            line.serials = {recovered ? "S2" : "S1"};
            first.put(line);
            if (recovered) draft.resume(first.control());
            // Odd tills return the phone to 01 and even ones to 02, so the same serial is claimed
            // for two warehouses. The check adds both stocks, as either may win: 1 after the first
            // round, 2 after the second.
            draft.cpd.codalent = till % 2 ? "01" : "02";
            Payment payment(draft);
        };
        EXPECT_EQ(race(takeBack, SaleKind::returned), 1);
        EXPECT_EQ(stored("TEL").existencia + stored("TEL").existencia2, ++back);
    }
}

TEST_P(Tills, TogetherTheyUseNoMoreThanTheCustomersAdvances) {
    CpdocuML note;
    note.control = "ANTICIPO", note.tipreg = 1, note.codigo = "C1", note.tiptran = "N/CxP/A";
    note.montotot = note.montosal = 25;
    qv::insert(note);
    ProCliML pro;
    pro.tipreg = 1, pro.codigo = "C1";
    ASSERT_TRUE(qv::get(pro));
    // The advance of 25 stands both in the note's balance and in the customer's sum, and the sales
    // must lower the two together.
    qv::adjust(pro, {{pro.anticipos, 25}});
    EXPECT_EQ(race([](Draft& draft, int) {
                  welcome(draft);
                  draft.put(typed(draft, "A", 1));
                  Payment payment(draft);
                  // Moves the amount from montoefe to montopa, so that the sale draws on the
                  // advance.
                  std::swap(draft.cpd.montopa, draft.cpd.montoefe);
              }),
              2);
    ASSERT_TRUE(qv::reread(pro) && qv::reread(note));
    // Each sale costs 11.60, so two use 23.20 of the 25 and leave 1.80, too little for a third.
    EXPECT_EQ(pro.anticipos.text() + " " + note.montosal.text(), "1.80 1.80");
}

ON_BOTH_DATABASES(Tills);

}  // namespace shop::sales
