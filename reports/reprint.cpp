/*
 * Shows a window in which the user picks a kind of customer document, marks documents and prints
 * them. A Reprint value configures it: the kinds on offer, the details to show and, if wanted, its
 * own print function. The constructor of Documents lays out the window around shared record
 * buffers, so the summary, lines and serials follow the header row held in cpd_. showChosen()
 * applies kind and dates to the list, toggleMark() collects record ids in marks_, and print()
 * rereads those records and prints them one by one. A mark goes away when its document is printed,
 * so what failed can be tried again.
 */
#include "reports/reprint.h"

#include <algorithm>

#include "data/company/session.h"
#include "data/company/station_file.h"
#include "data/documents/document_lists.h"
#include "data/documents/documents.h"
#include "data/documents/kinds.h"
#include "data/menu/registry.h"
#include "data/tables/cpdocuml.h"
#include "data/tables/detmovml.h"
#include "data/tables/detseriales.h"
#include "data/tables/vendedores.h"
#include "reports/reports.h"
#include "runtime/store/records.h"
#include "runtime/values/picture.h"
#include "runtime/windows/list_editing.h"

using namespace ui;

namespace shop::reports {

namespace {

class Documents {
  public:
    explicit Documents(const Reprint& of);
    void run();

  private:
    bool has(Reprint::Detail detail) const { return (of_.details & detail) != 0; }
    std::vector<std::string> kinds() const;
    void addChoice();
    void addHeaders();
    void addSummary();
    void addLines();
    void showChosen();
    void goToTyped();
    void toggleMark();
    std::vector<CpdocuML> marked();
    bool printed(const CpdocuML& cpd, bool last, bool note);
    void print(bool notes);
    void offerCashDetail();

