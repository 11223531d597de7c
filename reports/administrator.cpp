/*
 * Gathers the report formats from the shipped folder and the shop's folder, shows them as a tree
 * by type, and stores that tree as the rows of the reports menu. The window reads the files, lets
 * the user print, design, delete or assign printers, and on closing passes the files in their
 * displayed order to rebuildReportMenu. completedReportMenu is a separate path that only adds rows
 * the stored menu lacks. Both also note the number of folders in the station's settings. Within
 * the window, the list and the methods share one current row, so a method that reloads the list
 * must first copy what it still needs.
 */
#include "reports/administrator.h"

#include <algorithm>
#include <chrono>
#include <map>
#include <set>
#include <utility>

#include "data/company/session.h"
#include "data/company/station_file.h"
#include "data/menu/menu.h"
#include "reports/lists.h"
#include "reports/report_types.h"
#include "runtime/host/files.h"
#include "runtime/host/folders.h"
#include "runtime/host/ini.h"
#include "runtime/print/completeness.h"
#include "runtime/print/preview/output.h"
#include "runtime/print/texts.h"
#include "runtime/store/records.h"
#include "runtime/values/sortkey.h"
#include "runtime/windows/list_editing.h"
#include "runtime/windows/window.h"

namespace shop::reports {

namespace fs = std::filesystem;

namespace {

/** Adds a folder's formats by name. A later folder's format replaces an earlier one of the same name. */
void readFolder(const fs::path& folder, bool own, std::map<std::string, FormatFile>& files,
                std::vector<std::string>* damaged) {
    // With an error code the iterator's constructor does not throw, so a folder that does not
    // exist can be told apart from one that cannot be read.
    std::error_code failed;
    const fs::directory_iterator entries(folder, failed);
    // A missing shop folder is normal only while no path is set in rutareportes. With a path set,
    // it falls through to the error below, since the shop's formats would otherwise disappear from
    // the tree without a word.
    if (failed == std::errc::no_such_file_or_directory && (!own || glo->rutareportes.empty()))
        return;  // nothing was saved yet
    if (failed)
        throw print::Trouble("No se puede leer la carpeta de reportes «" + host::fromPath(folder) +
                             "». Revise que exista y que la red funcione. El menú de reportes queda como está.");
    for (const fs::directory_entry& entry : entries) {
        const std::string name = host::fromPath(entry.path().filename());
        if (!entry.is_regular_file() || qv::upper(host::fromPath(entry.path().extension())) != ".RPT") continue;
        // Each file has its own try, so one unusable format does not keep the rest of the folder
        // from being read.
        try {
            const print::Format format = print::Format::load(entry.path());
            if (print::printsNothing(format))
                throw print::Trouble("«" + name + "»: El formato está incompleto: no tiene nada que imprimir.");
            const ReportType* const type = reportType(format.type());
            if (!type)
                throw print::Trouble("«" + name + "»: No hay reportes de tipo «" + std::string(format.type()) + "».");
            // The key is the name in capitals, so "clientes.rpt" in the shop's folder replaces the
            // shipped "Clientes.rpt". The entry keeps the name as it is spelled on disk.
            files[qv::upper(name)] = {type, std::string(format.title()), name, entry.path(), own};
        } catch (const print::Trouble& wrong) {
            // One that hides an original must be seen in the tree, to be deleted.
            if (const auto hidden = files.find(qv::upper(name)); hidden != files.end())
                hidden->second = {hidden->second.type, hidden->second.title + " (dañado)", name, entry.path(), own};
            else if (damaged)
                damaged->push_back(wrong.what());
        }
    }
}

// Orders by the type's place first, so the files of one type stand together.
// Administrator::remember counts on that.
bool byTypeAndTitle(const FormatFile& a, const FormatFile& b) {
    if (a.type->place != b.type->place) return a.type->place < b.type->place;
    return qv::compareTexts(a.title, b.title) < 0;
}

// Place "0" marks the folder itself, and its reports count from 1. nomrptcorto stays unset here,
// which is how missingMenuRows recognises a folder.
QfMenRpt folderRow(const ReportType& type) {
    QfMenRpt row;
    row.nivelmenurpt = type.place;
    row.nivelprocedimientorpt = "0";
    row.menproc = type.folder;
    return row;
}

QfMenRpt reportRow(const FormatFile& file, int place) {
    QfMenRpt row;
    row.nivelmenurpt = file.type->place;
    row.nivelprocedimientorpt = std::to_string(place);
    row.menproc = file.title;
    row.nomrptcorto = file.name;
    row.nomrptlargo = file.name;
    row.tiporpt = file.type->name;
    return row;
}

// Numbers the reports of each folder by their order in the list. Files of types A, B, A become A1,
// B1, A2, so only the order within a type matters. Types are compared by address, so each file
// must point into the table that reportTypes() returns.
std::vector<QfMenRpt> menuRows(const std::vector<FormatFile>& files) {
    std::vector<QfMenRpt> rows;
    for (const ReportType& type : reportTypes()) {
        rows.push_back(folderRow(type));
        int place = 0;
        for (const FormatFile& file : files)
            if (file.type == &type) rows.push_back(reportRow(file, ++place));
    }
    return rows;
}

/** The shipped formats whose names, in capitals, are not among these. Only they are read. */
std::vector<FormatFile> shippedExcept(const std::set<std::string>& names) {
    std::vector<FormatFile> files;
    // Without an error code this throws when the folder cannot be read. completedReportMenu
    // catches and logs it.
    for (const fs::directory_entry& entry : fs::directory_iterator(shippedFormats())) {
        const std::string name = host::fromPath(entry.path().filename());
        // The name is tested before the file is loaded, so a complete menu costs a directory
        // listing and no parsing.
        if (!qv::upper(name).ends_with(".RPT") || names.contains(qv::upper(name))) continue;
        const print::Format format = print::Format::load(entry.path());
        if (const ReportType* const type = reportType(format.type()))
            files.push_back({type, std::string(format.title()), name, entry.path()});
    }
    // Sorted so that several new reports of one folder receive their places in order of title.
    std::ranges::sort(files, byTypeAndTitle);
    return files;
}

/** New reports go to the end of their folder. */
std::vector<QfMenRpt> missingMenuRows(const std::vector<QfMenRpt>& stored) {
    std::set<int> folders;
    std::set<std::string> names;
    std::map<int, int> lastPlace;
    for (const QfMenRpt& row : stored) {
        const int place = static_cast<int>(qv::Number::of(row.nivelprocedimientorpt.str()).whole());
        // Keeps the highest place of each folder, starting from 0. With stored places 0, 1, 2 and
        // 5 the next new report gets 6: gaps are not filled and existing rows keep their places.
        lastPlace[row.nivelmenurpt] = std::max(lastPlace[row.nivelmenurpt], place);
        if (row.nomrptcorto.empty()) folders.insert(row.nivelmenurpt);
        // Capitals and clipping make the stored name comparable with a file name, so a difference
        // in case alone does not add a report twice.
        names.insert(qv::upper(qv::clip(row.nomrptlargo.str())));
    }
    std::vector<QfMenRpt> missing;
    for (const ReportType& type : reportTypes())
        if (!folders.contains(type.place)) missing.push_back(folderRow(type));
    for (const FormatFile& file : shippedExcept(names))
        missing.push_back(reportRow(file, ++lastPlace[file.type->place]));
    return missing;
}

void addMissingMenuRows() {
    qv::inTransaction([] {
        // The menu is read again inside the transaction, because another station may have added
        // rows since the caller looked.
        const std::vector<QfMenRpt> missing = missingMenuRows(reportMenuRows());
        // These pointers refer to elements of `missing`, which must therefore stay unchanged until
        // the insert is done.
        std::vector<const qv::Record*> rows;
        for (const QfMenRpt& row : missing) rows.push_back(&row);
        if (!rows.empty()) qv::insert(rows);
    });
}

/** The main program shows the menu only where the station's settings tell how many folders it has. */
void noteFolderCount(host::Ini& station) {
    const int folders = static_cast<int>(reportTypes().size());
    // The settings are written only when the number differs, so usually nothing is saved.
    if (station.number("Sistemas", "CanTMenu") == folders) return;
    station.set("Sistemas", "CanTMenu", folders);
    if (!station.save())
        throw print::Trouble("No se pudo guardar el menú de reportes en la configuración de la estación.");
}

// Joins the fields by which two menu rows count as equal; a folder gives something like
// "1|0|Clientes||". nomrptcorto is left out because reportRow gives it the same value as
// nomrptlargo.
std::string textOf(const QfMenRpt& row) {
    return std::to_string(row.nivelmenurpt) + "|" + row.nivelprocedimientorpt.str() + "|" + row.menproc.str() + "|" +
           row.nomrptlargo.str() + "|" + row.tiporpt.str();
}

}  // namespace

std::vector<FormatFile> formatFiles(bool withShop, std::vector<std::string>* damaged) {
    std::map<std::string, FormatFile> found;
    // The shipped folder must come first: the later folder wins, and that is how the shop's
    // formats hide the originals.
    readFolder(shippedFormats(), false, found, damaged);
    if (withShop) readFolder(shopFormats(), true, found, damaged);
    std::vector<FormatFile> files;
    for (auto& [name, file] : found) files.push_back(std::move(file));
    // The map yields the files by name in capitals, and the stable sort keeps that order among
    // equal types and titles.
    std::ranges::stable_sort(files, byTypeAndTitle);
    return files;
}

void rebuildReportMenu(const std::vector<FormatFile>& files) {
    std::vector<QfMenRpt> wanted = menuRows(files);
    // Sets make the comparison independent of the order in which the rows are read. The place is
    // part of each text, so a report that has moved still counts as a difference.
    std::set<std::string> now, then;
    for (const QfMenRpt& row : wanted) then.insert(textOf(row));
    QfMenRpt row;
    for (bool more = qv::first(row, QfMenRpt::keyrpt01); more; more = qv::next(row, QfMenRpt::keyrpt01))
        now.insert(textOf(row));
    if (now != then)
        qv::inTransaction([&] {
            // The menu is replaced as a whole: each old row is removed before the wanted ones go
            // in, so that places used before are free again.
            QfMenRpt old;
            for (bool more = qv::first(old, QfMenRpt::keyrpt01); more; more = qv::next(old, QfMenRpt::keyrpt01))
                qv::remove(old);
            for (QfMenRpt& one : wanted) qv::insert(one);
        });
    // Done even when the menu has not changed, because the number is kept per station and this one
    // may lack it. It follows the transaction, so a failure to save the settings is thrown after
    // the rows have been dealt with.
    host::Ini station = stationFile();
    noteFolderCount(station);
}

std::vector<QfMenRpt> completedReportMenu() {
    // This first read is outside the try, so a menu that cannot be read is the caller's concern,
    // while trouble in adding to it is only logged.
    std::vector<QfMenRpt> stored = reportMenuRows();
    try {
        // Only an absent number is filled in here. One that differs is corrected by
        // rebuildReportMenu.
        if (stationSetting("CanTMenu").empty()) {
            host::Ini station = stationFile();
            noteFolderCount(station);
        }
        // Checked first without a transaction, which spares one whenever nothing is lacking.
        if (missingMenuRows(stored).empty()) return stored;
        addMissingMenuRows();
    } catch (const qv::DbError& error) {
        if (error.kind != qv::Fail::duplicate)
            qv::logError("menu of reports", error);  // otherwise another station has just added them
    } catch (const std::exception& error) { qv::logError("menu of reports", error); }
    // Read again so that the result holds the rows just added, whether by this station or by
    // another.
    return reportMenuRows();
}

namespace {

constexpr const char *section = "VlmReportes", *chosenKey = "Administrador_FormatosSelectedReport";

host::Ini settings() { return host::Ini(host::programFolder() / "VlmReportes.INI"); }
std::string words(const char* key) { return print::NLS("ReportManager", key); }

void tellDamaged(const std::vector<std::string>& damaged) {
    // Limits the length of the message: with 8 damaged files it names six and ends with "Y 2 más."
    constexpr std::size_t mostNamed = 6;
    if (damaged.empty()) return;
    std::string text = "Estos archivos de «" + host::fromPath(shopFormats()) + "» faltan en la lista y en el menú:";
    for (std::size_t i = 0; i < std::min(damaged.size(), mostNamed); ++i) text += "|" + damaged[i];
    if (damaged.size() > mostNamed) text += "|Y " + std::to_string(damaged.size() - mostNamed) + " más.";
    ui::message(text);
}

// The list and its columns are bound to row_, which holds whichever row the list is on. Rows point
// into files_, so after files_ is replaced the rows must be rebuilt by fill() before any format
// pointer is used.
class Administrator {
  public:
    void run();

