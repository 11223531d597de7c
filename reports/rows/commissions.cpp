#include <algorithm>
#include <map>
#include <optional>
#include <set>
#include <utility>
#include <vector>

#include "data/documents/header_query.h"
#include "data/documents/kinds.h"
#include "data/documents/remaining_amounts.h"
#include "data/tables/procliml.h"
#include "data/tables/tpcomven.h"
#include "data/tables/vendedores.h"
#include "reports/rows/families.h"
#include "reports/rows/filling.h"
#include "runtime/store/snapshot.h"

namespace shop::reports {

namespace {

/** Sets `Debitos` to the commission on a sale, `Credito` to that on a collection, and `Saldo` to the seller's total. */
class DocumentCommissions final : public RowHook {
  public:
    explicit DocumentCommissions(ReportRun& run) : run_(run), cpd_(run.record<CpdocuML>("CPD")) {
        reads = Fields{cpd_.codven, cpd_.tiptran, cpd_.comisven, cpd_.comiscob, cpd_.numref, cpd_.numdoc};
    }
    void begin() override { total_ = 0; }
    void row() override {
        const bool hasSeller = !cpd_.codven.empty();
        if (hasSeller && std::exchange(seller_, cpd_.codven.str()) != cpd_.codven.str()) total_ = 0;
        const bool invoice = cpd_.tiptran == docKind::invoice, returned = cpd_.tiptran == docKind::invoiceReturn;
        const bool payment = cpd_.tiptran == docKind::paymentOfInvoice;
        const bool withheld = cpd_.tiptran == docKind::creditOnInvoice || cpd_.tiptran == docKind::incomeTaxWithheld;
        const qv::Number onSale = hasSeller && (invoice || returned) ? qv::Number(cpd_.comisven) : 0;
        const qv::Number onCollection = hasSeller && (payment || withheld || returned) ? qv::Number(cpd_.comiscob) : 0;
        total_ = total_ + onSale + onCollection;
        run_.set("Debitos", onSale);
        run_.set("Credito", onCollection);
        run_.set("Saldo", total_);
        run_.set("TipoTran", (invoice ? "" : "  ") + cpd_.tiptran.str());
        run_.set("NumDoc", invoice || returned || cpd_.numdoc.empty() ? cpd_.numref.str() : cpd_.numdoc.str());
    }

  private:
    ReportRun& run_;
    CpdocuML& cpd_;
    std::string seller_;
    qv::Number total_;
};

/** Sets `Base` to what a seller has collected so far, and `Comision` to what his five ranges give for that. */
class RangeCommission final : public RowHook {
  public:
    explicit RangeCommission(ReportRun& run)
        : run_(run), row_(run.record<TPCOMVEN>("TPC")), seller_(run.record<Vendedores>("VEN")) {
        reads = Fields{row_.codven, row_.montobase, seller_.tipocalculocobro};
        for (const std::string range : {"TCR1", "TCR2", "TCR3", "TCR4", "TCR5"}) {
            ranges_.push_back({seller_.field(range + "D"), seller_.field(range + "H"), seller_.field(range + "CAL")});
            reads->insert(reads->end(), {ranges_.back().from, ranges_.back().to, ranges_.back().factor});
        }
    }
    void begin() override { code_.reset(); }
    void row() override {
        if (std::exchange(code_, row_.codven.str()) != row_.codven.str()) base_ = commission_ = 0;
        const qv::Number before = commission_;
        base_ = base_ + row_.montobase;
        for (const Range& range : ranges_) {
            if (base_ < range.from.read().number || base_ > range.to.read().number) continue;
            const qv::Number factor = range.factor.read().number;  // as stored: it is no percentage
            commission_ = (seller_.tipocalculocobro == "Porcentaje" ? base_ * factor : commission_ + factor).rounded(2);
        }
        run_.set("Base", base_);
        run_.set("Comision", commission_);
        run_.set("ComisionDocumento", commission_ - before);
    }

