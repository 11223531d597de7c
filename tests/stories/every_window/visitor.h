#pragma once
#include <cstdint>
#include <functional>
#include <set>
#include <string>

/** Scripted users who know nothing of the windows that they meet. Both throw when a window does not do its share. */
namespace tests {

/**
 * Runs the procedure, paints what it opens, asks for a new row and leaves all of it by keyboard. Answers whether it
 * opened any window.
 */
bool openAndLeave(const std::function<void()>& procedure);

/**
 * Presses keys and clicks at random in the windows of the procedure, which is run again whenever it ends. After the last
 * step the program ends, with whatever is open then.
 */
void useAtRandom(const std::function<void()>& procedure, std::uint32_t seed, int steps);

/**
 * Types an unknown code and a hurried Enter into each field of the procedure's windows that has a list, and presses Esc on
 * each later page of their forms. Answers the fields that took another row, and the forms that closed.
 */
std::set<std::string> hurriedMistakes(const std::string& name, const std::function<void()>& procedure);

/** A program's window of this size, in which every page is looked at. */
struct Sheet {
    int width, height;
    std::string pictures;  // a folder for them, or none
};

/**
 * Runs the procedure, opens each page of its window and the form of its list's first row, and leaves by keyboard.
 * Answers the captions and numbers that had no room, each with its window.
 */
std::set<std::string> cutTexts(const std::string& name, const std::function<void()>& procedure, const Sheet& sheet);

}  // namespace tests
