#include "reports/rows/day_closing.h"

#include "data/company/numbers.h"
#include "data/documents/kinds.h"
#include "data/tables/parameml.h"
#include "runtime/values/picture.h"

namespace shop::reports {

namespace {

constexpr std::string_view allStations = "00";

/** The database raises that one column, so that no other counter of the company row is written back. */
std::int32_t raiseCounter(std::int32_t ParameML::* counter) {
    ParameML par;
    qv::inTransaction([&] {
        par.control = 1;
        if (!qv::get(par)) throw print::Trouble("No se pudo cerrar la jornada: faltan los parámetros de la empresa.");
        qv::adjust(par, {{par.*counter, 1}});
    });
    return par.*counter;
}

}  // namespace

void closeDay(Launch& run, Closing kind) {
    const qv::Variable typed = run.value("EstacionJornada");
    const std::string station = qv::show(kind == Closing::partial ? typed.read().asNumber() : qv::Number(), "n02");
    typed.write(station);

    CpdocuML cpd;
    qv::View invoices(cpd, CpdocuML::keycpd09);
    invoices.only(cpd.tiptran, docKind::invoice).only(cpd.tipreg, docSide::customer);
    invoices.only(cpd.fecemis, run.value("FechaCierre").read()).need({cpd.control, cpd.numref});
    int count = 0;
    qv::Number first, last;
    while (invoices.next()) {
        if (station != allStations && stationOf(cpd.control.str()) != station) continue;
        last = qv::Value(cpd.numref).asNumber();
        if (!count++) first = last;
    }
    run.set("NroFacIni", first);
    run.set("NroFacFin", last);
    run.set("TotalFacJornada", count);
    if (!first || !last || run.designs()) return;
    const auto counter = kind == Closing::partial ? &ParameML::nrociepar : &ParameML::nrociedef;
    run.record<ParameML>("PAR").*counter = raiseCounter(counter);
}

}  // namespace shop::reports
