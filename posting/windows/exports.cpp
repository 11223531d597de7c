/*
 * Writes the migration and posting text files and registers the procedures that start them. Both
 * exports go through generate(), which runs the writer behind a wait window and turns success,
 * cancelling and a thrown error into one message and a bool.
 */
#include "posting/windows/exports.h"

#include "data/company/date_range.h"
#include "data/company/session.h"
#include "data/menu/registry.h"
#include "data/programs/programs.h"
#include "posting/rules/export_sections.h"
#include "runtime/error.h"
#include "runtime/host/files.h"
#include "runtime/store/long_work.h"

using namespace ui;

namespace shop::posting {

namespace {

constexpr auto migrationProgram = "Transfero";

bool writeWhileWaiting(const ExportRequest& request) {
    const qv::LongWork longWork;
    Wait wait("Un momento por favor procesando datos ",
              "Este proceso puede demorar..no ejecute otra tarea en esta maquina..");
    wait.cancellable();
    // The answer of progress() goes back to the writer, so that a cancel can stop it; generate()
    // takes a false result as cancelled.
    return writeExport(request, [&](int done, int all) { return wait.progress(done, all); });
}

bool generate(const ExportRequest& request) {
    try {
        if (!writeWhileWaiting(request)) {
            message("El proceso fue cancelado. No se generó el archivo.", Icon::info);
            return false;
        }
    } catch (const qv::Error& error) {
        showError(error);
        return false;
    }
    const std::filesystem::path file = exportFile(request.kind);
    message("Se ha generado el archivo de texto de nombre " + host::fromPath(file.filename()) + ", en la ruta " +
                host::fromPath(file.parent_path()),
            Icon::done, "Mensaje al usuario");
    return true;
}

}  // namespace

bool GenerarTextoMigracion() { return generate({ExportRequest::migration}); }

bool GenerarTextoContabilizacion() {
    // These are references to the session's own dates, so clearing them here clears them for the
    // other windows as well, and the posting window starts from the same two. With either date
    // still empty, nothing is written.
    qv::Date &from = glo->fechadesde, &to = glo->fechahasta;
    from = to = {};
    return PideFechadesdeHasta(from, to) && from && to && generate({ExportRequest::posting, from, to});
}

void TransferirDatos() {
    if (ask("Fase II ¿Desea ejecutar el proceso de transferencia de datos al sistema Velto Brannic©.?"))
        startProgram(migrationProgram);
}

void registerExports() {
    registerProcedure("GenerarTextoMigracion", GenerarTextoMigracion);
    registerProcedure("GenerarTextoContabilizacion", GenerarTextoContabilizacion);
    if (hasProgram(migrationProgram)) registerProcedure("TransferirDatos", TransferirDatos);
}

}  // namespace shop::posting
