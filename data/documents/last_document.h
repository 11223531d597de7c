#pragma once
#include <cstdint>
#include <string>

namespace shop {

/**
 * The station remembers its last document of each kind, to print it again. `kind` is ULT:CODDOC. A failure to note it is
 * logged and stops nothing, since the document is saved by then.
 */
void rememberLastDocument(std::uint8_t kind, const std::string& control);
/** Its control key; empty when there is none. */
std::string lastDocument(std::uint8_t kind);

}  // namespace shop
