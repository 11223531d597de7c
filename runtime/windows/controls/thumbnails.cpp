/*
 * Keeps one scaled copy for each file name, along with the write time it was made from. Reading
 * compares that time on a worker thread and decodes only a changed file, then hands the result
 * back to the thread of the windows, which alone touches the map. The map outlives the shared
 * reader, so copies made earlier remain known.
 */
#include "runtime/windows/controls/thumbnails.h"

#include <filesystem>
#include <map>
#include <QImageReader>

#include "runtime/host/chosen_file.h"
#include "runtime/host/files.h"
#include "runtime/host/folders.h"
#include "runtime/windows/controls/common.h"
#include "runtime/windows/screen.h"

namespace ui {
namespace {

constexpr int longestSide = 400;  // pixels: enough for a tile on the largest screen

struct Thumbnail {
    QImage image;
    std::filesystem::file_time_type written = std::filesystem::file_time_type::min();
};

/** Only the thread of the windows uses them. */
std::map<std::string, Thumbnail>& thumbnails() {
    static std::map<std::string, Thumbnail> byFile;
    return byFile;
}

QImage scaledCopy(const std::filesystem::path& file) {
    QImageReader reader(words(host::fromPath(file)));
    reader.setAutoTransform(true);
    reader.setDecideFormatFromContent(true);
    const QSize own = reader.size();
    // A photo of 4000 by 3000 becomes 400 by 300; one of 300 by 200 keeps its size.
    if (own.width() > longestSide || own.height() > longestSide)
        reader.setScaledSize(own.scaled(longestSide, longestSide, Qt::KeepAspectRatio));
    return reader.read();
}

}  // namespace

std::shared_ptr<Thumbnails> Thumbnails::shared() {
    // A weak pointer does not keep the reader alive, so the next call after the last owner has
    // gone makes a new one.
    static std::weak_ptr<Thumbnails> inUse;
    std::shared_ptr<Thumbnails> one = inUse.lock();
    if (one) return one;
    inUse = one = std::make_shared<Thumbnails>();
    one->reader_.setMaxThreadCount(1);
    return one;
}

QImage Thumbnails::known(const std::string& file) { return thumbnails()[file].image; }

void Thumbnails::read(const std::string& file, std::function<void()> changed) {
    // The folder and the old time are fetched here, before the task starts, so the worker never
    // reads the map.
    reader_.start([file, changed, folder = host::pictureFolder(), before = thumbnails()[file].written] {
        Thumbnail now;
        try {
            const std::filesystem::path path = host::findChosen(file, folder);
            // Taken before decoding: a file that is written meanwhile gets a later time and is
            // read again on the next call.
            now.written = std::filesystem::last_write_time(path);
            if (now.written == before) return;
            now.image = scaledCopy(path);
        } catch (const std::exception&) {
            now = {};  // a missing picture is no error: its tile shows the caption
        }
        onScreen([file, changed, now] {
            // Stored first, so that the callback already finds the new copy through known().
            thumbnails()[file] = now;
            changed();
        });
    });
}

}  // namespace ui
