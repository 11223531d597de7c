#pragma once
#include <memory>
#include <stdexcept>

#include "data/database/open.h"
#include "runtime/store/schema.h"

namespace shop {

/** The database is not opened, for the reason that this error tells the user. */
struct Refusal : qv::Error {
    using Error::Error;
};

struct NotAllowed : Refusal {
    NotAllowed() : Refusal("La base de datos falta o no está al día, y no se permitió cambiarla.") {}
};
/** Throws NotAllowed unless this user may upgrade the schema. */
void requireUpgradePermission(qv::Connection& database, const Opening& talk);

/**
 * Brings the tables of a database to what this program knows, and tells the store how others spelled them. Nothing is
 * narrowed, renamed or dropped. One station does it while the others wait; what is cut off half way goes on next time.
 * True: something had to be done, so the connection may know an older state.
 */
bool bringUpToDate(qv::Connection& database, const ShopData& data, const Opening& talk);

/** The path of the embedded database on this computer. */
std::filesystem::path embeddedFile(const ShopData& data);

using StoredTables = std::map<std::string, qv::StoredTable>;  // by name, in capitals

/** The number of the last migration in migrations.cpp. */
int lastStep();
/** The SQL statements of all migrations after number `done`. */
std::vector<std::string> stepsAfter(int done, const StoredTables& stored);

}  // namespace shop
