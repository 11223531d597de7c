#pragma once
#include <span>

#include "data/tables/secusuml.h"

namespace shop::portal {

/** A module of the main program, as the portal's card lists it. */
struct Module {
    const char *text, *icon;
    bool SecUsuML::* right;
    const char* procedure;

    bool here() const;  // the main program was built with it
};
std::span<const Module> modules();

}  // namespace shop::portal
