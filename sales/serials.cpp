#include <algorithm>

#include "data/company/goods.h"
#include "data/tables/seriales.h"
#include "runtime/store/records.h"
#include "runtime/store/view.h"
#include "runtime/windows/window.h"
#include "sales/side.h"

using namespace ui;

namespace {

constexpr auto warning = "Mensaje de Advertencia";

struct Row {
    qv::Text<30> serial;
};

/** A scanner fills the list by itself; with the last serial the window is done. */
class SerialWindow {
  public:
    SerialWindow(const Draft& draft, Line& line);
    void run();

  private:
    void typed();
    bool add(const std::string& serial);
    void pick();
    void generate();
    void changed();
    bool taken(const std::string& serial) const;
    bool returns() const { return draft_.kind == SaleKind::returned; }

    const Draft& draft_;
    Line& line_;
    std::vector<Row> rows_;
    Row row_;
    qv::Text<30> typed_;
    std::int32_t count_ = 0, needed_;
    Window w_{"Seriales", "VendeSeriales"};
    Control* field_ = nullptr;
    List* list_ = nullptr;
};

SerialWindow::SerialWindow(const Draft& draft, Line& line)
    : draft_(draft), line_(line), needed_(static_cast<std::int32_t>(qv::Number(line.det.cantidad).whole())) {
    for (const std::string& serial : line.serials) rows_.push_back({serial});
    w_.group();
    w_.text("Producto:", line_.det.descrip1);
    field_ = &w_.entry("Serial:", typed_).accepted([this] { typed(); });
    list_ = &w_.list(row_, rows_);
    list_->column("Seriales", row_.serial);
    list_->rows(8);
    w_.text("Total:", count_);
    w_.text("Cantidad:", needed_).beside();
    w_.command("&Borrar", [this] {
          if (list_->row() >= 0) rows_.erase(rows_.begin() + list_->row()), changed();
      }).icon("trash-2");
    w_.command("&Generar", [this] { generate(); }).tip("Permite generar una serie en base a las existencias.");
    if (!returns()) w_.command("&Disponibles", [this] { pick(); }).tip("Muestra ventana con seriales disponibles");
    w_.on(key::F3, [this] { generate(); });
    if (!returns()) w_.on(key::F2, [this] { pick(); });
    w_.cancel("&Salir").main();
    w_.computed([this] { count_ = static_cast<std::int32_t>(rows_.size()); });
}

void SerialWindow::run() {
    w_.run();
    line_.serials.clear();
    for (const Row& row : rows_) line_.serials.push_back(row.serial);
}

/** In this document, for this product: on this line or another one. */
bool SerialWindow::taken(const std::string& serial) const {
    if (std::ranges::any_of(rows_, [&](const Row& row) { return row.serial == serial; })) return true;
    return std::ranges::any_of(draft_.lines(), [&](const Line& other) {
        return other.det.codpro == line_.det.codpro && !(other.det.fechora == line_.det.fechora) &&
               std::ranges::find(other.serials, serial) != other.serials.end();
    });
}

bool SerialWindow::add(const std::string& serial) {
    if (serial.empty() || taken(serial)) return false;
    rows_.push_back({serial});
    return true;
}

void SerialWindow::changed() {
    list_->reload();
    list_->go(-1);
}

void SerialWindow::typed() {
    if (typed_.empty()) return;
    if (!add(typed_)) return w_.refuse(*field_, "El serial " + typed_ + " ya está en este documento.");
    typed_.clear();
    changed();
    if (static_cast<std::int32_t>(rows_.size()) == needed_) return w_.close(true);
    w_.focus(*field_);
}

void SerialWindow::pick() {
    Seriales ser;
    std::vector<std::int64_t> chosen;
    Window w("Seriales", "SeleccionarSeriales");
    List& list = w.list(ser, Seriales::keyser03);
    list.only(ser.codpro, qv::Value(line_.det.codpro.str())).only(ser.codigo, qv::Value(line_.det.codalent.str()));
    list.column("Seriales Disponibles", ser.serial);
    list.marks(chosen).rows(12);
    w.text("Use boton del raton o barra espaciadora para seleccionar.");
    w.command("&Aceptar", [&] { w.close(true); }).icon("check").main();
    w.cancel("&Salir");
    if (!w.run()) return;
    qv::View all(ser, Seriales::keyser03);
    all.only(ser.codpro, qv::Value(line_.det.codpro.str())).only(ser.codigo, qv::Value(line_.det.codalent.str()));
    while (all.next())
        if (std::ranges::find(chosen, ser.rid) != chosen.end()) add(ser.serial);
    changed();
}

void SerialWindow::generate() {
    qv::Text<30> first;
    std::int32_t count = 0;
    Window w("Genera serie", "DatosSeriesVentas_Frm");
    w.arrowsMove();
    w.group();
    w.entry("Serial Inicial:", first).tip("Indique el número inicial del serial.").required();
    w.entry("Cantidad:", count, "n5").needed("No se acepta la cantidad en cero (0).");
    w.ok();
    w.cancel();
    if (!w.run()) return;
    const auto run = GENSERIAL(first.str(), count);
    if (!run) return message("Los valores de cálculo de la serie son erróneos.", Icon::warning, warning);
    const bool sells = draft_.kind == SaleKind::invoice || draft_.kind == SaleKind::deliveryNote;
    bool skipped = false;
    for (const std::string& serial : *run) {
        Seriales ser;
        ser.codigo = line_.det.codalent;
        ser.codpro = line_.det.codpro;
        ser.serial = serial;
        if (sells && !qv::get(ser))
            skipped = true;
        else
            add(serial);
    }
    changed();
    if (skipped)
        message("La generación automática de seriales,|a detectado seriales, que no existen en el inventario.",
                Icon::warning, warning);
}

}  // namespace

bool VendeSeriales(const Draft& draft, Line& line) {
    SerialWindow(draft, line).run();
    const auto count = static_cast<int>(line.serials.size());
    if (qv::Number(count) == line.det.cantidad) return true;
    message("Cantidad de Seriales seleccionados diferente a transacción|Seriales: " + std::to_string(count) +
                "|Cantidad: " + qv::Number(line.det.cantidad).plain(),
            Icon::warning, warning);
    return false;
}
