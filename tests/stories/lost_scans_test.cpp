// Products that are read while the database fails at each statement in turn: who does what the messages say sells what lies on
// the counter.
#include <algorithm>

#include "pos/tests/counter.h"
#include "sales/window/sale_procedures.h"
#include "tests/support/interrupted.h"

namespace shop::pos {

namespace {

/** "PPC": two breads and a coffee. */
using Goods = std::string;

class LostScans : public Counter {
  protected:
    LostScans() { createTheOthers(); }

    static std::string codeOf(char product) { return product == 'P' ? bread : coffee; }

    /** Reads the messages. Answers the products that are to be read again. */
    Goods missing(User& u) {
        Goods goods;
        for (std::string text; !(text = u.message()).empty(); u.answer("Aceptar")) {
            story += "  " + text + "\n";
            for (const char product : {'P', 'C'})
                if (text.starts_with("«" + codeOf(product) + "» se leyó y no se agregó.")) goods += product;
        }
        return goods;
    }
    void read(User& u, Goods goods) {
        for (; !goods.empty(); goods = missing(u)) {
            std::string codes;
            for (const char product : goods) codes += codeOf(product) + "\n";
            u.burst(codes);
        }
    }
    /** Stores the line that is open, and leaves the next one. */
    void finishLine(User& u) {
        while (u.focus() == "Cantidad:" || u.focus() == "Aceptar") {
            u.press(key::Enter);
            read(u, missing(u));
        }
        if (u.title() == "Agregando detalle") u.press(key::Up);
    }
    static Goods onTheList(User& u) {
        Goods goods;
        for (const std::string& row : u.lines()) goods += row.find(bread) == row.npos ? 'C' : 'P';
        std::ranges::sort(goods);
        return goods;
    }

    std::string story;
};
ON_BOTH_DATABASES(LostScans);

}  // namespace

TEST_P(LostScans, WhatLiesOnTheCounterIsSoldOnce) {
    const struct {
        const char* name;
        bool automatic;  // a scan is a line without another key
        void (*open)();
    } places[] = {
        {"compact", true, [] { openTill(tillOf(SaleVariant::posCompact)); }},
        {"compact, line by line", false, [] { openTill(tillOf(SaleVariant::posCompact)); }},
        {"wide", true, [] { openTill(tillOf(SaleVariant::pos)); }},
        {"office", false, sales::window::FacturacionconINFO_EIP},
    };
    const struct {
        Goods before, removed, read, sold;
    } steps[] = {
        {"", "", "C", "C"},
        {"", "", "CPP", "CPP"},    // some wait behind an open line
        {"CP", "P", "PC", "CCP"},  // the cursor is on the list
    };
    for (const auto& place : places)
        for (const auto& step : steps)
            for (int statement = 1, failed = true; failed; ++statement) {
                story = std::string(place.name) + ", " + step.read + ", statement " + std::to_string(statement) + "\n";
                dct->canautomat = place.automatic;
                ui::play(place.open, [&](User& u) {
                    read(u, step.before);
                    finishLine(u);
                    if (!step.removed.empty()) {
                        u.row(codeOf(step.removed[0]));
                        u.click("Borrar");
                        if (!u.message().empty()) u.answer("Sí");
                    }
                    failed = tests::failsAt(statement, [&] {
                        read(u, step.read);
                        finishLine(u);
                    });
                    EXPECT_EQ(onTheList(u), step.sold) << story;
                    u.click("Salir");
                    u.answer("Sí");
                });
            }
}

}  // namespace shop::pos
