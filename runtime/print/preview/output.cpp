/*
 * Decides where a report's pages go and takes them there: to a printer, a PDF, a text file or a
 * document. A run begins in Windows::ask, which takes the destination stored for the format or
 * asks the user, and puts a Way with its own copy of it into the request. The Way shows progress
 * while pages are made and at the end hands them to show or putOut. Both lead to deliver, which
 * sends the pages and, after a failure, asks the user and tries again with the same pages.
 */
#include "runtime/print/preview/output.h"

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <mutex>

#include "runtime/host/files.h"
#include "runtime/host/folders.h"
#include "runtime/host/ini.h"
#include "runtime/host/printers.h"
#include "runtime/host/programs.h"
#include "runtime/host/shared_files.h"
#include "runtime/print/designer/designer.h"
#include "runtime/print/preview/paint.h"
#include "runtime/print/preview/preview.h"
#include "runtime/print/preview/printer_choices.h"
#include "runtime/print/printer.h"
#include "runtime/print/texts.h"
#include "runtime/session.h"
#include "runtime/values/picture.h"
#include "runtime/values/sortkey.h"
#include "runtime/windows/screen.h"

namespace print {
namespace {

using std::chrono::steady_clock;

// Indexed by Destination::Kind, so the order has to follow that enum. The printer's entry holds
// null pointers; deliver sends that kind to toPrinter, so toFile does not read it.
constexpr struct {
    const char *ending, *kinds;
} files[] = {{}, {".pdf", "PDF (*.pdf)"}, {".txt", "Texto (*.txt)"}, {".odt", "Documento (*.odt)"}};

// ---- what is kept for a format

host::Ini settings() { return host::Ini(host::programFolder() / "VlmReportes.INI"); }

// Only the file name enters the section, not its folder: two formats of the same name in different
// folders share one stored destination.
std::string sectionOf(std::string_view format) { return "Salida " + host::fromPath(host::toPath(format).filename()); }

/** The letters of a line that suit a format's paper. */
std::int32_t lettersFor(const Format& format) {
    // A sheet wider than high gets 132 letters. One without a height, as an endless roll would be,
    // gets 80 whatever its width.
    const Sheet sheet = sheetOf(format);
    return sheet.height && sheet.width > sheet.height ? 132 : 80;
}

/** This station's printer for formats that name none. An empty name means the system's. */
std::string usualPrinter() { return settings().get("Estacion", "Impresora"); }

// A station without this entry does offer documents, because the missing value is read as "Yes".
bool offersDocument() {
    return qv::sameText(settings().get("LarkovReportBuilder", "WinwordPreviewEnable", "Yes"), "Yes");
}

// ---- the window

struct Wish {
    Destination to;
    std::vector<std::size_t> only = {};  // pages; none = all
    bool always = false;
};

/** Asks where to print. With `made` the pages exist already, and can no longer be turned into text. */
bool askWhere(const std::string& title, Wish& wish, const Pages* made = nullptr) {
    using namespace ui;
    // Pages that were laid out in columns can go to a printer or a text file. Other finished pages
    // can become a PDF or a document but no text. Before the pages exist, each kind can still be
    // chosen.
    const bool forText = made && made->columns, documents = !forText && offersDocument();
    std::string range;
    Destination& to = wish.to;
    // The window works on a plain number, which goes back into `to` after the user accepts. A
    // stored wish for a document falls back to the printer when documents are not offered, so that
    // the option has a valid choice marked.
    std::int32_t kind = to.kind == Destination::document && !documents ? Destination::printer : to.kind;
    // Makes a condition for showIf. It holds `kind` by reference, so that it follows the option
    // while the window is open.
    const auto is = [&kind](Destination::Kind wanted) { return [&kind, wanted] { return kind == wanted; }; };

    Window w(title, "Salida");
    w.group();
    std::vector<Choice> kinds{{"Im&presora", +Destination::printer}};
    if (!forText) kinds.push_back({"PD&F", +Destination::pdf});
    if (!made || forText) kinds.push_back({"&Texto", +Destination::text});
    if (documents) kinds.push_back({"&Documento", +Destination::document});
    w.option("Salida:", kind, kinds);
    w.drop("Impresora:", to.device, printerChoices("La usual", to.device)).size(280).showIf(is(Destination::printer));
    w.entry("&Copias:", to.copies, "n3").locked(to.copiesFixed).showIf(is(Destination::printer));
    // The width shapes the pages while they are made, so it can no longer be chosen once they
    // exist.
    w.option("Letras por línea:", to.columns, {{"40", 40}, {"80", 80}, {"132", 132}}).showIf([&] {
        return kind == Destination::text && !made;
    });
    if (made && !forText) w.entry("Pá&ginas:", range, "s60").size(180).tip("Todas, o algunas: 1-3, 7, 12-");
    w.check("&Vista previa", to.preview).hidden(made != nullptr);
    w.check("A&brir el archivo", to.open).enableIf([&] {
        return kind != Destination::printer && kind != Destination::document;
    });
    w.check("Si&empre así con este formato", wish.always).hidden(made != nullptr);
    // The box for opening the file is disabled for a document, and this keeps it ticked: a
    // document is opened as soon as it is written.
    w.computed([&] {
        if (kind == Destination::document) to.open = true;
    });
    // A range can be typed only when `made` is given, since the entry exists only then. That is
    // why `made` may be used here without a test, after the test for an empty range.
    auto& ok = w.save("&Aceptar",
                      [&] { wish.only = range.empty() ? std::vector<std::size_t>() : pageRange(range, made->size()); });
    w.cancel("&Salir");
    w.focus(ok);
    // The other controls are bound to `wish.to` itself, so a caller that must keep its destination
    // after a refusal has to pass a copy.
    if (!w.run()) return false;
    to.kind = static_cast<Destination::Kind>(kind);
    to.copies = std::max(1, to.copies);
    return true;
}

// ---- the way out

/** A wait that the user can end. It shows only when the work takes more than a moment. */
class LateWait {
  public:
    /** Answers false when the user wants it to end. */
    bool goOn(const std::string& work, const std::string& done, std::size_t count = 0, std::size_t all = 0) {
        // The clock starts when the object is made, not at the first call. For the first half
        // second the work goes on without a window; the first call after that opens it, and later
        // calls only refresh it.
        if (!wait_ && steady_clock::now() - start_ < std::chrono::milliseconds(500)) return true;
        if (!wait_) {
            wait_ = std::make_unique<ui::Wait>(work);
            wait_->cancellable();
        }
        wait_->say(work, done);
        return wait_->progress(static_cast<std::int64_t>(count), static_cast<std::int64_t>(all));
    }
    // The start time stays as it was, so a goOn after this opens a new window at once if the half
    // second is over.
    void close() { wait_.reset(); }

