#include "data/company/company.h"
#include "data/lookups/lookups.h"
#include "sales/core/vat.h"
#include "sales/document.h"

using namespace ui;

namespace {

constexpr auto warning = "Mensaje de Advertencia", confirm = "Mensaje de Confirmación";

}  // namespace

/** The list is entered with a complete header, and then the first line is offered. */
void SaleWindow::enterList() {
    if (!headerComplete()) return;
    if (cpd_.codven.empty()) {
        if (!SelectVendedor(Request::Select, ven_)) return w_.focus(*seller_);
        cpd_.codven = ven_.codven;
    }
    if (cpd_.codalent.empty()) {
        if (!SelectDepostio(Request::Select, alm_)) return w_.focus(*warehouse_);
        cpd_.codalent = alm_.codigo;
    }
    if (started_) return;
    started_ = true;
    if (cpd_.nrosiniestro.empty())
        add();
    else
        addClaim();
}

bool SaleWindow::roomForLine() {
    const int most = dct->canmaxitem;
    if (!most || !invoice() || draft_.totals().lines < most) return true;
    message("No puede exceder la cantidad máxima de items, configurada para el usuario.|Cantidad máxima = " +
                std::to_string(most),
            Icon::warning, warning);
    w_.focus(*list_);
    return false;
}

/** One line after the other, until the form is left. */
void SaleWindow::add() {
    if (!headerComplete()) return;
    started_ = true;
    LineEnd end = LineEnd::stored;
    while (end == LineEnd::stored) {
        if (!roomForLine()) return;
        end = MovimientoINFO_Frm(Request::Insert, draft_, draft_.newLine(), habits_);
        if (end == LineEnd::stored) linesChanged(-1);
    }
    w_.focus(*list_);
    if (end == LineEnd::left) return;
    total(end == LineEnd::otherTotals);
}

const Line* SaleWindow::current() const { return list_->any() ? draft_.line(row_.fechora.str()) : nullptr; }

void SaleWindow::change() {
    const Line* line = current();
    if (dct->facput || !line) return;
    const int row = list_->row();
    if (MovimientoINFO_Frm(Request::Change, draft_, *line, habits_) == LineEnd::stored) linesChanged(row);
}

void SaleWindow::remove() {
    const Line* line = current();
    if (dct->facdel || !line) return;
    if (!ask("¿Desea borrar " + line->det.descrip1.str() + "?", false, confirm)) return;
    const int row = list_->row();
    draft_.remove(row_.fechora.str());
    linesChanged(std::max(0, row - 1));
}

void SaleWindow::linesChanged(int row) {
    rows_.clear();
    for (const Line& line : draft_.lines()) rows_.push_back(line.det);
    list_->reload();
    list_->go(row);
}

// Totals

bool SaleWindow::readyForTotals() {
    const Totals& totals = draft_.totals();
    const bool delivers = invoice() || draft_.kind == SaleKind::deliveryNote;
    std::string missing;
    if (delivers && totals.missingSerials)
        missing = "Existen productos a los cuales no se le han asignados los seriales.";
    else if (invoice() && totals.missingPrices)
        missing = "Existen productos a los cuales no se le han asignado precio.";
    if (!missing.empty()) return message(missing, Icon::warning, "Mensaje de Advertencias"), false;
    if (dct->advexistencias && delivers)
        if (const std::string code = shortProduct(draft_); !code.empty())
            message("Las existencias del producto " + code + " son menores que el total de lo facturado.",
                    Icon::warning, warning);
    const ParameML par = company();
    if (!par.codpro.empty() && par.codproale && totals.automaticServices != 1)
        message(totals.automaticServices ? "Advertencia: se agregó el servicio automático más de una vez."
                                         : "Advertencia: no ha agregado el servicio automático.",
                Icon::warning, "Mensaje de advertencia");
    return totals.unknownRate.empty() ||
           ask("El impuesto de " + totals.unknownRate +
                   " no es una tasa de esta estación, y no se cobraría.|¿Desea totalizar de todas formas?",
               false, confirm);
}

bool SaleWindow::worthTotals() {
    if (draft_.totals().gross > 0 || kindOf(draft_.kind).worthNothing) return true;
    if (ask("¿Desea anular la carga de esta transacción?", false, confirm)) startAgain();
    return false;
}

/** `other`: the totals window that is not the user's usual one. */
void SaleWindow::total(bool other) {
    if (rows_.empty()) return user_.customer ? w_.focus(*code_) : w_.close();
    w_.focus(*list_);
    if (!headerComplete() || !readyForTotals() || !worthTotals()) return;
    ReducedVat reduced(draft_);
    if (reduced.offered() && ask("¿Paga factura con medios electrónicos?", false, confirm)) reduced.apply();
    after_.totalling();
    const bool shortWindow = invoice() && dct->acc_totalcorto_fac != other;
    if (const SaleEnd end = shortWindow ? Totalfaccorto(draft_) : TotalFac(draft_)) finished(end);
}

void SaleWindow::finished(const SaleEnd& end) {
    linesChanged(-1);
    after_.saved(end);
    startAgain();
}

/** The customer's field begins the next document; where he is fixed, nothing has to be typed for it. */
void SaleWindow::startAgain() {
    draft_.discard();
    linesChanged(-1);
    if (user_.customer)
        w_.focus(*code_);
    else
        nextDocument();
}
