/*
 * Finds a running program by its file name, derives a name for this copy from where it lies, and
 * hands pages or existing files to the desktop.
 */
#include "runtime/host/programs.h"

#include "runtime/host/files.h"
#include "runtime/host/folders.h"
#include "runtime/host/system.h"
#include "runtime/values/text.h"

namespace host {

int running(std::string_view program) {
    // processes() leaves this process out, so a match on our own file name is another copy.
    const std::string wanted = qv::lower(program.empty() ? fromPath(executable().filename()) : qv::clip(program));
    for (const Process& process : processes())
        if (qv::lower(process.program) == wanted) return process.id;
    return 0;
}

std::string copyName() {
    return fromPath(executable().stem()) + "-" + std::to_string(std::hash<std::string>()(fromPath(programFolder())));
}

bool open(std::string_view fileOrPage) {
    const std::string name = qv::lower(fileOrPage);
    for (const char* kind : {"http://", "https://", "mailto:"})
        if (name.starts_with(kind)) return openWithDesktop(std::string(fileOrPage));
    std::error_code error;
    // Anything without one of these three beginnings must exist on disk before the desktop gets
    // it.
    const auto file = find(fileOrPage);
    return std::filesystem::exists(file, error) && openWithDesktop(file);
}

}  // namespace host
