#pragma once
#include <filesystem>
#include <string_view>

namespace host {

/**
 * Finds a file that somebody chose once, as find() does. If its path leads nowhere, since the shop's folder has moved or is
 * another till's, what the path names below that folder is looked for below ours: C:\Quorvis\Datos\reportes\Mia.rpt is
 * Datos/reportes/Mia.rpt there.
 */
std::filesystem::path findChosen(std::string_view stored, const std::filesystem::path& base);

}  // namespace host
