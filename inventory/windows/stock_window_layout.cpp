/*
 * Builds the window in which stock documents are entered: kind and warehouses, header, number and
 * totals, the list of lines, the commands and the keys between them. The constructor calls the add
 * functions in screen order, and they bind the controls to members, so that what the user types
 * lands in document_, choice_ or sought_. The handlers hold little logic themselves and pass on to
 * the methods that start over, scan, edit lines and total. addKeys() has to follow the others,
 * because it dereferences field pointers that they set.
 */
#include <algorithm>

#include "data/company/session.h"
#include "data/documents/questions.h"
#include "data/lookups/lookups.h"
#include "inventory/windows/stock_window.h"
#include "runtime/windows/list_editing.h"
#include "runtime/windows/scanner.h"

using namespace ui;

namespace shop::inventory {

namespace {

// Keys that lead backwards; addKeys() makes them close the window on the starting field and return
// to the warehouse from the authorised person.
constexpr int backKeys[] = {key::Up, key::Esc, key::BackTab};

}  // namespace

// document_ is built from chosenKind(), which reads kind_ and choice_. This works because the
// class declares both before document_, and members are initialised in the order of declaration.
StockWindow::StockWindow(StockWindowKind kind)
    : kind_(std::move(kind)), choice_(kind_.ownKind), document_(chosenKind()), w_(kind_.title, kind_.name) {
    document_.edition = kind_.edition;
    w_.full();
    w_.commandsRight();
    w_.arrowsMove();
    addsScans(
        w_, [this](const std::string& scan) { return productScanned(scan, kind_.line.finder, habits_).has_value(); },
        [this](const std::string& scan) { scannedEarly(scan); });
    w_.column(2);
    w_.group();
    addKindField();
    addWarehouseField(first_, transfers() ? "&Desde Almacén:" : "Alma&cén:");
    if (transfers()) addWarehouseField(second_, "&Hasta Almacén:");
    // addKindField() sets start_ only when the user can choose a kind; otherwise each document
    // starts at the first warehouse.
    if (!start_) start_ = first_.field;
    addHeaderFields();
    w_.column(1);
    addNumberFields();
    w_.band();
    addLineList();
    addCommands();
    addKeys();
    w_.opened([this] { opened(); });
    w_.closing([this] { return mayLeave(); });
}

/** A user who may record only one of the kinds has no choice. */
void StockWindow::addKindField() {
    if (kind_.kinds.size() < 2) return;
    std::vector<ui::Choice> choices;
    for (const StockKind* kind : kind_.kinds) choices.push_back({kind->caption, static_cast<int>(choices.size())});
    // A single kind that is not allowed disables the whole option, and the return below then
    // leaves start_ null.
    const bool open = std::ranges::all_of(kind_.kinds, [](const StockKind* kind) { return kind->allowed(); });
    Control& option = w_.option("Tipo Movimiento:", choice_, std::move(choices)).enable(open);
    if (!open) return;
    start_ = &option;
    option.selected([this] { startOverAt(*start_); }).on(key::Down, [this] { w_.focus(*first_.field); });
    // choice_ is bound to the option, so chosenKind() already gives the new kind here. If no
    // number can be shown for it, the window closes.
    option.accepted([this] {
        document_.changeKind(chosenKind());
        if (!showNumber()) w_.close();
    });
}

void StockWindow::addWarehouseField(Warehouse& warehouse, const char* caption) {
    warehouse.field = &w_.entry(caption, warehouse.code).size(96).touched();
    warehouse.field->tip("Indique el código del depósito o almacén a buscar.");
    if (kind_.picksWarehouse) warehouse.field->pick([this, &warehouse] { return pickWarehouse(warehouse); });
    warehouse.field->accepted([this, &warehouse] { ensureWarehouse(warehouse); });
    w_.text("", warehouse.alm.nombre).beside().size(90).wide();
}

void StockWindow::addHeaderFields() {
    if (kind_.costCentre)
        w_.entry("Centro costo para consumo interno:", cpd_.centrocosto)
            .size(170)
            .wide()
            .lookup(cen_, CentrosCosto_Brw);
    authorised_ = &w_.entry(kind_.person, cpd_.nombre, "s40").size(170).wide();
    authorised_->tip("Indique el Nombre de la persona autorizada.").selected([this] { reachAuthorised(); });
    w_.entry("&Observaciones:", cpd_.descrip1, "s40").size(170).wide().tip(kind_.observationTip);
    Control& last = w_.entry("", cpd_.descrip2, "s40").size(170).wide().tip(kind_.observationTip);
    // The last header field leads into the list, whose selected handler runs enterList().
    for (const int key : {key::Enter, key::Down, key::Tab}) last.on(key, [this] { w_.focus(*list_); });
    w_.check("¿Se ca&lcula " + withoutMnemonic(glo->idimpuesto.str()) + "?", document_.taxed)
        .showIf([this] { return document_.kind().taxable; })
        .accepted([this] {
            // The document has to learn of the change before its total is read again for the
            // screen.
            document_.headerChanged();
            total_ = document_.total();
        });
}

void StockWindow::addNumberFields() {
    w_.group();
    w_.text(kind_.number, number_, "n06");
    w_.text("Fecha:", dct->fechaproceso, "d06b");
    w_.text("Total items:", count_);
    // Decided once, for the kind the window opens with; a later change of kind neither adds nor
    // removes this total.
    if (kind_.line.showsCosts(chosenKind())) w_.total("Total:", total_, "n-17.2");
}

void StockWindow::addLineList() {
    list_ = &w_.list(row_, rows_).rows(3).locate(sought_).empty("Escanee un producto, o «Agregar» pone el primero");
    sortsForNow(*list_).column("Código", row_.code).width(16);
    list_->column("Descripción", row_.name);
    list_->column("Cantidad", row_.quantity, transfers() ? dct->maskcant.str() : "n-14.3").width(12);
    // Enter first treats the text in the locator as a scan; when scanned() does not take it, the
    // highlighted line is changed instead.
    list_->selected([this] { enterList(); }).accepted([this] {
        if (!scanned(sought_.str(), false)) changeLine();
    });
    list_->on(key::Esc, [this] { total(); });
    list_->on(key::Insert, [this] { addLines(); }).on(key::Delete, [this] { removeLine(); });
    onScan(*list_, [this](const std::string& text, bool fast) { return scanned(text, fast); });
}

void StockWindow::addCommands() {
    const auto some = [this] { return !rows_.empty(); };
    add_ = &w_.command("&Agregar", [this] { addLines(); }).icon("plus").tip("[Insertar]");
    add_->enableIf([this] { return listEntered_; });
    w_.command("&Modificar", [this] { changeLine(); }).icon("pencil").tip("[Enter]").enableIf(some);
    w_.command("&Borrar", [this] { removeLine(); }).icon("trash-2").tip("[Supr]").enableIf(some);
    w_.command("&Totalizar",
               [this] {
                   // The command checks for lines before totalling, whereas Esc on the list calls
                   // total() directly.
                   ensureLines(!rows_.empty());
                   total();
               })
        .icon("receipt-text")
        .main()
        .tip("Presione para Totalizar|ó Presione tecla [Esc]");
    w_.cancel("&Salir").icon("log-out");
}

/** The arrows pass by the cost centre, which most documents leave empty. */
void StockWindow::addKeys() {
    Warehouse& last = transfers() ? second_ : first_;
    // Down moves on only when the warehouse holds; the last warehouse is the destination in a
    // transfer and the single one otherwise.
    last.field->on(key::Down, [this, &last] {
        if (ensureWarehouse(last)) w_.focus(*authorised_);
    });
    for (const int key : backKeys) {
        start_->on(key, [this] { w_.close(); });
        authorised_->on(key, [this, &last] { w_.focus(*last.field); });
    }
    first_.field->selected([this] { startOverAt(*first_.field); });
    if (!transfers()) return;
    // A destination needs its origin first, so reaching this field with an empty origin opens the
    // choice of the origin.
    second_.field->selected([this] {
        if (first_.code.empty()) pickWarehouse(first_);
    });
}

}  // namespace shop::inventory
