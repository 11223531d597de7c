#pragma once
#include <filesystem>
#include <string>
#include <vector>

// What each system answers in its own way; the rest of the host asks here.
namespace host {

enum class UserFolder { data, config, cache };
std::filesystem::path systemFolder(UserFolder kind);
std::filesystem::path executable();
/** Resolves a file name, against `base` if it is relative, without regard to letter case. */
std::filesystem::path locate(const std::filesystem::path& wanted, const std::filesystem::path& base);
bool writable(const std::filesystem::path& folder);
bool onNetworkDrive(const std::filesystem::path& folder);
std::string serverDriver();  // the name by which this computer most likely knows the ODBC driver of a shop's server
bool openWithDesktop(const std::filesystem::path& target);  // a file or a page

struct Process {
    int id;
    std::string program;  // its file's name
};
std::vector<Process> processes();  // all that may be seen, without this one
int ownProcess();
std::string copyName();  // the same for all who run this program for this station

}  // namespace host
