/*
 * Prepares the rows of purchase reports: signs, withheld VAT, and the base and tax at each rate.
 * The hooks work on one shared document record, and some change it in memory for those that
 * follow, so their order in addPurchasesHooks() is part of the logic. Vouchers are loaded once in
 * begin() and looked up by control key, while line amounts are collected a month at a time through
 * LinesByMonth.
 */
#include <algorithm>
#include <array>
#include <optional>

#include "data/company/tax_rates.h"
#include "data/documents/kinds.h"
#include "reports/rows/documents.h"
#include "reports/rows/families.h"
#include "runtime/values/picture.h"

namespace shop::reports {

namespace {

constexpr const char* vatWithheldFromSupplier = "N/DxRET";

/** A debit note that only withholds VAT shows nothing but its total, its rate and the amount withheld. */
class WithholdingNote final : public RowHook {
  public:
    WithholdingNote(ReportRun&, CpdocuML& document) : document_(document), fields_(signedFields(document)) {
        reads = Fields{document.tiptran, document.afectalibro, document.comoretimp, document.montotot};
    }
    void row() override {
        if (document_.tiptran != docKind::debitOnInvoice || document_.afectalibro || !document_.comoretimp) return;
        // Both are among the fields cleared next, so they are kept aside. ChangeOfSign has already
        // turned this kind: a note of 16 comes here as -16, keeps that total and shows 16 as
        // withheld.
        const qv::Number rate = document_.porimp, total = document_.montotot;
        for (const qv::Variable& field : fields_) field.clear();
        document_.porimp = rate;
        document_.montotot = total;
        document_.montoretimp = abs(total);
    }

  private:
    CpdocuML& document_;
    const Fields fields_;
};

/** Sets the number and the date of the voucher with which the VAT of an invoice was withheld. */
class WithholdingVoucher final : public RowHook {
  public:
    WithholdingVoucher(ReportRun& run, CpdocuML& document)
        : run_(run), document_(document), number_(run.value("NRORETENCIONIVA")), date_(run.value("FECRETENCIONIVA")) {
        reads = Fields{document.tiptran, document.control};
    }
    void begin() override {
        vouchers_.clear();
        // The query is spared when the format prints neither the number nor the date.
        if (!run_.report.uses(number_) && !run_.report.uses(date_)) return;
        CpdocuML note;
        qv::View notes(note);
        // If an invoice has several such notes, the one with the highest control key is read last
        // and replaces the others.
        notes.only(note.tiptran, +vatWithheldFromSupplier).order("+CPD:CONTROLDOC,+CPD:CONTROL");
        notes.need({note.controldoc, note.descrip1, note.fecemis, note.numdoc});
        while (notes.next())
            if (note.descrip1.str().find("N/D por retención") != std::string::npos)
                vouchers_[note.controldoc.str()] = {numberOf(note), note.fecemis};
    }
    void row() override {
        const auto found = vouchers_.find(document_.control.str());
        // A row without a voucher gets an empty number and date, so nothing remains from the row
        // before.
        const bool has = document_.tiptran == docKind::invoice && found != vouchers_.end();
        number_.write(has ? found->second.number : "");
        date_.write(has ? found->second.date : qv::Date());
    }

  private:
    // Year, month and number are joined at fixed widths: note 45 of March 2024 gives
    // 2024030000045.
    static std::string numberOf(const CpdocuML& note) {
        return qv::show(note.fecemis.year(), "n04") + qv::show(note.fecemis.month(), "n02") +
               qv::show(qv::Value(note.numdoc).asNumber(), "n07");
    }
    struct Voucher {
        std::string number;
        qv::Date date;
    };
    ReportRun& run_;
    const CpdocuML& document_;
    const qv::Variable number_, date_;
    std::map<std::string, Voucher> vouchers_;  // by the invoice's control key
};

/** Sets the base and the tax of a document at each of the station's three rates. */
class VatByRate final : public RowHook {
  public:
    VatByRate(ReportRun& run, CpdocuML& document)
        : run_(run),
          document_(document),
          lines_({"IMPPOR", "TOTAL", "MONTOIMP"}, [this](const DetMovML& det, const InventML& inv) { add(det, inv); }) {
        reads = Fields{document.control, document.tiptran, document.tipreg,   document.fecemis,
                       document.tipodoc, document.porimp,  document.montoimp, document.baseimponibleiva};
    }
    void begin() override {
        rates_ = vatRates();
        wanted_ = false;
        // Rate 0 goes with the variables ending in A, rate 1 with B and rate 2 with C. The rates
        // are set even if no amount is printed; `wanted_` governs just the reading of amounts.
        for (std::size_t i = 0; i < rates_.size(); ++i) {
            const std::string letter(1, "ABC"[i]);
            run_.set("PorIVA_" + letter, rates_[i]);
            bases_[i] = run_.value("Base_IVA_" + letter);
            taxes_[i] = run_.value("Monto_IVA_" + letter);
            wanted_ |= run_.report.uses(bases_[i]) || run_.report.uses(taxes_[i]);
        }
    }
    void row() override {
        if (!wanted_) return;
        const Amounts amounts = amountsOfDocument();
        // Line amounts do not pass through ChangeOfSign, so a return with lines is turned here.
        // One entered by hand takes header amounts, which are already turned; turning them again
        // would make them positive.
        const bool turned = !document_.tipodoc && document_.tiptran == docKind::invoiceReturn;
        for (std::size_t i = 0; i < amounts.size(); ++i) {
            bases_[i].write(turned ? -amounts[i].base : amounts[i].base);
            taxes_[i].write(turned ? -amounts[i].tax : amounts[i].tax);
        }
    }

