/*
 * Runs the window in which a report format is edited, and saves and previews the result. `design`
 * admits one designer at a time, takes, loads or builds a format and hands it to Designer, whose
 * `run` joins data list, paper and properties into one window. All three work on the same draft;
 * Designer changes the live format only for a preview, and the file only in `save`. Text being
 * written on the paper must be finished with `board_.leave` before the draft is saved, previewed
 * or undone, or it could be missing there.
 */
#include "runtime/print/designer/designer.h"

#include <atomic>
#include <QClipboard>
#include <QGuiApplication>

#include "runtime/host/files.h"
#include "runtime/host/folders.h"
#include "runtime/host/shared_files.h"
#include "runtime/print/designer/canvas.h"
#include "runtime/print/designer/data_list.h"
#include "runtime/print/designer/edit_commands.h"
#include "runtime/print/designer/properties.h"
#include "runtime/print/listing.h"
#include "runtime/print/preview/output.h"
#include "runtime/print/texts.h"
#include "runtime/windows/layout.h"
#include "runtime/windows/window_options.h"

namespace print {
namespace {

using namespace ui;

std::atomic<bool> open = false;

// Members are built in the order they are declared: the draft must stay before board, data list
// and properties, which are built on it, and the file before the properties, which take its
// folder. The report, request and live format are only referred to and must outlive the designer.
class Designer {
  public:
    /** `live` is the format that the report prints when it is asked for its pages. */
    Designer(Report& report, const Request& request, Format& live)
        : report_(report),
          request_(request),
          file_(host::toPath(request.file)),
          live_(live),
          draft_(report, live),
          board_(draft_),
          data_(draft_),
          properties_(draft_, file_.parent_path()) {}
    void run();

  private:
    void insert(Window& w);
    void addTools(Window& w);
    void dataFor(Control& data, Control& board);
    void keys(Window& w, Control& board);
    bool askName();
    bool save(bool anew = false);
    void preview();
    bool leave();

