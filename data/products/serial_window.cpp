/*
 * Edits the serials of one product in the caller's own vector, so each change stands at once and
 * leaving the window undoes none. Typed and scanned serials pass through `typed` and `take`, while
 * picked and generated ones come from two smaller dialogs; all of them end in `add`, which refuses
 * repeats. `keys_` mirrors the vector for quick comparison and `rows_` mirrors it for display.
 * Whatever alters the vector while the window is open must therefore update `keys_` and then call
 * `changed`.
 */
#include "data/products/serial_window.h"

#include <algorithm>
#include <unordered_set>

#include "data/products/serial_ledger.h"
#include "data/products/stock.h"
#include "data/products/typed_product.h"
#include "data/tables/seriales.h"
#include "runtime/store/records.h"
#include "runtime/windows/field_rules.h"
#include "runtime/windows/list_editing.h"
#include "runtime/windows/scanner.h"

using namespace ui;

namespace shop {

namespace {

using Serials = std::vector<std::string>;

// Agrees with the `Text<30>` fields that hold a serial here; change them together.
constexpr std::size_t longestSerial = 30;

/** Has serials typed into this window, and not the products that are scanned for the window below. */
void takeSerials(Window& window, const SerialRequest& request) {
    // The request is held by reference and must outlive the window. Without `namesProduct` every
    // scan is taken as a serial.
    takeScans(window,
              [&request](const std::string& scan) { return !request.namesProduct || !request.namesProduct(scan); });
}

/** Lets the user mark serials of the warehouse. What is marked is taken, however the window is left. */
Serials SeleccionarSeriales(const SerialRequest& request) {
    Seriales ser;
    std::vector<std::int64_t> marked;
    const auto onHand = [&](qv::View& view) {
        view.only(ser.codpro, qv::Value(request.product)).only(ser.codigo, qv::Value(request.warehouse));
    };
    std::int32_t count = -1;  // not counted yet
    const UnknownCode noneTyped;
    Window w("Seriales");
    takeSerials(w, request);
    w.text("Use el botón del ratón o la barra espaciadora para seleccionar.");
    List& list = w.list(ser, Seriales::keyser03);
    onHand(list.view());
    list.column("Seriales Disponibles", ser.serial);
    list.marks(marked).rows(12).accepted([&] {
        // Accepting a row switches its mark: `erase` answers how many it removed, and zero means
        // that the row was not marked yet. Marks are kept by `rid`, so they hold while the list
        // moves to other rows.
        if (list.any() && !std::erase(marked, ser.rid)) marked.push_back(ser.rid);
    });
    clickMarks(list);
    list.on(key::BackTab, [&] { w.close(); });
    w.text("Total:", count).showIf([&] { return count >= 0; });
    w.cancel("&Aceptar").icon("check");
    // A long list is counted only after its first rows are on the screen.
    constexpr int few = 200;
    // A second view, apart from the list's, reads up to 200 rows. With 57 serials the total is
    // known at once; with 200 or more it stays hidden until the timer has counted them.
    qv::View all(ser, Seriales::keyser03);
    onHand(all);
    if (const int first = static_cast<int>(all.page({}, qv::View::from, few).size()); first < few)
        count = first;
    else
        w.timer(300, [&] { count = static_cast<std::int32_t>(list.count()); });
    w.run();

    Serials chosen;
    // The page read above has moved this view, so it starts over. The serials come out in the
    // view's order and not in the order of marking, and the reading ends as soon as the last mark
    // is matched.
    all.restart();
    while (!marked.empty() && all.next())
        if (std::erase(marked, ser.rid)) chosen.push_back(ser.serial);
    return chosen;
}

/** Asks for a first serial and a count, and answers their run. It is empty when none was wanted. */
Serials askRun(const SerialWindowKind& kind) {
    qv::Text<30> first;
    std::int32_t count = 0;
    Serials run;
    const auto generate = [&] {
        // A run that cannot be made becomes an empty one, which is the single sign of failure from
        // here on.
        run = GENSERIAL(first.str(), count).value_or(Serials());
        // The length is measured on the last serial, and one that is too long discards the whole
        // run, not just its end.
        const bool tooLong = !run.empty() && qv::length(run.back()) > longestSerial;
        if (tooLong) run.clear();
        if (run.empty())
            message(std::string("Los valores de cálculo de la serie son erróneos.") +
                    (tooLong ? "|El último serial tendría más de 30 caracteres." : ""));
        return !run.empty();
    };
    Window w(kind.runTitle, kind.runName);
    w.arrowsMove();
    w.group();
    Control& start = w.entry("Serial Inicial:", first).tip(kind.runTip);
    Control& quantity = w.entry("Cantidad:", count, kind.confirmsRun ? "n5" : "n6");
    quantity.tip("Indique la cantidad de seriales que se generarán |a partir del serial inicial.");
    // There are two ways to finish. With `confirmsRun` the dialog closes first, and the run is
    // made after the question below. Otherwise it is made while the dialog is still open, so that
    // wrong values leave the user at the first serial to mend them.
    Control& ok = w.save("&Aceptar", [&] {
        if (kind.confirmsRun || generate()) return true;
        w.focus(start);
        return false;
    });
    ok.selected([&] {
        if (count <= 0) w.passes({"No se acepta la cantidad en cero (0).", count}, "Mensaje al Usuario");
    });
    Control& leave = w.cancel("&Salir");
    for (const int key : {key::Up, key::BackTab}) leave.on(key, [&] { w.focus(quantity); });
    if (w.run() && kind.confirmsRun && ask("¿ Desea Ud. generar la serie según los datos indicados ?", true))
        generate();
    return run;
}

/** A field above the list of serials, which a scanner fills by itself. */
class SerialWindow {
  public:
    SerialWindow(const SerialRequest& request, Serials& serials);
    void run();

