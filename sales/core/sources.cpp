#include "sales/core/sources.h"

#include <algorithm>
#include <map>
#include <set>

#include "data/documents/documents.h"
#include "data/documents/kinds.h"
#include "data/documents/line_store.h"
#include "data/tables/cpdocuml.h"
#include "data/tables/observaciones.h"
#include "runtime/store/records.h"
#include "runtime/store/rows.h"

using qv::Number;

namespace shop::sales {

using Consume = SaleAnswers::Consume;

namespace {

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
    for (Line& line : lines) taxLine(line.det);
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

/** Releases the stock that orders had reserved for what is sold now. */
void release(const std::map<std::string, Number>& sold, const std::vector<const Line*>& lines) {
    if (sold.empty()) return;
    std::map<std::string, InventML> products = lineStore::products(lines);
    std::vector<qv::Adjustment> changes, tooMuch;
    for (auto& [code, inv] : products) changes.push_back({&inv, {{inv.canreservada, -sold.at(code)}}});
    qv::adjust(std::move(changes));
    for (auto& [code, inv] : products)
        if (inv.canreservada < 0) tooMuch.push_back({&inv, {{inv.canreservada, -Number(inv.canreservada)}}});
    qv::adjust(std::move(tooMuch));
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

/** Goods may have come back with the document that they were copied from. Throws TakenMeanwhile. */
void ensureNotReturned(const std::vector<const Line*>& lines) {
    std::map<std::string, const DetMovML*> copies;  // by the stamp of their source
    std::vector<std::string> stamps;
    for (const Line* line : lines)
        if (!line->det.fhimportar.empty()) {
            stamps.push_back(line->det.fhimportar.str());
            copies[std::string(qv::clip(stamps.back()))] = &line->det;
        }
    for (const DetMovML& sold : lineStore::stampedWith(stamps)) {
        const auto copy = copies.find(std::string(qv::clip(sold.fechora.str())));
        if (copy == copies.end() || !sold.cantidaddev) continue;
        const DetMovML& det = *copy->second;
        if (det.codpro == sold.codpro && det.cantidad > sold.cantidad - sold.cantidaddev)
            throw TakenMeanwhile("El producto " + det.codpro.str() + " del documento de origen " + det.nrosnedet.str() +
                                 " ya se devolvió.");
    }
}

}  // namespace

/** Reads a document with its lines as they are now, and locks it until this save ends. */
Sources::Document::Document(const std::string& control) {
    cpd.control = control;
    if (!qv::get(cpd) || !qv::rows::read(qv::connectionOf(cpd.table()), cpd, cpd.rid, true)) cpd = CpdocuML();
    for (const DetMovML& det : lineStore::lockLines(control)) left.emplace_back().det = det;
}

/** A document goes with its last line, and is closed when all its lines are used up. One that has shrunk is added up. */
void Sources::Document::store() {
    if (cpd.rid && left.empty()) {
        Observaciones obs;
        obs.control = cpd.control;
        qv::remove(cpd);  // with its lines
        if (qv::get(obs)) qv::remove(obs);
        return;
    }
    lineStore::removeStored(lineStore::all(usedUp));
    lineStore::rewrite(lineStore::all(left));
    if (!cpd.rid) return;
    if (std::ranges::all_of(left, [](const Line& line) { return line.det.devuelta || line.det.componente; }))
        cpd.devuelta = true;
    if (cpd.tiptran != docKind::deliveryNote) addUpAgain(cpd, std::move(left));
    qv::update(cpd);
}

Sources::Sources(const std::vector<const Line*>& lines, const SaleKindTraits& kind, const SaleRules& rules,
                 const SaleAnswers& answers)
    : answers_(answers), wholeQuotes_(rules.quotes == 1 && kind.kind != SaleKind::held) {
    if (rules.quotes == 1) answers_.quotes = Consume::consume;
    if (rules.quotes == 2) answers_.quotes = Consume::keep;
    if (kind.kind == SaleKind::held) answers_.orders = answers_.quotes = Consume::consume;
    if (kind.kind == SaleKind::returned && !rules.sourceInvoice && !answers.usedUp) ensureNotReturned(lines);
    std::vector<std::string> stamps;
    for (const Line* line : lines) {
        const Copy copy{line, static_cast<Source>(line->det.origen)};
        if (line->det.fhimportar.empty() || !consumes(kind.kind, copy.kind)) continue;
        copies_.push_back(copy);
        stamps.push_back(line->det.fhimportar.str());
    }
    const std::vector<DetMovML> sources = lineStore::stampedWith(stamps);
    for (Copy& copy : copies_) {
        const DetMovML& det = copy.line->det;
        const auto source = std::ranges::find_if(sources, [&](const DetMovML& row) {
            return row.fechora == det.fhimportar && qv::upper(row.codpro.str()) == qv::upper(det.codpro.str());
        });
        if (source == sources.end()) continue;
        copy.rid = source->rid;
        copy.document = source->control.str();
    }
}

Consume Sources::choice(Source kind) const {
    const bool any = std::ranges::any_of(copies_, [&](const Copy& c) { return c.kind == kind && c.rid; });
    const Consume decided = kind == Source::order ? answers_.orders : answers_.quotes;
    return any ? decided : Consume::keep;
}

/** An order that is gone was not kept: another till has sold it. */
bool Sources::kept(const Copy& copy) const {
    return (copy.kind == Source::order && copy.rid && answers_.orders != Consume::consume) ||
           (copy.kind == Source::quote && answers_.quotes != Consume::consume);
}

/** Tills that take different lines of one document take turns at its header, so that the last one sees it empty. */
void Sources::consume() const {
    std::set<std::string> controls;  // all tills lock them in this order
    for (const Copy& copy : copies_)
        if (copy.rid && !kept(copy)) controls.insert(copy.document);
    std::map<std::string, Document> documents;
    for (const std::string& control : controls) documents.emplace(control, control);

    std::map<std::string, Number> released;
    std::vector<const Line*> ordered;
    for (const Copy& copy : copies_) {
        if (kept(copy)) continue;
        const Number reserved = copy.rid ? take(copy, documents.at(copy.document)) : takeMissing(copy);
        if (copy.kind != Source::order) continue;
        Number& sum = released[copy.line->det.codpro.str()];
        sum = sum + reserved;
        ordered.push_back(copy.line);
    }
    release(released, ordered);
    for (auto& [control, document] : documents) document.store();
}

/** A quote promises nothing: it may go at any time, also with an earlier line of this document. */
Number Sources::takeMissing(const Copy& copy) const {
    if (copy.kind == Source::quote || answers_.usedUp) return 0;
    throw UsedUp{copy.line->det.nrosnedet.str()};
}

/** Takes what is sold from its source, and returns how much of that was in stock for it. */
Number Sources::take(const Copy& copy, Document& document) const {
    const DetMovML& det = copy.line->det;
    const auto line = std::ranges::find(document.left, copy.rid, [](const Line& l) { return l.det.rid; });
    if (line == document.left.end()) return takeMissing(copy);
    DetMovML& source = line->det;
    if (copy.kind == Source::deliveryNote) {
        invoiceNote(source, det);
        return 0;
    }
    if (copy.kind == Source::quote && wholeQuotes_) {
        document.left.clear();
        return 0;
    }
    if (copy.kind != Source::quote && !answers_.usedUp && wasTakenMeanwhile(source, *copy.line))
        throw UsedUp{det.nrosnedet.str()};
    const Number reserved = std::min<Number>(det.cantidad, source.cantidad);
    if (source.cantidad > det.cantidad) {
        shrink(source, source.cantidad - det.cantidad);
    } else {
        document.usedUp.push_back(std::move(*line));
        document.left.erase(line);
    }
    return reserved;
}

void Sources::invoiceNote(DetMovML& source, const DetMovML& det) const {
    const Number pending = openQuantity(source);
    if ((source.devuelta || det.cantidad > pending) && det.cantidad && !answers_.usedUp)
        throw UsedUp{det.nrosnedet.str()};
    source.cantidadfac += det.cantidad;
    source.devuelta = det.cantidad >= pending;
}

}  // namespace shop::sales
