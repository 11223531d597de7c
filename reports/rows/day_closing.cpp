/*
 * Decides which day a user may close and carries the closing out. `closeDay` brings the station to
 * two digits, lists the day's invoices for it, leaves their range and count in the run, and raises
 * a company counter last, only if there is something to list.
 */
#include "reports/rows/day_closing.h"

#include "data/company/numbers.h"
#include "data/company/processing_date.h"
#include "data/company/session.h"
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
        // Thrown before the counter is touched.
        if (!qv::get(par)) throw print::Trouble("No se pudo cerrar la jornada: faltan los parámetros de la empresa.");
        qv::adjust(par, {{par.*counter, 1}});
    });
    return par.*counter;
}

/** The numbers of the documents that the closings list, in the order of their entry. Manual invoices are not listed. */
std::vector<qv::Number> numbersOfDay(const char* kind, const qv::Value& day, const std::string& station) {
    CpdocuML cpd;
    qv::View documents(cpd, CpdocuML::keycpd09);
    documents.only(cpd.tiptran, kind).only(cpd.tipreg, docSide::customer).only(cpd.fecemis, day);
    documents.need({cpd.control, cpd.numref, cpd.tipodoc});
    // The station is worked out from the control key, so it is tested on each row read and not in
    // the view.
    std::vector<qv::Number> numbers;
    while (documents.next())
        if (!cpd.tipodoc && (station == allStations || stationOf(cpd.control.str()) == station))
            numbers.push_back(qv::Value(cpd.numref).asNumber());
    return numbers;
}

bool mayClose(qv::Date day) { return dct->cambiafeccierred || isProcessingDate(day); }

}  // namespace

qv::Date proposedClosingDay() {
    const qv::Date today = qv::Date::today();
    return mayClose(today) ? today : dct->fechaproceso;
}

qv::Verdict checkClosingDay(qv::Date day) {
    // Tested first, because a user who may change the date would pass `mayClose` with no day at
    // all.
    if (!day) return "No indicó la fecha del proceso...";
    if (mayClose(day)) return "";
    return "Ud. no está autorizado para cambiar la fecha del cierre diario.|Indique la fecha de proceso, " +
           qv::show(proposedClosingDay(), "d06") + ".";
}

void closeDay(ReportRun& run, Closing kind) {
    const qv::Variable typed = run.value("EstacionJornada");
    // Station 3 becomes "03". A definitive closing ignores what was typed and takes zero, which
    // gives "00", the value of `allStations`.
    const std::string station = qv::show(kind == Closing::partial ? typed.read().asNumber() : qv::Number(), "n02");
    typed.write(station);

    const qv::Value day = run.value("FechaCierre").read();
    const std::vector<qv::Number> invoices = numbersOfDay(docKind::invoice, day, station);
    run.set("NroFacIni", invoices.empty() ? qv::Number() : invoices.front());
    run.set("NroFacFin", invoices.empty() ? qv::Number() : invoices.back());
    run.set("TotalFacJornada", static_cast<int>(invoices.size()));
    // Returns are looked up only when there are no invoices. A day with two returns alone shows
    // zero for first, last and count, yet still raises the counter.
    if (run.designs() || (invoices.empty() && numbersOfDay(docKind::invoiceReturn, day, station).empty())) return;
    const auto counter = kind == Closing::partial ? &ParameML::nrociepar : &ParameML::nrociedef;
    // `raiseCounter` works on a record of its own, so the new number is copied to the one the run
    // holds.
    run.record<ParameML>("PAR").*counter = raiseCounter(counter);
}

}  // namespace shop::reports
