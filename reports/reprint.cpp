#include "reports/reprint.h"

#include <algorithm>

#include "data/company/session.h"
#include "data/documents/documents.h"
#include "data/tables/cpdocuml.h"
#include "data/tables/detmovml.h"
#include "data/tables/detseriales.h"
#include "reports/reports.h"
#include "runtime/store/records.h"
#include "runtime/values/picture.h"
#include "runtime/windows/window.h"

using namespace ui;

namespace {

/** What tells the windows that print again apart. */
struct Reprint {
    const char *name, *title, *print, *question;
    std::vector<Choice> kinds;
    bool invoices = false;  // with fiscal number, what was paid, and delivery notes; else lines show what is open
};

Reprint invoices() {
    return {.name = "ReimprimeFactura_Brw",
            .title = "Impresión de facturas emitidas, espera y devoluciones - NE facturas...",
            .print = "&Imprimir FAC",
            .question = "¿Desea imprimir los documentos seleccionados?",
            .kinds = {{"&Facturas", "FAC"}, {"Facturas/&Espera", "FACxESP"}, {"&Devoluciones", "DEVxFAC"}},
            .invoices = true};
}
Reprint notes() {
    return {.name = "ReimpresionNEPRE",
            .title = "Impresión de notas entrega-cotizaciones-pedidos (Pendientes)- devolución NE...",
            .print = "&Imprimir",
            .question = "Desea Ud. imprimir los documentos seleccionados.",
            .kinds = {{"&Notas/Entrega", "N/E"},
                      {"&Cotizaciones", "PRE"},
                      {"P&edidos/Pendientes", "PEDxCLI"},
                      {"Devolución NE", "DEVxN/E"}}};
}

class Documents {
  public:
    explicit Documents(const Reprint& of);
    void run();

  private:
    void headers();
    void summary();
    void lines();
    void list();
    void find();
    void mark();
    std::vector<CpdocuML> marked();
    bool printed(const CpdocuML& cpd, bool last, bool note);
    void print(const char* question, bool notes);

