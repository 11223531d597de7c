/*
 * Carries out what a goods return changes beyond its own document: the party's account, the
 * source's balance, lines and serials, the month's figures, and the note and advance that follow.
 * The constructor splits the header's money into what lowers the source's balance and what becomes
 * an advance, and the later steps work from these two amounts. takeBack() must run before rows(),
 * since it locks and loads the source that the note is written on. papersOfReturn() finds those
 * rows again through the CONTROLDEV that nameReturn() puts in them.
 */
#include "sales/core/return_effects.h"

#include <algorithm>
#include <map>

#include "data/company/numbers.h"
#include "data/documents/header.h"
#include "data/documents/kinds.h"
#include "data/documents/line_store.h"
#include "data/documents/remaining_amounts.h"
#include "data/products/serial_ledger.h"
#include "data/products/statistics.h"
#include "runtime/store/unread_writes.h"
#include "runtime/store/view.h"
#include "sales/core/account.h"
#include "sales/core/goods_return.h"
#include "sales/core/settlements.h"

using qv::Number;

namespace shop::sales {

namespace {

[[noreturn]] void refuseChangedLine(const DetMovML& det) {
    throw SourceChanged("Otra estación devolvió o facturó el producto " + det.codpro.str() +
                        " de este documento.|No se guardó nada: revise las cantidades y totalice de nuevo.");
}

/** What the rows of a return share with its header. Those of a "?" party were typed into that. */
void takeIdentity(ProCliML& party, const CpdocuML& header) {
    party.nombre = header.nombre;
    party.rif = header.rif;
    party.direcc1 = header.direccion;
}
void nameReturn(CpdocuML& row, const CpdocuML& header) {
    row.descrip1 = header.descrip1;
    row.codven = header.codven;
    row.controldev = header.control;
}

}  // namespace

ReturnEffects::ReturnEffects(const Draft& draft, const CpdocuML& header) : draft_(draft), kind_(kindOf(draft.kind)) {
    // A kind without figures moves no money, so both amounts keep their defaults and the check
    // below does not apply.
    if (!kind_.figures) return;
    advance_ = header.montosal;
    const Number inMoney = header.montotot - header.montoretimp - header.montoret;
    const Number paidOut = header.montopagf - header.montoret, owed = std::max<Number>(draft.sourceBalance, 0);
    lowered_ = inMoney - paidOut - advance_;
    // The source's debt is settled first, and only the rest may be paid out or kept as an advance.
    // With 116 in money, 50 owed, 40 paid out and an advance of 26, 116 - 40 - 26 = 50 equals
    // min(50, 116) and passes; an advance of 20 would leave 56 and be refused.
    if (paidOut < 0 || advance_ < 0 || lowered_ != std::min(owed, inMoney))
        throw qv::DbError(qv::Fail::refused, "El total del documento cambió. Totalice de nuevo la operación.");
}

bool ReturnEffects::ofCustomer() const { return kind_.side == docSide::customer; }

void ReturnEffects::takeBack(const ProCliML& party) {
    if (kind_.figures) moveTotals(party);
    lockSource();
    // The checks after this can still throw when the lines have already been adjusted, so the
    // caller must roll its transaction back on an exception.
    source_.devuelta = markLines();
    if (kind_.figures && source_.montosal != draft_.sourceBalance)
        throw SourceChanged("El saldo de la factura " + source_.numref.str() +
                            " cambió en otra estación.|No se guardó nada: revise la distribución y grabe de nuevo.");
    if (draft_.sourceLeft && RemainingAmounts({&source_, 1}, RemainingAmounts::locked).of(source_) != draft_.sourceLeft)
        throw SourceChanged("Otra estación devolvió o acreditó una parte de la factura " + source_.numref.str() +
                            ".|No se guardó nada: revise el total y grabe de nuevo.");
    markSerials();
    // A copy, so that source_ keeps the balance and counter as locked for the note in rows(). The
    // balance goes as a difference of -lowered_, and TOTCONTADOR rises by one only if there is a
    // note to write.
    CpdocuML changed = source_;
    changed.totcontador += lowered_ ? 1 : 0;
    if (lowered_ || changed.devuelta)
        qv::adjustUnread(
            {{&changed, {{changed.montosal, -Number(lowered_)}}, {changed.devuelta, changed.totcontador}}});
}

void ReturnEffects::moveTotals(const ProCliML& party) const {
    AccountChange change{.advances = advance_};
    (ofCustomer() ? change.credits : change.debits) = lowered_;
    // The date of the last credit, or of the last debit for a supplier, moves only if the balance
    // is lowered; an advance alone leaves it.
    if (lowered_) (ofCustomer() ? change.lastCredit : change.lastDebit) = draft_.cpd.fecemis;
    moveAccount(party, change);
}

void ReturnEffects::lockSource() {
    const std::string control[] = {draft_.cpd.controldev.str()};
    const std::vector<CpdocuML> found = lockDocuments(control);
    if (found.empty()) throw qv::DbError(qv::Fail::refused, "El documento que se devuelve ya no existe.");
    source_ = found.front();
}

/**
 * Returns whether nothing of the source is left. A line must be exactly as it was read, since the amounts of the return
 * depend on what had come back before.
 */
bool ReturnEffects::markLines() const {
    std::vector<DetMovML> sold = lineStore::lockLines(source_.control.str());
    std::map<std::string, DetMovML*> byStamp;
    // A line of the return names its source line by stamp: its FHIMPORTAR is the FECHORA there.
    // The map and `changes` point into `sold`, which must not be resized before adjustUnread() is
    // done.
    for (DetMovML& det : sold) byStamp[std::string(qv::clip(det.fechora.str()))] = &det;
    std::vector<qv::Adjustment> changes;
    const auto soldAs = [&](const Line& line) -> DetMovML& {
        const auto found = byStamp.find(std::string(qv::clip(line.det.fhimportar.str())));
        if (found == byStamp.end()) refuseChangedLine(line.det);
        return *found->second;
    };
    const auto mark = [&](const Line& line, bool whole) {
        DetMovML& det = soldAs(line);
        det.devuelta = whole;
        changes.push_back({&det, {{det.cantidaddev, line.det.cantidad}}, {det.devuelta}});
    };
    for (const Line& line : draft_.lines()) {
        const Number pending = pendingReturn(soldAs(line), kind_);
        // With 6 pending when read and 6 now, returning 6 marks the line as whole and returning 2
        // does not. If another return took 1 in between, 5 differs from 6 and even a return of 2
        // is refused. Parts follow the flag of their main line.
        if (pending != line.pendingInSource || line.det.cantidad > pending) refuseChangedLine(line.det);
        mark(line, line.det.cantidad == pending);
        for (const Line& part : line.parts) mark(part, line.det.cantidad == pending);
    }
    const bool nothingLeft =
        std::ranges::none_of(sold, [&](const DetMovML& det) { return !det.componente && pendingReturn(det, kind_); });
    qv::adjustUnread(std::move(changes));
    return nothingLeft;
}

void ReturnEffects::markSerials() const {
    const std::vector<const Line*> lines = lineStore::all(draft_.lines());
    if (std::ranges::all_of(lines, [](const Line* line) { return line->serials.empty(); })) return;
    std::vector<DetSeriales> sold = lineStore::lockSerials(source_.control.str());
    std::map<std::pair<std::string, std::string>, DetSeriales*> byName;
    for (DetSeriales& des : sold) byName[{qv::upper(des.codpro.str()), serialKey(des.serial.str())}] = &des;
    std::vector<qv::Adjustment> changes;
    for (const Line* line : lines)
        for (const std::string& serial : line->serials) {
            // A serial that the source does not have gives a null pointer here and is refused.
            // DEVUELTA is set in memory at once, so a serial named twice in one return is refused
            // the second time.
            DetSeriales* const des = byName[{qv::upper(line->det.codpro.str()), serialKey(serial)}];
            if (!des || des->devuelta) refuseChangedLine(line->det);
            des->devuelta = true;
            changes.push_back({des, {}, {des->devuelta}});
        }
    qv::adjustUnread(std::move(changes));
}

/** All that was not paid out is the credit part, and the balance lowered counts as paid. */
void ReturnEffects::addFigures(const CpdocuML& header) const {
    CpdocuML counted = header;
    counted.montosal += lowered_;
    // figuresOf() has to see the raised balance: an advance of 26 and 50 lowered make 76. The 50
    // joins the paid figure only afterwards.
    PartyFigures figures = figuresOf(counted);
    figures.paid += lowered_;
    EstadisticaProCli(figures);
}

std::size_t ReturnEffects::rowCount() const { return (lowered_ ? 1u : 0u) + (advance_ ? 1u : 0u); }

std::vector<CpdocuML> ReturnEffects::rows(const CpdocuML& header, ProCliML party,
                                          std::span<const std::string> keys) const {
    takeIdentity(party, header);
    std::vector<CpdocuML> rows;
    if (lowered_) {
        // A customer's note takes the number of the return itself; only a supplier's draws one
        // from a counter.
        const std::string number =
            ofCustomer() ? header.numref.str() : sixDigits(nextNumber(&ParameML::nro_nd_dev_compras));
        CpdocuML& note = rows.emplace_back(creditNoteRow(source_, party, lowered_, number, WrittenBy::of(header)));
        note.control = keys.front();
        note.tipodoc = noteOfReturn;
        note.afectalibro = true;
        if (!ofCustomer()) {
            note.tiptran = docKind::debitOnInvoice;
            note.descrip2 = "N/D a factura " + source_.numref.str();
        }
        nameReturn(note, header);
    }
    // With two rows the note has the first key and the advance the last, so `keys` must hold as
    // many as rowCount() says, or both would share one.
    if (advance_) rows.push_back(advanceOfReturn(header, party, keys.back()));
    return rows;
}

CpdocuML advanceOfReturn(const CpdocuML& header, ProCliML party, const std::string& key) {
    const bool ofCustomer = party.tipreg == docSide::customer;
    takeIdentity(party, header);
    const std::string number = sixDigits(nextNumber(ofCustomer ? &ParameML::nroininc : &ParameML::nroinind));
    CpdocuML advance = advanceRow(party, header.montosal, number, WrittenBy::of(header));
    advance.control = advance.controldoc = key;
    if (!ofCustomer) advance.descrip2 = "N/D pago anticipado ";
    nameReturn(advance, header);
    return advance;
}

std::vector<std::string> papersOfReturn(const CpdocuML& header) {
    std::vector<std::string> papers;
    if (header.tiptran != docKind::invoiceReturn) return papers;
    CpdocuML row;
    const auto add = [&](qv::View& rows) {
        for (rows.only(row.controldev, header.control.str()).need({row.control}); rows.next();)
            papers.push_back(row.control.str());
    };
    // Both views fill the same `row`, so the notes are read to their end before the advances
    // start.
    qv::View notes(row, CpdocuML::keycpd11), advances(row, CpdocuML::keycpd03);
    // This is the constructor's sum, in which MONTORET cancels out: 116 against 0 + 40 + 26 leaves
    // 50 that lowered the source, so there is a note to look for.
    if (header.montotot != header.montoretimp + header.montopagf + header.montosal)
        add(notes.only(row.controldoc, header.controldev.str()));
    advances.only(row.tipreg, docSide::customer).only(row.codigo, header.codigo.str());
    if (header.montosal && header.tipreg == docSide::customer)
        add(advances.only(row.tiptran, docKind::customerAdvance));
    return papers;
}

}  // namespace shop::sales
