#include "data/company/session.h"
#include "sales/core/line_checks.h"
#include "sales/window/sale_window.h"

using namespace ui;

namespace shop::sales::window {

/** The list is entered with a complete header, and then the first line is offered. */
void SaleWindow::enterList() {
    if (!ensureHeader() || (stage_ >= Stage::lines && sale_.habits.scans.empty())) return;
    stage_ = Stage::lines;
    draft_.control();  // if that fails after a save, the user learns that the last document is stored
    if (cpd_.nrosiniestro.empty() || cpd_.nrosiniestro == claimTaken_)
        w_.post(*add_);  // after this event, so that sales do not pile up inside each other
    else
        addClaim();
}

/** Puts the focus on the list without offering a first line. */
void SaleWindow::stayOnList() {
    stage_ = std::max(stage_, Stage::lines);
    w_.focus(*list_);
}

void SaleWindow::add() {
    if (!ensureHeader()) return;
    stayOnList();
    const LineEnd end = sale_.addLines();
    if (!rows_.empty() && (end == LineEnd::totals || end == LineEnd::otherTotals)) total(end == LineEnd::otherTotals);
}

LineEnd SaleWindow::editLine(Request request, Line line) {
    const struct Restore {  // also after a failure of the database
        SaleWindow& window;
        Stage stage;
        ~Restore() {
            window.stage_ = stage;
            window.lineFormOpen_ = false;
        }
    } restore{*this, stage_};
    if (request == Request::Insert) stage_ = Stage::typingLine;
    lineFormOpen_ = true;
    const auto form = sellsTelephones() ? MovimientoINFO_TELEFONO_Frm : MovimientoINFO_Frm;
    const LineEnd end = form(request, draft_, std::move(line), sale_.habits);
    if (request == Request::Change && end == LineEnd::totals) w_.post(*total_);
    return end;
}

const Line* SaleWindow::currentLine() const { return list_->any() ? draft_.line(row_.fechora.str()) : nullptr; }

bool SaleWindow::namesProduct(const std::string& scan) const {
    return productScanned(scan, (sellsTelephones() ? forms::telephone : forms::usual).search(), sale_.habits)
        .has_value();
}

/** A product that is scanned or typed on the list begins a new line. False: it is a text to look for. */
bool SaleWindow::scanned(const std::string& text, bool fast) {
    const Line* const line = currentLine();
    const auto isProduct = [&] { return namesProduct(text); };
    if (!meansProduct(text, fast, isProduct, line ? line->det.codpro.str() : "", line ? line->det.descrip1.str() : ""))
        return false;
    addScanned(sale_.habits, text, [this] {
        sought_.clear();
        add();
    });
    return true;
}

void SaleWindow::showLines(int row) {
    rows_.clear();
    for (const Line& line : draft_.lines()) rows_.push_back(line.det);
    sought_.clear();
    list_->reload();
    list_->go(row);
}

// Totals

/** Esc on the list goes on to the totals. Without lines it leads back to the customer. */
void SaleWindow::escape(bool other) {
    if (!rows_.empty()) return total(other);
    if (user_.customer)
        goTo(customer);
    else
        closeUnasked();
}

bool SaleWindow::confirmTotals() {
    if (!ensureOverdueAccepted()) return false;
    if (!kind_.automaticService) return true;
    if (const qv::Verdict service = checkAutomaticService(draft_); service.refused())
        message(service.why(), Icon::warning, "Mensaje de advertencia");
    return true;
}

/** Opens the totals. `other` means the totals window that is not the user's usual one. */
void SaleWindow::total(bool other) {
    if (rows_.empty()) return user_.customer ? goTo(customer) : backToWork();
    stayOnList();
    sale_.total({.shortWindow = invoice() && dct->acc_totalcorto_fac != other,
                 .wayToFull = dct->acc_totalcorto_fac ? "[Shift] + [Esc]" : "[Esc]"});
}

}  // namespace shop::sales::window
