/*
 * Collects the serial numbers of a sale line until they match its quantity. Serials come in typed
 * or scanned, marked in a list of stock, or generated as a run, and all three ways pass through
 * SerialWindow::add, which keeps out duplicates. The line's own vector is the master: after a
 * change, changed() rebuilds the rows on screen from it. Nothing is buffered, so the serials
 * entered stay on the line however the window is left, and VendeSeriales only reports whether they
 * suffice.
 */
#include <algorithm>

#include "data/company/goods.h"
#include "data/documents/views.h"
#include "data/tables/seriales.h"
#include "runtime/store/records.h"
#include "runtime/windows/extras.h"
#include "sales/finder.h"
#include "sales/side.h"

using namespace ui;

namespace {

using Serials = std::vector<std::string>;

/** Those in the line's warehouse. What is marked is taken, however the window is left. */
Serials SeleccionarSeriales(const DetMovML& det) {
    Seriales ser;
    // Marks are kept by record id, so they do not depend on the position of a row in the list.
    std::vector<std::int64_t> marked;
    const auto onHand = [&](qv::View& view) {
        view.only(ser.codpro, qv::Value(det.codpro.str())).only(ser.codigo, qv::Value(det.codalent.str()));
    };
    std::int32_t count = 0;
    Window w("Seriales");
    w.text("Use boton del raton o barra espaciadora para seleccionar.");
    List& list = w.list(ser, Seriales::keyser03);
    onHand(list.view());
    list.column("Seriales Disponibles", ser.serial);
    list.marks(marked).rows(12).accepted([&] {
        // A toggle: std::erase returns how many it removed, so 0 means that the row was not marked
        // yet and is marked now.
        if (list.any() && !std::erase(marked, ser.rid)) marked.push_back(ser.rid);
    });
    clickMarks(list);
    list.on(key::BackTab, [&] { w.close(); });
    w.text("Total:", count);
    w.cancel("&Aceptar").icon("check").main();
    w.opened([&] { count = static_cast<std::int32_t>(list.count()); });
    w.run();

    Serials chosen;
    // The marks hold only ids, so a second pass over the same rows fetches the serials. They come
    // out in the order of the index, not of marking. Each hit removes its mark, which ends the
    // loop as soon as the last one is found; a marked row that is no longer there is left out.
    qv::View all(ser, Seriales::keyser03);
    onHand(all);
    while (!marked.empty() && all.next())
        if (std::erase(marked, ser.rid)) chosen.push_back(ser.serial);
    return chosen;
}

/** A run from its first serial; empty: none was wanted. */
Serials DatosSeriesVentas_Frm() {
    qv::Text<30> first;
    std::int32_t count = 0;
    Window w("Genera serie");
    takeScans(w, [](const std::string& scan) { return !productOf(scan); });
    w.arrowsMove();
    w.group();
    w.entry("Serial Inicial:", first).tip("Indique el número inicial del serial.");
    Control& quantity = w.entry("Cantidad:", count, "n5");
    // A quantity of zero or less is answered with a message and the focus returns to the quantity,
    // so GENSERIAL is not meant to see one.
    w.ok().selected([&] {
        if (count > 0) return;
        message("No se acepta la cantidad en cero (0).", Icon::warning, "Mensaje al Usuario");
        w.focus(quantity);
    });
    w.cancel("&Salir");
    if (!w.run() || !ask("¿ Desea Ud. generar la serie según los datos indicados ?", true)) return {};
    // No value means that no run could be built from this beginning and count. After the message
    // the caller gets an empty list, the same as after a cancel.
    const auto run = GENSERIAL(first.str(), count);
    if (!run) message("Los valores de cálculo de la serie son erróneos.");
    return run.value_or(Serials());
}

/** A scanner fills the list by itself; with the last serial the window is done. */
class SerialWindow {
  public:
    SerialWindow(const Draft& draft, Line& line, const EntryHabits& habits);
    void run() { w_.run(); }

  private:
    struct Row {
        qv::Text<30> serial;
    };
    void commands();
    void typed();
    bool add(const std::string& serial);
    void takeOut(bool toCorrect);
    void pick();
    void generate();
    void changed();

