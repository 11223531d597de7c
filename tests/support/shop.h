/*
 * Builds a small shop in the database for each test and offers the steps of a sale without any
 * window. The constructor makes the given connection and an in-memory station database the current
 * stores, creates the tables and fills in the basic rows. A test then stores products, opens a
 * Draft with rules(), lets welcome set the customer and adds the lines that typed returns. The row
 * functions at the end read the results back through the keys of a table.
 */
#pragma once
#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <vector>

#include "data/company/session.h"
#include "data/tables/almacen.h"
#include "data/tables/parameml.h"
#include "data/tables/vendedores.h"
#include "runtime/store/records.h"
#include "runtime/store/schema.h"
#include "sales/core/customer.h"
#include "sales/core/payment.h"
#include "sales/core/saving.h"
#include "tests/support/empty_shop.h"

using namespace shop;
using namespace shop::sales;

/** A shop with a till: customer C1 and seller V1, warehouses 01 and 02, VAT of 16, 8 and 31 percent. */
class Shop : public tests::OnBoth {
  public:
    /* The stores are made current before fill, whose inserts name no connection and find theirs
       through them. Station and work share one database. */
    Shop() {
        stores.business = business;
        stores.station = stores.work = station.get();
        qv::useStores(&stores);
        createTables(*business, qv::Place::business);
        createTables(*station, qv::Place::station);
        fill();
    }
    /* The current stores point into this object, so they are withdrawn before its members go. */
    ~Shop() override { qv::useStores(nullptr); }

    /** Those that a sale reads or writes: a whole shop's take a while. */
    static void createTables(qv::Connection& connection, qv::Place place) {
        /* Each name must be one that findTable knows, as the result is used unchecked. A test that
           needs a further table creates it itself or calls createTheOthers. */
        static constexpr const char* names[] = {
            "ALMACEN",   "AMPLIADA",   "BANCOS",   "CAJAH",      "CONCEPTOSRET",   "OPERACIONES",
            "CAJAM",     "CPDOCUAUX",  "CPDOCUML", "DETMOVML",   "DETSERIALES",    "HISPRO",
            "HISPROCLI", "HISRESUMEN", "INVENTML", "MOVPROD",    "OBSERVACIONES",  "PARAMEML",
            "PROCLIML",  "PROPRO",     "SECUSUML", "SERIALES",   "SERVIDORES",     "TEMPULTDOCUMENTO",
            "TIPOSTAR",  "VEHODCD",    "VEHODCH",  "VENDEDORES", "VENTASABIERTAS", "SERIALESABIERTOS"};
        /* One transaction holds all the creating. The function runs once for each place and skips
           the names that belong to the other. */
        qv::inTransaction(connection, [&] {
            for (const char* name : names)
                if (const qv::Table* table = qv::findTable(name); table->place == place)
                    qv::createTable(connection, *table);
        });
    }

    /** For print formats and forms, which may read any table. */
    void createTheOthers() {
        /* What is already stored is left out, so this can follow the constructor and a test's own
           createTable. */
        const auto there = qv::storedTables(*business);
        for (const qv::Table* table : qv::allTables())
            if (table->place == qv::Place::business && !there.contains(qv::upper(table->stored)))
                qv::createTable(*business, *table);
    }

    /* C1 names V1 as its seller, so the two rows belong together. Other fixtures look the customer
       up by tipreg 1 and code C1. */
    static void fill() {
        ParameML par = newCompany();
        par.nroinifac = 100;
        par.nrofacesp = 7;
        qv::insert(par);
        ProCliML pro;
        pro.prime();
        pro.tipreg = 1;
        pro.codigo = "C1";
        pro.nombre = "Ana Pérez";
        pro.rif = "J-1";
        pro.direcc1 = "Calle 1";
        pro.codven = "V1";
        pro.percredito = true;
        qv::insert(pro);
        Vendedores ven;
        ven.codven = "V1";
        ven.nombre = "Luis";
        ven.porvenp1 = 5;
        ven.porcobp1 = 1;
        qv::insert(ven);
    }

