/*
 * Entry points that open the sale window, each with its own kind of document and set of options.
 * Two of them turn their pair of numbers into a kind through `kindOf`; the first is fixed to
 * invoices. The clinic's one also checks the user's right before the window is built.
 */
#include "sales/window/sale_procedures.h"

#include "data/customers/uses.h"
#include "data/tables/secusuml.h"
#include "runtime/store/records.h"
#include "sales/window/sale_window.h"

namespace shop::sales::window {

namespace {

// Fills a fresh record and copies it to `pro` only when the form is accepted, so cancelling leaves
// the caller's customer as it was. `code` may be empty when no code was typed.
bool newPatient(ProCliML& pro, const std::string& code) {
    ProCliML added;
    added.codigo = code;
    if (!customerForm(ui::Request::Insert, added, customerUses::patient)) return false;
    pro = added;
    return true;
}

// Reads the signed-in user's rights record on each call; without one, the answer is no. Kinds
// other than quotes and returns, delivery notes and orders included, fall under the invoice right.
bool mayWriteInClinic(SaleKind kind) {
    SecUsuML sec;
    sec.coduser = glo->coduser;
    if (!qv::get(sec)) return false;
    if (kind == SaleKind::quote) return sec.serpresup;
    return kind == SaleKind::returned ? sec.serdevfac : sec.serfactura;
}

}  // namespace

void FacturacionconINFO_EIP() {
    SaleWindow(SaleKind::invoice, {.name = "FacturacionconINFO_EIP", .variant = SaleVariant::invoices}).run();
}

void FacturacionconINFO_Form(std::uint8_t movimiento, std::uint8_t tipsalida) {
    const SaleKind kind = kindOf(movimiento, tipsalida).kind;
    SaleWindow(kind, {.name = "FacturacionconINFO_Form", .variant = SaleVariant::otherKinds}).run();
}

/** Its line form tests neither cost nor lowest price, so the right is tested whoever calls. */
void FacturacionconCONSULTORIOS_Form(std::uint8_t movimiento, std::uint8_t tipsalida) {
    // Both the right and the window depend on this kind: a `movimiento` of 3 is a return, so
    // `serdevfac` decides.
    const SaleKind kind = kindOf(movimiento, tipsalida).kind;
    if (!mayWriteInClinic(kind)) return ui::message("Ud. no esta autorizado para emitir este documento en la clínica.");
    SaleWindow(kind, {.name = "FacturacionconCONSULTORIOS_Form",
                      .variant = SaleVariant::clinic,
                      .customer = "&Pagador:",
                      .seller = "Facturador:",
                      .warehouse = "Depósito:",
                      .customerTip = "Código del cliente o paciente.",
                      .addsCustomer = newPatient,
                      .sources = {Source::quote, Source::held},
                      .import = "Impo&rtar",
                      .claims = false,
                      .telephones = true,
                      .discountPercent = true,
                      .automaticService = false,
                      .productPanel = false})
        .run();
}

}  // namespace shop::sales::window
