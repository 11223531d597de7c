/*
 * Runs the window in which goods are returned, for purchases and sales, from an invoice or a
 * delivery note. A number typed or picked leads to takeSource(), which opens the document in the
 * GoodsReturn back_; quantities and serials are entered there line by line, and total() checks
 * them and passes on to the totals window. The screen shows copies: rows_ for the lines and plain
 * fields for the sums, so whatever changes back_ has to be followed by showLines() or, for one
 * line, by rowOf() and showSums(). After saving, startNext() empties everything for the next
 * return.
 */
#include "sales/window/returns/return_window.h"

#include <algorithm>

#include "data/company/numbers.h"
#include "data/company/period.h"
#include "data/company/processing_date.h"
#include "data/company/session.h"
#include "data/documents/documents.h"
#include "data/documents/kinds.h"
#include "data/documents/leaving.h"
#include "data/lookups/lookups.h"
#include "data/products/typed_product.h"
#include "data/tables/almacen.h"
#include "data/tables/tiposdevolucion.h"
#include "runtime/values/picture.h"
#include "runtime/windows/field_rules.h"
#include "runtime/windows/list_editing.h"
#include "runtime/windows/scanner.h"
#include "runtime/windows/window_options.h"
#include "sales/core/customer.h"
#include "sales/fiscal/windows.h"
#include "sales/selling/line_dialogs.h"
#include "sales/totals/shared_fields.h"
#include "sales/window/returns/return_dialogs.h"

using namespace ui;

namespace shop::sales::window {

namespace {

constexpr int codeWidth = 120;
constexpr int pickerWidth = 30;  // a field with its own picker counts the icon as part of its width

/** What the four returns call things, and how they find their source. */
struct ReturnTexts {
    const char *title, *source, *party, *quantity;
    bool (*picker)(CpdocuML&, std::uint8_t side);
};
// The side and ofNote_ serve directly as indices, so the supplier's side has to be 0 and the
// customer's 1.
constexpr ReturnTexts returnTexts[2][2] = {
    {{"Devolución de compras", "&Factura:", "Proveedor:", "Comprado", SeleccFactura},
     {"Devolución de Notas de Entrega a Proveedores", "N&ota de entrega:", "Proveedor:", "Recibido",
      SeleccNotaEntrega}},
    {{"Devolución de ventas", "&Factura:", "Cliente:", "Vendido", SeleccFactura},
     {"Devolución de Notas de Entrega de Clientes", "N&ota de entrega:", "Cliente:", "Entregado", SeleccNotaEntrega}},
};  // by side, then invoice or delivery note

class ReturnWindow {
  public:
    ReturnWindow(std::uint8_t side, bool ofNote);
    void run() { w_.run(); }

  private:
    // One line of the return as the list shows it. rows_[i] belongs to back_.lines()[i]; the row
    // number of the list is used as an index into both, so neither may be sorted or filtered
    // alone.
    struct Row {
        qv::Text<15> code;
        qv::Text<60> description;
        qv::Decimal<3> sold, returned, invoiced, quantity;
        Money amount;
        bool isKit = false, hasSerials = false, lacksSerials = false, refused = false;
    };

    void addHeaderFields();
    void addNumberFields();
    void addLineList();
    void addSums();
    void addCommands();

    void opened();
    void startNext();
    bool mayDiscard(const char* question) const;
    void numberEntered();
    void pickSource();
    void takeSource(const CpdocuML& source);

    Row rowOf(std::size_t line) const;
    void showLines();
    void showSums();
    bool quantityTyped();
    void goToProduct(const std::string& scan);
    void askSerials(std::size_t line, bool onlyLacking);
    void showParts();
    void backToWork();
    bool ensureComplete();
    bool ensureCreditNote();
    void total();

    // Needs a row: callers make sure that the list has any before they use the result as an index.
    std::size_t highlighted() const { return static_cast<std::size_t>(list_->row()); }