    /* The rates and the day are the same as those that Till puts into its settings and its
       session, so that a sale made from a Draft and one made through the windows agree. Change
       them together. */
    static SaleRules rules() {
        SaleRules rules;
        rules.iva[0] = 16;
        rules.iva[1] = 8;
        rules.iva[2] = 31;
        rules.date = qv::Date(2026, 3, 10);
        rules.user = "CAJA1";
        rules.vatName = "IVA";
        rules.usesRegister = true;
        return rules;
    }

    /** Price 1 is `price`, price 2 a tenth less; stock in warehouse 01. */
    static InventML product(const std::string& code, const qv::Number& price, int stock, const qv::Number& vat = 16) {
        /* The row is only returned, so a test can still change it before storing it. A price of 10
           gives 9 and 8 as prices 2 and 3, and a cost of 5. */
        InventML inv;
        inv.prime();
        inv.codpro = code;
        inv.codigo = "01";
        inv.descrip1 = "Producto " + code;
        inv.precio1 = price;
        inv.precio2 = price * qv::Number::of("0.9");
        inv.precio3 = price * qv::Number::of("0.8");
        inv.costopro = inv.costoact = price / 2;
        inv.existencia = stock;
        inv.imppor = vat;
        return inv;
    }
    static InventML stored(const std::string& code) {
        InventML inv;
        inv.codpro = code;
        qv::getOrClear(inv);
        return inv;
    }

    /* The key fields are set first because get finds the customer by them, and takeCustomer needs
       the loaded row. The assertion leaves only this function when it fails, so the caller goes
       on. */
    static void welcome(Draft& draft, const std::string& customer = "C1") {
        draft.pro.tipreg = 1;
        draft.pro.codigo = customer;
        ASSERT_TRUE(qv::get(draft.pro));
        takeCustomer(draft, CustomerSource::code, UserChoices());
        draft.cpd.codalent = "01";
    }

    /** As the line form does it. */
    static Line typed(Draft& draft, const std::string& code, const qv::Number& quantity, const char* discount = "0") {
        /* The product must be stored already. The line is returned without being put into the
           draft, so the caller can still add serials and has to call put. */
        const InventML inv = stored(code);
        Line line = draft.newLine();
        line.det.codpro = inv.codpro;
        line.det.descrip1 = inv.descrip1;
        line.det.cantidad = quantity;
        /* The price comes first because the discount is taken from it, and completeLine works on
           the result. Three of P1 at 10 with "10%" are 30 less 3, so 27 before VAT. */
        priceLine(line.det, inv, draft.precio, draft.rules);
        EXPECT_EQ(discountLine(line.det, discount, 100).why(), "");
        /* A kit needs its parts, for the quantity sold, before the line is completed. */
        if (inv.procompuesto) draft.buildParts(line, quantity);
        completeLine(line, inv, draft.pro.tipocli.str(), draft.rules);
        line.det.tipodet = inv.procompuesto ? kit : plain;
        return line;
    }

    /* Taken from the base class, whose connection must be open by the time this member is
       initialised. */
    qv::Connection* const business = connection.get();
    /* Each test gets an empty station of its own, which vanishes with the fixture. */
    std::unique_ptr<qv::Connection> station = qv::openFile(":memory:");
    qv::Stores stores;
};

/** The rows of a table that share the first fields of a key with this one. */
template <class Row>
std::vector<Row> rowsOf(Row like, qv::KeyNo key, int fixed) {
    /* The row is taken by value because it is also the cursor: first and next overwrite it with
       each row found. The caller sets the leading key fields, and "fixed" says how many of them
       must stay equal. Without a match the result is empty. */
    std::vector<Row> found;
    for (bool more = qv::first(like, key, fixed); more; more = qv::next(like, key, fixed)) found.push_back(like);
    return found;
}

/* Finds the rows by controldoc, which several rows may share, and not by their own control. */
inline std::vector<CpdocuML> documentsOf(const std::string& control) {
    CpdocuML cpd;
    cpd.controldoc = control;
    return rowsOf(cpd, CpdocuML::keycpd11, 1);
}
