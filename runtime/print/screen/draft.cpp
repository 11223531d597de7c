/*
 * Keeps a report format under edit together with its laid-out pages, so that a designer can show
 * and change it on the paper. An edit changes format_, and lay() then prints a doctored copy of it
 * through the sample and has find() read back where bands and objects came to stand. Numbers in
 * markers_ link the two sides, so pages_, printed_, bands_ and markers_ hold only for the format
 * last laid out. Whole copies of the format in done_ and undone_ carry the history. Commands work
 * on chosen, a list of spots in which object -1 means the band itself and the first spot leads.
 */
#include "runtime/print/screen/draft.h"

#include <algorithm>
#include <cctype>
#include <utility>

#include "runtime/values/text.h"

namespace print {
namespace {

constexpr std::size_t mostSteps = 200;

Object textObject(const Box& box, std::string text) {
    Object object;
    object.kind = "text";
    object.box = box;
    object.text = std::move(text);
    return object;
}

}  // namespace

// An unset variable is no amount. What is left after text, date, time and flag counts as one, and
// drop() uses this to pick width, alignment and summing.
bool isAmount(const Datum& datum) {
    const qv::Kind kind = datum.variable.kind;
    return datum.variable && kind != qv::Kind::text && kind != qv::Kind::date && kind != qv::Kind::time &&
           kind != qv::Kind::flag;
}

// lay() runs last because it reads sample_ and format_; saved_ starts as a copy of the same
// format.
Draft::Draft(Report& report, Format format)
    : catalogue_(report.catalogue()),
      report_(report),
      sample_(report.sample()),
      format_(std::move(format)),
      saved_(format_) {
    lay();
}

// Case does not matter, and the first match in catalogue order wins when two tables share a name.
// Gives null when nothing matches.
const Datum* Draft::datum(std::string_view name) const {
    for (const DataTable& table : catalogue_)
        for (const Datum& datum : table.data)
            if (qv::upper(datum.name) == qv::upper(name)) return &datum;
    return nullptr;
}

// ---- changes

void Draft::begin() {
    done_.push_back(format_);
    // The 201st copy pushes out the oldest, so the history stays at 200 formats.
    if (done_.size() > mostSteps) done_.erase(done_.begin());
    undone_.clear();
}

// Changes and lays out again without storing a step by itself.
void Draft::edit(const std::function<void(Format&)>& work) {
    work(format_);
    lay();
}

// Moves one step between two histories: the current format goes to the end of one, and the last of
// the other takes its place. Swapping the arguments therefore goes the other way. An empty source
// changes nothing.
void Draft::step(std::vector<Format>& from, std::vector<Format>& to) {
    if (from.empty()) return;
    to.push_back(std::exchange(format_, std::move(from.back())));
    from.pop_back();
    // The restored format may have fewer bands or objects, so spots beyond its ends must go before
    // they are used as indexes. The band is tested first because the second test looks into it. A
    // spot with object -1 stays as long as its band exists.
    std::erase_if(chosen, [&](const Spot& s) {
        return s.band >= static_cast<int>(format_.bands.size()) ||
               s.object >= static_cast<int>(format_.bands[static_cast<std::size_t>(s.band)].objects.size());
    });
    lay();
}

/**
 * The paper of the designer: the first row stands for all, though totals count every one, what a condition hides is
 * there, and the sheet ends where its bands do. A white box below each band tells where it came to stand.
 */
void Draft::lay() {
    // Works on a copy, so the markers, the replaced conditions and the shortened page never reach
    // format_.
    Format view = format_;
    markers_.clear();
    int number = 0;
    for (Band& band : view.bands) {
        band.remove("if"), band.remove("bottom");
        if (band.kind == "detail") band.set("if", "ROW = 1");
        Object marker;
        marker.kind = "box";
        // At least 10 high, so that a band of height 0 still has a marker with a height.
        marker.box = {0, 0, 1000, std::max(band.height, 10)};
        marker.set("fill", "#FFFFFF");
        marker.flag("stretch");
        // In front, so that the band's own objects are drawn over it. This moves their indexes up
        // by one, which printed() and the loop over the faults at the end make good.
        band.objects.insert(band.objects.begin(), marker);
        // Objects are numbered from 1 through all bands, markers included. With bands of 2 and 3
        // objects the markers are 1 and 4, and the last object of the second band is 4 + 1 + 2 =
        // 7.
        markers_.push_back(number + 1);
        number += static_cast<int>(band.objects.size());
    }
    pages_ = sample_->pages(view, faults_);
    const Sample* rows = sample_.get();
    // The pages just made are what severalGroups() counts on, so the full sample has to be laid
    // out first. If a group footer came more than once, the view is laid out again from the sample
    // made with 1, which is kept for later calls.
    if (severalGroups()) {
        if (!one_) one_ = report_.sample(1);
        rows = one_.get();
        pages_ = rows->pages(view, faults_);
    }
    // printed_ points at items inside pages_, so find() must run again whenever pages_ is
    // replaced. Here it also gives the band heights for the sum below.
    find();
    const Sheet sheet = sheetOf(format_);
    if (sheet.height && sheet.columns == 1 && pages_->size()) {
        // Both margins, the bands other than the background and 300 to spare; the real sheet
        // height stays the upper limit.
        int end = sheet.top + sheet.bottom + 300;
        for (std::size_t i = 0; i < bands_.size(); ++i)
            if (format_.bands[i].kind != "background") end += bands_[i].height;
        Named& page = view.line("page");
        // The named sizes and the landscape word go, so that the measures written next, already
        // taken from the resolved sheet, are what counts.
        for (const char* word : {"letter", "legal", "oficio", "a4", "a5", "half", "landscape"}) page.remove(word);
        // Lengths are hundredths of a millimetre. Height is rounded up so that nothing is cut,
        // 12301 giving 124, while width keeps one decimal, 21590 giving 215.9.
        const auto millimetres = [](int value) { return std::to_string((value + 99) / 100); };
        page.set("size", std::to_string(sheet.width / 100) + "." + std::to_string(sheet.width % 100 / 10) + "x" +
                             millimetres(std::min(end, sheet.height)));
        pages_ = rows->pages(view, faults_);
        find();
    }
    for (Fault& fault : faults_)
        if (fault.object >= 0) --fault.object;
}

// Looks for the markers of group footers over all pages; a second print of one means that the
// sample holds more than one group.
bool Draft::severalGroups() const {
    for (std::size_t i = 0; i < format_.bands.size(); ++i) {
        if (format_.bands[i].kind != "group-footer") continue;
        std::ptrdiff_t times = 0;
        for (std::size_t page = 0; page < pages_->size(); ++page)
            times += std::ranges::count((*pages_)[page].items, markers_[i], &Item::object);
        if (times > 1) return true;
    }
    return false;
}

/** Where each band stands, and which objects are on the paper. */
void Draft::find() {
    const Sheet sheet = sheetOf(format_);
    bands_.assign(format_.bands.size(), {});
    printed_.clear();
    // Only the first page counts, and emplace keeps the first item of a number, so a later repeat
    // does not move it.
    if (pages_->size())
        for (const Item& item : (*pages_)[0].items) printed_.emplace(item.object, &item);
    int below = sheet.top;
    for (std::size_t i = 0; i < bands_.size(); ++i) {
        // A band whose marker is not on the first page keeps this place, below what came before
        // it, with height 0 when there are pages.
        bands_[i] = {sheet.left, below, sheet.width - sheet.left - sheet.right, 0};
        if (const auto marker = printed_.find(markers_[i]); marker != printed_.end())
            bands_[i].top = marker->second->y,
            bands_[i].height = std::max(marker->second->height, format_.bands[i].height);
        else if (!pages_->size())
            bands_[i].height = format_.bands[i].height;  // no rows: as the file tells it
        below = std::max(below, bands_[i].bottom());
    }
    // A band at 1000 with height 800 and the next at 2500 becomes 1500 high. The page footer is
    // left out because the gap above it is free paper, not growth.
    for (std::size_t i = 0; i + 1 < bands_.size(); ++i)  // what grew reaches to the next one
        if (format_.bands[i + 1].kind != "page-footer" && bands_[i].height && bands_[i + 1].top > bands_[i].top)
            bands_[i].height = bands_[i + 1].top - bands_[i].top;
}

// Steps over the marker to the object's own number. A spot with object -1 thus asks for the
// marker, that is, for the band.
bool Draft::printed(const Spot& spot) const {
    return printed_.contains(markers_[static_cast<std::size_t>(spot.band)] + 1 + spot.object);
}

// ---- what is chosen

bool Draft::chose(const Spot& spot) const { return std::ranges::find(chosen, spot) != chosen.end(); }

// The first chosen spot decides; null when nothing is chosen or when that spot is a band. The
// pointer goes into format_, so do not keep it across a change.
const Object* Draft::object() const {
    if (chosen.empty() || chosen.front().object < 0) return nullptr;
    return &format_.bands[static_cast<std::size_t>(band())].objects[static_cast<std::size_t>(chosen.front().object)];
}

// One change covers the whole choice, and chosen bands are passed over.
void Draft::each(const std::function<void(Object&)>& work) {
    change([&](Format& format) {
        for (const Spot& s : chosen)
            if (s.object >= 0)
                work(format.bands[static_cast<std::size_t>(s.band)].objects[static_cast<std::size_t>(s.object)]);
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
    std::ranges::sort(chosen, std::greater<>(), &Spot::object);  // from behind, so that the others keep their places
    change([&](Format& format) {
        for (const Spot& s : chosen) {
            auto& objects = format.bands[static_cast<std::size_t>(s.band)].objects;
            objects.erase(objects.begin() + s.object);
        }
        chosen.clear();
    });
}

std::string Draft::copy() const {
    std::vector<Object> objects;
    for (const Spot& s : chosen)
        if (s.object >= 0)
            objects.push_back(
                format_.bands[static_cast<std::size_t>(s.band)].objects[static_cast<std::size_t>(s.object)]);
    return writeObjects(objects);
}

// Lines that give no objects, or a format without bands, leave everything as it was. The new
// objects go to the end of the band and become the choice.
void Draft::paste(std::string_view lines, int aside) {
    std::vector<Object> objects = readObjects(lines);
    if (objects.empty() || format_.bands.empty()) return;
    const int to = std::max(0, band());
    change([&](Format& format) {
        auto& all = format.bands[static_cast<std::size_t>(to)].objects;
        chosen.clear();
        for (Object& object : objects) {
            object.box.left += aside, object.box.top += aside;
            // Taken before the push, so the size is the index the object will get.
            chosen.push_back({to, static_cast<int>(all.size())});
            all.push_back(std::move(object));
        }
    });
}

void Draft::chooseAll() {
    // Read before chosen is cleared, since the current band goes with the first chosen spot.
    const int band = std::max(0, this->band());
    chosen.clear();
    if (format_.bands.empty()) return;
    for (int i = 0; i < static_cast<int>(format_.bands[static_cast<std::size_t>(band)].objects.size()); ++i)
        chosen.push_back({band, i});
}

// ---- what an owner does in one step

int Draft::firstOf(std::string_view kind, bool last) const {
    int found = -1;
    for (std::size_t i = 0; i < format_.bands.size(); ++i)
        if (format_.bands[i].kind == kind && (last || found < 0)) found = static_cast<int>(i);
    return found;
}

// Puts a field on a band, either into the text it was dropped on or as a new text. Since
// onto.object is looked up in band to, onto has to lie in that band.
void Draft::drop(const Datum& datum, int to, int x, int y, const Spot& onto) {
    if (to < 0 || to >= static_cast<int>(format_.bands.size())) return;
    const bool amount = isAmount(datum);
    const std::string field = datum.arguments > 0 ? datum.name + "()" : datum.name;
    change([&](Format& format) {
        Band& band = format.bands[static_cast<std::size_t>(to)];
        if (onto.object >= 0) {
            Object& text = band.objects[static_cast<std::size_t>(onto.object)];
            // A text beginning with = is one expression, so it is put in braces before more can
            // follow: "=TOTAL" with DATE dropped on it becomes "{TOTAL} {DATE}".
            if (text.text.starts_with('=')) text.text = "{" + text.text.substr(1) + "}";
            text.text += " {" + field + "}";
            chosen = {onto};
            return;
        }
        // Snaps down to steps of 50, 1274 becoming 1250, and does not go left of or above the
        // band.
        Box box{std::max(0, x / 50 * 50), std::max(0, y / 50 * 50), amount ? 2500 : 4000, 500};
        const Object* neighbour = nullptr;  // it takes height and line of the nearest text
        for (const Object& other : band.objects)
            if (other.kind == "text" && (!neighbour || std::abs(other.box.top - y) < std::abs(neighbour->box.top - y)))
                neighbour = &other;
        // Line and height are taken only from a text less than 800 away; the look further down is
        // copied at any distance.
        if (neighbour && std::abs(neighbour->box.top - y) < 800)
            box.top = neighbour->box.top, box.height = neighbour->box.height;
        // A footer that closes a group or the report gets the total of an amount; elsewhere, the
        // page footer included, the plain value is put.
        const bool sums = amount && band.kind.ends_with("footer") && band.kind != "page-footer";
        Object text = textObject(box, !amount ? "{" + field + "}" : sums ? "=SUM(" + field + ")" : "=" + field);
        if (neighbour)
            for (const char* key : {"style", "size", "middle", "color"})
                if (neighbour->has(key)) text.set(key, neighbour->get(key));
        if (amount) text.flag("right");
        // neighbour points into band.objects, so its last use has to come before the push below,
        // which may move the objects.
        chosen = {{to, static_cast<int>(band.objects.size())}};
        band.objects.push_back(text);
        const int head = firstOf("page-header", true);
        // Only a field dropped on the detail also gets a column title, and only if there is a page
        // header.
        if (band.kind != "detail" || head < 0) return;
        Band& heads = format.bands[static_cast<std::size_t>(head)];
        const Object* title = nullptr;  // the lowest texts are the titles of the columns
        // Of texts at the same height the later one wins. It serves as the pattern for the new
        // title, which takes left edge and width from the column.
        for (const Object& other : heads.objects)
            if (other.kind == "text" && (!title || other.box.top >= title->box.top)) title = &other;
        Object own = title ? *title : textObject({0, std::max(0, heads.height - 500), 0, 400}, "");
        own.text = datum.title.empty() ? datum.caption : datum.title;
        own.box.left = box.left, own.box.width = box.width;
        own.remove("right");
        if (amount) own.flag("right");
        heads.objects.push_back(own);
    });
}

// New objects go to the end of the current band, or of the first band when none is current, and
// become the choice.
void Draft::add(const std::string& kind) {
    if (format_.bands.empty()) return;
    const int to = std::max(0, band());
    Object object;
    object.kind = kind;
    object.box = kind == "line"   ? Box{0, 500, 5000, 0}
                 : kind == "box"  ? Box{0, 0, 4000, 1000}
                 : kind == "text" ? Box{0, 0, 4000, 500}
                                  : Box{0, 0, 2000, 2000};
    if (kind == "text") object.text = "Texto";
    if (kind == "code")
        object.text = "1234567890", object.set("type", "code128"), object.box.width = 4000, object.box.height = 1000;
    if (kind == "box") object.set("edge", "#66748A");
    change([&](Format& format) {
        auto& all = format.bands[static_cast<std::size_t>(to)].objects;
        chosen = {{to, static_cast<int>(all.size())}};
        all.push_back(object);
    });
}

// Wraps the detail band in a header and a footer for the field. Without a detail band nothing
// happens.
void Draft::groupBy(const Datum& datum) {
    const int detail = firstOf("detail");
    if (detail < 0) return;
    std::string own;  // its band's name on the screen too
    for (const char c : datum.title)
        if (std::isalnum(static_cast<unsigned char>(c)) && own.size() < 12) own += c;
    if (own.empty()) own = "Grupo";
    std::string name = own;
    // Counts from 2 until the name is free: Grupo, Grupo2, Grupo3.
    for (int i = 2; format_.group(name); ++i) name = own + std::to_string(i);
    change([&](Format& format) {
        chosen.clear();
        Named group;
        group.name = name, group.text = datum.name;
        group.flag("repeat");
        format.groups.push_back(group);
        Band head, foot;
        head.kind = "group-header", foot.kind = "group-footer";
        head.group = foot.group = name;
        head.height = 800, foot.height = 800;
        Object title = textObject({0, 100, 10000, 600}, "{" + datum.name + "}");
        title.flag("semibold");
        if (format.color("marca")) title.set("color", "marca");
        head.objects.push_back(title);
        foot.objects.push_back(textObject({0, 100, 4000, 500}, "{COUNT()} registros"));
        for (const Object& object : format.bands[static_cast<std::size_t>(detail)].objects)
            if (object.kind == "text" && object.text.starts_with('=') && object.has("right")) {
                Object sum = textObject(object.box, "=SUM(" + object.text.substr(1) + ")");
                sum.box.top = 100;
                sum.flag("right"), sum.flag("semibold");
                foot.objects.push_back(sum);
            }
        // The footer goes in first; putting in the header first would move the detail and make its
        // index wrong here.
        format.bands.insert(format.bands.begin() + detail + 1, foot);
        format.bands.insert(format.bands.begin() + detail, head);
        const std::string order(format.setting("order"));
        // In front of the present order, so that rows with the same value come together: "-Fecha"
        // becomes "+Cliente, -Fecha".
        format.set("order", "+" + datum.name + (order.empty() ? "" : ", " + order));
    });
}

// Added at the end, so it only decides between rows that the earlier fields leave equal.
void Draft::orderBy(const Datum& datum, bool down) {
    change([&](Format& format) {
        const std::string order(format.setting("order"));
        format.set("order", (order.empty() ? "" : order + ", ") + (down ? "-" : "+") + datum.name);
    });
}

// Sets the colour named marca, adding it if the format has none; groupBy() uses it for group
// titles when it exists.
void Draft::brand(const std::string& color) {
    change([&](Format& format) {
        for (Named& named : format.colors)
            if (named.name == "marca") return void(named.text = color);
        Named named;
        named.name = "marca", named.text = color;
        format.colors.push_back(named);
    });
}

void Draft::align(Side side) {
    if (!object()) return;
    // A copy, because the leading object is among those changed. Measured against itself, it stays
    // where it is.
    const Box to = object()->box;
    each([&](Object& object) {
        Box& box = object.box;
        switch (side) {
            case Side::left:
                return void(box.left = to.left);
            case Side::centre:
                // Half the difference in width: 1000 wide under 4000 gives 1500 in from the left.
                // A wider box sticks out evenly on both sides.
                return void(box.left = to.left + (to.width - box.width) / 2);
            case Side::right:
                return void(box.left = to.right() - box.width);
            case Side::top:
                return void(box.top = to.top);
            case Side::middle:
                return void(box.top = to.top + (to.height - box.height) / 2);
            case Side::bottom:
                return void(box.top = to.bottom() - box.height);
        }
    });
}

void Draft::addBand(const std::string& kind) {
    static constexpr std::string_view order[] = {"background", "report-header", "page-header",   "group-header",
                                                 "detail",     "group-footer",  "report-footer", "page-footer"};
    const auto rank = [](std::string_view one) { return std::ranges::find(order, one) - std::begin(order); };
    change([&](Format& format) {
        Band band;
        band.kind = kind;
        band.height = 1000;
        // Goes before the first band that ranks later, hence behind those of its own kind, or at
        // the end if there is none.
        const auto place = std::ranges::find_if(format.bands, [&](const Band& b) { return rank(b.kind) > rank(kind); });
        // Worked out before the insert, which makes the iterator invalid.
        chosen = {{static_cast<int>(place - format.bands.begin()), -1}};
        format.bands.insert(place, band);
    });
}

// ---- on the paper

Box Draft::place(const Spot& spot) const {
    const Box band = place(spot.band);
    if (spot.object < 0) return band;
    Box box = format_.bands[static_cast<std::size_t>(spot.band)].objects[static_cast<std::size_t>(spot.object)].box;
    box.left += band.left, box.top += band.top;
    return box;
}

// The lower edge belongs to the next band, so touching bands never both match, and a band of
// height 0 is not found. Gives -1 between or outside the bands.
int Draft::bandAt(int y) const {
    for (std::size_t i = 0; i < bands_.size(); ++i)
        if (y >= bands_[i].top && y < bands_[i].bottom()) return static_cast<int>(i);
    return -1;
}

// Gives the first match or null. It points into faults_, which the next lay() hands to the layout
// again, so do not keep it.
const Fault* Draft::fault(const Spot& spot) const {
    const auto found = std::ranges::find_if(
        faults_, [&](const Fault& fault) { return fault.band == spot.band && fault.object == spot.object; });
    return found == faults_.end() ? nullptr : &*found;
}

std::string Draft::nameOf(const Band& band) {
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
