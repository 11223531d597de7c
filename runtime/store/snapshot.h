#pragma once
#include "runtime/store/connection.h"

namespace qv {

/**
 * While it lives, all that is read through the connection is one state of the database: what another station saves
 * meanwhile is not seen, and that station does not wait. Write nothing through this connection meanwhile.
 */
class Snapshot {
  public:
    explicit Snapshot(Connection& connection) : connection_(connection.inTransaction() ? nullptr : &connection) {
        if (!connection_) return;
        const bool server = connection.dialect() == Dialect::mariadb;
        connection.execute(server ? "START TRANSACTION WITH CONSISTENT SNAPSHOT" : "BEGIN TRANSACTION");
    }
    ~Snapshot() {
        try {
            if (connection_) connection_->execute("COMMIT");
        } catch (const DbError&) {}  // the connection is gone, and the transaction with it
    }
    Snapshot(const Snapshot&) = delete;
    Snapshot& operator=(const Snapshot&) = delete;

  private:
    Connection* const connection_;
};

}  // namespace qv
