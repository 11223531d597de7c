#include <map>
#include <tuple>

#include "data/documents/kinds.h"
#include "data/tables/cierrediariotmp.h"
#include "data/tables/tipostar.h"
#include "reports/rows/documents.h"
#include "reports/rows/families.h"
#include "reports/rows/filling.h"
#include "runtime/store/snapshot.h"

namespace shop::reports {

namespace {

/** TTCD:SORTRPT */
enum Section : std::uint8_t { none, invoices, returns, receipts };

/**
 * The payment that is stored with an invoice repeats the invoice's own money. An advance or a credit note is a receipt
 * only when it moved money.
 */
Section sectionOf(const CpdocuML& cpd) {
    if (cpd.tiptran == docKind::invoice) return invoices;
    if (cpd.tiptran == docKind::invoiceReturn) return returns;
    if (cpd.tiptran == docKind::paymentOfInvoice && cpd.numdoc.str() == cpd.numref.str() + "R") return none;
    const bool paid = cpd.montoefe || cpd.montoche || cpd.montotar || cpd.montoinstru1 || cpd.montoinstru2;
    return cpd.tiptran.str().starts_with("PAGx") || (cpd.tiptran.str().starts_with("N/Cx") && paid) ? receipts : none;
}

/** The column of an instrument by its TAR:FUNCION. */
auto& columnOf(CierreDiarioTMP& row, int function) {
    enum { creditCard = 0, cheque = 1, debitCard = 3 };
    if (function == creditCard) return row.totalcredito;
    if (function == debitCard) return row.totaldebito;
    return function == cheque ? row.totalcheque : row.totalotro;
}

/** A receipt does not store the function of its card, so the instrument tells it. */
void addMoney(CierreDiarioTMP& row, const CpdocuML& cpd, const TiposTar& card) {
    row.totefectivo = cpd.montoefe - cpd.cambio;
    row.totalcheque = qv::Number(cpd.montoche);
    columnOf(row, card.rid ? card.funcion : cpd.funciontar) += cpd.montotar;
    columnOf(row, cpd.funcion1) += cpd.montoinstru1;
    columnOf(row, cpd.funcion2) += cpd.montoinstru2;
    row.montomov = row.totefectivo + row.totalcheque + row.totaldebito + row.totalcredito + row.totalotro;
}

/** One row for each invoice, return and receipt of the days. Every row of a receipt carries its whole payment. */
void fillDailyClosing(ReportRun& run) {
    const DateRange days = run.dates();
    const qv::Snapshot oneState(qv::connectionOf(CpdocuML::description()));
    CpdocuML cpd;
    TiposTar card;
    qv::View documents(cpd, CpdocuML::keycpd20);
    documents.join(card, {{card.codtar, cpd.codtar}});
    documents.only(cpd.tipreg, docSide::customer).where("dias", within("CPD:FECEMIS", days));
    documents.need({cpd.control, cpd.tipreg, cpd.tiptran, cpd.codigo, cpd.fecemis, cpd.numref, cpd.numdoc, cpd.montoefe,
                    cpd.cambio, cpd.montoche, cpd.montotar, cpd.funciontar, cpd.montoinstru1, cpd.funcion1,
                    cpd.montoinstru2, cpd.funcion2, card.funcion});
    std::map<std::string, std::string> products;
    LinesByMonth lines({"DESCRIP1"}, [&](const DetMovML& line, const InventML&) {
        appendDescription(products[line.control.str()], line, 1999);
    });
    std::set<std::tuple<qv::Date, std::string, bool, std::string>> seenReceipts;
    FillingProgress progress(run);
    RowWriter<CierreDiarioTMP> rows;
    while (documents.next() && progress.goesOn(cpd.fecemis, days)) {
        const Section section = sectionOf(cpd);
        if (section == none) continue;
        const bool numbered = section == receipts && !cpd.numdoc.empty();
        const bool payment = cpd.tiptran.str().starts_with("PAGx");  // credit notes have a counter of their own
        if (numbered && !seenReceipts.emplace(cpd.fecemis, cpd.codigo.str(), payment, cpd.numdoc.str()).second)
            continue;
        CierreDiarioTMP& row = rows.add();
        row.identificador = cpd.control.str();
        row.tiptran = cpd.tiptran.str();
        row.fecha = cpd.fecemis;
        row.numdoc = qv::Number::of(numbered ? cpd.numdoc.str() : cpd.numref.str());
        row.tipomov = section == returns ? "D" : "A";
        row.sortrpt = section;
        addMoney(row, cpd, card);
        if (section == receipts) continue;
        lines.readAround(cpd, days);
        row.lstproductos = products[cpd.control.str()];
    }
    rows.flush();
}

}  // namespace

void addRegisterMovementsHooks(ReportRun& run) {
    if (!run.dated) run.setDates({qv::Date::today(), qv::Date::today()});
}

void addDailyClosingHooks(ReportRun& run) {
    run.fill([&run] { fillDailyClosing(run); });
}

}  // namespace shop::reports
