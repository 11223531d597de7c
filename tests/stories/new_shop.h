#pragma once
#include <gtest/gtest.h>

#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "data/tables/secusuml.h"
#include "runtime/values/date.h"
#include "tests/support/mariadb.h"

/** The whole main program in a test's own process, from a new shop on. */
namespace tests {

/** Sets the clock that all libraries of this process ask to this day. It begins at noon of 10 March 2026. */
void setClock(qv::Date day);

/** Starts the libraries. All is written below a folder of this name, and no program is found to print with or to show a file. */
class MainProgram : public testing::Environment {
  public:
    explicit MainProgram(std::string folder) : folder_(std::move(folder)) {}
    void SetUp() override;
    void TearDown() override;

  private:
    const std::string folder_;
};

/** A shop that did not exist before, opened as a station opens it. Nobody is signed in, and nothing was set up. */
class NewShop {
  public:
    /** `settings` are the lines of Quorvis.ini below [Sistemas]. */
    NewShop(qv::Dialect dialect, const std::string& settings);
    ~NewShop();
    NewShop(const NewShop&) = delete;
    NewShop& operator=(const NewShop&) = delete;

    /** A user begins a day: the one with this code, or the first. */
    void signIn(qv::Date day, const std::string& code = {});

    /** Another station's connection to the shop's server. */
    std::unique_ptr<qv::Connection> connect() const { return server_->open(); }

    SecUsuML user;  // who is signed in

  private:
    qv::Server newServer();

    std::optional<Database> server_;
};

/**
 * A seller, a bank, three kinds of customer and goods at four rates of VAT, none in stock: a television has serials, and a
 * kit holds two cables and a can of paint.
 */
void addGoodsAndCustomers();

}  // namespace tests
