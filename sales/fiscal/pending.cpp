/*
 * Keeps a mark for each document still to be issued and lists the marked ones of one kind, by date
 * and then number. Marking or unmarking twice does no harm: markOf makes a row only if there is
 * none, and unmark passes over a missing one. Listing also tidies up, as it removes marks that no
 * longer stand for an invoice or return.
 */
#include "sales/fiscal/pending.h"

#include <algorithm>

#include "data/tables/cpdocuml.h"
#include "data/tables/detmovml.h"
#include "runtime/store/records.h"
#include "runtime/store/view.h"

namespace shop::sales {

namespace pending {
namespace {

/** Whether the document is still being written: another program of this station may be taking its payment. */
bool beingWritten(const PorEmitir& pem) {
    DetMovML det;
    det.control = pem.control;
    return qv::first(det, DetMovML::keydet01, 1);
}

}  // namespace

PorEmitir markOf(const std::string& control) {
    PorEmitir pem;
    pem.control = control;
    if (!qv::get(pem)) qv::insert(pem);
    return pem;
}

void mark(const std::string& control, std::uint8_t points) {
    PorEmitir pem = markOf(control);
    pem.puntos = points;
    qv::update(pem);
}

void unmark(const std::string& control) {
    PorEmitir pem;
    pem.control = control;
    if (qv::get(pem)) qv::remove(pem);
}

std::vector<PorEmitir> marks() {
    std::vector<PorEmitir> all;
    PorEmitir pem;
    for (qv::View rows(pem); rows.next();) all.push_back(pem);
    return all;
}

std::vector<Document> documents(SaleKind kind) {
    std::vector<Document> all;
    // marks() has read all rows beforehand, so removing one here does not disturb an open view.
    for (PorEmitir& pem : marks()) {
        CpdocuML cpd;
        cpd.control = pem.control;
        const auto is = [&](SaleKind some) { return cpd.tiptran == kindOf(some).tiptran; };
        // Without a header the mark stays as long as a line is stored under its control; removing
        // it then would lose a document whose payment is still being taken.
        const bool due = qv::get(cpd) ? is(SaleKind::invoice) || is(SaleKind::returned) : beingWritten(pem);
        if (!due)
            qv::remove(pem);
        else if (is(kind))
            all.push_back({cpd.control, cpd.numref, cpd.fecemis, cpd.nombre, cpd.montotot, pem.motivo});
    }
    std::ranges::sort(all, {}, [](const Document& one) { return std::pair(one.date, one.number.str()); });
    return all;
}

}  // namespace pending

}  // namespace shop::sales
