#pragma once
#include <filesystem>
#include <string>
#include <string_view>

#include "runtime/host/folders.h"
#include "runtime/host/ini.h"

namespace shop {

inline std::filesystem::path stationFilePath() { return host::programFolder() / "Quorvis.ini"; }

/** The station's settings as they are on the disk now, for the keys that the session keeps no copy of. */
inline host::Ini stationFile() { return host::Ini(stationFilePath()); }

/** Reads a key from the main section of the station's file. An empty value counts as missing. */
inline std::string stationSetting(std::string_view key, std::string_view missing = "") {
    const std::string value = stationFile().get("Sistemas", key);
    return value.empty() ? std::string(missing) : value;
}

}  // namespace shop
