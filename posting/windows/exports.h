#pragma once

namespace shop::posting {

/** Each writes its file and tells the user how it went. False: no new file was written. */
bool GenerarTextoMigracion();
bool GenerarTextoContabilizacion();

/** Offers to start the outside program that reads the migration file. */
void TransferirDatos();

/** TransferirDatos is registered only where the station names that program. */
void registerExports();

}  // namespace shop::posting
