#include "data/documents/documents.h"

#include <map>

#include "data/company/session.h"
#include "data/tables/cpdocuml.h"
#include "data/tables/detmovml.h"
#include "data/tables/inventml.h"
#include "data/tables/observaciones.h"
#include "runtime/store/records.h"
#include "runtime/windows/window.h"

using namespace ui;

qv::Number openQuantity(const DetMovML& det) { return det.cantidad - det.cantidaddev - det.cantidadfac; }

namespace {

/** What tells the lists of documents apart. */
struct Picker {
    const char *name, *title, *tiptran;
    const char* kind = nullptr;      // the text of a column "Tipo"
    bool regime = false;             // a column that names the tax regime
    bool party = false;              // and one with the code of customer or supplier
    bool open = false;               // lines that are not returned, with what is left of them
    const char* question = nullptr;  // before one is deleted; none: they stay
};
constexpr Picker quotes{.name = "SeleccPresupuesto",
                        .title = "Cotizaciones por facturar",
                        .tiptran = "PRE",
                        .question = "Desea Ud. eliminar la cotización nro. "};
constexpr Picker held{.name = "SeleccFacturaEspera",
                      .title = "Facturas en espera",
                      .tiptran = "FACxESP",
                      .kind = "Espera sin reserva",
                      .regime = true,
                      .question = "Desea Ud. eliminar la factura en espera nro. "};
constexpr Picker orders{.name = "SeleccPedidosCli",
                        .title = "Pedidos por facturar",
                        .tiptran = "PEDxCLI",
                        .question = "¿Desea Ud. eliminar el pedido nro. "};
constexpr Picker invoices{
    .name = "SeleccFactura", .title = "Facturas", .tiptran = "FAC", .kind = "FAC", .regime = true};
constexpr Picker notes{
    .name = "SeleccNotaEntrega", .title = "Notas de entrega", .tiptran = "N/E", .party = true, .open = true};

class Documents {
  public:
    Documents(const Picker& of, CpdocuML& cpd, std::uint8_t side, PrintDocument print);
    bool run();

  private:
    void headers();
    void lines();
    void find();
    void erase();
    bool returns() const { return !of_.question; }  // those that can be returned are listed until they are

