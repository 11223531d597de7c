#include "inventory/windows/stock_window.h"

#include <algorithm>

#include "data/company/numbers.h"
#include "data/company/period.h"
#include "data/company/processing_date.h"
#include "data/documents/leaving.h"
#include "data/documents/resume_question.h"
#include "data/lookups/almacenes.h"
#include "data/products/stock.h"
#include "runtime/store/records.h"
#include "runtime/windows/field_rules.h"
#include "runtime/windows/scanner.h"

using namespace ui;

namespace shop::inventory {

// One document after the other

void StockWindow::opened() {
    if (std::ranges::none_of(kind_.kinds, [](const StockKind* kind) { return kind->allowed(); })) {
        message("Ud. no esta autorizado para registrar un " + std::string(chosenKind().word) + ".");
        return w_.close();
    }
    if (!offerNewDay()) warnIfOutsidePeriod();
    bool resumed = false;
    try {
        resumed = resumeUnfinished();
    } catch (const qv::DbError& error) {  // it is offered again when the window opens
        showError(error);
        return w_.close();
    }
    if (!resumed) return begin();
    readWarehouse(first_);
    readWarehouse(second_);
    showNumber();
}

bool StockWindow::resumeUnfinished() {
    for (std::size_t i = 0; i < kind_.kinds.size(); ++i) {
        if (!kind_.kinds[i]->allowed()) continue;
        document_.changeKind(*kind_.kinds[i]);
        const std::string control = askWhichToResume(document_);
        if (control.empty()) continue;
        document_.resume(control);
        choice_ = static_cast<std::int32_t>(i);
        showLines(-1);
        listEntered_ = true;
        w_.focus(*list_);
        return true;
    }
    return false;
}

/** Starts a document of the window's own kind, or else of one that the user may record. A full counter closes the window. */
void StockWindow::begin() {
    choice_ = kind_.ownKind;
    for (std::size_t i = 0; i < kind_.kinds.size() && !chosenKind().allowed(); ++i)
        choice_ = static_cast<std::int32_t>(i);
    document_.begin(chosenKind());
    habits_.scans.clear();
    listEntered_ = false;
    showLines(-1);
    if (!kind_.keepsWarehouses) first_.code = kind_.firstWarehouse;
    readWarehouse(first_);
    if (!showNumber()) w_.close();
}

/** Shows the document's next number. False: the counter is full, and the user was told so. */
bool StockWindow::showNumber() {
    try {
        number_ = comingNumber(document_.kind().counter);
        return true;
    } catch (const qv::DbError& error) {
        if (error.kind != qv::Fail::refused && error.kind != qv::Fail::gone) throw;
        showError(error, "", Icon::warning);
        return false;
    }
}

bool StockWindow::confirmDiscard() {
    return document_.lines().empty() || ask("¿Desea anular la carga de esta transacción?");
}

/** The lines depend on the kind and on the first warehouse, so coming back to one of these gives them up. */
void StockWindow::startOverAt(Control& field) {
    if (rows_.empty()) {
        listEntered_ = false;  // the list offers a first line again
        return;
    }
    if (!confirmDiscard()) return w_.focus(*list_);
    try {
        document_.discard();
    } catch (const qv::DbError& error) {
        showError(error);
        return w_.focus(*list_);
    }
    if (&field != first_.field) return begin();
    document_.begin(chosenKind());
    listEntered_ = false;
    showLines(-1);
}

bool StockWindow::mayLeave() { return confirmDiscard() && discardOnLeaving(document_); }

void StockWindow::total() {
    if (rows_.empty() || document_.checkAuthorised().refused()) return w_.focus(*authorised_);
    if (!ensureHeader()) return;
    const bool showsTotal = kind_.line.showsCosts(document_.kind());
    if (!totalStockDocument(kind_.totals, document_, first_.alm.nombre, showsTotal)) return w_.focus(*list_);
    afterSaving("", [this] {
        w_.focus(*start_);
        begin();
    });
}

// The header

/** Puts the code into its usual form and shows its name. Returns whether there is such a warehouse. */
bool StockWindow::readWarehouse(Warehouse& warehouse) {
    warehouse.code = warehouseCode(warehouse.code.str());
    if (warehouse.code.empty()) warehouse.alm.clear();
    if (warehouse.alm.codigo == warehouse.code) return !warehouse.code.empty();
    warehouse.alm.codigo = warehouse.code;
    return qv::getOrClear(warehouse.alm);
}

/** An unknown code opens the list of warehouses. Returns false when the focus has to stay. */
bool StockWindow::ensureWarehouse(Warehouse& warehouse) {
    if (readWarehouse(warehouse)) {
        return w_.back() || w_.passes({checkWarehouse(warehouse.code.str()), warehouse.code});
    }
    if (warehouse.code.empty() || !kind_.picksWarehouse) return true;
    Almacen chosen;
    const UnknownCode refusal(warehouse.code.str());
    const bool found = !w_.back() && SelectDepostio_CARDES(Request::Select, chosen);
    warehouse.code = found ? chosen.codigo.str() : "";
    readWarehouse(warehouse);
    if (!found && !w_.back()) w_.focus(*warehouse.field);
    return found;
}

/** A transfer goes on from its first warehouse to the second one. */
bool StockWindow::pickWarehouse(Warehouse& warehouse) {
    Almacen chosen;
    chosen.codigo = warehouseCode(warehouse.code.str());
    if (!(transfers() ? SelectDepostio_CARDES : Almacen_Brw)(Request::Select, chosen)) return false;
    warehouse.code = chosen.codigo;
    warehouse.alm = chosen;
    if (!transfers()) return true;
    if (first_.code == second_.code) {
        w_.passes({"No puede generar una operación de traslado o traspaso dentro del mismo almacén.", second_.code});
    } else if (second_.code.empty()) {
        const UnknownCode noneTyped;
        pickWarehouse(second_);
    }
    return true;
}

void StockWindow::reachAuthorised() {
    if (transfers() && first_.code == second_.code) {
        passes(document_.checkWarehouses());
        return w_.focus(first_.code.empty() ? *first_.field : *second_.field);
    }
    if (!kind_.picksWarehouse && first_.code.empty()) {
        first_.code = "01";
        readWarehouse(first_);
    }
    if (!kind_.asksForWarehouse) return;
    const UnknownCode noneTyped;
    if (first_.code.empty())
        pickWarehouse(first_);
    else if (transfers() && second_.code.empty())
        pickWarehouse(second_);
}

/** Returns false when something is missing, and sends the focus there. */
bool StockWindow::ensureHeader() {
    if (rows_.empty()) offerNewDay();
    Warehouse& wrong = transfers() && holdsStock(first_.code.str()) ? second_ : first_;
    if (!w_.passes({document_.checkWarehouses(), wrong.code})) return false;
    if (!w_.passes({document_.checkAuthorised(), authorised_->variable()})) return false;
    document_.headerChanged();
    return true;
}

// The lines

/** The list is entered with a complete header, and then the first line is offered. */
void StockWindow::enterList() {
    if (!ensureHeader() || (listEntered_ && habits_.scans.empty())) return;
    listEntered_ = true;
    w_.post(*add_);
}

/** Giving up a line does not lose what was scanned after it. */
void StockWindow::addLines() {
    if (!ensureHeader()) return;
    w_.focus(*list_);
    StockLineEnd end = StockLineEnd::stored;
    while ((end == StockLineEnd::stored || !habits_.scans.empty()) && w_.open()) {
        const bool first = rows_.empty();
        end = editStockLine(kind_.line, Request::Insert, document_, document_.newLine(), habits_);
        if (document_.lines().size() == rows_.size()) continue;
        showLines(-1);
        if (first) offerNewDay();  // its form can have stood open since yesterday
    }
    if (end == StockLineEnd::totals) total();
}

void StockWindow::changeLine() {
    if (!list_->any() || !ensureHeader()) return;
    w_.focus(*list_);
    const int row = list_->row();
    const Line& line = document_.lines()[static_cast<std::size_t>(row)];
    const StockLineEnd end = editStockLine(kind_.line, Request::Change, document_, line, habits_);
    if (end == StockLineEnd::left) return;
    showLines(row);
    if (end == StockLineEnd::totals) return total();
    if (row + 1 == count_) w_.post(*add_);
}

void StockWindow::removeLine() {
    if (!list_->any()) return;
    w_.focus(*list_);
    const int row = list_->row();
    if (!ask("¿Desea borrar " + row_.name.str() + "?")) return;
    document_.remove(std::string(document_.lines()[static_cast<std::size_t>(row)].det.fechora.str()));
    showLines(std::max(0, row - 1));
}

/** A product that is scanned or typed on the list begins a new line. */
bool StockWindow::scanned(const std::string& text, bool fast) {
    const bool any = list_->any();
    const auto isProduct = [&] { return productOf(text).has_value(); };
    if (!meansProduct(text, fast, isProduct, any ? row_.code.str() : "", any ? row_.name.str() : "")) return false;
    sought_.clear();
    addScanned(habits_, text, [this] { addLines(); });
    return true;
}

/** A product that is scanned in the header becomes a line as soon as the header is complete. */
void StockWindow::scannedEarly(const std::string& text) {
    const qv::Verdict warehouses = document_.checkWarehouses(), authorised = document_.checkAuthorised();
    if (isTyping(w_)) return keepForLines(habits_, text, "");
    if (warehouses.refused() || authorised.refused())
        return keepForLines(habits_, text, (warehouses.refused() ? warehouses : authorised).why());
    listEntered_ = true;
    addScanned(habits_, text, [this] { addLines(); });
}

void StockWindow::showLines(int row) {
    rows_.clear();
    for (const Line& line : document_.lines()) rows_.push_back({line.det.codpro, line.det.descrip1, line.det.cantidad});
    count_ = static_cast<std::int32_t>(rows_.size());
    total_ = document_.total();
    list_->reload();
    list_->go(row);
}

}  // namespace shop::inventory
