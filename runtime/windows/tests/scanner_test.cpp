#include <gtest/gtest.h>

#include "runtime/store/connection.h"
#include "runtime/windows/driver.h"

using namespace ui;

namespace {

std::string code(int i) { return std::to_string(7591000000000 + i * 7); }

/** A till: each code is looked up, then its quantity is confirmed in a window of its own. */
struct Till {
    std::unique_ptr<qv::Connection> store = qv::openFile(":memory:");
    std::vector<std::string> sold;
    qv::Text<15> typed;
    std::string unknown;

    Till() {
        store->prepared("CREATE TABLE P(CODE TEXT PRIMARY KEY, NAME TEXT)").run();
        for (int i = 0; i < 60; ++i) {
            std::string key = code(i);
            const qv::Variable row[] = {key};
            store->prepared("INSERT INTO P VALUES(?, 'Producto')").run(row);
        }
    }

    bool known() {
        std::string name, key = typed;
        const qv::Variable in[] = {key}, out[] = {name};
        qv::Statement& query = store->prepared("SELECT NAME FROM P WHERE CODE = ?");
        query.run(in);
        return query.next(out);
    }

    void confirm() {
        qv::Decimal<2> quantity = 1;
        Window w("Cantidad");
        w.entry("Cantidad:", quantity).touched().accepted([&] { w.close(true); });
        if (w.run()) sold.push_back(typed);
    }

    void run(bool nested) {
        Window w("Venta");
        auto& field = w.entry("Producto:", typed);
        field.accepted([&] {
            if (typed.empty()) return;
            if (!known()) return w.refuse(field, "Producto no encontrado: " + typed.str());
            if (nested)
                confirm();
            else
                sold.push_back(typed);
            typed.clear();
            w.focus(field);
        });
        w.cancel();
        w.run();
    }
};

std::string scans(int from, int to, const char* enter) {
    std::string keys;
    for (int i = from; i < to; ++i) keys += code(i) + enter;
    return keys;
}

void expectAll(const Till& till) {
    ASSERT_GE(till.sold.size(), 60u);
    for (int i = 0; i < 60; ++i) EXPECT_EQ(till.sold[static_cast<std::size_t>(i)], code(i));
}

}  // namespace

TEST(Scanner, LosesNothingWhileEachEnterOpensAWindow) {
    for (const int pace : {2, 0}) {
        Till till;
        play([&] { till.run(true); },
             [&](User& u) {
                 u.burst(scans(0, 60, "\n\n"), pace);  // the second Enter confirms the quantity
                 EXPECT_EQ(u.title(), "Venta");
                 u.press(key::Esc);
             });
        expectAll(till);
    }
}

TEST(Scanner, AnUnknownCodeLeavesItsBoxUpAndKeepsTheRest) {
    for (const int pace : {2, 0}) {
        Till till;
        play([&] { till.run(false); },
             [&](User& u) {
                 u.burst(scans(0, 20, "\n") + "9999999999999\n" + scans(20, 60, "\n"), pace);
                 EXPECT_EQ(u.message(), "Producto no encontrado: 9999999999999");
                 EXPECT_EQ(till.sold.size(), 20u);
                 u.burst(code(3) + "\n");  // another scan, long after: no answer either
                 EXPECT_NE(u.message(), "");
                 u.press(key::Enter);
                 EXPECT_EQ(u.message(), "");
                 u.press(key::Esc);
             });
        expectAll(till);
        EXPECT_EQ(till.sold.back(), code(3));
    }
}
