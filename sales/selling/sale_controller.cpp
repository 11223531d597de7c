/*
 * Takes a sale from its first line to its saving: it starts the draft, has lines entered, changed
 * and removed, checks them, and leads to payment or to holding. The draft keeps the document and
 * its rules, while the view owns the windows and the highlighted row and is told to show the lines
 * again after changes. A sale starts with begin() or resumeUnfinished(), and after total() or
 * hold() has saved it, the view is asked to start the next. The lookup habits outlive the
 * controller: it copies them in when built and back when destroyed.
 */
#include "sales/selling/sale_controller.h"

#include <algorithm>

#include "data/company/processing_date.h"
#include "data/devices/cash_drawer.h"
#include "data/devices/pole_display.h"
#include "data/documents/leaving.h"
#include "data/documents/questions.h"
#include "data/documents/resume_question.h"
#include "data/documents/views.h"
#include "data/menu/registry.h"
#include "data/products/details.h"
#include "data/products/information.h"
#include "data/users/permissions.h"
#include "runtime/store/records.h"
#include "sales/core/line_checks.h"
#include "sales/core/vat.h"
#include "sales/selling/line_dialogs.h"

using namespace ui;

namespace shop::sales {

namespace {

std::string moduleName(SaleKind kind) {
    switch (kind) {
        case SaleKind::quote:
            return "cotizaciones";
        case SaleKind::returned:
            return "devolución de facturas";
        case SaleKind::order:
            return "recepción de pedidos";
        default:
            return "facturación";
    }
}

// Reads the user's record at each call, and a user who is not found is refused.
bool mayEnterReceivables() {
    SecUsuML sec;
    sec.coduser = glo->coduser;
    return qv::get(sec) && sec.acccxc;
}

void addIfAllowed(std::vector<SaleController::Enquiry>& all, const SaleController& sale, const char* caption, int key,
                  const char* procedure) {
    // The action keeps the pointer, not a copy of the text, so `procedure` has to be a literal or
    // live as long as the enquiry.
    if (sale.mayOpen(procedure)) all.push_back({caption, key, [=] { runAllowed(procedure); }});
}

/** How the cashier looked for products in the last selling window. The next one begins in the same way. */
EntryHabits& lastHabits() {
    static EntryHabits last;
    return last;
}

}  // namespace

SaleController::SaleController(Draft& draft, SaleView& view, LineOptions options)
    : after(draft), habits(lastHabits()), draft_(draft), view_(view), options_(options) {}

SaleController::~SaleController() {
    // Waiting scans belong to this window's sale. Handed on with the habits, they would be added
    // to the next one.
    habits.scans.clear();
    lastHabits() = habits;
}

// Beginning and leaving

SaleController::Beginning SaleController::begin(SaleVariant variant, const UserChoices& user) {
    draft_.begin();
    forgetApproval();
    view_.showLines(-1);
    const SaleStart start(user);
    draft_.rules = start.rules(variant);
    followed_ = std::time(nullptr);
    const Greeting greeting = newDocument(draft_, start);
    // Needs the rules, so it comes after they are set. The regime is asked for only if the rules,
    // the company's setting and the kind of document all call for it.
    if (draft_.rules.regimes && dct->facxregimen && kindOf(draft_.kind).isSale())
        draft_.cpd.tiporegimen = Pide_Regimen_Win();
    const int number = numberToCome(draft_, start.company);
    showCustomer(0, " * BIENVENIDO * CAJA DISPONIBLE *");
    return {greeting, start.customer, number};
}

bool SaleController::resumeUnfinished() {
    const std::string control = askWhichToResume(draft_);
    if (control.empty()) return false;
    draft_.resume(control);
    view_.showLines(-1);
    return true;
}

/** The window reads all rules when the sale begins, so nothing is read again at once. */
void SaleController::followCompany() {
    const std::time_t now = std::time(nullptr);
    // At most one reading in two seconds, and none once the draft has a line, so lines already
    // entered keep the rules they were made with. Only the rules listed below are replaced; the
    // date is left to followDay().
    if (now - followed_ < 2 || !draft_.lines().empty()) return;
    const SaleRules changed = SaleRules::now();
    SaleRules& rules = draft_.rules;
    rules.tax2 = changed.tax2;
    rules.tax3 = changed.tax3;
    rules.formal = changed.formal;
    rules.level = changed.level;
    rules.lowestLevel = changed.lowestLevel;
    rules.vatWithheld = changed.vatWithheld;
    followed_ = now;
}

bool SaleController::followDay() {
    followCompany();
    if (!offerNewDay()) return false;
    // The rules and both dates of the document move together, so that none stays on the day
    // before.
    draft_.rules.date = draft_.cpd.fecemis = draft_.cpd.fecvenc = dct->fechaproceso;
    return true;
}

bool SaleController::confirmDiscard() {
    draft_.expectUnsaved();
    // Without lines there is nothing to lose, so the answer is yes without a question.
    return draft_.lines().empty() || ask("¿Desea anular la carga de esta transacción?");
}

bool SaleController::confirmLeave(bool wholly) {
    const std::size_t lines = draft_.lines().size();
    std::string lost;
    if (lines == 1) lost = "|Se pierde el renglón que ya tiene.";
    if (lines > 1) lost = "|Se pierden los " + std::to_string(lines) + " renglones que ya tiene.";
    return ask("¿Desea salir " + std::string(wholly ? "totalmente " : "") + "del módulo de " + moduleName(draft_.kind) +
               "?" + lost);
}

// Lines

bool SaleController::ensureRoom(int more) {
    return passes(checkLineLimit(draft_, more, SellerLimits::now(draft_.rules)));
}

/** If the cashier gives up a line, the products that were scanned after it are still added. */
LineEnd SaleController::addLines() {
    LineEnd end = LineEnd::stored;
    // A stored line calls for the next one. Another ending stops the loop unless scans are
    // waiting, but a closed window or a full document stops it in either case.
    while ((end == LineEnd::stored || !habits.scans.empty()) && view_.isOpen() && ensureRoom(1)) {
        const std::size_t before = draft_.lines().size();
        end = view_.editLine(Request::Insert, draft_.newLine());
        // The form ended without a new line, so there is nothing to show. With two scans waiting,
        // for example, the loop still opens the form again for them.
        if (draft_.lines().size() == before) continue;
        view_.showLines(-1);
        // Tested after the first line only. As the draft then has a line, followCompany() changes
        // nothing, and just the dates can move.
        if (!before) followDay();  // its form can have stood open since yesterday
    }
    habits.scans.clear();  // those over the limit, of which the user was told
    return end;
}

bool SaleController::mayChangeLine() const {
    // Who may not change lines may still enter missing serials, provided that the window allows it
    // and the draft lacks some.
    return may::changeLines() || (options_.completesSerials && draft_.totals().missingSerials);
}

void SaleController::changeLine() {
    const Line* line = view_.currentLine();
    // Without the permission the line form stays closed, and only the serials are asked for.
    if (!may::changeLines() && mayChangeLine())
        completeSerials();
    else if (may::changeLines() && line && view_.editLine(Request::Change, *line) != LineEnd::left)
        view_.showLines(view_.currentRow());
    view_.backToWork();
}

/** Asks for the serials of the highlighted line. If it lacks none, those of the first line that does. */
void SaleController::completeSerials() {
    const Line* lacking = view_.currentLine();
    // The result of the search is used without a test, so some line must be waiting for serials.
    // changeLine() gets here only after mayChangeLine() has found that the draft lacks some.
    if (!lacking || !waitsForSerials(*lacking)) lacking = &*std::ranges::find_if(draft_.lines(), waitsForSerials);
    // The distance from the first line is the row: the third line gives 2. It is taken before
    // put() changes the draft, and needs a pointer into the draft's own lines.
    const int row = static_cast<int>(lacking - draft_.lines().data());
    Line line = *lacking;
    // Tells whether the line is complete. One that is not marked withoutSerials passes unasked,
    // and the mark becomes plain only when VendeSeriales succeeds.
    const auto complete = [this](Line& one) {
        if (one.det.tipodet != withoutSerials) return true;
        if (VendeSeriales(draft_, one, habits)) one.det.tipodet = plain;
        return one.det.tipodet == plain;
    };
    complete(line);
    // The first part that stays incomplete ends the questions. The parts finished before it are
    // kept, since the line is stored in any case.
    for (Line& part : line.parts)
        if (!complete(part)) break;
    draft_.put(line);
    view_.showLines(row);
}

bool SaleController::mayRemoveLine() const { return may::removeLines() || removalApproved_; }

void SaleController::approveRemoval() {
    // The answer is kept in `removalApproved_`, which mayRemoveLine() accepts in place of the
    // user's own permission.
    if (options_.approvesRemovals && !mayRemoveLine()) removalApproved_ = Clave();
}

void SaleController::removeLine() {
    const Line* line = view_.currentLine();
    // The question comes last, so it is asked only when there is a line and it may be removed.
    if (mayRemoveLine() && line &&
        (!options_.asksBeforeRemoving || ask("¿Desea borrar " + withoutMnemonic(line->det.descrip1.str()) + "?"))) {
        // Noted before the removal. Afterwards the row above is highlighted: removing row 3 leads
        // to row 2, and removing row 0 stays at 0.
        const int row = view_.currentRow();
        view_.editLine(Request::Delete, *line);
        draft_.forgetSourceWithoutLines();
        forgetApproval();
        view_.showLines(std::max(0, row - 1));
        if (draft_.lines().empty()) view_.emptied();
    }
    view_.backToWork();
}

void SaleController::lineMenu(const std::function<void()>& add) {
    using Self = SaleController;
    // In the order of the menu from its second item on, separators not counted: 2 calls work[0],
    // changeLine, and 9 calls work[7], approveRemoval. A new item needs its method at the same
    // place here.
    static constexpr void (Self::* work[])() = {&Self::changeLine,         &Self::removeLine,      &Self::showSerials,
                                                &Self::showComponents,     &Self::editDescription, &Self::showPhoto,
                                                &Self::showProductDetails, &Self::approveRemoval};
    // A forbidden item stays in the menu, marked with ~, so the numbers of the items after it do
    // not shift.
    const auto item = [](bool allowed, const char* text) { return std::string(allowed ? "|" : "|~") + text; };
    std::string items = "&Agregar" + item(mayChangeLine(), "&Modificar") + item(mayRemoveLine(), "&Borrar");
    if (view_.currentLine())
        items +=
            "|-|Ver Seriales|Ver Componentes|Ver Ampliada|Ver Foto" + item(may::seeProductDetails(), "Info Producto");
    // Stands last, because it is not always there and would otherwise shift the numbers of other
    // items.
    if (view_.currentLine() && options_.approvesRemovals && !mayRemoveLine()) items += "|-|A&utorizar borrado\tAlt+U";
    const int chosen = menu(items);
    if (chosen == 1) add();
    if (chosen > 1) (this->*work[chosen - 2])();
}

void SaleController::showSerials() {
    if (const Line* line = view_.currentLine()) VerSeriales(line->serials);
}

void SaleController::showComponents() {
    if (const Line* line = view_.currentLine())
        VerComponentes(draft_.control(), line->det.fechora, line->det.codpro, draft_.kind == SaleKind::invoice);
}

void SaleController::editDescription() {
    if (!view_.currentLine()) return;
    if (!options_.editsDescriptions) return showDescription(*view_.currentLine());
    // Works on a copy, which replaces the line in the draft only if VerAmpliada returns true.
    if (Line line = *view_.currentLine(); VerAmpliada(line)) draft_.put(line);
}

void SaleController::showPhoto() {
    const Line* line = view_.currentLine();
    if (const auto product = line ? productOf(line->det.codpro) : std::nullopt) MuestraFoto(product->inv.foto);
}

void SaleController::showProductDetails() {
    if (const Line* line = view_.currentLine(); line && may::seeProductDetails())
        ConsultaInfoProducto(line->det.codpro);
}

// Ending a sale

bool SaleController::confirmLines() {
    if (const qv::Verdict complete = checkLinesComplete(draft_); complete.refused()) {
        message(complete.why(), Icon::warning, "Mensaje de Advertencias");
        return false;
    }
    // With 0 the limit is tested for the lines already there, while addLines() asks for room for
    // one more.
    if (!ensureRoom(0) || !view_.confirmTotals()) return false;
    // The result is not used: a refusal for stock does not stop the sale at this point.
    passes(checkTotalStock(draft_, SellerLimits::now(draft_.rules)));
    const std::string unknownRate = draft_.totals().unknownRate;
    return unknownRate.empty() ||
           ask("El impuesto de " + unknownRate +
               " no es una tasa de esta estación, y no se cobraría.|¿Desea totalizar de todas formas?");
}

/** A sale that is worth nothing can only be given up. */
bool SaleController::ensureWorthTotals() {
    // Kinds marked worthNothing pass with a total of zero. For the others the result is false even
    // if the user keeps the sale, so total() and hold() stop either way.
    if (draft_.totals().gross > 0 || kindOf(draft_.kind).worthNothing) return true;
    if (confirmDiscard()) view_.startNextSale();
    return false;
}

/** Another customer may pay other taxes, so the lower VAT is taken back while he is chosen, and given again. */
SaleEnd SaleController::pay(const TotalsChoice& choice) {
    ReducedVat reduced(draft_, choice.shortWindow, choice.onCredit);
    // Asked once for the whole payment. The answer is kept in `lower` and applied again after each
    // change of customer.
    const bool lower = reduced.offered() && ask("¿Paga factura con medios electrónicos?", false, "Mensaje al usuario");
    const auto prepare = [&] {
        if (lower) reduced.apply();
        after.totalling();
    };
    const auto changeCustomer = [&] {
        reduced.undo();
        bool changed = false;
        // An error is shown and counts as no change. It must not leave this function, because
        // prepare() still has to give back the lower VAT that was just undone.
        try {
            changed = ClientePOS_Form(draft_);
        } catch (const qv::DbError& error) { showError(error); }
        if (changed) view_.showLines(view_.currentRow());
        prepare();
        return changed;
    };
    // Needed before either window opens. Only the short one is given changeCustomer, which
    // prepares the sale again by itself.
    prepare();
    return choice.shortWindow ? Totalfaccorto(draft_, {choice.wayToFull, changeCustomer}) : TotalFac(draft_);
}

void SaleController::total(const TotalsChoice& choice) {
    // Each step runs only if the one before it succeeded, so nobody is asked about the lines while
    // the header is incomplete.
    if (!view_.ensureHeader() || !confirmLines() || !ensureWorthTotals()) return;
    const SaleEnd end = pay(choice);
    // Nothing was saved, so the draft stays as it is and the cashier can go on with it.
    if (!end) return;
    view_.showLines(-1);
    try {
        after.saved(end);
    } catch (const std::exception& error) {
        showError(error);
    }  // the sale is saved, so the next one begins all the same
    afterSaving(end.sale.number, [&] { view_.startNextSale(end.sale.number); });
}

bool SaleController::mayHold() const { return draft_.kind == SaleKind::invoice && dct->actespera; }

void SaleController::hold() {
    if (!mayHold()) return;
    view_.backToWork();
    // Unlike total(), this does not go through confirmLines(): it asks for lines, a header and a
    // worth above zero, save for kinds marked worthNothing.
    if (!ensureLines(!draft_.lines().empty()) || !view_.ensureHeader() || !ensureWorthTotals()) return;
    draft_.totals().into(draft_.cpd);
    if (const SavedSale held = holdAsking(draft_)) afterSaving(held.number, [&] { view_.startNextSale(held.number); });
}

// Other documents and windows

void SaleController::copy(const ChosenImport& chosen, Source source, bool withHeader) {
    Copied copied;
    {
        // The inner block ends the wait notice before the messages of the copy are shown.
        const Wait wait("Un momento por favor...", "Procesando " + chosen.document.numref.str());
        copied = copyDocument(draft_, chosen.document, source, chosen.todaysPrices, withHeader);
    }
    view_.showLines(-1);
    for (const std::string& text : copied.messages) message(text);
}

std::vector<SaleController::Enquiry> SaleController::summaries() const {
    std::vector<Enquiry> all;
    addIfAllowed(all, *this, "&Res.diario\tF7", key::F7, "RESUMENDIARIO");
    addIfAllowed(all, *this, "Res.&mensual\tF8", key::F8, "RESUMENMES");
    return all;
}

std::vector<SaleController::Enquiry> SaleController::accounts(bool idle) const {
    std::vector<Enquiry> all;
    addIfAllowed(all, *this, "&Caja", 0, "MANTENIMIENTOCAJAFACTURA_BRW");
    if (idle) addIfAllowed(all, *this, "&Abo.-Anticp.", 0, "CUENTASPORCOBRAR");
    return all;
}

bool SaleController::mayOpen(std::string_view procedure) const {
    // A procedure that is not registered is never offered. Two have conditions of their own, and
    // the rest, such as RESUMENMES, depend on the company's `veresta` setting.
    if (!procedureExists(procedure)) return false;
    if (procedure == "CUENTASPORCOBRAR") return mayEnterReceivables();
    if (procedure == "MANTENIMIENTOCAJAFACTURA_BRW")
        return draft_.kind == SaleKind::invoice && dct->usacaja && may::moveMoneyWhileSelling();
    return dct->veresta;
}

void SaleController::showBalances() const { Saldos(draft_.pro); }

void SaleController::askForDrawer() const {
    SecUsuML anybody;
    // Clave() is asked only if a first user record is found. Without one the drawer opens at once.
    if (!qv::first(anybody, {}) || Clave()) openDrawer();
}

}  // namespace shop::sales
