/*
 * Measures work against a database server through a proxy that counts round trips and can delay
 * them. Network points a copy of the server's settings at the proxy's port, and report() switches
 * the delay on just around the measured work.
 */
#include "tests/bench/network.h"

#include <chrono>
#include <vector>

#include "runtime/store/known_servers.h"
#include "tests/bench/bench.h"
#include "tests/support/mariadb.h"

namespace bench {

qv::Server durableServer(qv::Dialect dialect) {
    if (dialect == qv::Dialect::sqlite) return {};
    static const tests::MariaDb server(true);
    return server.settings();
}

Network::Network(const qv::Server& server) : server_(server), proxy_(std::stoi(server.port)) {
    server_.port = std::to_string(proxy_.port());
    // The proxy's port is a new address for the same server, so the known fingerprint is
    // registered for it too.
    qv::knowServer(server_, qv::knownFingerprint(server));
}

void Network::setDelayed(bool delayed) { proxy_.setDelay(std::chrono::milliseconds(delayed ? 5 : 0)); }

void Network::report(const std::string& name, const std::function<void()>& prepare, const std::function<void()>& work,
                     const std::string& tripsWanted, const std::string& millisecondsWanted, int runs) {
    std::vector<double> counts, times;
    for (int run = 0; run < runs; ++run) {
        if (prepare) prepare();
        setDelayed(true);
        // Read after prepare(), so that its trips stay out of the difference.
        const int before = trips();
        times.push_back(milliseconds(work, 1));
        counts.push_back(trips() - before);
        setDelayed(false);
    }
    figure(name, median(counts), "trips", tripsWanted);
    figure("  at 5 ms a trip", median(times), "ms", millisecondsWanted);
}

}  // namespace bench
