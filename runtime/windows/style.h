#pragma once

class QStyle;

namespace ui::look {

/** Fusion with the suite's own colours, scroll bars and tips. */
QStyle* newStyle();

}  // namespace ui::look
