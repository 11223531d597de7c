/*
 * Builds a whole report format from a title, a few field names and the catalogue. formatOf runs a
 * Maker once: its constructor looks up the columns and fixes their widths and the orientation,
 * then all() writes the page settings, colours, styles and bands from top to bottom. band() opens
 * a band and add() puts objects into the one opened last, so the order of the calls decides where
 * an object lands. Lengths are hundredths of a millimetre.
 */
#include "runtime/print/listing.h"

#include <algorithm>

#include "runtime/values/picture.h"
#include "runtime/values/text.h"

namespace print {
namespace {

struct Column {
    const Datum* datum;
    bool sum;
    int left = 0, width = 0;
    bool right() const {  // amounts align by their last figure
        return !datum->variable.isText() && datum->variable.kind != qv::Kind::date &&
               datum->variable.kind != qv::Kind::time;
    }
};

// Ignores letter case and answers the first match, or null. The result points into the catalogue,
// which has to outlive it.
const Datum* find(const std::vector<DataTable>& catalogue, std::string_view name) {
    for (const DataTable& table : catalogue)
        for (const Datum& datum : table.data)
            if (qv::upper(datum.name) == qv::upper(name)) return &datum;
    return nullptr;
}

/** The width that a column would like: a millimetre and a half for each character, less for long fields. */
int wish(const Column& column) {
    constexpr int full = 12, longest = 32;
    const int width = qv::Picture(column.datum->picture).width();
    int letters = width ? width : 20;
    // Beyond 12 characters an amount gets nothing more and a text two fifths of the rest, up to 32
    // in all: 20 characters count as 15, which makes 2250 unless the title needs more.
    if (letters > full) letters = column.right() ? full : std::min(full + (letters - full) * 2 / 5, longest);
    return std::max(letters, static_cast<int>(qv::length(column.datum->title)) + 1) * 150;
}

class Maker {
  public:
    Maker(const Listing& listing, const std::vector<DataTable>& catalogue) : listing_(listing), catalogue_(catalogue) {
        for (std::string_view name : listing.columns) {
            const bool sum = name.starts_with('+');
            // As a number, sum is 0 or 1 and so cuts off just the plus sign.
            if (const Datum* datum = find(catalogue, name.substr(sum))) columns_.push_back({datum, sum});
        }
        arrange();
    }

    // To be called once, as it moves the format out at the end.
    Format all() {
        format_.set("type", listing_.type);
        format_.set("title", listing_.title);
        format_.line("page").flag("letter");
        if (landscape_) format_.line("page").flag("landscape");
        format_.line("page").set("margin", "15");
        named(format_.colors, "marca").text = listing_.color;
        named(format_.colors, "gris").text = "#66748A";
        named(format_.colors, "raya").text = "#D5DCE6";
        named(format_.styles, "base").set("size", "8");
        Line& title = named(format_.styles, "titulo");
        title.set("size", "6.5");
        title.flag("medium");
        title.flag("upper");
        title.set("color", "gris");
        title.set("spacing", "0.05");
        heading();
        titles();
        if (const Datum* group = find(catalogue_, listing_.group)) grouped(*group);
        rows();
        // There is a group only if grouped() ran, that is, if the catalogue knows the field to
        // group by.
        if (!format_.groups.empty()) sums("group-footer", 900);
        end();
        band("page-footer", 600);
        add(0, 200, width_ / 2, 400, literal(listing_.title)).set("color", "gris");
        Object& page = add(width_ / 2, 200, width_ / 2, 400, "Página {PAGE} de {PAGES}");
        page.set("color", "gris");
        page.flag("right");
        return std::move(format_);
    }

  private:
    // The reference holds until another entry joins the same list, so each entry is finished
    // before the next is named.
    static Named& named(std::vector<Named>& list, const char* name) {
        list.emplace_back().name = name;
        return list.back();
    }
    Band& band(const char* kind, int height) {
        Band& band = format_.bands.emplace_back();
        band.kind = kind;
        band.height = height;
        // The same name that grouped() gives to the only group.
        if (band.kind.starts_with("group-")) band.group = "grupo";
        return band;
    }
    // Adds to the band opened last. Use the reference before another object or band is added,
    // since the lists may move as they grow.
    Object& add(int left, int top, int width, int height, std::string text, const char* kind = "text") {
        Object& object = format_.bands.back().objects.emplace_back();
        object.kind = kind;
        object.box = {left, top, width, height};
        object.text = std::move(text);
        return object;
    }
    Object& add(const Column& column, int top, int height, std::string text) {
        Object& object = add(column.left, top, column.width, height, std::move(text));
        if (column.right()) object.flag("right");
        object.flag("middle");
        return object;
    }

