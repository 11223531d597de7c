// A month of sales, returns and receipts drawn by chance: every part of the program tells the same sums. For another month,
// set QUORVIS_RANDOM_SEED.
#include <cstdlib>
#include <random>

#include "data/tables/tiposdevolucion.h"
#include "receivables/rules/receipt.h"
#include "sales/core/copy.h"
#include "sales/core/goods_return.h"
#include "sales/fiscal/issued_document.h"
#include "tests/stories/shop_sums/shop_sums.h"
#include "tests/support/books.h"
#include "tests/support/hardware_store.h"
#include "tests/support/stock_room.h"
#include "tests/support/till.h"

using qv::Number;
using tests::agree;

namespace {

constexpr const char* goods[] = {"CABLE", "PINTURA", "LICOR", "SEMILLA", "CLAVO", "KIT"};

class RandomMonth : public Till {
  protected:
    RandomMonth() {
        createTheOthers();
        tests::Books().setUp(false, true);
        setCompany([](ParameML& par) { par.maskdeccant = "@n-12.3"; });
        dct->actpagcxc = dct->actnccxc = dct->usacaja = true;
        TiposDevolucion reason;
        reason.coddev = reason.nombre = "MD";
        add(std::move(reason));
        tests::addHardwareStore();
        add(product("CLAVO", Number::of("0.07"), 0));
        tests::stockRoom::signInStorekeeper();
        for (const char* code : goods)
            if (std::string_view(code) != "KIT")
                tests::stockRoom::record(inventory::stockKind::charge(), "01", {{code, 900}});
    }

    void step() {
        switch (below(10)) {
            case 0:
                return deliver();
            case 1:
                return moveStock();
            case 2:
            case 3:
                return takeBack();
            case 4:
            case 5:
                return collect();
            default:
                return sell();
        }
    }

    int below(int limit) { return static_cast<int>(chance_() % static_cast<unsigned>(limit)); }
    template <class T, std::size_t n>
    const T& oneOf(const T (&all)[n]) {
        return all[below(n)];
    }
    std::string customer() {
        static constexpr const char* codes[] = {"OBRAS", "ANA", "EMBAJADA"};
        return oneOf(codes);
    }

    void sell() {
        static constexpr const char *quantities[] = {"1", "2", "3", "7", "0.335", "1.005"},
                                    *discounts[] = {"0", "0", "10%", "3%", "0.01"},
                                    *global[] = {"0", "0", "5%", "13.33%", "0.01"};
        Draft draft(SaleKind::invoice, rules());
        welcome(draft, customer());
        for (int lines = 1 + below(5); lines; --lines)
            draft.put(typed(draft, oneOf(goods), Number::of(oneOf(quantities)), oneOf(discounts)));
        Payment payment(draft);
        payment.montodes = oneOf(global);
        ASSERT_EQ(payment.discountTyped().why(), "");
        static constexpr const char* shares[] = {"0", "0.37", "1", "1", "1.5"};
        draft.cpd.montopag = (draft.cpd.montotot * Number::of(oneOf(shares))).rounded(2);
        ASSERT_EQ(payment.paidTyped().why(), "");
        const Number third = (draft.cpd.montoefe / 3).rounded(2), advances = payment.advances();
        const int how = draft.cpd.cambio == 0 && third > 0 ? below(6) : 6;
        if (how == 0) draft.cpd.montotar = third, draft.cpd.numtar = "4111", draft.cpd.codtar = "01";
        if (how == 1) draft.cpd.montopa = std::min(third, advances);
        if (how == 2) {
            draft.cpd.montogiros = third;
            draft.financing.fecha = rules().date;
            draft.financing.bills = planOfBills(third, 2, rules().date + 30, 30);
        }
        draft.cpd.montoefe -= draft.cpd.montotar + draft.cpd.montopa + draft.cpd.montogiros;
        const SavedSale sale = saveSale(draft);
        ASSERT_EQ(sale.refused, "");
        sold_.push_back(sale.control);
    }

