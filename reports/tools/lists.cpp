#include <cstdio>
#include <exception>

#include "reports/lists.h"

using namespace shop;
using namespace shop::reports;

/** lists FOLDER: writes the plain lists that ship. */
int main(int count, char** words) {
    try {
        for (const ListOf& list : plainLists()) {
            const auto file = std::filesystem::path(words[count - 1]) / (std::string(list.type) + ".rpt");
            formatOf(list).save(file);
            std::filesystem::permissions(file, std::filesystem::perms(0644));  // a new file is its maker's alone
        }
        return 0;
    } catch (const std::exception& wrong) {
        std::fprintf(stderr, "%s\n", wrong.what());
        return 1;
    }
}
