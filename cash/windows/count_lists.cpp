/*
 * Lists register openings and closings, the cash held by denomination, and the cash lines of one
 * document, and has the user count sales that lack a count. Both ways to a missing count take the
 * sales from uncountedSales for the signed-in user's opening and pass them to countSale, which
 * opens the count window. That window does the storing; the lists here only read.
 */
#include "cash/windows/count_lists.h"

#include <algorithm>
#include <tuple>

#include "cash/rules/counts.h"
#include "cash/windows/count_window.h"
#include "data/cash/register_tables.h"
#include "data/company/session.h"
#include "data/documents/kinds.h"
#include "runtime/values/picture.h"
#include "runtime/windows/window.h"

using namespace ui;

namespace shop::cash {

/** A day as the stored times begin: "2026-03-05". */
static std::string storedDay(qv::Date day) {
    // The year comes first and every part has a fixed width, so comparing these texts also
    // compares the times.
    std::string text = qv::Picture("d10").show(day);
    std::ranges::replace(text, '/', '-');
    return text;
}

void AperturasCierresCaja() {
    RegisterEvent event;
    qv::Date day = qv::Date::today();
    std::string from, to;
    Window w("Aperturas y cierres de caja");
    w.entry("Filtrar por fecha:", day, "d06b");
    auto& filter = w.button("&Filtrar", {}).icon("filter").beside();
    List& rows = w.list(event, RegisterEvent::keydiag01);
    rows.column("Usuario", event.coduser).width(14);
    rows.column("Operación", event.operacion).width(10);
    rows.column("Fecha y hora de operación", event.fechahora).width(26);
    rows.rows(12).empty("No hay aperturas ni cierres");
    rows.view().name("DESDE", from).name("HASTA", to);
    auto& details = w.command("&Detalles", [&] {
        ContenidoAperturaCierreCaja(event);
        w.focus(rows);
    });
    details.icon("eye").main().enableIf([&] { return rows.any(); });
    w.cancel("&Cerrar");

    // The condition is set only here, so the window opens on all days although the entry already
    // holds today. For 5 March 2026 the range runs from "2026-03-05 00:00:00" to "2026-03-05
    // 23:59:59", both included. A blank day goes back to the order of keydiag01.
    filter.accepted([&] {
        from = storedDay(day) + " 00:00:00";
        to = storedDay(day) + " 23:59:59";
        rows.view().order(day ? RegisterEvent::keydiag03 : RegisterEvent::keydiag01);
        rows.where("dia", day ? "DIAG:FECHAHORA>=DESDE AND DIAG:FECHAHORA<=HASTA" : "");
        w.focus(rows);
    });
    w.opened([&] {
        rows.go(-1);
        w.focus(rows);
    });
    w.run();
}

void MovimientosCajaTemp() {
    RegisterContent content;
    Window w("Contenido de HCMFactores file", "movimientoscajatemp");
    w.tab("&1) Por Cuota");
    List& rows = w.list(content, RegisterContent::keyfac01);
    rows.column("CONTROL", content.control, "n_10");
    rows.column("CONTROLCAJA", content.controlcaja, "n_10");
    rows.column("DENOMINACIÓN", content.denominacion).width(30);
    rows.column("VALOR", content.valor, "n-14.2");
    rows.column("CANTIDAD", content.cantidad, "n-14");
    rows.rows(12).empty("Ninguna caja abierta tiene efectivo contado");
    w.run();
}

/** Counts what is missing of a sale. False: the user has left a count. */
static bool countSale(const UncountedSale& sale) {
    // An amount of zero counts as done without opening a window. The description is more than a
    // caption: MovimientosCaja compares it with "Entrada de efectivo en caja." to tell cash in
    // from cash out, so the texts must stay the same in both places.
    const auto count = [&](const char* description, const Money& amount) {
        return amount == 0 || MovimientosCaja(description, docKind::invoice, sale.control, amount, sale.number);
    };
    return count("Entrada de efectivo en caja.", sale.cashIn) && count("Salida de efectivo en caja.", sale.change);
}

void offerMissingCounts() {
    const Opening opening = currentOpening(glo->coduser.str());
    // The sales are read again in each round, so the question names only what is still missing.
    // The loop ends when nothing is left or the user declines.
    for (std::vector<UncountedSale> sales; !(sales = uncountedSales(opening)).empty();) {
        Money cash;
        // Net cash per sale: 100 received with 20 in change adds 80.
        for (const UncountedSale& sale : sales) cash += sale.cashIn - sale.change;
        const std::string some = sales.size() == 1 ? "1 venta" : std::to_string(sales.size()) + " ventas";
        if (!ask("Falta contar el efectivo de " + some + " de esta caja, por " + qv::show(qv::Number(cash), "n-23.2") +
                 ".|¿Desea contarlo ahora?"))
            return;
        // all_of stops at the first count the user leaves. Its result is not needed, since the
        // next round finds the remaining sales itself.
        std::ignore = std::ranges::all_of(sales, countSale);
    }
}

void MovimientosCajaDetalle(const std::string& control) {
    // Asked before the list is opened, so that lines counted now already appear in it. If the user
    // declines or leaves the count, the list opens all the same.
    for (const UncountedSale& sale : uncountedSales(currentOpening(glo->coduser.str()), control))
        if (ask("Falta contar el efectivo de este documento.|¿Desea contarlo ahora?", true)) countSale(sale);
    RegisterCashFlow line;
    Window w("Entrada/Salida de efectivo por operación");
    List& rows = w.list(line, RegisterCashFlow::keyparr02).only(line.controloperacion, std::string(control));
    rows.column("OPERACIÓN", line.operacion).width(10);
    rows.column("DENOMINACIÓN", line.denominacion).width(26);
    rows.column("VALOR", line.valor, "n-23.2").width(14);
    rows.column("CANTIDAD", line.cantidad, "n-14").width(10);
    rows.column("FECHA Y HORA", line.fechahora).width(20);
    rows.rows(9).empty("No se contó el efectivo de este documento");
    w.cancel("&Cerrar");
    w.run();
}

}  // namespace shop::cash
