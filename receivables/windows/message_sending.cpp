/*
 * Sends text messages to customers from marked rows, either about their balances or with a text
 * typed by the clerk. A shared class holds the marks and does the sending, while each window
 * supplies the function that composes the message for one mark. A mark is removed when its message
 * is sent or no longer has a reason, so whatever is left after a run can be sent again. The window
 * that composes must outlive the sending, since its function refers to local variables there.
 */
#include <algorithm>
#include <iterator>
#include <numeric>

#include "data/company/session.h"
#include "data/customers/codes.h"
#include "data/documents/kinds.h"
#include "data/notify/messages.h"
#include "receivables/rules/text_messages.h"
#include "receivables/windows/procedures.h"
#include "receivables/windows/shared_fields.h"
#include "runtime/store/connection.h"
#include "runtime/windows/browse.h"
#include "runtime/windows/list_editing.h"

using namespace ui;

namespace shop::receivables {

namespace {

constexpr auto working = "Un momento por favor procesando información...";

/** The marked rows of a window that sends text messages, and the sending itself. Two windows use it. */
class MessageMarks {
  public:
    // What a mark means is up to the window: a list position counted from 1 in SMS_Clientes_CxC,
    // the rid of the customer in SMS_Clientes_Libre. `compose` must read it in the same way.
    std::vector<std::int64_t> marks;
    /** Writes the message for a marked row. Nothing, if there is no reason to send one any more. */
    std::function<std::optional<TextMessage>(std::int64_t)> compose;
    bool namesReceiver = false;  // in the notice, above his phone

    void addCount(Window& w);
    void toggle(std::int64_t mark);
    void send();

    static bool confirm(const char* question) { return ask(question, false, "Mensaje de confirmación"); }

