#pragma once

class QStyle;

namespace ui::look {

/** Fusion with the suite's own entries, scroll bars, menus and tips. */
QStyle* newStyle();

}  // namespace ui::look
