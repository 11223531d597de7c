/*
 * Commands of the sale window: copying lines from other documents, adding a service or a claim,
 * putting the sale aside, and opening windows to look things up. The table of imports and views()
 * each feed both a menu and the function keys, and the conditions are tested again when a key is
 * pressed. Copying runs from copyFrom(), which checks and asks, to copy(), which changes the draft
 * and brings the window's own state into line with it. Commands that change lines report it
 * through linesChanged().
 */
#include <algorithm>
#include <functional>

#include "data/company/session.h"
#include "data/customers/customers.h"
#include "data/documents/documents.h"
#include "data/documents/questions.h"
#include "data/documents/views.h"
#include "data/menu/registry.h"
#include "data/products/details.h"
#include "data/products/information.h"
#include "data/tables/secusuml.h"
#include "reports/reports.h"
#include "runtime/store/records.h"
#include "sales/document.h"
#include "sales/enquiry.h"
#include "sales/side.h"

using namespace ui;

namespace {

/** From where lines can be copied: who may, the questions before it, and whether prices can be brought up to date. */
struct Import {
    Source source;
    const char* caption;
    int key;
    // Points to the setting in Dct that withdraws this source when it is set.
    bool Dct::*forbidden;
    // False means that no document was chosen, and the copy ends there without a message.
    bool (*pick)(CpdocuML&);
    const char* what;
    bool yes;            // the default answer to copying it
    const char* prices;  // null: those of the source stay
};

bool pickHeld(CpdocuML& cpd) {
    return SeleccFacturaEspera(cpd, [](const CpdocuML& held) { printDocument(held.control.str()); });
}

// The order here is that of the menu. The key handlers keep references to these entries, so the
// table has to last as long as the program.
const Import imports[] = {
    {Source::quote, "&Cotización\tF3", key::F3, &Dct::facpre, SeleccPresupuesto, "la cotización", true,
     "de la cotización"},
    {Source::order, "Pe&didos\tF4", key::F4, &Dct::facped, SeleccPedidosCli, "el pedido", false, "del pedido"},
    {Source::held, "Fac.&Espera\tF5", key::F5, &Dct::facesp, pickHeld, "la factura en espera", false, nullptr},
    {Source::deliveryNote, "&Nota Entrega\tF6", key::F6, &Dct::facne,
     [](CpdocuML& cpd) { return SeleccNotaEntrega(cpd); }, "la nota de entrega o remisión", true,
     "de la nota de entrega o remisión"},
    {Source::invoice, "&Facturas\tF11", key::F11, &Dct::facfac, [](CpdocuML& cpd) { return SeleccFactura(cpd); },
     "la factura", false, nullptr},
};

// Held invoices go only into an invoice or a delivery note. A return takes lines only from a
// delivery note or an invoice, so quotes and orders are not offered for it.
bool offered(const Import& import, SaleKind kind) {
    if ((*dct).*import.forbidden) return false;
    if (import.source == Source::held) return kind == SaleKind::invoice || kind == SaleKind::deliveryNote;
    return kind != SaleKind::returned || import.source == Source::deliveryNote || import.source == Source::invoice;
}

bool askTodaysPrices(const Import& import, const Draft& draft, const std::string& number) {
    const bool fromNote = import.source == Source::deliveryNote, intoNote = draft.kind == SaleKind::deliveryNote;
    // False keeps the prices of the source. Nothing is asked when the source has no wording for
    // it, or when a quote or order goes into a delivery note under the rule of notes without
    // price.
    if (!import.prices || (intoNote && !fromNote && draft.rules.notesWithoutPrice)) return false;
    std::string question =
        "Desea Ud. actualizar automaticamente los precios " + std::string(import.prices) + " nro. " + number;
    if (fromNote)
        question += "|Según la los nuevos precios de los productos.";
    else if (intoNote)
        question += "|Según los nuevos precios de los productos.";
    return ask(question);
}

bool entersReceivables() {
    SecUsuML sec;
    sec.coduser = glo->coduser;
    // A user without a row in the table counts as having no access.
    return qv::get(sec) && sec.acccxc;
}

/** It takes a password, unless the company has no users. */
void askForDrawer() {
    SecUsuML anybody;
    if (!qv::first(anybody, {}) || Clave()) openDrawer();
}

/** A menu of the captions of these items; null: none was chosen. */
template <class Item>
const Item* chooseAmong(const std::vector<Item>& items) {
    std::string captions;
    for (const Item& item : items) captions += (captions.empty() ? "" : "|") + std::string(item.caption);
    // menu() numbers its entries from 1 and answers 0 for none, so choice 2 is items[1]. The
    // result points into `items`, which the caller must keep while using it; with no items, no
    // menu opens.
    const int chosen = items.empty() ? 0 : menu(captions);
    return chosen ? &items[static_cast<std::size_t>(chosen) - 1] : nullptr;
}

}  // namespace

