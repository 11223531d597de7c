#include "sales/core/sources.h"

#include <algorithm>
#include <set>

#include "data/documents/documents.h"
#include "data/tables/cpdocuml.h"
#include "data/tables/detseriales.h"
#include "data/tables/observaciones.h"
#include "runtime/store/records.h"
#include "runtime/store/rows.h"

using qv::Number;

namespace shop::sales {

using Consume = SaleAnswers::Consume;

namespace {

/** As it is stored now, not as it was when this save began, and as it stays until this save ends. */
bool readLocked(qv::Record& row, std::int64_t rid) {
    return rid && qv::rows::read(qv::connectionOf(row.table()), row, rid, true);
}

bool lockHeader(CpdocuML& cpd, const std::string& control) {
    cpd.control = control;
    return qv::get(cpd) && readLocked(cpd, cpd.rid);
}

void removeDocument(std::string_view control) {
    CpdocuML cpd;
    cpd.control = control;
    if (qv::get(cpd)) qv::remove(cpd);  // with its lines
    Observaciones obs;
    obs.control = control;
    if (qv::get(obs)) qv::remove(obs);
}

/** A document goes with its last line, and is closed when all its lines are used up. */
void closeIfUsedUp(const std::string& control) {
    CpdocuML cpd;
    if (!lockHeader(cpd, control)) return;
    bool hasLines = false;
    DetMovML seen, det;
    seen.control = control;
    for (bool more = qv::first(seen, DetMovML::keydet01, 1); more; more = qv::next(seen, DetMovML::keydet01, 1)) {
        if (!readLocked(det, seen.rid)) continue;
        if (!det.devuelta && !det.componente) return;
        hasLines = true;
    }
    if (!hasLines) return removeDocument(control);
    cpd.devuelta = true;
    qv::update(cpd);
}

/** An ordered quantity that is sold is no longer promised. */
void release(const DetMovML& source, const Number& sold) {
    InventML inv;
    inv.codpro = source.codpro;
    if (!qv::get(inv)) return;
    qv::adjust(inv, {{inv.canreservada, -std::min<Number>(sold, source.cantidad)}});
    if (inv.canreservada < 0) qv::adjust(inv, {{inv.canreservada, -inv.canreservada}});
}

[[noreturn]] void refuseReturn(const std::string& what, const DetMovML& det) {
    throw qv::DbError(qv::Fail::refused, what + " del producto " + det.codpro.str() + " no está pendiente en " +
                                             det.nrosnedet.str() + ".|Corrija el renglón y totalice de nuevo.");
}

/** Nothing comes back twice, whichever till takes it. */
void takeBack(DetMovML& source, const Line& line) {
    const Number pending = source.cantidad - source.cantidaddev;
    if (source.devuelta || line.det.cantidad > pending) refuseReturn("La cantidad", line.det);
    for (const std::string& serial : line.serials) {
        DetSeriales des;
        des.control = source.control;
        des.codpro = source.codpro;
        des.serial = serial;
        if (!qv::get(des, DetSeriales::keydes03) || des.devuelta) refuseReturn("El serial " + serial, line.det);
        des.devuelta = true;
        qv::update(des);
    }
    source.cantidaddev += line.det.cantidad;
    source.devuelta = line.det.cantidad == pending;
    qv::update(source);
}

/** Only an invoice consumes a delivery note, and a return nothing but its invoice. */
bool consumes(SaleKind kind, Source source) {
    if (kind == SaleKind::returned || source == Source::invoice)
        return kind == SaleKind::returned && source == Source::invoice;
    return source != Source::deliveryNote || kind == SaleKind::invoice;
}

}  // namespace

Sources::Sources(const std::vector<const Line*>& lines, const SaleKindTraits& kind, const SaleRules& rules,
                 const SaleAnswers& answers)
    : answers_(answers), wholeQuotes_(rules.quotes == 1 && kind.kind != SaleKind::held) {
    if (rules.quotes == 1) answers_.quotes = Consume::consume;
    if (rules.quotes == 2) answers_.quotes = Consume::keep;
    if (kind.kind == SaleKind::held) answers_.orders = answers_.quotes = Consume::consume;
    for (const Line* line : lines) {
        Copy copy{line, static_cast<Source>(line->det.origen)};
        if (line->det.fhimportar.empty() || !consumes(kind.kind, copy.kind)) continue;
        DetMovML source;
        source.fechora = line->det.fhimportar;
        source.codpro = line->det.codpro;
        if (qv::get(source, DetMovML::keydet05)) {
            copy.rid = source.rid;
            copy.document = source.control.str();
        }
        copies_.push_back(copy);
    }
    std::ranges::sort(copies_, {}, &Copy::rid);  // two tills take the same rows in the same order
}

Consume Sources::choice(Source kind) const {
    const bool any = std::ranges::any_of(copies_, [&](const Copy& c) { return c.kind == kind && c.rid; });
    const Consume decided = kind == Source::order ? answers_.orders : answers_.quotes;
    return any ? decided : Consume::keep;
}

bool Sources::kept(const Copy& copy) const {
    return (copy.kind == Source::order && answers_.orders != Consume::consume) ||
           (copy.kind == Source::quote && answers_.quotes != Consume::consume);
}

/** Tills that take different lines of one document take turns at its header, so that the last one sees it empty. */
void Sources::consume() const {
    std::set<std::string> documents;
    for (const Copy& copy : copies_)
        if (copy.rid && !kept(copy)) documents.insert(copy.document);
    CpdocuML header;
    for (const std::string& control : documents) lockHeader(header, control);
    for (const Copy& copy : copies_)
        if (!kept(copy)) take(copy);
    for (const std::string& control : documents) closeIfUsedUp(control);
}

void Sources::take(const Copy& copy) const {
    const DetMovML& det = copy.line->det;
    DetMovML source;
    if (!readLocked(source, copy.rid)) {
        if (copy.kind == Source::invoice) refuseReturn("La cantidad", det);
        // A quote promises nothing: it may go at any time, also with an earlier line of this document.
        if (copy.kind == Source::quote || answers_.usedUp) return;
        throw UsedUp{det.nrosnedet.str()};
    }
    if (copy.kind == Source::invoice) return takeBack(source, *copy.line);
    if (copy.kind == Source::deliveryNote) return invoiceNote(source, det);
    if (copy.kind == Source::quote && wholeQuotes_) return removeDocument(source.control.str());
    if (copy.kind == Source::order) release(source, det.cantidad);
    if (source.cantidad > det.cantidad) {
        source.cantidad -= det.cantidad;
        return qv::update(source);
    }
    qv::remove(source);  // with its serials and its description
}

void Sources::invoiceNote(DetMovML& source, const DetMovML& det) const {
    const Number pending = openQuantity(source);
    if ((source.devuelta || det.cantidad > pending) && det.cantidad && !answers_.usedUp)
        throw UsedUp{det.nrosnedet.str()};
    source.cantidadfac += det.cantidad;
    source.devuelta = det.cantidad >= pending;
    qv::update(source);
}

}  // namespace shop::sales