  private:
    std::unique_ptr<ui::Wait> wait_;
    const steady_clock::time_point start_ = steady_clock::now();
};

/** The file's content. It is empty when the user did not wait for it. */
std::string contentOf(const Pages& pages, Destination::Kind kind, const std::vector<std::size_t>& only) {
    // Pages in columns become text whatever the kind, and as a whole: askWhere offers no page
    // range for them, so `only` is not used.
    if (pages.columns) return plainText(pages);
    if (kind != Destination::document) return pdf(pages, only);
    // Only the document reports its progress page by page. When goOn answers false the content
    // comes back empty, which toFile takes as the user's refusal.
    LateWait wait;
    return document(pages, only, [&](std::size_t done, std::size_t all) {
        return wait.goOn("Preparando el documento…", std::to_string(done) + " de " + std::to_string(all) + " páginas",
                         done, all);
    });
}

// The destination's own printer goes first, then the station's. If both are empty the result is
// empty too, and stands for the system's printer.
std::string deviceOf(const Destination& to) { return to.device.empty() ? usualPrinter() : to.device; }

/** Says that this computer lacks the printer. Empty: it has it. */
std::string missingPrinter(const Destination& to) {
    const std::string device = deviceOf(to);
    const std::vector<std::string> known = host::printers();
    if (known.empty()) return "Este equipo no tiene ninguna impresora. Instale una, o elija PDF en «Otra salida».";
    // An empty name counts as present as soon as there is any printer, because the system then
    // chooses. Otherwise the name must match one of the list exactly.
    if (device.empty() || std::ranges::count(known, device)) return {};
    return "Este equipo ya no tiene la impresora «" + device + "». Elija otra en «Otra salida».";
}

/** Whether the pages went out. Without trouble they stay only when the user chose no file. */
struct Sent {
    // Three answers are possible: out, not out with a trouble to tell, and not out without one.
    // The last means that the user backed out, and deliver then ends without a question.
    bool out = false;
    std::string trouble = {};
};

Sent toPrinter(const Pages& pages, const Destination& to, const std::vector<std::size_t>& only) {
    // An empty answer from onPrinter means success. Whether the printer exists is looked up only
    // after a failure, to replace the system's message with a clearer one.
    const std::string trouble = onPrinter(pages, only, {fileName(pages.name), deviceOf(to), to.copies, to.paper});
    if (trouble.empty()) return {true};
    const std::string missing = missingPrinter(to);  // the system's own words say little to a cashier
    return {false, missing.empty() ? trouble : missing};
}

Sent toFile(const Pages& pages, const Destination& to, const std::vector<std::size_t>& only) {
    const auto& [ending, kinds] = files[to.kind];
    std::string file = to.folder + "/" + fileName(pages.name) + ending;
    // Without a folder the user names the file. With one nothing is asked, and a number keeps
    // older files from being replaced: after "Ventas.pdf" come "Ventas 2.pdf" and "Ventas 3.pdf".
    if (to.folder.empty()) {
        file = fileName(pages.name) + ending;
        if (!ui::chooseFile(file, "Guardar como", kinds, true)) return {false};
    } else {
        for (int i = 2; std::filesystem::exists(host::toPath(file)); ++i)
            file = to.folder + "/" + fileName(pages.name) + " " + std::to_string(i) + ending;
    }
    const std::string content = contentOf(pages, to.kind, only);
    // An empty document means that the wait was ended. It leaves as "not out, no trouble", so that
    // no error is shown for the user's own decision.
    if (content.empty() && to.kind == Destination::document) return {};
    if (!host::replaceSharedFile(host::toPath(file), content))
        return {false, "No se pudo escribir el archivo «" + file +
                           "». Revise que haya espacio en el disco y que otro programa no lo tenga abierto."};
    // The file is already written here, so a program that cannot open it is only mentioned.
    // Reporting it as trouble would make deliver write the file again.
    if (to.open && !host::open(file))
        ui::message("El archivo «" + file + "» está listo, pero ningún programa lo abre.", ui::Icon::info);
    return {true};
}

/** Asks what to do after a failure. False: the user gives up. Another output that he chooses is left in `wish`. */
bool triesAgain(const std::string& trouble, const Pages& pages, Wish& wish) {
    // The values follow the order of the buttons, counted from 1. The third button, or any other
    // answer, is neither of them and gives up.
    enum { again = 1, elsewhere };
    for (;;) {
        const int next = ui::choose(trouble + "|Las páginas siguen listas.", "&Reintentar|&Otra salida|&Dejar", again,
                                    ui::Icon::error);
        if (next != elsewhere) return next == again;
        Wish other{wish.to};
        // Leaving the window for another output does not give up the pages: the question about the
        // failure comes back.
        if (!askWhere(pages.title, other, &pages)) continue;
        wish.to = other.to;
        // The folder belonged to the earlier choice. Without it toFile asks for a file name, as
        // fits an output chosen by hand.
        wish.to.folder.clear();
        if (!other.only.empty()) wish.only = other.only;
        return true;
    }
}

/** Sends the pages out, and asks after each failure what to do. False: nothing went out. */
bool deliver(const Pages& pages, Wish wish) {
    // `wish` is a copy that triesAgain may change, so the sender is picked anew in each round: a
    // failed print can go on as a PDF. The loop ends on success, when the user backs out, or when
    // he gives up.
    for (;;) {
        const auto send = wish.to.kind == Destination::printer ? toPrinter : toFile;
        const Sent sent = send(pages, wish.to, wish.only);
        if (sent.trouble.empty() || !triesAgain(sent.trouble, pages, wish)) return sent.out;
    }
}

}  // namespace

std::optional<Destination> keptFor(std::string_view format) {
    if (format.empty()) return std::nullopt;
    const host::Ini ini = settings();
    const std::string section = sectionOf(format);
    // This entry tells whether anything is stored at all. keep writes it for each kind, also the
    // printer's 0, so an empty one means that there is no destination for this format.
    if (ini.get(section, "Salida").empty()) return std::nullopt;
    Destination kept;
    // The file can be edited by hand; a number outside the enum would later index past the table
    // of endings.
    kept.kind = static_cast<Destination::Kind>(std::clamp(ini.number(section, "Salida"), 0, 3));
    kept.device = ini.get(section, "Impresora");
    kept.copies = std::max(1, ini.number(section, "Copias", 1));
    kept.paper = ini.number(section, "Papel");
    kept.columns = ini.number(section, "Columnas", 80);
    kept.preview = ini.number(section, "VistaPrevia");
    kept.open = ini.number(section, "Abrir");
    kept.folder = ini.get(section, "Carpeta");
    return kept;
}

// Writes the same entries that keptFor reads, so the two must change together. The zoom, `chosen`
// and `copiesFixed` belong to a single run and are not stored. The file is read first, so that its
// other sections survive the save.
void keep(std::string_view format, const Destination& kept) {
    host::Ini ini = settings();
    const std::string section = sectionOf(format);
    ini.set(section, "Salida", kept.kind);
    ini.set(section, "Impresora", kept.device);
    ini.set(section, "Copias", kept.copies);
    ini.set(section, "Papel", kept.paper);
    ini.set(section, "Columnas", kept.columns);
    ini.set(section, "VistaPrevia", int(kept.preview));
    ini.set(section, "Abrir", int(kept.open));
    ini.set(section, "Carpeta", kept.folder);
    if (!ini.save()) throw Trouble("No se pudo guardar la salida de este formato: revise el espacio en el disco.");
}

void forget(std::string_view format) {
    host::Ini ini = settings();
    ini.remove(sectionOf(format));
    if (!ini.save()) throw Trouble("No se pudo guardar la salida de este formato: revise el espacio en el disco.");
}

bool choosePrinterFor(std::string_view format) {
    Destination usual;
    usual.columns = lettersFor(Format::load(host::toPath(format)));
    // Begins with what is stored, or else with a fresh destination whose letters per line suit the
    // format's paper.
    Wish wish{keptFor(format).value_or(usual), {}, true};
    wish.to.preview = false;
    if (!askWhere("Salida de este formato", wish)) return false;
    // A stored destination works without questions, so a file needs its folder now. Leaving this
    // choice stores nothing, and the earlier destination stays.
    if (wish.to.kind != Destination::printer && !ui::chooseFolder(wish.to.folder, "Carpeta de los archivos"))
        return false;
    keep(format, wish.to);
    return true;
}

void chooseUsualPrinter() {
    // Shared by the system's dialog and the window below. It reads the settings at the moment of
    // saving, not when the dialog opens, so changes made meanwhile are not overwritten with old
    // values.
    const auto remember = [](const std::string& device) {
        host::Ini ini = settings();
        ini.set("Estacion", "Impresora", device);
        if (!ini.save()) throw Trouble("No se pudo guardar la impresora: revise los permisos de la carpeta.");
    };
    std::string device = usualPrinter();
    if (host::printerDialog(device, remember)) return;
    ui::Window w("Configurar impresora");
    w.drop("&Impresora:", device, printerChoices("La del sistema", device)).size(320);
    w.text("Para todo lo que no tiene asignada otra en esta estación.").tone(ui::Tone::muted);
    w.save("&Aceptar", [&] { remember(device); });
    w.cancel("&Cancelar");
    w.run();
}

void putOut(const std::shared_ptr<const Pages>& pages, const Destination& to, const std::vector<std::size_t>& only) {
    if (to.kind != Destination::printer) return void(deliver(*pages, {to, only}));
    // The lambda holds its own share of the pages and copies of the rest, because the caller may
    // be gone before the printer is done. Files stay on the calling thread, where the user may be
    // asked for a name.
    qv::runInBackground([pages, to, only] { deliver(*pages, {to, only}); });  // nobody waits for a printer
}

void show(const std::shared_ptr<const Pages>& pages, const Destination& destination,
          std::function<bool(int object)> chose) {
    // Printing and saving need the final pages: a range such as "12-" is checked against their
    // number, and a report that still runs would go out cut short.
    const auto ready = [&] {
        if (!pages->complete()) ui::message("El reporte todavía se está preparando.", ui::Icon::info);
        return pages->complete();
    };
    // Answers true only when the pages went out, or were handed to the background, and the print
    // had been chosen before the preview. After a mere look it answers false even if they were
    // printed.
    const auto out = [&](bool ask) {
        Wish wish{destination};
        if (!ready() || (ask && !askWhere("Imprimir", wish, pages.get()))) return false;
        bool sent = true;
        // With a known printer the print goes to the background. A missing one will probably fail,
        // so it is tried on this thread, where the question about another output can be answered
        // at once.
        if (wish.to.kind == Destination::printer && missingPrinter(wish.to).empty())
            putOut(pages, wish.to, wish.only);
        else
            sent = deliver(*pages, wish);   // the user is here, so its messages are of this window and take the keys
        return sent && destination.chosen;  // it was only a look before the print
    };
    PreviewUse use;
    use.chose = std::move(chose);
    use.zoom = destination.zoom;
    // When the user has already chosen, this button sends the pages straight there and a second
    // one offers another output. Otherwise the button itself asks.
    use.print = [&] { return out(!destination.chosen); };
    if (destination.chosen) use.other = [&] { return out(true); };
    use.toFile = destination.chosen && destination.kind != Destination::printer;
    // No separate PDF button for text pages, nor when the main button already makes a PDF.
    if (!pages->columns && !(use.toFile && destination.kind == Destination::pdf))
        use.save = [&] {
            Destination to = destination;
            to.kind = Destination::pdf;
            to.folder.clear();
            if (ready()) putOut(pages, to);
        };
    // The callbacks refer to locals and parameters of this call, so the preview must be finished
    // with them before show returns.
    preview(pages, use);
}

namespace {

/** A preview that is open while its report still runs. */
struct Early {
    // The preview's thread sets `closed`, and the report's thread reads it in goOn and waits for
    // it in end. Both do so under `lock`. Each side holds a share of the object, so neither can
    // outlive it.
    std::mutex lock;
    std::condition_variable changed;
    bool closed = false;