    /** A delivery note, of which some are invoiced later. */
    void deliver() {
        Draft note(SaleKind::deliveryNote, rules());
        welcome(note, "OBRAS");
        for (int lines = 1 + below(3); lines; --lines) note.put(typed(note, oneOf(goods), 1 + below(4)));
        const SavedSale delivered = saveSale(note);
        ASSERT_EQ(delivered.refused, "");
        if (below(2)) return;
        Draft draft(SaleKind::invoice, rules());
        copyDocument(draft, headerOf(delivered.control), Source::deliveryNote, false);
        Payment(draft).payAll();
        const SavedSale sale = saveSale(draft);
        ASSERT_EQ(sale.refused, "");
        sold_.push_back(sale.control);
    }

    void moveStock() {
        static constexpr const char* warehouses[] = {"01", "01", "01>02"};
        const int kind = below(3);
        const inventory::StockKind* const kinds[] = {
            &inventory::stockKind::charge(), &inventory::stockKind::discharge(), &inventory::stockKind::transfer()};
        ASSERT_EQ(tests::stockRoom::record(*kinds[kind], warehouses[kind], {{"CABLE", 3}, {"LICOR", 2}}).refused, "");
    }

    void takeBack() {
        if (sold_.empty()) return;
        SaleRules ofReturns = rules();
        static_cast<SaleSwitches&>(ofReturns) = switchesOf(SaleVariant::returns);
        Draft draft(returnKind(docSide::customer, false), ofReturns);
        GoodsReturn back(draft);
        if (!back.open(headerOf(sold_[static_cast<std::size_t>(below(static_cast<int>(sold_.size())))])).ok()) return;
        for (std::size_t line = 0; line < back.lines().size(); ++line) {
            const Number pending = back.lines()[line].pending;
            if (!line || below(2)) back.setQuantity(line, below(3) ? std::min<Number>(pending, 1) : pending);
        }
        draft.cpd.coddev = "MD";
        back.proposeRefund();
        if (below(2)) back.payOut((back.refund().payable * Number::of("0.4")).rounded(2));
        ASSERT_EQ(back.checkRefund().why(), "");
        const SavedSale sale = saveSale(draft);
        ASSERT_EQ(sale.refused, "");
    }

    void collect() {
        receivables::Receipt receipt;
        receipt.customer = customer();
        receipt.terms = {"V1", "Abono", rules().date, {}};
        const auto open = receivables::openItemsOf(receipt.customer);
        if (open.empty() || !below(4)) {
            receipt.mode = receivables::Receipt::advance;
            receipt.advanceTaken = Number::of("33.33");
        } else
            for (const receivables::OpenItem& item : open) {
                if (!receipt.documents.empty() && below(3)) continue;
                receipt.documents.push_back(item);
                receipt.documents.back().montopag =
                    below(2) ? Number(item.montosal) : (item.montosal * Number::of("0.61")).rounded(2);
                if (!receipt.documents.back().montopag) receipt.documents.back().montopag = item.montosal;
            }
        ProCliML pro;
        pro.tipreg = docSide::customer, pro.codigo = receipt.customer;
        qv::get(pro);
        if (receipt.takesDeductions() && below(2))
            receipt.deductions.advance = std::min<Number>(pro.anticipos, receipt.total());
        receipt.split.montoefe = receipt.net();
        receivables::SaveAttempt attempt;
        ASSERT_EQ(saveReceipt(receipt, attempt).refused, "");
    }

    std::mt19937 chance_{1};
    std::vector<std::string> sold_;
};
ON_BOTH_DATABASES(RandomMonth);

}  // namespace

TEST_P(RandomMonth, AllSumsAgree) {
    const char* const seed = std::getenv("QUORVIS_RANDOM_SEED");
    if (seed) chance_.seed(static_cast<unsigned>(std::atoi(seed)));
    for (int steps = 0; steps < 60; ++steps) {
        step();
        if (HasFatalFailure()) return;
    }
    const shop::reports::DateRange march{qv::Date(2026, 3, 1), qv::Date(2026, 3, 31)};
    EXPECT_TRUE(agree(tests::salesOf(march)));
    EXPECT_TRUE(agree(tests::debts()));
    EXPECT_TRUE(agree(tests::advances()));
    EXPECT_TRUE(agree(tests::moneyOf(march)));
    EXPECT_TRUE(agree(tests::stockSince(march)));
}
