#include "sales/core/vat.h"

using qv::Number;

ReducedVat::ReducedVat(Draft& draft) : draft_(draft) {
    const SaleRules& rules = draft.rules;
    const Number base = draft.totals().vat[0].base, first = rules.reducedUpTo[0], second = rules.reducedUpTo[1];
    draft.puntosrebajaiva = 0;
    if (!rules.reducedVat || draft.kind != SaleKind::invoice || base < 1) return;
    if (base <= first)
        points_ = 3, rate_ = rules.iva[1];
    else if (base >= first + 1 && base <= second)
        points_ = 5, rate_ = rules.iva[2];
}

ReducedVat::~ReducedVat() {
    try {
        undo();
    } catch (const std::exception&) {}  // the lines are in the draft's note and can be corrected there
}

void ReducedVat::apply() {
    std::vector<Line> changed;
    for (const Line& line : draft_.lines()) {
        if (line.det.imppor != draft_.rules.iva[0] || !line.det.imppor) continue;
        before_.push_back(line);
        Line& lower = changed.emplace_back(line);
        lower.det.imppor = rate_;
        lower.det.montoimp = lower.det.total * rate_ / 100;
    }
    draft_.put(std::move(changed));
    draft_.puntosrebajaiva = points_;
}

void ReducedVat::undo() {
    std::vector<Line> back;
    for (Line& line : before_)
        if (draft_.line(line.det.fechora.str())) back.push_back(std::move(line));
    before_.clear();
    if (back.empty()) return;  // saved: the receipt still tells what was granted
    draft_.put(std::move(back));
    draft_.puntosrebajaiva = 0;
}
