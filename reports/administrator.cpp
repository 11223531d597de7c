#include "reports/administrator.h"

#include <algorithm>
#include <chrono>
#include <map>
#include <set>

#include "data/tables/qfmenrpt.h"
#include "runtime/host/files.h"
#include "runtime/host/folders.h"
#include "runtime/host/ini.h"
#include "runtime/print/screen/output.h"
#include "runtime/store/records.h"
#include "runtime/values/sortkey.h"
#include "runtime/windows/window.h"

namespace fs = std::filesystem;

namespace {

/** Formats of a folder by their name, into those that are there: the later folder wins. */
void readFolder(const fs::path& folder, bool own, std::map<std::string, FormatFile>& files) {
    std::error_code missing;
    if (!fs::exists(folder, missing)) return;
    for (const fs::directory_entry& entry : fs::directory_iterator(folder)) {
        const std::string name = host::fromPath(entry.path().filename());
        if (!entry.is_regular_file() || qv::upper(host::fromPath(entry.path().extension())) != ".RPT") continue;
        try {
            const print::Format format = print::Format::load(entry.path());
            if (const Launcher* const type = launcherOf(format.type()); type && type->code)
                files[qv::upper(name)] = {type, std::string(format.title()), name, entry.path(), own};
        } catch (const print::Trouble&) {}  // no format of ours
    }
}

bool byTypeAndTitle(const FormatFile& a, const FormatFile& b) {
    if (a.type->code != b.type->code) return a.type->code < b.type->code;
    return qv::compareTexts(a.title, b.title) < 0;
}

std::vector<QfMenRpt> menuRows(const std::vector<FormatFile>& files) {
    std::vector<QfMenRpt> rows;
    for (const Launcher& type : launchers()) {
        if (!type.code) continue;
        QfMenRpt& folder = rows.emplace_back();
        folder.nivelmenurpt = type.code;
        folder.nivelprocedimientorpt = "0";
        folder.menproc = type.folder;
        int place = 0;
        for (const FormatFile& file : files) {
            if (file.type != &type) continue;
            QfMenRpt& row = rows.emplace_back();
            row.nivelmenurpt = type.code;
            row.nivelprocedimientorpt = std::to_string(++place);
            row.menproc = file.title;
            row.nomrptcorto = file.name;
            row.nomrptlargo = file.name;
            row.tiporpt = type.type;
        }
    }
    return rows;
}

std::string textOf(const QfMenRpt& row) {
    return std::to_string(row.nivelmenurpt) + "|" + row.nivelprocedimientorpt.str() + "|" + row.menproc.str() + "|" +
           row.nomrptlargo.str() + "|" + row.tiporpt.str();
}

}  // namespace

std::vector<FormatFile> formatFiles() {
    std::map<std::string, FormatFile> found;
    readFolder(shippedFormats(), false, found);
    readFolder(shopFormats(), true, found);
    std::vector<FormatFile> files;
    for (auto& [name, file] : found) files.push_back(std::move(file));
    std::ranges::stable_sort(files, byTypeAndTitle);
    return files;
}

void rebuildReportMenu(const std::vector<FormatFile>& files) {
    std::vector<QfMenRpt> wanted = menuRows(files);
    std::set<std::string> now, then;
    for (const QfMenRpt& row : wanted) then.insert(textOf(row));
    QfMenRpt row;
    for (bool more = qv::first(row, QfMenRpt::keyrpt01); more; more = qv::next(row, QfMenRpt::keyrpt01))
        now.insert(textOf(row));
    if (now != then)
        qv::inTransaction([&] {
            QfMenRpt old;
            for (bool more = qv::first(old, QfMenRpt::keyrpt01); more; more = qv::next(old, QfMenRpt::keyrpt01))
                qv::remove(old);
            for (QfMenRpt& one : wanted) qv::insert(one);
        });
    host::Ini station(host::programFolder() / "Quorvis.ini");
    const int folders =
        static_cast<int>(std::ranges::count_if(launchers(), [](const Launcher& type) { return type.code != 0; }));
    if (station.number("Sistemas", "CanTMenu") == folders) return;
    station.set("Sistemas", "CanTMenu", folders);
    if (!station.save())
        throw print::Trouble("No se pudo guardar el menú de reportes en la configuración de la estación.");
}

namespace {

class Administrator {
  public:
    void run();

  private:
    struct Row {
        std::string title, file, printer;
        qv::Date date;
        qv::Time time;
        const Launcher* type = nullptr;
        const FormatFile* format = nullptr;  // none: a folder
    };
    void read();
    void fill();
    void toggle();
    void all(bool open);
    void print();
    void design(bool fresh);
    void remove();
    void keepPrinter(bool keep);
    void act(int item);

