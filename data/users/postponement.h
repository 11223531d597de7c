#pragma once
#include "data/tables/secusuml.h"
#include "runtime/store/records.h"

namespace shop {

/** Stores that the user came in once more with his expired password. */
inline void countPostponement(SecUsuML& sec) {
    ++sec.contadorvence;
    try {
        qv::update(sec);
    } catch (const qv::DbError&) { qv::reread(sec); }  // he gets in all the same, while the database is there
}

}  // namespace shop
