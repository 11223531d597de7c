#pragma once
#include <optional>
#include <string>

#include "runtime/session.h"

namespace shop::reports {

/**
 * While it lives, this thread reads a small shop in memory in place of the real one: the same company, with a customer,
 * some goods and a document of the given kind. A format can so be seen and designed before anything is stored.
 */
class ExampleShop {
  public:
    static constexpr int vatRate = 10;  // of all its goods

    ExampleShop(const std::string& kind, int side);

  private:
    qv::Session session_;
    std::optional<qv::Session::Scope> scope_;
};

}  // namespace shop::reports
