/*
 * Holds the row hooks that reports over document headers share: they read fields of the current
 * record and write report variables, or change the record in memory. A hook lists in `reads` the
 * fields its row() depends on, and begin() resets what must not carry over from an earlier run.
 * LinesByMonth serves hooks that need document lines: it reads a month in one query and passes the
 * lines to a callback, which collects them by control key. The functions at the end put the hooks
 * together for a type of report.
 */
#include "reports/rows/documents.h"

#include <algorithm>

#include "data/documents/kinds.h"
#include "data/tables/almacen.h"
#include "reports/rows/delivery_notes.h"
#include "reports/rows/families.h"
#include "reports/rows/filling.h"

namespace shop::reports {

namespace {

RowHook::Fields fieldsOf(const qv::Record& record, std::initializer_list<const char*> names) {
    RowHook::Fields fields;
    for (const char* name : names) fields.push_back(record.field(name));
    return fields;
}

/** Sets `DescripProductos` to the descriptions of a document's lines, if the user has ticked "Detallar producto?". */
class ProductDescriptions final : public RowHook {
  public:
    explicit ProductDescriptions(ReportRun& run)
        : document_(run.record<CpdocuML>("CPD")),
          wanted_(run.shared("GLO:DETALLEDESCRIP", "byte")),
          text_(run.value("DescripProductos")),
          lines_({"DESCRIP1"}, [this](const DetMovML& line, const InventML&) {
              appendDescription(texts_[line.control.str()], line, static_cast<std::size_t>(text_.width));
          }) {
        // These are the key of the month's lines in readAround() and the control key under which
        // the texts are kept.
        reads = fieldsOf(document_, {"CONTROL", "TIPTRAN", "TIPREG", "FECEMIS"});
        wanted_.clear();
    }
    void row() override {
        if (wanted_.empty()) return;
        // The first document of a month fills the texts of its whole group; later ones find theirs
        // in the map. A document without lines gets an empty text.
        lines_.readAround(document_);
        text_.write(texts_[document_.control.str()]);
    }