    Report& report_;
    const Request& request_;
    std::filesystem::path file_;  // without a name: the folder for a new one
    Format& live_;
    Draft draft_;
    DesignCanvas board_;
    Control* paper_ = nullptr;  // where it is drawn
    DataList data_;
    Properties properties_;
};

/** Asks which kind of object to insert. The new object gets the keyboard at once. */
void Designer::insert(Window& w) {
    // In the order of the menu, whose answers count from 1; `image` only holds its place, as 4
    // asks for a picture instead.
    static constexpr const char* kinds[] = {"text", "line", "box", "image", "code"};
    const int kind = menu("&Texto|&Línea|&Cuadro|&Imagen…|Código de &barras o QR");
    if (!kind) return;
    board_.leave(true);
    if (kind == 4)
        properties_.choosePicture({});
    else
        add(draft_, kinds[kind - 1]);
    if (kind == 1) board_.write(true);
    w.focus(*paper_);
}

void Designer::addTools(Window& w) {
    const auto quiet = [&w](const char* icon, const char* tip, Hook<void()> work) -> Control& {
        return w.button("", std::move(work)).icon(icon).tone(Tone::muted).tip(tip);
    };
    quiet("undo-2", "Deshacer (Ctrl+Z)", [this] { board_.leave(true), draft_.undo(); }).enableIf([this] {
        return draft_.canUndo();
    });
    quiet("redo-2", "Rehacer (Ctrl+Y)", [this] { board_.leave(true), draft_.redo(); }).beside().enableIf([this] {
        return draft_.canRedo();
    });
    w.button("&Insertar", [this, &w] { insert(w); }).icon("plus").beside();
    w.button("&Alinear",
             [this] {
                 // Side must list its values in the order of this menu. The answer counts from 1
                 // and passes over the separator, so Arriba is 4 and becomes Side 3.
                 if (const int side = menu("&Izquierda|&Centro|&Derecha|-|&Arriba|&Medio|A&bajo"))
                     align(draft_, static_cast<Side>(side - 1));
             })
        .icon("align-start-vertical")
        .tip("Elija varios con Mayús y clic")
        .beside()
        .enableIf([this] { return draft_.chosen.size() > 1; });
    quiet("zoom-out", "Más pequeño (-)", [this] { board_.zoom(1 / 1.25); }).beside();
    quiet("zoom-in", "Más grande (+)", [this] { board_.zoom(1.25); }).beside();
    w.text("").wide().beside();
    w.button("&Vista previa", [this] { preview(); }).icon("eye").beside();
    w.button("", [this] { save(true); })
        .icon("copy-plus")
        .tip("Guardar una copia con otro nombre (Ctrl+Mayús+S)")
        .beside();
    w.button("&Guardar", [this] { save(); }).icon("save").beside().main();
}

void Designer::dataFor(Control& data, Control& board) {
    // The list reports positions in its own pixels, also beyond its edge. The way over screen
    // coordinates turns them into those of the paper's widget.
    const auto onBoard = [&data, &board](int x, int y) {
        return board.state().widget->mapFromGlobal(data.state().widget->mapToGlobal(QPoint(x, y)));
    };
    data_.dragged = [this, onBoard](const Datum& datum, int x, int y) { board_.hover(&datum, onBoard(x, y)); };
    data_.dropped = [this, onBoard](const Datum& datum, int x, int y) { board_.drop(datum, onBoard(x, y)); };
    data_.chosen = [this](const Datum& datum) { board_.leave(true), drop(draft_, datum); };
    data_.asked = [this](const Datum& datum) {
        board_.leave(true);
        // A datum without a variable can only be placed, so answers from 2 on come only with the
        // longer menu: 2 groups, 3 sorts upwards, 4 downwards. The separator has no number.
        const int item =
            menu(datum.variable ? "&Poner en el papel|-|A&grupar por este dato|&Ordenar por él|De &mayor a menor"
                                : "&Poner en el papel");
        if (item == 1) drop(draft_, datum);
        if (item == 2) groupBy(draft_, datum);
        if (item > 2) orderBy(draft_, datum, item == 4);
    };
}

void Designer::keys(Window& w, Control& board) {
    w.on(key::Ctrl + 'Z', [this] { board_.leave(true), draft_.undo(); });
    w.on(key::Ctrl + 'Y', [this] { board_.leave(true), draft_.redo(); });
    w.on(key::Ctrl + 'S', [this] { save(); });
    w.on(key::Ctrl + key::Shift + 'S', [this] { save(true); });
    w.on(key::F5, [this] { preview(); });
    const auto copy = [this] { QGuiApplication::clipboard()->setText(QString::fromStdString(draft_.copy())); };
    board.on(key::Ctrl + 'C', copy);
    board.on(key::Ctrl + 'X', [this, copy] { copy(), draft_.remove(); });
    board.on(key::Ctrl + 'V', [this] { draft_.paste(QGuiApplication::clipboard()->text().toStdString()); });
    board.on(key::Ctrl + 'D', [this] { draft_.paste(draft_.copy()); });
    board.on(key::Ctrl + 'A', [this] { draft_.chooseAll(); });
}

/** Asks for the title and file of a new format, which must not replace another one. */
bool Designer::askName() {
    qv::Text<60> title = draft_.format().title();
    Window w("Guardar formato", "NombreFormato");
    w.entry("&Nombre:", title, "s40").required();
    w.save("&Guardar", [&] {
        const std::string name = fileName(title.str()) + ".rpt";
        std::error_code ignored;
        // Both the target folder and that of the originals are searched, so a new format does not
        // take an original's name. An empty path is passed over.
        for (const std::filesystem::path& folder : {file_.parent_path(), host::toPath(request_.originals)}) {
            if (folder.empty() || !std::filesystem::exists(host::find(name, folder), ignored)) continue;
            return w.passes({"Ya hay un formato «" + name + "». Escriba otro nombre.", title});
        }
        // Works for both states of the path: `formats/` becomes `formats/Ventas.rpt`, and
        // `formats/Old.rpt` gets the new name in the same folder.
        file_.replace_filename(host::toPath(name));
        retitle(draft_, title.str());
        return true;
    });
    w.cancel();
    return w.run();
}

bool Designer::save(bool anew) {
    board_.leave(true);
    if (!draft_.faults().empty() &&
        !ask(draft_.faults().front().text + "|Así no se podrá imprimir. ¿Guardar de todos modos?"))
        return false;
    if ((anew || !file_.has_filename()) && !askName()) return false;
    host::makeSharedFolder(file_.parent_path());
    draft_.format().save(file_);
    // Comes after the write, so that a save that throws leaves the draft marked as changed.
    draft_.saved();
    return true;
}

/** Runs the report with its questions and previews it as it will be printed. */
void Designer::preview() {
    board_.leave(true);
    // The report prints from this object, so the unsaved edits have to be copied into it first.
    live_ = draft_.format();
    Outcome outcome = Outcome::done;
    const auto pages = report_.pages(&outcome);
    if (outcome == Outcome::empty) message(NLS("NoRecordsFound", "Message"), Icon::info);
    if (!pages) return;
    Destination to;
    to.device = request_.printer.name;
    to.paper = request_.printer.paper;
    to.zoom = request_.zoom;
    // The preview names an object by its number, from 1, in `spotsOf`. The spots are read anew at
    // each call; a number past the end answers false and changes nothing.
    show(pages, to, [this](int object) {
        const std::vector<Draft::Spot> spots = spotsOf(draft_.format());
        return object <= std::ssize(spots) && (draft_.chosen = {spots[static_cast<std::size_t>(object - 1)]}, true);
    });
}

bool Designer::leave() {
    board_.leave(true);
    if (!draft_.changed()) return true;
    const int answer = choose("El formato tiene cambios sin guardar.", "&Guardar|&No guardar|&Seguir", 1);
    // Closes on 2, or on 1 once the save succeeded. Giving up the name, or declining to save with
    // faults, keeps the window open, like Seguir.
    return answer == 2 || (answer == 1 && save());
}

void Designer::run() {
    Window w(draft_.format().title(), "DisenoFormato");
    w.full();
    w.state().layout->tools = true;
    addTools(w);
    w.band();
    w.column(4);
    std::string sought;
    auto& search = w.entry("&Buscar:", sought).wide().size(100).tip("Un dato o su valor");
    auto& data = w.canvas(data_);
    w.column(12);
    auto& board = w.canvas(board_);
    // `insert` gives the focus back through this pointer, so it must be set before a button can be
    // used.
    paper_ = &board;
    board_.surface = [&board] { return board.state().widget; };
    w.column(4);
    properties_.show(w);

    dataFor(data, board);
    keys(w, board);
    board_.picture = [this] { properties_.choosePicture(draft_.chosen.front()); };
    w.computed([&] {
        if (!board.state().focused) board_.leave(true);  // the next field may show what was written
        w.title(std::string(draft_.format().title()));
        data_.sought = typedIn(search);
        properties_.follow();
    });
    w.closing([this] { return leave(); });
    w.focus(board);
    w.run();
}

}  // namespace

void design(Report& report, const Request& request) {
    if (open.exchange(true)) return message("El diseñador ya está abierto con otro formato.");
    // Declared after the test, so that a refused second call does not clear the flag. Its
    // destructor clears it on any later way out, exceptions included.
    struct Closed {
        ~Closed() { open = false; }
    } const closed;
    // A format given with the request is used itself and not copied, so what is filled in or
    // previewed here reaches the caller's object.
    const auto format =
        request.format ? request.format : std::make_shared<Format>(Format::load(host::toPath(request.file)));
    if (format->bands.empty()) {  // something to begin with: the first columns of the main table
        Listing listing{report.type(), NLS("Report Manager", "NewReportName"), {}};
        const std::vector<DataTable> catalogue = report.catalogue();
        for (std::size_t i = 0; i < catalogue.front().data.size() && i < 5; ++i)
            listing.columns.push_back(catalogue.front().data[i].name);
        *format = formatOf(listing, catalogue);
    }
    Designer(report, request, *format).run();
}

}  // namespace print
