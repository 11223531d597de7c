#include "data/company/company.h"
#include "data/company/session.h"
#include "sales/core/vat.h"
#include "sales/document.h"

using namespace ui;

/** The list is entered with a complete header, and then the first line is offered. */
void SaleWindow::enterList() {
    if (!headerComplete() || std::exchange(started_, true)) return;
    if (cpd_.nrosiniestro.empty() || cpd_.nrosiniestro == claimTaken_)
        w_.post(*add_);  // after this event, so that sales do not pile up inside each other
    else
        addClaim();
}

/** Without offering a first line. */
void SaleWindow::stayOnList() {
    started_ = true;
    w_.focus(*list_);
}

bool SaleWindow::roomFor(int more) {
    const int most = dct->canmaxitem;
    if (!most || !invoice() || draft_.totals().lines + more <= most) return true;
    message("No puede exceder la cantidad máxima de items, configurada para el usuario.|Cantidad máxima = " +
            std::to_string(most));
    return false;
}

/** One line after the other, until the form is left. Giving up a line does not lose what was scanned after it. */
void SaleWindow::add() {
    if (!headerComplete()) return;
    stayOnList();
    LineEnd end = LineEnd::stored;
    while ((end == LineEnd::stored || !habits_.scans.empty()) && w_.open() && roomFor(1)) {
        Line line = draft_.newLine();
        entering_ = true;
        end = MovimientoINFO_Frm(Request::Insert, draft_, std::move(line), habits_);
        entering_ = false;
        if (end == LineEnd::stored) linesChanged(-1);
    }
    habits_.scans.clear();  // of those over the limit, which was told
    if (!rows_.empty() && (end == LineEnd::totals || end == LineEnd::otherTotals)) total(end == LineEnd::otherTotals);
}

const Line* SaleWindow::current() const { return list_->any() ? draft_.line(row_.fechora.str()) : nullptr; }

/** A product that is scanned on the list begins a new line. False: it is a text to look for. */
bool SaleWindow::scanned(const std::string& text, bool fast) {
    if (!looksLikeBarcode(text, fast) && !(fast && productScanned(text, forms::usual, habits_))) return false;
    habits_.scans.push_back(text);
    sought_.clear();
    add();
    return true;
}

void SaleWindow::change() {
    const Line* line = current();
    if (!dct->facput && line && MovimientoINFO_Frm(Request::Change, draft_, *line, habits_) == LineEnd::stored)
        linesChanged(list_->row());
    backToWork();
}

void SaleWindow::remove() {
    const Line* line = current();
    if (!dct->facdel && line && ask("¿Desea borrar " + line->det.descrip1.str() + "?")) {
        const int row = list_->row();
        MovimientoINFO_Frm(Request::Delete, draft_, *line, habits_);
        linesChanged(std::max(0, row - 1));
    }
    backToWork();
}

void SaleWindow::linesChanged(int row) {
    rows_.clear();
    for (const Line& line : draft_.lines()) rows_.push_back(line.det);
    sought_.clear();
    list_->reload();
    list_->go(row);
}

// Totals

/** Esc on the list: on to the totals, or without lines back to where a document begins. */
void SaleWindow::escape(bool other) {
    if (!rows_.empty()) return total(other);
    user_.customer ? goTo(customer) : closeUnasked();
}

bool SaleWindow::readyForTotals() {
    const Totals& totals = draft_.totals();
    const bool handsOver = kindOf(draft_.kind).complete;
    if (handsOver && (totals.missingSerials || totals.missingPrices)) {
        message(totals.missingSerials ? "Existen productos a los cuales no se le han asignados los seriales."
                                      : "Existen productos a los cuales no se le han asignado precio.",
                Icon::warning, "Mensaje de Advertencias");
        return false;
    }
    if (!roomFor(0) || !overdueAccepted()) return false;
    if (dct->advexistencias && handsOver)
        if (const std::string code = shortProduct(draft_); !code.empty())
            message("Las existencias del producto " + code + " son menores que el total de lo facturado.");
    if (!draft_.rules.service.empty() && totals.automaticServices != 1 && company().codproale)
        message(totals.automaticServices ? "Advertencia: se agregó el servicio automático más de una vez."
                                         : "Advertencia: no ha agregado el servicio automático.",
                Icon::warning, "Mensaje de advertencia");
    return totals.unknownRate.empty() ||
           ask("El impuesto de " + totals.unknownRate +
               " no es una tasa de esta estación, y no se cobraría.|¿Desea totalizar de todas formas?");
}

bool SaleWindow::worthTotals() {
    if (draft_.totals().gross > 0 || kindOf(draft_.kind).worthNothing) return true;
    if (mayDiscard()) startAgain();
    return false;
}

/** `other`: the totals window that is not the user's usual one. */
void SaleWindow::total(bool other) {
    if (rows_.empty()) return user_.customer ? goTo(customer) : backToWork();
    stayOnList();
    if (!headerComplete() || !readyForTotals() || !worthTotals()) return;
    const bool shortWindow = invoice() && dct->acc_totalcorto_fac != other;
    ReducedVat reduced(draft_, shortWindow);
    if (reduced.offered() && ask("¿Paga factura con medios electrónicos?", false, "Mensaje al usuario"))
        reduced.apply();
    after_.totalling();
    if (const SaleEnd end = shortWindow ? Totalfaccorto(draft_) : TotalFac(draft_)) finished(end);
}

/** The sale is saved: whatever fails after it, the next one begins. */
void SaleWindow::finished(const SaleEnd& end) {
    linesChanged(-1);
    try {
        after_.saved(end);
    } catch (const std::exception& error) { message(error.what(), Icon::error); }
    startAgain();
}
