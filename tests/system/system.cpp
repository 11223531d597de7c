/*
 * Gives tests folders of their own and numbers from the environment.
 */
#include "tests/system/system.h"

#include <cstdlib>
#include <random>

namespace tests {

std::filesystem::path newFolder(const std::filesystem::path& below) {
    for (std::random_device any;;) {
        const std::filesystem::path folder = below / ("quorvis-" + std::to_string(any()));
        // A name already taken gives false and another is drawn; a missing parent throws, so the
        // loop does not spin on it.
        if (std::filesystem::create_directory(folder)) return folder;
    }
}

Folder::~Folder() {
    std::error_code ignored;
    std::filesystem::remove_all(path, ignored);
}

int numberFrom(const char* variable, int usual) {
    const char* told = std::getenv(variable);
    return told ? std::atoi(told) : usual;
}

}  // namespace tests
