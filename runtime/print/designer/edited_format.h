#pragma once
#include <functional>
#include <map>
#include <memory>

#include "runtime/print/report.h"
#include "runtime/verdict.h"

namespace print {

/** A format while it is being designed, with its selection, its undo history and its layout on the paper. */
class Draft {
  public:
    struct Spot {
        int band = -1, object = -1;
        bool operator==(const Spot&) const = default;
    };

    Draft(Report& report, Format format);

    const Format& format() const { return format_; }
    const std::vector<DataTable>& catalogue() const { return catalogue_; }
    std::string shown(const Datum& datum) const { return sample_->shown(datum); }
    const Datum* datum(std::string_view name) const;
    /** Whether a typed condition can be evaluated. */
    qv::Verdict checkCondition(const std::string& condition) const;

    // Changes. A drag begins once and changes often: all of it is one step back.
    void begin();
    void edit(const std::function<void(Format&)>& work);
    void change(const std::function<void(Format&)>& work) { begin(), edit(work); }
    void undo() { step(done_, undone_); }
    void redo() { step(undone_, done_); }
    bool canUndo() const { return !done_.empty(); }
    bool canRedo() const { return !undone_.empty(); }
    bool changed() const { return !(format_ == saved_); }
    void saved() { saved_ = format_; }

    // What is chosen: objects, or a band alone
    std::vector<Spot> chosen;
    bool chose(const Spot& spot) const;
    const Object* object() const;  // the only or first one
    int band() const { return chosen.empty() ? -1 : chosen.front().band; }
    void each(const std::function<void(Object&)>& work);  // of the chosen ones, as one change
    void remove();
    std::string copy() const;
    void paste(std::string_view lines, int aside = 300);
    void chooseAll();

    // On the paper, hundredths of a millimetre
    /** Shows in pale what conditions hide in this row, and keeps its room. */
    void showHidden(bool yes) { hidden_ = yes, lay(); }
    bool showsHidden() const { return hidden_; }
    std::shared_ptr<const Pages> pages() const { return pages_; }
    Box place(int band) const { return bands_[static_cast<std::size_t>(band)]; }
    Box place(const Spot& spot) const;
    int bandAt(int y) const;  // the background only while it is chosen
    bool printed(const Spot& spot) const;
    bool onLetters(const Spot& spot, int x) const;
    const Fault* fault(const Spot& spot) const;
    const std::vector<Fault>& faults() const { return faults_; }
    static std::string nameOf(const Band& band);

  private:
    void step(std::vector<Format>& from, std::vector<Format>& to);
    Format view();
    void lay();
    void find();
    bool severalGroups() const;
    int numberOf(const Spot& spot) const { return markers_[static_cast<std::size_t>(spot.band)] + 1 + spot.object; }

    std::vector<DataTable> catalogue_;
    Report& report_;
    std::unique_ptr<Sample> sample_, one_;  // one row, where the others would bring groups of their own
    Format format_, saved_;
    std::vector<Format> done_, undone_;
    bool hidden_ = false;
    std::shared_ptr<const Pages> pages_;
    std::vector<Fault> faults_;
    std::vector<Box> bands_;
    std::vector<int> markers_;                     // number of the box behind each band
    std::map<int, const Item*> printed_, frames_;  // by the number of their object
};

const Band& bandOf(const Format& format, int band);
Band& bandOf(Format& format, int band);
const Object& objectOf(const Format& format, const Draft::Spot& spot);
Object& objectOf(Format& format, const Draft::Spot& spot);
/** Lists every object of the format, band by band. */
std::vector<Draft::Spot> spotsOf(const Format& format);
/** An object's property. It falls back to the object's style, then to the default style. */
std::string valueOf(const Format& format, const Object& object, std::string_view key);

bool isAmount(const Datum& datum);
std::string inMillimetres(int hundredths);

}  // namespace print