/** What "Ver" offers at this moment. */
struct SaleWindow::View {
    const char* caption;
    // 0 for an entry that is reached only through the menu.
    int key;
    std::function<void()> show;
};

// Built anew at each call, so captions and permissions fit the present state, such as whether the
// product information is shown.
std::vector<SaleWindow::View> SaleWindow::views() {
    std::vector<View> all;
    const auto other = [&](const char* caption, int key, const char* procedure, bool allowed) {
        // Captures by value, because the entry is run after this function has returned.
        if (allowed && procedureExists(procedure)) all.push_back({caption, key, [=] { runProcedure(procedure); }});
    };
    other("&Res.diario\tF7", key::F7, "RESUMENDIARIO", dct->veresta);
    other("Res.&mensual\tF8", key::F8, "RESUMENMES", dct->veresta);
    if (!dct->facadd) all.push_back({"&Saldo cliente\tF9", key::F9, [this] { balances(); }});
    if (!dct->facinfo)
        all.push_back({info_ ? "Quitar In&fo\tF10" : "Ver In&fo\tF10", key::F10, [this] { toggleProduct(); }});
    other("&Caja", 0, "MANTENIMIENTOCAJAFACTURA_BRW", invoice() && dct->usacaja && dct->actmovcajafac);
    other("&Abo.-Anticp.", 0, "CUENTASPORCOBRAR", !inLines_ && entersReceivables());
    all.push_back({"C&lientes", 0, [] {
                       ProCliML pro;
                       Clientes_Brw(Request::View, pro);
                   }});
    return all;
}

/** A key works exactly when its command is offered, in any field. */
void SaleWindow::keys() {
    for (const Import& import : imports) w_.on(import.key, [this, &import] { copyFrom(import.source); });
    // The list is looked up at the moment of the press, so a key whose entry is not offered does
    // nothing.
    for (const int key : {key::F7, key::F8, key::F9, key::F10})
        w_.on(key, [this, key] {
            for (const View& view : views())
                if (view.key == key) view.show();
        });
    w_.on(key::F12, [this] { enquire(); });
    w_.on(key::Alt + 'G', [this] { glo->gaveta ? askForDrawer() : hold(); });  // also the letter of "&Guardar"
}

void SaleWindow::view() {
    // Gathered before backToWork(), so the offer reflects where the user was when asking for it.
    const std::vector<View> all = views();
    backToWork();
    if (const View* view = chooseAmong(all)) view->show();
}

// Lines from elsewhere

void SaleWindow::import() {
    std::vector<Import> open;
    std::ranges::copy_if(imports, std::back_inserter(open),
                         [this](const Import& i) { return offered(i, draft_.kind); });
    backToWork();
    if (const Import* import = chooseAmong(open)) copyFrom(import->source);
}

bool SaleWindow::importsAny() const {
    // The same test as in import() and copyFrom(), so this is true exactly when the menu would
    // have an entry.
    return std::ranges::any_of(imports, [this](const Import& import) { return offered(import, draft_.kind); });
}

bool SaleWindow::hasCustomer() {
    // taken_ holds the code of the accepted customer, not what is merely typed in the field.
    if (!taken_.empty()) return true;
    message("No ha indicado el código del Cliente.");
    goTo(customer);
    return false;
}

void SaleWindow::copyFrom(Source source) {
    // The source must be one of the table, since the result is used without a test for not found.
    const Import& import = *std::ranges::find(imports, source, &Import::source);
    // Tested here as well because a key comes straight to this point, past the menu. Room for at
    // least one line is asked before the user spends time choosing a document.
    if (!offered(import, draft_.kind) || !roomFor(1)) return;
    // An invoice never starts a sale by itself: the customer and the rest of the header must be
    // there before one can be chosen.
    if (source == Source::invoice && (!hasCustomer() || !headerComplete())) return;
    CpdocuML found;
    if (!import.pick(found)) return;
    const std::string number = found.numref;
    if (ask("Desea Ud. copiar " + std::string(import.what) + " nro. " + number, import.yes))
        copy(found, source, askTodaysPrices(import, draft_, number));
}

