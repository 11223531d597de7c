/*
 * Locates format files in two folders and decides what is stored for a chosen one. A bare name
 * stored by storedFormatName is looked up again by formatFile, in the shop's folder before the
 * shipped one.
 */
#include "data/company/format_files.h"

#include "data/company/session.h"
#include "runtime/host/chosen_file.h"
#include "runtime/host/files.h"
#include "runtime/host/folders.h"

namespace shop {

std::filesystem::path shippedFormats() { return host::executableFolder() / "formatos"; }

std::filesystem::path shopFormats() {
    const std::string folder(qv::clip(glo->rutareportes.str()));
    return folder.empty() ? host::dataFolder() / "reportes" : host::find(folder);
}

std::string formatFile(std::string_view stored, std::string_view otherwise) {
    std::string name(qv::clip(stored));
    if (name.empty()) name = std::string(otherwise) + ".rpt";
    const std::filesystem::path chosen = host::findChosen(name, shopFormats());
    std::error_code ignored;
    if (std::filesystem::exists(chosen, ignored)) return host::fromPath(chosen);
    // Only the file name is kept here, so a stored path whose folder is gone still finds a format
    // of that name.
    for (const std::filesystem::path& folder : {shopFormats(), shippedFormats()}) {
        const std::filesystem::path file = host::find(host::fromPath(chosen.filename()), folder);
        if (std::filesystem::exists(file, ignored)) return host::fromPath(file);
    }
    return host::fromPath(chosen);
}

std::string storedFormatName(const std::string& file) {
    const std::filesystem::path path = host::toPath(file);
    const auto liesIn = [&path](const std::filesystem::path& folder) {
        // An error, such as a folder that does not exist, counts as not lying there, and the full
        // path is kept.
        std::error_code ignored;
        return std::filesystem::equivalent(path.parent_path(), folder, ignored);
    };
    return liesIn(shippedFormats()) || liesIn(shopFormats()) ? host::fromPath(path.filename()) : file;
}

}  // namespace shop