  private:
    struct Range {
        qv::Variable from, to, factor;
    };
    ReportRun& run_;
    TPCOMVEN& row_;
    Vendedores& seller_;
    std::vector<Range> ranges_;
    std::optional<std::string> code_;
    qv::Number base_, commission_;
};

/** What came back of an invoice. */
struct Returned {
    std::string number;  // of the last return
    qv::Number costs;
};

/** The returns of customers by the invoice's control key. */
std::map<std::string, Returned> returnedInvoices() {
    CpdocuML cpd;
    qv::View returns(cpd, CpdocuML::keycpd09);
    returns.only(cpd.tiptran, docKind::invoiceReturn).only(cpd.tipreg, docSide::customer);
    returns.need({cpd.controldev, cpd.numref, cpd.montocos});
    std::map<std::string, Returned> all;
    while (returns.next()) {
        Returned& back = all[cpd.controldev.str()];
        back = {cpd.numref.str(), back.costs + cpd.montocos};
    }
    return all;
}

/** The control keys of customers' invoices that have a credit note which is not paid money, or were turned into bills. */
std::set<std::string> creditedInvoices() {
    CpdocuML cpd;
    qv::View notes(cpd, CpdocuML::keycpd09);
    notes.only(cpd.tiptran, docKind::creditOnInvoice).only(cpd.tipreg, docSide::customer);
    notes.need({cpd.controldoc, cpd.tipodoc, cpd.controlgir, cpd.numdoc, cpd.desdemodulo, cpd.codret, cpd.comoretimp});
    std::set<std::string> all;
    while (notes.next())
        if (meaningOf(cpd) != NoteMeaning::paid) all.insert(cpd.controldoc.str());
    return all;
}

void describePaidInvoice(TPCOMVEN& row, const CpdocuML& cpd) {
    row.numref = cpd.numref.str();
    row.tiptran = cpd.tiptran.str();
    row.codclipro = cpd.codigo.str();
    row.nomclipro = cpd.nombre.str();
    row.codven = cpd.codven.str();
    row.fecemis = cpd.fecemis;
    row.fecvens = row.feclimite = cpd.fecvenc;
    row.diascred = cpd.diasven;
    row.feclastpag = cpd.fecultimopago;
    row.diastrans = cpd.fecultimopago - cpd.fecemis;
    row.diasmora = cpd.fecvenc ? std::max(cpd.fecultimopago - cpd.fecvenc, 0) : 0;
    row.montobase = cpd.montosub;
    row.montototal = cpd.montotot;
    row.montocomi = cpd.comiscob;
    row.costodoc = qv::Number(cpd.montocos);
    row.utilidadventa = cpd.montosub - cpd.montocos;
}

/** Adds the rows of invoices that were returned or credited, some hundred at a time: both lists are empty afterwards. */
void addWhatIsHeld(std::vector<CpdocuML>& invoices, std::vector<TPCOMVEN>& found, RowWriter<TPCOMVEN>& rows) {
    const RemainingAmounts left(invoices);
    for (std::size_t i = 0; i < invoices.size(); ++i) {
        const AmountParts& held = left.of(invoices[i]);
        if (!held.total()) continue;
        TPCOMVEN& row = found[i];  // the seller earns by what the invoice still holds
        row.montocomi = row.montocomi * held.net() / row.montobase;
        row.montobase = held.net();
        row.montototal = held.total();
        row.utilidadventa = row.montobase - row.costodoc;
        rows.add() = row;
    }
    invoices.clear();
    found.clear();
}

/**
 * One row for each customer's invoice that has a seller, is paid in full and had its last payment in these days. One of
 * which nothing is left has none.
 */
void fillPaidInvoices(DateRange days) {
    const qv::Snapshot oneState(qv::connectionOf(CpdocuML::description()));
    const std::map<std::string, Returned> returns = returnedInvoices();
    const std::set<std::string> credited = creditedInvoices();
    CpdocuML cpd;
    Vendedores ven;
    ProCliML pro;
    qv::View invoices(cpd, CpdocuML::keycpd09);
    invoices.join(ven, {{ven.codven, cpd.codven}}).join(pro, {{pro.tipreg, cpd.tipreg}, {pro.codigo, cpd.codigo}});
    invoices.only(cpd.tiptran, docKind::invoice).only(cpd.tipreg, docSide::customer);
    invoices.where("pagadas", "CPD:CODVEN <> '' and CPD:MONTOSAL = 0 and " + within("CPD:FECULTIMOPAGO", days));
    invoices.need({cpd.control,   cpd.numref,         cpd.tiptran,   cpd.codigo,           cpd.nombre,
                   cpd.codven,    cpd.fecemis,        cpd.fecvenc,   cpd.diasven,          cpd.fecultimopago,
                   cpd.montosub,  cpd.montotot,       cpd.comiscob,  cpd.montocos,         ven.nombre,
                   ven.clase,     pro.codven,         cpd.porimp,    cpd.baseimponibleiva, cpd.montoimp,
                   cpd.porimpr,   cpd.baseimponibler, cpd.montoimpr, cpd.porimpl,          cpd.baseimponiblel,
                   cpd.montoimpl, cpd.montoimp2,      cpd.montoimp3, cpd.montoretimp,      cpd.montogiros});
    RowWriter<TPCOMVEN> rows;
    std::vector<CpdocuML> changed;
    std::vector<TPCOMVEN> rowsOfChanged;
    while (invoices.next()) {
        TPCOMVEN row;
        describePaidInvoice(row, cpd);
        row.nomven = ven.nombre.str();
        row.clasven = ven.clase.str();
        row.codvendnat = pro.codven.str();
        row.vendmixto = !pro.codven.empty() && pro.codven.str() != cpd.codven.str();
        if (const auto returned = returns.find(cpd.control.str()); returned != returns.end()) {
            row.devuelta = true;
            row.numvevol = returned->second.number;
            row.costodoc = row.costodoc - returned->second.costs;
        }
        if (row.devuelta || cpd.montogiros || credited.contains(cpd.control.str())) {
            changed.push_back(cpd);
            rowsOfChanged.push_back(row);
            if (changed.size() == documentsAtOnce) addWhatIsHeld(changed, rowsOfChanged, rows);
        } else {
            rows.add() = row;
        }
    }
    addWhatIsHeld(changed, rowsOfChanged, rows);
    rows.flush();
}

}  // namespace

void addDocumentCommissionsHooks(ReportRun& run) { run.add<DocumentCommissions>(); }

void addCollectedCommissionsHooks(ReportRun& run) {
    run.fill([&run] { fillPaidInvoices(run.dates()); });
    run.add<RangeCommission>();
}

}  // namespace shop::reports