    void close() {
        const std::lock_guard guard(lock);
        closed = true;
        changed.notify_all();
    }
};

/** One report on its way to screen, printer or file. */
class Way final : public Output {
  public:
    explicit Way(Destination to) : to_(std::move(to)) {}

    /** A report on a thread of its own shows its first page while it makes the others. */
    void begin(const std::shared_ptr<const Pages>& pages, const Request&) override {
        // On the screen's own thread the preview cannot run beside the report, and finished pages
        // need no early one. In these cases end shows them.
        if (!to_.preview || ui::Screen::here() || pages->complete()) return;
        wait_.close();
        early_ = std::make_shared<Early>();
        // Takes copies and not `this`, so the preview does not depend on the life of the Way.
        qv::runInBackground([early = early_, pages, to = to_] {
            try {
                show(pages, to);
            } catch (...) {
                early->close();  // or its report would wait for ever
                throw;
            }
            early->close();
        });
    }
    bool goOn(std::int64_t rows) override {
        if (early_) {
            const std::lock_guard guard(early_->lock);
            // Closing the preview before the report is ready stops the report.
            return !early_->closed;
        }
        return wait_.goOn("Preparando el reporte…", qv::show(qv::Number(rows), "n12") + " registros leídos");
    }
    void end(const std::shared_ptr<const Pages>& pages, const Request&) override {
        wait_.close();
        if (early_) {
            // The wait for the user is taken out of the count of work, and put back afterwards so
            // that the count stays balanced.
            --ui::atWork();  // waits for the user
            std::unique_lock guard(early_->lock);
            // The condition is tested before sleeping too, so a preview that closed before this
            // line does not leave the report waiting.
            early_->changed.wait(guard, [this] { return early_->closed; });
            ++ui::atWork();
        } else if (to_.preview) {
            show(pages, to_);
        } else {
            putOut(pages, to_);
        }
    }
    void broken() override { wait_.close(); }

