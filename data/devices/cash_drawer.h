#pragma once

namespace shop {

/** Opens the cash drawer with the station's program; nothing happens at a station without one. */
void openDrawer();

}  // namespace shop
