/*
 * Reads some rows of a report once and keeps their values, so that a changed format can be laid
 * out again from memory. Report::sample fills a KeptRows from the report's row source. Its pages
 * then plans a format and feeds the kept values to Pass through a Replay. That step goes back to
 * the report's Run, so the report must outlive the sample.
 */
#include <unordered_map>

#include "runtime/host/files.h"
#include "runtime/print/run.h"

namespace print {
namespace {

/** Everything that a format can name, of some rows. */
class KeptRows final : public Sample {
  public:
    KeptRows(const Report::Run& run, std::vector<DataTable> catalogue) : run_(run) {
        // Variables are told apart by the address of their data, so one that is listed twice gets
        // a single column.
        for (const DataTable& table : catalogue)
            for (const Datum& datum : table.data)
                if (datum.variable && places_.try_emplace(datum.variable.data, variables_.size()).second)
                    variables_.push_back(datum.variable);
    }

    void keep() {
        // Each call must add one value for every column, or the index in `cell` would point into
        // the wrong row.
        for (const qv::Variable& variable : variables_) values_.push_back(variable.read());
        ++rows_;
    }
    std::size_t rows() const override { return rows_; }
    std::shared_ptr<const Pages> pages(const Format& format, std::vector<Fault>& faults) const override;
    std::string shown(const Datum& datum) const override;

    /** The column in which a variable is kept, or -1 for one that is the same in every row. */
    int columnOf(const qv::Variable& variable) const {
        const auto place = places_.find(variable.data);
        return place == places_.end() ? -1 : static_cast<int>(place->second);
    }
    qv::Cell cell(std::size_t row, int column) const {
        // With 3 variables, column 1 of row 2 is value 2 * 3 + 1 = 7.
        const qv::Value& value = values_[row * variables_.size() + static_cast<std::size_t>(column)];
        return value.isText ? qv::Cell(std::string_view(value.text)) : qv::Cell(value.number);
    }

  private:
    const Report::Run& run_;
    std::vector<qv::Variable> variables_;
    std::unordered_map<const void*, std::size_t> places_;
    std::vector<qv::Value> values_;  // row by row
    std::size_t rows_ = 0;
};

class Replay final : public RowSource {
  public:
    Replay(const KeptRows& rows, const qv::Names& names) : rows_(rows), names_(names) {
        for (const qv::Variable& variable : names.used()) columns_.push_back(rows.columnOf(variable));
    }
    // The first call makes `at_` 1, and `cell` reads row `at_ - 1`, so it must not be asked before
    // this.
    bool next() override { return ++at_ <= rows_.rows(); }
    qv::Cell cell(int place) const override {
        const int column = columns_[static_cast<std::size_t>(place)];
        // What was not kept is read from the names as it stands now.
        return column < 0 ? names_.at(place) : rows_.cell(at_ - 1, column);
    }

  private:
    const KeptRows& rows_;
    const qv::Names& names_;
    std::vector<int> columns_;
    std::size_t at_ = 0;
};

std::shared_ptr<const Pages> KeptRows::pages(const Format& format, std::vector<Fault>& faults) const {
    Language language;
    Progress progress;
    run_.tell(language, true);
    progress.tell(language.names);
    Plan plan = planOf(format, language);
    plan.folder = host::toPath(run_.request.file).parent_path();
    plan.pictures = host::toPath(run_.request.pictures);
    plan.frames = true;
    // This replaces whatever the caller had in `faults`.
    faults = plan.faults;
    while (language.openWindow(language.windows())) {}
    auto pages = std::make_shared<Pages>();
    pages->title = format.title();
    const auto layout = paperLayout(plan, *pages);
    // Made after planOf, because Replay fixes its columns from the names used at this moment.
    Replay rows(*this, language.names);
    try {
        Pass(plan, language.names, progress, *layout, *pages).run(rows);
    } catch (const Trouble& wrong) {  // the designer tells it, and shows the format as it is written
        // Goes before the plan's own faults, and the caller gets empty pages instead of null.
        faults.insert(faults.begin(), {-1, -1, {}, wrong.what()});
        return std::make_shared<Pages>();
    }
    return pages;
}

std::string KeptRows::shown(const Datum& datum) const {
    // Without rows, or for a datum that has no column, the answer is an empty text.
    const int column = rows_ ? columnOf(datum.variable) : -1;
    return column < 0 ? std::string() : qv::Picture(datum.picture).show(cell(0, column).value());
}

}  // namespace

std::unique_ptr<Sample> Report::sample(int rows) {
    auto kept = std::make_unique<KeptRows>(*run_, catalogue());
    run_->mentioned.reset();
    run_->readOnes();
    Language language;
    run_->tell(language, true);
    if (begin) begin();
    // `begin` may fill the rows, so the view is opened after it.
    const auto view = run_->next ? nullptr : run_->view();
    if (view) view->names(language.names).where("sample", run_->sampleCondition);
    // The limit is tested before `next`, so 200 rows take at most 200 calls.
    Rows source(*run_, view.get(), language);
    while (kept->rows() < static_cast<std::size_t>(rows) && source.next()) kept->keep();
    return kept;
}

}  // namespace print
