#pragma once
#include <functional>
#include <memory>
#include <string>

#include "runtime/store/connection.h"
#include "tests/system/delaying_proxy.h"

namespace bench {

/** Where saves are measured, for tests::Database: a file, or a server of the bench's own that waits for its disk. */
qv::Server durableServer(qv::Dialect dialect);

/**
 * A database server as a till sees it across the shop's Wi-Fi, where a round trip takes 5 ms:
 *
 *     bench::Network network(database.server());
 *     const auto connection = network.open();
 *     network.report("receipt saved", [&] { markInvoices(); }, [&] { save(); }, "15", "95");
 */
class Network {
  public:
    explicit Network(const qv::Server& server);

    const qv::Server& server() const { return server_; }  // the same one, reached through the delay
    std::unique_ptr<qv::Connection> open() const { return qv::openServer(server_); }

    /**
     * Prints the round trips and the time of `work`: the medians of some runs, so that a statement's first preparation
     * does not count. `prepare` runs before each one, and is neither delayed nor counted.
     */
    void report(const std::string& name, const std::function<void()>& prepare, const std::function<void()>& work,
                const std::string& tripsWanted = "", const std::string& millisecondsWanted = "", int runs = 7);

    /** Outside of report() nothing is delayed unless this is set. */
    void setDelayed(bool delayed);
    int trips() const { return proxy_.trips(); }

  private:
    qv::Server server_;
    tests::DelayingProxy proxy_;
};

}  // namespace bench