  private:
    struct Amount {
        qv::Number base, tax;
    };
    using Amounts = std::array<Amount, 3>;

    /** Adds a line to the amounts of its rate. If two of the station's rates are equal, both get it. */
    void add(const DetMovML& line, const InventML& product) {
        // Lines of other documents of the month arrive here too, hence the map. Lines of 100 and
        // 50 at 16 percent, with taxes of 16 and 8, make a base of 150 and a tax of 24. Exempt
        // products and rates that match none of the three add nothing.
        Amounts& amounts = ofLines_[line.control.str()];
        for (std::size_t i = 0; i < rates_.size(); ++i)
            if (!product.exento && rates_[i] == line.imppor)
                amounts[i] = {amounts[i].base + line.total, amounts[i].tax + line.montoimp};
    }

    /** A document that was entered by hand has no lines: the last rate that equals its own takes its amounts. */
    Amounts amountsOfDocument() {
        constexpr std::string_view taxed[] = {docKind::invoice, docKind::invoiceReturn, docKind::creditNote,
                                              docKind::debitOnInvoice};
        // Other kinds return zeros, which row() writes over the amounts of the row before.
        if (!std::ranges::count(taxed, qv::clip(document_.tiptran.str()))) return {};
        if (!document_.tipodoc) {
            lines_.readAround(document_);
            return ofLines_[document_.control.str()];
        }
        Amounts amounts;
        for (std::size_t i = 0; i < rates_.size(); ++i) {
            // ChangeOfSign turns the percentage as well, so a return at 16 percent has -16 here
            // and would match no rate without abs().
            if (rates_[i] != abs(qv::Number(document_.porimp))) continue;
            // Drops an earlier match, so that with two equal rates the amounts are not shown
            // twice.
            amounts = {};
            amounts[i] = {document_.baseimponibleiva, document_.montoimp};
        }
        return amounts;
    }

    ReportRun& run_;
    const CpdocuML& document_;
    std::array<qv::Number, 3> rates_;
    std::array<qv::Variable, 3> bases_, taxes_;
    bool wanted_ = false;
    // Belongs together with the months that `lines_` remembers as read: emptying this alone would
    // leave those documents at zero, and reading a month again would double them.
    std::map<std::string, Amounts> ofLines_;  // by control key
    LinesByMonth lines_;
};

}  // namespace

void addPurchasesHooks(ReportRun& run) {
    CpdocuML& document = run.record<CpdocuML>("CPD");
    // Statement comes before ChangeOfSign because it works out debit and credit from the kind and
    // expects totals with their stored sign. WithholdingNote and VatByRate come after it because
    // they count on turned values.
    run.add<Statement>(document, StatementRule{.bills = true, .restartsByParty = true, .allOfSuppliers = true});
    run.add<ChangeOfSign>(
        document, std::vector<std::string>{docKind::invoiceReturn, docKind::debitOnInvoice, docKind::debitOnBill,
                                           docKind::debitOnDebitNote, "N/DxIMP", vatWithheldFromSupplier});
    run.add<WithholdingNote>(document);
    run.add<WithholdingVoucher>(document);
    run.add<VatByRate>(document);
    run.add<EarlyPaymentSaving>(document);
    run.add<Warehouses>(document);
    run.add<Observations>();
}

}  // namespace shop::reports
