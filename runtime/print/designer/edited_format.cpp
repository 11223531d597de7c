/*
 * Keeps a format while it is edited, with its selection, its undo steps and a sample layout that
 * tells where bands and objects came to stand. begin() records the format, edit() applies a change
 * and calls lay(), and step() swaps whole formats between the undo and redo stacks. lay() prints
 * the altered copy that view() makes, and find() reads the positions from the first page.
 * Positions are looked up by an object's number in that copy, where a marker box precedes the
 * objects of each band. The selection holds indices into the format, so code that removes objects
 * has to mend it too.
 */
#include "runtime/print/designer/edited_format.h"

#include <algorithm>
#include <utility>

#include "runtime/values/text.h"

namespace print {
namespace {

// A step is a whole copy of the format, so this bounds what the history holds.
constexpr std::size_t mostSteps = 200;

constexpr const char* pale = "#B9C4D3";

}  // namespace

// The index has to exist: the -1 of an empty Spot would turn into a huge one in the cast.
const Band& bandOf(const Format& format, int band) { return format.bands[static_cast<std::size_t>(band)]; }
Band& bandOf(Format& format, int band) { return format.bands[static_cast<std::size_t>(band)]; }
const Object& objectOf(const Format& format, const Draft::Spot& spot) {
    return bandOf(format, spot.band).objects[static_cast<std::size_t>(spot.object)];
}
Object& objectOf(Format& format, const Draft::Spot& spot) {
    return bandOf(format, spot.band).objects[static_cast<std::size_t>(spot.object)];
}

std::vector<Draft::Spot> spotsOf(const Format& format) {
    std::vector<Draft::Spot> all;
    for (int band = 0; band < std::ssize(format.bands); ++band)
        for (int object = 0; object < std::ssize(bandOf(format, band).objects); ++object) all.push_back({band, object});
    return all;
}

std::string valueOf(const Format& format, const Object& object, std::string_view key) {
    // Presence decides, not the text found, so a key on the object itself hides the value of its
    // style.
    if (object.has(key)) return std::string(object.get(key));
    for (const std::string_view style : {object.get("style"), std::string_view("base")})
        if (const Named* const found = format.style(style); found && found->has(key))
            return std::string(found->get(key));
    return {};
}

// The argument counts hundredths, so 2159 stands for 21.59 millimetres.
std::string inMillimetres(int hundredths) { return qv::Number(hundredths, 2).plain(); }

bool isAmount(const Datum& datum) {
    const qv::Kind kind = datum.variable.kind;
    // Amounts are what remains once texts, dates, times and flags are ruled out, so a new kind
    // counts as an amount unless it is listed here.
    return datum.variable && kind != qv::Kind::text && kind != qv::Kind::date && kind != qv::Kind::time &&
           kind != qv::Kind::flag;
}

// Members are built in the order in which the class declares them. saved_ copies format_ and so
// has to be declared after it, and lay() needs the sample.
Draft::Draft(Report& report, Format format)
    : catalogue_(report.catalogue()),
      report_(report),
      sample_(report.sample()),
      format_(std::move(format)),
      saved_(format_) {
    lay();
}

// Upper and lower case count as equal, and the first match in the order of the tables wins. The
// result points into catalogue_, or is null if no datum has the name.
const Datum* Draft::datum(std::string_view name) const {
    for (const DataTable& table : catalogue_)
        for (const Datum& datum : table.data)
            if (qv::upper(datum.name) == qv::upper(name)) return &datum;
    return nullptr;
}

qv::Verdict Draft::checkCondition(const std::string& condition) const {
    // The condition is tried in a format of its own with a single detail band, so the draft and
    // its faults stay as they are. Of the first fault only the words after its first colon and
    // space are returned.
    Format trial;
    Band& band = trial.bands.emplace_back();
    band.kind = "detail";
    band.set("if", condition);
    std::vector<Fault> faults;
    sample_->pages(trial, faults);
    return faults.empty() ? "" : faults.front().text.substr(faults.front().text.find(": ") + 2);
}

// ---- changes

void Draft::begin() {
    // This has to run before the format changes, as it keeps the state to return to. The undone
    // steps go, because they would lead on from a format that is being left.
    done_.push_back(format_);
    if (done_.size() > mostSteps) done_.erase(done_.begin());
    undone_.clear();
}

void Draft::edit(const std::function<void(Format&)>& work) {
    work(format_);
    lay();
}

// Undo and redo differ only in which stack gives and which takes. An empty giver leaves all as it
// is.
void Draft::step(std::vector<Format>& from, std::vector<Format>& to) {
    if (from.empty()) return;
    to.push_back(std::exchange(format_, std::move(from.back())));
    from.pop_back();
    // Spots past the end of the restored format are dropped. The sizes are cast to int because a
    // band alone has object -1, which would seem past the end in an unsigned comparison.
    std::erase_if(chosen, [&](const Spot& s) {
        return s.band >= static_cast<int>(format_.bands.size()) ||
               s.object >= static_cast<int>(format_.bands[static_cast<std::size_t>(s.band)].objects.size());
    });
    lay();
}

/**
 * The paper of the designer: the first row stands for all, though totals count every one, and no band goes to the foot
 * of the sheet. An empty box behind each band tells where it came to stand.
 */
Format Draft::view() {
    Format view = format_;
    // This works on the copy, so the format itself stays untouched. Spots index the format while
    // markers_ counts the copy, so both need the same bands and objects in the same order.
    if (report_.adjust) report_.adjust(view);
    markers_.clear();
    int number = 0;
    for (Band& band : view.bands) {
        band.remove("bottom");
        band.remove("guide");
        band.remove("newpage");
        if (hidden_) {
            band.remove("if");
            band.remove("close");
        }
        // The parentheses hold an "or" together: "A or B" becomes "ROW = 1 and (A or B)".
        if (band.kind == "detail")
            band.set("if", band.has("if") ? "ROW = 1 and (" + std::string(band.get("if")) + ")" : "ROW = 1");
        for (Object& object : band.objects) {
            if (!hidden_ || object.kind != "text" || !object.has("if")) continue;
            // The condition moves into the colour, so the text is printed either way. With the
            // condition C and the colour "=F" the result is "=IF(C, F, '#B9C4D3')"; a plain colour
            // is first made a constant, and a missing one counts as black.
            const std::string own = valueOf(view, object, "color");
            const std::string color = own.starts_with('=') ? own.substr(1) : constantOf(own.empty() ? "#000000" : own);
            object.set("color", "=IF(" + std::string(object.get("if")) + ", " + color + ", '" + pale + "')");
            object.remove("if");
        }
        // The marker goes in front and shifts the band's objects by one, which numberOf() and the
        // end of lay() take into account.
        Object marker;
        marker.kind = "box";
        marker.box = {0, 0, 1000, band.height};
        marker.flag("stretch");
        band.objects.insert(band.objects.begin(), marker);
        // Numbers start at 1 and run on through the bands. If the first band has three objects,
        // its marker is 1, they are 2 to 4, and the next marker is 5.
        markers_.push_back(number + 1);
        number += static_cast<int>(band.objects.size());
    }
    return view;
}

void Draft::lay() {
    Format view = this->view();
    pages_ = sample_->pages(view, faults_);
    const Sample* rows = sample_.get();
    // Several groups would repeat their bands on the paper, so the layout is done again with a
    // sample of one row, which is made once and kept.
    if (severalGroups()) {
        if (!one_) one_ = report_.sample(1);
        rows = one_.get();
        pages_ = rows->pages(view, faults_);
    }
    // printed_ and frames_ point into pages_, so find() has to follow once new pages have replaced
    // the old ones. The sum below also needs the heights it works out.
    find();
    const Sheet sheet = sheetOf(view);
    if (sheet.height && sheet.columns == 1 && pages_->size()) {  // the sheet ends where its bands do
        // Margins of 1000 each and bands of 5000 together give 7300, or 73 millimetres, but never
        // more than the sheet's own height.
        int end = sheet.top + sheet.bottom + 300;
        for (std::size_t i = 0; i < bands_.size(); ++i)
            if (format_.bands[i].kind != "background") end += bands_[i].height;
        Named& page = view.line("page");
        page.remove("landscape");
        page.set("size", inMillimetres(sheet.width) + "x" + inMillimetres(std::min(end, sheet.height)));
        pages_ = rows->pages(view, faults_);
        find();
    }
    // In the copy object 0 is the marker. Taking one off gives the indices of the format, and a
    // fault of the marker becomes one of the band.
    for (Fault& fault : faults_)
        if (fault.object >= 0) --fault.object;
}

// Reads the pages just laid out, so markers_ has to come from the same view. A marker box of a
// group band that was printed twice is enough.
bool Draft::severalGroups() const {
    for (std::size_t i = 0; i < format_.bands.size(); ++i) {
        if (!format_.bands[i].kind.starts_with("group-")) continue;
        const auto marks = [&](const Item& item) { return item.object == markers_[i] && item.kind == Item::box; };
        std::ptrdiff_t times = 0;
        for (std::size_t page = 0; page < pages_->size(); ++page)
            times += std::ranges::count_if((*pages_)[page].items, marks);
        if (times > 1) return true;
    }
    return false;
}

/** Works out where each band and object stands, and which of them are printed. */
void Draft::find() {
    // Only the first page counts, and emplace keeps the first item of an object that was printed
    // in several.
    const Sheet sheet = sheetOf(format_);
    bands_.assign(format_.bands.size(), {});
    printed_.clear();
    frames_.clear();
    if (pages_->size())
        for (const Item& item : (*pages_)[0].items)
            (item.kind == Item::frame ? frames_ : printed_).emplace(item.object, &item);
    int below = sheet.top;
    for (std::size_t i = 0; i < bands_.size(); ++i) {
        // A band that was not printed keeps no height and stands where the bands before it end.
        // The background does not push the others down.
        bands_[i] = {sheet.left, below, sheet.width - sheet.left - sheet.right, 0};
        if (const auto marker = printed_.find(markers_[i]); marker != printed_.end())
            bands_[i].top = marker->second->y, bands_[i].height = marker->second->height;
        else if (!pages_->size())
            bands_[i].height = format_.bands[i].height;  // no rows: as the file tells it
        if (format_.bands[i].kind != "background") below = std::max(below, bands_[i].bottom());
    }
}

bool Draft::printed(const Spot& spot) const { return printed_.contains(numberOf(spot)); }

bool Draft::onLetters(const Spot& spot, int x) const {
    const auto item = printed_.find(numberOf(spot));
    return item != printed_.end() && item->second->kind == Item::text && x >= item->second->x &&
           x <= item->second->x + item->second->width;
}

// ---- what is chosen

bool Draft::chose(const Spot& spot) const { return std::ranges::find(chosen, spot) != chosen.end(); }

const Object* Draft::object() const {
    if (chosen.empty() || chosen.front().object < 0) return nullptr;
    return &objectOf(format_, chosen.front());
}

// The work runs on the chosen objects within one undo step, and a band chosen alone is passed
// over.
void Draft::each(const std::function<void(Object&)>& work) {
    change([&](Format& format) {
        for (const Spot& s : chosen)
            if (s.object >= 0) work(objectOf(format, s));
    });
}

void Draft::remove() {
    if (chosen.empty()) return;
    if (!object()) {  // a band with all that is in it
        change([&](Format& format) {
            format.bands.erase(format.bands.begin() + band());
            chosen.clear();
        });
        return;
    }
    // Erasing object 1 before object 3 would turn 3 into 2. Mixing bands does no harm, as an
    // erasure shifts only its own band.
    std::ranges::sort(chosen, std::greater<>(), &Spot::object);  // from behind, so that the others keep their places
    change([&](Format& format) {
        for (const Spot& s : chosen) {
            auto& objects = bandOf(format, s.band).objects;
            if (s.object >= 0) objects.erase(objects.begin() + s.object);
        }
        chosen.clear();
    });
}

std::string Draft::copy() const {
    std::vector<Object> objects;
    for (const Spot& s : chosen)
        if (s.object >= 0) objects.push_back(objectOf(format_, s));
    return writeObjects(objects);
}

void Draft::paste(std::string_view lines, int aside) {
    std::vector<Object> objects = readObjects(lines);
    if (objects.empty() || format_.bands.empty()) return;
    // The target is read before the selection is cleared, since band() depends on it. With nothing
    // chosen the first band takes the objects, and afterwards the pasted ones are chosen.
    const int to = std::max(0, band());
    change([&](Format& format) {
        auto& all = format.bands[static_cast<std::size_t>(to)].objects;
        chosen.clear();
        for (Object& object : objects) {
            object.box.left += aside;
            object.box.top += aside;
            chosen.push_back({to, static_cast<int>(all.size())});
            all.push_back(std::move(object));
        }
    });
}

void Draft::chooseAll() {
    const int band = std::max(0, this->band());
    chosen.clear();
    if (format_.bands.empty()) return;
    for (int i = 0; i < static_cast<int>(format_.bands[static_cast<std::size_t>(band)].objects.size()); ++i)
        chosen.push_back({band, i});
}

// ---- on the paper

Box Draft::place(const Spot& spot) const {
    const Box band = place(spot.band);
    if (spot.object < 0) return band;
    // A frame as it was printed takes precedence over the box in the format, which knows nothing
    // of growth and is relative to its band.
    if (const auto frame = frames_.find(numberOf(spot)); frame != frames_.end())
        return {frame->second->x, frame->second->y, frame->second->width, frame->second->height};
    Box box = objectOf(format_, spot).box;
    box.left += band.left;
    box.top += band.top;
    return box;
}

int Draft::bandAt(int y) const {
    // The background lies behind the other bands, so while it is chosen it takes any height;
    // otherwise it is passed over. Where two bands meet, the lower one gets the point.
    if (band() >= 0 && bandOf(format_, band()).kind == "background") return band();
    for (int i = 0; i < std::ssize(bands_); ++i)
        if (y >= place(i).top && y < place(i).bottom() && bandOf(format_, i).kind != "background") return i;
    return -1;
}

const Fault* Draft::fault(const Spot& spot) const {
    const auto found = std::ranges::find_if(
        faults_, [&](const Fault& fault) { return fault.band == spot.band && fault.object == spot.object; });
    return found == faults_.end() ? nullptr : &*found;
}

// A name given in the format wins over the name of the kind, and an unlisted kind is called like
// the background.
std::string Draft::nameOf(const Band& band) {
    if (band.has("name")) return std::string(band.get("name"));
    if (band.kind == "group-header") return band.group;
    if (band.kind == "group-footer") return "Total " + band.group;
    return band.kind == "report-header"   ? "Inicio"
           : band.kind == "page-header"   ? "Página"
           : band.kind == "detail"        ? "Detalle"
           : band.kind == "report-footer" ? "Final"
           : band.kind == "page-footer"   ? "Pie"
                                          : "Fondo";
}

}  // namespace print
