#include "runtime/host/log.h"

#include <ctime>
#include <fstream>
#include <mutex>
#include <string>

#include "runtime/host/folders.h"

void host::log(std::string_view what) {
    static std::mutex one;
    const std::lock_guard guard(one);
    const std::filesystem::path file = configFolder() / "Quorvis.log";
    std::error_code error;
    if (std::filesystem::file_size(file, error) > 1'000'000 && !error)
        std::filesystem::rename(file, configFolder() / "Quorvis.old.log", error);
    const std::time_t now = std::time(nullptr);
    char time[32];
    std::strftime(time, sizeof time, "%Y-%m-%d %H:%M:%S ", std::localtime(&now));
    std::string line(what);
    for (char& c : line)
        if (c == '\n' || c == '\r') c = ' ';
    std::ofstream(file, std::ios::app | std::ios::binary) << time << line << '\n';
}