    const Draft& draft_;
    Line& line_;
    // A copy of line_.serials in the same order; takeOut relies on that when it uses a row's
    // position as an index into the line.
    std::vector<Row> rows_;
    Row row_;
    qv::Text<30> typed_;
    std::int32_t count_ = 0;
    // Declared after the variables that its controls show, so that it is destroyed before them.
    // The controls and handlers also hold pointers into this object, which therefore must not be
    // copied or moved.
    Window w_{"Seriales", "VendeSeriales"};
    Control* field_ = nullptr;
    List* list_ = nullptr;
};

SerialWindow::SerialWindow(const Draft& draft, Line& line, const EntryHabits& habits) : draft_(draft), line_(line) {
    // The callback holds a reference to `habits`, so the caller's object has to outlive the
    // window.
    takeScans(w_, [&habits](const std::string& scan) { return !productScanned(scan, forms::usual, habits); });
    w_.group();
    w_.text("Producto:", line_.det.descrip1);
    field_ = &w_.entry("S&erial:", typed_).touched().accepted([this] { typed(); });
    field_->on(key::Down, [this] { w_.focus(*list_); });
    list_ = &w_.list(row_, rows_).rows(8).empty("Escriba o lea cada serial");
    list_->column("Seriales", row_.serial);
    list_->typesInto(*field_).accepted([this] { takeOut(true); });
    list_->on(key::Insert, [this] { w_.focus(*field_); }).on(key::Delete, [this] { takeOut(false); });
    list_->on(key::BackTab, [this] { w_.close(); });
    w_.group();
    w_.text("Total:", count_);
    w_.text("Cantidad:", line_.det.cantidad, "n12.2").beside();
    commands();
    changed();
}

void SerialWindow::commands() {
    const auto some = [this] { return list_->any(); };
    w_.commandsRight();
    w_.command("&Modificar", [this] { takeOut(true); }).icon("pencil").tip("Modificar.").enableIf(some);
    w_.command("&Borrar", [this] { takeOut(false); }).icon("trash-2").tip("Borra.").enableIf(some);
    w_.command("&Generar", [this] { generate(); })
        .icon("list-ordered")
        .tip("Permite generar una serie en base a las existencias.|[F3]");
    w_.on(key::F3, [this] { generate(); });
    // A return brings goods back, so there is no choice from the serials on hand, neither by
    // button nor by F2.
    if (draft_.kind != SaleKind::returned) {
        w_.command("&Disponibles", [this] { pick(); })
            .icon("search")
            .tip("Muestra ventana con seriales disponibles|[F2]");
        w_.on(key::F2, [this] { pick(); });
    }
    w_.cancel("&Salir").icon("check").tip("Salir de esta ventana.").main();
}

/** False: the document has it already for this product, on this line or another one. */
bool SerialWindow::add(const std::string& serial) {
    if (std::ranges::count(line_.serials, serial) || draft_.holdsSerial(line_.det, serial)) return false;
    line_.serials.push_back(serial);
    return true;
}

void SerialWindow::changed() {
    rows_.clear();
    for (const std::string& serial : line_.serials) rows_.push_back({serial});
    count_ = static_cast<std::int32_t>(rows_.size());
    list_->reload();
    // -1 is the last row, so the newest serial is in view while the focus goes back to the field
    // for the next one.
    list_->go(-1);
    w_.focus(*field_);
}

void SerialWindow::typed() {
    if (const std::string serial(qv::clip(typed_.str())); !serial.empty()) {
        // The refused text stays in the field, and the early return keeps the check for
        // completeness from closing the window.
        if (!add(serial)) return w_.refuse(*field_, "El serial " + serial + " ya está en este documento.");
        typed_.clear();
        changed();
    }
    // Also reached with an empty field. With a quantity of 3, Enter on the third serial closes the
    // window; leaving the field by another key does not, nor does Enter while serials are lacking.
    if (w_.key() == key::Enter && hasItsSerials(line_)) w_.close(true);
}

void SerialWindow::takeOut(bool toCorrect) {
    if (!list_->any()) return;
    // Has to come before changed(), which reloads the list and with it row_. The serial leaves the
    // line at once, so that typing it again unaltered is not refused as a duplicate.
    if (toCorrect) typed_ = row_.serial;
    line_.serials.erase(line_.serials.begin() + list_->row());
    changed();
}

void SerialWindow::pick() {
    // The result of add is ignored: a serial that the document already has is passed over in
    // silence. The number picked is not held to the line's quantity.
    for (const std::string& serial : SeleccionarSeriales(line_.det)) add(serial);
    changed();
}

/** What leaves the shop has to be in it. */
void SerialWindow::generate() {
    bool skipped = false;
    for (const std::string& serial : DatosSeriesVentas_Frm()) {
        Seriales ser;
        ser.codigo = line_.det.codalent;
        ser.codpro = line_.det.codpro;
        ser.serial = serial;
        // The lookup is needed only where the document takes goods out of stock; other kinds
        // accept serials that the store does not know. Unknown ones are skipped one by one while
        // the rest of the run is added, and a single message follows at the end.
        if (kindOf(draft_.kind).stock == KindOfSale::less && !qv::get(ser))
            skipped = true;
        else
            add(serial);
    }
    changed();
    if (skipped)
        message("La generación automática de seriales,|a detectado seriales, que no existen en el inventario.");
}

}  // namespace

// The reference to `line` is edited directly, so a false result does not mean that the serials are
// as they were before.
bool VendeSeriales(const Draft& draft, Line& line, const EntryHabits& habits) {
    SerialWindow(draft, line, habits).run();
    if (!hasItsSerials(line)) MensajeSeriales(line.det.cantidad, static_cast<int>(line.serials.size()));
    return hasItsSerials(line);
}
