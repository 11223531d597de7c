/*
 * Carries out the designer's editing commands on a draft: dropping data, adding objects and bands,
 * grouping, ordering and styling. Changes to the format go through draft.change, or through
 * draft.each when they concern the chosen objects. Objects are addressed by band and position, so
 * an insertion shifts what lies behind it; the commands therefore read such places before they
 * insert, and set or clear the selection to match. Dropping into the detail can also make room
 * among the columns and add a title.
 */
#include "runtime/print/designer/edit_commands.h"

#include <algorithm>
#include <cctype>

#include "runtime/print/designer/columns.h"
#include "runtime/print/designer/condition_clauses.h"
#include "runtime/print/listing.h"
#include "runtime/print/plan.h"

namespace print {
namespace {

Object textObject(const Box& box, std::string text) {
    Object object;
    object.kind = "text";
    object.box = box;
    object.text = std::move(text);
    return object;
}

/**
 * Puts a new title in the place of the old one, also in "{PAR:NOMBRE}  ·  Ventas" and "Ventas de {VEN:NOMBRE}". In other
 * sentences the same words are no title.
 */
std::string withTitle(std::string text, const std::string& before, const std::string& now) {
    // An empty title would be found at every position. A text that begins with an equals sign is a
    // formula and not a sentence.
    if (before.empty() || text.starts_with('=')) return text;
    for (std::size_t at = text.find(before); at != text.npos; at = text.find(before, at)) {
        const std::string_view ahead = qv::clip(std::string_view(text).substr(0, at));
        std::string_view rest = std::string_view(text).substr(at + before.size());
        // Takes off " de" and keeps the brace. In "Ventas de {VEN:NOMBRE}" the rest becomes
        // "{VEN:NOMBRE}", which counts as an end, while "Ventas de contado" is left alone.
        if (rest.starts_with(" de {")) rest.remove_prefix(4);
        while (rest.starts_with(' ')) rest.remove_prefix(1);
        const bool begins = ahead.empty() || ahead.ends_with('\n') || ahead.ends_with("·");
        const bool ends = rest.empty() || rest.starts_with('\n') || rest.starts_with("·") || rest.starts_with('{');
        // `ahead` and `rest` are views of this text and may not be used after the replacement.
        if (begins && ends) text.replace(at, before.size(), now);
        // Goes on behind the new title, so that "Ventas" replaced by "Ventas netas" is not found
        // within itself again.
        at += begins && ends ? now.size() : before.size();
    }
    return text;
}

int firstOf(const Format& format, std::string_view kind) {
    const auto found = std::ranges::find(format.bands, kind, &Band::kind);
    return found == format.bands.end() ? -1 : static_cast<int>(found - format.bands.begin());
}

void append(Draft& draft, Format& format, int band, Object object) {
    std::vector<Object>& all = bandOf(format, band).objects;
    // The size before the push is the position the object is about to get.
    draft.chosen = {{band, static_cast<int>(all.size())}};
    all.push_back(std::move(object));
}

/** Whether an object overlaps this place. Boxes do not count, since others lie on them. */
bool inTheWay(const Object& object, const Box& box) {
    // The edges count differently. A line at 500 is in the way of a text that reaches from 0 to
    // 500, while a text that ends at 500 leaves the place that begins there free.
    const Box& own = object.box;
    return object.kind != "box" && own.left < box.right() && box.left < own.right() && own.top <= box.bottom() &&
           box.top < own.bottom();
}

/** The first place in a band where nothing stands; in a full one, the place wanted. */
Box freePlace(const Band& band, const Box& wanted, int width) {
    // Tries from left to right in steps of 500, then 100 lower. A text 500 high in a band of 1000
    // is tried at tops 0 to 500. An object higher than the band gets no try and lands at the
    // wanted place.
    for (Box box = wanted; box.bottom() <= band.height; box.top += 100)
        for (box.left = 0; box.right() <= width; box.left += 500)
            if (std::ranges::none_of(band.objects, [&](const Object& other) { return inTheWay(other, box); }))
                return box;
    return wanted;
}

/** A logo takes the corner, and the wide texts that began there go on beside it. */
void clearCorner(Band& band, const Box& logo) {
    // A logo 2000 wide at the left edge gives 2400. Only texts that reach beyond 4800 are moved,
    // so one from 0 to 10000 becomes 7600 wide at 2400, and a short one stays. The width is set
    // before the left edge, because right() depends on both.
    const int from = logo.right() + 400;
    for (Object& other : band.objects)
        if (other.kind == "text" && inTheWay(other, logo) && other.box.right() > 2 * from)
            other.box.width = other.box.right() - from, other.box.left = from;
}

/** Finds the band's text nearest to this height, and of those the widest. A new text takes its height and look. */
const Object* neighbourOf(const Band& band, int y) {
    const auto distance = [y](const Object& object) {
        // Pairs compare by their first part and then the second. Heights are compared in whole
        // steps of 100, so texts on about the same line tie, and the negative width lets the
        // widest win.
        return std::pair(std::abs(object.box.top + object.box.height / 2 - y) / 100, -object.box.width);
    };
    const Object* nearest = nullptr;
    for (const Object& other : band.objects)
        if (other.kind == "text" && other.box.height >= 100 && (!nearest || distance(other) < distance(*nearest)))
            nearest = &other;
    // Less than six steps means a centre closer than 600; anything farther is another line and
    // gives no look.
    return nearest && distance(*nearest).first < 6 ? nearest : nullptr;
}

void addTitle(Format& format, const Draft::Spot& like, const Datum& datum, const Box& column) {
    // A copy, which brings the look of the existing title along. A reference would not survive the
    // push into the same band.
    Object title = objectOf(format, like);
    title.text = datum.title.empty() ? datum.caption : datum.title;
    title.box.left = column.left;
    title.box.width = column.width;
    title.flag("right", isAmount(datum));
    bandOf(format, like.band).objects.push_back(title);
}

/** How often the bands that are printed for each row name this datum. */
int timesInDetail(const Format& format, const Datum& datum) {
    const std::string name = qv::upper(datum.name);
    // The colon counts as part of a name, so NOMBRE is not found in VEN:NOMBRE. Bytes from 0x80 on
    // belong to accented letters in UTF-8.
    const auto inName = [](unsigned char c) { return std::isalnum(c) || c == '_' || c == ':' || c >= 0x80; };
    int times = 0;
    for (const Draft::Spot& spot : spotsOf(format)) {
        if (bandOf(format, spot.band).kind != "detail") continue;
        // The spaces at both ends give each match a character before and after it to test.
        const std::string text = ' ' + qv::upper(objectOf(format, spot).text) + ' ';
        for (std::size_t at = text.find(name); at != text.npos; at = text.find(name, at + 1))
            times += !inName(text[at - 1]) && !inName(text[at + name.size()]);
    }
    return times;
}

/**
 * The repeated rows are those of the table that the detail shows most of. An amount of another table, such as the total
 * of a document or the balance of a customer, comes again with each row, and its sum would be a multiple of it.
 */
bool belongsToRows(const std::vector<DataTable>& catalogue, const Format& format, const Datum& datum) {
    if (timesInDetail(format, datum)) return true;
    const DataTable* repeated = nullptr;
    // Starting below zero lets the first table win even if the detail shows none of its fields. On
    // a tie the earlier table stays.
    int most = -1;
    for (const DataTable& table : catalogue) {
        if (table.kind != DataTable::main && table.kind != DataTable::joined) continue;
        int shown = 0;
        for (const Datum& field : table.data) shown += timesInDetail(format, field);
        if (shown <= most) continue;
        most = shown;
        repeated = &table;
    }
    return repeated && std::ranges::count(repeated->data, datum.name, &Datum::name);
}

}  // namespace

void drop(Draft& draft, const Datum& datum, int to, int x, int y, const Draft::Spot& onto) {
    const bool amount = isAmount(datum);
    // Negative arguments mean a plain field, zero a call without arguments, and more a call that
    // begins with an empty text to fill in.
    const std::string field = datum.arguments < 0 ? datum.name : datum.name + (datum.arguments ? "('')" : "()");
    draft.change([&](Format& format) {
        if (onto.object >= 0) {
            Object& text = objectOf(format, onto);
            // A formula cannot take a second field behind it, so it becomes a field in braces:
            // "=VEN:TOTAL" turns into "{VEN:TOTAL}" before the new one is added.
            if (text.text.starts_with('=')) text.text = "{" + text.text.substr(1) + "}";
            text.text += " {" + field + "}";
            draft.chosen = {onto};
            return;
        }
        const Band& band = bandOf(format, to);
        // Only footers of groups and of the report sum an amount, and only one that does not
        // repeat with the rows. Elsewhere it is shown as it is.
        const bool sums = amount && band.kind.ends_with("footer") && band.kind != "page-footer" &&
                          belongsToRows(draft.catalogue(), format, datum);
        const int width = datum.variable.isText() && datum.variable.width > 20 ? 4000 : 2500;
        const Sheet sheet = sheetOf(format);
        // Snaps to steps of 50, so 1234 becomes 1200, and keeps the text within the margins. The
        // inner maximum holds the upper limit at zero on a sheet narrower than the text, as clamp
        // needs ordered limits.
        const int left = std::clamp(x / 50 * 50, 0, std::max(0, sheet.width - sheet.left - sheet.right - width));
        Object text = textObject({left, std::max(0, y / 50 * 50), width, 500}, !amount ? "{" + field + "}"
                                                                               : sums  ? "=SUM(" + field + ")"
                                                                                       : "=" + field);
        // Takes over the line and look of a near text, so that the new one does not stand a little
        // higher or in another type.
        if (const Object* const neighbour = neighbourOf(band, y)) {
            text.box.top = neighbour->box.top;
            text.box.height = neighbour->box.height;
            for (const char* key : {"style", "size", "middle", "color"})
                if (neighbour->has(key)) text.set(key, neighbour->get(key));
        }
        text.flag("right", amount);
        // Only the first detail band has titles to match. The title is given the box that makeRoom
        // returned, so both share the same left edge and width.
        if (const Draft::Spot title = someTitle(format); to == firstOf(format, "detail") && title.band >= 0) {
            text.box = makeRoom(format, text.box);
            addTitle(format, title, datum, text.box);
        }
        append(draft, format, to, text);
    });
}

void drop(Draft& draft, const Datum& datum) {
    // Without a chosen band the detail is used, or the first band if there is no detail.
    const int detail = firstOf(draft.format(), "detail"), band = draft.band() < 0 ? std::max(0, detail) : draft.band();
    if (draft.format().bands.empty()) return;
    const std::vector<Column> columns = columnsOf(draft.format());
    if (band != detail || columns.empty()) return drop(draft, datum, band, 0, 0, {});
    const Column& widest = *std::ranges::max_element(columns, {}, &Column::width);
    const Box beside = objectOf(draft.format(), widest.text).box;
    // Aims just inside the right edge of the widest column and at the middle of its text's height,
    // so that neighbourOf finds a text on that line.
    drop(draft, datum, band, widest.right() - 100, beside.top + beside.height / 2, {});
}

void add(Draft& draft, const std::string& kind, const std::string& text) {
    if (draft.format().bands.empty()) return;
    Object object;
    object.kind = kind;
    object.text = text;
    object.box = kind == "line"    ? Box{0, 500, 5000, 0}
                 : kind == "text"  ? Box{0, 0, 4000, 500}
                 : kind == "image" ? Box{0, 0, 2000, 2000}
                                   : Box{0, 0, 4000, 1000};
    if (kind == "text") object.text = "Texto";
    if (kind == "code") {
        object.text = "1234567890";
        object.set("type", "code128");
    }
    if (kind == "box") object.set("edge", "#66748A");
    int band = draft.band();
    // With no band chosen, takes the one at the top margin, or the first if there is none.
    if (band < 0) band = std::max(0, draft.bandAt(sheetOf(draft.format()).top));
    draft.change([&](Format& format) {
        Band& into = bandOf(format, band);
        const Sheet sheet = sheetOf(format);
        // Wide texts have to leave the corner before freePlace searches, or they would push the
        // logo away from it.
        if (kind == "image") clearCorner(into, object.box);
        object.box = freePlace(into, object.box, sheet.width - sheet.left - sheet.right);
        append(draft, format, band, object);
    });
}

void retitle(Draft& draft, const std::string& title) {
    draft.change([&](Format& format) {
        // Copied before the title is set, since the texts are searched for the old one. Both
        // titles pass through literal to have the form they take within a text.
        const std::string before = literal(std::string(format.title()));
        format.set("title", title);
        // When a group stands for a document, only the setting changes and the texts stay as they
        // are.
        if (std::ranges::any_of(format.groups, [](const Named& group) { return group.has("document"); })) return;
        for (const Draft::Spot& spot : spotsOf(format))
            if (Object& object = objectOf(format, spot); object.kind == "text")
                object.text = withTitle(object.text, before, literal(title));
    });
}

void addBand(Draft& draft, const std::string& kind) {
    static constexpr std::string_view order[] = {"background", "report-header", "page-header",   "group-header",
                                                 "detail",     "group-footer",  "report-footer", "page-footer"};
    // A kind that is not in the list ranks behind all others and goes to the end.
    const auto rank = [](std::string_view one) { return std::ranges::find(order, one) - std::begin(order); };
    draft.change([&](Format& format) {
        Band band;
        band.kind = kind;
        band.height = 1000;
        // The first band of a higher rank marks the place, so a second band of one kind follows
        // the first. A page-header added to report-header and detail lands at 1. The selection is
        // that band with -1 for no object.
        const auto place = std::ranges::find_if(format.bands, [&](const Band& b) { return rank(b.kind) > rank(kind); });
        draft.chosen = {{static_cast<int>(place - format.bands.begin()), -1}};
        format.bands.insert(place, band);
    });
}

void groupBy(Draft& draft, const Datum& datum) {
    const int detail = firstOf(draft.format(), "detail");
    if (detail < 0) return;
    draft.change([&](Format& format) {
        // The new bands shift the positions behind them, so an old selection would point at
        // something else.
        draft.chosen.clear();
        Named group;
        group.text = datum.name;
        group.flag("repeat");
        // Counts up to the first name that no group has yet, since the bands refer to their group
        // by name.
        for (int i = 1; group.name.empty() || format.group(group.name); ++i) group.name = "grupo" + std::to_string(i);
        Band head, foot;
        head.kind = "group-header";
        foot.kind = "group-footer";
        head.group = foot.group = group.name;
        head.height = foot.height = 800;
        head.set("name", datum.title);
        foot.set("name", "Total " + datum.title);

        const std::vector<Column> columns = columnsOf(format);
        const int left = columns.empty() ? 0 : columns.front().left;
        head.objects.push_back(
            textObject({left, 200, 10000, 500}, "{" + datum.name + "}{IF(AGAIN, ' (continúa)', '')}"));
        head.objects.back().flag("semibold");
        if (format.color("marca")) head.objects.back().set("color", "marca");
        foot.objects.push_back(textObject({left, 100, 4000, 500}, counted));
        for (const Column& column : columns)
            for (const Draft::Spot& sum : column.with) {
                // Skips what stands above the detail, such as titles. The first text found from
                // there on is copied to the group's footer, one for each column.
                if (sum.band < detail) continue;
                foot.objects.push_back(textObject({column.left, 100, column.width, 500}, objectOf(format, sum).text));
                foot.objects.back().flag("right");
                foot.objects.back().flag("semibold");
                break;
            }

        std::vector<Sorting> order = sortingsOf(format.setting("order"));  // within the groups that are there
        std::erase_if(order, [&](const Sorting& one) { return one.field == datum.name; });
        // The new group lies within those that exist, so its datum sorts right behind theirs: with
        // one group, A, B, C becomes A, new, B, C. It was erased before, so that it does not sort
        // twice. The group itself is added only afterwards, as the count of groups gives the
        // place.
        order.insert(order.begin() + std::min(std::ssize(order), std::ssize(format.groups)), {datum.name, false});
        format.set("order", orderOf(order));
        format.groups.push_back(group);
        const auto after = std::find_if(format.bands.begin() + detail, format.bands.end(),
                                        [](const Band& b) { return b.kind != "detail"; });
        // The footer goes in first, behind the last of the adjoining detail bands, which leaves
        // the index of the detail valid for the header. Bands header, detail, detail, footer
        // become header, group-header, detail, detail, group-footer, footer.
        format.bands.insert(after, foot);
        format.bands.insert(format.bands.begin() + detail, head);
    });
}

void orderBy(Draft& draft, const Datum& datum, bool down) {
    draft.change([&](Format& format) {
        std::vector<Sorting> order = sortingsOf(format.setting("order"));
        // The first sortings belong to the groups and are kept; the rest give way to the new one.
        // The minimum keeps resize from adding empty sortings when there are fewer than groups.
        order.resize(std::min(order.size(), format.groups.size()));
        order.push_back({datum.name, down});
        format.set("order", orderOf(order));
    });
}

void brand(Draft& draft, const std::string& color) {
    draft.change([&](Format& format) {
        const auto own = std::ranges::find(format.colors, "marca", &Named::name);
        // Reuses the colour if it is there, so that there is one of this name. Objects refer to it
        // by name, as the headers from groupBy do.
        Named& named = own == format.colors.end() ? format.colors.emplace_back() : *own;
        named.name = "marca";
        named.text = color;
    });
}

void keepAsStyle(Draft& draft, const std::string& name) {
    if (!draft.object()) return;
    draft.change([&](Format& format) {
        Object& object = objectOf(format, draft.chosen.front());
        if (!format.style(name)) {
            const Named* const before = format.style(object.get("style"));
            // A new style starts as a copy of the one the object has, so that what the object took
            // from there is not lost when its style is switched.
            format.styles.push_back(before ? *before : Named());
            format.styles.back().name = name;
            format.styles.back().before.clear();
        }
        // Looked up after the push, which may have moved all the styles.
        Named& style = *std::ranges::find(format.styles, name, &Named::name);
        std::erase_if(object.properties, [&](const Property& property) {
            Look any;
            const bool place =
                property.key == "left" || property.key == "center" || property.key == "right" || property.key == "grow";
            // Properties of place stay with the object, and so do those that apply does not accept
            // as part of a look. The others move to the style, where removing the key first avoids
            // having it twice.
            if (place || !apply(any, property.key, property.value, {})) return false;
            style.remove(property.key);
            style.properties.push_back(property);
            return true;
        });
        if (name != "base") object.set("style", name);
    });
}

void align(Draft& draft, Side side) {
    if (!draft.object()) return;
    // A copy, because the object that the others are aligned to is among those that may be
    // changed.
    const Box to = draft.object()->box;
    // Relies on the order of Side: three horizontal values, then three vertical ones from top on.
    // The remainder is 0, 1 or 2 halves of the spare room. For a box 2000 wide against one of 4000
    // at 1000, the left edge becomes 1000, 2000 or 3000.
    const int halves = static_cast<int>(side) % 3;
    draft.each([&](Object& object) {
        Box& box = object.box;
        if (side < Side::top)
            box.left = to.left + (to.width - box.width) * halves / 2;
        else
            box.top = to.top + (to.height - box.height) * halves / 2;
    });
}

}  // namespace print
