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

/** What is stored for a chosen file: the bare name of one in the two folders above, which can move, else its path. */
std::string storedFormatName(const std::string& file);

}  // namespace shop
