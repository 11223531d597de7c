#pragma once
#include <initializer_list>
#include <memory>

#include "runtime/store/records.h"

namespace shop {

/**
 * Work tables belong to the window or report run that opens them with this: empty at first, gone with it, and seen by
 * the windows it opens. Two of them never meet in the same rows.
 *
 *     const WorkTables mine{TempCpdocu::description(), TempDetMov::description()};
 */
class WorkTables {
  public:
    WorkTables(std::initializer_list<std::reference_wrapper<const qv::Table>> tables);
    ~WorkTables();
    WorkTables(const WorkTables&) = delete;
    WorkTables& operator=(const WorkTables&) = delete;

  private:
    std::unique_ptr<qv::Connection> connection_;
    std::map<const qv::Table*, qv::Connection*> before_;
};

}  // namespace shop