    const Picker& of_;
    CpdocuML& cpd_;
    const CpdocuML before_;
    const std::uint8_t side_;
    const PrintDocument print_;
    DetMovML det_;
    qv::Text<30> number_;
    std::string kind_;
    qv::Decimal<3> left_;
    bool onLines_ = false;
    Window w_;
    Control& find_;
    List &headers_, &lines_;
};

Documents::Documents(const Picker& of, CpdocuML& cpd, std::uint8_t side, PrintDocument print)
    : of_(of),
      cpd_(cpd),
      before_(cpd),
      side_(side),
      print_(std::move(print)),
      kind_(of.kind ? of.kind : ""),
      w_(of.title, of.name),
      find_(w_.entry("&Buscar Número :", number_).tip("Número del documento al que referencia")),
      headers_(w_.list(cpd, of.question ? CpdocuML::keycpd12 : CpdocuML::keycpd21)),
      lines_(w_.list(det_, DetMovML::keydet01)) {
    find_.accepted([this] { find(); });
    headers();
    lines();
}

void Documents::headers() {
    headers_.only(cpd_.tipreg, side_).only(cpd_.tiptran, std::string(of_.tiptran));
    if (returns()) headers_.only(cpd_.devuelta, 0);
    if (of_.kind) headers_.column("Tipo", kind_).width(of_.regime && of_.question ? 18 : 6);
    if (of_.party) headers_.column("Cliente/Proveedor", cpd_.codigo).width(15);
    headers_.column("Número", cpd_.numref).width(10);
    headers_.column("Fecha", cpd_.fecemis, "d06");
    headers_.column("Nombre", cpd_.nombre).width(40);
    headers_.column(of_.party ? "Monto" : "Total", cpd_.montotot);
    if (of_.regime)
        headers_.column("Tipo Doc", cpd_.tiporegimen)
            .width(14)
            .words({{"Normal", 0}, {dct->nomregimen1, 1}, {dct->nomregimen2, 2}});
    headers_.rows(8).selected([this] { onLines_ = false; });
}

void Documents::lines() {
    lines_.only(det_.control, cpd_.control).where("componentes", "COMPONENTE = 0");
    lines_.column("Código", det_.codpro);
    lines_.column("Descripción", det_.descrip1).width(40);
    if (of_.open) {
        lines_.where("devueltos", "DEVUELTA = 0").row([this](Style&) { left_ = openQuantity(det_); });
        lines_.column("Saldo", left_, dct->maskcant);
    }
    lines_.column("Cantidad", det_.cantidad, dct->maskcant);
    lines_.column("Precio Unit.", det_.precosuni);
    lines_.column("Total", det_.total);
    lines_.rows(5).selected([this] { onLines_ = true; });
}

/** Goes to the document with the typed number, or says why it is not in the list. */
void Documents::find() {
    if (number_.empty()) return;
    CpdocuML found;
    found.tipreg = side_;
    found.tiptran = of_.tiptran;
    found.numref = number_;
    if (!qv::first(found, CpdocuML::keycpd12, 3) || (of_.tiptran == invoices.tiptran && found.tipodoc)) {
        message("Número del documento no existe", Icon::warning, "Mensaje de advertencia");
        number_.clear();
        headers_.go(0);
        return w_.focus(headers_);
    }
    if (returns() && found.devuelta) {
        message("El documento " + std::string(qv::clip(found.numref.str())) + " fue devuelto.");
        return w_.focus(find_);
    }
    cpd_ = found;
    headers_.show();
    w_.focus(headers_);
}

void Documents::erase() {
    const std::string question = of_.question + std::string(qv::clip(cpd_.numref.str()));
    w_.focus(headers_);
    if (!ask(question.starts_with("¿") ? question + "?" : question)) return;
    deleteDocument(cpd_);
    headers_.reload();
}

bool Documents::run() {
    const auto some = [this] { return headers_.any(); };
    auto& select = w_.command("S&eleccionar", [this] { w_.close(true); }).icon("check").main();
    select.enableIf([this] { return headers_.any() && !onLines_; });
    headers_.accepted([this, &select] { w_.post(select); });
    if (print_)
        w_.command("&Imprimir",
                   [this] {
                       if (ask("Desea Ud. imprimir la factura en espera nro. " + cpd_.numref.str())) print_(cpd_);
                       w_.focus(headers_);
                   })
            .icon("printer")
            .enableIf(some);
    if (of_.question) w_.command("&Borrar", [this] { erase(); }).icon("trash-2").enableIf(some);
    w_.cancel("&Salir");
    w_.focus(headers_);
    if (w_.run() && qv::reread(cpd_)) return true;
    cpd_ = before_;
    return false;
}

/** Reserved stock of an order's lines; its kits reserved nothing but their parts. */
void release(const CpdocuML& cpd) {
    std::map<std::string, qv::Number> reserved;  // by code: two stations never wait for each other crosswise
    DetMovML det;
    det.control = cpd.control;
    for (bool more = qv::first(det, DetMovML::keydet01, 1); more; more = qv::next(det, DetMovML::keydet01, 1)) {
        qv::Number& sum = reserved[qv::upper(qv::clip(det.codpro.str()))];
        sum = sum + det.cantidad;
    }
    for (const auto& [code, quantity] : reserved) {
        InventML inv;
        inv.codpro = code;
        if (!qv::get(inv) || inv.procompuesto) continue;
        qv::adjust(inv, {{inv.canreservada, -quantity}});
        if (inv.canreservada < 0) qv::adjust(inv, {{inv.canreservada, -inv.canreservada}});
    }
}

}  // namespace

void deleteDocument(const CpdocuML& cpd) {
    qv::inTransaction([&] {
        CpdocuML stored = cpd;
        if (!qv::reread(stored)) throw qv::DbError(qv::Fail::gone, "El documento ya no existe.");
        if (stored.tiptran == orders.tiptran) release(stored);
        Observaciones obs;
        obs.control = stored.control;
        if (qv::get(obs)) qv::remove(obs);
        qv::remove(stored);  // the rules of the tables take lines, descriptions and serials along
    });
}

bool SeleccPresupuesto(CpdocuML& cpd) { return Documents(quotes, cpd, 1, {}).run(); }
bool SeleccFacturaEspera(CpdocuML& cpd, PrintDocument print) { return Documents(held, cpd, 1, std::move(print)).run(); }
bool SeleccPedidosCli(CpdocuML& cpd) { return Documents(orders, cpd, 1, {}).run(); }
bool SeleccFactura(CpdocuML& cpd, std::uint8_t side) { return Documents(invoices, cpd, side, {}).run(); }
bool SeleccNotaEntrega(CpdocuML& cpd, std::uint8_t side) { return Documents(notes, cpd, side, {}).run(); }