  private:
    struct Tally {
        int sent = 0, passedOver = 0;
        std::string why;  // the last message that was not sent
    };
    void sendAll(Tally& tally);
    bool sendOne(std::int64_t mark, Wait& wait, int done, int all, Tally& tally);
};

void MessageMarks::addCount(Window& w) {
    // The caption is worked out from the size of `marks` by a function, so toggle() and the
    // commands need not update it.
    w.text("").tone(Tone::accent).size(260).captionFrom([this] {
        return "Total mensajes a enviar: " + std::to_string(marks.size());
    });
    w.text("Doble click o barra espaciadora para marcar registro a ser enviados").beside().wide().tone(Tone::muted);
}

void MessageMarks::toggle(std::int64_t mark) {
    // std::erase returns how many it removed; zero means that the row was not marked, and so it is
    // added. This also keeps a mark from being there twice.
    if (!std::erase(marks, mark)) marks.push_back(mark);
}

/** A message that fails keeps its mark. False: the service cannot be reached, so the others would fail too. */
bool MessageMarks::sendOne(std::int64_t mark, Wait& wait, int done, int all, Tally& tally) {
    const std::optional<TextMessage> text = compose(mark);
    // No message is no failure: the mark goes, the row is counted as passed over, and true lets
    // the rest continue.
    if (!text) {
        ++tally.passedOver;
        toggle(mark);
        return true;
    }
    const std::string phone = text->prefix + "-" + text->number;
    if (namesReceiver)
        wait.say(working, "Enviando a : " + text->name, "Teléfono : " + phone);
    else
        wait.say(working, "Enviando a " + phone);
    const SmsAccount account{dct->usuario_sms_emp.str(), dct->clave_sms_emp.str()};
    const SmsAnswer answer = sendSMSTxt(smsPayload(account, text->text, text->prefix, text->number), wait, done, all);
    if (answer.verdict.ok()) {
        ++tally.sent;
        toggle(mark);
    } else {
        // Only the reason is kept, and a later failure replaces it. The mark stays, which is how
        // send() counts the messages not sent.
        tally.why = answer.verdict.why();
    }
    return answer.serviceReached;
}

void MessageMarks::sendAll(Tally& tally) {
    // Works on a copy, because sendOne() removes entries from `marks` and would upset a loop over
    // it. Sorting makes the order follow the mark values and not the order of the clicks.
    std::vector<std::int64_t> waiting = marks;
    std::ranges::sort(waiting);
    const int all = static_cast<int>(waiting.size());
    Wait wait(working);
    wait.cancellable();
    int done = 0;
    for (const std::int64_t mark : waiting) {
        // Asked before each message, so a cancellation leaves this mark and the later ones in
        // place.
        if (!wait.progress(done, all)) {
            tally.why = "se canceló el envío";
            return;
        }
        // `done` counts messages dealt with, sent or not: the first call gets 0, and with three
        // marks the last gets 2.
        if (!sendOne(mark, wait, done++, all, tally)) return;
    }
}

void MessageMarks::send() {
    if (!canSendMessages())
        return message(
            "No se pueden enviar mensajes: falta ServidorSMS en la configuración de la estación (Quorvis.ini).");
    if (marks.empty()) return message("No hay registros marcados para enviar.");
    if (!confirm("Está seguro de enviar mensaje de texto de los registros marcados ?")) return;
    // Filled by reference as the messages go out, so the counts reached before a DbError still
    // appear in the report.
    Tally tally;
    try {
        sendAll(tally);
    } catch (const qv::DbError& error) {
        qv::logError("Enviando mensajes", error);
        tally.why = error.what();
    }
    std::string report = "Mensajes enviados: " + std::to_string(tally.sent) + ".";
    if (tally.passedOver)
        report += "|Omitidos por no tener ya saldo o teléfono: " + std::to_string(tally.passedOver) + ".";
    // With five marks, three sent, one passed over and one refused, the report gives 3, 1 and 1,
    // and the reason belongs to the refused one. Since marks remain, the warning icon is shown.
    if (!marks.empty())
        report += "|No enviados, que siguen marcados: " + std::to_string(marks.size()) + ".|Motivo: " + tally.why;
    message(report, marks.empty() ? Icon::done : Icon::warning);
}

List& addBalanceList(Window& w, AgedBalance& row, std::vector<AgedBalance>& rows) {
    // The order must match byAge, because the position of a caption is also the index of its
    // amount.
    constexpr const char* ages[] = {"No Vencido",   "Vencido a 30",  "Vencido a 60",
                                    "Vencido a 90", "Vencido a 120", "Vencido mas de 120"};
    // Binds the columns to `row` and reads from `rows`; both belong to the caller and have to live
    // as long as the window. Each list needs a `row` of its own.
    List& list = w.list(row, rows).empty("Sin documentos pendientes");
    list.column("Nombre", row.nombre).width(22);
    keepWidth(list, 18);
    list.column("Documento", row.numref).width(9);
    list.column("Emisión", row.fecemis, "d05b");
    list.column("Vncto", row.fecvenc, "d05b");
    list.column("Dias", row.diasven, "n-4b");
    list.column("Saldo Actual", row.remaining, "n17.2b").width(10);
    for (std::size_t age = 0; age < std::size(ages); ++age) list.column(ages[age], row.byAge[age], "n17.2b").width(9);
    list.column("Tipo", row.age, "n1");
    list.column("Telefono", row.contelefono).tick();
    return list;
}

}  // namespace

void SMS_Clientes_CxC() {
    std::optional<AgingFilter> filter = Pedir_DatosA();
    if (!filter) return;
    // Set after the filter window closes, so it overrides whatever was chosen there.
    filter->summarised = false;
    std::vector<AgedBalance> withPhone = agedBalances(*filter, dct->fechaproceso), without;
    const auto unreachable = [](const AgedBalance& each) {
        return !each.contelefono || each.codigo == reservedCustomer;
    };
    // The rows without a phone, and those of the reserved customer, are copied before they are
    // erased; the other way round the second tab would be empty.
    std::ranges::copy_if(withPhone, std::back_inserter(without), unreachable);
    std::erase_if(withPhone, unreachable);

    AgedBalance row, otherRow;
    MessageMarks messages;
    messages.compose = [&](std::int64_t mark) {
        // Marks start at 1, so mark 1 is withPhone[0]. The vector must not be reordered or
        // shortened while marks exist, or they would point to other customers.
        return balanceMessage(withPhone[static_cast<std::size_t>(mark - 1)], dct->fechaproceso);
    };
    Window w("SMS");
    w.full();
    w.tab("&1) Clientes con teléfono asignado");
    List& rows = addBalanceList(w, row, withPhone).marks(messages.marks);
    rows.accepted([&] {
        if (rows.any()) messages.toggle(rows.row() + 1);
    });
    w.tab("&2) Clientes sin teléfono asignado");
    addBalanceList(w, otherRow, without).accepted([] {});
    w.tab("");
    w.band();
    messages.addCount(w);
    const auto backToRows = [&] { w.focus(rows); };
    const auto markAll = [&] {
        // Replaces the marks instead of adding to them: with four rows they become 1, 2, 3, 4,
        // whatever was marked before.
        messages.marks.resize(withPhone.size());
        std::iota(messages.marks.begin(), messages.marks.end(), 1);
    };
    const auto unmarkAll = [&] {
        if (MessageMarks::confirm("Está seguro de quitar la marca a todos los registros para envío de mensaje ?"))
            messages.marks.clear();
    };
    w.command("&Marcar todos", markAll).accepted(backToRows);
    w.command("&Desmarcar Todos", unmarkAll).accepted(backToRows);
    w.command("&Enviar", [&] { messages.send(); }).icon("send").main().accepted(backToRows);
    w.cancel("&Salir");
    w.run();
}

void SMS_Clientes_Libre() {
    ProCliML pro;
    qv::Text<100> text;
    MessageMarks messages;
    messages.namesReceiver = true;
    // The text is read when each message is composed, so it is the wording at the time of sending
    // that goes out.
    messages.compose = [&](std::int64_t customer) { return freeMessage(customer, text.str()); };
    Browse w("Clientes para envío SMS", Request::View, pro, ProCliML::keypro01);
    w.rows.column("Código", pro.codigo, "s15");
    w.rows.column("Nombre", pro.nombre, "s60").only(pro.tipreg, docSide::customer).rows(9).marks(messages.marks);
    w.rows.where("móvil", "PRO:CODIGO <> '" + std::string(reservedCustomer) + "' and PRO:NUMERO_MOVIL <> ''");
    w.order("&1) Por código", ProCliML::keypro01).order("&2) Por &nombre", ProCliML::keypro02);
    w.column();
    w.image(pro.foto).size(180, 180);
    w.band();
    messages.addCount(w);
    w.memo("Mensaje:", text, 2);
    const auto backToRows = [&] { w.focus(w.rows); };
    const auto markAll = [&] {
        // These values replace the marks, and must be of the same kind as pro.rid, which toggle()
        // receives from the list.
        if (MessageMarks::confirm("Desea marcar todos los clientes?.")) messages.marks = customersWithPhone();
    };
    const auto unmarkAll = [&] {
        if (MessageMarks::confirm("Desea desmarcar todos los clientes?.")) messages.marks.clear();
    };
    const auto send = [&] {
        // Checked here because MessageMarks knows nothing of the typed text; without it the marked
        // customers would be handled with an empty message.
        if (text.empty()) return message("No indicó ningún mensaje para enviar..", Icon::warning, "Mensaje al usuario");
        messages.send();
    };
    w.command("&Marcar todos", markAll).accepted(backToRows);
    w.command("&Desmarcar todos", unmarkAll).accepted(backToRows);
    w.command("&Enviar", send).icon("send").main().accepted(backToRows);
    w.opened([&] {
        w.rows.accepted([&] {
            if (w.rows.any()) messages.toggle(pro.rid);
        });
    });
    // Takes the mark off again when the highlighted customer cannot get messages, so toggle()
    // needs no check of its own. A rid of zero is left alone.
    w.computed([&] {  // a mark is always set on the highlighted row
        if (pro.rid && !canGetMessages(pro)) std::erase(messages.marks, pro.rid);
    });
    w.run();
}

void SMS_Ventas_Dia() {
    qv::Date date = qv::Date::today();
    Window w("SMS Ventas diarias");
    w.group();
    w.entry("Fecha:", date, "d06b").tip("Seleccione fecha");
    w.command("&Enviar", [] {}).icon("send").enable(false).tip("No hay definido un mensaje de ventas diarias.");
    w.cancel("&Salir").main();
    w.run();
}

}  // namespace shop::receivables