  private:
    const CpdocuML& document_;
    const qv::Variable wanted_, text_;
    std::map<std::string, std::string> texts_;
    LinesByMonth lines_;
};

}  // namespace

Statement::Statement(ReportRun& run, const CpdocuML& document, StatementRule rule)
    : document_(document),
      rule_(rule),
      debits_(run.value("Debitos")),
      credit_(run.value("Credito")),
      balance_(run.value("Saldo")),
      kind_(run.value("TipoTran")),
      number_(run.value("NumDoc")) {
    reads = fieldsOf(document, {"TIPREG", "TIPTRAN", "CODIGO", "MONTOTOT", "NUMREF", "NUMDOC"});
}

// The last party may stay in `party_`: the balance starts from nothing here, whether or not the
// first row has the same party.
void Statement::begin() {
    balance_.clear();
    counted_.clear();
}

void Statement::row() {
    // The balance restarts wherever the party differs from that of the row before, so the rows
    // must come grouped by party.
    if (rule_.restartsByParty && std::exchange(party_, document_.codigo.str()) != document_.codigo.str())
        balance_.clear();
    // Returns before anything is written or counted, so such a row leaves the balance as it was.
    if (document_.tipreg > docSide::customer && !rule_.allOfSuppliers) return;
    const bool customer = document_.tipreg == docSide::customer && !rule_.allOfSuppliers;
    const std::string kind(qv::clip(document_.tiptran.str()));
    const bool raisesDebt = kind == docKind::invoice || kind == (customer ? docKind::debitNote : docKind::creditNote) ||
                            (rule_.bills && kind == docKind::bill);
    const bool advance = rule_.advances && kind == (customer ? docKind::customerAdvance : docKind::supplierAdvance);
    // The two sides mirror each other. A customer's invoice is a debit and what settles it a
    // credit; a supplier's invoice is a credit and what settles it a debit. So a supplier's
    // invoice of 100 writes -100 to the credit and lowers the balance by 100. An advance changes
    // the indent and the number shown, not this sign.
    const bool principal = raisesDebt || advance, debit = raisesDebt == customer;
    const qv::Number total = document_.montotot;
    debits_.write(debit ? total : 0);
    credit_.write(debit ? qv::Number(0) : -total);
    // With oncePerDocument, a document of 100 with three lines moves the balance once by 100,
    // although the debit or credit is written on all three rows.
    if (!rule_.oncePerDocument || counted_.insert(document_.rid).second)
        balance_.write(balance_.read().number + (debit ? total : -total));
    kind_.write(principal ? kind : "  " + kind);
    // A settling document shows NUMDOC and falls back on NUMREF if that is empty.
    number_.write(principal || document_.numdoc.empty() ? qv::Value(document_.numref) : qv::Value(document_.numdoc));
}

Warehouses::Warehouses(ReportRun& run, const CpdocuML& document)
    : document_(document),
      in_(run.value("Depentrada") ? run.value("Depentrada") : run.value("DepositoEntrada")),
      out_(run.value("Depsalida")) {
    reads = fieldsOf(document, {"CODALREC", "CODALENT"});
}

void Warehouses::row() {
    in_.write(name(document_.codalrec.str()));
    out_.write(name(document_.codalent.str()));
}

const std::string& Warehouses::name(const std::string& code) {
    // The empty name is stored before the lookup, so a blank or unknown code is not queried again.
    // The returned reference stays valid because a map does not move its entries.
    const auto [place, isNew] = names_.try_emplace(code);
    if (!isNew || qv::clip(code).empty()) return place->second;
    Almacen alm;
    alm.codigo = code;
    if (qv::get(alm)) place->second = alm.nombre.str();
    return place->second;
}

Observations::Observations(ReportRun& run) {
    reads = fieldsOf(*run.recordOf("OBS"), {"OBS1", "OBS2", "OBS3"});
    // The variables count from 1 and the fields from 0: OBS1 goes to `Obs1` or `Observacion1`.
    // Names that the report lacks are skipped.
    for (std::size_t i = 0; i < reads->size(); ++i)
        for (const char* name : {"Obs", "Observacion"})
            if (const qv::Variable text = run.value(name + std::to_string(i + 1)))
                texts_.emplace_back(text, (*reads)[i]);
}

void Observations::row() {
    for (const auto& [text, field] : texts_) text.write(field.read());
}

// ChangeOfSign negates these fields and WithholdingNote clears them, so a field added here changes
// both. The percentages are among them.
std::vector<qv::Variable> signedFields(CpdocuML& document) {
    return fieldsOf(document,
                    {"MONTOBRU",      "MONTODES",         "PORDES",      "MONTOSUB",     "MONTOIMP",   "PORIMP",
                     "MONTOPAG",      "MONTOTOT",         "MONTOSAL",    "MONTOEFE",     "MONTOCHE",   "MONTOTAR",
                     "MONTOCOS",      "MONTOPAGF",        "MONTORET",    "PORRET",       "MONTOPA",    "COMISVEN",
                     "COMISCOB",      "MONTODESCUENTO",   "MONTOMANEJO", "MONTOINTERES", "MONTOGIROS", "TOTALEXENTAS",
                     "BASEIMPONIBLE", "BASEIMPONIBLEIVA", "MONTORETIMP"});
}

ChangeOfSign::ChangeOfSign(ReportRun&, CpdocuML& document, std::vector<std::string> kinds)
    : document_(document), kinds_(std::move(kinds)), fields_(signedFields(document)) {
    reads = Fields{document.tiptran};
}

void ChangeOfSign::row() {
    if (!std::ranges::count(kinds_, qv::clip(document_.tiptran.str()))) return;
    // This changes the record in memory, so hooks that run later on the row see the turned values,
    // and turning twice would restore the old sign.
    for (const qv::Variable& field : fields_) field.write(-field.read().number);
}

EarlyPaymentSaving::EarlyPaymentSaving(ReportRun& run, CpdocuML& document)
    : document_(document), saving_(run.value("Ahorro")) {
    reads = Fields{document.montosal, document.montonctransito, document.porfin1};
}

void EarlyPaymentSaving::row() {
    // With a balance of 1000, 200 of it in transit, and 5 percent, the saving is 40.
    saving_.write((document_.montosal - document_.montonctransito) * document_.porfin1 / 100);
}

void LinesByMonth::readAround(const CpdocuML& document, std::optional<DateRange> days) {
    const qv::Date day = document.fecemis, first = day ? day - (day.dayOfMonth() - 1) : day;
    // The group is marked by the first day of its month, its kind and its side. `days` is not part
    // of that mark, so a caller has to pass the same range each time, or lines outside the first
    // one stay unread.
    if (!done_.emplace(first, document.tiptran.str(), document.tipreg).second) return;
    CpdocuML cpd;
    DetMovML det;
    InventML inv;
    qv::View lines(cpd, CpdocuML::keycpd09);
    lines.join(det, {{det.control, cpd.control}}).join(inv, {{inv.codpro, det.codpro}});
    lines.only(cpd.tiptran, document.tiptran.str().c_str()).only(cpd.tipreg, +document.tipreg);
    // The month ends on the day before the next one begins: for 17 February 2024 the range is 1 to
    // 29 February. A document without a date has just the empty date as its range.
    lines.where("mes", within("CPD:FECEMIS", {first, day ? first.addMonths(1) - 1 : day}));
    if (days) lines.where("dias", within("CPD:FECEMIS", *days));
    RowHook::Fields fields{det.control, det.componente, inv.exento};
    for (const char* name : fields_) fields.push_back(det.field(name));
    lines.need(fields);
    while (lines.next())
        if (det.rid && !det.componente) take_(det, inv);
}

void appendDescription(std::string& list, const DetMovML& line, std::size_t most) {
    // The length is tested before adding, so the last description may run past `most`: with 10
    // allowed, a list of 9 characters still takes one more.
    if (qv::length(list) >= most) return;
    if (!list.empty()) list += ',';
    list += qv::clip(line.descrip1.str());
}

void addPendingDocumentsHooks(ReportRun& run) {
    CpdocuML& document = run.record<CpdocuML>("CPD");
    // The notes are closed before the rows are read, so that the report does not show as pending
    // what is already covered.
    closeDeliveryNotesFirst(run);
    run.add<Statement>(document, StatementRule{.oncePerDocument = true});
    run.add<Warehouses>(document);
}

void addPartyAccountHooks(ReportRun& run) {
    CpdocuML& document = run.record<CpdocuML>("CPD");
    run.add<Statement>(document, StatementRule{.bills = true, .restartsByParty = true});
    run.add<EarlyPaymentSaving>(document);
}

void addSalesHooks(ReportRun& run) {
    addPartyAccountHooks(run);
    run.add<ProductDescriptions>();
}

}  // namespace shop::reports
