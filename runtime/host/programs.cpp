#include "runtime/host/programs.h"

#include "runtime/host/folders.h"
#include "runtime/host/system.h"
#include "runtime/values/text.h"

namespace host {

bool open(std::string_view fileOrPage) {
    const std::string name = qv::lower(fileOrPage);
    for (const char* kind : {"http://", "https://", "mailto:"})
        if (name.starts_with(kind)) return openWithDesktop(std::string(fileOrPage));
    std::error_code error;
    const auto file = std::filesystem::absolute(find(fileOrPage), error);
    return std::filesystem::exists(file, error) && openWithDesktop(file);
}

}  // namespace host
