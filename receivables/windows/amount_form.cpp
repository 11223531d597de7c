/*
 * Asks how much of one document's balance is meant, in one dialog shared by two callers.
 * PagarDetalle_Frm reads the document again before asking, while ProgramadorCxc_Frm fills the item
 * from the row it was given. Both let the dialog edit a local item and copy the result back only
 * after acceptance, so cancelling leaves the caller's data as it was.
 */
#include "receivables/windows/procedures.h"
#include "receivables/windows/shared_fields.h"
#include "runtime/store/records.h"

using namespace ui;

namespace shop::receivables {

namespace {

struct AmountForm {
    const char *name, *caption;
    std::optional<Money> advances;  // shown where the amount is about to be paid
    bool offersAll;                 // has the button that takes the whole balance
};

/** How much of one document's balance is meant. */
bool askAmount(OpenItem& item, AmountForm form) {
    // The entry writes straight into item.montopag, also when the dialog is later cancelled, hence
    // the local items in the callers.
    Window w("Monto transacción", form.name);
    w.arrowsMove();
    w.group();
    w.text("Documento:", item.tiptran).size(amountWidth);
    w.text("Número:", item.numref).size(amountWidth);
    w.text("Emisión:", item.fecemis, "d06");
    w.text("Vencimiento:", item.fecvenc, "d06");
    w.group();
    w.text("Saldo:", item.montosal, money).size(amountWidth);
    if (form.advances) w.text("Anticipo disponible:", *form.advances, money).size(amountWidth);
    Control& amount = w.entry(form.caption, item.montopag, money).size(amountWidth).tip("Monto Pagado");
    onBack(amount, [&] { w.close(); });
    Control& accept = w.ok("&Aceptar").selected([&] {
        // The amount is checked when the accept button takes the focus. A refused amount is
        // replaced by the whole balance: if 150 is refused against a balance of 100, the entry
        // shows 100.
        if (!w.passes({checkMarkedAmount(item.montopag, item.montosal), item.montopag})) item.montopag = item.montosal;
    });
    const auto takeAll = [&] {
        item.montopag = item.montosal;
        w.focus(accept);
    };
    if (form.offersAll) w.command("&Todo", takeAll);
    w.cancel("&Salir");
    return w.run();
}

}  // namespace

bool PagarDetalle_Frm(OpenItem& item, Money advances) {
    CpdocuML document;
    document.control = item.control;
    if (!qv::get(document)) {
        message("Error: Leyendo archivo de documentos. Error : El documento ya no existe.", Icon::error);
        return false;
    }
    // An earlier mark is kept only if it still fits the balance just read. With a balance of 50, a
    // mark of 30 stays 30, while a mark of 80 or of zero becomes 50.
    const bool marked = item.montopag && item.montopag <= document.montosal;
    OpenItem present = openItem(document, marked ? item.montopag : document.montosal);
    if (!askAmount(present, {"PagarDetalle_Frm", "Monto:", advances, false})) return false;
    item = present;
    return true;
}

bool ProgramadorCxc_Frm(const AgedBalance& row, Money& amount) {
    OpenItem item;
    item.tiptran = row.tiptran;
    item.numref = row.numref;
    item.fecemis = row.fecemis;
    item.fecvenc = row.fecvenc;
    item.montosal = row.montosal;
    item.montopag = amount;
    // The amount passed in is offered as it stands, and an empty advances value leaves out the
    // line for available advances.
    if (!askAmount(item, {"ProgramadorCxc_Frm", "Monto a cobrar:", std::nullopt, true})) return false;
    amount = item.montopag;
    return true;
}

}  // namespace shop::receivables
