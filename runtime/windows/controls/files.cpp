// Choosing a file or a folder, in a window like all others.
#include <algorithm>
#include <QDateTime>
#include <QDir>
#include <QStandardPaths>

#include "runtime/host/files.h"
#include "runtime/host/folders.h"
#include "runtime/windows/controls/common.h"

namespace ui {
namespace {

// One row of the list. read() fills it by position in braces, so the order of the members matters.
// Folders and drives have no size, and drives no date either.
struct Found {
    qv::Text<255> name;
    qv::Text<12> size;
    qv::Date changed;
    bool folder = false;
};

// Divisions cut off the rest: 1536 bytes show as 1 KB.
QString sizeText(qint64 bytes) {
    if (bytes < 1024) return QString("%1 B").arg(bytes);
    return bytes < 1024 * 1024 ? QString("%1 KB").arg(bytes / 1024) : QString("%1 MB").arg(bytes / (1024 * 1024));
}

/** Takes the patterns out of a text such as "Imágenes (*.png *.jpg)". */
QStringList patterns(std::string_view kinds) {
    // The example gives "*.png" and "*.jpg". A text without parentheses gives an empty list, which
    // filters nothing.
    return words(kinds).section('(', 1).section(')', 0, 0).split(' ', Qt::SkipEmptyParts);
}

std::vector<Found> read(const QString& folder, const QStringList& kinds, bool foldersOnly) {
    std::vector<Found> rows;
    // An empty folder name stands for the level over the drives; above() returns it.
    if (folder.isEmpty()) {  // above all drives
        for (const QFileInfo& drive : QDir::drives()) rows.push_back({drive.filePath().toStdString(), {}, {}, true});
        return rows;
    }
    // AllDirs exempts folders from the patterns; otherwise "*.png" would hide the folders one has
    // to go through.
    const auto what = (foldersOnly ? QDir::Dirs : QDir::AllEntries) | QDir::AllDirs | QDir::NoDotAndDotDot;
    for (const QFileInfo& f :
         QDir(folder).entryInfoList(kinds, what, QDir::DirsFirst | QDir::IgnoreCase | QDir::LocaleAware)) {
        const QDate day = f.lastModified().date();
        rows.push_back({f.fileName().toStdString(), f.isDir() ? "" : sizeText(f.size()).toStdString(),
                        qv::Date(day.year(), day.month(), day.day()), f.isDir()});
    }
    return rows;
}

QString above(const QString& folder) {
    QDir up(folder);
    if (!up.isRoot()) return QFileInfo(up.absolutePath()).path();
    // At a root there is only the list of drives left to go to, and with a single drive the folder
    // stays as it is.
    return QDir::drives().size() > 1 ? QString() : folder;
}

/** The folder of the path if it names one, else where a user keeps such files. */
QString beginning(const std::string& path, const QStringList& kinds) {
    const bool pictures = kinds.contains("*.png") || kinds.contains("*.jpg");
    const QString home = QStandardPaths::writableLocation(pictures ? QStandardPaths::PicturesLocation
                                                                   : QStandardPaths::DocumentsLocation);
    // Climbs until something exists: "C:/ventas/enero.pdf" begins in "C:/ventas" if that is a
    // folder. A relative path ends at a relative folder such as ".", so it gets the user's folder
    // instead.
    QFileInfo given(words(path));
    while (!path.empty() && !given.isDir() && !given.isRoot()) given = QFileInfo(given.path());
    if (!path.empty() && given.isAbsolute()) return given.absoluteFilePath();
    return QDir(home).exists() ? home : QDir::homePath();
}

/** Writes a path with the separators of the user's system. */
std::string written(const QString& path) { return QDir::toNativeSeparators(path).toStdString(); }

/** Databases with their journals, settings and formats anywhere, and in the program's folders all that is no paper. */
bool isProgramsOwn(const std::string& path) {
    std::error_code ignored;
    // Resolves links and ".." even if the file does not exist yet, so that the comparison with the
    // folders below works on real places. Errors go to the code and do not throw.
    const std::filesystem::path file = std::filesystem::weakly_canonical(host::toPath(path), ignored);
    const QString ending = QFileInfo(words(host::fromPath(file))).suffix().toLower();
    if (ending == "db" || ending.startsWith("db-") || ending == "ini" || ending == "rpt") return true;
    // Inside the program's folders too, these kinds and new names are allowed.
    if (QStringList{"pdf", "txt", "odt", "csv"}.contains(ending) || !std::filesystem::exists(file, ignored))
        return false;
    for (const auto& folder : {host::programFolder(), host::configFolder(), host::executableFolder()}) {
        const std::filesystem::path own = std::filesystem::weakly_canonical(folder, ignored);
        // Compares whole path components: "/app/data" contains "/app/data/x.bin" but not
        // "/app/database/x.bin".
        if (std::ranges::mismatch(own, file).in1 == own.end()) return true;
    }
    return false;
}

bool mayWrite(const std::string& path) {
    const std::string name = host::fromPath(host::toPath(path).filename());
    // Asked first, so that no question about replacing appears for a file that is refused anyway.
    if (isProgramsOwn(path)) {
        message("«" + name + "» es un archivo de datos o de configuración del programa.|Elija otro nombre.");
        return false;
    }
    return !QFileInfo::exists(words(path)) || ask("El archivo " + name + " ya existe. ¿Desea reemplazarlo?");
}

/** A name without an ending gets that of the first kind. */
std::string withEnding(const std::string& path, const QStringList& kinds) {
    // With "*.pdf" as the first kind, "factura" becomes "factura.pdf", while "factura.v2" counts
    // as having an ending.
    const bool lacksOne = host::toPath(path).extension().empty() && !kinds.isEmpty() && kinds[0].startsWith("*.");
    return lacksOne ? path + kinds[0].mid(1).toStdString() : path;
}

enum class Wanted { file, newFile, folder };

bool choosePath(std::string& path, Label title, const QStringList& kinds, Wanted wanted) {
    // These variables are bound to the controls and stand before the window, so they outlive it.
    // The caller's path changes only when the choice is accepted.
    std::string place = beginning(path, kinds).toStdString();
    qv::Text<255> name;
    if (wanted == Wanted::newFile) name = QFileInfo(words(path)).fileName().toStdString();
    const std::string proposed = name.str();
    Found row;
    std::vector<Found> rows;

    Window w(title, "ElegirArchivo");
    auto& folder = w.entry("&Carpeta:", place).wide();
    auto& up = w.button("", {}).icon("arrow-up").tip("Carpeta superior (Retroceso)").beside();
    auto& list = w.list(row, rows);
    list.column("", {});
    list.column("Nombre", row.name).width(44);
    list.column("Modificado", row.changed);
    list.column("Tamaño", row.size);
    list.row([&](Style& style) { style.icon = row.folder ? "folder" : "file"; });
    list.size(0, 380);
    list.empty("No hay archivos de esta clase aquí");
    auto& file = w.entry("&Archivo:", name).wide().hidden(wanted == Wanted::folder);

    auto full = [&](const qv::TextField& part) {
        // Over the drives the row's name is a whole path already. Elsewhere absoluteFilePath()
        // leaves an absolute name as it is, so a full path can be typed as well.
        return place.empty() ? part.str() : written(QDir(words(place)).absoluteFilePath(words(part.str())));
    };
    auto enter = [&](const std::string& to) {
        place = written(words(to));
        rows = read(words(place), kinds, wanted == Wanted::folder);
        // Moving in the list can put a file's name into the field, so the present name is kept
        // across the reload.
        const std::string kept = name.str();
        list.reload();
        list.go(0);
        name = kept;
    };
    enter(place);
    auto goUp = [&] { enter(above(words(place)).toStdString()); };
    up.state().pressed = [&] { goUp(), w.focus(wanted == Wanted::newFile ? file : list); };
    list.on(key::Backspace, goUp);

    folder.accepted([&] {
        if (QFileInfo(words(place)).isDir()) return enter(place);
        message("No existe la carpeta " + place);
        w.focus(folder);
    });
    list.moved([&] {
        if (!row.folder && wanted != Wanted::folder) name = row.name;
    });
    const auto namesAFile = [&] {
        // The name is joined with the open folder before it is judged. A typed folder is opened
        // rather than chosen, and the proposed name then replaces the folder's name in the field.
        const QFileInfo typed(words(full(name)));
        if (name.empty()) {
            w.refuse(file, "Indique el archivo");
        } else if (typed.isDir()) {
            enter(typed.filePath().toStdString());
            name = proposed;
            w.focus(wanted == Wanted::newFile ? file : list);
        } else if (wanted == Wanted::file && !typed.exists()) {
            w.refuse(file, "No existe el archivo " + name);
        } else {
            return true;
        }
        return false;
    };
    auto& ok = w.save(wanted == Wanted::newFile ? "&Guardar" : "&Elegir", [&] {
        if (wanted != Wanted::folder && !namesAFile()) return false;
        // For a folder the result is the one that is open, not the highlighted row.
        std::string chosen = wanted == Wanted::folder ? place : full(name);
        if (wanted == Wanted::newFile) {
            // The ending comes before the question, so that mayWrite() judges the very name that
            // is returned.
            chosen = withEnding(chosen, kinds);
            if (!mayWrite(chosen)) {
                w.focus(file);
                return false;
            }
        }
        path = chosen;
        return true;
    });
    list.accepted([&] {
        if (row.folder) return enter(full(row.name));
        name = row.name;
        // Goes through the button, so a file accepted in the list meets the same checks as a typed
        // one.
        w.post(ok);
    });
    if (wanted != Wanted::folder) list.typesInto(file);
    file.selected([&] {
        // Without a key, or with one from Esc upwards, the name stays.
        if (!w.key() || w.key() >= key::Esc) return;
        name.clear();  // a letter typed on the list begins another name
        w.refresh();
    });
    file.on(key::Enter, [&] { w.post(ok); }).on(key::Up, [&] { w.focus(list); });
    w.cancel("&Salir");
    w.focus(wanted == Wanted::newFile ? file : list);
    return w.run();
}

}  // namespace

bool chooseFile(std::string& path, Label title, Label kinds, bool toSave) {
    return choosePath(path, title, patterns(kinds), toSave ? Wanted::newFile : Wanted::file);
}
bool chooseFolder(std::string& path, Label title) { return choosePath(path, title, {}, Wanted::folder); }

}  // namespace ui
