/*
 * Decides whether a draft may get a lower VAT rate, and applies it or takes it back. The
 * constructor picks rate and points from the taxable base; apply moves lines at the first rate to
 * the picked one and remembers them in the draft, and undo uses that memory to restore them.
 */
#include "sales/core/vat.h"

using qv::Number;

namespace shop::sales {

namespace {

bool asked(const Draft& draft, bool beforeShort, bool onCredit) {
    using enum SaleSwitches::Reduction;
    const SaleSwitches::Reduction when = draft.rules.reduction;
    return draft.rules.reducedVat && when != never &&
           (beforeShort || when == always || (when == cashInvoices && (onCredit || draft.kind != SaleKind::invoice)));
}

void taxAt(DetMovML& det, const Number& rate) {
    det.imppor = rate;
    det.montoimp = det.total * rate / 100;
}

}  // namespace

ReducedVat::ReducedVat(Draft& draft, bool shortWindow, bool onCredit) : draft_(draft) {
    const SaleRules& rules = draft.rules;
    const Number base = rules.bands == SaleRules::Bands::rateA ? draft.totals().vat[0].base : draft.totals().base();
    const Number first = rules.reducedUpTo[0], second = rules.reducedUpTo[1];
    draft.puntosrebajaiva = 0;
    // Without a rate picked, offered stays false. Between first and first + 1 there is none
    // either: with a limit of 100, a base of 100.50 gets no offer.
    if (!asked(draft, shortWindow, onCredit) || base < 1) return;
    if (base <= first)
        rate_ = rules.iva[1];
    else if (base >= first + 1 && base <= second)
        rate_ = rules.iva[2];
    points_ = rate_ == rules.iva[1] ? 3 : 5;
}

ReducedVat::~ReducedVat() {
    if (!draft_.lines().empty()) undo();  // once it is saved, the receipt still tells what was granted
}

void ReducedVat::undo() {
    change([this](DetMovML& det) {
        // Both tests are needed: a line may have had the lower rate from the start, or have
        // changed its rate since apply.
        if (det.imppor == rate_ && draft_.atLowerVat_.contains(det.fechora.str())) taxAt(det, draft_.rules.iva[0]);
    });
    draft_.atLowerVat_.clear();
    draft_.puntosrebajaiva = 0;
}

void ReducedVat::apply() {
    change([this](DetMovML& det) {
        // Goods returned as sold keep the rate of their invoice.
        if (det.imppor != draft_.rules.iva[0] || comesBackAsSold(det)) return;
        draft_.atLowerVat_.insert(det.fechora.str());
        taxAt(det, rate_);
    });
    draft_.puntosrebajaiva = draft_.atLowerVat_.empty() ? 0 : points_;
}

std::vector<Line> ReducedVat::atFullRate(const Draft& draft, std::vector<Line> lines) {
    for (Line& line : lines)
        if (draft.atLowerVat_.contains(line.det.fechora.str())) taxAt(line.det, draft.rules.iva[0]);
    return lines;
}

/** Changes each line and component, in memory only. */
void ReducedVat::change(const std::function<void(DetMovML&)>& each) {
    for (Line& line : draft_.lines_) {
        each(line.det);
        for (Line& part : line.parts) each(part.det);
    }
    draft_.rowsDiffer_ = true;
    // The totals are kept in the draft, so they must be worked out again after any change of rate.
    draft_.totals_ = totalsOf(draft_.lines_, draft_.rules);
}

}  // namespace shop::sales
