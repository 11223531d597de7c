/*
 * Opens the window in which a report format is edited, with the list of data, the board and the
 * properties side by side around one draft. Before the window is computed the fields are filled
 * from the draft, and accepting a field writes it back into the draft, so the draft remains the
 * one source. A preview copies the draft into the format that the report prints from, while saving
 * writes it to a file. Only one designer can be open at a time.
 */
#include "runtime/print/screen/designer.h"

#include <atomic>
#include <QClipboard>
#include <QGuiApplication>
#include <QPainter>

#include "runtime/host/files.h"
#include "runtime/print/listing.h"
#include "runtime/print/screen/board.h"
#include "runtime/print/screen/data_list.h"
#include "runtime/print/screen/preview.h"
#include "runtime/values/text.h"
#include "runtime/windows/layout.h"
#include "runtime/windows/look.h"

namespace print {
namespace {

using namespace ui;

// Set while a designer is open; design takes and releases it.
std::atomic<bool> open = false;

/** Colours to click on: those of the format for an object, some good ones for the company. */
struct Colors : Drawing {
    // Asked again at each paint and each press, so changes to the colours show without anything
    // being rebuilt.
    std::function<std::vector<std::pair<std::string, std::string>>()> list;  // name, "#1F5FBF"
    std::function<std::string()> now;
    std::function<void(const std::string&)> chose;

    // The cell is in pixels and holds a square of 24; paint and mouse must divide the space the
    // same way.
    static constexpr int cell = 30, across = 7;
    void paint(QPainter& p, int, int) override {
        int i = 0;
        for (const auto& [name, color] : list()) {
            const QRect place(i % across * cell + 2, i / across * cell + 2, 24, 24);
            ++i;
            look::box(p, place, QColor(QString::fromStdString(color)), look::edge, 5);
            // The colour in use is found by name, not by value, so two names with the same colour
            // are told apart.
            if (name == now()) look::box(p, place.adjusted(-2, -2, 2, 2), {}, look::accent, 6, 2);
        }
    }
    bool mouse(const Mouse& m) override {
        if (m.kind != Mouse::press) return false;
        const auto all = list();
        // Row times seven plus column: a press at 65, 40 is row 1, column 2, so index 9.
        const auto at = static_cast<std::size_t>(m.y / cell * across + m.x / cell);
        // Without the test on x, a press to the right of the grid would count as a colour of the
        // next row.
        if (m.x < across * cell && at < all.size()) chose(all[at].first);
        return true;
    }
};

/** What an object says, else its style, else the style of all. */
std::string valueOf(const Format& format, const Object& object, std::string_view key) {
    // A key the object has wins even if its value is empty; the styles are not asked then.
    if (object.has(key)) return std::string(object.get(key));
    // The object's own style comes before "base". A style that is missing or lacks the key is
    // passed over, and with neither the answer is empty.
    for (const std::string_view style : {object.get("style"), std::string_view("base")})
        if (const Named* const found = format.style(style); found && found->has(key))
            return std::string(found->get(key));
    return {};
}

// For properties written as one word out of a group, such as the weight. The object's own words
// are all tried before any style: in one loop, a "medium" of the style would win over the "bold"
// of the object, as it comes earlier in the list. With nothing found the first word is the
// default.
template <std::size_t N>
std::string wordOf(const Format& format, const Object& object, const char* const (&words)[N]) {
    for (const char* word : words)
        if (object.has(word)) return word;
    for (const char* word : words)
        if (!valueOf(format, object, word).empty()) return word;
    return words[0];
}
// The first word of weights and of sides is what wordOf falls back to, so it has to stay in front.
constexpr const char* weights[] = {"regular", "medium", "semibold", "bold"};
constexpr const char* sides[] = {"left", "center", "right"};
constexpr const char* papers[] = {"letter", "legal", "oficio", "a4", "a5", "half", "roll"};

template <std::size_t N>
void setWord(Line& line, const char* const (&words)[N], const std::string& word) {
    // The whole group goes first, so that one word at most remains and two weights or papers never
    // stand side by side.
    for (const char* other : words) line.remove(other);
    // A roll carries its width as a value, where the other papers are plain flags.
    if (word == "roll")
        line.set("roll", "80");
    else
        line.flag(word);
}

// Keeps both decimals, unlike the board's measure, because the text is read back by
// fromMillimetres. 1205 gives "12" and 100 + 5 = "105" without its first digit, so "12.05"; the
// added 100 preserves the zero. 1250 becomes "12.50" and then "12.5".
std::string inMillimetres(int value) {
    std::string text = std::to_string(value / 100);
    if (value % 100) text += "." + std::to_string(100 + std::abs(value % 100)).substr(1);
    while (text.find('.') != text.npos && text.ends_with('0')) text.pop_back();
    return text;
}
// Rounded, not cut, as 0.29 * 100 falls just short of 29 in binary. Text that is no number counts
// as 0.
int fromMillimetres(const std::string& text) { return static_cast<int>(std::lround(std::atof(text.c_str()) * 100)); }

/** Field, comparison and value as words; answers the condition, empty when it was left. */
std::string condition(const Draft& draft) {
    struct Row {
        std::string table, caption, value, name;
    };
    // The list fills this row with the one picked; name has no column but comes along, and is what
    // the condition is made of.
    Row row;
    std::vector<Row> rows;
    for (const DataTable& table : draft.catalogue())
        for (const Datum& datum : table.data)
            if (datum.variable) rows.push_back({table.caption, datum.caption, draft.shown(datum), datum.name});
    std::string comparison = "=", value;
    Window w("Mostrar solo", "CondicionFormato");
    auto& list = w.list(row, rows);
    list.column("Dato", row.caption).width(34);
    list.column("Tabla", row.table).width(24);
    list.column("Hoy", row.value).width(20);
    list.size(0, 300);
    w.option("&Comparación:", comparison,
             {{"es igual a", "="},
              {"no es", "<>"},
              {"mayor que", ">"},
              {"menor que", "<"},
              {"desde", ">="},
              {"hasta", "<="}});
    w.entry("&Valor:", value).tip("Un valor, o el nombre de una variable del reporte").wide();
    w.ok();
    w.cancel();
    // Empty both when the window was cancelled and when no row was picked; callers then change
    // nothing.
    if (!w.run() || row.name.empty()) return {};
    const Datum* const datum = draft.datum(row.name);
    std::string constant = value;
    // Names of data and values compared with an amount go in bare. All else becomes a text in
    // single quotes, with inner quotes doubled: it's turns into 'it''s'.
    if (!draft.datum(value) && !isAmount(*datum)) {
        constant = "'";
        for (const char c : value) constant += c == '\'' ? std::string("''") : std::string(1, c);
        constant += "'";
    }
    // The 0 can only stand for an empty amount, as an empty text has already become a pair of
    // quotes.
    return row.name + " " + comparison + " " + (constant.empty() ? "0" : constant);
}

// One sitting with one format. The window's controls are bound to members of this class, so it has
// to outlive the window, which run sees to by returning only after it closes.
class Designer {
  public:
    /** `live`: what the report prints when it is asked for its pages. */
    Designer(Report& report, std::string file, Format& live)
        : report_(report), file_(std::move(file)), live_(live), draft_(report, live), board_(draft_), data_(draft_) {}
    void run();

