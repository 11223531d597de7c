#pragma once
#include <filesystem>

namespace ui {

/** Writes a picture that stands in for a photo: an icon of this colour (0xRRGGBB) on a pale ground, 4 by 3. */
void drawPicture(const std::filesystem::path& file, const char* icon, unsigned colour, int width);

}  // namespace ui