  private:
    struct Row {
        qv::Text<30> serial;
    };
    void addCommands();
    void typed();
    bool take(const std::string& serial);
    bool isRepeated(const std::string& serial) const;
    bool add(const std::string& serial);
    void takeOut(bool toCorrect);
    void pick();
    void generate();
    void changed();

    // The product's own list, not a document's line. It is kept sorted, has no quantity to reach,
    // asks before deleting and puts back a serial whose correction is given up.
    bool ofProduct() const { return kind_.whenComplete == SerialWindowKind::hasNoQuantity; }
    bool isComplete() const { return request_.quantity == static_cast<int>(serials_.size()); }
    // Asks whether one more serial would exceed the quantity. For a quantity of 3, two serials
    // leave room (3 < 3 is false) and three do not (3 < 4).
    bool isFull() const {
        return kind_.whenComplete == SerialWindowKind::refusesMore &&
               request_.quantity < static_cast<int>(serials_.size()) + 1;
    }

    // `request_`, `kind_` and `serials_` refer to the caller's objects, which must outlive this
    // one.
    const SerialRequest& request_;
    const SerialWindowKind& kind_;
    Serials& serials_;
    std::unordered_set<std::string> keys_;  // of serials_
    std::string corrected_;                 // a product's serial that is in the field to be corrected
    qv::Text<60> description_;
    qv::Decimal<3, 17> quantity_;
    // Same order as `serials_`, since `takeOut` uses the row's number as an index into it.
    std::vector<Row> rows_;
    Row row_;
    qv::Text<80> typed_;  // longer than a serial, so that a scan is refused rather than cut
    std::int32_t count_ = 0;
    // Declared after `kind_`, which gives its title and name, and after the variables that its
    // controls show, so that it is destroyed before them.
    Window w_;
    Control* field_ = nullptr;
    List* list_ = nullptr;
};

SerialWindow::SerialWindow(const SerialRequest& request, Serials& serials)
    : request_(request),
      kind_(request.kind),
      serials_(serials),
      description_(request.description),
      quantity_(request.quantity),
      w_(kind_.title, kind_.name) {
    // The serials that the line already has count as repeats from the start.
    for (const std::string& serial : serials_) keys_.insert(serialKey(serial));
    takeSerials(w_, request_);
    w_.group();
    w_.text("Producto:", description_);
    field_ = &w_.entry("S&erial:", typed_).size(300).hidden(request_.onlyShown);
    field_->touched().accepted([this] { typed(); }).on(key::Down, [this] { w_.focus(*list_); });
    list_ = &w_.list(row_, rows_).rows(8).empty(request_.onlyShown ? "Sin seriales" : "Escriba o lea cada serial");
    list_->column("Seriales", row_.serial);
    list_->on(key::BackTab, [this] { w_.close(); });
    w_.group();
    w_.text("Total:", count_);
    if (!ofProduct()) w_.text("Cantidad:", quantity_, "n12.2").beside();
    w_.commandsRight();
    if (!request_.onlyShown) addCommands();
    w_.cancel("&Salir").icon("check").tip("Salir de esta ventana.").main();
    // Comes last because it needs both `list_` and `field_`. It fills the rows and the total for
    // the first time.
    changed();
}

void SerialWindow::run() {
    w_.run();
    // Needs no `changed`, as the window is closed by now. The serial returns at the end of the
    // vector.
    if (!corrected_.empty()) add(corrected_);  // the correction was given up
}

void SerialWindow::addCommands() {
    list_->typesInto(*field_).accepted([this] { takeOut(true); });
    list_->on(key::Insert, [this] { w_.focus(*field_); }).on(key::Delete, [this] { takeOut(false); });
    const auto some = [this] { return list_->any(); };
    w_.command("&Modificar", [this] { takeOut(true); }).icon("pencil").tip("Modificar.").enableIf(some);
    w_.command("&Borrar", [this] { takeOut(false); }).icon("trash-2").tip("Borrar.").enableIf(some);
    w_.command("&Generar", [this] { generate(); })
        .icon("list-ordered")
        .tip(request_.offersPicker ? "Permite generar una serie en base a las existencias.|[F3]"
                                   : "Permite crear una serie.|[F3]");
    w_.on(key::F3, [this] { generate(); });
    if (!request_.offersPicker) return;
    w_.command("&Disponibles", [this] { pick(); }).icon("search").tip("Muestra ventana con seriales disponibles|[F2]");
    w_.on(key::F2, [this] { pick(); });
}

/** Whether the document has the serial already for this product, on this line or another one. */
bool SerialWindow::isRepeated(const std::string& serial) const {
    return keys_.contains(serialKey(serial)) || (request_.usedElsewhere && request_.usedElsewhere(serial));
}

// Tests repetition only. Length and warehouse are up to the caller, and `keys_` and `serials_`
// must grow together.
bool SerialWindow::add(const std::string& serial) {
    if (isRepeated(serial)) return false;
    keys_.insert(serialKey(serial));
    serials_.push_back(serial);
    return true;
}

/** Shows the list as it is now, with the last serial that was added highlighted. */
void SerialWindow::changed() {
    // Copied before the sort, which may move it away from the end. Adding B2 to A1 and C3 gives
    // A1, B2, C3, and the search below finds row 1. A document's line keeps the order of entry, so
    // there the last row is the one.
    const std::string last = serials_.empty() ? "" : serials_.back();
    if (ofProduct()) std::ranges::stable_sort(serials_);
    rows_.clear();
    for (const std::string& serial : serials_) rows_.push_back({serial});
    count_ = static_cast<std::int32_t>(rows_.size());
    list_->reload();
    list_->go(ofProduct() ? static_cast<int>(std::ranges::lower_bound(serials_, last) - serials_.begin()) : -1);
    if (!request_.onlyShown) w_.focus(*field_);
}

/** Adds a typed serial, or tells why not. */
bool SerialWindow::take(const std::string& serial) {
    // The length is tested first and the database last, so a serial that is too long or repeated
    // costs no query. The warehouse test refuses when the two sides differ: under `notOnHand`, a
    // serial that is there gives true against false.
    std::string refusal;
    if (qv::length(serial) > longestSerial)
        refusal = "Un serial admite 30 caracteres como máximo.|Verifique " + serial;
    else if (isRepeated(serial))
        refusal = kind_.twice ? kind_.twice : "El serial " + serial + " ya está en este documento.";
    else if (request_.mustBe != SerialRequest::anywhere &&
             isOnHand(request_.product, request_.warehouse, serial) != (request_.mustBe == SerialRequest::onHand))
        refusal = request_.otherwise;
    else
        return add(serial);
    // The text stays in the field for the user to correct, since only `typed` clears it, and only
    // after success.
    w_.refuse(*field_, refusal);
    return false;
}

void SerialWindow::typed() {
    const std::string serial(qv::clip(typed_.str()));
    // A full line takes nothing more: the text is not added, and the window closes after the
    // message.
    if (!serial.empty() && isFull()) {
        message("Se completó la cantidad de seriales comprados.");
        return w_.close(true);
    }
    if (!serial.empty()) {
        if (!take(serial)) return;
        typed_.clear();
        // The correction is finished; were the old serial still kept here, `run` would put it back
        // beside the new one.
        corrected_.clear();
        changed();
    }
    // Only Enter may close the window. With a quantity of 3 and `closes`, Enter on the third
    // serial ends the entry. The other kinds need a further Enter on the empty field, and a
    // document's line must also be complete.
    if (w_.key() != key::Enter || (!serial.empty() && kind_.whenComplete != SerialWindowKind::closes)) return;
    if (ofProduct() || isComplete()) w_.close(true);
}

void SerialWindow::takeOut(bool toCorrect) {
    if (!list_->any()) return;
    // Taken before `changed` rebuilds the rows under `row_`.
    const std::string serial = row_.serial;
    const int row = list_->row();
    if (!toCorrect && ofProduct() && !ask("¿Desea borrar el serial " + serial + "?")) return;
    keys_.erase(serialKey(serial));
    serials_.erase(serials_.begin() + row);
    if (toCorrect) {
        // A second correction begun before the first was finished puts the first serial back, so
        // that it is not lost. In a document's line `corrected_` stays empty, and a serial taken
        // out to be corrected is gone unless it is entered again.
        if (!corrected_.empty()) add(corrected_);
        if (ofProduct()) corrected_ = serial;
        typed_ = serial;
    }
    changed();
}

void SerialWindow::pick() {
    // Serials that the document already has are passed over without a message.
    for (const std::string& serial : SeleccionarSeriales(request_)) add(serial);
    changed();
}

/** Each serial of a run is tested like a typed one, and those that fail are left out. */
void SerialWindow::generate() {
    SerialsAt run;
    for (std::string& serial : askRun(kind_)) run.push_back({request_.product, request_.warehouse, std::move(serial)});
    // For a run, `runMustBeOnHand` outweighs `mustBe`.
    const SerialRequest::Place place = request_.runMustBeOnHand ? SerialRequest::onHand : request_.mustBe;
    // One query for the whole run. An empty answer means that no test is wanted.
    const std::vector<bool> there = place == SerialRequest::anywhere ? std::vector<bool>() : areOnHand(run);
    int misplaced = 0, repeated = 0;
    // Fullness is asked again at each step because `add` makes the list grow. Under `refusesMore`,
    // with a quantity of 5 and three serials present, a run of four adds two and stops; the other
    // two are not counted as left out.
    for (std::size_t i = 0; i < run.size() && !isFull(); ++i) {
        if (!there.empty() && there[i] != (place == SerialRequest::onHand))
            ++misplaced;
        else if (!add(run[i].serial))
            ++repeated;
    }
    changed();
    if (request_.runMustBeOnHand && misplaced)
        return message("La generación automática de seriales,|ha detectado seriales, que no existen en el inventario.");
    if (!kind_.twice) repeated = 0;  // a sale passes over them in silence
    // `kind_.twice` may be null, but then `repeated` was set to zero above, so anything left out
    // is misplaced and the null is not read.
    if (const int leftOut = misplaced + repeated)
        message((leftOut == 1 ? "Se omitió un serial" : "Se omitieron " + std::to_string(leftOut) + " seriales") +
                " de la serie.|" + (misplaced ? request_.otherwise : kind_.twice));
}

}  // namespace

void editSerials(const SerialRequest& request, Serials& serials) { SerialWindow(request, serials).run(); }

}  // namespace shop
