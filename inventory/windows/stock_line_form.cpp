/*
 * Runs the window in which one line of a stock document is added or changed, and sets how it
 * differs for charges, the gym and transfers. A product that is found passes through
 * takeProduct(), which fills the line; store() reads it again, checks quantity, cost and serials,
 * and then puts the line into the document. Scans that arrive early wait in the caller's
 * EntryHabits, which outlives the form, so the next form can take them up. The result tells the
 * caller whether to go on with lines or with the totals.
 */
#include "inventory/windows/stock_line_form.h"

#include <optional>

#include "data/company/session.h"
#include "data/company/texts.h"
#include "data/documents/leaving.h"
#include "data/documents/views.h"
#include "data/products/stock.h"
#include "data/users/permissions.h"
#include "inventory/windows/stock_serials.h"
#include "runtime/store/records.h"
#include "runtime/values/picture.h"
#include "runtime/windows/scanner.h"
#include "runtime/windows/window_options.h"

using namespace ui;

namespace shop::inventory {

namespace {

// Only a search by name hands the typed text to the list; the lists by code and by reference open
// without it.
std::string pickForCharge(FindBy by, const std::string& typed) {
    if (by == FindBy::name) return pickProduct(ProductPicker::stockName, typed);
    return pickProduct(by == FindBy::code ? ProductPicker::stockCode : ProductPicker::stockReference);
}

std::string pickForGym(FindBy by, const std::string& typed) {
    return pickProduct(ProductPicker::gymStock, by == FindBy::name ? typed : "");
}

// Answers with the refusal, or with an empty text for a product that may be used. A kit is tested
// first, so a product that is both a kit and generic is refused as a kit.
qv::Verdict checkForCharge(const InventML& inv, FindBy by) {
    const std::string unusable =
        by == FindBy::name ? " no puede ser utilizado en compras." : " no puede ser utilizado.";
    if (inv.procompuesto) return "Kit o producto compuesto" + unusable;
    return isOpenProduct(inv) ? "Producto generico" + unusable : "";
}

std::string pickForTransfer(FindBy by, const std::string& typed) { return findProduct(by, typed, true); }

qv::Verdict checkForTransfer(const InventML& inv, FindBy /*by*/) {
    return inv.procompuesto ? "No se pueden usar productos compuestos en esta transacción." : "";
}

/** One line: its product, its quantity and then its serials. Every way to store it leads through store(). */
class StockLineForm {
  public:
    StockLineForm(const StockLineKind& kind, Request request, StockDocument& document, Line line, EntryHabits& habits);
    StockLineEnd run();

  private:
    void addFields();
    void addAmountFields();
    void addKeys();
    void follow();
    void startOver();
    void takeProduct(const InventML& inv);
    bool store();
    bool ensureQuantity();
    bool ensureAmounts();
    bool ensureSerials();
    bool scanned(const std::string& text, bool fast);
    void nextScan();
    void total();
    void giveUp();
    void leave(StockLineEnd end);
    bool mayLeave();
    bool mayDropSerials() const;

    // Compares with the code field as well: once another code stands there, the product still held
    // in inv_ no longer counts.
    bool hasProduct() const { return !inv_.codpro.empty() && inv_.codpro == finder_->code.variable().read().text; }
    // On a document that delivers, the same kind of form shows the cost as plain text and has no
    // price field.
    bool typesAmounts() const { return kind_.typesAmounts && !document_.kind().delivers; }
    bool isProduct(const std::string& scan) const { return productScanned(scan, kind_.finder, habits_).has_value(); }

