#pragma once
#include <filesystem>
#include <string>
#include <string_view>

namespace fiscal {

/** These two functions call the service that the request names. They throw Failure when it does not answer. */
std::string documentStatus(std::string_view request, const std::filesystem::path& folder);
std::string sendDocument(std::string_view request, const std::filesystem::path& folder);

}  // namespace fiscal
