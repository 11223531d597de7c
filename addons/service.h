#pragma once
#include <filesystem>
#include <string>
#include <string_view>

namespace fiscal {

/** Both ask the service that the request names and give the answer for the caller; without one they throw a Failure. */
std::string documentStatus(std::string_view request, const std::filesystem::path& folder);
std::string sendDocument(std::string_view request, const std::filesystem::path& folder);

}  // namespace fiscal