    const std::uint8_t side_;
    const bool ofNote_;
    const ReturnTexts& texts_ = returnTexts[side_][ofNote_];
    const UserChoices user_ = UserChoices::now();
    // Members are set up in the order they are declared. The draft comes before back_ and after_,
    // which are built on it, and side_ and ofNote_ come before the texts and the kind they select.
    Draft draft_{returnKind(side_, ofNote_), SaleRules::now(SaleVariant::returns)};
    CpdocuML& cpd_ = draft_.cpd;
    GoodsReturn back_{draft_};
    AfterSale after_{draft_};

    qv::Text<30> typedNumber_;
    CpdocuML source_;  // as it is shown
    // The number is for display; startNext() reads it again for each return.
    std::int32_t toCome_ = 0;
    TiposDevolucion dev_;
    Almacen alm_;
    Row row_;
    std::vector<Row> rows_;
    Money gross_, discount_, taxes_, total_;
    std::int32_t items_ = 0;
    qv::Text<200> creditNotes_;  // that lower what comes back

    Window w_{texts_.title, "DevolucionCompras_Form"};
    Control *number_ = nullptr, *reason_ = nullptr, *warehouse_ = nullptr;
    List* list_ = nullptr;
};

ReturnWindow::ReturnWindow(std::uint8_t side, bool ofNote) : side_(side), ofNote_(ofNote) {
    w_.full();
    w_.commandsRight();
    w_.arrowsMove();
    // The first function tells whether a scan is a known product, the second moves to its line.
    addsScans(
        w_, [](const std::string& scan) { return productTyped(scan, false).has_value(); },
        [this](const std::string& scan) { goToProduct(scan); });
    w_.column(3);
    addHeaderFields();
    w_.column(2);
    addNumberFields();
    w_.band();
    addLineList();
    w_.band();
    w_.text("Notas de crédito descontadas:", creditNotes_).wide().tone(Tone::warning).showIf([this] {
        return !creditNotes_.empty();
    });
    w_.band();
    addSums();
    addCommands();
    w_.opened([this] { opened(); });
    // Asks only when a quantity was entered, so leaving an empty window or one where a return was
    // just saved needs no answer.
    w_.closing([this] { return mayDiscard("¿Desea salir sin guardar la devolución?"); });
}

// What is shown

void ReturnWindow::addHeaderFields() {
    const auto isOpen = [this] { return back_.isOpen(); };
    // A user without the right to choose sees the warehouse but cannot change it; takeSource()
    // fills in the one assigned to him, if there is one.
    const auto choosesWarehouse = [this] { return back_.isOpen() && user_.warehouse; };
    w_.group();
    number_ = &w_.entry(texts_.source, typedNumber_).size(codeWidth + pickerWidth).required();
    // False in either case: takeSource() has already written the number and moved the focus.
    number_->tip("Número del documento que se devuelve.|[F2] para buscar").pick([this] {
        pickSource();
        return false;
    });
    // The three keys that go forward all open the document first, so the cashier does not reach
    // the next fields with a number that was not looked up.
    for (const int key : {key::Enter, key::Tab, key::Down}) number_->on(key, [this] { numberEntered(); });
    number_->on(key::Esc, [this] { w_.close(); });
    w_.text(texts_.party, source_.nombre).size(200).wide();
    reason_ = &w_.entry("&Motivo:", cpd_.coddev).size(codeWidth).required().enableIf(isOpen);
    reason_->lookup(dev_, TiposDevolucion_Brw);
    warehouse_ = &w_.entry("&Almacén:", cpd_.codalent).size(codeWidth).enableIf(choosesWarehouse);
    warehouse_->lookup(alm_, SelectDepostio);
}

void ReturnWindow::addNumberFields() {
    w_.group();
    w_.text("Devolución Número:", toCome_, "n06");
    w_.text("Fecha:", cpd_.fecemis, "d06");
    w_.text("Fecha del documento:", source_.fecemis, "d06b");
    if (!ofNote_) w_.text("Saldo de la factura:", source_.montosal, paying::money).size(120);
    after_.addPending(w_);
}

void ReturnWindow::addLineList() {
    list_ = &w_.list(row_, rows_).rows(3).empty("Escriba el número del documento, o búsquelo con [F2]");
    list_->column("", {});
    list_->column("Código", row_.code).width(14);
    list_->column("Descripción", row_.description);
    list_->column(texts_.quantity, row_.sold, dct->maskcant).width(7);
    list_->column("Devuelto", row_.returned, dct->maskcant).width(7);
    if (ofNote_) list_->column("Facturado", row_.invoiced, dct->maskcant).width(7);
    // Leaving this cell runs quantityTyped(), which stores the quantity and can refuse it.
    list_->column("A devolver", row_.quantity, dct->maskcant).width(8).inPlace([this] { return quantityTyped(); });
    list_->column("Importe", row_.amount, "n-23.2").width(9);
    // The order decides: a refused quantity is set last and so overrides the warning for lacking
    // serials, and a kit shows its own icon even when its parts have serials.
    list_->row([this](Style& style) {
        if (row_.isKit || row_.hasSerials) style.icon = row_.isKit ? "package" : "scan-barcode";
        style.bold = row_.quantity != 0;
        if (row_.lacksSerials) style.colour = Tone::warning;
        if (row_.refused) style.colour = Tone::danger;
    });
    list_->accepted([this] { typeIntoRow(*list_); });
    // In the list Esc goes on to the totals; in the number field it closes the window.
    list_->on(key::Esc, [this] { total(); });
    list_->menu("Ver Componentes|Seriales", [this](int item) {
        // The menu can be opened on an empty list, where highlighted() would have no line to point
        // to.
        if (!list_->any()) return;
        if (item == 1) return showParts();
        askSerials(highlighted(), false);
        showLines();
    });
}

void ReturnWindow::addSums() {
    w_.column(2);
    w_.group();
    w_.text("Sub total:", gross_, paying::money).size(paying::amountWidth);
    w_.text("Descuento global:", discount_, paying::money).size(paying::amountWidth);
    w_.text("Impuestos:", taxes_, paying::money).size(paying::amountWidth);
    w_.column(2);
    w_.group();
    w_.text("Total items:", items_);
    w_.total("Total:", total_);
}

void ReturnWindow::addCommands() {
    const auto isOpen = [this] { return back_.isOpen(); };
    // The quantities change in back_, so the rows have to be built again before they are seen.
    const auto everything = [this] {
        back_.returnEverything();
        showLines();
        backToWork();
    };
    const auto serials = [this] {
        // Passing false asks again even when the serials are complete, which is how the cashier
        // corrects a choice.
        askSerials(highlighted(), false);
        showLines();
        backToWork();
    };
    const auto another = [this] {
        if (mayDiscard("¿Desea descartar la devolución?")) startNext();
        backToWork();
    };
    w_.command("&Devolver todo", everything).icon("list-checks").enableIf(isOpen);
    // row_ holds the highlighted row, so the button follows the cursor through the list.
    w_.command("S&eriales", serials).icon("scan-barcode").enableIf([this] {
        return list_->any() && row_.hasSerials && row_.quantity > 0;
    });
    w_.command("Ver &Componentes", [this] { showParts(); }).icon("package").enableIf([this] {
        return list_->any() && row_.isKit;
    });
    w_.command("&Nueva", another).icon("plus").tip("Empieza otra devolución").enableIf(isOpen);
    after_.addCommands(w_, [this] { backToWork(); });
    Control& totals = w_.command("&Totalizar", [this] { total(); }).icon("receipt-text").main();
    totals.tip("Presione para Totalizar|ó Presione tecla [Esc]");
    w_.cancel("&Salir").icon("log-out");
}

// The source

void ReturnWindow::opened() {
    if (!after_.opened()) return w_.close();
    if (!offerNewDay()) warnIfOutsidePeriod();
    startNext();
}

void ReturnWindow::startNext() {
    // Closing comes first, so that showLines() finds no lines and empties the list, the sums and
    // the source's fields.
    back_.close();
    typedNumber_.clear();
    showLines();
    w_.focus(*number_);
    toCome_ = comingNumber(kindOf(draft_.kind).counter);
}

bool ReturnWindow::mayDiscard(const char* question) const {
    // A quantity counts as work worth asking about; a reason or warehouse alone is dropped without
    // a question.
    const bool typed = std::ranges::any_of(back_.lines(), [](const ReturnLine& line) { return line.quantity != 0; });
    return !typed || ask(question);
}

void ReturnWindow::numberEntered() {
    const UnknownCode noneTyped;
    const std::string number(qv::clip(typedNumber_.str()));
    if (number.empty()) return pickSource();
    // Entering the number of the open document again just moves on. Opening it anew would lose the
    // quantities typed so far.
    if (back_.isOpen() && typedNumber_ == source_.numref.str()) return w_.focus(*reason_);
    std::vector<CpdocuML> found = sourcesNumbered(draft_.kind, number);
    if (found.empty()) return message("No existe un documento con el número " + number + ".");
    // Documents already returned in full are removed after the first check, so that the cashier
    // learns whether the number is unknown or has nothing left.
    std::erase_if(found, [](const CpdocuML& one) { return one.devuelta; });
    if (found.empty()) return message("El documento " + number + " no tiene nada pendiente por devolver.");
    CpdocuML chosen = found.front();
    // A single match is taken at once. With two or more the picker decides, starting from the
    // first, and giving up there changes nothing.
    if (found.size() == 1 || texts_.picker(chosen, side_)) takeSource(chosen);
}

void ReturnWindow::pickSource() {
    if (CpdocuML chosen; texts_.picker(chosen, side_)) takeSource(chosen);
}

void ReturnWindow::takeSource(const CpdocuML& source) {
    // When the cashier keeps his work, the field gets back the number of the document still on the
    // screen.
    if (!mayDiscard("¿Desea descartar la devolución?")) {
        typedNumber_ = source_.numref;
        return;
    }
    offerNewDay();
    // Read again for each document, since the window can stay open while the day or the settings
    // change.
    draft_.rules = SaleRules::now(SaleVariant::returns);
    // The verdict is kept until the lines are on the screen, so that its message appears over the
    // document it speaks of.
    const qv::Verdict verdict = back_.open(source);
    // Set after opening, and only if the document did open; an empty valdeposito leaves the
    // warehouse as it is.
    if (back_.isOpen() && !user_.warehouse && !user_.valdeposito.empty()) cpd_.codalent = user_.valdeposito;
    typedNumber_ = source.numref;
    showLines();
    list_->go(0);
    w_.refresh();
    if (passes(verdict)) w_.focus(*reason_);
}

// The lines

ReturnWindow::Row ReturnWindow::rowOf(std::size_t index) const {
    const ReturnLine& line = back_.lines()[index];
    // A kit keeps the serials with its parts, so the parts are searched too. Without that the row
    // of such a kit would offer no way to its serials.
    const auto hasSerials = [](const ReturnLine& one) { return !one.soldSerials.empty(); };
    return {.code = line.sold.codpro,
            .description = line.sold.descrip1,
            .sold = qv::Number(line.sold.cantidad),
            .returned = qv::Number(line.sold.cantidaddev),
            .invoiced = qv::Number(line.sold.cantidadfac),
            .quantity = line.quantity,
            .amount = line.amount,
            .isKit = !line.parts.empty(),
            .hasSerials = hasSerials(line) || std::ranges::any_of(line.parts, hasSerials),
            .lacksSerials = line.lacksSerials(),
            .refused = back_.checkQuantity(index).refused()};
}

void ReturnWindow::showLines() {
    // Copies the source instead of pointing to it, because the fields for name, dates and balance
    // are bound to source_ itself. After close() this is what empties them.
    source_ = back_.source();
    rows_.clear();
    for (std::size_t i = 0; i < back_.lines().size(); ++i) rows_.push_back(rowOf(i));
    list_->reload();
    showSums();
}

void ReturnWindow::showSums() {
    const Totals& totals = draft_.totals();
    gross_ = totals.gross;
    discount_ = totals.global;
    total_ = totals.total();
    // Found by subtraction, so that the sums on the screen agree with the total: a net of 90.00
    // and a total of 104.40 show 14.40.
    taxes_ = total_ - totals.net;
    items_ = totals.lines;
    std::string notes;
    // Builds one text such as "12 por 50, 15 por 20"; with no credit notes it stays empty and the
    // line is hidden.
    for (const CpdocuML& note : back_.creditNotes())
        notes +=
            (notes.empty() ? "" : ", ") + note.numdoc + " por " + qv::show(qv::Number(note.montotot), paying::money);
    creditNotes_ = notes;
}

/** False: the quantity is refused. The list stores `row_` afterwards, so it is filled in last. */
bool ReturnWindow::quantityTyped() {
    const std::size_t line = highlighted();
    // A weight can have more places than the station shows and takes: 0.34 then stands for all of 0.335.
    const qv::Number typed = row_.quantity, pending = back_.lines()[line].pending;
    const qv::Picture mask(dct->maskcant.str());
    // Compares what the mask shows, not the values, and stores the exact pending quantity on a
    // match, so no remainder stays behind. Zero is kept out: with a pending 0.004 and two places
    // both would show as 0.00, and clearing the cell would return it all.
    const bool whole = typed > 0 && mask.show(typed) == mask.show(pending);
    // Stored before it is checked, because checkQuantity() looks at the line and not at a value
    // passed to it. A refused quantity therefore stays in the line, and the row is marked as
    // refused.
    back_.setQuantity(line, whole ? pending : typed);
    rows_[line] = rowOf(line);
    showSums();
    const bool allowed = passes(back_.checkQuantity(line));
    // Asks just for serials still missing; a line whose serials already match its quantity is left
    // in peace.
    if (allowed) askSerials(line, true);
    // Built once more, as the serials chosen meanwhile can change lacksSerials.
    row_ = rowOf(line);
    return allowed;
}

/** What is typed next is the quantity of the product that was scanned. Of several lines with it, the first without one. */
void ReturnWindow::goToProduct(const std::string& scan) {
    const std::optional<TypedProduct> product = productTyped(scan, false);
    const auto is = [&](const Row& row) { return product && row.code == product->inv.codpro; };
    // With the product on rows 2 and 5 and a quantity already in row 2, the scan goes to row 5.
    // Once both are filled it goes back to row 2, the first that has it.
    auto found = std::ranges::find_if(rows_, [&](const Row& row) { return is(row) && !row.quantity; });
    if (found == rows_.end()) found = std::ranges::find_if(rows_, is);
    if (found == rows_.end()) return loseScan(w_, "El documento no tiene el producto " + withoutMnemonic(scan) + ".");
    w_.focus(*list_);
    list_->go(static_cast<int>(found - rows_.begin()));
}

void ReturnWindow::askSerials(std::size_t index, bool onlyLacking) {
    // The reference is held across setSerials(), so that call must leave the lines and their parts
    // where they are in memory.
    const ReturnLine& line = back_.lines()[index];
    // How many serials are needed follows from the quantity, so a refused one is not worth asking
    // about.
    if (back_.checkQuantity(index).refused()) return;
    // Part -1 stands for the line itself and 0 onward for its components; setSerials() takes the
    // same numbering. A kit with two parts runs through -1, 0 and 1.
    for (int part = -1; part < static_cast<int>(line.parts.size()); ++part) {
        const ReturnLine& one = part < 0 ? line : line.parts[static_cast<std::size_t>(part)];
        const bool complete = one.serials.size() == one.serialsNeeded();
        // Lines and parts that need no serials open no window, and neither do complete ones when
        // only lacking serials are wanted.
        if (one.serialsNeeded() && !(onlyLacking && complete))
            back_.setSerials(index, part, chooseReturnedSerials(one));
    }
}

/** The components are shown as they were sold. */
void ReturnWindow::showParts() {
    const ReturnLine& line = back_.lines()[highlighted()];
    // The component window works with sale lines, so one is built for it from the return line. It
    // is a local copy, and nothing done to it reaches the return.
    Line kitLine;
    kitLine.det = line.sold;
    for (const ReturnLine& part : line.parts) {
        Line& shown = kitLine.parts.emplace_back();
        shown.det = part.sold;
        shown.det.tipodet = plain;
        shown.serials = part.soldSerials;
    }
    // The menu can call this on a line that is no kit; then there is nothing to open and the focus
    // just goes back.
    if (!kitLine.parts.empty()) Componentes_Brw(draft_, kitLine);
    backToWork();
}

// Without an open document the list is empty, so the number field is the place to go on.
void ReturnWindow::backToWork() { w_.focus(back_.isOpen() ? *list_ : *number_); }

// The end

/** False: the cashier was told what is missing, and the focus is there. */
bool ReturnWindow::ensureComplete() {
    // Sets the focus before any message, as a starting point; the cases below move it on if they
    // find a more exact place.
    backToWork();
    if (passes(back_.check())) return paying::inPeriod(cpd_.fecemis);
    // Goes to the first row with a refused quantity or lacking serials. If all rows are in order
    // but quantities exist, the reason or the warehouse is what is missing. With no quantity at
    // all the focus stays in the list.
    const auto wrong = std::ranges::find_if(rows_, [](const Row& row) { return row.refused || row.lacksSerials; });
    if (wrong != rows_.end())
        list_->go(static_cast<int>(wrong - rows_.begin()));
    else if (items_)
        w_.focus(cpd_.coddev.empty() ? *reason_ : *warehouse_);
    return false;
}

/** False: the invoice has a fiscal receipt, this station cannot print its credit note, and the user leaves it to another. */
bool ReturnWindow::ensureCreditNote() {
    const CpdocuML& invoice = back_.source();
    const bool hasReceipt = draft_.kind == SaleKind::returned && invoice.com_fiscal && !invoice.modeloimp.empty();
    // Nothing has to be asked when the invoice has no fiscal receipt, when the return is worth
    // nothing, or when this station issues the receipt itself.
    if (!hasReceipt || !total_ || issuingOf(draft_.kind, draft_.rules) == Issuing::receipt) return true;
    return ask("La factura " + invoice.numref +
               " tiene recibo fiscal y esta estación no puede emitir su nota de crédito: devuélvala en una caja con "
               "impresora fiscal.|¿Desea guardarla de todas formas?");
}

void ReturnWindow::total() {
    // The order matters: the question about the credit note uses total_ and makes sense only for a
    // return that is complete.
    if (!ensureComplete() || !ensureCreditNote()) return;
    typedNumber_ = source_.numref;  // another number may have been typed, but not entered
    const SaleEnd end = totalReturn(draft_, back_, after_);
    // The totals window may have refreshed the lines from a changed source before it closed, so
    // they are shown again even though nothing was saved.
    if (!end) return showLines();
    try {
        after_.saved(end);
    } catch (...) {
        startNext();  // a saved return must never stay on the screen
        throw;
    }
    // The next return is started through afterSaving(), which gets the number of the saved
    // document and the function to call.
    afterSaving(end.sale.number, [this] { startNext(); });
}

}  // namespace

void DevolucionCompras_Form(std::uint8_t tipreg, std::uint8_t compraventa) {
    // A tipreg of 0 means the supplier and any other value the customer; a compraventa other than
    // 0 means a delivery note. So 1 and 0 give "Devolución de ventas", 0 and 0 "Devolución de
    // compras".
    ReturnWindow(tipreg ? docSide::customer : docSide::supplier, compraventa != 0).run();
}

// The same window as DevolucionCompras_Form(1, 1): delivery notes of customers.
void DevolucionCompraVentas_Form() { ReturnWindow(docSide::customer, true).run(); }

}  // namespace shop::sales::window
