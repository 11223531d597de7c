/*
 * Shows the sums of one day or one month in a window and moves to the neighbouring period by key.
 * run() binds the controls to fields of Period, so count() only has to refill those fields, and
 * step() to move day_ and count again. known_ ties them together: while it is false the amounts
 * are hidden and the notification command is disabled. count() therefore has to run once before
 * the window opens.
 */
#include "data/company/amount_text.h"
#include "data/company/session.h"
#include "data/documents/summary.h"
#include "data/notify/notify.h"
#include "data/users/permissions.h"
#include "runtime/store/connection.h"
#include "runtime/values/picture.h"
#include "runtime/windows/window.h"

using namespace ui;

namespace shop {

namespace {

// 17 June less 16 days is 1 June.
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
        // Going from the first makes each month step land on a date that exists; a 31st has no
        // counterpart in a shorter month.
        day_ = month_ ? firstOfMonth(day_).addMonths(by) : day_ + by;
        count();
    }
    void count() {
        known_ = false;  // when reading fails, no amount may pass for the sum
        try {
            // Both ends are included, so a month ends on the day before the next one starts: from
            // 1 February 2024 to 1 March less 1, which is 29 February.
            sum_ = summaryOf(side_, day_, month_ ? day_.addMonths(1) - 1 : day_);
            // The controls need fields to refer to, while Summary works these two out on each
            // call, so they are kept here and renewed together with sum_.
            earned_ = sum_.earned();
            apart_ = sum_.settledApart();
            known_ = true;
        } catch (const qv::DbError& error) { showError(error); }
    }
    void send() const;

    const bool month_;
    const std::uint8_t side_;
    qv::Date day_;
    Summary sum_;
    Money earned_, apart_;
    bool known_ = false;
};

void Period::send() const {
    if (!dct->activarveltovigral || dct->tokenveltovigral.empty())
        return message("Servicio de notificaciones Velto Vigral, no instalado, no se puede ejecutar esta opción.",
                       Icon::warning, "Mensaje de Notificación");
    const auto amount = [](const Money& value) { return amountText(qv::Number(value), "n15.2"); };
    // The profit that is sent is earned_, after credit notes, as in the window, and not
    // sum_.profit.
    notify(month_ ? Event::monthlySummary : Event::dailySummary, {{"day", qv::show(day_, "d06")},
                                                                  {"net", amount(sum_.net)},
                                                                  {"tax", amount(sum_.taxes())},
                                                                  {"total", amount(sum_.total)},
                                                                  {"costs", amount(sum_.costs)},
                                                                  {"profit", amount(earned_)},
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
    // value is captured by reference, so the condition follows each new count. It names known_
    // again in order to hold by itself, without the condition that amount() sets.
    const auto unlessZero = [&](const std::string& caption, Money& value) -> Control& {
        return amount(caption, value).showIf([this, &value] { return known_ && value != 0; });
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
    // The pointers keep the controls on the fields of sum_ itself; the pairs are only temporary.
    for (const auto& [name, tax] :
         {std::pair(dct->idimpuesto2.str(), &sum_.tax2), {dct->idimpuesto3.str(), &sum_.tax3}})
        unlessZero((name.empty() ? "Otro impuesto" : name) + ":", *tax);
    amount("Total operación:", sum_.total);
    w.text("Nro. de Facturas:", sum_.invoices, "n10").showIf(known);
    w.text("Nro. de Devoluciones:", sum_.returns, "n10").showIf(known);
    w.column();
    w.group("Resultado");
    amount("Neto Operación:", sum_.net);
    unlessZero("Notas de crédito:", sum_.notes).tip("Lo que se rebajó después de vender, sin impuestos.");
    amount("Costos:", sum_.costs).hidden(!side_ || !may::seeCosts());
    amount("Utilidad:", earned_).hidden(!side_ || !may::seeCosts());
    amount("Neto Contado:", sum_.cash).tip("Lo que se pagó en la misma venta.");
    amount("Neto Crédito:", sum_.credit).tip("Lo que se debe hoy.");
    unlessZero("Neto Saldado Aparte:", apart_).tip("Lo que se cobró, se rebajó o se devolvió después de la venta.");
    w.command("Enviar notificación", [this] { send(); })
        .icon("send")
        .enableIf(known)
        .tip("Permite enviar notificación del resumen diario\na través de Velto Vigral");
    for (const int key : {key::Up, key::PageUp, key::Right}) w.on(key, [this] { step(1); });
    for (const int key : {key::Down, key::PageDown, key::Left}) w.on(key, [this] { step(-1); });
    // Comes before w.run() so that the window opens with figures. If reading fails, the amounts
    // stay hidden, and the next arrow key tries again with another period.
    count();
    w.ok("&Aceptar");
    w.cancel("&Salir");
    w.run();
}

}  // namespace

void ResumenDiario(const Context& context) { Period(false, context.tipreg).run(); }
void ResumenMes(const Context& context) { Period(true, context.tipreg).run(); }

}  // namespace shop