  private:
    Destination to_;
    LateWait wait_;
    std::shared_ptr<Early> early_;
};

/** The program's own output. It asks once, and then hands over to an output for this run alone. */
class Windows final : public Output {
  public:
    bool ask(const Format& format, Request& request) override {
        // A stored destination goes before any question. When neither it nor chosenFor gives one,
        // the user has cancelled and the run must not start.
        std::optional<Destination> to = keptFor(request.file);
        if (!to) to = chosenFor(format, request);
        if (!to) return false;
        to->chosen = request.action == Request::print;
        if (!to->chosen || request.looks == Request::Preview::yes) to->preview = true;
        // The copies multiply: 2 stored for the format and 3 in the request make 6. A request with
        // 0 counts as 1.
        to->copies *= std::max(1, request.copies);
        to->copiesFixed = request.copiesFixed;
        to->zoom = request.zoom;
        // Only a text file needs pages in columns; this has to be set before the pages are made.
        if (to->kind == Destination::text) request.columns = to->columns;
        // Each run gets its own Way, because its wait and its early preview must not be shared
        // between reports that run at the same time.
        request.output = std::make_shared<Way>(*to);
        return true;
    }
    void end(const std::shared_ptr<const Pages>& pages, const Request&) override { show(pages, {}); }
    void design(Report& report, const Request& request) override { print::design(report, request); }