    const Reprint& of_;
    CpdocuML cpd_;
    DetMovML det_;
    DetSeriales des_;
    struct Dates {
        qv::Date from = qv::Date::today() - 1, to = qv::Date::today();
    } typed_, listed_;  // typing dates changes nothing yet
    qv::Text<10> kind_, number_;
    qv::Decimal<2> credit_, whole_;
    qv::Decimal<3> quantity_;
    std::vector<std::int64_t> marks_;
    Window w_;
    Control* find_ = nullptr;
    List *headers_ = nullptr, *lines_ = nullptr;
};

Documents::Documents(const Reprint& of) : of_(of), w_(of.title, of.name) {
    w_.entry("Fecha desde:", typed_.from, "d06b");
    w_.entry("hasta:", typed_.to, "d06b").beside();
    w_.button("Procesar", [this] { list(); }).icon("refresh-cw").beside();
    w_.option("Mostrar", kind_, of.kinds).accepted([this] { list(); });
    find_ = &w_.entry("&Buscar Número :", number_).beside().accepted([this] { find(); });
    w_.band();
    w_.column(3);
    headers();
    w_.column(1);
    summary();
    w_.band();
    w_.column(3);
    lines();
    w_.column(1);
    List& serials = w_.list(des_, DetSeriales::keydes04).only(des_.fechora, det_.fechora);
    serials.column("Seriales", des_.serial).width(20);
    serials.rows(3);
}

void Documents::headers() {
    headers_ = &w_.list(cpd_);
    headers_->view().name("DESDE", listed_.from).name("HASTA", listed_.to);
    headers_->view().sort({{cpd_.numref}, {cpd_.fecemis}});  // not by a key: the few days are found by their dates
    headers_->only(cpd_.tipreg, 1).only(cpd_.tiptran, kind_);
    headers_->where("fechas", "CPD:FECEMIS>=DESDE AND CPD:FECEMIS<=HASTA AND CPD:TIPODOC=0");
    headers_->column("Tipo", cpd_.tiptran).width(8);
    headers_->column("Número", cpd_.numref).width(10);
    if (of_.invoices) headers_->column("Com.Fiscal", cpd_.com_fiscal, "n09b").width(10);
    headers_->column("Fecha", cpd_.fecemis, "d06");
    headers_->column("Cliente", cpd_.nombre).width(30);
    headers_->column("Monto", cpd_.montotot).width(12);
    headers_->column("Tipo Doc", cpd_.tiporegimen)
        .width(12)
        .words({{"Normal", 0}, {dct->nomregimen1, 1}, {dct->nomregimen2, 2}});
    headers_->marks(marks_).rows(9).accepted([this] { mark(); });
}

void Documents::summary() {
    w_.group("Resumen");
    const auto amount = [this](const std::string& caption, qv::Variable value) {
        w_.text(caption, value, "n-17.2").showIf([this] { return headers_->any(); });
    };
    amount("Descuento Parcial:", cpd_.montodescuento);
    amount("Total Operación:", cpd_.montobru);
    amount("Descuento Global:", cpd_.montodes);
    amount("Total Neto:", cpd_.montosub);
    amount(glo->idimpuesto + ":", cpd_.montoimp);
    amount("Total General:", cpd_.montotot);
    amount("Impuesto retenido:", cpd_.montoretimp);
    if (of_.invoices) {
        amount("Pago contado:", cpd_.montopagf);
        amount("Pago crédito:", credit_);
        amount("Saldo Pendiente:", cpd_.montosal);
    }
    amount("Total:", whole_);
    w_.computed([this] {
        credit_ = cpd_.montotot - cpd_.montosal - cpd_.montopagf;
        whole_ = cpd_.montobru + cpd_.montodescuento;
    });
}

void Documents::lines() {
    lines_ = &w_.list(det_, DetMovML::keydet01).only(det_.control, cpd_.control);
    lines_->column("Código", det_.codpro);
    lines_->column("Descripción", det_.descrip1).width(40);
    lines_->column("Cantidad", quantity_, dct->maskcant);
    lines_->column("Total", det_.total);
    lines_->rows(3).row([this](Style&) { quantity_ = of_.invoices ? qv::Number(det_.cantidad) : openQuantity(det_); });
}

void Documents::list() {
    listed_ = typed_;
    headers_->restart();
    headers_->go(0);
    w_.focus(*headers_);
}

/** Goes to the document with the typed number, or says why it is not in the list. */
void Documents::find() {
    if (number_.empty()) return;
    CpdocuML found;
    found.tipreg = 1, found.tiptran = kind_, found.numref = number_;
    bool there = qv::first(found, CpdocuML::keycpd12, 3);
    while (there && found.tipodoc) there = qv::next(found, CpdocuML::keycpd12, 3);
    if (!there) {
        message("Número del documento no existe", Icon::warning, "Mensaje de advertencia");
        number_.clear();
        headers_->go(0);
        return w_.focus(*headers_);
    }
    if (found.fecemis < listed_.from || found.fecemis > listed_.to) {
        message("El documento " + std::string(qv::clip(found.numref.str())) + " es del " +
                qv::show(found.fecemis, "d06") + ", fuera de las fechas indicadas.");
        return w_.focus(*find_);
    }
    cpd_ = found;
    headers_->show();
    w_.focus(*headers_);
}

void Documents::mark() {
    if (headers_->any() && !std::erase(marks_, cpd_.rid)) marks_.push_back(cpd_.rid);
}

/** In the order of their numbers, also those of kinds and dates that are not listed now. */
std::vector<CpdocuML> Documents::marked() {
    std::vector<CpdocuML> all;
    const auto gone = std::erase_if(marks_, [&](std::int64_t id) {
        CpdocuML cpd;
        cpd.rid = id;
        if (!qv::reread(cpd)) return true;
        all.push_back(cpd);
        return false;
    });
    if (gone) message("Documentos marcados que ya no existen: " + std::to_string(gone));
    std::ranges::stable_sort(all, {}, [](const CpdocuML& cpd) { return cpd.numref.str(); });
    return all;
}

/** False: the user leaves the others for later. What was not printed keeps its mark. */
bool Documents::printed(const CpdocuML& cpd, bool last, bool note) {
    const print::Outcome outcome =
        note ? printDeliveryNote(cpd.control.str(), std::max<int>(1, glo->copias)) : printDocument(cpd.control.str());
    if (outcome == print::Outcome::done) return std::erase(marks_, cpd.rid), true;
    const std::string what =
        "El documento " + std::string(qv::clip(cpd.numref.str())) + " no se imprimió y sigue marcado.";
    if (!last) return ask(what + "|¿Desea continuar con los demás?", true);
    return message(what), true;
}

void Documents::print(const char* question, bool notes) {
    if (!ask(question, false, "Mensaje de Confirmación")) return;
    std::vector<CpdocuML> all = marked();
    if (notes)  // only invoices have one
        std::erase_if(all, [this](const CpdocuML& cpd) { return cpd.tiptran != "FAC" && std::erase(marks_, cpd.rid); });
    for (const CpdocuML& cpd : all)
        if (!printed(cpd, &cpd == &all.back(), notes)) break;
    headers_->reload();
    w_.focus(*headers_);
}

void Documents::run() {
    const auto some = [this] { return !marks_.empty(); };
    w_.command(of_.print, [this] { print(of_.question, false); })
        .icon("printer")
        .tip("Imprime Documentos Marcados.")
        .main()
        .enableIf(some);
    if (of_.invoices && dct->usane)
        w_.command("Imprimir NE",
                   [this] { print("Desea Ud. imprimir las notas de entrega de las facturas seleccionadas.", true); })
            .icon("printer")
            .enableIf(some);
    w_.cancel("&Salir");
    w_.run();
}

}  // namespace

void ReimprimeFactura_Brw() {
    const Reprint of = invoices();
    Documents(of).run();
}
void ReimpresionNEPRE() {
    const Reprint of = notes();
    Documents(of).run();
}