    /** Gives the columns their widths. When they do not fit, it takes a wider sheet, and then narrows all of them. */
    void arrange() {
        // A letter sheet is 21590 by 27940; less 1500 on either side that leaves 18590 upright and
        // 24940 across.
        constexpr int portrait = 18590, wide = 24940, gap = 300;
        int wished = 0;
        for (Column& column : columns_) wished += (column.width = wish(column)) + gap;
        // Up to a fifth too much, a wish of 22308 in all, is still squeezed into the upright
        // sheet.
        landscape_ = wished > portrait * 6 / 5;
        width_ = landscape_ ? wide : portrait;
        int left = 300;
        for (Column& column : columns_) {
            column.left = left;
            // Each column with its gap gets its share of the sheet less 600, so short lists are
            // widened as well: wishes of 1800 and 2250 become 7824 and 9565 on an upright sheet.
            column.width = (column.width + gap) * (width_ - 600) / std::max(wished, 1) - gap;
            left += column.width + gap;
        }
    }

    void heading() {
        band("report-header", 2200);
        Object& title = add(0, 0, width_ * 2 / 3, 900, literal(listing_.title));
        title.set("size", "16");
        title.flag("semibold");
        add(0, 900, width_ * 2 / 3, 500, "Al {TODAY()}").set("color", "gris");
        // Without this field in the catalogue the heading does without a company, instead of
        // asking for a name that is unknown.
        if (!find(catalogue_, listing_.company)) return;
        Object& company = add(width_ * 2 / 3, 200, width_ / 3, 500, "{" + listing_.company + "}");
        company.flag("semibold");
        company.flag("right");
    }

    void titles() {
        band("page-header", 900);
        for (const Column& column : columns_) add(column, 0, 600, literal(column.datum->title)).set("style", "titulo");
        Object& line = add(0, 700, width_, 0, {}, "line");
        line.set("color", "marca");
        line.set("width", "0.4");
    }

    void grouped(const Datum& group) {
        Named& line = named(format_.groups, "grupo");
        line.text = group.name;
        line.flag("repeat");
        // The order begins with the group's field so that rows with the same value come together.
        format_.set("order", "+" + group.name);
        band("group-header", 900);
        Object& ground = add(0, 150, width_, 700, {}, "box");
        ground.set("fill", "#EBF3FC");
        ground.set("radius", "1");
        Object& name = add(300, 150, width_ - 600, 700, "{" + group.name + "}{IF(AGAIN, ' (continúa)', '')}");
        name.set("size", "9");
        name.set("color", "marca");
        name.flag("semibold");
        name.flag("middle");
    }

    void rows() {
        band("detail", 550);
        for (const Column& column : columns_) add(column, 0, 540, "{" + column.datum->name + "}");
        Object& line = add(0, 540, width_, 0, {}, "line");
        line.set("color", "raya");
        line.set("width", "0.15");
    }

    void sums(const char* kind, int height) {
        band(kind, height);
        const auto first = std::ranges::find(columns_, true, &Column::sum);
        // The count ends 300 before the first sum, to stay clear of it; without sums it may use
        // the width less 600.
        add(300, 0, (first == columns_.end() ? width_ : first->left) - 600, 600, counted).flag("middle");
        format_.bands.back().objects.back().set("color", "gris");
        for (const Column& column : columns_)
            if (column.sum) add(column, 0, 600, "=SUM(" + column.datum->name + ")").flag("semibold");
    }

    // Borrows the objects of sums(), moves them down by 400 and sets them in white on a coloured
    // bar of 900, which together fill the band's 1300.
    void end() {
        sums("report-footer", 1300);
        Band& last = format_.bands.back();
        for (Object& object : last.objects) {
            object.box.top = 400;
            object.box.height = 900;
            object.set("color", "#FFFFFF");
            object.set("size", "9");
        }
        // The count is the first object only until the bar is inserted below, so its text is
        // replaced before that.
        last.objects.front().text = std::string("Total general · ") + counted;
        Object ground;
        ground.kind = "box";
        ground.box = {0, 400, width_, 900};
        ground.set("fill", "marca");
        ground.set("radius", "1");
        // The bar goes ahead of the texts in the list so that it is painted beneath them.
        last.objects.insert(last.objects.begin(), ground);
    }

    const Listing& listing_;
    const std::vector<DataTable>& catalogue_;
    std::vector<Column> columns_;
    Format format_;
    int width_ = 0;
    bool landscape_ = false;
};

}  // namespace

std::string literal(std::string text) {
    // A step of two passes the pair just made, or the second brace would be doubled again without
    // end: "a{b" becomes "a{{b".
    for (std::size_t at = 0; (at = text.find('{', at)) != text.npos; at += 2) text.insert(at, 1, '{');
    return text;
}

Format formatOf(const Listing& listing, const std::vector<DataTable>& catalogue) {
    return Maker(listing, catalogue).all();
}

}  // namespace print
