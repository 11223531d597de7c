#include "data/documents/summary.h"

#include <functional>
#include <utility>

#include "data/company/amount_text.h"
#include "data/company/session.h"
#include "data/documents/kinds.h"
#include "data/money.h"
#include "data/notify/notify.h"
#include "data/tables/cpdocuml.h"
#include "data/users/permissions.h"
#include "runtime/store/connection.h"
#include "runtime/store/view.h"
#include "runtime/values/picture.h"
#include "runtime/windows/window.h"

using namespace ui;

namespace shop {

namespace {

/** Adds each invoice to the summary that `summaryFor` answers for its day; each return is taken off. */
void add(const std::function<Summary&(qv::Date)>& summaryFor, std::uint8_t side, const char* kind, qv::Date from,
         qv::Date to) {
    const int sign = std::string_view(kind) == docKind::invoice ? 1 : -1;
    CpdocuML cpd;
    qv::View documents(cpd, CpdocuML::keycpd09);
    documents.only(cpd.tiptran, kind).only(cpd.tipreg, side);
    documents.name("DESDE", from).name("HASTA", to);
    documents.where("fechas", "FECEMIS >= DESDE AND FECEMIS <= HASTA AND TIPODOC = 0");
    documents.need({cpd.montobru, cpd.montodes, cpd.montosub, cpd.montoimp, cpd.montotot, cpd.montocos, cpd.montopagf,
                    cpd.montosal, cpd.montoimpr, cpd.montoimpl, cpd.montoimp2, cpd.montoimp3, cpd.montoretimp,
                    cpd.fecemis});
    while (documents.next()) {
        Summary& sum = summaryFor(cpd.fecemis);
        const qv::Number due = cpd.montotot - cpd.montoretimp;
        const auto netOf = [&](const qv::Number& part) { return (cpd.montosub * part / due).rounded(2) * sign; };
        const qv::Number cash = netOf(cpd.montopagf);
        sum.gross += cpd.montobru * sign;
        sum.discounts += cpd.montodes * sign;
        sum.net += cpd.montosub * sign;
        sum.vat += (cpd.montoimp + cpd.montoimpr + cpd.montoimpl) * sign;
        sum.tax2 += cpd.montoimp2 * sign;
        sum.tax3 += cpd.montoimp3 * sign;
        sum.total += cpd.montotot * sign;
        sum.costs += cpd.montocos * sign;
        sum.cash += cash;
        sum.credit += netOf(cpd.montopagf + cpd.montosal) - cash;
        sum.profit = sum.net - sum.costs;
        ++(sign > 0 ? sum.invoices : sum.returns);
    }
}

qv::Date firstOfMonth(qv::Date day) { return day - (day.dayOfMonth() - 1); }

/** A day or a month on the screen. */
class Period {
  public:
    Period(bool month, std::uint8_t side) : month_(month), side_(side), day_(dct->fechaproceso) {
        if (month) day_ = firstOfMonth(day_);
    }
    void run();

  private:
    void step(int by) {
        day_ = month_ ? firstOfMonth(day_).addMonths(by) : day_ + by;
        count();
    }
    void count() {
        known_ = false;  // when reading fails, no amount may pass for the sum
        try {
            sum_ = summaryOf(side_, day_, month_ ? day_.addMonths(1) - 1 : day_);
            known_ = true;
        } catch (const qv::DbError& error) { showError(error); }
    }
    void send() const;

    const bool month_;
    const std::uint8_t side_;
    qv::Date day_;
    Summary sum_;
    bool known_ = false;
};

void Period::send() const {
    if (!dct->activarveltovigral || dct->tokenveltovigral.empty())
        return message("Servicio de notificaciones Velto Vigral, no instalado, no se puede ejecutar esta opción.",
                       Icon::warning, "Mensaje de Notificación");
    const auto amount = [](const Money& value) { return amountText(qv::Number(value), "n15.2"); };
    notify(month_ ? Event::monthlySummary : Event::dailySummary, {{"day", qv::show(day_, "d06")},
                                                                  {"net", amount(sum_.net)},
                                                                  {"tax", amount(sum_.taxes())},
                                                                  {"total", amount(sum_.total)},
                                                                  {"costs", amount(sum_.costs)},
                                                                  {"profit", amount(sum_.profit)},
                                                                  {"cash", amount(sum_.cash)},
                                                                  {"credit", amount(sum_.credit)}});
}

void Period::run() {
    Window w(std::string(month_ ? "Resumen mensual " : "Resumen diario ") + (side_ ? "ventas" : "compras"),
             month_ ? "ResumenMes" : "ResumenDiario");
    const auto known = [this] { return known_; };
    const auto amount = [&](const std::string& caption, Money& value) -> Control& {
        return w.text(caption, value, "n-15.2").showIf(known);
    };
    w.text("Fecha:", day_, "d06b");
    w.text(month_ ? "Las flechas cambian el mes." : "Las flechas cambian el día.").tone(Tone::muted).beside();
    w.band();
    w.column();
    w.group("Documentos");
    amount("Total:", sum_.gross);
    amount("Descuentos:", sum_.discounts);
    amount("Total neto:", sum_.net);
    amount(glo->idimpuesto + ":", sum_.vat);
    for (const auto& [name, tax] :
         {std::pair(dct->idimpuesto2.str(), &sum_.tax2), {dct->idimpuesto3.str(), &sum_.tax3}})
        amount((name.empty() ? "Otro impuesto" : name) + ":", *tax).showIf([this, tax] { return known_ && *tax != 0; });
    amount("Total operación:", sum_.total);
    w.text("Nro. de Facturas:", sum_.invoices, "n10").showIf(known);
    w.text("Nro. de Devoluciones:", sum_.returns, "n10").showIf(known);
    w.column();
    w.group("Resultado");
    amount("Neto Operación:", sum_.net);
    amount("Costos:", sum_.costs).hidden(!side_ || !may::seeCosts());
    amount("Utilidad:", sum_.profit).hidden(!side_ || !may::seeCosts());
    amount("Neto Contado:", sum_.cash);
    amount("Neto Crédito:", sum_.credit);
    w.command("Enviar notificación", [this] { send(); })
        .icon("send")
        .enableIf(known)
        .tip("Permite enviar notificación del resumen diario\na través de Velto Vigral");
    for (const int key : {key::Up, key::PageUp, key::Right}) w.on(key, [this] { step(1); });
    for (const int key : {key::Down, key::PageDown, key::Left}) w.on(key, [this] { step(-1); });
    count();
    w.ok("&Aceptar");
    w.cancel("&Salir");
    w.run();
}

}  // namespace

Summary summaryOf(std::uint8_t side, qv::Date from, qv::Date to) {
    Summary sum;
    for (const char* kind : {docKind::invoice, docKind::invoiceReturn})
        add([&](qv::Date) -> Summary& { return sum; }, side, kind, from, to);
    return sum;
}

std::map<qv::Date, Summary> dailySummaries(std::uint8_t side, qv::Date from, qv::Date to) {
    std::map<qv::Date, Summary> days;
    for (const char* kind : {docKind::invoice, docKind::invoiceReturn})
        add([&](qv::Date day) -> Summary& { return days[day]; }, side, kind, from, to);
    return days;
}

void ResumenDiario(const Context& context) { Period(false, context.tipreg).run(); }
void ResumenMes(const Context& context) { Period(true, context.tipreg).run(); }

}  // namespace shop
