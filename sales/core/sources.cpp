#include "sales/core/sources.h"

#include <algorithm>
#include <set>

#include "data/documents/documents.h"
#include "data/documents/kinds.h"
#include "data/documents/line_store.h"
#include "data/tables/cpdocuml.h"
#include "data/tables/observaciones.h"
#include "runtime/store/records.h"
#include "runtime/store/rows.h"
#include "runtime/store/view.h"

using qv::Number;

namespace shop::sales {

using Consume = SaleAnswers::Consume;

namespace {

/** Reads a row as it is stored now, and locks it until this save ends. */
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

std::vector<Line> lockLines(const std::string& control) {
    std::vector<Line> lines;
    DetMovML seen;
    qv::View rows(seen, DetMovML::keydet01);
    rows.only(seen.control, qv::Value(control)).need({seen.fechora});
    while (rows.next())
        if (Line line; readLocked(line.det, seen.rid)) lines.push_back(std::move(line));
    return lines;
}

/** The amounts of a line follow the quantity that is left of it. */
void shrink(DetMovML& det, const Number& left) {
    const Number before = det.cantidad;
    const auto share = [&](const Number& amount) { return amount * left / before; };
    det.cantidad = left;
    det.montodescuento = share(det.montodescuento);
    det.montodescuentoglo = share(det.montodescuentoglo);
    det.montorecarga = share(det.montorecarga);
    det.total = Money(left * det.precosuni) - det.montodescuento - det.montodescuentoglo + det.montorecarga;
    det.montocos = left * det.costopro;
    det.comisven = share(det.comisven);
    if (det.porcomision || det.codser.empty()) det.montocomision = share(det.montocomision);  // a fee is per line
    taxLine(det);
}

/** The header of a quote, order or held invoice adds up the lines that are left, at the rates that it was saved with. */
void addUpAgain(CpdocuML& cpd, std::vector<Line> lines) {
    std::erase_if(lines, [](const Line& line) { return line.det.componente; });
    std::map<std::string, InventML> products;
    if (cpd.totalexentas) products = lineStore::products(lineStore::all(lines));
    for (Line& line : lines) {
        line.exempt = products[line.det.codpro.str()].exento;
        taxLine(line.det);
    }
    SaleRules rates;
    rates.iva[0] = cpd.porimp;
    rates.iva[1] = cpd.porimpr;
    rates.iva[2] = cpd.porimpl;
    const Totals totals = totalsOf(lines, rates);
    const bool keepsCost = cpd.montocos != 0;
    totals.into(cpd);
    if (!keepsCost) cpd.montocos = 0;
    cpd.montoretimp = totals.vatSum() * cpd.porretimp / 100;
    const Number due = cpd.montotot - cpd.montoretimp;
    cpd.montopagf = std::min<Number>(cpd.montopagf, due);
    if (cpd.montosal) cpd.montosal = due - cpd.montopagf;
}

/** A document goes with its last line, and is closed when all its lines are used up. One that has shrunk is added up. */
void followLines(const std::string& control) {
    CpdocuML cpd;
    if (!lockHeader(cpd, control)) return;
    std::vector<Line> lines = lockLines(control);
    if (lines.empty()) return removeDocument(control);
    if (std::ranges::all_of(lines, [](const Line& line) { return line.det.devuelta || line.det.componente; }))
        cpd.devuelta = true;
    if (cpd.tiptran != docKind::deliveryNote) addUpAgain(cpd, std::move(lines));
    qv::update(cpd);
}

/** Releases the stock that an order had reserved for what is sold now. */
void release(const DetMovML& source, const Number& sold) {
    InventML inv;
    inv.codpro = source.codpro;
    if (!qv::get(inv)) return;
    qv::adjust(inv, {{inv.canreservada, -std::min<Number>(sold, source.cantidad)}});
    if (inv.canreservada < 0) qv::adjust(inv, {{inv.canreservada, -inv.canreservada}});
}

/** Whether another till has left too little of the source. A cashier may well sell more than it ever had. */
bool wasTakenMeanwhile(const DetMovML& source, const Line& line) {
    return line.det.cantidad > source.cantidad && line.pendingInSource != source.cantidad;
}

/** Only an invoice consumes a delivery note. What a return does to its source is in ReturnEffects. */
bool consumes(SaleKind kind, Source source) {
    if (kindOf(kind).isReturn() || source == Source::invoice) return false;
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
    for (const std::string& control : documents) followLines(control);
}

void Sources::take(const Copy& copy) const {
    const DetMovML& det = copy.line->det;
    DetMovML source;
    if (!readLocked(source, copy.rid)) {
        // A quote promises nothing: it may go at any time, also with an earlier line of this document.
        if (copy.kind == Source::quote || answers_.usedUp) return;
        throw UsedUp{det.nrosnedet.str()};
    }
    if (copy.kind == Source::deliveryNote) return invoiceNote(source, det);
    if (copy.kind == Source::quote && wholeQuotes_) return removeDocument(source.control.str());
    if (copy.kind != Source::quote && !answers_.usedUp && wasTakenMeanwhile(source, *copy.line))
        throw UsedUp{det.nrosnedet.str()};
    if (copy.kind == Source::order) release(source, det.cantidad);
    if (source.cantidad > det.cantidad) {
        shrink(source, source.cantidad - det.cantidad);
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
