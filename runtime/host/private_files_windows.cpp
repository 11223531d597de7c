/*
 * All three do nothing here, so makeClosedToOthers leaves a missing file missing.
 */
#include "runtime/host/private_files.h"

namespace host {

void closeToOthers(const std::filesystem::path&) {}
void makeClosedToOthers(const std::filesystem::path&) {}
void shareWithGroup(const std::filesystem::path&) {}

}  // namespace host
