/*
 * Builds the window that a till keeps from sale to sale, and keeps its contents in step with the
 * draft. The constructor adds the controls once and binds them to members of the class; afterwards
 * it is mainly these members that change. showLines() copies the draft's lines into rows_,
 * showButtonProducts() reads the products behind the buttons, and follow() works out title, sums
 * and tile prices from the draft and those products. The lines themselves stay in draft_, and a
 * row finds its line again by its stamp.
 */
#include <algorithm>
#include <ranges>

#include "data/company/session.h"
#include "data/documents/line_store.h"
#include "pos/windows/till_window.h"
#include "runtime/store/records.h"
#include "runtime/windows/list_editing.h"
#include "runtime/windows/pages.h"
#include "runtime/windows/scanner.h"
#include "runtime/windows/touch.h"
#include "sales/core/loading.h"
#include "sales/selling/line_dialogs.h"

using namespace ui;
using namespace shop::sales;

namespace shop::pos {

namespace {

constexpr int keypadNeeds = 900;     // pixels of height; on a lower screen the quick buttons need its room
constexpr std::size_t fewLines = 6;  // are found without a field to search them
constexpr auto money = "n-17.2", moneyOrBlank = "n-17.2b";

const char* modeOf(SaleKind kind) {
    switch (kind) {
        case SaleKind::deliveryNote:
            return "Emitir notas de entrega a clientes";
        case SaleKind::quote:
            return "Emitir cotización";
        case SaleKind::returned:
            return "Devolución de factura";
        case SaleKind::order:
            return "Recibir pedidos de clientes";
        // Invoices come here, and so would a kind that is added without a text of its own.
        default:
            return "Facturación";
    }
}

/** The signed-in user's name; empty at a station without a cash register. */
std::string cashierName() {
    SecUsuML sec;
    sec.coduser = glo->coduser;
    // usacaja is tested first, so a station without a register reads no user. A user who is not
    // found gives an empty name too.
    return dct->usacaja && qv::get(sec) ? sec.descrip.str() : "";
}

// Leaves out a count of 0 and puts the separator only between two parts: 2 and 1 give "2 sin
// seriales  ·  1 sin precio".
void countInto(std::string& text, int count, const char* what) {
    if (count) text += (text.empty() ? "" : "  ·  ") + std::to_string(count) + " " + what;
}

}  // namespace

// Members are built in the order in which the class declares them, whatever the order here. draft_
// must stand before sale_, which takes it, and cashier_ before w_, whose title names the cashier.
TillWindow::TillWindow(const TillKind& till, SaleKind kind)
    : till_(till),
      draft_(kind, SaleRules::now(till.variant)),
      sale_(draft_, *this,
            {.asksBeforeRemoving = till.asksBeforeRemoving,
             .editsDescriptions = false,
             .approvesRemovals = true,
             .completesSerials = true}),
      hasBox_(till.quickEntry && dct->canautomat),
      cashier_(cashierName()),
      w_(title(), till.name) {
    w_.full();
    forFingers(w_);
    addsScans(
        w_, [this](const std::string& scan) { return isProductsBarcode(scan); },
        [this](const std::string& scan) { scanned(scan); });
    w_.column(till.buttonTexts ? 10 : 14);
    // Must come before addLineList(), which hands the box set here to the list.
    addEntryCard();
    addLineList();
    addSums();
    w_.column(10);
    for (int page = 0; page < QuickButtons::pageCount; ++page) addButtonPage(page);
    w_.tab("&Herramientas");
    w_.grid(4);
    addImportTools();
    addEnquiryTools();
    addStationTools();
    if (till.refocuses) separatePages(w_, [this] { backToWork(); });
    w_.tab("");
    addProgrammedKeys();
    if (hasBox_) foldsBelow(w_.keypad(), keypadNeeds);
    w_.band();
    addToolbar();
    addKeys();
    w_.computed([this] { follow(); });
    // The first sale begins in opened() and not here, so the controls it fills exist by then.
    w_.opened([this] { opened(); });
    w_.closing([this] { return mayLeave(); });
}

bool TillWindow::isProductsBarcode(const std::string& scan) const {
    // The look of the scan is tested first, and only what passes is compared with the products. A
    // scan that fails either test is not sold by the window's own scan handler.
    return looksLikeBarcode(scan, true) && productTyped(scan, sale_.habits.byReference);
}

// Also called while w_ is being built, so it may use only members declared before w_.
std::string TillWindow::title() const {
    // An empty title is told by its first character, so till_.title must not be null.
    std::string title = *till_.title ? std::string(till_.title) + "  ·  " : "";
    title += modeOf(draft_.kind);
    if (dct->usacaja) title += ". Cajero : ---" + cashier_ + "---";
    // 0 adds nothing, 1 takes the first name, and any other value the second.
    const std::uint8_t regime = till_.showsCustomer ? draft_.cpd.tiporegimen : 0;
    if (regime) title += "  ·  " + (regime == 1 ? dct->nomregimen1 : dct->nomregimen2).str();
    return title;
}

void TillWindow::addEntryCard() {
    w_.group();
    if (hasBox_) {
        const auto enter = [this](const std::string& code) {
            typed_.clear();
            scanned(code);
        };
        box_ = &w_.entry("Indique producto:", typed_).size(160, 40).wide();
        // The text is copied into a string, because enter() clears typed_ before it passes the
        // code on.
        box_->on(key::Enter, [this, enter] { enter(std::string(typed_.str())); });
        onScan(*box_, [this, enter](const std::string& code, bool fast) {
            // A fast code leaves typed_ alone, so what was begun by hand stays in the box. Any
            // other code empties it.
            if (fast)
                scanned(code);
            else
                enter(code);
            return true;
        });
        box_->tip("Código del producto|[F2] Busca un producto por su código o su nombre");
        box_->on(key::F2, [this] { searchProduct(); });
        box_->on(key::Up, [this] { highlightNext(*list_, -1); });
        box_->on(key::Down, [this] { highlightNext(*list_, 1); });
        Control& clear = w_.button("Limpiar", [this] {
            typed_.clear();
            backToWork();
        });
        // The button takes scans as well, since it may hold the focus when one comes.
        onScan(clear.icon("eraser").size(104, 40).beside(), [this](const std::string& code, bool) { scanned(code); });
    }
    if (till_.showsCustomer) {
        w_.text("Cliente:", customer_).size(160).wide();
        w_.text("").size(104).beside().tone(Tone::muted).captionFrom([this] {
            return std::to_string(lineCount_) + (lineCount_ == 1 ? " renglón" : " renglones");
        });
    }
    if (till_.showsFiscalNumber) sale_.after.addNumber(w_, number_);
    sale_.after.addPending(w_);
}

void TillWindow::addLineList() {
    // Serves the search field and the list alike. Slow input is sold only if it looks like a
    // barcode; false leaves it to the control as text to search for.
    const auto takesScan = [this](const std::string& text, bool fast) {
        if (!fast && !looksLikeBarcode(text, false)) return false;
        scanned(std::string(text));
        return true;
    };
    Control& search = w_.entry(captionOf("Buscar en detalle:", "Buscar:"), sought_).size(160).wide();
    // Shown from the seventh line on. While text is in it, it stays even if lines are removed, so
    // a search does not lose its field.
    search.showIf([this] { return rows_.size() > fewLines || !sought_.empty(); });
    search.tip("Código o descripción de un renglón");
    onScan(search, takesScan);
    // All three only end the search. Selling or changing a line takes a further Enter on the list,
    // which leads to lineEntered().
    for (const int key : {key::Enter, key::Down, key::Esc})
        search.on(key, [this] {
            sought_.clear();
            w_.focus(*list_);
        });

    // row_ holds the list's current row; currentLine() relies on its stamp.
    list_ = &w_.list(row_, rows_).rows(2).locate(sought_).empty("Lea un código o toque un producto");
    sortsForNow(*list_).column("", {});
    givesWay(list_->column("Código", row_.code));
    list_->column("Descripción", row_.description).width(24);
    list_->column("Cantidad", row_.quantity, dct->maskcant).width(5);
    if (till_.columns == TillKind::Columns::main)
        addMainColumns();
    else
        addListColumns();
    list_->row([this](Style& style) { styleRow(style); });
    list_->accepted([this] { lineEntered(); });
    onScan(*list_, takesScan);
    // box_ is null at a till without the box.
    if (hasBox_) list_->typesInto(*box_);
    list_->on(key::Delete, [this] { sale_.removeLine(); });
    list_->menu("", [this](int) {
        sale_.lineMenu([this] { addLines(); });
        backToWork();
    });
    if (till_.showsDescription) w_.text("", row_.description);
}

void TillWindow::addMainColumns() {
    givesWay(list_->column("Precio unitario", row_.price, money));
    givesWay(list_->column("", row_.discount, moneyOrBlank));
    list_->column("Total", row_.total, money).width(8);
}

void TillWindow::addListColumns() {
    // With net, the total divided by the quantity stands in front and row_.price follows after the
    // total. Otherwise row_.price stands in front and is not added a second time.
    const bool net = till_.columns == TillKind::Columns::net;
    const auto further = [this](const char* heading, qv::Variable field, const char* picture, int width) {
        beyondEdge(list_->column(heading, field, picture).width(width));
    };
    list_->column("Precio", net ? row_.netPrice : row_.price, money).width(7);
    list_->column("Total", row_.total, money).width(7);
    if (net) further("Precio", row_.price, money, 8);
    further("Descuento", row_.discount, money, 8);
    further("%", row_.percent, "n6.2", 6);
    if (dct->vercostoinfovent) further("Costo", row_.cost, money, 8);
    further("CODREF", row_.reference, "", 14);
    further("MONTOIMP", row_.vat, money, 8);
    further("MONTOIMP 2", row_.tax2, money, 8);
    further("MONTOIMP 3", row_.tax3, money, 8);
}

void TillWindow::styleRow(Style& style) const {
    // A row whose line is no longer in the draft keeps the plain style.
    const Line* line = draft_.line(row_.stamp.str());
    if (!line) return;
    if (line->det.tipinv) style.icon = "wrench";
    markLine(line->det, style);
    // Tested last, so that missing serials win over the icon and colour set above.
    if (!waitsForSerials(*line)) return;
    style.icon = "scan-barcode";
    style.colour = Tone::warning;
}

void TillWindow::addSums() {
    const SaleRules& rules = draft_.rules;
    // The variables refer to members of the window, so follow() only has to assign new values to
    // these. Locals would be gone when the cells are drawn.
    std::vector<std::pair<std::string, qv::Variable>> amounts{
        {"Monto productos", totals_.goods}, {rules.vatName.str(), vat_}, {"Monto servicio", totals_.services}};
    if (till_.showsCounts) amounts.emplace_back("Base imponible", base_);
    w_.group();
    for (std::size_t i = 0; i < amounts.size(); ++i) {
        Control& amount = w_.text(withoutMnemonic(amounts[i].first) + ":", amounts[i].second, money).size(64);
        foldsBelow(amount, besideKeyboard);
        if (i % 2) amount.beside();
    }
    // fixed is 3 or 4. With 3 the last row has a free place, so the first further tax goes beside
    // it and the second opens a new row; with 4 it is the other way round.
    const std::size_t fixed = amounts.size();
    addFurtherTax(0, fixed % 2);
    addFurtherTax(1, fixed % 2 == 0);
    // An odd number of cells leaves a gap, which the empty text fills: 3 fixed and 2 further taxes
    // make 5 and need it, 3 and 1 make 4 and do not. It is worked out anew because the rules
    // change with the sale.
    const auto isOdd = [this, fixed] {
        return (fixed + static_cast<std::size_t>(draft_.rules.furtherTaxes())) % 2 != 0;
    };
    foldsBelow(w_.text("").beside().showIf(isOdd), besideKeyboard);
    addCounts();
    w_.total("Total:", sum_, money);
}

/** Adds a cell for the tax 2 or 3 at this place. Both come and go with the rules of each sale. */
void TillWindow::addFurtherTax(int place, bool beside) {
    // Both cells are made at each place, and showIf() lets at most one appear. If furtherTax(0) is
    // 3, the first place shows tax 3 and hides its cell for tax 2.
    for (int tax : {2, 3}) {
        Control& amount = w_.text("", tax == 2 ? totals_.tax2 : totals_.tax3, money).size(64);
        amount.captionFrom(
            [tax] { return withoutMnemonic((tax == 2 ? dct->idimpuesto2 : dct->idimpuesto3).str()) + ":"; });
        amount.showIf([this, place, tax] { return draft_.rules.furtherTax(place) == tax; });
        foldsBelow(amount, besideKeyboard);
        if (beside) amount.beside();
    }
}

/** Adds the text that counts the lines without serials, without a price or from delivery notes, while there are any. */
void TillWindow::addCounts() {
    if (!till_.showsCounts) return;
    const auto special = [this] {
        std::string text;
        countInto(text, totals_.missingSerials, "sin seriales");
        countInto(text, totals_.missingPrices, "sin precio");
        countInto(text, totals_.fromNotes, "de nota de entrega");
        return text;
    };
    // Both controls' functions get a copy of special, since the local ends with this method. Its
    // text is empty when all three counts are 0, and that hides the cell.
    w_.text("").captionFrom(special).tone(Tone::warning).size(300).wide().showIf([special] {
        return !special().empty();
    });
}

/** Adds a page of quick buttons. The tab of a page without any product is hidden. */
void TillWindow::addButtonPage(int page) {
    const QuickButtons::Page& laidOut = buttons_.pages[page];
    w_.tab(laidOut.caption.empty() ? "Página " + std::to_string(page + 1) : withoutMnemonic(laidOut.caption.str()));
    w_.grid(QuickButtons::perRow);
    // till_.buttons must not exceed perPage, or a page would reach into the tiles of the next.
    // Tiles that are left over keep a null button, which showButtonProducts() passes over.
    for (int number = 0; number < till_.buttons; ++number) {
        const QuickButton& button = laidOut.buttons[number];
        Tile& tile = tiles_[page * QuickButtons::perPage + number];
        const qv::Variable price = till_.buttonTexts ? qv::Variable(tile.price) : qv::Variable();
        tile.button = &button;
        // The handler may keep a reference to the button, as buttons_ is constant and lives as
        // long as the window.
        tile.control = &pictureTile(w_, "", button.picture, price, [this, &button] { load(button.product); });
        tile.control->hidden(button.product.empty());
    }
}

/** Adds the buttons of the programmed keys. Where F3 to F12 do something else, a button has only its number. */
void TillWindow::addProgrammedKeys() {
    // Read while the window is built, and press keeps its own copy, so a key programmed later
    // works only in a till opened after that.
    const auto codeOf = [](int number) { return dct->field("AF" + std::to_string(number)).read().asText(); };
    bool any = false;
    // Without any code all ten buttons are hidden. With at least one, those without a code stay as
    // disabled places, so the row of numbers has no holes.
    for (int number = 3; number <= 12; ++number) any = any || !codeOf(number).empty();
    strip(w_);
    for (int number = 3; number <= 12; ++number) {
        const std::string name = (till_.altKeys ? "Alt F" : "") + std::to_string(number), code = codeOf(number);
        const auto press = [this, code] { load(code); };
        Control& tile = actionTile(w_, name, "", press).enable(!code.empty()).hidden(!any);
        foldsBelow(tile, besideKeyboard).tip(till_.altKeys ? "Teclas programadas [Alt]" : "Teclas programadas");
        // key::F1 + 3 - 1 is F3. The key is bound even without a code, as load() adds nothing for
        // an empty one.
        if (till_.altKeys)
            w_.on(key::Alt + key::F1 + number - 1, press);
        else if (!code.empty())
            numbered_.emplace_back(code, &tile);
    }
}

// What follows the sale

void TillWindow::follow() {
    w_.title(title());
    // Fetched before the sums below, which are derived from it.
    totals_ = draft_.totals();
    vat_ = totals_.vatSum();
    base_ = totals_.base();
    sum_ = totals_.total();
    lineCount_ = totals_.lines;
    // The name written in the document goes before the one in the customer's record.
    customer_ = draft_.cpd.nombre.empty() ? draft_.pro.nombre.str() : draft_.cpd.nombre.str();
    // Without a line, the text below the list would go on naming the product that was removed.
    if (!list_->any()) row_.description.clear();
    // The price depends on the draft as well as on the product, so it is worked out here and not
    // once when the products are read.
    for (Tile& tile : tiles_) tile.price = priceOfOne(draft_, tile.product, LoadRules::direct(draft_.rules));
}

/** Reads name and prices of the quick buttons' products. This is done for each sale, since prices change in the day. */
void TillWindow::showButtonProducts() {
    const auto codes = std::views::keys(numbered_);
    // One call covers the tiles and the numbered keys together.
    std::map<std::string, InventML> products = productsOf(buttons_, {codes.begin(), codes.end()});
    for (const auto& [code, tile] : numbered_) {
        // The products are looked up by codes in capitals. A code without a product gets an empty
        // record from the map, and the tip then shows the code itself.
        const InventML& inv = products[qv::upper(code)];
        tile->tip(inv.descrip1.empty() ? code : inv.descrip1.str());
    }
    for (Tile& tile : tiles_) {
        if (!tile.button) continue;
        tile.product = products[qv::upper(tile.button->product.str())];
        std::string caption = tile.button->caption;
        // The button's own caption goes first, then the product's name, then the bare code, so a
        // button with an unknown product still has a text.
        if (caption.empty()) caption = tile.product.descrip1;
        if (caption.empty()) caption = tile.button->product;
        tile.control->caption(withoutMnemonic(caption));
    }
}

// Builds all rows anew, so it has to be called after a change to the lines; the rows are copies
// and do not follow the draft by themselves.
void TillWindow::showLines(int row) {
    rows_.clear();
    // Before the loop, which looks up what this reads. The main columns have none for the
    // reference, so nothing is read for them.
    if (till_.columns != TillKind::Columns::main) readReferences();
    for (const Line& line : draft_.lines()) {
        const DetMovML& det = line.det;
        const auto reference = references_.find(det.codpro.str());
        // The net price is the total divided by the quantity: 90 for 3 gives 30. A quantity of 0
        // is caught before the division.
        rows_.push_back({.code = det.codpro,
                         .description = det.descrip1,
                         .reference = reference == references_.end() ? "" : reference->second,
                         .quantity = det.cantidad,
                         .price = det.precosuni,
                         .netPrice = det.cantidad ? det.total / det.cantidad : qv::Number(),
                         .total = det.total,
                         .discount = det.montodescuento,
                         .percent = qv::Number(det.pordes),
                         .cost = det.montocos,
                         .vat = det.montoimp,
                         .tax2 = det.montoimp2,
                         .tax3 = det.montoimp3,
                         .stamp = det.fechora.str()});
    }
    // Text left in the field would be taken by escape() and loadTyped() for a code that still
    // waits.
    sought_.clear();
    list_->reload();
    // Only after the reload, because the row is one of the new list.
    list_->go(row);
}

/** Reads the references of products that were typed or copied. If that fails, the list shows its lines without them. */
void TillWindow::readReferences() {
    std::vector<const Line*> unknown;
    for (const Line& line : draft_.lines())
        if (references_.emplace(line.det.codpro.str(), "").second) unknown.push_back(&line);
    try {
        for (const auto& [code, inv] : lineStore::products(unknown)) references_[code] = inv.codref.str();
    } catch (const qv::DbError& error) { qv::logError(till_.name, error); }
}

// Null for an empty list, so callers have to test it as changeQuantity() does.
const Line* TillWindow::currentLine() const { return list_->any() ? draft_.line(row_.stamp.str()) : nullptr; }

}  // namespace shop::pos
