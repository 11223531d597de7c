#pragma once
#include <filesystem>
#include <memory>
#include <string>

#include "runtime/store/connection.h"

/** Databases for tests. Nothing of them is left behind, even when a test is killed. */
namespace tests {

/** A private MariaDB server in a folder of its own. `durable`: on the disk and waiting for it, as a shop's server. */
class MariaDb {
  public:
    explicit MariaDb(bool durable = false);
    ~MariaDb();
    MariaDb(const MariaDb&) = delete;
    MariaDb& operator=(const MariaDb&) = delete;

    const qv::Server& settings() const { return settings_; }
    void kill();   // as when somebody pulls the plug
    void start();  // again

  private:
    void tell(char command);
    void waitUntilReady() const;

    std::filesystem::path folder_;
    qv::Server settings_;
    int commands_ = -1, answers_ = -1;
};

/**
 * The server that all tests share, without a database: the one at QUORVIS_TEST_SERVER ("127.0.0.1:3307", user root
 * without a password), or one that this program starts. MySQL also wants its certificate's fingerprint, in
 * QUORVIS_TEST_CERTIFICATE.
 */
const qv::Server& sharedServer();

/** An empty database, on SQLite or on the shared server, that goes with this object. */
class Database {
  public:
    explicit Database(qv::Dialect dialect);
    explicit Database(const qv::Server& server);
    ~Database();
    Database(const Database&) = delete;
    Database& operator=(const Database&) = delete;

    std::unique_ptr<qv::Connection> open(qv::Access access = qv::Access::full) const;
    const qv::Server& server() const { return server_; }
    const std::filesystem::path& file() const { return file_; }

  private:
    qv::Server server_;
    std::filesystem::path file_;
};

}  // namespace tests
