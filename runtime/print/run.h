#pragma once
#include <deque>
#include <optional>

#include "runtime/print/pass.h"
#include "runtime/store/view.h"

namespace print {

/** The state of one run: what its type described, and the steps from there to pages. */
struct Report::Run {
    explicit Run(Report& owner) : report(owner) {}

    struct Told {
        qv::Record* record;
        std::string caption;
        DataTable::Kind kind;
        std::vector<Link> links;
        bool one;
        std::vector<std::string> listed = {};
    };
    struct Function {
        Datum datum;
        qv::Names::Function work;
        std::function<qv::Value()> open;  // of a window
        qv::Value sample;
        bool emptyIsAll = false;  // of a window
        std::vector<std::string> aliases = {};
    };

    Report& report;
    std::string type;
    Request request;
    std::vector<Told> tables;
    std::vector<Datum> variables;
    std::vector<Function> functions;
    std::vector<std::string> conditions;
    std::string sampleCondition;
    bool stopped = false;
    std::optional<std::vector<qv::Variable>> mentioned;  // by the format that is being printed
    mutable std::deque<std::string> constants;           // that joins compare with
    std::function<std::unique_ptr<qv::View>()> open;
    std::function<bool()> next;  // instead of a view

    qv::Variable field(std::string_view name) const;
    qv::Variable named(std::string_view name) const;
    std::string picture(const std::string& name) const;
    std::string captionOf(const std::string& name) const;  // of the table that a field belongs to
    /** Binds the run's names and functions. With `sample`, windows stay closed and answer a sample value. */
    void tell(Language& language, bool sample) const;

    Format format() const;
    std::unique_ptr<qv::View> view() const;
    void readOnes() const;
    struct Filter {
        std::string text;
        qv::Expression made;  // works the text out
        bool sql;
    };
    static qv::Expression compiled(Language& language, const char* what, std::string_view text);
    Filter filterOf(const Format& format, Language& language) const;
    void apply(const Filter& filter, const Language& language, qv::View& view) const;
    std::vector<qv::Variable> used(const Language& language) const;
    bool askAll(Language& language, const qv::Expression& start, std::size_t questions, const qv::Expression& cancel);
    Outcome make(const std::shared_ptr<Pages>& pages, Output* output);
    Outcome print(const Plan& plan, const Language& language, Progress& progress, qv::View* view,
                  const std::shared_ptr<Pages>& pages, Output* output, bool mayNeverEnd);
};

/** The rows of a run, with the work of its type on each. */
class Rows final : public RowSource {
  public:
    Rows(Report::Run& run, qv::View* view, const Language& language) : run_(run), view_(view), language_(language) {}

    bool next() override;
    qv::Cell cell(int place) const override { return language_.names.at(place); }
    bool stopped() const { return stopped_; }
    std::function<bool(std::int64_t read)> heard;  // false = stop
    /** Asked several times a second while the database works on the next rows. Answers false to cancel that. */
    std::function<bool(std::int64_t read)> waits;

  private:
    bool readRow();
    bool readPage();

    Report::Run& run_;
    qv::View* view_;
    const Language& language_;
    std::int64_t read_ = 0;
    int again_ = 0;
    bool stopped_ = false;
    qv::View::Page page_;  // where the user can cancel the reading
    std::size_t at_ = 0;
    bool last_ = false;
};

}  // namespace print