    // Held by reference: the Reprint must live until run() returns.
    const Reprint& of_;
    CpdocuML cpd_;
    DetMovML det_;
    DetSeriales des_;
    struct Dates {
        qv::Date from = qv::Date::today() - 1, to = qv::Date::today();
    } typed_, listed_;       // typing dates changes nothing yet
    // 0 means that no kind has been chosen yet.
    std::int32_t kind_ = 0;  // from 1 on
    qv::Text<30> number_;
    qv::Decimal<2> vat_, cash_, credit_, whole_;
    qv::Decimal<3> quantity_;
    // Record ids rather than rows, so marks survive a change of kind or dates.
    std::vector<std::int64_t> marks_;
    // Declared after the records and values that its controls show, so it is destroyed before
    // them.
    Window w_;
    Control* find_ = nullptr;
    List *headers_ = nullptr, *lines_ = nullptr;
};

Documents::Documents(const Reprint& of) : of_(of), w_(of.title, of.name) {
    w_.full();  // a small screen has no room to spare around it
    addChoice();
    w_.band();
    w_.column(3);
    addHeaders();
    if (has(Reprint::amounts)) addSummary();
    w_.band();
    w_.column(3);
    addLines();
    w_.column(1);
    // Serials are tied to the current line through fechora, as the lines are tied to the header
    // through control.
    List& serials = w_.list(des_, DetSeriales::keydes04).only(des_.fechora, det_.fechora);
    serials.column("Seriales", des_.serial).width(20);
    serials.rows(3).empty("Sin seriales");
}

std::vector<std::string> Documents::kinds() const {
    // Choices count from 1 and the vector from 0, so kind_ 2 reads of_.kinds[1].
    return kind_ ? of_.kinds[static_cast<std::size_t>(kind_ - 1)].tiptran : std::vector<std::string>();
}

void Documents::addChoice() {
    std::vector<Choice> choices;
    // The size before the insertion plus one numbers the choices 1, 2, 3 and so on, which leaves 0
    // for "none chosen".
    for (const Reprint::Kind& kind : of_.kinds) choices.push_back({kind.caption, static_cast<int>(choices.size()) + 1});
    w_.option("Mostrar:", kind_, choices).accepted([this] { showChosen(); });
    w_.text("").tone(Tone::accent).beside().captionFrom([this] {  // also those of kinds that are not listed now
        return marks_.empty() ? "" : "Marcados: " + std::to_string(marks_.size());
    });
    w_.band();
    if (has(Reprint::dates)) {
        w_.entry("Fecha desde:", typed_.from, "d06b");
        w_.entry("hasta:", typed_.to, "d06b").beside();
        w_.button("Procesar", [this] { showChosen(); }).icon("refresh-cw").beside().tip("Procesar nuevas fechas");
        w_.column();
    }
    find_ = &w_.entry("&Buscar Número:", number_, "s20").accepted([this] { goToTyped(); });
    find_->tip("Número del documento al que referencia");
}

void Documents::addHeaders() {
    const bool dated = has(Reprint::dates);
    headers_ = &w_.list(cpd_, dated ? CpdocuML::keycpd09 : CpdocuML::keycpd12);
    // The empty kind keeps the list without documents until showChosen() replaces this limit.
    headers_->only(cpd_.tipreg, docSide::customer).only(cpd_.tiptran, std::string());
    headers_->column("Tipo", cpd_.tiptran).width(7);
    numberColumn(*headers_, cpd_, 8);
    if (dated) {
        constexpr const char* byNumber = "+CPD:NUMREF,+CPD:FECEMIS";  // no key's order: a few days are found by date
        // The range uses listed_, not the dates being typed; showChosen() copies them over when
        // the user asks for it.
        headers_->orderBy(byNumber).view().order(byNumber).name("DESDE", listed_.from).name("HASTA", listed_.to);
        headers_->where("fechas", "CPD:FECEMIS>=DESDE AND CPD:FECEMIS<=HASTA AND CPD:TIPODOC=0");
    }
    headers_->column("Fecha", cpd_.fecemis, "d06");
    headers_->column(of_.party, cpd_.nombre).width(30);
    if (of_.showsAmounts) headers_->column("Monto", cpd_.montotot).width(12);
    if (has(Reprint::invoiced)) headers_->column("Com.Fiscal", cpd_.com_fiscal, "n09b").width(9);
    if (has(Reprint::regime)) {
        regimeColumn(*headers_, cpd_);
        headers_->width(8);
    }
    headers_->marks(marks_).rows(9).empty("Elija arriba qué documentos mostrar").accepted([this] { toggleMark(); });
    clickMarks(*headers_);
}

void Documents::addSummary() {
    w_.column(1);
    w_.group("Resumen");
    const auto amount = [this](const std::string& caption, qv::Variable value) {
        w_.text(caption, value, "n-15.2").size(96);
    };
    amount("Descuento Parcial:", cpd_.montodescuento);
    amount("Total Operación:", cpd_.montobru);
    amount("Descuento Global:", cpd_.montodes);
    amount("Total Neto:", cpd_.montosub);
    amount(glo->idimpuesto + ":", vat_);
    amount("Total General:", cpd_.montotot);
    amount("Impuesto retenido:", cpd_.montoretimp);
    if (has(Reprint::invoiced)) {
        amount("Pago contado:", cash_);
        amount("Pago crédito:", credit_);
        amount("Saldo Pendiente:", cpd_.montosal);
    }
    amount("Total:", whole_);
    // These four amounts are not fields of the header and are derived from it here. With a total
    // of 100, 10 retained, a balance of 50 and cash of 30, the credit payment is 100 - 10 - 50 -
    // 30 = 10. The whole is the amount before the partial discount: 90 plus a discount of 10 gives
    // 100.
    w_.computed([this] {
        vat_ = cpd_.montoimp + cpd_.montoimpr + cpd_.montoimpl;
        cash_ = cpd_.montopagf - cpd_.montogiros;
        credit_ = cpd_.montotot - cpd_.montoretimp - cpd_.montosal - cash_;
        whole_ = cpd_.montobru + cpd_.montodescuento;
    });
}

void Documents::addLines() {
    lines_ = &w_.list(det_, DetMovML::keydet01).only(det_.control, cpd_.control);
    lines_->column("Código", det_.codpro);
    lines_->column("Descripción", det_.descrip1).width(40);
    lines_->column("Cantidad", quantity_, dct->maskcant).width(9);
    if (of_.showsAmounts) lines_->column("Total", det_.total).width(12);
    // quantity_ is one buffer for the whole column, so it must be set anew for each row. With
    // openLines it takes the result of openQuantity() instead of the quantity stored in the line.
    lines_->rows(3).row(
        [this](Style&) { quantity_ = has(Reprint::openLines) ? openQuantity(det_) : qv::Number(det_.cantidad); });
}

void Documents::showChosen() {
    // Leaves before listed_ changes, so a request without a kind keeps the present list.
    if (!kind_) return message("Elija qué documentos mostrar.");
    listed_ = typed_;
    std::string any;
    for (const std::string& kind : kinds()) any += (any.empty() ? "CPD:TIPTRAN='" : " OR CPD:TIPTRAN='") + kind + "'";
    // The limit of the previous choice must go first, or the new kinds would be sought within the
    // old one. A single kind then gets a limit on the field. Several, such as held and reserved
    // invoices, are joined with OR in a condition, which is emptied again when one kind is enough.
    headers_->view().any(cpd_.tiptran);
    if (kinds().size() == 1) headers_->only(cpd_.tiptran, std::string(kinds().front()));
    headers_->empty("No hay documentos").where("tipos", kinds().size() > 1 ? any : "");
    w_.focus(*headers_);
}

void Documents::goToTyped() {
    goToNumber(w_, *find_, *headers_, cpd_, {1, kinds()}, [this](const CpdocuML& found) {
        // Compares with the dates of the list, both included, and not with those just typed. The
        // text names the day of the document found; an empty text means that the dates do not
        // exclude it.
        const bool outside = has(Reprint::dates) && (found.fecemis < listed_.from || found.fecemis > listed_.to);
        return outside ? "es del " + qv::show(found.fecemis, "d06") + ", fuera de las fechas indicadas" : "";
    });
}

void Documents::toggleMark() {
    // Erasing comes first and reports how many it removed: none means that the document was not
    // marked, so it is added. Without a current row cpd_ names no document to mark.
    if (headers_->any() && !std::erase(marks_, cpd_.rid)) marks_.push_back(cpd_.rid);
}

/** The marked documents in the order of their numbers, also those that are not listed now. */
std::vector<CpdocuML> Documents::marked() {
    std::vector<CpdocuML> all;
    // The predicate does two jobs: it drops marks whose record can no longer be read and collects
    // the others freshly from the store.
    const auto gone = std::erase_if(marks_, [&](std::int64_t id) {
        CpdocuML cpd;
        cpd.rid = id;
        if (!qv::reread(cpd)) return true;
        all.push_back(cpd);
        return false;
    });
    if (gone) message("Documentos marcados que ya no existen: " + std::to_string(gone));
    // Numbers are compared as text; documents with equal numbers keep the order in which they were
    // marked.
    std::ranges::stable_sort(all, {}, [](const CpdocuML& cpd) { return cpd.numref.str(); });
    return all;
}

/** Prints one document. False: the user leaves the others for later, and they keep their marks. */
bool Documents::printed(const CpdocuML& cpd, bool last, bool note) {
    // A delivery note takes precedence over the window's own print function, and printDocument()
    // serves windows that have none. The copies of a note are at least 1, even when glo->copias is
    // 0.
    const print::Outcome outcome = note         ? printDeliveryNote(cpd.control.str(), std::max<int>(1, glo->copias))
                                   : of_.prints ? of_.prints(cpd)
                                                : printDocument(cpd.control.str());
    if (outcome == print::Outcome::done) {
        std::erase(marks_, cpd.rid);
        return true;
    }
    const std::string what =
        "El documento " + std::string(qv::clip(cpd.numref.str())) + " no se imprimió y sigue marcado.";
    // Only here can the result be false, which ends the loop in print(). After the last document
    // there is nothing to continue with, so a message is enough.
    if (!last) return ask(what + "|¿Desea continuar con los demás?", true);
    message(what);
    return true;
}

void Documents::print(bool notes) {
    if (!ask(notes ? "¿Desea Ud. imprimir las notas de entrega de las facturas seleccionadas?"
                   : "¿Desea imprimir los documentos seleccionados?"))
        return;
    std::vector<CpdocuML> all = marked();
    if (notes)  // only invoices have one
        std::erase_if(all, [this](const CpdocuML& cpd) {
            // Does two things at once: a document of another kind loses its mark, and the count of
            // 1 that erase returns also removes it from this batch.
            return cpd.tiptran != docKind::invoice && std::erase(marks_, cpd.rid);
        });
    // The address identifies the last element. With an empty list the body does not run, so back()
    // is not reached.
    for (const CpdocuML& cpd : all)
        if (!printed(cpd, &cpd == &all.back(), notes)) break;
    headers_->reload();
    w_.focus(*headers_);
}

void Documents::offerCashDetail() {
    constexpr const char* procedure = "MOVIMIENTOSCAJADETALLE";
    // The command appears only when the procedure exists and the station file has a nonzero
    // CONTROLFLUJOEFECTIVO.
    if (!procedureExists(procedure) || !stationFile().number("Sistemas", "CONTROLFLUJOEFECTIVO")) return;
    const auto show = [this] {
        Context context;
        // Read when the command is used, so it is the document selected at that moment.
        context.control = cpd_.control.str();
        runProcedure(procedure, context);
        w_.focus(*headers_);
    };
    w_.command("De&talle efectivo", show).icon("banknote").enableIf([this] { return headers_->any(); });
}

void Documents::run() {
    if (has(Reprint::cashDetail)) offerCashDetail();
    // Evaluated against the marks, not the current row: printing is possible even when the marked
    // documents are not listed.
    const auto some = [this] { return !marks_.empty(); };
    if (has(Reprint::deliveryNotes) && dct->usane)
        w_.command("Imprimir NE", [this] { print(true); })
            .icon("printer")
            .tip("Imprime las notas de entrega de las facturas seleccionadas.")
            .enableIf(some);
    w_.command(of_.button, [this] { print(false); })
        .icon("printer")
        .tip("Imprime Documentos Marcados.")
        .main()
        .enableIf(some);
    w_.cancel("&Salir");
    w_.run();
}

std::vector<Reprint::Kind> invoiceKinds() {
    return {{"&Facturas", {docKind::invoice}},
            {"Facturas/&Espera", {docKind::heldInvoice, docKind::reservedInvoice}},
            {"&Devoluciones", {docKind::invoiceReturn}}};
}

print::Outcome printInClinic(const CpdocuML& cpd) {
    // Only invoices need a seller's format; held invoices and returns go straight to printing. The
    // result "cancelled" makes printed() keep the mark and ask about the rest.
    if (cpd.tiptran == docKind::invoice &&
        !ensureSellerHasFormat(cpd, "El facturador no tiene formato de factura asignado."))
        return print::Outcome::cancelled;
    return printDocument(cpd.control.str());
}

}  // namespace

bool ensureSellerHasFormat(const CpdocuML& cpd, const std::string& complaint) {
    Vendedores ven;
    ven.codven = cpd.codven;
    // A seller who is not found and one without a format end in the same message.
    if (qv::get(ven) && !ven.nombreformatofac.empty()) return true;
    message(complaint + "|Indíquelo en «Vendedores - Cobradores», campo «Formato de factura:» del vendedor " +
            cpd.codven + ".");
    return false;
}

// The temporary lives until run() returns, and so does the Reprint it refers to.
void reprint(const Reprint& of) { Documents(of).run(); }

void ReimprimeFactura_Brw() {
    reprint({.name = "ReimprimeFactura_Brw",
             .title = "Impresión de facturas emitidas, espera y devoluciones - NE facturas...",
             .kinds = invoiceKinds(),
             .details = Reprint::dates | Reprint::amounts | Reprint::regime | Reprint::invoiced |
                        Reprint::deliveryNotes | Reprint::cashDetail,
             .button = "&Imprimir FAC"});
}

// Offers the same kinds as ReimprimeFactura_Brw(), but without regime, delivery notes and cash
// detail. Its invoices pass through printInClinic(), which turns down those whose seller has no
// format.
void ReimprimeFactura_SER_Brw() {
    reprint({.name = "ReimprimeFactura_SER_Brw",
             .title = "Impresión de facturas emitidas, espera y devoluciones",
             .kinds = invoiceKinds(),
             .details = Reprint::dates | Reprint::amounts | Reprint::invoiced,
             .button = "&Imprimir FAC",
             .prints = printInClinic});
}

// Sets no print function, so documents go to printDocument(). Without `invoiced` the summary
// leaves out payments and balance, and openLines makes the lines show open quantities.
void ReimpresionNEPRE() {
    reprint({.name = "ReimpresionNEPRE",
             .title = "Impresión de notas entrega-cotizaciones-pedidos (Pendientes)- devolución NE...",
             .kinds = {{"&Notas/Entrega", {docKind::deliveryNote}},
                       {"&Cotizaciones", {docKind::quote}},
                       {"P&edidos/Pendientes", {docKind::customerOrder}},
                       {"Devolución NE", {docKind::deliveryReturn}}},
             .details = Reprint::dates | Reprint::amounts | Reprint::regime | Reprint::openLines});
}

}  // namespace shop::reports