    /** Only the preview of the designer has no way of its own, and waits here. */
    bool goOn(std::int64_t rows) override {
        // Only the wait of this Way is used. Its begin is not called, so it has no early preview.
        // broken drops it whole, which gives the next run a new half second.
        if (!designersWait_) designersWait_ = std::make_unique<Way>(Destination{});
        return designersWait_->goOn(rows);
    }
    void broken() override { designersWait_.reset(); }

  private:
    /** Chooses the destination when none is stored: the station's printer, and what the user says. */
    std::optional<Destination> chosenFor(const Format& format, const Request& request) {
        const bool open = request.looks == Request::Preview::ask;
        Destination to;
        to.device = request.printer.name;
        to.copies = request.printer.copies;
        to.copiesFixed = request.copiesFixed;
        to.paper = request.printer.paper;
        to.preview = request.looks == Request::Preview::yes;
        to.columns = lettersFor(format);
        // Anything but a print is only looked at, and ask turns the preview on for it, so there is
        // nothing to ask.
        if (request.action != Request::print) return to;
        if (!request.settled) {
            // With the preview left open, the window begins with the box as it was last accepted.
            // It is remembered only after acceptance, so a cancelled window changes nothing.
            if (open) to.preview = looks_;
            if (!askInWindow(format, request.file, request.choiceName, to)) return std::nullopt;
            if (open) looks_ = to.preview;
        } else if (open && request.asksToLook) {
            const int answer = ui::choose(NLS("ReportManager", "PreviewMessage"), "&Sí|&No|&Cancelar", 1,
                                          ui::Icon::question, NLS("ReportManager", "PreviewCaption"));
            if (answer == 3) return std::nullopt;
            to.preview = answer == 1;
        }
        // Comes last, so that it overrides both the box in the window and the answer to the
        // question.
        if (open && request.mustLook) to.preview = true;
        return to;
    }

