#include <gtest/gtest.h>

#include <cstdlib>

#include "tests/system/system.h"

/** Runs tests by hand as ctest does: without a screen, in one time zone, and in another folder than one's own shop. */
int main(int count, char** arguments) {
    const tests::Folder home;
    const std::pair<const char*, std::string> settings[] = {
        {"QT_QPA_PLATFORM", "offscreen"}, {"TZ", "America/Panama"}, {"QUORVIS_HOME", home.path.string()}};
    for (const auto& [name, value] : settings)
        if (!std::getenv(name)) tests::setVariable(name, value);
    testing::InitGoogleTest(&count, arguments);
    return RUN_ALL_TESTS();
}
