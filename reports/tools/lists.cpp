#include <cstdio>
#include <exception>

#include "reports/lists.h"

using namespace shop;
using namespace shop::reports;

/** lists FOLDER: writes the plain lists that ship. */
int main(int count, char** words) {
    try {
        for (const ListOf& list : plainLists())
            formatOf(list).save(std::filesystem::path(words[count - 1]) / (std::string(list.type) + ".rpt"));
        return 0;
    } catch (const std::exception& wrong) {
        std::fprintf(stderr, "%s\n", wrong.what());
        return 1;
    }
}
