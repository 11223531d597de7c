/*
 * Two small dialogs around a customer's documents. The first lets an authorised user edit the
 * descriptive fields of one document and writes the row when the form is saved; the second shows a
 * set of account totals converted to the second currency and writes nothing.
 */
#include "data/company/session.h"
#include "data/products/prices.h"
#include "receivables/windows/procedures.h"
#include "receivables/windows/shared_fields.h"
#include "runtime/store/rows.h"
#include "runtime/windows/browse.h"

using namespace ui;

namespace shop::receivables {

bool CambiaDescripcionCxC_FRM(Request request, CpdocuML& cpd) {
    if (!dct->modifdescxc) {
        message("Ud. no tiene autorización para modificar descripciones de documentos.");
        return false;
    }
    if (request == Request::Insert || request == Request::Delete) {
        message("Aquí no se agregan ni se borran documentos.");
        return false;
    }
    bool changed = false;
    Form w("Modificar", request, cpd);
    w.tab("&Cambio de descripción");
    w.group();
    w.text("Número:", cpd.numref).size(120);
    w.text("", cpd.tiptran).beside();
    w.entry("Descripción:", cpd.descrip1).size(420);
    w.entry(" ", cpd.descrip2).size(420);
    w.entry("Com. fiscal:", cpd.com_fiscal, "n08b");
    w.tab("");
    w.save("&Aceptar", [&] {
        // The save handler runs inside run(), so changed is set before the return below reads it.
        // A form opened for any request but Change, or one without changed columns, leaves it
        // false and skips the update, and the caller then gets false even though the form was
        // accepted.
        changed = request == Request::Change && !qv::rows::changedColumns(cpd).empty();
        if (changed) qv::update(cpd);
    });
    w.leaves("&Salir").asksToLeave();
    return w.run() && changed;
}

void Saldos_CXC_BC(const AccountTotals& totals) {
    // Each total is converted by itself, and the customer balance is not added up again from the
    // converted parts.
    AccountTotals converted{inSecondCurrency(totals.debits), inSecondCurrency(totals.credits),
                            inSecondCurrency(totals.movements), inSecondCurrency(totals.advances),
                            inSecondCurrency(totals.customer)};
    Window w("Saldos otra moneda");
    w.group("Saldos en " + dct->nombremoneda);
    w.text("Débitos:", converted.debits, balancePicture);
    w.text("Créditos:", converted.credits, balancePicture);
    w.text("Saldo movimiento:", converted.movements, balancePicture);
    w.text("Anticipos:", converted.advances, balancePicture);
    w.total("Saldo cliente:", converted.customer, balancePicture).size(220);
    w.cancel("&Salir").main();
    w.run();
}

}  // namespace shop::receivables