    const StockLineKind& kind_;
    const bool adding_;
    StockDocument& document_;
    Line line_;
    // An alias into line_, so the entry fields and the document's calls work on the same record.
    DetMovML& det_ = line_.det;
    EntryHabits& habits_;
    InventML inv_;
    qv::Text<60> name_;
    Money total_;  // follows the quantity while it is typed
    bool stored_ = false;
    bool refused_ = false;  // a check has stopped this line, so further scans wait for the user
    bool failed_ = false;   // the database could not store this product's line
    StockLineEnd end_ = StockLineEnd::left;
    StockLineEnd afterStoring_ = StockLineEnd::stored;  // the totals, when their button stores the line
    Window w_;
    // Filled in addFields(), because the finder places its fields in the window after the band,
    // column and group that come before it.
    std::optional<ProductFinder> finder_;
    Control *quantity_ = nullptr, *cost_ = nullptr, *price_ = nullptr, *ok_ = nullptr;
};

StockLineForm::StockLineForm(const StockLineKind& kind, Request request, StockDocument& document, Line line,
                             EntryHabits& habits)
    : kind_(kind),
      adding_(request == Request::Insert),
      document_(document),
      line_(std::move(line)),
      habits_(habits),
      w_(kind.title, kind.name) {
    // The habits are shared with the forms before and after this one; this setting does not carry
    // over.
    habits_.byReference = false;
    addFields();
    addKeys();
    if (!adding_) {
        // The code is set again after the read, which may have cleared the record. A line whose
        // product is gone thus still shows its code and its own description.
        inv_.codpro = det_.codpro;
        qv::getOrClear(inv_);
        inv_.codpro = det_.codpro;
        inv_.descrip1 = det_.descrip1;
        finder_->show(det_.codpro);
    }
    w_.computed([this] { follow(); });
    w_.opened([this] { nextScan(); });
    w_.closing([this] { return mayLeave(); });
}

StockLineEnd StockLineForm::run() {
    w_.run();
    return end_;
}

/** The form stands below the document's lines, which stay in sight. */
void StockLineForm::addFields() {
    dock(w_);
    w_.text("[Teclas del Cursor] para salir, [Esc] para Totalizar").tone(Tone::muted).size(300, 36).wide();
    w_.band();
    w_.column(7);
    w_.group();
    finder_.emplace(w_, kind_.finder, habits_, name_, [this](const TypedProduct& found) { takeProduct(found.inv); });
    finder_->code.selected([this] { startOver(); });
    finder_->name.beside().tip("Ingrese la descripción 1 del producto");
    // A kind's picture with two decimals would hide the third one that the company counts with, so
    // the company's picture wins there.
    const bool threeDecimals = qv::Picture(dct->maskcant.str()).places() == 3;
    const std::string picture = kind_.quantityPicture && !threeDecimals ? kind_.quantityPicture : dct->maskcant.str();
    quantity_ = &w_.entry("Ca&ntidad:", det_.cantidad, picture).size(180).touched().tip("Cantidad");
    w_.text("Unidad:", inv_.unidad).beside();
    if (kind_.showsCosts(document_.kind())) addAmountFields();
    ok_ = &w_.save("&Aceptar", [this] { return store(); });
    w_.cancel("&Salir");
}

void StockLineForm::addAmountFields() {
    if (typesAmounts()) {
        w_.column(4);
        w_.group();
        cost_ = &w_.entry(kind_.cost, det_.precosuni, "n-17.2").size(130).tip("Precio o Costo Unitario");
        price_ = &w_.entry("Precio venta (1):", det_.precio1, "n16.2").size(130);
        w_.text("(sin " + withoutMnemonic(glo->idimpuesto.str()) + ")").tone(Tone::muted).beside();
    } else {
        w_.column(3);
        w_.group();
        w_.text(kind_.cost, det_.precosuni, "n-23.2").size(130, 32);
    }
    w_.text("Total:", total_, "n-23.2").size(130, 32).tone(Tone::accent).tip("Monto Total");
}

void StockLineForm::addKeys() {
    // Leaving by the cursor keys works from these three fields alone; in the cost and price fields
    // the same keys move between fields.
    for (Control* field : {&finder_->code, &finder_->name, quantity_})
        for (const int key : {key::Up, key::Down, key::Esc}) field->on(key, [this] { giveUp(); });
    ok_->on(key::Esc, [this] { giveUp(); });
    // Esc in the code field first gives up what was typed. With nothing to give up, it leads a new
    // line to the totals, while a changed line is just left.
    finder_->code.on(key::Esc, [this] {
        if (!finder_->giveUpTyped()) leave(adding_ ? StockLineEnd::totals : StockLineEnd::left);
    });
    w_.on(key::Alt + 'T', [this] { total(); });
    onMainBelow(w_, [this] { total(); });
    // A quantity without a product has no meaning, so the focus is sent back to where the product
    // is entered.
    quantity_->selected([this] {
        follow();
        if (!hasProduct()) w_.focus(adding_ ? finder_->code : finder_->name);
    });
    // Enter in the quantity stores the line unless amounts are still to be typed; then Enter in
    // the sale price does it.
    quantity_->accepted([this] {
        if (!w_.accepting() && w_.key() == key::Enter && !typesAmounts()) w_.post(*ok_);
    });
    // These two pointers are set only if showsCosts() held in addFields(). A kind with
    // typesAmounts must therefore have a cost caption too, or they stay null here.
    if (typesAmounts()) {
        price_->on(key::Enter, [this] { w_.post(*ok_); });
        price_->on(key::Up, [this] { w_.focus(*cost_); });
        cost_->on(key::Up, [this] { w_.focus(*quantity_); });
        cost_->on(key::Down, [this] { w_.focus(*price_); });
        for (Control* field : {cost_, price_}) {
            field->on(key::Esc, [this] { w_.focus(*quantity_); });
            onScan(*field, [this](const std::string& text, bool fast) { return scanned(text, fast); });
        }
    }
    for (Control* field : {quantity_, ok_})
        onScan(*field, [this](const std::string& text, bool fast) { return scanned(text, fast); });
    onScan(finder_->name, [this](const std::string& text, bool) { return scanned(text, false); });  // words belong here
}

// Runs whenever the window works out its values. It keeps the description in step with the product
// and the total in step with the quantity still being typed.
void StockLineForm::follow() {
    finder_->name.locked(hasProduct());
    // Without a product the name is cleared only while it equals the old description, so words
    // typed for a search survive.
    if (hasProduct())
        name_ = inv_.descrip1;
    else if (name_ == inv_.descrip1)
        name_.clear();
    // The commas are dropped before reading: "1,200" becomes 1200, and at a unit cost of 2 the
    // total shows 2400. Text that looks like a barcode is not counted, and the line's stored
    // quantity is used instead.
    std::string typed = typedIn(*quantity_);
    std::erase(typed, ',');
    qv::Number quantity;
    const bool typing = hasProduct() && !looksLikeBarcode(typed, true) && qv::Number::read(typed, quantity);
    total_ = (typing ? quantity : qv::Number(det_.cantidad)) * det_.precosuni;
}

/** Coming back to the code of a new line empties the line. */
void StockLineForm::startOver() {
    if (!adding_) return;
    // Serials already entered belong to the product about to be dropped. If they have to stay, so
    // does the product, and the focus returns to the quantity.
    if (!mayDropSerials()) return w_.focus(*quantity_);
    inv_.clear();
    name_.clear();
    finder_->show("");
    document_.takeProduct(line_, inv_);
    det_.cantidad = 0;
    det_.precio1 = 0;
    refused_ = failed_ = false;
}

void StockLineForm::takeProduct(const InventML& inv) {
    inv_ = inv;
    document_.takeProduct(line_, inv_);
    det_.cantidad = kind_.firstQuantity;
    det_.precio1 = 0;  // what was typed belonged to the product before
    follow();
    w_.refresh();  // the total is worked out from what the quantity field shows
    if (w_.key() != key::F2) w_.focus(*quantity_);
}

// Stores the line and lets the window close by returning true. Each refusal returns false with the
// form still open and the focus on the field to correct.
bool StockLineForm::store() try {
    // The wish for the totals holds for one attempt. If this one is refused, a later plain store
    // ends as stored again.
    const StockLineEnd end = std::exchange(afterStoring_, StockLineEnd::stored);
    // The product is read anew, since it may have been changed or deleted while the form stood
    // open.
    const std::optional<TypedProduct> now = hasProduct() ? productOf(inv_.codpro) : std::nullopt;
    if (!now) {
        if (hasProduct()) message("El producto " + inv_.codpro.str() + " ya no existe.|Indique otro.");
        w_.focus(finder_->code);
        return false;
    }
    inv_ = now->inv;
    // Taking the product again may write its own cost into the line, so a typed cost is kept aside
    // and put back.
    const Money typedCost = det_.precosuni;
    document_.takeProduct(line_, inv_);
    if (typesAmounts()) det_.precosuni = typedCost;
    // The checks stop at the first failure, so the serial window does not open for a quantity or
    // cost that was refused.
    refused_ = !ensureQuantity() || !ensureAmounts() || !ensureSerials();
    if (refused_) {
        w_.focus(*quantity_);
        return false;
    }
    document_.completeLine(line_, inv_);
    document_.put(line_);
    // Set after put() has succeeded. If it throws, stored_ stays false and mayLeave() still asks
    // about the serials.
    end_ = end;
    stored_ = true;
    return true;
} catch (const qv::DbError& error) {
    const bool storable = adding_ && error.kind != qv::Fail::refused;  // refused: the document takes no further line
    showError(error, std::string(adding_ ? "Agregando" : "Modificando") +
                         " movimiento. Error :" + texts::reason(error) + (storable ? staysOpen : ""));
    // Waiting scans must not press the button again after a failure, and failed_ lets giveUp()
    // name the product that was not stored.
    refused_ = failed_ = true;
    w_.focus(*quantity_);
    return false;
}

bool StockLineForm::ensureQuantity() {
    if (passes(document_.checkQuantity(line_, inv_))) return true;
    // The refused quantity is emptied, so it cannot be accepted again unchanged.
    det_.cantidad = 0;
    return false;
}

bool StockLineForm::ensureAmounts() {
    // Zero is accepted as a cost. The sale price is not checked here.
    if (!typesAmounts() || det_.precosuni >= 0) return true;
    message("El costo no puede ser negativo.");
    return false;
}

bool StockLineForm::ensureSerials() {
    if (!inv_.usaserial) return true;
    // The window can be left before the serials are complete, so they are checked afterwards. With
    // a quantity of 5 and 3 serials, the message gets both numbers and the line is refused.
    editLineSerials(document_, line_, [this](const std::string& scan) { return isProduct(scan); });
    if (hasItsSerials(line_)) return true;
    MensajeSeriales_CARDES(det_.cantidad, static_cast<int>(line_.serials.size()));
    return false;
}

/** A barcode is no quantity: it completes this line as it stands, and begins the next one. */
bool StockLineForm::scanned(const std::string& text, bool fast) {
    // For example, "12345" typed slowly has 5 characters, fewer than 8, and is not looked up as a
    // product; from a fast scan the same text passes the minimum of 3 and is.
    const std::size_t shortest = fast ? 3 : 8;  // a shorter one may be a quantity, although a product has that code
    const bool product = text.size() >= shortest && isProduct(text);
    if (!product && !looksLikeBarcode(text, fast)) return false;
    // Where the product carries serials, an unknown barcode may be one of them, so it is not
    // queued as a product.
    if (!product && inv_.usaserial) {
        tellQuantityComesFirst();
    } else if (!adding_) {
        message("Termine de modificar este renglón antes de leer otro producto.");
    } else {
        habits_.scans.push_back(text);
        // After a refusal the scan only waits: the beep tells the user that the line needs him
        // first.
        if (refused_) beep();
        nextScan();
    }
    return true;
}

/** Takes the first waiting scan that leads to a product. A scan behind it completes that line. */
void StockLineForm::nextScan() {
    if (!adding_) return;
    while (!hasProduct() && !habits_.scans.empty()) {
        // Taken off the queue before the lookup, so a scan that leads to no product is not tried
        // again and the loop comes to an end.
        const std::string text = std::move(habits_.scans.front());
        habits_.scans.pop_front();
        finder_->find(text);
    }
    if (!habits_.scans.empty() && !refused_) w_.post(*ok_);
}

/** Goes on to the totals with the line as it stands. If it is refused, the form stays open. */
void StockLineForm::total() {
    if (!finder_->takeTyped()) return;
    if (!hasProduct()) return leave(StockLineEnd::totals);
    // Read by store() when the posted button runs. Without a product there is nothing to store,
    // and the form leaves for the totals directly.
    afterStoring_ = StockLineEnd::totals;
    w_.post(*ok_);
}

/** Names a product that stands as it was scanned, or could not be stored: the key may have been meant for the totals. */
void StockLineForm::giveUp() {
    if (adding_ && hasProduct() && (failed_ || det_.cantidad == kind_.firstQuantity)) finder_->tellIfScanned();
    leave(StockLineEnd::left);
}

void StockLineForm::leave(StockLineEnd end) {
    end_ = end;
    w_.close();
}

bool StockLineForm::mayLeave() {
    if (stored_ || mayDropSerials()) return true;
    // leave() may already have noted the totals. As the form stays open, that must not be reported
    // when it closes later.
    end_ = StockLineEnd::left;
    return false;
}

bool StockLineForm::mayDropSerials() const {
    // A line that the document does not hold yet is compared with an empty one, so serials entered
    // for it count as changes.
    const Line* stored = document_.line(det_.fechora.str());
    return shop::mayDropSerials(stored ? *stored : Line(), line_);
}

}  // namespace

bool StockLineKind::showsCosts(const StockKind& of) const {
    // Without a caption the cost stays hidden even from a user who may see costs, as on the lines
    // of a transfer.
    return cost && ((typesAmounts && !of.delivers) || may::seeCosts());
}

// Built on the first call and shared afterwards. The average cost is shown but not typed, since
// typesAmounts keeps its default.
const StockLineKind& MovimientoCARDES_Frm() {
    static const StockLineKind kind{
        .name = "MovimientoCARDES_Frm",
        .title = "Detalle",
        .finder = {.caption = "&Código:",
                   .tip =
                       "Indique el código del producto|CtrlTab para cambiar entre código y referencia|F2 para buscar",
                   .saleKeys = false,
                   .asksFirst = true,
                   .pick = pickForCharge,
                   .check = checkForCharge},
        .quantityPicture = "n-13.2",
        .cost = "Costo promedio:"};
    return kind;
}

const StockLineKind& MovimientoCARDES_GYM_Frm() {
    static const StockLineKind kind = [] {
        // Starts from a copy of the charge's form, so a change there, such as to its check or
        // quantity picture, reaches the gym too.
        StockLineKind gym = MovimientoCARDES_Frm();
        gym.name = "MovimientoCARDES_GYM_Frm";
        gym.finder.pick = pickForGym;
        gym.firstQuantity = 0;
        gym.cost = "Costo:";
        gym.typesAmounts = true;
        return gym;
    }();
    return kind;
}

// Has neither a quantity picture nor a cost caption: the company's picture is used and no amounts
// appear.
const StockLineKind& MovimientoTRAS() {
    static const StockLineKind kind{.name = "MovimientoTRAS",
                                    .title = "Detalle de traslados o traspasos",
                                    .finder = {.caption = "&Código:",
                                               .tip = "Indique el código del producto",
                                               .saleKeys = false,
                                               .references = false,
                                               .pick = pickForTransfer,
                                               .check = checkForTransfer}};
    return kind;
}

// The line comes as a copy, so giving up the form leaves the document's own line as it was.
StockLineEnd editStockLine(const StockLineKind& kind, Request request, StockDocument& document, Line line,
                           EntryHabits& habits) {
    return StockLineForm(kind, request, document, std::move(line), habits).run();
}

}  // namespace shop::inventory
