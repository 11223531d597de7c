/*
 * Gives the tests a small shop to work on: a new database with the tables they name, one company
 * record and a way to make users. Shop opens the database for the dialect under test and sets it
 * as the session's business store, where the code under test finds it. The destructor takes the
 * user and the store out of the session again before the connection closes.
 */
#pragma once
#include <gtest/gtest.h>
#include <filesystem>
#include <fstream>
#include <memory>
#include <string>

#include "data/company/session.h"
#include "runtime/host/folders.h"
#include "runtime/session.h"
#include "runtime/store/schema.h"
#include "tests/support/mariadb.h"

namespace shop {

/** A user with every right but those that restrict. */
inline SecUsuML administrator(const char* code = "ANA") {
    SecUsuML sec;
    sec.prime();
    for (int i = 0; i < static_cast<int>(sec.table().columns.size()); ++i)
        if (sec.table().columns[static_cast<std::size_t>(i)].kind == qv::Kind::flag) sec.field(i).write(1);
    // The loop has just set these flags too, so they must be cleared after it.
    sec.solofac = sec.factippos = sec.actpos800600 = sec.vence = false;
    sec.zommrptdefault = 75;
    sec.coduser = code;
    sec.descrip = std::string("Nombre de ") + code;
    return sec;
}

/** Gives an empty database these tables, a company record and no user yet. */
inline void openShopOn(qv::Connection& connection, std::initializer_list<const qv::Table*> tables) {
    qv::createTable(connection, ParameML::description());
    qv::createTable(connection, SecUsuML::description());
    for (const qv::Table* table : tables) qv::createTable(connection, *table);
    ParameML par;
    par.prime();
    par.control = 1;
    par.nombre = "Comercial Andina, C.A.";
    par.numfiscal = "J-12345678-9";
    // Fills DESAMP01 to DESAMP10 and LNGOBS01 to LNGOBS10; the added zero keeps the number at two
    // digits.
    for (const char* lines : {"DESAMP", "LNGOBS"})
        for (int i = 1; i <= 10; ++i) par.field(lines + std::string(i < 10 ? "0" : "") + std::to_string(i)).write(60);
    qv::insert(par);
}

/** Such a shop on each kind of database. */
class Shop : public testing::TestWithParam<qv::Dialect> {
  protected:
    explicit Shop(std::initializer_list<const qv::Table*> tables) {
        qv::Session::current().stores.business = connection.get();
        openShopOn(*connection, tables);
    }
    ~Shop() override {
        forgetUser();
        // The session holds a bare pointer to the connection, which is destroyed right after this
        // body.
        qv::Session::current().stores = {};
        std::filesystem::remove(station());
    }

    static std::filesystem::path station() { return host::programFolder() / "Quorvis.ini"; }
    static void settings(const char* lines) { std::ofstream(station()) << "[Sistemas]\r\n" << lines; }

    // Must stay above connection, which is opened from it and has to be destroyed first.
    tests::Database database{GetParam()};
    std::unique_ptr<qv::Connection> connection = database.open();
};

#define ON_EACH_DATABASE(name)                                                                   \
    INSTANTIATE_TEST_SUITE_P(, name, testing::Values(qv::Dialect::sqlite, qv::Dialect::mariadb), \
                             [](const auto& of) { return of.param == qv::Dialect::sqlite ? "SQLite" : "MariaDB"; })

}  // namespace shop
