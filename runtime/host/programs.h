#pragma once
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace host {

using Arguments = std::vector<std::string>;  // each reaches the program as it is, whatever it holds

/** Starts a program that goes on by itself; without folder it works in ours. Answers its process; 0: it could not be started. */
int start(const std::filesystem::path& program, const Arguments& arguments = {},
          const std::filesystem::path& folder = {});

/** Starts a program, waits for its end and answers its result; none: it could not be started, or it crashed. */
std::optional<int> run(const std::filesystem::path& program, const Arguments& arguments = {},
                       const std::filesystem::path& folder = {});

/**
 * Finds another running process by its file name, in any letter case. Without a name it looks for a copy of ourselves.
 */
int running(std::string_view program = "");

/** The command of the system's own calculator; empty where it has none of a known name. */
std::string calculator();

/** Shows a file, a folder or a page (http, https, mailto) with the desktop's program for it. */
bool open(std::string_view fileOrPage);

}  // namespace host
