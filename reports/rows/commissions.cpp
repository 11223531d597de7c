#include <algorithm>
#include <array>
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

/** The five ranges by which the seller of a row earns: those of his collections ("TCR") or of his sales ("TVR"). */
class SellerRanges {
  public:
    SellerRanges(Vendedores& seller, const std::string& of, qv::Text<15>& kind) : kind_(kind) {
        for (const std::string number : {"1", "2", "3", "4", "5"})
            for (const char* field : {"D", "H", "CAL"}) fields_.push_back(seller.field(of + number + field));
    }
    void addTo(RowHook::Fields& fields) const {
        fields.push_back(kind_);
        fields.insert(fields.end(), fields_.begin(), fields_.end());
    }
    /** Takes those of the seller whose rows begin. */
    void begin() {
        for (std::size_t i = 0; i < numbers_.size(); ++i) numbers_[i] = fields_[i].read().number;
    }

    bool givePercentage() const { return kind_ == "Porcentaje"; }
    /** What a seller has earned once a document brings him to this total. Before it, he had earned `commission`. */
    qv::Number commissionAt(const qv::Number& total, qv::Number commission) const {
        for (std::size_t i = 0; i < numbers_.size(); i += 3) {
            const auto &from = numbers_[i], &to = numbers_[i + 1], &factor = numbers_[i + 2];
            if (total < from || total > to) continue;
            commission = (givePercentage() ? total * factor : commission + factor).rounded(2);  // 0.05 is 5 %
        }
        return commission;
    }

  private:
    qv::Text<15>& kind_;
    std::vector<qv::Variable> fields_;  // from, to and factor of each
    std::array<qv::Number, 15> numbers_;
};

/**
 * Sets `ComisionRangos` to what a sale adds to the commission by the seller's ranges, and what a return takes from it. Who
 * does not earn by ranges gets none.
 */
class SalesByRange final : public RowHook {
  public:
    SalesByRange(ReportRun& run, Vendedores& seller)
        : run_(run),
          cpd_(run.record<CpdocuML>("CPD")),
          seller_(seller),
          ranges_(seller, "TVR", seller.tipocalculoventa),
          added_(run.value("ComisionRangos")) {
        reads = Fields{cpd_.codven, cpd_.tiptran,  cpd_.control,  cpd_.controldev, cpd_.numref,           cpd_.numpre,
                       cpd_.codigo, cpd_.montosub, cpd_.montobru, cpd_.devuelta,   seller_.usatablaventas};
        ranges_.addTo(*reads);
    }
    void begin() override {
        code_.reset();
        isWanted_ = run_.report.uses(added_);
    }
    void row() override {
        if (!isWanted_) return;
        if (std::exchange(code_, cpd_.codven.str()) != cpd_.codven.str()) {
            sales_.clear();
            soldBefore_ = total_ = commission_ = 0;
            ranges_.begin();
        }
        const qv::Number before = commission_;
        const qv::Number goods = cpd_.montobru ? cpd_.montobru : cpd_.montosub;  // a row can have the net amount alone
        if (seller_.usatablaventas && cpd_.tiptran == docKind::invoice) {
            sales_.push_back({cpd_.control.str(), customersNumber(cpd_.numref), cpd_.montosub, goods, goods,
                              cpd_.montosub, cpd_.devuelta});
            earn(sales_.back());
        } else if (seller_.usatablaventas && cpd_.tiptran == docKind::invoiceReturn) {
            takeBack(goods);
        }
        added_.write(commission_ - before);
    }

  private:
    struct Sale {
        std::string control, number;
        qv::Number net, goods, kept;  // what the goods are worth before discounts, all of them and those that are left
        qv::Number counts;            // of the net amount
        bool isReturned = false;      // in full, maybe in parts whose rounding leaves some cents

        /** A credit note lowers what a return pays back, so the share of the goods tells what is left of the sale. */
        void takeBack(const qv::Number& worth) {
            kept = kept - worth;
            counts = isReturned && kept * 100 < goods ? 0 : (net * kept / goods).rounded(2);
        }
    };

    /** A number beside the row's customer: a copied quote can have that of somebody else's invoice. */
    std::string customersNumber(const qv::TextField& number) const { return number.str() + " " + cpd_.codigo.str(); }
    /** A return that copied its invoice knows only the number of that. */
    std::vector<Sale>::iterator returnedSale() {
        if (!cpd_.controldev.empty()) return std::ranges::find(sales_, cpd_.controldev.str(), &Sale::control);
        return std::ranges::find(sales_, customersNumber(cpd_.numpre), &Sale::number);
    }

    void earn(const Sale& sale) {
        if (sale.counts <= 0) return;
        total_ = total_ + sale.counts;
        commission_ = ranges_.commissionAt(total_, commission_);
    }
    /**
     * Works the commission out anew, as if these goods had not been sold. Those of an invoice that is not in the list lower
     * what a percentage is taken from; the amount for that invoice is not known here.
     */
    void takeBack(const qv::Number& goods) {
        if (const auto sale = returnedSale(); sale != sales_.end())
            sale->takeBack(goods);
        else if (ranges_.givePercentage())
            soldBefore_ = soldBefore_ + cpd_.montosub;
        total_ = -soldBefore_;
        commission_ = 0;
        for (const Sale& one : sales_) earn(one);
    }

    ReportRun& run_;
    CpdocuML& cpd_;
    Vendedores& seller_;
    SellerRanges ranges_;
    const qv::Variable added_;
    bool isWanted_ = false;
    std::optional<std::string> code_;
    std::vector<Sale> sales_;  // of this seller
    qv::Number soldBefore_;    // what came back of invoices that are not among them
    qv::Number total_, commission_;
};

/** Sets `Base` to what a seller has collected so far, and `Comision` to what his five ranges give for that. */
class RangeCommission final : public RowHook {
  public:
    RangeCommission(ReportRun& run, Vendedores& seller)
        : run_(run), row_(run.record<TPCOMVEN>("TPC")), ranges_(seller, "TCR", seller.tipocalculocobro) {
        reads = Fields{row_.codven, row_.montobase};
        ranges_.addTo(*reads);
    }
    void begin() override { code_.reset(); }
    void row() override {
        if (std::exchange(code_, row_.codven.str()) != row_.codven.str()) {
            base_ = commission_ = 0;
            ranges_.begin();
        }
        const qv::Number before = commission_;
        base_ = base_ + row_.montobase;
        commission_ = ranges_.commissionAt(base_, commission_);
        run_.set("Base", base_);
        run_.set("Comision", commission_);
        run_.set("ComisionDocumento", commission_ - before);
    }

  private:
    ReportRun& run_;
    TPCOMVEN& row_;
    SellerRanges ranges_;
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

void addDocumentCommissionsHooks(ReportRun& run) {
    run.add<DocumentCommissions>();
    run.add<SalesByRange>(run.record<Vendedores>("VEN"));
}

void addCollectedCommissionsHooks(ReportRun& run) {
    run.fill([&run] { fillPaidInvoices(run.dates()); });
    run.add<RangeCommission>(run.record<Vendedores>("VEN"));
}

}  // namespace shop::reports
