#pragma once
#include <functional>
#include <map>
#include <set>
#include <string>
#include <tuple>
#include <vector>

#include "data/tables/detmovml.h"
#include "data/tables/inventml.h"
#include "data/tables/observaciones.h"
#include "reports/report_run.h"

namespace shop::reports {

// Work that the reports over document headers share.

/**
 * The differences between the statements of the report types. A principal document stands for itself; the others settle
 * one, and are indented. Invoices, a customer's debit notes and a supplier's credit notes are always principal.
 */
struct StatementRule {
    bool bills = false;            // are principal, too
    bool advances = false;         // stand for themselves, although they lower the debt
    bool restartsByParty = false;  // otherwise the balance never restarts
    bool oncePerDocument = false;  // the rows are lines, and only the first of a document counts in the balance
    bool allOfSuppliers = false;   // whatever side a document has
};

/** Sets `Debitos`, `Credito` (negative), the running balance `Saldo`, `TipoTran` and `NumDoc` on each row. */
class Statement final : public RowHook {
  public:
    Statement(ReportRun& run, const CpdocuML& document, StatementRule rule);
    void begin() override;
    void row() override;

  private:
    const CpdocuML& document_;
    const StatementRule rule_;
    const qv::Variable debits_, credit_, balance_, kind_, number_;
    std::string party_;
    std::set<std::int64_t> counted_;
};

/** Sets `Depentrada` and `Depsalida` to the names of a document's two warehouses. */
class Warehouses final : public RowHook {
  public:
    Warehouses(ReportRun& run, const CpdocuML& document);
    void row() override;

  private:
    const std::string& name(const std::string& code);
    const CpdocuML& document_;
    const qv::Variable in_, out_;
    std::map<std::string, std::string> names_;
};

/** Sets `Obs1` to `Obs3`, or `Observacion1` to `Observacion3`, from the joined table OBS. */
class Observations final : public RowHook {
  public:
    explicit Observations(ReportRun& run);
    void row() override;

  private:
    std::vector<std::pair<qv::Variable, qv::Variable>> texts_;  // the variable and its field
};

/** The fields that change their sign on a document that reduces a purchase. */
std::vector<qv::Variable> signedFields(CpdocuML& document);

/** Turns the sign of those fields on documents of these kinds. Nothing is stored. */
class ChangeOfSign final : public RowHook {
  public:
    ChangeOfSign(ReportRun& run, CpdocuML& document, std::vector<std::string> kinds);
    void row() override;

  private:
    const CpdocuML& document_;
    const std::vector<std::string> kinds_;
    const Fields fields_;
};

/** Sets `Ahorro` to what the party saves by paying early. */
class EarlyPaymentSaving final : public RowHook {
  public:
    EarlyPaymentSaving(ReportRun& run, CpdocuML& document);
    void row() override;

  private:
    const CpdocuML& document_;
    const qv::Variable saving_;
};

/** Reads the lines of documents a month at a time, so that a report of headers does not ask once for each of them. */
class LinesByMonth {
  public:
    using Take = std::function<void(const DetMovML& line, const InventML& product)>;

    /** `fields`: those of the line that `take` reads. Of the product it gets INV:EXENTO. Components are left out. */
    LinesByMonth(std::vector<const char*> fields, Take take) : fields_(std::move(fields)), take_(std::move(take)) {}
    /**
     * Hands over the lines of all documents of this one's month, kind and side, unless that was done before. A caller
     * who knows that all its documents lie within some days tells them, and the rest of the month is not read.
     */
    void readAround(const CpdocuML& document, std::optional<DateRange> days = {});

  private:
    const std::vector<const char*> fields_;
    const Take take_;
    std::set<std::tuple<qv::Date, std::string, int>> done_;
};

/** Adds a description to a list of them; what a text of `most` characters cannot hold is left out. */
void appendDescription(std::string& list, const DetMovML& line, std::size_t most);

}  // namespace shop::reports
