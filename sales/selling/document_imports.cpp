/*
 * Holds the table of stored documents that a sale can copy, and leads the user through choosing
 * one. chooseImport finds the row for a source, checks the right and the kind of sale, lets the
 * row's picker fill in the document and then asks about it. Giving up at the picker, at the copy
 * check or at the first question ends with nothing. The question about prices comes last and only
 * sets a flag.
 */
#include "sales/selling/document_imports.h"

#include <algorithm>

#include "data/documents/documents.h"
#include "data/users/permissions.h"
#include "reports/reports.h"
#include "runtime/values/picture.h"
#include "runtime/windows/field_rules.h"
#include "runtime/windows/window.h"
#include "sales/core/customer.h"
#include "sales/core/goods_return.h"

using namespace ui;

namespace shop::sales {

namespace {

bool pickHeld(CpdocuML& cpd) {
    return SeleccFacturaEspera(cpd, [](const CpdocuML& held) { reports::printDocument(held.control.str()); });
}

// importOf finds a row by its source, so the order here matters only to whoever lists
// documentImports. Held and finished invoices have no price text, so askTodaysPrices answers no
// for them without asking.
const DocumentImport imports[] = {
    {Source::quote, "&Cotización\tF3", key::F3, may::copyQuotes, SeleccPresupuesto, "la cotización", true,
     "de la cotización", "Muestra una ventana con las cotizaciones|pendientes para seleccionar el deseado."},
    {Source::order, "Pe&didos\tF4", key::F4, may::copyOrders, SeleccPedidosCli, "el pedido", false, "del pedido",
     "Muestra una ventana con los pedidos|pendientes para seleccionar el deseado."},
    {Source::held, "Fac.&Espera\tF5", key::F5, may::copyHeldInvoices, pickHeld, "la factura en espera", false, nullptr,
     "Muestra una ventana con las facturas en espera|pendientes para seleccionar el deseado."},
    {Source::deliveryNote, "&Nota Entrega\tF6", key::F6, may::copyDeliveryNotes,
     [](CpdocuML& cpd) { return SeleccNotaEntrega(cpd); }, "la nota de entrega o remisión", true,
     "de la nota de entrega o remisión",
     "Muestra una ventana con las notas de entrega|pendientes para seleccionar el deseado."},
    {Source::invoice, "&Facturas\tF11", key::F11, may::copyInvoices, [](CpdocuML& cpd) { return SeleccFactura(cpd); },
     "la factura", false, nullptr, "Permite cargar factura."},
};

bool askTodaysPrices(const DocumentImport& import, const Draft& draft, const CpdocuML& source) {
    const bool fromNote = import.source == Source::deliveryNote, intoNote = draft.kind == SaleKind::deliveryNote;
    // A quote or order copied into a delivery note that is written without prices needs no
    // question. A note copied into another note passes this test and is asked about.
    if (!import.prices || (intoNote && !fromNote && draft.rules.notesWithoutPrice)) return false;
    if (fromNote && !intoNote && !source.montobru) return true;  // written without prices: it has none to keep
    std::string question =
        "Desea Ud. actualizar automáticamente los precios " + std::string(import.prices) + " nro. " + source.numref;
    if (fromNote || intoNote) question += "|Según los nuevos precios de los productos.";
    return ask(question);
}

/** Tells whose document it is, unless it is of the customer who was chosen. A "?" customer is somebody else each time. */
std::string nameOfAnother(const Draft& draft, const CpdocuML& source) {
    const CpdocuML& cpd = draft.cpd;
    // Ordinary customers are told apart by code alone: samePerson is true for them whatever the
    // name. For the occasional customer the codes can agree, so the names decide.
    const bool sameCode = source.codigo == cpd.codigo,
               samePerson = !isOccasional(draft.pro) || source.nombre == cpd.nombre;
    if (cpd.codigo.empty() || source.nombre.empty() || (sameCode && samePerson)) return {};
    return "|de " + source.nombre;
}

/** A copied invoice pays its goods back as they were sold. Where the customer gave another amount, this names it. */
std::string tellOtherRefund(const Draft& draft, const CpdocuML& source, Source kind) {
    if (kind != Source::invoice || draft.kind != SaleKind::returned) return {};
    const std::optional<Money> paid = refundUnlikeCopy(source, draft.rules);
    if (!paid) return {};
    // Ends in a line break because chooseImport puts its own question right behind it.
    return "El cliente pagó " + qv::show(qv::Number(*paid), "n-23.2") +
           " por lo que aún tiene de esta factura.|La copia no lo toma en cuenta; «Devolución ventas» le reembolsa ese "
           "monto.|";
}

}  // namespace

bool DocumentImport::offeredFor(SaleKind kind) const {
    if (!allowed()) return false;
    // A return takes only delivery notes and invoices, so a quote is refused there although its
    // right is given.
    if (source == Source::held) return kind == SaleKind::invoice || kind == SaleKind::deliveryNote;
    return kind != SaleKind::returned || source == Source::deliveryNote || source == Source::invoice;
}

std::span<const DocumentImport> documentImports() { return imports; }

// The source must have a row in the table, since the search result is dereferenced without a test.
const DocumentImport& importOf(Source source) { return *std::ranges::find(imports, source, &DocumentImport::source); }

std::optional<ChosenImport> chooseImport(Source source, const Draft& draft) {
    const DocumentImport& import = importOf(source);
    ChosenImport chosen;
    if (!import.offeredFor(draft.kind)) return std::nullopt;
    const UnknownCode noneTyped;
    // The check needs the document that the picker has filled in, so it has to come second.
    if (!import.pick(chosen.document) || !passes(checkNotCopied(draft, chosen.document, source))) return std::nullopt;
    const std::string number = chosen.document.numref, whose = nameOfAnother(draft, chosen.document);
    const std::string refund = tellOtherRefund(draft, chosen.document, source);
    if (!ask(refund + "Desea Ud. copiar " + std::string(import.what) + " nro. " + number + whose, import.yes))
        return std::nullopt;
    // A no here does not give up the copy: the document is returned with todaysPrices false.
    chosen.todaysPrices = askTodaysPrices(import, draft, chosen.document);
    return chosen;
}

}  // namespace shop::sales
