#include "data/documents/open_document.h"

#include <algorithm>
#include <utility>

#include "data/company/numbers.h"
#include "data/documents/line_store.h"
#include "data/products/serial_ledger.h"
#include "runtime/store/records.h"

namespace shop {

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
        const std::vector<Line> lines = lineStore::read(control);
        lineStore::remove(lineStore::all(lines));
    });
}

std::string editionOf(const recovery::Values& values) {
    const auto found = values.find("EDICION");
    return found == values.end() ? "" : found->second;
}

bool same(const Line& line, std::string_view fechora) { return line.det.fechora == fechora; }

}  // namespace

void OpenDocument::discard() {
    expectUnsaved();
    if (!lines_.empty() || perhapsOtherRows_) deleteRows(control_);
    ended();
}

void OpenDocument::forget(const std::string& control) {
    deleteRows(control);
    recovery::remove(control);
}

void OpenDocument::ended(bool asLast) {
    if (!control_.empty()) recovery::remove(control_, asLast ? lastKind() : noLastDocument);
    control_.clear();
    perhapsSaved_ = perhapsOtherRows_ = rowsDiffer_ = false;
    lines_.clear();
    linesChanged();
}

void OpenDocument::expectUnsaved() {
    if (perhapsSaved_ && storedDocument(control_))
        throw qv::DbError(qv::Fail::refused,
                          "Este documento se guardó antes de perderse la conexión.|Totalice para terminarlo.");
    perhapsSaved_ = false;
}

const std::string& OpenDocument::control() {
    if (!control_.empty()) return control_;
    stamps_.clear();  // keys tell the order of documents, so those of the last one are too old
    drawStamps(50);
    return control_ = stamp();
}

/**
 * Stamps are drawn many at once, since each drawing waits for the disk. They ascend, and lines are read in their
 * order.
 */
void OpenDocument::drawStamps(int count) {
    if (static_cast<int>(stamps_.size()) >= count) return;
    count = std::max(count, 20);
    std::vector<std::string> drawn = GETNUMCONTROL(count);
    if (!std::ranges::is_sorted(drawn)) drawn = GETNUMCONTROL(count);  // the counter began again
    stamps_.assign(drawn.begin(), drawn.end());
}

std::string OpenDocument::stamp() {
    drawStamps(1);
    std::string next = std::move(stamps_.front());
    stamps_.pop_front();
    return next;
}

const Line* OpenDocument::line(std::string_view fechora) const {
    const auto found = std::ranges::find_if(lines_, [&](const Line& line) { return same(line, fechora); });
    return found == lines_.end() ? nullptr : &*found;
}

Line OpenDocument::stampedLine() {
    Line line;
    line.det.prime();
    line.det.control = control();
    line.det.fhprodbase = line.det.fechora = stamp();
    return line;
}

void OpenDocument::noteChange() {
    linesChanged();
    recovery::writeHeader(control(), cpd, valuesToNote());
}

void OpenDocument::put(Line line) { put(std::vector<Line>{std::move(line)}); }

void OpenDocument::put(std::vector<Line> lines) {
    expectUnsaved();
    std::vector<const Line*> kept, newRows, oldParts;  // a line that is changed keeps its row, its parts do not
    std::vector<const Line*> replaced;
    for (const Line& line : lines) {
        const Line* before = this->line(line.det.fechora.str());
        (before ? kept : newRows).push_back(&line);
        for (const Line& part : line.parts) newRows.push_back(&part);
        if (before)
            for (const Line& part : before->parts) oldParts.push_back(&part);
        if (before) replaced.push_back(before);
    }
    replaced.insert(replaced.end(), oldParts.begin(), oldParts.end());
    // The note comes first: a program that dies now must leave no line that nobody is offered, and none without serials.
    if (lines_.empty()) recovery::writeHeader(control(), cpd, valuesToNote());
    recovery::writeSerials(control(), replaced, lineStore::all(lines));
    try {
        if (kept.empty() && newRows.size() == 1) {
            lineStore::addOne(*newRows.front());
        } else {
            qv::inTransaction(database(), [&] {
                lineStore::remove(oldParts);
                if (perhapsOtherRows_)
                    lineStore::remove(newRows);  // an attempt whose answer got lost may have stored them
                lineStore::rewrite(kept);
                lineStore::describe(kept);
                lineStore::add(newRows);
            });
        }
    } catch (...) {
        perhapsOtherRows_ = true;
        recovery::writeSerials(control(), lineStore::all(lines), replaced);
        throw;
    }
    for (Line& line : lines) {
        const auto place = std::ranges::find_if(lines_, [&](const Line& l) { return same(l, line.det.fechora.str()); });
        if (place == lines_.end())
            lines_.push_back(std::move(line));
        else
            *place = std::move(line);
    }
    noteChange();
}