  private:
    void tools(Window& w);
    void objectSide(Window& w);
    void sheetSide(Window& w);
    void follow();
    void keys(Window& w);
    void addFromList(const Datum& datum);
    void menuOf(const Datum& datum);
    void ask();
    std::string range() const;
    bool save();
    void preview();
    bool leave();
    Hook<void()> word(const char* key, std::string& value);

    Report& report_;
    std::string file_;  // ends with a slash: the folder for a new one
    // Written by preview only; until then the report goes on printing the format as it was.
    Format& live_;
    // Declared before the board and the data list, which are built on it; members are constructed
    // in this order.
    Draft draft_;
    Board board_;
    DataList data_;
    // Two palettes: colours for the chosen objects, and one for the company's own colour.
    Colors colors_, brand_;
    // What the entry fields show, as text. follow fills them from the draft, and each accepted
    // hook carries them back.
    std::string text_, size_, weight_, side_, when_, x_, y_, w_, h_, title_, paper_, filter_, order_;
    bool grows_ = false;
};

void Designer::addFromList(const Datum& datum) {
    // Into the band being worked on, or the first detail band when none is chosen, at its upper
    // left corner and onto no object.
    int band = draft_.band();
    for (std::size_t i = 0; band < 0 && i < draft_.format().bands.size(); ++i)
        if (draft_.format().bands[i].kind == "detail") band = static_cast<int>(i);
    draft_.drop(datum, band, 0, 0, {});
}

void Designer::menuOf(const Datum& datum) {
    // The menu counts its entries from 1 and skips the "-", so grouping is 2 although it is the
    // third part of the text. Closing it without a choice does nothing.
    switch (menu("&Poner en el papel|-|A&grupar por este dato|&Ordenar por él|De &mayor a menor")) {
        case 1:
            return addFromList(datum);
        case 2:
            return draft_.groupBy(datum);
        case 3:
            return draft_.orderBy(datum, false);
        case 4:
            return draft_.orderBy(datum, true);
    }
}

void Designer::tools(Window& w) {
    w.button("", [this] { draft_.undo(); }).icon("undo-2").tone(Tone::muted).tip("Deshacer (Ctrl+Z)").enableIf([this] {
        return draft_.canUndo();
    });
    w.button("", [this] { draft_.redo(); })
        .icon("redo-2")
        .tone(Tone::muted)
        .tip("Rehacer (Ctrl+Y)")
        .beside()
        .enableIf([this] { return draft_.canRedo(); });
    // Static, because the buttons keep pointers to these words long after this method has
    // returned.
    static constexpr const char* kinds[][3] = {{"Texto", "type", "text"},
                                               {"Línea", "minus", "line"},
                                               {"Cuadro", "square", "box"},
                                               {"Imagen", "image", "image"},
                                               {"Código", "barcode", "code"}};
    for (const auto& [caption, icon, kind] : kinds)
        w.button(caption,
                 [this, kind = kind] {
                     std::string file;
                     // The file is asked for before anything is added, so cancelling leaves no
                     // empty image behind.
                     if (std::string_view(kind) == "image" &&
                         !chooseFile(file, "Elegir imagen", "Imágenes (*.png *.jpg *.svg)"))
                         return;
                     draft_.add(kind);
                     if (!file.empty())
                         draft_.edit([&](Format& f) {
                             // Counts on add having put the new object last in the draft's current
                             // band.
                             f.bands[static_cast<std::size_t>(draft_.band())].objects.back().text = file;
                         });
                 })
            .icon(icon)
            .beside();
    w.button("Alinear",
             [this] {
                 // The entry less one is taken as a Draft::Side, so the menu must keep the order
                 // of that type.
                 if (const int side = menu("&Izquierda|&Centro|&Derecha|-|&Arriba|&Medio|A&bajo"))
                     draft_.align(static_cast<Draft::Side>(side - 1));
             })
        .icon("align-start-vertical")
        .beside()
        .enableIf([this] { return draft_.chosen.size() > 1; });
    w.text("").wide().beside();
    w.button("&Vista previa", [this] { preview(); }).icon("eye").beside();
    w.button("&Guardar", [this] { save(); }).icon("save").beside().main();
}

// Makes the hook for a field that holds one attribute. It keeps a reference to value and the bare
// pointer key, so pass a member and a literal. An empty field removes the attribute, and the value
// of the style counts again.
Hook<void()> Designer::word(const char* key, std::string& value) {
    return [this, key, &value] {
        draft_.each([&](Object& object) { value.empty() ? object.remove(key) : object.set(key, value); });
    };
}

// All controls are made once and shown or hidden as the choice changes; sheetSide fills the same
// column with the opposite condition, so just one of the two sets is seen.
void Designer::objectSide(Window& w) {
    // Both tests are copied into the controls and ask the draft each time, so they never hold on
    // to an object that may be gone.
    const auto any = [this] { return draft_.object() != nullptr; };
    const auto text = [this] { return draft_.object() && draft_.object()->kind == "text"; };
    w.text("Lo que dice").tone(Tone::muted).showIf([this] {
        return draft_.object() && draft_.object()->kind != "line" && draft_.object()->kind != "box";
    });
    w.memo("", text_, 3)
        .size(0, 88)
        .showIf([this] { return draft_.object() && draft_.object()->kind != "line" && draft_.object()->kind != "box"; })
        .accepted([this] { draft_.each([this](Object& object) { object.text = text_; }); });
    w.button("Estilo",
             [this] {
                 std::string items;
                 for (const Named& style : draft_.format().styles) items += (items.empty() ? "" : "|") + style.name;
                 // With no styles there is no menu to open, and 0 is treated like a menu closed
                 // without a choice.
                 const int chosen = items.empty() ? 0 : menu(items);
                 if (!chosen) return;
                 const std::string& name = draft_.format().styles[static_cast<std::size_t>(chosen - 1)].name;
                 draft_.each([&](Object& object) { object.set("style", name); });
             })
        .icon("palette")
        .showIf(text)
        .captionFrom([this] {
            // Names "base" where the object has no style, matching the last place valueOf looks.
            const std::string_view style = draft_.object() ? draft_.object()->get("style") : "";
            return "Estilo: " + std::string(style.empty() ? "base" : style);
        });
    w.text("Tamaño y grosor").tone(Tone::muted).showIf(text);
    w.entry("", size_).size(52).showIf(text).accepted(word("size", size_));
    // Offers three of the four weights; follow shows "bold" as "semibold" so that the option has
    // something to select. setWord still clears all four.
    w.option("", weight_, {{"Fina", "regular"}, {"Media", "medium"}, {"Negra", "semibold"}})
        .beside()
        .showIf(text)
        .accepted([this] { draft_.each([this](Object& object) { setWord(object, weights, weight_); }); });
    w.option("", side_, {{"Izquierda", "left"}, {"Centro", "center"}, {"Derecha", "right"}})
        .showIf(text)
        .accepted([this] { draft_.each([this](Object& object) { setWord(object, sides, side_); }); });
    w.check("Varias líneas, crece con el texto", grows_).showIf(text).accepted([this] {
        draft_.each([this](Object& object) { grows_ ? object.flag("grow") : object.remove("grow"); });
    });
    w.text("Mostrar solo si").tone(Tone::muted).showIf(any);
    w.entry("", when_).wide().showIf(any).accepted(word("if", when_));
    w.text("Posición y tamaño, en milímetros").tone(Tone::muted).showIf(any);
    // The four fields are one box and are written together, whichever of them was accepted. Width
    // and height stop at 0, while a position may be negative.
    const auto place = [this] {
        draft_.each([this](Object& object) {
            object.box = {fromMillimetres(x_), fromMillimetres(y_), std::max(0, fromMillimetres(w_)),
                          std::max(0, fromMillimetres(h_))};
        });
    };
    w.entry("", x_).size(60).showIf(any).accepted(place);
    for (std::string* value : {&y_, &w_, &h_}) w.entry("", *value).size(60).beside().showIf(any).accepted(place);
    w.text("Color").tone(Tone::muted).showIf(any);
    // Room for two rows, that is 14 colours.
    w.canvas(colors_).size(0, 2 * Colors::cell).showIf(any);
}

/** The days that the chosen range shall hold for; an empty end is no limit. */
std::string Designer::range() const {
    // Speaks of two variables by name, so without both there is no condition to make and nothing
    // is asked.
    if (!draft_.datum("FechaDesde") || !draft_.datum("FechaHasta")) return {};
    std::string items;
    std::vector<std::string> days;
    for (const DataTable& table : draft_.catalogue())
        for (const Datum& datum : table.data)
            if (datum.variable.kind == qv::Kind::date && !qv::upper(datum.name).starts_with("FECHA") &&
                days.size() < 12)
                days.push_back(datum.name), items += (items.empty() ? "" : "|") + datum.caption;
    const int chosen = days.empty() ? 0 : menu(items);
    if (!chosen) return {};
    const std::string& day = days[static_cast<std::size_t>(chosen - 1)];
    // For a day called Emision this gives "Emision >= FechaDesde and (FechaHasta = 0 or Emision <=
    // FechaHasta)". The brackets are needed, since it may be joined to other conditions with
    // "and".
    return day + " >= FechaDesde and (FechaHasta = 0 or " + day + " <= FechaHasta)";
}

/** A window of the report that opens before it is printed, with the condition that goes with it. */
void Designer::ask() {
    std::string items;
    std::vector<const Datum*> windows;
    for (const DataTable& table : draft_.catalogue())
        for (const Datum& datum : table.data)
            if (datum.arguments == 0) windows.push_back(&datum), items += datum.caption + "|";
    // The entry for not asking comes last. With two windows it is number 3, beyond the list, and
    // gives a null window; 0 means the menu was closed and all stays as it was.
    const int chosen = menu(items + (items.empty() ? "" : "-|") + "&No preguntar nada");
    if (!chosen) return;
    const Datum* const window =
        chosen > static_cast<int>(windows.size()) ? nullptr : windows[static_cast<std::size_t>(chosen - 1)];
    const bool dated = window && qv::upper(window->name).find("FEC") != std::string::npos;
    // Asked before the change begins, because it opens a menu of its own. An empty answer only
    // leaves the filter as it is.
    const std::string more = dated ? range() : std::string();
    draft_.change([&](Format& f) {
        f.set("start", window ? window->name + "()" : "");
        // Cancelling is only looked at if the report has a variable Cancelo; without a window the
        // setting is emptied.
        f.set("cancel", window && draft_.datum("Cancelo") ? "Cancelo = 'Si'" : "");
        const std::string now(f.setting("filter"));
        // Added once: picking the same window and day again finds the condition already in the
        // filter.
        if (!more.empty() && now.find(more) == now.npos) f.set("filter", now.empty() ? more : now + " and " + more);
    });
}

void Designer::sheetSide(Window& w) {
    // Also true when just a band is chosen, as a band is no object.
    const auto none = [this] { return !draft_.object(); };
    w.text("Título").tone(Tone::muted).showIf(none);
    w.entry("", title_).wide().showIf(none).accepted([this] {
        draft_.change([this](Format& f) { f.set("title", title_); });
    });
    w.text("Papel").tone(Tone::muted).showIf(none);
    w.drop("", paper_,
           {{"Carta", "letter"},
            {"Legal", "legal"},
            {"Oficio", "oficio"},
            {"A4", "a4"},
            {"A5", "a5"},
            {"Media carta", "half"},
            {"Rollo de 80 mm", "roll"}})
        .showIf(none)
        .accepted([this] { draft_.change([this](Format& f) { setWord(f.line("page"), papers, paper_); }); });
    w.text("Mostrar solo").tone(Tone::muted).showIf(none);
    w.entry("", filter_).wide().showIf(none).accepted([this] {
        draft_.change([this](Format& f) { f.set("filter", filter_); });
    });
    w.button("Agregar condición",
             [this] {
                 // The window for the condition runs before the change, so cancelling it leaves
                 // the draft untouched.
                 const std::string more = condition(draft_);
                 if (more.empty()) return;
                 draft_.change([&](Format& f) {
                     const std::string now(f.setting("filter"));
                     // Joined with "and" to what is there, so each condition added narrows the
                     // report further.
                     f.set("filter", now.empty() ? more : now + " and " + more);
                 });
             })
        .icon("plus")
        .showIf(none);
    w.text("Ordenar por").tone(Tone::muted).showIf(none);
    w.entry("", order_).wide().showIf(none).accepted([this] {
        draft_.change([this](Format& f) { f.set("order", order_); });
    });
    w.button("Preguntar antes de imprimir", [this] { ask(); }).icon("message-circle-question-mark").showIf(none);
    w.button("Agregar franja",
             [this] {
                 // In the order of the menu below, whose answer less one is the index here.
                 static constexpr const char* kinds[] = {"report-header", "page-header", "report-footer", "page-footer",
                                                         "background"};
                 if (const int kind =
                         menu("&Inicio del reporte|&Encabezado de página|&Final del reporte|&Pie de página|F&ondo"))
                     draft_.addBand(kinds[kind - 1]);
             })
        .icon("rows-3")
        .showIf(none);
    w.text("Color de la empresa").tone(Tone::muted).showIf(none);
    w.canvas(brand_).size(0, 2 * Colors::cell).showIf(none);
}

/** The properties at the right follow what is chosen. */
void Designer::follow() {
    // Runs whenever the window is computed and only reads the draft. Changes made by mouse, keys
    // or undo thus reach the fields without a call of their own.
    const Format& format = draft_.format();
    title_ = format.title(), filter_ = format.setting("filter"), order_ = format.setting("order");
    // Stands if no page line names a paper.
    paper_ = "letter";
    for (const Named& line : format.settings)
        if (line.name == "page")
            for (const char* paper : papers)
                if (line.has(paper)) paper_ = paper;
    const Object* const object = draft_.object();
    // The fields of an object keep their old values then, but they are hidden.
    if (!object) return;
    text_ = object->text, when_ = object->get("if");
    // Shows what is in force, including what comes from a style, not only what the object itself
    // says.
    size_ = valueOf(format, *object, "size");
    weight_ = wordOf(format, *object, weights), side_ = wordOf(format, *object, sides);
    // The option has no entry for "bold"; this changes the field alone, not the object.
    if (weight_ == "bold") weight_ = "semibold";
    grows_ = object->has("grow");
    x_ = inMillimetres(object->box.left), y_ = inMillimetres(object->box.top);
    w_ = inMillimetres(object->box.width), h_ = inMillimetres(object->box.height);
}

void Designer::keys(Window& w) {
    w.on(key::Ctrl + 'Z', [this] { draft_.undo(); });
    w.on(key::Ctrl + 'Y', [this] { draft_.redo(); });
    w.on(key::Ctrl + 'S', [this] { save(); });
    w.on(key::F5, [this] { preview(); });
    // Duplicates by way of the draft's own text form and leaves the clipboard as it was.
    w.on(key::Ctrl + 'D', [this] { draft_.paste(draft_.copy()); });
}

// Answers false only when the choice of a file was cancelled; leave uses this to keep the window
// open.
bool Designer::save() {
    // A text still being written would otherwise be missing from the file.
    board_.leave(true);
    std::filesystem::path file = host::toPath(file_);
    // A path that ends with a slash has no file name, which is how a new format is told from an
    // existing one.
    if (!file.has_filename()) {  // a new one: in this folder
        std::string name(draft_.format().title());
        // Characters that file names cannot hold on Windows become spaces, so the title "Ventas
        // 1/2" proposes "Ventas 1 2.rpt" and the slash does not turn into a folder.
        for (char& c : name)
            if (std::string_view("/\\:*?\"<>|").find(c) != std::string_view::npos) c = ' ';
        std::string chosen = host::fromPath(file / host::toPath(name + ".rpt"));
        if (!chooseFile(chosen, "Guardar formato", "Formatos (*.rpt)", true)) return false;
        file = host::toPath(chosen);
        // Only when no extension was typed; another one is kept.
        if (file.extension().empty()) file += ".rpt";
    }
    std::error_code ignored;
    std::filesystem::create_directories(file.parent_path(), ignored);
    draft_.format().save(file);
    draft_.saved();
    // Now a full path, so the next save goes there without asking.
    file_ = host::fromPath(file);
    return true;
}

/** The whole road with its questions, on paper as it will be printed. */
void Designer::preview() {
    // As in save, the text being written has to be in the draft before it is copied.
    board_.leave(true);
    // The report prints this format, so it must be brought up to date before its pages are asked
    // for.
    live_ = draft_.format();
    const auto pages = report_.pages();
    // A null answer means there are no pages, and no preview opens.
    if (!pages) return message("No hay datos que mostrar con esta selección.", Icon::info);
    PreviewUse use;
    // The preview counts objects from 1 through all bands in turn. With 3 and 2 objects, number 5
    // passes the first band, 5 - 3 = 2, and is the second object of the next. A number past the
    // last object is answered with false.
    use.chose = [this](int object) {
        for (int b = 0; b < static_cast<int>(draft_.format().bands.size()); ++b) {
            const int count = static_cast<int>(draft_.format().bands[static_cast<std::size_t>(b)].objects.size());
            if (object <= count) return draft_.chosen = {{b, object - 1}}, true;
            object -= count;
        }
        return false;
    };
    print::preview(pages, use);
}

bool Designer::leave() {
    board_.leave(true);
    if (!draft_.changed()) return true;
    const int answer = choose("El formato tiene cambios sin guardar.", "&Guardar|&No guardar|&Seguir", 1);
    // Closing is allowed after "No guardar", or after "Guardar" if it really saved. Going on, or
    // cancelling the choice of a file, keeps the window open.
    return answer == 2 || (answer == 1 && save());
}

void Designer::run() {
    colors_.list = [this] {
        std::vector<std::pair<std::string, std::string>> all;
        for (const Named& color : draft_.format().colors) all.emplace_back(color.name, color.text);
        // Plain colours bear their own value as name, so the object stores the value itself and
        // depends on no colour of the format.
        for (const char* plain : {"#000000", "#FFFFFF", "#B3261E", "#66748A"}) all.emplace_back(plain, plain);
        return all;
    };
    // One palette serves two attributes: a box that has a fill changes its fill, everything else
    // its colour. now and chose both ask here, so the marked colour is the one a press replaces.
    const auto paint = [this] {
        const bool box = draft_.object() && draft_.object()->kind == "box";
        return box && draft_.object()->has("fill") ? "fill" : "color";
    };
    colors_.now = [this, paint] { return draft_.object() ? valueOf(draft_.format(), *draft_.object(), paint()) : ""; };
    colors_.chose = [this, paint](const std::string& name) {
        const std::string key = paint();
        draft_.each([&](Object& object) { object.set(key, name); });
    };
    brand_.list = [] {
        std::vector<std::pair<std::string, std::string>> all;
        for (const char* c : {"#1F5FBF", "#17624A", "#B3261E", "#B46A00", "#6B3FA0", "#0E7490", "#1B2534", "#BE185D",
                              "#4D7C0F", "#7C2D12", "#334155"})
            all.emplace_back(c, c);
        return all;
    };
    brand_.now = [this] {
        // Without a colour named "marca" nothing is marked.
        return draft_.format().color("marca") ? draft_.format().color("marca")->text : std::string();
    };
    brand_.chose = [this](const std::string& color) { draft_.brand(color); };

    Window w(draft_.format().title().empty() ? "Nuevo formato" : std::string(draft_.format().title()), "DisenoFormato");
    w.full();
    w.state().layout->tools = true;
    tools(w);
    w.band();
    w.column(4);
    w.entry("&Buscar:", data_.sought).wide().tip("Un dato o su valor").touched();
    auto& data = w.canvas(data_);
    w.column(12);
    auto& board = w.canvas(board_);
    w.column(4);
    objectSide(w);
    sheetSide(w);

    // The list reports points in its own coordinates, the board wants its own; the way between
    // them leads over the screen.
    const auto onBoard = [&](int x, int y) {
        const QPoint at = board.state().widget->mapFromGlobal(data.state().widget->mapToGlobal(QPoint(x, y)));
        return at;
    };
    // These hooks hold references to locals of this method, so they are good only while w.run()
    // below is running.
    data_.dragged = [&](const Datum& datum, int x, int y) {
        const QPoint at = onBoard(x, y);
        board_.hover(&datum, at.x(), at.y());
    };
    data_.dropped = [&](const Datum& datum, int x, int y) {
        const QPoint at = onBoard(x, y);
        board_.drop(datum, at.x(), at.y());
    };
    data_.chosen = [this](const Datum& datum) { addFromList(datum); };
    data_.asked = [this](const Datum& datum) { menuOf(datum); };

    keys(w);
    // Copying, cutting and pasting are tied to the board, not to the window, so they act on
    // objects only from there.
    board.on(key::Ctrl + 'C', [this] { QGuiApplication::clipboard()->setText(QString::fromStdString(draft_.copy())); });
    board.on(key::Ctrl + 'X', [this] {
        QGuiApplication::clipboard()->setText(QString::fromStdString(draft_.copy()));
        draft_.remove();
    });
    board.on(key::Ctrl + 'V', [this] { draft_.paste(QGuiApplication::clipboard()->text().toStdString()); });
    board.on(key::Ctrl + 'A', [this] { draft_.chooseAll(); });
    w.computed([this] { follow(); });
    // Asked when the window is about to close; false keeps it open.
    w.closing([this] { return leave(); });
    w.focus(board);
    w.run();
}

}  // namespace

void design(Report& report, const Request& request) {
    // Sets the flag and learns its old value in one step, so two calls cannot both find it free.
    if (open.exchange(true)) return message("El diseñador ya está abierto con otro formato.");
    // Clears the flag on each way out, also by an exception. It is made after the test, so a call
    // that was turned down does not clear the flag of the open designer.
    struct Closed {
        ~Closed() { open = false; }
    } const closed;
    // A format handed over is worked on itself, so previews show in the caller's object too; one
    // loaded from the file belongs to this call. Either way it stays alive until run returns.
    const auto format =
        request.format ? request.format : std::make_shared<Format>(Format::load(host::toPath(request.file)));
    // A format without bands gets up to five columns. This takes for granted that the report's
    // catalogue has at least one table, the main one being first.
    if (format->bands.empty()) {  // something to begin with: the first columns of the main table
        Listing listing{report.type(), "Nuevo reporte", {}};
        const std::vector<DataTable> catalogue = report.catalogue();
        for (std::size_t i = 0; i < catalogue.front().data.size() && i < 5; ++i)
            listing.columns.push_back(catalogue.front().data[i].name);
        *format = formatOf(listing, catalogue);
    }
    Designer(report, request.file, *format).run();
}

}  // namespace print