    /** Asks for the destination, beginning with the last answers for this type of report. */
    static bool askInWindow(const Format& format, const std::string& file, const std::string& name, Destination& to) {
        host::Ini ini = settings();
        const std::string type(name.empty() ? format.type() : name);
        Wish wish{to};
        // The stored number counts from 1 and the enum from 0: a stored 3 becomes 2, text. A
        // missing entry reads as 1, the printer.
        wish.to.kind = static_cast<Destination::Kind>(std::clamp(ini.number(type, "Target:Selected", 1) - 1, 0, 3));
        wish.to.open = ini.number(type, "Target:OpenFileOption");
        if (!askWhere(std::string(format.title()), wish)) return false;
        to = wish.to;
        if (!type.empty()) {
            ini.set(type, "Target:Selected", to.kind + 1);
            ini.set(type, "Target:OpenFileOption", int(to.open));
            ini.saveOrLog();  // a convenience: no reason to hold the print up
        }
        if (!wish.always) return true;
        // As in choosePrinterFor, a stored file output needs a folder. Leaving this choice cancels
        // the whole print.
        if (to.kind != Destination::printer && !ui::chooseFolder(to.folder, "Carpeta de los archivos")) return false;
        // Stored before ask multiplies the copies, so the request's own number does not become
        // part of the destination.
        if (!file.empty()) keep(file, to);
        return true;
    }

    // Windows serves all reports of the program, so `looks_` is shared by their threads and
    // therefore atomic.
    std::unique_ptr<Way> designersWait_;
    std::atomic<bool> looks_ = true;  // as "Vista previa" was left
};

}  // namespace

void useWindows() { Output::usual = std::make_shared<Windows>(); }

}  // namespace print
