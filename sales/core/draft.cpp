#include "sales/core/draft.h"

#include <algorithm>

#include "data/company/numbers.h"
#include "data/products/prices.h"
#include "data/tables/propro.h"
#include "runtime/store/records.h"
#include "sales/core/notes.h"
#include "sales/core/stored.h"

using qv::Number;

namespace {

qv::Connection& database() { return qv::connectionOf(DetMovML::description()); }

bool storedDocument(std::string_view control) {
    CpdocuML cpd;
    cpd.control = control;
    return qv::get(cpd);
}

/** Deletes what an unfinished document has stored. A saved one keeps its lines, whatever the caller believes. */
void deleteRows(std::string_view control) {
    if (qv::clip(control).empty()) return;
    qv::inTransaction(database(), [&] {
        if (storedDocument(control)) return;
        const std::vector<Line> lines = stored::read(control);
        stored::remove(stored::all(lines));
    });
}

bool same(const Line& line, std::string_view fechora) { return line.det.fechora == fechora; }

}  // namespace

Draft::Draft(SaleKind k, SaleRules r) : kind(k), rules(std::move(r)) { begin(); }

void Draft::begin() {
    discard();
    cpd.prime();
    cpd.tipreg = 1;
    cpd.tiptran = kindOf(kind).tiptran;
    cpd.fecemis = cpd.fecvenc = rules.date;
    pro.clear();
    obs.clear();
    precio = 0;
    financing = {};
    nrosne.clear();
    puntosrebajaiva = 0;
}

void Draft::discard() {
    expectUnsaved();
    if (!control_.empty()) deleteRows(control_);
    ended();
}

void Draft::forget(const std::string& control) {
    deleteRows(control);
    notes::remove(control);
}

void Draft::ended() {
    if (!control_.empty()) notes::remove(control_);
    control_.clear();
    perhapsSaved_ = false;
    lines_.clear();
    totals_ = totalsOf(lines_, rules);
}

void Draft::expectUnsaved() {
    if (perhapsSaved_ && storedDocument(control_))
        throw qv::DbError(qv::Fail::refused,
                          "Este documento se guardó antes de perderse la conexión.|Totalice para terminarlo.");
    perhapsSaved_ = false;
}

const std::string& Draft::control() {
    if (!control_.empty()) return control_;
    stamps_.clear();  // keys tell the order of documents, so those of the last one are too old
    drawStamps(50);
    return control_ = stamp();
}

/** Many at once, as each drawing waits for the disk. Stamps grow: lines are read in their order. */
void Draft::drawStamps(int count) {
    if (static_cast<int>(stamps_.size()) >= count) return;
    count = std::max(count, 20);
    std::vector<std::string> drawn = GETNUMCONTROL(count);
    if (!std::ranges::is_sorted(drawn)) drawn = GETNUMCONTROL(count);  // the counter began again
    stamps_.assign(drawn.begin(), drawn.end());
}

std::string Draft::stamp() {
    drawStamps(1);
    std::string next = std::move(stamps_.front());
    stamps_.pop_front();
    return next;
}

const Line* Draft::line(std::string_view fechora) const {
    const auto found = std::ranges::find_if(lines_, [&](const Line& line) { return same(line, fechora); });
    return found == lines_.end() ? nullptr : &*found;
}

Line Draft::newLine() {
    Line line;
    DetMovML& det = line.det;
    det.prime();
    det.control = control();
    det.fechora = stamp();
    det.fhprodbase = det.fechora;
    det.tiptran = kindOf(kind).tiptran;
    det.procesado = kind == SaleKind::invoice;
    det.tipreg = 1;
    det.codigo = cpd.codigo;
    det.codven = cpd.codven;
    det.codalent = cpd.codalent;
    det.fecemis = rules.date;
    det.factorcambio = rules.exchange;
    det.signomoneda = rules.currency;
    return line;
}

void Draft::put(Line line) { put(std::vector<Line>{std::move(line)}); }

