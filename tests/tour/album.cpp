/*
 * Numbers the pictures in one folder, going on from the highest number found there.
 */
#include "tests/tour/album.h"

#include <algorithm>
#include <cstdlib>

#include "runtime/host/files.h"
#include "runtime/host/folders.h"

Album::Album(const std::filesystem::path& folder) : folder_(std::filesystem::absolute(folder)) {
    host::useFolder(folder_ / "datos");
    std::error_code error;
    // With "07-menu.png" as the highest, `last_` becomes 7 and the next picture gets 08. Names
    // without leading digits count as 0.
    for (const auto& file : std::filesystem::directory_iterator(folder_, error))
        if (file.path().extension() == ".png")
            last_ = std::max(last_, std::atoi(host::fromPath(file.path().filename()).substr(0, 2).c_str()));
}

std::string Album::next(std::string_view name) {
    ++last_;
    const std::string number = (last_ < 10 ? "0" : "") + std::to_string(last_);
    return (folder_ / (number + "-" + std::string(name) + ".png")).string();
}
