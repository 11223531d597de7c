#pragma once
#include "runtime/store/connection.h"

namespace qv {

/**
 * Lets the server take a minute for each answer. Otherwise the network counts as broken after some seconds, so that no
 * cashier stands before a dead window.
 */
void allowLongAnswers(Connection& connection, bool allowed = true);

/** Allows them on this thread's business database while it lives. Make it before the transaction. */
class LongWork {
  public:
    LongWork();
    ~LongWork();
    LongWork(const LongWork&) = delete;
    LongWork& operator=(const LongWork&) = delete;

  private:
    Connection* const connection_;
};

}  // namespace qv
