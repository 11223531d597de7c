#pragma once
#include <filesystem>
#include <functional>
#include <optional>
#include <string>

#include "runtime/session.h"

namespace shop {

/** Where a station finds the data of its shop. */
struct ShopData {
    qv::Server server;                   // all six blank: a file of this computer
    std::string folder;                  // of that file; blank: the usual one
    std::optional<qv::Server> invoices;  // another system's server that takes the electronic invoices
    std::filesystem::path station;       // folder for what belongs to this station alone
    std::string certificate = {}, invoicesCertificate = {};  // fingerprints by which the servers are known
};
ShopData stationData();  // as the settings of the station say, once they are loaded

/** The callbacks by which opening the database reports its progress and asks its questions. */
struct Opening {
    std::function<void(const std::string& what, int done, int all)> progress;  // all = 0: nobody knows how long
    std::function<bool(const std::string& question)> ask;                      // without it every answer is no
    /**
     * Asked before any table is made or changed, with the shop's database as it is. Where it is given, a database that
     * is missing is not made either: it could vouch for nobody.
     */
    std::function<bool(qv::Connection& database)> mayChange = {};
};

struct [[nodiscard]] Opened {
    enum Result : std::uint8_t {
        ready,
        incomplete,  // some settings of the server are missing: the station has to be set up
        notAllowed,  // by `mayChange`: nothing was changed
        refused      // nothing was changed, or what was begun goes on at the next start
    } result = ready;
    std::string message;  // what is wrong, and the way out
    explicit operator bool() const { return result == ready; }
};

/**
 * Opens the shop's databases for a session and for the reports that it starts. A new database gets its tables, an older
 * one what it lacks; one of another program is taken as it is. An up-to-date one costs a single short query.
 */
Opened openShop(qv::Session& session, const ShopData& data = stationData(), const Opening& talk = {});

}  // namespace shop
