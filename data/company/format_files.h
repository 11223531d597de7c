#pragma once
#include <filesystem>
#include <string>
#include <string_view>

namespace shop {

/** The folders of the formats that ship, and of those of the shop, which win. */
std::filesystem::path shippedFormats();
std::filesystem::path shopFormats();

/**
 * Resolves a format's name from the station's settings to a file. An empty name means the shipped format `otherwise`.
 */
std::string formatFile(std::string_view stored, std::string_view otherwise = {});

/** What the station stores for a chosen file. A shipped format goes by its bare name: each version replaces that folder. */
std::string storedFormatName(const std::string& file);

}  // namespace shop