    std::vector<FormatFile> files_;
    std::set<int> open_;
    Row row_;
    std::vector<Row> rows_;
    ui::List* list_ = nullptr;
};

void Administrator::read() {
    files_ = formatFiles();
    fill();
}

void Administrator::fill() {
    rows_.clear();
    for (const Launcher& type : launchers()) {
        if (!type.code) continue;
        Row folder;
        folder.title = type.folder, folder.type = &type;
        rows_.push_back(folder);
        if (!open_.contains(type.code)) continue;
        for (const FormatFile& file : files_) {
            if (file.type != &type) continue;
            Row row;
            row.title = "      " + file.title, row.file = file.name, row.type = &type, row.format = &file;
            std::error_code ignored;
            const auto changed = fs::last_write_time(file.file, ignored);
            const auto when = std::chrono::system_clock::to_time_t(std::chrono::file_clock::to_sys(changed));
            const std::tm local = *std::localtime(&when);
            row.date = qv::Date(local.tm_year + 1900, local.tm_mon + 1, local.tm_mday);
            row.time = qv::Time(local.tm_hour, local.tm_min);
            if (const auto kept = print::keptFor(file.name))
                row.printer = kept->kind != print::Destination::printer ? "Archivo"
                              : kept->device.empty()                    ? "La usual"
                                                                        : kept->device;
            rows_.push_back(row);
        }
    }
    if (list_) list_->reload();
}

void Administrator::toggle() {
    if (!open_.erase(row_.type->code)) open_.insert(row_.type->code);
    fill();
}

void Administrator::all(bool open) {
    open_.clear();
    for (const Launcher& type : launchers())
        if (open) open_.insert(type.code);
    fill();
}

void Administrator::print() {
    if (!row_.format) return toggle();
    PrintRequest request;
    request.file = host::fromPath(row_.format->file);
    if (row_.type->place == Launcher::formats) request.action = print::Request::preview;  // a document that is stored
    if (runReport(row_.type->type, request) == print::Outcome::empty)
        ui::message("No hay datos para «" + row_.format->title + "».", ui::Icon::info);
}

/** What ships is never changed: the shop's copy lies in its own folder and wins. */
void Administrator::design(bool fresh) {
    if (!fresh && !row_.format) return;
    if (row_.type->place == Launcher::heading)
        return ui::message("«" + std::string(row_.type->folder) +
                           "» es un título: elija una de las carpetas que le siguen.");
    PrintRequest request;
    request.action = print::Request::design;
    request.format = std::make_shared<print::Format>(fresh ? print::Format() : print::Format::load(row_.format->file));
    request.file = host::fromPath(shopFormats() / (fresh ? "" : row_.format->name));
    runReport(row_.type->type, request);
    open_.insert(row_.type->code);
    read();
}

void Administrator::remove() {
    if (!row_.format) return;
    if (!row_.format->own) return ui::message("Este formato viene con el programa y no se borra.");
    std::error_code failed;
    const bool original = fs::exists(shippedFormats() / host::toPath(row_.format->name), failed);
    const std::string question =
        original ? "¿Borrar los cambios de «" + row_.format->title + "»? Vuelve el formato original."
                 : "¿Borrar «" + row_.format->title + "»?";
    if (!ui::ask(question)) return;
    if (!fs::remove(row_.format->file, failed))
        throw print::Trouble("No se pudo borrar «" + row_.format->name + "»: " + failed.message());
    read();
}

void Administrator::keepPrinter(bool keep) {
    if (!row_.format) return;
    if (keep ? !print::choosePrinterFor(row_.format->name) : !print::keptFor(row_.format->name)) return;
    if (!keep) print::forget(row_.format->name);
    fill();
}

void Administrator::act(int item) {
    switch (item) {
        case 1:
            return print();
        case 2:
        case 3:
            return design(item == 2);
        case 4:
            return remove();
        case 5:
        case 6:
            return all(item == 5);
        case 7:
        case 8:
            return keepPrinter(item == 7);
    }
}

void Administrator::run() {
    read();
    ui::Window w("Diseño de Formatos Especiales y Reportes...", "Administrador_Formatos");
    w.full();
    w.commandsRight();
    ui::List& list = w.list(row_, rows_);
    list_ = &list;
    list.column("", {});
    list.column("Reporte", row_.title).width(52);
    list.column("Archivo", row_.file).width(24);
    list.column("Fecha", row_.date);
    list.column("Hora", row_.time, "t1");
    list.column("Impresora", row_.printer).width(18);
    list.row([this](ui::Style& style) {
        style.icon = row_.format ? "file-text" : open_.contains(row_.type->code) ? "folder-open" : "folder";
        style.bold = row_.type->place == Launcher::heading;
    });
    list.accepted([this] { print(); });
    list.menu("&Imprimir|&Agregar|&Modificar|&Borrar|E&xpandir todos|C&ontraer todos|Im&presora…|&Quitar impresora",
              [this](int item) { act(item); });
    const auto chosen = [this] { return row_.format != nullptr; };
    w.command("&Impresión Preliminar", [this] { print(); });
    w.command("E&xpandir Todos", [this] { all(true); }).icon("unfold-vertical");
    w.command("C&ontraer Todos", [this] { all(false); }).icon("fold-vertical");
    w.command("&Agregar", [this] { design(true); }).icon("plus");
    w.command("&Modificar", [this] { design(false); }).icon("pencil").enableIf(chosen);
    w.command("&Borrar", [this] { remove(); }).icon("trash-2").enableIf(chosen);
    w.cancel("&Salir").icon("log-out");
    w.run();
    rebuildReportMenu(formatFiles());
}

}  // namespace

void Administrador_Formatos() { Administrator().run(); }
