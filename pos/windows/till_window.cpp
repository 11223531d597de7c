#include "pos/windows/till_window.h"

#include "data/company/company.h"
#include "data/company/period.h"
#include "data/company/session.h"
#include "data/devices/pole_display.h"
#include "data/documents/kinds.h"
#include "data/documents/leaving.h"
#include "data/documents/questions.h"
#include "data/products/picker.h"
#include "pos/windows/windows.h"
#include "runtime/store/connection.h"
#include "runtime/store/records.h"
#include "runtime/store/view.h"
#include "runtime/windows/field_rules.h"
#include "runtime/windows/window_options.h"
#include "sales/core/line_checks.h"
#include "sales/core/loading.h"
#include "sales/selling/line_dialogs.h"

using namespace ui;
using namespace shop::sales;

namespace shop::pos {

void openTill(const TillKind& till, SaleKind kind) {
    if (passes(checkKind(kind)) && passes(checkFixedValues(UserChoices::now()))) TillWindow(till, kind).run();
}

// One sale after the other

void TillWindow::opened() {
    if (!sale_.after.opened()) return closeUnasked();
    if (!sale_.followDay()) warnIfOutsidePeriod();
    if (!sale_.resumeUnfinished()) return startNextSale();
    ready_ = true;
    showButtonProducts();
    backToWork();
}

/** Begins a sale. Throws DbError with a sentence for the cashier if counters, register or user do not permit it. */
void TillWindow::begin() {
    ready_ = false;
    references_.clear();
    const SaleController::Beginning begun = sale_.begin(till_.variant, user_);
    CpdocuML& cpd = draft_.cpd;
    if (cpd.codalent.empty()) cpd.codalent = "01";
    if (begun.greeting.askData && !till_.keepsTaxId) cpd.rif.clear();
    number_ = begun.number;
    showButtonProducts();
    ready_ = true;
}

void TillWindow::startNextSale(const std::string&) {
    try {
        begin();
    } catch (const qv::DbError& error) {
        const bool refused = error.kind == qv::Fail::gone || error.kind == qv::Fail::refused;
        if (!refused || !draft_.lines().empty()) throw;
        showError(error, "", Icon::warning);
        return closeUnasked();
    }
    backToWork();
}

/** Begins the sale now if the database was away when it should have begun, or when a copy had brought only its customer. */
bool TillWindow::ensureHeader() {
    if (ready_ && draft_.lines().empty()) emptied();
    if (!ready_ && !closing_) startNextSale();
    if (ready_ && draft_.lines().empty()) sale_.followDay();
    return ready_ && !closing_;
}

/** Refuses a return that still lacks serials. */
bool TillWindow::confirmTotals() {
    if (draft_.kind != SaleKind::returned || !draft_.totals().missingSerials) return true;
    message(serialsMissing, Icon::warning, "Mensaje de Advertencias");
    return false;
}

void TillWindow::backToWork() {
    if (!closing_) w_.focus(hasBox_ ? *box_ : *list_);
}

/** The customer of a copy goes with its last line, and the next sale begins. Who was chosen before the copy comes back. */
void TillWindow::emptied() {
    if (!draft_.customerBefore) return;
    ProCliML chosen;
    chosen.tipreg = docSide::customer;
    chosen.codigo = *draft_.customerBefore;
    const bool exists = qv::get(chosen);  // while the database is away, he stays noted in the present sale
    startNextSale();
    if (ready_ && exists && chosen.codigo != draft_.cpd.codigo) take(chosen);
}

bool TillWindow::mayLeave() {
    const bool agreed = std::exchange(closing_, false) || draft_.lines().empty() || sale_.confirmLeave(false);
    return agreed && discardOnLeaving(draft_);
}

void TillWindow::closeUnasked() {
    closing_ = true;
    w_.close();
}

// Lines

/**
 * Adds a line for this product. The entry box, the quick buttons and the programmed keys all come here. False: there is no
 * new line, and the cashier was told why.
 */
bool TillWindow::load(const std::string& code) {
    backToWork();
    if (code.empty() || !ensureHeader() || !sale_.ensureRoom(1)) return false;
    const std::optional<TypedProduct> product = productOf(code);
    if (!product) {
        beep();  // whoever scans does not look at the screen
        message("Error leyendo producto. Error: No existe el producto " + withoutMnemonic(code), Icon::error,
                "Mensaje de error");
        return false;
    }
    const InventML& inv = product->inv;
    Loaded loaded = loadProduct(draft_, inv, 1, LoadRules::direct(draft_.rules), SellerLimits::now(draft_.rules));
    if (loaded.verdict.refused()) {
        beep();
        return passes("«" + withoutMnemonic(inv.descrip1.str()) + "» no se agregó.|" + loaded.verdict.why());
    }
    if (!loaded.warning.empty()) message(loaded.warning);
    if (inv.usaservidor && draft_.rules.server == SaleRules::Server::asked) askServer(loaded.line, inv);
    draft_.put(std::move(loaded.line));
    references_[inv.codpro.str()] = inv.codref.str();
    showLines(-1);
    return true;
}

/** Where there is no entry box, a product's code is typed on the lines, where one can also be looked for. */
bool TillWindow::soughtIsProduct() const {
    return !hasBox_ && !sought_.empty() && productTyped(sought_.str(), sale_.habits.byReference);
}

/** Enter on the lines sells what was typed there, also once more, or changes the line that was looked for. */
void TillWindow::lineEntered() {
    const std::string typed(sought_.str());
    const bool any = list_->any();
    const auto isNone = [] { return false; };
    if (soughtIsProduct() ||
        meansProduct(typed, false, isNone, any ? row_.code.str() : "", any ? row_.description.str() : ""))
        scanned(typed);
    else
        sale_.changeLine();
}

/** What was typed without Enter belongs to the sale that ends now. False: it was refused, and the sale goes on. */
bool TillWindow::loadTyped() {
    if (soughtIsProduct()) {
        scanned(std::string(sought_.str()));  // its line is completed first
        return false;
    }
    const std::string code(qv::clip(typed_.str()));
    typed_.clear();
    return code.empty() || load(code);
}

/** Whether a product's code begins so. Otherwise it is taken for a part of a name. */
static bool beginsCode(std::string text) {
    InventML inv;
    qv::View products(inv, InventML::keyinv01);
    products.name("BUSCADO", text).where("buscado", "MATCH(INV:CODPRO,BUSCADO&'*',17)").need({inv.codpro});
    return products.next();
}

/** Opens the product list at what was typed in the box. */
void TillWindow::searchProduct() {
    const std::string text(qv::clip(typed_.str()));
    const bool byCode = text.empty() || beginsCode(text);
    const UnknownCode noneTyped;
    const std::string chosen = findProduct(byCode ? FindBy::code : FindBy::name, byCode ? text : "*" + text + "*");
    if (chosen.empty()) return backToWork();
    typed_.clear();
    load(chosen);
}

void TillWindow::scanned(const std::string& code) {
    sought_.clear();
    if (hasBox_) return void(load(std::string(qv::clip(code))));
    addScanned(sale_.habits, code, [this] { addLines(); });
}

void TillWindow::addLines() {
    backToWork();
    if (!ensureHeader()) return;
    const LineEnd end = sale_.addLines();
    if (draft_.lines().empty()) return;
    const TotalsKeys& keys = till_.totals;
    if (end == LineEnd::totals) total(keys.editorEscape);
    if (end == LineEnd::otherTotals) total(keys.editorShiftEscape);
    if (end == LineEnd::shortTotals) total(keys.editorCash);
    if (end == LineEnd::fullTotals) total(keys.editorCredit);
}

LineEnd TillWindow::editLine(Request request, Line line) {
    return MovimientoINFO_POS_Frm(request, draft_, std::move(line), sale_.habits);
}

// Totals

/** Esc gives up a typed code first. */
void TillWindow::escape(TotalsWindow window) {
    if (!typed_.empty() || !sought_.empty()) {
        typed_.clear();
        sought_.clear();
        return backToWork();
    }
    if (draft_.lines().empty()) return closeUnasked();
    total(window);
}

void TillWindow::total(TotalsWindow window, bool onCredit) {
    if (!loadTyped()) return;
    if (!ensureLines(!draft_.lines().empty())) return startNextSale();
    backToWork();
    sale_.total({.shortWindow = draft_.kind == SaleKind::invoice && isShort(window),
                 .onCredit = onCredit,
                 .wayToFull = wayToFullTotals(till_.totals)});
}

}  // namespace shop::pos
