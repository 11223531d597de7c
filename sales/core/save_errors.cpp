/*
 * Builds the two texts of a save step, one for the cashier and one for the log, and turns a
 * database error at that step into a log line and a message. The kind of document picks the words,
 * and Step::failed picks the ending by the kind of error.
 */
#include "sales/core/save_errors.h"

#include <fstream>

#include "data/company/texts.h"
#include "runtime/host/folders.h"

namespace shop::sales {

namespace {

// One row per SaleKind, in its order, since wordsOf indexes by the number of the kind. Kinds that
// share their wording still need rows of their own.
constexpr struct Words {
    std::string_view logged, stock, lines, counter;
} words[] = {
    {"FAC", "factura", "factura", "Error al leer contador de facturas"},
    {"N/E", "notas de entrega", "N/E", "Error actualizando empresa 2"},
    {"PRE", "de cotización", "de cotización", "Error actualizando empresa 3"},
    {"PED", "pedidos", "pedidos", "Error actualizando empresa 5"},
    {"DEV", "devolución", "devolución", "Error actualizando empresa 4"},
    {"ESP", "factura", "factura", "Error al leer contador de facturas"},
    {"DEV", "devolución", "devolución", "Error actualizando empresa 4"},
    {"DEV", "devolución", "devolución", "Error actualizando empresa 4"},
    {"DEV", "devolución", "devolución", "Error actualizando empresa 4"},
};  // by SaleKind

const Words& wordsOf(SaleKind kind) { return words[static_cast<int>(kind)]; }

// For the N/E row and stock this tells "Error actualizando inventario notas de entrega" and logs
// "Actualizando N/E inventml".
Step updating(SaleKind kind, const std::string& what, std::string_view of, const char* table) {
    return {"Error actualizando " + what + " " + std::string(of),
            "Actualizando " + std::string(wordsOf(kind).logged) + " " + table};
}

}  // namespace

Step Step::stock(SaleKind kind) { return updating(kind, "inventario", wordsOf(kind).stock, "inventml"); }
Step Step::lines(SaleKind kind) { return updating(kind, "movimiento", wordsOf(kind).lines, "movimiento"); }

Step Step::counter(SaleKind kind) {
    return {std::string(wordsOf(kind).counter), "Leyendo parametros normal",
            "Pida al administrador que ajuste el correlativo, y totalice de nuevo."};
}

std::string Step::failed(const qv::DbError& error, const std::string& control) const {
    if (error.kind == qv::Fail::refused) qv::logError(logged, error);  // texts::failure logs the others
    std::string place = logged + " control " + control;
    // Pads or cuts to 100 characters, so that the X column lines up.
    place.resize(100, ' ');
    // A stream that cannot open its file throws nothing here, so the cashier still gets his
    // message.
    std::ofstream(host::dataFolder() / "EroresVentas.txt", std::ios::app) << place << " X " << error.what() << '\n';
    // A refusal carries its own sentence; told is left out, and wayOut follows it if the step has
    // one.
    if (error.kind == qv::Fail::refused) return error.what() + (wayOut ? "|" + std::string(wayOut) : "");
    const bool saysWhatToDo = error.kind == qv::Fail::lost || error.kind == qv::Fail::full;
    return texts::failure(told, error) + (saysWhatToDo ? "" : "|Intente totalizar de nuevo la operación en proceso");
}

}  // namespace shop::sales
