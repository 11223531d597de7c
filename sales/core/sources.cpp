#include "sales/core/sources.h"

#include <algorithm>

#include "data/tables/cpdocuml.h"
#include "data/tables/observaciones.h"
#include "runtime/store/records.h"
#include "runtime/store/rows.h"
#include "sales/core/copy.h"

using qv::Number;
using Consume = SaleAnswers::Consume;

namespace {

/** As it is stored now, and as it stays until this save ends. */
bool readLocked(DetMovML& source, std::int64_t rid) {
    return rid && qv::rows::read(qv::connectionOf(source.table()), source, rid, true);
}

void removeDocument(std::string_view control) {
    CpdocuML cpd;
    cpd.control = control;
    if (qv::get(cpd)) qv::remove(cpd);  // with its lines
    Observaciones obs;
    obs.control = control;
    if (qv::get(obs)) qv::remove(obs);
}

bool hasLines(std::string_view control) {
    DetMovML det;
    det.control = control;
    return qv::first(det, DetMovML::keydet01, 1);
}

/** An ordered quantity that is sold is no longer promised. */
void release(const DetMovML& source, const Number& sold) {
    InventML inv;
    inv.codpro = source.codpro;
    if (!qv::get(inv)) return;
    qv::adjust(inv, {{inv.canreservada, -std::min<Number>(sold, source.cantidad)}});
    if (inv.canreservada < 0) qv::adjust(inv, {{inv.canreservada, -inv.canreservada}});
}

void closeNote(std::string_view control) {
    DetMovML det;
    det.control = control;
    for (bool more = qv::first(det, DetMovML::keydet01, 1); more; more = qv::next(det, DetMovML::keydet01, 1))
        if (!det.devuelta && !det.componente) return;
    CpdocuML cpd;
    cpd.control = control;
    if (!qv::get(cpd) || cpd.devuelta) return;
    cpd.devuelta = true;
    qv::update(cpd);
}

}  // namespace

Sources::Sources(const std::vector<const Line*>& lines, const KindOfSale& kind, const SaleRules& rules,
                 const SaleAnswers& answers)
    : kind_(kind), answers_(answers), wholeQuotes_(rules.quotes == 1) {
    if (rules.quotes == 1) answers_.quotes = Consume::consume;
    if (rules.quotes == 2) answers_.quotes = Consume::keep;
    if (kind.kind == SaleKind::held) answers_.orders = answers_.quotes = Consume::consume;
    for (const Line* line : lines) {
        const DetMovML& det = line->det;
        if (det.fhimportar.empty() || (kind.kind == SaleKind::returned && det.tipodet != kit)) continue;
        Copy copy{&det, static_cast<Kind>(std::clamp<int>(det.origen, 1, 4) - 1)};
        if (copy.kind == Kind::note && kind.kind != SaleKind::invoice) continue;
        DetMovML source;
        source.fechora = det.fhimportar;
        source.codpro = det.codpro;
        if (qv::get(source, DetMovML::keydet05)) copy.rid = source.rid;
        copies_.push_back(copy);
    }
    std::ranges::sort(copies_, {}, &Copy::rid);  // two tills take the same rows in the same order
}

Consume Sources::choice(Kind kind) const {
    const bool any = std::ranges::any_of(copies_, [&](const Copy& c) { return c.kind == kind && c.rid; });
    const Consume decided = kind == Kind::order ? answers_.orders : answers_.quotes;
    return any ? decided : Consume::keep;
}

void Sources::consume() const {
    std::vector<std::string> touched;
    for (const Copy& copy : copies_) take(copy, touched);
    for (const std::string& control : touched)
        if (!hasLines(control)) removeDocument(control);
}

void Sources::take(const Copy& copy, std::vector<std::string>& touched) const {
    if (copy.kind == Kind::order && answers_.orders != Consume::consume) return;
    if (copy.kind == Kind::quote && answers_.quotes != Consume::consume) return;
    DetMovML source;
    if (!readLocked(source, copy.rid)) {
        // A quote promises nothing: it may go at any time, also with an earlier line of this document.
        if (copy.kind == Kind::quote || answers_.usedUp) return;
        throw UsedUp{copy.det->nrosnedet.str()};
    }
    if (copy.kind == Kind::note) return invoiceNote(source, copy);
    if (copy.kind == Kind::quote && wholeQuotes_) {
        removeDocument(source.control.str());
        return;
    }
    const Number sold = copy.det->cantidad;
    if (copy.kind == Kind::order) release(source, sold);
    if (source.cantidad > sold) {
        source.cantidad -= sold;
        return qv::update(source);
    }
    touched.push_back(source.control.str());
    qv::remove(source);  // with its serials and its description
}

void Sources::invoiceNote(DetMovML& source, const Copy& copy) const {
    const Number pending = source.cantidad - source.cantidaddev - source.cantidadfac;
    if (copy.det->cantidad > pending && !answers_.usedUp) throw UsedUp{copy.det->nrosnedet.str()};
    source.cantidadfac += copy.det->cantidad;
    source.devuelta = copy.det->cantidad >= pending;
    qv::update(source);
    if (source.devuelta) closeNote(source.control.str());
}
