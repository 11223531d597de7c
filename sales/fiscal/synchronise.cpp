/*
 * Offers unsent electronic invoices and credit notes to the cashier for another try, and lets a
 * station leave its credit notes for others to send. synchronise has prepare turn this station's
 * marks into records first, then reads the lists of unsent documents and passes them to one
 * Resending, which keeps the tally for the closing message. That order matters, because a document
 * with nothing but a mark has no record yet when the work begins.
 */
#include <algorithm>
#include <iterator>
#include <set>

#include "data/company/station.h"
#include "runtime/store/long_work.h"
#include "runtime/store/records.h"
#include "runtime/values/picture.h"
#include "runtime/windows/window.h"
#include "sales/fiscal/electronic.h"
#include "sales/fiscal/handover.h"
#include "sales/fiscal/issued_document.h"
#include "sales/fiscal/pending.h"
#include "sales/fiscal/waiting.h"

using namespace ui;

namespace shop::sales {

namespace {

constexpr auto report = "Informe del proceso";

/** Describes a document for the cashier, to whom its key means nothing. */
std::string whose(const std::string& control) {
    CpdocuML cpd;
    cpd.control = control;
    // A document that cannot be read gives an empty text, so the question is still asked, just
    // without these details.
    if (!qv::get(cpd)) return {};
    return "||Número " + clipped(cpd.numref) + ", " + clipped(cpd.nombre) + ", " +
           qv::show(qv::Number(cpd.montotot), "n-17.2");
}

/** Offers documents one after the other, each once, and counts how it went. */
class Resending {
  public:
    explicit Resending(Issuing way) : way_(way) {}

    /** Asks whether to send a document again. `impossible` tells why a Yes could not be followed. */
    void offer(const std::string& control, const std::string& what, const char* impossible = nullptr) {
        // The insert comes before the test of stopped_: once the other side is out of reach, later
        // documents are no longer asked about but still enter offered_, so tell counts them as
        // unsent. A header and its lines share one control, hence three unwritten lines of one
        // invoice bring one question.
        if (!offered_.insert(control).second || stopped_) return;
        const std::string question = " no se ha sincronizado correctamente con el servidor, |¿Desea enviarla de nuevo?";
        if (!ask(what + question + whose(control), true, "Mensaje de Confirmación")) return;
        if (impossible) return message(impossible, Icon::info, "Error de sincronización");
        const Issued issued = issue(control, way_);
        if (issued) ++sent_;
        // A plain refusal lets the next document have its turn; an unreachable service ends the
        // questions.
        stopped_ = issued.unreachable;
        if (!issued) message(issued.refused, Icon::warning, report);
        if (issued && way_ == Issuing::service) message("Ha sido facturado exitosamente.", Icon::info, report);
    }

    void tell() const {
        // Also equal when nothing was offered, 0 and 0. sent_ grows at most once per entry in
        // offered_, so the unsigned subtraction below cannot wrap: 5 offered and 3 sent give 3 and
        // 2.
        if (sent_ == offered_.size())
            return message("Todas las operaciones se han verificado exitosamente.", Icon::info, report);
        message("Documentos enviados: " + std::to_string(sent_) +
                    "|Documentos sin enviar: " + std::to_string(offered_.size() - sent_),
                Icon::warning, report);
    }

  private:
    Issuing way_;
    std::set<std::string> offered_;
    std::size_t sent_ = 0;
    bool stopped_ = false;
};

// The notice and the LongWork last until the list is returned, so both have ended before the loop
// asks its first question.
template <class Read>
auto waitingFor(const char* notice, Read read) {
    const Wait wait(notice);
    const qv::LongWork longWork;
    return read();
}

void resendToService(Resending& resending) {
    for (const std::string& control :
         waitingFor("Un momento por favor, verificando facturas y N/C por sincronizar ...", unsentDocuments))
        resending.offer(control, "La factura o N/C " + control);
}

void resendToTables(Resending& resending) {
    for (const FECorrel_EncabezadoCR& fed :
         waitingFor("Un momento por favor, verificando encabezados de factura electrónica ...", unwrittenHeaders))
        resending.offer(fed.control, "La factura o N/C " + fed.control);
    // This list is read after the headers have been dealt with, so lines written together with
    // their header above no longer appear. A controlcr of 0 means that there is no header to
    // attach the line to, and a Yes then gets the reason instead of a try.
    for (const FECorrel_LineaCR& fed1 :
         waitingFor("Un momento por favor, verificando Líneas de factura electrónica ...", unwrittenLines))
        resending.offer(
            fed1.control,
            "La línea número " + std::to_string(fed1.numlinea) + " del encabezado número " +
                std::to_string(fed1.controlcr),
            fed1.controlcr ? nullptr : "La línea no posee un id de encabezado, por favor sincronizar encabezados.");
}

/** Makes sure that every station can find the document to send it. True: it has been sent. */
bool record(const std::string& control) {
    return electronicWay() == Issuing::tables ? handoverLink(control).estatus : electronicRecord(control).estatus;
}

/** The marked returns of electronic invoices. */
std::vector<pending::Document> creditNotes() {
    std::vector<pending::Document> all = pending::documents(SaleKind::returned);
    // controldev is the control of the invoice whose goods came back. Returns of other invoices
    // leave this list but keep their marks.
    std::erase_if(all, [](const auto& one) { return !isElectronic(headerOf(one.control).controldev); });
    return all;
}

/** A document whose program died right after saving has only the station's mark. */
Issued prepare(Issuing way, Caller& caller) {
    readElectronicSettings();
    std::vector<pending::Document> marked = pending::documents(SaleKind::invoice);
    std::ranges::move(creditNotes(), std::back_inserter(marked));
    // record runs before unmark, so a fault between them leaves the document marked. A document
    // not yet sent keeps its mark besides getting the record.
    for (const pending::Document& one : marked)
        if (record(one.control)) pending::unmark(one.control);
    // An empty Issued counts as success, so the tables way goes on without asking for a last
    // number.
    return way == Issuing::service ? findLastInvoice(caller) : Issued();
}

}  // namespace

void leaveCreditNotes() {
    // Unlike prepare, this removes the mark whether or not the note was sent, since the record now
    // stands for it. If record throws, the mark is still there.
    for (const pending::Document& one : creditNotes()) {
        record(one.control);
        pending::unmark(one.control);
        message("La nota de crédito de la devolución " + one.number +
                    " queda por enviar.|Pulse «Sincronizar» en una caja que emita facturas electrónicas.",
                Icon::info);
    }
}

void synchronise() {
    const Issuing way = issuingOf(SaleKind::invoice);
    if (const Issued ready = waitFor([way](Caller& caller) { return prepare(way, caller); }); !ready)
        return message(ready.refused + "|No se envió ningún documento.", Icon::warning, report);
    Resending resending(way);
    if (way == Issuing::tables)
        resendToTables(resending);
    else
        resendToService(resending);
    resending.tell();
}

}  // namespace shop::sales