/** Until the header is complete the source brings its own customer, unless the user's is fixed. */
void SaleWindow::copy(const CpdocuML& found, Source source, bool todaysPrices) {
    // Once the user is in the lines, or when the customer may not be changed, the present customer
    // stays and the header has to be complete first.
    const bool bringsCustomer = !inLines_ && user_.customer;
    if (!bringsCustomer && !headerComplete()) return;
    if (bringsCustomer) dropCustomer();
    Copied copied;
    {
        // The block takes the notice off the screen before messages and questions appear.
        const Wait wait("Un momento por favor...", "Procesando " + found.numref.str());
        copied = copyDocument(draft_, found, source, todaysPrices);
    }
    // The copy has filled the header without the fields being typed in. Marking customer and claim
    // as taken makes later checks such as hasCustomer() accept them.
    taken_ = cpd_.codigo;
    claimTaken_ = cpd_.nrosiniestro;
    fresh_ = asksData_ = false;
    started_ = true;
    linesChanged(-1);
    for (const std::string& text : copied.messages) message(text);
    if (taken_.empty()) message("El cliente " + found.codigo.str() + " de ese documento ya no existe.");
    // A customer that came with the source can still fail: if it no longer exists, or its overdue
    // balance is not accepted, the whole copy is given up. A customer chosen before the copy is
    // not questioned again.
    if (bringsCustomer && (taken_.empty() || !overdueAccepted())) return startAgain();
    roomFor(0);  // only tells; the totals will refuse
    goTo(lines);
}

void SaleWindow::addService() {
    if (!headerComplete()) return;
    stayOnList();
    if (!roomFor(1)) return;
    Line line = automaticService(draft_);
    // A product that cannot be found skips the question. When no server is named the user is told,
    // but the line goes in all the same.
    if (const auto service = productOf(line.det.codpro); service && service->inv.usaservidor) {
        askWhoServed(draft_, line, service->inv, true);
        if (line.det.codser.empty()) message("No indicó el servidor");
    }
    draft_.put(line);
    linesChanged(-1);
}

void SaleWindow::addClaim() {
    const Copied copied = copyRepairOrder(draft_, cpd_.nrosiniestro.str());
    // Records which claim the lines came from, as copy() does for a document that brings one.
    claimTaken_ = cpd_.nrosiniestro;
    linesChanged(-1);
    for (const std::string& text : copied.messages) message(text);
}

/** Puts the sale aside. */
void SaleWindow::hold() {
    if (!holds()) return;
    backToWork();
    if (rows_.empty() || !headerComplete() || !worthTotals()) return;
    // The totals must be in the header before holdAsking() gets the draft. Only when that answers
    // true does the window begin a new sale; otherwise the present one stays.
    draft_.totals().into(cpd_);
    if (holdAsking(draft_)) startAgain();
}

// To look at

void SaleWindow::balances() {
    if (hasCustomer()) Saldos(draft_.pro);
}

void SaleWindow::toggleProduct() {
    // Turning it on needs a current line; turning it off works without one.
    info_ = !info_ && current();
    inv_.clear();
}

void SaleWindow::enquire() { ConsultaPRECIOS_Frm(habits_, draft_.kind == SaleKind::returned); }

void SaleWindow::productInformation() {
    if (const Line* line = current(); line && !dct->facinfo) ConsultaInfoProducto(line->det.codpro);
}

void SaleWindow::showSerials() {
    if (const Line* line = current()) VerSeriales(line->serials);
}

void SaleWindow::showParts() {
    if (const Line* line = current()) VerComponentes(draft_.control(), line->det.fechora, line->det.codpro, invoice());
}

void SaleWindow::describe() {
    if (!current()) return;
    // Edits a copy, so the draft keeps its line unless VerAmpliada() answers true.
    if (Line line = *current(); VerAmpliada(line)) draft_.put(line);
}

void SaleWindow::showPhoto() {
    // Without a current line, or when its product is not found, nothing opens.
    if (const auto product = current() ? productOf(row_.codpro) : std::nullopt) MuestraFoto(product->inv.foto);
}
