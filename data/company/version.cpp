#include "data/company/version.h"

#include "data/company/release.h"  // made by the build

namespace shop {

std::string programVersion() { return releaseNumber; }

}  // namespace shop
