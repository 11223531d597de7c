/*
 * Chooses the window, messages and rules with which serials are entered, for a document line or
 * for a product's own form. The kind of document decides whether a serial must be in the warehouse
 * already or must not be there yet. Both entry points pass the caller's list of serials to
 * editSerials() to be changed in place, and leave storing it to the caller.
 */
#include "inventory/windows/stock_serials.h"

#include "data/products/serial_ledger.h"
#include "data/products/serial_window.h"

namespace shop::inventory {

namespace {

/** The inventory's serial windows differ from the sale's in the same ways. */
constexpr SerialWindowKind window(const char* name, const char* title, SerialWindowKind::WhenComplete whenComplete,
                                  const char* runName, const char* runTip) {
    return {.name = name,
            .title = title,
            .whenComplete = whenComplete,
            .twice = "Serial ya existe.",
            .runName = runName,
            .runTitle = "Generar serie",
            .runTip = runTip,
            .confirmsRun = false};
}

// Keeps the window and its refusal together, because both follow from the kind of document. The
// text has to agree with the mustBe rule in editLineSerials().
struct LineSerials {
    SerialWindowKind window;
    const char* misplaced;  // the refusal of a serial that is, or is not, in the warehouse
};

constexpr LineSerials ofCharge{window("Cargo_Seriales", "Seriales", SerialWindowKind::refusesMore,
                                      "DatosSeriesCARDE_Frm", "Indique el número inicial del serial."),
                               "Serial ya existe en la base de datos."};
constexpr LineSerials ofDischarge{window("Descargo_Seriales", "Descargo de seriales", SerialWindowKind::refusesMore,
                                         "DatosSeriesCARDE_Frm", "Indique el número inicial del serial."),
                                  "No existe el serial indicado en el inventario."};
// Unlike the charge and the discharge, a transfer's window takes more serials than the quantity
// typed.
constexpr LineSerials ofTransfer{window("VendeSerialesTRAS", "Seriales", SerialWindowKind::takesMore,
                                        "DatosSeriesVentas_TRAS", "Indique el número inicial del serial."),
                                 "Serial no existe en el inventario."};

// The product's form has no quantity to compare the serials with, so these two windows work
// without one.
constexpr SerialWindowKind ofNewProduct = window("SerialesTMP_Frm", "Seriales", SerialWindowKind::hasNoQuantity,
                                                 "DatosSeriesInventario_Frm", "Indique el serial inicial.");
constexpr SerialWindowKind ofStoredProduct = window("Seriales_Frm", "Seriales", SerialWindowKind::hasNoQuantity,
                                                    "DatosSeriesInventarioR_Frm", "Indique el serial inicial.");

const LineSerials& serialsOf(const StockKind& kind) {
    // Asked before delivers, so that a transfer gets its own window whichever way that flag
    // stands.
    if (kind.transfers()) return ofTransfer;
    return kind.delivers ? ofDischarge : ofCharge;
}

}  // namespace

void editLineSerials(const StockDocument& document, Line& line,
                     const std::function<bool(const std::string& scan)>& namesProduct) {
    const StockKind& kind = document.kind();
    // Collected once before the window opens: the serials on the document's other lines, which
    // must not be used twice. They are looked up by serialKey(), not by the text as typed. The
    // callback refers to this local set, so it is valid only during this call.
    const auto beside = document.serialsBeside(line.det);
    editSerials({.product = line.det.codpro,
                 .warehouse = document.warehouse,
                 .description = line.det.descrip1,
                 .quantity = line.det.cantidad,
                 .offersPicker = kind.delivers,
                 .usedElsewhere = [&](const std::string& serial) { return beside.contains(serialKey(serial)); },
                 .namesProduct = namesProduct,
                 .mustBe = kind.delivers ? SerialRequest::onHand : SerialRequest::notOnHand,
                 .otherwise = serialsOf(kind).misplaced,
                 .kind = serialsOf(kind).window},
                line.serials);
}

// Any request other than Insert gets the stored product's window, and View opens that one for
// reading only. No rule about other lines or stock on hand is passed.
void editProductSerials(ui::Request request, const InventML& inv, const std::string& warehouse,
                        std::vector<std::string>& serials) {
    editSerials({.product = inv.codpro,
                 .warehouse = warehouse,
                 .description = inv.descrip1,
                 .offersPicker = false,
                 .kind = request == ui::Request::Insert ? ofNewProduct : ofStoredProduct,
                 .onlyShown = request == ui::Request::View},
                serials);
}

}  // namespace shop::inventory
