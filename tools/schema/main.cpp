/*
 * Reads the table texts named on the command line into one schema, checks it as a whole, prints
 * the faults, and writes the made sources into the folder if there were none.
 */
#include <filesystem>
#include <fstream>
#include <iostream>
#include <sstream>

#include "tools/schema/text.h"

namespace {

std::string content(const std::filesystem::path& path) {
    std::ostringstream text;
    text << std::ifstream(path, std::ios::binary).rdbuf();
    return text.str();
}

}  // namespace

/** schema FOLDER TEXT…: makes the record types of the tables. A file that would not change is not touched. */
int main(int count, char** words) {
    if (count < 3) {
        std::cerr << "schema FOLDER TEXT…\n";
        return 2;
    }
    schema::Schema all;
    // The check waits until every text is read, so a text may name a table that comes later.
    for (int i = 2; i < count; ++i) schema::read(all, words[i], content(words[i]));
    schema::check(all);
    for (const std::string& fault : all.faults) std::cerr << fault << "\n";
    if (!all.faults.empty()) return 1;
    const std::filesystem::path folder = words[1];
    std::filesystem::create_directories(folder);
    for (const schema::Source& source : schema::sources(all)) {
        const std::filesystem::path path = folder / source.name;
        // An untouched file keeps its time of change, so a build that goes by times does not
        // compile it again.
        if (std::filesystem::exists(path) && content(path) == source.text) continue;
        std::ofstream(path, std::ios::binary) << source.text;
    }
}
