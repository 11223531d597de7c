/*
 * Lets the user choose an earlier document in a window with a list of headers and a list of their
 * lines, and deletes documents with all that belongs to them. The entry functions at the end
 * differ by their `Picker`, the side and a print function. The constructor lays out the lists, and
 * `run` adds the commands and leaves the chosen header in the caller's record. `deleteDocument`
 * needs no window: in one transaction it gives back an order's reservations before it removes the
 * rows.
 */
#include "data/documents/documents.h"

#include <algorithm>
#include <map>

#include "data/company/session.h"
#include "data/documents/document_lists.h"
#include "data/documents/kinds.h"
#include "data/documents/line_store.h"
#include "data/documents/questions.h"
#include "data/tables/cpdocuml.h"
#include "data/tables/detmovml.h"
#include "data/tables/detseriales.h"
#include "data/tables/inventml.h"
#include "data/tables/observaciones.h"
#include "data/users/permissions.h"
#include "runtime/store/records.h"
#include "runtime/windows/window.h"

using namespace ui;

namespace shop {

// Of 10 sold, with 2 returned and 3 invoiced, 5 are open.
qv::Number openQuantity(const DetMovML& det) { return det.cantidad - det.cantidaddev - det.cantidadfac; }

namespace {

/** The differences between the pickers of documents. */
struct Picker {
    const char *name, *title, *tiptran;
    const char* kind = nullptr;  // the text of a column "Tipo"
    bool regime = false;         // a column that names the tax regime
    bool party = false;          // and one with the code of customer or supplier
    bool returns = false;        // they can be returned, and are listed until they are
    bool open = false;           // lines that are not returned, with what is left of them
    const char* one = nullptr;   // as questions call it; none: they are never deleted
};
constexpr Picker quotes{.name = "SeleccPresupuesto",
                        .title = "Cotizaciones por facturar",
                        .tiptran = docKind::quote,
                        .one = "la cotización"};
// `erase` recognises this picker by its address, so it has to be passed on by reference and not
// copied.
constexpr Picker held{.name = "SeleccFacturaEspera",
                      .title = "Facturas en espera",
                      .tiptran = docKind::heldInvoice,
                      .kind = "Espera sin reserva",
                      .regime = true,
                      .one = "la factura en espera"};
constexpr Picker orders{
    .name = "SeleccPedidosCli", .title = "Pedidos por facturar", .tiptran = docKind::customerOrder, .one = "el pedido"};
constexpr Picker invoices{.name = "SeleccFactura",
                          .title = "Facturas",
                          .tiptran = docKind::invoice,
                          .kind = docKind::invoice,
                          .regime = true,
                          .returns = true};
constexpr Picker notes{.name = "SeleccNotaEntrega",
                       .title = "Notas de entrega",
                       .tiptran = docKind::deliveryNote,
                       .party = true,
                       .returns = true,
                       .open = true};

constexpr const char* gone = "El documento ya no existe.";

class Documents {
  public:
    Documents(const Picker& of, CpdocuML& cpd, std::uint8_t side, PrintDocument print);
    bool run();

  private:
    void headers();
    void lines();
    void find();
    bool stillThere();
    bool asked(const char* doing);
    void erase();

