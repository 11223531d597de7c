/*
 * Turns a report's format, still mostly text, into the Plan that is laid out. Planner compiles the
 * groups first, then makes a strip of each band and a part of each object, applying styles and
 * splitting texts into words and fields. While an expression is compiled, the language calls back
 * into total(), which adds to the plan and takes its default scope from the strip being built.
 * Mistakes in expressions and fields are gathered as faults with their band and object, and a
 * faulty part is left out. apply() sets one property of a look and can also be called from
 * outside.
 */
#include "runtime/print/plan.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <stdexcept>
#include <utility>

#include "runtime/values/code.h"
#include "runtime/values/text.h"

namespace print {
namespace {

struct BandName {
    std::string_view word;
    const char* spoken;
};
// The order must be that of BandKind, because strip() turns the index into the kind. The second
// word is what users read in messages.
constexpr BandName bandNames[] = {{"report-header", "inicio"},      {"page-header", "encabezado de página"},
                                  {"group-header", "encabezado"},   {"detail", "detalle"},
                                  {"group-footer", "total"},        {"report-footer", "final"},
                                  {"page-footer", "pie de página"}, {"background", "fondo"}};
// In the order of Part::Kind, since part() casts the index.
constexpr std::string_view partKinds[] = {"text", "line", "box", "image", "code"};
// In the order of Face, for the same reason.
constexpr std::string_view faces[] = {"regular", "medium", "semibold", "bold", "italic"};
// Here the index itself is stored in the look: 0 for left or top, 1 for the middle and 2 for the
// far side.
constexpr std::string_view sides[] = {"left", "center", "right"}, heights[] = {"top", "middle", "bottom"};

// Answers -1 for a word that is not in the list.
template <std::size_t N>
int indexIn(const std::string_view (&list)[N], std::string_view word) {
    const auto found = std::ranges::find(list, word);
    return found == std::end(list) ? -1 : static_cast<int>(found - std::begin(list));
}

// Reads the number at the front and ignores what follows it; without one the answer is 0.
// from_chars also accepts words such as inf and nan, hence the test. The limits keep a later
// multiplication by 100 within an int.
double numberIn(std::string_view text) {
    double value = 0;
    std::from_chars(text.data(), text.data() + text.size(), value);
    return std::isfinite(value) ? std::clamp(value, -10'000.0, 10'000.0) : 0;
}

// "12.5" becomes 1250.
int hundredths(std::string_view text) { return static_cast<int>(std::lround(numberIn(text) * 100)); }

// A name from the format's colors is replaced by its text once, so a color cannot refer to a
// further name. The answer 0 means no color. The highest byte is set for real colors, which keeps
// black, 0xFF000000, apart from none. Only # with six more characters counts: "#336699" gives
// 0xFF336699.
std::uint32_t colorIn(std::string_view text, const std::vector<Named>& colors) {
    if (const auto named = std::ranges::find(colors, text, &Named::name); named != colors.end()) text = named->text;
    if (!text.starts_with('#')) return 0;
    std::uint32_t value = 0;
    std::from_chars(text.data() + 1, text.data() + text.size(), value, 16);
    return text.size() == 7 ? 0xFF000000 | value : 0;
}

/** Finds a property that is on or off, and answers null for the others. */
bool* switchOf(Look& look, std::string_view key) {
    // The pointers lead into the caller's look and are good only as long as it is.
    const std::pair<std::string_view, bool*> all[] = {{"wrap", &look.wrap},     {"grow", &look.grow},
                                                      {"shrink", &look.shrink}, {"stretch", &look.stretch},
                                                      {"upper", &look.upper},   {"close", &look.close}};
    for (const auto& [name, flag] : all)
        if (name == key) return flag;
    return nullptr;
}

}  // namespace

// Changes the look in place and answers false for a key it does not know. Numbers are brought into
// their range instead of being refused: a size of 0 becomes 100, the smallest.
bool apply(Look& look, std::string_view key, std::string_view value, const std::vector<Named>& colors) {
    // Any value except no, 0 and an empty one switches a property on.
    const bool on = value != "no" && value != "0" && !value.empty();
    // Switching off any face goes back to regular, whichever was set before. For sides and heights
    // the key alone decides, and the value is not looked at.
    if (const int face = indexIn(faces, key); face >= 0)
        look.face = on ? static_cast<Face>(face) : Face::regular;
    else if (const int side = indexIn(sides, key); side >= 0)
        look.across = side;
    else if (const int height = indexIn(heights, key); height >= 0)
        look.down = height;
    else if (key == "size")
        look.size = std::clamp(hundredths(value), 100, 60'000);
    else if (key == "color" || key == "fill" || key == "edge")
        (key == "color" ? look.color : key == "fill" ? look.fill : look.edge) = colorIn(value, colors);
    else if (key == "width" || key == "radius" || key == "pad")
        (key == "width"    ? look.thickness
         : key == "radius" ? look.radius
                           : look.pad) = std::clamp(hundredths(value), 0, 10'000);
    else if (key == "spacing")
        look.spacing = std::clamp(hundredths(value) * 10, -500, 5000);
    else if (key == "leading")
        look.leading = std::clamp(hundredths(value), 50, 1000);
    else if (bool* const flag = switchOf(look, key))
        *flag = on;
    else if (key == "type")
        look.code = value;
    else
        return false;
    return true;
}

namespace {

// Serves for one plan: all() gives its plan away. The callback holds this object's address, so a
// Planner must stay where it was made.
class Planner {
  public:
    Planner(const Format& format, Language& language) : format_(format), language_(language) {
        language_.names.total = [this](std::string_view function, const qv::Expression& each, std::string_view scope) {
            return total(function, each, scope);
        };
    }
    // The language may live longer than this object, and its callback would then point to nothing.
    ~Planner() { language_.names.total = nullptr; }

    Plan all() {
        plan_.sheet = sheetOf(format_);
        plan_.colors = format_.colors;
        // Groups come before bands, because strips and totals look them up by name and store their
        // index. No band is current yet, so a fault in a key is noted with band -1.
        for (const Named& line : format_.groups) {
            Group& group = plan_.groups.emplace_back();
            group.name = line.name;
            group.repeat = line.has("repeat");
            group.together = line.has("together");
            group.newPage = line.has("newpage");
            group.document = line.has("document");
            group.key = compile(line.text, {}, "El grupo «" + line.name + "»");
        }
        for (const Band& band : format_.bands) strip(band);
        return std::move(plan_);
    }

  private:
    void fault(const std::string& property, const std::string& where, const std::string& text) {
        // Band and object are counted from 0 in the format, and -1 stands for none.
        plan_.faults.push_back({band_, object_, property, where + ": " + text});
    }

    // An expression with an error is still returned; the fault alone records it, and part() looks
    // at the faults to decide.
    qv::Expression compile(std::string_view text, const std::string& property, const std::string& where) {
        qv::Expression expression = language_.compile(text);
        if (!expression.error().empty()) fault(property, where, expression.error());
        return expression;
    }

    // The kind must be a known one, as the search result is used without a test. strip() therefore
    // leaves early for unknown kinds.
    std::string bandName(const Band& band) const {
        const auto known = std::ranges::find(bandNames, band.kind, &BandName::word);
        return known->spoken + (band.group.empty() ? "" : " de " + band.group);
    }

    void strip(const Band& band) {
        // Counted before any return, so skipped bands do not shift the places that faults report.
        ++band_;
        object_ = -1;
        const auto known = std::ranges::find(bandNames, band.kind, &BandName::word);
        const auto group = std::ranges::find(plan_.groups, band.group, &Group::name);
        const bool grouped = band.kind.starts_with("group-");
        // Objects of skipped bands count too, so the numbers given to later objects stay the same.
        objects_ += band.objects.size();
        if (known == std::end(bandNames) || band.has("guide")) return;  // of a later version, or not for paper
        if (grouped && group == plan_.groups.end())
            return fault({}, "La banda «" + bandName(band) + "»", "No existe el grupo «" + band.group + "».");

        // Kind and group have to be set before anything of the band is compiled, because scopeOf()
        // reads them for totals without a scope.
        strip_ = {};
        strip_.kind = static_cast<BandKind>(known - std::begin(bandNames));
        if (grouped) strip_.group = static_cast<int>(group - plan_.groups.begin());
        strip_.height = band.height;
        strip_.bottom = band.has("bottom");
        strip_.newPage = band.has("newpage");
        strip_.close = band.has("close");
        const std::string where = "La banda «" + bandName(band) + "»";
        if (band.has("if")) strip_.when = compile(band.get("if"), "if", where);
        // The number of objects in all earlier bands. After a band with 3 objects, the next one's
        // are numbered 4, 5 and so on.
        std::uint16_t number = static_cast<std::uint16_t>(objects_ - band.objects.size());
        for (const Object& object : band.objects) {
            ++object_;
            part(object, bandName(band), ++number);
        }
        plan_.strips.push_back(std::move(strip_));
    }

    void part(const Object& object, const std::string& band, std::uint16_t number) {
        const int kind = indexIn(partKinds, object.kind);
        // A kind that is not in the list is passed over without a fault.
        if (kind < 0) return;
        // Remembered to see at the end whether this object caused a fault. If so, the part does
        // not enter the strip, though totals it added stay in the plan, since their places are
        // given by position.
        const std::size_t faults = plan_.faults.size();
        const std::string where = "Objeto «" +
                                  std::string(qv::first(object.text.empty() ? object.kind : object.text, 40)) +
                                  "» de la banda «" + band + "»";
        Part part;
        part.kind = static_cast<Part::Kind>(kind);
        part.place = object.box;
        part.object = number;
        // 0 is no color. It is set before the styles, so that they can still give one.
        if (part.kind == Part::box) part.look.color = 0;
        // Later settings win: first the style base, then the object's own style, and last the
        // object's properties.
        for (const std::string_view style : {std::string_view("base"), object.get("style")})
            if (const Named* line = format_.style(style)) properties(part, *line, where);
        properties(part, object, where);
        // The whole text is one expression here, so braces and line ends in it have no special
        // meaning.
        if (object.text.starts_with('='))
            part.lines = {{piece(std::string_view(object.text).substr(1), where)}};
        else
            text(part, object.text, where);
        // A picture given for the object replaces the one found for every piece.
        if (object.has("picture"))
            for (std::vector<Piece>& line : part.lines)
                for (Piece& piece : line) piece.picture = qv::Picture(object.get("picture"));
        if (plan_.faults.size() == faults) strip_.parts.push_back(std::move(part));
    }

    // A value that begins with = cannot be settled now, so it is compiled and kept with its key in
    // changing. The others go into the look at once. A property without a value counts as yes, so
    // a lone "bold" works like "bold=yes". The answer of apply() is not used, so unknown keys have
    // no effect.
    void properties(Part& part, const Line& line, const std::string& where) {
        for (const Property& property : line.properties) {
            if (property.key == "if")
                part.when = compile(property.value, "if", where);
            else if (property.value.starts_with('='))
                part.changing.emplace_back(property.key, compile(property.value.substr(1), property.key, where));
            else
                apply(part.look, property.key, property.bare ? "yes" : property.value, format_.colors);
        }
    }

    /** Parses an object's text, such as "Tel. {PRO:NUMTEL}\n{PRO:SALDO|n12.2}". "{{" stands for a brace. */
    void text(Part& part, std::string_view text, const std::string& where) {
        // There is always a last line to add to, even for an empty text.
        part.lines.emplace_back();
        std::string words;
        // Puts the words gathered so far before whatever comes next, and leaves them empty for the
        // next stretch. It must run before each field and line end, or the order of the pieces
        // would change.
        const auto flush = [&] {
            if (!words.empty()) part.lines.back().push_back({std::exchange(words, {}), {}, {}});
        };
        for (std::size_t at = 0; at < text.size(); ++at) {
            if (text[at] == '\n') {
                flush();
                part.lines.emplace_back();
            } else if (text[at] != '{' || text.substr(at, 2) == "{{") {
                words += text[at];
                // Reached with a brace only when it is doubled: one is kept and the second is
                // skipped, so "{{A" gives "{A".
                at += text[at] == '{';
            } else {
                flush();
                const std::size_t end = fieldEnd(text, at);
                // Without a closing brace the rest cannot be divided, so parsing stops. The fault
                // keeps the unfinished part out of the strip.
                if (end == text.npos) return fault({}, where, "Falta la llave que cierra el dato.");
                part.lines.back().push_back(piece(text.substr(at + 1, end - at - 1), where));
                at = end;
            }
        }
        flush();
    }

    /** Finds the brace that closes a field. Braces inside quoted texts do not count. */
    static std::size_t fieldEnd(std::string_view text, std::size_t at) {
        // A doubled quote inside a text switches twice and so changes nothing. In {IF(A='}',1,2)}
        // the first brace after the quote is passed over and the last one is found.
        for (bool words = false; at < text.size(); ++at) {
            if (text[at] == '\'') words = !words;
            if (text[at] == '}' && !words) return at;
        }
        return text.npos;
    }

    Piece piece(std::string_view text, const std::string& where) {
        Piece piece;
        std::size_t bar = text.npos;
        bool words = false;
        for (std::size_t i = 0; i < text.size(); ++i) {
            if (text[i] == '\'') words = !words;
            // The last bar outside quotes counts, so the search goes on to the end: "A|B|n12.2"
            // has the field "A|B" and the picture "n12.2".
            if (text[i] == '|' && !words) bar = i;
        }
        piece.field = compile(text.substr(0, bar), {}, where);
        piece.picture = bar == text.npos ? pictureOf(piece.field) : qv::Picture(text.substr(bar + 1));
        return piece;
    }

    /** The picture of a value: the dictionary's for the name it comes from, or that of a computed date or time. */
    qv::Picture pictureOf(const qv::Expression& value) {
        // Tells which name the value takes its form from: from Names::totals upwards it is a
        // total, from 0 a variable, and below 0 there is none.
        const int place = value.like();
        if (place >= qv::Names::totals)
            return plan_.totals[static_cast<std::size_t>(place - qv::Names::totals)].picture;
        if (place >= 0) {
            const qv::Variable& named = language_.names.used()[static_cast<std::size_t>(place)];
            const bool alone = value.code()->at(value.root()).op == qv::Op::name;
            if (named.isText() && !alone) return {};  // its width would cut the other texts of an IF
            // The dictionary is asked first, if there is one. When it has nothing to say, the
            // variable's own picture serves.
            const std::string own = language_.picture ? language_.picture(language_.names.name(place)) : "";
            return own.empty() ? named.picture() : own;
        }
        // Only a call at the root of the expression counts, so a TODAY deeper inside a calculation
        // gives no date picture.
        if (!value.code() || value.code()->at(value.root()).op != qv::Op::call) return {};
        const std::string_view function = qv::builtIns()[value.code()->at(value.root()).function].name;
        return function == "TODAY" || function == "DATE" ? "d06" : function == "CLOCK" ? "t03" : "";
    }

    // Runs while an expression is being compiled. The answer is the total's index moved up by
    // Names::totals, which sets it apart from the places of variables; pictureOf() subtracts it
    // again.
    int total(std::string_view function, const qv::Expression& each, std::string_view scope) {
        // In the order of Total::Function, as the index is cast.
        static constexpr std::string_view functions[] = {"SUM", "COUNT", "AVG", "MIN", "MAX"};
        Total total;
        total.function = static_cast<Total::Function>(indexIn(functions, function));
        total.scope = scopeOf(scope);
        total.each = each;
        // A count is a number of rows, so the picture of what is counted would not suit it.
        if (total.function != Total::count) total.picture = pictureOf(each);
        plan_.totals.push_back(std::move(total));
        return qv::Names::totals + static_cast<int>(plan_.totals.size()) - 1;
    }

    /** The scope of a total. Without a name it is what the band stands for: the page, the group or the whole report. */
    int scopeOf(std::string_view name) const {
        // These two words are tested first, so a group with such a name cannot be reached as a
        // scope.
        if (name == "page") return Total::page;
        if (name == "report") return Total::report;
        const auto group = std::ranges::find(plan_.groups, name, &Group::name);
        if (group != plan_.groups.end()) return static_cast<int>(group - plan_.groups.begin());
        if (!name.empty())
            throw std::invalid_argument("No existe el grupo «" + std::string(name) +
                                        "». También puede ser page o report.");
        switch (strip_.kind) {
            case BandKind::pageHeader:
            case BandKind::pageFooter:
            case BandKind::background:
                return Total::page;
            case BandKind::detail:
                // The last group is the innermost: with two groups the answer is 1. With none it
                // is -1.
                return static_cast<int>(plan_.groups.size()) - 1;  // without groups: the report
            default:
                return strip_.group;
        }
    }

    const Format& format_;
    Language& language_;
    Plan plan_;
    // The strip being built, moved into the plan when its band is done. scopeOf() reads it in the
    // meantime.
    Strip strip_;
    int band_ = -1, object_ = -1;
    // Objects of all bands met so far, with the present one and those skipped.
    std::size_t objects_ = 0;
};

}  // namespace

// The Planner lives only for this call, so the language's callback for totals is removed again
// even when an exception leaves it.
Plan planOf(const Format& format, Language& language) { return Planner(format, language).all(); }

}  // namespace print
