/*
 * Plans bills of exchange: number, dates, charges and amount are typed, a plan is worked out from
 * them, and single bills can then be changed in a window of their own. Changes to the terms go
 * through termsChanged to makePlan, which replaces plan.bills but carries over what the user
 * changed where it still fits. Three amounts are kept apart: total_ is what should be financed,
 * sum_ what the bills add up to, and planned_ the total they were made for. Leaving the list or
 * completing the plan brings them together again, in favour of the bills.
 */
#include "sales/totals/bill_fields.h"

#include "data/company/session.h"
#include "data/lookups/lookups.h"
#include "runtime/windows/window_options.h"
#include "sales/totals/shared_fields.h"

using namespace ui;

namespace shop::sales {

using namespace paying;

namespace {

constexpr auto dueTooEarly = "La fecha de vencimiento no puede ser menor a la fecha de emisión o expedición";

Money sumOf(const std::vector<TEMPGIROS>& bills) {
    Money sum;
    for (const TEMPGIROS& bill : bills) sum += bill.montobru;
    return sum;
}

/** Due date and amount of a bill; Up and Down in the date show its neighbours. Returns the one shown last. */
int UpdateGiros(std::vector<TEMPGIROS>& bills, int row, qv::Date issued, const BillsUse::Form& form) {
    // Edits a copy. Leaving the window drops what was typed for the bill on display, but bills
    // stored on the way by Up or Down stay changed.
    TEMPGIROS bill = bills[static_cast<std::size_t>(row)];
    Window w(form.title, form.name);
    w.group();
    w.text("Nro. Giro o letra de cambio:", bill.numdoc).tip("Número del documento");
    Control& due = w.entry("Vencimiento:", bill.fecvenc, "d06b").required().touched();
    Control& amount = w.entry("Monto:", bill.montobru, money).size(amountWidth).required().touched();
    amount.tip("Indique el monto del giro o letra de cambio.");
    w.ok(form.accept);
    w.cancel(form.leave);

    const auto ensureDate = [&] {
        if (bill.fecvenc >= issued) return true;
        w.refuse(due, dueTooEarly);
        return false;
    };
    const auto store = [&] {
        // The comma stores the bill and then yields true; an amount of zero or less is refused and
        // nothing is stored.
        if (bill.montobru > 0) return bills[static_cast<std::size_t>(row)] = bill, true;
        w.refuse(amount, "No se permite monto de giro o letra de cambio en cero (0).");
        return false;
    };
    // Date and amount must both pass before the bill is left. Stepping beyond either end has
    // stored it already and closes the window: with 3 bills, Down on row 2 would lead to row 3,
    // which does not exist.
    const auto step = [&](int by) {
        if (!ensureDate() || !store()) return;
        if (row + by < 0 || row + by >= std::ssize(bills)) return w.close();
        row += by;
        bill = bills[static_cast<std::size_t>(row)];
    };
    due.on(key::Up, [&] { step(-1); }).on(key::Down, [&] { step(1); }).accepted(ensureDate);
    if (form.checksDateAtAmount) amount.selected(ensureDate);
    for (const int back : {key::Up, key::BackTab}) amount.on(back, [&] { w.focus(due); });
    amount.accepted([&] {
        if ((leadsOn(w) || w.accepting()) && store()) w.close(true);
    });
    w.run();
    return row;
}

}  // namespace

void BillFields::addTerms() {
    // Another number of bills makes the old due dates useless, so they are worked out anew. The
    // callback runs first, before the plan is replaced.
    number_ = &w_.entry(use_.countCaption, count_, "n2").accepted([this] {
        if (countAccepted) countAccepted();
        termsChanged(DueDates::anew);
    });
    onBack(number_->needed("No ha indicado el número de giros o letras de cambio."), [this] { leave(); });
    w_.entry("Descripción:", plan.descripgir).size(250).needed("No ha indicado la descripción.");
    issued_ = &w_.entry(use_.issuedCaption, plan.fecha, "d06b").touched();
    // The date is locked only when the period is not checked here and modiffec is off as well.
    issued_->locked(!use_.issuedInPeriod && !dct->modiffec);  // in the receivables no month stops another date
    issued_->needed("No ha indicado la fecha de emisión o expedición").accepted([this] {
        if (plan.fecha && !w_.back()) ensureIssuedInPeriod();
        followIssue();
    });
    days_ = &w_.entry("Días de Vencimiento:", plan.diasgir, "n3").needed("No ha indicado el intervalo de vencimiento");
    days_->accepted([this] {
        if (plan.diasgir < 0) return w_.refuse(*days_, "El intervalo de vencimiento no puede ser negativo.");
        // An issue on 10 March with 30 days gives 9 April. The issue date is remembered with it,
        // so that followIssue can later tell a worked-out date from a typed one.
        first_ = plan.fecha + plan.diasgir;
        firstFrom_ = plan.fecha;
        termsChanged(DueDates::anew);
    });
    due_ = &w_.entry("1 er Vencimiento:", first_, "d06b").needed("No ha indicado la fecha del primer vencimiento.");
    due_->touched().accepted([this] {
        // Clearing firstFrom_ marks the date as typed, and a later change of the issue date leaves
        // it alone.
        if (wasTyped(*due_)) firstFrom_ = {};
        if (hasChanged(*due_) && ensureFirstDue()) termsChanged(DueDates::anew);
    });
    // The order of these calls is the order of the entries. A typed amount must be known before
    // the collector is reached, while charges have to come before the total they are part of.
    if (use_.typedAmount) {
        addAmount();
        addCollector();
    } else {
        addCollector();
        addCharges();
        addAmount();
    }
}

void BillFields::addCollector() {
    collector_ = &w_.entry("Cobrador:", plan.vendedor).size(90).lookup(ven_, SeleccVendedores);
    collector_->tip("Código del vendedor - cobrador.");
    if (!use_.typedAmount) {
        collector_->needed("No ha indicado el cobrador");
        return;
    }
    // Reaching the collector without an amount raises a complaint about total_; with bills already
    // made, the total is first settled to their sum.
    collector_->required().touched().selected([this] {
        if (!total_)
            w_.passes({"Monto no puede ser cero.", total_});
        else if (!plan.bills.empty())
            adjustTotal();
    });
}

void BillFields::addCharges() {
    // The pointer to the charge is copied into the callback, since that runs long after the loop
    // and its bindings are gone.
    for (const auto& [caption, amount] : {std::pair("Monto manejo:", &handling), {"Monto interés:", &interest}}) {
        Control& field = w_.entry(caption, *amount, "n18.2").size(amountWidth);
        field.accepted([this, &field, charge = amount] {
            if (*charge < 0) w_.refuse(field, "El monto no puede ser negativo.");
            termsChanged(DueDates::stay);
        });
    }
}

void BillFields::addAmount() {
    global_ = &w_.entry("Monto Global:", total_, "n18.2").size(amountWidth).required(use_.typedAmount).touched();
    global_->accepted([this] { amountTyped(); });
}

void BillFields::addList() {
    rows_ = &w_.list(bill_, plan.bills);
    rows_->column("Giro/LC", bill_.numdoc).width(7);
    rows_->column("Vencimiento", bill_.fecvenc, "d06b");
    rows_->column("Monto", bill_.montobru, money).width(14);
    rows_->rows(7).empty("Se generan al confirmar el monto global").size(360);
    rows_->enableIf([this] { return !plan.bills.empty(); }).accepted([this] { changeBill(); });
    // Both keys leave the list by way of adjustTotal, so the total agrees with the bills
    // afterwards. Without a typed amount the way leads to accept_, so setAcceptButton has to be
    // called before the window runs.
    for (const int on : {key::Esc, key::Tab})
        rows_->on(on, [this] {
            adjustTotal();
            w_.focus(use_.typedAmount ? *collector_ : *accept_);
        });
    w_.text("Total:", sum_, "n18.2b").captionFrom([this] { return "Total: " + std::to_string(plan.bills.size()); });
    w_.text(
          "Use las teclas del cursor para desplazarse. [Enter] para modificar el valor. [Esc] para continuar la carga.")
        .size(360)
        .tone(Tone::muted)
        .showIf([this] { return !plan.bills.empty(); });
}

Control& BillFields::addChangeCommand() {
    return w_.command("&Modificar", [this] { changeBill(); }).icon("pencil").enableIf([this] {
        return !plan.bills.empty();
    });
}

// Resets the entries to the proposal, so proposed, financed and the charges must be set before.
// Charges count only together with bills made already; with none they begin at zero. For 900
// financed, 60 handling and 40 interest the total is 1000.
void BillFields::startAgain() {
    plan = proposed;
    firstFrom_ = plan.fecha;
    count_ = static_cast<std::uint8_t>(plan.bills.size());
    first_ = plan.bills.empty() ? qv::Date() : plan.bills.front().fecvenc;
    if (plan.bills.empty()) handling = interest = 0;
    total_ = financed + handling + interest;
    agreed_ = plan.bills;
    addUp();
}

/** The bills are made, and stay as they were changed until there is another total. Enter leads to them. */
void BillFields::amountTyped() {
    if (!use_.typedAmount) total_ = financed + handling + interest;
    if (total_ < 0) return w_.refuse(*global_, "El monto no puede ser negativo.");
    const bool toBills = leadsOn(w_);
    if (toBills && !ensureFirstDue()) return;
    // Zero is refused only on the way to the bills; in the other direction the next line just
    // returns, so the user can go back with an empty amount.
    if (toBills && !total_) w_.refuse(*global_, "Monto no puede ser cero.");
    if (!total_) return;
    // Without a typed amount the plan has already followed the charges through termsChanged. With
    // one, bills made for 1000 and changed to a sum of 990 are kept when either 1000 or 990 is
    // typed, while 1200 makes them anew.
    const bool sameTotal = !use_.typedAmount || total_ == planned_ || total_ == sum_;
    const bool keepsBills = sameTotal && !plan.bills.empty();
    if (keepsBills) planned_ = total_;
    if (keepsBills && !toBills) return;
    if (amountAccepted) amountAccepted();
    if (!keepsBills) makePlan(DueDates::stay);
    if (!toBills) return;
    // The list is enabled only when there are bills, so the window must take notice of the new
    // plan before the list can get the focus.
    w_.refresh();
    w_.focus(*rows_);
}

bool BillFields::ensureIssuedInPeriod() {
    if (!use_.issuedInPeriod || inPeriod(plan.fecha, "de los giros o letras de cambio")) return true;
    w_.focus(*issued_);
    return false;
}

bool BillFields::ensureFirstDue() {
    if (!use_.firstDueAfterIssue || first_ >= plan.fecha) return true;
    w_.refuse(*due_, dueTooEarly);
    return false;
}

/** Due dates that were worked out follow another date of issue. Those that were typed stay, also that of a single bill. */
void BillFields::followIssue() {
    const qv::Date due = first_;
    // Nothing follows when a date is missing, when the first due date was typed, or when it no
    // longer equals the old issue date plus the interval.
    if (!plan.fecha || !due || !firstFrom_ || due != firstFrom_ + plan.diasgir) return;
    firstFrom_ = plan.fecha;
    first_ = plan.fecha + plan.diasgir;
    int later = 0;
    for (TEMPGIROS& bill : plan.bills) {
        // Moves only the bills still on their worked-out day. Issued on 10 March with 30 days,
        // three bills fall on 9 April, 9 May and 8 June. If the second was changed to 20 May, an
        // issue on 15 March moves the first to 14 April and the third to 13 June, and the second
        // stays.
        if (bill.fecvenc == due + later) bill.fecvenc = first_ + later;
        // Advances for bills that were passed over too, so each is compared with its own place in
        // the series.
        later += plan.diasgir;
    }
    rows_->reload();
}

/** Works out the total, and the plan again if there is one. */
void BillFields::termsChanged(DueDates dates) {
    if (!use_.typedAmount) total_ = financed + handling + interest;
    if (!plan.bills.empty()) makePlan(dates);
}

/** Amounts that were changed stay where they fit the total, and due dates while the terms are the same. */
void BillFields::makePlan(DueDates dates) {
    std::vector<TEMPGIROS> bills = planOfBills(total_, count_, first_, plan.diasgir);
    // agreed_ is not touched here, so amounts survive a detour: bills left as 300, 300 and 400 are
    // split anew for a total of 1200 and come back when it is 1000 again, provided their number is
    // the same.
    const bool agreed = bills.size() == agreed_.size() && sumOf(agreed_) == total_;
    // Dates are carried over by position, which makes sense only for an equal number of bills.
    const bool keepsDates = bills.size() == plan.bills.size() && dates == DueDates::stay;
    for (std::size_t i = 0; i < bills.size(); ++i) {
        if (agreed) bills[i].montobru = agreed_[i].montobru;
        if (keepsDates) bills[i].fecvenc = plan.bills[i].fecvenc;
    }
    // Replaced only after the loop, which still reads the old due dates.
    plan.bills = std::move(bills);
    planned_ = total_;
    addUp();
}

void BillFields::addUp() {
    sum_ = sumOf(plan.bills);
    rows_->reload();
}

void BillFields::changeBill() {
    // The result of the window is not asked for: even after a cancel, bills may have been stored
    // by stepping through them. So the amounts are remembered and added up in any case, and the
    // cursor goes to the bill shown last.
    const int row = UpdateGiros(plan.bills, rows_->row(), plan.fecha, use_.form);
    agreed_ = plan.bills;
    addUp();
    rows_->go(row);
    w_.focus(*rows_);
}

// The total gives way to the bills, not the other way round: with 1000 planned and bills of 300,
// 300 and 350 it becomes 950. planned_ follows, so amountTyped then takes this total as unchanged
// and keeps the bills.
void BillFields::adjustTotal() {
    if (sum_ != total_) message(use_.adjusted);
    total_ = planned_ = sum_;
}

bool BillFields::ensureComplete() {
    // The first failed condition is the one told. A missing amount has its own text only where it
    // is typed; otherwise it shows as a sum of zero.
    const qv::Complaint missing = qv::firstFailed({
        {use_.typedAmount && !total_, "No ha indicado el  monto a financiar.", total_},
        {!sum_, "No se han indicado los giros o letras de cambio o los montos", total_},
        {plan.vendedor.empty(), "No ha indicado el cobrador", plan.vendedor},
    });
    // The checks stop at the first that fails, which has then set the focus; the total is adjusted
    // only when all have passed.
    if (!w_.passes(missing) || !ensureIssuedInPeriod() || !ensureFirstDue()) return false;
    adjustTotal();
    return true;
}

}  // namespace shop::sales
