/*
 * Answers an empty text, so the connection names no plugin folder.
 */
#include "runtime/store/login_methods.h"

namespace qv {

std::string provingMethods() { return {}; }

}  // namespace qv
