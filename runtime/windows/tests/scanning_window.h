/*
 * Provides a till on a database in memory, filled with the sixty codes that the tests scan.
 * Accepting the product field looks the code up, then either sells it at once or first asks for a
 * quantity in a nested window. The order of sales in sold is what callers check.
 */
#pragma once
#include <chrono>
#include <thread>

#include "runtime/store/connection.h"
#include "runtime/windows/window.h"

// Distinct 13-digit codes, seven apart: code(3) is 7591000000021.
inline std::string code(int i) { return std::to_string(7591000000000 + i * 7); }

/** A till: each code is looked up, then its quantity is confirmed in a window of its own. */
struct ScanningWindow {
    std::unique_ptr<qv::Connection> store = qv::openFile(":memory:");
    std::vector<std::string> sold;
    qv::Text<15> typed;
    std::chrono::milliseconds reading{};  // a slow database

    ScanningWindow() {
        store->prepared("CREATE TABLE P(CODE TEXT PRIMARY KEY, NAME TEXT)").run();
        for (int i = 0; i < 60; ++i) {
            std::string key = code(i);
            const qv::Variable row[] = {key};
            store->prepared("INSERT INTO P VALUES(?, 'Producto')").run(row);
        }
    }

    bool known() {
        // Zero unless a test sets it, so normally there is no delay.
        std::this_thread::sleep_for(reading);
        std::string name, key = typed;
        const qv::Variable in[] = {key}, out[] = {name};
        qv::Statement& query = store->prepared("SELECT NAME FROM P WHERE CODE = ?");
        query.run(in);
        return query.next(out);
    }

    void confirm() {
        qv::Decimal<2> quantity = 1;
        ui::Window w("Cantidad");
        // Accepting the quantity closes with true, and only then is the code sold; leaving the
        // window otherwise sells nothing.
        w.entry("Cantidad:", quantity).touched().accepted([&] { w.close(true); });
        if (w.run()) sold.push_back(typed);
    }

    void run(bool nested) {
        ui::Window w("Venta");
        auto& field = w.entry("Producto:", typed);
        field.accepted([&] {
            if (typed.empty()) return;
            if (!known()) return w.refuse(field, "Producto no encontrado: " + typed.str());
            if (nested)
                confirm();
            else
                sold.push_back(typed);
            // Has to come after confirm(), which still reads the code from this variable.
            typed.clear();
            w.focus(field);
        });
        w.cancel();
        w.run();
    }
};
