/*
 * Gives the inventory tests a small shop in which goods can move. The constructor routes station
 * and work data to one in-memory database, creates the tables, and adds the company, three
 * warehouses and five products before it signs in the storekeeper. Tests then read whole tables
 * back with all(), and change the stored state through setCounter() and killWriters() to set up a
 * refusal or a recovery. Tables beyond the basic list appear once a test calls createTheOthers().
 */
#pragma once
#include "data/tables/almacen.h"
#include "data/tables/ventasabiertas.h"
#include "runtime/store/view.h"
#include "tests/support/empty_shop.h"
#include "tests/support/stock_room.h"

namespace shop::inventory {

using namespace tests::stockRoom;

/** Warehouses 01, 02 and 06. Product A has 10 pieces in 01, TV has serials, S is a service, K a kit and G an open product. */
class StockOn : public tests::OnBoth {
  protected:
    StockOn() {
        qv::Stores& stores = qv::Session::current().stores;
        // The session gets plain pointers, while the fixture's station member keeps ownership of
        // the database.
        stores.station = stores.work = station.get();
        create({"Almacen", "Ampliada", "CentrosCostos", "CpdocuML", "DetMovML", "DetSeriales", "HisPro", "InventML",
                "Observaciones", "ParameML", "Seriales"});
        for (const qv::Table* table : qv::allTables())
            if (table->place == qv::Place::station || table->place == qv::Place::work)
                qv::createTable(*station, *table);
        ParameML par = newCompany();
        par.nroinicar = 998, par.nroinides = 20, par.nroinitras = 30;
        qv::insert(par);
        for (const auto& [code, name] :
             {std::pair("01", "Principal"), {"02", "Sucursal Norte"}, {"06", "Sin existencias"}}) {
            Almacen alm;
            alm.codigo = code, alm.nombre = name;
            qv::insert(alm);
        }
        product("A", "Tornillo", [](InventML& inv) { inv.existencia = 10, inv.codref = "REF-A"; });
        product("TV", "Televisor", [](InventML& inv) { inv.usaserial = true; });
        product("S", "Flete", [](InventML& inv) { inv.tipinv = 1; });
        product("K", "Kit", [](InventML& inv) { inv.procompuesto = true; });
        product("G", "?Varios");
        signInStorekeeper();
        glo->idimpuesto = "IVA", glo->copias = 0;
    }

    // Fills in the common values first and runs the callback last, just before the insert, so a
    // caller can override any of them.
    static void product(const std::string& code, const std::string& name, void (*more)(InventML&) = nullptr) {
        InventML inv;
        inv.prime();
        inv.codpro = code, inv.descrip1 = name, inv.codigo = "FER", inv.unidad = "UND";
        inv.costopro = qv::Number::of("33.35"), inv.costoact = 40, inv.imppor = 12;
        if (more) more(inv);
        qv::insert(inv);
    }
    // Creates just the business tables that are not there yet, so it can follow the constructor's
    // shorter list. Stored names are compared in upper case.
    void createTheOthers() {
        const auto there = qv::storedTables(*connection);
        for (const qv::Table* table : qv::allTables())
            if (table->place == qv::Place::business && !there.contains(qv::upper(table->stored)))
                qv::createTable(*connection, *table);
    }
    // Copies the row at each step, because the view reads into the same variable.
    template <class Row>
    static std::vector<Row> all() {
        std::vector<Row> rows;
        Row row;
        for (qv::View view(row); view.next();) rows.push_back(row);
        return rows;
    }
    // Needs the company row to exist, since front() on an empty list is undefined.
    static void setCounter(std::int32_t ParameML::* counter, int value) {
        ParameML par = all<ParameML>().front();
        par.*counter = value;
        qv::update(par);
    }
    /** Makes the station's notes look as if their programs had died. */
    static void killWriters() {
        for (VentasAbiertas vab : all<VentasAbiertas>()) vab.proceso = 0, qv::update(vab);
    }

    std::unique_ptr<qv::Connection> station = qv::openFile(":memory:");
};

}  // namespace shop::inventory
