#pragma once
#include <memory>

#include "runtime/host/folders.h"
#include "runtime/session.h"

namespace shop::portal {

/** As if the program had never run. The session goes first: Windows removes no file that it has open. */
inline void forgetData() {
    qv::Session* const session = &qv::Session::current();
    session->stores = {};
    std::destroy_at(session);
    std::construct_at(session);
    std::filesystem::remove_all(host::programFolder() / "Datos");
}

}  // namespace shop::portal
