/*
 * Carries out the window's commands other than typing lines: looking at related data, copying from
 * other documents, and adding a service, the parts of a repair order or laboratory tests. The menu
 * and the function keys both draw on views(), so they agree on what is offered. A copy runs from
 * import() or a key through copyFrom() to copy(), which settles the customer and the stage before
 * the focus moves to the lines. Lines that are put straight into draft_ appear only after
 * showLines().
 */
#include <algorithm>
#include <functional>

#include "data/company/session.h"
#include "data/customers/customers.h"
#include "data/users/permissions.h"
#include "sales/core/lab_tests.h"
#include "sales/selling/line_dialogs.h"
#include "sales/selling/price_enquiry.h"
#include "sales/window/lab_test_picker.h"
#include "sales/window/sale_window.h"

using namespace ui;

namespace shop::sales::window {

namespace {

/** A menu of the captions of these items; null: none was chosen. */
template <class Item>
const Item* chooseAmong(const std::vector<Item>& items) {
    std::string captions;
    for (const Item& item : items) captions += (captions.empty() ? "" : "|") + std::string(item.caption);
    // The menu counts from 1 and gives 0 for no choice: with three items, 3 leads to items[2]. The
    // pointer leads into `items`, so the caller's vector has to outlive it.
    const int chosen = items.empty() ? 0 : menu(captions);
    return chosen ? &items[static_cast<std::size_t>(chosen) - 1] : nullptr;
}

}  // namespace

/** What "Ver" offers at this moment. */
std::vector<SaleWindow::View> SaleWindow::views() {
    std::vector<View> all = sale_.summaries();
    if (may::seeCustomerBalances()) all.push_back({"&Saldo cliente\tF9", key::F9, [this] { balances(); }});
    if (hasProductPanel())
        all.push_back({info_ ? "Quitar In&fo\tF10" : "Ver In&fo\tF10", key::F10, [this] { toggleProduct(); }});
    std::ranges::copy(sale_.accounts(stage_ < Stage::headerComplete), std::back_inserter(all));
    all.push_back({"C&lientes", 0, [] {
                       ProCliML pro;
                       Clientes_Brw(Request::View, pro);
                   }});
    return all;
}

/** A key works exactly when its command is offered, in any field. */
void SaleWindow::addKeys() {
    // Every import gets its key, offered or not; copyFrom() turns down the rest when the key is
    // pressed. The handler holds a reference, so the entries must outlive the window.
    for (const DocumentImport& import : documentImports())
        w_.on(import.key, [this, &import] { copyFrom(import.source); });
    for (const int key : {key::F7, key::F8, key::F9, key::F10})
        w_.on(key, [this, key] {
            for (const View& view : views())
                if (view.key == key) view.show();
        });
    w_.on(key::F12, [this] { enquire(); });
    w_.on(key::Alt + 'G', [this] {
        if (glo->gaveta) return sale_.askForDrawer();
        sale_.hold();
    });  // also the letter of "&Guardar"
}

void SaleWindow::view() {
    // Gathered before backToWork(), which can raise stage_ and so change what accounts() is asked
    // for.
    const std::vector<View> all = views();
    backToWork();
    if (const View* view = chooseAmong(all)) view->show();
}

// Lines from elsewhere

void SaleWindow::import() {
    std::vector<DocumentImport> open;
    std::ranges::copy_if(documentImports(), std::back_inserter(open),
                         [this](const DocumentImport& i) { return offers(i); });
    backToWork();
    if (const DocumentImport* import = chooseAmong(open)) copyFrom(import->source);
}

bool SaleWindow::offers(const DocumentImport& import) const {
    return std::ranges::count(kind_.sources, import.source) && import.offeredFor(draft_.kind);
}

bool SaleWindow::importsAny() const {
    return std::ranges::any_of(documentImports(), [this](const DocumentImport& import) { return offers(import); });
}

bool SaleWindow::hasCustomer() {
    if (!taken_.empty()) return true;
    message("No ha indicado el código del Cliente.");
    goTo(customer);
    return false;
}

void SaleWindow::copyFrom(Source source) {
    if (!offers(importOf(source)) || !sale_.ensureRoom(1)) return;
    // An invoice is copied for a customer who is already chosen; the other sources may bring their
    // own.
    if (source == Source::invoice && (!hasCustomer() || !ensureHeader())) return;
    if (const std::optional<ChosenImport> chosen = chooseImport(source, draft_)) copy(*chosen, source);
}

/**
 * Until the header is complete the source brings its own customer, unless the user is tied to another one. Who came with a
 * copy that was taken back gives way to him, but not to that of an invoice that is only a pattern.
 */
void SaleWindow::copy(const ChosenImport& chosen, Source source) {
    const bool mayBring = user_.customer || chosen.document.codigo == cpd_.codigo;
    const bool takenBack = rows_.empty() && draft_.customerBefore && !isPattern(source, draft_.kind);
    const bool bringsCustomer = (stage_ < Stage::headerComplete || takenBack) && mayBring;
    if (!bringsCustomer && !ensureHeader()) return;
    if (bringsCustomer) dropCustomer();
    sale_.copy(chosen, source, bringsCustomer);
    // enterList() compares claimTaken_ with the claim in cpd_. Were it not set here, a claim that
    // came with the copy could bring the parts of its order on top of the copied lines.
    taken_ = cpd_.codigo;
    claimTaken_ = cpd_.nrosiniestro;
    asksData_ = false;
    // Set before goTo(lines), so that enterList() offers no new line unless scans are waiting.
    stage_ = Stage::lines;
    if (taken_.empty()) message("El cliente " + chosen.document.codigo.str() + " de ese documento ya no existe.");
    if (bringsCustomer && (taken_.empty() || !ensureOverdueAccepted())) return startNextSale();
    sale_.ensureRoom(0);  // only tells; the totals will refuse
    goTo(lines);
}

void SaleWindow::addService() {
    if (!ensureHeader()) return;
    stayOnList();
    if (!sale_.ensureRoom(1)) return;
    Line line = automaticService(draft_);
    // Only a product that is found and calls for a server leads to the question. An empty answer
    // is reported, but the line is added all the same.
    if (const auto service = productOf(line.det.codpro); service && service->inv.usaservidor) {
        askWhoServed(draft_, line, service->inv, true);
        if (line.det.codser.empty()) message("No indicó el servidor");
    }
    draft_.put(line);
    showLines(-1);
}

void SaleWindow::addClaim() {
    const Copied copied = copyRepairOrder(draft_, cpd_.nrosiniestro.str());
    // Marks the claim as dealt with, so that entering the list again does not copy its order
    // twice.
    claimTaken_ = cpd_.nrosiniestro;
    showLines(-1);
    for (const std::string& text : copied.messages) message(text);
}

void SaleWindow::addTests() {
    if (!ensureHeader()) return;
    stayOnList();
    SeleccionarExamenes(draft_, [this](std::vector<std::string> codes) {
        // Declining counts as done and adds nothing; only a refusal by addLabTests() returns
        // false.
        if (!ask("Desea incluir en esta factura los elementos seleccionados.", true)) return true;
        if (!passes(addLabTests(draft_, std::move(codes), SellerLimits::now(draft_.rules)))) return false;
        showLines(-1);
        return true;
    });
}

// To look at

bool SaleWindow::hasProductPanel() const { return kind_.productPanel && may::seeProductDetails(); }

void SaleWindow::balances() {
    if (hasCustomer()) sale_.showBalances();
}

void SaleWindow::toggleProduct() {
    info_ = !info_ && currentLine();
    // An empty product code makes follow() read the product afresh when the panel opens.
    inv_.clear();
}

void SaleWindow::enquire() { ConsultaPRECIOS_Frm(sale_.habits, draft_.kind == SaleKind::returned); }

}  // namespace shop::sales::window