void Draft::put(std::vector<Line> lines) {
    expectUnsaved();
    std::vector<const Line*> kept, newRows, oldParts;  // a line that is changed keeps its row, its parts do not
    for (const Line& line : lines) {
        const Line* before = this->line(line.det.fechora.str());
        (before ? kept : newRows).push_back(&line);
        for (const Line& part : line.parts) newRows.push_back(&part);
        if (before)
            for (const Line& part : before->parts) oldParts.push_back(&part);
    }
    qv::inTransaction(database(), [&] {
        stored::remove(oldParts);
        stored::rewrite(kept);
        stored::add(newRows);
        stored::describe(kept);
        stored::describe(newRows);
    });
    for (Line& line : lines) {
        const auto place = std::ranges::find_if(lines_, [&](const Line& l) { return same(l, line.det.fechora.str()); });
        if (place == lines_.end())
            lines_.push_back(std::move(line));
        else
            *place = std::move(line);
    }
    totals_ = totalsOf(lines_, rules);
    notes::write(*this);
}

void Draft::remove(std::string_view fechora) {
    expectUnsaved();
    const auto place = std::ranges::find_if(lines_, [&](const Line& line) { return same(line, fechora); });
    if (place == lines_.end()) return;
    qv::inTransaction(database(), [&] { stored::remove(stored::all({&*place, 1})); });
    lines_.erase(place);
    totals_ = totalsOf(lines_, rules);
    notes::write(*this);
}

void Draft::buildParts(Line& kitLine, const Number& quantity, bool taxed) {
    std::vector<Line> parts;
    ProPro rpp;
    rpp.codpro = kitLine.det.codpro;
    for (bool more = qv::first(rpp, ProPro::keyrpp01, 1); more; more = qv::next(rpp, ProPro::keyrpp01, 1)) {
        const auto before =
            std::ranges::find_if(kitLine.parts, [&](const Line& part) { return part.det.codpro == rpp.codpropro; });
        Line part = before == kitLine.parts.end() ? newLine() : *before;
        InventML inv;
        inv.codpro = rpp.codpropro;
        qv::getOrClear(inv);
        DetMovML& det = part.det;
        det.codpro = rpp.codpropro;
        det.descrip1 = inv.descrip1;
        det.componente = true;
        det.fhprodbase = kitLine.det.fechora;
        if (before == kitLine.parts.end()) det.codalent = kitLine.det.codalent;
        det.tiptran = "FAC";  // until the document is saved
        det.procesado = true;
        det.cantidad = rpp.cantidad * quantity;
        priceLine(det, inv, precio, rules);
        totalLine(det);
        SaleRules taxes = rules;
        taxes.formal = rules.formal || !taxed || rules.partTax == SaleRules::PartTax::none;
        completeLine(part, inv, pro.tipocli.str(), taxes);
        det.tipodet = det.precosuni ? plain : withoutPrice;
        if (inv.usaserial && !hasItsSerials(part)) det.tipodet = withoutSerials;
        parts.push_back(std::move(part));
    }
    kitLine.parts = std::move(parts);
}

bool Draft::holdsSerial(const DetMovML& det, const std::string& serial) const {
    return std::ranges::any_of(stored::all(lines_), [&](const Line* other) {
        return other->det.codpro == det.codpro && other->det.fechora != det.fechora &&
               std::ranges::count(other->serials, serial);
    });
}

/** A program can die between the commit and taking its note away: that document is saved, and is not offered. */
std::vector<Draft::Left> Draft::left() const {
    std::vector<Left> unfinished;
    for (Left& left : notes::left(kindOf(kind).tiptran)) {
        if (!storedDocument(left.control)) left.lines = static_cast<int>(stored::read(left.control).size());
        if (left.lines)
            unfinished.push_back(std::move(left));
        else
            notes::remove(left.control);
    }
    return unfinished;
}

void Draft::resume(const std::string& control) {
    begin();
    notes::read(control, *this);
    control_ = control;
    std::vector<Line> lines = stored::read(control);
    std::map<std::string, InventML> products = stored::products(stored::all(lines));
    notes::readSerials(control, lines);
    const auto restore = [&](Line& line) {
        const InventML& inv = products[line.det.codpro.str()];
        line.exempt = inv.exento;
        if (kindOf(kind).complete && inv.usaserial && line.det.tipodet == plain && !hasItsSerials(line))
            line.det.tipodet = withoutSerials;
    };
    for (Line& line : lines) {
        restore(line);
        std::ranges::for_each(line.parts, restore);
    }
    lines_ = std::move(lines);
    totals_ = totalsOf(lines_, rules);
    notes::write(*this);
}
