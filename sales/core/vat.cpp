#include "sales/core/vat.h"

using qv::Number;

namespace {

bool asked(const Draft& draft, bool beforeShort) {
    using enum SaleSwitches::Reduction;
    const SaleSwitches::Reduction when = draft.rules.reduction;
    return draft.rules.reducedVat && when != never &&
           (beforeShort || when == always || (when == cashInvoices && draft.kind != SaleKind::invoice));
}

}  // namespace

ReducedVat::ReducedVat(Draft& draft, bool shortWindow) : draft_(draft) {
    const SaleRules& rules = draft.rules;
    const Number base = draft.totals().vat[0].base, first = rules.reducedUpTo[0], second = rules.reducedUpTo[1];
    draft.puntosrebajaiva = 0;
    if (!asked(draft, shortWindow) || base < 1) return;
    if (base <= first)
        rate_ = rules.iva[1];
    else if (base >= first + 1 && base <= second)
        rate_ = rules.iva[2];
    points_ = rate_ == rules.iva[1] ? 3 : 5;
}

ReducedVat::~ReducedVat() {
    if (draft_.lines().empty()) return;  // saved: the receipt still tells what was granted
    change(rate_, draft_.rules.iva[0], true);
    draft_.puntosrebajaiva = 0;
}

void ReducedVat::apply() {
    change(draft_.rules.iva[0], rate_, false);
    draft_.puntosrebajaiva = points_;
}

void ReducedVat::change(const Number& from, const Number& to, bool back) {
    const auto one = [&](Line& line) {
        DetMovML& det = line.det;
        if (det.imppor != from || (back && !lowered_.contains(det.fechora.str()))) return;
        lowered_.insert(det.fechora.str());
        det.imppor = to;
        det.montoimp = det.total * to / 100;
    };
    for (Line& line : draft_.lines_) {
        one(line);
        for (Line& part : line.parts) one(part);
    }
    draft_.totals_ = totalsOf(draft_.lines_, draft_.rules);
}
