#include "data/products/serial_window.h"

#include <algorithm>

#include "data/products/serial_ledger.h"
#include "data/products/stock.h"
#include "data/products/typed_product.h"
#include "data/tables/seriales.h"
#include "runtime/store/records.h"
#include "runtime/windows/list_editing.h"
#include "runtime/windows/scanner.h"

using namespace ui;

namespace shop {

namespace {

using Serials = std::vector<std::string>;

/** Those in the line's warehouse. What is marked is taken, however the window is left. */
Serials SeleccionarSeriales(const std::string& product, const std::string& warehouse) {
    Seriales ser;
    std::vector<std::int64_t> marked;
    const auto onHand = [&](qv::View& view) {
        view.only(ser.codpro, qv::Value(product)).only(ser.codigo, qv::Value(warehouse));
    };
    std::int32_t count = 0;
    Window w("Seriales");
    w.text("Use boton del raton o barra espaciadora para seleccionar.");
    List& list = w.list(ser, Seriales::keyser03);
    onHand(list.view());
    list.column("Seriales Disponibles", ser.serial);
    list.marks(marked).rows(12).accepted([&] {
        if (list.any() && !std::erase(marked, ser.rid)) marked.push_back(ser.rid);
    });
    clickMarks(list);
    list.on(key::BackTab, [&] { w.close(); });
    w.text("Total:", count);
    w.cancel("&Aceptar").icon("check").main();
    w.opened([&] { count = static_cast<std::int32_t>(list.count()); });
    w.run();

    Serials chosen;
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
    w.ok().selected([&] {
        if (count > 0) return;
        message("No se acepta la cantidad en cero (0).", Icon::warning, "Mensaje al Usuario");
        w.focus(quantity);
    });
    w.cancel("&Salir");
    if (!w.run() || !ask("¿ Desea Ud. generar la serie según los datos indicados ?", true)) return {};
    const auto run = GENSERIAL(first.str(), count);
    if (!run) message("Los valores de cálculo de la serie son erróneos.");
    return run.value_or(Serials());
}

/** A scanner fills the list by itself; with the last serial the window is done. */
class SerialWindow {
  public:
    SerialWindow(const SerialRequest& request, Serials& serials);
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

    const SerialRequest& request_;
    Serials& serials_;
    qv::Text<60> description_;
    qv::Decimal<3, 17> quantity_;
    std::vector<Row> rows_;
    Row row_;
    qv::Text<30> typed_;
    std::int32_t count_ = 0;
    Window w_{"Seriales", "VendeSeriales"};
    Control* field_ = nullptr;
    List* list_ = nullptr;
};

SerialWindow::SerialWindow(const SerialRequest& request, Serials& serials)
    : request_(request), serials_(serials), description_(request.description), quantity_(request.quantity) {
    takeScans(w_, [this](const std::string& scan) { return !request_.namesProduct(scan); });
    w_.group();
    w_.text("Producto:", description_);
    field_ = &w_.entry("S&erial:", typed_).touched().accepted([this] { typed(); });
    field_->on(key::Down, [this] { w_.focus(*list_); });
    list_ = &w_.list(row_, rows_).rows(8).empty("Escriba o lea cada serial");
    list_->column("Seriales", row_.serial);
    list_->typesInto(*field_).accepted([this] { takeOut(true); });
    list_->on(key::Insert, [this] { w_.focus(*field_); }).on(key::Delete, [this] { takeOut(false); });
    list_->on(key::BackTab, [this] { w_.close(); });
    w_.group();
    w_.text("Total:", count_);
    w_.text("Cantidad:", quantity_, "n12.2").beside();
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
    if (request_.offersPicker) {
        w_.command("&Disponibles", [this] { pick(); })
            .icon("search")
            .tip("Muestra ventana con seriales disponibles|[F2]");
        w_.on(key::F2, [this] { pick(); });
    }
    w_.cancel("&Salir").icon("check").tip("Salir de esta ventana.").main();
}

/** False: the document has it already for this product, on this line or another one. */
bool SerialWindow::add(const std::string& serial) {
    if (std::ranges::count(serials_, serial) || request_.usedElsewhere(serial)) return false;
    serials_.push_back(serial);
    return true;
}

void SerialWindow::changed() {
    rows_.clear();
    for (const std::string& serial : serials_) rows_.push_back({serial});
    count_ = static_cast<std::int32_t>(rows_.size());
    list_->reload();
    list_->go(-1);
    w_.focus(*field_);
}

void SerialWindow::typed() {
    if (const std::string serial(qv::clip(typed_.str())); !serial.empty()) {
        if (!add(serial)) return w_.refuse(*field_, "El serial " + serial + " ya está en este documento.");
        typed_.clear();
        changed();
    }
    if (w_.key() == key::Enter && request_.quantity == count_) w_.close(true);
}

void SerialWindow::takeOut(bool toCorrect) {
    if (!list_->any()) return;
    if (toCorrect) typed_ = row_.serial;
    serials_.erase(serials_.begin() + list_->row());
    changed();
}

void SerialWindow::pick() {
    for (const std::string& serial : SeleccionarSeriales(request_.product, request_.warehouse)) add(serial);
    changed();
}

/** What leaves the shop has to be in it. */
void SerialWindow::generate() {
    bool skipped = false;
    for (const std::string& serial : DatosSeriesVentas_Frm()) {
        if (request_.runMustBeOnHand && !isOnHand(request_.product, request_.warehouse, serial))
            skipped = true;
        else
            add(serial);
    }
    changed();
    if (skipped)
        message("La generación automática de seriales,|a detectado seriales, que no existen en el inventario.");
}

}  // namespace

void editSerials(const SerialRequest& request, Serials& serials) { SerialWindow(request, serials).run(); }

}  // namespace shop
