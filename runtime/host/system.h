#pragma once
#include <filesystem>
#include <string>
#include <vector>

// What each system answers in its own way; the rest of the host asks here.
namespace host {

enum class UserFolder { data, config, cache };
std::filesystem::path systemFolder(UserFolder kind);
std::filesystem::path executable();
bool onNetworkDrive(const std::filesystem::path& folder);
bool openWithDesktop(const std::filesystem::path& target);  // a file or a page

struct Process {
    int id;
    std::string program;  // its file's name
};
std::vector<Process> processes();  // all that may be seen, without this one
int ownProcess();

}  // namespace host
