/*
 * Runs the collection schedule: a list of aged customer balances in which the user sets how much
 * to collect of each document. Programador_de_Cobros() gets the filter from Pedir_DatosA(), has
 * scheduleFor() find or build the schedule, and shows it in a window. That window works on the
 * kept schedule itself and not on a copy, so marks and amounts are still there when it is opened
 * again.
 */
#include "data/company/session.h"
#include "data/documents/kinds.h"
#include "data/lookups/lookups.h"
#include "receivables/windows/procedures.h"
#include "receivables/windows/shared_fields.h"
#include "reports/reports.h"
#include "runtime/store/long_work.h"

using namespace ui;

namespace shop::receivables {

namespace {

/** The schedule that was worked on last, or a new one if the filter asks for it. It lasts until the program ends. */
Schedule& scheduleFor(const AgingFilter& filter) {
    // The first call builds a schedule whatever the filter says about restarting. A restart
    // overwrites the same object, so amounts set earlier are lost. If agedBalances() throws, the
    // assignment does not take place and the former schedule stays.
    static std::optional<Schedule> kept;
    if (kept && !filter.restart) return *kept;
    const Wait wait("Un momento por favor procesando información...");
    const qv::LongWork longWork;
    kept = Schedule{agedBalances(filter, dct->fechaproceso), {}};
    return *kept;
}

void addColumns(List& rows, AgedBalance& row) {
    rows.column("Nombre", row.nombre).width(28);
    rows.column("Documento", row.numref).width(10);
    rows.column("Emisión", row.fecemis, "d05");
    rows.column("Vencimiento", row.fecvenc, "d05");
    rows.column("Dias", row.diasven, "n-5");
    rows.column("Saldo Actual", row.remaining, "n-23.2").width(12);
    rows.column("Saldo Anterior", row.montosal, "n-23.2").width(12);
    rows.column("Monto a Cobrar", row.montoabono, "n-23.2").width(12);
}

}  // namespace

std::optional<AgingFilter> Pedir_DatosA() {
    AgingFilter filter;
    ProCliML pro;
    Vendedores ven;
    const auto open = [&] { return filter.restart; };
    const auto byAge = [&] { return open() && filter.by == AgingFilter::byAge; };
    const auto byDate = [&] { return open() && filter.by == AgingFilter::byDate; };
    Window w("Parámetros de programador de cobros");
    w.check(" Desea Iniciar los datos", filter.restart);
    w.group();
    w.option("Incluir:", filter.bySeller, {{"Todos los Clientes", 0}, {"Todos los Vendedores", 1}}).enableIf(open);
    Control& from = w.entry("Desde :", filter.fromCustomer).size(130).lookup(pro, SelecClientes).within(pro.tipreg, 1);
    from.enableIf([&] { return open() && !filter.bySeller; });
    Control& seller = w.entry("Vendedor:", filter.seller).size(130).lookup(ven, SeleccVendedores);
    seller.enableIf([&] { return open() && filter.bySeller; });
    w.group();
    // The numbers are stored in filter.by and have to agree with AgingFilter::byAge and byDate,
    // which the conditions above compare to decide which fields are enabled.
    w.option("Elegir:", filter.by, {{"Por Vencimiento", 1}, {"Por Fecha", 2}}).enableIf(open);
    w.check(" Todos", filter.allAges).enableIf(byAge);
    w.drop("Antigüedad:", filter.age,
           {{" No Vencidos", 0},
            {" Vencida de 0 a 30 días", 1},
            {" Vencida de 31 a 60 días", 2},
            {" Vencida de 61 a 90 días", 3},
            {" Vencida de 91 a 120 días", 4},
            {"Vencida a más de 120 días", 5}})
        .enableIf([&] { return byAge() && !filter.allAges; });
    w.entry("Desde :", filter.dueFrom, "d06b").enableIf(byDate);
    w.entry("Hasta :", filter.dueUntil, "d06b").beside().enableIf(byDate);
    w.group();
    w.option("Mostrar:", filter.summarised, {{"Detallado", 0}, {"Resumido", 1}}).enableIf(open);
    w.ok("&Aceptar");
    w.cancel("&Cancelar");
    if (!w.run()) return std::nullopt;
    // Without a restart, whatever the fields still hold is dropped and a default filter is
    // returned. scheduleFor() uses that one if no schedule has been kept yet.
    return filter.restart ? filter : AgingFilter();
}

void Programador_de_Cobros() {
    const std::optional<AgingFilter> filter = Pedir_DatosA();
    if (!filter) return;
    Schedule& schedule = scheduleFor(*filter);
    AgedBalance row;
    Money total;
    Window w("Programador de cobros");
    w.full();
    w.tab("&1) Datos");
    List& rows = w.list(row, schedule.rows);
    addColumns(rows.marks(schedule.marks).empty("Sin documentos pendientes"), row);
    w.tab("");
    w.band();
    w.group();
    w.total("Total a Cobrar:", total, money);
    // Serves both the accepted row and the Modificar button. The empty list is ruled out first, as
    // the row number is used as an index into schedule.rows. The editor gets a copy of the amount,
    // and only a confirmed one reaches setAmount(); the reload then brings the new figure into the
    // list.
    const auto change = [&] {
        w.focus(rows);
        if (!rows.any()) return;
        const auto place = static_cast<std::size_t>(rows.row());
        if (Money amount = row.montoabono; ProgramadorCxc_Frm(schedule.rows[place], amount))
            schedule.setAmount(place, amount);
        rows.reload();
    };
    const auto print = [&] {
        w.focus(rows);
        if (reports::printSchedule(docSide::customer, schedule.printed()) == print::Outcome::empty)
            reports::tellEmpty("Programador de cobros");
    };
    rows.accepted(change);
    w.command("&Modificar", change).icon("pencil");
    w.command("&Imprimir", print).icon("printer").main();
    w.cancel("&Salir");
    w.computed([&] { total = schedule.toCollect(); });
    w.run();
}

}  // namespace shop::receivables