void OpenDocument::remove(std::string_view fechora) {
    expectUnsaved();
    const auto place = std::ranges::find_if(lines_, [&](const Line& line) { return same(line, fechora); });
    if (place == lines_.end()) return;
    const bool before = std::exchange(perhapsOtherRows_, true);
    qv::inTransaction(database(), [&] { lineStore::remove(lineStore::all({&*place, 1})); });
    perhapsOtherRows_ = before;
    recovery::writeSerials(control(), lineStore::all({&*place, 1}), {});
    lines_.erase(place);
    noteChange();
}

std::unordered_set<std::string> OpenDocument::serialsBeside(const DetMovML& det) const {
    std::unordered_set<std::string> keys;
    for (const Line* other : lineStore::all(lines_))
        if (other->det.codpro == det.codpro && other->det.fechora != det.fechora)
            for (const std::string& serial : other->serials) keys.insert(serialKey(serial));
    return keys;
}

void OpenDocument::storeLines(std::span<const Line* const> lines) const {
    if (!perhapsOtherRows_)
        return rowsDiffer_ ? lineStore::rewrite(lines) : lineStore::rewriteAll(lines, lineStore::all(lines_));
    std::vector<Line> before;  // locked: after a plain read the server would hide what other stations store meanwhile
    for (const DetMovML& det : lineStore::lockLines(control_)) before.emplace_back().det = det;
    lineStore::remove(lineStore::all(before));
    lineStore::add(lines);
}

/**
 * A program or its computer can die before the note of a saved document is gone for good. That document is not offered,
 * but remembered as the last one. A window of the clinic or the gym notes the value EDICION, and is offered only the
 * documents that have the same.
 */
std::vector<recovery::Unfinished> OpenDocument::recoverable(CpdocuML* stored) const {
    std::vector<recovery::Unfinished> unfinished;
    for (recovery::Unfinished& left : recovery::unfinished(cpd.tiptran.str())) {
        if (CpdocuML header; editionOf(recovery::readHeader(left.control, header)) != editionOf(valuesToNote()))
            continue;
        CpdocuML saved;
        saved.control = left.control;
        const bool isSaved = qv::get(saved);
        if (!isSaved) left.lines = static_cast<int>(lineStore::read(left.control).size());
        if (left.lines) {
            unfinished.push_back(std::move(left));
            continue;
        }
        if (isSaved && stored && stored->control.str() < left.control) *stored = saved;
        const bool isLast = isSaved && saved.tiptran == cpd.tiptran && saved.tipreg == cpd.tipreg &&
                            lastDocument(lastKind()) < left.control;
        recovery::remove(left.control, isLast ? lastKind() : noLastDocument);
    }
    return unfinished;
}

void OpenDocument::recover(const std::string& control) {
    restoreValues(recovery::readHeader(control, cpd));
    std::vector<Line> lines = lineStore::read(control);
    std::map<std::string, InventML> products = lineStore::products(lineStore::all(lines));
    recovery::readSerials(control, lines);
    for (Line& line : lines) {
        restoreLine(line, products[line.det.codpro.str()]);
        for (Line& part : line.parts) restoreLine(part, products[part.det.codpro.str()]);
    }
    control_ = control;  // not before all is read, or a document that cannot be read is discarded with the next one
    perhapsOtherRows_ = true;  // what the dead program sent last may still arrive
    lines_ = std::move(lines);
    noteChange();
}

}  // namespace shop