  private:
    struct Row {
        std::string title, file, printer;
        qv::Date date;
        qv::Time time;
        // Level 1 is a folder and level 2 a file. Every column sorts by folder and level first,
        // which keeps a folder above its files.
        std::int32_t folder = 0, level = 1;
        const ReportType* type = nullptr;
        const FormatFile* format = nullptr;  // none: a folder
    };
    static Row rowOf(const FormatFile& file);
    void read();
    void fill();
    void go(int folder, const std::string& file);
    void addColumns(ui::List& list);
    std::string menuItems() const;
    void act(int item);
    void toggle();
    void setAllOpen(bool open);
    void print();
    void design(bool fresh);
    void remove();
    void keepPrinter(bool keep);
    void recall();
    void remember() const;
    std::vector<FormatFile> inOrder();

    std::vector<FormatFile> files_;
    bool whole_ = true;              // the shop's folder could be read
    std::vector<std::string> told_;  // damaged files, which are named once
    // The places of the types whose folders are open.
    std::set<int> open_;
    Row row_;
    // Only the visible rows: every folder, and the files of the open ones.
    std::vector<Row> rows_;
    // Both pointers refer to objects local to run() and are null until it sets them, after the
    // first read().
    ui::Window* window_ = nullptr;
    ui::List* list_ = nullptr;
};

// ---- the tree

Administrator::Row Administrator::rowOf(const FormatFile& file) {
    // The leading blanks indent the title below its folder. The row keeps the address of `file`,
    // so it must be passed an element of files_ and not a copy.
    Row row{"      " + file.title, file.name, {}, {}, {}, file.type->place, 2, file.type, &file};
    std::error_code ignored;
    const auto changed = fs::last_write_time(file.file, ignored);
    const auto when = std::chrono::system_clock::to_time_t(std::chrono::file_clock::to_sys(changed));
    if (const std::tm* const local = std::localtime(&when)) {
        // std::tm counts years from 1900 and months from 0, so 124 and 0 mean January 2024.
        row.date = qv::Date(local->tm_year + 1900, local->tm_mon + 1, local->tm_mday);
        row.time = qv::Time(local->tm_hour, local->tm_min);
    }
    // The column stays blank when nothing is kept for the file. menuItems relies on that to decide
    // whether there is a choice to reset.
    if (const auto kept = print::keptFor(file.name))
        row.printer = kept->kind != print::Destination::printer ? "Archivo"
                      : kept->device.empty()                    ? "La usual"
                                                                : kept->device;
    return row;
}

void Administrator::read() {
    try {
        std::vector<std::string> damaged;
        files_ = formatFiles(true, &damaged);
        whole_ = true;
        std::ranges::sort(damaged);
        // The sorted list is compared with the one told before, so the same damaged files are not
        // announced after every reload, but a change in them is. When none is left, tellDamaged
        // says nothing.
        if (damaged != std::exchange(told_, damaged)) tellDamaged(damaged);
    } catch (const print::Trouble& wrong) {
        ui::message(wrong.what());
        // The list now holds shipped formats only. This flag keeps run() from writing a menu
        // without the shop's reports.
        whole_ = false;
        files_ = formatFiles(false);
    }
    fill();
}

void Administrator::fill() {
    rows_.clear();
    for (const ReportType& type : reportTypes()) {
        rows_.push_back({type.folder, {}, {}, {}, {}, type.place, 1, &type});
        for (const FormatFile& file : files_)
            if (file.type == &type && open_.contains(type.place)) rows_.push_back(rowOf(file));
    }
    // The first read() comes before the window exists, so there is no list to reload yet.
    if (list_) list_->reload();
}

/** Highlights a file wherever the order has put it, or its folder when it is not visible. */
void Administrator::go(int folder, const std::string& file) {
    // Walks the list itself, since its sorting can differ from the order of rows_. The folder's
    // row matches first and a visible file overrides it: folder at 4 and file at 6 ends with 6. If
    // nothing matches, the first row is chosen.
    int found = 0;
    for (int i = 0; i < static_cast<int>(rows_.size()); ++i) {
        list_->go(i);
        if (row_.folder == folder && (!row_.format || row_.file == file)) found = i;
    }
    list_->go(0);
    list_->go(found);
    window_->focus(*list_);  // an arrow key moves within the list again, and not from button to button
}

void Administrator::toggle() {
    const int folder = row_.folder;
    // erase returns 0 when the folder was not open, and only then is it opened.
    if (!open_.erase(folder)) open_.insert(folder);
    fill();
}

void Administrator::setAllOpen(bool open) {
    // Copied because reloading and moving through the list overwrite row_. After closing all
    // folders the file has no row, and go() settles on its folder.
    const Row before = row_;
    open_.clear();
    for (const ReportType& type : reportTypes())
        if (open) open_.insert(type.place);
    fill();
    go(before.folder, before.file);
}

/** Adds the columns. A click on a heading sorts the files within their folders. */
void Administrator::addColumns(ui::List& list) {
    qv::View& view = list.view();
    // These names are what the orderBy texts below refer to, so both must change together.
    view.name("CARPETA", row_.folder).name("NIVEL", row_.level).name("TITULO", row_.title).name("ARCHIVO", row_.file);
    view.name("FECHA", row_.date).name("HORA", row_.time).name("IMPRESORA", row_.printer);
    list.column("", {});
    list.column(words("ReportHeaderText"), row_.title).width(52).orderBy("CARPETA,NIVEL,+TITULO");
    ui::keepWidth(list, 35);
    ui::runOverBlanks(list);
    list.column(words("FileHeaderText"), row_.file).width(24).orderBy("CARPETA,NIVEL,+ARCHIVO");
    list.column(words("DateHeaderText"), row_.date).orderBy("CARPETA,NIVEL,+FECHA,+HORA");
    list.column(words("TimeHeaderText"), row_.time, "t1").orderBy("CARPETA,NIVEL,+HORA");
    list.column(words("PrinterHeaderText"), row_.printer).width(18).orderBy("CARPETA,NIVEL,+IMPRESORA");
    list.row([this](ui::Style& style) {
        // A type that is only a title is shown in bold and without an icon.
        const bool heading = !row_.format && row_.type->isHeading();
        style.icon = row_.format                   ? row_.format->own ? "file-pen-line" : "file-text"
                     : heading                     ? ""
                     : open_.contains(row_.folder) ? "folder-open"
                                                   : "folder";
        style.bold = heading;
    });
}

/** Returns to the row that was highlighted last time, which is remembered by its number in the whole tree. */
void Administrator::recall() {
    // Counts down through the tree as if all folders were open. If the first folder has two files,
    // it is number 1, its files are 2 and 3, and the second folder is 4. A file's folder is opened
    // before moving there; a number beyond the end leaves the list where it is.
    int number = settings().number(section, chosenKey, 1);
    for (const ReportType& type : reportTypes()) {
        if (!--number) return go(type.place, {});
        for (const FormatFile& file : files_) {
            if (file.type != &type || --number) continue;
            open_.insert(type.place);
            fill();
            return go(type.place, file.name);
        }
    }
}

void Administrator::remember() const {
    const auto before = [this](const FormatFile& file) { return file.type->place < row_.folder; };
    // The reverse of recall(): the folder's place plus the files before it, or the file's position
    // in files_. A second folder after two files gives 2 + 2 = 4; the second file of the first
    // folder gives 1 + 1 + 1 = 3. This holds while the types' places count 1, 2, 3 in table order.
    const int number = row_.folder + static_cast<int>(row_.format ? row_.format - files_.data() + 1
                                                                  : std::ranges::count_if(files_, before));
    if (host::Ini ini = settings(); ini.number(section, chosenKey, 1) != number) {
        ini.set(section, chosenKey, number);
        ini.saveOrLog();
    }
}

std::vector<FormatFile> Administrator::inOrder() {
    // Files of closed folders have no row and would be missing from the menu, so all are opened.
    // The view then gives them in the sorting that the user chose.
    setAllOpen(true);
    std::vector<FormatFile> files;
    qv::View& view = list_->view();
    for (view.restart(); view.next();)
        if (row_.format) files.push_back(*row_.format);
    return files;
}

// ---- what is done with a row

void Administrator::print() {
    if (!row_.format) return toggle();
    // A copy, so that the title and path do not depend on the current row while the report runs.
    const FormatFile file = *row_.format;
    PrintRequest request;
    request.file = host::fromPath(file.file);
    if (runReport(file.type->name, request) == print::Outcome::empty) tellEmpty(file.title);
    fill();  // it may keep a printer now
}

/**
 * Opens the designer. A shipped format is never changed: the shop gets a copy in its own folder, which takes
 * precedence.
 */
void Administrator::design(bool fresh) {
    // Changing needs a file, but adding works from a folder or a file, because only the type is
    // taken from the row.
    if (!fresh && !row_.format) return;
    if (row_.type->isHeading())
        return ui::message("«" + std::string(row_.type->folder) +
                           "» es un título: elija una de las carpetas que le siguen.");
    const Row before = row_;
    PrintRequest request;
    request.action = print::Request::design;
    request.originals = host::fromPath(shippedFormats());
    request.format =
        std::make_shared<print::Format>(fresh ? newFormat(row_.type->name) : print::Format::load(row_.format->file));
    // The target is always in the shop's folder. A shipped format keeps its file name there, and
    // so the copy hides the original.
    request.file = host::fromPath(shopFormats() / host::toPath(fresh ? "" : row_.file));
    runReport(row_.type->name, request);

    // The old list is kept to find what was added: a file whose name was not there before is
    // highlighted. A changed format or a cancelled design adds no name, and the highlight returns
    // to the earlier row.
    const std::vector<FormatFile> old = files_;
    open_.insert(before.folder);
    read();
    const auto added = std::ranges::find_if(
        files_, [&](const FormatFile& file) { return !std::ranges::count(old, file.name, &FormatFile::name); });
    go(before.folder, added == files_.end() ? before.file : added->name);
}

void Administrator::remove() {
    if (!row_.format) return;
    if (!row_.format->own) return ui::message("Este formato viene con el programa y no se borra.");
    const Row before = row_;
    std::error_code failed;
    // When a shipped format has the same name, deleting the shop's file brings it back, so the
    // question is worded differently.
    const bool original = fs::exists(host::find(row_.file, shippedFormats()), failed);
    const std::string question =
        original ? "¿Borrar los cambios de «" + row_.format->title + "»? Vuelve el formato original."
                 : "¿Borrar «" + row_.format->title + "»?";
    if (!ui::ask(question)) return;
    if (!fs::remove(before.format->file, failed))
        throw print::Trouble("No se pudo borrar «" + before.file + "». Revise que otro programa no lo tenga abierto.");
    // The printer is kept by file name. It is forgotten only when no original remains to go on
    // using it.
    if (!original && print::keptFor(before.file)) print::forget(before.file);
    read();
    go(before.folder, before.file);
}

void Administrator::keepPrinter(bool keep) {
    const Row before = row_;
    if (keep)
        print::choosePrinterFor(host::fromPath(before.format->file));
    else
        print::forget(before.file);
    fill();
    go(before.folder, before.file);
}

std::string Administrator::menuItems() const {
    // Items are separated by bars and an unusable one starts with "~". Their order fixes the
    // numbers that act() receives, from 1 for the first to 8 for the last, without counting the
    // separating "-" entries.
    const auto item = [](const char* key, bool usable = true) { return (usable ? "" : "~") + words(key) + "|"; };
    const bool file = row_.format != nullptr;
    std::string items = item("SelectPopupText", file) + "-|" + item("InsertPopupText") + item("ChangePopupText", file) +
                        item("DeletePopupText", file) + "-|" + item("ExpandPopupText") + item("ContractPopupText") +
                        "-|" + item("PrinterPopupText", file) + item("ResetPopupText", !row_.printer.empty());
    // Removes the bar after the last item.
    items.pop_back();
    return items;
}

void Administrator::act(int item) {
    // Any number other than 1 to 8 does nothing.
    if (item == 1) print();
    if (item == 2 || item == 3) design(item == 2);
    if (item == 4) remove();
    if (item == 5 || item == 6) setAllOpen(item == 5);
    if (item == 7 || item == 8) keepPrinter(item == 7);
}

void Administrator::run() {
    read();
    ui::Window w("Diseño de Formatos Especiales y Reportes...", "Administrador_Formatos");
    window_ = &w;
    w.full();
    w.commandsRight();
    ui::List& list = w.list(row_, rows_);
    list_ = &list;
    addColumns(list);
    const auto chosen = [this] { return row_.format != nullptr; };
    auto& show = w.command("&Impresión Preliminar", [&] { print(), w.focus(list); });
    w.command("E&xpandir Todos", [this] { setAllOpen(true); }).icon("unfold-vertical");
    w.command("C&ontraer Todos", [this] { setAllOpen(false); }).icon("fold-vertical");
    auto& add = w.command("&Agregar", [this] { design(true); }).icon("plus");
    w.command("&Modificar", [this] { design(false); }).icon("pencil").enableIf(chosen);
    w.command("&Borrar", [this] { remove(); }).icon("trash-2").enableIf(chosen);
    w.command("Im&presora", [this] { keepPrinter(true); }).icon("printer").enableIf(chosen);
    w.cancel("&Salir").icon("log-out");

    // A click on the icon opens or closes a folder; on a file it has no effect.
    ui::onIcon(list, [this] {
        if (!row_.format) toggle();
    });
    list.menu("", [this](int) { act(ui::menu(menuItems())); }).accepted([&] { w.post(show); });
    list.on(ui::key::Insert, [&] { w.post(add); }).on(ui::key::Delete, [this] { remove(); });
    // Waits for the window to be open, since recall() moves the list and sets the focus.
    w.opened([this] { recall(); });
    // Declared outside the handler because the list can only be walked while the window exists,
    // whereas the menu is rewritten after it has closed.
    std::vector<FormatFile> files;
    w.closing([&] {
        // Must come before inOrder(), which passes through the whole list and so changes row_.
        remember();
        files = inOrder();
    });
    w.run();
    // An incomplete or empty list never replaces the stored menu.
    if (whole_ && !files.empty()) rebuildReportMenu(files);
}

}  // namespace

void Administrador_Formatos() { Administrator().run(); }

}  // namespace shop::reports
