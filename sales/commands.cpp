#include <algorithm>

#include "data/company/session.h"
#include "data/customers/customers.h"
#include "data/documents/documents.h"
#include "data/documents/views.h"
#include "data/menu/registry.h"
#include "data/products/details.h"
#include "data/products/information.h"
#include "data/products/prices.h"
#include "runtime/store/records.h"
#include "sales/document.h"
#include "sales/enquiry.h"
#include "sales/side.h"

using namespace ui;

namespace {

constexpr auto warning = "Mensaje de Advertencia", confirm = "Mensaje de Confirmación";

/** From where lines can be copied: who may, the questions before it, and whether prices can be brought up to date. */
struct Import {
    Source source;
    const char* caption;
    bool Dct::*forbidden;
    bool (*pick)(CpdocuML&);
    const char* question;
    bool yes;            // its default answer
    const char* prices;  // null: those of the source stay
};
const Import imports[] = {
    {Source::quote, "&Cotización", &Dct::facpre, SeleccPresupuesto, "Desea Ud. copiar la cotización nro. ", true,
     "Desea Ud. actualizar automaticamente los precios de la cotización nro. "},
    {Source::order, "Pe&didos", &Dct::facped, SeleccPedidosCli, "Desea Ud. copiar el pedido nro. ", false,
     "Desea Ud. actualizar automaticamente los precios del pedido nro. "},
    {Source::held, "Fac.&Espera", &Dct::facesp, [](CpdocuML& cpd) { return SeleccFacturaEspera(cpd); },
     "Desea Ud. copiar la factura en espera nro. ", false, nullptr},
    {Source::deliveryNote, "&Nota Entrega", &Dct::facne, [](CpdocuML& cpd) { return SeleccNotaEntrega(cpd); },
     "Desea Ud. copiar la nota de entrega o remisión nro. ", true,
     "Desea Ud. actualizar automaticamente los precios de la nota de entrega o remisión nro. "},
    {Source::invoice, "&Facturas", &Dct::facfac, [](CpdocuML& cpd) { return SeleccFactura(cpd); },
     "Desea Ud. copiar la factura nro. ", false, nullptr},
};

bool offered(const Import& import, SaleKind kind) {
    if ((*dct).*import.forbidden) return false;
    if (import.source == Source::held) return kind == SaleKind::invoice || kind == SaleKind::deliveryNote;
    return kind != SaleKind::returned || import.source == Source::deliveryNote || import.source == Source::invoice;
}

/** Windows of other libraries, there while they are. */
constexpr struct {
    const char *caption, *procedure;
    bool Dct::*right;  // null: for all
} views[] = {{"&Res.diario", "RESUMENDIARIO", &Dct::veresta},
             {"Res.&mensual", "RESUMENMES", &Dct::veresta},
             {"&Caja", "MANTENIMIENTOCAJAFACTURA_BRW", &Dct::actmovcajafac},
             {"&Abo.-Anticp.", "CUENTASPORCOBRAR", nullptr}};

}  // namespace

void SaleWindow::import() {
    std::string items;
    std::vector<const Import*> open;
    for (const Import& import : imports) {
        if (!offered(import, draft_.kind)) continue;
        items += (open.empty() ? "" : "|") + std::string(import.caption);
        open.push_back(&import);
    }
    if (const int item = open.empty() ? 0 : menu(items)) copyFrom(open[static_cast<std::size_t>(item) - 1]->source);
}

void SaleWindow::copyFrom(Source source) {
    const Import& import = *std::ranges::find(imports, source, &Import::source);
    if (!offered(import, draft_.kind)) return;
    if (source == Source::invoice && cpd_.codigo.empty()) {
        message("No ha indicado el código del Cliente.", Icon::warning, warning);
        return w_.focus(*code_);
    }
    CpdocuML found;
    if (!import.pick(found)) return;
    const std::string number = found.numref;
    if (!ask(import.question + number, import.yes, confirm)) return;
    const bool keeps =
        draft_.kind == SaleKind::deliveryNote && draft_.rules.notesWithoutPrice && source != Source::deliveryNote;
    const bool today = import.prices && !keeps && ask(import.prices + number, false, confirm);
    Copied copied;
    {
        const Wait wait("Un momento por favor...", "Copiando " + number);
        copied = copyDocument(draft_, found, source, today);
    }
    for (const std::string& text : copied.messages) message(text, Icon::warning, warning);
    started_ = true;
    linesChanged(-1);
    w_.refresh();
    w_.focus(*list_);
}

/** Puts the sale aside. */
void SaleWindow::hold() {
    if (rows_.empty() || draft_.totals().gross <= 0) return w_.focus(*code_);
    w_.focus(*list_);
    if (!headerComplete()) return;
    draft_.totals().into(cpd_);
    if (holdAsking(draft_)) startAgain();
}

void SaleWindow::view() {
    std::string items = "&Saldo cliente|&Info Producto|C&lientes";
    std::vector<const char*> open;
    for (const auto& view : views)
        if (procedureExists(view.procedure) && (!view.right || (*dct).*view.right))
            items += "|" + std::string(view.caption), open.push_back(view.procedure);
    const int item = menu(items);
    if (item == 1)
        balances();
    else if (item == 2)
        productInformation();
    else if (ProCliML pro; item == 3)
        Clientes_Brw(Request::View, pro);
    else if (item > 3)
        runProcedure(open[static_cast<std::size_t>(item) - 4]);
}

void SaleWindow::balances() {
    if (!cpd_.codigo.empty()) return Saldos(draft_.pro);
    message("No ha indicado el código del Cliente.", Icon::warning, warning);
    w_.focus(*code_);
}

void SaleWindow::readProduct() {
    if (!info_) return;
    inv_.codpro = row_.codpro;
    qv::getOrClear(inv_);
    stock_ = totalStock(inv_);
    for (int i = 0; i < 3; ++i) taxed_[i] = priceWithTax(inv_, i + 1);
}

void SaleWindow::productInformation() {
    if (const Line* line = current(); line && !dct->facinfo) ConsultaInfoProducto(line->det.codpro);
}

void SaleWindow::showSerials() {
    if (const Line* line = current()) VerSeriales(line->serials);
}

void SaleWindow::showParts() {
    const Line* line = current();
    if (line && line->det.tipodet == kit)
        VerComponentes(draft_.control(), line->det.fechora, line->det.codpro, invoice());
}

void SaleWindow::describe() {
    if (!current()) return;
    Line line = *current();
    DescripcionAmpliada(line);
    draft_.put(line);
}

void SaleWindow::showPhoto() {
    InventML inv;
    inv.codpro = row_.codpro;
    if (current() && qv::get(inv)) MuestraFoto(inv.foto);
}

void SaleWindow::addService() {
    if (!headerComplete()) return;
    Line line = automaticService(draft_);
    InventML inv;
    inv.codpro = line.det.codpro;
    if (qv::get(inv) && inv.usaservidor) {
        askWhoServed(draft_, line, inv);
        if (line.det.codser.empty()) message("No indicó el servidor", Icon::warning, warning);
    }
    draft_.put(line);
    started_ = true;
    linesChanged(-1);
}

void SaleWindow::addClaim() {
    for (const std::string& text : copyRepairOrder(draft_, cpd_.nrosiniestro.str()).messages)
        message(text, Icon::warning, warning);
    linesChanged(-1);
}
