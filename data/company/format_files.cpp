#include "data/company/format_files.h"

#include "data/company/session.h"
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
    const std::filesystem::path own = host::find(name, shopFormats());
    std::error_code ignored;
    if (std::filesystem::exists(own, ignored)) return host::fromPath(own);
    const std::filesystem::path shipped = host::find(host::fromPath(own.filename()), shippedFormats());
    return host::fromPath(std::filesystem::exists(shipped, ignored) ? shipped : own);
}

std::string storedFormatName(const std::string& file) {
    const std::filesystem::path path = host::toPath(file);
    std::error_code ignored;
    const bool shipped = std::filesystem::equivalent(path.parent_path(), shippedFormats(), ignored);
    return shipped ? host::fromPath(path.filename()) : file;
}

}  // namespace shop
