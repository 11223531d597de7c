/*
 * Lists the components of a kit and lets the user complete their serials and prices by form or by
 * scanner. The kit's parts hold the real data, while the rows on screen are copies in the same
 * order, so a row number is also an index into the parts. A change goes to the part first; then
 * the rows and sums are rebuilt and the highlight moves to the next gap. What is still missing is
 * read from the copies, so it is right only after that rebuild.
 */
#include <algorithm>

#include "data/company/session.h"
#include "data/documents/views.h"
#include "data/money.h"
#include "data/products/details.h"
#include "data/products/serial_ledger.h"
#include "runtime/windows/scanner.h"
#include "runtime/windows/window_options.h"
#include "sales/selling/line_dialogs.h"
#include "sales/selling/line_entry.h"

using namespace ui;

namespace shop::sales {

namespace {

// A part with quantity zero lacks nothing, whatever its state says.
bool lacks(const DetMovML& det, LineState state) { return det.tipodet == state && det.cantidad != 0; }

/** The components of the kit being sold. Only those that lack something can be changed. */
class PartsWindow {
  public:
    PartsWindow(Draft& draft, Line& kit);
    bool run();

  private:
    void addColumns();
    void showParts();
    // Does not look at the quantity, so a part with quantity zero can still be opened here,
    // although goToMissing and whatIsMissing pass over it.
    bool rowLacksSomething() const {
        return list_->any() && (row_.tipodet == withoutSerials || row_.tipodet == withoutPrice);
    }
    void goToMissing();
    bool scanned(const std::string& serial);
    void rowEntered();
    void change();
    void showSerialsOrPhoto(int item);
    const char* whatIsMissing() const;

