/*
 * Builds the designer's side panel and carries values between its controls and the draft. follow()
 * copies the first chosen object, or else the sheet's settings, into fields that the controls are
 * bound to. When a control is accepted, its handler writes the field back through the draft or a
 * command, which makes it a step of undo. The showIf conditions switch between the controls for an
 * object and those for the sheet, so show() adds both sets just once. A new selection or format
 * appears in the fields only after follow() has run.
 */
#include "runtime/print/designer/properties.h"

#include <algorithm>
#include <array>
#include <QPainter>

#include "runtime/host/files.h"
#include "runtime/host/shared_files.h"
#include "runtime/print/designer/dialogs.h"
#include "runtime/print/designer/edit_commands.h"
#include "runtime/windows/look.h"

namespace print {
namespace {

using namespace ui;

// The side of a colour's square on the canvas, gap included; painting and mouse have to share it.
constexpr int cell = 28;
constexpr int panelWidth = 258;  // whatever is chosen: a click never moves the paper under the mouse
// The first word is what wordOf() answers when neither the object nor its styles name one. The
// panel offers no "bold", but it is listed so that setWord() clears it.
constexpr const char* weights[] = {"regular", "medium", "semibold", "bold"};
constexpr const char* sides[] = {"left", "center", "right"};
constexpr const char* papers[] = {"letter", "legal", "oficio", "a4", "a5", "half", "roll", "size"};

/** Which of some words that exclude each other holds for an object. */
std::string wordOf(const Format& format, const Object& object, std::span<const char* const> words) {
    // The object's own words are searched before the inherited ones. In a single pass an object
    // flagged "right" with a style that says "center" would come out as "center", because that
    // word is tried first.
    for (const char* word : words)
        if (object.has(word)) return word;
    for (const char* word : words)
        if (!valueOf(format, object, word).empty()) return word;
    return words[0];
}

// The words exclude each other, so the whole list is cleared before one is set. A value that a
// word carried, such as the measures of "size", goes with it.
void setWord(Line& line, std::span<const char* const> words, const std::string& word) {
    for (const char* other : words) line.remove(other);
    line.flag(word);
}

// "12.34" becomes 1234 hundredths. Clamping to 2000 millimetres comes before the multiplication,
// so the result stays within 200000 either way and fits an int.
int fromMillimetres(const std::string& text) {
    constexpr int most = 2000;
    return static_cast<int>((std::clamp<qv::Number>(qv::Number::of(text), -most, most) * 100).rounded(0).whole());
}

void addHeading(Window& w, const char* words, Hook<bool()> shown) {
    w.text(words).tone(Tone::muted).showIf(std::move(shown));
}

/** Adds a line that sums up what the button above it has set. */
void addSummary(Window& w, const std::string& words, std::function<bool()> shown) {
    // The words are held by reference and read again when the caption is asked for, so they have
    // to be a field that outlives the window, not a local. A text of 31 characters is cut to 29
    // and an ellipsis, which makes 30.
    constexpr std::size_t most = 30;
    w.text("")
        .tone(Tone::accent)
        .icon("corner-down-right")
        .captionFrom(
            [&words] { return qv::length(words) > most ? std::string(qv::first(words, most - 1)) + "…" : words; })
        .showIf([&words, shown] { return shown() && !words.empty(); });
}

/** Copies a picture beside the format, under a name that no other picture there has. */
std::string copied(const std::filesystem::path& picture, const std::filesystem::path& folder) {
    // The picture is read and decoded before anything is written, so a file that is no picture
    // leaves the folder as it was.
    const auto content = host::readFile(picture);
    if (!content || !pictureFrom(host::fromPath(picture)))
        throw Trouble("«" + host::fromPath(picture.filename()) +
                      "» no es una imagen que se pueda leer. Elija una PNG o JPG.");
    host::makeSharedFolder(folder);
    // Tries "logo.png", then "logo 2.png", "logo 3.png" and so on. A name taken by a different
    // picture is skipped, while one that already holds the same content is used again without
    // writing.
    for (int i = 1;; ++i) {
        const std::string name = fileName(host::fromPath(picture.stem())) + (i > 1 ? " " + std::to_string(i) : "") +
                                 host::fromPath(picture.extension());
        const auto there = host::readFile(folder / host::toPath(name));
        if (there && there != content) continue;
        if (there || host::replaceSharedFile(folder / host::toPath(name), *content)) return name;
        throw Trouble("No se pudo copiar la imagen a «" + host::fromPath(folder) +
                      "». Revise que se pueda escribir allí.");
    }
}

}  // namespace

// ---- colours

void Colors::paint(QPainter& p, int width, int) {
    // mouse() relies on this count to find the square under a press, so it has to match what was
    // last painted. At least one column keeps the divisions below from dividing by zero.
    across = std::max(1, width / cell);
    int i = 0;
    for (const auto& [name, color] : list()) {
        // With 9 across, colour 10 lies in column 1 of row 1, so its square starts at 30, 30 and
        // measures 22.
        const QRect place(i % across * cell + 2, i / across * cell + 2, cell - 6, cell - 6);
        ++i;
        look::box(p, place, QColor(QString::fromStdString(color)), look::edge, 5);
        // The current colour is found by its name, not by its shade, so two names with the same
        // shade are not both ringed.
        if (name == now()) look::box(p, place.adjusted(-2, -2, 2, 2), {}, look::accent, 6, 2);
    }
}

bool Colors::mouse(const Mouse& m) {
    if (m.kind != Mouse::press) return false;
    const auto all = list();
    // The reverse of paint(): a press at 30, 30 with 9 across gives 1 * 9 + 1 = 10. The strip
    // right of the last column is ruled out below, as it would count as the start of the next row.
    const auto at = static_cast<std::size_t>(m.y / cell * across + m.x / cell);
    if (m.x < across * cell && at < all.size()) chose(all[at].first);
    return true;
}

bool Colors::key(int key, const std::string&) {
    if (key != key::Left && key != key::Right) return false;
    const auto all = list();
    const auto at =
        static_cast<std::size_t>(std::ranges::find(all, now(), [](auto& one) { return one.first; }) - all.begin());
    // Adding one less than the size steps back without going below zero: from 0 of 11 colours,
    // Left gives 10, the last one.
    chose(all[(at + (key == key::Right ? 1 : all.size() - 1)) % all.size()].first);
    return true;
}

void Properties::colors() {
    // The colour that the palette changes depends on the object: a box with a fill of its own gets
    // a new fill, another box a new edge, and the rest a new "color".
    const auto paint = [this] { return is("box") ? draft_.object()->has("fill") ? "fill" : "edge" : "color"; };
    colors_.list = [this] {
        std::vector<std::pair<std::string, std::string>> all;
        // The name is what gets stored in the object and the text is what gets painted, so an
        // object refers to a colour of the format by name. The plain colours serve as their own
        // names.
        for (const Named& color : draft_.format().colors) all.emplace_back(color.name, color.text);
        for (const char* plain : {"#000000", "#FFFFFF", "#B3261E"}) all.emplace_back(plain, plain);
        return all;
    };
    // The inherited colour is ringed too, since valueOf() looks through the styles. Without an
    // object nothing is.
    colors_.now = [this, paint] { return draft_.object() ? valueOf(draft_.format(), *draft_.object(), paint()) : ""; };
    colors_.chose = [this, paint](const std::string& name) { set(paint(), name); };
    brand_.list = [] {
        std::vector<std::pair<std::string, std::string>> all;
        for (const char* c : {"#1F5FBF", "#17624A", "#B3261E", "#B46A00", "#6B3FA0", "#0E7490", "#1B2534", "#BE185D",
                              "#4D7C0F", "#7C2D12", "#334155"})
            all.emplace_back(c, c);
        return all;
    };
    // The squares are named by their codes, so one is ringed only if "marca" is written in just
    // the same way.
    brand_.now = [this] {
        return draft_.format().color("marca") ? draft_.format().color("marca")->text : std::string();
    };
    brand_.chose = [this](const std::string& color) { brand(draft_, color); };
}

// ---- the chosen object

void Properties::set(const char* key, const std::string& value) {
    // An emptied entry removes the key instead of storing an empty text, so that valueOf() falls
    // back to the style again.
    draft_.each([&](Object& object) {
        if (value.empty())
            object.remove(key);
        else
            object.set(key, value);
    });
}

void Properties::choosePicture(Draft::Spot spot) {
    std::string file;
    if (!chooseFile(file, "Elegir imagen", "Imágenes (*.png *.jpg *.jpeg *.bmp)")) return;
    // The copy comes before the change: if it throws, the draft has neither changed nor gained a
    // step of undo.
    const std::string name = copied(host::toPath(file), folder_);
    // A spot without an object, as firstPicture() gives when there is no picture, asks for a new
    // one.
    if (spot.object < 0) return add(draft_, "image", name);
    draft_.change([&](Format& format) { objectOf(format, spot).text = name; });
}

void Properties::addContent(Window& w) {
    const auto says = [this] { return is("text") || is("code"); };
    addHeading(w, "Lo que dice", says);
    w.memo("", text_, 3).size(0, 70).showIf(says).accepted([this] {
        draft_.each([this](Object& object) { object.text = text_; });
    });
    // The button shows only for an image, so there is a first chosen spot to pass on.
    w.button("Elegir imagen…", [this] { choosePicture(draft_.chosen.front()); }).icon("image").wide().showIf([this] {
        return is("image");
    });
    w.drop("", code_, {{"Código de barras 128", "code128"}, {"EAN-13", "ean13"}, {"Código QR", "qr"}})
        .wide()
        .showIf([this] { return is("code"); })
        .accepted([this] { set("type", code_); });
    // A text counts as computed if it starts with "=" or is one field in braces and nothing more.
    // In "{A}" the first closing brace is the last character; in "{A} {B}" it is not, so no
    // picture is offered.
    const auto computed = [this] {
        return is("text") &&
               (text_.starts_with('=') || (text_.starts_with('{') && text_.find('}') + 1 == text_.size()));
    };
    // The empty choice makes set() remove the key, so the usual form is a missing picture and not
    // one of its own.
    w.drop("", picture_,
           {{"Se muestra como es usual", ""},
            {"Como 1,234.50", "n-23.2"},
            {"Como 1,235", "n-23"},
            {"Como 1,234.500", "n-23.3"},
            {"Como 1.234,50", "n-23.`2"},
            {"Como 31/12/2025", "d06"},
            {"Como 31/12/25", "d05"},
            {"Como 02:30PM", "t03"}})
        .wide()
        .showIf(computed)
        .accepted([this] { set("picture", picture_); });
}

void Properties::chooseStyle() {
    // The menu's answer is an index into this copy, which stays the same while the menu and the
    // dialog are open.
    const std::vector<Named> styles = draft_.format().styles;
    const std::string now(draft_.object()->has("style") ? draft_.object()->get("style") : "base");
    std::string items;
    for (const Named& style : styles) items += style.name + "|";
    // Answers count from 1, and 0 means that nothing was picked. With three styles, 1 to 3 apply a
    // style, 4 gives this look to the current style, and 5 asks for a new name.
    const auto chosen = static_cast<std::size_t>(
        menu(items + "-|&Dar este aspecto a todo el estilo «" + now + "»|&Nuevo estilo con este aspecto…"));
    if (!chosen) return;
    if (chosen <= styles.size()) return set("style", styles[chosen - 1].name);
    qv::Text<20> name = chosen == styles.size() + 1 ? now : "";
    if (name.empty()) {
        Window w("Nuevo estilo", "EstiloFormato");
        w.entry("&Nombre:", name).required();
        w.ok();
        w.cancel();
        if (!w.run()) return;
    }
    // Spaces become hyphens, so "Gran total" is kept as "Gran-total". The name of the current
    // style takes the same path.
    std::string word = fileName(name.str());
    std::ranges::replace(word, ' ', '-');
    keepAsStyle(draft_, word);
}

void Properties::addLetters(Window& w) {
    const auto text = [this] { return is("text"); };
    // The fixed caption gives way to one that names the style, and an object without one is shown
    // as "base".
    w.button("Estilo", [this] { chooseStyle(); }).icon("palette").wide().showIf(text).captionFrom([this] {
        const std::string_view style = draft_.object() ? draft_.object()->get("style") : "";
        return "Estilo: " + std::string(style.empty() ? "base" : style);
    });
    addHeading(w, "Tamaño y grosor", text);
    w.entry("", size_).size(46).showIf(text).accepted([this] { set("size", size_); });
    // Three of the four weights are offered, but the handler passes the whole list, so an old
    // "bold" is cleared as well.
    w.option("", weight_, {{"Fina", "regular"}, {"Media", "medium"}, {"Negra", "semibold"}})
        .beside()
        .showIf(text)
        .accepted([this] { draft_.each([this](Object& object) { setWord(object, weights, weight_); }); });
    w.option("", side_, {{"Izquierda", "left"}, {"Centro", "center"}, {"Derecha", "right"}})
        .showIf(text)
        .accepted([this] { draft_.each([this](Object& object) { setWord(object, sides, side_); }); });
    w.check("Crece con el texto", grows_).showIf(text).accepted([this] {
        draft_.each([this](Object& object) { object.flag("grow", grows_); });
    });
}

void Properties::addPlacement(Window& w) {
    const auto any = [this] { return draft_.object() != nullptr; };
    const auto coloured = [this] { return draft_.object() && !is("image"); };
    addHeading(w, "Color", coloured);
    w.canvas(colors_).size(0, cell).showIf(coloured);
    addHeading(w, "Posición y tamaño, en milímetros", any);
    // The order has to match the tips, the entries in box_ and the array in follow(). Both lists
    // are static because the handlers use parts after this method has returned.
    static constexpr int Box::* parts[] = {&Box::left, &Box::top, &Box::width, &Box::height};
    static constexpr const char* tips[] = {"Desde la izquierda", "Desde arriba", "Ancho", "Alto"};
    for (int i = 0; i < 4; ++i) {
        // The typed value goes to all chosen objects, so they end up with the same left or the
        // same width. Positions may be negative, but width and height stop at zero.
        Control& entry = w.entry("", box_[i]).size(58).tip(tips[i]).showIf(any).accepted([this, i] {
            const int value = fromMillimetres(box_[i]);
            draft_.each([&](Object& object) { object.box.*parts[i] = i < 2 ? value : std::max(0, value); });
        });
        if (i) entry.beside();
    }
    // The dialog works on a local copy, and the object changes only if it is accepted. A condition
    // that comes back empty is removed by set().
    const auto choose = [this] {
        if (std::string condition(draft_.object()->get("if")); editCondition(draft_, "Mostrar solo si", condition))
            set("if", condition);
    };
    w.button("Mostrar solo si…", choose).icon("eye").wide().showIf(any);
    addSummary(w, when_, any);
}

// ---- the sheet

void Properties::setPaper() {
    // The line is written anew from the fields whichever control was accepted, and in a single
    // step of undo.
    draft_.change([this](Format& format) {
        Named& page = format.line("page");
        setWord(page, papers, paper_);
        // This has to follow setWord(), which has just set "roll" as a bare flag.
        if (paper_ == "roll") page.set("roll", "80");
        const auto side = [](const std::string& typed) {
            // A side is at least 10 millimetres: a typed 5 gives 500 hundredths and is raised to
            // 1000.
            return inMillimetres(std::max(1000, fromMillimetres(typed)));
        };
        if (paper_ == "size") page.set("size", side(sheet_[0]) + "x" + side(sheet_[1]));
        // A roll or a size of its own is never turned, so an earlier "landscape" must not linger
        // on the line.
        page.flag("landscape", across_ && paper_ != "roll" && paper_ != "size");
    });
}

void Properties::addPaper(Window& w) {
    // True also when a band is chosen alone, so the sheet's settings stay in view then.
    const auto none = [this] { return !draft_.object(); };
    addHeading(w, "Título y papel", none);
    w.entry("", title_).wide().showIf(none).accepted([this] { retitle(draft_, title_); });
    w.drop("", paper_,
           {{"Carta", "letter"},
            {"Legal", "legal"},
            {"Oficio", "oficio"},
            {"A4", "a4"},
            {"A5", "a5"},
            {"Media carta", "half"},
            {"Rollo", "roll"},
            {"A medida", "size"}})
        .size(124)
        .showIf(none)
        .accepted([this] { setPaper(); });
    w.check("Acostado", across_).beside().accepted([this] { setPaper(); }).showIf([this] {
        return !draft_.object() && paper_ != "roll" && paper_ != "size";
    });
    // Both entries run setPaper(), which reads the two sides together. The helper's reference to
    // the window is used only while the panel is built.
    const auto length = [&](std::string& side) -> Control& {
        return w.entry("", side)
            .size(80)
            .tip("Ancho y alto, en milímetros")
            .accepted([this] { setPaper(); })
            .showIf([this] { return !draft_.object() && paper_ == "size"; });
    };
    length(sheet_[0]);
    length(sheet_[1]).beside();
}

void Properties::addRows(Window& w) {
    const auto none = [this] { return !draft_.object(); };
    // The words come as a pointer because addSummary() keeps a reference to the field itself; null
    // means that the button has no summary.
    const auto step = [&](const char* caption, const char* icon, std::string* words, Hook<void()> work) {
        w.button(caption, std::move(work)).icon(icon).wide().showIf(none);
        if (words) addSummary(w, *words, none);
    };
    step("Mostrar solo…", "funnel", &filter_, [this] {
        // The inner handler may refer to the local text, since change() runs it before it returns.
        if (std::string filter(draft_.format().setting("filter")); editCondition(draft_, "Mostrar solo", filter))
            draft_.change([&](Format& f) { f.set("filter", filter); });
    });
    step("Ordenar por…", "arrow-down-a-z", &order_, [this] {
        if (std::string order(draft_.format().setting("order")); editOrder(draft_, order))
            draft_.change([&](Format& f) { f.set("order", order); });
    });
    step("Agrupar por…", "list-tree", nullptr, [this] {
        if (const Datum* const datum = chooseDatum(draft_, "Agrupar por")) groupBy(draft_, *datum);
    });
    step("Preguntar antes de imprimir", "message-circle-question-mark", &question_, [this] { chooseQuestion(draft_); });
    step("Agregar franja", "rows-3", nullptr, [this] {
        // The kinds stand in the order of the menu, whose answers count from 1, so an entry added
        // to one has to be added to the other at the same place.
        static constexpr const char* kinds[] = {"report-header", "page-header", "report-footer", "page-footer",
                                                "background"};
        if (const int kind = menu("&Inicio del reporte|&Encabezado de página|&Final del reporte|&Pie de página|F&ondo"))
            addBand(draft_, kinds[kind - 1]);
    });
}

// Searches band by band in the order of the format. Without a picture the spot keeps its -1 for
// both indices, which the caption and choosePicture() test for.
Draft::Spot Properties::firstPicture() const {
    for (const Draft::Spot& spot : spotsOf(draft_.format()))
        if (objectOf(draft_.format(), spot).kind == "image") return spot;
    return {};
}

void Properties::addLooks(Window& w) {
    const auto none = [this] { return !draft_.object(); };
    w.button("", [this] { choosePicture(firstPicture()); }).icon("image").wide().showIf(none).captionFrom([this] {
        const Draft::Spot spot = firstPicture();
        return spot.band < 0                                     ? "Poner logo…"
               : bandOf(draft_.format(), spot.band).has("guide") ? "Foto del papel del banco…"
                                                                 : "Cambiar logo…";
    });
    addHeading(w, "Color de la empresa", none);
    // A width of 258 holds 258 / 28 = 9 squares, so the eleven colours take two rows.
    w.canvas(brand_).size(0, 2 * cell).showIf(none);
    // This changes only how the paper is shown: showHidden() lays it out again without a step of
    // undo.
    w.check("Ver también lo oculto", hidden_)
        .size(panelWidth)
        .tip("Lo que solo se imprime en algunos casos")
        .accepted([this] { draft_.showHidden(hidden_); });
}

// The palettes get their functions before their canvases are added. The order of the other calls
// is the order on the panel.
void Properties::show(Window& w) {
    colors();
    addContent(w);
    addLetters(w);
    addPlacement(w);
    addPaper(w);
    addRows(w);
    addLooks(w);
}

void Properties::follow() {
    const Format& format = draft_.format();
    // With several objects chosen the first one fills the fields. The sheet's fields keep their
    // old values meanwhile, as their controls are hidden.
    if (const Object* const object = draft_.object()) {
        text_ = object->text;
        when_ = conditionInWords(draft_, object->get("if"));
        // Type and size are shown as inherited, but the picture only if the object has one itself.
        code_ = valueOf(format, *object, "type"), picture_ = object->get("picture"),
        size_ = valueOf(format, *object, "size");
        weight_ = wordOf(format, *object, weights);
        side_ = wordOf(format, *object, sides);
        // The panel has no choice for "bold", so it is shown as the heaviest one offered.
        if (weight_ == "bold") weight_ = "semibold";
        grows_ = object->has("grow");
        const Box& box = object->box;
        std::ranges::transform(std::array{box.left, box.top, box.width, box.height}, box_, inMillimetres);
        return;
    }
    title_ = format.title();
    filter_ = conditionInWords(draft_, format.setting("filter"));
    order_ = orderInWords(draft_);
    question_ = questionInWords(draft_);
    // A format without a page line gives an empty one here, which reads as an upright letter
    // sheet.
    const auto page = std::ranges::find(format.settings, "page", &Named::name);
    const Named line = page == format.settings.end() ? Named() : *page;
    paper_ = "letter";
    across_ = line.has("landscape");
    // The last match wins, so "size" takes precedence over a named paper on the same line.
    for (const char* paper : papers)
        if (line.has(paper)) paper_ = paper;
    // The measures are filled in for the named papers too, so that a switch to "size" starts from
    // the current sheet.
    sheet_[0] = inMillimetres(sheetOf(format).width);
    sheet_[1] = inMillimetres(sheetOf(format).height);
}

}  // namespace print