    const Picker& of_;
    // The caller's record is also the record of the header list, so moving through the list
    // overwrites it. `before_` keeps what it held, for when nothing is chosen.
    CpdocuML& cpd_;
    const CpdocuML before_;
    const std::uint8_t side_;
    const PrintDocument print_;
    DetMovML det_;
    qv::Text<30> number_;
    // The column "Tipo" is bound to this member, so it shows the same text in every row.
    std::string kind_;
    qv::Decimal<3> left_;
    bool onLines_ = false;
    // Has to be declared before the control and the lists, which the constructor obtains from it,
    // and after the records and texts that they are bound to.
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
      find_(w_.entry("&Buscar Número:", number_).tip("Número del documento al que referencia")),
      headers_(w_.list(cpd, of.returns ? CpdocuML::keycpd21 : CpdocuML::keycpd12)),
      lines_(w_.list(det_, DetMovML::keydet01)) {
    find_.accepted([this] { find(); });
    headers();
    lines();
}

void Documents::headers() {
    headers_.only(cpd_.tipreg, side_).only(cpd_.tiptran, std::string(of_.tiptran));
    // `find` names this same condition as the reason why a document is not listed. A further
    // filter here needs its reason there too.
    if (of_.returns) headers_.only(cpd_.devuelta, 0);
    if (of_.kind) headers_.column("Tipo", kind_).width(static_cast<int>(kind_.size()));
    if (of_.party) headers_.column("Cliente/Proveedor", cpd_.codigo).width(15);
    numberColumn(headers_, cpd_, 10);
    headers_.column("Fecha", cpd_.fecemis, "d06");
    headers_.column("Nombre", cpd_.nombre).width(40);
    headers_.column(of_.party ? "Monto" : "Total", cpd_.montotot);
    if (of_.regime) regimeColumn(headers_, cpd_);
    headers_.rows(8).selected([this] { onLines_ = false; });
}

void Documents::lines() {
    lines_.only(det_.control, cpd_.control).where("componentes", "COMPONENTE = 0");
    lines_.column("Código", det_.codpro);
    lines_.column("Descripción", det_.descrip1).width(40);
    lines_.column("Cantidad", det_.cantidad, dct->maskcant);
    if (of_.open) {
        // The balance is not a stored column, so it is worked out for each row from the line just
        // read.
        lines_.where("devueltos", "DEVUELTA = 0").row([this](Style&) { left_ = openQuantity(det_); });
        lines_.column("Devuelto", det_.cantidaddev, dct->maskcant);
        lines_.column("Facturado", det_.cantidadfac, dct->maskcant);
        lines_.column("Saldo", left_, dct->maskcant);
    }
    lines_.column("Precio Unit.", det_.precosuni, "n-15.2");
    if (!of_.open) lines_.column("Total", det_.total, "n-15.2");
    lines_.rows(5).selected([this] { onLines_ = true; });
}

void Documents::find() {
    goToNumber(w_, find_, headers_, cpd_, {side_, {of_.tiptran}},
               [this](const CpdocuML& found) { return of_.returns && found.devuelta ? "fue devuelto" : ""; });
}

/** Rereads the highlighted document, which another station may have invoiced or deleted since it was listed. */
bool Documents::stillThere() {
    // The commands work on the highlighted header, so the focus goes back to that list first.
    // Rereading also refreshes `cpd_`, so the caller gets the header as it is stored now.
    w_.focus(headers_);
    if (!headers_.any()) return false;
    if (qv::reread(cpd_)) return true;
    message(gone);
    headers_.reload();
    return false;
}

bool Documents::asked(const char* doing) {
    const std::string number(qv::clip(cpd_.numref.str()));
    // The check comes first, so that nobody is asked about a document that is gone. The picker
    // needs its `one` here, also when it is given a print function, because the text is built from
    // it.
    return stillThere() && ask("¿Desea Ud. " + std::string(doing) + " " + of_.one + " nro. " + number + "?");
}

/** Deleting a held sale removes all its lines, so whoever may not remove one needs the same approval. */
void Documents::erase() {
    // Approval is asked for last, after the user has confirmed, and just for held invoices when
    // the user may not remove lines.
    if (!asked("eliminar") || (&of_ == &held && !may::removeLines() && !Clave())) return;
    try {
        deleteDocument(cpd_);
    } catch (const qv::DbError& error) { showError(error); }
    // Reloads after a failure too, since the list may no longer match what is stored.
    headers_.reload();
}

bool Documents::run() {
    const auto some = [this] { return headers_.any(); };
    const auto choose = [this] {
        if (stillThere()) w_.close(true);
    };
    const auto print = [this] {
        if (asked("imprimir")) print_(cpd_);
    };
    if (print_)
        w_.command("&Imprimir", print)
            .icon("printer")
            .tip("Permite la impresión de la factura en espera.")
            .enableIf(some);
    if (of_.one) {
        w_.command("Bo&rrar", [this] { erase(); })
            .icon("trash-2")
            .tip("Elimina el documento seleccionado.")
            .enableIf(some);
        headers_.on(key::Delete, [this] { erase(); });
    }
    // Disabled while the user is in the lines, because a header is what gets chosen.
    w_.command("S&eleccionar", choose).icon("check").main().enableIf([this] { return headers_.any() && !onLines_; });
    headers_.accepted(choose);
    w_.cancel("&Salir");
    w_.focus(headers_);
    if (w_.run()) return true;
    // The window was left without a choice, but the highlight has changed the caller's record
    // meanwhile.
    cpd_ = before_;
    return false;
}

/** Gives back what an order has reserved. Its lines are locked, so that what a till invoices now is not given back twice. */
void release(const CpdocuML& cpd) {
    std::vector<Line> lines;
    for (const DetMovML& det : lineStore::lockLines(cpd.control.str())) lines.emplace_back().det = det;
    const std::map<std::string, InventML> products = lineStore::products(lineStore::all(lines));
    // Lines can name one product by different codes. Adding up by its own code gives one
    // adjustment for each product: lines of 3 and 2 become 5.
    std::map<std::string, std::pair<InventML, qv::Number>> reserved;  // by the products' own codes
    for (const Line& line : lines) {
        const auto found = products.find(line.det.codpro.str());
        if (found == products.end() || found->second.procompuesto) continue;  // kits reserve nothing but their parts
        // The first line of a product starts its sum at 0; later ones get the sum that is already
        // there.
        qv::Number& sum = reserved.try_emplace(found->second.codpro.str(), found->second, 0).first->second.second;
        sum = sum + line.det.cantidad;
    }
    std::vector<qv::Adjustment> released, belowNothing;
    // The adjustments point to the products inside the map, so it must not lose entries before
    // both rounds are done.
    for (auto& [code, of] : reserved) released.push_back({&of.first, {{of.first.canreservada, -of.second}}});
    qv::adjust(std::move(released));
    // Relies on the first round having brought `canreservada` up to date in these records. If 4
    // were reserved and 5 given back, it is -1, and the second round adds 1 to reach zero.
    for (auto& [code, of] : reserved)
        if (InventML& inv = of.first; inv.canreservada < 0)
            belowNothing.push_back({&inv, {{inv.canreservada, -inv.canreservada}}});
    qv::adjust(std::move(belowNothing));
}

}  // namespace

void deleteDocument(const CpdocuML& cpd) {
    qv::inTransaction([&] {
        // A copy, because the caller's record is constant and may be outdated. Kind and control
        // number are taken from the reread one.
        CpdocuML stored = cpd;
        if (!qv::reread(stored)) throw qv::DbError(qv::Fail::gone, gone);
        // Has to come before the header is removed, since it reads the lines, which go with the
        // header.
        if (stored.tiptran == orders.tiptran) release(stored);
        Observaciones obs;
        obs.control = stored.control;
        if (qv::get(obs)) qv::remove(obs);
        qv::remove(stored);  // the rules of the tables take lines, descriptions and their serials along
        // Starts a new search after each removal, with the control number as the one key field
        // given, and ends when none is found.
        for (DetSeriales des; des.clear(), des.control = cpd.control, qv::first(des, DetSeriales::keydes03, 1);)
            qv::remove(des);  // those whose line is missing
    });
}

// The window lives for this one call. An empty print function leaves out the print command.
bool SeleccPresupuesto(CpdocuML& cpd) { return Documents(quotes, cpd, 1, {}).run(); }
bool SeleccFacturaEspera(CpdocuML& cpd, PrintDocument print) { return Documents(held, cpd, 1, std::move(print)).run(); }
bool SeleccPedidosCli(CpdocuML& cpd) { return Documents(orders, cpd, 1, {}).run(); }
bool SeleccFactura(CpdocuML& cpd, std::uint8_t side) { return Documents(invoices, cpd, side, {}).run(); }
bool SeleccNotaEntrega(CpdocuML& cpd, std::uint8_t side) { return Documents(notes, cpd, side, {}).run(); }

}  // namespace shop