    Draft& draft_;
    Line& kit_;
    DetMovML row_;
    std::vector<DetMovML> rows_;
    Money goods_, services_, all_;
    std::int32_t count_ = 0;
    Window w_{"Componentes de un compuesto", "Componentes_Brw"};
    List* list_ = nullptr;
};

PartsWindow::PartsWindow(Draft& draft, Line& kit) : draft_(draft), kit_(kit) {
    // If the product is no longer found, only the heading changes to "No existe"; the parts come
    // from the kit and can still be completed.
    const std::optional<TypedProduct> product = productOf(kit.det.codpro);
    const InventML inv = product ? product->inv : InventML();
    w_.text(withoutMnemonic(product ? inv.descrip1 + " " + inv.descrip2 + " " + inv.descrip3 : "No existe"));
    list_ = &w_.list(row_, rows_).rows(7);
    addColumns();
    list_->accepted([this] { rowEntered(); }).menu("&Ver Seriales|Ver Foto", [this](int item) {
        showSerialsOrPhoto(item);
    });
    onScan(*list_, [this](const std::string& text, bool fast) { return fast && scanned(text); });
    w_.group();
    w_.text("Monto Productos:", goods_);
    w_.text("Total:", count_).beside();
    w_.text("Monto Servicio:", services_);
    w_.text("Total Compuesto:", all_).beside();
    w_.command("&Modificar", [this] { change(); }).icon("pencil").enableIf([this] { return rowLacksSomething(); });
    w_.cancel("&Salir").main();
    w_.closing([this] {
        const char* const why = whatIsMissing();
        if (!why) return true;
        w_.focus(*list_);
        return choose(why, "&Volver al renglón|&Aceptar", 2, Icon::warning, "Mensaje de Advertencias") == 1;
    });
    // Needs list_ to be set, because showParts reloads it. goToMissing comes after, as it searches
    // the rows just filled.
    showParts();
    goToMissing();
}

void PartsWindow::addColumns() {
    list_->column("", {});
    list_->column("Código", row_.codpro);
    list_->column("Descripción", row_.descrip1).width(30);
    list_->column("Cantidad", row_.cantidad, dct->maskcant);
    list_->column("Precio", row_.precosuni, "n15.2");
    list_->column("Total", row_.total, "n16.2");
    list_->row([this](Style& style) { markLine(row_, style); });
}

// Sums start from zero on each call. Goods of 100 and 20 with a service of 30 give 120, 30 and
// 150, and a count of 3: it counts components, not their quantities.
void PartsWindow::showParts() {
    rows_.clear();
    goods_ = services_ = 0;
    for (const Line& part : kit_.parts) {
        rows_.push_back(part.det);
        (part.det.tipinv ? services_ : goods_) += part.det.total;
    }
    all_ = goods_ + services_;
    count_ = static_cast<std::int32_t>(rows_.size());
    list_->reload();
}

/** Highlights the first part that lacks something. */
void PartsWindow::goToMissing() {
    const auto missing = std::ranges::find_if(
        rows_, [](const DetMovML& det) { return lacks(det, withoutSerials) || lacks(det, withoutPrice); });
    if (missing != rows_.end()) list_->go(static_cast<int>(missing - rows_.begin()));
}

/** A serial goes to the part that has it in stock. False: none has it. */
bool PartsWindow::scanned(const std::string& serial) {
    // One place per part, in the order of the parts, so that there[i] answers for kit_.parts[i].
    SerialsAt places;
    for (const Line& part : kit_.parts) places.push_back({part.det.codpro.str(), part.det.codalent.str(), serial});
    const std::vector<bool> there = areOnHand(places);
    if (std::ranges::find(there, true) == there.end()) return false;
    // Compares by serialKey, as the draft does for its other lines. Both this kit's parts and the
    // lines beside it are searched, so one serial cannot be taken twice.
    const auto isHere = [&](const Line& part) {
        return std::ranges::any_of(part.serials,
                                   [&](const std::string& one) { return serialKey(one) == serialKey(serial); }) ||
               draft_.serialsBeside(part.det).contains(serialKey(serial));
    };
    for (std::size_t i = 0; i < there.size(); ++i) {
        Line& part = kit_.parts[i];
        if (!there[i] || !lacks(part.det, withoutSerials)) continue;
        // A serial already in use leaves the loop for the beep and the message, before anything is
        // added.
        if (std::ranges::any_of(kit_.parts, isHere)) break;
        part.serials.push_back(serial);
        // The part keeps its state until its serials are as many as its quantity. With quantity 2
        // the first scan changes nothing here; the second makes it plain, or withoutPrice if its
        // price is zero.
        if (hasItsSerials(part)) part.det.tipodet = part.det.precosuni ? plain : withoutPrice;
        showParts();
        goToMissing();
        if (!whatIsMissing()) w_.close();
        return true;
    }
    beep();
    message("El serial " + withoutMnemonic(serial) + " ya está en este documento.");
    return true;
}

/** Enter completes the row. Where nothing is missing any more, it goes on with the sale. */
void PartsWindow::rowEntered() {
    // The row's own gap comes first. On a complete row Enter does nothing while another part still
    // lacks something.
    if (rowLacksSomething())
        change();
    else if (!whatIsMissing())
        w_.close();
}

void PartsWindow::change() {
    if (!rowLacksSomething()) return;
    w_.focus(*list_);
    // The index is valid because rowLacksSomething is false for an empty list. False from the form
    // means an unchanged part, so nothing is rebuilt.
    if (MovimientoComponente_Frm(draft_, kit_.parts[static_cast<std::size_t>(list_->row())])) {
        showParts();
        goToMissing();
    }
}

void PartsWindow::showSerialsOrPhoto(int item) {
    if (!list_->any()) return;
    if (item == 1) return VerSeriales(kit_.parts[static_cast<std::size_t>(list_->row())].serials);
    if (const auto product = productOf(row_.codpro)) MuestraFoto(product->inv.foto);
}

/** Tells what a component still lacks. Only goods that are handed over have to be complete. */
const char* PartsWindow::whatIsMissing() const {
    const auto any = [this](LineState state) {
        return std::ranges::any_of(rows_, [state](const DetMovML& det) { return lacks(det, state); });
    };
    // For kinds of sale that need not be complete, this makes run() true even with gaps left in
    // the list.
    if (!kindOf(draft_.kind).complete) return nullptr;
    if (any(withoutSerials)) return "Existen productos a los cuales no se les han asignado los seriales.";
    return any(withoutPrice) ? "Existen productos sin precio." : nullptr;
}

bool PartsWindow::run() {
    w_.run();
    return !whatIsMissing();
}

}  // namespace

// The parts are changed in place, so what was completed stays in the kit even if the result is
// false.
bool Componentes_Brw(Draft& draft, Line& kit) { return PartsWindow(draft, kit).run(); }

void markLine(const DetMovML& det, Style& style) {
    if (det.tipodet == kit) style.icon = "package";
    if (!lacks(det, withoutSerials) && !lacks(det, withoutPrice)) return;
    style.icon = det.tipodet == withoutSerials ? "scan-barcode" : "circle-dollar-sign";
    style.colour = Tone::warning;
}

}  // namespace shop::sales
