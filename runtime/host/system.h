#pragma once
#include <filesystem>

// What each system answers in its own way; the rest of the host asks here.
namespace host {

enum class UserFolder { data, config, cache };
std::filesystem::path systemFolder(UserFolder kind);
std::filesystem::path executable();
bool openWithDesktop(const std::filesystem::path& target);  // a file or a page

}  // namespace host
