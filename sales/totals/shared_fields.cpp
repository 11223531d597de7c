/*
 * Supplies the payment windows with wired fields, with checks that tell the user what is wrong,
 * and with the totals for the pole display. The handlers set here run after the function has
 * returned and hold references, so the window, draft and payment passed in must outlive them.
 */
#include "sales/totals/shared_fields.h"

#include <algorithm>
#include <tuple>

#include "data/company/period.h"
#include "data/company/processing_date.h"
#include "data/company/session.h"
#include "data/devices/pole_display.h"
#include "data/documents/header.h"
#include "runtime/values/picture.h"
#include "runtime/windows/scanner.h"
#include "runtime/windows/window_options.h"

using namespace ui;

namespace shop::sales {

namespace paying {

void onBack(Control& control, const std::function<void()>& handler) {
    for (const int key : {key::Up, key::BackTab, key::Esc}) control.on(key, handler);
}

Control& percentBeside(Window& w, qv::Variable percent) {
    return w.text("").beside().size(80).tone(Tone::muted).captionFrom([percent] {
        return percent.empty() ? "" : qv::show(percent.read(), "n8.2") + " %";
    });
}

Control& discountEntry(Window& w, Draft& draft, Payment& payment) {
    Control& field =
        amountAsText(w.entry(draft.rules.payer ? "Monto paciente:" : "Descuento global:", payment.montodes, "s20"));
    field.size(amountWidth).tip("10 es un monto, 10% un porcentaje").touched().enable(dct->actdesctoglobal);
    // An offer that leaves the total as it was does not rewrite the pole display.
    field.selected([&] {
        const Money before = draft.cpd.montotot;
        payment.offerDiscount();
        if (draft.cpd.montotot != before) showTotal(draft.cpd);
    });
    field.accepted([&] {
        if (w.passes({payment.discountTyped(), payment.montodes})) showTotal(draft.cpd);
    });
    onBack(field, [&w] { w.close(); });
    percentBeside(w, draft.cpd.pordes);
    return field;
}

bool ensureCustomerCredit(const Draft& draft, const Payment& payment) {
    // Above the limit, Limite() is called with what is owed; a customer without credit gets the
    // message and, where one is stored, his alert. Both cases return false.
    const Payment::Credit credit = payment.credit();
    if (credit == Payment::Credit::aboveLimit) Limite(draft.pro, payment.owed());
    if (credit == Payment::Credit::customerHasNone) {
        message("No hay autorización para otorgar crédito al cliente.");
        if (!draft.pro.mensafacturar.empty())
            message("Alerta: " + draft.pro.mensafacturar.str(), Icon::warning, "Mensaje de Alerta");
    }
    return credit == Payment::Credit::fine;
}

// A station set to 0 copies still allows 1.
std::uint8_t mostCopies(bool mayReprint) { return mayReprint ? 99 : std::max<std::uint8_t>(1, glo->copias); }

void limitCopies(Window& w, Control& entry, std::uint8_t& copies, bool mayReprint) {
    entry.accepted([&w, &copies, mayReprint] {
        const std::uint8_t most = mostCopies(mayReprint);
        if (copies <= most) return;
        // The number is lowered before the message, so the result of passes() is not needed.
        copies = most;
        std::ignore = w.passes({"Ud. no está autorizado para reimprimir: puede indicar hasta " + std::to_string(most) +
                                    (most == 1 ? " copia." : " copias."),
                                copies});
    });
}

/** The next customer's products begin his own sale as soon as this one is saved. */
bool goesOnSelling(Window& w) {
    // Without waiting scans nothing is asked. After a yes the window is already closing, so the
    // caller must return at once without saving.
    const int scans = waitingScans();
    if (!scans) return false;
    const std::string read =
        scans == 1 ? "Se leyó 1 producto durante el cobro. ¿Es de este cliente?"
                   : "Se leyeron " + std::to_string(scans) + " productos durante el cobro. ¿Son de este cliente?";
    if (!askInHaste(read, {.escape = 1})) return false;
    w.close();
    return true;
}

bool inPeriod(qv::Date& issued, const char* what) {
    const qv::Verdict verdict = checkIssueDate(issued, what);
    if (verdict.ok()) return true;
    // The document takes over the processing date as it stands after offerNewDay(), and that date
    // still has to lie in the open period.
    if (issued == dct->fechaproceso && offerNewDay()) {  // the next month was opened while the document was written
        issued = dct->fechaproceso;
        return isInOpenPeriod(issued);
    }
    message(verdict.why());
    // The date is reset on a refusal too, so the caller finds it changed.
    issued = dct->fechaproceso;
    return false;
}

void showTotal(const CpdocuML& cpd) { showCustomer(cpd.montotot, " *** T O T A L *** "); }

void showChange(const CpdocuML& cpd) {
    // Without change the display keeps what it showed.
    if (cpd.cambio) showCustomer(cpd.cambio, " ***   CAMBIO   *** ");
}

}  // namespace paying

}  // namespace shop::sales
